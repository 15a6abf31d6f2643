/// The scripts that drive the stages, as the cartridge has them: lists of byte-coded commands, in one archive for each
/// map and one that all maps share.
#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

inline constexpr CartridgeOffset event_archives{0x931470}; // packed: the common archive, then those of the maps

union EventScript {
    u8 bytes[8];
    Field<0, u16> id;
    Field<2, u16> flags;
    Field<4, u16> conditions; // from the start of the archive's conditions
    Field<6, u16> commands;   // from the start of its commands: their number, then the commands
};
static_assert(fits(&EventScript::id, &EventScript::flags, &EventScript::conditions, &EventScript::commands));

union EventArchive {
    u8 bytes[6]; // the scripts follow
    Field<0, u16> script_count;
    Field<2, u16> conditions;
    Field<4, u16> commands;
};
static_assert(fits(&EventArchive::script_count, &EventArchive::conditions, &EventArchive::commands));

inline constexpr Global<0x8010E130, u8> loaded_event_archive; // a map's number, 127 for the common one, 255 for none

// --- commands --------------------------------------------------------------------------------------------------------

enum EventCommand : u8 {
    event_wait = 5,
    event_switch_archive = 38, // to one by its place on the cartridge; 255 means that of the player's map
    event_checkpoint = 42,
};
inline constexpr u32 event_command_count = 44;

/// How a command is written: its number, then its operands.
union EventCommandFormat {
    u8 bytes[4];
    Field<0, u8> skipping;
    Field<1, u8> operand_count;
    Field<2, u16> wide_operands; // a bit for each; the others have one byte
};
static_assert(fits(&EventCommandFormat::skipping, &EventCommandFormat::operand_count,
                   &EventCommandFormat::wide_operands));
inline constexpr GlobalArray<0x8010DF38, EventCommandFormat, event_command_count> event_command_formats;

/// Where the console's interpreter carries the commands out.
inline constexpr GlobalArray<0x801194C0, u32, event_command_count> event_command_code;
inline constexpr u32 switch_archive_code = 0x8009BA34, checkpoint_code = 0x8009BADC;

} // namespace game

/// The game's files on controller paks. The game calls these; the work is done on the serial manager's thread.
#pragma once

#include "game/system/serial_manager.hpp"
#include "libtrelix/paks.hpp"

namespace game {

/// A pak in use, and one open file on it. The results are trelix::PakStatus values.
union GamePak {
    u8 bytes[16];
    Field<0x00, Ptr<vesperin::PakHandle>> device;
    Field<0x04, s32> file;
    Field<0x08, s32> result; // of the last request
    Field<0x0C, u32> ready;
};
static_assert(fits(&GamePak::device, &GamePak::file, &GamePak::result, &GamePak::ready));

inline constexpr GlobalArray<0x801D2968, vesperin::PakHandle, 4> pak_devices;

inline constexpr Global<0x801132C0, SerialModule> pak_module;
inline constexpr GlobalArray<0x80113298, SerialRoutine, 10> pak_module_routines;

/// Pairs the game's texts with the paks' own character set, as far as letters, digits and kana don't follow a rule.
/// Ends with code 0.
union NameCharacter {
    u8 bytes[2];
    Field<0, u8> text;
    Field<1, u8> code;
};
inline constexpr GlobalArray<0x801132D0, NameCharacter, 32> name_characters;

void pak_init(Ptr<GamePak> pak, s32 port);
GUEST_ROUTINE(0x800ED420, pak_init);
void pak_check(Ptr<GamePak> pak);
GUEST_ROUTINE(0x800ED4C0, pak_check);

/// Whose files are opened, created and deleted.
void pak_set_file_owner(Ptr<u16> company_code, Ptr<u32> game_code);
GUEST_ROUTINE(0x800ED5D0, pak_set_file_owner);

/// With 1 for `create`, a file that isn't there is made.
void pak_open(Ptr<GamePak> pak, Ptr<char> name, Ptr<char> extension, s32 create, s32 size);
GUEST_ROUTINE(0x800ED4F0, pak_open);
/// The same for names in the paks' character set: 16 codes, and one for the extension.
void pak_open_codes(Ptr<GamePak> pak, Ptr<u8> name, Ptr<u8> extension, s32 create, s32 size);
GUEST_ROUTINE(0x800EE9D0, pak_open_codes);
void pak_delete(Ptr<GamePak> pak, Ptr<u8> name, Ptr<u8> extension);
GUEST_ROUTINE(0x800ED670, pak_delete);

/// Free bytes.
s32 pak_count_free_bytes(Ptr<GamePak> pak);
GUEST_ROUTINE(0x800ED480, pak_count_free_bytes);
/// Reads or writes the open file.
void pak_access(Ptr<GamePak> pak, s32 offset, s32 size, Ptr<u8> buffer, u8 access);
GUEST_ROUTINE(0x800ED620, pak_access);
/// Describes the open file.
void pak_describe_file(Ptr<GamePak> pak, Ptr<PakFileState> state);
GUEST_ROUTINE(0x800ED6B0, pak_describe_file);
/// How many files there can be, and how many there are.
void pak_count_files(Ptr<GamePak> pak, Ptr<s32> maximum, Ptr<s32> used);
GUEST_ROUTINE(0x800ED6F0, pak_count_files);

/// From text to `count` codes; ends early where the text does. A kana with its mark is one code.
void encode_name_chars(Ptr<char> text, Ptr<u8> codes, s32 count);
GUEST_ROUTINE(0x800ED170, encode_name_chars);
void convert_name_chars(Ptr<u8> codes, Ptr<char> text, s32 count);
GUEST_ROUTINE(0x800ED2BC, convert_name_chars);

void pak_module_init();
GUEST_ROUTINE(0x800ECF00, pak_module_init);
void pak_module_remove();
GUEST_ROUTINE(0x800ECF20, pak_module_remove);

// The module's routines, on the manager's thread.
s32 pak_req_init(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800ECF40, pak_req_init);
s32 pak_req_free(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800ECF90, pak_req_free);
s32 pak_req_open(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800ECFF8, pak_req_open);
s32 pak_req_read_write(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800ECFB8, pak_req_read_write);
s32 pak_req_delete(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800ED0B0, pak_req_delete);
s32 pak_req_state(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800ED0F0, pak_req_state);
s32 pak_req_count(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800ED11C, pak_req_count);
s32 pak_req_check(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800ED148, pak_req_check);

} // namespace game

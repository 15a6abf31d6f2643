/// The scripts that drive the stages, as the cartridge has them: lists of byte-coded commands, in one archive for each
/// map and one that all maps share.
#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

inline constexpr CartridgeOffset event_archives{0x931470}; // packed: the common archive, then those of the maps

union EventScript {
    enum Flag : u16 {
        enabled = 0x01, // for what happens; the others are only called
        repeatable = 0x02,
        always_skippable = 0x04, // and more commands are left out
        not_after_jump = 0x40,   // to a checkpoint that the player has chosen
        unskippable = 0x80,
    };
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

/// What has to be true when a script starts: how many conditions, then these.
union EventCondition {
    /// Besides these, every EventTrigger is one: it has happened, with this value.
    enum Type : u8 {
        called = 0,
        player_in_zone = 1, // with this id
        minutes_played = 4,
        flag_is = 5, // the flag's or the counter's number in the upper byte
        counter_is = 6,
        counter_from = 10,
        enough = 11, // what follows doesn't count
        button_pressed = 12,
        enemies_gone = 13,
        health_up_to = 19, // the enemy's id in the upper byte
        health_from = 20,
    };
    u8 bytes[3];
    Field<0, u8> type;
    Field<1, u8> high;
    Field<2, u8> low;
};
static_assert(fits(&EventCondition::type, &EventCondition::high, &EventCondition::low));

inline constexpr Global<0x8010E130, u8> loaded_event_archive; // a map's number, 127 for the common one, 255 for none

// --- commands --------------------------------------------------------------------------------------------------------

struct EventCommand {
    enum Number : u8 {
        place_actor = 0,
        bring_enemies = 1, // of a class
        move = 2,          // one motion, after those that he has still to make
        give_orders = 3,   // to an enemy
        say = 4,
        wait = 5,
        wait_for = 6, // somebody's motions
        answer = 7,   // whoever asks before he opens a door or uses a thing
        sequence = 8, // see SequenceControl
        set_flag = 9,
        count = 10,
        carry = 11,
        timer = 12,
        go_to_map = 13,
        set_view = 14,
        remove = 15,
        end_view = 16,
        show_view = 17,
        open_view = 18,
        zoom = 19,
        tell_prop = 20,
        load_figures = 21,
        fade = 22,
        wait_for_button = 23,
        move_view = 24,
        walk = 25,
        light = 26,
        picture = 27, // or a special action
        tell_door = 28,
        music = 29,
        sound = 30,
        set_field = 31,
        choose = 32, // the body of a case below
        choice = 33,
        end_choices = 34,
        nothing = 35,
        player_acts = 36,
        show_zone = 37,
        switch_archive = 38, // to one by its place on the cartridge; 255 means that of the player's map
        hold_weapon = 39,
        set_parameters = 40,
        disable_enemies = 41,
        checkpoint = 42,
        tell_opponent = 43,
    };
};
inline constexpr u32 event_command_count = 44;

/// What follows some commands. Others take the numbers of those who are told: SequenceControl, PropMessage,
/// EventScreen, SpecialAction.
struct EventOperand {
    enum Change : u8 { adds = 0, subtracts = 1, sets = 2, subtracts_counter = 3 }; // of a counter
    enum Luggage : s32 { gains_token = 0, loses_all = 1, gains_detector = 2 };
    enum Timer : u8 { starts = 0, stops = 1 };
    enum Fade : s32 { to_picture = 0, to_black = 1, to_picture_too = 2, to_white = 3 };
    enum ViewPart : s32 { eye = 0, target = 1, round_target = 2 };
    enum Music : s32 { begins = 0, ends = 1, is_the_stages = 2 };
    /// By what a script chooses.
    enum Choice : s32 { flag = 0, counter = 1, weapon = 2, difficulty = 3, is_skipped = 4, answer = 5 };
};

inline constexpr u32 most_operands = 16;

/// How a command is written: its number, then its operands.
union EventCommandFormat {
    enum : u8 { left_out = 1, left_out_if_always_skippable = 2 }; // while a scene is skipped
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

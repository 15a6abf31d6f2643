/// How far the player has come. At each checkpoint the game copies all of it, to go on from there when he has died.
#pragma once

#include "game/world/saved_characters.hpp"
#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// What the stages' scripts have done and counted.
union EventProgress {
    u8 bytes[2204];
    Field<0x000, u32> timers;       // a bit for each counter that time counts
    Array<0x004, u32, 32> counters; // of the scripts
    Array<0x084, u32, 4> flags;     // see game/events/game_flags.hpp
    Array<0x094, u32, 512> done;    // 128 bits for the scripts of each archive
    Field<0x894, u8> checkpoint;    // reached last; also the id of the markers where it lies
    Field<0x895, u8> map;           // of the checkpoint
    Field<0x896, u8> parameter;     // 255 is none
    Array<0x898, s16, 2> more_parameters;
};
static_assert(fits(&EventProgress::timers, &EventProgress::counters, &EventProgress::flags, &EventProgress::done,
                   &EventProgress::checkpoint, &EventProgress::map, &EventProgress::parameter,
                   &EventProgress::more_parameters));

/// Where a map has its share of a table.
union MapShare {
    enum : s16 { free = -1 };
    u8 bytes[6];
    Field<0, s16> map;
    Field<2, s16> first;
    Field<4, s16> count;
};
static_assert(fits(&MapShare::map, &MapShare::first, &MapShare::count));

union StageProgress {
    /// Places in `items`.
    enum Item : u8 {
        shots_of_weapon_1 = 0,
        shots_of_weapon_2 = 1,
        rounds_won = 3,
        shots_of_weapon_20 = 4,
        repeater = 6,
        scatter_gun = 7,
        // Doors may ask for any of these.
        detector = 8,
        key = 9,
        token = 10, // only scripts hand it out
        shots_of_weapon_3 = 11,
        large_magazine = 12,
        bags = 13, // for more spare rounds
    };

    u8 bytes[4832];
    Field<0x0000, u8> difficulty;
    Field<0x0001, u8> stage;
    Field<0x0002, u8> health;         // with which the player enters the next map
    Field<0x0003, u8> flags;          // see game/events/game_flags.hpp
    Array<0x0004, u8, 84> areas_seen; // by map, a bit for each of its first areas
    Field<0x005C, u32> fields;        // see game/events/game_flags.hpp, too
    Array<0x0060, u8, 14> items;      // that the player carries
    Field<0x006E, u8> player_mode;
    // With these, too, the player enters the next map.
    Field<0x0070, u8> weapon;
    Field<0x0071, u8> hand_gun_rounds;
    Field<0x0072, u8> repeater_rounds;
    Field<0x0073, u8> scatter_gun_rounds;
    Field<0x0074, u32> frames;      // of play, at the checkpoint
    Field<0x0080, u16> shots_fired; // in this stage, as the next ones
    Field<0x0082, u16> hits_on_enemies;
    Field<0x008A, u16> deaths; // at which the scripts for all maps were loaded
    Field<0x008C, u16> hits_taken;
    // What the last maps remember: the state of their props and characters.
    Array<0x00A0, MapShare, 5> prop_shares;
    Array<0x00BE, u8, 200> props;
    Array<0x0186, MapShare, 5> character_shares;
    Array<0x01A4, SavedCharacter, 200> characters;
    // Counts of the running stage.
    Field<0x12D4, u16> life_restored;
    Field<0x12D6, u16> kills;
    Field<0x12D8, u16> clean_hits;
    Field<0x12DA, u16> remedies_used;
    Field<0x12DC, u8> starts_at_checkpoint; // not where the map begins
    Field<0x12DD, u8> weapons_used;
};
static_assert(fits(&StageProgress::difficulty, &StageProgress::stage, &StageProgress::health, &StageProgress::flags,
                   &StageProgress::areas_seen, &StageProgress::fields, &StageProgress::items,
                   &StageProgress::player_mode, &StageProgress::weapon, &StageProgress::hand_gun_rounds,
                   &StageProgress::repeater_rounds, &StageProgress::scatter_gun_rounds, &StageProgress::frames,
                   &StageProgress::shots_fired, &StageProgress::hits_on_enemies, &StageProgress::hits_taken,
                   &StageProgress::deaths, &StageProgress::prop_shares, &StageProgress::props,
                   &StageProgress::character_shares, &StageProgress::characters, &StageProgress::life_restored,
                   &StageProgress::kills, &StageProgress::clean_hits, &StageProgress::remedies_used,
                   &StageProgress::starts_at_checkpoint, &StageProgress::weapons_used));

inline constexpr Global<0x80137990, EventProgress> event_progress;
inline constexpr Global<0x80158760, StageProgress> stage_progress;

inline constexpr Global<0x8011DAB0, EventProgress> saved_event_progress;
inline constexpr Global<0x8011E350, StageProgress> saved_stage_progress;

inline constexpr Global<0x80169E04, u32> frames_before_stage; // of play, when the last stage ended

/// Forgets all progress, as for a new game.
void new_game_reset();
GUEST_ROUTINE(0x8008EF28, new_game_reset);
/// Saves it: this is where the player goes on when he has died.
void checkpoint_state_save();
GUEST_ROUTINE(0x8009C8E0, checkpoint_state_save);
/// Goes back to what was saved at the last checkpoint.
void checkpoint_state_restore();
GUEST_ROUTINE(0x8009C998, checkpoint_state_restore);

// Parts of it.
void progress_block_clear(); // what the scripts have done
GUEST_ROUTINE(0x8009C770, progress_block_clear);
void stage_progress_reset(); // what the player carries
GUEST_ROUTINE(0x8004DA40, stage_progress_reset);
void map_entry_tables_reset(); // what maps remember
GUEST_ROUTINE(0x80073738, map_entry_tables_reset);

} // namespace game

/// The featured opponent: one of eleven kinds, of whom a stage has one at most. He fights by rules of his own, has
/// health of his own that the head-up display shows, and grows bolder or warier as he loses it.
///
/// Each frame he looks about (opponent_senses.hpp), goes on with what he does (opponent_states.hpp), reacts to hits and
/// to a player who comes too near (opponent_phases.hpp), and when his animation has ended decides what follows.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/world/character.hpp"

namespace game {

/// Whom he fights.
inline const Character& the_player() { return *player_records[0]; }

void ai_character_update(Ptr<ObjectSlot> opponent);
GUEST_ROUTINE(0x800AD9F0, ai_character_update);
void ai_frame_step(Ptr<ObjectSlot> opponent);
GUEST_ROUTINE(0x800ADCF8, ai_frame_step);
void ai_character_init(Ptr<Character> opponent); // once he stands there
GUEST_ROUTINE(0x800ADA40, ai_character_init);

// --- what he does ----------------------------------------------------------------------------------------------------

struct OpponentState {
    enum Number : s16 {
        walks = 200, // to a place of his own
        approaches = 201,
        attacks = 203,
        counters = 204, // a player who lies on the ground
        is_defeated = 205,
        is_hit = 206,
        idles = 207,
        faces_player = 208,
        does_special = 209,
    };
};

/// His motions, by their place in the list of his animations. What follows each of them depends on this number, too.
struct OpponentMotion {
    enum Number : u8 {
        walks = 1,
        walks_too = 2,
        counter = 3,
        lies = 4,
        fires = 5,
        staggers = 6,
        staggers_too = 7,
        stands = 8,
        raises_weapon = 9,
        lowers_weapon = 10,
        turns = 11, // four of them in a row
        turns_otherwise = 12,
        turns_left = 13,
        turns_right = 14,
        first_step = 15,
        steps = 16,
        steps_too = 17,
        comes_nearer = 18, // two in a row
        comes_nearer_too = 19,
        steps_aside = 20, // the same
        steps_aside_too = 21,
        faces_player = 22,
        strikes = 23,
        walks_by_chance = 24, // the same
        walks_by_chance_too = 25,
        turns_on_way = 27,
        falls = 28,
        falls_too = 29,
        throws = 30,
        fires_twice = 31,
        fires_twice_too = 32,
        lies_cloaked = 33,
        special = 34,
    };
};

/// `character->phase` of an opponent: what is asked of him.
enum OpponentRequest : u8 {
    new_motion = 0x01,
    new_upper_motion = 0x02,
    new_lower_motion = 0x04,
    was_shot = 0x08,
    is_unhurt = 0x10, // until his hit timer ends
    is_attacking = 0x20,
    was_struck = 0x40, // by the player's foot
    was_blown_up = 0x80,
};

/// `character->opponent_flags`
enum OpponentFlag : u8 {
    raises_weapon_first = 0x01, // and doesn't fire from the hip
    comes_near = 0x02,
    came_near = 0x04,
    goes_home = 0x08,
    goes_to_place = 0x10,
    is_on_route = 0x40,
};

/// Has him do something else, with a motion that begins in this frame's end.
void opponent_does(const Character& opponent, OpponentState::Number state, s32 motion);
/// Another motion of what he does.
void opponent_moves(const Character& opponent, s32 motion);
/// He looks straight ahead, and begins to count frames.
void opponent_rests_aim(const Character& opponent);

void ai_apply_anim_request(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B1160, ai_apply_anim_request);

// --- what he keeps in mind -------------------------------------------------------------------------------------------

union OpponentMind {
    enum Phase : u16 {
        never_attacks = 0x0001, // from his place
        presses_on = 0x0002,    // and comes nearer after each burst
        avoids_cover = 0x0004,  // changes his place when something is in the line of fire
        sidesteps = 0x0010,
        evades = 0x0020,
        takes_time = 0x0040, // and doesn't attack each time
        has_places = 0x0080, // among which he chooses
        pauses = 0x0200,
        on_route = 0x0400,
        has_told_weakness = 0x0800,
        does_without_special = 0x1000,
    };
    u8 bytes[16];
    Field<0x0, u8> kind; // from the first opponent on
    Field<0x1, u8> other_side;
    Field<0x2, s16> health;
    Field<0x4, u16> phases;
    // From his heading: where the player is, and where he wants to go.
    Field<0x8, float> player_bearing;
    Field<0xC, float> goal_bearing;
};
static_assert(fits(&OpponentMind::kind, &OpponentMind::other_side, &OpponentMind::health, &OpponentMind::phases,
                   &OpponentMind::player_bearing, &OpponentMind::goal_bearing));
inline constexpr Global<0x801BE480, OpponentMind> opponent_mind;

union OpponentMemory {
    enum LineOfFire : s16 { is_free = 0, ends_at_wall = 1, ends_at_thing = 2 };
    u8 bytes[92];
    Field<0x00, float> attack_turn; // beside the player
    Field<0x04, float> obstacle_distance;
    Field<0x08, float> flame_phase; // of a flame that swings
    Field<0x0C, float> last_x;
    Field<0x10, float> last_z;
    Field<0x14, float> sway; // of his way
    Field<0x18, s16> straight_frames;
    Field<0x1A, s16> stuck_frames;
    Field<0x1C, s16> goes_round; // to his `home`, on the way round an obstacle
    Field<0x1E, u16> home;       // in `route_points`
    Field<0x20, s16> line_of_fire;
    Field<0x22, s16> blocked_looks;
    Field<0x24, s16> unused;
    Field<0x26, s16> has_chosen_place;
    Field<0x28, s16> hits;
    Field<0x2A, s16> chosen_zone;
    Field<0x2C, s16> attacks;
    Field<0x2E, s16> attacks_from_place; // before he chooses another one
    Field<0x30, u32> frames;
    Field<0x34, s16> defeat_step;
    Field<0x36, s16> pause;
    Field<0x38, float> goal_x;
    Field<0x40, float> goal_z;
    Inner<0x44, Vector> obstacle;
    Field<0x50, Ptr<Character>> record;
    Field<0x54, s16> special_frames;
    Field<0x56, s16> special_limit;
    Field<0x58, s16> route_step;
    Field<0x5A, s16> obeys_later_calls;
};
static_assert(fits(&OpponentMemory::attack_turn, &OpponentMemory::obstacle_distance, &OpponentMemory::flame_phase,
                   &OpponentMemory::last_x, &OpponentMemory::last_z, &OpponentMemory::sway,
                   &OpponentMemory::straight_frames, &OpponentMemory::stuck_frames, &OpponentMemory::goes_round,
                   &OpponentMemory::home, &OpponentMemory::line_of_fire, &OpponentMemory::blocked_looks,
                   &OpponentMemory::unused, &OpponentMemory::has_chosen_place, &OpponentMemory::hits,
                   &OpponentMemory::chosen_zone, &OpponentMemory::attacks, &OpponentMemory::attacks_from_place,
                   &OpponentMemory::frames, &OpponentMemory::defeat_step, &OpponentMemory::pause,
                   &OpponentMemory::goal_x, &OpponentMemory::goal_z, &OpponentMemory::obstacle, &OpponentMemory::record,
                   &OpponentMemory::special_frames, &OpponentMemory::special_limit, &OpponentMemory::route_step,
                   &OpponentMemory::obeys_later_calls));
inline constexpr Global<0x8011F7C0, OpponentMemory> opponent_memory;
inline constexpr Global<0x801BED60, u32> opponent_life_shown;

/// A number from 0 to 9.
s32 opponent_chance();

// --- steps -----------------------------------------------------------------------------------------------------------

/// Chooses the route with this id. False when the map hasn't any.
bool ai_select_route(Ptr<Character> opponent, s32 id);
GUEST_ROUTINE(0x800B30F4, ai_select_route, ai_select_param_entry);
bool ai_run_reactions(Ptr<Character> opponent);
GUEST_ROUTINE(0x800AE4BC, ai_run_reactions);
void ai_run_sub_action(Ptr<Character> opponent); // what follows
GUEST_ROUTINE(0x800AE530, ai_run_sub_action);
void ai_post_update(Ptr<Character> opponent); // his pose
GUEST_ROUTINE(0x800AEF70, ai_post_update);
void ai_hit_timer_step(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B2E30, ai_hit_timer_step);
bool ai_reaction_none(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B342C, ai_reaction_none);
void ai_reaction_finish(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B2E10, ai_reaction_finish);

/// The sound that the humming opponent makes all the time.
void ai_ambient_sound();
GUEST_ROUTINE(0x800B3EE0, ai_ambient_sound);
/// Ends the fight: he has lost.
void opponent_defeat();
GUEST_ROUTINE(0x800B4288, opponent_defeat);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr s32 first_opponent_state = 200, opponent_state_count = 10, opponent_motion_count = 35;
/// What a routine of a state says about the rest of the frame; any other number lets it go on.
enum OpponentFrame : s32 { frame_ends = 0, frame_goes_on = 1, skips_reactions = 2 };
inline constexpr GlobalArray<0x8010F630, Callback<s32(Ptr<Character>, Ptr<Character>)>, opponent_state_count>
    opponent_states;
inline constexpr GlobalArray<0x8010F5A4, Callback<void(Ptr<Character>)>, opponent_motion_count> opponent_follow_ups;
inline constexpr GlobalArray<0x8010F578, Ptr<s16>, 11> opponent_animations; // by kind: a list by motion

union OpponentKind {
    u8 bytes[6];
    Field<0, u8> health;
    // From how much health on he does something; a phase begins with each but the last.
    Field<1, u8> presses_on;
    Field<2, u8> never_attacks;
    Field<3, u8> distance; // a factor: how far he keeps from the player
    Field<4, u8> avoids_cover;
    Field<5, u8> is_weak; // his script hears of it
};
static_assert(fits(&OpponentKind::health, &OpponentKind::presses_on, &OpponentKind::never_attacks,
                   &OpponentKind::distance, &OpponentKind::avoids_cover, &OpponentKind::is_weak));
inline constexpr GlobalArray<0x8010F668, OpponentKind, 11> opponent_kinds;

} // namespace game

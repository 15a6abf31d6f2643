/// What enemies notice, and what they do about it. Each looks for the player in every seventh frame, or as soon as the
/// distance between the two has become another one; whoever has lost him searches for a while.
#pragma once

#include "game/world/character.hpp"
#include "game/world/noises.hpp"

namespace game {

/// How far away the player is, as a number: -1 is nobody, 0 is near enough to strike, 4 out of reach.
s32 range_band_of(s32 distance);
GUEST_ROUTINE(0x800CE184, range_band_of);
inline constexpr GlobalArray<0x801104C0, s16, 5> range_bounds; // each range begins at one
enum : s32 { strike_range = 0, last_shooting_range = 2 };

/// Once a frame: measures the distance and listens. False when the player is out of reach.
bool ai_perceive_player(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CE518, ai_perceive_player);
/// Looks for the player: within his angle of view, and with nothing in between.
void ai_sight_test(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CE718, ai_sight_test);
/// Does something about what he has seen and heard.
void ai_react_to_sighting(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CE854, ai_react_to_sighting);

/// By character: the noise that he has heard and not looked after yet. Null is none.
inline constexpr GlobalArray<0x8011F9E0, Ptr<Noise>, 8> heard_noises;

// --- orders ----------------------------------------------------------------------------------------------------------

/// For a new enemy.
void ai_sight_init(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CEB28, ai_sight_init);
/// Has a character act on new options and orders, of which the mask tells.
void ai_apply_option_bits(Ptr<Character> enemy, u32 mask);
GUEST_ROUTINE(0x800CDF50, ai_apply_option_bits);
inline constexpr GlobalArray<0x801104CC, u8, 20> ordered_states; // by Orders::Action; 255 is none

void ai_enter_alarm_options(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CE488, ai_enter_alarm_options);
/// He has been shot: nobody sleeps on.
void ai_wake_up(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CE460, ai_wake_up, ai_clear_option_0x80);

// --- reactions -------------------------------------------------------------------------------------------------------

/// To what he does one thing or another.
enum class Noticed : s32 {
    range_changed = 1,
    player_lost = 2,
    noise = 3,
    search_over = 4,
    player = 5,
};
void ai_call_reaction(Ptr<Character> enemy, s32 noticed, s32 argument);
GUEST_ROUTINE(0x800CE4B4, ai_call_reaction);
inline constexpr GlobalArray<0x801104E0, Callback<void(Ptr<Character>, s32)>, 6> reactions; // by what he noticed

void ai_end_turn(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CE1C0, ai_end_turn, ai_choose_state_33);
/// Strikes, aims or pursues, as far away as the player is.
void ai_choose_by_band(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CE1DC, ai_choose_by_band);
/// Runs after the player, or aims at where he was.
void ai_choose_by_bearing(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CE2B8, ai_choose_by_bearing);
/// Turns to where the noise came from.
void ai_go_to_alert(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CE364, ai_go_to_alert);
/// Stands about, or on guard.
void ai_choose_ready_state(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CE3E8, ai_choose_ready_state);
/// Calls out, and fights.
void ai_turn_then_choose(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CE434, ai_turn_then_choose);

inline constexpr Global<0x8011B6F8, double> strike_reach_up; // how much higher the player may stand to be struck
inline constexpr Global<0x8011B700, double> strike_reach_down;

} // namespace game

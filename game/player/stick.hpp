/// What a player does with stick and buttons, as his character reads it. The records stand in
/// game/world/player_controls.hpp.
#pragma once

#include "game/world/character.hpp"
#include "game/world/player_controls.hpp"

namespace game {

void stick_record_reset(Ptr<Character> player);
GUEST_ROUTINE(0x800AD610, stick_record_reset);
/// Once a frame.
void stick_record_update(Ptr<Character> player);
GUEST_ROUTINE(0x800AD6BC, stick_record_update);

/// Which buttons have which function under a player's options.
struct ButtonSet {
    u16 action, reload, third;
};
ButtonSet button_set(u8 control_options);
/// Gives the buttons to their functions, as the player has set it.
void player_button_assignment_set(s32 player);
GUEST_ROUTINE(0x800AD8F0, player_button_assignment_set);

inline constexpr Global<0x8011A0A8, double> slow_kinds_push; // the share of the stick that some opponents' kinds have

inline const Stick& stick_of(const Character& player) { return sticks[u32(player.number)]; }

// How far the stick was pushed in the last two frames, while he doesn't walk yet: he starts in the third one.
inline constexpr GlobalArray<0x8015D258, float, 4> last_pushes;
inline constexpr GlobalArray<0x801C37F8, float, 4> pushes_before;
void forget_pushes(const Character& player);

} // namespace game

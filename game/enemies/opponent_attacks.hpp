/// How opponents attack; ordinary enemies fire the same way. And how an opponent aims while he does it.
#pragma once

#include "game/enemies/opponent.hpp"

namespace game {

/// One shot of whatever weapon he has.
void ai_fire_weapon(Ptr<Character> shooter);
GUEST_ROUTINE(0x800AF7D0, ai_fire_weapon);
void ai_fire_double(Ptr<Character> opponent);
GUEST_ROUTINE(0x800AFDFC, ai_fire_double);
void ai_throw_lob(Ptr<Character> opponent); // a bomb
GUEST_ROUTINE(0x800AFAC4, ai_throw_lob);

void ai_attack_cry(Ptr<Character> opponent);
GUEST_ROUTINE(0x800AFFC0, ai_attack_cry, ai_kind_sound_a);
void ai_fall_cry(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B0068, ai_fall_cry, ai_kind_sound_b);

/// A frame of an attack: aims by his weapon and fires on some frames of the motion.
s32 ai_attack_sub_action(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B1834, ai_attack_sub_action);

// --- data ------------------------------------------------------------------------------------------------------------

union ThrowConstants {
    u8 bytes[64];
    // The bombing opponent's: speed = least + distance / (divisor + distance / growth).
    Field<0x00, double> farthest;
    Field<0x08, double> growth;
    Field<0x10, double> divisor;
    Field<0x18, double> least;
    // The first opponent's, and all others': speed = distance / divisor.
    Field<0x20, double> first_divisor;
    Field<0x28, double> first_pitch;
    Field<0x30, double> other_divisor;
    Field<0x38, double> other_pitch;
};
static_assert(fits(&ThrowConstants::farthest, &ThrowConstants::growth, &ThrowConstants::divisor, &ThrowConstants::least,
                   &ThrowConstants::first_divisor, &ThrowConstants::first_pitch, &ThrowConstants::other_divisor,
                   &ThrowConstants::other_pitch));
inline constexpr Global<0x8011A278, ThrowConstants> throw_constants;

/// Angles are for each frame; where there are two, the first counts while he attacks to the left.
union OpponentAimConstants {
    u8 bytes[448];
    // While he raises his weapon.
    Field<0x000, double> raised_rocket_turn;
    Array<0x018, double, 2> raised_barrels_turn;
    Array<0x028, double, 2> raised_sweep;
    Field<0x038, double> raised_above_hip; // of the player
    Field<0x040, double> raised_hand_gun_above_hip;
    // While he lowers it.
    Field<0x048, double> rocket_side;
    Array<0x050, double, 2> lowered_rocket_turn;
    Array<0x060, double, 2> lowered_barrels_turn;
    Array<0x070, double, 2> lowered_sweep;
    Field<0x080, double> pitch_loss; // a share
    // While he fires.
    Field<0x0C0, double> firing_rocket_side;
    Array<0x0C8, double, 2> firing_rocket_turn;
    Field<0x0D8, double> rocket_below_hip;
    Field<0x0E0, double> rocket_share;
    Field<0x0E8, double> flame_swing;
    Array<0x0F0, double, 2> flame_phase_steps;
    Field<0x110, double> barrels_frame;
    Field<0x118, double> barrels_spread;
    Array<0x120, double, 2> sweep;
    Field<0x130, double> sweep_frame;
    Field<0x138, double> above_hip;
    Field<0x140, double> scatter_gun_share;
    Field<0x148, double> hand_gun_above_hip;
    // Frames on which he does something with both hands.
    Field<0x170, double> throw_frame;
    Field<0x178, double> first_throw_frame;
    Field<0x180, double> second_seeking_frame;
    Field<0x188, double> seeking_frame;
    Field<0x198, double> double_shot_frame;
    Field<0x1A0, double> machine_frame;
    Field<0x1A8, double> others_above_hip;
    Field<0x1B0, double> below_hip; // while something is in between
    Field<0x1B8, double> pitch_share;
};
static_assert(fits(&OpponentAimConstants::raised_rocket_turn, &OpponentAimConstants::raised_barrels_turn,
                   &OpponentAimConstants::raised_sweep, &OpponentAimConstants::raised_above_hip,
                   &OpponentAimConstants::raised_hand_gun_above_hip, &OpponentAimConstants::rocket_side,
                   &OpponentAimConstants::lowered_rocket_turn, &OpponentAimConstants::lowered_barrels_turn,
                   &OpponentAimConstants::lowered_sweep, &OpponentAimConstants::pitch_loss,
                   &OpponentAimConstants::firing_rocket_side, &OpponentAimConstants::firing_rocket_turn,
                   &OpponentAimConstants::rocket_below_hip, &OpponentAimConstants::rocket_share,
                   &OpponentAimConstants::flame_swing, &OpponentAimConstants::flame_phase_steps,
                   &OpponentAimConstants::barrels_frame, &OpponentAimConstants::barrels_spread,
                   &OpponentAimConstants::sweep, &OpponentAimConstants::sweep_frame, &OpponentAimConstants::above_hip,
                   &OpponentAimConstants::scatter_gun_share, &OpponentAimConstants::hand_gun_above_hip,
                   &OpponentAimConstants::throw_frame, &OpponentAimConstants::first_throw_frame,
                   &OpponentAimConstants::second_seeking_frame, &OpponentAimConstants::seeking_frame,
                   &OpponentAimConstants::double_shot_frame, &OpponentAimConstants::machine_frame,
                   &OpponentAimConstants::others_above_hip, &OpponentAimConstants::below_hip,
                   &OpponentAimConstants::pitch_share));
inline constexpr Global<0x8011A4D0, OpponentAimConstants> opponent_aim_constants;

} // namespace game

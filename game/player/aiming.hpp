/// A player raises his weapon, fires it, and lowers it. With his back to a wall he leans out past its end to do so, and
/// leans back when he lets go of the button.
#pragma once

#include "game/characters/aim_turns.hpp"
#include "game/characters/hit_reactions.hpp"
#include "game/characters/stances.hpp"
#include "game/world/character.hpp"

namespace game {

/// Raises the weapon. True when he does so now.
bool aim_enter(Ptr<Character> player);
GUEST_ROUTINE(0x8005C984, aim_enter);
/// Counts the frames that the aim has to find its target: those of the raising animation.
void aim_animation_start(Ptr<Character> player);
GUEST_ROUTINE(0x8005C878, aim_animation_start);
/// Leans back to the wall, or steps back when he has leaned far.
void lean_end(Ptr<Character> player);
GUEST_ROUTINE(0x8005D680, lean_end);

// --- his states ------------------------------------------------------------------------------------------------------

void aim_raise_state_handler(Ptr<Character> player);
GUEST_ROUTINE(0x8005D814, aim_raise_state_handler);
void aiming_state_handler(Ptr<Character> player);
GUEST_ROUTINE(0x8005DC88, aiming_state_handler);
void player_aim_track_target(Ptr<Character> player); // while he leans out
GUEST_ROUTINE(0x80060AE0, player_aim_track_target);

// --- animations ------------------------------------------------------------------------------------------------------

inline constexpr Global<0x801054F0, StanceAnimations> raising;
inline constexpr Global<0x80105510, StanceAnimations> raising_crouched;
inline constexpr Global<0x80105570, StanceAnimations> lowering;
inline constexpr Global<0x80105590, StanceAnimations> lowering_crouched;
inline constexpr Global<0x80105610, StanceAnimations> going_down_aiming;
inline constexpr Global<0x80105630, StanceAnimations> rising_aiming;

/// By weapon class.
union WeaponAnimations {
    u8 bytes[8];
    Array<0, s16, 4> by_weapon;
    s16 of(const Character& character) const { return by_weapon[weapon_class_of(character)]; }
};
/// Past the right end near and far, past the left end near and far; the same crouched.
inline constexpr GlobalArray<0x80105530, WeaponAnimations, 8> leaning_out;
/// From the right end, from the left end; the same crouched; from far away, standing and crouched.
inline constexpr GlobalArray<0x801055B0, WeaponAnimations, 6> leaning_back;
// Steps on the spot that the legs make while the aim turns: standing and crouched, to the right and to the left.
inline constexpr GlobalArray<0x80105698, WeaponAnimations, 4> steps_aiming;

/// Shots by the weapon's shot class, and for the kinds from the first opponent on.
union ShotAnimations {
    u8 bytes[34];
    Array<0x00, s16, 6> by_shot_class;
    Array<0x0C, s16, 11> by_kind;
    s16 of(const Character& character) const;
};
static_assert(fits(&ShotAnimations::by_shot_class, &ShotAnimations::by_kind));
inline constexpr Global<0x80105650, ShotAnimations> firing;
inline constexpr Global<0x80105674, ShotAnimations> firing_crouched;
// While he leans: from how he holds the weapon to how he fires it.
inline constexpr GlobalArray<0x80105728, AnimationPair, 17> firing_leaning_crouched;
inline constexpr GlobalArray<0x8010576C, AnimationPair, 17> firing_leaning;

// --- data ------------------------------------------------------------------------------------------------------------

/// How near an end of a wall must be to lean out past it, and how much room that needs: to the left it is positive.
union WallEndReach {
    u8 bytes[32];
    Field<0x00, double> farthest;
    Field<0x08, double> near; // up to there he only leans
    Field<0x10, double> room_near;
    Field<0x18, double> room_far;
};
static_assert(fits(&WallEndReach::farthest, &WallEndReach::near, &WallEndReach::room_near, &WallEndReach::room_far));

union AimingConstants {
    u8 bytes[368];
    Field<0x000, double> uncounted_frames; // of raising
    // Added to the hip's turn when a step is broken off.
    Field<0x008, double> crouched_turn;
    Field<0x010, double> standing_turn;
    // How much farther the end away from the target counts.
    Field<0x018, double> favours_left;
    Field<0x020, double> favours_right;
    Inner<0x028, WallEndReach> left_end;
    Inner<0x048, WallEndReach> right_end;
    Field<0x068, double> raising_return; // steps in which the aim returns
    Field<0x070, double> aiming_return;
    Field<0x078, double> walks_on; // with the stick pushed so far
    // Turns of the body for which the legs make steps.
    Field<0x080, double> steps_right;
    Field<0x088, double> steps_left;
    // Breathing quickens with shots.
    Field<0x0E8, double> quickest_breath;
    Field<0x0F0, double> breath_step;
    // Within these turns the whole figure feels the shot.
    Field<0x150, double> crouched_turn_right;
    Field<0x158, double> turn_left;
    Field<0x160, double> turn_right;
    Field<0x168, double> pellet_frame; // exact
};
static_assert(fits(&AimingConstants::uncounted_frames, &AimingConstants::crouched_turn, &AimingConstants::standing_turn,
                   &AimingConstants::favours_left, &AimingConstants::favours_right, &AimingConstants::left_end,
                   &AimingConstants::right_end, &AimingConstants::raising_return, &AimingConstants::aiming_return,
                   &AimingConstants::walks_on, &AimingConstants::steps_right, &AimingConstants::steps_left,
                   &AimingConstants::quickest_breath, &AimingConstants::breath_step,
                   &AimingConstants::crouched_turn_right, &AimingConstants::turn_left, &AimingConstants::turn_right,
                   &AimingConstants::pellet_frame));
inline constexpr Global<0x80117308, AimingConstants> aiming_constants;

/// The aim of one who leans out looks the other way: his back was to the wall.
union LeaningAimConstants {
    u8 bytes[88];
    Field<0x00, double> height; // where the aim begins over the hip
    Field<0x08, double> half_turn;
    Inner<0x10, AngleBounds> bounds;
    Field<0x30, double> target_height;
    Inner<0x38, TurnLimits> limits;
};
static_assert(fits(&LeaningAimConstants::height, &LeaningAimConstants::half_turn, &LeaningAimConstants::bounds,
                   &LeaningAimConstants::target_height, &LeaningAimConstants::limits));
inline constexpr Global<0x801175B0, LeaningAimConstants> leaning_aim_constants;

} // namespace game

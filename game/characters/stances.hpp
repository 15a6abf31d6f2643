/// Which animation fits how a character stands and moves; and what is over when he does something else.
#pragma once

#include "game/world/character.hpp"
#include "game/world/weapons.hpp"

namespace game {

/// A step comes as a pair of animations, one for each foot.
union StepPair {
    u8 bytes[4];
    Field<0, s16> left_first;
    Field<2, s16> right_first;
};
static_assert(fits(&StepPair::left_first, &StepPair::right_first));

s16 stance_idle_animation(Ptr<Character> character); // his next step when he walks
GUEST_ROUTINE(0x8005C668, stance_idle_animation);
s16 stance_move_animation(Ptr<Character> character, float speed); // and when he runs, or begins to
GUEST_ROUTINE(0x8005C528, stance_move_animation);
inline constexpr Global<0x80117300, double> run_speed; // from which on it is one

/// Steps of all kinds in a row; some are looked up by their place here.
inline constexpr GlobalArray<0x80105AD0, StepPair, 17> walk_pairs;
inline constexpr GlobalArray<0x80105B40, StepPair, 17> run_pairs;
// On stairs, by grip. Running down is the pair after running up.
inline constexpr u8 stairs_walk_pairs[]{3, 7, 10}, stairs_run_pairs[]{4, 9, 14};

// On level ground: by grip, crouched before standing; a standing run is told from its beginning.
inline constexpr GlobalArray<0x80105B14, Ptr<StepPair>, 6> walks;
inline constexpr GlobalArray<0x80105B2C, Ptr<StepPair>, 5> walks_with_lamp;
inline constexpr GlobalArray<0x80105B90, Ptr<StepPair>, 9> runs;
inline constexpr GlobalArray<0x80105BB4, Ptr<StepPair>, 6> runs_with_lamp;

Weapon::Class weapon_class_of(const Character& character); // who has none is as with the first weapon
/// What most motions tell apart: 0 one hand, 2 the launcher, 1 whatever else there is.
u32 grip_of(Weapon::Class weapon);

/// The same for all who may do it: by weapon class, and for the kinds from the first opponent on.
union StanceAnimations {
    u8 bytes[32];
    Array<0x00, s16, 4> by_weapon;
    Array<0x08, s16, 11> by_kind;
    s16 of(const Character& character) const; // by his kind, when he has animations of his own
    s16 of_weapon(const Character& character) const { return by_weapon[weapon_class_of(character)]; }
};
static_assert(fits(&StanceAnimations::by_weapon, &StanceAnimations::by_kind));
inline constexpr Global<0x80105430, StanceAnimations> standing;

/// The way through the door at which he stands.
s16 door_animation(Ptr<Character> character);
GUEST_ROUTINE(0x800AD58C, door_animation);
union DoorAnimations { // by weapon class
    u8 bytes[10];
    Field<0, s16> one_hand;
    Field<4, s16> long_gun;
    Field<8, s16> launcher;
};
inline constexpr Global<0x80105986, DoorAnimations> door_animations;

// --- what is over ----------------------------------------------------------------------------------------------------

/// Everything that a blow, a scene or death interrupts: aiming, leaning, reloading, what he aims at.
void character_clear_state_flags(Ptr<Character> character);
GUEST_ROUTINE(0x800AD504, character_clear_state_flags);
inline constexpr GlobalArray<0x801C3690, Ptr<Character>, 4> old_targets; // what each player had locked on to before

/// The same for one of the others, who keeps his aim.
void character_stop_action(Ptr<Character> character);
GUEST_ROUTINE(0x800AD564, character_stop_action);

void character_nothing(); // nobody calls it
GUEST_ROUTINE(0x800AD230, character_nothing);

} // namespace game

/// From which side a blow came, and how its victim staggers. Directions are those of the blow's flight, from the
/// victim's heading: 0 came from behind, pi from ahead.
#pragma once

#include "game/math/angle_bounds.hpp"
#include "game/world/character.hpp"

namespace game {

/// Finds it for a blow that flew from the attacker to a point, and turns the victim: to face who is before him, or
/// along with the blow.
void blow_direction_find(Ptr<Character> attacker, Ptr<Character> victim, Ptr<Vector> point);
GUEST_ROUTINE(0x800AD0B4, blow_direction_find);
/// Has him stagger as it says.
void blow_animation_request(Ptr<Character> victim);
GUEST_ROUTINE(0x800ACF50, blow_animation_request);
// Both return the animation that they request.
s16 character_stagger_from_behind(Ptr<Character> victim);
GUEST_ROUTINE(0x800ACE30, character_stagger_from_behind, character_table_lookup_a);
s16 character_stagger_from_ahead(Ptr<Character> victim);
GUEST_ROUTINE(0x800ACEC0, character_stagger_from_ahead, character_table_lookup_b);
/// How he stands when it is over.
void character_stand_after_blow(Ptr<Character> victim);
GUEST_ROUTINE(0x800ACFD8, character_stand_after_blow, character_anim_table_lookup);

bool has_low_voice(const Character& character);
/// The cry of somebody who is hit, where he stands. In matches each player has a voice.
void cry_out(const Character& victim);

/// One animation is followed by another. Lists end with -1.
union AnimationPair {
    u8 bytes[4];
    Field<0, s16> ended;
    Field<2, s16> next;
};
static_assert(fits(&AnimationPair::ended, &AnimationPair::next));
/// What follows in a list; `otherwise` when nothing does.
template <class List> s16 animation_after(const List& list, s16 ended, s16 otherwise) {
    for (u32 i = 0; i < list.count && list[i].ended != -1; ++i)
        if (list[i].ended == ended) return list[i].next;
    return otherwise;
}
// How he gets up after a fall: with one hand at the weapon, with both, and with a launcher.
inline constexpr GlobalArray<0x801057B0, AnimationPair, 11> recoveries_crouched;
inline constexpr GlobalArray<0x801057DC, AnimationPair, 11> recoveries_both_hands_crouched;
inline constexpr GlobalArray<0x80105808, AnimationPair, 11> recoveries_launcher_crouched;
inline constexpr GlobalArray<0x80105834, AnimationPair, 11> recoveries;
inline constexpr GlobalArray<0x80105860, AnimationPair, 13> recoveries_both_hands;
inline constexpr GlobalArray<0x80105894, AnimationPair, 11> recoveries_launcher;

inline constexpr GlobalArray<0x801058C0, AnimationPair, 13> stances_after_blow; // otherwise he stands
inline constexpr GlobalArray<0x801058F4, s16, 11> opponents_after_blow;         // by kind, from the first opponent on

union BlowConstants {
    u8 bytes[104];
    // A blow within these came from behind.
    Field<0x00, double> behind_left;
    Field<0x08, double> behind_right;
    Inner<0x10, AngleBounds> bounds;
    // From these on the victim turns to face it. (direction - left) * share is made in a frame, or the same with +.
    Field<0x30, double> ahead_left;
    Field<0x38, double> ahead_right;
    Field<0x40, double> left;
    Field<0x48, double> left_share;
    Field<0x50, double> right;
    Field<0x58, double> right_share;
    Field<0x60, double> frames; // of a turn along with the blow
};
static_assert(fits(&BlowConstants::behind_left, &BlowConstants::behind_right, &BlowConstants::bounds,
                   &BlowConstants::ahead_left, &BlowConstants::ahead_right, &BlowConstants::left,
                   &BlowConstants::left_share, &BlowConstants::right, &BlowConstants::right_share,
                   &BlowConstants::frames));
inline constexpr Global<0x80119FA0, BlowConstants> blow_constants;

} // namespace game

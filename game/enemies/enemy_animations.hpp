/// Which animation an enemy has for what he does. It depends on how he stands, and on how he holds his weapon: those of
/// style 0 with one hand, all others with both.
#pragma once

#include "game/characters/hit_reactions.hpp"
#include "game/characters/motions.hpp"
#include "game/world/character.hpp"

namespace game {

inline void request_animation(const Character& enemy, const CharacterMotion& motion) {
    request_animation(enemy, motion.by_style(enemy));
}
inline bool ended(const Character& enemy) { return enemy.flags.has(Character::ended); }

/// The next step of who walks or runs, once the last one has ended.
void character_select_animation(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CA028, character_select_animation);
inline constexpr Global<0x801103E0, StepPair> upright_walk;            // with one hand at the weapon
inline constexpr Global<0x801103E4, StepPair> upright_walk_both_hands; // on level ground, both of them

// --- standing --------------------------------------------------------------------------------------------------------

s16 character_stance_animation_id(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CA224, character_stance_animation_id);
inline void stand(const Character& enemy) {
    request_animation(enemy, character_stance_animation_id(pointer_to(enemy)));
}
/// The same with his weapon up. With a free line to the player he aims more carefully.
s16 character_aiming_animation_id(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CA264, character_aiming_animation_id, character_stance_animation_id_b);
void character_set_reload_animation(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CA370, character_set_reload_animation, character_set_stance_animation);

/// Has him crouch, or stand up again.
void character_set_crouching(Ptr<Character> enemy, s32 crouches);
GUEST_ROUTINE(0x800CB3C4, character_set_crouching, character_pick_anim_1052_1053);

// He moves his legs between two bursts, and looks to one side or the other at ease.
void character_pick_idle_variation(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CA968, character_pick_idle_variation);
void set_idle_animation(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002E65C, set_idle_animation);
void set_at_ease_animation(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002C364, set_at_ease_animation, set_stance_turn_animation);
void set_rest_animation(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002C3CC, set_rest_animation);

/// At ease beside a wall; the side is a WallSide.
void set_turn_animation(Ptr<Character> enemy, s32 side);
GUEST_ROUTINE(0x8002C3A8, set_turn_animation);
inline constexpr GlobalArray<0x80103BDC, s16, 4> beside_wall;

// --- firing ----------------------------------------------------------------------------------------------------------

/// With which animation he fires out of one of aiming.
s16 upper_animation_lookup(s16 aiming);
GUEST_ROUTINE(0x800CA308, upper_animation_lookup);
inline constexpr GlobalArray<0x801103E8, AnimationPair, 21> firing_animations;
/// Chooses both for who has crouched.
void character_set_upper_animation(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CB384, character_set_upper_animation);

// --- after a hit, and for scripts ------------------------------------------------------------------------------------

/// What follows the animation that has just ended: who fell gets up.
void character_follow_up_animation(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CB58C, character_follow_up_animation);

/// Has him make a motion between what he does. False: he is dead.
bool character_action_request(Ptr<Character> enemy, s32 animation);
GUEST_ROUTINE(0x800CB4F4, character_action_request);

/// What he does between two bursts depends on where the player is.
union IdleConstants {
    u8 bytes[24];
    Field<0x00, double> far;       // he steps nearer
    Field<0x08, double> near;      // and back
    Field<0x10, double> half_view; // in radians, for each degree of the picture's angle
};
static_assert(fits(&IdleConstants::far, &IdleConstants::near, &IdleConstants::half_view));
inline constexpr Global<0x8011B370, IdleConstants> idle_constants;

} // namespace game

/*
 * Turns a blow into a direction, a turn of the victim, a stagger and a cry. blow_direction_find
 * stores the direction in the victim and blow_animation_request reads it there, so it has to come
 * second. The staggers, and the stance that follows them, are only requested here.
 */
#include "game/characters/hit_reactions.hpp"

#include "game/characters/motions.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/place_sounds.hpp"

namespace game {

void blow_direction_find(Ptr<Character> attacker, Ptr<Character> at, Ptr<Vector> point) {
    const Character& victim = *at;
    const BlowConstants& constants = *blow_constants;
    const Point from = *attacker->hip;
    const float flight = atan2_f32(point->x - from.x, point->z - from.z);
    // His aim counts as well as his heading: with a flight of 2.5, a heading of 1 and an aim of
    // 0.5 the direction is 1. The height of the point plays no part.
    const float direction = constants.bounds->within(flight - (victim.heading + victim.aim_yaw));
    victim.shot_direction = direction;
    victim.turn_frames = 5;
    // From ahead the step goes by the distance from left or -right; otherwise it is an even part
    // of the direction, 0.1 for 0.5 if frames is 5.
    const double step = direction >= constants.ahead_left     ? (direction - constants.left) * constants.left_share
                        : direction <= -constants.ahead_right ? (direction + constants.right) * constants.right_share
                                                              : direction / constants.frames;
    victim.turn_step = float(step);
}

void blow_animation_request(Ptr<Character> victim) {
    const float direction = victim->shot_direction;
    // The sign picks the limit, as the two may differ. A direction equal to its limit counts as
    // from ahead.
    const bool from_behind =
        direction >= 0 ? direction < blow_constants->behind_left : -direction < blow_constants->behind_right;
    from_behind ? character_stagger_from_behind(victim) : character_stagger_from_ahead(victim);
}

namespace {

s16 stagger(const Character& victim, const CharacterMotion& motion) {
    constexpr u8 also_one_hand = 5; // a class that has no motions of its own
    // by_weapon would give this class the animation for both hands, as it does with all that is
    // neither one-handed nor a launcher.
    const s16 animation =
        weapon_class_of(victim) == also_one_hand ? motion.one_hand.of(victim) : motion.by_weapon(victim);
    request_animation(victim, animation);
    return animation;
}

} // namespace

s16 character_stagger_from_behind(Ptr<Character> victim) { return stagger(*victim, motions::staggers_forward); }
s16 character_stagger_from_ahead(Ptr<Character> victim) { return stagger(*victim, motions::staggers); }

void character_stand_after_blow(Ptr<Character> at) {
    const Character& victim = *at;
    const s32 opponent = victim.kind - CharacterKind::first_opponent;
    // Kinds before the first opponent come out negative, so both ends are checked before the cast
    // to an index.
    if (victim.flags.has(Character::has_own_animations) && opponent >= 0 && opponent < s32(opponents_after_blow.count))
        return request_animation(victim, opponents_after_blow[u32(opponent)]);
    request_animation(victim, animation_after(stances_after_blow, victim.animation, standing->of_weapon(victim)));
}

bool has_low_voice(const Character& character) {
    const u8 kind = character.kind;
    return kind == CharacterKind::low_voiced || kind == CharacterKind::low_voiced_too ||
           kind == CharacterKind::wandering_opponent;
}

void cry_out(const Character& victim) {
    const bool is_low = has_low_voice(victim) || victim.kind == CharacterKind::brings_repeater; // low only here
    const bool is_first = victim.number == 0;
    // Alone only the pitch of the voice matters; in matches the number picks between two pairs.
    const u8 voice = player_mode_bits.has(one_player) ? (is_low ? first_players_low_cry : cry)
                     : is_low                         ? (is_first ? first_players_low_cry : other_players_low_cry)
                                                      : (is_first ? first_players_cry : other_players_cry);
    sound_kind_request(voice, victim.position->x, victim.position->z, 0);
}

extern const std::span<const RoutineEntry> hit_reaction_routines{
    routines<blow_direction_find, blow_animation_request, character_stagger_from_behind, character_stagger_from_ahead,
             character_stand_after_blow>};

} // namespace game

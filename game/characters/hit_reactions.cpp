#include "game/characters/hit_reactions.hpp"

#include "game/characters/stances.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/place_sounds.hpp"

#include <algorithm>

namespace game {

void blow_direction_find(Ptr<Character> attacker, Ptr<Character> at, Ptr<Vector> point) {
    const Character& victim = *at;
    const BlowConstants& constants = *blow_constants;
    const Point from = *attacker->hip;
    const float flight = atan2_f32(point->x - from.x, point->z - from.z);
    const float direction = constants.bounds->within(flight - (victim.heading + victim.aim_yaw));
    victim.shot_direction = direction;
    victim.turn_frames = u8(5);
    const double step = direction >= constants.ahead_left     ? (direction - constants.left) * constants.left_share
                        : direction <= -constants.ahead_right ? (direction + constants.right) * constants.right_share
                                                              : direction / constants.frames;
    victim.turn_step = float(step);
}

void blow_animation_request(Ptr<Character> victim) {
    const float direction = victim->shot_direction;
    const bool from_behind =
        direction >= 0 ? direction < blow_constants->behind_left : -direction < blow_constants->behind_right;
    from_behind ? character_table_lookup_a(victim) : character_table_lookup_b(victim);
}

namespace {

struct Stagger { // standing and crouched
    s16 standing, crouched;
};
s16 stagger(const Character& victim, Stagger one_hand, Stagger launcher, Stagger otherwise) {
    constexpr u8 also_one_hand = 5; // a class that has no motions of its own
    const Weapon::Class weapon = weapon_class_of(victim);
    const Stagger& way = weapon == Weapon::one_hand || weapon == also_one_hand ? one_hand
                         : weapon == Weapon::launcher_class                    ? launcher
                                                                               : otherwise;
    const s16 animation = victim.flags.has(Character::crouches) ? way.crouched : way.standing;
    request_animation(victim, animation);
    return animation;
}

} // namespace

s16 character_table_lookup_a(Ptr<Character> victim) {
    return stagger(*victim, {1076, 1245}, {1682, 1769}, {2082, 2191});
}
s16 character_table_lookup_b(Ptr<Character> victim) {
    return stagger(*victim, {1074, 1243}, {1680, 1767}, {2080, 2189});
}

void character_anim_table_lookup(Ptr<Character> at) {
    const Character& victim = *at;
    const s32 opponent = victim.kind - CharacterKind::first_opponent;
    if (victim.flags.has(Character::has_own_animations) && opponent >= 0 && opponent < s32(opponents_after_blow.count))
        return request_animation(victim, opponents_after_blow[u32(opponent)]);
    request_animation(victim, animation_after(stances_after_blow, victim.animation, standing->of_weapon(victim)));
}

void cry_out(const Character& victim) {
    constexpr u8 low_voices[]{35, 28, 57, 47};
    const bool is_low = std::ranges::find(low_voices, victim.kind.value()) != std::end(low_voices);
    const bool is_first = victim.number == 0;
    const u8 voice = player_mode_bits.has(one_player) ? (is_low ? first_players_low_cry : cry)
                     : is_low                         ? (is_first ? first_players_low_cry : other_players_low_cry)
                                                      : (is_first ? first_players_cry : other_players_cry);
    sound_kind_request(voice, victim.position->x, victim.position->z, 0);
}

extern const std::span<const RoutineEntry> hit_reaction_routines{
    routines<blow_direction_find, blow_animation_request, character_table_lookup_a, character_table_lookup_b,
             character_anim_table_lookup>};

} // namespace game

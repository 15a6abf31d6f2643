#include "game/enemies/enemy_hits.hpp"

#include "game/characters/character_sounds.hpp"
#include "game/characters/stances.hpp"
#include "game/enemies/enemy_animations.hpp"
#include "game/enemies/enemy_keeper.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/enemies/saved_enemies.hpp"
#include "game/game_state.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/noises.hpp"
#include "game/world/place_sounds.hpp"

#include <algorithm>

namespace game {
namespace {

enum Zone : s32 { from_behind = -1, head, chest, belly, left_arm, right_arm, left_leg, right_leg };

struct Hit {
    s32 zone;
    s32 damage;
};

bool came_from_behind(const Character& enemy) {
    const float direction = enemy.shot_direction;
    return std::abs(direction) < enemy_hit_constants->behind[direction < 0];
}

Hit hit_of(const Character& enemy, s32 damage) {
    const auto met = [&](std::initializer_list<Bone::Number> bones) {
        return std::ranges::any_of(bones, [&](Bone::Number bone) { return enemy.hit_bones >> bone & 1; });
    };
    Hit hit{head, 2 * damage};
    if (met({Bone::head})) hit.damage = enemy.kind == CharacterKind::armour ? 3 * damage : s8(enemy_health(enemy.kind));
    else if (met({Bone::chest})) hit = {chest, 3 * damage};
    else if (met({Bone::waist})) hit = {belly, 3 * damage};
    else if (met({Bone::left_upper_arm, Bone::left_forearm})) hit.zone = left_arm;
    else if (met({Bone::right_upper_arm, Bone::right_forearm})) hit.zone = right_arm;
    else if (met({Bone::left_thigh, Bone::left_shin})) hit.zone = left_leg;
    else if (met({Bone::right_thigh, Bone::right_shin})) hit.zone = right_leg;
    if (came_from_behind(enemy)) hit = {from_behind, 4 * hit.damage};
    return hit;
}

s16 motion_of_hit(const Character& enemy, s32 zone) {
    if (zone == from_behind) return motions::is_knocked_down.by_style(enemy);
    const u32 stance = (enemy.style ? 2u : 0u) + enemy.flags.has(Character::crouches);
    return (enemy.health > 0 ? staggering[stance] : falling[stance]).by_part[zone];
}

/// Turns him to where the shot came from.
void face_shot(const Character& enemy) {
    const EnemyHitConstants& constants = *enemy_hit_constants;
    const float direction = enemy.shot_direction;
    enemy.turn_frames = 3;
    enemy.turn_step = float(constants.turn_share *
                            (direction >= 0 ? direction - constants.left_turn : direction + constants.right_turn));
}

void make_noise(const Character& enemy) {
    const Point place = *enemy.position;
    noise_event_add(place.x, place.y, place.z, soft_noise, enemy.area);
}

} // namespace

bool ai_character_take_hit(Ptr<Character> at, s32 blow) {
    constexpr s32 by_player = 0x80;
    const Character& enemy = *at;
    sound_kind_request(enemy_shot, enemy.position->x, enemy.position->z, enemy.hit_bones >> Bone::head & 1);
    make_noise(enemy);
    ++stage_progress->hits_on_enemies;
    enter(enemy, EnemyState::is_hit);

    const Hit hit = hit_of(enemy, blow & ~by_player);
    enemy.health = s8(std::max(0, enemy.health - hit.damage));
    const bool is_clean = hit.damage >= s8(enemy_health(enemy.kind)), lives = enemy.health > 0;
    if (!lives) enemy.presence = u16(Body::hit);
    if (enemy.kind != CharacterKind::armour && (is_clean || (!lives && !(blow & by_player))))
        ++stage_progress->clean_hits;

    if (hit.zone == from_behind) timed_turn_start(enemy, 0, 0);
    else face_shot(enemy);
    constexpr u8 falls_otherwise = 0x40; // of the traits
    s16 motion = motion_of_hit(enemy, hit.zone);
    if (!lives && enemy.traits & falls_otherwise) motion = motions::dies_otherwise;
    if (enemy.notices.has(Character::kneels)) motion = motions::staggers_on_knee;
    request_animation(enemy, motion);
    character_stop_action(at);
    aim_return_start(enemy, enemy_hit_constants->aim_return);
    return lives;
}

bool character_call_out(Ptr<Character> at) {
    enum Call : u16 { to_others = 132, alone = 133, alone_too = 134, attacks = 135, nearby = 136 };
    constexpr u16 channel = 3;
    constexpr s32 reverb = 20;
    if (sound_channel_is_active(channel)) return false;

    const Character& enemy = *at;
    const bool odd = frame_counter & 1;
    u16 call = attacks;
    if (count_enemies_in_play() == 1) {
        if (player_of_enemies().state == PlayerState::moves) call = odd ? alone_too : alone;
    } else if (enemy.player_distance < enemy_hit_constants->near_player) {
        call = odd ? nearby : attacks;
    } else {
        call = odd ? to_others : attacks;
    }
    const Local<s16> volume, pan;
    character_sound_volume_pan(at, 127, volume, pan);
    sound_play(channel, call, *volume, *pan, reverb);
    make_noise(enemy);
    return true;
}

extern const std::span<const RoutineEntry> enemy_hit_routines{routines<ai_character_take_hit, character_call_out>};

} // namespace game

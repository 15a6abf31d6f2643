/*
 * Makes a shot from a character's hand or a turret, flies it frame by frame and draws it as a
 * line. The spawn first finds a path, a start and a target, then turns it into a bearing, which
 * pellets alter, and only then starts the flight and shows the flash, smoke and sound. Each update
 * keeps the old place as the missile's home before it moves, and the drawing joins home and
 * position, so the line covers the last move. A stamp set at the spawn ties the shot to scenes or
 * to play.
 */
#include "game/weapons/shots.hpp"

#include "game/camera/camera.hpp"
#include "game/effects/flames.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/stage/stages.hpp"
#include "game/weapons/aim_line.hpp"
#include "game/weapons/hand/muzzle_flash.hpp"
#include "game/weapons/hits.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/things.hpp"
#include "game/world/weapons.hpp"
#include "vesperin/os_routines.hpp"

#include <cmath>

namespace game {
namespace {

constexpr s16 longest_flight = 51; // in frames
constexpr double below_muzzle = 3; // the line of fire lies that much under the muzzle

bool in_scene() { return game_mode_bits.has(event_is_updated); }

// The kind alone is not enough: without its own animations, a character of these kinds counts as
// any other shooter.
bool follows_barrel(const Character& shooter) {
    if (!shooter.flags.has(Character::has_own_animations)) return false;
    switch (shooter.kind) {
    case CharacterKind::humming_opponent:
    case CharacterKind::wandering_opponent:
    case CharacterKind::two_handed_opponent:
    case CharacterKind::routed_opponent:
    case CharacterKind::last_opponent: return true;
    default: return false;
    }
}

/// Where a shot begins, along the hand's x: inside the gun, so that nothing stands between it and the muzzle.
float start_along_barrel(const ObjectSlot& slot, const Character& shooter) {
    const u8 kind = shooter.kind;
    if (slot.role & enemy_role && (kind == CharacterKind::humming_opponent ||
                                   kind == CharacterKind::wandering_opponent || kind == CharacterKind::last_opponent))
        return 20;
    // The subtraction is unsigned, so a kind below the first opponent wraps round to a huge row
    // and fails the test against the table's 11 entries. One below gives 0xFFFFFFFF.
    const u32 row = kind - u32(CharacterKind::first_opponent);
    if (shooter.flags.has(Character::has_own_animations) && row < opponents_muzzles.count)
        return opponents_muzzles[row];
    return -20;
}

struct Path {
    Point start, target;
};

// Both points come out of the turret's own frame through current_matrix, which is overwritten here
// and stays so.
Path path_of_turret(const Prop& turret) {
    const ShotConstants& constants = *shot_constants;
    copy(Ptr<Matrix>(current_matrix), Ptr<Matrix>(turret.matrix));
    const double height = constants.turret_height;
    return {matrix_point(0.0, height, double(constants.turret_muzzle)),
            matrix_point(0.0, height, double(constants.turret_target))};
}

// The order of the cases matters: scenes come first, then characters that follow their barrel,
// then enemies, and only a player gets as far as the aim lines. Start points lie on the lowered
// line, while targets along the barrel keep the muzzle's full height.
Path path_from_hand(const Shot& shot, const ObjectSlot& slot, const Character& shooter, Point target, s16 mode) {
    const ShotConstants& constants = *shot_constants;
    const Muzzle& muzzle = muzzle_of_weapon(shooter.weapon);
    const double height = muzzle.y, line = height - below_muzzle;
    const Bone::Number hand = mode == from_left_hand ? Bone::left_hand : Bone::right_hand;
    const auto along_barrel = [&](double reach) { return point_at_hand(shooter, muzzle.x + reach, height, hand); };

    if (in_scene()) {
        const Point start = point_at_hand(shooter, muzzle.x, line);
        return {start, target.x != 0 ? target : point_at_hand(shooter, muzzle.x + constants.reach_in_scenes, height)};
    }
    const Point start = point_at_hand(shooter, start_along_barrel(slot, shooter), line, hand);
    if (is_player(slot)) shot.missile->shooter_number = shooter.number.value();
    if (follows_barrel(shooter)) {
        shot.missile->state = Shot::not_aimed;
        return {start, along_barrel(constants.reach_of_played_opponents)};
    }
    if (!is_player(slot)) return {start, along_barrel(constants.reach_of_enemies)};
    // Without an aim line the player's shot goes along the barrel, with the reach of enemies.
    const Ptr<ObjectSlot> line_slot = aim_lines[u32(shooter.number)];
    if (!line_slot) return {start, along_barrel(constants.reach_of_enemies)};

    const AimLine& aim = *line_slot->record.as<AimLine>();
    // Pellets leave the aimed course in scatter(), so what the aim line met is not noted for them.
    // They still start out towards its end.
    const bool scatters = weapon_classes[shooter.weapon] == Weapon::scatter && mode != single_shot;
    if (!scatters && aim.result != AimLine::lost && aim.met != AimLine::nothing) {
        shot.aimed_at = aim.met;
        shot.aimed_detail = aim.detail;
        shot.aimed_face = aim.face;
        copy(shot.aimed_place, aim.hit_place);
    }
    return {start, *aim.end};
}

// Changes a bearing that is already aimed, so it has to run before missile_fly takes it. The low
// two bits of the counter give a chance of 0 to 3; 3 is past the three pitches and takes the first
// heading instead.
void scatter(Bearing& bearing, s16 mode) {
    const PelletSpread& spread = *pellet_spread;
    const u32 chance = u32(osGetCount_trelix()) & 3;
    const s8 pitch = chance < 3 ? s8(spread.pitches[s32(chance)]) : s8(spread.headings[0]);
    // Modes 1 to 4 pick headings 1 to 4. Modes 5 and 10 would read past the five entries, so they
    // scatter in pitch only.
    if (mode <= last_pellet)
        bearing.heading = float(bearing.heading + spread.headings[mode] * shot_constants->heading_step);
    bearing.pitch = float(bearing.pitch + pitch * shot_constants->pitch_step);
}

void colour_line(const Shot& shot, bool by_player) {
    // The tail's alpha is 0 and the head's 255, so the line fades out backwards. Only the tail's
    // tint tells a player's shot from others.
    constexpr u8 tails[2][4]{{255, 255, 239, 0}, {240, 255, 255, 0}}, head[4]{255, 255, 175, 255};
    for (s32 i = 0; i < 4; ++i) {
        shot.line[0].colour[i] = tails[by_player][i];
        shot.line[1].colour[i] = head[i];
    }
}

u16 sound_channel(const ObjectSlot& slot, const Character& shooter) {
    // In a game for one the role and the weapon's class decide; otherwise the shooter's number
    // does, and numbers other than 1 and 2 share 9.
    if (player_mode_bits.has(one_player)) {
        if (slot.role == player_role) return 0;
        return weapon_classes[shooter.weapon] == Weapon::scatter ? 9 : 1;
    }
    return shooter.number == 1 ? 5 : shooter.number == 2 ? 6 : 9;
}

/// Flash, smoke and sound.
void show_shot_from_hand(const Shot& shot, Ptr<ObjectSlot> slot, const Character& shooter, Point heard_at, s16 mode) {
    const u8 weapon = shooter.weapon;
    // Pellets and silent shots get neither flash nor smoke here. The sound further down is for
    // single shots alone, so a shot from the left hand flashes without one.
    if (mode == single_shot || mode == from_left_hand) {
        const Muzzle& muzzle = muzzle_of_weapon(weapon);
        const Local<Vector> place;
        *place = point_at_hand(shooter, muzzle.x, muzzle.y - below_muzzle,
                               mode == from_left_hand ? Bone::left_hand : Bone::right_hand);
        if (!shooter.intents.has(Character::has_quiet_gun))
            muzzle_flash_spawn(slot, place->x, place->y, place->z, shot.missile->angles);
        if (weapon < shot_smokes.count && shot_smokes[weapon] != 255) rising_puff_spawn(place, shot_smokes[weapon]);
    }
    if (mode == single_shot && weapon < shot_sounds.count)
        play_at(heard_at, sound_channel(*slot, shooter), shot_sounds[weapon], 127);
}
void show_shot_of_turret(const Shot& shot, Ptr<ObjectSlot> slot) {
    constexpr u16 turret_sound = 55;
    const Ptr<Vector> place = shot.missile->position;
    // With the first camera at the gun, a puff takes the place of the flash.
    if (cameras[0] && cameras[0]->mode == Camera::at_gun) rising_puff_spawn(place, 0);
    else muzzle_flash_spawn(slot, place->x, place->y, place->z, shot.missile->angles);
    play_at(*place, 1, turret_sound, 127);
}

} // namespace

u8 weapon_of(Ptr<ObjectSlot> shooter) {
    const Ptr<Character> character = character_of(shooter);
    return character ? u8(character->weapon) : u8(Weapon::turret);
}

void spawn_projectile(Ptr<ObjectSlot> shooter, float x, float y, float z, float speed, u32, s16 mode) {
    const Ptr<ObjectSlot> slot = missile_alloc(shooter, Missile::shot, shot_role, 128);
    if (!slot) return;
    const Ptr<Shot> shot = slot->record.as<Shot>();
    const Missile& missile = *shot->missile;
    slot->update = callback<projectile_update>;
    slot->draw = callback<projectile_draw>;

    const Ptr<Character> character = character_of(shooter);
    const u8 weapon = weapon_of(shooter);
    // The class is stored as the missile's number, and the test for scattering below relies on it.
    // Weapons past the table get 0.
    missile.number = weapon < weapon_classes.count ? weapon_classes[weapon] : u8(0);
    missile.weapon = weapon;
    *missile.size = {20, 0, 20};
    shot->stamp = in_scene() ? Shot::fired_in_scene : Shot::fired_in_play;
    shot->shooter_role = float(shooter->role.value());
    const s16 length = character ? muzzle_of_weapon(weapon).x.value() : s16(0);
    // Counts the frames that the shot needs to clear the barrel, plus one. A length of 60 at a
    // speed of 30 gives 3, so it is drawn once its count of frames reaches 3; a turret's length of
    // 0 gives 1. The speed is a divisor and must not be 0.
    shot->hidden_frames = s16(to_s32(std::abs(float(length)) / speed) + 1);

    const Path path = character ? path_from_hand(*shot, *shooter, *character, {x, y, z}, mode)
                                : path_of_turret(*shooter->record.as<Prop>());
    Bearing bearing = bearing_between(path.start, path.target);
    if (mode != single_shot && missile.number == Weapon::scatter) scatter(bearing, mode);
    *missile.position = path.start;
    *missile.home = path.start;
    missile.speed = 2 * speed;
    missile_fly(missile, bearing, missile.speed);

    colour_line(*shot, shooter->role == player_role);
    // Flash and smoke use the missile's place and angles, so this comes after the flight is set
    // up.
    if (character) show_shot_from_hand(*shot, shooter, *character, {x, y, z}, mode);
    else show_shot_of_turret(*shot, shooter);
    object_matrix_build(shot.as<ModelRecord>());
    slot->drawable = 1;
}

void projectile_update(Ptr<ObjectSlot> slot) {
    const Shot& shot = *slot->record.as<Shot>();
    const Missile& missile = *shot.missile;
    const Ptr<Character> shooter = character_of(slot->owner), player = player_records[0];

    const bool player_died = player_mode_bits.has(one_player) && player && player->health <= 0;
    // A shot fired in play ends when a scene begins, and one from a scene ends when play resumes.
    const bool other_mode = in_scene() != (shot.stamp == Shot::fired_in_scene);
    const bool shooter_gone = shooter && (shooter->flags.has(Character::leaves) || shooter->health <= 0);
    copy(missile.home, missile.position);
    const Point place = *missile.position;
    const double edge = shot_constants->world_edge;
    // The ceiling depends on the stage: 800 for stage data 0 and 1, 1500 from 2 on.
    const float top = stage_data_index >= 2 ? 1500 : 800;
    const bool outside = place.y > top || place.x < 0 || place.x > edge || place.z < 0 || place.z > edge;

    // The step stands last so that a shot which ends for another reason does not make it and can
    // hit nothing more. An ended shot is freed without moving.
    if (player_died || other_mode || shooter_gone || outside || missile.frames >= longest_flight ||
        projectile_step(slot)) {
        object_free(slot);
        return;
    }
    missile_move(missile);
    ++missile.frames;
}

void projectile_draw(Ptr<ObjectSlot> slot) {
    const Shot& shot = *slot->record.as<Shot>();
    if (shot.missile->frames < shot.hidden_frames) return;
    line_end_set(shot.line[0], *shot.missile->home);
    line_end_set(shot.line[1], *shot.missile->position);
    append(main_gfx_pointer,
           {gfx::load_matrix(fixed_identity_matrix), gfx::call(tracer_setup), gfx::load_vertices(shot.line, 2),
            gfx::line(0, 1, 0), gfx::low_mode(0, 2, 0), gfx::pipe_sync()});
}

extern const std::span<const RoutineEntry> shot_routines{
    routines<spawn_projectile, projectile_update, projectile_draw>};

} // namespace game

/*
 * Works one shared stream of fire from the trigger to whatever it burns. While it fires, the
 * update looks for an obstacle over the full reach, then tests the present length, lets the stream
 * grow or cuts it at what it met, and only then sheds puffs and reshapes the mesh, since both use
 * the new length. While it is idle, the mesh's near end catches up with the far one and the length
 * falls to 0. Aiming comes last, so each test uses the heading and pitch left by the update
 * before, or by the spawn.
 */
#include "game/weapons/flame_stream.hpp"

#include "game/characters/damage.hpp"
#include "game/effects/flames.hpp"
#include "game/game_state.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/props/pieces.hpp"
#include "game/system/keyed_list.hpp"
#include "game/system/pad_input.hpp"
#include "game/weapons/flame_puffs.hpp"
#include "game/weapons/ray.hpp"
#include "game/world/area_boxes.hpp"
#include "game/world/areas.hpp"
#include "game/world/player_controls.hpp"
#include "game/world/sweeps.hpp"
#include "game/world/things.hpp"
#include "game/world/weapons.hpp"

#include <algorithm>
#include <cmath>

namespace game {
namespace {

constexpr u16 aim_button = 0x0010;
constexpr u8 commanded_to_fire = 0x20; // among an opponent's marks
constexpr s32 far_end_margin = 150;    // the drawn stream ends before the real one

// Gives 0 when the list holds nothing for the flame thrower. That is neither start nor stop, so
// the stream goes on as it was.
u32 script_command() {
    const Local<s16> command;
    const Local<u32> value;
    return keyed_list_take(for_flame_thrower, 0, command, 1, value) ? u32(*command) : 0;
}

/// A player who holds the aim and presses fire, an opponent's own decision, or a script.
struct Trigger {
    // by_player is false for scripts alone; an opponent's own decision sets it too. It makes a
    // start reset the age.
    bool starts, stops, by_player;
};
Trigger trigger_of(const FlameStream& stream, const Character& character) {
    // A start sets the age to 1, and the same update makes it 2. The firing updates thus see 2 to
    // 31, and the one that sees 31 is the thirtieth and last. Only the branch for players' buttons
    // applies this limit.
    constexpr s16 longest_burst = 30;
    if (game_mode_bits.has(event_is_updated)) {
        const u32 command = script_command();
        return {command == FlameStream::start, command == FlameStream::stop, false};
    }
    if (player_mode_bits.has(one_player)) {
        const bool fires = character.phase & commanded_to_fire;
        return {fires, !fires, true};
    }
    const u32 player = u16(character.number) & 3;
    const bool aims = input_held[player].has(aim_button);
    return {aims && input_pressed[player].has(button_assignments[player].action), !aims || stream.age > longest_burst,
            true};
}

// --- its way ---------------------------------------------------------------------------------------------------------

struct Way {
    Point from, to;
};
// The line starts above the character's own position, not at the nozzle, and follows the missile's
// heading and pitch. The pitch is negated because flame_stream_aim stores it with its sign turned.
Way way_of(const FlameStream& stream, const Character& character, float length) {
    constexpr s16 fires_standing = 201; // an opponent's state
    const Missile& missile = *stream.missile;
    float height = point_at_hand(character, 0, muzzle_of_weapon(character.weapon).y).y;
    if (player_mode_bits.has(one_player) && character.state == fires_standing) {
        height = 118;
        // Written to the record, so the shot stays level until flame_stream_aim sets the pitch
        // again at the end of the update.
        missile.pitch = 0;
    }
    const Point from{character.position->x, height, character.position->z};
    return {from, moved(from, way_along({-missile.pitch, missile.heading}, length))};
}

/// The floor or the ceiling of his area, when nothing lies before it.
struct Level {
    u8 face;
    Point place;
};
// An area index of -1 means there is no floor or ceiling to meet, and a ceiling counts only in a
// closed area. With no_face the place is just the end of the way.
Level level_on(Way way, s16 area_index) {
    if (area_index == -1) return {no_face, way.to};
    const Area& area = stage_areas[u32(area_index)];
    if (way.to.y < area.floor) return {top_face, place_at_height(way.from, way.to, area.floor)};
    if (area.flags.has(Area::closed) && way.to.y > area.ceiling)
        return {bottom_face, place_at_height(way.from, way.to, area.ceiling)};
    return {no_face, way.to};
}

// Trace and hit share this, so both meet the same kinds of obstacle. Slopes are left out in
// one-player mode.
void search(Ray& ray, Ptr<ObjectSlot> slot, s32 pieces) {
    if (pieces > 0) ray.meet_walls(pieces);
    ray.meet_boxes();
    ray.meet_bodies(slot, swept_players | swept_things);
    if (!player_mode_bits.has(one_player)) ray.meet_slopes();
}

// Runs on each firing update that ends at a body, so a player who stays in the fire is dealt 30
// each time. A character who isn't a player takes nothing here but still counts as reached, which
// cuts the stream there.
s32 burn(const ObjectSlot& hit, const FlameStream& stream, const Character& character) {
    constexpr s16 spares_others = 204; // a state
    constexpr s32 damage = 30;
    switch (hit.kind) {
    case 0:
        if (is_player(hit) && character.state != spares_others) {
            character.shot_direction = wrapped_angle(stream.missile->heading - (character.heading + character.aim_yaw));
            character_apply_damage(damage, hit.record.as<Character>(), nobody);
        }
        return reaches_character;
    case 1: {
        const Prop& thing = *hit.record.as<Prop>();
        thing.shooter_number = character.number;
        if (thing.role & prop_thing) thing.hit_points = 0;
        break;
    }
    case 7: {
        const Breakable& thing = *hit.record.as<Breakable>();
        thing.breaker = character.number;
        // Changed only from not_broken, so fire that stays on it doesn't set a later state back.
        if (thing.state == not_broken) thing.state = was_hit;
        break;
    }
    }
    return reaches_thing;
}

} // namespace

bool spawn_flame_stream(Ptr<ObjectSlot> character) {
    const Ptr<ObjectSlot> slot = missile_alloc(character, Missile::flame, shot_role, 32);
    if (!slot) return false;
    const Ptr<FlameStream> stream = slot->record.as<FlameStream>();
    const Character& record = *character->record.as<Character>();
    const Muzzle& muzzle = muzzle_of_weapon(record.weapon);
    slot->update = callback<flame_stream_update>;
    slot->draw = callback<flame_stream_draw>;
    *stream->missile->position = point_at_hand(record, muzzle.x, muzzle.y);
    stream->missile->model = stream_model;
    flame_stream_aim(stream, pointer_to(record));
    object_matrix_build(stream.as<ModelRecord>());
    slot->drawable = 1;
    stream_length = 0.0f;
    return true;
}

void flame_stream_update(Ptr<ObjectSlot> slot) {
    const Ptr<FlameStream> stream = slot->record.as<FlameStream>();
    const Missile& missile = *stream->missile;
    const Ptr<Character> character = slot->owner->record.as<Character>();
    const FlameStreamConstants& constants = *flame_stream_constants;
    const bool player_died = player_mode_bits.has(one_player) && player_records[0] && player_records[0]->health <= 0;
    if (character->flags.has(Character::leaves) || player_died) {
        object_free(slot);
        return;
    }

    const Muzzle& muzzle = muzzle_of_weapon(character->weapon);
    const Trigger trigger = trigger_of(*stream, *character);
    if (missile.state == FlameStream::fires) {
        const Local<Vector> end, place, angles;
        *end = point_at_hand(*character, constants.far_point, muzzle.y);
        // Until now end is a point far along the barrel. A trace that meets something replaces it,
        // even while the stream is too short to get there, and a hit replaces it again. With
        // nothing in the full reach, the shorter test is skipped.
        const s32 hit = flame_stream_trace(slot, end) ? flame_stream_hit(slot, place, angles) : s32(reaches_nothing);
        if (hit == reaches_nothing) {
            // The length is compared before it grows, so it can pass longest by up to one growth.
            if (stream_length <= constants.longest) stream_length += constants.growth;
        } else {
            stream_length = stream_hit_distance = distance_between(*missile.position, *place);
            if (hit != reaches_character && stream->age % 8 == 0) spawn_fire_burst_alt(place, angles);
            *end = Point(*place);
        }
        flame_stream_emit_puffs(slot, end);
        flame_stream_mesh_update(1);
        // Checked after the work, so the update that stops still burns and sheds puffs.
        if (trigger.stops) missile.state = FlameStream::idle;
    } else if (missile.state == FlameStream::idle) {
        flame_stream_mesh_update(0);
        if (trigger.starts) {
            constexpr u16 fire_sound = 62;
            constexpr float first_length = 50;
            play_at(*missile.position, 1, fire_sound, 127);
            missile.state = FlameStream::fires;
            // Set after the idle mesh update, which may put the length back to 0.
            stream_length = first_length;
            if (trigger.by_player) stream->age = 1;
        }
    }

    constexpr s16 images = 8;
    if (stream->age % 2 == 0) stream->image = s16((stream->image + 1) % images);
    ++stream->age;
    flame_stream_aim(stream, character);
    // The position takes the nozzle that flame_stream_aim has just stored as home, so this must
    // follow it and come before the matrix.
    copy(missile.position, missile.home);
    object_matrix_build(stream.as<ModelRecord>());
}

// Takes two points on the barrel's line, one at the muzzle and one farther out by barrel, and uses
// the bearing between them, so the stream follows the pose of the hand.
void flame_stream_aim(Ptr<FlameStream> stream, Ptr<Character> character) {
    const Muzzle& muzzle = muzzle_of_weapon(character->weapon);
    const Point nozzle = point_at_hand(*character, muzzle.x, muzzle.y);
    const Bearing bearing =
        bearing_between(nozzle, point_at_hand(*character, muzzle.x + flame_stream_constants->barrel, muzzle.y));
    *stream->missile->home = nozzle;
    stream->missile->heading = bearing.heading;
    stream->missile->pitch = -bearing.pitch;
}

void flame_stream_mesh_update(s32 firing) {
    constexpr s32 near_end[]{0, 3, 4, 7}, far_end[]{1, 2, 5, 6};
    wait_for_graphics_tasks(); // all streams share the mesh, and the last frame may still show it
    const auto place = [](const s32(&corners)[4], s32 z) {
        for (const s32 i : corners) stream_mesh[u32(i)].position[2] = s16(z);
    };
    const FlameStreamConstants& constants = *flame_stream_constants;
    // A length of 400 is drawn to 250. A new stream of 50 is drawn to 0, so it has no extent until
    // it passes 150.
    const s32 length = to_s32(stream_length.value()), end = std::max(length - far_end_margin, 0);
    if (firing) {
        const s16 width = to_s16(length * constants.width);
        place(near_end, 0);
        place(far_end, end);
        // Only the far corners widen, one face in x and the other in y, in proportion to the full
        // length rather than the drawn one.
        stream_mesh[2].position[0] = stream_mesh[5].position[1] = width;
        stream_mesh[1].position[0] = stream_mesh[6].position[1] = s16(-width);
        return;
    }
    // The far end holds still because stream_length is kept while the near end moves up by retreat
    // on each update. Once it is there, both ends and the length go to 0; after that start equals
    // end and the stream stays folded.
    const s16 start = stream_mesh[0].position[2];
    if (start < end) {
        place(near_end, to_s32(start + constants.retreat));
    } else {
        place(near_end, 0);
        place(far_end, 0);
        stream_length = 0.0f;
    }
}

// Writes the place only when it returns true, so the caller's own value survives a miss.
bool flame_stream_trace(Ptr<ObjectSlot> slot, Ptr<Vector> place) {
    constexpr float reach = 800;
    constexpr s32 pieces = 5;
    const Character& character = *slot->owner->record.as<Character>();
    const Way way = way_of(*slot->record.as<FlameStream>(), character, reach);
    Ray ray(way.from, way.to);
    search(ray, slot, pieces);
    if (ray.met != Ray::nothing) {
        *place = ray.place;
        return true;
    }
    const Level level = level_on(way, character.area);
    if (level.face) *place = level.place;
    return level.face;
}

s32 flame_stream_hit(Ptr<ObjectSlot> slot, Ptr<Vector> place, Ptr<Vector> angles) {
    const FlameStreamConstants& constants = *flame_stream_constants;
    const FlameStream& stream = *slot->record.as<FlameStream>();
    const Character& character = *slot->owner->record.as<Character>();
    const Way way = way_of(stream, character, stream_length);
    Ray ray(way.from, way.to);
    // The added 1 leaves one piece of wall to search even at length 0; longer streams search more.
    search(ray, slot, to_s32(stream_length / constants.piece_length + 1));

    *angles = Point{};
    *place = ray.place;
    // Everything but a body returns from inside the switch. When the ray met nothing, the end of
    // the way is still checked against floor and ceiling.
    switch (ray.met) {
    case Ray::nothing: {
        const Level level = level_on(way, character.area);
        *place = level.place;
        face_bit_to_angles(angles, level.face);
        return level.face ? reaches_wall : reaches_nothing;
    }
    case Ray::wall: angles->y = float(wall_heading(ray.index) + constants.wall_turn); return reaches_wall;
    case Ray::slope: face_bit_to_angles(angles, top_face); return reaches_wall;
    case Ray::area_box:
        // The angles of the face come first; the box's own turn, kept in degrees, is then added in
        // radians.
        face_bit_to_angles(angles, ray.face);
        angles->y += area_boxes[u32(ray.index)].turn * constants.radians_per_degree;
        return reaches_box;
    case Ray::body: break;
    }
    face_bit_to_angles(angles, ray.face);
    angles->y += ray.slot->record.as<Body>()->heading;
    return burn(*ray.slot, stream, character);
}

void flame_stream_draw(Ptr<ObjectSlot> slot) {
    const FlameStream& stream = *slot->record.as<FlameStream>();
    load_fire_image(stream_images[u32(stream.image) & 7]);
    // The fixed matrix lies in the record and so outlasts this call, as the display list is
    // carried out later.
    matrix_to_fixed(stream.missile->matrix, stream.fixed_matrix);
    append(main_gfx_pointer, {gfx::load_matrix(stream.fixed_matrix), gfx::call(stream.missile->model)});
}

extern const std::span<const RoutineEntry> flame_stream_routines{
    routines<spawn_flame_stream, flame_stream_update, flame_stream_draw, flame_stream_aim, flame_stream_mesh_update,
             flame_stream_trace, flame_stream_hit>};

} // namespace game

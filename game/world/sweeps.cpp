/*
 * Follows a straight way from one place to another and finds what it meets within a range. A sweep
 * walks its table or list, passes over what doesn't count and hands the rest to an enter helper,
 * which does the geometry and answers with a face or no_face. Where the nearest hit is wanted,
 * Nearest keeps the best so far and hands on only the range still left. Turned boxes are tested in
 * their own frame through current_matrix, which is overwritten. Testing a character can also
 * change the hit marks in his record. Crossing, distance and index are written only on a hit.
 */
#include "game/world/sweeps.hpp"

#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"
#include "game/math/plan_geometry.hpp"
#include "game/world/area_boxes.hpp"
#include "game/world/areas.hpp"
#include "game/world/body_boxes.hpp"
#include "game/world/body_parts.hpp"
#include "game/world/character.hpp"
#include "game/world/things.hpp"

#include <numbers>

namespace game {
namespace {

// Holds the caller's pointers, not copies. Nearest still measures from `from` after earlier hits
// were written, so the crossing must not share memory with either end.
struct Way {
    Ptr<Vector> from, to;
    float pitch;
};

u8 enter_box(const Way& way, Point low, Point high, float range, Ptr<Vector> crossing) {
    return segment_box_test(way.from, way.to, crossing, low.x, low.y, low.z, high.x, high.y, high.z, range, way.pitch);
}

/// The same for a box that is told from a place, and turned.
u8 enter_turned_box(const Way& way, Point place, float heading, Point low, Point high, float range,
                    Ptr<Vector> crossing) {
    // The place goes in before the turn, so that matrix_local_point takes world points into the
    // box's frame and matrix_point brings them back.
    matrix_start();
    *current_matrix->translation = place;
    matrix_rotate_y(heading);
    const Local<Vector> from, to;
    *from = matrix_local_point(*way.from);
    *to = matrix_local_point(*way.to);
    // A shift and a turn about the upright axis change neither lengths nor slopes, so range and
    // pitch hold in the box's frame as they are.
    const u8 face = enter_box({from, to, way.pitch}, low, high, range, crossing);
    // Has to happen while the box's matrix is still the current one.
    if (face) *crossing = matrix_point(*crossing);
    return face;
}

u8 enter_thing(const Way& way, const Body& thing, float range, Ptr<Vector> crossing) {
    // Sizes in x and z reach to both sides of the centre, the one in y is the whole height above
    // the thing's position; centre.y isn't used. With centre.x 10 and size.x 30 the box runs from
    // -20 to 40.
    const Point centre = *thing.centre, size = *thing.size;
    return enter_turned_box(way, *thing.position, thing.heading, {centre.x - size.x, 0, centre.z - size.z},
                            {centre.x + size.x, size.y, centre.z + size.z}, range, crossing);
}

/// Shots pass a character's box where it has no body.
u8 enter_character(const Way& way, const Character& character, float range, Ptr<Vector> crossing) {
    // Comes before anything is written, so whoever can't be hit keeps his earlier hit marks.
    if (character.presence.has(Body::unhittable) || character.role == Character::free || character.health == 0)
        return no_face;
    object_bounds_update_moved(character.slot);
    const Box& box = *character.body->box;
    const Local<Vector> place, middle;
    // The range is checked here, against the box; body_parts_test gets none.
    const u8 face = enter_box(way, *box.low, *box.high, range, place);
    if (!face) return no_face;

    const Local<float> radius;
    const Local<u8> bone;
    *bone = character.hit_bone;
    // Written even when the parts are missed, which leaves 0; a miss of the whole box changes
    // nothing. One who was met early in a sweep keeps his marks although a nearer one replaces
    // him.
    character.hit_bones = u16(body_parts_test(character.slot, way.from, way.to, middle, radius, bone));
    character.hit_bone = *bone;
    if (character.hit_bones == 0) return no_face;
    // The crossing is the place on the box. What body_parts_test gives in `middle` is dropped.
    copy(crossing, Ptr<Vector>(place));
    return face;
}

/// Doors belong to the areas on both sides.
bool stands_in(AreaPair areas, const ObjectSlot& slot) {
    const Body& body = *slot.record.as<Body>();
    // A body's role means door_thing only in a thing's slot, since characters have their own roles
    // in the same place. So the slot is asked first, and only then is the record read as a Door.
    if (slot.role != target_role || body.role != door_thing) return areas.has(body.area);
    const Door& door = *slot.record.as<Door>();
    return areas.has(door.first_area) || areas.has(door.second_area);
}

/// What a sweep has met so far.
struct Nearest {
    Ptr<Vector> crossing;
    Ptr<float> distance;
    // Starts as the caller's range and shrinks to the distance of each hit taken.
    float range;
    u8 face = no_face;

    /// Takes a hit that is nearer than all before it: `enter` gets the range that is left.
    template <class Enter> bool take(const Way& way, Enter enter) {
        // A place of its own, so that a failed try can't spoil the crossing of an earlier hit.
        const Local<Vector> place;
        const u8 entered = enter(range, Ptr<Vector>(place));
        if (!entered) return false;
        face = entered;
        copy(crossing, Ptr<Vector>(place));
        // With a range of 1000 and a hit at 400, the next candidate is asked with 400, and one at
        // 600 no longer answers.
        range = *distance = distance_3d(way.from, place);
        return true;
    }
};

Ptr<ObjectSlot> owner_of(Ptr<ObjectSlot> slot) { return slot ? slot->owner.value() : null; }

/// The roles of those that somebody fights, or that a thing of his is meant for.
u8 foes_of(Ptr<ObjectSlot> slot) {
    constexpr u8 everybody = player_role | enemy_role;
    const Ptr<ObjectSlot> owner = owner_of(slot);
    // Who has no side himself takes that of his owner. A player's side leaves enemy_role, an
    // enemy's leaves player_role, and without a side both remain.
    u8 side = slot ? slot->role & everybody : 0;
    if (!side && owner) side = owner->role & everybody;
    return side ? everybody & ~side : everybody;
}

} // namespace

// --- the map ---------------------------------------------------------------------------------------------------------

u8 sweep_test_area_geometry(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> crossing, float range, Ptr<float> distance,
                            float pitch, Ptr<s16> box_index) {
    const Way way{from, to, pitch};
    const AreaPair areas = areas_in_play();
    Nearest nearest{crossing, distance, range};
    // The list ends at its count, or earlier at the first box whose position has an x of -1.
    for (u32 i = 0; i < area_boxes.count && area_boxes[i].position->x != -1; ++i) {
        const AreaBox& box = area_boxes[i];
        if (box.kind == -1 || !(areas.has(box.areas[0]) || areas.has(box.areas[1]))) continue;
        const Point low = *box.box->low, high = *box.box->high;
        const auto enter = [&](float left, Ptr<Vector> place) {
            // With turn 0 the corners are places in the world; otherwise they are relative to the
            // box's position. The turn is in degrees: 90 gives about 1.571.
            if (box.turn == 0) return enter_box(way, low, high, left, place);
            const float heading = float(box.turn * std::numbers::pi / 180);
            return enter_turned_box(way, *box.position, heading, low, high, left, place);
        };
        if (nearest.take(way, enter)) *box_index = s16(i);
    }
    return nearest.face;
}

bool sweep_test_group_records(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> crossing, float range, Ptr<float> distance,
                              float pitch, Ptr<s16> zone_index, Ptr<u16> floor) {
    const Way way{from, to, pitch};
    const Point start = *from, end = *to;
    const AreaPair areas = areas_in_play();
    Nearest nearest{crossing, distance, range};
    const auto search = [&](s16 area) {
        // An area of -1 has no entry in stage_areas.
        if (area == -1) return;
        const Area& room = stage_areas[u32(area)];
        for (s32 i = 0; i < room.zone_count; ++i) {
            const s16 index = area_zones[u32(room.first_zone + i)];
            const Zone& zone = stage_zones[u32(index)];
            if (!zone.flags.has(Zone::slope)) continue;
            const auto fall_through = [&](float left, Ptr<Vector> place) -> u8 {
                // Both ends are measured against this zone's floor, even if they lie outside its
                // box; that is checked at the crossing.
                const float above = start.y - group_record_ground_height(from, index);
                const float below = end.y - group_record_ground_height(to, index);
                // Only a way from on or above the floor to below it counts, which also keeps the
                // divisor above zero. With 30 above and -10 below the share is 30 / 40, three
                // quarters along.
                if (!(above >= 0 && below < 0)) return no_face;
                const float share = above / (above - below);
                *place = {start.x + share * (end.x - start.x), start.y + share * (end.y - start.y),
                          start.z + share * (end.z - start.z)};
                const bool within = between(place->x, zone.box->low->x, zone.box->high->x) &&
                                    between(place->z, zone.box->low->z, zone.box->high->z);
                // take doesn't compare distances itself, so whatever isn't nearer than `left` has
                // to be refused here.
                return within && distance_3d(from, place) < left ? top_face : no_face;
            };
            if (!nearest.take(way, fall_through)) continue;
            *zone_index = index;
            *floor = zone.floor;
        }
    };
    search(areas.first);
    // When both are the same area, a second search could find nothing nearer.
    if (areas.second != areas.first) search(areas.second);
    return nearest.face != no_face;
}

// --- bodies ----------------------------------------------------------------------------------------------------------

u8 sweep_test_objects(Ptr<ObjectSlot> mover, Ptr<Ptr<ObjectSlot>> hit, Ptr<Vector> from, Ptr<Vector> to,
                      Ptr<Vector> crossing, float range, Ptr<float> distance, float pitch, u32 bodies, s32 mode) {
    const Way way{from, to, pitch};
    const AreaPair areas = areas_in_play();
    const Ptr<ObjectSlot> owner = owner_of(mover);
    // A mask of slot roles. foes_of may bring in players even when swept_players isn't asked for.
    const u8 characters_met = (bodies & swept_players ? player_role : 0) | (bodies & swept_foes ? foes_of(mover) : 0);
    const bool things_met = bodies & swept_things && sweeps_spare_things != 1;

    Nearest nearest{crossing, distance, range};
    for (Ptr<ObjectSlot> slot = tracked_head; slot; slot = slot->tracked->next) {
        const bool is_character = slot->role & characters_met;
        // A slot in the list is never null, so a null mover or owner leaves nobody out.
        if (slot == mover || slot == owner || !(is_character || (things_met && slot->role == target_role))) continue;
        const Body& body = *slot->record.as<Body>();
        if (body.presence.has(Body::unhittable) || !stands_in(areas, *slot)) continue;
        const auto enter = [&](float left, Ptr<Vector> place) {
            return is_character ? enter_character(way, *slot->record.as<Character>(), left, place)
                                : enter_thing(way, body, left, place);
        };
        if (!nearest.take(way, enter)) continue;
        *hit = slot;
        // The hit is then the first one in the tracked list: within range, but perhaps not the
        // nearest.
        if (mode == first_hit) break;
    }
    return nearest.face;
}

u8 sweep_test_area_objects(Ptr<ObjectSlot> mover, Ptr<Ptr<ObjectSlot>> hit, Ptr<Vector> from, Ptr<Vector> to,
                           Ptr<Vector> crossing, float range, Ptr<float> distance, float pitch, s32 whom) {
    const Way way{from, to, pitch};
    const AreaPair areas = areas_in_play();
    const Ptr<ObjectSlot> owner = owner_of(mover);
    // Outside one-player mode swept_opponents and swept_characters meet the same characters.
    const bool spares_players = whom == swept_opponents && player_mode_bits.has(one_player);

    Nearest nearest{crossing, distance, range};
    for (u32 i = 0; i < characters.count; ++i) {
        const Character& character = characters[i];
        // Goes by the table of characters, so free records have to be passed over here.
        if (character.role == Character::free || character.slot == mover || character.slot == owner ||
            (spares_players && character.role == Character::player) || !areas.has(character.area))
            continue;
        const auto enter = [&](float left, Ptr<Vector> place) { return enter_character(way, character, left, place); };
        if (nearest.take(way, enter)) *hit = character.slot;
    }
    return nearest.face;
}

bool sweep_test_character(Ptr<Character> character, Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> crossing, float range,
                          Ptr<float> distance, float pitch) {
    // The caller has chosen, so area, mover and owner aren't looked at. enter_character still
    // refuses one who is free, unhittable or without health.
    const Way way{from, to, pitch};
    Nearest nearest{crossing, distance, range};
    return nearest.take(way,
                        [&](float left, Ptr<Vector> place) { return enter_character(way, *character, left, place); });
}

bool sweep_test_beam(Ptr<Vector> from, Ptr<Vector> to, float range, float pitch, s16 area, Ptr<s32> index) {
    const Local<Vector> place, middle;
    const Local<float> radius;
    const Local<u8> bone;
    for (u32 i = 0; i < characters.count; ++i) {
        const Character& character = characters[i];
        // The area is the caller's, not one from areas_in_play.
        if (character.role == Character::free || character.area != area) continue;
        object_bounds_update_moved(character.slot);
        const Box& box = *character.body->box;
        if (!enter_box({from, to, pitch}, *box.low, *box.high, range, place)) continue;
        // The results go to locals and are dropped, so hit_bones and hit_bone stay as they were.
        if (!body_parts_test(character.slot, from, to, middle, radius, bone)) continue;
        *index = s32(i);
        return true;
    }
    return false;
}

// --- not used by the game's own sweeps -------------------------------------------------------------------------------

bool group_box_inside_test(Ptr<Vector> from, Ptr<Vector> to, Ptr<Zone> zone) {
    const Point low = *zone->box->low, high = *zone->box->high;
    const auto inside = [&](Point p) {
        return between(p.x, low.x, high.x) && between(p.y, low.y, high.y) && between(p.z, low.z, high.z);
    };
    // Only the ends are looked at: a way that enters and leaves the box between them gives false.
    return inside(*from) || inside(*to);
}

void sweep_end_adjust(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> place, float pitch, float distance) {
    // Both are taken before `to` is overwritten. If `to` lies 500 from the place and distance is
    // 100, the new end lies 400 from the place; a distance above 500 would put it behind.
    const float heading = atan2_f32(to->x - from->x, to->z - from->z), left = distance_3d(place, to) - distance;
    matrix_start();
    copy(current_matrix->translation, place);
    // Heading before pitch, so that the tilt is about the way's own sideways axis and its z axis
    // runs along the way.
    matrix_rotate_y(heading);
    matrix_rotate_x(-pitch);
    *to = matrix_point(0.0f, 0.0f, left);
}

extern const std::span<const RoutineEntry> sweep_routines{
    routines<sweep_test_area_geometry, sweep_test_group_records, sweep_test_objects, sweep_test_area_objects,
             sweep_test_character, sweep_test_beam, group_box_inside_test, sweep_end_adjust>};

} // namespace game

/*
 * Puts up the map's doors, then moves and draws them each frame. A leaf is an object with a small
 * state machine: shut, opens, stands open, closes, falls shut, and shut again. Orders arrive as
 * message bits under the door's number; the first leaf collects them and copies them to the
 * second, and the step for the door's kind turns them into a new position or heading, from which
 * the leaf is placed anew. Spawning must come first, as it sets the owner, areas and home that
 * updating and drawing rely on.
 */
#include "game/props/doors.hpp"

#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/lights.hpp"
#include "game/math/trigonometry.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/props/messages.hpp"
#include "game/stage/stages.hpp"
#include "game/weapons/missiles.hpp"
#include "game/world/body_boxes.hpp"
#include "game/world/lights.hpp"
#include "game/world/map_tables.hpp"

#include <cmath>
#include <numbers>

namespace game {
namespace {

enum Leaf : s32 { first_leaf = 0, second_leaf = 1 };
constexpr float pi = std::numbers::pi_v<float>;

// Runs at the end of setup and of each update, so that matrix and footprint follow the position
// and heading just reached.
void place_door(const Door& door) {
    object_matrix_build(pointer_to(door).as<ModelRecord>());
    footprint_place(*door.body);
}

Ptr<ObjectSlot> spawn_leaf(const Zone& zone, s16 index, Leaf leaf) {
    const Ptr<ObjectSlot> slot = object_alloc(19, 4, 2);
    if (!slot) return null;
    const Ptr<Door> door = slot->record.as<Door>();
    // Setup does not write the messages, motion, slide or frame counts; they start at zero because
    // the whole record is cleared here.
    fill_memory(door.address, 0, sizeof(Door));
    slot->role = target_role;
    // The same number picks the placement and is the key under which messages for this door are
    // looked up.
    door->number = zone.thing;
    stage_door_setup(door, door_placements + zone.thing, index, leaf);
    object_bounds_update(slot);
    slot->update = callback<stage_door_update>;
    slot->draw = callback<stage_door_draw>;
    slot->drawable = 1;
    slot->enable_bits |= event_is_updated;
    return slot;
}

/// Those with a second leaf.
bool is_pair(const Door& door) { return door.kind.has(door_slides_apart | door_swings_apart); }

// The facings are 1, 2, 4 and 8. 1 and whatever is not listed give heading 0.
float heading_of(u8 facing) {
    switch (facing) {
    case 2: return -pi / 2;
    case 4: return pi;
    case 8: return pi / 2;
    default: return 0;
    }
}

void copy_light(const Light& to, const Light& from) {
    light_colour_set(to, light_colour(from));
    for (s32 i = 0; i < 3; ++i) to.direction[i] = from.direction[i].value();
}

void draw_side(s16 area, const Ptr<LightSet<2>> lights, Ptr<DisplayCommand> model) {
    // The second light is counted only when the lamp has filled it; otherwise its entry may hold
    // an older light. Each side passes its own set, so lighting the second side leaves the first
    // as it was.
    lights_append(*lights, stage_door_lights(0, area, lights) ? 2 : 1);
    append(main_gfx_pointer, {gfx::call(model)});
}

} // namespace

// --- putting them up -------------------------------------------------------------------------------------------------

bool stage_doors_spawn() {
    // The list ends at its full length or at the first -1, whichever comes sooner.
    for (u32 i = 0; i < door_zones.count && door_zones[i] != -1; ++i) {
        const s16 index = door_zones[i];
        const Zone& zone = stage_zones[u32(index)];
        const Ptr<ObjectSlot> slot = spawn_leaf(zone, index, first_leaf);
        if (!slot) return false;
        const Door& door = *slot->record.as<Door>();
        // The owner tells the leaves apart later: a single leaf owns itself, the first of a pair
        // owns the second, and the second has null.
        slot->owner = slot;
        zone.object = slot;
        door.first_area = area_of_zone(index);
        // -1 means no area on that side, and drawing skips it. It stays so if no twin zone is
        // found.
        door.second_area = -1;
        stage_door_link_twin(index, slot, zone.flags);
        if (!is_pair(door)) continue;

        const Ptr<ObjectSlot> second = spawn_leaf(zone, index, second_leaf);
        if (!second) return false;
        slot->owner = second;
        second->owner = null;
        // The second leaf is not linked to the twin zone itself, so it copies both areas. This has
        // to follow the linking above, or it would copy -1.
        const Door& other = *second->record.as<Door>();
        other.first_area = door.first_area.value();
        other.second_area = door.second_area.value();
    }
    doors_open[0] = doors_open[1] = 0;
    return true;
}

// Takes the first other zone with the same door number and at least one common flag: flags 4 and 6
// match, 4 and 2 do not, and 0 matches nothing. That zone then refers to the same object.
void stage_door_link_twin(s16 index, Ptr<ObjectSlot> slot, u16 flags) {
    const s16 door = stage_zones[u32(index)].thing;
    for (s16 i = 0; i < zone_count; ++i) {
        const Zone& zone = stage_zones[u32(i)];
        if (i == index || !(zone.flags & flags) || zone.thing != door) continue;
        zone.object = slot;
        slot->record.as<Door>()->second_area = area_of_zone(i);
        return;
    }
}

void stage_door_setup(Ptr<Door> pointer, Ptr<DoorPlacement> placement, s32, s32 leaf) {
    // The reference is const, yet its fields are assigned throughout: they write to the record
    // they stand for, so const gives no protection here.
    const Door& door = *pointer;
    constexpr float width = 110, thickness = 10;
    door.role = door_thing;
    door.kind = placement->kind.value();
    door.sound = placement->sound.value();
    *door.scale = {1, 1, 1};
    copy(door.centre, placement->centre);
    copy(door.size, placement->size);
    // A second leaf that slides or swings gets a fixed box, centre (-5, 0, 55) and size (5,
    // height, 55); just its height comes from the placement.
    if (leaf == second_leaf && !(door.kind & door_rises)) {
        *door.centre = {-thickness / 2, 0, width / 2};
        *door.size = {thickness / 2, placement->size->y, width / 2};
    }
    // Each model has two neighbouring lists, one for each leaf: model 3 uses lists 6 and 7.
    const s32 list = 2 * placement->model + leaf;
    door.first_model = first_door_models[u32(s16(stage_data_kind))][list];
    door.second_model = second_door_models[u32(s16(stage_data_kind))][list];

    copy(door.position, placement->position);
    // The placement gives the first leaf's position. The second stands two widths, 220 units, away
    // along z for facings 1 and 4, and along x for 2 and 8.
    if (leaf == second_leaf) {
        const u8 facing = placement->facing;
        if (facing == 1 || facing == 4) door.position->z += facing == 4 ? 2 * width : -2 * width;
        if (facing == 2 || facing == 8) door.position->x += facing == 2 ? 2 * width : -2 * width;
    }
    door.shut_heading = door.heading = heading_of(placement->facing);
    // The placement's flags and model number are packed into one word, model 3 adding 0x300. The
    // steps test the placement flags here later, so they must stay in it.
    door.presence = u16(Body::normal | placement->model << 8 | placement->flags);
    // A rising door placed open is still at its home height now; its first update lifts it to the
    // top.
    door.state = placement->flags.has(DoorPlacement::starts_open) ? Door::stands_open : Door::shut;
    // Has to follow the shift of the second leaf, or that leaf would move about the first one's
    // place.
    copy(door.home, door.position);
    footprint_shape(*door.body);
    place_door(door);
}

// --- each frame ------------------------------------------------------------------------------------------------------

void stage_door_update(Ptr<ObjectSlot> slot) {
    const Ptr<Door> door = slot->record.as<Door>();
    const bool is_first = slot->owner != null;
    if (is_first) {
        // Starts from nothing and joins all waiting messages into one set of bits, so several
        // senders in a frame count together.
        door->messages = 0;
        while (const auto message = next_message(for_doors, door->number)) door->messages |= *message;
        // The second leaf does not read the messages itself; without this copy it would stay still
        // while the first one moves.
        if (slot->owner != slot) slot->owner->record.as<Door>()->messages = door->messages.value();
    }
    switch (door->kind) {
    case door_rises: door_vertical_step(door); break;
    case door_slides:
    case door_slides_apart: door_slide_step(door, is_first ? 1 : -1); break;
    case door_swings: door_swing_step(door, -1); break;
    case door_swings_apart: door_swing_step(door, is_first ? -1 : 1); break;
    }
    // Orders count for one step. Whoever wants a door held must send the message again each frame.
    door->messages = 0;
    place_door(*door);
}

// Copies the area's ambient and first light, and the second one just when the player with the lamp
// is there. On false the second entry is left untouched, so the caller must not count it.
bool stage_door_lights(u32, s16 index, Ptr<LightSet<2>> lights) {
    const LightSet<2>& area = *stage_areas[u32(index)].lights;
    light_colour_set(*lights->ambient, light_colour(*area.ambient));
    copy_light(lights->lights[0], area.lights[0]);
    if (!player_with_lamp()) return false;
    copy_light(lights->lights[1], area.lights[1]);
    return true;
}

void stage_door_draw(Ptr<ObjectSlot> slot) {
    const Door& door = *slot->record.as<Door>();
    const AreaPair areas = viewed_areas();
    if (!areas.has(door.first_area) && !areas.has(door.second_area)) return;
    if (!object_in_view_test(door.position, body_reach(*door.body))) return;
    matrix_to_fixed(door.matrix, door.fixed_matrix);
    append(main_gfx_pointer, {gfx::load_matrix(door.fixed_matrix)});
    // With areas 3 and 3 in view, a door between 3 and 5 shows its first half alone; with 3 and 4
    // in view it shows both halves, since the far side may be seen as well.
    const bool sees_both = areas.first != areas.second;
    const auto is_seen = [&](s16 area) { return area != -1 && (sees_both || areas.first == area); };
    if (is_seen(door.first_area)) draw_side(door.first_area, door.first_lights, door.first_model);
    if (is_seen(door.second_area)) draw_side(door.second_area, door.second_lights, door.second_model);
}

// --- motions ---------------------------------------------------------------------------------------------------------

namespace {

/// Who looks for the areas in play looks through doors that move or stand open.
void let_through(const Door& door) {
    if (!door.presence.has(DoorPlacement::starts_open)) doors_open[0] = doors_open[1] = 1;
}
void play(const Door& door, u16 sound) { play_at(*door.position, 4, sound, 96); }
bool is_held_open(const Door& door) { return door.messages.has(Door::open | Door::somebody_there); }

} // namespace

// Moves the door by its speed, 3 units a step, between home height and home plus its own height.
// The state is handled first and the motion added at the end, so a state sets the speed for its
// own step.
void door_vertical_step(Ptr<Door> pointer) {
    const Door& door = *pointer;
    constexpr float speed = 3;
    const bool is_machine = stage_data_index >= 18 && stage_data_index <= 20;
    const u16 starts = is_machine ? 102 : 50, at_top = is_machine ? 104 : 51, at_bottom = is_machine ? 103 : 51;
    const u16 told = door.messages;
    const auto fall_shut = [&] {
        door.state = Door::falls_shut;
        door.position->y = door.home->y.value();
    };
    const auto close = [&] {
        door.state = Door::closes;
        play(door, starts);
    };

    // Comes before the switch, so that the stands_open case lifts the door in this same step.
    // Unless placed open, the door then turns to closing at once, and a repeated message puts it
    // back up.
    if (told & Door::open_at_once) {
        door.motion->y = 0;
        door.state = Door::stands_open;
        door.open_frames = 0;
    }
    switch (door.state) {
    case Door::shut:
        door.motion->y = 0;
        // Home follows the door while it is shut, so the next opening is measured from where it
        // stands now.
        door.home->y = door.position->y.value();
        if (!(told & Door::open)) break;
        // Outside events a door that was placed open ignores the order to open; an event can still
        // open it.
        if (!game_mode_bits.has(event_is_updated)) {
            if (door.presence.has(DoorPlacement::starts_open)) break;
            let_through(door);
        }
        door.state = Door::opens;
        play(door, starts);
        break;
    case Door::opens:
        let_through(door);
        if (told & Door::shut_at_once) fall_shut();
        else if (told & Door::close) door.state = Door::closes;
        else if (door.home->y + door.size->y <= door.position->y) {
            door.state = Door::stands_open;
            door.open_frames = 0;
            play(door, at_top);
        }
        door.motion->y = speed;
        break;
    case Door::stands_open: {
        let_through(door);
        // Removes the overshoot: the step that finds the top reached still adds 3, so a door of
        // height 90 gets to 93 and is set back to 90 here.
        door.position->y = door.home->y + door.size->y;
        door.motion->y = 0;
        // A door placed open waits for an order. Others close during play as soon as no message
        // holds them, but stay open while play is not updated.
        const bool closes_by_itself =
            !door.presence.has(DoorPlacement::starts_open) &&
            ((game_mode_bits.has(play_is_updated) && !is_held_open(door)) || told & Door::open_at_once);
        if (told & Door::shut_at_once) fall_shut();
        else if (told & Door::close || closes_by_itself) close();
        break;
    }
    case Door::closes:
        let_through(door);
        if (told & Door::shut_at_once) {
            fall_shut();
            door.motion->y = 0;
        } else if (door.home->y < door.position->y) {
            // May end below home: from 100 the door comes down to 1, then to -2. The falls_shut
            // state sets it to home exactly.
            door.motion->y = -speed;
        } else {
            door.motion->y = 0;
            door.state = Door::falls_shut;
            play(door, at_bottom);
        }
        break;
    case Door::falls_shut:
        door.position->y = door.home->y.value();
        door.state = Door::shut;
        break;
    }
    door.position->y += door.motion->y;
}

// Here motion is the whole offset from home, not a speed: slide is the signed distance along the
// heading, and the position is worked out afresh from home at the end. Nothing adds up from frame
// to frame.
void door_slide_step(Ptr<Door> pointer, s32 side) {
    const Door& door = *pointer;
    constexpr u16 open_sound = 38, shut_sound = 39;
    const float speed = door.presence.has(DoorPlacement::slides_slowly) ? 2.0f : 5.0f;
    const u16 told = door.messages;
    const auto slide_to = [&](double offset) {
        door.slide = float(offset);
        door.motion->x = sin_f32(door.heading) * door.slide;
        door.motion->z = cos_f32(door.heading) * door.slide;
    };
    const auto fall_shut = [&] {
        door.state = Door::falls_shut;
        slide_to(0);
    };
    const auto stand_open = [&](double offset) {
        door.state = Door::stands_open;
        door.open_frames = 0;
        slide_to(offset);
    };

    if (told & Door::open_at_once) stand_open(slide_when_opened_at_once * side);
    switch (door.state) {
    case Door::shut:
        slide_to(0);
        door.home->x = door.position->x.value();
        door.home->z = door.position->z.value();
        if (!(told & Door::open)) break;
        door.state = Door::opens;
        doors_open[0] = doors_open[1] = 1;
        play(door, open_sound);
        break;
    case Door::opens:
        let_through(door);
        // Side 1 counts up to the highest bound and side -1 down to the lowest. The resting offset
        // is set from the constants, so a last step of 5 or 2 units leaves no excess.
        if (told & Door::shut_at_once) fall_shut();
        else if (door.slide <= slide_bounds->lowest) stand_open(slide_bounds->at_lowest * side);
        else if (door.slide >= slide_bounds->highest) stand_open(slide_bounds->highest * side);
        else slide_to(door.slide + float(side) * speed);
        break;
    case Door::stands_open: {
        let_through(door);
        const bool in_event = game_mode_bits.has(event_is_updated);
        if (in_event && told & Door::shut_at_once) fall_shut();
        else if (in_event ? told & Door::close : !is_held_open(door) || told & Door::open_at_once) {
            door.state = Door::closes;
            play(door, shut_sound);
        }
        break;
    }
    case Door::closes:
        let_through(door);
        // The last piece is not longer than one step, so it goes straight to 0. From 4 at speed 5
        // the leaf would otherwise pass home and reach -1.
        if (told & Door::shut_at_once || std::abs(door.slide) <= speed) fall_shut();
        else slide_to(door.slide - speed * float(side));
        break;
    case Door::falls_shut: door.state = Door::shut; break;
    }
    door.position->x = door.home->x + door.motion->x;
    door.position->z = door.home->z + door.motion->z;
}

void door_swing_step(Ptr<Door> pointer, s32 side) {
    const Door& door = *pointer;
    constexpr s16 swing_time = 30, longest_open = 30;
    // In radians a step, 2.7 degrees; a fast opening doubles it to 5.4.
    constexpr float swing_speed = 3 * pi / 200;
    const u16 told = door.messages;
    const bool is_pair = door.kind == door_swings_apart;
    // Worked out at each call, so it sees a swing side chosen earlier in the same step. The leaves
    // of a pair have opposite sides and thus turn in mirror image.
    const auto way = [&] { return s32(door.swing_side * float(side)); };
    const auto stand_open = [&](double turn) {
        door.heading = float(door.shut_heading + turn);
        door.swing_step = 0;
        door.state = Door::stands_open;
        door.open_frames = 0;
    };
    const auto fall_shut = [&] {
        door.heading = door.shut_heading.value();
        door.swing_step = 0;
        door.state = Door::falls_shut;
    };
    const auto close = [&] {
        door.state = Door::closes;
        door.swing_frames = swing_time;
    };

    // Fast without open also puts the leaf straight into its open position; fast together with
    // open merely doubles the speed of a normal opening.
    if (told & Door::open_at_once || (told & Door::fast && !(told & Door::open))) {
        const HeldSwing& held = *held_swing;
        door.swing_side = is_pair && !(told & Door::from_first_side) ? -1.0f : 1.0f;
        stand_open(is_pair ? held.turn_of_two * (held.share * way()) : held.turn * side / held.divisor);
        door.swing_speed = swing_speed;
    }
    switch (door.state) {
    case Door::shut:
        door.swing_step = 0;
        if (!(told & Door::open)) break;
        door.state = Door::opens;
        let_through(door);
        door.swing_frames = 0;
        // Chosen once, as the door begins to open, and kept for closing, so that the leaf returns
        // the way it went.
        door.swing_side = is_pair && told & Door::from_first_side ? -1.0f : 1.0f;
        play(door, door_swing_open_sound(door.sound));
        door.swing_speed = told & Door::fast ? 2 * swing_speed : swing_speed;
        break;
    case Door::opens:
        let_through(door);
        if (told & Door::shut_at_once) fall_shut();
        else if (told & Door::close) close();
        else if (std::abs(door.heading - door.shut_heading) >= swing_bounds->widest)
            stand_open(swing_bounds->turn * (swing_bounds->share * way()));
        else {
            door.swing_step = door.swing_speed * float(way());
            door.swing_frames = door.swing_frames >= swing_bounds->frames ? swing_time : s16(door.swing_frames + 1);
        }
        break;
    case Door::stands_open:
        let_through(door);
        door.swing_step = 0;
        if (told & Door::shut_at_once) {
            fall_shut();
            break;
        }
        // Somebody in the way stops the count without setting it back. The leaf closes on the 31st
        // step that counts.
        if (!event_camera_on && !is_held_open(door)) ++door.open_frames;
        if (told & Door::close || door.open_frames > longest_open) close();
        break;
    case Door::closes:
        let_through(door);
        if (told & Door::shut_at_once) fall_shut();
        else if (std::abs(door.heading - door.shut_heading) <= std::abs(door.swing_step)) {
            fall_shut();
            play(door, door_swing_closed_sound(door.sound));
        } else {
            door.swing_step = -(door.swing_speed * float(way()));
            if (door.swing_frames > 0) --door.swing_frames;
        }
        break;
    case Door::falls_shut: door.state = Door::shut; break;
    }
    door.heading += door.swing_step;
}

u16 door_swing_open_sound(u32 sound) { return sound == 0 ? 45 : 35; }
u16 door_swing_closed_sound(u32 sound) { return sound == 0 ? 46 : 37; }

extern const std::span<const RoutineEntry> door_routines{
    routines<stage_doors_spawn, stage_door_link_twin, stage_door_setup, stage_door_update, stage_door_draw,
             stage_door_lights, door_vertical_step, door_slide_step, door_swing_step, door_swing_open_sound,
             door_swing_closed_sound>};

} // namespace game

/*
 * Runs panes of glass from spawn to breakage, and the bursts of shards that their pieces turn
 * into. A pane rests until it is in the state was_hit; the update then shatters it, lets the
 * pieces fly in the pane's own coordinates, and in the end frees the slot or keeps the frame. A
 * piece that lands for its last time spawns a burst, an object of its own in world coordinates.
 * Both draw their glass between begin_glass and end_glass, which must come as a pair.
 */
#include "game/props/panes.hpp"

#include "game/graphics/frame.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/objects/part_matrices.hpp"
#include "game/props/messages.hpp"
#include "game/sound/requests.hpp"
#include "game/upward_calls.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/areas.hpp"
#include "game/world/body_boxes.hpp"
#include "game/world/lights.hpp"
#include "game/world/map_memory.hpp"

namespace game {
namespace {

constexpr u32 surface_in_fog = 0xC8112078;

/// Everything up to `end_glass` is translucent and reflects.
void begin_glass() {
    using namespace gfx;
    // A Mix is (a - b) * c + d, so a black texel leaves the primitive colour and a white one gives
    // full brightness. Alpha goes the same way, from 0x32, 50 of 255, up to 255, so bright
    // reflections are the most solid parts.
    constexpr Mix reflecting{one, primitive, texel, primitive}, in_light{combined, zero, shade, zero};
    constexpr u32 translucent = 0xC81045D8, colour = 0x231E1E32, side = 32;
    constexpr TileAxis repeated{wrapped, 5};
    // The image has 4 bits to a texel but is loaded in 16-bit units of four texels: 32 * 32 / 4 =
    // 256. A row is 16 bytes, two 64-bit words, which gives the 2 in the tile and the step 2048 /
    // 2 = 0x400.
    append(main_gfx_pointer,
           {pipe_sync(), combine(reflecting, reflecting, in_light, unchanged), render_mode(translucent),
            primitive_colour(colour, 0xFF), texture_image(grey, bits_16, 1, glass_image),
            set_tile(loading_tile, {grey, bits_16, 0, 0, 0, repeated, repeated}), load_sync(),
            load_block(side * side / 4, 0x400), pipe_sync(), set_tile(0, {grey, bits_4, 2, 0, 0, repeated, repeated}),
            tile_size(0, 0, 0, (side - 1) * 4, (side - 1) * 4), texture(0x7C0, 0x7C0), geometry(0, texture_reflected),
            geometry(cull_back, 0)});
}
// Sets the mixing, render mode and geometry bits to lit texture again; without it, whatever is
// drawn next would still reflect.
void end_glass() {
    using namespace gfx;
    constexpr Mix lit_texture{texel, zero, shade, zero}, cover{zero, zero, zero, texel};
    append(main_gfx_pointer, {pipe_sync(), combine(lit_texture, cover, unchanged, unchanged),
                              render_mode(surface_in_fog), texture(0x8000, 0x8000), geometry(texture_reflected, 0),
                              geometry(0, smooth | lit | fogged | cull_back | shaded | depth_buffered)});
}

void shatter(Ptr<ObjectSlot> slot) {
    constexpr u16 glass_sound = 92;
    const BrokenThing& pane = *slot->record.as<BrokenThing>();
    event_trigger(EventTrigger::prop_broken, s16(pane.prop->key));
    pieces_burst(slot);
    for (s32 i = 0; i < pane.count; ++i) {
        copy(pane.speeds[i], pane_speeds[u32(i)]);
        copy(pane.spins[i], pane_spins[u32(i)]);
    }
    sound_play(4, glass_sound, 100, 64, 20);
}

/// A piece that has come down for the last time bursts.
void leave_shards(const BrokenThing& pane, s32 piece) {
    matrix_start();
    matrix_move(Point(*pane.position));
    matrix_rotate_y(pane.heading);
    // A piece's place is relative to its pane, so it goes through the pane's position and heading
    // here. Of the angles just y takes the heading, which is a turn about that axis.
    const Point place = matrix_point(Point(pane.places[piece])), angles = pane.piece_angles[piece];
    shard_burst_spawn(place.x, place.y, place.z, angles.x, angles.y + pane.heading, angles.z, pane.area);
}

// Works in the pane's own coordinates, where the ground is y = 0. Hidden pieces go on flying and
// landing as well.
void pieces_rain(const BrokenThing& pane) {
    const PaneConstants& c = *pane_constants;
    for (s32 i = 0; i < pane.count; ++i) {
        const Vector& place = pane.places[i];
        piece_fly(place, pane.piece_angles[i], pane.speeds[i], pane.spins[i], c.gravity);
        if (place.y >= 0) continue;
        // Even pieces burst at their first landing, odd ones at their second. The count stops at
        // 255, for if it wrapped to 0 it would come to 1 again and leave a second lot of shards.
        const u8 last_bounce = i % 2 == 0 ? 1 : 2, most = 255;
        if (pane.bounces[i] < most) ++pane.bounces[i];
        // Bit 0 of `shown` stands for the model that shatter_prop_draw draws by itself, so piece 0
        // stays out of this.
        if (i > 0 && pane.bounces[i] == last_bounce) {
            pane.shown &= ~(1u << i);
            leave_shards(pane, i);
        }
        place.y = 0;
        // From the third landing on there is no bounce, and the clamp to 0 keeps the piece on the
        // ground.
        if (pane.bounces[i] <= 2)
            piece_bounce(pane.speeds[i], pane.spins[i],
                         {c.flat_bounce, c.upward_bounce, c.spin_x_bounce, 1, c.spin_z_bounce});
    }
}

} // namespace

// --- panes -----------------------------------------------------------------------------------------------------------

bool shatter_prop_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number) {
    // One that broke earlier returns as its wreck, with another model and no presence, or not at
    // all.
    const bool is_broken = prop_memory(memory) & PropMemory::broken;
    if (is_broken && !placement->flags.has(PropPlacement::becomes_wreck)) return false;
    const Ptr<ObjectSlot> slot = broken_thing_alloc(placement->flags.has(PropPlacement::large) ? 32 : 2);
    if (!slot) return false;
    const Ptr<BrokenThing> pane = slot->record.as<BrokenThing>();
    shatter_prop_parts_init(pane);
    prop_take_placement(*pane->prop, *placement, memory, number);
    pane->hit_points = s8(placement->hit_points);
    pane->presence = is_broken ? Body::gone : Body::normal;
    pane->model = prop_model(is_broken ? u32(pane->prop->wreck) : placement->model);
    if (is_broken) object_tracked_list_remove(slot);
    object_bounds_update(slot);
    prop_place_footprint(*pane->prop->body);
    slot->update = callback<shatter_prop_update>;
    slot->draw = callback<shatter_prop_draw>;
    return true;
}

// Each piece has a pair in pane_places, so piece 3 reads entries 6 and 7. z is 0 for all, as the
// pane is flat, and they are turned only within its plane.
void shatter_prop_parts_init(Ptr<BrokenThing> pane) {
    pieces_begin(*pane, pane_pieces);
    for (s32 i = 0; i < pane->count; ++i) {
        pane->places[i] = Point{float(pane_places[u32(2 * i)]), float(pane_places[u32(2 * i + 1)]), 0};
        pane->piece_angles[i] = Point{0, 0, pane_turns[u32(i)]};
    }
}

void shatter_prop_update(Ptr<ObjectSlot> slot) {
    const Ptr<BrokenThing> pointer = slot->record.as<BrokenThing>();
    const BrokenThing& pane = *pointer;
    const Prop& prop = *pane.prop;
    const bool leaves_frame = prop.flags.has(PropPlacement::becomes_wreck);
    // One that came back broken is at rest, and stays so.
    const bool is_whole =
        (prop.state == not_broken || prop.state == was_hit) && !(prop_memory(prop.memory) & PropMemory::broken);
    // The message is taken before is_whole is asked. The other way round, a broken pane would
    // leave its messages on the board.
    if (next_prop_message(prop.key) == PropMessage::destroy && is_whole) {
        prop.state = was_hit;
        // The break follows in the next update, where 0 falls to -1 and is below 1.
        pane.hit_points = 0;
    } else if (prop.state == was_hit) {
        // One point goes with each hit: a pane with 2 survives the first and shatters at the
        // second.
        pane.hit_points = s8(pane.hit_points - 1);
        if (pane.hit_points >= 1) prop.state = not_broken;
        else shatter(slot);
    } else if (prop.state == pieces_fly) {
        if (pane.frames > flight_frames) {
            prop.state = pieces_lie;
            // Only bit 0 stays, so the draw routine skips the glass.
            pane.shown = 1;
            if (!leaves_frame) saved_prop_change(prop.memory, 0, 0);
        } else {
            pieces_rain(pane);
        }
    } else if (prop.state == pieces_lie && !leaves_frame) {
        // Comes one update after the pieces came to rest. The record is given up here, hence the
        // return before the matrices.
        object_free(slot);
        return;
    }
    if (prop.state != not_broken) ++pane.frames;
    object_part_matrices_build(pointer.as<PartedThing>());
    slot->drawable = 1;
}

void shatter_prop_draw(Ptr<ObjectSlot> slot) {
    if (!broken_thing_is_seen(*slot)) return;
    const BrokenThing& pane = *slot->record.as<BrokenThing>();
    view_fog_set(pane.area);
    object_lights_set(pane.prop);
    if (pane.shown & 1) {
        const Ptr<FixedMatrix> matrix = pointer_to(pane.fixed_matrices[0]);
        matrix_to_fixed(pointer_to(pane.matrices[0]), matrix);
        append(main_gfx_pointer, {gfx::load_matrix(matrix), gfx::call(pane.model)});
    }
    if (pane.shown == 1) return;
    begin_glass();
    pieces_draw(pane, 1);
    end_glass();
}

// --- shards ----------------------------------------------------------------------------------------------------------

bool shard_burst_spawn(float x, float y, float z, float pitch, float heading, float roll, s16 area) {
    const Ptr<ObjectSlot> slot = object_alloc(14, 4, 32);
    if (!slot) return false;
    const Ptr<Shards> pointer = slot->record.as<Shards>();
    const Shards& shards = *pointer;
    slot->role = effect_role;
    slot->owner = null;
    shards.in_use = 1;
    shards.state = pieces_fly;
    shards.area = area;
    shards.frames = 0;
    shards.shown = 0xF;
    matrix_start();
    matrix_move(Point{x, y, z});
    matrix_turn_zyx({pitch, heading, roll});
    for (s32 i = 0; i < 4; ++i) {
        const u32 number = u32(i);
        // Offsets in the plane of the broken piece, turned and moved into the world by the matrix
        // set above, which must stay current through the loop.
        shards.places[i] = matrix_point(Point{float(shard_places[2 * number]), float(shard_places[2 * number + 1]), 0});
        shards.angles[i] = Point{pitch, heading, roll + shard_turns[number]};
        copy(shards.speeds[i], shard_speeds[number]);
        copy(shards.spins[i], shard_spins[number]);
        shards.bounces[i] = 0;
    }
    slot->update = callback<shard_burst_update>;
    slot->draw = callback<shard_burst_draw>;
    return true;
}

void shard_burst_update(Ptr<ObjectSlot> slot) {
    constexpr s32 life = 60;
    constexpr u8 last_bounce = 5;
    const Ptr<Shards> pointer = slot->record.as<Shards>();
    const Shards& shards = *pointer;
    // Tested before the count goes up, so shards move in 61 updates and the 62nd frees them.
    if (shards.frames > life) {
        object_free(slot);
        return;
    }
    ++shards.frames;
    const ShardConstants& c = *shard_constants;
    // A negative area can't index stage_areas; the floor is then 0.
    const float floor = shards.area < 0 ? 0.0f : float(stage_areas[u32(s16(shards.area))].floor);
    for (s32 i = 0; i < 4; ++i) {
        piece_fly(shards.places[i], shards.angles[i], shards.speeds[i], shards.spins[i], c.gravity);
        if (piece_is_shown(shards.bounces[i], last_bounce, shards.frames)) shards.shown |= 1u << i;
        else shards.shown.clear(1u << i);
        if (shards.places[i].y >= floor) continue;
        if (shards.bounces[i] < last_bounce) ++shards.bounces[i];
        piece_bounce(shards.speeds[i], shards.spins[i],
                     {c.flat_bounce, c.upward_bounce, c.spin_bounce, c.spin_bounce, c.spin_bounce});
        shards.places[i].y = floor;
    }
    shard_burst_matrices(pointer);
    slot->drawable = 1;
}

void shard_burst_matrices(Ptr<Shards> shards) {
    for (s32 i = 0; i < 4; ++i) {
        matrix_start();
        matrix_move(Point(shards->places[i]));
        matrix_turn_zyx(shards->angles[i]);
        matrix_copy(pointer_to(shards->matrices[i]), current_matrix);
    }
}

void shard_burst_draw(Ptr<ObjectSlot> slot) {
    const Shards& shards = *slot->record.as<Shards>();
    view_entry_update(shards.area);
    begin_glass();
    for (s32 i = 0; i < 4; ++i) {
        if (!(shards.shown >> i & 1)) continue;
        const Ptr<FixedMatrix> matrix = pointer_to(shards.fixed_matrices[i]);
        matrix_to_fixed(pointer_to(shards.matrices[i]), matrix);
        append(main_gfx_pointer, {gfx::load_matrix(matrix), gfx::call(shard_models[u32(i)])});
    }
    end_glass();
}

extern const std::span<const RoutineEntry> pane_routines{
    routines<shatter_prop_spawn, shatter_prop_parts_init, shatter_prop_update, shatter_prop_draw, shard_burst_spawn,
             shard_burst_update, shard_burst_matrices, shard_burst_draw>};

} // namespace game

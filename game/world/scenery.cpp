/*
 * Puts up a pool object for each area box in use, as far as the pool has room, and draws it while
 * one of its areas is viewed. Matrices and model are worked out once, at spawning, and kept in the
 * object's record. Drawing tests the view, sets the fog and appends to `main_gfx_pointer`; lit
 * pieces also get their lights anew each time. Records hold only the index of their box, so
 * `area_boxes` must keep its order while pieces exist.
 */
#include "game/world/scenery.hpp"

#include "game/game_state.hpp"
#include "game/graphics/lights.hpp"
#include "game/math/matrix.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/stage/stages.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/lights.hpp"

#include <algorithm>

namespace game {

void scenery_pieces_spawn() {
    for (u32 i = 0; i < area_boxes.count && area_boxes[i].position->x != scenery_end; ++i) {
        const AreaBox& box = area_boxes[i];
        // This has to come before the test for plain pieces: -1 has all bits set and would pass
        // for one.
        if (box.kind == -1) continue;
        if (box.kind & AreaBox::plain) scenery_plain_spawn(area_boxes + s32(i), s16(i));
        else scenery_lit_spawn(area_boxes + s32(i), s16(i));
    }
}

// --- what both kinds share -------------------------------------------------------------------------------------------

static Ptr<DisplayCommand> model_of(const AreaBox& box) { return scenery_models[u32(s16(stage_data_kind))][box.model]; }

// The result is left in the current matrix. The caller must store it before the next call, which
// starts anew. Each kind of piece brings its own `half_turn` to convert the box's turn.
static void place(Point position, const AreaBox& box, const HalfTurn& half_turn) {
    matrix_start();
    matrix_move(position);
    matrix_rotate_y(half_turn.radians(box.turn));
}

// Nothing moves a piece after spawning, so it gets no update routine and lives by its draw
// callback alone.
static void set_up(Ptr<ObjectSlot> object, Callback<void(Ptr<ObjectSlot>)> draw) {
    object->role = backdrop_role;
    object->update = null;
    object->draw = draw;
    object->enable_bits |= event_is_updated;
    object->drawable = true;
}

// A box can belong to two areas. The second, if it has one, decides fog and light, even when only
// the first is in view.
static s16 main_area(const AreaBox& box) { return box.areas[box.areas[1] != AreaBox::no_area ? 1 : 0]; }

static bool is_in_view(const AreaBox& box) {
    const AreaPair viewed = viewed_areas();
    const auto sees = [&](u8 area) { return area != AreaBox::no_area && viewed.has(area); };
    // The test takes a single extent, so the larger of the two sides stands for the piece and its
    // turn is left out of account.
    return (sees(box.areas[1]) || sees(box.areas[0])) &&
           object_in_view_test(box.position, std::max(float(box.size->x), float(box.size->z)));
}

// --- plain pieces ----------------------------------------------------------------------------------------------------

void scenery_plain_spawn(Ptr<AreaBox> box, s16 index) {
    // Without a free slot the piece is simply left out; the loop over the boxes goes on with the
    // next.
    const Ptr<ObjectSlot> object = object_alloc(21, not_updated, 2);
    if (!object) return;
    set_up(object, callback<scenery_plain_draw>);
    const auto piece = object->record.as<PlainScenery>();
    piece->box = index;
    piece->in_use = 0x200;
    piece->model = model_of(*box);
    place(*box->position, *box, *plain_scenery_turn);
    current_matrix_to_fixed(piece->matrix);
}

void scenery_plain_draw(Ptr<ObjectSlot> object) {
    const auto piece = object->record.as<PlainScenery>();
    const AreaBox& box = area_boxes[u32(piece->box)];
    if (!is_in_view(box)) return;
    view_fog_set(main_area(box));
    append(main_gfx_pointer, {gfx::load_matrix(piece->matrix), gfx::call(piece->model)});
}

// --- lit pieces ------------------------------------------------------------------------------------------------------

/// A round shade under the piece; some places have it, and of the first kind of stages the smaller pieces.
static bool has_shade(const AreaBox& box) {
    const s16 set = stage_data_index;
    // In stages of kind 0, model 22 has a shade, but model 23 has one only if the set is 9, 13 or
    // 16.
    return (stage_data_kind == 0 && box.model < 23) || set == 9 || set == 13 || set == 16;
}

void scenery_lit_spawn(Ptr<AreaBox> box, s16 index) {
    const Ptr<ObjectSlot> object = object_alloc(6, not_updated, 2);
    if (!object) return;
    set_up(object, callback<scenery_lit_draw>);
    const auto piece = object->record.as<LitScenery>();
    piece->box = index;
    piece->in_use = 8;
    piece->model = model_of(*box);
    constexpr Ptr<DisplayCommand> round_shade(0x010000D0);
    piece->shade = has_shade(*box) ? round_shade : null;

    Point position = *box->position;
    place(position, *box, *lit_scenery_turn);
    current_matrix_to_fixed(piece->matrix);
    // The shade has a height of its own and is stretched to the box's size in x and z. The piece's
    // matrix must be stored by now, because `place` overwrites the current one.
    position.y = float(position.y + shade_height);
    place(position, *box, *lit_scenery_turn);
    matrix_scale(box->size->x, 1, box->size->z);
    current_matrix_to_fixed(piece->shade_matrix);
}

void scenery_lit_draw(Ptr<ObjectSlot> object) {
    const auto piece = object->record.as<LitScenery>();
    const AreaBox& box = area_boxes[u32(piece->box)];
    // This also guards the lines below: it passes only if the box has a real area, so `main_area`
    // can't return `no_area`, which `scenery_lights_build` would use as an index into
    // `stage_areas`.
    if (!is_in_view(box)) return;
    view_fog_set(main_area(box));
    // Built only for pieces in view, and before the model is appended, so that the model is drawn
    // with these lights.
    scenery_lights_build(piece, main_area(box));
    append(main_gfx_pointer, {gfx::load_matrix(piece->matrix), gfx::call(piece->model)});
    if (piece->shade) append(main_gfx_pointer, {gfx::load_matrix(piece->shade_matrix), gfx::call(piece->shade)});
}

void scenery_lights_build(Ptr<LitScenery> piece, s16 area) {
    const AreaBox& box = area_boxes[u32(piece->box)];
    const LightSet<2>& lights = *piece->lights;
    area_light_at(*box.position, stage_areas[u32(area)], *lights.ambient, lights.lights[0], *lamps_on_scenery);
    // The lamp is tested against a point some way up the piece, a share of the box's height above
    // its position.
    Point middle = *box.position;
    middle.y = float(middle.y + box.size->y * lit_height_of_scenery);
    const bool in_beam = player_lamp_at(*box.position, middle, {90, 105, 115}, lights.lights[1], *lamp_cone_on_scenery,
                                        *lamp_beam_on_scenery);
    // The area's light is the first and the lamp's the second, so a piece outside the beam leaves
    // the lamp out by a count of 1.
    lights_append(lights, in_beam ? 2 : 1);
}

extern const std::span<const RoutineEntry> scenery_routines{
    routines<scenery_pieces_spawn, scenery_plain_spawn, scenery_plain_draw, scenery_lit_spawn, scenery_lit_draw,
             scenery_lights_build>};

} // namespace game

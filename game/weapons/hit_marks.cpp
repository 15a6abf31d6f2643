/*
 * Leaves marks where shots land, keeps them in place and fades them out. Spawning picks a model by
 * material and builds the matrix at once. A mark on the map then keeps that matrix, while one on
 * an object stores its place in the object's frame and is placed anew at each update. Updates also
 * free marks that are too old, whose object is gone, or that were made in the other of the two
 * modes, scene or play.
 */
#include "game/weapons/hit_marks.hpp"

#include "game/game_state.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/weapons/missiles.hpp"
#include "game/world/things.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr u16 longest_age = 900, fading_frames = 255;
constexpr u16 wood = 0, iron = 4; // materials

// Compared again at each update, so a change between scene and play clears the marks made before
// it.
s16 current_stamp() { return game_mode_bits.has(event_is_updated) ? HitMark::made_in_scene : HitMark::made_in_play; }

Ptr<DisplayCommand> model_for(u16 material) {
    constexpr s16 plain_sets[]{18, 19, 20, 26};
    switch (material) {
    case wood: return dark_mark;
    case iron: return wide_mark;
    case 1: return stone_mark;
    case 2:
    case 3:
    case 5:
    case 6: return plain_mark;
    }
    // Materials without a case of their own depend on the stage: these four sets get the plain
    // mark, others the stone one.
    return std::ranges::find(plain_sets, stage_data_index) != std::end(plain_sets) ? plain_mark : stone_mark;
}

/// The frame of what the mark is on becomes the current matrix.
void enter_frame(const Body& body) {
    matrix_start();
    copy(current_matrix->translation, body.position);
    matrix_turn_zyx(*body.angles);
}

bool object_is_gone(const ObjectSlot& slot) {
    const Prop& thing = *slot.record.as<Prop>();
    if (slot.role != target_role || thing.role != prop_thing) return false;
    // A thing without an entry in the stage's memory is judged by its hit points, the others by
    // the remembered state, where 0 or either bit of 0x0C means gone.
    if (thing.memory >= stage_progress->props.count) return thing.hit_points <= 0;
    constexpr u8 broken = 0x0C;
    const u8 state = stage_progress->props[thing.memory];
    return state == 0 || state & broken;
}

void follow_object(Ptr<HitMark> mark, const Body& body) {
    const Placement& placement = *mark->placement;
    // The mark's own angles are relative to the object. They are turned only while the matrix is
    // built and then put back, or the object's turn would be added again at each update.
    const Point own_angles = *placement.angles, turn = *body.angles;
    enter_frame(body);
    *placement.position = matrix_point(*mark->place_on_object);
    *placement.angles = moved(own_angles, turn);
    effect_matrix_build_yx(mark.as<EffectRecord>());
    *placement.angles = own_angles;
}

} // namespace

bool spawn_hit_mark(Ptr<Vector> place, Ptr<ObjectSlot> on, Ptr<Vector> angles, s16 depth, u8 material) {
    if (on && on->role & target_role && on->record.as<Body>()->role & Missile::bursts_on_hit) return false;
    const Ptr<ObjectSlot> slot = object_alloc(18, 4, depth);
    if (!slot) return false;
    const Ptr<HitMark> mark = slot->record.as<HitMark>();
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated;
    slot->update = callback<hit_mark_update>;
    slot->draw = callback<hit_mark_draw>;

    mark->slot = slot;
    mark->in_use = 4;
    mark->stamp = current_stamp();
    mark->age = 0;
    mark->material = material;
    // Iron always counts as lying over the surface, whatever the caller asked for, which changes
    // how it is rendered. The slot above was still allocated with the caller's depth.
    mark->depth = material == iron ? s16(HitMark::over_surface) : depth;
    mark->model = model_for(material);
    const float width = material == iron ? 2 : 0.5f;
    *mark->placement->scale = {width, width, 1};
    copy(mark->placement->position, place);
    copy(mark->placement->angles, angles);
    if (on) {
        mark->holder = HitMark::on_object;
        slot->owner = on;
        // The object's frame must be current before the place is converted into it.
        enter_frame(*on->record.as<Body>());
        *mark->place_on_object = matrix_local_point(*place);
        follow_object(mark, *on->record.as<Body>());
    } else {
        mark->holder = HitMark::on_map;
        effect_matrix_build_yx(mark.as<EffectRecord>());
    }
    slot->drawable = 1;
    return true;
}

void hit_mark_update(Ptr<ObjectSlot> slot) {
    const Ptr<HitMark> mark = slot->record.as<HitMark>();
    const bool on_object = mark->holder == HitMark::on_object;
    const u16 age = mark->age++;
    // The count is compared as it was before this update, so the mark is freed when that value
    // reaches 901.
    if (age > longest_age || mark->stamp != current_stamp() || (on_object && object_is_gone(*slot->owner)))
        object_free(slot);
    else if (on_object) follow_object(mark, *slot->owner->record.as<Body>());
}

void hit_mark_draw(Ptr<ObjectSlot> slot) {
    const HitMark& mark = *slot->record.as<HitMark>();
    if (!object_in_view_test(mark.placement->position, 1)) return;
    enum RenderMode : u32 { translucent = 0xC81049D8, decal = 0xC8104DD8 };
    constexpr u32 white = 0xFFFFFF00, dark = 0x110F0100;
    // Opaque up to an age of 645, then one step less per frame: at 800 the alpha is 100, and from
    // 900 on it is 0.
    const u32 alpha = u32(std::clamp(longest_age - mark.age, 0, s32(fading_frames)));
    matrix_to_fixed(mark.matrix, mark.fixed_matrix);
    append(main_gfx_pointer,
           {gfx::call(marks_begin), gfx::primitive_colour((mark.material == wood ? dark : white) | alpha, 255),
            gfx::render_mode(mark.depth == HitMark::over_surface ? translucent : decal),
            gfx::load_matrix(mark.fixed_matrix), gfx::call(mark.model), gfx::call(marks_end)});
}

extern const std::span<const RoutineEntry> hit_mark_routines{routines<spawn_hit_mark, hit_mark_update, hit_mark_draw>};

} // namespace game

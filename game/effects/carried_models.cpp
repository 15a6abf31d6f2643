/*
 * Runs two kinds of carried model, each as a pooled object with an update and a draw callback. An
 * update builds the model's place in current_matrix and show stores it in the object's record; the
 * draw callback later converts that matrix and adds the model to the main display list. The model
 * on the back follows its owner's chest and frees itself when he no longer carries it, while the
 * other follows the first player's view.
 */
#include "game/effects/carried_models.hpp"

#include "game/camera/camera.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/weapons/missiles.hpp"

#include <numbers>

namespace game {
namespace {

// Gives null when the pool has nothing left, so callers must test the slot before they set more of
// it.
Ptr<ObjectSlot> spawn(Callback<void(Ptr<ObjectSlot>)> update, Callback<void(Ptr<ObjectSlot>)> draw) {
    const Ptr<ObjectSlot> slot = object_alloc(1, 4, 2);
    if (!slot) return slot;
    slot->role = keeper_role;
    slot->update = update;
    slot->draw = draw;
    slot->record.as<Body>()->role = 2;
    return slot;
}
void show(Ptr<ObjectSlot> slot) {
    matrix_copy(slot->record.as<ModelRecord>()->matrix, current_matrix);
    slot->drawable = 1;
}
// The display list refers to the fixed-point matrix in the record by address, so the record must
// last until the list has been carried out.
void draw(Ptr<ObjectSlot> slot, Ptr<DisplayCommand> model) {
    const ModelRecord& record = *slot->record.as<ModelRecord>();
    matrix_to_fixed(record.matrix, record.fixed_matrix);
    append(main_gfx_pointer, {gfx::load_matrix(record.fixed_matrix), gfx::call(model)});
}

} // namespace

// --- on the back -----------------------------------------------------------------------------------------------------

bool spawn_attached_model(Ptr<ObjectSlot> character) {
    const auto slot = spawn(callback<attached_model_update>, callback<attached_model_draw>);
    if (!slot) return false;
    slot->enable_bits |= event_is_updated;
    // Needed before the first update, which reads the owner without a test.
    slot->owner = character;
    return true;
}
void attached_model_update(Ptr<ObjectSlot> slot) {
    constexpr u8 carries_something = 0x08;
    constexpr float quarter_turn = std::numbers::pi_v<float> / 2;
    const Character& owner = *slot->owner->record.as<Character>();
    if (owner.flags.has(Character::leaves) || !owner.scene_flags.has(carries_something)) {
        object_free(slot);
        // The slot is given back, so nothing below may touch it.
        return;
    }
    matrix_copy(current_matrix, pointer_to(owner.bones[Bone::chest]));
    // Moved before it is turned, so that the offsets count along the chest's axes and not along
    // the model's.
    matrix_move(burden_place->x, burden_place->y, 0.0);
    matrix_rotate_z(-quarter_turn);
    matrix_rotate_y(-quarter_turn);
    show(slot);
}
void attached_model_draw(Ptr<ObjectSlot> slot) {
    if (!slot->owner->record.as<Character>()->flags.has(Character::hidden | Character::out_of_view))
        draw(slot, burden_model);
}

// --- before the eye --------------------------------------------------------------------------------------------------

bool view_model_spawn() { return bool(spawn(callback<view_model_update>, callback<view_model_draw>)); }

void view_model_update(Ptr<ObjectSlot> slot) {
    const PlaceInFrame& place = *view_model_place;
    const Bearing view = bearing_between(player_eye[0], player_target[0]);
    matrix_start();
    copy(current_matrix->translation, cameras[0]->position);
    matrix_rotate_y(view.heading);
    matrix_rotate_x(-view.pitch);
    // The first matrix only serves to find this point: the offset goes from the view's frame into
    // the world.
    const Point before_eye = matrix_point(place.x, place.y, place.z);
    // Starting again drops the view's rotation, so the model keeps its alignment with the world
    // and gets only the place and a tenth of its size.
    matrix_start();
    *current_matrix->translation = before_eye;
    matrix_scale(0.1f, 0.1f, 0.1f);
    show(slot);
}
void view_model_draw(Ptr<ObjectSlot> slot) { draw(slot, view_card_model); }

extern const std::span<const RoutineEntry> carried_model_routines{
    routines<spawn_attached_model, attached_model_update, attached_model_draw, view_model_spawn, view_model_update,
             view_model_draw>};

} // namespace game

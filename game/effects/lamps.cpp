/*
 * Keeps four lights for a character's lamp, each in an object slot that he owns. An update finds
 * the lamp from the holder's hand and muzzle, or the spot from his aim point, builds a placement
 * in the shared current matrix and copies it into the slot's record; the draw routine turns that
 * copy to fixed point and appends the model. look_along_beam needs the hand's matrix that
 * lamp_place leaves behind, so the order of calls within an update matters. Once the holder is
 * flagged as leaving, each slot frees itself at its next update.
 */
#include "game/effects/lamps.hpp"

#include "game/camera/camera.hpp"
#include "game/characters/stances.hpp"
#include "game/effects/sprite_effects.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/weapons/missiles.hpp"
#include "game/world/areas.hpp"
#include "game/world/character_states.hpp"
#include "game/world/weapons.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace game {
namespace {

constexpr float quarter_turn = std::numbers::pi_v<float> / 2, half_turn = 2 * quarter_turn;

const LampLight& light_of(Ptr<ObjectSlot> slot) { return *slot->record.as<LampLight>(); }
const Character& holder_of(Ptr<ObjectSlot> slot) { return *slot->owner->record.as<Character>(); }

// Returns false, with nothing changed, when no slot is free. The character becomes the owner, and
// all later state is read through him, so his slot has to outlive this one.
bool spawn(Ptr<ObjectSlot> character, s16 draw_key, ObjectRoutine update, ObjectRoutine draw) {
    const Ptr<ObjectSlot> slot = object_alloc(15, 4, draw_key);
    if (!slot) return false;
    slot->role = keeper_role;
    slot->enable_bits |= event_is_updated;
    slot->owner = character;
    slot->update = update;
    slot->draw = draw;
    const LampLight& light = light_of(slot);
    light.effect->in_use = 2;
    light.hidden = 0;
    return true;
}

/// Whether there is anything to do for it in this frame.
bool is_needed(Ptr<ObjectSlot> slot, auto shines) {
    // Leaving comes before shining, so a slot is freed even while its lamp is off. The caller has
    // to return at once on false, as the slot may be gone.
    if (!holder_of(slot).flags.has(Character::leaves)) return shines;
    object_free(slot);
    return false;
}
bool lamp_is_on(Ptr<ObjectSlot> slot) { return holder_of(slot).flags.has(Character::lamp_on); }

/// The lamp is at the muzzle. The hand stays the current matrix.
Point lamp_place(const Character& holder, double x, double y) {
    const Muzzle& muzzle = muzzle_of_weapon(holder.weapon);
    return point_at_hand(holder, x + muzzle.x, y + muzzle.y);
}
/// Turns the current matrix from the hand's frame to one that looks along the beam.
void look_along_beam(Point place) {
    *current_matrix->translation = place;
    // Only the place was replaced, so both turns start from the hand's rotation. They don't
    // commute: the half turn about x acts in the frame already turned about y and reverses its z,
    // the axis along which the cone model lies.
    matrix_rotate_y(-quarter_turn);
    matrix_rotate_x(half_turn);
}

void show(Ptr<ObjectSlot> slot) {
    matrix_copy(light_of(slot).effect->matrix, current_matrix);
    slot->drawable = 1;
}

bool fires(const Character& holder, double hidden_from) {
    // Both ends are exclusive: if hidden_from were 3 and the last frame 10, this would hold for
    // frames between 3 and 10 but not at either.
    return holder.flags.has(Character::wants_to_aim) && holder.upper_frame > hidden_from &&
           holder.upper_last_frame > holder.upper_frame;
}
bool is_seen(const Character& holder) {
    return holder.state != PlayerState::leaves_by_tool &&
           AreaPair{current_areas[0].first, current_areas[0].second}.has(holder.area);
}

// The look goes in after the pipe sync and before the model. An empty one leaves the model with
// whatever drawing state is already set.
void draw(const LampLight& light, std::initializer_list<DisplayCommand> look, Ptr<DisplayCommand> model) {
    matrix_to_fixed(light.effect->matrix, light.effect->fixed_matrix);
    append(main_gfx_pointer, {gfx::load_matrix(light.effect->fixed_matrix), gfx::pipe_sync()});
    append(main_gfx_pointer, look);
    append(main_gfx_pointer, {gfx::call(model)});
}

} // namespace

bool lamp_beam_spawn(Ptr<ObjectSlot> character) {
    return spawn(character, 32, callback<light_beam_update>, callback<light_beam_draw>);
}
bool lamp_glow_spawn(Ptr<ObjectSlot> character) {
    return spawn(character, 256, callback<light_glow_update>, callback<light_glow_draw>);
}
bool lamp_spot_spawn(Ptr<ObjectSlot> character) {
    return spawn(character, 32, callback<light_spot_update>, callback<light_spot_draw>);
}
bool lamp_glare_spawn(Ptr<ObjectSlot> character) {
    return spawn(character, 32, callback<light_glare_update>, callback<light_glare_draw>);
}

// --- beam, glow and spot ---------------------------------------------------------------------------------------------

void light_beam_update(Ptr<ObjectSlot> slot) {
    if (!is_needed(slot, lamp_is_on(slot))) return;
    const LampLightConstants& constants = *lamp_light_constants;
    const Character& holder = holder_of(slot);
    const Point lamp = lamp_place(holder, constants.beam_x, constants.beam_y);
    look_along_beam(lamp);
    const double length = constants.beam_scale * distance_between(lamp, *holder.aim_point);
    // Only z is stretched, so the beam keeps its width at any length. Past the longest beam the
    // scale is a fixed 5.
    matrix_scale(1, 1, length > constants.longest_beam ? 5 : float(length));
    show(slot);
}
void light_beam_draw(Ptr<ObjectSlot> slot) {
    const Character& holder = holder_of(slot);
    const bool hidden =
        weapon_class_of(holder) == Weapon::one_hand && fires(holder, lamp_light_constants->beam_hidden_from);
    // The lamp is tested again here because the update returns early while it is off, and the
    // record then still holds the last placement. Only one-handed weapons hide the beam during a
    // shot.
    if (lamp_is_on(slot) && !hidden && is_seen(holder)) draw(light_of(slot), {}, light_cone_model);
}

void light_glow_update(Ptr<ObjectSlot> slot) {
    const Character& holder = holder_of(slot);
    // Unlike the other three lights, this one depends on whether the lamp may be used, not on
    // whether it is on.
    if (!is_needed(slot, holder.intents.has(Character::may_use_lamp))) return;
    const LampLightConstants& constants = *lamp_light_constants;
    const Point lamp = lamp_place(holder, constants.glow_x, constants.glow_y);
    matrix_copy(second_matrix, identity_matrix);
    *second_matrix->translation = lamp;
    // Selects the view with the holder's own number until this function ends, then puts the former
    // one back. Numbers outside 0 to 3 go to the nearer end: 5 becomes 3, and -1 becomes 0.
    const Restore own_view(view_index, u8(std::clamp<s16>(holder.number, 0, 3)));
    face_viewer(lamp, {constants.glow_turn});
    // show takes its placement from the current matrix, so the one built in the second matrix has
    // to be copied over first.
    matrix_copy(current_matrix, second_matrix);
    show(slot);
}
void light_glow_draw(Ptr<ObjectSlot> slot) {
    const Character& holder = holder_of(slot);
    if (holder.intents.has(Character::may_use_lamp) && !holder.flags.has(Character::hidden | Character::out_of_view) &&
        holder.state != PlayerState::leaves_by_tool)
        draw(light_of(slot), {}, light_glow_model);
}

void light_spot_update(Ptr<ObjectSlot> slot) {
    if (!is_needed(slot, lamp_is_on(slot))) return;
    const LampLightConstants& constants = *lamp_light_constants;
    const Character& holder = holder_of(slot);
    const float distance = distance_between(lamp_place(holder, constants.spot_x, 0), *holder.aim_point);
    // Brightness falls in a straight line with distance and would go below zero far away. The draw
    // routine keeps only the low 8 bits, so without the clamp -1 would come out as 255, the
    // densest spot instead of none.
    light_of(slot).density = std::clamp(
        to_s32(constants.full_density * (constants.spot_brightness - constants.spot_loss * distance)), 0, 255);
    // The spot widens with distance. The limits it is compared with come from the constants, but
    // the sizes put in their place are the literals 0.4 and 1.8, so both belong together when
    // either is changed.
    float size = float(distance / constants.spot_distance - constants.spot_shrink);
    if (size < constants.smallest_spot) size = 0.4f;
    if (size > constants.largest_spot) size = 1.8f;
    // Starts afresh, since lamp_place left the hand's matrix here. The spot is placed at the aim
    // point and turned to the surface there, not to the beam.
    matrix_start();
    copy(current_matrix->translation, holder.aim_point);
    matrix_rotate_y(holder.aim_surface_heading);
    matrix_rotate_x(holder.aim_surface_pitch);
    matrix_scale(size, size, 1);
    show(slot);
}
void light_spot_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    const Character& holder = holder_of(slot);
    if (!lamp_is_on(slot) || fires(holder, lamp_light_constants->spot_hidden_from) || !is_seen(holder)) return;
    constexpr u32 pale = 0xE5F9FF00, translucent_on_surface = 0xC8104DD8;
    constexpr Mix tinted{texel, zero, primitive, zero};
    // The mask drops the lowest bit, so results 2 and 3 both count, while 1 gives 0 and 4 stays 4.
    const bool lies_on_something = (holder.aim_result & 0xFE) == 2;
    draw(light_of(slot),
         {primitive_colour(pale | (u32(light_of(slot).density) & 255), 255),
          combine(tinted, tinted, unchanged, unchanged),
          render_mode(lies_on_something ? translucent_on_surface : translucent_in_fog)},
         light_spot_model);
}

// --- the glare -------------------------------------------------------------------------------------------------------

namespace {
/// An angle between two directions, and whether it is small enough.
struct Misalignment {
    double angle;
    bool passes;
};
Misalignment misalignment(float angle, const AngleLimit& limit) {
    // Brings the angle back by one turn at most, then tests each side against its own limit. With
    // a turn of 6.28, an angle of 6.0 becomes -0.28, and 0.28 is compared with the right limit.
    double within = angle;
    if (within > limit.half_turn) within -= limit.turn;
    else if (within < limit.minus_half_turn) within += limit.other_turn;
    return {within, within >= 0 ? within <= limit.left : -within <= limit.right};
}
} // namespace

void light_glare_update(Ptr<ObjectSlot> slot) {
    if (!is_needed(slot, lamp_is_on(slot))) return;
    const GlareConstants& constants = *glare_constants;
    const LampLight& light = light_of(slot);
    const Character& holder = holder_of(slot);
    // Set before any test, so that each early return below leaves the glare hidden; it is cleared
    // only when all four angles pass.
    light.hidden = 1;
    if (constants.nearest > holder.view_distances[0]) return;

    const Point lamp = lamp_place(holder, constants.lamp_x, constants.lamp_y), eye = player_eye[0];
    look_along_beam(lamp);
    // The beam's direction comes from a second point on its axis, taken through the matrix that
    // look_along_beam has just set. This has to happen before matrix_start clears it.
    const Bearing beam = bearing_between(lamp, matrix_point(0.0, 0.0, constants.axis)),
                  to_lamp = bearing_between(eye, lamp), view = bearing_between(eye, player_target[0]);
    // A beam that meets the eye runs opposite to the line from eye to lamp. Hence the half turn
    // between the headings, and pitches that cancel: 0.2 up to the lamp and -0.2 along the beam
    // give 0.
    const Misalignment aside =
                           misalignment(float(beam.heading - (to_lamp.heading + constants.shines_at_eye->half_turn)),
                                        *constants.shines_at_eye),
                       view_aside = misalignment(view.heading - to_lamp.heading, *constants.is_in_view),
                       view_up = misalignment(to_lamp.pitch - view.pitch, *constants.is_in_view_upright),
                       up = misalignment(-to_lamp.pitch - beam.pitch, *constants.shines_at_eye_upright);
    if (!aside.passes || !view_aside.passes || !view_up.passes || !up.passes) return;
    light.hidden = 0;

    const double loss_aside = view_aside.angle >= 0 ? constants.loss_to_left : constants.loss_to_right,
                 loss_up = up.angle >= 0 ? constants.loss_above : constants.loss_below;
    // Two sorts of angle count here: how far the lamp stands aside from the middle of the view,
    // and how far the beam passes above or below the eye. Density is greatest when both are 0.
    const float density = float(constants.density - std::abs(view_aside.angle) * loss_aside * constants.offset) +
                          float(constants.upright_density - constants.upright_loss * (std::abs(up.angle) * loss_up));
    light.density = to_s32(density);

    // The glare is built from the eye and stands a fixed distance before it, so its size on the
    // screen does not depend on how far away the lamp is.
    matrix_start();
    *current_matrix->translation = eye;
    matrix_rotate_y(view.heading);
    matrix_rotate_x(-view.pitch);
    matrix_move(2 * (-aside.angle * constants.offset), constants.rise * (-up.angle * constants.offset),
                double(constants.distance));
    matrix_rotate_x(-quarter_turn);
    matrix_scale(0.4f, 1, 0.4f);
    show(slot);
}
void light_glare_draw(Ptr<ObjectSlot> slot) {
    constexpr u32 pale = 0xE6FAFF00;
    const LampLight& light = light_of(slot);
    // While the lamp is off the update returns before it touches hidden, so that mark may be old
    // and the lamp has to be asked too.
    if (lamp_is_on(slot) && !light.hidden && holder_of(slot).state != PlayerState::leaves_by_tool)
        draw(light, {gfx::primitive_colour(pale | (u32(light.density) & 255), 255)}, light_glare_model);
}

// A const at namespace scope is private to its source unless declared extern; the table needs the
// word to be reachable from outside.
extern const std::span<const RoutineEntry> lamp_light_routines{
    routines<lamp_beam_spawn, lamp_glow_spawn, lamp_spot_spawn, lamp_glare_spawn, light_beam_update, light_glow_update,
             light_spot_update, light_glare_update, light_beam_draw, light_glow_draw, light_spot_draw,
             light_glare_draw>};

} // namespace game

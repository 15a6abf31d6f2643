/*
 * Keeps an arrow floating before a player's eye and turns it towards his goal. The spawn ties the
 * arrow to its player through the slot's owner, sets its lights and gives it a first matrix. Each
 * update then finds a place from the camera and a direction from the player, and stores both in
 * one matrix. The draw routine converts that matrix to fixed point and appends the model to the
 * display list.
 */
#include "game/versus/pointer_arrow.hpp"

#include "game/camera/camera.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/lights.hpp"
#include "game/math/bearings.hpp"
#include "game/math/trigonometry.hpp"
#include "game/versus/match_settings.hpp"
#include "game/versus/tokens.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/character.hpp"
#include "game/world/lights.hpp"
#include "game/world/things.hpp"

#include <optional>

namespace game {
namespace {

union Arrow {
    u8 bytes[576];
    Field<0x92, s16> in_use;
    Inner<0xF8, LightSet<2>> lights;
    Inner<0x14C, Matrix> matrix;
    Inner<0x180, FixedMatrix> fixed_matrix;
};
static_assert(fits(&Arrow::in_use, &Arrow::lights, &Arrow::matrix, &Arrow::fixed_matrix));

const Arrow& arrow_of(Ptr<ObjectSlot> slot) { return *slot->record.as<Arrow>(); }
const Character& player_of(Ptr<ObjectSlot> slot) { return *slot->owner->record.as<Character>(); }

/// What it points to, and the height from which that is seen.
struct Goal {
    Point place;
    float eye_height;
};
// The goal is the other player, except in catch_the_lights, where it is this player's entry in
// arrow_targets. Without a light there, or with one whose state is not 1, there is no goal, and
// the update leaves matrix and drawable as they are.
std::optional<Goal> goal_of(const Character& player) {
    constexpr s16 shines = 1;
    if (match_settings->type != catch_the_lights)
        return Goal{*player_records[player.number == 0 ? 1 : 0]->position, player.position->y};
    const Ptr<ObjectSlot> light = arrow_targets[u32(player.number)];
    if (!light || light->record.as<Prop>()->state != shines) return std::nullopt;
    return Goal{*light->record.as<Prop>()->position, player.hip->y};
}

void finish(const Arrow& arrow) {
    constexpr float size = 0.75f;
    matrix_scale(size, size, size);
    matrix_copy(arrow.matrix, current_matrix);
}
void move(const auto& by) { matrix_move(by[0].value(), by[1].value(), by[2].value()); }

} // namespace

bool pointer_arrow_spawn(Ptr<ObjectSlot> player) {
    const Ptr<ObjectSlot> slot = object_alloc(1, 4, 256);
    if (!slot) return false;
    const Arrow& arrow = arrow_of(slot);
    slot->role = keeper_role;
    slot->owner = player;
    slot->update = callback<pointer_arrow_update>;
    slot->draw = callback<pointer_arrow_draw>;
    arrow.in_use = 2;

    const LightSet<2>& lights = *arrow.lights;
    light_colour_set(*lights.ambient, {20, 20, 20});
    light_colour_set(lights.lights[0], {180, 180, 180});
    light_direction_set(lights.lights[0], {0, -127, 10});
    light_colour_set(lights.lights[1], {220, 220, 220});
    light_direction_set(lights.lights[1], {0, 127, 0});
    // Clears the targets of both players, not just this one's, so targets must be set after the
    // last arrow has been spawned.
    for (u32 i = 0; i < arrow_targets.count; ++i) arrow_targets[i] = null;

    matrix_start();
    // player_of goes through slot->owner, which therefore has to be set before this.
    matrix_move(player_eye[u32(player_of(slot).number)]);
    move(arrow_constants->first_place);
    finish(arrow);
    return true;
}

void pointer_arrow_update(Ptr<ObjectSlot> slot) {
    const Character& player = player_of(slot);
    const std::optional<Goal> goal = goal_of(player);
    if (!goal) return;

    const Camera& camera = *cameras[u32(player.number)];
    const float rise = float(camera.target->y + arrow_constants->share_of_height * camera.height_offset -
                             camera.position->y - camera.height_offset);
    // This first chain only finds a point: from the eye, turned and tilted as the camera looks,
    // then moved by the constant offset. Its rotation is dropped.
    matrix_start();
    matrix_move(player_eye[u32(player.number)]);
    matrix_rotate_y(camera.yaw);
    matrix_rotate_x(-atan2_f32(rise, plan_distance(*camera.position, *camera.target)));
    move(arrow_constants->place);
    // Copied out here because the next matrix_start begins the current matrix anew.
    const Point place = *current_matrix->translation;

    const Point from = *player.position;
    matrix_start();
    matrix_move(place);
    // Angles are measured from the player, not from the arrow. The model points along +z, so a
    // goal straight ahead in z needs no turn, and one 10 away in x alone needs a quarter turn.
    matrix_rotate_y(atan2_f32(goal->place.x - from.x, goal->place.z - from.z));
    matrix_rotate_x(-atan2_f32(goal->place.y - goal->eye_height, plan_distance(from, goal->place)));
    finish(arrow_of(slot));
    slot->drawable = 1;
}

void pointer_arrow_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    constexpr u32 orange = 0xFF823CFF, light_blue = 0x14C8FAFF;
    // The combiner computes (a - b) * c + d, which here leaves the primitive colour times the
    // shade from the lights.
    constexpr Mix in_light{primitive, zero, shade, zero};
    const s16 player = player_of(slot).number;
    if (event_camera_on || view_index != player) return;
    const Arrow& arrow = arrow_of(slot);
    matrix_to_fixed(arrow.matrix, arrow.fixed_matrix);
    append(main_gfx_pointer, {load_matrix(arrow.fixed_matrix)});
    lights_append(*arrow.lights);
    append(main_gfx_pointer, {pipe_sync(), combine(in_light, in_light, unchanged, unchanged),
                              primitive_colour(player == 0 ? orange : light_blue), call(area_model_begin),
                              call(arrow_model), call(area_model_end)});
}

extern const std::span<const RoutineEntry> pointer_arrow_routines{
    routines<pointer_arrow_spawn, pointer_arrow_update, pointer_arrow_draw>};

} // namespace game

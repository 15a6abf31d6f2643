/*
 * Shows one model at a time behind a menu page, turning it and drawing it. Selecting a scene just
 * stores its number and marks a change; the next draw reads the model's data from two archives,
 * places the model and then appends its display commands. Between draws, the update turns it by a
 * step or lets the second pad steer it. Selecting no scene makes update and draw return at once
 * and forgets what both banks hold, so a later scene reads them anew.
 */
#include "game/menus/scene_view.hpp"

#include "game/events/triggers.hpp"
#include "game/graphics/frame.hpp"
#include "game/hud/area_map.hpp"
#include "game/stage/stages.hpp"
#include "game/system/archives.hpp"
#include "game/system/pad_input.hpp"
#include "game/world/character.hpp"

#include <cstdlib>

namespace game {
namespace {

constexpr Global<0x8010C530, s32> scene_changed;
// What each bank holds now. While this is keeps_bank no real entry compares equal to it, so the
// next one is read for certain.
constexpr Global<0x8010C534, u8> loaded_entry_a;
constexpr Global<0x8010C535, u8> loaded_entry_b;
// Refreshed when the arrow is placed, once per change of scene; prepare_arrow then relies on it in
// each draw.
constexpr Global<0x8010C6EC, s32> map_is_mirrored;
constexpr Global<0x8011D600, FixedMatrix> arrow_projection;
constexpr Global<0x8011D640, FixedMatrix> arrow_view;

bool is_thing(s32 scene) { return scene >= first_thing_scene && scene < first_place_scene; }
bool is_weapon(s32 scene) { return scene < first_thing_scene || scene >= launcher_scene; }

// `loaded` is a handle to one of the two globals above, so the assignment at the end writes there
// although the reference is const. An entry of 255 leaves the bank as it is.
void load(const SceneBank& bank, u8 entry, const auto& loaded) {
    if (entry == keeps_bank || entry == loaded) return;
    rom_archive_read_entry(bank.place, bank.archive, entry);
    loaded = entry;
}

/// Where the player is on the map, whose lines have their own coordinates.
Point place_on_map() {
    const Character& player = *player_records[0];
    const Local<s32> x, z;
    *x = to_s32(player.position->x.value());
    *z = to_s32(player.position->z.value());
    map_is_mirrored = map_world_to_screen(u8(current_map), x, z);
    // The arrow's projection counts y from the bottom, so z is taken from the screen height.
    return {float(*x), float(s32(screen_height) - *z), 0};
}

Point place_of(s32 scene) {
    if (scene == player_arrow) return place_on_map();
    // Scenes 0 to 8 have a row each, and 9 to 20 share row 9. The launcher, 22, gets row 10 and
    // the quiet gun, 23, row 11, the last of the twelve.
    const s32 row = scene < first_place_scene ? scene : scene < player_arrow ? first_place_scene : scene - 12;
    const ScenePlace& place = scene_places[u32(row)];
    return {float(place.x), float(place.y), float(place.z)};
}

void apply_scene(MenuModel& view, s32 scene) {
    view.model = scene_models[u32(scene)];
    load(scene_bank_a, scene_entries_a[u32(scene)], loaded_entry_a);
    load(scene_bank_b, scene_entries_b[u32(scene)], loaded_entry_b);
    *view.position = place_of(scene);
    const float pitch = is_weapon(scene) ? 0 : is_thing(scene) ? 0.45f : 0.58f;
    const float yaw = scene == first_thing_scene ? 2.3561945f : 0;
    *view.angles = Point{pitch, yaw, 0};
    scene_changed = false;
}

/// The arrow lies flat on the screen, and points where the player looks.
void prepare_arrow(MenuModel& view) {
    build_ortho_matrix(arrow_projection, 0, screen_width, 0, screen_height, -100, 1000, 1);
    build_look_at_matrix(arrow_view, 0, 0, 1, 0, 0, 0, 0, 1, 0);
    append(main_gfx_pointer, {gfx::load_projection(arrow_projection), gfx::multiply_projection(arrow_view)});
    const SceneTurning& turning = *scene_turning;
    // One subtraction is enough as long as heading and mirrored turn together stay below two whole
    // turns.
    float roll = float(player_records[0]->heading + (map_is_mirrored ? turning.mirrored_turn.value() : 0));
    if (double(roll) > turning.whole_turn) roll = float(roll - turning.whole_turn);
    view.angles->z = roll;
}

} // namespace

bool spawn_scene_view() {
    const Ptr<ObjectSlot> object = object_alloc(1, 4, 2);
    if (!object) return false;
    object->update = callback<scene_view_update>;
    object->draw = callback<scene_view_draw>;
    object->role = 64;
    object->record.as<MenuModel>()->role = 32;
    object->enable_bits = 0x0606; // screens and the title
    scene_view_select(no_scene);
    object->drawable = true;
    return true;
}

u8 scene_view_select(s32 scene) {
    if (scene == no_scene) {
        scene_view_id = no_scene;
        loaded_entry_a = loaded_entry_b = u8(keeps_bank);
        return 0xFF;
    }
    // Selecting the scene that is already shown changes nothing, so the model keeps its angle.
    if (scene != scene_view_id) {
        scene_view_id = scene;
        scene_changed = true;
    }
    return 1;
}

void scene_view_update(Ptr<ObjectSlot> object) {
    if (scene_view_id == no_scene) return;
    const Ptr<MenuModel> view = object->record.as<MenuModel>();
    if (doors_can_be_forced) scene_view_manual_control(view);
    else scene_view_auto_turn(view);
    object->drawable = true;
}

void scene_view_auto_turn(Ptr<MenuModel> view) {
    if (scene_view_id == player_arrow) return;
    const SceneTurning& turning = *scene_turning;
    const auto& yaw = view->angles->y;
    yaw = float(yaw - turning.step);
    if (turning.highest_yaw < double(yaw)) yaw = float(yaw - turning.turn_back);
    if (turning.lowest_yaw > double(yaw)) yaw = float(yaw + turning.turn_on);
}

void scene_view_manual_control(Ptr<MenuModel> view) {
    constexpr s32 rest = 8;
    const PadInput& pad = pad_input[1];
    const s32 x = pad.stick_x, y = pad.stick_y;
    const SceneTurning& turning = *scene_turning;
    const bool turns = pad.held.has(pad_a);
    if (std::abs(x) > rest) {
        // Dividing as whole numbers makes coarse steps: a stick at 20 moves the model by 2 units
        // an update, at -20 by -2.
        if (turns) view->angles->y = float(view->angles->y + x * turning.stick_yaw / turning.stick_yaw_divisor);
        else view->position->x += float(x / 8);
    }
    if (std::abs(y) > rest) {
        // Z comes before A here: with both held, the stick's y moves the model in depth while its
        // x still turns it.
        if (pad.held.has(pad_z)) view->position->z += float(y / 8);
        else if (turns)
            view->angles->x = float(view->angles->x + y * turning.stick_pitch / turning.stick_pitch_divisor);
        else view->position->y += float(y / 8);
    }
    if (!turns) scene_view_auto_turn(view);
}

void scene_view_draw(Ptr<ObjectSlot> object) {
    const s32 scene = scene_view_id;
    if (scene == no_scene) return;
    MenuModel& view = *object->record.as<MenuModel>();
    if (scene_changed) apply_scene(view, scene);
    if (!view.model) return;
    if (scene == player_arrow) prepare_arrow(view);

    matrix_start();
    matrix_move(Point(*view.position));
    matrix_rotate_x(view.angles->x);
    matrix_rotate_y(view.angles->y);
    matrix_rotate_z(view.angles->z);
    matrix_copy(view.matrix, current_matrix);
    // The display list refers to this matrix and is run later, so it is kept in the record and not
    // in a local.
    matrix_to_fixed(current_matrix, view.fixed_matrix);

    constexpr u32 surface = 0x0C192078, surface_in_fog = 0xC8112078;
    append(main_gfx_pointer, {gfx::load_matrix(view.fixed_matrix), gfx::pipe_sync(), gfx::render_mode(surface),
                              gfx::call(view.model), gfx::render_mode(surface_in_fog)});
}

float scene_angle_wrap(float angle) {
    const SceneTurning& turning = *scene_turning;
    // Corrects at most once in each direction, so an angle many turns away stays outside the
    // limits.
    if (turning.highest < double(angle)) angle = float(angle - turning.turn_down);
    if (double(angle) < turning.lowest) angle = float(angle + turning.turn_up);
    return angle;
}

extern const std::span<const RoutineEntry> scene_view_routines{
    routines<spawn_scene_view, scene_view_select, scene_view_update, scene_view_draw, scene_view_auto_turn,
             scene_view_manual_control, scene_angle_wrap>};

} // namespace game

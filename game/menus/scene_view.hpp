/// A model behind a screen's page, which turns slowly: a weapon, a found thing, a place for matches; and the arrow that
/// marks the player on the map.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/matrix.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

bool spawn_scene_view();
GUEST_ROUTINE(0x8008131C, spawn_scene_view);

enum SceneModel : s32 {
    no_scene = -1,
    hand_gun_scene = 1,
    first_thing_scene = 4, // of five
    first_place_scene = 9,
    player_arrow = 21,
    launcher_scene = 22,
    quiet_gun_scene = 23,
    scene_count,
};
/// Its models are loaded when it is drawn. Nothing else may be read into the banks before there is no scene again.
u8 scene_view_select(s32 scene);
GUEST_ROUTINE(0x80080960, scene_view_select);

inline constexpr Global<0x8010C6E8, s32> scene_view_id;

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr GlobalArray<0x8010C610, Ptr<DisplayCommand>, scene_count> scene_models;
struct SceneBank {
    Ptr<u8> place;
    CartridgeOffset archive;
};
inline constexpr SceneBank scene_bank_a{Ptr<u8>(0x8027CA00), {0x8534A0}}, scene_bank_b{Ptr<u8>(0x8028EA00), {0x8815D0}};
enum : u8 { keeps_bank = 255 }; // in place of an entry
inline constexpr GlobalArray<0x8010C670, u8, scene_count> scene_entries_a;
inline constexpr GlobalArray<0x8010C688, u8, scene_count> scene_entries_b;

union ScenePlace {
    u8 bytes[6];
    Field<0, s16> x;
    Field<2, s16> y;
    Field<4, s16> z;
};
inline constexpr GlobalArray<0x8010C6A0, ScenePlace, 12> scene_places; // all places for matches share one

union SceneTurning {
    u8 bytes[0x78];
    Field<0x00, double> highest;
    Field<0x08, double> turn_down;
    Field<0x10, double> lowest;
    Field<0x18, double> turn_up;
    Field<0x20, double> step;
    Field<0x28, double> highest_yaw;
    Field<0x30, double> turn_back;
    Field<0x38, double> lowest_yaw;
    Field<0x40, double> turn_on;
    Field<0x48, double> stick_yaw;
    Field<0x50, double> stick_yaw_divisor;
    Field<0x58, double> stick_pitch;
    Field<0x60, double> stick_pitch_divisor;
    Field<0x68, double> mirrored_turn;
    Field<0x70, double> whole_turn;
};
inline constexpr Global<0x801182B0, SceneTurning> scene_turning;

// --- steps -----------------------------------------------------------------------------------------------------------

union MenuModel {
    u8 bytes[0x1E8];
    Inner<0x000, Vector> position;
    Inner<0x060, Vector> angles;
    Field<0x092, s16> role;
    Inner<0x14C, Matrix> matrix;
    Inner<0x180, FixedMatrix> fixed_matrix;
    Field<0x1E4, Ptr<DisplayCommand>> model;
};
static_assert(fits(&MenuModel::position, &MenuModel::angles, &MenuModel::role, &MenuModel::matrix,
                   &MenuModel::fixed_matrix, &MenuModel::model));
void scene_view_update(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x80080C30, scene_view_update);
void scene_view_draw(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x80080C90, scene_view_draw);
void scene_view_auto_turn(Ptr<MenuModel> view);
GUEST_ROUTINE(0x80080A10, scene_view_auto_turn);
/// With the second pad, while `doors_can_be_forced` is set: for who makes models.
void scene_view_manual_control(Ptr<MenuModel> view);
GUEST_ROUTINE(0x80080AAC, scene_view_manual_control);
float scene_angle_wrap(float angle); // nobody calls it
GUEST_ROUTINE(0x800809B0, scene_angle_wrap);

} // namespace game

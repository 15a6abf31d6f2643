/// A frame as the game builds it: one display list with the views and their objects, and a second one for what lies
/// over them. Objects append to the list from their draw routines.
#pragma once

#include "game/game_state.hpp"
#include "game/graphics/display_list.hpp"
#include "game/math/fixed_matrix.hpp"
#include "game/math/vector.hpp"

#include <span>

namespace game {

/// Builds the frame and hands it over for drawing.
void render_frame_task();
GUEST_ROUTINE(0x80025F10, render_frame_task);

/// Frames are built and drawn while this holds. Its end waits for those that are being drawn, so that what they show
/// can change. Both return true.
inline constexpr Global<0x80105201, u8> drawing_enabled;
bool drawing_resume();
GUEST_ROUTINE(0x8004DAAC, drawing_resume);
bool drawing_pause();
GUEST_ROUTINE(0x8004DAC0, drawing_pause);

inline constexpr Global<0x8010EDE5, u8> skip_next_frame;
enum : u8 { half_faded = 128 }; // when more than that is gone, the second list stays empty

enum DrawLayers : s16 { world_layers = 0x36F, overlay_layer = 0x80 };

// --- views -----------------------------------------------------------------------------------------------------------

/// How the screen is divided, as the number of the first view's part of it.
enum ScreenSplit : s16 { whole_screen = 0, halves = 1, quarters = 3 };
inline constexpr GlobalArray<0x801037B8, Viewport, 7> viewports;

union ViewArea { // in pixels
    u8 bytes[16];
    Field<0x0, float> left;
    Field<0x4, float> top;
    Field<0x8, float> right;
    Field<0xC, float> bottom;
};
static_assert(fits(&ViewArea::left, &ViewArea::top, &ViewArea::right, &ViewArea::bottom));
inline constexpr GlobalArray<0x80103828, ViewArea, 7> view_areas;

union ViewMatrices {
    u8 bytes[640];
    Array<0x000, FixedMatrix, 4> projections;
    Array<0x140, FixedMatrix, 4> views;
};
static_assert(fits(&ViewMatrices::projections, &ViewMatrices::views));
inline constexpr GlobalArray<0x801BE860, ViewMatrices, 2> view_matrices; // for the two frame lists
inline constexpr Global<0x801038A0, u32> frame_parity;                   // which of them is built

void view_render(Ptr<ViewMatrices> matrices, s16 view, s16 split, float aspect, s16 layers);
GUEST_ROUTINE(0x80026A10, view_render);
void view_setup_camera(Ptr<ViewMatrices> matrices, s16 view, float aspect);
GUEST_ROUTINE(0x800262FC, view_setup_camera);
/// Whether several views share the screen, and what keeps drawing within the one whose turn it is.
bool screen_is_divided();
DisplayCommand view_scissor();

inline constexpr Global<0x80104528, FixedMatrix> fixed_identity_matrix; // for models whose points are the world's

/// A point for each view, its coordinates apart.
template <u32 X, u32 Y, u32 Z> struct ViewPoints {
    GlobalArray<X, float, 4> x;
    GlobalArray<Y, float, 4> y;
    GlobalArray<Z, float, 4> z;

    Point operator[](u32 view) const { return {x[view], y[view], z[view]}; }
    void set(u32 view, Point point) const { x[view] = point.x, y[view] = point.y, z[view] = point.z; }
};
// Where the cameras of the views stand, and what they look at.
inline constexpr ViewPoints<0x8015D6D8, 0x801B0CE8, 0x80178FB0> player_eye;
inline constexpr ViewPoints<0x80158748, 0x8015D268, 0x801C3808> player_target;
inline constexpr ViewPoints<0x8013A730, 0x801BF9C0, 0x80144E08> event_eye;
inline constexpr ViewPoints<0x80188C48, 0x8015D278, 0x801CC620> event_target;
inline constexpr Global<0x8010EDE4, u8> event_camera_on;

// Fields of view, in degrees.
inline constexpr Global<0x80103754, float> player_view_angle; // from the next move of the eye on
inline constexpr Global<0x80103758, float> player_camera_angle;
inline constexpr Global<0x8010375C, float> event_camera_angle;

/// Sets what the player camera of a view looks at.
void player_target_set(float x, float y, float z, s16 view);
GUEST_ROUTINE(0x800266D0, player_target_set);
inline constexpr Global<0x801158A0, double> view_point_shift; // keeps the camera from looking straight up or down
/// Sets where the player camera of a view stands.
void player_eye_set(float x, float y, float z, s16 view);
GUEST_ROUTINE(0x80026760, player_eye_set);

/// False when there is no fog in the areas that the view's player is in. There the view ends earlier, in black.
bool view_has_fog();
GUEST_ROUTINE(0x8003F53C, view_has_fog);

// --- light -----------------------------------------------------------------------------------------------------------

inline constexpr GlobalArray<0x80103760, LightSet<1>, 2> turning_lights;
inline constexpr Global<0x80103790, LightSet<2>> screen_lights; // where no stage has its own

/// Turns one of the turning lights about the vertical axis.
void light_turn(float angle, s16 light);
GUEST_ROUTINE(0x800267CC, light_turn);
inline constexpr Global<0x801158A8, double> light_angle_offset;

// --- the beginning of a list -----------------------------------------------------------------------------------------

union FogColour {
    u8 bytes[6];
    Field<0, u16> red;
    Field<2, u16> green;
    Field<4, u16> blue;
};
inline constexpr Global<0x801A8C74, FogColour> fog_colour; // the background has it too
inline constexpr Global<0x801038A4, u32> title_background; // two pixels
inline constexpr Global<0x801038A8, u32> whole_clears;     // of the first frames; later ones spare the border

void gfx_emit_frame_clear();
GUEST_ROUTINE(0x80026EB8, gfx_emit_frame_clear);

/// What a frame clears, in pixels; right and bottom lie outside. Only screens reach into the border.
struct ClearedArea {
    u32 left, top, right, bottom;
};
/// Each column of views by itself: on a wider screen, what spans the picture is drawn beside it, too.
std::span<const ClearedArea> cleared_areas();

// What the segments of a frame's lists stand for.
inline constexpr u32 common_models = 0x80229A00;
inline constexpr Global<0x801AADF8, u32> segment_1; // data that all stages need
inline constexpr Global<0x801C702C, u32> segment_3;
inline constexpr Global<0x801C163C, u32> segment_4;
inline constexpr Global<0x8013AA10, u32> segment_5;
inline constexpr Global<0x80179290, u32> segment_6;
inline constexpr Global<0x801B0D20, u32> segment_10;
void gfx_emit_segments();
GUEST_ROUTINE(0x80026884, gfx_emit_segments);

// Lists that set the pipeline up. The full one is called once for each word that is set.
inline constexpr GlobalArray<0x80103948, DisplayCommand, 29> full_setup_list;
inline constexpr GlobalArray<0x80103A30, DisplayCommand, 4> common_setup_list;
inline constexpr GlobalArray<0x80103A50, DisplayCommand, 2> frame_setup_list;
inline constexpr GlobalArray<0x80103A60, DisplayCommand, 2> other_frame_setup_list;
inline constexpr GlobalArray<0x80103A70, DisplayCommand, 2> setup_list_a;
inline constexpr GlobalArray<0x80103A80, DisplayCommand, 2> views_setup_list;
inline constexpr GlobalArray<0x80103A90, DisplayCommand, 2> setup_list_b;
inline constexpr GlobalArray<0x80103AA0, DisplayCommand, 2> setup_list_c;
inline constexpr GlobalArray<0x80103AB0, DisplayCommand, 2> setup_list_d;
inline constexpr GlobalArray<0x80103AC0, DisplayCommand, 14> view_setup_list;
inline constexpr Global<0x801038AC, u32> frame_needs_full_setup;
inline constexpr Global<0x801038B0, u32> other_frame_needs_full_setup;
inline constexpr Global<0x801038B4, u32> views_need_full_setup;

void gfx_emit_frame_head();
GUEST_ROUTINE(0x80026BD0, gfx_emit_frame_head);
void gfx_emit_view_head(); // before the first view
GUEST_ROUTINE(0x80026D48, gfx_emit_view_head);

// The game itself has no use for these.
void gfx_emit_frame_head_alt();
GUEST_ROUTINE(0x80026C68, gfx_emit_frame_head_alt);
void gfx_emit_static_pair_a();
GUEST_ROUTINE(0x80026D00, gfx_emit_static_pair_a);
void gfx_emit_static_pair_b();
GUEST_ROUTINE(0x80026DE0, gfx_emit_static_pair_b);
void gfx_emit_static_pair_c();
GUEST_ROUTINE(0x80026E28, gfx_emit_static_pair_c);
void gfx_emit_static_pair_d();
GUEST_ROUTINE(0x80026E70, gfx_emit_static_pair_d);

} // namespace game

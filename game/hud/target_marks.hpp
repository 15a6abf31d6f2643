/// Thin marks over what the player looks at, has locked on to, would hit or could use. A mark closes in on a new target
/// and trails behind a moving one.
#pragma once

#include "game/math/vector.hpp"
#include "game/two_d/sprites.hpp"

namespace game {

// For each kind of mark, once a frame for each player, and to draw it. The last kind is for the first player alone.
void hud_update_look_marks(s32 player); // whom the camera keeps in view
GUEST_ROUTINE(0x800D0B44, hud_update_look_marks, hud_update_table_a);
void hud_draw_look_marks(s32 player);
GUEST_ROUTINE(0x800D0B14, hud_draw_look_marks, hud_draw_table_a);
void hud_update_lock_marks(s32 player); // whom he has locked on to
GUEST_ROUTINE(0x800D0C10, hud_update_lock_marks, hud_update_table_b);
void hud_draw_lock_marks(s32 player);
GUEST_ROUTINE(0x800D0BE0, hud_draw_lock_marks, hud_draw_table_b);
void hud_update_fire_marks(s32 player); // what is in his line of fire
GUEST_ROUTINE(0x800D0CF8, hud_update_fire_marks, hud_update_table_c);
void hud_draw_fire_marks(s32 player);
GUEST_ROUTINE(0x800D0CCC, hud_draw_fire_marks, hud_draw_table_c);
void hud_update_use_marks(); // what the action button would use
GUEST_ROUTINE(0x800D0E88, hud_update_use_marks, hud_update_table_d);
void hud_draw_use_marks();
GUEST_ROUTINE(0x800D0E54, hud_draw_use_marks, hud_draw_table_d);

/// Marks of one kind. Each player has his last four places, newest and older ones.
union TargetMarks {
    enum Style : s32 { corners = 0, cross = 1, wide_cross = 2, corners_with_pointer = 3 };
    static constexpr s32 places = 4, players = 4;
    u8 bytes[0x10C];
    Array<0x00, float, players * places> xs;
    Array<0x40, float, players * places> ys;
    Array<0x80, float, players * places> scales; // pixels for each unit of the world
    Array<0xC0, s32, players> newest;
    Array<0xD0, s32, players> count;
    Array<0xE0, s32, players> closing_in; // frames
    Array<0xF0, u8, players * places> alphas;
    Field<0x100, s32> style;
    // Half of its size, in the world.
    Field<0x104, float> width;
    Field<0x108, float> height;
};
static_assert(fits(&TargetMarks::xs, &TargetMarks::ys, &TargetMarks::scales, &TargetMarks::newest, &TargetMarks::count,
                   &TargetMarks::closing_in, &TargetMarks::alphas, &TargetMarks::style, &TargetMarks::width,
                   &TargetMarks::height));

void hud_target_project(s32 player, Ptr<TargetMarks> marks, float x, float y, float z);
GUEST_ROUTINE(0x800CFCC8, hud_target_project);
void hud_draw_target_table(s32 player, Ptr<TargetMarks> marks, u8 red, u8 green, u8 blue);
GUEST_ROUTINE(0x800D0088, hud_draw_target_table);

inline constexpr Global<0x801109EC, TargetMarks> look_marks;
inline constexpr Global<0x80110AF8, TargetMarks> lock_marks;
inline constexpr Global<0x80110C04, TargetMarks> fire_marks;
inline constexpr Global<0x80110D10, TargetMarks> use_marks;
inline constexpr Global<0x80110848, Sprite2D> mark_pointer;

union MarkConstants {
    u8 bytes[0x58];
    Field<0x00, double> half_turn_radians;
    Field<0x08, double> whole_turn; // in degrees: the angle is that of the whole view
    Field<0x10, double> growth;     // for each frame that it still closes in
    Field<0x18, double> bar_height;
    Field<0x20, double> bar_width;
    Field<0x28, double> gap_width; // of corners
    Field<0x30, double> gap_height;
    Field<0x38, double> pulse;
    Field<0x40, double> thing_size;
    Field<0x48, double> thing_height;
    Field<0x50, double> thing_middle;
};
static_assert(fits(&MarkConstants::half_turn_radians, &MarkConstants::whole_turn, &MarkConstants::growth,
                   &MarkConstants::bar_height, &MarkConstants::bar_width, &MarkConstants::gap_width,
                   &MarkConstants::gap_height, &MarkConstants::pulse, &MarkConstants::thing_size,
                   &MarkConstants::thing_height, &MarkConstants::thing_middle));
inline constexpr Global<0x8011B728, MarkConstants> mark_constants;

} // namespace game

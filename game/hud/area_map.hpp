/// The map of the pause screen: the outlines of a place's rooms, as lines, and where on the screen something lies.
///
/// A map (of the game's 84) is one of the places that have outlines; up to four places stand on the map together, as a
/// group. The outlines are loaded for one group at a time.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/fixed_matrix.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

// --- places ----------------------------------------------------------------------------------------------------------

/// Two maps have the place of another one: for them the numbers of the stage data would be others.
u8 map_code_byte(u8 map);
GUEST_ROUTINE(0x8008D400, map_code_byte);
u8 map_code_unfold(u8 place); // whose stage data it has
GUEST_ROUTINE(0x8008D434, map_code_unfold);

/// Each group's count, then its places, without gaps.
inline constexpr u32 map_group_count = 20;
inline constexpr GlobalArray<0x8010D53C, u8, 48> map_groups;

/// The group of a map's place; 255 is none.
u8 map_group_find(u8 map);
GUEST_ROUTINE(0x8008D7D0, map_group_find);
Ptr<u8> map_group_locate(s32 group, Ptr<Ptr<u8>> first, Ptr<s32> count);
GUEST_ROUTINE(0x8008D794, map_group_locate);

/// How far a place's own coordinates are from those of its group, in the world and on the screen.
void map_code_world_offset(u8 place, Ptr<s32> x, Ptr<s32> z);
GUEST_ROUTINE(0x8008D4F8, map_code_world_offset);
s32 map_code_label_offset(u8 place, Ptr<s32> x, Ptr<s32> y);
GUEST_ROUTINE(0x8008D45C, map_code_label_offset);

/// From the world to the loaded map's place on the screen. Whether the map is mirrored.
s32 map_world_to_screen(u8 map, Ptr<s32> x, Ptr<s32> z);
GUEST_ROUTINE(0x8008D5F0, map_world_to_screen);

// --- outlines --------------------------------------------------------------------------------------------------------

/// As the cartridge has them: points of the world, and the lines between them.
union OutlineLine {
    u8 bytes[6];
    Field<0, u16> from;
    Field<2, u16> to;
    Field<4, u8> height; // of the floor: see map_depth_to_byte
};
union OutlineFile {
    u8 bytes[4];
    Field<0, u16> point_count;
    Field<2, u16> line_count;
};
inline constexpr CartridgeOffset map_outlines{0x910BE0}; // by place

union MapOutline {
    enum Flag : u8 { is_mirrored = 2 };
    u8 bytes[52];
    Array<0x00, s16, 4> window; // left, top, right, bottom
    Field<0x08, float> scale;
    // Where the world's origin lies on the screen.
    Field<0x0C, s32> x;
    Field<0x10, s32> y;
    Array<0x14, u8, 4> colour;
    Field<0x18, s32> point_count;
    Field<0x1C, s32> line_count;
    Field<0x24, Ptr<Vertex>> vertices; // two for each line
    Field<0x28, Ptr<OutlineLine>> lines;
    Field<0x2C, s32> group;
    Field<0x30, u8> flags;
};
static_assert(fits(&MapOutline::window, &MapOutline::scale, &MapOutline::x, &MapOutline::y, &MapOutline::colour,
                   &MapOutline::point_count, &MapOutline::line_count, &MapOutline::vertices, &MapOutline::lines,
                   &MapOutline::group, &MapOutline::flags));
inline constexpr GlobalArray<0x801BF710, MapOutline, 4> loaded_outlines;
inline constexpr Global<0x8010D538, s16> loaded_outline_count;

void map_record_set_scale(Ptr<MapOutline> outline, float scale);
GUEST_ROUTINE(0x8008D764, map_record_set_scale);
void map_record_move(Ptr<MapOutline> outline, s32 x, s32 y);
GUEST_ROUTINE(0x8008D76C, map_record_move);
void map_record_set_origin(Ptr<MapOutline> outline, s32 x, s32 y);
GUEST_ROUTINE(0x8008D788, map_record_set_origin);
void map_record_set_colour(Ptr<MapOutline> outline, u8 red, u8 green, u8 blue, u8 alpha);
GUEST_ROUTINE(0x8008DFDC, map_record_set_colour);
void map_record_set_flags(Ptr<MapOutline> outline, u8 flags);
GUEST_ROUTINE(0x8008E08C, map_record_set_flags);
/// From pixels, counted downwards.
void map_vertex_write(Ptr<MapOutline> outline, s32 vertex, s32 x, s32 y, s32 z, s32 texture);
GUEST_ROUTINE(0x8008DFF4, map_vertex_write);

/// A height in metres; floors from 20 metres below the ground on have a number.
u8 map_depth_to_byte(float height);
GUEST_ROUTINE(0x8008DB78, map_depth_to_byte);

// --- the object that shows them --------------------------------------------------------------------------------------

/// False when there is no room for it. There is one at most.
bool spawn_map_display();
GUEST_ROUTINE(0x8008DF5C, spawn_map_display);
void map_display_free();
GUEST_ROUTINE(0x8008E3D0, map_display_free);
inline constexpr Global<0x8010D56C, Ptr<ObjectSlot>> map_display;

/// Loads the outlines of a group's places.
void map_display_load(u8 group);
GUEST_ROUTINE(0x8008D850, map_display_load);

void map_display_draw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8008DE9C, map_display_draw);
void map_display_set_view(Ptr<Ptr<DisplayCommand>> list, Ptr<MapOutline> outline);
GUEST_ROUTINE(0x8008E094, map_display_set_view);
/// Lines at this height are bright.
void map_record_draw_lines(Ptr<Ptr<DisplayCommand>> list, Ptr<MapOutline> outline, u8 height);
GUEST_ROUTINE(0x8008DBE8, map_record_draw_lines);

inline constexpr Global<0x8011D680, FixedMatrix> map_projection;
inline constexpr Global<0x8011D6C0, FixedMatrix> map_view;
inline constexpr GlobalArray<0x8010D4E0, DisplayCommand, 6> begin_map_list;
inline constexpr GlobalArray<0x8010D510, DisplayCommand, 5> end_map_list;

} // namespace game

/// The flame thrower, which one opponent carries. While he fires, a stream of fire grows out of the nozzle until it
/// meets something, burns whoever stands in it, and sheds puffs. Then its near end follows the far one, and it is gone.
///
/// There is one stream at a time: its length and its mesh are the game's, not the record's.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/objects/object_pool.hpp"
#include "game/weapons/missiles.hpp"

namespace game {

union FlameStream {
    enum State : s16 { idle = 0, fires = 1 };
    /// What scripts tell it.
    enum Command : u32 { start = 0x100, stop = 0x200 };

    u8 bytes[576];
    Inner<0x000, Missile> missile; // without a size
    Inner<0x180, FixedMatrix> fixed_matrix;
    Field<0x1CC, s16> image;
    Field<0x1CE, s16> age;
};
static_assert(fits(&FlameStream::fixed_matrix, &FlameStream::image, &FlameStream::age));

bool spawn_flame_stream(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x800B84C0, spawn_flame_stream);
void flame_stream_update(Ptr<ObjectSlot> stream);
GUEST_ROUTINE(0x800B876C, flame_stream_update);
void flame_stream_draw(Ptr<ObjectSlot> stream);
GUEST_ROUTINE(0x800B8E54, flame_stream_draw);

// --- its steps -------------------------------------------------------------------------------------------------------

/// Points it where the weapon does.
void flame_stream_aim(Ptr<FlameStream> stream, Ptr<Character> character);
GUEST_ROUTINE(0x800B997C, flame_stream_aim);
void flame_stream_mesh_update(s32 firing);
GUEST_ROUTINE(0x800B9C54, flame_stream_mesh_update);

/// Whether anything lies ahead, however short the stream still is, and where.
bool flame_stream_trace(Ptr<ObjectSlot> stream, Ptr<Vector> place);
GUEST_ROUTINE(0x800BABFC, flame_stream_trace);
/// What it reaches, where, and how the surface lies there. Burns it.
enum FlameHit : s32 {
    reaches_nothing = 0,
    reaches_wall = 1,
    reaches_box = 2,
    reaches_thing = 3,
    reaches_character = 6
};
s32 flame_stream_hit(Ptr<ObjectSlot> stream, Ptr<Vector> place, Ptr<Vector> angles);
GUEST_ROUTINE(0x800B8FB0, flame_stream_hit);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr Global<0x801C36EC, float> stream_length;
inline constexpr Global<0x80187FE4, float> stream_hit_distance;

inline constexpr GlobalArray<0x8010F870, u32, 8> stream_images;
/// Two crossed faces along z: 0, 3, 4 and 7 are the near end; 0 to 3 lie flat, the others upright.
inline constexpr GlobalArray<0x8010F890, Vertex, 8> stream_mesh;
inline constexpr GlobalArray<0x8010F910, DisplayCommand, 23> stream_model;

union FlameStreamConstants {
    u8 bytes[112];
    Field<0x00, double> far_point; // along the barrel
    Field<0x08, double> longest;
    Field<0x10, double> growth;
    Field<0x20, double> piece_length; // of a search for walls
    Field<0x28, double> wall_turn;
    Field<0x30, double> radians_per_degree;
    Field<0x58, double> barrel;
    Field<0x60, double> width;   // of its length
    Field<0x68, double> retreat; // of the near end, once he doesn't fire
};
static_assert(fits(&FlameStreamConstants::far_point, &FlameStreamConstants::longest, &FlameStreamConstants::growth,
                   &FlameStreamConstants::piece_length, &FlameStreamConstants::wall_turn,
                   &FlameStreamConstants::radians_per_degree, &FlameStreamConstants::barrel,
                   &FlameStreamConstants::width, &FlameStreamConstants::retreat));
inline constexpr Global<0x8011A8D0, FlameStreamConstants> flame_stream_constants;

} // namespace game

/// Sparks. Some are lines, which only the overlay's microcode draws: those that a shot strikes off, and a beam that
/// falls from the sky. Lightning between two points is an image on a narrow strip.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/matrix.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

// --- lightning -------------------------------------------------------------------------------------------------------

bool spawn_spark_line(Ptr<Vector> from, Ptr<Vector> to);
GUEST_ROUTINE(0x800831D8, spawn_spark_line);
void spark_line_update(Ptr<ObjectSlot> line);
GUEST_ROUTINE(0x800830F8, spark_line_update);
void spark_line_draw(Ptr<ObjectSlot> line);
GUEST_ROUTINE(0x80082C24, spark_line_draw);

inline constexpr GlobalArray<0x8010C6F8, Vertex, 4> spark_line_corners;
inline constexpr GlobalArray<0x8010C738, u32, 2> spark_line_images; // 32 x 64 texels
union SparkLineConstants {
    u8 bytes[16];
    Field<0, double> half;        // the sum of two points, divided by it, is their middle
    Field<8, double> half_length; // of the model
};
static_assert(fits(&SparkLineConstants::half, &SparkLineConstants::half_length));
inline constexpr Global<0x80118520, SparkLineConstants> spark_line_constants;

// --- what a shot strikes off -----------------------------------------------------------------------------------------

union Sparks {
    static constexpr s32 count = 7;
    u8 bytes[488];
    Array<0x000, Vertex, 2 * count> vertices; // of each spark its head and its tail
    Array<0x0E0, Vector, 2 * count> places;
    Array<0x188, Vector, count> motions;
    Field<0x1DC, float> floor;
    Field<0x1E0, s16> in_use;
    Field<0x1E2, s16> frame;
};
static_assert(fits(&Sparks::vertices, &Sparks::places, &Sparks::motions, &Sparks::floor, &Sparks::in_use,
                   &Sparks::frame));

/// They fall to the floor, and bounce there once.
bool hit_spray_spawn(float x, float y, float z, float floor);
GUEST_ROUTINE(0x80084778, hit_spray_spawn);
void hit_spray_update(Ptr<ObjectSlot> sparks);
GUEST_ROUTINE(0x800843F0, hit_spray_update);
void hit_spray_draw(Ptr<ObjectSlot> sparks);
GUEST_ROUTINE(0x800845CC, hit_spray_draw);

union SparkConstants {
    u8 bytes[48];
    Field<0x00, double> speed_kept; // on the floor: once to four times
    Field<0x08, double> gravity;    // of two frames
    Field<0x10, double> bounce;
    Field<0x18, double> added_speed;
    Field<0x20, double> turn; // from the first camera's view
    Field<0x28, double> rise;
};
static_assert(fits(&SparkConstants::speed_kept, &SparkConstants::gravity, &SparkConstants::bounce,
                   &SparkConstants::added_speed, &SparkConstants::turn, &SparkConstants::rise));
inline constexpr Global<0x80118598, SparkConstants> spark_constants;

// --- the falling beam ------------------------------------------------------------------------------------------------

union FallingBeam {
    u8 bytes[568];
    Inner<0x000, Vector> position;
    Field<0x092, s16> in_use;
    Field<0x1CC, s16> frame;
    Array<0x1F0, Vertex, 2> ends; // first the upper one
};
static_assert(fits(&FallingBeam::position, &FallingBeam::in_use, &FallingBeam::frame, &FallingBeam::ends));

bool spawn_falling_beam(float x, float y, float z);
GUEST_ROUTINE(0x800C263C, spawn_falling_beam);
void falling_beam_update(Ptr<ObjectSlot> beam);
GUEST_ROUTINE(0x800C249C, falling_beam_update);
void falling_beam_draw(Ptr<ObjectSlot> beam);
GUEST_ROUTINE(0x800C2588, falling_beam_draw);

inline constexpr GlobalArray<0x801100A8, DisplayCommand, 7> falling_beam_begin;
inline constexpr GlobalArray<0x801100E0, DisplayCommand, 6> falling_beam_end;

} // namespace game

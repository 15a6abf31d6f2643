/// The water of a map: tiles around a centre, which either stays or goes with the player, and further ones where he
/// looks. They all show one mesh, in which waves run; they grow while he moves. On some maps a message lets it rise.
#pragma once

#include "game/objects/model_drawing.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

union WaterTile {
    u8 bytes[200];
    Inner<0x00, SmallEffectRecord> effect;
    // Of the centre: how far the image has drifted, where the wave is, and for how long the player has stood still.
    Field<0x30, float> shift_s;
    Field<0x34, float> shift_t;
    Field<0x38, float> wave;
    Field<0xB8, s32> still_frames;
    Field<0xC6, s16> number;
};
static_assert(fits(&WaterTile::shift_s, &WaterTile::shift_t, &WaterTile::wave, &WaterTile::still_frames,
                   &WaterTile::number));

/// All of it. False when there is no room for the centre; tiles for which there is none are left out.
bool spawn_water();
GUEST_ROUTINE(0x800C6A58, spawn_water);
void wave_centre_update(Ptr<ObjectSlot> centre);
GUEST_ROUTINE(0x800C5930, wave_centre_update);
void wave_surface_draw(Ptr<ObjectSlot> tile);
GUEST_ROUTINE(0x800C6668, wave_surface_draw);

void spawn_wave_tile(Ptr<ObjectSlot> centre, s32 number);
GUEST_ROUTINE(0x800C6C28, spawn_wave_tile);
void wave_tile_update(Ptr<ObjectSlot> tile);
GUEST_ROUTINE(0x800C6D84, wave_tile_update);

// --- the tiles farther out -------------------------------------------------------------------------------------------

void spawn_wave_piece(Ptr<ObjectSlot> centre, s32 number);
GUEST_ROUTINE(0x800C6FC4, spawn_wave_piece);
void wave_piece_update(Ptr<ObjectSlot> piece);
GUEST_ROUTINE(0x800C70DC, wave_piece_update);

union WaterPoint {
    u8 bytes[4];
    Field<0, s16> x;
    Field<2, s16> z;
};
static_assert(fits(&WaterPoint::x, &WaterPoint::z));
inline constexpr u32 most_wave_pieces = 15;
inline constexpr s16 no_water_point = 11000; // an x beyond the world
/// Finds out which places around the centre are in view: those get a piece.
void wave_piece_search(Ptr<ObjectSlot> centre);
GUEST_ROUTINE(0x800C7180, wave_piece_search);
void wave_search_grid(Ptr<WaterTile> centre); // lists the candidates
GUEST_ROUTINE(0x800C7334, wave_search_grid);
bool wave_point_test(Ptr<WaterTile> centre, Ptr<WaterPoint> point); // takes it if it is seen
GUEST_ROUTINE(0x800C7498, wave_point_test);
void wave_tile_scale_step(Ptr<WaterTile> tile);
GUEST_ROUTINE(0x800C7568, wave_tile_scale_step);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr Ptr<DisplayCommand> water_tile_model(0x010066C0);
inline constexpr u32 wave_steps = 16;
inline constexpr GlobalArray<0x802D3B20, Vertex, 2 * wave_steps> wave_mesh; // pairs, along which the wave runs
inline constexpr Global<0x8011F860, float> wave_amplitude;
inline constexpr Global<0x8011F864, s32> wave_piece_count;
inline constexpr GlobalArray<0x8011F868, WaterPoint, most_wave_pieces> wave_points;
inline constexpr GlobalArray<0x8011F8A8, WaterPoint, 18> wave_candidates;
inline constexpr GlobalArray<0x801102B0, u32, 5> water_colours;

union WaterConstants {
    u8 bytes[96];
    Field<0x00, double> drift;
    Field<0x08, double> wave_speed;
    Field<0x10, double> surface_depth; // of what touches it, below the middle of the waves
    Field<0x20, double> highest_waves;
    Field<0x28, double> waves_grow;
    Field<0x30, double> lowest_waves;
    Field<0x38, double> waves_calm_down;
    Field<0x40, double> wave_step; // between two pairs of the mesh
    Field<0x48, double> height_of_third_colour;
    Field<0x50, double> tile_size;
    Field<0x58, double> piece_size;
};
static_assert(fits(&WaterConstants::drift, &WaterConstants::wave_speed, &WaterConstants::surface_depth,
                   &WaterConstants::highest_waves, &WaterConstants::waves_grow, &WaterConstants::lowest_waves,
                   &WaterConstants::waves_calm_down, &WaterConstants::wave_step,
                   &WaterConstants::height_of_third_colour, &WaterConstants::tile_size, &WaterConstants::piece_size));
inline constexpr Global<0x8011B180, WaterConstants> water_constants;

} // namespace game

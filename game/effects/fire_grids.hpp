/// Fire that burns in an image: embers at its lower edge rise row by row, drift aside, die down and spread. There are
/// two. One burns as long as the stage lasts, for whatever glows; the other one while the cradle breaks up.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

// Each texel is grey in its upper half and alpha in its lower one: what glow_shape describes.
inline constexpr u32 fire_columns = 32, fire_rows = 35;
inline constexpr GlobalArray<0x801AA970, u8, fire_rows * fire_columns> fire_grid_a;
inline constexpr GlobalArray<0x8020E400, u8, fire_rows * fire_columns> fire_grid_b; // room that others use, too
// The images are what has risen far enough.
inline constexpr u32 fire_image = fire_grid_a.address + 2 * fire_columns;
inline constexpr u32 flare_image = fire_grid_b.address + 3 * fire_columns;

bool spawn_stage_fire_grid();
GUEST_ROUTINE(0x80082A7C, spawn_stage_fire_grid, spawn_fire_grid_a);
void stage_fire_grid_update(Ptr<ObjectSlot> fire);
GUEST_ROUTINE(0x80082310, stage_fire_grid_update, fire_grid_a_update);

bool spawn_cradle_fire_grid();
GUEST_ROUTINE(0x80082B28, spawn_cradle_fire_grid, spawn_fire_grid_b);
void cradle_fire_grid_update(Ptr<ObjectSlot> fire);
GUEST_ROUTINE(0x80082658, cradle_fire_grid_update, fire_grid_b_update);
bool cradle_fire_grid_clear();
GUEST_ROUTINE(0x80082BDC, cradle_fire_grid_clear, fire_grid_b_clear);

} // namespace game

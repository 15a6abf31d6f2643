/// Where the weapons' models are: the tables of the game's data name them.
#pragma once

#include "cartridge/image.hpp"
#include "game/graphics/display_list.hpp"

namespace cartridge {

/// Weapons that look different; the others look like one of these.
enum class WeaponModel : u8 { hand_gun, repeater, scatter_gun, launcher, quiet_gun, pole, tool, count };

/// With all that belongs to them they are too large for the block of models: they lie in front of the images of
/// effects. Each list only calls what it draws. Part 1 is the moving one; see game/weapons/hand/hand_weapons.hpp.
inline constexpr u32 weapons_block_start = 0x802A4A00, weapons_block_size = 0xFE00;
constexpr guest::Ptr<game::DisplayCommand> weapon_model(WeaponModel model, int part) {
    return guest::Ptr<game::DisplayCommand>(weapons_block_start + (u32(model) * 2 + u32(part)) * 16);
}
Bytes weapons_block();

} // namespace cartridge

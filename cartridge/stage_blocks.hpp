/// Where the cartridge has what the game loads for a stage. Each block has a room of a fixed size, and the game loads
/// all of it: what nobody fills is an empty packed block.
#pragma once

#include "game/stage/stage_data.hpp"

#include <algorithm>
#include <array>
#include <iterator>

namespace cartridge {

/// The sets of stage data that are drawn, and how much room each has for its packed textures.
struct DrawnSet {
    int set;
    u32 textures_room;
};
inline constexpr std::array<DrawnSet, 15> drawn_sets{{{22, 0x12000},
                                                      {27, 0xC000},
                                                      {16, 0x4000},
                                                      {35, 0x8000},
                                                      {36, 0x8000},
                                                      {37, 0x8000},
                                                      {38, 0x6000},
                                                      {39, 0x4000},
                                                      {1, 0x5000},
                                                      {23, 0x5000},
                                                      {25, 0x5000},
                                                      {28, 0x5000},
                                                      {30, 0x5000},
                                                      {31, 0x5000},
                                                      {33, 0xA000}}};
constexpr u32 number_of_set(int set) {
    return u32(std::distance(drawn_sets.begin(), std::ranges::find(drawn_sets, set, &DrawnSet::set)));
}

/// A set's models, as they lie in segment 3: 32 KB each.
inline constexpr u32 models_room = 0x8000;
constexpr CartridgeOffset models_of_set(int set) { return {0xD00000 + number_of_set(set) * models_room}; }
constexpr CartridgeOffset textures_of_set(int set) {
    u32 place = 0xD80000;
    for (u32 i = 0; i < number_of_set(set); ++i) place += drawn_sets[i].textures_room;
    return {place};
}
/// Where the textures are once they are unpacked, and how much room they have there.
inline constexpr u32 unpacked_textures = 0x802FF400, unpacked_textures_room = 143'360;

// What all sets share, packed: effects, and water.
inline constexpr CartridgeOffset effects_block{0x120000}, water_block{0x130000};
inline constexpr u32 shared_block_room = 0x10000;

/// The blocks of all sample stages, which are of one kind.
struct KindBlockPlace {
    game::KindBlock block;
    CartridgeOffset place;
    u32 room;
};
inline constexpr KindBlockPlace kind_block_places[]{
    {game::plain_block_6, {0x1E0000}, 0x5000},   {game::plain_block_9, {0x1E5000}, 0x5000},
    {game::plain_block_12, {0x1EA000}, 0x4000},  {game::packed_block_4, {0x1EE000}, 0x5000},
    {game::packed_block_7, {0x1F3000}, 0x6000},  {game::packed_block_2, {0x1F9000}, 0x1000},
    {game::packed_block_5, {0x1FA000}, 0x2000},  {game::packed_block_8, {0x1FC000}, 0x2000},
    {game::packed_block_10, {0x1FE000}, 0x1800}, {game::packed_block_11, {0x1FF800}, 0x0800},
};

constexpr const KindBlockPlace& place_of_block(game::KindBlock block) {
    return *std::ranges::find(kind_block_places, block, &KindBlockPlace::block);
}

} // namespace cartridge

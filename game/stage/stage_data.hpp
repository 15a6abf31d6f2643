/// What a stage is made of, as the cartridge has it: the map's tables, the figures, and blocks of models and textures.
/// Some blocks belong to the map's set of stage data, the others to the kind that the set is of.
#pragma once

#include "game/system/cartridge_reads.hpp"

namespace game {

/// Loads all of it for the current map. When the map can't be played, the player has been told, and the stage is left
/// as soon as it runs.
void stage_load();
GUEST_ROUTINE(0x8004C438, stage_load);

inline constexpr u32 stage_set_count = 41, stage_kind_count = 13;
inline constexpr GlobalArray<0x80116A90, u8, stage_set_count> stage_kinds; // of the sets

// Plain blocks are read as they are, one behind the other; packed ones go to places of their own. A packed block that
// says nothing has two zero bytes, a plain one may be empty.
inline constexpr GlobalArray<0x80104570, CartridgeRange, stage_set_count> set_models;   // plain, segment 3
inline constexpr GlobalArray<0x801046B8, CartridgeRange, stage_set_count> set_textures; // packed
inline constexpr GlobalArray<0x80104868, CartridgeRange, 2> shared_blocks;              // packed, for all sets
// Where the first one is unpacked.
inline constexpr u32 effect_images_start = 0x802A4A00, effect_images_end = 0x802C8400;

/// The blocks of a kind of stage: each has a table with a row for each kind.
enum KindBlock : u32 {
    packed_block_2,
    packed_block_4,
    packed_block_5,
    plain_block_6, // segment 6
    packed_block_7,
    packed_block_8,
    plain_block_9, // segment 4
    packed_block_10,
    packed_block_11,
    plain_block_12, // segment 5
    kind_block_count
};
inline constexpr std::array<Ptr<CartridgeRange>, kind_block_count> kind_blocks{
    Ptr<CartridgeRange>(0x80104800), Ptr<CartridgeRange>(0x80104878), Ptr<CartridgeRange>(0x801048E0),
    Ptr<CartridgeRange>(0x80104948), Ptr<CartridgeRange>(0x801049B0), Ptr<CartridgeRange>(0x80104A18),
    Ptr<CartridgeRange>(0x80104A80), Ptr<CartridgeRange>(0x80104AE8), Ptr<CartridgeRange>(0x80104B50),
    Ptr<CartridgeRange>(0x80104BB8)};

/// The figures that are loaded for one player, up to a 255: for the first kinds of stages, and for the others.
inline constexpr GlobalArray<0x80116A70, u8, 14> first_stage_figures;
inline constexpr GlobalArray<0x80116A80, u8, 14> later_stage_figures;

} // namespace game

/// Where the models of doors and props are: the tables of the game's data name them.
#pragma once

#include "cartridge/maps/maps.hpp"
#include "cartridge/models/model_block.hpp"

namespace cartridge {

/// What isn't a prop of its own.
struct PropPart {
    enum Number : u8 {
        door_first_side = PropModel::count, // and the second leaf behind it
        door_second_side = door_first_side + 2,
        plank = door_second_side + 2,
        plate,
        sherd,
        glass_piece,
        glass_shard,
        count
    };
};

/// They lie in the block that the game unpacks for all stages of this kind. Each list only calls what it draws. They
/// may reach into the place of the next block, `packed_block_10`, since the sample's is empty.
inline constexpr u32 props_block_start = 0x80335C80, props_block_size = 0x18000;
constexpr guest::Ptr<game::DisplayCommand> prop_model_place(int number) {
    return guest::Ptr<game::DisplayCommand>(props_block_start + u32(number) * 16);
}
Bytes props_block();

/// A dropped item, in the block that is loaded for all screens.
Bytes dropped_item_block();

} // namespace cartridge

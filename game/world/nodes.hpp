/// Nodes: the walls of a map, and the lines on its floor that tell somebody when they are crossed. Both run from one
/// point of the floor plan to another. A grid of 100 x 100 cells knows which of them are near.
#pragma once

#include "game/world/body.hpp"

namespace game {

/// A corner of the floor plan.
union MapPoint {
    u8 bytes[8];
    Field<0, s16> x;
    Field<2, s16> y;
    Field<4, s16> z;
};
static_assert(fits(&MapPoint::x, &MapPoint::y, &MapPoint::z));

union Node {
    /// What searches go by. Without a surface it is stone.
    enum Flag : u16 {
        seen = 0x01,      // by all searches
        not_solid = 0x02, // a line; the edges of stairs have nothing else
        wood = 0x10,
        earth = 0x20,
        iron = 0x80,
    };
    /// Whom a line is meant for.
    enum Listener : u16 { for_players = 0x04, for_enemies = 0x24 };

    u8 bytes[40];
    Field<0x00, u16> flags;
    Field<0x02, u16> listeners;
    Field<0x04, u16> value;  // what crossing it starts: a script with 0x80, or else the enemies of that class
    Field<0x06, s16> height; // of a wall, from its zone's floor on; of a line, its own y
    // A wall's room, and its front, is on the left of one who goes from `from` to `to`: only from there does it stop
    // anybody. A line counts when it is crossed from its right to its left.
    Field<0x08, s16> from; // in `map_points`
    Field<0x0A, s16> to;
    Field<0x0C, s16> outer_zone;
    Field<0x0E, s16> inner_zone; // -1: the outer one counts for both
    Inner<0x10, Box> box;        // without y
};
static_assert(fits(&Node::flags, &Node::listeners, &Node::value, &Node::height, &Node::from, &Node::to,
                   &Node::outer_zone, &Node::inner_zone, &Node::box));

inline constexpr GlobalArray<0x801C4110, MapPoint, 1500> map_points;
inline constexpr GlobalArray<0x80144E60, Node, 2000> stage_nodes;
inline constexpr Global<0x8016A392, s16> node_count;

// --- the grid --------------------------------------------------------------------------------------------------------

union GridCell {
    u8 bytes[4];
    Field<0, s16> first; // in `grid_nodes`
    Field<2, s16> count;
};
static_assert(fits(&GridCell::first, &GridCell::count));

inline constexpr s32 grid_width = 100, cell_size = 100;
inline constexpr GlobalArray<0x8013AA90, GridCell, grid_width * grid_width> grid_cells; // x + 100 * z
inline constexpr GlobalArray<0x801ACE00, s16, 7000> grid_nodes;

/// Lists of nodes are their indices, and end with the first -1. This is where a node stands in one of them or can be
/// added, or `size` when there is no room.
inline s32 place_in_node_list(Ptr<s16> list, s32 size, s16 node) {
    s32 place = 0;
    while (place < size && list[place] != -1 && list[place] != node) ++place;
    return place;
}

/// The nodes near the body that is moving now.
inline constexpr GlobalArray<0x801CC630, s16, 63> near_nodes;

} // namespace game

/// Small maps written as text, for tests of whatever moves, sees or shoots on a floor plan.
///
///     const TextMap map{"########",
///                       "#a..##.#",
///                       "#.....b#",
///                       "########"};
///     map.load();                            // fills the machine's tables, by the game's own loader
///     *character->position = map.at('a');    // the middle of that square
///
/// A character is a square metre, as large as a cell of the game's grid. `#` is solid, everything else is floor 0 of
/// area 0, at height 0. What text can't say is added to the plan before it is loaded: `map.plan.line({...})`.
#pragma once

#include "cartridge/maps/map_plan.hpp"
#include "game/math/vector.hpp"
#include "game/world/map_tables.hpp"

#include <stdexcept>

class TextMap {
public:
    static constexpr int left = 4000, top = 4000, square = 100; // where the first square lies

    cartridge::MapPlan plan{"a map written as text"};

    TextMap(std::initializer_list<std::string_view> drawing) : rows(drawing.begin(), drawing.end()) {
        const int width = int(rows.front().size()), depth = int(rows.size());
        plan.area({.name = "the area", .ceiling = 1000});
        plan.room({.name = "the floor",
                   .plot = {left + square, top + square, left + square * (width - 1), top + square * (depth - 1)}});
        // Faces of solid squares, in pieces as long as they are straight. The outermost ones are the room's walls.
        for (int x = 2; x < width - 1; ++x)
            faces(
                depth, [&](int z) { return solid(x, z) - solid(x - 1, z); },
                [&](int from, int to, int facing) {
                    if (facing < 0) add_wall(x, from, x, to);
                    else add_wall(x, to, x, from);
                });
        for (int z = 2; z < depth - 1; ++z)
            faces(
                width, [&](int x) { return solid(x, z) - solid(x, z - 1); },
                [&](int from, int to, int facing) {
                    if (facing < 0) add_wall(to, z, from, z);
                    else add_wall(from, z, to, z);
                });
    }

    /// The middle of the square with this letter.
    game::Point at(char letter) const {
        for (size_t z = 0; z < rows.size(); ++z)
            if (const size_t x = rows[z].find(letter); x != std::string::npos)
                return {left + square * (float(x) + 0.5f), 0, top + square * (float(z) + 0.5f)};
        throw std::invalid_argument(std::string("the map has no ") + letter);
    }

    bool is_floor(game::Point place) const {
        return !solid((int(place.x) - left) / square, (int(place.z) - top) / square);
    }

    /// Needs a machine with the sample's data, such as a GameMachine.
    void load() const { load(plan); }
    static void load(const cartridge::MapPlan& plan) {
        const cartridge::Bytes block = plan.block();
        guest::write_bytes(game::unpacked_map.address, block);
        game::map_tables_fill(game::unpacked_map, u32(block.size()));
        game::stage_nodes_init();
    }

private:
    int solid(int x, int z) const { return rows[size_t(z)][size_t(x)] == '#'; }
    void add_wall(int x1, int z1, int x2, int z2) {
        plan.wall({left + square * x1, top + square * z1, left + square * x2, top + square * z2, 0, 320});
    }
    /// Runs of the same face, but for the outermost squares.
    static void faces(int length, auto facing, auto use) {
        for (int from = 1, to; from < length - 1; from = to) {
            for (to = from + 1; to < length - 1 && facing(to) == facing(from); ++to) {
            }
            if (facing(from) != 0) use(from, to, facing(from));
        }
    }

    std::vector<std::string> rows;
};

/// What walls, lines, looks and shots go by.
#include "cartridge/image.hpp"

#include "game/world/body_parts.hpp"
#include "game/world/character.hpp"
#include "game/world/lines.hpp"
#include "game/world/sight.hpp"
#include "game/world/walls.hpp"

namespace cartridge {

using namespace game;

static void figure_parts() {
    struct Part {
        Bone::Number bone;
        float along, up, radius;
    };
    constexpr Part parts[]{
        {Bone::head, 0, 12, 14},          {Bone::chest, 10, 0, 18},          {Bone::chest, 24, 0, 18},
        {Bone::chest, 37, 0, 18},         {Bone::chest, 50, 0, 18},          {Bone::waist, 0, 0, 18},
        {Bone::waist, 8, 0, 18},          {Bone::left_thigh, 12, 0, 11},     {Bone::left_thigh, 32, 0, 11},
        {Bone::right_thigh, 12, 0, 11},   {Bone::right_thigh, 32, 0, 11},    {Bone::left_shin, 12, 0, 9},
        {Bone::left_shin, 32, 0, 9},      {Bone::right_shin, 12, 0, 9},      {Bone::right_shin, 32, 0, 9},
        {Bone::left_upper_arm, 13, 0, 8}, {Bone::right_upper_arm, 13, 0, 8}, {Bone::left_forearm, 6, 0, 7},
        {Bone::left_forearm, 18, 0, 7},   {Bone::right_forearm, 6, 0, 7},    {Bone::right_forearm, 18, 0, 7},
    };
    static_assert(std::size(parts) == body_parts.count);
    for (u32 i = 0; i < body_parts.count; ++i) {
        body_parts[i].bone = parts[i].bone;
        *body_parts[i].place = {parts[i].along, parts[i].up, 0};
        body_parts[i].radius = parts[i].radius;
    }
}

void world_data() {
    // A body's own cell, and those all round it.
    constexpr s16 neighbours[]{
        0, 1, -1, grid_width, -grid_width, grid_width - 1, 1 - grid_width, grid_width + 1, -1 - grid_width, 0};
    static_assert(std::size(neighbours) == neighbour_cells.count);
    for (u32 i = 0; i < neighbour_cells.count; ++i) neighbour_cells[i] = neighbours[i];

    wall_overlap = 0.1;
    line_reach = 50;
    sight_step = 100;
    added_sight_steps = 1;
    figure_parts();
}

} // namespace cartridge

/*
 * Builds the archive of models that turn behind the menus: weapons, found things and the places
 * for matches. The weapons' lists are made here with a matrix for each part, and call models that
 * weapons_block lays elsewhere in memory, so that block has to be loaded too. The other two
 * entries carry their own geometry, laid out by ModelBlock. All three are made for the same
 * address, scene_bank_a.place, so just one of them can lie there at a time.
 */
#include "cartridge/models/menu_scenes.hpp"

#include "cartridge/display_list.hpp"
#include "cartridge/maps/maps.hpp"
#include "cartridge/models/model_block.hpp"

#include <algorithm>
#include <cmath>

namespace cartridge {

using namespace game;

/// Puts a part of a weapon where one sees it turn about the weapon's middle. As it is stored, x is to the right and y
/// downwards.
static Bytes weapon_matrix(float size, float up, float ahead) {
    // Rows of four, the last one being the shift. Minus size for both x and y undoes turned_over.
    // The shift is given in the weapon's own units and shrinks with it: the repeater's magazine, 6
    // up and 7 - 20 ahead, moves by 2.04 and -4.42.
    std::array<float, 16> elements{-size, 0, 0, 0, 0, -size, 0, 0, 0, 0, size, 0, 0, up * size, ahead * size, 1};
    Bytes matrix(elements.size() * 4); // whole numbers, then fractions
    for (size_t i = 0; i < elements.size(); ++i) {
        // Fixed point with 16 bits of fraction, split between the matrix's two halves: -0.34 is
        // -22282, or 0xFFFFA8F6, which gives 0xFFFF as the whole and 0xA8F6 as the fraction.
        const s32 value = s32(std::lround(elements[i] * 0x10000));
        matrix[2 * i] = u8(value >> 24), matrix[2 * i + 1] = u8(value >> 16);
        matrix[32 + 2 * i] = u8(value >> 8), matrix[32 + 2 * i + 1] = u8(value);
    }
    return matrix;
}

/// As a model on a table, from the plan that it is built by.
static Solid model_of(const MapPlan& plan) {
    constexpr float radius = 20, thick = 0.6f, rim = 2, highest = 6; // it turns, and has to stay on the screen
    constexpr Solid::Paint paving = 0x706880, stone = 0xA89CA8, wood = 0x9C7048, straw = 0xC8A860, leaves = 0x608858,
                           old_wall = 0x584C68;
    const Plot& garden = plan.floors[0].plot;
    const float middle_x = float(garden.left + garden.right) / 2, middle_z = float(garden.top + garden.bottom) / 2;
    // Half the first floor's diagonal becomes 20, so that plot needs a size. At 80 by 60 the scale
    // is 20 / 50 = 0.4, and a block 20 high would come to 8 but is cut to 6.
    const float scale = radius / std::hypot(float(garden.right) - middle_x, float(garden.bottom) - middle_z);
    const auto paint_of = [&](Material material) {
        const bool grows = plan.floors[0].material == Material::earth;
        return material == Material::wood ? wood : material != Material::earth ? stone : grows ? leaves : straw;
    };
    Solid model;
    const auto put = [&](Solid::Paint paint, const Plot& plot, float from, float to, float wider = 0) {
        model.box(
            paint, {(float(plot.left) - middle_x) * scale - wider, from, (float(plot.top) - middle_z) * scale - wider},
            {(float(plot.right) - middle_x) * scale + wider, to, (float(plot.bottom) - middle_z) * scale + wider});
    };
    put(paving, garden, -1, 0, thick);
    for (const MapPlan::Floor& floor : plan.floors)
        if (floor.drawn && floor.height > 0 && !(floor.flags & Zone::stairs))
            put(paint_of(floor.material), floor.plot, 0, float(floor.height) * scale);
    for (const MapPlan::Block& block : plan.blocks)
        put(paint_of(block.material), block.plot, 0, std::min(float(block.height) * scale, highest));
    const auto [left, top, right, bottom] = garden;
    // Plots without depth along the four edges: thick widens them by 0.6 to either side.
    for (const Plot& wall : {Plot{left, top, right, top}, Plot{left, bottom, right, bottom},
                             Plot{left, top, left, bottom}, Plot{right, top, right, bottom}})
        put(old_wall, wall, 0, rim, thick);
    return model;
}
static Solid question_mark() {
    constexpr Solid::Paint brass = 0xE0A848;
    Solid model;
    model.box(brass, {-7, 4, -2}, {-3, 10, 2});
    model.box(brass, {-7, 10, -2}, {7, 14, 2});
    model.box(brass, {3, 2, -2}, {7, 10, 2});
    model.box(brass, {-2, -2, -2}, {7, 2, 2});
    model.box(brass, {-2, -6, -2}, {2, -2, 2});
    model.box(brass, {-2, -13, -2}, {2, -9, 2});
    return model;
}

static Bytes models_of_places() {
    constexpr u32 start = list_of_place(0).address, end = start + 0x10000, room = 16;
    u32 number = 0;
    // The question mark is number 0 and the match at index n is n + 1, hence size + 1 lists before
    // the free room.
    ModelBlock block({start, end}, {{list_of_place(u32(match_places.size()) + 1).address, end}});
    block.put_fine(list_of_place(number++), room, question_mark());
    for (const MatchPlace& match : match_places) block.put_fine(list_of_place(number++), room, model_of(match.plan()));
    return block.bytes();
}

Bytes scenes_behind_menus() {
    constexpr u32 list_size = WeaponScene::commands * sizeof(DisplayCommand);
    // The matrices follow five lists of 64 bytes, two of them for each scene. Lists are appended
    // in the table's order while list() goes by number, so a scene's number has to be its index.
    u32 matrix = weapon_scenes[0].list().address + u32(std::size(weapon_scenes)) * list_size;
    Bytes lists, matrices;
    for (const WeaponScene& scene : weapon_scenes) {
        Commands commands;
        for (const int part : {0, 1}) {
            commands += {push_matrix(matrix), gfx::call(weapon_model(scene.model, part)), drop_matrix};
            const Bytes bytes = weapon_matrix(scene.size, part * scene.moving_up - scene.height,
                                              part * scene.moving_ahead - scene.middle);
            matrices.insert(matrices.end(), bytes.begin(), bytes.end());
            matrix += u32(bytes.size());
        }
        commands.resize(WeaponScene::commands, gfx::end());
        for (const DisplayCommand& command : commands)
            for (const u32 word : {command.w0, command.w1})
                for (int shift = 24; shift >= 0; shift -= 8) lists.push_back(u8(word >> shift));
    }
    lists.insert(lists.end(), matrices.begin(), matrices.end());
    // The order has to agree with found_things_entry, 1, and match_places_entry, 2.
    return pack_archive(std::vector<Bytes>{lists, found_things(), models_of_places()});
}

} // namespace cartridge

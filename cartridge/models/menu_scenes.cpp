#include "cartridge/models/menu_scenes.hpp"

#include "cartridge/display_list.hpp"
#include "cartridge/models/model_block.hpp"

namespace cartridge {

using namespace game;

/// Weapons turn about their middle, not about the hand.
static Bytes matrix_to_middle() {
    constexpr int elements = 16, z_of_place = 14, distance = -13;
    Bytes matrix(elements * 4); // whole numbers, then fractions
    for (int i = 0; i < elements; i += 5) matrix[size_t(2 * i + 1)] = 1;
    matrix[2 * z_of_place] = 0xFF;
    matrix[2 * z_of_place + 1] = u8(distance);
    return matrix;
}

Bytes scenes_behind_menus() {
    constexpr u32 multiply_matrix = 0xDA380001;
    const u32 to_middle = weapon_scenes[0].list().address + std::size(weapon_scenes) * WeaponScene::commands * 8;
    Bytes lists;
    for (const WeaponScene& scene : weapon_scenes) {
        Commands commands{{multiply_matrix, to_middle},
                          gfx::call(weapon_model(scene.model, 0)),
                          gfx::call(weapon_model(scene.model, 1))};
        commands.resize(WeaponScene::commands, gfx::end());
        for (const DisplayCommand& command : commands)
            for (const u32 word : {command.w0, command.w1})
                for (int shift = 24; shift >= 0; shift -= 8) lists.push_back(u8(word >> shift));
    }
    const Bytes matrix = matrix_to_middle();
    lists.insert(lists.end(), matrix.begin(), matrix.end());
    return pack_archive(std::vector<Bytes>{lists, found_things()});
}

} // namespace cartridge

/// Models behind screens: see game/menus/scene_view.hpp.
#pragma once

#include "cartridge/models/hand_weapons.hpp"
#include "game/menus/scene_view.hpp"

namespace cartridge {

/// A list that calls the weapon's own models.
struct WeaponScene {
    static constexpr u32 commands = 8;
    s32 scene;
    WeaponModel model;
    u32 number;
    float size = 1;                        // as it turns, it stays before the page's ground
    float middle = 13, height = 0;         // of what turns: so far before the hand, and above it
    float moving_up = 0, moving_ahead = 0; // the moving part's own origin

    guest::Ptr<game::DisplayCommand> list() const {
        return game::scene_bank_a.place.as<game::DisplayCommand>() + s32(commands * number);
    }
};
inline constexpr WeaponScene weapon_scenes[]{
    {game::hand_gun_scene, WeaponModel::hand_gun, 0},
    {game::hand_gun_scene + 1, WeaponModel::repeater, 1, 0.34f, 20, 0, 6, 7},
    {game::hand_gun_scene + 2, WeaponModel::scatter_gun, 2, 0.32f, 22, 2},
    {game::launcher_scene, WeaponModel::launcher, 3, 0.32f, 28, 8},
    {game::quiet_gun_scene, WeaponModel::quiet_gun, 4},
};

/// Found things, in an entry of their own.
inline constexpr u32 found_things_entry = 1, found_thing_count = 5;
constexpr guest::Ptr<game::DisplayCommand> list_of_thing(u32 thing) {
    return game::scene_bank_a.place.as<game::DisplayCommand>() + s32(thing) * 2;
}
Bytes found_things();

/// Places for matches, in an entry of their own: first what stands for any, then all in their order.
inline constexpr u32 match_places_entry = 2;
constexpr guest::Ptr<game::DisplayCommand> list_of_place(u32 number) {
    return game::scene_bank_a.place.as<game::DisplayCommand>() + s32(number) * 2;
}

/// The player on the map. Takes its room while data is written.
guest::Ptr<game::DisplayCommand> place_map_arrow();

} // namespace cartridge

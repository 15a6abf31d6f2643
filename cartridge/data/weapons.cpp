#include "game/world/weapons.hpp"
#include "cartridge/image.hpp"

namespace cartridge {

using namespace game;

void weapons_data() {
    struct Shape {
        Weapon::Class held;
        s16 length, height; // of the muzzle from the hand
    };
    constexpr Shape short_gun{Weapon::one_hand, 25, 5};
    constexpr Shape by_number[]{
        short_gun,
        {Weapon::long_gun, 60, 8},
        {Weapon::scatter, 65, 8},
        {Weapon::launcher_class, 70, 12},
        short_gun,
        {Weapon::long_gun, 60, 8},
        short_gun,
        {Weapon::long_gun, 60, 8},
        {Weapon::one_hand, 70, 12},
        {Weapon::launcher_class, 70, 12},
        {Weapon::long_gun, 70, 8},
        {Weapon::long_gun, 60, 8},
        {Weapon::long_gun, 60, 8},
    };
    for (u32 i = 0; i < muzzles.count; ++i) {
        const Shape& shape = i < std::size(by_number) ? by_number[i] : short_gun;
        weapon_classes[i] = shot_classes[i] = u8(shape.held);
        muzzles[i].x = shape.length;
        muzzles[i].y = shape.height;
    }
    constexpr u8 another_class = 5; // which only felt hits know
    weapon_classes[Weapon::fast_gun] = another_class;
    constexpr u8 quiet_shots = 4;
    shot_classes[Weapon::quiet_gun] = quiet_shots;

    for (u32 i = 0; i < opponent_weapons.count; ++i) opponent_weapons[i] = u8(Weapon::hand_gun);
    // In a player's hands. Those that they have in the story are weaker, since she can't choose how near they come.
    opponent_weapons[1] = opponent_weapons[6] = u8(Weapon::swept_gun);
    opponent_weapons[8] = u8(Weapon::flame_thrower);
}

} // namespace cartridge

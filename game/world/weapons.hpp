/// The weapons by number, and what everybody asks about them.
#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

struct Weapon {
    enum Number : u8 {
        hand_gun = 0,
        repeater = 1,
        scatter_gun = 2,
        launcher = 3,
        enemy_repeater = 4,
        enemy_hand_gun = 5,
        second_gun = 6, // of one opponent
        swept_gun = 7,
        flame_thrower = 8,
        rocket = 9,
        turning_barrels = 10,
        fast_gun = 11,
        slow_gun = 12,
        tool = 15,
        pole = 18,
        turret = 19, // as which all guns count that nobody holds
        quiet_gun = 20,
        none = 255,
    };
    /// How it is held. A cartridge may have classes beside these: whoever asks has an answer for them, too.
    enum Class : u8 { one_hand = 0, long_gun = 1, scatter = 2, launcher_class = 3 };
};

inline constexpr GlobalArray<0x80105C70, u8, 24> weapon_classes;
inline constexpr GlobalArray<0x80105C88, u8, 24> shot_classes;     // the same, but the quiet gun has one of its own
inline constexpr GlobalArray<0x80105C64, u8, 11> opponent_weapons; // of the kinds from the first opponent on

union Muzzle {
    u8 bytes[4];
    Field<0, s16> x; // along the barrel
    Field<2, s16> y;
};
static_assert(fits(&Muzzle::x, &Muzzle::y));
inline constexpr GlobalArray<0x8010D470, Muzzle, 21> muzzles; // in the frame of the hand with the weapon
/// For who holds none it is as with the first weapon.
inline const Muzzle& muzzle_of_weapon(u8 weapon) {
    return muzzles[weapon < muzzles.count ? weapon : u8(Weapon::hand_gun)];
}

} // namespace game

/// What weapons drop: the casings of their shots, and empty magazines. Both fall, bounce, and are gone at the third
/// touch of the floor.
#pragma once

#include "game/objects/model_drawing.hpp"
#include "game/objects/object_pool.hpp"
#include "game/world/character.hpp"

namespace game {

union Casing {
    static constexpr u16 plain = 2, thick = 4; // its `in_use`
    static constexpr s32 last_touch = 3;

    u8 bytes[200];
    Inner<0x00, SmallEffectRecord> effect;
    Inner<0x24, Vector> motion;
    Inner<0x30, Vector> acceleration;
    Inner<0x3C, Vector> spin;
    Field<0xB8, s32> touches;
    Field<0xBC, s32> frames;
    Field<0xC6, s16> odd_frame; // once it has touched the floor
};
static_assert(fits(&Casing::motion, &Casing::acceleration, &Casing::spin, &Casing::touches, &Casing::frames,
                   &Casing::odd_frame));

/// From a place in the world; `held` is the weapon's class.
bool shell_casing_spawn(Ptr<Character> character, float x, float y, float z, u8 held);
GUEST_ROUTINE(0x8008B7A8, shell_casing_spawn);
void shell_casing_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8008B490, shell_casing_update);
void shell_casing_draw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8008B730, shell_casing_draw);
void empty_stub_8008B480();
GUEST_ROUTINE(0x8008B480, empty_stub_8008B480);

/// Lets the magazine of his weapon fall. False: it has none that comes out, or there is no room.
bool dropped_magazine_spawn(Ptr<Character> character);
GUEST_ROUTINE(0x8008C158, dropped_magazine_spawn);
void dropped_magazine_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8008BC44, dropped_magazine_update);
void dropped_magazine_draw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8008C0E0, dropped_magazine_draw);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr Ptr<DisplayCommand> casing_model(0x01000930), thick_casing_model(0x01000BA0),
    magazine_model(0x01000D80), long_magazine_model(0x02000C90);

/// In the frame of the hand, in tenths, from the hand's joint: a frame brings the casing there.
union CasingWay {
    u8 bytes[6];
    Field<0, s16> x;
    Field<2, s16> y;
    Field<4, s16> z;
};
static_assert(fits(&CasingWay::x, &CasingWay::y, &CasingWay::z));
inline constexpr GlobalArray<0x8010D4CC, CasingWay, 3> casing_ways; // by class of weapon; launchers have no casings

union CasingConstants {
    u8 bytes[72];
    Field<0x00, double> slide_on_floor; // what a bounce leaves, with -1 to 2 by chance
    Field<0x08, double> bounce;
    Array<0x10, double, 3> spin_left;
    Field<0x28, double> tenth; // also of the way, by chance
    Field<0x30, double> one;
    Field<0x38, double> spin;
    Field<0x40, double> spin_divisor;
};
static_assert(fits(&CasingConstants::slide_on_floor, &CasingConstants::bounce, &CasingConstants::spin_left,
                   &CasingConstants::tenth, &CasingConstants::one, &CasingConstants::spin,
                   &CasingConstants::spin_divisor));
inline constexpr Global<0x80118A50, CasingConstants> casing_constants;

/// Places are in the frame of the hand. A magazine begins at one and moves towards another.
union MagazineConstants {
    u8 bytes[144];
    Field<0x00, double> bounce;
    Field<0x08, double> brake_on_floor;
    Field<0x10, double> spin;
    Field<0x18, double> spin_divisor;
    Field<0x20, double> spin_left;
    Field<0x28, double> towards_x;
    Field<0x30, double> towards_y;
    Field<0x38, double> z;
    Field<0x40, double> from_x;
    Field<0x48, double> brake;
    // How far it may be tilted to right itself in the air, and how fast it does.
    Field<0x50, double> most_pitch;
    Field<0x58, double> least_pitch; // both without sign
    Field<0x60, double> most_roll;
    Field<0x68, double> least_roll;
    Field<0x70, double> righting;
    // The repeater's.
    Field<0x78, double> long_x;
    Field<0x80, double> long_towards_y;
    Field<0x88, double> long_brake;
};
static_assert(fits(&MagazineConstants::bounce, &MagazineConstants::brake_on_floor, &MagazineConstants::spin,
                   &MagazineConstants::spin_divisor, &MagazineConstants::spin_left, &MagazineConstants::towards_x,
                   &MagazineConstants::towards_y, &MagazineConstants::z, &MagazineConstants::from_x,
                   &MagazineConstants::brake, &MagazineConstants::most_pitch, &MagazineConstants::least_pitch,
                   &MagazineConstants::most_roll, &MagazineConstants::least_roll, &MagazineConstants::righting,
                   &MagazineConstants::long_x, &MagazineConstants::long_towards_y, &MagazineConstants::long_brake));
inline constexpr Global<0x80118A98, MagazineConstants> magazine_constants;

} // namespace game

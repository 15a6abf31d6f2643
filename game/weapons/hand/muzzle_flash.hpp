/// The flash of a shot: fire in two layers, each with an image and a shape of its own. The latest flash decides how all
/// look that are still there.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

union MuzzleFlash {
    u8 bytes[200];
    Inner<0x00, SmallEffectRecord> effect;
    Field<0xB8, s32> unused;
    Field<0xBC, s32> frame; // from -1 on
    Field<0xC6, s16> frame_count;
};
static_assert(fits(&MuzzleFlash::unused, &MuzzleFlash::frame, &MuzzleFlash::frame_count));

/// At the muzzle. Of the angles, pitch and heading count, as those of a shot.
bool muzzle_flash_spawn(Ptr<ObjectSlot> shooter, float x, float y, float z, Ptr<Vector> angles);
GUEST_ROUTINE(0x80072518, muzzle_flash_spawn);
void muzzle_flash_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800720E0, muzzle_flash_update);
void muzzle_flash_draw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8007225C, muzzle_flash_draw);

// --- data ------------------------------------------------------------------------------------------------------------

// Of the latest flash.
inline constexpr Global<0x80185FA0, Ptr<u32>> flash_images;
inline constexpr Global<0x80178FA8, Ptr<u32>> second_flash_images;
inline constexpr Global<0x801B1170, Ptr<DisplayCommand>> flash_shape;
inline constexpr Global<0x80188C30, Ptr<DisplayCommand>> second_flash_shape;

// By size of the weapon. First layers lie across the muzzle, second ones along the barrel.
inline constexpr GlobalArray<0x80106868, DisplayCommand, 9> small_flash;
inline constexpr GlobalArray<0x801068B0, DisplayCommand, 9> repeater_flash;
inline constexpr GlobalArray<0x801068F8, DisplayCommand, 9> wide_flash;
inline constexpr GlobalArray<0x80106940, DisplayCommand, 9> large_flash;
inline constexpr GlobalArray<0x80106988, DisplayCommand, 10> small_flash_jet;
inline constexpr GlobalArray<0x801069D8, DisplayCommand, 10> repeater_flash_jet;
inline constexpr GlobalArray<0x80106A28, DisplayCommand, 10> wide_flash_jet;
inline constexpr GlobalArray<0x80106A78, DisplayCommand, 10> large_flash_jet;

// Their images, by frame.
inline constexpr GlobalArray<0x80106ADC, u32, 2> large_flash_images;
inline constexpr GlobalArray<0x80106AE4, u32, 2> large_flash_jet_images;
inline constexpr GlobalArray<0x80106AFC, u32, 2> small_flash_images;
inline constexpr GlobalArray<0x80106B04, u32, 1> repeater_flash_images;
inline constexpr GlobalArray<0x80106B08, u32, 2> wide_flash_images;
inline constexpr GlobalArray<0x80106B10, u32, 1> small_flash_jet_images;
inline constexpr GlobalArray<0x80106B14, u32, 1> repeater_flash_jet_images;
inline constexpr GlobalArray<0x80106B18, u32, 2> wide_flash_jet_images;

} // namespace game

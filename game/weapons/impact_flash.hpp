/// The short flash where a shot ends.
#pragma once

#include "game/objects/model_drawing.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

/// The angles are those of the surface.
bool spawn_impact_flash(Ptr<Vector> place, Ptr<Vector> angles);
GUEST_ROUTINE(0x80046C08, spawn_impact_flash);
void impact_flash_update(Ptr<ObjectSlot> flash); // it lasts two frames
GUEST_ROUTINE(0x80046A20, impact_flash_update);
void impact_flash_draw(Ptr<ObjectSlot> flash);
GUEST_ROUTINE(0x80046A54, impact_flash_draw);

union ImpactFlash {
    u8 bytes[368];
    Inner<0x000, EffectRecord> effect;
    Field<0x160, s32> unused; // -1
    Field<0x164, s32> frame;  // from -1 on
};

inline constexpr Ptr<DisplayCommand> impact_flash_model(0x01000040);
/// By frame: 32 x 32 texels of grey and alpha, 4 bits each.
inline constexpr GlobalArray<0x801042DC, u32, 2> impact_flash_images;

} // namespace game

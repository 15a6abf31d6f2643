/// The glow on a part of a body that was hit.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

union Character;

/// Lights up the part of a body that `hit_bone` tells. It grows for six frames, and goes along.
union HitGlow {
    static constexpr s32 last_frame = 5;
    u8 bytes[200];
    Inner<0x00, SmallEffectRecord> effect;
    Field<0xB8, s32> frame;
    Field<0xBC, s32> part; // see `body_parts`
};
static_assert(fits(&HitGlow::frame, &HitGlow::part));

/// The place isn't used: the part tells it.
bool hit_glow_spawn(Ptr<Character> character, float x, float y, float z);
GUEST_ROUTINE(0x8008434C, hit_glow_spawn);
void hit_glow_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80083DDC, hit_glow_update);
void hit_glow_draw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80083FE4, hit_glow_draw);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr u32 hit_glow_image = 0x802B6AB8;
inline constexpr GlobalArray<0x8010C780, Vertex, 4> hit_glow_square;
inline constexpr Global<0x80118590, double> hit_glow_growth;

} // namespace game

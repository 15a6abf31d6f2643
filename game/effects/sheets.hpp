/// Sheets with an image that drifts across them: haze under the ceiling, which goes with a player, and on one map a
/// poisonous one that rises from below.
#pragma once

#include "game/effects/sprite_effects.hpp"

namespace game {

/// Both, where there are two. False when there is no room for them.
bool spawn_ceiling_sheet(Ptr<ObjectSlot> player);
GUEST_ROUTINE(0x800C52BC, spawn_ceiling_sheet);
void ceiling_sheet_update(Ptr<ObjectSlot> sheet);
GUEST_ROUTINE(0x800C4EE0, ceiling_sheet_update);
void ceiling_sheet_draw(Ptr<ObjectSlot> sheet);
GUEST_ROUTINE(0x800C4FB0, ceiling_sheet_draw);

bool spawn_rising_sheet();
GUEST_ROUTINE(0x800C5830, spawn_rising_sheet);
void rising_sheet_update(Ptr<ObjectSlot> sheet);
GUEST_ROUTINE(0x800C53BC, rising_sheet_update);
void rising_sheet_draw(Ptr<ObjectSlot> sheet);
GUEST_ROUTINE(0x800C5534, rising_sheet_draw);
inline constexpr Global<0x801BF9BA, s16> rising_sheet_active;

/// Makes it the texture of what is drawn next, in one colour. Water has it, too.
void load_drifting_image(u32 colour, float shift_s, float shift_t);
inline constexpr u32 drifting_image = 0x802B4938; // 64 x 64 texels

inline constexpr Ptr<DisplayCommand> haze_model(0x01006640);
union HazeConstants {
    u8 bytes[48];
    Field<0x00, double> drift; // images a frame
    Field<0x08, double> lowest_ceiling;
    Field<0x10, double> under_ceiling; // negative
    Field<0x18, double> rising_drift;
    Field<0x20, double> highest;
    Field<0x28, double> rise;
};
static_assert(fits(&HazeConstants::drift, &HazeConstants::lowest_ceiling, &HazeConstants::under_ceiling,
                   &HazeConstants::rising_drift, &HazeConstants::highest, &HazeConstants::rise));
inline constexpr Global<0x8011B0C0, HazeConstants> haze_constants;

} // namespace game

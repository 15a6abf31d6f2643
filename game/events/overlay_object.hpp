/// The object that looks after what lies over the whole picture: texts, the fade, and black bars in scenes. It also
/// tells the scripts that a frame has begun and what the player presses, and starts music that was asked for.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

/// False when there is no room for it.
bool spawn_overlay_object();
GUEST_ROUTINE(0x80094728, spawn_overlay_object);
void overlay_2d_update(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800944E0, overlay_2d_update);
void overlay_2d_draw(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800943AC, overlay_2d_draw);

inline constexpr Global<0x8010DD7C, u32> scenes_have_bars;
void letterbox_set(u32 on);
GUEST_ROUTINE(0x800940D0, letterbox_set);
s16 height_of_bars(); // 0 while there are none

} // namespace game

/// Things that only one scene needs: a fire, a machine's start, a light. Scripts call them by number.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/system/cartridge_reads.hpp"

namespace game {

struct SpecialAction {
    /// Those that the game's own scripts have in common with others; the rest belongs to single maps.
    enum Number : s32 {
        machine_flies = 40,      // the one on rails
        machine_is_watched = 49, // by view 8
        player_stands = 56,
        enemies_fall = 57,
    };
};
/// False: there is no such action.
bool special_action_run(s32 action);
GUEST_ROUTINE(0x800A1404, special_action_run);

/// Flames and smoke, by a number of their own. Always true.
bool scene_fire_spawn(float x, float y, float z, float smoke_size, s32 kind);
GUEST_ROUTINE(0x800A1200, scene_fire_spawn);

/// Has `enemies_fall` hold for one frame.
bool spawn_frame_handshake_object();
GUEST_ROUTINE(0x800A1C74, spawn_frame_handshake_object);
void frame_handshake_update(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800A1C24, frame_handshake_update);

inline constexpr Global<0x8010E458, CartridgeRange> effect_images_of_scenes; // packed; scenes may load over them

bool special_action_exit(); // nobody calls it
GUEST_ROUTINE(0x800A1C08, special_action_exit);

} // namespace game

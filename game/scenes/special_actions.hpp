/// Things that only one scene needs: a fire, a machine's start, a light. Scripts call them by number.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/system/cartridge_reads.hpp"

namespace game {

struct SpecialAction {
    /// The others, 10 to 13, 20 to 28 and 64, light fires: each has its places on one map.
    enum Number : s32 {
        cradle_opens = 0,
        cradle_closes_arms = 1,
        cradle_closes_lid = 2,
        cradle_walks = 3,
        cradle_turns = 4,
        cradle_is_new = 5,
        cradle_rests = 6,
        cradle_lies_open = 7,
        platform_rises = 8,
        platform_descends = 9,
        view_1_as_camera = 14,
        camera_as_view_1 = 15,
        camera_shows_one_too = 16,
        effect_images_load = 17,
        platform_descends_too = 18,
        camera_shows_one = 19,
        cradle_pulses = 29,
        cradle_burns = 30,
        view_1_follows_cradle = 31,
        view_1_awaits_cradle = 32,
        cradle_changes_place = 33,
        picture_stands = 34,
        players_get_ids = 35, // by which scripts know them
        camera_shows_two = 36,
        burdens_are_carried = 37,
        burdens_are_gone = 38,
        player_takes_weapon_back = 39,
        machine_flies = 40, // the one on rails
        area_flickers = 41,
        bird_takes_off = 42,
        cradle_is_damaged = 43,
        blast = 44,
        area_is_dark = 45,
        cradle_burns_too = 46,
        player_has_his_size = 48,
        machine_is_watched = 49, // by view 8
        carrier_rises = 50,
        farther_blast = 51,
        other_bird_leaves = 52,
        bird_smokes = 53,
        bird_smokes_no_more = 54,
        bird_tilts = 55,
        player_stands = 56,
        enemies_fall = 57,
        view_2_as_camera = 58,
        camera_as_view_2 = 59,
        area_is_lit = 60,
        all_areas_are_lit = 61,
        player_is_taken_out = 62,
        player_is_shown = 63,
        player_is_healed = 65,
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

/*
 * Carries out the numbered actions that scripts ask for through special_action_run(). The number
 * is offered to the machines, the fires, the views and the places in turn, until one of them
 * answers true; what they all refuse goes to the first player, if there is one. Fires are looked
 * up in a table of places and made by scene_fire_spawn(), which can also be called by itself. The
 * fall of all enemies takes a small object, which raises enemies_fall in one update and clears it
 * in the next.
 */
#include "game/scenes/special_actions.hpp"

#include "game/characters/animations.hpp"
#include "game/effects/flames.hpp"
#include "game/effects/glows.hpp"
#include "game/events/waits.hpp"
#include "game/graphics/frame.hpp"
#include "game/hud/life_bars.hpp"
#include "game/player/gait.hpp"
#include "game/props/cradle.hpp"
#include "game/props/flying_machine.hpp"
#include "game/props/great_bird.hpp"
#include "game/scenes/actors.hpp"
#include "game/scenes/scene_camera.hpp"
#include "game/scenes/sequences.hpp"
#include "game/scenes/views.hpp"
#include "game/stage/stage_data.hpp"
#include "game/world/areas.hpp"

namespace game {
namespace {

using Action = SpecialAction;
// One more than the highest number, 65 for player_is_healed. An action added after it needs this
// raised, too, or special_action_run() turns it down.
constexpr s32 action_count = 66;
constexpr float smoke_size = 2.5f;

// --- machines --------------------------------------------------------------------------------------------------------

/// A machine's sequence begins; the machine may be missing.
void start(const auto& machine, s32 sequence) {
    // The sequence's number is written into timer whatever that held, so it also replaces a
    // sequence that is under way.
    if (machine) machine->timer = sequence;
}

// True means that the number belongs to this group, not that something happened: with no cradle
// there, cradle_opens still ends the search. After the comma operator the last value is the
// result, so a case that stores false in bird_smokes returns true all the same.
bool run_machine(s32 action) {
    switch (action) {
    case Action::cradle_opens: return start(cradle, cradle_opens), true;
    case Action::cradle_closes_arms: return start(cradle, cradle_closes_arms), true;
    case Action::cradle_closes_lid: return start(cradle, cradle_closes_lid), true;
    case Action::cradle_walks: return start(cradle, cradle_walks), true;
    case Action::cradle_turns: return start(cradle, cradle_turns), true;
    case Action::cradle_is_new: return start(cradle, cradle_is_new), true;
    case Action::cradle_rests: return start(cradle, cradle_rests), true;
    case Action::cradle_lies_open: return start(cradle, cradle_lies_open), true;
    case Action::cradle_pulses: return start(cradle, cradle_pulses), true;
    case Action::cradle_burns:
    case Action::cradle_burns_too: return start(cradle, cradle_burns), true;
    case Action::platform_rises: return start(platform, rise_begins), true;
    case Action::platform_descends:
    case Action::platform_descends_too: return start(platform, descent_begins), true;
    case Action::carrier_rises: return start(carrier, rise_begins), true;
    case Action::bird_takes_off: return start(great_bird, GreatBird::takes_off), true;
    case Action::bird_tilts: return start(great_bird, GreatBird::tilts), true;
    case Action::cradle_changes_place:
        if (cradle) *cradle->position = {7500, 200, 2500};
        return true;
    case Action::cradle_is_damaged:
        if (cradle) cradle->motions.clear(cradle_is_intact);
        return true;
    case Action::machine_flies: return track_object_start(), true;
    case Action::bird_smokes: return bird_smokes = true, true;
    case Action::bird_smokes_no_more: return bird_smokes = false, true;
    default: return false;
    }
}

// --- fires -----------------------------------------------------------------------------------------------------------

struct Fire {
    s32 action;
    Point place;
    // A number for scene_fire_spawn(). Entries that leave it out get 0, a burst with dark smoke.
    s32 kind = 0;
};
constexpr Fire fires[]{
    {10, {3729.00f, 54.08f, 6838.77f}},
    {11, {5907.46f, 65.39f, 3075.17f}},
    {12, {1102.00f, 87.98f, 5109.89f}},
    {13, {1480.86f, 88.79f, 5198.15f}},
    {20, {2786, 77, 1331}},
    {21, {3617, 71, 1635}},
    {22, {6522, 146, 2074}},
    {23, {5587, 64, 2893}},
    {24, {2870, 134, 5108}},
    {25, {2915, 105, 939}},
    {26, {2836, 85, 5046}},
    {27, {2874, 80, 4992}},
    {28, {2225, 156, 1601}},
    {64, {6423, -174, 4829}, 5},
    {64, {6340, -300, 4640}, 5},
    {64, {6391, -241, 4764}, 5},
    {64, {6502, -300, 4579}, 1},
    {64, {6449, -228, 4740}, 1},
};

// Goes through the whole table, since entries may share a number: 64 makes five, three of kind 5
// and two of kind 1, while 10 makes one. 14 matches none, so false passes it on to change_views().
bool light_fires(s32 action) {
    bool any = false;
    for (const auto& [number, place, kind] : fires) {
        if (number != action) continue;
        scene_fire_spawn(place.x, place.y, place.z, smoke_size, kind);
        any = true;
    }
    return any;
}

// --- cameras ---------------------------------------------------------------------------------------------------------

bool change_views(s32 action) {
    switch (action) {
    case Action::view_1_as_camera: return view_reset_to_saved(1), true;
    case Action::camera_as_view_1: return view_copy_to_camera(1), true;
    case Action::view_2_as_camera: return view_reset_to_saved(2), true;
    case Action::camera_as_view_2: return view_copy_to_camera(2), true;
    // Without a scene camera the mode goes nowhere, yet the action counts as done.
    case Action::camera_shows_one_too: return scene_camera_mode_set(SceneCameraMode::shows_one_too), true;
    case Action::camera_shows_one: return scene_camera_mode_set(SceneCameraMode::shows_one), true;
    case Action::camera_shows_two: return scene_camera_mode_set(SceneCameraMode::shows_two), true;
    case Action::view_1_follows_cradle: return view1_track(), true;
    case Action::view_1_awaits_cradle: return view1_track_wait(), true;
    case Action::picture_stands: return drawing_pause(), true;
    // Holds beyond this action: end() and sequence_state_clear() in sequences.cpp set it back to
    // 0.
    case Action::machine_is_watched: return view_follows_machine = true, true;
    default: return false;
    }
}

// --- the player ------------------------------------------------------------------------------------------------------

void show(const Character& player) {
    // The counterpart of take_out(): flag, presence and size are all put back. Whatever else one
    // of the two comes to change, the other has to undo.
    player.flags.clear(Character::in_the_air);
    player.presence = Body::normal;
    *player.size = {45, 178, 45};
}
/// Others neither see nor meet him.
void take_out(const Character& player) {
    player.flags |= Character::in_the_air;
    player.presence = Body::hit;
    *player.size = {0, 0, 0};
}

// The motion is chosen by the weapon he has at this moment, so a script that also gives his weapon
// back should do that first. The request names him by scene_id_of_player, not by the reference
// passed in.
void have_stand(const Character& player) {
    player.flags |= Character::blends_from_pose;
    constexpr float without_turn = -1;
    character_move_request(u8(scene_id_of_player), u16(standing->of_weapon(player)), without_turn);
}

void heal(const Character& player) {
    // The life bar has a value of its own, so health and bar are set together.
    player.health = 100;
    shown_life[0] = 100;
}

void change_player(const Character& player, s32 action) {
    switch (action) {
    case Action::players_get_ids:
        // Player 0 gets id 1 and player 1 gets id 2, in place of the single id that
        // give_players_their_id() gives both. The next begin or end of a scene takes these back.
        for (const u32 number : {0u, 1u})
            if (player_records[number]) player_records[number]->scene_id = u8(number + 1);
        return;
    // The weapon that leave_play() saved, here given back while the scene still runs;
    // return_player() does it again after a stopped scene.
    case Action::player_takes_weapon_back: player.weapon = weapon_before_scene.value(); return;
    case Action::area_flickers: return group_state_set_flickering(player.area);
    case Action::area_is_dark: return group_state_set_dark(player.area);
    case Action::area_is_lit: return group_state_set_lit(player.area);
    case Action::player_has_his_size: *player.size = {45, 178, 45}; return;
    case Action::player_stands: return have_stand(player);
    case Action::player_is_taken_out: return take_out(player);
    case Action::player_is_shown: return show(player);
    case Action::player_is_healed: return heal(player);
    }
}

// --- the rest --------------------------------------------------------------------------------------------------------

/// Scenes may load over the images of effects.
void load_effect_images() {
    // Has to come before the refresh: the packed data passes through the place of the characters'
    // animations, and would overwrite them if they were refreshed first.
    rom_unpack(*effect_images_of_scenes, effect_images_start, effect_images_end);
    character_records_refresh(); // their animations lie where it waited to be unpacked
}

bool change_place(s32 action) {
    switch (action) {
    case Action::effect_images_load: return load_effect_images(), true;
    case Action::burdens_are_carried: return scene_has_burdens = true, true;
    case Action::burdens_are_gone: return scene_has_burdens = false, true;
    case Action::blast: return spawn_blast(5000, 0, 2500), true;
    case Action::farther_blast: return spawn_blast(5000, 30, 7000), true;
    case Action::other_bird_leaves: return spawn_leaving_bird(3600, 2200, 3500), true;
    case Action::enemies_fall: return spawn_frame_handshake_object(), true;
    case Action::all_areas_are_lit: return group_states_reset(), true;
    default: return false;
    }
}

} // namespace

// Numbers outside 0 to 65 give false. Within that range the result is true even if nothing
// happens, as for 47, which no handler knows, or for a player's action when there is no first
// player.
bool special_action_run(s32 action) {
    if (action < 0 || action >= action_count) return false;
    if (!run_machine(action) && !light_fires(action) && !change_views(action) && !change_place(action) &&
        player_records[0])
        change_player(*player_records[0], action);
    return true;
}

// The size counts for kinds 4 and 5 alone; the bursts and the pair ignore it. A kind outside 0 to
// 5 spawns nothing and still gives true.
bool scene_fire_spawn(float x, float y, float z, float size, s32 kind) {
    const Local<Vector, 2> vectors;
    const Ptr<Vector> place = vectors, none = place + 1;
    *place = {x, y, z};
    *none = {0, 0, 0};
    switch (kind) {
    case 0: spawn_fire_burst_dark_smoke(place, none); break;
    case 1: spawn_fire_burst_light_smoke(place, none); break;
    case 2: spawn_fire_burst(place, none); break;
    case 3: spawn_smoke_pair(place, none); break;
    case 4: spawn_smoke_sprite(place, none, dark_smoke, 0, size); break;
    case 5: spawn_smoke_sprite(place, none, light_smoke, 0, size); break;
    }
    return true;
}

// --- all enemies fall ------------------------------------------------------------------------------------------------

bool spawn_frame_handshake_object() {
    const Ptr<ObjectSlot> object = spawn_scene_keeper(callback<frame_handshake_update>, 0);
    if (!object) return false;
    object->enable_bits.clear(mode_event);
    object->drawable = 1;
    // The first update must find 0 here. If it found 2, it would take the flag for raised already,
    // clear it and free the object.
    enemies_fall = 0;
    return true;
}

// The first update finds 0 and stores 2; the second finds 2, stores 0 and frees the object, so the
// flag is up from one update to the next. Progress is kept in enemies_fall itself, and the step in
// the object's record isn't read.
void frame_handshake_update(Ptr<ObjectSlot> object) {
    enum : u8 { not_yet = 0, now = 2 };
    if (enemies_fall == not_yet) {
        enemies_fall = now;
    } else if (enemies_fall == now) {
        enemies_fall = not_yet;
        object_free(object);
    }
}

bool special_action_exit() { return true; }

extern const std::span<const RoutineEntry> special_action_routines{
    routines<special_action_run, scene_fire_spawn, spawn_frame_handshake_object, frame_handshake_update,
             special_action_exit>};

} // namespace game

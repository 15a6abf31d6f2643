/*
 * Takes control from play when a script asks through event_sequence_control(), and gives it back.
 * A scene starts with begin(), which stops play and puts the game in event mode, or with
 * let_player_act(), which leaves the mode bits alone and sets event_camera_on. Before either,
 * leave_play() ends what the first player is doing and saves his weapon and lamp. end() clears up
 * after the scene at once, but leaves the return to play to a small object that needs two updates
 * for it.
 */
#include "game/scenes/sequences.hpp"

#include "game/camera/camera.hpp"
#include "game/camera/gun_seat.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/stances.hpp"
#include "game/events/game_flags.hpp"
#include "game/graphics/frame.hpp"
#include "game/player/creation.hpp"
#include "game/player/gait.hpp"
#include "game/player/targets.hpp"
#include "game/scenes/actors.hpp"
#include "game/scenes/player_orders.hpp"
#include "game/scenes/scene_camera.hpp"
#include "game/scenes/views.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/ambience.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/stage/stages.hpp"
#include "game/two_d/fade.hpp"
#include "game/upward_calls.hpp"
#include "game/world/character_states.hpp"

namespace game {

// --- state -----------------------------------------------------------------------------------------------------------

bool sequence_state_clear() {
    constexpr Global<0x8010EDE0, u32> unread_word;
    constexpr Global<0x8011F780, u32> another_one;
    unread_word = another_one = 0;
    for (u32 i = 0; i < scene_views.count; ++i) scene_views[i] = null;
    scene_camera = null;
    shown_view = 0;
    enemies_fall = scene_has_burdens = view_follows_machine = 0;
    return true;
}

// begin() and let_player_act() call sequence_state_clear() and not this: by then leave_play() has
// saved weapon and lamp, and wiping them here would have return_player() hand back weapon 0.
bool sequence_state_reset() {
    sequence_state_clear();
    event_camera_on = skip_next_frame = 0;
    scene_awaits_figure = 0;
    weapon_before_scene = lamp_before_scene = 0;
    return true;
}

void progress_flags_reset() {
    // Flags 63 to 97 outlast the reset: 62 and 98 are cleared, 63 and 97 are not.
    constexpr u8 first_kept = 63, last_kept = 97, count = 128;
    for (u8 flag = 0; flag < count; ++flag)
        if (flag < first_kept || flag > last_kept) game_flag_set(flag, false);
    event_progress->timers = 0u;
    for (s32 i = 0; i < 32; ++i) event_progress->counters[i] = 0u;
    event_progress->checkpoint = 0;
    event_progress->parameter = 255;
}

void stay_on_map() {
    const Ptr<Character> player = player_records[0];
    // Either sign of leaving is enough: the player's own intent, or a pending map change, which is
    // cancelled even when there is no first player.
    const bool leaves = player && player->intents.has(Character::leaves_map);
    if (!leaves && !map_change_pending) return;
    if (leaves) player->intents.clear(Character::leaves_map);
    map_change_pending = false;
    player_leaves_map = 0;
    // A script that has darkened it itself has stopped the drawing, too, and brings it back when it is ready.
    if (screen_fade->direction == fade_to_colour && drawing_enabled && !screen_fade->notify)
        screen_fade_start(fade_to_picture);
}

static void stand_upright(const Character& player) { *player.size = {45, 178, 45}; }

// Call it while player.state still tells what he is doing: a drop is ended only if its state is
// found here, so a new state set too early would skip end_drop().
void end_action_in_play(const Character& player) {
    stay_on_map();
    if (player.state == PlayerState::drops_from_ledge) end_drop(player);
    const Ptr<Camera> camera = cameras[0];
    if (camera && camera->mode == Camera::at_gun) camera_leave_gun(camera->slot); // or the gun would fire on
    character_clear_state_flags(pointer_to(player));
    stand_upright(player);
}

// --- the end ---------------------------------------------------------------------------------------------------------

Ptr<ObjectSlot> spawn_scene_keeper(Callback<void(Ptr<ObjectSlot>)> update, s16 step) {
    const Ptr<ObjectSlot> object = object_alloc(5, 4, not_drawn);
    if (!object) return null;
    object->role = u8(scene_role);
    object->enable_bits |= mode_event | event_is_updated;
    object->record.as<SceneKeeper>()->in_use = 2;
    object->record.as<SceneKeeper>()->step = step;
    object->update = update;
    return object;
}

namespace {

// Steps of the end object, one for each update. It is made with 200; the first update forgets the
// scene camera and sets 201, the second returns to play and frees the object.
enum EndStep : s16 { views_end = 200, play_begins = 201 };

void return_to_play(bool from_stopped_play) {
    // An assignment, so that the event bits go and in_play() is true again. let_player_act() never
    // changed the bits, so after such a scene they stay untouched.
    if (from_stopped_play) game_mode_bits = mode_play | play_is_updated;
    event_wait_complete(EventWait::sequence_step, SequenceControl::ends);
    if (const Ptr<Character> player = player_records[0]) {
        player->state = s16(PlayerState::stands);
        player->phase = u8(MovePhase::starts);
        player->presence = Body::normal;
        player->damage = 0; // or a shot that hit him before or in the scene would throw him down now
        player->flags.clear(Character::hidden);
        player->flags |= Character::blends_from_pose;
    }
    drawing_resume();
    // While this is set leave_play() does nothing; once it is cleared, the next scene saves weapon
    // and lamp anew.
    event_camera_on = 0;
}

void step_end(Ptr<ObjectSlot> object, bool from_stopped_play) {
    const SceneKeeper& keeper = *object->record.as<SceneKeeper>();
    if (keeper.step == views_end) {
        scene_camera = null;
        keeper.step = s16(play_begins);
    } else if (keeper.step == play_begins) {
        return_to_play(from_stopped_play);
        object_free(object);
    }
}

} // namespace

// The record holds just in_use and step, not which kind of scene has ended: the choice of update
// routine carries that.
bool spawn_sequence_end_object() { return bool(spawn_scene_keeper(callback<sequence_end_update>, views_end)); }
bool spawn_sequence_end_object_flags() {
    return bool(spawn_scene_keeper(callback<sequence_end_flags_update>, views_end));
}
void sequence_end_update(Ptr<ObjectSlot> object) { step_end(object, false); }
void sequence_end_flags_update(Ptr<ObjectSlot> object) { step_end(object, true); }

// --- control ---------------------------------------------------------------------------------------------------------

namespace {

bool in_play() { return game_mode_bits.has(play_is_updated); }
bool shows_one_view() { return player_mode_bits.has(one_player); }

/// As play gives way to a scene: what he is doing ends, and his weapon and lamp are kept for afterwards.
void leave_play() {
    // event_sequence_control() calls this for each mode, but only a call out of plain play may
    // save. If let_player_act() came before, event_camera_on is set, and a second save would
    // overwrite weapon_before_scene with what he holds in the scene.
    if (!in_play() || event_camera_on) return;
    for (u32 i = 0; i < player_count && i < player_records.count; ++i) {
        locked_targets[i] = old_targets[i] = null;
        aimed_bodies[i] = null;
        target_distances[i] = 0;
    }
    const Ptr<Character> player = player_records[0];
    if (!player) return;
    end_action_in_play(*player);
    weapon_before_scene = player->weapon.value();
    lamp_before_scene = player->intents.has(Character::may_use_lamp);
    player->flags |= Character::idle;
    player->chest_scale = player->arm_scale = 1.0f;
    player->breath_slowness = 2.0f;
    player->breath_rate = 0.005f;
    player->aim_pitch = player->aim_yaw = 0.0f;
}

/// A scene may have given them actors' ids.
void give_players_their_id() {
    for (u32 i = 0; i < player_records.count; ++i)
        if (player_records[i]) player_records[i]->scene_id = u8(scene_id_of_player);
}

/// The scene begins with what the game's cameras show.
void take_over_views() {
    event_camera_angle = 50.49f;
    for (const u32 view : {0u, 1u}) {
        if (view == 1 && shows_one_view()) break;
        event_eye.set(view, player_eye[view]);
        event_target.set(view, player_target[view]);
    }
}

void begin() {
    event_camera_on = 0;
    // Has to come before sequence_state_clear(), which sets scene_camera to null: after that there
    // is no camera left to tell, and the old one would not get its order to end.
    end_scene_camera();
    sequence_state_clear();
    drawing_pause();
    take_over_views();
    scene_awaits_figure = true;
    // Not added with |=: play_is_updated must go, or end() would take this for a scene in which
    // play went on, and would call stop_orders() instead of return_player().
    game_mode_bits = mode_event | event_is_updated;
    frames_to_leave_out |= leave_out_next;
    event_character_reinit(scene_id_of_player);
}

// --- the player acts by himself --------------------------------------------------------------------------------------

/// He stands when he is told to act. Only the way round a corner ends by itself.
void interrupt(const Character& player) {
    if (player.state == PlayerState::leans_out || player.state == PlayerState::leans_back) return;
    if (player.state == PlayerState::crawls_through) player.flags |= Character::blends_from_pose;
    player.state = s16(PlayerState::stands);
    player.phase = u8(MovePhase::starts);
}

// game_mode_bits isn't touched, so when this is called from play, play goes on and end() finds
// in_play() true.
void let_player_act() {
    sequence_state_clear();
    event_camera_on = true;
    scene_awaits_figure = true;
    if (!shows_one_view()) {
        for (const u32 number : {0u, 1u})
            if (player_records[number]) character_clear_state_flags(player_records[number]);
        if (const Ptr<Character> partner = player_records[1]) {
            partner->hit_timer = 0;
            partner->hit_count = 0;
            partner->presence = Body::normal;
        }
    }
    take_over_views();
    if (const Ptr<Character> at = player_records[0]) {
        const Character& player = *at;
        player.flags.clear(Character::hidden | Character::fires | Character::wants_to_aim);
        player.scene_flags = player.scene_action = 0; // actions mean something else from now on
        player.scene_started = player.scene_phase = player.hit_timer = 0;
        player.hit_count = 0;
        player.presence = Body::normal;
        interrupt(player);
        player.aim_yaw = player.aim_pitch = player.angles->x = 0.0f;
    }
    // This wait completes within the call, unlike the one for an end, which stays open until
    // return_to_play().
    event_wait_complete(EventWait::sequence_step, SequenceControl::player_acts);
}

// --- the end ---------------------------------------------------------------------------------------------------------

void dismiss_actors() {
    // The stays_after_scene bit of scene_id decides for each slot in use: with it a character gets
    // the action none and blends out of his pose, without it he gets leaves.
    for (u32 i = 0; i < characters.count; ++i) {
        const Character& character = characters[i];
        if (character.role == Character::free) continue;
        character.scene_flags = 0;
        const bool stays = character.scene_id & stays_after_scene;
        character.scene_action = u8(stays ? SceneAction::none : SceneAction::leaves);
        if (stays) character.flags |= Character::blends_from_pose;
    }
}

void return_player(const Character& player) {
    player.weapon = weapon_before_scene.value();
    player.scene_values[1] = 0.0f;
    // The lamp is only given back, not taken away: if lamp_before_scene is 0, the intent stays as
    // the scene left it.
    if (lamp_before_scene) player.intents |= Character::may_use_lamp;
    character_clear_state_flags(pointer_to(player));
    stand_upright(player);
}

// For a scene during which play went on. Weapon and lamp aren't put back here, so he keeps what he
// has.
void stop_orders() {
    for (u32 i = 0; i < player_count && i < player_records.count; ++i) {
        const Ptr<Character> player = player_records[i];
        if (!player) continue;
        if (i > 0) character_clear_state_flags(player);
        player->flags |= Character::blends_from_pose;
        player->flags.clear(Character::in_the_air);
        player->state = s16(PlayerState::stands);
        player->phase = u8(MovePhase::starts);
        // Or he would keep the pose of his last step. A motion that he was told to make goes on.
        if (player->scene_started == PlayerOrder::makes_motion) player->intents.clear(Character::will_idle);
        else player->intents |= Character::will_idle;
    }
}

void end() {
    constexpr u16 scene_sounds = 2, fade = 10;
    scene_has_burdens = view_follows_machine = 0;
    sound_stop(scene_sounds, fade);
    end_scene_views();
    dismiss_actors();
    end_scene_camera();

    const bool from_stopped_play = !in_play();
    if (from_stopped_play) {
        if (player_records[0]) return_player(*player_records[0]);
        frames_to_leave_out |= leave_out_next;
    } else {
        stop_orders();
    }
    if (const Ptr<Camera> camera = cameras[0]) {
        camera->mode = s16(Camera::follows);
        saved_view_angles(Ptr<float>(camera.address + 0x0C));
    }
    // Until the object's second update the script's wait for the end stays open, and after a
    // stopped scene game_mode_bits still lacks play_is_updated.
    const bool has_object = from_stopped_play ? spawn_sequence_end_object_flags() : spawn_sequence_end_object();
    if (!has_object) { // or play would never come back
        // The object's two steps in one go, in the same order.
        scene_camera = null;
        return_to_play(from_stopped_play);
    }
    if (sound_restart_hook) sound_restart_hook();
}

} // namespace

// leave_play() runs before the switch, so the weapon is saved before begin() or let_player_act()
// changes anything. A mode without a case gets no more than that and skip_next_frame.
void event_sequence_control(s32 mode) {
    leave_play();
    skip_next_frame = true;
    switch (mode) {
    // Ids come first, here and for begin(): dismiss_actors() judges by scene_id who stays, and
    // begin() hands scene_id_of_player to event_character_reinit().
    case SequenceControl::ends: give_players_their_id(); return end();
    case SequenceControl::begins: give_players_their_id(); return begin();
    case SequenceControl::leaves_stage:
        // begin() may have paused the drawing, and this mode makes no end object that would resume
        // it.
        drawing_resume();
        stage_run_flags = stage_is_left;
        return;
    case SequenceControl::player_acts: return let_player_act();
    }
}

extern const std::span<const RoutineEntry> sequence_routines{
    routines<sequence_state_clear, sequence_state_reset, progress_flags_reset, spawn_sequence_end_object,
             spawn_sequence_end_object_flags, sequence_end_update, sequence_end_flags_update, event_sequence_control>};

} // namespace game

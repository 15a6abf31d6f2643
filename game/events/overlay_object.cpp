/*
 * Does the work of each frame that belongs to the whole picture, through one object from the pool.
 * Its update starts waiting music, tells the triggers what happened and moves texts and the fade
 * on; its draw lays the flat layers over the finished views. The mark that a command has run is
 * cleared before the triggers are told, so what they set stays until the next update. The bars
 * depend on the mode and on what scripts last asked for by letterbox_set.
 */
#include "game/events/overlay_object.hpp"

#include "game/events/scripts.hpp"
#include "game/events/triggers.hpp"
#include "game/graphics/frame.hpp"
#include "game/objects/screen_record.hpp"
#include "game/sound/driver/playing.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/stages.hpp"
#include "game/system/keyed_list.hpp"
#include "game/system/pad_input.hpp"
#include "game/two_d/fade.hpp"
#include "game/two_d/overlay.hpp"
#include "game/two_d/rectangles.hpp"
#include "game/two_d/text.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"
#include "game/world/player_controls.hpp"

namespace game {
namespace {

constexpr u16 forces_bars = mode_event;

/// Somebody has crossed a line on the floor, and left word of it.
void tell_crossed_line() {
    const Local<s16> line;
    const Local<u32> who;
    // At most one crossing is told per call. `who` comes back as the address of an object slot.
    if (!keyed_list_take(crossed_lines, 0, line, true, who)) return;
    const ObjectSlot& slot = *Ptr<ObjectSlot>(*who);
    if (slot.role & player_role) {
        event_trigger(EventTrigger{EventCondition::called}, *line);
    } else {
        const u8 id = slot.record.as<Character>()->event_id;
        event_trigger(EventTrigger::line_crossed, s16(id << 8 | (*line & 0xFF7F)));
    }
}

void tell_buttons(u16 pressed) {
    if (pressed == 0) return;
    // The record is tested before its state is read, for there may be no player yet.
    const bool plays = game_mode_bits.has(play_is_updated) && !event_camera_on && player_mode_bits.has(one_player) &&
                       player_records[0] && player_records[0]->state < PlayerState::raises_weapon;
    if (plays && pressed & button_assignments[0].action) event_trigger(EventTrigger::action_pressed, 0);
    // Only the high byte is passed on: 0x8000 arrives as 0x80, and a press in the low byte alone
    // as 0.
    event_wait_complete(EventWait::button_pressed, pressed >> 8); // in scenes, too
}

void tell_scripts(u16 pressed) {
    if (game_mode_bits.has(play_is_updated)) ++frame_counter;
    tell_crossed_line();
    if (object_was_used == 1) {
        // Cleared before the trigger, so that a use noted while its script runs isn't wiped out.
        object_was_used = 0;
        event_trigger(EventTrigger::object_used, 0);
    }
    if (ended_script != -1) event_trigger(EventTrigger::script_ended, ended_script);
    // The trigger gets the low 16 bits with a sign: frame 32768 arrives as -32768.
    if (!restarting && !map_change_pending) event_trigger(EventTrigger::frame_began, s16(frame_counter));
    tell_buttons(pressed);
}

bool is_last_view() {
    if (!game_mode_bits.has(mode_play)) return true;
    // The last view is 0 for one player, 1 for two, and 3 for three as well as four. Drawing
    // earlier would let later views cover the texts.
    return view_index == (player_count == 3 ? 3 : player_count - 1);
}

void draw_bars() {
    const s16 height = height_of_bars();
    if (height == 0) return;
    rect_set_color(0, 0, 0, 255);
    for (const s32 top : {0, s32(screen_height) - height})
        rect_draw(main_gfx_pointer, 0, top, s32(screen_width), top, height);
}

} // namespace

bool spawn_overlay_object() {
    const Ptr<ObjectSlot> object = object_alloc(3, 4, 512);
    if (!object) return false;
    object->role = keeper_role;
    object->record.as<ScreenRecord>()->in_use = 4;
    object->update = callback<overlay_2d_update>;
    object->draw = callback<overlay_2d_draw>;
    object->enable_bits = 0x0F2F;
    overlay_sprite_hide();
    object->drawable = true;
    return true;
}

void overlay_2d_update(Ptr<ObjectSlot>) {
    constexpr u32 music = 2;
    const u16 pressed = input_pressed[0];
    if (pending_track != no_track && snd_count_playing(music) == 0)
        music_track_start(pending_track, pending_track_volume);
    event_flags_clear_executed();

    if (game_mode_bits.has(play_is_updated | event_is_updated)) {
        // In the frame of a death the usual triggers, the texts and the fade are all left out;
        // they go on with the next update.
        if (player_has_died) {
            event_run_common_defeat();
            player_has_died = false;
            return;
        }
        tell_scripts(pressed);
    }
    text_records_update_all();
    if (drawing_enabled) screen_fade_update();
}

void overlay_2d_draw(Ptr<ObjectSlot>) {
    if (!is_last_view()) return;
    gfx_begin_2d(main_gfx_pointer);
    // The order decides what covers what: the fade lies over texts and sprite, and the bars stay
    // black over the fade.
    text_records_draw_all(main_gfx_pointer);
    overlay_sprite_draw(main_gfx_pointer);
    screen_fade_draw();
    draw_bars();
    gfx_end_2d(main_gfx_pointer);
}

void letterbox_set(u32 on) { scenes_have_bars = on; }
s16 height_of_bars() {
    const bool in_scene = game_mode_bits.has(forces_bars) || event_camera_on;
    return player_mode_bits.has(one_player) && scenes_have_bars && in_scene ? 28 : 0;
}

extern const std::span<const RoutineEntry> overlay_object_routines{
    routines<spawn_overlay_object, overlay_2d_update, overlay_2d_draw, letterbox_set>};

} // namespace game

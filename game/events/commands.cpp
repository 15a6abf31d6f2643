/*
 * Executes event scripts one command at a time: the format table tells how to read a command's
 * operands, a switch hands them to a helper, and the result is how far the script moves on, with 0
 * for staying at the same command. Helpers that start something lasting first begin a wait for it,
 * and complete that wait themselves if nothing could start. Many of them act differently while
 * play goes on than in a scene where figures act. Choices are found by walking forward over whole
 * commands, so reading operands and measuring commands must agree on every length.
 */
#include "game/events/commands.hpp"

#include "game/characters/figures_in_memory.hpp"
#include "game/enemies/character_orders.hpp"
#include "game/enemies/enemy_animations.hpp"
#include "game/enemies/enemy_keeper.hpp"
#include "game/events/event_screens.hpp"
#include "game/events/game_flags.hpp"
#include "game/events/places.hpp"
#include "game/events/scripts.hpp"
#include "game/events/text_pages.hpp"
#include "game/events/triggers.hpp"
#include "game/front_end/front_end.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/hooks.hpp"
#include "game/menus/countdown.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/player/creation.hpp"
#include "game/player/player_update.hpp"
#include "game/scenes/actors.hpp"
#include "game/scenes/sequences.hpp"
#include "game/scenes/special_actions.hpp"
#include "game/scenes/views.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/system/keyed_list.hpp"
#include "game/two_d/fade.hpp"
#include "game/upward_calls.hpp"
#include "game/world/areas.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/zones.hpp"

#include <algorithm>

namespace game {
namespace {

/// A command's operands, wide and narrow alike.
class Operands {
public:
    s32& operator[](s32 i) { return values[u32(i)]; }
    float real(s32 i) const { return float(values[u32(i)]); }
    // Keeps the low 8 bits, so -1 becomes 255.
    u8 byte(s32 i) const { return u8(values[u32(i)]); }
    s16 half(s32 i) const { return s16(values[u32(i)]); }

private:
    // Starts as zeros, so operands that a format doesn't have read as 0.
    std::array<s32, most_operands> values{};
};

/// Reads them and moves `at` behind them.
Operands read_operands(const EventCommandFormat& format, Ptr<u8>& at) {
    Operands operands;
    const s32 count = std::min<s32>(format.operand_count, most_operands);
    for (s32 i = 0; i < count; ++i) {
        const bool is_wide = format.wide_operands.has(u16(1 << i));
        // Bit i of the mask makes operand i two bytes wide and signed; a narrow one is one byte
        // from 0 to 255. event_command_length counts by the same mask and the same limit.
        operands[i] = is_wide ? read_packed<s16>(at.address) : u8(*at);
        at += is_wide ? 2 : 1;
    }
    return operands;
}

// Leaves out nothing unless a scene is being skipped. Then one format bit is enough by itself,
// while the other counts only for scripts that are always skippable.
bool is_left_out(const EventCommandFormat& format, const EventScript& script) {
    if (!event_flags.has(skips_scene)) return false;
    return format.skipping.has(EventCommandFormat::left_out) ||
           (format.skipping.has(EventCommandFormat::left_out_if_always_skippable) &&
            script.flags.has(EventScript::always_skippable));
}

// There are two kinds of scenes. In one, play has stopped, and figures act. In the other it goes on, and the player
// does by himself what he is told.
bool in_play() { return game_mode_bits.has(mode_play | play_is_updated); }
bool actors_play() { return game_mode_bits.has(event_is_updated); }
bool player_plays() { return in_play() && event_camera_on; }

/// A wait for something that may not start: then it is over at once, or the script would never go on.
void end_wait_unless(bool started, EventWait kind, s32 id) {
    // The wait has to be begun before this is called, or there is nothing to complete.
    if (!started) event_wait_complete(kind, u16(id));
}

// --- figures ---------------------------------------------------------------------------------------------------------

void place_actor(Operands o) {
    begin_wait(EventWait::character_placed, o[0]);
    const float heading = heading_unit->radians(o[5]);
    // Where play goes on, nobody new would take his place, but who is there stands in another one at once.
    const bool can_be_placed = actors_play() || (event_camera_on && event_character_slot_get(o[0]) >= 0);
    end_wait_unless(can_be_placed && event_character_place(o[0], o.byte(1), o.real(2), o.real(3), o.real(4), heading,
                                                           o.byte(6), o.half(7)),
                    EventWait::character_placed, o[0]);
}

void move(Operands o) {
    // One number for the whole motion: the figure in the low 8 bits, the motion in the next 16,
    // the turn above. Figure 2 with motion 0x12 and turn 1 gives 0x01001202.
    const s64 motion = s64(o[2]) << 24 | u16(o[1]) << 8 | o.byte(0);
    if (in_play()) {
        const Ptr<Character> enemy = event_find_active_character(o[0]);
        // The wait begins only once the enemy has accepted the motion, so none has to be completed
        // when he refuses.
        if (enemy && character_action_request(enemy, o[1]))
            begin_wait(EventWait::character_moved, motion, Holds::nothing);
        return;
    }
    // A figure without a slot drops the command before any wait has begun.
    if (event_character_slot_get(o.byte(0)) < 0) return;
    begin_wait(EventWait::character_moved, motion, Holds::nothing);
    character_move_request(o.byte(0), u16(o[1]), turn_unit->radians(o.real(2)));
}

void give_orders(Operands o) {
    const Ptr<Character> enemy = event_find_active_character(o[0]);
    if (!enemy) return;
    const Local<u32, 6> orders;
    // Operands 2 to 7 become the six words. They are widened with their sign, so a wide -1 arrives
    // as 0xFFFFFFFF.
    for (s32 i = 0; i < 6; ++i) orders[i] = u32(o[i + 2]);
    character_orders_set(enemy, u32(o[1]), orders);
}

void remove_character(Operands o) {
    constexpr u32 falls_at_once = 0x00800000;
    begin_wait(EventWait::character_gone, o[0]);
    if (in_play()) {
        const Ptr<Character> enemy = event_find_active_character(o[0]);
        // He isn't taken away here: he gets a notice, and the wait stays open until he is gone.
        if (enemy) enemy->notices |= falls_at_once;
        return end_wait_unless(bool(enemy), EventWait::character_gone, o[0]);
    }
    // The player is refused, and so is a figure without a slot; the wait is then completed at
    // once.
    const bool may_go = o[0] != scene_id_of_player && event_character_slot_get(o[0]) >= 0;
    const bool blinks = o[1] & 0x80 && !event_flags.has(skips_scene); // nobody would see it
    end_wait_unless(may_go && event_character_remove(o[0], blinks), EventWait::character_gone, o[0]);
}

void walk(Operands o) {
    begin_wait(EventWait::path_walked, o[0], Holds::nothing);
    // Where no figures act the path isn't even tried, and the wait ends at once.
    end_wait_unless(actors_play() &&
                        event_character_path_start(o.byte(0), o.real(1), o.real(2), o.real(3), o.real(4), o[5]),
                    EventWait::path_walked, o[0]);
}

void have_player_act(Operands o) {
    begin_wait(EventWait::character_moved, scene_id_of_player, Holds::nothing);
    end_wait_unless(player_plays() && player_event_action_set(o.real(0), o.real(1), o.real(2), o.byte(3), o.half(4)),
                    EventWait::character_moved, scene_id_of_player);
}

void wait_for(Operands o) {
    // A camera's steps are never found by this; scripts wait for them by time.
    const bool for_camera = o[0] != 0;
    const EventWait kind = for_camera ? EventWait::camera_step : EventWait::character_moved;
    // The same high bit that move_view puts on the wait for the end of a camera's step.
    const u16 id = u16(for_camera ? o[1] | 0x8000 : o[1]);
    // If the motion is over already, no wait is found and the script goes straight on.
    if (event_wait_find(kind, id) && !for_camera) hold_script(u8(kind), id);
}

void load_figures(Operands o) {
    // While a scene is skipped, loads are passed over until the count is down to 1. With a count
    // of 3 two of them are dropped, and the third really loads.
    if (event_flags.has(skips_scene) && figures_to_skip != 1) {
        --figures_to_skip;
        return;
    }
    // Room for the player in front, most_figures - 1 others and the closing 255.
    constexpr s32 room = most_figures + 1;
    const Local<u8, room> kinds;
    kinds[0] = CharacterKind::player;
    for (s32 i = 1; i < room - 1; ++i) kinds[i] = o.byte(i - 1);
    kinds[room - 1] = 255;
    reload_player_assets(kinds);
}

// --- cameras and pictures --------------------------------------------------------------------------------------------

void open_view(s32 view) {
    begin_wait(EventWait::view_ready, view);
    view_open(view);
    // Success is read from the view itself afterwards, as view_open gives no result that is used
    // here.
    end_wait_unless(scene_view_is_open(view), EventWait::view_ready, view);
}

void move_view(Operands o) {
    constexpr s32 end = 0x8000;
    // Milliseconds to frames, thirty to the second. Multiplying first keeps short times: 500 gives
    // 15 and 50 still gives 1, while anything below 34 gives 0.
    const s32 view = o[1], frames = s32(u32(o[7] * 30) / 1000);
    // Ends what is left of an earlier step of this view, before a wait with the same number
    // begins.
    event_wait_complete(EventWait::camera_step, u16(view | end));
    begin_wait(EventWait::camera_step, view | end, Holds::nothing);
    // Two waits for one step: the one with the high bit lets the script go on, this one holds it
    // in the default way. If nothing starts, both have to be completed below.
    begin_wait(EventWait::camera_step, view);

    // Stays false for an unknown kind of step too, so that its waits end as well.
    bool started = false;
    const u32 flags = o.byte(2), character = u32(o[3]);
    switch (o[0]) {
    case EventOperand::eye: started = view_eye_move(view, flags, character, o[4], o[5], o[6], frames); break;
    case EventOperand::target: started = view_target_move(view, flags, character, o[4], o[5], o[6], frames); break;
    case EventOperand::round_target:
        started = view_orbit_start(view, o.real(4), orbit_unit->radians(o[5]), orbit_unit->radians(o[6]), frames);
        break;
    }
    end_wait_unless(started, EventWait::camera_step, view);
    end_wait_unless(started, EventWait::camera_step, view | end);
}

void fade(s32 how) {
    using enum EventOperand::Fade;
    // Fading to the picture begins no wait, so the script doesn't stop for it.
    if (how == to_picture || how == to_picture_too) return screen_fade_start(fade_to_picture);
    if (how != to_black && how != to_white) return;
    begin_wait(EventWait::fade_over, 0);
    if (how == to_black) {
        screen_fade_start_black();
    } else {
        // The colour has to be set before the fade to it starts; black has a routine of its own.
        screen_fade_set_color(255, 255, 255);
        screen_fade_start(fade_to_colour);
    }
    screen_fade_notify();
}

void say(Operands o) {
    constexpr s32 unit = 3, long_enough = 90; // frames; for pages that tell no time
    // Times below 2 units count as not told and give 90 frames; 2 gives 6, and 20 gives 60.
    const s32 time = o[0] < 2 ? long_enough : o[0] * unit;
    // The script goes on while the page is shown. It is the next page that is held up, in
    // event_command_execute.
    begin_wait(EventWait::text_gone, 0, Holds::nothing);
    text_page_setup(o.byte(1), o[2], time);
}

// --- the stage -------------------------------------------------------------------------------------------------------

void end_stage() {
    stay_on_map();
    begin_wait(EventWait::sequence_step, SequenceControl::ends_stage);
    if (const Ptr<Character> player = player_records[0]) {
        // Has to come before health is filled up: with 35 left it adds 65, but afterwards it would
        // add nothing.
        stage_progress->life_restored += 100 - player->health;
        player->health = 100;
        player_store_carried_values(player); // or he would only have it once the game is saved
    }
    ++stage_progress->stage;
    progress_flags_reset();
    map_starts_anew = true;
    pause_screen_is_locked = false; // or the results wouldn't open
    open_menu_screen(MenuScreen::stage_results);
}

void control_sequence(s32 what, const EventScript& script) {
    using enum SequenceControl::Number;
    switch (what) {
    case ends:
    case begins:
    case leaves_stage:
    // These four share one path: the wait bears the number that is handed on to
    // event_sequence_control.
    case player_acts: begin_wait(EventWait::sequence_step, what); return event_sequence_control(what);
    case shows_summary: return open_menu_screen(MenuScreen::game_summary);
    case counts_down:
        begin_wait(EventWait::sequence_step, what);
        return end_wait_unless(spawn_menu_host(0), EventWait::sequence_step, what);
    case returns_to_checkpoint:
        // The wait bears the number for leaving the stage, not that for the checkpoint, because
        // leaving is what is asked for next.
        begin_wait(EventWait::sequence_step, leaves_stage);
        event_sequence_control(leaves_stage);
        return front_end_return_to_checkpoint();
    // The flag is kept in the script itself, so it outlasts this command until it is cleared
    // again.
    case forbids_skipping: script.flags |= EventScript::unskippable; return;
    case allows_skipping: script.flags.clear(EventScript::unskippable); return;
    case ends_stage: return end_stage();
    case locks_pause:
    case unlocks_pause: pause_screen_is_locked = what == locks_pause; return;
    case sets_unread_switch:
    case clears_unread_switch: unread_switch = what == sets_unread_switch; return;
    }
}

void go_to_map(s16 map, s16 marker) {
    wait_for_graphics_tasks();
    // On the same map nothing is loaded: he is just put at the marker, and no wait begins.
    if (current_map == map) return event_place_player_at_marker(marker, 0);
    entrance = marker;
    begin_wait(EventWait::map_ready, 0);
    // The change is only asked for here; the script waits for map_ready meanwhile.
    map_change_pending = true;
    next_map = map;
    player_leaves_map = u32(map);
    sequence_state_clear();
    if (in_play()) loaded_event_archive = no_event_archive;
}

void switch_archive(s32 place) {
    // 255 stands for the archive with the map's own number. Other operands count from 1, so 1
    // loads archive 0. The flag tells whether a foreign archive is in use.
    constexpr s32 that_of_the_map = 255;
    if (place == that_of_the_map) {
        event_archive_load(u8(current_map));
        event_flags.clear(keeps_archive);
    } else {
        event_archive_load(u8(place - 1));
        event_flags |= keeps_archive;
    }
}

void tell_door(s16 zone_id, s32 message) {
    enum : s32 { opens = 0, closes = 1, at_once = 2 };
    const s16 index = group_record_find(zone_id);
    // In a skipped scene opening (0) becomes 2 and closing (1) becomes 3, the same messages
    // carried out at once.
    if (event_flags.has(skips_scene) && message <= closes) message += at_once;
    // Tested after the addition, so that the raised number is checked against the table as well.
    if (index == -1 || message >= s32(door_messages.count)) return;
    const Zone& zone = stage_zones[u32(index)];
    // The floor goes into the high byte and the message into the low one: floor 2 with a table
    // entry of 5 gives 0x0205.
    keyed_list_add(for_doors, zone.thing, s16(zone.floor << 8 | door_messages[u32(message)]), 0);
}

void show_zone(s32 id) {
    // Bit 0x80 chooses the second zone and is taken off before the search: 0x85 is zone 5, shown
    // as the second.
    constexpr s32 second = 0x80;
    const s16 zone = group_record_find(s16(id & ~second));
    if (zone == -1) return;
    if (id & second) second_scene_zone_set(zone);
    else scene_zone_set(zone);
}

void carry(s32 what) {
    using enum StageProgress::Item;
    const auto& items = stage_progress->items;
    switch (what) {
    case EventOperand::gains_token: ++items[token]; return;
    // The same three items that event_condition_latch looks at, so its answer is no after this.
    case EventOperand::loses_all: items[detector] = items[key] = items[token] = 0; return;
    case EventOperand::gains_detector: ++items[detector]; return;
    }
}

void save_checkpoint(u8 number) {
    const Ptr<Character> player = player_records[0];
    if (player && is_beaten(*player)) return; // or he would come back without life, for ever

    // Negative when the script isn't found. Otherwise it picks a bit among the four words that
    // each archive has: script 37 of archive 2 is bit 5 of word 9.
    const s32 script = event_script_index(u16(running_script_id));
    event_progress->map = u8(current_map);
    event_progress->checkpoint = number;
    checkpoint_state_save();
    hooks.levels_mark_checkpoint_reached();
    // Who begins there anew has the rest of the script run again.
    if (script >= 0) saved_event_progress->done[4 * loaded_event_archive + (script >> 5)].clear(1u << (script & 31));
}

void control_music(s32 what, u8 track) {
    using enum EventOperand::Music;
    // Tested before the skipping, so the stage gets its own music back even when the scene is
    // skipped; beginning and ending a track are passed over then.
    if (what == is_the_stages) {
        stage_picks_music = true;
        music_track_pick_for_stage();
    } else if (event_flags.has(skips_scene)) {
        return;
    } else if (what == begins) {
        stage_picks_music = false;
        music_track_request(track);
    } else if (what == ends) {
        music_fade_out();
    }
}

void play_sound(s32 sound) {
    constexpr u16 channel = 3, fade = 60;
    // The number just past the last sound means silence: it fades out this channel and the next.
    if (sound != sound_count) {
        sound_play(channel, u16(sound), 127, 64, sound_get_acoustics_reverb());
        return;
    }
    sound_stop(channel, fade);
    sound_stop(channel + 1, fade);
}

// --- choices ---------------------------------------------------------------------------------------------------------

s32 value_to_choose_by(s32 what, u8 number) {
    switch (what) {
    case EventOperand::flag: return game_flag_test(number);
    case EventOperand::counter: return event_counter_get(number);
    // Without a player it is -1, which fits no weapon's label but still the label for all others.
    case EventOperand::weapon: return player_records[0] ? player_records[0]->weapon : -1;
    case EventOperand::difficulty: return stage_progress->difficulty;
    case EventOperand::is_skipped: // by the player: what follows is for him
        // What follows has to run although the scene is skipped, so skipping is suspended here;
        // end_choices turns it on again.
        if (scene_is_skipped) event_flags.clear(skips_scene);
        return scene_is_skipped;
    case EventOperand::answer: return event_answer != 0;
    default: return -1;
    }
}

} // namespace

// Gives the distance to the next command, or 0 to have this one run again later.
s32 event_command_execute(Ptr<u8> place, Ptr<EventScript> script) {
    const u8 command = *place;
    Ptr<u8> next = place + 1;
    Operands o;
    // An unknown command has no format: it counts as one byte, as in event_command_length, and
    // falls through the switch.
    if (command < event_command_count) {
        const EventCommandFormat& format = event_command_formats[command];
        o = read_operands(format, next);
        // The operands are read before this, so that the distance is right for commands that are
        // passed over too.
        if (event_flags.has(only_brings_enemies) && command != EventCommand::bring_enemies) return next - place;
        if (is_left_out(format, *script)) return next - place;
    }

    switch (command) {
    case EventCommand::place_actor: place_actor(o); break;
    case EventCommand::bring_enemies:
        begin_wait(EventWait::enemies_came, o[0]);
        keyed_list_add(called_enemies, 0, o.half(0), 0);
        break;
    case EventCommand::move: move(o); break;
    case EventCommand::give_orders: give_orders(o); break;
    case EventCommand::say:
        if (text_page_is_open) {
            // Only one page can be open. The script is held, and the 0 makes it come back to this
            // same command when the page is gone.
            hold_script(u8(EventWait::text_gone));
            return 0;
        }
        say(o);
        break;
    case EventCommand::wait:
        begin_wait(EventWait::time_over, 0);
        // Becomes frames, rounded down and not below zero: 100 gives 3, and 33 gives none.
        event_wait_ms(o[0]);
        break;
    case EventCommand::wait_for: wait_for(o); break;
    case EventCommand::answer: event_condition_latch(o.byte(1)); break;
    case EventCommand::sequence: control_sequence(o[0], *script); break;
    case EventCommand::set_flag: game_flag_set(o.byte(0), o.byte(1)); break;
    case EventCommand::count: event_counter_op(o.byte(0), o.byte(1), o.byte(2)); break;
    case EventCommand::carry: carry(o[0]); break;
    case EventCommand::timer: event_timer_control(o.byte(0), o[1]); break;
    case EventCommand::go_to_map: go_to_map(o.half(0), o.half(1)); break;
    case EventCommand::set_view:
        view_set_goals(o[0], o.real(1), o.real(2), o.real(3), o.real(4), o.real(5), o.real(6));
        hold_script(EventWaitEntry::next_trigger);
        break;
    case EventCommand::remove: remove_character(o); break;
    case EventCommand::end_view: sequence_view_end(o[0]); break;
    case EventCommand::show_view: sequence_camera_begin(o[0]); break;
    case EventCommand::open_view: open_view(o[0]); break;
    case EventCommand::zoom: view_mode_set(o[0], o.byte(1)); break;
    case EventCommand::tell_prop: keyed_list_add(for_props, s16(o[0] | 0x100), o.half(1), 0); break;
    case EventCommand::load_figures: load_figures(o); break;
    case EventCommand::fade: fade(o[0]); break;
    case EventCommand::wait_for_button: begin_wait(EventWait::button_pressed, 0xD000); break;
    case EventCommand::move_view: move_view(o); break;
    case EventCommand::walk: walk(o); break;
    case EventCommand::light:
        event_character_light_set(o[0], o.byte(1), o.byte(2), o.byte(3), o.byte(4), o.byte(5), o.byte(6));
        break;
    // Bit 0x80 tells special actions from pictures: 0x83 runs special action 3, and 3 runs picture
    // 3.
    case EventCommand::picture: o[0] & 0x80 ? void(special_action_run(o[0] & 0x7F)) : screen2d_run(o[0]); break;
    case EventCommand::tell_door: tell_door(o.half(0), o[1]); break;
    case EventCommand::music: control_music(o[0], o.byte(1)); break;
    case EventCommand::sound: play_sound(o[0]); break;
    case EventCommand::set_field: game_field_set(u32(o[0]), u32(o[1])); break;
    case EventCommand::choose:
        // Goes on right behind the label that fits. When none does, the -1 becomes 0 and the
        // script goes on behind this command, where a choice that it meets leads to end_choices.
        next += std::max(event_switch_target(next, s16(value_to_choose_by(o[0], o.byte(1)))), 0);
        break;
    case EventCommand::choice: // the one above is over
        // Stops at end_choices itself and not behind it, because that command must run to resume
        // the skipping.
        next += std::max(event_find_command(next, EventCommand::end_choices, 255), 0);
        break;
    case EventCommand::end_choices:
        if (scene_is_skipped) event_flags |= skips_scene;
        break;
    case EventCommand::player_acts: have_player_act(o); break;
    case EventCommand::show_zone: show_zone(o[0]); break;
    case EventCommand::switch_archive: switch_archive(o[0]); break;
    case EventCommand::hold_weapon: event_character_weapon_set(o[0], o.byte(1), o.byte(2)); break;
    case EventCommand::set_parameters:
        event_progress->parameter = o.byte(0);
        event_progress->more_parameters[0] = o.half(1);
        event_progress->more_parameters[1] = o.half(2);
        break;
    case EventCommand::disable_enemies: map_entries_disable(o[0], o[1]); break;
    case EventCommand::checkpoint: save_checkpoint(o.byte(0)); break;
    case EventCommand::tell_opponent: keyed_list_add(told_to_opponent, 0, o.half(0), 0); break;
    }
    // Not reached by commands that were left out or held, so the flag speaks of those that got
    // through the switch.
    event_flags |= command_has_run;
    return next - place;
}

// --- finding commands ------------------------------------------------------------------------------------------------

s32 event_command_length(u8 command) {
    // One byte lets a search step over what it doesn't know.
    if (command >= event_command_count) return 1;
    const EventCommandFormat& format = event_command_formats[command];
    const s32 count = std::min<s32>(format.operand_count, most_operands);
    s32 length = 1 + count;
    // Each wide operand adds its second byte: three operands with one of them wide make 1 + 3 + 1
    // = 5 bytes.
    for (s32 i = 0; i < count; ++i) length += format.wide_operands >> i & 1;
    return length;
}

s32 event_find_command(Ptr<u8> from, u8 wanted, u8 before) {
    const Ptr<u8> end = script_end();
    // Goes from command to command, so an operand byte that equals the wanted number isn't taken
    // for it. `from` has to be the start of a command.
    for (Ptr<u8> at = from; at < end; at += event_command_length(*at)) {
        if (*at == wanted) return at - from;
        // Tested second: if both numbers are the same, the command counts as found.
        if (*at == before) return -1;
    }
    return -1;
}

s32 event_switch_target(Ptr<u8> from, s16 value) {
    constexpr s16 all_others = 255;
    const s32 label_length = event_command_length(EventCommand::choice);
    Ptr<u8> at = from;
    for (;;) {
        const s32 distance = event_find_command(at, EventCommand::choice, EventCommand::end_choices);
        // The search ends at the first end_choices, so labels behind it don't count.
        if (distance < 0) return -1;
        at += distance + label_length;
        // The label is the last two bytes of the choice, and `at` is already behind them.
        const s16 label = read_packed<s16>((at - 2).address);
        // The first label that fits wins, so a choice for all others hides those that come after
        // it.
        if (label == all_others || label == value) return at - from;
    }
}

s16 event_read_s16(Ptr<Ptr<u8>> place) {
    // The caller's own pointer is moved on by two bytes, so calls in a row read one number after
    // another.
    const Ptr<u8> at = *place;
    *place = at + 2;
    return read_packed<s16>(at.address);
}

// --- single commands -------------------------------------------------------------------------------------------------

void event_wait_ms(s32 milliseconds) { script_timer = std::max(milliseconds, 0) * 30 / 1000; }

void event_condition_latch(u8 flag) {
    constexpr u8 whether_he_carries = 255;
    using enum StageProgress::Item;
    const auto& items = stage_progress->items;
    const bool carries = items[detector] != 0 || items[key] != 0 || items[token] != 0;
    // The answer is kept until the next latch. A later choose sees how things stood now, even if
    // the flag has changed since.
    event_answer = flag == whether_he_carries ? carries : game_flag_test(flag);
}

// Refers to the counter in event_progress itself, so assigning to it changes what is kept. The
// number must be that of an existing counter.
static Reference<u32> counter(u8 number) { return Ptr<u32>(event_progress->counters)[number]; }

void event_counter_op(u8 number, u8 operation, u8 value) {
    using enum EventOperand::Change;
    switch (operation) {
    case adds: counter(number) += value; return;
    // Counters are unsigned and wrap around: 1 less 3 is 0xFFFFFFFE, which event_counter_get gives
    // back as -2.
    case subtracts: counter(number) -= value; return;
    case sets: counter(number) = value; return;
    case subtracts_counter: counter(number) -= counter(value).value(); return;
    }
}

void event_timer_control(u8 what, s32 timer) {
    const u32 bit = 1u << (timer & 31);
    if (what == EventOperand::starts) {
        event_progress->timers |= bit;
        // A timer counts in the counter of its own number: starting timer 3 sets bit 3 and clears
        // counter 3. Stopping clears the bit and leaves the count to be read.
        counter(u8(timer)) = 0;
    } else if (what == EventOperand::stops) {
        event_progress->timers.clear(bit);
    }
}

s32 event_counter_get(u8 number) { return s32(counter(number).value()); }
s32 event_counter1_get() { return event_counter_get(1); }

extern const std::span<const RoutineEntry> event_command_routines{
    routines<event_command_execute, event_command_length, event_find_command, event_switch_target, event_read_s16,
             event_wait_ms, event_condition_latch, event_counter_op, event_timer_control, event_counter_get,
             event_counter1_get>};

} // namespace game

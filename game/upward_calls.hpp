/// What lower rooms tell those above them: events hear what has happened, screens are asked to open. A door that breaks
/// includes this header, and nothing of the scripts that may wait for it.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

// --- something has happened that may start a script ------------------------------------------------------------------

enum class EventTrigger : u8 {
    script_ended = 3,
    frame_began = 4,
    enemy_died = 7,     // of a class; 0x100 is added while others of it live
    enemy_at_point = 8, // the enemy's id in the upper byte
    door_tried = 9,     // a script may refuse
    action_pressed = 12,
    prop_broken = 14,
    object_used = 15,
    player_seen = 16, // by an enemy
    player_lost = 17,
    enemy_hit = 18,
    noise_heard = 21,
    line_crossed = 23, // by an enemy
    trained = 26,      // the player did something on the training map
    alarm_raised = 28,
    beam_touched = 29,
    object_tried = 30, // a script may refuse
    lift_arrived = 31,
    opponent_changed = 32, // 0 is weak, 1 has come
    player_died = 33,
};
/// Always 0.
s32 event_trigger(EventTrigger kind, s16 value);
GUEST_ROUTINE(0x8009C2E4, event_trigger);
void event_trigger_in_training(s16 value); // the training map; on others nobody hears it
GUEST_ROUTINE(0x8009CB6C, event_trigger_in_training, event_trigger_on_map81);

// Whether the scripts let the player open a door, or use an object.
bool event_door_allowed(s16 value);
GUEST_ROUTINE(0x8009C7DC, event_door_allowed, event_query_trigger9);
bool event_object_allowed(s16 value);
GUEST_ROUTINE(0x8009C860, event_object_allowed, event_query_trigger30);

/// Has the script run that every map has for the player's death.
void event_player_died();
GUEST_ROUTINE(0x8009CBA0, event_player_died);

// --- something is over that a script may wait for --------------------------------------------------------------------

enum class EventWait : u8 {
    character_placed = 0,
    enemies_came = 1,
    character_moved = 2,
    text_gone = 4,
    time_over = 5,
    sequence_step = 8,
    map_ready = 13,
    character_gone = 15,
    view_ready = 18,
    fade_over = 22,
    button_pressed = 23,
    camera_step = 24,
    path_walked = 25,
};
/// True when another move of the same character begins with it.
bool event_wait_complete(EventWait kind, u16 id);
GUEST_ROUTINE(0x80099C98, event_wait_complete);
/// Forgets what a character was still to do.
void event_wait_drop_moves(s32 id, bool his_own);
GUEST_ROUTINE(0x8009985C, event_wait_drop_moves);

/// Has a character of a scene stand still: 255 are those that a covered picture hides. False for ids below 1.
bool event_character_halt(s32 id);
GUEST_ROUTINE(0x8009E0A4, event_character_halt);
/// What scripts do to play as a whole. Some of it they wait for, by EventWait::sequence_step.
struct SequenceControl {
    enum Number : s32 {
        ends = 0,         // characters and camera go back to play
        begins = 1,       // the scene takes them
        leaves_stage = 2, // for the title
        player_acts = 3,  // by himself, while play goes on
        shows_summary = 4,
        counts_down = 5,
        returns_to_checkpoint = 6,
        forbids_skipping = 7,
        allows_skipping = 8,
        ends_stage = 9,
        locks_pause = 10,
        unlocks_pause = 11,
        sets_unread_switch = 12,
        clears_unread_switch = 13,
    };
};
void event_sequence_control(s32 mode); // one of the first four
GUEST_ROUTINE(0x8009E1E0, event_sequence_control);
void event_character_update(Ptr<ObjectSlot> character); // that a scene has taken
GUEST_ROUTINE(0x8009F238, event_character_update);
void event_order_update(Ptr<ObjectSlot> character); // carries out what the scene has him do
GUEST_ROUTINE(0x800CB660, event_order_update);

// --- screens ---------------------------------------------------------------------------------------------------------

enum class PausePage : u8;   // game/menus/pause_screen.hpp
enum class MenuScreen : s32; // game/menus/menu_screens.hpp
/// Stops play and opens the pause screen at a page. The pages of weapons and things stay closed: a text tells about the
/// item that was found.
void start_screen_transition(PausePage page, s32 item);
GUEST_ROUTINE(0x8007F708, start_screen_transition);
void open_menu_screen(MenuScreen screen); // the same for what lies behind menus
/// Shows a page of an entry of the text archive.
void text_page_setup(u8 text_entry, s32 page, s32 time);
GUEST_ROUTINE(0x8009A500, text_page_setup);
/// Shows the featured opponent's life.
s32 hud_show_opponent_life();
GUEST_ROUTINE(0x800D24D4, hud_show_opponent_life, hud_state_set);

} // namespace game

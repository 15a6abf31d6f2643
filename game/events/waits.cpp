/*
 * Keeps the list of things that scripts have started and not yet seen the end of, and the one
 * among them that holds the running script. Entries stand in order of age without gaps, and the
 * order matters, since it is also the queue of each character's motions. `script_holder` is a copy
 * of an entry, not a reference, so the two are matched by kind and value and can outlive each
 * other. Completing a wait removes its entry, may start the character's next motion and may
 * release the script. `event_wait_check_holder` frees the script from waits whose end would not be
 * reported.
 */
#include "game/events/waits.hpp"

#include "game/enemies/enemy_animations.hpp"
#include "game/events/text_pages.hpp"
#include "game/graphics/frame.hpp"
#include "game/scenes/actors.hpp"
#include "game/scenes/views.hpp"
#include "game/two_d/fade.hpp"
#include "game/upward_calls.hpp"

namespace game {
namespace {

// In this mode characters are looked up among the enemies in play; otherwise by their slot in the
// scene.
constexpr u16 in_play = play_is_updated | mode_play;

bool is_motion(const EventWaitEntry& entry) { return entry.kind == u8(EventWait::character_moved); }

/// Any end of a sequence and any button will do; other waits name what they wait for.
bool takes_any(EventWait kind) { return kind == EventWait::sequence_step || kind == EventWait::button_pressed; }

// Finds the oldest match. Motions and paths are compared by the character's id alone, because
// their value also carries other things. For the rest, the whole value must equal the id, unless
// any will do.
s32 find_completed(EventWait kind, u16 id) {
    const bool by_character = kind == EventWait::character_moved || kind == EventWait::path_walked;
    for (s32 i = 0; i < event_wait_count; ++i) {
        const EventWaitEntry& entry = event_waits[u32(i)];
        if (entry.kind != u8(kind)) continue;
        if (by_character ? entry.id == u8(id) : takes_any(kind) || entry.value == id) return i;
    }
    return -1;
}

// Later entries move down by one, so their order stays and indices past this one are out of date
// afterwards. The count is lowered first, so that the last copy still reads a used entry; the
// place that becomes free is blanked.
void remove(s32 index) {
    --event_wait_count;
    for (s32 i = index; i < event_wait_count; ++i) copy(event_waits[u32(i)], event_waits[u32(i + 1)]);
    copy(event_waits[event_wait_count], no_event_wait);
}

// Forgets the oldest entry that doesn't look like the holder. If all of them do, the first one has
// to go, so that there is always a place.
void make_room() {
    for (s32 i = 0; i < event_wait_count; ++i) {
        const EventWaitEntry& entry = event_waits[u32(i)];
        if (entry.kind == script_holder->kind && entry.value == script_holder->value) continue;
        return remove(i);
    }
    remove(0);
}

} // namespace

// Releasing first resets all bytes of the holder, and the time it has held starts from zero.
void hold_script(u8 kind, u64 value) {
    release_script();
    script_holder->kind = kind;
    script_holder->frames = 0u;
    script_holder->value = value;
}

// The value arrives in two halves, the upper one first. Only with `holds_script` does the script
// stop here; otherwise the wait is merely noted, and an earlier holder stays.
void event_wait_add(EventWait kind, u32, u32 high, u32 low, u32 holds_script) {
    if (event_wait_count >= event_waits.count) make_room();
    const EventWaitEntry& entry = event_waits[event_wait_count++];
    entry.kind = u8(kind);
    entry.value = u64(high) << 32 | low;
    if (holds_script) hold_script(entry.kind, entry.value);
    if (kind == EventWait::text_gone) text_page_is_open = true;
}

// The result says whether the same character goes on with another motion. It is false as well when
// nobody waited for this.
bool event_wait_complete(EventWait kind, u16 id) {
    const s32 found = find_completed(kind, id);
    if (found < 0) return false;
    // Must be read before `remove`, which moves another entry into this place.
    const u64 value = event_waits[u32(found)].value;
    remove(found);
    if (kind == EventWait::text_gone) text_page_is_open = false;

    const bool by_character = kind == EventWait::character_moved || kind == EventWait::path_walked;
    // After the removal, whatever was queued behind the finished entry begins at `found`, so the
    // search for the next motion can start there.
    const bool goes_on = by_character && !event_wait_start_next(found, u8(id));

    const EventWaitEntry& holder = *script_holder;
    // A held motion stands for the character's whole queue: any of his motions may end it, but
    // only when none follows. A path releases a held motion only if the holder's value is nothing
    // but the id. Other waits must agree in kind, and in value unless any will do.
    const bool ends_hold = kind == EventWait::character_moved ? is_motion(holder) && holder.id == u8(id) && !goes_on
                           : kind == EventWait::path_walked && is_motion(holder)
                               ? holder.value == id
                               : holder.kind == u8(kind) && (takes_any(kind) || holder.value == value);
    if (ends_hold) release_script();
    else if (goes_on) holder.frames = 0u;
    return goes_on;
}

// Forgets the queued motions of a character without starting the next one. With `his_own` false
// the player's motions go instead, and paths stay; the holder is still judged by `id` in both
// cases.
void event_wait_drop_moves(s32 id, bool his_own) {
    const u8 whose = his_own ? u8(id) : u8(scene_id_of_player);
    for (s32 i = 0; i < event_wait_count;) {
        const EventWaitEntry& entry = event_waits[u32(i)];
        const bool moves = is_motion(entry) || (his_own && entry.kind == u8(EventWait::path_walked));
        // The index stays after a removal, because the next entry has moved into its place.
        if (moves && entry.id == whose) remove(i);
        else ++i;
    }
    if (is_motion(*script_holder) && script_holder->id == u8(id)) release_script();
}

bool event_wait_find(EventWait kind, u16 id) {
    for (s32 i = 0; i < event_wait_count; ++i) {
        const EventWaitEntry& entry = event_waits[u32(i)];
        // Somebody on a path counts as moving. Asked for a path, however, the search doesn't
        // accept a motion.
        const bool moves = kind == EventWait::character_moved && entry.kind == u8(EventWait::path_walked);
        if ((entry.kind == u8(kind) || moves) && entry.id == u8(id)) return true;
    }
    return false;
}

// Leaves `script_holder` as it is; a script that is held stays held until it is released
// separately.
void event_waits_clear() {
    event_wait_count = 0;
    for (u32 i = 0; i < event_waits.count; ++i) copy(event_waits[i], no_event_wait);
}

static bool is_there(u8 id) {
    if (id == scene_id_of_player) return bool(player_records[0]);
    return game_mode_bits.has(in_play) ? bool(event_find_active_character(id)) : find_character_slot(id) >= 0;
}
/// Ways in scenes end by themselves, however long they are.
static bool is_on_his_way(u8 id) {
    const Ptr<Character> actor = game_mode_bits.has(in_play) ? null : find_actor(id);
    return actor && actor->scene_action == SceneAction::walks;
}
/// An enemy whom something else occupies in play won't end the motion that a script has told him to make. Who waits for
/// scripts repeats his until he is gone.
static bool is_interrupted(u8 id) {
    if (id == scene_id_of_player || !game_mode_bits.has(in_play)) return false;
    const Ptr<Character> enemy = event_find_active_character(id);
    return enemy && enemy->orders->action != Orders::waits_for_scripts && !enemy->notices.has(Character::has_request);
}
/// Whether what holds the script can still end. A fade can't when another one has taken its place.
static bool holder_may_end() {
    // At 30 frames a second the limits are 30 and 1800 frames.
    constexpr u32 second = 30, minute = 60 * second; // for somebody who can't get where he should
    const u8 id = script_holder->id;
    const u32 frames = script_holder->frames;
    switch (EventWait(script_holder->kind.value())) {
    case EventWait::character_moved:
        if (is_interrupted(id)) return false;
        [[fallthrough]];
    case EventWait::character_placed:
    // Somebody who isn't there can't finish. For `character_gone` that is just what the script
    // waits for, so the check then lets it go on. Walkers in scenes are exempt from the limit of a
    // minute.
    case EventWait::character_gone: return is_there(id) && (frames < minute || is_on_his_way(id));
    case EventWait::text_gone: return drawing_enabled && text_page_is_shown(); // it fades as it is drawn
    case EventWait::fade_over: return drawing_enabled && screen_fade->notify;
    case EventWait::view_ready:
    case EventWait::camera_step: return id == game_camera || scene_view_is_open(id);
    case EventWait::enemies_came: return frames < second;
    default: return true;
    }
}
// Frames are counted even when nothing holds the script, which does no harm, since `hold_script`
// sets them back.
void event_wait_check_holder() {
    if (!script_is_held() || holder_may_end()) {
        ++script_holder->frames;
        return;
    }
    const EventWait kind{script_holder->kind.value()};
    const u16 id = u16(script_holder->value);
    // Completing a motion would start the next one of somebody who is stuck or gone, so his whole
    // queue is dropped instead.
    if (kind == EventWait::character_moved) return event_wait_drop_moves(id, true);
    event_wait_complete(kind, id);
    // Needed besides the completion, which releases nothing when the entry is no longer in the
    // list.
    release_script();
}

// --- motions ---------------------------------------------------------------------------------------------------------

bool event_wait_start_next(s32 first, u8 id) {
    for (s32 i = first; i < event_wait_count; ++i) {
        const EventWaitEntry& entry = event_waits[u32(i)];
        if (!is_motion(entry) || entry.id != id) continue;
        // From the bottom up, the value has 8 bits of id, 16 of animation and then the turn.
        // 0x5A000C03 is character 3, animation 12 and a turn of 90. The shift is signed, so a turn
        // of -1 stays negative.
        const u16 animation = u16(entry.value >> 8);
        const float turn = queued_turn_unit->radians(float(s64(entry.value) >> 24));
        if (!game_mode_bits.has(in_play)) character_move_request(id, animation, turn);
        else if (const Ptr<Character> enemy = event_find_active_character(id))
            character_action_request(enemy, animation);
        // Also when the enemy wasn't found: the entry is still there, and
        // `event_wait_check_holder` deals with it if it holds the script.
        return false;
    }
    return true;
}

bool character_move_request(u8 id, u16 animation, float turn) {
    enum : u8 { moves = 1 };
    constexpr u8 makes_motion = 2;
    const s32 slot = id == 0 ? -1 : find_character_slot(id);
    if (slot < 0) return false;
    const Character& character = characters[u32(slot)];
    if (animation == 0) {
        turn != 0 ? character.flags |= Character::idle : character.flags.clear(Character::idle);
        // This motion is over at once. Completing it may start the next one and so lead back here,
        // but the entry is removed before that, so a row of such motions comes to an end.
        event_wait_complete(EventWait::character_moved, character.scene_id);
        return true;
    }
    if (character.scene_flags.has(moves)) return false;
    character.scene_action = makes_motion;
    // A negative turn leaves the one from last time in place.
    if (turn >= 0) character.scene_turn = turn;
    character.scene_values[0] = animation;
    character.scene_flags |= moves;
    request_animation(character, s16(animation));
    // Marks left from the animation before would otherwise look like the end of this one.
    character.flags.clear(Character::ended | Character::upper_ended);
    return true;
}

// The search begins with the second character and takes only those whose object has the role of an
// enemy, so an equal id on anybody else doesn't count.
Ptr<Character> event_find_active_character(s32 id) {
    for (u32 i = 1; i < characters.count; ++i) {
        const Character& character = characters[i];
        if (character.slot && character.slot->role == enemy_role && character.event_id == id)
            return pointer_to(character);
    }
    return null;
}

extern const std::span<const RoutineEntry> event_wait_routines{
    routines<event_wait_complete, event_wait_drop_moves, event_wait_start_next, character_move_request,
             event_find_active_character, event_wait_find, event_wait_add>};

} // namespace game

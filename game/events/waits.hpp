/// What scripts have started and wait for: a walk, a page of text, a fade. Who has finished such a thing says so by
/// `event_wait_complete`. A script may go on meanwhile; it stops only for the one wait that holds it.
///
/// Motions of a character form a queue: when one is over, his next one begins.
#pragma once

#include "game/upward_calls.hpp"
#include "game/world/character.hpp"

namespace game {

union EventWaitEntry {
    enum : u8 { nothing = 255, next_trigger = 254 }; // besides the kinds of EventWait
    u8 bytes[16];
    Field<0x0, u8> kind;
    Field<0x4, u32> frames; // that it has held the script without a step forward
    Field<0x8, u64> value;  // of motions: the turn, the animation and the character's id, from the top down
    Field<0xF, u8> id;
};
inline constexpr GlobalArray<0x8011F630, EventWaitEntry, 20> event_waits;
inline constexpr Global<0x8010E118, u8> event_wait_count;
inline constexpr Global<0x8010E120, EventWaitEntry> script_holder; // what holds the script
inline constexpr Global<0x8010E108, EventWaitEntry> no_event_wait;
inline constexpr Global<0x8010E100, s32> text_page_is_open;

inline bool script_is_held() { return script_holder->kind != EventWaitEntry::nothing; }
inline void release_script() { copy(script_holder, no_event_wait); }
/// For a wait that is there already, or until the next trigger.
void hold_script(u8 kind, u64 value = 0);

/// When there are too many, the oldest that holds no script is forgotten.
void event_wait_add(EventWait kind, u32 unused, u32 high, u32 low, u32 holds_script);
GUEST_ROUTINE(0x80099FF0, event_wait_add);
enum class Holds : u32 { nothing, script };
inline void begin_wait(EventWait kind, s64 value, Holds what = Holds::script) {
    event_wait_add(kind, 0, u32(value >> 32), u32(value), u32(what));
}
/// Once a frame: what holds the script may be gone, by another way than it should, or may never have come. Then nobody
/// would say that it is over, and the stage would stand still.
void event_wait_check_holder();
bool event_wait_find(EventWait kind, u16 id);
GUEST_ROUTINE(0x8009975C, event_wait_find);
void event_waits_clear();

// --- motions ---------------------------------------------------------------------------------------------------------

/// Starts the first motion of the character from this wait on. True when there is none.
bool event_wait_start_next(s32 first, u8 id);
GUEST_ROUTINE(0x80099A9C, event_wait_start_next);
/// Has somebody in a scene make one motion, and turn with it; -1 turns as last time. Motion 0 only lets him stand
/// still or go on. False when nobody has the id, and when he still makes another one.
bool character_move_request(u8 id, u16 animation, float turn);
GUEST_ROUTINE(0x8009F00C, character_move_request);

/// An enemy in play by the id that scripts give him; null when he isn't there.
Ptr<Character> event_find_active_character(s32 id);
GUEST_ROUTINE(0x800990F8, event_find_active_character);

/// Angles in scripts are degrees on the cartridge.
union AngleUnit {
    u8 bytes[16];
    Field<0, double> half_turn;
    Field<8, double> units; // in it
    float radians(double angle) const { return float(angle * half_turn / units); }
};
inline constexpr Global<0x801194B0, AngleUnit> queued_turn_unit;

} // namespace game

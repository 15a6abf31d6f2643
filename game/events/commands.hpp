/// Carries out the commands of scripts. What each one means, and what follows it, stands in the sample cartridge's
/// cartridge/scripts/command_forms.cpp, by the names that its own scripts use.
#pragma once

#include "game/events/event_archive.hpp"
#include "game/events/waits.hpp"

namespace game {

/// Returns by how many bytes the script goes on; 0: the same command again, once nothing holds the script any more.
s32 event_command_execute(Ptr<u8> command, Ptr<EventScript> script);
GUEST_ROUTINE(0x8009AA9C, event_command_execute);

s32 event_command_length(u8 command);
GUEST_ROUTINE(0x8009A82C, event_command_length);
/// How far away the next command of a kind is; -1 when the script ends or the other kind comes before.
s32 event_find_command(Ptr<u8> from, u8 wanted, u8 before);
GUEST_ROUTINE(0x8009A88C, event_find_command);
/// How far away the choice with this value begins, or the one for all others; -1: there is neither.
s32 event_switch_target(Ptr<u8> from, s16 value);
GUEST_ROUTINE(0x8009A908, event_switch_target);
s16 event_read_s16(Ptr<Ptr<u8>> place); // and moves the place on
GUEST_ROUTINE(0x8009A078, event_read_s16);

// --- single commands -------------------------------------------------------------------------------------------------

void event_wait_ms(s32 milliseconds);
GUEST_ROUTINE(0x8009A0A8, event_wait_ms);
void event_condition_latch(u8 flag); // answers with a flag; 255: whether the player has what scripts hand out
GUEST_ROUTINE(0x8009A7E8, event_condition_latch);

// Counters and timers. The game's own scripts may reach the flags by numbers above 31.
void event_counter_op(u8 counter, u8 operation, u8 value);
GUEST_ROUTINE(0x8009926C, event_counter_op);
void event_timer_control(u8 what, s32 timer);
GUEST_ROUTINE(0x8009AA34, event_timer_control);
s32 event_counter_get(u8 counter);
GUEST_ROUTINE(0x8009CBEC, event_counter_get);
s32 event_counter1_get();
GUEST_ROUTINE(0x80099164, event_counter1_get);

/// What doors and props are told, by the number that scripts have for it.
inline constexpr GlobalArray<0x8010E150, s32, 194> door_messages;

// Angles.
inline constexpr Global<0x80119570, AngleUnit> heading_unit;
inline constexpr Global<0x80119580, AngleUnit> turn_unit;
inline constexpr Global<0x801195B8, AngleUnit> orbit_unit;

inline constexpr Global<0x8010C278, u8> pause_screen_is_locked;
inline constexpr Global<0x801042B2, u8> unread_switch; // scripts set it, and nobody looks

} // namespace game

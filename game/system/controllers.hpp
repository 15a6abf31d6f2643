/// The controllers: who is connected, and what is pressed. The pads are read on each retrace; the game copies what it
/// needs.
#pragma once

#include "game/system/pad_input.hpp"
#include "game/system/serial_manager.hpp"

namespace game {

inline constexpr GlobalArray<0x801446F0, vesperin::ControllerStatus, 4> controller_statuses;
inline constexpr GlobalArray<0x80165E08, vesperin::ControllerPad, 4> pad_data;
inline constexpr Global<0x80188018, u32> standard_controller_count;
inline constexpr Global<0x80113360, Callback<void(u16 notice_or_request)>> pads_read_routine; // called after each read

inline constexpr Global<0x80113378, SerialModule> controller_module;
inline constexpr GlobalArray<0x80113364, SerialRoutine, 5> controller_routines;

/// Fills the record from the pad. What is pressed now and wasn't at the last call with the record counts as pressed.
void pad_read(Ptr<PadInput> input, s32 port);
GUEST_ROUTINE(0x800ECE70, pad_read);
/// Returns once the pads were read, or after thirty retraces when nobody reads them.
void wait_for_pads();

void controller_init();
GUEST_ROUTINE(0x800EE5B0, controller_init);
void controller_module_remove();
GUEST_ROUTINE(0x800EE684, controller_module_remove);

/// Whether the pads are read on each retrace.
void controller_reads_on();
GUEST_ROUTINE(0x800EE980, controller_reads_on);
void controller_reads_off();
GUEST_ROUTINE(0x800EE950, controller_reads_off);

void controller_query_request();
GUEST_ROUTINE(0x800EE9B0, controller_query_request);

/// The pads' data may only be touched between these.
void pad_data_lock();
GUEST_ROUTINE(0x800EE6A4, pad_data_lock);
void pad_data_unlock();
GUEST_ROUTINE(0x800EE6CC, pad_data_unlock);

// The module's routines, on the manager's thread. 0 is success.
s32 controller_read_periodic(Ptr<SerialRequest> retrace);
GUEST_ROUTINE(0x800EE744, controller_read_periodic);
s32 controller_query(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800EE6F4, controller_query);
s32 controller_read_into(Ptr<SerialRequest> request); // the request's argument is the place for the pads
GUEST_ROUTINE(0x800EE81C, controller_read_into);
s32 controller_read_now(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800EE894, controller_read_now);

} // namespace game

/// Everything that goes to controllers, controller paks and rumble paks passes through one thread. Each kind of device
/// is a module with its own requests; a request waits for its result, so nothing overlaps on the bus.
#pragma once

#include "game/system/frame_scheduler.hpp"

namespace game {

/// Begins like a Notice, so that the manager can tell retraces from requests.
union SerialRequest {
    u8 bytes[16];
    Field<0x00, u16> code; // the module's id, and in the low byte which of its routines
    Field<0x04, Ptr<GuestMessageQueue>> reply_queue;
    Field<0x08, s32> result;
    Field<0x0C, u32> argument;
};
static_assert(fits(&SerialRequest::code, &SerialRequest::reply_queue, &SerialRequest::result,
                   &SerialRequest::argument));

using SerialRoutine = Callback<s32(Ptr<SerialRequest>)>;

/// The first of the routines is called on each retrace, with the retrace notice, and keeps it from the modules behind
/// when it returns something else than 0. The others serve requests, and return the result.
union SerialModule {
    u8 bytes[12];
    Field<0x00, Ptr<SerialModule>> next;
    Field<0x04, Ptr<SerialRoutine>> routines; // up to a null; the first may be one
    Field<0x08, u16> id;
    Field<0x0A, u8> routine_count;
};
static_assert(fits(&SerialModule::next, &SerialModule::routines, &SerialModule::id, &SerialModule::routine_count));

inline constexpr Global<0x801D2C68, GuestMessageQueue> serial_event_queue;

/// Starts the manager and all its modules. Returns a bit for each controller that is connected.
u8 serial_system_init();
GUEST_ROUTINE(0x800ECE30, serial_system_init);

/// Has the manager serve a request and returns the result.
s32 serial_request(u16 code, u32 argument);
GUEST_ROUTINE(0x800EE1F8, serial_request);

void serial_manager_suspend();
GUEST_ROUTINE(0x800EE25C, serial_manager_suspend);
void serial_manager_resume();
GUEST_ROUTINE(0x800EE2C0, serial_manager_resume);

/// Does nothing when a module with this id is there already.
void serial_module_register(Ptr<SerialModule> module);
GUEST_ROUTINE(0x800EE490, serial_module_register);
void serial_module_unregister(Ptr<SerialModule> module);
GUEST_ROUTINE(0x800EE530, serial_module_unregister);

u8 serial_manager_start();
GUEST_ROUTINE(0x800EE160, serial_manager_start);
void serial_manager_thread(u32 argument);
GUEST_ROUTINE(0x800EE2E0, serial_manager_thread);

} // namespace game

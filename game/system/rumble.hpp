/// Rumble paks. A motor can only be on or off; it is switched on each retrace, so that weak rumbles are pulses.
#pragma once

#include "game/system/serial_manager.hpp"

namespace game {

enum class Motor : u8 { stopping = 1, idle = 2, running = 3, uninitialised = 4 };

/// For a port. `detecting` looks for a pak again and again.
enum RumbleMode : u8 { rumble_off = 0, rumble_on = 1, rumble_detecting = 2, rumble_suspended = 0x80 };

union RumblePort {
    static constexpr u8 answered = 2; // value of motor_found

    u8 bytes[10];
    Field<0x00, u16> strength; // 256 and more: always on
    Field<0x02, u16> retraces_left;
    Field<0x04, u16> counter; // running: of strength; stopping: of retraces; detecting: of attempts
    Field<0x06, Motor> motor;
    Field<0x07, u8> mode;
    Field<0x08, u8> pak_known; // while detecting
    Field<0x09, u8> motor_found;
};
static_assert(fits(&RumblePort::strength, &RumblePort::retraces_left, &RumblePort::counter, &RumblePort::motor,
                   &RumblePort::mode, &RumblePort::pak_known, &RumblePort::motor_found));
inline constexpr GlobalArray<0x80165548, RumblePort, 4> rumble_ports;

inline constexpr Global<0x80113310, u32> rumble_probe_period; // in retraces
inline constexpr Global<0x80113330, SerialModule> rumble_module;
inline constexpr GlobalArray<0x80113314, SerialRoutine, 7> rumble_module_routines;

void rumble_module_init();
GUEST_ROUTINE(0x800ED730, rumble_module_init);
void rumble_module_remove();
GUEST_ROUTINE(0x800ED790, rumble_module_remove);

/// Starts a rumble. 0 when it did; 3 while rumbles are suspended.
s32 rumble_start(s32 port, u16 strength, u16 retraces);
GUEST_ROUTINE(0x800EDC90, rumble_start);

/// Looks for a motor. Returns 0 when there is none.
u8 rumble_init_port(s32 port);
GUEST_ROUTINE(0x800EDCF0, rumble_init_port);
void rumble_set_mode(s32 port, u8 mode);
GUEST_ROUTINE(0x800EDD80, rumble_set_mode);

/// Has all controllers rumble, or none.
void rumble_switch(u32 on);
GUEST_ROUTINE(0x800936A8, rumble_switch);
void rumble_set_mode_of_all(u8 mode); // sets the mode of all ports
GUEST_ROUTINE(0x8004DAE8, rumble_set_mode_of_all);

/// Stops all motors, and lets none start until they are resumed.
void rumble_suspend_all();
GUEST_ROUTINE(0x800EDE80, rumble_suspend_all);
void rumble_resume_all();
GUEST_ROUTINE(0x800EDEA0, rumble_resume_all);

/// One retrace of a motor. 0 unless the pak didn't answer.
s32 rumble_motor_step(Ptr<RumblePort> state, s32 port);
GUEST_ROUTINE(0x800ED7B0, rumble_motor_step);

// The module's routines, on the manager's thread.
s32 rumble_retrace_handler(Ptr<SerialRequest> retrace);
GUEST_ROUTINE(0x800ED99C, rumble_retrace_handler);
s32 rumble_req_init(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800EDB1C, rumble_req_init);
s32 rumble_req_start(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800EDBDC, rumble_req_start);
s32 rumble_req_stop(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800EDC68, rumble_req_stop);
s32 rumble_req_suspend(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800EDB64, rumble_req_suspend);
s32 rumble_req_resume(Ptr<SerialRequest> request);
GUEST_ROUTINE(0x800EDBAC, rumble_req_resume);

} // namespace game

/*
 * Drives up to four motors by a small state machine for each port. Callers fill in arguments and
 * send them as requests to the serial manager, whose thread stores them in rumble_ports; the
 * retrace handler, on the same thread, then steps each port and talks to the pak. The mode decides
 * whether a port is stepped, probed for a pak or left alone, while the motor state decides what a
 * step does. Code outside that thread changes ports under MaskedInterrupts.
 */
#include "game/system/rumble.hpp"

#include "game/system/controller_paks.hpp"

namespace game {
namespace {

union RumblePattern {
    u8 bytes[8];
    Field<0, u16> strength;
    Field<2, u16> retraces;
    Field<6, Motor> motor;
};

union RumbleArguments {
    u8 bytes[12];
    Field<0, u8> port;
    Field<8, Ptr<RumblePattern>> pattern;
};

// The high byte selects the module and the low byte the routine in its table: 0x302 is routine 2
// of module 0x300.
enum Code : u16 { init_code = 0x301, start_code, stop_code, suspend_code, resume_code };

s32 init_motor(s32 port) { return osMotorInit_trelix(serial_event_queue, pak_devices + port, u32(port)); }

// Some paks miss a command, so the motor is told to stop more than once.
void begin_to_stop(RumblePort& state) {
    state.motor = Motor::stopping;
    state.counter = 2;
}

s32 request(Code code, Ptr<RumbleArguments> arguments) { return serial_request(code, arguments.address); }
Ptr<RumbleArguments> arguments(Ptr<SerialRequest> request) { return Ptr<RumbleArguments>(request->argument); }

} // namespace

void rumble_module_init() {
    for (u32 port = 0; port < rumble_ports.count; ++port) {
        RumblePort& state = rumble_ports[port];
        state.counter = u16(port); // so that ports are probed on different retraces
        state.motor = Motor::idle;
        state.mode = rumble_off;
    }
    serial_module_register(rumble_module);
}
void rumble_module_remove() { serial_module_unregister(rumble_module); }

// The pattern and arguments lie on the caller's stack. That works because the request returns only
// after the manager has copied them into the port. A result of 0 means that the pattern was
// stored; the motor itself moves on later retraces, if the port's mode lets it be stepped.
s32 rumble_start(s32 port, u16 strength, u16 retraces) {
    if (rumble_ports[u32(port)].mode.has(rumble_suspended)) return 3;
    const Local<RumblePattern> pattern;
    pattern->strength = strength;
    pattern->retraces = retraces;
    pattern->motor = Motor::running;
    const Local<RumbleArguments> arguments;
    arguments->port = u8(port);
    arguments->pattern = pattern;
    return request(start_code, arguments);
}

u8 rumble_init_port(s32 port) {
    const Local<RumbleArguments> arguments;
    arguments->port = u8(port);
    // The request waits for the manager's thread, so it comes before the mask; only the store is
    // covered.
    const bool found = request(init_code, arguments) == 0;
    const MaskedInterrupts masked;
    return rumble_ports[u32(port)].motor_found = found ? RumblePort::answered : 0;
}

// Refuses unknown modes, and rumble_on for a port whose motor hasn't answered, without telling the
// caller. The suspended bit is carried over, so a change of mode can't end a suspension.
void rumble_set_mode(s32 port, u8 mode) {
    const MaskedInterrupts masked;
    RumblePort& state = rumble_ports[u32(port)];
    const bool found = state.motor_found == RumblePort::answered;
    if (mode > rumble_detecting || (mode == rumble_on && !found)) return;
    // A motor found earlier is stepped at once; otherwise probing begins.
    if (mode == rumble_detecting) state.pak_known = found;
    state.mode = u8((state.mode & rumble_suspended) | mode);
}

void rumble_suspend_all() { request(suspend_code, null); }
void rumble_resume_all() { request(resume_code, null); }

// --- on the manager's thread -----------------------------------------------------------------------------------------

s32 rumble_motor_step(Ptr<RumblePort> pointer, s32 port) {
    RumblePort& state = *pointer;
    const auto turn = [=](bool on) { return osMotorAccess_trelix(pak_devices + port, on); };
    s32 error = 0;
    switch (state.motor) {
    case Motor::idle: break;
    case Motor::stopping:
        // From a counter of 2, two steps send the stop command and the third makes the motor idle.
        if (state.counter != 0) error = turn(false);
        else state.motor = Motor::idle;
        --state.counter;
        break;
    case Motor::running:
        if (state.retraces_left != 0) {
            // The strength is added up on each retrace and the motor is on when the sum passes
            // 255. With strength 64 the sums are 64, 128, 192 and 256, so it runs on every fourth
            // retrace; with 256 it runs on each.
            const u32 sum = state.counter + state.strength;
            state.counter = u16(sum & 0xFF);
            error = turn(sum > 0xFF);
        } else {
            // This stop command comes on top of the two that the stopping state sends.
            error = turn(false);
            begin_to_stop(state);
        }
        --state.retraces_left;
        break;
    // Reached after a suspension. The motor goes on to stopping even when initialising fails, so
    // it isn't initialised again on each retrace.
    case Motor::uninitialised:
        error = init_motor(port);
        if (error == 0) turn(false);
        begin_to_stop(state);
        break;
    }
    return error;
}

static void look_for_pak(RumblePort& state, s32 port) {
    // Probing takes time on the bus, so it is done only when the counter is a multiple of the
    // period.
    if (state.counter % rumble_probe_period == 0 && init_motor(port) == 0) {
        state.pak_known = 1;
        state.motor_found = RumblePort::answered;
    }
    ++state.counter;
}

s32 rumble_retrace_handler(Ptr<SerialRequest>) {
    for (s32 port = 0; port < s32(rumble_ports.count); ++port) {
        RumblePort& state = rumble_ports[u32(port)];
        const auto step = [&] { return rumble_motor_step(rumble_ports + port, port); };
        switch (state.mode) {
        case rumble_on:
            // A pak that fails in this mode turns the port off until a mode is set again; the
            // detecting mode goes back to probing instead.
            if (step() != 0) state.mode = rumble_off;
            break;
        case rumble_detecting:
            if (!state.pak_known) {
                look_for_pak(state, port);
            } else if (step() != 0) {
                state.counter = u16(port);
                state.pak_known = 0;
                state.motor_found = 0;
            }
            break;
        case rumble_on | rumble_suspended:
        case rumble_detecting | rumble_suspended:
            // Suspended ports are still stepped, since that is what carries their motors from
            // uninitialised through stopping to idle. Errors don't matter here.
            if (state.motor_found == RumblePort::answered) step();
            break;
        }
    }
    // 0 passes the retrace on to the modules behind.
    return 0;
}

s32 rumble_req_init(Ptr<SerialRequest> request) { return init_motor(arguments(request)->port); }

s32 rumble_req_start(Ptr<SerialRequest> request) {
    const Ptr<RumblePattern> pattern = arguments(request)->pattern;
    RumblePort& state = rumble_ports[arguments(request)->port];
    state.motor = pattern->motor;
    state.strength = pattern->strength;
    state.retraces_left = pattern->retraces;
    state.counter = 0;
    return 0;
}

s32 rumble_req_stop(Ptr<SerialRequest> request) {
    // Sends nothing itself: a running motor finds no retraces left on its next step and begins to
    // stop.
    rumble_ports[arguments(request)->port].retraces_left = 0;
    return 0;
}

s32 rumble_req_suspend(Ptr<SerialRequest>) {
    for (u32 port = 0; port < rumble_ports.count; ++port) {
        // Drops whatever pattern was running; the next step initialises the motor and stops it.
        rumble_ports[port].motor = Motor::uninitialised;
        rumble_ports[port].mode |= rumble_suspended;
    }
    return 0;
}

s32 rumble_req_resume(Ptr<SerialRequest>) {
    for (u32 port = 0; port < rumble_ports.count; ++port) rumble_ports[port].mode.clear(rumble_suspended);
    return 0;
}

void rumble_set_mode_of_all(u8 mode) {
    for (s32 port = 0; port < s32(rumble_ports.count); ++port) rumble_set_mode(port, mode);
}
void rumble_switch(u32 on) {
    if (on) rumble_resume_all();
    else rumble_suspend_all();
    // When switching off, ports without a motor refuse rumble_on and keep their mode; the
    // suspended bit holds either way.
    rumble_set_mode_of_all(on ? rumble_detecting : rumble_on);
}

extern const std::span<const RoutineEntry> rumble_routines{
    routines<rumble_module_init, rumble_module_remove, rumble_start, rumble_init_port, rumble_set_mode,
             rumble_set_mode_of_all, rumble_switch, rumble_suspend_all, rumble_resume_all, rumble_motor_step,
             rumble_retrace_handler, rumble_req_init, rumble_req_start, rumble_req_stop, rumble_req_suspend,
             rumble_req_resume>};

} // namespace game

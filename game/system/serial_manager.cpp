/*
 * Runs one thread that takes addresses from manager_queue, each of a retrace notice or of a
 * request, and tells them apart by the code at their start. Retraces go along the list of modules,
 * requests to the one module that their code names. A caller of serial_request sleeps on a queue
 * of its own until its result is written. The manager has to be started before requests are made,
 * because its thread creates manager_queue.
 */
#include "game/system/serial_manager.hpp"

#include "game/system/controller_paks.hpp"
#include "game/system/controllers.hpp"
#include "game/system/rumble.hpp"

namespace game {
namespace {

constexpr Global<0x801AADE0, GuestMessageQueue> manager_queue; // of requests and retraces, by their addresses
constexpr Global<0x8012C680, OSThread> manager_thread;
constexpr u32 manager_stack = 0x8012E830; // its top
constexpr GlobalArray<0x8012C660, u32, 8> event_messages;
constexpr Global<0x80113350, Ptr<SerialModule>> modules;

constexpr u16 suspend_code = 0x7F00;
constexpr u16 module_bits = 0xFF00, routine_bits = 0x00FF; // of a request's code

Ptr<SerialModule> find_module(u16 id) {
    Ptr<SerialModule> module = modules;
    while (module && module->id != id) module = module->next;
    return module;
}

void serve_retrace(Ptr<SerialRequest> retrace) {
    // Modules are asked in the order of their registration, so an earlier one can keep the bus to
    // itself for this retrace.
    for (Ptr<SerialModule> module = modules; module; module = module->next) {
        const auto handler = module->routines[0].value();
        if (handler && handler(retrace) != 0) return;
    }
}

void serve(Ptr<SerialRequest> request) {
    const u8 routine = u8(request->code & routine_bits);
    const Ptr<SerialModule> module = find_module(request->code & module_bits);
    if (!module) request->result = -1;
    else if (routine < module->routine_count) request->result = module->routines[routine](request);
    // The reply comes last: once woken, the caller reads the result and may give up the stack that
    // holds the request.
    if (request->reply_queue) send(request->reply_queue, 0);
}

} // namespace

u8 serial_system_init() {
    const u8 connected = serial_manager_start();
    controller_init();
    pak_module_init();
    rumble_module_init();
    return connected;
}

u8 serial_manager_start() {
    // The queue and its event come first, because osContInit waits on them for the serial
    // interface.
    osCreateMesgQueue_trelix(serial_event_queue, event_messages, event_messages.count);
    osSetEventMesg_trelix(vesperin::event_si, serial_event_queue, 0);

    const Local<u8> connected;
    const Local<vesperin::ControllerStatus, 4> statuses;
    osContInit_trelix(serial_event_queue, connected, statuses);
    launch_thread(manager_thread, 6, address_of<serial_manager_thread>, 0, manager_stack, 115);
    return *connected;
}

void serial_manager_thread(u32) {
    const Local<u32, 8> messages;
    osCreateMesgQueue_trelix(manager_queue, messages, 8);
    const Local<SchedulerClient> client;
    scheduler_add_client(client, manager_queue, Notice::retrace);
    for (;;) {
        const Ptr<SerialRequest> request(receive(manager_queue));
        switch (request->code) {
        case Notice::retrace: serve_retrace(request); break;
        case suspend_code:
            // Replies before stopping, or the caller would sleep until somebody resumed the
            // thread.
            send(request->reply_queue, 0);
            // Without the mask, retrace notices would pile up in a queue of eight that nobody
            // reads while the thread is stopped.
            scheduler_set_client_mask(client, 0);
            // Null stops the calling thread itself. It goes on from here when
            // serial_manager_resume starts it again.
            osStopThread_trelix(null);
            scheduler_set_client_mask(client, Notice::retrace);
            break;
        default: serve(request);
        }
    }
}

// Must not be called from a module's routine: the manager's thread would then wait for a reply
// that only it can send.
s32 serial_request(u16 code, u32 argument) {
    const LocalQueue<1> reply;
    const Local<SerialRequest> request;
    request->code = code;
    request->argument = argument;
    request->reply_queue = reply;
    send(manager_queue, Ptr<SerialRequest>(request).address);
    receive(reply);
    return request->result;
}

void serial_manager_suspend() { serial_request(suspend_code, 0); }
void serial_manager_resume() { osStartThread_trelix(manager_thread); }

void serial_module_register(Ptr<SerialModule> module) {
    if (find_module(module->id)) return;
    // Counting starts behind the retrace handler, which may be null. A table of null, two routines
    // and null gives 3, so routine numbers 1 and 2 are served.
    u8 count = 1;
    while (module->routines[count]) ++count;

    const MaskedInterrupts masked;
    // Appending keeps the order in which modules see retraces.
    Ptr<SerialModule> last = modules;
    while (last && last->next) last = last->next;
    if (last) last->next = module;
    else modules = module;
    module->next = null;
    module->routine_count = count;
}

void serial_module_unregister(Ptr<SerialModule> module) {
    const MaskedInterrupts masked;
    unlink(modules, module);
}

extern const std::span<const RoutineEntry> serial_manager_routines{
    routines<serial_system_init, serial_manager_start, serial_manager_thread, serial_request,
             serial_manager_suspend, serial_manager_resume, serial_module_register, serial_module_unregister>};

} // namespace game

/*
 * Reads the pads through the serial manager and hands the results to the game's threads. The
 * periodic read and the read on request fill pad_data on the manager's thread; pad_read copies
 * from there, and the one-message queue pad_lock keeps the two apart. A second queue, read_done,
 * tells wait_for_pads that a periodic read is over. controller_init creates both queues before it
 * registers the module whose routines use them.
 */
#include "game/system/controllers.hpp"

#include "game/system/bytes.hpp"
#include "game/system/frame_scheduler.hpp"

namespace game {
namespace {

constexpr Global<0x801446EC, u32> reads_off;

constexpr Global<0x801390F8, GuestMessageQueue> read_done; // holds a message after each periodic read
constexpr Global<0x8012E830, u32> read_done_message;
constexpr Global<0x801D41B0, GuestMessageQueue> pad_lock; // full while somebody has it
constexpr Global<0x8012E834, u32> pad_lock_message;

constexpr u16 query_code = 0x103;

void forget_last_read() { osRecvMesg_trelix(read_done, null, vesperin::dont_block); }

/// A read on behalf of a retrace is given up when reads are turned off before the pads answer.
s32 read_pads(Ptr<vesperin::ControllerPad> to, bool periodic = false) {
    // Leaves before the wait: a read that didn't start brings no event to wait for.
    if (const s32 error = osContStartReadData_trelix()) return error;
    receive(serial_event_queue);
    if (periodic && reads_off.has(1)) return 0;
    pad_data_lock();
    osContGetReadData_trelix(to);
    pad_data_unlock();
    return 0;
}

} // namespace

void controller_init() {
    controller_reads_on();
    osCreateMesgQueue_trelix(read_done, read_done_message, 1);
    osCreateMesgQueue_trelix(pad_lock, pad_lock_message, 1);
    serial_module_register(controller_module);
    controller_query_request();

    // Bits 3 to 7 and 13 to 15 don't matter: type 0x000D still gives 5 and counts, while 0x0105
    // keeps its bit 8 and doesn't.
    constexpr u16 kind_bits = 0x1F07, standard_controller = 5;
    standard_controller_count = 0;
    for (u32 port = 0; port < controller_statuses.count; ++port) {
        const vesperin::ControllerStatus& status = controller_statuses[port];
        if (status.error == 0 && (status.type & kind_bits) == standard_controller) ++standard_controller_count;
    }
}

void controller_module_remove() { serial_module_unregister(controller_module); }

void controller_reads_on() {
    const MaskedInterrupts masked;
    reads_off = 0;
}
void controller_reads_off() {
    const MaskedInterrupts masked;
    reads_off = 1;
}

void controller_query_request() { serial_request(query_code, 0); }

// Sending to the full queue waits, so a thread that already has the lock mustn't take it again.
void pad_data_lock() { send(pad_lock, 0); }
void pad_data_unlock() { receive(pad_lock); }

void pad_read(Ptr<PadInput> input, s32 port) {
    // Taken before the copy overwrites it. With 0x8000 held before and 0x9000 now, pressed becomes
    // 0x1000.
    const u16 held_before = input->held;
    pad_data_lock();
    move_bytes((pad_data + port).as<u8>(), input.as<u8>(), sizeof(vesperin::ControllerPad));
    input->pressed = input->held & ~held_before;
    pad_data_unlock();
}

void wait_for_pads() {
    constexpr u32 patience = 30; // in retraces; mods may have their own way to read pads, which tells nobody
    const u32 start = retrace_count;
    // Taking the message uses it up, so the next call waits for another read. The unsigned
    // difference stays right when the count wraps: from 0xFFFFFFF0 to 0xE it is 30.
    while (osRecvMesg_trelix(read_done, null, vesperin::dont_block) != 0 && retrace_count - start < patience)
        vesperin::yield_self();
}

// --- on the manager's thread -----------------------------------------------------------------------------------------

s32 controller_read_periodic(Ptr<SerialRequest> retrace) {
    if (reads_off != 0) return 0;
    forget_last_read();
    // The result isn't looked at: after a failed read, too, the routine is called and
    // wait_for_pads released.
    read_pads(pad_data, true);
    if (pads_read_routine) pads_read_routine(retrace->code);
    osSendMesg_trelix(read_done, 0, vesperin::dont_block);
    return 0;
}

s32 controller_query(Ptr<SerialRequest>) {
    if (const s32 error = osContStartQuery_trelix()) return error;
    receive(serial_event_queue);
    osContGetQuery_trelix(controller_statuses);
    return 0;
}

s32 controller_read_into(Ptr<SerialRequest> request) {
    // Not periodic, so this read goes through even while the reads on retraces are off.
    return read_pads(Ptr<vesperin::ControllerPad>(request->argument));
}

s32 controller_read_now(Ptr<SerialRequest> request) {
    // No new message follows here, so a later wait_for_pads waits for the next periodic read.
    forget_last_read();
    if (const s32 error = read_pads(pad_data)) return error;
    if (pads_read_routine) pads_read_routine(request->code);
    return 0;
}

extern const std::span<const RoutineEntry> controller_manager_routines{
    routines<controller_init, controller_module_remove, controller_reads_on, controller_reads_off,
             controller_query_request, pad_data_lock, pad_data_unlock, pad_read, controller_read_periodic,
             controller_query, controller_read_into, controller_read_now>};

} // namespace game

/*
 * Carries 32-bit messages between guest threads through ring buffers in guest memory, and brings
 * in those that host threads send. A host thread only appends to a pending list under a mutex;
 * guest threads move that list into the queues when they send, receive or idle. The queues
 * themselves need no lock, since guest threads take turns. A message that finds its queue full is
 * dropped or, if marked for it, kept at the end of the list until a queue may have room or a new
 * message comes. Device events look up their queue in a table, then go the same way.
 */
#include "vesperin/messages.hpp"

#include "vesperin/runtime.hpp"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <vector>

namespace vesperin {

namespace {

struct ExternalMessage {
    Ptr<GuestMessageQueue> queue;
    u32 message;
    bool jam;
    bool requeue;
};

// The mutex guards pending. in_vain is atomic because guest threads reset it without the mutex
// when they take a message or set up a queue.
struct ExternalMessages {
    std::mutex mutex;
    std::condition_variable arrived;
    std::vector<ExternalMessage> pending;
    std::atomic<size_t> in_vain = 0; // so many at the end found their queue full, and no queue has got room since
};
ExternalMessages& external = *new ExternalMessages; // never destroyed: host threads send until the process has ended

std::array<bool, 7> requeue_by_source{};

// --- queues, only touched by the guest thread whose turn it is -------------------------------------------------------

bool mesg_queue_push(Ptr<GuestMessageQueue> queue, u32 message, bool jam, bool may_block) {
    // A loop, since another thread may take the room before a woken sender gets its turn. A queue
    // of capacity 0 counts as full, so the modulo below never divides by 0.
    while (queue->count >= queue->capacity) {
        if (!may_block) return false;
        block_on(queue->senders);
    }
    const s32 capacity = queue->capacity;
    // With capacity 4 and first 0, a jammed message goes to slot 3, which becomes the first. An
    // ordinary one, with first 3 and count 2, goes to slot (3 + 2) % 4 = 1.
    if (jam) queue->first = (queue->first + capacity - 1) % capacity;
    queue->messages[jam ? queue->first : (queue->first + queue->count) % capacity] = message;
    ++queue->count;
    wake_first(queue->receivers);
    return true;
}

bool mesg_queue_pop(Ptr<GuestMessageQueue> queue, Ptr<u32> message, bool may_block) {
    while (queue->count == 0) {
        if (!may_block) return false;
        block_on(queue->receivers);
    }
    if (message) *message = queue->messages[queue->first];
    queue->first = (queue->first + 1) % queue->capacity;
    --queue->count;
    external.in_vain = 0;
    wake_first(queue->senders);
    return true;
}

// --- delivery of external messages -----------------------------------------------------------------------------------

void end_if_quitting() {
    if (quitting()) throw thread_terminated();
}

/// False when the message is to be offered again.
bool deliver(const ExternalMessage& m) {
    // A null queue counts as done, and so does a full one unless requeue is set: the message is
    // then lost.
    return !m.queue || mesg_queue_push(m.queue, m.message, m.jam, false) || !m.requeue;
}

bool has_untried() { return external.pending.size() > external.in_vain; }

void dequeue_external_messages() {
    end_if_quitting();
    std::vector<ExternalMessage> messages;
    {
        const std::lock_guard lock(external.mutex);
        if (!has_untried()) return;
        // Taken out whole, so that host threads can go on sending while delivery runs without the
        // lock.
        messages.swap(external.pending);
    }
    std::erase_if(messages, deliver);
    if (messages.empty()) return;
    const std::lock_guard lock(external.mutex);
    // Goes behind what came in meanwhile. With a and b refused and c new, the list is c, a, b and
    // in_vain is 2, so c still counts as untried and stands in front, where deliver_first takes
    // it.
    external.pending.insert(external.pending.end(), messages.begin(), messages.end());
    external.in_vain = messages.size();
}

void deliver_first(std::unique_lock<std::mutex> lock) {
    const ExternalMessage message = external.pending.front();
    external.pending.erase(external.pending.begin());
    lock.unlock();
    if (deliver(message)) return;
    lock.lock();
    external.pending.push_back(message);
    ++external.in_vain;
}

s32 send(Ptr<GuestMessageQueue> queue, u32 message, bool jam, s32 flags) {
    if (!is_game_thread()) {
        // The 0 only means that the message is pending. With requeue false it is dropped later if
        // the queue is full then.
        enqueue_external_message(queue, message, jam, false);
        return 0;
    }
    dequeue_external_messages();
    const bool sent = mesg_queue_push(queue, message, jam, flags == block);
    check_running_queue();
    return sent ? 0 : -1;
}

} // namespace

void create_queue(Ptr<GuestMessageQueue> queue, Ptr<u32> messages, s32 capacity) {
    queue->receivers[0] = null;
    queue->senders[0] = null;
    queue->count = 0;
    queue->first = 0;
    queue->capacity = capacity;
    queue->messages = messages;
    external.in_vain = 0;
}

s32 send_message(Ptr<GuestMessageQueue> queue, u32 message, s32 flags) { return send(queue, message, false, flags); }
s32 jam_message(Ptr<GuestMessageQueue> queue, u32 message, s32 flags) { return send(queue, message, true, flags); }

s32 recv_message(Ptr<GuestMessageQueue> queue, Ptr<u32> message, s32 flags) {
    dequeue_external_messages();
    const bool received = mesg_queue_pop(queue, message, flags == block);
    check_running_queue();
    return received ? 0 : -1;
}

// --- from host threads -----------------------------------------------------------------------------------------------

void set_message_queue_control(const std::array<bool, 7>& requeue) { requeue_by_source = requeue; }

void enqueue_external_message(Ptr<GuestMessageQueue> queue, u32 message, bool jam, bool requeue) {
    {
        const std::lock_guard lock(external.mutex);
        external.pending.push_back({queue, message, jam, requeue});
        // Without this, a new message could get stuck. With a refused and in_vain 1, adding b
        // gives a, b; a is refused again and moves back, in_vain becomes 2, and b would pass for
        // tried.
        external.in_vain = 0;
    }
    external.arrived.notify_one();
}

void enqueue_external_message_src(Ptr<GuestMessageQueue> queue, u32 message, bool jam, MessageSource source) {
    enqueue_external_message(queue, message, jam, requeue_by_source[size_t(source)]);
}

// --- events ----------------------------------------------------------------------------------------------------------

namespace {

struct Event {
    Ptr<GuestMessageQueue> queue;
    u32 message;
};
std::mutex events_mutex;
std::array<Event, 10> events{};

void post_event(u32 event, MessageSource source) {
    const std::lock_guard lock(events_mutex);
    // Takes external.mutex while holding events_mutex. Code that needs both must keep this order,
    // or two threads can deadlock.
    const auto [queue, message] = events[event];
    if (queue) enqueue_external_message_src(queue, message, false, source);
}

} // namespace

void set_event_message(u32 event, Ptr<GuestMessageQueue> queue, u32 message) {
    const std::lock_guard lock(events_mutex);
    if (event < events.size()) events[event] = {queue, message};
}

void post_sp_event() { post_event(event_sp, MessageSource::sp); }
void post_si_event() { post_event(event_si, MessageSource::si); }
void post_ai_event() { post_event(event_ai, MessageSource::ai); }
void post_dp_event() { post_event(event_dp, MessageSource::dp); }

// --- for idle guest threads ------------------------------------------------------------------------------------------

void wait_for_external_message() {
    end_if_quitting();
    std::unique_lock lock(external.mutex);
    // Messages already refused don't end the wait: offering them again before a queue has room
    // would only make the idle thread spin.
    external.arrived.wait(lock, has_untried);
    deliver_first(std::move(lock));
}

void wait_for_external_message_timed(u32 milliseconds) {
    end_if_quitting();
    std::unique_lock lock(external.mutex);
    if (external.arrived.wait_for(lock, std::chrono::milliseconds(milliseconds), has_untried))
        deliver_first(std::move(lock));
}

} // namespace vesperin

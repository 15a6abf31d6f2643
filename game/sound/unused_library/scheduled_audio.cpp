/*
 * Hands audio tasks to a task scheduler and waits for its answers. audio_set_scheduler has to come
 * first, then audio_sched_join, which makes the client whose two queues the other routines wait
 * on: one for retraces, one for finished tasks.
 */
#include "game/sound/unused_library/scheduled_audio.hpp"

namespace game {
namespace {
union AudioClient {
    static constexpr s32 capacity = 4;
    u8 bytes[88];
    Inner<0x00, TaskClient> client;
    Inner<0x08, GuestMessageQueue> retraces;
    Array<0x20, u32, capacity> retrace_messages;
    Inner<0x30, GuestMessageQueue> replies;
    Array<0x48, u32, capacity> reply_messages;
};
static_assert(fits(&AudioClient::client, &AudioClient::retraces, &AudioClient::retrace_messages, &AudioClient::replies,
                   &AudioClient::reply_messages));
constexpr u32 boot_code = 0x800FEA60;
constexpr Global<0x80122190, Ptr<TaskScheduler>> scheduler;
constexpr Global<0x80122194, Ptr<AudioClient>> scheduler_client;
} // namespace

void audio_set_scheduler(Ptr<TaskScheduler> new_scheduler) { scheduler = new_scheduler; }

void audio_sched_join() {
    // The queues are used long after this call, so they live on the sound heap and not on the
    // stack.
    const auto client = allocate<AudioClient>(sound_heap);
    scheduler_client = client;
    osCreateMesgQueue_trelix(client->retraces, client->retrace_messages, AudioClient::capacity);
    osCreateMesgQueue_trelix(client->replies, client->reply_messages, AudioClient::capacity);
    task_scheduler_add_client(scheduler, client->client, client->retraces);
}

void audio_wait_retrace() {
    const Ptr<GuestMessageQueue> retraces = scheduler_client->retraces;
    // A message is the address of a value that tells its kind. Other kinds are taken and dropped.
    while (*Ptr<u16>(receive(retraces)) != TaskScheduler::retrace) {
    }
    // Empties the queue without waiting, so that retraces which piled up do not let the next call
    // return at once.
    while (osRecvMesg_trelix(retraces, null, vesperin::dont_block) == 0) {
    }
}

void audio_run_task(Ptr<AudioTask> request) {
    const Local<ScheduledTask> scheduled;
    scheduled->flags = ScheduledTask::one_after_the_other;
    vesperin::OSTask& task = *scheduled->task;
    task.type = vesperin::OSTask::audio;
    task.boot_code = boot_code;
    // The boot code is taken to reach up to the microcode, which therefore has to lie behind it.
    task.boot_code_size = request->microcode - boot_code;
    task.microcode = request->microcode;
    task.microcode_size = 0x1000;
    task.microcode_data = request->microcode_data;
    task.microcode_data_size = 0x800;
    task.data = request->list.value().address;
    task.data_size = request->size;
    scheduled->done_queue = scheduler_client->replies;
    send(task_scheduler_command_queue(scheduler), Ptr<ScheduledTask>(scheduled).address);
    // The task is a local that the scheduler knows by address, so this must not return before the
    // reply.
    receive(scheduler_client->replies);
}

extern const std::span<const RoutineEntry> scheduled_audio_routines{
    routines<audio_set_scheduler, audio_sched_join, audio_wait_retrace, audio_run_task>};

} // namespace game

/*
 * Makes the sound in a thread of its own and brings the samples for it from the cartridge. In each
 * frame the thread has the synthesizer write a command list, runs it as a task and hands the
 * result to the audio interface, going round three output buffers. While the list is made,
 * dma_fetch finds sample data in a cache of buffers or starts a transfer. Everything is allocated
 * from sound_heap, so audio_heap_setup has to come before audio_mgr_create, which starts the
 * thread as its last act.
 */
#include "game/sound/audio_manager.hpp"

#include "game/hooks.hpp"
#include "game/sound/output_filter.hpp"
#include "game/sound/requests.hpp"
#include "game/sound/synthesizer/frame.hpp"
#include "guest/errors.hpp"

#include <algorithm>

namespace game {
namespace {

/// A request of a transfer, with room for what the OS keeps behind it.
union FetchRequest {
    u8 bytes[24];
    Inner<0x00, CartridgeRequest> request;
};

// The buffers are in two lists. The one in use is linked both ways and sorted by start, which lets
// a search stop early; the free one is a stack. There are as many requests and messages as
// buffers.
union FetchCache {
    u8 bytes[0x3C];
    Field<0x00, Ptr<FetchBuffer>> in_use; // by start
    Field<0x04, Ptr<FetchBuffer>> free;
    Field<0x0C, Ptr<FetchRequest>> requests;
    Field<0x10, Ptr<u32>> messages;
    Field<0x14, s32> buffer_size;
    Field<0x18, s32> request_count; // in this frame
    Field<0x1C, Ptr<u8>> silence;   // what is heard when no buffer is left
    Inner<0x20, GuestMessageQueue> replies;
    Field<0x38, Ptr<CartridgeHandle>> cartridge;
};
static_assert(fits(&FetchCache::in_use, &FetchCache::free, &FetchCache::requests, &FetchCache::messages,
                   &FetchCache::buffer_size, &FetchCache::request_count, &FetchCache::silence, &FetchCache::replies,
                   &FetchCache::cartridge));
constexpr Global<0x80122150, FetchCache> fetch_cache;

union OutputBuffer {
    u8 bytes[8];
    Field<0x00, Ptr<s16>> samples;
    Field<0x04, s32> count;
};
constexpr s32 output_buffer_count = 3; // one that plays, one that waits, one that is being made
constexpr Global<0x80122354, Ptr<OutputBuffer>> output_buffers;

constexpr Global<0x8012218C, u32> size_may_change;
constexpr Global<0x801221A0, OSThread> thread;
constexpr Global<0x80122350, Ptr<u8>> thread_stack;
constexpr Global<0x80122358, Ptr<AudioCommand>> command_list;
constexpr Global<0x801BFB90, Synthesizer> synthesizer_record;

constexpr u32 audio_microcode = 0x800FF950, audio_microcode_data = 0x80114DE0;

template <class T> Ptr<T> allocate(s32 count = 1) { return game::allocate<T>(sound_heap, count); }

} // namespace

// --- memory ----------------------------------------------------------------------------------------------------------

void audio_heap_setup(Ptr<u8> block, s32 length) {
    // dma_cache_new leaves the data pointers of its buffers and the bytes of silence as it gets
    // them, and take_buffer reads a null pointer as no memory yet. So the heap has to start as
    // zeros.
    audio_memset(block, 0, length);
    audio_heap_init(sound_heap, block, length);
}
Ptr<AudioHeap> audio_heap() { return sound_heap; }
Ptr<u8> audio_alloc(s32 bytes) { return allocate<u8>(bytes); }
s32 audio_heap_used() { return sound_heap->current - sound_heap->base; }

void audio_memset(Ptr<u8> to, u8 value, s32 count) {
    if (count > 0) fill_memory(to.address, value, u32(count));
}
// The source comes first here, the other way round from the C function. A negative count does
// nothing, where -1 as a u32 would be over four billion bytes.
void audio_memmove(Ptr<u8> from, Ptr<u8> to, s32 count) {
    if (count > 0) copy_memory(to.address, from.address, u32(count));
}

// --- sound data from the cartridge -----------------------------------------------------------------------------------

static void add_free(Ptr<FetchBuffer> buffer) {
    buffer->previous = null;
    buffer->next = fetch_cache->free;
    if (buffer->next) buffer->next->previous = buffer;
    fetch_cache->free = buffer;
}

Callback<FetchSetup> dma_cache_new(s32 buffer_count, s32 buffer_size) {
    const FetchCache& cache = *fetch_cache;
    // Twice what the caller asks for, since a buffer is kept for a frame after its last use. For
    // 20 there are 40 buffers, and the reply queue has room for 40 transfers in a frame.
    const s32 request_count = 2 * buffer_count;
    cache.cartridge = osCartRomInit_trelix();
    cache.requests = allocate<FetchRequest>(request_count);
    cache.messages = allocate<u32>(request_count);
    osCreateMesgQueue_trelix(cache.replies, cache.messages, request_count);
    cache.buffer_size = buffer_size;
    cache.request_count = 0;
    cache.silence = allocate<u8>(buffer_size);
    cache.in_use = null;
    cache.free = null;
    const auto buffers = allocate<FetchBuffer>(request_count);
    for (s32 i = 0; i < request_count; ++i) add_free(buffers + i);
    return callback<dma_setup>;
}

Callback<FetchRoutine> dma_setup(Ptr<u32>) { return callback<dma_fetch>; }

/// Data whose address begins with 0xFF lies in the second cartridge.
static bool is_in_second_cartridge(u32 data) { return data >> 24 == 0xFF; }
static u32 cartridge_place(u32 data) { return is_in_second_cartridge(data) ? (data & 0xFFFFFF) + 0x140000 : data; }
static bool is_in_memory(u32 data) { return !is_in_second_cartridge(data) && sound_flags.has(samples_in_memory); }

u32 dma_fetch(u32 data, s32 bytes, u32) {
    if (is_in_memory(data)) return audio::physical(Ptr<u8>(data));
    const Ptr<FetchBuffer> buffer = dma_cache_lookup(data, bytes);
    if (!buffer) return audio::physical(fetch_cache->silence.value());
    // A buffer starts at an even place at or before the data, so the distance is added back: data
    // at 0x1235 in a buffer from 0x1234 is 1 byte in. The transfer may only have been started by
    // now.
    return audio::physical(buffer->data + s32(cartridge_place(data) - buffer->start));
}

static void remove(Ptr<FetchBuffer> buffer) {
    if (buffer->previous) buffer->previous->next = buffer->next;
    else fetch_cache->in_use = buffer->next;
    if (buffer->next) buffer->next->previous = buffer->previous;
}

/// A free buffer, else one that only the last frame has needed. A buffer gets its memory when it is first taken, so
/// that sound banks and echoes have what they need before.
static Ptr<FetchBuffer> take_buffer() {
    const FetchCache& cache = *fetch_cache;
    // Requests are used once in a frame and each has one place in the reply queue. Going on here
    // would write past both.
    if (cache.request_count == cache.replies->capacity) return null;
    if (const Ptr<FetchBuffer> buffer = cache.free) {
        if (!buffer->data) buffer->data = allocate<u8>(cache.buffer_size);
        // When the heap is full the buffer stays in the free list, and the search goes on among
        // those in use.
        if (buffer->data) {
            cache.free = buffer->next;
            return buffer;
        }
    }
    for (Ptr<FetchBuffer> buffer = cache.in_use; buffer; buffer = buffer->next) {
        // A lookup sets 2 and dma_cache_age takes 1 off, so 2 means needed in this frame and 1
        // means needed in the last one. Those with 2 may already be named in the command list and
        // mustn't be overwritten.
        if (buffer->frames_to_live > 1) continue;
        remove(buffer);
        return buffer;
    }
    return null;
}

static void add_in_use(Ptr<FetchBuffer> buffer) {
    // Goes to the first buffer that doesn't start lower and puts the new one before it.
    // dma_cache_lookup relies on this order when it stops.
    Ptr<FetchBuffer> previous, next = fetch_cache->in_use;
    while (next && next->start < buffer->start) previous = std::exchange(next, next->next);
    buffer->previous = previous;
    buffer->next = next;
    if (previous) previous->next = buffer;
    else fetch_cache->in_use = buffer;
    if (next) next->previous = buffer;
}

static void read(Ptr<FetchBuffer> buffer, Ptr<CartridgeHandle> cartridge) {
    const FetchCache& cache = *fetch_cache;
    const CartridgeRequest& request = *cache.requests[cache.request_count++].request;
    request.priority = 0;
    request.queue = cache.replies;
    request.ram = buffer->data.value().address;
    request.device_address = buffer->start;
    // Reads a whole buffer however few bytes were asked for, so that lookups a little further on
    // find their data here.
    request.size = u32(cache.buffer_size);
    osEPiStartDma_trelix(cartridge, pointer_to(request), trelix::DmaDirection::read);
}

Ptr<FetchBuffer> dma_cache_lookup(u32 data, s32 bytes) {
    if (is_in_memory(data)) return null;
    const FetchCache& cache = *fetch_cache;
    const u32 start = cartridge_place(data);
    for (Ptr<FetchBuffer> buffer = cache.in_use; buffer && buffer->start <= start; buffer = buffer->next) {
        // The end has to fit as well. In a buffer of 0x400 bytes from 0x1000, 0x80 bytes at 0x1380
        // just fit, but 0x90 would end at 0x410, so the search goes on with buffers that start
        // later.
        if (start - buffer->start + u32(bytes) > u32(cache.buffer_size)) continue;
        buffer->frames_to_live = 2;
        return buffer;
    }

    const Ptr<FetchBuffer> buffer = take_buffer();
    if (!buffer) return null;
    // Cartridge transfers need an even address. dma_fetch adds the odd byte again.
    buffer->start = start & ~1u;
    buffer->frames_to_live = 2;
    add_in_use(buffer);
    const bool use_second = is_in_second_cartridge(data) && second_cartridge;
    read(buffer, use_second ? second_cartridge.value() : cache.cartridge.value());
    return buffer;
}

void dma_cache_age() {
    const FetchCache& cache = *fetch_cache;
    // Takes one reply for each request of the last frame, without waiting, and brings the count
    // back to 0 so that the requests can be used anew.
    for (; cache.request_count > 0; --cache.request_count) osRecvMesg_trelix(cache.replies, null, vesperin::dont_block);
    for (Ptr<FetchBuffer> next, buffer = cache.in_use; buffer; buffer = next) {
        // Read before add_free, which links the buffer into the other list.
        next = buffer->next;
        if (--buffer->frames_to_live > 0) continue;
        remove(buffer);
        add_free(buffer);
    }
}

// --- the manager -----------------------------------------------------------------------------------------------------

s32 audio_set_frame_sizes(s32 retraces, u32 output_rate, u32 video_rate, s32 target_percentage) {
    if (video_rate == 0) do_break(address_of<audio_set_frame_sizes>);
    // Rounds up: 32000 samples a second at 60 retraces a second is 533.3 for one retrace, so 534.
    const s32 samples = s32((video_rate + output_rate * u32(retraces) - 1) / video_rate);
    // Whole sub frames, and one more than fits. If a sub frame had 160 samples, 534 would give 640
    // as usual, 480 as smaller and 800 as larger. A target of 250 percent would then be 1600.
    frame_sizes->usual = samples / sub_frame_samples * sub_frame_samples + sub_frame_samples;
    frame_sizes->smaller = frame_sizes->usual - sub_frame_samples;
    frame_sizes->larger = frame_sizes->usual + sub_frame_samples;
    frame_sizes->target = frame_sizes->usual * target_percentage / 100;
    return frame_sizes->target + frame_sizes->usual + sub_frame_samples;
}

s32 audio_next_frame_size(s32 waiting) {
    const FrameSizes& sizes = *frame_sizes;
    const bool too_many = waiting > sizes.target + sub_frame_samples, too_few = waiting < sizes.target;
    // Aims at a band one sub frame wide above the target. With a target of 1600 and sub frames of
    // 160, 1500 waiting gives a larger frame, 1700 the usual one and 1800 a smaller one. After a
    // correction the next frame has the usual size whatever waits.
    if ((too_many || too_few) && size_may_change) {
        size_may_change = 0; // the next frame shows what this one does
        return too_many ? sizes.smaller : sizes.larger;
    }
    size_may_change = 1;
    return sizes.usual;
}

void audio_mgr_create(Ptr<SoundConfig> config, s32 video_rate, EffectKind effect) {
    constexpr s32 stack_size = 0x2000, thread_id = 3;
    constexpr s32 target_percentage = 250; // as much as a busy host may be late by
    const Local<SynthConfig> synth_config;
    synth_config->set_up_fetch = dma_cache_new(config->fetch_buffers, config->fetch_size);
    // The audio interface can't meet every rate exactly and returns the one it really uses. The
    // frame sizes further down are worked out from that.
    synth_config->output_rate = s32(osAiSetFrequency_trelix(config->output_rate));
    synth_config->voice_count = config->voice_count;
    synth_config->event_count = config->event_count;
    synth_config->heap = sound_heap;
    synth_config->effect = effect;
    synth_init(synthesizer_record, synth_config);
    synthesizer->list_capacity = config->longest_list;

    audio_set_frame_sizes(config->retraces, u32(synthesizer->output_rate), u32(video_rate), target_percentage);
    command_list = allocate<AudioCommand>(config->longest_list);
    output_buffers = allocate<OutputBuffer>(output_buffer_count);
    // Two values for each sample, left and right, and room for the largest frame, so any size from
    // audio_next_frame_size fits. The sizes have to be set before.
    for (s32 i = 0; i < output_buffer_count; ++i) output_buffers[i].samples = allocate<s16>(2 * frame_sizes->larger);
    size_may_change = 1;

    thread_stack = allocate<u8>(stack_size);
    // The stack grows downwards, so the thread gets its upper end. It is started last because it
    // uses the command list, the buffers and the sizes at once.
    launch_thread(thread, thread_id, address_of<audio_thread>, 0, thread_stack.value().address + stack_size,
                  config->priority);
}

static void play(const OutputBuffer& buffer) {
    constexpr u32 frame_size = 4;
    sound_output_filter(buffer.samples, buffer.count);
    osAiSetNextBuffer_trelix(buffer.samples, frame_size * u32(buffer.count));
}

/// Has the samples made and returns when they are there. False when there is nothing to hear.
static bool make(const OutputBuffer& buffer) {
    const Local<s32> command_count;
    const Ptr<AudioCommand> list = command_list;
    const Ptr<AudioCommand> end =
        audio_frame(list, command_count, audio::physical(buffer.samples.value()), buffer.count);
    if (*command_count == 0) return false;

    const Local<AudioTask> task;
    task->list = list;
    task->size = (end.address - list.address) & ~7u;
    task->microcode = audio_microcode;
    task->microcode_data = audio_microcode_data;
    audio_callbacks->run_task(task);
    return true;
}

/// Whether so much waits to be played that a frame can be left out. Two buffers are enough for the audio interface, but
/// they wouldn't last when a busy host lets this thread wait.
static bool is_enough(s32 waiting) {
    constexpr u32 busy = 0x80000000;
    // This limit lies one sub frame above the one at which audio_next_frame_size makes frames
    // smaller, so leaving a frame out is the last resort.
    return hooks.get_audio_status() & busy && waiting >= frame_sizes->target + 2 * sub_frame_samples;
}

void audio_thread(u32) {
    audio_callbacks->set_up();
    for (s32 next = 0;;) {
        audio_callbacks->wait_for_frame();
        sound_frame_tick();
        const s32 waiting = s32(osAiGetLength_trelix() / 4);
        if (is_enough(waiting)) continue;
        // Has to come before make, whose fetches need free requests and buffers. A frame that is
        // left out doesn't age the cache.
        dma_cache_age();
        const OutputBuffer& buffer = output_buffers[next];
        buffer.count = audio_next_frame_size(waiting);
        if (make(buffer)) play(buffer);
        next = (next + 1) % output_buffer_count;
    }
}
void audio_thread_exit() { do_break(address_of<audio_thread_exit>); }

extern const std::span<const RoutineEntry> audio_manager_routines{
    routines<audio_mgr_create, audio_thread, audio_thread_exit, audio_set_frame_sizes, audio_next_frame_size,
             audio_heap_setup, audio_heap, audio_alloc, audio_heap_used, audio_memset, audio_memmove, dma_cache_new,
             dma_setup, dma_fetch, dma_cache_lookup, dma_cache_age>};

} // namespace game

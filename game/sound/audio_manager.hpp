/// The audio manager: owns the memory of all sound, and a thread that has the synthesizer write a command list for each
/// frame, has the signal processor run it, and hands the samples of the frame before to the audio interface.
#pragma once

#include "game/sound/synthesizer/synthesizer.hpp"
#include "game/system/os_shorthand.hpp"
#include "libtrelix/cartridge.hpp"

namespace game {

/// How the game wants its sound. The driver and the audio manager each read their part.
union SoundConfig {
    u8 bytes[68];
    Field<0x00, u32> flags;
    Field<0x04, s32> voice_count;
    Field<0x08, u32> frame_hook;
    Field<0x0C, s32> priority; // of the driver's voices and of the audio thread
    Field<0x10, Ptr<u8>> heap;
    Field<0x14, s32> heap_length;
    Field<0x18, u32> bank;
    Field<0x1C, CartridgeOffset> samples; // the bank's
    Field<0x20, u32> effect_table;
    Field<0x24, s32> ring_entries;
    Field<0x28, s32> event_count;
    Field<0x2C, u32> output_rate;
    Field<0x30, s32> longest_list; // in commands
    Field<0x34, s32> retraces;     // that one frame of sound lasts
    Field<0x38, s32> fetch_buffers;
    Field<0x3C, s32> fetch_size;
    Field<0x40, Ptr<CartridgeHandle>> second_cartridge;
};
static_assert(fits(&SoundConfig::flags, &SoundConfig::voice_count, &SoundConfig::frame_hook, &SoundConfig::priority,
                   &SoundConfig::heap, &SoundConfig::heap_length, &SoundConfig::bank, &SoundConfig::samples,
                   &SoundConfig::effect_table, &SoundConfig::ring_entries, &SoundConfig::event_count,
                   &SoundConfig::output_rate, &SoundConfig::longest_list, &SoundConfig::retraces,
                   &SoundConfig::fetch_buffers, &SoundConfig::fetch_size, &SoundConfig::second_cartridge));

enum SoundFlags : u32 { samples_in_memory = 0x01000000 }; // instead of in the cartridge
inline constexpr Global<0x801B1184, u32> sound_flags;
inline constexpr Global<0x80144E00, Ptr<CartridgeHandle>> second_cartridge;

// --- what the audio thread leaves to others --------------------------------------------------------------------------

union AudioTask {
    u8 bytes[16];
    Field<0x00, Ptr<AudioCommand>> list;
    Field<0x04, u32> size;
    Field<0x08, u32> microcode;
    Field<0x0C, u32> microcode_data;
};
static_assert(fits(&AudioTask::list, &AudioTask::size, &AudioTask::microcode, &AudioTask::microcode_data));

union AudioCallbacks {
    u8 bytes[12];
    Field<0x00, Callback<void()>> set_up;
    Field<0x04, Callback<void()>> wait_for_frame;
    Field<0x08, Callback<void(Ptr<AudioTask>)>> run_task; // returns when the task is done
};
static_assert(fits(&AudioCallbacks::set_up, &AudioCallbacks::wait_for_frame, &AudioCallbacks::run_task));
inline constexpr Global<0x80112E7C, Ptr<AudioCallbacks>> audio_callbacks; // set before the manager is created

// --- the manager -----------------------------------------------------------------------------------------------------

/// Creates the synthesizer and starts the audio thread, for that many frames a second.
void audio_mgr_create(Ptr<SoundConfig> config, s32 video_rate, EffectKind effect);
GUEST_ROUTINE(0x800E89F0, audio_mgr_create);
void audio_thread(u32 argument);
GUEST_ROUTINE(0x800E8B28, audio_thread);
void audio_thread_exit();
GUEST_ROUTINE(0x800E8C90, audio_thread_exit);

/// How many samples a frame of sound has, all in whole sub-frames. More or fewer are made when too few or too many
/// still wait to be played.
union FrameSizes {
    u8 bytes[16];
    Field<0x00, s32> usual;
    Field<0x04, s32> smaller;
    Field<0x08, s32> larger;
    Field<0x0C, s32> target; // that should wait
};
static_assert(fits(&FrameSizes::usual, &FrameSizes::smaller, &FrameSizes::larger, &FrameSizes::target));
inline constexpr Global<0x80122370, FrameSizes> frame_sizes;

/// `target_percentage` is that of a frame. Returns more samples than any buffer ever holds.
s32 audio_set_frame_sizes(s32 retraces, u32 output_rate, u32 video_rate, s32 target_percentage);
GUEST_ROUTINE(0x800E8DF0, audio_set_frame_sizes);
s32 audio_next_frame_size(s32 waiting);
GUEST_ROUTINE(0x800E8E94, audio_next_frame_size);

// --- memory ----------------------------------------------------------------------------------------------------------

// All of sound's memory, from which nothing is ever given back.
inline constexpr Global<0x80122360, AudioHeap> sound_heap;
void audio_heap_setup(Ptr<u8> block, s32 length);
GUEST_ROUTINE(0x800E8CB0, audio_heap_setup);
Ptr<AudioHeap> audio_heap();
GUEST_ROUTINE(0x800E8D44, audio_heap);
Ptr<u8> audio_alloc(s32 bytes); // null when there isn't enough left
GUEST_ROUTINE(0x800E8CFC, audio_alloc);
s32 audio_heap_used();
GUEST_ROUTINE(0x800E8D2C, audio_heap_used);

void audio_memset(Ptr<u8> to, u8 value, s32 count);
GUEST_ROUTINE(0x800E8D50, audio_memset);
void audio_memmove(Ptr<u8> from, Ptr<u8> to, s32 count); // the blocks may overlap
GUEST_ROUTINE(0x800E8D7C, audio_memmove);

// --- sound data from the cartridge -----------------------------------------------------------------------------------

/// A piece of the cartridge in guest memory. It is kept until no voice has needed it for a whole frame.
union FetchBuffer {
    u8 bytes[20];
    Field<0x00, Ptr<FetchBuffer>> previous;
    Field<0x04, Ptr<FetchBuffer>> next;
    Field<0x08, s32> frames_to_live;
    Field<0x0C, u32> start; // in the cartridge
    Field<0x10, Ptr<u8>> data;
};
static_assert(fits(&FetchBuffer::previous, &FetchBuffer::next, &FetchBuffer::frames_to_live, &FetchBuffer::start,
                   &FetchBuffer::data));

Callback<FetchSetup> dma_cache_new(s32 buffer_count, s32 buffer_size);
GUEST_ROUTINE(0x800E83E0, dma_cache_new);
FetchSetup dma_setup;
GUEST_ROUTINE(0x800E8624, dma_setup);
FetchRoutine dma_fetch;
GUEST_ROUTINE(0x800E8630, dma_fetch);
/// The buffer that holds those bytes from now on; null for what is in memory already, and when no buffer is free.
Ptr<FetchBuffer> dma_cache_lookup(u32 data, s32 bytes);
GUEST_ROUTINE(0x800E869C, dma_cache_lookup);
void dma_cache_age(); // once for each frame
GUEST_ROUTINE(0x800E8554, dma_cache_age);

} // namespace game

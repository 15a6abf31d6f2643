#include "product/audio.hpp"

#include "platform/clock.hpp"

#include <SDL.h>
#include <array>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

namespace kestrun {

struct Frame {
    s16 left, right;
};

// The game plays from its own threads, while a restart silences the device from the main one.
static std::mutex audio_lock;
static const char* driver = nullptr;
static SDL_AudioDeviceID device = 0;
static u32 frequency = 0;            // that the game wants
static u32 last_buffer_frames = 552; // the game's usual size, until the first one comes
static std::atomic<bool> some_device_has_gone = false;

// Sound that ends or begins in the middle of a wave clicks.
static constexpr u32 fade_frames = 512;
static Frame last_frame{};
static u32 fade_in_left = 0;
static bool sound_paused = false;
static bool has_ended = false; // for this run of the program

static Frame scaled(Frame frame, u32 step) {
    return {s16(frame.left * s32(step) / s32(fade_frames)), s16(frame.right * s32(step) / s32(fade_frames))};
}

static u32 queued_frames() { return device ? SDL_GetQueuedAudioSize(device) / sizeof(Frame) : 0; }

void init_audio() {
    SDL_InitSubSystem(SDL_INIT_AUDIO);
    driver = SDL_GetCurrentAudioDriver();
}

/// The one that plays by default; 0 when there is none.
static SDL_AudioDeviceID open_device(u32 rate) {
    SDL_AudioSpec wanted{};
    wanted.freq = int(rate);
    wanted.format = AUDIO_S16LSB;
    wanted.channels = 2;
    wanted.samples = 512;
    const SDL_AudioDeviceID opened = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (opened) SDL_PauseAudioDevice(opened, 0);
    return opened;
}

void set_frequency(u32 new_frequency) {
    const std::lock_guard lock(audio_lock);
    if (device && new_frequency == frequency) return;
    if (device) SDL_CloseAudioDevice(device);
    frequency = new_frequency;
    device = open_device(frequency);
    if (!device) std::fprintf(stderr, "[audio] SDL_OpenAudioDevice failed: %s\n", SDL_GetError());
}

void handle_audio_event(const SDL_Event& event) {
    if (event.type == SDL_AUDIODEVICEREMOVED && !event.adevice.iscapture) some_device_has_gone = true;
}

/// Whether sound waits, and nobody has fetched any for long.
static bool stands_still(u64 now) {
    constexpr u64 patience = 4'000'000'000; // nanoseconds: headsets may take seconds to wake
    static u32 waited = 0;
    static u64 last_fetched = 0;
    const u32 waits = queued_frames();
    if (waits == 0 || waits < waited) last_fetched = now;
    waited = waits;
    return now - last_fetched > patience;
}

/// Whether there is one that still plays.
static bool has_device(u64 now) {
    static std::atomic<bool> is_closing = false;
    const bool is_stuck = stands_still(now);
    if (!device) return is_closing;
    // SDL 2 stops a lost device. SDL 3 lets it go on and plays to nobody; it only tells that some device has gone, and
    // not even that when PipeWire ends.
    if (!some_device_has_gone && !is_stuck && SDL_GetAudioDeviceStatus(device) != SDL_AUDIO_STOPPED) return true;
    some_device_has_gone = false;
    is_closing = true;
    std::thread closing([lost = std::exchange(device, 0)] { // which may wait for a device that never answers
        SDL_CloseAudioDevice(lost);
        SDL_TLSCleanup(); // SDL only does so for threads of its own
        is_closing = false;
    });
    closing.detach();
    return true;
}

void replace_lost_device() {
    constexpr u64 pause = 2'000'000'000; // nanoseconds from one attempt to the next
    static u64 next_attempt = 0;
    const u64 now = platform::nanoseconds();
    u32 rate;
    {
        const std::lock_guard lock(audio_lock);
        if (!frequency || has_ended || has_device(now) || now < next_attempt) return;
        rate = frequency;
    }
    // Without the lock: drivers take their time, and the game asks how much sound is waiting.
    next_attempt = now + pause;
    SDL_AudioQuit(); // a sound server may have started anew, to which SDL only connects in the beginning
    if (SDL_AudioInit(driver) != 0) return;
    if (SDL_GetNumAudioDevices(0) == 0) return; // drivers complain each time when there is nothing to open
    SDL_AudioDeviceID opened = open_device(rate);
    {
        const std::lock_guard lock(audio_lock);
        if (!device && rate == frequency) {
            std::swap(device, opened);
            fade_in_left = fade_frames;
        }
    }
    if (opened) SDL_CloseAudioDevice(opened); // the game has changed the rate meanwhile
}

static void report_throughput(u32 frames) {
    static u64 last_report = platform::nanoseconds();
    static u64 frames_since = 0;
    frames_since += frames;
    const u64 now = platform::nanoseconds();
    const double seconds = double(now - last_report) / 1e9;
    if (seconds < 2) return;
    const u32 queued = queued_frames();
    std::fprintf(stderr, "[audio] freq %u, in %.0f frames/s, queued %u frames (%.0f ms)\n", frequency,
                 double(frames_since) / seconds, queued, frequency ? queued * 1000.0 / frequency : 0.0);
    last_report = now;
    frames_since = 0;
}

void queue_samples(guest::Ptr<s16> samples, u32 count) {
    static const bool debug = std::getenv("KESTRUN_DEBUG") != nullptr;
    static std::vector<Frame> frames; // kept, so that a call allocates nothing

    const std::lock_guard lock(audio_lock);
    if (!device || count < 2 || sound_paused) return;
    frames.resize(count / 2); // half a frame would swap the channels of all that follows
    for (Frame& frame : frames) {
        frame = {samples[0], samples[1]};
        samples += 2;
        if (fade_in_left > 0) frame = scaled(frame, fade_frames - fade_in_left--);
    }
    last_frame = frames.back();
    last_buffer_frames = u32(frames.size());
    SDL_QueueAudio(device, frames.data(), u32(frames.size() * sizeof(Frame)));
    if (debug) report_throughput(last_buffer_frames);
}

u32 get_frames_remaining() {
    const std::lock_guard lock(audio_lock);
    return queued_frames();
}

u32 get_audio_status() {
    const std::lock_guard lock(audio_lock);
    return queued_frames() >= 2 * last_buffer_frames ? 0x80000000 : 0;
}

void set_sound_paused(bool paused) {
    const std::lock_guard lock(audio_lock);
    if (std::exchange(sound_paused, paused) == paused) return;
    fade_in_left = fade_frames;
    if (!paused || !device) return;
    // Follows what still waits to be played. Where SDL resamples, it keeps the very last frames until others come.
    constexpr u32 kept_frames = 16;
    std::array<Frame, fade_frames + kept_frames> end{};
    for (u32 i = 0; i < fade_frames; ++i) end[i] = scaled(last_frame, fade_frames - 1 - i);
    SDL_QueueAudio(device, end.data(), sizeof end);
}

void pause_audio() {
    const std::lock_guard lock(audio_lock);
    has_ended = true;
    if (device) SDL_PauseAudioDevice(device, 1);
}

} // namespace kestrun

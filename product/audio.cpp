#include "product/audio.hpp"

#include "platform/clock.hpp"

#include <SDL.h>
#include <array>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

namespace kestrun {

struct Frame {
    s16 left, right;
};

// The game plays from its own threads, while the main one looks after the device.
static std::mutex audio_lock;
static SDL_AudioDeviceID device = 0; // 0: none
static u32 device_frequency = 0;
static u32 frequency = 0;            // that the game wants
static u32 last_buffer_frames = 552; // the game's usual size, until the first one comes

// SDL may wait for ever for a device or a sound server that doesn't answer. So whatever connects, opens or closes runs
// on a thread of its own, one at a time, and others wait for it for a second at most. Until it is done there is no
// device.
static std::atomic<bool> is_busy = false;
static std::atomic<bool> is_connecting = false; // as the first part of that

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

/// Only when nobody is busy, and under the lock, lest somebody else finds the same.
static void in_background(auto work) {
    is_busy = true;
    std::thread([work] {
        work();
        SDL_TLSCleanup(); // SDL only does so for threads of its own
        is_busy = false;
    }).detach();
}

static void wait_while(const std::atomic<bool>& condition) {
    constexpr u64 patience = 1'000'000'000; // nanoseconds
    const u64 start = platform::nanoseconds();
    while (condition && platform::nanoseconds() - start < patience)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

/// The one that plays by default, as soon as the game has said at which rate. False when that fails.
static bool open_device() {
    SDL_AudioSpec wanted{};
    {
        const std::lock_guard lock(audio_lock);
        if (frequency == 0) return true;
        wanted.freq = int(frequency);
    }
    wanted.format = AUDIO_S16LSB;
    wanted.channels = 2;
    wanted.samples = 1024; // with 512, a busy machine leaves gaps, however much waits here
    const SDL_AudioDeviceID opened = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (!opened) return false;
    const std::lock_guard lock(audio_lock);
    SDL_PauseAudioDevice(opened, has_ended);
    device = opened;
    device_frequency = u32(wanted.freq);
    return true;
}

void init_audio() {
    in_background([] { // nobody else is there yet
        SDL_InitSubSystem(SDL_INIT_AUDIO);
        open_device(); // if that took so long that the game has started
    });
    wait_while(is_busy);
}

void set_frequency(u32 new_frequency) {
    {
        const std::lock_guard lock(audio_lock);
        frequency = new_frequency;
        if (is_busy || (device && device_frequency == frequency)) return;
        in_background([old = std::exchange(device, 0)] {
            if (old) SDL_CloseAudioDevice(old);
            if (!open_device()) std::fprintf(stderr, "[audio] SDL_OpenAudioDevice failed: %s\n", SDL_GetError());
        });
    }
    wait_while(is_busy);
}

static bool some_device_has_gone = false; // as events tell

void handle_audio_event(const SDL_Event& event) {
    if (event.type == SDL_AUDIODEVICEREMOVED && !event.adevice.iscapture) some_device_has_gone = true;
}

/// Whether sound waits, and nobody has fetched any for long.
static bool stands_still(u64 now) {
    constexpr u64 patience = 4'000'000'000; // nanoseconds: headsets may take seconds to wake
    static u32 waited = 0;
    static u64 last_fetched = now;
    const u32 waits = queued_frames();
    if (waits == 0 || waits < waited) last_fetched = now;
    waited = waits;
    return now - last_fetched > patience;
}

/// Always asked, as it watches how the sound goes on.
static bool still_plays(u64 now) {
    const bool is_stuck = stands_still(now);
    // SDL 2 stops a lost device. SDL 3 lets it go on and plays to nobody; it only tells that some device has gone, and
    // not even that when PipeWire ends.
    return device && device_frequency == frequency && !some_device_has_gone && !is_stuck &&
           SDL_GetAudioDeviceStatus(device) != SDL_AUDIO_STOPPED;
}

/// A sound server may have started anew, to which SDL only connects in the beginning.
static void connect_anew() {
    static const char* const driver = SDL_GetCurrentAudioDriver(); // others may be there before the server is back
    SDL_AudioQuit();
    SDL_AudioInit(driver);
    is_connecting = false;
}

/// ALSA finds new devices itself. Ending it takes up to a tenth of a second, in which short key presses would be lost.
static bool only_waits_for_devices() {
    const char* const driver = SDL_GetCurrentAudioDriver();
    return driver && driver == std::string_view("alsa") && SDL_GetNumAudioDevices(0) == 0;
}

void replace_lost_device() {
    constexpr u64 pause = 2'000'000'000; // nanoseconds from one attempt to the next
    static u64 next_attempt = 0;
    const u64 now = platform::nanoseconds();
    {
        const std::lock_guard lock(audio_lock);
        if (still_plays(now) || !frequency || has_ended || is_busy) return;
        if (device) return in_background([lost = std::exchange(device, 0)] { SDL_CloseAudioDevice(lost); });
        if (now < next_attempt) return;
        next_attempt = now + pause;
        if (only_waits_for_devices()) return;
        some_device_has_gone = false;
        fade_in_left = fade_frames;
        is_connecting = true;
        in_background([] {
            connect_anew();
            if (SDL_GetNumAudioDevices(0) > 0) open_device(); // drivers complain when there is nothing to open
        });
    }
    wait_while(is_connecting); // SDL 3 may crash when events are fetched meanwhile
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

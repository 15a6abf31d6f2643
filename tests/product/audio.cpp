/*
 * Checks the sound output with two SDL drivers: dummy plays to nobody, and disk writes what it
 * plays to a file or pipe that a test can read. Samples go from guest memory into a queue through
 * queue_samples, and the frames left in it and the status tell when the next buffer is due. The
 * sine and pause tests examine the recorded sound, and must call SDL_Quit before they read it. The
 * later tests take the device away or hold it still and wait for sound to move on to another.
 */
#include "product/audio.hpp"

#include "tests/product/files.hpp"
#include "tests/support/guest_machine.hpp"
#include "vesperin/callbacks.hpp"
#include "vesperin/os_routines.hpp"

#include <SDL.h>
#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <csignal>
#include <gtest/gtest.h>
#include <numbers>
#include <sys/stat.h>
#include <thread>
#include <vector>

using namespace kestrun;

static constexpr guest::GlobalArray<0x80200000, s16, 0x10000> buffer;

/// SDL 3 brings all sound to this rate for the devices that tests have. On its way, some waits where nobody can count
/// it.
static constexpr u32 device_rate = 44100;

TEST(Audio, QueuesWholeFramesAndTellsHowMuchWaits) {
    GuestMachine machine;
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    testing::internal::CaptureStderr();
    // Nothing has called init_audio yet, so opening the device fails and leaves a message.
    set_frequency(32000);
    EXPECT_TRUE(testing::internal::GetCapturedStderr().starts_with("[audio] SDL_OpenAudioDevice failed: "));
    queue_samples(buffer, 1472);
    EXPECT_EQ(get_frames_remaining(), 0u) << "dropped without a device";
    EXPECT_EQ(get_audio_status(), 0u);

    init_audio();
    set_frequency(device_rate);
    pause_audio(); // so that the queue stands still
    // Samples are counted singly, but what remains is counted in frames of two. 1472 samples give
    // 736 frames, a single one gives none, 1470 add 735 to make 1471, and 1473 add 736 to make
    // 2207. The status is still 0 with 736 frames waiting and no longer with 1471.
    const struct {
        u32 samples, remaining, status;
    } buffers[] = {
        {1472, 736, 0}, {1, 736, 0}, {1470, 1471, 0x80000000}, {1473, 2207, 0x80000000}, {4000, 4207, 0x80000000}};
    for (const auto& [samples, remaining, status] : buffers) {
        queue_samples(buffer, samples);
        EXPECT_EQ(get_frames_remaining(), remaining) << samples;
        EXPECT_EQ(get_audio_status(), status) << samples;
    }
    set_frequency(device_rate);
    EXPECT_EQ(get_frames_remaining(), 4207u) << "the same rate changes nothing";
    // A different rate discards what was queued.
    set_frequency(32000);
    EXPECT_EQ(get_frames_remaining(), 0u);
    SDL_Quit();
}

struct Frame {
    s16 left, right;
};

// By the time from the first to the last rising zero crossing.
static double pitch(const std::vector<Frame>& frames, s16 Frame::*channel, u32 rate) {
    double first = 0, last = 0;
    int crossings = 0;
    for (size_t i = 1; i < frames.size(); ++i) {
        const double before = frames[i - 1].*channel, after = frames[i].*channel;
        // Goes on only from a negative sample to one that is zero or more, so a sample of exactly
        // zero isn't counted twice.
        if (before >= 0 || after < 0) continue;
        // Places the crossing between the two samples by a straight line: from -100 to 300 at i =
        // 10 it lies at 10 - 300 / 400 = 9.25.
        last = double(i) - after / (after - before);
        if (crossings++ == 0) first = last;
    }
    // One period fewer than there are crossings lies between the first and the last. With fewer
    // than two crossings the quotient is not a finite number, and the comparison with the expected
    // pitch fails.
    return (crossings - 1) * rate / (last - first);
}

// A click or a lost stretch shows as a jump between neighbouring frames. Fewer than two frames
// give 0.
static int largest_step(const std::vector<Frame>& frames, s16 Frame::*channel) {
    int largest = 0;
    for (size_t i = 1; i < frames.size(); ++i)
        largest = std::max(largest, std::abs(frames[i].*channel - frames[i - 1].*channel));
    return largest;
}

TEST(Audio, ASineComesOutCleanWhileTheMachineIsBusy) {
    // Twenty buffers of 736 frames make 14,720 frames, about a third of a second.
    constexpr u32 rate = device_rate, buffer_frames = 736, buffers = 20;
    constexpr double left_pitch = 440, right_pitch = 1234, volume = 12000;

    GuestMachine machine;
    vesperin::Callbacks callbacks;
    // The game's own routines reach the sound output through these callbacks, so they must be set
    // before the first osAi call.
    callbacks.audio = {queue_samples, get_frames_remaining, set_frequency};
    vesperin::set_callbacks(callbacks);
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", "sound", 1);
    init_audio();
    game::osAiSetFrequency_trelix(rate);

    std::atomic<bool> done = false;
    std::vector<std::jthread> others;
    // One spinning thread for each hardware thread makes the sound compete for time. They end when
    // done is set, and it must be set before the vector goes out of scope, because a jthread joins
    // when destroyed.
    for (u32 i = 0; i < std::thread::hardware_concurrency(); ++i)
        others.emplace_back([&] {
            while (!done) {
            }
        });

    // As the game's sound manager does it: a buffer whenever fewer than two are waiting.
    u32 most_waiting = 0, time = 0;
    // n grows only when a buffer is queued, so rounds spent waiting don't count.
    for (u32 n = 0; n < buffers;) {
        if (get_audio_status() != 0) {
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
            continue;
        }
        // Three areas of the guest buffer take turns, at samples 0, 1472 and 2944, so an area is
        // written again only after two others were queued.
        const guest::Ptr<s16> samples = buffer + s32(n++ % 3 * 2 * buffer_frames);
        // time runs on from one buffer to the next, so the sines have no break at the seams and
        // any jump in the file comes from the output.
        for (u32 i = 0; i < buffer_frames; ++i, ++time) {
            samples[s32(2 * i)] = s16(volume * std::sin(2 * std::numbers::pi * left_pitch * time / rate));
            samples[s32(2 * i + 1)] = s16(volume * std::cos(2 * std::numbers::pi * right_pitch * time / rate));
        }
        // The length goes in as bytes, 736 * 4 = 2944.
        game::osAiSetNextBuffer_trelix(samples, buffer_frames * sizeof(Frame));
        most_waiting = std::max(most_waiting, get_frames_remaining());
    }
    while (get_frames_remaining() != 0) std::this_thread::sleep_for(std::chrono::milliseconds(2));
    done = true;
    SDL_Quit(); // writes the file out

    const std::string bytes = read_text_file("sound");
    std::vector<Frame> frames(bytes.size() / sizeof(Frame));
    std::memcpy(frames.data(), bytes.data(), frames.size() * sizeof(Frame));
    // The device plays on while a busy machine keeps the next buffer waiting. The sines are never both at zero.
    std::erase_if(frames, [](const Frame& frame) { return frame.left == 0 && frame.right == 0; });

    // No frame may be lost or played twice. The silence taken out above can't include a queued
    // frame.
    EXPECT_EQ(frames.size(), buffers * buffer_frames);
    EXPECT_NEAR(pitch(frames, &Frame::left, rate), left_pitch, 0.5);
    EXPECT_NEAR(pitch(frames, &Frame::right, rate), right_pitch, 0.5);
    // A sine changes by at most 2 * pi * pitch / rate * volume per frame, here about 752 on the
    // left and 2110 on the right. The 2 allows for samples being cut to whole numbers.
    EXPECT_LE(largest_step(frames, &Frame::left), 2 * std::numbers::pi * left_pitch / rate * volume + 2);
    EXPECT_LE(largest_step(frames, &Frame::right), 2 * std::numbers::pi * right_pitch / rate * volume + 2);
    EXPECT_LE(most_waiting, 3 * buffer_frames);
}

TEST(Audio, PausesWithoutAClick) {
    constexpr s16 level = 12000;
    GuestMachine machine;
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", "sound", 1);
    init_audio();
    set_frequency(32000);
    // Pausing and going on before anything was queued makes the very first buffer rise from
    // silence as well.
    set_sound_paused(true);
    set_sound_paused(false); // it begins softly, too
    for (u32 i = 0; i < 4000; ++i) buffer[i] = level;
    const auto play_out = [] {
        while (get_frames_remaining() != 0) std::this_thread::sleep_for(std::chrono::milliseconds(2));
    };
    queue_samples(buffer, 4000);
    for (int pauses = 0; pauses < 2; ++pauses) {
        set_sound_paused(true);
        queue_samples(buffer, 4000); // the game's last buffer may be late
        // The queue has to run empty even while the sound is paused, or this would wait forever.
        play_out();
        set_sound_paused(false);
        queue_samples(buffer, 4000);
    }
    set_sound_paused(true);
    play_out();
    SDL_Quit();

    const std::string bytes = read_text_file("sound");
    std::vector<Frame> frames(bytes.size() / sizeof(Frame));
    std::memcpy(frames.data(), bytes.data(), frames.size() * sizeof(Frame));
    // 12000 / 100 allows a step of 120, so going between silence and the full level must take at
    // least 100 frames.
    EXPECT_LE(largest_step(frames, &Frame::left), level / 100);
    // Pure silence would pass the check of the steps, so this one asks for frames above 11,880,
    // close to the full level.
    EXPECT_GT(std::ranges::count_if(frames, [](const Frame& frame) { return frame.right > level * 0.99; }), 4000)
        << "it came back";
}

TEST(Audio, TheDeviceMayChangeWhileTheGamePlays) {
    GuestMachine machine;
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    init_audio();
    set_frequency(48000);
    std::atomic<bool> done = false;
    // Plays the game's part on a thread of its own, so buffers arrive while the main thread
    // changes devices.
    std::thread game([&] {
        while (!done)
            if (get_audio_status() == 0) queue_samples(buffer, 1472);
    });
    // Each rate differs from the one before it, beginning with the 48000 set above, so none of the
    // calls is skipped as no change.
    for (const u32 rate : {32000, 48000, 22050, 48000, 32000, 48000}) set_frequency(rate);
    // A paused device doesn't drain its queue, so a buffer that arrives stays long enough for the
    // wait below to see it.
    pause_audio();
    while (get_frames_remaining() == 0) std::this_thread::yield(); // the last device gets its sound as well
    done = true;
    game.join();
    SDL_Quit();
}

// One round of what a running program does: pass on the events, replace a lost device, queue a
// buffer when one is due. It sleeps at least a millisecond, so a number of rounds is also a least
// time.
static void play_on() {
    SDL_Event event;
    while (SDL_PollEvent(&event)) handle_audio_event(event);
    replace_lost_device();
    if (get_audio_status() == 0) queue_samples(buffer, 4000);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

/// It opens when somebody listens at the other end of its pipe.
TEST(Audio, GoesOnWithoutADeviceThatNeverOpensUntilItDoes) {
    GuestMachine machine;
    std::signal(SIGPIPE, SIG_IGN); // as the program does
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", "sound", 1);
    // Opening one end of a named pipe waits for the other end, so the disk driver gets stuck in
    // opening its file. init_audio and set_frequency have to return nevertheless.
    ASSERT_EQ(mkfifo("sound", 0600), 0);
    init_audio();
    set_frequency(32000);
    queue_samples(buffer, 4000);
    EXPECT_EQ(get_frames_remaining(), 0u);
    {
        // The constructor returns once the device has opened its end, and the stream must live
        // until sound is waiting.
        const std::ifstream listener("sound");
        while (get_frames_remaining() == 0) play_on();
    }
    SDL_Quit();
}

/// The device plays into a pipe, and whoever listens there goes away.
TEST(Audio, GoesOnWithAnotherDeviceWhenOneIsLost) {
    GuestMachine machine;
    std::signal(SIGPIPE, SIG_IGN); // as the program does
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", "device/sound", 1);
    std::filesystem::create_directory("device");
    ASSERT_EQ(mkfifo("device/sound", 0600), 0);
    // Reads a single byte and closes the pipe, after which the device's writes fail.
    std::thread listener([] { std::ifstream("device/sound").get(); });
    init_audio();
    set_frequency(32000);
    // 12000 is 0x2EE0, so a frame at this level is written as E0 2E E0 2E, the bytes that the end
    // of this test looks for in the new device's file.
    for (u32 i = 0; i < 4000; ++i) buffer[i] = 12000;
    queue_samples(buffer, 4000);
    listener.join();
    // Without the folder the disk driver can't create its file, so no replacement opens either.
    std::filesystem::remove_all("device");

    using Clock = std::chrono::steady_clock;
    auto last_sound = Clock::now();
    // The queue must stay empty for half a second without a break, because each sound seen starts
    // the time again.
    while (Clock::now() - last_sound < std::chrono::milliseconds(500)) { // until it is lost, and there is no other
        play_on();
        if (get_frames_remaining() != 0) last_sound = Clock::now();
    }
    std::filesystem::create_directory("device");
    const auto start = Clock::now();
    while (get_frames_remaining() == 0) play_on();
    EXPECT_GT(Clock::now() - start, std::chrono::seconds(1)) << "nobody asks all the time";
    while (read_text_file("device/sound").find("\xE0\x2E\xE0\x2E") == std::string::npos) play_on();
    SDL_Quit();
}

TEST(Audio, GoesOnWithAnotherDeviceWhenOneStandsStill) {
    GuestMachine machine;
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    init_audio();
    set_frequency(32000);
    // SDL keeps the number 1 for its older SDL_OpenAudio, so the first device opened otherwise is
    // 2. The check of its status below would notice a wrong number.
    constexpr SDL_AudioDeviceID first_device = 2;
    // Pauses the device directly in SDL and not through pause_audio, so to the program it looks
    // like one that has stopped playing.
    SDL_PauseAudioDevice(first_device, 1);
    ASSERT_EQ(SDL_GetAudioDeviceStatus(first_device), SDL_AUDIO_PAUSED);
    // A device that stands still takes nothing from the queue, so it can only become empty when
    // the device is given up.
    do play_on();
    while (get_frames_remaining() != 0); // until it is given up
    while (get_frames_remaining() == 0) play_on();
    while (get_frames_remaining() != 0) std::this_thread::yield(); // the other one plays

    pause_audio();
    // At least 4.5 seconds of rounds under a pause the program asked for itself; the frames must
    // still be waiting afterwards.
    for (int i = 0; i < 4500; ++i) play_on();
    const u32 waits = get_frames_remaining();
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    EXPECT_EQ(get_frames_remaining(), waits) << "it has ended, and nothing brings it back";
    EXPECT_NE(waits, 0u);
    SDL_Quit();
}

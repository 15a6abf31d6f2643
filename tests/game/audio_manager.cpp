/*
 * Checks the sizes of audio frames, the moving and filling of memory blocks, and the cache that
 * fetches sample data from the cartridge. The first fixture gives a test a machine with an audio
 * heap. The second adds a cartridge image whose bytes follow from their place, so that whatever a
 * fetch returns can be compared with the place that was asked for.
 */
#include "game/sound/audio_manager.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <random>

using namespace game;

namespace {

struct AudioManager : testing::Test {
    GameMachine machine;
    AudioManager() {
        vesperin::set_is_game_thread(true);
        audio_heap_setup(GameMachine::scratch<u8>(0x1004), 0x10000);
    }
};

TEST_F(AudioManager, MakesWholeSubFrames) {
    const struct {
        u32 output_rate, video_rate;
        // Sizes change in steps of 184 samples. With 552 as usual, the target is 20 percent of it,
        // cut to 110, and the longest is one step up plus the target: 552 + 184 + 110 = 846.
        s32 usual, target, longest;
    } cases[]{
        {22050, 60, 552, 110, 846}, {22050, 50, 552, 110, 846}, {32000, 60, 552, 110, 846}, {11040, 60, 368, 73, 625}};
    for (const auto& c : cases) {
        EXPECT_EQ(audio_set_frame_sizes(1, c.output_rate, c.video_rate, 20), c.longest) << c.output_rate;
        EXPECT_EQ(frame_sizes->usual, c.usual) << c.output_rate;
        EXPECT_EQ(frame_sizes->smaller, c.usual - 184) << c.output_rate;
        EXPECT_EQ(frame_sizes->larger, c.usual + 184) << c.output_rate;
        EXPECT_EQ(frame_sizes->target, c.target) << c.output_rate;
    }
    EXPECT_EXIT(audio_set_frame_sizes(1, 22050, 0, 20), testing::ExitedWithCode(1), "");
}

TEST_F(AudioManager, CorrectsEveryOtherFrame) {
    audio_set_frame_sizes(1, 22050, 60, 20);
    // 200 waiting samples need no correction, so the next call is free to make one. After a
    // corrected frame comes a usual one: 500 gives 368, 552, 368. The upper limit is the target
    // plus one step, 110 + 184, so 294 still gets 552 and 295 gets 368.
    audio_next_frame_size(200);
    const std::pair<s32, s32> cases[]{{200, 552}, {500, 368}, {500, 552}, {500, 368}, {0, 552},
                                      {0, 736},   {110, 552}, {294, 552}, {295, 368}, {109, 552}};
    for (const auto& [waiting, samples] : cases) EXPECT_EQ(audio_next_frame_size(waiting), samples) << waiting;
}

TEST_F(AudioManager, MovesOverlappingBlocks) {
    const Ptr<u8> block = GameMachine::scratch<u8>(0x41);
    for (const s32 distance : {3, -3}) {
        for (s32 i = 0; i < 40; ++i) block[i] = u8(i);
        audio_memmove(block + 10, block + 10 + distance, 20);
        for (s32 i = 0; i < 20; ++i) EXPECT_EQ(block[10 + distance + i], 10 + i) << distance;
        // The byte next to the destination must survive: a move by 3 fills 13 to 32, a move by -3
        // fills 7 to 26.
        EXPECT_EQ(block[distance > 0 ? 12 : 27], distance > 0 ? 12 : 27);
    }
    audio_memset(block, 7, 5);
    EXPECT_EQ(block[4], 7);
    EXPECT_EQ(block[5], 5);
}

struct SampleFetches : AudioManager {
    static constexpr s32 buffer_size = 256;
    // Without the second term the pattern would repeat after 256 bytes, and data from a wrong
    // block could pass.
    static u8 rom_byte(u32 place) { return u8(place * 7 + place / 256); }

    SampleFetches() {
        std::vector<u8> rom(0x180000);
        for (u32 i = 0; i < rom.size(); ++i) rom[i] = rom_byte(i);
        trelix::release_rom_image(std::move(rom));
    }

    static bool holds(u32 address, u32 place, s32 bytes) {
        for (s32 i = 0; i < bytes; ++i)
            if (Ptr<u8>(address | memory_start)[i] != rom_byte(place + u32(i))) return false;
        return true;
    }
    static bool is_silent(u32 address, s32 bytes) {
        for (s32 i = 0; i < bytes; ++i)
            if (Ptr<u8>(address | memory_start)[i] != 0) return false;
        return true;
    }
};

TEST_F(SampleFetches, ShareBuffersWithinAFrame) {
    const Callback<FetchRoutine> fetch = dma_cache_new(4, buffer_size)(null);
    const u32 first = fetch(0x1001, 100, 0);
    EXPECT_TRUE(holds(first, 0x1001, 100));
    // The buffer starts at the even place 0x1000 and ends before 0x1100. From 0x1080, 128 bytes
    // just fit.
    EXPECT_EQ(fetch(0x1080, 128, 0), first + 0x7F);
    EXPECT_NE(fetch(0x1080, 129, 0), first + 0x7F) << "the last byte isn't there any more";
    EXPECT_TRUE(holds(fetch(0xFF001000, 10, 0), 0x141000, 10)) << "without a second cartridge, the first serves";

    *Ptr<u8>(0x80001000) = 0;
    sound_flags = samples_in_memory;
    EXPECT_EQ(fetch(0x80001000, 10, 0), 0x1000u);
    sound_flags = 0;
}

/// More is asked for than there are buffers. Whatever comes is what lies in the cartridge; when there is no memory
/// left, it is silence.
TEST_F(SampleFetches, NeverGiveWrongData) {
    const Callback<FetchRoutine> fetch = dma_cache_new(8, buffer_size)(null);
    std::mt19937 random(3);
    for (u32 frame = 0; frame < 500; ++frame) {
        dma_cache_age();
        struct Fetched {
            u32 address, place;
            s32 bytes;
        };
        std::vector<Fetched> all;
        u32 silent = 0;
        for (u32 i = 0; i < 6 + frame % 15; ++i) {
            const u32 place = u32(random()) % 0x17FF00;
            const s32 bytes = 1 + s32(random() % 200);
            all.push_back({fetch(place, bytes, 0), place, bytes});
        }
        // Compared only after the frame's last fetch, so that a buffer reused too early shows up.
        for (const Fetched& f : all)
            if (!holds(f.address, f.place, f.bytes)) {
                EXPECT_TRUE(is_silent(f.address, f.bytes)) << frame;
                ++silent;
            }
        // Sixteen fetches must succeed; of 20, at most 4 may be silent.
        EXPECT_LE(silent, all.size() > 16 ? all.size() - 16 : 0) << frame;
    }
    EXPECT_LT(audio_heap_used(), 0x2000);
}

} // namespace

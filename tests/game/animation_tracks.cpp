/*
 * Feeds tracks with keys, packed into words or from a table, and compares the values they give at
 * chosen frames. A track must be started before it is advanced, and it remembers which key lies
 * ahead, so the result of a call depends on the calls before it. Frames are therefore listed in
 * the order in which they are asked for.
 */
#include "game/characters/animation_tracks.hpp"
#include "game/characters/animation_data.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <bit>

using namespace game;

struct AnimationTracks : testing::Test {
    GameMachine machine;
    const Ptr<AnimationTrack> track = GameMachine::scratch<AnimationTrack>();
    const Ptr<u32> keys = GameMachine::scratch<u32>(0x100);

    void start(const std::vector<u32>& words, u8 count) {
        for (size_t i = 0; i < words.size(); ++i) keys[s32(i)] = words[i];
        // The count is set after the filling, which would wipe it out, and before the start. What
        // the start forgets to set stays 0xEE and spoils the values.
        fill_memory(track.address, 0xEE, sizeof(AnimationTrack)); // what is left of an earlier one
        track->key_count = count;
        anim_track_start(keys, track);
    }
    float at(float frame) const { return anim_track_advance(frame, track, false); }
};

namespace {

/// A value in tenths.
constexpr u32 key(u32 frame, u32 tenths, u32 kind = TrackKey::is_flat) { return kind | frame << 16 | tenths; }
// Slopes follow their key as the plain bits of a float.
u32 slope(float value) { return std::bit_cast<u32>(value); }

} // namespace

TEST_F(AnimationTracks, GoFromKeyToKeyAlongACurve) {
    const struct {
        const char* name;
        std::vector<u32> words;
        u8 count;
        std::vector<std::pair<float, float>> values; // frame and value
    } cases[]{
        {"one key", {key(5, 70)}, 1, {{1, 7}, {5, 7}, {9, 7}}},
        {"before the first one", {key(5, 70), key(9, 110)}, 2, {{1, 7}, {4, 7}, {5, 7}, {7, 9}, {9, 11}, {50, 11}}},
        {"flat ends", {key(0, 0), key(8, 640)}, 2, {{0, 0}, {2, 10}, {4, 32}, {6, 54}, {8, 64}}},
        {"one slope for both sides", {key(0, 0, 0), slope(1), key(8, 80, 0), slope(1)}, 2, {{0, 0}, {2, 2}, {7, 7}}},
        {"two slopes",
         {key(0, 0, TrackKey::has_two_slopes | TrackKey::is_flat), slope(100), slope(8), key(8, 0)},
         2,
         {{0, 0}, {2, 9}, {4, 8}, {8, 0}}},
        {"a leap over keys passes one in each call",
         {key(0, 0), key(2, 20), key(4, 40), key(6, 60), key(10, 60)},
         5,
         {{0, 0}, {1, 1}, {7, 2}, {7, 4}, {7, 6}, {8, 6}}},
    };
    for (const auto& c : cases) {
        start(c.words, c.count);
        for (const auto& [frame, value] : c.values) EXPECT_EQ(at(frame), value) << c.name << " at " << frame;
    }
    // The track still holds the table's last row, so that row has to stay last. Its key counts
    // from one: 5 is the fifth of five keys, 6 is beyond them.
    EXPECT_EQ(track->key, 5) << "the last key is still ahead";
    at(10);
    at(11);
    EXPECT_EQ(track->key, 6) << "all are passed";
}

TEST_F(AnimationTracks, ReadPackedKeys) {
    const struct {
        u32 word;
        float value;
        u16 words;
    } cases[]{
        {0x4000'0000 | 1234, 123.4f, 1},   {0x0000'4000 | 1234, 12.34f, 2}, {0x8000'8000 | 1234, 1.234f, 3},
        {0xE000'C000 | 1234, -0.1234f, 3}, {0x4000'3FFF, 1638.3f, 1},       {0x6000'0000, 0, 1},
    };
    // The frame takes 13 bits, so 8191 is the highest. The two bits above the value's 14 choose
    // tenths down to ten-thousandths: 1234 is 123.4 with the first and 0.1234 with the last. The
    // slopes are 2 and 3, so a key of two words has 2 on both sides and one of three words has 3
    // behind it.
    for (const auto& c : cases) {
        start({c.word | 8191 << 16, slope(2), slope(3)}, 1);
        EXPECT_FLOAT_EQ(track->value_ahead, c.value) << std::hex << c.word;
        EXPECT_EQ(track->time_ahead, 8191);
        EXPECT_EQ(track->key_words, c.words) << std::hex << c.word;
        EXPECT_EQ(track->next_key, keys + c.words);
        EXPECT_EQ(track->slope_ahead, c.words == 1 ? 0 : 2);
        EXPECT_EQ(track->slope_after_ahead, c.words == 1 ? 0 : c.words);
    }
}

TEST_F(AnimationTracks, TakeKeysFromATableToo) {
    const auto table = GameMachine::scratch<PlainKey>(0x100);
    for (s32 i = 0; i < 3; ++i) {
        table[i].frame = float(10 * i);
        table[i].value = float(5 * i);
        table[i].slope_before = table[i].slope_after = 0.5f;
    }
    track->key_count = 3;
    anim_track_start_with_values(table, track);
    // The last argument says that the keys are from a table. All slopes are a half, like the way
    // between the keys, so the curve is a straight line up to 10 at frame 20.
    for (const float frame : {0.0f, 4.0f, 10.0f, 16.0f, 20.0f, 30.0f})
        EXPECT_FLOAT_EQ(anim_track_advance(frame, track, true), std::min(frame, 20.0f) / 2) << frame;
}

TEST_F(AnimationTracks, CurveOfThreePoints) {
    EXPECT_EQ(anim_curve_eval(0, 2, 8, 100), 5) << "halfway between the first two";
    EXPECT_EQ(anim_curve_eval(1, 2, 8, 100), 54) << "halfway between the last two";
    // The points weigh 1/8, 3/4 and 1/8 in the middle: 1 + 12 + 1.
    EXPECT_EQ(anim_curve_eval(0.5f, 8, 16, 8), 14);
}

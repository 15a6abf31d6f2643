/*
 * Runs the audio microcode, rsp::aspMain, on short command lists and checks what it leaves in data
 * memory and in guest memory. The fixture writes the commands into guest memory, describes them in
 * a task at the end of data memory and starts the microcode. A run doesn't clear data memory, so
 * tests can put samples there beforehand and later runs find what earlier ones left. Most tests
 * compare with values worked out by hand; the last two feed in random commands, to see that the
 * run ends and that a plain implementation does the same.
 */
#include "rsp/audio.hpp"
#include "tests/support/plain_microcode.hpp"

#include <gtest/gtest.h>

#include <random>
#include <vector>

using vesperin::rsp_data_memory;

namespace {

constexpr u32 buffers = 0x4F0; // what commands call place 0

// The top byte of the first word is the command's code; the rest depends on the code.
struct Command {
    u32 w0, w1;
};

struct AudioMicrocode : testing::Test {
    // Addresses have 24 bits. The memory is longer by the longest transfer, so that one from the
    // last address on still ends inside it.
    static constexpr u32 list = 0x700000, addressable = 0x1000000, longest_transfer = 0x10000;
    std::vector<u8> guest = std::vector<u8>(addressable + longest_transfer);

    AudioMicrocode() { rsp_data_memory.fill(0); }

    // Each word is kept in the host's order, lowest byte first, so the byte at place 0 has index 3
    // and the one at place 3 has index 0.
    static u8& byte(u32 place) { return rsp_data_memory[place ^ 3]; }
    static s16 sample(u32 place) { return s16(byte(place) << 8 | byte(place + 1)); }
    // Writes the high byte first, as sample reads it: -2 becomes 0xFF, 0xFE.
    static void put(u32 place, std::initializer_list<s32> samples) {
        for (const s32 sample : samples) {
            byte(place++) = u8(sample >> 8);
            byte(place++) = u8(sample);
        }
    }
    static std::vector<s32> samples(u32 place, u32 count) {
        std::vector<s32> result;
        for (u32 i = 0; i < count; ++i) result.push_back(sample(place + 2 * i));
        return result;
    }
    // A whole word needs no turning of its place: copied in the host's order, its bytes are where
    // byte-wise access with ^ 3 expects them.
    void put_word(u32 address, u32 word) { std::memcpy(&guest[address], &word, sizeof word); }

    u32 run(const std::vector<Command>& commands) {
        for (u32 i = 0; i < commands.size(); ++i) {
            put_word(list + 8 * i, commands[i].w0);
            put_word(list + 8 * i + 4, commands[i].w1);
        }
        return run_list(u32(commands.size()) * 8);
    }
    // 1 is returned for a list that came to its end, 3 for one with a code that has no routine.
    u32 run_list(u32 size) {
        put_task(size);
        return rsp::aspMain(guest.data(), 0);
    }
    // The task names the list by an address with the top bit set, as the console's own programs
    // do, and its size in bytes.
    static void put_task(u32 size) {
        vesperin::OSTask task;
        task.data = 0x80000000 | list;
        task.data_size = size;
        std::memcpy(&rsp_data_memory[0xFC0], task.words.data(), sizeof task);
    }
};

TEST_F(AudioMicrocode, WorksOnWholeStepsButTransfersSingleBytes) {
    // Clearing and moving go in steps of 16 bytes and take at least one step, so 0 gives 16 and 17
    // gives 32. Loading keeps to the exact number, even 0.
    const struct {
        const char* name;
        Command command;
        u32 changed; // bytes from the buffers' start on
    } cases[]{
        {"clear nothing", {0x02000000, 0}, 16}, {"clear 16", {0x02000000, 16}, 16},
        {"clear 17", {0x02000000, 17}, 32},     {"move nothing", {0x0A000200, 0}, 16},
        {"move 17", {0x0A000200, 17}, 32},      {"load nothing", {0x04000000, 0x123450}, 0},
        {"load 5", {0x04005000, 0x123450}, 5},
    };
    for (const auto& c : cases) {
        // All is 0x55 but the 64 zeros to move from. Guest memory is zero too, so the zeros at the
        // buffers' start are the bytes a command wrote.
        rsp_data_memory.fill(0x55);
        for (u32 i = 0; i < 64; ++i) byte(buffers + 0x200 + i) = 0;
        run({c.command});
        u32 changed = 0;
        while (byte(buffers + changed) == 0) ++changed;
        EXPECT_EQ(changed, c.changed) << c.name;
    }

    // Each byte holds its distance from 0x123440. Loading 3 bytes from 0x123456 starts at 0x123450
    // instead, with 0x10, while place 1 in the buffers is kept as it is. Of the two saves, the
    // second has length 0 and must write nothing.
    for (u32 i = 0; i < 64; ++i) guest[(0x123440 + i) ^ 3] = u8(i);
    run({{0x04003001, 0x80123456}, {0x06002001, 0x80200007}, {0x06000000, 0x80200008}});
    EXPECT_EQ(samples(buffers, 2), (std::vector<s32>{0x0010, 0x1112})) << "from whole 8 bytes on";
    EXPECT_EQ(guest[0x200000 ^ 3], 0x10);
    EXPECT_EQ(guest[0x200001 ^ 3], 0x11);
    EXPECT_EQ(guest[0x200002 ^ 3], 0);
}

TEST_F(AudioMicrocode, DecodesFrames) {
    // A book whose first predictor adds nothing, and whose second repeats the sample before.
    constexpr s32 one = 2048;
    // The second predictor begins after 32 bytes, and its latter half weighs the last sample. 2048
    // stands for one there.
    put(0x3F0 + 32 + 16, {one, one, one, one, one, one, one, one});
    const auto put_frames = [] {
        // Two frames of 9 bytes. 0x30 means a shift by 3 and the first predictor, so the digits 1,
        // 2 and 8 become 8, 16 and -64. 0x01 means no shift and the second predictor, which adds
        // each digit to the sample before: 1, then 1 on and on, then 2, and with 0xF, or -1, back
        // to 1.
        const u8 frames[]{0x30, 0x12, 0x34, 0x56, 0x78, 0x9A, 0xBC, 0xDE, 0xF0, 0x01, 0x10, 0, 0, 0, 0, 0, 0, 0x1F};
        // From an odd place on, since the input needn't be aligned.
        for (u32 i = 0; i < sizeof frames; ++i) byte(buffers + 3 + i) = frames[i];
    };
    const std::vector<s32> first{8, 16, 24, 32, 40, 48, 56, -64, -56, -48, -40, -32, -24, -16, -8, 0};
    const std::vector<s32> second{1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 2, 1};
    constexpr u32 state = 0x1000, loop = 0x2000, output = 0x170;
    // Only high bytes are set, so the samples are 0x100 in the state and 0x200 in the loop.
    for (u32 i = 0; i < 16; ++i) guest[(state + 2 * i) ^ 3] = 1, guest[(loop + 2 * i) ^ 3] = 2;

    // The output begins with the 16 samples that came before, from zeros, the loop or the state,
    // and the decoded frames follow. 32 bytes are one frame of 16 samples.
    const struct {
        const char* name;
        u32 flags, bytes;
        s32 before; // what the output begins with
        u32 frames;
    } cases[]{
        {"from the state", 0, 32, 0x100, 1},
        {"from the loop", 2, 32, 0x200, 1},
        {"from the start, whatever else is said", 3, 32, 0, 1},
        {"a frame for a single byte more", 1, 33, 0, 2},
        {"nothing", 0, 0, 0x100, 0},
    };
    for (const auto& c : cases) {
        // Each run saves its last 16 samples over the state, so it has to be written anew.
        for (u32 i = 0; i < 16; ++i) guest[(state + 2 * i) ^ 3] = 1, guest[(state + 2 * i + 1) ^ 3] = 0;
        put_frames();
        run({{0x0F000000, loop}, {0x01000000 | state, c.flags << 28 | c.bytes << 16 | 3 << 12 | output}});
        std::vector<s32> expected(16, c.before);
        if (c.frames > 0) expected.insert(expected.end(), first.begin(), first.end());
        if (c.frames > 1) expected.insert(expected.end(), second.begin(), second.end());
        EXPECT_EQ(samples(buffers + output, u32(expected.size())), expected) << c.name;
        std::vector<s32> saved;
        for (u32 i = 0; i < 32; i += 2) saved.push_back(s16(guest[(state + i) ^ 3] << 8 | guest[(state + i + 1) ^ 3]));
        // When nothing is decoded, these are the 16 samples that were loaded.
        EXPECT_EQ(saved, std::vector<s32>(expected.end() - 16, expected.end())) << c.name;
    }
}

TEST_F(AudioMicrocode, ResamplesWithoutSeams) {
    constexpr u32 state = 0x1000, input = 0x400;
    s32 next = 0; // of a ramp: any place on it has the value of that place
    // The position tells how much input has been used up by the end of a run. The output lags
    // three samples behind, so the first one belongs to place -3.
    double position = 0, expected = -3;
    // 0x8000 is the input's own speed. At 0xC000, 184 samples of output take 276 of input.
    for (const u32 pitch : {0x8000u, 0xC000u, 0x2345u, 0xFFFEu}) {
        for (u32 i = 0; i < 3; ++i) {
            position += 184.0 * pitch / 0x8000;
            // Each run gets just the new samples it uses up, always from the input's start. The
            // fraction of a sample left over counts towards the next run, so some runs at 0x2345
            // get 50 and others 51.
            for (u32 place = buffers + input; next < s32(position); place += 2, ++next) put(place, {8 * next});
            // Set for the very first run only. The later ones go on from the state, also across a
            // change of pitch, and a seam would show as a step in the ramp.
            const u32 flags = expected < 0 ? 1 : 0;
            run({{0x05000000 | state, flags << 30 | pitch << 14 | input << 2}});
            // The first few samples are left out, where the filter still reaches into the silence
            // before the ramp.
            for (u32 sample_number = 0; sample_number < 184; ++sample_number, expected += pitch / 32768.0)
                if (expected > 1) {
                    ASSERT_NEAR(sample(buffers + 2 * sample_number), 8 * expected, 1) << pitch << ' ' << sample_number;
                }
        }
    }
    put(buffers + input, {30000, 30000, 30000, 30000});
    // The 1 in the lowest bits chooses the output 0x170 further on. The input's first sample comes
    // out as number 3, by the same lag as above.
    run({{0x05000000 | state, 1u << 30 | 0x8000 << 14 | input << 2 | 1}});
    EXPECT_EQ(sample(buffers + 0x170 + 2 * 3), 30000) << "the second buffer";
}

TEST_F(AudioMicrocode, MixesAndInterleaves) {
    put(buffers + 0x100, {20000, -20000, 1, 32767});
    put(buffers + 0x300, {20000, -20000, 5, -32768});
    run({{0x0C000000, 0x01000300}});
    EXPECT_EQ(samples(buffers + 0x300, 4), (std::vector<s32>{20000, -20000, 5, -32768})) << "gain 0 keeps all";
    // A gain just below one: 20000 + 20000 is cut to 32767 and the negative sum to -32768, while
    // -32768 + 32766 gives -2.
    run({{0x0C007FFF, 0x01000300}});
    EXPECT_EQ(samples(buffers + 0x300, 4), (std::vector<s32>{32767, -32768, 6, -2}));

    put(0x9D0, {1, 2, 3});
    put(0xB40, {-1, -2, -3});
    // Interleaving takes its two inputs from fixed places, so the second word can be anything.
    run({{0x0D000000, 0x12345678}});
    EXPECT_EQ(samples(buffers, 6), (std::vector<s32>{1, -1, 2, -2, 3, -3}));
}

TEST_F(AudioMicrocode, VolumesReachTheirTargetsAndStay) {
    constexpr u32 state = 0x1000, left = 0x9D0, right = 0xB40, wet_left = 0xCB0, wet_right = 0xE20;
    // Runs the commands on 184 input samples of 0x4000, with the two outputs and the two for the
    // effect emptied so that only this run is measured.
    const auto play = [&](std::vector<Command> commands) {
        for (u32 place = left; place < wet_right + 368; ++place) byte(place) = 0;
        for (u32 place = buffers; place < buffers + 368; place += 2) put(place, {0x4000});
        run(commands);
    };
    // Left from 0 to 0x4000 in 256 samples, right from 0x4000 down to 0 in 92; half of it goes to the effect.
    play({{0x09004000, 0x02000000},
          {0x09060000, 0x7FFF4000},
          {0x09040000, u32(-s32(0x4000 * 65536.0 / 11.5))},
          {0x03014000, state}});
    // The input is half of full scale, so twice the output is the volume.
    const auto volume = [&](u32 output, u32 i) { return sample(output + 2 * i) * 2; };
    for (u32 i = 0; i < 184; ++i) {
        // 0x4000 in 256 samples is 64 for each; on the right, 0x4000 in 92 is about 178.1.
        ASSERT_NEAR(volume(left, i), 64 * (i + 1), 4) << i;
        ASSERT_NEAR(volume(right, i), std::max(0.0, 0x4000 - 178.1 * (i + 1)), 4) << i;
        ASSERT_NEAR(volume(wet_left, i), volume(left, i) / 2, 4);
        ASSERT_NEAR(volume(wet_right, i), volume(right, i) / 2, 4);
    }
    play({{0x09001234, 0x12341234},
          {0x09061234, 0x12341234},
          {0x03001234, state}}); // other volumes are for other voices
    for (u32 i = 0; i < 184; ++i) {
        // The ramp goes on from the saved state with step 185, reaches 0x4000 at step 256 and
        // stays there.
        ASSERT_NEAR(volume(left, i), std::min(0x4000u, 64 * (i + 185)), 4) << i;
        ASSERT_EQ(volume(right, i), 0);
    }
}

TEST_F(AudioMicrocode, RunsListsInPieces) {
    // One more command than the 40 that fit into one piece, so the last comes in a second piece by
    // itself.
    std::vector<Command> commands(41, {0, 0});
    commands.back() = {0x09000007, 0};
    EXPECT_EQ(run(commands), 1u);
    EXPECT_EQ(sample(0xFE0), 7);
    EXPECT_EQ(sample(0x2B2), 7) << "the second piece lies where the first did";

    testing::internal::CaptureStderr();
    // The run ends at the code without a routine. The command behind it would have left 9.
    EXPECT_EQ(run({{0x09000008, 0}, {0x40000000, 5}, {0x09000009, 0}}), 3u);
    EXPECT_EQ(sample(0xFE0), 8);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Unhandled jump target 0x0040 in microcode aspMain"),
              std::string::npos);
}

/// Any words at all, and lists that write over themselves. What matters is that it ends, and where it writes: under the
/// address checks, a byte outside of either memory is found.
TEST_F(AudioMicrocode, StaysInsideItsMemories) {
    // A fixed seed, so that a failure comes again with the same lists.
    std::mt19937 random(1);
    for (u32 i = 0; i < 3000; ++i) {
        std::vector<Command> commands(1 + random() % 50);
        // Codes 0 to 15 only, which all have a routine, so each list has to run to its end.
        for (Command& command : commands) command = {u32(random() % 16 << 24 | random() % 0x1000000), u32(random())};
        ASSERT_EQ(run(commands), 1u);
    }
}

TEST_F(AudioMicrocode, DoesWhatThePlainOneDoes) {
    // Places are multiples of 8 below 0x80000, far from the list at 0x700000, which a stray write
    // would change for one of the two only.
    constexpr u32 code_mask = 0xFF000000, low_place = 0x0007FFF8; // away from the list
    std::mt19937 random(2);
    for (u8& value : guest) value = u8(random());
    std::vector<u8> copy = guest;
    PlainMicrocode plain(copy.data());
    // Both have to know the same loop address before the first random frame may ask for it.
    run({{0x0F000000, 0x1000}});
    plain.execute(0x0F000000, 0x1000);

    for (u32 i = 0; i < 20000; ++i) {
        static constexpr u32 codes[]{1, 2, 3, 4, 5, 6, 9, 10, 11, 12, 13, 15};
        Command command{codes[random() % std::size(codes)] << 24 | (u32(random()) & ~code_mask), u32(random())};
        switch (command.w0 >> 24) {
        case 1: // neither over its book nor over its input
            command.w0 &= code_mask | low_place;
            // Leaves at most 0x3FF bytes to decode and puts the output at 0x170 or later, behind
            // the input.
            command.w1 = (command.w1 & 0xF3FFF000) | (0x170 + random() % 0x480);
            break;
        case 5: command.w0 &= code_mask | low_place; break;
        case 3:
        case 6: command.w1 &= low_place; break;
        }
        // In between, commands work on what the ones before them left, which also finds
        // differences that build up.
        if (i % 50 == 0)
            for (u8& value : rsp_data_memory) value = u8(random());
        // The microcode copies its list to 0x2B0 in data memory, which the plain one doesn't do.
        // With the command and the task there beforehand, both memories can be compared whole.
        for (u32 k = 0; k < 8; ++k) byte(0x2B0 + k) = u8((k < 4 ? command.w0 : command.w1) >> (24 - k % 4 * 8));
        put_task(8);
        for (u32 place = 0; place < 0x1000; ++place) plain.memory[place] = byte(place);

        run({command});
        plain.execute(command.w0, command.w1);
        for (u32 place = 0; place < 0x1000; ++place)
            ASSERT_EQ(byte(place), plain.memory[place])
                << std::hex << command.w0 << ' ' << command.w1 << " at " << place;
    }
    // Only run wrote a command into guest memory, so its last 8 bytes are copied over before the
    // two are compared.
    std::memcpy(&copy[list], &guest[list], 8);
    EXPECT_TRUE(guest == copy);
}

} // namespace

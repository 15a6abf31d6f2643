/*
 * Tests the game's decompressor, on known blocks, against the compressor, and with noise. The
 * packed bytes are written into the game's memory and unpacked there, and what comes out is read
 * back. The window is shared by all blocks and keeps its contents between them, so tests that
 * depend on it fill it first.
 */
#include "game/system/decompressor.hpp"
#include "cartridge/compress.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <chrono>
#include <random>

using namespace game;
using cartridge::Bytes;

class Decompression : public testing::Test {
protected:
    GameMachine machine;
    // The packed data has 815360 bytes before it would reach the place it is unpacked to.
    static constexpr u32 packed_place = 0x80211300, place = 0x802D8400;

    static Bytes read(u32 from, u32 size) {
        Bytes bytes(size);
        read_bytes(bytes, from);
        return bytes;
    }
    /// As the game's loaders do it.
    static Bytes unpack(std::span<const u8> packed, u32 from = packed_place, u32 to = place) {
        // No length is handed over: the block itself says where it ends. How much came out is seen
        // from how far the destination has moved, and the source must stop exactly behind the
        // packed bytes.
        write_bytes(from, packed);
        const Local<Decompressor> state;
        decompress_init(state, Ptr<u8>(from), Ptr<u8>(to));
        EXPECT_EQ(decompress_run(state), 0);
        EXPECT_EQ(state->source.value().address, from + packed.size()) << "all was read";
        return read(to, state->destination.value().address - to);
    }
    static std::string unpack_text(std::initializer_list<u8> packed) {
        const Bytes bytes = unpack(Bytes(packed));
        return {bytes.begin(), bytes.end()};
    }
};

TEST_F(Decompression, ReadsTheGamesFormat) {
    EXPECT_EQ(unpack_text({0x00, 0x00}), "");
    EXPECT_EQ(unpack_text({0xB0, 0xD8, 0xAC, 0x60, 0x00, 0x00}), "abc");
    EXPECT_EQ(unpack_text({0xB0, 0xD8, 0xAC, 0x60, 0x00, 0x4C, 0x00, 0x00}), "abcabcabc");

    // The window keeps what earlier blocks left, and goes round at its end: 'x' stands in its last place, then in 0.
    decompress_window[0x3FFF] = 'x';
    decompress_window[0] = 'y';
    EXPECT_EQ(unpack_text({0x7F, 0xFE, 0x00, 0x00, 0x00}), "xyx") << "the third is the first that came out";
}

/// Data as the cartridge holds it: runs, repetitions near and far, and noise.
static Bytes make_data(std::mt19937& random, size_t size) {
    // Kind 0 is a run of one value, kind 1 noise, and the other two repeat earlier data. A
    // repetition may read what it has just written: "ab" with from 1 and length 3 becomes "abbbb".
    // Only the very first byte finds nothing to repeat and is random.
    Bytes data;
    const auto pick = [&](size_t limit) { return std::uniform_int_distribution<size_t>(0, limit - 1)(random); };
    while (data.size() < size) {
        const size_t length = 1 + pick(60), kind = pick(4);
        const size_t from = data.empty() ? 0 : pick(data.size());
        const u8 value = u8(random());
        for (size_t i = 0; i < length; ++i)
            data.push_back(kind == 0 ? value : kind == 1 || data.size() <= from + i ? u8(random()) : data[from + i]);
    }
    // The last stretch may have gone up to 59 bytes too far.
    data.resize(size);
    return data;
}

TEST_F(Decompression, ReadsWhatTheCompressorMakes) {
    std::mt19937 random(7);
    // Among them are sizes just below, at and above the 0x4000 bytes of the window, where its
    // places are used again.
    for (const size_t size : {0, 1, 2, 3, 18, 19, 500, 0x3FFF, 0x4000, 0x4001, 100000}) {
        const Bytes data = make_data(random, size), packed = cartridge::compress(data);
        EXPECT_EQ(unpack(packed), data) << size;
    }
    for (int i = 0; i < 300; ++i) {
        const Bytes data = make_data(random, random() % 3000);
        ASSERT_EQ(unpack(cartridge::compress(data)), data) << i;
    }
    // 18000 equal bytes are 1000 copies of 18, at 19 bits each: 2375 bytes, with 10 to spare for
    // the start and the end.
    EXPECT_LT(cartridge::compress(Bytes(18000)).size(), 18000 / 18 * 19 / 8 + 10u);

    const Bytes data = make_data(random, 3000);
    EXPECT_EQ(unpack(cartridge::compress(data), 0x81000000, 0x81100000), data) << "mods' memory lies behind the game's";
}

TEST_F(Decompression, StaysInItsBuffersWhateverItReads) {
    const bool long_run = std::getenv("KESTRUN_LONG_TESTS") != nullptr;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(long_run ? 120 : 1);
    constexpr u32 guard = 64;
    // Short runs repeat the same blocks in the same order, though the clock decides how many; long
    // ones try new blocks each time.
    std::mt19937 random(long_run ? std::random_device()() : 1);
    size_t full = 0, rounds = 0;
    for (; std::chrono::steady_clock::now() < end; ++rounds) {
        // Noise, or a good block with a few wrong bits or without its end.
        Bytes packed(random() % 400);
        for (u8& byte : packed) byte = u8(random());
        // Three rounds in four use a real block with up to three flipped bits, and about half of
        // those lose part of their end. Pure noise would seldom get far into the format.
        if (random() % 4 != 0) {
            packed = cartridge::compress(make_data(random, random() % 1000));
            for (u32 i = random() % 4; i > 0; --i) packed[random() % packed.size()] ^= u8(1 << random() % 8);
            packed.resize(packed.size() - random() % 2 * (random() % packed.size()));
        }
        // The room is chosen apart from the data, so often it is too small and the limit is put to
        // use.
        const u32 size = u32(packed.size()), room = random() % 2000;

        // What lies behind the block must not matter.
        Bytes results[2];
        for (const u8 rest : {0x00, 0xFF}) {
            // A damaged block may copy from places it never wrote. What the first pass left there
            // would make the second differ.
            fill_memory(decompress_window.address, 0, decompress_window.count);
            write_bytes(packed_place, packed);
            fill_memory(packed_place + size, rest, 3000);
            fill_memory(place - guard, 0xA5, guard + room + 20000);
            const u32 unpacked = decompress_block(Ptr<u8>(packed_place), size, Ptr<u8>(place), room);
            ASSERT_LE(unpacked, room);
            // Counts passes, of which each round has two, where the room was filled to the last
            // byte.
            full += unpacked == room;
            ASSERT_EQ(read(place - guard, guard), Bytes(guard, 0xA5));
            // Even inside the room nothing may be touched behind the size that was returned.
            ASSERT_EQ(read(place + unpacked, room - unpacked + 20000), Bytes(room - unpacked + 20000, 0xA5));
            results[rest & 1] = read(place, unpacked);
        }
        ASSERT_EQ(results[0], results[1]);
    }
    // Guards against a test that passes without having tried much: there must be enough rounds,
    // and the limit must really have been met.
    EXPECT_GT(rounds, 100u);
    EXPECT_GT(full, rounds / 10);
}

TEST_F(Decompression, EndsWithTheConsolesMemory) {
    // Nobody knows how long this block is, and it never ends.
    const u32 last = memory_start + console_memory_size - 1000;
    fill_memory(last, 0xFF, 1000);
    const Local<Decompressor> state;
    // Source and destination are the same place, 1000 bytes before the end, so output soon reaches
    // the limit unless unpacking stops earlier.
    decompress_init(state, Ptr<u8>(last), Ptr<u8>(last));
    decompress_run(state);
    EXPECT_LE(state->destination.value().address, memory_start + console_memory_size);
}

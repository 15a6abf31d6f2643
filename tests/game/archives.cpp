/*
 * Packs an archive into a made-up cartridge and reads its entries back through the game's own
 * reads, which run on the game's threads; then checks how frames become a clock's time and how
 * long strings are.
 */
#include "game/system/archives.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/system/clock.hpp"
#include "game/text/strings.hpp"
#include "tests/game/game_threads.hpp"

#include <gtest/gtest.h>

using namespace game;

TEST(Archives, GiveTheirEntries) {
    const std::vector<cartridge::Bytes> entries{{1, 2, 3}, {}, cartridge::Bytes(0x2001, 7)};
    // The archive begins at 0x100, behind bytes that are no archive, so a read that forgot the
    // start would get 0xEE.
    cartridge::Bytes image(0x100, 0xEE);
    const cartridge::Bytes archive = cartridge::pack_archive(entries);
    image.insert(image.end(), archive.begin(), archive.end());
    image.resize(image.size() + 4);
    trelix::release_rom_image(image);

    GameThreads threads;
    threads.play([&] {
        pi_setup();
        const Ptr<u8> buffer(0x80300000);
        for (u32 i = 0; i < entries.size(); ++i) {
            ASSERT_EQ(rom_archive_read_entry(buffer, {0x100}, i), entries[i].size());
            cartridge::Bytes read(entries[i].size());
            guest::read_bytes(read, buffer.address);
            EXPECT_EQ(read, entries[i]) << i;
        }
        // Entry 3 is the first that doesn't exist, and the other number would wrap to 0 if one
        // were added. Both give 0, as the empty entry does, so the result alone doesn't tell them
        // apart.
        for (const u32 missing : {3u, 0xFFFFFFFFu}) {
            EXPECT_EQ(rom_archive_read_entry(buffer, {0x100}, missing), 0u);
            EXPECT_EQ(*buffer.as<u32>(), 3u) << "the count is there";
        }
    });
}

TEST(Clock, CountsThirtyFramesASecond) {
    const GameMachine machine;
    const Ptr<u32> clock = GameMachine::scratch<u32>();
    // Parts of a second are dropped, so 29 frames are none. The last row is 11'999'999 seconds, or
    // 3333 hours, 19 minutes and 59 seconds; of the hours the clock keeps 33.
    const struct {
        u32 frames, hours, minutes, seconds;
    } cases[]{{29, 0, 0, 0}, {30 * 3599, 0, 59, 59}, {30 * 3600, 1, 0, 0}, {359'999'999, 33, 19, 59}};
    for (const auto& c : cases) {
        frames_to_clock(c.frames, clock, clock + 1, clock + 2);
        EXPECT_EQ(clock[0], c.hours) << c.frames;
        EXPECT_EQ(clock[1], c.minutes) << c.frames;
        EXPECT_EQ(clock[2], c.seconds) << c.frames;
    }
    EXPECT_EQ(string_length(GameMachine::text("")), 0u);
    EXPECT_EQ(string_length(GameMachine::text("seven..")), 7u);
}

/*
 * Runs short pieces of game code against cartridge images made on the spot, and checks what
 * arrives in the game's memory. Each test releases its image, starts the game's threads and calls
 * pi_setup before it reads. On the way routines are replaced, to note the size of a transfer or to
 * change where data goes, and a replacement can still pass the call on through the routine's
 * function.
 */
#include "game/system/cartridge_reads.hpp"
#include "cartridge/compress.hpp"
#include "tests/game/game_threads.hpp"

#include <gtest/gtest.h>

using namespace game;

TEST(CartridgeReads, ComeInPieces) {
    // Static, because the replacement below is a lambda without captures and could not reach a
    // local.
    static std::vector<u32> pieces;
    std::vector<u8> image(0x20000);
    // Without i / 256 the bytes would repeat every 256, and a piece of 0x4000 fetched from the
    // place of another would look right. With it, neighbouring pieces differ by 64.
    for (size_t i = 0; i < image.size(); ++i) image[i] = u8(i * 7 + i / 256);
    trelix::release_rom_image(image);

    GameThreads threads;
    threads.play([&] {
        pi_setup();
        guest::replace_routine(routines<osEPiStartDma_trelix>[0], [](u8* memory, trelix_context* c) {
            pieces.push_back(Ptr<CartridgeRequest>(u32(c->r[5]))->size);
            routines<osEPiStartDma_trelix>[0].function(memory, c);
        });
        const Ptr<u8> to(0x80300000);
        EXPECT_TRUE(rom_read_dma({0x1234}, to, 0x9000));
        EXPECT_EQ(pieces, (std::vector<u32>{0x4000, 0x4000, 0x1000}));
        // One byte more than was asked for: the last must still be 0, or the read ran past its
        // end.
        std::vector<u8> read(0x9001);
        guest::read_bytes(read, to.address);
        EXPECT_EQ(read.back(), 0);
        read.pop_back();
        EXPECT_TRUE(std::equal(read.begin(), read.end(), image.begin() + 0x1234));
        EXPECT_TRUE(rom_read_dma({0x1234}, to, 0));
        EXPECT_EQ(pieces.size(), 3u);

        pieces.clear();
        // 0x1811 bytes go out as 0x1800 and 0x12, since an odd rest is rounded up to an even size.
        rom_read_chunked({0x1235}, to, 0x1800 + 0x11);
        EXPECT_EQ(pieces, (std::vector<u32>{0x1800, 0x12}));
        read.resize(0x1813);
        guest::read_bytes(read, to.address);
        EXPECT_TRUE(std::equal(read.begin(), read.end() - 1, image.begin() + 0x1235));
    });
}

TEST(CartridgeReads, LetModsChangeWhatTheGameUnpacks) {
    const std::vector<u8> packed = cartridge::compress(std::vector<u8>(100, 7));
    std::vector<u8> image(0x2000);
    std::ranges::copy(packed, image.begin() + 0x1000);
    trelix::release_rom_image(image);
    GameThreads threads;
    threads.play([size = u32(packed.size())] {
        pi_setup();
        const Ptr<CartridgeRange> block(0x80310000);
        block->start = CartridgeOffset{0x1000};
        block->end = CartridgeOffset{0x1000 + size};
        const Ptr<u8> to(0x80300000);
        const auto unpack = [&] { return rom_unpack(*block, to.address, to.address + 60); };
        EXPECT_EQ(unpack(), 60u);
        EXPECT_EQ(to[60], 0) << "there was no room";

        // Register 5 holds the place to unpack to. Moved up by 20 of the 60 bytes, it leaves room
        // for 40.
        guest::replace_routine(routines<rom_read_packed>[0], [](u8* memory, trelix_context* c) {
            c->r[5] += 20;
            routines<rom_read_packed>[0].function(memory, c);
        });
        EXPECT_EQ(unpack(), 40u) << "it still ends where the room does";

        guest::replace_routine(routines<rom_read_packed>[0], [](u8* memory, trelix_context* c) {
            c->r[5] = s32(0x81000000);
            routines<rom_read_packed>[0].function(memory, c);
        });
        EXPECT_EQ(unpack(), 100u) << "mods have more room in their own memory";

        // Nothing is passed on here, so the result of rom_unpack can only come from unpacked_size,
        // which a full replacement has to set itself.
        guest::replace_routine(routines<rom_read_packed>[0], [](u8*, trelix_context* c) {
            *Ptr<u8>(u32(c->r[5])) = 8;
            unpacked_size = 1;
        });
        EXPECT_EQ(unpack(), 1u);
        EXPECT_EQ(to[0], 8);
    });
}

TEST(CartridgeReads, UnpackBlocks) {
    std::vector<u8> image(0x2000);
    const u8 packed[]{0xB0, 0xD8, 0xAC, 0x60, 0x00, 0x4C, 0x00, 0x00}; // three letters, then the same twice more
    std::ranges::copy(packed, image.begin() + 0x1000);
    trelix::release_rom_image(image);
    GameThreads threads;
    threads.play([] {
        pi_setup();
        for (const Ptr<char> to : {Ptr<char>(0x80300000), Ptr<char>(0x81000000)}) { // the game's memory, and a mod's
            rom_read_packed({0x1000}, to.as<u8>(), sizeof packed);
            EXPECT_EQ(unpacked_size, 9u);
            EXPECT_EQ(guest::read_text(to, 9), "abcabcabc");
        }
    });
}

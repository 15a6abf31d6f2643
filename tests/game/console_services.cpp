/*
 * Tests console services in the game's memory: a lock between threads, chains of pages in a pak's
 * table, checksums, and the parsing of controller answers. The page tests share one fixture, whose
 * table keeps its changes from one allocation to the next.
 */
#include "game/system/console_services.hpp"
#include "tests/game/game_threads.hpp"

#include <gtest/gtest.h>

using namespace game;

TEST(ConsoleServices, LockLetsOneThreadIn) {
    GameThreads threads;
    threads.play([&] {
        std::string order;
        access_lock_take();
        // The new thread runs at once, writes 'a' and waits for the lock. Giving the lock back
        // lets it write 'b' before the order is compared.
        threads.start(20, [&] {
            order += 'a';
            access_lock_take();
            order += 'b';
            access_lock_give();
        });
        order += 'c';
        access_lock_give();
        EXPECT_EQ(order, "acb");
        access_lock_take();
    });
}

struct PakPages : testing::Test {
    GameMachine machine;
    const Ptr<PakFileSystem> pak = GameMachine::scratch<PakFileSystem>();
    const Ptr<PageTable> table = GameMachine::scratch<PageTable>(0x100);
    const Ptr<s32> first = GameMachine::scratch<s32>(0x300);

    PakPages() {
        pak->first_data_page = 5;
        for (const u32 page : {2, 6, 7, 100, 127}) table->entries[page] = u16(PageTable::free_page);
    }
    // Returns the first page, the number of pages found, and the last page if there were too few,
    // otherwise 0.
    std::vector<s32> allocate(s32 wanted, u8 bank) {
        page_chain_alloc(pak, table, wanted, first, bank, first + 1, first + 2);
        return {first[0], first[1], first[2]};
    }
};

TEST_F(PakPages, AreChained) {
    EXPECT_EQ(allocate(3, 0), (std::vector{6, 3, 0}));
    EXPECT_EQ(table->entries[6], 7);
    EXPECT_EQ(table->entries[7], 100);
    EXPECT_EQ(table->entries[100], PageTable::last_page);
    EXPECT_EQ(allocate(3, 1), (std::vector{2, 2, 127})) << "too few";
    // A link has the bank in its high byte and the page in its low one: 0x017F is bank 1, page
    // 127.
    EXPECT_EQ(table->entries[2], 0x017F);
    EXPECT_EQ(table->entries[127], PageTable::free_page) << "the chain goes on in another bank";
    table->entries[127] = 0;
    EXPECT_EQ(allocate(1, 0)[0], -1);

    const Ptr<u16> rest = first.as<u16>();
    page_chain_free(pak, table, 6, 0, rest);
    EXPECT_EQ(*rest, PageTable::last_page);
    EXPECT_EQ(allocate(3, 0), (std::vector{6, 3, 0}));
    table->entries[7] = 0x0220;
    page_chain_free(pak, table, 6, 0, rest);
    EXPECT_EQ(*rest, 0x0220) << "the next bank is another's business";
}

TEST(ConsoleServicesData, SumsAndAnswers) {
    GameMachine machine;
    const Ptr<u16> block = GameMachine::scratch<u16>();
    for (s32 i = 0; i < 14; ++i) block[i] = u16(i * 0x1001);
    id_checksum(block, block + 14, block + 15);
    // 0 to 13 add up to 91, so the sum is 0x5B05B, cut to 0xB05B. The sum of the inverted words
    // gives 0x4F97.
    EXPECT_EQ(block[14], 91 * 0x1001 & 0xFFFF);
    EXPECT_EQ(block[15], (0xFFFF * 14 - 91 * 0x1001) & 0xFFFF);

    *Ptr<u8>(0x80169E08) = 2;
    guest::write_bytes(0x801CB070, std::array<u8, 16>{0, 0, 4, 0, 5, 0, 1, 0, 0, 0, 0x84, 0, 5, 0, 1, 0});
    const Ptr<u8> connected = block.as<u8>();
    const auto statuses = GameMachine::scratch<vesperin::ControllerStatus>(0x40);
    controller_status_parse(connected, statuses);
    EXPECT_EQ(*connected, 1);
    EXPECT_EQ(statuses[0].type, 5);
    EXPECT_EQ(statuses[0].status, 1);
    // 0x84 has its high bit set, which comes out as 0x80 >> 4 = 8. The type then stays 0, although
    // a 5 follows.
    EXPECT_EQ(statuses[1].error, 8);
    EXPECT_EQ(statuses[1].type, 0);
}

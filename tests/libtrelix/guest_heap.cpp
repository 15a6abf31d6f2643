/*
 * Tests the heap from two sides. The first group calls the exported functions as a mod would, with
 * arguments and results in guest registers and a heap at 0x81000000. The second runs the same kind
 * of heap in host memory through thousands of random steps beside a map of the live blocks, and
 * compares addresses, contents and statistics. In both, a block takes its size plus a 16-byte
 * header, rounded up to a power of two, and 160 bytes at the start are never handed out.
 */
#include "libtrelix/guest_heap.hpp"

#include "guest/function_table.hpp"
#include "tests/support/guest_machine.hpp"

#include <gtest/gtest.h>

#include <map>
#include <random>

using namespace trelix;

/// The heap as mods see it.
struct GuestHeap : testing::Test {
    GuestMachine machine;
    GuestHeap() {
        register_heap_exports();
        init_guest_heap(0x81000000);
    }

    // Follows the guest's calling convention: the first argument goes into r4 and the result comes
    // from r2, both 64 bits wide, with the low half as the address.
    u32 call(const char* name, u32 argument) {
        machine.registers.r[4] = guest::sign_extend(argument);
        find_base_export(name)(guest::memory, &machine.registers);
        return u32(machine.registers.r[2]);
    }
    u32 alloc(u32 amount) { return call("trelix_alloc", amount); }
    std::string free(u32 address) { // what it complains about
        testing::internal::CaptureStderr();
        call("trelix_free", address);
        return testing::internal::GetCapturedStderr();
    }
};

TEST_F(GuestHeap, HandsOutPowersOfTwo) {
    EXPECT_EQ(alloc(0), 0u);
    // 160 bytes at the start and the 16-byte header: 0xA0 + 0x10 = 0xB0. A request for 16 still
    // fits a fragment of 32, so the blocks below follow at a distance of 0x20.
    EXPECT_EQ(alloc(1), 0x810000B0u);
    EXPECT_EQ(machine.registers.r[2], 0xFFFFFFFF810000B0) << "addresses are sign-extended";
    EXPECT_EQ(alloc(16), 0x810000D0u);
    EXPECT_EQ(alloc(17), 0x810000F0u);
    EXPECT_EQ(alloc(1), 0x81000130u) << "17 bytes and their header take 64";
}

TEST_F(GuestHeap, KnowsItsLimits) {
    // One byte more than fits: with the header this is 0x10000001, which would round up to
    // 0x20000000, more than the heap has.
    EXPECT_EQ(alloc(0x10000000 - 15), 0u);
    EXPECT_EQ(alloc(0x1EFFFF60 - 15), 0u);
    // Adding the header to this overflows 32 bits; a sum that wrapped around to 15 would look like
    // a small request.
    EXPECT_EQ(alloc(0xFFFFFFFF), 0u);
    EXPECT_EQ(alloc(0x10000000 - 16), 0x810000B0u);
    EXPECT_EQ(alloc(0x10000000 - 16), 0u) << "there is but one such block";
}

TEST_F(GuestHeap, ReleasesOnlyLiveBlocks) {
    const u32 first = alloc(100), second = alloc(1000);
    // Fills the block so that addresses inside it have 0xFF bytes before them, where a header
    // would be, instead of leftover zeros.
    guest::fill_memory(second, 0xFF, 1000);
    // Like free() in C, releasing null is no error.
    EXPECT_EQ(free(0), "");
    for (const u32 address : {first + 1, first + 32, second + 64, second + 2048, 0x80000000u, 0x81000000u, 0x81000010u,
                              0x9FFFFFF0u, 0xA0000000u, 0x00000010u, 0xFFFFFFFFu})
        EXPECT_NE(free(address), "") << std::hex << address;
    EXPECT_EQ(free(first), "");
    EXPECT_NE(free(first), "") << "released twice";
    EXPECT_EQ(free(second), "");
    EXPECT_NE(free(second), "") << "released twice, and merged with its neighbours";
    // The address is the proof: the space behind the two blocks would be large enough by itself,
    // but a block there wouldn't start at the first one's place.
    EXPECT_EQ(alloc(0x10000000 - 16), first) << "everything is in one piece again";
}

/// A small heap beside a model that knows where its live blocks lie.
TEST(Heap, AgreesWithASimpleModel) {
    constexpr u32 first_fragment = 160, size = 0x40000;
    // Static because 256 KiB is a lot for a stack, and aligned to 32, the smallest fragment.
    alignas(32) static u8 memory[size];
    Heap& heap = *heap_init(memory, size);
    const u32 capacity = get_heap_statistics(heap).capacity;
    ASSERT_EQ(capacity, (size - first_fragment) / 32 * 32);

    struct Block {
        u32 fragment_size, amount;
        u8 filling;
    };
    std::map<u32, Block> blocks; // by the fragment's place
    u32 allocated = 0, peak = 0, failures = 0;

    // Walks the live blocks in order of address and measures the space between them, then the
    // space up to the end. It counts neighbouring free pieces as one, so the heap must have merged
    // them to agree.
    const auto largest_gap = [&] {
        u32 at = first_fragment, largest = 0;
        for (const auto& [place, block] : blocks) {
            largest = std::max(largest, place - at);
            at = place + block.fragment_size;
        }
        return std::max(largest, first_fragment + capacity - at);
    };
    const auto release = [&](auto found) {
        // A copy, since erasing the entry would leave a reference to it dangling.
        const auto [place, block] = *found;
        const u8* bytes = memory + place + 16;
        // Checked before the release: a changed byte means that another block or the heap's own
        // records overlapped this one.
        ASSERT_TRUE(std::all_of(bytes, bytes + block.amount, [&](u8 byte) { return byte == block.filling; }));
        ASSERT_TRUE(heap_free(heap, memory + place + 16));
        allocated -= block.fragment_size;
        blocks.erase(found);
    };

    // A fixed seed repeats the same run, so the step in a failure message can be reached again.
    std::mt19937 random(1);
    for (int step = 0; step < 50000; ++step) {
        // Phases in which the heap fills up take turns with phases in which it empties.
        if (random() % 100 < (step / 2000 % 2 ? 35u : 65u)) {
            // Picks a magnitude first, then an amount up to it, so small and large requests are
            // about equally common. The largest is 32768, which with its header takes a fragment
            // of 65536.
            const u32 amount = 1 + random() % (1u << random() % 16);
            const u32 fragment_size = std::bit_ceil(amount + 16);
            u8* block = static_cast<u8*>(heap_alloc(heap, amount));
            // An exact condition both ways: the heap may not refuse a request that a gap could
            // hold.
            ASSERT_EQ(block != nullptr, fragment_size <= largest_gap()) << "step " << step;
            if (block) {
                const u8 filling = u8(random());
                std::memset(block, filling, amount);
                const u32 place = u32(block - memory) - 16;
                const auto [added, fresh] = blocks.insert({place, {fragment_size, amount, filling}});
                ASSERT_TRUE(fresh);
                const auto next = std::next(added);
                // The map is ordered by place and its blocks don't overlap, so comparing with the
                // two neighbours is enough.
                ASSERT_LE(place + fragment_size, next == blocks.end() ? first_fragment + capacity : next->first);
                if (added != blocks.begin()) {
                    const auto previous = std::prev(added);
                    ASSERT_LE(previous->first + previous->second.fragment_size, place);
                }
                allocated += fragment_size;
                peak = std::max(peak, allocated);
            } else {
                ++failures;
            }
        } else if (!blocks.empty()) {
            release(std::next(blocks.begin(), random() % blocks.size()));
        }
        ASSERT_TRUE(heap_invariants_hold(heap)) << "step " << step;
        const HeapStatistics s = get_heap_statistics(heap);
        ASSERT_EQ(std::tie(s.allocated, s.peak_allocated), std::tie(allocated, peak)) << "step " << step;
    }
    // Without enough refusals the run would say little about a full heap.
    EXPECT_GT(failures, 100u) << "the run was to fill the heap";
    EXPECT_EQ(get_heap_statistics(heap).out_of_memory_count, failures);

    while (!blocks.empty()) release(blocks.begin());
    // Half the arena is more than any fragment used in the run, and it must start at the very
    // first place, so the pieces have been joined again.
    EXPECT_EQ(heap_alloc(heap, size / 2 - 16), memory + first_fragment + 16) << "one free fragment is left";
}

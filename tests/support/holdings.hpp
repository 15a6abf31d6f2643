/// What a game holds on to. Whoever has come back to the title should hold as much as when he was there before.
#pragma once

#include "game/objects/object_pool.hpp"

#include <filesystem>
#include <gtest/gtest.h>
#include <malloc.h>

struct Holdings {
    u32 free_objects = 0;
    std::ptrdiff_t threads, heap; // bytes

    Holdings() {
        using namespace game;
        for (Ptr<ObjectSlot> slot = free_head; slot; slot = slot->free->next) ++free_objects;
        threads = std::distance(std::filesystem::directory_iterator("/proc/self/task"), {});
        heap = std::ptrdiff_t(mallinfo2().uordblks);
    }

    void expect_as_much_as(const Holdings& before) const {
        constexpr std::ptrdiff_t noise = 256 * 1024; // of lists that grow to their full size now and then
        EXPECT_EQ(free_objects, before.free_objects);
        EXPECT_EQ(threads, before.threads);
        EXPECT_LT(heap, before.heap + noise);
    }
};

/*
 * Tests the pool that hands out object slots with records of a kind, and keeps the slots in linked
 * lists. Tests allocate a slot, claim its record as a creator would, free it again, and walk the
 * lists to see that links, order and length still agree. A record that isn't claimed stays free
 * for the next object of its kind, so claiming comes right after allocating where records have to
 * run out.
 */
#include "game/objects/object_pool.hpp"
#include "game/game_state.hpp"
#include "tests/support/guest_machine.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

using namespace game;

struct ObjectPool : testing::Test {
    GuestMachine machine;
    ObjectPool() { object_pool_init(); }

    // Follows one list from head to tail and returns the slots' addresses. Each slot must point
    // back to the one before, and the tail must be the last one reached, or null for an empty
    // list. A slot carries links for several lists, so links picks the ones to follow.
    template <class Links> static std::vector<u32> walk(Ptr<ObjectSlot> head, Ptr<ObjectSlot> tail, Links links) {
        std::vector<u32> members;
        Ptr<ObjectSlot> previous;
        for (Ptr<ObjectSlot> slot = head; slot; slot = links(slot)->next) {
            EXPECT_TRUE(links(slot)->previous == previous);
            members.push_back(slot.address);
            previous = slot;
            if (members.size() > object_slots.count) throw std::runtime_error("the list runs in a circle");
        }
        EXPECT_TRUE(tail == previous);
        return members;
    }
    static std::vector<u32> updating() {
        return walk(update_head, update_tail, [](auto slot) { return slot->updates.operator->(); });
    }
    static std::vector<u32> drawing() {
        return walk(draw_head, draw_tail, [](auto slot) { return slot->draws.operator->(); });
    }
    static std::vector<u32> tracked() {
        return walk(tracked_head, tracked_tail, [](auto slot) { return slot->tracked.operator->(); });
    }
    static std::vector<u32> free() {
        return walk(free_head, last_free_slot, [](auto slot) { return slot->free.operator->(); });
    }

    /// What an object's creator does: marks the record as used.
    static void claim(Ptr<ObjectSlot> slot, u32 in_use) { *Ptr<u16>(slot->record.value().address + in_use) = 1; }
};

TEST_F(ObjectPool, OrdersObjectsByTheirKeys) {
    const auto names_in = [](const std::vector<u32>& list) {
        std::string names;
        for (const u32 slot : list) names += char(*Ptr<u32>(slot + 0x20));
        return names;
    };
    const struct {
        char name;
        s16 order, key;
    } objects[]{{'a', 5, 64},   {'b', 1, 1},   {'c', 16, 512}, {'d', 5, 64},  {'e', 1, 1},
                {'f', 3, 4096}, {'g', 32, 32}, {'h', 16, 512}, {'i', 20, 600}};
    // An order of 32 keeps g out of the update list, and a key of 4096 keeps f out of the draw
    // list. b and e both have order 1, and e, which came later, stands first.
    for (const auto& o : objects) {
        const Ptr<ObjectSlot> slot = object_alloc(1, o.order, o.key);
        claim(slot, 0x92);
        slot->owner = Ptr<ObjectSlot>(u32(o.name));
    }
    EXPECT_EQ(names_in(updating()), "ebfadchi") << "1 to the front, 16 to the back, equal keys as they came";
    EXPECT_EQ(names_in(drawing()), "ebgadchi");
}

TEST_F(ObjectPool, HandsOutAllButTheLastSlot) {
    std::vector<Ptr<ObjectSlot>> taken;
    while (const Ptr<ObjectSlot> slot = object_alloc(5, not_updated, not_drawn)) taken.push_back(slot);
    EXPECT_EQ(taken.size(), 570u) << "the records of this kind are free until a creator claims them";
    EXPECT_EQ(free().size(), 1u);
    object_free(taken[100]);
    EXPECT_TRUE(object_alloc(5, not_updated, not_drawn) == taken[100]);
}

TEST_F(ObjectPool, RefusesKindsThatRanOut) {
    const size_t before = free().size();
    for (const s16 kind : {s16(9), s16(22), s16(-1)}) EXPECT_FALSE(object_alloc(kind, 5, 5)) << kind;
    for (u32 i = 0; i < 10; ++i) claim(object_alloc(3, 5, 5), 0x0A);
    EXPECT_FALSE(object_alloc(3, 5, 5));
    EXPECT_EQ(free().size(), before - 10);
}

TEST_F(ObjectPool, TheOldestOfTheChainedKindMakesRoom) {
    const auto take = [] {
        const Ptr<ObjectSlot> slot = object_alloc(18, 5, not_drawn);
        claim(slot, 0xAC);
        *Ptr<Ptr<ObjectSlot>>(slot->record.value().address + 0xB4) = slot;
        return slot;
    };
    std::vector<Ptr<ObjectSlot>> slots;
    for (int i = 0; i < 40; ++i) slots.push_back(take());
    object_free(slots[0]);  // the oldest
    object_free(slots[39]); // the newest
    object_free(slots[20]); // one between
    for (int i = 0; i < 3; ++i) take();
    // Kept before the next take, which makes room. Slot 0 is freed already, so slot 1 is the
    // oldest, and its record goes to the newcomer while the number of objects stays 40.
    const Ptr<ObjectRecord> oldest = slots[1]->record;
    const Ptr<ObjectSlot> newcomer = take();
    EXPECT_TRUE(newcomer->record == oldest);
    EXPECT_EQ(updating().size(), 40u);
    const Ptr<ObjectRecord> next = slots[2]->record;
    EXPECT_TRUE(take()->record == next);
}

static Ptr<ObjectSlot> updated_last;
namespace game {
void free_itself(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80030000, free_itself);
// Serves as update and as draw. It frees the slot during the very walk that called it, so the
// tests also see whether the walk finds its way on from there.
void free_itself(Ptr<ObjectSlot> slot) {
    updated_last = slot;
    object_free(slot);
}
} // namespace game

TEST_F(ObjectPool, RunsWhatTheModeEnables) {
    trelix::add_function_to_map(0x80030000, routines<free_itself>[0].function);
    const auto make = [](u16 bits, s16 key, u8 drawable) {
        const Ptr<ObjectSlot> slot = object_alloc(5, 5, key);
        slot->enable_bits = bits;
        slot->drawable = drawable;
        slot->update = callback<free_itself>;
        slot->draw = callback<free_itself>;
        return slot;
    };
    // second shares only 0x0200 with this mode: that isn't enough for an update, but it is for
    // drawing. first and third have 0x0001 and no bit outside the mode, and are updated.
    game_mode_bits = 0x0201;
    const auto first = make(0x0201, 4, 1), second = make(0x0202, 4, 1), third = make(0x0001, 4, 1);
    object_run_updates(); // the first one frees itself, and the walk goes on
    EXPECT_TRUE(updated_last == third);
    EXPECT_EQ(updating(), std::vector<u32>{second.address});

    // Neither may be drawn by the walk for key 4: one has key 8, the other isn't drawable.
    const auto other_layer = make(0x0200, 8, 1), hidden = make(0x0200, 4, 0);
    object_draw_walk(4);
    EXPECT_TRUE(updated_last == second);
    EXPECT_EQ(drawing(), (std::vector<u32>{hidden.address, other_layer.address}));
    EXPECT_FALSE(first == second);
}

TEST_F(ObjectPool, StaysWholeUnderRandomUse) {
    std::mt19937 random(7);
    const struct {
        s16 kind;
        u32 in_use;
    } kinds[]{{0, 0x92},  {1, 0x92},  {2, 0x16C}, {6, 0x02},  {7, 0x92},
              {15, 0xC4}, {18, 0xAC}, {19, 0x92}, {21, 0x02}, {20, 0x00}};
    std::vector<Ptr<ObjectSlot>> live;
    for (int step = 0; step < 10000; ++step) {
        // In the first thousand steps 65 of 100 choices allocate, in the next thousand 35, and so
        // on, so that the pool fills and drains by turns.
        if (random() % 100 < (step / 1000 % 2 ? 35 : 65)) {
            const auto& kind = kinds[random() % std::size(kinds)];
            const s16 order = s16(random() % 33), key = random() % 4 ? s16(random() % 600) : s16(not_drawn);
            const Ptr<ObjectSlot> slot = object_alloc(kind.kind, order, key);
            if (!slot) continue;
            // Room for the new object may be made by freeing an old one, whose slot then comes
            // back. Its old entry has to go, or the slot would be listed twice.
            std::erase(live, slot); // when a chained one made room
            claim(slot, kind.in_use);
            if (kind.kind == 18) *Ptr<Ptr<ObjectSlot>>(slot->record.value().address + 0xB4) = slot;
            live.push_back(slot);
        } else if (!live.empty()) {
            const size_t i = random() % live.size();
            object_free(live[i]);
            live.erase(live.begin() + long(i));
        }
        if (step % 50) continue;
        // Drops objects that were freed to make room without their slot being handed out again.
        std::erase_if(live, [](auto slot) { return slot->enable_bits == 0; });
        ASSERT_EQ(free().size(), object_slots.count - live.size());
        const auto count = [&](auto wanted) { return size_t(std::ranges::count_if(live, wanted)); };
        ASSERT_EQ(updating().size(), count([](auto slot) { return slot->update_order != not_updated; }));
        ASSERT_EQ(drawing().size(), count([](auto slot) { return slot->draw_key != not_drawn; }));
        ASSERT_LE(tracked().size(), live.size());
    }
}

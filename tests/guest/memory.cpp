/*
 * Checks how typed access to guest memory behaves: plain pointers, records, globals, block moves,
 * packed reads and the number conversions. The fixture's machine provides the memory. Many checks
 * write through one view and read through another, such as a field and a plain Ptr to the same
 * address, so that a wrong offset or byte order shows instead of cancelling itself out. Records
 * are unions whose members carry their guest offsets as template arguments, so the order of
 * declaration doesn't place them.
 */
#include "guest/memory.hpp"
#include "tests/support/guest_machine.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using namespace guest;

union Vector {
    u8 bytes[12];
    Field<0, float> x;
    Field<4, float> y;
    Field<8, float> z;
};

enum class Colour : u8 { red, green };

// The byte array fixes the size at 48, which is the step of thing + 1. Offsets follow the guest's
// layout, not the host's alignment: the double lies at 0x14, which is no multiple of 8.
union Thing {
    u8 bytes[48];
    Field<0x00, Ptr<Thing>> next;
    Field<0x04, s16> count;
    Field<0x06, u8> low;
    Field<0x07, Colour> colour;
    Inner<0x08, Vector> position;
    Field<0x14, double> weight;
    Array<0x1C, s16, 3> corners;
    Field<0x22, u16> flags;
    // Three bits of the halfword at 0x24, from bit 4 up: mask 0x0070, values 0 to 7.
    Bits<0x24, u16, 4, 3> mode;
    Array<0x28, u8, 6> letters;
};
static_assert(fits(&Thing::next, &Thing::count, &Thing::low, &Thing::colour, &Thing::position, &Thing::weight,
                   &Thing::corners, &Thing::flags, &Thing::letters));

// These can be constants and still be assigned to, as they stand for a fixed address; the value
// lies in guest memory.
inline constexpr Global<0x80100000, s16> counter;
inline constexpr Global<0x80100004, Ptr<Thing>> first_thing;
inline constexpr Global<0x80100010, Thing> the_thing;
inline constexpr GlobalArray<0x80100100, u8, 4> row;
inline constexpr GlobalText<0x80100110, 8> label;

struct Memory : testing::Test {
    GuestMachine machine;
    // Takes an offset into the host's array, without the address translation that Ptr does.
    u8 host_byte(u32 offset) const { return memory[offset]; }
};

TEST_F(Memory, LiesAsTheConsoleSeesIt) {
    *Ptr<u8>(0x80000001) = 0x11;
    *Ptr<u16>(0x80000002) = 0x2233;
    *Ptr<u32>(0x80000004) = 0x44556677;
    // Each guest word is kept in the host's little-endian order, so a byte's place within its word
    // is mirrored: guest byte 1 is host byte 1 ^ 3 = 2. The halfword at 2 lands at 2 ^ 2 = 0, low
    // byte first.
    EXPECT_EQ(host_byte(2), 0x11);
    EXPECT_EQ(host_byte(0), 0x33);
    EXPECT_EQ(host_byte(4), 0x77);
    EXPECT_EQ(*Ptr<u8>(0x80000004), 0x44) << "the highest byte comes first";

    *Ptr<double>(0x80000010) = 1.0;
    EXPECT_EQ(*Ptr<u32>(0x80000010), 0x3FF00000u) << "the high word comes first";
}

TEST_F(Memory, RecordsReadAndWriteLikeVariables) {
    const Ptr<Thing> thing(0x80200000);
    thing->count = -3;
    thing->count += 1.75; // in the wider type, then cut: -1.25
    EXPECT_EQ(thing->count, -1);
    EXPECT_EQ(thing->count++, -1);
    // The postfix form gave the old -1 and left 0, so the prefix form gets back to -1.
    EXPECT_EQ(--thing->count, -1);
    thing->low = 0xFF;
    thing->low += 2;
    // 0xFF + 2 is 0x101, cut to the field's eight bits.
    EXPECT_EQ(thing->low, 1);
    thing->colour = Colour::green;
    EXPECT_EQ(*Ptr<u8>(0x80200007), 1);
    thing->weight = -0.5;
    EXPECT_EQ(thing->weight, -0.5);

    thing->position->y = 2.5f;
    EXPECT_EQ(Ptr<Vector>(thing->position).address, 0x80200008u);
    thing->corners[2] = -7;
    // Element 2 of the s16 array lies at 0x1C + 2 * 2 = 0x20.
    EXPECT_EQ(*Ptr<s16>(0x80200020), -7);
    *Ptr<u8>(0x80200027) = 9;
    EXPECT_EQ(thing->letters[-1], 9) << "the game reads before its arrays, too";
    thing->flags = 0x0F0F;
    thing->flags.clear(0x000F);
    thing->flags |= 0x1000;
    EXPECT_EQ(thing->flags, 0x1F00);
    // Bit 0 was cleared, so this holds because one of the asked bits is set; has() doesn't require
    // both.
    EXPECT_TRUE(thing->flags.has(0x1001));
    *Ptr<u16>(0x80200024) = 0xFFFF;
    thing->mode = 2;
    EXPECT_EQ(thing->mode, 2);
    // Writing 2 replaces bits 4 to 6 and keeps the neighbours: 0xFFFF without 0x0070 is 0xFF8F,
    // and 2 << 4 adds 0x20.
    EXPECT_EQ(*Ptr<u16>(0x80200024), 0xFFAF);

    // The other side of an assignment may be a place, too.
    thing->position->x = 0.5f;
    thing->position->x += thing->position->y;
    thing->position->x *= thing->corners[2];
    // 0.5 + 2.5 is 3, times -7 is -21. Both operands are fields themselves and must be read as
    // values first.
    EXPECT_EQ(thing->position->x, -21.0f);
    thing->count -= thing->mode;
    EXPECT_EQ(thing->count, -3);

    const Ptr<Thing> other = thing + 1;
    // The destination comes first, as in memcpy. The whole record goes across, 48 bytes.
    copy(other, thing);
    EXPECT_EQ(other.address, 0x80200030u);
    EXPECT_EQ(other->position->y, 2.5f);
    // Nothing has been written at 0x80300000, so this copies zeros over the 2.5.
    copy(other->position, Ptr<Vector>(0x80300000));
    EXPECT_EQ(other->position->y, 0.0f);

    // Fields of pointers compare, follow and clear like pointers.
    thing->next = other;
    other->next = null;
    EXPECT_TRUE(thing->next == other && thing->next && !other->next && thing->next != other->next);
    thing->next->count = 12;
    EXPECT_EQ(other->count, 12);
}

TEST_F(Memory, RecordsMayStartAtAnyHalfword) {
    const Ptr<Thing> thing(0x80200002);
    thing->low = 0xAB;
    EXPECT_EQ(*Ptr<u8>(0x80200008), 0xAB);
}

TEST_F(Memory, GlobalsReadAndWriteLikeVariables) {
    counter = 7;
    counter *= 3;
    EXPECT_EQ(counter, 21);
    // Assigning a global record to a global pointer stores the record's address, 0x80100010, so
    // the next write goes through to the_thing.
    first_thing = the_thing;
    first_thing->count = 5;
    EXPECT_EQ(the_thing->count, 5);
    row[3] = 9;
    EXPECT_EQ(*(row + 3), 9);
    write_text(label, "a long text", label.room);
    // The room of 8 includes the closing zero, which leaves seven characters.
    EXPECT_EQ(label.value(), "a long ");
}

TEST_F(Memory, BytesMoveInGuestOrder) {
    const std::vector<u8> bytes{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11};
    // Four starts and sizes from 0 to 11 reach each combination of unaligned head, whole words and
    // tail that a word-wise copy has to treat apart.
    for (u32 start = 0; start < 4; ++start) {
        for (u32 size = 0; size <= bytes.size(); ++size) {
            const u32 at = 0x80001000 + start;
            fill_memory(0x80001000, 0xEE, 32);
            write_bytes(at, std::span(bytes).first(size));
            for (u32 i = 0; i < size; ++i) ASSERT_EQ(*Ptr<u8>(at + i), bytes[i]);
            // The byte behind the block must keep the filling; a copy rounded up to whole words
            // would overwrite it.
            ASSERT_EQ(*Ptr<u8>(at + size), 0xEE);
            std::vector<u8> back(size);
            read_bytes(back, at);
            ASSERT_TRUE(std::equal(back.begin(), back.end(), bytes.begin()));

            for (const s32 distance : {-3, -1, 0, 1, 4, 6}) { // overlapping, both ways
                // The previous round may have overwritten part of the source, so it is written
                // anew.
                write_bytes(at, bytes);
                // A negative distance wraps around in u32 and still gives the right address.
                // Moving up by less than the size needs a copy from the end, moving down one from
                // the start.
                copy_memory(at + u32(distance), at, size);
                for (u32 i = 0; i < size; ++i) ASSERT_EQ(*Ptr<u8>(at + u32(distance) + i), bytes[i]);
            }
        }
    }
}

TEST_F(Memory, PackedNumbersLieAnywhere) {
    const std::vector<u8> bytes{0xFF, 0x80, 0x01, 0x3F, 0xC0, 0, 0, 0, 0, 0, 0};
    for (u32 start = 0x80001000; start < 0x80001004; ++start) {
        write_bytes(start, bytes);
        // 0x80 0x01 is 0x8001, or -32767. From offset 3 on, 3F C0 00 00 is 1.5 as a float, and
        // with four more zero bytes 0.125 as a double.
        EXPECT_EQ(read_packed<s16>(start + 1), -32767);
        EXPECT_EQ(read_packed<u32>(start), 0xFF80013Fu);
        EXPECT_EQ(read_packed<float>(start + 3), 1.5f);
        EXPECT_EQ(read_packed<double>(start + 3), 0.125);
    }
#ifndef NDEBUG
    // Plain pointers insist on alignment, unlike read_packed, but by an assertion that NDEBUG
    // removes.
    EXPECT_DEATH((*Ptr<s16>(0x80001001)).value(), "is_aligned");
    EXPECT_DEATH(*Ptr<u32>(0x80001002) = 1u, "is_aligned");
#endif
}

TEST(Numbers, ConvertAsTheGameDoes) {
    const float nan = std::numeric_limits<float>::quiet_NaN(), infinity = std::numeric_limits<float>::infinity();
    // The lowest s32 doubles as the answer for whatever doesn't fit, NaN included. An input of
    // -2147483648 gives the same number as an honest result.
    const s32 out_of_range = std::numeric_limits<s32>::min();
    const struct {
        double value;
        s32 result;
    } cases[]{{1.99, 1},
              {-1.99, -1},
              {2147483647.0, 2147483647},
              {-2147483648.0, out_of_range},
              {-2147483648.9, out_of_range},
              {2147483648.0, out_of_range},
              {nan, out_of_range},
              {infinity, out_of_range},
              {-infinity, out_of_range}};
    for (const auto& c : cases) EXPECT_EQ(to_s32(c.value), c.result) << c.value;
    EXPECT_EQ(to_s32(3e9f), out_of_range);
    EXPECT_EQ(to_u32(3e9), 3000000000u);
    // Narrow types take the low bits of the whole number: 300 - 256 is 44, and -40000 + 65536 is
    // 25536.
    EXPECT_EQ(to_u8(300.5f), 44);
    EXPECT_EQ(to_s16(-40000.0f), 25536);
}

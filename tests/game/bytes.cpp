/*
 * Compares the game's byte, text and number routines with plain C++ results, on scratch memory of
 * a GameMachine. The fixture's reset writes a known pattern, the routine changes it, and
 * block_bytes reads it back as an ordinary vector. Changes stay in the block until the next reset.
 */
#include "game/system/bytes.hpp"
#include "game/text/decimal_text.hpp"
#include "game/text/strings.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <numeric>

using namespace game;

struct BytesAndTexts : testing::Test {
    GameMachine machine;
    const Ptr<u8> block = GameMachine::scratch<u8>();

    /// Forty bytes that count up.
    void reset() {
        std::array<u8, 40> bytes;
        std::iota(bytes.begin(), bytes.end(), u8(0));
        write_bytes(block.address, bytes);
    }
    std::vector<u8> block_bytes() const {
        std::vector<u8> bytes(40);
        read_bytes(bytes, block.address);
        return bytes;
    }
};

TEST_F(BytesAndTexts, MoveOverlappingBlocks) {
    const struct {
        s32 from, to;
        u32 count;
    } cases[]{{0, 1, 30}, {1, 0, 30}, {0, 8, 24}, {8, 4, 32}, {5, 5, 9}, {0, 3, 0}, {2, 30, 7}};
    // The case {8, 4, 32} reads bytes 8 to 39, the last of the block; a longer one would leave the
    // vector that memmove works on.
    for (const auto& c : cases) {
        reset();
        std::vector<u8> expected = block_bytes();
        std::memmove(&expected[size_t(c.to)], &expected[size_t(c.from)], c.count);
        EXPECT_TRUE(move_bytes(block + c.from, block + c.to, c.count) == block + c.to);
        EXPECT_EQ(block_bytes(), expected) << c.from << " to " << c.to;
    }
    reset();
    // copy_bytes takes the destination first, move_bytes the source. Byte 0 goes to 1, from there
    // to 2, and so on up to 10; byte 11 isn't reached.
    copy_bytes(block + 1, block, 10);
    EXPECT_EQ(block[10], 0) << "a plain copy repeats what it has just written";
    EXPECT_EQ(block[11], 11);
}

TEST_F(BytesAndTexts, FillCompareAndSum) {
    const auto changed = [&](auto change) {
        reset();
        change();
        const std::vector<u8> bytes = block_bytes();
        std::string map;
        for (u8 i = 0; i < 20; ++i) map += bytes[i] == i ? '.' : bytes[i] == 0 ? '0' : '*';
        return map;
    };
    EXPECT_EQ(changed([&] { clear_bytes(block + 3, 13); }), "...0000000000000....");
    EXPECT_EQ(changed([&] { fill_bytes(block + 5, 2, 0xFF); }), ".....**.............");
    EXPECT_EQ(changed([&] { fill_bytes(block, -1, 0xFF); }), "....................");

    reset();
    move_bytes(block, block + 20, 20);
    EXPECT_FALSE(compare_bytes(block, block + 20, 20));
    // Byte 39 held 19, so the halves now differ in their last byte only, which a count of 19
    // leaves out. True means that they differ.
    block[39] = 0;
    EXPECT_TRUE(compare_bytes(block, block + 20, 20));
    EXPECT_FALSE(compare_bytes(block, block + 20, 19));

    fill_bytes(block, 300, 0xFF);
    // 300 * 255 is 76500, of which the low 16 bits stay: 76500 - 65536 = 10964.
    EXPECT_EQ(byte_sum(block, 300), 10964);
    EXPECT_EQ(byte_sum(block, -1), 0);
}

TEST_F(BytesAndTexts, Texts) {
    const Ptr<char> text = GameMachine::text("abc");
    EXPECT_TRUE(find_char(text, 'c') == text + 2);
    EXPECT_TRUE(find_char(text, 'z') == null);
    EXPECT_TRUE(find_char(text, 0) == text + 3);
    EXPECT_EQ(sdk_string_length(text), 3u);
    EXPECT_TRUE(concat_string(text, GameMachine::text("defg", 100)));
    EXPECT_EQ(read_text(text), "abcdefg");
}

TEST_F(BytesAndTexts, Numbers) {
    const Ptr<char> text = GameMachine::scratch<char>();
    const Ptr<s32> value = GameMachine::scratch<s32>(100);
    const std::pair<u32, std::string> cases[]{
        {0, "0"}, {7, "7"}, {10, "10"}, {1234567890, "1234567890"}, {~0u, "4294967295"}};
    for (const auto& [number, digits] : cases) {
        int_to_decimal(text, number);
        EXPECT_EQ(read_text(text), digits);
        EXPECT_TRUE(string_to_int(text, value) == text + s32(digits.size()));
        // The largest number is -1 as an s32, hence the cast.
        EXPECT_EQ(u32(*value), number);
    }
    EXPECT_TRUE(string_to_int(GameMachine::text("12a3"), value) == text + 2);
    EXPECT_EQ(*value, 12);
    string_to_int(GameMachine::text("-1"), value);
    // The minus sign isn't a digit, so reading ends before it with 0.
    EXPECT_EQ(*value, 0);

    // Each digit becomes two bytes.
    format_number(text, 90);
    EXPECT_EQ(read_text(text), "\x82\x58\x82\x4F");
}

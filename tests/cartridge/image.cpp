/*
 * Builds small cartridge images and looks for the subjects' values at their offsets. A Data holds
 * a function that writes through guest addresses, an Asset one that returns bytes for a fixed
 * offset, and build_image puts both into one image. Initialised data lies 0x80024C00 lower in the
 * image than in memory, so 0x800FEA60 is found at 0xD9E60. Mistakes come out as exceptions that
 * begin with the subject's name.
 */
#include "cartridge/image.hpp"

#include <gtest/gtest.h>

using namespace cartridge;

inline constexpr guest::Global<0x800FEA60, u16> first_halfword;
inline constexpr guest::Global<0x8011D3AC, u32> last_word;
// Four bytes past last_word, the first address that has no initialised data.
inline constexpr guest::Global<0x8011D3B0, u32> behind_the_data;
inline constexpr guest::GlobalText<0x80100000, 8> name;

static const Data numbers{"numbers", [] { first_halfword = 0x1234, last_word = 0x5A5A5A5A; }};

TEST(SampleCartridge, HoldsWhatTheSubjectsWrite) {
    const Data texts{"texts", [] { put(name, "Kestrun"); }};
    const Asset asset{"sounds", {0x200001}, [] { return Bytes{1, 2, 3}; }};
    const Bytes image = build_image(std::array{numbers, texts}, {&asset, 1});

    EXPECT_EQ(Bytes(image.begin(), image.begin() + 4), (Bytes{0x80, 0x37, 0x12, 0x40}));
    EXPECT_EQ(std::string(image.begin() + 0x20, image.begin() + 0x28), "KES TRUN");
    EXPECT_EQ(image[0xD9E60], 0x12); // 0x800FEA60 in the game
    EXPECT_EQ(image[0xD9E61], 0x34);
    EXPECT_EQ(image[0xF87AF], 0x5A);
    // Seven letters and the closing zero fill the 8 bytes of name; "Grelmark" would need 9 and is
    // refused further down.
    EXPECT_EQ(std::string(&image[0xDB400], &image[0xDB408]), std::string("Kestrun\0", 8));
    EXPECT_EQ(image[0x200003], 3);
    EXPECT_EQ(image.size() % 4, 0u);
}

TEST(SampleCartridge, FindsRoomForWhatTablesPointTo) {
    static constexpr guest::GlobalArray<0x80110000, guest::Ptr<char>, 3> names;
    static constexpr guest::Global<0x80110010, guest::Ptr<u16>> numbers_of_names;
    const Data first{"first", [] { names[0] = place_text("Wren"), names[1] = place_text("Odo"); }};
    const Data second{"second", [] {
                          names[2] = place_text("Grelmark");
                          numbers_of_names = place<u16>({4, 3, 0x1234});
                      }};
    const Bytes image = build_image(std::array{first, second}, {});
    const auto word = [&](u32 address) {
        const u8* bytes = &image[address - 0x80024C00];
        return u32(bytes[0] << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3]);
    };
    const auto text = [&](u32 index) {
        return std::string(reinterpret_cast<const char*>(&image[word(0x80110000 + 4 * index) - 0x80024C00]));
    };
    EXPECT_EQ(text(0) + text(1) + text(2), "WrenOdoGrelmark");
    // The halfwords must begin at a multiple of 8, whatever length the texts before them had.
    EXPECT_EQ(word(0x80110010) % 8, 0u);
    EXPECT_EQ(word(word(0x80110010)), 0x00040003u);
}

TEST(SampleCartridge, RefusesMistakes) {
    const auto refusal = [](std::initializer_list<Data> data, std::initializer_list<Asset> assets = {}) {
        try {
            build_image(data, assets);
        } catch (const std::exception& error) {
            return std::string(error.what());
        }
        return std::string("none");
    };
    EXPECT_EQ(refusal({numbers}), "none");
    EXPECT_EQ(refusal({numbers, {"others", [] { last_word = 1; }}}),
              "others: another subject writes there too, at 0x000F87AC");
    EXPECT_EQ(refusal({{"stray", [] { behind_the_data = 1; }}}), "stray: no initialised data at 0x8011D3B0");
    // The sum depends on the old value, and in big-endian order this shows in the last byte,
    // 0x8011D3AC + 3.
    EXPECT_EQ(refusal({{"adding", [] { last_word += 1; }}}),
              "adding: what is written depends on what was there, at 0x8011D3AF");
    EXPECT_EQ(refusal({{"wordy", [] { put(name, "Grelmark"); }}}), "wordy: no room for the text \"Grelmark\"");
    EXPECT_EQ(refusal({{"greedy", [] { place<u8>(20000); }}}), "greedy: the initialised data is full");
    // place_text has to throw when the room runs out, or this loop wouldn't end.
    EXPECT_EQ(refusal({{"many",
                        [] {
                            for (;;) place_text("a text");
                        }}}),
              "many: the initialised data is full");
    EXPECT_EQ(refusal({}, {{"models", {0x200000}, []() -> Bytes { throw std::length_error("full"); }}}),
              "models: full");
    // The first asset covers 0x200000 to 0x200003, so the two share one byte.
    EXPECT_EQ(refusal({}, {{"one", {0x200000}, [] { return Bytes(4); }}, {"two", {0x200003}, [] { return Bytes(4); }}}),
              "two: another subject writes there too, at 0x00200003");
    EXPECT_EQ(refusal({}, {{"large", {0x200000}, [] { return Bytes(5); }, 4}}),
              "large: the game loads less than there is at 0x00200000");
}

TEST(SampleCartridge, PacksArchives) {
    const Bytes entries[]{{1, 2, 3}, {}, {4}};
    // The count 3 is followed by four offsets, one per entry and one for the end: 4 + 4 * 4 = 20
    // is where the first begins. The empty entry has the offset of the next one, 23.
    EXPECT_EQ(pack_archive(entries),
              (Bytes{0, 0, 0, 3, 0, 0, 0, 20, 0, 0, 0, 23, 0, 0, 0, 23, 0, 0, 0, 24, 1, 2, 3, 4}));
}

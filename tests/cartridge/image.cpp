#include "cartridge/image.hpp"

#include <gtest/gtest.h>

using namespace cartridge;

inline constexpr guest::Global<0x800FEA60, u16> first_halfword;
inline constexpr guest::Global<0x8011D3AC, u32> last_word;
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
    EXPECT_EQ(std::string(&image[0xDB400], &image[0xDB408]), std::string("Kestrun\0", 8));
    EXPECT_EQ(image[0x200003], 3);
    EXPECT_EQ(image.size() % 4, 0u);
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
    EXPECT_EQ(refusal({{"wordy", [] { put(name, "Grelmark"); }}}), "no room for the text \"Grelmark\"");
    EXPECT_EQ(refusal({}, {{"one", {0x200000}, [] { return Bytes(4); }}, {"two", {0x200003}, [] { return Bytes(4); }}}),
              "two: another subject writes there too, at 0x00200003");
}

TEST(SampleCartridge, PacksArchives) {
    const Bytes entries[]{{1, 2, 3}, {}, {4}};
    EXPECT_EQ(pack_archive(entries),
              (Bytes{0, 0, 0, 3, 0, 0, 0, 20, 0, 0, 0, 23, 0, 0, 0, 23, 0, 0, 0, 24, 1, 2, 3, 4}));
}

/*
 * Checks the conversions of packed colours and depths to and from floats, by edge values and by
 * runs over whole ranges of codes.
 */
#include "renderer/common/colour_conversion.hpp"

using namespace Ulvo;

TEST(ColourConversion, PacksColours) {
    // Values round to the nearest, halves down: 0.25 gives 63.75 and so 0x40, 0.5 gives 127.5 and
    // so 0x7F. Those out of range are clamped, and NAN becomes 0.
    const std::pair<float4, uint32_t> cases[] = {
        {{1, 0, 0, 1}, 0xFF0000FF},
        {{0.5f, 0.5f, 0.5f, 0.5f}, 0x7F7F7F7F},
        {{0.25f, 0.25f, 0.25f, 0.5f}, 0x4040407F},
        {{2, -1, 1.001f, -0.0f}, 0xFF00FF00},
        {{NAN, 0, 0, 0}, 0xFF000000},
    };
    for (const auto& [color, packed] : cases) EXPECT_EQ(packColorRGBA8(color), packed) << std::hex << packed;
    for (uint32_t v = 0; v < 256; ++v) EXPECT_EQ(packColorRGBA8(unpackColorRGBA8(v * 0x01010101)), v * 0x01010101);
    EXPECT_EQ(unpackColorRGBA8(0xFF000033), (float4{1, 0, 0, 0.2f}));
}

TEST(ColourConversion, UnpacksSixteenBits) {
    EXPECT_EQ(unpackColorRGBA5551(0xFFFF), (float4{1, 1, 1, 1}));
    EXPECT_EQ(unpackColorRGBA5551(0x0001), (float4{0, 0, 0, 1}));
    EXPECT_EQ(unpackColorRGBA5551(0xF800), (float4{1, 0, 0, 0}));
    EXPECT_EQ(unpackColorRGBA5551(0x0840), (float4{8, 8, 0, 0} / 255.0f));
}

// Depths grow with their codes, finer towards the far end, without a gap between two exponents.
TEST(ColourConversion, DecodesDepths) {
    EXPECT_EQ(decodeDepth16(0), 0);
    EXPECT_EQ(decodeDepth16(0xFFFC), 1);
    EXPECT_EQ(decodeDepth16(0xFFFF), 1);
    EXPECT_EQ(decodeDepth16(0x2000), 0x20000 / 262143.0f);
    for (int code = 4; code <= 0xFFFC; code += 4) {
        const float step = (decodeDepth16(uint16_t(code)) - decodeDepth16(uint16_t(code - 4))) * 262143;
        // The upper three bits set the step, from 64 down to 1: the 2048 steps up to 0x2000 make
        // 0x20000.
        ASSERT_NEAR(step, 1 << std::max(6 - ((code - 4) >> 13), 0), 0.05) << std::hex << code;
    }
}

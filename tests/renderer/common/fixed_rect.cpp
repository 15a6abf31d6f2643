/*
 * Tests rectangles whose edges are in quarter pixels, above all how null ones combine and how
 * edges round.
 */
#include "renderer/common/fixed_rect.hpp"

#include <gtest/gtest.h>

using Ulvo::FixedRect;

TEST(FixedRect, NullIsNeutral) {
    const FixedRect a{4, 8, 12, 16}, apart{40, 8, 48, 16};
    FixedRect merged;
    merged.merge(a);
    EXPECT_EQ(merged, a);
    EXPECT_EQ(a.intersection(apart), FixedRect{});
    EXPECT_EQ(a.intersection({}), FixedRect{});
    EXPECT_EQ(FixedRect{}.scaled(1, 1), FixedRect{});
    EXPECT_TRUE((FixedRect{4, 8, 4, 16}).isEmpty());
    EXPECT_FALSE((FixedRect{4, 8, 4, 16}).isNull());
}

TEST(FixedRect, PixelsRoundAwayOrToZero) {
    EXPECT_EQ((FixedRect{-1, 0, 5, 0}).leftPixel(false), -1);
    EXPECT_EQ((FixedRect{-1, 0, 5, 0}).leftPixel(true), 0);
    EXPECT_EQ((FixedRect{-1, 0, 5, 0}).rightPixel(true), 2);
    EXPECT_EQ((FixedRect{0, 0, INT32_MAX, 0}).rightPixel(true), 0x20000000);
    // Edges go outward to whole pixels before and after scaling: left 5 becomes pixel 1, 1.5, then
    // 1, stored as 4; right 9 becomes 3, 4.5, then 5, stored as 20.
    EXPECT_EQ((FixedRect{5, 2, 9, 9}).scaled(1.5f, 2), (FixedRect{4, 0, 20, 24}));
}

/*
 * Cuts the middle out of a picture, and copies collected pictures into a grid, row by row, whose
 * cells all have the size of the first picture, so the others must have that size too.
 */
#pragma once

#include "tests/support/offscreen_screen.hpp"

// The picture must be at least this large, or the unsigned margins wrap around. From 320 by 240, a
// middle of 160 by 212 starts at 80, 14.
inline Picture middle_of(const Picture& picture, uint32_t width, uint32_t height) {
    Picture middle{width, height, {}};
    const uint32_t left = (picture.width - width) / 2, top = (picture.height - height) / 2;
    for (uint32_t y = top; y < top + height; ++y) {
        const uint8_t* row = &picture.pixels[size_t(y * picture.width + left) * 4];
        middle.pixels.insert(middle.pixels.end(), row, row + size_t(width) * 4);
    }
    return middle;
}

/// Pictures side by side.
class PictureSheet {
public:
    explicit PictureSheet(uint32_t across) : columns(across) {}
    // The reference holds only until the next add, which may move the pictures.
    const Picture& add(const Picture& picture) { return pictures.emplace_back(picture); }
    Picture sheet() const {
        // Needs at least one picture. Rows are rounded up: five pictures in four columns take two.
        const uint32_t width = pictures.front().width, height = pictures.front().height,
                       rows = (uint32_t(pictures.size()) + columns - 1) / columns;
        Picture all{columns * width, rows * height, std::vector<uint8_t>(size_t(columns * width * rows * height * 4))};
        for (uint32_t i = 0; i < pictures.size(); ++i)
            for (uint32_t y = 0; y < height; ++y)
                std::copy_n(&pictures[i].pixels[size_t(y * width * 4)], width * 4,
                            &all.pixels[((i / columns * height + y) * all.width + i % columns * width) * 4]);
        // Cells left without a picture become opaque black.
        for (size_t alpha = 3; alpha < all.pixels.size(); alpha += 4) all.pixels[alpha] = 255;
        return all;
    }

private:
    uint32_t columns;
    std::vector<Picture> pictures;
};

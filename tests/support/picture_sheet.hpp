#pragma once

#include "tests/support/offscreen_screen.hpp"

/// Pictures side by side.
class PictureSheet {
public:
    explicit PictureSheet(uint32_t across) : columns(across) {}
    const Picture& add(const Picture& picture) { return pictures.emplace_back(picture); }
    Picture sheet() const {
        const uint32_t width = pictures.front().width, height = pictures.front().height,
                       rows = (uint32_t(pictures.size()) + columns - 1) / columns;
        Picture all{columns * width, rows * height, std::vector<uint8_t>(size_t(columns * width * rows * height * 4))};
        for (uint32_t i = 0; i < pictures.size(); ++i)
            for (uint32_t y = 0; y < height; ++y)
                std::copy_n(&pictures[i].pixels[size_t(y * width * 4)], width * 4,
                            &all.pixels[((i / columns * height + y) * all.width + i % columns * width) * 4]);
        for (size_t alpha = 3; alpha < all.pixels.size(); alpha += 4) all.pixels[alpha] = 255;
        return all;
    }

private:
    uint32_t columns;
    std::vector<Picture> pictures;
};

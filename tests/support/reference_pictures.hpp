/// Compares what the renderer drew with the pictures of tests/<folder>/pictures.
#pragma once

#include "tests/support/checkout.hpp"
#include "tests/support/offscreen_screen.hpp"

#include <fstream>

/// After a change that is meant: KESTRUN_ACCEPT=1 ./test -R ContactSheet, and look at the new picture.
inline void expect_reference_picture(const Picture& picture, const std::string& name,
                                     const std::string& folder = "game") {
    constexpr int tolerance = 12;          // of a colour's 255 steps: drivers round differently
    constexpr double most_others = 0.0005; // share of the pixels that may differ more, along edges

    const std::string size = std::to_string(picture.width) + 'x' + std::to_string(picture.height);
    const std::string reference = source_path("tests/") + folder + "/pictures/" + name;
    const auto convert = [&](const std::string& from, const std::string& to) {
        return std::system(("convert -size " + size + " -depth 8 " + from + ' ' + to).c_str()) == 0;
    };
    std::ofstream("new.rgba", std::ios::binary)
        .write(reinterpret_cast<const char*>(picture.pixels.data()), std::streamsize(picture.pixels.size()));
    ASSERT_TRUE(convert("rgba:new.rgba", name));
    if (std::getenv("KESTRUN_ACCEPT"))
        std::filesystem::copy_file(name, reference, std::filesystem::copy_options::overwrite_existing);

    ASSERT_TRUE(convert(reference, "rgba:reference.rgba")) << reference;
    std::vector<char> expected(picture.pixels.size() + 1);
    std::ifstream file("reference.rgba", std::ios::binary);
    ASSERT_EQ(size_t(file.read(expected.data(), std::streamsize(expected.size())).gcount()), picture.pixels.size())
        << "another size";
    size_t others = 0;
    for (size_t pixel = 0; pixel < picture.pixels.size(); pixel += 4) {
        int difference = 0;
        for (size_t i = pixel; i < pixel + 3; ++i)
            difference = std::max(difference, std::abs(picture.pixels[i] - uint8_t(expected[i])));
        others += difference > tolerance;
    }
    EXPECT_LE(double(others), most_others * double(picture.pixels.size()) / 4)
        << "pixels of " << reference << " came out otherwise";
}

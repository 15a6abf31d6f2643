/// Compares what the renderer drew with the pictures of tests/<folder>/pictures.
#pragma once

#include "tests/support/checkout.hpp"
#include "tests/support/offscreen_screen.hpp"

#include <fstream>

/// To be looked at. The folder is the test's own, unless the name begins with another one.
inline void save_picture(const Picture& picture, const std::string& name) {
    std::ofstream("new.rgba", std::ios::binary)
        .write(reinterpret_cast<const char*>(picture.pixels.data()), std::streamsize(picture.pixels.size()));
    const std::string size = std::to_string(picture.width) + 'x' + std::to_string(picture.height);
    ASSERT_EQ(std::system(("convert -size " + size + " -depth 8 rgba:new.rgba '" + name + "'").c_str()), 0);
}

/// A picture that came out otherwise is kept in build/pictures, beside one that shows where: red on the expected one.
/// When the change is meant: KESTRUN_ACCEPT=1 ./test -R ContactSheet
inline void expect_reference_picture(const Picture& picture, const std::string& name,
                                     const std::string& folder = "game") {
    constexpr int tolerance = 12;          // of a colour's 255 steps: drivers round differently
    constexpr double most_others = 0.0005; // share of the pixels that may differ more, along edges

    const std::string reference = source_path("tests/") + folder + "/pictures/" + name;
    if (std::getenv("KESTRUN_ACCEPT")) save_picture(picture, reference);

    ASSERT_EQ(std::system(("convert '" + reference + "' -depth 8 rgba:reference.rgba").c_str()), 0) << reference;
    Picture expected = picture;
    expected.pixels.push_back(0);
    std::ifstream file("reference.rgba", std::ios::binary);
    file.read(reinterpret_cast<char*>(expected.pixels.data()), std::streamsize(expected.pixels.size()));
    const bool same_size = size_t(file.gcount()) == picture.pixels.size();
    size_t others = 0;
    for (size_t pixel = 0; pixel < picture.pixels.size(); pixel += 4) {
        int difference = 0;
        for (size_t i = pixel; i < pixel + 3; ++i)
            difference = std::max(difference, std::abs(picture.pixels[i] - expected.pixels[i]));
        if (difference <= tolerance) continue;
        ++others;
        std::copy_n(std::array<uint8_t, 3>{255, 0, 0}.data(), 3, &expected.pixels[pixel]);
    }
    if (same_size && double(others) <= most_others * double(picture.pixels.size()) / 4) return;

    const std::string kept = source_path("build/pictures/") + folder + '/', where = "where-" + name;
    std::filesystem::create_directories(kept);
    save_picture(picture, kept + name);
    expected.pixels.pop_back();
    if (same_size) save_picture(expected, kept + where);
    ADD_FAILURE() << reference << (same_size ? " came out otherwise" : " had another size") << ": see " << kept << name
                  << (same_size ? " and " + where : "") << "; if it is meant, KESTRUN_ACCEPT=1 keeps the new one";
}

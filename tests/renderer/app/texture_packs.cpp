/// A texture pack beside the program, as a player sees it.
#include "renderer/textures/image_files.hpp"
#include "renderer/textures/texture_hash.hpp"
#include "tests/renderer/app/drawn_lists.hpp"
#include "tests/support/zip_file.hpp"

#include <fstream>

namespace {

using Color = std::array<uint8_t, 3>;
constexpr Color black{0, 0, 0}, white{255, 255, 255}, yellow{255, 255, 0}, pureGreen{0, 255, 0}, pureRed{255, 0, 0};

void writeFile(const std::filesystem::path& path, std::span<const uint8_t> bytes) {
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
}

/// A red texture of four by four texels, and a pack with an image of 64 by 64 for it.
class TexturePack : public testing::Test {
protected:
    TexturePack() {
        // The folder lies in the working directory, where a pack from an earlier test would
        // otherwise still be found.
        std::filesystem::remove_all("packs");
        for (uint32_t i = 0; i < 16; ++i) memory.write16(texture + 2 * i, red);
        // The hash is made from the texture as it lies once loaded: 32 bytes, the higher one of
        // each pixel first. That odd rows have their halves exchanged makes no difference here,
        // since all texels are alike.
        std::array<uint8_t, tmemSize> loaded{};
        for (uint32_t i = 0; i < 32; i += 2) loaded[i] = red >> 8, loaded[i + 1] = red & 0xFF;
        const uint64_t hash =
            hashTmemTexture(loaded, {.siz = Size16Bit, .line = 1, .cms = 2, .cmt = 2, .lrs = 12, .lrt = 12}, 4, 4, 0);
        char name[17];
        std::snprintf(name, sizeof name, "%016llx", (unsigned long long)hash);
        list = R"({"textures": [{"path": "picture", "hashes": {"ulvo": ")" + std::string(name) + R"("}}]})";
    }

    // A folder and an archive get the same two files. The colour comes from a plain function
    // pointer, so a lambda passed here can't capture anything.
    void paint(Color (*color)(uint32_t x, uint32_t y), bool isArchive = false) {
        std::vector<uint8_t> pixels;
        for (uint32_t i = 0; i < 64 * 64; ++i) {
            const Color pixel = color(i % 64, i / 64);
            pixels.insert(pixels.end(), {pixel[0], pixel[1], pixel[2], 255});
        }
        const std::vector<uint8_t> file = encodePng(pixels, 64, 64);
        if (isArchive) {
            const std::string text(file.begin(), file.end());
            return writeFile("packs/mine.zip", ZipFile().add("ulvo.json", list).add("picture.png", text).bytes());
        }
        writeFile("packs/mine/picture.png", file);
        std::ofstream("packs/mine/ulvo.json") << list;
    }

    /// The console's pixels are so many times as large on the screen.
    void start(uint32_t times = 1) {
        screen.emplace(
            memory, ApplicationOptions{.texturePacksPath = "packs", .offscreenSize = uint2{320 * times, 240 * times}});
        if (times > 1) screen->application.userConfig.resolution = ResolutionMode::WindowIntegerScale;
        screen->start();
    }

    /// Draws once for the images and their shaders to come, and once more with them.
    Picture show(const Commands& rectangle) {
        const Commands commands = begin + smallTexture + rectangle + end;
        // `::list` is the address for the commands; without the colons it would be the member,
        // which holds the pack's JSON.
        std::memcpy(memory + ::list, commands.data(), commands.size() * sizeof commands[0]);
        for (int i = 0; i < 2; ++i) {
            screen->run(::list);
            screen->show(image);
            screen->application.texturePackImages().waitForImages();
        }
        screen->run(::list);
        screen->show(image);
        screen->application.waitForShaders();
        screen->memory[image] ^= 1; // or nothing would have to be shown
        screen->run(::list);
        return screen->show(image);
    }

    // Declared before the screen, which is built on it, and therefore destroyed after it.
    FakeMemory memory;
    std::string list;
    std::optional<OffscreenScreen> screen;
};

// From pixel (32, 32) on: a texel on 16 pixels, and one on each.
const Commands large{{0xE4180180, 0x00080080}, {0xE1000000, 0}, {0xF1000000, 0x00400040}};
// Positions are in quarters of a pixel, steps in 1/1024 of a texel: 0x080 to 0x090 is 32 to 36,
// and 0x0400 is one texel. The 0x0040 of the large one is 1/16.
const Commands small{{0xE4090090, 0x00080080}, {0xE1000000, 0}, {0xF1000000, 0x04000400}};
const Commands bilinear{{0xE3001201, 0x2000}};

} // namespace

TEST_F(TexturePack, IsWornByTheGame) {
    // On the large rectangle each pixel shows one pixel of the image: 40 is its column 8, which is
    // green, and 88 its column 56, which is yellow.
    const auto halves = [](uint32_t x, uint32_t) { return x < 32 ? pureGreen : yellow; };
    start();
    EXPECT_EQ(show(large).at(40, 60), pureRed) << "without a pack";
    for (const bool isArchive : {false, true}) {
        // The folder from the round before has to go, or the archive wouldn't be tested alone.
        std::filesystem::remove_all("packs");
        paint(halves, isArchive);
        screen.reset();
        start();
        const Picture picture = show(large);
        EXPECT_EQ(picture.at(40, 60), pureGreen) << isArchive;
        EXPECT_EQ(picture.at(88, 60), yellow) << isArchive;
    }
    const SDL_Event compare{.key = {.type = SDL_KEYDOWN, .keysym = {.scancode = SDL_SCANCODE_F2}}};
    for (const Color color : {pureRed, pureGreen}) {
        // Each press of F2 switches the pack: after the first the game's own red is back, after
        // the second the image.
        screen->application.sdlEventFilter(compare);
        EXPECT_EQ(show(large).at(40, 60), color) << "hidden, and back again";
    }
}

TEST_F(TexturePack, IsCalmWhereItIsDrawnSmall) {
    // Each pixel covers 16 by 16 of the image, half of them white, so their mean is 127.5. A
    // single sample would give 0 or 255.
    paint([](uint32_t x, uint32_t y) { return (x + y) % 2 ? white : black; });
    start();
    for (const Commands& filter : {Commands{}, bilinear}) {
        const Picture picture = show(filter + small);
        for (uint32_t i = 0; i < 16; ++i)
            EXPECT_NEAR(picture.at(32 + i % 4, 32 + i / 4)[0], 128, 2) << i % 4 << ", " << i / 4;
    }
}

TEST_F(TexturePack, ShowsDetailBetweenTheConsolesPixels) {
    paint([](uint32_t x, uint32_t) { return x % 16 < 8 ? pureGreen : yellow; });
    start(2);
    const Picture picture = show(small);
    // At twice the size a screen pixel covers 8 columns of the image, just one stripe. Pixels 64
    // to 71 are the console's 32 to 35.
    for (uint32_t x = 64; x < 72; ++x) EXPECT_EQ(picture.at(x, 66), x % 2 ? yellow : pureGreen) << x;
}

/// The game's textures are dumped, painted over and worn again.
#include "renderer/textures/image_files.hpp"
#include "tests/support/game_screen.hpp"
#include "tests/support/stage_play.hpp"
#include "tests/support/zip_file.hpp"

#include <fstream>

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_PNG
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_image.h>
#pragma GCC diagnostic pop

using namespace game;
namespace fs = std::filesystem;

namespace {

/// So many times as large, and changed by whoever paints.
void paint_over(const fs::path& file, int times, void (*paint)(u8* pixel)) {
    int width = 0, height = 0, channels;
    // Asks for four channels whatever the file holds, so the steps of 4 below fit.
    u8* const pixels = stbi_load(file.c_str(), &width, &height, &channels, 4);
    // A failure leaves only this function; the caller goes on with the next file.
    ASSERT_TRUE(pixels) << file;
    std::vector<u8> larger;
    for (int y = 0; y < height * times; ++y)
        for (int x = 0; x < width * times; ++x) {
            // Picks the nearest source pixel: with times 4, columns 0 to 3 come from column 0 and
            // column 7 from column 1. Rows are divided before they are multiplied by the width,
            // which keeps them whole.
            u8* const pixel = &pixels[(y / times * width + x / times) * 4];
            larger.insert(larger.end(), pixel, pixel + 4);
            // The painter gets the copy, not the source, which is read again for the neighbours.
            // The address is taken anew each time because the vector may move as it grows.
            paint(&larger[larger.size() - 4]);
        }
    stbi_image_free(pixels);
    const std::vector<u8> painted = Ulvo::encodePng(larger, u32(width * times), u32(height * times));
    std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(painted.data()), s64(painted.size()));
}

// Takes whatever the folder holds under its bare name, so the archive is as flat as the folder.
void pack_up(const fs::path& folder, const fs::path& archive) {
    ZipFile zip;
    for (const auto& entry : fs::directory_iterator(folder)) {
        std::ifstream file(entry.path(), std::ios::binary);
        zip.add(entry.path().filename(), std::string(std::istreambuf_iterator<char>(file), {}));
    }
    const std::vector<u8> bytes = zip.bytes();
    std::ofstream(archive, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), s64(bytes.size()));
}

/// Of a colour, for a pixel.
double difference(const Picture& a, const Picture& b, u32 channel) {
    // The mean distance of one channel, with 4 values to a pixel; channel 1 reads 1, 5, 9 and so
    // on. Both pictures must have the same size, as the second is read at the first one's indices.
    double sum = 0;
    for (size_t i = channel; i < a.pixels.size(); i += 4) sum += std::abs(a.pixels[i] - b.pixels[i]);
    return sum / double(a.pixels.size() / 4);
}

class TexturePacks : public testing::Test {
protected:
    TexturePacks() { screen.start(); }

    /// Dumps the textures of the picture that is shown now, and has them worn larger, in an archive, painted, and no
    /// more.
    void wear_own_textures() {
        const fs::path folder = "textures", archive = "textures.zip";
        fs::remove_all(folder); // what was painted over stays, and would grow with each test
        fs::create_directories(folder);
        const Picture plain = show();
        // Only what is drawn between start and stop is dumped, hence the picture in between.
        renderer.textureDumper().start(folder);
        show();
        renderer.textureDumper().stop();
        const auto paint_all = [&](int times, void (*paint)(u8*)) {
            for (const auto& entry : fs::directory_iterator(folder))
                if (entry.path().extension() == ".png") paint_over(entry.path(), times, paint);
        };

        paint_all(4, [](u8*) {});
        const Picture larger = wear({folder});
        for (const u32 channel : {0, 1, 2}) EXPECT_LT(difference(larger, plain, channel), 4) << channel;
        pack_up(folder, archive);
        // The archive holds the very same files, so here the pictures must match exactly.
        EXPECT_EQ(wear({archive}).pixels, larger.pixels);

        // The files are already four times as large, so this pass keeps their size and changes
        // only green.
        paint_all(1, [](u8* pixel) { pixel[1] = 0; });
        const Picture painted = wear({folder});
        EXPECT_GT(difference(painted, plain, 1), 8) << "no green is left";
        EXPECT_LT(difference(painted, plain, 0), 4);
        // An empty list takes the packs off, and the picture must return to the plain one.
        const Picture without = wear({});
        for (const u32 channel : {0, 1, 2}) EXPECT_LT(difference(without, plain, channel), 0.001) << channel;
    }

    StagePlay play;

private:
    // Drawing is what asks for images and shaders, so each turn draws first and waits afterwards.
    // The picture returned is drawn once more when nothing is pending.
    Picture show() { // with all images and their shaders
        for (int i = 0; i < 3; ++i) {
            screen.show(play.frame);
            renderer.texturePackImages().waitForImages();
            renderer.waitForShaders();
        }
        return screen.show(play.frame);
    }
    // Uses EXPECT because ASSERT cannot return from a function with a result.
    Picture wear(const std::vector<fs::path>& packs) {
        EXPECT_TRUE(renderer.texturePackImages().loadReplacements(packs));
        renderer.texturePackImages().waitForImages();
        return show();
    }

    GameScreen screen{2};
    // Must be declared after screen, from which it is initialised.
    Ulvo::Application& renderer = screen.renderer();
};

} // namespace

TEST_F(TexturePacks, OfTheTitlesOwnTexturesAreFoundByTheirNames) {
    // The bound keeps a front end that never reaches the title from hanging the test.
    for (u32 i = 0; i < 2000 && front_end->state != FrontEndState::title; ++i) play.retrace();
    for (u32 i = 0; i < 60; ++i) play.retrace();
    wear_own_textures();
}

TEST_F(TexturePacks, OfAStagesOwnTexturesAreFoundByTheirNames) {
    play.leave_out_stories();
    play.start(0);
    play.step(60);
    wear_own_textures();
}

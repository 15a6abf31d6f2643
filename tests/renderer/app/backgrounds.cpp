/// Backgrounds of the two-dimensional microcodes, beside a plain reference picture.
#include "renderer/common/tile_descriptor.hpp"
#include "renderer/textures/image_files.hpp"
#include "renderer/textures/texture_hash.hpp"
#include "tests/renderer/app/drawn_lists.hpp"

#include <fstream>

namespace {

constexpr uint32_t record = 0x600, palette = 0x3F0000, drawnBefore = 0x180000;
// Dark gray, with 1 in red, green, blue and alpha. commands() fills the picture with it first, so
// a pixel that still has it wasn't drawn by the background.
constexpr uint16_t untouched = 0x0843;
constexpr uint8_t scaled = 0x09, copied = 0x0A;

/// As the game writes it: lengths in pixels, places in the image in texels.
struct Background {
    const char* name = "";
    uint8_t command = copied;
    uint8_t fmt = FormatRGBA, siz = Size16Bit;
    int width = 320, height = 240; // of the image
    int frameX = 0, frameY = 0, frameWidth = 320, frameHeight = 240;
    float imageX = 0, imageY = 0;
    // 1024 is one texel for a pixel: 512 doubles the picture's size, 2048 halves it.
    int scaleX = 1024, scaleY = 1024;
    bool mirrored = false;
    // For copied only, where it takes the place of scaleY in the record. At 320 pixels of two
    // bytes, 6 rows are 3840 bytes, which fit in the 4096 of texture memory.
    int rowsAtOnce = 6;
    FixedRect scissor{0, 0, 1280, 960};
};

const Commands noDither{{0xE3001801, 0xC0}}, copyMode{{0xE3000A01, 0x00200000}}, point{{0xE3001201, 0}},
    bilinear{{0xE3001201, 0x2000}};
// Loads the colours at palette and turns their use on. commands() sends 0xE3001001 with 0 for
// other formats, so that one case's palette isn't left on for the next.
const Commands withPalette{
    {0xFD100000, palette}, {0xF5000100, 0x07000000}, {0xF0000000, 0x073FC000}, {0xE3001001, 0x8000}};

class Backgrounds : public DrawnLists {
protected:
    void SetUp() override {
        // DrawnLists::SetUp() isn't called: this start() names the two-dimensional microcode
        // instead.
        screen.start(GBIFamily::S2DEX2);
        // The factor spreads the colours, and the 1 in the lowest bit makes them opaque, so
        // texel() can return them as they are.
        for (uint32_t i = 0; i < 256; ++i) memory.write16(palette + 2 * i, uint16_t(i * 0x9E37 | 1));
        // Fixed noise, the same in all runs: a texel taken from the wrong place almost surely has
        // another colour.
        for (uint32_t i = 0, noise = 1; i < 0x80000; i += 4)
            memory.write32(texture + i, noise = noise * 1664525 + 1013904223);
    }

    void writeRecord(const Background& b, uint32_t source = texture) {
        // Places have five bits of fraction, so 100 texels are 3200. Lengths are in quarter
        // pixels, so 320 is 1280; a frameX of -50 is stored as 0xFF38, 16 bits of -200.
        const auto place = [](float texels) { return uint16_t(texels * 32); };
        const uint16_t halves[]{place(b.imageX),
                                uint16_t(b.width * 4),
                                uint16_t(b.frameX * 4),
                                uint16_t(b.frameWidth * 4),
                                place(b.imageY),
                                uint16_t(b.height * 4),
                                uint16_t(b.frameY * 4),
                                uint16_t(b.frameHeight * 4),
                                uint16_t(source >> 16),
                                uint16_t(source),
                                0,
                                uint16_t(b.fmt << 8 | b.siz),
                                0,
                                b.mirrored,
                                uint16_t(b.scaleX),
                                uint16_t(b.command == copied ? b.rowsAtOnce * 4 : b.scaleY),
                                0,
                                0};
        for (uint32_t i = 0; i < std::size(halves); ++i) memory.write16(record + 2 * i, halves[i]);
    }

    Commands commands(const Background& b) {
        const FixedRect& s = b.scissor;
        // The fill comes before the background's scissor and covers the whole picture. The
        // background's command is last and end is missing, so callers can still add to the list.
        return begin + noDither + fill(untouched << 16 | untouched) +
               (b.command == copied ? copyMode : lists::oneCycle) + texelOnly + point +
               (b.fmt == FormatCI ? withPalette : Commands{{0xE3001001, 0}}) +
               Commands{{0xED000000u | s.left << 12 | s.top, uint32_t(s.right << 12 | s.bottom)},
                        {uint32_t(b.command) << 24, record}};
    }

    /// A texel as a pixel of 16 bits. What lies beyond a row's end is in the next row.
    uint16_t texel(const Background& b, int x, int y) {
        // With a width of 320, column 420 of row 0 is column 100 of row 1, and what goes past the
        // last row starts again at the first.
        const uint32_t index = uint32_t(y * b.width + x) % uint32_t(b.width * b.height);
        const auto byte = [&](uint32_t offset) { return readConsoleByte(memory, texture + offset); };
        const auto gray = [](uint32_t v) { return uint16_t(v >> 3 << 11 | v >> 3 << 6 | v >> 3 << 1 | 1); };
        // Drawing leaves colours of five bits a channel: 4 bits times 17 reach 255, then the low
        // three bits go. 16 bits are copied as they are, but scaled sets the alpha bit.
        switch (b.siz) {
        case Size4Bit: return gray((byte(index / 2) >> (index % 2 ? 0 : 4) & 15) * 17);
        case Size8Bit:
            return b.fmt == FormatCI ? readConsoleHalf(memory, palette + 2 * byte(index)) : gray(byte(index));
        case Size16Bit: return readConsoleHalf(memory, texture + 2 * index) | (b.command == scaled ? 1 : 0);
        default:
            return uint16_t(byte(4 * index) >> 3 << 11 | byte(4 * index + 1) >> 3 << 6 | byte(4 * index + 2) >> 3 << 1 |
                            1);
        }
    }

    uint16_t expected(const Background& b, int x, int y) {
        const bool isScaled = b.command == scaled;
        // Scaled frames lack the last pixel of an image that ends in them.
        const int width = std::min(b.frameWidth, isScaled ? (b.width * 4096 / b.scaleX - 1) / 4 : b.width);
        // 240 rows at a scale of 1024 give (960 - 1) / 4 = 239, so the last one stays untouched; a
        // frame of 200 is drawn whole.
        const int height = std::min(b.frameHeight, isScaled ? (b.height * 4096 / b.scaleY - 1) / 4 : b.height);
        // A mirrored image that is narrower than its frame stands at the frame's right: 63 columns
        // in a frame of 320 start at 257.
        const int left = b.frameX + (b.mirrored ? b.frameWidth - width : 0);
        const bool isInside = x >= left && x < left + width && y >= b.frameY && y < b.frameY + height &&
                              b.scissor.containsPoint(x * 4, y * 4) && x * 4 < b.scissor.right &&
                              y * 4 < b.scissor.bottom;
        if (!isInside) return untouched;
        // Rows are scrolled in pixels and scaled afterwards: imageY 45 with scaleY 640 is 72
        // pixels, and the second row of the frame takes texel row 73 * 640 / 1024 = 45. Columns
        // add imageX after scaling.
        const int column = b.mirrored ? left + width - 1 - x : x - left, scrolled = int(b.imageY * 1024) / b.scaleY;
        return texel(b, int(b.imageX + float(column * b.scaleX) / 1024), (scrolled + y - b.frameY) * b.scaleY / 1024);
    }
};

} // namespace

TEST_F(Backgrounds, ShowTheirPartOfTheImage) {
    // Heights and places are chosen to cross borders: 50 rows in strips of 32 leave 18 for the
    // last, and imageY 211 reaches the image's end after 29 rows.
    const Background cases[]{
        {.name = "a whole screen, copied"},
        {.name = "a frame in the middle", .frameX = 17, .frameY = 33, .frameWidth = 100, .frameHeight = 50},
        {.name = "scrolled over both ends", .imageX = 100, .imageY = 211},
        {.name = "a height that isn't made of whole strips", .width = 64, .height = 50, .rowsAtOnce = 32},
        {.name = "half outside", .frameX = -50, .frameY = -21, .scissor = {40, 80, 1000, 600}},
        {.name = "palette", .fmt = FormatCI, .siz = Size8Bit, .rowsAtOnce = 12},
        {.name = "in one cycle", .command = scaled},
        {.name = "in one cycle, scrolled", .command = scaled, .imageX = 37, .imageY = 200},
        {.name = "scrolled, with a palette",
         .command = scaled,
         .fmt = FormatCI,
         .siz = Size8Bit,
         .imageX = 301,
         .imageY = 7},
        {.name = "8 bits", .command = scaled, .fmt = FormatI, .siz = Size8Bit, .imageX = 9, .imageY = 239},
        {.name = "4 bits", .command = scaled, .fmt = FormatI, .siz = Size4Bit, .imageX = 21, .imageY = 100},
        {.name = "32 bits",
         .command = scaled,
         .siz = Size32Bit,
         .width = 160,
         .height = 120,
         .imageX = 50,
         .imageY = 100},
        {.name = "enlarged", .command = scaled, .width = 160, .height = 120, .scaleX = 512, .scaleY = 512},
        {.name = "enlarged and scrolled",
         .command = scaled,
         .width = 160,
         .height = 120,
         .imageX = 30,
         .imageY = 45,
         .scaleX = 768,
         .scaleY = 640},
        {.name = "made small", .command = scaled, .imageX = 8, .imageY = 9, .scaleX = 2048, .scaleY = 3072},
        {.name = "mirrored", .command = scaled, .frameX = 10, .frameWidth = 200, .mirrored = true},
        {.name = "mirrored and narrower than its frame",
         .command = scaled,
         .width = 64,
         .height = 32,
         .imageX = 5,
         .mirrored = true},
    };
    for (const Background& b : cases) {
        writeRecord(b);
        draw(commands(b) + end);
        int wrong = 0;
        for (int y = 0; y < 240; ++y)
            for (int x = 0; x < 320; ++x)
                if (pixel(uint32_t(x), uint32_t(y)) != expected(b, x, y) && wrong++ == 0)
                    ADD_FAILURE() << b.name << ": pixel " << x << ", " << y << " is " << std::hex
                                  << pixel(uint32_t(x), uint32_t(y)) << " instead of " << expected(b, x, y);
        EXPECT_EQ(wrong, 0) << b.name;
    }
}

TEST_F(Backgrounds, AreFilteredAcrossTheirStrips) {
    for (uint32_t i = 0; i < 320 * 240; ++i) memory.write8(texture + i, i / 320 % 2 ? 255 : 0);
    const Background b{.command = scaled, .fmt = FormatI, .siz = Size8Bit, .frameHeight = 200, .scaleY = 512};
    writeRecord(b);
    Commands list = commands(b);
    // Inserted before the background's command, which is last, and after point, which it replaces.
    list.insert(list.end() - 1, {bilinear[0], {0x0B000000, 8}});
    draw(list + end);
    // Row 1 is taken at 0.5, between texel rows 0 and 1, and so gets about 127, which is 15 in
    // five bits. Where a strip ends, the next texel row has to be there too, or an odd row would
    // be wrong.
    for (uint32_t y = 1; y < 200; y += 2) // halfway between a black and a white row
        ASSERT_NEAR(pixel(100, y) >> 11, 16, 1) << y;
}

TEST_F(Backgrounds, AreCopiedFromImagesThatWereDrawn) {
    // Red with a green square from 20 to 100 is drawn at drawnBefore. Then the drawing goes back
    // to image, so that the background doesn't overwrite what it reads.
    const Commands drawing = lists::head + noDither + Commands{{0xFF10013F, drawnBefore}} + fill(0xF801F801) +
                             fillMode + Commands{{0xF7000000, 0x07C107C1}, {0xF6190190, 0x00050050}} +
                             Commands{{0xFF10013F, image}};
    for (const uint8_t command : {copied, scaled}) {
        const Background b{.command = command, .frameWidth = 300, .frameHeight = 200};
        writeRecord(b, drawnBefore);
        std::array<std::vector<uint16_t>, 2> pictures;
        for (const bool atOnce : {false, true}) {
            screen.application.enhancementConfig.framebufferFastPath = atOnce;
            draw(drawing + commands(b) + end);
            for (uint32_t i = 0; i < 320 * 240; ++i) pictures[atOnce].push_back(pixel(i % 320, i / 320));
        }
        EXPECT_EQ(pictures[0][30 * 320 + 30], green);
        EXPECT_EQ(pictures[0][5 * 320 + 5], red);
        EXPECT_TRUE(pictures[0] == pictures[1]) << "by one rectangle as by strips";
    }
}

TEST_F(Backgrounds, CanBeReplacedAsAWhole) {
    // The bytes that one load of all of it would have read, if texture memory had the room.
    const struct {
        Background background;
        // What is hashed depends on it: 608 bytes a row for 240 rows are 145920, and scaled takes
        // a row and 8 bytes more.
        uint32_t length;
    } cases[]{{{.command = copied, .width = 304, .frameX = 8, .frameWidth = 304}, 304 * 2 * 240 - 8 + 8},
              {{.command = scaled, .width = 304, .frameX = 8, .frameWidth = 304}, 304 * 2 * 241 + 8}};
    std::filesystem::remove_all("packs");
    std::filesystem::create_directories("packs/mine");
    std::filesystem::create_directories("dumped");
    screen.application.textureDumper().start("dumped");
    std::vector<uint8_t> pixels;
    // Twice as large as the image, green on the left and black on the right. At a frameX of 8 the
    // colours meet at column 160.
    for (uint32_t i = 0; i < 608 * 480; ++i) pixels.insert(pixels.end(), {0, uint8_t(i % 608 < 304 ? 255 : 0), 0, 255});
    const std::vector<uint8_t> file = encodePng(pixels, 608, 480);
    std::ofstream("packs/mine/halves.png", std::ios::binary)
        .write(reinterpret_cast<const char*>(file.data()), std::streamsize(file.size()));
    for (const auto& [b, length] : cases) {
        const uint64_t hash = hashBackground({memory + texture, length}, {b.siz, b.fmt, 0, 0});
        std::ofstream("packs/mine/ulvo.json")
            << R"({"textures": [{"path": "halves", "hashes": {"ulvo": ")" << formatTextureHash(hash) << R"("}}]})";
        TextureReplacements& images = screen.application.texturePackImages();
        images.loadReplacements({"packs/mine"});
        images.waitForImages();
        writeRecord(b);
        draw(commands(b) + end);
        EXPECT_EQ(pixel(4, 100), untouched) << int(b.command);
        EXPECT_EQ(pixel(12, 4), green) << int(b.command);
        EXPECT_EQ(pixel(155, 230), green) << int(b.command);
        EXPECT_EQ(pixel(165, 120), 1) << int(b.command);
        EXPECT_EQ(pixel(305, 235), 1) << int(b.command);
    }
    EXPECT_TRUE(std::filesystem::is_empty("dumped")) << "what texture memory holds isn't the background";
}

TEST_F(Backgrounds, WithoutSenseDrawNothing) {
    // A row of 2000 pixels with four bytes is 8000 bytes, and texture memory has 4096. A frame at
    // -400 ends at -80.
    const Background cases[]{{.name = "no rows at once", .rowsAtOnce = 0},
                             {.name = "no width", .width = 0},
                             {.name = "no height", .command = scaled, .height = 0},
                             {.name = "a row that texture memory can't hold",
                              .command = scaled,
                              .siz = Size32Bit,
                              .width = 2000,
                              .frameWidth = 2000},
                             {.name = "left of the scissor", .command = scaled, .frameX = -400}};
    for (const Background& b : cases) {
        writeRecord(b);
        draw(commands(b) + end);
        for (uint32_t i = 0; i < 320 * 240; i += 77) ASSERT_EQ(pixel(i % 320, i / 320), untouched) << b.name;
    }
}

TEST_F(Backgrounds, RectanglesTakeOnlyTheirOwnCommandsAlong) {
    // A texture rectangle is often followed by two commands that hold its texture coordinates.
    // Here a fill colour and another rectangle follow. If they were swallowed, the pixel at 100,
    // 100, outside the small rectangle from 10 to 20, wouldn't turn green.
    draw(begin + fillMode + Commands{{0xE4050050, 0x00028028}, {0xF7000000, 0x07C107C1}} + everything + end);
    EXPECT_EQ(pixel(100, 100), green);
}

/// What games do with images that they drew: load them as textures, in other formats too, paint over them, show them.
#include "renderer/common/tile_descriptor.hpp"
#include "tests/renderer/app/drawn_lists.hpp"

#include <random>
#include <set>

namespace {

// Positions matter: 320 by 240 pixels of 16 bits take 0x25800 bytes, so no such image reaches the
// next one. With 32 bits a whole frame in `source` would run into `third`, which begins 0x40000
// bytes later.
constexpr uint32_t source = 0x180000, third = 0x1C0000; // images that aren't on the screen
// Edges count quarters of a pixel: 320 * 4 is 0x500 and 240 * 4 is 0x3C0.
constexpr uint32_t fullFrame = 0x005003C0;              // 320 by 240, as a scissor has it
constexpr std::array<uint8_t, 3> screenRed{255, 0, 0}, screenGreen{0, 255, 0}, screenWhite{255, 255, 255};

// Has no height, because the command that selects an image carries none. How far down an image
// reaches follows only from the scissor and from what is drawn.
struct Image {
    uint32_t address = source;
    uint8_t siz = Size16Bit;
    uint32_t width = 320;
};
struct Area {
    uint32_t left = 0, top = 0, width = 1, height = 1;
};
struct Texels {
    uint8_t fmt = FormatRGBA, siz = Size16Bit;
    uint32_t width = 16, height = 8;
    // Both `line` and `tmem` count 64-bit words. The default line of 4 fits 16 texels of 16 bits,
    // so another width or size mostly needs another line too.
    uint32_t line = 4, tmem = 0, palette = 0;
};

// Two 12-bit fields in quarters of a pixel, x above y: corner(15, 7) is 60 << 12 | 28, or 0x3C01C.
uint32_t corner(uint32_t x, uint32_t y) { return x * 4 << 12 | y * 4; }

Commands drawInto(const Image& i, uint32_t scissor = fullFrame) {
    // The width is stored less one: 320 pixels of 16 bits give 0xFF10013F. The scissor comes along
    // because it stays in force when the image changes.
    return {{0xFF000000u | i.siz << 19 | (i.width - 1), i.address}, {0xED000000, scissor}};
}

Commands fillArea(uint32_t color, const Area& a) {
    // Fill mode includes the right and lower edges, hence the - 1, and an area must be at least 1
    // by 1 or the subtraction wraps. The mode stays on afterwards, so lists put `begin` or
    // `drawOnScreen` before they draw anything else.
    return fillMode +
           Commands{{0xF7000000, color},
                    {0xF6000000 | corner(a.left + a.width - 1, a.top + a.height - 1), corner(a.left, a.top)}};
}

/// Loads a part of the image into texture memory, rows at the given distance in 64-bit words.
Commands load(const Image& i, const Area& a, uint32_t line, uint32_t tmem = 0) {
    // Loading uses tile 7 and drawing uses tile 0, so texels can be loaded in one format and read
    // in another. A row has to fit the line: 64 pixels of 16 bits are 128 bytes, or 16 words.
    return {{0xFD000000u | i.siz << 19 | (i.width - 1), i.address},
            {0xF5000000u | i.siz << 19 | line << 9 | tmem, 0x07000000},
            {0xF4000000 | corner(a.left, a.top), 0x07000000 | corner(a.left + a.width - 1, a.top + a.height - 1)}};
}

Commands drawTexels(const Texels& t, uint32_t x, uint32_t y, uint32_t firstTexel = 0, uint32_t step = 1) {
    // With a step of 2, a row of 128 texels becomes 64 pixels on the screen.
    const uint32_t width = t.width / step;
    // Filtering is switched off, as blended neighbours would spoil comparisons of exact colours.
    // Unlike a fill, this rectangle excludes its right and lower edges, so there is no - 1. The
    // first texel has 5 fractional bits in the upper half word, and the step has 10.
    return texelOnly + Commands{{0xF5000000u | t.fmt << 21 | t.siz << 19 | t.line << 9 | t.tmem, t.palette << 20},
                                {0xF2000000, corner(t.width - 1, t.height - 1)},
                                {0xE3001201, 0},
                                {0xE4000000 | corner(x + width, y + t.height), corner(x, y)},
                                {0xE1000000, firstTexel << 21},
                                {0xF1000000, step << 26 | 0x400}};
}

// Also used in the middle of lists: `begin` replaces the fill mode that an earlier fill left on,
// then drawing turns from another image to the screen's.
const Commands drawOnScreen = begin + drawInto({image});

class DrawnImages : public DrawnLists {
protected:
    using DrawnLists::DrawnLists;

    /// Draws with and without a detour through the console's memory, and gives what is then on the screen's image.
    std::vector<uint16_t> drawEitherWay(const Commands& commands, const std::string& what) {
        // Indexed by the flag itself: 0 is the way through memory, which serves as the reference,
        // and 1 is the GPU's copy.
        std::vector<uint16_t> results[2];
        // The commands run twice on the same memory, so they have to draw or leave alone what they
        // read, or the second run starts from something else. Afterwards copyWithGPU stays true.
        for (const bool onGPU : {false, true}) {
            screen.application.emulatorConfig.copyWithGPU = onGPU;
            draw(commands);
            // Only the upper left 128 by 64 pixels are compared. Tests place what matters there,
            // usually at (40, 20).
            for (uint32_t y = 0; y < 64; ++y)
                for (uint32_t x = 0; x < 128; ++x) results[onGPU].push_back(pixel(x, y));
        }
        for (size_t i = 0; i < results[0].size(); ++i)
            if (results[0][i] != results[1][i]) {
                ADD_FAILURE() << what << ": pixel " << i % 128 << ", " << i / 128 << " is " << std::hex << results[1][i]
                              << " on the GPU and " << results[0][i] << " in memory";
                // One difference is enough, since a wrong copy tends to differ in many pixels.
                // Index 2600, for example, is pixel 40 of row 20.
                break;
            }
        return results[1];
    }
};

class EnlargedImages : public DrawnImages {
protected:
    static constexpr uint32_t scale = 4;
    // The window grows with the resolution, so one console pixel covers 4 by 4 pixels of the
    // picture. The settings are made before SetUp starts the screen; later changes have to be
    // pushed.
    EnlargedImages() : DrawnImages({320 * scale, 240 * scale}) {
        screen.application.userConfig.resolution = ResolutionMode::Manual;
        screen.application.userConfig.resolutionMultiplier = scale;
    }
    static std::array<uint8_t, 3> pixelOf(const Picture& picture, uint32_t x, uint32_t y) {
        // Takes a pixel from the middle of the block, away from its edges: x = 100 is read at 402.
        return picture.at(x * scale + scale / 2, y * scale + scale / 2);
    }

    void expectMemoryOnScreen(uint32_t left, uint32_t width, const char* what) {
        // Row 22 lies within the 8 rows that the callers draw from row 20 on. The lowest bit is
        // masked out because the picture has no alpha to compare it with.
        constexpr uint32_t row = 22, withoutAlpha = 0xFFFE;
        const Picture picture = screen.show(image);
        for (uint32_t x = left; x < left + width; ++x) {
            const auto [r, g, b] = pixelOf(picture, x, row);
            // Packs 8 bits per channel back into 5, so 255, 0, 0 becomes 0xF800. A failure leaves
            // only this function, and the calling test goes on with its next case.
            ASSERT_EQ(r >> 3 << 11 | g >> 3 << 6 | b >> 3 << 1, pixel(x, row) & withoutAlpha) << what << ", " << x;
        }
    }

    void drawFrame(uint32_t drawn, uint32_t color) {
        draw(lists::head + drawInto({drawn}) + fill(color) + end);
        // Ending the frame is separate from showing it, so that tests can let the screen lag
        // behind what was drawn.
        screen.application.endFrame();
    }
    /// As a game does that draws into two images by turns. Both are red.
    void showBothImages() {
        // The order counts: `source` is shown last, so the next frame drawn into `image` goes to
        // the one that isn't on the screen.
        for (const uint32_t each : {image, source}) {
            drawFrame(each, 0xF801F801);
            screen.show(each);
        }
    }
};

/// Of 64 by 8 pixels with 16 bits.
struct Reading {
    const char* what;
    uint8_t fmt, siz;
    uint32_t paletteMode = 0, palette = 0; // the mode is the other mode's
    // Picks single parts of a pixel. Starting at 2 with a step of 4, half bytes of 0xABCD give C.
    uint32_t firstTexel = 0, step = 1;

    // The same 128 bytes of a row are 256 half bytes, 128 bytes, 64 pixels of 16 bits or 32 of 32
    // bits.
    uint32_t texels() const { return 64 * 4 >> siz; }
};
// The palette number matters for half bytes, where each palette has 16 colours: palette 9 uses
// entries 144 to 159, and palette 15 the last ones, 240 to 255.
const Reading readings[] = {
    {"as it is", FormatRGBA, Size16Bit},
    {"grey and alpha", FormatIA, Size16Bit},
    {"bytes", FormatI, Size8Bit},
    {"upper bytes", FormatI, Size8Bit, 0, 0, 0, 2},
    {"lower bytes", FormatI, Size8Bit, 0, 0, 1, 2},
    {"bytes as grey and alpha", FormatIA, Size8Bit},
    {"half bytes", FormatI, Size4Bit},
    {"the second of each four half bytes", FormatI, Size4Bit, 0, 0, 1, 4},
    {"bytes with a palette", FormatCI, Size8Bit, 0x8000},
    {"upper bytes with a palette", FormatCI, Size8Bit, 0x8000, 0, 0, 2},
    {"lower bytes with a palette", FormatCI, Size8Bit, 0x8000, 0, 1, 2},
    {"bytes with a grey palette", FormatCI, Size8Bit, 0xC000},
    {"half bytes with the first palette", FormatCI, Size4Bit, 0x8000},
    {"half bytes with the tenth palette", FormatCI, Size4Bit, 0x8000, 9},
    {"the third of each four half bytes with the last palette", FormatCI, Size4Bit, 0xC000, 15, 2, 4},
    {"pixels with a palette", FormatRGBA, Size16Bit, 0x8000},
    {"32-bit colours", FormatIA, Size32Bit},
};

/// An image of many colours in `source`.
Commands drawColors() {
    // The first fill clears the screen's image, which is selected until drawInto({}) turns to
    // `source`.
    Commands list = lists::head + fill(0x00010001) + drawInto({});
    for (uint32_t i = 0; i < 32; ++i) {
        // The odd factor keeps all 32 colours different although they wrap at 16 bits: 0x2469,
        // 0x5FC0, 0x9B17 and so on. A fill colour holds two pixels, so it is repeated in both
        // halves.
        const uint32_t color = (0x2469 + i * 0x3B57) & 0xFFFF;
        list = list + fillArea(color << 16 | color, {i * 2, 0, 2, 8});
    }
    return list;
}

Commands read(const Reading& reading, const Commands& before = drawColors()) {
    // The palette goes to word 256 of texture memory and takes one word per colour, so it fills
    // the upper half. The texels take 16 words in 8 rows, 128 in all, and stay below it. The
    // palette mode is written even when it is 0, so that no reading depends on the one before.
    return before + drawOnScreen +
           Commands{{0xFD100000, texture}, {0xF5000100, 0x07000000}, {0xF0000000, 0x073FC000}} + // 256 colours
           load({}, {0, 0, 64, 8}, 16) + Commands{{0xE3001001, reading.paletteMode}} +
           drawTexels({reading.fmt, reading.siz, reading.texels(), 8, 16, 0, reading.palette}, 40, 20,
                      reading.firstTexel, reading.step) +
           end;
}

} // namespace

TEST_F(DrawnImages, AreReadInOtherFormats) {
    // An odd factor again, so that all 256 palette entries differ and a wrong index shows up as a
    // wrong colour.
    for (uint32_t i = 0; i < 256; ++i) memory.write16(texture + 2 * i, uint16_t(i * 0x0157 + 0x1234));
    for (const Reading& reading : readings) {
        const std::vector<uint16_t> pixels = drawEitherWay(read(reading), reading.what);
        // Two equal but empty pictures would pass the comparison, so this demands that something
        // of many colours was drawn.
        EXPECT_GT(std::set(pixels.begin(), pixels.end()).size(), 3u) << reading.what;
    }
    // The next frame reads what was drawn without dithering, of colours that 16 bits don't have.
    draw(begin + drawInto({}) + primitiveOnly +
         Commands{{0xE3001801, 0xC0}, {0xFA000000, 0x1B5E93FF}, {0xF6000000 | corner(64, 8), 0}} + end);
    // Only `lists::head` comes before these readings, so `source` isn't drawn anew. Its red is
    // 0x1B, of which a 16-bit pixel keeps just the upper five bits, 3. Both ways must agree on
    // that loss. The area has a single colour, so colours aren't counted here.
    for (const Reading& reading : readings) {
        screen.update(image);
        drawEitherWay(read(reading, lists::head), reading.what);
    }
}

/// What is left of a larger image is compared with what the processor wrote.
TEST_F(DrawnImages, MayGetAnotherWidthWithEachList) {
    const auto drawColumn = [this](uint32_t width) {
        draw(lists::head + drawInto({image, Size16Bit, width}) + fillArea(0x07C107C1, {0, 0, 8, 240}) + end);
        screen.update(image);
        // Pixel 7 is the last one of the column, and its first and last rows show whether the
        // whole height arrived.
        for (const uint32_t row : {0, 239}) EXPECT_EQ(screen.pixel(image, 7, row, width), green) << width;
    };
    drawColumn(64);
    // Pixel 10 of the first row, beside the 8 pixels of the column: the image's memory changes,
    // but none of the pixels that are checked.
    memory.write16(image + 20, red);
    // Covers the same width again, a wider image and a narrower one.
    for (const uint32_t width : {64, 320, 64}) drawColumn(width);

    // As narrow as only damaged lists have them.
    draw(lists::head + fill(0x003F003F) + end);
    screen.update(image);
    // With a width of 1, eight rows are eight pixels in sequence, which are pixels 0 to 7 of the
    // first row when the width is 320.
    const Commands narrow = drawInto({image, Size16Bit, 1}) + fillArea(0x07C107C1, {0, 0, 1, 8});
    // The detour through `third` makes the narrow image be selected twice within one list.
    draw(lists::head + narrow + drawInto({third}) + fillArea(0x07C107C1, {}) + narrow + end);
    screen.update(image);
    EXPECT_EQ(pixel(7, 0), green);
    EXPECT_EQ(pixel(8, 0), blue);
}

TEST_F(EnlargedImages, AreReadInOtherFormats) {
    for (uint32_t i = 0; i < 256; ++i) memory.write16(texture + 2 * i, uint16_t(i * 0x0157 + 0x1234));
    for (const Reading& reading : readings) {
        draw(read(reading));
        // Half bytes without a step are drawn 256 pixels wide, up to column 295, so this looks at
        // more than the 128 columns that drawEitherWay compares.
        expectMemoryOnScreen(40, reading.texels() / reading.step, reading.what);
    }

    const Image bytes{third, Size8Bit};
    // The 64 colours of a row travel as 128 bytes through an 8-bit image and are put together as
    // 16-bit pixels only at the end. Both loads therefore move 16 words per row.
    draw(drawColors() + begin + drawInto(bytes) + load({}, {0, 0, 64, 8}, 16) +
         drawTexels({FormatI, Size8Bit, 128, 8, 16}, 0, 0) + drawOnScreen + load(bytes, {0, 0, 128, 8}, 16) +
         drawTexels({FormatRGBA, Size16Bit, 64, 8, 16}, 40, 20) + end);
    expectMemoryOnScreen(40, 64, "copied as bytes");
}

/// What the GPU can't copy as a rectangle takes the way through memory, which has to have been drawn by then.
TEST_F(DrawnImages, AreFinishedBeforeTheyAreLoaded) {
    // 800 texels are two and a half rows of 320. They arrive as one run, so the rows of the
    // texture don't match those of the image, which is harmless because `source` has one colour by
    // then.
    const Commands oddLoad{{0xFD10013F, source}, // two rows and a half from the middle of a row
                           {0xF5100000, 0x07000000},
                           {0xF3000000 | 160 << 12 | 4, 0x07000000 | (160 + 799) << 12}};
    const Commands elsewhere = begin + drawInto({third}) + primitiveOnly + square;
    for (const bool drawsBetween : {false, true}) {
        // Gives each image its own colour first. Were the load to run before the green fill, the
        // texture would be the blue that `source` had until then.
        draw(lists::head + fill(0xF801F801) + drawInto({}) + fill(0x003F003F) + drawInto({third}) + fill(0x00010001) +
             end);
        // The fill and the load share a list, and with `drawsBetween` another image is drawn
        // before the texture is used.
        draw(lists::head + drawInto({}) + fill(0x07C107C1) + oddLoad + (drawsBetween ? elsewhere : Commands{}) +
             drawOnScreen + drawTexels({}, 40, 20) + end);
        EXPECT_EQ(pixel(44, 24), green) << drawsBetween;
    }
}

TEST_F(DrawnImages, CanBePalettes) {
    for (uint32_t i = 0; i < 64; ++i) memory.write16(texture + 2 * i, 0x0203); // indices
    draw(lists::head + fill(0xF801F801) + drawInto({}) + fill(0x003F003F) + end);
    // Loads only four palette entries, from the four green pixels at the start of the first row.
    // The indices are the bytes 2 and 3, so both lead to green; what the list before left there is
    // blue.
    draw(lists::head + drawInto({}) + fillArea(0x07C107C1, {0, 0, 4, 4}) + drawOnScreen +
         Commands{{0xFD10013F, source}, {0xF5000100, 0x07000000}, {0xF0000000, 0x0700C000}} +
         load({texture, Size16Bit, 8}, {0, 0, 8, 8}, 2) + Commands{{0xE3001001, 0x8000}} +
         drawTexels({FormatCI, Size8Bit, 16, 8, 2}, 40, 20) + end);
    EXPECT_EQ(pixel(41, 20), green);
}

/// A texture stays in the console's texture memory when the frame ends.
TEST_F(DrawnImages, AreTexturesInTheNextFrameToo) {
    for (const bool onGPU : {false, true}) {
        screen.application.emulatorConfig.copyWithGPU = onGPU;
        // Both images go back to red, so the second round can't pass with the results of the
        // first.
        draw(lists::head + fill(0xF801F801) + drawInto({}) + fill(0xF801F801) + end);
        // Loads green without drawing with it. Only the next list uses this texture.
        draw(lists::head + drawInto({}) + fill(0x07C107C1) + load({}, {0, 0, 16, 8}, 4) + end);
        // A texture of 4 words by 8 rows takes 32 words, so the one at word 100 leaves the one at
        // word 0 intact.
        draw(lists::head + drawInto({third}) + fill(0x003F003F) + load({third}, {0, 0, 16, 8}, 4, 100) + drawOnScreen +
             drawTexels({}, 40, 20) + drawTexels({.tmem = 100}, 80, 20) + end);
        EXPECT_EQ(pixel(44, 24), green) << onGPU;
        EXPECT_EQ(pixel(84, 24), blue) << onGPU;
    }
}

TEST_F(DrawnImages, CanBeSingleRows) {
    // The processor writes a whole white row, of which the GPU then draws only the first 32
    // pixels.
    for (uint32_t x = 0; x < 320; ++x) memory.write16(source + 2 * x, 0xFFFF);
    const std::vector<uint16_t> pixels =
        drawEitherWay(lists::head + fill(0xF801F801) + drawInto({}) + fillArea(0x07C107C1, {0, 0, 32, 1}) +
                          drawOnScreen + load({}, {24, 0, 16, 1}, 4) + drawTexels({.height = 1}, 40, 20) + end,
                      "a row");
    // The load begins at pixel 24, so one texture holds both: column 40 is pixel 24, which was
    // drawn, and column 50 is pixel 34, which the processor wrote.
    EXPECT_EQ(pixels[20 * 128 + 40], green);
    EXPECT_EQ(pixels[20 * 128 + 50], 0xFFFF);
    EXPECT_EQ(screen.pixel(source, 31, 0), green);
    EXPECT_EQ(screen.pixel(source, 32, 0), 0xFFFF) << "beside what was drawn";
    EXPECT_EQ(screen.pixel(source, 319, 0), 0xFFFF);
}

TEST_F(DrawnImages, AreReadAsIfTheyHadAnotherWidth) {
    // At a width of 64, the second row starts at pixel 64 of the first real row. So the green
    // column turns up in row 20 of the screen and the blue one in row 21.
    const Commands columns = fillArea(0x07C107C1, {0, 0, 8, 240}) + fillArea(0x003F003F, {64, 0, 8, 240});
    const std::vector<uint16_t> pixels =
        drawEitherWay(lists::head + fill(0xF801F801) + drawInto({}) + fill(0xF801F801) + columns + drawOnScreen +
                          load({source, Size16Bit, 64}, {0, 0, 16, 8}, 4) + drawTexels({}, 40, 20) + end,
                      "64 pixels");
    EXPECT_EQ(pixels[20 * 128 + 41], green);
    EXPECT_EQ(pixels[21 * 128 + 41], blue);
}

TEST_F(DrawnImages, CanBeDepths) {
    const Commands farthest = lists::head + drawInto({depthImage}) + fill(0xFFFCFFFC);
    // The geometry mode has to follow flatView, which sets it without the lowest bit, the one for
    // depths.
    const Commands scene = begin + Commands{{0xE200001C, 0x0F0A4030}} + flatView + Commands{{0xD9000000, 0x00200005}} +
                           shadeOnly + loadOthers + triangle;
    // The triangle's left edge is at column 128 and its upper edge at row 88. The loaded area
    // starts at (120, 90), so its first 8 columns hold the farthest depth and the rest the
    // triangle's.
    const std::vector<uint16_t> pixels = drawEitherWay(
        farthest + lists::head + fill(0xF801F801) + scene + drawOnScreen + load({depthImage}, {120, 90, 32, 20}, 8) +
            drawTexels({.width = 32, .height = 20, .line = 8}, 40, 20) + end,
        "depths");
    EXPECT_EQ(std::set(pixels.begin(), pixels.end()).size(), 3u) << "the image, the farthest depth and the triangle's";
}

TEST_F(DrawnImages, CanHave32Bits) {
    const Image large{.siz = Size32Bit};
    // A 32-bit texel is split between the two halves of texture memory, so 16 texels need a line
    // of 4 words, as with 16 bits.
    const std::vector<uint16_t> pixels =
        drawEitherWay(lists::head + fill(0xF801F801) + drawInto(large) + fillArea(0x204060FF, {0, 0, 16, 8}) +
                          fillArea(0xC0A080FF, {4, 0, 4, 8}) + drawOnScreen + load(large, {0, 0, 16, 8}, 4) +
                          drawTexels({.siz = Size32Bit}, 40, 20) + end,
                      "32 bits");
    EXPECT_EQ(memory.read32(source), 0x204060FFu);
    EXPECT_EQ(memory.read32(source + 16), 0xC0A080FFu);
    // Five bits of each channel remain: 0x20, 0x40 and 0x60 become 4, 8 and 12, and with the alpha
    // bit 0x2219.
    EXPECT_EQ(pixels[20 * 128 + 40], 0x2219);
    EXPECT_EQ(pixels[20 * 128 + 45], 0xC521);
    // Shown directly as a 32-bit image, the colour keeps all its bits.
    const Picture picture = screen.show(source, 32);
    EXPECT_EQ(picture.at(2, 2), (std::array<uint8_t, 3>{0x20, 0x40, 0x60}));
}

/// The game's processor paints a little or a lot, over what is on the screen and over what becomes a texture.
TEST_F(EnlargedImages, KeepWhatTheProcessorPaints) {
    for (const uint32_t rows : {4, 200}) {
        draw(lists::head + fill(0xF801F801) + drawInto({}) + fill(0xF801F801) + end);
        screen.show(image);
        // Paints the same rows in both images, after they were drawn and with nothing that
        // announces it.
        for (const uint32_t painted : {image, source})
            for (uint32_t i = 0; i < rows * 320; ++i) memory.write16(painted + 2 * i, 0xFFFF);
        // The square covers pixels 10 to 19, partly over painted rows. The texture goes to row
        // 220, below even the larger painted area, so the two don't mix.
        draw(drawOnScreen + primitiveOnly + Commands{{0xFA000000, 0x00FF00FF}} + square + load({}, {0, 0, 16, 8}, 4) +
             drawTexels({}, 40, 220) + end);
        const Picture picture = screen.show(image);
        EXPECT_EQ(pixelOf(picture, 100, rows - 1), screenWhite) << rows;
        EXPECT_EQ(pixelOf(picture, 100, rows), screenRed) << rows;
        EXPECT_EQ(pixelOf(picture, 15, 15), screenGreen) << rows;
        EXPECT_EQ(pixelOf(picture, 44, 220), screenWhite) << rows;
        // Row 226 shows row 6 of the texture, which is painted only if more than 4 rows were.
        EXPECT_EQ(pixelOf(picture, 44, 226), rows > 8 ? screenWhite : screenRed) << rows;
    }
}

/// A pause menu's background, say: drawn once, then only read.
TEST_F(EnlargedImages, OutliveOtherSettings) {
    draw(lists::head + fill(0xF801F801) + drawInto({}) + fill(0x07C107C1) + end);
    for (const double resolution : {4.0, 2.0, 4.0}) {
        // The window keeps its size, so pixelOf finds the same places at either resolution.
        // `source` isn't drawn again and has to be carried over.
        screen.application.userConfig.resolutionMultiplier = resolution;
        screen.application.pushUserConfiguration(true);
        draw(drawOnScreen + load({}, {0, 0, 16, 8}, 4) + drawTexels({}, 40, 20) + end);
        // The same image is shown each time, so this register is changed to differ from the show
        // before.
        ++screen.vi.burst;
        const Picture picture = screen.show(image);
        EXPECT_EQ(pixelOf(picture, 44, 24), screenGreen) << resolution;
        EXPECT_EQ(pixelOf(picture, 100, 100), screenRed) << resolution;
    }
}

/// A game that stands still has only its last frame drawn anew, to which the console's screen hasn't turned yet.
TEST_F(EnlargedImages, OutliveOtherSettingsOfAGameThatStandsStill) {
    showBothImages();
    drawFrame(image, 0xF801F801);
    drawFrame(source, 0x07C107C1);
    // `image` is red, yet green is expected: the picture is already that of the frame drawn last,
    // in `source`.
    EXPECT_EQ(pixelOf(screen.show(image), 50, 50), screenGreen) << "no later than possible";

    screen.application.setPaused(true);
    screen.application.userConfig.resolutionMultiplier = 2;
    screen.application.pushUserConfiguration(true);
    // Nothing is drawn by the game from here on. The updates alone have to bring the picture at
    // the new resolution, and it mustn't fall back to the red of `image`.
    for (int i = 0; i < 4; ++i) screen.application.updateScreen();
    screen.application.waitForQueues();
    EXPECT_EQ(pixelOf(screen.picture(), 50, 50), screenGreen);
}

/// The screen shows a frame late, when the next one was drawn by other settings already. From then on the game stands
/// still.
TEST_F(EnlargedImages, AreNotMissedWhenTheScreenIsLate) {
    showBothImages();
    const auto changeSettings = [&](double resolution) {
        screen.application.userConfig.resolutionMultiplier = resolution;
        screen.application.pushUserConfiguration(true);
    };
    changeSettings(2);
    // Drawn at the new resolution while the image on the screen is still one of the old.
    drawFrame(image, 0x07C107C1);
    ++screen.vi.burst;
    EXPECT_EQ(pixelOf(screen.show(source), 50, 50), screenGreen) << "console memory has only the frame before";

    screen.application.setPaused(true);
    // First the resolution that the last frame was drawn with, then one that it has to be drawn
    // anew for.
    for (const double resolution : {2.0, 4.0}) {
        changeSettings(resolution);
        for (int i = 0; i < 4; ++i) screen.application.updateScreen();
        screen.application.waitForQueues();
        EXPECT_EQ(pixelOf(screen.picture(), 50, 50), screenGreen) << resolution;
    }
}

/// The picture is drawn for the screen alone.
TEST_F(EnlargedImages, NeedNotReachTheMemory) {
    screen.application.emulatorConfig.renderToRAM = false;
    // The texture comes from `source`, which isn't written to memory either, so its green can come
    // only from what the GPU holds.
    const Commands scene = lists::head + fill(0xF801F801) + drawInto({}) + fill(0x07C107C1) + drawOnScreen +
                           load({}, {0, 0, 16, 8}, 4) + drawTexels({}, 40, 20) + end;
    for (int frame = 0; frame < 2; ++frame) {
        draw(scene);
        ++screen.vi.burst;
        const Picture picture = screen.show(image);
        EXPECT_EQ(pixelOf(picture, 44, 24), screenGreen) << frame;
        EXPECT_EQ(pixelOf(picture, 100, 100), screenRed) << frame;
        // Memory still has the 0 it started with, in the second frame as well.
        EXPECT_EQ(pixel(100, 100), 0) << frame;
    }
    screen.application.emulatorConfig.renderToRAM = true;
    // The same list once more, now with memory as a target, must leave its results there.
    draw(scene);
    EXPECT_EQ(pixel(44, 24), green);
    EXPECT_EQ(pixel(100, 100), red);
}

/// Games go on to change what their lists showed as soon as those have been read.
TEST_F(DrawnImages, AreDrawnByAllListsOfAFrameTogether) {
    const auto paintTexture = [&](uint16_t color) {
        for (uint32_t i = 0; i < 4 * 4; ++i) memory.write16(texture + 2 * i, color);
    };
    screen.update(image); // from now on it is known that the game tells where frames end
    for (const bool onGPU : {true, false}) {
        screen.application.emulatorConfig.copyWithGPU = onGPU;
        const uint16_t color = onGPU ? green : blue, before = screen.pixel(source, 12, 12);
        paintTexture(color);
        // The rectangle covers pixels 10 to 19 of `source`. Its texture must be taken while the
        // list is read, since it is painted red before anything is drawn.
        drawLater(begin + drawInto({}) + smallTexture + Commands{{0xE4050050, 0x00028028}} + texelSteps + end);
        EXPECT_EQ(screen.pixel(source, 12, 12), before) << onGPU;
        paintTexture(red);
        // Loading from (10, 10) puts pixel (12, 12) of `source` at (42, 22) of the screen. This
        // list also overwrites the first one in memory.
        drawLater(drawOnScreen + load({}, {10, 10, 16, 8}, 4) + drawTexels({}, 40, 20) + end);
        screen.update(image);
        EXPECT_EQ(screen.pixel(source, 12, 12), color) << onGPU;
        EXPECT_EQ(pixel(42, 22), color) << "the second list shows what the first one drew; " << onGPU;
    }
}

/// Blinking things come back after some time. Nobody but the picture needs their texture then.
TEST_F(EnlargedImages, ShowTexturesThatWereAwayForAWhile) {
    screen.application.emulatorConfig.renderToRAM = false;
    for (uint32_t i = 0; i < 4 * 4; ++i) memory.write16(texture + 2 * i, green);
    const Commands rectangle = smallTexture + Commands{{0xE4050050, 0x00028028}} + texelSteps;
    const auto show = [&](bool withTexture) {
        draw(lists::head + fill(0xF801F801) + begin + (withTexture ? rectangle : Commands{}) + end);
        ++screen.vi.burst;
        return pixelOf(screen.show(image), 15, 15);
    };
    for (const int away : {5, 6, 7, 8, 9}) {
        // The first of these frames tests the return after the previous absence: a failure with
        // "6, 0" concerns the 5 frames without the texture.
        for (int frame = 0; frame < 4; ++frame) EXPECT_EQ(show(true), screenGreen) << away << ", " << frame;
        for (int frame = 0; frame < away; ++frame) EXPECT_EQ(show(false), screenRed);
    }
    // The last absence, of 9 frames, has no further round to check it.
    EXPECT_EQ(show(true), screenGreen);
}

/// Interlaced pictures have so many rows that they are enlarged half as much; parts of them are drawn and read alike.
TEST_F(EnlargedImages, CanHave480Rows) {
    // 640 by 480 pixels take 0x96000 bytes and reach into `source`, so this test uses no other
    // image.
    const Image tall{image, Size16Bit, 640};
    constexpr uint32_t whole = 0x00A00780;
    const Commands onTall = begin + drawInto(tall, whole);
    draw(lists::head + drawInto(tall, whole) + fillArea(0xF801F801, {0, 0, 640, 480}) +
         fillArea(0x07C107C1, {320, 400, 16, 8}) + end);
    // Reads from row 400 but draws only rows 20 to 27, so the image's height can't be told from
    // what this list draws.
    draw(onTall + load(tall, {320, 400, 16, 8}, 4) + drawTexels({}, 40, 20) + end); // only rows near the top
    EXPECT_EQ(screen.pixel(image, 44, 24, 640), green);

    // One field of an interlaced picture: it starts a row down, and the vertical scale of 2.0
    // skips every other row.
    screen.vi = {.status = 0x3242,
                 .origin = image + 640 * 2,
                 .width = 640,
                 .vSync = 524,
                 .hStart = 0x006C02EC,
                 .vStart = 0x002501FF,
                 .xScale = 0x400,
                 .yScale = 0x800};
    screen.application.updateScreen();
    screen.application.waitForQueues();
    RenderPicture shown = screen.application.readPicture();
    const Picture picture{shown.width, shown.height, std::move(shown.pixels)};
    const auto at = [&](uint32_t x, uint32_t y) {
        // The picture comes with blue first. Here a console pixel covers only 2 by 2 pixels of the
        // window.
        const auto [b, g, r] = picture.at(x * 2 + 1, y * 2 + 1);
        return std::array<uint8_t, 3>{r, g, b};
    };
    EXPECT_EQ(at(44, 24), screenGreen);
    EXPECT_EQ(at(44, 40), screenRed);
    EXPECT_EQ(at(328, 404), screenGreen);
    EXPECT_EQ(at(600, 460), screenRed);
}

/// Frames are drawn once for the console and the screen where both look the same; those that load images are drawn
/// twice, on top of what was there.
TEST_F(DrawnImages, AreTheSameHoweverOftenTheyAreDrawn) {
    const Commands depthTest = Commands{{0xE200001C, 0x0F0A4030}} + flatView + Commands{{0xD9000000, 0x00200005}};
    const Commands farthest = lists::head + drawInto({depthImage}) + fill(0xFFFCFFFC);
    // Moves the blue triangle in front of the red one, whose depth is 0.
    setVertices(vertices + 0x100, 0x0000FFFF, -64);
    draw(lists::head + drawInto({}) + fill(0x07C107C1) + end);
    draw(farthest + lists::head + fill(0xF801F801) + begin + depthTest + shadeOnly + loadOthers + triangle + end);
    const Commands behind = begin + depthTest + shadeOnly + loadVertices + triangle;
    // Neither list clears the depths. If those of the first frame got lost, the red triangle would
    // cover the blue one. The second list adds a load, which makes the difference in how often it
    // is drawn.
    for (const Commands& more : {Commands{}, load({}, {0, 0, 16, 8}, 4) + drawTexels({}, 40, 20)}) {
        draw(behind + more + end);
        const Picture picture = screen.show(image);
        EXPECT_EQ(picture.at(140, 100), (std::array<uint8_t, 3>{0, 0, 255})) << "what is behind stays hidden";
        EXPECT_EQ(picture.at(44, 24), more.empty() ? screenRed : screenGreen);
        EXPECT_EQ(picture.at(300, 200), screenRed);
    }
}

TEST_F(DrawnImages, CanBeShownAsSoonAsTheyAreDrawn) {
    draw(lists::head + fill(0xF801F801) + end);
    screen.show(image);
    screen.application.enhancementConfig.presentationMode = PresentationMode::PresentEarly;
    screen.application.pushDeveloperConfiguration();
    // `source` is drawn last and in blue, so showing simply the latest image would fail the check
    // for green.
    draw(lists::head + fill(0x07C107C1) + drawInto({}) + fill(0x003F003F) + end);
    screen.application.endFrame();
    screen.application.waitForQueues();
    const RenderPicture picture = screen.application.readPicture();
    EXPECT_EQ(picture.pixels[1], 255) << "green, before the console's screen changes";
    EXPECT_EQ(picture.pixels[2], 0);
}

TEST_F(DrawnImages, AreShownWhenTheScreenTurnsToThem) {
    screen.application.enhancementConfig.presentationMode = PresentationMode::Console;
    screen.application.pushDeveloperConfiguration();
    draw(lists::head + fill(0xF801F801) + drawInto({}) + fill(0x07C107C1) + end);
    // Both images were drawn in one frame, and nothing is drawn between the shows. The picture
    // follows the address alone.
    EXPECT_EQ(screen.show(image).at(50, 50), screenRed);
    EXPECT_EQ(screen.show(source).at(50, 50), screenGreen);
    EXPECT_EQ(screen.show(image).at(50, 50), screenRed);
}

/// What was loaded before that is still of the old one.
TEST_F(DrawnImages, CanTakeAnotherShape) {
    // 160 pixels of 32 bits take as many bytes per row as 320 of 16 bits, so both shapes cover the
    // same memory.
    const Commands newShape = begin + drawInto({source, Size32Bit, 160}) + fillArea(0x0000FFFF, {0, 0, 160, 100});
    draw(lists::head + fill(0xF801F801) + newShape + end);
    draw(lists::head + drawInto({}) + fill(0x07C107C1) + end);
    // The texture is loaded and drawn before the same list fills `source` in blue. Reading it only
    // after that would give the wrong colour.
    draw(drawOnScreen + load({}, {0, 0, 16, 8}, 4) + drawTexels({}, 40, 20) + newShape + end);
    EXPECT_EQ(pixel(44, 24), green);
}

/// However little of an image is drawn after the processor painted it.
TEST_F(EnlargedImages, ComeBackWhole) {
    draw(lists::head + fill(0xF801F801) + end);
    for (uint32_t i = 0; i < 100 * 320; ++i) memory.write16(image + 2 * i, 0xFFFF);
    // A frame without any drawing into `image` lies between the painting and the next use.
    draw(lists::head + drawInto({third}) + fill(0x003F003F) + end);
    // Touches just 16 by 8 pixels. The white rows and the red below them must come along from
    // memory.
    draw(lists::head + drawInto({image}) + fillArea(0x07C107C1, {0, 0, 16, 8}) + end);
    const Picture picture = screen.show(image);
    EXPECT_EQ(pixelOf(picture, 8, 4), screenGreen);
    EXPECT_EQ(pixelOf(picture, 100, 99), screenWhite);
    EXPECT_EQ(pixelOf(picture, 100, 200), screenRed);
}

/// Whatever is drawn, loaded and painted in whatever order, the screen shows what the console's memory holds.
TEST_F(EnlargedImages, AreWhatMemoryHolds) {
    // A fixed seed repeats the sequence, so that a failure can be looked into again.
    std::minstd_rand random(1);
    const auto below = [&](uint32_t end) { return uint32_t(random() % end); };
    // Channels are either full or empty, so changing between 5 and 8 bits loses nothing. The
    // factor 0x10001 puts a 16-bit colour into both halves: red is 0xF801F801.
    const auto color = [&](uint8_t siz) { // the same in both pixel sizes
        const bool r = below(2), g = below(2), b = below(2);
        return siz == Size32Bit ? r * 0xFF000000 | g * 0xFF0000 | b * 0xFF00 | 0xFF
                                : (r * 0xF800 | g * 0x07C0 | b * 0x3E | 1) * 0x10001;
    };
    Image images[] = {{image}, {source}, {third}};
    const auto fillImage = [&](const Image& i) {
        // Images off the screen get 100 rows, which keeps them clear of each other even with 320
        // pixels of 32 bits.
        return begin + drawInto(i) + fillArea(color(i.siz), {0, 0, i.width, i.address == image ? 240u : 100});
    };
    draw(lists::head + fillImage(images[0]) + fillImage(images[1]) + fillImage(images[2]) + end);
    for (int frame = 0; frame < 200; ++frame) {
        const Image& painted = images[below(3)];
        if (painted.siz == Size16Bit && below(3) == 0)
            for (uint32_t i = below(30) * 320, end = i + below(150) * 320; i < end; ++i)
                memory.write16(painted.address + 2 * i, uint16_t(color(Size16Bit)));

        Commands list = lists::head;
        for (uint32_t steps = 1 + below(6); steps > 0; --steps) {
            Image& to = images[below(3)];
            const Image& from = images[below(3)];
            // Areas end by column 108 and row 53, within the smallest shape of 160 by 100. Left
            // edges and widths are multiples of 4 pixels, which are whole words at 16 bits.
            const Area area{below(20) * 4, below(30), 4u << below(4), 1 + below(24)};
            // At most 8 words by 24 rows are loaded, 192 in all, so the range for `tmem` is never
            // empty and the load ends within the lower 256 words. The line is the same for 32
            // bits, whose other half lies above.
            const uint32_t kind = below(8), line = area.width / 4, tmem = below(256 - line * area.height);
            if (below(4) == 0) { // the frame has several lists
                drawLater(list + end);
                list = lists::head;
            }
            if (kind == 0 && to.address != image) {
                // Changes the entry in `images`, so later steps and frames use the new shape. The
                // image is filled at once, as its old bytes would mean other colours now.
                to = {to.address, below(2) ? Size16Bit : Size32Bit, below(2) ? 320u : 160};
                list = list + fillImage(to);
            } else if (kind < 4) {
                // Also reached with kind 0 when the screen's image was chosen, which keeps its
                // shape.
                list = list + begin + drawInto(to) + fillArea(color(to.siz), area);
            } else {
                // `from` and `to` may be the same image, which then is loaded before it is drawn
                // over.
                list = list + begin + drawInto(to) + load(from, area, line, tmem) +
                       drawTexels({FormatRGBA, from.siz, area.width, area.height, line, tmem}, below(100), below(50));
            }
        }
        draw(list + end);
        ++screen.vi.burst;
        const Picture picture = screen.show(image);
        // Looks at the whole screen, since a wrong copy may land anywhere. The first difference
        // ends the test.
        for (uint32_t i = 0; i < 320 * 240; ++i) {
            const auto [r, g, b] = pixelOf(picture, i % 320, i / 320);
            ASSERT_EQ(r >> 3 << 11 | g >> 3 << 6 | b >> 3 << 1, pixel(i % 320, i / 320) & 0xFFFE)
                << "frame " << frame << ": " << i % 320 << ", " << i / 320;
        }
    }
}

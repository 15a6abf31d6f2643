/*
 * Runs the compute shaders that turn the console's memory into textures and back, and compares
 * every texel or byte with values worked out on the processor. A test binds its inputs and results
 * to descriptor sets, runs the shader with a block of constants and then reads the result. Where
 * one shader uses what another has written, a barrier must come between the two. The formats are
 * covered by random memory against a decoder written out here and by round trips from bytes to
 * bytes; the other tests use small images with results that can be checked by hand.
 */
#include "tests/renderer/shaders/compute.hpp"

#include "renderer/common/colour_conversion.hpp"

#include <random>

using namespace Ulvo;

namespace {

using Texel = std::array<uint8_t, 4>;

Texel fromRGBA16(uint32_t v) {
    // Five bits become eight by repeating the upper three below them, so that 31 gives 255 and 0
    // stays 0; 8 gives 64 | 2 = 66. The lowest bit of the value is the whole alpha.
    const auto channel = [&](int shift) { return uint8_t((v >> shift & 31) << 3 | (v >> shift & 31) >> 2); };
    return {channel(11), channel(6), channel(1), uint8_t(v & 1 ? 255 : 0)};
}

// A texel as the console finds it, byte by byte.
Texel decode(const std::vector<uint8_t>& tmem, const TextureDecodeCB& tile, uint32_t x, uint32_t y) {
    // Texels of 32 bits are split: two bytes lie in the lower half of the memory and the other two
    // at the same place in the upper half, 2048 bytes on.
    const bool split = tile.fmt == 0 && tile.siz == 3;
    // The row shift counts in half bytes. Texel 5 begins at byte 2 with 4 bits, 5 with 8 bits and
    // 10 with 16 bits. A split texel also advances by 2, since each half holds only two of its
    // bytes. With a split or a palette, addresses wrap within the lower 2048 bytes.
    const uint32_t rowShift = split ? 2 : tile.siz, mask = split || tile.tlut ? 0x7FF : 0xFFF;
    const uint32_t offset = y * tile.stride + ((x << rowShift) >> 1);
    const auto byte = [&](uint32_t relative, uint32_t upper = 0) -> uint32_t {
        // In odd rows the two 4-byte words of each pair are swapped. With a stride of 88, byte 93
        // is byte 5 of its row and so byte 1 of word 1; it is read from word 0, at 88 + 0 + 1 =
        // 89.
        const uint32_t row = relative / tile.stride * tile.stride, word = (relative - row) / 4;
        const uint32_t address = y % 2 ? tile.address + row + (word ^ 1) * 4 + relative % 4 : tile.address + relative;
        // The mask comes before upper is added. The other way round, wrapping would throw the
        // upper half's bit away.
        return tmem[((address & mask) | upper) & 0xFFF];
    };
    const uint32_t b0 = byte(offset), b1 = byte(offset + 1), nibble = x % 2 ? b0 & 15 : b0 >> 4;
    const auto grey = [](uint32_t i, uint32_t a) { return Texel{uint8_t(i), uint8_t(i), uint8_t(i), uint8_t(a)}; };

    // A palette goes before the format, which isn't looked at any more. Entries lie 8 bytes apart,
    // and a palette for 4-bit texels has 16 of them, 128 bytes: palette 5 and nibble 3 give 0x800
    // + 640 + 24 = 0xA98. Larger texels index with their first byte and ignore the palette's
    // number.
    if (tile.tlut) {
        const uint32_t entry = 0x800 + (tile.siz == 0 ? tile.palette * 128 + nibble * 8 : b0 * 8);
        const uint32_t high = tmem[entry & 0xFFF], low = tmem[(entry + 1) & 0xFFF];
        return tile.tlut == 0x8000 ? fromRGBA16(high << 8 | low) : grey(high, low);
    }
    const uint32_t b2 = split ? byte(offset, 2048) : byte(offset + 2),
                   b3 = split ? byte(offset + 1, 2048) : byte(offset + 3);
    const Texel pair{uint8_t(b0), uint8_t(b1), uint8_t(b0), uint8_t(b1)},
        otherPair{uint8_t(b2), uint8_t(b3), uint8_t(b2), uint8_t(b3)};
    enum { RGBA, YUV, CI, IA, I };
    if (tile.fmt == YUV) return grey(0, 255);
    switch (tile.siz) {
    case 0:
        // Three bits of intensity are repeated to fill eight, and the fourth is the alpha. Nibble
        // 11 has the intensity bits 101: 160 | 20 | 2 = 182, with alpha 255.
        if (tile.fmt == IA)
            return grey((nibble & 14) << 4 | (nibble & 14) << 1 | (nibble & 14) >> 2, nibble & 1 ? 255 : 0);
        return tile.fmt == CI ? grey(tile.palette << 4 | nibble, tile.palette << 4 | nibble)
                              : grey(nibble * 17, nibble * 17);
    case 1: return tile.fmt == IA ? grey((b0 >> 4) * 17, (b0 & 15) * 17) : grey(b0, b0);
    case 2: return tile.fmt == RGBA ? fromRGBA16(b0 << 8 | b1) : tile.fmt == IA ? grey(b0, b1) : pair;
    // Other formats of this size aren't split. Four bytes belong to each texel, but odd columns
    // show the first two and even columns the last two, each pair repeated.
    default: return split ? Texel{uint8_t(b0), uint8_t(b1), uint8_t(b2), uint8_t(b3)} : x % 2 ? pair : otherPair;
    }
}

class TextureShaders : public ComputeTest {};

TEST_F(TextureShaders, DecodeEveryFormat) {
    std::mt19937 random(1);
    std::vector<uint8_t> tmem(4096);
    for (uint8_t& byte : tmem) byte = uint8_t(random());
    const auto memory = makeTextureMemory(tmem);
    constexpr uint32_t width = 21, height = 9;

    for (uint32_t fmt = 0; fmt < 5; fmt++) {
        for (uint32_t siz = 0; siz < 4; siz++) {
            for (const uint32_t tlut : {0, 0x8000, 0xC000}) {
                // The stride of 88 bytes has room for the widest row, 21 texels of 4 bytes. It is
                // also an even number of words, so the swap in odd rows never leaves the row.
                const TextureDecodeCB tile{
                    {width, height}, fmt, siz, 0x7C0, 88, tlut, 5}; // runs past the middle of the memory
                TextureDecodeDescriptorSet set(device.get());
                set.descriptorSet->setTexture(set.TMEM, memory.get(), RenderTextureLayout::SHADER_READ);
                const auto image = bindImage(set, set.RGBA32, RenderFormat::R8G8B8A8_UNORM, width, height);
                // The group counts are rounded up, since neither side is a multiple of 8: 21
                // texels need 3 groups and 9 rows need 2.
                run(library->textureDecode, {&set}, &tile, (width + 7) / 8, (height + 7) / 8);
                const auto texels = readTexels<Texel>(image.get(), RenderFormat::R8G8B8A8_UNORM, width, height);
                for (uint32_t i = 0; i < texels.size(); i++)
                    ASSERT_EQ(texels[i], decode(tmem, tile, i % width, i / width))
                        << "format " << fmt << ", size " << siz << ", palette " << tlut << ", texel " << i % width
                        << ", " << i / width;
            }
        }
    }
}

// The console's bytes of random pixels, decoded and encoded again.
TEST_F(TextureShaders, KeepConsolePixelsOnTheirWayThroughATexture) {
    constexpr uint32_t width = 30, height = 11, count = width * height, depthFormat = 5;
    struct Case {
        const char* name;
        uint32_t fmt, siz;
        RenderFormat elements, texture;
    };
    const Case cases[] = {
        {"16-bit colour", 0, 2, RenderFormat::R16_UINT, RenderFormat::R8G8B8A8_UNORM},
        {"16-bit colour in high precision", 0, 2, RenderFormat::R16_UINT, RenderFormat::R16G16B16A16_UNORM},
        {"32-bit colour", 0, 3, RenderFormat::R32_UINT, RenderFormat::R8G8B8A8_UNORM},
        {"8-bit", 4, 1, RenderFormat::R8_UINT, RenderFormat::R8G8B8A8_UNORM},
        {"depth", depthFormat, 2, RenderFormat::R16_UINT, RenderFormat::R32_FLOAT},
    };
    std::mt19937 random(1);
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        // Bytes per pixel from the size code: 1, 2 and 3 give 1, 2 and 4.
        const uint32_t pixelBytes = 1u << each.siz >> 1;
        std::vector<uint8_t> bytes(count * pixelBytes);
        for (uint8_t& byte : bytes) byte = uint8_t(random());
        // Odd bytes are the lower halves of the 16-bit values. Their last two bits must be zero
        // from the start, or the comparison with the bytes written back would fail.
        if (each.fmt == depthFormat) // the slope isn't kept
            for (size_t i = 1; i < bytes.size(); i += 2) bytes[i] &= 0xFC;

        FbChangesDescriptorSet input(device.get());
        FbChangesOutputDescriptorSet output(device.get());
        bindFormatted(input, input.gNewInput, each.elements, bytes);
        const auto image = bindImage(output, output.gOutputChangeColor, each.texture, width, height);
        // Colour and depth share one image, so the rest of the test needn't ask which of the two
        // outputs the format goes to.
        output.descriptorSet->setTexture(output.gOutputChangeDepth, image.get(), RenderTextureLayout::GENERAL);
        const auto changed = bindImage(output, output.gOutputChangeBoolean, RenderFormat::R8_UINT, width, height);
        FbCommonCB constants{.resolution = {width, height}, .fmt = each.fmt, .siz = each.siz};
        run(library->fbChangesDecodeAll, {&input, &output}, &constants, (width + 7) / 8, (height + 7) / 8);
        EXPECT_EQ(readTexels<uint8_t>(changed.get(), RenderFormat::R8_UINT, width, height),
                  std::vector<uint8_t>(count, 1));
        {
            // The image has just been written by a shader and is sampled by the next ones, which
            // expect it in the layout for reading.
            const RenderWorkerExecution execution(worker.get());
            worker->commandList->barriers(RenderBarrierStages::COMPUTE,
                                          {image.get(), RenderTextureLayout::SHADER_READ});
        }

        // Whatever the console would have dithered with.
        for (uint32_t pattern = 0; pattern < 4; pattern++) {
            // Each pattern writes into a new buffer, so bytes left by the previous one can't make
            // it pass. Pixels that came from the console have exact values in its format, and no
            // pattern may move them to a neighbouring one.
            FbWriteDescriptorSet written(device.get());
            FbWriteInputDescriptorSet source(device.get());
            source.descriptorSet->setTexture(source.gInput, image.get(), RenderTextureLayout::SHADER_READ);
            RenderBuffer* const buffer =
                bindFormattedResult(written, written.gOutput, each.elements, uint32_t(bytes.size()));
            constants.ditherPattern = pattern;
            run(each.fmt == depthFormat ? library->fbWriteDepth : library->fbWriteColor, {&written, &source},
                &constants, (width + 7) / 8, (height + 7) / 8);
            EXPECT_EQ(readBuffer<uint8_t>(buffer, bytes.size()), bytes) << "dither pattern " << pattern;
        }
    }
}

TEST_F(TextureShaders, FindWhatChanged) {
    const std::vector<uint16_t> before{1, 2, 3, 4, 5, 6}, after{1, 9, 3, 4, 8, 6};
    FbChangesDescriptorSet input(device.get());
    FbChangesOutputDescriptorSet output(device.get());
    bindFormatted(input, input.gNewInput, RenderFormat::R16_UINT, after);
    bindFormatted(input, input.gCurInput, RenderFormat::R16_UINT, before);
    // The count starts at 77, so the 2 expected below also shows that the clearing shader did its
    // work.
    RenderBuffer* const total = bindResult<uint32_t>(input, input.gOutputCount, {77});
    FbChangesCountClearDescriptorSet clear(device.get());
    const RenderBufferStructuredView view{.structureByteStride = 4};
    clear.descriptorSet->setBuffer(clear.gOutputCount, total, 0, &view);
    const auto image = bindImage(output, output.gOutputChangeColor, RenderFormat::R8G8B8A8_UNORM, 3, 2);
    output.descriptorSet->setTexture(output.gOutputChangeDepth, image.get(), RenderTextureLayout::GENERAL);
    const auto changed = bindImage(output, output.gOutputChangeBoolean, RenderFormat::R8_UINT, 3, 2);
    const FbCommonCB constants{.resolution = {3, 2}, .siz = 2};
    run(library->fbChangesCountClear, {&clear}, nullptr, 1);
    {
        const RenderWorkerExecution execution(worker.get());
        // Both shaders write the count. Without the barrier the GPU could let the comparison count
        // before the clearing is finished.
        worker->commandList->barriers(RenderBarrierStages::COMPUTE,
                                      {total, RenderBufferAccess::READ | RenderBufferAccess::WRITE});
    }
    run(library->fbChangesDecodeDiff, {&input, &output}, &constants, 1);
    // Only the second and the fifth pixel differ, 2 against 9 and 5 against 8. The same two are
    // marked in the 3 by 2 image.
    EXPECT_EQ(readBuffer<uint32_t>(total, 1)[0], 2);
    EXPECT_EQ(readTexels<uint8_t>(changed.get(), RenderFormat::R8_UINT, 3, 2),
              (std::vector<uint8_t>{0, 1, 0, 0, 1, 0}));
}

TEST_F(TextureShaders, DitherAsTheConsoleDoes) {
    // A grey between two of 5 bits goes up in as many of 16 pixels as it is far from the lower one.
    constexpr uint32_t side = 4;
    // The grey 0x44 is 68. The 5-bit values 8 and 9 stand for 66 and 74, so it lies a quarter of
    // the way up, and 4 of 16 pixels take the higher one. Pattern 3 raises none.
    const auto texture =
        makeTexture(RenderFormat::R8G8B8A8_UNORM, side, side, std::vector<uint32_t>(side * side, 0xFF444444));
    for (const auto& [pattern, higher] : {std::pair{0u, 4u}, {1u, 4u}, {3u, 0u}}) {
        FbWriteDescriptorSet written(device.get());
        FbWriteInputDescriptorSet source(device.get());
        source.descriptorSet->setTexture(source.gInput, texture.get(), RenderTextureLayout::SHADER_READ);
        RenderBuffer* const buffer =
            bindFormattedResult(written, written.gOutput, RenderFormat::R16_UINT, side * side * 2);
        const FbCommonCB constants{.resolution = {side, side}, .siz = 2, .ditherPattern = pattern};
        run(library->fbWriteColor, {&written, &source}, &constants, 1);
        const auto pixels = readBuffer<uint16_t>(buffer, side * side);
        // The console stores the high byte first, while the processor reads these values with the
        // low byte first.
        const auto swapped = [](uint32_t v) { return uint16_t(v << 8 | v >> 8); };
        const uint16_t low = swapped(8 << 11 | 8 << 6 | 8 << 1 | 1), high = swapped(9 << 11 | 9 << 6 | 9 << 1 | 1);
        EXPECT_EQ(std::count(pixels.begin(), pixels.end(), high), higher) << pattern;
        EXPECT_EQ(std::count(pixels.begin(), pixels.end(), low), side * side - higher) << pattern;
    }
}

TEST_F(TextureShaders, ReadAnImageInAnotherFormat) {
    const std::vector<uint8_t> noPalette(4, 0);
    std::vector<uint8_t> tmem(4096, 0);
    // Entries lie in the upper half of the memory, 8 bytes apart and with the high byte first, as
    // the decoder above reads them.
    const auto setEntry = [&](uint32_t index, uint16_t color) {
        tmem[0x800 + index * 8] = uint8_t(color >> 8), tmem[0x801 + index * 8] = uint8_t(color);
    };
    // These are the two bytes of a red pixel, 0xF801, taken as indices. Entry 0xF8 is pure green
    // and entry 0x01 pure blue, both opaque, so a mistaken order of the bytes shows in the
    // colours.
    setEntry(0xF8, 0x07C1);
    setEntry(0x01, 0x003F);
    constexpr uint32_t red = 0xFF0000FF; // 0xF801 in the console's memory

    struct Case {
        const char* name;
        std::vector<uint32_t> source;
        FbReinterpretCB constants;
        std::vector<uint32_t> expected;
    };
    // The sample scale is the number of source pixels for each one of the result. With 0.5 a red
    // pixel gives two 8-bit ones, 0xF8 and then 0x01; with 2, two 16-bit pixels are joined to the
    // bytes F8 01 FF FF, which read as 0xFFFF01F8. In the last case F8 01 is red again and 00 01
    // is opaque black.
    const Case cases[] = {
        {"16 bits as intensity and alpha",
         {red},
         {.sampleScale = 1, .srcSiz = 2, .dstSiz = 2, .dstFmt = 3},
         {0x01F8F8F8}},
        {"16 bits as an intensity", {red}, {.sampleScale = 1, .srcSiz = 2, .dstSiz = 2, .dstFmt = 4}, {0x01F801F8}},
        {"16 bits as two intensities",
         {red},
         {.sampleScale = 0.5f, .srcSiz = 2, .dstSiz = 1, .dstFmt = 4},
         {0xF8F8F8F8, 0x01010101}},
        {"16 bits as two palette indices",
         {red},
         {.sampleScale = 0.5f, .srcSiz = 2, .dstSiz = 1, .dstFmt = 2, .tlutFormat = 1},
         {0xFF00FF00, 0xFFFF0000}},
        {"two times 16 bits as 32", {red, 0xFFFFFFFF}, {.sampleScale = 2, .srcSiz = 2, .dstSiz = 3}, {0xFFFF01F8}},
        {"32 bits as two times 16", {0x010001F8}, {.sampleScale = 0.5f, .srcSiz = 3, .dstSiz = 2}, {red, 0xFF000000}},
    };
    for (const Case& each : cases) {
        const uint32_t width = uint32_t(each.expected.size());
        const auto source = makeTexture(RenderFormat::R8G8B8A8_UNORM, uint32_t(each.source.size()), 1, each.source);
        // The set has a place for the palette in every case, so those without one get a small
        // memory of zeros.
        const auto palette = makeTextureMemory(each.constants.tlutFormat ? tmem : noPalette);
        FbReinterpretDescriptorSet set(device.get());
        set.descriptorSet->setTexture(set.gInputColor, source.get(), RenderTextureLayout::SHADER_READ);
        set.descriptorSet->setTexture(set.gInputTLUT, palette.get(), RenderTextureLayout::SHADER_READ);
        const auto result = bindImage(set, set.gOutput, RenderFormat::R8G8B8A8_UNORM, width, 1);
        FbReinterpretCB constants = each.constants;
        constants.resolution = {width, 1};
        // Pattern 3 raised no pixel in the dithering test, which leaves exact values to compare
        // here.
        constants.ditherPattern = 3;
        run(library->fbReinterpret, {&set}, &constants, 1);
        EXPECT_EQ(readTexels<uint32_t>(result.get(), RenderFormat::R8G8B8A8_UNORM, width, 1), each.expected)
            << each.name;
    }
}

TEST_F(TextureShaders, ReduceAnImage) {
    std::vector<uint32_t> texels;
    // The largest value is 23 * 4 = 92, which stays within the lowest byte, so a texel can be
    // compared as a plain number.
    for (uint32_t i = 0; i < 6 * 4; i++) texels.push_back(i * 4);
    const auto source = makeTexture(RenderFormat::R8G8B8A8_UNORM, 6, 4, texels);
    BoxFilterDescriptorSet set(device.get());
    set.descriptorSet->setTexture(set.gInput, source.get(), RenderTextureLayout::SHADER_READ);
    const auto result = bindImage(set, set.gOutput, RenderFormat::R8G8B8A8_UNORM, 3, 2);
    // Boxes of 2 by 2 begin one column to the right. The first covers 4, 8, 28 and 32 with a mean
    // of 18. The third would need a column 6; with column 5 taken twice it is the mean of 20, 20,
    // 44 and 44, which is 32.
    const BoxFilterCB constants{{6, 4}, {2, 2}, {1, 0}};
    run(library->boxFilter, {&set}, &constants, 1);
    // The mean of four texels each, one to the right; the last one's column is repeated.
    EXPECT_EQ(readTexels<uint32_t>(result.get(), RenderFormat::R8G8B8A8_UNORM, 3, 2),
              (std::vector<uint32_t>{18, 26, 32, 66, 74, 80}));
}

TEST_F(TextureShaders, EnlargeAnImageWithoutSteps) {
    // This has to come before the descriptor set, which is made from the library.
    library->setupSpareShaders(*interface, *device, {});
    const auto source = makeTexture(RenderFormat::R8G8B8A8_UNORM, 4, 1, std::vector<uint32_t>{0, 0, 240, 240});
    BicubicDescriptorSet set(*library, device.get());
    set.descriptorSet->setTexture(set.gInput, source.get(), RenderTextureLayout::SHADER_READ);
    const auto result = bindImage(set, set.gOutput, RenderFormat::R8G8B8A8_UNORM, 16, 1);
    const BicubicCB constants{{4, 1}, {16, 1}};
    run(library->bicubic, {&set}, &constants, 2);
    const auto texels = readTexels<uint32_t>(result.get(), RenderFormat::R8G8B8A8_UNORM, 16, 1);
    // Pixel 8 has its middle at 8.5 / 4 - 0.5 = 1.625 in the source. There the two bright texels
    // weigh about 0.55 and 0.04, and 240 times their sum is 142. The step is symmetrical, so
    // pixels i and 15 - i add up to 240.
    const int expected[16] = {0, 0, 0, 2, 10, 27, 57, 98, 142, 183, 213, 230, 238, 240, 240, 240}; // a cubic B-spline
    for (int i = 0; i < 16; i++) EXPECT_NEAR(int(texels[i]), expected[i], 2) << i;
}

} // namespace

/*
 * Moves images between console memory and the GPU in both directions and compares the bytes. On
 * the way in, copyRowsFromRam takes rows from a snapshot, or copyRowsToTexture takes them from
 * memory, and drawTextureFitted puts them into a render target. On the way out, readRowsFromTarget
 * records the copy inside execute, and writeRowsToRam brings the bytes to memory after execute has
 * returned. The fixture shares one memory, one snapshot store and one texture pool among these
 * steps.
 */
#include "renderer/common/tile_descriptor.hpp"
#include "renderer/targets/resource_maps.hpp"
#include "tests/renderer/targets/shader_test.hpp"

#include <numeric>
#include <random>

using namespace Ulvo;

namespace {

/// Console memory with an image in it.
class Transfers : public ShaderTest {
protected:
    void SetUp() override {
        ShaderTest::SetUp();
        // The fixed seed gives the same bytes in every run, so a failure can be repeated.
        std::mt19937 random(1);
        for (uint8_t& byte : memory) byte = uint8_t(random());
    }

    static RamFramebuffer makeImage(uint32_t address, uint8_t siz, uint32_t width, uint32_t height) {
        // Fills in only the shape and leaves the counters at their defaults. Tests that need a
        // dither mode set its counter themselves.
        RamFramebuffer image;
        image.addressStart = address;
        image.addressEnd = address + imageBytes(width, height, siz);
        image.siz = siz;
        image.width = width;
        image.height = height;
        return image;
    }

    /// The byte at a console address.
    uint8_t& at(uint32_t address) { return memory[address ^ 3]; }

    // Every 32-bit word lies here with its bytes reversed, so console address 0x10000 is index
    // 0x10003. The largest image below, 320 by 240 with 4 bytes a pixel, ends at 0x5B000 and fits.
    std::vector<uint8_t> memory = std::vector<uint8_t>(0x80000);
    RamSnapshotStore store;
    // As a member of the derived fixture it is destroyed before the members of the base fixtures.
    FramebufferTexturePool pool;
};

struct Image {
    const char* name;
    uint8_t siz, format;
    uint32_t address, width, height;
    // Index of the one draw counter that the test raises, which makes this the mode used most.
    uint32_t ditherMode;
    bool usesHDR;
    uint32_t sampleCount = 1;
};

// GoogleTest finds this through the namespace of its argument, so it has to stay beside Image.
// Failures then show the name instead of raw bytes.
void PrintTo(const Image& image, std::ostream* out) { *out << image.name; }

class RoundTrip : public Transfers, public testing::WithParamInterface<Image> {};

} // namespace

TEST_P(RoundTrip, LeavesEveryByteAsItWas) {
    const Image& p = GetParam();
    const ImageUsage usage = p.format == FormatDepth ? ImageUsage::Depth : ImageUsage::Color;
    RamFramebuffer image = makeImage(p.address, p.siz, p.width, p.height);
    image.drawCounters[p.ditherMode] = 1;

    // Every 16-bit code there is, as far as the image reaches.
    for (uint32_t i = 0; p.siz == Size16Bit && i < p.width * p.height; ++i) {
        // 256 by 256 pixels hold all 65536 codes. Depths leave the two low bits at 0, so 128 by
        // 128 pixels are enough for the 16384 that remain.
        const uint32_t code = usage == ImageUsage::Depth ? i << 2 : i;
        at(p.address + i * 2) = uint8_t(code >> 8);
        at(p.address + i * 2 + 1) = uint8_t(code);
    }
    const std::vector<uint8_t> expected = memory;
    // The snapshot has time 1, the time that copyRowsFromRam asks for below.
    store.append(1, p.address, memory.data() + p.address, image.addressEnd - image.addressStart);
    // Inverts each byte of the image, so that the comparison can succeed only if the round trip
    // writes all of them back.
    for (uint32_t a = image.addressStart; a < image.addressEnd; ++a) at(a) ^= 0xFF;

    // Library and target are made with the same sample count and precision.
    const auto library = makeLibrary(p.usesHDR, p.sampleCount);
    RenderTarget target(p.address, usage, samples(p.sampleCount), p.usesHDR);
    target.resize(worker.get(), p.width, p.height);
    execute([&] {
        FramebufferTexture* texture =
            image.copyRowsFromRam(worker.get(), store, pool, usage, p.format, 1, 0, p.height, *library);
        ASSERT_TRUE(texture);
        if (usage == ImageUsage::Depth) target.clearDepth(worker.get());
        else target.clearColor(worker.get());
        target.drawTextureFitted(worker.get(), *texture, p.width, p.height, 0, *library);
        image.readRowsFromTarget(worker.get(), target, p.width, 0, p.height, p.format, 7, *library);
    });
    // Has to come after execute, when the rows read from the target have arrived.
    image.writeRowsToRam(memory.data() + p.address);
    // Compares the whole memory, so a write outside the image fails as well.
    EXPECT_EQ(memory, expected);
}

// The sizes are part of the test: 256 by 256 and 128 by 128 hold every colour and depth code. 13
// pixels of 2 bytes make rows of 26 bytes, which together with the start at 0x10002 puts row
// starts off the 4-byte words. The image of one byte does the same at 0x10001.
INSTANTIATE_TEST_SUITE_P(Transfers, RoundTrip,
                         testing::Values(Image{"every RGBA16", 2, FormatRGBA, 0x10000, 256, 256, 0, false},
                                         Image{"Bayer dither", 2, FormatRGBA, 0x10000, 256, 256, 1, false},
                                         Image{"noise", 2, FormatRGBA, 0x10000, 256, 256, 2, true},
                                         Image{"high precision", 2, FormatRGBA, 0x10000, 256, 256, 3, true},
                                         Image{"every depth", 2, FormatDepth, 0x10000, 128, 128, 3, false},
                                         Image{"multisampled", 2, FormatRGBA, 0x10000, 256, 256, 0, false, 4},
                                         Image{"multisampled depths", 2, FormatDepth, 0x10000, 128, 128, 3, false, 4},
                                         Image{"RGBA32", 3, FormatRGBA, 0x10000, 320, 240, 0, false},
                                         Image{"RGBA32, high precision", 3, FormatRGBA, 0x10000, 64, 48, 0, true},
                                         Image{"bytes", 1, FormatI, 0x10000, 320, 24, 0, false},
                                         Image{"odd size", 2, FormatRGBA, 0x10002, 13, 7, 3, false},
                                         Image{"one byte", 1, FormatI, 0x10001, 1, 1, 3, false}));

TEST_F(Transfers, SomeRowsLeaveTheOthersAlone) {
    // 15 pixels of 2 bytes make 30 bytes a row, so every other row starts in the middle of a
    // 4-byte word.
    constexpr uint32_t address = 0x10000, width = 15, height = 12;
    const auto library = makeLibrary();
    RamFramebuffer image = makeImage(address, 2, width, height);
    image.drawCounters[3] = 1;
    const uint32_t rowBytes = image.imageRowBytes(width);

    const std::vector<uint8_t> before = memory;
    const uint32_t third = address + 3 * rowBytes;
    store.append(1, third, memory.data() + third, 6 * rowBytes); // rows 3 to 8; the caller asks for more
    std::vector<uint8_t> expected = memory;
    for (uint32_t a = address; a < image.addressEnd; ++a) at(a) = 0xAA;
    std::vector<uint8_t> filled = memory;
    // The result to expect: rows 5 to 7 have their old bytes back, and all other rows keep the
    // 0xAA.
    for (uint32_t a = address + 5 * rowBytes; a < address + 8 * rowBytes; ++a) filled[a ^ 3] = expected[a ^ 3];

    RenderTarget target(address, ImageUsage::Color, {}, false);
    target.resize(worker.get(), width, height);
    execute([&] {
        // Time 0 is before the snapshot, so there is nothing to copy. The next call asks from row
        // 4, whose address isn't the start of the snapshot, and gets nothing either.
        EXPECT_EQ(image.copyRowsFromRam(worker.get(), store, pool, ImageUsage::Color, 0, 0, 3, 9, *library), nullptr);
        EXPECT_EQ(image.copyRowsFromRam(worker.get(), store, pool, ImageUsage::Color, 0, 1, 4, 9, *library), nullptr);
        FramebufferTexture* rows =
            image.copyRowsFromRam(worker.get(), store, pool, ImageUsage::Color, 0, 1, 3, 9, *library);
        ASSERT_TRUE(rows);
        target.clearColor(worker.get());
        // The texture holds 6 rows, the first of which belongs at row 3 of the target.
        target.drawTextureFitted(worker.get(), *rows, width, 6, 3, *library);
        image.readRowsFromTarget(worker.get(), target, width, 5, 8, 0, 0, *library);
        image.readRowsFromTarget(worker.get(), target, width, 2, 2, 0, 0, *library); // nothing
    });
    image.writeRowsToRam(memory.data() + address);
    // A second write must leave memory as the first one did.
    image.writeRowsToRam(memory.data() + address);
    EXPECT_EQ(memory, filled);
}

TEST_F(Transfers, OnlyWhatTheProcessorChangedIsDrawn) {
    constexpr uint32_t address = 0x10000, width = 40, height = 30;
    const auto library = makeLibrary();
    RamFramebuffer image = makeImage(address, 2, width, height);
    image.drawCounters[3] = 1;
    // Returns how many pixels differ from what the GPU is known to have. Only those are drawn from
    // the texture later.
    const auto upload = [&](FramebufferTexture& texture) {
        return image.copyRowsToTexture(worker.get(), texture,
                                       {memory.data() + address, image.addressEnd - image.addressStart}, 0,
                                       image.height, 0, false, *library);
    };

    // The GPU draws the image, which comes to memory.
    RenderTarget target(address, ImageUsage::Color, {}, false);
    target.resize(worker.get(), width, height);
    execute([&] {
        target.clearColor(worker.get());
        image.readRowsFromTarget(worker.get(), target, width, 0, height, 0, 0, *library);
    });
    image.writeRowsToRam(memory.data() + address);
    // Opaque black is the 16-bit code 0x0001: no colour, and the alpha bit in the low byte.
    EXPECT_EQ(at(address + 1), 1); // black

    // The pool rounds sizes up, here from 40 by 30 to 64 by 32, so later code has to pass the real
    // size of the image along.
    FramebufferTexture& texture = pool.get(worker.get(), false, width, height, false);
    EXPECT_EQ(texture.width, 64u);
    EXPECT_EQ(texture.height, 32u);
    image.transfers.resetFrame();
    // Memory holds just what was read back from the target, so none of it counts as the
    // processor's work.
    execute([&] { EXPECT_EQ(upload(texture), 0u); });

    // The processor draws three white pixels.
    const uint32_t changed[] = {0, 17 * width + 3, height * width - 1};
    for (const uint32_t pixel : changed) at(address + pixel * 2) = at(address + pixel * 2 + 1) = 0xFF;
    image.transfers.resetFrame();
    execute([&] {
        EXPECT_EQ(upload(texture), 3u);
        target.clearColor(worker.get());
        // Red tells the cases apart: a pixel that isn't drawn keeps red 255 and green 0, a white
        // one has 255 in both, and an old black one drawn by mistake would have red 0.
        worker->commandList->clearColor(0, {1, 0, 0, 1}, nullptr, 0);
        target.drawTextureFitted(worker.get(), texture, width, height, 0, *library);
    });
    const auto pixels = pixelsOf(target.texture.get(), width, height);
    for (uint32_t i = 0; i < width * height; ++i) {
        const bool white = std::ranges::find(changed, i) != std::end(changed);
        ASSERT_EQ(pixels[i][1], white ? 255 : 0) << i;
        ASSERT_EQ(pixels[i][0], 255) << i;
    }

    // Rows that an upload leaves out stay known.
    for (const uint32_t rows : {5u, height}) {
        image.transfers.resetFrame();
        // First 5 rows, then all 30 again. The second upload would count pixels if the shorter one
        // had made the others forgotten.
        image.height = rows;
        execute([&] { EXPECT_EQ(upload(texture), 0u) << rows; });
    }

    // Rows that the GPU has never seen count as changed.
    image.transfers.resetFrame();
    // The image now has 32 rows, still within the texture. Its two new rows count in full, 80
    // pixels, whatever they hold.
    image.height += 2;
    image.addressEnd += 2 * image.imageRowBytes(width);
    execute([&] { EXPECT_EQ(upload(texture), 2 * width); });
}

TEST_F(Transfers, ImagesThatTheProcessorRewroteAreDropped) {
    const auto library = makeLibrary();
    ResourceMaps maps;
    std::vector<RamFramebuffer*> changed;
    for (const uint32_t address : {0x10000, 0x20000, 0x30000}) {
        RamFramebuffer& image = maps.getOrCreateFramebuffer(address, 2, 32, 32);
        // 2048 bytes, the amount against which the changed bytes are weighed below.
        image.byteSize = 32 * 32 * 2;
        image.writeTimestamp = maps.nextWriteTimestamp();
    }
    std::vector<FramebufferOperation> operations;
    std::vector<uint32_t> dropped;
    const auto upload = [&](bool discard) {
        // Cleared so that each check sees the operations of one upload only.
        operations.clear();
        maps.detectCpuChanges(memory.data(), changed, true);
        execute([&] {
            maps.uploadChangedFramebuffers(worker.get(), changed, pool, memory.data(), discard, operations, dropped,
                                           *library);
        });
    };
    upload(false); // nothing is known yet, so everything counts as changed
    EXPECT_EQ(operations.size(), 3u);
    EXPECT_TRUE(dropped.empty());

    // The first upload counted everything as changed. Starting from 0 makes the edits below the
    // only ones that weigh.
    for (auto& [address, image] : maps.framebufferMap) image.cpuChangedBytes = 0;
    pool.resetUsage();
    for (uint32_t a = 0; a < 32 * 32 * 2 / 4; ++a) at(0x10000 + a) ^= 1;     // a quarter
    for (uint32_t a = 0; a < 32 * 32 * 2 / 4 - 2; ++a) at(0x20000 + a) ^= 1; // almost
    // With discard set, 512 changed bytes of 2048 reach the limit and the image is dropped. 510
    // bytes stay one pixel below it, so that image is uploaded, and the untouched one at 0x30000
    // gives no operation.
    upload(true);
    EXPECT_EQ(dropped, std::vector<uint32_t>{0x10000});
    ASSERT_EQ(operations.size(), 1u);
    const RamUploadOperation& operation = std::get<RamUploadOperation>(operations[0]);
    EXPECT_EQ(operation.address, 0x20000u);
    EXPECT_TRUE(pool.find(operation.poolTextureId)->inUse);

    for (int frame = 0; frame < 5; ++frame) {
        at(0x20000) ^= 1;
        upload(false);
    }
    EXPECT_EQ(maps.lookupIntKeyEntry(0x20000)->transfers.slots.size(), 2u) << "only the last bytes are kept";
}

TEST_F(Transfers, TexturesServeAgain) {
    FramebufferTexture& first = pool.get(worker.get(), false, 320, 237, false);
    EXPECT_EQ(first.width, 320u);
    EXPECT_EQ(first.height, 256u);
    const uint64_t id = first.id;
    // The first texture is still in use, so an equal request needs another.
    EXPECT_NE(pool.get(worker.get(), false, 320, 237, false).id, id);
    EXPECT_EQ(pool.find(id), &first);
    pool.release(id);
    // An id that the pool doesn't know is ignored.
    pool.release(99);
    // The released texture has the right size but was made with the other flag, so it can't serve.
    EXPECT_NE(pool.get(worker.get(), true, 320, 237, false).id, id);
    // 300 by 256 fits into the released texture of 320 by 256.
    EXPECT_EQ(pool.get(worker.get(), false, 300, 256, false).id, id);
    pool.resetUsage();
    // Several textures are free now, and the one made first is taken.
    EXPECT_EQ(pool.get(worker.get(), false, 320, 237, false).id, id);
}

/*
 * Tests how long cached textures live and how they are found. TextureMap is tried alone first,
 * with textures that have a size and a frame but no GPU image: a hash leads to a slot, and
 * eviction goes by the time since the last use. Then a TextureCache with workers of its own takes
 * what TextureNames queues. Queueing returns a reference, useTexture turns that into an index, and
 * getTexture takes the index; waitForUploads has to come before a look at the map.
 */
#include "renderer/shaders/shader_library.hpp"
#include "renderer/textures/texture_names.hpp"
#include "tests/support/gpu.hpp"

#include <array>

using namespace Ulvo;

namespace {

std::unique_ptr<Texture> textureOfFrame(uint64_t frame, uint32_t width = 64, uint32_t height = 32) {
    auto texture = std::make_unique<Texture>();
    texture->creationFrame = frame;
    texture->width = width;
    texture->height = height;
    return texture;
}

} // namespace

TEST(TextureMap, KeepsWhatIsInUse) {
    TextureMap map;
    TextureUse use;
    std::vector<uint64_t> evicted;
    EXPECT_FALSE(map.use(1, 0, use));
    EXPECT_FALSE(map.evict(0, evicted));

    map.add(1, textureOfFrame(0));
    map.add(2, textureOfFrame(10)); // never used again
    map.add(3, textureOfFrame(10));
    EXPECT_TRUE(map.use(1, 17, use));
    EXPECT_TRUE(map.use(3, 17, use));
    // Texture 2 has been idle for 17 - 10 = 7 frames here, and for 8 at the next call, which
    // evicts it. Texture 3 is just as old but was used in frame 17, so it stays.
    EXPECT_FALSE(map.evict(17, evicted));
    EXPECT_TRUE(map.use(1, 18, use));
    EXPECT_TRUE(map.evict(18, evicted));
    EXPECT_EQ(evicted, std::vector<uint64_t>{2});
    // The map still holds the evicted object, although its hash is no longer found.
    EXPECT_EQ(map.evictedTextures.size(), 1u);
    EXPECT_FALSE(map.use(2, 18, use));

    map.add(4, textureOfFrame(18)); // takes the free slot
    EXPECT_TRUE(map.use(4, 18, use));
    // Hashes 1, 2 and 3 took the slots 0, 1 and 2, and the eviction of 2 freed slot 1.
    EXPECT_EQ(use.index, 1u);

    // In use for 500 frames: kept for 128 more.
    EXPECT_TRUE(map.use(1, 500, use));
    // 627 - 500 = 127 idle frames are not enough, 128 are. The use in between passes frame 500
    // again, so it doesn't move the last use.
    map.evict(627, evicted);
    EXPECT_TRUE(map.use(1, 500, use));
    map.evict(628, evicted);
    EXPECT_FALSE(map.use(1, 628, use));
}

TEST(TextureMap, ShowsReplacements) {
    TextureMap map;
    const auto image = std::make_shared<Texture>();
    image->width = 256;
    image->height = 64;
    image->mipmaps = 3;
    map.add(1, textureOfFrame(0));
    map.replace(2, image, false); // evicted while the image was loaded
    map.replace(1, image, false);
    // This is the version of the slot that hash 1 has. Giving the same image again with another
    // halfShift must leave it alone, while clearing the replacements must raise it.
    const uint32_t version = map.versions[0];
    map.replace(1, image, true);
    EXPECT_EQ(map.versions[0], version);

    TextureUse use;
    EXPECT_TRUE(map.use(1, 0, use));
    // The replacement's size over that of the original: 256 / 64 and 64 / 32.
    EXPECT_EQ(use.scale, (float2{4, 2}));
    EXPECT_EQ(use.dimensions, (float3{256, 64, 3}));
    EXPECT_TRUE(use.hasReplacement && use.hasMipmaps && use.halfShift);

    map.clearReplacements();
    EXPECT_TRUE(map.use(1, 0, use));
    EXPECT_FALSE(use.hasReplacement || use.hasMipmaps || use.halfShift);
    EXPECT_EQ(use.dimensions, (float3{64, 32, 1}));
    EXPECT_GT(map.versions[0], version);
}

class TextureCacheTest : public GpuTest {
protected:
    // The base class goes first, as the device comes from there. The cache is made last, since it
    // gets pointers to both workers and the library.
    void SetUp() override {
        GpuTest::SetUp();
        library.setupCommonShaders(*interface, *device);
        copyWorker = std::make_unique<RenderWorker>(device.get(), "Copy", RenderCommandListType::COPY);
        directWorker = std::make_unique<RenderWorker>(device.get(), "Direct", RenderCommandListType::DIRECT);
        cache = std::make_unique<TextureCache>(directWorker.get(), copyWorker.get(), &library);
    }

    // The order of the members matters: they are destroyed from last to first, so the cache goes
    // before the workers and the library it points to.
    ShaderLibrary library{false, true};
    std::unique_ptr<RenderWorker> copyWorker, directWorker;
    std::unique_ptr<TextureCache> cache;
    TextureNames names;
    std::array<uint8_t, tmemSize> tmem{};
};

TEST_F(TextureCacheTest, DecodesWhatWasQueued) {
    // Five rows of three 16-bit texels; odd rows have their words swapped.
    const TileDescriptor tile = {.siz = Size16Bit, .line = 1, .tmem = 2};
    const uint16_t colours[] = {0xF801, 0x07C1, 0x003F};
    for (uint32_t y = 0; y < 5; ++y)
        for (uint32_t x = 0; x < 3; ++x) {
            // A line is one word of 8 bytes, and tmem = 2 means byte 16. In odd rows, the XOR with
            // 4 exchanges the halves of the word: texels 0, 1 and 2 lie at bytes 4, 6 and 0. The
            // high byte of a texel comes first.
            uint8_t* texel = &tmem[16 + y * 8 + (x * 2 ^ (y & 1 ? 4 : 0))];
            texel[0] = uint8_t(colours[(x + y) % 3] >> 8);
            texel[1] = uint8_t(colours[(x + y) % 3]);
        }
    const uint64_t hash = names.queueTexture(tmem, tile, *cache, 1, 3, 5, 0).reference;
    EXPECT_EQ(names.queueTexture(tmem, tile, *cache, 1, 3, 5, 0).reference, hash);
    const uint64_t raw = names.queueTmemRegion(tmem, *cache, 1, 0, tmemSize, 8, 8);
    names.queueKnownHash(77, *cache, 1, 8, 8);
    cache->waitForUploads();
    // The texture queued twice counts once; the raw region and the known hash are the other two.
    EXPECT_EQ(cache->textureMap.textures.size(), 3u);

    TextureUse use;
    ASSERT_TRUE(cache->useTexture(hash, 1, use));
    const Texture* texture = cache->getTexture(use.index);
    // Rows are 64 texels or 256 bytes apart in the buffer, so texel (x, y) is found at y * 64 + x.
    const auto pixels = device->createBuffer({.size = 256 * 8});
    {
        const RenderWorkerExecution execution(worker.get());
        worker->commandList->barriers(RenderBarrierStages::COPY,
                                      {texture->texture.get(), RenderTextureLayout::COPY_SOURCE});
        const RenderBox all = {0, 0, 0, 3, 5, 1};
        worker->commandList->copyTextureRegion(
            RenderTextureCopyLocation::placedFootprint(pixels.get(), RenderFormat::R8G8B8A8_UNORM, 3, 5, 1, 64),
            RenderTextureCopyLocation::subresource(texture->texture.get()), 0, 0, 0, &all);
    }
    const std::vector<uint32_t> result = readBuffer<uint32_t>(pixels.get(), 64 * 5);
    const uint32_t decoded[] = {0xFF0000FF, 0xFF00FF00, 0xFFFF0000};
    for (uint32_t y = 0; y < 5; ++y)
        for (uint32_t x = 0; x < 3; ++x) EXPECT_EQ(result[y * 64 + x], decoded[(x + y) % 3]) << x << ", " << y;

    ASSERT_TRUE(cache->useTexture(raw, 1, use));
    // A raw region has a slot like the others, but no GPU image.
    EXPECT_EQ(cache->getTexture(use.index)->texture, nullptr);
    EXPECT_TRUE(cache->useTexture(77, 1, use));
}

/// Packs know textures by a hash that doesn't cover everything: a C and an O may differ in the last column alone.
TEST_F(TextureCacheTest, TellsTexturesOfTheSameHashApart) {
    // The third 4-bit texel is the upper half of byte 1. Three texels fill one and a half bytes,
    // and the hash covers only the whole one.
    const auto queue = [&](const TileDescriptor& tile, uint8_t lastColumn) {
        tmem[1] = lastColumn;
        return names.queueTexture(tmem, tile, *cache, 1, 3, 1, 0).reference;
    };
    const TileDescriptor grey = {.fmt = FormatI, .siz = Size4Bit, .line = 1};
    const uint64_t first = queue(grey, 0x00), second = queue(grey, 0xF0);
    // By now tmem[1] is 0xF0, yet the hash is still that of the first texture. The first one keeps
    // this plain hash as its reference, and the second has to get another.
    EXPECT_EQ(first, hashTmemTexture(tmem, grey, 3, 1, 0));
    EXPECT_NE(second, first);
    EXPECT_EQ(queue(grey, 0x00), first);
    EXPECT_EQ(queue(grey, 0xF0), second);

    TileDescriptor indices = {.fmt = FormatCI, .siz = Size4Bit, .line = 1}; // drawn without a palette
    const uint64_t dark = queue(indices, 0);
    // The palette's number isn't hashed either, but must lead to a separate texture.
    indices.palette = 15;
    EXPECT_NE(queue(indices, 0), dark);
    cache->waitForUploads();
    EXPECT_EQ(cache->textureMap.textures.size(), 4u);
}

/// One thread queues as the game does, one draws and holds the lock, and textures come and go.
TEST_F(TextureCacheTest, TexturesLiveWhileTheLockIsHeld) {
    std::vector<uint64_t> evicted;
    std::atomic<uint64_t> latest = 0;
    std::atomic<bool> done = false;
    std::thread drawing([&] {
        while (!done) {
            // Until decrementLock, the texture behind the pointer has to stay alive even if the
            // other thread evicts it; otherwise, reading bytesTMEM would touch freed memory.
            cache->incrementLock();
            uint32_t index;
            if (cache->useTextureIndex(latest, 1, index)) {
                const Texture* texture = cache->getTexture(index);
                EXPECT_TRUE(!texture || texture->bytesTMEM.size() == tmemSize);
            }
            cache->decrementLock();
        }
    });
    for (uint32_t frame = 0; frame < 300; ++frame) {
        // Two bytes tell all 300 textures apart: frames 0 and 256 share tmem[0] = 0, but have 0
        // and 4 in tmem[1].
        tmem[0] = uint8_t(frame);
        tmem[1] = uint8_t(frame / 64);
        latest = names.queueTexture(tmem, {.siz = Size8Bit, .line = 1}, *cache, frame, 8, 8, 0).reference;
        cache->waitForUploads();
        if (cache->evictTextures(frame, evicted)) names.eraseHashes(evicted);
    }
    done = true;
    // The thread uses locals of this test by reference, so it must end before they do.
    drawing.join();
    // Of 300 textures queued, fewer than 140 are left: eviction did go on beside the drawing.
    EXPECT_LT(cache->textureMap.textures.size(), 140u);
}

/*
 * Checks render targets from the sizes they get to the pixels they hold. A typical test makes an
 * image whose pixels encode their own coordinates, draws it into a target inside execute, copies,
 * resolves or downsamples that, and reads the pixels back to see where each one went. A target
 * needs resize before it is drawn to, and a clear before the parts left undrawn have a known
 * value. The other tests cover the bookkeeping: scales, the manager that finds a target by its
 * key, and the cache that combines colour and depth targets into framebuffers.
 */
#include "renderer/targets/framebuffer_cache.hpp"
#include "renderer/targets/framebuffer_texture_pool.hpp"
#include "tests/renderer/targets/shader_test.hpp"

using namespace Ulvo;

TEST(ScaledTargetSize, FitsTheScale) {
    // Each case scales an image of 320 x 240. A tiny scale still gives one pixel and a huge one
    // stops at 16384; the others give the plain product, such as 1.4 * 320 = 448.
    struct {
        float2 scale;
        uint32_t width, height;
        int32_t misalignX;
    } const cases[] = {
        {{1, 1}, 320, 240, 0},   {{4, 3}, 1280, 720, 2},        {{4, 4}, 1280, 960, 0},
        {{3, 2}, 960, 480, 0},   {{1.4f, 1.4f}, 448, 336, 0},   {{0.001f, 0.001f}, 1, 1, 0},
        {{8, 6}, 2560, 1440, 4}, {{100, 100}, 16384, 16384, 0},
    };
    for (const auto& c : cases) {
        const ScaledTargetSize size = computeScaledTargetSize(320, 240, c.scale);
        EXPECT_EQ(size.width, c.width) << c.scale.x;
        EXPECT_EQ(size.height, c.height) << c.scale.x;
        EXPECT_EQ(size.misalignX, c.misalignX) << c.scale.x;
    }
    // 320 * 1.0031 is 320.99, which goes up to the even width 322, so the scale becomes 322 / 320
    // = 1.00625. A width of 640 is even already and leaves the scale alone.
    EXPECT_EQ(makeEvenWidthScale({1.0031f, 1}, 320), (float2{1.00625f, 1}));
    EXPECT_EQ(makeEvenWidthScale({2, 1.5f}, 320), (float2{2, 1.5f}));
}

namespace {

class Targets : public ShaderTest {
protected:
    /// Red counts columns, green rows; the rest is white.
    static std::array<uint8_t, 4> pixelAt(uint32_t x, uint32_t y) { return {uint8_t(x * 8), uint8_t(y * 8), 255, 255}; }

    // Sends the pattern through the upload that console memory takes and returns a texture that
    // the pool owns. The pool may hand out a larger texture that was used before, whose further
    // rows keep their old content.
    FramebufferTexture& makeImage(uint32_t width, uint32_t height, const ShaderLibrary& library) {
        RamFramebuffer image;
        image.siz = 3;
        image.width = width;
        image.height = height;
        std::vector<uint32_t> words;
        for (uint32_t i = 0; i < width * height; ++i) {
            const auto [r, g, b, a] = pixelAt(i % width, i / width);
            // Red goes to the top byte of the word. The words are passed as the host stores them,
            // so the upload has to read memory as host words and not as a stream of r, g, b, a
            // bytes.
            words.push_back(uint32_t(r) << 24 | uint32_t(g) << 16 | uint32_t(b) << 8 | a);
        }
        FramebufferTexture& texture = pool.get(worker.get(), false, width, height, library.usesHDR);
        execute([&] {
            image.copyRowsToTexture(worker.get(), texture,
                                    {reinterpret_cast<const uint8_t*>(words.data()), words.size() * 4}, 0, height, 0,
                                    true, library);
        });
        return texture;
    }

    FramebufferTexturePool pool;
};

} // namespace

TEST_F(Targets, OnlyGrow) {
    // With four samples, a colour target is read through its resolved texture, while a depth
    // target has none and is read directly. The last argument shows below in the 16 bit colour
    // format.
    RenderTarget color(1, ImageUsage::Color, samples(4), true), depth(1, ImageUsage::Depth, samples(4), true);
    EXPECT_TRUE(color.isEmpty());
    // The result tells whether new textures were tried for: not for an empty size, nor for one
    // that already fits.
    EXPECT_FALSE(color.resize(worker.get(), 0, 0));
    EXPECT_TRUE(color.resize(worker.get(), 320, 240));
    EXPECT_FALSE(color.isEmpty());
    const RenderTexture* const texture = color.texture.get();
    EXPECT_FALSE(color.resize(worker.get(), 320, 100));
    EXPECT_EQ(color.texture.get(), texture);
    // Each side grows by itself: 640 x 100 after 320 x 240 gives 640 x 240.
    EXPECT_TRUE(color.resize(worker.get(), 640, 100));
    EXPECT_EQ(color.width, 640u);
    EXPECT_EQ(color.height, 240u);
    EXPECT_EQ(color.format, RenderFormat::R16G16B16A16_UNORM);
    EXPECT_EQ(color.getReadTexture(), color.resolvedTexture.get());

    EXPECT_TRUE(depth.resize(worker.get(), 32, 32));
    EXPECT_EQ(depth.format, RenderFormat::D32_FLOAT);
    EXPECT_FALSE(depth.hasResolvedTexture());
    EXPECT_EQ(depth.getReadTexture(), depth.texture.get());
}

TEST_F(Targets, AreEmptyWithoutMemory) {
    const auto library = makeLibrary(false, 4);
    FramebufferTexture& image = makeImage(8, 8, *library);
    // The image is made before the allocator is swapped, since its texture needs memory. The
    // pointer is global and has to be put back; the checks until then are EXPECTs, so a failure
    // does not leave the test before that.
    const PFN_vkAllocateMemory allocate = vkAllocateMemory;
    vkAllocateMemory = [](VkDevice, const VkMemoryAllocateInfo*, const VkAllocationCallbacks*, VkDeviceMemory*) {
        return VK_ERROR_OUT_OF_DEVICE_MEMORY;
    };
    RenderTarget color(0, ImageUsage::Color, samples(4), false), depth(0, ImageUsage::Depth, samples(4), false);
    for (RenderTarget* target : {&color, &depth}) {
        // True for the attempt, though nothing came of it. The second call asks for the same size
        // and does not try again.
        EXPECT_TRUE(target->resize(worker.get(), 8, 8));
        EXPECT_TRUE(target->isEmpty());
        EXPECT_FALSE(target->resize(worker.get(), 8, 8)) << "would be tried again without end";
    }
    vkAllocateMemory = allocate;

    // Pixels of 16 bits, so 8 x 8 of them fill the 32 words exactly.
    RamFramebuffer console;
    console.siz = 2;
    console.width = 8;
    std::vector<uint32_t> memory(32, 0x12345678);
    FramebufferCache cache(device.get());
    // Each of these has to cope with targets that hold no texture, down to a framebuffer made of
    // two such targets and a clear inside it.
    execute([&] {
        color.clearColor(worker.get());
        depth.clearDepth(worker.get());
        color.drawTextureFitted(worker.get(), image, 8, 8, 0, *library);
        color.resolve(worker.get(), *library);
        console.readRowsFromTarget(worker.get(), color, 8, 0, 8, 0, 0, *library);
        worker->commandList->setFramebuffer(
            cache.get({.colorKey = {1, 8, 2, ImageUsage::Color}}, &color, &depth).framebuffer.get());
        worker->commandList->clearColor(0, {}, nullptr, 0);
    });
    // No rows came back from the empty target, so the memory must not be overwritten with
    // anything.
    console.writeRowsToRam(reinterpret_cast<uint8_t*>(memory.data()));
    EXPECT_EQ(memory, std::vector<uint32_t>(32, 0x12345678)) << "keeps what it has";
}

TEST_F(Targets, ConsolePixelsKeepTheirShape) {
    const auto library = makeLibrary();
    const FramebufferTexture& texture = makeImage(10, 6, *library);
    // The smaller scale gives the size of the square pixels, and the image is centred in the room
    // the larger one leaves. For {3, 2}, 10 columns have room for 30 but take 20, so left is 5,
    // and row 1 starts at 2. For {2, 4}, 6 rows have room for 24 but take 12, so top is 4 + 6 =
    // 10.
    struct {
        float2 scale;
        uint32_t firstRow, left, top, pixel; // where the image starts in the target, and how large a pixel is there
    } const cases[] = {{{1, 1}, 0, 0, 0, 1}, {{2, 2}, 0, 0, 0, 2}, {{3, 2}, 1, 5, 2, 2}, {{2, 4}, 1, 0, 10, 2}};
    for (const auto& c : cases) {
        RenderTarget target(0, ImageUsage::Color, {}, false);
        target.resolutionScale = c.scale;
        constexpr uint32_t width = 40, height = 36;
        target.resize(worker.get(), width, height);
        execute([&] {
            target.clearColor(worker.get());
            target.drawTextureFitted(worker.get(), const_cast<FramebufferTexture&>(texture), 10, 6, c.firstRow,
                                     *library);
        });
        const auto pixels = pixelsOf(target.texture.get(), width, height);
        for (uint32_t y = 0; y < height; ++y) {
            for (uint32_t x = 0; x < width; ++x) {
                const bool inside = x >= c.left && y >= c.top && x < c.left + 10 * c.pixel && y < c.top + 6 * c.pixel;
                const std::array<uint8_t, 4> black{0, 0, 0, 255};
                // ASSERT stops at the first wrong pixel, as one misplaced image would otherwise
                // report hundreds.
                ASSERT_EQ(pixels[y * width + x],
                          inside ? pixelAt((x - c.left) / c.pixel, (y - c.top) / c.pixel) : black)
                    << "scale " << c.scale.x << ", pixel " << x << ", " << y;
            }
        }
    }
}

TEST_F(Targets, RowsThatNobodyBroughtStayAsTheyWere) {
    const auto library = makeLibrary();
    FramebufferTexture& texture = makeImage(8, 30, *library);
    // Frees the texture for reuse, so the smaller image below lands in it. Rows 6 to 29 then still
    // hold the first image, in a pattern that would pass for valid pixels if it were drawn.
    pool.resetUsage();
    ASSERT_EQ(&makeImage(8, 6, *library), &texture) << "with the other image's rows below its own";
    RenderTarget target(0, ImageUsage::Color, {}, false);
    target.resolutionScale = {2, 2};
    target.resize(worker.get(), 16, 80);
    execute([&] {
        target.clearColor(worker.get());
        // Asks for 40 rows where the last upload brought 6, so just 6 * 2 = 12 rows of the target
        // may change.
        target.drawTextureFitted(worker.get(), texture, 8, 40, 0, *library);
    });
    const auto pixels = pixelsOf(target.texture.get(), 16, 80);
    for (uint32_t i = 0; i < 16 * 80; ++i)
        ASSERT_EQ(pixels[i], i < 16 * 12 ? pixelAt(i % 16 / 2, i / 16 / 2) : (std::array<uint8_t, 4>{0, 0, 0, 255}))
            << i;
}

// Memory that is drawn as colours and tested as depths holds the same 16 bits either way, less the two that depths
// lack.
TEST_F(Targets, ColoursAndDepthsAreTheSameMemory) {
    for (const uint32_t sampleCount : {1, 4}) {
        const auto library = makeLibrary(false, sampleCount);
        FramebufferTexture& image = makeImage(32, 32, *library);
        RenderTarget drawn(0, ImageUsage::Color, samples(sampleCount), false);
        RenderTarget depths(0, ImageUsage::Depth, samples(sampleCount), false);
        RenderTarget back(0, ImageUsage::Color, samples(sampleCount), false);
        for (RenderTarget* target : {&drawn, &depths, &back}) target->resize(worker.get(), 32, 32);
        execute([&] {
            drawn.clearColor(worker.get());
            drawn.drawTextureFitted(worker.get(), image, 32, 32, 0, *library);
            depths.clearDepth(worker.get());
            // The colours become depths here and turn back into colours in the next copy, so an
            // error in either direction shows in the final pixels.
            depths.copyFromTarget(worker.get(), drawn, 0, 0, 32, 32, *library);
            back.clearColor(worker.get());
            // 20 x 10 pixels from (4, 6): columns 4 to 23 and rows 6 to 15 arrive at their own
            // places, and the rest keeps the clear.
            back.copyFromTarget(worker.get(), depths, 4, 6, 20, 10, *library);
            // A negative width and a height of zero have to copy nothing; taken as unsigned, -4
            // would be a huge size.
            back.copyFromTarget(worker.get(), depths, 0, 0, -4, 0, *library); // nothing was drawn
            back.resolve(worker.get(), *library);
        });
        const auto pixels = pixelsOf(back.getReadTexture(), 32, 32);
        for (uint32_t y = 0; y < 32; ++y) {
            for (uint32_t x = 0; x < 32; ++x) {
                const bool inside = x >= 4 && y >= 6 && x < 24 && y < 16;
                const auto& pixel = pixels[y * 32 + x];
                ASSERT_EQ(pixel[0] >> 3, inside ? x : 0) << sampleCount << ": " << x << ", " << y;
                ASSERT_EQ(pixel[1] >> 3, inside ? y : 0) << sampleCount << ": " << x << ", " << y;
                // Red and green are compared by five bits but blue by its upper four: the two bits
                // that depths lack are the lowest ones, the last of blue and the alpha.
                ASSERT_EQ(pixel[2] >> 4, inside ? 15 : 0) << sampleCount << ": " << x << ", " << y;
            }
        }
    }
}

TEST_F(Targets, ResolvingTakesTheMeanOfTheSamples) {
    // Runs the same checks with both settings of the library's last argument, so the two have to
    // agree within one level.
    for (const bool hardware : {true, false}) {
        const auto library = makeLibrary(false, 4, hardware);
        FramebufferTexture& image = makeImage(1, 1, *library); // blue
        RenderTarget target(0, ImageUsage::Color, samples(4), false), smaller(0, ImageUsage::Color, {}, false);
        // The image of one pixel spans 1.6 target pixels each way: it covers pixel 0 fully and
        // pixel 1 in part, so the edge falls between samples.
        target.resolutionScale = {1.6f, 1.6f};
        // An arbitrary value other than the default scale's effects, set so that it can be
        // recognised in the other target after resolveFromTarget.
        target.downsampleMultiplier = 3;
        target.resize(worker.get(), 4, 4);
        smaller.resize(worker.get(), 2, 3);
        execute([&] {
            target.clearColor(worker.get());
            target.drawTextureFitted(worker.get(), image, 1, 1, 0, *library);
            target.resolve(worker.get(), *library);
            // The flag changes while the commands are recorded, not when they run, so it can be
            // checked here.
            EXPECT_FALSE(target.needsResolve);
            // The smaller target takes the upper left 2 x 3 pixels at their own size rather than
            // the whole image shrunk, and takes over the scale and the multiplier.
            smaller.resolveFromTarget(worker.get(), target, *library);
        });
        EXPECT_EQ(smaller.resolutionScale, target.resolutionScale);
        EXPECT_EQ(smaller.downsampleMultiplier, 3u);
        const auto whole = pixelsOf(target.getReadTexture(), 4, 4);
        const auto corner = pixelsOf(smaller.texture.get(), 2, 3);
        // 255 * 2 / 4 = 127.5 and 255 / 4 = 63.75, both rounded.
        const int blue[2][2] = {{255, 128}, {128, 64}}; // two of the four samples each way, one both ways
        for (uint32_t y = 0; y < 2; ++y) {
            for (uint32_t x = 0; x < 2; ++x) {
                EXPECT_NEAR(whole[y * 4 + x][2], blue[y][x], 1) << hardware << ": " << x << ", " << y;
                EXPECT_NEAR(corner[y * 2 + x][2], blue[y][x], 1) << hardware << ": " << x << ", " << y;
            }
        }
        EXPECT_EQ(whole[15][2], 0);
    }
}

TEST_F(Targets, DownsamplingTakesTheMeanOfItsPixels) {
    const auto library = makeLibrary();
    FramebufferTexture& image = makeImage(30, 30, *library);
    RenderTarget target(0, ImageUsage::Color, {}, false);
    target.resize(worker.get(), 30, 30);
    execute([&] {
        target.clearColor(worker.get());
        target.drawTextureFitted(worker.get(), image, 30, 30, 0, *library);
    });
    // Both divide 30, so no block of pixels is cut off at the edge.
    for (const uint32_t multiplier : {3, 5}) {
        target.downsampleMultiplier = multiplier;
        execute([&] { target.downsample(worker.get(), *library); });
        const uint32_t size = 30 / multiplier;
        const auto pixels = pixelsOf(target.downsampledTexture.get(), size, size, colorStorageFormat(false));
        for (uint32_t i = 0; i < size * size; ++i) {
            const float centre = float(multiplier - 1) / 2;
            // The mean of neighbouring columns is their middle. With multiplier 5, pixel 1 covers
            // columns 5 to 9, the middle is 7, and 7 * 8 = 56.
            EXPECT_NEAR(pixels[i][0], (float(i % size * multiplier) + centre) * 8, 1) << multiplier << ", " << i;
            EXPECT_NEAR(pixels[i][1], (float(i / size * multiplier) + centre) * 8, 1) << multiplier << ", " << i;
        }
    }
    // 30 / 64 is 0 in whole numbers; nothing is compared, the call just has to get through.
    target.downsampleMultiplier = 64; // more than there is
    execute([&] { target.downsample(worker.get(), *library); });
}

TEST_F(Targets, StandForTheirImages) {
    RenderTargetManager manager;
    manager.setHighPrecisionColor(true);
    const RenderTargetKey key(0x100000, 320, 2, ImageUsage::Color);
    RenderTarget* const target = manager.get(key);
    EXPECT_EQ(target->addressId, 0x100000u);
    EXPECT_TRUE(target->usesHDR);
    EXPECT_EQ(manager.get(key), target);
    // Each of these differs from the key in one part, and that alone has to lead to another
    // target.
    for (const RenderTargetKey& other :
         {RenderTargetKey(0x100000, 640, 2, ImageUsage::Color), RenderTargetKey(0x100000, 320, 3, ImageUsage::Color),
          RenderTargetKey(0x100000, 320, 2, ImageUsage::Depth)}) {
        EXPECT_NE(manager.get(other), target);
    }

    // An added target takes precedence over the manager's own for the same key; passing true looks
    // past it. The manager keeps just the pointer, so the test has to keep the target alive while
    // it is registered.
    RenderTarget borrowed(0, ImageUsage::Color, {}, true);
    manager.add(key, &borrowed);
    EXPECT_EQ(manager.get(key), &borrowed);
    EXPECT_EQ(manager.get(key, true), target);
    // Ends the manager's own targets, so the pointer from the first get must not be used any more,
    // while the borrowed one stays registered.
    manager.destroyAll();
    EXPECT_EQ(manager.get(key), &borrowed);
    manager.remove(key);
    // Removing a key a second time has no effect, and the next get leads to a target of the
    // manager's own again.
    manager.remove(key);
    EXPECT_NE(manager.get(key), &borrowed);
}

TEST_F(Targets, AreBoundTogether) {
    FramebufferCache cache(device.get());
    RenderTarget color(0, ImageUsage::Color, {}, false), depth(0, ImageUsage::Depth, {}, false);
    color.resize(worker.get(), 64, 32);
    depth.resize(worker.get(), 64, 32);
    const FramebufferKey both{.colorKey = {1, 64, 2, ImageUsage::Color}, .depthKey = {2, 64, 2, ImageUsage::Depth}};
    // The key that is left out keeps its default and goes with a null target in get.
    const FramebufferKey depthOnly{.depthKey = both.depthKey}, colorOnly{.colorKey = both.colorKey};

    const RenderFramebuffer* const framebuffer = cache.get(both, &color, &depth).framebuffer.get();
    EXPECT_EQ(framebuffer->getWidth(), 64u);
    EXPECT_EQ(cache.get(both, &color, &depth).framebuffer.get(), framebuffer);
    EXPECT_FALSE(cache.get(colorOnly, &color, nullptr).depthReadOnlyFramebuffer);

    // Pipelines always write a colour, so a depth target alone brings one along.
    const CachedFramebuffer& alone = cache.get(depthOnly, nullptr, &depth);
    execute([&] {
        // Both attachments need their write layouts before the framebuffer is set and cleared, the
        // colour that was brought along included.
        const RenderTextureBarrier written[] = {{depth.texture.get(), RenderTextureLayout::DEPTH_WRITE},
                                                {depth.dummyTexture.get(), RenderTextureLayout::COLOR_WRITE}};
        worker->commandList->barriers(RenderBarrierStages::GRAPHICS, nullptr, 0, written, 2);
        worker->commandList->setFramebuffer(alone.framebuffer.get());
        worker->commandList->clearColor(0, {}, nullptr, 0);
        worker->commandList->clearDepth(true, 1, nullptr, 0);
    });

    // Growing replaces the textures, so a framebuffer cached under the same key would still refer
    // to the old ones. The cache has to notice this and build another.
    color.resize(worker.get(), 128, 64);
    depth.resize(worker.get(), 128, 64);
    EXPECT_EQ(cache.get(both, &color, &depth).framebuffer->getWidth(), 128u);
    // Drops what was cached for this target, so references from earlier calls, such as alone, must
    // not be used after this. The next get has to give a framebuffer of the new width, not the one
    // made at 64.
    cache.removeTarget(&depth);
    EXPECT_EQ(cache.get(depthOnly, nullptr, &depth).framebuffer->getWidth(), 128u);
}

/*
 * Tests how DDS and PNG images become GPU textures: files are built in memory, loaded through a
 * worker, copied back from the GPU and compared with what was stored or expected. The fixture's
 * readLevel does the copying back and knows about blocks and about levels lying side by side;
 * readAsTheDriverDoes first lets a compute shader sample a packed texture and then hands the plain
 * copy to readLevel. The later tests give the same loader files with one wrong field, or with
 * random damage.
 */
#include "renderer/textures/image_files.hpp"
#include "renderer/shaders/descriptor_sets.hpp"
#include "renderer/shaders/shader_constants.hpp"
#include "renderer/shaders/shader_library.hpp"
#include "renderer/textures/image_unpacking.hpp"
#include "tests/support/gpu.hpp"

#include <algorithm>
#include <bit>
#include <random>

using namespace Ulvo;

namespace {

using Bytes = std::vector<uint8_t>;

/// A header with a format number, and noise for the texels.
Bytes ddsFile(uint32_t number, uint32_t width, uint32_t height, uint32_t mipmaps, size_t dataSize) {
    // The 148 bytes are the whole header: 4 of magic, 124 of DDS header and the 20 that "DX10"
    // announces. The texels start right behind it.
    Bytes file(148 + dataSize);
    std::ranges::generate(file,
                          [noise = 1u]() mutable { return uint8_t((noise = noise * 1664525 + 1013904223) >> 24); });
    // The noise ran over the header as well, so it is cleared before the fields are written; a
    // field not written below is zero.
    std::fill_n(file.begin(), 148, 0);
    const auto write = [&](size_t offset, uint32_t value) { std::memcpy(&file[offset], &value, 4); };
    std::memcpy(file.data(), "DDS ", 4);
    write(12, height), write(16, width), write(28, mipmaps), write(80, 4);
    std::memcpy(&file[84], "DX10", 4);
    // The shape 3 is a flat texture, and the array has one element. OfOtherKindsAreRefused
    // overwrites some of these offsets.
    write(128, number), write(132, 3), write(140, 1);
    return file;
}

class ImageFiles : public GpuTest {
protected:
    /// The upper left corner of a level: rows of texels or blocks.
    Bytes readLevel(const Texture& texture, uint32_t level, uint32_t width, uint32_t height) {
        // For compressed formats, size is that of a block. So 100 x 60 texels of BC1 give 15 rows
        // of 25 * 8 = 200 bytes. A row has to fit into the pitch of 4096 bytes, which is 1024
        // texels of RGBA.
        const uint32_t side = isBlockCompressed(texture.format) ? 4 : 1, size = formatPixelSize(texture.format);
        const uint32_t rows = (height + side - 1) / side, rowBytes = (width + side - 1) / side * size, pitch = 4096;
        const auto buffer =
            device->createBuffer({.size = uint64_t(pitch) * rows, .heapType = RenderHeapType::READBACK});
        {
            const RenderWorkerExecution execution(worker.get());
            RenderCommandList& commands = *worker->commandList;
            // The texture is left in COPY_SOURCE; whoever samples it afterwards needs a barrier of
            // their own, as readAsTheDriverDoes records one.
            commands.barriers(RenderBarrierStages::COPY, {texture.texture.get(), RenderTextureLayout::COPY_SOURCE});
            // A copy from a compressed level takes whole blocks but must not pass the level's
            // edge. For BC3 with 9 texels, all is 12: level 0 copies min(12, 12) = 12, and level
            // 2, which is 2 wide, min(4, 12 >> 2) = 3. With levels in a row, the texture counts as
            // twice the image's size, so that a reader can go past the first level.
            const auto wholeBlocks = [&](uint32_t length, uint32_t image) { // as far as the level has them
                const uint32_t all = texture.hasLevelsInRow ? 2 * image : (image + side - 1) / side * side;
                return std::min((length + side - 1) / side * side, std::max(all >> level, 1u));
            };
            const RenderBox box{.right = wholeBlocks(width, texture.width),
                                .bottom = wholeBlocks(height, texture.height)};
            // The footprint takes its row length in texels, not bytes: 4096 / 8 * 4 = 2048 for
            // BC1, 4096 / 4 = 1024 for RGBA.
            commands.copyTextureRegion(RenderTextureCopyLocation::placedFootprint(buffer.get(), texture.format, width,
                                                                                  height, 1, pitch / size * side),
                                       RenderTextureCopyLocation::subresource(texture.texture.get(), level), 0, 0, 0,
                                       &box);
            commands.barriers(RenderBarrierStages::COPY, RenderBufferBarrier{buffer.get(), RenderBufferAccess::READ});
        }
        Bytes result;
        // Mapped only after the scope above has closed, since inside it the copy is merely
        // recorded.
        const auto* bytes = static_cast<const uint8_t*>(buffer->map());
        // Only rowBytes of each pitch hold texels. Dropping the rest makes the result as tight as
        // the data in a file, so the two can be compared directly.
        for (uint32_t row = 0; row < rows; ++row)
            result.insert(result.end(), bytes + row * pitch, bytes + row * pitch + rowBytes);
        buffer->unmap();
        return result;
    }

    /// All texels, as shaders find them.
    Bytes readAsTheDriverDoes(const Texture& texture) {
        ShaderLibrary library(false, false);
        library.setupCommonShaders(*interface, *device);
        Texture copy{.format = RenderFormat::R8G8B8A8_UNORM, .width = texture.width, .height = texture.height};
        copy.texture =
            device->createTexture({.width = copy.width,
                                   .height = copy.height,
                                   .format = copy.format,
                                   .flags = RenderTextureFlags::STORAGE | RenderTextureFlags::UNORDERED_ACCESS});
        // Declared outside the scope below, as the set must outlive the commands that use it.
        BoxFilterDescriptorSet set(device.get()); // of one texel
        set.descriptorSet->setTexture(set.gInput, texture.texture.get(), RenderTextureLayout::SHADER_READ);
        set.descriptorSet->setTexture(set.gOutput, copy.texture.get(), RenderTextureLayout::GENERAL);
        // With a scale of 1 in both directions, the filter passes on each texel just as the GPU
        // decoded it.
        const BoxFilterCB constants{.Resolution = {int32_t(copy.width), int32_t(copy.height)},
                                    .ResolutionScale = {1, 1}};
        {
            const RenderWorkerExecution execution(worker.get());
            RenderCommandList& commands = *worker->commandList;
            commands.barriers(RenderBarrierStages::COMPUTE, {texture.texture.get(), RenderTextureLayout::SHADER_READ});
            commands.barriers(RenderBarrierStages::COMPUTE, {copy.texture.get(), RenderTextureLayout::GENERAL});
            commands.setPipeline(library.boxFilter.pipeline.get());
            commands.setComputePipelineLayout(library.boxFilter.pipelineLayout.get());
            commands.setComputePushConstants(0, &constants);
            commands.setComputeDescriptorSet(set.descriptorSet.get(), 0);
            // Rounded up to groups of 8 x 8 texels, so that a border in part is covered, too: 256
            // x 272 makes 32 x 34 groups.
            commands.dispatch((copy.width + 7) / 8, (copy.height + 7) / 8, 1);
        }
        return readLevel(copy, 0, copy.width, copy.height);
    }
};

} // namespace

TEST_F(ImageFiles, KeepEveryLevelOfADds) {
    // The sizes follow from the blocks: BC1 with 100 x 60 texels has 25 * 15 of them, and its
    // second level of 50 x 30 has 13 * 8, since a block in part counts as a whole one. The numbers
    // 99 and 91 are sRGB formats, yet the plain ones are expected: the texels have to arrive
    // unconverted.
    const struct {
        const char* name;
        uint32_t number, width, height;
        RenderFormat format;
        std::vector<uint32_t> levelSizes; // bytes
    } cases[]{
        {"BC1", 71, 100, 60, RenderFormat::BC1_UNORM, {25 * 15 * 8, 13 * 8 * 8, 7 * 4 * 8}},
        {"BC7 whose colours would be converted",
         99,
         32,
         32,
         RenderFormat::BC7_UNORM,
         {64 * 16, 16 * 16, 4 * 16, 16, 16, 16}},
        {"BC3 with a block in part", 77, 9, 9, RenderFormat::BC3_UNORM, {9 * 16, 16, 16, 16}},
        {"RGBA", 28, 5, 5, RenderFormat::R8G8B8A8_UNORM, {100, 16, 4}},
        {"BGRA", 91, 65, 3, RenderFormat::B8G8R8A8_UNORM, {65 * 3 * 4}},
    };
    for (const auto& c : cases) {
        uint32_t size = 0;
        for (const uint32_t level : c.levelSizes) size += level;
        const uint32_t levels = uint32_t(c.levelSizes.size());
        const Bytes file = ddsFile(c.number, c.width, c.height, levels, size);
        const auto texture = loadReplacementTexture(*worker, file, false);
        ASSERT_TRUE(texture) << c.name;
        EXPECT_EQ(texture->format, c.format) << c.name;
        EXPECT_EQ(texture->width, c.width) << c.name;
        EXPECT_EQ(texture->mipmaps, levels) << c.name;
        // Levels follow one another in the file without padding, so this moves on by the size of
        // each.
        auto stored = file.begin() + 148;
        for (uint32_t i = 0; i < levels; ++i) {
            const Bytes read = readLevel(*texture, i, std::max(c.width >> i, 1u), std::max(c.height >> i, 1u));
            EXPECT_TRUE(std::ranges::equal(read, std::span(stored, stored + c.levelSizes[i])))
                << c.name << ", level " << i;
            stored += c.levelSizes[i];
        }
        // A single missing byte must lead to a refusal, not to a texture whose last level is
        // incomplete.
        EXPECT_FALSE(loadReplacementTexture(*worker, std::span(file).first(file.size() - 1), false))
            << c.name << ", cut off";
    }
}

TEST_F(ImageFiles, GiveAPngItsSmallerLevels) {
    // Left half red, right half green and clear: the edge must not become brown.
    Bytes pixels;
    for (uint32_t i = 0; i < 6 * 5; ++i)
        pixels.insert(pixels.end(),
                      {uint8_t(i % 6 < 3 ? 200 : 0), uint8_t(i % 6 < 3 ? 0 : 200), 0, uint8_t(i % 6 < 3 ? 255 : 0)});
    const auto texture = loadReplacementTexture(*worker, encodePng(pixels, 6, 5), false);
    ASSERT_TRUE(texture);
    // 6 x 5 halves to 3 x 2 and then to 1 x 1.
    EXPECT_EQ(texture->mipmaps, 3u);
    EXPECT_EQ(readLevel(*texture, 0, 6, 5), pixels);
    // Each texel averages two columns, with colours weighted by opacity. The middle one mixes red
    // at 255 with green at 0: red stays 200, and the opacity of 127.5 is rounded to 128. Without
    // weights, the colour would be 100, 100, 0. The last texel has no weight at all and still
    // keeps its green.
    const Bytes row{200, 0, 0, 255, 200, 0, 0, 128, 0, 200, 0, 0};
    EXPECT_EQ(readLevel(*texture, 1, 3, 1), row);
}

// The driver knows these formats, too.
TEST_F(ImageFiles, AreUnpackedAsTheDriverWouldDoIt) {
    constexpr uint32_t width = 256, height = 272, blocks = width / 4 * height / 4;
    constexpr std::array<uint32_t, 2> formats[]{{71, 8}, {74, 16}, {77, 16}, {80, 8}, {83, 16}, {98, 16}};
    for (const auto& [number, blockSize] : formats) {
        Bytes file = ddsFile(number, width, height, 1, blocks * blockSize);
        if (number == 98) // its eight modes, in turns
            for (uint32_t i = 0; i < blocks; ++i) {
                // BC7 tells its mode by the lowest set bit of a block's first byte. Setting bit 0
                // and shifting by i % 8 leaves that many zeros below it: a shift of 3 gives mode
                // 3. In plain noise, mode 7 would come up in about one block of 256; this way,
                // each mode gets 4352 / 8 = 544 blocks.
                uint8_t& first = file[148 + i * blockSize];
                first = uint8_t((first | 1) << i % 8);
            }
        const auto packed = loadReplacementTexture(*worker, file, false);
        // The same blocks once more, unpacked before the upload. The pitch is that of a row of
        // blocks: 64 * 8 = 512 bytes for BC1.
        const auto ours = uploadUnpacked(*worker, packed->format, width, height,
                                         std::array{ImageLevel{&file[148], width / 4 * blockSize}});
        ASSERT_TRUE(ours) << number;
        const Bytes expected = readAsTheDriverDoes(*packed), found = readLevel(*ours, 0, width, height);
        // The message turns the byte into a block and a channel: i = 5158 is channel 2 of texel
        // 1289, in column 9 of row 5, and so in block 9 / 4 + 5 / 4 * 64 = 66.
        for (size_t i = 0; i < found.size(); ++i)
            ASSERT_NEAR(found[i], expected[i], number == 98 ? 0 : 2) // only BC7 is exact
                << number << ", block " << i / 4 % width / 4 + i / 4 / width / 4 * (width / 4) << ", channel " << i % 4;
    }
}

TEST_F(ImageFiles, HaveTheirLevelsInARowWhereThatIsNeeded) {
    const Bytes levels[]{Bytes(20 * 12 * 4, 1), Bytes(10 * 6 * 4, 2), Bytes(5 * 3 * 4, 3)};
    const auto texture = uploadUnpacked(*worker, RenderFormat::R8G8B8A8_UNORM, 20, 12,
                                        std::array{ImageLevel{levels[0].data(), 80}, ImageLevel{levels[1].data(), 40},
                                                   ImageLevel{levels[2].data(), 20}});
    ASSERT_TRUE(texture);
    EXPECT_EQ(texture->mipmaps, 3u);
    // Row 2 is the last one of the smallest level, 5 x 3, so all three levels show in it: columns
    // 0 to 19, 20 to 29 and 30 to 34. readLevel gets beyond the image's width of 20 only if the
    // texture has hasLevelsInRow set.
    const Bytes rows = readLevel(*texture, 0, 35, 3);
    for (uint32_t x = 0; x < 35; ++x) EXPECT_EQ(rows[(2 * 35 + x) * 4], x < 20 ? 1 : x < 30 ? 2 : 3) << x;
}

TEST_F(ImageFiles, OfOtherKindsAreRefused) {
    // Starts from a valid file of 4 x 4 RGBA texels and replaces one 32-bit field, so a refusal
    // can be put down to that field.
    const auto changed = [](size_t offset, uint32_t value) {
        Bytes file = ddsFile(28, 4, 4, 1, 64);
        std::memcpy(&file[offset], &value, 4);
        return file;
    };
    EXPECT_TRUE(decodeDdsHeader(changed(28, 0))) << "no number of levels: one";
    EXPECT_TRUE(decodeDdsHeader(changed(132, 0))) << "no shape: flat";
    // An image of 4 x 4 has three levels at most, 4, 2 and 1 wide; hence four are too many.
    const std::pair<const char*, Bytes> cases[]{
        {"no image", Bytes(200)},
        {"nothing", {}},
        {"only a name", {'D', 'D', 'S', ' '}},
        {"too wide", changed(16, 16385)},
        {"more levels than sizes", changed(28, 4)},
        {"a volume", changed(132, 4)},
        {"a cube", changed(136, 4)},
        {"whole numbers", changed(128, 30)},
        {"an unknown format", changed(128, 200)},
        {"no format", changed(80, 0)},
    };
    for (const auto& [name, file] : cases) EXPECT_FALSE(loadReplacementTexture(*worker, file, false)) << name;
}

TEST_F(ImageFiles, DoNoHarmWhenDamaged) {
    const Bytes originals[]{ddsFile(71, 20, 20, 3, 400), encodePng(Bytes(256, 100), 8, 8)};
    // The fixed seed damages the same files in the same way on each run, so a failure can be
    // repeated.
    std::mt19937 random(1);
    int read = 0;
    for (int i = 0; i < 3000; ++i) {
        Bytes file = originals[i % 2];
        // Changes stay within the first 160 bytes, where they can hit the header; a changed texel
        // would seldom alter what the loader does.
        for (uint32_t changes = 1 + random() % 4; changes > 0; --changes)
            file[random() % std::min<size_t>(file.size(), 160)] = uint8_t(random());
        // About one file in four also loses its end, up to size - 1 bytes, so at least one byte
        // remains.
        file.resize(file.size() - (random() % 4 == 0 ? random() % file.size() : 0));
        read += loadReplacementTexture(*worker, file, false) != nullptr;
    }
    // The loop itself only has to get through. This shows that some damaged files were still
    // accepted, so the code behind the header checks ran as well.
    EXPECT_GT(read, 0);
}

/*
 * Sends known bytes through buffer and texture copies and compares what arrives in a readback
 * buffer. The bytes start in a buffer that makeBuffer fills, pass through a texture or a second
 * buffer, and end in memory that can be mapped. Barriers between the copies put a resource into
 * the state that the next copy needs and keep overlapping writes in order. The expected bytes are
 * computed on the CPU from the same source data.
 */
#include "tests/renderer/gpu/resources.hpp"

#include <algorithm>
#include <numeric>

using namespace Ulvo;

namespace {

class Copies : public ResourceTest {
protected:
    // Bytes that differ from their neighbours, and are neither denormal nor NaN as floats of any size.
    static std::vector<uint8_t> makeBytes(size_t size) {
        std::vector<uint8_t> bytes(size);
        // The values run from 0x11 to 0x3B and repeat after 43 bytes. As 43 is prime, rows whose
        // size is a power of two start at different values from the row above, so a wrong row
        // pitch shows.
        for (size_t i = 0; i < size; ++i) bytes[i] = uint8_t(0x11 + i % 0x2B);
        return bytes;
    }
    std::unique_ptr<RenderBuffer> makeReadback(uint64_t size) {
        return device->createBuffer({.size = size, .heapType = RenderHeapType::READBACK});
    }
    static std::vector<uint8_t> bytesOf(RenderBuffer* buffer, uint64_t size) {
        const auto* bytes = static_cast<const uint8_t*>(buffer->map());
        // Copied while the buffer is still mapped, since the pointer mustn't be used after unmap.
        const std::vector result(bytes, bytes + size);
        buffer->unmap();
        return result;
    }
};

} // namespace

TEST_F(Copies, EveryFormatKeepsItsBytes) {
    constexpr uint32_t width = 12, height = 8, rowWidth = 16;
    // The loop goes by number and ends at BC7_UNORM_SRGB, so a format added behind that one needs
    // a new end here.
    for (uint32_t i = 1; i <= uint32_t(RenderFormat::BC7_UNORM_SRGB); ++i) {
        const RenderFormat format = RenderFormat(i);
        // Drivers needn't have textures of three 32-bit channels, and vertices are all that uses them.
        if (format >= RenderFormat::R32G32B32_TYPELESS && format <= RenderFormat::R32G32B32_SINT) continue;

        // Compressed formats are stored in blocks of 4 by 4 texels, and their pixel size counts as
        // the size of a block. With blocks of 8 bytes a row takes 16 / 4 * 8 = 32 bytes, and the 8
        // / 4 = 2 rows make 64.
        const uint32_t block = isBlockCompressed(format) ? 4 : 1;
        const uint64_t rowSize = rowWidth / block * formatPixelSize(format), size = rowSize * height / block;
        const auto bytes = makeBytes(size);
        const auto source = makeBuffer(bytes, RenderBufferFlags::NONE);
        const auto result = makeReadback(size);
        const auto texture = device->createTexture(
            {.width = width,
             .height = height,
             .format = format,
             .flags = isDepthFormat(format) ? RenderTextureFlags::DEPTH_TARGET : RenderTextureFlags::NONE});
        {
            const RenderWorkerExecution execution(worker.get());
            RenderCommandList& commands = *worker->commandList;
            const auto inTexture = RenderTextureCopyLocation::subresource(texture.get());
            // Rows in the buffer are 16 texels wide and the texture 12, so the copy has to step
            // over four texels at the end of each row. Both numbers are multiples of 4, as blocks
            // need.
            const auto inBuffer = [&](const auto& buffer) {
                return RenderTextureCopyLocation::placedFootprint(buffer.get(), format, width, height, 1, rowWidth);
            };
            commands.barriers(RenderBarrierStages::COPY, {texture.get(), RenderTextureLayout::COPY_DEST});
            commands.copyTextureRegion(inTexture, inBuffer(source));
            // The texture was just written, so this both waits for that copy and changes the
            // layout for reading.
            commands.barriers(RenderBarrierStages::COPY, {texture.get(), RenderTextureLayout::COPY_SOURCE});
            commands.copyTextureRegion(inBuffer(result), inTexture);
            commands.barriers(RenderBarrierStages::COPY, {result.get(), RenderBufferAccess::READ});
        }
        const auto copied = bytesOf(result.get(), size);
        // Just the 12 texels that belong to the texture are compared. The copy doesn't write the
        // rest of a row in the result, so those bytes may hold anything. With blocks of 8 bytes
        // that is 24 of 32.
        const uint64_t usedSize = width / block * formatPixelSize(format);
        for (uint64_t row = 0; row < size; row += rowSize)
            ASSERT_TRUE(std::equal(&bytes[row], &bytes[row] + usedSize, &copied[row]))
                << "format " << i << ", byte " << row;
    }
}

TEST_F(Copies, RegionsOfBuffers) {
    const auto bytes = makeBytes(64);
    const auto source = makeBuffer(bytes, RenderBufferFlags::NONE);
    const auto middle = device->createBuffer({.size = 32});
    const auto result = makeReadback(32);
    {
        const RenderWorkerExecution execution(worker.get());
        RenderCommandList& commands = *worker->commandList;
        commands.copyBuffer(middle.get(), source.get()); // as much as there is room for
        // The next copy overwrites bytes 8 to 11 of what was just written. Without a barrier
        // between the two writes their order would be open.
        commands.barriers(RenderBarrierStages::COPY, {middle.get(), RenderBufferAccess::WRITE});
        commands.copyBufferRegion({middle.get(), 8}, {source.get(), 40}, 4);
        commands.barriers(RenderBarrierStages::COPY, {middle.get(), RenderBufferAccess::READ});
        commands.copyBuffer(result.get(), middle.get());
        commands.barriers(RenderBarrierStages::COPY, {result.get(), RenderBufferAccess::READ});
    }
    auto expected = std::vector(bytes.begin(), bytes.begin() + 32);
    // Bytes 40 to 43 replace 8 to 11, as in the region copy above: 0x39, 0x3A, 0x3B, 0x11 instead
    // of 0x19 to 0x1C.
    std::copy_n(bytes.begin() + 40, 4, expected.begin() + 8);
    EXPECT_EQ(bytesOf(result.get(), 32), expected);
}

TEST_F(Copies, RegionsAndLevelsOfTextures) {
    const RenderFormat format = RenderFormat::R8_UINT;
    // The sizes of the levels are 5 by 3, 2 by 1 and 1 by 1, as halving rounds down and stops at
    // one. That makes the 15 + 2 + 1 bytes of the result.
    const auto makeLevels = [&] {
        return device->createTexture({.width = 5, .height = 3, .mipLevels = 3, .format = format});
    };
    const auto first = makeLevels(), second = makeLevels();
    std::vector<uint8_t> texels(15);
    std::iota(texels.begin(), texels.end(), 1);
    const auto source = makeBuffer(texels, RenderBufferFlags::NONE);
    const auto result = makeReadback(15 + 2 + 1);

    using Location = RenderTextureCopyLocation;
    {
        const RenderWorkerExecution execution(worker.get());
        RenderCommandList& commands = *worker->commandList;
        const auto bring = [&](const auto& texture, RenderTextureLayout layout) {
            commands.barriers(RenderBarrierStages::COPY, {texture.get(), layout});
        };
        // The row width equals the width of the level, so rows follow each other without padding.
        const auto fill = [&](uint32_t level, uint32_t width, uint32_t height, uint64_t offset) {
            commands.copyTextureRegion(
                Location::subresource(first.get(), level),
                Location::placedFootprint(source.get(), format, width, height, 1, width, offset));
        };
        bring(first, RenderTextureLayout::COPY_DEST);
        // Level 0 gets 1 to 15, level 1 gets 11 and 12 from offset 10, and level 2 gets 8 from
        // offset 7.
        fill(0, 5, 3, 0);
        fill(1, 2, 1, 10);
        fill(2, 1, 1, 7);

        bring(first, RenderTextureLayout::COPY_SOURCE);
        bring(second, RenderTextureLayout::COPY_DEST);
        commands.copyTexture(second.get(), first.get());

        // Two texels of the first row go to the end of the last one.
        const RenderBox box{.left = 1, .right = 3, .bottom = 1};
        // The layout stays the same, but the next copy writes over texels that copyTexture has
        // just written, so the two need an order.
        bring(second, RenderTextureLayout::COPY_DEST);
        // Column 3 of row 2 is byte 2 * 5 + 3 = 13 of the level, so 2 and 3 take the place of 14
        // and 15.
        commands.copyTextureRegion(Location::subresource(second.get()), Location::subresource(first.get()), 3, 2, 0,
                                   &box);
        // The whole last level goes into the middle one.
        bring(second, RenderTextureLayout::COPY_DEST);
        // The 8 lands at x = 1 of level 1, which turns 11, 12 into 11, 8.
        commands.copyTextureRegion(Location::subresource(second.get(), 1), Location::subresource(first.get(), 2), 1);

        bring(second, RenderTextureLayout::COPY_SOURCE);
        const auto read = [&](uint32_t level, uint32_t width, uint32_t height, uint64_t offset) {
            commands.copyTextureRegion(Location::placedFootprint(result.get(), format, width, height, 1, width, offset),
                                       Location::subresource(second.get(), level));
        };
        read(0, 5, 3, 0);
        read(1, 2, 1, 15);
        read(2, 1, 1, 17);
        commands.barriers(RenderBarrierStages::COPY, {result.get(), RenderBufferAccess::READ});
    }
    EXPECT_EQ(bytesOf(result.get(), 18),
              (std::vector<uint8_t>{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 2, 3, 11, 8, 8}));
}

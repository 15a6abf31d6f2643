/*
 * Turns the bytes of a DDS or PNG file into a texture on the GPU. loadReplacementTexture tells the
 * two apart by their first bytes. A DDS file is checked by decodeDdsHeader and its levels are
 * passed on where they lie in the file; a PNG is decoded, and halved makes its smaller levels.
 * Both ways end in uploadImage, which copies the levels through an upload buffer. LevelSize
 * measures levels for the checks, the pointers and the copies, so these agree. Failure comes back
 * as null or an empty optional.
 */
#include "renderer/textures/image_files.hpp"

#include "renderer/textures/image_unpacking.hpp"

#include <algorithm>
#include <bit>
#include <cstring>

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_PNG
#define STBI_NO_STDIO
#define STBI_MAX_DIMENSIONS 16384
#include <stb/stb_image.h>

namespace Ulvo {
namespace {

// stb_image refuses longer sides by itself; this puts the same limit on DDS files.
constexpr uint32_t longestSide = STBI_MAX_DIMENSIONS;

// The first character lands in the lowest byte, where a little-endian machine finds it when it
// reads the word from the file.
constexpr uint32_t code(const char (&name)[5]) {
    return uint32_t(name[0]) | uint32_t(name[1]) << 8 | uint32_t(name[2]) << 16 | uint32_t(name[3]) << 24;
}

// The full chain down to 1 by 1: 300 by 200 gives 9 levels, with widths from 300 and 150 down to 2
// and 1.
uint32_t mostLevels(uint32_t width, uint32_t height) { return uint32_t(std::bit_width(std::max(width, height))); }

// Plain formats count as blocks of one texel, so the same arithmetic serves both kinds.
uint32_t blockSide(RenderFormat format) { return isBlockCompressed(format) ? 4 : 1; }

/// The formats of files from before they had numbers.
uint32_t numberOfOldFormat(uint32_t flags, uint32_t fourCC, uint32_t bits, const std::array<uint32_t, 4>& masks) {
    enum Flags : uint32_t { Alpha = 2, FourCC = 4, RGB = 0x40, Luminance = 0x20000, Bump = 0x80000 };
    // The numbers are those of DXGI, for dxgiToRenderFormat; a result of 0 means no match and
    // becomes UNKNOWN there.
    static constexpr struct {
        uint32_t fourCC, number;
    } byCode[] = {{code("DXT1"), 71}, {code("DXT2"), 74}, {code("DXT3"), 74}, {code("DXT4"), 77}, {code("DXT5"), 77},
                  {code("ATI1"), 80}, {code("BC4U"), 80}, {code("BC4S"), 81}, {code("ATI2"), 83}, {code("BC5U"), 83},
                  {code("BC5S"), 84}, {28, 61},           {36, 11},           {110, 13},          {111, 54},
                  {112, 34},          {113, 10},          {114, 41},          {115, 16},          {116, 2}};
    static constexpr struct {
        uint32_t flag, bits;
        std::array<uint32_t, 4> masks;
        uint32_t number;
    } byMasks[] = {{RGB, 32, {0xFF, 0xFF00, 0xFF0000, 0xFF000000}, 28},
                   {RGB, 32, {0xFF0000, 0xFF00, 0xFF, 0xFF000000}, 87},
                   {RGB, 32, {0xFFFFFFFF, 0, 0, 0}, 41},
                   {RGB, 32, {0xFFFF, 0xFFFF0000, 0, 0}, 35},
                   {Luminance, 8, {0xFF, 0, 0, 0}, 61},
                   {Luminance, 8, {0xFF, 0, 0, 0xFF00}, 49},
                   {Luminance, 16, {0xFFFF, 0, 0, 0}, 56},
                   {Luminance, 16, {0xFF, 0, 0, 0xFF00}, 49},
                   {Bump, 16, {0xFF, 0xFF00, 0, 0}, 51},
                   {Bump, 32, {0xFF, 0xFF00, 0xFF0000, 0xFF000000}, 31},
                   {Bump, 32, {0xFFFF, 0xFFFF0000, 0, 0}, 37}};
    // When the file has a code, it decides alone and the masks aren't looked at.
    if (flags & FourCC) {
        const auto found = std::ranges::find(byCode, fourCC, [](const auto& row) { return row.fourCC; });
        return found == std::end(byCode) ? 0 : found->number;
    }
    // The first kind set decides, and a row must match in bits and in all four masks: 32-bit RGB
    // with an alpha mask of 0 finds none.
    for (const uint32_t kind : {RGB, Luminance, Alpha, Bump}) {
        if (!(flags & kind)) continue;
        for (const auto& row : byMasks)
            if (row.flag == kind && row.bits == bits && row.masks == masks) return row.number;
        return 0;
    }
    return 0;
}

bool isColor(RenderFormat format) {
    using enum RenderFormat;
    // Integer formats, depth and 32-bit triples are turned down. What isn't listed counts as a
    // colour, so a new format of these kinds needs a case here.
    switch (format) {
    case R32G32B32A32_UINT:
    case R32G32B32A32_SINT:
    case R32G32B32_TYPELESS: // GPUs rarely sample three channels
    case R32G32B32_FLOAT:
    case R32G32B32_UINT:
    case R32G32B32_SINT:
    case R16G16B16A16_UINT:
    case R16G16B16A16_SINT:
    case R32G32_UINT:
    case R32G32_SINT:
    case R8G8B8A8_UINT:
    case R8G8B8A8_SINT:
    case R16G16_UINT:
    case R16G16_SINT:
    case D32_FLOAT:
    case R32_UINT:
    case R32_SINT:
    case R8G8_UINT:
    case R8G8_SINT:
    case D16_UNORM:
    case R16_UINT:
    case R16_SINT:
    case R8_UINT:
    case R8_SINT: return false;
    default: return true;
    }
}

/// Half as large in both directions. Colours count by their opacity, or what can't be seen would stain the edges.
std::vector<uint8_t> halved(const uint8_t* pixels, const LevelSize& from, const LevelSize& to) {
    std::vector<uint8_t> result(to.size());
    uint8_t* out = result.data();
    for (uint32_t y = 0; y < to.height; ++y)
        for (uint32_t x = 0; x < to.width; ++x, out += 4) {
            uint32_t sums[4] = {}, plain[3] = {};
            for (uint32_t i = 0; i < 4; ++i) {
                // The clamp matters when a side of the source is 1: the same texel is then read
                // twice. From 5 columns come 2, and the last one is left out.
                const uint32_t column = std::min(2 * x + i % 2, from.width - 1),
                               row = std::min(2 * y + i / 2, from.height - 1);
                const uint8_t* pixel = pixels + row * size_t(from.rowBytes) + column * 4;
                // The plain sums are for four fully clear texels, whose weights add up to 0 and
                // can't be divided by.
                for (int c = 0; c < 3; ++c) sums[c] += pixel[c] * pixel[3], plain[c] += pixel[c];
                sums[3] += pixel[3];
            }
            // One opaque red among three clear texels stays at 255, since 255 * 255 is divided by
            // 255; alpha becomes 257 / 4 = 64.
            for (int c = 0; c < 3; ++c)
                out[c] = uint8_t(sums[3] ? (sums[c] + sums[3] / 2) / sums[3] : (plain[c] + 2) / 4);
            out[3] = uint8_t((sums[3] + 2) / 4);
        }
    return result;
}

} // namespace

LevelSize::LevelSize(RenderFormat format, uint32_t imageWidth, uint32_t imageHeight, uint32_t level)
    : width(std::max(imageWidth >> level, 1u)), height(std::max(imageHeight >> level, 1u)) {
    // A block begun counts as whole: 10 texels of a packed format need 3 blocks in a row. For such
    // formats formatPixelSize has to give the bytes of a block.
    const uint32_t side = blockSide(format);
    rowBytes = (width + side - 1) / side * formatPixelSize(format);
    rows = (height + side - 1) / side;
}

// Bounds the numbers before sizes are computed from them. An image of 256 by 64 may have 1 to 9
// levels.
bool isPossibleImage(RenderFormat format, uint32_t width, uint32_t height, uint32_t levels) {
    return format != RenderFormat::UNKNOWN && std::min(width, height) > 0 && std::max(width, height) <= longestSide &&
           levels > 0 && levels <= mostLevels(width, height);
}

// Expects one entry in levels for each mipmap, largest first. The entries point to the caller's
// memory, which must last until this returns.
std::unique_ptr<Texture> uploadImage(RenderWorker& worker, RenderFormat format, uint32_t width, uint32_t height,
                                     std::span<const ImageLevel> levels, bool inGame) {
    // If unpacking yields nothing, the image goes up in its own format.
    if (inGame && needsUnpackedImages(*worker.device))
        if (auto unpacked = uploadUnpacked(worker, format, width, height, levels)) return unpacked;
    // What GPUs ask of rows and images in a buffer.
    const auto alignUp = [](uint64_t value, uint64_t alignment) {
        return (value + alignment - 1) / alignment * alignment;
    };
    constexpr uint32_t rowAlignment = 256, levelAlignment = 512;
    RenderDevice& device = *worker.device;
    const uint32_t side = blockSide(format), count = uint32_t(levels.size());

    auto result = std::make_unique<Texture>();
    result->format = format;
    result->width = width;
    result->height = height;
    result->mipmaps = count;
    // The texture is made of whole blocks while result keeps the real size: 18 by 18 in BC1 is
    // created as 20 by 20.
    const RenderTextureDesc desc{.width = uint32_t(alignUp(width, side)),
                                 .height = uint32_t(alignUp(height, side)),
                                 .mipLevels = uint16_t(count),
                                 .format = format};
    if (std::max(desc.width, desc.height) > device.getCapabilities().maxTextureSize) return nullptr;
    result->texture = device.createTexture(desc);
    if (!result->texture->isValid()) return nullptr;

    // memorySize is the running end of the buffer. At 64 by 64 in RGBA, level 0 takes 64 rows of
    // 256 bytes, so level 1 starts at 16384; its rows hold 128 bytes but take 256 too.
    std::vector<uint64_t> offsets;
    for (uint32_t i = 0; i < count; ++i) {
        const LevelSize level(format, width, height, i);
        offsets.push_back(alignUp(result->memorySize, levelAlignment));
        result->memorySize = offsets.back() + alignUp(level.rowBytes, rowAlignment) * level.rows;
    }
    const auto buffer = device.createBuffer({.size = result->memorySize, .heapType = RenderHeapType::UPLOAD});
    auto* const bytes = static_cast<uint8_t*>(buffer->map());
    if (!bytes) return nullptr;

    // Every early return lies above, so a failure leaves no copy half recorded here. buffer is
    // declared before execution and so destroyed after it, as the commands refer to it.
    const RenderWorkerExecution execution(&worker);
    RenderCommandList& commands = *worker.commandList;
    commands.barriers(RenderBarrierStages::COPY, {result->texture.get(), RenderTextureLayout::COPY_DEST});
    for (uint32_t i = 0; i < count; ++i) {
        const LevelSize level(format, width, height, i);
        const uint64_t pitch = alignUp(level.rowBytes, rowAlignment);
        // Goes row by row because the pitch of the source can differ from the aligned one.
        for (uint32_t row = 0; row < level.rows; ++row)
            std::memcpy(bytes + offsets[i] + row * pitch, levels[i].texels + row * size_t(levels[i].pitch),
                        level.rowBytes);
        // Level 1 of a packed image 18 wide: 9 texels round up to 12, but the texture has 20 >> 1
        // = 10 there, so 10 are copied.
        const auto copied = [&](uint32_t texels, uint32_t whole) { // whole blocks, but not beyond the level's end
            return std::min(uint32_t(alignUp(texels, side)), std::max(whole >> i, 1u));
        };
        // The footprint takes its row length in texels: 256 bytes hold 32 blocks of 8 bytes, which
        // is 128 texels.
        commands.copyTextureRegion(
            RenderTextureCopyLocation::subresource(result->texture.get(), i),
            RenderTextureCopyLocation::placedFootprint(buffer.get(), format, copied(level.width, desc.width),
                                                       copied(level.height, desc.height), 1,
                                                       uint32_t(pitch / formatPixelSize(format) * side), offsets[i]));
    }
    buffer->unmap();
    commands.barriers(RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE,
                      {result->texture.get(), RenderTextureLayout::SHADER_READ});
    return result;
}

RenderFormat dxgiToRenderFormat(uint32_t number) {
    // Each range moves DXGI numbers onto RenderFormat by a fixed distance, so the table depends on
    // that enum's order. 71 gives 53 + 71 - 70 = 54, and a number in a gap gives UNKNOWN.
    static constexpr struct {
        uint32_t first, last, render;
    } ranges[] = {{1, 18, 1},   {27, 28, 19}, {29, 29, 20}, {30, 32, 21}, {33, 43, 25},
                  {48, 64, 36}, {70, 84, 53}, {87, 87, 24}, {91, 91, 24}, {94, 99, 68}};
    for (const auto& range : ranges) {
        if (number < range.first || number > range.last) continue;
        const auto format = RenderFormat(range.render + number - range.first);
        // sRGB becomes its plain form: the table already sends 29 and 91 where 28 and 87 go, and
        // the block formats follow here.
        switch (format) {
        case RenderFormat::BC1_UNORM_SRGB: return RenderFormat::BC1_UNORM;
        case RenderFormat::BC2_UNORM_SRGB: return RenderFormat::BC2_UNORM;
        case RenderFormat::BC3_UNORM_SRGB: return RenderFormat::BC3_UNORM;
        case RenderFormat::BC7_UNORM_SRGB: return RenderFormat::BC7_UNORM;
        default: return isColor(format) ? format : RenderFormat::UNKNOWN;
        }
    }
    return RenderFormat::UNKNOWN;
}

std::optional<DdsDescription> decodeDdsHeader(std::span<const uint8_t> file) {
    constexpr uint32_t headerSize = 128, longHeaderSize = 148, isVolume = 0x200000, isCube = 0x200, hasDepth = 0x800000;
    // memcpy, as the file's bytes needn't be aligned for a uint32_t. The length has to be checked
    // before each use.
    const auto word = [&](size_t offset) {
        uint32_t value;
        std::memcpy(&value, &file[offset], sizeof value);
        return value;
    };
    // The length is tested first, or word(0) could read past a short file.
    if (file.size() < headerSize || word(0) != code("DDS ")) return std::nullopt;
    const uint32_t formatFlags = word(80), fourCC = word(84), caps2 = word(112);
    // Fields left at 0 count as 1, so a file that gives no number of mipmaps has just its main
    // image.
    DdsDescription result{.width = std::max(word(16), 1u),
                          .height = std::max(word(12), 1u),
                          .mipmaps = std::max(word(28), 1u),
                          .dataOffset = headerSize};
    uint32_t number;
    if (formatFlags & 4 && fourCC == code("DX10")) {
        constexpr uint32_t line = 2, volume = 4, cubeFlag = 4;
        // The fields from byte 128 on belong to the longer header, so this test precedes their
        // reading.
        if (file.size() < longHeaderSize) return std::nullopt;
        const uint32_t shape = word(132); // flat when it isn't told
        if (shape == line || shape == volume || word(136) & cubeFlag) return std::nullopt;
        number = word(128);
        result.dataOffset = longHeaderSize;
    } else {
        // Volumes and cube maps are more than one flat image and are turned down, as in the other
        // branch.
        if (caps2 & (isVolume | isCube) || word(8) & hasDepth) return std::nullopt;
        number = numberOfOldFormat(formatFlags, fourCC, word(88), {word(92), word(96), word(100), word(104)});
    }
    result.format = dxgiToRenderFormat(number);
    if (!isPossibleImage(result.format, result.width, result.height, result.mipmaps)) return std::nullopt;

    // All levels must lie within the file, or uploadDdsTexture would point past its end. BC1 at 8
    // by 8 with 4 levels needs 32 + 8 + 8 + 8 bytes after the header. isPossibleImage has bounded
    // the sides by now.
    uint64_t size = result.dataOffset;
    for (uint32_t i = 0; i < result.mipmaps; ++i)
        size += LevelSize(result.format, result.width, result.height, i).size();
    return size <= file.size() ? std::optional(result) : std::nullopt;
}

static std::unique_ptr<Texture> uploadDdsTexture(RenderWorker& worker, std::span<const uint8_t> file, bool inGame) {
    const std::optional<DdsDescription> image = decodeDdsHeader(file);
    if (!image) return nullptr;
    std::vector<ImageLevel> levels;
    // Levels follow each other without padding, largest first, so each pointer is the last one
    // plus that level's size.
    const uint8_t* next = &file[image->dataOffset];
    for (uint32_t i = 0; i < image->mipmaps; ++i) {
        const LevelSize level(image->format, image->width, image->height, i);
        levels.push_back({next, level.rowBytes});
        next += level.size();
    }
    return uploadImage(worker, image->format, image->width, image->height, levels, inGame);
}

static std::unique_ptr<Texture> uploadPngTexture(RenderWorker& worker, std::span<const uint8_t> file, bool inGame) {
    constexpr RenderFormat format = RenderFormat::R8G8B8A8_UNORM;
    const auto size = readImageSize(file); // first: a small file may announce gigabytes
    if (!size || std::max(size->width, size->height) > longestSide) return nullptr;
    // stb_image allocated the pixels, so its own function frees them. They must outlive
    // uploadImage, as level 0 points to them.
    std::unique_ptr<uint8_t, void (*)(void*)> pixels(nullptr, stbi_image_free);
    std::vector<std::vector<uint8_t>> smaller;
    std::vector<ImageLevel> levels;
    worker.calculate([&] {
        int width, height, channels;
        // The 4 asks for RGBA whatever the file holds, as halved steps by four bytes.
        // readImageSize has already refused files too long for an int.
        pixels.reset(stbi_load_from_memory(file.data(), int(file.size()), &width, &height, &channels, 4));
        if (!pixels) return;
        const auto sizeOf = [&](uint32_t level) { return LevelSize(format, size->width, size->height, level); };
        levels.push_back({pixels.get(), sizeOf(0).rowBytes});
        for (uint32_t i = 1; i < mostLevels(size->width, size->height); ++i) {
            // Each level is made from the one before. When smaller grows, its inner vectors move
            // but keep their storage, so the pointers in levels stay valid.
            smaller.push_back(halved(levels.back().texels, sizeOf(i - 1), sizeOf(i)));
            levels.push_back({smaller.back().data(), sizeOf(i).rowBytes});
        }
    });
    return pixels ? uploadImage(worker, format, size->width, size->height, levels, inGame) : nullptr;
}

static bool isDds(std::span<const uint8_t> file) {
    return file.size() >= 4 && std::memcmp(file.data(), "DDS ", 4) == 0;
}

std::unique_ptr<Texture> loadReplacementTexture(RenderWorker& worker, std::span<const uint8_t> file, bool inGame) {
    // What lacks the DDS mark is tried as PNG, the one format stb_image is built for here.
    return isDds(file) ? uploadDdsTexture(worker, file, inGame) : uploadPngTexture(worker, file, inGame);
}

std::optional<ImageSize> readImageSize(std::span<const uint8_t> file) {
    if (isDds(file)) {
        // Needs the whole file, not just the header, as decodeDdsHeader counts the bytes of all
        // levels; a file cut short has no size.
        const auto image = decodeDdsHeader(file);
        return image ? std::optional(ImageSize{image->width, image->height}) : std::nullopt;
    }
    int width = 0, height = 0, channels;
    // stb_image takes the length as an int, so the limit is tested before the cast.
    if (file.size() > INT32_MAX || !stbi_info_from_memory(file.data(), int(file.size()), &width, &height, &channels) ||
        width <= 0 || height <= 0)
        return std::nullopt;
    return ImageSize{uint32_t(width), uint32_t(height)};
}

} // namespace Ulvo

/*
 * Keeps account of the images in console memory and of the TMEM words loaded from them. Hashes of
 * an image's bytes reveal what the processor changed, which then becomes an upload operation or
 * gets the image listed for dropping. For a load, a byte range becomes a rectangle of an image,
 * and the loaded words are noted with that rectangle and a tile copy, so that a lookup by TMEM
 * address finds the copy. Words have to be forgotten before another load overwrites them, or the
 * lookup would return stale copies.
 */
#include "renderer/targets/resource_maps.hpp"

#include "renderer/common/console_memory.hpp"
#include "renderer/common/tile_descriptor.hpp"
#include "renderer/shaders/shader_library.hpp"

#include <algorithm>

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace Ulvo {

RamFramebuffer& ResourceMaps::getOrCreateFramebuffer(uint32_t address, uint8_t siz, uint32_t width, uint32_t height) {
    RamFramebuffer& image = framebufferMap[address];
    image.widthChanged = image.width != width;
    image.sizChanged = image.siz != siz;
    // Rows copied under another width or pixel size don't line up with the new layout. With the
    // same shape the height only grows within a frame: after 240 rows, a request for 200 still
    // gives 240.
    if (image.widthChanged || image.sizChanged) image.copiedRows = 0;
    else height = std::max(height, image.maxHeight);
    image.height = image.maxHeight = height;
    image.siz = siz;
    image.width = width;
    image.addressStart = address;
    image.addressEnd = address + imageBytes(width, height, siz);
    return image;
}

RamFramebuffer* ResourceMaps::lookupIntKeyEntry(uint32_t address) {
    const auto found = framebufferMap.find(address);
    return found == framebufferMap.end() ? nullptr : &found->second;
}

RamFramebuffer* ResourceMaps::findNewestOverlapping(uint32_t start, uint32_t end) {
    RamFramebuffer* newest = nullptr;
    for (auto& [address, image] : framebufferMap) {
        // A timestamp of 0 means that no draw is on record, so such an image can't be the newest.
        if (image.writeTimestamp == 0 || !image.range().overlaps(start, end)) continue;
        if (!newest || image.writeTimestamp >= newest->writeTimestamp) newest = &image;
    }
    return newest;
}

void ResourceMaps::markOverlapped(const RamFramebuffer& except, uint32_t start, uint32_t end) {
    for (auto& [address, image] : framebufferMap) {
        // The exception is recognised by its address in memory, so `except` has to be the map's
        // own entry; a copy of it would get the entry itself marked.
        if (&image != &except && image.range().overlaps(start, end)) image.overwritten = true;
    }
}

void ResourceMaps::eraseFramebuffers(std::span<const uint32_t> addresses) {
    for (const uint32_t address : addresses) framebufferMap.erase(address);
}

void ResourceMaps::forgetPixels(std::span<const uint32_t> addresses) {
    for (const uint32_t address : addresses) {
        RamFramebuffer* const image = lookupIntKeyEntry(address);
        // The new value is built from the old fields before it is assigned, and every field not
        // named here returns to its default. Keeping ramHash leaves detectCpuChanges() something
        // to compare with, while byteSize is raised to cover at least the whole image.
        if (!image) continue;
        *image = {.addressStart = image->addressStart,
                  .addressEnd = image->addressEnd,
                  .siz = image->siz,
                  .width = image->width,
                  .height = image->height,
                  .byteSize = std::max(image->byteSize, image->addressEnd - image->addressStart),
                  .ramHash = image->ramHash};
    }
}

void ResourceMaps::resetFrameStatistics() {
    forgetOldImages();
    for (auto& [address, image] : framebufferMap) {
        // With maxHeight at 0, the next getOrCreateFramebuffer() takes its height as given, so an
        // image can become lower from one frame to the next. Until then the 0 also tells
        // storeMemoryHashes() that the image wasn't requested in this frame.
        image.maxHeight = 0;
        image.countersAreOld = true;
    }
}

/// Every image costs time in every frame, and nothing tells when the game has no more use for one.
void ResourceMaps::forgetOldImages() {
    constexpr size_t maxImages = 256;
    if (framebufferMap.size() <= maxImages) return;
    std::vector<const RamFramebuffer*> images;
    for (const auto& [address, image] : framebufferMap) images.push_back(&image);
    // Puts the 256 images with the latest writes at the end, in no particular order. Of 300
    // images, the first 44 are then erased. Their addresses are collected first because erasing
    // invalidates the pointers.
    std::ranges::nth_element(images, images.end() - maxImages, {}, &RamFramebuffer::writeTimestamp);
    std::vector<uint32_t> old;
    for (size_t i = 0; i + maxImages < images.size(); ++i) old.push_back(images[i]->addressStart);
    eraseFramebuffers(old);
}

// From here on, copies last used in the previous frame can be handed out again by
// allocateTileCopy().
void ResourceMaps::beginFrame() { ++frameId; }

/// An image's first bytes in console memory; none when they don't lie there.
static std::span<const uint8_t> bytesOf(const RamFramebuffer& image, const uint8_t* memory, uint32_t count) {
    if (!isInConsoleMemory(image.addressStart, count)) return {};
    return {memory + image.addressStart, count};
}

// An image that doesn't lie in console memory is hashed as no bytes at all, so nothing is read out
// of bounds.
static uint64_t hashOf(const RamFramebuffer& image, const uint8_t* memory) {
    const std::span<const uint8_t> bytes = bytesOf(image, memory, image.byteSize);
    return XXH3_64bits(bytes.data(), bytes.size());
}

void ResourceMaps::snapshotFramebufferMemory(RamSnapshotStore& store, const uint8_t* memory, uint32_t key) const {
    for (const auto& [address, image] : framebufferMap) {
        const std::span<const uint8_t> bytes = bytesOf(image, memory, image.byteSize);
        if (!bytes.empty()) store.append(key, address, bytes.data(), uint32_t(bytes.size()));
    }
}

void ResourceMaps::detectCpuChanges(const uint8_t* memory, std::vector<RamFramebuffer*>& changed, bool store) {
    changed.clear();
    for (auto& [address, image] : framebufferMap) {
        const uint64_t hash = hashOf(image, memory);
        // Without `store` the old hash stays, so the next call reports the same change again. The
        // pointers in `changed` lead into the map and hold until their images are erased.
        if (hash == image.ramHash) continue;
        changed.push_back(&image);
        if (store) image.ramHash = hash;
    }
}

void ResourceMaps::storeMemoryHashes(const uint8_t* memory) {
    for (auto& [address, image] : framebufferMap) {
        // Images that weren't requested since the last resetFrameStatistics() keep their old hash,
        // so a change to them still shows up later.
        if (image.maxHeight != 0 && image.byteSize != 0) image.ramHash = hashOf(image, memory);
    }
}

void ResourceMaps::uploadChangedFramebuffers(RenderWorker* worker, std::span<RamFramebuffer* const> changed,
                                             FramebufferTexturePool& pool, const uint8_t* memory, bool discard,
                                             std::vector<FramebufferOperation>& operations,
                                             std::vector<uint32_t>& discarded, const ShaderLibrary& shaders) {
    for (RamFramebuffer* image : changed) {
        if (discard && image->writeTimestamp == 0) { // the GPU has nothing to keep
            discarded.push_back(image->addressStart);
            continue;
        }
        const std::span<const uint8_t> rows = bytesOf(*image, memory, image->addressEnd - image->addressStart);
        // Images with 4 bits per pixel aren't uploaded, nor are those that reach beyond console
        // memory.
        if (rows.empty() || image->siz == Size4Bit) continue;
        image->transfers.resetFrame(); // a game can paint an image for minutes without drawing into it
        FramebufferTexture& texture =
            pool.get(worker, image->format == FormatDepth, image->width, image->height, shaders.usesHDR);
        if (!texture.isValid()) continue;
        const uint32_t pixels =
            image->copyRowsToTexture(worker, texture, rows, 0, image->height, image->format, false, shaders);
        image->cpuChangedBytes += imageBytes(pixels, 1, image->siz);
        // The count adds up over calls, so many small changes can also reach the quarter. With a
        // byteSize of 153600 the image is dropped from 38400 bytes on. Its texture then goes
        // straight back to the pool, as no operation will refer to it; otherwise the operation
        // carries the texture's id.
        if (discard && image->cpuChangedBytes >= image->byteSize / 4) {
            discarded.push_back(image->addressStart);
            pool.release(texture.id);
        } else {
            operations.push_back(
                RamUploadOperation{image->addressStart, texture.id, image->siz, image->width, image->height});
        }
    }
}

std::optional<TileCopyRegion> ResourceMaps::makeTileCopyRegion(const RamFramebuffer& image, uint32_t start,
                                                               uint32_t end, uint32_t lineWidth, uint32_t rows) {
    const uint32_t rowBytes = image.imageRowBytes(image.width);
    // Bytes per pixel: siz 1, 2 and 3 give 1, 2 and 4. A siz of 0 gives 0, for pixels smaller than
    // a byte, which are turned away before anything is divided by it.
    const uint32_t pixelBytes = 1u << image.siz >> 1;
    if (rowBytes == 0 || pixelBytes == 0) return std::nullopt;

    if (start < image.addressStart) {
        // A load that begins above the image is moved down by whole rows, which keeps its column.
        // With rows of 640 bytes, a start 100 bytes before the image moves on by one row to offset
        // 540.
        const uint32_t missingRows = (image.addressStart - start + rowBytes - 1) / rowBytes;
        start += missingRows * rowBytes;
    }
    if (start >= image.addressEnd || end <= start) return std::nullopt;

    const uint32_t offset = start - image.addressStart;
    if (offset % pixelBytes != 0) return std::nullopt;
    // Rounded up, so a last row that the load covers only in part counts too.
    const uint32_t availableRows = (std::min(image.addressEnd, end) - image.addressStart + rowBytes - 1) / rowBytes;

    TileCopyRegion region{.address = image.addressStart,
                          .siz = image.siz,
                          .format = image.format,
                          .imageWidth = image.width,
                          .imageHeight = image.height};
    // With rows of 640 bytes and 2 bytes per pixel, offset 1300 lies 20 bytes into row 2, so top
    // is 2 and left is 10.
    const uint32_t inRow = offset % rowBytes;
    region.top = offset / rowBytes;
    region.left = inRow / pixelBytes;
    region.right = region.left + (lineWidth != 0 ? lineWidth : (rowBytes - inRow) / pixelBytes);
    if (rows == 0) {
        rows = std::max((end - start) / rowBytes, 1u);
        // Without a row count the bytes are taken as one continuous run. If that starts inside a
        // row and goes on for two rows or more, it isn't a rectangle.
        if (inRow != 0 && rows > 1) return std::nullopt;
    }
    region.bottom = region.top + rows;

    // The load may ask for more than the image or its own byte range holds, so both edges are cut
    // before the size is tested.
    region.right = std::min(region.right, image.width);
    region.bottom = std::min({region.bottom, image.height, availableRows});
    if (region.width() == 0 || region.height() == 0) return std::nullopt;
    region.lineWidth = lineWidth != 0 ? lineWidth : region.width();
    region.ditherMode = image.mostUsedDitherMode();
    return region;
}

uint64_t ResourceMaps::allocateTileCopy(uint32_t width, uint32_t height) {
    // Rounding up to multiples of 32 lets copies of similar size share textures: widths of 33 and
    // 64 both give 64.
    const uint32_t textureWidth = (width + 31) & ~31u, textureHeight = (height + 31) & ~31u;
    const auto isInTMEM = [this](uint64_t id) { // where it can be drawn from without another load
        return std::ranges::any_of(
            tmemRanges, [id](const TMEMRange& range) { return range.tileCopyId == id && range.region.width() > 0; });
    };
    uint64_t id = 0;
    TileCopy* copy = nullptr;
    for (auto& [key, candidate] : tileCopyMap) {
        // Without a match, `id` ends up as the highest key in use and the new copy gets the next
        // one. Ids thus start at 1, which leaves 0 to mean that nothing matched.
        id = std::max(id, key);
        if (candidate.lastUsedFrame != frameId && candidate.textureWidth == textureWidth &&
            candidate.textureHeight == textureHeight && !isInTMEM(key)) {
            copy = &candidate;
            id = key;
            break;
        }
    }
    if (!copy) copy = &tileCopyMap[++id];
    copy->id = id;
    copy->textureWidth = textureWidth;
    copy->textureHeight = textureHeight;
    copy->copyWidth = width;
    copy->copyHeight = height;
    // Keeps the copy from being handed out twice in one frame. The fields not set here, the
    // texture among them, still hold what the previous use left.
    copy->lastUsedFrame = frameId;
    return id;
}

// Colours of 32 bits are split between the halves of TMEM, so their loads wrap around at half its size.
constexpr uint32_t halfOfTMEM = 256;

std::span<TMEMRange> ResourceMaps::noteTMEMFromFramebuffer(uint32_t address, uint32_t tmem, uint32_t words,
                                                           uint32_t mask, bool bothHalves, bool fromCurrentFrame) {
    const size_t before = tmemRanges.size();
    for (uint32_t half = 0; half < (bothHalves ? 2 : 1) && words > 0; ++half) {
        const uint32_t base = half * halfOfTMEM, start = tmem & mask; // no tile starts in what wraps around
        // Words past the mask are left out: with a mask of 255, 10 words at 250 are noted as 250
        // to 256, and in the upper half as 506 to 512.
        tmemRanges.push_back({.start = base + start,
                              .end = base + std::min(start + words, mask + 1),
                              .region = {.address = address},
                              .fromCurrentFrame = fromCurrentFrame});
    }
    return std::span(tmemRanges).subspan(before);
}

void ResourceMaps::forgetTMEMRange(uint32_t tmem, uint32_t words, uint32_t mask) {
    const uint32_t size = mask + 1, start = tmem & mask;
    // The part that wraps around to the beginning, at most up to `start`, where the first part
    // takes over. For 10 words at 250 in a size of 256 it is 4, so 250 to 256 and 0 to 4 are
    // forgotten.
    const uint32_t wrapped = start + words > size ? std::min(words - (size - start), start) : 0;
    // A mask of half the TMEM stands for a load that writes both halves, so the same words go in
    // each.
    for (uint32_t half = 0; half < (size == halfOfTMEM ? 2 : 1); ++half) {
        const uint32_t base = half * halfOfTMEM;
        forgetTMEMWords(base + start, base + std::min(start + words, size));
        forgetTMEMWords(base, base + wrapped);
    }
}

void ResourceMaps::forgetTMEMWords(uint32_t start, uint32_t end) {
    if (start == end) return;
    // The count is taken beforehand because the loop appends pieces, which begin at `end` and need
    // no visit.
    const size_t count = tmemRanges.size();
    for (size_t i = 0; i < count; ++i) {
        TMEMRange& range = tmemRanges[i];
        if (range.start >= end || start >= range.end) continue;
        // What is left of it can't be sampled, but still tells that it came from this frame.
        range.region = {};
        // Forgetting 20 to 30 in a range from 0 to 100 leaves 0 to 20 and 30 to 100. The front
        // piece must be shortened before push_back(), which can move the vector's contents and
        // leave `range` dangling.
        if (range.start < start && range.end > end) {
            TMEMRange behind = range;
            behind.start = end;
            range.end = start;
            tmemRanges.push_back(behind);
        } else if (range.start < start) {
            range.end = start;
        } else {
            // A range that is covered completely becomes empty here and is erased below.
            range.start = std::min(end, range.end);
        }
    }
    std::erase_if(tmemRanges, [](const TMEMRange& range) { return range.start == range.end; });
}

TMEMLookupResult ResourceMaps::findTMEMTileCopy(uint32_t tmem, uint32_t lineWidth, uint8_t siz, uint8_t format) const {
    const bool isSplit = siz == Size32Bit && format == FormatRGBA;
    if (isSplit) tmem &= halfOfTMEM - 1;

    TMEMLookupResult result;
    const TMEMRange* found = nullptr;
    for (const TMEMRange& range : tmemRanges) {
        if (tmem < range.start || tmem >= range.end) continue;
        // Gathered from emptied ranges too, so a result without a copy can still say that the
        // words came from this frame.
        result.fromCurrentFrame |= range.fromCurrentFrame;
        if (range.region.width() == 0 || range.region.height() == 0) continue;
        found = &range;
        break;
    }
    if (!found || tmem != found->start) return result; // a copy is drawn from its first texel on

    const TileCopyRegion& region = found->region;
    const auto isDepthOrRGBA = [](uint8_t f) { return f == FormatRGBA || f == FormatDepth; };
    // Depth and RGBA of 16 bits pass for the same format, so reading one as the other needs no
    // reinterpretation by itself.
    const bool sameFormat = format == region.format || (siz == Size16Bit && region.siz == Size16Bit &&
                                                        isDepthOrRGBA(format) && isDepthOrRGBA(region.format));
    bool reinterpret = region.siz == Size8Bit || !sameFormat;

    // A line of the same bytes can be read as more small pixels or as fewer large ones.
    uint32_t width = region.width();
    // A region of siz 2 with 64 texels to a line matches a tile of siz 1 with 128, and its width
    // doubles. The next branch is the reverse and halves it. Any other difference in line or size
    // is no match.
    if (region.lineWidth < lineWidth && region.siz > siz && region.lineWidth << (region.siz - siz) == lineWidth) {
        width <<= region.siz - siz;
        reinterpret = true;
    } else if (region.lineWidth > lineWidth && region.siz < siz &&
               lineWidth << (siz - region.siz) == region.lineWidth) {
        width >>= siz - region.siz;
        reinterpret = true;
    } else if (region.lineWidth != lineWidth || region.siz != siz) {
        return result;
    }

    const auto isOtherHalf = [&](const TMEMRange& range) {
        return range.tileCopyId == found->tileCopyId && range.start <= found->start + halfOfTMEM &&
               range.end >= found->end + halfOfTMEM;
    };
    // The same copy must also cover the same words 256 higher: for 0 to 100 that is 256 to 356. If
    // a later load has replaced some of them, the colours are no longer complete.
    if (isSplit && std::ranges::none_of(tmemRanges, isOtherHalf)) return result;

    result.tileCopyId = found->tileCopyId;
    result.width = width;
    result.height = region.height();
    result.lineWidth = lineWidth;
    // Size and format are those of the copy's pixels, while the line width is the tile's, so the
    // caller knows what to convert from.
    result.siz = region.siz;
    result.format = region.format;
    result.reinterpret = reinterpret;
    return result;
}

} // namespace Ulvo

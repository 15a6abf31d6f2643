/*
 * Reads a file of small images, record by record: a header of numbers, the sizes and pitches of
 * the levels, the path, then each level's texels. Reader remembers when something was missing, so
 * that several fields can be read before one check. The levels found point into the file's bytes,
 * which have to outlive them.
 */
#include "renderer/textures/low_mip_cache.hpp"

#include <algorithm>
#include <cstring>

namespace Ulvo {

namespace {

/// Reads from the front of a file; false from the first time on that something isn't there.
struct Reader {
    std::span<const uint8_t> file;
    uint64_t place = 0;
    bool isWhole = true;

    std::span<const uint8_t> bytes(uint64_t size) {
        // The size is compared with what is left, since a sum could overflow. `place` is checked
        // first: padding can move it past the end, and the subtraction would wrap around.
        isWhole = isWhole && place <= file.size() && size <= file.size() - place;
        if (!isWhole) return {};
        place += size;
        return file.subspan(place - size, size);
    }
    uint32_t number() {
        uint32_t value = 0;
        if (const auto found = bytes(sizeof value); isWhole) std::memcpy(&value, found.data(), sizeof value);
        return value;
    }
};

} // namespace

std::optional<std::vector<LowMipImage>> readLowMipCache(std::span<const uint8_t> file) {
    constexpr uint32_t mark = 0x434D4F4C, newestVersion = 3, alignment = 512; // "LOMC"
    std::vector<LowMipImage> images;
    for (Reader reader{file}; reader.place < file.size();) {
        if (reader.number() != mark || reader.number() > newestVersion) return std::nullopt;
        LowMipImage image;
        image.width = reader.number(), image.height = reader.number();
        image.format = dxgiToRenderFormat(reader.number());
        const uint32_t count = reader.number(), pathSize = reader.number();
        // Checked before the vectors below are made, since their length comes from the file.
        if (!isPossibleImage(image.format, image.width, image.height, count)) return std::nullopt;
        std::vector<uint32_t> sizes(count), pitches(count);
        for (uint32_t& size : sizes) size = reader.number();
        for (uint32_t& pitch : pitches) pitch = reader.number();
        const auto path = reader.bytes(pathSize);
        image.path.assign(path.begin(), path.end());
        for (uint32_t i = 0; i < count; ++i) {
            // Texels begin at multiples of 512 from the start of the file: place 1000 moves on by
            // 24, and 1024 stays.
            reader.place += (alignment - reader.place % alignment) % alignment;
            const auto data = reader.bytes(sizes[i]);
            const LevelSize level(image.format, image.width, image.height, i);
            // The last row needs no padding: 4 rows of 200 bytes with a pitch of 256 need 968
            // bytes. A table or path that was cut short is noticed here too, as `isWhole` stays
            // false.
            if (!reader.isWhole || pitches[i] < level.rowBytes ||
                uint64_t(pitches[i]) * (level.rows - 1) + level.rowBytes > sizes[i])
                return std::nullopt;
            image.levels.push_back({data.data(), pitches[i]});
        }
        images.push_back(std::move(image));
    }
    return images;
}

} // namespace Ulvo

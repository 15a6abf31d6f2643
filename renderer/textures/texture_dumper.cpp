/*
 * Writes textures into a folder, each once: its texture memory, the console memory that it was
 * loaded from, descriptions as JSON, and a picture. start reads the folder's list, writeDump adds
 * files named by hash and new entries to the list, and writeList saves it when something was
 * added. stop saves the list too, so it has to run before the folder changes.
 */
#include "renderer/textures/texture_dumper.hpp"

#include "platform/files.hpp"
#include "platform/json.hpp"
#include "renderer/common/json_forms.hpp"
#include "renderer/textures/image_files.hpp"
#include "renderer/textures/texture_decoding.hpp"

#include <algorithm>
#include <cstdio>
#include <fstream>

using nlohmann::json;

namespace Ulvo {

namespace {

constexpr const char* listName = "ulvo.json";

void writeBytes(const std::filesystem::path& path, std::span<const uint8_t> bytes) {
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
}

void writeText(const std::filesystem::path& path, const json& json) {
    // Text that isn't valid UTF-8 has its bad bytes replaced; by default dump would throw.
    std::ofstream(path) << json.dump(4, ' ', false, json::error_handler_t::replace) << '\n';
}

json describe(const LoadOperation& load) {
    constexpr const char* types[]{"Tile", "Block", "TLUT"};
    // The remainder keeps the index inside the table whatever the type's number is.
    return {{"tile", load.tile}, {"type", types[uint32_t(load.type) % 3]}, {"texture", load.textureImage}};
}

/// A part of console memory that a load has read, row by row.
struct Region {
    uint32_t start, rowBytes, length;
};

/// `line` is that of the tile that the texture is read by: a block has no rows of its own.
Region regionOf(const LoadOperation& load, uint32_t line) {
    const TileDescriptor& tile = load.tile;
    const ImageDescriptor& image = load.textureImage;
    const uint32_t rowBytes =
        load.type == LoadOperationType::Block ? std::max(image.rowBytes(), 8 * line) : image.rowBytes();
    // Tile coordinates have two bits of fraction: a `uls` of 40 is texel 10, or 20 bytes with a
    // `siz` of 2.
    const uint32_t first = image.address + (uint32_t(tile.uls >> 2) << image.siz >> 1);
    if (load.type == LoadOperationType::Tile) {
        // The last row counts as well: `ult` 0 and `lrt` 124 make 32 rows. A tile that ends before
        // it starts has none, where the subtraction would wrap around.
        const uint32_t rows = tile.lrt >= tile.ult ? (tile.lrt >> 2) - (tile.ult >> 2) + 1 : 0;
        return {first + rowBytes * (tile.ult >> 2), rowBytes, rowBytes * rows};
    }
    if (load.type == LoadOperationType::Block) {
        const uint32_t texels = tile.lrs >= tile.uls ? tile.lrs - tile.uls : 0;
        // `texels` is one less than their number, so the word with the last one is added at the
        // end. With a `siz` of 2 a word has 4 texels: 1023 gives 255 words and one more, 2048
        // bytes. The limit of 3 keeps the shift from becoming negative.
        return {first + rowBytes * tile.ult, rowBytes, (texels >> (4 - std::min<uint32_t>(tile.siz, 3))) * 8 + 8};
    }
    // No length is known for other loads; writeDump then takes what the texture itself needs.
    return {first, rowBytes, 0};
}

/// The palette's colours, each of which takes a row of four bytes in the file as in the image.
Region paletteRegionOf(const LoadOperation& load) {
    const TileDescriptor& tile = load.tile;
    const ImageDescriptor& image = load.textureImage;
    const uint32_t rowBytes = image.rowBytes();
    // Taking the smaller value makes this 0 instead of wrapping when the tile ends before it
    // starts. Rows and columns are one less than their number: `uls` 0 and `lrs` 60 give 15
    // columns, and with one row 8 * 15 + 8 = 128 bytes.
    const uint32_t rows = (tile.lrt >> 2) - std::min(tile.lrt >> 2, tile.ult >> 2);
    const uint32_t columns = (tile.lrs >> 2) - std::min(tile.lrs >> 2, tile.uls >> 2);
    return {image.address + (uint32_t(tile.uls >> 2) << image.siz >> 1) + rowBytes * (tile.ult >> 2), rowBytes,
            rowBytes * rows + 8 * columns + 8};
}

void writeRegion(const std::filesystem::path& path, std::span<const uint8_t> memory, uint32_t start, uint32_t length) {
    // Addresses keep 24 bits. The start is limited to the memory's size first, so that the
    // subtraction for the length can't wrap around; a region wholly outside writes no file.
    start = std::min<uint32_t>(start & 0xFFFFFF, uint32_t(memory.size()));
    length = std::min<uint32_t>(length, uint32_t(memory.size()) - start);
    if (length > 0) writeBytes(path, memory.subspan(start, length));
}

} // namespace

void TextureDumper::start(const std::filesystem::path& into) {
    // Saves the earlier list into its own folder before either is replaced.
    stop();
    const auto text = platform::read_file(into / listName);
    try { // of textures that were dumped or painted over before
        list = text ? replacementDatabaseFromJson(platform::parse_json(*text)) : ReplacementDatabase();
        // Set only after the list was read. If reading throws, the folder stays empty as stop left
        // it, and the damaged list isn't overwritten.
        folder = into;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "There is a %s in %s that can't be read; nothing is dumped there. %s\n", listName,
                     into.c_str(), error.what());
    }
}

void TextureDumper::stop() {
    // Needs the folder, so it comes before that is cleared. The hashes are forgotten so that the
    // next folder gets its textures too.
    writeList();
    folder.clear();
    dumpedHashes.clear();
}

void TextureDumper::writeList() {
    // Reads the flag and resets it in one step, so the list is written only when entries were
    // added since the last time.
    if (!std::exchange(hasNewTextures, false)) return;
    const std::string text = replacementDatabaseToJson(list).dump(4, ' ', false, json::error_handler_t::replace) + '\n';
    platform::write_file(folder / listName, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

void TextureDumper::writeDump(uint64_t hash, const TileDescriptor& tile, uint32_t width, uint32_t height, uint32_t tlut,
                              const Console& console) {
    constexpr uint32_t longestSide = 4096;
    // The limit on the sides also keeps the products of sizes below within 32 bits: 4096 * 4096 *
    // 4 is 2^26.
    if (!isActive() || width == 0 || height == 0 || width > longestSide || height > longestSide) return;
    if (!dumpedHashes.insert(hash).second) return;
    const std::string name = formatTextureHash(hash);
    const auto path = [&](const char* suffix) {
        return folder / (name + ".v" + std::to_string(currentTextureHashVersion) + suffix);
    };

    writeBytes(path(".tmem"), console.tmem);
    // Loads are kept by the word of texture memory that they filled, of which there are 512.
    const LoadOperation& load = console.loads[tile.tmem % 512];
    const Region region = regionOf(load, tile.line);
    // The load may cover less than the texture reads, so the larger length counts: 32 by 32 texels
    // with a `siz` of 2 need 2048 bytes, or more when the rows in memory are longer.
    const uint32_t needed = std::max(region.rowBytes, width << tile.siz >> 1) * height;
    if (const uint32_t length = std::max(region.length, needed)) {
        writeRegion(path(".rice.rdram"), console.memory, region.start, length);
        writeText(path(".rice.json"), describe(load));
    }
    if (tlut) {
        // Palettes begin at word 256, and each one for 4-bit texels takes 16 words: palette 2 is
        // at word 288.
        const LoadOperation& palette = console.loads[(256 + (tile.siz == Size4Bit ? 16 * tile.palette : 0)) % 512];
        const Region colors = paletteRegionOf(palette);
        writeRegion(path(".rice.palette.rdram"), console.memory, colors.start, colors.length);
        writeText(path(".rice.palette.json"), describe(palette));
    }
    writeText(path(".tile.json"), {{"tile", tile},
                                   {"width", width},
                                   {"height", height},
                                   {"tlut", tlut == 0xC000   ? "IA16"
                                            : tlut == 0x8000 ? "RGBA16"
                                                             : "None"}});

    // What was painted over stays.
    std::error_code error;
    // With `error` passed, a failed check counts as no picture instead of throwing.
    if (const auto picture = path(".png"); !std::filesystem::exists(picture, error))
        writeBytes(picture, encodePng(decodeTexture(console.tmem, tile, width, height, tlut), width, height));
    // Entries that the list had from the start are kept as they are and don't cause it to be
    // written again.
    if (list.getReplacement(hash).hashes.ulvo.empty()) {
        list.addReplacement({.hashes = {.ulvo = name}});
        hasNewTextures = true;
    }
}

} // namespace Ulvo

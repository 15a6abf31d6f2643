/*
 * Tests the decoding of texture memory into RGBA pixels, and the folder that a TextureDumper
 * leaves behind. The decoding test lays out one row of bytes so that each case finds its texel in
 * both the first and the second row. The dumper goes through several sessions in one temporary
 * folder: a dump before any start, dumps after the first and second start, and a start on a broken
 * list. Its steps build on one another, so their order counts.
 */
#include "renderer/textures/texture_dumper.hpp"
#include "platform/json.hpp"
#include "renderer/common/file_system.hpp"
#include "renderer/textures/texture_decoding.hpp"

#include <gtest/gtest.h>

#include <fstream>

using namespace Ulvo;

namespace {

using Pixels = std::vector<uint8_t>;

// A missing file reads as an empty string, so a comparison fails instead of something being
// thrown.
std::string read(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

} // namespace

TEST(TextureDecoding, KnowsEachFormat) {
    std::array<uint8_t, tmemSize> tmem{};
    const uint8_t bytes[]{0x12, 0xF3, 0xF8, 0x01, 0x00, 0x3F, 0xAB, 0xCD};
    std::copy(std::begin(bytes), std::end(bytes), tmem.begin()); // the first row
    std::copy(bytes + 4, std::end(bytes), tmem.begin() + 8);     // the second one, its halves exchanged
    std::copy(bytes, bytes + 4, tmem.begin() + 12);
    std::copy(std::begin(bytes), std::end(bytes), tmem.begin() + 2048); // blue and alpha, or colours 0 of a palette
    std::copy(bytes, bytes + 4, tmem.begin() + 2048 + 12);
    // This is colour 1 of palette 1: with 16 colours to a palette and 8 bytes to a colour, it lies
    // at 2048 + 8 * 17 = 2184. Its value 0xF801 is an opaque red.
    tmem[2048 + 8 * (16 + 1)] = 0xF8, tmem[2048 + 8 * (16 + 1) + 1] = 0x01;

    // The texels follow from the bytes above. IA of 4 bits at x = 3 reads the nibble 3: intensity
    // 001 is repeated to 0x24, and opacity 1 becomes 0xFF. CI of 4 bits gets index 1 from 0x12.
    // RGBA of 32 bits has red and green in the lower half of the memory, blue and alpha in the
    // upper one.
    const struct {
        uint8_t fmt, siz, palette;
        uint32_t tlut, x;
        Pixels texel; // in both rows
    } cases[]{{FormatRGBA, Size16Bit, 0, 0, 1, {255, 0, 0, 255}},
              {FormatRGBA, Size16Bit, 0, 0, 2, {0, 0, 255, 255}},
              {FormatRGBA, Size32Bit, 0, 0, 0, {0x12, 0xF3, 0x12, 0xF3}},
              {FormatIA, Size16Bit, 0, 0, 0, {0x12, 0x12, 0x12, 0xF3}},
              {FormatIA, Size8Bit, 0, 0, 0, {0x11, 0x11, 0x11, 0x22}},
              {FormatIA, Size4Bit, 0, 0, 3, {0x24, 0x24, 0x24, 0xFF}},
              {FormatI, Size8Bit, 0, 0, 1, {0xF3, 0xF3, 0xF3, 0xF3}},
              {FormatI, Size4Bit, 0, 0, 1, {0x22, 0x22, 0x22, 0x22}},
              {FormatYUV, Size16Bit, 0, 0, 1, {0, 0, 0, 255}}, // nobody decodes it
              {FormatRGBA, Size8Bit, 0, 0x4000, 1, {0, 0, 0, 255}},
              {FormatCI, Size4Bit, 1, 0x8000, 0, {255, 0, 0, 255}},
              {FormatCI, Size8Bit, 0, 0xC000, 4, {0x12, 0x12, 0x12, 0xF3}}};
    for (const auto& [fmt, siz, palette, tlut, x, texel] : cases) {
        const TileDescriptor tile{.fmt = fmt, .siz = siz, .line = 1, .palette = palette};
        const Pixels pixels = decodeTexture(tmem, tile, 5, 2, tlut);
        ASSERT_EQ(pixels.size(), 5u * 2 * 4);
        for (const uint32_t row : {0, 1}) {
            const auto first = pixels.begin() + (row * 5 + x) * 4;
            EXPECT_EQ(Pixels(first, first + 4), texel)
                << "format " << int(fmt) << " size " << int(siz) << " row " << row;
        }
    }
}

TEST(TextureDumper, LeavesAPackThatCanBePaintedOver) {
    const auto folder = std::filesystem::path(testing::TempDir()) / "dumped_textures";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    std::array<uint8_t, tmemSize> tmem{};
    std::array<LoadOperation, 512> loads{};
    // A load is found under the tmem address of the tile sampled. Its corners are in quarters of a
    // texel, so it starts at column 1 of row 1. With 8 * 2 = 16 bytes per row, that is address 64
    // + 16 + 2 = 82.
    loads[0] = {.tile = {.siz = Size16Bit, .uls = 4, .ult = 4, .lrs = 12, .lrt = 8},
                .textureImage = {.address = 64, .siz = Size16Bit, .width = 8}};
    // For a block, the rows are those of the tile sampled: line = 2 makes 16 bytes, so ult = 1
    // leads to 32 + 16 = 48. The image's own width would give 32 + 8 = 40.
    loads[7] = {.type = LoadOperationType::Block,
                .tile = {.siz = Size16Bit, .ult = 1, .lrs = 7},
                .textureImage = {.address = 32, .siz = Size16Bit, .width = 4}};
    std::vector<uint8_t> memory(256);
    for (size_t i = 0; i < memory.size(); ++i) memory[i] = uint8_t(i);
    const TileDescriptor tile{.siz = Size16Bit, .line = 1};
    // Refers to the arrays rather than copying them, so that a later change to loads shows in the
    // next dump.
    const auto dump = [&](TextureDumper& dumper, uint64_t hash, const TileDescriptor& sampled) {
        dumper.writeDump(hash, sampled, 4, 2, 0, {tmem, loads, memory});
    };
    TextureDumper dumper;
    dump(dumper, 1, tile);
    EXPECT_TRUE(std::filesystem::is_empty(folder)) << "nobody asked for it";
    dumper.start(folder);
    dump(dumper, 0x1F, tile);
    dumper.writeList();
    const std::string name = "000000000000001f.v5";
    EXPECT_EQ(read(folder / (name + ".tmem")).size(), tmemSize);
    // Two rows of 16 bytes: the image's full width is kept, although only 4 texels of a row are
    // sampled.
    EXPECT_EQ(read(folder / (name + ".rice.rdram")), std::string(memory.begin() + 82, memory.begin() + 82 + 32));
    EXPECT_EQ(nlohmann::json::parse(read(folder / (name + ".tile.json")))["tlut"], "None");
    dump(dumper, 0x3F, {.siz = Size16Bit, .line = 2, .tmem = 7});
    EXPECT_EQ(read(folder / "000000000000003f.v5.rice.rdram"), std::string(memory.begin() + 48, memory.begin() + 80))
        << "of a block, with the texture's rows";

    // The temporary stream closes with this statement, so the file is complete before the dumper
    // starts. The second dump of 0x1F must not replace it.
    std::ofstream(folder / (name + ".png")) << "painted";
    dumper.start(folder); // once more
    dump(dumper, 0x1F, tile);
    // Where loads lie beyond the memory, or make no sense, there is nothing to write.
    loads[5].textureImage = {.address = 0xFFFFFF, .siz = Size32Bit, .width = 0xFFF};
    dump(dumper, 0x2F, {.siz = Size16Bit, .line = 1, .tmem = 5});
    dumper.stop();
    EXPECT_EQ(read(folder / (name + ".png")), "painted");
    EXPECT_FALSE(std::filesystem::exists(folder / "000000000000002f.v5.rice.rdram"));

    const auto list = replacementDatabaseFromJson(nlohmann::json::parse(read(folder / "ulvo.json")));
    // 0x1F counts once though it was dumped twice, 0x3F came after writeList and isn't lost, and
    // 0x2F is listed even without its memory.
    EXPECT_EQ(list.textures.size(), 3u);
    const auto found = list.resolvePaths(FileSystemDirectory(folder), 0);
    ASSERT_TRUE(found.contains(0x1F));
    EXPECT_EQ(found.at(0x1F).relativePath, name + ".png");

    std::ofstream(folder / "ulvo.json") << "{";
    testing::internal::CaptureStderr();
    // A list that can't be parsed has to survive: the dumper stays inactive and complains on
    // stderr instead of writing a new list over it.
    dumper.start(folder);
    EXPECT_FALSE(dumper.isActive());
    EXPECT_NE(testing::internal::GetCapturedStderr(), "");
    EXPECT_EQ(read(folder / "ulvo.json"), "{");
}

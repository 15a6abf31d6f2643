/*
 * Checks how images in console memory are tracked by address, and how ranges of TMEM remember
 * which image was loaded into them, with plain buffers and no GPU. The image tests create entries
 * with getOrCreateFramebuffer and change them through the returned reference, so they rely on
 * entries staying in place while others are added or erased. Hash tests follow a fixed order: take
 * a baseline, change a byte, then ask what changed. The TMEM tests load through a fixture that
 * forgets the target words before it notes the new ranges, then look words up again.
 */
#include "renderer/targets/resource_maps.hpp"

#include <set>

using namespace Ulvo;

TEST(ResourceMaps, ImagesGrowWithinAFrame) {
    ResourceMaps maps;
    maps.getOrCreateFramebuffer(0x1000, 2, 320, 120).copiedRows = 120;
    // The same address, size and width give the same entry. It grows to 240 rows and keeps the 120
    // rows already copied, because the layout of a row hasn't changed.
    RamFramebuffer& image = maps.getOrCreateFramebuffer(0x1000, 2, 320, 240);
    EXPECT_EQ(image.height, 240u);
    EXPECT_EQ(image.addressEnd, 0x1000u + 320 * 2 * 240);
    EXPECT_EQ(image.copiedRows, 120u);
    EXPECT_FALSE(image.widthChanged);

    // Within a frame a lower request doesn't shrink the image. After resetFrameStatistics the next
    // request sets the height afresh, so 10 then replaces 240.
    EXPECT_EQ(maps.getOrCreateFramebuffer(0x1000, 2, 320, 10).height, 240u);
    maps.resetFrameStatistics();
    EXPECT_EQ(maps.getOrCreateFramebuffer(0x1000, 2, 320, 10).height, 10u);

    // A new width moves every row after the first, so what was copied no longer fits: copiedRows
    // falls to 0 and the height is 5 rather than the larger 10 of the same frame.
    maps.getOrCreateFramebuffer(0x1000, 2, 64, 5);
    EXPECT_TRUE(image.widthChanged);
    EXPECT_FALSE(image.sizChanged);
    EXPECT_EQ(image.height, 5u);
    EXPECT_EQ(image.copiedRows, 0u);
}

TEST(ResourceMaps, FindsTheImageWrittenLast) {
    ResourceMaps maps;
    RamFramebuffer& first = maps.getOrCreateFramebuffer(0x1000, 2, 16, 16); // up to 0x1200
    // 16 by 16 pixels of 2 bytes are 0x200 bytes, so this image ends at 0x1300 and shares 0x1100
    // to 0x1200 with the first.
    RamFramebuffer& second = maps.getOrCreateFramebuffer(0x1100, 2, 16, 16);
    first.writeTimestamp = maps.nextWriteTimestamp();
    EXPECT_EQ(first.writeTimestamp, 1u);
    // Both images cover these addresses, but only the first has been given a timestamp.
    EXPECT_EQ(maps.findNewestOverlapping(0x1180, 0x1190), &first);
    second.writeTimestamp = maps.nextWriteTimestamp();
    EXPECT_EQ(maps.findNewestOverlapping(0x1180, 0x1190), &second);
    // Ends are exclusive: a range up to 0x1100 doesn't touch the second image, and one up to
    // 0x1000 touches neither.
    EXPECT_EQ(maps.findNewestOverlapping(0x10F0, 0x1100), &first);
    EXPECT_EQ(maps.findNewestOverlapping(0x0F00, 0x1000), nullptr);

    // The image passed in overlaps its own range too, and must be left out of the marking.
    maps.markOverlapped(second, second.addressStart, second.addressEnd);
    EXPECT_TRUE(first.overwritten);
    EXPECT_FALSE(second.overwritten);

    // No image starts at 0x5000, and erasing it has to be harmless. The reference to the first
    // image must not be used after this call.
    const uint32_t gone[] = {0x1000, 0x5000};
    maps.eraseFramebuffers(gone);
    EXPECT_EQ(maps.lookupIntKeyEntry(0x1000), nullptr);
    EXPECT_EQ(maps.lookupIntKeyEntry(0x1100), &second);
}

TEST(ResourceMaps, NoticesWhatTheProcessorWrites) {
    std::vector<uint8_t> memory(0x4000);
    ResourceMaps maps;
    std::vector<RamFramebuffer*> changed;
    // byteSize sets how much of each image is watched. Here it is 16 * 16 * 2, so the images end
    // before 0x1200 and 0x2200.
    for (const uint32_t address : {0x1000, 0x2000}) maps.getOrCreateFramebuffer(address, 2, 16, 16).byteSize = 512;
    // Without this baseline the first detection would report both images as changed.
    maps.storeMemoryHashes(memory.data());
    maps.detectCpuChanges(memory.data(), changed, true);
    EXPECT_TRUE(changed.empty());

    // The last byte of the first image, at 0x1000 + 511.
    memory[0x11FF] = 1;
    memory[0x2200] = 1; // behind the image
    // With false the new hash isn't kept, so the next call reports the same change again. That
    // call passes true and keeps it, and the third finds nothing. The list is refilled on each
    // call, which is why its size stays 1.
    maps.detectCpuChanges(memory.data(), changed, false);
    ASSERT_EQ(changed, std::vector{maps.lookupIntKeyEntry(0x1000)});
    maps.detectCpuChanges(memory.data(), changed, true);
    EXPECT_EQ(changed.size(), 1u);
    maps.detectCpuChanges(memory.data(), changed, true);
    EXPECT_TRUE(changed.empty());

    // Snapshots keep what was there.
    RamSnapshotStore store;
    maps.snapshotFramebufferMemory(store, memory.data(), 3);
    memory[0x11FF] = 2;
    maps.snapshotFramebufferMemory(store, memory.data(), 5);
    // A lookup gives the newest snapshot that isn't later than the time asked for: none for 2, the
    // one of 3 for 4, and the one of 5 for 9. Offset 511 is address 0x11FF. The address has to be
    // the start of a snapshot, so 0x1002 finds nothing.
    EXPECT_EQ(store.find(2, 0x1000), nullptr);
    EXPECT_EQ(store.data(*store.find(4, 0x1000))[511], 1);
    EXPECT_EQ(store.data(*store.find(9, 0x1000))[511], 2);
    EXPECT_EQ(store.find(9, 0x1002), nullptr);
    store.reset();
    EXPECT_EQ(store.find(9, 0x1000), nullptr);
}

/// What the processor painted over comes back whole, however little of it is drawn next.
TEST(ResourceMaps, KeepTheShapeOfImagesWhosePixelsTheyForget) {
    const std::vector<uint8_t> memory(0x4000, 7);
    ResourceMaps maps;
    RamFramebuffer& image = maps.getOrCreateFramebuffer(0x1000, 2, 16, 16);
    image.byteSize = 512;
    image.copiedRows = 16;
    image.writeTimestamp = maps.nextWriteTimestamp();
    std::vector<RamFramebuffer*> changed;
    // Keeps the hash of the current bytes, so that the detection after forgetPixels has something
    // to compare with.
    maps.detectCpuChanges(memory.data(), changed, true);
    const uint32_t painted[] = {0x1000, 0x5000};
    maps.forgetPixels(painted);

    EXPECT_EQ(maps.findNewestOverlapping(0x1000, 0x1200), nullptr) << "loads read the console's memory";
    maps.detectCpuChanges(memory.data(), changed, true);
    EXPECT_TRUE(changed.empty());
    maps.resetFrameStatistics();
    // The entry still knows its width of 16, so drawing it again doesn't count as a change of
    // width, while its copied rows are gone.
    EXPECT_FALSE(maps.getOrCreateFramebuffer(0x1000, 2, 16, 4).widthChanged);
    EXPECT_EQ(image.copiedRows, 0u);
    RamSnapshotStore store;
    // Only 4 rows, or 128 bytes, were asked for in this frame, yet the snapshot covers all 512
    // bytes of byteSize.
    maps.snapshotFramebufferMemory(store, memory.data(), 0);
    EXPECT_EQ(store.find(0, 0x1000)->length, 512u);
}

TEST(ResourceMaps, LoadsReadRectanglesOfImages) {
    RamFramebuffer image; // 32 by 8 pixels of 2 bytes
    image.siz = 2;
    image.width = 32;
    image.height = 8;
    image.addressStart = 0x1000;
    image.addressEnd = 0x1200;
    // Modes 1 and 2 tie with 4 draws each. The lower one is expected for every region below.
    image.drawCounters = {1, 4, 4, 0};

    // A row is 64 bytes. The tile at 0x1048 starts 72 bytes in, which is row 1 and pixel 4, so 16
    // pixels by 3 rows reach to 20 and 4. Tiles that pass an edge are clipped: 24 + 16 becomes 32,
    // but the line width stays 16.
    struct {
        const char* name;
        // With lineWidth and rows at 0 the shape follows from the bytes alone. 0x1008 to 0x1018
        // stays within one row and gives the rest of that row, 28 pixels. 0x1008 to 0x10C8 spans
        // several rows from pixel 4, which no rectangle describes. A start in front of the image
        // works only by whole rows: 0x80 bytes are two, 0xA0 two and a half.
        uint32_t start, end, lineWidth, rows;
        std::optional<std::array<uint32_t, 5>> region; // left, top, right, bottom, line width
    } const cases[] = {
        {"the whole image", 0x1000, 0x1200, 0, 0, {{0, 0, 32, 8, 32}}},
        {"a tile", 0x1048, 0x10E8, 16, 3, {{4, 1, 20, 4, 16}}},
        {"a tile past the right edge", 0x1030, 0x1200, 16, 2, {{24, 0, 32, 2, 16}}},
        {"a tile past the last row", 0x11C0, 0x1300, 8, 4, {{0, 7, 8, 8, 8}}},
        {"part of a row", 0x1008, 0x1018, 0, 0, {{4, 0, 32, 1, 28}}},
        {"several rows from the middle of one", 0x1008, 0x10C8, 0, 0, {}},
        {"starts two rows and a half in front", 0x0F60, 0x1200, 0, 0, {}},
        {"starts two rows in front", 0x0F80, 0x1200, 0, 0, {{0, 0, 32, 8, 32}}},
        {"half a pixel off", 0x1001, 0x1200, 0, 0, {}},
        {"behind the image", 0x1200, 0x1300, 0, 0, {}},
        {"nothing", 0x1000, 0x1000, 0, 0, {}},
    };
    for (const auto& c : cases) {
        const auto region = ResourceMaps::makeTileCopyRegion(image, c.start, c.end, c.lineWidth, c.rows);
        ASSERT_EQ(region.has_value(), c.region.has_value()) << c.name;
        if (!region) continue;
        // The extra parentheses keep the macro from splitting its argument at the commas inside
        // the braces.
        EXPECT_EQ((std::array{region->left, region->top, region->right, region->bottom, region->lineWidth}), *c.region)
            << c.name;
        EXPECT_EQ(region->ditherMode, 1u);
    }
    image.siz = 0;
    EXPECT_FALSE(ResourceMaps::makeTileCopyRegion(image, 0x1000, 0x1200, 0, 0));
}

TEST(ResourceMaps, TileCopiesServeAgainInALaterFrame) {
    ResourceMaps maps;
    maps.beginFrame();
    EXPECT_EQ(maps.allocateTileCopy(20, 20), 1u);
    EXPECT_EQ(maps.allocateTileCopy(20, 20), 2u);
    maps.beginFrame();
    // Copies 1 and 2 are free again but too narrow for 40 pixels.
    EXPECT_EQ(maps.allocateTileCopy(40, 20), 3u);
    // Both free copies serve, in either order, although they were asked for as 20 by 20. They must
    // therefore have been made at least 32 wide and 30 high.
    const std::set<uint64_t> again{maps.allocateTileCopy(32, 1), maps.allocateTileCopy(30, 30)};
    EXPECT_EQ(again, (std::set<uint64_t>{1, 2}));
    EXPECT_EQ(maps.allocateTileCopy(20, 20), 4u);
}

namespace {

class TMEMMap : public testing::Test {
protected:
    /// Loads a part of an image as a tile whose copy has this id.
    void load(uint32_t tmem, uint32_t words, uint64_t id, TileCopyRegion region, bool split = false) {
        // TMEM has 512 words. A split load addresses 256 of them and puts its data into both
        // halves, so its addresses wrap at 256.
        const uint32_t mask = split ? 0xFF : 0x1FF;
        maps.forgetTMEMRange(tmem, words, mask);
        // One load can give several ranges, and each needs the region and the id. An id of 9
        // stands for a copy drawn in the current frame throughout these tests.
        for (TMEMRange& range : maps.noteTMEMFromFramebuffer(0x1000, tmem, words, mask, split, id == 9)) {
            range.region = region;
            range.tileCopyId = id;
        }
    }
    uint64_t idAt(uint32_t tmem) { return maps.findTMEMTileCopy(tmem, 32, 2, 0).tileCopyId; }

    // 32 pixels of 2 bytes fill 8 words, so the 8 rows fill the 64 words that most loads below
    // use.
    const TileCopyRegion region{.address = 0x1000, .siz = 2, .right = 32, .bottom = 8, .lineWidth = 32};
    ResourceMaps maps;
};

} // namespace

TEST_F(TMEMMap, LaterLoadsCutIntoEarlierOnes) {
    // The four loads fill words 0 to 255. Touching any part of a load is enough to lose its copy:
    // words 100 to 159 cost the loads at 64 and 128. 96 words from 480 wrap around to 0 to 63 and
    // cost the load at 0, while zero words cost nothing.
    struct {
        uint32_t tmem, words;
        std::set<uint32_t> remembered; // of the loads at 0, 64, 128 and 192, where words 0, 64 ... are asked for
    } const cases[] = {
        {64, 64, {0, 128, 192}},      {80, 16, {0, 128, 192}},   {100, 60, {0, 192}},        {32, 200, {}},
        {256, 64, {0, 64, 128, 192}}, {480, 96, {64, 128, 192}}, {64, 0, {0, 64, 128, 192}},
    };
    for (const auto& c : cases) {
        maps.tmemRanges.clear();
        for (uint32_t i = 0; i < 4; ++i) load(i * 64, 64, i + 1, region);
        maps.forgetTMEMRange(c.tmem, c.words, 0x1FF);
        std::set<uint32_t> remembered;
        for (uint32_t i = 0; i < 4; ++i) {
            if (idAt(i * 64) == i + 1) remembered.insert(i * 64);
        }
        EXPECT_EQ(remembered, c.remembered) << c.tmem << ", " << c.words;
        // What remains of a cut load must not be empty or reach into the forgotten words.
        // Forgetting 80 to 95 can leave no more than 64 to 79 and 96 to 127 of the load at 64.
        for (const TMEMRange& range : maps.tmemRanges) {
            EXPECT_LT(range.start, range.end);
            EXPECT_TRUE(range.end <= c.tmem || range.start >= c.tmem + c.words) << c.tmem;
        }
    }
}

TEST_F(TMEMMap, LoadsThatWrapAroundLeaveNothingBehind) {
    for (int i = 0; i < 10; ++i) {
        // This covers words 480 to 511 and 0 to 31. The split load after it covers 200 to 255 and
        // 0 to 43 in each half, hence all of these, so repeating the pair must not pile up ranges.
        load(480, 64, 1, region);
        load(200, 100, 2, region, true);
    }
    EXPECT_EQ(maps.tmemRanges.size(), 2u) << "one in each half";
}

TEST_F(TMEMMap, SplitColoursNeedBothHalves) {
    TileCopyRegion colors = region;
    colors.siz = 3;
    load(0, 64, 1, colors, true);
    EXPECT_EQ(maps.findTMEMTileCopy(0, 32, 3, 0).tileCopyId, 1u);
    // Damages only the upper half. The lookup at word 0 has to notice, because each 32-bit pixel
    // is spread over both halves.
    maps.forgetTMEMRange(256 + 10, 4, 0x1FF);
    EXPECT_EQ(maps.findTMEMTileCopy(0, 32, 3, 0).tileCopyId, 0u);

    load(0, 64, 2, colors, true);
    maps.forgetTMEMRange(0, 64, 0xFF);
    EXPECT_TRUE(maps.tmemRanges.empty()) << "a split load overwrites both halves";
}

TEST_F(TMEMMap, RemembersWhatWasDrawnInThisFrame) {
    load(0, 64, 9, region);
    EXPECT_TRUE(maps.findTMEMTileCopy(5, 32, 2, 0).fromCurrentFrame);
    // Word 5 lies in the part that is left, so it still reports the current frame, though the copy
    // is no longer whole. Word 40 lies in the part that was forgotten.
    maps.forgetTMEMRange(32, 32, 0x1FF);
    const TMEMLookupResult cut = maps.findTMEMTileCopy(5, 32, 2, 0);
    EXPECT_EQ(cut.tileCopyId, 0u);
    EXPECT_TRUE(cut.fromCurrentFrame);
    EXPECT_FALSE(maps.findTMEMTileCopy(40, 32, 2, 0).fromCurrentFrame);
}

TEST_F(TMEMMap, TilesThatStartInsideALoadDontShowItsFirstRows) {
    load(64, 64, 9, region);
    EXPECT_EQ(idAt(64), 9u);
    // Word 72 is one row into the load. The copy begins with the row before, so it can't stand for
    // this tile, but the lookup still tells that the words come from the current frame.
    EXPECT_EQ(idAt(72), 0u);
    EXPECT_TRUE(maps.findTMEMTileCopy(72, 32, 2, 0).fromCurrentFrame);
}

TEST_F(TMEMMap, TilesCanReadAnotherFormat) {
    struct {
        const char* name;
        uint8_t copySiz, copyFormat, siz, format;
        // A tile matches when its line has as many bytes as that of the copy. 32 pixels of 2 bytes
        // are 64 bytes, which is also 64 pixels of 1 byte, 128 of half a byte or 16 of 4 bytes. 48
        // pixels of 1 byte are only 48 and don't match.
        uint32_t lineWidth, width; // 0: no match
        bool reinterpret;
    } const cases[] = {
        {"the same", 2, 0, 2, 0, 32, 32, false},
        {"depths as colours", 2, 5, 2, 0, 32, 32, false},
        {"another format", 2, 0, 2, 3, 32, 32, true},
        {"bytes are always converted", 1, 4, 1, 4, 32, 32, true},
        {"twice as many pixels of half the size", 2, 0, 1, 4, 64, 64, true},
        {"four times as many", 2, 0, 0, 4, 128, 128, true},
        {"half as many of twice the size", 2, 0, 3, 4, 16, 16, true},
        {"other lines", 2, 0, 2, 0, 16, 0, false},
        {"lines that aren't the same bytes", 2, 0, 1, 4, 48, 0, false},
        {"the same line width with other pixels", 2, 0, 1, 4, 32, 0, false},
    };
    for (const auto& c : cases) {
        maps.tmemRanges.clear();
        TileCopyRegion copied = region;
        copied.siz = c.copySiz;
        copied.format = c.copyFormat;
        load(0, 64, 1, copied);
        const TMEMLookupResult found = maps.findTMEMTileCopy(0, c.lineWidth, c.siz, c.format);
        EXPECT_EQ(found.tileCopyId, c.width == 0 ? 0u : 1u) << c.name;
        EXPECT_EQ(found.width, c.width) << c.name;
        EXPECT_EQ(found.reinterpret, c.reinterpret) << c.name;
    }
}

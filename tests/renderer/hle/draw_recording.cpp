/*
 * Drives the RDP and the state mostly by direct calls and checks what a frame's recording then
 * holds: draw calls, loads, tiles, framebuffer pairs, markers and remembered images. A draw stays
 * pending until it is flushed, so tests that read finished draw calls flush first, mostly through
 * endPair(). Tiles can be read straight after texRect, but their texture references are read after
 * resolvePairTextures. The images, scissor and combiner of the fixture apply until a test replaces
 * them.
 */
#include "fake_console.hpp"

using namespace Ulvo;

namespace {

constexpr uint32_t colorAddress = 0x100000, depthAddress = 0x200000;
constexpr uint64_t usesTexel0 = 1ull << 5; // one cycle, colour input a
constexpr uint32_t fillCycle = 0x300000;

class Recording : public testing::Test {
protected:
    Recording() {
        // Edges are in quarter pixels here and in the rectangles below.
        state.rdp.setScissor(0, {0, 0, 320 * 4, 240 * 4});
        state.rdp.setColorImage(0, 2, 320, colorAddress);
        state.rdp.setDepthImage(depthAddress);
        state.rdp.setCombine(usesTexel0);
    }

    // Fill mode includes the last row and column, hence the - 1: a height of 120 gives an edge of
    // 476 quarter pixels and 120 rows. draw() passes the full 320 and 240, because one-cycle mode
    // leaves the lower right edge out.
    void fill(int width = 320, int height = 240) {
        state.rdp.setOtherMode(fillCycle, 0);
        state.rdp.fillRect({0, 0, (width - 1) * 4, (height - 1) * 4});
    }
    void draw(uint32_t otherModeL = 0) {
        state.rdp.setOtherMode(0, otherModeL);
        state.rdp.fillRect({0, 0, 320 * 4, 240 * 4});
    }
    // Flushes first, so that the pending draw still belongs to the pair that is being ended.
    // currentPair() goes on giving that pair afterwards, which lets the caller inspect it.
    FramebufferPair& endPair() {
        state.flushDrawCall();
        state.endFramebufferPair(FramebufferPair::EndReason::AllProcessed);
        return state.currentPair();
    }

    // Declared before the two references, which are bound into it: members are initialised in the
    // order of their declaration.
    FakeConsole console;
    State& state = console.state;
    WorkloadDrawData& recording = state.drawData();
};

} // namespace

TEST_F(Recording, Tiles) {
    constexpr uint8_t wrap = 0, mirror = 1, clamp = 2;
    struct Case {
        const char* name;
        TileDescriptor tile;
        uint16_t width, height;
        // 0 means that no sampler can do it. The other values fit 1 + 3 * s + t, with the modes
        // numbered as above and a direction without a mask counted as clamped: mirrored in s and
        // no mask in t give 1 + 3 + 2 = 6.
        uint32_t sampler;
        bool exceedsTMEM;
    };
    // Tile edges name the last texel, in quarter texels: 64 texels end at 252.
    const auto texels = [](int count) { return uint16_t((count - 1) * 4); };
    // A mask of 5 repeats after 2^5 = 32 texels, which limits the first case although its edges
    // span 64. A clamp inside the mask cuts it short, as with the width of 20. Without a mask the
    // edges alone decide, as with the height of 7.
    for (const Case& c : {
             Case{"repeats after 32 texels, whatever its size",
                  {.siz = 1, .line = 8, .masks = 5, .maskt = 5, .lrs = texels(64), .lrt = texels(64)},
                  32,
                  32,
                  1,
                  false},
             Case{"clamps where it would repeat",
                  {.siz = 1,
                  .line = 8,
                  .cms = clamp,
                  .cmt = clamp,
                  .masks = 5,
                  .maskt = 5,
                  .lrs = texels(32),
                  .lrt = texels(32)},
                  32,
                  32,
                  9,
                  false},
             Case{"clamps before, which no sampler does",
                  {.siz = 1, .line = 8, .cms = clamp, .masks = 5, .maskt = 5, .lrs = texels(20), .lrt = texels(32)},
                  20,
                  32,
                  0,
                  false},
             Case{"mirrors, and clamps without a mask",
                  {.siz = 1, .line = 8, .cms = mirror, .cmt = wrap, .masks = 5, .lrs = texels(32), .lrt = texels(7)},
                  32,
                  7,
                  6,
                  false},
             Case{"one column when its edges are the wrong way round",
                  {.siz = 1, .line = 8, .uls = texels(9), .lrs = texels(3), .lrt = texels(3)},
                  1,
                  3,
                  9,
                  false},
             Case{"32-bit colours have half of TMEM",
                  {.siz = 3, .line = 16, .masks = 6, .maskt = 5, .lrs = texels(64), .lrt = texels(32)},
                  64,
                  32,
                  1,
                  true},
         }) {
        // Assigned directly, so nothing tells the state that the tile is different. The change bit
        // at the end of the loop does that for the next case and for the tile after the loop;
        // without it the earlier entry could be used again.
        state.rdp.tiles[3] = c.tile;
        state.rdp.texRect({0, 0, 64, 64}, 3, {.dsdx = 1024, .dtdy = 1024});
        ASSERT_EQ(state.drawCall.rdpTileCount, 1u);
        // One index serves both drawCallTiles and rdpTiles, so the two have to grow together, even
        // for a tile that isn't valid. The end of the test checks this.
        const DrawCallTile& tile = recording.drawCallTiles[state.drawCall.rdpTileIndex];
        EXPECT_TRUE(tile.valid) << c.name;
        EXPECT_EQ(tile.width, c.width) << c.name;
        EXPECT_EQ(tile.height, c.height) << c.name;
        // The 32-bit tile takes 16 words of 8 bytes for a row in each half of TMEM, so its 32 rows
        // need 512 words where a half has 256. An 8-bit tile with 8 words and 32 rows takes 256 of
        // all 512.
        EXPECT_EQ(tile.exceedsTMEM, c.exceedsTMEM) << c.name;
        EXPECT_EQ(recording.rdpTiles[state.drawCall.rdpTileIndex].nativeSampler, c.sampler) << c.name;
        state.setChangeBit(Change::Texture);
    }

    state.rdp.tiles[3].line = 0;
    state.rdp.texRect({0, 0, 64, 64}, 3, {});
    EXPECT_FALSE(recording.drawCallTiles.back().valid);
    EXPECT_EQ(recording.drawCallTiles.size(), recording.rdpTiles.size());
}

TEST_F(Recording, LoadsBelongToTheNextDraw) {
    state.rdp.tiles[0] = {.siz = 2, .line = 8, .masks = 5, .maskt = 5};
    const auto load = [this] { state.rdp.loadTile(0, 0, 0, 31 * 4, 31 * 4); };
    const auto drawTexture = [this] { state.rdp.texRect({0, 0, 64, 64}, 0, {}); };
    load();
    load();
    drawTexture();
    load();
    drawTexture();
    drawTexture();
    // The last draw is still pending and would be missing from the draw calls.
    state.flushDrawCall();
    const auto& drawCalls = state.currentPair().projections.back().drawCalls;
    // First load and number of loads for each draw. Nothing is loaded before the third draw, so it
    // has {0, 0}; the start doesn't go on at 3.
    const std::pair<uint32_t, uint32_t> expected[] = {{0, 2}, {2, 1}, {0, 0}};
    for (size_t i = 0; i < 3; ++i) {
        EXPECT_EQ(drawCalls[i].loadOpStart, expected[i].first) << i;
        EXPECT_EQ(drawCalls[i].loadOpCount, expected[i].second) << i;
    }
}

TEST_F(Recording, TexturesAreWhatWasLoadedBeforeTheDraw) {
    state.rdp.tiles[0] = {.siz = 2, .line = 1, .masks = 2, .maskt = 2};
    state.rdp.tiles[1] = {.siz = 2, .line = 0};
    // Fills 4 by 4 texels with one colour and loads them. Each call gets its own address, so the
    // first and the last texture, both of colour 1, can share a reference only because of their
    // content.
    const auto load = [this](uint32_t address, uint16_t color) {
        for (uint32_t i = 0; i < 16; ++i) console.memory.write16(address + 2 * i, color);
        state.rdp.setTextureImage(0, 2, 4, address);
        state.rdp.loadTile(0, 0, 0, 3 * 4, 3 * 4);
    };
    const auto drawTexture = [this] { state.rdp.texRect({0, 0, 64, 64}, 0, {}); };
    load(0x400000, 1);
    drawTexture();
    load(0x400100, 2);
    state.rdp.texRect({0, 0, 64, 64}, 1, {}); // no tile, but the load still counts
    drawTexture();
    load(0x400200, 1);
    drawTexture();
    // Running positions that resolvePairTextures advances, here past three loads and four tiles.
    // The tile that isn't valid is counted as well, but its reference stays 0.
    uint32_t loads = 0, tiles = 0;
    console.submission.resolvePairTextures(endPair(), loads, tiles);
    EXPECT_EQ(loads, 3u);
    EXPECT_EQ(tiles, 4u);
    const auto& found = recording.drawCallTiles;
    EXPECT_NE(found[0].textureReference, 0u);
    EXPECT_EQ(found[1].textureReference, 0u);
    EXPECT_NE(found[2].textureReference, found[0].textureReference);
    EXPECT_EQ(found[3].textureReference, found[0].textureReference);
}

TEST_F(Recording, TexturesFromDrawnImagesStayOnTheGPU) {
    fill();
    // Drawing moves elsewhere before the first image is loaded as a texture. 0x80000 is more than
    // the 0x25800 bytes of an image, so the two don't overlap.
    state.rdp.setColorImage(0, 2, 320, colorAddress + 0x80000);
    state.rdp.tiles[0] = {.siz = 2, .line = 8, .masks = 5, .maskt = 5};
    state.rdp.setTextureImage(0, 2, 320, colorAddress);
    state.rdp.loadTile(0, 0, 0, 31 * 4, 31 * 4);
    state.rdp.setOtherMode(0, 0);
    state.rdp.texRect({0, 0, 64, 64}, 0, {.dsdx = 1024, .dtdy = 1024});
    state.rdp.setOtherMode(OtherModeH::TLUT, 0); // its pixels become indices into a palette
    state.rdp.texRect({0, 0, 64, 64}, 0, {.dsdx = 1024, .dtdy = 1024});
    FramebufferPair& pair = endPair();
    uint32_t loads = 0, tiles = 0;
    console.submission.resolvePairTextures(pair, loads, tiles);

    const DrawCallTile &plain = recording.drawCallTiles[0], &indexed = recording.drawCallTiles[1];
    EXPECT_TRUE(plain.fromFramebuffer && !plain.reinterpret);
    EXPECT_EQ(plain.framebufferWidth, 32);
    EXPECT_NE(recording.rdpTiles[0].nativeSampler, 0u);
    EXPECT_TRUE(indexed.reinterpret);
    EXPECT_EQ(recording.rdpTiles[1].nativeSampler, 0u);

    // The order counts: the tile is first copied out of the image, and the reinterpretation then
    // reads that copy, as its sourceId shows. std::get throws if an operation is of the other
    // kind.
    ASSERT_EQ(pair.framebufferOperations.size(), 2u);
    EXPECT_EQ(std::get<TileCopyOperation>(pair.framebufferOperations[0]).tileCopyId, plain.textureReference);
    const auto& operation = std::get<ReinterpretOperation>(pair.framebufferOperations[1]);
    EXPECT_EQ(operation.sourceId, plain.textureReference);
    EXPECT_EQ(operation.targetId, indexed.textureReference);
    EXPECT_EQ(operation.tlutFormat, PaletteFormat::IA16);
    EXPECT_NE(operation.tlutHash, 0u);

    EmulatorConfiguration memoryOnly{.copyWithGPU = false};
    state.core.emulatorConfig = &memoryOnly;
    // The configuration was exchanged without the state being told, so the tile has to be marked
    // as changed to be examined again. It then no longer uses the framebuffer, but still knows
    // that its pixels are from this frame.
    state.setChangeBit(Change::Texture);
    state.rdp.texRect({0, 0, 64, 64}, 0, {});
    EXPECT_FALSE(recording.drawCallTiles.back().fromFramebuffer);
    EXPECT_TRUE(recording.drawCallTiles.back().fromCurrentFrame);
}

TEST_F(Recording, PairsLastUntilAnImageChanges) {
    draw(OtherModeL::DepthCompare);
    state.rdp.setColorImage(0, 2, 320, colorAddress); // the same one
    fill();
    state.rdp.setDepthImage(depthAddress + 0x40000);
    EXPECT_EQ(recording.framebufferPairs.size(), 1u); // nothing is drawn with it yet
    fill();
    // The address is the same, but another width is enough for a new pair and for a new
    // colorStatus.
    state.rdp.setColorImage(0, 2, 160, colorAddress);
    fill(160);
    endPair();
    ASSERT_EQ(recording.framebufferPairs.size(), 3u);
    using enum FramebufferPair::EndReason;
    const FramebufferPair &first = recording.framebufferPairs[0], &second = recording.framebufferPairs[1],
                          &third = recording.framebufferPairs[2];
    EXPECT_EQ(first.endReason, DepthImageChanged);
    EXPECT_EQ(second.endReason, ColorImageChanged);
    EXPECT_EQ(third.endReason, AllProcessed);
    // One draw outside fill mode makes this false, although the pair contains a fill too.
    EXPECT_FALSE(first.fillOnly);
    EXPECT_TRUE(second.fillOnly);
    EXPECT_TRUE(first.usesDepthCompare);
    EXPECT_FALSE(first.usesDepthUpdate);

    EXPECT_TRUE(first.colorStatus); // never seen before
    EXPECT_FALSE(second.colorStatus);
    EXPECT_TRUE(third.colorStatus); // another width

    // This pair has ended already. Ending it again must not count it twice, so endedPairCount
    // stays at 3.
    state.endFramebufferPair(AllProcessed);
    EXPECT_EQ(recording.endedPairCount, 3u);
}

TEST_F(Recording, ImagesRememberWhatWasDrawn) {
    fill(320, 120);
    endPair();
    const RamFramebuffer& color = state.resourceMaps.framebufferMap.at(colorAddress);
    // The height comes from the rows drawn and not from the scissor's 240, and the size follows
    // it: 320 * 120 * 2 = 76800 bytes.
    EXPECT_EQ(color.height, 120u);
    EXPECT_EQ(color.byteSize, 320u * 120 * 2);
    EXPECT_EQ(color.writeTimestamp, 1u);
    EXPECT_EQ(color.drawCounters[0], 1u);
    // A fill doesn't use depth, so the depth image isn't remembered although its address is set.
    EXPECT_FALSE(state.resourceMaps.framebufferMap.contains(depthAddress));

    draw(OtherModeL::DepthCompare | OtherModeL::DepthUpdate);
    endPair();
    const RamFramebuffer& depth = state.resourceMaps.framebufferMap.at(depthAddress);
    EXPECT_EQ(depth.format, FormatDepth);
    EXPECT_EQ(depth.byteSize, 320u * 240 * 2);

    // Games clear the depth image by filling it as a colour image.
    state.rdp.setColorImage(0, 2, 320, depthAddress);
    fill();
    state.rdp.setColorImage(0, 2, 320, colorAddress);
    draw(OtherModeL::DepthCompare | OtherModeL::DepthUpdate);
    endPair();
    // The mark belongs to the pair that does the filling, just before the one that uses the same
    // address for depth.
    const size_t last = recording.framebufferPairs.size() - 1;
    EXPECT_TRUE(recording.framebufferPairs[last - 1].fillsNextDepth);
    EXPECT_FALSE(recording.framebufferPairs[last].fillsNextDepth);
}

TEST_F(Recording, ImagesOutsideTheMemoryAreNotDrawn) {
    state.setExtendedAddressing(true);
    // This address is 16 bytes below the end of the 32-bit range, so address plus size would wrap
    // to a small number in 32 bits and could look as if it were inside the memory.
    state.rdp.setColorImage(0, 3, 4096, 0xFFFFFFF0);
    fill();
    EXPECT_TRUE(endPair().drawnColorRect.isNull());
    EXPECT_TRUE(state.resourceMaps.framebufferMap.empty());

    // A row takes 256 * 4 = 1024 bytes, so exactly ten of the 240 rows fit before the end of the
    // memory.
    state.rdp.setColorImage(0, 3, 256, 0x80000000 | (consoleMemorySize - 10 * 1024));
    fill();
    EXPECT_EQ(endPair().drawnColorRect.bottom, 10 * 4);
    for (const auto& [address, image] : state.resourceMaps.framebufferMap)
        EXPECT_LE(address + image.byteSize, consoleMemorySize);
}

/// As a damaged model would have it. What it draws next goes where the game draws.
TEST_F(Recording, ImagesOverTheGamesDataAreNotDrawn) {
    // Gives the bytes left from an address to the end of its image, or 0 outside both images. An
    // address before the image wraps to a large unsigned difference and gives 0 too. An image has
    // 0x25800 bytes, and 0x300000 is 0x100000 past the start of the depth image, so it gets 0.
    state.core.drawableBytes = [](uint32_t address) {
        constexpr uint32_t imageSize = 320 * 240 * 2;
        const uint32_t image = address < depthAddress ? colorAddress : depthAddress;
        return address - image < imageSize ? image + imageSize - address : 0;
    };
    constexpr uint32_t gamesData = 0x300000;
    draw();
    testing::internal::CaptureStderr();
    // Four settings are refused with a single message, which names the first address. The earlier
    // images stay set, so the next draw falls into the same pair.
    for (const uint32_t address : {gamesData, gamesData + 8}) {
        state.rdp.setColorImage(0, 2, 320, address);
        state.rdp.setDepthImage(address);
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "A display list was kept from drawing over the game's data: 0x00300000\n");
    draw(OtherModeL::DepthUpdate);
    EXPECT_EQ(recording.framebufferPairs.size(), 1u);
    EXPECT_EQ(endPair().drawnColorRect.bottom, 240 * 4);

    // A row now takes 1280 bytes, and 153600 / 1280 = 120 rows.
    state.rdp.setColorImage(0, 3, 320, colorAddress); // with 32 bits only half of the rows have room
    draw();
    EXPECT_EQ(endPair().drawnColorRect.bottom, 120 * 4);
}

TEST_F(Recording, MarkersFindTheirDrawCalls) {
    constexpr uint64_t a = 5, b = 6;
    fill();
    // Nothing is drawn before this marker ends, so it leaves no entry.
    state.beginDrawCallMarker(a);
    state.endDrawCallMarker();
    state.beginDrawCallMarker(b);
    fill();
    // Beginning again with the same hash continues the open marker. Calls 1 and 2 are counted
    // together; call 0 came before it and the last fill comes after its end.
    state.beginDrawCallMarker(b);
    fill();
    state.endDrawCallMarker();
    fill();
    ASSERT_EQ(recording.drawCallMarkers.size(), 1u);
    EXPECT_EQ(recording.drawCallMarkers[0].textureHash, b);
    EXPECT_EQ(recording.drawCallMarkers[0].callIndex, 1u);
    EXPECT_EQ(recording.drawCallMarkers[0].count, 2u);
}

TEST_F(Recording, DrawCallsKnowWhoWroteTheirCommand) {
    // Gives back the address itself, so the writer of a draw call is simply where its command
    // lies.
    state.core.writerOf = [](uint32_t address) { return address; };
    const Commands rectangle{{0xF6000000 | 100 << 14 | 100 << 2, 0}}, other{{0xFA000000, 1}};
    console.write(rectangle + lists::end, 0x400000);
    // A command has 8 bytes, so the call to the other list lies at lists + 16. The rectangle
    // inside that list is credited to this place and not to 0x400000.
    console.run(rectangle + other + Commands{{0xDE000000, 0x400000}} + lists::end);
    const auto& calls = endPair().projections[0].drawCalls;
    ASSERT_EQ(calls.size(), 2u);
    EXPECT_EQ(calls[0].writer, FakeConsole::lists);
    EXPECT_EQ(calls[1].writer, FakeConsole::lists + 16) << "of the call in the task's own list";
}

TEST_F(Recording, InterruptsAndTaskSettings) {
    console.interrupts = 0x100;
    state.raiseDPInterrupt();
    // The bit is already set, so 0x100 | 0x20 | 0x01 = 0x121 is the result, but each of the three
    // raises still asks for a check.
    state.raiseDPInterrupt();
    state.raiseSPInterrupt();
    EXPECT_EQ(console.interrupts, 0x121u);
    EXPECT_EQ(console.interruptChecks, 3u);

    state.setRefreshRateOverride(30);
    state.setRenderToRamOverride(0);
    state.rdp.setExtendedFlagB(2);
    // Submitting a list takes back these overrides and flags, so they don't reach the next task.
    console.submission.submitList();
    EXPECT_EQ(state.refreshRateOverride, State::NoRefreshRate);
    EXPECT_EQ(state.renderToRamOverride, State::NoRenderToRamOverride);
    EXPECT_EQ(state.rdp.extendedFlags, 0u);
}

/*
 * Runs short display lists on a fake console and compares the state they leave with what each
 * microcode family should make of them. Drawing fills the vertex slots with vertices that carry
 * their slot number, appends the family's own end command to each list, and writes the resulting
 * triangles as text. Most tests are tables of command words with their expected results, run on a
 * new console for each case. The last ones look at the values of RDP commands field by field.
 */
#include "tests/renderer/hle/fake_console.hpp"

#include <gtest/gtest.h>

#include <cstring>

using namespace Ulvo;

namespace {

// This relies on the order of the enumerators: families before F3DEX2 end their lists with 0xB8,
// the others with lists::end.
bool isOld(GBIFamily family) { return family < GBIFamily::F3DEX2; }

/// A console whose vertex slots are full; a vertex's x is its slot.
struct Drawing : FakeConsole {
    // A vertex takes 16 bytes, so the 80 end at 0x1500, below 0x2000, where tests put vertices of
    // their own.
    static constexpr uint32_t vertices = 0x1000, count = 80;

    explicit Drawing(GBIFamily family, GBIFlags flags = {}) : FakeConsole(family, flags) {
        for (uint32_t i = 0; i < count; ++i) memory.write16(vertices + 16 * i, uint16_t(i));
        state.rsp.setVertices(vertices, count, 0);
        ending = isOld(family) ? Commands{{0xB8000000, 0}} : lists::end;
    }

    void interpret(const Commands& commands) {
        // Without an end command the interpreter would read on past the list. The state stays
        // between calls, so a test can spread its commands over several lists.
        write(commands + ending);
        interpreter.processDisplayList(lists, at(lists));
    }

    /// The slots of all triangles.
    std::string triangles() {
        std::string text;
        const WorkloadDrawData& data = state.drawData();
        // A face index leads to a loaded vertex and not to a slot, so the slot is read back from
        // x. Spaces part the corners and commas the triangles, as in "1 2 3, 4 5 6".
        for (size_t i = 0; i < data.faceIndices.size(); ++i)
            text += (i % 3 ? " " : i ? ", " : "") + std::to_string(data.positions[data.faceIndices[i]].x);
        return text;
    }

    Commands ending;
};

} // namespace

TEST(MicrocodeCommands, HaveTheirOwnWaysToNameVertices) {
    using enum GBIFamily;
    // Families scale slot numbers differently: slot 1 is 10 in F3D, 5 in F3DWaveRace and 2 in
    // F3DEX and F3DEX2. 0xB5 is a quad, so slots 0 1 2 3 become "0 1 2, 0 2 3". For F3DGE007 and
    // F3DPD, 0xB1 packs slots in four bits each: 0x21 and the last 5 of 0xB5 give "1 2 5". Their
    // triangles end once the rest of the second word is zero, so the B is left out, while "0 0 1"
    // counts if more bits follow. F3D itself draws nothing for 0xB1.
    const struct {
        GBIFamily family;
        DisplayListCommand command;
        const char* triangles;
    } cases[]{
        {F3D, {0xBF000000, 0x000A1E19}, "1 3 2"}, // what isn't a multiple of ten is rounded down
        {F3D, {0xB5000000, 0x000A141E}, "0 1 2, 0 2 3"},
        {F3D, {0xB1000000, 0x00000021}, ""},
        {F3DGE007, {0xB10000B5, 0x00000021}, "1 2 5"},
        {F3DGE007, {0xB1004321, 0x01000000}, "0 0 1, 0 0 2, 0 0 3, 1 0 4"},
        {F3DPD, {0xB10000B5, 0x00002143}, "3 4 5, 1 2 11"},
        {F3DPD, {0xB10000B5, 0}, ""},
        {F3DWaveRace, {0xBF000000, 0x00050F0E}, "1 3 2"},
        {F3DWaveRace, {0xB100050A, 0x000F1419}, "0 1 2, 3 4 5"},
        {F3DWaveRace, {0xB5000000, 0x00050A0F}, "0 1 2, 0 2 3"},
        {F3DEX, {0xBF000000, 0x00020406}, "1 2 3"},
        {F3DEX, {0xB1020406, 0x00080A0C}, "1 2 3, 4 5 6"},
        {F3DEX, {0xB5000000, 0x02040608}, "1 2 3, 1 3 4"},
        {F3DEX2, {0x05020406, 0}, "1 2 3"},
        {F3DEX2, {0x06020406, 0x00080A0C}, "1 2 3, 4 5 6"},
        {F3DEX2, {0x07020406, 0x00080A0C}, "1 2 3, 4 5 6"},
    };
    for (const auto& c : cases) {
        Drawing drawing(c.family);
        drawing.interpret({c.command});
        EXPECT_EQ(drawing.triangles(), c.triangles) << int(c.family) << std::hex << ' ' << c.command.w0;
    }
}

TEST(MicrocodeCommands, HaveTheirOwnWaysToLoadVertices) {
    using enum GBIFamily;
    // F3D's 0x73 means eight vertices, one more than the 7, from slot 3. F3DEX2 names the end
    // instead of the start: 0x01008050 has the count 8 and the end 0x50 / 2 = 40, so it begins at
    // slot 32. With 0x01008006 the end is 3, and 3 - 8 is below zero, so nothing is loaded.
    const struct {
        GBIFamily family;
        uint32_t w0;
        uint32_t first, count;
    } cases[]{
        {F3D, 0x04730000, 3, 8},     {F3DWaveRace, 0x040F1000, 3, 8}, {F3DEX, 0x04062000, 3, 8},
        {F3DEX2, 0x01008050, 32, 8}, {F3DEX2, 0x01008006, 0, 0}, // would begin before the first slot
        {F3DEX2, 0x010FF0FE, 0, 0},
    };
    for (const auto& c : cases) {
        Drawing drawing(c.family);
        // The values 100 to 107 can't be mistaken for those of the full slots, which are 0 to 79.
        for (uint32_t i = 0; i < 8; ++i) drawing.memory.write16(0x2000 + 16 * i, uint16_t(100 + i));
        const uint32_t before = drawing.state.drawData().vertexCount();
        drawing.interpret({{c.w0, 0x2000}});
        EXPECT_EQ(drawing.state.drawData().vertexCount() - before, c.count) << std::hex << c.w0;
        if (c.count == 0) continue;
        // The triangle joins the first and last loaded slots with the one just before them, which
        // must still hold its old vertex. For F3D that reads "100 107 2".
        drawing.state.rsp.drawIndexedTri(c.first, c.first + c.count - 1, c.first - 1);
        EXPECT_EQ(drawing.triangles(), "100 107 " + std::to_string(c.first - 1)) << std::hex << c.w0;
    }
}

TEST(MicrocodeCommands, SetTheSameModes) {
    // One command sets bits of the upper word and another of the lower; the rest keeps its
    // starting value 0x00080CFF00000000. F3D gives shift and length, so 0xBA001402 sets two bits
    // from 20. F3DEX2 counts from the top and gives the length less one: 0xE3000A01 means 32 - 10
    // - 2 = 20, the same bits. Lengths beyond 32, as in 0xB90000FF, take the whole word. 0xEF sets
    // both words at once.
    struct {
        GBIFamily family;
        DisplayListCommand command;
        uint64_t otherMode;
    } const cases[]{
        {GBIFamily::F3D, {0xB900031D, 0x0F0A4000}, 0x00080CFF0F0A4000},
        {GBIFamily::F3D, {0xBA001402, 0x00300000}, 0x00380CFF00000000},
        {GBIFamily::F3D, {0xB90000FF, 0x12345678}, 0x00080CFF12345678},
        {GBIFamily::F3DEX2, {0xE200001C, 0x0F0A4000}, 0x00080CFF0F0A4000},
        {GBIFamily::F3DEX2, {0xE3000A01, 0x00300000}, 0x00380CFF00000000},
        {GBIFamily::F3DEX2, {0xE2001C01, 0x0000000C}, 0x00080CFF0000000C},
        {GBIFamily::F3DEX2, {0xE200FFFF, 0x12345678}, 0x00080CFF12345678},
        {GBIFamily::F3DEX2, {0xEF123456, 0x12345678}, 0x0012345612345678},
    };
    for (const auto& c : cases) {
        Drawing drawing(c.family);
        drawing.interpret({c.command});
        EXPECT_EQ(drawing.state.rdp.otherMode, c.otherMode) << std::hex << c.command.w0;
    }
}

TEST(MicrocodeCommands, AForcedMatrixTakesThreeCommandsAlong) {
    Drawing drawing(GBIFamily::F3D);
    // Of the four equal triangles only the last is drawn, because the first three stand where the
    // rest of the matrix commands would be.
    drawing.interpret({{0x039E0040, 0x4000},
                       {0xBF000000, 0x000A141E},
                       {0xBF000000, 0x000A141E},
                       {0xBF000000, 0x000A141E},
                       {0xBF000000, 0x000A141E}});
    EXPECT_EQ(drawing.triangles(), "1 2 3");
}

TEST(MicrocodeCommands, LightsAreKeptWithinTheirEight) {
    // Colours of lights 0 to 9 and beyond, a direction for light 9, and more lights than there are.
    Commands old{{0xB7000000, 0x00020000}, {0xBC000002, 0x80000160}},
        recent{{0xD9FFFFFF, 0x00020000}, {0xDB020000, 24 * 200}};
    // Light 9 is at 9 * 32 = 288 in old lists and at 9 * 24 = 216 in recent ones. Steps of nine
    // hit light 0 and then none of lights 1 to 7, so a colour in one of those would come from a
    // write that went astray.
    for (uint32_t light = 0; light < 0x800; light += 9) {
        old.push_back({0xBC00000A | light * 32 % 0x10000 << 8, 0x11223300});
        recent.push_back({0xDB0A0000 | light * 24 % 0x10000, 0x11223300});
    }
    recent.push_back({0xDC08F80A, 0x1000});
    // Vertices are loaded last, so that lightCounts.back() belongs to a vertex that was lit after
    // all the changes.
    old.push_back({0x04700000, 0x1000});
    recent.push_back({0x01008010, 0x1000});
    for (const bool isNew : {false, true}) {
        Drawing drawing(isNew ? GBIFamily::F3DEX2 : GBIFamily::F3D);
        drawing.interpret(isNew ? recent : old);
        const WorkloadDrawData& data = drawing.state.drawData();
        // The lists ask for 10 and for 200 lights, and both must end at eight.
        EXPECT_EQ(data.rspLights.size(), 8u);
        EXPECT_EQ(data.lightCounts.back(), 8);
        EXPECT_NEAR(data.rspLights[0].col.x, 0x11 / 255.0f, 1e-6f);
        EXPECT_EQ(data.rspLights[1].col.x, 0);
    }
}

TEST(MicrocodeCommands, ATextureRectangleIsDrawnWhenItsLastWordComes) {
    const Commands texelOnly{{0xFCFFFFFF, 0xFFFCF279}};
    // A rectangle is two triangles of three positions each, which are written out without indices.
    const auto rectangles = [](Drawing& drawing) { return drawing.state.drawData().rawPositions.size() / 6; };
    {
        Drawing drawing(GBIFamily::F3DEX2);
        drawing.interpret({{0xF1000000, 0x04000400}});
        EXPECT_EQ(rectangles(drawing), 0u) << "there was no first word";
        // The rectangle goes from 20 to 24 on both axes, as its corners 0x050 and 0x060 are in
        // quarters. It has its first two words now but must wait for the third, even across the
        // end of this list.
        drawing.interpret(texelOnly + Commands{{0xE4060060, 0x00050050}, {0xE1000000, 0x00400020}});
        EXPECT_EQ(rectangles(drawing), 0u);
        drawing.interpret({{0xF1000000, 0x04000800}});
        EXPECT_EQ(rectangles(drawing), 1u);
        const auto& texCoords = drawing.state.drawData().rawTexCoords;
        EXPECT_EQ(texCoords[0], (float2{2, 1}));
        // The start is 0x40 / 32 = 2 and 0x20 / 32 = 1. Steps of 0x400 / 1024 = 1 and 0x800 / 1024
        // = 2 over four pixels add 4 and 8.
        EXPECT_EQ(texCoords[3], (float2{2 + 4, 1 + 8}));
    }
    {
        Drawing drawing(GBIFamily::F3D); // its two halves are part of it
        drawing.interpret(texelOnly +
                          Commands{{0xE4060060, 0x00050050}, {0xB4000000, 0x00400020}, {0xB3000000, 0x04000800}});
        EXPECT_EQ(rectangles(drawing), 1u);
        EXPECT_EQ(drawing.state.drawData().rawTexCoords[3], (float2{2 + 4, 1 + 8}));
        // The halves were read as part of the rectangle, and so weren't run as commands that would
        // leave a value here.
        EXPECT_EQ(drawing.state.rdpHalf1, 0u);
    }
}

TEST(MicrocodeCommands, LinesAreDrawnAsOutlines) {
    Drawing drawing(GBIFamily::L3DEX2);
    const auto project = [&](float scale) {
        float4x4 matrix = uniformScaleMatrix(scale);
        // With w at 1 the division by w leaves the scale as it is.
        matrix[3].w = 1;
        drawing.memory.writeMatrix(0x400, matrix);
    };
    project(1.0f / 128);
    // Pairs of x and y: the corners are (0, 0), (40, 0) and (0, 40).
    const int16_t points[]{0, 0, 40, 0, 0, 40};
    for (uint32_t i = 0; i < 3; ++i)
        for (uint32_t axis = 0; axis < 2; ++axis)
            drawing.memory.write16(0x2000 + 16 * i + 2 * axis, uint16_t(points[2 * i + axis]));
    drawing.interpret({{0xDA380007, 0x400}, {0xDA380003, 0x400}, {0x01003006, 0x2000}, {0x05000204, 0x04000000}});
    // Each of the three edges becomes a thin quad of two triangles, so 3 * 2 * 3 = 18 indices.
    EXPECT_EQ(drawing.state.drawData().faceIndices.size(), 3u * 6) << "three lines of two triangles";
}

TEST(MicrocodeCommands, LoadOthers) {
    FakeConsole console(GBIFamily::F3DEX2);
    console.addMicrocode(0x30000, 0x40000, {"Other", GBIFamily::F3DEX, {}});
    // The old one's end command means nothing to the new one, and the other way round.
    console.run({{0xE1000000, 0x40000}, {0xDD000000, 0x30000}, {0xDF000000, 0}, {0xB4000000, 0x123}, {0xB8000000, 0}});
    EXPECT_EQ(console.interpreter.currentGBI->family, GBIFamily::F3DEX);
    // The value shows that the list went on past 0xDF and that 0xB4 was read in the new family's
    // way.
    EXPECT_EQ(console.state.rdpHalf1, 0x123u);
}

TEST(RDPCommands, LeaveTheirValuesInTheState) {
    Drawing drawing(GBIFamily::F3DEX2);
    const RDP& rdp = drawing.state.rdp;
    drawing.interpret({{0xF5895A34, 0x0576E9B2},
                       {0xF2123456, 0x05789ABC},
                       {0xFA000A80, 0xFF804020},
                       {0xEE000000, 0xFFFFFFFF},
                       {0xEC6E5D4C, 0x3B2A1908},
                       {0xEB000000, 0x0123FF33},
                       {0xEA000000, 0x33FF66FF},
                       {0xED010020, 0x02030040},
                       {0xFC123456, 0x789ABCDE}});
    // The tile's number is in the second word, 0x05. Its fields aren't aligned to hex digits: 0x89
    // in the first word is 100 01 001 in bits, which gives fmt 4, siz 1 and the top of line.
    const TileDescriptor& tile = rdp.tiles[5];
    EXPECT_EQ(tile.fmt, 4);
    EXPECT_EQ(tile.siz, 1);
    EXPECT_EQ(tile.line, 0x0AD);
    EXPECT_EQ(tile.tmem, 0x034);
    EXPECT_EQ(tile.palette, 7);
    EXPECT_EQ(tile.cmt, 1);
    EXPECT_EQ(tile.maskt, 11);
    EXPECT_EQ(tile.shiftt, 10);
    EXPECT_EQ(tile.cms, 1);
    EXPECT_EQ(tile.masks, 11);
    EXPECT_EQ(tile.shifts, 2);
    EXPECT_EQ(tile.uls, 0x123);
    EXPECT_EQ(tile.ult, 0x456);
    EXPECT_EQ(tile.lrs, 0x789);
    EXPECT_EQ(tile.lrt, 0xABC);
    EXPECT_EQ(rdp.primColorStack.top().color, (float4{1, 128 / 255.0f, 64 / 255.0f, 32 / 255.0f}));
    // The fraction is 0x80 / 256 and the least level 0x0A / 32, while the colours above are
    // divided by 255.
    EXPECT_EQ(rdp.primColorStack.top().lod, (float2{0.5f, 10 / 32.0f}));
    EXPECT_EQ(rdp.primDepth, (float2{1, 1})) << "the depth's top bit doesn't count";
    // The six values have nine bits each and run across both words. The third takes the last four
    // bits of the first word, 0xC, and the top five of the second, 7, which makes 0x187.
    EXPECT_EQ(rdp.convertK, (std::array<int32_t, 6>{0x172, 0x1D4, 0x187, 0x0CA, 0x10C, 0x108}));
    // Red comes from 0xEB, green and blue together from 0xEA. In each pair of bytes the center
    // precedes the scale, so 0xFF33 is 1 and 0.2.
    EXPECT_EQ(rdp.keyCenter, (float3{1, 0.2f, 0.4f}));
    EXPECT_EQ(rdp.keyScale, (float3{0.2f, 1, 1}));
    // The edges stay in the units of the command: 0x010, 0x020, 0x030 and 0x040.
    EXPECT_EQ(rdp.scissorStack.top().rect, (FixedRect{16, 32, 48, 64}));
    EXPECT_EQ(rdp.scissorStack.top().mode, 2);
    // The second word is the upper half, and the first stays whole below it, with its command byte
    // 0xFC.
    EXPECT_EQ(rdp.combineStack.top(), 0x789ABCDEFC123456u);
}

TEST(RDPCommands, ImagesMustChangeToStartAnew) {
    Drawing drawing(GBIFamily::F3DEX2);
    RDP& rdp = drawing.state.rdp;
    rdp.setColorImage(0, 2, 320, 0x81100000);
    EXPECT_EQ(rdp.colorImage.address, 0x100000u);
    // The flags are cleared by hand, so that what follows shows whether a call sets them again.
    rdp.colorImageChanged = rdp.depthImageChanged = false;
    // This is the same image as before, written without the upper address bits, and so no change.
    rdp.setColorImage(0, 2, 320, 0x100000);
    rdp.setDepthImage(0);
    EXPECT_FALSE(rdp.colorImageChanged || rdp.depthImageChanged);
    // The address is the same, but a different width alone makes it another image.
    rdp.setColorImage(0, 2, 319, 0x100000);
    EXPECT_TRUE(rdp.colorImageChanged);

    drawing.state.setExtendedAddressing(true);
    // With extended addressing 0x81000000 keeps its bit 24 and becomes 0x01000000, while an
    // address without the top bit stays as it is.
    rdp.setColorImage(0, 2, 320, 0x81000000);
    EXPECT_EQ(rdp.colorImage.address, 0x01000000u);
    rdp.setColorImage(0, 2, 320, 0x00400000);
    EXPECT_EQ(rdp.colorImage.address, 0x00400000u);
}

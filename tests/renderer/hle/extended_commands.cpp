/*
 * Runs lists with extended commands and reads what they changed in the state, the RDP and the RSP.
 * A marker inside a no-op turns the commands on and names the byte they are recognised by, 0x64 in
 * most tests; run() puts that marker in front of its list. A command has its number in the low
 * bits of the first word, and some take operands from the commands behind them. Settings carry
 * over between the runs of a test until a full sync ends the frame.
 */
#include "tests/renderer/hle/fake_console.hpp"

#include <gtest/gtest.h>

using namespace Ulvo;

namespace {

// The top digit of the second word selects the action: 1 turns the commands on with the byte at
// the end, 2 turns them off, 3 calls and 4 branches to the list at the remaining address, and 0
// asks for an answer in memory.
const Commands enable{{0xE0554C56, 0x10000064}}, disable{{0xE0554C56, 0x20000000}};

struct ExtendedCommands : testing::Test {
    FakeConsole console;
    State& state = console.state;
    RDP& rdp = state.rdp;

    // Hands the list to the interpreter without submitting it, as a submission would reset
    // settings such as the refresh rate before a test could read them.
    void run(const Commands& commands) {
        console.write(enable + commands + lists::end);
        console.interpreter.processDisplayList(FakeConsole::lists, console.at(FakeConsole::lists));
    }
    // 0x64 has to match the byte that enable names.
    static Commands command(uint32_t number, uint32_t w1 = 0) { return {{0x64000000 | number, w1}}; }
};

} // namespace

TEST_F(ExtendedCommands, AreSwitchedByAMarker) {
    console.memory.write32(0x5000, 0);
    run(Commands{{0xE0554C56, 0x00005004}, {0xE0000000, 0x00005008}} + command(9, 50) + disable + command(9, 60));
    EXPECT_EQ(console.memory.read32(0x5000), 1u) << "the answer to who is there";
    EXPECT_EQ(console.memory.read32(0x5008), 0u) << "no marker";
    EXPECT_EQ(state.refreshRateOverride, 50);
    run(Commands{{0x64000046, 1}, {0x64FFFFFF, 1}}); // nobody knows these
    EXPECT_EQ(console.interpreter.extendedCommandByte, 0x64);

    console.write(command(9, 70) + Commands{{0xE0554C56, 0x20000000}} + lists::end, 0x310000);
    // The called list sets 70 and turns the commands off. They stay off after the return, so 80 is
    // passed over. With the branch below, not even the enable behind it is reached.
    run(Commands{{0xE0554C56, 0x30310000}} + command(9, 80));
    EXPECT_EQ(state.refreshRateOverride, 70) << "called a list that switches them off";
    run(Commands{{0xE0554C56, 0x40310000}} + enable + command(9, 80));
    EXPECT_EQ(state.refreshRateOverride, 70) << "didn't come back";
}

TEST_F(ExtendedCommands, OldMicrocodesHaveTheMarkerToo) {
    FakeConsole old(GBIFamily::F3D);
    // Here the no-op is 0x00 and a list ends with 0xB8, so the list is written out in full. The
    // marker picks byte 1 and thereby takes it from the matrix command.
    old.run({{0x00554C56, 0x10000001}, {0x01000009, 50}, {0xB8000000, 0}}); // 1 was a matrix before
    EXPECT_EQ(old.state.refreshRateOverride, 50);
}

TEST_F(ExtendedCommands, TakeOperandsFromTheCommandsBehind) {
    const uint32_t origins = 1024 << 12 | 512;
    // Command 6 takes one more command of 8 bytes as operands, command 8 takes two. Offsets are
    // signed, so 0xFFFC is -4 and 0xFFF0 is -16, while bounds are unsigned and 0x8000 stays 32768.
    run(command(6, origins) + Commands{{0xFFFC0004, 0x0008FFF0}} + command(8, origins) +
        Commands{{0x00010002, 0xFFFFFFFE}, {0x00100020, 0x80009000}} + command(9, 50));
    for (const RectAlign* align : {&rdp.rectAlign, &rdp.scissorAlign}) {
        EXPECT_EQ(align->leftOrigin, 512);
        EXPECT_EQ(align->rightOrigin, 1024);
    }
    EXPECT_EQ(rdp.rectAlign.leftOffset, -4);
    EXPECT_EQ(rdp.rectAlign.topOffset, 4);
    EXPECT_EQ(rdp.rectAlign.rightOffset, 8);
    EXPECT_EQ(rdp.rectAlign.bottomOffset, -16);
    // Command 6 carries no bounds, so this one stays open.
    EXPECT_EQ(rdp.rectAlign.maxX, INT32_MAX);
    EXPECT_EQ(rdp.scissorAlign.rightOffset, -1);
    EXPECT_EQ(rdp.scissorAlign.minX, 16);
    EXPECT_EQ(rdp.scissorAlign.minY, 32);
    EXPECT_EQ(rdp.scissorAlign.maxX, 0x8000);
    EXPECT_EQ(rdp.scissorAlign.maxY, 0x9000);
    EXPECT_EQ(state.refreshRateOverride, 50) << "went on behind the operands";
}

TEST_F(ExtendedCommands, DrawAtTheEdgesOfAWiderScreen) {
    rdp.setColorImage(FormatRGBA, Size16Bit, 320, 0x100000);
    // An origin of 1024 is the right edge of the image, 1280 in quarter pixels. The scissor's
    // right side is 1280 + 0, and the rectangle's left offset of 0xFF00 is -256, which gives 1280
    // - 256 = 1024.
    run(command(5, 1024 << 14 | 0 << 2 | 1) + Commands{{0x00000000, 0x00000100}} + command(3, 1024 << 12 | 1024) +
        Commands{{0xFF000010, 0x00000050}});
    EXPECT_EQ(rdp.scissorStack.top().rect, (FixedRect{0, 0, 1280, 256}));
    EXPECT_EQ(rdp.scissorStack.top().mode, 1);
    EXPECT_EQ(state.drawCall.rect, (FixedRect{1024, 16, 1280, 80}));

    // Flipping shares its bit with the left origin.
    for (const uint32_t leftOrigin : {512u, 512u + 16}) {
        // Origins are in 1024ths of the width of 320, so 512 lies at 640 quarter pixels and 528 at
        // 660. The 16 in the second one also flips the rectangle. The tile is in the lowest three
        // bits.
        run(command(2, 1024 << 15 | leftOrigin << 3 | 5) +
            Commands{{0xFFC00000, 0xFFE00040}, {0x00200040, 0x04000800}});
        EXPECT_EQ(state.drawCall.rect.left, int32_t(leftOrigin * 320 / 256) - 64);
        EXPECT_EQ(state.drawCall.rect.right, 1280 - 32);
        EXPECT_EQ(state.drawCall.textureTile, 5);
        EXPECT_EQ(state.drawCall.rectDsdx, 1024);
        EXPECT_EQ(state.drawCall.rectDtdy, 2048);
        const auto& texCoords = state.drawData().rawTexCoords;
        const float2 upperLeft = texCoords[texCoords.size() - 6], upperRight = texCoords[texCoords.size() - 5];
        EXPECT_EQ(upperLeft, (float2{1, 2}));
        // Flipped, s runs downwards and stays at 1 along the upper edge. Otherwise it grows to the
        // right.
        EXPECT_EQ(upperRight.x == 1, (leftOrigin & 16) != 0);
    }
}

TEST_F(ExtendedCommands, PushAndPop) {
    // The tuple holds copies, so a stored one doesn't follow later changes.
    const auto top = [&] {
        return std::tuple(rdp.scissorStack.top().rect.left, rdp.otherMode, rdp.combineStack.top(),
                          rdp.envColorStack.top().x, rdp.blendColorStack.top().x, rdp.fogColorStack.top().x,
                          rdp.fillColorStack.top(), rdp.primColorStack.top().color.x, rdp.primColorStack.top().lod.x,
                          state.rsp.geometryMode());
    };
    // Gives these states a value that tells the rounds apart. Colours take it in their top byte,
    // which is red, and the last command clears the whole geometry mode before it sets the value.
    const auto set = [](uint32_t value) {
        return Commands{{0xED000000 | value << 12, 0x005003C0},
                        {0xEF000000 | value, value},
                        {0xFC000000 | value, value},
                        {0xFB000000, value << 24},
                        {0xF9000000, value << 24},
                        {0xF8000000, value << 24},
                        {0xF7000000, value},
                        {0xFA000000 | value, value << 24},
                        {0xD9000000, value}};
    };
    Commands push, pop;
    for (const uint32_t number : {21, 23, 25, 27, 29, 31, 33, 35, 37, 39, 41}) {
        // An odd number pushes and the even one after it pops.
        push = push + command(number);
        pop = pop + command(number + 1);
    }
    // As deep as they go: pushes beyond that are ignored, and so are pops of what was there first.
    std::vector<decltype(top())> pushed;
    // A stack holds 16 entries, one of them there from the start. Fifteen pushes fill it, the
    // sixteenth is ignored, and set(17) overwrites the entry of round 16. The first pop therefore
    // uncovers round 15, pushed[14]; had the last push been accepted, it would be pushed[15].
    for (uint32_t i = 1; i <= 16; ++i) {
        run(set(i));
        pushed.push_back(top());
        run(push);
        EXPECT_EQ(top(), pushed.back());
    }
    run(set(17));
    for (size_t i = 15; i-- > 0;) {
        run(pop);
        EXPECT_EQ(top(), pushed[i]);
    }
    // Cleared to show that an ignored pop marks nothing as changed.
    state.changeBits = 0;
    run(pop);
    EXPECT_EQ(top(), pushed[0]);
    EXPECT_EQ(state.changeBits, 0u);
}

TEST_F(ExtendedCommands, SettingsLastUntilTheEndOfTheFrame) {
    run(command(9, 50) + command(14, 1) + command(15, 2) + command(16, 1) + command(18, 0) + command(43, 512) +
        command(44, 1) + command(45, 0));
    EXPECT_EQ(state.refreshRateOverride, 50);
    // The values of commands 14, 15 and 16 are put side by side: 1 | 2 << 1 | 1 << 3 = 0b1101.
    EXPECT_EQ(rdp.extendedFlags, 0b1101u);
    EXPECT_EQ(state.renderToRamOverride, 0);
    EXPECT_EQ(state.ditherNoiseStrength, 0.5f);
    EXPECT_TRUE(state.extendedAddressing);
    EXPECT_TRUE(state.rsp.noN);
    // The full sync ends the frame and turns the commands off, so the 60 behind it is passed over.
    run(lists::fullSync + command(9, 60));
    EXPECT_EQ(console.interrupts, 0x20u);
    EXPECT_EQ(console.interpreter.extendedCommandByte, 0) << "they are off until the next marker";
    EXPECT_EQ(state.refreshRateOverride, State::NoRefreshRate);
    EXPECT_EQ(rdp.extendedFlags, 0u);
    EXPECT_EQ(state.renderToRamOverride, State::NoRenderToRamOverride);
    EXPECT_EQ(state.ditherNoiseStrength, 1);
    EXPECT_FALSE(state.extendedAddressing);
}

TEST_F(ExtendedCommands, TransformGroupsGoWithTheNextVertices) {
    console.memory.writeMatrix(0x400, identityMatrix);
    const Commands loadVertex{{0xDA380003, 0x400}, {0x01001002, 0x1000}};
    const auto group = [](uint32_t id, uint32_t settings) { return command(12, id) + Commands{{settings, 0}}; };
    // Bit 0 of the settings pushes a group, and 0x80000 allows it to be edited later. Pushing 5
    // and 6 and popping twice gives the four loads the groups 5, 6, 5 and the automatic one.
    run(group(5, 0x80001 | 1 << 3) + loadVertex + group(6, 1) + loadVertex + command(13, 1) + loadVertex +
        command(13, 1) + loadVertex + command(19, 0x400) + Commands{{2 << 5, 0}});
    const WorkloadDrawData& data = state.drawData();
    std::vector<uint32_t> ids;
    for (size_t i = 1; i < data.worldGroupIndices.size(); ++i)
        ids.push_back(data.transformGroups[data.worldGroupIndices[i]].id);
    EXPECT_EQ(ids, (std::vector<uint32_t>{5, 6, 5, TransformGroup::Automatic}));
    // Command 19 finds groups by the address of their matrix, which is 0x400 for both. It sets a
    // rotation of 2, 2 << 5 in its operand, but the second group was pushed without 0x80000 and
    // keeps 0.
    const TransformGroup &edited = data.transformGroups[data.worldGroupIndices[1]],
                         &kept = data.transformGroups[data.worldGroupIndices[2]];
    EXPECT_EQ(edited.position, 0);
    EXPECT_EQ(edited.rotation, 2);
    EXPECT_EQ(kept.rotation, 0) << "it may not be changed";

    // Those of projections have their own stack.
    run(group(7, 2 | 1) + group(8, 2 | 1) + command(13 | 0x100, 1) + Commands{{0xDA380007, 0x400}} + loadVertex);
    // The 2 in the settings and the 0x100 in the pop select the stack of projections: 7 and 8 are
    // pushed, and one pop leaves 7.
    EXPECT_EQ(data.transformGroups[data.viewProjGroupIndices.back()].id, 7u);
}

TEST_F(ExtendedCommands, RawBuffersHaveThemToo) {
    const Commands raw = command(9, 50) + command(6, 0) + Commands{{0x00040004, 0}};
    console.write(raw, 0x320000);
    console.interpreter.extendedCommandByte = 0x24; // raw commands have six bits; these replace a rectangle
    console.write({{0x24000009, 50}, {0x24000006, 0}, {0x00040004, 0}, {0x37000000, 7}}, 0x320000);
    // The end lies 0x20 bytes behind the start, which is four commands. The fill colour in the
    // last one shows that reading went on after the operand of command 6.
    console.interpreter.processRDPCommands(0x320000, console.at(0x320000), console.at(0x320020));
    EXPECT_EQ(state.refreshRateOverride, 50);
    EXPECT_EQ(rdp.rectAlign.leftOffset, 4);
    EXPECT_EQ(rdp.fillColorStack.top(), 7u);
}

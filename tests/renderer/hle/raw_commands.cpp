/*
 * Hands RDP commands straight to the interpreter, without a display list around them. The first
 * test cuts the same commands into buffers at different places and expects the same result; the
 * second ends a frame this way.
 */
#include "tests/renderer/hle/fake_console.hpp"

#include <gtest/gtest.h>

using namespace Ulvo;

namespace {

struct RawCommands : testing::Test {
    FakeConsole console;
    State& state = console.state;

    /// Runs the commands in buffers that end at these places.
    void run(const Commands& commands, std::initializer_list<uint32_t> ends) {
        const uint32_t address = console.write(commands);
        Cursor begin = console.at(address);
        // Ends are counted in commands of 64 bits from the start of the list, and each buffer
        // begins where the last one ended. The same end twice gives an empty buffer.
        for (const uint32_t end : ends) {
            console.interpreter.processRDPCommands(address, begin, console.at(address) + end);
            begin = console.at(address) + end;
        }
    }
};

} // namespace

TEST_F(RawCommands, RunInPiecesAsInOne) {
    const Commands commands =
        Commands{{0x3F10013F, 0x100000}, {0x3CFFFFFF, 0xFFFCF279}, {0x24060060, 0x00050050}, {0x00200040, 0x04000800}} +
        Commands(22, {0x0F000000, 0}) + // one triangle with everything
        Commands{{0x37000000, 7}, {0x36050050, 0x00028028}};
    // The textured rectangle takes commands 2 and 3 and the triangle 4 to 25, so an end of 3 cuts
    // the first in half and 5, 10 and 25 cut the second. What was begun has to wait for the next
    // buffer.
    for (const auto& ends : {std::initializer_list<uint32_t>{28}, {3, 4, 28}, {1, 2, 3, 3, 4, 5, 10, 25, 26, 27, 28}}) {
        state.startRecording(state.drawData());
        state.rdp.reset();
        run(commands, ends);
        const WorkloadDrawData& data = state.drawData();
        // Two triangles for each rectangle and one more make 5, with 3 vertices each.
        ASSERT_EQ(data.rawPositions.size(), 15u) << "two rectangles and the triangle";
        EXPECT_EQ(data.rawTexCoords[0], (float2{1, 2}));
        EXPECT_EQ(state.drawCall.rect, (FixedRect{40, 40, 80, 80}));
        EXPECT_EQ(state.rdp.fillColorStack.top(), 7u);
    }
}

TEST_F(RawCommands, EndAFrameAsDisplayListsDo) {
    run({{0x29000000, 0}}, {1});
    // 0x29 is the full sync of the display lists, 0xE9, without its two top bits.
    EXPECT_EQ(console.interrupts, 0x20u);
    const uint64_t lists = state.displayListCount;
    console.interpreter.processRDPCommands(0, console.at(0x1000), nullptr);
    EXPECT_EQ(state.displayListCount, lists + 1) << "an empty buffer counts, too";
}

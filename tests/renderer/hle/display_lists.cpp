/*
 * Checks what display lists leave in a frame's recording by comparing a text dump with the
 * expected one. The fixture puts matrices, a viewport and three vertices into a fake console;
 * draw() then runs a list, dumps the recording and starts a fresh one. Other state of the console
 * carries over between draws within a test, so the lists start from lists::head. Later tests cover
 * lists that call one another, lists without an end and lists that leave memory.
 */
#include "tests/renderer/hle/fake_console.hpp"
#include "tests/renderer/hle/recording_dump.hpp"

#include <gtest/gtest.h>

#include <algorithm>

using namespace Ulvo;

namespace {

constexpr uint32_t projectionMatrix = 0x400, modelMatrix = 0x440, viewport = 0x480, vertices = 0x500;
constexpr uint32_t texture = 0x400000;

const Commands begin = lists::head + lists::oneCycle + lists::opaque;
const Commands texelOnly{{0xFCFFFFFF, 0xFFFCF279}}, primitiveOnly{{0xFCFFFFFF, 0xFFFDF6FB}},
    shadeOnly{{0xFCFFFFFF, 0xFFFE793C}};

/// A texture of 4 by 4 colours in tile 0.
const Commands smallTexture = Commands{{0xFD100003, texture},
                                       {0xF5100200, 0x07000000},
                                       {0xF4000000, 0x0700C00C},
                                       {0xF5100200, 0x00080200},
                                       {0xF2000000, 0x0000C00C}} +
                              texelOnly + Commands{{0xE3001201, 0}};

/// A vertex (x, y) lands on the pixel (160 + x, 120 - y).
const Commands flatView{
    {0xDA380007, projectionMatrix}, {0xDA380003, modelMatrix}, {0xDC080008, viewport}, {0xD9000000, 0x00200004}};

struct DisplayLists : testing::Test {
    FakeConsole console;

    DisplayLists() {
        float4x4 projection = uniformScaleMatrix(1.0f / 128);
        // Kept at 1 so that the division by w changes nothing: x = -32 is scaled to -0.25, and the
        // viewport makes that -0.25 * 512 + 640 = 512 quarter pixels, which is pixel 128.
        projection[3].w = 1;
        console.memory.writeMatrix(projectionMatrix, projection);
        console.memory.writeMatrix(modelMatrix, identityMatrix);
        // Scale, then translation, in quarter pixels for x and y: 640 and 480 are the middle of a
        // screen of 320 by 240.
        const int16_t scaleAndTranslation[]{512, 512, 511, 0, 640, 480, 511, 0};
        for (uint32_t i = 0; i < 8; ++i) console.memory.write16(viewport + 2 * i, uint16_t(scaleAndTranslation[i]));
        setVertices(0xFF0000FF, {{{-32, 32}, {-32, -32}, {32, 32}}});
    }

    struct Point {
        int16_t x, y;
    };
    // Writes position and colour of vertices that lie 16 bytes apart. Depth and texture
    // coordinates keep what memory held, so a test that needs them must write them itself.
    void setVertices(uint32_t color, std::array<Point, 3> points) {
        for (uint32_t i = 0; i < 3; ++i) {
            const uint32_t address = vertices + 16 * i;
            console.memory.write16(address, uint16_t(points[i].x));
            console.memory.write16(address + 2, uint16_t(points[i].y));
            console.memory.write32(address + 12, color);
        }
    }

    // Adds the end of the list, so callers pass commands without one. The dump has to come before
    // startRecording, which begins an empty recording in the same draw data; that way each call
    // reports its own draws and none from before.
    std::string draw(const Commands& commands) {
        console.run(commands + lists::end);
        const std::string text = dumpRecording(console.state);
        console.state.startRecording(console.state.drawData());
        return text;
    }
};

// Vertex numbers are doubled in triangle commands: 00 02 04 draws vertices 0, 1 and 2, and 00 04
// 02 swaps the last two.
const Commands loadVertices{{0x01003006, vertices}}, triangle{{0x05000204, 0}}, reversedTriangle{{0x05000402, 0}};

} // namespace

TEST_F(DisplayLists, RecordWhatTheyDraw) {
    const Commands fill = lists::head + Commands{{0xE3000A01, 0x00300000}, {0xF7000000, 0xF801F801}};
    // 0x4FC and 0x3BC are 319 and 239 in quarter pixels, which reach 320 and 240 because fill mode
    // includes the last pixel. The square is drawn in one-cycle mode, which leaves that edge out:
    // 0x050 and 0x028 give 20 and 10.
    const Commands everything{{0xF64FC3BC, 0}}, square{{0xF6050050, 0x00028028}};
    // The rest of a texture rectangle, so it must directly follow the rectangle's command. 0x0400
    // steps one texel for each pixel; the copy mode case uses 0x1000, as that mode handles four
    // pixels at a time.
    const Commands texelSteps{{0xE1000000, 0}, {0xF1000000, 0x04000400}};
    // The palette of 16 colours is loaded first, then the 4-bit texels as 8-bit ones of half the
    // width, 2 bytes by 4 rows. Tile 0 reads them as 4 by 4 texels. Two loads thus stand behind
    // one tile, hence "loads 2" in the dump.
    const Commands indexedTexture{{0xFD100000, texture + 0x1000}, {0xF5000100, 0x07000000}, {0xF0000000, 0x0703C000},
                                  {0xFD480001, texture},          {0xF5480200, 0x07000000}, {0xF4000000, 0x0700400C},
                                  {0xF5400200, 0x00080200},       {0xF2000000, 0x0000C00C}, {0xE3001001, 0x00008000}};
    const Commands triangles = flatView + shadeOnly + loadVertices;

    const struct {
        const char* what;
        Commands commands;
        // A pair is listed with the area drawn after the scissor, while the calls below it keep
        // their full size: the scissor case has 16,16-32,32 for the pair, but its rectangle still
        // spans 0,0-320,240. A vertex moved after a draw appears as a new one, here at (64,128),
        // and the first triangle keeps (128,88).
        const char* recording;
    } cases[]{
        {"a filled screen", fill + everything,
         "pair 100000 320 RGBA16 drawn 0,0-320,240\n"
         "  rectangles\n"
         "    0,0-320,240 fill f801f801\n"},
        {"a scissor", fill + Commands{{0xED040040, 0x00080080}} + everything,
         "pair 100000 320 RGBA16 drawn 16,16-32,32\n"
         "  rectangles\n"
         "    0,0-320,240 fill f801f801\n"},
        {"a texture", begin + smallTexture + Commands{{0xE4060060, 0x00050050}} + texelSteps,
         "pair 100000 320 RGBA16 drawn 20,20-24,24\n"
         "  rectangles\n"
         "    20,20-24,24 one cycle loads 1 tile 4x4 RGBA16 at 0 sampled 0,0-4,4\n"},
        {"a texture in copy mode",
         begin + smallTexture +
             Commands{{0xE3000A01, 0x00200000}, {0xE405C05C, 0x00050050}, {0xE1000000, 0}, {0xF1000000, 0x10000400}},
         "pair 100000 320 RGBA16 drawn 20,20-24,24\n"
         "  rectangles\n"
         "    20,20-24,24 copy loads 1 tile 4x4 RGBA16 at 0 sampled 0,0-4,4\n"},
        {"a texture with a palette",
         begin + indexedTexture + texelOnly + Commands{{0xE4060060, 0x00050050}} + texelSteps,
         "pair 100000 320 RGBA16 drawn 20,20-24,24\n"
         "  rectangles\n"
         "    20,20-24,24 one cycle loads 2 tile 4x4 CI4 at 0 sampled 0,0-4,4\n"},
        {"a triangle, and another in the same state", begin + triangles + triangle + reversedTriangle,
         "pair 100000 320 RGBA16 drawn 128,88-192,152\n"
         "  orthographic 1\n"
         "    (128,88) (128,152) (192,88) (128,88) (192,88) (128,152) one cycle\n"},
        {"a vertex that is moved when it has been drawn",
         begin + triangles + triangle + Commands{{0x02180000, 0x01000200}} + triangle,
         "pair 100000 320 RGBA16 drawn 64,88-192,152\n"
         "  orthographic 1\n"
         "    (128,88) (128,152) (192,88) (64,128) (128,152) (192,88) one cycle\n"},
        {"a depth image that is cleared, and a triangle with depth",
         fill + Commands{{0xF7000000, 0xFFFCFFFC}, {0xFF10013F, 0x200000}} + everything + begin +
             Commands{{0xE200001C, 0x0F0A4030}} + triangles + triangle,
         "pair 200000 320 RGBA16 drawn 0,0-320,240\n"
         "  rectangles\n"
         "    0,0-320,240 fill fffcfffc\n"
         "pair 100000 320 RGBA16 drawn 128,88-192,152 depth 200000 128,88-192,152\n"
         "  orthographic 1\n"
         "    (128,88) (128,152) (192,88) one cycle\n"},
        {"triangles over a rectangle", begin + triangles + square + triangle,
         "pair 100000 320 RGBA16 drawn 10,10-192,152\n"
         "  rectangles\n"
         "    10,10-20,20 one cycle\n"
         "  orthographic 1\n"
         "    (128,88) (128,152) (192,88) one cycle\n"},
        {"an image that is loaded as a texture once something is in it",
         begin + primitiveOnly + square + Commands{{0xFF10013F, 0x180000}, {0xFD10013F, 0x100000}} + square +
             Commands{{0xF5105000, 0x07000000}, {0xF4028028, 0x0704C04C}, {0xF5105000, 0}, {0xF2028028, 0x0004C04C}} +
             texelOnly + Commands{{0xE4060060, 0x00050050}} + texelSteps,
         "pair 100000 320 RGBA16 drawn 10,10-20,20\n"
         "  rectangles\n"
         "    10,10-20,20 one cycle\n"
         "pair 180000 320 RGBA16 drawn 10,10-24,24\n"
         "  rectangles\n"
         "    10,10-20,20 one cycle\n"
         "    20,20-24,24 one cycle loads 1 tile 10x10 RGBA16 at 0 copy 1 sampled 0,0-4,4\n"},
        {"a colour", begin + primitiveOnly + Commands{{0xFA000000, 0x00FF00FF}} + square,
         "pair 100000 320 RGBA16 drawn 10,10-20,20\n"
         "  rectangles\n"
         "    10,10-20,20 one cycle prim 0,255,0,255\n"},
    };
    // The cases share one console and run in order. The one that ends with the colour image at
    // 180000 is followed by one that expects 100000, which works because each list sets its images
    // again.
    for (const auto& c : cases) EXPECT_EQ(draw(c.commands), c.recording) << c.what;
}

TEST_F(DisplayLists, CallEachOther) {
    const Commands square{{0xF6050050, 0x00028028}};
    // Kept away from FakeConsole::lists, where run() puts the main list, so that neither
    // overwrites the other.
    const uint32_t called = console.write(square + lists::end, 0x310000);
    const std::string once = "    10,10-20,20 one cycle\n";
    const std::string head = "pair 100000 320 RGBA16 drawn 10,10-20,20\n  rectangles\n";
    // 0xDE00 is a call, so the square is drawn by the called list and again after the return.
    // 0xDE01 below is a branch: the end of the other list ends everything, and the second square
    // isn't reached.
    EXPECT_EQ(draw(begin + Commands{{0xDE000000, called}} + square), head + once + once);
    EXPECT_EQ(draw(begin + Commands{{0xDE010000, called}} + square), head + once) << "a branch doesn't come back";

    // Some never end. Each ends with one message, and the next one draws.
    const struct {
        const char* what;
        Commands commands;
        // Compared as a prefix. The first two stop within the address, so they don't depend on the
        // exact place of the list.
        const char* message;
    } endless[]{
        {"calls itself",
         {{0xDE000000, FakeConsole::lists}},
         "A display list that calls itself without end was ended: 0x00"},
        {"branches to itself",
         {{0xDE010000, FakeConsole::lists}},
         "A display list that doesn't end by itself was left out: 0x00"},
        {"leaves memory",
         {{0xE0554C56, 0x10000064}, {0x6400002C, 1}, {0xDE010000, 0xA0000000}},
         "A display list outside the console's memory was left out: 0xA0000000\n"},
    };
    // The list runs twice but may print one line, so that a game repeating it every frame doesn't
    // flood the output. The draw afterwards shows that the next list works normally.
    for (const auto& c : endless) {
        testing::internal::CaptureStderr();
        console.run(c.commands);
        console.run(c.commands);
        const std::string said = testing::internal::GetCapturedStderr();
        EXPECT_TRUE(said.starts_with(c.message)) << c.what << ": " << said;
        EXPECT_EQ(std::ranges::count(said, '\n'), 1) << c.what;
        EXPECT_EQ(draw(begin + square), head + once) << c.what;
    }
    // A call that leads outside the memory is passed over and the list goes on, whereas a branch
    // to the same address in the table above has nothing to come back to. Command 0x2C turns on
    // extended addressing first.
    const Commands nowhere{{0xE0554C56, 0x10000064}, {0x6400002C, 1}, {0xDE000000, 0xA0000000}};
    EXPECT_EQ(draw(begin + nowhere + square), head + once) << "calls a list that isn't there";
}

TEST_F(DisplayLists, ThatDrawWithoutEndLeaveNothing) {
    const uint32_t endless = console.write(Commands{{0xDE010000, 0x310000}}, 0x310000);
    // The square comes before the loop, yet nothing of it remains: a list without an end costs the
    // whole frame and not just what follows. The loop needs the list at 0x310000 to branch to
    // exactly its own address.
    console.run(begin + Commands{{0xF6050050, 0x00028028}, {0xDE010000, endless}});
    EXPECT_EQ(dumpRecording(console.state), "");

    testing::internal::CaptureStderr();
    // This branch goes back to the start of the main list, so each round draws the square again.
    // Here the amount drawn ends the frame, which is why the message is a different one.
    console.run(begin + Commands{{0xF6050050, 0x00028028}, {0xDE010000, FakeConsole::lists}});
    EXPECT_TRUE(
        testing::internal::GetCapturedStderr().starts_with("A frame that draws more than any game could was left out"));
    EXPECT_EQ(dumpRecording(console.state), "");
}

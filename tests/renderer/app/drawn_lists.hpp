/// What display lists for the whole renderer are made of, and a console and a screen to draw them with.
#pragma once

#include "tests/renderer/hle/fake_console.hpp"
#include "tests/support/offscreen_screen.hpp"

using namespace Ulvo;

constexpr uint32_t image = 0x100000, depthImage = 0x200000, list = 0x300000, texture = 0x400000;
// A matrix takes 64 bytes, so the second one begins right where the first ends. A second set of
// vertices lies 0x100 after the first.
constexpr uint32_t projectionMatrix = 0x400, modelMatrix = 0x440, viewport = 0x480, vertices = 0x500;
constexpr uint16_t red = 0xF801, green = 0x07C1, blue = 0x003F;

inline const Commands begin = lists::head + lists::oneCycle + lists::opaque, end = lists::fullSync + lists::end;
inline const Commands texelOnly{{0xFCFFFFFF, 0xFFFCF279}}, primitiveOnly{{0xFCFFFFFF, 0xFFFDF6FB}},
    shadeOnly{{0xFCFFFFFF, 0xFFFE793C}};
// Both rectangles give the lower right corner first. `everything` ends at pixel 319, 239, which a
// fill includes; `square` starts at 10 and ends before 20.
inline const Commands fillMode{{0xE3000A01, 0x00300000}}, everything{{0xF64FC3BC, 0}}, square{{0xF6050050, 0x00028028}};
// Four texels of 16 bits are one word per row. Both directions are clamped, so a rectangle larger
// than 4 by 4 repeats the last texels.
inline const Commands smallTexture = Commands{{0xFD100003, texture},
                                              {0xF5100200, 0x07000000},
                                              {0xF4000000, 0x0700C00C},
                                              {0xF5100200, 0x00080200},
                                              {0xF2000000, 0x0000C00C}} +
                                     texelOnly + Commands{{0xE3001201, 0}};
inline const Commands texelSteps{{0xE1000000, 0}, {0xF1000000, 0x04000400}};

/// A vertex (x, y) lands on the pixel (160 + x, 120 - y).
inline const Commands flatView{
    {0xDA380007, projectionMatrix}, {0xDA380003, modelMatrix}, {0xDC080008, viewport}, {0xD9000000, 0x00200004}};
// Indices are doubled: 0, 2, 4 are vertices 0, 1, 2. The reversed one swaps the last two and so
// faces the other way.
inline const Commands loadVertices{{0x01003006, vertices}}, triangle{{0x05000204, 0}},
    reversedTriangle{{0x05000402, 0}};
inline const Commands loadOthers{{0x01003006, vertices + 0x100}};

// Covers 320 by 240 pixels of whichever image is selected, and leaves fill mode on.
inline Commands fill(uint32_t color) { return fillMode + Commands{{0xF7000000, color}} + everything; }

class DrawnLists : public testing::Test {
protected:
    explicit DrawnLists(uint2 window = {320, 240}) : screen(memory, window.x, window.y) {
        float4x4 projection = uniformScaleMatrix(1.0f / 128);
        projection[3].w = 1;
        memory.writeMatrix(projectionMatrix, projection);
        memory.writeMatrix(modelMatrix, identityMatrix);
        // Scale and translation are in quarters of a pixel. With the projection's 1 / 128, x = 32
        // becomes 0.25, times 512 / 4 is 32 pixels, plus 640 / 4 is column 192.
        const int16_t scaleAndTranslation[]{512, 512, 511, 0, 640, 480, 511, 0};
        for (uint32_t i = 0; i < 8; ++i) memory.write16(viewport + 2 * i, uint16_t(scaleAndTranslation[i]));
        setVertices(vertices, 0xFF0000FF, 0);
        setVertices(vertices + 0x100, 0x0000FFFF, 64);
    }

    // Starts here instead of in the constructor, so that derived fixtures can change settings
    // first.
    void SetUp() override { screen.start(); }

    void setVertices(uint32_t address, uint32_t color, int16_t z) {
        // A right triangle with its corner at the upper left: pixels (128, 88), (128, 152) and
        // (192, 88).
        const int16_t corners[3][2] = {{-32, 32}, {-32, -32}, {32, 32}};
        for (const auto& [x, y] : corners) {
            memory.write16(address, uint16_t(x));
            memory.write16(address + 2, uint16_t(y));
            memory.write16(address + 4, uint16_t(z));
            memory.write32(address + 12, color);
            // A vertex takes 16 bytes. The texture coordinates in between aren't written.
            address += 16;
        }
    }

    void draw(const Commands& commands, uint32_t address = list) {
        std::memcpy(memory + address, commands.data(), commands.size() * sizeof commands[0]);
        screen.run(address);
    }
    /// The list is only read; it is drawn when the frame ends, once the game has told of one that did.
    void drawLater(const Commands& commands) {
        // Goes to the same address as the list before, which therefore must have been read
        // completely by now.
        std::memcpy(memory + list, commands.data(), commands.size() * sizeof commands[0]);
        screen.application.loadMicrocode(screen.program, screen.data);
        screen.application.processDisplayLists(memory, list, 0, true);
    }
    uint16_t pixel(uint32_t x, uint32_t y) const { return screen.pixel(image, x, y); }

    // Has to be declared before `screen`, which is constructed with it.
    FakeMemory memory;
    OffscreenScreen screen;
};

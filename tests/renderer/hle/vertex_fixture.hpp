/// A console whose geometry processor is ready to draw, in a view that shows the vertex (x, y) at the pixel
/// (160 + x, 120 - y).
#pragma once

#include "fake_console.hpp"

#include <array>

struct Vertex {
    int16_t x = 0, y = 0, z = 0;
    int16_t s = 0, t = 0;
    uint32_t color = 0xFF0000FF;
};

class VertexFixture : public testing::Test {
protected:
    static constexpr uint32_t matrixAddress = 0x40000, viewportAddress = 0x41000, vertexAddress = 0x42000;

    // Bits of the matrix command and of the geometry mode in the fixture's microcode.
    static constexpr uint8_t load = 2, push = 1, projection = 4;
    static constexpr uint32_t cullFront = 0x200, cullBack = 0x400, smooth = 0x200000;

    VertexFixture() {
        setMatrix(Ulvo::uniformScaleMatrix(1.0f / 128), load | projection);
        setMatrix(Ulvo::identityMatrix, load);
        // The viewport is in quarter pixels: a scale of 512 is 128 pixels, which undoes the
        // projection's 1 / 128, and 640 and 480 put the centre at (160, 120).
        setViewport({512, 512, 511, 0, 640, 480, 511, 0});
        rsp.setGeometryMode(smooth);
        state.rdp.setScissor(0, {0, 0, 320 * 4, 240 * 4});
        state.rdp.setColorImage(0, 2, 320, 0x100000);
    }

    void setMatrix(const Ulvo::float4x4& matrix, uint8_t params) {
        // The address is used again by the next call, so this relies on the RSP having taken the
        // matrix over when setMatrix returns.
        console.memory.writeMatrix(matrixAddress, matrix);
        rsp.setMatrix(matrixAddress, params);
    }
    void setViewport(std::array<int16_t, 8> elements) {
        for (uint32_t i = 0; i < 8; ++i) console.memory.write16(viewportAddress + 2 * i, uint16_t(elements[i]));
        rsp.setViewport(viewportAddress);
    }

    // This only writes memory; a load has to follow. A vertex takes 16 bytes, and a larger stride
    // leaves room behind it, as 24 does for an earlier position.
    void write(const std::vector<Vertex>& vertices, uint32_t stride = 16) {
        uint32_t place = vertexAddress;
        for (const Vertex& v : vertices) {
            const int16_t halves[] = {v.x, v.y, v.z, 0, v.s, v.t, int16_t(v.color >> 16), int16_t(v.color)};
            for (uint32_t i = 0; i < 8; ++i) console.memory.write16(place + 2 * i, uint16_t(halves[i]));
            place += stride;
        }
    }
    /// From slot 0 on.
    void loadVertices(const std::vector<Vertex>& vertices) {
        write(vertices);
        rsp.setVertices(vertexAddress, uint32_t(vertices.size()), 0);
    }
    // Counter-clockwise on the screen, so it faces the viewer: size 32 gives (128, 88), (128, 152)
    // and (192, 88).
    void loadTriangle(int16_t size = 32) {
        loadVertices({{int16_t(-size), size}, {int16_t(-size), int16_t(-size)}, {size, size}});
    }

    // The console is declared first because the references below are bound into it. The last of
    // them keeps naming the first recording, even after startRecording is given another.
    FakeConsole console;
    Ulvo::State& state = console.state;
    Ulvo::RSP& rsp = state.rsp;
    Ulvo::WorkloadDrawData& recording = state.drawData();
};

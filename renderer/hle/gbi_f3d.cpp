/// The older microcodes: commands that fetch something have small numbers, the others start at 0xAF.
#include "renderer/hle/gbi_commands.hpp"
#include "renderer/hle/state.hpp"

#include <bit>

namespace Ulvo {
namespace {

void setTaskDefaults(State& state) {
    state.rsp.setLookAtVectors({0, 1, 0}, {1, 0, 0});
    state.rsp.setFog(256, 0);
}

void moveMemory(State& state, Cursor& c) {
    const uint32_t index = bits(c->w0, 16, 23);
    switch (index) {
    case 0x80: return state.rsp.setViewport(c->w1);
    case 0x82: return state.rsp.setLookAt(true, c->w1);
    case 0x84: return state.rsp.setLookAt(false, c->w1);
    case 0x9E: // the matrix comes in four commands, but all of it lies where the first one says
        state.rsp.forceMatrix(c->w1);
        // Leaves the cursor on the last of the four, from where the walk steps to the next
        // command.
        c += 3;
        return;
    default:
        // Lights lie two apart, so 0x86 is light 0, 0x8A light 2 and 0x94 light 7. Odd numbers and
        // those beyond are ignored.
        if (index >= 0x86 && index <= 0x94 && index % 2 == 0) state.rsp.setLight((index - 0x86) / 2, c->w1);
    }
}

/// Microcodes without geometry keep something else where the others have the fog.
template <bool HasGeometry> void moveWord(State& state, Cursor& c) {
    const uint32_t offset = bits(c->w0, 8, 23);
    switch (bits(c->w0, 0, 7)) {
    case 2: return state.rsp.setLightCount((c->w1 >> 5) - 1);
    // The offset counts bytes in a table of four-byte entries: 0x18 is segment 6.
    case 6: return state.rsp.setSegment(offset / 4, c->w1);
    case 8:
        if (HasGeometry) state.rsp.setFog(int16_t(c->w1 >> 16), int16_t(c->w1));
        return;
    case 10:
        // Each light has two copies of its colour; the first one sets both.
        if (offset % 32 == 0) state.rsp.setLightColor(offset / 32, c->w1);
        return;
    // Vertices are 40 bytes apart here, so offset 92 means byte 12 of vertex 2.
    case 12: return state.rsp.modifyVertex(offset / 40, offset % 40, c->w1);
    }
}

/// Vertex numbers come as offsets of vertices that are `Size` bytes long.
template <uint32_t Size> void drawTriangle(State& state, uint32_t a, uint32_t b, uint32_t c) {
    // The mask lets callers pass a word that is merely shifted. With a size of 10, a byte of 30 is
    // vertex 3.
    state.rsp.drawIndexedTri((a & 0xFF) / Size, (b & 0xFF) / Size, (c & 0xFF) / Size);
}
template <uint32_t Size> void triangle(State& state, Cursor& c) {
    drawTriangle<Size>(state, c->w1 >> 16, c->w1 >> 8, c->w1);
}
template <uint32_t Size> void quadrangle(State& state, Cursor& c) {
    // Both triangles start at the corner in the top byte and share the diagonal to the third
    // corner.
    drawTriangle<Size>(state, c->w1 >> 24, c->w1 >> 16, c->w1 >> 8);
    drawTriangle<Size>(state, c->w1 >> 24, c->w1 >> 8, c->w1);
}

/// Up to four triangles with vertex numbers of four bits: two in a byte of w1, the third in w0.
void fourTriangles(State& state, Cursor& c) {
    uint32_t thirds = c->w0;
    // Stops once the remaining pairs are all zero, so unused triangles at the end are not drawn. A
    // w1 of 0x21 with 3 in the lowest bits of w0 gives one triangle, 1, 2, 3.
    for (uint32_t pairs = c->w1; pairs != 0; pairs >>= 8, thirds >>= 4)
        state.rsp.drawIndexedTri(pairs & 15, pairs >> 4 & 15, thirds & 15);
}

} // namespace

void Commands::layOutOldControl(GBI& gbi) {
    // In the order of GBIConstant, which has to be kept. The last value, for culling both sides,
    // combines the two before it.
    gbi.constants = {0, 1, 0, 2, 0, 4, 2, 0x200, 0x1000, 0x2000, 0x3000};
    layOutSharedCommands(gbi, 0x00);

    auto& on = gbi.handlers;
    on[0x06] = displayList;
    on[0xB3] = setHalf2;
    on[0xB4] = setHalf1;
    on[0xB8] = endDisplayList;
    on[0xB9] = [](State& state, Cursor& c) { state.rsp.setOtherModeL(bits(c->w0, 0, 7), bits(c->w0, 8, 15), c->w1); };
    on[0xBA] = [](State& state, Cursor& c) { state.rsp.setOtherModeH(bits(c->w0, 0, 7), bits(c->w0, 8, 15), c->w1); };
    on[0xBC] = moveWord<false>;
}

/// What F3D and F3DEX have in common.
static void layOutGeometry(GBI& gbi) {
    // Must come first, since the entry for 0xBC is replaced below by the one that sets the fog.
    Commands::layOutOldControl(gbi);
    gbi.onTaskStart = setTaskDefaults;

    auto& on = gbi.handlers;
    on[0x01] = [](State& state, Cursor& c) { state.rsp.setMatrix(c->w1, uint8_t(bits(c->w0, 16, 23))); };
    on[0x03] = moveMemory;
    on[0xBC] = moveWord<true>;
    on[0xB6] = [](State& state, Cursor& c) { state.rsp.clearGeometryMode(c->w1); };
    on[0xB7] = [](State& state, Cursor& c) { state.rsp.setGeometryMode(c->w1); };
    on[0xBB] = [](State& state, Cursor& c) {
        state.rsp.setTexture(uint8_t(bits(c->w0, 8, 10)), uint8_t(bits(c->w0, 11, 13)), bits(c->w0, 0, 7) != 0,
                             uint16_t(c->w1 >> 16), uint16_t(c->w1));
    };
    on[0xBD] = [](State& state, Cursor& c) {
        if (c->w1 == 0) state.rsp.popModelView(1); // the projection has no stack
    };
}

void setUpF3D(GBI& gbi) {
    layOutGeometry(gbi);
    gbi.handlers[0x04] = [](State& state, Cursor& c) {
        // The count is stored less one, so that four bits reach 16: 0xF in bits 20 to 23 loads 16
        // vertices.
        state.rsp.setVertices(c->w1, bits(c->w0, 20, 23) + 1, bits(c->w0, 16, 19));
    };
    gbi.handlers[0xB5] = quadrangle<10>;
    gbi.handlers[0xBF] = triangle<10>;
}

void setUpF3DGE007(GBI& gbi) {
    setUpF3D(gbi);
    gbi.handlers[0xB1] = fourTriangles;
    // Takes the place of the matrix pop that setUpF3D put here, and so has to follow it.
    gbi.handlers[0xBD] = moveWord<true>;
}

void setUpF3DPD(GBI& gbi) {
    setUpF3D(gbi);
    gbi.handlers[0x04] = [](State& state, Cursor& c) {
        state.rsp.setVerticesIndexedColor(c->w1, bits(c->w0, 20, 23) + 1, bits(c->w0, 16, 19));
    };
    gbi.handlers[0x07] = [](State& state, Cursor& c) { state.rsp.setVertexColorBase(c->w1); };
    gbi.handlers[0xB1] = fourTriangles;
}

void setUpF3DWaveRace(GBI& gbi) {
    setUpF3D(gbi);
    gbi.handlers[0x04] = [](State& state, Cursor& c) {
        // The first vertex is given as an offset in steps of five, like the triangles' corners
        // below, while the count is stored as it is.
        state.rsp.setVertices(c->w1, bits(c->w0, 9, 15), bits(c->w0, 16, 23) / 5);
    };
    gbi.handlers[0xB1] = [](State& state, Cursor& c) {
        drawTriangle<5>(state, c->w0 >> 16, c->w0 >> 8, c->w0);
        drawTriangle<5>(state, c->w1 >> 16, c->w1 >> 8, c->w1);
    };
    gbi.handlers[0xB2] = Commands::setHalf2;
    gbi.handlers[0xB3] = Commands::setHalf1;
    // The halves sit one byte lower than in F3D. Unless this is cleared, 0xB4 would still
    // overwrite the first half.
    gbi.handlers[0xB4] = nullptr;
    gbi.handlers[0xB5] = quadrangle<5>;
    gbi.handlers[0xBF] = triangle<5>;
}

void setUpF3DEX(GBI& gbi) {
    layOutGeometry(gbi);
    // Unlike the F3D setups, this also restores the defaults when a display list loads the
    // microcode in the middle of a task.
    gbi.onLoad = setTaskDefaults;

    auto& on = gbi.handlers;
    // The first vertex is stored doubled, so its lowest bit, 16, is left out: 0x0402083F loads two
    // vertices from number 1 on.
    on[0x04] = [](State& state, Cursor& c) { state.rsp.setVertices(c->w1, bits(c->w0, 10, 15), bits(c->w0, 17, 23)); };
    on[0xAF] = Commands::loadMicrocode;
    on[0xB0] = Commands::branchOnDepth;
    on[0xB1] = Commands::twoTriangles;
    on[0xB2] = Commands::modifyVertex;
    on[0xB5] = [](State& state, Cursor& c) {
        // Numbers are doubled here as well. The first and third corners are used again for the
        // second triangle.
        const uint32_t a = bits(c->w1, 25, 31), b = bits(c->w1, 17, 23), third = bits(c->w1, 9, 15);
        state.rsp.drawIndexedTri(a, b, third);
        state.rsp.drawIndexedTri(a, third, bits(c->w1, 1, 7));
    };
    on[0xBF] = [](State& state, Cursor& c) { Commands::drawTriangle(state, c->w1); };
}

} // namespace Ulvo

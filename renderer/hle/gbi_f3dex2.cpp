/// The newer microcodes: geometry from 0x01 on, everything else from 0xD5 on.
#include "renderer/hle/display_list_interpreter.hpp"
#include "renderer/hle/gbi_commands.hpp"
#include "renderer/hle/state.hpp"

#include <algorithm>

namespace Ulvo {
namespace {

// The command holds this bit inverted: 0xDA flips it before the call, so a low byte of 0 reaches
// setMatrix as 1 and a low byte of 1 as 0.
constexpr uint32_t matrixPush = 1;

/// Microcodes without geometry keep something else where the others have the fog.
template <bool HasGeometry> void moveWord(State& state, Cursor& c) {
    // Bits 16 to 23 pick the target and the low half says where in it. For w0 = 0xDB060014 the
    // index is 6 and the offset 0x14, which makes segment 5. An index without a case is ignored.
    const uint32_t offset = bits(c->w0, 0, 15);
    switch (bits(c->w0, 16, 23)) {
    case 0: return state.rsp.insertMatrix(uint16_t(offset), c->w1);
    case 2: return state.rsp.setLightCount(c->w1 / 24);
    case 6: return state.rsp.setSegment(offset / 4, c->w1);
    case 8:
        if (HasGeometry) state.rsp.setFog(int16_t(c->w1 >> 16), int16_t(c->w1));
        return;
    case 10: return state.rsp.setLightColor(offset / 24, c->w1);
    case 12: return state.rsp.setModelViewProjDirty(c->w1 == 0);
    }
}

void moveMemory(State& state, Cursor& c) {
    const uint32_t offset = bits(c->w0, 8, 15); // 8 bytes each
    switch (bits(c->w0, 0, 7)) {
    case 8: return state.rsp.setViewport(c->w1);
    case 10: { // two look-at directions and then the lights, 24 bytes each
        // 24 bytes are 3 units of offset: 3 gives slot 1, the second direction, and 6 gives slot
        // 2, which is light 0. The mask keeps the slot at 10 or below, so the light's index never
        // passes 8.
        const uint32_t slot = (offset & 0x1F) / 3;
        if (slot < 2) return state.rsp.setLookAt(slot == 1, c->w1);
        return state.rsp.setLight(slot - 2, c->w1);
    }
    case 14: return state.rsp.forceMatrix(c->w1);
    }
}

/// The command has the field's length - 1 and what is left above the field.
struct ModeField {
    uint32_t length, shift;

    explicit ModeField(const DisplayListCommand& c) : length(bits(c.w0, 0, 7) + 1) {
        // With a low byte of 1 and a next byte of 10, the length is 2, used is 11 and the shift
        // 20: bits 20 and 21, with ten bits above them. Beyond 31 the unsigned subtraction would
        // wrap, so the shift stays 0.
        const uint32_t used = length - 1 + bits(c.w0, 8, 15);
        shift = used < 31 ? 31 - used : 0;
    }
};

/// The texture rectangle ends with its third word: what came before waits in the state.
void endTextureRectangle(State& state, Cursor& c) {
    state.rdpHalf2 = c->w1;
    const uint8_t pending = uint8_t(state.pendingRectW0 >> 24);
    if (pending == 0xE4 || pending == 0xE5)
        Commands::drawTextureRectangle(state, state.pendingRectW0, state.pendingRectW1, state.rdpHalf1, state.rdpHalf2);
}

// Indices sit doubled in their bytes: 0x00020406 names the vertices 1, 2 and 3. The first of them
// goes along as the third index of all three edges.
void drawOutline(State& state, uint32_t vertices, uint8_t width) {
    const uint32_t a = bits(vertices, 17, 23), b = bits(vertices, 9, 15), c = bits(vertices, 1, 7);
    state.rsp.drawIndexedLine(a, b, a, width);
    state.rsp.drawIndexedLine(b, c, a, width);
    state.rsp.drawIndexedLine(c, a, a, width);
}

} // namespace

// Families call this first and then replace entries: setUpF3DEX2 puts moveWord<true> at 0xDB and
// endTextureRectangle at 0xF1. Called after that, it would undo both.
void Commands::layOutNewControl(GBI& gbi) {
    gbi.constants = {0, 4, 0, 2, 0, matrixPush, 0, 0x200000, 0x200, 0x400, 0x600};
    layOutSharedCommands(gbi, 0xE0);

    auto& on = gbi.handlers;
    on[0xDB] = moveWord<false>;
    on[0xDD] = loadMicrocode;
    on[0xDE] = displayList;
    on[0xDF] = endDisplayList;
    on[0xE1] = setHalf1;
    on[0xE2] = [](State& state, Cursor& c) {
        const ModeField field(*c);
        state.rsp.setOtherModeL(field.length, field.shift, c->w1);
    };
    on[0xE3] = [](State& state, Cursor& c) {
        const ModeField field(*c);
        state.rsp.setOtherModeH(field.length, field.shift, c->w1);
    };
    on[0xEF] = [](State& state, Cursor& c) { state.rsp.setOtherMode(bits(c->w0, 0, 23), c->w1); };
    on[0xF1] = setHalf2;
}

void setUpF3DEX2(GBI& gbi) {
    Commands::layOutNewControl(gbi);

    auto& on = gbi.handlers;
    on[0x01] = [](State& state, Cursor& c) {
        const uint32_t count = bits(c->w0, 12, 19), end = bits(c->w0, 1, 7);
        // The command names the end, not the start: 0x0100400C has count 4 and end 6, so the first
        // vertex goes to slot 2.
        state.rsp.setVertices(c->w1, count, end - count);
    };
    on[0x02] = Commands::modifyVertex;
    on[0x04] = Commands::branchOnDepth;
    on[0x05] = [](State& state, Cursor& c) { Commands::drawTriangle(state, c->w0); };
    on[0x06] = on[0x07] = Commands::twoTriangles;
    on[0xD5] = [](State& state, Cursor& c) {
        // The flag is looked up when the command runs, because the microcodes of this family share
        // these handlers and differ in their flags.
        if (bits(c->w0, 0, 7) == 1 && state.core.interpreter->currentGBI->flagH) state.rsp.computeModelViewProj();
    };
    on[0xD7] = [](State& state, Cursor& c) {
        state.rsp.setTexture(uint8_t(bits(c->w0, 8, 10)), uint8_t(bits(c->w0, 11, 13)), bits(c->w0, 1, 7) != 0,
                             uint16_t(c->w1 >> 16), uint16_t(c->w1));
    };
    on[0xD8] = [](State& state, Cursor& c) { state.rsp.popModelView(c->w1 / 64); };
    on[0xD9] = [](State& state, Cursor& c) { state.rsp.modifyGeometryMode(bits(c->w0, 0, 23), c->w1); };
    on[0xDA] = [](State& state, Cursor& c) { state.rsp.setMatrix(c->w1, uint8_t(bits(c->w0, 0, 7) ^ matrixPush)); };
    on[0xDB] = moveWord<true>;
    on[0xDC] = moveMemory;
    on[0xE4] = on[0xE5] = [](State& state, Cursor& c) {
        state.pendingRectW0 = c->w0;
        state.pendingRectW1 = c->w1;
    };
    on[0xF1] = endTextureRectangle;
}

void setUpF3DZEX2(GBI& gbi) {
    setUpF3DEX2(gbi);
    gbi.handlers[0x04] = [](State& state, Cursor& c) {
        state.rsp.branchW(state.rdpHalf1, bits(c->w0, 1, 7), c->w1, c);
    };
}

void setUpL3DEX2(GBI& gbi) {
    setUpF3DEX2(gbi);
    auto& on = gbi.handlers;
    on[0x05] = [](State& state, Cursor& c) { drawOutline(state, c->w0, uint8_t(c->w1 >> 24)); };
    on[0x06] = on[0x07] = [](State& state, Cursor& c) {
        // The top byte of w1 is free of indices and holds the width for both triangles. The one in
        // w1 is drawn before the one in w0.
        drawOutline(state, c->w1, uint8_t(c->w1 >> 24));
        drawOutline(state, c->w0, uint8_t(c->w1 >> 24));
    };
    on[0x08] = [](State& state, Cursor& c) {
        const uint32_t a = bits(c->w0, 17, 23);
        state.rsp.drawIndexedLine(a, bits(c->w0, 9, 15), a, uint8_t(c->w0));
    };
}

} // namespace Ulvo

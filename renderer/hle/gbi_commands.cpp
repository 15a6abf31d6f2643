/*
 * Moves the cursor through display lists and unpacks the commands that several families share. A
 * call pushes the cursor on the return stack and then branches; the end of a list pops it again.
 * An address outside console memory counts as a list that ended at once, while endless recursion
 * ends the whole task. The halves stored by setHalf1 and setHalf2 stay in the state until a later
 * command, such as a microcode load, uses them.
 */
#include "renderer/hle/gbi_commands.hpp"

#include "platform/report_once.hpp"
#include "renderer/hle/display_list_interpreter.hpp"
#include "renderer/hle/state.hpp"

#include <cstdio>

namespace Ulvo {

static void reportList(const char* what, uint32_t address) {
    char place[40];
    std::snprintf(place, sizeof place, ": 0x%08X", address);
    platform::report_once(what, place);
}

void branchTo(State& state, Cursor& cursor, uint32_t address) {
    // Handlers may look at the two commands behind theirs.
    const uint8_t* target =
        state.rdramAddress(state.rsp.fromSegmentedAligned8(address), 3 * sizeof(DisplayListCommand));
    if (!target) { // one model less; everything else is drawn
        reportList("A display list outside the console's memory was left out", address);
        cursor = state.popReturnAddress();
        return;
    }
    // The walk adds one after the handler: for a target at 0x1000 the cursor is set to 0xFF8, and
    // 0x1000 runs next.
    cursor = reinterpret_cast<Cursor>(target) - 1;
}

namespace Commands {

constexpr size_t maxReturnAddresses = 1024;

void endTask(State& state, Cursor& cursor, const char* reason) {
    reportList(reason, uint32_t(reinterpret_cast<const uint8_t*>(cursor) - state.rdram));
    // Without this, the lists that called this one would still have their return addresses
    // waiting.
    state.returnStack.clear();
    cursor = nullptr;
}

void callList(State& state, Cursor& cursor, uint32_t address) {
    if (state.returnStack.size() >= maxReturnAddresses)
        return endTask(state, cursor, "A display list that calls itself without end was ended");
    // This has to come before the branch, which pops an address if its target is no good. The
    // caller then goes on behind its call.
    state.pushReturnAddress(cursor);
    branchTo(state, cursor, address);
}

void displayList(State& state, Cursor& c) {
    // With bit 16 set nothing is pushed, so the end of the new list returns to whoever called this
    // one.
    const bool comesBack = bits(c->w0, 16, 16) == 0;
    comesBack ? callList(state, c, c->w1) : branchTo(state, c, c->w1);
}

void endDisplayList(State& state, Cursor& c) { c = state.popReturnAddress(); }

void loadMicrocode(State& state, Cursor& c) { state.core.interpreter->loadMicrocode(c->w1, state.rdpHalf1, false); }

void setHalf1(State& state, Cursor& c) { state.rdpHalf1 = c->w1; }
void setHalf2(State& state, Cursor& c) { state.rdpHalf2 = c->w1; }

FixedRect rectangle(uint32_t upperLeft, uint32_t lowerRight) {
    return {int32_t(bits(upperLeft, 12, 23)), int32_t(bits(upperLeft, 0, 11)), int32_t(bits(lowerRight, 12, 23)),
            int32_t(bits(lowerRight, 0, 11))};
}

void drawTextureRectangle(State& state, uint32_t w0, uint32_t w1, uint32_t coordinates, uint32_t steps) {
    const auto high = [](uint32_t word) { return int16_t(word >> 16); };
    const auto low = [](uint32_t word) { return int16_t(word); };
    // The lower right corner comes first, in w0, so the words are passed the other way round.
    state.rdp.texRect(rectangle(w1, w0), uint8_t(bits(w1, 24, 26)),
                      {.s = high(coordinates),
                       .t = low(coordinates),
                       .dsdx = high(steps),
                       .dtdy = low(steps),
                       .flip = bits(w0, 24, 24) != 0});
}

void textureRectangle(State& state, Cursor& c) {
    drawTextureRectangle(state, c->w0, c->w1, c[1].w1, c[2].w1);
    c += 2;
}

void drawTriangle(State& state, uint32_t word) {
    // Vertex numbers are stored doubled, hence the skipped lowest bits: 0x020406 means vertices 1,
    // 2 and 3.
    state.rsp.drawIndexedTri(bits(word, 17, 23), bits(word, 9, 15), bits(word, 1, 7));
}

void twoTriangles(State& state, Cursor& c) {
    drawTriangle(state, c->w0);
    drawTriangle(state, c->w1);
}

void modifyVertex(State& state, Cursor& c) { state.rsp.modifyVertex(bits(c->w0, 1, 15), bits(c->w0, 16, 23), c->w1); }

void branchOnDepth(State& state, Cursor& c) { state.rsp.branchZ(state.rdpHalf1, bits(c->w0, 1, 11), c->w1, c); }

void layOutSharedCommands(GBI& gbi, uint8_t noOperationByte) {
    gbi.handlers[noOperationByte] = noOperation;
    // These take the places of the RDP's own 0xFD to 0xFF, so they must be laid out after
    // layOutRDPCommands, or segmented addresses would go unresolved.
    gbi.handlers[0xFD] = [](State& state, Cursor& c) { setTextureImage(state.rsp, *c); };
    gbi.handlers[0xFE] = [](State& state, Cursor& c) { state.rsp.setDepthImage(c->w1); };
    gbi.handlers[0xFF] = [](State& state, Cursor& c) { setColorImage(state.rsp, *c); };
}

} // namespace Commands
} // namespace Ulvo

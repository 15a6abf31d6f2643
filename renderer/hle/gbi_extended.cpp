/// Commands that no console microcode has: for wider screens, for in-between frames, and to push and pop most of the
/// state. The game switches them on with a marked no-operation command that names a command byte.
#include "renderer/hle/display_list_interpreter.hpp"
#include "renderer/hle/gbi_commands.hpp"
#include "renderer/hle/state.hpp"

#include <cstring>
#include <iterator>

namespace Ulvo {
namespace {

// Compared with the lower 24 bits of w0, so that an ordinary no-operation command, which has 0
// there, does nothing.
constexpr uint32_t markerValue = 0x554C56;

// The values are what games write into the top four bits of w1, so the order must not change.
enum class Marker : uint32_t {
    WriteVersion, // tells the game that somebody understands the commands
    Enable,
    Disable,
    Call,
    Branch,
};
constexpr uint32_t version = 1;

int16_t high(uint32_t word) { return int16_t(word >> 16); }
int16_t low(uint32_t word) { return int16_t(word); }

/// The command behind the current one, which is part of it.
const DisplayListCommand& operand(Cursor& cursor) { return *++cursor; }

// Unlike Commands::rectangle, which reads 12 bits without a sign, this takes signed halves of 16
// bits. Corners can thus lie left of or above the origin: 0xFFFC0008 is x = -4, y = 8.
FixedRect rectangle(const DisplayListCommand& c) { return {high(c.w0), low(c.w0), high(c.w1), low(c.w1)}; }

RectAlign origins(uint32_t left, uint32_t right) {
    return {.leftOrigin = uint16_t(left), .rightOrigin = uint16_t(right)};
}

void addOffsets(RectAlign& align, const DisplayListCommand& c) {
    align.leftOffset = high(c.w0);
    align.topOffset = low(c.w0);
    align.rightOffset = high(c.w1);
    align.bottomOffset = low(c.w1);
}

void drawAlignedTextureRectangle(State& state, Cursor& c) {
    // Read before operand() moves the cursor; afterwards c->w1 would belong to the next command.
    const uint32_t w1 = c->w1;
    // The operands are fetched in statements of their own because the order matters, and C++
    // doesn't fix the order in which a function's arguments are evaluated.
    const FixedRect rect = rectangle(operand(c));
    const DisplayListCommand& texture = operand(c);
    state.rdp.texRectAligned(rect, uint8_t(bits(w1, 0, 2)),
                             {.s = high(texture.w0),
                              .t = low(texture.w0),
                              .dsdx = high(texture.w1),
                              .dtdy = low(texture.w1),
                              .flip = bits(w1, 7, 7) != 0}, // shares its bit with the left origin
                             origins(bits(w1, 3, 14), bits(w1, 15, 26)));
}

void drawAlignedFillRectangle(State& state, Cursor& c) {
    const RectAlign align = origins(bits(c->w1, 0, 11), bits(c->w1, 12, 23));
    state.rdp.fillRectAligned(rectangle(operand(c)), align);
}

void setAlignedViewport(State& state, Cursor& c) {
    const uint16_t origin = uint16_t(bits(c->w1, 0, 11));
    state.rsp.setViewportAligned(operand(c).w1, origin, 0, 0);
}

void setAlignedScissor(State& state, Cursor& c) {
    const uint32_t w1 = c->w1;
    state.rdp.setScissorAligned(uint8_t(bits(w1, 0, 1)), rectangle(operand(c)),
                                origins(bits(w1, 2, 13), bits(w1, 14, 25)));
}

void setRectAlign(State& state, Cursor& c) {
    RectAlign align = origins(bits(c->w1, 0, 11), bits(c->w1, 12, 23));
    addOffsets(align, operand(c));
    state.rdp.setRectAlign(align);
}

void setViewportAlign(State& state, Cursor& c) {
    const uint16_t origin = uint16_t(bits(c->w1, 0, 11));
    const uint32_t offsets = operand(c).w0;
    state.rsp.setViewportAlign(origin, high(offsets), low(offsets));
}

void setScissorAlign(State& state, Cursor& c) {
    RectAlign align = origins(bits(c->w1, 0, 11), bits(c->w1, 12, 23));
    addOffsets(align, operand(c));
    const DisplayListCommand& bounds = operand(c);
    // The casts undo the sign that high() and low() gave: 0xFFFF becomes -1 and then 65535 again.
    align.minX = uint16_t(high(bounds.w0));
    align.minY = uint16_t(low(bounds.w0));
    align.maxX = uint16_t(high(bounds.w1));
    align.maxY = uint16_t(low(bounds.w1));
    state.rdp.setScissorAlign(align);
}

// Unpacks the word that setting and editing a group have in common. Two-bit settings fill bits 3
// to 18, between the single bits. 0xD, for example, means push, no projection, decompose, and 1
// for the position. The id is not in the word, so setTransformGroup adds it from its first
// command.
struct TransformGroupCommand {
    TransformGroup group;
    bool push, projection;

    explicit TransformGroupCommand(uint32_t word) : push(word & 1), projection(word >> 1 & 1) {
        const auto setting = [&](unsigned first) { return uint8_t(bits(word, first, first + 1)); };
        group.decompose = uint8_t(bits(word, 2, 2));
        group.position = setting(3);
        group.rotation = setting(5);
        group.scale = setting(7);
        group.skew = setting(9);
        group.perspective = setting(11);
        group.vertex = setting(13);
        group.tile = setting(15);
        group.order = setting(17);
        group.editable = uint8_t(bits(word, 19, 19));
    }
};

void setTransformGroup(State& state, Cursor& c) {
    const uint32_t id = c->w1;
    TransformGroupCommand command(operand(c).w0);
    command.group.id = id;
    state.rsp.setTransformGroup(command.group, command.push, command.projection);
}

void editTransformGroup(State& state, Cursor& c) {
    const uint32_t address = c->w1;
    const TransformGroupCommand command(operand(c).w0);
    // Charged ahead of the edit and growing with the number of recorded addresses: 1600 of them
    // cost 100, fewer than 16 cost nothing.
    state.core.interpreter->spend(state.drawData().transformsByAddress.size() / 16);
    state.rsp.editTransformGroups(address, command.group, command.projection);
}

void setVerticesWithVelocity(State& state, Cursor& c) {
    const uint32_t w1 = c->w1;
    state.rsp.setVerticesWithVelocity(operand(c).w1, bits(w1, 8, 15), bits(w1, 0, 7));
}

// These two turn a method without arguments into a handler, which saves a lambda for each push and
// pop.
template <void (RSP::*Operation)()> void rsp(State& state, Cursor&) { (state.rsp.*Operation)(); }
template <void (RDP::*Operation)()> void rdp(State& state, Cursor&) { (state.rdp.*Operation)(); }

bool lowestBit(Cursor c) { return c->w1 & 1; }

constexpr uint32_t popTransformGroups = 13;

// The index is the command's number as games send it. New commands therefore go at the end, and
// nothing may be removed or moved; a null entry, like the first two, is skipped.
constexpr CommandHandler handlers[] = {
    nullptr,
    nullptr,
    drawAlignedTextureRectangle,
    drawAlignedFillRectangle,
    setAlignedViewport,
    setAlignedScissor,
    setRectAlign,
    setViewportAlign,
    setScissorAlign,
    [](State& state, Cursor& c) { state.setRefreshRateOverride(uint16_t(c->w1)); },
    [](State& state, Cursor& c) { state.rsp.vertexTestZ(bits(c->w1, 0, 7)); }, // 10
    rsp<&RSP::endVertexTestZ>,
    setTransformGroup,
    [](State& state, Cursor& c) { state.rsp.popTransformGroup(uint8_t(c->w1), bits(c->w0, 8, 8) != 0); },
    [](State& state, Cursor& c) { state.rdp.setExtendedFlagA(lowestBit(c)); },
    [](State& state, Cursor& c) { state.rdp.setExtendedFlagB(uint8_t(bits(c->w1, 0, 1))); },
    [](State& state, Cursor& c) { state.rdp.setExtendedFlagC(lowestBit(c)); },
    [](State& state, Cursor& c) { state.rsp.setForceBranch(lowestBit(c)); },
    [](State& state, Cursor& c) { state.setRenderToRamOverride(lowestBit(c)); },
    editTransformGroup,
    setVerticesWithVelocity, // 20
    rsp<&RSP::pushViewport>,
    rsp<&RSP::popViewport>,
    rdp<&RDP::pushScissor>,
    rdp<&RDP::popScissor>,
    rsp<&RSP::pushOtherMode>,
    rsp<&RSP::popOtherMode>,
    rdp<&RDP::pushCombine>,
    rdp<&RDP::popCombine>,
    rsp<&RSP::pushProjection>,
    rsp<&RSP::popProjection>, // 30
    rdp<&RDP::pushEnvColor>,
    rdp<&RDP::popEnvColor>,
    rdp<&RDP::pushBlendColor>,
    rdp<&RDP::popBlendColor>,
    rdp<&RDP::pushFogColor>,
    rdp<&RDP::popFogColor>,
    rdp<&RDP::pushFillColor>,
    rdp<&RDP::popFillColor>,
    rdp<&RDP::pushPrimColor>,
    rdp<&RDP::popPrimColor>, // 40
    rsp<&RSP::pushGeometryMode>,
    rsp<&RSP::popGeometryMode>,
    [](State& state, Cursor& c) { state.setDitherNoiseStrength(float(uint16_t(c->w1)) / 1024); },
    [](State& state, Cursor& c) { state.setExtendedAddressing(lowestBit(c)); },
    [](State& state, Cursor& c) { state.rsp.setNoN(!lowestBit(c)); },
};
// Notices a row that was lost or added by accident, which would shift all numbers behind it.
static_assert(std::size(handlers) == 46);

void writeVersion(State& state, uint32_t address) {
    // If the address isn't in console memory, nothing is written and the game finds no version
    // there.
    if (uint8_t* place = state.rdramAddress(state.rsp.fromSegmentedAligned8(address), sizeof version))
        std::memcpy(place, &version, sizeof version);
}

} // namespace

void Commands::noOperation(State& state, Cursor& c) {
    if (bits(c->w0, 0, 23) != markerValue) return;
    // The marker takes the top four bits, which leaves 28 for the argument. A w1 of 0x10000064
    // means Enable with 0x64 as the command byte. For the addresses, bits 24 to 27 are still there
    // to hold a segment number.
    const uint32_t argument = bits(c->w1, 0, 27);
    // Values above 4 match no case and are ignored.
    switch (Marker(bits(c->w1, 28, 31))) {
    case Marker::WriteVersion: return writeVersion(state, argument);
    case Marker::Enable: return state.setExtendedCommandByte(uint8_t(argument));
    case Marker::Disable: return state.clearExtendedCommandByte();
    case Marker::Call: return callList(state, c, argument);
    case Marker::Branch: return branchTo(state, c, argument);
    }
}

void Commands::extended(State& state, Cursor& c) {
    // Whether a pop is for projections stands among the bits of the command's number.
    const uint32_t word = bits(c->w0, 0, 23), number = word == (popTransformGroups | 0x100) ? popTransformGroups : word;
    // For a pop with the projection bit, 0x10D, the number was reduced to 13 above; the handler
    // reads bit 8 from w0 itself. Numbers from 46 on are ignored.
    if (number < std::size(handlers) && handlers[number]) handlers[number](state, c);
}

} // namespace Ulvo

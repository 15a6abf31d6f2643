/// Commands that several families of microcodes share, and what they are made of.
#pragma once

#include "renderer/common/fixed_rect.hpp"
#include "renderer/hle/gbi.hpp"

namespace Ulvo::Commands {

/// Leaves the list and all that called it.
void endTask(State& state, Cursor& cursor, const char* reason);

/// Goes on at a segmented address and comes back when the list there ends.
void callList(State& state, Cursor& cursor, uint32_t address);

void displayList(State& state, Cursor& cursor);
void endDisplayList(State& state, Cursor& cursor);
void loadMicrocode(State& state, Cursor& cursor);
void setHalf1(State& state, Cursor& cursor);
void setHalf2(State& state, Cursor& cursor);

/// The RSP resolves segmented addresses, the RDP takes them as they are.
template <class Processor> void setColorImage(Processor& processor, const DisplayListCommand& c) {
    processor.setColorImage(uint8_t(bits(c.w0, 21, 23)), uint8_t(bits(c.w0, 19, 20)), uint16_t(bits(c.w0, 0, 11) + 1),
                            c.w1);
}
template <class Processor> void setTextureImage(Processor& processor, const DisplayListCommand& c) {
    processor.setTextureImage(uint8_t(bits(c.w0, 21, 23)), uint8_t(bits(c.w0, 19, 20)), uint16_t(bits(c.w0, 0, 11) + 1),
                              c.w1);
}

/// What all families do alike: the images, and a no-operation command that can switch on the renderer's own ones.
void layOutSharedCommands(GBI& gbi, uint8_t noOperationByte);

// Constants, and the commands that control a list and its modes, in the older and the newer layout.
void layOutOldControl(GBI& gbi);
void layOutNewControl(GBI& gbi);

/// The corners' x and y lie in the lowest 24 bits of a word.
FixedRect rectangle(uint32_t upperLeft, uint32_t lowerRight);

/// The words are the command's own, then s and t, then their steps.
void drawTextureRectangle(State& state, uint32_t w0, uint32_t w1, uint32_t coordinates, uint32_t steps);
/// Takes the two commands behind it along.
void textureRectangle(State& state, Cursor& cursor);

/// A triangle as the RDP itself takes it, by its edges and gradients. Only as a raw command.
void rawTriangle(State& state, Cursor& cursor);

/// Three vertex numbers of seven bits.
void drawTriangle(State& state, uint32_t word);
void twoTriangles(State& state, Cursor& cursor);
void modifyVertex(State& state, Cursor& cursor);
void branchOnDepth(State& state, Cursor& cursor);

void noOperation(State& state, Cursor& cursor);
/// One of the renderer's own commands.
void extended(State& state, Cursor& cursor);

} // namespace Ulvo::Commands

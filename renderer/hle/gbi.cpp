/*
 * Fills a handler table with the RDP's commands, whose handlers cut bit fields out of the command
 * words and hand them to state.rdp. Handlers of the same shape come from templates that take the
 * RDP method as an argument. The same numbers serve both placements, since layOutRDPCommands moves
 * the base it counts from. Full sync calls no RDP method: it charges the interpreter, then runs
 * the callback and raises the interrupt.
 */
#include "renderer/hle/gbi.hpp"

#include "renderer/hle/display_list_interpreter.hpp"
#include "renderer/hle/gbi_commands.hpp"
#include "renderer/hle/state.hpp"

#include <algorithm>

namespace Ulvo {
namespace {

uint8_t tileOf(const DisplayListCommand& c) { return uint8_t(bits(c.w1, 24, 26)); }

// The method is a template argument, not a captured value, so that each instance is a plain
// function and fits into CommandHandler.
template <void (RDP::*Operation)(uint8_t, uint16_t, uint16_t, uint16_t, uint16_t)>
void onTile(State& state, Cursor& c) {
    (state.rdp.*Operation)(tileOf(*c), uint16_t(bits(c->w0, 12, 23)), uint16_t(bits(c->w0, 0, 11)),
                           uint16_t(bits(c->w1, 12, 23)), uint16_t(bits(c->w1, 0, 11)));
}

template <void (RDP::*SetColor)(uint32_t)> void color(State& state, Cursor& c) { (state.rdp.*SetColor)(c->w1); }

void setTile(State& state, Cursor& c) {
    state.rdp.setTile(tileOf(*c), {.fmt = uint8_t(bits(c->w0, 21, 23)),
                                   .siz = uint8_t(bits(c->w0, 19, 20)),
                                   .line = uint16_t(bits(c->w0, 9, 17)),
                                   .tmem = uint16_t(bits(c->w0, 0, 8)),
                                   .palette = uint8_t(bits(c->w1, 20, 23)),
                                   .cms = uint8_t(bits(c->w1, 8, 9)),
                                   .cmt = uint8_t(bits(c->w1, 18, 19)),
                                   .masks = uint8_t(bits(c->w1, 4, 7)),
                                   .maskt = uint8_t(bits(c->w1, 14, 17)),
                                   .shifts = uint8_t(bits(c->w1, 0, 3)),
                                   .shiftt = uint8_t(bits(c->w1, 10, 13))});
}

void setConvert(State& state, Cursor& c) {
    // Six fields of nine bits. The third straddles the words: its upper four bits end w0 and its
    // lower five begin w1, so 0xF and 0x1F there give 511.
    state.rdp.setConvert({int32_t(bits(c->w0, 13, 21)), int32_t(bits(c->w0, 4, 12)),
                          int32_t(bits(c->w0, 0, 3) << 5 | bits(c->w1, 27, 31)), int32_t(bits(c->w1, 18, 26)),
                          int32_t(bits(c->w1, 9, 17)), int32_t(bits(c->w1, 0, 8))});
}

void fullSync(State& state, Cursor&) {
    constexpr size_t cost = 40'000; // a list that ends a hundred frames isn't one of a game
    state.core.interpreter->spend(cost);
    // The callback is optional. It runs before the interrupt, so its own work is done when the
    // interrupt is raised.
    if (state.onFullSync) state.onFullSync();
    state.raiseDPInterrupt();
}

void rawTextureRectangle(State& state, Cursor& c) {
    // Raw, the coordinates and steps fill both words of one command. In a display list each has a
    // command of its own and lies in its w1.
    Commands::drawTextureRectangle(state, c->w0, c->w1, c[1].w0, c[1].w1);
}

} // namespace

void layOutRDPCommands(GBI& gbi, CommandPlacement placement) {
    const bool isRaw = placement == CommandPlacement::Raw;
    // 0x24 thus lands on 0xE4 in a display list, and 0x3F on 0xFF, the last entry of the table.
    CommandHandler* on = &gbi.handlers[isRaw ? 0 : 0xC0];

    // One handler does for both bytes because they differ in bit 24 of w0, which
    // drawTextureRectangle reads as the flip.
    on[0x24] = on[0x25] = isRaw ? rawTextureRectangle : Commands::textureRectangle;
    if (isRaw) std::fill_n(&on[0x08], 8, Commands::rawTriangle);
    on[0x29] = fullSync;
    on[0x2A] = [](State& state, Cursor& c) {
        state.rdp.setKeyGB(uint8_t(bits(c->w1, 24, 31)), uint8_t(bits(c->w1, 16, 23)), uint8_t(bits(c->w1, 8, 15)),
                           uint8_t(bits(c->w1, 0, 7)));
    };
    on[0x2B] = [](State& state, Cursor& c) {
        state.rdp.setKeyR(uint8_t(bits(c->w1, 8, 15)), uint8_t(bits(c->w1, 0, 7)));
    };
    on[0x2C] = setConvert;
    on[0x2D] = [](State& state, Cursor& c) {
        state.rdp.setScissor(uint8_t(bits(c->w1, 24, 25)), Commands::rectangle(c->w0, c->w1));
    };
    on[0x2E] = [](State& state, Cursor& c) {
        state.rdp.setPrimDepth(uint16_t(bits(c->w1, 16, 31)), uint16_t(bits(c->w1, 0, 15)));
    };
    on[0x2F] = [](State& state, Cursor& c) { state.rdp.setOtherMode(bits(c->w0, 0, 23), c->w1); };
    on[0x30] = onTile<&RDP::loadTLUT>;
    on[0x32] = onTile<&RDP::setTileSize>;
    on[0x33] = onTile<&RDP::loadBlock>;
    on[0x34] = onTile<&RDP::loadTile>;
    on[0x35] = setTile;
    // The words are swapped compared with the scissor: here the upper left corner is in w1.
    on[0x36] = [](State& state, Cursor& c) { state.rdp.fillRect(Commands::rectangle(c->w1, c->w0)); };
    on[0x37] = color<&RDP::setFillColor>;
    on[0x38] = color<&RDP::setFogColor>;
    on[0x39] = color<&RDP::setBlendColor>;
    on[0x3A] = [](State& state, Cursor& c) {
        state.rdp.setPrimColor(uint8_t(bits(c->w0, 0, 7)), uint8_t(bits(c->w0, 8, 12)), c->w1);
    };
    on[0x3B] = color<&RDP::setEnvColor>;
    // The command byte stays in bits 24 to 31 of the value.
    on[0x3C] = [](State& state, Cursor& c) { state.rdp.setCombine(uint64_t(c->w1) << 32 | c->w0); };
    on[0x3D] = [](State& state, Cursor& c) { Commands::setTextureImage(state.rdp, *c); };
    on[0x3E] = [](State& state, Cursor& c) { state.rdp.setDepthImage(c->w1); };
    on[0x3F] = [](State& state, Cursor& c) { Commands::setColorImage(state.rdp, *c); };
}

} // namespace Ulvo

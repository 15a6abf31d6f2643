/// The microcodes that draw in two dimensions: backgrounds, and textures for whoever draws them. Their sprites aren't
/// drawn.
#include "platform/report_once.hpp"
#include "renderer/common/console_memory.hpp"
#include "renderer/hle/backgrounds.hpp"
#include "renderer/hle/gbi_commands.hpp"
#include "renderer/hle/state.hpp"

namespace Ulvo {
namespace {

/// A load of the RDP as the game keeps it in memory, with a note of what is loaded already.
struct ObjectTexture {
    static constexpr uint32_t size = 24;
    enum Load : uint32_t { TLUT = 0x30, Block = 0x33, Tile = 0x34 };

    uint32_t type, image;
    uint16_t tmem, length, line, status; // a length of n is n + 1; the line is a block's dxt or a tile's last row
    uint32_t flag, mask;

    ObjectTexture(const uint8_t* memory, uint32_t address) {
        const auto word = [&](uint32_t offset) { return readConsoleWord(memory, address + offset); };
        const auto half = [&](uint32_t offset) { return readConsoleHalf(memory, address + offset); };
        type = word(0), image = word(4), tmem = half(8), length = half(10), line = half(12), status = half(14);
        flag = word(16), mask = word(20);
    }
};

void loadObjectTexture(State& state, Cursor& c) {
    const uint32_t address = state.rsp.fromSegmentedAligned8(c->w1);
    if (!state.rdramAddress(address, ObjectTexture::size)) return;
    const ObjectTexture texture(state.rdram, address);
    uint32_t& status = state.rsp.objStatus[texture.status / 4 % state.rsp.objStatus.size()];
    if ((status & texture.mask) == texture.flag) return;
    status = (status & ~texture.mask) | (texture.flag & texture.mask);

    constexpr uint8_t tile = 7;
    RDP& rdp = state.rdp;
    const uint32_t width = texture.length + 1u, isTile = bits(texture.type, 16, 23);
    rdp.setTextureImage(FormatRGBA, Size16Bit, uint16_t(width), state.rsp.fromSegmented(texture.image));
    rdp.setTile(tile, {.siz = uint8_t(bits(texture.type, 11, 12)),
                       .line = uint16_t(isTile ? width / 4 : 0),
                       .tmem = uint16_t(texture.tmem & 511)});
    const uint16_t lastTexel = uint16_t(texture.length * 4 & 0xFFF), line = texture.line & 0xFFF;
    switch (bits(texture.type, 0, 5)) {
    case ObjectTexture::TLUT: return rdp.loadTLUT(tile, 0, 0, lastTexel, 0);
    case ObjectTexture::Tile: return rdp.loadTile(tile, 0, 0, lastTexel, line);
    case ObjectTexture::Block: return rdp.loadBlock(tile, 0, 0, lastTexel + 3, line); // its length is in words
    }
}

void drawObject(State&, Cursor&) {
    platform::report_once("The sprites of this game's two-dimensional microcode aren't drawn.");
}

void loadAndDrawObject(State& state, Cursor& c) {
    loadObjectTexture(state, c);
    drawObject(state, c);
}

template <bool InCopyMode> void background(State& state, Cursor& c) { drawBackground(state, c->w1, InCopyMode); }

/// Takes the two commands behind it along when they are its own.
template <uint8_t HalfByte> void textureRectangle(State& state, Cursor& c) {
    if (c[1].byte() == HalfByte) Commands::textureRectangle(state, c);
}

void setRenderMode(State& state, Cursor& c) { state.rsp.setObjRenderMode(c->w1); }

} // namespace

void setUpS2DEX(GBI& gbi) {
    Commands::layOutOldControl(gbi);
    gbi.onTaskStart = [](State& state) { state.rsp.objRenderMode = 0; };

    auto& on = gbi.handlers;
    on[0x01] = background<false>;
    on[0x02] = background<true>;
    on[0x03] = on[0x04] = on[0xB2] = drawObject;
    on[0xAF] = Commands::loadMicrocode;
    on[0xB1] = setRenderMode;
    on[0xC1] = loadObjectTexture;
    on[0xC2] = on[0xC3] = on[0xC4] = loadAndDrawObject;
    on[0xE4] = on[0xE5] = textureRectangle<0xB4>;
}

void setUpS2DEX2(GBI& gbi) {
    Commands::layOutNewControl(gbi);
    gbi.onTaskStart = gbi.onLoad = [](State& state) {
        state.rsp.objRenderMode = 0;
        state.rsp.objStatus = {};
    };

    auto& on = gbi.handlers;
    on[0x01] = on[0x02] = on[0xDA] = drawObject;
    on[0x05] = loadObjectTexture;
    on[0x06] = on[0x07] = on[0x08] = loadAndDrawObject;
    on[0x09] = background<false>;
    on[0x0A] = background<true>;
    on[0x0B] = setRenderMode;
    on[0xE4] = on[0xE5] = textureRectangle<0xE1>;
}

} // namespace Ulvo

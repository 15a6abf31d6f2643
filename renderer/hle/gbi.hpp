/// What a display list's commands do: one table of handlers for each family of microcodes.
#pragma once

#include <array>
#include <cstdint>

namespace Ulvo {

class State;

/// A command in console memory, whose words the host reads as they lie there.
struct DisplayListCommand {
    uint32_t w0 = 0; // the command byte is in its top bits
    uint32_t w1 = 0;

    uint8_t byte() const { return uint8_t(w0 >> 24); }
};
static_assert(sizeof(DisplayListCommand) == 8);

/// The command that is being run. Handlers may read the two commands behind it, move the cursor past those they took,
/// set it one command before a target, since the walk goes on by one, or make it null, which ends the list.
using Cursor = const DisplayListCommand*;

using CommandHandler = void (*)(State& state, Cursor& cursor);
using MicrocodeCallback = void (*)(State& state);

/// Bits first to last of a word, the lowest being 0.
constexpr uint32_t bits(uint32_t word, unsigned first, unsigned last) {
    return uint32_t((word & ((uint64_t(2) << last) - 1)) >> first);
}

enum class GBIFamily : uint32_t {
    None, // known, but only its RDP commands are interpreted
    RawRDP,
    F3D,
    F3DGE007,
    F3DPD,
    F3DWaveRace,
    F3DEX,
    F3DEX2,
    F3DZEX2,
    S2DEX,
    S2DEX2,
    L3DEX2,
    Count
};

/// Parameters that mean the same in every family but differ in value.
enum GBIConstant : uint32_t {
    MatrixModelView,
    MatrixProjection,
    MatrixMultiply,
    MatrixLoad,
    MatrixNoPush,
    MatrixPush,
    TextureEnable,
    ShadingSmooth,
    CullFront,
    CullBack,
    CullBoth,
    GBIConstantCount
};

/// What sets the microcodes of one family apart.
struct GBIFlags {
    bool flagLX = false;
    bool flagNoN = false; // no clipping at the near plane
    bool flagRej = false;
    bool flagH = false; // has the command that multiplies the matrices
    bool pointLighting = false;
};

/// The flags are those of the microcode that was found last.
struct GBI : GBIFlags {
    GBIFamily family = GBIFamily::None;
    MicrocodeCallback onTaskStart = nullptr;    // when a task starts with this microcode
    MicrocodeCallback onLoad = nullptr;         // when a display list loads it
    std::array<CommandHandler, 256> handlers{}; // by command byte; null ones are skipped
    std::array<uint32_t, GBIConstantCount> constants{};
};

enum class CommandPlacement { DisplayList, Raw };

/// The RDP's commands, which are the same for all microcodes: from 0xC0 on in display lists, from 0 on when they are
/// sent to the RDP itself.
void layOutRDPCommands(GBI& gbi, CommandPlacement placement);

void setUpF3D(GBI& gbi);
void setUpF3DGE007(GBI& gbi);
void setUpF3DPD(GBI& gbi);
void setUpF3DWaveRace(GBI& gbi);
void setUpF3DEX(GBI& gbi);
void setUpF3DEX2(GBI& gbi);
void setUpF3DZEX2(GBI& gbi);
void setUpL3DEX2(GBI& gbi);
void setUpS2DEX(GBI& gbi);
void setUpS2DEX2(GBI& gbi);

/// Goes on at a segmented address. Where no commands can be, the list counts as empty.
void branchTo(State& state, Cursor& cursor, uint32_t address);

} // namespace Ulvo

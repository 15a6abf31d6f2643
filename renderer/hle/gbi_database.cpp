/// The microcodes that we know, and how their segments begin.
#include "renderer/hle/gbi_manager.hpp"

#include <string_view>

namespace Ulvo {
namespace {

// clang-format off
constexpr GBIDescriptor descriptors[] = {
    {"2.0D, 04-01-96 (F3D.NoN SDK Unknown)", GBIFamily::None, {.flagNoN = true}},
    {"F3DTEX/A 1.23", GBIFamily::None},
    {"F3DFLX2.fifo 2.03F.ReJ", GBIFamily::None, {.flagLX = true, .flagRej = true}},
    {"F3DAM2.fifo 2.05", GBIFamily::None},
    {"F3DEX2.fifo 2.08 (Cruis'n Exotica)", GBIFamily::None},
    {"F3DEX2.NoN.fifo 2.05 (Acclaim)", GBIFamily::None, {.flagNoN = true}},
    {"2.0H, 02-12-97 (S2D)", GBIFamily::None},
    {"2.0H, 02-12-97 (S2D Variant)", GBIFamily::None},
    {"2.0H, 02-12-97 (S2D.fifo)", GBIFamily::None},
    {"2.0H, 02-12-97 (S2D.fifo Variant)", GBIFamily::None},
    {"2.0D, 04-01-96 (L3D Blast Corps)", GBIFamily::None},
    {"L3DEX 1.00", GBIFamily::None},
    {"L3DEX 1.21", GBIFamily::None},
    {"L3DEX 1.23 (Variant)", GBIFamily::None},
    {"L3DEX 1.23", GBIFamily::None},
    {"L3DEX2.fifo 2.05 (Acclaim)", GBIFamily::None},
    {"ZSortp 0.33", GBIFamily::None},
    {"2.0D, 04-01-96 (F3D SDK 2.0E)", GBIFamily::F3D},
    {"2.0D, 04-01-96 (F3D SDK 2.0F)", GBIFamily::F3D},
    {"2.0G, 09-30-96 (F3D SDK Unknown)", GBIFamily::F3D},
    {"2.0H, 02-12-97 (F3D SDK Unknown)", GBIFamily::F3D},
    {"2.0D, 04-01-96 (F3D.fifo SDK 2.0E)", GBIFamily::F3D},
    {"2.0D, 04-01-96 (F3D.NoN SDK 2.0E)", GBIFamily::F3D, {.flagNoN = true}},
    {"2.0G, 09-30-96 (F3D.NoN SDK Unknown)", GBIFamily::F3D, {.flagNoN = true}},
    {"2.0D, 04-01-96 (F3D.NoN.fifo SDK 2.0E)", GBIFamily::F3D, {.flagNoN = true}},
    {"2.0D, 04-01-96 (F3D Blast Corps)", GBIFamily::F3D},
    {"2.0D, 04-01-96 (F3D.fifo SM64)", GBIFamily::F3D},
    {"2.0H, 02-12-97 (F3D.fifo SM64 SH/iQue)", GBIFamily::F3D},
    {"2.0D, 04-01-96 (F3D.fifo SDK 2.0F)", GBIFamily::F3D},
    {"2.0G, 09-30-96 (F3D Freaky Boy Proto)", GBIFamily::F3D},
    {"2.0D, 04-01-96 (F3D WG 3D Hockey)", GBIFamily::F3D},
    {"SW Version: 2.0G, 09-30-96 (GE007)", GBIFamily::F3DGE007},
    {"SW Version: Unknown (PD)", GBIFamily::F3DPD},
    {"SW Version: 2.0D, 04-01-96 (Wave Race)", GBIFamily::F3DWaveRace},
    {"F3DEX 0.95", GBIFamily::F3DEX},
    {"F3DLX 0.95", GBIFamily::F3DEX, {.flagLX = true}},
    {"F3DEX 0.96", GBIFamily::F3DEX},
    {"F3DEX 1.00", GBIFamily::F3DEX},
    {"F3DLP 0.96.Rej", GBIFamily::F3DEX, {.flagLX = true, .flagRej = true}},
    {"F3DEX 1.21", GBIFamily::F3DEX},
    {"F3DEX 1.23 (Variant)", GBIFamily::F3DEX},
    {"F3DEX 1.21 (Variant)", GBIFamily::F3DEX},
    {"F3DLX 1.21", GBIFamily::F3DEX, {.flagLX = true}},
    {"F3DLX 1.23 (Variant)", GBIFamily::F3DEX, {.flagLX = true}},
    {"F3DLX 1.21.Rej", GBIFamily::F3DEX, {.flagLX = true, .flagRej = true}},
    {"F3DLP 1.21.Rej", GBIFamily::F3DEX, {.flagLX = true, .flagRej = true}},
    {"F3DLX 1.22", GBIFamily::F3DEX, {.flagLX = true}},
    {"F3DEX 1.23", GBIFamily::F3DEX},
    {"F3DLX 1.23", GBIFamily::F3DEX, {.flagLX = true}},
    {"F3DLX 1.23.Rej", GBIFamily::F3DEX, {.flagLX = true, .flagRej = true}},
    {"F3DLX 1.23.Rej (Variant)", GBIFamily::F3DEX, {.flagLX = true, .flagRej = true}},
    {"F3DLP 1.23.Rej", GBIFamily::F3DEX, {.flagLX = true, .flagRej = true}},
    {"F3DEX.NoN 0.96", GBIFamily::F3DEX, {.flagNoN = true}},
    {"F3DEX.NoN 1.00", GBIFamily::F3DEX, {.flagNoN = true}},
    {"F3DLX.NoN 1.00", GBIFamily::F3DEX, {.flagLX = true, .flagNoN = true}},
    {"F3DEX.NoN 1.21", GBIFamily::F3DEX, {.flagNoN = true}},
    {"F3DEX.NoN 1.22", GBIFamily::F3DEX, {.flagNoN = true}},
    {"F3DEX.NoN 1.23 (Variant)", GBIFamily::F3DEX, {.flagNoN = true}},
    {"F3DEX.NoN 1.21 (Variant)", GBIFamily::F3DEX, {.flagNoN = true}},
    {"F3DLX.NoN 1.21", GBIFamily::F3DEX, {.flagLX = true, .flagNoN = true}},
    {"F3DLX.NoN 1.23 (Variant)", GBIFamily::F3DEX, {.flagLX = true, .flagNoN = true}},
    {"F3DEX.NoN 1.22 (Variant)", GBIFamily::F3DEX, {.flagNoN = true}},
    {"F3DEX.NoN 1.23", GBIFamily::F3DEX, {.flagNoN = true}},
    {"F3DLX.NoN 1.23", GBIFamily::F3DEX, {.flagLX = true, .flagNoN = true}},
    {"F3DEX2.fifo 2.03", GBIFamily::F3DEX2},
    {"F3DLX2.fifo 2.03.Rej", GBIFamily::F3DEX2, {.flagLX = true, .flagRej = true}},
    {"F3DEX2.fifo 2.04", GBIFamily::F3DEX2},
    {"F3DEX2.fifo 2.04H", GBIFamily::F3DEX2, {.flagH = true}},
    {"F3DEX2.fifo 2.05", GBIFamily::F3DEX2},
    {"F3DEX2.fifo 2.05.Rej", GBIFamily::F3DEX2, {.flagRej = true}},
    {"F3DEX2.fifo 2.06.Rej", GBIFamily::F3DEX2, {.flagRej = true}},
    {"F3DLX2.fifo 2.05.Rej", GBIFamily::F3DEX2, {.flagLX = true, .flagRej = true}},
    {"F3DLX2.fifo 2.06.Rej", GBIFamily::F3DEX2, {.flagLX = true, .flagRej = true}},
    {"F3DEX2.fifo 2.06", GBIFamily::F3DEX2},
    {"F3DEX2.fifo 2.07", GBIFamily::F3DEX2},
    {"F3DEX2.fifo 2.08", GBIFamily::F3DEX2},
    {"F3DEX2.fifo 2.08.Rej", GBIFamily::F3DEX2, {.flagRej = true}},
    {"F3DLX2.fifo 2.08.Rej", GBIFamily::F3DEX2, {.flagLX = true, .flagRej = true}},
    {"F3DEX2.fifo 2.08 (POSLIGHT)", GBIFamily::F3DEX2, {.pointLighting = true}},
    {"F3DEX2.xbus 2.05", GBIFamily::F3DEX2},
    {"F3DEX2.xbus 2.07", GBIFamily::F3DEX2},
    {"F3DLX2.xbus 2.07.Rej", GBIFamily::F3DEX2, {.flagLX = true, .flagRej = true}},
    {"F3DEX2.xbus 2.08", GBIFamily::F3DEX2},
    {"F3DLX2.xbus 2.08.Rej", GBIFamily::F3DEX2, {.flagLX = true, .flagRej = true}},
    {"F3DEX2.NoN.fifo 2.03", GBIFamily::F3DEX2, {.flagNoN = true}},
    {"F3DEX2.NoN.fifo 2.04", GBIFamily::F3DEX2, {.flagNoN = true}},
    {"F3DEX2.NoN.fifo 2.05", GBIFamily::F3DEX2, {.flagNoN = true}},
    {"F3DEX2.NoN.fifo 2.06", GBIFamily::F3DEX2, {.flagNoN = true}},
    {"F3DEX2.NoN.fifo 2.07", GBIFamily::F3DEX2, {.flagNoN = true}},
    {"F3DEX2.NoN.fifo 2.08", GBIFamily::F3DEX2, {.flagNoN = true}},
    {"F3DEX2.NoN.fifo 2.08H", GBIFamily::F3DEX2, {.flagNoN = true, .flagH = true}},
    {"F3DEX2.NoN.xbus 2.06", GBIFamily::F3DEX2, {.flagNoN = true}},
    {"F3DEX2.NoN.xbus 2.08", GBIFamily::F3DEX2, {.flagNoN = true}},
    {"F3DZEX2.NoN.fifo 2.06H", GBIFamily::F3DZEX2, {.flagNoN = true}},
    {"F3DZEX2.NoN.fifo 2.08I", GBIFamily::F3DZEX2, {.flagNoN = true, .pointLighting = true}},
    {"F3DZEX2.NoN.fifo 2.08J", GBIFamily::F3DZEX2, {.flagNoN = true, .pointLighting = true}},
    {"S2DEX 1.03", GBIFamily::S2DEX},
    {"S2DEX 1.05", GBIFamily::S2DEX},
    {"S2DEX 1.06", GBIFamily::S2DEX},
    {"S2DEX 1.07", GBIFamily::S2DEX},
    {"S2DEX2.fifo 2.04", GBIFamily::S2DEX2},
    {"S2DEX2.fifo 2.05", GBIFamily::S2DEX2},
    {"S2DEX2.fifo 2.06", GBIFamily::S2DEX2},
    {"S2DEX2.fifo 2.07", GBIFamily::S2DEX2},
    {"S2DEX2.fifo 2.05 [Safe]", GBIFamily::S2DEX2},
    {"S2DEX2.fifo 2.08", GBIFamily::S2DEX2},
    {"S2DEX2.xbus 2.06", GBIFamily::S2DEX2},
    {"S2DEX2.xbus 2.08", GBIFamily::S2DEX2},
    {"L3DEX2.fifo 2.05", GBIFamily::L3DEX2},
    {"L3DEX2.fifo 2.08", GBIFamily::L3DEX2},
};
// clang-format on

consteval const GBIDescriptor* named(std::string_view name) {
    // The search runs during compilation, since the function is consteval, so a row costs no
    // string comparison at run time. The result points into `descriptors`, which has static
    // storage, and so it stays valid however long it is kept. The first match wins, which is why
    // names have to differ: of two rows with the same name, the second could not be reached from
    // here. Whole names are compared, and that is what tells "F3DEX 1.21" from "F3DEX 1.21
    // (Variant)".
    for (const GBIDescriptor& descriptor : descriptors)
        if (descriptor.name == name) return &descriptor;
    // This is never executed. A consteval call has to yield a constant, and reaching a throw keeps
    // it from being one, so a misspelt name stops the build instead of leaving a null pointer in
    // the tables below. named("F3DEX 1.2"), for instance, passes all descriptors without a match,
    // arrives here and does not compile. The same happens when a descriptor is renamed but a hash
    // row still asks for the old name, so both have to be changed together.
    throw "no such microcode";
}

} // namespace

// A row is only as good as the microcode it was taken from. To get the hashes of another one, add a placeholder of the
// segment's size.

std::vector<GBIHashEntry> builtInTextSegments() {
    // A row holds a segment's size, its hash and the microcodes it may belong to. Where several
    // share a text, all are named: the row of size 0x1400 stands for three. Which of them is taken
    // makes no difference to family or flags, since all three are F3D without flags, just as the
    // three of size 0x18C0 are S2DEX2 without flags. Compare descriptors before adding a name to a
    // row, because candidates that differ there could not be told apart by this segment. The
    // POSLIGHT variant differs from plain 2.08 in pointLighting, and it has a row of its own.
    return {
        {0x1408, 0x9C0926F5E466BE70, {named("2.0D, 04-01-96 (F3D SDK 2.0E)")}},
        {0x1400,
         0x34EAA6E921BCF1B2,
         {named("2.0D, 04-01-96 (F3D SDK 2.0F)"), named("2.0G, 09-30-96 (F3D SDK Unknown)"),
          named("2.0H, 02-12-97 (F3D SDK Unknown)")}},
        {0x1390, 0xCF55FAE288BFE48D, {named("F3DEX2.fifo 2.08")}},
        {0x1630, 0x4588323F6F7E7720, {named("F3DEX2.fifo 2.08 (POSLIGHT)")}},
        {0x18C0, 0x7F6DEA6A33FF67BD, {named("S2DEX2.fifo 2.05"), named("S2DEX2.fifo 2.06"), named("S2DEX2.fifo 2.07")}},
    };
}

// The rows have the same form as those for the text, but the two lists do not mirror each other.
// F3DEX2.fifo 2.08 is in both, its POSLIGHT variant has a text row alone, and F3DEX 1.21 and
// ZSortp 0.33 have a data row alone. A microcode's row in one list therefore says nothing about
// the other. ZSortp belongs to the family None, so recognising it still leaves all but its RDP
// commands uninterpreted. The vector is built anew at each call and belongs to the caller, while
// the descriptors it refers to are shared.
std::vector<GBIHashEntry> builtInDataSegments() {
    return {
        {0x420, 0x3D4CAB9C82AD3772, {named("F3DEX2.fifo 2.08")}},
        {0x800, 0x4B5FDED20C137EC1, {named("F3DEX 1.21"), named("F3DEX 1.21 (Variant)")}},
        {0x400, 0x8F5D64011662220C, {named("ZSortp 0.33")}},
    };
}

} // namespace Ulvo

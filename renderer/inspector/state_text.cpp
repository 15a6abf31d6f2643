/*
 * Turns the packed state of draw calls, tiles and texture loads into lines of text for people to
 * read. The describe functions cut fields out of the mode words or take them from decoded
 * structures, look their names up in small tables, and return the finished lines in display order.
 * The combiner functions write one cycle as a formula, and addBlender does so for the blender.
 * Nothing is kept between calls.
 */
#include "renderer/inspector/state_text.hpp"

#include "renderer/common/combiner.hpp"
#include "renderer/common/other_mode.hpp"
#include "renderer/hle/render_flags.hpp"

#include <array>
#include <cstdarg>
#include <cstdio>
#include <span>

namespace Ulvo {

namespace {

// The attribute lets the compiler check the arguments against the format. Text beyond 255
// characters is cut off.
[[gnu::format(printf, 1, 2)]] std::string line(const char* format, ...) {
    char text[256];
    va_list values;
    va_start(values, format);
    std::vsnprintf(text, sizeof text, format, values);
    va_end(values);
    return text;
}

// The table's length comes from its type, so a value past its end gives other and never reads
// outside. A table may hold null, and other may be null, so callers that use either must check the
// result. The names are string literals and outlive a table written in the call.
template <size_t count> const char* nameOf(const char* const (&names)[count], uint32_t value, const char* other) {
    return value < count ? names[value] : other;
}

// The shift binds tighter than the &, so the field is moved down before it is masked: bits(0x300,
// 8, 2) is 3. The width must stay below 32.
constexpr uint32_t bits(uint32_t word, int first, int width) { return word >> first & ((1u << width) - 1); }

const char* addressingName(uint32_t mode) {
    return nameOf({"G_TX_WRAP", "G_TX_MIRROR", "G_TX_CLAMP", "G_TX_MIRROR | G_TX_CLAMP"}, mode & 3, "");
}

void addCorners(Lines& lines, uint32_t uls, uint32_t ult, uint32_t lrs, uint32_t lrt) {
    const std::pair<const char*, uint32_t> corners[]{
        {"Upper left S", uls}, {"Upper left T", ult}, {"Lower right S", lrs}, {"Lower right T", lrt}};
    // The last two bits are a fraction, so the raw value is followed by its quarter: 62 is shown
    // as "62 (15.50)". The lower right T has to stay last, because describeLoad replaces that
    // line.
    for (const auto& [name, value] : corners) lines.push_back(line("%s %u (%0.2f)", name, value, value / 4.0));
}

// Lists for each cycle the four blender inputs and the formula they make. The tables are indexed
// directly by the decoded selectors, so these must lie between 0 and 3.
void addBlender(Lines& lines, const DrawCall& call) {
    constexpr const char* colors[]{"CC_OR_BLENDER", "FRAMEBUFFER_COLOR", "BLEND_COLOR", "FOG_COLOR"};
    constexpr const char* factors[]{"CC_ALPHA", "FOG_ALPHA", "SHADE_ALPHA", "ZERO"};
    constexpr const char* memoryFactors[]{"ONE_MINUS_A", "FRAMEBUFFER_ALPHA", "ONE", "ZERO"};
    const CycleType type = cycleType(call.otherModeH());
    // Copy and fill cycles don't go through the blender, so they list no cycles at all.
    const int used = type == CycleType::One ? 1 : type == CycleType::Two ? 2 : 0;
    const int computed = blenderCycles(call.otherModeL(), call.otherModeH());
    bool isUnusual = false;
    // The call also sets isUnusual, so it has to come before isSimple is worked out.
    const uint32_t flags = blenderFlags(call, isUnusual);
    const bool isSimple = flags == 0 && !isUnusual;
    lines.push_back(line("Blender cycles used: %d", used));
    lines.push_back(line("Blender cycles computed: %d", computed));
    lines.push_back(line("Blender simple emulation: %d", isSimple));
    // Shows 1 when BlendCaseA is set, even if BlendCaseB is set too, 2 for BlendCaseB alone, and 0
    // for neither.
    if (!isSimple)
        lines.push_back(line("Blender approximation: %d", flags & RenderFlag::BlendCaseA   ? 1
                                                          : flags & RenderFlag::BlendCaseB ? 2
                                                                                           : 0));
    for (int cycle = 0; cycle < used; ++cycle) {
        const BlenderInputs in = blenderInputs(call.otherModeL(), cycle);
        const char *p = colors[in.p], *m = colors[in.m], *a = factors[in.a], *b = memoryFactors[in.b];
        lines.push_back(line("Cycle #%d:", cycle));
        lines.push_back(line("P: %s", p));
        lines.push_back(line("M: %s", m));
        lines.push_back(line("A: %s", a));
        lines.push_back(line("B: %s", b));
        std::string formula = line("Color = (%s * %s + %s * %s)", p, a, m, b);
        // Only the last computed cycle gets the division by the sum of both factors; the earlier
        // ones are shown without it.
        if (cycle == computed - 1) formula += line(" / (%s + %s)", a, b);
        lines.push_back(formula);
        if (isSimple) continue;
        // With B as one minus A the weights add up to 1, and with B as zero only one term is left.
        // Otherwise the sum can pass 1: A at 0.75 and B at ONE give up to 1.75.
        const bool isSum = in.b != BlenderInputs::OneMinusA && in.b != BlenderInputs::ZeroB;
        // The same colour weighted by A and by one minus A comes out unchanged.
        lines.push_back(line("Passthrough: %d", in.m == in.p && in.b == BlenderInputs::OneMinusA));
        lines.push_back(line("Numerator can overflow: %d", isSum && in.a != BlenderInputs::ZeroA));
        lines.push_back(
            line("Uses framebuffer color: %d", in.p == BlenderInputs::Memory || in.m == BlenderInputs::Memory));
    }
}

} // namespace

std::string formatName(uint32_t fmt) {
    // The null at 1 marks a value without a name here, so 1 is written as "Unknown (1)", just like
    // values past the table's end.
    constexpr const char* names[]{"G_IM_FMT_RGBA", nullptr, "G_IM_FMT_CI", "G_IM_FMT_IA", "G_IM_FMT_I"};
    const char* const name = nameOf(names, fmt, nullptr);
    return name ? name : line("Unknown (%d)", int(fmt));
}

std::string pixelSizeName(uint32_t siz) {
    const char* const name = nameOf({"G_IM_SIZ_4b", "G_IM_SIZ_8b", "G_IM_SIZ_16b", "G_IM_SIZ_32b"}, siz, nullptr);
    return name ? name : line("Unknown (%d)", int(siz));
}

const char* projectionName(ProjectionType type) {
    return nameOf({"Unknown", "Perspective", "Orthographic", "Rectangle", "Triangle"}, uint32_t(type), "Unknown");
}

// Takes the number of a bit, not a mask. The first three are named before the cast because they
// are handled apart from the values of Change.
const char* changeName(uint32_t bit) {
    switch (bit) {
    case 0: return "Zero";
    case 1: return "UID";
    case 2: return "Tris";
    default: break;
    }
    switch (Change(bit)) {
    case Change::Scissor: return "Scissor";
    case Change::Combine: return "Combine";
    case Change::Texture: return "Texture";
    case Change::OtherMode: return "OtherMode";
    case Change::GeometryMode: return "GeometryMode";
    case Change::PrimColor: return "PrimColor";
    case Change::EnvColor: return "EnvColor";
    case Change::FogColor: return "FogColor";
    case Change::FillColor: return "FillColor";
    case Change::BlendColor: return "BlendColor";
    case Change::Lights: return "Lights";
    case Change::VertexTestZ: return "Extended";
    default: return "Unknown";
    }
}

// Writes one cycle as (A - B) * C + D, each input with its name and, in brackets, its raw
// selector. The inputs number their sources differently, so the selectors are first mapped to
// places in one common table.
std::string combinerColorText(uint64_t combine, int cycle) {
    constexpr const char* names[]{"C_COMBINED",
                                  "C_TEXEL0",
                                  "C_TEXEL1",
                                  "C_PRIMITIVE",
                                  "C_SHADE",
                                  "C_ENVIRONMENT",
                                  "C_KEY_CENTER",
                                  "C_KEY_SCALE",
                                  "C_COMBINED_ALPHA",
                                  "C_TEXEL0_ALPHA",
                                  "C_TEXEL1_ALPHA",
                                  "C_PRIMITIVE_ALPHA",
                                  "C_SHADE_ALPHA",
                                  "C_ENV_ALPHA",
                                  "C_LOD_FRACTION",
                                  "C_PRIM_LOD_FRAC",
                                  "C_NOISE",
                                  "C_K4",
                                  "C_K5",
                                  "C_ONE",
                                  "C_ZERO"};
    // These are positions in the table above and must move with it.
    constexpr uint32_t noise = 16, k4 = 17, k5 = 18, one = 19, zero = 20;
    // Selectors 0 to 5 mean the same for A, B and D, while 6 and 7 are each input's own. For A, 6
    // is C_ONE and 7 is C_NOISE; for B, they are C_KEY_CENTER and C_K4. Anything higher reads as
    // zero.
    const auto shared = [&](uint32_t selector, std::array<uint32_t, 2> own) {
        return names[selector < 6 ? selector : selector < 8 ? own[selector - 6] : zero];
    };
    const CombinerInputs in = combinerInputs(combine, cycle);
    // C has no C_KEY_CENTER, so from 6 to 14 its selectors lie one place before the table: 6 is
    // C_KEY_SCALE and 14 is C_PRIM_LOD_FRAC. 15 is C_K5, and higher ones are zero.
    const uint32_t c = in.c < 6 ? in.c : in.c < 15 ? in.c + 1 : in.c == 15 ? k5 : zero;
    return line("(%s(%u) - %s(%u)) * %s(%u) + %s(%u)", shared(in.a, {one, noise}), in.a, shared(in.b, {6, k4}), in.b,
                names[c], in.c, shared(in.d, {one, zero}), in.d);
}

std::string combinerAlphaText(uint64_t combine, int cycle) {
    constexpr const char* names[]{"A_COMBINED", "A_TEXEL0",      "A_TEXEL1", "A_PRIMITIVE",
                                  "A_SHADE",    "A_ENVIRONMENT", "A_ONE",    "A_ZERO"};
    const CombinerInputs in = combinerInputs(combine, cycle);
    // C shares the table except at two places: 0 is the LOD fraction and not the combined alpha,
    // and 6 is the primitive LOD fraction and not one. The other inputs use the table as it is, so
    // all selectors must be below 8.
    const char* const c = in.alphaC == 0 ? "A_LOD_FRACTION" : in.alphaC == 6 ? "A_PRIM_LOD_FRAC" : names[in.alphaC];
    return line("(%s(%u) - %s(%u)) * %s(%u) + %s(%u)", names[in.alphaA], in.alphaA, names[in.alphaB], in.alphaB, c,
                in.alphaC, names[in.alphaD], in.alphaD);
}

Lines describeTile(const TileDescriptor& tile) {
    Lines lines{line("Addressing S: %s", addressingName(tile.cms)),
                line("Addressing T: %s", addressingName(tile.cmt)),
                line("Mask S %u", tile.masks),
                line("Mask T %u", tile.maskt),
                line("Shift S %u", tile.shifts),
                line("Shift T %u", tile.shiftt)};
    addCorners(lines, tile.uls, tile.ult, tile.lrs, tile.lrt);
    lines.insert(lines.end(), {formatName(tile.fmt), pixelSizeName(tile.siz), line("Line %u", tile.line),
                               line("TMEM %u", tile.tmem), line("Palette %u", tile.palette)});
    return lines;
}

Lines describeLoad(const LoadOperation& load) {
    const bool isBlock = load.type == LoadOperationType::Block;
    Lines lines{line("Type: %s", nameOf({"Tile", "Block", "TLUT"}, uint32_t(load.type), "Unknown")),
                line("Tile #%u", load.tileIndex)};
    addCorners(lines, load.uls, load.ult, load.lrs, load.lrt);
    // In a block load this field holds the DXT step and no coordinate, so the line that addCorners
    // put last is replaced.
    if (isBlock) lines.back() = line("DXT %u", load.lrt);
    return lines;
}

// Needs the whole draw call and not just the word, because addBlender also looks at the high word
// and at the flags derived from the call. Fields of two bits index tables of four names: 0xC00 has
// 3 at bit 10, which is ZMODE_DEC.
Lines describeOtherModeL(const DrawCall& call) {
    const uint32_t mode = call.otherModeL();
    const auto bit = [&](int n) { return mode >> n & 1; };
    Lines lines{nameOf({"G_AC_NONE", "G_AC_THRESHOLD", "UNKNOWN", "G_AC_DITHER"}, bits(mode, 0, 2), ""),
                nameOf({"CVG_DST_CLAMP", "CVG_DST_WRAP", "CVG_DST_FULL", "CVG_DST_SAVE"}, bits(mode, 8, 2), ""),
                line("Coverage multiply alpha: %d", bit(12)),
                line("Alpha coverage select: %d", bit(13)),
                line("Color on coverage: %d", bit(7)),
                line("Anti-aliasing enabled: %d", bit(3)),
                bit(2) ? "Z source: G_ZS_PRIM" : "Z source: G_ZS_PIXEL",
                line("Z compare: %d", bit(4)),
                line("Z update: %d", bit(5)),
                nameOf({"ZMODE_OPA", "ZMODE_INTER", "ZMODE_XLU", "ZMODE_DEC"}, bits(mode, 10, 2), ""),
                line("Force blender: %d", bit(14))};
    addBlender(lines, call);
    return lines;
}

// The tables all have four names for two bits, so the empty fallback is never reached. For
// example, 0x100000 has 1 at bit 20 and is shown as G_CYC_2CYCLE.
Lines describeOtherModeH(uint32_t mode) {
    return {
        line("Cycle type: %s",
             nameOf({"G_CYC_1CYCLE", "G_CYC_2CYCLE", "G_CYC_COPY", "G_CYC_FILL"}, bits(mode, 20, 2), "")),
        line("Texture filtering: %s",
             nameOf({"G_TF_POINT", "Unknown", "G_TF_BILERP", "G_TF_AVERAGE"}, bits(mode, 12, 2), "")),
        line("Texture detail: %s", nameOf({"G_TD_CLAMP", "G_TD_SHARPEN", "G_TD_DETAIL", "G_TD_SHARPEN | G_TD_DETAIL"},
                                          bits(mode, 17, 2), "")),
        line("Texture LUT: %s", nameOf({"G_TT_NONE", "Unknown", "G_TT_RGBA16", "G_TT_IA16"}, bits(mode, 14, 2), "")),
        line("Alpha Dither: %s",
             nameOf({"G_AD_PATTERN", "G_AD_NOTPATTERN", "G_AD_NOISE", "G_AD_DISABLE"}, bits(mode, 4, 2), "")),
        line("RGB Dither: %s",
             nameOf({"G_CD_MAGICSQ", "G_CD_BAYER", "G_CD_NOISE", "G_CD_DISABLE"}, bits(mode, 6, 2), "")),
        line("Combiner key: %s", bits(mode, 8, 1) ? "G_CK_KEY" : "G_CK_NONE"),
        line("Texture LOD: %s", bits(mode, 16, 1) ? "G_TL_LOD" : "G_TL_TILE"),
        line("Texture perspective: %s", bits(mode, 19, 1) ? "G_TP_PERSP" : "G_TP_NONE"),
    };
}

// The first five entries are moved down to 0 or 1. The culling and shading entries print the
// masked bits where they stand, so set shading reads 4 and not 1. The masks for culling and smooth
// shading come from the call itself, so their positions aren't fixed here.
Lines describeGeometryMode(const DrawCall& call) {
    const uint32_t mode = call.geometryMode;
    return {line("Lighting: %d", mode >> 17 & 1),    line("Point lighting: %d", mode >> 22 & 1),
            line("Texture gen: %d", mode >> 18 & 1), line("Texture gen linear: %d", mode >> 19 & 1),
            line("Fog: %d", mode >> 16 & 1),         line("Cull flags: %u", mode & call.cullBothMask),
            line("Shading: %u", mode & 4),           line("Shading smooth: %u", mode & call.smoothShadingFlag)};
}

} // namespace Ulvo

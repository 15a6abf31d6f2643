/*
 * Turns one display command into a short phrase. meaning picks a case by the top byte of the first
 * word and cuts the fields out of both words; commands that hold a further choice go on to word,
 * memory, geometry, the two mode functions or combiner. Nothing is kept between calls, and a
 * command or field that has no case reads as a question mark.
 */
#include "game/graphics/display_list_text.hpp"

#include <cstdarg>
#include <cstdio>
#include <iterator>

namespace game {

// The attribute lets the compiler check the arguments against the format. A line of more than 199
// characters is cut off there, never written past the array.
[[gnu::format(printf, 1, 2)]] static std::string format(const char* format, ...) {
    char line[200];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    return line;
}

static std::string word(u32 index, u32 offset, u32 value) {
    // The command holds the lights' size in bytes, 24 for each, so 48 reads as 2 lights.
    if (index == 0x02) return format("%u lights", value / 24);
    if (index == 0x06) return format("segment %u", offset / 4);
    if (index == 0x0E) return format("perspective normalisation %u", value);
    return "word ?";
}

static std::string memory(u32 index, u32 offset) {
    if (index == 0x08) return "viewport";
    // Offsets 0 and 3 are the two reflection directions, and the lights follow in steps of 3:
    // light 1 is at 6, and 6 / 3 - 1 gives 1 again.
    if (index == 0x0A)
        return offset < 6 ? format("reflections along %s", offset ? "y" : "x") : format("light %u", offset / 3 - 1);
    return "memory ?";
}

static std::string geometry(u32 off, u32 on) {
    static constexpr const char* names[]{
        "depth",     "",      "shade", "", "", "", "",    "",         "",           "cull front",
        "cull back", "",      "",      "", "", "", "fog", "lighting", "reflection", "linear reflection",
        "",          "smooth"};
    // With all 24 bits off, the command sets the whole mode anew, so only what it turns on is
    // worth telling.
    std::string result = off == 0xFFFFFF ? "geometry:" : format("geometry without %06X:", off);
    // A name's place in the table is its bit's number: 0x400 is bit 10, "cull back".
    for (u32 i = 0; i < std::size(names); ++i)
        if (on >> i & 1) result += std::string(" ") + names[i] + ",";
    if (on == 0) result += " none,";
    // Each part ends in a comma, "none" included, so the last one has to go.
    result.pop_back();
    return result;
}

// The value is still shifted to its place in the mode word, so bits are tested where they lie.
// 0x00552078 has 0x08, 0x10 and 0x20 set and reads as smooth edges, depth compared, depth written,
// blend 0055.
static std::string mode_low(u32 first_bit, u32 value) {
    switch (first_bit) {
    case 2: return value ? "depth of the primitive" : "depth of each pixel";
    case 3:
        return std::string("render mode:") + (value & 0x08 ? " smooth edges," : "") +
               (value & 0x10 ? " depth compared," : "") + (value & 0x20 ? " depth written," : "") +
               format(" blend %04X", value >> 16);
    }
    return "mode ?";
}

static std::string mode_high(u32 first_bit, u32 value) {
    static constexpr const char* cycles[]{"one cycle", "two cycles", "copy", "fill"};
    static constexpr const char* dithers[]{"magic square", "Bayer", "noise", "none"};
    switch (first_bit) {
    case 20: return std::string("cycle type: ") + cycles[value >> 20 & 3];
    case 19: return value ? "textures in perspective" : "textures flat";
    case 14: return format("texture lookup %u", value >> 14);
    case 12: return format("texture filter %u", value >> 12);
    case 6: return std::string("dither: ") + dithers[value >> 6 & 3];
    }
    return "mode ?";
}

static std::string combiner(u32 w0, u32 w1) {
    static constexpr const char* sources[]{"combined", "texel",       "texel1", "primitive",
                                           "shade",    "environment", "1",      "0"};
    // A zero is 31 cut to the field's width: 31, 15 or 7. All of them have to give the last name,
    // so everything from 7 up does.
    const auto name = [](u32 source) { return sources[source < 7 ? source : 7]; };
    const auto mix = [&](u32 a, u32 b, u32 c, u32 d) {
        return format("(%s - %s) * %s + %s", name(a), name(b), name(c), name(d));
    };
    // Fields are 4, 4, 5 and 3 bits wide for colour and 3 bits each for alpha, scattered over both
    // words. The topmost one needs no mask, as the shift leaves just its 4 bits.
    const std::string first = mix(w0 >> 20 & 15, w1 >> 28, w0 >> 15 & 31, w1 >> 15 & 7),
                      first_alpha = mix(w0 >> 12 & 7, w1 >> 12 & 7, w0 >> 9 & 7, w1 >> 9 & 7),
                      second = mix(w0 >> 5 & 15, w1 >> 24 & 15, w0 & 31, w1 >> 6 & 7),
                      second_alpha = mix(w1 >> 21 & 7, w1 >> 3 & 7, w1 >> 18 & 7, w1 & 7);
    return "combine " + first + " | " + first_alpha + "; " + second + " | " + second_alpha;
}

std::string meaning(DisplayCommand command) {
    const u32 w0 = command.w0, w1 = command.w1;
    const auto high = [&](u32 first, u32 width) { return w0 >> first & ((1u << width) - 1); };
    const auto low = [&](u32 first, u32 width) { return w1 >> first & ((1u << width) - 1); };
    switch (w0 >> 24) {
    // The command holds the count and the end, not the first vertex: 0x01004008 has count 4 and
    // end 4, so it loads 0 to 3.
    case 0x01: return format("load vertices %u to %u", high(1, 7) - high(12, 8), high(1, 7) - 1);
    case 0x05: return format("triangle %u %u %u", high(17, 7), high(9, 7), high(1, 7));
    case 0xD7: return w0 & 0xFE ? format("texture on, scale %u %u", w1 >> 16, w1 & 0xFFFF) : "texture off";
    case 0xD9: return geometry(~w0 & 0xFFFFFF, w1);
    case 0xDA:
        return format("%s %s", high(1, 1) ? "load" : "multiply", high(2, 1) ? "projection" : "model matrix") +
               (high(0, 1) ? "" : ", keep the old one");
    case 0xDB: return word(high(16, 8), w0 & 0xFFFF, w1);
    case 0xDC: return memory(w0 & 0xFF, high(8, 8));
    case 0xDE: return "call";
    case 0xDF: return "end";
    case 0xE0: return "nothing";
    // The first bit is stored as 32 - width - first and the width less one. 0xE200001C gives width
    // 29 and first bit 32 - 0 - 29 = 3, the render mode.
    case 0xE2: return mode_low(32 - high(8, 8) - (high(0, 8) + 1), w1);
    case 0xE3: return mode_high(32 - high(8, 8) - (high(0, 8) + 1), w1);
    case 0xE7: return "wait for the pipe";
    case 0xE9: return "wait for everything";
    case 0xED:
        return format("scissor (%.2f, %.2f) to (%.2f, %.2f)", high(12, 12) / 4.0, high(0, 12) / 4.0, low(12, 12) / 4.0,
                      low(0, 12) / 4.0);
    // Unlike the scissor, a fill has its right and bottom in the first word and its left and top
    // in the second.
    case 0xF6:
        return format("fill (%.2f, %.2f) to (%.2f, %.2f)", low(12, 12) / 4.0, low(0, 12) / 4.0, high(12, 12) / 4.0,
                      high(0, 12) / 4.0);
    case 0xF7: return "fill colour";
    case 0xFA: return "primitive colour";
    case 0xFB: return "environment colour";
    case 0xFC: return combiner(w0, w1);
    case 0xFE: return "depth image";
    case 0xFF: return format("colour image, format %u, size %u, width %u", high(21, 3), high(19, 2), high(0, 12) + 1);
    }
    return "?";
}

} // namespace game

/*
 * Walks a display list as the console's graphics processor would, but draws nothing: it follows
 * calls and segments, keeps the drawing state and prints scissors and large rectangles to standard
 * error. run fetches the commands, execute changes the state, and print_rectangle shows the state
 * in force at that moment. Where the writers of the commands were remembered, it adds the routines
 * behind the rectangle.
 */
#include "product/display_list_dump.hpp"

#include "game/graphics/display_list_text.hpp"
#include "product/command_writers.hpp"

#include <array>
#include <cstdio>
#include <cstdlib>
#include <vector>

namespace kestrun {

namespace {

// Both words are in the host's order once loaded; the top byte of the first says what the command
// is.
struct Command {
    u32 w0 = 0, w1 = 0;
    u32 opcode() const { return w0 >> 24; }
};

enum Opcode : u32 {
    op_move_word = 0xDB,
    op_display_list = 0xDE,
    op_end_display_list = 0xDF,
    op_set_other_mode_low = 0xE2,
    op_set_other_mode_high = 0xE3,
    op_texture_rectangle = 0xE4,
    op_texture_rectangle_flipped = 0xE5,
    op_set_scissor = 0xED,
    op_set_other_modes = 0xEF,
    op_texture_rectangle_end = 0xF1, // the last words of a texture rectangle
    op_fill_rectangle = 0xF6,
    op_set_fill_colour = 0xF7,
    op_set_primitive_colour = 0xFA,
    op_set_environment_colour = 0xFB,
    op_set_combine = 0xFC,
    op_set_texture_image = 0xFD,
};

class DisplayListDump {
public:
    DisplayListDump(u32 n, u32 address) : number(n), next(address) {}

    void run() {
        constexpr u32 most_commands = 200'000; // a broken list may never end
        for (u32 count = 0; !ended && count < most_commands; ++count) {
            // Drops the upper address bits and aligns to a word.
            const u8* place = guest::memory + (next & 0x03FFFFFC);
            // Moved on before the command runs: a call saves it as the place to return to, and
            // print_rectangle finds the current command 8 bytes before it.
            next += 8;
            execute({guest::load<u32>(place), guest::load<u32>(place + 4)});
        }
    }

private:
    // With segment 6 at 0x200000, 0x06001000 becomes 0x201000. Segments start at 0, so a plain
    // physical address passes unchanged until segment 0 is set.
    u32 segmented(u32 address) const { return (address & 0xFFFFFF) + segments[address >> 24 & 0xF]; }

    void execute(Command c) {
        switch (c.opcode()) {
        case op_move_word:
            if (constexpr u32 segment_table = 6; (c.w0 >> 16 & 0xFF) == segment_table)
                segments[(c.w0 & 0x3C) / 4] = c.w1 & 0xFFFFFF;
            break;
        case op_display_list:
            // A nonzero byte here means a jump, which doesn't come back. With 18 places kept, a
            // further call is followed like a jump.
            if ((c.w0 >> 16 & 0xFF) == 0 && callers.size() < 18) callers.push_back(next);
            next = segmented(c.w1);
            break;
        case op_end_display_list:
            // An end without a caller is the end of the outermost list.
            ended = callers.empty();
            if (!ended) next = callers.back(), callers.pop_back();
            break;

        case op_set_other_mode_low: set_bits(other_mode_low, c); break;
        case op_set_other_mode_high: set_bits(other_mode_high, c); break;
        case op_set_other_modes:
            // Sets both halves at once, where the two commands above change a run of bits.
            other_mode_high = c.w0 & 0xFFFFFF;
            other_mode_low = c.w1;
            break;
        case op_set_combine: combine = c; break;
        // Resolved now, because the segment may point elsewhere by the time a rectangle is drawn.
        case op_set_texture_image: texture_image = {c.w0, segmented(c.w1)}; break;
        case op_set_fill_colour: fill_colour = c.w1; break;
        case op_set_primitive_colour: primitive_colour = c.w1; break;
        case op_set_environment_colour: environment_colour = c.w1; break;

        case op_set_scissor:
            // Corners are in quarters of a pixel; shifting by two more bits drops the fraction, so
            // 1280 prints as 320.
            std::fprintf(stderr, "[dl %u] SCISSOR (%u,%u)-(%u,%u)\n", number, c.w0 >> 14 & 0x3FF, c.w0 >> 2 & 0x3FF,
                         c.w1 >> 14 & 0x3FF, c.w1 >> 2 & 0x3FF);
            break;
        case op_texture_rectangle:
        // Kept until its last words arrive, and printed then.
        case op_texture_rectangle_flipped: rectangle = c; break;
        case op_texture_rectangle_end:
            if (rectangle.opcode() == op_texture_rectangle) print_rectangle("TEXRECT", rectangle);
            if (rectangle.opcode() == op_texture_rectangle_flipped) print_rectangle("TEXRECTFLIP", rectangle);
            break;
        case op_fill_rectangle: print_rectangle("FILLRECT", c); break;
        }
    }

    /// Replaces a run of bits, which the command counts from the top.
    static void set_bits(u32& mode, Command c) {
        // The length is stored less one. With 0x0A01 in the low half, two bits follow ten others,
        // so the mask is 3 << 20, the bits print_rectangle takes for the cycle type.
        const u32 count = (c.w0 & 0xFF) + 1, from_top = c.w0 >> 8 & 0xFF;
        // Such a run would not fit the word and make the shift below negative.
        if (count + from_top > 32) return;
        // In 64 bits, as a run of 32 would shift a u32 by its whole width, which C++ leaves
        // undefined.
        const u32 mask = u32((u64(1) << count) - 1) << (32 - from_top - count);
        mode = (mode & ~mask) | (c.w1 & mask);
    }

    /// Corners are in quarters of a pixel, the lower right one first.
    void print_rectangle(const char* name, Command c) const {
        const auto x = [](u32 word) { return word >> 12 & 0xFFF; };
        const auto y = [](u32 word) { return word & 0xFFF; };
        // Rectangles under 32 pixels either way are left out. The size is added rather than
        // subtracted, so swapped corners can't wrap round and look huge.
        constexpr u32 smallest = 32 * 4;
        if (x(c.w0) < x(c.w1) + smallest || y(c.w0) < y(c.w1) + smallest) return;
        std::fprintf(stderr,
                     "[dl %u] %s (%u,%u)-(%u,%u) cc %08X %08X om %08X %08X timg %08X %08X prim %08X env %08X fill "
                     "%08X\n",
                     number, name, x(c.w1) / 4, y(c.w1) / 4, x(c.w0) / 4, y(c.w0) / 4, combine.w0, combine.w1,
                     other_mode_high, other_mode_low, texture_image.w0, texture_image.w1, primitive_colour,
                     environment_colour, fill_colour);

        // Writers are known for the frame's own lists only. Inside a called list the outermost
        // return place, less 8, is therefore the call that led here.
        const auto writers = writing_routines(writer_of((callers.empty() ? next : callers.front()) - 8));
        // Also the case when nobody remembers writers; the line above then stands alone.
        if (writers.empty()) return;
        std::string names;
        for (const auto& writer : writers) names += (names.empty() ? "" : " < ") + writer.name;
        // Filling uses neither the combiner nor the render mode, so their meaning would mislead.
        const bool is_filled = (other_mode_high >> 20 & 3) == game::gfx::fill_cycle;
        const std::string look =
            game::meaning({combine.w0, combine.w1}) + "\n    " + game::meaning(game::gfx::render_mode(other_mode_low));
        std::fprintf(stderr, "    by %s\n    %s\n", names.c_str(), is_filled ? "filled" : look.c_str());
    }

    u32 number;
    u32 next;
    bool ended = false;
    // Return places, the outermost first.
    std::vector<u32> callers;
    // Like the rest of the state, zero at the start of each dump; nothing carries over from the
    // list before.
    std::array<u32, 16> segments{};

    u32 other_mode_high = 0, other_mode_low = 0;
    Command combine, texture_image, rectangle;
    u32 fill_colour = 0, primitive_colour = 0, environment_colour = 0;
};

} // namespace

void dump_display_list(u32 physical_address) {
    // Looked up at the first call only, so later changes of the environment have no effect.
    static const bool wanted = std::getenv("KESTRUN_DLDUMP") != nullptr;
    static u32 number = 0;
    if (wanted) DisplayListDump(++number, physical_address).run();
}

} // namespace kestrun

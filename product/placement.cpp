/*
 * Adds renderer commands to the game's own display list, so that head-up display elements move to
 * the edges of a wide picture, and turns the camera by the right stick. A draw runs from
 * hud_begin_draw to hud_end_draw; in between, each element's call sets the placement for the
 * rectangles that follow. The current placement and whether placing is on are shared by these
 * calls, and outside a draw they add nothing.
 */
#include "product/placement.hpp"

#include "game/camera/camera.hpp"
#include "game/graphics/display_list.hpp"
#include "platform/clock.hpp"
#include "product/display.hpp"
#include "product/input.hpp"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <optional>

namespace kestrun {

using namespace game;

// --- the renderer's own commands -------------------------------------------------------------------------------------

namespace {

// To the console's microcode the marker is a command that does nothing. Between a pair of them, commands with this
// number are the renderer's.
constexpr u32 marker = 0xE0554C56, own_command = 0x64;
constexpr DisplayCommand begin_own_commands{marker, 0x10000000 | own_command}, end_own_commands{marker, 0x20000000};

enum : u32 { set_scissor = 5, set_rectangle_alignment = 6, push_scissor = 23, pop_scissor = 24 };
constexpr DisplayCommand own(u32 command, u32 argument = 0) { return {own_command << 24 | command, argument}; }

// Where positions are counted from, across the wide picture.
constexpr u32 left_edge = 0, right_edge = 1024, as_drawn = 2048;

// The game's picture, in quarters of a pixel.
constexpr s32 pixel = 4, width = 320 * pixel, height = 240 * pixel, margin = 19;

// The origin says which edge positions are counted from, and the shift, in quarters of a pixel, is
// added to them.
struct Placement {
    u32 origin;
    s32 shift;
    friend bool operator==(const Placement&, const Placement&) = default;
};
// An element at x = 300 pixels is at 1200 quarters; on the right, 1200 - 1280 - 19 = -99 puts it
// 24.75 pixels from the edge instead of 20. On the left, 20 pixels become 24.75 likewise.
constexpr Placement middle{as_drawn, 0}, left{left_edge, margin}, right{right_edge, -width - margin};

} // namespace

// --- the head-up display ---------------------------------------------------------------------------------------------

static constexpr struct {
    // The position in this array is the element's number, and `line` below has to match its entry.
    // Entries with only a name stay in the middle.
    const char* name;
    Placement placement = middle;
} elements[]{{"life", right}, {"ammo", left}, {"weapon", left}, {"alert", right}, {"second life", left},
             {"target 1"},    {"target 2"},   {"target 3"},     {"target 4"},     {"line"}};
enum : s32 { no_element = -1, line = 9 };

static s16 camera_mode() {
    const Ptr<Camera> camera = cameras[0];
    return camera ? camera->mode : s16(0);
}

// What follows belongs to the thread that draws the display.

static bool log_wanted() { return std::getenv("KESTRUN_HUDLOG"); }

static void log_camera_mode() {
    static s32 printed = -1;
    if (camera_mode() == printed) return;
    printed = camera_mode();
    std::fprintf(stderr, "[hud] camera mode %d\n", printed);
}

// Starts with its limits turned inside out, so the first rectangle sets all four; 1023 is the
// largest value that ten bits hold.
struct Covered {
    s32 rectangles = 0, left = 1023, top = 1023, right = 0, bottom = 0;

    void add(DisplayCommand rectangle) {
        // Corners have 12 bits for each coordinate, two of them for quarters of a pixel. Shifting
        // by 14 instead of 12 drops the quarters: 80 becomes pixel 20. The first word holds the
        // lower right corner, the second the upper left.
        const auto x = [](u32 corner) { return s32(corner >> 14 & 0x3FF); };
        const auto y = [](u32 corner) { return s32(corner >> 2 & 0x3FF); };
        ++rectangles;
        left = std::min(left, x(rectangle.w1));
        top = std::min(top, y(rectangle.w1));
        right = std::max(right, x(rectangle.w0));
        bottom = std::max(bottom, y(rectangle.w0));
    }
};

static Covered covered_by(Ptr<DisplayCommand> command, Ptr<DisplayCommand> end) {
    enum : u8 { textured_rectangle = 0xE4, flipped_rectangle, second_half = 0xF1, filled_rectangle = 0xF6 };
    Covered covered;
    std::optional<DisplayCommand> textured; // its second half hasn't come yet
    for (; command < end; ++command) {
        const DisplayCommand words = *command;
        switch (words.w0 >> 24) {
        case textured_rectangle:
        case flipped_rectangle: textured = words; break;
        case second_half:
            // A textured rectangle spans several commands and counts once its second half is
            // found; one without it is left out.
            if (textured) covered.add(*textured);
            textured.reset();
            break;
        case filled_rectangle: covered.add(words); break;
        }
    }
    return covered;
}

/// Prints what the element before has drawn, each at most once a second.
static void log_element(s32 next) {
    static s32 element = no_element;
    static Ptr<DisplayCommand> start;
    static std::array<u64, std::size(elements)> next_line{};
    // The element's commands are those added since the previous call, so the first call only
    // remembers a start, and the one with no_element finishes the last element.
    if (element != no_element) {
        const Covered covered = covered_by(start, main_gfx_pointer);
        const u64 now = platform::nanoseconds();
        if (covered.rectangles > 0 && now >= next_line[u32(element)]) {
            next_line[u32(element)] = now + 1'000'000'000;
            std::fprintf(stderr, "[hud] %s: %d rects (%d,%d)-(%d,%d)\n", elements[element].name, covered.rectangles,
                         covered.left, covered.top, covered.right, covered.bottom);
        }
    }
    element = next;
    start = main_gfx_pointer;
}

static bool is_placing = false;
static Placement placement;

static void place(const Placement& wanted) {
    // Neighbours with the same placement share one command, which keeps the list short.
    if (!is_placing || wanted == placement) return;
    placement = wanted;
    const u32 shift = u32(wanted.shift) << 16;
    // The second pair is data for the first command, not a command itself. For the right edge the
    // origins pack to 0x400400, and the shift sits in the upper half of each word.
    append(main_gfx_pointer, {own(set_rectangle_alignment, wanted.origin << 12 | wanted.origin), {shift, shift}});
}

void hud_begin_draw() {
    if (log_wanted()) log_camera_mode();
    // A new draw starts from the game's own positions, so place can tell whether the first element
    // needs a command.
    placement = middle;
    // Read once for each draw, so that the scissor pushed here and the pop at the end match even
    // if the picture changes in between.
    is_placing = is_widescreen();
    if (is_placing)
        append(
            main_gfx_pointer,
            {begin_own_commands, own(push_scissor), own(set_scissor, right_edge << 14 | left_edge << 2), {0, height}});
}

// The number indexes `elements` unchecked and has to be between 0 and 9.
void hud_set_element(s32 element) {
    if (log_wanted()) log_element(element);
    place(elements[element].placement);
}

void hud_set_aim_element(s32 x) {
    constexpr s16 sights[]{6, 8};
    if (log_wanted()) log_element(line);
    // Only these two camera modes move the lines. There x = 100 gives 400, less than 640, so it
    // goes left; x = 200 gives 800 and goes right.
    if (std::ranges::find(sights, camera_mode()) == std::end(sights)) place(middle);
    else place(x * pixel < width / 2 ? left : right);
}

void hud_set_edge(bool right) { place(right ? Placement{right_edge, -width} : Placement{left_edge, 0}); }

void hud_end_draw() {
    if (log_wanted()) log_element(no_element);
    // Has to come before the closing marker, which ends the renderer's commands, and before
    // is_placing is cleared, as place does nothing afterwards.
    place(middle);
    if (is_placing) append(main_gfx_pointer, {own(pop_scissor), end_own_commands});
    is_placing = false;
}

// --- the view --------------------------------------------------------------------------------------------------------

bool apply_right_stick_look(Ptr<Camera> camera, bool camera_option, float step) {
    constexpr u16 led_by_the_game = 0xA004, turned_by_the_player = 0x1001;
    constexpr float widest = 0.10472f, way_back = 0.0087265f; // radians, with the stick fully to the side
    const float axis = get_look_axis(u32(camera->view), camera_option);
    if (camera->flags.has(led_by_the_game) || axis == 0) return false;

    const float push = std::abs(axis);
    float offset = camera->look_turn;
    // The limit grows with the push: half a push allows 0.05236 radians. Beyond it only the pull
    // towards zero below applies, so the view settles around the limit.
    if (widest * push > std::abs(offset)) {
        offset += (axis > 0 ? -step : step) * push;
        camera->flags |= turned_by_the_player;
    }
    // Also applies while the view is still turning, so below the limit each call gains step minus
    // way_back, both times the push.
    if (offset > 0) offset -= way_back * push;
    else if (offset < 0) offset += way_back * push;
    camera->look_turn = offset;
    return true;
}

} // namespace kestrun

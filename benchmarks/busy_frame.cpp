/// What a frame of 500 draw calls and 5,000 triangles costs this program's own threads, from the display list to the
/// GPU's queue, in milliseconds a frame. Ends with an error when it is clearly more than it may be.
#include "benchmarks/thread_times.hpp"
#include "game/graphics/display_list.hpp"
#include "game/math/fixed_matrix.hpp"
#include "tests/support/guest_machine.hpp"
#include "tests/support/offscreen_screen.hpp"

#include <algorithm>
#include <cstdio>

using namespace game;
using namespace game::gfx;

// Writes one display list into guest memory and lets the renderer draw it again and again on an
// offscreen screen. The times of the threads are read before and after 300 such frames, and the
// differences, divided by the frames, are added up. Writing the list and the first 21 frames stay
// outside the measurement.
static constexpr u32 draw_calls = 500, triangles_each = 10, frames = 300;
// Between 3 and 6 ms the output merely shows the excess; the exit status becomes 1 only above 6
// ms.
static constexpr double allowed = 3, alarming = 2 * allowed; // milliseconds
static constexpr u32 picture = 0x00500000;
static constexpr Ptr<DisplayCommand> list_start{0x80600000};

/// The driver's threads do the GPU's work here.
static std::string only_own(const std::string& name, bool is_first) {
    return is_first || name.starts_with("Ulvo") ? name : "";
}

static void write_frame() {
    Ptr<DisplayCommand> end = list_start;
    const auto add = [&end](std::initializer_list<DisplayCommand> commands) {
        for (const DisplayCommand command : commands) *end++ = command;
    };
    const Ptr<FixedMatrix> projection(0x80700000), model(0x80700040);
    const Ptr<Viewport> whole(0x80700080);
    const Ptr<Vertex> vertices(0x80701000);
    // Steps of 5 follow the diagonal of a 4 by 4 matrix. The projection's 0x200 is 512 / 65536 =
    // 1/128 and the viewport's 512 is 128 pixels in quarters, so one unit of a position is one
    // pixel, counted from the centre at 640 / 4 = 160 and 480 / 4 = 120.
    for (u32 i = 0; i < 4; ++i) {
        projection->whole[i * 5] = i == 3;
        projection->fraction[i * 5] = i == 3 ? 0 : 0x200;
        model->whole[i * 5] = 1;
        whole->scale[i] = std::array<s16, 4>{512, 512, 511, 0}[i];
        whole->centre[i] = std::array<s16, 4>{640, 480, 511, 0}[i];
    }
    add({segment(0, 0), colour_image(320, picture), cycle_type(fill_cycle), scissor(0, 0, 1280, 960), fill_colour(0),
         fill_rectangle(0, 0, 319, 239), pipe_sync(), cycle_type(one_cycle), load_projection(projection),
         load_matrix(model), viewport(whole), geometry(all_geometry, shaded | smooth), render_mode(0x0F0A4000),
         combine({primitive, zero, shade, zero}, {zero, zero, zero, primitive})});
    for (u32 call = 0; call < draw_calls; ++call) {
        const Ptr<Vertex> mine = vertices + call * triangles_each * 3;
        for (u32 i = 0; i < triangles_each * 3; ++i) {
            // x stays within -150 to 155 and y within -110 to 115, so each triangle lies wholly
            // inside the 320 by 240 picture and none is clipped away.
            mine[i].position[0] = s16(call * 7 % 300) - 150 + s16(i % 3 == 1 ? 6 : 0);
            mine[i].position[1] = s16(call * 13 % 220) - 110 + s16(i % 3 == 2 ? 6 : 0);
            // White vertices leave the primitive colour unchanged, as the combiner multiplies it
            // by the shade.
            for (u32 c = 0; c < 4; ++c) mine[i].colour[c] = 255;
        }
        add({primitive_colour(call * 0x01030507 | 255), load_vertices(mine, triangles_each * 3)});
        for (u32 i = 0; i < triangles_each; ++i) add({triangle(3 * i, 3 * i + 1, 3 * i + 2)});
    }
    add({full_sync(), gfx::end()});
}

int main() {
    setenv("KESTRUN_GPU_VALIDATION", "0", true);
    GuestMachine machine;
    write_frame();
    OffscreenScreen screen(guest::memory);
    screen.start();
    const auto draw = [&] {
        screen.run(list_start.address);
        screen.application.endFrame();
        screen.application.waitForQueues();
    };
    // Shaders that this frame asks for are waited for, and 20 more frames pass, before the first
    // reading of the times.
    draw();
    screen.application.waitForShaders();
    for (int i = 0; i < 20; ++i) draw();

    const auto before = thread_times(only_own);
    for (u32 i = 0; i < frames; ++i) draw();
    double total = 0;
    for (const auto& [name, time] : thread_times(only_own)) {
        // A thread that has started since the first reading has no earlier time, so all of its
        // time counts.
        const double each = (time - (before.contains(name) ? before.at(name) : 0)) / frames;
        total += each;
        if (each > 0.01) std::printf("%-16s %.2f ms a frame\n", name.c_str(), each);
    }
    std::printf("%-16s %.2f ms a frame, of %.0f allowed\n", "together", total, allowed);
    return total > alarming;
}

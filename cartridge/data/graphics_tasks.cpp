#include "cartridge/display_list.hpp"
#include "cartridge/microcodes.hpp"

#include "game/system/graphics_tasks.hpp"

namespace cartridge {

using namespace game;

constexpr GlobalText<0x80101000, microcode_size> triangle_code;
constexpr GlobalText<0x80101400, microcode_size> line_code;
constexpr GlobalText<0x80101800, microcode_size> triangle_data;
constexpr GlobalText<0x80101C00, microcode_size> line_data;

static void put_microcodes() {
    put(triangle_code, triangles.program);
    put(triangle_data, triangles.data);
    put(line_code, lines.program);
    put(line_data, lines.data);
    graphics_microcodes[triangle_microcode].code = triangle_code.address;
    graphics_microcodes[triangle_microcode].data = triangle_data.address;
    graphics_microcodes[line_microcode].code = line_code.address;
    graphics_microcodes[line_microcode].data = line_data.address;
}

void graphics_task_data() {
    for (const VideoModeIndex mode : {ntsc_mode, mpal_mode})
        video_modes[u32(mode)].words = vesperin::placeholder_mode.words;

    put_microcodes();

    constexpr u32 width = 320, height = 240, bytes_per_pixel = 2;
    constexpr u32 end_of_memory = 0x80400000;
    for (u32 i = 0; i < frame_buffers.count; ++i)
        frame_buffers[i] = end_of_memory - (frame_buffers.count - i) * width * height * bytes_per_pixel;

    put(first_display_list, {gfx::pipe_sync(), gfx::scissor(0, 0, width * 4, height * 4)});
}

} // namespace cartridge

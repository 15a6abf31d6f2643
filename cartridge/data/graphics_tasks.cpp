#include "cartridge/display_list.hpp"

#include "game/system/graphics_tasks.hpp"

namespace cartridge {

using namespace game;

// The renderer knows a microcode by the first bytes of its program and of its data. Ours have nothing else.
constexpr GlobalText<0x80101000, 0x40> triangle_code;
constexpr GlobalText<0x80101400, 0x40> line_code;
constexpr GlobalText<0x80101800, 0x40> triangle_data;
constexpr GlobalText<0x80101C00, 0x40> line_data;

static void put_microcodes() {
    put(triangle_code, "Kestrun sample cartridge: program of the triangle microcode");
    put(triangle_data, "RSP Kestrun sample cartridge: data of the triangle microcode");
    put(line_code, "Kestrun sample cartridge: program of the line microcode");
    put(line_data, "RSP Kestrun sample cartridge: data of the line microcode");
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

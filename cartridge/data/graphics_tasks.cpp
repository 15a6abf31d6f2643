/*
 * Places the microcodes, fills the video modes, lays out the frame buffers and writes the first
 * display list. Program and data of a microcode each get room of the same fixed size, whatever
 * their text's length.
 */
#include "cartridge/display_list.hpp"

#include "game/graphics/graphics_tasks.hpp"
#include "game/graphics/microcodes.hpp"

namespace cartridge {

using namespace game;

static u32 place_microcode(std::string_view text) {
    const Ptr<char> room = place<char>(sample_microcodes::size);
    write_text(room, text, sample_microcodes::size);
    return room.address;
}
static void put_microcode(GraphicsMicrocode index, const sample_microcodes::Text& microcode) {
    graphics_microcodes[index].code = place_microcode(microcode.program);
    graphics_microcodes[index].data = place_microcode(microcode.data);
}

void graphics_task_data() {
    for (const VideoModeIndex mode : {ntsc_mode, mpal_mode})
        video_modes[u32(mode)].words = vesperin::placeholder_mode.words;

    put_microcode(triangle_microcode, sample_microcodes::triangles);
    put_microcode(line_microcode, sample_microcodes::lines);

    constexpr u32 width = 320, height = 240, bytes_per_pixel = 2;
    constexpr u32 end_of_memory = 0x80400000;
    // The buffers lie back to back and end where memory ends. Each takes 153,600 bytes, so the
    // last one begins at 0x803DA800.
    for (u32 i = 0; i < frame_buffers.count; ++i)
        frame_buffers[i] = end_of_memory - (frame_buffers.count - i) * width * height * bytes_per_pixel;

    put(first_display_list, {gfx::pipe_sync(), gfx::scissor(0, 0, width * 4, height * 4)});
}

} // namespace cartridge

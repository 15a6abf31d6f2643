#include "cartridge/fonts.hpp"
#include "cartridge/sound/songs.hpp"

#include "game/events/event_archive.hpp"
#include "game/graphics/frame.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/system/archives.hpp"
#include "game/two_d/fonts.hpp"

namespace cartridge {

void frame_data();
void front_end_data();
void graphics_task_data();
void math_data();
void serial_device_data();
void sound_data();
void sound_library_data();
void stages_data();
void system_data();
void two_d_data();

static constexpr Data data[]{
    {"frame", frame_data},   {"graphics tasks", graphics_task_data},
    {"math", math_data},     {"serial devices", serial_device_data},
    {"sound", sound_data},   {"sound library", sound_library_data},
    {"stages", stages_data}, {"system", system_data},
    {"2D", two_d_data},      {"front end", front_end_data},
};

Bytes event_scripts();
Bytes effect_table();
Bytes effect_bank();
Bytes effect_samples();
Bytes song_bank();
Bytes song_samples();
Bytes song_data();
Bytes two_d_art_archive();

/// Where something lies in the block that is loaded for all screens.
static constexpr CartridgeOffset common_data(u32 address) {
    return game::common_data_place + (address - game::common_models);
}

static constexpr Asset blocks[]{
    {"event scripts", game::event_archives, event_scripts},
    {"sound effects", game::effect_table_place, effect_table},
    {"samples of effects", game::effect_bank_place, effect_bank},
    {"data of effects", game::effect_samples_place, effect_samples},
    {"samples of songs", game::song_bank_place, song_bank},
    {"data of songs", game::song_samples_place, song_samples},
    {"songs", songs_place, song_data},
    {"2D art", game::two_d_art, two_d_art_archive},
    {"two-byte characters", common_data(game::wide_glyphs.address), wide_letter_images},
    {"codes of two-byte characters", common_data(game::wide_glyph_codes.address), wide_letter_codes},
    {"proportional font", common_data(game::proportional_font.address), proportional_font_image},
    {"large digits", common_data(game::large_digits_font.address), large_digits_image},
    {"palette of the large digits", common_data(game::large_digits_palette.address), large_digits_colours},
    {"medium digits", common_data(game::medium_digits_font.address), medium_digits_image},
};

extern const std::span<const Data> initialised_data = data;
extern const std::span<const Asset> assets = blocks;

} // namespace cartridge

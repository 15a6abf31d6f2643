#include "cartridge/fonts.hpp"
#include "cartridge/sound/songs.hpp"

#include "game/events/event_archive.hpp"
#include "game/graphics/frame.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/system/archives.hpp"
#include "game/two_d/fonts.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/map_tables.hpp"

namespace cartridge {

void areas_data();
void frame_data();
void front_end_data();
void graphics_task_data();
void maps_data();
void math_data();
void serial_device_data();
void sound_data();
void sound_library_data();
void stages_data();
void system_data();
void two_d_data();
void weapons_data();
void world_data();

static constexpr Data data[]{
    {"areas", areas_data},
    {"frame", frame_data},
    {"graphics tasks", graphics_task_data},
    {"maps", maps_data},
    {"math", math_data},
    {"serial devices", serial_device_data},
    {"sound", sound_data},
    {"sound library", sound_library_data},
    {"stages", stages_data},
    {"system", system_data},
    {"2D", two_d_data},
    {"weapons", weapons_data},
    {"world", world_data},
    {"front end", front_end_data},
};

Bytes area_model_brackets();
Bytes event_scripts();
Bytes effect_table();
Bytes effect_bank();
Bytes effect_samples();
Bytes map_archive();
Bytes song_bank();
Bytes song_samples();
Bytes song_data();
Bytes two_d_art_archive();

/// Where something lies in the block that is loaded for all screens.
static constexpr CartridgeOffset common_data(u32 address) {
    return game::common_data_place + (address - game::common_models);
}

/// The same for the block that is loaded for all stages.
static constexpr CartridgeOffset stage_common_data(u32 segment_address) {
    return game::stage_common_data_place + (segment_address - 0x01000000);
}

static constexpr Asset blocks[]{
    {"ends of area models", stage_common_data(game::area_model_end.address), area_model_brackets},
    {"event scripts", game::event_archives, event_scripts},
    {"sound effects", game::effect_table_place, effect_table},
    {"samples of effects", game::effect_bank_place, effect_bank},
    {"data of effects", game::effect_samples_place, effect_samples},
    {"samples of songs", game::song_bank_place, song_bank},
    {"data of songs", game::song_samples_place, song_samples},
    {"songs", songs_place, song_data},
    {"maps", game::maps_archive, map_archive},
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

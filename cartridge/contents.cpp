/*
 * Gathers what goes into the cartridge image in two tables, which main hands to build_image:
 * functions that set up initialised data, and blocks of bytes with the place where each belongs.
 * The tables hold only names, places and functions, so no content is made until one of those
 * functions is called. The places are worked out at compile time from named constants and move
 * along when these change. New content needs its function both declared and entered in a table; a
 * declaration alone puts nothing into the image.
 */
#include "cartridge/figures/figures.hpp"
#include "cartridge/fonts.hpp"
#include "cartridge/sound/songs.hpp"
#include "cartridge/stage_blocks.hpp"

#include "game/characters/animation_data.hpp"
#include "game/events/event_archive.hpp"
#include "game/graphics/frame.hpp"
#include "game/hud/area_map.hpp"
#include "game/menus/pause_screen.hpp"
#include "game/menus/scene_view.hpp"
#include "game/props/pickups.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/system/archives.hpp"
#include "game/two_d/fonts.hpp"
#include "game/weapons/hand/casings.hpp"
#include "game/weapons/seeking_shots.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/map_tables.hpp"

namespace cartridge {

// Declared by hand, so a name or signature that differs from its definition shows up only when the
// program is linked. figures_data is missing here because it comes with an included header.
void areas_data();
void camera_data();
void characters_data();
void display_data();
void display_pictures_data();
void effects_data();
void enemies_data();
void events_data();
void frame_data();
void front_end_data();
void graphics_task_data();
void hand_weapons_data();
void maps_data();
void matches_data();
void match_pictures_data();
void menus_data();
void menu_pictures_data();
void math_data();
void player_data();
void player_actions_data();
void props_data();
void scenes_data();
void serial_device_data();
void shots_data();
void sound_data();
void sound_library_data();
void stages_data();
void system_data();
void two_d_data();
void versus_pictures_data();
void versus_screens_data();
void weapons_data();
void world_data();

// Each function declared above has one entry, and a new one must be added here as well, since
// nothing else in this list would notice that it is left out. The order differs from that of the
// declarations in one place: front_end_data comes last.
static constexpr Data data[]{
    {"areas", areas_data},
    {"cameras", camera_data},
    {"characters", characters_data},
    {"head-up display", display_data},
    {"pictures of the display", display_pictures_data},
    {"effects", effects_data},
    {"enemies", enemies_data},
    {"events", events_data},
    {"figures", figures_data},
    {"frame", frame_data},
    {"graphics tasks", graphics_task_data},
    {"weapons in the hand", hand_weapons_data},
    {"maps", maps_data},
    {"matches", matches_data},
    {"pictures of matches", match_pictures_data},
    {"menus", menus_data},
    {"pictures of menus", menu_pictures_data},
    {"math", math_data},
    {"players", player_data},
    {"players' actions", player_actions_data},
    {"props", props_data},
    {"scenes", scenes_data},
    {"serial devices", serial_device_data},
    {"shots", shots_data},
    {"sound", sound_data},
    {"sound library", sound_library_data},
    {"stages", stages_data},
    {"system", system_data},
    {"2D", two_d_data},
    {"pictures around matches", versus_pictures_data},
    {"screens around matches", versus_screens_data},
    {"weapons", weapons_data},
    {"world", world_data},
    {"front end", front_end_data},
};

// These take nothing and return the finished bytes of one block. The makers of figures, strips,
// wide letters and digits, which are used below too, come from the included headers.
Bytes animation_archive();
Bytes animation_info_words();
Bytes animation_offset_words();
Bytes demonstrations();
Bytes event_scripts();
Bytes dropped_item_block();
Bytes effect_images();
Bytes effect_table();
Bytes effect_bank();
Bytes effect_samples();
Bytes light_images();
Bytes long_magazine_block();
Bytes map_archive();
Bytes props_block();
Bytes room_lists();
Bytes room_textures();
Bytes scenes_behind_menus();
Bytes seeking_shot_block();
Bytes song_bank();
Bytes song_samples();
Bytes song_data();
Bytes outline_archive();
Bytes paused_models();
Bytes stage_models();
Bytes text_pages();
Bytes two_d_art_archive();
Bytes water_mesh();

/// Where something lies in the block that is loaded for all screens.
static constexpr CartridgeOffset common_data(u32 address) {
    // Turns an address in memory into a place in the cartridge by keeping its distance from the
    // start of the block: 0x40 behind common_models becomes 0x40 behind common_data_place. The
    // address must not lie before common_models.
    return game::common_data_place + (address - game::common_models);
}

// Each entry has a name, a place in the cartridge and the function that makes the bytes; some add
// the room that the block has there, and the others leave that member at its default. Addresses of
// models carry a segment in their top byte, which the mask takes off: 0x06001230 becomes 0x1230.
// Adding common_models then gives the kind of address that common_data expects, so the block ends
// up 0x1230 behind common_data_place.
static constexpr Asset blocks[]{
    {"animations", game::animation_files, animation_archive},
    {"lengths of animations", common_data(game::animation_info_room), animation_info_words},
    {"places of animations", common_data(game::animation_offset_table.address), animation_offset_words},
    {"figures", figures_place, figure_archive},
    {"strips of figures", game::strip_files, strip_vertices},
    {"corners of strips", common_data(game::strip_corner_room), strip_corners},
    {"models of all stages", game::stage_common_data_place, stage_models},
    {"models while screens are open", game::paused_models_place, paused_models},
    {"seeking shot", common_data(game::common_models + (game::seeking_shot_model.address & 0xFFFFFF)),
     seeking_shot_block},
    {"magazine of the repeater", common_data(game::common_models + (game::long_magazine_model.address & 0xFFFFFF)),
     long_magazine_block},
    {"dropped item", common_data(game::common_models + (game::dropped_item_model.address & 0xFFFFFF)),
     dropped_item_block},
    {"doors and props", place_of_block(game::packed_block_7).place, props_block,
     place_of_block(game::packed_block_7).room},
    {"demonstrations", game::demo_archive, demonstrations},
    {"images of effects", effects_block, effect_images, shared_block_room},
    {"images of lights", place_of_block(game::packed_block_4).place, light_images,
     place_of_block(game::packed_block_4).room},
    {"mesh of water", water_block, water_mesh, shared_block_room},
    {"event scripts", game::event_archives, event_scripts},
    {"texts", game::text_pages, text_pages},
    {"sound effects", game::effect_table_place, effect_table},
    {"samples of effects", game::effect_bank_place, effect_bank},
    {"data of effects", game::effect_samples_place, effect_samples},
    {"samples of songs", game::song_bank_place, song_bank},
    {"data of songs", game::song_samples_place, song_samples},
    {"songs", songs_place, song_data},
    {"maps", game::maps_archive, map_archive},
    {"outlines of maps", game::map_outlines, outline_archive},
    {"models of rooms", models_of_set(drawn_sets[0].set), room_lists},
    {"textures of rooms", textures_of_set(drawn_sets[0].set), room_textures},
    {"models behind menus", game::scene_bank_a.archive, scenes_behind_menus},
    {"2D art", game::two_d_art, two_d_art_archive},
    {"two-byte characters", common_data(game::wide_glyphs.address), wide_letter_images},
    {"codes of two-byte characters", common_data(game::wide_glyph_codes.address), wide_letter_codes},
    {"proportional font", common_data(game::proportional_font.address), proportional_font_image},
    {"large digits", common_data(game::large_digits_font.address), large_digits_image},
    {"palette of the large digits", common_data(game::large_digits_palette.address), large_digits_colours},
    {"medium digits", common_data(game::medium_digits_font.address), medium_digits_image},
};

// A const at namespace scope is visible only in its own source unless it is declared extern, and
// main needs both spans. They copy nothing but refer to the static tables above, which last as
// long as the program.
extern const std::span<const Data> initialised_data = data;
extern const std::span<const Asset> assets = blocks;

} // namespace cartridge

/*
 * Packs the two-dimensional art into one archive and writes the sprite records, menus, title codes
 * and starting values that go with it. Art and records are made apart: the entry functions append
 * texels, while the functions that put sprites walk the same tables and add up the same sizes from
 * the entry's fixed address. Whoever changes an order, a size or a format on one side must change
 * it on the other, or sprites show the wrong texels.
 */
#include "game/front_end/front_end.hpp"
#include "cartridge/art/lettering.hpp"
#include "cartridge/art/scenes.hpp"
#include "cartridge/art/textures.hpp"
#include "cartridge/event_pictures.hpp"
#include "cartridge/fonts.hpp"
#include "cartridge/menu_pictures.hpp"
#include "cartridge/sprites.hpp"
#include "game/front_end/main_menu.hpp"
#include "game/front_end/title_codes.hpp"
#include "game/hud/display.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/saves/save_file.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/two_d/fonts.hpp"
#include "game/versus/match.hpp"

#include <algorithm>

namespace cartridge {

using namespace game;

// --- the title and its menus -----------------------------------------------------------------------------------------

// The title has more texels than the console has pixels, for those who play in higher resolutions.
constexpr u16 title_width = 512, title_height = 384;
// A palette of 256 colours with two bytes each, then a byte for each texel: 512 + 196608 = 197120
// bytes, after which the first label begins.
constexpr u32 palette_size = 512, title_size = palette_size + title_width * title_height;

// These are indices into front_end_sprites, so they are independent of the order in which the
// labels are stored.
enum LabelSprite : u32 {
    new_game_sprite = 16,
    match_sprite = 17,
    options_sprite = 19,
    training_sprite = 20,
    continue_sprite = 21,
    begin_anew_sprite = 23,
    two_players_sprite = 24,
    three_players_sprite = 26,
    four_players_sprite = 27,
};
constexpr u16 label_height = 14;
struct Label {
    u32 sprite;
    std::string_view text;
    u16 width = 96;

    // A byte for each texel, as the sprites' format has it: 96 * 14 = 1344. It must equal the
    // length of what picture() returns.
    u32 size() const { return width * label_height; }
};
static constexpr Label labels[]{
    {prompt_sprite, "PRESS START OR ENTER", 192},
    {new_game_sprite, "STORY"},
    {match_sprite, "VERSUS"},
    {options_sprite, "OPTIONS"},
    {training_sprite, "TRAINING"},
    {gauntlet_sprite, "GAUNTLET"},
    {arsenal_sprite, "ARSENAL"},
    {one_hit_sprite, "ONE HIT"},
    {continue_sprite, "CONTINUE"},
    {begin_anew_sprite, "NEW GAME"},
    {two_players_sprite, "TWO CONTROLLERS", 160},
    {three_players_sprite, "THREE CONTROLLERS", 160},
    {four_players_sprite, "FOUR CONTROLLERS", 160},
};

/// White letters with a soft shadow.
static Bytes picture(const Label& label) {
    constexpr art::Lettering lettering{10, 0.2f, 0.2f, 0.5f, 1};
    const art::Mask letters =
        art::Picture(label.width, label_height).mask(art::letters(label.text, lettering, {float(label.width) / 2, 12}));
    const art::Mask shadow = blurred(letters, 1);
    art::Mask light = letters, cover = letters;
    for (size_t i = 0; i < letters.cover.size(); ++i) {
        // The blurred shadow is strengthened and cut off at 1, then the letter is laid over it. A
        // letter of 0.5 with a blur of 0.4 has 0.68 around it and a cover of 0.5 + 0.5 * 0.68 =
        // 0.84.
        const float letter = letters.cover[i], around = std::min(1.0f, 1.7f * shadow.cover[i]);
        cover.cover[i] = letter + (1 - letter) * around;
        // Light is the letter's share of the cover, here 0.5 / 0.84, about 0.6. The test keeps
        // bare texels from dividing 0 by 0.
        light.cover[i] = letter > 0 ? letter / cover.cover[i] : 0;
    }
    return light_and_cover(light, cover);
}

static Bytes title_art_entry() {
    // At 3.2 a screen of 320 x 240 is drawn as 1024 x 768, and halving it gives the 512 x 384 of
    // the title.
    const art::Indexed title = indexed(softened(reduced(art::title_picture(3.2f), 2)));
    Bytes entry = title.palette;
    entry.insert(entry.end(), title.texels.begin(), title.texels.end());
    for (const Label& label : labels) {
        const Bytes texels = picture(label);
        entry.insert(entry.end(), texels.begin(), texels.end());
    }
    return entry;
}

static void put_title_sprites() {
    const Sprite2D& title = front_end_sprites[background_sprite];
    // The scale of 0.625 brings 512 x 384 back to 320 x 240. The palette lies first in the entry,
    // so the texels start 512 bytes later.
    put(title, {.format = gfx::colour_index,
                .texel_size = gfx::bits_8,
                .width = title_width,
                .height = title_height,
                .texels = front_end_art.address + palette_size,
                .palette = front_end_art.address,
                .scale_x = 0.625f,
                .scale_y = 0.625f});

    // The labels follow the title in the order of the table, as title_art_entry() appends them.
    u32 texels = front_end_art.address + title_size;
    for (const Label& label : labels) {
        put(front_end_sprites[label.sprite], {.format = gfx::grey_alpha,
                                              .texel_size = gfx::bits_8,
                                              .width = label.width,
                                              .height = label_height,
                                              .texels = texels});
        texels += label.size();
    }
}

// --- the logos -------------------------------------------------------------------------------------------------------

struct Logo {
    FrontEndSprite sprite;
    u16 width, height;
    // Called with 4 and reduced by 4 again, which smooths the edges. The result must have the
    // width and height above, since size_of() counts with them.
    art::Picture (*draw)(float scale);
};
static constexpr Logo logos[]{{first_logo_sprite, 208, 116, art::first_logo},
                              {second_logo_sprite, 256, 160, art::second_logo}};
// The font has an address of its own inside this entry, so its offset is fixed and the logos take
// what comes after it.
constexpr u32 font_start = alternate_small_font.address - front_end_art.address; // in the same entry
constexpr u32 logos_start = font_start + alternate_small_font.bytes;
constexpr u32 size_of(const Logo& logo) { return palette_size + logo.width * logo.height; }

static Bytes logo_art_entry() {
    // Zeros fill the entry up to the font, so that the font lands at its address.
    Bytes entry(font_start);
    const Bytes font = alternate_small_font_image();
    entry.insert(entry.end(), font.begin(), font.end());
    for (const Logo& logo : logos) {
        const art::Indexed picture = indexed(reduced(logo.draw(4), 4));
        for (const Bytes& part : {picture.palette, picture.texels}) entry.insert(entry.end(), part.begin(), part.end());
    }
    const Bytes roll = roll_pictures_art();
    entry.insert(entry.end(), roll.begin(), roll.end());
    return entry;
}

static void put_logo_sprites() {
    // Steps as logo_art_entry() does: the first logo takes 512 + 208 * 116 = 24640 bytes. What is
    // left in place after the loop is where the pictures of the roll begin.
    u32 place = front_end_art.address + logos_start;
    for (const Logo& logo : logos) {
        put(front_end_sprites[logo.sprite], {.format = gfx::colour_index,
                                             .texel_size = gfx::bits_8,
                                             .width = logo.width,
                                             .height = logo.height,
                                             .texels = place + palette_size,
                                             .palette = place});
        place += size_of(logo);
    }
    put_roll_sprites(place);
}

Bytes display_pictures();
Bytes match_pictures();

Bytes two_d_art_archive() {
    constexpr size_t entry_count = 17, text_page_art = 15;
    // Entries without art stay empty but keep their index. menu_art() brings 0 to 6 and 16, the
    // last index, and is stored last, so it would replace an entry with the same number.
    std::vector<Bytes> entries(entry_count);
    entries[title_art] = title_art_entry();
    entries[display_art_entry] = display_pictures();
    entries[match_art_entry] = match_pictures();
    entries[match_screen_art_entry] = versus_art();
    entries[10] = ground_art();
    entries[11] = sky_art();
    entries[14] = card_art();
    entries[logo_art] = logo_art_entry();
    entries[text_page_art] = escape_pictures();
    for (MenuArt& art : menu_art()) entries[art.entry] = std::move(art.bytes);
    return pack_archive(entries);
}

// --- data ------------------------------------------------------------------------------------------------------------

static void put_menus() {
    const auto put_list = [](auto entries, std::initializer_list<u32> sprites) {
        u32 i = 0;
        // The table holds pointers to sprite records, in the order of the list.
        for (const u32 sprite : sprites) entries[i++] = front_end_sprites + s32(sprite);
    };
    put_list(main_menu_entries, {new_game_sprite, match_sprite, options_sprite, training_sprite});
    put_list(continue_menu_entries, {continue_sprite, begin_anew_sprite});
    put_list(match_menu_entries, {two_players_sprite, three_players_sprite, four_players_sprite});
    for (u32 i = 0; i < states_of_missing_entries.count; ++i)
        states_of_missing_entries[i] = u32(FrontEndState::main_menu);
}

/// What can be entered at the title. The third to the fifth code unlock entries of the main menu.
static void put_codes() {
    constexpr u16 l = 0x0020, r = 0x0010;
    static constexpr std::initializer_list<u16> codes[title_code_count]{
        {l, r, l, r, pad_start},         {pad_up, pad_down, pad_left, pad_right, pad_start},
        {r, r, pad_up, pad_up, pad_a},   {l, l, pad_down, pad_down, pad_a},
        {l, pad_up, r, pad_down, pad_a}, {pad_left, l, pad_right, r, pad_start},
    };
    // The codes share one block, each closed by a 0: five buttons and the 0 put the second code at
    // room + 6. The six codes take 36 of the 64 halfwords, and longer ones must still fit.
    constexpr GlobalArray<0x8010DBFC, u16, 64> room;
    u32 i = 0;
    for (u32 code = 0; code < title_code_count; ++code) {
        title_codes[code] = room + s32(i);
        for (const u16 button : codes[code]) room[i++] = button;
        room[i++] = 0;
    }
}

void front_end_data() {
    put_title_sprites();
    put_logo_sprites();
    put_menus();
    put_codes();

    front_end->title_scene = FrontEndState::second_title_scene; // so the logos come first
    demo_maps[0] = 16;
    demo_maps[1] = 52;
    save_pak = no_pak;

    pending_track = no_track;
    for (u32 track = 0; track < track_reverbs.count; ++track) track_reverbs[track] = 30;
    constexpr u8 castle = 14; // one for all: the game chooses anew in every frame
    for (u32 i = 0; i < last_stage_tracks.count; ++i) last_stage_tracks[i] = castle;
}

} // namespace cartridge

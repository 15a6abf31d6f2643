/// Every font, window and list on one picture.
#include "cartridge/fonts.hpp"
#include "game/graphics/frame.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/two_d/fade.hpp"
#include "game/two_d/fonts.hpp"
#include "game/two_d/message_window.hpp"
#include "game/two_d/overlay.hpp"
#include "game/two_d/rectangles.hpp"
#include "tests/support/game_machine.hpp"
#include "tests/support/reference_pictures.hpp"

using namespace game;

// Each half of the sheet is a display list of its own: begin_picture starts it, the drawing calls
// append to main_gfx_pointer, and end_picture runs it and stacks the result in sheet. The one test
// compares the two halves together, so a drawing call outside such a pair would not reach the
// reference picture.
class ContactSheet : public testing::Test {
protected:
    GameMachine machine;
    static constexpr u32 picture = 0x00500000;
    static constexpr Ptr<DisplayCommand> list_start{0x80540000};

    // An asset lands as far behind common_models as it lies behind common_data_place on the
    // cartridge, so that distances within the block stay the same. The range leaves out its end:
    // an asset that starts exactly at place plus size belongs to what follows.
    ContactSheet() {
        // What the game has read from the cartridge by the time that it shows texts.
        for (const cartridge::Asset& asset : cartridge::assets)
            if (asset.offset >= common_data_place && asset.offset < common_data_place + common_data_size)
                write_bytes(common_models + asset.offset.value - common_data_place.value, asset.make());
        write_bytes(alternate_small_font.address, cartridge::alternate_small_font_image());
        write_bytes(text_page_pictures.address, cartridge::escape_pictures());
    }
    void SetUp() override { screen.start(); }

    // Sets the list and the image area back to their starts, overwriting those of the picture
    // before, so that one must have gone through end_picture. The list has 0x40000 bytes before it
    // would run into the images.
    void begin_picture() {
        using namespace gfx;
        main_gfx_pointer = list_start;
        next_image = Ptr<u8>(0x80580000);
        // The scissor counts quarter pixels, so 320 * 4 is the whole width, while the rectangle
        // names its last column and row, 319 and 239. The fill colour holds the same 16-bit pixel
        // twice.
        append(main_gfx_pointer, {segment(0, 0), scissor(0, 0, 320 * 4, 240 * 4), colour_image(320, picture),
                                  cycle_type(fill_cycle), fill_colour(0x19D119D1), fill_rectangle(0, 0, 319, 239)});
        gfx_begin_2d(main_gfx_pointer);
    }

    void show_fonts();
    void show_records_and_windows();

    /// Adds the picture to the sheet, below the others.
    void end_picture() {
        // The 2D part is closed first, then the list gets its end, and only then may it run. The
        // rows are simply appended and the width is overwritten, so pictures of different widths
        // would shear the sheet.
        gfx_end_2d(main_gfx_pointer);
        append(main_gfx_pointer, {gfx::full_sync(), gfx::end()});
        screen.run(list_start.address);
        const Picture shown = screen.show(picture);
        sheet.width = shown.width;
        sheet.height += shown.height;
        sheet.pixels.insert(sheet.pixels.end(), shown.pixels.begin(), shown.pixels.end());
    }

    /// A row of two-byte characters.
    static std::string wide(int first, int count) {
        // Puts the high byte first: 0x8260 becomes 0x82, 0x60. Codes are counted up without a look
        // at gaps, so a run must not cross one.
        std::string text;
        for (int code = first; code < first + count; ++code) text += {char(code >> 8), char(code)};
        return text;
    }

    // The counter moves before it is used, so the first text goes to 0x100 and the second to
    // 0x200. Nothing sets it back, and texts of the first picture keep their places during the
    // second.
    Ptr<char> string(std::string_view text) { return GameMachine::text(text, next_string += 0x100); }

    // The text is a format, which is why a percent sign is written twice in the calls below;
    // number is what its first placeholder receives.
    void write(s32 x, s32 y, s32 kind, std::string_view text, s32 style = 0, s32 number = 0) {
        const s32 height = kind == TextRecord::large_digits ? 24 : 16, width = 316;
        text_draw_immediate(main_gfx_pointer, x, y, width, height, next_image, style, kind, string(text),
                            PackedArguments<9>(number));
        // The list refers to the drawn pixels until it runs, so each text needs an area of its
        // own: 316 * 16 = 5056 bytes, or 7584 for the large digits.
        next_image += width * height;
    }

    // The overlay sprites come second so that buttons cover the text. Clearing at the end lets the
    // next group use the same records again without showing the old ones.
    void show_texts() {
        text_records_draw_all(main_gfx_pointer);
        overlay_sprite_draw(main_gfx_pointer);
        text_records_clear();
    }

    u32 next_string = 0;
    Ptr<u8> next_image;
    OffscreenScreen screen{guest::memory};
    Picture sheet;
};

TEST_F(ContactSheet, OfAllTexts) {
    show_fonts();
    show_records_and_windows();
    expect_reference_picture(sheet, "texts.png");
}

// A colour holds for the writes after it until the next text_set_color, so moving a line to
// another block also changes its colour.
void ContactSheet::show_fonts() {
    begin_picture();
    text_set_color(255, 255, 255, 255);
    write(4, 3, TextRecord::small, "ABCDEFGHIJKLMNOPQRSTUVWXYZ 0123456789");
    write(4, 12, TextRecord::small, ".,!?':-+/()&%%*\"=#;<>[]_");
    text_set_color(160, 200, 255, 255);
    write(4, 21, TextRecord::small, "abcdefghijklmnopqrstuvwxyz");
    write(222, 12, TextRecord::small, "OUTLINED", TextRecord::outlined);

    text_set_color(255, 220, 120, 255);
    write(4, 32, TextRecord::proportional, "ABCDEFGHIJKLMNOPQRSTUVWXYZ 0123456789");
    write(4, 44, TextRecord::proportional, ".,!?':-+/()&%%*\"=#; THE LAST TRAIN LEFT AT 7:40", TextRecord::outlined);

    text_set_color(255, 255, 255, 255);
    write(4, 60, TextRecord::tiny_digits, "0123456789");
    write(4, 68, TextRecord::medium_digits, "0123456789");
    write(124, 60, TextRecord::tall_digits, "12:34:56");
    write(212, 58, TextRecord::large_digits, "012345");
    text_set_color(255, 160, 120, 255);
    write(4, 82, TextRecord::large_digits, "6789");

    // Two-byte characters, alone and among others.
    text_set_color(255, 255, 255, 255);
    // The style must be spelled out as 0 to reach the last argument, the -7 for %w.
    write(80, 86, TextRecord::proportional, "%w OF \x82\x57\x82\x58", 0, -7);
    write(160, 86, TextRecord::small, "NO.\x82\x58");
    // Separate runs leap over the codes between them: 0x8143 and 0x8144, then 0x8146 to 0x8149,
    // without 0x8145.
    write(2, 112, TextRecord::wide, wide(0x824F, 10) + " " + wide(0x8143, 2) + wide(0x8146, 4) + wide(0x8193, 4));
    write(2, 126, TextRecord::wide, wide(0x8260, 26));
    write(2, 140, TextRecord::wide, wide(0x8281, 26));
    write(2, 154, TextRecord::wide, wide(0x8260, 3) + " 123", TextRecord::outlined);

    // Names of files on controller paks.
    std::string kana;
    // These are 58 codes, cut below into two rows of 29.
    for (int code = 0xA6; code <= 0xDF; ++code) kana += char(code);
    write(4, 176, TextRecord::small, kana.substr(0, 29));
    write(4, 186, TextRecord::small, kana.substr(29));
    end_picture();
}

void ContactSheet::show_records_and_windows() {
    begin_picture();
    rect_set_color(0, 0, 0, 150);
    rect_draw_wh(main_gfx_pointer, 8, 8, 146, 76);
    rect_set_color(120, 200, 255, 255);
    // This call takes corners where the one above takes a size: 8 + 146 - 1 = 153 is the last
    // column of the box, and the line lies on its top row.
    rect_draw(main_gfx_pointer, 8, 8, 153, 8, 1);
    panel_draw_column(8, 88, 146, 24, 60, 90, 140, 255);
    panel_draw_band(160, 8, 152, 104, 60, 90, 140, 255);

    // The typewriter: words wrap, buttons lie over the text, and it stops for a frame behind each of them.
    const Ptr<TextRecord> records = GameMachine::scratch<TextRecord>(0x10000);
    // Leaves a margin of 4 inside the box: 12 + 138 = 150 against the box's 154, and 12 + 68 = 80
    // against 84.
    text_record_create(records, next_image, 12, 12, 138, 68, TextRecord::proportional);
    text_record_put_string(records, TextRecord::typed, 0, 0,
                           string("HOLD %M9 AND PRESS %M0 TO KEEP CLOSE TO THE WALL.\nPRESS %M6 TO REST."));
    // Three buttons cut the text into four pieces, and an update gets no further than the next
    // button, so four updates are needed.
    for (u32 frame = 0; frame < 4; ++frame) text_records_update_all();
    show_texts();
    next_image += 0x4000;

    // The other buttons, in a row.
    s32 buttons_shown = 0;
    for (const char* text : {"%M1%M2%M3%M4", "%M5%M7%M8%M10", "%M11%M12"}) {
        // The records start at 12, 58 and 104 and are 48 wide, so the last one ends at 152, still
        // within the panel that spans 8 to 154.
        text_record_create(records, next_image, 12 + 46 * buttons_shown++, 94, 48, 12, TextRecord::proportional);
        text_record_put_string(records, TextRecord::typed, 0, 0, string(text));
        for (u32 frame = 0; frame < 4; ++frame) text_records_update_all();
        show_texts();
        next_image += 0x400;
    }

    const struct {
        u8 layout;
        s16 x;
        const char* text;
    } lines[]{
        {in_proportional_font, 166, "BEGINS AT ITS PLACE"},
        {in_proportional_font | centred, 0, "%d LINES, CENTRED"},
        {0, 166, "SMALL"},
        {centred, 0, "SMALL, CENTRED"},
        {flush_right, 306, "FLUSH RIGHT"},
        {centred | with_outlines, 0, "OUTLINED"},
    };
    // Raised before use, so the two windows get 0x28000 and 0x30000, between the records at
    // 0x10000 and the list's strings at 0x40000.
    u32 area = 0x20000;
    // A window has one font, so the lines are shared out over two passes.
    for (const u8 font : {u8(in_proportional_font), u8(with_outlines)}) {
        message_window_init(GameMachine::scratch<TextRecord>(area += 0x8000), u8(std::size(lines)), 18, font);
        for (u8 i = 0; i < std::size(lines); ++i) {
            // A skipped line keeps its index, and with it its row at 14 + 16 * i. The first pass
            // fills rows 14 and 30, the second 46 to 94, and they never overlap.
            if ((lines[i].layout & in_proportional_font) != (font & in_proportional_font)) continue;
            message_window_reset(lines[i].layout, 160, 312);
            // The 6 is what %d prints and has to follow the number of lines by hand.
            message_window_put_text(i, lines[i].x, s16(14 + 16 * i), string(lines[i].text), PackedArguments<4>(6));
        }
        message_window_highlight(1, 255, 220, 120, 255, 255, 255);
        show_texts();
    }

    // A list, with one line chosen.
    const Ptr<Ptr<char>> strings = GameMachine::scratch<Ptr<char>>(0x40000);
    s32 count = 0;
    for (const char* text : {"CONTINUE", "LAST CHECKPOINT", "LEAVE THE STAGE"}) strings[count++] = string(text);
    text_list_create(records, next_image, strings, u8(count), 124, 14);
    text_list_color(records, u8(count), 1, 255, 220, 120, 150, 160, 175);
    show_texts();

    // The screen is half gone.
    game_mode_bits = mode_screen; // play has its border spared
    screen_fade->level = 128;
    screen_fade_set_color(255, 255, 255);
    fade_sprite->y = 200;
    // Has to come last, since it fades what the list has drawn before it.
    screen_fade_draw();
    end_picture();
}

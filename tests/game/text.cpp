/*
 * Formats, measures and draws texts, and reads back the strings, pixels, cursors and sprites that
 * result. Texts sets up the fonts and one record; create() empties the list and the image and
 * makes the record anew, and string() puts a text into the machine's memory. Typed texts reach the
 * image only through text_records_update_all(), a call of which stands for a frame. TextRecords
 * builds on this for lists of records, whose sprites draw() turns into commands, and for the
 * message windows and choices made of them.
 */
#include "game/two_d/text.hpp"
#include "cartridge/fonts.hpp"
#include "game/two_d/fonts.hpp"
#include "game/two_d/message_window.hpp"
#include "game/two_d/overlay.hpp"
#include "game/upward_calls.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <map>

using namespace game;

class Texts : public testing::Test {
protected:
    GameMachine machine;
    // The tests of the list also use record + 1 to record + 3, so the scratch memory behind this
    // record has to stay free.
    const Ptr<TextRecord> record = GameMachine::scratch<TextRecord>(0x4000);
    static constexpr Ptr<u8> image{0x80600000};
    static constexpr u32 image_room = 0x10000;

    Texts() {
        write_bytes(proportional_font.address, cartridge::proportional_font_image());
        write_bytes(medium_digits_font.address, cartridge::medium_digits_image());
        write_bytes(large_digits_font.address, cartridge::large_digits_image());
        write_bytes(wide_glyphs.address, cartridge::wide_letter_images());
        write_bytes(wide_glyph_codes.address, cartridge::wide_letter_codes());
    }

    // The same record is used again and again: the list is cleared before the record is made anew,
    // and the whole room of the image is blanked, so is_blank() judges just the drawing that
    // follows.
    void create(s16 kind, s32 width = 200, s32 height = 60) {
        text_records_clear();
        fill_memory(image.address, 0, image_room);
        text_record_create(record, image, 10, 20, width, height, kind);
    }
    // Moves on by 0x200 bytes before each text, so a format and its arguments can stand side by
    // side. A text has to fit into that with its ending zero.
    Ptr<char> string(std::string_view text) { return GameMachine::text(text, next_string += 0x200); }

    static std::vector<u8> pixels() {
        std::vector<u8> bytes(image_room);
        read_bytes(bytes, image.address);
        return bytes;
    }
    static bool is_blank() { return pixels() == std::vector<u8>(image_room); }

    u32 next_string = 0;
};

// --- formats ---------------------------------------------------------------------------------------------------------

TEST_F(Texts, Formats) {
    const Ptr<char> buffer = GameMachine::scratch<char>(0x2000);
    const auto formatted = [&](std::string_view format, auto... arguments) {
        // The 2 is the number of named arguments before the variable ones, here buffer and format;
        // message_window_put_text() has four and gets PackedArguments<4>.
        const PackedArguments<2> packed(arguments...);
        text_format(buffer, string(format), Ptr<u32>(VariableArguments(packed).address));
        return read_text(buffer);
    };
    EXPECT_EQ(formatted("%s: %d of %u", string("Key").address, -3, 0xFFFFFFFF), "Key: -3 of 4294967295");
    // Zeros are filled in before the sign, so -42 in five places is 00-42, and a plus is put
    // before 7 but not before 0.
    EXPECT_EQ(formatted("%05d|%5d|%-5d|%+d|%+d", -42, 7, 7, 7, 0), "00-42|    7|7    |+7|0");
    // Flush left, the zero flag has no effect: the filling behind the number is spaces.
    EXPECT_EQ(formatted("%-05d|", 7), "7    |");
    EXPECT_EQ(formatted("100%% %q%d", 5), "100% 5") << "unknown letters are dropped";
    // Wide digits take two bytes and start at 82 4F for 0, so 10 becomes 82 50 82 4F. The signs
    // are wide characters too.
    EXPECT_EQ(formatted("%w %+w %w", 10, 2, -3), "\x82\x50\x82\x4F \x81\x7B\x82\x51 \x81\x7C\x82\x52");
    // A format that ends within a specification gives just what came before it.
    EXPECT_EQ(formatted("half %0"), "half ");

    // What is too long is cut, but not within a wide character.
    const Ptr<char> behind = buffer + formatted_text_room;
    *behind = '!';
    const std::string long_text(300, 'x');
    const u32 argument = string(long_text).address;
    next_string += 0x200;
    EXPECT_EQ(formatted("%s%s", argument, argument), long_text.substr(0, 255));
    std::string padded(255, ' ');
    padded.back() = '1';
    // The width itself is limited, not just the output: the digit still stands in the last of the
    // 255 places, where mere cutting would leave only spaces.
    EXPECT_EQ(formatted("%999999999d", 1), padded);
    std::string wide;
    for (int i = 0; i < 200; ++i) wide += "\x82\x60";
    // 200 wide characters are 400 bytes. A cut at 255 would split the 128th, so the text ends
    // after 127 of them, at 254.
    EXPECT_EQ(formatted(wide), wide.substr(0, 254));
    EXPECT_EQ(*behind, '!');
}

TEST_F(Texts, Widths) {
    const auto width = [&](std::string_view text, char stop = 0) { return text_measure_width(string(text), stop); };
    EXPECT_EQ(width(""), 0);
    // A letter's width depends on the one behind it, a space takes 4, and the sum is rounded down
    // to an even number.
    EXPECT_EQ(width("A B"), (char_width('A', ' ') + 4 + char_width('B', 0)) & ~1);
    EXPECT_EQ(width("AB CD", ' '), width("AB"));
    EXPECT_EQ(width("AB\nCD"), width("AB"));
    // A sprite's code within the text adds nothing to the measured width.
    EXPECT_EQ(width("A%M12B"), width("AB"));
    // A percent sign that starts no code counts as a character, even right before the end or the
    // stop.
    EXPECT_GT(width("5%", ' '), width("5"));
    EXPECT_EQ(width("5% OFF", ' '), width("5%"));
    EXPECT_EQ(width("\x82\x60\x82\x61"), 28);
    // T moves closer to an L before it than E does.
    EXPECT_LT(char_width('L', 'T'), char_width('L', 'E'));
    // Letters end at index 25 and digits at 35, with the full stop behind them. A character the
    // font lacks gives -1, for which the width is 0.
    EXPECT_EQ(proportional_glyph_index('Z'), 25);
    EXPECT_EQ(proportional_glyph_index('9'), 35);
    EXPECT_EQ(proportional_glyph_index('.'), 36);
    EXPECT_EQ(proportional_glyph_index('~'), -1);
    EXPECT_EQ(proportional_glyph_width(-1, 'A'), 0);
}

// --- typing ----------------------------------------------------------------------------------------------------------

TEST_F(Texts, AreTypedWithinAFrame) {
    // The cursor ends behind the last character: "A B" in the small font ends at 8 + 4 + 8 = 20,
    // and "AB\nC" at 8 in the second line, 10 further down. A wide character cut in half still
    // takes a place of 8.
    const struct {
        const char* name;
        s16 kind;
        const char* text;
        s32 x, y; // of the cursor afterwards
    } cases[]{
        {"small", TextRecord::small, "AB\nC", 8, 10},
        {"small with a space", TextRecord::small, "A B", 20, 0},
        {"small with a kana's mark", TextRecord::small, "A\xDE", 16, 0},
        {"tiny", TextRecord::tiny_digits, "12 3\n4", 6, 8},
        {"tall", TextRecord::tall_digits, "1:2", 30, 0},
        {"medium", TextRecord::medium_digits, "12\n1", 11, 13},
        {"wide", TextRecord::wide, "\x82\x60 A\x82\x61\n", 0, 14},
        {"large", TextRecord::large_digits, "12\n3", 16, 26},
        {"half a wide character", TextRecord::small, "A\x82", 16, 0},
    };
    for (const auto& c : cases) {
        create(c.kind);
        text_record_put_string(record, TextRecord::typed, 0, 0, string(c.text));
        // Putting a typed string only stores it; the first pixels come with the update.
        EXPECT_TRUE(is_blank()) << c.name;
        text_records_update_all();
        EXPECT_EQ(*record->rest, 0) << c.name << ": all was typed";
        EXPECT_EQ(record->cursor_x, c.x) << c.name;
        EXPECT_EQ(record->cursor_y, c.y) << c.name;
        EXPECT_FALSE(is_blank()) << c.name;
    }
}

TEST_F(Texts, TypedWordsWrap) {
    create(TextRecord::proportional, 60);
    text_record_put_string(record, TextRecord::typed, 0, 0, string("HARBOUR LIGHTS"));
    // While typing is held, an update must not move the cursor.
    typing_held = true;
    text_records_update_all();
    EXPECT_EQ(record->cursor_x, 0);
    typing_held = false;
    text_records_update_all();
    EXPECT_EQ(record->cursor_y, 10);
    // LIGHTS doesn't fit behind HARBOUR in 60 texels and goes to the second line as a whole, so
    // the cursor shows the width of that word alone, plus 1.
    EXPECT_EQ(
        record->cursor_x, 1 + [&] {
            s32 width = 0;
            for (const char c : std::string("LIGHTS")) width += char_width(u8(c), 0);
            return width;
        }());
}

TEST_F(Texts, SpritesStandInTypedTexts) {
    create(TextRecord::small);
    text_record_put_string(record, TextRecord::typed, 0, 0, string("A%M6%M2%M13%M99999999999%A7%?B"));
    // Sprites and cursor after each frame. A and the first sprite lead to 8 + 28 = 36, the second
    // adds 11, three frames pass over codes that bring no sprite, and the last 16 come in the
    // sixth frame.
    const std::pair<u32, s32> frames[]{{1, 36}, {2, 47}, {2, 47}, {2, 47}, {2, 47}, {2, 63}};
    for (const auto& [sprites, x] : frames) {
        text_records_update_all();
        EXPECT_EQ(overlay_sprite_count, sprites);
        EXPECT_EQ(record->cursor_x, x);
    }
    // A sprite stands at the record's place plus the cursor before it, 8 for the first and 36 for
    // the second, and a little higher than the line.
    EXPECT_EQ(overlay_sprites[0].x, 10 + 8);
    EXPECT_EQ(overlay_sprites[0].y, 20 - 2);
    EXPECT_EQ(overlay_sprites[1].x, 10 + 36);
    EXPECT_EQ(overlay_sprites[1].y, 20 - 1);
    EXPECT_EQ(overlay_sprites[1].scale_x, std::bit_cast<float>(0x3F492492u));
}

// --- glyphs ----------------------------------------------------------------------------------------------------------

TEST_F(Texts, StayInTheirImage) {
    constexpr u32 guard = 0x1000;
    // Paints a band of 0xA5 on both sides of a tiny image, draws, and expects the bands untouched.
    // At 24 x 14 texels the texts below run over its edges.
    const auto check = [&](const char* name, s16 kind, const std::function<void()>& draw) {
        create(kind, 24, 14);
        // Half a byte or a whole one for each texel makes 168 or 336 bytes, which is where the
        // band behind has to start.
        const u32 bytes = record->sprite->texel_size == gfx::bits_4 ? 24 * 14 / 2 : 24 * 14;
        fill_memory(image.address - guard, 0xA5, guard);
        // Has to come after create(), which blanks the image's whole room and this band with it.
        fill_memory(image.address + bytes, 0xA5, guard);
        draw();
        std::vector<u8> around(guard);
        read_bytes(around, image.address - guard);
        EXPECT_EQ(around, std::vector<u8>(guard, 0xA5)) << name << ", before";
        read_bytes(around, image.address + bytes);
        EXPECT_EQ(around, std::vector<u8>(guard, 0xA5)) << name << ", behind";
    };
    for (const s16 kind : {6, 8, 10, 11, 12, 16, 0x80}) {
        const std::string name = std::to_string(kind);
        check(name.c_str(), kind, [&] {
            text_record_put_string(record, TextRecord::outlined, 0, 0, string("0123456789\n01234\x82\x4F\n0\n1"));
        });
        // Starts to the left of the image and above it, where a missing check would write in front
        // of its memory.
        check(name.c_str(), kind, [&] { text_record_put_string(record, 0, -9, -7, string("8\x82\x57")); });
        check(name.c_str(), kind, [&] {
            text_record_put_string(record, TextRecord::typed, 20, 8, string("123 \x82\x4F\n4"));
            text_records_update_all();
        });
    }

    // The part that has room is drawn, and nothing of the rest turns up at the other side.
    create(TextRecord::small, 4, 8);
    // The glyph is 8 texels wide but the image only 4. The right half, if it were drawn on
    // regardless, would land at the start of the next row.
    glyph_draw_8x8(record, 0, 0, 'H', 255);
    for (s32 row = 0; row < 7; ++row) EXPECT_EQ(image[4 * row], 0xFF) << row;
    EXPECT_EQ(image[2], 0);
}

TEST_F(Texts, OutlinesAreDark) {
    create(TextRecord::small);
    text_record_put_string(record, TextRecord::outlined, 0, 0, string("I"));
    const s32 stem = 4;
    EXPECT_EQ(image[200 * 4 + stem], 0xFF);
    // The texel beside the stem has only its lower four bits set, and the one after it nothing:
    // the outline is one texel wide. Rows are 200 bytes long, the default width of create().
    EXPECT_EQ(image[200 * 4 + stem - 1], 0x0F);
    EXPECT_EQ(image[200 * 4 + stem - 2], 0);
}

TEST_F(Texts, GlyphsOfEachFont) {
    const struct {
        const char* name;
        s16 kind;
        std::function<void(u8)> draw;
        const char* known;
        const char* unknown;
    } cases[]{
        {"tiny", 6, [&](u8 c) { glyph_draw_digit6(record, 3, 1, c); }, "05", "A: "},
        {"tall", 10, [&](u8 c) { glyph_draw_digit10(record, 0, 0, c); }, "09:", "A;"},
        {"medium", 11, [&](u8 c) { glyph_draw_digit11(record, 0, 0, c); }, "09", "A:"},
        {"large", 16, [&](u8 c) { glyph_draw_16(record, 0, 0, c); }, "09", "A:/"},
        {"proportional", 0x80, [&](u8 c) { glyph_draw_proportional(record, 0, 0, c, 0, 15); }, "AZ09.;", "az~"},
    };
    for (const auto& c : cases) {
        // Keyed by the pixels, so the insertion fails as soon as two characters of a font look the
        // same.
        std::map<std::vector<u8>, char> seen;
        for (const char* character = c.known; *character != 0; ++character) {
            create(c.kind);
            c.draw(u8(*character));
            EXPECT_FALSE(is_blank()) << c.name << *character;
            EXPECT_TRUE(seen.emplace(pixels(), *character).second) << c.name << *character;
        }
        for (const char* character = c.unknown; *character != 0; ++character) {
            create(c.kind);
            c.draw(u8(*character));
            // A character that the font lacks leaves the image untouched instead of showing some
            // other glyph.
            EXPECT_TRUE(is_blank()) << c.name << *character;
        }
    }

    // The level of a proportional glyph; what is brighter already stays.
    create(TextRecord::proportional, 16);
    glyph_draw_proportional(record, 0, 0, 'I', 0, 1);
    // 16 texels of half a byte make rows of 8 bytes, so this is the start of the fifth row.
    EXPECT_EQ(image[8 * 4], 0x33);
    glyph_draw_proportional(record, 0, 0, 'I', 0, 15);
    EXPECT_EQ(image[8 * 4] >> 4, 15);
    const u8 brightest = image[8 * 4];
    // Drawing at level 8 over 15 changes nothing: of the old and the new level the brighter one
    // stays, so overlapping glyphs don't darken each other.
    glyph_draw_proportional(record, 0, 0, 'I', 0, 8);
    EXPECT_EQ(image[8 * 4], brightest);
}

TEST_F(Texts, NamesOfPakFiles) {
    create(TextRecord::small);
    EXPECT_EQ(glyph_draw_name_char(record, 0, 0, 26, 255), 8); // "A"
    // The A starts at the font's first texel, so its second row is one font width further on, just
    // as the image's is 200 texels further on.
    EXPECT_EQ(image[200], load<u8>(host(small_font.address + small_font.width)));
    EXPECT_EQ(glyph_draw_name_char(record, 16, 0, 124, 255), 10) << "a kana with its mark";
}

// --- the list --------------------------------------------------------------------------------------------------------

static std::vector<std::pair<u8, u8>> told;

class TextRecords : public Texts {
protected:
    TextRecords() {
        told.clear();
        // The replacement reads the first two arguments from registers 4 and 5. As a plain
        // function it can capture nothing, so it notes them in a static list, which is emptied for
        // each test.
        replace_routine(routines<event_wait_complete>[0],
                        [](u8*, trelix_context* c) { told.emplace_back(u8(c->r[4]), u8(c->r[5])); });
    }
    // The routine is replaced for the whole program, so it has to be put back or later tests would
    // call the recorder.
    ~TextRecords() override { restore_routine(routines<event_wait_complete>[0]); }

    // Follows the links from the first record and names each record by its sprite's x, which add()
    // sets to the id.
    static std::vector<s32> listed() {
        std::vector<s32> ids;
        for (Ptr<TextRecord> r = first_text_record; r; r = r->next) ids.push_back(r->sprite->x);
        return ids;
    }
    // The id serves both as the record's place in memory and as its x.
    Ptr<TextRecord> add(s32 id) {
        text_record_create(record + id, image, id, 0, 16, 8, TextRecord::small);
        return record + id;
    }
    const Ptr<Ptr<DisplayCommand>> list = GameMachine::scratch<Ptr<DisplayCommand>>(0x8000);
    // Sets the write pointer back to the same place for each frame, so many frames can be drawn
    // without running out of scratch memory.
    void draw() const {
        *list = GameMachine::scratch<DisplayCommand>(0x9000);
        text_records_draw_all(list);
    }
};

TEST_F(TextRecords, AreListedOnce) {
    for (const s32 id : {1, 2, 3}) add(id);
    text_record_set_colors(record + 2, 4, 5);
    text_record_put_string(record + 2, TextRecord::typed, 3, 4, string("AB"));
    // Creating a record that is already listed neither adds it twice nor moves it, and its colour
    // and cursor stay as they were.
    add(2);
    EXPECT_EQ(listed(), (std::vector{1, 2, 3}));
    EXPECT_EQ((record + 2)->colour, 4);
    EXPECT_EQ((record + 2)->cursor_x, 3);
    text_record_unlink(record + 2);
    // Unlinking once more has to do nothing.
    text_record_unlink(record + 2);
    EXPECT_EQ(listed(), (std::vector{1, 3}));
    // Closes three records in a row from the first, though the one in the middle is no longer
    // listed.
    text_record_close(record + 1, 3);
    EXPECT_TRUE(listed().empty());
}

TEST_F(TextRecords, TellWhoWaitsWhenTheyGo) {
    add(1);
    overlay_sprite_add(record->sprite);
    // Nobody asked to be told, so there is no event, and the overlay keeps its sprite.
    text_record_unlink(record + 1);
    EXPECT_TRUE(told.empty());
    EXPECT_EQ(overlay_sprite_count, 1);
    text_record_set_notify(add(1), 9);
    text_record_unlink(record + 1);
    // With the notice set, the event gets 4 and the given 9, and the overlay's sprites are gone as
    // well.
    EXPECT_EQ(told, (std::vector<std::pair<u8, u8>>{{4, 9}}));
    EXPECT_EQ(overlay_sprite_count, 0);
}

TEST_F(TextRecords, GoWhenTheirTimeIsOver) {
    for (const s32 id : {1, 2}) text_record_put_string(add(id), TextRecord::timed, 0, 0, string("A"));
    EXPECT_EQ((record + 1)->counter, 34);
    // While the 34 frames of the counter pass, the text stays fully opaque.
    for (int frame = 0; frame < 34; ++frame) text_records_update_all(), draw();
    EXPECT_EQ((record + 1)->sprite->alpha, 255);
    std::vector<size_t> count;
    for (int frame = 0; frame < 9; ++frame) {
        text_records_update_all();
        draw();
        count.push_back(listed().size());
    }
    // Both records run out at the same time, but an update removes just one of them: two are
    // listed for six more frames, then one, then none.
    EXPECT_EQ(count, (std::vector<size_t>{2, 2, 2, 2, 2, 2, 1, 0, 0})) << "one a frame";
}

TEST_F(TextRecords, WaitBeforeTheyAreTyped) {
    add(1);
    text_record_put_string(record + 1, TextRecord::typed, 0, 0, string("A"));
    // The delay is set after the string and holds the typing back for two updates; the third types
    // the letter.
    text_record_apply_style(record + 1, TextRecord::delayed, 2);
    std::vector<s32> cursor;
    for (int frame = 0; frame < 4; ++frame) {
        text_records_update_all();
        cursor.push_back((record + 1)->cursor_x);
    }
    EXPECT_EQ(cursor, (std::vector{0, 0, 8, 8}));
}

TEST_F(TextRecords, ScrollAndFade) {
    add(1);
    text_record_put_string(record + 1, TextRecord::scrolls | TextRecord::fades_in, 0, 0, string("A"));
    for (int frame = 0; frame < 3; ++frame) text_records_update_all(), draw();
    EXPECT_EQ((record + 1)->sprite->alpha, 120);
    // Three frames move the sprite three lines up from 0.
    EXPECT_EQ((record + 1)->sprite->y, -3);
}

// --- message windows -------------------------------------------------------------------------------------------------

TEST_F(TextRecords, WindowsPlaceTheirLines) {
    const Ptr<TextRecord> area = GameMachine::scratch<TextRecord>(0x20000);
    // The text "12:34" is 40 texels wide, so its left edge is (320 - 40) / 2 = 140 when centred
    // and 300 - 40 = 260 when flush right. With outlines the edge at 135 means a width of 50, two
    // more for each character. Centred lines are given an x of 0, which doesn't show in the
    // result.
    const struct {
        const char* name;
        u8 layout;
        s16 x;
        s32 left;
    } cases[]{
        {"centred", centred, 0, 140},
        {"centred, with outlines", centred | with_outlines, 0, 135},
        {"flush right", flush_right, 300, 260},
        {"at its place", 0, 33, 33},
        {"centred, proportional", centred | in_proportional_font, 0,
         (320 - text_measure_width(string("12:34"), 0)) / 2},
    };
    for (const auto& c : cases) {
        message_window_init(area, 3, 10, c.layout);
        message_window_reset(c.layout, 0, 320);
        EXPECT_EQ(listed().size(), 3u);
        message_window_put_text(1, c.x, 50, string("%d:%d"), PackedArguments<4>(12, 34));
        EXPECT_EQ(message_window_record(1)->sprite->x, c.left) << c.name;
        EXPECT_EQ(message_window_record(1)->sprite->y, 50) << c.name;
        // The images of the three lines lie one directly behind the other, so the next one starts
        // after just as many bytes as this one's texels take.
        for (u8 i = 0; i < 2; ++i) {
            const Sprite2D &sprite = *message_window_record(i)->sprite, &next = *message_window_record(i + 1)->sprite;
            const s32 texels = sprite.width * sprite.height;
            EXPECT_EQ(next.texels.value() - sprite.texels, sprite.texel_size == gfx::bits_4 ? texels / 2 : texels);
        }
        message_window_free();
        EXPECT_TRUE(listed().empty());
    }

    // Once the window has been freed, putting a text, setting a colour and freeing again must all
    // do nothing.
    message_window_put_text(0, 0, 0, string("NOWHERE"), PackedArguments<4>());
    message_window_set_color(0, 1, 2, 3, 4);
    message_window_free();
    EXPECT_FALSE(message_window->records);
}

TEST_F(TextRecords, ListsHaveOneChosenLine) {
    const Ptr<Ptr<char>> strings = GameMachine::scratch<Ptr<char>>(0x30000);
    strings[0] = string("YES");
    strings[1] = string("NO");
    text_list_create(record, image, strings, 2, 100, 14);
    text_list_color(record, 2, 1, 1, 2, 3, 4, 5, 6);
    EXPECT_EQ(listed(), (std::vector{(320 - text_measure_width(strings[0], 0)) / 2,
                                     (320 - text_measure_width(strings[1], 0)) / 2}));
    // The first line is at 100 and the lines are 14 apart.
    EXPECT_EQ((record + 1)->sprite->y, 114);
    EXPECT_EQ((record + 1)->sprite->red, 1);
    EXPECT_EQ(record->sprite->blue, 6);
}

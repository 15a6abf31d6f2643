/// Every font, window and list on one picture.
#include "cartridge/fonts.hpp"
#include "game/graphics/frame.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/two_d/fonts.hpp"
#include "game/two_d/message_window.hpp"
#include "game/two_d/overlay.hpp"
#include "game/two_d/rectangles.hpp"
#include "tests/support/game_machine.hpp"
#include "tests/support/reference_pictures.hpp"

using namespace game;

class ContactSheet : public testing::Test {
protected:
    GameMachine machine;
    static constexpr u32 picture = 0x00500000;
    static constexpr Ptr<DisplayCommand> list_start{0x80540000};

    ContactSheet() {
        // What the game has read from the cartridge by the time that it shows texts.
        for (const cartridge::Asset& asset : cartridge::assets)
            if (asset.offset >= common_data_place && asset.offset < common_data_place + common_data_size)
                write_bytes(common_models + asset.offset.value - common_data_place.value, asset.make());
        write_bytes(alternate_small_font.address, cartridge::alternate_small_font_image());
        write_bytes(text_page_pictures.address, cartridge::escape_pictures());

        using namespace gfx;
        main_gfx_pointer = list_start;
        append(main_gfx_pointer, {segment(0, 0), scissor(0, 0, 320 * 4, 240 * 4), colour_image(320, picture),
                                  cycle_type(fill_cycle), fill_colour(0x19D119D1), fill_rectangle(0, 0, 319, 239)});
        gfx_begin_2d(main_gfx_pointer);
    }

    Picture drawn(u32 scale = 1) {
        using namespace gfx;
        gfx_end_2d(main_gfx_pointer);
        append(main_gfx_pointer, {full_sync(), end()});
        OffscreenScreen screen(guest::memory, 320 * scale, 240 * scale);
        screen.application.userConfig.resolution = Ulvo::ResolutionMode::Manual;
        screen.application.userConfig.resolutionMultiplier = scale;
        screen.start();
        screen.run(list_start.address);
        return screen.show(picture);
    }

    Ptr<char> string(const char* text) { return GameMachine::text(text, next_string += 0x100); }

    void write(s32 x, s32 y, s32 kind, const char* text, s32 style = 0) {
        const s32 height = kind == TextRecord::large_digits ? 24 : 16, width = 300;
        text_draw_immediate(main_gfx_pointer, x, y, width, height, next_image, style, kind, string(text),
                            PackedArguments<9>());
        next_image += width * height;
    }

    u32 next_string = 0;
    Ptr<u8> next_image{0x80580000};
};

TEST_F(ContactSheet, ShowsEveryFont) {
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

    const Picture result = drawn();
    expect_reference_picture(result, "fonts.png");
    if (std::getenv("SCALED")) expect_reference_picture(drawn(4), "fonts4.png");
}

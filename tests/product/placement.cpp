/*
 * Checks where the hooks of the game's display put its elements in a wide picture, and how the
 * right stick turns a camera. Some tests let the hooks append to a list in guest memory through
 * main_gfx_pointer and compare the written words with sequences built from a few constants. Others
 * read the log, or draw the list and look at pixels. The hooks have to be installed before a test
 * calls them, and the write pointer has to return to the start of the list between drawings.
 */
#include "game/camera/camera.hpp"
#include "game/graphics/display_list.hpp"
#include "game/hooks.hpp"
#include "libtrelix/runtime.hpp"
#include "product/display.hpp"
#include "product/game_hooks.hpp"
#include "product/input.hpp"
#include "tests/support/game_screen.hpp"
#include "tests/support/stage_play.hpp"

#include <gtest/gtest.h>

using namespace kestrun;
using namespace game;

using Words = std::vector<std::array<u32, 2>>;

// The machine is declared before the list, so it is built first and the list's scratch memory has
// a machine to lie in.
struct HudPlacement : testing::Test {
    GameMachine machine;
    const Ptr<DisplayCommand> list = GameMachine::scratch<DisplayCommand>();

    HudPlacement() {
        trelix::set_app_folder(std::filesystem::current_path());
        install_game_hooks();
        main_gfx_pointer = list;
    }
    // Returns the words written since the last call. The write pointer is the exclusive end of the
    // list, and putting it back to the start lets each drawing be compared on its own.
    Words drawn() {
        Words words;
        for (Ptr<DisplayCommand> at = list; at < main_gfx_pointer.value(); ++at) {
            const DisplayCommand command = *at;
            words.push_back({command.w0, command.w1});
        }
        main_gfx_pointer = list;
        return words;
    }
    static void set_camera_mode(s16 mode) {
        cameras[0] = GameMachine::scratch<Camera>(0x1000);
        cameras[0]->mode = mode;
    }
};

// The hooks' output has to match these pieces word for word. Begin and end enclose every drawing
// in a wide picture, even one that moves nothing.
static const Words begin{{0xE0554C56, 0x10000064}, {0x64000017, 0}, {0x64000005, 0x01000000}, {0, 0x000003C0}},
    to_left{{0x64000006, 0}, {0x00130000, 0x00130000}}, to_right{{0x64000006, 0x00400400}, {0xFAED0000, 0xFAED0000}},
    to_middle{{0x64000006, 0x00800800}, {0, 0}}, end{{0x64000018, 0}, {0xE0554C56, 0x20000000}};

static Words operator+(Words words, const Words& more) {
    words.insert(words.end(), more.begin(), more.end());
    return words;
}

TEST_F(HudPlacement, SendsElementsToTheEdgesOfAWidePicture) {
    const auto draw = [&](std::initializer_list<s32> elements) {
        hooks.hud_begin_draw();
        for (const s32 element : elements) hooks.hud_set_element(element);
        hooks.hud_end_draw();
        return drawn();
    };
    EXPECT_EQ(draw({0, 1, 2, 3, 4}), Words());
    set_display_settings({.widescreen = true});
    // A move is written only when the placement changes. Drawing starts in the middle, so elements
    // 5 to 8 add nothing between begin and end, while 5 after 0 has to bring the placement back
    // from the right.
    EXPECT_EQ(draw({0, 1, 2, 3, 4}), begin + to_right + to_left + to_right + to_left + to_middle + end);
    EXPECT_EQ(draw({5, 6, 7, 8}), begin + end);
    EXPECT_EQ(draw({0, 5}), begin + to_right + to_middle + end);
}

TEST_F(HudPlacement, KeepsBackdropsAtTheEdgesOfAWidePicture) {
    set_display_settings({.widescreen = true});
    hooks.hud_begin_draw();
    hooks.hud_set_edge(false);
    hooks.hud_set_edge(true);
    hooks.hud_end_draw();
    // Backdrops go all the way out. Elements stop 0x13 short of that on both sides: 0x0013 instead
    // of 0 on the left, 0xFAED instead of 0xFB00 on the right.
    const Words left{{0x64000006, 0}, {0, 0}}, right{{0x64000006, 0x00400400}, {0xFB000000, 0xFB000000}};
    EXPECT_EQ(drawn(), begin + left + right + to_middle + end);
}

// The sight is split at the middle of the 320 columns: x 159 goes left and 160 goes right. This
// holds in camera modes 6 and 8; in 9 and 0 nothing moves. The end of the drawing brings the
// placement back to the middle.
TEST_F(HudPlacement, SendsTheHalvesOfAGunSightApart) {
    set_display_settings({.widescreen = true});
    const struct {
        s16 mode;
        s32 x;
        Words words;
    } cases[] = {{6, 159, to_left + to_middle},
                 {6, 160, to_right + to_middle},
                 {8, 56, to_left + to_middle},
                 {9, 56, {}},
                 {0, 234, {}}};
    for (const auto& [mode, x, words] : cases) {
        set_camera_mode(mode);
        hooks.hud_begin_draw();
        hooks.hud_set_aim_element(x);
        hooks.hud_end_draw();
        EXPECT_EQ(drawn(), begin + words + end) << mode << ' ' << x;
    }
}

TEST_F(HudPlacement, LogsWhatElementsCover) {
    setenv("KESTRUN_HUDLOG", "1", 1);
    const auto texture_rectangle = [](u32 left, u32 top, u32 right, u32 bottom) {
        // Coordinates are in quarter pixels, with the lower right corner in the first word. Right
        // 300 and bottom 220 become 0x4B0 and 0x370, so that word is 0xE44B0370.
        append(main_gfx_pointer, {{0xE4000000 | right << 14 | bottom << 2, left << 14 | top << 2}, {0xF1000000, 0}});
    };
    const auto draw = [&] {
        testing::internal::CaptureStderr();
        hooks.hud_begin_draw();
        // This must count for no element, or life would cover the whole picture. Life's box joins
        // its two rectangles: left is the smaller of 212 and 200, bottom the larger of 220 and
        // 230. Element 1 draws no rectangle and gets no line.
        texture_rectangle(0, 0, 320, 240); // before any element
        hooks.hud_set_element(0);
        texture_rectangle(212, 214, 300, 220);
        append(main_gfx_pointer, {gfx::fill_rectangle(200, 216, 290, 230), {0xF1000000, 0}});
        hooks.hud_set_element(1);
        append(main_gfx_pointer, {gfx::pipe_sync()});
        hooks.hud_set_aim_element(56);
        append(main_gfx_pointer, {gfx::fill_rectangle(56, 48, 86, 50)});
        hooks.hud_end_draw();
        return testing::internal::GetCapturedStderr();
    };
    set_camera_mode(6);
    EXPECT_EQ(draw(), "[hud] camera mode 6\n"
                      "[hud] life: 2 rects (200,214)-(300,230)\n"
                      "[hud] line: 1 rects (56,48)-(86,50)\n");
    // The second drawing follows within the same second, so its sight is left out, but the new
    // camera mode is still logged.
    set_camera_mode(8);
    EXPECT_EQ(draw(), "[hud] camera mode 8\n") << "elements at most once a second";
    unsetenv("KESTRUN_HUDLOG");
}

// The stick is held by a script, which is read once.
struct RightStickLook : HudPlacement, testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(, RightStickLook, testing::Values("rr", "rl"),
                         [](const auto& stick) { return std::string(stick.param); });

TEST_P(RightStickLook, TurnsTheCamera) {
    const Ptr<Camera> camera = GameMachine::scratch<Camera>(0x1000);
    EXPECT_FALSE(hooks.apply_right_stick_look(camera, false, 0.02f)) << "nobody touches the stick";

    setenv("KESTRUN_AUTOPRESS", (std::string(GetParam()) + "@0+1000").c_str(), 1);
    poll_input();
    // Mirrors the numbers below, so that one table serves both directions of the stick.
    const float away = GetParam() == std::string("rr") ? -1 : 1;
    // A turn adds 0.02 and takes off 0.0087265, so 0.1 becomes 0.1112735, and 0x1001 joins the
    // flags that were there. At 0.11 to either side nothing is added and the value just falls back
    // towards zero, to 0.1012735. Each of the flags 0x0004, 0x2000 and 0x8000 stops the hook,
    // which then leaves the camera as it was.
    const struct {
        float before;
        u16 flags;
        float after;
        u16 flags_after;
        bool turned = true;
    } cases[] = {
        {0, 0, 0.0112735f, 0x1001},
        {0.1f, 0x0200, 0.1112735f, 0x1201},
        {0.11f, 0, 0.1012735f, 0},
        {-0.11f, 0, -0.1012735f, 0},
        {0.05f, 0x0004, 0.05f, 0x0004, false},
        {0.05f, 0x2000, 0.05f, 0x2000, false},
        {0.05f, 0x8000, 0.05f, 0x8000, false},
    };
    for (const auto& [before, flags, after, flags_after, turned] : cases) {
        camera->look_turn = away * before;
        camera->flags = flags;
        EXPECT_EQ(hooks.apply_right_stick_look(camera, true, 0.02f), turned);
        EXPECT_NEAR(away * camera->look_turn, after, 1e-6) << before;
        EXPECT_EQ(camera->flags, flags_after);
    }
    camera->view = 4;
    EXPECT_FALSE(hooks.apply_right_stick_look(camera, true, 0.02f)) << "no such pad";
}

/// What the player sees of it.
TEST_F(HudPlacement, ShowsElementsAtTheEdges) {
    using namespace gfx;
    constexpr u32 picture = 0x00500000, height = 480;
    constexpr u16 blue = 0x003F, red = 0xF801, green = 0x07C1, white = 0xFFFF;
    // Filling includes the last column and line, so this is 20 by 20. The fill colour holds two
    // 16-bit pixels, hence the doubled value.
    const auto square = [](u32 x, u16 colour) {
        append(main_gfx_pointer,
               {pipe_sync(), fill_colour(u32(colour) << 16 | colour), fill_rectangle(x, 20, x + 19, 39)});
    };
    // The picture is drawn at twice the size. Red covers columns 8 to 27, so its middle is 18 * 2
    // = 36. In the wide picture the outer squares stand 10 further in from the edges, and white
    // stays at 852 / 2 = 426.
    struct {
        bool wide;
        u32 width;
        std::array<u32, 3> squares; // their middles, from the left
    } cases[]{{false, 640, {36, 320, 604}}, {true, 852, {36 + 10, 426, 852 - 36 - 10}}};
    for (const auto& [wide, width, squares] : cases) {
        set_display_settings({.widescreen = wide});
        append(main_gfx_pointer,
               {segment(0, 0), colour_image(320, picture), scissor(0, 0, 1280, 960), cycle_type(fill_cycle),
                fill_colour(u32(blue) << 16 | blue), fill_rectangle(0, 0, 319, 239)});
        hooks.hud_begin_draw();
        hooks.hud_set_element(1);
        square(8, red);
        hooks.hud_set_element(0);
        square(292, green);
        hooks.hud_set_element(5);
        square(150, white);
        hooks.hud_end_draw();
        append(main_gfx_pointer, {full_sync(), gfx::end()});
        // Only the write pointer goes back. The finished list stays in memory, where the screen
        // reads it next.
        main_gfx_pointer = list;

        OffscreenScreen screen(guest::memory, width, height);
        screen.application.userConfig.resolution = Ulvo::ResolutionMode::WindowIntegerScale;
        screen.application.userConfig.aspectRatio = screen.application.userConfig.extAspectRatio =
            wide ? Ulvo::AspectRatioMode::Expand : Ulvo::AspectRatioMode::Original;
        screen.start();
        screen.run(list.address);
        const Picture shown = screen.show(picture);
        using Colour = std::array<u8, 3>;
        EXPECT_EQ(shown.at(squares[0], 60), (Colour{255, 0, 0})) << wide;
        EXPECT_EQ(shown.at(squares[1], 60), (Colour{255, 255, 255})) << wide;
        EXPECT_EQ(shown.at(squares[2], 60), (Colour{0, 255, 0})) << wide;
        // The background has to reach both edges of the wide picture too.
        for (const u32 x : {2u, width / 4, width - 3})
            EXPECT_EQ(shown.at(x, 60), (Colour{0, 0, 255})) << wide << ' ' << x;
        // Twenty columns at twice the size make 40. A picture merely stretched from 640 to 852
        // would show about 53.
        for (const u32 x : squares) { // as wide as high
            u32 columns = 0;
            for (u32 i = x - 30; i < x + 30; ++i) columns += shown.at(i, 60) != Colour{0, 0, 255};
            EXPECT_NEAR(columns, 40, 1) << wide << ' ' << x;
        }
    }
}

/// The game's own display, in the yard.
TEST(WidePicture, KeepsLifeAndRoundsAtItsEdges) {
    StagePlay play;
    trelix::set_app_folder(std::filesystem::current_path());
    install_game_hooks();
    play.leave_out_stories();
    play.start(0);
    play.step(20);

    struct Edges {
        u32 rounds, life; // how far from the left, and from the right
    };
    const auto edges = [&](bool wide) {
        set_display_settings({.widescreen = wide});
        whole_clears = 0;
        // The frame has to be drawn anew after the setting changed, or the screen would show the
        // old placement.
        play.step(1);
        GameScreen screen(2, wide);
        screen.start();
        const Picture picture = screen.show(StagePlay::frame);
        // Goes inwards from one edge, column by column, through the lowest quarter of the picture.
        // If no pixel matches, the whole width comes back, which the limits of 80 below turn into
        // a failure.
        const auto distance = [&](bool from_right, auto is_it) {
            for (u32 x = 0; x < picture.width; ++x)
                for (u32 y = picture.height * 3 / 4; y < picture.height; ++y)
                    if (is_it(picture.at(from_right ? picture.width - 1 - x : x, y))) return x;
            return picture.width;
        };
        return Edges{distance(false, [](auto c) { return c[0] > 180 && c[1] > 130 && c[2] < 130; }),
                     distance(true, [](auto c) { return c[1] > 150 && c[0] < 120 && c[2] < 160; })};
    };
    const Edges narrow = edges(false), wide = edges(true);
    EXPECT_LT(narrow.rounds, 80u);
    EXPECT_LT(narrow.life, 80u);
    EXPECT_NEAR(wide.rounds, narrow.rounds, 12);
    EXPECT_NEAR(wide.life, narrow.life, 12);
}

/*
 * Checks what lies between the game's display lists and the renderer: how the player's graphics
 * settings become the renderer's, how large the picture is drawn, and what the display list dump
 * prints. The dump tests write commands into guest memory, dump them from their offset there and
 * compare standard error. The last one also records which routine wrote a command, which works
 * only for commands written after remember_command_writers().
 */
#include "product/render_context.hpp"

#include "game/hooks.hpp"
#include "game/two_d/sprites.hpp"
#include "product/command_writers.hpp"
#include "product/display_list_dump.hpp"
#include "tests/support/guest_machine.hpp"

using namespace kestrun;
using namespace Ulvo;
using vesperin::renderer::GraphicsConfig;

TEST(RenderContext, TurnsTheConfigurationIntoTheRenderers) {
    // Each case changes the settings with one function and the expected result with the other.
    // Supersampling multiplies the size: twice the size with a factor of 2 is drawn at 4 and
    // scaled down by 2.
    const struct {
        const char* name;
        void (*choose)(GraphicsConfig&);
        void (*expect)(UserConfiguration&);
    } cases[]{
        {"the console's picture", [](GraphicsConfig&) {}, [](UserConfiguration&) {}},
        {"supersampling", [](GraphicsConfig& config) { config.downsample_factor = 3; },
         [](UserConfiguration& user) { user.resolutionMultiplier = user.downsampleMultiplier = 3; }},
        {"twice the size, supersampling",
         [](GraphicsConfig& config) { config.resolution = 1, config.downsample_factor = 2; },
         [](UserConfiguration& user) { user.resolutionMultiplier = 4, user.downsampleMultiplier = 2; }},
        {"as large as the window", [](GraphicsConfig& config) { config.resolution = 2, config.downsample_factor = 3; },
         [](UserConfiguration& user) {
             // The window decides the size here, so the supersampling factor is ignored and both
             // multipliers keep the renderer's defaults.
             user.resolution = ResolutionMode::WindowIntegerScale;
             user.resolutionMultiplier = UserConfiguration().resolutionMultiplier;
         }},
        {"16:9, MSAA 8x, display's rate, high precision",
         [](GraphicsConfig& config) {
             config.aspect_ratio = 2, config.antialiasing = 3, config.refresh_rate_mode = 1, config.color_format = 1;
         },
         [](UserConfiguration& user) {
             user.aspectRatio = AspectRatioMode::Manual, user.extAspectRatio = AspectRatioMode::Expand;
             user.antialiasing = Antialiasing::MSAA8X, user.refreshRate = RefreshRateMode::Display;
             user.internalColorFormat = InternalColorFormat::High;
         }},
        {"unknown values",
         [](GraphicsConfig& config) {
             // Each value lies just outside its range. The first three leave the renderer's
             // defaults, while an unknown colour format becomes the standard one.
             config.aspect_ratio = 3, config.antialiasing = 4, config.refresh_rate_mode = -1, config.color_format = 2;
         },
         [](UserConfiguration& user) { user.internalColorFormat = InternalColorFormat::Standard; }},
    };
    for (const auto& [name, choose, expect] : cases) {
        SCOPED_TRACE(name);
        GraphicsConfig config;
        config.refresh_rate_target = 75;
        choose(config);

        // Starts from the renderer's own defaults, so a field that is changed without need fails
        // the comparison too.
        UserConfiguration expected;
        expected.resolution = ResolutionMode::Manual;
        expected.resolutionMultiplier = 1;
        expected.aspectTarget = 16.0 / 9.0;
        expected.refreshRateTarget = 75;
        expected.displayBuffering = DisplayBuffering::Triple;
        expect(expected);

        Application application({}, {});
        apply_graphics_config(application, config);
        EXPECT_EQ(application.userConfig, expected);
    }
}

TEST(RenderContext, ScalesThePictureWithTheWindow) {
    // The scale is the height divided by the picture's lines, rounded up and at least 1: 720 / 240
    // is 3, and 721 already needs 4. Cropping leaves fewer lines to fill the window, so 720 gives
    // 4. Manual takes the multiplier of 2 and Original stays at 1, whatever the height.
    const struct {
        ResolutionMode resolution;
        u32 options;
        u32 height;
        float scale;
    } cases[]{
        {ResolutionMode::WindowIntegerScale, 0, 720, 3},
        {ResolutionMode::WindowIntegerScale, option_crop_overscan, 720, 4},
        {ResolutionMode::WindowIntegerScale, 0, 721, 4},
        {ResolutionMode::WindowIntegerScale, 0, 100, 1},
        {ResolutionMode::WindowIntegerScale, 0, 0, 1},
        {ResolutionMode::Manual, 0, 720, 2},
        {ResolutionMode::Original, 0, 720, 1},
    };
    for (const auto& [resolution, options, height, scale] : cases) {
        present_options = options;
        Application application({}, {});
        // Has to come before the two fields below, because it writes them itself.
        apply_graphics_config(application, {});
        application.userConfig.resolution = resolution;
        application.userConfig.resolutionMultiplier = 2;
        EXPECT_EQ(application.userConfig.resolutionScale(height), scale) << height << " lines, " << options;
    }
}

TEST(RenderContext, ListsLargeRectangles) {
    setenv("KESTRUN_DLDUMP", "", 1);
    const GuestMachine machine;
    const auto write = [](u32 address, std::initializer_list<u32> words) {
        for (const u32 word : words) guest::store(guest::host(std::exchange(address, address + 4)), word);
    };
    // Packs a corner in quarter pixels, x above y: (32, 32) becomes 0x00080080.
    const auto corner = [](u32 x, u32 y) { return x * 4 << 12 | y * 4; };
    // Segment 2 starts at 0x2000, so 0x02000100 means the list at 0x2100 and 0x02000200 the one at
    // 0x2200. The first call comes back here; the second doesn't, so the last rectangle must not
    // be printed. A rectangle 31 wide is left out, while one of 32 by 32 is listed.
    write(0x80001000, {
                          0xDB060008, 0x00002000,                      // segment 2
                          0xEF112233, 0x44556677,                      // other modes
                          0xE2001C03, 0x0000000F,                      // the lowest four bits
                          0xE200FFFF, 0x12345678,                      // a broken run of bits
                          0xDE000000, 0x02000100,                      // a list in segment 2, which returns
                          0xF6000000 | corner(31, 200), corner(0, 0),  // too narrow
                          0xED000000 | corner(8, 8), corner(312, 232), // scissor
                          0xDE010000, 0x02000200,                      // a list that takes over
                          0xF6000000 | corner(320, 240), 0,            // never reached
                      });
    write(0x80002100, {0xFD100000, 0x02000010, 0xFC121824, 0xFF33FFFF, 0xF7000000, 0x00010001, 0xFA000000, 0x11111111,
                       0xFB000000, 0x22222222, 0xF6000000 | corner(32, 32), 0, 0xDF000000, 0});
    write(0x80002200, {0xE4000000 | corner(100, 90), corner(10, 20), 0xE1000000, 0, 0xF1000000, 0,
                       0xE5000000 | corner(100, 90), corner(10, 20), 0xF1000000, 0, 0xDF000000, 0});

    testing::internal::CaptureStderr();
    dump_display_list(0x1000);
    // The state lasts from one list to the next, so all three rectangles print the same. The last
    // four mode bits turned 44556677 into 4455667F, and the broken run changed nothing.
    const std::string state = " cc FC121824 FF33FFFF om 00112233 4455667F timg FD100000 00002010 prim 11111111 env "
                              "22222222 fill 00010001\n";
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "[dl 1] FILLRECT (0,0)-(32,32)" + state +
                                                          "[dl 1] SCISSOR (8,8)-(312,232)\n"
                                                          "[dl 1] TEXRECT (10,20)-(100,90)" +
                                                          state + "[dl 1] TEXRECTFLIP (10,20)-(100,90)" + state);
}

TEST(RenderContext, KnowsWhoWroteACommand) {
    const GuestMachine machine;
    const guest::Ptr<game::DisplayCommand> list = game::frame_lists[0].commands;
    game::main_gfx_pointer = list;
    game::append(game::main_gfx_pointer, {game::gfx::nothing()}); // before anybody asked
    remember_command_writers();
    game::gfx_begin_2d(game::main_gfx_pointer); // calls a list
    game::append(game::main_gfx_pointer, {game::gfx::end()});
    // What was remembered has to outlast the hooks, since the checks below ask for it afterwards.
    game::hooks = {};

    const auto routines = [&](s32 command) {
        return writing_routines(writer_of((list + command).address - guest::memory_start));
    };
    EXPECT_TRUE(routines(0).empty());
    ASSERT_EQ(routines(1).size(), 1u);
    EXPECT_EQ(routines(1)[0].name, "gfx_begin_2d");
    // The line number is left open, as it moves with every edit of that file.
    EXPECT_TRUE(routines(1)[0].place.starts_with("game/two_d/sprites.cpp:")) << routines(1)[0].place;
    EXPECT_TRUE(writing_routines(writer_of(0)).empty()) << "another list";

    setenv("KESTRUN_DLDUMP", "", 1);
    // Fills the list that gfx_begin_2d calls with a rectangle large enough to be printed. The test
    // writes these commands itself, so the name in the dump has to come from the call that leads
    // to them.
    const guest::Ptr<game::DisplayCommand> called = game::begin_2d_list;
    called[0] = game::gfx::combine(game::gfx::unchanged, game::gfx::unchanged);
    called[1] = game::gfx::fill_rectangle(0, 0, 319, 239);
    called[2] = game::gfx::end();
    testing::internal::CaptureStderr();
    dump_display_list(list.address - guest::memory_start);
    const std::string printed = testing::internal::GetCapturedStderr();
    EXPECT_NE(printed.find("    by gfx_begin_2d\n    combine (0 - 0) * 0 + combined "), std::string::npos) << printed;
}

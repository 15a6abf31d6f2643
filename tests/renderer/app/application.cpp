/// The renderer as its owner sees it: starting, its window, and the keys for developers.
#include "tests/renderer/app/drawn_lists.hpp"
#include "tests/support/screen.hpp"

#include <SDL.h>
#include <imgui.h>

#include <fstream>

namespace {

// Columns 0 to 159 of the 320 by 240 pixels get left and the others right: i % 320 is the column,
// and a pixel takes two bytes.
void paint(FakeMemory& memory, uint16_t left, uint16_t right) {
    for (uint32_t i = 0; i < 320 * 240; ++i) memory.write16(image + 2 * i, i % 320 < 160 ? left : right);
}

SDL_Event key(SDL_Scancode scancode, uint32_t type = SDL_KEYDOWN) {
    return {.key = {.type = type, .keysym = {.scancode = scancode}}};
}

} // namespace

TEST(SetupResults, AreToldWithAMessage) {
    setenv("KESTRUN_GPU_VALIDATION", "0", 1); // the layer leaks when there is no driver
    setenv("SDL_VIDEODRIVER", "dummy", 1);    // whose windows Vulkan can't draw into
    ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
    const FakeMemory memory;
    const struct {
        const char* what;
        GraphicsAPI api;
        const char* drivers; // that Vulkan may use
        SetupResult result;
        const char* message;
    } cases[] = {{"Metal", GraphicsAPI::Metal, nullptr, SetupResult::UnsupportedGraphicsAPI,
                  "Metal is not supported on this platform. Please select a different Graphics API.\n"},
                 {"Direct3D 12", GraphicsAPI::D3D12, nullptr, SetupResult::UnsupportedGraphicsAPI,
                  "D3D12 is not supported on this platform. Please select a different Graphics API.\n"},
                 {"unknown API", GraphicsAPI(7), nullptr, SetupResult::UnsupportedGraphicsAPI,
                  "Unknown Graphics API specified in configuration.\n"},
                 {"no driver", GraphicsAPI::Vulkan, "/nowhere.json", SetupResult::GraphicsAPIFailed,
                  "Unable to initialize graphics API.\n"},
                 {"no window for Vulkan", GraphicsAPI::Automatic, nullptr, SetupResult::NoCompatibleDevice,
                  "Unable to find compatible graphics device.\n"}};
    SDL_Window* const window = SDL_CreateWindow("results", 0, 0, 64, 64, SDL_WINDOW_HIDDEN);
    ASSERT_TRUE(window) << SDL_GetError();
    for (const auto& [what, api, drivers, result, message] : cases) {
        // The variable lasts from case to case. Without unsetenv the last one would still have
        // /nowhere.json and fail earlier, with GraphicsAPIFailed.
        if (drivers) setenv("VK_ICD_FILENAMES", drivers, 1);
        else unsetenv("VK_ICD_FILENAMES");
        OffscreenScreen screen(memory, {}, window);
        screen.application.userConfig.graphicsAPI = api;
        testing::internal::CaptureStderr();
        EXPECT_EQ(screen.application.setup(), result) << what;
        keepVulkanDriversLoaded();
        EXPECT_TRUE(testing::internal::GetCapturedStderr().ends_with(message)) << what;
    }
    SDL_Quit();
}

/// What the file says counts; what can't be read is replaced.
TEST(ConfigurationFile, IsReadOrWritten) {
    const ApplicationOptions options{
        .userDataPath = "data", .useConfigurationFile = true, .offscreenSize = uint2{8, 8}};
    const FakeMemory memory;
    // Each call has a renderer of its own, which is gone when it returns, so only the file carries
    // a setting to the next call. The argument is what the owner asks for, the result what holds
    // after start().
    const auto start = [&](Filtering filtering) {
        OffscreenScreen screen(memory, options);
        screen.application.userConfig.filtering = filtering;
        screen.start();
        return screen.application.userConfig.filtering;
    };
    EXPECT_EQ(start(Filtering::Linear), Filtering::Linear);
    EXPECT_EQ(start(Filtering::Nearest), Filtering::Linear);
    // The temporary stream is closed at the end of this statement, so the broken JSON is on disk
    // before the next start.
    std::ofstream("data/ulvo.json") << "{";
    EXPECT_EQ(start(Filtering::Nearest), UserConfiguration().filtering);
    std::ifstream file("data/ulvo.json");
    UserConfiguration stored{.filtering = Filtering::Nearest};
    EXPECT_TRUE(readUserConfiguration(stored, file));
    EXPECT_EQ(stored, UserConfiguration());
}

class DebugKeys : public testing::Test {
protected:
    /// Shows the image again, though nothing in it changed.
    Picture show() {
        // The counter in the top left pixel makes the memory differ from picture to picture, and
        // comparisons have only that corner to forgive.
        memory.write16(image, ++corner);
        return screen.show(image);
    }
    /// Whether the key goes no further.
    bool press(SDL_Scancode scancode) { return screen.application.sdlEventFilter(key(scancode)); }

    FakeMemory memory;
    OffscreenScreen screen{memory, 960, 720};
    uint16_t corner = 0;
};

TEST_F(DebugKeys, OpenAndCloseTheDebugUI) {
    screen.application.userConfig.developerMode = true;
    screen.start();
    paint(memory, red, blue);
    // before is taken once, when the lambda is made and the UI is still closed. Counting starts at
    // 16 to pass over the beginning of the first row, where the corner's counter shows.
    const auto differences = [before = show()](const Picture& picture) {
        size_t count = 0;
        for (size_t i = 16; i < before.pixels.size(); ++i) count += before.pixels[i] != picture.pixels[i];
        return count;
    };
    for (int times = 0; times < 3; ++times) {
        EXPECT_TRUE(press(SDL_SCANCODE_F1));
        EXPECT_GT(differences(show()), 100'000u);
        EXPECT_GT(differences(show()), 100'000u);
        EXPECT_TRUE(press(SDL_SCANCODE_F1));
        EXPECT_LT(differences(show()), 50u); // the corner
    }
    for (const SDL_Scancode scancode : {SDL_SCANCODE_F2, SDL_SCANCODE_F4}) EXPECT_TRUE(press(scancode));
    for (const SDL_Scancode scancode : {SDL_SCANCODE_F5, SDL_SCANCODE_A}) EXPECT_FALSE(press(scancode));
    // If a release counted like a press, the UI would open here and the comparison below would
    // find far more than the corner.
    EXPECT_FALSE(screen.application.sdlEventFilter(key(SDL_SCANCODE_F1, SDL_KEYUP)));
    EXPECT_LT(differences(show()), 50u);
}

TEST_F(DebugKeys, OpenNothingForPlayers) {
    screen.start();
    EXPECT_FALSE(screen.application.usesWindowMessageFilter());
    press(SDL_SCANCODE_F1);
    // The capture starts after the press, so the message has to come later, by the time show()
    // returns, and once only.
    testing::internal::CaptureStdout();
    paint(memory, red, blue);
    const Picture picture = show();
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "Inspector is not available: developer mode is not enabled in the configuration.\n");
    EXPECT_EQ(picture.at(480 - 100, 300), (std::array<uint8_t, 3>{255, 0, 0}));
}

class SharperPictures : public DrawnLists {
protected:
    void SetUp() override {
        UserConfiguration& user = screen.application.userConfig;
        user.resolution = ResolutionMode::Manual;
        user.filtering = Filtering::Linear;
        user.developerMode = true;
        DrawnLists::SetUp();
    }
};

TEST_F(SharperPictures, GiveWayToConsoleMemoryWithF3) {
    uint32_t background = 0x00010001;
    // F3 ends a round, so the three see the sharper picture, the console's memory and the sharper
    // picture again.
    for (const bool fromMemory : {false, true, false}) {
        // Both halves of the fill go through 0x0101, 0x0201 and 0x0301. Only green changes, so
        // red, which is compared below, stays 0 around the triangle.
        draw(lists::head + fill(background += 0x01000100) + begin + flatView + shadeOnly + loadVertices + triangle +
             end);
        const Picture picture = screen.show(image);
        // Five bits of red become eight by 255 / 31. 16 gives 131, where another way of rounding
        // gives 132, so differences up to 4 are allowed.
        uint32_t others = 0;
        for (uint32_t y = 0; y < 240; ++y)
            for (uint32_t x = 0; x < 320; ++x)
                others += std::abs((pixel(x, y) >> 11) * 255 / 31 - picture.at(x, y)[0]) > 4;
        EXPECT_EQ(others == 0, fromMemory) << others << " pixels aren't the console's";
        EXPECT_TRUE(screen.application.sdlEventFilter(key(SDL_SCANCODE_F3)));
    }
}

/// The owner's menus, with a font and windows of their own.
TEST_F(DebugKeys, LeaveTheOwnersMenusOnTheScreen) {
    // The hooks hold these locals by reference, so they are taken out again before the test
    // returns.
    ImGuiContext* context = nullptr;
    std::unique_ptr<ImguiRenderer> renderer;
    setRenderHooks({.init =
                        [&](RenderInterface& renderInterface, RenderDevice& device) {
                            // ImGui's current context is a global variable, so the lock is held
                            // while this one is current, and draw chooses it anew.
                            const std::lock_guard lock(imguiMutex);
                            ImGui::SetCurrentContext(context = ImGui::CreateContext());
                            ImGui::GetIO().IniFilename = nullptr;
                            renderer = std::make_unique<ImguiRenderer>(renderInterface, device, *ImGui::GetIO().Fonts);
                        },
                    .draw =
                        [&](RenderCommandList& commands, RenderFramebuffer& picture) {
                            const std::lock_guard lock(imguiMutex);
                            ImGui::SetCurrentContext(context);
                            ImGui::GetIO().DisplaySize = {float(picture.getWidth()), float(picture.getHeight())};
                            ImGui::NewFrame();
                            ImGui::GetBackgroundDrawList()->AddRectFilled({700, 10}, {720, 30}, IM_COL32_WHITE);
                            ImGui::Render();
                            renderer->record(commands, picture, *ImGui::GetDrawData());
                        },
                    .deinit =
                        [&] {
                            const std::lock_guard lock(imguiMutex);
                            // The renderer was made with the context's font atlas, so it has to go
                            // before the context.
                            renderer.reset();
                            ImGui::DestroyContext(context);
                        }});
    screen.application.userConfig.developerMode = true;
    screen.start();
    paint(memory, red, blue);
    for (int i = 0; i < 4; ++i) {
        const Picture picture = show();
        // Column 710 is inside the white square and 690 beside it, on the blue half. F1 after each
        // picture has both checked with the UI closed, open, closed and open.
        EXPECT_EQ(picture.at(710, 20), (std::array<uint8_t, 3>{255, 255, 255}));
        EXPECT_EQ(picture.at(690, 20), (std::array<uint8_t, 3>{0, 0, 255}));
        press(SDL_SCANCODE_F1);
    }
    // The fixture's screen outlives this function. If it ended only with the fixture, deinit would
    // reach for locals that are gone.
    screen.application.end();
    EXPECT_FALSE(renderer);
    setRenderHooks({});
}

/// A window on a screen of its own, and the console's picture in it: green on the left, blue on the right.
class RendererWindow : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
        paint(memory, green, blue);
    }
    void TearDown() override {
        // The renderer uses an SDL window, so it ends before SDL_Quit destroys the windows.
        renderer.reset();
        SDL_Quit();
    }

    SDL_Window* openWindow() {
        return SDL_CreateWindow("console", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, 640, 480,
                                SDL_WINDOW_VULKAN | SDL_WINDOW_RESIZABLE);
    }
    // Makes the renderer for window, or lets it open one named Ulvo if that is null. adjust is put
    // in place before renderer->start(). The visible window's id then goes into WINDOW, which the
    // shell commands of act() and expectPicture() use.
    void start(SDL_Window* window, bool developerMode = false, decltype(adjustVulkanDevice) adjust = nullptr) {
        renderer = std::make_unique<OffscreenScreen>(
            memory, ApplicationOptions{.userDataPath = "data", .useConfigurationFile = true}, window);
        renderer->application.userConfig.developerMode = developerMode;
        if (adjust) adjustVulkanDevice = adjust;
        renderer->start();
        const std::string title = window ? "console" : "Ulvo";
        setenv("WINDOW",
               ask_until(something, ("xdotool search --onlyvisible --name '^" + title + "$'").c_str()).c_str(), 1);
    }

    /// The game goes on for a while, and its player does something.
    virtual void play(int updates = 5) {
        // act() and expectPicture() reach a derived class's game through this virtual method.
        // Default arguments aren't virtual, so an override keeps the same 5.
        for (int i = 0; i < updates; ++i) {
            SDL_PumpEvents();
            memory.write16(image, uint16_t(++corner));
            renderer->update(image);
        }
    }
    void act(const std::string& command) {
        ASSERT_EQ(std::system(command.c_str()), 0) << command;
        play();
    }

    /// The window's size and the colours of two places in it.
    void expectPicture(const std::string& expected) {
        std::string seen;
        // The window manager takes its time over a new size, so up to 50 updates, each with a
        // screenshot, may pass before the last one seen is compared.
        for (int tries = 0; tries < 50 && seen != expected; ++tries) {
            play(1);
            // Both places are near the middle, so that bars beside the picture miss them: at 900
            // by 500 they are columns 337 and 562, and a 4:3 picture spans about 117 to 783.
            seen = ask(
                "import -silent -window $WINDOW -format '%wx%h %[pixel:p{w*3/8,h/2}] %[pixel:p{w*5/8,h/2}]' info:-");
        }
        EXPECT_EQ(seen, expected);
    }

    // Made before SetUp() calls SDL_Init and destroyed after SDL_Quit, as a member.
    Screen screen;
    FakeMemory memory;
    uint32_t corner = 0;
    std::unique_ptr<OffscreenScreen> renderer;
};

TEST_F(RendererWindow, ChangesItsSize) {
    const std::string halves = " srgb(0,255,0) srgb(0,0,255)";
    SDL_Window* const window = openWindow();
    start(window);
    expectPicture("640x480" + halves);
    renderer->application.userConfig.resolution = ResolutionMode::WindowIntegerScale;
    EXPECT_EQ(renderer->application.resolutionScale(), 2);
    SDL_SetWindowSize(window, 900, 500);
    expectPicture("900x500" + halves);
    SDL_MinimizeWindow(window);
    // Minimizing takes a while. Once the flag is seen, or 100 updates have passed, 20 more are
    // made without a visible window.
    for (int i = 0; i < 100 && !(SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED); ++i) play(1);
    play(20);
    SDL_RestoreWindow(window);
    expectPicture("900x500" + halves);
    const auto expectFullScreen = [&] {
        renderer->application.setFullScreen(true);
        expectPicture("1600x1200" + halves);
        renderer->application.setFullScreen(false);
    };
    expectFullScreen();
    expectPicture("900x500" + halves);
    SDL_MaximizeWindow(window);
    // The window manager decides how large a maximized window is, so the size is asked for, until
    // the width shows that it has grown. width starts at 0 so that the loop runs and sets height
    // as well.
    int width = 0, height;
    for (int i = 0; i < 100 && width < 1500; ++i, play(1)) SDL_GetWindowSize(window, &width, &height);
    expectFullScreen();
    expectPicture(std::to_string(width) + "x" + std::to_string(height) + halves);
}

/// As in some laptops, where the faster card draws, but isn't connected to the screen.
TEST_F(RendererWindow, IsDrawnByACardThatCanShowIt) {
    // A driver that is listed twice has two cards.
    const char* const chosen = std::getenv("VK_ICD_FILENAMES");
    const std::string driver = chosen ? chosen : ask("ls /usr/share/vulkan/icd.d/lvp_icd*.json");
    std::filesystem::copy_file(driver, "driver.json");
    setenv("VK_ICD_FILENAMES", (driver + ":driver.json").c_str(), 1);

    // refuse becomes a plain function pointer and so can't capture anything. What it needs is
    // static instead.
    static PFN_vkGetPhysicalDeviceSurfaceSupportKHR supports;
    static VkPhysicalDevice unconnected; // the first that is asked
    const auto refuse = [](VkPhysicalDevice card, uint32_t queues, VkSurfaceKHR surface, VkBool32* presents) {
        if (!unconnected) unconnected = card;
        const VkResult result = supports(card, queues, surface, presents);
        if (card == unconnected) *presents = VK_FALSE;
        return result;
    };
    start(openWindow(), false, [=](auto&, auto&) { // by then Vulkan's functions are known
        // Exchanged once only: a second exchange would put refuse into supports, and it would call
        // itself without end.
        if (!supports) supports = std::exchange(vkGetPhysicalDeviceSurfaceSupportKHR, refuse);
    });
    EXPECT_TRUE(unconnected);
    expectPicture("640x480 srgb(0,255,0) srgb(0,0,255)");
}

TEST_F(RendererWindow, IsOpenedWhenTheOwnerHasNone) {
    start(nullptr);
    expectPicture("1280x720 srgb(0,255,0) srgb(0,0,255)");
}

/// A developer at work: the game draws all the time, each frame by two lists, and a mouse clicks on what stands where
/// it always does.
class DebuggedWindow : public RendererWindow {
protected:
    void SetUp() override {
        RendererWindow::SetUp();
        window = openWindow();
        SDL_SetWindowSize(window, 960, 720);
        start(window, true);
        play();
        press("F1");
    }
    void play(int updates = 5) override {
        for (int i = 0; i < updates; ++i) {
            // world covers all of the picture with background, overlay the right half with
            // rightSide: its scissor goes from 0x280 / 4 = 160 to 0x500 / 4 = 320. A last scissor
            // of 8 by 8 pixels takes the fill that changes with corner.
            const Commands world = lists::head + lists::oneCycle + lists::opaque + primitiveOnly +
                                   Commands{{0xFA000000, background}} + everything + end;
            const Commands overlay = begin + primitiveOnly +
                                     Commands{{0xFA000000, rightSide}, {0xED280000, 0x005003C0}} + everything +
                                     Commands{{0xED000000, 0x00020020}} + fill(++corner << 16 | 1) + end;
            // Cleared for each update, so that a test sees the interrupts of the latest alone.
            renderer->interrupts = 0;
            // Both lists use the same address, so the first has to run before the second is
            // copied.
            for (const Commands& drawn : {world, overlay}) {
                std::memcpy(memory + list, drawn.data(), drawn.size() * sizeof drawn[0]);
                renderer->run(list);
            }
            SDL_PumpEvents();
            renderer->update(image);
        }
    }
    void press(const std::string& key) { act("xdotool windowactivate --sync $WINDOW key " + key); }
    void moveMouse(int x, int y) {
        // Only motion tells SDL at once where the mouse is.
        act("xdotool mousemove --window $WINDOW " + std::to_string(x - 1) + ' ' + std::to_string(y) +
            " mousemove_relative 1 0");
    }
    void click(int x, int y, const std::string& button = "1") {
        moveMouse(x, y);
        // Held as by a finger: SDL 3 may tell of a click twice that is over before the window manager has seen it.
        act("xdotool mousedown " + button);
        act("xdotool mouseup " + button);
    }

    SDL_Window* window = nullptr;
    // play() reads them anew for each update, so a test changes the game's picture by changing
    // these.
    uint32_t background = 0x00FF00FF, rightSide = 0x00FF00FF;
};

TEST_F(DebuggedWindow, ChangesAndStoresSettings) {
    const auto stored = [] {
        std::ifstream file("data/ulvo.json");
        UserConfiguration configuration;
        EXPECT_TRUE(readUserConfiguration(configuration, file));
        return configuration;
    };
    EXPECT_TRUE(stored().threePointFiltering);
    click(78, 415);
    EXPECT_FALSE(renderer->application.userConfig.threePointFiltering);
    EXPECT_FALSE(stored().threePointFiltering);
    click(340, 97); // where other threads' times are
    press("F1");
    EXPECT_TRUE(std::filesystem::exists("data/ulvo-imgui.ini"));
}

TEST_F(DebuggedWindow, HoldsThePictureWhileTheGameGoesOn) {
    constexpr uint32_t graphicsInterrupts = 0x21;
    const std::string green = "960x720 srgb(0,255,0) srgb(0,255,0)", blue = "960x720 srgb(0,0,255) srgb(0,0,255)";
    // After these two clicks the picture is held. F1 closes the windows, so that they don't cover
    // the places that expectPicture() looks at.
    click(270, 97);
    click(100, 120);
    press("F1");
    background = rightSide = 0x0000FFFF;
    expectPicture(green);
    EXPECT_EQ(renderer->interrupts, graphicsInterrupts);
    press("F1");
    click(270, 97);
    press("F4");
    press("F1");
    expectPicture(blue);
    EXPECT_EQ(renderer->interrupts, graphicsInterrupts);
}

TEST_F(DebuggedWindow, ShowsWhichDrawCallsAreUnderTheMouse) {
    click(270, 97);
    press("F4");
    // The world's rectangle is the last one in the list, after the overlay's.
    click(599, 600, "3");
    // Column 30 belongs to the world's rectangle alone, as the overlay starts at column 480.
    const auto leftOfTheWindows = [this] {
        play();
        return ask("import -silent -window $WINDOW -format '%[pixel:p{30,600}]' info:-");
    };
    EXPECT_EQ(leftOfTheWindows(), "srgb(0,255,0)");
    moveMouse(641, 640);
    // Green under magenta at a weight of 128 / 255 gives 128, 127, 128.
    EXPECT_EQ(leftOfTheWindows(), "srgb(128,127,128)") << "the hovered call is half pink";
}

/// The colours are none that console memory can hold.
TEST_F(DebuggedWindow, DrawsTheHeldFrameAnewForAnotherSize) {
    renderer->application.userConfig.resolution = ResolutionMode::WindowIntegerScale;
    renderer->application.pushUserConfiguration(true);
    // In five bits a red of 100 would be 12 and come back as 98 or 99, so the exact 100 shows that
    // the held lists were drawn again.
    background = 0x641428FF;
    rightSide = 0x146428FF;
    click(270, 97);
    click(100, 120);
    press("F1");
    const std::string colors = " srgb(100,20,40) srgb(20,100,40)";
    expectPicture("960x720" + colors);
    // The running game turns blue, so a picture from its new lists would be noticed. The held
    // frame came at scale 3, these sizes need 2 and 4.
    background = rightSide = 0x0000FFFF;
    for (const auto& [width, height] : {std::pair(640, 480), std::pair(1280, 960)}) {
        SDL_SetWindowSize(window, width, height);
        expectPicture(std::to_string(width) + 'x' + std::to_string(height) + colors);
    }
}

/*
 * Connects the runtime to the Ulvo renderer. Creating the context gives the renderer pointers to
 * guest memory and registers, applies the graphics settings and sets up the device. After that the
 * runtime sends display lists, ends frames and updates the screen through it, while settings are
 * translated and pushed when they change. Frames are left out as a whole while the window is out
 * of sight, and a lost device ends the program.
 */
#include "product/render_context.hpp"

#include "game/graphics/graphics_tasks.hpp"
#include "game/graphics/microcodes.hpp"
#include "guest/errors.hpp"
#include "libtrelix/runtime.hpp"
#include "product/audio.hpp"
#include "product/command_writers.hpp"
#include "product/debug.hpp"
#include "product/display.hpp"
#include "product/display_list_dump.hpp"
#include "product/ui/menus.hpp"
#include "vesperin/events.hpp"

#include <algorithm>
#include <cstdlib>
#include <string_view>

namespace kestrun {

using vesperin::renderer::GraphicsApi;
using vesperin::renderer::GraphicsConfig;
using vesperin::renderer::SetupResult;

// Removes segment bits from addresses: 0x80200000 becomes 0x00200000, an offset into guest memory.
static constexpr u32 console_address_mask = 0x03FFFFFF; // 26 bits reach everything a task may name

/// Parts of the console that the renderer may look at but nobody else needs.
static struct {
    // Static, because the renderer is given pointers into it.
    u8 rom_header[64], dmem[4096], imem[4096];
    u32 mi_interrupt, dp_registers[8];
} console;

static Ulvo::ConsoleBindings console_bindings(vesperin::renderer::WindowHandle window, bool developer_mode) {
    vesperin::ViRegisters& vi = vesperin::get_vi_regs();
    u32* dp = console.dp_registers;
    // Mostly pointers, not copies: the renderer reads the registers as the runtime changes them,
    // so they have to outlive it. writerOf is null outside developer mode, where main doesn't have
    // command writers remembered either.
    return {.window = static_cast<SDL_Window*>(window.window),
            .romHeader = console.rom_header,
            .rdram = guest::memory,
            .dmem = console.dmem,
            .imem = console.imem,
            .miIntrReg = &console.mi_interrupt,
            .dpcStartReg = &dp[0],
            .dpcEndReg = &dp[1],
            .dpcCurrentReg = &dp[2],
            .dpcStatusReg = &dp[3],
            .dpcClockReg = &dp[4],
            .dpcBufBusyReg = &dp[5],
            .dpcPipeBusyReg = &dp[6],
            .dpcTmemReg = &dp[7],
            .viStatusReg = &vi.control,
            .viOriginReg = &vi.origin,
            .viWidthReg = &vi.width,
            .viIntrReg = &vi.vertical_interrupt,
            .viCurrentReg = &vi.current_line,
            .viBurstReg = &vi.burst,
            .viVSyncReg = &vi.vertical_sync,
            .viHSyncReg = &vi.horizontal_sync,
            .viLeapReg = &vi.leap,
            .viHStartReg = &vi.horizontal_start,
            .viVStartReg = &vi.vertical_start,
            .viVBurstReg = &vi.vertical_burst,
            .viXScaleReg = &vi.x_scale,
            .viYScaleReg = &vi.y_scale,
            .checkInterrupts = [] {},
            .drawableBytes = game::drawable_bytes,
            .writerOf = developer_mode ? writer_of : nullptr,
            .writingRoutines = writing_routines};
}

// --- configuration ---------------------------------------------------------------------------------------------------

static Ulvo::ViewCrop present_crop() {
    // Read once, so that both flags below come from the same moment.
    const u32 options = present_options;
    Ulvo::ViewCrop crop;
    // What is left has the shape of the whole, and fills the same window.
    if (options & option_crop_overscan) crop = {.left = 32, .top = 28, .right = 32, .bottom = 20};
    // Set after the crop, because the assignment above replaces the whole structure.
    crop.integerScale = options & option_integer_scale;
    return crop;
}

/// A setting as the renderer's enumeration, or `otherwise` when it isn't between the two.
template <class Enum> static Enum in_range(s32 value, Enum first, Enum last, Enum otherwise) {
    // Works for enumerations without gaps between the two ends, as the number is converted
    // unchecked in between.
    return value >= s32(first) && value <= s32(last) ? Enum(value) : otherwise;
}

// Only fills in the renderer's configuration. Once the application is set up, the caller has to
// push it, and sampling has to be updated separately.
void apply_graphics_config(Ulvo::Application& application, const GraphicsConfig& config) {
    using namespace Ulvo;
    UserConfiguration& user = application.userConfig;
    user.crop = present_crop();

    if (const s32 resolution = config.resolution; resolution == 0 || resolution == 1) {
        user.resolution = ResolutionMode::Manual;
        // A factor of zero or less counts as 1.
        user.downsampleMultiplier = std::max(1, config.downsample_factor);
        // Resolution 1 with downsampling by 2 gives (1 + 1) * 2 = 4 times the original size, which
        // is then reduced to twice that size.
        user.resolutionMultiplier = (resolution + 1.0) * user.downsampleMultiplier;
    } else {
        // Every other value follows the window's size, where a downsampling factor from the
        // settings is ignored.
        user.resolution = ResolutionMode::WindowIntegerScale;
        user.downsampleMultiplier = 1;
    }

    user.aspectTarget = 16.0 / 9.0;
    user.aspectRatio =
        in_range(config.aspect_ratio, AspectRatioMode::Expand, AspectRatioMode::Manual, AspectRatioMode::Original);
    user.extAspectRatio =
        user.aspectRatio == AspectRatioMode::Original ? AspectRatioMode::Original : AspectRatioMode::Expand;

    // None lies outside the range given here and is reached as the fallback.
    user.antialiasing =
        in_range(config.antialiasing, Ulvo::Antialiasing::MSAA2X, Ulvo::Antialiasing::MSAA8X, Ulvo::Antialiasing::None);
    user.refreshRate = in_range(config.refresh_rate_mode, RefreshRateMode::Display, RefreshRateMode::Manual,
                                RefreshRateMode::Original);
    user.refreshRateTarget = config.refresh_rate_target;
    user.internalColorFormat = config.color_format == 0   ? InternalColorFormat::Automatic
                               : config.color_format == 1 ? InternalColorFormat::High
                                                          : InternalColorFormat::Standard;
    user.displayBuffering = DisplayBuffering::Triple;
}

static Ulvo::GraphicsAPI choose_graphics_api(GraphicsApi configured) {
    const char* chosen = std::getenv("KESTRUN_GFX_API");
    // The variable wins over the setting; any other text in it is ignored and the setting decides.
    if (chosen && std::string_view(chosen) == "d3d12") return Ulvo::GraphicsAPI::D3D12;
    if (chosen && std::string_view(chosen) == "vulkan") return Ulvo::GraphicsAPI::Vulkan;
    switch (configured) {
    case GraphicsApi::d3d12: return Ulvo::GraphicsAPI::D3D12;
    case GraphicsApi::vulkan: return Ulvo::GraphicsAPI::Vulkan;
    default: return Ulvo::GraphicsAPI::Automatic;
    }
}

static GraphicsApi api_in_use(Ulvo::GraphicsAPI api) {
    switch (api) {
    case Ulvo::GraphicsAPI::D3D12: return GraphicsApi::d3d12;
    case Ulvo::GraphicsAPI::Vulkan: return GraphicsApi::vulkan;
    default: return GraphicsApi::automatic;
    }
}

/// The sample cartridge's microcodes stand for the console's own ones.
static void add_sample_microcodes(Ulvo::Application& application) {
    const auto in_console_memory = [](std::string_view text) {
        std::array<u8, game::sample_microcodes::size> bytes{};
        // Console memory keeps each 32-bit word with its bytes reversed, so bytes 0, 1, 2, 3 go to
        // 3, 2, 1, 0. What the text doesn't fill stays zero; it may not be longer than the array.
        for (size_t i = 0; i < text.size(); ++i) bytes[i ^ 3] = u8(text[i]);
        return bytes;
    };
    const auto add = [&](const char* name, Ulvo::GBIFamily family, const game::sample_microcodes::Text& microcode) {
        application.addMicrocode({name, family, {}}, in_console_memory(microcode.program),
                                 in_console_memory(microcode.data));
    };
    add("Sample triangles", Ulvo::GBIFamily::F3DEX2, game::sample_microcodes::triangles);
    add("Sample lines", Ulvo::GBIFamily::L3DEX2, game::sample_microcodes::lines);
}

/// Graphics drivers lose the device after a hang, and some when the machine wakes up.
[[noreturn]] static void end_without_device() {
    // Sound stops first so that it doesn't go on behind the box, and pending data is written
    // before the message says that everything is saved.
    pause_audio();
    trelix::flush_pending();
    vesperin::show_error_message("The graphics driver has stopped working, so the game can't go on. "
                                 "Everything is saved.\nPlease start the game again.");
    vesperin::exit_with_error();
}

// --- the context -----------------------------------------------------------------------------------------------------

class UlvoContext final : public vesperin::renderer::RendererContext {
public:
    UlvoContext(vesperin::renderer::WindowHandle window, bool developer_mode) {
        const Ulvo::ApplicationOptions options{.appId = "ulvo",
                                               .userDataPath = trelix::get_app_folder() / "ulvo",
                                               .texturePacksPath = trelix::get_app_folder() / "texture_packs"};
        application = std::make_unique<Ulvo::Application>(console_bindings(window, developer_mode), options);

        // The settings have to be there before setup, which needs the graphics interface and the
        // sampling mode.
        const GraphicsConfig config = vesperin::get_graphics_config();
        apply_graphics_config(*application, config);
        // apply_graphics_config leaves this and the graphics interface alone, so they keep their
        // values when settings change later.
        application->userConfig.developerMode = developer_mode;
        application->userConfig.graphicsAPI = choose_graphics_api(config.graphics_api);

        // Setup codes beyond no_device are reported as no_device; the lower ones have to be in the
        // same order in both enumerations.
        setup_result = SetupResult(std::min(u32(application->setup()), u32(SetupResult::no_device)));
        graphics_api = api_in_use(application->graphicsAPI);
        // A failed setup leaves the pointer null, which is how is_valid knows, and the reason
        // stays in setup_result.
        if (setup_result != SetupResult::success) application.reset();
        else if (config.fullscreen_mode == 1) application->setFullScreen(true);
        if (!application) return;
        add_sample_microcodes(*application);

        using Ulvo::Antialiasing;
        u32 supported = 0;
        // Each mode sets the bit of its own number: modes 0 and 2 alone would give binary 101, or
        // 5. The question can only be asked after setup.
        for (const Antialiasing mode :
             {Antialiasing::None, Antialiasing::MSAA2X, Antialiasing::MSAA4X, Antialiasing::MSAA8X})
            supported |= u32(application->isSupported(mode)) << u32(mode);
        supported_antialiasing = supported;
        const Antialiasing chosen = application->userConfig.antialiasing; // none for what isn't supported
        // Applies the wanted mode again and steps down from it. If 8 samples are wanted and the
        // card has 4, setup chose none and this chooses 4, so the sampling has to be updated.
        take_config(config);
        if (application->userConfig.antialiasing != chosen) application->updateMultisampling();
    }

    bool is_valid() override { return application != nullptr; }

    bool update_config(const GraphicsConfig& old_config, const GraphicsConfig& new_config) override {
        if (old_config == new_config) return false;
        if (old_config.fullscreen_mode != new_config.fullscreen_mode)
            application->setFullScreen(new_config.fullscreen_mode == 1);
        take_config(new_config);
        // Pushed after take_config, so that the renderer never gets a sampling mode that the card
        // lacks.
        application->pushUserConfiguration(true);
        if (old_config.antialiasing != new_config.antialiasing) application->updateMultisampling();
        return true;
    }

    void set_present_mode() override {
        application->enhancementConfig.presentationMode = Ulvo::PresentationMode::PresentEarly;
        application->pushDeveloperConfiguration();
    }

    void send_display_list(const vesperin::OSTask& task) override {
        // Counted even when the list isn't drawn, so the counter follows the game and not the
        // renderer.
        ++counters.display_lists;
        if (!frame_is_drawn) return;
        const u32 display_list = task.data & console_address_mask;
        dump_display_list(display_list);
        // The list is read with the microcode loaded here, so this has to precede processing.
        application->loadMicrocode(task.microcode & console_address_mask, task.microcode_data & console_address_mask);
        application->processDisplayLists(guest::memory, display_list, 0, true);
    }

    void end_frame() override {
        // Uses the same decision as the frame's lists, so a frame that was begun is also ended
        // when the window goes out of sight midway.
        if (frame_is_drawn) application->endFrame();
        else frames_are_missing = true;
        frame_is_drawn = !out_of_sight; // all of a frame's lists or none
    }
    void send_dummy_workload(u32) override {}

    void update_screen() override {
        ++counters.screen_updates;
        // Returns before the flag below is cleared, so changed options wait until the window is
        // visible again.
        if (out_of_sight) return;
        // Cleared before the options are read: a change that arrives in between sets the flag
        // again and is taken up next time.
        if (present_options_changed.exchange(false)) {
            application->userConfig.crop = present_crop();
            application->pushUserConfiguration(false);
        }
        application->setPaused(menu_is_open());
        application->updateScreen();
        keyboard_is_taken = application->takesKeyboard();
        // Checked after the update, which is where a loss can show; the call doesn't return.
        if (application->isDeviceLost()) end_without_device();
    }

    void shutdown() override { application->end(); }

    u32 get_display_refresh_rate() const override { return application->refreshRate(); }
    float get_resolution_scale() const override { return application->resolutionScale(); }

private:
    /// With fewer samples where the graphics card doesn't have as many as are wanted.
    void take_config(const GraphicsConfig& config) {
        apply_graphics_config(*application, config);
        // Goes from 8 samples to 4, 2 and none, which relies on the modes being numbered in that
        // order and on none being supported.
        Ulvo::Antialiasing& mode = application->userConfig.antialiasing;
        while (!application->isSupported(mode)) mode = Ulvo::Antialiasing(s32(mode) - 1);
    }

    std::unique_ptr<Ulvo::Application> application; // null when it didn't come up
    // Changes only in end_frame, so one decision holds for all of a frame's lists; the first frame
    // is drawn.
    bool frame_is_drawn = true;
};

std::unique_ptr<vesperin::renderer::RendererContext> create_render_context(vesperin::renderer::WindowHandle window,
                                                                           bool developer_mode) {
    // A context comes back even when setup failed; the caller has to ask is_valid before using it,
    // as the other methods use the application unchecked.
    return std::make_unique<UlvoContext>(window, developer_mode);
}

} // namespace kestrun

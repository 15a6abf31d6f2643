/// The renderer as one object, which draws the console's picture into a window.
#pragma once

#include "renderer/app/application_window.hpp"
#include "renderer/app/debug_ui.hpp"
#include "renderer/common/data_paths.hpp"
#include "renderer/common/emulator_configuration.hpp"
#include "renderer/common/user_configuration.hpp"
#include "renderer/frame/present_queue.hpp"
#include "renderer/frame/workload_queue.hpp"
#include "renderer/gpu/offscreen_swap_chain.hpp"
#include "renderer/hle/gbi_manager.hpp"
#include "renderer/inspector/debugger.hpp"
#include "renderer/inspector/preset_windows.hpp"
#include "renderer/inspector/texture_packs.hpp"
#include "renderer/shaders/raster_shader_cache.hpp"

#include <SDL_events.h>

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <utility>

namespace Ulvo {

/// Where the renderer finds the console and the window. Its owner keeps all of it alive for as long as the application.
struct ConsoleBindings {
    SDL_Window* window;

    uint8_t* romHeader; // 64 bytes
    uint8_t* rdram;
    uint8_t* dmem; // 4096 bytes, as is imem
    uint8_t* imem;

    uint32_t* miIntrReg;

    uint32_t* dpcStartReg;
    uint32_t* dpcEndReg;
    uint32_t* dpcCurrentReg;
    uint32_t* dpcStatusReg;
    uint32_t* dpcClockReg;
    uint32_t* dpcBufBusyReg;
    uint32_t* dpcPipeBusyReg;
    uint32_t* dpcTmemReg;

    uint32_t* viStatusReg;
    uint32_t* viOriginReg;
    uint32_t* viWidthReg;
    uint32_t* viIntrReg;
    uint32_t* viCurrentReg;
    uint32_t* viBurstReg;
    uint32_t* viVSyncReg;
    uint32_t* viHSyncReg;
    uint32_t* viLeapReg;
    uint32_t* viHStartReg;
    uint32_t* viVStartReg;
    uint32_t* viVBurstReg;
    uint32_t* viXScaleReg;
    uint32_t* viYScaleReg;

    void (*checkInterrupts)(); // called after an interrupt's bit was set in miIntrReg

    /// How much of console memory from an address on display lists may draw over. Null when all of it is theirs.
    uint32_t (*drawableBytes)(uint32_t address);

    /// For developers: a number for those who wrote the command at an address of a display list, 0 when unknown. Null
    /// when nobody remembers.
    uint32_t (*writerOf)(uint32_t address);
    FindWritingRoutines* writingRoutines = noWritingRoutines; // behind such a number
};

struct ApplicationOptions {
    std::string appId;
    std::filesystem::path userDataPath;
    std::filesystem::path texturePacksPath; // of the packs that are loaded at the start
    bool useLocalAppData = false;
    bool useConfigurationFile = false;
    std::optional<uint2> offscreenSize; // draws pictures of this size instead of into a window
};

enum class SetupResult : uint32_t {
    Success,
    MissingLibraries,
    UnsupportedGraphicsAPI,
    GraphicsAPIFailed,
    NoCompatibleDevice,
};

/// What the renderer's owner does with the GPU itself. All of them may be empty.
struct RenderHooks {
    std::function<void(RenderInterface&, RenderDevice&)> init; // when the device was made
    std::function<void(RenderCommandList&, RenderFramebuffer&)>
        draw;                     // over each picture, on a thread of the renderer's
    std::function<void()> deinit; // before the device goes
};

/// For all applications; to be called before the first is set up.
void setRenderHooks(RenderHooks hooks);

class DisplayListInterpreter;
class FrameSubmission;
class ScreenUpdates;
class State;

/// Apart from the window's events, everything here belongs to one thread: the one that sets it up and ends it.
class Application final : public ApplicationWindow::Listener {
public:
    Application(const ConsoleBindings& core, const ApplicationOptions& options);
    ~Application();

    UserConfiguration userConfig;
    EmulatorConfiguration emulatorConfig;
    EnhancementConfiguration enhancementConfig;
    GraphicsAPI graphicsAPI = GraphicsAPI::Automatic; // the one in use, once set up
    Presets presets;                                  // what they change is seen from the next frame on

    SetupResult setup();
    /// Stops all threads and lets go of the GPU.
    void end();

    /// Runs a graphics task: a display list, or commands for the console's rasteriser from the start to the end
    /// address.
    void processDisplayLists(uint8_t* memory, uint32_t dlStartAddress, uint32_t dlEndAddress, bool isHLE);
    /// Games that tell where frames end find in their memory what they drew only then, or after this.
    void drawLists();
    /// The microcode that the next display list is written for.
    void loadMicrocode(uint32_t textAddress, uint32_t dataAddress);
    /// The game has sent all of a frame, in however many lists, and will show it next.
    void endFrame();
    /// To be called once a tick. Ends the frames of games that don't tell.
    void updateScreen();

    /// Makes a microcode known by what its program and its data begin with, as they lie in console memory.
    void addMicrocode(const GBIDescriptor& descriptor, std::span<const uint8_t> program, std::span<const uint8_t> data);

    // To be called when settings were changed: the player's, or the two others.
    void pushUserConfiguration(bool discardRenderTargets);
    void pushDeveloperConfiguration();
    void updateMultisampling();
    void setFullScreen(bool fullScreen);

    /// While the owner pauses it, the last picture is shown again with each screen update, by the settings of then.
    void setPaused(bool nowPaused) {
        if (std::exchange(pausedByOwner, nowPaused) != nowPaused) paused = nowPaused;
    }

    /// Returns when everything so far has been drawn and shown.
    void waitForQueues();
    /// Returns when all that was drawn so far has shaders of its own.
    void waitForShaders() { rasterShaderCache->waitForShaders(); }
    // From setup() to end().
    TextureReplacements& texturePackImages() { return textureCache->replacements; }
    TextureDumper& textureDumper();

    /// What was shown last; only offscreen.
    RenderPicture readPicture();

    // In developer mode F1 opens and closes the debug UI, F2 hides the images of texture packs and brings them back,
    // and F3 shows what is in console memory instead of what was drawn at a higher resolution. The next screen update
    // sees to it.
    bool usesWindowMessageFilter() const override { return userConfig.developerMode; }
    bool sdlEventFilter(const SDL_Event& event) override;

    /// Nothing will be drawn any more.
    bool isDeviceLost() const { return device->isLost(); }
    /// Somebody types into the debug UI.
    bool takesKeyboard() const {
        const std::lock_guard lock(inputMutex);
        return inputClaim.keyboard;
    }

    bool isSupported(Antialiasing mode) const; // by the device; what it lacks becomes none
    uint32_t refreshRate() const;              // of the display that shows the window
    float resolutionScale() const;             // see UserConfiguration

private:
    struct SettingsChanges {
        bool user = false, resolution = false, others = false;
    };

    bool loadConfiguration();
    bool saveConfiguration();
    void saveAppliedConfiguration();
    SetupResult createInterface();
    void createWorkers();
    bool createSwapChain();
    void destroyWorkers();      // and the swap chain, which belongs to one
    SetupResult createDevice(); // with all of these
    bool choosesHDR() const;    // high-precision colour
    void handOverFrame();

    void drawOverlay(RenderCommandList& commands, RenderFramebuffer& picture); // on the present thread
    void handleInput();
    void handleDebugKey(uint32_t index);
    void toggleDebugUI();
    void drawDebugUI();
    SettingsChanges drawGameEditor();
    void prepareFrame(WorkloadRecord& frame);
    VideoViewport picturePlace() const;
    void followMouse();
    std::optional<Gizmos::Scene> shownScene() const;
    SettingsChanges drawConfiguration();
    void drawDebugger();
    void drawTimes();

    const ConsoleBindings core;
    const ApplicationOptions options;
    DataPaths paths;

    std::unique_ptr<DisplayListInterpreter> interpreter;
    std::unique_ptr<ApplicationWindow> appWindow;

    // In the order in which they are made; they go in the other.
    std::unique_ptr<RenderInterface> renderInterface;
    std::unique_ptr<RenderDevice> device;
    std::unique_ptr<ShaderLibrary> shaderLibrary;
    std::unique_ptr<RenderWorker> framebufferGraphicsWorker, textureDirectWorker, textureCopyWorker,
        workloadGraphicsWorker, presentGraphicsWorker;
    std::unique_ptr<RenderSwapChain> swapChain;
    std::unique_ptr<TextureCache> textureCache;
    std::unique_ptr<RasterShaderCache> rasterShaderCache;
    std::unique_ptr<SharedResources> sharedResources;
    std::array<std::unique_ptr<BufferUploader>, 3> bufferUploaders;
    std::unique_ptr<WorkloadQueue> workloadQueue;
    std::unique_ptr<PresentQueue> presentQueue;
    std::unique_ptr<State> state;
    std::unique_ptr<ScreenUpdates> screenUpdates;
    std::unique_ptr<FrameSubmission> frameSubmission;

    ProfilingTimer displayListTimer{120}, screenTimer{120}; // between two calls

    bool gameEndsFrames = false;       // it has told of one at least
    uint32_t updatesSinceFrameEnd = 0; // with lists that wait for more

    std::mutex debugUIMutex; // held to change the pointer, and while the UI is drawn
    std::unique_ptr<DebugUI> debugUI;
    FileRequests fileRequests;
    Gizmos gizmos;
    DebuggerInspector debugger;
    std::unique_ptr<TexturePackInspector> texturePacks;
    PresetWindows presetWindows{presets, fileRequests};
    bool paused = false; // the last frame stays on the screen, and the game goes on without being drawn
    bool pausedByOwner = false;
    uint32_t pausedFrameDraws = 0; // that the paused frame still needs
    bool saveConfigurationRequested = false;

    // Dear ImGui may wait for the window's events, so it can't be called while one is handled: they are kept for it.
    mutable std::mutex inputMutex; // guards what follows
    std::vector<SDL_Event> input;
    bool debugUITakesInput = false;
    DebugUI::InputClaim inputClaim;
};

} // namespace Ulvo

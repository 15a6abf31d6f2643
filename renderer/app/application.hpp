/// The renderer as one object, which draws the console's picture into a window.
#pragma once

#include "renderer/common/data_paths.hpp"
#include "renderer/common/emulator_configuration.hpp"
#include "renderer/common/user_configuration.hpp"
#include "renderer/frame/present_queue.hpp"
#include "renderer/frame/workload_queue.hpp"
#include "renderer/gpu/offscreen_swap_chain.hpp"
#include "renderer/hle/gbi_manager.hpp"
#include "renderer/shaders/raster_shader_cache.hpp"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

struct SDL_Window;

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
};

struct ApplicationOptions {
    std::string appId;
    std::filesystem::path userDataPath;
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

class ApplicationWindow;
class DisplayListInterpreter;
class State;

/// Apart from the owner's window, everything here belongs to one thread: the one that sets it up and ends it.
class Application {
public:
    Application(const ConsoleBindings& core, const ApplicationOptions& options);
    ~Application();
    Application(const Application&) = delete;

    UserConfiguration userConfig;
    EmulatorConfiguration enhancementFlags;
    EnhancementConfiguration presentSettings;
    GraphicsAPI graphicsAPI = GraphicsAPI::Automatic; // the one in use, once set up

    SetupResult setup();
    /// Stops all threads and lets go of the GPU.
    void end();

    /// Runs a graphics task: a display list, or commands for the console's rasteriser from the start to the end
    /// address.
    void processDisplayLists(uint8_t* memory, uint32_t dlStartAddress, uint32_t dlEndAddress, bool isHLE);
    /// The microcode that the next display list is written for.
    void loadMicrocode(uint32_t textAddress, uint32_t dataAddress);
    void updateScreen();

    /// Makes a microcode known by what its program and its data begin with, as they lie in console memory.
    void addMicrocode(const GBIDescriptor& descriptor, std::span<const uint8_t> program, std::span<const uint8_t> data);

    // To be called when the settings of that name were changed.
    void pushUserConfiguration(bool discardRenderTargets);
    void pushPresentSettings();
    void updateMultisampling();
    void setFullScreen(bool fullScreen);

    /// Returns when everything so far has been drawn and shown.
    void waitForQueues();
    /// What was shown last; only offscreen.
    RenderPicture readPicture();

    uint32_t refreshRate() const;  // of the display that shows the window
    int32_t presentHeight() const; // of the area that the picture is drawn into; 0 while there is none

private:
    bool loadConfiguration();
    bool saveConfiguration();
    SetupResult createDevice();
    void createWorkers();
    void createSwapChain();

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

    ProfilingTimer displayListTimer{120}, screenTimer{120}; // between two calls
};

} // namespace Ulvo

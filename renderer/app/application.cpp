#include "renderer/app/application.hpp"

#include "renderer/app/application_window.hpp"
#include "renderer/gpu/vulkan/vulkan_interface.hpp"
#include "renderer/hle/display_list_interpreter.hpp"
#include "renderer/hle/state.hpp"

#include <algorithm>
#include <cstdio>
#include <fstream>

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace Ulvo {

static RenderHooks renderHooks;

void setRenderHooks(RenderHooks hooks) { renderHooks = std::move(hooks); }

Application::Application(const ConsoleBindings& c, const ApplicationOptions& o) : core(c), options(o) {
    paths.setDataPath(o.useLocalAppData ? localAppDataPath(o.appId) : o.userDataPath);
    if (!paths.dataPath.empty()) std::filesystem::create_directories(paths.dataPath);
}

Application::~Application() { end(); }

bool Application::loadConfiguration() {
    if (!options.useConfigurationFile || paths.dataPath.empty()) return false;
    std::ifstream file(paths.configurationPath);
    const bool read = file && readUserConfiguration(userConfig, file);
    userConfig.validate();
    return read;
}

bool Application::saveConfiguration() {
    if (!options.useConfigurationFile || paths.dataPath.empty()) return false;
    std::ofstream file(paths.configurationPath);
    return file && writeUserConfiguration(userConfig, file);
}

SetupResult Application::createDevice() {
    graphicsAPI = resolveGraphicsAPI(userConfig.graphicsAPI);
    if (graphicsAPI != GraphicsAPI::Vulkan) {
        std::fputs(
            graphicsAPI == GraphicsAPI::Metal || graphicsAPI == GraphicsAPI::D3D12
                ? "This graphics API is not supported on this platform. Please select a different Graphics API.\n"
                : "Unknown Graphics API specified in configuration.\n",
            stderr);
        return SetupResult::UnsupportedGraphicsAPI;
    }
    renderInterface = CreateVulkanInterface();
    if (!renderInterface) {
        std::fputs("Unable to initialize graphics API.\n", stderr);
        return SetupResult::GraphicsAPIFailed;
    }
    device = renderInterface->createDevice();
    if (!device) {
        std::fputs("Unable to find compatible graphics device.\n", stderr);
        return SetupResult::NoCompatibleDevice;
    }
    return SetupResult::Success;
}

void Application::createWorkers() {
    const auto make = [this](std::unique_ptr<RenderWorker>& worker, const char* name, RenderCommandListType type) {
        worker = std::make_unique<RenderWorker>(device.get(), name, type);
    };
    make(framebufferGraphicsWorker, "Framebuffer Graphics", RenderCommandListType::DIRECT);
    make(textureDirectWorker, "Texture Direct", RenderCommandListType::DIRECT);
    make(textureCopyWorker, "Texture Copy", RenderCommandListType::COPY);
    make(workloadGraphicsWorker, "Workload Graphics", RenderCommandListType::DIRECT);
    make(presentGraphicsWorker, "Present Graphics", RenderCommandListType::DIRECT);
    for (auto& uploader : bufferUploaders) uploader = std::make_unique<BufferUploader>();
}

void Application::createSwapChain() {
    constexpr RenderFormat format = RenderFormat::B8G8R8A8_UNORM;
    const uint32_t textureCount = userConfig.displayBuffering == DisplayBuffering::Triple ? 3 : 2;
    if (const auto size = options.offscreenSize)
        swapChain = std::make_unique<OffscreenSwapChain>(device.get(), size->x, size->y, textureCount, format);
    else swapChain = presentGraphicsWorker->commandQueue->createSwapChain(appWindow->window(), textureCount, format);
}

SetupResult Application::setup() {
    if (!loadConfiguration()) saveConfiguration();
    interpreter = std::make_unique<DisplayListInterpreter>();
    state = std::make_unique<State>(core.rdram, core.miIntrReg, core.checkInterrupts);
    interpreter->setState(state.get());
    interpreter->gbiManager.allowNameDetection = true;
    if (!options.offscreenSize) appWindow = std::make_unique<ApplicationWindow>(core.window);
    if (const SetupResult result = createDevice(); result != SetupResult::Success) return result;
    if (renderHooks.init) renderHooks.init(*renderInterface, *device);

    const RenderDeviceCapabilities& capabilities = device->getCapabilities();
    const bool usesHDR = userConfig.internalColorFormat == InternalColorFormat::High ||
                         (userConfig.internalColorFormat == InternalColorFormat::Automatic && capabilities.preferHDR);
    const RenderSampleCounts possible = device->getSampleCountsSupported(RenderTarget::chooseColorFormat(usesHDR)) &
                                        device->getSampleCountsSupported(RenderTarget::chooseDepthFormat());
    if (!(uint32_t(possible) & userConfig.msaaSampleCount())) userConfig.antialiasing = Antialiasing::None;
    const RenderMultisampling multisampling =
        makeMultisampling(userConfig.msaaSampleCount(), capabilities.sampleLocations);

    createWorkers();
    createSwapChain();

    shaderLibrary = std::make_unique<ShaderLibrary>(usesHDR, userConfig.hardwareResolve != HardwareResolve::Disabled);
    shaderLibrary->setupCommonShaders(*renderInterface, *device);
    shaderLibrary->setupMultisamplingShaders(*renderInterface, *device, multisampling);
    const uint32_t threads = std::max(std::thread::hardware_concurrency(), 1u);
    rasterShaderCache = std::make_unique<RasterShaderCache>(std::max(threads / 2, 1u), threads > 3 ? threads - 2 : 1);
    rasterShaderCache->setup(*renderInterface, *device, *shaderLibrary, multisampling);
    textureCache =
        std::make_unique<TextureCache>(textureDirectWorker.get(), textureCopyWorker.get(), shaderLibrary.get());

    sharedResources = std::make_unique<SharedResources>();
    sharedResources->renderTargetManager.setMultisampling(multisampling);
    sharedResources->renderTargetManager.setHighPrecisionColor(usesHDR);
    pushUserConfiguration(false);
    pushPresentSettings();
    workloadQueue = std::make_unique<WorkloadQueue>(WorkloadQueueBindings{.worker = workloadGraphicsWorker.get(),
                                                                          .shaders = shaderLibrary.get(),
                                                                          .rasterShaders = rasterShaderCache.get(),
                                                                          .textureCache = textureCache.get(),
                                                                          .sharedResources = sharedResources.get()});
    presentQueue = std::make_unique<PresentQueue>(PresentQueueBindings{.device = device.get(),
                                                                       .swapChain = swapChain.get(),
                                                                       .worker = presentGraphicsWorker.get(),
                                                                       .shaders = shaderLibrary.get(),
                                                                       .textureCache = textureCache.get(),
                                                                       .sharedResources = sharedResources.get(),
                                                                       .displayRate = [this] { return refreshRate(); },
                                                                       .drawOverlay = renderHooks.draw});

    state->setup({.interpreter = interpreter.get(),
                  .device = device.get(),
                  .framebufferGraphicsWorker = framebufferGraphicsWorker.get(),
                  .shaderLibrary = shaderLibrary.get(),
                  .uploaders = {bufferUploaders[0].get(), bufferUploaders[1].get(), bufferUploaders[2].get()},
                  .workloadQueue = workloadQueue.get(),
                  .presentQueue = presentQueue.get(),
                  .sharedResources = sharedResources.get(),
                  .rasterShaderCache = rasterShaderCache.get(),
                  .textureCache = textureCache.get(),
                  .emulatorConfig = &enhancementFlags,
                  .enhancementConfig = &presentSettings,
                  .userConfig = &userConfig,
                  .graphicsAPI = graphicsAPI});
    state->rdp.setRDPGBI(interpreter->gbiManager);
    return SetupResult::Success;
}

void Application::end() {
    // The threads wait for each other's work, so all are told before one is waited for.
    if (workloadQueue) workloadQueue->stop();
    if (presentQueue) presentQueue->stop();
    if (sharedResources) sharedResources->stop();
    state.reset();
    presentQueue.reset();
    workloadQueue.reset();
    if (device && renderHooks.deinit) renderHooks.deinit();

    for (auto& uploader : bufferUploaders) uploader.reset();
    sharedResources.reset();
    rasterShaderCache.reset();
    textureCache.reset();
    swapChain.reset();
    for (auto* worker : {&framebufferGraphicsWorker, &textureDirectWorker, &textureCopyWorker, &workloadGraphicsWorker,
                         &presentGraphicsWorker})
        worker->reset();
    shaderLibrary.reset();
    device.reset();
    renderInterface.reset();
}

void Application::addMicrocode(const GBIDescriptor& descriptor, std::span<const uint8_t> program,
                               std::span<const uint8_t> data) {
    const auto hash = [](std::span<const uint8_t> bytes) { return XXH3_64bits(bytes.data(), bytes.size()); };
    interpreter->gbiManager.addMicrocode(descriptor, uint32_t(program.size()), hash(program), uint32_t(data.size()),
                                         hash(data));
}

void Application::loadMicrocode(uint32_t textAddress, uint32_t dataAddress) {
    state->rsp.reset();
    interpreter->loadMicrocode(textAddress, dataAddress, true);
}

void Application::processDisplayLists(uint8_t* memory, uint32_t dlStartAddress, uint32_t dlEndAddress, bool isHLE) {
    const auto at = [memory](uint32_t address) { return reinterpret_cast<Cursor>(memory + address); };
    if (isHLE) {
        displayListTimer.measure();
        interpreter->processDisplayList(dlStartAddress, at(dlStartAddress));
        state->raiseSPInterrupt();
    } else {
        interpreter->processRDPCommands(dlStartAddress, at(dlStartAddress), dlEndAddress ? at(dlEndAddress) : nullptr);
    }
}

void Application::updateScreen() {
    screenTimer.measure();
    constexpr uint32_t lineMask = 0x3FF;
    state->updateScreen({.status = *core.viStatusReg,
                         .origin = *core.viOriginReg & 0xFFFFFF,
                         .width = *core.viWidthReg & 0xFFF,
                         .intr = *core.viIntrReg & lineMask,
                         .current = *core.viCurrentReg & lineMask,
                         .burst = *core.viBurstReg,
                         .vSync = *core.viVSyncReg & lineMask,
                         .hSync = *core.viHSyncReg,
                         .leap = *core.viLeapReg,
                         .hStart = *core.viHStartReg,
                         .vStart = *core.viVStartReg,
                         .vBurst = *core.viVBurstReg,
                         .xScale = *core.viXScaleReg,
                         .yScale = *core.viYScaleReg},
                        false);
}

void Application::pushUserConfiguration(bool discardRenderTargets) {
    const std::lock_guard lock(sharedResources->configurationMutex);
    sharedResources->userConfig = userConfig;
    sharedResources->newConfig = true;
    sharedResources->discardRenderTargets |= discardRenderTargets;
    sharedResources->configApplied = false;
}

void Application::pushPresentSettings() {
    const std::lock_guard lock(sharedResources->configurationMutex);
    sharedResources->enhancementConfig = presentSettings;
    sharedResources->emulatorConfig = enhancementFlags;
}

void Application::waitForQueues() {
    sharedResources->drawnWorkloads.waitFor(state->workloadId);
    sharedResources->shownPresents.waitFor(state->presentId);
    workloadQueue->waitForIdle();
    presentQueue->waitForIdle();
}

RenderPicture Application::readPicture() { return static_cast<OffscreenSwapChain&>(*swapChain).readPresented(); }

void Application::updateMultisampling() {
    if (!device->getCapabilities().sampleLocations) return; // there is one sample whatever is set
    SharedResources& shared = *sharedResources;
    waitForQueues();
    rasterShaderCache->cancelPendingAndWait();
    rasterShaderCache->destroyShaders();

    const RenderMultisampling multisampling = makeMultisampling(userConfig.msaaSampleCount(), true);
    shaderLibrary->setupMultisamplingShaders(*renderInterface, *device, multisampling);
    rasterShaderCache->setup(*renderInterface, *device, *shaderLibrary, multisampling);
    {
        const std::lock_guard lock(shared.renderTargetMutex);
        workloadQueue->forgetTargets();
        shared.frameTargets.clear();
        shared.renderTargetManager.destroyAll();
        shared.renderTargetManager.setMultisampling(multisampling);
    }
    state->updateMultisampling();
    rasterShaderCache->getUbershader()->waitForPipelineCreation();
}

void Application::setFullScreen(bool fullScreen) { appWindow->setFullScreen(fullScreen); }

uint32_t Application::refreshRate() const { return appWindow ? appWindow->refreshRate() : 0; }

int32_t Application::presentHeight() const {
    if (!sharedResources) return 0;
    const std::lock_guard lock(sharedResources->configurationMutex);
    return int32_t(sharedResources->swapChainHeight);
}

} // namespace Ulvo

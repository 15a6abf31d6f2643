/*
 * Builds the renderer, feeds it the game's display lists and takes it down again. setup() creates
 * the parts in the order of their needs, and end() stops the queues before it destroys anything.
 * In between, processDisplayLists() has lists interpreted into a frame, handOverFrame() passes the
 * frame on, and updateScreen() reads the video registers, ends frames for games that don't do so
 * themselves, and runs the input and the inspector. The settings are edited here and copied into
 * the SharedResources under a lock, where the queues find them.
 */
#include "renderer/app/application.hpp"

#include "renderer/app/dynamic_libraries.hpp"
#include "renderer/common/file_dialog.hpp"
#include "renderer/gpu/vulkan/vulkan_interface.hpp"
#include "renderer/hle/display_list_interpreter.hpp"
#include "renderer/hle/frame_submission.hpp"
#include "renderer/hle/screen_updates.hpp"

#include <algorithm>
#include <cstdio>
#include <fstream>

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace Ulvo {

// One set for the whole process. setup() calls `init`, so hooks that are set later miss it.
static RenderHooks renderHooks;

void setRenderHooks(RenderHooks hooks) { renderHooks = std::move(hooks); }

Application::Application(const ConsoleBindings& c, const ApplicationOptions& o) : core(c), options(o) {
    paths.setDataPath(o.useLocalAppData ? localAppDataPath(o.appId) : o.userDataPath);
    std::error_code error; // then nothing is kept there
    if (!paths.dataPath.empty()) std::filesystem::create_directories(paths.dataPath, error);
}

Application::~Application() {
    end();
    appWindow.reset(); // as long as events find the whole application
}

// The settings are checked even when the file couldn't be read, so what is in memory is valid
// either way. Where no file is to be used, it returns before that.
bool Application::loadConfiguration() {
    if (!options.useConfigurationFile || paths.dataPath.empty()) return false;
    std::ifstream file(paths.configurationPath);
    const bool read = file && readUserConfiguration(userConfig, file);
    userConfig.validate();
    return read;
}

bool Application::saveConfiguration() {
    if (!options.useConfigurationFile || paths.dataPath.empty()) return false;
    std::error_code error; // then the file can't be opened either
    std::filesystem::create_directories(paths.dataPath, error);
    std::ofstream file(paths.configurationPath);
    return file && writeUserConfiguration(userConfig, file);
}

/// Settings that keep the renderer from drawing aren't there at the next start.
void Application::saveAppliedConfiguration() {
    if (!saveConfigurationRequested) return;
    {
        // Held for the question only, not while the file is written, so the others that need the
        // settings don't wait for the disk. Until the answer is yes, the request stays and is
        // looked at again after the next display list.
        const std::lock_guard lock(sharedResources->configurationMutex);
        if (!sharedResources->configApplied) return;
    }
    saveConfiguration();
    saveConfigurationRequested = false;
}

SetupResult Application::createInterface() {
    // The outcome is kept apart from the player's setting, which stays as he chose it and is saved
    // that way.
    graphicsAPI = resolveGraphicsAPI(userConfig.graphicsAPI);
    switch (graphicsAPI) {
    case GraphicsAPI::Vulkan: renderInterface = CreateVulkanInterface(); break;
    case GraphicsAPI::D3D12:
    case GraphicsAPI::Metal:
        std::fprintf(stderr, "%s is not supported on this platform. Please select a different Graphics API.\n",
                     graphicsAPI == GraphicsAPI::Metal ? "Metal" : "D3D12");
        return SetupResult::UnsupportedGraphicsAPI;
    default:
        std::fputs("Unknown Graphics API specified in configuration.\n", stderr);
        return SetupResult::UnsupportedGraphicsAPI;
    }
    if (renderInterface) return SetupResult::Success;
    std::fputs("Unable to initialize graphics API.\n", stderr);
    return SetupResult::GraphicsAPIFailed;
}

// The automatic choice asks the device, so this can't be called before there is one.
bool Application::choosesHDR() const {
    return userConfig.internalColorFormat == InternalColorFormat::High ||
           (userConfig.internalColorFormat == InternalColorFormat::Automatic && device->getCapabilities().preferHDR);
}

// Colour and depth are drawn with the same number of samples, so both formats must allow it. If
// colour allows 1, 2, 4 and 8 but depth only 1, 2 and 4, a mode with 8 is refused. The shader
// library must exist, as it knows the colour format.
bool Application::isSupported(Antialiasing mode) const {
    const RenderSampleCounts counts = device->getSampleCountsSupported(colorTargetFormat(shaderLibrary->usesHDR)) &
                                      device->getSampleCountsSupported(RenderTarget::chooseDepthFormat());
    return hasAny(counts, RenderSampleCounts(msaaSampleCountForMode(mode)));
}

// Runs once for each device that is tried. The uploaders of an earlier try are replaced here;
// destroyWorkers() leaves them alone.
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

// The swap chain goes first, as a window's is made from the queue of the present worker. All of
// them must be gone before the device is, since they were created on it.
void Application::destroyWorkers() {
    swapChain.reset();
    for (auto* worker : {&framebufferGraphicsWorker, &textureDirectWorker, &textureCopyWorker, &workloadGraphicsWorker,
                         &presentGraphicsWorker})
        worker->reset();
}

// Needs the workers and, unless the picture is drawn offscreen, the window. A swap chain without
// textures means that this device can't show anything.
bool Application::createSwapChain() {
    const uint32_t textureCount = userConfig.displayBuffering == DisplayBuffering::Triple ? 3 : 2;
    if (const auto size = options.offscreenSize)
        swapChain = std::make_unique<OffscreenSwapChain>(device.get(), size->x, size->y, textureCount, swapChainFormat);
    else
        swapChain =
            presentGraphicsWorker->commandQueue->createSwapChain(appWindow->window(), textureCount, swapChainFormat);
    return swapChain->getTextureCount() > 0;
}

SetupResult Application::createDevice() {
    // Ends with success, when no device is offered any more, or when leaveOut() finds no reason
    // for another try.
    do {
        device = renderInterface->createDevice();
        if (!device) break;
        createWorkers();
        if (createSwapChain()) return SetupResult::Success;
        // The faster card of some laptops draws, but can't show anything on the screen. Then the next one is tried.
        destroyWorkers();
    } while (renderInterface->leaveOut(std::move(device)));
    std::fputs("Unable to find compatible graphics device.\n", stderr);
    return SetupResult::NoCompatibleDevice;
}

// A failure returns at once and leaves behind what was made so far; end() can deal with parts that
// are missing. The order matters throughout, since many parts get bare pointers to earlier ones.
SetupResult Application::setup() {
    if (!loadDynamicLibraries({})) {
        std::fputs("Failed to load dynamic libraries. Make sure the dependencies are next to the Plugin's DLL.\n",
                   stderr);
        return SetupResult::MissingLibraries;
    }
    // If the file is missing or can't be read, the settings in memory are written in its place.
    if (!loadConfiguration()) saveConfiguration();
    interpreter = std::make_unique<DisplayListInterpreter>();
    state = std::make_unique<State>(core.rdram, core.miIntrReg, core.checkInterrupts);
    screenUpdates = std::make_unique<ScreenUpdates>(*state);
    frameSubmission = std::make_unique<FrameSubmission>(*state);
    frameSubmission->beforeHandOver = [this](WorkloadRecord& frame) { prepareFrame(frame); };
    interpreter->setState(state.get());
    interpreter->gbiManager.allowNameDetection = true;
    if (!options.offscreenSize) appWindow = std::make_unique<ApplicationWindow>(core.window, *this);
    if (const SetupResult result = createInterface(); result != SetupResult::Success) return result;
    if (const SetupResult result = createDevice(); result != SetupResult::Success) return result;
    if (renderHooks.init) renderHooks.init(*renderInterface, *device);

    // Asked once and used twice: the shader library and the render targets must agree on the
    // colour format, or the pipelines wouldn't fit what they draw to.
    const bool usesHDR = choosesHDR();
    shaderLibrary = std::make_unique<ShaderLibrary>(usesHDR, userConfig.hardwareResolve != HardwareResolve::Disabled);
    // This has to wait for the shader library, which isSupported() asks, and must come before the
    // sample count is read below, so that the count is one the device can do.
    if (!isSupported(userConfig.antialiasing)) userConfig.antialiasing = Antialiasing::None;
    const RenderMultisampling multisampling =
        makeMultisampling(userConfig.msaaSampleCount(), device->getCapabilities().sampleLocations);
    shaderLibrary->setupCommonShaders(*renderInterface, *device);
    shaderLibrary->setupMultisamplingShaders(*renderInterface, *device, multisampling);
    // hardware_concurrency() may return 0 when it doesn't know. 8 threads give the cache the
    // numbers 4 and 6, 4 give 2 and 2, and 2 give 1 and 1: neither ever falls to 0.
    const uint32_t threads = std::max(std::thread::hardware_concurrency(), 1u);
    rasterShaderCache = std::make_unique<RasterShaderCache>(std::max(threads / 2, 1u), threads > 3 ? threads - 2 : 1);
    rasterShaderCache->setup(*renderInterface, *device, *shaderLibrary, multisampling);
    textureCache =
        std::make_unique<TextureCache>(textureDirectWorker.get(), textureCopyWorker.get(), shaderLibrary.get());
    if (!options.texturePacksPath.empty()) textureCache->replacements.loadAllIn(options.texturePacksPath);

    sharedResources = std::make_unique<SharedResources>();
    sharedResources->renderTargetManager.setMultisampling(multisampling);
    sharedResources->renderTargetManager.setHighPrecisionColor(usesHDR);
    // The settings and the size of the swap chain are filled in before the queues are made, as
    // these get the shared resources from the start.
    pushUserConfiguration(false);
    pushDeveloperConfiguration();
    if (swapChain->resize()) sharedResources->setSwapChainSize(swapChain->getWidth(), swapChain->getHeight());
    workloadQueue = std::make_unique<WorkloadQueue>(WorkloadQueueBindings{.worker = workloadGraphicsWorker.get(),
                                                                          .shaders = shaderLibrary.get(),
                                                                          .rasterShaders = rasterShaderCache.get(),
                                                                          .textureCache = textureCache.get(),
                                                                          .sharedResources = sharedResources.get()});
    presentQueue = std::make_unique<PresentQueue>(
        PresentQueueBindings{.device = device.get(),
                             .swapChain = swapChain.get(),
                             .worker = presentGraphicsWorker.get(),
                             .shaders = shaderLibrary.get(),
                             .textureCache = textureCache.get(),
                             .sharedResources = sharedResources.get(),
                             .displayRate = [this] { return refreshRate(); },
                             .drawOverlay = [this](auto& commands, auto& picture) { drawOverlay(commands, picture); }});

    // The state doesn't own what it is given here, so end() destroys it before it touches the
    // queues, the caches, the workers and the device.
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
                  .emulatorConfig = &emulatorConfig,
                  .enhancementConfig = &enhancementConfig,
                  .userConfig = &userConfig,
                  .graphicsAPI = graphicsAPI,
                  .drawableBytes = core.drawableBytes,
                  .writerOf = core.writerOf});
    frameSubmission->setup();
    // Refers to the replacements of the texture cache and to the dumper inside frameSubmission,
    // and so must go before both.
    texturePacks = std::make_unique<TexturePackInspector>(textureCache->replacements, frameSubmission->textureDumper,
                                                          fileRequests);
    state->rdp.setRDPGBI(interpreter->gbiManager);
    return SetupResult::Success;
}

// Works after a setup that broke off, and a second time from the destructor, as what is missing is
// skipped. Users go before what they use: first the state, then the queues, the caches and the
// workers, and last the device and its interface.
void Application::end() {
    // The threads wait for each other's work, so all are told before one is waited for.
    if (workloadQueue) workloadQueue->stop();
    if (presentQueue) presentQueue->stop();
    if (sharedResources) sharedResources->stop();
    texturePacks.reset();
    frameSubmission.reset();
    screenUpdates.reset();
    state.reset();
    presentQueue.reset();
    workloadQueue.reset();
    debugUI.reset();
    // Comes after the present queue has gone, which calls the draw hook through drawOverlay(), and
    // while the device still exists for the hooks to clean up with.
    if (device && renderHooks.deinit) renderHooks.deinit();

    for (auto& uploader : bufferUploaders) uploader.reset();
    sharedResources.reset();
    rasterShaderCache.reset();
    textureCache.reset();
    destroyWorkers();
    shaderLibrary.reset();
    device.reset();
    renderInterface.reset();
}

// The manager gets only the sizes and hashes of the two parts, so the spans needn't outlive the
// call. The interpreter must exist, so this comes after setup().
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
    // In a pause the list is skipped, but the interrupts are still raised, or the game would wait
    // for the end of a list that nobody works on.
    if (paused) {
        state->raiseDPInterrupt();
        if (isHLE) state->raiseSPInterrupt();
    } else if (isHLE) {
        displayListTimer.measure();
        interpreter->processDisplayList(dlStartAddress, at(dlStartAddress));
        state->raiseSPInterrupt();
    } else {
        // An end address of 0 means that no end is given, and is passed on as a null pointer
        // rather than as the start of the memory.
        interpreter->processRDPCommands(dlStartAddress, at(dlStartAddress), dlEndAddress ? at(dlEndAddress) : nullptr);
    }
    // As long as the game hasn't called endFrame(), nobody knows when a frame is complete, so its
    // lists are drawn as they come.
    if (!gameEndsFrames) drawLists();
    saveAppliedConfiguration();
}

void Application::drawLists() { frameSubmission->drawLists(); }

void Application::endFrame() {
    // One call settles it for good: from then on processDisplayLists() no longer draws each list,
    // and updateScreen() is far slower to end a frame by itself.
    gameEndsFrames = true;
    if (!paused) handOverFrame(); // otherwise lists of it are missing
}

void Application::handOverFrame() {
    updatesSinceFrameEnd = 0;
    if (!frameSubmission->hasLists()) return;
    // Looked up before handOver(), so that frameEnded() gets the frame that ends here and not
    // whatever drawData() names afterwards. The id, in contrast, is read after it.
    const WorkloadDrawData& frame = state->drawData();
    frameSubmission->handOver(screenUpdates->viHistory.frameRate(), screenUpdates->presentId);
    screenUpdates->frameEnded(frame, frameSubmission->workloadId);
}

void Application::updateScreen() {
    if (appWindow) appWindow->processEvents();
    screenTimer.measure();
    handleInput();
    drawDebugUI();
    if (paused) {
        // In a pause the registers aren't read and no new frame is taken. The last one is drawn
        // again only if something could make it look different, such as the open inspector or new
        // settings; the picture is repeated in any case. The queues must have finished before
        // their frame is used again.
        waitForQueues();
        if (debugUI || sharedResources->asksForNewFrame()) pausedFrameDraws = 2; // the second knows what is on screen
        if (pausedFrameDraws > 0) {
            --pausedFrameDraws;
            frameSubmission->repeatFrame(screenUpdates->presentId);
        }
        return screenUpdates->repeatPicture(frameSubmission->workloadId);
    }

    constexpr uint32_t lineMask = 0x3FF;
    const VideoInterface vi{.status = *core.viStatusReg,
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
                            .yScale = *core.viYScaleReg};
    // Without a word of the game, a frame ends when the screen turns to it, or when nothing more comes for a while.
    const uint32_t patience = gameEndsFrames ? 30 : 1;
    // The counter runs only while lists are waiting, and handOverFrame() sets it back to 0. With a
    // patience of 1 the first update counts to 1 and waits, the second counts to 2 and ends the
    // frame, unless a change of the screen has ended it earlier. A game that ends its own frames
    // gets 30 updates, and the 31st ends the frame for it.
    if (frameSubmission->hasLists() &&
        (++updatesSinceFrameEnd > patience || (!gameEndsFrames && screenUpdates->isChangedBy(vi))))
        handOverFrame();
    screenUpdates->update(vi, frameSubmission->workloadId);
}

void Application::pushUserConfiguration(bool discardRenderTargets) {
    const std::lock_guard lock(sharedResources->configurationMutex);
    sharedResources->userConfig = userConfig;
    sharedResources->newConfig = true;
    // Added to what is there, so that a push without this wish doesn't cancel an earlier one that
    // hasn't been carried out.
    sharedResources->discardRenderTargets |= discardRenderTargets;
    // Holds back saveAppliedConfiguration() until these settings have proved to work.
    sharedResources->configApplied = false;
}

void Application::pushDeveloperConfiguration() {
    const std::lock_guard lock(sharedResources->configurationMutex);
    sharedResources->enhancementConfig = enhancementConfig;
    sharedResources->emulatorConfig = emulatorConfig;
}

// Waits for the last frame and the last picture that were handed over, then for both queues to
// have nothing left to do. After that the caller may replace what they draw with, as long as it
// hands over nothing new.
void Application::waitForQueues() {
    sharedResources->drawnWorkloads.waitFor(frameSubmission->workloadId);
    sharedResources->shownPresents.waitFor(screenUpdates->presentId);
    workloadQueue->waitForIdle();
    presentQueue->waitForIdle();
}

TextureDumper& Application::textureDumper() { return frameSubmission->textureDumper; }

// Only for a renderer set up with options.offscreenSize: the cast isn't checked, and a window's
// swap chain is of another type.
RenderPicture Application::readPicture() { return static_cast<OffscreenSwapChain&>(*swapChain).readPresented(); }

// Shaders, pipelines and render targets must all have the same number of samples, so they change
// together while nothing is being drawn.
void Application::updateMultisampling() {
    if (!isSupported(userConfig.antialiasing)) userConfig.antialiasing = Antialiasing::None;
    waitForQueues();
    // Shaders still being compiled in the background use the old library, so that work has to end
    // before anything is destroyed.
    rasterShaderCache->cancelPendingAndWait();
    rasterShaderCache->destroyShaders();

    const RenderMultisampling multisampling =
        makeMultisampling(userConfig.msaaSampleCount(), device->getCapabilities().sampleLocations);
    shaderLibrary->setupMultisamplingShaders(*renderInterface, *device, multisampling);
    rasterShaderCache->setup(*renderInterface, *device, *shaderLibrary, multisampling);
    {
        const std::lock_guard lock(sharedResources->renderTargetMutex);
        sharedResources->renderTargetManager.setMultisampling(multisampling);
    }
    // The existing targets still have the old number of samples, and the new pipelines can't draw
    // to them.
    workloadQueue->discardRenderTargets();
    frameSubmission->updateMultisampling();
    // Drawing goes on only once the ubershader's new pipelines are there.
    rasterShaderCache->getUbershader()->waitForPipelineCreation();
    pausedFrameDraws = 2; // it may have been drawn by the new settings already, and is gone now
}

// Needs the window, so it must not be called when drawing offscreen.
void Application::setFullScreen(bool fullScreen) { appWindow->setFullScreen(fullScreen); }

// 0 stands for no window, and thus no display whose rate could be asked.
uint32_t Application::refreshRate() const { return appWindow ? appWindow->refreshRate() : 0; }

float Application::resolutionScale() const {
    // The lock is for the height, which is shared; userConfig is this class's own.
    const std::lock_guard lock(sharedResources->configurationMutex);
    return userConfig.resolutionScale(sharedResources->swapChainHeight);
}

// The present queue calls this through the function it got in setup(). The lock keeps
// toggleDebugUI() from taking the inspector away while it draws; the hook runs before it is taken.
void Application::drawOverlay(RenderCommandList& commands, RenderFramebuffer& picture) {
    if (renderHooks.draw) renderHooks.draw(commands, picture);
    const std::lock_guard lock(debugUIMutex);
    if (debugUI) debugUI->draw(commands, picture);
}

static bool isDebugKey(const SDL_Event& event) {
    return event.type == SDL_KEYDOWN && event.key.keysym.scancode >= SDL_SCANCODE_F1 &&
           event.key.keysym.scancode <= SDL_SCANCODE_F4;
}

// Only puts events aside; handleInput() works through them at the next screen update. F1 to F4 are
// always claimed. Others are claimed only while the inspector is open without a file dialog and
// its last picture laid claim to them, but it gets to see them even if they aren't.
bool Application::sdlEventFilter(const SDL_Event& event) {
    const bool isForDebugging = isDebugKey(event);
    const std::lock_guard lock(inputMutex);
    const bool isOffered = debugUITakesInput && !FileDialog::isOpen();
    if (isForDebugging || isOffered) input.push_back(event);
    return isForDebugging || (isOffered && inputClaim.covers(event));
}

void Application::handleInput() {
    std::vector<SDL_Event> events;
    {
        const std::lock_guard lock(inputMutex);
        // Taken over in one go, so the lock is free while the events are handled. Some keys take
        // long: closing the inspector waits for the present queue.
        events.swap(input);
    }
    for (const SDL_Event& event : events) {
        if (debugUI) debugUI->processSdlEvent(event);
        // F1 becomes 0 and F4 becomes 3. A key held down counts once, or the inspector would
        // flicker open and shut.
        if (isDebugKey(event) && !event.key.repeat) handleDebugKey(event.key.keysym.scancode - SDL_SCANCODE_F1);
    }
}

void Application::handleDebugKey(uint32_t index) {
    if (index == 0) toggleDebugUI();
    if (index == 1) {
        const std::lock_guard lock(textureCache->textureMapMutex);
        TextureMap& map = textureCache->textureMap;
        map.enableReplacements(!map.replacementMapEnabled);
        // The picture of a pause was drawn with the textures as they were before, so it is drawn
        // again.
        pausedFrameDraws = 2;
    }
    if (index == 2) presentQueue->showConsoleMemory = !presentQueue->showConsoleMemory;
    // Pausing and going on both need the open inspector.
    if (index == 3 && debugUI) paused = !paused;
}

void Application::toggleDebugUI() {
    if (!userConfig.developerMode) {
        std::puts("Inspector is not available: developer mode is not enabled in the configuration.");
        return;
    }
    // The new inspector is built before the lock is taken, so that drawOverlay() is held up for
    // the swap alone.
    std::unique_ptr<DebugUI> other;
    if (!debugUI) {
        SDL_Window* const window = appWindow ? appWindow->window() : nullptr;
        other = std::make_unique<DebugUI>(*renderInterface, *device, window, options.offscreenSize.value_or(uint2{}));
        other->setIniPath(paths.imguiPath);
    }
    {
        const std::lock_guard lock(debugUIMutex);
        // Afterwards `other` holds what was there before: nothing if the inspector was opened, the
        // old one if it was closed. The old one is destroyed when the function returns, outside
        // the lock.
        debugUI.swap(other);
    }
    if (!debugUI) debugger.forgetMouse();
    if (other) presentQueue->waitForIdle(); // the GPU may still draw the last picture with it
}

/// What developers have chosen for it; players have nothing to choose.
void Application::prepareFrame(WorkloadRecord& frame) {
    presets.applyTo(frame.drawData);
    if (userConfig.developerMode) debugger.applyTo(frame);
}

void Application::drawDebugUI() {
    DebugUI::InputClaim claim;
    SettingsChanges changes;
    // Noted before the windows are drawn, as they may change the settings. The last line compares
    // it, so a new mode with the same count costs no rebuilding.
    const uint32_t sampleCount = userConfig.msaaSampleCount();
    if (debugUI) {
        debugUI->beginFrame();
        followMouse();
        gizmos.begin(shownScene());
        changes = drawGameEditor();
        presetWindows.draw(gizmos);
        claim = debugUI->endFrame();
        // Chosen from the frame before, since the current one is still being put together.
        screenUpdates->selectedImage = debugger.selectedImage(workloadQueue->ring.previous().drawData);
        fileRequests.carryOut();
    }
    {
        const std::lock_guard lock(inputMutex);
        // Refreshed for each screen update even when the inspector is closed: it is then told to
        // take no input, and the claim is an empty one.
        debugUITakesInput = debugUI != nullptr;
        inputClaim = claim;
    }
    if (changes.user) {
        // Checked before they are passed on, so that neither the queues nor the file get values
        // out of range. The file is only asked for here and written once the settings have been
        // applied.
        userConfig.validate();
        pushUserConfiguration(changes.resolution);
        saveConfigurationRequested = true;
    }
    if (changes.others) pushDeveloperConfiguration();
    // Comes last, as it waits for the queues and builds the shaders anew.
    if (userConfig.msaaSampleCount() != sampleCount) updateMultisampling();
}

} // namespace Ulvo

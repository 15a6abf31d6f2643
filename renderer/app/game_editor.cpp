/// The debug UI's window: settings that can be changed while the game runs, and what the renderer is busy with.
#include "renderer/app/application.hpp"
#include "renderer/hle/screen_updates.hpp"

#include <imgui.h>

#include <cfloat>
#include <cinttypes>

namespace Ulvo {

// The enumerators serve as indices into names, so they have to run from 0 in the order of the
// texts; the braced list at the call gives count. The value changes only when the user picks an
// entry: picking the third, such as "Manual" among the aspect ratios, gives Enum(2).
template <typename Enum, size_t count>
static bool combo(const char* label, Enum& value, const char* const (&names)[count]) {
    int index = int(value);
    if (!ImGui::Combo(label, &index, names, int(count))) return false;
    value = Enum(index);
    return true;
}

static void title(const char* text) {
    ImGui::NewLine();
    ImGui::Separator();
    ImGui::TextUnformatted(text);
    ImGui::Separator();
}

/// Indented below the heading.
template <typename Draw> static void group(const char* heading, Draw draw) {
    ImGui::TextUnformatted(heading);
    ImGui::Indent();
    draw();
    ImGui::Unindent();
}

// To be called between DebugUI's beginFrame() and endFrame(), as it needs an open Dear ImGui
// frame. The changes come from the Configuration tab and keep their defaults while another tab is
// open or the window is collapsed.
Application::SettingsChanges Application::drawGameEditor() {
    SettingsChanges changes;
    // Comes before the window, because the answer decides whether the Debugger tab is brought to
    // the front in this same frame.
    const bool isCallChosen = debugger.drawCallPopup(workloadQueue->ring.previous().drawData, core.writingRoutines);
    ImGui::SetNextWindowSize({520, 560}, ImGuiCond_FirstUseEver);
    // End() has to follow Begin() even when that returns false, but EndTabBar() may follow only a
    // BeginTabBar() that returned true. That is why End() stands outside the block.
    if (ImGui::Begin("Game editor") && ImGui::BeginTabBar("##tabs")) {
        // A negative width leaves that much room at the right edge, here enough for this long
        // label, so that the labels behind the fields aren't cut off.
        ImGui::PushItemWidth(-ImGui::CalcTextSize("Extended GBI Aspect Ratio Mode ").x);
        const auto tab = [](const char* name, auto draw, bool isChosen = false) {
            // False for a tab that isn't open, so its draw doesn't run. SetSelected mustn't be
            // passed in every frame, or the user couldn't leave the tab.
            if (!ImGui::BeginTabItem(name, nullptr, isChosen ? ImGuiTabItemFlags_SetSelected : 0)) return;
            draw();
            ImGui::EndTabItem();
        };
        tab("Configuration", [&] { changes = drawConfiguration(); });
        tab("Textures", [&] { texturePacks->drawTab(); });
        tab(
            "Debugger", [&] { drawDebugger(); }, isCallChosen);
        tab("Render", [&] { drawTimes(); });
        ImGui::PopItemWidth();
        ImGui::EndTabBar();
    }
    ImGui::End();
    return changes;
}

// Edits the configurations in place and tells by three flags what was touched: user for the user's
// settings, resolution in addition for the resolution and aspect ratio modes with their manual
// values, others for the emulator and enhancement settings. Fields for manual values are hidden in
// the other modes, but the values are kept.
Application::SettingsChanges Application::drawConfiguration() {
    static constexpr const char* aspectRatioModes[] = {"Original", "Expand", "Manual"};
    constexpr const char* needsRestart = "You must restart the application for this change to be applied.";
    UserConfiguration& user = userConfig;
    SettingsChanges changes;
    // Many fields report to the same flag. With a plain assignment, an untouched field would wipe
    // out the change of one above it.
    const auto ofUser = [&](bool changed) { changes.user |= changed; };
    const auto ofResolution = [&](bool changed) {
        changes.user |= changed;
        changes.resolution |= changed;
    };
    const auto ofOthers = [&](bool changed) { changes.others |= changed; };
    const auto number = [](const char* label, double& value) {
        return ImGui::InputDouble(label, &value, 0, 0, "%.6f");
    };

    title(options.useConfigurationFile ? "User Configuration (persistent)" : "User Configuration (not persistent)");
    // Kept in the window's storage, where it outlasts the frame and starts as false. The reference
    // has to be fetched anew in each frame, since the storage may move its entries when it grows.
    bool& isMissingAPI = *ImGui::GetStateStorage()->GetBoolRef(ImGui::GetID("missing API"));
    GraphicsAPI chosenAPI = user.graphicsAPI;
    // The choice goes into a copy first. When the API isn't supported, the setting keeps its
    // value, the combo shows that again in the next frame, and the message stays until a supported
    // one is picked.
    if (combo("Graphics API", chosenAPI, {"D3D12", "Vulkan", "Metal", "Automatic"})) {
        isMissingAPI = !isGraphicsAPISupported(chosenAPI);
        if (!isMissingAPI) user.graphicsAPI = chosenAPI;
        changes.user = true;
    }
    // The restart notice compares what the setting resolves to, so Automatic asks for no restart
    // when it comes down to the API already in use.
    if (isMissingAPI) ImGui::TextUnformatted("This API is not available on this platform!");
    else if (resolveGraphicsAPI(user.graphicsAPI) != graphicsAPI) ImGui::TextUnformatted(needsRestart);

    ofResolution(combo("Resolution Mode", user.resolution, {"Original", "Window Integer Scale", "Manual"}));
    if (user.resolution == ResolutionMode::Manual)
        ofResolution(number("Resolution Multiplier", user.resolutionMultiplier));
    ofUser(ImGui::InputInt("Downsample Multiplier", &user.downsampleMultiplier));

    const char* const antialiasingModes[] = {"None", "MSAA 2X", "MSAA 4X", "MSAA 8X"};
    if (ImGui::BeginCombo("Antialiasing", antialiasingModes[int(user.antialiasing)])) {
        for (int mode = 0; mode < int(std::size(antialiasingModes)); ++mode) {
            const bool isCurrent = Antialiasing(mode) == user.antialiasing;
            // A mode that isSupported() turns down is left out of the list. The index is the
            // enumerator here too, so the texts have to keep the order of Antialiasing.
            if (isSupported(Antialiasing(mode)) && ImGui::Selectable(antialiasingModes[mode], isCurrent)) {
                user.antialiasing = Antialiasing(mode);
                changes.user = true;
            }
            if (isCurrent) ImGui::SetItemDefaultFocus();
        }
        ImGui::EndCombo();
    }

    ofUser(combo("Filtering", user.filtering, {"Nearest", "Linear", "Pixel Scaling"}));
    ofResolution(combo("Aspect Ratio Mode", user.aspectRatio, aspectRatioModes));
    if (user.aspectRatio == AspectRatioMode::Manual) ofResolution(number("Aspect Ratio", user.aspectTarget));
    ofUser(combo("Extended GBI Aspect Ratio Mode", user.extAspectRatio, aspectRatioModes));
    if (user.extAspectRatio == AspectRatioMode::Manual)
        ofUser(number("Extended GBI Aspect Ratio", user.extAspectTarget));
    ofUser(combo("Upscale 2D Mode", user.upscale2D, {"Original", "Scaled Only", "All"}));
    ofUser(combo("Refresh Rate Mode", user.refreshRate, {"Original", "Display", "Manual"}));
    if (user.refreshRate == RefreshRateMode::Manual)
        ofUser(ImGui::InputInt("Refresh Rate Target", &user.refreshRateTarget));
    ofUser(combo("Color Format", user.internalColorFormat, {"Standard", "High", "Automatic"}));
    if (choosesHDR() != shaderLibrary->usesHDR) ImGui::TextUnformatted(needsRestart);
    if (combo("Hardware Resolve", user.hardwareResolve, {"Disabled", "Enabled", "Automatic"})) {
        // Handed to the shader library right here as well as stored in the setting. Both Enabled
        // and Automatic turn it on.
        shaderLibrary->hardwareResolve = user.hardwareResolve != HardwareResolve::Disabled;
        changes.user = true;
    }
    ofUser(ImGui::Checkbox("Three-Point Filtering", &user.threePointFiltering));
    ofUser(ImGui::Checkbox("High Performance State", &user.idleWorkActive));

    title("Emulator Configuration (not persistent)");
    group("Dither", [&] {
        ofOthers(ImGui::Checkbox("Post Blend Noise", &emulatorConfig.postBlendNoise));
        ofOthers(ImGui::Checkbox("Post Blend Noise Negative", &emulatorConfig.postBlendNoiseNegative));
    });
    group("Framebuffer", [&] {
        ofOthers(ImGui::Checkbox("Render to RAM", &emulatorConfig.renderToRAM));
        ofOthers(ImGui::Checkbox("Copy with GPU", &emulatorConfig.copyWithGPU));
    });

    title("Enhancement Configuration (not persistent)");
    group("Framebuffer",
          [&] { ofOthers(ImGui::Checkbox("Reinterpretation Fix ULS", &enhancementConfig.reinterpretFixULS)); });
    group("Presentation", [&] {
        // What follows ## isn't shown but is part of the widget's ID, which has to be unique
        // within the window. So another widget there can be labelled "Mode" as well.
        ofOthers(combo("Mode##Presentation", enhancementConfig.presentationMode,
                       {"Console", "Skip Buffering", "Present Early"}));
    });
    group("Rect", [&] { ofOthers(ImGui::Checkbox("Fix LR with Scissor", &enhancementConfig.fixRectLR)); });
    group("F3DEX", [&] { ofOthers(ImGui::Checkbox("Force Branch", &enhancementConfig.forceBranch)); });
    group("S2DEX", [&] {
        ofOthers(ImGui::Checkbox("Fix Bilerp Mismatch", &enhancementConfig.fixBilerpMismatch));
        ofOthers(ImGui::Checkbox("Framebuffer Fast Path", &enhancementConfig.framebufferFastPath));
    });
    group("Textures", [&] { ofOthers(ImGui::Checkbox("Scale LOD", &enhancementConfig.scaleLOD)); });
    return changes;
}

VideoViewport Application::picturePlace() const {
    const std::lock_guard lock(sharedResources->configurationMutex);
    // drawConfiguration() lets the multiplier be typed as 0 or less, so it is raised to 1 at
    // least. Without that, the cast would turn -2 into 4294967294.
    return computeVideoViewport(sharedResources->swapChainWidth, sharedResources->swapChainHeight,
                                presentQueue->ring.previous().vi, sharedResources->resolutionScale,
                                uint32_t(std::max(userConfig.downsampleMultiplier, 1)), userConfig.crop);
}

/// The mouse over the picture: the right button asks what is there, the middle one flies the free camera.
void Application::followMouse() {
    const ImGuiIO& io = ImGui::GetIO();
    // Dear ImGui claims the mouse while it is over one of its windows or dragging there, and such
    // clicks aren't meant for the picture.
    if (io.WantCaptureMouse) return;
    if (ImGui::IsMouseClicked(ImGuiMouseButton_Right)) {
        // Wide pictures show more than the console's columns, with those in the middle.
        const RenderViewport place = picturePlace().viewport;
        const float2 scale = sharedResources->resolutionScale;
        // Turns the mouse's place into the console's 320 by 240 picture, with columns counted from
        // the middle one, 160. When scale.x / scale.y is 4/3, the left edge gives 160 - 0.5 * 320
        // * 4/3, about -53, and the right edge about 373, so places outside 0 to 320 are to be
        // expected. Rows aren't stretched: halfway down is 120.
        debugger.drawCallList(workloadQueue->ring.previous().drawData,
                              {160 + ((io.MousePos.x - place.x) / place.width - 0.5f) * 320 * scale.x / scale.y,
                               (io.MousePos.y - place.y) / place.height * 240});
    }
    // Ctrl goes before Alt when both are held. The movement is a share of the display, so 64
    // pixels on a width of 1280 count as 0.05, and the same sweep across the window does the same
    // at another size.
    if (debugger.freeCamera.enabled && ImGui::IsMouseDown(ImGuiMouseButton_Middle))
        debugger.freeCamera.move(io.KeyCtrl  ? FreeCamera::Mode::Dolly
                                 : io.KeyAlt ? FreeCamera::Mode::Look
                                             : FreeCamera::Mode::Pan,
                                 {io.MouseDelta.x / io.DisplaySize.x, io.MouseDelta.y / io.DisplaySize.y});
}

/// The world as the last frame shows it, for what is drawn into it.
std::optional<Gizmos::Scene> Application::shownScene() const {
    const WorkloadDrawData& frame = workloadQueue->ring.previous().drawData;
    std::optional<SceneCamera> camera;
    // Each perspective projection replaces the one found before, so the last of the frame decides.
    // A frame without one has no scene, even while the free camera is on, because that steps in
    // only after the check.
    for (const FramebufferPair& pair : frame.framebufferPairs)
        for (const Projection& projection : pair.projections)
            if (projection.type == ProjectionType::Perspective)
                camera = {frame.viewTransforms[projection.transformIndex],
                          frame.projTransforms[projection.transformIndex]};
    if (!camera) return std::nullopt;
    if (debugger.freeCamera.enabled) camera = debugger.freeCamera.camera;
    const RenderViewport place = picturePlace().viewport;
    // The scene covers just the console's own columns in the middle of the picture. With a picture
    // 1920 wide and scale.x / scale.y at 4/3 that is 1440, starting 240 from its left edge, the
    // very span that followMouse() maps to columns 0 to 320.
    const float width = place.width * sharedResources->resolutionScale.y / sharedResources->resolutionScale.x;
    return Gizmos::Scene{
        camera->view, camera->projection, {place.x + (place.width - width) / 2, place.y}, {width, place.height}};
}

void Application::drawDebugger() {
    FrameDetails details{.frame = workloadQueue->ring.previous().drawData,
                         .images = state->resourceMaps,
                         .files = fileRequests,
                         .drawTexture = [this](uint64_t hash, bool shifts) { texturePacks->drawTexture(hash, shifts); },
                         .readTextureMemory =
                             [this](uint64_t reference) {
                                 // The lock is held until the bytes are copied, so the result
                                 // doesn't depend on what happens to the map later. A reference
                                 // that finds no texture gives an empty list.
                                 const std::lock_guard lock(textureCache->textureMapMutex);
                                 const Texture* const texture = textureCache->textureMap.find(reference);
                                 return texture ? texture->bytesTMEM : std::vector<uint8_t>();
                             },
                         .writingRoutines = core.writingRoutines};
    debugger.draw(details, presentQueue->ring.previous().vi, paused);
    // The details last for this call only, so a request that came up during draw() has to be met
    // here or it is lost.
    if (details.presetRequested) presetWindows.createFromDrawCall(*details.presetRequested);
}

void Application::drawTimes() {
    // The first text labels the plot, the second the line with the average. The timers are held by
    // reference, so their histories aren't copied.
    const struct {
        const char *name, *average;
        const ProfilingTimer& timer;
    } timers[] = {{"Present", "Present (OS)", presentQueue->presentTimer},
                  {"Renderer", "Renderer", workloadQueue->frameTimer},
                  {"Matching", "Matching (CPU)", workloadQueue->matchTimer},
                  {"Workload", "Workload", workloadQueue->workloadTimer},
                  {"Display List (API)", "Display List (API)", displayListTimer},
                  {"Display List (CPU)", "Display List (CPU)", state->displayListTimer},
                  {"Update Screen (API)", "Update Screen (API)", screenTimer},
                  {"Update Screen (VI Changed)", "Update Screen (VI Changed)", screenUpdates->viChangedTimer},
                  {"Update Screen (CPU)", "Update Screen (CPU)", screenUpdates->updateScreenTimer}};
    ImGui::TextUnformatted("Frametimes");
    for (const auto& each : timers) {
        const auto sample = [](void* data, int index) {
            const auto& timer = *static_cast<const ProfilingTimer*>(data);
            // The history is a ring: the plot starts at historyIndex() and wraps around. With a
            // size of 4 and an index of 3 it takes the places 3, 0, 1 and 2.
            return float(timer.historyData()[(timer.historyIndex() + uint32_t(index)) % timer.historySize()]);
        };
        float longest = 0;
        for (uint32_t i = 0; i < each.timer.historySize(); ++i)
            longest = std::max(longest, float(each.timer.historyData()[i]));
        char text[32];
        std::snprintf(text, sizeof text, "%.1f ms", longest);
        // The bottom is fixed at 0, while FLT_MAX has Dear ImGui take the top from the samples. So
        // each plot has its own scale, and the longest time is written over it to make the heights
        // readable. The cast is there for the void pointer; sample only reads the timer.
        ImGui::PlotLines(each.name, sample, const_cast<ProfilingTimer*>(&each.timer), int(each.timer.historySize()), 0,
                         text, 0, FLT_MAX, {0, 32});
    }
    for (const auto& each : timers) {
        const double average = each.timer.historyAverage();
        // An average of 16 ms gives 62.5 FPS. While the average is 0, the rate is shown as 0
        // instead of dividing by it.
        ImGui::Text("Average %s: %fms (%.1f FPS)", each.average, average, average > 0 ? 1000 / average : 0);
    }
    const ReplacementStats pool = textureCache->replacements.getReplacementStats();
    const auto megabytes = [](uint64_t bytes) { return double(bytes) / (1 << 20); };
    ImGui::Text("Texture Pool Used: %.1f MB", megabytes(pool.usedMemory));
    ImGui::Text("Texture Pool Cached: %.1f MB", megabytes(pool.totalMemory));
    ImGui::Text("Texture Pool Limit: %1.f MB", megabytes(pool.memoryLimit));
    ImGui::Text("Average Texture Stream: %fms", pool.averageStreamTime);
    ImGui::Text("Specialized Shaders: %u", rasterShaderCache->specializedShaderCount());
    const auto toggle = [](const char* label, std::atomic<bool>& value) {
        // Checkbox wants a plain bool, so it gets a copy of the atomic one. As the copy is written
        // back only after a click, drawing the box doesn't undo a change made elsewhere in the
        // meantime.
        bool isSet = value;
        if (ImGui::Checkbox(label, &isSet)) value = isSet;
    };
    toggle("Ubershaders Only", workloadQueue->ubershadersOnly);
    toggle("Ubershaders Visible", workloadQueue->viewUbershaders);

    ImGui::NewLine();
    ImGui::TextUnformatted("Graphics API: Vulkan");
    ImGui::Text("Display Refresh Rate (OS): %u", refreshRate());
    const RenderDeviceCapabilities& can = device->getCapabilities();
    if (can.displayTiming) {
        // The rate is read under the same mutex that picturePlace() takes for the swap chain's
        // size.
        const std::lock_guard lock(sharedResources->configurationMutex);
        ImGui::Text("Display Refresh Rate (RHI): %u", sharedResources->swapChainRate);
    }
    const RenderDeviceDescription& description = device->getDescription();
    ImGui::Text("Vendor ID: 0x%08x", description.vendor);
    ImGui::Text("Driver Version: 0x%016" PRIx64, description.driverVersion);
    const std::pair<const char*, bool> capabilities[] = {{"Raytracing", can.raytracing},
                                                         {"Raytracing State Update", can.raytracingStateUpdate},
                                                         {"Sample Locations", can.sampleLocations},
                                                         {"Descriptor Indexing", can.descriptorIndexing},
                                                         {"Scalar Block Layout", can.scalarBlockLayout},
                                                         {"Present Wait", can.presentWait},
                                                         {"Display Timing", can.displayTiming},
                                                         {"Prefer HDR", can.preferHDR}};
    // A bool becomes an int among variable arguments, so %d fits and prints 0 or 1.
    for (const auto& [name, value] : capabilities) ImGui::Text("%s: %d", name, value);
}

} // namespace Ulvo

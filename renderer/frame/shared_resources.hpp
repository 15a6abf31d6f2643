/// What the threads of the renderer tell each other: settings, the images on the GPU, and how far frames are.
#pragma once

#include "renderer/common/emulator_configuration.hpp"
#include "renderer/common/user_configuration.hpp"
#include "renderer/frame/frames_between.hpp"
#include "renderer/frame/painted_pixels.hpp"
#include "renderer/frame/record_ring.hpp"
#include "renderer/frame/window_turn.hpp"
#include "renderer/targets/render_target_manager.hpp"
#include "renderer/targets/resource_maps.hpp"

#include <atomic>
#include <mutex>
#include <set>

namespace Ulvo {

/// Locks are taken in the order of the mutexes here, but configurationMutex is always the last.
struct SharedResources {
    // By their ids. A frame isn't drawn before the screen's last update before it was shown, and the other way round.
    // But when the display keeps everybody waiting, the game's frames go on.
    Progress drawnWorkloads, shownPresents;
    std::atomic<bool> displayIsBusy = false;
    FramesBetween framesBetween;

    std::mutex configurationMutex; // guards the settings
    uint32_t swapChainWidth = 0, swapChainHeight = 0;
    uint32_t swapChainRate = 0; // Hz; 0 when unknown
    float2 resolutionScale{1, 1};
    uint32_t targetRate = 0; // frames a second to aim at; 0 for the game's own
    UserConfiguration userConfig;
    EnhancementConfiguration enhancementConfig;
    EmulatorConfiguration emulatorConfig;
    bool swapChainSizeChanged = false;
    bool newConfig = true; // not applied yet
    bool discardRenderTargets = true;
    bool configApplied = false;

    /// Whether settings or window have changed since the last frame was drawn.
    bool asksForNewFrame() {
        const std::lock_guard lock(configurationMutex);
        return !configApplied || swapChainSizeChanged;
    }

    /// Notes the size of what is drawn into.
    void setSwapChainSize(uint32_t width, uint32_t height) {
        const std::lock_guard lock(configurationMutex);
        if (width != swapChainWidth || height != swapChainHeight) swapChainSizeChanged = true;
        swapChainWidth = width;
        swapChainHeight = height;
    }

    std::mutex renderTargetMutex; // guards the images and everything drawn into them
    ResourceMaps resourceMaps;
    RenderTargetManager renderTargetManager;
    std::vector<uint32_t> framebufferAddresses;              // drawn in the last frame, the last one first
    std::set<uint32_t> lostImages;                           // by address, through changes of settings
    std::vector<std::unique_ptr<RenderTarget>> frameTargets; // for frames in between

    PaintedPixels paintedPixels;

    /// What a frame is drawn after; null when that doesn't matter.
    WindowTurn windowTurn;
    WindowTurn* drawsAfter(const RenderDevice& device) {
        return device.getDescription().isProcessor ? &windowTurn : nullptr;
    }

    std::atomic<uint32_t> sourceRate = 0;       // frames a second that the game makes; 0 when unknown
    std::atomic<bool> showsConsoleView = false; // frames are to look as they do in console memory

    /// Lets all threads end that wait for each other.
    void stop() {
        drawnWorkloads.stop();
        shownPresents.stop();
        framesBetween.stop();
    }
};

} // namespace Ulvo

#pragma once

#include "renderer/common/timing.hpp"
#include "renderer/frame/record_ring.hpp"
#include "renderer/frame/shared_resources.hpp"
#include "renderer/frame/video_interface_pass.hpp"

#include <functional>
#include <thread>

namespace Ulvo {

/// An image in console memory that a developer looks at.
struct SelectedImage {
    uint32_t address;
    bool isDepth;
};

/// One update of the console's screen.
struct PresentRecord {
    VideoInterface vi;
    RamSnapshotStore image;                     // the bytes on the screen, when they have a format
    bool isPainted = false;                     // by the game's processor since the last update; see PaintedPixels
    std::optional<SelectedImage> selectedImage; // shown instead of the screen's
    bool repeat = false;                        // the record before is shown again
    uint64_t presentId = 0;
    uint64_t workloadId = 0; // of the last frame before
};

struct PresentQueueBindings {
    RenderDevice* device = nullptr;
    RenderSwapChain* swapChain = nullptr;
    RenderWorker* worker = nullptr;
    const ShaderLibrary* shaders = nullptr;
    TextureCache* textureCache = nullptr;
    SharedResources* sharedResources = nullptr;
    std::function<uint32_t()> displayRate; // Hz of the display that shows the window; 0 when unknown
    std::function<void(RenderCommandList&, RenderFramebuffer&)> drawOverlay; // over the picture
};

/// Shows what is on the console's screen. A thread of its own draws it into the window, so that nobody has to wait for
/// the display: while that is busy, newer pictures take the place of older ones.
class PresentQueue {
public:
    explicit PresentQueue(const PresentQueueBindings& bindings);
    ~PresentQueue();

    /// Hands over the ring's current record. Never waits.
    void handOver();

    /// Lets the thread end, which it does when nobody keeps it waiting.
    void stop();

    /// Returns when the record being handled is done.
    void waitForIdle() { const std::lock_guard lock(presentMutex); }

    RecordRing<PresentRecord> ring{false};

    std::atomic<bool> showConsoleMemory = false; // even when the image on the screen was drawn here
    ProfilingTimer presentTimer{120};

private:
    struct Settings {
        PresentationMode mode;
        Filtering filtering;
        ViewCrop crop;
        uint32_t targetRate;
    };

    void threadLoop();
    PresentRecord* takeRecord();
    void fitSwapChain();
    void updateDisplayRate();
    Settings readSettings();
    bool showFramesBetween(const PresentRecord& record, const Settings& settings);
    void show(const PresentRecord& record, const Settings& settings);
    bool wasOnScreen(const RenderTargetKey& image, const VideoInterface& vi) const;
    RamFramebuffer* markDisplayed(const VideoInterface& vi, RamFramebuffer* shown, PresentationMode mode);
    RenderTarget* chooseImage(const PresentRecord& record, PresentationMode mode);
    RenderTarget* drawDepths(RenderTarget& depths);
    RenderTarget* drawConsoleMemory(const PresentRecord& record);
    void applyPaintedPixels(uint64_t workloadId);
    void acquireTexture();
    std::optional<uint32_t> takeTexture();
    template <class F> auto askDisplay(F call);
    void drawPicture(uint32_t texture, const PresentRecord& record, const Settings& settings, RenderTarget* image);
    bool isPaced(const Settings& settings) const;
    void present(uint32_t texture, const Settings& settings);

    const PresentQueueBindings bindings;
    FramebufferOperations paintingOperations;
    VideoInterfacePass videoPass;
    VideoHistory viHistory;
    std::optional<uint32_t> lastShown; // address of the image, unless only console memory had it

    RamFramebuffer ramFramebuffer; // the screen's image when only console memory has it
    FramebufferTexturePool ramTextures;

    std::vector<std::unique_ptr<RenderFramebuffer>> swapChainFramebuffers;
    std::unique_ptr<RenderCommandSemaphore> acquireSemaphore;
    std::vector<std::unique_ptr<RenderCommandSemaphore>> drawSemaphores; // a texture's present may wait for long
    std::optional<uint32_t> nextTexture;                                 // acquired, and not drawn into yet
    bool swapChainValid = true;
    Timestamp lastPresentTime = 0;

    std::mutex presentMutex; // held while a record is handled
    std::atomic<bool> running = true;
    std::thread thread;
};

} // namespace Ulvo

/// What records display lists: the console's two graphics processors, the draw call that they are working on, the
/// recording that it goes into, and the images in console memory. Used by one thread at a time.
///
/// The sources by job: state.cpp; draw_recording.cpp (draw calls, framebuffer pairs, texture tiles);
/// framebuffer_tracking.cpp (what the game's processor does to the images). What becomes of a recording is the job of
/// FrameSubmission, what the console's screen shows that of ScreenUpdates.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "renderer/common/emulator_configuration.hpp"
#include "renderer/common/timing.hpp"
#include "renderer/common/user_configuration.hpp"
#include "renderer/frame/draw_call.hpp"
#include "renderer/frame/workload_draw_data.hpp"
#include "renderer/hle/gbi.hpp"
#include "renderer/hle/rdp.hpp"
#include "renderer/hle/rsp.hpp"
#include "renderer/targets/framebuffer_texture_pool.hpp"
#include "renderer/targets/render_target_manager.hpp"
#include "renderer/targets/resource_maps.hpp"
#include "renderer/targets/video_interface.hpp"

namespace Ulvo {

class DisplayListInterpreter;
class PresentQueue;
class RasterShaderCache;
class TextureCache;
class WorkloadQueue;
struct SharedResources;

/// What the application lends to its State. All but the settings are missing until the GPU is there.
struct ApplicationCore {
    inline static const EmulatorConfiguration defaultEmulatorConfig;
    inline static const EnhancementConfiguration defaultEnhancementConfig;
    inline static const UserConfiguration defaultUserConfig;

    DisplayListInterpreter* interpreter = nullptr;
    RenderDevice* device = nullptr;
    RenderWorker* framebufferGraphicsWorker = nullptr;
    const ShaderLibrary* shaderLibrary = nullptr;
    BufferUploader* uploaders[3] = {};
    WorkloadQueue* workloadQueue = nullptr;
    PresentQueue* presentQueue = nullptr;
    SharedResources* sharedResources = nullptr;
    RasterShaderCache* rasterShaderCache = nullptr;
    TextureCache* textureCache = nullptr;
    const EmulatorConfiguration* emulatorConfig = &defaultEmulatorConfig;
    const EnhancementConfiguration* enhancementConfig = &defaultEnhancementConfig;
    const UserConfiguration* userConfig = &defaultUserConfig;
    GraphicsAPI graphicsAPI = GraphicsAPI::Automatic;
    uint32_t (*drawableBytes)(uint32_t address) = nullptr; // see ConsoleBindings
    uint32_t (*writerOf)(uint32_t address) = nullptr;      // the same
};

class State {
public:
    static constexpr uint16_t NoRefreshRate = 0xFFFF;
    static constexpr uint8_t NoRenderToRamOverride = 0xFF;

    /// Records into a recording of its own until setup.
    State(uint8_t* consoleMemory, uint32_t* miInterruptRegister, std::function<void()> checkInterrupts);
    ~State();
    State(const State&) = delete;

    void setup(const ApplicationCore& applicationCore); // once the device exists
    void reset();

    void raiseDPInterrupt();
    void raiseSPInterrupt();

    /// Console memory from the address on, or null when not all of it can be reached.
    uint8_t* rdramAddress(uint32_t address, uint32_t length) const;
    /// How much of it from the address on may be drawn over.
    uint32_t drawableBytes(uint32_t address) const;

    void pushReturnAddress(Cursor cursor);
    Cursor popReturnAddress(); // null when there is none

    // Settings that last until the end of the task.
    void setExtendedCommandByte(uint8_t byte);
    void clearExtendedCommandByte() { setExtendedCommandByte(0); }
    void setRefreshRateOverride(uint16_t rate) { refreshRateOverride = rate; }
    void setRenderToRamOverride(uint8_t value) { renderToRamOverride = value; }
    void setDitherNoiseStrength(float strength) { ditherNoiseStrength = strength; }
    void setExtendedAddressing(bool enabled) { extendedAddressing = enabled; }
    void resetTaskOverrides();

    // Recording. The state that a draw call is made of changes bit by bit; before the next primitive, hasChanges closes
    // the draw call if there were changes, and applyChanges copies them into the next one.
    void setChangeBit(Change change) { changeBits |= 1u << uint32_t(change); }
    bool hasChanges();
    void applyChanges();
    void flushDrawCall();
    void resetDrawCall();
    void endFramebufferPair(FramebufferPair::EndReason reason);
    /// Hands the pair what is pending; the operations go into the given one of its lists.
    void attachFramebufferOperations(FramebufferPair& pair, std::vector<FramebufferOperation>& operations);
    /// Closes the draw call and the pair that a list was working on.
    void endList();
    /// The recording: the one at the workload queue's write cursor, once there is a queue.
    WorkloadDrawData& drawData() { return *recording; }
    FramebufferPair& currentPair() { return recording->currentFramebufferPair(); }

    /// Goes on with another recording, which is emptied. What was loaded for the last one has to be loaded again.
    void startRecording(WorkloadDrawData& next);

    /// Draw calls that are recorded in between show parts of the picture with this hash. 0 marks nothing.
    void beginDrawCallMarker(uint64_t textureHash);
    void endDrawCallMarker();

    /// Before a display list runs: looks for images that the game's processor changed since they were drawn.
    void checkFramebuffers();

    std::function<void()> onFullSync; // the game waits for all that was recorded to be drawn

    uint8_t* rdram;
    uint32_t* miInterruptRegister;
    std::function<void()> checkInterrupts;
    ApplicationCore core;

    // Words that commands leave for later ones.
    uint32_t rdpHalf1 = 0, rdpHalf2 = 0;
    uint32_t pendingRectW0 = 0, pendingRectW1 = 0;

    DrawCall drawCall; // under construction
    uint32_t changeBits = 0;
    DrawCallMarker drawCallMarker;
    Cursor command = nullptr; // of the display list, under way
    std::vector<Cursor> returnStack;
    uint32_t taskValue = 0; // the display list's address
    uint64_t displayListCount = 0;

    RSP rsp;
    RDP rdp;

    // Images in console memory.
    ResourceMaps resourceMaps;
    RenderTargetManager renderTargetManager;
    std::vector<FramebufferOperation> pendingFramebufferOperations; // for the pair that ends next
    std::vector<uint32_t> pendingFramebufferIds;
    std::vector<RamFramebuffer*> changedFramebuffers;
    bool checkFramebuffersPending = true;

    uint64_t frameCounter = 0;

    uint16_t refreshRateOverride = NoRefreshRate;
    uint8_t renderToRamOverride = NoRenderToRamOverride;
    float ditherNoiseStrength = 1;
    bool extendedAddressing = false;

    ProfilingTimer displayListTimer{120};

private:
    void setUpTiles();
    void setUpTile(const TileDescriptor& tile, uint64_t hashOverride, DrawCallTile& drawCallTile, RDPTile& rdpTile);
    void trackDrawnImages(FramebufferPair& pair);

    std::unique_ptr<WorkloadDrawData> ownRecording; // without a queue
    WorkloadDrawData* recording;
};

} // namespace Ulvo

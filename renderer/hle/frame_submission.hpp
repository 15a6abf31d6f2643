/// How recorded lists become frames. What a list recorded is completed for the GPU, and its textures are named. A game
/// can draw a frame by several lists: all of them together are drawn into console memory, if the game may look at it,
/// and go to the workload thread.
#pragma once

#include "renderer/hle/state.hpp"
#include "renderer/textures/texture_dumper.hpp"
#include "renderer/textures/texture_names.hpp"

#include <functional>
#include <memory>
#include <span>

namespace Ulvo {

class FrameRenderer;

class FrameSubmission {
public:
    /// Takes the lists that end with a full sync of the state's.
    explicit FrameSubmission(State& state);
    ~FrameSubmission();
    FrameSubmission(const FrameSubmission&) = delete;

    void setup(); // once the state has a device
    void updateMultisampling();

    /// Completes what was recorded since the last list. Apart from the images that the frame draws into, nothing of it
    /// is read from console memory any more.
    void submitList();
    /// Draws into console memory what the frame's lists have left to be drawn together.
    void drawLists();

    /// Whether the frame has lists already that draw something. The others alone don't make one.
    bool hasLists() const { return frameOpen; }

    /// Hands the frame's lists to the workload thread. `gameRate` are the frames a second that the game makes, 0 when
    /// unknown; `presentId` is the last present before the frame.
    void handOver(uint32_t gameRate, uint64_t presentId);

    /// Has the last frame drawn once more, by the settings of now. Only while the workload queue is idle.
    void repeatFrame(uint64_t presentId);

    /// Called with each frame before it is drawn, also when it is repeated: its textures have their names then, and no
    /// other thread has the record.
    std::function<void(WorkloadRecord&)> beforeHandOver;

    /// Replays the loads of a pair's draw calls and finds the texture of each of their tiles. For every pair in order;
    /// the cursors stand behind the last load and tile that were seen.
    void resolvePairTextures(FramebufferPair& pair, uint32_t& loadCursor, uint32_t& tileCursor);

    uint64_t workloadId = 0; // of the last frame handed over
    TextureDumper textureDumper;

private:
    void checkTextureTiles();
    void completeDrawCalls();
    void resolveTextures();
    void upload();
    void uploadOnly();
    void carryOut(std::span<BufferUploader* const> uploaders);
    void updateHeldFrame();
    void drawUpTo(uint32_t endPair, uint32_t endTile);
    void findTexture(DrawCallTile& tile);
    uint64_t findPalette(const TileDescriptor& tile);
    void reinterpretCopy(FramebufferPair& pair, const DrawCall& drawCall, DrawCallTile& tile);

    State& state;
    const ApplicationCore& core;                  // the state's
    std::unique_ptr<FrameRenderer> frameRenderer; // draws into console memory
    uint32_t sampleCountShift = 0;                // log2 of the samples in a pixel
    TextureNames textureNames;
    std::vector<uint64_t> evictedTextureHashes;

    bool frameOpen = false;
    uint16_t frameRefreshRate = State::NoRefreshRate; // as one of the frame's lists asked for it
};

} // namespace Ulvo

/// Draws a recorded frame into the render targets that stand for the console's images: once at the console's own
/// resolution, so that the game finds in its memory what it drew, and once for the screen.
#pragma once

#include "renderer/frame/framebuffer_operations.hpp"
#include "renderer/frame/framebuffer_renderer.hpp"
#include "renderer/frame/window_turn.hpp"

namespace Ulvo {

/// How a frame is to look.
struct FrameView {
    float2 resolutionScale{1, 1};
    uint32_t downsampleMultiplier = 1;
    float aspectRatioScale = 1; // of the picture, by the console's
    float originExtension = 0;  // see ScreenMapping
    bool fixRectLR = false;     // completes rectangles that end a pixel before the edge, as the console never does
    bool postBlendNoise = false, postBlendNoiseNegative = false;

    FrameWeights weights;
    BlendedParts blended;

    // A frame between two of the game's leaves no trace: one image is drawn into a target of its own, and what is known
    // of all others is forgotten.
    RenderTargetKey replacedImage;
    RenderTarget* frameTarget = nullptr;
    uint32_t frameTargetNumber = 0; // tells the targets apart; not 0

    DebugStop debugStop;
    bool isInspected = false; // and looks different for it
    bool ubershadersOnly = false, viewUbershaders = false;

    bool keepsImages = false; // leaves copies of what was drawn with the frame

    /// True for frames that look as they do in console memory. There is nothing to complete at the console's own size.
    bool isConsoles() const {
        return resolutionScale.x == 1 && resolutionScale.y == 1 && downsampleMultiplier == 1 && aspectRatioScale == 1 &&
               !frameTarget && !isInspected && debugStop.pairIndex < 0 && debugStop.drawCallIndex < 0;
    }
};

/// What a FrameRenderer works with. All of it outlives the renderer; images and targets belong to the thread that
/// draws.
struct FrameRendererBindings {
    RenderWorker* worker = nullptr;
    const ShaderLibrary* shaders = nullptr;
    RasterShaderCache* rasterShaders = nullptr;
    TextureCache* textureCache = nullptr;
    ResourceMaps* images = nullptr;
    RenderTargetManager* targets = nullptr;
    WindowTurn* drawsAfter = nullptr; // see SharedResources
};

class FrameRenderer {
public:
    explicit FrameRenderer(const FrameRendererBindings& bindings);

    /// Makes the targets of all pairs. The uploaders hold what of the frame isn't on the GPU yet. The texture cache has
    /// to be locked until endFrame.
    void beginFrame(WorkloadDrawData& drawData, const FrameView& view, std::span<BufferUploader* const> uploaders);

    /// Draws pairs, in order and each once, and waits for the GPU. `endTile` is the end of their texture tiles. With
    /// console memory, images start with what is there, and what is drawn gets there; without, they start with the
    /// frame's snapshots of it.
    void drawPairs(uint32_t firstPair, uint32_t endPair, uint32_t endTile, uint8_t* consoleMemory = nullptr);

    void endFrame();

    /// In place of all that, takes over what a view that keeps its images has drawn. False when it has kept none, or
    /// when the frame is to look different.
    bool takeDrawnImages(WorkloadDrawData& drawData, const FrameView& view);

    /// To be called before render targets are destroyed, while nothing is drawn.
    void forgetTargets();

private:
    struct PairTargets {
        bool isDrawn = false;                 // when nothing is drawn, all else is empty
        RamFramebuffer* colorImage = nullptr; // null when the pair only fills a depth image
        RamFramebuffer* depthImage = nullptr; // null when it uses none
        RenderTarget* colorTarget = nullptr;
        RenderTarget* depthTarget = nullptr; // there is always one
        FramebufferKey key;                  // names the two
        float2 scale{1, 1};
        uint32_t width = 0, height = 0;
    };

    /// What drawing a frame changes of an image and the next frame relies on.
    struct ImageState {
        uint32_t copiedRows;
        FixedRect modifiedRect;
        ImageUsage modifiedBy;
    };

    /// Makes a pair's images and targets and gives them the size and scale that they have for this pair. Another pair
    /// may have an image of another shape at the same address, so this is done before each step that goes by their
    /// shape: sizing, recording and drawing. All else finds them in pairTargets.
    PairTargets& settleTargets(uint32_t pair);
    void sizeTargets();
    void recordPasses(uint32_t firstPair, uint32_t endPair);
    void uploadTiles(uint32_t endTile);
    void drawPair(uint32_t pair, uint32_t pass, uint8_t* consoleMemory);
    bool isReadWithNext(uint32_t pair) const;
    void forgetPixels(std::span<const uint32_t> addresses);
    void noteDrawn(const FramebufferPair& pair, const PairTargets& targets);
    void keepImages();
    void replaceImage();
    void restoreImages();
    void bringUpToDate(RamFramebuffer& image, RenderTarget& target, ImageUsage usage, uint8_t format, bool changed,
                       uint32_t pair, uint8_t* consoleMemory);

    const FrameRendererBindings bindings;
    FramebufferRenderer renderer;
    FramebufferOperations operations;
    FramebufferCache framebufferCache;
    FramebufferTexturePool rowTextures; // of console memory that images start with
    RSPProcessPass processPass;
    BufferUploader tileUploader;
    std::unique_ptr<RenderTarget> sharedDepthTarget; // for pairs without a depth image
    std::unique_ptr<RenderTarget> sampledFrame;      // where a frame in between is drawn with several samples

    // Of the frame under way.
    WorkloadDrawData* drawData = nullptr;
    FrameView view;
    std::vector<PairTargets> pairTargets;   // one for every pair
    std::vector<BufferUploader*> uploaders; // until their data is on the GPU
    bool verticesProcessed = false;
    uint32_t tileCursor = 0;
    uint32_t firstTogether = 0, endTogether = 0; // pairs that are drawn by one command list
    std::vector<std::pair<RamFramebuffer*, ImageState>> imagesBefore; // a frame in between
    std::unordered_set<const RenderTarget*> resizedTargets;
    uint32_t ditherSeed = 0;
};

} // namespace Ulvo

/// The GPU image that stands for a colour or depth image of the console, at the resolution that the renderer draws at.
#pragma once

#include "renderer/common/math.hpp"
#include "renderer/shaders/descriptor_sets.hpp"
#include "renderer/shaders/shader_library.hpp"
#include "renderer/targets/image_usage.hpp"

#include <cstdint>
#include <initializer_list>
#include <memory>

namespace Ulvo {

class RenderWorker;
struct FramebufferTexture;

/// Everything on the GPU is made when it is first needed and dropped when the target grows, contents included.
/// Operations record into the worker's command list. One thread at a time.
class RenderTarget {
public:
    RenderTarget(uint32_t addressId, ImageUsage usage, const RenderMultisampling& multisampling, bool usesHDR);
    RenderTarget(const RenderTarget&) = delete;

    static RenderFormat chooseColorFormat(bool usesHDR) { return colorTargetFormat(usesHDR); }
    static RenderFormat chooseDepthFormat() { return RenderFormat::D32_FLOAT; }

    /// Makes the target at least this large. True when that took new textures; a target never shrinks.
    bool resize(RenderWorker* worker, uint32_t width, uint32_t height);

    void setupColor(RenderWorker* worker, uint32_t width, uint32_t height);
    void setupDepth(RenderWorker* worker, uint32_t width, uint32_t height);
    void releaseResources();

    void setupDummy(RenderDevice* device);

    /// Before the first resize, and where the GPU had no memory for it. Drawing into such a target does nothing.
    bool isEmpty() const { return !texture || !texture->isValid() || !getReadTexture()->isValid(); }
    bool hasResolvedTexture() const { return resolvedTexture != nullptr; }

    /// What shaders with a single sample read. Colours need a resolve() first.
    RenderTexture* getReadTexture() const { return resolvedTexture ? resolvedTexture.get() : texture.get(); }
    RenderTextureView* getReadTextureView() const {
        return resolvedTexture ? resolvedTextureView.get() : textureView.get();
    }

    /// To be called after every draw into the target.
    void markForResolve() {
        needsResolve = true;
        isNew = false;
    }

    void clearColor(RenderWorker* worker);
    void clearDepth(RenderWorker* worker);

    /// Takes a rectangle over from a target of the other usage, as if both were the same console memory.
    void copyFromTarget(RenderWorker* worker, RenderTarget& source, int32_t x, int32_t y, int32_t width, int32_t height,
                        const ShaderLibrary& shaders);

    /// Draws pixels of the console's own size, to stand from `firstRow` down: scaled by the smaller of the target's two
    /// scales and centred along the other axis. Rows that the image doesn't have stay as they are.
    void drawTextureFitted(RenderWorker* worker, FramebufferTexture& image, uint32_t width, uint32_t height,
                           uint32_t firstRow, const ShaderLibrary& shaders);

    void resolve(RenderWorker* worker, const ShaderLibrary& shaders);

    /// Resolves a multisampled target into this one, which has one sample, and takes over its scale.
    void resolveFromTarget(RenderWorker* worker, RenderTarget& source, const ShaderLibrary& shaders);

    /// Fills downsampledTexture, which is smaller by downsampleMultiplier.
    void downsample(RenderWorker* worker, const ShaderLibrary& shaders);

    std::unique_ptr<RenderTexture> texture;
    std::unique_ptr<RenderTexture> resolvedTexture; // of multisampled colours
    std::unique_ptr<RenderTextureView> textureView, resolvedTextureView;
    std::unique_ptr<RenderTexture> downsampledTexture;
    uint32_t downsampledTextureMultiplier = 0;   // that it was made for
    std::unique_ptr<RenderTexture> dummyTexture; // the colours that a depth target's framebuffer needs beside it
    std::unique_ptr<RenderFramebuffer> framebuffer, resolvedFramebuffer;

    const RenderMultisampling multisampling;
    RenderFormat format = RenderFormat::UNKNOWN;
    uint64_t generation = 0; // of the textures; no two of any targets have the same

    // What reads this target in one kind of operation or another.
    std::unique_ptr<TextureCopyDescriptorSet> targetCopyDescriptorSet; // `texture` with all its samples
    std::unique_ptr<TextureCopyDescriptorSet> readDescriptorSet;       // the read texture, as do the others
    std::unique_ptr<BoxFilterDescriptorSet> downsampleDescriptorSet;
    std::unique_ptr<FbWriteInputDescriptorSet> ramCopyDescriptorSet;

    const uint32_t addressId; // of the console's image; 0 for a target that stands for none
    uint32_t width = 0, height = 0;
    const ImageUsage usage;

    float2 resolutionScale{1.0f, 1.0f}; // pixels here for one of the console's
    uint32_t downsampleMultiplier = 1;
    int32_t misalignX = 0;    // see ScaledTargetSize
    int32_t invMisalignX = 0; // the same for the downsampling
    bool needsResolve = false;
    bool isNew = true; // nothing was drawn since it got its textures: what it showed before is lost
    const bool usesHDR;

private:
    void setupColorFramebuffer(RenderWorker* worker);
    void setupResolvedFramebuffer(RenderWorker* worker);
    void setupDepthFramebuffer(RenderWorker* worker);

    /// Binds the target's framebuffer for a draw that reads the given textures.
    void beginDraw(RenderWorker* worker, std::initializer_list<RenderTexture*> read);
    RenderDescriptorSet* allSamplesSet(RenderDevice* device);
    void drawResolveShader(RenderWorker* worker, RenderTarget& source, uint32_t width, uint32_t height,
                           const ShaderLibrary& shaders);
};

struct ScaledTargetSize {
    uint32_t width, height;

    /// Where a target is wider than its picture at a whole scale, the picture is centred; this is how far its left edge
    /// then lies from the grid of scaled pixels.
    int32_t misalignX;
};

ScaledTargetSize computeScaledTargetSize(uint32_t nativeWidth, uint32_t nativeHeight, float2 scale);

/// The nearest scale that gives an even width.
float2 makeEvenWidthScale(float2 scale, uint32_t nativeWidth);

} // namespace Ulvo

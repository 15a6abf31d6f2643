/// Draws what display lists recorded into render targets. Everything about a draw is settled when its pass is recorded,
/// on the processor alone; the draws of all passes then go into one command list, between the operations on their
/// targets.
#pragma once

#include "renderer/frame/screen_mapping.hpp"
#include "renderer/frame/texture_bindings.hpp"
#include "renderer/frame/vertex_passes.hpp"
#include "renderer/targets/framebuffer_cache.hpp"

#include <optional>
#include <variant>

namespace Ulvo {

class RasterShaderCache;

/// How a framebuffer pair is drawn.
struct PassParameters {
    const WorkloadDrawData* drawData = nullptr;
    uint32_t pairIndex = 0;
    CachedFramebuffer* targets = nullptr;
    RasterShaderCache* rasterShaders = nullptr;

    uint32_t imageHeight = 0; // in the console's pixels
    uint32_t targetWidth = 0, targetHeight = 0;
    float2 resolutionScale{1, 1};
    float aspectRatioScale = 1; // of the picture, by the console's
    float originExtension = 0;  // see ScreenMapping
    int32_t misalignX = 0;

    bool fixRectLR = true;
    bool postBlendNoise = false, postBlendNoiseNegative = false;
    uint32_t drawCallCount = UINT32_MAX; // those to draw
    bool ubershadersOnly = false;
};

/// For each frame: beginFrame, recordPass for every pair, the tiles' textures, uploadFrameData, then into the worker's
/// command list recordUploadsAndCompute and drawPass; waitForUploads before the list is executed.
class FramebufferRenderer {
public:
    FramebufferRenderer(RenderWorker* worker, const ShaderLibrary* shaders);

    void beginFrame(float ditherNoiseStrength, bool viewUbershaders, const RenderMultisampling& multisampling);

    /// Passes are counted from 0 in each frame.
    void recordPass(const PassParameters& parameters);

    void uploadFrameData(const WorkloadDrawData& drawData, const BlendedParts& blended);

    /// The uploaders hold what the draws need of the frame's data. The passes may be null.
    void recordUploadsAndCompute(std::span<BufferUploader* const> uploaders, RSPProcessPass* processPass,
                                 const WorkloadDrawData& drawData);
    void drawPass(uint32_t pass);
    void waitForUploads();

    /// The shaders' noise is another one for each frame.
    void endFrame() { ++frameParams.frameCount; }

    /// To be called when render targets get another number of samples.
    void releaseDummies() { depthDummy.reset(); }

    TextureBindings textures;

private:
    enum class VertexSource : uint8_t {
        InPlace,
        Processed, // by the vertex passes; drawn by indices
        Tested,    // the same with the indices that a vertex's depth test lets through
    };
    struct Draw {
        const RenderPipeline* pipeline = nullptr;
        RenderViewport viewport;
        RenderRect scissor;
        VertexSource source = VertexSource::InPlace;
        uint32_t start = 0, count = 0; // vertices or indices
        bool writesDepth = false;
        bool readsDepth = false; // in the shader
        bool addsNoise = false;
    };
    struct Clear {
        RenderRect rect;
        RenderColor color;
        float depth = 1;
    };
    using VertexTest = RSPVertexTestZCB;
    using Instruction = std::variant<std::monostate, Draw, Clear, VertexTest>; // one for each draw call

    struct Pass {
        Pass(RenderDevice* device);

        std::unique_ptr<RenderBuffer> params; // FramebufferParams
        FramebufferDescriptorSet depthWrittenSet, depthReadSet;
        PassParameters parameters;
        uint32_t firstInstruction = 0, endInstruction = 0;
    };

    class PassDrawing;

    Instruction makeInstruction(const PassParameters& parameters, const ScreenMapping& mapping,
                                const Projection& projection, const DrawCall& drawCall);

    RenderWorker* const worker;
    const ShaderLibrary* const shaders;

    std::vector<Instruction> instructions;
    std::vector<RenderIndices> renderIndices; // parallel to the instructions
    UploadBufferPair renderIndexBuffers, frameParamBuffers;
    FrameParams frameParams;
    BufferUploader uploader;
    std::vector<BufferUploader*> usedUploaders;

    MainDescriptorSet mainSet;
    RSPVertexTestZDescriptorSet vertexTestSet;
    std::unique_ptr<RenderTexture> depthDummy; // where the image's depths are written and can't be read
    bool depthDummyReady = false;

    std::vector<std::unique_ptr<Pass>> passes; // those of this frame, and more that were needed once
    uint32_t passCount = 0;
    std::optional<size_t> openVertexTest; // instruction of the test whose draws are being recorded
};

} // namespace Ulvo

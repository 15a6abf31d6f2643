/// What the renderer's own shaders read and write, one class for each shape of descriptor set. Built without a device
/// an object only describes its shape, for pipeline layouts; with one it also holds a set to bind. The members of each
/// class are the shaders' names for their resources, and hold the index to write each one's descriptor at.
#pragma once

#include "renderer/shaders/layout_builders.hpp"

#include <array>

namespace Ulvo {

struct ShaderLibrary;

struct ShaderDescriptorSet : DescriptorSetBuilder {
    std::unique_ptr<RenderDescriptorSet> descriptorSet;

protected:
    using Type = RenderDescriptorRangeType;

    void create(RenderDevice* device, uint32_t boundlessRangeSize = 0);

    uint32_t constantBuffer(uint32_t binding) { return addRange(Type::CONSTANT_BUFFER, binding); }
    uint32_t formattedBuffer(uint32_t binding) { return addRange(Type::FORMATTED_BUFFER, binding); }
    uint32_t writtenFormattedBuffer(uint32_t binding) { return addRange(Type::READ_WRITE_FORMATTED_BUFFER, binding); }
    uint32_t structuredBuffer(uint32_t binding) { return addRange(Type::STRUCTURED_BUFFER, binding); }
    uint32_t writtenStructuredBuffer(uint32_t binding) { return addRange(Type::READ_WRITE_STRUCTURED_BUFFER, binding); }
    uint32_t byteBuffer(uint32_t binding) { return addRange(Type::BYTE_ADDRESS_BUFFER, binding); }
    uint32_t writtenByteBuffer(uint32_t binding) { return addRange(Type::READ_WRITE_BYTE_ADDRESS_BUFFER, binding); }
    uint32_t texture(uint32_t binding) { return addRange(Type::TEXTURE, binding); }
    uint32_t writtenTexture(uint32_t binding) { return addRange(Type::READ_WRITE_TEXTURE, binding); }
    uint32_t sampler(uint32_t binding, const RenderSampler* sampler) {
        return addImmutableSamplers(binding, {&sampler, 1});
    }
};

struct BicubicDescriptorSet : ShaderDescriptorSet {
    uint32_t gInput = texture(1);
    uint32_t gOutput = writtenTexture(2);
    uint32_t gSampler;

    explicit BicubicDescriptorSet(const ShaderLibrary& library, RenderDevice* device = nullptr);
};
using TextureFilterDescriptorSet = BicubicDescriptorSet;

struct BoxFilterDescriptorSet : ShaderDescriptorSet {
    uint32_t gInput = texture(1);
    uint32_t gOutput = writtenTexture(2);

    explicit BoxFilterDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct ComposeDescriptorSet : ShaderDescriptorSet {
    uint32_t gSampler;
    uint32_t texture1, gDiffuse, gDirectLight, gIndirectLight, gReflection, gRefraction, gTransparent;

    explicit ComposeDescriptorSet(const ShaderLibrary& library, RenderDevice* device = nullptr);
};

struct FbChangesCountClearDescriptorSet : ShaderDescriptorSet {
    uint32_t gOutputCount = writtenStructuredBuffer(0);

    explicit FbChangesCountClearDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct FbChangesDescriptorSet : ShaderDescriptorSet {
    uint32_t gNewInput = formattedBuffer(1);
    uint32_t gCurInput = formattedBuffer(2);
    uint32_t gOutputCount = writtenStructuredBuffer(3);

    explicit FbChangesDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct FbChangesOutputDescriptorSet : ShaderDescriptorSet {
    uint32_t gOutputChangeColor = writtenTexture(0);
    uint32_t gOutputChangeDepth = writtenTexture(1);
    uint32_t gOutputChangeBoolean = writtenTexture(2);

    explicit FbChangesOutputDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct FbChangesDrawDescriptorSet : ShaderDescriptorSet {
    uint32_t gColor = texture(1);
    uint32_t gDepth = texture(2);
    uint32_t gBoolean = texture(3);

    explicit FbChangesDrawDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct FbReinterpretDescriptorSet : ShaderDescriptorSet {
    uint32_t gInputColor = texture(1);
    uint32_t gInputTLUT = texture(2);
    uint32_t gOutput = writtenTexture(3);

    explicit FbReinterpretDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

/// Both sets of the shaders that write console pixels into a buffer.
struct FbWriteDescriptorSet : ShaderDescriptorSet {
    uint32_t gOutput = writtenFormattedBuffer(1);

    explicit FbWriteDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};
struct FbWriteInputDescriptorSet : ShaderDescriptorSet {
    uint32_t gInput = texture(0);

    explicit FbWriteInputDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct HistogramAverageDescriptorSet : ShaderDescriptorSet {
    uint32_t LuminanceHistogram = byteBuffer(1);
    uint32_t LuminanceOutput = writtenTexture(2);

    explicit HistogramAverageDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct HistogramClearDescriptorSet : ShaderDescriptorSet {
    uint32_t LuminanceHistogram = writtenByteBuffer(0);

    explicit HistogramClearDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct HistogramSetDescriptorSet : ShaderDescriptorSet {
    uint32_t LuminanceOutput = writtenTexture(1);

    explicit HistogramSetDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct LuminanceHistogramDescriptorSet : ShaderDescriptorSet {
    uint32_t HDRTexture = texture(1);
    uint32_t LuminanceHistogram = writtenByteBuffer(2);

    explicit LuminanceHistogramDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct RSPModifyDescriptorSet : ShaderDescriptorSet {
    uint32_t srcModifyPos = formattedBuffer(1);
    uint32_t screenPos = writtenStructuredBuffer(2);

    explicit RSPModifyDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct RSPProcessDescriptorSet : ShaderDescriptorSet {
    uint32_t srcPos = formattedBuffer(1);
    uint32_t srcVel = formattedBuffer(2);
    uint32_t srcTc = formattedBuffer(3);
    uint32_t srcCol = formattedBuffer(4);
    uint32_t srcNorm = formattedBuffer(5);
    uint32_t srcViewProjIndices = formattedBuffer(6);
    uint32_t srcWorldIndices = formattedBuffer(7);
    uint32_t srcFogIndices = formattedBuffer(8);
    uint32_t srcLightIndices = formattedBuffer(9);
    uint32_t srcLightCounts = formattedBuffer(10);
    uint32_t srcLookAtIndices = formattedBuffer(11);
    uint32_t rspViewportVector = structuredBuffer(12);
    uint32_t rspFogVector = structuredBuffer(13);
    uint32_t rspLightVector = structuredBuffer(14);
    uint32_t rspLookAtVector = structuredBuffer(15);
    uint32_t viewProjTransforms = structuredBuffer(16);
    uint32_t worldTransforms = structuredBuffer(17);
    uint32_t dstPos = writtenStructuredBuffer(18);
    uint32_t dstTc = writtenStructuredBuffer(19);
    uint32_t dstCol = writtenStructuredBuffer(20);

    explicit RSPProcessDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct RSPSmoothNormalDescriptorSet : ShaderDescriptorSet {
    uint32_t srcWorldPos = structuredBuffer(1);
    uint32_t srcCol = structuredBuffer(2);
    uint32_t srcFaceIndices = structuredBuffer(3);
    uint32_t dstWorldNorm = writtenStructuredBuffer(4);

    explicit RSPSmoothNormalDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct RSPVertexTestZDescriptorSet : ShaderDescriptorSet {
    uint32_t screenPos = structuredBuffer(1);
    uint32_t srcFaceIndices = structuredBuffer(2);
    uint32_t dstFaceIndices = writtenStructuredBuffer(3);

    explicit RSPVertexTestZDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct RSPWorldDescriptorSet : ShaderDescriptorSet {
    uint32_t srcPos = formattedBuffer(1);
    uint32_t srcVel = formattedBuffer(2);
    uint32_t srcNorm = formattedBuffer(3);
    uint32_t srcIndices = formattedBuffer(4);
    uint32_t worldMats = structuredBuffer(5);
    uint32_t invTWorldMats = structuredBuffer(6);
    uint32_t prevWorldMats = structuredBuffer(7);
    uint32_t dstPos = writtenStructuredBuffer(8);
    uint32_t dstNorm = writtenStructuredBuffer(9);
    uint32_t dstVel = writtenStructuredBuffer(10);

    explicit RSPWorldDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

struct TextureDecodeDescriptorSet : ShaderDescriptorSet {
    uint32_t TMEM = texture(1);
    uint32_t RGBA32 = writtenTexture(2);

    explicit TextureDecodeDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

/// A single texture to be copied, converted or resolved.
struct TextureCopyDescriptorSet : ShaderDescriptorSet {
    uint32_t gInput = texture(1);

    explicit TextureCopyDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};
using RenderTargetCopyDescriptorSet = TextureCopyDescriptorSet;

struct VideoInterfaceDescriptorSet : ShaderDescriptorSet {
    uint32_t gInput = texture(1);
    uint32_t gSampler;

    explicit VideoInterfaceDescriptorSet(const RenderSampler* sampler, RenderDevice* device = nullptr);
};

struct PostProcessDescriptorSet : ShaderDescriptorSet {
    uint32_t RtParams = constantBuffer(0);
    uint32_t gInput = texture(1);
    uint32_t gFlow = texture(2);
    uint32_t gLumaAvg = texture(3);
    uint32_t gSampler;

    explicit PostProcessDescriptorSet(const ShaderLibrary& library, RenderDevice* device = nullptr);
};

/// Set 3 of the raster pipelines.
struct FramebufferDescriptorSet : ShaderDescriptorSet {
    uint32_t FbParams = constantBuffer(0);
    uint32_t texture1 = texture(1);
    uint32_t gBackgroundDepth = texture(2);

    explicit FramebufferDescriptorSet(RenderDevice* device = nullptr) { create(device); }
};

/// Set 0 of the raster pipelines. What stands behind DynamicRenderParams and the samplers is there for images and
/// buffers of ray tracing.
struct MainDescriptorSet : ShaderDescriptorSet {
    uint32_t FrParams = constantBuffer(1);
    uint32_t instanceRDPParams = structuredBuffer(2);
    uint32_t RDPTiles = structuredBuffer(3);
    uint32_t GPUTiles = structuredBuffer(4);
    uint32_t instanceRenderIndices = structuredBuffer(5);
    uint32_t DynamicRenderParams = structuredBuffer(6);
    uint32_t gLinearWrapWrapSampler = 0;  // the first of nine, in the order of SamplerSet
    uint32_t gNearestWrapWrapSampler = 0; // likewise
    uint32_t RtParams = 0;
    uint32_t accelerationStructure = 0; // 0 without ray tracing
    std::array<uint32_t, 9> byteAddressBuffers{};
    std::array<uint32_t, 5> structuredBuffers{};
    std::array<uint32_t, 4> rwFormattedBuffers{};
    std::array<uint32_t, 22> rwTextures{}; // at bindings 45 to 66
    uint32_t texture67 = 0;

    MainDescriptorSet(const ShaderLibrary& library, bool raytracing, RenderDevice* device = nullptr);
};

/// Sets 1 and 2 of the raster pipelines: the textures that draws sample, and texture memories that shaders decode
/// themselves. With descriptor indexing a set holds those of a whole frame and a draw's tiles tell which are theirs.
/// Without, a set belongs to one draw: element k is the texture of its tile k, and there is one texture memory.
struct RasterTexturesDescriptorSet : ShaderDescriptorSet {
    enum class Kind { Textures, TMEM };

    uint32_t gTextures = 0;

    /// How many the set can hold at most.
    static uint32_t maxCount(Kind kind, const RenderDeviceCapabilities& capabilities);

    RasterTexturesDescriptorSet(Kind kind, const RenderDeviceCapabilities& capabilities);
    /// `count` matters only with descriptor indexing, and is cut to what fits.
    RasterTexturesDescriptorSet(Kind kind, RenderDevice& device, uint32_t count);
};

} // namespace Ulvo

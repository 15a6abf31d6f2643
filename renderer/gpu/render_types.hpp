/// The records and enumerations that the render interface takes, the same for every graphics API.
#pragma once

#include <cfloat>
#include <concepts>
#include <cstdint>
#include <string>
#include <vector>

// A window is only passed on as a pointer, so SDL's header is not needed here.
struct SDL_Window;

namespace Ulvo {

// The records below hold plain pointers to these and own none of them.
class RenderAccelerationStructure;
class RenderBuffer;
class RenderPipelineLayout;
class RenderSampler;
class RenderShader;
class RenderTexture;

using RenderWindow = SDL_Window*;

// The order carries meaning: formatPixelSize and isBlockCompressed compare positions. Uncompressed
// formats go from 16 bytes down to 1, and the compressed ones follow as a single run. A new format
// has to join the group of its size, as D32_FLOAT does among those of 4 bytes.
enum class RenderFormat : uint32_t {
    UNKNOWN,
    R32G32B32A32_TYPELESS,
    R32G32B32A32_FLOAT,
    R32G32B32A32_UINT,
    R32G32B32A32_SINT,
    R32G32B32_TYPELESS,
    R32G32B32_FLOAT,
    R32G32B32_UINT,
    R32G32B32_SINT,
    R16G16B16A16_TYPELESS,
    R16G16B16A16_FLOAT,
    R16G16B16A16_UNORM,
    R16G16B16A16_UINT,
    R16G16B16A16_SNORM,
    R16G16B16A16_SINT,
    R32G32_TYPELESS,
    R32G32_FLOAT,
    R32G32_UINT,
    R32G32_SINT,
    R8G8B8A8_TYPELESS,
    R8G8B8A8_UNORM,
    R8G8B8A8_UINT,
    R8G8B8A8_SNORM,
    R8G8B8A8_SINT,
    B8G8R8A8_UNORM,
    R16G16_TYPELESS,
    R16G16_FLOAT,
    R16G16_UNORM,
    R16G16_UINT,
    R16G16_SNORM,
    R16G16_SINT,
    R32_TYPELESS,
    D32_FLOAT,
    R32_FLOAT,
    R32_UINT,
    R32_SINT,
    R8G8_TYPELESS,
    R8G8_UNORM,
    R8G8_UINT,
    R8G8_SNORM,
    R8G8_SINT,
    R16_TYPELESS,
    R16_FLOAT,
    D16_UNORM,
    R16_UNORM,
    R16_UINT,
    R16_SNORM,
    R16_SINT,
    R8_TYPELESS,
    R8_UNORM,
    R8_UINT,
    R8_SNORM,
    R8_SINT,
    BC1_TYPELESS,
    BC1_UNORM,
    BC1_UNORM_SRGB,
    BC2_TYPELESS,
    BC2_UNORM,
    BC2_UNORM_SRGB,
    BC3_TYPELESS,
    BC3_UNORM,
    BC3_UNORM_SRGB,
    BC4_TYPELESS,
    BC4_UNORM,
    BC4_SNORM,
    BC5_TYPELESS,
    BC5_UNORM,
    BC5_SNORM,
    BC6H_TYPELESS,
    BC6H_UF16,
    BC6H_SF16,
    BC7_TYPELESS,
    BC7_UNORM,
    BC7_UNORM_SRGB,
};
// These pin four positions, so a format added or removed before one of them stops the build. Two
// formats swapped between them would go unnoticed.
static_assert(uint32_t(RenderFormat::R8G8B8A8_UNORM) == 20 && uint32_t(RenderFormat::D32_FLOAT) == 32);
// 53 to 73 are 21 formats, three for each of the seven BC kinds.
static_assert(uint32_t(RenderFormat::BC1_TYPELESS) == 53 && uint32_t(RenderFormat::BC7_UNORM_SRGB) == 73);

// Holds only as long as nothing uncompressed is put between the first and the last BC format.
constexpr bool isBlockCompressed(RenderFormat format) {
    return format >= RenderFormat::BC1_TYPELESS && format <= RenderFormat::BC7_UNORM_SRGB;
}

// Typeless formats do not count, not even R32_TYPELESS, which can back a depth texture.
constexpr bool isDepthFormat(RenderFormat format) {
    return format == RenderFormat::D32_FLOAT || format == RenderFormat::D16_UNORM;
}

/// Bytes of one element, or of one block of 4 x 4 for the compressed formats.
constexpr uint32_t formatPixelSize(RenderFormat format) {
    using enum RenderFormat;
    // Unknown values give 1 rather than 0, so the result can be divided by.
    if (format == UNKNOWN || format > BC7_UNORM_SRGB) return 1;
    // Each test relies on those before it having failed. R16G16_FLOAT, at 26, is not below 5, 9 or
    // 19 but is below 36, and so has 4 bytes.
    if (format < R32G32B32_TYPELESS) return 16;
    if (format < R16G16B16A16_TYPELESS) return 12;
    // Covers two groups, four channels of 16 bits and two of 32.
    if (format < R8G8B8A8_TYPELESS) return 8;
    if (format < R8G8_TYPELESS) return 4;
    if (format < R8_TYPELESS) return 2;
    if (format < BC1_TYPELESS) return 1;
    // BC1 and BC4 pack a block into 8 bytes, the others into 16. A BC1 level of 256 x 256 has 64 x
    // 64 blocks and takes 32768 bytes.
    const bool halfBlock = format < BC2_TYPELESS || (format >= BC4_TYPELESS && format < BC5_TYPELESS);
    return halfBlock ? 8 : 16;
}

enum class RenderTextureDimension : uint32_t { UNKNOWN, TEXTURE_1D, TEXTURE_2D, TEXTURE_3D };
enum class RenderTextureViewDimension : uint32_t { UNKNOWN, TEXTURE_1D, TEXTURE_2D, TEXTURE_3D };
enum class RenderTextureArrangement : uint32_t { UNKNOWN, ROW_MAJOR };
// The processor writes to UPLOAD and reads from READBACK, as readTexture does; DEFAULT is the
// GPU's own memory.
enum class RenderHeapType : uint32_t { UNKNOWN, DEFAULT, UPLOAD, READBACK };
enum class RenderCommandListType : uint32_t { UNKNOWN, DIRECT, COMPUTE, COPY };

// What a texture is about to be used for. A barrier brings it there before the use, and a
// descriptor names the layout in which the shader will find it.
enum class RenderTextureLayout : uint32_t {
    UNKNOWN,
    GENERAL,
    SHADER_READ,
    COLOR_WRITE,
    DEPTH_WRITE,
    DEPTH_READ,
    COPY_SOURCE,
    COPY_DEST,
    RESOLVE_SOURCE,
    RESOLVE_DEST,
    PRESENT,
};

// Formatted buffers convert their elements by a format, structured ones are divided by a stride,
// and byte-address ones are raw. The first two match the optional views that setBuffer takes.
enum class RenderDescriptorRangeType : uint32_t {
    UNKNOWN,
    CONSTANT_BUFFER,
    FORMATTED_BUFFER,
    READ_WRITE_FORMATTED_BUFFER,
    TEXTURE,
    READ_WRITE_TEXTURE,
    SAMPLER,
    STRUCTURED_BUFFER,
    READ_WRITE_STRUCTURED_BUFFER,
    BYTE_ADDRESS_BUFFER,
    READ_WRITE_BYTE_ADDRESS_BUFFER,
    ACCELERATION_STRUCTURE,
};

// IDENTITY comes first, so a mapping left at zero keeps every channel where it is.
enum class RenderSwizzle : uint8_t { IDENTITY, ZERO, ONE, R, G, B, A };
enum class RenderFilter : uint32_t { UNKNOWN, NEAREST, LINEAR };
enum class RenderMipmapMode : uint32_t { UNKNOWN, NEAREST, LINEAR };
enum class RenderTextureAddressMode : uint32_t { UNKNOWN, WRAP, MIRROR, CLAMP, BORDER, MIRROR_ONCE };
enum class RenderBorderColor : uint32_t { UNKNOWN, TRANSPARENT_BLACK, OPAQUE_BLACK, OPAQUE_WHITE };

enum class RenderComparisonFunction : uint32_t {
    UNKNOWN,
    NEVER,
    LESS,
    EQUAL,
    LESS_EQUAL,
    GREATER,
    NOT_EQUAL,
    GREATER_EQUAL,
    ALWAYS,
};

// Single values, not bits, so they cannot be combined: GEOMETRY is 3 and PIXEL 4. Stages that have
// to be combined use RenderShaderStageFlags.
enum class RenderShaderVisibility : uint32_t { ALL, VERTEX = 2, GEOMETRY, PIXEL };

// The SRC1 factors take the pixel shader's second output instead of a constant or the target.
enum class RenderBlend : uint32_t {
    UNKNOWN,
    ZERO,
    ONE,
    SRC_COLOR,
    INV_SRC_COLOR,
    SRC_ALPHA,
    INV_SRC_ALPHA,
    DEST_ALPHA,
    INV_DEST_ALPHA,
    DEST_COLOR,
    INV_DEST_COLOR,
    SRC_ALPHA_SAT,
    BLEND_FACTOR,
    INV_BLEND_FACTOR,
    SRC1_COLOR,
    INV_SRC1_COLOR,
    SRC1_ALPHA,
    INV_SRC1_ALPHA,
};

// SUBTRACT takes the destination from the source, REV_SUBTRACT the source from the destination.
// MIN and MAX ignore the factors.
enum class RenderBlendOperation : uint32_t { UNKNOWN, ADD, SUBTRACT, REV_SUBTRACT, MIN, MAX };

// Works on the bits of source and destination. The REVERSE forms invert the destination, the
// INVERTED ones the source: AND_REVERSE is source and not destination.
enum class RenderLogicOperation : uint32_t {
    UNKNOWN,
    CLEAR,
    SET,
    COPY,
    COPY_INVERTED,
    NOOP,
    INVERT,
    AND,
    NAND,
    OR,
    NOR,
    XOR,
    EQUIV,
    AND_REVERSE,
    AND_INVERTED,
    OR_REVERSE,
    OR_INVERTED,
};

enum class RenderCullMode : uint32_t { UNKNOWN, NONE, FRONT, BACK };
// Six vertices make two triangles as a list, but four as a strip or a fan.
enum class RenderPrimitiveTopology : uint32_t {
    UNKNOWN,
    POINT_LIST,
    LINE_LIST,
    TRIANGLE_LIST,
    TRIANGLE_STRIP,
    TRIANGLE_FAN
};
enum class RenderInputSlotClassification : uint32_t { UNKNOWN, PER_VERTEX_DATA, PER_INSTANCE_DATA };
// Tells which half of a RenderTextureCopyLocation counts.
enum class RenderTextureCopyType : uint32_t { UNKNOWN, SUBRESOURCE, PLACED_FOOTPRINT };
enum class RenderAccelerationStructureType : uint32_t { UNKNOWN, TOP_LEVEL, BOTTOM_LEVEL };
enum class RenderShaderFormat : uint32_t { UNKNOWN, DXIL, SPIRV };

enum class RenderRaytracingShaderType : uint32_t {
    UNKNOWN,
    RAYGEN,
    MISS,
    CLOSEST_HIT,
    ANY_HIT,
    INTERSECTION,
    CALLABLE,
};

// Bits, to be joined with the operators below. A buffer that shaders write to through either API
// needs both STORAGE and UNORDERED_ACCESS.
enum class RenderBufferFlags : uint32_t {
    NONE = 0,
    VERTEX = 0x1,
    INDEX = 0x2,
    STORAGE = 0x4, // written by shaders through Vulkan
    CONSTANT = 0x8,
    FORMATTED = 0x10,
    ACCELERATION_STRUCTURE = 0x20,
    ACCELERATION_STRUCTURE_INPUT = 0x40,
    ACCELERATION_STRUCTURE_SCRATCH = 0x80,
    SHADER_BINDING_TABLE = 0x100,
    UNORDERED_ACCESS = 0x200, // written by shaders through Direct3D 12
};

// As with buffers, STORAGE and UNORDERED_ACCESS are separate bits, one for each API.
enum class RenderTextureFlags : uint32_t {
    NONE = 0,
    RENDER_TARGET = 0x1,
    DEPTH_TARGET = 0x2,
    STORAGE = 0x4,          // written by shaders through Vulkan
    UNORDERED_ACCESS = 0x8, // written by shaders through Direct3D 12
};

enum class RenderBarrierStages : uint32_t { NONE = 0, GRAPHICS = 0x1, COMPUTE = 0x2, COPY = 0x4 };
enum class RenderBufferAccess : uint32_t { NONE = 0, READ = 0x1, WRITE = 0x2 };

enum class RenderShaderStageFlags : uint32_t {
    NONE = 0,
    VERTEX = 0x1,
    GEOMETRY = 0x2,
    PIXEL = 0x4,
    COMPUTE = 0x8,
    RAYGEN = 0x10,
    ANY_HIT = 0x20,
    CLOSEST_HIT = 0x40,
    MISS = 0x80,
    INTERSECTION = 0x100,
    CALLABLE = 0x200,
};

// Each bit has the value of its count, so a sample count of 8 can be cast and tested against the
// set as COUNT_8.
enum class RenderSampleCounts : uint32_t {
    NONE = 0,
    COUNT_1 = 0x1,
    COUNT_2 = 0x2,
    COUNT_4 = 0x4,
    COUNT_8 = 0x8,
    COUNT_16 = 0x10,
    COUNT_32 = 0x20,
    COUNT_64 = 0x40,
};

// Keeps the operators below away from enumerations whose values are not bits. A new set has to be
// listed here, and needs a NONE of value 0 for hasAny.
template <class T>
concept RenderBitSet = std::same_as<T, RenderBufferFlags> || std::same_as<T, RenderTextureFlags> ||
    std::same_as<T, RenderBarrierStages> || std::same_as<T, RenderBufferAccess> ||
    std::same_as<T, RenderShaderStageFlags> || std::same_as<T, RenderSampleCounts>;

template <RenderBitSet T> constexpr T operator|(T a, T b) { return T(uint32_t(a) | uint32_t(b)); }
template <RenderBitSet T> constexpr T operator&(T a, T b) { return T(uint32_t(a) & uint32_t(b)); }
template <RenderBitSet T> constexpr T& operator|=(T& a, T b) { return a = a | b; }

/// Whether the set holds at least one of the bits.
template <RenderBitSet T> constexpr bool hasAny(T set, T bits) { return (set & bits) != T::NONE; }

// Stands for an address inside a buffer. It does not keep the buffer alive.
struct RenderBufferReference {
    const RenderBuffer* ref = nullptr;
    uint64_t offset = 0; // bytes
};

// A default range is empty, which differs from the null pointer that stands for the whole buffer.
struct RenderRange {
    uint64_t begin = 0;
    uint64_t end = 0;
};

struct RenderBufferStructuredView {
    uint32_t structureByteStride = 0;
    // Counted in structures, not bytes: with a stride of 32, element 4 starts at byte 128.
    uint32_t firstElement = 0;
};

struct RenderColor {
    float r = 0;
    float g = 0;
    float b = 0;
    float a = 0;
};

struct RenderViewport {
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;
    float minDepth = 0;
    float maxDepth = 1;

    // Compares the floats exactly, without tolerance.
    bool operator==(const RenderViewport&) const = default;
};

// Edges rather than a size: the width is right minus left.
struct RenderRect {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;

    bool operator==(const RenderRect&) const = default;
};

struct RenderBox {
    uint32_t left = 0;
    uint32_t top = 0;
    uint32_t front = 0;
    uint32_t right = 0;
    uint32_t bottom = 0;
    // One slice, which suits flat textures. Right and bottom start at 0, so a box is empty until
    // they are set.
    uint32_t back = 1;
};

struct RenderBufferBarrier {
    RenderBuffer* buffer = nullptr;
    RenderBufferAccess accessBits = RenderBufferAccess::NONE;
};

// Names only the layout to reach. The one before is not passed, so the implementation has to keep
// track of it.
struct RenderTextureBarrier {
    RenderTexture* texture = nullptr;
    RenderTextureLayout layout = RenderTextureLayout::UNKNOWN;
};

struct RenderIndexBufferView {
    RenderBufferReference buffer;
    // 36 indices of R16_UINT take 72 bytes, of R32_UINT 144.
    uint32_t size = 0;                           // bytes
    RenderFormat format = RenderFormat::UNKNOWN; // R32_UINT or R16_UINT
};

// Has no stride; that comes from the input slot passed along with the view.
struct RenderVertexBufferView {
    RenderBufferReference buffer;
    uint32_t size = 0; // bytes
};

struct RenderInputSlot {
    uint32_t index = 0;
    uint32_t stride = 0; // bytes
    // Per-instance data moves on once for each instance instead of each vertex.
    RenderInputSlotClassification classification = RenderInputSlotClassification::PER_VERTEX_DATA;
};

// Direct3D finds a shader's input by semantic name and index, Vulkan by location, so all three are
// needed to serve both.
struct RenderInputElement {
    const char* semanticName = nullptr;
    uint32_t semanticIndex = 0;
    uint32_t location = 0;
    RenderFormat format = RenderFormat::UNKNOWN;
    // Refers to RenderInputSlot::index.
    uint32_t slotIndex = 0;
    uint32_t alignedByteOffset = 0;
};

struct RenderSpecConstant {
    uint32_t index = 0;
    // The raw 32 bits, so a float constant has to be passed as its bit pattern.
    uint32_t value = 0;
};

// The calls that set constants take a range by its place in the layout and a bare pointer without
// a size, so the data must be at least as long as the range.
struct RenderPushConstantRange {
    uint32_t binding = 0;
    uint32_t set = 0;
    uint32_t offset = 0;
    uint32_t size = 0; // bytes
    RenderShaderStageFlags stageFlags = RenderShaderStageFlags::NONE;
};

/// In sixteenths of a pixel from its centre, -8 to 7.
struct RenderMultisamplingLocation {
    // 4 lies a quarter of a pixel right of the centre, and -8 on the left edge.
    int8_t x = 0;
    int8_t y = 0;
};

struct RenderMultisampling {
    uint32_t sampleCount = 1;
    // One for each sample, so entries from sampleCount on mean nothing.
    RenderMultisamplingLocation sampleLocations[16];
    bool sampleLocationsEnabled = false;
};

// Comes from RenderPipeline::getProgram and goes into the groups of a shader binding table.
struct RenderPipelineProgram {
    uint32_t programIndex = 0;
};

struct RenderClearValue {
    RenderFormat format = RenderFormat::UNKNOWN;
    RenderColor color; // of colour formats
    float depth = 0;   // of depth formats
    uint8_t stencil = 0;
};

struct RenderTextureDesc {
    RenderTextureDimension dimension = RenderTextureDimension::TEXTURE_2D;
    uint32_t width = 0;
    uint32_t height = 0;
    uint16_t depth = 1;
    uint16_t mipLevels = 1;
    RenderMultisampling multisampling;
    RenderFormat format = RenderFormat::UNKNOWN;
    RenderTextureArrangement textureArrangement = RenderTextureArrangement::UNKNOWN;
    // Direct3D 12 clears fastest to this value, and accepts one only for render and depth targets.
    // It is borrowed, so it must live until the texture is created.
    const RenderClearValue* optimizedClearValue = nullptr;
    RenderTextureFlags flags = RenderTextureFlags::NONE;
    bool committed = false; // in memory of its own
};

struct RenderBufferDesc {
    uint64_t size = 0;
    RenderHeapType heapType = RenderHeapType::DEFAULT;
    RenderBufferFlags flags = RenderBufferFlags::NONE;
    bool committed = false; // in memory of its own
};

struct RenderPoolDesc {
    RenderHeapType heapType = RenderHeapType::DEFAULT;
    uint32_t minBlockCount = 0;
    uint32_t maxBlockCount = 0; // 0: as many as it takes
    bool useLinearAlgorithm = false;
    bool allowOnlyBuffers = false;
};

struct RenderComponentMapping {
    RenderSwizzle r = RenderSwizzle::IDENTITY;
    RenderSwizzle g = RenderSwizzle::IDENTITY;
    RenderSwizzle b = RenderSwizzle::IDENTITY;
    RenderSwizzle a = RenderSwizzle::IDENTITY;
};

struct RenderTextureViewDesc {
    // May differ from the texture's own, as when depth in D32_FLOAT is read as R32_FLOAT.
    RenderFormat format = RenderFormat::UNKNOWN;
    RenderTextureViewDimension dimension = RenderTextureViewDimension::TEXTURE_2D;
    uint32_t mipLevels = 1;
    // The first level seen, from which mipLevels counts: slice 2 with 3 levels shows levels 2, 3
    // and 4.
    uint32_t mipSlice = 0;
    RenderComponentMapping componentMapping;
};

// The structure lives in a buffer that the caller provides, large enough for the size that the
// build info tells.
struct RenderAccelerationStructureDesc {
    RenderAccelerationStructureType type = RenderAccelerationStructureType::UNKNOWN;
    RenderBufferReference buffer; // where it lives
    uint64_t size = 0;
};

struct RenderSamplerDesc {
    RenderFilter minFilter = RenderFilter::LINEAR;
    RenderFilter magFilter = RenderFilter::LINEAR;
    RenderMipmapMode mipmapMode = RenderMipmapMode::LINEAR;
    RenderTextureAddressMode addressU = RenderTextureAddressMode::WRAP;
    RenderTextureAddressMode addressV = RenderTextureAddressMode::WRAP;
    RenderTextureAddressMode addressW = RenderTextureAddressMode::WRAP;
    float mipLODBias = 0;
    // Counts only with anisotropyEnabled, just as comparisonFunc does with comparisonEnabled.
    uint32_t maxAnisotropy = 16;
    bool anisotropyEnabled = false;
    RenderComparisonFunction comparisonFunc = RenderComparisonFunction::NEVER;
    bool comparisonEnabled = false;
    RenderBorderColor borderColor = RenderBorderColor::TRANSPARENT_BLACK;
    float minLOD = 0;
    // Sets no limit, so the smallest level of the texture can be reached.
    float maxLOD = FLT_MAX;
    RenderShaderVisibility shaderVisibility = RenderShaderVisibility::ALL; // when the sampler belongs to a layout
};

// Descriptor indices run on from range to range: after a range of 3, the first descriptor of the
// next one has index 3, whatever its binding.
struct RenderDescriptorRange {
    RenderDescriptorRangeType type = RenderDescriptorRangeType::UNKNOWN;
    uint32_t count = 1;
    uint32_t binding = 0;
    // Points to an array of pointers. Such samplers become part of the layout, and null leaves
    // them to be set in the descriptor set.
    const RenderSampler* const* immutableSampler = nullptr; // as many as the range counts
};

struct RenderDescriptorSetDesc {
    const RenderDescriptorRange* descriptorRanges = nullptr;
    uint32_t descriptorRangesCount = 0;
    bool lastRangeIsBoundless = false;
    // Takes the place of a fixed count for the last range, and matters only when that one is
    // boundless.
    uint32_t boundlessRangeSize = 0;
    RenderShaderStageFlags stageFlags = RenderShaderStageFlags::NONE; // that read the set; NONE stands for all
};

// The order of both arrays matters: command lists name push constants and descriptor sets by their
// index here.
struct RenderPipelineLayoutDesc {
    const RenderPushConstantRange* pushConstantRanges = nullptr;
    uint32_t pushConstantRangesCount = 0;
    const RenderDescriptorSetDesc* descriptorSetDescs = nullptr;
    uint32_t descriptorSetDescsCount = 0;
    bool isLocal = false; // a ray-tracing local layout
    bool allowInputLayout = false;
};

struct RenderFramebufferDesc {
    // Their order gives the attachment index that clearColor takes.
    RenderTexture* const* colorAttachments = nullptr;
    uint32_t colorAttachmentsCount = 0;
    RenderTexture* depthAttachment = nullptr;
    // Lets depth be tested while shaders read the same texture; nothing can write to it then.
    bool depthAttachmentReadOnly = false;
};

// One end of a copy, either a texture's subresource or texels laid out in a buffer. The two
// functions below fill in the half that belongs to the type and leave the other at its defaults.
struct RenderTextureCopyLocation {
    const RenderTexture* texture = nullptr;
    const RenderBuffer* buffer = nullptr;
    RenderTextureCopyType type = RenderTextureCopyType::UNKNOWN;

    uint32_t subresourceIndex = 0; // of the texture

    /// How the texels lie in the buffer.
    RenderFormat format = RenderFormat::UNKNOWN;
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t depth = 0;
    // At least the width, and more where rows are padded: readTexture uses 128 for 100 texels of 4
    // bytes.
    uint32_t rowWidth = 0; // texels from one row to the next
    uint64_t offset = 0;   // bytes

    static RenderTextureCopyLocation subresource(const RenderTexture* texture, uint32_t index = 0) {
        return {.texture = texture, .type = RenderTextureCopyType::SUBRESOURCE, .subresourceIndex = index};
    }

    // The row width is in texels but the offset in bytes.
    static RenderTextureCopyLocation placedFootprint(const RenderBuffer* buffer, RenderFormat format, uint32_t width,
                                                     uint32_t height, uint32_t depth, uint32_t rowWidth,
                                                     uint64_t offset = 0) {
        return {.buffer = buffer,
                .type = RenderTextureCopyType::PLACED_FOOTPRINT,
                .format = format,
                .width = width,
                .height = height,
                .depth = depth,
                .rowWidth = rowWidth,
                .offset = offset};
    }
};

// The result is source times srcBlend, joined by blendOp with destination times dstBlend.
// SRC_ALPHA with INV_SRC_ALPHA at an alpha of 0.25 gives a quarter of the source and three
// quarters of the target. The defaults keep the source unchanged.
struct RenderBlendDesc {
    bool blendEnabled = false;
    RenderBlend srcBlend = RenderBlend::ONE;
    RenderBlend dstBlend = RenderBlend::ZERO;
    RenderBlendOperation blendOp = RenderBlendOperation::ADD;
    RenderBlend srcBlendAlpha = RenderBlend::ONE;
    RenderBlend dstBlendAlpha = RenderBlend::ZERO;
    RenderBlendOperation blendOpAlpha = RenderBlendOperation::ADD;
    // 7, for example, writes the colour and keeps the target's alpha.
    uint8_t renderTargetWriteMask = 0xF; // 1 red, 2 green, 4 blue, 8 alpha
};

struct RenderComputePipelineDesc {
    const RenderPipelineLayout* pipelineLayout = nullptr;
    const RenderShader* computeShader = nullptr;
    const RenderSpecConstant* specConstants = nullptr;
    uint32_t specConstantsCount = 0;
    uint32_t threadGroupSizeX = 0;
    uint32_t threadGroupSizeY = 0;
    uint32_t threadGroupSizeZ = 0;
};

struct RenderGraphicsPipelineDesc {
    static constexpr uint32_t maxRenderTargets = 8;

    const RenderPipelineLayout* pipelineLayout = nullptr;
    const RenderShader* vertexShader = nullptr;
    const RenderShader* geometryShader = nullptr;
    const RenderShader* pixelShader = nullptr;
    // With NEVER no pixel passes, so enabling depth alone draws nothing; the function has to be
    // chosen as well.
    RenderComparisonFunction depthFunction = RenderComparisonFunction::NEVER;
    // The sample count has to match that of the attachments drawn to.
    RenderMultisampling multisampling;
    RenderPrimitiveTopology primitiveTopology = RenderPrimitiveTopology::TRIANGLE_LIST;
    RenderCullMode cullMode = RenderCullMode::NONE;
    // Only the first renderTargetCount entries count, here and in the blend descriptions.
    RenderFormat renderTargetFormat[maxRenderTargets] = {};
    RenderBlendDesc renderTargetBlend[maxRenderTargets];
    uint32_t renderTargetCount = 0;
    RenderLogicOperation logicOp = RenderLogicOperation::NOOP;
    RenderFormat depthTargetFormat = RenderFormat::UNKNOWN;
    // Input elements refer to these slots by index, and several elements can share one.
    const RenderInputSlot* inputSlots = nullptr;
    uint32_t inputSlotsCount = 0;
    const RenderInputElement* inputElements = nullptr;
    uint32_t inputElementsCount = 0;
    const RenderSpecConstant* specConstants = nullptr;
    uint32_t specConstantsCount = 0;
    bool depthClipEnabled = false;
    bool depthEnabled = false;
    bool depthWriteEnabled = false;
    bool logicOpEnabled = false;
    bool alphaToCoverageEnabled = false;
};

struct RenderRaytracingPipelineLibrarySymbol {
    const char* importName = nullptr;
    RenderRaytracingShaderType type = RenderRaytracingShaderType::UNKNOWN;
    // A name of its own lets one shader be exported several times, for example with different
    // specialisation constants.
    const char* exportName = nullptr; // null: the import name
    const RenderSpecConstant* specConstants = nullptr;
    uint32_t specConstantsCount = 0;
};

struct RenderRaytracingPipelineLibrary {
    const RenderShader* shader = nullptr;
    const RenderRaytracingPipelineLibrarySymbol* symbols = nullptr;
    uint32_t symbolsCount = 0;
};

// The shaders that act together when a ray meets geometry. Triangles need no intersection shader,
// since the hardware tests them.
struct RenderRaytracingPipelineHitGroup {
    const char* hitGroupName = nullptr;
    const char* closestHitName = nullptr;
    const char* anyHitName = nullptr;
    const char* intersectionName = nullptr;
};

struct RenderRaytracingPipelineDesc {
    const RenderRaytracingPipelineLibrary* libraries = nullptr;
    uint32_t librariesCount = 0;
    const RenderRaytracingPipelineHitGroup* hitGroups = nullptr;
    uint32_t hitGroupsCount = 0;
    const RenderPipelineLayout* pipelineLayout = nullptr;
    uint32_t maxPayloadSize = 0;
    // Bytes; the built-in barycentrics of triangles take 8, as two floats.
    uint32_t maxAttributeSize = 0;
    // 1 lets the ray-generation shader trace, but no shader that such a ray calls.
    uint32_t maxRecursionDepth = 1;
    // The later pipeline is then made by passing this one as previousPipeline.
    bool stateUpdateEnabled = false; // more can be added to the pipeline later
};

struct RenderBottomLevelASMesh {
    RenderBufferReference indexBuffer;
    RenderBufferReference vertexBuffer;
    RenderFormat indexFormat = RenderFormat::UNKNOWN;
    RenderFormat vertexFormat = RenderFormat::UNKNOWN;
    uint32_t indexCount = 0;
    uint32_t vertexCount = 0;
    uint32_t vertexStride = 0;
    // Rays call no any-hit shader for opaque geometry, unless their flags say otherwise.
    bool isOpaque = false;
};

struct RenderTopLevelASInstance {
    RenderBufferReference bottomLevelAS;
    uint32_t instanceID = 0;                          // 24 bits
    // A ray skips the instance when this shares no bit with the mask of the ray; 0xFF is met by
    // every ray whose mask is not zero.
    uint32_t instanceMask = 0xFF;                     // 8 bits
    // Added to the index of the hit group, so that instances of one mesh can use different
    // shaders.
    uint32_t instanceContributionToHitGroupIndex = 0; // 24 bits
    uint32_t flags = 0;                               // 8 bits
    // Three rows of four, with the translation in the last column; the default leaves the instance
    // in place.
    float transform[3][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
};

// Filled by setBottomLevelASBuildInfo. The caller then makes buffers of the two sizes, one for
// scratch and one for the structure, and passes the record on to buildBottomLevelAS.
struct RenderBottomLevelASBuildInfo {
    uint32_t meshCount = 0;
    uint32_t primitiveCount = 0;
    bool preferFastBuild = false;
    bool preferFastTrace = false;
    uint64_t scratchSize = 0;
    uint64_t accelerationStructureSize = 0;
    std::vector<uint8_t> buildData; // geometry as the graphics API wants it
};

// Goes the same way as the bottom level, except that the instance data must first be uploaded to a
// buffer, which buildTopLevelAS takes as well.
struct RenderTopLevelASBuildInfo {
    std::vector<uint8_t> instancesBufferData; // to be uploaded by the caller
    uint32_t instanceCount = 0;
    bool preferFastBuild = false;
    bool preferFastTrace = false;
    uint64_t scratchSize = 0;
    uint64_t accelerationStructureSize = 0;
};

// Where one kind of shader lies in the binding table. The offset counts from the start of the
// table, and the stride leads from one record to the next.
struct RenderShaderBindingGroupInfo {
    uint64_t offset = 0;
    uint64_t size = 0;
    uint32_t stride = 0;
    uint32_t startIndex = 0;
};

struct RenderShaderBindingGroupsInfo {
    RenderShaderBindingGroupInfo rayGen;
    RenderShaderBindingGroupInfo miss;
    RenderShaderBindingGroupInfo hitGroup;
    RenderShaderBindingGroupInfo callable;
};

// The caller uploads the bytes and passes that buffer together with the groups to traceRays.
struct RenderShaderBindingTableInfo {
    std::vector<uint8_t> tableBufferData; // to be uploaded by the caller
    RenderShaderBindingGroupsInfo groups;
};

// Each program gets a record in the table, in the order given here.
struct RenderShaderBindingGroup {
    const RenderPipelineProgram* pipelinePrograms = nullptr;
    uint32_t pipelineProgramsCount = 0;
};

struct RenderShaderBindingGroups {
    RenderShaderBindingGroup rayGen;
    RenderShaderBindingGroup miss;
    RenderShaderBindingGroup hitGroup;
    RenderShaderBindingGroup callable;
};

struct RenderInterfaceCapabilities {
    // Tells which compiled form of the shaders has to be given to createShader.
    RenderShaderFormat shaderFormat = RenderShaderFormat::UNKNOWN;
};

// Everything starts as missing, so a feature counts as absent until the device reports it.
struct RenderDeviceCapabilities {
    bool raytracing = false;
    bool raytracingStateUpdate = false;
    bool sampleLocations = false;
    bool descriptorIndexing = false; // shaders can choose among thousands of textures
    bool scalarBlockLayout = false;
    bool presentWait = false;
    bool displayTiming = false;
    uint64_t maxTextureSize = 0;
    bool preferHDR = false; // enough video memory for high-precision colour
};

struct RenderDeviceDescription {
    std::string name = "Unknown";
    uint32_t vendor = 0;
    uint64_t driverVersion = 0;
    uint64_t dedicatedVideoMemory = 0;
    bool isProcessor = false; // that does a GPU's work
};

} // namespace Ulvo

/*
 * Translates the render interface's enums, resource states and texts into those of Direct3D 12.
 * Formats go through a table indexed by the enum's value, comparison functions by a plain cast,
 * and the rest by switches and checks. Values without a counterpart turn into a harmless default
 * or into -1, which Direct3D refuses. The state functions look only at their arguments, so the
 * caller has to remember which state a resource is in.
 */
#include "renderer/gpu/d3d12/d3d12_conversions.hpp"

#include "platform/text.hpp"

#include <iterator>

namespace Ulvo {

// A format's value in RenderFormat is its index here, so both lists have to keep the same order. A
// format added to one has to be added at the same place in the other.
static constexpr DXGI_FORMAT formats[] = {
    DXGI_FORMAT_UNKNOWN,

    DXGI_FORMAT_R32G32B32A32_TYPELESS,
    DXGI_FORMAT_R32G32B32A32_FLOAT,
    DXGI_FORMAT_R32G32B32A32_UINT,
    DXGI_FORMAT_R32G32B32A32_SINT,

    DXGI_FORMAT_R32G32B32_TYPELESS,
    DXGI_FORMAT_R32G32B32_FLOAT,
    DXGI_FORMAT_R32G32B32_UINT,
    DXGI_FORMAT_R32G32B32_SINT,

    DXGI_FORMAT_R16G16B16A16_TYPELESS,
    DXGI_FORMAT_R16G16B16A16_FLOAT,
    DXGI_FORMAT_R16G16B16A16_UNORM,
    DXGI_FORMAT_R16G16B16A16_UINT,
    DXGI_FORMAT_R16G16B16A16_SNORM,
    DXGI_FORMAT_R16G16B16A16_SINT,

    DXGI_FORMAT_R32G32_TYPELESS,
    DXGI_FORMAT_R32G32_FLOAT,
    DXGI_FORMAT_R32G32_UINT,
    DXGI_FORMAT_R32G32_SINT,

    DXGI_FORMAT_R8G8B8A8_TYPELESS,
    DXGI_FORMAT_R8G8B8A8_UNORM,
    DXGI_FORMAT_R8G8B8A8_UINT,
    DXGI_FORMAT_R8G8B8A8_SNORM,
    DXGI_FORMAT_R8G8B8A8_SINT,

    DXGI_FORMAT_B8G8R8A8_UNORM,

    DXGI_FORMAT_R16G16_TYPELESS,
    DXGI_FORMAT_R16G16_FLOAT,
    DXGI_FORMAT_R16G16_UNORM,
    DXGI_FORMAT_R16G16_UINT,
    DXGI_FORMAT_R16G16_SNORM,
    DXGI_FORMAT_R16G16_SINT,

    DXGI_FORMAT_R32_TYPELESS,
    DXGI_FORMAT_D32_FLOAT,
    DXGI_FORMAT_R32_FLOAT,
    DXGI_FORMAT_R32_UINT,
    DXGI_FORMAT_R32_SINT,

    DXGI_FORMAT_R8G8_TYPELESS,
    DXGI_FORMAT_R8G8_UNORM,
    DXGI_FORMAT_R8G8_UINT,
    DXGI_FORMAT_R8G8_SNORM,
    DXGI_FORMAT_R8G8_SINT,

    DXGI_FORMAT_R16_TYPELESS,
    DXGI_FORMAT_R16_FLOAT,
    DXGI_FORMAT_D16_UNORM,
    DXGI_FORMAT_R16_UNORM,
    DXGI_FORMAT_R16_UINT,
    DXGI_FORMAT_R16_SNORM,
    DXGI_FORMAT_R16_SINT,

    DXGI_FORMAT_R8_TYPELESS,
    DXGI_FORMAT_R8_UNORM,
    DXGI_FORMAT_R8_UINT,
    DXGI_FORMAT_R8_SNORM,
    DXGI_FORMAT_R8_SINT,

    DXGI_FORMAT_BC1_TYPELESS,
    DXGI_FORMAT_BC1_UNORM,
    DXGI_FORMAT_BC1_UNORM_SRGB,

    DXGI_FORMAT_BC2_TYPELESS,
    DXGI_FORMAT_BC2_UNORM,
    DXGI_FORMAT_BC2_UNORM_SRGB,

    DXGI_FORMAT_BC3_TYPELESS,
    DXGI_FORMAT_BC3_UNORM,
    DXGI_FORMAT_BC3_UNORM_SRGB,

    DXGI_FORMAT_BC4_TYPELESS,
    DXGI_FORMAT_BC4_UNORM,
    DXGI_FORMAT_BC4_SNORM,

    DXGI_FORMAT_BC5_TYPELESS,
    DXGI_FORMAT_BC5_UNORM,
    DXGI_FORMAT_BC5_SNORM,

    DXGI_FORMAT_BC6H_TYPELESS,
    DXGI_FORMAT_BC6H_UF16,
    DXGI_FORMAT_BC6H_SF16,

    DXGI_FORMAT_BC7_TYPELESS,
    DXGI_FORMAT_BC7_UNORM,
    DXGI_FORMAT_BC7_UNORM_SRGB,
};
// Notices when an entry is missing or left over, but not when two are swapped.
static_assert(std::size(formats) == size_t(RenderFormat::BC7_UNORM_SRGB) + 1);

DXGI_FORMAT formatToD3D12(RenderFormat format) {
    // The bound is checked first, so a value past the last format never reads beyond the table.
    return size_t(format) < std::size(formats) ? formats[size_t(format)] : DXGI_FORMAT(-1); // which is refused
}

// Shaders can't read through a depth format, so a view for reading takes the single-channel color
// format of the same width and kind. Other formats stay as they are.
DXGI_FORMAT readFormatToD3D12(RenderFormat format) {
    switch (format) {
    case RenderFormat::D32_FLOAT: return DXGI_FORMAT_R32_FLOAT;
    case RenderFormat::D16_UNORM: return DXGI_FORMAT_R16_UNORM;
    default: return formatToD3D12(format);
    }
}

D3D12_COMPARISON_FUNC comparisonToD3D12(RenderComparisonFunction function) {
    // Both enums count the functions in the same order, so a cast is enough. Checking the two ends
    // notices a shift.
    static_assert(int(RenderComparisonFunction::NEVER) == D3D12_COMPARISON_FUNC_NEVER &&
                  int(RenderComparisonFunction::ALWAYS) == D3D12_COMPARISON_FUNC_ALWAYS);
    // Direct3D has no valid function for the unknown one, so it becomes the one that lets nothing
    // pass.
    return function == RenderComparisonFunction::UNKNOWN ? D3D12_COMPARISON_FUNC_NEVER
                                                         : D3D12_COMPARISON_FUNC(function);
}

D3D12_HEAP_TYPE heapTypeToD3D12(RenderHeapType type) {
    switch (type) {
    case RenderHeapType::UPLOAD: return D3D12_HEAP_TYPE_UPLOAD;
    case RenderHeapType::READBACK: return D3D12_HEAP_TYPE_READBACK;
    // Whatever the processor doesn't map lies in the GPU's own heap.
    default: return D3D12_HEAP_TYPE_DEFAULT;
    }
}

D3D12_COMMAND_LIST_TYPE commandListTypeToD3D12(RenderCommandListType type) {
    switch (type) {
    case RenderCommandListType::DIRECT: return D3D12_COMMAND_LIST_TYPE_DIRECT;
    case RenderCommandListType::COMPUTE: return D3D12_COMMAND_LIST_TYPE_COMPUTE;
    case RenderCommandListType::COPY: return D3D12_COMMAND_LIST_TYPE_COPY;
    // No list type has this value, so creating an allocator or a list with it fails.
    default: return D3D12_COMMAND_LIST_TYPE(-1);
    }
}

// Direct3D tells reads by pixel shaders from those by all other shaders. A resource that both may
// read needs both bits.
static constexpr auto anyShader =
    D3D12_RESOURCE_STATE_PIXEL_SHADER_RESOURCE | D3D12_RESOURCE_STATE_NON_PIXEL_SHADER_RESOURCE;

// The order of the checks matters: heap and acceleration structure come first, as they fix the
// state whatever the access is. Then come copies, writes and reads.
D3D12_RESOURCE_STATES bufferStates(RenderBarrierStages stages, RenderBufferAccess access,
                                   const RenderBufferDesc& desc) {
    // What the processor sees stays in one state for good.
    if (desc.heapType == RenderHeapType::UPLOAD) return D3D12_RESOURCE_STATE_GENERIC_READ;
    if (desc.heapType == RenderHeapType::READBACK) return D3D12_RESOURCE_STATE_COPY_DEST;

    using enum RenderBufferFlags;
    const bool onlyReads = access == RenderBufferAccess::READ;
    // Direct3D lets such a buffer never leave this state, so it comes before the checks for copies
    // and writes.
    if (hasAny(desc.flags, ACCELERATION_STRUCTURE)) return D3D12_RESOURCE_STATE_RAYTRACING_ACCELERATION_STRUCTURE;
    // Copy states apply only if copying is the sole stage. With copy and compute together the
    // checks go on below.
    if (stages == RenderBarrierStages::COPY && access == RenderBufferAccess::WRITE)
        return D3D12_RESOURCE_STATE_COPY_DEST;
    if (stages == RenderBarrierStages::COPY && onlyReads) return D3D12_RESOURCE_STATE_COPY_SOURCE;
    // Reading and writing at once counts as writing: READ | WRITE by compute gives unordered
    // access if the buffer was made for it. Without that flag the state isn't allowed, and the
    // buffer ends up in the common one.
    if (hasAny(access, RenderBufferAccess::WRITE) && hasAny(desc.flags, UNORDERED_ACCESS))
        return D3D12_RESOURCE_STATE_UNORDERED_ACCESS;
    // The stages have to be exactly these two; graphics alone is told apart further by what the
    // buffer is for.
    if (onlyReads && stages == (RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE)) return anyShader;
    if (onlyReads && stages == RenderBarrierStages::GRAPHICS) {
        if (hasAny(desc.flags, VERTEX | CONSTANT)) return D3D12_RESOURCE_STATE_VERTEX_AND_CONSTANT_BUFFER;
        if (hasAny(desc.flags, INDEX)) return D3D12_RESOURCE_STATE_INDEX_BUFFER;
        return D3D12_RESOURCE_STATE_PIXEL_SHADER_RESOURCE;
    }
    // A read by compute alone ends up here, for example, and so does a buffer that was just
    // created with no access.
    return D3D12_RESOURCE_STATE_COMMON; // which the first use changes by itself
}

// The layout decides nearly everything; the stages matter only for SHADER_READ.
D3D12_RESOURCE_STATES textureStates(RenderBarrierStages stages, RenderTextureLayout layout, RenderTextureFlags flags) {
    switch (layout) {
    case RenderTextureLayout::GENERAL:
        // Direct3D allows the unordered access state only for textures created with that flag.
        return hasAny(flags, RenderTextureFlags::UNORDERED_ACCESS) ? D3D12_RESOURCE_STATE_UNORDERED_ACCESS
                                                                   : D3D12_RESOURCE_STATE_COMMON;
    case RenderTextureLayout::SHADER_READ:
        if (stages == RenderBarrierStages::GRAPHICS) return D3D12_RESOURCE_STATE_PIXEL_SHADER_RESOURCE;
        if (stages == RenderBarrierStages::COMPUTE) return D3D12_RESOURCE_STATE_NON_PIXEL_SHADER_RESOURCE;
        // Several stages, or others than these two, get the state that suits every shader.
        return anyShader;
    case RenderTextureLayout::COLOR_WRITE: return D3D12_RESOURCE_STATE_RENDER_TARGET;
    case RenderTextureLayout::DEPTH_WRITE: return D3D12_RESOURCE_STATE_DEPTH_WRITE;
    // With the shader bits added, a depth texture can be tested against and sampled at the same
    // time.
    case RenderTextureLayout::DEPTH_READ: return D3D12_RESOURCE_STATE_DEPTH_READ | anyShader;
    case RenderTextureLayout::COPY_SOURCE: return D3D12_RESOURCE_STATE_COPY_SOURCE;
    case RenderTextureLayout::COPY_DEST: return D3D12_RESOURCE_STATE_COPY_DEST;
    case RenderTextureLayout::RESOLVE_SOURCE: return D3D12_RESOURCE_STATE_RESOLVE_SOURCE;
    case RenderTextureLayout::RESOLVE_DEST: return D3D12_RESOURCE_STATE_RESOLVE_DEST;
    // Present and common are the same value in Direct3D, so this also serves textures that are
    // never shown.
    default: return D3D12_RESOURCE_STATE_PRESENT;
    }
}

std::wstring textToD3D12(std::string_view utf8) {
    // Text that can't be converted becomes empty instead of failing.
    const std::u16string text = platform::to_utf16(utf8).value_or(u"");
    // A wchar_t has 16 bits on Windows, so each UTF-16 unit is copied as it is and surrogate pairs
    // stay whole.
    return {text.begin(), text.end()};
}

std::string textFromD3D12(std::wstring_view text) {
    // The way back goes through UTF-16 units too, and text that can't be converted again becomes
    // empty.
    return platform::to_utf8(std::u16string(text.begin(), text.end())).value_or("");
}

} // namespace Ulvo

/// The interface's enumerations in Direct3D 12's words, where more than one kind of object needs them.
#pragma once

#include "renderer/gpu/d3d12/d3d12_headers.hpp"
#include "renderer/gpu/render_types.hpp"

#include <string>
#include <string_view>

namespace Ulvo {

DXGI_FORMAT formatToD3D12(RenderFormat format);
/// As shaders read it, and as copies see it: a depth format is no colour's.
DXGI_FORMAT readFormatToD3D12(RenderFormat format);
D3D12_COMPARISON_FUNC comparisonToD3D12(RenderComparisonFunction function);
D3D12_HEAP_TYPE heapTypeToD3D12(RenderHeapType type);
D3D12_COMMAND_LIST_TYPE commandListTypeToD3D12(RenderCommandListType type);

/// The state in which a resource serves these stages.
D3D12_RESOURCE_STATES bufferStates(RenderBarrierStages stages, RenderBufferAccess access, const RenderBufferDesc& desc);
D3D12_RESOURCE_STATES textureStates(RenderBarrierStages stages, RenderTextureLayout layout, RenderTextureFlags flags);

/// Text that isn't well-formed gives an empty one.
std::wstring textToD3D12(std::string_view utf8);
std::string textFromD3D12(std::wstring_view text);

} // namespace Ulvo

/*
 * Passes requests on to the buffer and texture classes, changing just the heap type of buffers.
 */
#include "renderer/gpu/d3d12/d3d12_pool.hpp"

#include "renderer/gpu/d3d12/d3d12_buffer.hpp"
#include "renderer/gpu/d3d12/d3d12_texture.hpp"

namespace Ulvo {

std::unique_ptr<RenderBuffer> D3D12Pool::createBuffer(const RenderBufferDesc& bufferDesc) {
    RenderBufferDesc pooled = bufferDesc;
    // The pool's heap type wins over the one in the buffer's own description.
    pooled.heapType = desc.heapType;
    return std::make_unique<D3D12Buffer>(device, pooled);
}

std::unique_ptr<RenderTexture> D3D12Pool::createTexture(const RenderTextureDesc& textureDesc) {
    return std::make_unique<D3D12Texture>(device, textureDesc);
}

} // namespace Ulvo

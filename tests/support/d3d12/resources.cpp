/*
 * Backs the test layer's Direct3D 12 resources with buffers and textures of the renderer's own
 * interface. A Resource fills a shared Contents, which makes views on request and keeps them for
 * as long as it lives. Buffers also get made-up GPU addresses, recorded in a map under one mutex,
 * so that findAddress can turn an address back into contents and an offset. Descriptors refer to
 * contents weakly, and assigning to one while recorded lists still wait on it is reported through
 * complain.
 */
#include "tests/support/d3d12/resources.hpp"

#include "renderer/gpu/d3d12/d3d12_conversions.hpp"
#include "renderer/gpu/vulkan/vulkan_buffer.hpp"
#include "renderer/gpu/vulkan/vulkan_interface.hpp"

#include <cstring>
#include <map>

namespace layer {

// Only reports: it returns normally, so the caller carries on with the operation it complained
// about.
void complain(const char* what) {
    if (vulkanValidationHandler) vulkanValidationHandler(what);
    else std::fprintf(stderr, "%s\n", what);
}

// Inverts formatToD3D12 by running it over the render formats once, on the first call. Where two
// of them give the same DXGI format, the later one wins. A DXGI format that none of them gives
// makes at() throw std::out_of_range.
RenderFormat formatOf(DXGI_FORMAT format) {
    static const auto formats = [] {
        std::map<DXGI_FORMAT, RenderFormat> result;
        for (uint32_t i = 0; i <= uint32_t(RenderFormat::BC7_UNORM_SRGB); ++i)
            result[formatToD3D12(RenderFormat(i))] = RenderFormat(i);
        return result;
    }();
    return formats.at(format);
}

RenderTextureLayout layoutOf(D3D12_RESOURCE_STATES states) {
    constexpr auto anyShader =
        D3D12_RESOURCE_STATE_PIXEL_SHADER_RESOURCE | D3D12_RESOURCE_STATE_NON_PIXEL_SHADER_RESOURCE;
    using enum RenderTextureLayout;
    // Read states can be combined, so these are tested as bits, and before the exact matches
    // below. Depth read takes precedence: DEPTH_READ | PIXEL_SHADER_RESOURCE (0x20 | 0x80) gives
    // DEPTH_READ, not SHADER_READ.
    if (states & D3D12_RESOURCE_STATE_DEPTH_READ) return DEPTH_READ;
    if (states & anyShader) return SHADER_READ;
    switch (states) {
    case D3D12_RESOURCE_STATE_RENDER_TARGET: return COLOR_WRITE;
    case D3D12_RESOURCE_STATE_DEPTH_WRITE: return DEPTH_WRITE;
    case D3D12_RESOURCE_STATE_COPY_SOURCE: return COPY_SOURCE;
    case D3D12_RESOURCE_STATE_COPY_DEST: return COPY_DEST;
    case D3D12_RESOURCE_STATE_RESOLVE_SOURCE: return RESOLVE_SOURCE;
    case D3D12_RESOURCE_STATE_RESOLVE_DEST: return RESOLVE_DEST;
    // COMMON, which is 0, ends here, as do combinations without a shader or depth read bit, such
    // as COPY_SOURCE | COPY_DEST.
    default: return GENERAL;
    }
}

RenderTextureView* Contents::getView(const RenderTextureViewDesc& desc) {
    // Held across both search and insertion, so two threads that ask for the same view get one
    // view, not two.
    const std::lock_guard lock(viewsMutex);
    for (const auto& [known, view] : textureViews)
        if (std::memcmp(&known, &desc, sizeof desc) == 0) return view.get();
    // The vector may move its pairs as it grows, but each view stays where it is on the heap, so
    // pointers handed out earlier remain valid until the contents go.
    return textureViews.emplace_back(desc, texture->createTextureView(desc)).second.get();
}

RenderBufferFormattedView* Contents::getView(RenderFormat format) {
    const std::lock_guard lock(viewsMutex);
    for (const auto& [known, view] : formattedViews)
        if (known == format) return view.get();
    return formattedViews.emplace_back(format, buffer->createBufferFormattedView(format)).second.get();
}

static std::mutex addressesMutex;
// Weak, so that an entry here doesn't keep a buffer's memory alive.
static std::map<D3D12_GPU_VIRTUAL_ADDRESS, std::weak_ptr<Contents>> buffers; // by where they start

static std::unique_ptr<RenderBuffer> makeBuffer(RenderDevice& gpu, uint64_t size, D3D12_HEAP_TYPE heapType) {
    using enum RenderBufferFlags;
    return gpu.createBuffer({.size = size,
                             .heapType = heapType == D3D12_HEAP_TYPE_UPLOAD     ? RenderHeapType::UPLOAD
                                         : heapType == D3D12_HEAP_TYPE_READBACK ? RenderHeapType::READBACK
                                                                                : RenderHeapType::DEFAULT,
                             .flags = VERTEX | INDEX | STORAGE | CONSTANT | FORMATTED,
                             .committed = true});
}

static std::unique_ptr<RenderTexture> makeTexture(RenderDevice& gpu, const D3D12_RESOURCE_DESC& desc) {
    auto flags = RenderTextureFlags::NONE;
    if (desc.Flags & D3D12_RESOURCE_FLAG_ALLOW_RENDER_TARGET) flags |= RenderTextureFlags::RENDER_TARGET;
    if (desc.Flags & D3D12_RESOURCE_FLAG_ALLOW_DEPTH_STENCIL) flags |= RenderTextureFlags::DEPTH_TARGET;
    if (desc.Flags & D3D12_RESOURCE_FLAG_ALLOW_UNORDERED_ACCESS) flags |= RenderTextureFlags::STORAGE;
    RenderFormat format = formatOf(desc.Format);
    // A depth target needs a depth format, so the typeless formats are replaced by the depth
    // format of the same width.
    if (hasAny(flags, RenderTextureFlags::DEPTH_TARGET)) {
        if (format == RenderFormat::R32_TYPELESS) format = RenderFormat::D32_FLOAT;
        if (format == RenderFormat::R16_TYPELESS) format = RenderFormat::D16_UNORM;
    }
    // Direct3D 12 counts buffers as dimension 1, ahead of the textures, hence the subtraction: a
    // 2D texture's 3 becomes 2.
    return gpu.createTexture({.dimension = RenderTextureDimension(desc.Dimension - 1),
                              .width = uint32_t(desc.Width),
                              .height = desc.Height,
                              .depth = desc.DepthOrArraySize,
                              .mipLevels = desc.MipLevels,
                              .multisampling = {.sampleCount = desc.SampleDesc.Count},
                              .format = format,
                              .textureArrangement = desc.Layout == D3D12_TEXTURE_LAYOUT_ROW_MAJOR
                                                        ? RenderTextureArrangement::ROW_MAJOR
                                                        : RenderTextureArrangement::UNKNOWN,
                              .flags = flags,
                              .committed = true});
}

Resource::Resource(RenderDevice& gpu, const D3D12_RESOURCE_DESC& desc, D3D12_HEAP_TYPE heapType,
                   D3D12_RESOURCE_STATES states) {
    contents->desc = desc;
    contents->heapType = heapType;
    // Recording and execution start from the same state and drift apart only once lists are
    // recorded.
    contents->states = contents->executedStates = states;
    if (desc.Dimension != D3D12_RESOURCE_DIMENSION_BUFFER) {
        contents->texture = makeTexture(gpu, desc);
        return;
    }
    contents->buffer = makeBuffer(gpu, desc.Width, heapType);
    constexpr uint64_t alignment = D3D12_DEFAULT_RESOURCE_PLACEMENT_ALIGNMENT;
    static uint64_t nextAddress = alignment;
    const std::lock_guard lock(addressesMutex);
    address = nextAddress;
    // Rounds down and adds one, so at least a byte stays free after each buffer: 100 bytes take
    // 65536, and 65536 bytes take 131072. The address just past a buffer's end therefore never
    // starts the next one.
    nextAddress += (desc.Width / alignment + 1) * alignment;
    buffers[address] = contents;
}

Resource::~Resource() {
    const std::lock_guard lock(addressesMutex);
    // A texture's address is still 0, which no buffer has, so this erases nothing for it.
    buffers.erase(address);
}

// The cast is unchecked, so the device that made the buffer must be a Vulkan one.
bool Resource::hasMemory() const {
    return contents->texture ? contents->texture->isValid()
                             : static_cast<const VulkanBuffer*>(contents->buffer.get())->handle != VK_NULL_HANDLE;
}

HRESULT Resource::Map(UINT, const D3D12_RANGE*, void** data) {
    // Memory in a default heap can't be mapped by the CPU; data is left untouched.
    if (contents->heapType == D3D12_HEAP_TYPE_DEFAULT) return E_INVALIDARG;
    *data = contents->buffer->map();
    return *data ? S_OK : E_OUTOFMEMORY;
}

Place findAddress(D3D12_GPU_VIRTUAL_ADDRESS address) {
    const std::lock_guard lock(addressesMutex);
    // The first buffer that starts beyond the address; the one before it is the candidate. With a
    // start at 65536, address 65792 gives offset 256. An address below every start gives an empty
    // Place.
    const auto after = buffers.upper_bound(address);
    if (after == buffers.begin()) return {};
    const auto& [start, contents] = *std::prev(after);
    return {contents.lock(), address - start};
}

// Leaves waitingLists alone, because it counts the lists that use this slot, not what the slot
// shows. The copy constructor comes through here too, with a count of 0, and so never complains.
Descriptor& Descriptor::operator=(const Descriptor& other) {
    if (waitingLists) complain("A descriptor was changed between a list that uses it and the list's run.");
    contents = other.contents;
    textureView = other.textureView;
    formattedView = other.formattedView;
    structuredView = other.structuredView;
    size = other.size;
    sampler = other.sampler;
    isReadOnly = other.isReadOnly;
    return *this;
}

} // namespace layer

/*
 * Carries out Direct3D 12 command lists with the commands of a RenderDevice. Copies, clears,
 * barriers and vertex buffers are recorded at once, while pipeline, root constants and tables wait
 * until bind() runs before a draw or dispatch. Descriptor sets are made there by makeSets() and
 * reused until something they depend on changes. The states of resources lie in Contents, shared
 * by all lists: recording moves them on, and beginRun() later checks that the lists run in the
 * order in which they were recorded. Misuse by the caller is reported through complain().
 */
#include "tests/support/d3d12/command_list.hpp"

#include <algorithm>
#include <cstring>
#include <span>

namespace layer {

// Barriers here name all three kinds of work, so none has to find out which stage used the
// resource before or will use it next.
static constexpr auto everyStage =
    RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE | RenderBarrierStages::COPY;

static Contents& contentsOf(ID3D12Resource* resource) { return *static_cast<Resource*>(resource)->contents; }

// Types other than direct and compute end up as copy lists. Recording starts here because a new
// Direct3D 12 list is open already, without a Reset().
CommandList::CommandList(RenderDevice& gpu, D3D12_COMMAND_LIST_TYPE type) : gpu(gpu) {
    const auto listType = type == D3D12_COMMAND_LIST_TYPE_DIRECT    ? RenderCommandListType::DIRECT
                          : type == D3D12_COMMAND_LIST_TYPE_COMPUTE ? RenderCommandListType::COMPUTE
                                                                    : RenderCommandListType::COPY;
    queue = gpu.createCommandQueue(listType);
    commands = queue->createCommandList(listType);
    commands->begin();
}

HRESULT CommandList::Close() {
    commands->end();
    return S_OK;
}

// Destroys the framebuffers and descriptor sets that the old commands refer to, so the list must
// have finished running before. Nothing stays bound: pipeline, root signatures and tables have to
// be set again.
HRESULT CommandList::Reset(ID3D12CommandAllocator*, ID3D12PipelineState*) {
    forget();
    commands->begin();
    return S_OK;
}

// Gives back the descriptors of a list that was recorded but not run. After endRun() the vector is
// empty, so nothing is counted down twice.
void CommandList::forget() {
    for (Descriptor* const descriptor : usedDescriptors) --descriptor->waitingLists;
    usedDescriptors.clear();
    graphics = compute = {};
    pipeline = nullptr;
    draw = {};
    heaps.clear();
    colorTargets.clear();
    framebuffers.clear();
    descriptorSets.clear();
    uses.clear();
}

// While a list is recorded, resources have the state that the last list left them in that was recorded before. That is
// right only as long as the lists run in the same order.
void CommandList::beginRun() {
    // Say list A takes a texture from COPY_DEST to RENDER_TARGET, and list B from there to
    // PRESENT. If B runs first, executedStates is still COPY_DEST while B's first is
    // RENDER_TARGET, and the mismatch is reported.
    for (auto& [address, use] : uses) {
        const auto contents = use.contents.lock();
        if (!contents) complain("A resource was destroyed before a list that uses it has run.");
        else if (contents->executedStates != use.first) complain("Lists run in another order than they were recorded.");
        // Moves on after a mismatch too, so the next list is compared with what this one leaves
        // behind.
        if (contents) contents->executedStates = use.last;
    }
}

void CommandList::endRun() {
    // The descriptors are no longer waited for, but the sets made from them stay until the list is
    // reset.
    for (Descriptor* const descriptor : usedDescriptors) --descriptor->waitingLists;
    usedDescriptors.clear();
}

// Checks transitions against the tracked states and passes all barriers on in one call. A state
// belongs to the resource as a whole.
void CommandList::ResourceBarrier(UINT count, const D3D12_RESOURCE_BARRIER* barriers) {
    std::vector<RenderBufferBarrier> bufferBarriers;
    std::vector<RenderTextureBarrier> textureBarriers;
    for (const D3D12_RESOURCE_BARRIER& barrier : std::span(barriers, count)) {
        const bool isTransition = barrier.Type == D3D12_RESOURCE_BARRIER_TYPE_TRANSITION;
        // What isn't a transition is read as a UAV barrier. It must name a resource, since the
        // pointer is followed below.
        auto* const resource =
            static_cast<Resource*>(isTransition ? barrier.Transition.pResource : barrier.UAV.pResource);
        Contents& contents = *resource->contents;
        if (isTransition) {
            const auto [before, after] = std::pair(barrier.Transition.StateBefore, barrier.Transition.StateAfter);
            // Direct3D 12 keeps resources of upload and readback heaps in one fixed state.
            if (contents.heapType != D3D12_HEAP_TYPE_DEFAULT)
                complain("A barrier for a buffer that the processor sees.");
            if (contents.states != before || before == after)
                complain("A barrier from a state that the resource isn't in, or to the same.");
            // The first transition in this list creates the entry and fixes its first state; later
            // ones change just the last. COPY_DEST to RENDER_TARGET and then to PRESENT leaves
            // first at COPY_DEST and last at PRESENT.
            uses.try_emplace(&contents, Use{resource->contents, before, after}).first->second.last = after;
            contents.states = after;
        }
        // Buffers have no layout, so they get a full read and write barrier. A texture goes to the
        // layout of its tracked state, which a UAV barrier leaves as it was.
        if (contents.buffer)
            bufferBarriers.push_back({contents.buffer.get(), RenderBufferAccess::READ | RenderBufferAccess::WRITE});
        else textureBarriers.push_back({contents.texture.get(), layoutOf(contents.states)});
    }
    commands->barriers(everyStage, bufferBarriers.data(), uint32_t(bufferBarriers.size()), textureBarriers.data(),
                       uint32_t(textureBarriers.size()));
    graphics.sets.clear(); // which know their textures' layouts
    compute.sets.clear();
}

void CommandList::SetPipelineState(ID3D12PipelineState* state) {
    // Sets are shaped by the pipeline's own description, so those made for the previous pipeline
    // of this kind can't be used on. The other kind keeps its sets.
    pipeline = static_cast<PipelineState*>(state);
    (pipeline->isCompute ? compute : graphics).sets.clear();
}

void CommandList::SetDescriptorHeaps(UINT count, ID3D12DescriptorHeap* const* set) {
    // The new heaps replace the old ones altogether. setTable() checks against them, so they have
    // to be set before the tables.
    heaps.clear();
    for (ID3D12DescriptorHeap* const heap : std::span(set, count)) heaps.push_back(static_cast<DescriptorHeap*>(heap));
}

// A different signature gives the parameter numbers another meaning, so tables, constants and sets
// all go.
void CommandList::Bindings::setRoot(ID3D12RootSignature* signature) {
    if (root == signature) return; // what is set stays
    root = static_cast<RootSignature*>(signature);
    tables.clear();
    constants.clear();
    sets.clear();
}

void CommandList::Bindings::setConstants(uint32_t parameter, uint32_t count, const void* data, uint32_t offset) {
    std::vector<uint32_t>& values = constants[parameter];
    // Grows but doesn't shrink: 2 values at offset 4 make 6, the skipped ones being zero, and a
    // later single value at offset 0 leaves the other 5 alone. Sets needn't be remade, as bind()
    // passes constants on each time.
    values.resize(std::max<size_t>(values.size(), offset + count));
    std::memcpy(&values[offset], data, count * sizeof values[0]);
}

void CommandList::setTable(Bindings& bindings, uint32_t parameter, D3D12_GPU_DESCRIPTOR_HANDLE handle) {
    // A GPU handle in this layer is the address of a Descriptor, so a table is a pointer to its
    // first one.
    auto* const table = reinterpret_cast<Descriptor*>(handle.ptr);
    if (std::ranges::none_of(heaps,
                             [&](const DescriptorHeap* heap) { return heap->isForShaders && heap->holds(table); }))
        complain("A table outside of the descriptor heaps that are set.");
    bindings.tables[parameter] = table;
    // Has the next bind() make new sets. Those dropped here are still owned by descriptorSets,
    // because draws recorded earlier use them.
    bindings.sets.clear();
}

// Writes the descriptor as it is at this moment, with the texture's current layout. An empty one,
// or one whose resource is gone, leaves its place in the set unwritten.
void CommandList::fill(RenderDescriptorSet& set, uint32_t index, const Descriptor& descriptor) {
    const auto contents = descriptor.contents.lock();
    if (descriptor.sampler) set.setSampler(index, descriptor.sampler.get());
    else if (contents && contents->texture)
        set.setTexture(index, contents->texture.get(), layoutOf(contents->states), descriptor.textureView);
    else if (contents)
        set.setBuffer(index, contents->buffer.get(), descriptor.size, &descriptor.structuredView,
                      descriptor.formattedView);
}

// Makes one set for each that the pipeline has, looking up its registers in the root signature's
// tables. Needs a pipeline and, where there are registers to look up, a root signature.
void CommandList::makeSets(Bindings& bindings) {
    for (uint32_t set = 0; set < pipeline->sets.size(); ++set) {
        // The list owns the set through a unique_ptr, so the plain pointer kept in the bindings
        // stays right when the vector grows.
        RenderDescriptorSet& made = *descriptorSets.emplace_back(gpu.createDescriptorSet(pipeline->describeSet(set)));
        bindings.sets.push_back(&made);
        // Runs on through all ranges of the set: ranges of 2 and 3 descriptors take indices 0 to 1
        // and 2 to 4, while i starts again at each range's first register.
        uint32_t index = 0;
        for (const RenderDescriptorRange& range : pipeline->sets[set])
            for (uint32_t i = 0; i < range.count; ++i, ++index) {
                // The layout already holds these samplers. Skipping them still advances index, so
                // later ranges keep their places.
                if (range.immutableSampler) continue;
                const bool isSampler = range.type == RenderDescriptorRangeType::SAMPLER;
                Descriptor* const descriptor = bindings.root->find(isSampler, set, range.binding + i, bindings.tables);
                if (!descriptor) {
                    complain("A shader reads a register for which no table is set.");
                    continue;
                }
                // Counted once per place in a set, so a descriptor used twice counts 2 and stands
                // in usedDescriptors twice, which makes the later countdown come out even.
                ++descriptor->waitingLists;
                usedDescriptors.push_back(descriptor);
                fill(made, index, *descriptor);
            }
    }
}

// Brings the recorded commands up to date with what was set since the last draw or dispatch. A
// pipeline must have been set.
void CommandList::bind(Bindings& bindings) {
    if (bindings.root != pipeline->root.Get()) complain("The pipeline was made for another root signature.");
    const bool isCompute = pipeline->isCompute;
    // Asked for at each draw, because topology and vertex strides may have changed since the last
    // one and are part of the choice.
    commands->setPipeline(pipeline->get(draw));
    if (isCompute) commands->setComputePipelineLayout(pipeline->layout.get());
    else commands->setGraphicsPipelineLayout(pipeline->layout.get());

    for (uint32_t i = 0; i < pipeline->constantParameters.size(); ++i) {
        // Push constants are numbered by their position in the pipeline, not by root parameter: if
        // constantParameters is {2, 5}, the values of parameter 5 are passed as number 1.
        const std::vector<uint32_t>& values = bindings.constants[pipeline->constantParameters[i]];
        if (values.empty()) continue; // nobody may read them
        if (isCompute) commands->setComputePushConstants(i, values.data());
        else commands->setGraphicsPushConstants(i, values.data());
    }

    // Sets that weren't dropped since the last bind were handed to the commands then and are still
    // in force.
    if (!bindings.sets.empty()) return;
    makeSets(bindings);
    for (uint32_t set = 0; set < bindings.sets.size(); ++set) {
        if (isCompute) commands->setComputeDescriptorSet(bindings.sets[set], set);
        else commands->setGraphicsDescriptorSet(bindings.sets[set], set);
    }
}

void CommandList::IASetIndexBuffer(const D3D12_INDEX_BUFFER_VIEW* view) {
    // Without a view, the index buffer set before stays.
    if (!view) return;
    const Place place = findAddress(view->BufferLocation);
    const RenderIndexBufferView indices{
        {place.contents->buffer.get(), place.offset}, view->SizeInBytes, formatOf(view->Format)};
    commands->setIndexBuffer(&indices);
}

void CommandList::IASetVertexBuffers(UINT start, UINT count, const D3D12_VERTEX_BUFFER_VIEW* views) {
    for (uint32_t i = 0; views && i < count; ++i) {
        // Kept even where no buffer is found, since the next draw picks its pipeline by the
        // strides.
        draw.strides[start + i] = views[i].StrideInBytes;
        const Place place = findAddress(views[i].BufferLocation);
        // An address that belongs to no resource leaves the slot's buffer as it was.
        if (!place.contents) continue;
        // A view of 1024 bytes at offset 256 of a 1024-byte buffer would end at 1280 and is
        // reported.
        if (place.offset + views[i].SizeInBytes > place.contents->desc.Width)
            complain("Vertices beyond the end of their buffer.");
        const RenderVertexBufferView vertices{{place.contents->buffer.get(), place.offset}, views[i].SizeInBytes};
        const RenderInputSlot slot{start + i, views[i].StrideInBytes};
        commands->setVertexBuffers(start + i, &vertices, 1, &slot);
    }
}

void CommandList::RSSetViewports(UINT count, const D3D12_VIEWPORT* viewports) {
    // The cast needs both structures to have the same members in the same order; so do the casts
    // of rectangles and boxes below.
    commands->setViewports(reinterpret_cast<const RenderViewport*>(viewports), count);
}

void CommandList::RSSetScissorRects(UINT count, const D3D12_RECT* rects) {
    commands->setScissors(reinterpret_cast<const RenderRect*>(rects), count);
}

void CommandList::OMSetRenderTargets(UINT count, const D3D12_CPU_DESCRIPTOR_HANDLE* colors, BOOL,
                                     const D3D12_CPU_DESCRIPTOR_HANDLE* depth) {
    const auto textureAt = [](D3D12_CPU_DESCRIPTOR_HANDLE handle) { return at(handle).contents.lock()->texture.get(); };
    // Remembered in attachment order, so that a clear can tell from a handle which attachment is
    // meant.
    colorTargets.assign(colors, colors + count);
    std::vector<RenderTexture*> textures;
    for (const auto& handle : colorTargets) textures.push_back(textureAt(handle));
    // Neither color nor depth: the framebuffer is taken away and none is made.
    if (textures.empty() && !depth) {
        commands->setFramebuffer(nullptr);
        return;
    }
    // The recorded commands refer to the framebuffer, so it is kept until the list is reset, even
    // when other targets follow.
    framebuffers.push_back(gpu.createFramebuffer({.colorAttachments = textures.data(),
                                                  .colorAttachmentsCount = count,
                                                  .depthAttachment = depth ? textureAt(*depth) : nullptr,
                                                  .depthAttachmentReadOnly = depth && at(*depth).isReadOnly}));
    commands->setFramebuffer(framebuffers.back().get());
}

void CommandList::ClearRenderTargetView(D3D12_CPU_DESCRIPTOR_HANDLE view, const FLOAT color[4], UINT count,
                                        const D3D12_RECT* rects) {
    // The clear goes by attachment number, so the view must be among the current targets. Handles
    // are compared, not textures: another descriptor of the same texture isn't found.
    const auto found = std::ranges::find(colorTargets, view.ptr, &D3D12_CPU_DESCRIPTOR_HANDLE::ptr);
    if (found == colorTargets.end()) refuse("clear of what isn't drawn to");
    commands->clearColor(uint32_t(found - colorTargets.begin()), {color[0], color[1], color[2], color[3]},
                         reinterpret_cast<const RenderRect*>(rects), count);
}

void CommandList::ClearDepthStencilView(D3D12_CPU_DESCRIPTOR_HANDLE, D3D12_CLEAR_FLAGS, FLOAT depth, UINT8, UINT count,
                                        const D3D12_RECT* rects) {
    // Acts on the depth attachment of the framebuffer that is set, so OMSetRenderTargets() has to
    // come first.
    commands->clearDepth(true, depth, reinterpret_cast<const RenderRect*>(rects), count);
}

void CommandList::DrawInstanced(UINT vertices, UINT instances, UINT firstVertex, UINT firstInstance) {
    bind(graphics);
    commands->drawInstanced(vertices, instances, firstVertex, firstInstance);
}

void CommandList::DrawIndexedInstanced(UINT indices, UINT instances, UINT firstIndex, INT baseVertex,
                                       UINT firstInstance) {
    bind(graphics);
    commands->drawIndexedInstanced(indices, instances, firstIndex, baseVertex, firstInstance);
}

void CommandList::Dispatch(UINT x, UINT y, UINT z) {
    // Graphics and compute share the one current pipeline, so a compute pipeline must have been
    // set last.
    bind(compute);
    commands->dispatch(x, y, z);
}

// In Direct3D 12, one copy follows the other by itself, and the processor sees them when the list has run.
void CommandList::afterCopyTo(Contents& contents) {
    // The tracked states don't change, so uses gets no entry and the texture goes back to the
    // layout of the state it is already in.
    if (contents.buffer) commands->barriers(everyStage, {contents.buffer.get(), RenderBufferAccess::READ});
    else commands->barriers(everyStage, {contents.texture.get(), layoutOf(contents.states)});
}

void CommandList::CopyBufferRegion(ID3D12Resource* dst, UINT64 dstOffset, ID3D12Resource* src, UINT64 srcOffset,
                                   UINT64 size) {
    Contents &to = contentsOf(dst), &from = contentsOf(src);
    // Ends are compared, so a copy may reach exactly to the last byte.
    if (dstOffset + size > to.desc.Width || srcOffset + size > from.desc.Width)
        complain("A copy beyond the end of a buffer.");
    commands->copyBufferRegion({to.buffer.get(), dstOffset}, {from.buffer.get(), srcOffset}, size);
    afterCopyTo(to);
}

// A buffer's part may be told in whole blocks where the texture ends within one.
static RenderTextureCopyLocation locationOf(const D3D12_TEXTURE_COPY_LOCATION& location,
                                            const D3D12_TEXTURE_COPY_LOCATION& other, uint32_t x, uint32_t y) {
    const Contents& contents = contentsOf(location.pResource);
    // The texture's side needs just its subresource; the other side and the start matter for a
    // buffer.
    if (location.Type == D3D12_TEXTURE_COPY_TYPE_SUBRESOURCE_INDEX)
        return RenderTextureCopyLocation::subresource(contents.texture.get(), location.SubresourceIndex);
    const auto& [offset, footprint] = location.PlacedFootprint;
    const D3D12_RESOURCE_DESC& texture = contentsOf(other.pResource).desc;
    const auto rest = [&](uint64_t whole, uint32_t start) {
        // Size of the mip level, at least 1, less the part before the start. A width of 100 at
        // level 3 is 12, and a copy to x = 8 has 4 left.
        return uint32_t(std::max<uint64_t>(whole >> other.SubresourceIndex, 1)) - start;
    };
    const RenderFormat format = formatOf(footprint.Format);
    // The row length is wanted in pixels, but a compressed format's size is that of a 4 by 4
    // block. A pitch of 256 bytes is 32 blocks of 8 bytes, thus 128 pixels; with 4 bytes per pixel
    // it is 64.
    const uint32_t blockLength = isBlockCompressed(format) ? 4 : 1;
    return RenderTextureCopyLocation::placedFootprint(
        contents.buffer.get(), format, std::min(footprint.Width, rest(texture.Width, x)),
        std::min(footprint.Height, rest(texture.Height, y)), footprint.Depth,
        footprint.RowPitch / formatPixelSize(format) * blockLength, offset);
}

void CommandList::CopyTextureRegion(const D3D12_TEXTURE_COPY_LOCATION* dst, UINT x, UINT y, UINT z,
                                    const D3D12_TEXTURE_COPY_LOCATION* src, const D3D12_BOX* box) {
    // x and y are a place in the destination. They limit the source's footprint when a buffer is
    // copied into a texture; a buffer as destination is measured from the texture's corner.
    commands->copyTextureRegion(locationOf(*dst, *src, 0, 0), locationOf(*src, *dst, x, y), x, y, z,
                                reinterpret_cast<const RenderBox*>(box));
    afterCopyTo(contentsOf(dst->pResource));
}

void CommandList::CopyResource(ID3D12Resource* dst, ID3D12Resource* src) {
    const D3D12_RESOURCE_DESC &to = contentsOf(dst).desc, &from = contentsOf(src).desc;
    // The copy takes the textures whole, with no region to cut to, so width, height and mip levels
    // have to agree.
    if (to.Width != from.Width || to.Height != from.Height || to.MipLevels != from.MipLevels)
        complain("A copy of a whole texture to one of another size.");
    commands->copyTexture(contentsOf(dst).texture.get(), contentsOf(src).texture.get());
    afterCopyTo(contentsOf(dst));
}

void CommandList::ResolveSubresource(ID3D12Resource* dst, UINT, ID3D12Resource* src, UINT, DXGI_FORMAT) {
    // Both resources must be textures, as their texture pointers are followed.
    commands->resolveTexture(contentsOf(dst).texture.get(), contentsOf(src).texture.get());
}

void CommandList::ResolveSubresourceRegion(ID3D12Resource* dst, UINT, UINT x, UINT y, ID3D12Resource* src, UINT,
                                           D3D12_RECT* rect, DXGI_FORMAT, D3D12_RESOLVE_MODE) {
    // The rectangle selects the part of the source; x and y say where it goes in the destination.
    commands->resolveTextureRegion(contentsOf(dst).texture.get(), x, y, contentsOf(src).texture.get(),
                                   reinterpret_cast<const RenderRect*>(rect));
}

} // namespace layer

/*
 * Shares out descriptor places and carries written descriptors to where shaders read them. Free
 * runs are kept in two maps, one by length for finding room and one by offset for joining
 * neighbours, and both change together under the mutex. A run takes its places on construction,
 * notes which slots are written, copies them on flush and gives the places back on destruction.
 */
#include "renderer/gpu/d3d12/d3d12_descriptor_heap.hpp"

#include "renderer/gpu/d3d12/d3d12_result.hpp"

#include <algorithm>

namespace Ulvo {

// The free run is added last, so a heap whose creation failed has no room and each allocation
// gives none.
D3D12DescriptorHeap::D3D12DescriptorHeap(ID3D12Device* device, uint32_t size, D3D12_DESCRIPTOR_HEAP_TYPE type)
    : device(device), type(type), increment(device->GetDescriptorHandleIncrementSize(type)) {
    D3D12_DESCRIPTOR_HEAP_DESC desc{.Type = type, .NumDescriptors = size};
    if (!succeeded(device->CreateDescriptorHeap(&desc, IID_ID3D12DescriptorHeap, &heap), "CreateDescriptorHeap"))
        return;
    cpuStart = heap->GetCPUDescriptorHandleForHeapStart();

    // Direct3D 12 allows shader-visible heaps of these two types alone.
    if (type == D3D12_DESCRIPTOR_HEAP_TYPE_CBV_SRV_UAV || type == D3D12_DESCRIPTOR_HEAP_TYPE_SAMPLER) {
        desc.Flags = D3D12_DESCRIPTOR_HEAP_FLAG_SHADER_VISIBLE;
        if (!succeeded(device->CreateDescriptorHeap(&desc, IID_ID3D12DescriptorHeap, &shaderVisibleHeap),
                       "CreateDescriptorHeap"))
            return;
        shaderVisibleCpuStart = shaderVisibleHeap->GetCPUDescriptorHandleForHeapStart();
        gpuStart = shaderVisibleHeap->GetGPUDescriptorHandleForHeapStart();
    }
    addFreeRun(0, size);
}

uint32_t D3D12DescriptorHeap::allocate(uint32_t count) {
    const std::lock_guard lock(mutex);
    const auto found = freeBySize.lower_bound(count);
    if (found == freeBySize.end()) return none;
    const auto [length, offset] = *found;
    freeBySize.erase(found);
    freeByOffset.erase(offset);
    // The unused tail stays free: 5 places from a run of 8 at offset 10 return 10 and leave 3 at
    // 15.
    if (length > count) addFreeRun(offset + count, length - count);
    return offset;
}

// Joins the run with free neighbours, so that no two free runs touch. With 0 to 3 and 6 to 9 free,
// freeing 2 places at 4 leaves one run of 10 at 0.
void D3D12DescriptorHeap::free(uint32_t offset, uint32_t count) {
    const std::lock_guard lock(mutex);
    const auto take = [this](std::map<uint32_t, FreeBySize::iterator>::iterator run) {
        const uint32_t length = run->second->first;
        freeBySize.erase(run->second);
        freeByOffset.erase(run);
        return length;
    };
    auto after = freeByOffset.lower_bound(offset);
    if (after != freeByOffset.begin()) {
        const auto before = std::prev(after);
        if (before->first + before->second->first == offset) {
            offset = before->first;
            count += take(before);
        }
    }
    if (after != freeByOffset.end() && after->first == offset + count) count += take(after);
    addFreeRun(offset, count);
}

void D3D12DescriptorHeap::bringOver(uint32_t offset, uint32_t count) const {
    device->CopyDescriptorsSimple(count, {shaderVisibleCpuStart.ptr + SIZE_T(offset) * increment}, cpuHandle(offset),
                                  type);
}

D3D12DescriptorRun::D3D12DescriptorRun(D3D12DescriptorHeap& heap, uint32_t count)
    : heap(heap), offset(count ? heap.allocate(count) : D3D12DescriptorHeap::none), count(count) {
    if (count == 0 || offset != D3D12DescriptorHeap::none) return;
    std::fputs("Allocator was unable to find free space for the set.\n", stderr);
    this->count = 0;
}

D3D12DescriptorRun::~D3D12DescriptorRun() {
    if (count) heap.free(offset, count);
}

// One span covers all changes: writing slots 7 and 2 gives 2 to 8, end excluded, and the slots
// between are copied too.
D3D12_CPU_DESCRIPTOR_HANDLE D3D12DescriptorRun::write(uint32_t slot) {
    const bool isFirst = changedBegin == changedEnd;
    changedBegin = isFirst ? slot : std::min(changedBegin, slot);
    changedEnd = isFirst ? slot + 1 : std::max(changedEnd, slot + 1);
    return cpuHandle(slot);
}

void D3D12DescriptorRun::flush() {
    if (changedBegin != changedEnd) heap.bringOver(offset + changedBegin, changedEnd - changedBegin);
    changedBegin = changedEnd = 0;
}

} // namespace Ulvo

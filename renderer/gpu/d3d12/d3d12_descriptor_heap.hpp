/// Places for descriptors: heaps, and the runs in them that descriptor sets and targets own.
#pragma once

#include "renderer/gpu/d3d12/d3d12_headers.hpp"

#include <cstdint>
#include <map>
#include <mutex>

namespace Ulvo {

/// Hands out neighbouring places. Where shaders read the descriptors, the heap is there twice: they are written to the
/// processor's copy, and brought over to the shaders' one when they are bound. Any thread may use it.
class D3D12DescriptorHeap {
public:
    static constexpr uint32_t none = UINT32_MAX;

    D3D12DescriptorHeap(ID3D12Device* device, uint32_t size, D3D12_DESCRIPTOR_HEAP_TYPE type);

    uint32_t allocate(uint32_t count); // the first place, from the shortest run that has room; else none
    void free(uint32_t offset, uint32_t count);

    D3D12_CPU_DESCRIPTOR_HANDLE cpuHandle(uint32_t index) const { return {cpuStart.ptr + SIZE_T(index) * increment}; }
    D3D12_GPU_DESCRIPTOR_HANDLE gpuHandle(uint32_t index) const { return {gpuStart.ptr + UINT64(index) * increment}; }
    void bringOver(uint32_t offset, uint32_t count) const;

    ID3D12Device* const device;
    const D3D12_DESCRIPTOR_HEAP_TYPE type;
    ComPtr<ID3D12DescriptorHeap> heap;
    ComPtr<ID3D12DescriptorHeap> shaderVisibleHeap; // null for targets

private:
    using FreeBySize = std::multimap<uint32_t, uint32_t>; // from a run's length to its first place

    void addFreeRun(uint32_t offset, uint32_t count) { freeByOffset[offset] = freeBySize.emplace(count, offset); }

    D3D12_CPU_DESCRIPTOR_HANDLE cpuStart{}, shaderVisibleCpuStart{};
    D3D12_GPU_DESCRIPTOR_HANDLE gpuStart{};
    uint32_t increment;

    std::mutex mutex;
    FreeBySize freeBySize;
    std::map<uint32_t, FreeBySize::iterator> freeByOffset;
};

/// Neighbouring places of a heap with one owner; none when the heap is full, which is told on standard error.
class D3D12DescriptorRun {
public:
    D3D12DescriptorRun(D3D12DescriptorHeap& heap, uint32_t count);
    D3D12DescriptorRun(const D3D12DescriptorRun&) = delete;
    ~D3D12DescriptorRun();

    bool isEmpty() const { return count == 0; }
    D3D12_CPU_DESCRIPTOR_HANDLE cpuHandle(uint32_t slot) const { return heap.cpuHandle(offset + slot); }
    D3D12_GPU_DESCRIPTOR_HANDLE gpuHandle() const { return heap.gpuHandle(offset); }

    /// Where to write a descriptor that shaders are to see after the next flush.
    D3D12_CPU_DESCRIPTOR_HANDLE write(uint32_t slot);
    void flush();

private:
    D3D12DescriptorHeap& heap;
    uint32_t offset;
    uint32_t count;
    uint32_t changedBegin = 0, changedEnd = 0; // slots that were written since the last flush are between them
};

} // namespace Ulvo

/// A class for each interface of Direct3D 12 and DXGI that the layer has, which refuses all of its calls by name. The
/// layer derives from them and overrides what it can do.
#pragma once

#include "renderer/gpu/d3d12/d3d12_headers.hpp"

#include <cstdio>
#include <cstdlib>

namespace layer {

// Lets a Direct3D 12 and DXGI implementation that covers part of the interfaces compile, and stops
// the process at the first call it doesn't cover. Each struct below overrides the methods of one
// interface and its bases with a body that hands the method's own name to this function, which
// prints it and aborts. A deriving class replaces single methods, and virtual dispatch brings the
// rest back here. Because of the noreturn attribute, bodies that should give an HRESULT, a handle
// or a struct need no return statement. QueryInterface, AddRef and Release are overridden nowhere
// here, so the deriving class has to bring them.
[[noreturn]] inline void refuse(const char* what) {
    // For "CreateHeap1" this prints "The Direct3D 12 of the tests has no CreateHeap1." The text
    // holds the method but not the interface, so a refused GetDesc reads the same for a queue, a
    // resource or a swap chain. The name goes through %s and must be a null-terminated string.
    std::fprintf(stderr, "The Direct3D 12 of the tests has no %s.\n", what);
    // Has to end the process on every path, since returning from a noreturn function is undefined
    // behaviour and the callers have no value to give back. It raises SIGABRT, so a debugger or
    // core dump still has the stack of the call and shows which object was asked. Destructors and
    // atexit handlers don't run.
    std::abort();
}

// The methods stand in the order of the interface's inheritance, newest first: those of
// ID3D12Device8 open the struct, and those of ID3D12Device and ID3D12Object close it. Moving to a
// newer device interface means adding its new methods at the top, as one that is left out stays
// pure virtual and keeps the deriving class from being created.
struct RefusingD3D12Device8 : ID3D12Device8 {
    // Returned by value, so there is no error code to give; a zeroed size would look like a real
    // answer to a caller that then reserves heap space with it. The parameters have no names here
    // or below because nothing reads them.
    D3D12_RESOURCE_ALLOCATION_INFO GetResourceAllocationInfo2(UINT, UINT, const D3D12_RESOURCE_DESC1*,
                                                              D3D12_RESOURCE_ALLOCATION_INFO1*) override {
        refuse("GetResourceAllocationInfo2");
    }
    // The numbered variants are separate virtual methods. Overriding CreateCommittedResource
    // further down does not serve this one or CreateCommittedResource1; each has to be overridden,
    // or forwarded to a common one, by itself.
    HRESULT CreateCommittedResource2(const D3D12_HEAP_PROPERTIES*, D3D12_HEAP_FLAGS, const D3D12_RESOURCE_DESC1*,
                                     D3D12_RESOURCE_STATES, const D3D12_CLEAR_VALUE*, ID3D12ProtectedResourceSession*,
                                     const IID&, void**) override {
        refuse("CreateCommittedResource2");
    }
    HRESULT CreatePlacedResource1(ID3D12Heap*, UINT64, const D3D12_RESOURCE_DESC1*, D3D12_RESOURCE_STATES,
                                  const D3D12_CLEAR_VALUE*, const IID&, void**) override {
        refuse("CreatePlacedResource1");
    }
    void CreateSamplerFeedbackUnorderedAccessView(ID3D12Resource*, ID3D12Resource*,
                                                  D3D12_CPU_DESCRIPTOR_HANDLE) override {
        refuse("CreateSamplerFeedbackUnorderedAccessView");
    }
    // Has no return value through which it could fail, and its results go through pointers.
    // Returning quietly would leave the caller's footprints and sizes unset, and it would go on to
    // copy with them.
    void GetCopyableFootprints1(const D3D12_RESOURCE_DESC1*, UINT, UINT, UINT64, D3D12_PLACED_SUBRESOURCE_FOOTPRINT*,
                                UINT*, UINT64*, UINT64*) override {
        refuse("GetCopyableFootprints1");
    }
    // The methods of ID3D12Device7 begin here: this one and CreateProtectedResourceSession1.
    HRESULT AddToStateObject(const D3D12_STATE_OBJECT_DESC*, ID3D12StateObject*, const IID&, void**) override {
        refuse("AddToStateObject");
    }
    HRESULT CreateProtectedResourceSession1(const D3D12_PROTECTED_RESOURCE_SESSION_DESC1*, const IID&,
                                            void**) override {
        refuse("CreateProtectedResourceSession1");
    }
    // The one method that ID3D12Device6 adds. HANDLE and BOOL are the Windows types as the
    // included Direct3D headers give them, and the override keyword makes the compiler reject a
    // signature that has drifted from those headers.
    HRESULT SetBackgroundProcessingMode(D3D12_BACKGROUND_PROCESSING_MODE, D3D12_MEASUREMENTS_ACTION, HANDLE,
                                        BOOL*) override {
        refuse("SetBackgroundProcessingMode");
    }
    // From here to CheckDriverMatchingIdentifier come the methods of ID3D12Device5, which are for
    // lifetime tracking, meta commands and ray tracing.
    HRESULT CreateLifetimeTracker(ID3D12LifetimeOwner*, const IID&, void**) override {
        refuse("CreateLifetimeTracker");
    }
    void RemoveDevice() override { refuse("RemoveDevice"); }
    // A caller usually asks this twice, first for the count and then for the descriptions. The
    // refusal already comes at the first question, so the absence of meta commands can't be learnt
    // by calling it; an override that reports a count of zero would be needed for that.
    HRESULT EnumerateMetaCommands(UINT*, D3D12_META_COMMAND_DESC*) override { refuse("EnumerateMetaCommands"); }
    HRESULT EnumerateMetaCommandParameters(const GUID&, D3D12_META_COMMAND_PARAMETER_STAGE, UINT*, UINT*,
                                           D3D12_META_COMMAND_PARAMETER_DESC*) override {
        refuse("EnumerateMetaCommandParameters");
    }
    HRESULT CreateMetaCommand(const GUID&, UINT, const void*, SIZE_T, const IID&, void**) override {
        refuse("CreateMetaCommand");
    }
    // The ray tracing counterpart of creating a pipeline. RefusingD3D12StateObject below is the
    // base for what it would hand out, so support for it needs both an override here and a class
    // derived from that one.
    HRESULT CreateStateObject(const D3D12_STATE_OBJECT_DESC*, const IID&, void**) override {
        refuse("CreateStateObject");
    }
    void
    GetRaytracingAccelerationStructurePrebuildInfo(const D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_INPUTS*,
                                                   D3D12_RAYTRACING_ACCELERATION_STRUCTURE_PREBUILD_INFO*) override {
        refuse("GetRaytracingAccelerationStructurePrebuildInfo");
    }
    // Returns an enumeration instead of an HRESULT, so even a generic failure code wouldn't fit.
    // The abort spares the choice of a status that a caller could take for a real comparison.
    D3D12_DRIVER_MATCHING_IDENTIFIER_STATUS
    CheckDriverMatchingIdentifier(D3D12_SERIALIZED_DATA_TYPE,
                                  const D3D12_SERIALIZED_DATA_DRIVER_MATCHING_IDENTIFIER*) override {
        refuse("CheckDriverMatchingIdentifier");
    }
    // From here to GetResourceAllocationInfo1 come the methods of ID3D12Device4. Unlike
    // CreateCommandList this one gets neither an allocator nor a first pipeline, so an override
    // can't simply forward to that method with the same arguments; its list starts out closed.
    HRESULT CreateCommandList1(UINT, D3D12_COMMAND_LIST_TYPE, D3D12_COMMAND_LIST_FLAGS, const IID&, void**) override {
        refuse("CreateCommandList1");
    }
    HRESULT CreateProtectedResourceSession(const D3D12_PROTECTED_RESOURCE_SESSION_DESC*, const IID&, void**) override {
        refuse("CreateProtectedResourceSession");
    }
    HRESULT CreateCommittedResource1(const D3D12_HEAP_PROPERTIES*, D3D12_HEAP_FLAGS, const D3D12_RESOURCE_DESC*,
                                     D3D12_RESOURCE_STATES, const D3D12_CLEAR_VALUE*, ID3D12ProtectedResourceSession*,
                                     const IID&, void**) override {
        refuse("CreateCommittedResource1");
    }
    HRESULT CreateHeap1(const D3D12_HEAP_DESC*, ID3D12ProtectedResourceSession*, const IID&, void**) override {
        refuse("CreateHeap1");
    }
    HRESULT CreateReservedResource1(const D3D12_RESOURCE_DESC*, D3D12_RESOURCE_STATES, const D3D12_CLEAR_VALUE*,
                                    ID3D12ProtectedResourceSession*, const IID&, void**) override {
        refuse("CreateReservedResource1");
    }
    D3D12_RESOURCE_ALLOCATION_INFO GetResourceAllocationInfo1(UINT, UINT, const D3D12_RESOURCE_DESC*,
                                                              D3D12_RESOURCE_ALLOCATION_INFO1*) override {
        refuse("GetResourceAllocationInfo1");
    }
    // ID3D12Device3 begins here, with the two ways to make a heap of memory that exists already
    // and the asynchronous form of MakeResident.
    HRESULT OpenExistingHeapFromAddress(const void*, const IID&, void**) override {
        refuse("OpenExistingHeapFromAddress");
    }
    HRESULT OpenExistingHeapFromFileMapping(HANDLE, const IID&, void**) override {
        refuse("OpenExistingHeapFromFileMapping");
    }
    HRESULT EnqueueMakeResident(D3D12_RESIDENCY_FLAGS, UINT, ID3D12Pageable* const*, ID3D12Fence*, UINT64) override {
        refuse("EnqueueMakeResident");
    }
    // Takes a stream of subobjects instead of one of the two fixed descriptions. PipelineState in
    // pipelines.hpp has public constructors for the compute and the graphics description only, so
    // an override has to turn the stream into one of those first.
    HRESULT CreatePipelineState(const D3D12_PIPELINE_STATE_STREAM_DESC*, const IID&, void**) override {
        refuse("CreatePipelineState");
    }
    // ID3D12Device1 begins here. A cache of pipelines on disk often starts with this call and
    // falls back when it gets an error code; here the process ends before any fallback can run.
    HRESULT CreatePipelineLibrary(const void*, SIZE_T, const IID&, void**) override { refuse("CreatePipelineLibrary"); }
    // Takes two parallel arrays, fences and values, and an event to signal. An override has to
    // watch several fences at once, which SetEventOnCompletion of a single fence doesn't give by
    // itself.
    HRESULT SetEventOnMultipleFenceCompletion(ID3D12Fence* const*, const UINT64*, UINT, D3D12_MULTIPLE_FENCE_WAIT_FLAGS,
                                              HANDLE) override {
        refuse("SetEventOnMultipleFenceCompletion");
    }
    HRESULT SetResidencyPriority(UINT, ID3D12Pageable* const*, const D3D12_RESIDENCY_PRIORITY*) override {
        refuse("SetResidencyPriority");
    }
    // From here on come the methods of the first ID3D12Device. They are the ones that every newer
    // version inherits, so even code that knows nothing of the numbered interfaces can reach them.
    UINT GetNodeCount() override { refuse("GetNodeCount"); }
    HRESULT CreateCommandQueue(const D3D12_COMMAND_QUEUE_DESC*, const IID&, void**) override {
        refuse("CreateCommandQueue");
    }
    HRESULT CreateCommandAllocator(D3D12_COMMAND_LIST_TYPE, const IID&, void**) override {
        refuse("CreateCommandAllocator");
    }
    // The description has the same type as the one that the graphics constructor of PipelineState
    // takes. The description holds raw pointers to shader code and input elements that belong to
    // the caller, so an override must mind how long they live if it keeps any of them.
    HRESULT CreateGraphicsPipelineState(const D3D12_GRAPHICS_PIPELINE_STATE_DESC*, const IID&, void**) override {
        refuse("CreateGraphicsPipelineState");
    }
    // Matches the compute constructor of PipelineState in the same way. It is a virtual method of
    // its own, so overriding the graphics one leaves compute pipelines refused.
    HRESULT CreateComputePipelineState(const D3D12_COMPUTE_PIPELINE_STATE_DESC*, const IID&, void**) override {
        refuse("CreateComputePipelineState");
    }
    HRESULT CreateCommandList(UINT, D3D12_COMMAND_LIST_TYPE, ID3D12CommandAllocator*, ID3D12PipelineState*, const IID&,
                              void**) override {
        refuse("CreateCommandList");
    }
    // Here a question about a feature isn't answered with "unsupported": it ends the process. A
    // caller that probes for optional features needs an override that fills in the structure or
    // returns a failing HRESULT.
    HRESULT CheckFeatureSupport(D3D12_FEATURE, void*, UINT) override { refuse("CheckFeatureSupport"); }
    HRESULT CreateDescriptorHeap(const D3D12_DESCRIPTOR_HEAP_DESC*, const IID&, void**) override {
        refuse("CreateDescriptorHeap");
    }
    // The number goes straight into the caller's pointer arithmetic. With an increment of 32, the
    // descriptor at index 3 lies at the start of the heap plus 96 bytes, so a made-up value would
    // give handles to wrong places, with nothing to report it at this call.
    UINT GetDescriptorHandleIncrementSize(D3D12_DESCRIPTOR_HEAP_TYPE) override {
        refuse("GetDescriptorHandleIncrementSize");
    }
    // Gets the root signature as serialized bytes and their size, while RootSignature in
    // pipelines.hpp is built from a D3D12_ROOT_SIGNATURE_DESC. An override has to get the
    // description back out of the bytes before it can construct one.
    HRESULT CreateRootSignature(UINT, const void*, SIZE_T, const IID&, void**) override {
        refuse("CreateRootSignature");
    }
    // The methods that write views have no return value and name their target by a bare CPU
    // handle. A call that did nothing would leave the old contents in the descriptor and show up
    // only when a shader reads it.
    void CreateConstantBufferView(const D3D12_CONSTANT_BUFFER_VIEW_DESC*, D3D12_CPU_DESCRIPTOR_HANDLE) override {
        refuse("CreateConstantBufferView");
    }
    void CreateShaderResourceView(ID3D12Resource*, const D3D12_SHADER_RESOURCE_VIEW_DESC*,
                                  D3D12_CPU_DESCRIPTOR_HANDLE) override {
        refuse("CreateShaderResourceView");
    }
    void CreateUnorderedAccessView(ID3D12Resource*, ID3D12Resource*, const D3D12_UNORDERED_ACCESS_VIEW_DESC*,
                                   D3D12_CPU_DESCRIPTOR_HANDLE) override {
        refuse("CreateUnorderedAccessView");
    }
    void CreateRenderTargetView(ID3D12Resource*, const D3D12_RENDER_TARGET_VIEW_DESC*,
                                D3D12_CPU_DESCRIPTOR_HANDLE) override {
        refuse("CreateRenderTargetView");
    }
    void CreateDepthStencilView(ID3D12Resource*, const D3D12_DEPTH_STENCIL_VIEW_DESC*,
                                D3D12_CPU_DESCRIPTOR_HANDLE) override {
        refuse("CreateDepthStencilView");
    }
    void CreateSampler(const D3D12_SAMPLER_DESC*, D3D12_CPU_DESCRIPTOR_HANDLE) override { refuse("CreateSampler"); }
    // Works on two lists of ranges whose lengths needn't match range by range: one destination
    // range of 4 descriptors may be filled from two source ranges of 2. CopyDescriptorsSimple is
    // the case of one range on each side, so an override of this can serve that one too, but not
    // the other way round without a loop.
    void CopyDescriptors(UINT, const D3D12_CPU_DESCRIPTOR_HANDLE*, const UINT*, UINT,
                         const D3D12_CPU_DESCRIPTOR_HANDLE*, const UINT*, D3D12_DESCRIPTOR_HEAP_TYPE) override {
        refuse("CopyDescriptors");
    }
    void CopyDescriptorsSimple(UINT, D3D12_CPU_DESCRIPTOR_HANDLE, D3D12_CPU_DESCRIPTOR_HANDLE,
                               D3D12_DESCRIPTOR_HEAP_TYPE) override {
        refuse("CopyDescriptorsSimple");
    }
    D3D12_RESOURCE_ALLOCATION_INFO GetResourceAllocationInfo(UINT, UINT, const D3D12_RESOURCE_DESC*) override {
        refuse("GetResourceAllocationInfo");
    }
    // Another struct returned by value, without a way to say that a heap type is unknown.
    D3D12_HEAP_PROPERTIES GetCustomHeapProperties(UINT, D3D12_HEAP_TYPE) override { refuse("GetCustomHeapProperties"); }
    HRESULT CreateCommittedResource(const D3D12_HEAP_PROPERTIES*, D3D12_HEAP_FLAGS, const D3D12_RESOURCE_DESC*,
                                    D3D12_RESOURCE_STATES, const D3D12_CLEAR_VALUE*, const IID&, void**) override {
        refuse("CreateCommittedResource");
    }
    HRESULT CreateHeap(const D3D12_HEAP_DESC*, const IID&, void**) override { refuse("CreateHeap"); }
    HRESULT CreatePlacedResource(ID3D12Heap*, UINT64, const D3D12_RESOURCE_DESC*, D3D12_RESOURCE_STATES,
                                 const D3D12_CLEAR_VALUE*, const IID&, void**) override {
        refuse("CreatePlacedResource");
    }
    HRESULT CreateReservedResource(const D3D12_RESOURCE_DESC*, D3D12_RESOURCE_STATES, const D3D12_CLEAR_VALUE*,
                                   const IID&, void**) override {
        refuse("CreateReservedResource");
    }
    HRESULT CreateSharedHandle(ID3D12DeviceChild*, const SECURITY_ATTRIBUTES*, DWORD, LPCWSTR, HANDLE*) override {
        refuse("CreateSharedHandle");
    }
    HRESULT OpenSharedHandle(HANDLE, const IID&, void**) override { refuse("OpenSharedHandle"); }
    // Gives out a HANDLE and not an interface, so the usual pair of an IID and a void pointer is
    // missing here.
    HRESULT OpenSharedHandleByName(LPCWSTR, DWORD, HANDLE*) override { refuse("OpenSharedHandleByName"); }
    HRESULT MakeResident(UINT, ID3D12Pageable* const*) override { refuse("MakeResident"); }
    HRESULT Evict(UINT, ID3D12Pageable* const*) override { refuse("Evict"); }
    HRESULT CreateFence(UINT64, D3D12_FENCE_FLAGS, const IID&, void**) override { refuse("CreateFence"); }
    // Any code returned here makes a statement: S_OK says that the device still works, an error
    // says that it is lost. The refusal says neither. Code that asks for the reason after some
    // other failure will therefore end with this message and not with the one about the first
    // failure.
    HRESULT GetDeviceRemovedReason() override { refuse("GetDeviceRemovedReason"); }
    void GetCopyableFootprints(const D3D12_RESOURCE_DESC*, UINT, UINT, UINT64, D3D12_PLACED_SUBRESOURCE_FOOTPRINT*,
                               UINT*, UINT64*, UINT64*) override {
        refuse("GetCopyableFootprints");
    }
    HRESULT CreateQueryHeap(const D3D12_QUERY_HEAP_DESC*, const IID&, void**) override { refuse("CreateQueryHeap"); }
    HRESULT SetStablePowerState(BOOL) override { refuse("SetStablePowerState"); }
    HRESULT CreateCommandSignature(const D3D12_COMMAND_SIGNATURE_DESC*, ID3D12RootSignature*, const IID&,
                                   void**) override {
        refuse("CreateCommandSignature");
    }
    void GetResourceTiling(ID3D12Resource*, UINT*, D3D12_PACKED_MIP_INFO*, D3D12_TILE_SHAPE*, UINT*, UINT,
                           D3D12_SUBRESOURCE_TILING*) override {
        refuse("GetResourceTiling");
    }
    // A caller compares the LUID with those of adapters, as EnumAdapterByLuid of the factory does.
    // An invented one would match nothing, or the wrong adapter.
    LUID GetAdapterLuid() override { refuse("GetAdapterLuid"); }
    // The last four methods come from ID3D12Object, the base of the Direct3D objects here, so they
    // return at the end of the other Direct3D 12 structs. Each interface has its own copy of them,
    // and an override in one deriving class doesn't help another.
    HRESULT GetPrivateData(const GUID&, UINT*, void*) override { refuse("GetPrivateData"); }
    HRESULT SetPrivateData(const GUID&, UINT, const void*) override { refuse("SetPrivateData"); }
    HRESULT SetPrivateDataInterface(const GUID&, const IUnknown*) override { refuse("SetPrivateDataInterface"); }
    // Naming an object has no effect on rendering, yet it ends the process like any other refused
    // call. Code that labels its objects for debugging needs an override, if only one that returns
    // S_OK.
    HRESULT SetName(LPCWSTR) override { refuse("SetName"); }
};

// Ordered like the device, from the methods of ID3D12GraphicsCommandList4 down to those of
// ID3D12Object. Most of them return nothing, as Direct3D 12 reports errors of recording only at
// Close; the abort shows a missing command where it is recorded, with its caller on the stack.
struct RefusingD3D12GraphicsCommandList4 : ID3D12GraphicsCommandList4 {
    // Belongs with EndRenderPass. An override of only one of them would still end the process at
    // the other.
    void BeginRenderPass(UINT, const D3D12_RENDER_PASS_RENDER_TARGET_DESC*, const D3D12_RENDER_PASS_DEPTH_STENCIL_DESC*,
                         D3D12_RENDER_PASS_FLAGS) override {
        refuse("BeginRenderPass");
    }
    void EndRenderPass() override { refuse("EndRenderPass"); }
    void InitializeMetaCommand(ID3D12MetaCommand*, const void*, SIZE_T) override { refuse("InitializeMetaCommand"); }
    void ExecuteMetaCommand(ID3D12MetaCommand*, const void*, SIZE_T) override { refuse("ExecuteMetaCommand"); }
    void
    BuildRaytracingAccelerationStructure(const D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_DESC*, UINT,
                                         const D3D12_RAYTRACING_ACCELERATION_STRUCTURE_POSTBUILD_INFO_DESC*) override {
        refuse("BuildRaytracingAccelerationStructure");
    }
    void
    EmitRaytracingAccelerationStructurePostbuildInfo(const D3D12_RAYTRACING_ACCELERATION_STRUCTURE_POSTBUILD_INFO_DESC*,
                                                     UINT, const D3D12_GPU_VIRTUAL_ADDRESS*) override {
        refuse("EmitRaytracingAccelerationStructurePostbuildInfo");
    }
    void CopyRaytracingAccelerationStructure(D3D12_GPU_VIRTUAL_ADDRESS, D3D12_GPU_VIRTUAL_ADDRESS,
                                             D3D12_RAYTRACING_ACCELERATION_STRUCTURE_COPY_MODE) override {
        refuse("CopyRaytracingAccelerationStructure");
    }
    // Takes a state object, for ray tracing, whereas SetPipelineState takes an
    // ID3D12PipelineState. The 1 at the end doesn't mean that this can stand in for the other.
    void SetPipelineState1(ID3D12StateObject*) override { refuse("SetPipelineState1"); }
    void DispatchRays(const D3D12_DISPATCH_RAYS_DESC*) override { refuse("DispatchRays"); }
    // The one method that ID3D12GraphicsCommandList3 adds; WriteBufferImmediate after it is the
    // one of ID3D12GraphicsCommandList2.
    void SetProtectedResourceSession(ID3D12ProtectedResourceSession*) override {
        refuse("SetProtectedResourceSession");
    }
    void WriteBufferImmediate(UINT, const D3D12_WRITEBUFFERIMMEDIATE_PARAMETER*,
                              const D3D12_WRITEBUFFERIMMEDIATE_MODE*) override {
        refuse("WriteBufferImmediate");
    }
    // From here to SetViewInstanceMask come the methods of ID3D12GraphicsCommandList1. The two
    // atomic copies differ in the width of the value, 4 bytes here and 8 in the next.
    void AtomicCopyBufferUINT(ID3D12Resource*, UINT64, ID3D12Resource*, UINT64, UINT, ID3D12Resource* const*,
                              const D3D12_SUBRESOURCE_RANGE_UINT64*) override {
        refuse("AtomicCopyBufferUINT");
    }
    void AtomicCopyBufferUINT64(ID3D12Resource*, UINT64, ID3D12Resource*, UINT64, UINT, ID3D12Resource* const*,
                                const D3D12_SUBRESOURCE_RANGE_UINT64*) override {
        refuse("AtomicCopyBufferUINT64");
    }
    void OMSetDepthBounds(FLOAT, FLOAT) override { refuse("OMSetDepthBounds"); }
    void SetSamplePositions(UINT, UINT, D3D12_SAMPLE_POSITION*) override { refuse("SetSamplePositions"); }
    void ResolveSubresourceRegion(ID3D12Resource*, UINT, UINT, UINT, ID3D12Resource*, UINT, D3D12_RECT*, DXGI_FORMAT,
                                  D3D12_RESOLVE_MODE) override {
        refuse("ResolveSubresourceRegion");
    }
    void SetViewInstanceMask(UINT) override { refuse("SetViewInstanceMask"); }
    // From here to ExecuteIndirect come the methods of the first ID3D12GraphicsCommandList. Close
    // returns the HRESULT by which errors of the recording reach the caller, so an override that
    // finds an error in an earlier void method can keep it until then.
    HRESULT Close() override { refuse("Close"); }
    HRESULT Reset(ID3D12CommandAllocator*, ID3D12PipelineState*) override { refuse("Reset"); }
    void ClearState(ID3D12PipelineState*) override { refuse("ClearState"); }
    // What a draw does depends on state that earlier calls have set. PipelineState::get wants a
    // Draw with strides and topology, so a draw is the first moment at which both are settled and
    // the pipeline can be chosen.
    void DrawInstanced(UINT, UINT, UINT, UINT) override { refuse("DrawInstanced"); }
    void DrawIndexedInstanced(UINT, UINT, UINT, INT, UINT) override { refuse("DrawIndexedInstanced"); }
    void Dispatch(UINT, UINT, UINT) override { refuse("Dispatch"); }
    void CopyBufferRegion(ID3D12Resource*, UINT64, ID3D12Resource*, UINT64, UINT64) override {
        refuse("CopyBufferRegion");
    }
    void CopyTextureRegion(const D3D12_TEXTURE_COPY_LOCATION*, UINT, UINT, UINT, const D3D12_TEXTURE_COPY_LOCATION*,
                           const D3D12_BOX*) override {
        refuse("CopyTextureRegion");
    }
    void CopyResource(ID3D12Resource*, ID3D12Resource*) override { refuse("CopyResource"); }
    void CopyTiles(ID3D12Resource*, const D3D12_TILED_RESOURCE_COORDINATE*, const D3D12_TILE_REGION_SIZE*,
                   ID3D12Resource*, UINT64, D3D12_TILE_COPY_FLAGS) override {
        refuse("CopyTiles");
    }
    void ResolveSubresource(ID3D12Resource*, UINT, ID3D12Resource*, UINT, DXGI_FORMAT) override {
        refuse("ResolveSubresource");
    }
    // In Direct3D 12 the pipeline description names only the kind of primitive, and the exact
    // topology is set here. PipelineState::Draw has a field for it, since Vulkan wants it with the
    // pipeline, so an override has to remember it for the following draws.
    void IASetPrimitiveTopology(D3D12_PRIMITIVE_TOPOLOGY) override { refuse("IASetPrimitiveTopology"); }
    void RSSetViewports(UINT, const D3D12_VIEWPORT*) override { refuse("RSSetViewports"); }
    void RSSetScissorRects(UINT, const D3D12_RECT*) override { refuse("RSSetScissorRects"); }
    // An array parameter is a pointer in C++, so the 4 is not checked; it only says how many
    // floats the callee may read. The same holds for the colours and values of the clear methods
    // below.
    void OMSetBlendFactor(const FLOAT[4]) override { refuse("OMSetBlendFactor"); }
    void OMSetStencilRef(UINT) override { refuse("OMSetStencilRef"); }
    void SetPipelineState(ID3D12PipelineState*) override { refuse("SetPipelineState"); }
    void ResourceBarrier(UINT, const D3D12_RESOURCE_BARRIER*) override { refuse("ResourceBarrier"); }
    void ExecuteBundle(ID3D12GraphicsCommandList*) override { refuse("ExecuteBundle"); }
    void SetDescriptorHeaps(UINT, ID3D12DescriptorHeap* const*) override { refuse("SetDescriptorHeaps"); }
    void SetComputeRootSignature(ID3D12RootSignature*) override { refuse("SetComputeRootSignature"); }
    void SetGraphicsRootSignature(ID3D12RootSignature*) override { refuse("SetGraphicsRootSignature"); }
    // The compute and the graphics half of the root state are set by separate methods and don't
    // affect each other, so each has to be overridden. The first number is the index of the root
    // parameter, which RootSignature::Range carries as well, and the handle is where the table
    // starts.
    void SetComputeRootDescriptorTable(UINT, D3D12_GPU_DESCRIPTOR_HANDLE) override {
        refuse("SetComputeRootDescriptorTable");
    }
    void SetGraphicsRootDescriptorTable(UINT, D3D12_GPU_DESCRIPTOR_HANDLE) override {
        refuse("SetGraphicsRootDescriptorTable");
    }
    void SetComputeRoot32BitConstant(UINT, UINT, UINT) override { refuse("SetComputeRoot32BitConstant"); }
    void SetGraphicsRoot32BitConstant(UINT, UINT, UINT) override { refuse("SetGraphicsRoot32BitConstant"); }
    // Count and offset are in 32-bit values, while RootSignature::Constants keeps its size in
    // bytes. For example, 4 values at offset 2 cover the bytes from 8 up to 24, so an override has
    // to multiply by 4 before it compares the two.
    void SetComputeRoot32BitConstants(UINT, UINT, const void*, UINT) override {
        refuse("SetComputeRoot32BitConstants");
    }
    void SetGraphicsRoot32BitConstants(UINT, UINT, const void*, UINT) override {
        refuse("SetGraphicsRoot32BitConstants");
    }
    // This and the five after it bind a buffer by its address, without a descriptor in a heap. An
    // override gets only a number and has to find the resource that this address lies in, which
    // may be an offset into the middle of a buffer.
    void SetComputeRootConstantBufferView(UINT, D3D12_GPU_VIRTUAL_ADDRESS) override {
        refuse("SetComputeRootConstantBufferView");
    }
    void SetGraphicsRootConstantBufferView(UINT, D3D12_GPU_VIRTUAL_ADDRESS) override {
        refuse("SetGraphicsRootConstantBufferView");
    }
    void SetComputeRootShaderResourceView(UINT, D3D12_GPU_VIRTUAL_ADDRESS) override {
        refuse("SetComputeRootShaderResourceView");
    }
    void SetGraphicsRootShaderResourceView(UINT, D3D12_GPU_VIRTUAL_ADDRESS) override {
        refuse("SetGraphicsRootShaderResourceView");
    }
    void SetComputeRootUnorderedAccessView(UINT, D3D12_GPU_VIRTUAL_ADDRESS) override {
        refuse("SetComputeRootUnorderedAccessView");
    }
    void SetGraphicsRootUnorderedAccessView(UINT, D3D12_GPU_VIRTUAL_ADDRESS) override {
        refuse("SetGraphicsRootUnorderedAccessView");
    }
    void IASetIndexBuffer(const D3D12_INDEX_BUFFER_VIEW*) override { refuse("IASetIndexBuffer"); }
    // The stride of each vertex buffer comes with its view here and not with the Direct3D
    // pipeline. PipelineState::Draw keeps one for each input slot, so an override has to file them
    // by slot: two views set from slot 3 on belong to the slots 3 and 4.
    void IASetVertexBuffers(UINT, UINT, const D3D12_VERTEX_BUFFER_VIEW*) override { refuse("IASetVertexBuffers"); }
    void SOSetTargets(UINT, UINT, const D3D12_STREAM_OUTPUT_BUFFER_VIEW*) override { refuse("SOSetTargets"); }
    void OMSetRenderTargets(UINT, const D3D12_CPU_DESCRIPTOR_HANDLE*, BOOL,
                            const D3D12_CPU_DESCRIPTOR_HANDLE*) override {
        refuse("OMSetRenderTargets");
    }
    void ClearDepthStencilView(D3D12_CPU_DESCRIPTOR_HANDLE, D3D12_CLEAR_FLAGS, FLOAT, UINT8, UINT,
                               const D3D12_RECT*) override {
        refuse("ClearDepthStencilView");
    }
    void ClearRenderTargetView(D3D12_CPU_DESCRIPTOR_HANDLE, const FLOAT[4], UINT, const D3D12_RECT*) override {
        refuse("ClearRenderTargetView");
    }
    // Wants the same view twice, as a GPU handle and as a CPU handle, together with the resource.
    // The values are integers here and floats in the next method, and neither serves for the
    // other.
    void ClearUnorderedAccessViewUint(D3D12_GPU_DESCRIPTOR_HANDLE, D3D12_CPU_DESCRIPTOR_HANDLE, ID3D12Resource*,
                                      const UINT[4], UINT, const D3D12_RECT*) override {
        refuse("ClearUnorderedAccessViewUint");
    }
    void ClearUnorderedAccessViewFloat(D3D12_GPU_DESCRIPTOR_HANDLE, D3D12_CPU_DESCRIPTOR_HANDLE, ID3D12Resource*,
                                       const FLOAT[4], UINT, const D3D12_RECT*) override {
        refuse("ClearUnorderedAccessViewFloat");
    }
    void DiscardResource(ID3D12Resource*, const D3D12_DISCARD_REGION*) override { refuse("DiscardResource"); }
    void BeginQuery(ID3D12QueryHeap*, D3D12_QUERY_TYPE, UINT) override { refuse("BeginQuery"); }
    void EndQuery(ID3D12QueryHeap*, D3D12_QUERY_TYPE, UINT) override { refuse("EndQuery"); }
    void ResolveQueryData(ID3D12QueryHeap*, D3D12_QUERY_TYPE, UINT, UINT, ID3D12Resource*, UINT64) override {
        refuse("ResolveQueryData");
    }
    void SetPredication(ID3D12Resource*, UINT64, D3D12_PREDICATION_OP) override { refuse("SetPredication"); }
    void SetMarker(UINT, const void*, UINT) override { refuse("SetMarker"); }
    void BeginEvent(UINT, const void*, UINT) override { refuse("BeginEvent"); }
    void EndEvent() override { refuse("EndEvent"); }
    void ExecuteIndirect(ID3D12CommandSignature*, UINT, ID3D12Resource*, UINT64, ID3D12Resource*, UINT64) override {
        refuse("ExecuteIndirect");
    }
    // The only method of ID3D12CommandList, the type in which ExecuteCommandLists of the queue
    // gets its lists. GetDevice after it comes from ID3D12DeviceChild.
    D3D12_COMMAND_LIST_TYPE GetType() override { refuse("GetType"); }
    HRESULT GetDevice(const IID&, void**) override { refuse("GetDevice"); }
    HRESULT GetPrivateData(const GUID&, UINT*, void*) override { refuse("GetPrivateData"); }
    HRESULT SetPrivateData(const GUID&, UINT, const void*) override { refuse("SetPrivateData"); }
    HRESULT SetPrivateDataInterface(const GUID&, const IUnknown*) override { refuse("SetPrivateDataInterface"); }
    HRESULT SetName(LPCWSTR) override { refuse("SetName"); }
};

// Each method that hands work to the GPU or orders it against fences is on this interface. The
// refusal happens on the thread that calls, at the time of the call, so it can't be mistaken for
// an error of work submitted earlier.
struct RefusingD3D12CommandQueue : ID3D12CommandQueue {
    void UpdateTileMappings(ID3D12Resource*, UINT, const D3D12_TILED_RESOURCE_COORDINATE*,
                            const D3D12_TILE_REGION_SIZE*, ID3D12Heap*, UINT, const D3D12_TILE_RANGE_FLAGS*,
                            const UINT*, const UINT*, D3D12_TILE_MAPPING_FLAGS) override {
        refuse("UpdateTileMappings");
    }
    void CopyTileMappings(ID3D12Resource*, const D3D12_TILED_RESOURCE_COORDINATE*, ID3D12Resource*,
                          const D3D12_TILED_RESOURCE_COORDINATE*, const D3D12_TILE_REGION_SIZE*,
                          D3D12_TILE_MAPPING_FLAGS) override {
        refuse("CopyTileMappings");
    }
    // Gets the lists as the base type ID3D12CommandList, so an override has to cast them to its
    // own class before it can reach what they recorded.
    void ExecuteCommandLists(UINT, ID3D12CommandList* const*) override { refuse("ExecuteCommandLists"); }
    void SetMarker(UINT, const void*, UINT) override { refuse("SetMarker"); }
    void BeginEvent(UINT, const void*, UINT) override { refuse("BeginEvent"); }
    void EndEvent() override { refuse("EndEvent"); }
    // Sets the fence from the GPU's side, once the work submitted before is done. ID3D12Fence has
    // a Signal too, which sets it from the CPU at once; both print the same name when refused.
    HRESULT Signal(ID3D12Fence*, UINT64) override { refuse("Signal"); }
    HRESULT Wait(ID3D12Fence*, UINT64) override { refuse("Wait"); }
    // Callers divide by this to turn ticks into seconds, so a zero put here to satisfy them would
    // only move the trouble into their arithmetic.
    HRESULT GetTimestampFrequency(UINT64*) override { refuse("GetTimestampFrequency"); }
    HRESULT GetClockCalibration(UINT64*, UINT64*) override { refuse("GetClockCalibration"); }
    D3D12_COMMAND_QUEUE_DESC GetDesc() override { refuse("GetDesc"); }
    HRESULT GetDevice(const IID&, void**) override { refuse("GetDevice"); }
    HRESULT GetPrivateData(const GUID&, UINT*, void*) override { refuse("GetPrivateData"); }
    HRESULT SetPrivateData(const GUID&, UINT, const void*) override { refuse("SetPrivateData"); }
    HRESULT SetPrivateDataInterface(const GUID&, const IUnknown*) override { refuse("SetPrivateDataInterface"); }
    HRESULT SetName(LPCWSTR) override { refuse("SetName"); }
};

// Reset is the one method that the interface has of its own; the rest comes from ID3D12DeviceChild
// and ID3D12Object. A command list has a Reset as well, with other parameters and the same
// message.
struct RefusingD3D12CommandAllocator : ID3D12CommandAllocator {
    HRESULT Reset() override { refuse("Reset"); }
    HRESULT GetDevice(const IID&, void**) override { refuse("GetDevice"); }
    HRESULT GetPrivateData(const GUID&, UINT*, void*) override { refuse("GetPrivateData"); }
    HRESULT SetPrivateData(const GUID&, UINT, const void*) override { refuse("SetPrivateData"); }
    HRESULT SetPrivateDataInterface(const GUID&, const IUnknown*) override { refuse("SetPrivateDataInterface"); }
    HRESULT SetName(LPCWSTR) override { refuse("SetName"); }
};

// The two start handles are separate methods as they address the same descriptors from different
// sides: the CPU one is for writing and copying descriptors, the GPU one for setting tables.
struct RefusingD3D12DescriptorHeap : ID3D12DescriptorHeap {
    D3D12_DESCRIPTOR_HEAP_DESC GetDesc() override { refuse("GetDesc"); }
    D3D12_CPU_DESCRIPTOR_HANDLE GetCPUDescriptorHandleForHeapStart() override {
        refuse("GetCPUDescriptorHandleForHeapStart");
    }
    D3D12_GPU_DESCRIPTOR_HANDLE GetGPUDescriptorHandleForHeapStart() override {
        refuse("GetGPUDescriptorHandleForHeapStart");
    }
    HRESULT GetDevice(const IID&, void**) override { refuse("GetDevice"); }
    HRESULT GetPrivateData(const GUID&, UINT*, void*) override { refuse("GetPrivateData"); }
    HRESULT SetPrivateData(const GUID&, UINT, const void*) override { refuse("SetPrivateData"); }
    HRESULT SetPrivateDataInterface(const GUID&, const IUnknown*) override { refuse("SetPrivateDataInterface"); }
    HRESULT SetName(LPCWSTR) override { refuse("SetName"); }
};

// Fences are what callers wait on, so a quiet default could hang a test: a loop that waits until
// GetCompletedValue reaches 5 would never end if 0 came back each time. The abort makes that
// visible at the first question.
struct RefusingD3D12Fence : ID3D12Fence {
    UINT64 GetCompletedValue() override { refuse("GetCompletedValue"); }
    // An override has to cope with a value that is reached already: the event must then be set at
    // once, because no later Signal may come to do it.
    HRESULT SetEventOnCompletion(UINT64, HANDLE) override { refuse("SetEventOnCompletion"); }
    HRESULT Signal(UINT64) override { refuse("Signal"); }
    HRESULT GetDevice(const IID&, void**) override { refuse("GetDevice"); }
    HRESULT GetPrivateData(const GUID&, UINT*, void*) override { refuse("GetPrivateData"); }
    HRESULT SetPrivateData(const GUID&, UINT, const void*) override { refuse("SetPrivateData"); }
    HRESULT SetPrivateDataInterface(const GUID&, const IUnknown*) override { refuse("SetPrivateDataInterface"); }
    HRESULT SetName(LPCWSTR) override { refuse("SetName"); }
};

// The base of PipelineState in pipelines.hpp, by way of Counted. PipelineState declares none of
// these methods itself, so they stay refused on it unless Counted supplies them.
struct RefusingD3D12PipelineState : ID3D12PipelineState {
    HRESULT GetCachedBlob(ID3DBlob**) override { refuse("GetCachedBlob"); }
    HRESULT GetDevice(const IID&, void**) override { refuse("GetDevice"); }
    HRESULT GetPrivateData(const GUID&, UINT*, void*) override { refuse("GetPrivateData"); }
    HRESULT SetPrivateData(const GUID&, UINT, const void*) override { refuse("SetPrivateData"); }
    HRESULT SetPrivateDataInterface(const GUID&, const IUnknown*) override { refuse("SetPrivateDataInterface"); }
    HRESULT SetName(LPCWSTR) override { refuse("SetName"); }
};

// Buffers and textures share this interface, so an override has to tell the two apart itself. An
// address from GetGPUVirtualAddress, for one, has a meaning only for buffers.
struct RefusingD3D12Resource : ID3D12Resource {
    // The pointer comes back through the last parameter, which may be null when the caller only
    // wants the resource mapped. Unmap is a method of its own and needs its own override, or a
    // mapped resource ends the process when it is let go.
    HRESULT Map(UINT, const D3D12_RANGE*, void**) override { refuse("Map"); }
    void Unmap(UINT, const D3D12_RANGE*) override { refuse("Unmap"); }
    D3D12_RESOURCE_DESC GetDesc() override { refuse("GetDesc"); }
    D3D12_GPU_VIRTUAL_ADDRESS GetGPUVirtualAddress() override { refuse("GetGPUVirtualAddress"); }
    HRESULT WriteToSubresource(UINT, const D3D12_BOX*, const void*, UINT, UINT) override {
        refuse("WriteToSubresource");
    }
    HRESULT ReadFromSubresource(void*, UINT, UINT, UINT, const D3D12_BOX*) override { refuse("ReadFromSubresource"); }
    HRESULT GetHeapProperties(D3D12_HEAP_PROPERTIES*, D3D12_HEAP_FLAGS*) override { refuse("GetHeapProperties"); }
    HRESULT GetDevice(const IID&, void**) override { refuse("GetDevice"); }
    HRESULT GetPrivateData(const GUID&, UINT*, void*) override { refuse("GetPrivateData"); }
    HRESULT SetPrivateData(const GUID&, UINT, const void*) override { refuse("SetPrivateData"); }
    HRESULT SetPrivateDataInterface(const GUID&, const IUnknown*) override { refuse("SetPrivateDataInterface"); }
    HRESULT SetName(LPCWSTR) override { refuse("SetName"); }
};

// The interface adds nothing to its bases, so what a root signature contains can't be asked
// through it. Code that gets one as ID3D12RootSignature, like the private constructor of
// PipelineState, needs the concrete class to read its ranges and constants.
struct RefusingD3D12RootSignature : ID3D12RootSignature {
    HRESULT GetDevice(const IID&, void**) override { refuse("GetDevice"); }
    HRESULT GetPrivateData(const GUID&, UINT*, void*) override { refuse("GetPrivateData"); }
    HRESULT SetPrivateData(const GUID&, UINT, const void*) override { refuse("SetPrivateData"); }
    HRESULT SetPrivateDataInterface(const GUID&, const IUnknown*) override { refuse("SetPrivateDataInterface"); }
    HRESULT SetName(LPCWSTR) override { refuse("SetName"); }
};

// Like the root signature it has no methods of its own. Its stack sizes and shader identifiers are
// on another interface, ID3D12StateObjectProperties, which this struct doesn't derive from.
struct RefusingD3D12StateObject : ID3D12StateObject {
    HRESULT GetDevice(const IID&, void**) override { refuse("GetDevice"); }
    HRESULT GetPrivateData(const GUID&, UINT*, void*) override { refuse("GetPrivateData"); }
    HRESULT SetPrivateData(const GUID&, UINT, const void*) override { refuse("SetPrivateData"); }
    HRESULT SetPrivateDataInterface(const GUID&, const IUnknown*) override { refuse("SetPrivateDataInterface"); }
    HRESULT SetName(LPCWSTR) override { refuse("SetName"); }
};

// ID3DBlob, as in GetCachedBlob above, is another name for this type. It derives straight from
// IUnknown, so it has no name, private data or device, and these two methods are all that is
// refused.
struct RefusingD3D10Blob : ID3D10Blob {
    LPVOID GetBufferPointer() override { refuse("GetBufferPointer"); }
    SIZE_T GetBufferSize() override { refuse("GetBufferSize"); }
};

// Runs from the methods of IDXGIFactory4 down to those of IDXGIObject. DXGI objects don't derive
// from ID3D12Object: they have private data and a parent, but no SetName.
struct RefusingDXGIFactory4 : IDXGIFactory4 {
    HRESULT EnumAdapterByLuid(LUID, const IID&, void**) override { refuse("EnumAdapterByLuid"); }
    HRESULT EnumWarpAdapter(const IID&, void**) override { refuse("EnumWarpAdapter"); }
    UINT GetCreationFlags() override { refuse("GetCreationFlags"); }
    // WINBOOL is the headers' other name for BOOL, an int. False would be a valid answer to this
    // question, but it too has to be given by an override.
    WINBOOL IsWindowedStereoEnabled() override { refuse("IsWindowedStereoEnabled"); }
    // The first parameter is called a device in DXGI, but for Direct3D 12 it is the command queue,
    // passed as IUnknown. An override has to get its queue out of that, and hands out an
    // IDXGISwapChain1 even if its object supports the newer IDXGISwapChain3.
    HRESULT CreateSwapChainForHwnd(IUnknown*, HWND, const DXGI_SWAP_CHAIN_DESC1*,
                                   const DXGI_SWAP_CHAIN_FULLSCREEN_DESC*, IDXGIOutput*, IDXGISwapChain1**) override {
        refuse("CreateSwapChainForHwnd");
    }
    HRESULT CreateSwapChainForCoreWindow(IUnknown*, IUnknown*, const DXGI_SWAP_CHAIN_DESC1*, IDXGIOutput*,
                                         IDXGISwapChain1**) override {
        refuse("CreateSwapChainForCoreWindow");
    }
    HRESULT GetSharedResourceAdapterLuid(HANDLE, LUID*) override { refuse("GetSharedResourceAdapterLuid"); }
    HRESULT RegisterStereoStatusWindow(HWND, UINT, DWORD*) override { refuse("RegisterStereoStatusWindow"); }
    HRESULT RegisterStereoStatusEvent(HANDLE, DWORD*) override { refuse("RegisterStereoStatusEvent"); }
    void UnregisterStereoStatus(DWORD) override { refuse("UnregisterStereoStatus"); }
    HRESULT RegisterOcclusionStatusWindow(HWND, UINT, DWORD*) override { refuse("RegisterOcclusionStatusWindow"); }
    HRESULT RegisterOcclusionStatusEvent(HANDLE, DWORD*) override { refuse("RegisterOcclusionStatusEvent"); }
    void UnregisterOcclusionStatus(DWORD) override { refuse("UnregisterOcclusionStatus"); }
    HRESULT CreateSwapChainForComposition(IUnknown*, const DXGI_SWAP_CHAIN_DESC1*, IDXGIOutput*,
                                          IDXGISwapChain1**) override {
        refuse("CreateSwapChainForComposition");
    }
    // Callers count the index up from 0 until they get DXGI_ERROR_NOT_FOUND. An override must
    // return that past its last adapter, since a loop written in this way has no other end.
    // EnumAdapters does the same for the older adapter interface and is refused on its own.
    HRESULT EnumAdapters1(UINT, IDXGIAdapter1**) override { refuse("EnumAdapters1"); }
    WINBOOL IsCurrent() override { refuse("IsCurrent"); }
    HRESULT EnumAdapters(UINT, IDXGIAdapter**) override { refuse("EnumAdapters"); }
    // Often called right after a swap chain is made, to keep DXGI from acting on Alt+Enter. It is
    // needed even where there is no such behaviour to turn off, since the refusal ends the process
    // all the same.
    HRESULT MakeWindowAssociation(HWND, UINT) override { refuse("MakeWindowAssociation"); }
    HRESULT GetWindowAssociation(HWND*) override { refuse("GetWindowAssociation"); }
    HRESULT CreateSwapChain(IUnknown*, DXGI_SWAP_CHAIN_DESC*, IDXGISwapChain**) override { refuse("CreateSwapChain"); }
    HRESULT CreateSoftwareAdapter(HMODULE, IDXGIAdapter**) override { refuse("CreateSoftwareAdapter"); }
    HRESULT SetPrivateData(const GUID&, UINT, const void*) override { refuse("SetPrivateData"); }
    HRESULT SetPrivateDataInterface(const GUID&, const IUnknown*) override { refuse("SetPrivateDataInterface"); }
    HRESULT GetPrivateData(const GUID&, UINT*, void*) override { refuse("GetPrivateData"); }
    HRESULT GetParent(const IID&, void**) override { refuse("GetParent"); }
};

// GetDesc1 fills a larger structure than GetDesc, with flags that tell a software adapter, for
// example. They are separate methods, so a caller of the older one isn't served by an override of
// the newer.
struct RefusingDXGIAdapter1 : IDXGIAdapter1 {
    HRESULT GetDesc1(DXGI_ADAPTER_DESC1*) override { refuse("GetDesc1"); }
    // Follows the same pattern as the adapters: a failing code for index 0 would mean an adapter
    // without a screen, while the refusal ends the process.
    HRESULT EnumOutputs(UINT, IDXGIOutput**) override { refuse("EnumOutputs"); }
    HRESULT GetDesc(DXGI_ADAPTER_DESC*) override { refuse("GetDesc"); }
    HRESULT CheckInterfaceSupport(const GUID&, LARGE_INTEGER*) override { refuse("CheckInterfaceSupport"); }
    HRESULT SetPrivateData(const GUID&, UINT, const void*) override { refuse("SetPrivateData"); }
    HRESULT SetPrivateDataInterface(const GUID&, const IUnknown*) override { refuse("SetPrivateDataInterface"); }
    HRESULT GetPrivateData(const GUID&, UINT*, void*) override { refuse("GetPrivateData"); }
    HRESULT GetParent(const IID&, void**) override { refuse("GetParent"); }
};

// Ordered from IDXGISwapChain3 down through its older versions, IDXGIDeviceSubObject and
// IDXGIObject. Present and Present1, ResizeBuffers and ResizeBuffers1, and GetDesc and GetDesc1
// are pairs of separate methods; overriding one leaves the other refused.
struct RefusingDXGISwapChain3 : IDXGISwapChain3 {
    // Says which buffer the next frame goes into. The result is used as an index, so with 2
    // buffers only 0 and 1 are valid, and an override has to keep it in step with each present.
    UINT GetCurrentBackBufferIndex() override { refuse("GetCurrentBackBufferIndex"); }
    HRESULT CheckColorSpaceSupport(DXGI_COLOR_SPACE_TYPE, UINT*) override { refuse("CheckColorSpaceSupport"); }
    HRESULT SetColorSpace1(DXGI_COLOR_SPACE_TYPE) override { refuse("SetColorSpace1"); }
    HRESULT ResizeBuffers1(UINT, UINT, UINT, DXGI_FORMAT, UINT, const UINT*, IUnknown* const*) override {
        refuse("ResizeBuffers1");
    }
    HRESULT SetSourceSize(UINT, UINT) override { refuse("SetSourceSize"); }
    HRESULT GetSourceSize(UINT*, UINT*) override { refuse("GetSourceSize"); }
    HRESULT SetMaximumFrameLatency(UINT) override { refuse("SetMaximumFrameLatency"); }
    HRESULT GetMaximumFrameLatency(UINT*) override { refuse("GetMaximumFrameLatency"); }
    // Returns a bare handle that the caller will wait on. A null one couldn't be told apart from a
    // real object until the wait fails.
    HANDLE GetFrameLatencyWaitableObject() override { refuse("GetFrameLatencyWaitableObject"); }
    HRESULT SetMatrixTransform(const DXGI_MATRIX_3X2_F*) override { refuse("SetMatrixTransform"); }
    HRESULT GetMatrixTransform(DXGI_MATRIX_3X2_F*) override { refuse("GetMatrixTransform"); }
    HRESULT GetDesc1(DXGI_SWAP_CHAIN_DESC1*) override { refuse("GetDesc1"); }
    HRESULT GetFullscreenDesc(DXGI_SWAP_CHAIN_FULLSCREEN_DESC*) override { refuse("GetFullscreenDesc"); }
    HRESULT GetHwnd(HWND*) override { refuse("GetHwnd"); }
    HRESULT GetCoreWindow(const IID&, void**) override { refuse("GetCoreWindow"); }
    HRESULT Present1(UINT, UINT, const DXGI_PRESENT_PARAMETERS*) override { refuse("Present1"); }
    WINBOOL IsTemporaryMonoSupported() override { refuse("IsTemporaryMonoSupported"); }
    HRESULT GetRestrictToOutput(IDXGIOutput**) override { refuse("GetRestrictToOutput"); }
    HRESULT SetBackgroundColor(const DXGI_RGBA*) override { refuse("SetBackgroundColor"); }
    HRESULT GetBackgroundColor(DXGI_RGBA*) override { refuse("GetBackgroundColor"); }
    HRESULT SetRotation(DXGI_MODE_ROTATION) override { refuse("SetRotation"); }
    HRESULT GetRotation(DXGI_MODE_ROTATION*) override { refuse("GetRotation"); }
    // Success isn't only S_OK here: DXGI also has status codes such as DXGI_STATUS_OCCLUDED that
    // count as success. An override should expect callers that test with SUCCEEDED as well as ones
    // that compare with S_OK.
    HRESULT Present(UINT, UINT) override { refuse("Present"); }
    HRESULT GetBuffer(UINT, const IID&, void**) override { refuse("GetBuffer"); }
    HRESULT SetFullscreenState(WINBOOL, IDXGIOutput*) override { refuse("SetFullscreenState"); }
    HRESULT GetFullscreenState(WINBOOL*, IDXGIOutput**) override { refuse("GetFullscreenState"); }
    HRESULT GetDesc(DXGI_SWAP_CHAIN_DESC*) override { refuse("GetDesc"); }
    // Callers must let go of their references to the back buffers before this, so an override may
    // replace the buffers. Zero as the count and DXGI_FORMAT_UNKNOWN as the format mean that the
    // present ones stay, and an override has to handle them as such.
    HRESULT ResizeBuffers(UINT, UINT, UINT, DXGI_FORMAT, UINT) override { refuse("ResizeBuffers"); }
    HRESULT ResizeTarget(const DXGI_MODE_DESC*) override { refuse("ResizeTarget"); }
    HRESULT GetContainingOutput(IDXGIOutput**) override { refuse("GetContainingOutput"); }
    HRESULT GetFrameStatistics(DXGI_FRAME_STATISTICS*) override { refuse("GetFrameStatistics"); }
    HRESULT GetLastPresentCount(UINT*) override { refuse("GetLastPresentCount"); }
    // Comes from IDXGIDeviceSubObject, which the factory and the adapter don't have; this is why
    // GetDevice is missing in those two structs. GetParent, in turn, belongs to all three of them.
    HRESULT GetDevice(const IID&, void**) override { refuse("GetDevice"); }
    HRESULT SetPrivateData(const GUID&, UINT, const void*) override { refuse("SetPrivateData"); }
    HRESULT SetPrivateDataInterface(const GUID&, const IUnknown*) override { refuse("SetPrivateDataInterface"); }
    HRESULT GetPrivateData(const GUID&, UINT*, void*) override { refuse("GetPrivateData"); }
    HRESULT GetParent(const IID&, void**) override { refuse("GetParent"); }
};

} // namespace layer

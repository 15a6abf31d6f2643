/// What pictures don't show of the Direct3D 12 back end: what it tells the graphics API.
#include "renderer/gpu/d3d12/d3d12_buffer.hpp"
#include "renderer/gpu/d3d12/d3d12_command_list.hpp"
#include "renderer/gpu/d3d12/d3d12_conversions.hpp"
#include "renderer/gpu/d3d12/d3d12_descriptor_heap.hpp"
#include "renderer/gpu/d3d12/d3d12_descriptor_set.hpp"
#include "renderer/gpu/d3d12/d3d12_device.hpp"
#include "renderer/gpu/d3d12/d3d12_pipeline.hpp"
#include "renderer/gpu/d3d12/d3d12_pipeline_layout.hpp"
#include "renderer/gpu/d3d12/d3d12_shader.hpp"

#include "tests/renderer/gpu/resources.hpp"
#include "tests/support/d3d12/resources.hpp"

#include <algorithm>

using namespace Ulvo;

namespace {

// A list that only notes what it's told.
struct NotingList final : layer::Counted<layer::RefusingD3D12GraphicsCommandList4> {
    HRESULT Close() override { return S_OK; }
    // Makes one note for each call, however many barriers it carries, so tests can see what was
    // batched. The type is checked first because the kinds of barrier share a union; whatever
    // isn't a UAV barrier is read as a transition and written as \"before>after\" in the numbers
    // of the states.
    void ResourceBarrier(UINT count, const D3D12_RESOURCE_BARRIER* barriers) override {
        std::string note = "barrier";
        for (UINT i = 0; i < count; ++i)
            note += barriers[i].Type == D3D12_RESOURCE_BARRIER_TYPE_UAV
                        ? " writes"
                        : " " + std::to_string(barriers[i].Transition.StateBefore) + ">" +
                              std::to_string(barriers[i].Transition.StateAfter);
        notes.push_back(note);
    }
    // The horizontal place of the first sample is enough to recognise the positions. A call with
    // no samples goes back to the standard ones; it's noted without a number, and the array isn't
    // touched then.
    void SetSamplePositions(UINT samples, UINT, D3D12_SAMPLE_POSITION* positions) override {
        notes.push_back("positions" + (samples ? " " + std::to_string(positions[0].X) : ""));
    }
    void CopyTextureRegion(const D3D12_TEXTURE_COPY_LOCATION*, UINT, UINT, UINT, const D3D12_TEXTURE_COPY_LOCATION* src,
                           const D3D12_BOX*) override {
        // Reads the source as a placed footprint, which holds for copies from a buffer. For a copy
        // out of a texture that part of the union would hold a subresource index.
        footprint = src->PlacedFootprint.Footprint;
        notes.push_back("copy");
    }
    // Kept as a bare pointer without a reference, to be compared and not called.
    void SetPipelineState1(ID3D12StateObject* pipeline) override { rayPipeline = pipeline; }
    void DispatchRays(const D3D12_DISPATCH_RAYS_DESC* desc) override { rays = *desc; }
    void
    BuildRaytracingAccelerationStructure(const D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_DESC* desc, UINT,
                                         const D3D12_RAYTRACING_ACCELERATION_STRUCTURE_POSTBUILD_INFO_DESC*) override {
        // A shallow copy: the geometry pointer in it still leads to the caller's memory, which has
        // to live until the test has looked at it.
        build = *desc;
    }

    std::vector<std::string> notes;
    D3D12_SUBRESOURCE_FOOTPRINT footprint{};
    ID3D12StateObject* rayPipeline = nullptr;
    D3D12_DISPATCH_RAYS_DESC rays{};
    D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_DESC build{};
};

// Software traces no rays, so what answers for that is stood in for.
struct RayPipeline final : layer::Counted<layer::RefusingD3D12StateObject> {
    struct Properties final : layer::Counted<ID3D12StateObjectProperties> {
        // The identifier is the shader's own name, filled up with zeros to 32 bytes, so a test can
        // read names straight out of a binding table. Map entries stay where they are when others
        // are added, so a returned pointer remains good while this object lives and keeps the same
        // name's entry unchanged in size.
        void* GetShaderIdentifier(LPCWSTR name) override {
            std::string& identifier = identifiers[name];
            identifier.assign(name, name + std::wcslen(name));
            identifier.resize(D3D12_SHADER_IDENTIFIER_SIZE_IN_BYTES);
            return identifier.data();
        }
        UINT64 GetShaderStackSize(LPCWSTR) override { return 0; }
        UINT64 GetPipelineStackSize() override { return 0; }
        void SetPipelineStackSize(UINT64) override {}

        std::map<std::wstring, std::string> identifiers;
    };
    // Hands out new Properties whatever interface is asked for, which suits callers that want
    // nothing else from a state object.
    HRESULT QueryInterface(const IID&, void** out) override {
        return layer::give<ID3D12StateObjectProperties>(new Properties, out);
    }
};

// Stands in for the device where ray tracing is concerned. It notes the inputs it gets and answers
// with fixed sizes and a RayPipeline, so that the test can check descriptions without hardware
// that traces rays.
struct RayDevice final : layer::Counted<layer::RefusingD3D12Device8> {
    void GetRaytracingAccelerationStructurePrebuildInfo(
        const D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_INPUTS* inputs,
        D3D12_RAYTRACING_ACCELERATION_STRUCTURE_PREBUILD_INFO* info) override {
        // The sizes noted below are deliberately uneven: 257 and 1 show whether the caller rounds
        // up, to 512 and 256.
        asked = *inputs;
        *info = {.ResultDataMaxSizeInBytes = 257, .ScratchDataSizeInBytes = 1};
    }
    HRESULT CreateStateObject(const D3D12_STATE_OBJECT_DESC* desc, const IID&, void** out) override {
        // Starts afresh, so parts describe the latest state object alone, even when one grows from
        // another.
        parts.clear();
        for (UINT i = 0; i < desc->NumSubobjects; ++i) {
            const D3D12_STATE_SUBOBJECT& part = desc->pSubobjects[i];
            parts.push_back(part.Type);
            if (part.Type != D3D12_STATE_SUBOBJECT_TYPE_SUBOBJECT_TO_EXPORTS_ASSOCIATION) continue;
            const auto& association = *static_cast<const D3D12_SUBOBJECT_TO_EXPORTS_ASSOCIATION*>(part.pDesc);
            // An association refers to another subobject by its address in the same array. Here it
            // has to be the one just before it; an address taken before the array moved would fail
            // this check.
            EXPECT_EQ(association.pSubobjectToAssociate, &desc->pSubobjects[i - 1]);
            associated.push_back(association.NumExports);
        }
        return layer::give<ID3D12StateObject>(new RayPipeline, out);
    }
    HRESULT AddToStateObject(const D3D12_STATE_OBJECT_DESC* desc, ID3D12StateObject* previous, const IID& id,
                             void** out) override {
        // Notes the older object and then goes the way of a new one, so the parts of an addition
        // are checked like those of a whole pipeline.
        grownFrom = previous;
        return CreateStateObject(desc, id, out);
    }

    D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_INPUTS asked{};
    std::vector<D3D12_STATE_SUBOBJECT_TYPE> parts;
    std::vector<UINT> associated;
    ID3D12StateObject* grownFrom = nullptr;
};

class D3D12 : public ResourceTest {
protected:
    // The variable is set before the base class sets up, so that the setup runs with it.
    // Afterwards a command list is made the usual way and its Direct3D list is exchanged for the
    // noting one; what the back end records through commands then ends up in list. Attach takes
    // over the first reference without adding another.
    void SetUp() override {
        setenv("KESTRUN_TEST_GPU", "d3d12", true);
        ResourceTest::SetUp();
        list.Attach(new NotingList);
        commands = worker->commandQueue->createCommandList(RenderCommandListType::DIRECT);
        static_cast<D3D12CommandList&>(*commands).d3d = list.Get();
    }
    // The list goes before the worker whose queue made it. The suite's teardown runs here after
    // each test, so that nothing made for Direct3D 12 is left for tests that follow, and the test
    // framework runs it once more at the end; it has to bear being run twice.
    void TearDown() override {
        commands.reset();
        list.Reset();
        worker.reset();
        TearDownTestSuite();
        unsetenv("KESTRUN_TEST_GPU");
    }

    // The cast isn't checked. It holds because SetUp asks for the Direct3D 12 back end.
    static D3D12Device& d3d12Device() { return static_cast<D3D12Device&>(*device); }

    ComPtr<NotingList> list;
    std::unique_ptr<RenderCommandList> commands; // that go to it
};

} // namespace

TEST_F(D3D12, DescriptorsComeFromTheShortestRunWithRoom) {
    D3D12DescriptorHeap heap(d3d12Device().d3d.Get(), 100, D3D12_DESCRIPTOR_HEAP_TYPE_RTV);
    // Takes 0 to 69 in order; the run at 20 is twice as long as the others. The 30 from 70 to 99
    // stay free.
    for (const uint32_t offset : {0, 10, 20, 40, 50, 60}) // the rest stays free
        ASSERT_EQ(heap.allocate(offset == 20 ? 20 : 10), offset);
    // Free runs are now 0 to 9, 20 to 39, 50 to 59 and 70 to 99. Two of them have a length of ten,
    // and the one at 50 was freed before the one at 0.
    heap.free(20, 20);
    heap.free(50, 10);
    heap.free(0, 10);
    EXPECT_EQ(heap.allocate(10), 50u) << "of equal ones the one that was freed first";
    // The run at 0 is now the shortest with room. Taking five leaves five behind, which the next
    // call uses up exactly.
    EXPECT_EQ(heap.allocate(5), 0u);
    EXPECT_EQ(heap.allocate(5), 5u);
    EXPECT_EQ(heap.allocate(31), heap.none) << "fifty are free, but not together";
    // These three cover the ways to join: 60 meets the free run behind it, 40 the one before it,
    // and 50 closes the gap between both. The result is one run from 20 to 99, which is 80 long,
    // while 0 to 19 are still taken.
    heap.free(60, 10);
    heap.free(40, 10);
    heap.free(50, 10);
    EXPECT_EQ(heap.allocate(80), 20u) << "neighbours are one run again";
    EXPECT_EQ(heap.allocate(1), heap.none);
}

// Descriptors are numbered through the whole set, but views and samplers live in different heaps,
// so each kind counts its own slots. An immutable sampler has a number but no slot in either heap.
TEST_F(D3D12, DescriptorsAreCountedByHeap) {
    using enum RenderDescriptorRangeType;
    const auto sampler = device->createSampler({});
    const RenderSampler* const immutable = sampler.get();
    const RenderDescriptorRange ranges[] = {{.type = SAMPLER, .immutableSampler = &immutable},
                                            {.type = CONSTANT_BUFFER, .count = 2},
                                            {.type = SAMPLER, .count = 2},
                                            {.type = TEXTURE, .count = 8192}};
    // The last range has a variable length here, and the 3 replaces its 8192. That leaves 2 + 3 =
    // 5 views.
    const D3D12DescriptorPlaces places({ranges, 4, true, 3});
    EXPECT_EQ(places.viewCount, 5u);
    EXPECT_EQ(places.samplerCount, 2u);
    // Index 0 is the immutable sampler and index 8 lies behind the end; both give UNKNOWN. The
    // textures start at slot 2, after the two constant buffers, although two samplers stand
    // between them in the set.
    const struct {
        RenderDescriptorRangeType type;
        uint32_t slot;
    } expected[] = {{UNKNOWN, 0}, {CONSTANT_BUFFER, 0}, {CONSTANT_BUFFER, 1}, {SAMPLER, 0}, {SAMPLER, 1},
                    {TEXTURE, 2}, {TEXTURE, 3},         {TEXTURE, 4},         {UNKNOWN, 5}};
    for (uint32_t i = 0; i < std::size(expected); ++i) {
        EXPECT_EQ(places.find(i).type, expected[i].type) << i;
        EXPECT_EQ(places.find(i).slot, expected[i].slot) << i;
    }
}

TEST_F(D3D12, StatesOfBuffers) {
    using enum RenderBarrierStages;
    constexpr auto READ = RenderBufferAccess::READ, WRITE = RenderBufferAccess::WRITE;
    using Flags = RenderBufferFlags;
    // What a buffer is for decides as much as the access. Without UNORDERED_ACCESS, even reading
    // and writing in compute leaves the common state. Vertex use goes before index use. Upload and
    // readback heaps have one fixed state whatever is asked, and acceleration structures keep
    // theirs even as the target of a copy.
    const struct {
        RenderBarrierStages stages;
        RenderBufferAccess access;
        RenderBufferDesc desc;
        int states;
    } cases[] = {
        {COPY, WRITE, {}, D3D12_RESOURCE_STATE_COPY_DEST},
        {COPY, READ, {}, D3D12_RESOURCE_STATE_COPY_SOURCE},
        {COMPUTE, READ | WRITE, {.flags = Flags::UNORDERED_ACCESS}, D3D12_RESOURCE_STATE_UNORDERED_ACCESS},
        {COMPUTE, READ | WRITE, {}, D3D12_RESOURCE_STATE_COMMON},
        {COMPUTE, READ, {}, D3D12_RESOURCE_STATE_COMMON},
        {GRAPHICS, READ, {.flags = Flags::VERTEX | Flags::INDEX}, D3D12_RESOURCE_STATE_VERTEX_AND_CONSTANT_BUFFER},
        {GRAPHICS, READ, {.flags = Flags::INDEX}, D3D12_RESOURCE_STATE_INDEX_BUFFER},
        {GRAPHICS, READ, {}, D3D12_RESOURCE_STATE_PIXEL_SHADER_RESOURCE},
        {GRAPHICS | COMPUTE, READ, {}, D3D12_RESOURCE_STATE_ALL_SHADER_RESOURCE},
        {COPY, READ, {.heapType = RenderHeapType::UPLOAD}, D3D12_RESOURCE_STATE_GENERIC_READ},
        {COPY, READ, {.heapType = RenderHeapType::READBACK}, D3D12_RESOURCE_STATE_COPY_DEST},
        {COPY, WRITE, {.flags = Flags::ACCELERATION_STRUCTURE}, D3D12_RESOURCE_STATE_RAYTRACING_ACCELERATION_STRUCTURE},
    };
    for (const auto& [stages, access, desc, states] : cases)
        EXPECT_EQ(bufferStates(stages, access, desc), states) << "case " << &stages - &cases[0].stages;
}

// Needs no device, so it's a plain test without the fixture. Checking the last format also shows
// whether the conversion has slipped by one somewhere before it.
TEST(D3D12Formats, EndWithTheLastOne) {
    EXPECT_EQ(formatToD3D12(RenderFormat::UNKNOWN), DXGI_FORMAT_UNKNOWN);
    EXPECT_EQ(formatToD3D12(RenderFormat::BC7_UNORM_SRGB), DXGI_FORMAT_BC7_UNORM_SRGB);
    EXPECT_EQ(formatToD3D12(RenderFormat(74)), DXGI_FORMAT(-1)) << "no format at all, unlike the unknown one";
}

// Five calls leave four notes. States are numbers here: 0 is common, 8 unordered access, 64 and
// 128 reading outside and inside the pixel shader. The plain buffer stays at 0 throughout and so
// isn't mentioned.
TEST_F(D3D12, BarriersOnlyTellWhatChanges) {
    const auto plain = device->createBuffer({.size = 16});
    const auto written = device->createBuffer({.size = 16, .flags = RenderBufferFlags::UNORDERED_ACCESS});
    const auto texture = device->createTexture({.width = 1, .height = 1, .format = RenderFormat::R8_UNORM});
    const RenderBufferBarrier buffers[] = {{plain.get(), RenderBufferAccess::READ},
                                           {written.get(), RenderBufferAccess::READ | RenderBufferAccess::WRITE}};
    const RenderTextureBarrier read{texture.get(), RenderTextureLayout::SHADER_READ};
    commands->barriers(RenderBarrierStages::COMPUTE, buffers, 2, &read, 1);
    // Nothing changes state, but the writes of one dispatch still have to finish before the next,
    // so the written buffer gets a UAV barrier.
    commands->barriers(RenderBarrierStages::COMPUTE, buffers, 2, &read, 1);
    // With the written buffer left out there's nothing to tell, and the back end mustn't make an
    // empty call.
    commands->barriers(RenderBarrierStages::COMPUTE, buffers, 1, &read, 1);
    commands->barriers(RenderBarrierStages::GRAPHICS, read);
    // Presenting and the common state are both 0 in Direct3D 12, hence the 128>0.
    commands->barriers(RenderBarrierStages::NONE, {texture.get(), RenderTextureLayout::PRESENT});
    EXPECT_EQ(list->notes,
              (std::vector<std::string>{"barrier 0>8 0>64", "barrier writes", "barrier 64>128", "barrier 128>0"}));
}

// Depth with its own sample positions needs them set when it changes state. So its barrier gets a
// call to itself, with the positions set before it and reset after it, and the colour target
// follows in a second call although it was listed first.
TEST_F(D3D12, SamplePositionsSurroundWhatNeedsThem) {
    RenderMultisampling multisampling{.sampleCount = 4, .sampleLocationsEnabled = true};
    // A value that can be told from the standard positions when it turns up in the notes.
    multisampling.sampleLocations[0].x = -3;
    const auto depth = device->createTexture({.width = 4,
                                              .height = 4,
                                              .multisampling = multisampling,
                                              .format = RenderFormat::D32_FLOAT,
                                              .flags = RenderTextureFlags::DEPTH_TARGET});
    const auto colour = makeTarget(4, 4, RenderFormat::R8_UNORM);
    const RenderTextureBarrier barriers[] = {{colour.get(), RenderTextureLayout::COLOR_WRITE},
                                             {depth.get(), RenderTextureLayout::DEPTH_WRITE}};
    commands->barriers(RenderBarrierStages::GRAPHICS, nullptr, 0, barriers, 2);
    EXPECT_EQ(list->notes, (std::vector<std::string>{"positions -3", "barrier 0>16", "positions", "barrier 0>4"}));
}

TEST_F(D3D12, CompressedRowsAreCountedInBlocks) {
    const auto texture = device->createTexture({.width = 6, .height = 6, .format = RenderFormat::BC1_UNORM});
    const auto buffer = device->createBuffer({.size = 256});
    commands->copyTextureRegion(
        RenderTextureCopyLocation::subresource(texture.get()),
        RenderTextureCopyLocation::placedFootprint(buffer.get(), RenderFormat::BC1_UNORM, 6, 6, 1, 6));
    // Six texels are rounded up to two blocks of four, so the footprint is 8 by 8. A BC1 block has
    // 8 bytes, so a row of two has 16.
    EXPECT_EQ(list->footprint.Width, 8u);
    EXPECT_EQ(list->footprint.Height, 8u);
    EXPECT_EQ(list->footprint.RowPitch, 2 * 8u);
}

TEST_F(D3D12, LayoutsHaveATableForEachKindOfDescriptor) {
    using enum RenderDescriptorRangeType;
    const auto sampler = device->createSampler({});
    const RenderSampler* immutable[] = {sampler.get(), sampler.get()};
    const RenderDescriptorRange mixed[] = {{.type = SAMPLER, .count = 2, .binding = 0, .immutableSampler = immutable},
                                           {.type = CONSTANT_BUFFER, .binding = 2},
                                           {.type = TEXTURE, .binding = 3},
                                           {.type = SAMPLER, .binding = 4}};
    const RenderDescriptorRange onlySampler{.type = SAMPLER};
    const RenderDescriptorSetDesc sets[] = {{mixed, 4}, {&onlySampler, 1}};
    // The two push constant ranges take root parameters 0 and 1, so the tables of the sets start
    // at 2.
    const RenderPushConstantRange constants[] = {{.size = 6}, {.binding = 1, .size = 4}};
    const D3D12PipelineLayout layout(&d3d12Device(), {constants, 2, sets, 2});
    // Set 0 has views at 2 and samplers at 3. Set 1 has no views, so its view index is merely the
    // next free one, 4, which its sampler table then takes. Equal indices therefore mean that
    // there's no view table, and the count stays at 5.
    EXPECT_EQ(layout.setViewRootIndices, (std::vector<uint32_t>{2, 4}));
    EXPECT_EQ(layout.setSamplerRootIndices, (std::vector<uint32_t>{3, 4}));
    EXPECT_EQ(layout.rootCount, 5u);
}

// Goes the whole way from acceleration structures to the dispatch of rays and checks the
// descriptions that come out of it. Nothing is built or traced: RayDevice answers for the device
// and NotingList for the command list, so addresses need only be right, not point to real content.
TEST_F(D3D12, RaysAreTracedWithWhatTheTableSays) {
    const auto anything = device->createBuffer({.size = 4096});
    const RenderDescriptorRange range{.type = RenderDescriptorRangeType::FORMATTED_BUFFER};
    const RenderDescriptorSetDesc setDesc{&range, 1};
    // A local layout takes its arguments from the shader's record in the binding table, which is
    // why the set's handle is looked for there below.
    const auto layout =
        device->createPipelineLayout({.descriptorSetDescs = &setDesc, .descriptorSetDescsCount = 1, .isLocal = true});
    const auto set = device->createDescriptorSet(setDesc);
    d3d12Device().rtDummyGlobalLayout =
        std::make_unique<D3D12PipelineLayout>(&d3d12Device(), RenderPipelineLayoutDesc{});
    d3d12Device().rtDummyLocalLayout =
        std::make_unique<D3D12PipelineLayout>(&d3d12Device(), RenderPipelineLayoutDesc{});
    ComPtr<RayDevice> rayDevice;
    rayDevice.Attach(new RayDevice);
    // Holds the real device while another stands in its place. The buffer, the layouts and the set
    // are made before the exchange, because RayDevice itself implements just three calls.
    const ComPtr<ID3D12Device8> original = d3d12Device().d3d;
    d3d12Device().d3d = rayDevice.Get();

    // Serves as vertices, scratch, instances and table alike. The offset of 16 shows whether
    // addresses include it.
    const RenderBufferReference reference{anything.get(), 16};
    const RenderBottomLevelASMesh mesh{
        .vertexBuffer = reference, .vertexCount = 9, .vertexStride = 12, .isOpaque = true};
    RenderBottomLevelASBuildInfo bottom;
    device->setBottomLevelASBuildInfo(bottom, &mesh, 1, false, true);
    // RayDevice asked for 257 and 1 bytes; both are rounded up to multiples of 256.
    EXPECT_EQ(bottom.accelerationStructureSize, 512u);
    EXPECT_EQ(bottom.scratchSize, 256u);
    const auto structure =
        device->createAccelerationStructure({RenderAccelerationStructureType::BOTTOM_LEVEL, reference, 512});
    commands->buildBottomLevelAS(structure.get(), reference, bottom);
    // The sizes hold only for the flags they were asked with, so the build has to use the same
    // ones.
    EXPECT_EQ(list->build.Inputs.Flags, rayDevice->asked.Flags);
    EXPECT_EQ(list->build.Inputs.pGeometryDescs->Triangles.VertexBuffer.StartAddress, getAddress(reference));

    const RenderTopLevelASInstance instance{.bottomLevelAS = reference, .instanceID = 0x1234567, .flags = 2};
    RenderTopLevelASBuildInfo top;
    device->setTopLevelASBuildInfo(top, &instance, 1);
    // One instance takes 64 bytes, and the buffer is filled up to 256.
    ASSERT_EQ(top.instancesBufferData.size(), 256u);
    uint32_t words[16];
    std::memcpy(words, top.instancesBufferData.data(), sizeof words);
    // Twelve words of transform come first. Word 12 holds 24 bits of id and 8 of mask, so
    // 0x1234567 loses its top digit and mustn't spill into the mask. Word 13 has the flags in its
    // top byte, and word 14 is the lower half of the address.
    EXPECT_EQ(words[12], 0xFF234567);
    EXPECT_EQ(words[13], 0x02000000u);
    EXPECT_EQ(words[14], uint32_t(getAddress(reference)));

    using enum RenderRaytracingShaderType;
    const D3D12Shader shader("", 0, nullptr, RenderShaderFormat::DXIL);
    // The closest hit shader is exported under a second name, \"near\", and the hit group below
    // has to refer to it by that one.
    const RenderRaytracingPipelineLibrarySymbol symbols[] = {{"start", RAYGEN}, {"hit", CLOSEST_HIT, "near"}};
    const RenderRaytracingPipelineLibrary library{&shader, symbols, 2};
    const RenderRaytracingPipelineHitGroup group{"triangles", "near"};
    RenderRaytracingPipelineDesc desc{.libraries = &library,
                                      .librariesCount = 1,
                                      .hitGroups = &group,
                                      .hitGroupsCount = 1,
                                      .pipelineLayout = layout.get(),
                                      .stateUpdateEnabled = true};
    // The second pipeline is made from the first, which has to exist by then; the declarations run
    // in this order. What RayDevice has noted afterwards belongs to the second.
    const auto first = device->createRaytracingPipeline(desc),
               pipeline = device->createRaytracingPipeline(desc, first.get());
    const auto& raytracing = static_cast<const D3D12RaytracingPipeline&>(*pipeline);
    EXPECT_EQ(rayDevice->grownFrom, static_cast<const D3D12RaytracingPipeline&>(*first).stateObject.Get());
    EXPECT_EQ(rayDevice->parts.size(), 10u);
    EXPECT_EQ(raytracing.nameProgramMap.size(), 2u) << "a shader of a hit group is no program";

    // The same hit group twice gives the table two records, so that a start index other than 0 can
    // be tried later.
    const RenderPipelineProgram start = pipeline->getProgram("start"),
                                hits[] = {pipeline->getProgram("triangles"), pipeline->getProgram("triangles")};
    RenderDescriptorSet* const sets[] = {set.get()};
    RenderShaderBindingTableInfo table;
    device->setShaderBindingTableInfo(table, {.rayGen = {&start, 1}, .hitGroup = {hits, 2}}, pipeline.get(),
                                      const_cast<RenderDescriptorSet**>(sets), 1);
    EXPECT_EQ(table.groups.miss.stride, 0u);
    ASSERT_EQ(table.tableBufferData.size(), 256u);
    // A record is 32 bytes of identifier and 8 of argument, rounded up from 40 to 64. Ray
    // generation is at 0 and the hit groups at 64 and 128, and these 192 bytes are filled up to
    // 256. The names can be compared as strings because RayPipeline pads its identifiers with
    // zeros.
    EXPECT_STREQ(reinterpret_cast<const char*>(&table.tableBufferData[0]), "start");
    EXPECT_STREQ(reinterpret_cast<const char*>(&table.tableBufferData[64]), "triangles");
    uint64_t argument;
    // The argument follows the 32 bytes of identifier and is the place of the set's views in the
    // heap.
    std::memcpy(&argument, &table.tableBufferData[32], sizeof argument);
    EXPECT_EQ(argument, static_cast<const D3D12DescriptorSet&>(*set).views.gpuHandle().ptr);

    // Skips the first hit record: the group starts at 64 and one stride of 64 leads to 128, which
    // is checked below.
    table.groups.hitGroup.startIndex = 1;
    commands->setPipeline(pipeline.get());
    commands->traceRays(8, 8, 1, reference, table.groups);
    EXPECT_EQ(list->rayPipeline, raytracing.stateObject.Get());
    EXPECT_EQ(list->rays.HitGroupTable.StartAddress, getAddress(reference) + 128);
    // Without miss shaders the address has to be null, not the start of the table.
    EXPECT_EQ(list->rays.MissShaderTable.StartAddress, 0u);
    EXPECT_EQ(list->rays.RayGenerationShaderRecord.SizeInBytes, 64u);
    // Puts the real device back before the objects above go out of scope and before TearDown.
    d3d12Device().d3d = original;
}

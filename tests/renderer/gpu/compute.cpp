/*
 * Runs two compute shaders and compares what they leave in buffers with values worked out
 * beforehand. One test reads a structured and a formatted buffer, with push constants and
 * specialisation constants taking part; the other takes single samples from tiny textures through
 * one sampler after another. Both build the layout first, since the pipeline and the descriptor
 * sets have to agree with it. Binding, push constants and the dispatch are recorded while a
 * RenderWorkerExecution lives, and the result is read back once its block has closed.
 */
#include "tests/renderer/gpu/resources.hpp"

using namespace Ulvo;

static constexpr uint32_t buffersShader[] = {
#include "shaders/test_buffers_comp.inc"
};
static constexpr uint32_t sampleShader[] = {
#include "shaders/test_sample_comp.inc"
};

using Compute = ResourceTest;

// Each expected number joins several inputs, so one comparison covers them together. With
// specialisation, element 0 is 10 from the formatted buffer, plus 1 from the structured one times
// 1000, plus 50000, which makes 51010. Without it the same inputs give 10 + 1 = 11.
TEST_F(Compute, BuffersPushConstantsAndSpecialisation) {
    using enum RenderDescriptorRangeType;
    const RenderDescriptorRange inputs[] = {{.type = STRUCTURED_BUFFER, .binding = 0},
                                            {.type = FORMATTED_BUFFER, .binding = 1}};
    const RenderDescriptorRange outputs[] = {{.type = READ_WRITE_FORMATTED_BUFFER, .binding = 0},
                                             {.type = READ_WRITE_STRUCTURED_BUFFER, .binding = 1}};
    // The set descriptions point into the two arrays above, so those have to outlive the calls
    // that take the descriptions. The position here is the set number: inputs are set 0 and
    // outputs set 1, as they're bound below.
    const RenderDescriptorSetDesc setDescs[] = {{inputs, 2}, {outputs, 2}};
    const RenderPushConstantRange constants{.size = 8, .stageFlags = RenderShaderStageFlags::COMPUTE};
    const auto layout = device->createPipelineLayout({&constants, 1, setDescs, 2});
    const auto shader = makeShader(device.get(), buffersShader);
    // The first number is the constant's id and the second its value. The ids are out of order and
    // have gaps, so matching them by position would give other results.
    const RenderSpecConstant specConstants[] = {{5, 1000}, {3, 50000}};
    const auto pipeline = device->createComputePipeline({.pipelineLayout = layout.get(),
                                                         .computeShader = shader.get(),
                                                         .specConstants = specConstants,
                                                         .specConstantsCount = 2});
    EXPECT_EQ(pipeline->getProgram("main").programIndex, 0u);

    constexpr uint32_t count = 5;
    // Eight bytes with the value in the second half, so a wrong stride or member offset picks up
    // something other than the value.
    struct Pair {
        uint32_t unused, value;
    };
    // The view starts at a place that every device can bind.
    constexpr uint32_t firstPair = 32;
    // Everything before the view's start is filled with sevens. A view that ignored its first
    // element would add 7 instead of 1 to 5.
    std::vector<Pair> pairs(firstPair + count, Pair{7, 7});
    for (uint32_t i = 0; i < count; ++i) pairs[firstPair + i].value = i + 1;
    const auto structured = makeBuffer(pairs, RenderBufferFlags::STORAGE);
    // The three nines are to be skipped by the push constant 3. Element 0 then reads the byte at
    // index 3, which is 10.
    const auto formatted = makeBuffer<uint8_t>({9, 9, 9, 10, 20, 30, 40, 50}, RenderBufferFlags::FORMATTED);
    const auto written = RenderBufferFlags::STORAGE | RenderBufferFlags::UNORDERED_ACCESS;
    const auto formattedResult =
        device->createBuffer({.size = 4 * count, .flags = written | RenderBufferFlags::FORMATTED});
    const auto result = device->createBuffer({.size = 4 * count, .flags = written});
    const auto formattedView = formatted->createBufferFormattedView(RenderFormat::R8_UINT);
    const auto formattedResultView = formattedResult->createBufferFormattedView(RenderFormat::R32_UINT);

    const auto inputSet = device->createDescriptorSet(setDescs[0]),
               outputSet = device->createDescriptorSet(setDescs[1]);
    // The view gives the stride and the first element, not a byte offset: 32 pairs of 8 bytes put
    // its start at byte 256.
    const RenderBufferStructuredView structuredView{sizeof(Pair), firstPair};
    inputSet->setBuffer(0, structured.get(), 0, &structuredView);
    inputSet->setBuffer(1, formatted.get(), 0, nullptr, formattedView.get());
    outputSet->setBuffer(0, formattedResult.get(), 0, nullptr, formattedResultView.get());
    // This binding names its size, 4 * 5 = 20 bytes, where the ones above leave it out.
    outputSet->setBuffer(1, result.get(), 4 * count);
    {
        // The block ends the life of execution before the buffers are read further down. Layout
        // and pipeline are set before the sets and constants that depend on them.
        const RenderWorkerExecution execution(worker.get());
        RenderCommandList& commands = *worker->commandList;
        commands.setComputePipelineLayout(layout.get());
        commands.setPipeline(pipeline.get());
        commands.setComputeDescriptorSet(inputSet.get(), 0);
        commands.setComputeDescriptorSet(outputSet.get(), 1);
        // The start in the formatted buffer comes first, then the number of elements; together
        // they fill the 8 bytes of the range declared above.
        const uint32_t firstAndCount[] = {3, count};
        commands.setComputePushConstants(0, firstAndCount);
        commands.dispatch(2, 1, 1);
    }
    // Direct3D 12 has no specialisation; there the shader keeps its own constants.
    EXPECT_EQ(readBuffer<uint32_t>(result.get(), count),
              isOnD3D12() ? (std::vector<uint32_t>{11, 22, 33, 44, 55})
                          : (std::vector<uint32_t>{51010, 52020, 53030, 54040, 55050}));
    // This output holds the formatted values alone, so it's the same with and without
    // specialisation.
    EXPECT_EQ(readBuffer<uint32_t>(formattedResult.get(), count), (std::vector<uint32_t>{10, 20, 30, 40, 50}));
}

// Each case takes one sample at a horizontal position and a level given by push constants. In the
// first level the texel centres lie at 0.25 and 0.75; the second level is one texel wide.
TEST_F(Compute, Samplers) {
    using enum RenderDescriptorRangeType;
    const RenderDescriptorRange ranges[] = {{.type = TEXTURE, .binding = 0},
                                            {.type = SAMPLER, .binding = 1},
                                            {.type = TEXTURE, .binding = 2},
                                            {.type = SAMPLER, .binding = 3},
                                            {.type = READ_WRITE_STRUCTURED_BUFFER, .binding = 4}};
    const RenderDescriptorSetDesc setDesc{ranges, 5};
    // Twelve bytes for three floats: position, level and reference, in the order that sample
    // pushes them.
    const RenderPushConstantRange constantRange{.size = 12, .stageFlags = RenderShaderStageFlags::COMPUTE};
    const auto layout = device->createPipelineLayout({&constantRange, 1, &setDesc, 1});
    const auto shader = makeShader(device.get(), sampleShader);
    const auto pipeline =
        device->createComputePipeline({.pipelineLayout = layout.get(), .computeShader = shader.get()});

    // Two texels, and a second level with one.
    const RenderFormat format = RenderFormat::R32G32B32A32_FLOAT;
    const RenderColor left{1, 2, 3, 4}, right{5, 6, 7, 8}, small{9, 10, 11, 12};
    const auto texture = device->createTexture({.width = 2, .height = 1, .mipLevels = 2, .format = format});
    const auto texels = makeBuffer<RenderColor>({left, right, small}, RenderBufferFlags::NONE);
    {
        const RenderWorkerExecution execution(worker.get());
        RenderCommandList& commands = *worker->commandList;
        commands.barriers(RenderBarrierStages::COPY, {texture.get(), RenderTextureLayout::COPY_DEST});
        // Both levels use a row of two texels in the buffer, though level 1 copies just 2 - 1 = 1.
        // Its data starts at 1 * 2 * 16 = 32 bytes, where small lies behind left and right.
        for (const uint32_t level : {0, 1})
            commands.copyTextureRegion(RenderTextureCopyLocation::subresource(texture.get(), level),
                                       RenderTextureCopyLocation::placedFootprint(texels.get(), format, 2 - level, 1, 1,
                                                                                  2, level * 2 * sizeof(RenderColor)));
        // The copies need the texture in COPY_DEST, while the sets below bind it as SHADER_READ,
        // so the layout has to change before the first dispatch.
        commands.barriers(RenderBarrierStages::COMPUTE, {texture.get(), RenderTextureLayout::SHADER_READ});
    }
    // One texel of depth 0.5, for the comparison sampler to hold its reference against.
    const auto depth = makeTexture<float>(RenderFormat::D32_FLOAT, 1, 1, {0.5f});

    using Address = RenderTextureAddressMode;
    const RenderFilter nearest = RenderFilter::NEAREST, linear = RenderFilter::LINEAR;
    const RenderMipmapMode nearestLevel = RenderMipmapMode::NEAREST, bothLevels = RenderMipmapMode::LINEAR;
    // The base of every sampler here. Cases change a copy of it, so that a failure points to the
    // one setting that differs.
    const RenderSamplerDesc plain{.minFilter = nearest, .magFilter = nearest, .mipmapMode = nearestLevel};
    // Takes a pointer to a member, so one helper can change a filter, an address mode or a level
    // limit. It returns a copy and leaves plain as it was.
    const auto with = [&](auto member, auto value) {
        RenderSamplerDesc desc = plain;
        desc.*member = value;
        return desc;
    };
    // A border colour shows only with the BORDER address mode, so the two are set together.
    const auto border = [&](RenderBorderColor color) {
        RenderSamplerDesc desc = with(&RenderSamplerDesc::addressU, Address::BORDER);
        desc.borderColor = color;
        return desc;
    };
    // At 0.375 the nearest texel is left, while a linear filter would give {2, 3, 4, 5}; level 0
    // counts as magnified, so minFilter mustn't matter there. Halfway between levels, left and
    // small average to {5, 6, 7, 8}. Position 1.25 wraps to 0.25 and mirrors to 0.75. Clamping is
    // tried at 2.25, because mirroring would give left there, but right at 1.25, just as clamping
    // does.
    const struct {
        const char* name;
        RenderSamplerDesc sampler;
        float position, level;
        RenderColor expected;
    } cases[] = {
        {"nearest", plain, 0.375f, 0, left},
        {"magnified", with(&RenderSamplerDesc::magFilter, linear), 0.5f, 0, {3, 4, 5, 6}},
        {"not minified", with(&RenderSamplerDesc::minFilter, linear), 0.375f, 0, left},
        {"between levels", with(&RenderSamplerDesc::mipmapMode, bothLevels), 0.25f, 0.5f, {5, 6, 7, 8}},
        {"level from below", with(&RenderSamplerDesc::minLOD, 1.0f), 0.25f, 0, small},
        {"level from above", with(&RenderSamplerDesc::maxLOD, 0.0f), 0.25f, 1, left},
        {"wrap", with(&RenderSamplerDesc::addressU, Address::WRAP), 1.25f, 0, left},
        {"mirror", with(&RenderSamplerDesc::addressU, Address::MIRROR), 1.25f, 0, right},
        {"clamp", with(&RenderSamplerDesc::addressU, Address::CLAMP), 2.25f, 0, right},
        {"clear border", border(RenderBorderColor::TRANSPARENT_BLACK), 1.25f, 0, {0, 0, 0, 0}},
        {"black border", border(RenderBorderColor::OPAQUE_BLACK), 1.25f, 0, {0, 0, 0, 1}},
        {"white border", border(RenderBorderColor::OPAQUE_WHITE), 1.25f, 0, {1, 1, 1, 1}},
    };
    RenderSamplerDesc depthSamplerDesc = plain;
    // The function below takes part only when comparison is enabled. LESS passes when the
    // reference is less than the stored depth.
    depthSamplerDesc.comparisonEnabled = true;
    depthSamplerDesc.comparisonFunc = RenderComparisonFunction::LESS;
    const auto depthSampler = device->createSampler(depthSamplerDesc);

    struct Result {
        RenderColor colour;
        float lit;
    };
    const auto resultBuffer = device->createBuffer(
        {.size = sizeof(Result), .flags = RenderBufferFlags::STORAGE | RenderBufferFlags::UNORDERED_ACCESS});
    // Makes a sampler and a set for this one dispatch; both are declared outside the inner block,
    // so they outlive the execution that uses them. The result buffer is shared by all calls, so
    // its content is copied out before the next call overwrites it. A null view stands for the
    // texture as a whole.
    const auto sample = [&](const RenderSamplerDesc& samplerDesc, const RenderTextureView* view, float position,
                            float level, float reference) {
        const auto sampler = device->createSampler(samplerDesc);
        const auto set = device->createDescriptorSet(setDesc);
        set->setTexture(0, texture.get(), RenderTextureLayout::SHADER_READ, view);
        set->setSampler(1, sampler.get());
        set->setTexture(2, depth.get(), RenderTextureLayout::SHADER_READ);
        set->setSampler(3, depthSampler.get());
        set->setBuffer(4, resultBuffer.get());
        {
            const RenderWorkerExecution execution(worker.get());
            RenderCommandList& commands = *worker->commandList;
            commands.setComputePipelineLayout(layout.get());
            commands.setPipeline(pipeline.get());
            commands.setComputeDescriptorSet(set.get(), 0);
            const float constants[] = {position, level, reference};
            commands.setComputePushConstants(0, constants);
            commands.dispatch(1, 1, 1);
        }
        return readBuffer<Result>(resultBuffer.get(), 1)[0];
    };
    for (const auto& [name, sampler, position, level, expected] : cases)
        EXPECT_EQ(sample(sampler, nullptr, position, level, 0).colour, expected) << name;

    // The stored depth is 0.5: 0.25 < 0.5 passes and gives 1, and 0.75 < 0.5 fails and gives 0.
    EXPECT_EQ(sample(plain, nullptr, 0, 0, 0.25f).lit, 1);
    EXPECT_EQ(sample(plain, nullptr, 0, 0, 0.75f).lit, 0);

    using Swizzle = RenderSwizzle;
    // Level 0 of this view is level 1 of the texture, so the sample starts from small, {9, 10, 11,
    // 12}. The mapping takes B = 11, a constant 1, A = 12 and a constant 0.
    const auto view = texture->createTextureView(
        {.format = format, .mipSlice = 1, .componentMapping = {Swizzle::B, Swizzle::ONE, Swizzle::A, Swizzle::ZERO}});
    EXPECT_EQ(sample(plain, view.get(), 0, 0, 0).colour, (RenderColor{11, 1, 12, 0})) << "a view of the second level";
}

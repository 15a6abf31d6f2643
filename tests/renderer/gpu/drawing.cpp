/*
 * Draws small pictures on the device, reads them back and compares them with exact values, for
 * blending, depth, culling, vertex and index buffers, textures, multisampling, clears and compute
 * work among draws. The fixture makes one layout and two shaders, from which describePipeline
 * starts; tests change the description before they make a pipeline. Recording goes bindTarget,
 * clear, bind, then setConstants and setArea, because bindTarget resets the area to the whole
 * target and bind resets the constants. Commands are recorded within the life of a
 * RenderWorkerExecution, and pixels are read after its scope has ended.
 */
#include "tests/renderer/gpu/resources.hpp"

using namespace Ulvo;

static constexpr uint32_t colourVertexShader[] = {
#include "shaders/test_colour_vert.inc"
};
static constexpr uint32_t colourPixelShader[] = {
#include "shaders/test_colour_frag.inc"
};
static constexpr uint32_t texturedPixelShader[] = {
#include "shaders/test_textured_frag.inc"
};
static constexpr uint32_t storeShader[] = {
#include "shaders/test_store_comp.inc"
};

namespace {

// The position is in clip space with w at 1. The second field is mostly a colour, but the Textured
// test puts texture coordinates in its first two numbers.
struct Vertex {
    float position[4];
    RenderColor colour;
};

constexpr RenderInputSlot vertexSlot{0, sizeof(Vertex), RenderInputSlotClassification::PER_VERTEX_DATA};
// The offsets are taken from Vertex, so its fields may change places freely, but a field of
// another type needs another format here.
constexpr RenderInputElement vertexElements[] = {
    {"POSITION", 0, 0, RenderFormat::R32G32B32A32_FLOAT, 0, offsetof(Vertex, position)},
    {"COLOR", 0, 1, RenderFormat::R32G32B32A32_FLOAT, 0, offsetof(Vertex, colour)},
};

constexpr RenderColor white{1, 1, 1, 1};

// A strip over the whole viewport.
std::vector<Vertex> everywhere(const RenderColor& colour) {
    // The corners go left to right and then on to the next row, so that the two triangles of the
    // strip share a diagonal and leave no gap. Depth is 0, which lets the shift alone decide it.
    return {{{-1, -1, 0, 1}, colour}, {{1, -1, 0, 1}, colour}, {{-1, 1, 0, 1}, colour}, {{1, 1, 0, 1}, colour}};
}

class Drawing : public ResourceTest {
protected:
    void SetUp() override {
        ResourceTest::SetUp();
        // Range 0 is the second colour for the pixel shader and range 1 the shift for the vertex
        // shader; setConstants counts on this order. Both lie in one block of push constants, so
        // they take bytes 0 to 15 and 16 to 31 and do not overlap.
        const RenderPushConstantRange ranges[] = {
            {.offset = 0, .size = 16, .stageFlags = RenderShaderStageFlags::PIXEL},
            {.offset = 16, .size = 16, .stageFlags = RenderShaderStageFlags::VERTEX}};
        layout = device->createPipelineLayout(
            {.pushConstantRanges = ranges, .pushConstantRangesCount = 2, .allowInputLayout = true});
        vertexShader = makeShader(device.get(), colourVertexShader);
        pixelShader = makeShader(device.get(), colourPixelShader);
    }

    // Draws strips of the test's vertices in their own colours.
    RenderGraphicsPipelineDesc describePipeline(RenderFormat colourFormat) {
        // The description only points at the layout and the shaders, so these members must live
        // until the pipeline is made. Replacing them first, as the Textured test does, changes
        // what comes out.
        RenderGraphicsPipelineDesc desc{.pipelineLayout = layout.get(),
                                        .vertexShader = vertexShader.get(),
                                        .pixelShader = pixelShader.get(),
                                        .primitiveTopology = RenderPrimitiveTopology::TRIANGLE_STRIP,
                                        .renderTargetCount = 1,
                                        .inputSlots = &vertexSlot,
                                        .inputSlotsCount = 1,
                                        .inputElements = vertexElements,
                                        .inputElementsCount = 2};
        desc.renderTargetFormat[0] = colourFormat;
        return desc;
    }

    // Sets what a draw needs except the area. The layout comes before the constants, as they are
    // pushed through it. The constants are zeroed so that none stay from an earlier draw; a caller
    // that wants others sets them after this.
    void bind(const std::unique_ptr<RenderPipeline>& pipeline, const RenderBuffer* vertices) {
        RenderCommandList& commands = *worker->commandList;
        commands.setGraphicsPipelineLayout(layout.get());
        commands.setPipeline(pipeline.get());
        setConstants({}, {});
        const RenderVertexBufferView view{{vertices}};
        commands.setVertexBuffers(0, &view, 1, &vertexSlot);
    }
    // The numbers 0 and 1 are places in the layout's list of ranges, not byte offsets, so this
    // needs a layout with both ranges to be set.
    void setConstants(const RenderColor& blendFactor, const RenderColor& shift) {
        worker->commandList->setGraphicsPushConstants(0, &blendFactor);
        worker->commandList->setGraphicsPushConstants(1, &shift);
    }
    void setArea(int32_t x, int32_t y, int32_t width, int32_t height) {
        // The scissor takes edges where the viewport takes a size, hence the sums: x of 2 and a
        // width of 1 give edges 2 and 3, which is column 2 alone.
        const RenderViewport viewport{float(x), float(y), float(width), float(height)};
        const RenderRect scissor{x, y, x + width, y + height};
        worker->commandList->setViewports(&viewport, 1);
        worker->commandList->setScissors(&scissor, 1);
    }
    // Moves the attachments into layouts for writing before the framebuffer is set, then opens the
    // area to all of it. Either attachment may be null and is then skipped.
    void bindTarget(const std::unique_ptr<RenderFramebuffer>& framebuffer, RenderTexture* colour,
                    RenderTexture* depth = nullptr) {
        RenderCommandList& commands = *worker->commandList;
        if (colour) commands.barriers(RenderBarrierStages::GRAPHICS, {colour, RenderTextureLayout::COLOR_WRITE});
        if (depth) commands.barriers(RenderBarrierStages::GRAPHICS, {depth, RenderTextureLayout::DEPTH_WRITE});
        commands.setFramebuffer(framebuffer.get());
        setArea(0, 0, int32_t(framebuffer->getWidth()), int32_t(framebuffer->getHeight()));
    }
    // Hands over the address of its own parameter, which is good only during this call. Without a
    // colour the count is 0, so the null behind that address is not taken for an attachment.
    std::unique_ptr<RenderFramebuffer> makeFramebuffer(RenderTexture* colour, RenderTexture* depth = nullptr) {
        return device->createFramebuffer(
            {.colorAttachments = &colour, .colorAttachmentsCount = colour ? 1u : 0u, .depthAttachment = depth});
    }

    // Draws `source` over `destination` once with each pipeline, one pixel each.
    std::vector<RenderColor> blendPixels(const std::vector<RenderGraphicsPipelineDesc>& descs, RenderFormat format,
                                         const RenderColor& source, const RenderColor& blendFactor,
                                         const RenderColor& destination) {
        // One column for each pipeline.
        const uint32_t width = uint32_t(descs.size());
        // Kept in the fixture so that a caller can still read it after this returns, as
        // LogicOperations does.
        target = makeTarget(width, 1, format);
        const auto framebuffer = makeFramebuffer(target.get());
        const auto vertices = makeBuffer(everywhere(source), RenderBufferFlags::VERTEX);
        std::vector<std::unique_ptr<RenderPipeline>> pipelines;
        for (const auto& desc : descs) pipelines.push_back(device->createGraphicsPipeline(desc));
        {
            const RenderWorkerExecution execution(worker.get());
            bindTarget(framebuffer, target.get());
            worker->commandList->clearColor(0, destination);
            for (uint32_t x = 0; x < width; ++x) {
                bind(pipelines[x], vertices.get());
                // This has to follow bind, which has just zeroed the constants.
                setConstants(blendFactor, {});
                // Viewport and scissor shrink to column x, so the strip covers that one pixel and
                // each pipeline meets a destination that no other has touched.
                setArea(int32_t(x), 0, 1, 1);
                worker->commandList->drawInstanced(4, 1, 0, 0);
            }
        }
        // Texels of other formats are not laid out as RenderColor, so the caller gets an empty
        // vector and reads target itself.
        return format == RenderFormat::R32G32B32A32_FLOAT ? readTexels<RenderColor>(target.get(), format, width, 1)
                                                          : std::vector<RenderColor>();
    }

    std::unique_ptr<RenderPipelineLayout> layout;
    std::unique_ptr<RenderShader> vertexShader, pixelShader;
    std::unique_ptr<RenderTexture> target;
};

} // namespace

// Puts each factor on the source alone, so that a pixel is the source times its factor. The target
// holds floats, which keeps results outside 0 to 1: INV_DEST_COLOR gives 1 - 2 = -1 in red.
TEST_F(Drawing, BlendFactors) {
    // Products of such binary fractions are exact in float, so the results are compared without a
    // tolerance. The second colour goes through the push constants to the pixel shader and comes
    // back as the SRC1 factors; the BLEND_FACTOR rows expect a constant of zero instead.
    const RenderColor source{1, 0.5f, 0.25f, 0.25f}, second{0.5f, 0, 1, 0.75f}, destination{2, 1, 0.5f, 0.5f};
    // SRC_ALPHA_SAT is the smaller of the source alpha and 1 - destination alpha, here 0.25
    // against 0.5, and for the alpha channel it is 1.
    const struct {
        RenderBlend factor;
        RenderColor expected; // by which the source is multiplied
    } cases[] = {
        {RenderBlend::ZERO, {0, 0, 0, 0}},
        {RenderBlend::ONE, {1, 1, 1, 1}},
        {RenderBlend::SRC_COLOR, {1, 0.5f, 0.25f, 0.25f}},
        {RenderBlend::INV_SRC_COLOR, {0, 0.5f, 0.75f, 0.75f}},
        {RenderBlend::SRC_ALPHA, {0.25f, 0.25f, 0.25f, 0.25f}},
        {RenderBlend::INV_SRC_ALPHA, {0.75f, 0.75f, 0.75f, 0.75f}},
        {RenderBlend::DEST_ALPHA, {0.5f, 0.5f, 0.5f, 0.5f}},
        {RenderBlend::INV_DEST_ALPHA, {0.5f, 0.5f, 0.5f, 0.5f}},
        {RenderBlend::DEST_COLOR, {2, 1, 0.5f, 0.5f}},
        {RenderBlend::INV_DEST_COLOR, {-1, 0, 0.5f, 0.5f}},
        {RenderBlend::SRC_ALPHA_SAT, {0.25f, 0.25f, 0.25f, 1}},
        {RenderBlend::BLEND_FACTOR, {0, 0, 0, 0}},
        {RenderBlend::INV_BLEND_FACTOR, {1, 1, 1, 1}},
        {RenderBlend::SRC1_COLOR, {0.5f, 0, 1, 0.75f}},
        {RenderBlend::INV_SRC1_COLOR, {0.5f, 1, 0, 0.25f}},
        {RenderBlend::SRC1_ALPHA, {0.75f, 0.75f, 0.75f, 0.75f}},
        {RenderBlend::INV_SRC1_ALPHA, {0.25f, 0.25f, 0.25f, 0.25f}},
    };
    std::vector<RenderGraphicsPipelineDesc> pipelines;
    for (const auto& [factor, expected] : cases) {
        pipelines.push_back(describePipeline(RenderFormat::R32G32B32A32_FLOAT));
        // The destination factor and the operation stay at their defaults; the expected values
        // hold only while these are zero and adding.
        pipelines.back().renderTargetBlend[0] = {.blendEnabled = true, .srcBlend = factor, .srcBlendAlpha = factor};
    }
    const auto pixels = blendPixels(pipelines, RenderFormat::R32G32B32A32_FLOAT, source, second, destination);
    for (size_t i = 0; i < std::size(cases); ++i) {
        const RenderColor& by = cases[i].expected;
        // For DEST_COLOR that is 1 * 2 = 2 in red and 0.5 * 1 = 0.5 in green.
        EXPECT_EQ(pixels[i], (RenderColor{source.r * by.r, source.g * by.g, source.b * by.b, source.a * by.a}))
            << "factor " << uint32_t(cases[i].factor);
    }
}

// Here the destination counts too. SUBTRACT takes it from the source, 1 - 0.5 = 0.5 in red, and
// REV_SUBTRACT goes the other way and gives -0.5. Several rows use different operations for colour
// and alpha, so that mixing up the two would show.
TEST_F(Drawing, BlendOperations) {
    using enum RenderBlendOperation;
    const RenderBlend one = RenderBlend::ONE;
    // Mask 0b0101 lets red and blue through, so green stays at the destination's 1. The last row
    // gives 0.75 * 1 + 0.25 * 0.5 = 0.875 in red, while its alpha is the source's own 0.25.
    const struct {
        RenderBlendDesc blend;
        RenderColor expected;
    } cases[] = {
        {{}, {1, 0.5f, 0.25f, 0.25f}},
        {{true, one, one, ADD, one, one, ADD}, {1.5f, 1.5f, 0.75f, 0.5f}},
        {{true, one, one, SUBTRACT, one, one, ADD}, {0.5f, -0.5f, -0.25f, 0.5f}},
        {{true, one, one, REV_SUBTRACT, one, one, SUBTRACT}, {-0.5f, 0.5f, 0.25f, 0}},
        {{true, one, one, MIN, one, one, REV_SUBTRACT}, {0.5f, 0.5f, 0.25f, 0}},
        {{true, one, one, MAX, one, one, MIN}, {1, 1, 0.5f, 0.25f}},
        {{.renderTargetWriteMask = 0b0101}, {1, 1, 0.25f, 0.25f}},
        // Over what is there, by how much the second colour covers of it.
        {{true, RenderBlend::SRC1_ALPHA, RenderBlend::INV_SRC1_ALPHA, ADD, one, RenderBlend::ZERO, ADD},
         {0.875f, 0.625f, 0.3125f, 0.25f}},
    };
    std::vector<RenderGraphicsPipelineDesc> pipelines;
    for (const auto& [blend, expected] : cases) {
        pipelines.push_back(describePipeline(RenderFormat::R32G32B32A32_FLOAT));
        pipelines.back().renderTargetBlend[0] = blend;
    }
    // Of the second colour only the alpha matters, as the 0.75 of the last case.
    const auto pixels = blendPixels(pipelines, RenderFormat::R32G32B32A32_FLOAT, {1, 0.5f, 0.25f, 0.25f},
                                    {0, 0, 0, 0.75f}, {0.5f, 1, 0.5f, 0.25f});
    for (size_t i = 0; i < std::size(cases); ++i) EXPECT_EQ(pixels[i], cases[i].expected) << "case " << i;
}

TEST_F(Drawing, LogicOperations) {
    // The two bytes meet in all four pairs of bits, so each of the sixteen operations has a result
    // of its own: s & d is 0b10001000 and s & ~d is 0b01000100.
    constexpr uint8_t s = 0b11001100, d = 0b10101010;
    // This follows the order of RenderLogicOperation from 1 up. The casts stand where ~ leaves a
    // negative int, which the braces would refuse to narrow.
    const uint8_t expected[] = {0,
                                0xFF,
                                s,
                                uint8_t(~s),
                                d,
                                uint8_t(~d),
                                s & d,
                                uint8_t(~(s & d)),
                                s | d,
                                uint8_t(~(s | d)),
                                s ^ d,
                                uint8_t(~(s ^ d)),
                                s & ~d,
                                ~s & d,
                                uint8_t(s | ~d),
                                uint8_t(~s | d)};
    std::vector<RenderGraphicsPipelineDesc> pipelines;
    for (uint32_t i = 0; i < std::size(expected); ++i) {
        pipelines.push_back(describePipeline(RenderFormat::R8_UNORM));
        // The enumeration's value 0 is passed over, so column 0 uses 1 and column 15 uses 16.
        pipelines.back().logicOp = RenderLogicOperation(i + 1);
        pipelines.back().logicOpEnabled = true;
    }
    // 204 / 255 is stored as exactly 204 in an eight-bit normalised format, and the operation
    // works on these stored bits. What this returns is empty for the format, so the target is read
    // below.
    blendPixels(pipelines, RenderFormat::R8_UNORM, {s / 255.0f}, {}, {d / 255.0f});
    EXPECT_EQ(readTexels<uint8_t>(target.get(), RenderFormat::R8_UNORM, uint32_t(std::size(expected)), 1),
              std::vector(std::begin(expected), std::end(expected)));
}

// Draws one row for each function and one column for each of three depths, over a depth cleared to
// 0.5. Two things are checked: the depth that is left and whether the pixel was coloured.
TEST_F(Drawing, DepthComparisons) {
    constexpr float behind = 0.75f, cleared = 0.5f, before = 0.25f;
    const struct {
        RenderComparisonFunction function;
        std::vector<float> expected; // after drawing before, at and behind the cleared depth
    } cases[] = {
        {RenderComparisonFunction::NEVER, {cleared, cleared, cleared}},
        {RenderComparisonFunction::LESS, {before, cleared, cleared}},
        {RenderComparisonFunction::EQUAL, {cleared, cleared, cleared}},
        {RenderComparisonFunction::LESS_EQUAL, {before, cleared, cleared}},
        {RenderComparisonFunction::GREATER, {cleared, cleared, behind}},
        {RenderComparisonFunction::NOT_EQUAL, {before, cleared, behind}},
        {RenderComparisonFunction::GREATER_EQUAL, {cleared, cleared, behind}},
        {RenderComparisonFunction::ALWAYS, {before, cleared, behind}},
    };
    // The depth alone cannot tell everything: a draw at 0.5 leaves 0.5 whether it passed or not,
    // so LESS and LESS_EQUAL differ only in the middle column here.
    const std::vector<std::string> drawn = {"...", "#..", ".#.", "##.", "..#", "#.#", ".##", "###"};

    constexpr uint32_t width = 3, height = uint32_t(std::size(cases));
    const auto colour = makeTarget(width, height, RenderFormat::R8_UNORM);
    const auto depth = device->createTexture({.width = width,
                                              .height = height,
                                              .format = RenderFormat::D32_FLOAT,
                                              .flags = RenderTextureFlags::DEPTH_TARGET});
    const auto framebuffer = makeFramebuffer(colour.get(), depth.get());
    const auto vertices = makeBuffer(everywhere(white), RenderBufferFlags::VERTEX);
    std::vector<std::unique_ptr<RenderPipeline>> pipelines;
    for (const auto& [function, expected] : cases) {
        RenderGraphicsPipelineDesc desc = describePipeline(RenderFormat::R8_UNORM);
        desc.depthTargetFormat = RenderFormat::D32_FLOAT;
        // Depth is written only where the test passes, which is why the row of NEVER keeps 0.5
        // throughout.
        desc.depthEnabled = desc.depthWriteEnabled = true;
        desc.depthFunction = function;
        pipelines.push_back(device->createGraphicsPipeline(desc));
    }
    {
        const RenderWorkerExecution execution(worker.get());
        bindTarget(framebuffer, colour.get(), depth.get());
        worker->commandList->clearColor();
        worker->commandList->clearDepth(true, cleared);
        // With false this must leave the depth alone; if it wrote 1.0, the row of NEVER would read
        // 1.
        worker->commandList->clearDepth(false, 1.0f);
        for (uint32_t y = 0; y < height; ++y) {
            bind(pipelines[y], vertices.get());
            for (uint32_t x = 0; x < width; ++x) {
                const float depths[] = {before, cleared, behind};
                // The strip lies at depth 0 with w at 1, so the third number of the shift becomes
                // the depth.
                setConstants({}, {0, 0, depths[x]});
                setArea(int32_t(x), int32_t(y), 1, 1);
                worker->commandList->drawInstanced(4, 1, 0, 0);
            }
        }
    }
    const auto depths = readTexels<float>(depth.get(), RenderFormat::D32_FLOAT, width, height);
    const auto colours = readTexels<uint8_t>(colour.get(), RenderFormat::R8_UNORM, width, height);
    for (uint32_t y = 0; y < height; ++y) {
        // The end is a pointer plus the width, since indexing the end of the last row would step
        // outside the vector.
        EXPECT_EQ(std::vector(&depths[y * width], &depths[y * width] + width), cases[y].expected) << "row " << y;
        std::string row;
        for (uint32_t x = 0; x < width; ++x) row += colours[y * width + x] ? '#' : '.';
        EXPECT_EQ(row, drawn[y]) << "row " << y;
    }
}

// Draws at depth 1.5, beyond the far end at 1. With clipping the strip vanishes and the cleared
// 0.5 stays; without it the depth is clamped to 1 and written.
TEST_F(Drawing, DepthBeyondTheRangeIsClippedOrClamped) {
    for (const bool clipped : {true, false}) {
        const auto depth = device->createTexture(
            {.width = 1, .height = 1, .format = RenderFormat::D32_FLOAT, .flags = RenderTextureFlags::DEPTH_TARGET});
        const auto framebuffer = makeFramebuffer(nullptr, depth.get());
        // With no colour attachment the size has to come from the depth.
        EXPECT_EQ(framebuffer->getWidth(), 1u);
        // A pass with depth only has no target, no colour format and no pixel shader.
        RenderGraphicsPipelineDesc desc = describePipeline(RenderFormat::UNKNOWN);
        desc.renderTargetCount = 0;
        desc.pixelShader = nullptr;
        desc.depthTargetFormat = RenderFormat::D32_FLOAT;
        desc.depthEnabled = desc.depthWriteEnabled = true;
        // LESS would turn down 1.0 over 0.5, and that would look just like clipping.
        desc.depthFunction = RenderComparisonFunction::ALWAYS;
        desc.depthClipEnabled = clipped;
        const auto pipeline = device->createGraphicsPipeline(desc);
        const auto vertices = makeBuffer(everywhere(white), RenderBufferFlags::VERTEX);
        {
            const RenderWorkerExecution execution(worker.get());
            bindTarget(framebuffer, nullptr, depth.get());
            worker->commandList->clearDepth(true, 0.5f);
            bind(pipeline, vertices.get());
            setConstants({}, {0, 0, 1.5f});
            worker->commandList->drawInstanced(4, 1, 0, 0);
        }
        EXPECT_EQ(readTexels<float>(depth.get(), RenderFormat::D32_FLOAT, 1, 1)[0], clipped ? 0.5f : 1.0f);
    }
}

// Each case draws white shapes on 4 by 4 pixels and compares which are covered. Points and lines
// are placed at halves, the centres of pixels, so that rounding cannot move them. BACK keeps the
// clockwise triangle and FRONT removes it.
TEST_F(Drawing, TopologyAndCulling) {
    using enum RenderPrimitiveTopology;
    using Positions = std::vector<std::pair<float, float>>; // in pixels
    // The triangle's long edge is the line x + y = 3, through the pixel centres 2.5, 0.5 and 1.5,
    // 1.5. Centres on that edge are not drawn, so its rows have two pixels and one. The second
    // triangle of a strip has its vertices the other way round, yet must still pass as facing the
    // front.
    const Positions clockwise = {{0, 0}, {3, 0}, {0, 3}}, strip = {{0, 0}, {4, 0}, {0, 2}, {4, 2}},
                    fan = {{0, 0}, {4, 0}, {4, 2}, {0, 2}};
    const struct {
        RenderPrimitiveTopology topology;
        RenderCullMode cullMode;
        Positions positions;
        std::vector<std::string> expected;
    } cases[] = {
        {POINT_LIST, RenderCullMode::NONE, {{0.5f, 1.5f}, {2.5f, 0.5f}}, {"..#.", "#...", "....", "...."}},
        {LINE_LIST,
         RenderCullMode::NONE,
         {{0, 1.5f}, {4, 1.5f}, {0, 3.5f}, {4, 3.5f}},
         {"....", "####", "....", "####"}},
        {TRIANGLE_LIST, RenderCullMode::NONE, clockwise, {"##..", "#...", "....", "...."}},
        {TRIANGLE_LIST, RenderCullMode::BACK, clockwise, {"##..", "#...", "....", "...."}},
        {TRIANGLE_LIST, RenderCullMode::FRONT, clockwise, {"....", "....", "....", "...."}},
        {TRIANGLE_STRIP, RenderCullMode::BACK, strip, {"####", "####", "....", "...."}},
        {TRIANGLE_FAN, RenderCullMode::BACK, fan, {"####", "####", "....", "...."}},
    };
    constexpr uint32_t size = 4;
    target = makeTarget(size, size, RenderFormat::R8_UNORM);
    const auto framebuffer = makeFramebuffer(target.get());
    for (const auto& [topology, cullMode, positions, expected] : cases) {
        if (topology == TRIANGLE_FAN && isOnD3D12()) continue; // which has no fans
        RenderGraphicsPipelineDesc desc = describePipeline(RenderFormat::R8_UNORM);
        desc.primitiveTopology = topology;
        desc.cullMode = cullMode;
        const auto pipeline = device->createGraphicsPipeline(desc);
        std::vector<Vertex> vertices;
        // From pixels to clip space on a target 4 wide: 0 becomes -1, 2 becomes 0 and 4 becomes 1.
        for (const auto& [x, y] : positions) vertices.push_back({{x / 2 - 1, y / 2 - 1, 0, 1}, white});
        const auto buffer = makeBuffer(vertices, RenderBufferFlags::VERTEX);
        {
            const RenderWorkerExecution execution(worker.get());
            bindTarget(framebuffer, target.get());
            // All cases share one target, so what the last one drew has to go first.
            worker->commandList->clearColor();
            bind(pipeline, buffer.get());
            worker->commandList->drawInstanced(uint32_t(vertices.size()), 1, 0, 0);
        }
        const auto pixels = readTexels<uint8_t>(target.get(), RenderFormat::R8_UNORM, size, size);
        for (uint32_t y = 0; y < size; ++y) {
            std::string row;
            for (uint32_t x = 0; x < size; ++x) row += pixels[y * size + x] ? '#' : '.';
            EXPECT_EQ(row, expected[y]) << "row " << y << " of case " << &expected - &cases[0].expected;
        }
    }
}

// Uses each offset of an indexed and instanced draw at once, with wrong data in front of each
// right start. An offset that is lost or applied twice moves the shape or brings in the wrong
// colour.
TEST_F(Drawing, InstancesFromSeveralBuffers) {
    // The strides are 16 bytes, as positions and colours stand in buffers of their own here and
    // not side by side in Vertex.
    const RenderInputSlot slots[] = {{0, 16, RenderInputSlotClassification::PER_VERTEX_DATA},
                                     {1, 16, RenderInputSlotClassification::PER_INSTANCE_DATA}};
    const RenderInputElement elements[] = {{"POSITION", 0, 0, RenderFormat::R32G32B32A32_FLOAT, 0, 0},
                                           {"COLOR", 0, 1, RenderFormat::R32G32B32A32_FLOAT, 1, 0}};
    RenderGraphicsPipelineDesc desc = describePipeline(RenderFormat::R32G32B32A32_FLOAT);
    desc.inputSlots = slots;
    desc.inputSlotsCount = 2;
    desc.inputElements = elements;
    // Adding keeps the mark of both instances in a pixel; without it the second would hide the
    // first.
    desc.renderTargetBlend[0] = {.blendEnabled = true, .dstBlend = RenderBlend::ONE, .dstBlendAlpha = RenderBlend::ONE};
    const auto pipeline = device->createGraphicsPipeline(desc);

    // The corners stand behind two others, the first of which the buffer view skips and the second the base vertex.
    const RenderColor nowhere{9, 9, 0, 1};
    const auto corners = makeBuffer<RenderColor>(
        {nowhere, nowhere, {-1, -1, 0, 1}, {1, -1, 0, 1}, {-1, 1, 0, 1}, {1, 1, 0, 1}}, RenderBufferFlags::VERTEX);
    const auto colours = makeBuffer<RenderColor>({{8, 8, 8, 8}, {1, 0, 0, 0}, {0, 2, 0, 0}}, RenderBufferFlags::VERTEX);
    const auto shortIndices = makeBuffer<uint16_t>({9, 9, 0, 1, 2, 3}, RenderBufferFlags::INDEX);
    const auto longIndices = makeBuffer<uint32_t>({9, 0, 1, 2, 3}, RenderBufferFlags::INDEX);
    // Index 0 plus base vertex 1 is element 1 of a view that starts 16 bytes in, so it reads
    // element 2 of the buffer, the corner at -1, -1. The 80 bytes are the five elements left after
    // the offset.
    const RenderVertexBufferView views[] = {{{corners.get(), 16}, 80}, {{colours.get()}, 48}};
    // The short view begins 2 bytes in and the draw starts at index 1, so both 9s are passed over.
    // The long list has a single 9 and needs no offset.
    const RenderIndexBufferView indexViews[] = {{{shortIndices.get(), 2}, 10, RenderFormat::R16_UINT},
                                                {{longIndices.get()}, 20, RenderFormat::R32_UINT}};

    target = makeTarget(2, 1, RenderFormat::R32G32B32A32_FLOAT);
    const auto framebuffer = makeFramebuffer(target.get());
    {
        const RenderWorkerExecution execution(worker.get());
        RenderCommandList& commands = *worker->commandList;
        bindTarget(framebuffer, target.get());
        commands.clearColor();
        bind(pipeline, corners.get());
        // Takes the place of the single buffer that bind has just set with the stride of Vertex;
        // the rest of what bind set stays in use.
        commands.setVertexBuffers(0, views, 2, slots);
        // Pixel 0 is drawn with 16-bit indices and pixel 1 with 32-bit ones.
        for (int32_t x = 0; x < 2; ++x) {
            setArea(x, 0, 1, 1);
            commands.setIndexBuffer(&indexViews[x]);
            // Four indices and two instances, then the first index, the base vertex and the first
            // instance, all 1. Starting at instance 1 passes over the colour of 8s.
            commands.drawIndexedInstanced(4, 2, 1, 1, 1);
        }
    }
    // The sum of the two instances, {1, 0, 0, 0} and {0, 2, 0, 0}.
    const RenderColor both{1, 2, 0, 0};
    EXPECT_EQ(readTexels<RenderColor>(target.get(), RenderFormat::R32G32B32A32_FLOAT, 2, 1), (std::vector{both, both}));
}

// Runs once with the sampler fixed in the layout and once with it written into the set; the
// picture must be the same both times.
TEST_F(Drawing, Textured) {
    const auto other = makeTexture<uint32_t>(RenderFormat::R8G8B8A8_UNORM, 1, 1, {0xFFFFFFFF});
    // Each texel has its value in another channel, so swapped rows, columns or channels would
    // show.
    const auto texture =
        makeTexture<uint32_t>(RenderFormat::R8G8B8A8_UNORM, 2, 2, {0x11, 0x2200, 0x330000, 0x44000000});
    const auto sampler = device->createSampler({.minFilter = RenderFilter::NEAREST,
                                                .magFilter = RenderFilter::NEAREST,
                                                .mipmapMode = RenderMipmapMode::NEAREST});

    const RenderSampler* immutableSampler = sampler.get();
    for (const bool isImmutable : {true, false}) {
        // Indices into the set run on through the ranges: 0 is the sampler, even when it is
        // immutable, and 1 to 3 are the textures of binding 4.
        const RenderDescriptorRange ranges[] = {{.type = RenderDescriptorRangeType::SAMPLER,
                                                 .binding = 1,
                                                 .immutableSampler = isImmutable ? &immutableSampler : nullptr},
                                                {.type = RenderDescriptorRangeType::TEXTURE, .count = 3, .binding = 4}};
        const RenderDescriptorSetDesc setDesc{.descriptorRanges = ranges, .descriptorRangesCount = 2};
        const auto set = device->createDescriptorSet(setDesc);
        // An immutable sampler comes with the layout, so there is nothing to write.
        if (!isImmutable) set->setSampler(0, sampler.get());
        set->setTexture(1, other.get(), RenderTextureLayout::SHADER_READ);
        set->setTexture(2, other.get(), RenderTextureLayout::SHADER_READ);
        set->setTexture(3, texture.get(), RenderTextureLayout::SHADER_READ);
        // Null must leave the descriptor as it is, since the picture expected below still comes
        // from this texture.
        set->setTexture(3, nullptr, RenderTextureLayout::SHADER_READ);

        // The shift stays at offset 16, where the fixture's vertex shader has it, although it is
        // now range 0.
        const RenderPushConstantRange constants{.offset = 16, .size = 16, .stageFlags = RenderShaderStageFlags::VERTEX};
        // The layout and the pixel shader both take the place of the fixture's own, and must do so
        // before describePipeline reads them.
        layout = device->createPipelineLayout({.pushConstantRanges = &constants,
                                               .pushConstantRangesCount = 1,
                                               .descriptorSetDescs = &setDesc,
                                               .descriptorSetDescsCount = 1,
                                               .allowInputLayout = true});
        pixelShader = makeShader(device.get(), texturedPixelShader);
        const auto pipeline = device->createGraphicsPipeline(describePipeline(RenderFormat::R8G8B8A8_UNORM));
        // The texture is repeated once to the right.
        const auto vertices = makeBuffer<Vertex>(
            {{{-1, -1, 0, 1}, {0, 0}}, {{1, -1, 0, 1}, {2, 0}}, {{-1, 1, 0, 1}, {0, 1}}, {{1, 1, 0, 1}, {2, 1}}},
            RenderBufferFlags::VERTEX);
        // Four pixels over coordinates from 0 to 2 have their centres at 0.25, 0.75, 1.25 and
        // 1.75, so a sampler that repeats gives texels 0, 1, 0, 1.
        target = makeTarget(4, 2, RenderFormat::R8G8B8A8_UNORM);
        const auto framebuffer = makeFramebuffer(target.get());
        {
            const RenderWorkerExecution execution(worker.get());
            RenderCommandList& commands = *worker->commandList;
            bindTarget(framebuffer, target.get());
            // These calls stand in for bind, which would push constants to two ranges where this
            // layout has one.
            commands.setGraphicsPipelineLayout(layout.get());
            commands.setPipeline(pipeline.get());
            commands.setGraphicsDescriptorSet(set.get(), 0);
            const RenderColor shift{};
            commands.setGraphicsPushConstants(0, &shift);
            const RenderVertexBufferView view{{vertices.get()}};
            commands.setVertexBuffers(0, &view, 1, &vertexSlot);
            commands.drawInstanced(4, 1, 0, 0);
        }
        EXPECT_EQ(readTexels<uint32_t>(target.get(), RenderFormat::R8G8B8A8_UNORM, 4, 2),
                  (std::vector<uint32_t>{0x11, 0x2200, 0x11, 0x2200, 0x330000, 0x44000000, 0x330000, 0x44000000}));
    }
}

// Draws a strip whose edges cut through pixels and resolves four samples into one, so that each
// result is the share of samples covered. The whole texture is resolved once, and then a part of
// it to another place.
TEST_F(Drawing, ResolvesTheShareOfCoveredSamples) {
    const RenderMultisampling multisampling{.sampleCount = 4};
    const RenderFormat format = RenderFormat::R32G32B32A32_FLOAT;
    const auto makeMultisampled = [&](RenderFormat format, RenderTextureFlags flags) {
        return device->createTexture(
            {.width = 3, .height = 2, .multisampling = multisampling, .format = format, .flags = flags});
    };
    const auto colour = makeMultisampled(format, RenderTextureFlags::RENDER_TARGET);
    const auto depth = makeMultisampled(RenderFormat::D32_FLOAT, RenderTextureFlags::DEPTH_TARGET);
    const auto framebuffer = makeFramebuffer(colour.get(), depth.get());
    RenderGraphicsPipelineDesc desc = describePipeline(format);
    desc.multisampling = multisampling;
    desc.depthTargetFormat = RenderFormat::D32_FLOAT;
    desc.depthEnabled = desc.depthWriteEnabled = true;
    desc.depthFunction = RenderComparisonFunction::LESS;
    const auto pipeline = device->createGraphicsPipeline(desc);
    // One and a half pixels wide, one and a quarter high.
    const auto vertices = makeBuffer<Vertex>(
        {{{-1, -1, 0, 1}, white}, {{0, -1, 0, 1}, white}, {{-1, 0.25f, 0, 1}, white}, {{0, 0.25f, 0, 1}, white}},
        RenderBufferFlags::VERTEX);

    target = makeTarget(3, 2, format);
    // Larger than the part resolved into it and filled with 7 below, so that writing beyond the
    // two pixels would show.
    const auto part = makeTarget(4, 4, format);
    const auto partFramebuffer = makeFramebuffer(part.get());
    {
        const RenderWorkerExecution execution(worker.get());
        RenderCommandList& commands = *worker->commandList;
        bindTarget(framebuffer, colour.get(), depth.get());
        commands.clearColor();
        commands.clearDepth();
        bind(pipeline, vertices.get());
        commands.drawInstanced(4, 1, 0, 0);
        // Behind that.
        setConstants({}, {0, 0, 0.5f});
        // Depth 0.5 is not less than the 0 left by the first draw, so this fails the test. It
        // covers the same samples, so the shares stay as they were.
        commands.drawInstanced(4, 1, 0, 0);

        commands.barriers(RenderBarrierStages::COPY, {colour.get(), RenderTextureLayout::RESOLVE_SOURCE});
        // This texture is cleared as a colour target first and becomes a resolve destination only
        // afterwards, hence its two barriers.
        commands.barriers(RenderBarrierStages::GRAPHICS, {part.get(), RenderTextureLayout::COLOR_WRITE});
        commands.setFramebuffer(partFramebuffer.get());
        commands.clearColor(0, {7, 7, 7, 7});
        for (RenderTexture* texture : {target.get(), part.get()})
            commands.barriers(RenderBarrierStages::COPY, {texture, RenderTextureLayout::RESOLVE_DEST});
        commands.resolveTexture(target.get(), colour.get());
        // Left, top, right and bottom edges: pixels 1 and 2 of row 0, whose shares are 0.5 and 0.
        const RenderRect source{1, 0, 3, 1};
        commands.resolveTextureRegion(part.get(), 2, 3, colour.get(), &source);
    }
    // White has the same number in each channel, so red can speak for all of them.
    const auto shares = [&](RenderTexture* texture, uint32_t width, uint32_t height) {
        std::vector<float> reds;
        for (const RenderColor& pixel : readTexels<RenderColor>(texture, format, width, height))
            reds.push_back(pixel.r);
        return reds;
    };
    // The strip ends halfway through column 1, which takes in two of four samples, and a quarter
    // of the way into row 1, which takes in one. In Vulkan's standard places the samples lie
    // 0.125, 0.375, 0.625 and 0.875 down, and only the first is above 0.25.
    EXPECT_EQ(shares(target.get(), 3, 2), (std::vector<float>{1, 0.5f, 0, 0.25f, 0.25f, 0}));
    // The part goes to column 2 of row 3, which are elements 3 * 4 + 2 = 14 and 15.
    EXPECT_EQ(shares(part.get(), 4, 4), (std::vector<float>{7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 0.5f, 0}));
}

TEST_F(Drawing, ClearsRectanglesWithinTheTarget) {
    constexpr uint32_t size = 6;
    target = makeTarget(size, size, RenderFormat::R8_UNORM);
    const auto framebuffer = makeFramebuffer(target.get());
    // The first is cut down to pixel 0, 0 and the second to columns 4 and 5 of row 5. The other
    // three, one without width, one with its edges in the wrong order and one wholly outside, must
    // clear nothing.
    std::vector<RenderRect> rects = {{-2, -2, 1, 1}, {4, 5, 9, 9}, {2, 2, 2, 6}, {3, 3, 2, 2}, {7, 0, 8, 1}};
    // Twenty single pixels fill columns 1 to 5 of rows 1 to 4: i = 7 gives column 3 of row 2.
    for (int32_t i = 0; i < 20; ++i) rects.push_back({1 + i % 5, 1 + i / 5, 2 + i % 5, 2 + i / 5});
    {
        const RenderWorkerExecution execution(worker.get());
        bindTarget(framebuffer, target.get());
        worker->commandList->clearColor(0, white);
        // All 25 rectangles go in with one call, over a target that was just made white, so the
        // cleared pixels read as 0.
        worker->commandList->clearColor(0, {}, rects.data(), uint32_t(rects.size()));
    }
    const auto pixels = readTexels<uint8_t>(target.get(), RenderFormat::R8_UNORM, size, size);
    const std::vector<std::string> expected = {".#####", "#.....", "#.....", "#.....", "#.....", "####.."};
    for (uint32_t y = 0; y < size; ++y) {
        std::string row;
        for (uint32_t x = 0; x < size; ++x) row += pixels[y * size + x] ? '#' : '.';
        EXPECT_EQ(row, expected[y]) << "row " << y;
    }
}

// Vulkan allows neither a dispatch nor a copy inside a render pass, so the pass has to stop and
// start again around them while the pipeline, the buffers and the framebuffer stay as set. Each of
// the four pixels shows one step: a draw, the last clear, a draw after the dispatch, and the copy.
TEST_F(Drawing, DispatchesAndCopiesAmongDraws) {
    const RenderFormat format = RenderFormat::R8G8B8A8_UNORM;
    const RenderDescriptorRange range{.type = RenderDescriptorRangeType::READ_WRITE_TEXTURE};
    const RenderDescriptorSetDesc setDesc{&range, 1};
    const auto computeLayout =
        device->createPipelineLayout({.descriptorSetDescs = &setDesc, .descriptorSetDescsCount = 1});
    const auto shader = makeShader(device.get(), storeShader);
    const auto computePipeline =
        device->createComputePipeline({.pipelineLayout = computeLayout.get(), .computeShader = shader.get()});
    const auto stored =
        device->createTexture({.width = 1,
                               .height = 1,
                               .format = format,
                               .flags = RenderTextureFlags::STORAGE | RenderTextureFlags::UNORDERED_ACCESS});
    const auto set = device->createDescriptorSet(setDesc);
    set->setTexture(0, stored.get(), RenderTextureLayout::GENERAL);

    target = makeTarget(4, 1, format);
    const auto framebuffer = makeFramebuffer(target.get());
    const auto pipeline = device->createGraphicsPipeline(describePipeline(format));
    const auto vertices = makeBuffer(everywhere(white), RenderBufferFlags::VERTEX);
    {
        const RenderWorkerExecution execution(worker.get());
        RenderCommandList& commands = *worker->commandList;
        // The descriptor set names this texture in GENERAL, so it has to be in that layout before
        // the dispatch.
        commands.barriers(RenderBarrierStages::COMPUTE, {stored.get(), RenderTextureLayout::GENERAL});
        commands.setComputePipelineLayout(computeLayout.get());
        commands.setComputeDescriptorSet(set.get(), 0);
        bindTarget(framebuffer, target.get());
        commands.clearColor();
        bind(pipeline, vertices.get()); // for good
        const auto drawAt = [&](int32_t x) {
            // Only the area changes, so the second call lives on state left from before the
            // dispatch.
            setArea(x, 0, 1, 1);
            commands.drawInstanced(4, 1, 0, 0);
        };
        drawAt(0);
        // This must not push out the graphics pipeline, as the next draw does not set it again.
        commands.setPipeline(computePipeline.get());
        commands.dispatch(1, 1, 1);
        drawAt(2);
        // The barrier comes after the dispatch, so that the copy waits for what the shader stores.
        commands.barriers(RenderBarrierStages::COPY, {stored.get(), RenderTextureLayout::COPY_SOURCE});
        commands.barriers(RenderBarrierStages::COPY, {target.get(), RenderTextureLayout::COPY_DEST});
        // The 3 is the column of the target that receives the single texel.
        commands.copyTextureRegion(RenderTextureCopyLocation::subresource(target.get()),
                                   RenderTextureCopyLocation::subresource(stored.get()), 3);
        // The target returns to the layout for drawing, but the framebuffer is not set again; the
        // clear must carry on in the one bound before.
        commands.barriers(RenderBarrierStages::GRAPHICS, {target.get(), RenderTextureLayout::COLOR_WRITE});
        const RenderRect second{1, 0, 2, 1};
        commands.clearColor(0, {1, 0, 0, 0}, &second, 1);
    }
    // Red is the lowest byte, so the cleared {1, 0, 0, 0} reads as 0x000000FF, and the stored
    // texel has 0x33 in red, 0x66 in green, 0x99 in blue and 0xCC in alpha.
    EXPECT_EQ(readTexels<uint32_t>(target.get(), format, 4, 1),
              (std::vector<uint32_t>{0xFFFFFFFF, 0x000000FF, 0xFFFFFFFF, 0xCC996633}));
}

/*
 * Translates the draw calls of framebuffer pairs into a flat list of instructions and later
 * replays it into the command list, changing as little GPU state as it can. A frame goes through
 * beginFrame, recordPass for each pass, uploadFrameData, recordUploadsAndCompute and then
 * drawPass; waitForUploads belongs after the uploads are recorded. Instructions and render indices
 * grow in step over all passes, so an instruction's position is also the index by which shaders
 * find its data. Recording decides what is drawn and needs no command list, while PassDrawing
 * deals with layouts, bindings and pipelines.
 */
#include "renderer/frame/framebuffer_renderer.hpp"

#include "renderer/common/colour_conversion.hpp"
#include "renderer/frame/screen_mapping.hpp"
#include "renderer/shaders/raster_shader_cache.hpp"

#include <algorithm>
#include <cstring>

namespace Ulvo {

// The two descriptor sets share the parameters and differ in the background depth that recordPass
// puts into them. Having both ready lets drawing switch between writing and reading depth without
// touching a set that is already in use. The buffer has to hold a FramebufferParams.
FramebufferRenderer::Pass::Pass(RenderDevice* device)
    : params(device->createBuffer(
          {.size = 256, .heapType = RenderHeapType::UPLOAD, .flags = RenderBufferFlags::CONSTANT})),
      depthWrittenSet(device),
      depthReadSet(device) {
    for (FramebufferDescriptorSet* set : {&depthWrittenSet, &depthReadSet})
        set->descriptorSet->setBuffer(set->FbParams, params.get(), sizeof(FramebufferParams));
}

FramebufferRenderer::FramebufferRenderer(RenderWorker* worker, const ShaderLibrary* shaders)
    : textures(worker->device),
      worker(worker),
      shaders(shaders),
      mainSet(*shaders, worker->device->getCapabilities().raytracing, worker->device),
      vertexTestSet(worker->device) {}

// Empties the lists but keeps the passes, whose buffers and sets are used again. The depth dummy
// is made in the first frame only, so the multisampling of later calls has no effect.
void FramebufferRenderer::beginFrame(float ditherNoiseStrength, bool viewUbershaders,
                                     const RenderMultisampling& multisampling) {
    instructions.clear();
    renderIndices.clear();
    passCount = 0;
    openVertexTest.reset();
    frameParams.ditherNoiseStrength = ditherNoiseStrength;
    frameParams.viewUbershaders = viewUbershaders;
    textures.beginFrame();
    // Whatever has to be done for each frame belongs above this line.
    if (depthDummy) return;
    depthDummy = worker->device->createTexture({.width = 4,
                                                .height = 4,
                                                .multisampling = multisampling,
                                                .format = RenderTarget::chooseDepthFormat(),
                                                .flags = RenderTextureFlags::DEPTH_TARGET,
                                                .committed = true});
    depthDummy->setName("Framebuffer Renderer Depth Dummy");
    // The texture can't be read before a barrier changes its layout. That takes a command list, so
    // it is left to recordUploadsAndCompute.
    depthDummyReady = false;
}

// Widths come from the pair, heights from the pass. Only pairs that are shown on the screen are
// stretched to the picture's aspect ratio; images that the game uses otherwise keep their shape.
static ScreenMapping makeScreenMapping(const PassParameters& parameters, const FramebufferPair& pair) {
    ScreenMapping mapping = {.width = pair.colorWidth,
                             .height = parameters.imageHeight,
                             .resolutionScale = parameters.resolutionScale,
                             .originExtension = parameters.originExtension,
                             .misalignX = parameters.misalignX,
                             .completeEdges = parameters.fixRectLR};
    if (pair.isOnScreen) mapping.stretch = parameters.aspectRatioScale;
    return mapping;
}

// Fills the next pass and appends its instructions to the frame's list. The pass's buffer and sets
// are overwritten, so the GPU must have finished with the frame that used them before.
void FramebufferRenderer::recordPass(const PassParameters& parameters) {
    if (passCount == passes.size()) passes.push_back(std::make_unique<Pass>(worker->device));
    Pass& pass = *passes[passCount++];
    // A copy, but the draw data, targets and shader cache behind its pointers have to last until
    // drawPass.
    pass.parameters = parameters;

    const float2 scale = parameters.resolutionScale;
    // The resolution is given in console pixels: a target 640 wide at a scale of 2 counts as 320.
    const FramebufferParams params = {
        .resolution = {float(parameters.targetWidth) / scale.x, float(parameters.targetHeight) / scale.y},
        .resolutionScale = scale,
        .horizontalMisalignment = float(parameters.misalignX)};
    std::memcpy(pass.params->map(), &params, sizeof(params));
    pass.params->unmap();

    const auto setDepth = [](FramebufferDescriptorSet& set, const RenderTexture* texture) {
        set.descriptorSet->setTexture(set.gBackgroundDepth, texture, RenderTextureLayout::DEPTH_READ);
    };
    // While depth is written, the depth target can't be read as well, so that set holds the dummy.
    // The other one holds the real depths.
    setDepth(pass.depthWrittenSet, depthDummy.get());
    setDepth(pass.depthReadSet, parameters.targets->depthTarget->texture.get());

    const FramebufferPair& pair = parameters.drawData->framebufferPairs[parameters.pairIndex];
    const ScreenMapping mapping = makeScreenMapping(parameters, pair);
    // Limits how many of the pair's draw calls are recorded. The break leaves only the inner loop,
    // but the count stays at 0, so each further projection ends at its first call.
    uint32_t left = parameters.drawCallCount;
    pass.firstInstruction = uint32_t(instructions.size());
    for (const Projection& projection : pair.projections)
        for (const DrawCall& drawCall : projection.drawCalls) {
            if (left == 0) break;
            --left;
            // One entry is added for each draw call, even when its instruction turns out to be
            // empty. Skipping one would shift all later draws to the wrong data.
            renderIndices.push_back({.instanceIndex = drawCall.callIndex,
                                     .faceIndicesStart = drawCall.faceIndexStart,
                                     .rdpTileIndex = drawCall.rdpTileIndex,
                                     .rdpTileCount = drawCall.rdpTileCount,
                                     .highlightColor = drawCall.highlightColor});
            // The instruction is made before it is appended, so inside makeInstruction the list's
            // size is this instruction's own index. Vertex tests rely on that.
            instructions.push_back(makeInstruction(parameters, mapping, projection, drawCall));
        }
    pass.endInstruction = uint32_t(instructions.size());
}

// A fill colour is 32 bits that repeat smaller pixels. For 16 bits the upper half is taken:
// 0xF801F801 gives 0xF801, an opaque red. For smaller sizes the top byte goes into all four
// channels: 0xAB000000 becomes 0xABABABAB.
static RenderColor fillColorOf(uint32_t fillColor, uint8_t siz) {
    float4 color{};
    if (siz == Size32Bit) color = unpackColorRGBA8(fillColor);
    else if (siz == Size16Bit) color = unpackColorRGBA5551(fillColor >> 16);
    else color = unpackColorRGBA8((fillColor >> 24) * 0x01010101);
    return {color.x, color.y, color.z, color.w};
}

// Rectangles that don't meet give one whose right lies left of its left: 0 to 10 and 20 to 30 give
// 20 to 10. Test the result with isEmpty before using its size.
static RenderRect intersection(const RenderRect& a, const RenderRect& b) {
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

static bool isEmpty(const RenderRect& rect) { return rect.right <= rect.left || rect.bottom <= rect.top; }

/// Where a processor does the GPU's work, the pixels left of a scissor and above it get some of their samples drawn. If
/// nobody cleared them, noise and glows would add up there to a bright line.
static bool letsSamplesOut(const RenderDevice& device, const RenderTarget& target) {
    return target.multisampling.sampleCount > 1 && device.getDescription().isProcessor;
}

// Sorts a draw call into one of the instruction kinds. The vertex test marks come first, as they
// draw nothing themselves; then calls without visible area are dropped, fills become clears, and
// the rest become draws. An empty result still takes its place in the list.
FramebufferRenderer::Instruction FramebufferRenderer::makeInstruction(const PassParameters& parameters,
                                                                      const ScreenMapping& mapping,
                                                                      const Projection& projection,
                                                                      const DrawCall& drawCall) {
    if (drawCall.vertexTestZMode == VertexTestZMode::Begin) {
        // Remembers the test by index, not by pointer, since the list may move as it grows. The
        // number of indices isn't known yet; the draws that follow set it. Source and destination
        // start at the same index, so a draw finds its tested indices where the untested ones
        // would be.
        openVertexTest = instructions.size();
        return VertexTest{.resolutionScale = parameters.resolutionScale,
                          .vertexIndex = drawCall.vertexTestZIndex,
                          .srcIndexStart = drawCall.faceIndexStart,
                          .dstIndexStart = drawCall.faceIndexStart};
    }
    if (drawCall.vertexTestZMode == VertexTestZMode::End) {
        // Draws from here on use the plain indices again.
        openVertexTest.reset();
        return {};
    }

    const bool isRectangle = projection.type == ProjectionType::Rectangle;
    const RenderRect scissor =
        mapping.scissor(drawCall.scissor, drawCall.scissorLeftOrigin, drawCall.scissorRightOrigin,
                        parameters.targetWidth, parameters.targetHeight);
    // A rectangle is drawn by fitting the viewport to it, while triangles use the whole target.
    const RenderViewport viewport =
        isRectangle ? mapping.viewport(drawCall.rect, drawCall.rectLeftOrigin, drawCall.rectRightOrigin)
                    : RenderViewport{0, 0, float(parameters.targetWidth), float(parameters.targetHeight)};
    if (isEmpty(scissor) || viewport.width <= 0 || viewport.height <= 0) return {};

    if (cycleType(drawCall.otherModeH()) == CycleType::Fill) {
        // Only rectangles can be turned into clears, so triangles in fill mode draw nothing.
        if (!isRectangle) return {};
        // All pixels that it touches, as a scissor of the same size lets others draw on them: what isn't cleared there
        // would keep old frames.
        const RenderRect touched = mapping.scissor(drawCall.rect, drawCall.rectLeftOrigin, drawCall.rectRightOrigin,
                                                   parameters.targetWidth, parameters.targetHeight);
        // Takes the wider of the two horizontally. If the viewport reaches from 10.6 to 30.6 and
        // the touched pixels from 10 to 31, the result is 10 to 31, where cutting off the
        // fractions alone would end at 30. Rows come from the viewport.
        const RenderRect rect = {std::min(int32_t(viewport.x), touched.left), int32_t(viewport.y),
                                 std::max(int32_t(viewport.x + viewport.width), touched.right),
                                 int32_t(viewport.y + viewport.height)};
        RenderRect cleared = intersection(rect, scissor);
        // An empty rectangle must stay out of this: one from 5 to 5 would become 4 to 5 and clear
        // a column that nobody asked for. The depth target tells the sample count because a pair
        // always has one. At the target's edge there is no pixel to add, so 0 is the limit.
        if (letsSamplesOut(*worker->device, *parameters.targets->depthTarget) && !isEmpty(cleared)) {
            cleared.left = std::max(cleared.left - 1, 0);
            cleared.top = std::max(cleared.top - 1, 0);
        }
        // Colour and depth are both worked out here, and drawing uses the one that fits the pass's
        // targets. A depth image has 16 bits per pixel, so its value is in the upper half of the
        // fill colour.
        const Clear clear = {.rect = cleared,
                             .color = fillColorOf(drawCall.fillColor,
                                                  parameters.drawData->framebufferPairs[parameters.pairIndex].colorSiz),
                             .depth = decodeDepth16(uint16_t(drawCall.fillColor >> 16))};
        return isEmpty(clear.rect) ? Instruction{} : clear;
    }

    Draw draw = {.viewport = viewport, .scissor = scissor, .count = drawCall.triangleCount * 3};
    // The tiles' flags are read now, not when drawing, so they have to be final before the pass is
    // recorded. They are needed because the choice of a specialized shader depends on them.
    const auto& tiles = parameters.drawData->gpuTiles;
    const auto firstTile = tiles.begin() + drawCall.rdpTileIndex;
    const bool showsReplacements = std::any_of(firstTile, firstTile + drawCall.rdpTileCount,
                                               [](const GPUTile& tile) { return tile.flags & GPUTile::Replacement; });
    const RasterShader* specialized =
        parameters.ubershadersOnly ? nullptr : parameters.rasterShaders->find(drawCall.renderParams, showsReplacements);
    // Without a specialized shader the ubershader draws the call, so that nothing is missing from
    // the picture while find returns null.
    draw.pipeline = specialized
                        ? specialized->pipeline.get()
                        : parameters.rasterShaders->getUbershader()->selectPipelineVariant(drawCall.renderParams);
    if (!draw.pipeline) return {};

    // Vertices that are drawn in place are counted from here without indices. For all others,
    // start and count refer to face indices instead.
    draw.start = drawCall.rawVertexStart;
    if (projection.usesFaceIndices()) {
        draw.source = VertexSource::Processed;
        draw.start = drawCall.faceIndexStart;
        if (openVertexTest) {
            // The test passes on all indices up to this draw's last.
            auto& test = std::get<VertexTest>(instructions[*openVertexTest]);
            // Each draw stretches the test up to its own end. If the test starts at index 300 and
            // a draw of 6 indices starts at 306, the count becomes 306 + 6 - 300 = 12. Since the
            // last draw decides, the draws have to come in rising order of their indices.
            test.indexCount = draw.start + draw.count - test.srcIndexStart;
            draw.source = VertexSource::Tested;
        }
    }

    const uint32_t omL = drawCall.otherModeL();
    // In copy mode pixels go straight to the image, so depth is neither written nor read and no
    // noise is added.
    const bool drawsCycles = cycleType(drawCall.otherModeH()) != CycleType::Copy;
    draw.writesDepth = drawsCycles && writesDepth(omL);
    draw.readsDepth = drawsCycles && isDecal(omL);
    draw.addsNoise = drawsCycles && parameters.postBlendNoise && ditherMode(drawCall.otherModeH()) == 2;
    return draw;
}

// Hands the frame's lists to the uploader and points the descriptor sets at the buffers. It has to
// follow the last recordPass, as another one could move or lengthen the render indices. The sets
// are written after submit because they take the buffers that it provides.
void FramebufferRenderer::uploadFrameData(const WorkloadDrawData& drawData, const BlendedParts& blended) {
    uploader.submit(worker, {{.data = renderIndices.data(),
                              .end = renderIndices.size(),
                              .stride = sizeof(RenderIndices),
                              .bufferFlags = RenderBufferFlags::STORAGE,
                              .destination = &renderIndexBuffers},
                             {.data = &frameParams,
                              .end = 1,
                              .stride = sizeof(FrameParams),
                              .bufferFlags = RenderBufferFlags::CONSTANT,
                              .destination = &frameParamBuffers}});

    const auto structured = [](ShaderDescriptorSet& set, uint32_t index, const RenderBuffer* buffer, uint32_t stride) {
        const RenderBufferStructuredView view{stride, 0};
        set.descriptorSet->setBuffer(index, buffer, 0, &view);
    };
    const auto setList = [&](uint32_t index, const auto& list) {
        // The element is only measured, not read, so this also works for an empty list.
        structured(mainSet, index, list.buffers.defaultBuffer.get(), sizeof(list[0]));
    };
    mainSet.descriptorSet->setBuffer(mainSet.FrParams, frameParamBuffers.defaultBuffer.get(), sizeof(FrameParams));
    structured(mainSet, mainSet.instanceRenderIndices, renderIndexBuffers.defaultBuffer.get(), sizeof(RenderIndices));
    setList(mainSet.instanceRDPParams, drawData.rdpParams);
    // A frame between two of the game's can have tiles of its own; otherwise the recorded ones are
    // used.
    setList(mainSet.RDPTiles, blended.tiles ? drawData.blendedTiles : drawData.rdpTiles);
    if (drawData.gpuTiles.buffers.defaultBuffer) setList(mainSet.GPUTiles, drawData.gpuTiles);
    else setList(mainSet.GPUTiles, drawData.rdpTiles); // nothing has tiles
    setList(mainSet.DynamicRenderParams, drawData.renderParams);

    // The vertex test reads positions and plain indices and writes its result to a buffer of its
    // own. The plain indices stay intact, so the test can run again for another drawing of the
    // same data.
    structured(vertexTestSet, vertexTestSet.screenPos, drawData.screenPosBuffer.buffer.get(), sizeof(float4));
    structured(vertexTestSet, vertexTestSet.srcFaceIndices, drawData.faceIndices.buffers.defaultBuffer.get(),
               sizeof(uint32_t));
    structured(vertexTestSet, vertexTestSet.dstFaceIndices, drawData.testedFaceIndexBuffer.buffer.get(),
               sizeof(uint32_t));
}

// Records all copies between two groups of barriers and then the vertex processing, which reads
// what was copied. This class's own uploader joins the others, so uploadFrameData has to come
// first. A null processPass leaves out the processing.
void FramebufferRenderer::recordUploadsAndCompute(std::span<BufferUploader* const> uploaders,
                                                  RSPProcessPass* processPass, const WorkloadDrawData& drawData) {
    usedUploaders.assign(uploaders.begin(), uploaders.end());
    usedUploaders.push_back(&uploader);
    for (BufferUploader* used : usedUploaders) used->recordCopyBarriers(worker);
    for (BufferUploader* used : usedUploaders) used->recordCopies(worker);
    for (BufferUploader* used : usedUploaders) used->recordReadBarriers(worker);
    if (processPass) processPass->dispatch(worker, *shaders, drawData);

    textures.recordBarriers(*worker->commandList);
    // The dummy changes its layout once and keeps it. Anything needed in each frame has to go
    // above this return.
    if (depthDummyReady) return;
    worker->commandList->barriers(RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE,
                                  {depthDummy.get(), RenderTextureLayout::DEPTH_READ});
    depthDummyReady = true;
}

// Waits for the uploaders of the last recordUploadsAndCompute, which must therefore still exist.
void FramebufferRenderer::waitForUploads() {
    for (BufferUploader* used : usedUploaders) used->waitForIdle();
}

/// Carries out a pass's instructions, and changes only what differs from one to the next.
class FramebufferRenderer::PassDrawing {
public:
    PassDrawing(FramebufferRenderer& renderer, Pass& pass)
        : renderer(renderer),
          pass(pass),
          parameters(pass.parameters),
          drawData(*parameters.drawData),
          targets(*parameters.targets),
          commands(*renderer.worker->commandList) {}

    // Sets up the targets and then carries out the instructions in order. A pass without a colour
    // image still needs a colour attachment, for which the depth target's dummy texture is used.
    void run() {
        RenderTexture* color =
            targets.colorTarget ? targets.colorTarget->texture.get() : targets.depthTarget->dummyTexture.get();
        commands.barriers(RenderBarrierStages::GRAPHICS, {color, RenderTextureLayout::COLOR_WRITE});
        // This first call also binds the framebuffer and gives depthWritten the value that
        // bindFramebufferSet needs.
        useDepth(true);
        for (uint32_t i = pass.firstInstruction; i < pass.endInstruction; ++i)
            std::visit([this, i](const auto& instruction) { execute(instruction, i); }, renderer.instructions[i]);
        // The samples have changed, so the read textures are out of date until the targets are
        // resolved.
        for (RenderTarget* target : {targets.colorTarget, targets.depthTarget})
            if (target) target->markForResolve();
    }

private:
    void execute(std::monostate, uint32_t) {}

    // Clears the colour image, or the depth image when the pass has no other. A clear of the whole
    // target is passed on without a rectangle.
    void execute(const Clear& clear, uint32_t) {
        const RenderRect whole = {0, 0, int32_t(parameters.targetWidth), int32_t(parameters.targetHeight)};
        const uint32_t rectCount = clear.rect == whole ? 0 : 1;
        const RenderRect* const rect = rectCount ? &clear.rect : nullptr;
        if (targets.colorTarget) {
            commands.clearColor(0, clear.color, rect, rectCount);
        } else {
            // An earlier decal or vertex test may have left the depth readable only, and then it
            // can't be cleared. Clearing colour works in either state.
            useDepth(true);
            commands.clearDepth(true, clear.depth, rect, rectCount);
        }
    }

    // Lets a compute shader check vertices against the depths drawn so far and write the indices
    // for the draws that follow. It has to run at its place among the draws, since later ones may
    // change those depths.
    void execute(const VertexTest& test, uint32_t) {
        // No indexed draw followed the test, so nobody would read its result.
        if (test.indexCount == 0) return;
        useDepth(false);
        const ShaderLibrary& shaders = *renderer.shaders;
        // Depth with several samples is another type of texture to a shader, so it takes a shader
        // of its own.
        const bool multisampled = targets.depthTarget->multisampling.sampleCount > 1;
        const ShaderRecord& shader = multisampled ? shaders.rspVertexTestZMS : shaders.rspVertexTestZ;
        RenderBuffer* const indices = drawData.testedFaceIndexBuffer.buffer.get();
        commands.barriers(RenderBarrierStages::COMPUTE, {indices, RenderBufferAccess::WRITE});
        commands.setPipeline(shader.pipeline.get());
        commands.setComputePipelineLayout(shader.pipelineLayout.get());
        // The whole struct is passed as it is, so its fields must keep the order and types that
        // the shader expects.
        commands.setComputePushConstants(0, &test);
        commands.setComputeDescriptorSet(renderer.vertexTestSet.descriptorSet.get(), 0);
        commands.setComputeDescriptorSet(pass.depthReadSet.descriptorSet.get(), 1);
        commands.dispatch(1, 1, 1);
        // The next draws use the buffer as an index buffer, so the shader's writes have to be
        // finished by then.
        commands.barriers(RenderBarrierStages::GRAPHICS, {indices, RenderBufferAccess::READ});
        // The compute pipeline has taken the place of the graphics one. Forgetting both makes the
        // next draw bind its layout, sets and pipeline again; viewport, scissor and vertex buffers
        // are kept.
        layoutBound = false;
        pipeline = nullptr;
    }

    // Binds what the draw needs and draws it, once more or twice more if noise is added. The index
    // is the instruction's position in the frame's list, by which the shaders look up the rest.
    void execute(const Draw& draw, uint32_t index) {
        // Writing takes precedence over reading when a draw does both. One that does neither
        // leaves the depth as it is, which saves a barrier and a change of framebuffer.
        if (draw.writesDepth) useDepth(true);
        else if (draw.readsDepth) useDepth(false);
        // The layout comes before the textures, because binding it makes the texture sets forget
        // what was bound.
        bindLayout();
        bindVertices(draw.source);
        const RenderIndices& indices = renderer.renderIndices[index];
        renderer.textures.bind(commands,
                               std::span(drawData.gpuTiles).subspan(indices.rdpTileIndex, indices.rdpTileCount));
        if (viewport != draw.viewport) commands.setViewports(&draw.viewport, 1);
        if (scissor != draw.scissor) commands.setScissors(&draw.scissor, 1);
        viewport = draw.viewport;
        scissor = draw.scissor;

        // Clip space is 2 wide, so half a pixel is 1 divided by the width: 1/320 for a viewport of
        // 320. The y axis points up there but down in the image, hence the minus.
        const RasterParams constants = {.renderIndex = index,
                                        .halfPixelOffset = {1 / draw.viewport.width, -1 / draw.viewport.height}};
        commands.setGraphicsPushConstants(0, &constants);
        drawWith(draw, draw.pipeline);
        if (!draw.addsNoise) return;
        // Noise is laid over the finished pixels by drawing the same vertices again, with the same
        // constants and bindings. Normally one draw adds and another subtracts; the negative
        // setting only subtracts.
        const RasterShaderUber& ubershader = *parameters.rasterShaders->getUbershader();
        if (parameters.postBlendNoiseNegative) {
            drawWith(draw, ubershader.postBlendSubtractOnlyPipeline.get());
        } else {
            drawWith(draw, ubershader.postBlendAddPipeline.get());
            drawWith(draw, ubershader.postBlendSubtractPipeline.get());
        }
    }

    // The start is a vertex for draws in place and an index for all others. The pipeline is
    // remembered here, so the next draw notices when noise has left another one bound.
    void drawWith(const Draw& draw, const RenderPipeline* with) {
        if (pipeline != with) commands.setPipeline(with);
        pipeline = with;
        if (draw.source == VertexSource::InPlace) commands.drawInstanced(draw.count, 1, draw.start, 0);
        else commands.drawIndexedInstanced(draw.count, 1, draw.start, 0, 0);
    }

    /// Depths can be written, or read by shaders besides being tested.
    void useDepth(bool written) {
        // An empty optional equals neither value, so the first call of a pass always goes through.
        if (depthWritten == written) return;
        depthWritten = written;
        commands.barriers(RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE,
                          {targets.depthTarget->texture.get(),
                           written ? RenderTextureLayout::DEPTH_WRITE : RenderTextureLayout::DEPTH_READ});
        // Reading depth in a shader while testing against it takes a framebuffer whose depth is
        // read only, so the framebuffer changes with the layout.
        commands.setFramebuffer(written ? targets.framebuffer.get() : targets.depthReadOnlyFramebuffer.get());
        // The set has to match the new depth state. If no layout is bound, bindLayout does this
        // later.
        if (layoutBound) bindFramebufferSet();
    }

    void bindFramebufferSet() {
        const FramebufferDescriptorSet& set = *depthWritten ? pass.depthWrittenSet : pass.depthReadSet;
        commands.setGraphicsDescriptorSet(set.descriptorSet.get(), 3);
    }

    // The pipelines of a pass are all used with the ubershader's layout, so a change of pipeline
    // doesn't need this again. Only the start of a pass and a vertex test do.
    void bindLayout() {
        if (layoutBound) return;
        layoutBound = true;
        commands.setGraphicsPipelineLayout(parameters.rasterShaders->getUbershader()->pipelineLayout.get());
        commands.setGraphicsDescriptorSet(renderer.mainSet.descriptorSet.get(), 0);
        renderer.textures.forgetBound();
        bindFramebufferSet();
    }

    // Binds buffers only when the source changes. Processed and tested draws share their vertices
    // and differ in the indices, while draws in place use the raw vertices.
    void bindVertices(VertexSource next) {
        if (source == next) return;
        source = next;
        static constexpr RenderInputSlot slots[] = {{0, sizeof(float4)}, {1, sizeof(float2)}, {2, sizeof(float4)}};
        const auto bind = [this](const RenderBuffer* positions, const RenderBuffer* texCoords,
                                 const RenderBuffer* colors, size_t vertices) {
            const RenderVertexBufferView views[] = {{{positions}, uint32_t(vertices * sizeof(float4))},
                                                    {{texCoords}, uint32_t(vertices * sizeof(float2))},
                                                    {{colors}, uint32_t(vertices * sizeof(float4))}};
            commands.setVertexBuffers(0, views, 3, slots);
        };
        if (next == VertexSource::InPlace) {
            bind(drawData.rawPositions.buffers.defaultBuffer.get(), drawData.rawTexCoords.buffers.defaultBuffer.get(),
                 drawData.rawColors.buffers.defaultBuffer.get(), drawData.rawPositions.size());
            // Draws in place use no indices. Going back to another source passes the check above
            // again and binds the index buffer then.
            return;
        }
        bind(drawData.screenPosBuffer.buffer.get(), drawData.texCoordBuffer.buffer.get(),
             drawData.shadedColorBuffer.buffer.get(), drawData.positions.size());
        const RenderBuffer* const indices = next == VertexSource::Tested
                                                ? drawData.testedFaceIndexBuffer.buffer.get()
                                                : drawData.faceIndices.buffers.defaultBuffer.get();
        // Tested indices keep the positions of the plain ones, so one size serves both buffers.
        const RenderIndexBufferView view = {
            {indices}, uint32_t(drawData.faceIndices.size() * sizeof(uint32_t)), RenderFormat::R32_UINT};
        commands.setIndexBuffer(&view);
    }

    FramebufferRenderer& renderer;
    const Pass& pass;
    const PassParameters& parameters;
    const WorkloadDrawData& drawData;
    const CachedFramebuffer& targets;
    RenderCommandList& commands;

    // What this pass has set in the command list so far. Each pass starts with a new object and
    // empty values, so it relies on nothing that an earlier pass or other commands left bound.
    std::optional<bool> depthWritten;
    bool layoutBound = false;
    std::optional<VertexSource> source;
    const RenderPipeline* pipeline = nullptr;
    std::optional<RenderViewport> viewport;
    std::optional<RenderRect> scissor;
};

// Passes are numbered from 0 in the order in which recordPass was called since beginFrame.
void FramebufferRenderer::drawPass(uint32_t pass) { PassDrawing(*this, *passes[pass]).run(); }

} // namespace Ulvo

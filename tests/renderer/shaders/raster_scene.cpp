/*
 * Renders small scenes on the GPU for tests and hands the pixels back as packed 32-bit colours.
 * RasterTest::draw flattens a list of draws into shared vertex, tile and parameter buffers, picks
 * a pipeline for each draw, records them in order into one colour and depth target, then reads the
 * colour back. The shader library and pipeline cache are made by the first SetUp of a suite and
 * stay until TearDownTestSuite, so they and the sample count are shared by its tests. drawBothWays
 * runs the same scene through the ubershader and the specialised shaders and compares the results.
 */
#include "tests/renderer/shaders/raster_scene.hpp"

#include "shaders/ubershaders.hpp"

#include <bit>
#include <chrono>
#include <thread>

using namespace Ulvo;

// The include expands to a comma-separated list of SPIR-V words. makeArrayPipeline loads them as
// the pixel shader for With::TextureArray, where the texture sets have 32 slots.
static constexpr uint32_t textureArrayWords[] = {
#include "shaders/test_texture_array.inc"
};
// The pixel shader for With::OneTexture, whose texture sets have a single slot.
static constexpr uint32_t oneTextureWords[] = {
#include "shaders/test_one_texture.inc"
};

// Packs both cycles into the two words of the RDP's combine command. In each array, index 0 to 3
// stands for the inputs A, B, C and D of (A - B) * C + D. Nothing is masked, so a value too wide
// for its field spills into the neighbour: color[0] and color[1] have 4 bits, color[2] has 5, and
// color[3] and the alpha inputs have 3.
void setCombiner(RenderParams& params, const Cycle& first, const Cycle& last) {
    params.ccL = first.color[0] << 20 | first.color[2] << 15 | first.alpha[0] << 12 | first.alpha[2] << 9 |
                 last.color[0] << 5 | last.color[2];
    params.ccH = first.color[1] << 28 | last.color[1] << 24 | last.alpha[0] << 21 | last.alpha[2] << 18 |
                 first.color[3] << 15 | first.alpha[1] << 12 | first.alpha[3] << 9 | last.color[3] << 6 |
                 last.alpha[1] << 3 | last.alpha[3];
}

// Makes a tile that clamps on both axes and covers the whole texture. Width and height must be at
// least 1, because the subtraction is unsigned and would wrap at 0.
Tile clampedTile(uint32_t width, uint32_t height, std::vector<uint32_t> texels) {
    Tile tile{.width = width, .height = height, .texels = std::move(texels)};
    // The lower right corner is inclusive and counted in quarter texels, so a width of 8 gives (8
    // - 1) * 4 = 28.
    tile.rdp.lrs = float(width - 1) * 4;
    tile.rdp.lrt = float(height - 1) * 4;
    tile.rdp.cms = tile.rdp.cmt = 2;
    return tile;
}

uint32_t packed(float4 color) {
    const auto byte = [](float v) { return uint32_t(std::clamp(v, 0.0f, 1.0f) * 255 + 0.5f); };
    return byte(color.x) | byte(color.y) << 8 | byte(color.z) << 16 | byte(color.w) << 24;
}

// Compares the four bytes separately, so a carry between channels can't hide or exaggerate a
// difference. A channel that is off by exactly the distance still passes. On failure the message
// shows both whole colours in hex.
testing::AssertionResult isNear(uint32_t color, uint32_t expected, int distance) {
    for (int shift = 0; shift < 32; shift += 8)
        if (std::abs(int(color >> shift & 0xFF) - int(expected >> shift & 0xFF)) > distance)
            return testing::AssertionFailure() << std::hex << "got " << color << ", expected " << expected;
    return testing::AssertionSuccess();
}

void RasterTest::SetUp() {
    ResourceTest::SetUp();
    // Later tests of the suite reuse the library and the cache. The cache takes sampleCount when
    // it is set up, so a suite that wants another count must set it before its first SetUp gets
    // here.
    if (library) return;
    library = std::make_unique<ShaderLibrary>(false, false);
    library->setupCommonShaders(*interface, *device);
    cache = std::make_unique<RasterShaderCache>(4, 4);
    cache->setup(*interface, *device, *library, {.sampleCount = sampleCount});
    // draw asks the ubershader for a pipeline variant without waiting, so its pipelines have to
    // exist before a test begins.
    cache->getUbershader()->waitForPipelineCreation();
}

// The cache was set up from the library, so it goes first, and both go before the base class tears
// down its part. Resetting sampleCount keeps one suite's multisampling from reaching the next.
void RasterTest::TearDownTestSuite() {
    cache.reset();
    library.reset();
    sampleCount = 1;
    GpuTest::TearDownTestSuite();
}

// What frame submission adds to the flags that a test chose.
static RenderParams completeParams(const Draw& draw, uint32_t sampleCount) {
    RenderParams params = draw.params;
    // Stores the base 2 logarithm of the count, which must be a power of two: 1 gives 0 and 4
    // gives 2.
    params.flags |= uint32_t(std::countr_zero(sampleCount)) << RenderFlag::SampleCountShift;
    // A draw without triangles is a rectangle, here as in rectangleVertices and in the choice of
    // viewport.
    if (draw.triangles.empty())
        params.flags |= RenderFlag::Rectangle | RenderFlag::NoNearClipping | RenderFlag::SmoothShading;
    if (draw.tiles.empty()) return params;
    params.flags |= RenderFlag::UsesTexel0 | RenderFlag::UsesTexel1;
    // The flags below describe the wrapping of just two tiles for the whole draw, so they are left
    // out when the tiles may differ by level of detail.
    if (params.flags & RenderFlag::DifferentLODTiles) return params;
    // With a single tile, both texels take their modes from it.
    const RDPTile &first = draw.tiles[0].rdp, &second = draw.tiles[draw.tiles.size() > 1 ? 1 : 0].rdp;
    params.flags |= first.cms << RenderFlag::FirstClampMirrorS | first.cmt << RenderFlag::FirstClampMirrorT |
                    second.cms << RenderFlag::SecondClampMirrorS | second.cmt << RenderFlag::SecondClampMirrorT |
                    first.nativeSampler << RenderFlag::FirstNativeSampler |
                    second.nativeSampler << RenderFlag::SecondNativeSampler;
    return params;
}

// Builds a quad that fills clip space; draw places it on the target through the viewport. Clip
// space has y pointing up, so the top corners, with y = 1, get uv0.y and the bottom ones uv1.y.
// The two triangles wind in opposite directions, so a pipeline that culls either side would lose
// half of the rectangle.
static std::vector<Vertex> rectangleVertices(const Draw& draw) {
    const auto corner = [&](float x, float y) {
        return Vertex{{x, y, 0, 1}, {x < 0 ? draw.uv0.x : draw.uv1.x, y > 0 ? draw.uv0.y : draw.uv1.y}, draw.color};
    };
    return {corner(-1, 1), corner(1, 1), corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, -1)};
}

// Sets 1 and 2 of the pipelines that only tests have.
struct TexturesSet : ShaderDescriptorSet {
    TexturesSet(uint32_t count, RenderDevice* device) {
        stages = RenderShaderStageFlags::PIXEL;
        addRange(RenderDescriptorRangeType::TEXTURE, 0, count);
        create(device);
    }
};

// Writes every one of the count slots: first the given textures in order, then rest in those left
// over. Textures past count are dropped, so callers check the number where it matters. A null rest
// is fine only if the textures reach count. The set's wrapper is used up and the caller owns the
// descriptor set that it held.
static std::unique_ptr<RenderDescriptorSet> fill(ShaderDescriptorSet&& set, size_t count,
                                                 const std::vector<const RenderTexture*>& textures,
                                                 const RenderTexture* rest) {
    for (uint32_t i = 0; i < count; i++)
        set.descriptorSet->setTexture(i, i < textures.size() ? textures[i] : rest, RenderTextureLayout::SHADER_READ);
    return std::move(set.descriptorSet);
}

// Builds the pipeline for the two test pixel shaders, together with the ubershader's vertex
// shader. The caller must keep the returned layout, since draw binds it in place of the
// ubershader's own.
RasterTest::ArrayPipeline RasterTest::makeArrayPipeline(With with) {
    const std::span<const uint32_t> words =
        with == With::TextureArray ? std::span<const uint32_t>(textureArrayWords) : oneTextureWords;
    // Serves only to describe the layout here. Its size has to match the count that draw uses when
    // it fills the real sets.
    const TexturesSet textures(with == With::TextureArray ? 32 : 1, nullptr);
    const MainDescriptorSet mainSet(*library, device->getCapabilities().raytracing);
    const FramebufferDescriptorSet framebufferSet;
    PipelineLayoutBuilder builder;
    builder.allowInputLayout = true;
    builder.addPushConstant(0, 0, sizeof(RasterParams), RenderShaderStageFlags::VERTEX | RenderShaderStageFlags::PIXEL);
    // The order gives the set numbers that draw binds: 0 for the main set, 1 for textures, 2 for
    // texture memory and 3 for the framebuffer. Sets 1 and 2 have the same shape, hence the
    // repeated entry.
    for (const DescriptorSetBuilder* set :
         std::initializer_list<const DescriptorSetBuilder*>{&mainSet, &textures, &textures, &framebufferSet})
        builder.addDescriptorSet(set->description());
    ArrayPipeline result{builder.create(*device), nullptr};
    const auto vertexShader =
        device->createShader(Shaders::UberVS.data(), Shaders::UberVS.size_bytes(), "VSMain", RenderShaderFormat::SPIRV);
    const auto pixelShader =
        device->createShader(words.data(), words.size_bytes(), "PSMain", RenderShaderFormat::SPIRV);
    RasterPipelineSetup setup;
    setup.depthClamp = true;
    result.pipeline = createRasterPipeline(*device, result.layout.get(), vertexShader.get(), pixelShader.get(), setup);
    return result;
}

// Draws the list in order on one square target cleared to the background, and returns its pixels
// row by row in the byte order of packed. The scale multiplies the target's side and the
// rectangles, while the coordinates in draws stay unscaled. Throws std::runtime_error when a test
// pipeline has too few texture slots or a specialised shader doesn't arrive in time.
std::vector<uint32_t> RasterTest::draw(const std::vector<Draw>& draws, With with, uint32_t background, float scale) {
    std::vector<float4> positions, colors;
    std::vector<float2> uvs;
    std::vector<RDPParams> rdpParams;
    std::vector<RenderParams> renderParams;
    // Entry 0 is a default tile, so the tile buffers have an element even if no draw has tiles.
    // The first real tile gets index 1.
    std::vector<RDPTile> rdpTiles(1);
    std::vector<GPUTile> gpuTiles(1);
    std::vector<RenderIndices> indices;
    std::vector<std::unique_ptr<RenderTexture>> textures;
    using Kind = RasterTexturesDescriptorSet::Kind;
    std::vector<std::unique_ptr<RenderDescriptorSet>> textureSets, tmemSets;
    const bool hasOwnPipeline = with == With::TextureArray || with == With::OneTexture;
    const bool inArray = hasOwnPipeline || device->getCapabilities().descriptorIndexing; // one set for all draws
    std::vector<const RenderTexture*> allTextures, allMemories;
    std::vector<uint32_t> lastTexels; // the next tile may have the same texture
    std::vector<uint32_t> firstVertices;

    // Opaque magenta. It fills slots without a texture of their own and stands in as the texture
    // of tiles that bring texture memory instead.
    const auto noTexture = makeTexture<uint32_t>(RenderFormat::R8G8B8A8_UNORM, 1, 1, {0xFFFF00FF});
    const auto noTMEM = makeTextureMemory({0});

    for (const Draw& draw : draws) {
        firstVertices.push_back(uint32_t(positions.size()));
        for (const Vertex& vertex : draw.triangles.empty() ? rectangleVertices(draw) : draw.triangles) {
            positions.push_back(vertex.position);
            uvs.push_back(vertex.uv);
            colors.push_back(vertex.color);
        }
        // Taken before this draw's records are added, so instanceIndex equals the draw's position
        // in the list and rdpTileIndex points at its first tile.
        indices.push_back({.instanceIndex = uint32_t(rdpParams.size()),
                           .rdpTileIndex = uint32_t(rdpTiles.size()),
                           .rdpTileCount = uint32_t(draw.tiles.size()),
                           .highlightColor = draw.highlightColor});
        rdpParams.push_back(draw.rdp);
        renderParams.push_back(completeParams(draw, sampleCount));

        std::vector<const RenderTexture*> own;
        const RenderTexture* tmem = noTMEM.get();
        for (const Tile& tile : draw.tiles) {
            rdpTiles.push_back(tile.rdp);
            gpuTiles.push_back(tile.gpu);
            gpuTiles.back().width = float(tile.width);
            gpuTiles.back().height = float(tile.height);
            const RenderTexture* texture = noTexture.get();
            // A tile with texture memory keeps the placeholder texture, and the last such tile
            // decides the memory for the whole draw. Other tiles share a texture with the tile
            // just before them if the texels are equal, even across draws. Texels that come as A,
            // B, A still make three textures.
            if (!tile.tmem.empty()) tmem = textures.emplace_back(makeTextureMemory(tile.tmem)).get();
            else if (tile.texels == lastTexels) texture = textures.back().get();
            else
                texture =
                    textures
                        .emplace_back(makeTexture(RenderFormat::R8G8B8A8_UNORM, tile.width, tile.height, tile.texels))
                        .get();
            lastTexels = tile.texels;
            own.push_back(texture);
            // Both lists grow together, so one textureIndex works for texture and memory alike.
            // Tiles with texels A, A, B get the indices 0, 0, 1. Tiles with texture memory all
            // have the placeholder texture, so comparing textures would merge them; they get a new
            // entry each time.
            if (allTextures.empty() || allTextures.back() != texture || !tile.tmem.empty()) {
                allTextures.push_back(texture);
                allMemories.push_back(tile.tmem.empty() ? noTMEM.get() : tmem);
            }
            gpuTiles.back().textureIndex = uint32_t(allTextures.size() - 1);
        }
        if (inArray) continue;
        // Without descriptor indexing each draw has its own sets, with textures in the order of
        // its tiles. The last one is repeated up to 8 slots: with two tiles, slots 1 to 7 hold the
        // second.
        textureSets.push_back(fill(RasterTexturesDescriptorSet(Kind::Textures, *device, 8), 8, own,
                                   own.empty() ? noTexture.get() : own.back()));
        tmemSets.push_back(fill(RasterTexturesDescriptorSet(Kind::TMEM, *device, 1), 1, {tmem}, nullptr));
    }
    ArrayPipeline arrayPipeline;
    if (hasOwnPipeline) {
        arrayPipeline = makeArrayPipeline(with);
        const uint32_t count = with == With::TextureArray ? 32 : 1;
        // fill would silently leave out the surplus textures, and the tiles' indices would then
        // point past the set.
        if (allTextures.size() > count) throw std::runtime_error("too many textures");
        textureSets.push_back(fill(TexturesSet(count, device.get()), count, allTextures, noTexture.get()));
        tmemSets.push_back(fill(TexturesSet(count, device.get()), count, allMemories, noTMEM.get()));
    } else if (inArray) {
        // The extra slot also keeps the count at 1 when no draw has a tile.
        const uint32_t count = uint32_t(allTextures.size()) + 1; // draws without tiles look at the first one
        textureSets.push_back(
            fill(RasterTexturesDescriptorSet(Kind::Textures, *device, count), count, allTextures, noTexture.get()));
        tmemSets.push_back(
            fill(RasterTexturesDescriptorSet(Kind::TMEM, *device, count), count, allMemories, noTMEM.get()));
    }

    const uint32_t pixels = uint32_t(size * scale);
    const auto createTarget = [&](uint32_t side, RenderFormat format, RenderTextureFlags flags) {
        return device->createTexture({.width = side,
                                      .height = side,
                                      .multisampling = {.sampleCount = sampleCount},
                                      .format = format,
                                      .flags = flags});
    };
    const auto color = createTarget(pixels, colorTargetFormat(false), RenderTextureFlags::RENDER_TARGET);
    const auto depth = createTarget(pixels, RenderFormat::D32_FLOAT, RenderTextureFlags::DEPTH_TARGET);
    // Bound as the background depth while a draw writes the real depth buffer, which can't be
    // sampled at the same time. It shares the sample count of the real one.
    const auto depthDummy = createTarget(4, RenderFormat::D32_FLOAT, RenderTextureFlags::DEPTH_TARGET);
    RenderTexture* const attachment = color.get();
    RenderFramebufferDesc framebufferDesc{
        .colorAttachments = &attachment, .colorAttachmentsCount = 1, .depthAttachment = depth.get()};
    const auto framebuffer = device->createFramebuffer(framebufferDesc);
    // The same attachments, but with depth read-only, so that a draw can test against the depth
    // buffer and sample it too.
    framebufferDesc.depthAttachmentReadOnly = true;
    const auto readOnlyFramebuffer = device->createFramebuffer(framebufferDesc);

    const auto frameParams = makeBuffer<FrameParams>({{}}, RenderBufferFlags::CONSTANT);
    const auto framebufferParams = makeBuffer<FramebufferParams>(
        {{.resolution = {float(size), float(size)}, .resolutionScale = {scale, scale}}}, RenderBufferFlags::CONSTANT);
    // Keeps the storage buffers alive until the GPU work is done and the picture is read, as the
    // descriptor set merely refers to them.
    std::vector<std::unique_ptr<RenderBuffer>> buffers;
    MainDescriptorSet mainSet(*library, device->getCapabilities().raytracing, device.get());
    mainSet.descriptorSet->setBuffer(mainSet.FrParams, frameParams.get(), sizeof(FrameParams));
    // The stride comes from the element type, so each record type must have the layout that the
    // shader expects.
    const auto bind = [&](uint32_t index, const auto& records) {
        const RenderBufferStructuredView view{.structureByteStride = sizeof records[0]};
        mainSet.descriptorSet->setBuffer(
            index, buffers.emplace_back(makeBuffer(records, RenderBufferFlags::STORAGE)).get(), 0, &view);
    };
    bind(mainSet.instanceRDPParams, rdpParams);
    bind(mainSet.RDPTiles, rdpTiles);
    bind(mainSet.GPUTiles, gpuTiles);
    bind(mainSet.instanceRenderIndices, indices);
    bind(mainSet.DynamicRenderParams, renderParams);
    const auto makeFramebufferSet = [&](const RenderTexture* readDepth) {
        auto set = std::make_unique<FramebufferDescriptorSet>(device.get());
        set->descriptorSet->setBuffer(set->FbParams, framebufferParams.get(), sizeof(FramebufferParams));
        set->descriptorSet->setTexture(set->gBackgroundDepth, readDepth, RenderTextureLayout::DEPTH_READ);
        return set;
    };
    const auto writeSet = makeFramebufferSet(depthDummy.get()), readSet = makeFramebufferSet(depth.get());
    const auto positionBuffer = makeBuffer(positions, RenderBufferFlags::VERTEX);
    const auto uvBuffer = makeBuffer(uvs, RenderBufferFlags::VERTEX);
    const auto colorBuffer = makeBuffer(colors, RenderBufferFlags::VERTEX);

    std::vector<const RenderPipeline*> pipelines;
    // All shaders are requested before the first wait, so the later ones can be built while the
    // loop below waits for an earlier one.
    if (with == With::SpecialisedShaders)
        for (const RenderParams& params : renderParams) cache->submit(params);
    for (const RenderParams& params : renderParams) {
        const RenderPipeline* pipeline = cache->getUbershader()->selectPipelineVariant(params);
        if (hasOwnPipeline) pipeline = arrayPipeline.pipeline.get();
        if (with == With::SpecialisedShaders) {
            const RasterShader* shader = nullptr;
            // Polls up to 3000 times with 10 ms between, about 30 seconds, so a shader that never
            // gets built fails the test instead of hanging it.
            for (int wait = 0; !shader && wait < 3000; wait++) {
                shader = cache->find(params);
                if (!shader) std::this_thread::sleep_for(std::chrono::milliseconds(10));
            }
            if (!shader) throw std::runtime_error("a shader isn't ready after half a minute");
            pipeline = shader->pipeline.get();
        }
        pipelines.push_back(pipeline);
    }

    {
        // Lives until the end of this block, which closes the execution before the resolve or the
        // readback uses the worker again.
        const RenderWorkerExecution execution(worker.get());
        RenderCommandList& commands = *worker->commandList;
        const RenderTextureBarrier barriers[] = {{color.get(), RenderTextureLayout::COLOR_WRITE},
                                                 {depth.get(), RenderTextureLayout::DEPTH_WRITE},
                                                 {depthDummy.get(), RenderTextureLayout::DEPTH_READ}};
        commands.barriers(RenderBarrierStages::GRAPHICS, nullptr, 0, barriers, 3);
        commands.setFramebuffer(framebuffer.get());
        // Unpacks the background in the order of packed, with red in the lowest byte.
        const auto channel = [&](int shift) { return float(background >> shift & 0xFF) / 255; };
        commands.clearColor(0, {channel(0), channel(8), channel(16), channel(24)});
        commands.clearDepth();

        // Wanted only for its input slots, which have to match the order of the three views:
        // position, texture coordinate, colour.
        const RenderGraphicsPipelineDesc desc = describeRasterPipeline({});
        const RenderVertexBufferView views[] = {{{positionBuffer.get()}, uint32_t(positions.size() * sizeof(float4))},
                                                {{uvBuffer.get()}, uint32_t(uvs.size() * sizeof(float2))},
                                                {{colorBuffer.get()}, uint32_t(colors.size() * sizeof(float4))}};
        commands.setVertexBuffers(0, views, 3, desc.inputSlots);
        const RenderPipelineLayout* layout = cache->getUbershader()->pipelineLayout.get();
        commands.setGraphicsPipelineLayout(hasOwnPipeline ? arrayPipeline.layout.get() : layout);
        commands.setGraphicsDescriptorSet(mainSet.descriptorSet.get(), 0);
        for (uint32_t i = 0; i < draws.size(); i++) {
            const Draw& draw = draws[i];
            // The depth written by earlier draws has to become readable, and the framebuffer has
            // to change with it, before the shader can sample it.
            if (draw.readsDepth) {
                commands.barriers(RenderBarrierStages::GRAPHICS, {depth.get(), RenderTextureLayout::DEPTH_READ});
                commands.setFramebuffer(readOnlyFramebuffer.get());
            }
            commands.setGraphicsDescriptorSet(textureSets[inArray ? 0 : i].get(), 1);
            commands.setGraphicsDescriptorSet(tmemSets[inArray ? 0 : i].get(), 2);
            commands.setGraphicsDescriptorSet((draw.readsDepth ? readSet : writeSet)->descriptorSet.get(), 3);

            // Triangles use the whole target; a rectangle gets a viewport of its own. At scale 2,
            // a rectangle from 10 to 20 has its viewport at 20 with a width of 20, and the scissor
            // runs from 20 to 40.
            RenderViewport viewport{.width = float(pixels), .height = float(pixels)};
            if (draw.triangles.empty())
                viewport = {.x = draw.rect.left * scale,
                            .y = draw.rect.top * scale,
                            .width = (draw.rect.right - draw.rect.left) * scale,
                            .height = (draw.rect.bottom - draw.rect.top) * scale};
            const RenderRect scissor{int32_t(viewport.x), int32_t(viewport.y), int32_t(viewport.x + viewport.width),
                                     int32_t(viewport.y + viewport.height)};
            // The first value tells the shaders which draw's records to use. The pair is half a
            // pixel in clip space, which is 2 units across: with 100 pixels a pixel is 0.02 and
            // the half is 0.01. The y part is negative because clip space points up and rows go
            // down.
            const RasterParams constants{i, {1 / viewport.width, -1 / viewport.height}};
            commands.setViewports(&viewport, 1);
            commands.setScissors(&scissor, 1);
            // A pipeline given by the test wins over the one chosen above. It is used with the
            // layout already bound, so it must be compatible with that.
            commands.setPipeline(draw.pipeline ? draw.pipeline : pipelines[i]);
            commands.setGraphicsPushConstants(0, &constants);
            // A draw's vertices end where the next draw's begin, and the last one runs to the end
            // of the buffer.
            const uint32_t end = i + 1 < draws.size() ? firstVertices[i + 1] : uint32_t(positions.size());
            commands.drawInstanced(end - firstVertices[i], 1, firstVertices[i], 0);
            // Puts depth back to writable for the next draw, which expects the ordinary
            // framebuffer.
            if (draw.readsDepth) {
                commands.barriers(RenderBarrierStages::GRAPHICS, {depth.get(), RenderTextureLayout::DEPTH_WRITE});
                commands.setFramebuffer(framebuffer.get());
            }
        }
    }
    std::unique_ptr<RenderTexture> resolved;
    // A multisampled target can't be copied out directly, so its samples are first merged into a
    // texture with one sample per pixel.
    if (sampleCount > 1) {
        resolved = makeTarget(pixels, pixels, colorTargetFormat(false));
        const RenderWorkerExecution execution(worker.get());
        const RenderTextureBarrier barriers[] = {{color.get(), RenderTextureLayout::RESOLVE_SOURCE},
                                                 {resolved.get(), RenderTextureLayout::RESOLVE_DEST}};
        worker->commandList->barriers(RenderBarrierStages::COPY, nullptr, 0, barriers, 2);
        worker->commandList->resolveTexture(resolved.get(), color.get());
    }
    std::vector<uint32_t> picture =
        readTexels<uint32_t>((resolved ? resolved : color).get(), colorTargetFormat(false), pixels, pixels);
    // Swaps the lowest and third bytes and keeps green and alpha: pure blue is read as 0xFF0000FF
    // and becomes 0xFFFF0000, which is what packed gives for it.
    for (uint32_t& pixel : picture) // the target begins with blue
        pixel = (pixel & 0xFF00FF00) | (pixel >> 16 & 0xFF) | (pixel & 0xFF) << 16;
    return picture;
}

// Takes the ubershader's picture as the reference and returns it even when the other differs, so
// the test can go on to check its colours.
std::vector<uint32_t> RasterTest::drawBothWays(const std::vector<Draw>& draws, uint32_t background, float scale) {
    const std::vector<uint32_t> picture = draw(draws, With::Ubershader, background, scale);
    const std::vector<uint32_t> specialised = draw(draws, With::SpecialisedShaders, background, scale);
    for (size_t i = 0; i < picture.size(); i++) {
        const auto near = isNear(specialised[i], picture[i]);
        // Stops at the first pixel that differs, since one wrong shader would otherwise report
        // nearly the whole picture. The failure isn't fatal. The index is turned into column and
        // row by the side of the target: with a side of 100, index 205 is pixel 5, 2.
        if (!near) {
            ADD_FAILURE() << "the specialised shader differs at pixel " << i % size_t(size * scale) << ", "
                          << i / size_t(size * scale) << ": " << near.message();
            break;
        }
    }
    return picture;
}

/*
 * Draws once with a state's shaders on a second device, so that a software driver has them
 * compiled before the frame's device needs them. The constructor makes one set of tiny resources,
 * fills the descriptors with them and moves the images to the layouts they are read or written in.
 * Each call of draw then builds a pipeline from the given words and records a draw of three
 * vertices against those resources. Without a second device the rest stays null and draw does
 * nothing. No method locks, so an object belongs to one thread at a time.
 */
#include "renderer/shaders/raster_warm_up.hpp"

#include "renderer/shaders/gpu_records.hpp"
#include "renderer/shaders/raster_ubershader.hpp"

#include <cstring>

namespace Ulvo {

static constexpr uint32_t mesaVendor = 0x10005; // of its software drivers; a GPU has its maker's
static constexpr uint32_t targetSize = 4;

bool RasterWarmUp::isNeeded(const RenderDevice& device) { return device.getDescription().vendor == mesaVendor; }

// Everything is bound just as the frame renderer does it, since the driver makes another shader for other formats.
RasterWarmUp::RasterWarmUp(RenderInterface& renderInterface, bool usesHDR, const RenderMultisampling& multisampling)
    : device(renderInterface.createDevice()) {
    if (!device) return;
    worker = std::make_unique<RenderWorker>(device.get(), "Shader Warm Up", RenderCommandListType::DIRECT);
    library = std::make_unique<ShaderLibrary>(usesHDR, false);
    library->setupSamplers(*device);
    layout = createRasterPipelineLayout(*device, *library);

    // One zeroed buffer serves as vertices, constants and structured records alike, which is why
    // it has all three flags. Whatever is bound to it has to fit in these 4096 bytes.
    constexpr uint64_t zerosSize = 4096;
    zeros = device->createBuffer(
        {.size = zerosSize,
         .heapType = RenderHeapType::UPLOAD,
         .flags = RenderBufferFlags::VERTEX | RenderBufferFlags::CONSTANT | RenderBufferFlags::STORAGE});
    std::memset(zeros->map(), 0, zerosSize);
    zeros->unmap();
    texture = device->createTexture({.width = 1, .height = 1, .format = RenderFormat::R8G8B8A8_UNORM});
    textureMemory = device->createTexture(
        {.dimension = RenderTextureDimension::TEXTURE_1D, .width = 1, .height = 1, .format = RenderFormat::R8_UINT});
    const auto createTarget = [&](RenderFormat format, RenderTextureFlags flags) {
        return device->createTexture({.width = targetSize,
                                      .height = targetSize,
                                      .multisampling = multisampling,
                                      .format = format,
                                      .flags = flags});
    };
    color = createTarget(colorTargetFormat(usesHDR), RenderTextureFlags::RENDER_TARGET);
    depth = createTarget(RenderFormat::D32_FLOAT, RenderTextureFlags::DEPTH_TARGET);
    // A second depth image, because the one that the shader reads is in DEPTH_READ while the
    // attachment is in DEPTH_WRITE, and one image can't be in both layouts at once.
    readDepth = createTarget(RenderFormat::D32_FLOAT, RenderTextureFlags::DEPTH_TARGET);
    RenderTexture* const colorAttachment = color.get();
    framebuffer = device->createFramebuffer(
        {.colorAttachments = &colorAttachment, .colorAttachmentsCount = 1, .depthAttachment = depth.get()});

    const RenderDeviceCapabilities& capabilities = device->getCapabilities();
    mainSet = std::make_unique<MainDescriptorSet>(*library, capabilities.raytracing, device.get());
    mainSet->descriptorSet->setBuffer(mainSet->FrParams, zeros.get(), sizeof(FrameParams));
    const auto bindZeros = [&](uint32_t index, uint32_t stride) {
        // The records differ only in stride, which the view carries; the zeros are the same for
        // all.
        const RenderBufferStructuredView view{.structureByteStride = stride};
        mainSet->descriptorSet->setBuffer(index, zeros.get(), 0, &view);
    };
    bindZeros(mainSet->instanceRDPParams, sizeof(RDPParams));
    bindZeros(mainSet->RDPTiles, sizeof(RDPTile));
    bindZeros(mainSet->GPUTiles, sizeof(GPUTile));
    bindZeros(mainSet->instanceRenderIndices, sizeof(RenderIndices));
    bindZeros(mainSet->DynamicRenderParams, sizeof(DynamicRenderParams));

    using Kind = RasterTexturesDescriptorSet::Kind;
    const auto fill = [&](Kind kind, const RenderTexture* content) {
        // Takes the greatest count for this device and gives each slot the same image, so no index
        // below that count is left unset.
        const uint32_t count = RasterTexturesDescriptorSet::maxCount(kind, capabilities);
        auto set = std::make_unique<RasterTexturesDescriptorSet>(kind, *device, count);
        for (uint32_t i = 0; i < count; i++)
            set->descriptorSet->setTexture(set->gTextures + i, content, RenderTextureLayout::SHADER_READ);
        return set;
    };
    textures = fill(Kind::Textures, texture.get());
    textureMemories = fill(Kind::TMEM, textureMemory.get());

    framebufferSet = std::make_unique<FramebufferDescriptorSet>(device.get());
    framebufferSet->descriptorSet->setBuffer(framebufferSet->FbParams, zeros.get(), sizeof(FramebufferParams));
    framebufferSet->descriptorSet->setTexture(framebufferSet->gBackgroundDepth, readDepth.get(),
                                              RenderTextureLayout::DEPTH_READ);

    const RenderWorkerExecution execution(worker.get());
    // Done once here, since draw records no barriers of its own. The layouts are those that the
    // descriptors and the framebuffer expect.
    const RenderTextureBarrier barriers[] = {{texture.get(), RenderTextureLayout::SHADER_READ},
                                             {textureMemory.get(), RenderTextureLayout::SHADER_READ},
                                             {readDepth.get(), RenderTextureLayout::DEPTH_READ},
                                             {color.get(), RenderTextureLayout::COLOR_WRITE},
                                             {depth.get(), RenderTextureLayout::DEPTH_WRITE}};
    worker->commandList->barriers(RenderBarrierStages::GRAPHICS, nullptr, 0, barriers, uint32_t(std::size(barriers)));
}

// Members are destroyed in reverse order, so the device, declared first, outlasts all that was
// made with it.
RasterWarmUp::~RasterWarmUp() = default;

void RasterWarmUp::draw(std::span<const uint32_t> vertexWords, std::span<const uint32_t> pixelWords,
                        const RasterPipelineSetup& setup) {
    if (!device) return;
    constexpr RenderShaderFormat format = RenderShaderFormat::SPIRV;
    const auto vertexShader = device->createShader(vertexWords.data(), vertexWords.size_bytes(), "VSMain", format);
    const auto pixelShader = device->createShader(pixelWords.data(), pixelWords.size_bytes(), "PSMain", format);
    const auto pipeline = createRasterPipeline(*device, layout.get(), vertexShader.get(), pixelShader.get(), setup);
    // Nothing is recorded for a pipeline that failed; RasterShaderCache::compile makes its own on
    // the main device and checks that one separately.
    if (!pipeline->isValid()) return;

    // Declared after the shaders and the pipeline, so it is destroyed before them, while what the
    // commands refer to still exists.
    const RenderWorkerExecution execution(worker.get());
    RenderCommandList& commands = *worker->commandList;
    commands.setFramebuffer(framebuffer.get());
    commands.setGraphicsPipelineLayout(layout.get());
    commands.setGraphicsDescriptorSet(mainSet->descriptorSet.get(), 0);
    commands.setGraphicsDescriptorSet(textures->descriptorSet.get(), 1);
    commands.setGraphicsDescriptorSet(textureMemories->descriptorSet.get(), 2);
    commands.setGraphicsDescriptorSet(framebufferSet->descriptorSet.get(), 3);
    const RasterParams constants{};
    commands.setGraphicsPushConstants(0, &constants);
    // One pixel of the 4 by 4 target is enough, since only the compilation of the shaders matters,
    // not the picture.
    const RenderViewport viewport{.width = 1, .height = 1};
    const RenderRect scissor{.right = 1, .bottom = 1};
    commands.setViewports(&viewport, 1);
    commands.setScissors(&scissor, 1);
    const RenderGraphicsPipelineDesc desc = describeRasterPipeline(setup);
    // The same 256 bytes of zeros stand for each vertex stream. The description says how many
    // slots are bound, which mustn't exceed the three views.
    const RenderVertexBufferView vertices{{zeros.get()}, 256};
    const RenderVertexBufferView views[] = {vertices, vertices, vertices};
    commands.setVertexBuffers(0, views, desc.inputSlotsCount, desc.inputSlots);
    commands.setPipeline(pipeline.get());
    commands.drawInstanced(3, 1, 0, 0);
}

} // namespace Ulvo

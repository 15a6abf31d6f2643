/*
 * Turns Dear ImGui's draw data into GPU commands: one buffer of vertices and indices, one
 * pipeline, and a draw for each visible command. The constructor uploads the font atlas and then
 * builds the pipeline, whose layout the fonts' and the image's descriptor sets share. For a frame,
 * record() first refills the geometry buffer, then walks the draw lists in the same order and
 * picks a descriptor set by texture id. Frames share that buffer and those sets, so refilling the
 * one or changing the other touches what earlier command lists refer to.
 */
#include "renderer/app/imgui_renderer.hpp"

#include "renderer/gpu/render_worker.hpp"
#include "renderer/shaders/shader_library.hpp"
#include "renderer/textures/image_files.hpp"

#include <imgui.h>

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <span>

namespace Ulvo {

static constexpr uint32_t vertexShaderWords[] = {
#include "shaders/imgui_vert.inc"
};
static constexpr uint32_t pixelShaderWords[] = {
#include "shaders/imgui_frag.inc"
};

static constexpr RenderInputSlot vertexSlot = {.index = 0, .stride = sizeof(ImDrawVert)};

namespace {
/// From Dear ImGui's coordinates to the GPU's.
struct Projection {
    // Goes whole into the push constants, so the size and order of these floats are part of the
    // vertex shader's interface.
    float scale[2], offset[2];
};
} // namespace

// Members are initialised in the order of their declaration: gFont takes 0 by its default
// initialiser, then gSampler takes 1. create() has to follow both.
ImguiRenderer::PictureDescriptorSet::PictureDescriptorSet(const RenderSampler* fontSampler, RenderDevice* device)
    : gSampler(sampler(1, fontSampler)) {
    create(device);
}

// The sampler is declared before the two sets in the class, so it exists when they take its
// pointer. Moving the members there would break this.
ImguiRenderer::ImguiRenderer(const RenderInterface& renderInterface, RenderDevice& device, ImFontAtlas& fonts)
    : device(device),
      sampler(device.createSampler({.addressU = RenderTextureAddressMode::CLAMP,
                                    .addressV = RenderTextureAddressMode::CLAMP,
                                    .addressW = RenderTextureAddressMode::CLAMP})),
      fontSet(sampler.get(), &device),
      imageSet(sampler.get(), &device) {
    uploadFonts(fonts);
    createPipeline(renderInterface);
}

void ImguiRenderer::uploadFonts(ImFontAtlas& fonts) {
    uint8_t* pixels;
    int width, height;
    fonts.GetTexDataAsRGBA32(&pixels, &width, &height); // as wide as a power of two, so the rows need no gaps
    // The cast comes first so that the product is computed in size_t, not int. An atlas of 512 by
    // 256 takes 524288 bytes.
    const size_t size = size_t(width) * height * 4;
    constexpr RenderFormat format = RenderFormat::R8G8B8A8_UNORM;

    // Declared outside the block below, so it outlives the execution and the worker that use it
    // for the copy.
    const auto buffer = device.createBuffer({.size = size, .heapType = RenderHeapType::UPLOAD});
    std::memcpy(buffer->map(), pixels, size);
    buffer->unmap();
    fontTexture = device.createTexture({.width = uint32_t(width), .height = uint32_t(height), .format = format});
    {
        RenderWorker worker(&device, "Fonts", RenderCommandListType::DIRECT);
        const RenderWorkerExecution execution(&worker);
        RenderCommandList& commands = *worker.commandList;
        commands.barriers(RenderBarrierStages::COPY, {fontTexture.get(), RenderTextureLayout::COPY_DEST});
        commands.copyTextureRegion(
            RenderTextureCopyLocation::subresource(fontTexture.get()),
            RenderTextureCopyLocation::placedFootprint(buffer.get(), format, width, height, 1, width));
        commands.barriers(RenderBarrierStages::GRAPHICS, {fontTexture.get(), RenderTextureLayout::SHADER_READ});
    }
    fontSet.descriptorSet->setTexture(fontSet.gFont, fontTexture.get(), RenderTextureLayout::SHADER_READ);
    // This object holds pointers, so its address is aligned and can't be 1, the value of imageId.
    // record() takes any id but that one for the fonts.
    fonts.SetTexID(ImTextureID(this)); // any but the image's: newer versions insist on one
}

void ImguiRenderer::setImage(std::span<const uint8_t> file) {
    RenderWorker worker(&device, "Image", RenderCommandListType::DIRECT);
    // The assignment destroys the previous texture. If the result is null, the set still names the
    // old one, and record() must skip the image's commands.
    image = loadReplacementTexture(worker, file, false);
    if (image)
        imageSet.descriptorSet->setTexture(imageSet.gFont, image->texture.get(), RenderTextureLayout::SHADER_READ);
}

void ImguiRenderer::createPipeline(const RenderInterface& renderInterface) {
    PipelineLayoutBuilder builder;
    builder.allowInputLayout = true;
    builder.addPushConstant(0, 0, sizeof(Projection), RenderShaderStageFlags::VERTEX);
    // Both sets are of the same struct, so the description of one lets either be bound as set 0.
    builder.addDescriptorSet(fontSet.description());
    pipelineLayout = builder.create(device);

    const RenderShaderFormat format = renderInterface.getCapabilities().shaderFormat;
    const auto vertexShader = device.createShader(vertexShaderWords, sizeof vertexShaderWords, "main", format);
    const auto pixelShader = device.createShader(pixelShaderWords, sizeof pixelShaderWords, "main", format);
    const RenderInputElement elements[] = {{"POSITION", 0, 0, RenderFormat::R32G32_FLOAT, 0, offsetof(ImDrawVert, pos)},
                                           {"TEXCOORD", 0, 1, RenderFormat::R32G32_FLOAT, 0, offsetof(ImDrawVert, uv)},
                                           {"COLOR", 0, 2, RenderFormat::R8G8B8A8_UNORM, 0, offsetof(ImDrawVert, col)}};
    RenderGraphicsPipelineDesc desc = {.pipelineLayout = pipelineLayout.get(),
                                       .vertexShader = vertexShader.get(),
                                       .pixelShader = pixelShader.get(),
                                       .renderTargetCount = 1,
                                       .inputSlots = &vertexSlot,
                                       .inputSlotsCount = 1,
                                       .inputElements = elements,
                                       .inputElementsCount = std::size(elements)};
    desc.renderTargetFormat[0] = swapChainFormat;
    // Alpha is blended with ONE so that an opaque target stays opaque: 0.5 drawn over 1 gives 0.5
    // + 1 * 0.5 = 1, where SRC_ALPHA would give 0.75.
    desc.renderTargetBlend[0] = {.blendEnabled = true,
                                 .srcBlend = RenderBlend::SRC_ALPHA,
                                 .dstBlend = RenderBlend::INV_SRC_ALPHA,
                                 .srcBlendAlpha = RenderBlend::ONE,
                                 .dstBlendAlpha = RenderBlend::INV_SRC_ALPHA};
    pipeline = device.createGraphicsPipeline(desc);
}

void ImguiRenderer::uploadGeometry(const ImDrawData& data) {
    const uint64_t size = data.TotalVtxCount * sizeof(ImDrawVert) + data.TotalIdxCount * sizeof(ImDrawIdx);
    // Growing by half again spares a new buffer for each slightly larger frame: a need of 30000
    // bytes reserves 45000. The old buffer is destroyed here, and its contents needn't be kept, as
    // each call writes everything anew.
    if (size > geometryCapacity) {
        geometryCapacity = size * 3 / 2;
        geometry = device.createBuffer({.size = geometryCapacity,
                                        .heapType = RenderHeapType::UPLOAD,
                                        .flags = RenderBufferFlags::VERTEX | RenderBufferFlags::INDEX});
    }
    auto* vertices = static_cast<ImDrawVert*>(geometry->map());
    // The indices start right behind the last vertex of all lists. record() computes the same
    // offset as vertexBytes, so the two must change together.
    auto* indices = reinterpret_cast<ImDrawIdx*>(vertices + data.TotalVtxCount);
    for (const ImDrawList* list : std::span(&data.CmdLists[0], data.CmdListsCount)) {
        vertices = std::copy(list->VtxBuffer.begin(), list->VtxBuffer.end(), vertices);
        indices = std::copy(list->IdxBuffer.begin(), list->IdxBuffer.end(), indices);
    }
    geometry->unmap();
}

void ImguiRenderer::record(RenderCommandList& commands, const RenderFramebuffer& framebuffer, const ImDrawData& data) {
    // Also keeps uploadGeometry() from mapping a null buffer: with no data at all, size 0 doesn't
    // exceed the initial capacity of 0.
    if (data.TotalIdxCount == 0) return;
    uploadGeometry(data);

    const float width = float(framebuffer.getWidth()), height = float(framebuffer.getHeight());
    const RenderViewport viewport{0, 0, width, height};
    const ImVec2 origin = data.DisplayPos, pixels = data.FramebufferScale;
    // For position * scale + offset. With a width of 1280, a scale of 1 and an origin of 0, x = 0
    // gives -1, 640 gives 0 and 1280 gives 1. The top edge gets -1 as well, so y isn't flipped
    // here.
    const Projection projection = {
        {2 * pixels.x / width, 2 * pixels.y / height},
        {-1 - origin.x * 2 * pixels.x / width, -1 - origin.y * 2 * pixels.y / height},
    };
    const uint32_t vertexBytes = data.TotalVtxCount * sizeof(ImDrawVert);
    const RenderVertexBufferView vertices{{geometry.get()}, vertexBytes};
    const RenderIndexBufferView indices{{geometry.get(), vertexBytes},
                                        uint32_t(data.TotalIdxCount * sizeof(ImDrawIdx)),
                                        sizeof(ImDrawIdx) == 2 ? RenderFormat::R16_UINT : RenderFormat::R32_UINT};
    commands.setPipeline(pipeline.get());
    commands.setGraphicsPipelineLayout(pipelineLayout.get());
    commands.setGraphicsPushConstants(0, &projection);
    commands.setViewports(&viewport, 1);
    commands.setVertexBuffers(0, &vertices, 1, &vertexSlot);
    commands.setIndexBuffer(&indices);

    // Each list numbers its vertices and indices from 0, but all lists lie in one buffer. After a
    // first list of 100 vertices and 150 indices, the second draws from vertex 100 and index 150.
    uint32_t firstVertex = 0, firstIndex = 0;
    for (const ImDrawList* list : std::span(&data.CmdLists[0], data.CmdListsCount)) {
        for (const ImDrawCmd& command : list->CmdBuffer) {
            // Clip rectangles may reach beyond the window, so they are clamped before the cast
            // drops the fraction: at a scale of 1.5, 100.4 becomes 150 and -20 becomes 0.
            const auto pixel = [](float position, float scale, float end) {
                return int32_t(std::clamp(position * scale, 0.0f, end));
            };
            const ImVec4& clip = command.ClipRect;
            const RenderRect scissor{
                pixel(clip.x - origin.x, pixels.x, width), pixel(clip.y - origin.y, pixels.y, height),
                pixel(clip.z - origin.x, pixels.x, width), pixel(clip.w - origin.y, pixels.y, height)};
            // A rectangle wholly outside the framebuffer has been clamped to no width or no
            // height.
            if (scissor.left >= scissor.right || scissor.top >= scissor.bottom) continue;
            const bool showsImage = command.GetTexID() == ImTextureID(imageId); // a number since 1.91.4
            if (showsImage && !image) continue;
            commands.setGraphicsDescriptorSet((showsImage ? imageSet : fontSet).descriptorSet.get(), 0);
            commands.setScissors(&scissor, 1);
            commands.drawIndexedInstanced(command.ElemCount, 1, firstIndex + command.IdxOffset,
                                          int32_t(firstVertex + command.VtxOffset), 0);
        }
        // Advanced once for a list, outside the loop over its commands, so that skipped commands
        // don't shift the lists that follow.
        firstVertex += list->VtxBuffer.Size;
        firstIndex += list->IdxBuffer.Size;
    }
}

} // namespace Ulvo

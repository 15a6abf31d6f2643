/*
 * Creates the textures of a colour or depth target and records the clears, copies, resolves and
 * draws that fill them. Growing a target throws away what was made for it; framebuffers,
 * descriptor sets and the downsampled texture come back when next needed. Drawing starts with
 * beginDraw, which sets the layouts and marks the resolved picture as out of date; resolve has to
 * run before that picture is read. The functions at the end work out scaled sizes without touching
 * the GPU.
 */
#include "renderer/targets/render_target.hpp"

#include "renderer/gpu/render_worker.hpp"
#include "renderer/targets/framebuffer_texture_pool.hpp"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <string>

namespace Ulvo {

RenderTarget::RenderTarget(uint32_t id, ImageUsage use, const RenderMultisampling& samples, bool hdr)
    : multisampling(samples), addressId(id), usage(use), usesHDR(hdr) {}

void RenderTarget::releaseResources() {
    for (auto* set : {&targetCopyDescriptorSet, &readDescriptorSet}) set->reset();
    downsampleDescriptorSet.reset();
    ramCopyDescriptorSet.reset();
    for (auto* object : {&framebuffer, &resolvedFramebuffer}) object->reset();
    for (auto* view : {&textureView, &resolvedTextureView}) view->reset();
    for (auto* image : {&texture, &resolvedTexture, &downsampledTexture, &dummyTexture}) image->reset();
    // Downsampling divides by its multiplier, which is therefore never 0, so the next downsample
    // builds its texture and set again.
    downsampledTextureMultiplier = 0;
    // Shared by all targets, so that no two of them get the same generation, even from different
    // threads, and whoever remembers the number can tell that the textures were replaced.
    static std::atomic<uint64_t> generations = 0;
    generation = ++generations;
    isNew = true;
}

// Never shrinks: a target of 640x480 asked for 320x600 becomes 640x600. True means that new,
// unfilled textures replaced the old ones.
bool RenderTarget::resize(RenderWorker* worker, uint32_t newWidth, uint32_t newHeight) {
    if (newWidth <= width && newHeight <= height) return false;
    newWidth = std::max(newWidth, width);
    newHeight = std::max(newHeight, height);
    if (usage == ImageUsage::Depth) setupDepth(worker, newWidth, newHeight);
    else setupColor(worker, newWidth, newHeight);
    return true;
}

static std::unique_ptr<RenderTextureView> viewOf(RenderTexture& texture, RenderFormat format) {
    return texture.createTextureView({.format = format});
}

void RenderTarget::setupColor(RenderWorker* worker, uint32_t newWidth, uint32_t newHeight) {
    releaseResources();
    width = newWidth;
    height = newHeight;
    format = chooseColorFormat(usesHDR);

    // The same colour as in clearColor, since clearing to another value than the one the texture
    // was made for can be slower.
    const RenderClearValue black{.format = format, .color = {0, 0, 0, 1}};
    RenderTextureDesc desc{.width = width,
                           .height = height,
                           .multisampling = multisampling,
                           .format = format,
                           .optimizedClearValue = &black,
                           .flags = RenderTextureFlags::RENDER_TARGET,
                           .committed = true};
    texture = worker->device->createTexture(desc);
    textureView = viewOf(*texture, format);
    texture->setName("Render Target Color #" + std::to_string(addressId));
    // One sample needs no resolving, and the absent resolvedTexture is how resolve and
    // drawResolveShader know it.
    if (multisampling.sampleCount < 2) return;

    desc.multisampling = {};
    resolvedTexture = worker->device->createTexture(desc);
    resolvedTextureView = viewOf(*resolvedTexture, format);
    resolvedTexture->setName("Render Target Color Resolved #" + std::to_string(addressId));
}

void RenderTarget::setupDepth(RenderWorker* worker, uint32_t newWidth, uint32_t newHeight) {
    releaseResources();
    width = newWidth;
    height = newHeight;
    format = chooseDepthFormat();

    // Has to agree with clearDepth, as black does with clearColor. Without a resolved texture,
    // resolve does nothing for depth targets.
    const RenderClearValue farthest{.format = format, .depth = 1.0f};
    texture = worker->device->createTexture({.width = width,
                                             .height = height,
                                             .multisampling = multisampling,
                                             .format = format,
                                             .optimizedClearValue = &farthest,
                                             .flags = RenderTextureFlags::DEPTH_TARGET,
                                             .committed = true});
    textureView = viewOf(*texture, format);
    texture->setName("Render Target Depth #" + std::to_string(addressId));
}

// Takes the place of a colour attachment when only depth is drawn. It has the size and samples of
// the depth texture because the two share a framebuffer.
void RenderTarget::setupDummy(RenderDevice* device) {
    if (dummyTexture) return;
    dummyTexture = device->createTexture({.width = width,
                                          .height = height,
                                          .multisampling = multisampling,
                                          .format = chooseColorFormat(usesHDR),
                                          .flags = RenderTextureFlags::RENDER_TARGET,
                                          .committed = true});
    dummyTexture->setName("Render Target Dummy");
}

static std::unique_ptr<RenderFramebuffer>
framebufferOf(RenderWorker* worker, const std::unique_ptr<RenderTexture>& color, RenderTexture* depth = nullptr) {
    RenderTexture* const attachment = color.get();
    return worker->device->createFramebuffer(
        {.colorAttachments = &attachment, .colorAttachmentsCount = 1, .depthAttachment = depth});
}

void RenderTarget::setupColorFramebuffer(RenderWorker* worker) {
    if (!framebuffer) framebuffer = framebufferOf(worker, texture);
}

void RenderTarget::setupResolvedFramebuffer(RenderWorker* worker) {
    if (!resolvedFramebuffer) resolvedFramebuffer = framebufferOf(worker, resolvedTexture);
}

void RenderTarget::setupDepthFramebuffer(RenderWorker* worker) {
    setupDummy(worker->device);
    if (!framebuffer) framebuffer = framebufferOf(worker, dummyTexture, texture.get());
}

static void barriers(RenderWorker* worker, RenderBarrierStages stages,
                     std::initializer_list<RenderTextureBarrier> textures) {
    worker->commandList->barriers(stages, nullptr, 0, textures.begin(), uint32_t(textures.size()));
}

void RenderTarget::beginDraw(RenderWorker* worker, std::initializer_list<RenderTexture*> read) {
    // A depth target takes two entries itself, which leaves two for the images to read.
    RenderTextureBarrier list[4];
    uint32_t count = 0;
    for (RenderTexture* image : read) list[count++] = {image, RenderTextureLayout::SHADER_READ};
    if (usage == ImageUsage::Depth) {
        // Comes before the barriers because it makes the dummy texture that one of them names.
        setupDepthFramebuffer(worker);
        list[count++] = {texture.get(), RenderTextureLayout::DEPTH_WRITE};
        list[count++] = {dummyTexture.get(), RenderTextureLayout::COLOR_WRITE};
    } else {
        setupColorFramebuffer(worker);
        list[count++] = {texture.get(), RenderTextureLayout::COLOR_WRITE};
    }
    worker->commandList->barriers(RenderBarrierStages::GRAPHICS, nullptr, 0, list, count);
    worker->commandList->setFramebuffer(framebuffer.get());
    markForResolve();
}

void RenderTarget::clearColor(RenderWorker* worker) {
    beginDraw(worker, {});
    worker->commandList->clearColor(0, {0, 0, 0, 1}, nullptr, 0);
}

void RenderTarget::clearDepth(RenderWorker* worker) {
    beginDraw(worker, {});
    worker->commandList->clearDepth(true, 1.0f, nullptr, 0);
}

// Draws three vertices without a vertex buffer, so the vertex shader has to make the corners. The
// viewport decides where the picture lands, and the scissor cuts off what reaches beyond.
template <typename Constants>
static void drawFullscreen(RenderWorker* worker, const ShaderRecord& shader, RenderDescriptorSet* source,
                           const Constants& constants, const RenderViewport& viewport, const RenderRect& scissor) {
    RenderCommandList& commands = *worker->commandList;
    commands.setViewports(&viewport, 1);
    commands.setScissors(&scissor, 1);
    commands.setPipeline(shader.pipeline.get());
    commands.setGraphicsPipelineLayout(shader.pipelineLayout.get());
    commands.setGraphicsDescriptorSet(source, 0);
    commands.setGraphicsPushConstants(0, &constants);
    commands.setVertexBuffers(0, nullptr, 0, nullptr);
    commands.drawInstanced(3, 1, 0, 0);
}

// Shows the main texture with all its samples, not the resolved one, and stays until
// releaseResources drops it with the texture.
RenderDescriptorSet* RenderTarget::allSamplesSet(RenderDevice* device) {
    if (!targetCopyDescriptorSet) {
        targetCopyDescriptorSet = std::make_unique<TextureCopyDescriptorSet>(device);
        targetCopyDescriptorSet->descriptorSet->setTexture(targetCopyDescriptorSet->gInput, texture.get(),
                                                           RenderTextureLayout::SHADER_READ, textureView.get());
    }
    return targetCopyDescriptorSet->descriptorSet.get();
}

// The source has to be of the other kind, as the shaders only turn colour into depth or depth into
// colour. Its samples, not this target's, choose the variant. An empty area leaves the target and
// its resolved picture as they are.
void RenderTarget::copyFromTarget(RenderWorker* worker, RenderTarget& source, int32_t x, int32_t y, int32_t w,
                                  int32_t h, const ShaderLibrary& shaders) {
    if (w <= 0 || h <= 0) return;
    const bool toDepth = usage == ImageUsage::Depth;
    const bool multisampled = source.multisampling.sampleCount >= 2;
    const ShaderRecord& shader = toDepth ? (multisampled ? shaders.colorToDepthCopyMS : shaders.colorToDepthCopy)
                                         : (multisampled ? shaders.depthToColorCopyMS : shaders.depthToColorCopy);
    RenderDescriptorSet* const set = source.allSamplesSet(worker->device);
    beginDraw(worker, {source.texture.get()});
    drawFullscreen(worker, shader, set, RenderTargetCopyCB{usesHDR}, {float(x), float(y), float(w), float(h)},
                   {x, y, x + w, y + h});
}

void RenderTarget::drawTextureFitted(RenderWorker* worker, FramebufferTexture& image, uint32_t imageWidth,
                                     uint32_t imageHeight, uint32_t firstRow, const ShaderLibrary& shaders) {
    const uint32_t rows = std::min(imageHeight, image.rows);
    if (rows == 0) return;
    const auto [sx, sy] = resolutionScale;
    // One scale for both axes keeps the image's proportions, and the axis with room to spare gets
    // equal margins. At a scale of 3 by 2, an image of 320 by 240 is drawn 640 by 480 with x = 320
    // * (3 - 2) / 2 = 160. The vertical margin counts from the full image height, so missing rows
    // at the bottom don't move the others.
    const float scale = std::min(sx, sy);
    const float w = float(imageWidth) * scale, h = float(rows) * scale;
    const float x = float(imageWidth) * (sx - scale) / 2;
    const float y = float(firstRow) * sy + float(imageHeight) * (sy - scale) / 2;

    beginDraw(worker, {image.valueTexture.get(), image.formatTexture.get()});
    // The scissor rounds outwards, so that an edge at a fraction of a pixel isn't cut off.
    drawFullscreen(
        worker, usage == ImageUsage::Depth ? shaders.fbChangesDrawDepth : shaders.fbChangesDrawColor,
        image.readSet->descriptorSet.get(), FbChangesDrawCommonCB{{imageWidth, rows}}, {x, y, w, h},
        {int32_t(std::floor(x)), int32_t(std::floor(y)), int32_t(std::ceil(x + w)), int32_t(std::ceil(y + h))});
}

void RenderTarget::resolve(RenderWorker* worker, const ShaderLibrary& shaders) {
    if (!needsResolve || !resolvedTexture) return;
    if (shaders.hardwareResolve) {
        barriers(worker, RenderBarrierStages::COPY,
                 {{texture.get(), RenderTextureLayout::RESOLVE_SOURCE},
                  {resolvedTexture.get(), RenderTextureLayout::RESOLVE_DEST}});
        worker->commandList->resolveTexture(resolvedTexture.get(), texture.get());
    } else {
        drawResolveShader(worker, *this, width, height, shaders);
    }
    needsResolve = false;
}

// This target has to be single-sampled, as the destination of a resolve is. Only the area that
// both share is filled. The scale and alignment values come along because the pixels are now laid
// out as in the source.
void RenderTarget::resolveFromTarget(RenderWorker* worker, RenderTarget& source, const ShaderLibrary& shaders) {
    const uint32_t w = std::min(source.width, width), h = std::min(source.height, height);
    if (shaders.hardwareResolve) {
        barriers(worker, RenderBarrierStages::COPY,
                 {{source.texture.get(), RenderTextureLayout::RESOLVE_SOURCE},
                  {texture.get(), RenderTextureLayout::RESOLVE_DEST}});
        const RenderRect area{0, 0, int32_t(w), int32_t(h)};
        worker->commandList->resolveTextureRegion(texture.get(), 0, 0, source.texture.get(), &area);
    } else {
        drawResolveShader(worker, source, w, h, shaders);
    }
    resolutionScale = source.resolutionScale;
    downsampleMultiplier = source.downsampleMultiplier;
    misalignX = source.misalignX;
    invMisalignX = source.invMisalignX;
}

// The source may be this target or another. beginDraw can't serve here: it would bring the main
// texture into the layout for writing while its samples are read, and mark the result for another
// resolve.
void RenderTarget::drawResolveShader(RenderWorker* worker, RenderTarget& source, uint32_t w, uint32_t h,
                                     const ShaderLibrary& shaders) {
    // A target without a resolved texture receives the picture in its main one, as after
    // resolveFromTarget.
    if (resolvedTexture) setupResolvedFramebuffer(worker);
    else setupColorFramebuffer(worker);
    RenderDescriptorSet* const set = source.allSamplesSet(worker->device);
    barriers(worker, RenderBarrierStages::GRAPHICS,
             {{source.texture.get(), RenderTextureLayout::SHADER_READ},
              {getReadTexture(), RenderTextureLayout::COLOR_WRITE}});
    worker->commandList->setFramebuffer(resolvedTexture ? resolvedFramebuffer.get() : framebuffer.get());
    drawFullscreen(worker, shaders.resolve, set, TextureCopyCB{{0, 0}, {float(w), float(h)}},
                   {0, 0, float(w), float(h)}, {0, 0, int32_t(w), int32_t(h)});
}

void RenderTarget::downsample(RenderWorker* worker, const ShaderLibrary& shaders) {
    resolve(worker, shaders);

    // Must be at least 1. The division drops the remainder: 1283 by 960 at 4 gives 320 by 240, and
    // a side shorter than the multiplier still gets 1 pixel.
    const uint32_t m = downsampleMultiplier;
    const uint32_t w = std::max(width / m, 1u), h = std::max(height / m, 1u);
    // Comparing the multiplier is enough, although the size matters too: a resize goes through
    // releaseResources, which sets it to 0.
    if (downsampledTextureMultiplier != m) {
        downsampledTexture = worker->device->createTexture(
            {.width = w,
             .height = h,
             .format = colorStorageFormat(usesHDR),
             .flags = RenderTextureFlags::STORAGE | RenderTextureFlags::UNORDERED_ACCESS});
        downsampledTexture->setName("Render Target Downsampled");
        downsampledTextureMultiplier = m;

        downsampleDescriptorSet = std::make_unique<BoxFilterDescriptorSet>(worker->device);
        RenderDescriptorSet& set = *downsampleDescriptorSet->descriptorSet;
        set.setTexture(downsampleDescriptorSet->gInput, getReadTexture(), RenderTextureLayout::SHADER_READ);
        set.setTexture(downsampleDescriptorSet->gOutput, downsampledTexture.get(), RenderTextureLayout::GENERAL);
    }

    RenderCommandList& commands = *worker->commandList;
    barriers(worker, RenderBarrierStages::COMPUTE,
             {{getReadTexture(), RenderTextureLayout::SHADER_READ},
              {downsampledTexture.get(), RenderTextureLayout::GENERAL}});
    commands.setPipeline(shaders.boxFilter.pipeline.get());
    commands.setComputePipelineLayout(shaders.boxFilter.pipelineLayout.get());
    const BoxFilterCB constants{{int32_t(width), int32_t(height)}, {int32_t(m), int32_t(m)}, {invMisalignX, 0}};
    commands.setComputePushConstants(0, &constants);
    commands.setComputeDescriptorSet(downsampleDescriptorSet->descriptorSet.get(), 0);
    commands.dispatch((w + 7) / 8, (h + 7) / 8, 1);
}

// Rounds to the nearest whole size; 0 becomes 1, so that a texture can be made of it.
static uint32_t clampedSize(float size) { return uint32_t(std::clamp(std::lround(size), 1l, 16384l)); }

// The third value is what the margin, half the difference between the real width and the width at
// the vertical scale, lacks to a whole number of scaled pixels. For 320 by 240 at 3.2 by 3, the
// widths are 1024 and 960, the margin is 32 and a pixel is 3, so (3 - 32 % 3) % 3 = 1 brings it to
// 33.
ScaledTargetSize computeScaledTargetSize(uint32_t nativeWidth, uint32_t nativeHeight, float2 scale) {
    const uint32_t width = clampedSize(scale.x * float(nativeWidth));
    const uint32_t height = clampedSize(scale.y * float(nativeHeight));
    const int32_t atWholeScale = int32_t(clampedSize(scale.y * float(nativeWidth)));
    const int32_t margin = std::abs(int32_t(width) - atWholeScale) / 2;
    // At least 1, since the remainders below divide by it.
    const int32_t pixel = int32_t(std::max(std::lround(scale.y), 1l));
    return {width, height, (pixel - margin % pixel) % pixel};
}

// Rounds an odd width up by one: 320 pixels at 2.503 make 801, so the scale becomes 802 / 320 =
// 2.50625. An even width is kept, with the scale that gives it exactly. The native width must not
// be 0.
float2 makeEvenWidthScale(float2 scale, uint32_t nativeWidth) {
    const uint32_t width = clampedSize(scale.x * float(nativeWidth));
    return {float(width + width % 2) / float(nativeWidth), scale.y};
}

} // namespace Ulvo

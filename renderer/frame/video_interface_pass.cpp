/*
 * Places the console's picture in a window and draws it there. computeVideoViewport works out the
 * viewport, the visible part as a scissor, and the picture's size in texels; record then takes the
 * cheapest way that gives the right pixels. That is a plain copy if texels and pixels match one to
 * one, and otherwise a draw with a shader chosen by scale and filter. Without a picture the screen
 * is just cleared.
 */
#include "renderer/frame/video_interface_pass.hpp"

#include <algorithm>
#include <cmath>

namespace Ulvo {

VideoViewport computeVideoViewport(uint32_t windowWidth, uint32_t windowHeight, const VideoInterface& vi,
                                   float2 resolutionScale, uint32_t downsampleMultiplier, const ViewCrop& crop) {
    constexpr float2 output = {VideoInterface::outputWidth, VideoInterface::outputHeight};
    const float2 window = {float(windowWidth), float(windowHeight)};
    const float2 scale = resolutionScale / float(std::max(downsampleMultiplier, 1u));
    const uint2 view = vi.viewRectangle();

    // The part of the output that is to be seen.
    float2 low = {float(std::max(crop.left, 0)), float(std::max(crop.top, 0))};
    // Negative crops count as none, and a crop that leaves nothing to be seen is dropped below as
    // a whole.
    float2 high = {std::min(output.x, output.x - float(crop.right)), std::min(output.y, output.y - float(crop.bottom))};
    if (high.x <= low.x || high.y <= low.y) {
        low = {0, 0};
        high = output;
    }
    const float2 seen = high - low;

    // The tighter axis decides. A seen part of 640 by 480 at scale 1 in a window of 1920 by 1080
    // gives min(3, 2.25) = 2.25, which leaves bars at the sides.
    const float fitted = std::min(window.x / (seen.x * scale.x), window.y / (seen.y * scale.y));
    float2 zoom = scale * fitted;
    if (crop.integerScale && view.y > 0) {
        const float lines = output.y / float(view.y); // of the output for one of the image
        const float stretch = scale.x / scale.y;
        // Counts whole window pixels for a line of the image. If 480 output lines show 240 image
        // lines, lines is 2, and a window 1080 high has room for 1080 / 240 = 4.5, so 4 at most;
        // the zoom is then 4 / 2 = 2. In a window too small for even 1, the fitted zoom stays.
        const float whole = std::floor(std::min(window.x / (seen.x * stretch / lines), window.y / (seen.y / lines)));
        if (whole >= 1) zoom = {stretch * whole / lines, whole / lines};
    }

    // Centers the part to be seen, not the whole output, so with a crop the origin can be
    // negative. Rounding keeps it on a whole pixel, which copyPicture relies on.
    const float2 origin = {std::round(window.x * 0.5f - (high.x + low.x) * 0.5f * zoom.x),
                           std::round(window.y * 0.5f - (high.y + low.y) * 0.5f * zoom.y)};
    const auto pixel = [](float position, uint32_t end) {
        return int32_t(std::clamp(std::lround(position), 0l, long(end)));
    };
    return {.viewport = {origin.x, origin.y, output.x * zoom.x, output.y * zoom.y, 0, 1},
            .scissor = {pixel(origin.x + zoom.x * low.x, windowWidth), pixel(origin.y + zoom.y * low.y, windowHeight),
                        pixel(origin.x + zoom.x * high.x, windowWidth),
                        pixel(origin.y + zoom.y * high.y, windowHeight)},
            .imageSize = {float(view.x) * scale.x, float(view.y) * scale.y}};
}

/// Pixels of the window for a texel of the image, along both axes; 0 unless they are whole ones.
static int32_t wholeScale(const VideoViewport& place) {
    const float scale = place.viewport.width / place.imageSize.x;
    // An image of 640 by 480 on 1280 by 960 gives 2. On 1280 by 720 the height doesn't match 2 *
    // 480, so the result is 0.
    const bool isWhole = scale == std::floor(scale) && place.imageSize.y * scale == place.viewport.height;
    return isWhole ? int32_t(scale) : 0;
}

/// Black, if anything of it is to be seen beside the picture.
static void openScreen(RenderCommandList& commands, const VideoInterfacePass::Screen& screen, bool isCovered) {
    commands.barriers(RenderBarrierStages::GRAPHICS, {screen.texture, RenderTextureLayout::COLOR_WRITE});
    commands.setFramebuffer(screen.framebuffer);
    if (!isCovered) commands.clearColor(0, {0, 0, 0, 1});
}

static void copyPicture(RenderCommandList& commands, RenderTexture* screen, RenderTexture* image,
                        const VideoViewport& place) {
    // Taking the origin from the scissor gives texels directly, which holds only at a scale of 1.
    // With an origin of -8 and a scissor from 0, the copy starts at texel 8.
    const int32_t x = int32_t(place.viewport.x), y = int32_t(place.viewport.y);
    const RenderBox seen = {.left = uint32_t(place.scissor.left - x),
                            .top = uint32_t(place.scissor.top - y),
                            .right = uint32_t(place.scissor.right - x),
                            .bottom = uint32_t(place.scissor.bottom - y)};
    const RenderTextureBarrier copied[] = {{image, RenderTextureLayout::COPY_SOURCE},
                                           {screen, RenderTextureLayout::COPY_DEST}};
    commands.barriers(RenderBarrierStages::COPY, nullptr, 0, copied, 2);
    commands.copyTextureRegion(RenderTextureCopyLocation::subresource(screen),
                               RenderTextureCopyLocation::subresource(image), uint32_t(place.scissor.left),
                               uint32_t(place.scissor.top), 0, &seen);
}

void VideoInterfacePass::record(RenderDevice& device, RenderCommandList& commands, const ShaderLibrary& shaders,
                                const Screen& screen, const Input& input) {
    if (!input.texture) return openScreen(commands, screen, false);
    const VideoViewport place = computeVideoViewport(screen.width, screen.height, input.vi, input.resolutionScale,
                                                     input.downsampleMultiplier, input.crop);
    const float2 textureSize = {float(input.textureSize.x), float(input.textureSize.y)};

    // Most pictures are as large as their place, or larger by a whole factor. Processors draw those much faster so.
    const bool isPlain =
        input.vi.gamma() == 1 && place.imageSize.x <= textureSize.x && place.imageSize.y <= textureSize.y;
    const int32_t scale = isPlain ? wholeScale(place) : 0;
    const bool isCovered = place.scissor == RenderRect{0, 0, int32_t(screen.width), int32_t(screen.height)};
    // The copy moves the screen out of the layout for drawing, so it is opened again afterwards,
    // this time as covered, because a clear would wipe the picture. The black beside the picture
    // has to come before.
    if (scale == 1 && input.format == swapChainFormat) {
        if (!isCovered) openScreen(commands, screen, false);
        copyPicture(commands, screen.texture, input.texture, place);
        return openScreen(commands, screen, true);
    }

    const bool linear = input.filtering == Filtering::Linear, nearest = input.filtering == Filtering::Nearest;
    // Linear filtering keeps its own shader even at whole scales, where it still blends
    // neighboring texels.
    const ShaderRecord& shader = scale >= 1 && !linear ? shaders.videoInterfaceWhole
                                 : nearest             ? shaders.videoInterfaceNearest
                                 : linear              ? shaders.videoInterfaceLinear
                                                       : shaders.videoInterfacePixelScaling;
    const bool readsTexels = &shader == &shaders.videoInterfaceWhole || nearest;
    const RenderSampler* const wanted = (readsTexels ? shaders.nearest : shaders.linear).borderBorder.get();
    // The sampler is fixed when the set is made, so a change of filter needs a new set; otherwise
    // only the texture is replaced.
    if (!set || sampler != wanted) set = std::make_unique<VideoInterfaceDescriptorSet>(sampler = wanted, &device);
    set->descriptorSet->setTexture(set->gInput, input.texture, RenderTextureLayout::SHADER_READ);

    const VideoInterfaceCB constants = {place.imageSize, textureSize, input.vi.gamma()};
    commands.barriers(RenderBarrierStages::GRAPHICS, {input.texture, RenderTextureLayout::SHADER_READ});
    openScreen(commands, screen, isCovered);
    commands.setViewports(&place.viewport, 1);
    commands.setScissors(&place.scissor, 1);
    commands.setPipeline(shader.pipeline.get());
    commands.setGraphicsPipelineLayout(shader.pipelineLayout.get());
    commands.setGraphicsDescriptorSet(set->descriptorSet.get(), 0);
    commands.setGraphicsPushConstants(0, &constants);
    commands.setVertexBuffers(0, nullptr, 0, nullptr);
    // No vertex buffers are bound for this single triangle, and the scissor cuts off what the crop
    // hides.
    commands.drawInstanced(3, 1, 0, 0);
}

} // namespace Ulvo

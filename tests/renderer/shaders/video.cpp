/*
 * Draws one row of grey texels through the video interface's pixel shaders and compares the greys
 * that come back. The work lies in scale, which uploads the image, draws it into a target of the
 * wanted width and reads that back; expectNear then compares pixel by pixel. Each call makes its
 * own texture, target and descriptors, so draws share just the fixture's worker and library.
 */
#include "tests/renderer/shaders/compute.hpp"

using namespace Ulvo;

namespace {

class VideoShaders : public ComputeTest {
protected:
    // A row of an image that lies in a larger texture, drawn over a row of `width` pixels. Greys come back.
    std::vector<int> scale(const ShaderRecord& record, const RenderSampler* sampler, const std::vector<uint8_t>& greys,
                           uint32_t width, float gamma = 1) {
        const uint32_t imageWidth = uint32_t(greys.size());
        // Twice as wide and high as the image, which fills the left half of the first row. A
        // coordinate or filter that strays past it to the right or below picks up red.
        std::vector<uint32_t> texels(imageWidth * 2 * 2, 0xFF0000FF); // red must not be seen
        for (uint32_t i = 0; i < imageWidth; i++) texels[i] = 0xFF000000 | greys[i] * 0x010101u;
        const auto texture = makeTexture(RenderFormat::R8G8B8A8_UNORM, imageWidth * 2, 2, texels);
        VideoInterfaceDescriptorSet set(sampler, device.get());
        set.descriptorSet->setTexture(set.gInput, texture.get(), RenderTextureLayout::SHADER_READ);
        const auto target = makeTarget(width, 1, RenderFormat::B8G8R8A8_UNORM);
        RenderTexture* const attachment = target.get();
        const auto framebuffer =
            device->createFramebuffer({.colorAttachments = &attachment, .colorAttachmentsCount = 1});
        const VideoInterfaceCB constants{{float(imageWidth), 1}, {float(imageWidth) * 2, 2}, gamma};
        {
            // Commands are recorded while this object lives; the block ends it before the target
            // is read.
            const RenderWorkerExecution execution(worker.get());
            RenderCommandList& commands = *worker->commandList;
            commands.barriers(RenderBarrierStages::GRAPHICS, {target.get(), RenderTextureLayout::COLOR_WRITE});
            commands.setFramebuffer(framebuffer.get());
            const RenderViewport viewport{.width = float(width), .height = 1};
            const RenderRect scissor{.right = int32_t(width), .bottom = 1};
            commands.setViewports(&viewport, 1);
            commands.setScissors(&scissor, 1);
            commands.setPipeline(record.pipeline.get());
            commands.setGraphicsPipelineLayout(record.pipelineLayout.get());
            commands.setGraphicsDescriptorSet(set.descriptorSet.get(), 0);
            commands.setGraphicsPushConstants(0, &constants);
            // No vertex buffer is bound: the three vertices make one triangle over the whole
            // viewport.
            commands.drawInstanced(3, 1, 0, 0);
        }
        std::vector<int> result;
        for (const uint32_t pixel : readTexels<uint32_t>(target.get(), RenderFormat::B8G8R8A8_UNORM, width, 1)) {
            // Blue is the lowest byte and red the third, equal in a grey. ASSERT would not compile
            // here, as it needs a function that returns void.
            EXPECT_TRUE((pixel & 0xFF) == (pixel >> 16 & 0xFF)) << "something from outside of the image";
            result.push_back(int(pixel & 0xFF));
        }
        return result;
    }

    static void expectNear(const std::vector<int>& got, const std::vector<int>& expected) {
        ASSERT_EQ(got.size(), expected.size());
        for (size_t i = 0; i < got.size(); i++) EXPECT_NEAR(got[i], expected[i], 2) << "pixel " << i;
    }
};

TEST_F(VideoShaders, ScaleWithSharpTexels) {
    const auto sharp = [&](const std::vector<uint8_t>& greys, uint32_t width) {
        return scale(library->videoInterfacePixelScaling, library->linear.borderBorder.get(), greys, width);
    };
    expectNear(sharp({10, 90, 170, 250}, 4), {10, 90, 170, 250});
    expectNear(sharp({10, 90, 170, 250}, 12), {10, 10, 10, 90, 90, 90, 170, 170, 170, 250, 250, 250});
    // Two and a half pixels for a texel: only the pixel on a seam is a mixture.
    expectNear(sharp({10, 90, 170, 250}, 10), {10, 10, 50, 90, 90, 170, 170, 210, 250, 250});
}

TEST_F(VideoShaders, ScaleWithTheOtherFilters) {
    const std::vector<uint8_t> greys{0, 100, 200, 100};
    expectNear(scale(library->videoInterfaceNearest, library->nearest.borderBorder.get(), greys, 8),
               {0, 0, 100, 100, 200, 200, 100, 100});
    const std::vector<int> smooth = scale(library->videoInterfaceLinear, library->linear.borderBorder.get(), greys, 8);
    // Pixel 1 has its centre at 0.75 texels, a quarter of the way from the centre of texel 0 to
    // that of texel 1, hence 25. Pixel 0 lies outside the first centre, so it is left out.
    expectNear({smooth[1], smooth[2], smooth[3], smooth[4]}, {25, 75, 125, 175});
    // Gamma acts as an exponent on the range 0 to 1: (64 / 255) ^ 0.5 is about 0.5, hence 128,
    // while black and white stay.
    expectNear(scale(library->videoInterfaceNearest, library->nearest.borderBorder.get(), {0, 64, 255}, 3, 0.5f),
               {0, 128, 255});
}

} // namespace

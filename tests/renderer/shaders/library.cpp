/*
 * Makes the shader library and the ubershader on a device, once without and once with HDR, and
 * checks that their pipelines are there and valid. Nothing is drawn.
 */
#include "tests/support/gpu.hpp"

#include "renderer/shaders/raster_ubershader.hpp"
#include "renderer/shaders/shader_library.hpp"

using namespace Ulvo;

namespace {

/// Also of AMD's driver, without a card: scripts/like_a_card --vega.
class Library : public GpuTest {
protected:
    void SetUp() override { openDevice(); }
};

TEST_F(Library, MakesEveryPipeline) {
    for (const bool usesHDR : {false, true}) {
        ShaderLibrary library(usesHDR, false);
        library.setupCommonShaders(*interface, *device);
        library.setupMultisamplingShaders(*interface, *device, {.sampleCount = 4});
        const ShaderRecord* const resolve4 = &library.resolve;
        // Remembered to see that the setup for one sample below neither replaces nor drops it.
        const RenderPipeline* const made = resolve4->pipeline.get();
        library.setupMultisamplingShaders(*interface, *device, {});
        EXPECT_EQ(library.resolve.pipeline.get(), made) << "one sample has no use for it";

        library.setupSpareShaders(*interface, *device, {});
        // The records between these two members are visited by their place in the library, and a
        // failure prints that place, counted from boxFilter.
        for (const ShaderRecord* record = &library.boxFilter; record <= &library.rspWorld; record++)
            EXPECT_TRUE(record->pipeline && record->pipeline->isValid()) << record - &library.boxFilter;

        RasterShaderUber ubershader(*device, interface->getCapabilities().shaderFormat, {.sampleCount = 4}, library, 2);
        ubershader.waitForPipelineCreation();
        // The three low bits are the three switches, so 0 to 7 covers their combinations: 5 sets
        // the first and the last.
        for (uint32_t variant = 0; variant < 8; variant++)
            EXPECT_TRUE(ubershader.selectPipelineVariant(variant & 1, variant & 2, variant & 4)->isValid()) << variant;
        for (const auto* pipeline : {&ubershader.postBlendAddPipeline, &ubershader.postBlendSubtractPipeline,
                                     &ubershader.postBlendSubtractOnlyPipeline})
            EXPECT_TRUE((*pipeline)->isValid());
    }
}

} // namespace

#include "tests/support/gpu.hpp"

#include "renderer/shaders/shader_library.hpp"

using namespace Ulvo;

namespace {

class Library : public GpuTest {};

TEST_F(Library, MakesEveryPipeline) {
    for (const bool usesHDR : {false, true}) {
        ShaderLibrary library(usesHDR, false);
        library.setupCommonShaders(*interface, *device);
        library.setupMultisamplingShaders(*interface, *device, {.sampleCount = 4});
        const ShaderRecord* const resolve4 = &library.resolve;
        const RenderPipeline* const made = resolve4->pipeline.get();
        library.setupMultisamplingShaders(*interface, *device, {});
        EXPECT_EQ(library.resolve.pipeline.get(), made) << "one sample has no use for it";

        library.setupSpareShaders(*interface, *device, {});
        for (const ShaderRecord* record = &library.boxFilter; record <= &library.rspWorld; record++)
            EXPECT_TRUE(record->pipeline && record->pipeline->isValid()) << record - &library.boxFilter;
    }
}

} // namespace

/// A GPU with the renderer's own shaders.
#pragma once

#include "renderer/shaders/shader_library.hpp"
#include "renderer/targets/render_target.hpp"
#include "tests/support/gpu.hpp"

// Tests get their GPU objects from the base fixture and build a shader library for the settings
// they need.
class ShaderTest : public GpuTest {
protected:
    static Ulvo::RenderMultisampling samples(uint32_t count) { return {.sampleCount = count}; }

    std::unique_ptr<Ulvo::ShaderLibrary> makeLibrary(bool usesHDR = false, uint32_t sampleCount = 1,
                                                     bool hardwareResolve = true) {
        auto library = std::make_unique<Ulvo::ShaderLibrary>(usesHDR, hardwareResolve);
        library->setupCommonShaders(*interface, *device);
        // The sample count given here has to be that of the targets that are drawn to.
        library->setupMultisamplingShaders(*interface, *device, samples(sampleCount));
        return library;
    }

    template <typename Record> void execute(Record record) {
        // The execution lives until record has returned, so results are to be read after execute,
        // not inside it. An ASSERT in record leaves only the lambda.
        const Ulvo::RenderWorkerExecution execution(worker.get());
        record();
    }

    /// Red, green, blue and alpha of every pixel.
    std::vector<std::array<uint8_t, 4>> pixelsOf(Ulvo::RenderTexture* texture, uint32_t width, uint32_t height,
                                                 Ulvo::RenderFormat format = Ulvo::colorTargetFormat(false)) {
        const Ulvo::RenderPicture picture = Ulvo::readTexture(worker.get(), texture, format, width, height);
        std::vector<std::array<uint8_t, 4>> pixels(width * height);
        std::memcpy(pixels.data(), picture.pixels.data(), picture.pixels.size());
        // Swaps blue and red, so that index 0 is red whichever format the texture has.
        if (format == Ulvo::RenderFormat::B8G8R8A8_UNORM)
            for (auto& pixel : pixels) std::swap(pixel[0], pixel[2]);
        return pixels;
    }
};

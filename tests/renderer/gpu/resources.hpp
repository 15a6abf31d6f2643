/// What tests of drawing, computing and copying share.
#pragma once

#include "tests/support/gpu.hpp"

#include <span>

// Taking the array by reference keeps its length, so sizeof gives the bytes of all words. Three
// words give 12, where a pointer would give its own size.
template <size_t size>
std::unique_ptr<Ulvo::RenderShader> makeShader(Ulvo::RenderDevice* device, const uint32_t (&words)[size]) {
    return device->createShader(words, sizeof words, "main", Ulvo::RenderShaderFormat::SPIRV);
}

namespace Ulvo {

// It lies in the namespace of RenderColor so that googletest's EXPECT_EQ finds it through the
// argument's type. The comparison is exact, with no tolerance for rounding.
inline bool operator==(const RenderColor& a, const RenderColor& b) {
    return a.r == b.r && a.g == b.g && a.b == b.b && a.a == b.a;
}

// Googletest looks this name up in the type's namespace and prints readable components in a
// failure instead of raw bytes.
inline void PrintTo(const RenderColor& color, std::ostream* out) {
    *out << '(' << color.r << ' ' << color.g << ' ' << color.b << ' ' << color.a << ')';
}

} // namespace Ulvo

class ResourceTest : public GpuTest {
protected:
    /// A buffer that the GPU reads where the processor wrote it.
    template <class T>
    std::unique_ptr<Ulvo::RenderBuffer> makeBuffer(const std::vector<T>& elements, Ulvo::RenderBufferFlags flags) {
        auto buffer = device->createBuffer(
            {.size = elements.size() * sizeof(T), .heapType = Ulvo::RenderHeapType::UPLOAD, .flags = flags});
        // The elements are copied byte by byte, so T must be a plain type whose layout is what the
        // shader expects.
        std::memcpy(buffer->map(), elements.data(), elements.size() * sizeof(T));
        buffer->unmap();
        return buffer;
    }

    /// A texture of one level that shaders can read.
    template <class T>
    std::unique_ptr<Ulvo::RenderTexture>
    makeTexture(Ulvo::RenderFormat format, uint32_t width, uint32_t height, const std::vector<T>& texels,
                Ulvo::RenderTextureDimension dimension = Ulvo::RenderTextureDimension::TEXTURE_2D) {
        using namespace Ulvo;
        // A depth format gets the flag of a depth target, although the texture is filled by a copy
        // like the others.
        auto texture = device->createTexture(
            {.dimension = dimension,
             .width = width,
             .height = height,
             .format = format,
             .flags = isDepthFormat(format) ? RenderTextureFlags::DEPTH_TARGET : RenderTextureFlags::NONE});
        // The buffer is declared before the execution and so destroyed after it. The recorded copy
        // reads from this buffer, which mustn't go first.
        const auto buffer = makeBuffer(texels, RenderBufferFlags::NONE);
        const RenderWorkerExecution execution(worker.get());
        RenderCommandList& commands = *worker->commandList;
        commands.barriers(RenderBarrierStages::COPY, {texture.get(), RenderTextureLayout::COPY_DEST});
        // The last argument is the row's width in texels, so rows follow each other without
        // padding and the vector must hold width * height texels.
        commands.copyTextureRegion(
            RenderTextureCopyLocation::subresource(texture.get()),
            RenderTextureCopyLocation::placedFootprint(buffer.get(), format, width, height, 1, width));
        // Shaders of both kinds may read the texture later, so the barrier names the graphics and
        // the compute stages.
        commands.barriers(RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE,
                          {texture.get(), RenderTextureLayout::SHADER_READ});
        return texture;
    }

    /// What the console's texture memory is to shaders.
    std::unique_ptr<Ulvo::RenderTexture> makeTextureMemory(const std::vector<uint8_t>& bytes) {
        // Each byte becomes one texel in a single row, so a shader's texel index is the byte's
        // address: 4096 bytes give a width of 4096.
        return makeTexture(Ulvo::RenderFormat::R8_UINT, uint32_t(bytes.size()), 1, bytes,
                           Ulvo::RenderTextureDimension::TEXTURE_1D);
    }

    template <class T>
    std::vector<T> readTexels(Ulvo::RenderTexture* texture, Ulvo::RenderFormat format, uint32_t width,
                              uint32_t height) {
        // T must be as large as one texel of the format, since the sizes are compared in bytes: 30
        // by 20 texels of four bytes must give 2400.
        const Ulvo::RenderPicture picture = Ulvo::readTexture(worker.get(), texture, format, width, height);
        std::vector<T> texels(width * height);
        EXPECT_EQ(picture.pixels.size(), texels.size() * sizeof(T));
        std::memcpy(texels.data(), picture.pixels.data(), picture.pixels.size());
        return texels;
    }
};

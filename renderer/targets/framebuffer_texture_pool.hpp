/// Textures that pixels from console memory are brought to the GPU in, kept for the next time.
#pragma once

#include "renderer/shaders/descriptor_sets.hpp"

#include <cstdint>
#include <map>
#include <memory>

namespace Ulvo {

class RenderWorker;

struct FramebufferTexture {
    uint64_t id = 0;
    bool isDepth = false;
    uint32_t width = 0, height = 0; // multiples of 32
    uint32_t rows = 0;              // that hold pixels

    std::unique_ptr<RenderTexture> valueTexture;  // colours or depths
    std::unique_ptr<RenderTexture> formatTexture; // not 0 where the pixel is to be drawn

    std::unique_ptr<FbChangesDrawDescriptorSet> readSet;
    std::unique_ptr<FbChangesOutputDescriptorSet> writeSet;

    bool inUse = false;

    /// False where the GPU had no memory for it.
    bool isValid() const { return valueTexture->isValid() && formatTexture->isValid(); }
};

class FramebufferTexturePool {
public:
    /// A texture that nobody uses, at least as large as asked for.
    FramebufferTexture& get(RenderWorker* worker, bool isDepth, uint32_t width, uint32_t height, bool usesHDR);

    FramebufferTexture* find(uint64_t id); // null when there is none
    void release(uint64_t id);
    void resetUsage();

private:
    std::map<uint64_t, FramebufferTexture> textures;
    uint64_t nextId = 0;
};

} // namespace Ulvo

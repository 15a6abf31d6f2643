/// Everything that was recorded of a frame's draw calls, as trees in the debug UI.
#pragma once

#include "renderer/frame/workload_draw_data.hpp"
#include "renderer/inspector/file_requests.hpp"
#include "renderer/presets/draw_call_presets.hpp"
#include "renderer/targets/resource_maps.hpp"

#include <compare>
#include <functional>
#include <optional>

namespace Ulvo {

/// A draw call by its place in the frame; `all` stands for every one.
struct CallIndices {
    static constexpr uint32_t all = UINT32_MAX;

    uint32_t pair = all, projection = all, call = all;

    auto operator<=>(const CallIndices&) const = default;
    bool covers(const CallIndices& other) const {
        return (pair == all || pair == other.pair) && (projection == all || projection == other.projection) &&
               (call == all || call == other.call);
    }
};

/// A routine of the game that wrote commands of a display list, and the line where it did.
struct WritingRoutine {
    std::string name, place;
};

/// Finds those that wrote what a draw call began with, from the inside out, by DrawCall::writer.
using FindWritingRoutines = std::vector<WritingRoutine>(uint32_t writer);
inline std::vector<WritingRoutine> noWritingRoutines(uint32_t) { return {}; }

/// Every draw call of the frame with its place.
template <class F> void forEachCall(const WorkloadDrawData& frame, F use) {
    for (uint32_t p = 0; p < frame.framebufferPairs.size(); ++p)
        for (uint32_t j = 0; j < frame.framebufferPairs[p].projections.size(); ++j) {
            const Projection& projection = frame.framebufferPairs[p].projections[j];
            for (uint32_t c = 0; c < projection.drawCalls.size(); ++c)
                use(CallIndices{p, j, c}, projection, projection.drawCalls[c]);
        }
}

/// What the trees show besides the frame, and what is to happen to it.
struct FrameDetails {
    const WorkloadDrawData& frame;
    const ResourceMaps& images;
    FileRequests& files;
    /// Shows a texture by its hash, and how to replace it. `shifts`: its texels are read between two.
    std::function<void(uint64_t hash, bool shifts)> drawTexture;
    /// What the console's texture memory held when the texture was seen first.
    std::function<std::vector<uint8_t>(uint64_t reference)> readTextureMemory;
    FindWritingRoutines* writingRoutines;

    std::optional<CallIndices> revealed; // opened and brought into view
    int32_t revealedTile = -1, revealedLoad = -1;

    // What the developer does.
    std::vector<CallIndices> hovered;
    std::optional<DrawCallKey> presetRequested;

    void drawPair(uint32_t index);

private:
    void drawOperations(const char* label, std::span<const FramebufferOperation> operations);
    void drawProjection(CallIndices place);
    void drawCall(CallIndices place);
    void drawVertices(const DrawCall& call, const Projection& projection);
    void drawMatrix(const char* name, uint32_t index);
    void drawLoad(uint32_t index);
    void drawTile(const DrawCall& call, uint32_t index);
    void drawColors(const DrawCall& call, ProjectionType type);

    bool reveals(CallIndices place) const { return revealed && place.covers(*revealed); }
    bool node(const char* label, uint32_t index, CallIndices place);
};

} // namespace Ulvo

/// Everything that the display lists of one frame recorded: vertices with the tables they index into, draw calls,
/// texture loads. Display lists append to it, one after the other; the workload thread draws it.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "renderer/common/load_operation.hpp"
#include "renderer/common/math.hpp"
#include "renderer/frame/draw_call.hpp"
#include "renderer/frame/materials.hpp"
#include "renderer/gpu/render_worker.hpp"
#include "renderer/motion/transform_interpolation.hpp"
#include "renderer/shaders/gpu_records.hpp"
#include "renderer/targets/framebuffer_texture_pool.hpp"
#include "renderer/targets/framebuffer_transfers.hpp"
#include "renderer/targets/image_copies.hpp"

namespace Ulvo {

struct VertexPosition {
    int16_t x = 0, y = 0, z = 0;
};

/// Lit vertices have a normal (signed) in place of the colour.
struct VertexColor {
    uint8_t r = 0, g = 0, b = 0, a = 0;
};

/// A change to a vertex after it was transformed.
struct VertexModification {
    enum Kind : uint32_t {
        ScreenXY, // signed quarter pixels, x in the high half
        ScreenZ,  // 16.16
        OffsetXY, // as ScreenXY, but added
    };
    uint32_t code = 0; // vertex * 4 + kind
    uint32_t value = 0;
};

/// A list with what of it is on the GPU already.
template <class T> struct UploadedList : std::vector<T> {
    using std::vector<T>::vector;

    uint64_t uploaded = 0; // elements
    uint64_t count = 0;    // elements at the last snapshot
    UploadBufferPair buffers;

    /// Sends what came since the last upload, up to the snapshot.
    BufferUploadJob uploadJob(RenderBufferFlags flags, std::vector<RenderFormat> formats = {}) {
        return {this->data(), uploaded, count, sizeof(T), flags, std::move(formats), &buffers};
    }
};

/// A buffer that the GPU fills, one element for each vertex or index of the frame.
struct OutputBuffer {
    std::unique_ptr<RenderBuffer> buffer;
    uint64_t capacity = 0; // bytes
    uint64_t written = 0;  // bytes
};

/// Something in a frame that can't be drawn as the game may have meant it; shown to developers.
struct Warning {
    enum class Kind : uint32_t { LoadOperation, TextureTile, DrawCall };

    Kind kind = Kind::LoadOperation;
    std::string message;
    uint32_t index = 0; // of the load, of the tile, or of the framebuffer pair
    uint32_t projectionIndex = 0, drawCallIndex = 0;
};

/// Draw calls that show parts of one picture, which has a hash as a whole: texture packs can replace it by that.
struct DrawCallMarker {
    uint32_t pairIndex = 0, projectionIndex = 0, callIndex = 0; // of the first one
    uint32_t count = 0;
    uint64_t textureHash = 0;
};

struct WorkloadDrawData {
    uint64_t id = 0; // the frame's number

    // One element a vertex.
    UploadedList<VertexPosition> positions;
    UploadedList<VertexPosition> velocities; // position minus the previous one
    UploadedList<float2> texCoords;          // texels
    UploadedList<VertexColor> colors;
    UploadedList<uint16_t> viewProjIndices; // into the view and projection transforms
    UploadedList<uint16_t> worldIndices;
    UploadedList<uint16_t> fogIndices; // record + 1, 0 without fog
    UploadedList<uint16_t> lightIndices;
    UploadedList<uint8_t> lightCounts;    // with the ambient light, which is the last; 0 when not lit
    UploadedList<uint16_t> lookAtIndices; // 0, or 1 + (2 for linear texture generation) + 4 * record
    std::vector<float4> clipPositions;
    std::vector<float4> screenPositions; // pixels

    UploadedList<uint32_t> faceIndices; // three vertices a triangle
    UploadedList<VertexModification> positionModifiers;

    // One element a draw call, filled when its list is submitted.
    UploadedList<RDPParams> rdpParams;
    UploadedList<RenderParams> renderParams;

    // Transforms. Element 0 is the identity, for what is in place already.
    std::vector<float4x4> viewTransforms;
    std::vector<float4x4> projTransforms;
    UploadedList<float4x4> viewProjTransforms;
    UploadedList<float4x4> worldTransforms;

    // The same, blended for the frame that is being drawn.
    UploadedList<float4x4> blendedViewProjTransforms;
    UploadedList<float4x4> blendedWorldTransforms;

    // Texture tiles of the draw calls. The last three are parallel.
    UploadedList<RDPTile> blendedTiles;
    UploadedList<RDPTile> rdpTiles;
    UploadedList<GPUTile> gpuTiles; // filled when it is drawn
    UploadedList<DrawCallTile> drawCallTiles;

    UploadedList<RSPViewport> rspViewports; // one for every view transform
    std::vector<int16_t> viewportOrigins;
    UploadedList<RSPFog> rspFogs;
    UploadedList<RSPLight> rspLights;
    UploadedList<RSPLookAt> rspLookAts;
    UploadedList<LoadOperation> loadOperations;

    // Vertices of rectangles and triangles that are in place already.
    UploadedList<float4> rawPositions;
    UploadedList<float2> rawTexCoords;
    UploadedList<float4> rawColors;

    std::vector<TransformGroup> transformGroups;
    std::vector<uint32_t> viewProjGroupIndices; // the group of every view transform
    // One element a world transform.
    std::vector<uint32_t> worldGroupIndices;
    std::vector<uint32_t> worldSegmentedAddresses; // where the game keeps the matrix
    std::vector<uint32_t> worldPhysicalAddresses;
    std::vector<uint32_t> worldFirstVertices;

    // Of presets.
    std::vector<MaterialAttributes> materials; // one a draw call, or none
    std::vector<LightDescription> sceneLights;

    // What the vertex passes make, one element a vertex.
    OutputBuffer screenPosBuffer, texCoordBuffer, shadedColorBuffer; // float4, float2, float4
    OutputBuffer testedFaceIndexBuffer;                              // uint32_t, of the vertex depth tests

    ReusedList<FramebufferPair> framebufferPairs;
    uint32_t endedPairCount = 0;
    uint32_t drawCallCount = 0;

    /// What the frame's lists so far have left behind. The next list begins there.
    struct Completed {
        uint32_t pairs = 0, tiles = 0, loads = 0;
        uint32_t faceIndices = 0, rawVertices = 0; // of draw calls that have their place
        uint32_t uploadedPairs = 0;                // with all that their lists recorded
        uint32_t drawnPairs = 0;                   // into console memory, or never to be
    } completed;

    std::vector<Warning> warnings;
    std::vector<DrawCallMarker> drawCallMarkers;

    // Console memory as it was while the display lists ran: whole images, and rows that a pair starts with.
    RamSnapshotStore imageSnapshots, rowSnapshots;
    FramebufferTexturePool changedPixels; // what the processor drew over images
    ImageCopies drawnImages;              // as they are in console memory, if the screen shows them so

    std::multimap<uint32_t, uint32_t> transformsByAddress; // a matrix's physical address, a place in the group indices

    uint64_t loadOperationsSeen = 0;   // when a draw call last noted which loads came before it
    bool inVertexTestZ = false;        // draws wait for the outcome of a vertex's depth test
    uint32_t testedFaceIndexCount = 0; // of those draws
    float ditherNoiseStrength = 1;

    WorkloadDrawData() { reset(); }

    void reset();
    void begin(uint64_t frame);

    /// A pair that the list drew nothing into is used again, which returns false.
    bool startFramebufferPair(uint32_t colorAddress, uint8_t fmt, uint8_t siz, uint16_t width, uint32_t depthAddress);
    int32_t currentFramebufferPairIndex() const; // 0 when there is none
    FramebufferPair& currentFramebufferPair() { return framebufferPairs[size_t(currentFramebufferPairIndex())]; }

    uint32_t vertexCount() const { return uint32_t(positions.size()); }

    /// To be called at the end of each list.
    void markCompleted();

    // In this order when a list is submitted.
    void snapshotCounts();
    void submitUploads(RenderWorker* worker, BufferUploader& uploader);
    void ensureOutputBuffers(RenderWorker* worker);
    void markUploaded();

private:
    template <class F> void forEachSubmittedList(F use);
    template <class F> void forEachCountedList(F use);
};

/// What a frame is drawn with: the game's own transforms and tiles, or those blended for it.
struct BlendedParts {
    bool views = false, worlds = false, tiles = false;
};

/// Of a frame and of the one shown before it, from 0, the game's last frame, to 1, the one being drawn.
struct FrameWeights {
    float previous = 0, current = 1;
};

/// Where the debugger stops drawing; -1 draws all.
struct DebugStop {
    int32_t pairIndex = -1;
    int32_t drawCallIndex = -1;
};

/// A camera that takes the place of the game's own.
struct SceneCamera {
    float4x4 view, projection;
};

/// One frame of the game on its way from the display lists to the workload thread.
struct WorkloadRecord {
    WorkloadDrawData drawData;
    uint32_t sourceRate = 0; // frames a second that the game makes; 0 when unknown
    // What the debugger wants.
    DebugStop debugStop;
    float repeatWeight = 1; // for blending while it pauses
    std::optional<SceneCamera> camera;
    bool hasHighlights = false; // some of the draw calls

    uint64_t workloadId = 0;
    uint64_t presentId = 0; // of the last present before this frame
    bool paused = false;    // the frame before is drawn again
};

} // namespace Ulvo

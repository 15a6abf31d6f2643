/// The console's geometry processor as the display list drives it: matrices, viewport, lights, and the vertices that
/// triangles are made of. Vertices are recorded as the game gave them, with indices into tables of everything that they
/// are transformed with; only what decisions need is computed here.
#pragma once

#include <array>
#include <cstdint>

#include "renderer/common/math.hpp"
#include "renderer/frame/draw_call.hpp"
#include "renderer/frame/workload_draw_data.hpp"
#include "renderer/hle/gbi.hpp"
#include "renderer/hle/state_stack.hpp"
#include "renderer/shaders/gpu_records.hpp"

namespace Ulvo {

class State;

/// Bits of the geometry mode that are the same in all microcodes.
namespace GeometryMode {
inline constexpr uint32_t Fog = 0x00010000;
inline constexpr uint32_t Lighting = 0x00020000;
inline constexpr uint32_t TextureGen = 0x00040000; // needs lighting
inline constexpr uint32_t TextureGenLinear = 0x00080000;
inline constexpr uint32_t PointLighting = 0x00400000;
} // namespace GeometryMode

class RSP {
public:
    static constexpr uint32_t VertexSlots = 256;
    static constexpr uint32_t MaxLights = 8; // with the ambient light

    explicit RSP(State& state);

    void reset(); // at the start of every task
    void resetExtendedState();

    /// Takes the constants and flags of a microcode.
    void setGBI(const GBI& gbi);

    // Addresses in commands name one of 16 segments. With extended addressing, those with the top bit set are direct.
    uint32_t fromSegmented(uint32_t address) const;
    uint32_t fromSegmentedAligned8(uint32_t address) const;
    uint32_t fromSegmentedAligned4(uint32_t address) const;
    void setSegment(uint32_t index, uint32_t address) { segments[index & 15] = address; }

    void setMatrix(uint32_t address, uint8_t params);
    void popModelView(uint32_t count);
    void pushProjection() { projectionStack.push(); }
    void popProjection();
    void insertMatrix(uint16_t offset, uint32_t value); // two elements of a matrix, in the console's fixed point
    void forceMatrix(uint32_t address);
    void computeModelViewProj();
    void setModelViewProjDirty(bool dirty) { modelViewProjDirty = dirty; }

    void setViewport(uint32_t address);
    void setViewportAligned(uint32_t address, uint16_t origin, int16_t offsetX, int16_t offsetY);
    void setViewportAlign(uint16_t origin, int16_t offsetX, int16_t offsetY);
    void pushViewport() { viewportStack.push(); }
    void popViewport();

    void setLight(uint32_t index, uint32_t address);
    void setLightColor(uint32_t index, uint32_t color);
    void setLightCount(uint32_t count); // without the ambient light
    void setLookAt(bool isY, uint32_t address);
    void setLookAtVectors(float3 x, float3 y);
    void setFog(int16_t mul, int16_t offset);

    void setTexture(uint8_t tile, uint8_t level, bool on, uint16_t scaleS, uint16_t scaleT);
    void setObjRenderMode(uint32_t value);

    void setGeometryMode(uint32_t bits);
    void clearGeometryMode(uint32_t bits);
    void modifyGeometryMode(uint32_t keep, uint32_t set);
    void pushGeometryMode() { geometryModeStack.push(); }
    void popGeometryMode();

    void setOtherMode(uint32_t high, uint32_t low);
    void setOtherModeL(uint32_t length, uint32_t shift, uint32_t data);
    void setOtherModeH(uint32_t length, uint32_t shift, uint32_t data);
    void pushOtherMode() { otherModeStack.push(); }
    void popOtherMode();

    void setColorImage(uint8_t fmt, uint8_t siz, uint16_t width, uint32_t address);
    void setDepthImage(uint32_t address);
    void setTextureImage(uint8_t fmt, uint8_t siz, uint16_t width, uint32_t address);

    /// For the transforms that follow: of the projection, else of the modelview matrix.
    void setTransformGroup(const TransformGroup& group, bool push, bool projection);
    /// Changes the groups of transforms that were recorded already, by where the game keeps the matrix.
    void editTransformGroups(uint32_t address, const TransformGroup& settings, bool projection);
    void popTransformGroup(uint8_t count, bool projection);

    void setNoN(bool value);
    void setForceBranch(bool value) { forceBranch = value; }

    // Vertices. Loads that don't fit into the slots are ignored.
    void setVertices(uint32_t address, uint32_t count, uint32_t first);
    void setVertexColorBase(uint32_t address);
    void setVerticesIndexedColor(uint32_t address, uint32_t count, uint32_t first);
    void setVerticesWithVelocity(uint32_t address, uint32_t count, uint32_t first);
    void modifyVertex(uint32_t slot, uint32_t attribute, uint32_t value);

    /// Go on at the address when the vertex is nearer than the command's depth.
    void branchZ(uint32_t address, uint32_t slot, uint32_t depth, Cursor& cursor);
    void branchW(uint32_t address, uint32_t slot, uint32_t w, Cursor& cursor);

    /// Vertices are slots, or with `rawIndices` the workload's own.
    void drawIndexedTri(uint32_t a, uint32_t b, uint32_t c, bool rawIndices = false);
    void drawIndexedLine(uint32_t a, uint32_t b, uint32_t flatShading, uint8_t width);

    /// What is drawn until the end shows only when the vertex isn't hidden.
    void vertexTestZ(uint32_t slot);
    void endVertexTestZ();

    ProjectionType currentProjectionType() const;

    /// Another recording has begun: none of the old one's indices hold any more, and all tables are empty.
    void startRecording();

    // What draw calls take copies of.
    uint32_t geometryMode() const { return geometryModeStack.top(); }
    uint32_t cullBothMask = 0, cullFrontValue = 0, smoothShadingFlag = 0; // geometry mode bits of the microcode
    bool noN = false;                                                     // no clipping at the near plane
    uint32_t objRenderMode = 0;
    std::array<uint32_t, 4> objStatus{}; // which textures of objects are loaded, as the game has it noted
    VertexTestZMode vertexTestZMode = VertexTestZMode::None;
    uint32_t vertexTestZIndex = 0; // a vertex of the workload
    uint8_t textureTile = 0, textureLevels = 0;
    bool textureOn = false;

private:
    /// A matrix's address as the command gave it, and where that is.
    struct MatrixAddress {
        uint32_t segmented = 0, physical = 0;
    };
    struct ModelView {
        float4x4 matrix{};
        MatrixAddress address;
    };
    struct ProjectionMatrices {
        float4x4 view{}, projection{}; // as far as they can be told apart
        float4x4 viewProjection{};     // as the game gave it
        float4x4 inverseViewProjection{};
        MatrixAddress address;
    };
    struct OtherMode {
        uint32_t low = 0, high = 0;
    };
    struct VertexSlot {
        static constexpr uint32_t NotRecorded = ~0u;

        VertexPosition position;
        int16_t s = 0, t = 0; // 1/32 texel
        VertexColor color;
        uint32_t index = NotRecorded; // in the workload's arrays
        bool used = false;            // by a triangle, which must keep its vertex as it is
    };
    struct TransformGroups {
        StateStack<TransformGroup, 256> stack;
        bool changed = false;
        uint32_t index = 0; // of the last one that was recorded
    };
    using RawLight = std::array<uint8_t, 16>; // as the game wrote it

    void markProjectionChanged();
    void forwardOtherMode();

    bool canLoadVertices(uint32_t address, uint32_t count, uint32_t first, uint32_t stride) const;
    void readVertex(VertexSlot& slot, uint32_t address) const;
    void processVertices(uint32_t first, uint32_t end);
    void recordWorldTransform();
    void addProjection();
    void recordLights();
    void recordFog();
    void recordLookAt();
    RSPLight lightRecord(const RawLight& light) const;
    float4 toScreen(const float4& clip) const;
    bool isRecorded(uint32_t slot) const;
    uint32_t duplicateVertex(uint32_t index);
    /// A new vertex between two. What can't be blended, as its fog and lights, is that of the given end.
    uint32_t interpolateVertex(uint32_t a, uint32_t b, float t, uint32_t end);
    bool alwaysBranches() const;
    void extendDrawnArea(const std::array<uint32_t, 3>& triangle);

    State& state;

    StateStack<ModelView, 32> modelViewStack;
    StateStack<ProjectionMatrices> projectionStack;
    bool projectionChanged = false, inverseValid = false;
    float4x4 modelViewProj{};
    bool modelViewProjDirty = false;
    bool modelViewProjForced = false; // set by the game, not computed
    bool worldRecorded = false;       // there is a world transform for modelViewProj
    int32_t projectionIndex = -1;     // in the framebuffer pair
    StateStack<RSPViewport> viewportStack;
    bool viewportChanged = false;
    uint16_t viewportOrigin = NoOrigin;
    int16_t viewportOffsetX = 0, viewportOffsetY = 0; // quarter pixels
    int16_t currentViewportOrigin = NoOrigin;

    std::array<VertexSlot, VertexSlots> vertices;
    uint32_t colorBase = 0;

    // What the next vertices are recorded with.
    uint16_t viewProjIndex = 0, worldIndex = 0, fogIndex = 0, lightIndex = 0, lookAtIndex = 0;
    uint8_t vertexLightCount = 0;

    std::array<RawLight, MaxLights> lights{};
    uint32_t lightCount = 0;
    uint32_t lightRecordIndex = 0, lightRecordCount = 0;
    bool lightsChanged = false, lookAtChanged = true, fogChanged = true;
    RSPLookAt lookAt;
    uint32_t lookAtRecordIndex = 0;
    RSPFog fog;
    uint32_t fogRecordIndex = 0;
    bool pointLighting = false;

    StateStack<OtherMode> otherModeStack;
    StateStack<uint32_t> geometryModeStack;
    uint16_t textureScaleS = 0, textureScaleT = 0; // 0.16

    uint32_t projectionFlag = 0, loadFlag = 0, pushFlag = 0; // of the matrix command
    std::array<uint32_t, 16> segments{};
    TransformGroups modelViewGroups, projectionGroups;
    bool forceBranch = false;
};

} // namespace Ulvo

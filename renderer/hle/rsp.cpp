/*
 * Holds the transform, light, mode and address state that display list commands change, and passes
 * on to the RDP what belongs there. Most setters resolve an address, give up without a change if
 * the memory isn't there, store the value and mark it as changed. The marks are what links them to
 * vertex loading, which turns changed state into table entries only when vertices need it. setGBI
 * has to come before matrices and triangles, since it supplies the bits by which their commands
 * are read. startRecording has to follow whenever the workload's tables are emptied, as the
 * indices kept here point into them.
 */
#include "renderer/hle/rsp.hpp"

#include <algorithm>
#include <cmath>

#include "renderer/common/console_memory.hpp"
#include "renderer/hle/state.hpp"

namespace Ulvo {

// reset() already calls into the state, which must be able to take change bits by then.
RSP::RSP(State& state) : state(state) { reset(); }

// Leaves alone what setGBI supplied, as well as objRenderMode and objStatus.
void RSP::reset() {
    modelViewStack.reset();
    projectionStack.reset();
    viewportStack.reset({float3{}, float3{}});
    otherModeStack.reset({.low = 0, .high = 0x00080CFF}); // the RDP keeps its own until the game sets one
    geometryModeStack.reset(0x00800000);
    state.setChangeBit(Change::GeometryMode);

    modelViewProj = {};
    modelViewProjDirty = modelViewProjForced = worldRecorded = false;
    projectionChanged = inverseValid = viewportChanged = false;
    // A negative index makes the next vertex load add a projection to the pair, even with no
    // change marked.
    projectionIndex = -1;

    vertices.fill({});
    viewProjIndex = worldIndex = fogIndex = lightIndex = lookAtIndex = 0;
    vertexLightCount = 0;
    colorBase = 0;
    segments.fill(0);

    for (RawLight& light : lights) light.fill(0);
    lightCount = lightRecordIndex = lightRecordCount = lookAtRecordIndex = fogRecordIndex = 0;
    lookAt = {};
    fog = {};
    // Unmarked lights mean that lit vertices get a light count of 0 until a light command or
    // startRecording marks them. Fog and look-at are marked, so their first use records the
    // defaults.
    lightsChanged = false;
    fogChanged = lookAtChanged = true;

    textureTile = textureLevels = 0;
    textureOn = false;
    textureScaleS = textureScaleT = 0;
    resetExtendedState();
}

void RSP::resetExtendedState() {
    vertexTestZMode = VertexTestZMode::None;
    vertexTestZIndex = VertexSlot::NotRecorded;
    viewportOrigin = NoOrigin;
    currentViewportOrigin = NoOrigin;
    viewportOffsetX = viewportOffsetY = 0;
    forceBranch = false;
    for (TransformGroups* groups : {&modelViewGroups, &projectionGroups}) {
        groups->stack.reset();
        groups->changed = false;
        groups->index = 0;
    }
}

// The state itself survives, only its places in the tables are lost. Everything is therefore
// marked as changed, so that the next vertices record it anew.
void RSP::startRecording() {
    // The slots keep their contents, but isRecorded() refuses them until they are loaded again.
    for (VertexSlot& slot : vertices) slot.index = VertexSlot::NotRecorded;
    vertexTestZIndex = VertexSlot::NotRecorded;
    projectionIndex = -1;
    viewProjIndex = worldIndex = 0;
    // Without this, an unchanged matrix would pass for recorded and vertices would point to an
    // entry that is gone.
    worldRecorded = false;
    projectionChanged = viewportChanged = true;
    lightsChanged = fogChanged = lookAtChanged = true;
    for (TransformGroups* groups : {&modelViewGroups, &projectionGroups}) {
        groups->index = 0;
        // A default group on top isn't recorded; transforms under it carry index 0.
        groups->changed = groups->stack.top() != TransformGroup{};
    }
}

// Until the first call all masks are 0. Every matrix would then be multiplied onto the modelview
// matrix, and drawIndexedTri would draw nothing, since 0 == 0 looks like culling both faces.
void RSP::setGBI(const GBI& gbi) {
    noN = gbi.flagNoN;
    pointLighting = gbi.pointLighting;
    cullBothMask = gbi.constants[CullBoth];
    cullFrontValue = gbi.constants[CullFront];
    projectionFlag = gbi.constants[MatrixProjection];
    loadFlag = gbi.constants[MatrixLoad];
    pushFlag = gbi.constants[MatrixPush];
    smoothShadingFlag = gbi.constants[ShadingSmooth];
}

static bool isDirect(const State& state, uint32_t address) { return state.extendedAddressing && address >> 31; }

// With segment 6 at 0x00200000, 0x06001000 becomes 0x00201000. Only the low four bits of the top
// byte choose the segment. The sum isn't cut to 24 bits here; the aligned variants do that.
uint32_t RSP::fromSegmented(uint32_t address) const {
    return isDirect(state, address) ? address : (address & 0x00FFFFFF) + segments[address >> 24 & 15];
}

// Direct addresses lose their top bit and are aligned to 4 bytes only, even here. Segmented ones
// are cut to 24 bits and to 8 bytes: 0x0020100C becomes 0x00201008.
uint32_t RSP::fromSegmentedAligned8(uint32_t address) const {
    return fromSegmented(address) & (isDirect(state, address) ? 0x7FFFFFFC : 0x00FFFFF8);
}

uint32_t RSP::fromSegmentedAligned4(uint32_t address) const {
    return fromSegmented(address) & (isDirect(state, address) ? 0x7FFFFFFC : 0x00FFFFFC);
}

// Matrices

static bool readMatrix(const State& state, uint32_t address, float4x4& matrix) {
    // On failure the matrix keeps its old value, which forceMatrix relies on as it reads straight
    // into modelViewProj.
    const uint8_t* memory = state.rdramAddress(address, 64);
    if (memory) matrix = matrixFromFixedPoint(reinterpret_cast<const uint16_t*>(memory));
    return memory;
}

// The cached inverse belongs to the top of the projection stack, so whatever changes that top has
// to come through here.
void RSP::markProjectionChanged() {
    projectionChanged = true;
    inverseValid = false;
}

void RSP::setMatrix(uint32_t address, uint8_t params) {
    // Both forms are recorded with the transform; editTransformGroups finds it again by the
    // physical one.
    const MatrixAddress place{address, fromSegmentedAligned8(address)};
    float4x4 matrix;
    if (!readMatrix(state, place.physical, matrix)) return;

    if (params & projectionFlag) {
        ProjectionMatrices& top = projectionStack.top();
        if (params & loadFlag) {
            top.viewProjection = matrix;
            // A loaded matrix counts as pure projection unless it can be split into a view and a
            // projection.
            top.view = identityMatrix;
            top.projection = matrix;
            if (hasProjectiveScale(matrix)) splitMergedProjection(matrix, top.view, top.projection);
        } else {
            // Vertices are row vectors, so the new matrix goes on the left and applies before
            // those already there.
            top.viewProjection = matrix * top.viewProjection;
            // An affine matrix that does something is taken for the camera, anything else for part
            // of the projection.
            const bool isView = isAffineMatrix(matrix) && !isIdentityMatrix(matrix);
            float4x4& part = isView ? top.view : top.projection;
            part = matrix * part;
        }
        top.address = place;
        markProjectionChanged();
    } else {
        // The push must come before the reference to the top is taken, or the saved matrix would
        // be the one changed.
        if (params & pushFlag) modelViewStack.push();
        ModelView& top = modelViewStack.top();
        top.matrix = params & loadFlag ? matrix : matrix * top.matrix;
        top.address = place;
    }
    modelViewProjDirty = true;
}

// Ends at the first pop that fails, so a count larger than the stack is deep doesn't matter.
void RSP::popModelView(uint32_t count) {
    while (count-- && modelViewStack.pop()) modelViewProjDirty = true;
}

void RSP::popProjection() {
    if (!projectionStack.pop()) return;
    modelViewProjDirty = true;
    markProjectionChanged();
}

// The offset wraps at 16 bits: 0xFF80 + 128 gives place 0, the start of the modelview matrix.
void RSP::insertMatrix(uint16_t offset, uint32_t value) {
    // The modelview matrix lies 128 bytes before the product, which is at 0, the projection between them.
    uint32_t place = uint16_t(offset + 128);
    if (place >= 192 || place % 4 != 0) return;
    float4x4* matrix = &modelViewStack.top().matrix;
    if (place >= 128) {
        matrix = &modelViewProj;
        // The product no longer follows from the two matrices, so its world transform has to be
        // worked out from the product itself.
        modelViewProjForced = true;
        worldRecorded = false;
    } else if (place >= 64) {
        matrix = &projectionStack.top().viewProjection;
        markProjectionChanged();
    }

    // The first 32 bytes of a matrix hold the integer halves of all elements, the other 32 the
    // fractions.
    place %= 64;
    const auto setElement =
        place < 32 ? [](float4x4& m, int i, int j, uint16_t half) { setMatrixElementInteger(m, i, j, int16_t(half)); }
                   : [](float4x4& m, int i, int j, uint16_t half) { setMatrixElementFraction(m, i, j, half); };
    // Place 44 is a fraction: 44 % 32 = 12 gives row 1, and 22 & 3 gives column 2, so elements 2
    // and 3 of that row are set. Places are multiples of 4, so the column is even and column + 1
    // stays in the row.
    const int row = int(place % 32 >> 3), column = int(place >> 1 & 3);
    setElement(*matrix, row, column, uint16_t(value >> 16));
    setElement(*matrix, row, column + 1, uint16_t(value));
}

void RSP::forceMatrix(uint32_t address) {
    if (!readMatrix(state, fromSegmentedAligned8(address), modelViewProj)) return;
    // A product still pending would otherwise overwrite the forced matrix at the next vertex load.
    modelViewProjDirty = false;
    modelViewProjForced = true;
    worldRecorded = false;
}

// Also ends a forced matrix, and has the next vertex load record a new world transform.
void RSP::computeModelViewProj() {
    modelViewProj = modelViewStack.top().matrix * projectionStack.top().viewProjection;
    modelViewProjDirty = modelViewProjForced = worldRecorded = false;
}

// Viewport

void RSP::setViewport(uint32_t address) {
    setViewportAligned(address, viewportOrigin, viewportOffsetX, viewportOffsetY);
}

void RSP::setViewportAligned(uint32_t address, uint16_t origin, int16_t offsetX, int16_t offsetY) {
    const uint32_t place = fromSegmentedAligned8(address);
    if (!state.rdramAddress(place, 16)) return;
    const auto element = [&](uint32_t i) { return int16_t(readConsoleHalf(state.rdram, place + i * 2)); };
    // A scale of 640 in x is 160 pixels.
    const float quarter = 0.25f, depth = 1.0f / 1024;
    RSPViewport& viewport = viewportStack.top();
    viewport.scale = {element(0) * quarter, element(1) * quarter, element(2) * depth};
    // The offsets are in quarter pixels like the console's values, so they are added before the
    // scaling.
    viewport.translate = {float(state.rdp.alignToOrigin(element(4), origin) + offsetX) * quarter,
                          float(element(5) + offsetY) * quarter, element(6) * depth};
    currentViewportOrigin = int16_t(origin);
    viewportChanged = true;
}

// Takes effect with the next setViewport; the current viewport stays as it is.
void RSP::setViewportAlign(uint16_t origin, int16_t offsetX, int16_t offsetY) {
    viewportOrigin = origin;
    viewportOffsetX = offsetX;
    viewportOffsetY = offsetY;
}

void RSP::popViewport() {
    if (viewportStack.pop()) viewportChanged = true;
}

// Lights, fog, texture

void RSP::setLight(uint32_t index, uint32_t address) {
    const uint32_t place = fromSegmentedAligned8(address);
    if (index >= MaxLights || !state.rdramAddress(place, sizeof(RawLight))) return;
    for (uint32_t i = 0; i < sizeof(RawLight); ++i) lights[index][i] = readConsoleByte(state.rdram, place + i);
    lightsChanged = true;
}

void RSP::setLightColor(uint32_t index, uint32_t color) {
    if (index >= MaxLights) return;
    // Lights hold their colour twice. 0xFF804000 puts 255, 128, 64, 0 into bytes 0 to 3 and again
    // into 4 to 7.
    for (int i = 0; i < 4; ++i) lights[index][i] = lights[index][i + 4] = uint8_t(color >> (24 - i * 8));
    lightsChanged = true;
}

void RSP::setLightCount(uint32_t count) {
    // One of the 8 places stays free for the ambient light, so a count of 9 becomes 7.
    lightCount = std::min(count & 0xFF, MaxLights - 1);
    lightsChanged = true;
}

void RSP::setLookAt(bool isY, uint32_t address) {
    const uint32_t place = fromSegmentedAligned8(address);
    if (!state.rdramAddress(place, sizeof(RawLight))) return;
    const auto element = [&](uint32_t i) { return float(int8_t(readConsoleByte(state.rdram, place + 8 + i))); };
    // A zero direction stays zero, as dividing by its length would give NaN.
    const float3 direction = {element(0), element(1), element(2)};
    (isY ? lookAt.y : lookAt.x) = direction == float3{} ? direction : direction / length(direction);
    lookAtChanged = true;
}

void RSP::setLookAtVectors(float3 x, float3 y) {
    lookAt = {x, y};
    lookAtChanged = true;
}

void RSP::setFog(int16_t mul, int16_t offset) {
    fog = {float(mul), float(offset)};
    fogChanged = true;
}

// Sets no change bit: drawIndexedTri compares these with the draw call, so a setting that is
// replaced before anything is drawn costs nothing.
void RSP::setTexture(uint8_t tile, uint8_t level, bool on, uint16_t scaleS, uint16_t scaleT) {
    textureTile = tile & 7;
    textureLevels = (level & 7) + 1;
    textureOn = on;
    textureScaleS = scaleS;
    textureScaleT = scaleT;
}

void RSP::setObjRenderMode(uint32_t value) {
    objRenderMode = value;
    state.setChangeBit(Change::ObjRenderMode);
}

// Modes

void RSP::setGeometryMode(uint32_t bits) { modifyGeometryMode(~0u, bits); }
void RSP::clearGeometryMode(uint32_t bits) { modifyGeometryMode(~bits, 0); }

// Clearing comes first, so a bit that is both cleared and set ends up set.
void RSP::modifyGeometryMode(uint32_t keep, uint32_t set) {
    geometryModeStack.top() = (geometryModeStack.top() & keep) | set;
    state.setChangeBit(Change::GeometryMode);
}

void RSP::popGeometryMode() {
    if (geometryModeStack.pop()) state.setChangeBit(Change::GeometryMode);
}

// The RDP has its own copy, so every change of the stack's top must be followed by this.
void RSP::forwardOtherMode() { state.rdp.setOtherMode(otherModeStack.top().high, otherModeStack.top().low); }

void RSP::setOtherMode(uint32_t high, uint32_t low) {
    otherModeStack.top() = {low, high};
    forwardOtherMode();
}

// The data isn't shifted or masked, so it must already be in place. Length 2 at shift 20 clears
// 0x00300000. In 64 bits, a length or shift of 32 is still defined: the one covers the whole word,
// the other clears nothing.
static void setBits(uint32_t& word, uint32_t length, uint32_t shift, uint32_t data) {
    const uint64_t field = (uint64_t(1) << std::min(length, 32u)) - 1;
    word = (word & ~uint32_t(field << std::min(shift, 32u))) | data;
}

void RSP::setOtherModeL(uint32_t length, uint32_t shift, uint32_t data) {
    setBits(otherModeStack.top().low, length, shift, data);
    forwardOtherMode();
}

void RSP::setOtherModeH(uint32_t length, uint32_t shift, uint32_t data) {
    setBits(otherModeStack.top().high, length, shift, data);
    forwardOtherMode();
}

void RSP::popOtherMode() {
    if (otherModeStack.pop()) forwardOtherMode();
}

void RSP::setNoN(bool value) {
    if (value == noN) return;
    // Triangles gathered so far belong to the old value, so they have to go out before it changes.
    state.flushDrawCall();
    noN = value;
}

// Images

void RSP::setColorImage(uint8_t fmt, uint8_t siz, uint16_t width, uint32_t address) {
    // Segments are known only here, so image addresses are resolved before the RDP gets them.
    state.rdp.setColorImage(fmt, siz, width, fromSegmented(address));
}

void RSP::setDepthImage(uint32_t address) { state.rdp.setDepthImage(fromSegmented(address)); }

void RSP::setTextureImage(uint8_t fmt, uint8_t siz, uint16_t width, uint32_t address) {
    state.rdp.setTextureImage(fmt, siz, width, fromSegmented(address));
}

// Transform groups

void RSP::setTransformGroup(const TransformGroup& group, bool push, bool projection) {
    TransformGroups& groups = projection ? projectionGroups : modelViewGroups;
    if (push) groups.stack.push();
    groups.stack.top() = group;
    // Only marked here; the group enters the table when the next vertices record their transforms.
    groups.changed = true;
}

void RSP::editTransformGroups(uint32_t address, const TransformGroup& settings, bool projection) {
    WorkloadDrawData& drawData = state.drawData();
    const auto [first, last] = drawData.transformsByAddress.equal_range(fromSegmentedAligned8(address));
    for (auto transform = first; transform != last; ++transform) {
        const uint32_t index = transform->second;
        const auto& groupIndices = projection && index < drawData.viewProjGroupIndices.size()
                                       ? drawData.viewProjGroupIndices
                                       : drawData.worldGroupIndices;
        if (index >= groupIndices.size()) continue;
        // Transforms recorded under the same group share its entry, so the edit reaches all of
        // them, not just those at this address.
        TransformGroup& group = drawData.transformGroups[groupIndices[index]];
        if (!group.editable) continue;
        // The id survives the edit, so the group keeps its identity with new settings.
        const uint32_t id = group.id;
        group = settings;
        group.id = id;
    }
}

void RSP::popTransformGroup(uint8_t count, bool projection) {
    TransformGroups& groups = projection ? projectionGroups : modelViewGroups;
    while (count-- && groups.stack.pop()) groups.changed = true;
}

ProjectionType RSP::currentProjectionType() const {
    const float4x4& projection = projectionStack.top().projection;
    // Perspective has 0 in this corner, where an orthographic matrix has 1. The test of the y
    // scale keeps a matrix of zeros from passing for perspective.
    return projection[3].w == 0 && std::abs(projection[1].y) > 1e-6f ? ProjectionType::Perspective
                                                                     : ProjectionType::Orthographic;
}

} // namespace Ulvo

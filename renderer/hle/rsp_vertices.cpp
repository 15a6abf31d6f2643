/// Vertices and what is made of them: triangles, lines, decisions about depth.
#include "renderer/hle/rsp.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "renderer/common/console_memory.hpp"
#include "renderer/hle/state.hpp"

namespace Ulvo {

// The common layout has the position at 0, texture coordinates at 8 and the colour at 12. The
// short one ends before the colour and has an offset into a colour table in byte 7. The long one
// adds an earlier position at 16.
static constexpr uint32_t VertexSize = 16, IndexedColorVertexSize = 12, VelocityVertexSize = 24;

static int16_t readSigned(const State& state, uint32_t address) {
    // The cast brings back the sign: 0xFFF0 is -16.
    return int16_t(readConsoleHalf(state.rdram, address));
}

static VertexPosition readPosition(const State& state, uint32_t address) {
    return {readSigned(state, address), readSigned(state, address + 2), readSigned(state, address + 4)};
}

// The highest byte is red: 0x80FF0040 gives 128, 255, 0, 64. For lit vertices the first three
// bytes are a normal instead, which is kept here as it came.
static VertexColor colorOf(uint32_t word) {
    return {uint8_t(word >> 24), uint8_t(word >> 16), uint8_t(word >> 8), uint8_t(word)};
}

// Loading

bool RSP::canLoadVertices(uint32_t address, uint32_t count, uint32_t first, uint32_t stride) const {
    // Comparing with what is left after `first` can't overflow as a sum could: from slot 250, 6
    // vertices fit and 7 don't. It also bounds the count before it is multiplied by the stride.
    return first < VertexSlots && count <= VertexSlots - first && state.rdramAddress(address, count * stride);
}

// Leaves the slot's index and use alone; they still describe the old vertex until processVertices
// records the new one.
void RSP::readVertex(VertexSlot& slot, uint32_t address) const {
    slot.position = readPosition(state, address);
    slot.s = readSigned(state, address + 8);
    slot.t = readSigned(state, address + 10);
    slot.color = colorOf(readConsoleWord(state.rdram, address + 12));
}

void RSP::setVertices(uint32_t address, uint32_t count, uint32_t first) {
    const uint32_t place = fromSegmentedAligned8(address);
    if (!canLoadVertices(place, count, first, VertexSize)) return;
    // All slots must be filled before processVertices, which reads the positions and colours from
    // them.
    for (uint32_t i = 0; i < count; ++i) readVertex(vertices[first + i], place + i * VertexSize);
    processVertices(first, first + count);
}

// The segment is resolved now, so changing it later doesn't move the table.
void RSP::setVertexColorBase(uint32_t address) { colorBase = fromSegmentedAligned8(address); }

void RSP::setVerticesIndexedColor(uint32_t address, uint32_t count, uint32_t first) {
    const uint32_t place = fromSegmentedAligned4(address);
    // The offset is one byte rounded down to 4, at most 252, so a colour ends within 256 bytes of
    // the base.
    if (!canLoadVertices(place, count, first, IndexedColorVertexSize) || !state.rdramAddress(colorBase, 256)) return;
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t source = place + i * IndexedColorVertexSize;
        VertexSlot& slot = vertices[first + i];
        slot.position = readPosition(state, source);
        slot.s = readSigned(state, source + 8);
        slot.t = readSigned(state, source + 10);
        // An offset of 0x17 becomes 0x14, since colours are whole words.
        const uint32_t colorOffset = readConsoleByte(state.rdram, source + 7) & ~3u;
        slot.color = colorOf(readConsoleWord(state.rdram, colorBase + colorOffset));
    }
    processVertices(first, first + count);
}

void RSP::setVerticesWithVelocity(uint32_t address, uint32_t count, uint32_t first) {
    const uint32_t place = fromSegmentedAligned8(address);
    if (!canLoadVertices(place, count, first, VelocityVertexSize)) return;
    for (uint32_t i = 0; i < count; ++i) readVertex(vertices[first + i], place + i * VelocityVertexSize);
    processVertices(first, first + count);

    // processVertices has just appended a zero velocity for each vertex, and the last `count` of
    // them are replaced here. The iterator can't be taken earlier, as that insertion may move the
    // list.
    auto velocity = state.drawData().velocities.end() - count;
    for (uint32_t i = 0; i < count; ++i, ++velocity) {
        const VertexPosition now = vertices[first + i].position;
        const VertexPosition before = readPosition(state, place + i * VelocityVertexSize + VertexSize);
        *velocity = {int16_t(now.x - before.x), int16_t(now.y - before.y), int16_t(now.z - before.z)};
    }
}

// Brings the tables up to date with the state, then appends the slots' vertices with indices into
// them. State can't change within a load, so all its vertices share the same indices.
void RSP::processVertices(uint32_t first, uint32_t end) {
    WorkloadDrawData& drawData = state.drawData();
    const uint32_t mode = geometryMode();
    const bool isLit = mode & GeometryMode::Lighting;
    const bool generatesTexCoords = isLit && mode & GeometryMode::TextureGen;

    // Has to come before the loop, as it is what computes a pending modelViewProj.
    recordWorldTransform();
    if (projectionIndex < 0 || projectionChanged || viewportChanged) {
        // The triangles gathered so far were drawn under the old projection, so they go out before
        // another is added.
        state.flushDrawCall();
        addProjection();
    }

    // Lights that change while lighting is off stay marked and are recorded by the first lit load.
    // Unlit vertices have a count of 0.
    if (isLit && lightsChanged) recordLights();
    lightIndex = isLit ? uint16_t(lightRecordIndex) : 0;
    vertexLightCount = isLit ? uint8_t(lightRecordCount) : 0;

    if (mode & GeometryMode::Fog && fogChanged) recordFog();
    // Fog indices start at 1, as 0 means no fog: record 0 is stored as 1.
    fogIndex = mode & GeometryMode::Fog ? uint16_t(fogRecordIndex + 1) : 0;

    if (generatesTexCoords && lookAtChanged) recordLookAt();
    // Bit 0 turns generation on, bit 1 makes it linear, and the record starts at bit 2. Record 3
    // with linear generation is 1 + 2 + 12 = 15.
    lookAtIndex =
        generatesTexCoords ? uint16_t(1 + (mode & GeometryMode::TextureGenLinear ? 2 : 0) + 4 * lookAtRecordIndex) : 0;

    const size_t count = end - first;
    const auto repeat = [count](auto& list, auto value) { list.insert(list.end(), count, value); };
    // Taken before the lists grow, so that it is the index of the first new vertex.
    uint32_t index = drawData.vertexCount();
    repeat(drawData.velocities, VertexPosition{});
    repeat(drawData.viewProjIndices, viewProjIndex);
    repeat(drawData.worldIndices, worldIndex);
    repeat(drawData.fogIndices, fogIndex);
    repeat(drawData.lightIndices, lightIndex);
    repeat(drawData.lightCounts, vertexLightCount);
    repeat(drawData.lookAtIndices, lookAtIndex);

    // For example, s = 64 is 2 texels, and a scale of 0x8000 halves that: 64 * 32768 / 2^21 = 1.
    // The product of a signed and an unsigned 16-bit number still fits an int. Generated
    // coordinates don't exist yet, so those vertices carry the scale itself.
    const float2 textureScale = {float(textureScaleS), float(textureScaleT)};
    for (uint32_t i = first; i < end; ++i) {
        VertexSlot& slot = vertices[i];
        slot.index = index++;
        // A reloaded slot has a new vertex that no triangle uses yet, so modifyVertex may change
        // it in place.
        slot.used = false;
        const auto [x, y, z] = slot.position;
        const float4 clip = float4{float(x), float(y), float(z), 1} * modelViewProj;
        drawData.positions.push_back(slot.position);
        drawData.colors.push_back(slot.color);
        drawData.clipPositions.push_back(clip);
        drawData.screenPositions.push_back(toScreen(clip));
        // Without generation, 1/32 texels times a 0.16 factor.
        drawData.texCoords.push_back(generatesTexCoords ? textureScale
                                                        : float2{float(double(slot.s * textureScaleS) * 0x1p-21),
                                                                 float(double(slot.t * textureScaleT) * 0x1p-21)});
    }
}

// Adds the current modelview transform to the tables once, when vertices first need it. Matrices
// that are replaced before any vertex is loaded never get there.
void RSP::recordWorldTransform() {
    WorkloadDrawData& drawData = state.drawData();
    // A new group applies from the next transform that is recorded; one that is recorded already
    // keeps its own.
    if (modelViewGroups.changed) {
        modelViewGroups.index = uint32_t(drawData.transformGroups.size());
        drawData.transformGroups.push_back(modelViewGroups.stack.top());
        modelViewGroups.changed = false;
    }

    // Computing clears worldRecorded, so it must come before the test.
    if (modelViewProjDirty) computeModelViewProj();
    if (worldRecorded) return;
    worldRecorded = true;

    const ModelView& modelView = modelViewStack.top();
    worldIndex = uint16_t(drawData.worldTransforms.size());
    // A forced product has no modelview matrix to go with it, so one is made: forced *
    // inverse(VP), which times VP is the forced matrix.
    if (modelViewProjForced) {
        // Of which the shaders make the forced matrix again.
        ProjectionMatrices& projection = projectionStack.top();
        // The inverse is worked out once and serves all forced matrices until
        // markProjectionChanged drops it.
        if (!inverseValid) projection.inverseViewProjection = inverse(projection.viewProjection);
        inverseValid = true;
        drawData.worldTransforms.push_back(modelViewProj * projection.inverseViewProjection);
    } else {
        drawData.worldTransforms.push_back(modelView.matrix);
    }
    // The size before the push is the index of the entry that follows, so this must stay ahead of
    // it.
    drawData.transformsByAddress.emplace(modelView.address.physical, uint32_t(drawData.worldGroupIndices.size()));
    drawData.worldGroupIndices.push_back(modelViewGroups.index);
    drawData.worldSegmentedAddresses.push_back(modelView.address.segmented);
    drawData.worldPhysicalAddresses.push_back(modelView.address.physical);
    // Called before the load's vertices are appended, so the count is the index of the first one
    // under this transform.
    drawData.worldFirstVertices.push_back(drawData.vertexCount());
}

// Adds the projection to the current framebuffer pair, and to the workload's tables only if it or
// the viewport has changed. A new pair under the same projection thus refers to the entry that
// exists.
void RSP::addProjection() {
    WorkloadDrawData& drawData = state.drawData();
    if (projectionGroups.changed) {
        projectionGroups.index = uint32_t(drawData.transformGroups.size());
        drawData.transformGroups.push_back(projectionGroups.stack.top());
        projectionGroups.changed = false;
    }
    // Projection and viewport share one index, so a change of either appends to all of these
    // lists, which have to stay equally long.
    if (projectionChanged || viewportChanged) {
        const ProjectionMatrices& projection = projectionStack.top();
        viewProjIndex = uint16_t(drawData.viewTransforms.size());
        drawData.transformsByAddress.emplace(projection.address.physical,
                                             uint32_t(drawData.viewProjGroupIndices.size()));
        drawData.viewTransforms.push_back(projection.view);
        drawData.projTransforms.push_back(projection.projection);
        drawData.viewProjTransforms.push_back(projection.viewProjection);
        drawData.viewProjGroupIndices.push_back(projectionGroups.index);
        drawData.rspViewports.push_back(viewportStack.top());
        drawData.viewportOrigins.push_back(currentViewportOrigin);
        projectionChanged = viewportChanged = false;
    }
    projectionIndex = int32_t(state.currentPair().addProjection(viewProjIndex, currentProjectionType()));
}

// Turns a light from the console's bytes into numbers. Whether it has a position or a direction
// depends on the light, the microcode and the geometry mode together, so it is decided when the
// light is recorded, not when it is set.
RSPLight RSP::lightRecord(const RawLight& light) const {
    const auto color = [&](int first) {
        return float3{float(light[first]), float(light[first + 1]), float(light[first + 2])} / 255.0f;
    };
    RSPLight record;
    record.col = color(0);
    record.colc = color(4);
    // A nonzero byte 3 makes it a point light, but only where both the microcode and the mode
    // allow that; otherwise the byte is ignored.
    if (light[3] && pointLighting && geometryMode() & GeometryMode::PointLighting) {
        // The high byte comes first: 0xFF and 0x38 make 0xFF38, which is -200.
        const auto position = [&](int i) { return float(int16_t(light[8 + i * 2] << 8 | light[9 + i * 2])); };
        record.posDir = {position(0), position(1), position(2)};
        record.kc = light[3];
        record.kl = light[7];
        // The position takes up bytes 8 to 13, so the third coefficient sits behind it.
        record.kq = light[14];
    } else {
        record.posDir = {float(int8_t(light[8])), float(int8_t(light[9])), float(int8_t(light[10]))};
    }
    return record;
}

// Appends all current lights as one run, which vertices refer to by its start and length. Changing
// a single light thus records all of them again, and older vertices keep the run they had.
void RSP::recordLights() {
    auto& records = state.drawData().rspLights;
    lightRecordIndex = uint32_t(records.size());
    // setLightCount allows at most 7, so this reads no further than the eighth light.
    lightRecordCount = lightCount + 1; // the ambient light comes last
    for (uint32_t i = 0; i < lightRecordCount; ++i) records.push_back(lightRecord(lights[i]));
    lightsChanged = false;
    state.setChangeBit(Change::Lights);
}

void RSP::recordFog() {
    auto& records = state.drawData().rspFogs;
    // The index is taken before the push and stays valid for later loads, until fogChanged has
    // another record made.
    fogRecordIndex = uint32_t(records.size());
    records.push_back(fog);
    fogChanged = false;
}

void RSP::recordLookAt() {
    auto& records = state.drawData().rspLookAts;
    lookAtRecordIndex = uint32_t(records.size());
    records.push_back(lookAt);
    lookAtChanged = false;
}

// Uses the viewport of the moment, so it gives the right place only while the vertex's own
// viewport is set. For x, 0.5 with a scale and centre of 160 gives 240. y is negated because it
// points up in clip space and down on the screen. A w of 0 gives infinities or NaN, which
// extendDrawnArea has to cope with.
float4 RSP::toScreen(const float4& clip) const {
    const auto& [scale, translate] = viewportStack.top();
    const float3 ndc = xyz(clip) / clip.w;
    return {ndc.x * scale.x + translate.x, -ndc.y * scale.y + translate.y, ndc.z * scale.z + translate.z, 0};
}

// Changing and testing single vertices

bool RSP::isRecorded(uint32_t slot) const {
    // The range is tested first, as slot numbers come straight from commands.
    return slot < VertexSlots && vertices[slot].index != VertexSlot::NotRecorded;
}

// Every list that has one entry per vertex must be named here. If one were left out, it would fall
// behind and later vertices would read their neighbours' values.
uint32_t RSP::duplicateVertex(uint32_t index) {
    WorkloadDrawData& drawData = state.drawData();
    const auto duplicate = [index](auto&... lists) { (lists.push_back(lists[index]), ...); };
    duplicate(drawData.positions, drawData.velocities, drawData.texCoords, drawData.colors, drawData.viewProjIndices,
              drawData.worldIndices, drawData.fogIndices, drawData.lightIndices, drawData.lightCounts,
              drawData.lookAtIndices, drawData.clipPositions, drawData.screenPositions);
    return drawData.vertexCount() - 1;
}

void RSP::modifyVertex(uint32_t slot, uint32_t attribute, uint32_t value) {
    WorkloadDrawData& drawData = state.drawData();
    if (!isRecorded(slot)) return;
    VertexSlot& vertex = vertices[slot];
    // Triangles refer to vertices by index, so changing one in use would also change what was
    // drawn before. The slot moves on to a copy, which later changes can alter in place until it
    // is drawn.
    if (vertex.used) {
        vertex.index = duplicateVertex(vertex.index);
        vertex.used = false;
    }

    const uint32_t index = vertex.index;
    const float high = int16_t(value >> 16), low = int16_t(value);
    const auto record = [&](VertexModification::Kind kind) {
        // The kind takes the low two bits and the vertex index the rest: vertex 5 starts at 20.
        drawData.positionModifiers.push_back({index * 4 + kind, value});
    };
    enum { Color = 16, TexCoord = 20, ScreenXY = 24, ScreenZ = 28 };
    switch (attribute) {
    case Color:
        drawData.colors[index] = colorOf(value);
        // The new colour is final, so fog and lighting, which would change it again, are turned
        // off for this vertex.
        drawData.fogIndices[index] = drawData.lightIndices[index] = drawData.lightCounts[index] = 0;
        break;
    case TexCoord:
        // In 1/32 texels and without the texture scale: 64 is texel 2.
        drawData.texCoords[index] = {high / 32, low / 32};
        // Otherwise generated coordinates would replace the ones just given.
        drawData.lookAtIndices[index] = 0;
        break;
    case ScreenXY:
        // The value is recorded for the shaders as it came, while the copy on the CPU side serves
        // the drawn area and depth decisions. 642 is 160.5 pixels.
        record(VertexModification::ScreenXY);
        drawData.screenPositions[index].x = high / 4;
        drawData.screenPositions[index].y = low / 4;
        break;
    case ScreenZ:
        record(VertexModification::ScreenZ);
        drawData.screenPositions[index].z = float(value) * 0x1p-16f;
        break;
    }
}

void RSP::branchZ(uint32_t address, uint32_t slot, uint32_t depth, Cursor& cursor) {
    const auto isNear = [&] {
        const float z = state.drawData().screenPositions[vertices[slot].index].z * 1024;
        return !(float(depth) * 0x1p-16f <= z);
    };
    if (alwaysBranches() || (isRecorded(slot) && isNear())) branchTo(state, cursor, address);
}

void RSP::branchW(uint32_t address, uint32_t slot, uint32_t w, Cursor& cursor) {
    // A w equal to the command's doesn't branch, while a NaN does.
    const auto isNear = [&] { return !(state.drawData().clipPositions[vertices[slot].index].w >= float(w)); };
    if (alwaysBranches() || (isRecorded(slot) && isNear())) branchTo(state, cursor, address);
}

// When true, the callers don't look at the vertex at all, so even a slot that was never loaded
// branches.
bool RSP::alwaysBranches() const { return forceBranch || state.core.enhancementConfig->forceBranch; }

// Marks the start of the test with a triangle that has no area, all three corners being the
// vertex. It thus takes the usual way through drawIndexedTri and keeps its order among the real
// triangles. The change bit is set on both sides, since the mode differs from what is drawn before
// and after.
void RSP::vertexTestZ(uint32_t slot) {
    if (!isRecorded(slot)) return;
    vertexTestZMode = VertexTestZMode::Begin;
    // The workload's index is kept, not the slot, which may be loaded with something else before
    // the test ends.
    vertexTestZIndex = vertices[slot].index;
    state.setChangeBit(Change::VertexTestZ);
    drawIndexedTri(slot, slot, slot);
    vertexTestZMode = VertexTestZMode::None;
    state.setChangeBit(Change::VertexTestZ);
}

void RSP::endVertexTestZ() {
    vertexTestZMode = VertexTestZMode::End;
    state.setChangeBit(Change::VertexTestZ);
    // If no test has begun, the index is NotRecorded, which lies beyond all vertices, so
    // drawIndexedTri returns without drawing.
    drawIndexedTri(vertexTestZIndex, vertexTestZIndex, vertexTestZIndex, true);
    vertexTestZMode = VertexTestZMode::None;
    state.setChangeBit(Change::VertexTestZ);
}

// Triangles

void RSP::drawIndexedTri(uint32_t a, uint32_t b, uint32_t c, bool rawIndices) {
    WorkloadDrawData& drawData = state.drawData();
    const uint32_t culling = geometryMode() & cullBothMask;
    // Both faces culled leaves nothing to draw, so no state is touched either.
    if (culling == cullBothMask) return;

    std::array<uint32_t, 3> triangle = {a, b, c};
    if (culling == cullFrontValue) std::swap(triangle[0], triangle[2]); // only back faces are ever culled
    for (uint32_t& vertex : triangle) {
        // If a later corner is bad, earlier slots stay marked as used, which costs no more than a
        // needless copy in modifyVertex. Raw indices are only checked against the vertex count.
        if (rawIndices ? vertex >= drawData.vertexCount() : !isRecorded(vertex)) return;
        if (rawIndices) continue;
        vertices[vertex].used = true;
        vertex = vertices[vertex].index;
    }

    // Comes before the projection is checked, because that check asks the current pair.
    state.rdp.checkFramebufferPair();
    // The state may have moved on since the vertices were loaded, as when another pair has begun,
    // so the projection is added again if it isn't the pair's last.
    if (!state.currentPair().isLastProjection(viewProjIndex, currentProjectionType())) {
        state.flushDrawCall();
        addProjection();
    }

    DrawCall& drawCall = state.drawCall;
    // Texture settings are compared only now, so setting and restoring them between two triangles
    // doesn't split the draw call.
    if (drawCall.textureOn != textureOn || drawCall.textureTile != textureTile ||
        drawCall.textureLevels != textureLevels) {
        drawCall.textureOn = textureOn;
        drawCall.textureTile = textureTile;
        drawCall.textureLevels = textureLevels;
        state.setChangeBit(Change::Texture);
    }
    // Must happen before the triangle is added, so that it goes into a draw call with the current
    // state.
    if (state.hasChanges()) state.applyChanges();

    float2 least = drawData.texCoords[triangle[0]], greatest = least;
    for (const uint32_t vertex : triangle) {
        const float2 texCoord = drawData.texCoords[vertex];
        least = {std::min(least.x, texCoord.x), std::min(least.y, texCoord.y)};
        greatest = {std::max(greatest.x, texCoord.x), std::max(greatest.y, texCoord.y)};
        drawData.faceIndices.push_back(vertex);
        // The least and greatest world index tell which transforms the draw call depends on,
        // without going through its vertices again.
        drawCall.minWorldIndex = std::min(drawCall.minWorldIndex, drawData.worldIndices[vertex]);
        drawCall.maxWorldIndex = std::max(drawCall.maxWorldIndex, drawData.worldIndices[vertex]);
    }
    state.rdp.extendTileSampleBounds(least, greatest);
    extendDrawnArea(triangle);
    ++drawCall.triangleCount;
}

// Widens the pair's record of what has been drawn to in its colour and depth images. It works from
// the screen positions on the CPU side, so those have to be up to date whenever a vertex is moved.
void RSP::extendDrawnArea(const std::array<uint32_t, 3>& triangle) {
    const auto& positions = state.drawData().screenPositions;
    const float4 &p0 = positions[triangle[0]], &p1 = positions[triangle[1]], &p2 = positions[triangle[2]];
    // Twice the signed area, y pointing down. The corners (0,0), (0,10), (10,0) give 100 and are
    // seen; in the opposite order they give -100 and are culled. No area at all counts as visible.
    const bool isVisible =
        !(geometryMode() & cullBothMask) || (p1.y - p0.y) * (p2.x - p0.x) - (p2.y - p0.y) * (p1.x - p0.x) >= 0;
    const FixedRect& scissor = state.rdp.scissorStack.top().rect;
    if (!isVisible || scissor.isNull()) return;

    FramebufferPair& pair = state.currentPair();
    // Merged before the bounds are known, so the scissor counts even if the triangle turns out to
    // lie outside it.
    pair.scissorUnion.merge(scissor);
    // A vertex right at the eye is nowhere on the screen, which counts as 0.
    const auto onScreen = [](const float4& p) { return float2{p.x == p.x ? p.x : 0, p.y == p.y ? p.y : 0}; };
    const float2 a = onScreen(p0), b = onScreen(p1), c = onScreen(p2);
    // In quarter pixels, with the far edges rounded up to whole pixels: from 10.3 to 20.1 becomes
    // 41 to 84.
    FixedRect bounds = {truncateToInt(std::min({a.x, b.x, c.x}) * 4), truncateToInt(std::min({a.y, b.y, c.y}) * 4),
                        truncateToInt(std::ceil(std::max({a.x, b.x, c.x})) * 4),
                        truncateToInt(std::ceil(std::max({a.y, b.y, c.y})) * 4)};

    // On a wider screen, what lies beside the console's picture is seen too, so something of the image is drawn.
    if (state.core.userConfig->aspectRatio != AspectRatioMode::Original) {
        if (bounds.left >= scissor.right) {
            bounds.right = scissor.right;
            // A strip one pixel wide at the scissor's edge stands for the triangle, or less if the
            // scissor is narrower. Its height is kept, so a triangle above or below the picture
            // still drops out.
            bounds.left = std::max(scissor.left, scissor.right - 4);
        } else if (scissor.left >= bounds.right) {
            bounds.left = scissor.left;
            bounds.right = std::min(scissor.right, scissor.left + 4);
        }
    }
    bounds = bounds.intersection(scissor);
    if (bounds.isNull()) return;
    pair.drawnColorRect.merge(bounds);
    // Without depth writes the depth image stays as it was, so its rectangle must not grow.
    if (otherModeStack.top().low & OtherModeL::DepthUpdate) pair.drawnDepthRect.merge(bounds);
}

// Lines

/// The part of a line, from 0 at `a` to 1 at `b`, that is in front of the viewer and not far outside the picture.
static std::pair<float, float> clipLine(const float4& a, const float4& b) {
    // The guard band lets a line reach 4 times as far as the picture, so ends just outside aren't
    // cut. The least w keeps the later division away from 0.
    constexpr float guardBand = 4, leastW = 1e-5f;
    // How far a point is inside each of six planes; negative is outside. The first is the near
    // plane, then w, then left, right, top and bottom of the guard band.
    const auto distances = [](const float4& p) {
        return std::array{p.z + p.w,
                          p.w - leastW,
                          guardBand * p.w - p.x,
                          guardBand * p.w + p.x,
                          guardBand * p.w - p.y,
                          guardBand * p.w + p.y};
    };
    const auto fromA = distances(a), fromB = distances(b);
    float start = 0, end = 1;
    for (size_t i = 0; i < fromA.size(); ++i) {
        // Negated, so that a NaN counts as outside.
        const bool aIsOutside = !(fromA[i] >= 0), bIsOutside = !(fromB[i] >= 0);
        // No part of the line is inside this plane. The range {1, 0} is empty, which the caller
        // sees by its start not lying before its end.
        if (aIsOutside && bIsOutside) return {1, 0};
        // Where the distance passes through 0: from -1 at `a` to 3 at `b`, that is -1 / -4 = 0.25.
        // Equal distances would divide by 0, but then both ends are on the same side and t isn't
        // used.
        const float t = fromA[i] / (fromA[i] - fromB[i]);
        if (aIsOutside) start = std::max(start, t);
        else if (bIsOutside) end = std::min(end, t);
    }
    return {start, end};
}

uint32_t RSP::interpolateVertex(uint32_t a, uint32_t b, float t, uint32_t end) {
    WorkloadDrawData& drawData = state.drawData();
    // The copy brings the indices and the velocity of `end`; everything that can be blended is
    // overwritten below.
    const uint32_t result = duplicateVertex(end);
    const auto blend = [t](auto from, auto to) { return std::lround(lerp(float(from), float(to), t)); };

    const VertexPosition pa = drawData.positions[a], pb = drawData.positions[b];
    drawData.positions[result] = {int16_t(blend(pa.x, pb.x)), int16_t(blend(pa.y, pb.y)), int16_t(blend(pa.z, pb.z))};

    const VertexColor ca = drawData.colors[a], cb = drawData.colors[b];
    // With lighting the colour holds a signed normal. Halfway between 250 and 10 is then 2, as 250
    // means -6, while for a colour it is 130. Alpha is never part of the normal.
    const bool hasNormals = geometryMode() & GeometryMode::Lighting;
    const auto blendColor = [&](uint8_t from, uint8_t to) {
        return uint8_t(hasNormals ? blend(int8_t(from), int8_t(to)) : blend(from, to));
    };
    drawData.colors[result] = {blendColor(ca.r, cb.r), blendColor(ca.g, cb.g), blendColor(ca.b, cb.b),
                               uint8_t(blend(ca.a, cb.a))};

    drawData.texCoords[result] = lerp(drawData.texCoords[a], drawData.texCoords[b], t);
    // Clip positions change evenly along the line, screen positions don't because of the division
    // by w. So the former are blended and the latter computed from the result.
    drawData.clipPositions[result] = lerp(drawData.clipPositions[a], drawData.clipPositions[b], t);
    drawData.screenPositions[result] = toScreen(drawData.clipPositions[result]);
    return result;
}

// Draws a line as two triangles. It is clipped first, since an end behind the viewer has no place
// on the screen, then widened to a quadrangle there. Each corner becomes a vertex of its own with
// an offset from its end of the line.
void RSP::drawIndexedLine(uint32_t slotA, uint32_t slotB, uint32_t slotFlat, uint8_t width) {
    WorkloadDrawData& drawData = state.drawData();
    for (const uint32_t slot : {slotA, slotB, slotFlat})
        if (!isRecorded(slot)) return;
    // The slots' vertices are marked although the triangles use copies, so a later modifyVertex
    // leaves them alone.
    for (const uint32_t slot : {slotA, slotB, slotFlat}) vertices[slot].used = true;
    const uint32_t a = vertices[slotA].index, b = vertices[slotB].index, flat = vertices[slotFlat].index;

    const auto [start, end] = clipLine(drawData.clipPositions[a], drawData.clipPositions[b]);
    // Also catches ranges that are empty only because different planes cut the two ends, and those
    // with a NaN.
    if (!(start < end)) return;
    // An end that wasn't cut keeps its vertex, so nothing is added for lines wholly in view.
    const uint32_t ends[2] = {start != 0 ? interpolateVertex(a, b, start, a) : a,
                              end != 1 ? interpolateVertex(a, b, end, b) : b};

    struct Point {
        int64_t x, y; // quarter pixels
    };
    const auto pointOf = [&](uint32_t vertex) {
        const float4& position = drawData.screenPositions[vertex];
        return Point{truncateToInt(std::round(position.x * 4)), truncateToInt(std::round(position.y * 4))};
    };
    const Point points[2] = {pointOf(ends[0]), pointOf(ends[1])};
    // With equal heights the first end is the top, so dy below is never negative.
    const int topEnd = points[0].y <= points[1].y ? 0 : 1;
    const Point top = points[topEnd], bottom = points[1 - topEnd];

    // A quadrangle as wide as the line, upright or lying by the line's direction. The console can't tell a slope this
    // flat from none.
    constexpr int64_t flattestSlope = 1878;
    // The width is signed and in quarter pixels, on either side of the line. Width 0 gives 3, so
    // the line is 6 quarters or 1.5 pixels across.
    const int64_t dx = bottom.x - top.x, dy = bottom.y - top.y, half = int8_t(width) + 3;
    Point corners[4];
    // Flat lines are widened up and down, steep ones to the left and right, so the quadrangle
    // never gets thin.
    if (dy < std::abs(dx)) {
        // With dx = 2000 and dy = 1 the slope is 2000, so the line is drawn level at the height of
        // its top.
        const bool isLevel = dy == 0 || std::abs(std::floor(double(dx) / double(dy))) >= flattestSlope;
        const int64_t bottomY = isLevel ? top.y : bottom.y;
        corners[0] = {top.x, top.y - half};
        corners[1] = {top.x, top.y + half};
        corners[2] = {bottom.x, bottomY + half};
        corners[3] = {bottom.x, bottomY - half};
    } else {
        corners[0] = {top.x - half, top.y};
        corners[1] = {top.x + half, top.y};
        corners[2] = {bottom.x + half, bottom.y};
        corners[3] = {bottom.x - half, bottom.y};
    }

    uint32_t c[4];
    for (int i = 0; i < 4; ++i) {
        const bool isTop = i < 2;
        const Point from = isTop ? top : bottom;
        const auto offset = [](int64_t to, int64_t from) {
            // The two offsets share one 32-bit word, so each is limited to a signed half rather
            // than left to wrap.
            return uint16_t(std::clamp<int64_t>(to - from, INT16_MIN, INT16_MAX));
        };
        // Each corner takes colour, texture coordinates and depth from its end. It needs a vertex
        // of its own, as the offset applies to all of a vertex.
        c[i] = duplicateVertex(ends[isTop ? topEnd : 1 - topEnd]);
        // x is in the upper half: 3 quarters to the left is 0xFFFD0000.
        drawData.positionModifiers.push_back(
            {c[i] * 4 + VertexModification::OffsetXY,
             uint32_t(offset(corners[i].x, from.x)) << 16 | offset(corners[i].y, from.y)});
        // The shaders apply the offset themselves; this copy is what culling and the drawn area go
        // by.
        drawData.screenPositions[c[i]].x = float(corners[i].x) / 4;
        drawData.screenPositions[c[i]].y = float(corners[i].y) / 4;
    }

    // The two triangles start at the first end of the line, whose colour flat shading uses.
    if (topEnd == 1) std::swap(c[0], c[2]), std::swap(c[1], c[3]);
    if (!(geometryMode() & smoothShadingFlag)) {
        const VertexColor color = drawData.colors[flat];
        // Taken after the last duplicateVertex, which may move the list and leave an earlier
        // reference dangling.
        VertexColor& first = drawData.colors[c[0]];
        // Alpha stays that of the line's own end. Fog and lights move along with the colour, as
        // they decide what becomes of it.
        first = {color.r, color.g, color.b, first.a};
        drawData.fogIndices[c[0]] = drawData.fogIndices[flat];
        drawData.lightIndices[c[0]] = drawData.lightIndices[flat];
        drawData.lightCounts[c[0]] = drawData.lightCounts[flat];
    }

    // The corners' order on the screen depends on which way the line runs, so culling would drop
    // some lines and keep others. With the bits cleared, a line is drawn even where both faces are
    // culled.
    const uint32_t culling = geometryMode() & cullBothMask; // lines have no back
    if (culling) clearGeometryMode(culling);
    // Both triangles share the diagonal from c[0] to c[2], and both begin with c[0].
    drawIndexedTri(c[0], c[1], c[2], true);
    drawIndexedTri(c[0], c[2], c[3], true);
    // Just the bits that were cleared are set again, so the mode is as it was before the line.
    if (culling) setGeometryMode(culling);
}

} // namespace Ulvo

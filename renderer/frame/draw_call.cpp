/*
 * Builds up the tree of framebuffer pairs, projections and draw calls while a display list is
 * recorded. A pair is reset, gets a projection, and then passes each draw call to its last
 * projection while it keeps counts and flags over all of them. The queries at the end read these
 * sums to judge what the pair amounts to.
 */
#include "renderer/frame/draw_call.hpp"

#include <algorithm>

namespace Ulvo {

void Projection::reset() {
    type = ProjectionType::None;
    transformIndex = 0;
    // Clearing keeps the vector's storage, so a reused projection needn't allocate again.
    drawCalls.clear();
    scissorUnion.makeNull();
}

void Projection::addDrawCall(const DrawCall& drawCall) {
    drawCalls.push_back(drawCall);
    // Draw calls with a null scissor are still recorded, but leave the union as it was.
    if (!drawCall.scissor.isNull()) scissorUnion.merge(drawCall.scissor);
}

void FramebufferPair::reset() {
    colorStatus = depthStatus = 0;
    fillsNextDepth = false;
    taskValue = 0;
    displayListCount = 0;
    projections.clear();
    drawCallCount = 0;
    usesDepthCompare = usesDepthUpdate = hasDrawnImage = false;
    // Both start true and hold until something disproves them; for fillOnly, addDrawCall() does
    // that.
    fillOnly = isOnScreen = true;
    framebufferIds.clear();
    framebufferOperations.clear();
    followingOperations.clear();
    ditherCounts.fill(0);
    scissorUnion.makeNull();
    drawnColorRect.makeNull();
    drawnDepthRect.makeNull();
    endReason = EndReason::None;
}

// A pair without draw calls still counts as long as it has framebuffer operations to carry out.
bool FramebufferPair::isEmpty() const {
    return drawCallCount == 0 && framebufferOperations.empty() && followingOperations.empty();
}

// The reference from add() is used up at once, since a later add() can move the elements.
uint32_t FramebufferPair::addProjection(uint32_t transformIndex, ProjectionType type) {
    Projection& projection = projections.add();
    projection.transformIndex = transformIndex;
    projection.type = type;
    return uint32_t(projections.size() - 1);
}

// Only the last projection is compared: after A, B a draw under A doesn't match, and joining the
// first A would put it before B's draws.
bool FramebufferPair::isLastProjection(uint32_t transformIndex, ProjectionType type) const {
    return !projections.empty() && projections.back().transformIndex == transformIndex &&
           projections.back().type == type;
}

// Needs a projection added since the last reset, because back() of an empty list is out of bounds.
// The pair's own scissorUnion and drawn areas aren't updated here.
void FramebufferPair::addDrawCall(const DrawCall& drawCall) {
    const uint32_t omL = drawCall.otherModeL(), omH = drawCall.otherModeH();
    Projection& projection = projections.back();
    projection.addDrawCall(drawCall);
    usesDepthCompare |= (omL & OtherModeL::DepthCompare) != 0;
    usesDepthUpdate |= (omL & OtherModeL::DepthUpdate) != 0;
    // One draw call that isn't a fill rectangle makes this false until the next reset.
    fillOnly &= projection.type == ProjectionType::Rectangle && cycleType(omH) == CycleType::Fill;
    ++drawCallCount;
    ++ditherCounts[ditherMode(omH)];
}

uint32_t FramebufferPair::usedWidth(const FixedRect& drawn) const {
    // Tests the pair's colour area, not the one passed in, so a depth area is judged by the colour
    // image's rows too.
    if (drawnColorRect.bottomPixel(true) > 1) return colorWidth;
    return uint32_t(std::clamp<int32_t>(drawn.rightPixel(true), 0, colorWidth));
}

bool FramebufferPair::passesBlendRectCheck() const {
    // With a single draw call, at most one projection below has any, and its front is that draw.
    // Pairs with none or several pass.
    if (drawCallCount != 1) return true;
    for (const Projection& projection : projections) {
        if (projection.type != ProjectionType::Rectangle || projection.drawCalls.empty()) continue;
        const DrawCall& drawCall = projection.drawCalls.front();
        // One matching blender cycle is enough to fail the check, so each cycle in use is looked
        // at.
        for (int cycle = 0; cycle < blenderCycles(drawCall.otherModeL(), drawCall.otherModeH()); ++cycle) {
            const BlenderInputs inputs = blenderInputs(drawCall.otherModeL(), cycle);
            if (inputs.a == BlenderInputs::ZeroA && inputs.m == BlenderInputs::BlendColor &&
                inputs.b == BlenderInputs::MemoryAlpha)
                return false;
        }
    }
    return true;
}

} // namespace Ulvo

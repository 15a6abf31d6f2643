/*
 * Pairs the world transforms, camera views and texture tiles of a new frame with those they go on
 * from in the frame before. match() keeps its last result as the previous frame and gathers
 * cameras, given ids and shape hashes for the new one. Worlds with given ids are paired first,
 * then cameras by likeness; draws of equal state under two paired cameras name the candidates for
 * the remaining worlds and for tiles. Taken flags keep two worlds or two tiles from going on from
 * the same one, while several views may share one.
 */
#include "renderer/frame/frame_matcher.hpp"

#include <algorithm>
#include <compare>
#include <set>
#include <tuple>

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace Ulvo {

// Depth addresses count just when both pairs use depth, so a pair that draws without depth still
// matches one that draws into the same color image with it.
static bool drawSameImages(const FramebufferPair& a, const FramebufferPair& b) {
    if (&a == &b) return true;
    const auto usesDepth = [](const FramebufferPair& pair) { return pair.usesDepthCompare || pair.usesDepthUpdate; };
    if (usesDepth(a) && usesDepth(b) && a.depthAddress != b.depthAddress) return false;
    return a.colorAddress == b.colorAddress && a.colorFmt == b.colorFmt && a.colorSiz == b.colorSiz &&
           a.colorWidth == b.colorWidth;
}

static std::vector<Camera> findCameras(const MatchedFrame& frame) {
    constexpr float tolerance = 1e-6f;
    std::vector<Camera> cameras;
    for (const FramebufferPair& pair : frame.drawData->framebufferPairs)
        for (const Projection& projection : pair.projections) {
            if (!projection.usesFaceIndices()) continue;
            const auto isSame = [&](const Camera& camera) {
                // Each projection is held against the camera's first one, not its latest, so many
                // tiny differences can't add up to a drift beyond the tolerance.
                const Projection& first = *camera.projections.front();
                return camera.type == projection.type && drawSameImages(*camera.pair, pair) &&
                       matrixAbsDifference(frame.view(first), frame.view(projection)) <= tolerance &&
                       matrixAbsDifference(frame.projection(first), frame.projection(projection)) <= tolerance;
            };
            const auto known = std::ranges::find_if(cameras, isSame);
            if (known != cameras.end()) known->projections.push_back(&projection);
            else cameras.push_back({projection.type, {&projection}, &pair});
        }
    return cameras;
}

static std::map<uint32_t, uint32_t> findGivenIds(const MatchedFrame& frame) {
    std::map<uint32_t, uint32_t> worlds;
    for (uint32_t i = 0; i < frame.drawData->worldTransforms.size(); ++i) {
        const TransformGroup& group = frame.worldGroup(i);
        // Where two transforms carry one id, emplace keeps the first: id 7 on transforms 5 and 9
        // maps to 5. Transform 9 then stays unmatched, as ids of order 0 are not told apart by
        // draws either.
        if (group.id != TransformGroup::NeverMatched && group.id != TransformGroup::Automatic && group.order == 0)
            worlds.emplace(group.id, i);
    }
    return worlds;
}

static std::span<const VertexPosition> verticesOf(const WorkloadDrawData& data, uint32_t world) {
    const size_t first = data.worldFirstVertices[world];
    // The vertices of a world end where the next world's begin. With first vertices {0, 8, 8} and
    // 20 in all, the worlds have 8, 0 and 12.
    const size_t end =
        world + 1 < data.worldFirstVertices.size() ? data.worldFirstVertices[world + 1] : data.vertexCount();
    return std::span(data.positions).subspan(first, end - first);
}

static std::vector<uint64_t> hashShapes(const WorkloadDrawData& data) {
    std::vector<uint64_t> shapes;
    for (uint32_t i = 0; i < data.worldTransforms.size(); ++i) {
        // Just the positions are hashed, so a model that moves through its world transform alone
        // keeps its hash. Worlds without vertices all hash alike.
        const auto bytes = std::as_bytes(verticesOf(data, i));
        shapes.push_back(XXH3_64bits(bytes.data(), bytes.size()));
    }
    return shapes;
}

void FrameMatcher::match(WorkloadDrawData& drawData) {
    previous = std::exchange(current, {.drawData = &drawData});
    current.cameras = findCameras(current);
    current.worldsById = findGivenIds(current);
    current.shapes = hashShapes(drawData);
    current.views.resize(drawData.viewTransforms.size());
    current.worlds.resize(drawData.worldTransforms.size());
    current.tiles.resize(drawData.rdpTiles.size());
    if (!previous.drawData) return;

    worldTaken.assign(previous.worlds.size(), false);
    tileTaken.assign(previous.tiles.size(), false);
    // Given ids go first because the later matching by draws skips worlds that have a predecessor
    // or are taken. Both maps hold an id once, so no world is taken twice here.
    for (const auto& [id, index] : current.worldsById)
        if (const auto before = previous.worldsById.find(id); before != previous.worldsById.end())
            matchWorld(index, before->second);

    // Every camera goes on from the one that is most like it, first of all from one that shared its part of the screen:
    // players who stand together see the same.
    const auto place = [](const MatchedFrame& frame, const Projection& projection) {
        return frame.drawData->rspViewports[projection.transformIndex];
    };
    // Tuples sort by their first member, and false comes before true: a camera in the same
    // viewport with a difference of 5 beats one elsewhere with 0.1.
    std::vector<std::tuple<bool, float, uint32_t, uint32_t>> pairs;
    for (uint32_t i = 0; i < current.cameras.size(); ++i)
        for (uint32_t j = 0; j < previous.cameras.size(); ++j) {
            const Camera &camera = current.cameras[i], &before = previous.cameras[j];
            if (camera.type != before.type) continue;
            const Projection &a = *camera.projections.front(), &b = *before.projections.front();
            const float difference = matrixAbsDifference(current.view(a), previous.view(b)) +
                                     matrixAbsDifference(current.projection(a), previous.projection(b));
            // NaN has no place in an order and would break the sort.
            if (std::isfinite(difference))
                pairs.emplace_back(!(place(current, a) == place(previous, b)), difference, i, j);
        }
    std::ranges::sort(pairs);
    std::vector<bool> matched(current.cameras.size()), taken(previous.cameras.size());
    for (const auto& [isElsewhere, difference, i, j] : pairs) {
        // The best pair left wins and uses up both cameras. A new camera that finds none left
        // never gets to matchCameras(), so its views stay unmatched.
        if (matched[i] || taken[j]) continue;
        matched[i] = taken[j] = true;
        matchCameras(current.cameras[i], previous.cameras[j]);
    }
}

// Nothing is checked here: callers make sure that neither world is matched yet. The movement of
// the earlier match is handed on with both transforms.
void FrameMatcher::matchWorld(uint32_t index, uint32_t before) {
    WorkloadDrawData& data = *current.drawData;
    const WorkloadDrawData& dataBefore = *previous.drawData;
    const TransformGroup& group = current.worldGroup(index);
    current.worlds[index] = {before, dataBefore.worldTransforms[before], data.worldTransforms[index], group,
                             previous.worlds[before].movement};
    worldTaken[before] = true;
    if (group.vertex == 0) return;

    // The model itself may have changed its shape.
    const auto now = verticesOf(data, index), then = verticesOf(dataBefore, before);
    // Vertices are paired by their place in the list, which needs equal counts. Equal hashes mean
    // that none moved, and the velocities are left alone.
    if (now.size() != then.size() || current.shapes[index] == previous.shapes[before]) return;
    const auto difference = [](const VertexPosition& a, const VertexPosition& b) {
        return VertexPosition{int16_t(a.x - b.x), int16_t(a.y - b.y), int16_t(a.z - b.z)};
    };
    std::ranges::transform(now, then, data.velocities.begin() + data.worldFirstVertices[index], difference);
    current.movesVertices = true;
}

/// Whether what was in the middle of the picture, some way into it, has left it at once, or is seen from another side.
static bool isCut(const float4x4& viewProjBefore, const float4x4& viewProj) {
    // About the cosine of 30 degrees.
    constexpr float cosineOfWidestTurn = 0.87f;
    const auto direction = [](const float4x4& m) { return float3{m[0].w, m[1].w, m[2].w}; }; // none when it is flat
    const float3 before = direction(viewProjBefore), after = direction(viewProj);
    // Lengths are multiplied rather than divided by, so a flat projection with its zero direction
    // gives 0 < 0, which is no cut, and goes on to the test below.
    if (dot(before, after) < cosineOfWidestTurn * length(before) * length(after)) return true;
    // The center of the old picture, at depth 0.95, is taken back into the world and then seen
    // through the new camera.
    const float4 middle = float4{0, 0, 0.95f, 1} * inverse(viewProjBefore);
    const float4 now = middle / middle.w * viewProj;
    // Written as a negation so that NaN from a matrix without an inverse counts as a cut. A point
    // behind the camera, with its negative w, does so too.
    return !(std::abs(now.x) <= now.w && std::abs(now.y) <= now.w);
}

void FrameMatcher::matchViews(const Camera& camera, const Camera& before) {
    for (const Projection* projection : camera.projections) {
        const uint32_t index = projection->transformIndex;
        TransformInterpolation& view = current.views[index];
        TransformGroup group = current.viewGroup(index);
        if (view.previousIndex || group.id == TransformGroup::NeverMatched) continue;

        const Projection* source = before.projections.front();
        if (group.id == TransformGroup::Automatic) {
            // Left without a predecessor, the view has nothing to be blended with across a cut.
            // Views with given ids skip this test.
            if (isCut(previous.viewProj(*source), current.viewProj(*projection))) continue;
            group = {.decompose = 0, .position = 1, .rotation = 1, .scale = 1, .skew = 1, .perspective = 0};
        } else {
            const auto hasSameId = [&](const Projection* p) {
                return previous.viewGroup(p->transformIndex).id == group.id;
            };
            const auto found = std::ranges::find_if(before.projections, hasSameId);
            // A given id that the earlier camera lacks doesn't fall back to that camera's first
            // projection.
            if (found == before.projections.end()) continue;
            source = *found;
        }
        const uint32_t indexBefore = source->transformIndex;
        view = {indexBefore, previous.view(*source), current.view(*projection), group,
                previous.views[indexBefore].movement};
    }
}

namespace {

/// Draws that are alike in all of this may be of the same thing.
struct DrawState {
    uint64_t combine, otherMode;
    uint32_t geometryMode, triangleCount, groupIds;

    auto operator<=>(const DrawState&) const = default;
};

using Model = std::pair<uint32_t, uint32_t>; // its first and its last world transform

struct AlikeDraws {
    std::set<Model> models; // each may take many calls
    std::vector<const DrawCall*> textured;
};

// Ids of order 0 are left out, as match() deals with them through worldsById.
bool isToldApartByDraws(const TransformGroup& group) {
    return group.id == TransformGroup::Automatic || (group.id != TransformGroup::NeverMatched && group.order == 1);
}

std::map<DrawState, AlikeDraws> findDraws(const MatchedFrame& frame, const Camera& camera) {
    std::map<DrawState, AlikeDraws> draws;
    for (const Projection* projection : camera.projections)
        for (const DrawCall& call : projection->drawCalls) {
            if (!call.interpolationEnabled) continue;
            bool matchesWorlds = false, matchesTiles = false;
            uint32_t ids = 0;
            for (uint32_t i = call.minWorldIndex; i <= call.maxWorldIndex; ++i) {
                const TransformGroup& group = frame.worldGroup(i);
                // The mix depends on the order: ids 2 and 3 give 2 * 33 ^ 3 = 65, while 3 and 2
                // give 97.
                ids = ids * 33 ^ group.id;
                matchesWorlds |= isToldApartByDraws(group);
                matchesTiles |= group.tile != 0;
            }
            AlikeDraws& alike = draws[{call.combine, call.otherMode, call.geometryMode, call.triangleCount, ids}];
            if (matchesWorlds) alike.models.emplace(call.minWorldIndex, call.maxWorldIndex);
            if (matchesTiles) alike.textured.push_back(&call);
        }
    return draws;
}

float3 onScreen(const float4x4& world, const float4x4& viewProj) {
    const float4 position = world[3] * viewProj;
    // With w near 0 the division would throw the point far out, so it stays undivided.
    return xyz(std::abs(position.w) >= 1e-6f ? position / position.w : position);
}

/// How far a transform is from where the other one was going, in place, direction and on the screen; nothing when one
/// is the other's mirror image.
std::optional<float> worldDistance(const float4x4& now, const float4x4& viewProj, const float4x4& before,
                                   const float4x4& viewProjBefore, float4 movement) {
    // The sign of this determinant flips when one axis is mirrored. A flat transform has volume 0
    // and so passes the test below.
    const auto volume = [](const float4x4& m) { return dot(xyz(m[0]), cross(xyz(m[1]), xyz(m[2]))); };
    if (volume(now) * volume(before) < 0) return std::nullopt;
    // With the old place at x = 10 and a movement of 2, a transform that is now at 12 has distance
    // 0.
    const float place = length(xyz(now[3] - before[3] - movement));
    const float screen = length(onScreen(now, viewProj) - onScreen(before, viewProjBefore));
    float direction = 0;
    for (int i = 0; i < 3; ++i) {
        const float3 a = xyz(now[i]), b = xyz(before[i]);
        // An axis adds 0 when it kept its direction and 2 when it turned around. One of length 0
        // gives NaN, and the sum below then leaves out the whole direction part.
        direction += 1 - dot(a, b) / (length(a) * length(b));
    }
    float sum = 0;
    for (const float part : {place, direction, screen})
        if (std::isfinite(part)) sum += part;
    return sum;
}

} // namespace

void FrameMatcher::matchCameras(const Camera& camera, const Camera& before) {
    matchViews(camera, before);

    const auto draws = findDraws(current, camera), drawsBefore = findDraws(previous, before);
    std::vector<std::pair<uint32_t, uint32_t>> worlds; // now and then, which may be of the same thing
    const auto addWorlds = [&](const Model& now, const Model& then) {
        // Transforms of two models are paired in order, 4 to 6 with 10 to 12 as (4, 10), (5, 11)
        // and (6, 12), which needs equal counts.
        if (now.second - now.first != then.second - then.first) return;
        for (uint32_t i = now.first, j = then.first; i <= now.second; ++i, ++j) {
            const TransformGroup& group = current.worldGroup(i);
            if (group.id == previous.worldGroup(j).id && isToldApartByDraws(group) &&
                verticesOf(*current.drawData, i).size() == verticesOf(*previous.drawData, j).size())
                worlds.emplace_back(i, j);
        }
    };
    for (const auto& [state, now] : draws) {
        const auto then = drawsBefore.find(state);
        if (then == drawsBefore.end()) continue;
        for (const Model& model : now.models)
            for (const Model& modelBefore : then->second.models) addWorlds(model, modelBefore);
        // Tiles have no distance to sort by. Calls are tried in drawing order, and matchTile()
        // keeps the first pair that fits.
        for (const DrawCall* a : now.textured)
            for (const DrawCall* b : then->second.textured)
                for (uint32_t i = 0; i < a->rdpTileCount && a->rdpTileCount == b->rdpTileCount; ++i)
                    matchTile(a->rdpTileIndex + i, b->rdpTileIndex + i);
    }

    const float4x4 &viewProj = current.viewProj(*camera.projections.front()),
                   &viewProjBefore = previous.viewProj(*before.projections.front());
    // Another part of a figure may have as many triangles, and would tear it. So what kept its shape comes first.
    for (const bool keepsShape : {true, false}) {
        std::vector<std::tuple<float, uint32_t, uint32_t>> nearest;
        for (const auto& [i, j] : worlds) {
            if (current.worlds[i].previousIndex || worldTaken[j] ||
                (current.shapes[i] == previous.shapes[j]) != keepsShape)
                continue;
            const auto distance =
                worldDistance(current.drawData->worldTransforms[i], viewProj, previous.drawData->worldTransforms[j],
                              viewProjBefore, previous.worlds[j].movement);
            if (distance) nearest.emplace_back(*distance, i, j);
        }
        std::ranges::sort(nearest);
        // Checked again because each matchWorld() in this loop uses up two worlds that may also
        // stand in later, more distant entries.
        for (const auto& [distance, i, j] : nearest)
            if (!current.worlds[i].previousIndex && !worldTaken[j]) matchWorld(i, j);
    }
}

void FrameMatcher::matchTile(uint32_t index, uint32_t before) {
    TileInterpolation& tile = current.tiles[index];
    if (tile.valid || tileTaken[before]) return;
    const RDPTile &now = current.drawData->rdpTiles[index], &then = previous.drawData->rdpTiles[before];
    // The corners are left out of the identity, as they are what moves.
    const auto identity = [](const RDPTile& t) {
        return std::tie(t.fmt, t.siz, t.stride, t.masks, t.maskt, t.shifts, t.shiftt, t.cms, t.cmt);
    };
    if (current.drawData->drawCallTiles[index].textureReference !=
            previous.drawData->drawCallTiles[before].textureReference ||
        identity(now) != identity(then))
        return;

    const float4 corners = {now.uls, now.ult, now.lrs, now.lrt},
                 cornersBefore = {then.uls, then.ult, then.lrs, then.lrt};
    const float4 movement = corners - cornersBefore;
    // Starts from the last step, so that a side whose movement is too long keeps going at the
    // speed it had.
    tile.step = previous.tiles[before].step;
    for (int i = 0; i < 4; ++i) {
        // A larger step is one back to where the texture repeats.
        const float longest = 2 * float(i % 2 ? now.maskt : now.masks);
        // With a mask of 32, a movement under 64 counts. Left going 100, 104, then 0 ends with
        // -104, so the step stays 4. With a mask of 0 no movement is short enough.
        if (std::abs(movement[i]) < longest) tile.step[i] = movement[i];
    }
    // Taken from the new corners and not the old ones, so base plus step meets the tile even after
    // a wrap: 0 - 4 gives a base of -4.
    tile.base = corners - tile.step;
    tile.valid = tileTaken[before] = true;
    current.movesTiles |= !(tile.step == float4{});
}

} // namespace Ulvo

/*
 * Draws the debugger's controls and lists for a recorded frame, finds the draw calls under a
 * point, and writes the chosen views into the frame's record. Clicks in the popup, the warnings or
 * the lists meet in selected, which draw hands to the frame's details once and then clears.
 * Hovered parts gather in hovered: drawCallPopup empties it, draw adds to it, and applyTo turns it
 * into highlight colours. The calls therefore have to come in that order for each picture. Places
 * may outlive the frame that they were taken from, so they are checked against the current one
 * before use.
 */
#include "renderer/inspector/debugger.hpp"

#include "renderer/inspector/state_text.hpp"

#include <imgui.h>

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace Ulvo {

namespace {

// Red ends up in the highest byte and alpha in the lowest. Adding 0.5 rounds to the nearest step:
// {1, 0, 1, 0.5} becomes 0xFF00FF80, as 0.5 * 255 + 0.5 is 128. Parts outside 0 to 1 are clamped,
// so that none spills into its neighbour.
constexpr uint32_t pack(float4 color) {
    uint32_t packed = 0;
    for (const float part : {color.x, color.y, color.z, color.w})
        packed = packed << 8 | uint32_t(std::clamp(part, 0.0f, 1.0f) * 255 + 0.5f);
    return packed;
}

// Checks from the outside in, since each index is only meaningful once the one before it is known
// to exist.
bool contains(const WorkloadDrawData& frame, const CallIndices& place) {
    if (place.pair >= frame.framebufferPairs.size()) return false;
    const auto& projections = frame.framebufferPairs[place.pair].projections;
    return place.projection < projections.size() && place.call < projections[place.projection].drawCalls.size();
}

/// The depth at which a draw call covers the point, from 0 to 1.
std::optional<float> depthAt(const WorkloadDrawData& frame, const Projection& projection, const DrawCall& call,
                             float2 point) {
    if (projection.type == ProjectionType::Rectangle) {
        // Rectangles are kept in quarters of a pixel, so the point is scaled to match: 10.3
        // becomes 41. The left and top edges belong to the rectangle, the right and bottom ones
        // don't, so that a point on a shared edge hits one of two neighbours.
        const int32_t x = int32_t(std::lround(point.x * 4)), y = int32_t(std::lround(point.y * 4));
        const FixedRect& r = call.rect;
        if (x < r.left || x >= r.right || y < r.top || y >= r.bottom) return std::nullopt;
        // Rectangles get a depth from their place in the frame, later ones being nearer: of 4
        // calls, index 0 gives 1 and index 3 gives 0.25. The lower bound of 1 keeps an empty count
        // from dividing by zero.
        return 1 - float(call.callIndex) / float(std::max(frame.drawCallCount, 1u));
    }
    const auto corner = [&](uint32_t i) { // with its distance from the camera
        // Raw positions get a distance of 1, which leaves the sign test below a plain test for
        // being inside the triangle.
        if (!projection.usesFaceIndices()) return extend(xyz(frame.rawPositions[call.rawVertexStart + i]), 1);
        const uint32_t vertex = frame.faceIndices[call.faceIndexStart + i];
        return extend(xyz(frame.screenPositions[vertex]), frame.clipPositions[vertex].w);
    };
    // The first triangle that covers the point within the depth range decides, even if a later one
    // of the same call is nearer. The sign test is written as a negation so that weights that are
    // not numbers are rejected too.
    for (uint32_t i = 0; i < call.triangleCount * 3; i += 3) {
        const float4 a = corner(i), b = corner(i + 1), c = corner(i + 2);
        const float2 weights = barycentric2D(point, {a.x, a.y}, {b.x, b.y}, {c.x, c.y});
        // A corner behind the camera stands on the other side of the picture.
        if (!(weights.x * b.w >= 0 && weights.y * c.w >= 0 && (1 - weights.x - weights.y) * a.w >= 0)) continue;
        // The weights belong to b and c, and a takes the rest. With depths 0.2, 0.4 and 0.8 and
        // weights 0.5 and 0.25, this gives 0.2 + 0.1 + 0.15 = 0.45.
        const float depth = a.z + (b.z - a.z) * weights.x + (c.z - a.z) * weights.y;
        if (depth >= 0 && depth <= 1) return depth;
    }
    return std::nullopt;
}

} // namespace

void DebuggerInspector::select(CallIndices place, int32_t tile, int32_t load) {
    selected = place;
    selectedTile = tile;
    selectedLoad = load;
}

/// Selects the last call of which `has` is true.
template <class Has>
void DebuggerInspector::selectWhere(const WorkloadDrawData& frame, Has has, int32_t tile, int32_t load) {
    // Each match replaces the one before it. If there is none, an earlier selection stays.
    forEachCall(frame, [&](CallIndices place, const Projection&, const DrawCall& call) {
        if (has(call)) select(place, tile, load);
    });
}

std::vector<CallIndices> findDrawCalls(const WorkloadDrawData& frame, float2 point) {
    std::vector<std::pair<float, CallIndices>> hits;
    forEachCall(frame, [&](CallIndices place, const Projection& projection, const DrawCall& call) {
        // This tests whether there is a depth, not its value, so a hit at depth 0 counts.
        if (const auto depth = depthAt(frame, projection, call, point)) hits.emplace_back(*depth, place);
    });
    // Nearest first. The stable sort keeps calls of equal depth in the order in which they were
    // visited.
    std::ranges::stable_sort(hits, {}, &std::pair<float, CallIndices>::first);
    std::vector<CallIndices> calls;
    for (const auto& [depth, place] : hits) calls.push_back(place);
    return calls;
}

void DebuggerInspector::drawCallList(const WorkloadDrawData& frame, float2 point) {
    std::vector<CallIndices> found = findDrawCalls(frame, point);
    if (found.empty()) return;
    popupCalls = std::move(found);
    // The popup is opened later, by drawCallPopup, because ImGui derives its ID from the window
    // that is current at the time, and opening and beginning it must agree on that.
    popupRequested = true;
}

bool DebuggerInspector::drawCallPopup(const WorkloadDrawData& frame, FindWritingRoutines* writingRoutines) {
    // Highlights last for one picture: what is still under the mouse is added again here and in
    // draw.
    hovered.clear();
    if (std::exchange(popupRequested, false)) ImGui::OpenPopup("##popupCallindices");
    if (!ImGui::BeginPopup("##popupCallindices")) {
        popupCalls.clear();
        // A selection may still be waiting for draw from elsewhere, so a closed popup doesn't mean
        // false.
        return selected.has_value();
    }
    for (const CallIndices& place : popupCalls) {
        // The list was made from the frame that was clicked, and the current one may have fewer
        // pairs, projections or calls.
        if (!contains(frame, place)) continue;
        const Projection& projection = frame.framebufferPairs[place.pair].projections[place.projection];
        char label[96];
        std::snprintf(label, sizeof label, "Framebuffers #%u - %s #%u - Call #%u", place.pair,
                      projectionName(projection.type), place.projection, place.call);
        std::string text = label;
        // Routine names are appended in the order given: for A, B and C, the entry ends in " - A <
        // B < C". No more than the first five are shown.
        const auto routines = writingRoutines(projection.drawCalls[place.call].writer);
        constexpr size_t most = 5; // the outer ones draw the whole frame
        for (size_t i = 0; i < std::min(routines.size(), most); ++i)
            text += (i == 0 ? " - " : " < ") + routines[i].name;
        // ImGui takes the ID from what follows the ###. The routines in front of it may differ
        // from frame to frame without the entry losing its hover or click state, while the indices
        // keep entries apart.
        const bool isChosen = ImGui::Selectable((text + "###" + label).c_str()); // the game goes on meanwhile
        if (ImGui::IsItemHovered()) hovered.push_back(place);
        if (isChosen) select(place);
    }
    ImGui::EndPopup();
    return selected.has_value();
}

void DebuggerInspector::draw(FrameDetails& details, const VideoInterface& vi, bool& paused) {
    const WorkloadDrawData& frame = details.frame;
    ImGui::BeginChild("##debugger");
    if (ImGui::Button(paused ? "Resume (F4)" : "Pause (F4)")) paused = !paused;
    drawView(frame);
    drawStatistics(frame);

    // Checkbox returns true just in the picture in which it is toggled, so the camera takes its
    // start from the game's when switched on and isn't overwritten afterwards. Each pair offers
    // its first perspective projection, the last pair coming last.
    if (ImGui::Checkbox("Free Camera Enabled", &freeCamera.enabled) && freeCamera.enabled)
        for (const FramebufferPair& pair : frame.framebufferPairs) {
            const auto first = std::ranges::find(pair.projections, ProjectionType::Perspective, &Projection::type);
            if (first != pair.projections.end()) freeCamera.setFromProjection(frame, *first);
        }
    if (ImGui::CollapsingHeader("VI")) drawVideoInterface(vi);
    drawWarnings(frame);
    drawMarkers(details);
    drawRecords(frame);

    ImGui::NewLine();
    // Taken only now, after the warnings had their chance to select something, and before the
    // pairs are drawn, which is where it is to be revealed. The exchange clears it, so that the
    // user can close what was opened for it.
    details.revealed = std::exchange(selected, std::nullopt);
    details.revealedTile = std::exchange(selectedTile, -1);
    details.revealedLoad = std::exchange(selectedLoad, -1);
    for (uint32_t i = 0; i < frame.framebufferPairs.size(); ++i) details.drawPair(i);
    // Copied after the loop, since drawing the pairs is what finds out which of them are hovered.
    hovered.insert(hovered.end(), details.hovered.begin(), details.hovered.end());
    ImGui::EndChild();
}

void DebuggerInspector::drawView(const WorkloadDrawData& frame) {
    const int32_t lastPair = int32_t(frame.framebufferPairs.size()) - 1, calls = int32_t(frame.drawCallCount);
    // -1 stands for no choice. With no pairs, lastPair is -1 too, and the slider gets 0 as its
    // upper end so that its range isn't empty.
    ImGui::SliderInt("View Framebuffer", &viewFramebuffer, -1, std::max(lastPair, 0), "%d");
    // The frame may have fewer pairs than the one that the choice was made in. With 3 pairs, a
    // choice of 7 becomes 2, and with none it becomes -1.
    viewFramebuffer = std::min(viewFramebuffer, lastPair);
    ImGui::BeginDisabled(viewFramebuffer < 0);
    ImGui::Checkbox("View Depth Buffer", &viewDepthBuffer);
    ImGui::EndDisabled();
    ImGui::SliderInt("View Draw Call", &viewDrawCall, -1, calls, "%d");
    viewDrawCall = std::min(viewDrawCall, calls);
    ImGui::SliderFloat("Interpolation Weight", &interpolationWeight, 0, 1, "%.3f");
    ImGui::Checkbox("View Transform Groups", &viewTransformGroups);
    ImGui::Checkbox("View Native Samplers", &viewNativeSamplers);
    ImGui::NewLine();
}

void DebuggerInspector::drawStatistics(const WorkloadDrawData& frame) {
    uint32_t calls = 0, triangles = 0, synchronizations = 0;
    forEachCall(frame, [&](CallIndices, const Projection&, const DrawCall& call) {
        ++calls;
        triangles += call.triangleCount;
    });
    const size_t pairs = frame.framebufferPairs.size();
    // A pair counts if it is the last or if the next one has hasDrawnImage set. Of three pairs
    // where just the third has it, the second and the third count, which makes 2.
    for (size_t i = 0; i < pairs; ++i)
        synchronizations += i + 1 == pairs || frame.framebufferPairs[i + 1].hasDrawnImage;
    ImGui::TextUnformatted("Frame stats");
    ImGui::Text("Draw calls: %u", calls);
    ImGui::Text("Triangles: %u", triangles);
    ImGui::Text("Framebuffer Pairs: %zu", pairs);
    ImGui::Text("RDRAM Synchronizations: %u", synchronizations);
    ImGui::NewLine();
}

void DebuggerInspector::drawVideoInterface(const VideoInterface& vi) {
    using Field = std::pair<const char*, std::string>;
    // Cuts out width bits from bit first on: bits(0x1234, 4, 8) is 0x23, shown as 35. The width
    // has to stay below 32, or the shift that makes the mask is undefined.
    const auto bits = [](uint32_t word, int first, int width) {
        return std::to_string(word >> first & ((1u << width) - 1));
    };
    const auto show = [](const char* heading, std::initializer_list<Field> fields) {
        ImGui::TextUnformatted(heading);
        ImGui::Indent();
        for (const auto& [name, value] : fields) ImGui::Text("%s: %s", name, value.c_str());
        ImGui::Unindent();
    };
    const auto showBurst = [&](const char* heading, uint32_t burst) {
        show(heading, {{"H Sync Width", bits(burst, 0, 8)},
                       {"Color Width", bits(burst, 8, 8)},
                       {"V Sync Width", bits(burst, 16, 4)},
                       {"Color Start", bits(burst, 20, 10)}});
    };
    // Both tables are indexed with two masked bits, so they need four entries each, even for
    // values without a name.
    constexpr const char* types[]{"BLANK", "RESERVED", "16_BIT", "TYPE_32_BIT"};
    constexpr const char* smoothing[]{"RESAMP_ALWAYS_FETCH", "RESAMP_FETCH_IF_NEEDED", "RESAMP_ONLY", "Unknown"};
    const uint32_t status = vi.status;
    show("Status:", {{"Type", types[status & 3]},
                     {"Gamma Dither Enable", bits(status, 2, 1)},
                     {"Gamma Correction Enable", bits(status, 3, 1)},
                     {"Divot Enable", bits(status, 4, 1)},
                     {"V Bus Clock Enable", bits(status, 5, 1)},
                     {"Serrate", bits(status, 6, 1)},
                     {"Test Mode", bits(status, 7, 1)},
                     {"Anti-Aliasing Mode", smoothing[status >> 8 & 3]},
                     {"Reserved", bits(status, 10, 1)},
                     {"Diagnostics", bits(status, 11, 1)},
                     {"Pixel Advance", bits(status, 12, 4)},
                     {"Dither Filter", bits(status, 16, 1)}});
    ImGui::Text("Origin: %u / 0x%X", vi.origin, vi.origin);
    ImGui::Text("Width: %u", vi.width);
    ImGui::Text("Intr: %u", vi.intr);
    ImGui::Text("V Current Line: %u", vi.current);
    showBurst("Burst:", vi.burst);
    ImGui::Text("V Sync: %u", vi.vSync);
    show("H Sync:", {{"H Sync", bits(vi.hSync, 0, 12)}, {"Leap", bits(vi.hSync, 16, 5)}});
    show("Leap:", {{"Leap A", bits(vi.leap, 16, 12)}, {"Leap B", bits(vi.leap, 0, 12)}});
    show("H Region:", {{"H Start", bits(vi.hStart, 16, 10)}, {"H End", bits(vi.hStart, 0, 10)}});
    show("V Region:", {{"V Start", bits(vi.vStart, 16, 10)}, {"V End", bits(vi.vStart, 0, 10)}});
    showBurst("V Burst:", vi.vBurst);
    show("X Transform:",
         {{"X Scale", std::to_string(vi.xScaleFactor())}, {"X Offset", std::to_string(vi.xScaleOffset())}});
    show("Y Transform:",
         {{"Y Scale", std::to_string(vi.yScaleFactor())}, {"Y Offset", std::to_string(vi.yScaleOffset())}});
}

void DebuggerInspector::drawWarnings(const WorkloadDrawData& frame) {
    if (frame.warnings.empty() || !ImGui::CollapsingHeader("Warnings")) return;
    for (size_t i = 0; i < frame.warnings.size(); ++i) {
        const Warning& warning = frame.warnings[i];
        // Warnings can have the same text, from which ImGui would make the same ID. The index
        // keeps them apart. PopID has to run before the loop goes on to the next warning.
        ImGui::PushID(int(i));
        const bool isChosen = ImGui::Selectable(warning.message.c_str());
        ImGui::PopID();
        if (!isChosen) continue;
        const uint32_t index = warning.index;
        // One unsigned comparison tests both ends. With start 5 and count 4, index 7 gives 2 and
        // is in; index 3 wraps round to a huge number and is out.
        const auto isIn = [index](uint32_t start, uint32_t count) { return index - start < count; };
        switch (warning.kind) {
        // For this kind, index is that of the framebuffer pair; for the other two it is that of
        // the tile or load itself, and the call whose range holds it has to be searched for.
        case Warning::Kind::DrawCall: select({index, warning.projectionIndex, warning.drawCallIndex}); break;
        case Warning::Kind::TextureTile:
            selectWhere(
                frame, [&](const DrawCall& c) { return isIn(c.rdpTileIndex, c.rdpTileCount); }, int32_t(index), -1);
            break;
        case Warning::Kind::LoadOperation:
            selectWhere(
                frame, [&](const DrawCall& c) { return isIn(c.loadOpStart, c.loadOpCount); }, -1, int32_t(index));
            break;
        }
    }
}

/// Backgrounds, which become several calls each.
void DebuggerInspector::drawMarkers(FrameDetails& details) {
    const auto& markers = details.frame.drawCallMarkers;
    if (markers.empty()) return;
    // A marker stores where its calls begin and how many there are: callIndex 4 and count 3
    // highlight calls 4, 5 and 6 of its projection.
    const auto highlight = [&](const DrawCallMarker& marker) {
        for (uint32_t i = 0; i < marker.count; ++i)
            hovered.push_back({marker.pairIndex, marker.projectionIndex, marker.callIndex + i});
    };
    const bool isOpen = ImGui::CollapsingHeader("S2D Commands");
    // Asked before the return, so that hovering the closed heading highlights the calls of all
    // markers as well. IsItemHovered refers to the last item, so it must directly follow the
    // heading.
    if (ImGui::IsItemHovered()) std::ranges::for_each(markers, highlight);
    if (!isOpen) return;
    for (size_t i = 0; i < markers.size(); ++i) {
        char label[32];
        std::snprintf(label, sizeof label, "Command #%zu", i);
        const bool isNodeOpen = ImGui::TreeNode(label);
        if (ImGui::IsItemHovered()) highlight(markers[i]);
        if (!isNodeOpen) continue;
        details.drawTexture(markers[i].textureHash, true);
        ImGui::TreePop();
    }
}

void DebuggerInspector::drawRecords(const WorkloadDrawData& frame) {
    // Empty lists don't even get a heading. The index is passed along because draw calls refer to
    // such records by their place.
    const auto list = [](const char* heading, const auto& records, auto show) {
        if (records.empty() || !ImGui::CollapsingHeader(heading)) return;
        for (size_t i = 0; i < records.size(); ++i) show(i, records[i]);
    };
    list("Fog", frame.rspFogs,
         [](size_t i, const RSPFog& fog) { ImGui::Text("Fog #%zu: Mul %f Offset %f", i, fog.mul, fog.offset); });
    list("Lights", frame.rspLights, [](size_t i, const RSPLight& l) {
        ImGui::Text("Light #%zu: DirPos %f %f %f COL %f %f %f COLC %f %f %f KC %u KL %u KQ %u", i, l.posDir.x,
                    l.posDir.y, l.posDir.z, l.col.x, l.col.y, l.col.z, l.colc.x, l.colc.y, l.colc.z, l.kc, l.kl, l.kq);
    });
    list("LookAt", frame.rspLookAts, [](size_t i, const RSPLookAt& l) {
        ImGui::Text("LookAt #%zu: X %f %f %f Y %f %f %f", i, l.x.x, l.x.y, l.x.z, l.y.x, l.y.y, l.y.z);
    });
    list("Modify", frame.positionModifiers, [](size_t, const VertexModification& m) {
        ImGui::TextUnformatted(m.code & VertexModification::ScreenZ ? "Modify Z" : "Modify XY");
        // The vertex number starts at bit 2, above the bits that tell what is changed: a code of
        // 13 belongs to vertex 3.
        ImGui::Text("#%u: %u (Raw value)", m.code >> 2, m.value);
    });
}

uint32_t DebuggerInspector::highlightOf(const WorkloadDrawData& frame, const Projection& projection,
                                        const DrawCall& call) const {
    // This view wins if both are switched on. Grey means no tiles, green that all have a native
    // sampler, blue that some do, and red that none does.
    if (viewNativeSamplers) {
        const std::span tiles(frame.rdpTiles.data() + call.rdpTileIndex, call.rdpTileCount);
        const auto native = std::ranges::count_if(tiles, [](const RDPTile& tile) { return tile.nativeSampler != 0; });
        if (tiles.empty()) return pack({0.25f, 0.25f, 0.25f, 0.5f});
        if (size_t(native) == tiles.size()) return pack({0.25f, 0.75f, 0.25f, 0.5f});
        return native ? pack({0.25f, 0.25f, 0.75f, 0.5f}) : pack({0.75f, 0.25f, 0.25f, 0.5f});
    }
    // Calls without face indices have no world transform to look up here, and an index past the
    // list would read beyond it; both fall through to 0, no highlight.
    if (viewTransformGroups && projection.usesFaceIndices() && call.minWorldIndex < frame.worldGroupIndices.size()) {
        const uint32_t id = frame.transformGroups[frame.worldGroupIndices[call.minWorldIndex]].id;
        if (id == TransformGroup::NeverMatched) return pack({0.25f, 0.25f, 0.25f, 0.5f});
        // The same group has the same colour in every frame.
        uint32_t state = id == TransformGroup::Automatic ? call.minWorldIndex : id;
        // Automatic groups get shades from blue to green, seeded with the world index, and those
        // with an ID get shades of red, so the two kinds can be told apart. The alpha of 0.5 keeps
        // the packed colour from being 0.
        const float first = nextRandom(state), second = nextRandom(state);
        return id == TransformGroup::Automatic ? pack({0, 0.25f * second, 0.25f + 0.75f * first, 0.5f})
                                               : pack({0.25f + 0.75f * second, 0.25f * first, 0, 0.5f});
    }
    return 0;
}

void DebuggerInspector::applyTo(WorkloadRecord& record) const {
    WorkloadDrawData& frame = record.drawData;
    record.debugStop = {viewFramebuffer, viewDrawCall};
    record.repeatWeight = interpolationWeight;
    // Without the free camera, the record gets none, which also clears one left from an earlier
    // call.
    record.camera = freeCamera.enabled ? std::optional(freeCamera.camera) : std::nullopt;
    record.hasHighlights = false;
    for (uint32_t p = 0; p < frame.framebufferPairs.size(); ++p)
        for (uint32_t j = 0; j < frame.framebufferPairs[p].projections.size(); ++j) {
            Projection& projection = frame.framebufferPairs[p].projections[j];
            for (uint32_t c = 0; c < projection.drawCalls.size(); ++c) {
                DrawCall& call = projection.drawCalls[c];
                const bool isHovered = std::ranges::any_of(
                    hovered, [place = CallIndices{p, j, c}](const CallIndices& part) { return part.covers(place); });
                // Hovering wins over the view colours. The colour is written for unmarked calls
                // too, as 0, so that highlights from an earlier call don't stay in the record.
                call.highlightColor = isHovered ? pack({1, 0, 1, 0.5f}) : highlightOf(frame, projection, call);
                record.hasHighlights |= call.highlightColor != 0;
            }
        }
}

std::optional<SelectedImage> DebuggerInspector::selectedImage(const WorkloadDrawData& frame) const {
    // The choice is clamped when the view is drawn, but this frame may be another one with fewer
    // pairs, so the upper end is checked again.
    if (viewFramebuffer < 0 || size_t(viewFramebuffer) >= frame.framebufferPairs.size()) return std::nullopt;
    const FramebufferPair& pair = frame.framebufferPairs[size_t(viewFramebuffer)];
    return SelectedImage{viewDepthBuffer ? pair.depthAddress : pair.colorAddress, viewDepthBuffer};
}

} // namespace Ulvo

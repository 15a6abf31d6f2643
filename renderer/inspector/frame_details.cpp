/*
 * Turns the recorded frame into nested ImGui trees, built afresh with each frame of the UI.
 * drawPair is the way in: it goes down through projections and calls to vertices, loads, tiles and
 * colors, and a closed branch ends the descent there. While revealed is set, the path to that
 * place is forced open and the other pairs, projections and calls are shut. The recorded frame is
 * only read; what the developer does goes into hovered, presetRequested and the file requests, for
 * others to act on.
 */
#include "renderer/inspector/frame_details.hpp"

#include "platform/files.hpp"
#include "renderer/common/colour_conversion.hpp"
#include "renderer/common/other_mode.hpp"
#include "renderer/inspector/state_text.hpp"
#include "renderer/shaders/raster_shader_text.hpp"

#include <imgui.h>

#include <cinttypes>
#include <cmath>
#include <cstdio>

namespace Ulvo {

namespace {

void show(const Lines& lines) {
    for (const std::string& line : lines) ImGui::TextUnformatted(line.c_str());
}

// The content is drawn only while the node is open, so a closed one costs no building of text.
// TreePop belongs to an open node alone; after a closed one it would unbalance ImGui's stack.
template <class Draw> void tree(const char* label, Draw draw) {
    if (!ImGui::TreeNode(label)) return;
    draw();
    ImGui::TreePop();
}

void show(const char* name, const float4x4& m) {
    ImGui::TextUnformatted(name);
    for (const float4& row : m.rows) ImGui::Text("%f %f %f %f", row.x, row.y, row.z, row.w);
}

// The numbers are printed as stored, in quarters of a pixel: a right edge of 1280 means 320
// pixels.
void show(const char* name, const FixedRect& rect) {
    ImGui::Text("%s: %d %d %d %d", name, rect.left, rect.top, rect.right, rect.bottom);
}

void show(const char* name, float4 c) { ImGui::Text("%s: %f %f %f %f", name, c.x, c.y, c.z, c.w); }

// Only a view of the characters, without the closing zero: the text must live until the bytes are
// written.
std::span<const uint8_t> bytesOf(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

} // namespace

/// A part of the frame that can be opened. Closed, it lights up in the picture while the mouse is on it.
bool FrameDetails::node(const char* label, uint32_t index, CallIndices place) {
    // A field that is all matches anything, so the ancestors of the revealed call open too: for
    // {1, 0, 3} these are pair 1 and its projection 0, while call {1, 0, 2} is shut. Without
    // revealed, the state is left to ImGui and so to the developer.
    if (revealed) ImGui::SetNextItemOpen(reveals(place));
    char text[64];
    std::snprintf(text, sizeof text, "%s #%u", label, index);
    const bool isOpen = ImGui::TreeNode(text);
    // IsItemHovered asks about the item drawn last, so this has to follow TreeNode directly. When
    // the result is true, the tree level is still pushed and the caller owes a TreePop.
    if (!isOpen && ImGui::IsItemHovered()) hovered.push_back(place);
    return isOpen;
}

void FrameDetails::drawPair(uint32_t index) {
    const FramebufferPair& pair = frame.framebufferPairs[index];
    // Projection and call stay all, so that the mouse on a closed header marks the whole pair.
    const CallIndices place{index};
    if (revealed) ImGui::SetNextItemOpen(reveals(place));
    char label[32];
    std::snprintf(label, sizeof label, "Framebuffers #%u", index);
    const bool isOpen = ImGui::CollapsingHeader(label);
    if (!isOpen) {
        if (ImGui::IsItemHovered()) hovered.push_back(place);
        return;
    }
    // Unlike TreeNode, CollapsingHeader neither pushes an ID nor indents. Without this ID, nodes
    // with the same label in two open pairs would share their state. The push comes after the
    // early return, so that it always meets its PopID.
    ImGui::PushID(int(index));
    ImGui::Indent();
    ImGui::Text("Display List Address: 0x%08X", pair.taskValue);
    ImGui::Text("Display List Counter: %" PRIu64, pair.displayListCount);
    // The numeric value of endReason is the position in this list: the order has to stay that of
    // the enumeration, and a new reason needs its text here.
    constexpr const char* reasons[]{"No valid reason provided.",
                                    "The next framebuffer pair samples from this color image.",
                                    "The next framebuffer pair samples from this depth image.",
                                    "The color image was changed.",
                                    "The depth image was changed.",
                                    "All display lists were processed."};
    ImGui::Text("Flush Reason: %s", reasons[uint32_t(pair.endReason)]);
    ImGui::TextUnformatted("Color:");
    ImGui::Text("Address: %u / 0x%X", pair.colorAddress, pair.colorAddress);
    ImGui::TextUnformatted(formatName(pair.colorFmt).c_str());
    ImGui::Text("Pixel size: %s", pixelSizeName(pair.colorSiz).c_str());
    ImGui::Text("Width: %u", pair.colorWidth);
    ImGui::TextUnformatted("Depth:");
    ImGui::Text("Address: %u / 0x%X", pair.depthAddress, pair.depthAddress);
    ImGui::Text("Read: %d", pair.usesDepthCompare);
    ImGui::Text("Write: %d", pair.usesDepthUpdate);
    show("Draw Color Area", pair.drawnColorRect);
    show("Draw Depth Area", pair.drawnDepthRect);
    drawOperations("Framebuffer Operations(Start)", pair.framebufferOperations);
    drawOperations("Framebuffer Operations(End)", pair.followingOperations);
    for (uint32_t i = 0; i < pair.projections.size(); ++i) drawProjection({index, i});
    ImGui::Unindent();
    ImGui::PopID();
}

void FrameDetails::drawOperations(const char* label, std::span<const FramebufferOperation> operations) {
    // std::visit needs a matching overload for each alternative of the variant, so a new kind of
    // operation does not compile until it is handled here.
    struct Show {
        void operator()(const RamUploadOperation& op) const {
            ImGui::TextUnformatted("WriteChanges");
            ImGui::Text("Address: 0x%08X", op.address);
            ImGui::Text("Tile ID: %" PRIu64, op.poolTextureId);
        }
        void operator()(const TileCopyOperation& op) const {
            const TileCopyRegion& region = op.region;
            ImGui::TextUnformatted("CreateTileCopy");
            ImGui::Text("Tile ID: %" PRIu64, op.tileCopyId);
            ImGui::Text("Address (Tile): 0x%08X", region.address);
            ImGui::Text("Left: %u", region.left);
            ImGui::Text("Top: %u", region.top);
            ImGui::Text("Right: %u", region.right);
            ImGui::Text("Bottom: %u", region.bottom);
            ImGui::Text("Pixel Size: %s", pixelSizeName(region.siz).c_str());
            ImGui::Text("Pixel Format: %s", formatName(region.format).c_str());
        }
        void operator()(const ReinterpretOperation& op) const {
            ImGui::TextUnformatted("ReinterpretTile");
            ImGui::Text("Source Tile ID: %" PRIu64, op.sourceId);
            ImGui::Text("Source Pixel Size: %s", pixelSizeName(op.sourceSiz).c_str());
            ImGui::Text("Source Pixel Format: %s", formatName(op.sourceFormat).c_str());
            ImGui::Text("Destination Tile ID: %" PRIu64, op.targetId);
            ImGui::Text("Destination Pixel Size: %s", pixelSizeName(op.targetSiz).c_str());
            ImGui::Text("Destination Pixel Format: %s", formatName(op.targetFormat).c_str());
            ImGui::Text("Texels: every %uth from %u", op.sampling.step, op.sampling.first);
            ImGui::Text("TLUT Hash: 0x%016" PRIx64, op.tlutHash);
        }
    };
    tree(label, [&] {
        for (size_t i = 0; i < operations.size(); ++i) {
            char name[32];
            std::snprintf(name, sizeof name, "Operation #%zu", i);
            tree(name, [&] { std::visit(Show(), operations[i]); });
        }
    });
}

void FrameDetails::drawProjection(CallIndices place) {
    const Projection& projection = frame.framebufferPairs[place.pair].projections[place.projection];
    if (!node(projectionName(projection.type), place.projection, place)) return;
    show("Scissor", projection.scissorUnion);
    // Only projections with face indices use transformIndex here, to pick their viewport and
    // matrices from the frame's lists.
    if (projection.usesFaceIndices()) {
        const RSPViewport& viewport = frame.rspViewports[projection.transformIndex];
        const float3 &s = viewport.scale, &t = viewport.translate;
        ImGui::Text("Viewport Scale: %f %f %f", s.x, s.y, s.z);
        ImGui::Text("Viewport Translate: %f %f %f", t.x, t.y, t.z);
        // Translate is the centre and scale half the size, in pixels, while FixedRect counts
        // quarters. With 160 for both in x, the edges are 0 and 320 pixels, so 0 and 1280. The
        // absolute value keeps left below right when a negative scale mirrors an axis.
        const auto quarter = [](float pixels) { return int32_t(std::lround(pixels * 4)); };
        show("Viewport Rect", FixedRect{quarter(t.x - std::abs(s.x)), quarter(t.y - std::abs(s.y)),
                                        quarter(std::abs(s.x) + t.x), quarter(std::abs(s.y) + t.y)});
        show("View (estimate):", frame.viewTransforms[projection.transformIndex]);
        show("Projection (estimate):", frame.projTransforms[projection.transformIndex]);
        show("Merged projection (RSP):", frame.viewProjTransforms[projection.transformIndex]);
    }
    for (uint32_t i = 0; i < projection.drawCalls.size(); ++i) drawCall({place.pair, place.projection, i});
    ImGui::TreePop();
}

void FrameDetails::drawCall(CallIndices place) {
    const Projection& projection = frame.framebufferPairs[place.pair].projections[place.projection];
    const DrawCall& call = projection.drawCalls[place.call];
    const bool isOpen = node("Call", place.call, place);
    // Scrolls even if the node is closed, but leaves it to drawLoad or drawTile when one of their
    // nodes is the goal; otherwise two places would compete for the top of the view.
    if (reveals(place) && revealedTile < 0 && revealedLoad < 0) ImGui::SetScrollHereY(0);
    if (!isOpen) return;
    // An open call counts as hovered with each frame of the UI, wherever the mouse is; node adds
    // only closed ones, so it is not listed twice.
    hovered.push_back(place);

    if (const auto routines = writingRoutines(call.writer); !routines.empty()) {
        ImGui::TextUnformatted("Drawn by");
        for (const WritingRoutine& routine : routines)
            ImGui::BulletText("%s  %s", routine.name.c_str(), routine.place.c_str());
    }
    // The key is only noted here. It is built from the call and the frame's tiles, so it has to be
    // made while both are at hand.
    if (ImGui::Button("Create draw call mod")) presetRequested = makeDrawCallKey(call, frame.drawCallTiles);
    // What changed after a call is noted with it: it was the reason for the next one.
    uint32_t changes = 0;
    // The whole frame is searched because the call before may lie in another projection or pair.
    // For callIndex 7 the bits come from the call with callIndex 6; if there is none, as for the
    // first call, changes stays 0 and no list appears.
    forEachCall(frame, [&](CallIndices, const Projection&, const DrawCall& other) {
        if (other.callIndex + 1 == call.callIndex) changes = other.changeBits;
    });
    if (changes) {
        ImGui::TextUnformatted("Draw Attributes Changed");
        // Bit numbers go straight to changeName. Bits from 28 upwards are not listed, so a new
        // kind of change has to raise this limit.
        for (uint32_t bit = 0; bit < 28; ++bit)
            if (changes >> bit & 1) ImGui::BulletText("%s", changeName(bit));
    }
    if (projection.type == ProjectionType::Rectangle) {
        const FixedRect& r = call.rect;
        // Edges have two fraction bits: 6 is shown as 1.50 in the brackets.
        ImGui::Text("Rect: %d %d %d %d (%0.2f %0.2f %0.2f %0.2f)", r.left, r.top, r.right, r.bottom, r.left / 4.0,
                    r.top / 4.0, r.right / 4.0, r.bottom / 4.0);
        // The steps have ten fraction bits: 1024 is one texel for each pixel, 512 is half a texel.
        ImGui::Text("Dsdx: %d (%0.6f)", call.rectDsdx, call.rectDsdx / 1024.0);
        ImGui::Text("Dtdy: %d (%0.6f)", call.rectDtdy, call.rectDtdy / 1024.0);
    }
    ImGui::Text("Triangle count: %u", call.triangleCount);
    drawVertices(call, projection);
    // Loads and tiles are numbered through the whole frame, not within the call. These numbers are
    // also what revealedLoad and revealedTile are compared with.
    for (uint32_t i = 0; i < call.loadOpCount; ++i) drawLoad(call.loadOpStart + i);
    for (uint32_t i = 0; i < call.rdpTileCount; ++i) drawTile(call, call.rdpTileIndex + i);

    char label[48];
    // ImGui takes the ID only from what follows ###, so a node stays open while the numbers before
    // it change. combineH is passed for each format, and snprintf ignores it where there is one
    // placeholder. The longest label, with two numbers of ten digits, has 40 characters and fits;
    // a cut one could lose its ID.
    const auto details = [&](const char* format, uint32_t a, auto draw) {
        std::snprintf(label, sizeof label, format, a, call.combineH());
        tree(label, draw);
    };
    details("Combine: %u %u###combine", call.combineL(), [&] {
        for (int cycle = 0; cycle < 2; ++cycle) {
            ImGui::Text("Cycle #%d:", cycle);
            ImGui::Text("Color: %s", combinerColorText(call.combine, cycle).c_str());
            ImGui::Text("Alpha: %s", combinerAlphaText(call.combine, cycle).c_str());
        }
    });
    details("Other mode low: %u###low", call.otherModeL(), [&] { show(describeOtherModeL(call)); });
    details("Other mode high: %u###high", call.otherModeH(), [&] { show(describeOtherModeH(call.otherModeH())); });
    details("Geometry mode: %u###geometry", call.geometryMode, [&] { show(describeGeometryMode(call)); });
    drawColors(call, projection.type);

    // The shader is generated only when the button is pressed. The request keeps the finished text
    // instead of the call, because the dialog comes after this frame of the UI, when the reference
    // to the call may no longer hold.
    const auto dump = [&](const char* button, std::string RasterShaderText::*text) {
        if (!ImGui::Button(button)) return;
        files.ask(FileRequests::Kind::SaveFile, {{"HLSL", {"hlsl"}}},
                  [shader = generateShaderText(call.renderParams).*text](const auto& path) {
                      platform::write_file(path, bytesOf(shader));
                  });
    };
    dump("Dump Pixel Shader", &RasterShaderText::pixel);
    dump("Dump Vertex Shader", &RasterShaderText::vertex);
    ImGui::TreePop();
}

void FrameDetails::drawVertices(const DrawCall& call, const Projection& projection) {
    // Without face indices the vertices lie one after the other in the raw lists, three for each
    // triangle, so no index is looked up.
    if (!projection.usesFaceIndices())
        return tree("Triangle contents", [&] {
            for (uint32_t i = 0; i < call.triangleCount * 3; ++i) {
                const uint32_t v = call.rawVertexStart + i;
                // Ends the list where the recorded vertices end, even if the call counts more.
                // Only the positions are checked: raw colors and texture coordinates have to be as
                // many.
                if (v >= frame.rawPositions.size()) break;
                const float4 &p = frame.rawPositions[v], &c = frame.rawColors[v];
                const float2& t = frame.rawTexCoords[v];
                ImGui::Text("#%u: POS %0.3f %0.3f %0.3f %0.3f TC %0.3f %0.3f COL %0.3f %0.3f %0.3f %0.3f", i, p.x, p.y,
                            p.z, p.w, t.x, t.y, c.x, c.y, c.z, c.w);
            }
        });

    ImGui::Text("Face Indices Start: %u", call.faceIndexStart);
    tree("Vertex contents", [&] {
        for (uint32_t i = 0; i < call.triangleCount * 3; ++i) {
            // Each corner is looked up through the face indices: with a start of 30, the second
            // corner of the second triangle (i = 4) is entry 34. The result is the place in all
            // the vertex lists below, which run in parallel. A vertex shared by triangles is
            // printed once for each use.
            const uint32_t v = frame.faceIndices[call.faceIndexStart + i];
            const VertexPosition& p = frame.positions[v];
            const VertexColor& c = frame.colors[v];
            const float2& t = frame.texCoords[v];
            const float4 &clip = frame.clipPositions[v], &s = frame.screenPositions[v];
            ImGui::Text("#%u: INDEX %u POS %d %d %d TC %0.2f %0.2f NORM/COL %u %u %u %u VIEWPROJ %u WORLD %u FOG %u "
                        "LIGHT %u/%u LOOKAT %u POS_TF %0.2f %0.2f %0.2f %0.2f POS_SCR %0.2f %0.2f %0.4f",
                        i, v, p.x, p.y, p.z, t.x, t.y, c.r, c.g, c.b, c.a, frame.viewProjIndices[v],
                        frame.worldIndices[v], frame.fogIndices[v], frame.lightIndices[v], frame.lightCounts[v],
                        frame.lookAtIndices[v], clip.x, clip.y, clip.z, clip.w, s.x, s.y, s.z);
        }
    });
    char label[64];
    // The ID is only the part after ###, so the node stays open when the matrix numbers change.
    // With two numbers of ten digits the label has 54 characters, which leaves the ID whole.
    std::snprintf(label, sizeof label, "Min/Max model matrix: %u/%u###matrices", call.minWorldIndex,
                  call.maxWorldIndex);
    tree(label, [&] {
        drawMatrix("Min", call.minWorldIndex);
        drawMatrix("Max", call.maxWorldIndex);
    });
}

void FrameDetails::drawMatrix(const char* name, uint32_t index) {
    // An index past the transforms prints nothing. The group indices and both address lists are
    // read with the same index, so they have to be as long as the transforms.
    if (index >= frame.worldTransforms.size()) return;
    // Two steps: the matrix gives the number of its group, and that number gives the group.
    const TransformGroup& group = frame.transformGroups[frame.worldGroupIndices[index]];
    ImGui::Text("%s matrix segmented address: 0x%08X", name, frame.worldSegmentedAddresses[index]);
    ImGui::Text("%s matrix physical address: 0x%08X", name, frame.worldPhysicalAddresses[index]);
    ImGui::Text("%s matrix group:", name);
    ImGui::Text("%u (POS %u ROT %u SCA %u ORDER %u)", group.id, group.position, group.rotation, group.scale,
                group.order);
    show((std::string(name) + " matrix:").c_str(), frame.worldTransforms[index]);
}

void FrameDetails::drawLoad(uint32_t index) {
    // While something is revealed, just the wanted load is open. With revealedLoad at -1 none
    // matches, so they are all shut and the revealed call stays short.
    if (revealed) ImGui::SetNextItemOpen(int32_t(index) == revealedLoad);
    char label[32];
    std::snprintf(label, sizeof label, "Load operation #%u:", index);
    const bool isOpen = ImGui::TreeNode(label);
    // Has to come directly after the node, before its content, so that the heading and not the end
    // of the load is brought to the top.
    if (revealed && int32_t(index) == revealedLoad) ImGui::SetScrollHereY(0);
    if (!isOpen) return;
    const LoadOperation& load = frame.loadOperations[index];
    tree("Texture", [&] {
        const ImageDescriptor& texture = load.textureImage;
        ImGui::Text("Address: 0x%08X", texture.address);
        ImGui::TextUnformatted(formatName(texture.fmt).c_str());
        ImGui::TextUnformatted(pixelSizeName(texture.siz).c_str());
        ImGui::Text("Width: %u", texture.width);
    });
    tree("Tile", [&] { show(describeTile(load.tile)); });
    tree("Operation", [&] { show(describeLoad(load)); });
    ImGui::TreePop();
}

void FrameDetails::drawTile(const DrawCall& call, uint32_t index) {
    // Works as in drawLoad, with the frame-wide number of the tile against revealedTile.
    if (revealed) ImGui::SetNextItemOpen(int32_t(index) == revealedTile);
    char label[32];
    std::snprintf(label, sizeof label, "Texture tile #%u:", index);
    const bool isOpen = ImGui::TreeNode(label);
    if (revealed && int32_t(index) == revealedTile) ImGui::SetScrollHereY(0);
    if (!isOpen) return;
    const DrawCallTile& tile = frame.drawCallTiles[index];
    show(describeTile(tile.tile));
    ImGui::Text("Sample Width %u", tile.width);
    ImGui::Text("Sample Height %u", tile.height);
    // A range whose maximum is below its minimum holds no coordinates, so nothing is printed for
    // it.
    if (tile.maxS >= tile.minS && tile.maxT >= tile.minT) {
        ImGui::Text("Min Texcoord: %d %d", tile.minS, tile.minT);
        ImGui::Text("Max Texcoord: %d %d", tile.maxS, tile.maxT);
    }
    if (tile.fromFramebuffer) {
        // The meaning of textureReference depends on fromFramebuffer: here it is a key of the tile
        // copies, in the other branch it is handed to readTextureMemory. A copy that is not in the
        // map leaves its lines out.
        const auto copy = images.tileCopyMap.find(tile.textureReference);
        if (copy != images.tileCopyMap.end()) {
            const TileCopy& c = copy->second;
            ImGui::Text("Tile Copy ID %" PRIu64, c.id);
            ImGui::Text("Address %u / 0x%X", c.address, c.address);
            ImGui::Text("Left %u", c.left);
            ImGui::Text("Top %u", c.top);
            ImGui::Text("Width %u", c.copyWidth);
            ImGui::Text("Height %u", c.copyHeight);
        }
    } else {
        // Copy mode counts as unfiltered whatever the filter bits say. The result becomes the
        // argument shifts of drawTexture.
        const bool isFiltered =
            textureFilter(call.otherModeH()) != TextureFilter::Point && cycleType(call.otherModeH()) != CycleType::Copy;
        drawTexture(tile.textureHash, isFiltered);
        // The bytes are read at the press of the button and kept in the request, so that writing
        // them later needs neither the tile nor the frame.
        if (ImGui::Button("Dump TMEM"))
            files.ask(FileRequests::Kind::SaveFile, {{"BIN Files", {"bin"}}},
                      [bytes = readTextureMemory(tile.textureReference)](const auto& path) {
                          platform::write_file(path, bytes);
                      });
    }
    ImGui::TreePop();
}

void FrameDetails::drawColors(const DrawCall& call, ProjectionType type) {
    const RDPParams& p = call.rdpParams;
    show("Prim color", p.primColor);
    ImGui::Text("Prim LOD (Frac/Min): %f %f", p.primLOD.x, p.primLOD.y);
    ImGui::Text("Prim depth (Z/DZ): %f %f", p.primDepth.x, p.primDepth.y);
    show("Env color", p.envColor);
    show("Fog color", p.fogColor);
    show("Fill color",
         type == ProjectionType::Rectangle ? unpackColorRGBA8(call.fillColor) : unpackColorRGBA5551(call.fillColor));
    show("Blend color", p.blendColor);
    ImGui::Text("Convert K: %d %d %d %d %d %d", p.convertK[0], p.convertK[1], p.convertK[2], p.convertK[3],
                p.convertK[4], p.convertK[5]);
    ImGui::Text("Key center: %f %f %f", p.keyCenter.x, p.keyCenter.y, p.keyCenter.z);
    ImGui::Text("Key scale: %f %f %f", p.keyScale.x, p.keyScale.y, p.keyScale.z);
    show("Scissor", call.scissor);
    ImGui::Text("Scissor Mode: %u", call.scissorMode);
}

} // namespace Ulvo

/// A recording as text, one line for every framebuffer pair, projection and draw call, to compare with what a display
/// list should have drawn. All coordinates are pixels and texels.
#pragma once

#include "renderer/hle/state.hpp"

#include <sstream>
#include <string>

namespace recording_dump {

// Edges are in quarter pixels and divided as floating point, so that 41 shows as 10.25 and not as
// 10.
inline void write(std::ostream& out, const Ulvo::FixedRect& rect) {
    if (rect.isNull()) out << "nothing";
    else out << rect.left / 4.0 << ',' << rect.top / 4.0 << '-' << rect.right / 4.0 << ',' << rect.bottom / 4.0;
}

inline void writeColor(std::ostream& out, const char* name, const Ulvo::float4& color) {
    // A colour with four zeros is left out, so a missing name can also mean that it was set to
    // zero.
    if (color == Ulvo::float4{}) return;
    out << ' ' << name;
    // Adding a half before cutting off brings back the 8-bit value even if the division by 255 has
    // left it slightly too small.
    for (int i = 0; i < 4; ++i) out << (i ? ',' : ' ') << int(color[i] * 255 + 0.5f);
}

inline void writeTiles(std::ostream& out, const Ulvo::WorkloadDrawData& drawData, const Ulvo::DrawCall& drawCall) {
    static constexpr const char* formats[] = {"RGBA", "YUV", "CI", "IA", "I", "?", "?", "?"};
    // Loads are mentioned only for draw calls that have tiles; without tiles their number doesn't
    // appear in the text.
    if (drawCall.rdpTileCount && drawCall.loadOpCount) out << " loads " << drawCall.loadOpCount;
    for (uint32_t i = 0; i < drawCall.rdpTileCount; ++i) {
        const Ulvo::DrawCallTile& tile = drawData.drawCallTiles[drawCall.rdpTileIndex + i];
        if (!tile.valid) {
            out << " no tile";
            continue;
        }
        // The size counts 4, 8, 16 and 32 bits for 0 to 3. Masking the format with 7 keeps it
        // within the eight names.
        out << " tile " << tile.width << 'x' << tile.height << ' ' << formats[tile.tile.fmt & 7] << (4 << tile.tile.siz)
            << " at " << tile.tile.tmem;
        if (tile.fromFramebuffer) out << " copy " << tile.textureReference;
        if (tile.reinterpret) out << " reinterpreted";
        out << " sampled " << tile.minS << ',' << tile.minT << '-' << tile.maxS << ',' << tile.maxT;
    }
}

} // namespace recording_dump

/// Closes the frame as if it were submitted, but leaves the recording in place.
///
///     pair 100000 320 RGBA16 drawn 10,10-20,20
///       rectangles
///         10,10-20,20 one cycle prim 0,255,0,255
///       orthographic 1
///         (140,100) (160,100) (160,120) one cycle
inline std::string dumpRecording(Ulvo::State& state) {
    using namespace Ulvo;
    using namespace recording_dump;
    // The draw call still being collected has to be flushed before its pair is ended, or it would
    // be missing from the pair.
    state.flushDrawCall();
    state.endFramebufferPair(FramebufferPair::EndReason::AllProcessed);

    // These names are indexed by the value of the enumeration without a check, here and for the
    // projections below. A change in the order or number of its values has to be repeated here.
    static constexpr const char* cycleTypes[] = {"one cycle", "two cycles", "copy", "fill"};
    static constexpr const char* projectionTypes[] = {"?", "perspective", "orthographic", "rectangles", "triangles"};
    static constexpr const char* formats[] = {"RGBA", "YUV", "CI", "IA", "I", "?", "?", "?"};
    const WorkloadDrawData& drawData = state.drawData();
    std::ostringstream out;
    // Vertices are stored for the whole frame, so these two positions run on through all pairs and
    // must not start over with each. One counts face indices, the other raw vertices, and a draw
    // call moves only the one that its projection uses.
    size_t face = 0, rawVertex = 0;
    for (const FramebufferPair& pair : drawData.framebufferPairs) {
        // std::hex stays in force until it is undone, so std::dec has to follow each address, or
        // the widths behind it would be hexadecimal as well.
        out << "pair " << std::hex << pair.colorAddress << std::dec << ' ' << pair.colorWidth << ' '
            << formats[pair.colorFmt & 7] << (4 << pair.colorSiz) << " drawn ";
        write(out, pair.drawnColorRect);
        if (pair.usesDepthCompare || pair.usesDepthUpdate) {
            out << " depth " << std::hex << pair.depthAddress << std::dec << ' ';
            write(out, pair.drawnDepthRect);
        }
        out << '\n';
        for (const Projection& projection : pair.projections) {
            // Nothing is lost by skipping these: without draw calls they have no vertices that the
            // running positions would have to pass.
            if (projection.drawCalls.empty()) continue;
            out << "  " << projectionTypes[uint32_t(projection.type)];
            if (projection.usesFaceIndices()) out << ' ' << projection.transformIndex;
            out << '\n';
            for (const DrawCall& drawCall : projection.drawCalls) {
                out << "    ";
                // Needed for rectangles, too. Their corners are printed from the rectangle itself,
                // but their vertices still have to be passed, 6 for two triangles, or later
                // triangles would show the wrong ones.
                const size_t vertices = 3 * drawCall.triangleCount;
                if (projection.type == ProjectionType::Rectangle) {
                    write(out, drawCall.rect);
                } else {
                    for (size_t i = 0; i < vertices; ++i) {
                        // Transformed vertices may be shared between triangles and are reached
                        // through the face indices; raw ones lie in the order of drawing.
                        const float4& p = projection.usesFaceIndices()
                                              ? drawData.screenPositions[drawData.faceIndices[face + i]]
                                              : drawData.rawPositions[rawVertex + i];
                        out << (i ? " (" : "(") << p.x << ',' << p.y << ')';
                    }
                }
                (projection.usesFaceIndices() ? face : rawVertex) += vertices;

                const CycleType cycle = cycleType(drawCall.otherModeH());
                out << ' ' << cycleTypes[uint32_t(cycle)];
                // The fill colour is shown for fill cycles alone, as the raw hexadecimal value,
                // which may hold two pixels of 16 bits.
                if (cycle == CycleType::Fill) out << ' ' << std::hex << drawCall.fillColor << std::dec;
                writeColor(out, "prim", drawCall.rdpParams.primColor);
                writeColor(out, "env", drawCall.rdpParams.envColor);
                writeColor(out, "blend", drawCall.rdpParams.blendColor);
                writeColor(out, "fog", drawCall.rdpParams.fogColor);
                writeTiles(out, drawData, drawCall);
                out << '\n';
            }
        }
    }
    return out.str();
}

// What a draw's pixels have in common. The vertex shader looks it up for them: software drivers take far longer to read a
// buffer in every pixel than for all the rest.
#include "raster_records.glsl"

// A tile as its pixels need it, in texels of its texture, of which there may be several for one of the console's.
struct TileView {
    vec4 place;    // factors and offsets from texture coordinates to texels
    vec4 steps;    // distances between the texels that are read, 0 for all of them, and the first ones
    vec4 extent;   // where a clamp ends, and after how many texels the tile repeats, 0 for never
    uvec4 texture; // width, height, index, flags with the number of levels from bit 8 on
};

struct DrawState {
    uvec4 colors;         // primitive, environment, fog and blend colour, 8 bits a channel
    uvec4 indices;        // of the record with the other constants, of the first tile; number of tiles; highlight colour
    TileView tile0, tile1; // of the texels that are used
};
layout(location = 3) flat DRAW_STATE DrawState draw;

const uint filterPoint = 0u, filterAverage = 3u;
uint textureFilter(RenderParams rp) { return cycleType(rp) == cycleCopy ? filterPoint : rp.omH >> 12 & 3u; }

// Bits of GPUTile.flags.
const uint tileReplaced = 1u << 1;
const uint tileRawTMEM = 1u << 3;
const uint tileHalfTexelShift = 1u << 5;
const uint tileHasLevelsInRow = 1u << 6;

TileView viewTile(RenderParams rp, uint index) {
    RDPTile tile = RDPTiles[index];
    GPUTile gpu = GPUTiles[index];
    vec2 scale = vec2(gpu.tcScaleX, gpu.tcScaleY);
    vec2 upper = vec2(tile.uls, tile.ult) * 0.25, lower = vec2(tile.lrs, tile.lrt) * 0.25;

    vec2 offset = -upper * vec2(gpu.ulScaleX, gpu.ulScaleY);
    if ((gpu.flags & tileReplaced) != 0u && textureFilter(rp) != filterPoint) {
        // The console's texels are centred on whole coordinates, a replacement's on halves.
        offset += ((gpu.flags & tileHalfTexelShift) != 0u ? scale * 0.5 : vec2(0)) - 0.5;
    }
    // A mask of ones leaves no distance.
    vec2 steps = vec2(~gpu.maskX + 1u & ~1u, ~gpu.maskY + 1u & ~1u), first = vec2(gpu.shiftX, gpu.shiftY);
    vec2 size = max(floor(lower) - floor(upper), 0.0) + 1.0;
    return TileView(vec4(vec2(tile.shifts, tile.shiftt) * scale, offset), vec4(steps * scale, first * scale),
                    vec4(size * scale - 1.0, vec2(tile.masks, tile.maskt) * scale),
                    uvec4(gpu.width, gpu.height, gpu.textureIndex, gpu.flags | uint(gpu.mipmaps) << 8));
}

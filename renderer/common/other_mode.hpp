/// Bits of the console's other mode: `L` in its low word, `H` in its high word.
#pragma once

#include <cstdint>

namespace Ulvo {

enum class CycleType : uint32_t { One, Two, Copy, Fill };
enum class TextureFilter : uint32_t { Point, Bilinear = 2, Average = 3 };
enum class DepthMode : uint32_t { Opaque, Interpenetrating, Transparent, Decal };

namespace OtherModeL {
inline constexpr uint32_t DepthCompare = 0x10;
inline constexpr uint32_t DepthUpdate = 0x20;
inline constexpr uint32_t CoverageAdd = 0x100; // low bit of the coverage destination
inline constexpr uint32_t ForceBlend = 0x4000;
} // namespace OtherModeL

namespace OtherModeH {
inline constexpr uint32_t TLUT = 0xC000; // 0 none, 0x8000 RGBA16, 0xC000 IA16
inline constexpr uint32_t TextureLOD = 0x10000;
inline constexpr uint32_t DetailMask = 0x60000; // 0 clamp, 0x20000 sharpen, 0x40000 detail texture
inline constexpr uint32_t DetailTexture = 0x40000;
inline constexpr uint32_t Perspective = 0x80000; // texture coordinates are divided by w
inline constexpr uint32_t CopyOrFill = 0x200000;
} // namespace OtherModeH

constexpr CycleType cycleType(uint32_t omH) { return CycleType(omH >> 20 & 3); }
constexpr TextureFilter textureFilter(uint32_t omH) { return TextureFilter(omH >> 12 & 3); }
constexpr uint32_t ditherMode(uint32_t omH) { return omH >> 6 & 3; }
constexpr DepthMode depthMode(uint32_t omL) { return DepthMode(omL >> 10 & 3); }
constexpr bool isDecal(uint32_t omL) { return omL & OtherModeL::DepthCompare && depthMode(omL) == DepthMode::Decal; }
/// Decals lie on what is there, so they leave its depths alone.
constexpr bool writesDepth(uint32_t omL) { return omL & OtherModeL::DepthUpdate && !isDecal(omL); }

/// How many times the blender reads the image: one less than the cycles when the last one just passes its pixel on.
constexpr int blenderCycles(uint32_t omL, uint32_t omH) {
    const CycleType type = cycleType(omH);
    const int cycles = type == CycleType::One ? 1 : type == CycleType::Two ? 2 : 0;
    return omL & OtherModeL::ForceBlend || cycles == 0 ? cycles : cycles - 1;
}

/// The blender computes (P * A + M * B) / (A + B), once or twice.
struct BlenderInputs {
    enum Color : uint32_t { Pixel, Memory, BlendColor, FogColor };       // of P and M
    enum Factor : uint32_t { PixelAlpha, FogAlpha, ShadeAlpha, ZeroA };  // of A
    enum MemoryFactor : uint32_t { OneMinusA, MemoryAlpha, One, ZeroB }; // of B
    uint32_t p, a, m, b;
};
constexpr BlenderInputs blenderInputs(uint32_t omL, int cycle) {
    const uint32_t fields = omL >> (cycle == 0 ? 2 : 0);
    return {fields >> 28 & 3, fields >> 24 & 3, fields >> 20 & 3, fields >> 16 & 3};
}

} // namespace Ulvo

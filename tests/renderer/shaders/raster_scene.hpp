/// Draws with the raster shaders as the frame renderer does, from the console's registers to pixels.
#pragma once

#include "tests/renderer/gpu/resources.hpp"

#include "renderer/shaders/descriptor_sets.hpp"
#include "renderer/shaders/gpu_records.hpp"
#include "renderer/shaders/raster_shader_cache.hpp"
#include "renderer/shaders/shader_library.hpp"

#include <optional>

/// Inputs of the colour combiner by their numbers. Names with a slot are inputs of that slot alone.
namespace Input {
enum : uint32_t {
    Combined,
    Texel0,
    Texel1,
    Primitive,
    Shade,
    Environment,
    One = 6,
    Noise_A = 7,
    Zero_AB = 8, // a; zero in b too
    KeyCenter_B = 6,
    K4_B = 7,
    KeyScale_C = 6,
    CombinedAlpha_C,
    Texel0Alpha_C,
    Texel1Alpha_C,
    PrimitiveAlpha_C,
    ShadeAlpha_C,
    EnvironmentAlpha_C,
    LODFraction_C,
    PrimitiveLODFraction_C,
    K5_C,
    Zero_C,
    Zero_D = 7,
    Zero_Alpha = 7,
    LODFraction_Alpha = 0,
    PrimitiveLODFraction_Alpha = 6, // the last two in c
};
}

/// One cycle of the combiner: (a - b) * c + d.
struct Cycle {
    std::array<uint32_t, 4> color{Input::Zero_AB, Input::Zero_AB, Input::Zero_C, Input::Zero_D};
    std::array<uint32_t, 4> alpha{Input::Zero_Alpha, Input::Zero_Alpha, Input::Zero_Alpha, Input::One};
};

void setCombiner(Ulvo::RenderParams& params, const Cycle& first, const Cycle& last);

/// A tile with the texture that it shows.
struct Tile {
    uint32_t width = 0, height = 0;
    std::vector<uint32_t> texels; // alpha in the highest byte
    std::vector<uint8_t> tmem;    // in place of texels
    Ulvo::RDPTile rdp{.fmt = 0, .siz = 2, .shifts = 1, .shiftt = 1};
    Ulvo::GPUTile gpu{};
};

/// A tile that shows a texture once, with its edges going on.
Tile clampedTile(uint32_t width, uint32_t height, std::vector<uint32_t> texels);

struct Vertex {
    Ulvo::float4 position; // console pixels, depth, w
    Ulvo::float2 uv{};
    Ulvo::float4 color{};
};

struct Draw {
    // A square of the picture that the draw fills, with the given texture coordinates at its upper left and lower right
    // corner; or triangles.
    Ulvo::RenderRect rect{};
    Ulvo::float2 uv0{}, uv1{};
    Ulvo::float4 color{};
    std::vector<Vertex> triangles{};

    Ulvo::RenderParams params{};
    Ulvo::RDPParams rdp{};
    std::vector<Tile> tiles{};
    bool readsDepth = false; // what was drawn before
    uint32_t highlightColor = 0;
    const Ulvo::RenderPipeline* pipeline = nullptr; // instead of the state's
};

class RasterTest : public ResourceTest {
protected:
    /// The last two are the ubershader for devices with descriptor indexing: with an array for all draws' textures, and
    /// with a single texture, which is all that software drivers can use the GPU's samplers with.
    enum class With { Ubershader, SpecialisedShaders, TextureArray, OneTexture };

    static constexpr uint32_t size = 32; // of the picture in console pixels

    void SetUp() override;
    static void TearDownTestSuite();

    /// Red in the lowest byte, row after row.
    std::vector<uint32_t> draw(const std::vector<Draw>& draws, With with, uint32_t background = 0, float scale = 1);

    /// Both ways; fails where they differ by more than rounding.
    std::vector<uint32_t> drawBothWays(const std::vector<Draw>& draws, uint32_t background = 0, float scale = 1);

    struct ArrayPipeline {
        std::unique_ptr<Ulvo::RenderPipelineLayout> layout;
        std::unique_ptr<Ulvo::RenderPipeline> pipeline;
    };
    ArrayPipeline makeArrayPipeline(With with);

    static inline uint32_t sampleCount = 1; // of a pixel, to be set before the first test
    static inline std::unique_ptr<Ulvo::ShaderLibrary> library;
    static inline std::unique_ptr<Ulvo::RasterShaderCache> cache;
};

/// No channel further apart than this.
testing::AssertionResult isNear(uint32_t color, uint32_t expected, int distance = 1);
uint32_t packed(Ulvo::float4 color);

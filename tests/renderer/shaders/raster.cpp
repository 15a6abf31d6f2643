/*
 * Draws small scenes and compares the pixels with colours worked out by hand or by a model of the
 * console written in plain C++. A test usually collects draws with places of their own in one
 * picture, draws the list in one go and then looks up the pixel at each place. Long lists go
 * through the ubershader alone, with a sample of them through drawBothWays(), which also uses the
 * specialised shaders. Colours are packed with alpha in the highest byte and red in the lowest, so
 * 0xFF0000FF is opaque red.
 */
#include "tests/renderer/shaders/raster_scene.hpp"

#include "renderer/common/other_mode.hpp"

#include <functional>

using namespace Ulvo;

namespace {

constexpr uint32_t oneCycle = 0, twoCycles = 0x100000, copyMode = 0x200000;
constexpr uint32_t forceBlend = 0x4000;

// The blender's inputs for one cycle.
constexpr uint32_t blender(int cycle, uint32_t p, uint32_t a, uint32_t m, uint32_t b) {
    // The fields of the second cycle start at bits 28, 24, 20 and 16, those of the first two bits
    // higher. With m = 1 alone that gives 0x400000 for the first cycle and 0x100000 for the
    // second. An input above 3 would spill out of its field.
    return (p << 28 | a << 24 | m << 20 | b << 16) << (cycle == 0 ? 2 : 0);
}

// Both cycles get the same inputs. In two-cycle mode the second works out the same again, as long
// as the cycle reads neither Combined nor a texel.
RenderParams state(const Cycle& cycle, uint32_t omL = 0, uint32_t omH = oneCycle) {
    RenderParams params{.omL = omL, .omH = omH};
    setCombiner(params, cycle, cycle);
    return params;
}

// A cycle computes (a - b) * c + d, for the colour and for alpha. With zeros in the first three
// the result is d alone.
const Cycle shadeOnly{.color = {Input::Zero_AB, Input::Zero_AB, Input::Zero_C, Input::Shade},
                      .alpha = {Input::Zero_Alpha, Input::Zero_Alpha, Input::Zero_Alpha, Input::Shade}};
const Cycle texelOnly{.color = {Input::Zero_AB, Input::Zero_AB, Input::Zero_C, Input::Texel0},
                      .alpha = {Input::Zero_Alpha, Input::Zero_Alpha, Input::Zero_Alpha, Input::Texel0}};
const Cycle texelTimesShade{.color = {Input::Texel0, Input::Zero_AB, Input::Shade, Input::Zero_D},
                            .alpha = {Input::Texel0, Input::Zero_Alpha, Input::Shade, Input::Zero_Alpha}};

constexpr uint32_t red = 0xFF0000FF, green = 0xFF00FF00, blue = 0xFFFF0000, white = 0xFFFFFFFF;

using Raster = RasterTest;

// The draws stand in row 4 at x = 2, 4, 6 and so on, with a free pixel between them, so that a
// rectangle that is too wide shows in the count at the end.
TEST_F(Raster, DrawsTheMainStates) {
    struct Case {
        const char* name;
        Draw draw;
        uint32_t expected;
    };
    const std::vector<Tile> blueTile{clampedTile(1, 1, {blue})};
    // For the fog the first cycle gives fog * 0.25 + red * 0.75, with the shade's alpha as the
    // share, which is 0x40 of blue and 0xBF of red. The second names memory too, but without
    // forceBlend it just passes the colour on. Alpha compare takes the alpha of blendColor as its
    // limit: 0.4 is below 0.5, so green stays.
    const Case cases[] = {
        {"opaque shade", {.color = {1, 0.5f, 0, 1}, .params = state(shadeOnly)}, 0xFF0080FF},
        {"texel", {.params = state(texelOnly), .tiles = blueTile}, blue},
        {"texel times shade",
         {.color = {1, 1, 0.5f, 1}, .params = state(texelTimesShade), .tiles = blueTile},
         0xFF800000},
        {"half-transparent over green",
         {.color = {1, 0, 0, 0.5f}, .params = state(shadeOnly, forceBlend | blender(0, 0, 0, 1, 0))},
         0xFF008080},
        {"alpha compare drops",
         {.color = {1, 0, 0, 0.4f}, .params = state(shadeOnly, 1), .rdp = {.blendColor = {0, 0, 0, 0.5f}}},
         green},
        {"alpha compare keeps",
         {.color = {1, 0, 0, 0.6f}, .params = state(shadeOnly, 1), .rdp = {.blendColor = {0, 0, 0, 0.5f}}},
         red},
        {"fog in the first of two cycles",
         {.color = {1, 0, 0, 0.25f},
          .params = state(shadeOnly, blender(0, 3, 2, 0, 0) | blender(1, 0, 0, 1, 0), twoCycles),
          .rdp = {.fogColor = {0, 0, 1, 1}}},
         0xFF4000BF},
        {"copy", {.params = state(texelOnly, 0, copyMode), .tiles = blueTile}, blue},
        {"copy drops transparent texels",
         {.params = state(texelOnly, 1, copyMode), .tiles = {clampedTile(1, 1, {0x00FF0000})}},
         green},
    };
    std::vector<Draw> draws;
    for (const Case& each : cases) {
        draws.push_back(each.draw);
        const int32_t x = int32_t(draws.size()) * 2;
        draws.back().rect = {x, 4, x + 1, 5};
    }
    const std::vector<uint32_t> picture = drawBothWays(draws, green);
    for (size_t i = 0; i < std::size(cases); i++)
        EXPECT_TRUE(isNear(picture[4 * size + (i + 1) * 2], cases[i].expected)) << cases[i].name;
    // Nine cases are drawn and two of them leave the green, so seven pixels change.
    EXPECT_EQ(std::count(picture.begin(), picture.end(), green), size * size - 7)
        << "nothing outside of the rectangles";
}

// All inputs at once, each with a value of its own.
struct CombinerValues {
    float4 texel0{0.1f, 0.2f, 0.3f, 0.4f}, texel1{0.9f, 0.7f, 0.5f, 0.3f}, primitive{0.25f, 0.5f, 0.75f, 0.6f},
        shade{0.8f, 0.6f, 0.1f, 0.7f}, environment{0.35f, 0.15f, 0.95f, 0.85f};
    float3 keyCenter{0.45f, 0.55f, 0.65f}, keyScale{0.15f, 0.3f, 0.45f};
    float primitiveLODFraction = 0.65f;
    int k4 = 100, k5 = 60;

    // The order of the list is the numbering of the inputs that the slots have in common. Higher
    // numbers depend on the slot, so they give zero here and combine() fills them in. In the
    // second cycle the two texels change places.
    float4 get(uint32_t input, float4 combined, bool exchanged) const {
        const float4 inputs[] = {combined,   exchanged ? texel1 : texel0, exchanged ? texel0 : texel1, primitive, shade,
                                 environment};
        return input < std::size(inputs) ? inputs[input] : float4{};
    }

    float4 combine(const Cycle& cycle, float4 combined, bool second) const {
        const auto common = [&](uint32_t input) { return get(input, combined, second); };
        const auto grey = [](float v) { return float4{v, v, v, v}; };
        float4 a = common(cycle.color[0]), b = common(cycle.color[1]), c = common(cycle.color[2]),
               d = common(cycle.color[3]);
        if (cycle.color[0] == Input::One) a = grey(1);
        if (cycle.color[1] == Input::KeyCenter_B) b = extend(keyCenter, 0);
        if (cycle.color[1] == Input::K4_B) b = grey(float(k4) / 255);
        if (cycle.color[2] == Input::KeyScale_C) c = extend(keyScale, 0);
        // These follow the order of the common inputs, so the difference is the number to look up:
        // the second of them gives 1, the alpha of texel 0, or of texel 1 if they are exchanged.
        if (cycle.color[2] >= Input::CombinedAlpha_C && cycle.color[2] <= Input::EnvironmentAlpha_C)
            c = grey(common(cycle.color[2] - Input::CombinedAlpha_C).w);
        // The draws compared with this have no level of detail turned on, so its fraction is one.
        if (cycle.color[2] == Input::LODFraction_C) c = grey(1);
        if (cycle.color[2] == Input::PrimitiveLODFraction_C) c = grey(primitiveLODFraction);
        if (cycle.color[2] == Input::K5_C) c = grey(float(k5) / 255);
        if (cycle.color[3] == Input::One) d = grey(1);

        const auto alpha = [&](int slot) { return cycle.alpha[slot] == Input::One ? 1 : common(cycle.alpha[slot]).w; };
        float alphaC = alpha(2);
        // These two come after alpha(), since slot 2 can use numbers for them that are common
        // inputs in the other slots.
        if (cycle.alpha[2] == Input::LODFraction_Alpha) alphaC = 1;
        if (cycle.alpha[2] == Input::PrimitiveLODFraction_Alpha) alphaC = primitiveLODFraction;
        float4 result = (a - b) * c + d;
        result.w = (alpha(0) - alpha(1)) * alphaC + alpha(3);
        for (int i = 0; i < 4; i++) { // 9 bits, from -0.5 to 1.5
            // 1.6 becomes -0.4 and -0.6 becomes 1.4, while 1.5 itself goes to -0.5. The first
            // cycle's result is wrapped as well before the second reads it.
            if (result[i] < -0.5f) result[i] += 2;
            if (result[i] >= 1.5f) result[i] -= 2;
        }
        return result;
    }
};

// The alpha of the combiner is seen as the share of white over black.
TEST_F(Raster, CombinesEveryInput) {
    const CombinerValues values;
    std::vector<Draw> draws;
    std::vector<uint32_t> expected;
    // Adds a draw of a single pixel and works out what it should show. The number of the draw
    // gives the place, row by row, so draws and expected stay in step with the picture.
    const auto add = [&](const Cycle& first, const Cycle& last, uint32_t omH, bool showAlpha) {
        const uint32_t place = uint32_t(draws.size());
        // To show alpha the blender lays the white of blendColor over the black picture with the
        // pixel's alpha: 0.6 gives a grey of 0.6.
        Draw draw{.color = values.shade,
                  .params = {.omL = showAlpha ? forceBlend | blender(0, 2, 0, 1, 0) | blender(1, 2, 0, 1, 0) : 0,
                             .omH = omH}};
        // With two cycles the first hands the colour on, as colour * 0 + colour * (1 - 0), and the
        // second lays white over black.
        if (showAlpha && omH == twoCycles)
            draw.params.omL = forceBlend | blender(0, 0, 3, 0, 0) | blender(1, 2, 0, 1, 0);
        draw.rect = {int32_t(place % size), int32_t(place / size), int32_t(place % size) + 1,
                     int32_t(place / size) + 1};
        setCombiner(draw.params, first, last);
        draw.rdp = {.primColor = values.primitive,
                    .primLOD = {values.primitiveLODFraction, 0},
                    .envColor = values.environment,
                    .blendColor = {1, 1, 1, 0},
                    .keyCenter = values.keyCenter,
                    .keyScale = values.keyScale,
                    .convertK = {0, 0, 0, 0, values.k4, values.k5}};
        draw.tiles = {clampedTile(1, 1, {packed(values.texel0)}), clampedTile(1, 1, {packed(values.texel1)})};
        draws.push_back(draw);

        float4 result{};
        // One cycle uses the settings of the last cycle, but with the texels in their usual
        // places, so the exchange depends on the number of cycles.
        if (omH == twoCycles) result = values.combine(first, result, false);
        result = values.combine(last, result, omH == twoCycles);
        expected.push_back(packed(showAlpha ? float4{result.w, result.w, result.w, 1} : extend(xyz(result), 1)));
    };

    // The cycle in which one slot at a time is replaced. Its colour is shade * 0.65 and its alpha
    // 0.7 * 0.6 = 0.42, so the slot under test has something other than zero to work on.
    const Cycle base{.color = {Input::Shade, Input::Zero_AB, Input::PrimitiveLODFraction_C, Input::Zero_D},
                     .alpha = {Input::Shade, Input::Zero_Alpha, Input::Primitive, Input::Zero_Alpha}};
    const Cycle passed{.color = {Input::Zero_AB, Input::Zero_AB, Input::Zero_C, Input::Combined},
                       .alpha = {Input::Zero_Alpha, Input::Zero_Alpha, Input::Zero_Alpha, Input::Combined}};
    const uint32_t slotSizes[] = {16, 16, 32, 8};
    for (const uint32_t omH : {oneCycle, twoCycles}) {
        for (int slot = 0; slot < 4; slot++) {
            for (uint32_t input = 0; input < slotSizes[slot]; input++) {
                // Noise has no fixed value to compare with; MakesNoise looks at its mean instead.
                if (slot == 0 && input == Input::Noise_A) continue;
                Cycle cycle = base;
                cycle.color[slot] = input;
                // In one-cycle mode the cycle under test has to be the last. In two-cycle mode it
                // comes first and the other hands its result on; the second call then puts it
                // last, after base, where Combined is a real result and the texels are exchanged.
                add(omH == twoCycles ? cycle : passed, omH == twoCycles ? passed : cycle, omH, false);
                if (omH == twoCycles) add(base, cycle, omH, false);
            }
            for (uint32_t input = 0; input < 8; input++) {
                Cycle cycle = base;
                cycle.alpha[slot] = input;
                add(omH == twoCycles ? cycle : passed, omH == twoCycles ? passed : cycle, omH, true);
            }
        }
    }
    const std::vector<uint32_t> picture = draw(draws, With::Ubershader, 0xFF000000);
    for (size_t i = 0; i < draws.size(); i++)
        EXPECT_TRUE(isNear(picture[i], expected[i], 2))
            << "combiner " << std::hex << draws[i].params.ccL << " " << draws[i].params.ccH;

    // The specialiser works them out one by one; a few are enough to see that it does so right.
    std::vector<Draw> some;
    for (size_t i = 0; i < draws.size(); i += 9) some.push_back(draws[i]);
    drawBothWays(some, 0xFF000000);
}

TEST_F(Raster, BlendsWithEveryInput) {
    const float4 pixel{0.9f, 0.5f, 0.1f, 0.6f}, memory{0.2f, 0.4f, 0.8f, 1}, blendColor{0.1f, 0.9f, 0.3f, 0},
        fogColor{0.7f, 0.3f, 0.6f, 0.35f};
    const float shadeAlpha = 0.25f;
    // Its w is the share that memory has in it.
    const auto color = [&](uint32_t input, float4 current) {
        return input == 0 ? current : input == 1 ? memory : extend(xyz(input == 2 ? blendColor : fogColor), 0);
    };
    const auto blend = [&](BlenderInputs inputs, float4 current) {
        const float alphas[] = {pixel.w, fogColor.w, shadeAlpha, 0};
        // Here b is 1 - a for 0 and for 1 alike, one for 2 and nothing for 3.
        const float a = alphas[inputs.a], b = inputs.b == 3 ? 0 : inputs.b == 2 ? 1 : 1 - a;
        return color(inputs.p, current) * a + color(inputs.m, current) * b;
    };

    std::vector<Draw> draws;
    std::vector<uint32_t> expected;
    for (uint32_t i = 0; i < size * size; i++) {
        const bool twice = i % 4 >= 2, forced = i % 4 != 3;
        // Spreads the number over the blender's fields. For i = 20 the quotient 5 gives
        // 0x05150000, which is p = 0, a = 1, m = 0 and b = 1 in the first cycle. Draws with two
        // cycles scramble the number instead. The mask keeps the lower half empty, where alpha
        // compare and the coverage bits would change the outcome.
        const uint32_t omL = (twice ? i * 0x9E3779B1u : (i / 4) * 0x1010000u | i / 4 << 18) & 0xFFFF0000;
        Draw draw{.rect = {int32_t(i % size), int32_t(i / size), int32_t(i % size) + 1, int32_t(i / size) + 1},
                  .color = {0, 0, 0, shadeAlpha},
                  .params = {.omL = omL | (forced ? forceBlend : 0), .omH = twice ? twoCycles : oneCycle},
                  .rdp = {.primColor = pixel, .fogColor = fogColor, .blendColor = blendColor}};
        // The pixel's alpha comes from the primitive colour, 0.6, and the shade keeps its own of
        // 0.25, so the blender can't mix up the two unnoticed.
        const Cycle primitive{.color = {Input::Zero_AB, Input::Zero_AB, Input::Zero_C, Input::Primitive},
                              .alpha = {Input::Zero_Alpha, Input::Zero_Alpha, Input::Zero_Alpha, Input::Primitive}};
        setCombiner(draw.params, primitive, primitive);
        draws.push_back(draw);

        const BlenderInputs first = blenderInputs(omL, 0), last = twice ? blenderInputs(omL, 1) : first;
        const float4 start = extend(xyz(pixel), 0), current = twice ? blend(first, start) : start;
        // Without forceBlend the last cycle gives its p alone, which can also be memory.
        float4 sum = forced ? blend(last, current) : color(last.p, current);
        // With memory as p and as m, a = 0.6 and b = 1 the share is 1.6; taking away 0.6 of memory
        // leaves it once.
        if (sum.w > 1) sum = sum - memory * (sum.w - 1); // no GPU can add more than all of memory
        expected.push_back(packed(extend(xyz(sum), 1)));
    }
    const std::vector<uint32_t> picture = draw(draws, With::Ubershader, packed(memory));
    for (size_t i = 0; i < draws.size(); i++)
        EXPECT_TRUE(isNear(picture[i], expected[i], 2))
            << "other mode " << std::hex << draws[i].params.omL << " " << draws[i].params.omH;

    std::vector<Draw> some;
    // 37 leaves 1 when divided by 4, so the sample goes through the four kinds of draws in turn.
    for (size_t i = 0; i < draws.size(); i += 37) some.push_back(draws[i]);
    drawBothWays(some, packed(memory));
}

// One axis of a tile as the console addresses it.
int addressed(int texel, uint32_t modes, int mask, int clampSize) {
    // A mode with 2 in it clamps and one with 1 mirrors. Clamping comes before repeating: with
    // modes 3, mask 4 and clampSize 7, texel 9 becomes 6, which is place 2 of turn 1, mirrored to
    // 1.
    if (modes & 2) texel = std::clamp(texel, 0, clampSize - 1);
    if (mask == 0) return texel;
    // Rounds down for negative texels too, where a plain division would round towards zero. Texel
    // -1 with mask 8 is in turn -1 at place 7, or at place 0 if mirrored.
    const int turn = texel >= 0 ? texel / mask : -((-texel + mask - 1) / mask);
    texel -= turn * mask;
    return modes & 1 && turn % 2 != 0 ? mask - 1 - texel : texel;
}

TEST_F(Raster, RepeatsAndFiltersTextures) {
    constexpr int side = 8;
    std::vector<uint32_t> texels;
    for (uint32_t i = 0; i < side * side; i++) texels.push_back(0xFF000000 | (i * 0x9E3779B1u) >> 8);
    const auto texel = [&](int x, int y) {
        const uint32_t v = texels[y * side + x];
        return float4{float(v & 0xFF), float(v >> 8 & 0xFF), float(v >> 16 & 0xFF), 255} / 255.0f;
    };

    enum Filter { Point, ThreePoint, Linear, Average };
    // ThreePoint and Linear have the same bits; what tells them apart is the flag LinearFiltering
    // set below.
    constexpr uint32_t filterBits[] = {0, 0x2000, 0x2000, 0x3000};
    struct Address {
        uint32_t modes;
        int mask, clampSize;
    };
    // Repeated, mirrored and clamped, with a repetition as wide as the texture or half of it. Two
    // of the clamped ones have their limit inside the texture, at 5 and 7 texels.
    const Address addresses[] = {{0, 8, 8}, {0, 4, 8}, {1, 8, 8}, {1, 4, 8},
                                 {2, 0, 8}, {2, 0, 5}, {2, 4, 8}, {3, 4, 7}};
    constexpr int32_t cell = 16;

    for (const Filter filter : {Point, ThreePoint, Linear, Average}) {
        for (size_t first = 0; first < std::size(addresses); first += 4) {
            std::vector<Draw> draws;
            for (int i = 0; i < 4; i++) {
                const Address& address = addresses[first + i];
                // 20 texels over 16 pixels are 1.25 a pixel across, and 12 over 16 are 0.75 down.
                // The range starts before the texture and, across, ends beyond its 8 texels.
                Draw draw{.rect = {i % 2 * cell, i / 2 * cell, i % 2 * cell + cell, i / 2 * cell + cell},
                          .uv0 = {-4.5f, -4.5f},
                          .uv1 = {15.5f, 7.5f},
                          .params = state(texelOnly, 0, filterBits[filter]),
                          .tiles = {clampedTile(side, side, texels)}};
                if (filter == Linear) draw.params.flags |= RenderFlag::LinearFiltering;
                RDPTile& tile = draw.tiles[0].rdp;
                tile.cms = tile.cmt = address.modes;
                tile.masks = tile.maskt = uint32_t(address.mask);
                // In quarters of a texel and naming the last one: 8 texels end at 28.
                tile.lrs = tile.lrt = float(address.clampSize - 1) * 4;
                draws.push_back(draw);
            }
            const std::vector<uint32_t> picture = drawBothWays(draws);
            for (uint32_t pixel = 0; pixel < size * size; pixel++) {
                // Two cells a row and two rows, so the picture may not be wider than 32 pixels.
                const int x = int(pixel % size), y = int(pixel / size), cellIndex = x / cell + y / cell * 2;
                const Address& address = addresses[first + cellIndex];
                // The coordinate is taken at the pixel's upper left corner and not at its centre.
                const float s = -4.5f + float(x % cell) * 1.25f, t = -4.5f + float(y % cell) * 0.75f;
                // A plain conversion would turn -4.5 into -4 and leave a negative fraction.
                const int s0 = int(std::floor(s)), t0 = int(std::floor(t));
                const float fs = s - float(s0), ft = t - float(t0);
                const auto at = [&](int ds, int dt) {
                    return texel(addressed(s0 + ds, address.modes, address.mask, address.clampSize),
                                 addressed(t0 + dt, address.modes, address.mask, address.clampSize));
                };
                float4 expected = at(0, 0);
                // Three-point mixing uses the triangle in which the point lies. Fractions of 0.25
                // and 0.25 give half of the upper left texel and a quarter of each neighbour; 0.75
                // and 0.5 start from the lower right one and give a quarter of it, a quarter of
                // the lower left and half of the upper right. Average takes the mean of four at
                // the exact middle and is three-point elsewhere.
                if (filter == Linear) expected = lerp(lerp(at(0, 0), at(1, 0), fs), lerp(at(0, 1), at(1, 1), fs), ft);
                else if (filter == Average && fs == 0.5f && ft == 0.5f)
                    expected = (at(0, 0) + at(1, 0) + at(0, 1) + at(1, 1)) * 0.25f;
                else if (filter != Point && fs + ft < 1)
                    expected = at(0, 0) + (at(1, 0) - at(0, 0)) * fs + (at(0, 1) - at(0, 0)) * ft;
                else if (filter != Point)
                    expected = at(1, 1) + (at(0, 1) - at(1, 1)) * (1 - fs) + (at(1, 0) - at(1, 1)) * (1 - ft);
                const auto near = isNear(picture[pixel], packed(expected), 2);
                ASSERT_TRUE(near) << "filter " << filter << ", address " << first + cellIndex << ", texel " << s << ", "
                                  << t;
            }
        }
    }
}

TEST_F(Raster, WorksOutAlphaAndCoverage) {
    constexpr uint32_t coverageFromAlpha = 0x1000, alphaFromCoverage = 0x2000, wrap = 0x100, save = 0x300;
    // The background has an alpha of its own, 0x40, which tells whether coverage replaces it or
    // leaves it alone.
    constexpr uint32_t background = 0x4000FF00, blended = forceBlend | blender(0, 0, 0, 1, 0);
    struct Case {
        const char* name;
        float alpha;
        uint32_t omL;
        uint32_t expected;
    };
    // Coverage ends up in the picture's alpha. Where it comes from alpha, the expected values are
    // sevenths: 0x24 is one and 0x6D three, as 0.2 * 7 = 1.4 and 0.5 * 7 = 3.5 rounded down. 0.11
    // * 7 is below one, and the background stays. In the last two cases full or half red tells
    // whether the blender mixed with the full coverage or with the alpha of 0.5.
    const Case cases[] = {
        {"coverage replaces the image's alpha", 0.5f, 0, 0xFF0000FF},
        {"is added to it", 0.5f, wrap, 0xFF0000FF},
        {"or leaves it alone", 0.5f, save, 0x400000FF},
        {"too little alpha covers nothing", 0.11f, coverageFromAlpha, background},
        {"a little more covers an eighth", 0.2f, coverageFromAlpha, 0x240000FF},
        {"coverage in place of alpha", 0.5f, blended | alphaFromCoverage, 0xFF0000FF},
        {"unless it comes from alpha", 0.5f, blended | alphaFromCoverage | coverageFromAlpha, 0x6D008080},
    };
    std::vector<Draw> draws;
    for (const Case& each : cases) {
        const int32_t x = int32_t(draws.size());
        draws.push_back(
            {.rect = {x, 0, x + 1, 1}, .color = {1, 0, 0, each.alpha}, .params = state(shadeOnly, each.omL)});
    }
    // highlightColor has red in its highest byte and alpha in its lowest, the other way round from
    // the picture. This is blue with a share of 0x80, which leaves 0x7F of the red.
    draws.push_back(
        {.rect = {20, 0, 21, 1}, .color = {1, 0, 0, 1}, .params = state(shadeOnly), .highlightColor = 0x0000FF80});
    const std::vector<uint32_t> picture = drawBothWays(draws, background);
    for (size_t i = 0; i < std::size(cases); i++) EXPECT_TRUE(isNear(picture[i], cases[i].expected)) << cases[i].name;
    EXPECT_TRUE(isNear(picture[20], 0xFF80007F)) << "highlighted";
}

TEST_F(Raster, MakesNoise) {
    const auto mean = [](const std::vector<uint32_t>& picture) {
        double sum = 0;
        for (const uint32_t pixel : picture) sum += pixel & 0xFF;
        return sum / double(picture.size());
    };
    const Draw all{.rect = {0, 0, size, size}, .color = {1, 0, 0, 0.25f}, .params = state(shadeOnly, 3)};
    EXPECT_NEAR(mean(drawBothWays({all})), 255 * 0.25, 12) << "as many pixels stay as alpha says";
    Draw noise = all;
    noise.params = state({.color = {Input::Noise_A, Input::Zero_AB, Input::PrimitiveLODFraction_C, Input::Zero_D}});
    // The factor in slot c; at 1 the noise comes through in full, with a mean of half of 255.
    noise.rdp.primLOD = {1, 0};
    EXPECT_NEAR(mean(drawBothWays({noise})), 127.5, 12);

    // Noise over a finished draw goes up and down by up to three and a half steps, or only down by up to seven.
    Draw grey = all;
    grey.color = {0.5f, 0.5f, 0.5f, 1};
    grey.params = state(shadeOnly);
    Draw add = grey, subtract = grey, subtractOnly = grey;
    add.pipeline = cache->getUbershader()->postBlendAddPipeline.get();
    subtract.pipeline = cache->getUbershader()->postBlendSubtractPipeline.get();
    subtractOnly.pipeline = cache->getUbershader()->postBlendSubtractOnlyPipeline.get();
    // The noise pipelines change what is already in the picture, so grey has to be drawn first.
    const std::vector<uint32_t> dithered = draw({grey, add, subtract}, With::Ubershader),
                                darker = draw({grey, subtractOnly}, With::Ubershader);
    EXPECT_NEAR(mean(dithered), 128, 0.6);
    EXPECT_NEAR(mean(darker), 128 - 3.5, 0.6);
    for (const uint32_t pixel : dithered) ASSERT_TRUE(isNear(pixel, 0xFF808080, 4));
    // A picture without noise would have the right mean too, so more than half of the pixels have
    // to differ from the grey.
    EXPECT_GT(std::count_if(dithered.begin(), dithered.end(), [](uint32_t pixel) { return pixel != 0xFF808080; }),
              size * size / 2);

    // Also where a microcode draws what is nearer than the near plane.
    const auto corner = [](float x, float y) { return Vertex{{x, y, -0.5f, 1}, {}, {0.5f, 0.5f, 0.5f, 1}}; };
    for (Draw* each : {&grey, &subtractOnly}) {
        each->triangles = {corner(0, 0), corner(2 * size, 0), corner(0, 2 * size)};
        // Both draws need the flag, or the noise would be clipped where the grey isn't.
        each->params.flags |= RenderFlag::NoNearClipping;
    }
    EXPECT_NEAR(mean(draw({grey, subtractOnly}, With::Ubershader)), 128 - 3.5, 0.6);
}

// A row of pixels that shows texels of a row of 16, each of a grey of its own.
uint32_t grey(uint32_t texel) { return 0xFF000000 | texel * 0x0F0F0F; }

Tile greyTile(uint32_t width = 16) {
    std::vector<uint32_t> texels;
    for (uint32_t i = 0; i < width; i++) texels.push_back(grey(i));
    return clampedTile(width, 1, texels);
}

TEST_F(Raster, PlacesTiles) {
    struct Case {
        const char* name;
        float start, step; // texture coordinates along the row
        std::function<void(Tile&)> change;
        std::array<uint32_t, 4> expected; // texels
    };
    // Shifted right, the coordinates 2, 3, 4, 5 become 1, 1.5, 2, 2.5; shifted left, 8, 12, 16,
    // 20, of which the last two are held at 15. Corners are in quarters of a texel. In a copy with
    // twice the texels lrs still counts the original's, so 7 * 4 is the end of 8. Repeating goes
    // by the original's width as well: coordinates 6 to 9 become 6, 7, 0, 1 and are then doubled.
    const Case cases[] = {
        {"plain", 2, 1, [](Tile&) {}, {2, 3, 4, 5}},
        {"upper left corner", 2, 1, [](Tile& tile) { tile.rdp.uls = 2 * 4, tile.rdp.lrs += 2 * 4; }, {0, 1, 2, 3}},
        {"shifted right", 2, 1, [](Tile& tile) { tile.rdp.shifts = 0.5f; }, {1, 1, 2, 2}},
        {"shifted left", 2, 1, [](Tile& tile) { tile.rdp.shifts = 4; }, {8, 12, 15, 15}},
        {"a copy with twice the texels",
         2,
         1,
         [](Tile& tile) { tile.gpu.ulScaleX = tile.gpu.tcScaleX = 2, tile.rdp.lrs = 7 * 4; },
         {4, 6, 8, 10}},
        {"the same between its texels",
         2,
         0.5f,
         [](Tile& tile) { tile.gpu.ulScaleX = tile.gpu.tcScaleX = 2, tile.rdp.lrs = 7 * 4; },
         {4, 5, 6, 7}},
        {"a copy repeats after its own width",
         6,
         1,
         [](Tile& tile) { tile.gpu.tcScaleX = 2, tile.rdp.cms = 0, tile.rdp.masks = 8; },
         {12, 14, 0, 2}},
        {"every second texel", 2, 0.5f, [](Tile& tile) { tile.gpu.maskX = ~1u; }, {2, 2, 2, 2}},
        {"every second texel from the first on",
         3,
         1,
         [](Tile& tile) { tile.gpu.maskX = ~1u, tile.gpu.shiftX = 1; },
         {3, 3, 5, 5}},
        {"the second of two texels in a copy with twice as many", // odd places, however large the copy
         1,
         2,
         [](Tile& tile) {
             // ulScaleX isn't changed here, so the corner at texel 1 comes off after the doubling:
             // 1, 3, 5, 7 become 2 - 1 = 1, 5, 9 and 13.
             tile.rdp.uls = 4, tile.rdp.lrs = 8 * 4;
             // maskX clears the lowest bit of what is left after shiftX, which is then added
             // again. Odd places stay as they are, while a 4 would become 3.
             tile.gpu.tcScaleX = 2, tile.gpu.maskX = ~1u, tile.gpu.shiftX = 1;
         },
         {1, 5, 9, 13}},
    };
    std::vector<Draw> draws;
    for (const Case& each : cases) {
        const int32_t y = int32_t(draws.size());
        Draw draw{.rect = {0, y, 4, y + 1},
                  .uv0 = {each.start, 0},
                  .uv1 = {each.start + 4 * each.step, 0},
                  .params = state(texelOnly),
                  .tiles = {greyTile()}};
        each.change(draw.tiles[0]);
        draws.push_back(draw);
    }
    const std::vector<uint32_t> picture = drawBothWays(draws);
    for (uint32_t y = 0; y < std::size(cases); y++)
        for (uint32_t x = 0; x < 4; x++)
            EXPECT_TRUE(isNear(picture[y * size + x], grey(cases[y].expected[x]))) << cases[y].name << ", pixel " << x;
}

TEST_F(Raster, KeepsTexelsOfTheConsolesPixelsOnALargerScreen) {
    // 8 pixels show 4 texels, half a texel each. Without a filter both rows look the same on the
    // larger screen, because x / 4 / 2 and x / 8 agree.
    Draw draw{.rect = {0, 0, 8, 1}, .uv1 = {4, 0}, .params = state(texelOnly), .tiles = {greyTile()}};
    Draw upscaled = draw;
    upscaled.rect = {0, 1, 8, 2};
    upscaled.params.flags |= RenderFlag::Upscale;
    constexpr uint32_t scale = 4, width = size * scale;
    const std::vector<uint32_t> picture = drawBothWays({draw, upscaled}, 0, scale);
    for (uint32_t x = 0; x < 8 * scale; x++) {
        EXPECT_TRUE(isNear(picture[x], grey(x / scale / 2))) << x;
        EXPECT_TRUE(isNear(picture[scale * width + x], grey(x / (2 * scale)))) << x;
    }
    // With the filter on the difference shows: steps, or a smooth way from texel to texel.
    draw.params.omH |= 0x2000;
    upscaled.params.omH |= 0x2000;
    const std::vector<uint32_t> filtered = drawBothWays({draw, upscaled}, 0, scale);
    const auto grown = [](float texel) { return packed({texel * 15 / 255, texel * 15 / 255, texel * 15 / 255, 1}); };
    // Screen pixels 12 to 15 belong to the console's pixel 3. Without Upscale they share the
    // coordinate 1.5; with it pixel 13 has 13 / 4 / 2 = 1.625. The second rectangle starts at row
    // 4 of the picture, hence scale * width.
    for (uint32_t x = 0; x < 6 * scale; x++) {
        EXPECT_TRUE(isNear(filtered[x], grown(float(x / scale) / 2))) << x;
        EXPECT_TRUE(isNear(filtered[scale * width + x], grown(float(x) / scale / 2))) << x;
    }
}

TEST_F(Raster, ChoosesTheLevelOfDetail) {
    // Three tiles, each of one colour. The fraction goes out as the share of the second tile.
    constexpr uint32_t lod = 0x10000, sharpen = 0x20000, detail = 0x40000;
    constexpr uint32_t colors[] = {0xFF000000, 0xFF008000, 0xFF00FF00};
    struct Case {
        const char* name;
        float texelsPerPixel;
        uint32_t omH;
        float leastLevel;
        uint32_t green; // expected
    };
    // The whole level is the power of two below the texels per pixel and the rest is linear: 3 is
    // level 1 and a half, halfway from 0x80 to 0xFF. Detail moves the choice on by one tile, so
    // 1.5 mixes the second and third. Magnified to 0.5 it mixes the first two by half, and a
    // leastLevel of 0.5 raises 0.25 to that.
    const Case cases[] = {
        {"largest", 1, lod, 0, 0},
        {"between two", 1.5f, lod, 0, 0x40},
        {"second", 2, lod, 0, 0x80},
        {"far between", 3, lod, 0, 0xC0},
        {"last", 8, lod, 0, 0xFF},
        {"magnified", 0.5f, lod, 0, 0},
        {"sharpened", 0.5f, lod | sharpen, 0, 0},
        {"detail", 0.5f, lod | detail, 0, 0x40},
        {"detail far away", 1.5f, lod | detail, 0, 0xC0},
        {"least level", 0.25f, lod | detail, 0.5f, 0x40},
    };
    // The mixing stands in the first cycle, since the second sees the texels exchanged; that one
    // just hands the result on.
    const Cycle blendTexels{.color = {Input::Texel1, Input::Texel0, Input::LODFraction_C, Input::Texel0}};
    std::vector<Draw> draws;
    for (const Case& each : cases) {
        const int32_t y = int32_t(draws.size()) * 2;
        // Two pixels each way, so that the coordinate changes by texelsPerPixel from one pixel to
        // the next.
        Draw draw{.rect = {0, y, 2, y + 2},
                  .uv1 = {2 * each.texelsPerPixel, 2 * each.texelsPerPixel},
                  .rdp = {.primLOD = {0, each.leastLevel}}};
        draw.params = {.omH = twoCycles | each.omH};
        setCombiner(draw.params, blendTexels,
                    {.color = {Input::Zero_AB, Input::Zero_AB, Input::Zero_C, Input::Combined}});
        for (const uint32_t color : colors) draw.tiles.push_back(clampedTile(1, 1, {color}));
        draws.push_back(draw);
    }
    const std::vector<uint32_t> picture = drawBothWays(draws);
    for (uint32_t i = 0; i < std::size(cases); i++)
        EXPECT_TRUE(isNear(picture[i * 2 * size], 0xFF000000 | cases[i].green << 8, 2)) << cases[i].name;
}

// A triangle over the upper left half of a square.
std::vector<Vertex> triangle(float x, float y, float side, float depth, float4 color = {1, 0, 0, 1}) {
    // The order of the corners makes this a front face; swapping two of them turns it round.
    return {{{x, y, depth, 1}, {}, color}, {{x, y + side, depth, 1}, {}, color}, {{x + side, y, depth, 1}, {}, color}};
}

TEST_F(Raster, DrawsTrianglesByDepth) {
    constexpr uint32_t compare = 0x10, update = 0x20, decal = 0xC00, primitiveDepth = 4;
    const auto draw = [](std::vector<Vertex> vertices, uint32_t omL, uint32_t flags = RenderFlag::SmoothShading) {
        Draw draw{.triangles = std::move(vertices), .params = state(shadeOnly, omL)};
        draw.params.flags = flags | RenderFlag::Upscale;
        // A decal is compared with the depth already there, so such a draw is marked as reading
        // it. The mask has two bits, and both have to be set.
        draw.readsDepth = (omL & decal) == decal;
        return draw;
    };
    constexpr float4 greenShade{0, 1, 0, 1}, blueShade{0, 0, 1, 1};
    constexpr uint32_t culled = RenderFlag::SmoothShading | RenderFlag::Culling;

    struct Case {
        const char* name;
        std::function<std::vector<Draw>(float x, float y)> make;
        uint32_t expected;
    };
    const Case cases[] = {
        {"near before far",
         [&](float x, float y) {
             return std::vector{draw(triangle(x, y, 6, 0.3f), compare | update),
                                draw(triangle(x, y, 6, 0.6f, greenShade), compare | update)};
         },
         red},
        {"far before near",
         [&](float x, float y) {
             return std::vector{draw(triangle(x, y, 6, 0.6f, greenShade), compare | update),
                                draw(triangle(x, y, 6, 0.3f), compare | update)};
         },
         red},
        {"without update the far one wins",
         [&](float x, float y) {
             return std::vector{draw(triangle(x, y, 6, 0.3f), compare),
                                draw(triangle(x, y, 6, 0.6f, greenShade), compare)};
         },
         green},
        {"decal on its surface",
         [&](float x, float y) {
             // The decal lies 0.00005 behind the surface and still shows. The one in the next case
             // is 0.1 nearer and doesn't, since a decal needs nearly the same depth.
             return std::vector{draw(triangle(x, y, 6, 0.5f), compare | update),
                                draw(triangle(x, y, 6, 0.50005f, greenShade), compare | decal)};
         },
         green},
        {"decal far from it",
         [&](float x, float y) {
             return std::vector{draw(triangle(x, y, 6, 0.5f), compare | update),
                                draw(triangle(x, y, 6, 0.4f, greenShade), compare | decal)};
         },
         red},
        {"primitive depth",
         [&](float x, float y) {
             std::vector draws{draw(triangle(x, y, 6, 0.5f), compare | update),
                               draw(triangle(x, y, 6, 0.9f, greenShade), compare | primitiveDepth)};
             // Takes the place of the vertices' 0.9, which would fail against 0.5.
             draws[1].rdp.primDepth = {0.2f, 0};
             return draws;
         },
         green},
        {"decal as far off as its primitive slope allows",
         [&](float x, float y) {
             std::vector draws{draw(triangle(x, y, 6, 16384.0f / 32768), compare | update),
                               draw(triangle(x, y, 6, 0, greenShade), compare | decal | primitiveDepth)};
             // About 48 steps of depth nearer than the surface, with a slope of 64 that allows it.
             // The depth 0 of the vertices plays no part.
             draws[1].rdp.primDepth = {(16384.0f - 48) / 32767, 64.0f / 65535};
             return draws;
         },
         green},
        {"front face", [&](float x, float y) { return std::vector{draw(triangle(x, y, 6, 0.5f), 0, culled)}; }, red},
        {"back face",
         [&](float x, float y) {
             auto vertices = triangle(x, y, 6, 0.5f);
             std::swap(vertices[0], vertices[1]);
             return std::vector{draw(vertices, 0, culled)};
         },
         white},
        {"behind the near plane", [&](float x, float y) { return std::vector{draw(triangle(x, y, 6, -0.1f), 0)}; },
         white},
        {"behind it without clipping",
         [&](float x, float y) {
             return std::vector{
                 draw(triangle(x, y, 6, -0.1f), 0, RenderFlag::SmoothShading | RenderFlag::NoNearClipping)};
         },
         red},
        {"flat shading",
         [&](float x, float y) {
             auto vertices = triangle(x, y, 6, 0.5f, blueShade);
             // The first corner's colour goes for the whole triangle, as the flag SmoothShading is
             // missing.
             vertices[0].color = greenShade;
             return std::vector{draw(vertices, 0, 0)};
         },
         green},
    };
    std::vector<Draw> draws;
    // Cells of 8 pixels, four to a row. The pixel looked at below is one in from the cell's
    // corner, inside a triangle of side 6.
    for (size_t i = 0; i < std::size(cases); i++)
        for (const Draw& each : cases[i].make(float(i % 4) * 8, float(i / 4) * 8)) draws.push_back(each);
    const std::vector<uint32_t> picture = drawBothWays(draws, white);
    for (size_t i = 0; i < std::size(cases); i++)
        EXPECT_TRUE(isNear(picture[(i / 4 * 8 + 1) * size + i % 4 * 8 + 1], cases[i].expected)) << cases[i].name;
}

TEST_F(Raster, FindsTexturesInAnArray) {
    std::vector<Draw> draws;
    for (int32_t i = 0; i < 12; i++) {
        Draw draw{.rect = {i, 0, i + 1, 1},
                  .params =
                      state({.color = {Input::Texel0, Input::Texel1, Input::PrimitiveLODFraction_C, Input::Texel1}}),
                  .rdp = {.primLOD = {0.5f, 0}}};
        // (Texel0 - Texel1) * 0.5 + Texel1 is the mean of the two, so draw i has i * 10 of red
        // from its first tile and i * 10 of green from its second. A texture of another draw would
        // change one of them.
        draw.tiles = {clampedTile(1, 1, {0xFF000000 | uint32_t(i) * 20}),
                      clampedTile(1, 1, {0xFF000000 | uint32_t(i) * 20 << 8})};
        draws.push_back(draw);
    }
    // A texture that only its memory holds.
    Tile raw{.width = 4, .height = 1, .tmem = std::vector<uint8_t>(4096)};
    raw.rdp = {.fmt = 4, .siz = 1, .stride = 8, .address = 16, .shifts = 1, .shiftt = 1, .lrs = 12, .cms = 2, .cmt = 2};
    raw.gpu.flags = GPUTile::RawTMEM;
    // The tile's address is 16, so its four texels begin there. A byte comes out as a grey: 50 as
    // 0x323232.
    for (uint8_t i = 0; i < 4; i++) raw.tmem[16 + i] = uint8_t(50 + i * 50);
    Draw rawDraw{.rect = {0, 1, 4, 2}, .uv1 = {4, 0}, .params = state(texelOnly), .tiles = {raw}};
    rawDraw.params.flags = RenderFlag::ExceedsTMEM;
    draws.push_back(rawDraw);

    for (const std::vector<uint32_t>& picture : {draw(draws, With::TextureArray), drawBothWays(draws)}) {
        for (uint32_t i = 0; i < 12; i++) EXPECT_TRUE(isNear(picture[i], 0xFF000000 | i * 10 << 8 | i * 10)) << i;
        for (uint32_t i = 0; i < 4; i++)
            EXPECT_TRUE(isNear(picture[size + i], 0xFF000000 | (50 + i * 50) * 0x010101)) << i;
    }
}

// The GPU's samplers give what the shader works out itself.
TEST_F(Raster, SamplesTexturesWithTheGPU) {
    // Anisotropic samplers of software drivers blur even what lies straight before them.
    const auto replaceSampler = [&](std::unique_ptr<RenderSampler>& sampler, RenderTextureAddressMode u,
                                    RenderTextureAddressMode v) {
        sampler = device->createSampler({.addressU = u, .addressV = v});
    };
    // The usual library is put aside while the samplers are replaced, and brought back at the end.
    auto usualLibrary = std::move(library);
    library = std::make_unique<ShaderLibrary>(false, false);
    library->setupSamplers(*device);
    using enum RenderTextureAddressMode;
    SamplerSet& linear = library->linear;
    // In the order of addressModes, u by i / 3 and v by i % 3: number 5 is mirrorClamp. The tiles
    // below count the same way, and nativeSampler does so from 1.
    std::unique_ptr<RenderSampler>* const samplers[] = {&linear.wrapWrap,   &linear.wrapMirror,   &linear.wrapClamp,
                                                        &linear.mirrorWrap, &linear.mirrorMirror, &linear.mirrorClamp,
                                                        &linear.clampWrap,  &linear.clampMirror,  &linear.clampClamp};
    constexpr RenderTextureAddressMode addressModes[] = {WRAP, MIRROR, CLAMP};
    for (int i = 0; i < 9; i++) replaceSampler(*samplers[i], addressModes[i / 3], addressModes[i % 3]);

    std::vector<uint32_t> texels;
    for (uint32_t i = 0; i < 8 * 8; i++) texels.push_back(0xFF000000 | (i * 0x9E3779B1u) >> 8);
    for (const uint32_t omH : {0u, 0x2000u}) {
        std::vector<Draw> draws;
        for (int32_t i = 0; i < 9; i++) {
            const int32_t x = i % 3 * 10, y = i / 3 * 10;
            Draw draw{.rect = {x, y, x + 10, y + 10},
                      .uv0 = {-9.75f, -9.75f},
                      .uv1 = {22.25f, 14.25f},
                      .params = state(texelOnly, 0, omH),
                      .tiles = {clampedTile(8, 8, texels)}};
            // The GPU's filter mixes four texels, so the shader has to be told to do so too
            // instead of mixing three.
            draw.params.flags = RenderFlag::LinearFiltering | RenderFlag::Upscale;
            RDPTile& tile = draw.tiles[0].rdp;
            tile.cms = uint32_t(i / 3), tile.cmt = uint32_t(i % 3); // repeated, mirrored, clamped
            tile.masks = tile.cms == 2 ? 0 : 8, tile.maskt = tile.cmt == 2 ? 0 : 8;
            draws.push_back(draw);
        }
        // nativeSampler isn't set yet, so this is what the shader works out itself.
        const std::vector<uint32_t> expected = draw(draws, With::OneTexture);
        for (size_t i = 0; i < draws.size(); i++) draws[i].tiles[0].rdp.nativeSampler = uint32_t(i + 1);
        const std::vector<uint32_t> picture = draw(draws, With::OneTexture);
        for (size_t i = 0; i < picture.size(); i++)
            ASSERT_TRUE(isNear(picture[i], expected[i], 3))
                << "other mode " << omH << ", pixel " << i % size << ", " << i / size;
    }
    library = std::move(usualLibrary);
}

class MultisampledRaster : public RasterTest {
protected:
    void SetUp() override {
        // Has to stand before the base's SetUp(), which needs the count. Once there is a library,
        // the first test has set it already.
        if (!library) sampleCount = 4;
        RasterTest::SetUp();
    }
};

TEST_F(MultisampledRaster, SmoothsEdges) {
    constexpr uint32_t compare = 0x10, update = 0x20, decal = 0xC00;
    Draw surface{.triangles = triangle(0, 0, 16, 0.5f), .params = state(shadeOnly, compare | update)};
    surface.params.flags = RenderFlag::SmoothShading | RenderFlag::Upscale;
    Draw mark = surface;
    mark.triangles = triangle(2, 2, 6, 0.5f, {0, 0, 1, 1});
    mark.params.omL = compare | decal;
    mark.readsDepth = true;
    const std::vector<uint32_t> picture = drawBothWays({surface, mark}, green);
    EXPECT_TRUE(isNear(picture[size + 1], red));
    EXPECT_TRUE(isNear(picture[3 * size + 3], blue)) << "a decal";
    EXPECT_TRUE(isNear(picture[16 * size + 16], green));
    // The long edge runs where x + y = 16, and pixel 7, 8 lies across it, with corners from 15 to
    // 17. Its four samples fall on both sides, so neither red nor green may be missing.
    const uint32_t edge = picture[8 * size + 7], reds = edge & 0xFF, greens = edge >> 8 & 0xFF;
    EXPECT_TRUE(reds > 40 && reds < 215 && greens > 40 && greens < 215)
        << "half of the pixel is covered: " << std::hex << edge;
}

/// Pictures are drawn in tiles side by side, between which nothing of what was there may be seen.
TEST_F(MultisampledRaster, CoversWholePixels) {
    constexpr uint32_t side = 4;
    // The colour follows from the place in the whole picture, in steps of 7 that fit a byte up to
    // place 36. Its green is zero, so the green background would show in a gap.
    const auto texel = [](uint32_t x, uint32_t y) { return 0xFF000000 | x * 7 << 16 | y * 7; };
    std::vector<Draw> tiles;
    for (uint32_t y = 0; y < size; y += side)
        for (uint32_t x = 0; x < size; x += side) {
            std::vector<uint32_t> texels;
            for (uint32_t i = 0; i < side * side; i++) texels.push_back(texel(x + i % side, y + i / side));
            tiles.push_back({.rect = {int32_t(x), int32_t(y), int32_t(x + side), int32_t(y + side)},
                             .uv1 = {side, side},
                             .params = state(texelOnly),
                             .tiles = {clampedTile(side, side, texels)}});
        }
    for (const uint32_t filter : {0u, 0x2000u}) { // nearest texels, and mixed ones
        for (Draw& tile : tiles) {
            tile.params.omH = filter;
            tile.params.flags = RenderFlag::Upscale;
        }
        for (const uint32_t scale : {1u, 4u}) {
            const std::vector<uint32_t> picture = drawBothWays(tiles, green, float(scale));
            for (uint32_t i = 0; i < picture.size(); i++) {
                const uint32_t x = i % (size * scale), y = i / (size * scale);
                // On a larger screen the filter mixes neighbours, which differ by 7, hence the
                // allowance of 8. At scale 1 it lands on whole texels and gives them unchanged.
                ASSERT_TRUE(isNear(picture[i], texel(x / scale, y / scale), filter && scale > 1 ? 8 : 1))
                    << "scale " << scale << ", pixel " << x << ", " << y;
            }
        }
    }
}

} // namespace

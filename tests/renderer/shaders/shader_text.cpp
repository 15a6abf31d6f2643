/*
 * Checks what leads from the console's registers to a shader and its pipeline, without a device:
 * the text generated for a state, the compiler's arguments, the settings for blending and depth,
 * and the places of the samples. Each test calls its functions directly and compares the results
 * with fixed values. The tests share no state and need no order. Texts are compared literally, so
 * a change of spacing in the generator shows up here too.
 */
#include "renderer/shaders/raster_shader.hpp"
#include "renderer/shaders/raster_shader_text.hpp"
#include "renderer/shaders/shader_compiler.hpp"

#include <gtest/gtest.h>

using namespace Ulvo;

namespace {

TEST(ShaderText, HasTheStateInIt) {
    EXPECT_EQ(toShaderText({.ccL = 3, .ccH = 4, .omL = 1, .omH = 2, .flags = 0xFFFFFFFF}),
              "RenderParams rp;rp.omL = 1U;rp.omH = 2U;rp.ccL = 3U;rp.ccH = 4U;rp.flags = 4294967295;");

    const RasterShaderText flat = generateShaderText({}),
                           smooth = generateShaderText({.flags = RenderFlag::SmoothShading});
    const auto has = [](const std::string& text, const char* part) { return text.find(part) != text.npos; };
    // The number is the length of all the text before this function, so any change to the header's
    // length has to be followed here.
    EXPECT_EQ(flat.vertex.find("RenderParams getRenderParams() {"), 353) << "after the header";
    EXPECT_TRUE(has(flat.vertex, "rp.flags = 0;; return rp; }void RasterVS("));
    EXPECT_TRUE(has(flat.vertex, "oSmoothColor : COLOR0, out float4 oFlatColor : COLOR1) {   RasterVS("));
    EXPECT_TRUE(has(flat.pixel, "COLOR0, nointerpolation in float4 vertexFlatColor : COLOR1, out float4 pixelColor"));
    // The shader's body has a flat colour in either case. Without SmoothShading it is passed on as
    // COLOR1; with it, the vertex shader keeps it in a local variable and the pixel shader takes
    // the smooth colour for it.
    EXPECT_TRUE(has(smooth.vertex, "oSmoothColor : COLOR0) { float4 oFlatColor;   RasterVS("));
    EXPECT_TRUE(has(smooth.pixel, "SV_TARGET1) {float4 vertexFlatColor = vertexSmoothColor;   float4 resultColor;"));
}

TEST(ShaderCompiler, KnowsItsArgumentsButCompilesNothing) {
    using Arguments = std::vector<std::string>;
    EXPECT_EQ(ShaderCompiler::arguments("vs_6_3", RenderShaderFormat::SPIRV),
              (Arguments{"-Qstrip_debug", "-spirv", "-fvk-use-dx-layout", "-fvk-invert-y"}));
    EXPECT_EQ(ShaderCompiler::arguments("lib_6_3", RenderShaderFormat::SPIRV),
              (Arguments{"-Qstrip_debug", "-spirv", "-fvk-use-dx-layout", "-fspv-target-env=vulkan1.1spirv1.4",
                         "-fspv-extension=SPV_KHR_ray_tracing"}));
    EXPECT_EQ(ShaderCompiler::arguments("ps_6_3", RenderShaderFormat::SPIRV),
              (Arguments{"-Qstrip_debug", "-spirv", "-fvk-use-dx-layout"}));
    EXPECT_EQ(ShaderCompiler::arguments("ps_6_3", RenderShaderFormat::DXIL),
              (Arguments{"-Qstrip_debug", "-Qstrip_reflect"}));
    EXPECT_THROW(ShaderCompiler().compile("", "PSMain", "lib_6_3", RenderShaderFormat::DXIL), std::runtime_error);
}

TEST(RasterPipeline, FollowsTheConsolesRegisters) {
    constexpr uint32_t twoCycles = 0x100000, copy = 0x200000, force = 0x4000, compare = 0x10, update = 0x20,
                       decal = 0xC00;
    // The second cycle's fields lie two bits below the first's: P at bits 30 and 28, M at 22 and
    // 20. A 3 fills both bits of its field.
    constexpr uint32_t firstP = 1u << 30, firstA3 = 3u << 26, firstM = 1u << 22, lastP = 1u << 28, lastM = 1u << 20,
                       lastB3 = 3u << 16;
    struct Case {
        const char* name;
        uint32_t omL, omH;
        bool alphaBlend, depthTest, depthWrite;
    };
    // Neighbouring cases differ by little, to show which bit decides. P with A3 turns blending on,
    // and adding force turns it off again, as the memory's share is then zero. With two cycles,
    // memory in either one is enough for blending. Copy mode overrides both the depth bits and the
    // blender's.
    const Case cases[] = {
        {"nothing", 0, 0, false, false, false},
        {"memory passes", firstP | firstA3, 0, true, false, false},
        {"memory times zero", firstP | firstA3 | force, 0, false, false, false},
        {"memory mixed in", firstM | force, 0, true, false, false},
        {"memory mixed into the first of two", firstM, twoCycles, true, false, false},
        {"the second cycle decides", lastP, twoCycles, true, false, false},
        {"memory times zero in the second", lastM | lastB3 | force, twoCycles, false, false, false},
        {"depth", compare | update, 0, false, true, true},
        {"decal", compare | update | decal, 0, false, false, false},
        {"copy", compare | update | firstP, copy, false, false, false},
    };
    for (const Case& each : cases) {
        const RasterPipelineSetup setup({.omL = each.omL, .omH = each.omH}, {});
        EXPECT_EQ(setup.alphaBlend, each.alphaBlend) << each.name;
        EXPECT_EQ(setup.depthTest, each.depthTest) << each.name;
        EXPECT_EQ(setup.depthWrite, each.depthWrite) << each.name;
    }
}

TEST(Multisampling, PutsSamplesAllOverThePixel) {
    for (const uint32_t count : {2u, 4u, 8u}) {
        const RenderMultisampling multisampling = makeMultisampling(count, true);
        EXPECT_EQ(multisampling.sampleCount, count);
        EXPECT_TRUE(multisampling.sampleLocationsEnabled);
        int x = 0, y = 0;
        // Locations count from the pixel's middle, with both signs. A sum of at most count on each
        // axis keeps their mean within one unit of it: for 4 samples the sum may reach 4.
        for (uint32_t i = 0; i < count; i++)
            x += multisampling.sampleLocations[i].x, y += multisampling.sampleLocations[i].y;
        EXPECT_LE(std::max(std::abs(x), std::abs(y)), int(count)) << "their middle is the pixel's";
    }
    EXPECT_EQ(makeMultisampling(4, false).sampleCount, 4) << "at the places that the device has for them";
    EXPECT_FALSE(makeMultisampling(4, false).sampleLocationsEnabled);
    EXPECT_FALSE(makeMultisampling(1, true).sampleLocationsEnabled);
}

} // namespace

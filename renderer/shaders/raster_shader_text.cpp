/*
 * Writes a render state out as HLSL source for a vertex and a pixel shader. Both texts start with
 * the same helpers and a getRenderParams function that returns the state as literals, so a
 * compiler can fold away branches that the state doesn't take. The entry points that follow only
 * declare RasterVS and RasterPS and pass values to and from them. Smooth or flat shading decides
 * the interface between the stages, and both have to agree on it.
 */
#include "renderer/shaders/raster_shader_text.hpp"

namespace Ulvo {

// Lines end as HLSL's own tools write them.
static constexpr const char* header = "uint select_uint(bool cond, uint val1, uint val2) {\r\n"
                                      "    return select(cond, val1, val2);\r\n"
                                      "}\r\n"
                                      "int select_int(bool cond, int val1, int val2) {\r\n"
                                      "    return select(cond, val1, val2);\r\n"
                                      "}\r\n"
                                      " typedef uint RenderFlags;\r\n"
                                      "    struct RenderParams {\r\n"
                                      "        uint ccL;\r\n"
                                      "        uint ccH;\r\n"
                                      "        uint omL;\r\n"
                                      "        uint omH;\r\n"
                                      "        RenderFlags flags;\r\n"
                                      "    };\r\n"
                                      "\r\n";

// Members are set by name, so the order here needn't follow the struct's. An omL of 5 becomes
// `rp.omL = 5U;`.
std::string toShaderText(const RenderParams& params) {
    return "RenderParams rp;rp.omL = " + std::to_string(params.omL) + "U;rp.omH = " + std::to_string(params.omH) +
           "U;rp.ccL = " + std::to_string(params.ccL) + "U;rp.ccH = " + std::to_string(params.ccH) +
           "U;rp.flags = " + std::to_string(params.flags) + ";";
}

RasterShaderText generateShaderText(const RenderParams& params) {
    const bool smooth = params.flags & RenderFlag::SmoothShading;
    const std::string start =
        std::string(header) + "RenderParams getRenderParams() {" + toShaderText(params) + "; return rp; }";

    RasterShaderText text{start, start};
    text.vertex +=
        "void RasterVS(const RenderParams, in float4, in float2, in float4, out float4, out float2, out float4, "
        "out float4);"
        "[shader(\"vertex\")]void VSMain("
        "   in float4 iPosition : POSITION,   in float2 iUV : TEXCOORD,   in float4 iColor : COLOR,"
        "   out float4 oPosition : SV_POSITION,   out float2 oUV : TEXCOORD,   out float4 oSmoothColor : COLOR0";
    // RasterVS writes a flat colour either way. With smooth shading it goes to a local that is
    // dropped; otherwise it leaves as COLOR1, which the pixel shader must then take in.
    text.vertex += smooth ? ") { float4 oFlatColor;" : ", out float4 oFlatColor : COLOR1) {";
    text.vertex += "   RasterVS(getRenderParams(), iPosition, iUV, iColor, oPosition, oUV, oSmoothColor, oFlatColor);}";

    text.pixel += "bool RasterPS(const RenderParams, float4, float2, float4, float4, bool, out float4, out float4);"
                  "[shader(\"pixel\")]void PSMain("
                  "  in float4 vertexPosition : SV_POSITION, in float2 vertexUV : TEXCOORD,"
                  " in float4 vertexSmoothColor : COLOR0";
    if (!smooth) text.pixel += ", nointerpolation in float4 vertexFlatColor : COLOR1";
    text.pixel += ", out float4 pixelColor : SV_TARGET0, out float4 pixelAlpha : SV_TARGET1) {";
    // Takes the place of the COLOR1 input, so that the call to RasterPS is the same in both cases.
    if (smooth) text.pixel += "float4 vertexFlatColor = vertexSmoothColor;";
    // A false result from RasterPS discards the pixel before either output is written.
    text.pixel +=
        "   float4 resultColor;   float4 resultAlpha;"
        "   if (!RasterPS(getRenderParams(), vertexPosition, vertexUV, vertexSmoothColor, vertexFlatColor, false, "
        "resultColor, resultAlpha)) discard;"
        "   pixelColor = resultColor;   pixelAlpha = resultAlpha;}";
    return text;
}

} // namespace Ulvo

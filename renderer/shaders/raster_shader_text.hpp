/// A state's shaders as HLSL text: the inspector shows it, and a compiler for Direct3D 12 would take it. The functions
/// that do the work, RasterVS and RasterPS, are linked to it.
#pragma once

#include "renderer/shaders/render_params.hpp"

#include <string>

namespace Ulvo {

struct RasterShaderText {
    std::string vertex, pixel;
};

RasterShaderText generateShaderText(const RenderParams& params);

/// Statements that declare a RenderParams `rp` and fill it.
std::string toShaderText(const RenderParams& params);

} // namespace Ulvo

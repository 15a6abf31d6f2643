/// Compiles HLSL text while the program runs. There is no such compiler on this system, so it only says so; what it
/// would be called with is known.
#pragma once

#include "renderer/gpu/render_types.hpp"

#include <string_view>

namespace Ulvo {

class ShaderCompiler {
public:
    /// Throws a std::runtime_error with the compiler's words.
    std::vector<uint8_t> compile(const std::string& text, const std::string& entry, const std::string& target,
                                 RenderShaderFormat format) const;

    static std::vector<std::string> arguments(std::string_view target, RenderShaderFormat format);
};

} // namespace Ulvo

/*
 * Lists the command-line arguments that an HLSL compiler takes for a target and an output format;
 * compile() throws in every case.
 */
#include "renderer/shaders/shader_compiler.hpp"

#include <stdexcept>

namespace Ulvo {

std::vector<std::string> ShaderCompiler::arguments(std::string_view target, RenderShaderFormat format) {
    std::vector<std::string> arguments{"-Qstrip_debug"};
    if (format == RenderShaderFormat::DXIL) arguments.push_back("-Qstrip_reflect");
    if (format == RenderShaderFormat::SPIRV) {
        arguments.insert(arguments.end(), {"-spirv", "-fvk-use-dx-layout"});
        // Vulkan's clip space has Y pointing down, so vertex shaders get it flipped.
        if (target.find("vs") != target.npos) {
            arguments.push_back("-fvk-invert-y");
        } else if (target.find("lib") != target.npos) {
            // Libraries, such as "lib_6_3", hold ray tracing shaders, whose extension needs SPIR-V
            // 1.4.
            arguments.insert(arguments.end(),
                             {"-fspv-target-env=vulkan1.1spirv1.4", "-fspv-extension=SPV_KHR_ray_tracing"});
        }
    }
    return arguments;
}

std::vector<uint8_t> ShaderCompiler::compile(const std::string&, const std::string&, const std::string&,
                                             RenderShaderFormat) const {
    throw std::runtime_error("Shader compilation error: no HLSL compiler on this system");
}

} // namespace Ulvo

/// Builds constants into SPIR-V shaders and takes out what can't be reached any more, so that drivers get a short
/// shader instead of one that could do everything. Failures are told on standard error.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace Ulvo {

/// A shader taken apart once, to be specialised any number of times by any number of threads. The source must be
/// optimised (constants stored to variables don't fold), without debug data, loops and specialisation constants'
/// operations.
struct SpirvShader {
    static constexpr uint32_t none = UINT32_MAX;

    struct SpecConstant {
        uint32_t instruction = none;
        uint32_t decoration = none;
    };

    std::span<const uint32_t> words; // not owned

    // Instructions in the module's order, by the word they start at, and what comes before and after each: the types,
    // operands and branches that lead to it, and its own users.
    std::vector<uint32_t> instructions;
    std::vector<uint32_t> inDegrees;
    std::vector<uint32_t> userCounts;
    std::vector<uint32_t> order; // everything after what it needs

    std::vector<uint32_t> results;           // by id: the instruction that defines it
    std::vector<SpecConstant> specConstants; // by their SpecId
    std::vector<uint32_t> decorations;
    std::vector<uint32_t> phis;
    uint32_t switchConstant = none; // the id of some integer constant

    /// The words must outlive the shader.
    bool parse(const uint32_t* words, std::size_t byteSize);

private:
    struct Edge {
        uint32_t from, to;
    };

    bool parseWords(std::size_t byteSize);
    bool processInstructions(std::vector<Edge>& edges);
    bool sortInstructions(const std::vector<Edge>& edges);
};

struct SpirvSpecConstant {
    uint32_t specId;
    std::vector<uint32_t> values;
};

/// Constants that the shader doesn't have are ignored. Without `removeDeadCode` nothing is worked out with the values.
bool specializeSpirv(const SpirvShader& shader, std::span<const SpirvSpecConstant> constants,
                     std::vector<uint32_t>& output, bool removeDeadCode);

} // namespace Ulvo

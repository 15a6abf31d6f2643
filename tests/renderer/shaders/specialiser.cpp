/*
 * Checks the specialiser, which puts fixed values into the specialisation constants of a SPIR-V
 * shader and can then remove the code that they make unreachable. Shaders are parsed once into a
 * SpirvShader, from which specializeSpirv writes new words for each set of values. The results go
 * through the validator and disassembler of SPIRV-Tools, and the tests search the text for what
 * must be kept or gone. The input is either the renderer's own raster templates under random
 * states or small shaders assembled here, and the last test feeds in broken ones to compare the
 * error messages.
 */
#include "renderer/shaders/spirv_specialiser.hpp"

#include "shaders/raster_templates.hpp"

#include <gtest/gtest.h>
#include <spirv-tools/libspirv.hpp>

#include <random>
#include <sstream>

using namespace Ulvo;

namespace {

class Tools {
public:
    Tools() {
        // The consumer holds this, so a Tools object must stay where it was made. Messages pile up
        // over its whole life, and a failure also prints those of earlier calls.
        tools.SetMessageConsumer(
            [this](spv_message_level_t, const char*, const spv_position_t& position, const char* message) {
                messages += std::to_string(position.index) + ": " + message + "\n";
            });
    }

    std::vector<uint32_t> assemble(const std::string& text) {
        std::vector<uint32_t> words;
        // Keeping the numeric ids lets the tests look for the operands that they wrote, such as
        // "OpStore %2 %9", and lets them rely on the highest id being known.
        EXPECT_TRUE(tools.Assemble(text, &words, SPV_TEXT_TO_BINARY_OPTION_PRESERVE_NUMERIC_IDS)) << messages;
        return words;
    }

    std::string disassemble(const std::vector<uint32_t>& words) {
        std::string text;
        EXPECT_TRUE(tools.Disassemble(words, &text, SPV_BINARY_TO_TEXT_OPTION_NO_HEADER)) << messages;
        return text;
    }

    testing::AssertionResult isValid(const std::vector<uint32_t>& words) {
        if (tools.Validate(words)) return testing::AssertionSuccess();
        return testing::AssertionFailure() << messages;
    }

private:
    spvtools::SpirvTools tools{SPV_ENV_VULKAN_1_1};
    std::string messages;
};

std::vector<SpirvSpecConstant> constantsOf(const std::vector<uint32_t>& values) {
    std::vector<SpirvSpecConstant> constants;
    // The id of a constant is its place in the list: {5, 9} gives constant 0 the value 5 and
    // constant 1 the value 9.
    for (const uint32_t value : values) constants.push_back({uint32_t(constants.size()), {value}});
    return constants;
}

/// Neighbouring pixels may sample different textures, which some graphics cards must be told where it happens. Drivers
/// that draw on the processor never run into that.
void expectSamplesOfSeveralTextures(const std::string& text) {
    // In the disassembly the result's type and the sampled image follow the opcode.
    // "OpImageSampleExplicitLod %5 %7 %8" therefore asks for "OpDecorate %7 NonUniform" somewhere
    // in the text.
    std::istringstream words(text);
    for (std::string word, type, image; words >> word;) {
        if (word != "OpImageSampleExplicitLod") continue;
        words >> type >> image;
        EXPECT_NE(text.find("OpDecorate " + image + " NonUniform"), std::string::npos) << image;
    }
}

TEST(Specialiser, MakesValidShadersOfRandomStates) {
    using namespace Shaders;
    const std::pair<const char*, std::span<const uint32_t>> templates[] = {
        {"vertex", RasterVS},
        {"vertex, flat", RasterFlatVS},
        {"pixel", RasterPS},
        {"pixel, flat", RasterFlatPS},
        {"pixel, multisampled", RasterMSPS},
        {"pixel, multisampled, flat", RasterFlatMSPS},
        {"pixel, bound", RasterBoundPS},
        {"pixel, bound, flat", RasterFlatBoundPS},
        {"pixel, bound, multisampled", RasterBoundMSPS},
        {"pixel, bound, multisampled, flat", RasterFlatBoundMSPS}};
    Tools tools;
    // The seed is fixed and the engine's sequence is set by the standard, so a failing state comes
    // up again in the next run.
    std::mt19937 random(1);
    for (const auto& [name, words] : templates) {
        SpirvShader shader;
        ASSERT_TRUE(shader.parse(words.data(), words.size_bytes())) << name;
        size_t total = 0;
        constexpr int states = 40;
        for (int i = 0; i < states; i++) {
            // One value for each constant of the templates, in the order in which the message
            // below prints them: two words of other mode, two of the combiner, then the flags.
            std::vector<uint32_t> values(5);
            for (uint32_t& value : values) value = uint32_t(random());
            std::vector<uint32_t> output;
            ASSERT_TRUE(specializeSpirv(shader, constantsOf(values), output, true)) << name;
            ASSERT_TRUE(tools.isValid(output))
                << name << ", other mode " << std::hex << values[0] << " " << values[1] << ", combiner " << values[2]
                << " " << values[3] << ", flags " << values[4];
            expectSamplesOfSeveralTextures(tools.disassemble(output));
            total += output.size();
        }
        // Both sides count 32-bit words. Only the mean over the 40 states has to be smaller than
        // the template, so a single state may keep nearly everything.
        EXPECT_LT(total / states, words.size()) << name << " should shrink";
    }
}

// The common beginning of the small shaders. Constant %10 has the SpecId 7 and is what the tests
// vary; %8 is 100 and %9 is 200, for comparing and storing. The text ends inside the open block
// %20, so whatever is appended must end that block and the function.
constexpr const char* start = R"(
    OpCapability Shader
    OpMemoryModel Logical GLSL450
    OpEntryPoint Fragment %1 "main" %2
    OpExecutionMode %1 OriginUpperLeft
    OpName %1 "main"
    OpDecorate %2 Location 0
    OpDecorate %10 SpecId 7
    %3 = OpTypeVoid
    %4 = OpTypeFunction %3
    %5 = OpTypeInt 32 0
    %6 = OpTypeBool
    %7 = OpTypePointer Output %5
    %2 = OpVariable %7 Output
    %8 = OpConstant %5 100
    %9 = OpConstant %5 200
    %10 = OpSpecConstant %5 0
    %1 = OpFunction %3 None %4
    %20 = OpLabel
)";

// Sets the constant with SpecId 7 to the value. A value for an id that the shader doesn't have
// must be passed over without an error.
std::vector<uint32_t> specialise(const std::vector<uint32_t>& words, uint32_t value, bool removeDeadCode = true) {
    SpirvShader shader;
    std::vector<uint32_t> output;
    EXPECT_TRUE(shader.parse(words.data(), words.size() * 4));
    const SpirvSpecConstant constants[] = {{7, {value}}, {3, {99}}}; // the shader has no constant 3
    EXPECT_TRUE(specializeSpirv(shader, constants, output, removeDeadCode));
    return output;
}

TEST(Specialiser, TakesOneWayThroughAnIf) {
    Tools tools;
    const std::vector<uint32_t> words = tools.assemble(start + std::string(R"(
        %21 = OpUGreaterThan %6 %10 %8
        OpSelectionMerge %24 None
        OpBranchConditional %21 %22 %23
        %22 = OpLabel
        %30 = OpIAdd %5 %8 %9
        OpBranch %24
        %23 = OpLabel
        %31 = OpIMul %5 %8 %9
        OpBranch %24
        %24 = OpLabel
        %32 = OpPhi %5 %30 %22 %31 %23
        OpStore %2 %32
        OpReturn
        OpFunctionEnd)"));
    // The condition is %10 > 100: 150 takes the block with the addition, 50 the one with the
    // multiplication. The OpPhi names both blocks, so the output is valid only if it no longer
    // refers to the removed one.
    for (const auto& [value, kept, gone] : {std::tuple{150u, "OpIAdd", "OpIMul"}, {50u, "OpIMul", "OpIAdd"}}) {
        const std::vector<uint32_t> output = specialise(words, value);
        EXPECT_TRUE(tools.isValid(output));
        const std::string text = tools.disassemble(output);
        EXPECT_NE(text.find(kept), text.npos) << text;
        for (const std::string absent :
             {gone, "OpBranchConditional", "OpSelectionMerge", "OpUGreaterThan", "SpecId", "OpName"})
            EXPECT_EQ(text.find(absent), text.npos) << absent << " in " << text;
    }
    // Without the removal of dead code only the constant changes: it becomes an ordinary
    // OpConstant of 150, while both branches, the comparison's jump and the names stay.
    const std::vector<uint32_t> patched = specialise(words, 150, false);
    EXPECT_TRUE(tools.isValid(patched));
    const std::string text = tools.disassemble(patched);
    EXPECT_NE(text.find("OpConstant %5 150"), text.npos) << text;
    for (const std::string kept : {"OpIAdd", "OpIMul", "OpBranchConditional", "OpName"})
        EXPECT_NE(text.find(kept), text.npos) << kept;
}

TEST(Specialiser, TakesOneWayThroughASwitch) {
    Tools tools;
    const std::vector<uint32_t> words = tools.assemble(start + std::string(R"(
        OpSelectionMerge %24 None
        OpSwitch %10 %21 1 %22 2 %23
        %21 = OpLabel
        OpStore %2 %8
        OpBranch %24
        %22 = OpLabel
        OpStore %2 %9
        OpBranch %24
        %23 = OpLabel
        OpKill
        %24 = OpLabel
        OpReturn
        OpFunctionEnd)"));
    // The value 5 has no case of its own and takes the default block %21. The loop below wants the
    // chosen block's instruction and neither of the other two.
    for (const auto& [value, kept] : {std::pair{1u, "OpStore %2 %9"}, {2u, "OpKill"}, {5u, "OpStore %2 %8"}}) {
        const std::vector<uint32_t> output = specialise(words, value);
        EXPECT_TRUE(tools.isValid(output)) << value;
        const std::string text = tools.disassemble(output);
        EXPECT_NE(text.find(kept), text.npos) << text;
        for (const std::string other : {"OpStore %2 %8", "OpStore %2 %9", "OpKill"})
            EXPECT_EQ(text.find(other) != text.npos, other == kept) << text;
    }
}

TEST(Specialiser, TellsWhatIsWrong) {
    Tools tools;
    const std::vector<uint32_t> good = tools.assemble(start + std::string("OpReturn\nOpFunctionEnd"));
    // Replaces one word of a valid shader. Words 0 to 4 are the header, with the magic number in
    // 0, the version in 1 and the bound of the ids in 3. Word 5 begins the first instruction,
    // OpCapability, with its opcode in the lower half and its length in words in the upper half.
    const auto changed = [&](size_t word, uint32_t value) {
        std::vector<uint32_t> words = good;
        words[word] = value;
        return words;
    };
    const auto expectMessage = [](const std::vector<uint32_t>& words, const std::string& expected) {
        SpirvShader shader;
        testing::internal::CaptureStderr();
        EXPECT_FALSE(shader.parse(words.data(), words.size() * 4));
        EXPECT_EQ(testing::internal::GetCapturedStderr(), expected);
    };
    expectMessage({0x07230203, 0x10000, 0, 1}, "Not enough words in SPIR-V.\n");
    expectMessage(changed(0, 5), "Invalid SPIR-V Magic Number on header.\n");
    expectMessage(changed(1, 0x10601),
                  "SPIR-V Version is too new for the library. Max version for the library is 0x10600.\n");
    // Ids must be below the bound. The label %20 is the first one that a bound of 20 shuts out.
    expectMessage(changed(3, 20), "SPIR-V Parsing error. Invalid Result ID: 20.\n");
    expectMessage(changed(5, 0), "SPIR-V Parsing error. Invalid word count: 0.\n");
    expectMessage(changed(5, 17 | 0xFFFF0000), "SPIR-V Parsing error. Invalid word count: 65535.\n");
    expectMessage(changed(5, 8 | 2 << 16), "OpLine is not supported yet.\n");
    expectMessage(changed(5, 9 | 2 << 16), "Unknown is not supported yet.\n");
    // The OpPhi %30 needs %31 from the end of the loop, and %31 is computed from %30, so neither
    // can be sorted before the other.
    const std::string loop = R"(
        OpBranch %21
        %21 = OpLabel
        %30 = OpPhi %5 %8 %20 %31 %21
        %31 = OpIAdd %5 %30 %8
        OpLoopMerge %22 %21 None
        OpBranchConditional %23 %21 %22
        %22 = OpLabel
        OpReturn
        OpFunctionEnd)";
    std::string withBool = start;
    // The loop's condition %23 is a constant, and constants have to be declared ahead of the first
    // function.
    withBool.insert(withBool.find("%1 = OpFunction"), "%23 = OpConstantTrue %6\n");
    expectMessage(tools.assemble(withBool + loop), "Sorting shader failed, possibly due to a cyclic dependency in the "
                                                   "instruction graph (possibly from loop operations).\n");

    SpirvShader shader;
    ASSERT_TRUE(shader.parse(good.data(), good.size() * 4));
    std::vector<uint32_t> output;
    // Constant 7 is a single 32-bit integer, so two words for it must be refused.
    const SpirvSpecConstant twoValues[] = {{7, {1, 2}}};
    testing::internal::CaptureStderr();
    EXPECT_FALSE(specializeSpirv(shader, twoValues, output, true));
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Optimization error. Value count for specialization constant 7 differs from the expected size.\n");
}

} // namespace

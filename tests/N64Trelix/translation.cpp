/*
 * Runs the console's test programs in two ways, as live code and as C text compiled on the host,
 * and compares what they write with the expected files. A ConsoleProgram loads the code and
 * output_of runs one function of it. For the C text, output_of_text first puts the compiled
 * functions in the place of the live ones. Helpers turn bytes into words, or into the numbers of
 * differing words, so that a failure can be read.
 */
#include "tests/support/checkout.hpp"
#include "tests/support/compiled_text.hpp"
#include "tests/support/console_program.hpp"

/// The programs of tests/N64Trelix/console, and what an emulator says that they find out.
static std::string data(const std::string& name) { return source_path("tests/N64Trelix/data/") + name; }

static std::vector<u32> words(const std::vector<u8>& bytes) {
    std::vector<u32> result;
    for (size_t i = 0; i + 4 <= bytes.size(); i += 4)
        result.push_back(u32(bytes[i]) << 24 | bytes[i + 1] << 16 | bytes[i + 2] << 8 | bytes[i + 3]);
    return result;
}

/// The numbers of those that differ: an instruction each, as `instructions.c` lists them.
static std::vector<size_t> differences(const std::vector<u8>& found, const std::vector<u8>& expected) {
    std::vector<size_t> result;
    // The longer list decides, so missing words count as differing: 8 bytes found where 12 were
    // expected gives number 2.
    for (size_t i = 0; i < std::max(found.size(), expected.size()) / 4; ++i)
        if (4 * i + 4 > found.size() || 4 * i + 4 > expected.size() ||
            !std::equal(&found[4 * i], &found[4 * i] + 4, &expected[4 * i]))
            result.push_back(i);
    return result;
}

static const std::vector<std::string> programs{"programs_O2", "programs_O3", "programs_Os"};

TEST(LiveCode, instructions) {
    ConsoleProgram program(data("instructions"));
    const auto output = program.output_of(program.function("run_instructions"));
    EXPECT_EQ(differences(output, read_file(data("instructions.expected"))), std::vector<size_t>());
}

TEST(LiveCode, programs) {
    for (const std::string& name : programs) {
        ConsoleProgram program(data(name));
        // The output must not depend on where the program lies. The second address has bits in its
        // lower half, which the first leaves zero.
        for (const u32 address : {0x81000000u, 0x81234560u}) {
            program.place(address);
            auto output = program.output_of(program.function("run_labels"));
            const auto more = program.output_of(program.function("run_programs"));
            output.insert(output.end(), more.begin(), more.end());
            EXPECT_EQ(words(output), words(read_file(data(name + ".expected"))));
        }
    }
}

/// The same as C text, whose functions take the places of the live ones.
static std::vector<u8> output_of_text(ConsoleProgram& program, std::initializer_list<const char*> functions) {
    const CompiledText text(program.context);
    // Every function is entered by its load address before one of them runs, so that a call by
    // address reaches the text as well.
    for (const auto& known : program.context.functions)
        trelix::add_function_to_map(program.context.load_address(known), text.function(known.name));
    std::vector<u8> output;
    for (const char* function : functions) {
        const auto more = program.output_of(text.function(function));
        output.insert(output.end(), more.begin(), more.end());
    }
    return output;
}

TEST(CText, instructions) {
    ConsoleProgram program(data("instructions"));
    EXPECT_EQ(differences(output_of_text(program, {"run_instructions"}), read_file(data("instructions.expected"))),
              std::vector<size_t>());
}

TEST(CText, programs) {
    for (const std::string& name : programs) {
        ConsoleProgram program(data(name));
        EXPECT_EQ(words(output_of_text(program, {"run_labels", "run_programs"})),
                  words(read_file(data(name + ".expected"))));
    }
}

#include "tests/support/console_program.hpp"

static std::string data(const std::string& name) { return KESTRUN_SOURCE_FOLDER "/tests/N64Trelix/data/" + name; }

static std::vector<u32> words(const std::vector<u8>& bytes) {
    std::vector<u32> result;
    for (size_t i = 0; i + 4 <= bytes.size(); i += 4)
        result.push_back(u32(bytes[i]) << 24 | bytes[i + 1] << 16 | bytes[i + 2] << 8 | bytes[i + 3]);
    return result;
}

TEST(LiveCode, instructions) {
    ConsoleProgram program(data("instructions"));
    const auto found = words(program.output_of(program.function("run_instructions"))),
               expected = words(read_file(data("instructions.expected")));
    ASSERT_EQ(found.size(), expected.size());
    for (size_t i = 0; i < found.size(); ++i) EXPECT_EQ(found[i], expected[i]) << i;
}

TEST(LiveCode, programs) {
    for (const std::string name : {"programs_O2", "programs_O3", "programs_Os"}) {
        ConsoleProgram program(data(name));
        for (const u32 address : {0x81000000u, 0x81234560u}) {
            program.place(address);
            EXPECT_EQ(words(program.output_of(program.function("run_programs"))),
                      words(read_file(data(name + ".expected"))));
        }
    }
}

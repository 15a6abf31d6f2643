#include "N64Trelix/c_generator.hpp"
#include "tests/support/console_program.hpp"

#include <cstdlib>
#include <dlfcn.h>

/// What an emulator says that the programs in tests/N64Trelix/console find out.
static std::string data(const std::string& name) { return KESTRUN_SOURCE_FOLDER "/tests/N64Trelix/data/" + name; }

static std::vector<u32> words(const std::vector<u8>& bytes) {
    std::vector<u32> result;
    for (size_t i = 0; i + 4 <= bytes.size(); i += 4)
        result.push_back(u32(bytes[i]) << 24 | bytes[i + 1] << 16 | bytes[i + 2] << 8 | bytes[i + 3]);
    return result;
}

/// The numbers of those that differ: an instruction each, as `instructions.c` lists them.
static std::vector<size_t> differences(const std::vector<u8>& found, const std::vector<u8>& expected) {
    std::vector<size_t> result;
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
        for (const u32 address : {0x81000000u, 0x81234560u}) {
            program.place(address);
            auto output = program.output_of(program.function("run_labels"));
            const auto more = program.output_of(program.function("run_programs"));
            output.insert(output.end(), more.begin(), more.end());
            EXPECT_EQ(words(output), words(read_file(data(name + ".expected"))));
        }
    }
}

// --- C text ----------------------------------------------------------------------------------------------------------

/// A program as C text, compiled by the host's compiler.
class CompiledProgram {
public:
    explicit CompiledProgram(ConsoleProgram& p) : program(p) {
        auto& context = program.context;
        std::string text = R"(#include "N64Trelix/trelix.h"
#include <stdlib.h>
trelix_function* (*find)(uint32_t);
trelix_function* get_function(uint32_t address) { return find(address); }
const uint32_t *section_addresses, *reference_section_addresses;
void switch_error(const char* function, uint32_t address, uint32_t jump_table) { abort(); }
void do_break(uint32_t address) { abort(); }
)";
        for (size_t i = 0; i < context.functions.size(); ++i) {
            std::string& name = context.functions[i].name;
            if (name.empty()) name = "function_" + std::to_string(i);
            text += "trelix_function " + name + ";\n";
        }
        for (u32 i = 0; i < context.functions.size(); ++i)
            text += N64Trelix::translate_to_c(context, i, true).value_or("#error function " + std::to_string(i) + "\n");
        std::ofstream("program.c") << text;

        const char* compile = "cc -w -O1 -shared -fPIC -fno-strict-aliasing -fwrapv -ffp-contract=off "
                              "-I" KESTRUN_SOURCE_FOLDER " program.c -o program.so -lm";
        EXPECT_EQ(std::system(compile), 0);
        library = dlopen("./program.so", RTLD_NOW | RTLD_LOCAL);
        if (!library) throw std::runtime_error(dlerror());
        *find<TranslatedFunction* (*)(u32)>("find") = trelix::get_function;
        *find<const u32*>("section_addresses") = &context.sections[0].load_address;
        for (const auto& function : context.functions)
            trelix::add_function_to_map(context.load_address(function), find<TranslatedFunction>(function.name));
    }
    ~CompiledProgram() { dlclose(library); }

    std::vector<u8> output_of(const std::string& name) { return program.output_of(find<TranslatedFunction>(name)); }

private:
    template <class T> T* find(const std::string& name) const {
        return reinterpret_cast<T*>(dlsym(library, name.c_str()));
    }

    ConsoleProgram& program;
    void* library = nullptr;
};

TEST(CText, instructions) {
    ConsoleProgram program(data("instructions"));
    CompiledProgram compiled(program);
    EXPECT_EQ(differences(compiled.output_of("run_instructions"), read_file(data("instructions.expected"))),
              std::vector<size_t>());
}

TEST(CText, programs) {
    for (const std::string& name : programs) {
        ConsoleProgram program(data(name));
        CompiledProgram compiled(program);
        auto expected = words(read_file(data(name + ".expected")));
        expected.erase(expected.begin()); // of run_labels: C can't jump to an address
        EXPECT_EQ(words(compiled.output_of("run_programs")), expected);
    }
}

/// Console code of tests/N64Trelix/data, translated and ready to be called.
#pragma once

#include "N64Trelix/live_generator.hpp"
#include "N64Trelix/placement.hpp"
#include "N64Trelix/symbol_file.hpp"
#include "tests/support/guest_machine.hpp"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

// A file that can't be opened fails the test but doesn't end it; the result is then empty.
inline std::vector<u8> read_file(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    EXPECT_TRUE(file) << path;
    return {std::istreambuf_iterator<char>(file), {}};
}

/// The game's code as relocations know it.
inline const std::unordered_map<u32, u16> game_sections{{0x1000, 0}};

// Reads a .syms and .image pair, places and translates it, and enters its functions in the
// function map by load address.
class ConsoleProgram {
public:
    static constexpr u32 output_address = 0x80100000, loaded_at = 0x81000000;

    explicit ConsoleProgram(const std::string& path) {
        using namespace N64Trelix;
        EXPECT_EQ(read_mod_symbol_file(read_file(path + ".syms"), read_file(path + ".image"), game_sections, context),
                  SymbolFileResult::success);
        place();
    }

    /// Loads it anew, somewhere else if so wanted.
    void place(u32 address = loaded_at) {
        // Sections get their addresses first, since the loading and the translation that follow
        // work on the placed context.
        EXPECT_TRUE(N64Trelix::place_sections(context, address, 0x91000000));
        N64Trelix::load_sections(context);
        // Replaces the output of an earlier call, so pointers from function() have to be fetched
        // again.
        code = N64Trelix::translate_live(context, inputs);
        // Leaves this method when translation failed, before the loop reads code. A fatal
        // assertion needs a void function, which a constructor isn't.
        ASSERT_TRUE(code);
        for (size_t i = 0; i < context.functions.size(); ++i)
            trelix::add_function_to_map(context.load_address(context.functions[i]), code->functions[i]);
    }

    // An exported name leads to an index that context.functions and code->functions share. An
    // unknown name fails the test and gives null.
    TranslatedFunction* function(const std::string& name) const {
        for (const auto& exported : context.exported_functions)
            if (exported.name == name) return code->functions[exported.function_index];
        ADD_FAILURE() << "no function " << name;
        return nullptr;
    }

    /// Calls a function that writes to where its first argument points and returns how many bytes that were.
    std::vector<u8> output_of(TranslatedFunction* function, u32 second_argument = 1) {
        // By the MIPS convention, r4 and r5 carry the first arguments, r29 the stack pointer and
        // r2 the result.
        machine.registers.r[4] = guest::sign_extend(output_address);
        machine.registers.r[5] = second_argument;
        // The 16 bytes above the stack pointer are where a callee may save its four register
        // arguments.
        machine.registers.r[29] = guest::sign_extend(GuestMachine::stack_top - 16);
        function(guest::memory, &machine.registers);
        // Keeps 20 bits, which bounds the size: a result of 0x40 gives 64 bytes, and so would the
        // end address 0x80100040.
        std::vector<u8> output(u32(machine.registers.r[2]) & 0xFFFFF);
        guest::read_bytes(output, output_address);
        return output;
    }

    GuestMachine machine;
    N64Trelix::LiveGeneratorInputs inputs;
    N64Trelix::TranslationContext context;
    std::optional<N64Trelix::LiveGeneratorOutput> code;
};

/// Console code as C text, compiled by the host's compiler.
#pragma once

#include "N64Trelix/c_generator.hpp"
#include "guest/function_table.hpp"
#include "tests/support/checkout.hpp"

#include <gtest/gtest.h>

#include <cstdlib>
#include <dlfcn.h>
#include <fstream>

// Translates a context's functions to C, compiles them in the working folder and loads the result.
// The loaded code keeps a pointer into context.sections, so the context must have a section,
// outlive the calls and not move it.
class CompiledText {
public:
    /// Gives names to functions that have none.
    explicit CompiledText(N64Trelix::TranslationContext& context) {
        std::string text = R"(#include "N64Trelix/trelix.h"
#include <stdlib.h>
trelix_function* (*find)(uint32_t);
trelix_function* get_function(uint32_t address) { return find(address); }
const uint32_t *section_addresses, *reference_section_addresses;
void switch_error(const char* function, uint32_t address, uint32_t jump_table) { abort(); }
void do_break(uint32_t address) { abort(); }
)";
        for (size_t i = 0; i < context.functions.size(); ++i) {
            // A reference, so the made-up name lands in the context and the translation below uses
            // it too: a nameless third function becomes function_2.
            std::string& name = context.functions[i].name;
            if (name.empty()) name = "function_" + std::to_string(i);
            // Declares all functions before the first body, so that one may call another that
            // comes later.
            text += "trelix_function " + name + ";\n";
        }
        for (u32 i = 0; i < context.functions.size(); ++i)
            text += N64Trelix::translate_to_c(context, i, true).value_or("#error function " + std::to_string(i) + "\n");
        // The temporary stream closes at the end of this statement, so the file is complete before
        // the compiler reads it.
        std::ofstream("program.c") << text;

        // Signed overflow has to wrap, and a multiplication and an addition must stay two
        // roundings instead of one fused step.
        const std::string compile = "cc -w -O1 -shared -fPIC -fno-strict-aliasing -fwrapv -ffp-contract=off -I" +
                                    source_path("") + " program.c -o program.so -lm";
        EXPECT_EQ(std::system(compile.c_str()), 0);
        library = dlopen("./program.so", RTLD_NOW | RTLD_LOCAL);
        if (!library) throw std::runtime_error(dlerror());
        *find<TranslatedFunction* (*)(u32)>("find") = trelix::get_function;
        *find<const u32*>("section_addresses") = &context.sections[0].load_address; // of programs with one section
    }
    ~CompiledText() { dlclose(library); }
    CompiledText(const CompiledText&) = delete;

    TranslatedFunction* function(const std::string& name) const { return find<TranslatedFunction>(name); }

private:
    // dlsym gives the address of a symbol. For a variable, T is its type and the result can be
    // written through; for a function, T is the function's type.
    template <class T> T* find(const std::string& name) const {
        return reinterpret_cast<T*>(dlsym(library, name.c_str()));
    }

    void* library = nullptr;
};

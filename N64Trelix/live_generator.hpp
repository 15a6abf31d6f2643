/// Console code as machine code in memory: what mods run as.
#pragma once

#include "N64Trelix/context.hpp"
#include "guest/context.hpp"
#include "guest/errors.hpp"
#include "guest/function_table.hpp"

#include <memory>
#include <optional>

namespace N64Trelix {

/// What the code calls when it can't go on by itself.
struct LiveGeneratorInputs {
    const u32* reference_section_addresses = trelix::get_section_addresses(); // where the game's sections lie
    void (*pause_self)(u8* memory) = nullptr;                                 // of the running thread, for good
    void (*syscall_handler)(u8* memory, trelix_context* context, u32 address) = nullptr; // null: ends the process

    u64 (*cop0_status_read)(const trelix_context* context) = ::cop0_status_read;
    void (*cop0_status_write)(trelix_context* context, u32 value) = ::cop0_status_write;
    TranslatedFunction* (*get_function)(u32 address) = trelix::get_function;
    void (*do_break)(u32 address) = ::do_break;
};

/// A function of the game that the code calls, and what such calls reach.
struct ReferenceSymbolCall {
    u16 section_index;
    u32 section_offset;
    TranslatedFunction* target;
};

/// Translated code. It lives as long as this, and calls others through the places here: whoever stores a function's
/// address there binds it, and may do so again at any time. Calls that nobody bound end the process with a message.
struct LiveGeneratorOutput {
    std::vector<TranslatedFunction*> functions;              // as in the context
    std::vector<TranslatedFunction*> import_calls;           // as in the context's import_symbols
    std::vector<TranslatedFunction*> event_calls;            // as in its event_symbols: what triggers them
    std::vector<ReferenceSymbolCall> reference_symbol_calls; // each function once

    std::shared_ptr<void> code;
};

/// Translates all functions for the places where their sections are loaded. Nothing when the code has something that
/// can't be translated; then `failed_function` names it, and standard error tells more.
std::optional<LiveGeneratorOutput> translate_live(const TranslationContext& context, const LiveGeneratorInputs& inputs,
                                                  std::string* failed_function = nullptr);

} // namespace N64Trelix

/// What is known about a mod's code: what it asks of others and offers them, and, for console code, what it consists
/// of.
///
/// Records name each other by their places in the lists here, never by address.
#pragma once

#include "guest/types.hpp"

#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

namespace N64Trelix {

// --- what a mod asks for and offers ----------------------------------------------------------------------------------

/// A function of another mod that the code calls.
struct ImportedSymbol {
    std::string name;
    u32 dependency_index;
};

/// An event of another mod that the code listens to.
struct DependencyEvent {
    std::string event_name;
    u32 dependency_index;
};

/// A function of the mod that is called when the event happens.
struct EventCallback {
    u32 dependency_event_index;
    u32 function_index;
};

struct ExportedFunction {
    std::string name;
    u32 function_index;
};

/// A function of the mod at a routine of the game.
struct RoutineChange {
    u32 function_index;
    u32 host_section_vrom; // the game's section, by its place in the cartridge
    u32 host_vram;         // the routine's guest address
    bool flag = false;
};
using FunctionReplacement = RoutineChange; // flag: even when another mod replaces the routine as well
using FunctionHook = RoutineChange;        // flag: behind the routine instead of before it

/// The same for native libraries and for console code; functions go by number.
struct ModDeclarations {
    std::vector<std::string> dependencies; // mods' ids; "*" is the program with the game, "." the mod itself
    std::vector<ImportedSymbol> import_symbols;
    std::vector<DependencyEvent> dependency_events;
    std::vector<EventCallback> callbacks;
    std::vector<std::string> event_symbols; // events that the mod triggers
    std::vector<ExportedFunction> exported_functions;
    std::vector<FunctionReplacement> replacements;
    std::vector<FunctionHook> hooks;

    std::unordered_map<std::string, u32> dependencies_by_name;
    std::vector<std::unordered_map<std::string, u32>> dependency_events_by_name; // for each dependency

    // These return the place of the name, which they add unless it is there already.
    u32 add_dependency(const std::string& name);
    u32 add_dependency_event(const std::string& name, u32 dependency_index);
};

// --- console code ----------------------------------------------------------------------------------------------------

enum class RelocType : u8 { none = 0, word = 2, call = 4, high_half = 5, low_half = 6 }; // as linkers number them

/// Sections that stand for something else; a relocation's `symbol_index` then counts in the list of it.
inline constexpr u16 event_section = 0xFFFC, import_section = 0xFFFD, absolute_section = 0xFFFE;

/// A word of the code that depends on where something lies.
struct SectionReloc {
    u32 address; // of the word, as linked
    u32 target_section_offset;
    u32 symbol_index;
    u16 target_section;
    RelocType type;
    bool reference; // to a section of the game or one of those above, not to one of the code's own
};

/// A word of one of the code's own sections.
struct Place {
    u16 section;
    u32 offset;
    auto operator<=>(const Place&) const = default;
};

struct CodeSection {
    u32 rom_offset = 0; // in the code image
    u32 vram = 0;       // the guest address that it is linked for
    u32 size = 0;
    u32 bss_size = 0;                 // zeroes that follow it in memory
    std::vector<SectionReloc> relocs; // by address
    std::string name;
    bool relocatable = false;
    bool fixed_address = false;
    bool globally_loaded = false;
    bool has_gp = false; // jump tables may be found by way of the global pointer
    u32 gp_value = 0;
    u32 load_address = 0; // where it lies in guest memory
};

struct CodeFunction {
    u32 vram = 0;           // as linked
    u32 rom = 0;            // in the code image
    std::vector<u32> words; // in the console's byte order
    std::string name;       // unless exported, whoever writes C text gives it one
    u16 section_index = 0;
    bool stubbed = false;                                // translated to nothing
    std::unordered_map<s32, std::string> function_hooks; // C text before an instruction; -1: at the function's start
};

struct ReferenceSection {
    u32 rom = 0;
    bool relocatable = false;
};

struct ReferenceSymbol {
    std::string name;
    u16 section_index;
    u32 section_offset;
    bool is_function = true;
};

/// A body of console code with all that the translator needs to know. Translation only reads it.
struct TranslationContext : ModDeclarations {
    std::vector<u8> rom; // the code image
    std::vector<CodeSection> sections;
    std::vector<CodeFunction> functions;
    std::vector<std::vector<u32>> section_functions;             // numbers of each section's functions
    std::unordered_map<u32, std::vector<u32>> functions_by_vram; // several may begin at one address

    std::vector<ReferenceSection> reference_sections; // the game's
    std::vector<ReferenceSymbol> reference_symbols;
    std::unordered_map<u16, u16> section_index_remap; // other places for sections that relocations name

    bool trust_reference_relocs = false;    // halves of the game's addresses may change
    bool skip_addend_checks = false;        // calls may lead into the middle of a symbol
    bool always_lookup_jal_targets = false; // direct calls are looked up when they are made
    bool trace_mode = false;                // C text says which functions run

    u32 add_function(CodeFunction function);               // enters it into the three lists
    u32 load_address(const CodeFunction& function) const { // where the game finds it
        const CodeSection& section = sections[function.section_index];
        return function.vram - section.vram + section.load_address;
    }

    std::vector<Place> named_places() const; // that the code and its data know the addresses of, in order
    /// Those of them that a function's jumps by register may lead to, as linked: all inside it but its start.
    std::vector<u32> jump_targets(const CodeFunction& function, const std::vector<Place>& named_places) const;
};

} // namespace N64Trelix

/// From guest addresses to native functions: the game's code sections, what mods put in their place, and the names
/// under which mods find functions and events.
#pragma once

#include "guest/context.hpp"
#include "guest/memory.hpp"

#include <array>
#include <bit>
#include <span>
#include <string_view>
#include <unordered_map>
#include <utility>

namespace guest {
struct RoutineEntry;
}

namespace trelix {

struct FunctionEntry {
    TranslatedFunction* function;
    u32 offset;                                   // from the section's start in guest memory
    u32 rom_size;                                 // bytes of guest code; 0 for what stands in for the console's OS
    const guest::RoutineEntry* routine = nullptr; // the C++ routine behind it, when there is one
};

struct SectionEntry {
    u32 rom; // cartridge offset
    u32 ram; // guest address it is linked at
    u32 size;
    const FunctionEntry* functions;
    u64 function_count;
    const void* relocations = nullptr;
    u64 relocation_count = 0;
    u64 index = 0; // its place in the section address table
};

// --- lookup ----------------------------------------------------------------------------------------------------------

inline constexpr u32 console_words = guest::console_memory_size / 4;
extern std::array<TranslatedFunction*, console_words> console_functions; // by word of console memory

/// Which word of console memory lies at the address; console_words or more when none does.
constexpr u32 console_word(u32 address) { return std::rotr(address - guest::memory_start, 2); }

/// The function at an address outside the console's memory; ends the process when there is none.
TranslatedFunction* find_function_or_exit(u32 address);

/// The native function at a guest address. Ends the process with a message when there is none.
inline TranslatedFunction* get_function(u32 address) {
    const u32 word = console_word(address);
    if (word < console_words && console_functions[word]) return console_functions[word];
    return find_function_or_exit(address);
}

const FunctionEntry* find_section_function(u16 position, u32 offset);
TranslatedFunction* get_function_by_section_offset(u16 position, u32 value);
TranslatedFunction* get_function_by_section_rom(u32 rom, u32 address);
/// The game's own function at the address that it is linked at, whatever took its place. Null when there is none.
TranslatedFunction* find_game_function(u32 address);
u32 get_section_vram(u16 position);
std::pair<const void*, u64> get_section_relocs(u16 position);
const std::unordered_map<u32, u16>& get_sections_by_rom(); // to positions in the section list
const u32* get_section_addresses();                        // where each section lies now, by section index

// --- registration, before the runtime starts -------------------------------------------------------------------------

/// The section list is kept, and sorted when a game starts; the overlay table names sections by overlay number.
void set_section_tables(std::span<SectionEntry> sections, u32 total_indices, std::span<const u32> overlays);
void register_patches(std::span<const u8> bytes, std::span<const SectionEntry> sections);

struct NamedAddress {
    const char* name; // null ends the list
    u32 address;
};
void register_base_exports(const NamedAddress* exports);
void register_base_events(const char* const* names); // ends with null

namespace overlays {
struct ManualSymbol {
    u32 address;
    void* pointer; // null ends the list
};
void register_manual_patch_symbols(const ManualSymbol* symbols);
} // namespace overlays

// --- names for mods --------------------------------------------------------------------------------------------------

void register_base_export(std::string_view name, TranslatedFunction* function);
TranslatedFunction* find_base_export(std::string_view name);
void register_export(std::string_view name, TranslatedFunction* function);
TranslatedFunction* find_export(std::string_view name);
s32 find_base_event(std::string_view name); // -1 when unknown
u32 get_base_event_count();

// --- while a game starts, and when mods load -------------------------------------------------------------------------

/// Forgets every loaded function and replacement and takes the registered sections anew.
void init_overlays();
/// Loads the sections that lie wholly inside the given part of the cartridge.
void load_overlays(u32 rom, u32 address, u32 size);
void unload_overlays(u32 address, u32 size);
void unload_overlay_by_index(u32 overlay);
void reload_overlay(u32 overlay, u32 address);
void write_patch_data(u8* memory, u32 address);

/// Puts a function at an address. Where a game routine stands, direct C++ calls of it reach the function too.
void add_function_to_map(u32 address, TranslatedFunction* function);

/// Section functions that a registered patch takes the place of, with the patch's section and function position.
std::unordered_map<TranslatedFunction*, std::pair<u64, u64>> build_patched_function_map();

} // namespace trelix

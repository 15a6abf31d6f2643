/*
 * Keeps the table that turns guest addresses into native functions in step with the code the game
 * has loaded. Registration hands over sections, patches and names; set_section_tables comes before
 * register_base_exports, which searches the sections. init_overlays then sorts the sections and
 * rebuilds the run-time state. It has to run before loading, because the loaded list, the ROM map
 * and the overlay table refer to sections by sorted position. Loading and unloading fill and clear
 * addresses through put_function and remove_function, and get_function reads the result.
 */
#include "guest/function_table.hpp"

#include "guest/errors.hpp"
#include "guest/routine.hpp"

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

namespace trelix {

// One slot for each aligned word, 0x00800000 / 4 = 0x200000 in all; null means that no function
// stands there.
constinit std::array<TranslatedFunction*, console_words> console_functions{};

namespace {

// is_transparent, together with equal_to<>, lets the maps be searched with a string_view without
// building a std::string first.
struct TextHash {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>{}(text); }
};
template <class T> using NameMap = std::unordered_map<std::string, T, TextHash, std::equal_to<>>;

struct LoadedSection {
    u32 address;
    u16 position;
};

// Made once while the product registers its game, and anew each time a game starts; only read while guest code runs.
std::span<SectionEntry> sections;
// Holds positions that are compared with the sorted list, so they have to follow the order by ROM
// offset.
std::span<const u32> overlay_table;
// Indexed by SectionEntry::index, not by position, so sorting the sections doesn't change which
// entry belongs to which section.
std::vector<u32> section_addresses;
std::unordered_map<u32, u16> sections_by_rom;
std::vector<LoadedSection> loaded_sections;

std::unordered_map<u32, TranslatedFunction*> other_functions; // outside the console's memory
std::unordered_map<u32, const guest::RoutineEntry*> routines; // C++ routines that stand in the function table
// Emptied only by init_overlays, which needs it to undo the replacements; a routine replaced twice
// stands here twice.
std::vector<const guest::RoutineEntry*> replaced_routines;

std::vector<u8> patch_bytes;
// Only a view, so the caller's list has to stay alive, whereas the patch bytes are copied.
std::span<const SectionEntry> patch_sections;
std::unordered_map<u32, void*> manual_patch_symbols;

NameMap<TranslatedFunction*> base_exports, exports;
NameMap<u32> base_events;

std::span<const FunctionEntry> functions_of(const SectionEntry& section) {
    return {section.functions, section.function_count};
}

// console_word rotates the low two bits to the top, so one comparison turns down both misaligned
// and outside addresses. 0x80000010 gives word 4, while 0x80000002 gives 0x80000000, far above
// console_words, and so belongs to other_functions.
TranslatedFunction** console_function(u32 address) {
    const u32 word = console_word(address);
    return word < console_words ? &console_functions[word] : nullptr;
}

void put_function(u32 address, TranslatedFunction* function) {
    if (TranslatedFunction** place = console_function(address)) *place = function;
    else other_functions[address] = function;
}

// Clears whatever stands at the address, including a function that add_function_to_map put over
// the section's own.
void remove_function(u32 address) {
    if (TranslatedFunction** place = console_function(address)) *place = nullptr;
    else other_functions.erase(address);
    routines.erase(address);
}

// The address may differ from the one the section is linked at: a function at offset 0x40 of a
// section loaded at 0x80200000 goes to 0x80200040. Functions already at those addresses are
// overwritten.
void load_section(u16 position, u32 address) {
    const SectionEntry& section = sections[position];
    for (const FunctionEntry& function : functions_of(section)) {
        put_function(address + function.offset, function.function);
        if (function.routine) routines[address + function.offset] = function.routine;
    }
    loaded_sections.push_back({address, position});
    section_addresses[section.index] = address;
}

void unload_section(const LoadedSection& loaded) {
    const SectionEntry& section = sections[loaded.position];
    for (const FunctionEntry& function : functions_of(section)) remove_function(loaded.address + function.offset);
    // Back to the linked address, the same value that init_overlays gives a section before it is
    // loaded.
    section_addresses[section.index] = section.ram;
}

template <class T> T find(const NameMap<T>& map, std::string_view name, T otherwise) {
    const auto found = map.find(name);
    return found == map.end() ? otherwise : found->second;
}

} // namespace

// --- lookup ----------------------------------------------------------------------------------------------------------

TranslatedFunction* find_function_or_exit(u32 address) {
    // get_function also comes here for an empty console slot; such an address isn't in this map,
    // so the search fails and the process ends.
    const auto found = other_functions.find(address);
    if (found != other_functions.end()) return found->second;
    char text[200];
    std::snprintf(text, sizeof text,
                  "Failed to find function at 0x%08X\n\nThe game, or a mod, wants to go on there, and Kestrun has "
                  "nothing for it.",
                  address);
    vesperin::show_error_message(text);
    vesperin::end_process(1);
}

// Only an exact function start matches. Callers may subtract without checking first: an address
// below the section wraps to a huge offset, as 0x80000FFC - 0x80001000 = 0xFFFFFFFC, and fails the
// size test.
const FunctionEntry* find_section_function(u16 position, u32 offset) {
    if (position >= sections.size() || offset >= sections[position].size) return nullptr;
    const auto functions = functions_of(sections[position]);
    const auto found = std::ranges::find(functions, offset, &FunctionEntry::offset);
    return found == functions.end() ? nullptr : &*found;
}

TranslatedFunction* get_function_by_section_offset(u16 position, u32 value) {
    if (const FunctionEntry* entry = find_section_function(position, value)) return entry->function;

    constexpr u16 manual_symbols = 0xFFFE;
    // For this special position the value is a whole address and not an offset, which is why the
    // section lookup above has to fail first.
    if (position != manual_symbols || value < 0x8F000000 || value > 0x8FFFFFFF) return nullptr;
    const auto found = manual_patch_symbols.find(value);
    return found == manual_patch_symbols.end() ? nullptr : reinterpret_cast<TranslatedFunction*>(found->second);
}

// The address is the linked one, not where the section lies now, since the section's ram is
// subtracted from it.
TranslatedFunction* get_function_by_section_rom(u32 rom, u32 address) {
    const auto found = sections_by_rom.find(rom);
    if (found == sections_by_rom.end()) return nullptr;
    return get_function_by_section_offset(found->second, address - sections[found->second].ram);
}

// Sections may be linked at the same address; the first one in list order with a function there
// wins.
TranslatedFunction* find_game_function(u32 address) {
    for (u16 position = 0; position < sections.size(); ++position)
        if (const FunctionEntry* entry = find_section_function(position, address - sections[position].ram))
            return entry->function;
    return nullptr;
}

// Has no range check, unlike get_section_relocs, so the position must be below the section count.
u32 get_section_vram(u16 position) { return sections[position].ram; }

std::pair<const void*, u64> get_section_relocs(u16 position) {
    if (position >= sections.size()) return {nullptr, 0};
    return {sections[position].relocations, sections[position].relocation_count};
}

const std::unordered_map<u32, u16>& get_sections_by_rom() { return sections_by_rom; }
// init_overlays refills the table in place, so the pointer outlives a game start;
// set_section_tables may move the storage.
const u32* get_section_addresses() { return section_addresses.data(); }

// --- registration ----------------------------------------------------------------------------------------------------

void set_section_tables(std::span<SectionEntry> list, u32 total_indices, std::span<const u32> overlays) {
    sections = list;
    section_addresses.assign(total_indices, 0);
    overlay_table = overlays;
}

void register_patches(std::span<const u8> bytes, std::span<const SectionEntry> list) {
    patch_bytes.assign(bytes.begin(), bytes.end());
    patch_sections = list;
}

void register_base_exports(const NamedAddress* list) {
    std::unordered_map<u32, TranslatedFunction*> by_address;
    for (const SectionEntry& section : sections)
        for (const FunctionEntry& function : functions_of(section))
            by_address.emplace(section.ram + function.offset, function.function);
    // Addresses are linked ones, and at() throws when no function starts there. A name that is
    // already registered keeps its function, whereas register_base_export overwrites it.
    for (; list->name; ++list) base_exports.try_emplace(list->name, by_address.at(list->address));
}

void register_base_events(const char* const* names) {
    // An event's number is its place in the list; a repeated name keeps its first number.
    for (u32 index = 0; names[index]; ++index) base_events.try_emplace(names[index], index);
}

void overlays::register_manual_patch_symbols(const ManualSymbol* symbols) {
    for (; symbols->pointer; ++symbols) {
        // A second symbol at one address would be ambiguous, so it ends the program instead of
        // being ignored.
        if (manual_patch_symbols.try_emplace(symbols->address, symbols->pointer).second) continue;
        std::printf("Duplicate manual patch symbol address: %08X\n", symbols->address);
        vesperin::show_error_message("Duplicate manual patch symbol address (syms.ld)!");
        vesperin::exit_with_error();
    }
}

// --- names for mods --------------------------------------------------------------------------------------------------

void register_base_export(std::string_view name, TranslatedFunction* function) {
    base_exports.insert_or_assign(std::string(name), function);
}
TranslatedFunction* find_base_export(std::string_view name) {
    // The type is spelled out because nullptr alone would make T deduce differently from the map's
    // value type.
    return find<TranslatedFunction*>(base_exports, name, nullptr);
}
void register_export(std::string_view name, TranslatedFunction* function) {
    exports.insert_or_assign(std::string(name), function);
}
TranslatedFunction* find_export(std::string_view name) { return find<TranslatedFunction*>(exports, name, nullptr); }
s32 find_base_event(std::string_view name) { return s32(find<u32>(base_events, name, u32(-1))); }
u32 get_base_event_count() { return u32(base_events.size()); }

// --- while a game starts ---------------------------------------------------------------------------------------------

void init_overlays() {
    // Comes before the clearing, as this list is the only record here of which routines were
    // replaced.
    for (const guest::RoutineEntry* routine : replaced_routines) guest::restore_routine(*routine);
    replaced_routines.clear();
    routines.clear();
    other_functions.clear();
    for (TranslatedFunction*& function : console_functions)
        if (function) function = nullptr; // pages that were never written stay unwritten
    loaded_sections.clear();
    sections_by_rom.clear();

    std::ranges::fill(section_addresses, 0);
    // Reorders the caller's own array. Positions are handed out only after this, and those from an
    // earlier start were dropped above.
    std::ranges::sort(sections, {}, &SectionEntry::rom);
    for (u16 position = 0; position < sections.size(); ++position) {
        section_addresses[sections[position].index] = sections[position].ram;
        sections_by_rom[sections[position].rom] = position;
    }
    // Patch functions go to their linked addresses without an entry in loaded_sections, so they
    // aren't unloaded as sections.
    for (const SectionEntry& patch : patch_sections)
        for (const FunctionEntry& function : functions_of(patch))
            put_function(patch.ram + function.offset, function.function);
}

void load_overlays(u32 rom, u32 address, u32 size) {
    for (u16 position = 0; position < sections.size(); ++position) {
        const SectionEntry& section = sections[position];
        // The sums are 64 bits wide so that they can't wrap. With rom 0x1000 and address
        // 0x80200000, a section at rom 0x1400 lands at 0x80200400; one that only partly fits is
        // skipped.
        if (section.rom >= rom && u64(section.rom) + section.size <= u64(rom) + size)
            load_section(position, address + (section.rom - rom));
    }
}

void unload_overlays(u32 address, u32 size) {
    const u64 end = u64(address) + size;
    // The predicate does the unloading itself, and true drops the entry. For a section of 0x1000
    // bytes at 0x80100000, a range ending at 0x80100000 leaves it alone, one of 0x2000 bytes from
    // 0x80100000 unloads it, and one starting at 0x80100800 ends the process.
    std::erase_if(loaded_sections, [&](const LoadedSection& loaded) {
        const SectionEntry& section = sections[loaded.position];
        const u64 section_end = u64(loaded.address) + section.size;
        if (end <= loaded.address || address >= section_end) return false;
        if (address > loaded.address || end < section_end) {
            std::fprintf(stderr,
                         "Cannot partially unload section\n  rom: 0x%08X size: 0x%08X loaded_addr: 0x%08X\n"
                         "  unloaded_ram: 0x%08X unloaded_size : 0x%08X\n",
                         section.rom, section.size, loaded.address, address, size);
            vesperin::end_process(1);
        }
        unload_section(loaded);
        return true;
    });
}

void unload_overlay_by_index(u32 overlay) {
    if (overlay >= overlay_table.size()) return;
    // Removes every loaded copy of the section, wherever it lies.
    std::erase_if(loaded_sections, [&](const LoadedSection& loaded) {
        if (loaded.position != overlay_table[overlay]) return false;
        unload_section(loaded);
        return true;
    });
}

void reload_overlay(u32 overlay, u32 address) {
    // Has to come first: unloading goes by position and would take the new copy away as well.
    unload_overlay_by_index(overlay);
    if (overlay < overlay_table.size() && overlay_table[overlay] < sections.size())
        load_section(u16(overlay_table[overlay]), address);
}

// The host pointer goes unused, since write_bytes finds guest memory itself and takes care of the
// byte order.
void write_patch_data(u8*, u32 address) { guest::write_bytes(address, patch_bytes); }

void add_function_to_map(u32 address, TranslatedFunction* function) {
    put_function(address, function);
    // Routines are known only once their section is loaded, and loading it later would put the
    // section's function back in the table.
    const auto found = routines.find(address);
    if (found == routines.end()) return;
    // Putting the routine's own function back counts as undoing a replacement, not as a new one.
    if (function == found->second->function) {
        guest::restore_routine(*found->second);
    } else {
        guest::replace_routine(*found->second, function);
        replaced_routines.push_back(found->second);
    }
}

// Matches by native function pointer, not by address: an entry results when a patch and a game
// section list the same function. The pair indexes patch_sections and then its functions.
std::unordered_map<TranslatedFunction*, std::pair<u64, u64>> build_patched_function_map() {
    std::unordered_map<TranslatedFunction*, std::pair<u64, u64>> patched, result;
    for (u64 i = 0; i < patch_sections.size(); ++i)
        for (u64 j = 0; j < patch_sections[i].function_count; ++j)
            patched.try_emplace(patch_sections[i].functions[j].function, i, j);
    for (const SectionEntry& section : sections)
        for (const FunctionEntry& function : functions_of(section))
            if (const auto found = patched.find(function.function); found != patched.end()) result.insert(*found);
    return result;
}

} // namespace trelix

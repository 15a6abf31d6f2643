// Makes a mod's "mod_syms.bin" and "mod_binary.bin" from a program for the console that was linked with its relocations
// kept (ld -q). docs/mods/console_code shows how.
static const char* const usage =
    R"(mod_pack PROGRAM FOLDER [OPTION...]

  --import MOD:FUNCTION               calls a function of another mod; "*" is the game
  --event NAME                        calling this triggers an event of the mod
  --callback MOD:EVENT:FUNCTION       calls the function when the event happens
  --export FUNCTION                   lets other mods import it
  --hook ADDRESS:FUNCTION[:after]     runs it before or after a routine of the game
  --replace ADDRESS:FUNCTION[:force]  runs it instead of the routine, even when another mod wants to
)";

#include "N64Trelix/symbol_file.hpp"

#include <algorithm>
#include <cstring>
#include <elf.h>
#include <fmt/format.h>
#include <fstream>
#include <iterator>
#include <map>
#include <stdexcept>

using namespace N64Trelix;

namespace {

// Calls to addresses from game_code up to, but not including, 0x800FEA60 count as calls to the
// game. game_section is the number by which the symbol file names the section they lie in.
constexpr u32 game_code = 0x80025C00, game_code_size = 0xD8E60, game_section = 0x1000;

// The exception ends in `main`, which prints the message and returns 1.
template <class... Arguments>
[[noreturn]] void fail(fmt::format_string<Arguments...> message, Arguments&&... arguments) {
    throw std::runtime_error(fmt::format(message, std::forward<Arguments>(arguments)...));
}

/// A linked program in the console's byte order.
class Program {
public:
    // `offset` is a place in the file, `address` one in memory. `link` gives a symbol table's
    // string table, and `info` the section that relocations apply to; both are indices into
    // `sections`.
    struct Section {
        std::string name;
        u32 type, address, offset, size, link, info;
    };
    struct Symbol {
        std::string name;
        u32 address, size;
        bool is_function;
    };

    explicit Program(const char* path) {
        std::ifstream file(path, std::ios::binary);
        bytes.assign(std::istreambuf_iterator<char>(file), {});
        // A file that can't be opened leaves no bytes and fails here too. The size comes first, as
        // the other conditions index into the header.
        if (bytes.size() < sizeof(Elf32_Ehdr) || std::memcmp(bytes.data(), ELFMAG, SELFMAG) != 0 ||
            bytes[EI_CLASS] != ELFCLASS32 || bytes[EI_DATA] != ELFDATA2MSB)
            fail("{} is no program for the console", path);
        const u32 headers = word(offsetof(Elf32_Ehdr, e_shoff)), count = half(offsetof(Elf32_Ehdr, e_shnum));
        // Section headers have 40 bytes, and the word at 16 is the section's place in the file.
        // This is where the names of sections start.
        const u32 names = word(headers + 40 * half(offsetof(Elf32_Ehdr, e_shstrndx)) + 16);
        for (u32 at = headers; at < headers + 40 * count; at += 40)
            sections.push_back({text(names + word(at)), word(at + 4), word(at + 12), word(at + 16), word(at + 20),
                                word(at + 24), word(at + 28)});
        const Section& table = section(".symtab");
        // Every entry of 16 bytes is kept, even those without a name, because relocations refer to
        // symbols by their index. The type is in the lower four bits of the byte at 12: 0x12 gives
        // 2, a function.
        for (u32 at = table.offset; at < table.offset + table.size; at += 16)
            symbols.push_back({text(sections.at(table.link).offset + word(at)), word(at + 4), word(at + 8),
                               (byte(at + 12) & 15) == STT_FUNC});
    }

    // `at` throws for a place outside the file, so wrong offsets in the headers end as an error
    // message in `main`.
    u8 byte(u32 at) const { return u8(bytes.at(at)); }
    u16 half(u32 at) const { return u16(byte(at) << 8 | byte(at + 1)); }
    // Most significant byte first, whatever the host's order. The upper half is made unsigned
    // before the shift, which could overflow an int.
    u32 word(u32 at) const { return u32(half(at)) << 16 | half(at + 2); }
    std::string text(u32 at) const { return &bytes.at(at); }

    // Null when there is no such section. The pointer goes into `sections`, so that list mustn't
    // change while it is in use.
    const Section* find_section(std::string_view name) const {
        const auto found = std::ranges::find(sections, name, &Section::name);
        return found == sections.end() ? nullptr : &*found;
    }
    const Section& section(std::string_view name) const {
        const Section* found = find_section(name);
        if (!found) fail("The program has no section {}", name);
        return *found;
    }

    std::vector<char> bytes; // ends with the names of sections, whose last byte is 0
    std::vector<Section> sections;
    std::vector<Symbol> symbols;
};

// Builds the context in three steps: the constructor takes over code and functions, `add_option`
// adds what the command line declares, and `finish` adds the relocations. These come last because
// they need to know all imports and events. The program is only referred to and must outlive this.
class Packer {
public:
    explicit Packer(const Program& p) : program(p), code(p.section(".mod")) {
        const Program::Section* zeroed = program.find_section(".bss");
        // Without a .bss this is 0, and the maximum below falls back to the code's end, for a
        // bss_size of 0. Otherwise a gap between the two is included: code that ends at 0x80401000
        // and a .bss up to 0x80401030 give 0x30.
        const u32 zeroed_end = zeroed ? zeroed->address + zeroed->size : 0;
        const auto start = program.bytes.begin() + code.offset;
        context.rom.assign(start, start + code.size);
        // The only reference section, so index 0 means the game in relocations with `reference`
        // set, and the mod's own section in the others.
        context.reference_sections.push_back({.rom = game_section});
        context.sections.push_back(
            {.vram = code.address,
             .size = code.size,
             .bss_size = std::max(zeroed_end, code.address + code.size) - code.address - code.size,
             .relocatable = true});

        std::map<u32, u32> functions; // sizes by address: some have several names
        for (const Program::Symbol& symbol : program.symbols)
            if (symbol.is_function && is_inside(symbol.address)) functions[symbol.address] = symbol.size;
        for (const auto& [address, size] : functions) {
            CodeFunction function;
            function.vram = address;
            // Only the number of words matters here, since the symbol file stores sizes and the
            // code itself goes out through `context.rom`.
            function.words.resize(size / 4);
            context.add_function(std::move(function));
        }
    }

    void add_option(const std::string& option, const std::string& value) {
        const auto parts = split(value);
        // Called only where there are at least two parts. The address is read as hexadecimal, with
        // or without 0x; text that isn't a number throws, which `main` reports.
        const auto change = [&] {
            return RoutineChange{function(parts[1]), game_section, u32(std::stoul(parts[0], nullptr, 16)),
                                 parts.size() > 2};
        };
        if (option == "--import" && parts.size() == 2) {
            // Remembers the index that the next line's symbol is about to get, so it must come
            // first. For a name given twice, the first one stays in the map.
            imports.emplace(parts[1], u32(context.import_symbols.size()));
            context.import_symbols.push_back({parts[1], context.add_dependency(parts[0])});
        } else if (option == "--event" && parts.size() == 1) {
            events.emplace(value, u32(context.event_symbols.size()));
            context.event_symbols.push_back(value);
        } else if (option == "--callback" && parts.size() == 3) {
            const u32 event = context.add_dependency_event(parts[1], context.add_dependency(parts[0]));
            context.callbacks.push_back({event, function(parts[2])});
        } else if (option == "--export" && parts.size() == 1) {
            context.exported_functions.push_back({value, function(value)});
        } else if (option == "--hook" && parts.size() >= 2) {
            context.hooks.push_back(change());
        } else if (option == "--replace" && parts.size() >= 2) {
            context.replacements.push_back(change());
        } else {
            fail("What is {} {}?\n{}", option, value, usage);
        }
    }

    // Moves the context out, so it can be called once, after the last option.
    TranslationContext finish() {
        add_relocs();
        return std::move(context);
    }

private:
    // Keeps empty parts: "a::b" gives three, and an empty text gives one. There is thus always a
    // parts[0].
    static std::vector<std::string> split(const std::string& text) {
        std::vector<std::string> parts{""};
        for (const char c : text)
            if (c == ':') parts.emplace_back();
            else parts.back() += c;
        return parts;
    }

    // One unsigned comparison for both ends: an address below the code wraps to a huge number and
    // fails.
    bool is_inside(u32 address) const { return address - code.address < code.size; }
    // Other names for the same address lead to the same function, because the constructor added
    // one for each address.
    u32 function(const std::string& name) const {
        for (const Program::Symbol& symbol : program.symbols)
            if (symbol.name == name && symbol.is_function && is_inside(symbol.address))
                return context.functions_by_vram.at(symbol.address).front();
        fail("The program has no function {}", name);
    }

    /// Where the code refers to what may lie elsewhere later. The linker has left final values in all words.
    void add_relocs() {
        struct Entry {
            u32 place, type, symbol, word;
        };
        std::vector<Entry> entries;
        for (const Program::Section& section : program.sections) {
            // Only relocations of the code itself matter; those of other sections, such as debug
            // information, are passed over.
            if (section.type != SHT_REL || program.sections.at(section.info).name != ".mod") continue;
            for (u32 at = section.offset; at < section.offset + section.size; at += 8) {
                // Entries have 8 bytes: the place, then the symbol's index above a type in the
                // lowest byte. There is no addend, so the word in the code has to be read as well.
                // Places are addresses, hence the way back to the file through code.offset.
                const u32 place = program.word(at), info = program.word(at + 4);
                if (info & 0xFF)
                    entries.push_back(
                        {place, info & 0xFF, info >> 8, program.word(code.offset + place - code.address)});
            }
        }
        // A second loop, since an upper half needs a lower half that comes later in the list.
        for (size_t i = 0; i < entries.size(); ++i) {
            const auto& [place, type, symbol_index, word] = entries[i];
            const Program::Symbol& symbol = program.symbols.at(symbol_index);
            u32 target = word;
            // A call holds 26 bits of its target, in words. With code at 0x80400000, 0x0C100040
            // gives 0x00100040 << 2 = 0x00400100, and the upper four bits make it 0x80400100.
            if (type == R_MIPS_26) target = (code.address & 0xF0000000) | (word & 0x3FFFFFF) << 2;
            if (type == R_MIPS_LO16)
                target = (symbol.address & 0xFFFF0000) | (word & 0xFFFF); // only the lower half counts
            if (type == R_MIPS_HI16) {
                // The upper half alone doesn't give the address, so this looks for the next lower
                // half of the same symbol. Several upper halves may share one.
                const auto low = std::find_if(entries.begin() + i, entries.end(), [&](const Entry& entry) {
                    return entry.type == R_MIPS_LO16 && entry.symbol == symbol_index;
                });
                if (low == entries.end()) fail("The program uses half an address of {}", symbol.name);
                // The lower half is signed: 0x8041 and 0x9000 make 0x80410000 - 0x7000 =
                // 0x80409000. The shift drops the instruction's own bits.
                target = (word << 16) + u32(s32(s16(low->word)));
            }
            add_reloc(place, RelocType(type), symbol, target);
        }
        std::ranges::stable_sort(context.sections[0].relocs, {}, &SectionReloc::address);
    }

    // The symbol decides what the relocation refers to, and the target how far into it. Imports
    // and events are looked up by name first, before any address is considered.
    void add_reloc(u32 place, RelocType type, const Program::Symbol& symbol, u32 target) {
        SectionReloc reloc{place, 0, 0, 0, type, true};
        const CodeSection& section = context.sections[0];
        if (type != RelocType::call && (imports.contains(symbol.name) || events.contains(symbol.name)))
            fail("{} isn't in the mod: it can be called, but has no address", symbol.name);
        if (const auto import = imports.find(symbol.name); import != imports.end()) {
            reloc.target_section = import_section;
            reloc.symbol_index = import->second;
        } else if (const auto event = events.find(symbol.name); event != events.end()) {
            reloc.target_section = event_section;
            reloc.symbol_index = event->second;
        } else if (symbol.address - section.vram <= section.size + section.bss_size) {
            // The section's end itself still belongs to the mod, so a symbol that marks the end of
            // its data is found here.
            reloc.reference = false;
            reloc.target_section_offset = target - section.vram;
        } else if (type != RelocType::call) {
            return; // the game's data never moves
        } else if (target - game_code < game_code_size) {
            // `reference` is still set and the section is 0, so this is an offset into the game's
            // code: 0x80026000 becomes 0x400.
            reloc.target_section_offset = target - game_code;
        } else {
            fail("{} is neither a routine of the game nor imported", symbol.name);
        }
        context.sections[0].relocs.push_back(reloc);
    }

    const Program& program;
    const Program::Section& code;
    TranslationContext context;
    std::map<std::string, u32> imports, events;
};

void write(const std::string& path, const std::vector<u8>& bytes) {
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    // Writing is buffered, so a full disk may show only at the flush. A file that couldn't be
    // opened fails here as well.
    if (!file.flush()) fail("Can't write {}", path);
}

} // namespace

int main(int argc, char** argv) {
    try {
        // The tool's own name, PROGRAM and FOLDER make 3, and each option adds two, so the count
        // has to be odd.
        if (argc < 3 || argc % 2 == 0) fail("{}", usage);
        const Program program(argv[1]);
        Packer packer(program);
        for (int i = 3; i < argc; i += 2) packer.add_option(argv[i], argv[i + 1]);
        const TranslationContext context = packer.finish();
        const std::string folder = argv[2];
        write(folder + "/mod_syms.bin", write_mod_symbol_file(context));
        write(folder + "/mod_binary.bin", context.rom);
    } catch (const std::exception& error) {
        // Besides `fail`, this catches what the standard library throws for places outside the
        // file and for unreadable numbers.
        fmt::print(stderr, "{}\n", error.what());
        return 1;
    }
}

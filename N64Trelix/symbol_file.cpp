/*
 * Turns a mod's symbol file into a TranslationContext and back. The file is a magic and version,
 * ten header words, the string data, and then records of 32-bit words whose order alone gives them
 * meaning, so reader and writer must change together. While reading, each table's size is checked
 * against the bytes left before its words are taken, and a failed check throws Malformed, upon
 * which the context is emptied. The writer collects records and names separately and puts the
 * header before them once all sizes are known.
 */
#include "N64Trelix/symbol_file.hpp"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <fmt/format.h>
#include <string_view>

namespace N64Trelix {

namespace {

constexpr std::string_view magic = "N64TSYMS";
constexpr u32 version = 1;

// What stands in the place of a section in a relocation.
constexpr u32 event_target = 0xFFFFFFFD, import_target = 0xFFFFFFFE, local_target = 0x80000000;

// Carries nothing, because `require` has printed its message by the time this is thrown. It is
// caught in `read_mod_symbol_file` and doesn't leave this code.
struct Malformed {};

// The arguments are evaluated even when the check holds, so they must be valid in both cases.
template <class... Arguments>
void require(bool holds, fmt::format_string<Arguments...> message, Arguments&&... arguments) {
    if (holds) return;
    fmt::print(message, std::forward<Arguments>(arguments)...);
    throw Malformed();
}

void require(bool holds) {
    if (!holds) throw Malformed();
}

/// Hands out words after it was made sure that there are enough.
class Reader {
public:
    explicit Reader(std::span<const u8> file) : left(file) {}

    // Counted in 64 bits: 0x40000000 records of 4 words are 2^34 bytes, which would wrap to 0 in
    // 32 bits and pass.
    bool has(u32 records, u32 words_each) const { return u64(records) * words_each * 4 <= left.size(); }
    // Checks nothing itself, so `has` must have covered this word. The copy by memcpy allows any
    // alignment and takes the host's byte order, the same in which the writer appends words.
    u32 next() {
        u32 word;
        std::memcpy(&word, left.data(), sizeof word);
        left = left.subspan(sizeof word);
        return word;
    }
    // Needs a check beforehand like `next`. The result points into the file's bytes, which must
    // outlive it.
    std::span<const u8> take(u32 size) {
        const auto taken = left.first(size);
        left = left.subspan(size);
        return taken;
    }
    bool at_end() const { return left.empty(); }

private:
    std::span<const u8> left;
};

/// Reads what follows the version into an empty context that knows its code image.
class SymbolFileReader {
public:
    // The reader is copied with its position, just behind the version. The map and the context are
    // only referred to and must outlive this object.
    SymbolFileReader(Reader file, const std::unordered_map<u32, u16>& sections, TranslationContext& to)
        : in(file), host_sections(sections), context(to) {}

    void read() {
        require(in.has(1, 10));
        // This order is the file's order; the list of counts in `write_mod_symbol_file` has to
        // match it.
        for (u32* count : {&section_count, &dependency_count, &import_count, &dependency_event_count,
                           &replacement_count, &export_count, &callback_count, &event_count, &hook_count})
            *count = in.next();
        const u32 string_data_size = in.next();
        // Without this the next check could pass too early: a size of 10 would count as 2 words,
        // or 8 bytes, and `take` would then run past the end.
        require(string_data_size % 4 == 0, "String data size of {} is not a multiple of 4\n", string_data_size);
        require(in.has(string_data_size / 4, 1));
        // The names come before the records that use them, so `read_name` can resolve each one at
        // once.
        strings = in.take(string_data_size);

        // A count below event_section keeps a local index from being mistaken for that special
        // value. The second half bounds the count by the file's size before anything is allocated
        // for it.
        require(section_count < event_section && in.has(section_count, 7));
        // Sized before any section is read, since `read_section` and its helpers hold references
        // to elements.
        context.sections.resize(section_count);
        context.section_functions.resize(section_count);
        for (u32 i = 0; i < section_count; ++i) read_section(i);
        read_declarations();
        // Bytes left over mean that the counts and the records disagree.
        require(in.at_end());
    }

private:
    void read_section(u32 index) {
        // Checked again for each section, because the functions and relocations of earlier ones
        // have used up words that the check in `read` still counted.
        require(in.has(1, 7));
        CodeSection& section = context.sections[index];
        const u32 flags = in.next();
        section.rom_offset = in.next();
        section.vram = in.next();
        section.size = in.next();
        section.bss_size = in.next();
        section.name = fmt::format("mod_section_{}", index);
        section.relocatable = true;
        section.fixed_address = flags & 1;
        section.globally_loaded = flags & 2;
        const u32 function_count = in.next(), reloc_count = in.next();
        // Together with the next check this leaves two kinds of sections: those with both flags
        // and those with neither. Flags of 0 and 3 pass, 1 and 2 fail.
        require(!section.fixed_address || section.globally_loaded,
                "Fixed address sections that aren't globally loaded aren't currently supported\n");
        require(section.fixed_address || !section.globally_loaded,
                "A globally loaded section must have a fixed address\n");
        // The end is computed in 64 bits and may be exactly 2^32. Addresses inside the section,
        // such as `section.vram + offset` for a relocated word, therefore can't wrap.
        require(section.vram % 4 == 0 && u64(section.vram) + section.size + section.bss_size <= u64(1) << 32,
                "Section {} doesn't fit at its address\n", index);

        require(in.has(function_count, 2), "Failed to read funcs (count: {})\n", function_count);
        for (u32 i = 0; i < function_count; ++i) read_function(index, i);
        // Checked only after the functions are read, as they come first. It also limits what
        // `reserve` may ask for.
        require(in.has(reloc_count, 4), "Failed to read relocs (count: {})\n", reloc_count);
        section.relocs.reserve(reloc_count);
        for (u32 i = 0; i < reloc_count; ++i) section.relocs.push_back(read_reloc(index, i));
        // The file may list relocations in any order. Those with equal addresses keep the order
        // they had.
        std::ranges::stable_sort(section.relocs, {}, &SectionReloc::address);
    }

    // Adds one function, with its code copied out of the image. `context.rom` must be in place
    // already.
    void read_function(u32 section_index, u32 index) {
        const CodeSection& section = context.sections[section_index];
        const u32 offset = in.next(), size = in.next();
        require((u64(section.rom_offset) + offset) % 4 == 0,
                "Function {} in section {} file offset is not a multiple of 4\n", index, section_index);
        require(size % 4 == 0, "Function {} in section {} size is not a multiple of 4\n", index, section_index);
        // A sum in 64 bits, so that a huge offset can't wrap to a small end. An empty function at
        // the very end of the section is accepted.
        require(u64(offset) + size <= section.size, "Function {} in section {} extends beyond it\n", index,
                section_index);
        // Functions may share their code, but each is translated by itself.
        require((code_size += size) <= 2 * context.rom.size() || !lies_in_image(section),
                "The functions have more code than the code image\n");

        CodeFunction function;
        function.vram = section.vram + offset;
        function.rom = section.rom_offset + offset;
        function.section_index = u16(section_index);
        // For a section outside the image the function gets no words, and reading goes on. That
        // way `read_mod_symbol_file` can report outside_code_image once the rest has proved
        // well-formed.
        if (lies_in_image(section)) {
            function.words.resize(size / 4);
            // An empty function may start right behind the image's last byte, where there is no
            // element to take the address of.
            if (size) std::memcpy(function.words.data(), &context.rom[function.rom], size);
        }
        context.add_function(std::move(function));
    }
    // The bss part isn't counted, as the image holds no bytes for it.
    bool lies_in_image(const CodeSection& section) const {
        return u64(section.rom_offset) + section.size <= context.rom.size();
    }

    // Reads the four words of a relocation and finds out which of four kinds of target it has: an
    // import, an event, a section of the mod, or a section of the game.
    SectionReloc read_reloc(u32 section_index, u32 index) {
        const CodeSection& section = context.sections[section_index];
        // Only the type's lowest byte counts, so 0x104 is read as type 4. The declarations run
        // from left to right, which keeps the words in order.
        const u32 offset = in.next(), type = in.next() & 0xFF, value = in.next(), target = in.next();
        require(offset % 4 == 0 && u64(offset) + 4 <= section.size, "Reloc {} in section {} is not a word of it\n",
                index, section_index);
        // Starts out as a reference to something outside the mod; only the branch for local
        // sections clears the last field.
        SectionReloc reloc{section.vram + offset, 0, 0, 0, RelocType(type), true};
        require(reloc.type == RelocType::word || reloc.type == RelocType::call || reloc.type == RelocType::high_half ||
                    reloc.type == RelocType::low_half,
                "Reloc {} in section {} has the unknown type {}\n", index, section_index, type);

        // These two must be tested before the local bit, because 0xFFFFFFFD and 0xFFFFFFFE have
        // that bit set as well.
        if (target == import_target || target == event_target) {
            const bool is_import = target == import_target;
            const u32 known = is_import ? import_count : event_count;
            require(value < known, "Reloc {} in section {} references {} {}, but only {} exist\n", index, section_index,
                    is_import ? "import" : "event", value, known);
            // An import or event has no address that could be put into a word or split into
            // halves.
            require(reloc.type == RelocType::call,
                    "Reloc {} in section {} uses an import or event for something else than a call\n", index,
                    section_index);
            reloc.target_section = is_import ? import_section : event_section;
            reloc.symbol_index = value;
        } else if (target & local_target) {
            // The section's number is in the lower 16 bits: 0x80000002 is section 2. It may be one
            // that hasn't been read yet, so the check uses the count from the header.
            reloc.target_section = u16(target);
            reloc.target_section_offset = value;
            reloc.reference = false;
            require(reloc.target_section < section_count,
                    "Reloc {} in section {} references local section {}, but only {} exist\n", index, section_index,
                    reloc.target_section, section_count);
        } else {
            // Any other target is a place in the cartridge, which the map turns into an index into
            // `reference_sections`.
            const auto host = host_sections.find(target);
            require(host != host_sections.end(),
                    "Reloc {} in section {} has a target section vrom ({:08X}) that doesn't match any original "
                    "section\n",
                    index, section_index, target);
            reloc.target_section = host->second;
            reloc.target_section_offset = value;
        }
        return reloc;
    }

    // Reads the tables behind the sections. Dependencies come first, and dependency events come
    // before callbacks, because later records refer to earlier ones by index.
    void read_declarations() {
        require(in.has(dependency_count, 3), "Failed to read dependencies (count: {})\n", dependency_count);
        std::vector<u32> dependencies; // of the file; names that come twice are one dependency
        for (u32 i = 0; i < dependency_count; ++i) {
            // The first word of a dependency isn't used; the writer puts 0 there.
            in.next();
            dependencies.push_back(context.add_dependency(read_name("Dependency", i)));
        }
        // Turns a dependency's number in the file into its index in the context. They differ after
        // a repeated name: with A, A, B in the file, B is number 2 but may have index 1.
        const auto read_dependency = [&](const char* what, u32 i) {
            const u32 dependency = in.next();
            require(dependency < dependency_count,
                    "{} {} belongs to dependency {}, but only {} dependencies were specified\n", what, i, dependency,
                    dependency_count);
            return dependencies[dependency];
        };

        require(in.has(import_count, 3), "Failed to read imports (count: {})\n", import_count);
        for (u32 i = 0; i < import_count; ++i) {
            std::string name = read_name("Import", i);
            context.import_symbols.push_back({std::move(name), read_dependency("Import", i)});
        }

        require(in.has(dependency_event_count, 3), "Failed to read dependency events (count: {})\n",
                dependency_event_count);
        std::vector<u32> dependency_events;
        for (u32 i = 0; i < dependency_event_count; ++i) {
            // The name is read in a statement of its own. As two arguments of one call, the reads
            // could happen in either order and mix up the words.
            const std::string name = read_name("Dependency event", i);
            dependency_events.push_back(context.add_dependency_event(name, read_dependency("Dependency event", i)));
        }

        require(in.has(replacement_count, 4), "Failed to read replacements (count: {})\n", replacement_count);
        read_changes("Replacement", replacement_count, context.replacements);

        require(in.has(export_count, 3), "Failed to read exports (count: {})\n", export_count);
        for (u32 i = 0; i < export_count; ++i) {
            const u32 function = in.next();
            // Must come before the index is used to reach the function's name below.
            require(function < context.functions.size(),
                    "Export {} has a function index of {}, but the symbol file only has {} functions\n", i, function,
                    context.functions.size());
            const std::string name = read_name("Export", i);
            // `read_function` sets no name, so one that is already there comes from an earlier
            // export.
            std::string& known_name = context.functions[function].name;
            require(known_name.empty(), "Function {} is exported twice ({} and {})\n", function, known_name, name);
            known_name = name;
            context.exported_functions.push_back({name, function});
        }

        require(in.has(callback_count, 2), "Failed to read callbacks (count: {})\n", callback_count);
        for (u32 i = 0; i < callback_count; ++i) {
            const u32 event = in.next(), function = in.next();
            require(event < dependency_event_count,
                    "Callback {} is connected to dependency event {}, but only {} dependency events were specified\n",
                    i, event, dependency_event_count);
            require_function("Callback", i, function);
            // The file counts its own dependency events; the context needs the index that
            // `add_dependency_event` returned for that one.
            context.callbacks.push_back({dependency_events[event], function});
        }

        require(in.has(event_count, 2), "Failed to read events (count: {})\n", event_count);
        // Relocations have stored indices into this list already. They were checked against
        // event_count, which is exactly how many names are added here.
        for (u32 i = 0; i < event_count; ++i) context.event_symbols.push_back(read_name("Event", i));

        require(in.has(hook_count, 4), "Failed to read hooks (count: {})\n", hook_count);
        read_changes("Hook", hook_count, context.hooks);
    }

    // Replacements and hooks have the same four words. Of the last one only the lowest bit counts.
    void read_changes(const char* what, u32 count, std::vector<RoutineChange>& changes) {
        for (u32 i = 0; i < count; ++i) {
            const u32 function = in.next(), section = in.next(), address = in.next();
            require_function(what, i, function);
            changes.push_back({function, section, address, (in.next() & 1) != 0});
        }
    }

    void require_function(const char* what, u32 index, u32 function) const {
        require(function < context.functions.size(), "{} {} uses function {}, but only {} functions were specified\n",
                what, index, function, context.functions.size());
    }

    // Takes a start and a size, in bytes, within the string data. The name is copied, so the
    // context doesn't depend on the file afterwards.
    std::string read_name(const char* what, u32 index) {
        const u32 start = in.next(), size = in.next();
        // Added in 64 bits: a start of 0xFFFFFFFF and a size of 2 would otherwise wrap to 1 and
        // pass.
        require(u64(start) + size <= strings.size(),
                "{} {} has a name start of {} and size of {}, which extend beyond the string data's total size of "
                "{}\n",
                what, index, start, size, strings.size());
        return {reinterpret_cast<const char*>(strings.data()) + start, size};
    }

    Reader in;
    const std::unordered_map<u32, u16>& host_sections;
    TranslationContext& context;
    std::span<const u8> strings;
    // Bytes of all functions so far, over all sections. For sections in the image, the total may
    // be at most twice the image's size, which bounds the memory that overlapping functions can
    // take: an image of 1 MB allows 2 MB of code.
    u64 code_size = 0;
    // Without values until `read` fills them, so nothing may use them earlier.
    u32 section_count, dependency_count, import_count, dependency_event_count, replacement_count, export_count,
        callback_count, event_count, hook_count;
};

} // namespace

SymbolFileResult read_mod_symbol_file(std::span<const u8> file, std::vector<u8> code_image,
                                      const std::unordered_map<u32, u16>& host_sections, TranslationContext& context) {
    // Emptied first, so that the early returns below leave nothing of an earlier use behind.
    context = {};
    // The size is checked first: both the comparison and the version word behind it need their
    // bytes to exist.
    if (file.size() < magic.size() + 4 || std::memcmp(file.data(), magic.data(), magic.size()) != 0)
        return SymbolFileResult::no_symbol_file;
    Reader in(file.subspan(magic.size()));
    if (in.next() != version) return SymbolFileResult::wrong_version;

    const auto fail = [&](SymbolFileResult result) {
        context = {};
        return result;
    };
    // Has to happen before reading, since functions copy their words from here.
    context.rom = std::move(code_image);
    // The map has no order, so the list grows as needed: index 5 makes it 6 long. Indices that the
    // map lacks keep default entries.
    for (const auto& [rom, index] : host_sections) {
        if (context.reference_sections.size() <= index) context.reference_sections.resize(size_t(index) + 1);
        context.reference_sections[index].rom = rom;
    }
    try {
        SymbolFileReader(in, host_sections, context).read();
    } catch (const Malformed&) {
        return fail(SymbolFileResult::malformed);
    }
    // Looked at only after the whole file was read, so a file with both problems counts as
    // malformed.
    for (const CodeSection& section : context.sections)
        if (u64(section.rom_offset) + section.size > context.rom.size())
            return fail(SymbolFileResult::outside_code_image);
    return SymbolFileResult::success;
}

// --- writing ---------------------------------------------------------------------------------------------------------

namespace {

/// The file's words, and its names beside them.
struct SymbolFileWriter {
    std::vector<u32> words;
    std::string strings;

    // The fold over the comma operator pushes the words from left to right, each cut to 32 bits.
    template <class... Words> void add(Words... more) { (words.push_back(u32(more)), ...); }
    // A name becomes its start and size, and the start must be taken before the text is appended.
    void add_name(const std::string& name) {
        add(strings.size(), name.size());
        strings += name;
    }

    /// False when no file can say what it refers to.
    bool add_reloc(const TranslationContext& context, u32 section, size_t index) {
        const SectionReloc& reloc = context.sections[section].relocs[index];
        // The first two of the four words; each branch below adds the value and the target. After
        // a false return the record stays half written, so the caller must discard everything.
        add(reloc.address - context.sections[section].vram, reloc.type);
        // The special sections come first, as they are no indices and would fail the range check
        // further down.
        if (reloc.target_section == event_section) {
            add(reloc.symbol_index, event_target);
        } else if (reloc.target_section == import_section) {
            add(reloc.symbol_index, import_target);
        } else if (reloc.target_section == absolute_section) {
            fmt::print("Internal error: reloc {} in section {} references an absolute symbol and should have been "
                       "relocated already. Please report this issue.\n",
                       index, section);
            return false;
        } else if (reloc.target_section >=
                   (reloc.reference ? context.reference_sections.size() : context.sections.size())) {
            fmt::print("Internal error: reloc {} in section {} references section {}, but only {} exist. Please "
                       "report this issue.\n",
                       index, section, reloc.target_section, context.sections.size());
            return false;
        } else {
            // The game's sections are named by their place in the cartridge, the mod's own by
            // index with the top bit set: section 2 becomes 0x80000002.
            add(reloc.target_section_offset, reloc.reference ? context.reference_sections[reloc.target_section].rom
                                                             : reloc.target_section | local_target);
        }
        return true;
    }
};

} // namespace

std::vector<u8> write_mod_symbol_file(const TranslationContext& context) {
    SymbolFileWriter out;
    for (u32 i = 0; i < context.sections.size(); ++i) {
        const CodeSection& section = context.sections[i];
        // A section without an entry in section_functions is written with no functions.
        const auto functions = i < context.section_functions.size() ? context.section_functions[i] : std::vector<u32>();
        out.add(section.fixed_address | section.globally_loaded << 1, section.rom_offset, section.vram, section.size,
                section.bss_size, functions.size(), section.relocs.size());
        // The size comes from the number of words, whatever their content: 8 words give 32 bytes.
        for (const u32 function : functions)
            out.add(context.functions[function].vram - section.vram, 4 * context.functions[function].words.size());
        for (size_t reloc = 0; reloc < section.relocs.size(); ++reloc)
            if (!out.add_reloc(context, i, reloc)) return {};
    }
    for (const std::string& name : context.dependencies) {
        out.add(0);
        out.add_name(name);
    }
    for (const auto& [name, dependency] : context.import_symbols) {
        out.add_name(name);
        out.add(dependency);
    }
    for (const auto& [name, dependency] : context.dependency_events) {
        out.add_name(name);
        out.add(dependency);
    }
    const auto add_changes = [&](const std::vector<RoutineChange>& changes) {
        for (const auto& [function, section, address, flag] : changes) out.add(function, section, address, flag);
    };
    add_changes(context.replacements);
    // Here the function comes before the name, unlike the imports, whose name comes first.
    for (const auto& [name, function] : context.exported_functions) {
        out.add(function);
        out.add_name(name);
    }
    for (const auto& [event, function] : context.callbacks) out.add(event, function);
    for (const std::string& name : context.event_symbols) out.add_name(name);
    add_changes(context.hooks);

    // Padded with zeros to whole words, as the reader demands: 10 becomes (10 + 3) & ~3 = 12. This
    // must follow the last `add_name` and precede the header, which holds the size.
    out.strings.resize((out.strings.size() + 3) & ~size_t(3));
    std::vector<u8> file(magic.begin(), magic.end());
    const auto append = [&](const void* bytes, size_t size) {
        const auto* start = static_cast<const u8*>(bytes);
        file.insert(file.end(), start, start + size);
    };
    for (const size_t word :
         {size_t(version), context.sections.size(), context.dependencies.size(), context.import_symbols.size(),
          context.dependency_events.size(), context.replacements.size(), context.exported_functions.size(),
          context.callbacks.size(), context.event_symbols.size(), context.hooks.size(), out.strings.size()}) {
        const u32 count = u32(word);
        append(&count, sizeof count);
    }
    append(out.strings.data(), out.strings.size());
    append(out.words.data(), out.words.size() * 4);
    return file;
}

} // namespace N64Trelix

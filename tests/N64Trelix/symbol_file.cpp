/*
 * Checks the symbol files of mods by writing, damaging and reading them, and the placing of a
 * mod's sections in memory. make_mod gives the tests one small valid mod; write_mod_symbol_file
 * turns it into bytes, and read parses such bytes against the image of a fresh copy. From there
 * the tests compare, overwrite single words or cut bytes off. The last test changes stored mods at
 * random until its time is up.
 */
#include "N64Trelix/symbol_file.hpp"
#include "N64Trelix/placement.hpp"
#include "tests/N64Trelix/damaged_mods.hpp"
#include "tests/support/checkout.hpp"
#include "tests/support/console_program.hpp"
#include "tests/support/mips_code.hpp"

#include <chrono>
#include <random>

using namespace N64Trelix;
using namespace mips;

/// A mod with something in every list.
static TranslationContext make_mod() {
    TranslationContext mod = make_code({{jal(0x8F000000), nop, jr(ra), nop}, {jr(ra), nop}},
                                       {{code_address, 0, 0, import_section, RelocType::call, true}});
    // With no names here, the one that function 1 has after reading can come from the export
    // "greet" alone.
    for (CodeFunction& function : mod.functions) function.name.clear();
    mod.reference_sections[0].rom = 0x1000;
    mod.import_symbols.push_back({"play", mod.add_dependency("sound_tools")});
    mod.callbacks.push_back({mod.add_dependency_event("map_opened", mod.add_dependency("big_map")), 1});
    mod.event_symbols.push_back("guard_heard");
    mod.exported_functions.push_back({"greet", 1});
    mod.replacements.push_back({0, 0x1000, 0x80027470, true});
    mod.hooks.push_back({1, 0x1000, 0x8004BA40, false});
    return mod;
}

static SymbolFileResult read(const std::vector<u8>& file, TranslationContext& mod) {
    return read_mod_symbol_file(file, make_mod().rom, game_sections, mod);
}

TEST(SymbolFile, says_the_same_after_reading_and_writing) {
    const std::vector<u8> file = write_mod_symbol_file(make_mod());
    TranslationContext mod;
    ASSERT_EQ(read(file, mod), SymbolFileResult::success);
    EXPECT_EQ(mod.dependencies, (std::vector<std::string>{"sound_tools", "big_map"}));
    EXPECT_EQ(mod.functions[1].name, "greet");
    EXPECT_EQ(mod.functions[1].words, make_mod().functions[1].words);
    EXPECT_TRUE(mod.replacements[0].flag);
    // Comparing the bytes covers the lists that have no check of their own above, such as hooks
    // and callbacks.
    EXPECT_EQ(write_mod_symbol_file(mod), file);
}

TEST(SymbolFile, keeps_numbers_right_when_names_come_twice) {
    TranslationContext written = make_mod();
    written.dependencies[1] = written.dependencies[0]; // both from sound_tools now
    written.dependency_events.push_back(written.dependency_events[0]);
    written.dependency_events.push_back({"song_ended", 1});
    // Events 0 and 1 are now the same one, so callback 0 points at a duplicate and callback 1 at a
    // number behind it. Merging may renumber both, which is why the checks below go by the event's
    // name.
    written.callbacks = {{1, 0}, {2, 1}};
    TranslationContext mod;
    ASSERT_EQ(read(write_mod_symbol_file(written), mod), SymbolFileResult::success);
    EXPECT_EQ(mod.dependencies.size(), 1u);
    EXPECT_EQ(mod.dependency_events[mod.callbacks[0].dependency_event_index].event_name, "map_opened");
    EXPECT_EQ(mod.dependency_events[mod.callbacks[1].dependency_event_index].event_name, "song_ended");
    EXPECT_EQ(mod.dependency_events[1].dependency_index, 0u);
}

TEST(SymbolFile, names_what_is_damaged) {
    const std::vector<u8> file = write_mod_symbol_file(make_mod());
    // Words behind the magic: the version, ten counts, 13 of names, a section's 7, its functions and relocations.
    enum { version, counts, sections = 1, strings = 10, texts = 11 };
    // Rounded up to whole words, the names' 48 bytes make 12. So section is word 23, functions 30,
    // reloc 34 and dependency 38.
    const u32 names = (u32(std::string("sound_toolsbig_mapplaymap_openedgreetguard_heard").size()) + 3) / 4;
    const u32 section = texts + names, functions = section + 7, reloc = functions + 4, dependency = reloc + 4;
    // Several values would slip through sums of 32 bits. 0x40000000 sections of 28 bytes wrap to a
    // size of 0, and function 0, 16 bytes long, would end at 0 if it began at 0xFFFFFFF0. The
    // relocation at 24 is the first byte behind the section's six words.
    const struct {
        const char* what;
        u32 word, value;
        SymbolFileResult result;
        const char* message;
    } cases[] = {
        {"version", version, 2, SymbolFileResult::wrong_version, ""},
        {"too many sections", sections, 0x40000000, SymbolFileResult::malformed, ""},
        {"names of an odd size", strings, 3, SymbolFileResult::malformed, "not a multiple of 4"},
        {"fixed, but not global", section, 1, SymbolFileResult::malformed, "Fixed address sections"},
        {"section outside the image", section + 1, 0x100, SymbolFileResult::outside_code_image, ""},
        {"section at the end of memory", section + 4, 0xFFFFFFF0, SymbolFileResult::malformed, "doesn't fit"},
        {"too many functions", section + 5, 0x30000000, SymbolFileResult::malformed,
         "Failed to read funcs (count: 805306368)"},
        {"function outside its section", functions, 0xFFFFFFF0, SymbolFileResult::malformed,
         "Function 0 in section 0 extends"},
        {"relocation outside its section", reloc, 24, SymbolFileResult::malformed,
         "Reloc 0 in section 0 is not a word of it"},
        {"an address of an import", reloc + 1, 5, SymbolFileResult::malformed, "something else than a call"},
        {"an import that isn't there", reloc + 2, 1, SymbolFileResult::malformed,
         "references import 1, but only 1 exist"},
        {"an unknown section of the game", reloc + 3, 0x2000, SymbolFileResult::malformed, "vrom (00002000)"},
        {"a name outside", dependency + 1, 0xFFFFFFFF, SymbolFileResult::malformed,
         "Dependency 0 has a name start of 4294967295"},
        {"an unknown dependency", dependency + 8, 7, SymbolFileResult::malformed,
         "belongs to dependency 7, but only 2"},
        {"a replacement by no function", dependency + 12, 9, SymbolFileResult::malformed,
         "Replacement 0 uses function 9"},
    };
    for (const auto& [what, word, value, result, message] : cases) {
        std::vector<u8> damaged = file;
        // The magic takes 8 bytes, so word 23 begins at byte 100.
        std::memcpy(&damaged.at(8 + 4 * word), &value, 4);
        TranslationContext mod;
        testing::internal::CaptureStdout();
        EXPECT_EQ(read(damaged, mod), result) << what;
        // An empty message is found in whatever was printed, so those cases check the result
        // alone.
        EXPECT_NE(testing::internal::GetCapturedStdout().find(message), std::string::npos) << what;
        EXPECT_TRUE(mod.functions.empty() && mod.rom.empty() && mod.dependencies.empty()) << what;
    }
    TranslationContext mod;
    testing::internal::CaptureStdout(); // which says each time where the file ends
    for (size_t size = 0; size < file.size(); ++size)
        EXPECT_NE(read({file.begin(), file.begin() + size}, mod), SymbolFileResult::success) << size;
    testing::internal::GetCapturedStdout();
    std::vector<u8> longer = file;
    // A byte left over counts as damage too: the file must end where its last list does.
    longer.push_back(0);
    EXPECT_EQ(read(longer, mod), SymbolFileResult::malformed);
}

TEST(Placement, keeps_mods_out_of_the_games_memory) {
    TranslationContext mod = make_mod();
    mod.sections[0].bss_size = 100;
    mod.sections.push_back({.vram = 0x80801000, .size = 0, .bss_size = 0x10, .fixed_address = true});
    mod.sections.push_back({.vram = 0x12345678, .size = 0});
    u32 address = 0x81000000;
    ASSERT_TRUE(place_sections(mod, address, 0x81002000));
    EXPECT_EQ(mod.sections[0].load_address, 0x81000000u);
    EXPECT_EQ(mod.sections[1].load_address, 0x80801000u);
    EXPECT_EQ(mod.sections[2].load_address, 0x81000088u + 1024); // 24 + 100 bytes, and its lowest bits stay
    // The numbers come out so when 1024 bytes stay free behind a placed section and addresses are
    // rounded up to 16: 0x8100007C leads to 0x81000480, and the 8 from 0x12345678 makes it
    // 0x81000488. The empty section there leads to 0x81000888, rounded to 0x81000890. The fixed
    // section doesn't move the address.
    EXPECT_EQ(address, 0x81000090u + 2048);
    EXPECT_FALSE(place_sections(mod, address, address + 100));
    // The middle one starts below 0x81000000 and its 16 bytes reach 8 past it, so its start alone
    // doesn't show the clash.
    for (const u32 forbidden : {0x80000000u, 0x80FFFFF8u, 0x90000000u}) {
        mod.sections[1].vram = forbidden;
        EXPECT_FALSE(place_sections(mod, address, 0x91000000)) << std::hex << forbidden;
    }
}

TEST(DamagedMods, do_no_harm) {
    DamagedMods mods;
    std::vector<std::vector<u8>> known;
    for (const auto& entry : std::filesystem::directory_iterator(source_path("tests/N64Trelix/corpus")))
        known.push_back(read_file(entry.path()));
    ASSERT_FALSE(known.empty());
    for (const auto& mod : known) mods.run(mod);

    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + std::chrono::milliseconds(std::getenv("KESTRUN_LONG_TESTS") ? 60000 : 300);
    // A seed fixes its hundred mods, so a round can be repeated as long as the files are listed in
    // the same order.
    for (u32 seed = 1; Clock::now() < end; ++seed) {
        testing::internal::CaptureStdout(); // where each mod's mistake is told
        testing::internal::CaptureStderr();
        std::mt19937 random(seed);
        for (int i = 0; i < 100; ++i) {
            std::vector<u8> mod = known[random() % known.size()];
            for (u32 changes = 1 + random() % 4; changes; --changes) {
                const size_t word = random() % (mod.size() / 4) * 4;
                // Besides noise there are zero, all bits and small multiples of 4, which can pass
                // for offsets and counts. The last one is the word's first byte plus 4: a 20 there
                // turns into 24.
                const u32 values[] = {u32(random()), 0, ~0u, u32(random() % 64) * 4, mod[word] + 4u};
                std::memcpy(&mod[word], &values[random() % std::size(values)], 4);
            }
            mods.run(mod);
        }
        testing::internal::GetCapturedStdout();
        testing::internal::GetCapturedStderr();
    }
}

/*
 * Checks the table that leads from guest addresses to host functions, and what goes with it:
 * loading and unloading of sections, lookups for mods, patches, the floating-point mode and fatal
 * errors. The fixture registers one main section and one overlay, then starts with nothing loaded.
 * An address is found only where its section currently lies, while lookups by section work without
 * loading. Failures end the process, so those checks run in a child and leave the table here as it
 * was.
 */
#include "guest/function_table.hpp"
#include "guest/errors.hpp"
#include "tests/support/guest_machine.hpp"

#include <gtest/gtest.h>

using namespace trelix;

// Every number makes a function of its own, and the tests tell them apart by address without
// running them.
template <int N> void numbered(u8*, trelix_context* c) { c->r[2] = N; }

struct FunctionTable : testing::Test {
    GuestMachine machine;
    // Out of order, so that the list has to be sorted; the second one is an overlay with an index of its own.
    FunctionEntry overlay_functions[1]{{numbered<3>, 0x10, 8}};
    // Offsets from the section's start: loaded at 0x80025C00, the second function is at
    // 0x80025C40.
    FunctionEntry main_functions[2]{{numbered<1>, 0, 16}, {numbered<2>, 0x40, 16}};
    SectionEntry sections[2]{{0x9000, 0x80400000, 0x100, overlay_functions, 1, nullptr, 0, 1},
                             {0x1000, 0x80025C00, 0x200, main_functions, 2, nullptr, 0, 0}};
    u32 overlays[1]{1}; // by position in the sorted list

    FunctionTable() {
        set_section_tables(sections, 2, overlays);
        init_overlays();
    }
    // The tables still point into this fixture, so the loaded functions are dropped before its
    // members go.
    ~FunctionTable() override { init_overlays(); }
};

TEST_F(FunctionTable, FindsWhatIsLoadedWhereItIsLoaded) {
    load_overlays(0x1000, 0x80025C00, 0x1000);
    EXPECT_EQ(get_function(0x80025C00), numbered<1>);
    EXPECT_EQ(get_function(0x80025C40), numbered<2>);
    // Only the first address of a function counts; 4 bytes into the first one nothing is found.
    EXPECT_EXIT(get_function(0x80025C04), testing::ExitedWithCode(1), "Failed to find function at 0x80025C04\n");
    EXPECT_EXIT(get_function(0x80025C01), testing::ExitedWithCode(1), "0x80025C01");
    EXPECT_EXIT(get_function(0x80400010), testing::ExitedWithCode(1), "0x80400010") << "an overlay, not loaded yet";
    EXPECT_EXIT(get_function(0), testing::ExitedWithCode(1), "0x00000000");

    // Overlay 0 is the section with index 1. Its function at offset 0x10 moves along with it to
    // 0x81200010.
    reload_overlay(0, 0x81200000);
    EXPECT_EQ(get_function(0x81200010), numbered<3>);
    EXPECT_EQ(get_section_addresses()[1], 0x81200000u);
    unload_overlay_by_index(0);
    EXPECT_EXIT(get_function(0x81200010), testing::ExitedWithCode(1), "0x81200010");
    // Once unloaded, a section is given the address it was built for again, not 0 and not the last
    // one.
    EXPECT_EQ(get_section_addresses()[1], 0x80400000u);
}

TEST_F(FunctionTable, UnloadsWholeSectionsOnly) {
    load_overlays(0x9000, 0x80500000, 0x100);
    // Ranges don't include their end: 0x804FFF00 + 0x100 is 0x80500000, which merely touches the
    // section.
    unload_overlays(0x804FFF00, 0x100); // ends where the section starts
    unload_overlays(0x80500100, 0x100); // starts where it ends
    EXPECT_EQ(get_function(0x80500010), numbered<3>);
    // One byte short of the section's 0x100. The child process ends, while here the section stays
    // loaded for the next step.
    EXPECT_EXIT(unload_overlays(0x80500000, 0xFF), testing::ExitedWithCode(1),
                "Cannot partially unload section\n  rom: 0x00009000 size: 0x00000100 loaded_addr: 0x80500000\n"
                "  unloaded_ram: 0x80500000 unloaded_size : 0x000000FF\n");
    unload_overlays(0x80400000, 0x200000);
    EXPECT_EXIT(get_function(0x80500010), testing::ExitedWithCode(1), "0x80500010");
}

TEST_F(FunctionTable, ResolvesSectionsForMods) {
    // Nothing is loaded in this test. The address is the one the section was built for, so
    // 0x80025C40 means offset 0x40.
    EXPECT_EQ(get_function_by_section_rom(0x1000, 0x80025C40), numbered<2>);
    EXPECT_EQ(get_function_by_section_rom(0x1000, 0x80025C44), nullptr);
    EXPECT_EQ(get_function_by_section_rom(0x1234, 0x80025C40), nullptr);
    EXPECT_EQ(find_section_function(0, 0x200), nullptr);
    EXPECT_EQ(find_section_function(2, 0), nullptr);
    EXPECT_EQ(get_section_vram(1), 0x80400000u);

    const overlays::ManualSymbol symbols[]{{0x8F000010, reinterpret_cast<void*>(numbered<4>)}, {0, nullptr}};
    // The entry with null ends the list. Such symbols are found under section 0xFFFE by their
    // whole address instead of an offset.
    overlays::register_manual_patch_symbols(symbols);
    EXPECT_EQ(get_function_by_section_offset(0xFFFE, 0x8F000010), numbered<4>);
    EXPECT_EQ(get_function_by_section_offset(0, 0x8F000010), nullptr);
    // The first registration took place in this process, and the child starts with a copy of it,
    // so a second one meets the same address.
    EXPECT_EXIT(overlays::register_manual_patch_symbols(symbols), testing::ExitedWithCode(1),
                "Duplicate manual patch symbol address \\(syms.ld\\)!\nExiting with exit status '1'. Function .*");
}

TEST_F(FunctionTable, NamesForMods) {
    const NamedAddress named[]{{"second", 0x80025C40}, {"second", 0x80025C00}, {nullptr, 0}};
    register_base_exports(named);
    EXPECT_EQ(find_base_export("second"), numbered<2>) << "the first one stays";
    register_export("ours", numbered<5>);
    EXPECT_EQ(find_export("ours"), numbered<5>);
    EXPECT_EQ(find_base_export("ours"), nullptr);

    // A name that is given twice keeps its first number, but the second still uses one up: "end"
    // is 2, although just two different names are counted.
    const char* const events[]{"begin", "begin", "end", nullptr};
    register_base_events(events);
    EXPECT_EQ(find_base_event("begin"), 0);
    EXPECT_EQ(find_base_event("end"), 2);
    EXPECT_EQ(find_base_event("never"), -1);
    EXPECT_EQ(get_base_event_count(), 2u);
}

TEST_F(FunctionTable, PatchesTakeTheirPlaces) {
    const FunctionEntry patched[]{{numbered<6>, 8, 0}, {numbered<2>, 12, 0}};
    const SectionEntry patch[]{{0x100, 0x80801000, 0x100, patched, 2}};
    const u8 bytes[]{1, 2, 3, 4, 5};
    register_patches(bytes, patch);
    // The patch functions enter the table here, so the patches have to be registered before.
    init_overlays();
    EXPECT_EQ(get_function(0x80801008), numbered<6>);
    write_patch_data(guest::memory, 0x80801000);
    // The data is copied to the start of the patch section, so its fifth byte lands at offset 4.
    EXPECT_EQ(*guest::Ptr<u8>(0x80801004), 5);
    const auto map = build_patched_function_map();
    // numbered<2> is in a base section as well as in the patch, numbered<6> only in the patch, so
    // there is one entry.
    ASSERT_EQ(map.size(), 1u);
    EXPECT_EQ(map.at(numbered<2>), (std::pair<u64, u64>(0, 1)));
    // The patches are local arrays, and the fixture's destructor calls init_overlays once more,
    // after they are gone.
    register_patches({}, {});
}

TEST(Context, OddFloatsFollowTheFloatMode) {
    trelix_context c;
    guest::reset_context(c, 0x80001000, 7);
    // f_odd counts in 32-bit words, two to a register, so odd register n is at (n - 1) * 2. The
    // mode moves where f_odd starts: first at the high half of f[0], later at the low half of
    // f[1].
    c.f_odd[(1 - 1) * 2] = 0x11111111;
    EXPECT_EQ(c.f[0].bits, 0x1111111100000000u) << "an odd register is the high half of the one below";
    cop0_status_write(&c, 0x04000000);
    EXPECT_TRUE(c.float_mode);
    c.f_odd[(3 - 1) * 2] = 0x33333333;
    EXPECT_EQ(c.f[3].u32l, 0x33333333u);
    // Writing the mode that is already set has to be accepted.
    cop0_status_write(&c, 0x04000000);
    EXPECT_EQ(cop0_status_read(&c), 0x04000000u);
    EXPECT_EXIT(cop0_status_write(&c, 1), testing::ExitedWithCode(1), "") << "bits that mean nothing here";
    c.status = 0x80000000;
    // The status is read as a sign-extended word, so a set top bit makes the 64-bit value
    // negative.
    EXPECT_LT(s64(cop0_status_read(&c)), 0);
}

TEST(Errors, SayWhatHappenedAndEndTheProcess) {
    // These two speak on standard output, which the death test watches through standard error.
    EXPECT_EXIT((dup2(2, 1), switch_error("door_update", 0x80030010, 0x80101010)), testing::ExitedWithCode(1),
                "Switch-case out of bounds in door_update at 0x80030010 for jump table at 0x80101010\n");
    // The dup2 is part of the statement that the child runs, so standard output is redirected
    // there and not in the test itself.
    EXPECT_EXIT((dup2(2, 1), do_break(0x80030010)), testing::ExitedWithCode(1),
                "Encountered break at original vram 0x80030010\n");
    static std::string shown;
    vesperin::set_message_box([](const char* text) { shown = text; });
    vesperin::show_error_message("Oh");
    EXPECT_EQ(shown, "Oh");
    // Takes the handler away again, so that later messages don't end up in `shown`.
    vesperin::set_message_box(nullptr);
}

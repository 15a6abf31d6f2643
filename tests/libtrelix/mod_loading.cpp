/*
 * Loads whole mods, native libraries as well as console code, into a game of two routines and
 * checks return values, guest memory and the reported errors. The fixture registers the routines
 * at fixed guest addresses, along with the functions that mods may import; tests then write mod
 * folders, enable and load them, and call the routines from C++ or by address. Mod code answers
 * through guest words that the tests read afterwards. Replacements and hooks take hold during the
 * load, so calls come after it, and setting up the function tables anew brings the game's own
 * functions back.
 */
#include "N64Trelix/symbol_file.hpp"
#include "guest/routine.hpp"
#include "libtrelix/guest_heap.hpp"
#include "libtrelix/mods.hpp"
#include "libtrelix/mods/exports.hpp"
#include "libtrelix/mods/loader.hpp"
#include "tests/libtrelix/files.hpp"
#include "tests/libtrelix/processes.hpp"
#include "tests/support/guest_machine.hpp"
#include "tests/support/native_mod.hpp"
#include "tests/support/sanitizers.hpp"

// A game of two routines.
namespace game {
s32 doubled(s32 value);
// The addresses lie 16 bytes apart, which is also the figure in the fixture's table. So 0x80030004
// is inside the first routine and 0x80030020 behind both, and a mod that hooks the one or asks for
// the other must fail.
GUEST_ROUTINE(0x80030000, doubled);
float halved(float value);
GUEST_ROUTINE(0x80030010, halved);

s32 doubled(s32 value) { return 2 * value; }
float halved(float value) { return value / 2; }

static constexpr std::span<const guest::RoutineEntry> two_routines = game::routines<doubled, halved>;
} // namespace game

using namespace trelix;

// Googletest builds a new instance for every test, so the constructor sets up the tables again
// each time. It registers the exports ahead of any load, because imports from "*" are looked up
// among them.
struct ModLoading : testing::Test {
    // Guest address at which the mods' code begins. The console mod below is laid out for this
    // same address.
    static constexpr u32 mods_start = 0x81000000;
    // Word i lies at 0x80040000 + 4 * i: a store to 0x8004000C fills notes[3], one to 0x80040014
    // fills notes[5].
    static constexpr guest::GlobalArray<0x80040000, u32, 16> notes{}; // mods write here what they see

    const std::filesystem::path folder = fresh_app_folder();
    GuestMachine machine;
    std::vector<FunctionEntry> functions;
    std::vector<SectionEntry> sections;

    ModLoading() {
        // Entries hold offsets from the start of the section, not addresses: 0x80030010 becomes
        // 0x10.
        for (const guest::RoutineEntry& routine : game::two_routines)
            functions.push_back({routine.function, routine.address - 0x80030000, 16, &routine});
        // The section keeps a bare pointer into the vector, so the functions are pushed before
        // this line and none may be added later: a reallocation would leave the pointer dangling.
        sections.push_back({0x1000, 0x80030000, 0x100, functions.data(), functions.size()});
        set_section_tables(sections, 1, {});
        init_overlays();
        load_overlays(0x1000, 0x80030000, 0x100);
        register_heap_exports();
        mods::register_config_exports();
        mods::register_hook_exports();
        // The same id stands in the manifests that add() writes and in the calls of load_mods.
        register_mod_game_id("test");
    }

    // `members` is raw JSON that goes into the manifest, and `code` is C source for the library
    // that the manifest calls "code", which lies in the mod's folder as code.so.
    void add(const std::string& id, const std::string& members, const std::string& code = "") {
        make_native_mod(folder / "mods" / id, "test", members, code);
    }
    // Returns how much guest memory the mods take up, or nothing if the load failed; zero is a
    // success, too. The mods are opened anew on each call, so a test can change the folders and
    // load again.
    std::optional<u32> load(std::initializer_list<const char*> enabled) {
        open_mods();
        for (const char* id : enabled) enable_mod(id, true);
        const auto size = load_mods("test", "", mods_start);
        // The heap begins right behind the mods' bytes, so that allocations don't overwrite them.
        if (size) init_guest_heap(mods_start + *size);
        // Ends the span in which a crash is put down to the mods. Without it, the next load would
        // take this one for a start that never finished and leave the mods out.
        mods_have_started();
        return size;
    }
    s32 call_doubled(s32 value) { return s32(machine.call(0x80030000, {u32(value)})); }
};

TEST_F(ModLoading, ReplacesAndHooks) {
    // The replacement reaches the game's own routine through `original`; were that bound to the
    // replaced address instead, it would call itself forever. It also overwrites the word at sp +
    // 16, the place of the fifth argument, so that the hook behind the routine can show that it
    // still gets the caller's value.
    add("wrapper", R"("native": {"library": "code", "routines": {"original": "0x80030000"},
                      "replacements": {"0x80030000": "more"}})",
        R"(trelix_function* original;
           void more(uint8_t* m, trelix_context* c) {
               trelix_store_u32(m, (uint32_t)c->r[29] + 16, 99); /* an argument that it passes on changed */
               original(m, c);
               trelix_return(c, (uint32_t)c->r[2] + 1);
           })");
    // The hooks note what they see and then spoil the registers, except for r0, which is constant,
    // and r29, the stack pointer. Results that stay right prove that the registers are put back
    // after a hook, both ahead of the routine and behind it.
    add("watcher", R"("native": {"library": "code", "imports": {"*": ["trelixhook_get_return_s32",
                      "trelixhook_get_return_float"]}, "hooks": [{"at": "0x80030000", "function": "before"},
                      {"at": "0x80030000", "function": "after", "after": true},
                      {"at": "0x80030010", "function": "after_float", "after": true}]})",
        R"(trelix_function *trelixhook_get_return_s32, *trelixhook_get_return_float;
           static void spoil(trelix_context* c) { /* must change nothing */
               for (int i = 1; i < 32; ++i) if (i != 29) c->r[i] = 12345;
               for (int i = 0; i < 32; ++i) c->f[i].d = -1;
           }
           void before(uint8_t* m, trelix_context* c) {
               trelix_store_u32(m, 0x80040000, trelix_argument(m, c, 0));
               trelixhook_get_return_s32(m, c);
               trelix_store_u32(m, 0x8004000C, (uint32_t)c->r[2]);
               spoil(c);
           }
           void after(uint8_t* m, trelix_context* c) {
               trelix_store_u32(m, 0x80040004, trelix_argument(m, c, 0));
               trelix_store_u32(m, 0x80040014, trelix_argument(m, c, 4));
               trelixhook_get_return_s32(m, c);
               trelix_store_u32(m, 0x80040008, (uint32_t)c->r[2]);
               spoil(c);
           }
           void after_float(uint8_t* m, trelix_context* c) {
               trelixhook_get_return_float(m, c);
               trelix_store_float(m, 0x80040010, c->f[0].fl);
               spoil(c);
           })");
    // A value that no hook would store, so that the 0 expected below must come from the hook
    // itself and not from memory that was zero all along.
    notes[3] = 99;
    ASSERT_TRUE(load({"wrapper", "watcher"})) << get_mod_load_report();

    EXPECT_EQ(game::doubled(21), 43) << "called from C++";
    // 2 * 5 + 1 = 11. This call overwrites the notes of the one before, so the checks that follow
    // speak of it alone. The first call returned 43, yet the hook ahead of the routine must read 0
    // here: a return value doesn't carry over to the next call.
    EXPECT_EQ(machine.call(0x80030000, {5, 0, 0, 0, 7}), 11u) << "called by address";
    EXPECT_EQ(notes[0], 5u);
    EXPECT_EQ(notes[1], 5u) << "arguments are there behind the routine, too";
    EXPECT_EQ(notes[5], 7u) << "and on the stack";
    EXPECT_EQ(notes[2], 11u) << "what it returned";
    EXPECT_EQ(notes[3], 0u) << "nothing has returned before it";
    EXPECT_EQ(game::halved(3), 1.5f);
    // The float was stored as its bit pattern, so it is turned back from the word without
    // conversion.
    EXPECT_EQ(std::bit_cast<float>(notes[4].value()), 1.5f);

    init_overlays(); // a new start of the game
    load_overlays(0x1000, 0x80030000, 0x100);
    // Without the wrapper's extra 1, as the table holds the game's function again.
    EXPECT_EQ(game::doubled(21), 42);
}

TEST_F(ModLoading, BindsModsToEachOther) {
    // The version 99.0.0 can't be met, but as the dependency is optional the mod loads all the
    // same. The event passes on ten times the argument, so that a listener's value shows it came
    // through here: 7 arrives as 70.
    add("library", R"("optional_dependencies": {"*": "99.0.0"},
        "native": {"library": "code", "exports": ["send"], "events": ["sent"]})",
        "trelix_function* sent;" // "send" is a function of the C library's, too
        "void send(uint8_t* m, trelix_context* c) { TRELIX_CALL(m, c, sent, trelix_argument(m, c, 0) * 10); }");
    // Only "library" is a real dependency. What is bound to "gone" may stay unresolved, and
    // calling `lose` is an error only when it happens, which the argument 99 brings about. As the
    // C code has no test macros, check() ends the process with a number that tells which check
    // failed. "LEVEL" finds "level" whatever the case, and its default "high" reads as index 1.
    add("user", R"("dependencies": {"library": "1.0.0"}, "optional_dependencies": {"gone": "", "*": ""}, "options": [
        {"id": "level", "name": "Level", "type": "choice", "choices": ["low", "high"], "default": "high"},
        {"id": "word", "name": "Word", "type": "text", "default": "Ünder"}],
        "native": {"library": "code", "callbacks": {"library": {"sent": "on_sent"}, "gone": {"lost": "on_sent"}},
        "imports": {"library": ["send"], "gone": ["lose"], "*": ["trelix_get_config_u32", "trelix_get_config_string",
                    "trelix_get_mod_id", "trelix_is_dependency_met", "trelix_free", "trelix_log"]},
        "hooks": [{"at": "0x80030000", "function": "start"}], "addresses": {"place": "callee"}})",
        R"(#include <stdlib.h>
           trelix_function *send, *lose, *trelix_get_config_u32, *trelix_get_config_string, *trelix_get_mod_id;
           trelix_function *trelix_is_dependency_met, *trelix_free, *trelix_log;
           uint32_t place;
           void callee(uint8_t* m, trelix_context* c) { trelix_return(c, trelix_argument(m, c, 0) + 1); }
           void on_sent(uint8_t* m, trelix_context* c) { trelix_store_u32(m, 0x80040000, trelix_argument(m, c, 0)); }
           static void check(int good, int line) { if (!good) exit(line); }
           void start(uint8_t* m, trelix_context* c) {
               char text[20];
               uint32_t word;
               if (trelix_argument(m, c, 0) == 99) TRELIX_CALL(m, c, lose, 0);
               TRELIX_CALL(m, c, send, 7);
               trelix_store_u32(m, 0x80040004, place);
               check(trelix_call_with_text(m, c, trelix_get_config_u32, "LEVEL") == 1, 1);
               check(trelix_call_with_text(m, c, trelix_get_config_u32, "other") == 0, 2);
               word = trelix_call_with_text(m, c, trelix_get_config_string, "word");
               trelix_read_text(m, word, text, sizeof text);
               check(strcmp(text, "Ünder") == 0, 3);
               TRELIX_CALL(m, c, trelix_free, word);
               trelix_read_text(m, TRELIX_CALL(m, c, trelix_get_mod_id, 0), text, sizeof text);
               check(strcmp(text, "user") == 0, 4);
               check(trelix_call_with_text(m, c, trelix_is_dependency_met, "library") == 1, 5);
               check(trelix_call_with_text(m, c, trelix_is_dependency_met, "gone") == 0, 6);
               check(trelix_call_with_text(m, c, trelix_is_dependency_met, "*") == 1, 7);
               trelix_call_with_text(m, c, trelix_log, "hello");
           })");
    // Only "user" is turned on; "library" comes along because it is needed.
    ASSERT_TRUE(load({"user"})) << get_mod_load_report();
    EXPECT_TRUE(is_mod_auto_enabled("library"));
    EXPECT_EQ(get_needing_mod("library"), "The user");
    // Index 0 is the library, since a mod is loaded after those that it needs.
    EXPECT_FALSE(mods::is_dependency_met(0, "*")) << "the library would like a newer program";

    // Capturing starts after the load, so that the text holds only what the hook causes.
    testing::internal::CaptureStdout();
    EXPECT_EQ(game::doubled(1), 2);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "[mods] user: no option \"other\" of this type\n[mods] user: hello\n");
    // 7 from the hook, times 10 in the library, back through the event to on_sent.
    EXPECT_EQ(notes[0], 70u);
    // notes[1] holds the guest address put into `place`, so this call goes to the mod's native
    // function the way the game would call one of its own: 4 + 1 = 5.
    EXPECT_EQ(machine.call(notes[1], {4}), 5u) << "by the address that the mod was given";
    // The call runs in a child process, so its exit doesn't end the test run. The message is a
    // regular expression, hence the escaped brackets.
    EXPECT_EXIT(game::doubled(99), testing::ExitedWithCode(1),
                "\\[mods\\] user called lose of gone, which isn't there");
}

/// A mod whose function calls others, and adds one to what the last of them returns: the console's instructions, laid
/// out as a compiler would.
static void make_console_mod(const std::filesystem::path& folder) {
    using namespace N64Trelix;
    TranslationContext mod;
    // Stands for the game's section at ROM address 0x1000, as the fixture registers it. Being the
    // first, it has index 0, which the relocations below use.
    mod.reference_sections.push_back({.rom = 0x1000});
    mod.sections.push_back({.vram = 0x81000000, .relocatable = true});
    // Appends one function to the mod's ROM and returns its index: a prologue that saves ra and
    // the argument, three words for each call, and an epilogue. `calls` come without an address,
    // as that follows from where their instruction ends up.
    const auto add_function = [&](std::initializer_list<SectionReloc> calls) {
        const u32 start = u32(mod.rom.size());
        std::vector<u32> words{0x27BDFFE0, 0xAFBF001C, 0xAFA40020}; // addiu sp, -32; sw ra, 28(sp); sw a0, 32(sp)
        for (SectionReloc call : calls) {
            // Must be worked out before the words of the call are added. In the first function the
            // calls lie at 0x81000000 + 4 * 3 = 0x8100000C and, three words on, at 0x81000018.
            call.address = 0x81000000 + start + 4 * u32(words.size());
            mod.sections[0].relocs.push_back(call);
            // The jal encodes 0x80030000 in every call; the relocation says where it really goes.
            // The nop fills the delay slot, and a0 is loaded again because the called function may
            // have changed it.
            words.insert(words.end(), {0x0C00C000, 0, 0x8FA40020}); // jal, nop, lw a0, 32(sp)
        }
        // The stack pointer is restored in the delay slot of jr, so that still happens before the
        // return.
        words.insert(words.end(), {0x8FBF001C, 0x24420001, 0x03E00008, 0x27BD0020}); // lw ra; v0 + 1; jr ra; sp + 32
        // The console is big-endian: 0x27BDFFE0 is stored as 27 BD FF E0.
        for (const u32 word : words)
            for (int shift = 24; shift >= 0; shift -= 8) mod.rom.push_back(u8(word >> shift));
        CodeFunction function{.vram = 0x81000000 + start, .rom = start};
        // Only the number of words is set here; the instructions themselves are in mod.rom.
        function.words.resize(words.size());
        return mod.add_function(std::move(function));
    };
    const auto call_of = [](u16 section, u32 offset, u32 symbol) {
        return SectionReloc{0, offset, symbol, section, RelocType::call, true};
    };
    mod.event_symbols = {"replaced"};
    mod.import_symbols = {{"add_ten", mod.add_dependency("tens")}};
    // The first function comes to lie at offset 0 and so at the start of the mods' memory, where a
    // test calls it. It raises the event and then calls the routine that it replaces, which must
    // lead to the game's own code and not back here.
    const u32 more = add_function({call_of(event_section, 0, 0), call_of(0, 0, 0)}), // the game's first routine
        other = add_function({call_of(import_section, 0, 0)});
    // Known only now that both functions are in the ROM.
    mod.sections[0].size = u32(mod.rom.size());
    mod.replacements = {{more, 0x1000, 0x80030000, false}};
    mod.exported_functions = {{"eleven", other}};

    // Goes first because it creates the folder; an ofstream wouldn't.
    make_native_mod(folder, "test", R"("dependencies": {"tens": ""})", "");
    const auto write = [&](const char* name, const std::vector<u8>& bytes) {
        std::ofstream(folder / name, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    };
    write("mod_syms.bin", write_mod_symbol_file(mod));
    write("mod_binary.bin", mod.rom);
}

TEST_F(ModLoading, BindsCodeOfBothKinds) {
    make_console_mod(folder / "mods/console");
    // The two mods need each other's functions, but this side's dependency is optional, so they
    // form no circle and can be put in order. Turning on the console mod is enough to bring this
    // one along.
    add("tens", R"("optional_dependencies": {"console": ""}, "native": {"library": "code", "exports": ["add_ten"],
                   "imports": {"console": ["eleven"]}, "callbacks": {"console": {"replaced": "on_replaced"}},
                   "hooks": [{"at": "0x80030010", "function": "ask"}]})",
        R"(trelix_function* eleven;
           void add_ten(uint8_t* m, trelix_context* c) { trelix_return(c, trelix_argument(m, c, 0) + 10); }
           void on_replaced(uint8_t* m, trelix_context* c) { trelix_store_u32(m, 0x80040000, trelix_argument(m, c, 0)); }
           void ask(uint8_t* m, trelix_context* c) { trelix_store_u32(m, 0x80040004, TRELIX_CALL(m, c, eleven, 100)); })");
    ASSERT_TRUE(load({"console"})) << get_mod_load_report();
    EXPECT_EQ(game::doubled(5), 11) << "the game's own, and one more";
    EXPECT_EQ(notes[0], 5u) << "the event reaches a library";
    // Called for its hook alone: ask() passes 100 to the console mod, which passes it to add_ten,
    // and the result is 100 + 10 + 1.
    game::halved(1);
    EXPECT_EQ(notes[1], 111u) << "there and back";
    // 2 * 7 + 1, through the guest address instead of the replaced routine.
    EXPECT_EQ(machine.call(mods_start, {7}), 15u) << "the game can call it where it lies";

    for (const auto& [missing, error] : {std::pair("mod_syms.bin", 3u), std::pair("mod_binary.bin", 2u)}) {
        // Writes both files again, so that only the one removed next is absent.
        make_console_mod(folder / "mods/console");
        std::filesystem::remove(folder / "mods/console" / missing);
        EXPECT_FALSE(load({"console"}));
        EXPECT_EQ(u32(get_mod_load_errors().at(0).code), error);
    }
    make_console_mod(folder / "mods/console");
    // Cuts the symbols off in the middle, so the file is there but can't be read to its end.
    std::filesystem::resize_file(folder / "mods/console/mod_syms.bin", 50);
    EXPECT_FALSE(load({"console"}));
    EXPECT_EQ(get_mod_load_errors().at(0).code, ModLoadErrorCode::bad_symbol_file);

    make_console_mod(folder / "mods/console");
    add("bad", R"("native": {"library": "code"})");
    EXPECT_FALSE(load({"console", "bad"}));
    // The console mod's first instruction, 0x27BDFFE0, would stand here if its code had stayed
    // after the other mod failed.
    EXPECT_EQ(guest::load<u32>(guest::host(mods_start)), 0u) << "nothing of it is left in memory";
}

static constexpr const char* no_code = "void f(uint8_t* m, trelix_context* c) {}";

TEST_F(ModLoading, LeavesNothingBehindWhenAModFails) {
    // "good" and "rival" claim the same routine, and neither insists. "shover" does with "force",
    // which turns the clash into a success.
    const std::string replaces = R"("native": {"library": "code", "replacements": {"0x80030000": "f"}})";
    add("good", replaces, no_code);
    add("rival", replaces, no_code);
    add("shover", R"("native": {"library": "code", "replacements": {"0x80030000": {"function": "f", "force": true}}})",
        no_code);
    add("dependent", R"("dependencies": {"lacking": ""}, "native": {"library": "code", "imports": {"lacking": ["g"]}})",
        "trelix_function* g;");
    // `g` and `v` are absent, and `index` is a name that the C library may offer but the mod
    // doesn't. `count` is a variable where a hook wants a function, and `f` a function where an
    // event wants a variable.
    add("lacking", R"("native": {"library": "code", "exports": ["g"], "hooks": [{"at": "0x80030000",
                     "function": "index"}, {"at": "0x80030000", "function": "count"}], "events": ["v", "f"],
                     "routines": {"count": "0x80030000"}, "addresses": {"count": "f"}})",
        "int count; void f(uint8_t* m, trelix_context* c) {}"); // in which neither fits the other's place
    add("empty", R"("native": {"library": "nothing"})");
    add("text", R"("native": {"library": "code"})");
    std::ofstream(folder / "mods/text/code.so") << "no library";
    // Four different mistakes in one mod: an address within a routine, an unknown export of "*",
    // an import from a mod that isn't among its dependencies, and an address without a routine.
    // They are expected together, so the first doesn't end the search.
    add("stranger", R"("native": {"library": "code", "hooks": [{"at": "0x80030004", "function": "f"}],
                       "routines": {"r": "0x80030020"}, "imports": {"*": ["r"], "good": ["r"]}})",
        "trelix_function* r; void f(uint8_t* m, trelix_context* c) {}");
    add("listener", R"("dependencies": {"good": ""}, "native": {"library": "code", "callbacks": {"good": {"e": "f"},
                       "*": {"e": "f"}}})",
        no_code);

    const struct {
        std::vector<const char*> enabled;
        // Entries of the form "mod:code:detail" with spaces between them; empty if the load must
        // succeed.
        const char* errors;
        const char* left; // enabled afterwards
    } cases[]{
        {{"good", "empty"}, "empty:6:there is no nothing.so", "good"},
        {{"good", "text"}, "text:6:", "good"},
        {{"good", "dependent"},
         "lacking:7:g lacking:7:index lacking:7:count lacking:7:the variable v lacking:7:the variable f "
         "lacking:7:the variable count",
         "good"},
        {{"good", "rival"}, "rival:9:0x80030000, as does good", "good"},
        {{"good", "shover"}, "", "good shover"},
        {{"good", "stranger"},
         "stranger:8:0x80030004 stranger:11:r of * stranger:5:good stranger:10:0x80030020",
         "good"},
        {{"good", "listener"}, "listener:12:e of * listener:12:e of good", "good"},
    };
    // Taken before any load, so that comparing pointers later tells whether the routine is still
    // the game's.
    TranslatedFunction* const body = get_function(0x80030000);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.enabled.back());
        open_mods();
        // Sets every mod on or off, so that nothing stays enabled from the case before.
        for (const auto& mod : get_mod_details("test"))
            enable_mod(mod.mod_id, std::ranges::count(c.enabled, mod.mod_id));
        // Calls load_mods itself instead of load(), which would end the start before the marker
        // file could be looked at.
        const bool works = load_mods("test", "", mods_start).has_value();
        EXPECT_EQ(works, !*c.errors);
        std::string errors;
        // The detail for "text" is left out, as its wording comes from the system's library
        // loader.
        for (const ModLoadError& error : get_mod_load_errors())
            errors += (errors.empty() ? "" : " ") + error.mod_id + ':' + std::to_string(u32(error.code)) + ':' +
                      (error.mod_id == "text" ? "" : error.detail);
        EXPECT_EQ(errors, c.errors);
        EXPECT_EQ(get_function(0x80030000) == body, !works);
        EXPECT_EQ(guest::load<u32>(guest::host(mods_start)), 0u);
        // The marker stays only while a successful load waits for mods_have_started; a failed one
        // must not look like a crash at the next start.
        EXPECT_EQ(exists(folder / "mods.starting"), works);
        mods_have_started();

        // Goes beyond the mods that the errors name: in the case of "dependent" only "lacking" is
        // reported, yet "dependent" is off afterwards, too.
        disable_failed_mods();
        std::string left;
        for (const char* id : c.enabled)
            if (is_mod_enabled(id)) left += (left.empty() ? "" : " ") + std::string(id);
        EXPECT_EQ(left, c.left);
        // Puts the game's function back for the next case, which compares with `body` again.
        init_overlays();
        load_overlays(0x1000, 0x80030000, 0x100);
    }
}

TEST_F(ModLoading, ReportsAsManyFailuresAsAScreenHolds) {
    for (int i = 0; i < 20; ++i) add("lost_" + std::to_string(i), R"("dependencies": {"gone": ""})");
    open_mods();
    for (const auto& mod : get_mod_details("test")) enable_mod(mod.mod_id, true);
    EXPECT_FALSE(load_mods("test", "", mods_start));
    const std::string report = get_mod_load_report();
    // Of 20 failures 15 are listed and the last line counts the other 5; with two further lines
    // that makes 18.
    EXPECT_EQ(std::ranges::count(report, '\n'), 2 + 15 + 1);
    EXPECT_TRUE(report.ends_with("\nand 5 more\n")) << report;
}

// Reads the second number of statm, which Linux gives in pages, not bytes.
static size_t resident_pages() {
    size_t all, resident;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return resident;
}

TEST_F(ModLoading, MemoryStaysFlatOverManyFailures) {
    // The array is initialised with something other than zero, so the library's file really
    // contains the megabyte, and its use in f keeps it there.
    add("good", R"("native": {"library": "code", "hooks": [{"at": "0x80030000", "function": "f"}], "events": ["e"]})",
        "trelix_function* e; static char much[1 << 20] = {1}; void f(uint8_t* m, trelix_context* c) { much[1]++; }");
    add("bad", R"("native": {"library": "code", "hooks": [{"at": "0x80030000", "function": "missing"}]})", no_code);
    testing::internal::CaptureStdout();
    open_mods();
    enable_mod("good", true);
    enable_mod("bad", true);
    size_t before = 0;
    const int failures = std::getenv("KESTRUN_LONG_TESTS") ? 1100 : 300;
    for (int i = 0; i < failures; ++i) {
        // The first 100 rounds let caches and the allocator settle, so that only growth after them
        // counts.
        if (i == 100) before = resident_pages();
        ASSERT_FALSE(load_mods("test", "", mods_start));
    }
    testing::internal::GetCapturedStdout();
    // Sanitizers hold on to freed memory, which would look like a leak here.
    if (!has_sanitizer) {
        EXPECT_LT(resident_pages(), before + 256) << "pages: a megabyte at most for whatever the allocator does";
    }
}

TEST_F(ModLoading, DoesWithoutModsThatEndedTheLastStart) {
    // A constructor runs while the library is being loaded, so the process ends in the middle of
    // load_mods.
    add("crash", R"("native": {"library": "code"})",
        "#include <stdlib.h>\n__attribute__((constructor)) static void start(void) { _Exit(0); }");
    open_mods();
    enable_mod("crash", true);
    // The child dies in place of the test, and the marker file that it leaves behind is what the
    // parent's load finds. Status 0 can only come from the mod, as the child would otherwise exit
    // with 1.
    const pid_t child = fork();
    if (child == 0) {
        load_mods("test", "", mods_start);
        _exit(1);
    }
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0) << "the mod has ended the process";
    // A size of 0, not an empty result: going on without mods is no failure.
    EXPECT_EQ(load_mods("test", "", mods_start), 0u) << "nothing was loaded";
    EXPECT_TRUE(is_restart_needed());
    EXPECT_FALSE(exists(folder / "mods.starting")) << "this once";

    std::ofstream(folder / "mods.starting"); // as if it had ended one more start before it was turned off
    enable_mod("crash", false);
    EXPECT_EQ(load_mods("test", "", mods_start), 0u);
    EXPECT_FALSE(exists(folder / "mods.starting")) << "other mods aren't to blame";
}

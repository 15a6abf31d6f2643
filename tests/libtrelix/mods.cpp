/*
 * Checks parsing, name comparison, option dependencies, game numbering and the deny list by direct
 * calls, then the mod list through real files. The ModList tests put mods.json and mod folders
 * into a fresh app folder, let open_mods() read them, change the list through the setters, and
 * read the file back after finish_writing(). Registered games outlast a test, so
 * NumbersTheirGamesInOrder, which expects exact numbers, has to run in its process before anything
 * else registers a game.
 */
#include "libtrelix/mods.hpp"

#include "libtrelix/disk.hpp"
#include "libtrelix/mod_types.hpp"
#include "libtrelix/mods/denied.hpp"
#include "tests/libtrelix/files.hpp"
#include "tests/support/zip_file.hpp"

#include <gtest/gtest.h>

#include <fstream>
#include <thread>

using namespace trelix;
namespace fs = std::filesystem;

// A version is three numbers up to 65535 with an optional suffix, which starts with - or + right
// after the third number and is kept with that sign. 99999999999 has to fail as well, not wrap
// into the range. In 1.2-a.3 the suffix comes one number too early.
TEST(ModTypes, ParsesVersions) {
    const struct {
        const char* text;
        std::optional<Version> version;
    } cases[]{
        {"1.2.3", Version{1, 2, 3, ""}},
        {"0.3.0-beta", Version{0, 3, 0, "-beta"}},
        {"0.3.0+4.5", Version{0, 3, 0, "+4.5"}},
        {"65535.0.0", Version{65535, 0, 0, ""}},
        {"1.2.65536", {}},
        {"65536.0.0", {}},
        {"99999999999.0.0", {}},
        {"", {}},
        {"1.2", {}},
        {"1.2.", {}},
        {"1..3", {}},
        {".2.3", {}},
        {"1.2.x", {}},
        {"1.2.3x", {}},
        {"1.2.3.4", {}},
        {"-1.2.3", {}},
        {"+1.2.3", {}},
        {" 1.2.3", {}},
        {"1.2-a.3", {}},
    };
    for (const auto& c : cases) EXPECT_TRUE(parse_version(c.text) == c.version) << c.text;
}

// The characters in the last pair differ by 0x20, just as A and a do ([ is 0x5B, { is 0x7B), so
// folding case by setting that bit alone would call them equal.
TEST(ModTypes, ComparesNamesWithoutCase) {
    EXPECT_TRUE(names_equal("Mod_a", "mOD_A"));
    EXPECT_FALSE(names_equal("mod", "mods"));
    EXPECT_FALSE(names_equal("a@[", "a`{")) << "only letters have a case";
}

// An answer has one entry per option that depends on the one asked about, and is true if the given
// value is among those it accepts. Option 3 hangs on 11, so it doesn't show up under 10. The type
// counts too: u32 5 suits option 1, but not option 2, which wants 5.0.
TEST(ModTypes, OptionsDependOnValuesOfOthers) {
    DependencyIndex index;
    index.set_dependent_values(1, 10, {u32(5), std::string("on")});
    index.set_dependent_values(2, 10, {5.0, true});
    index.set_dependent_values(3, 11, {u32(5)});

    using Answer = std::unordered_map<u64, bool>;
    EXPECT_EQ(index.query_dependents(10, u32(5)), (Answer{{1, true}, {2, false}}));
    EXPECT_EQ(index.query_dependents(10, 5.0), (Answer{{1, false}, {2, true}}));
    EXPECT_EQ(index.query_dependents(10, u32(1)), (Answer{{1, false}, {2, false}})) << "1 isn't true";
    EXPECT_EQ(index.query_dependents(12, u32(5)), Answer{});
    // Setting the same pair again replaces its values: 1 now accepts 6 and no longer 5.
    index.set_dependent_values(1, 10, {u32(6)});
    EXPECT_FALSE(index.query_dependents(10, u32(5)).at(1));
}

// Numbers follow the order of first registration. A repeated name gets its old number and uses up
// no new one, so third is 2, not 3.
TEST(Mods, NumbersTheirGamesInOrder) {
    EXPECT_EQ(register_mod_game_id("first"), 0u);
    EXPECT_EQ(register_mod_game_id("second"), 1u);
    EXPECT_EQ(register_mod_game_id("first"), 0u);
    EXPECT_EQ(register_mod_game_id("third"), 2u);
}

// The suffix doesn't count here: denying 1.2.3-rc denies 1.2.3 as well. A later entry for the same
// mod replaces the earlier one, so DenyReason::none lifts a denial.
TEST(Mods, DeniesVersionsUpToTheGivenOne) {
    add_denied_mod("old", DenyReason::outdated, {1, 2, 3, "-rc"});
    add_denied_mod("gone", DenyReason::integrated, every_version);
    add_denied_mod("pardoned", DenyReason::broken, {9, 9, 9, ""});
    add_denied_mod("pardoned", DenyReason::none, {9, 9, 9, ""});
    const struct {
        const char* mod;
        Version version;
        bool denied;
    } cases[]{
        {"old", {1, 2, 3, ""}, true},   {"old", {1, 2, 0, ""}, true},  {"old", {0, 9, 9, ""}, true},
        {"old", {1, 2, 4, ""}, false},  {"old", {1, 3, 0, ""}, false}, {"old", {2, 0, 0, ""}, false},
        {"gone", {99, 0, 0, ""}, true}, {"new", {1, 0, 0, ""}, false}, {"pardoned", {1, 0, 0, ""}, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(is_mod_denied(c.mod, c.version), c.denied) << c.mod << " " << c.version.major << c.version.minor;
    EXPECT_EQ(get_mod_deny_reason("new"), DenyReason::none);
}

struct ModList : testing::Test {
    // Both are set before the constructor's body runs, so create_mod_folders() already works in
    // the fresh folder.
    const fs::path folder = fresh_app_folder(), file = folder / "mods.json";
    ModList() {
        register_mod_game_id("game");
        create_mod_folders();
    }

    // The text in more goes in before the closing brace and has to bring its own leading comma.
    // The temporary stream closes at the end of the statement, so the manifest is complete on disk
    // when open_mods() looks for it.
    void add_mod(const std::string& id, const std::string& more = "") {
        fs::create_directory(folder / "mods" / id);
        std::ofstream(folder / "mods" / id / "mod.json") << R"({"game": "game", "version": "1.0.0", "id": ")" << id
                                                         << R"(", "name": "Mod )" << id << "\"" << more << "}";
    }
    void write(std::string_view text) {
        platform::write_file(file, {reinterpret_cast<const u8*>(text.data()), text.size()});
    }
    static std::string read(const fs::path& path) {
        const Bytes bytes = content_of(path);
        return {bytes.begin(), bytes.end()};
    }
};

TEST_F(ModList, KeepsWhatOthersWroteIntoTheFile) {
    for (const char* id : {"a", "b", "c"}) add_mod(id);
    write(R"({"theirs": [1, {"deep": null}], "enabled_mods": ["a", "b"],
              "mod_order": {"game": ["gone", "a", "b"]}})");
    open_mods();
    EXPECT_TRUE(is_mod_enabled("a"));
    EXPECT_EQ(get_latest_game_mode(), "");
    enable_mod("a", false);
    enable_mod("z", true);
    // Positions count among the mods that are there, so gone keeps its place: c moves to the front
    // of a, b, c, then 99 is cut down to the last place for a, which leaves c, b, a behind gone.
    set_mod_order_position("game", "c", 0);
    set_mod_order_position("game", "a", 99);
    set_game_mode("race");
    finish_writing();
    std::string text = read(file);
    // Without the white space, the check covers content and order but not the layout.
    std::erase_if(text, [](char c) { return std::isspace(c); });
    EXPECT_EQ(text, R"({"theirs":[1,{"deep":null}],"enabled_mods":["b","z"],"mod_order":{"game":["gone","c","b","a"]},)"
                    R"("latest_game_mode":"race"})");

    open_mods();
    EXPECT_TRUE(is_mod_enabled("z"));
    EXPECT_EQ(get_latest_game_mode(), "race");
}

TEST_F(ModList, SetsAsideAFileThatIsNoModList) {
    for (const char* text : {"{\"enabled_mods\": [", "", "[]", R"({"enabled_mods": 5})", "\xFF\xFE"}) {
        write(text);
        open_mods();
        set_game_mode("new");
        finish_writing();
        EXPECT_NE(read(file).find("\"new\""), std::string::npos) << text;
        size_t found = 0;
        // Copies from earlier rounds stay in the folder, so only one with this round's bytes
        // counts. The dot that ends the prefix leaves out mods.json itself.
        for (const auto& entry : fs::directory_iterator(folder))
            found += entry.path().filename().string().starts_with("mods.json.") && read(entry.path()) == text;
        EXPECT_EQ(found, 1u) << text;
    }
}

TEST_F(ModList, TheLastChangeIsWrittenUnderLoad) {
    open_mods();
    std::vector<std::thread> threads;
    for (char name = 'a'; name < 'i'; ++name)
        threads.emplace_back([name] {
            for (int i = 0; i < 50; ++i) enable_mod(name + std::to_string(i), true);
        });
    for (std::thread& thread : threads) thread.join();
    // Set after the joins, so this is the newest state and the one the file has to end with,
    // however many writes the 400 changes before it set off.
    set_game_mode("last");
    finish_writing();
    open_mods();
    EXPECT_EQ(get_latest_game_mode(), "last");
    EXPECT_TRUE(is_mod_enabled("a0") && is_mod_enabled("h49"));
}

TEST_F(ModList, TellsWhatItCannotOpen) {
    const auto zip = [](const char* name, const char* text) {
        const Bytes bytes = ZipFile().add(name, text).bytes();
        return std::string(bytes.begin(), bytes.end());
    };
    const std::string manifest = R"({"id": "one", "game": "game", "version": "1.0.0", "name": "One"})";
    // The rows stand in the order in which their errors are expected. The mod in b twice has the
    // same id as a good.zip before it, so the error falls on the later one and names the earlier.
    const struct {
        const char* file;
        std::string content; // of a zip, or of mod.json in a folder
        u32 code = 0;        // 0: it opens, -1: it is passed over
        const char* detail = "";
    } cases[]{
        {"a good.zip", zip("mod.json", manifest.c_str())},
        {"b twice", manifest, 5, "a good.zip"},
        {"c elsewhere", R"({"id": "x", "game": "chess", "version": "1.0.0", "name": "X"})", 4, "chess"},
        {"d bad", R"({"id": "x"})", 3, "game: is missing"},
        {"e no json.ZIP", zip("mod.json", "{"), 3},
        {"f empty", "", 2},
        {"g deep.zip", zip("one/mod.json", "{}"), 2, "it lies in the folder one"},
        {"h damaged.zip", zip("mod.json", manifest.c_str()).substr(1), 6},
        {"i large", std::string(1 << 21, ' '), 3, "it is too large"},
        {"readme.txt", "hello", u32(-1)},
        {".hidden", "{}", u32(-1)},
    };
    for (const auto& c : cases) {
        const fs::path path = folder / "mods" / c.file;
        // The name .hidden makes a folder too, as std::filesystem doesn't take a leading dot for
        // the start of an extension.
        const bool is_folder = !path.has_extension();
        if (is_folder) fs::create_directory(path);
        if (!is_folder || !c.content.empty())
            std::ofstream(is_folder ? path / "mod.json" : path, std::ios::binary) << c.content;
    }
    testing::internal::CaptureStdout();
    open_mods();
    const std::string output = testing::internal::GetCapturedStdout();
    const auto errors = get_mod_open_errors();
    size_t next = 0;
    for (const auto& c : cases) {
        if (c.code == 0 || c.code == u32(-1)) continue;
        ASSERT_LT(next, errors.size()) << c.file;
        const ModOpenError& error = errors[next++];
        EXPECT_EQ(error.path, folder / "mods" / c.file);
        EXPECT_EQ(u32(error.code), c.code) << c.file << ": " << error.detail;
        EXPECT_TRUE(!*c.detail || error.detail == c.detail) << c.file << ": " << error.detail;
        const std::string line = "Error opening mod " + error.path.string() + ": " +
                                 mod_open_error_to_string(error.code) + " (" + error.detail + ")\n";
        EXPECT_NE(output.find(line), output.npos) << line;
    }
    // An error for a good.zip, readme.txt or .hidden would be left over here.
    EXPECT_EQ(next, errors.size());
    ASSERT_EQ(get_mod_details("game").size(), 1u);
    EXPECT_EQ(get_mod_details("game")[0].display_name, "One");
}

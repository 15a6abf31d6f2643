#include "libtrelix/mods.hpp"

#include "libtrelix/disk.hpp"
#include "libtrelix/mod_types.hpp"
#include "tests/libtrelix/files.hpp"

#include <gtest/gtest.h>

#include <thread>

using namespace trelix;
namespace fs = std::filesystem;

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

TEST(ModTypes, ComparesNamesAndWords) {
    EXPECT_TRUE(names_equal("Mod_a", "mOD_A"));
    EXPECT_FALSE(names_equal("mod", "mods"));
    EXPECT_FALSE(names_equal("a@[", "a`{")) << "only letters have a case";
    for (const char* word : {"YES", "On", "true"}) EXPECT_TRUE(parse_bool_word(word)) << word;
    for (const char* word : {"1", "", "off", "yess"}) EXPECT_FALSE(parse_bool_word(word)) << word;

    struct Entry {
        std::string name;
        u32 id;
    };
    const std::vector<Entry> list{{"one", 1}, {"Two", 2}, {"TWO", 3}};
    EXPECT_EQ(find_entry_by_name(list, "two"), &list[1]);
    EXPECT_EQ(find_entry_by_id(list, 3), &list[2]);
    EXPECT_EQ(find_entry_by_id(list, 4), nullptr);
    EXPECT_FALSE(is_name_and_id_unused(list, "ONE", 9));
    EXPECT_FALSE(is_name_and_id_unused(list, "nine", 1));
    EXPECT_TRUE(is_name_and_id_unused(list, "nine", 9));
}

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
    index.set_dependent_values(1, 10, {u32(6)});
    EXPECT_FALSE(index.query_dependents(10, u32(5)).at(1));

    std::unordered_set<u64> keys{1, 2};
    replace_key_set(keys, std::array<u64, 3>{2, 3, 3});
    EXPECT_EQ(keys, (std::unordered_set<u64>{2, 3}));
}

TEST(Mods, NumbersTheirGamesInOrder) {
    EXPECT_EQ(register_mod_game_id("first"), 0u);
    EXPECT_EQ(register_mod_game_id("second"), 1u);
    EXPECT_EQ(register_mod_game_id("first"), 0u);
    EXPECT_EQ(register_mod_game_id("third"), 2u);
}

TEST(Mods, DeniesVersionsUpToTheGivenOne) {
    add_denied_mod("old", DenyReason::outdated, {1, 2, 3, "-rc"});
    add_denied_mod("gone", DenyReason::integrated, {-1, -1, -1, ""});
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
    EXPECT_EQ(get_mod_deny_version("new"), (Version{-1, -1, -1, ""}));
    EXPECT_EQ(get_mod_deny_reason("new"), DenyReason::none);
}

struct ModList : testing::Test {
    const fs::path folder = fresh_app_folder(), file = folder / "mods.json";
    ModList() { create_mod_folders(); }

    void write(std::string_view text) {
        platform::write_file(file, {reinterpret_cast<const u8*>(text.data()), text.size()});
    }
    static std::string read(const fs::path& path) {
        const Bytes bytes = content_of(path);
        return {bytes.begin(), bytes.end()};
    }
};

TEST_F(ModList, KeepsWhatOthersWroteIntoTheFile) {
    write(R"({"theirs": [1, {"deep": null}], "enabled_mods": ["a", "b"], "mod_order": {"game": ["a", "b", "c"]}})");
    open_mods();
    EXPECT_TRUE(is_mod_enabled("a"));
    EXPECT_EQ(get_latest_game_mode(), "");
    enable_mod("a", false);
    enable_mod("z", true);
    set_mod_order_position("game", "c", 0);
    set_mod_order_position("game", "a", 99);
    set_game_mode("race");
    finish_writing();
    std::string text = read(file);
    std::erase_if(text, [](char c) { return std::isspace(c); });
    EXPECT_EQ(text, R"({"theirs":[1,{"deep":null}],"enabled_mods":["b","z"],"mod_order":{"game":["c","b","a"]},)"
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
    set_game_mode("last");
    finish_writing();
    open_mods();
    EXPECT_EQ(get_latest_game_mode(), "last");
    EXPECT_TRUE(is_mod_enabled("a0") && is_mod_enabled("h49"));
}

TEST_F(ModList, ReportsModsThatItCannotOpen) {
    fs::create_directory(folder / "mods/folder");
    testing::internal::CaptureStdout();
    open_mods();
    EXPECT_EQ(testing::internal::GetCapturedStdout().find("Error opening mod " + (folder / "mods/folder: ").string()),
              0u);
    ASSERT_EQ(get_mod_open_errors().size(), 1u);
    EXPECT_EQ(get_mod_open_errors()[0].path, get_mod_folder_path() / "folder");
}

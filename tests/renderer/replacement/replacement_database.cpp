/*
 * Reads small JSON texts into a replacement database and compares the outcome with entries,
 * choices and paths written out by hand. read() takes a text through the parser and the
 * conversion, so a test states what a file says and then asks the database about it. The last test
 * also writes files under pack, in the working directory, and matches entries against them.
 */
#include "renderer/replacement/replacement_database.hpp"
#include "platform/json.hpp"
#include "renderer/common/file_system.hpp"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

using namespace Ulvo;
using nlohmann::json;

namespace {

ReplacementDatabase read(const char* text) { return replacementDatabaseFromJson(json::parse(text)); }

using Operation = ReplacementOperation;
using Shift = ReplacementShift;

} // namespace

TEST(ReplacementDatabase, ReadsOldAndNewFiles) {
    EXPECT_EQ(read("{}").config, ReplacementConfiguration());
    EXPECT_EQ(read(R"({"configuration": {}})").config,
              (ReplacementConfiguration{.defaultShift = Shift::None, .hashVersion = 1}));
    // With version 3 the shift keeps its default instead of turning into None, while a hash
    // version that isn't given is still 1.
    EXPECT_EQ(read(R"({"configuration": {"configurationVersion": 3, "autoPath": "ULVO"}})").config,
              (ReplacementConfiguration{.hashVersion = 1}));

    // Old and unknown words are taken without an error: the key ulvov1 fills ulvo, a number as
    // shift gives None and an unknown operation gives Preload.
    const std::pair<const char*, ReplacementTexture> entries[]{
        {R"({})", {}},
        {R"({"path": "a", "hashes": {"ulvov1": "1f"}})", {.path = "a", .hashes = {.ulvo = "1f"}}},
        {R"({"operation": "stall", "shift": 5})", {.operation = Operation::Stall, .shift = Shift::None}},
        {R"({"operation": "never", "hashes": {"rice": "x"}})",
         {.hashes = {.rice = "x"}, .operation = Operation::Preload}},
    };
    for (const auto& [text, entry] : entries) {
        const ReplacementDatabase database = read((R"({"textures": [)" + std::string(text) + "]}").c_str());
        EXPECT_EQ(database.textures, std::vector{entry}) << text;
        EXPECT_EQ(replacementDatabaseFromJson(replacementDatabaseToJson(database)).textures, database.textures) << text;
    }
    // Values of the wrong JSON type throw, unlike unknown words. The texts are valid JSON, so the
    // exception comes from the conversion and not from the parser.
    for (const char* text : {R"({"textures": {}})", R"({"textures": [5]})", R"({"configuration": []})", "[]",
                             R"({"textures": [{"hashes": 1}]})", R"({"extraFiles": [1]})", R"({"shiftFilters": 1})"})
        EXPECT_THROW(read(text), json::exception) << text;
}

TEST(ReplacementDatabase, KnowsEachTextureOnce) {
    ReplacementDatabase database = read(R"({"textures": [{"path": "a", "hashes": {"ulvo": "1f"}}, {"path": "b"},
                                                         {"path": "c", "hashes": {"ulvo": "1F"}}]})");
    // 1f and 1F are the same hash, and the later entry answers for it. Adding one more with that
    // hash takes over slot 2, where c was, so the next new hash gets slot 3.
    EXPECT_EQ(database.getReplacement(0x1F).path, "c");
    EXPECT_EQ(database.getReplacement(0), ReplacementTexture()) << "one without a hash is nobody's";
    EXPECT_EQ(database.addReplacement({.path = "d", .hashes = {.ulvo = "1f"}}), 2u);
    EXPECT_EQ(database.addReplacement({.path = "e", .hashes = {.ulvo = formatTextureHash(26)}}), 3u);
    EXPECT_EQ(database.textures[3].hashes.ulvo, "000000000000001a");
    EXPECT_EQ(database.getReplacement(0x1F).path, "d");
}

TEST(ReplacementDatabase, FiltersDecideWhatEntriesLeaveOpen) {
    // The last filter that matches wins, so ui/a.png gets stream and not the stall of the star. A
    // question mark needs exactly one character, which ac.png lacks, and case counts. For 1xyxzy
    // the second star has to go past the first y to the one at the end; its filter names no
    // operation, which gives stream.
    const ReplacementDatabase database = read(R"({"operationFilters": [
        {"wildcard": "*", "operation": "stall"}, {"wildcard": "ui\\*", "operation": "stream"},
        {"wildcard": "a?c*.png", "operation": "preload"}, {"wildcard": "*x*y"}]})");
    const struct {
        const char* path;
        Operation entry, result;
    } cases[]{{"ui/a.png", Operation::Auto, Operation::Stream},     {"other/a.png", Operation::Auto, Operation::Stall},
              {"ui/a.png", Operation::Preload, Operation::Preload}, {"abc.png", Operation::Auto, Operation::Preload},
              {"ac.png", Operation::Auto, Operation::Stall},        {"Abc.png", Operation::Auto, Operation::Stall},
              {"1xyxzy", Operation::Auto, Operation::Stream},       {"", Operation::Auto, Operation::Stall}};
    for (const auto& c : cases) EXPECT_EQ(database.resolveOperation(c.path, c.entry), c.result) << c.path;
    EXPECT_EQ(database.resolveShift("a", Shift::Auto), Shift::Half);
}

TEST(ReplacementDatabase, FindsItsFilesWhateverTheirCase) {
    for (const char* path : {"pack/Walls/Brick.PNG", "pack/walls/wood.dds", "pack/walls/wood.png",
                             "pack/00000000000000AB.v5.dds", "pack/game#ABCD#2#1_all.png", "pack/readme.txt"}) {
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        std::ofstream(path) << "image";
    }
    const FileSystemDirectory files("pack");
    // Hash 1 has to be found despite another slash, case and extension. Of two entries with one
    // hash the first counts here, while getReplacement() takes the last.
    ReplacementDatabase database = read(R"({"textures": [
        {"path": "walls\\brick.dds", "hashes": {"ulvo": "1"}}, {"path": "WALLS/WOOD", "hashes": {"ulvo": "2"}},
        {"path": "readme", "hashes": {"ulvo": "3"}}, {"hashes": {"ulvo": "00000000000000ab", "rice": "abcd#2#1"}},
        {"hashes": {"ulvo": "4"}}, {"path": "walls/brick", "hashes": {"ulvo": "2"}}]})");
    std::vector<uint64_t> missing;
    ResolvedReplacements found = database.resolvePaths(files, 7, &missing);
    EXPECT_EQ(found.size(), 3u);
    EXPECT_EQ(found.at(1).relativePath, "Walls/Brick.PNG");
    EXPECT_EQ(found.at(2).relativePath, "walls/wood.dds") << "the first entry's";
    EXPECT_EQ(found.at(0xAB).relativePath, "00000000000000AB.v5.dds");
    EXPECT_EQ(found.at(1).fileSystemIndex, 7u);
    // Hash 3 names a path for which there is just a text file. Hash 4 names no path, so it isn't
    // reported.
    EXPECT_EQ(missing, std::vector<uint64_t>{3});

    database.config.defaultShift = Shift::None;
    // No files are passed: the changed configuration is applied to what was found before.
    database.resolveAgain(found);
    EXPECT_EQ(found.at(1).resolvedShift, Shift::None);
    database.config.autoPath = ReplacementAutoPath::Rice;
    EXPECT_EQ(database.resolvePaths(files, 0).at(0xAB).relativePath, "game#ABCD#2#1_all.png");
}

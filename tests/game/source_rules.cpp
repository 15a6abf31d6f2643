/// What the sources of the game keep to, read as text.
#include "guest/types.hpp"
#include "tests/support/checkout.hpp"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>

namespace {

const std::filesystem::path house(source_path("."));

using Line = std::pair<std::string, std::string>; // where it stands, and what it says
// The place is built from the count of lines stored so far plus one, so the first line of a file
// ends in ":1". A file that can't be opened gives no lines and no error, so a caller that needs
// some has to check what it got.
std::vector<Line> lines_of(const std::filesystem::path& file) {
    std::vector<Line> lines;
    std::ifstream in(file);
    for (std::string text; std::getline(in, text);)
        lines.emplace_back(file.lexically_relative(house).string() + ":" + std::to_string(lines.size() + 1), text);
    return lines;
}
// The ending is compared as plain text, which lets "pp" take .hpp and .cpp alike. A folder that
// doesn't exist makes the directory iterator throw instead of yielding nothing.
std::vector<Line> lines_below(std::initializer_list<const char*> folders, std::string_view ending) {
    std::vector<Line> lines;
    for (const char* folder : folders)
        for (const auto& entry : std::filesystem::recursive_directory_iterator(house / folder))
            if (entry.path().string().ends_with(ending)) std::ranges::move(lines_of(entry), std::back_inserter(lines));
    return lines;
}

/// What a table of docs/architecture.md lists of a folder, from the top down, with its place.
std::map<std::string, size_t> places_in(const std::string& folder, const std::string& heading) {
    std::map<std::string, size_t> places;
    bool in_table = false;
    for (const auto& [where, text] : lines_of(house / "docs/architecture.md")) {
        // The wanted heading switches the table on, and the next line that starts with # switches
        // it off again, whatever its level.
        if (text.starts_with("#")) in_table = text == heading;
        if (!in_table || !text.starts_with("| `")) continue;
        // Names are taken from the first cell alone, since the cells after it may mention other
        // paths in backticks.
        const std::string names = text.substr(0, text.find('|', 1));
        static const std::regex name("`([A-Za-z0-9_./]+?)/?`");
        for (std::sregex_iterator found(names.begin(), names.end(), name), end; found != end; ++found) {
            const std::string path = (*found)[1];
            // The size before the insertion serves as the rank, so a smaller number stands higher,
            // and names that share a cell are ranked from left to right. A name met again keeps
            // its first rank, because emplace doesn't overwrite.
            places.emplace(path.starts_with(folder) ? path.substr(folder.size()) : path, places.size());
        }
    }
    return places;
}

} // namespace

TEST(House, IncludesOnlyWhatStandsBelow) {
    const struct {
        std::string folder, heading;
        const char* ending;
    } tables[]{
        {"", "## The house", "pp"},
        {"game/", "### The game's rooms", ".hpp"}, // its sources may include any
        {"renderer/", "## The way of a picture", "pp"},
    };
    for (const auto& [folder, heading, ending] : tables) {
        const std::map<std::string, size_t> places = places_in(folder, heading);
        // A renamed heading would leave the table empty. For the whole house that would also mean
        // no lines to look at, and the test would pass without checking anything.
        ASSERT_GT(places.size(), 8u) << "the table isn't where it was: " << heading;
        // Cuts out the part just below the folder. With "game/", the place
        // "game/two_d/fade.hpp:12" gives "two_d"; a file directly in the folder ends at the colon
        // of its place, and an include without either sign is taken to its end.
        const auto first_name = [&folder](const std::string& path) {
            return path.substr(folder.size(), path.find_first_of("/:", folder.size()) - folder.size());
        };
        std::vector<Line> lines;
        if (!folder.empty()) lines = lines_below({folder.c_str()}, ending);
        else
            for (const auto& [name, place] : places)
                std::ranges::move(lines_below({name.c_str()}, ending), std::back_inserter(lines));
        for (const auto& [where, text] : lines) {
            static const std::regex include("#include \"(.+)\"");
            std::smatch found;
            if (!std::regex_match(text, found, include) || !found[1].str().starts_with(folder)) continue;
            const std::string from = first_name(where), to = first_name(found[1]);
            if (from == to || !exists(house / folder / to)) continue; // the build makes some headers
            // The includer must have the smaller rank, so includes point down the table. Both
            // contains() come first because at() throws for a name that isn't listed.
            EXPECT_TRUE(places.contains(from) && places.contains(to) && places.at(from) < places.at(to))
                << where << ": " << text << ", which docs/architecture.md doesn't list below " << folder << from;
        }
    }
}

// Two names for a place hide from each other's readers who changes it. So what one Global covers, no other may.
TEST(GameHouse, PlacesInMemoryHaveOneName) {
    // The lines are gone through twice, first for the sizes of the unions and then for the
    // globals, since a global may come before the type it holds.
    const std::vector<Line> lines = lines_below({"vesperin", "libtrelix", "game", "cartridge", "product"}, "pp");

    std::map<std::string, u32> sizes{{"u16", 2}, {"s16", 2}, {"u32", 4},   {"s32", 4},
                                     {"u64", 8}, {"s64", 8}, {"float", 4}, {"double", 8}};
    // The union opened last owns the next bytes member with a literal size. A size given by a name
    // isn't stored, so such a union counts as one byte.
    std::string record;
    for (const auto& [where, text] : lines) {
        static const std::regex head("union (\\w+) \\{.*"), bytes(" +u8 bytes\\[(\\w+)\\];.*");
        std::smatch found;
        if (std::regex_match(text, found, head)) record = found[1];
        else if (std::regex_match(text, found, bytes) && std::isdigit(found[1].str()[0]))
            sizes.emplace(record, u32(std::stoul(found[1], nullptr, 0)));
    }
    // At least as much as this; types and counts that the text doesn't tell count once and as a byte.
    const auto size_of = [&](const std::string& type) {
        if (type.starts_with("Ptr<") || type.starts_with("Callback<")) return 4u;
        const auto known = sizes.find(type);
        return known == sizes.end() ? 1 : known->second;
    };

    struct Place {
        u32 end;
        std::string name, where;
    };
    std::multimap<u32, Place> places;
    for (const auto& [where, text] : lines) {
        static const std::regex global(".*constexpr (?:guest::)?Global(Array|Text)?<(0x[0-9A-F]{8}), (.*)> (\\w+);.*");
        std::smatch found;
        if (!std::regex_match(text, found, global)) continue;
        const u32 start = u32(std::stoul(found[2], nullptr, 0));
        std::string type = found[3], count = "1";
        // The third group holds everything between the address and the closing bracket. "u16, 12"
        // splits at the last comma into type u16 and count 12, which covers 24 bytes; for a text
        // it is the count alone.
        if (found[1] == "Array") {
            count = type.substr(type.rfind(' ') + 1);
            type.resize(type.rfind(','));
        } else if (found[1] == "Text") {
            count = std::exchange(type, "char");
        }
        const u32 known_count = std::isdigit(count[0]) ? u32(std::stoul(count, nullptr, 0)) : 1;
        places.emplace(start, Place{start + known_count * size_of(type), found[4], where});
    }
    ASSERT_GT(places.size(), 300u);

    // The places come sorted by start, and the one reaching furthest so far is kept, not just the
    // previous one. With 0x100 to 0x140, then 0x110 to 0x114, then 0x120, the third is still
    // compared with the first and reported. Ends are exclusive, so neighbours may touch.
    const Place* before = nullptr;
    for (const auto& [start, place] : places) {
        if (before && start < before->end)
            ADD_FAILURE() << place.where << ": " << place.name << " lies in " << before->name << ", " << before->where;
        if (!before || place.end > before->end) before = &place;
    }
}

// A mod that includes them would have variables of its own.
TEST(House, HeadersForModsDefineNoVariables) {
    // The match starts at the first column. A parenthesis before the first semicolon or brace
    // marks a function and keeps the line from matching.
    static const std::regex variable("inline (?!constexpr|const )[^({]*[;{].*");
    for (const auto& [where, text] : lines_below({"guest", "vesperin", "game"}, ".hpp"))
        EXPECT_FALSE(std::regex_match(text, variable)) << where << ": " << text;
}

// Its own header doesn't check numbers, and programs that hold both kinds of its readers have no defined behaviour.
TEST(House, JsonIsReadByOneHeader) {
    // The colon belongs to the comparison: it ends the file name within the place, so that one
    // header alone is excepted.
    for (const auto& [where, text] : lines_below(
             {"platform", "vesperin", "libtrelix", "N64Trelix", "renderer", "cartridge", "product", "tests"}, "pp"))
        EXPECT_TRUE(text != "#include <nlohmann/json.hpp>" || where.starts_with("platform/json.hpp:")) << where;
}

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
std::vector<Line> lines_of(const std::filesystem::path& file) {
    std::vector<Line> lines;
    std::ifstream in(file);
    for (std::string text; std::getline(in, text);)
        lines.emplace_back(file.lexically_relative(house).string() + ":" + std::to_string(lines.size() + 1), text);
    return lines;
}
std::vector<Line> lines_below(std::initializer_list<const char*> folders, std::string_view ending) {
    std::vector<Line> lines;
    for (const char* folder : folders)
        for (const auto& entry : std::filesystem::recursive_directory_iterator(house / folder))
            if (entry.path().string().ends_with(ending)) std::ranges::move(lines_of(entry), std::back_inserter(lines));
    return lines;
}

/// The rooms of game/ and the headers beside them, as the table in docs/architecture.md has them from the top down.
std::map<std::string, size_t> rooms() {
    std::map<std::string, size_t> places;
    bool in_table = false;
    for (const auto& [where, text] : lines_of(house / "docs/architecture.md")) {
        if (text.starts_with("#")) in_table = text == "### The game's rooms";
        if (!in_table || !text.starts_with("| `")) continue;
        const std::string names = text.substr(0, text.find('|', 1));
        static const std::regex name("`([a-z_.]+)/?`");
        for (std::sregex_iterator found(names.begin(), names.end(), name), end; found != end; ++found)
            places.emplace((*found)[1], places.size());
    }
    return places;
}

} // namespace

TEST(GameHouse, HeadersIncludeOnlyWhatStandsBelow) {
    const std::map<std::string, size_t> places = rooms();
    ASSERT_GT(places.size(), 10u) << "the table of rooms isn't where it was";

    static const std::regex include("#include \"game/([^/\"]+).*");
    const auto room = [](const std::string& path) { return path.substr(0, path.find_first_of("/:")); };
    for (const auto& [where, text] : lines_below({"game"}, ".hpp")) {
        std::smatch found;
        if (!std::regex_match(text, found, include)) continue;
        const std::string from = room(where.substr(5)), to = found[1];
        if (from == to) continue;
        ASSERT_TRUE(places.contains(from) && places.contains(to)) << where << ": docs/architecture.md lacks a room";
        EXPECT_LT(places.at(from), places.at(to)) << where << ": " << text << " stands above game/" << from;
    }
}

// Two names for a place hide from each other's readers who changes it. So what one Global covers, no other may.
TEST(GameHouse, PlacesInMemoryHaveOneName) {
    const std::vector<Line> lines = lines_below({"vesperin", "libtrelix", "game", "cartridge", "product"}, "pp");

    std::map<std::string, u32> sizes{{"u16", 2}, {"s16", 2}, {"u32", 4},   {"s32", 4},
                                     {"u64", 8}, {"s64", 8}, {"float", 4}, {"double", 8}};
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

    const Place* before = nullptr;
    for (const auto& [start, place] : places) {
        if (before && start < before->end)
            ADD_FAILURE() << place.where << ": " << place.name << " lies in " << before->name << ", " << before->where;
        if (!before || place.end > before->end) before = &place;
    }
}

// A mod that includes them would have variables of its own.
TEST(House, HeadersForModsDefineNoVariables) {
    static const std::regex variable("inline (?!constexpr|constinit const)[^({]*[;{].*");
    for (const auto& [where, text] : lines_below({"guest", "vesperin", "game"}, ".hpp"))
        EXPECT_FALSE(std::regex_match(text, variable)) << where << ": " << text;
}

// Its own header doesn't check numbers, and programs that hold both kinds of its readers have no defined behaviour.
TEST(House, JsonIsReadByOneHeader) {
    for (const auto& [where, text] : lines_below(
             {"platform", "vesperin", "libtrelix", "N64Trelix", "renderer", "cartridge", "product", "tests"}, "pp"))
        EXPECT_TRUE(text != "#include <nlohmann/json.hpp>" || where.starts_with("platform/json.hpp:")) << where;
}

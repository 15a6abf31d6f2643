#include "libtrelix/mods/denied.hpp"
#include "libtrelix/mods/selection.hpp"

#include <sstream>

using namespace trelix;
using namespace trelix::mods;

static std::vector<std::string> words(const std::string& text) {
    std::istringstream stream(text);
    return {std::istream_iterator<std::string>(stream), {}};
}

/// "b2 a c3 ?d" is the mod b in version 2.0.0, which needs a and version 3.0.0 of c, and can do without d. A mod named
/// in capitals is a game mode.
static ModManifest make_mod(const std::string& text) {
    const auto read = [](std::string word) {
        const size_t digits = std::min(word.find_first_of("0123456789"), word.size());
        const Version version{digits < word.size() ? std::atoi(&word[digits]) : 1, 0, 0, ""};
        return std::pair(word.substr(0, digits), version);
    };
    ModManifest mod;
    for (const std::string& word : words(text)) {
        if (mod.id.empty()) std::tie(mod.id, mod.version) = read(word);
        else if (word[0] == '?') mod.optional_dependencies.insert(read(word.substr(1)));
        else mod.dependencies.insert(read(word));
    }
    mod.is_game_mode = mod.id[0] >= 'A' && mod.id[0] <= 'Z';
    return mod;
}

TEST(ModSets, LoadInOrderOrTellWhyNot) {
    add_denied_mod("evil", DenyReason::broken);
    const struct {
        std::vector<std::string> mods;
        const char *enabled, *order, *mode;
        const char* result; // the mods in their order, or "mod:error" for each
    } cases[]{
        {{"a", "b", "c"}, "", "", "", ""},
        {{"b", "a", "c"}, "a b gone", "", "", "a b"},
        {{"a", "b", "c"}, "a b c", "c gone a", "", "c a b"},
        {{"a c", "b", "c"}, "a b", "", "", "c a b"},        // needed, and so turned on
        {{"a", "b", "c a"}, "a b c", "c b a", "", "a c b"}, // moved only as far as it must be
        {{"x b a", "a", "b"}, "x", "x b a", "", "b a x"},   // what is needed keeps the player's order
        {{"a b", "b c", "c"}, "a", "", "", "c b a"},
        {{"a ?b", "b a"}, "a b", "", "", "a b"}, // to be able to do without isn't to need
        {{"a ?b", "b"}, "a", "", "", "a"},
        {{"a b", "c"}, "a c", "", "", "a:15"},
        {{"a b2", "b"}, "a", "", "", "a:16"},
        {{"a b2", "b3"}, "a", "", "", "b a"},
        {{"a b", "b a", "c"}, "a c", "", "", "a:17 b:17"},
        {{"a a"}, "a", "", "", "a:17"},
        {{"a b", "b c", "c b"}, "a", "", "", "b:17 c:17"}, // a is no part of the circle
        {{"a evil", "evil"}, "a", "", "", "evil:18"},
        {{"a *9"}, "a", "", "", "a:19"},
        {{"a *0"}, "a", "", "", "a"},
        {{"a b d", "b2 c"}, "a", "", "", "a:15 b:15"}, // all at once
        {{"M", "N", "a"}, "M N a", "", "", "a"},
        {{"M", "N", "a"}, "M N a", "", "N", "N a"},
        {{"M", "a"}, "a", "", "M", "a"},         // chosen, but turned off
        {{"M b", "a", "b"}, "M a", "", "", "a"}, // what only an unchosen mode needs
        {{"M b", "a", "b"}, "M a", "", "M", "b M a"},
        {{"M", "a M"}, "a", "", "", "M a"}, // a mode that is needed
    };
    for (const auto& c : cases) {
        std::vector<ModManifest> mods;
        for (const std::string& text : c.mods) mods.push_back(make_mod(text));
        std::vector<const ModManifest*> list;
        for (const ModManifest& mod : mods) list.push_back(&mod);
        const std::vector<std::string> order = words(c.order), enabled = words(c.enabled);
        const ModSelection selection(list, order);
        const ModPlan plan = selection.plan(selection.chosen({enabled.begin(), enabled.end()}, c.mode));

        std::string result;
        if (plan.errors.empty())
            for (const ModManifest* mod : plan.load) result += ' ' + mod->id;
        for (const ModLoadError& error : plan.errors)
            result += ' ' + error.mod_id + ':' + std::to_string(u32(error.code));
        EXPECT_EQ(result.substr(!result.empty()), c.result) << c.mods[0] << ", enabled: " << c.enabled;
    }
}

/// What "mod.json" says.
#pragma once

#include "N64Trelix/context.hpp"
#include "libtrelix/mod_types.hpp"
#include "libtrelix/version.hpp"

#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace trelix::mods {

/// A library of native code. What it declares goes by the places of its functions' names.
struct NativeCode {
    struct Variable {
        std::string name;
        u32 value;
    };

    std::string library; // without ".so"
    std::vector<std::string> functions;
    N64Trelix::ModDeclarations declarations;
    std::vector<Variable> routines;  // of the game, by their addresses, that the code calls
    std::vector<Variable> addresses; // functions, by number, that the game can call: it finds them by what is put there

    u32 add_function(const std::string& name); // or its place, when it is there
};

/// Something that the player can set. A choice's value is its place, a switch's a truth value.
struct ModOption {
    enum class Type { toggle, choice, number, text };

    std::string id, name, description;
    Type type = Type::text;
    std::vector<std::string> choices;
    double min = 0, max = 0, step = 1;
    ConfigValue default_value;
};
inline constexpr size_t longest_option_text = 1000; // bytes

struct ModManifest {
    std::string id, game, name, author, description;
    Version version;
    std::map<std::string, Version> dependencies, optional_dependencies; // and the lowest that will do
    bool is_game_mode = false;
    std::vector<ModOption> options;
    DependencyIndex option_conditions; // which options matter only while another has certain values, by their places
    std::optional<NativeCode> native;
};

/// The manifest, or what is wrong with it.
struct ManifestResult {
    std::optional<ModManifest> manifest;
    std::string mistake;
};
ManifestResult read_manifest(std::span<const u8> text);

/// Whether the version will do; what follows the three numbers doesn't count.
bool is_at_least(const Version& version, const Version& lowest);
std::string to_text(const Version& version);

} // namespace trelix::mods

#include "product/settings.hpp"

#include "libtrelix/runtime.hpp"
#include "libtrelix/safe_files.hpp"
#include "platform/files.hpp"

#include <cstdio>
#include <nlohmann/json.hpp>
#include <optional>

namespace kestrun {

using nlohmann::json;

std::filesystem::path settings_json_path() { return trelix::get_app_folder() / "settings.json"; }

static std::optional<json> read_object(const std::filesystem::path& path) {
    const auto text = platform::read_file(path);
    if (!text) return {};
    try {
        if (json settings = json::parse(*text); settings.is_object()) return settings;
    } catch (const json::exception& error) {
        std::fprintf(stderr, "[settings] ignoring settings.json: %s\n", error.what());
    }
    return {};
}

json read_settings_json() { return read_object(settings_json_path()).value_or(json::object()); }

void write_settings_section(const json& section) {
    const std::filesystem::path path = settings_json_path();
    const std::optional<json> before = read_object(path);
    json settings = before.value_or(json::object());
    settings.update(section);
    const std::string text = settings.dump(4) + '\n';
    // A file that can't be used may still hold the player's choices, for them to mend.
    if ((!before && !trelix::set_aside(path)) ||
        !platform::write_file(path, {reinterpret_cast<const u8*>(text.data()), text.size()}))
        std::fprintf(stderr, "[settings] can't write %s\n", path.c_str());
}

} // namespace kestrun

#include "product/settings.hpp"

#include "libtrelix/runtime.hpp"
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

// A file that can't be used may still hold the player's choices, for them to mend.
static bool put_aside(const std::filesystem::path& path) {
    std::error_code error;
    std::filesystem::rename(path, path.parent_path() / "settings.damaged.json", error);
    return !error || error == std::errc::no_such_file_or_directory;
}

void write_settings_section(const json& section) {
    const std::filesystem::path path = settings_json_path();
    std::optional<json> settings = read_object(path);
    bool written = settings || put_aside(path);
    if (written) {
        if (!settings) settings = json::object();
        settings->update(section);
        const std::string text = settings->dump(4) + '\n';
        written = platform::write_file(path, {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
    }
    if (!written) std::fprintf(stderr, "[settings] can't write %s\n", path.c_str());
}

} // namespace kestrun

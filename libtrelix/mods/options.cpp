/*
 * Keeps one JSON object per mod in memory and answers reads and changes of options from it. The
 * object is read from disk at the mod's first use, or ahead of that by load_options. From then on
 * the copy in memory is what counts, and a change goes into it before the whole object is handed
 * on for writing. Values pass between JSON and ConfigValue by from_file and to_file, and
 * is_possible judges them in both directions. One mutex guards the objects of all mods.
 */
#include "libtrelix/mods/options.hpp"

#include "libtrelix/disk.hpp"
#include "libtrelix/runtime.hpp"
#include "libtrelix/safe_files.hpp"
#include "platform/files.hpp"
#include "platform/json.hpp"

#include <algorithm>
#include <cerrno>
#include <mutex>

namespace trelix::mods {

using Json = nlohmann::ordered_json;

static std::mutex mutex;                  // for what follows
static std::map<std::string, Json> files; // by the mods' ids, with whatever else stands in them

static std::filesystem::path path_of(const ModManifest& mod) {
    return get_app_folder() / "mod_config" / (mod.id + ".json");
}

/// Nothing when there is none that can be used.
static std::optional<Json> read_object(const std::filesystem::path& path) {
    const auto text = platform::read_file(path);
    // A missing file is no damage, so there is nothing to set aside. errno has to be looked at
    // before another call can change it.
    if (!text && errno == ENOENT) return std::nullopt;
    try {
        if (text)
            if (Json file = platform::parse_json<Json>(*text); file.is_object()) return file;
    } catch (const Json::exception&) { // of no use, either
    }
    set_aside(path); // the player may want to mend it
    return std::nullopt;
}

/// With the mutex held.
static Json& file_of(const ModManifest& mod) {
    // The entry starts as an empty object. If neither the file nor its backup is of use, it stays
    // empty, so options have their defaults and later calls don't go to the disk again.
    const auto [place, is_new] = files.try_emplace(mod.id, Json::object());
    Json& file = place->second;
    if (!is_new) return file;
    const auto path = platform::behind_links(path_of(mod)); // the backup lies beside the file, not its link
    auto read = read_object(path);
    if (!read) read = read_object(path.string() + ".bak"); // the version before
    if (read) file = std::move(*read);
    return file;
}

static const ModOption* find_option(const ModManifest& mod, std::string_view id) {
    const auto found = std::ranges::find_if(mod.options, [&](const ModOption& o) { return names_equal(o.id, id); });
    return found == mod.options.end() ? nullptr : &*found;
}

// A choice stands there by its name, so that a mod can put its choices into another order.
static ConfigValue from_file(const ModOption& option, const Json& value) {
    switch (option.type) {
    case ModOption::Type::toggle:
        if (value.is_boolean()) return value.get<bool>();
        break;
    case ModOption::Type::choice:
        // With the choices low, mid, high, a "high" in the file gives 2; after the mod reorders
        // them to high, low it gives 0. A name that is gone ends in the empty value below.
        for (u32 i = 0; i < option.choices.size() && value.is_string(); ++i)
            if (names_equal(option.choices[i], value.get_ref<const std::string&>())) return i;
        break;
    case ModOption::Type::number:
        if (value.is_number()) return value.get<double>();
        break;
    case ModOption::Type::text:
        if (value.is_string()) return value.get<std::string>();
        break;
    }
    return {};
}

static Json to_file(const ModOption& option, const ConfigValue& value) {
    if (const bool* const on = std::get_if<bool>(&value)) return *on;
    if (const u32* const place = std::get_if<u32>(&value)) return option.choices[*place];
    if (const double* const number = std::get_if<double>(&value)) return *number;
    return std::get<std::string>(value);
}

static bool is_possible(const ModOption& option, const ConfigValue& value) {
    // A value of another type than the default's is refused first. The check of the choice keeps
    // the index that to_file uses within the list, and the range refuses NaN, for which both
    // comparisons are false.
    if (value.index() != option.default_value.index()) return false;
    if (const u32* const place = std::get_if<u32>(&value)) return *place < option.choices.size();
    if (const double* const number = std::get_if<double>(&value)) return *number >= option.min && *number <= option.max;
    if (const auto* const text = std::get_if<std::string>(&value))
        return text->size() <= longest_option_text && text->find('\0') == text->npos;
    return true;
}

ConfigValue get_option(const ModManifest& mod, std::string_view id) {
    const ModOption* const option = find_option(mod, id);
    if (!option) return {};
    const std::lock_guard lock(mutex);
    const Json& file = file_of(mod);
    // The key is the manifest's spelling, not the caller's, so that "Speed" and "speed" share one
    // entry.
    const auto found = file.find(option->id);
    const ConfigValue value = found == file.end() ? ConfigValue() : from_file(*option, *found);
    return is_possible(*option, value) ? value : option->default_value;
}

bool set_option(const ModManifest& mod, std::string_view id, const ConfigValue& value) {
    const ModOption* const option = find_option(mod, id);
    if (!option || !is_possible(*option, value)) return false;
    const std::lock_guard lock(mutex);
    Json& file = file_of(mod);
    file[option->id] = to_file(*option, value);
    // By default dump throws on text that isn't valid UTF-8. Here such bytes are replaced in what
    // is written, while the object in memory keeps them.
    write_soon_with_backup(path_of(mod), file.dump(4, ' ', false, Json::error_handler_t::replace) + '\n');
    return true;
}

std::vector<bool> get_option_relevance(const ModManifest& mod) {
    std::vector<bool> relevance(mod.options.size(), true);
    for (size_t controlling = 0; controlling < mod.options.size(); ++controlling) {
        // get_option locks the mutex itself, and a std::mutex can't be locked twice by one thread,
        // so it must not be held here.
        const ConfigValue value = get_option(mod, mod.options[controlling].id);
        for (const auto& [dependent, matters] : mod.option_conditions.query_dependents(controlling, value))
            relevance[dependent] = matters;
    }
    return relevance;
}

void load_options(const ModManifest& mod) {
    const std::lock_guard lock(mutex);
    // Without this, file_of would return the old entry and read nothing.
    files.erase(mod.id);
    file_of(mod);
}

} // namespace trelix::mods

#include "libtrelix/mods.hpp"

#include "libtrelix/disk.hpp"
#include "libtrelix/runtime.hpp"
#include "libtrelix/safe_files.hpp"
#include "platform/files.hpp"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <map>
#include <mutex>
#include <nlohmann/json.hpp>
#include <set>
#include <tuple>
#include <unordered_map>

namespace trelix {

namespace {

using Json = nlohmann::ordered_json;

struct ModList {
    std::set<std::string> enabled;
    std::map<std::string, std::vector<std::string>> order; // by the game's name among mods
    std::string latest_game_mode;
    Json file = Json::object(); // as it was read, with whatever others keep in it
};

const Version every_version{-1, -1, -1, {}};

struct DeniedMod {
    DenyReason reason = DenyReason::none;
    Version version = every_version;
};

struct ModContext {
    std::mutex mutex; // for all that follows
    std::unordered_map<std::string, u32> game_numbers;
    std::vector<ModOpenError> open_errors;
    ModList list;
    std::unordered_map<std::string, DeniedMod> denied;
} context;

std::filesystem::path mod_list_path() { return get_app_folder() / "mods.json"; }

// Nothing when the file can't be taken for a mod list.
std::optional<ModList> read_mod_list(const std::filesystem::path& path) {
    const auto text = platform::read_file(path);
    if (!text && errno != ENOENT) return std::nullopt;
    ModList list;
    if (!text) return list;
    try {
        list.file = Json::parse(text->begin(), text->end());
        list.enabled = list.file.value("enabled_mods", list.enabled);
        list.order = list.file.value("mod_order", list.order);
        list.latest_game_mode = list.file.value("latest_game_mode", list.latest_game_mode);
        return list;
    } catch (const Json::exception&) {
        return std::nullopt;
    }
}

// With the mutex held, after each change.
void save_mod_list() {
    ModList& list = context.list;
    list.file["enabled_mods"] = list.enabled;
    list.file["mod_order"] = list.order;
    list.file["latest_game_mode"] = list.latest_game_mode;
    write_soon(mod_list_path(), list.file.dump(4, ' ', false, Json::error_handler_t::replace) + '\n');
}

} // namespace

// --- at start --------------------------------------------------------------------------------------------------------

u32 register_mod_game_id(const std::string& mod_game_id) {
    const std::lock_guard lock(context.mutex);
    return context.game_numbers.try_emplace(mod_game_id, u32(context.game_numbers.size())).first->second;
}

void create_mod_folders() {
    for (const auto& folder : {get_mod_folder_path(), get_app_folder() / "mod_config"}) {
        std::error_code error; // the game can be played without mods
        std::filesystem::create_directories(folder, error);
        if (error) std::fprintf(stderr, "Couldn't make the folder %s: %s\n", folder.c_str(), error.message().c_str());
    }
}

void open_mods() {
    std::vector<ModOpenError> errors;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(get_mod_folder_path(), error), end; !error && entry != end;
         entry.increment(error))
        errors.push_back({entry->path(), ModOpenErrorCode::not_supported, "this version of the program loads no mods"});
    if (error && error != std::errc::no_such_file_or_directory)
        errors.push_back({get_mod_folder_path(), ModOpenErrorCode::unreadable, error.message()});
    for (const ModOpenError& error : errors)
        std::printf("Error opening mod %s: %s (%s)\n", error.path.c_str(), mod_open_error_to_string(error.code),
                    error.detail.c_str());

    const auto path = mod_list_path();
    auto list = read_mod_list(path);
    if (!list && !set_aside(path)) // the player may want to mend it, and the next change writes the file anew
        std::fprintf(stderr, "Couldn't rename %s: %s\n", path.c_str(), std::strerror(errno));

    const std::lock_guard lock(context.mutex);
    context.open_errors = std::move(errors);
    context.list = list ? std::move(*list) : ModList{};
}

std::filesystem::path get_mod_folder_path() { return get_app_folder() / "mods"; }

const char* mod_open_error_to_string(ModOpenErrorCode code) {
    switch (code) {
    case ModOpenErrorCode::not_supported: return "Not supported";
    case ModOpenErrorCode::unreadable: return "Can't be read";
    }
    return "Unknown error";
}

std::vector<ModOpenError> get_mod_open_errors() {
    const std::lock_guard lock(context.mutex);
    return context.open_errors;
}

// --- open and loaded mods --------------------------------------------------------------------------------------------

std::vector<ModDetails> get_mod_details(const std::string&) { return {}; }
std::optional<ModDetails> get_mod_details_by_id(const std::string&) { return {}; }
std::vector<ModLoadError> get_mod_load_errors() { return {}; }
void unload_mods() {}

// --- the mod list ----------------------------------------------------------------------------------------------------

bool is_mod_enabled(const std::string& mod_id) {
    const std::lock_guard lock(context.mutex);
    return context.list.enabled.contains(mod_id);
}

bool is_mod_auto_enabled(const std::string&) { return false; }

void enable_mod(const std::string& mod_id, bool enabled) {
    const std::lock_guard lock(context.mutex);
    if (enabled) context.list.enabled.insert(mod_id);
    else context.list.enabled.erase(mod_id);
    save_mod_list();
}

void set_mod_order_position(const std::string& mod_game_id, const std::string& mod_id, size_t position) {
    const std::lock_guard lock(context.mutex);
    auto& order = context.list.order[mod_game_id];
    std::erase(order, mod_id);
    order.insert(order.begin() + ptrdiff_t(std::min(position, order.size())), mod_id);
    save_mod_list();
}

std::string get_latest_game_mode() {
    const std::lock_guard lock(context.mutex);
    return context.list.latest_game_mode;
}

void set_game_mode(const std::string& game_mode) {
    const std::lock_guard lock(context.mutex);
    context.list.latest_game_mode = game_mode;
    save_mod_list();
}

// --- mods that aren't let in -----------------------------------------------------------------------------------------

const char* mod_deny_reason_text(DenyReason reason) {
    switch (reason) {
    case DenyReason::none: break;
    case DenyReason::integrated: return "This mod has already been integrated into the game";
    case DenyReason::outdated: return "This version of the mod is known to cause issues. Please update it";
    case DenyReason::broken: return "This mod is known to cause issues. Please uninstall it";
    }
    return "Reason is unknown";
}

static DeniedMod find_denied_mod(const std::string& mod_id) {
    const std::lock_guard lock(context.mutex);
    const auto found = context.denied.find(mod_id);
    return found == context.denied.end() ? DeniedMod{} : found->second;
}

void add_denied_mod(const std::string& mod_id, DenyReason reason, const Version& version) {
    const std::lock_guard lock(context.mutex);
    context.denied[mod_id] = {reason, version};
}

bool is_mod_denied(const std::string& mod_id, const Version& version) {
    const DeniedMod denied = find_denied_mod(mod_id);
    if (denied.reason == DenyReason::none) return false;
    const auto numbers = [](const Version& v) { return std::tie(v.major, v.minor, v.patch); };
    return denied.version == every_version || numbers(version) <= numbers(denied.version);
}

DenyReason get_mod_deny_reason(const std::string& mod_id) { return find_denied_mod(mod_id).reason; }
Version get_mod_deny_version(const std::string& mod_id) { return find_denied_mod(mod_id).version; }

} // namespace trelix

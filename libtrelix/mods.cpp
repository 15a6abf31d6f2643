/*
 * Keeps the open mods, the player's mod list and the outcome of the last load in one context
 * behind a mutex. Games have to be registered before open_mods, which hands their names to the
 * folder scan and reads mods.json; load_mods then plans from both, loads without the lock and
 * records what was loaded or what failed. disable_failed_mods and is_restart_needed work from that
 * record. Each change to the list is queued for writing by save_mod_list. A mark file lies in the
 * app folder from just before loading until mods_have_started, so that the next start can tell
 * when one never got that far.
 */
#include "libtrelix/mods.hpp"

#include "guest/errors.hpp"
#include "libtrelix/disk.hpp"
#include "libtrelix/mods/code.hpp"
#include "libtrelix/mods/loader.hpp"
#include "libtrelix/mods/open_mod.hpp"
#include "libtrelix/mods/options.hpp"
#include "libtrelix/mods/selection.hpp"
#include "libtrelix/runtime.hpp"
#include "libtrelix/safe_files.hpp"
#include "platform/files.hpp"
#include "platform/json.hpp"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <map>
#include <mutex>
#include <ranges>
#include <unordered_map>

namespace trelix {

namespace fs = std::filesystem;
using mods::ModManifest, mods::ModSelection, mods::OpenMod;

namespace {

using Json = nlohmann::ordered_json;

struct ModList {
    std::set<std::string> enabled;
    std::map<std::string, std::vector<std::string>> order; // by the game's name among mods
    std::string latest_game_mode;
    Json file = Json::object(); // as it was read, with whatever others keep in it
};

// The mutex isn't recursive: a function that holds it may use find_mod, mods_of and all_mods_of,
// but not get_mod or any other function here that locks.
struct ModContext {
    std::mutex mutex; // for all that follows
    std::unordered_map<std::string, u32> game_numbers;
    mods::OpenMods mods;
    std::vector<ModOpenError> open_errors;
    ModList list;
    std::string loaded_game; // that mods were loaded for, and which
    std::vector<std::string> loaded;
    std::vector<ModLoadError> load_errors;
} context;

fs::path mod_list_path() { return get_app_folder() / "mods.json"; }

// Nothing when the file can't be taken for a mod list.
std::optional<ModList> read_mod_list(const fs::path& path) {
    const auto text = platform::read_file(path);
    // A missing file is an empty list, as at the first start; any other failure to read counts as
    // a damaged one. errno has to be looked at before another call can change it.
    if (!text && errno != ENOENT) return std::nullopt;
    ModList list;
    if (!text) return list;
    try {
        list.file = platform::parse_json<Json>(*text);
        // A missing key keeps the default. A value of the wrong type throws, and so the whole file
        // is refused rather than half of it taken.
        list.enabled = list.file.value("enabled_mods", list.enabled);
        list.order = list.file.value("mod_order", list.order);
        list.latest_game_mode = list.file.value("latest_game_mode", list.latest_game_mode);
        return list;
    } catch (const Json::exception&) {
        return std::nullopt;
    }
}

// The rest of these need the mutex held.

/// After each change. `written` is called once it will last.
void save_mod_list(std::function<void()> written = {}) {
    ModList& list = context.list;
    // Only these three keys are replaced in the object that was read. Invalid UTF-8 is written as
    // replacement characters, where dump would throw by default.
    list.file["enabled_mods"] = list.enabled;
    list.file["mod_order"] = list.order;
    list.file["latest_game_mode"] = list.latest_game_mode;
    write_soon(mod_list_path(), list.file.dump(4, ' ', false, Json::error_handler_t::replace) + '\n',
               std::move(written));
}

std::shared_ptr<const OpenMod> find_mod(const std::string& id) {
    const auto found = std::ranges::find(context.mods, id, [](const auto& mod) { return mod->manifest.id; });
    return found == context.mods.end() ? nullptr : *found;
}

// An empty name takes the mods of all games. The selection is built from pointers into
// context.mods, one more reason to hold the mutex while using it.
ModSelection mods_of(const std::string& game) {
    std::vector<const ModManifest*> list;
    for (const auto& mod : context.mods)
        if (game.empty() || mod->manifest.game == game) list.push_back(&mod->manifest);
    const auto order = context.list.order.find(game);
    return {list, order == context.list.order.end() ? std::vector<std::string>() : order->second};
}

/// In the order that they load in, were all turned on.
std::vector<const ModManifest*> all_mods_of(const std::string& game) {
    std::set<std::string> ids;
    for (const auto& mod : context.mods) ids.insert(mod->manifest.id);
    return mods_of(game).plan(ids).load;
}

/// Who is open, for whoever asks from outside. It stays valid whatever happens meanwhile.
std::shared_ptr<const OpenMod> get_mod(const std::string& id) {
    const std::lock_guard lock(context.mutex);
    return find_mod(id);
}

} // namespace

// --- at start --------------------------------------------------------------------------------------------------------

u32 register_mod_game_id(const std::string& mod_game_id) {
    const std::lock_guard lock(context.mutex);
    // Numbers count up from 0 in the order of registration; a name that is already there keeps its
    // number.
    return context.game_numbers.try_emplace(mod_game_id, u32(context.game_numbers.size())).first->second;
}

void create_mod_folders() {
    for (const auto& folder : {get_mod_folder_path(), get_app_folder() / "mod_config"}) {
        std::error_code error; // the game can be played without mods
        fs::create_directories(folder, error);
        if (error) std::fprintf(stderr, "Couldn't make the folder %s: %s\n", folder.c_str(), error.message().c_str());
    }
}

void open_mods() {
    const std::lock_guard lock(context.mutex);
    std::set<std::string> games;
    for (const auto& [game, number] : context.game_numbers) games.insert(game);
    context.open_errors.clear();
    context.mods = mods::open_folder(get_mod_folder_path(), games, context.open_errors);
    for (const auto& [path, code, detail] : context.open_errors)
        std::printf("Error opening mod %s: %s (%s)\n", path.c_str(), mod_open_error_to_string(code), detail.c_str());

    const auto path = mod_list_path();
    auto list = read_mod_list(path);
    // Either way the list starts out empty below. Moving the file away matters because the next
    // save would overwrite it.
    if (!list && !set_aside(path)) // the player may want to mend it, and the next change writes the file anew
        std::fprintf(stderr, "Couldn't rename %s: %s\n", path.c_str(), std::strerror(errno));
    context.list = list ? std::move(*list) : ModList{};
}

fs::path get_mod_folder_path() { return get_app_folder() / "mods"; }

std::vector<ModOpenError> get_mod_open_errors() {
    const std::lock_guard lock(context.mutex);
    return context.open_errors;
}

// --- when a game starts ----------------------------------------------------------------------------------------------

static fs::path start_mark() { return get_app_folder() / "mods.starting"; }
// Atomic because it is read and changed without the mutex.
static std::atomic<bool> is_starting = false;

void mods_have_started() {
    // The exchange lets only the first call after a start touch the disk; later calls return at
    // once.
    if (!is_starting.exchange(false)) return;
    std::error_code ignored;
    fs::remove(start_mark(), ignored);
}

// Leaves the mark on the disk on purpose of the next start: with the flag down, a late
// mods_have_started does nothing, and begin_start will find the mark.
void mods_have_hung() { is_starting = false; }

bool are_mods_starting() { return is_starting; }

/// Why the game had better start without mods; null when it needn't.
static const char* begin_start() {
    std::error_code ignored;
    // Removing tells whether the mark was there and clears it in one step, so just one start goes
    // without mods and the one after tries them again.
    if (fs::remove(start_mark(), ignored))
        return "The game ended while it was starting with mods.\n\nThis time it starts without them. You can turn them "
               "off in the menu, under Mods.";
    // Has to be on the disk before any mod is loaded, or a crash in between would leave no trace.
    if (!platform::write_file(start_mark(), {}))
        return "The game starts without mods, since nothing can be written into its folder.\n\nShould a mod keep it "
               "from starting, the next start couldn't know.";
    is_starting = true;
    return nullptr;
}

// Gives the size that load_mods_at reports, 0 when begin_start advises against mods, and nothing
// after any error, be it from planning or loading.
std::optional<u32> load_mods(const std::string& mod_game_id, const std::string& game_mode, u32 address) {
    mods::OpenMods chosen;
    mods::LoadResult result;
    {
        const std::lock_guard lock(context.mutex);
        const ModSelection all = mods_of(mod_game_id);
        const mods::ModPlan plan = all.plan(all.chosen(context.list.enabled, game_mode));
        // Shared pointers keep these mods alive once the lock is gone, even if open_mods replaces
        // the list during the loading.
        for (const ModManifest* mod : plan.load) chosen.push_back(find_mod(mod->id));
        result.errors = plan.errors;
        context.loaded_game = mod_game_id;
        // Cleared before anything can return early, so that a start without mods leaves no older
        // record behind. is_restart_needed then compares the plan with an empty list.
        context.loaded.clear();
        context.load_errors.clear();
    }
    if (chosen.empty()) {
        std::error_code ignored;
        fs::remove(start_mark(), ignored); // left by mods that are gone or off; the next ones aren't to blame
    } else {
        if (const char* const reason = begin_start()) {
            vesperin::show_error_message(reason);
            return 0;
        }
        // One error in the plan keeps all mods from loading.
        if (result.errors.empty()) {
            for (const auto& mod : chosen) mods::load_options(mod->manifest);
            result = mods::load_mods_at(chosen, address);
        }
        // A reported error is an orderly end, so the mark goes. After success it stays until
        // mods_have_started is called from outside.
        if (!result.errors.empty()) mods_have_started();
    }
    const std::lock_guard lock(context.mutex);
    context.load_errors = result.errors;
    if (!result.errors.empty()) return std::nullopt;
    for (const auto& mod : chosen) context.loaded.push_back(mod->manifest.id);
    return result.size;
}

std::vector<ModLoadError> get_mod_load_errors() {
    const std::lock_guard lock(context.mutex);
    return context.load_errors;
}

std::string get_mod_load_report() {
    constexpr size_t most = 15; // or the end of the text would lie below the screen
    // A copy, as the lock mustn't be held when get_mod_details_by_id takes it below.
    const std::vector<ModLoadError> errors = get_mod_load_errors();
    std::string text = "Error loading mods:\n\n";
    for (const ModLoadError& error : errors | std::views::take(most)) {
        const auto details = get_mod_details_by_id(error.mod_id);
        text += (details ? details->display_name : error.mod_id) + ": " + describe(error) + '\n';
    }
    // 20 errors give 15 lines and "and 5 more".
    if (errors.size() > most) text += "and " + std::to_string(errors.size() - most) + " more\n";
    return text;
}

bool disable_failed_mods() {
    bool is_written = false;
    {
        const std::lock_guard lock(context.mutex);
        const ModSelection all = mods_of(context.loaded_game);
        // A mod is turned off when any that with_dependencies finds for it has failed: if A needs
        // B and B failed, A goes as well.
        std::erase_if(context.list.enabled, [&](const std::string& id) {
            const std::set<std::string> needed = all.with_dependencies({id});
            return std::ranges::any_of(context.load_errors,
                                       [&](const ModLoadError& error) { return needed.contains(error.mod_id); });
        });
        save_mod_list([&] { is_written = true; });
    }
    // The queued callback writes to is_written by reference, so the wait must come before the
    // return. The lock is released by then and holds up nobody meanwhile. Without a finished write
    // the answer stays false.
    finish_writing();
    return is_written;
}

bool is_restart_needed() {
    const std::lock_guard lock(context.mutex);
    const ModSelection all = mods_of(context.loaded_game);
    const auto plan = all.plan(all.chosen(context.list.enabled, context.list.latest_game_mode));
    // The order counts, too: with a and b loaded, a plan of b and a asks for a restart.
    return !std::ranges::equal(plan.load, context.loaded, {}, &ModManifest::id);
}

// --- open mods -------------------------------------------------------------------------------------------------------

static ModDetails details_of(const ModManifest& mod) {
    return {.mod_id = mod.id,
            .mod_game_id = mod.game,
            .display_name = mod.name,
            .is_game_mode = mod.is_game_mode,
            .version = mods::to_text(mod.version),
            .author = mod.author,
            .description = mod.description};
}

std::vector<ModDetails> get_mod_details(const std::string& mod_game_id) {
    const std::lock_guard lock(context.mutex);
    std::vector<ModDetails> list;
    for (const ModManifest* mod : all_mods_of(mod_game_id)) list.push_back(details_of(*mod));
    return list;
}

std::optional<ModDetails> get_mod_details_by_id(const std::string& mod_id) {
    const auto mod = get_mod(mod_id);
    return mod ? std::optional(details_of(mod->manifest)) : std::nullopt;
}

std::string get_mod_obstacle(const std::string& mod_id) {
    const std::lock_guard lock(context.mutex);
    const auto mod = find_mod(mod_id);
    if (!mod) return "";
    // Plans as if this mod alone were turned on. Its own error goes first; failing that, the first
    // error of another mod is told under that mod's name. An empty text means that nothing is in
    // the way, or that the mod isn't open.
    const auto errors = mods_of(mod->manifest.game).plan({mod_id}).errors;
    const auto own = std::ranges::find(errors, mod_id, &ModLoadError::mod_id);
    if (own != errors.end()) return describe(*own);
    return errors.empty() ? "" : find_mod(errors[0].mod_id)->manifest.name + ": " + describe(errors[0]);
}

bool has_mod_code(const std::string& mod_id) {
    const auto mod = get_mod(mod_id);
    return mod && (mod->manifest.native || has_console_code(mod->files));
}

std::vector<u8> get_mod_thumbnail(const std::string& mod_id) {
    // 8 MiB, handed to read_file as the limit. The PNG is tried first, and the DDS when that gives
    // nothing.
    constexpr u64 largest = 8 << 20;
    if (const auto mod = get_mod(mod_id))
        for (const char* name : {"thumb.png", "thumb.dds"})
            if (auto file = mod->files.read_file(name, largest)) return std::move(*file);
    return {};
}

// --- the mod list ----------------------------------------------------------------------------------------------------

bool is_mod_enabled(const std::string& mod_id) {
    const std::lock_guard lock(context.mutex);
    return context.list.enabled.contains(mod_id);
}

std::string get_needing_mod(const std::string& mod_id) {
    const std::lock_guard lock(context.mutex);
    const auto mod = find_mod(mod_id);
    if (!mod) return "";
    const ModSelection all = mods_of(mod->manifest.game);
    // The mod itself is skipped, as being turned on doesn't make it needed. The set is sorted, so
    // of several that need it the one with the lowest id is named.
    for (const std::string& id : context.list.enabled)
        if (id != mod_id && all.with_dependencies({id}).contains(mod_id)) return find_mod(id)->manifest.name;
    return "";
}

bool is_mod_auto_enabled(const std::string& mod_id) { return !get_needing_mod(mod_id).empty(); }

// Changes the list alone. What is loaded stays as it is until the next load_mods, and
// is_restart_needed tells the difference.
void enable_mod(const std::string& mod_id, bool enabled) {
    const std::lock_guard lock(context.mutex);
    if (enabled) context.list.enabled.insert(mod_id);
    else context.list.enabled.erase(mod_id);
    save_mod_list();
}

void set_mod_order_position(const std::string& mod_game_id, const std::string& mod_id, size_t position) {
    const std::lock_guard lock(context.mutex);
    std::vector<std::string> order;
    for (const ModManifest* mod : all_mods_of(mod_game_id))
        if (mod->id != mod_id) order.push_back(mod->id);
    const auto insert = [&](size_t place, const std::string& id) {
        // A position past the end means the end.
        order.insert(order.begin() + ptrdiff_t(std::min(place, order.size())), id);
    };
    insert(position, mod_id);
    std::vector<std::string>& kept = context.list.order[mod_game_id];
    // With A, X, B kept and X absent, moving B to 0 gives B, A; X then returns to its old place 1:
    // B, X, A. Going upwards puts each one in after those before it have shifted the rest.
    for (size_t place = 0; place < kept.size(); ++place) // mods that aren't there may come back
        if (!std::ranges::count(order, kept[place])) insert(place, kept[place]);
    kept = order;
    save_mod_list();
}

std::string get_latest_game_mode() {
    const std::lock_guard lock(context.mutex);
    return context.list.latest_game_mode;
}

void set_game_mode(const std::string& game_mode) {
    const std::lock_guard lock(context.mutex);
    // Used by is_restart_needed; load_mods gets its game mode as an argument instead.
    context.list.latest_game_mode = game_mode;
    save_mod_list();
}

// --- what the player can set for a mod -------------------------------------------------------------------------------

std::vector<mods::ModOption> get_mod_config_schema(const std::string& mod_id) {
    // Here and below the mutex is released once get_mod returns, and the shared pointer keeps the
    // manifest alive while it is used.
    const auto mod = get_mod(mod_id);
    return mod ? mod->manifest.options : std::vector<mods::ModOption>();
}

std::vector<bool> get_mod_config_relevance(const std::string& mod_id) {
    const auto mod = get_mod(mod_id);
    return mod ? mods::get_option_relevance(mod->manifest) : std::vector<bool>();
}

ConfigValue get_mod_config_value_by_id(const std::string& mod_id, const std::string& option_id) {
    const auto mod = get_mod(mod_id);
    // A mod that isn't open yields std::monostate, the first alternative of the variant.
    return mod ? mods::get_option(mod->manifest, option_id) : ConfigValue();
}

bool set_mod_config_value(const std::string& mod_id, const std::string& option_id, const ConfigValue& value) {
    const auto mod = get_mod(mod_id);
    return mod && mods::set_option(mod->manifest, option_id, value);
}

} // namespace trelix

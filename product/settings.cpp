/*
 * Keeps the player's settings in memory and in step with "settings.json", both by way of one
 * table. A row joins a name in the file to a getter, a setter and a list of choices, so reading,
 * checking and writing loop over the rows without knowing a setting by name. `load_settings` lays
 * the file's values over the defaults; `store_settings` swaps the settings in force and writes the
 * differences. The parsed document stays in memory between writes, so that entries the table
 * doesn't know survive. It belongs to the main thread, while the lock guards the settings in force
 * for all threads.
 */
#include "product/settings.hpp"

#include "libtrelix/disk.hpp"
#include "libtrelix/runtime.hpp"
#include "libtrelix/safe_files.hpp"
#include "platform/files.hpp"
#include "platform/json.hpp"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace kestrun {

using nlohmann::json;

// --- the table -------------------------------------------------------------------------------------------------------

// Each list stands in the order of its enumeration.
static constexpr Choice off_on[] = {{"false", "Off"}, {"true", "On"}};
static constexpr Choice window_modes[] = {
    {"Windowed", "Window"}, {"Borderless", "Full screen"}, {"Fullscreen", "Exclusive full screen"}};
static constexpr Choice resolutions[] = {
    {"Original", "As on the console"}, {"Original2x", "Twice the console's"}, {"Auto", "The screen's own"}};
// The place in this list is also the bit number in `supported_antialiasing`: "MSAA4X" is at 2, so
// the menus offer it when bit 2 is set.
static constexpr Choice samples[] = {
    {"None", "Off"}, {"MSAA2X", "2 samples"}, {"MSAA4X", "4 samples"}, {"MSAA8X", "8 samples"}};
static constexpr Choice presets[] = {{"PS2", "PS2"}, {"N64", "N64"}, {"Custom", "Custom"}};
static constexpr Choice actions[] = {{"None", "Nothing"},
                                     {"A", "A"},
                                     {"B", "B"},
                                     {"Z", "Z"},
                                     {"R", "R"},
                                     {"L", "L"},
                                     {"Start", "Start"},
                                     {"CUp", "C up"},
                                     {"CDown", "C down"},
                                     {"CLeft", "C left"},
                                     {"CRight", "C right"},
                                     {"DUp", "Pad up"},
                                     {"DDown", "Pad down"},
                                     {"DLeft", "Pad left"},
                                     {"DRight", "Pad right"},
                                     {"CameraReset", "Look ahead"},
                                     {"LookLeft", "Look left"},
                                     {"LookRight", "Look right"}};
static constexpr Choice right_sticks[] = {{"Camera", "Camera"}, {"CButtons", "C buttons"}, {"None", "Nothing"}};
static constexpr Choice game_menus[] = {{"AB", "A and B"}, {"AsPlay", "As in play"}};

/// The row of the field that `field` finds in settings.
template <class Field>
static constexpr Setting row(const char* name, const char* label, const char* help, std::span<const Choice> choices,
                             Field) {
    // Only the type of `Field` is used. The two lambdas make a fresh object of it instead of
    // capturing one, because a lambda with captures can't become the plain function pointers that
    // `Setting` holds. Its `auto&` parameter lets the same field lambda serve the constant
    // settings of the getter and the writable ones of the setter.
    return {name,
            label,
            help,
            choices,
            [](const Settings& settings) { return u32(Field()(settings)); },
            [](Settings& settings, u32 value) {
                // The field may be an enumeration or a bool, so the value is cast to whatever type
                // stands there. The range isn't checked: callers pass a place in `choices`.
                auto& place = Field()(settings);
                place = std::remove_reference_t<decltype(place)>(value);
            }};
}

// The button is a template parameter so that the field lambda can name it without a capture, which
// `row` couldn't take.
template <BindableButton button> static constexpr Setting button_row(const char* name, const char* label) {
    return row(
        name, label, "What the controller's button does in the game while the layout is Custom.", actions,
        [](auto& s) -> auto& { return s.controls.custom.actions[u32(button)]; });
}

// Replaces the default test in a copy of the row. Only the menus are meant to ask it: `read_value`
// doesn't, so the file may choose a value that isn't offered.
static constexpr Setting offered_if(bool (*is_offered)(u32 value), Setting setting) {
    setting.is_offered = is_offered;
    return setting;
}

static constexpr Setting display_rows[] = {
    row(
        "window_mode", "Window", "A window, or the whole screen. F11 switches, too.", window_modes,
        [](auto& s) -> auto& { return s.display.window_mode; }),
    row(
        "resolution", "Sharpness", "How finely the game is drawn. Finer pictures need a faster graphics card.",
        resolutions, [](auto& s) -> auto& { return s.display.resolution; }),
    offered_if(
        [](u32 value) { return (supported_antialiasing >> value & 1) != 0; },
        row(
            "antialiasing", "Smooth edges",
            "Takes the steps out of slanted edges. If the graphics driver can't do a value, the next lower one counts.",
            samples, [](auto& s) -> auto& { return s.display.antialiasing; })),
    row(
        "widescreen", "Widescreen", "Shows more of the world to the left and right.", off_on,
        [](auto& s) -> auto& { return s.display.widescreen; }),
    row(
        "crop_overscan", "Crop borders", "Cuts off the edge that old televisions hid.", off_on,
        [](auto& s) -> auto& { return s.display.crop_overscan; }),
    row(
        "integer_scale", "Whole pixels", "Enlarges the picture by whole numbers only.", off_on,
        [](auto& s) -> auto& { return s.display.integer_scale; }),
};

// Rows that share an object, such as "custom_controls/", have to stand together:
// `report_unknown_names` removes only neighbouring duplicates when it lists the allowed names.
static constexpr Setting controls_rows[] = {
    row(
        "controls", "Layout", "What the buttons of a game controller do: a layout like another console's, or your own.",
        presets, [](auto& s) -> auto& { return s.controls.preset; }),
    button_row<BindableButton::a>("custom_controls/a", "A"),
    button_row<BindableButton::b>("custom_controls/b", "B"),
    button_row<BindableButton::x>("custom_controls/x", "X"),
    button_row<BindableButton::y>("custom_controls/y", "Y"),
    button_row<BindableButton::lb>("custom_controls/lb", "Left shoulder"),
    button_row<BindableButton::rb>("custom_controls/rb", "Right shoulder"),
    button_row<BindableButton::lt>("custom_controls/lt", "Left trigger"),
    button_row<BindableButton::rt>("custom_controls/rt", "Right trigger"),
    button_row<BindableButton::start>("custom_controls/start", "Start"),
    button_row<BindableButton::l3>("custom_controls/l3", "Left stick pressed"),
    button_row<BindableButton::r3>("custom_controls/r3", "Right stick pressed"),
    button_row<BindableButton::dpad_up>("custom_controls/dpad_up", "Pad up"),
    button_row<BindableButton::dpad_down>("custom_controls/dpad_down", "Pad down"),
    button_row<BindableButton::dpad_left>("custom_controls/dpad_left", "Pad left"),
    button_row<BindableButton::dpad_right>("custom_controls/dpad_right", "Pad right"),
    row(
        "custom_controls/right_stick", "Right stick", "What the right stick moves while the layout is Custom.",
        right_sticks, [](auto& s) -> auto& { return s.controls.custom.right_stick; }),
    row(
        "custom_controls/game_menus", "Game menus",
        "Whether A and B are always A and B in the game's own menus while the layout is Custom.", game_menus,
        [](auto& s) -> auto& { return s.controls.custom.game_menus; }),
};

std::span<const Setting> display_table() { return display_rows; }
std::span<const Setting> controls_table() { return controls_rows; }

// Compares the address of the list, not its contents. A row is a switch only if it uses `off_on`
// itself; a copy with the same two choices would be written as strings.
bool Setting::is_switch() const { return choices.data() == off_on; }

template <class Function> static void for_each_setting(Function function) {
    for (const std::span<const Setting> table : {display_table(), controls_table()})
        for (const Setting& setting : table) function(setting);
}

// --- the file --------------------------------------------------------------------------------------------------------

std::filesystem::path settings_json_path() { return trelix::get_app_folder() / "settings.json"; }

/// An empty object when there is no file; nothing when there is one that can't be used.
static std::optional<json> read_file() {
    const auto text = platform::read_file(settings_json_path());
    // `errno` has to be looked at directly after the failed read. A missing file is the normal
    // first start and may be filled with defaults; any other failure may hide a file worth
    // keeping.
    if (!text && errno == ENOENT) return json::object();
    if (!text) return {};
    try {
        json settings = platform::parse_json(*text);
        // Valid JSON such as a bare list or number is refused too, since the later steps look up
        // members by name.
        if (settings.is_object()) return settings;
        std::fprintf(stderr, "[settings] ignoring settings.json: it isn't an object\n");
    } catch (const json::exception& error) {
        std::fprintf(stderr, "[settings] ignoring settings.json: %s\n", error.what());
    }
    return {};
}

// The leading slash makes the name a JSON pointer, in which a further slash goes one object
// deeper: "custom_controls/a" becomes "/custom_controls/a".
static json::json_pointer place_of(const Setting& setting) {
    return json::json_pointer('/' + std::string(setting.name));
}

// The one translation from a place to the file's form, used for writing as well as for comparing:
// 1 of a switch is true, 2 of "resolution" is "Auto".
static json value_of(const Setting& setting, u32 value) {
    return setting.is_switch() ? json(value != 0) : json(setting.choices[value].name);
}

/// What the file holds, the player's mistakes included; nothing while there is one that can't be used. Main thread.
static std::optional<json> file = json::object();

/// Puts the settings into the file that it lacks, and those that differ from what they were.
static void update_file(const Settings& before, const Settings& now) {
    const std::filesystem::path path = settings_json_path();
    if (!file) { // it may still hold the player's choices, for them to mend
        // If the unusable file can't be set aside, nothing is written and `file` stays empty, so
        // the next store tries again. Once it is aside, the new document lacks everything and all
        // settings are written.
        if (!trelix::set_aside(path)) return;
        file = json::object();
    }
    // Starts as null and turns into an object with the first assignment. Still null afterwards
    // means that there is nothing to write.
    json changes;
    for_each_setting([&](const Setting& setting) {
        // With `before` and `now` equal, as at start, only missing settings are added. A value
        // that can't be used counts as present, so it stays until the player changes that very
        // setting.
        if (!file->contains(place_of(setting)) || setting.get(before) != setting.get(now))
            changes[place_of(setting)] = value_of(setting, setting.get(now));
    });
    if (changes.is_null()) return;
    // Merges object by object: a change of "custom_controls/a" leaves "custom_controls/b" and
    // unknown members as they are.
    file->merge_patch(changes);
    trelix::write_soon(path, file->dump(4) + '\n');
}

// --- what the player got wrong ---------------------------------------------------------------------------------------

static std::string join(const std::vector<std::string>& names) {
    std::string all;
    for (const std::string& name : names) all += (all.empty() ? "" : ", ") + name;
    return all;
}

// Checks one level of the document and calls itself for the objects in it. With an empty prefix
// "custom_controls/a" shortens to "custom_controls"; with the prefix "custom_controls/" it
// shortens to "a".
static void report_unknown_names(const json& object, const std::string& prefix = "") {
    std::vector<std::string> names; // objects once for each of their members
    for_each_setting([&](const Setting& setting) {
        std::string_view name = setting.name;
        if (!name.starts_with(prefix)) return;
        name.remove_prefix(prefix.size());
        names.emplace_back(name.substr(0, name.find('/')));
    });
    names.erase(std::unique(names.begin(), names.end()), names.end());

    for (const auto& [name, value] : object.items()) {
        if (std::ranges::find(names, name) == names.end())
            std::fprintf(stderr, "[settings] there is no \"%s\", only %s\n", (prefix + name).c_str(),
                         join(names).c_str());
        else if (value.is_object()) report_unknown_names(value, prefix + name + '/');
    }
}

static void read_value(const Setting& setting, Settings& settings) {
    // Has to come before the look-up: `[]` on a document that isn't constant inserts a null for a
    // missing member, and `update_file` would then take the setting for present.
    if (!file->contains(place_of(setting))) return;
    const json& found = (*file)[place_of(setting)];
    std::vector<std::string> allowed;
    for (u32 value = 0; value < setting.choices.size(); ++value) {
        const json choice = value_of(setting, value);
        // Types have to match as well: a switch accepts true, but neither "true" nor 1. Without a
        // match the setting keeps its default.
        if (found == choice) return setting.set(settings, value);
        allowed.push_back(choice.dump());
    }
    std::fprintf(stderr, "[settings] \"%s\" can't be %s, only %s\n", setting.name, found.dump().c_str(),
                 join(allowed).c_str());
}

// --- the settings in force -------------------------------------------------------------------------------------------

static std::mutex settings_lock; // held to copy the settings, no longer
// Holds the defaults until `load_settings` has run.
static Settings current;

Settings get_settings() {
    const std::lock_guard lock(settings_lock);
    return current;
}

// Swaps under a single hold of the lock and returns the old settings, which `update_file` needs to
// find the differences.
static Settings replace_settings(const Settings& settings) {
    const std::lock_guard lock(settings_lock);
    return std::exchange(current, settings);
}

// The player's mistakes are reported before the missing settings are added. If the file can't be
// used, the defaults come into force and the file is left alone until the first store.
void load_settings() {
    Settings settings;
    file = read_file();
    if (file) {
        report_unknown_names(*file);
        for_each_setting([&](const Setting& setting) { read_value(setting, settings); });
        update_file(settings, settings);
    }
    replace_settings(settings);
}

// The swap is an argument of the write and so happens first: the new settings are in force even if
// the file can't be written.
void store_settings(const Settings& settings) { update_file(replace_settings(settings), settings); }

} // namespace kestrun

/// What the player can set, as one table: "settings.json", the menus and the table in docs/settings.md all follow it.
///
/// A new setting is a field of one of the records and a row in settings.cpp. Every setting is a choice between names,
/// and takes effect at once.
#pragma once

#include "product/controls.hpp"
#include "product/display.hpp"

#include <filesystem>
#include <span>

namespace kestrun {

struct Settings {
    DisplaySettings display;
    ControlsSettings controls;

    friend bool operator==(const Settings&, const Settings&) = default;
};

struct Choice {
    const char* name;  // in the file
    const char* label; // in the menus
};

/// A row of the table. The value of a setting is the place of its choice in `choices`, which stand in the menus' order.
struct Setting {
    const char* name; // in the file; "custom_controls/a" is the member "a" of the object "custom_controls"
    const char* label;
    const char* help; // what it does, as a sentence; rows that belong together share it
    std::span<const Choice> choices;
    u32 (*get)(const Settings& settings);
    void (*set)(Settings& settings, u32 value);
    bool (*is_offered)(u32 value) = [](u32) { return true; }; // in the menus

    /// Whether it is only on or off; the file has true and false for it.
    bool is_switch() const;
};

/// In the menus' order. What the records hold before anything was read are the defaults.
std::span<const Setting> display_table();
std::span<const Setting> controls_table();

std::filesystem::path settings_json_path();

/// At start: takes each value that the file has and reports those that can't be, then adds to the file what it lacks.
/// What the player got wrong stays there for him to mend.
void load_settings();

Settings get_settings(); // any thread

/// Main thread: keeps the settings, and writes those that have changed.
void store_settings(const Settings& settings);

} // namespace kestrun

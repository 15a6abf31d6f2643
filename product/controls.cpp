#include "product/controls.hpp"

#include "product/settings.hpp"

#include <mutex>
#include <nlohmann/json.hpp>

namespace kestrun {

using nlohmann::json;

// A name that isn't listed reads as the first.
NLOHMANN_JSON_SERIALIZE_ENUM(GameAction, {{GameAction::None, "None"},
                                          {GameAction::A, "A"},
                                          {GameAction::B, "B"},
                                          {GameAction::Z, "Z"},
                                          {GameAction::R, "R"},
                                          {GameAction::L, "L"},
                                          {GameAction::Start, "Start"},
                                          {GameAction::CUp, "CUp"},
                                          {GameAction::CDown, "CDown"},
                                          {GameAction::CLeft, "CLeft"},
                                          {GameAction::CRight, "CRight"},
                                          {GameAction::DUp, "DUp"},
                                          {GameAction::DDown, "DDown"},
                                          {GameAction::DLeft, "DLeft"},
                                          {GameAction::DRight, "DRight"},
                                          {GameAction::CameraReset, "CameraReset"},
                                          {GameAction::LookLeft, "LookLeft"},
                                          {GameAction::LookRight, "LookRight"}})
NLOHMANN_JSON_SERIALIZE_ENUM(RightStick, {{RightStick::Camera, "Camera"},
                                          {RightStick::CButtons, "CButtons"},
                                          {RightStick::None, "None"}})
NLOHMANN_JSON_SERIALIZE_ENUM(GameMenus, {{GameMenus::AB, "AB"}, {GameMenus::AsPlay, "AsPlay"}})
NLOHMANN_JSON_SERIALIZE_ENUM(ControlsPreset, {{ControlsPreset::PS2, "PS2"},
                                              {ControlsPreset::N64, "N64"},
                                              {ControlsPreset::Custom, "Custom"}})

static constexpr std::array<const char*, bindable_buttons> button_keys = {
    "a", "b", "x", "y", "lb", "rb", "lt", "rt", "start", "l3", "r3", "dpad_up", "dpad_down", "dpad_left", "dpad_right"};

static std::mutex controls_lock; // held to copy the settings, no longer
static ControlsSettings current;

ButtonLayout make_preset_controls(ControlsPreset preset) {
    using enum GameAction;
    if (preset == ControlsPreset::N64)
        return {{A, CDown, B, CLeft, L, R, Z, R, Start, None, None, DUp, DDown, DLeft, DRight},
                RightStick::CButtons,
                GameMenus::AsPlay};
    return {{B, CUp, A, CDown, Z, R, LookLeft, LookRight, Start, None, CameraReset, DUp, DDown, DLeft, DRight},
            RightStick::Camera,
            GameMenus::AB};
}

ButtonLayout resolve_controls_layout(const ControlsSettings& settings) {
    return settings.preset == ControlsPreset::Custom ? settings.custom : make_preset_controls(settings.preset);
}

static void store_settings(const ControlsSettings& settings) {
    const std::lock_guard lock(controls_lock);
    current = settings;
}

void load_controls_settings() {
    ControlsSettings loaded;
    const json file = read_settings_json();
    loaded.preset = file.value("controls", loaded.preset);
    if (const auto custom = file.find("custom_controls"); custom != file.end() && custom->is_object()) {
        const auto read = [&](const char* key, auto& value) { value = custom->value(key, value); };
        for (u32 button = 0; button < bindable_buttons; ++button)
            read(button_keys[button], loaded.custom.actions[button]);
        read("right_stick", loaded.custom.right_stick);
        read("game_menus", loaded.custom.game_menus);
    }
    store_settings(loaded);
}

ControlsSettings get_controls_settings() {
    const std::lock_guard lock(controls_lock);
    return current;
}

void set_controls_settings(const ControlsSettings& settings) {
    store_settings(settings);
    json custom = {{"right_stick", settings.custom.right_stick}, {"game_menus", settings.custom.game_menus}};
    for (u32 button = 0; button < bindable_buttons; ++button)
        custom[button_keys[button]] = settings.custom.actions[button];
    write_settings_section({{"controls", settings.preset}, {"custom_controls", custom}});
}

} // namespace kestrun

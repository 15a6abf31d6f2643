#include "product/controls.hpp"

#include "libtrelix/runtime.hpp"
#include "product/settings.hpp"
#include "tests/product/files.hpp"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

using namespace kestrun;
using nlohmann::json;

static ButtonLayout ps2_with(std::initializer_list<std::pair<BindableButton, GameAction>> changes,
                             RightStick right_stick = RightStick::Camera, GameMenus game_menus = GameMenus::AB) {
    ButtonLayout layout = make_preset_controls(ControlsPreset::PS2);
    for (const auto& [button, action] : changes) layout.actions[u32(button)] = action;
    layout.right_stick = right_stick;
    layout.game_menus = game_menus;
    return layout;
}

TEST(Controls, ReadsSettings) {
    trelix::set_app_folder(std::filesystem::current_path());
    const ButtonLayout ps2 = make_preset_controls(ControlsPreset::PS2);
    const struct {
        const char* text;
        ControlsSettings settings;
    } cases[] = {
        {R"({})", {ControlsPreset::PS2, ps2}},
        {R"({"controls": "N64"})", {ControlsPreset::N64, ps2}},
        {R"({"controls": "custom"})", {ControlsPreset::PS2, ps2}},
        {R"({"controls": 2})", {ControlsPreset::PS2, ps2}},
        {R"({"controls": "Custom", "custom_controls": {"a": "Z"}})",
         {ControlsPreset::Custom, ps2_with({{BindableButton::a, GameAction::Z}})}},
        {R"({"custom_controls": {"lb": "Jump", "dpad_right": "LookRight", "right_stick": "None", "game_menus": "AsPlay"}})",
         {ControlsPreset::PS2,
          ps2_with({{BindableButton::lb, GameAction::None}, {BindableButton::dpad_right, GameAction::LookRight}},
                   RightStick::None, GameMenus::AsPlay)}},
        {R"({"custom_controls": {"right_stick": "none", "game_menus": 1, "x": null}})",
         {ControlsPreset::PS2, ps2_with({{BindableButton::x, GameAction::None}})}},
        {R"({"controls": "Custom", "custom_controls": "N64"})", {ControlsPreset::Custom, ps2}},
    };
    for (const auto& [text, settings] : cases) {
        SCOPED_TRACE(text);
        write_text_file("settings.json", text);
        load_controls_settings();
        EXPECT_EQ(get_controls_settings(), settings);
    }
}

TEST(Controls, WritesTheWholeCustomLayoutWithAnyPreset) {
    trelix::set_app_folder(std::filesystem::current_path());
    write_text_file("settings.json", R"({"window_mode": "Sideways"})");
    const ControlsSettings settings{ControlsPreset::N64, make_preset_controls(ControlsPreset::N64)};
    set_controls_settings(settings);
    EXPECT_EQ(read_settings_json(), json::parse(R"({
        "window_mode": "Sideways",
        "controls": "N64",
        "custom_controls": {
            "a": "A", "b": "CDown", "x": "B", "y": "CLeft", "lb": "L", "rb": "R", "lt": "Z", "rt": "R",
            "start": "Start", "l3": "None", "r3": "None",
            "dpad_up": "DUp", "dpad_down": "DDown", "dpad_left": "DLeft", "dpad_right": "DRight",
            "right_stick": "CButtons", "game_menus": "AsPlay"
        }
    })"));

    const std::string written = read_text_file("settings.json");
    set_controls_settings({});
    write_text_file("settings.json", written);
    load_controls_settings();
    EXPECT_EQ(get_controls_settings(), settings);
}

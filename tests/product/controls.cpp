/*
 * Chooses a preset with one changed button in its custom layout, saves it and loads it from
 * settings.json as the next start would.
 */
#include "product/controls.hpp"

#include "libtrelix/disk.hpp"
#include "libtrelix/runtime.hpp"
#include "product/settings.hpp"
#include "tests/product/files.hpp"

#include <gtest/gtest.h>

using namespace kestrun;

TEST(Controls, AreThereAgainAtTheNextStart) {
    trelix::set_app_folder(std::filesystem::current_path());
    load_settings();
    ControlsSettings settings{ControlsPreset::N64, make_preset_controls(ControlsPreset::N64)};
    settings.custom.actions[u32(BindableButton::l3)] = GameAction::LookRight;
    set_controls_settings(settings);
    EXPECT_EQ(get_controls_settings(), settings);

    // The file may be read only once the writer is done. The defaults then replace the settings in
    // memory and on disk, so that what comes back can only stem from the kept text.
    trelix::finish_writing();
    const std::string written = read_text_file("settings.json");
    set_controls_settings({});
    trelix::finish_writing();
    write_text_file("settings.json", written);
    load_settings();
    EXPECT_EQ(get_controls_settings(), settings);
    // The changed button belongs to the custom layout, so the preset resolves without it.
    EXPECT_EQ(resolve_controls_layout(settings), make_preset_controls(ControlsPreset::N64));
}

/*
 * Chooses the controller's layout from a preset or the player's own, and reads and stores that
 * choice as a part of the settings.
 */
#include "product/controls.hpp"

#include "product/settings.hpp"

namespace kestrun {

ButtonLayout make_preset_controls(ControlsPreset preset) {
    using enum GameAction;
    // The actions go by BindableButton's order: here x gives B, and both rb and rt give R.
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

ControlsSettings get_controls_settings() { return get_settings().controls; }

void set_controls_settings(const ControlsSettings& controls) {
    // Starts from the current settings so that storing them keeps the other parts.
    Settings all = get_settings();
    all.controls = controls;
    store_settings(all);
}

} // namespace kestrun

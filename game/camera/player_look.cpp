/*
 * Turns buttons, or the camera's own flags, into a turning speed that builds up and dies down in
 * `camera.look_turn`. In each call a direction and a step are chosen first, then added to the
 * speed, unless the hook for the right stick has taken over. A lock stops all this and sets the
 * speed to zero. Apart from that, a short ring of presses, filled by `keep_presses`, shows whether
 * the camera is to go behind the character.
 */
#include "game/camera/player_look.hpp"

#include "game/hooks.hpp"
#include "game/player/training.hpp"
#include "game/stage/options.hpp"
#include "game/stage/stages.hpp"
#include "game/system/pad_input.hpp"
#include "game/upward_calls.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"

#include <cmath>
#include <utility>

namespace game {
namespace {

constexpr u16 look_buttons = pad_c_left | pad_c_right;

/// Which buttons turn the view to the right, and to the left.
struct Buttons {
    u16 right = pad_c_left, left = pad_c_right;
};
// The option is looked up by the character's number, so each player has his own setting.
Buttons buttons_of(const Character& him) {
    constexpr u8 buttons_swapped = 2;
    Buttons buttons;
    if (options->control_options[him.number] & buttons_swapped) std::swap(buttons.right, buttons.left);
    return buttons;
}

struct Turn {
    bool right = false, left = false;
    float step;
};

/// Who runs towards the camera, or away from a wall that hides him, has it turn by itself.
Turn wanted_turn(const Camera& camera, const Character& him, const Buttons& buttons) {
    // One and two degrees, in radians.
    constexpr float slow = 0.017453f, fast = 0.034907f;
    Turn turn{.step = him.runs ? fast : slow};
    const LookConstants& constants = *look_constants;
    // The first flag that is set decides, and the buttons are read only when none of the three is.
    // Even a camera that tolerates a wall but doesn't turn ignores them.
    if (camera.flags.has(Camera::heads_right)) {
        turn.right = true;
    } else if (camera.flags.has(Camera::heads_left)) {
        turn.left = true;
    } else if (camera.flags.has(Camera::tolerates_walls)) {
        if (!(std::abs(camera.relative_yaw) > constants.far_from_behind)) return turn;
        // Counts only frames in which he is far from behind, and starts again at 0 when a wall is
        // newly tolerated. With `most_frames` at 30, counts 0 to 29 turn the camera.
        const s16 frames = frames_past_wall[u32(camera.view)]++;
        if (!(frames < constants.most_frames)) return turn;
        turn.step = fast;
        (camera.relative_yaw > 0 ? turn.right : turn.left) = true;
    } else {
        const u16 held = input_held[u32(camera.view)];
        turn.right = held & buttons.right;
        turn.left = held & buttons.left;
    }
    return turn;
}

void turn_by_buttons(const Camera& camera, const Turn& turn) {
    const LookConstants& constants = *look_constants;
    const float speed = std::abs(camera.look_turn);
    // Right lowers the speed, left raises it. The limit is compared before the step is added, so
    // the speed may end up to one step above it. At the limit, or with no turn wanted, nothing is
    // added and it runs down until it is below `slowest`.
    if (turn.right && speed < constants.fastest_right) {
        camera.look_turn -= turn.step;
        camera.flags |= Camera::player_looks | Camera::keeps_side;
    } else if (turn.left && speed < constants.fastest_left) {
        camera.look_turn += turn.step;
        camera.flags |= Camera::player_looks | Camera::keeps_side;
    } else if (speed < constants.slowest) {
        camera.look_turn = 0.0f;
        camera.flags.clear(Camera::player_looks);
    }
    // Comes after the step, so that a turn which has just begun is judged by its new speed and not
    // by the zero it started from.
    if (camera.flags.has(Camera::tolerates_walls) && (std::abs(camera.relative_yaw) < constants.near_behind ||
                                                      std::abs(camera.look_turn) < constants.slowest_past_wall)) {
        camera.look_turn = 0.0f;
        camera.flags.clear(Camera::tolerates_walls | Camera::player_looks);
    }
    // Taken off in every frame, also while a button is held: the real gain is the step less the
    // slowdown.
    if (camera.look_turn > 0) camera.look_turn -= constants.slowdown_left.value();
    else if (camera.look_turn < 0) camera.look_turn += constants.slowdown_right.value();
}

bool wants_camera_behind(const Camera& camera) {
    const RecentPresses& recent = recent_presses[u32(camera.view)];
    s32 presses = 0;
    // Counts ring entries, so both buttons pressed in one frame are one press, while a left and a
    // right press in different frames make two.
    for (s32 i = 0; i < s32(recent.buttons.count); ++i) presses += (recent.buttons[i] & look_buttons) != 0;
    return hooks.take_camera_reset_press(u32(camera.view)) || presses >= 2;
}

/// On the training map somebody waits for the player to look round.
void count_training(const Camera& camera, const Buttons& buttons) {
    if (current_map != training_map) return;
    // These stand for the stored counters, not for copies. Each goes up while its button is held,
    // and letting go of both sets both to zero.
    const auto left = trained_frames[0], right = trained_frames[1];
    const u16 held = input_held[u32(camera.view)];
    if (held & buttons.right) ++right;
    else if (held & buttons.left) ++left;
    else left = right = 0;
    if (left > look_constants->training_frames) event_trigger_in_training(looked_left);
    else if (right > look_constants->training_frames) event_trigger_in_training(looked_right);
}

} // namespace

void keep_presses(const Camera& camera) {
    const u32 view = u32(camera.view);
    const RecentPresses& recent = recent_presses[view];
    // Moves on before writing, so the oldest of the five entries is replaced: after index 4 comes
    // 0.
    latest_press[view] = s16((latest_press[view] + 1) % s32(recent.buttons.count));
    recent.buttons[latest_press[view]] = input_pressed[view];
}

void camera_look_input(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    if (camera.locked) {
        camera.flags.clear(Camera::player_looks);
        camera.look_turn = 0.0f;
        return;
    }
    const Buttons buttons = buttons_of(him);
    const Turn turn = wanted_turn(camera, him, buttons);
    // The second argument is true when the player has swapped his buttons.
    if (!hooks.apply_right_stick_look(pointer_to(camera), buttons.left == pad_c_left, turn.step))
        turn_by_buttons(camera, turn);
    if (wants_camera_behind(camera) && him.state != PlayerState::moves) camera.flags |= Camera::goes_behind;
    count_training(camera, buttons);
}

extern const std::span<const RoutineEntry> player_look_routines{routines<camera_look_input>};

} // namespace game

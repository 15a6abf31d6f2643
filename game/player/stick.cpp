/*
 * Turns a player's raw pad input into his stick record: the push, its length now and one update
 * before, and how long stick and buttons have rested. It also gives his three button functions
 * their buttons from the options, and clears the stored pushes that come before walking.
 */
#include "game/player/stick.hpp"

#include "game/math/trigonometry.hpp"
#include "game/stage/options.hpp"
#include "game/system/pad_input.hpp"
#include "game/world/character_kinds.hpp"

#include <algorithm>
#include <cstdlib>

namespace game {

void stick_record_reset(Ptr<Character> player) {
    const Stick& stick = stick_of(*player);
    stick.x = stick.y = stick.length = stick.old_length = 0.0f;
    stick.frames_at_rest = stick.frames_without_buttons = 0;
}

void stick_record_update(Ptr<Character> at) {
    const Character& player = *at;
    const auto number = u32(player.number);
    const PadInput& pad = pad_input[number];
    const Stick& stick = sticks[number];

    constexpr u8 aims_up_by_up = 1;
    // Pushes below 6 count as the middle: 5 gives exactly 0, 6 stays 6. The test of the length
    // against 0 further down relies on that.
    const auto without_middle = [](s8 push) { return std::abs(push) < 6 ? 0.0f : float(push); };
    const bool turned =
        (options->control_options[s32(number)] & aims_up_by_up) && player.flags.has(Character::wants_to_aim);
    stick.x = without_middle(pad.stick_x);
    stick.y = turned ? without_middle(pad.stick_y) : -without_middle(pad.stick_y);
    constexpr u8 slow_kinds[]{45, CharacterKind::humming_opponent, CharacterKind::burning_opponent};
    if (std::ranges::find(slow_kinds, player.kind.value()) != std::end(slow_kinds)) {
        stick.x *= slow_kinds_push.value();
        stick.y *= slow_kinds_push.value();
    }
    // Has to come before the new length is written, or both would be this frame's.
    stick.old_length = stick.length;
    stick.length = sqrt_f32(stick.x * stick.x + stick.y * stick.y);
    stick.frames_at_rest = stick.length == 0 ? stick.frames_at_rest + 1 : 0;

    const ButtonAssignment& buttons = button_assignments[number];
    // The three functions share out A, B and C-down in every set, so the player's choice doesn't
    // alter which buttons end his rest.
    const u16 watched = buttons.action | buttons.reload | buttons.third | pad_start | pad_z | pad_l | pad_r | pad_c_up |
                        pad_c_left | pad_c_right;
    const bool pressed = pad.held.has(watched) || pad.pressed.has(watched);
    stick.frames_without_buttons = pressed ? 0 : stick.frames_without_buttons + 1;
}

ButtonSet button_set(u8 control_options) {
    constexpr ButtonSet sets[]{
        {pad_a, pad_b, pad_c_down}, {pad_a, pad_c_down, pad_b}, {pad_b, pad_a, pad_c_down}, {pad_b, pad_c_down, pad_a}};
    // The upper two bits choose, so the index stays within 0 to 3: 0x80 gives 2, with B for action
    // and A for reloading.
    return sets[control_options >> 6];
}

void player_button_assignment_set(s32 player) {
    const ButtonSet set = button_set(options->control_options[player]);
    const ButtonAssignment& buttons = button_assignments[u32(player)];
    buttons.action = set.action;
    buttons.reload = set.reload;
    buttons.third = set.third;
}

void forget_pushes(const Character& player) {
    last_pushes[u32(player.number)] = pushes_before[u32(player.number)] = 0.0f;
}

extern const std::span<const RoutineEntry> stick_routines{
    routines<stick_record_reset, stick_record_update, player_button_assignment_set>};

} // namespace game

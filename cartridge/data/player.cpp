/// How players walk, stand and turn.
#include "cartridge/figures/motions.hpp"
#include "cartridge/image.hpp"

#include "game/player/action_button.hpp"
#include "game/player/aiming.hpp"
#include "game/player/approaches.hpp"
#include "game/player/blows.hpp"
#include "game/player/control.hpp"
#include "game/player/gait.hpp"
#include "game/player/moving.hpp"
#include "game/player/player_update.hpp"
#include "game/player/reloading.hpp"
#include "game/player/standing.hpp"
#include "game/player/states.hpp"
#include "game/player/stick.hpp"
#include "game/player/walls.hpp"

#include <numbers>

namespace cartridge {

using namespace game;

namespace {

constexpr double pi = std::numbers::pi;

using enum Motion::Number;

// --- animations ------------------------------------------------------------------------------------------------------

void put(const auto& values, s16 animation) {
    // The length comes from the array's own count, so the whole table is overwritten. An exception
    // for a single entry has to be written after this call.
    for (u32 i = 0; i < values.count; ++i) values[i] = animation;
}

void stances() {
    // Both tables of a row get the same motion, so a stance looks alike whether it is looked up by
    // weapon or by kind.
    const auto put_row = [](const StanceAnimations& row, Motion::Number motion) {
        put(row.by_weapon, motion);
        put(row.by_kind, motion);
    };
    put_row(*standing, stand);
    put_row(*rising, stand);
    put_row(*crouching, crouch_briefly);
    put_row(*going_down, crouch_briefly);

    put(turns_from_right_wall, back_to_wall);
    put(turns_from_left_wall, back_to_wall);
    put(standing_at_wall, stand_at_wall);
    put(crouching_at_wall, stand_at_wall);
    put(going_down_at_wall, back_to_wall);
    put(rising_at_wall, back_to_wall);
    // Rows 0 and 1 are the upright aims, and the rows from 2 on are the crouched ones.
    for (u32 i = 0; i < leaning_aims.count; ++i)
        put(leaning_aims[i].by_shot_class, i < 2 ? aim_past_wall : aim_past_wall_crouched);
}

/// All begin with the left foot, so the next step finds the right one.
void first_steps() {
    // Every call places a new block of six. Entries 0, 2 and 4 take the crouched motion, and 1, 3
    // and 5 the upright one.
    const auto steps = [](Motion::Number crouched, Motion::Number upright) {
        const Ptr<FirstSteps> steps = place<FirstSteps>();
        for (s32 i = 0; i < 6; ++i) steps->animations[i] = i % 2 == 0 ? crouched : upright;
        return steps;
    };
    const Ptr<FirstSteps> walk = steps(first_step_crouched, first_step_walking),
                          run = steps(first_step_crouched, first_step_running);
    // At a wall both arguments are the same, so crouching makes no difference to the first step
    // there.
    const Ptr<FirstSteps> left = steps(along_wall_left, along_wall_left),
                          right = steps(along_wall_right, along_wall_right);
    // The gaits hold pointers to the four shared blocks, so a change in one block shows in every
    // gait that uses it. At a wall, gaits 0 to 4 step to the left and those from 5 on to the
    // right.
    for (u32 gait = 0; gait < slow_starts.count; ++gait) {
        slow_starts[gait] = walk;
        quick_starts[gait] = run;
        starts_at_wall[gait] = gait < 5 ? left : right;
    }
}

// --- turns -----------------------------------------------------------------------------------------------------------

void turning() {
    constexpr double about = 2, in_a_frame = 0.1400708;
    const HeadingConstants& heading = *heading_constants;
    // Left is positive and right negative throughout. The bounds lie one whole turn apart, so a
    // heading of 3.5 has its equal within them at 3.5 - 2 * pi = -2.78.
    heading.farthest_left = pi;
    heading.farthest_right = -pi;
    heading.whole_left = heading.whole_right = heading_offset->whole_turn = 2 * pi;
    heading.about_left = about;
    heading.about_right = -about;
    // A half turn holds pi / 0.1400708 = 22.4 of these steps, so at this rate it needs 23 frames.
    heading.fastest_left = heading.step_right = in_a_frame;
    heading.fastest_right = -in_a_frame;

    const GaitConstants& gait = *gait_constants;
    gait.quick_push = gait.quick_push_on_stairs = 33;
    // However far he turns, the first step is the one for straight on: none turns by itself.
    gait.left_bound_0 = 4, gait.right_bound_0 = -4;
}

void moving() {
    const MovingConstants& moving = *moving_constants;
    moving.reloading_push = 0.5;
    moving.wall_end = 40;
    moving.sharp_turn = 2;
    moving.slowest_breath_walking = 1;
    moving.breath_step_walking = 0.005;
    moving.slowest_breath_running = 0.2;
    moving.breath_step_running = 0.01;
    slow_kinds_push = 0.7;
}

// --- control and view ------------------------------------------------------------------------------------------------

void control() {
    const ControlConstants& control = *control_constants;
    control.sway_when_up = control.sway_when_down = 0.25;
    control.sway = 2;
    control.slightly_down = 0.05;
    control.off_wall_left = pi / 4;
    control.off_wall_right = -pi / 4;
    // The 1.0 matters: 1 / 9 would be a division of whole numbers and give 0.
    control.settling_share = 1.0 / 9;
    control.lean_from_left = control.lean_from_right = pi;
}

void view() {
    const PlayerUpdateConstants& view = *player_update_constants;
    // This is half a degree to each side, in radians like the other angles here.
    view.half_angle = pi / 360;
    view.half_height = 120;
    view.near = 600; // beyond the place of the eye, or she would change before it with each run
    view.far = 1000;
    view.below_head = 20;
    view.whole_turn = 2 * pi;
    view.above_head = 28;
    view.lowest_box = 108;
    // The lock itself, set in locking_on(), reaches 1200 and so ends 200 short of this range. For
    // opponents both places say 4000. Whoever changes one of them should look at the other.
    view.lock_range = 1400;
    view.lock_range_of_opponents = 4000;
    frames_until_return = 90;
}

void states() {
    // The position in this list is the number of the state: standing is 0, player_is_shot 4 and
    // character_light_toggle 26. A handler put in between shifts the numbers of all behind it.
    const Callback<void(Ptr<Character>)> by_number[]{
        callback<standing_state_handler>,
        callback<moving_state_handler>,
        callback<aim_raise_state_handler>,
        callback<aiming_state_handler>,
        callback<player_is_shot>,
        callback<recovery_state_handler>,
        callback<reload_step>,
        callback<passage_state_handler>,
        callback<character_state_idle_noop>,
        callback<player_uses_thing>,
        callback<character_state_wall_slide>,
        callback<player_comes_in>,
        callback<player_aim_track_target>,
        callback<character_state_wall_turn_end>,
        callback<character_state_approach_exit>,
        callback<character_state_turn_about>,
        callback<player_ends_reaction>,
        callback<player_picks_up>,
        callback<character_state_melee_strike>,
        callback<player_is_struck>,
        callback<character_state_throw>,
        callback<character_state_drop_down>,
        callback<player_death_step>,
        callback<character_state_approach_passage>,
        callback<player_strikes_from_behind>,
        callback<player_mans_gun>,
        callback<character_light_toggle>,
    };
    // The loop below reads as many handlers as the table has states, so a shorter list would be
    // read past its end. The check finds a missing or surplus handler, but not two that have
    // changed places.
    static_assert(std::size(by_number) == player_states.count);
    for (u32 i = 0; i < player_states.count; ++i) player_states[i] = by_number[i];
}

} // namespace

// The steps write to separate tables and none reads what another has written, so their order is
// free. Each run places new blocks for the first steps, so one run is enough.
void player_data() {
    stances();
    first_steps();
    turning();
    moving();
    control();
    view();
    states();
}

} // namespace cartridge

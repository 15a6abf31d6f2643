/// Figures and cameras of scenes, and the way that a player goes by himself.
#include "cartridge/image.hpp"
#include "cartridge/stage_blocks.hpp"

#include "game/characters/stances.hpp"
#include "game/characters/wall_beside.hpp"
#include "game/scenes/acting.hpp"
#include "game/scenes/player_orders.hpp"
#include "game/scenes/scene_camera.hpp"
#include "game/scenes/special_actions.hpp"
#include "game/scenes/views.hpp"

#include <numbers>

namespace cartridge {

using namespace game;

static constexpr double pi = std::numbers::pi, whole_turn = 2 * pi;

// The range is exactly as wide as the step, so one step brings back an angle that has left it by
// less than a whole turn: 3.5 less 2 pi is about -2.78.
static void put_half_turn(const AngleBounds& bounds) {
    bounds.highest = pi;
    bounds.taken_off = bounds.added = whole_turn;
    bounds.lowest = -pi;
}

static void put_figures() {
    enum : s16 { walk_right = 3, walk_left = 4, run_right = 5, run_left = 6, stairs_right = 7, stairs_left = 8 };
    // Each call places a new pair, and what the table below holds is a pointer to it, not a copy
    // of its two numbers.
    const auto steps = [](s16 left_first, s16 right_first) {
        const Ptr<StepPair> pair = place<StepPair>();
        pair->left_first = left_first;
        pair->right_first = right_first;
        return pair;
    };
    const Ptr<StepPair> walk = steps(walk_right, walk_left);
    // The loop points the whole table at one pair, and entries 1 and 2 are then pointed elsewhere,
    // so it has to come before them. The remaining entries go on sharing that pair: a change made
    // to it through one of them shows in the others.
    for (u32 i = 0; i < scene_walks.count; ++i) scene_walks[i] = walk;
    scene_walks[1] = steps(run_right, run_left);
    scene_walks[2] = steps(stairs_right, stairs_left);

    // Who steps fast goes 11 units in a frame: with less he might run round the curve's beginning for ever.
    path_constants->reach_of_curve = 132;
    path_constants->end_of_curve = 1;
    path_constants->reach_of_end = 100;

    placed_heading->whole_turn = whole_turn;
    const ActingConstants& acting = *acting_constants;
    acting.whole_turn = acting.added = acting.greatest_heading = acting.taken_off = whole_turn;
    acting.sway_when_up = acting.sway_when_down = 1;
    acting.slightly_down = 0.1;
    acting.sway = 2;
    acting.sway_aside = 10;
}

static void put_cameras() {
    half_turn_to_camera = scene_camera_constants->half_turn = pi;
    scene_camera_constants->target_shift = scene_camera_constants->second_target_shift = 1;
    above_cradle = 100;
    effect_images_of_scenes->start = effects_block;
    // The end is the first offset past the block. The first shared block in stages.cpp is given
    // the same start and room, so the two have to agree.
    effect_images_of_scenes->end = effects_block + shared_block_room;
}

static void put_orders() {
    const PlayerOrderConstants& orders = *player_order_constants;
    orders.lean_frame = orders.return_frame = 2;
    orders.lean_left = orders.lean_right = orders.return_left = orders.return_right = pi;
    orders.whole_turn = whole_turn;
    orders.first_progress = 1;
    put_half_turn(*orders.first_turn);
    put_half_turn(*orders.turn);
    orders.aside_left = orders.aside_right = pi / 4;
    orders.aside_taken_off = orders.aside_added = whole_turn;
    // A 45th of a turn is 8 degrees, about 0.14 radians, and it is the same to either side.
    orders.first_step_left = orders.first_step_right = whole_turn / 45;
    orders.least_progress = 0.5;
    orders.passed_left = orders.passed_right = pi / 2;
    orders.straight_left = orders.straight_right = 0.05;
    orders.whole_turn_within = 20;
    // Turning and posing get equal values, but each has its own record, so one can be tuned
    // without the other.
    for (const TurnConstants* turn : {&*orders.turning, &*orders.posing}) {
        constexpr double as_before = 999, degree = pi / 180;
        // 999 lies far outside the range from -pi to pi that the bounds get below, so it cannot be
        // confused with a heading inside them.
        turn->as_before = as_before;
        // One unit is a degree held in radians, so 90 units come to pi / 2.
        turn->unit = degree;
        put_half_turn(*turn->bounds);
        turn->frames = 8;
    }

    put_half_turn(*wall_bearing_bounds);
    orders.right_wall_added = orders.left_wall_taken_off = orders.left_wall_bearing = pi;
    orders.left_wall_added = whole_turn;
    orders.right_wall_frames = orders.left_wall_frames = 15;
}

void scenes_data() {
    put_figures();
    put_cameras();
    put_orders();
}

} // namespace cartridge

/// What the sample's figures can do.
#pragma once

#include "cartridge/figures/score.hpp"

#include <span>

namespace cartridge {

/// The numbers by which the game's tables name them; all other animations are copies.
struct Motion {
    enum Number : int {
        stand = 1,
        crouch,
        walk_right_first,
        walk_left_first,
        run_right_first,
        run_left_first,
        stairs_right_first,
        stairs_left_first,
        raise_weapon,
        hold_weapon,
        lower_weapon,
        fire,
        reload,
        flinch,
        fall_and_lie,
        get_up,
        strike,
        strike_with_pole,
        reach_out,
        throw_something,
        climb_over_edge,
        back_to_wall,
        through_door,
        look_about,
        drop,
        turn_left,
        turn_right,
        hand_gun_shot,
        repeater_shot,
        scatter_gun_shot,
        step_right,
        step_left,
        count = step_left
    };
};

/// How far a step of so many frames leads.
inline constexpr int walk_frames = 16, run_frames = 10;
inline constexpr float walk_stride = 3.13f * walk_frames, run_stride = 11.0f * run_frames;

/// In the order of their numbers, from 1 on.
const std::vector<Score>& motions();

/// Which of them an animation of the game is a copy of.
int motion_of(int animation);

} // namespace cartridge

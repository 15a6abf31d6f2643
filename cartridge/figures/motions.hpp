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
        count = step_left,
        // The same as others, but over sooner: what comes next waits for their end.
        stand_briefly,
        crouch_briefly,
        aim_briefly,
        // With the weapon up while she crouches.
        raise_weapon_crouched,
        lower_weapon_crouched,
        aim_briefly_crouched,
        hand_gun_shot_crouched,
        repeater_shot_crouched,
        scatter_gun_shot_crouched,
        out_of_cover_right,
        out_of_cover_left,
        into_cover_right,
        into_cover_left,
        crawl_through,
        crouched_walk_right_first,
        crouched_walk_left_first,
        // Out of a stand, with the left foot.
        first_step_walking,
        first_step_running,
        first_step_crouched,
        // Past the end of a wall, and back behind it: with a turn about.
        lean_out_right,
        lean_out_left,
        lean_back_right,
        lean_back_left,
        aim_past_wall,
        aim_past_wall_crouched,
        stand_at_wall,
        along_wall_right,
        along_wall_left,
        // The end of who takes more than one blow to fall.
        sink_to_knee,
        kneel,
        fall_from_knee,
        fall_aside, // for good
        roll,
        // With a weapon that is too large to be held before the chest. It doesn't kick.
        raise_beside_body,
        raise_beside_body_crouched,
        fire_beside_body,
        fire_beside_body_crouched,
        // With bent knees, which nobody sees: so the head is before the ground of portraits, and not above it.
        portrait,
        portrait_looking_about,
        last = portrait_looking_about
    };
};

/// How far a step of so many frames leads.
inline constexpr int walk_frames = 16, run_frames = 10;
inline constexpr float walk_stride = 3.13f * walk_frames, run_stride = 11.0f * run_frames;

/// Frames of the reloading: the left hand takes the old magazine out, and puts a full one in.
inline constexpr int magazine_out_frame = 12, magazine_in_frame = 29;

/// In the order of their numbers, from 1 on.
const std::vector<Score>& motions();

/// Which of them an animation of the game is a copy of.
int motion_of(int animation);

} // namespace cartridge

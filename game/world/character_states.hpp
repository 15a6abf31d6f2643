/// What a character is doing, as `character->state` has it. Players and enemies count differently, and so do opponents.
#pragma once

#include "guest/types.hpp"

namespace game {

struct PlayerState {
    enum Number : s16 {
        stands = 0,
        moves = 1,
        raises_weapon = 2,
        aims = 3,
        is_shot = 4,
        lies = 5, // or staggers
        reloads = 6,
        goes_through_door = 7,
        does_nothing = 8,
        uses_thing = 9,
        turns_back_to_wall = 10,
        comes_in = 11,
        leans_out = 12,
        leans_back = 13,
        leaves_by_tool = 14,
        turns_about = 15,
        ends_reaction = 16,
        picks_up = 17, // or heals
        strikes = 18,
        is_struck = 19,
        throws = 20,
        drops_from_ledge = 21,
        is_dead = 22,
        crawls_through = 23,
        strikes_from_behind = 24,
        mans_gun = 25, // and isn't seen
        switches_lamp = 26,
    };
};

struct EnemyState {
    enum Number : s16 {
        stands = 0,
        is_hit = 1,
        dies = 2,
        aims = 3,
        fires = 4,
        waits_between_bursts = 5,
        goes = 6,
        is_at_ease = 7,
        falls_over_edge = 8,
        plays_script = 9,
        is_killed_by_blast = 10,
        is_struck = 11,
        pursues = 12,
        pursues_along_walls = 13,
        looks_about = 14,
        strikes = 15,
        goes_to_point = 17,
        turns_to_target = 18, // and then aims
        recovers = 19,
        is_stuck = 20,    // and turns away
        is_hindered = 21, // by somebody in the way
        guards = 22,
        turns_to_goal = 23,
        waits_behind_cover = 24,
        takes_cover = 25,
        aims_from_cover = 26,
        returns_to_cover = 27,
        reloads = 28,
        patrols = 29,
        steps_aside = 30,
        turns_back = 31, // to the player, after that step
        uses_tool = 32,
        ends_turn = 33,
        throws_charge = 34,
        starts_down_ledge = 35,
        starts_down_ledge_too = 36,
        is_killed_from_behind = 37,
        comes_down_ledge = 38,
        kneels_and_fires = 39,
        mans_gun = 40, // turrets fire while he does
        gets_up = 41,
        fires_at_route = 42,
        waits_for_scripts = 43,
        leaves_wall = 44,
        turns_to_goal_too = 45,
    };
};

} // namespace game

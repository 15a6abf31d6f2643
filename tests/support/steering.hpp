/// Leads the player by hand: the stick counts as the camera looks.
#pragma once

#include "game/camera/camera.hpp"
#include "game/world/character.hpp"
#include "tests/support/stage_play.hpp"

#include <cmath>

inline bool stands_at(float x, float z) {
    const game::Vector& here = *StagePlay::player().position;
    return std::hypot(x - here.x, z - here.z) < 40;
}

/// How the first player's stick has to be pushed so that he goes to a place on the floor plan, and stays there.
inline HeldPad push_toward(float x, float z) {
    if (stands_at(x, z)) return {};
    const game::Camera& camera = *game::cameras[0];
    const game::Vector &eye = *camera.position, &target = *camera.target, &here = *StagePlay::player().position;
    const float ahead_x = target.x - eye.x, ahead_z = target.z - eye.z, way_x = x - here.x, way_z = z - here.z;
    const float lengths = std::hypot(ahead_x, ahead_z) * std::hypot(way_x, way_z);
    const auto push = [&](float share) { return s8(80 * share / lengths); };
    return {.stick_x = push(way_z * ahead_x - way_x * ahead_z), .stick_y = push(way_x * ahead_x + way_z * ahead_z)};
}

/// Whether he comes there, on a straight way, within so many steps.
inline bool goes_to(StagePlay& play, float x, float z, u32 steps = 15 * 30) {
    for (; steps > 0 && game::player_records[0]; --steps) {
        if (stands_at(x, z)) return true;
        play.step(1, push_toward(x, z));
    }
    return false;
}

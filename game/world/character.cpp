/*
 * Sets up changes that are carried out in later frames, by storing requests and steps in the
 * character's record.
 */
#include "game/world/character.hpp"

namespace game {

void request_animation(const Character& character, s16 animation) {
    character.requested_animation = character.requested_upper_animation = animation;
}

void timed_turn_start(const Character& character, float angle, u8 frames) {
    character.turn_frames = frames;
    // An angle of 1.5 over 30 frames gives 0.05; 0 frames give no step instead of a division by
    // zero.
    character.turn_step = frames ? angle / float(frames) : 0;
}

void aim_return_start(const Character& character, double steps) {
    character.aim_pitch_return = float(-(character.aim_pitch / steps));
    character.aim_yaw_return = float(-(character.aim_yaw / steps));
}

} // namespace game

/*
 * Turns the place of a machine into volume and pan for its sound channel, as heard from the camera
 * of a scene. The distance lowers the volume, and pan_at maps the bearing to a side.
 */
#include "game/props/machine_sounds.hpp"

#include "game/graphics/frame.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/sound/requests.hpp"

#include <algorithm>

namespace game {

Hearing heard_from(Point listener, float looks_to, Point source) {
    // With x before z, heading 0 looks along +z, and a source towards +x is then a positive
    // quarter turn away.
    const float heading = atan2_f32(source.x - listener.x, source.z - listener.z);
    return {distance_between(listener, source), wrapped_angle(heading - looks_to)};
}

Hearing heard_in_scene(Point source) {
    const Point eye = event_eye[0], target = event_target[0];
    return heard_from(eye, atan2_f32(target.x - eye.x, target.z - eye.z), source);
}

s32 pan_at(float bearing, const PanCurve& curve) {
    const auto along = [&](const PanCurve::Piece& piece, double angle) {
        return std::clamp(s32(piece.addend + angle * piece.factor / piece.divisor), 0, 127);
    };
    if (bearing > curve.behind_on_left) return along(*curve.left, bearing);
    if (bearing < curve.behind_on_right) return along(*curve.right, bearing);
    return along(*curve.ahead, -bearing);
}

void engine_sound_place(u16 channel, Point machine, s32 loudest, const EngineSound& sound) {
    constexpr s32 middle = 64;
    const Hearing heard = heard_in_scene(machine);
    const double volume = sound.at_listener - sound.loss * (heard.distance * loudest);
    // `loudest` must not be negative, since clamp needs its bounds in order.
    sound_channel_set_volume(channel, u16(std::clamp(volume, 0.0, double(loudest))));
    s32 pan = pan_at(heard.bearing, *sound.pan);
    // Draws the pan towards the middle: at half of `near`, a pan of 104 becomes 84.
    if (heard.distance < sound.near) pan = s32(heard.distance * float(pan - middle) / float(sound.near) + middle);
    sound_channel_set_pan(channel, pan);
}

} // namespace game

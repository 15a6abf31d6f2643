/// How the engines of machines are heard: quieter with the distance, and from their side.
#pragma once

#include "game/math/vector.hpp"

namespace game {
using namespace guest;

/// From a bearing to a pan, in three pieces: addend + bearing * factor / divisor.
union PanCurve {
    union Piece {
        u8 bytes[24];
        Field<0x00, double> factor;
        Field<0x08, double> divisor;
        Field<0x10, double> addend;
    };
    u8 bytes[112];
    Field<0x00, double> behind_on_left; // from this bearing on
    Inner<0x08, Piece> left;
    Field<0x28, double> behind_on_right;
    Inner<0x30, Piece> right;
    Inner<0x50, Piece> ahead; // whose factor is taken off
};
static_assert(fits(&PanCurve::behind_on_left, &PanCurve::left, &PanCurve::behind_on_right, &PanCurve::right,
                   &PanCurve::ahead));

/// Where a sound is, seen from who hears it. Positive bearings are on his left.
struct Hearing {
    float distance, bearing;
};
Hearing heard_from(Point listener, float looks_to, Point source);
/// From the camera of a scene.
Hearing heard_in_scene(Point source);

s32 pan_at(float bearing, const PanCurve& curve);

/// Of a machine whose sound goes on and on.
union EngineSound {
    u8 bytes[136];
    Field<0x00, double> loss; // with each unit of distance, of the loudest volume
    Field<0x08, double> at_listener;
    Inner<0x10, PanCurve> pan;
    Field<0x80, double> near; // from there on it comes from all sides
};
static_assert(fits(&EngineSound::loss, &EngineSound::at_listener, &EngineSound::pan, &EngineSound::near));
/// Sets volume and pan of a channel to those of a place in a scene.
void engine_sound_place(u16 channel, Point machine, s32 loudest, const EngineSound& sound);

} // namespace game

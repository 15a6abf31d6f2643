/// Tracks: numbers that change from key to key along a curve. The loader starts them, and once a frame each is asked
/// for its value.
#pragma once

#include "game/world/character.hpp"

namespace game {

/// A key that isn't packed. Machines and scenes make rows of them in memory.
union PlainKey {
    u8 bytes[16];
    Field<0x0, float> frame;
    Field<0x4, float> value;
    Field<0x8, float> slope_before;
    Field<0xC, float> slope_after;
};
static_assert(fits(&PlainKey::frame, &PlainKey::value, &PlainKey::slope_before, &PlainKey::slope_after));

/// Both leave the key count to the caller.
void anim_track_start(Ptr<u32> keys, Ptr<AnimationTrack> track);
GUEST_ROUTINE(0x80057F50, anim_track_start);
void anim_track_start_with_values(Ptr<PlainKey> keys, Ptr<AnimationTrack> track);
GUEST_ROUTINE(0x80057F7C, anim_track_start_with_values);

/// The value at a time. Time only goes forward, and a call passes one key at most, whose value it returns.
float anim_track_advance(float frame, Ptr<AnimationTrack> track, bool has_plain_keys);
GUEST_ROUTINE(0x80057FB4, anim_track_advance);
/// Passes all keys up to a time at once.
void track_skip_to(const AnimationTrack& track, float frame);

/// Reads a packed key: it becomes the one ahead.
void anim_track_decode_key(Ptr<u32> key, Ptr<AnimationTrack> track);
GUEST_ROUTINE(0x80058274, anim_track_decode_key);

/// A smooth curve along three points: it begins between the first two and ends between the last two.
float anim_curve_eval(float share, float from, float control, float to);
GUEST_ROUTINE(0x80058200, anim_curve_eval);

union TrackConstants {
    u8 bytes[48];
    // Of the curve between two keys.
    Field<0x00, double> square_factor;
    Field<0x08, double> one;
    Field<0x10, double> slope_factor;
    // Of the curve along three points.
    Field<0x18, double> half;
    Field<0x20, double> whole;
    Field<0x28, double> key_scale; // what a packed key's magnitude counts; finer scales are its powers
};
static_assert(fits(&TrackConstants::square_factor, &TrackConstants::one, &TrackConstants::slope_factor,
                   &TrackConstants::half, &TrackConstants::whole, &TrackConstants::key_scale));
inline constexpr Global<0x80117010, TrackConstants> track_constants;

/// The value of a packed key's first word.
float track_key_value(u32 key);

/// What three tracks say together that begin with this one.
inline Point track_point(Ptr<float> values, s32 track) { return {values[track], values[track + 1], values[track + 2]}; }

} // namespace game

/*
 * Evaluates animation tracks by keeping two keys of each, the one behind and the one ahead, and
 * drawing a cubic curve between them. Starting a track puts its first key ahead; each time that
 * key is reached, it moves behind and the next is read, either unpacked from a bit-packed word or
 * copied from a plain row. The track itself holds all the state, so keys are read strictly forward
 * and going back means starting again. The caller must set key_count, on which every stop at the
 * last key depends.
 */
#include "game/characters/animation_tracks.hpp"

#include "game/characters/animation_data.hpp"

#include <bit>

namespace game {
namespace {

// `key` is the number of the key ahead, counted from 1. next_key must be set before the first
// decoding, which moves it on.
void start(const AnimationTrack& track, u32 keys) {
    track.key = 1;
    track.direction = track.previous_direction = 0;
    track.next_key = Ptr<u32>(keys);
}

void set_key_ahead(const AnimationTrack& track, Ptr<PlainKey> key) {
    track.time_ahead = key->frame;
    track.value_ahead = key->value;
    track.slope_ahead = key->slope_before;
    track.slope_after_ahead = key->slope_after;
}

/// Notes on which side of the key ahead the time lies.
void look_ahead(const AnimationTrack& track, float frame) {
    const float left = track.time_ahead - frame;
    track.previous_direction = track.direction.value();
    track.direction = s16((left > 0) - (left < 0));
}

// Has to run before the next key is read, which overwrites the fields of the key ahead.
void leave_key_behind(const AnimationTrack& track) {
    track.time_behind = track.time_ahead.value();
    track.value_behind = track.value_ahead.value();
    track.slope_into_behind = track.slope_ahead.value();
    track.slope_behind = track.slope_after_ahead.value();
}

// Slopes count per frame, so they are multiplied by the stretch's length: 0.5 over 4 frames weighs
// as 2. The keys must lie at different times, because the length is a divisor.
float between_keys(const AnimationTrack& track, float frame) {
    const TrackConstants& constants = *track_constants;
    const float length = track.time_ahead - track.time_behind;
    const float s = (frame - track.time_behind) / length, s2 = s * s, s3 = s * s2;
    const float twice_s3 = 2 * s3, squares = float(constants.square_factor * s2);
    const double from_behind = constants.one + double(twice_s3 - squares);
    const float from_ahead = squares - twice_s3;
    const double slope_behind = double(s3) - 2 * double(s2) + double(s);
    const float slope_ahead = s3 - s2;
    return float(from_behind * track.value_behind + double(from_ahead * track.value_ahead) +
                 constants.slope_factor * length *
                     (slope_behind * track.slope_behind + double(slope_ahead * track.slope_ahead)));
}

} // namespace

void anim_track_start(Ptr<u32> keys, Ptr<AnimationTrack> track) {
    start(*track, keys.address);
    anim_track_decode_key(keys, track);
}

// For plain keys next_key stays at the row's beginning, and keys are found by index.
void anim_track_start_with_values(Ptr<PlainKey> keys, Ptr<AnimationTrack> track) {
    start(*track, keys.address);
    set_key_ahead(*track, keys);
}

float anim_track_advance(float frame, Ptr<AnimationTrack> at, bool has_plain_keys) {
    const AnimationTrack& track = *at;
    look_ahead(track, frame);
    if (track.direction > 0) {
        // After the last key, or with a single one, its value holds.
        if (track.key_count == 1 || track.key_count < track.key) return track.value_ahead;
        if (track.key <= 1) return track.key == 0 ? track.value_behind : track.value_ahead;
        return between_keys(track, frame);
    }

    const float value = track.value_ahead;
    if (track.key_count <= track.key) {
        // One more than the count marks the track as finished.
        track.key = u8(track.key_count + 1);
        return value;
    }
    leave_key_behind(track);
    // Counting from 1 makes `key` the index of the following plain key: with key 1 ahead, index 1
    // is the second. So it is raised only afterwards.
    if (has_plain_keys) set_key_ahead(track, track.next_key.as<PlainKey>() + track.key);
    else anim_track_decode_key(track.next_key, at);
    ++track.key;
    return value;
}

// For packed keys only. With keys at 1, 2 and 10, frame 2 passes two of them and leaves 2 behind
// and 10 ahead. The last key always stays ahead.
void track_skip_to(const AnimationTrack& track, float frame) {
    while (frame >= track.time_ahead) {
        look_ahead(track, frame);
        if (track.key >= track.key_count) return;
        ++track.key;
        leave_key_behind(track);
        anim_track_decode_key(track.next_key, pointer_to(track));
    }
}

float track_key_value(u32 key) {
    const double scale = track_constants->key_scale;
    double value = double(key & TrackKey::magnitude_mask) * scale;
    // Magnitude 1234 with scale 2 goes from 123.4 over 12.34 to 1.234.
    for (u32 power = key >> TrackKey::scale_shift & TrackKey::scale_mask; power > 0; --power)
        value = double(float(value)) * scale;
    // Subtracting from zero keeps a zero magnitude from becoming negative zero.
    return key & TrackKey::is_negative ? 0.0f - float(value) : float(value);
}

void anim_track_decode_key(Ptr<u32> key, Ptr<AnimationTrack> track) {
    // For example 0x40054064 is a flat key at frame 5 with scale 1 and magnitude 100, so its value
    // is 1.0.
    const u32 head = key[0];
    track->time_ahead = float(head >> TrackKey::frame_shift & TrackKey::frame_mask);
    track->value_ahead = track_key_value(head);

    const auto slope = [key](s32 word) { return std::bit_cast<float>(key[word].value()); };
    u16 words = 2;
    if (head & TrackKey::has_two_slopes) {
        words = 3;
        track->slope_ahead = slope(1);
        track->slope_after_ahead = slope(2);
    } else if (head & TrackKey::is_flat) {
        words = 1;
        track->slope_ahead = track->slope_after_ahead = 0.0f;
    } else {
        track->slope_ahead = track->slope_after_ahead = slope(1);
    }
    track->key_words = words;
    // Counts on from next_key and not from `key`, so both must be the same address when this is
    // called.
    track->next_key = track->next_key + words;
}

// The weights add up to 1. At share 0.5 they are 0.125, 0.75 and 0.125, so the points 0, 8, 0 give
// 6.
float anim_curve_eval(float share, float from, float control, float to) {
    const double half = track_constants->half;
    const float rest = float(track_constants->whole - share);
    const float from_part = float(half * rest * rest);
    const float control_part = float(double(share * rest) + half);
    const float to_part = float(half * share * share);
    return from_part * from + control_part * control + to_part * to;
}

extern const std::span<const RoutineEntry> animation_track_routines{
    routines<anim_track_start, anim_track_start_with_values, anim_track_advance, anim_track_decode_key,
             anim_curve_eval>};

} // namespace game

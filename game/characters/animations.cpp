/*
 * Loads animations from the cartridge, starts their tracks and turns the tracks' values into pose
 * points. Each character has separate lower and upper halves in memory, so his legs and his arms
 * can play different animations. A load fetches and checks the file, takes over length and events,
 * starts the tracks and, if asked, bends their beginning to the present pose. After that a step
 * per frame advances the tracks, fits the limbs to the figure's layout, and makes points relative
 * to the hip. Tracks point into the loaded half, so whatever replaces its contents must start them
 * again or put the same animation back.
 */
#include "game/characters/animations.hpp"

#include "game/characters/animation_tracks.hpp"
#include "game/characters/limb_layouts.hpp"
#include "game/math/matrix.hpp"
#include "game/player/gait.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/system/cartridge_faults.hpp"
#include "game/system/cartridge_reads.hpp"

#include <bit>
#include <cmath>
#include <numbers>

namespace game {
namespace {

// These bytes hold just the table of where each track's keys begin, from which the extent of
// everything else is worked out.
constexpr u32 header_size = 120; // what is read before the rest

// In words, the first one included. It must test the bits in the same order as
// anim_track_decode_key, or the check and the playing would step through the keys differently.
u32 key_length(u32 key) { return key & TrackKey::has_two_slopes ? 3 : key & TrackKey::is_flat ? 1 : 2; }

/// One half of what a character has loaded. The upper one leaves out the lower tracks' keys, so that its own are nearer
/// to the beginning than the file says.
class Half {
public:
    // Only a view of the character's memory. Every method but `read` relies on a header that is
    // already there.
    Half(Ptr<AnimationFile> r, bool upper) : record(r), is_upper(upper) {}

    Ptr<u32> keys(u32 track) const {
        // With waist keys at 300 and upper keys at 2000 in the file, the upper half's own begin at
        // 304, so 1696 bytes are left out and a track at 2100 is found at 404.
        const u32 left_out = track < Track::upper_half ? 0 : record->keys[Track::upper_half] - own_keys();
        return Ptr<u32>(record.address + record->keys[s32(track)] - left_out);
    }
    u8 key_count(u32 track) const { return record->key_counts[s32(track)]; }

    /// False when the file is damaged; what was there before is then lost.
    bool read(CartridgeOffset file, u32 file_size) const {
        const Ptr<u8> to = record.as<u8>();
        if (file_size < sizeof(AnimationFile)) return false;
        rom_read_chunked(file, to, header_size);
        const u32 upper_keys = record->keys[Track::upper_half], waist_keys = record->keys[Track::waist_turns];
        // These bounds come before anything is computed from the two places: later differences
        // can't go below zero, and both lie behind the header.
        if (upper_keys < sizeof(AnimationFile) || upper_keys > file_size || waist_keys < sizeof(AnimationFile) ||
            waist_keys > upper_keys)
            return false;
        // The first part is read as one piece. For the upper half it ends where the waist's keys
        // begin, for the lower one where the upper half's do.
        const u32 first = is_upper ? waist_keys : upper_keys;
        const u32 end = is_upper ? own_keys() + file_size - upper_keys : upper_keys;
        // Has to come before the next reads, which would otherwise write beyond this half's room.
        if (end > largest_animation_half) return false;
        rom_read_chunked(file + header_size, to + header_size, first - header_size);
        if (is_upper) rom_read_chunked(file + upper_keys, to + s32(own_keys()), file_size - upper_keys);

        // Every track that this half plays is walked through once here, so that later decoding can
        // follow the keys without testing addresses.
        for (u32 track = 0; track < Track::count; ++track)
            if (has(track) && !is_whole(track, end)) return false;
        return true;
    }

private:
    /// Where the upper half's own keys begin, behind those of the hip.
    u32 own_keys() const { return header_size + ((record->keys[Track::waist_turns] - header_size + 7) & ~7u); }

    bool has(u32 track) const {
        // The upper half plays the hip's place too. The hip's turns lie in its memory as well, but
        // it doesn't use them, so they aren't checked.
        return is_upper ? track >= Track::upper_half || (track >= Track::hip && track < Track::waist_turns)
                        : track < Track::upper_half;
    }

    bool is_whole(u32 track, u32 end) const {
        u32 key = keys(track).address;
        const u32 start = record.address + header_size, last = record.address + end;
        if (key % 4 != 0) return false;
        const u32 count = key_count(track);
        for (u32 i = 0; i < count; ++i) {
            // The first word must be inside before it is read, since it tells how many more words
            // must be inside.
            if (key < start || key + 4 > last) return false;
            const u32 words = key_length(*Ptr<u32>(key));
            if (key + 4 * words > last) return false;
            constexpr float steepest = 1e6f; // also false for what isn't a number
            for (u32 slope = 1; slope < words; ++slope) {
                // Nobody reads the one before the first key, nor the one after the last.
                const bool is_read = (i > 0 && slope == 1) || (i + 1 < count && slope + 1 == words);
                // In a key of three words the slope before is word 1 and the one after is word 2.
                // In a key of two words, word 1 is both, and so is tested unless the key is the
                // only one.
                if (is_read && !(std::abs(*Ptr<float>(key + 4 * slope)) < steepest)) return false;
            }
            key += 4 * words;
        }
        return true;
    }

    Ptr<AnimationFile> record;
    bool is_upper;
};

Half lower_half(const Character& character) { return {loaded_animations[character.index].lower, false}; }
Half upper_half(const Character& character) { return {loaded_animations[character.index].upper, true}; }

/// Reads an animation over the one that is there, which stays when the new one is damaged.
bool load(const Character& character, bool upper, s16 animation) {
    const Ptr<LoadedAnimation> loaded = loaded_animations + character.index;
    // Must agree with the places that lower_half and upper_half give: the upper half lies directly
    // behind the lower one's room.
    const u32 place = loaded.address + (upper ? largest_animation_half : 0);
    const Half half = upper ? upper_half(character) : lower_half(character);
    std::array<u8, largest_animation_half> old;
    // Kept because reading writes straight over the half, and damage shows only afterwards.
    read_bytes(old, place);

    const Ptr<u32> offset = animation_offsets + (animation - 1);
    // Numbers begin at 1 and the table at 0: animation 1 lies between the entries 0 and 1. The
    // entry after an animation's own is its end.
    const u32 start = offset[0], end = offset[1];
    if (start < end && end <= animation_files_size && half.read(animation_files + start, end - start)) return true;
    write_bytes(place, old);
    return false;
}

/// Null when there is no such animation, or nothing sound is known of it.
Ptr<AnimationInfo> animation_info(s16 animation) {
    if (animation < 1 || animation > s32(animation_count)) return null;
    // Takes the segment number off the address and leaves the offset in the common data.
    const u32 place = animation_infos[animation - 1] & 0xFFFFFF;
    if (place % 4 != 0 || place + sizeof(AnimationInfo) > common_data_size) return null;
    const Ptr<AnimationInfo> info(common_models + place);
    // The events behind the information must fit as well, because take_events reads as many as the
    // count says.
    return place + sizeof(AnimationInfo) + info->event_count * sizeof(StoredEvent) <= common_data_size ? info : null;
}

/// The information about a requested animation, once it is in memory. Null when that can't be.
Ptr<AnimationInfo> fetch(const Character& character, bool upper, s16 animation, s16 loaded) {
    const Ptr<AnimationInfo> info = animation_info(animation);
    // Nothing is read from the cartridge when the number is the one already loaded.
    if (info && (animation == loaded || load(character, upper, animation))) return info;
    report_cartridge_fault("animation %d is damaged and isn't played", animation);
    return null;
}

/// Takes over the events of one half, and returns their number.
u8 take_events(Ptr<AnimationInfo> info, bool upper, Ptr<AnimationEvent> events) {
    constexpr u8 most = 3;
    constexpr u16 first_upper_kind = 8;
    u8 count = 0;
    const Ptr<StoredEvent> stored = (info + 1).as<StoredEvent>();
    for (s32 i = 0; i < info->event_count && count < most; ++i) {
        // The list mixes both halves: of the kinds 1, 9, 2 the lower half takes 1 and 2, and the
        // upper one 9. Whatever exceeds three for a half is dropped.
        if ((stored[i].kind >= first_upper_kind) != upper) continue;
        events[count].kind = s16(stored[i].kind);
        events[count].frame = stored[i].frame.value();
        events[count].parameter = stored[i].parameter.value();
        ++count;
    }
    return count;
}

void start_track(const AnimationTrack& track, const Half& half, u32 number, float frame) {
    // The count comes first, since anim_track_start doesn't set it and track_skip_to needs it to
    // stop at the last key.
    track.key_count = half.key_count(number);
    anim_track_start(half.keys(number), pointer_to(track));
    track_skip_to(track, frame);
}

// --- blending --------------------------------------------------------------------------------------------------------

/// Hands out pose points of the world one after the other, in the frame that the current matrix holds.
class Points {
public:
    explicit Points(Ptr<Vector> first) : next(first) {}

    /// Whether the track belongs to a point, and has got its value.
    bool lead(const AnimationTrack& track, TrackBlend blend) {
        if (blend < TrackBlend::from_point_x || blend > TrackBlend::from_point_z) return false;
        // A new point is taken only at an x track; y and z use the same one. So tracks must be
        // visited in ascending order, and the matrix must be set up before.
        if (blend == TrackBlend::from_point_x) point = matrix_local_point(*next++);
        track.value_behind = blend == TrackBlend::from_point_x   ? point.x
                             : blend == TrackBlend::from_point_y ? point.y
                                                                 : point.z;
        return true;
    }
    // Passes over a pose point that no track begins from, so that the following ones still match
    // their tracks.
    void leave_out() { ++next; }

private:
    Ptr<Vector> next;
    Point point{};
};

/// Where the figure looked before it went sideways or backwards, from where it goes.
float gait_heading(u8 gait) {
    constexpr float eighth = std::numbers::pi_v<float> / 4;
    // Gaits 1 to 4 give 45 to 180 degrees to one side, 6 to 9 the same to the other, and the rest
    // zero. Gait 2 is a quarter turn, gait 7 a quarter turn the other way.
    return gait >= 1 && gait <= 4 ? float(gait) * eighth : gait >= 6 && gait <= 9 ? -float(gait - 5) * eighth : 0.0f;
}

void blend_heading(const Character& character, const AnimationTrack& track, s32 number) {
    if (character.slot && character.slot->role == player_role) {
        // The old value was relative to the direction he faced while turning, so the gait's angle
        // is taken off to continue from the same direction.
        if (character.phase == MovePhase::walks && character.old_phase == MovePhase::turns) {
            track.value_behind = character.track_values[number] - gait_heading(character.gait);
            return;
        }
        if (character.phase == MovePhase::walks && character.old_phase == MovePhase::steps) {
            // After a step the value comes from old_track_values and is moved by half a turn, to
            // the side that the sign of `turn` gives.
            constexpr float half_turn = std::numbers::pi_v<float>;
            track.value_behind = character.old_track_values[number] - (character.turn > 0 ? half_turn : -half_turn);
            return;
        }
        // The value behind stays what the animation's own key says, so nothing is blended here.
        if (character.phase == MovePhase::starts) return;
    } else if (character.flags.has(Character::skips_blend)) {
        // The flag serves once: the track that finds it keeps its own value and clears it.
        return character.flags.clear(Character::skips_blend);
    }
    track.value_behind = character.track_values[number].value();
}

// Replaces the value of the key behind by the pose he has now, so that the curve leads from there
// to the next key. It must follow start_track, which would overwrite these values, and come before
// track_values change.
void blend_lower(const Character& character) {
    matrix_start();
    matrix_move(*character.position);
    matrix_rotate_y(character.heading);
    matrix_rotate_x(character.angles->x);
    Points points(character.old_pose_points);
    for (s32 k = 0; k < Track::upper_half; ++k) {
        const AnimationTrack& track = character.tracks[k];
        const TrackBlend blend = track_blends[u32(k)];
        if (points.lead(track, blend)) continue;
        if (blend == TrackBlend::from_value) track.value_behind = character.track_values[k].value();
        else if (blend == TrackBlend::from_heading) blend_heading(character, track, k);
    }
}

void blend_upper(const Character& character) {
    matrix_start();
    matrix_move(*character.position);
    // The hip's place for the upper half is taken in a frame turned by the aim yaw, without the
    // heading.
    matrix_rotate_y(character.aim_yaw);
    Points root(character.old_upper_root);
    for (s32 k = Track::hip; k < Track::waist_turns; ++k) {
        const AnimationTrack& track = character.upper_root_tracks[k - Track::hip];
        if (!root.lead(track, track_blends[u32(k)]) && track_blends[u32(k)] == TrackBlend::from_value)
            track.value_behind = character.track_values[k].value();
    }

    // A fresh matrix drops that turn: the remaining points are only moved to his position.
    matrix_start();
    matrix_move(*character.position);
    // The upper half's pose points begin at index 4, as skeleton_track_values_upper stores them.
    Points points(pointer_to(character.old_pose_points[4]));
    for (s32 k = Track::upper_half; k < Track::count; ++k) {
        const AnimationTrack& track = character.tracks[k];
        const TrackBlend blend = track_blends[u32(k)];
        if (points.lead(track, blend)) continue;
        if (blend == TrackBlend::from_value) track.value_behind = character.track_values[k].value();
        else if (blend == TrackBlend::leaves_out_point) points.leave_out();
    }
}

// --- values ----------------------------------------------------------------------------------------------------------

void set_value(const Character& character, s32 track, float value) {
    // Both sets get the curve's value. Later changes, such as the scaled heights in
    // skeleton_anim_load_lower, touch only the first, so the second still has what the animation
    // said.
    character.track_values[track] = value;
    character.old_track_values[track] = value;
}

void advance(const Character& character, s32 from, s32 to, float frame) {
    // Each call may pass a key, so a track must be advanced just once for a frame.
    for (s32 k = from; k < to; ++k)
        set_value(character, k, anim_track_advance(frame, pointer_to(character.tracks[k]), false));
}

Point difference(Point a, Point b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }

void make_points(Ptr<Vector> points, Ptr<float> values, Point root, std::initializer_list<u8> tracks) {
    for (const u8 track : tracks) *points++ = difference(track_point(values, track), root);
}

// These are the x tracks of each end: 12 + 6 = 18 for the left foot, 27 for the right one, and 48
// and 57 for the hands.
constexpr u8 left_foot = Track::left_leg + Track::end, right_foot = Track::right_leg + Track::end;
constexpr u8 left_hand = Track::left_arm + Track::end, right_hand = Track::right_arm + Track::end;

} // namespace

// --- starting an animation -------------------------------------------------------------------------------------------

void skeleton_anim_load_lower(Ptr<Character> at) {
    const Character& character = *at;
    character.flags.clear(Character::ended);
    // fetch trusts `animation` to name what lies in this half. It isn't set here, not even after a
    // successful load, so whoever requests an animation must also take over its number.
    const Ptr<AnimationInfo> info = fetch(character, false, character.requested_animation, character.animation);
    if (!info) {
        // The request is withdrawn, and the animation that was there goes on with its tracks and
        // frame as they were.
        character.requested_animation = character.animation.value();
        return;
    }
    character.frame = 2.0f;
    character.speed = 1.0f;
    character.last_frame = float(info->last_frame);
    character.animation_mode = u8(info->limb_layout);
    character.event_count = take_events(info, false, character.events);

    const Half half = lower_half(character);
    for (u32 k = 0; k < Track::upper_half; ++k) start_track(character.tracks[s32(k)], half, k, character.frame);
    // Only now do the tracks have a key behind whose value can be replaced.
    if (character.flags.has(Character::blends_from_pose)) blend_lower(character);

    const AnimationStartConstants& constants = *animation_start_constants;
    // Frame 2 less speed 1 is 1. The hip is set to its place there, so that the first step
    // measures its way within this animation and not from where the last one ended. This must
    // follow blend_lower, which still needs the old values.
    const float before = character.frame - character.speed;
    advance(character, Track::hip, Track::waist_turns, before >= constants.first_frame ? before : 1.0f);
    // Only a figure of layout 1 or 2 playing an animation made for another layout has its heights
    // changed. These are the y tracks 4 and 10.
    if (const u8 layout = character.limb_layout; layout != character.animation_mode && (layout == 1 || layout == 2))
        for (const s32 height : {Track::hip + 1, Track::waist + 1})
            character.track_values[height] *= layout == 1 ? constants.layout_1_height : constants.layout_2_height;
}

void skeleton_anim_load_upper(Ptr<Character> at) {
    const Character& character = *at;
    character.flags.clear(Character::upper_ended);
    const Ptr<AnimationInfo> info =
        fetch(character, true, character.requested_upper_animation, character.upper_animation);
    if (!info) {
        character.requested_upper_animation = character.upper_animation.value();
        return;
    }
    character.upper_frame = 2.0f;
    character.upper_speed = 1.0f;
    character.upper_last_frame = float(info->last_frame);
    character.upper_animation_mode = u8(info->limb_layout);
    character.upper_event_count = take_events(info, true, character.upper_events);

    const Half half = upper_half(character);
    const float frame = character.upper_frame;
    // The upper half has its own copies of the hip's tracks, because the lower half may be playing
    // another animation with the hip elsewhere.
    for (u32 k = Track::hip; k < Track::waist_turns; ++k)
        start_track(character.upper_root_tracks[s32(k - Track::hip)], half, k, frame);
    for (u32 k = Track::upper_half; k < Track::count; ++k) start_track(character.tracks[s32(k)], half, k, frame);
    if (character.flags.has(Character::blends_from_pose)) blend_upper(character);
}

// No animation has the number 0, so passing it as the loaded one forces a read. Tracks and frame
// are left alone: the same keys return to the same addresses, and playing goes on.
void skeleton_anim_reload_lower(Ptr<Character> character) { fetch(*character, false, character->animation, 0); }
void skeleton_anim_reload_upper(Ptr<Character> character) { fetch(*character, true, character->upper_animation, 0); }

void character_records_refresh() {
    for (u32 i = 0; i < characters.count; ++i) {
        const Character& character = characters[i];
        if (character.role == Character::free) continue;
        // Zero means that nothing is loaded in that half, so there is nothing to bring back.
        if (character.animation != 0) skeleton_anim_reload_lower(pointer_to(character));
        if (character.upper_animation != 0) skeleton_anim_reload_upper(pointer_to(character));
    }
}

// --- moving the tracks -----------------------------------------------------------------------------------------------

void lower_half_step(const Character& character, bool carries) {
    // Both places must be noted before `advance` overwrites them; the difference is how far the
    // animation carried the hip in this frame.
    const Point old = track_point(character.track_values, Track::hip);
    const Point old_too = track_point(character.old_track_values, Track::hip);
    advance(character, 0, Track::upper_half, character.frame);
    // Fitting changes the values for figures of other layouts, so it stands between advancing and
    // everything that reads them.
    if (character.limb_layout != 0) skeleton_fit_legs(pointer_to(character));
    const auto way = [&](Ptr<float> values, Point from) {
        return carries ? difference(track_point(values, Track::hip), from) : Point{0, 0, 0};
    };
    character.pose_points[0] = way(character.track_values, old);
    character.old_pose_points[0] = way(character.old_track_values, old_too);
    skeleton_track_values_lower(pointer_to(character));
}

void skeleton_anim_step_lower(Ptr<Character> character) {
    // On the still frame the way is zero, so the figure isn't moved by its animation.
    lower_half_step(*character, character->frame != still_frame);
}

void skeleton_anim_step_upper(Ptr<Character> at) {
    const Character& character = *at;
    // The upper root must be renewed before skeleton_track_values_upper runs, which measures all
    // of its points from it.
    const auto root = [&](s32 axis) {
        return anim_track_advance(character.upper_frame, pointer_to(character.upper_root_tracks[axis]), false);
    };
    *character.upper_root = {root(0), root(1), root(2)};
    advance(character, Track::upper_half, Track::count, character.upper_frame);
    if (character.limb_layout != 0) skeleton_fit_arms(at);
    skeleton_track_values_upper(at);
}

void skeleton_track_values_lower(Ptr<Character> character) {
    const auto make = [](Ptr<Vector> points, Ptr<float> values) {
        // Index 0 is left free for the hip's way, which lower_half_step puts there; waist and feet
        // take 1 to 3.
        make_points(points + 1, values, track_point(values, Track::hip), {Track::waist, left_foot, right_foot});
    };
    make(character->pose_points, character->track_values);
    make(character->old_pose_points, character->old_track_values);
}

void skeleton_track_values_upper(Ptr<Character> character) {
    const auto make = [&](Ptr<Vector> points, Ptr<float> values) {
        // Chest, look and hands take the indices 4 to 7.
        make_points(points + 4, values, *character->upper_root, {Track::chest, Track::look, left_hand, right_hand});
    };
    make(character->pose_points, character->track_values);
    make(character->old_pose_points, character->old_track_values);
}

// --- what others ask -------------------------------------------------------------------------------------------------

WordAndFloat animation_last_frame(s16 animation) {
    // An unknown number or unsound information gives 0.
    const Ptr<AnimationInfo> info = animation_info(animation);
    return {info ? s32(s16(info->last_frame)) : 0};
}

/// The value of the last of so many keys.
static float last_value(Ptr<u32> key, u8 count) {
    // Keys differ in length, so the last can only be reached by walking over the others: after
    // keys of 2 and 1 words the third begins at word 3. Counts of 0 and 1 both read the first key.
    for (; count > 1; --count) key += s32(key_length(*key));
    return track_key_value(*key);
}

float anim_last_root_key_value(Ptr<Character> character, s16 animation) {
    constexpr s32 forward = Track::hip + 2;
    // The loaded half already has the keys, so the cartridge is needed only for other animations.
    // Those are read into local memory, and what the character is playing stays untouched.
    if (animation == character->animation) {
        const Half half = lower_half(*character);
        return last_value(half.keys(forward), half.key_count(forward));
    }
    if (animation < 1 || animation > s32(animation_count)) return 0;

    const CartridgeOffset file = animation_files + animation_offsets[animation - 1];
    const Local<AnimationFile> header;
    rom_read_chunked(file, Ptr<AnimationFile>(header).as<u8>(), sizeof(AnimationFile));
    // A count is one byte and a key has three words at most, so no track needs more than 765
    // words.
    constexpr u32 most_words = 3 * 255;
    const Local<u32, most_words> keys;
    // Keys lie in the order of the tracks, so the next track's beginning is this one's end. If it
    // lies before the start, the unsigned difference becomes huge and the next test refuses it.
    const u32 start = header->keys[forward], size = header->keys[forward + 1] - start;
    if (size > 4 * most_words) return 0; // damaged
    rom_read_chunked(file + start, Ptr<u32>(keys).as<u8>(), size);
    return last_value(keys, header->key_counts[forward]);
}

extern const std::span<const RoutineEntry> animation_routines{
    routines<skeleton_anim_load_lower, skeleton_anim_load_upper, character_records_refresh, skeleton_anim_reload_lower,
             skeleton_anim_reload_upper, skeleton_anim_step_lower, skeleton_anim_step_upper,
             skeleton_track_values_lower, skeleton_track_values_upper, animation_last_frame, anim_last_root_key_value>};

} // namespace game

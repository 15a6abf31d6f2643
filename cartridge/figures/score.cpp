/*
 * Gathers poses and events by frame, and packs them into the bytes that the game plays. `file`
 * completes the poses through `whole`, adds a neighbour beyond either end, and turns each pose
 * into track values. Then it goes track by track: it joins angles without jumps, finds slopes,
 * drops needless keys and packs the rest. `info` packs length and events apart from that. Variants
 * such as `mirrored` are changed copies, and what can't be packed is refused with an exception.
 */
#include "cartridge/figures/score.hpp"

#include "cartridge/sound/blocks.hpp"

#include <algorithm>
#include <bit>
#include <numbers>
#include <string>

namespace cartridge {

using game::AnimationEventKind;
using game::Track;
using game::TrackKey;

namespace {

struct Key {
    // The slope is the change of the value per frame.
    float frame, value, slope = 0;
};

/// As exact as the value allows.
void put_key(Block& keys, const Key& key) {
    // Takes up to four decimal places, as long as the magnitude still fits its mask. The first
    // place is taken unchecked, so the error below is for values that don't fit even with one.
    u32 places = 1;
    float factor = 10;
    for (; places < 4 && std::abs(key.value) * factor * 10 <= float(TrackKey::magnitude_mask); ++places) factor *= 10;
    const u32 magnitude = u32(std::lround(std::abs(key.value) * factor));
    if (magnitude > TrackKey::magnitude_mask) throw std::range_error("a value is too large for an animation");
    const bool is_flat = std::abs(key.slope) < 1e-5f;
    // A flat key is one word; any other has its slope in a second one. Keys therefore have no
    // common size, and `file` measures what it has written.
    keys.put(u32((is_flat ? u32(TrackKey::is_flat) : 0) | (key.value < 0 ? u32(TrackKey::is_negative) : 0) |
                 u32(key.frame) << TrackKey::frame_shift | (places - 1) << TrackKey::scale_shift | magnitude));
    if (!is_flat) keys.put(std::bit_cast<u32>(key.slope));
}

bool is_angle(int track) {
    // A set of turns takes three tracks. Places must stay out of this: `file` shifts angles by
    // whole turns, which would move a hand or a foot elsewhere.
    const auto turns = [track](int first) { return track >= first && track < first + 3; };
    for (const int limb : {Track::left_leg, Track::right_leg, Track::left_arm, Track::right_arm})
        if (turns(limb + Track::limb_turns) || turns(limb + Track::end_turns)) return true;
    return turns(Track::hip_turns) || turns(Track::waist_turns) || turns(Track::chest_turns) ||
           turns(Track::head_turns);
}
bool is_foot(int track) {
    return (track >= Track::left_leg + Track::end && track < Track::right_leg) ||
           (track >= Track::right_leg + Track::end && track < Track::upper_half);
}

/// How fast a value changes in a key, so that the way through its neighbours is smooth. What rests on one side rests,
/// and feet don't swing beyond where they are put.
float slope_between(const Key& before, const Key& key, const Key& after, bool strict) {
    // Frames must rise from key to key, or this divides by zero.
    const float to = (key.value - before.value) / (key.frame - before.frame),
                from = (after.value - key.value) / (after.frame - key.frame);
    if (std::abs(to) < 1e-4f || std::abs(from) < 1e-4f) return 0;
    // The harmonic mean of both slopes, or 0 where the value turns back. It stays below twice the
    // smaller slope, which keeps the curve from overshooting. For slopes of 1 and 2 over four
    // frames each it gives 1.33, where the plain way below gives 1.5.
    if (strict) return to * from > 0 ? 2 * to * from / (to + from) : 0;
    return (after.value - before.value) / (after.frame - before.frame);
}

} // namespace

Score& Score::at(int frame, const Pose& pose) {
    // Nothing is sorted here, so calls must come in the order of frames.
    moments.push_back({frame, pose});
    return *this;
}
Score& Score::then(int frames_later, const Pose& pose) {
    // Its frame is counted from the last one, so it lies outside the animation. It gets no key,
    // and only shapes the slopes at the end.
    follower = {last + frames_later, pose};
    return *this;
}
Score& Score::at_once() {
    upper_at_once = true;
    return *this;
}
Score& Score::jolt(const Pose& towards) {
    jolted = towards;
    return *this;
}
Score& Score::step(int frame, bool soft) {
    events.push_back({AnimationEventKind::step, frame, soft ? int(AnimationEventKind::soft_step) : 1});
    return *this;
}
Score& Score::sound(int frame, int number) {
    events.push_back({AnimationEventKind::upper_sound, frame, number});
    return *this;
}

Score Score::mirrored() const {
    Score other = *this;
    // The namespace is needed: within this method the bare name would mean `Score::mirrored`.
    for (Moment& moment : other.moments) moment.pose = cartridge::mirrored(moment.pose);
    if (other.follower) other.follower->pose = cartridge::mirrored(other.follower->pose);
    return other;
}

Score Score::turning(int until, float angle) const {
    Score other = *this;
    // The angle grows evenly from none in frame 1 to all of it in frame `until`, and stays so
    // afterwards. With 90 degrees until frame 11, a pose in frame 6 gets 45. `until` must be
    // greater than 1.
    for (Moment& moment : other.moments)
        moment.pose = turned(moment.pose, angle * float(std::min(moment.frame, until) - 1) / float(until - 1));
    return other;
}

Score Score::standing_as(const Pose& pose) const {
    Score other = *this;
    const auto put = [&](Pose& moment) {
        moment.hip = pose.hip;
        moment.waist = pose.waist;
        moment.left_foot = pose.left_foot;
        moment.right_foot = pose.right_foot;
    };
    for (Moment& moment : other.moments) put(moment.pose);
    // The jolt's pose has to stand likewise, or hip and feet would jerk towards the old stance.
    if (other.jolted) put(*other.jolted);
    return other;
}

std::vector<Score::Moment> Score::whole() const {
    std::vector<Moment> all = moments;
    if (next != rests) {
        // The closing pose is made from the first, so a repeated animation joins without a seam.
        // Who writes one needs a first pose, but must not write one for the last frame too.
        const Pose& first = moments.front().pose;
        all.push_back({last, advanced(next == other_foot ? cartridge::mirrored(first) : first, way)});
    }
    return all;
}

Bytes Score::file() const {
    const auto fail = [](const std::string& reason) { throw std::invalid_argument("an animation " + reason); };
    const std::vector<Moment> poses = whole();
    if (poses.size() < 2 || poses.front().frame != 1 || poses.back().frame != last)
        fail("begins or ends without a pose");
    if (poses[1].frame < std::min(6, last))
        fail("has no time to blend from the pose before: the second one comes before frame 6");
    if (poses.front().pose.hip.x != 0 || poses.front().pose.hip.z != 0) fail("doesn't begin where the figure is");

    // The neighbours beyond both ends give the way its direction there.
    std::vector<Moment> neighbours{poses[poses.size() - 2], poses[1]};
    if (next == other_foot)
        for (Moment& moment : neighbours) moment.pose = cartridge::mirrored(moment.pose);
    // One round earlier and one later, a round being `last` - 1 frames as the last pose is the
    // next first one. With poses in frames 1, 9 and 17 the neighbours are in frames -7 and 25, a
    // stride behind and ahead. The rounds around `other_foot` are mirrored ones.
    neighbours[0] = {neighbours[0].frame - (last - 1), advanced(neighbours[0].pose, -way)};
    neighbours[1] = follower.value_or(Moment{neighbours[1].frame + (last - 1), advanced(neighbours[1].pose, way)});

    std::vector<std::pair<float, std::array<float, Track::count>>> values;
    values.emplace_back(float(neighbours[0].frame), track_values(neighbours[0].pose));
    for (const Moment& moment : poses) values.emplace_back(float(moment.frame), track_values(moment.pose));
    values.emplace_back(float(neighbours[1].frame), track_values(neighbours[1].pose));

    const std::array<float, Track::count> jolt = track_values(jolted.value_or(poses[0].pose));

    Block file, keys; // its header goes first
    std::array<u8, Track::count> counts{};
    u32 lower_size = sizeof(game::AnimationFile), upper_size = sizeof(game::AnimationFile);
    for (int track = 0; track < Track::count; ++track) {
        std::vector<Key> line;
        for (const auto& [frame, all] : values) {
            float value = all[size_t(track)];
            constexpr float whole_turn = 2 * std::numbers::pi_v<float>;
            // Takes the angle nearest to the one before: after 3.1, a -3.1 becomes 3.18, and the
            // joint goes the short way.
            if (is_angle(track) && !line.empty())
                value += whole_turn * std::round((line.back().value - value) / whole_turn);
            line.push_back({frame, value});
        }
        for (size_t i = 1; i + 1 < line.size(); ++i) {
            // An animation that rests starts and ends with slope 0, except that a follower keeps
            // the end moving.
            const bool rests_there = next == rests && (i == 1 || (i + 2 == line.size() && !follower));
            if (!rests_there) line[i].slope = slope_between(line[i - 1], line[i], line[i + 1], is_foot(track));
        }
        // The neighbours have served for the slopes and get no keys. This can't come earlier.
        line.erase(line.begin()), line.pop_back();
        // A curve that leaves so fast and comes back gets this far in between.
        constexpr float farthest = 4.0f / 27;
        // A cubic curve that returns to its value and ends flat is farthest off after a third of
        // the time, by 4/27 of slope times length. To get 4 away with the next key nine frames
        // later, it must leave with a slope of 3.
        if (jolted) line[0].slope = (jolt[size_t(track)] - line[0].value) / (farthest * (line[1].frame - 1));
        // What stays as it is needs two keys, between which the pose before leads to it, or only one.
        if (std::ranges::all_of(line, [&](const Key& key) {
                // Slopes are tested too: a jolted track may have equal values in all its keys and
                // must still keep them.
                return std::abs(key.value - line[0].value) < 1e-3f && std::abs(key.slope) < 1e-3f;
            })) {
            // There are at least two keys here, so this only shortens. The second one keeps its
            // frame, which the check above has put late enough for blending.
            line.resize(upper_at_once && track >= Track::upper_half ? 1 : 2);
            for (Key& key : line) key.value = line[0].value, key.slope = 0;
        }

        // Where the track's keys begin, counted from the start of the file. It must be written
        // before they are added.
        file.put(u16(sizeof(game::AnimationFile) + keys.size()));
        counts[size_t(track)] = u8(line.size());
        const u32 before = keys.size();
        for (const Key& key : line) put_key(keys, key);
        const u32 size = keys.size() - before;
        if (track < Track::upper_half) lower_size += size;
        // Tracks before `waist_turns` count for both halves, so the two sizes add up to more than
        // the file.
        if (track < Track::waist_turns || track >= Track::upper_half) upper_size += size;
    }
    constexpr u32 most = game::largest_animation_half - 120;
    if (std::max(lower_size, upper_size) >= most) fail("has more poses than the game has room for");

    for (const u8 count : counts) file.put(count);
    file.put(keys.bytes);
    return file.bytes;
}

Bytes Score::info() const {
    constexpr int most = 3;
    // Kinds from 8 on belong to the upper half. Each half is counted for itself, so six events can
    // pass together.
    for (const bool upper : {false, true})
        if (std::ranges::count_if(events, [upper](const Event& e) { return (e.kind >= 8) == upper; }) > most)
            throw std::invalid_argument("an animation has more than three events for one half of the body");
    Block info;
    info.put(u16(events.size()));
    info.put(u16(last));
    for (const Event& event : events) {
        // The kind has the upper four bits and the frame the lower twelve: kind 9 in frame 20
        // gives 0x9014. Frames above 4095 would run into the kind.
        info.put(u16(event.kind << 12 | event.frame));
        info.put(u16(event.parameter));
    }
    return info.bytes;
}

} // namespace cartridge

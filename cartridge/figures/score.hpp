/// Animations, written like a score: which pose a figure has in which frame, and what is heard.
///
///     Score nod(25, Score::rests);
///     nod.at(1, standing).at(9, nodding).at(25, standing).sound(9, 52);
///
/// Frames count from 1. Between its poses a figure moves smoothly; a foot that stands doesn't move at all.
#pragma once

#include "cartridge/figures/pose.hpp"
#include "cartridge/image.hpp"
#include "game/characters/animation_data.hpp"

#include <optional>
#include <vector>

namespace cartridge {

class Score {
public:
    /// What follows its last frame.
    enum After : u8 {
        rests,     // something else: all movement ends
        again,     // the same once more, so the last pose is the first one
        other_foot // the mirrored one, so the last pose is the first one mirrored, one stride ahead
    };
    explicit Score(int last_frame, After after = rests, float stride = 0)
        : last(last_frame), next(after), way(stride) {}

    /// In the order of frames. The last pose goes without saying where another one follows.
    Score& at(int frame, const Pose& pose);
    /// The pose that follows the last one: the figure doesn't halt before it.
    Score& then(int frames_later, const Pose& pose);
    /// The upper body has its pose from the first frame on: for who has turned about and looks the other way already.
    Score& at_once();
    /// It begins with a sudden movement towards this pose, and comes back from there.
    Score& jolt(const Pose& towards);
    Score& step(int frame, bool soft = false);
    Score& sound(int frame, int number); // of the hand's

    /// With the other foot and the other hand.
    Score mirrored() const;
    /// Meanwhile, up to a frame, the whole figure turns to the left.
    Score turning(int until, float angle) const;
    /// Chest, head and arms move as here, while hip and feet stay as in another pose.
    Score standing_as(const Pose& pose) const;

    // --- the game's data -----------------------------------------------------------------------------------------

    /// The animation's file. Throws when the game couldn't play it.
    Bytes file() const;
    /// Its length and events.
    Bytes info() const;

    int last_frame() const { return last; }
    /// The poses that were written, in their order.
    const Pose& pose(size_t number) const { return moments.at(number).pose; }
    float stride() const { return way; }

private:
    struct Moment {
        int frame;
        Pose pose;
    };
    struct Event {
        int kind, frame, parameter;
    };
    std::vector<Moment> whole() const;

    int last;
    After next;
    float way;
    std::vector<Moment> moments;
    std::optional<Moment> follower;
    std::optional<Pose> jolted;
    bool upper_at_once = false;
    std::vector<Event> events;
};

} // namespace cartridge

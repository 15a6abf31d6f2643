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
    /// It begins with a sudden movement towards this pose, and comes back from there.
    Score& jolt(const Pose& towards);
    Score& step(int frame, bool soft = false);
    Score& sound(int frame, int number); // of the hand's

    /// With the other foot and the other hand.
    Score mirrored() const;
    /// Chest, head and arms move as here, while hip and feet stay as in another pose.
    Score standing_as(const Pose& pose) const;

    // --- the game's data -----------------------------------------------------------------------------------------

    /// The animation's file. Throws when the game couldn't play it.
    Bytes file() const;
    /// Its length and events.
    Bytes info() const;

    int last_frame() const { return last; }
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
    std::optional<Pose> jolted;
    std::vector<Event> events;
};

} // namespace cartridge

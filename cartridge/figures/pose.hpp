/// A figure's pose, told by its joints and limbs. Lengths are centimetres, angles degrees; x is to the figure's left, y
/// up from the floor and z forward.
///
///     const Pose waving{.chest = {.left = -4}, .right_arm = {.forward = 20, .out = 110, .elbow = 60}};
#pragma once

#include "cartridge/points.hpp"

#include <array>
#include <optional>

namespace cartridge {

/// Sizes of all figures of the sample, as they stand: see the limbs' layout.
struct Body {
    static constexpr float hip = 94, head = 150, top = 176;
    static constexpr float thigh = 44, shin = 44, ankle = 8;
    static constexpr float shoulder = 48 /* above the hip */, arm_aside = 17, upper_arm = 26, forearm = 24;
    // On the ground, from under the ankle.
    static constexpr float ball = 13, heel = -5;
};

struct Pose {
    /// How far a part of the trunk leans, and is turned about itself to the left.
    struct Bend {
        float forward = 0, left = 0, twist = 0;
    };
    /// A foot stands where its ankle would be over the ground. It rolls over its heel, or its ball.
    struct Foot {
        float x = 0, z = 0;
        float lifted = 0;  // the sole
        float heel = 0;    // how far it is up; negative: the toes are
        float outward = 6; // where the toes point, and the knee with them
    };
    /// An arm hangs from its shoulder, unless the hand has a place of its own.
    struct Arm {
        float forward = 2, out = 8, elbow = 14;
        float elbow_out = 10;      // at 0 it points back
        std::optional<Point> hand; // how it lies from the hip
        float barrel = 0;          // of the weapon in such a hand: how far it points down
        float aside = 0;           // how far it points to the left
        float tilt = 0;            // and how far its top leans there
    };

    Point hip{0, Body::hip, 0};
    float turn = 0; // the whole figure's, to the left, from where it stood first
    Bend waist, chest;
    float look_up = 0, look_left = 0;
    Foot left_foot{11, 0}, right_foot{-11, 0};
    Arm left_arm, right_arm;
};

Pose mirrored(Pose pose);
/// The same pose elsewhere, or after the whole figure has turned to the left about where it began.
Pose moved(Pose pose, float x, float z);
Pose turned(Pose pose, float angle);
inline Pose advanced(const Pose& pose, float way) { return moved(pose, 0, way); }

/// The numbers that the game's tracks have for it: see `game::Track`.
std::array<float, 60> track_values(const Pose& pose);

} // namespace cartridge

/*
 * Turns a pose, told in centimetres and degrees, into the 60 numbers of the game's animation
 * tracks, and derives other poses by mirroring, moving and turning. `track_values` starts from the
 * figure's own axes and builds the trunk upon them, then sets the legs against the waist and the
 * arms against the chest, so the trunk has to come first. Angles become radians on the way.
 * Nothing is kept between calls, and whatever changes a pose works on its own copy.
 */
#include "cartridge/figures/pose.hpp"

#include "game/characters/animation_data.hpp"

#include <algorithm>
#include <numbers>
#include <utility>

namespace cartridge {
namespace {

constexpr float pi = std::numbers::pi_v<float>, degree = pi / 180;
constexpr Point left{1, 0, 0}, up{0, 1, 0}, forward{0, 0, 1};

/// Three axes. What is added turns within them, as the game's matrices do.
struct Axes {
    Point x = left, y = up, z = forward;

    // Positive angles lead y towards z here, z towards x in `about_y` and x towards y in
    // `about_z`. For a figure that is tipping forward and turning to the left, but a lean to the
    // left needs a minus in `about_z`.
    Axes about_x(float angle) const {
        const float s = sine(angle), c = cosine(angle);
        return {x, y * c + z * s, z * c - y * s};
    }
    Axes about_y(float angle) const {
        const float s = sine(angle), c = cosine(angle);
        return {x * c - z * s, y, z * c + x * s};
    }
    Axes about_z(float angle) const {
        const float s = sine(angle), c = cosine(angle);
        return {x * c + y * s, y * c - x * s, z};
    }
    // Each turn is about an axis that the ones before it have moved already, so z, y and x can't
    // change places. `turns_to` solves for just this order.
    Axes turned(Point turns) const { return about_z(turns.z).about_y(turns.y).about_x(turns.x); }

    /// Their x axis points along this direction.
    Axes aimed(Point way) const {
        const Point at = seen(way);
        // First about z, then about y for the rest. So y stays in the old plane of x and y, and
        // nothing rolls about the new x axis.
        return about_z(arc_tangent(at.y, at.x)).about_y(arc_tangent(-at.z, std::hypot(at.x, at.y)));
    }
    Point seen(Point way) const { return {dot(way, x), dot(way, y), dot(way, z)}; }
    Point out(Point place) const { return x * place.x + y * place.y + z * place.z; }

    /// The turns that lead from these axes to others.
    Point turns_to(const Axes& other) const {
        const Point a = seen(other.x), b = seen(other.y), c = seen(other.z);
        // The reverse of `turned`. Rounding can bring the dot product a little past 1, where an
        // arc sine has no value: hence the clamp.
        return {arc_tangent(b.z, c.z), arc_sine(std::clamp(-a.z, -1.0f, 1.0f)), arc_tangent(a.y, a.x)};
    }
};

/// Which way a trunk points that leans like this.
Point spine(const Axes& figure, const Pose::Bend& bend) {
    return figure.about_z(-bend.left * degree).about_x(bend.forward * degree).y;
}

/// The same angle, at most half a turn from another one: poses that follow each other then never turn the long way.
float near(float angle, float other) { return angle + 2 * pi * std::round((other - angle) / (2 * pi)); }

class Values {
public:
    void put(int track, Point point) {
        all[size_t(track)] = point.x, all[size_t(track) + 1] = point.y, all[size_t(track) + 2] = point.z;
    }
    std::array<float, 60> all{};
};

// The sign mirrors sideways angles and distances, so one loop serves both halves of the body.
struct Side {
    float sign; // 1 is the left one
    int leg, arm;
};
constexpr Side sides[]{{1, game::Track::left_leg, game::Track::left_arm},
                       {-1, game::Track::right_leg, game::Track::right_arm}};

Point ankle(const Pose::Foot& foot, const Axes& ground) {
    // The foot turns about the ball or the heel, which stays on the ground, so the ankle moves
    // along as well as up. With the heel 30 degrees up it comes 13 - 11.3 + 4 = 5.7 ahead and 6.9
    // + 6.5 = 13.4 high; a flat foot gives 0 and 8.
    const float lift = foot.heel * degree, pivot = foot.heel >= 0 ? Body::ball : Body::heel;
    const float along = pivot - pivot * cosine(lift) + Body::ankle * sine(lift);
    const float height = Body::ankle * cosine(lift) + pivot * sine(lift);
    return Point{foot.x, foot.lifted + height, foot.z} + ground.z * along;
}

} // namespace

Pose mirrored(Pose pose) {
    pose.hip.x = -pose.hip.x;
    pose.turn = -pose.turn;
    pose.look_left = -pose.look_left;
    for (Pose::Bend* bend : {&pose.waist, &pose.chest}) bend->left = -bend->left, bend->twist = -bend->twist;
    // Limbs change sides as a whole, then what points to the left changes its sign. `outward`,
    // `out` and `elbow_out` keep theirs: they count away from the body, and `track_values` gives
    // them the sign of the side.
    std::swap(pose.left_foot, pose.right_foot);
    std::swap(pose.left_arm, pose.right_arm);
    for (Pose::Foot* foot : {&pose.left_foot, &pose.right_foot}) foot->x = -foot->x;
    for (Pose::Arm* arm : {&pose.left_arm, &pose.right_arm}) {
        arm->aside = -arm->aside, arm->tilt = -arm->tilt;
        if (arm->hand) arm->hand->x = -arm->hand->x;
    }
    return pose;
}

Pose moved(Pose pose, float x, float z) {
    // Hands need no change, since their places count from the hip.
    pose.hip = pose.hip + Point{x, 0, z};
    for (Pose::Foot* foot : {&pose.left_foot, &pose.right_foot}) foot->x += x, foot->z += z;
    return pose;
}

Pose turned(Pose pose, float angle) {
    // Hip and feet go round the origin: after 90 degrees a foot that was 10 ahead is 10 to the
    // left. Trunk, gaze and hands follow by `turn` alone, as they are built in the figure's axes.
    const Axes axes = Axes{}.about_y(angle * degree);
    pose.turn += angle;
    pose.hip = axes.out(pose.hip);
    for (Pose::Foot* foot : {&pose.left_foot, &pose.right_foot}) {
        const Point place = axes.out({foot->x, 0, foot->z});
        foot->x = place.x, foot->z = place.z;
    }
    return pose;
}

std::array<float, 60> track_values(const Pose& pose) {
    using game::Track;
    Values values;
    const Axes figure = Axes{}.about_y(pose.turn * degree);
    values.put(Track::hip_turns, {0, pose.turn * degree, 0});
    values.put(Track::hip, pose.hip);

    // Trunks have x along the spine, y forward and z to the left.
    const auto trunk = [&](int turns_track, int point_track, const Pose::Bend& bend, float size) {
        const Point turns{pi / 2 + bend.twist * degree, 0, pi / 2}, way = spine(figure, bend);
        values.put(turns_track, turns);
        // Waist and chest both start at the hip and lean each for itself: bending the waist
        // doesn't carry the chest along.
        values.put(point_track, pose.hip + way * size);
        return figure.turned(turns).aimed(way);
    };
    const Axes waist = trunk(Track::waist_turns, Track::waist, pose.waist, 20);
    const Axes chest = trunk(Track::chest_turns, Track::chest, pose.chest, Body::head - Body::hip);

    constexpr float sight = 300;
    // The gaze starts from the figure's axes, not the chest's. A leaning trunk moves the neck, but
    // the direction of the look stays.
    const Axes gaze = figure.about_y(pose.look_left * degree).about_x(-pose.look_up * degree);
    const Point neck = pose.hip + chest.x * (Body::head - Body::hip);
    values.put(Track::head_turns, {pi, 0, 0});
    values.put(Track::look, neck + gaze.z * sight);

    for (const Side& side : sides) {
        const Pose::Foot& foot = side.sign > 0 ? pose.left_foot : pose.right_foot;
        const Axes ground = figure.about_y(side.sign * foot.outward * degree);
        const Point leg_turns{pi + side.sign * foot.outward * degree, 0, 0};
        // The foot's turns are told against the leg's axes, which contain the waist's lean.
        // `turns_to` takes that out again, so a sole keeps its angle to the floor however the
        // waist bends.
        const Axes sole = ground.about_x(foot.heel * degree);
        values.put(side.leg + Track::limb_turns, leg_turns);
        values.put(side.leg + Track::end, ankle(foot, ground));
        // A foot has x up, y to the back and z to the right.
        values.put(side.leg + Track::end_turns, waist.turned(leg_turns).turns_to({sole.y, sole.z * -1, sole.x * -1}));

        const Pose::Arm& arm = side.sign > 0 ? pose.left_arm : pose.right_arm;
        const Point arm_turns{-side.sign * arm.elbow_out * degree, 0, 0};
        const Axes shoulder = chest.turned(arm_turns);
        const Point from = pose.hip + chest.x * Body::shoulder + chest.z * (side.sign * Body::arm_aside);
        Point hand;
        Axes grip; // x along the barrel or the fingers, y up or forward
        if (arm.hand) {
            // Such a place is in the figure's axes, so the hand stays there when the chest leans.
            // `forward`, `out` and `elbow` don't count then, but `elbow_out` still does.
            hand = pose.hip + figure.out(*arm.hand);
            const Axes aim =
                figure.about_y(arm.aside * degree).about_x(arm.barrel * degree).about_z(-arm.tilt * degree);
            grip = {aim.z, aim.y, aim.x * -1};
        } else {
            // Hanging arms have x down, y forward and z to the right.
            const Axes hanging{chest.x * -1, chest.y, chest.z * -1};
            const Axes upper = hanging.about_z(arm.forward * degree).about_y(side.sign * arm.out * degree);
            // The roll about the upper arm comes before the bend, and so decides in which plane
            // the elbow folds. A straight arm puts the hand 26 + 24 = 50 from the shoulder.
            const Axes lower = upper.about_x(side.sign * arm.elbow_out * degree).about_z(arm.elbow * degree);
            hand = from + upper.x * Body::upper_arm + lower.x * Body::forearm;
            grip = lower;
        }
        values.put(side.arm + Track::limb_turns, arm_turns);
        const Point hand_turns = shoulder.turns_to(grip);
        // Turns a whole circle apart look the same, but a curve between them would spin the hand.
        // So x is kept within half a turn of pi, where -3 becomes 3.28, and z likewise around its
        // own middle.
        values.put(side.arm + Track::end_turns, {near(hand_turns.x, pi), hand_turns.y, near(hand_turns.z, 3 * pi / 4)});
        values.put(side.arm + Track::end, hand);
    }
    return values.all;
}

} // namespace cartridge

/*
 * Composes the motions of figures from whole poses: a score names a few poses with the frames they
 * belong to, and marks steps and sounds on the way. Shared stances such as standing, crouching and
 * aiming are where many of them begin and end, so that one can follow another without a leap.
 * Scores are mirrored or put on another stance instead of being written twice. In the end they
 * stand in one list, and a table tells which of them takes the place of an animation that the game
 * asks for.
 */
#include "cartridge/figures/motions.hpp"

#include "game/characters/motions.hpp"

#include <cmath>
#include <numbers>

namespace cartridge {
namespace {

// --- on the spot -----------------------------------------------------------------------------------------------------

const Pose standing{.chest = {.forward = 1, .twist = -4},
                    .left_foot{.x = 12, .z = 3, .outward = 12},
                    .right_foot{.x = -11, .z = -2, .outward = 10}};

/// Breathes in, and shifts her weight a little.
Score stand() {
    // The fullest breath is at frame 31 of 61, so 30 frames lead there and 30 back. No pose is set
    // for the end, because a score that runs again returns to its first one. The feet are those of
    // standing, so they don't slide while the hips shift.
    Pose full = standing;
    full.hip = {1.4f, 93.7f, 0.4f};
    full.chest = {.forward = -1.5f, .left = -0.8f, .twist = -3};
    full.left_arm.out = full.right_arm.out = 10.5f;
    full.left_arm.forward = 4;
    return Score(61, Score::again).at(1, standing).at(31, full);
}

// A stance that many others lean on: both crouching scores, both ends of the roll, the start of
// getting up, the first crouched step, and all that is done with a weapon while crouching. The
// right foot stands behind on its ball, with the heel turned up by 34 degrees. Whoever changes the
// hips' height here should look at crouched_walk() too, which repeats the 62 in its own poses.
const Pose crouching{.hip = {0, 62, 0},
                     .waist = {.forward = 24},
                     .chest = {.forward = 44, .twist = -8},
                     .look_up = 3,
                     .left_foot{.x = 13, .z = 23, .outward = 10},
                     .right_foot{.x = -12, .z = -8, .heel = 34, .outward = 14},
                     .left_arm{.forward = 62, .out = 10, .elbow = 42},
                     .right_arm{.forward = 40, .out = 14, .elbow = 52, .elbow_out = 25}};
Score crouch() {
    // Only the hips and the chest move, by 0.8 and 2 degrees, and the hips rise as the chest
    // straightens. Since feet are told by their place on the floor, they stay there whatever the
    // hips do.
    Pose full = crouching;
    full.hip.y = 62.8f;
    full.chest.forward = 42;
    return Score(49, Score::again).at(1, crouching).at(25, full);
}
/// Down in a moment, and a short breath there: who throws something goes down first.
Score crouch_briefly() {
    // Here the lowest point comes at frame 9 of 14: eight frames down and five up again. Unlike in
    // crouch(), the hips sink and the chest bends further, by 0.8 and 1 degree.
    Pose low = crouching;
    low.hip.y = 61.2f;
    low.chest.forward = 45;
    return Score(14, Score::again).at(1, crouching).at(9, low);
}

Score look_about() {
    // Each side is given twice, at 16 and 32 and at 50 and 64, so that the look rests there before
    // it goes on. The hips and the chest turn with it by less than the head does: 20 of 58 degrees
    // to the left. This one doesn't run again, so standing has to be set at the end as well.
    Pose to_left = standing, to_right = standing, back = standing;
    to_left.hip.x = 2, to_left.look_left = 58, to_left.chest = {.forward = 2, .twist = 20};
    to_left.look_up = 4;
    to_right.hip.x = -2, to_right.look_left = -52, to_right.chest = {.forward = 4, .twist = -22};
    to_right.right_arm.elbow = 30;
    back.look_up = -3, back.chest.forward = 3;
    return Score(81)
        .at(1, standing)
        .at(16, to_left)
        .at(32, to_left)
        .at(50, to_right)
        .at(64, to_right)
        .at(74, back)
        .at(81, standing);
}

// --- steps -----------------------------------------------------------------------------------------------------------

/// The left foot has just come down in front; the right one leaves the ground, passes it, and comes down ahead.
Score walk() {
    // All places are counted from where the hips are in frame 1. The left foot stays at reach the
    // whole time. In the end the figure is one stride farther with its sides exchanged, and the
    // foot that was at -reach is there too: -reach + walk_stride = reach. So the foot that bears
    // the weight never slides, and the next step takes over exactly.
    constexpr float speed = walk_stride / walk_frames, reach = walk_stride / 2;
    const Pose contact{.hip = {0, 91.4f, 0},
                       .waist = {.forward = 3, .twist = -7},
                       .chest = {.forward = 5, .twist = 7},
                       .left_foot{.x = 8, .z = reach, .heel = -17},
                       .right_foot{.x = -8, .z = -reach, .heel = 34},
                       .left_arm{.forward = -22, .elbow = 10},
                       .right_arm{.forward = 22, .elbow = 26}};
    // The hips go on evenly: a pose at frame f has them at (f - 1) * speed, here 5 * speed at
    // frame 6. If a pose is moved to another frame, this factor has to go with it, or the figure
    // falters within the step. They are lowest here, at 90.6, just after the weight has come onto
    // the left foot.
    const Pose down{.hip = {1.2f, 90.6f, 5 * speed},
                    .waist = {.forward = 3, .left = 2, .twist = -4},
                    .chest = {.forward = 6, .left = -1, .twist = 5},
                    .left_foot{.x = 8, .z = reach},
                    .right_foot{.x = -8, .z = -6, .lifted = 7, .heel = 48},
                    .left_arm{.forward = -15, .elbow = 12},
                    .right_arm{.forward = 15, .elbow = 22}};
    // The hips are highest now, over the foot that bears them, and farthest to its side. The right
    // foot is only 6 above the floor as it passes, and its heel is nearly down again.
    const Pose passing{.hip = {1.8f, 93, 10 * speed},
                       .waist = {.forward = 3, .left = 2, .twist = 2},
                       .chest = {.forward = 4, .left = -1, .twist = -1},
                       .left_foot{.x = 8, .z = reach},
                       .right_foot{.x = -8, .z = 44, .lifted = 6, .heel = 8},
                       .left_arm{.forward = 6, .elbow = 16},
                       .right_arm{.forward = -4, .elbow = 14}};
    // One frame more than the step has, since the last one is the first of the next step. With
    // Score::other_foot that is the contact again, mirrored and a stride ahead, so it isn't set
    // here. The step is marked one frame before the right foot is down.
    return Score(walk_frames + 1, Score::other_foot, walk_stride)
        .at(1, contact)
        .at(6, down)
        .at(11, passing)
        .step(walk_frames, true);
}

/// The right foot pushes off and both are in the air, until the left one comes down.
Score run() {
    // The same reckoning as in walk(), but the step begins in the air. The left foot has to come
    // down at run_stride + behind: after the stride it is the one that pushes off, and then lies
    // behind the hips by 34, just as the right one does in the first pose.
    constexpr float speed = run_stride / run_frames, behind = -34, down_at = run_stride + behind;
    const Pose flight{.hip = {0, 94.5f, 0},
                      .waist = {.forward = 10, .twist = -10},
                      .chest = {.forward = 17, .twist = 14},
                      .left_foot{.x = 6, .z = 12, .lifted = 30, .heel = 22},
                      .right_foot{.x = -6, .z = behind, .heel = 52},
                      .left_arm{.forward = -48, .out = 14, .elbow = 76, .elbow_out = 16},
                      .right_arm{.forward = 38, .out = 8, .elbow = 92, .elbow_out = 16}};
    // The left foot is on the floor from here to the end of the step, so landing and pushing give
    // it the same place. The hips sink from 93.2 to 90.8 over it, and are at 94.5 when it leaves
    // the ground.
    const Pose landing{.hip = {0.8f, 93.2f, 5 * speed},
                       .waist = {.forward = 9, .left = 1, .twist = -6},
                       .chest = {.forward = 15, .twist = 8},
                       .left_foot{.x = 6, .z = down_at},
                       .right_foot{.x = -6, .z = 10, .lifted = 42, .heel = 100},
                       .left_arm{.forward = -30, .out = 14, .elbow = 82, .elbow_out = 16},
                       .right_arm{.forward = 20, .out = 8, .elbow = 86, .elbow_out = 16}};
    const Pose pushing{.hip = {1.2f, 90.8f, 8 * speed},
                       .waist = {.forward = 10, .left = 2, .twist = 3},
                       .chest = {.forward = 18, .left = -1, .twist = -4},
                       .left_foot{.x = 6, .z = down_at},
                       .right_foot{.x = -6, .z = 76, .lifted = 42, .heel = 74},
                       .left_arm{.forward = 8, .out = 12, .elbow = 88, .elbow_out = 16},
                       .right_arm{.forward = -18, .out = 12, .elbow = 80, .elbow_out = 16}};
    // The step is marked at frame 6, when the left foot lands, and not at the end as in walk():
    // this score ends with a foot leaving the ground.
    return Score(run_frames + 1, Score::other_foot, run_stride).at(1, flight).at(6, landing).at(9, pushing).step(6);
}

Score stairs() {
    // The stride and the frames are those of walk(), so the game can move the figure just as far.
    // What differs is the height of the swinging foot, 26 and 20 instead of 7 and 6, to clear the
    // edges of the stairs. The left foot comes down flat, not on its heel, and the look goes 6
    // degrees down.
    constexpr float speed = walk_stride / walk_frames, reach = walk_stride / 2;
    const Pose contact{.hip = {0, 91, 0},
                       .waist = {.forward = 8, .twist = -5},
                       .chest = {.forward = 13, .twist = 6},
                       .look_up = -6,
                       .left_foot{.x = 9, .z = reach},
                       .right_foot{.x = -9, .z = -reach, .heel = 38},
                       .left_arm{.forward = -12, .elbow = 22},
                       .right_arm{.forward = 26, .elbow = 34}};
    const Pose lifting{.hip = {1.6f, 90.6f, 6 * speed},
                       .waist = {.forward = 9, .left = 2},
                       .chest = {.forward = 15, .left = -2, .twist = 2},
                       .look_up = -6,
                       .left_foot{.x = 9, .z = reach},
                       .right_foot{.x = -9, .z = 14, .lifted = 26, .heel = 28},
                       .left_arm{.forward = 2, .elbow = 26},
                       .right_arm{.forward = 14, .elbow = 30}};
    const Pose reaching{.hip = {1.6f, 92.6f, 11 * speed},
                        .waist = {.forward = 8, .left = 1, .twist = 3},
                        .chest = {.forward = 13, .left = -1, .twist = -3},
                        .look_up = -6,
                        .left_foot{.x = 9, .z = reach},
                        .right_foot{.x = -9, .z = 58, .lifted = 20, .heel = 4},
                        .left_arm{.forward = 16, .elbow = 30},
                        .right_arm{.forward = -2, .elbow = 24}};
    return Score(walk_frames + 1, Score::other_foot, walk_stride)
        .at(1, contact)
        .at(7, lifting)
        .at(12, reaching)
        .step(walk_frames, true);
}

/// Bent low all the way, with the weapon before the knees.
Score crouched_walk() {
    // Stride and time are those of walk() again, but the hips stay between 60.6 and 62.6, near the
    // 62 of crouching. So first_step() can lead from that stance into this one without the figure
    // rising in between. The arms hardly swing, since they hold the weapon.
    constexpr float speed = walk_stride / walk_frames, reach = walk_stride / 2;
    const Pose contact{.hip = {0, 62, 0},
                       .waist = {.forward = 24, .twist = -6},
                       .chest = {.forward = 42, .twist = 6},
                       .look_up = 3,
                       .left_foot{.x = 10, .z = reach, .heel = -8},
                       .right_foot{.x = -10, .z = -reach, .heel = 44},
                       .left_arm{.forward = 40, .out = 12, .elbow = 40},
                       .right_arm{.forward = 46, .out = 14, .elbow = 56, .elbow_out = 25}};
    const Pose down{.hip = {1, 60.6f, 5 * speed},
                    .waist = {.forward = 25, .left = 2, .twist = -3},
                    .chest = {.forward = 44, .left = -1, .twist = 3},
                    .look_up = 3,
                    .left_foot{.x = 10, .z = reach},
                    .right_foot{.x = -10, .z = -8, .lifted = 8, .heel = 52},
                    .left_arm{.forward = 46, .out = 12, .elbow = 44},
                    .right_arm{.forward = 42, .out = 14, .elbow = 54, .elbow_out = 25}};
    const Pose passing{.hip = {1.6f, 62.6f, 10 * speed},
                       .waist = {.forward = 24, .left = 2, .twist = 2},
                       .chest = {.forward = 42, .left = -1, .twist = -2},
                       .look_up = 3,
                       .left_foot{.x = 10, .z = reach},
                       .right_foot{.x = -10, .z = 44, .lifted = 9, .heel = 14},
                       .left_arm{.forward = 54, .out = 12, .elbow = 50},
                       .right_arm{.forward = 38, .out = 14, .elbow = 52, .elbow_out = 25}};
    return Score(walk_frames + 1, Score::other_foot, walk_stride)
        .at(1, contact)
        .at(6, down)
        .at(11, passing)
        .step(walk_frames, true);
}

/// Head over heels: over the hands and the back, and up again into a crouch.
Score roll() {
    constexpr float degree = std::numbers::pi_v<float> / 180, whole_way = 213;
    // The whole figure leans so far forward, with the knees drawn up.
    const auto rolled = [](float lean, float y, float z) {
        // The knees stay drawn up, so the ankles have a fixed place from the hips, 38 below and 22
        // ahead, which turns with the body. With a lean of 180 that is 38 above and 22 behind.
        // With 268, and the hips at height 17 and 166 ahead, the ankles are about 40 high and 203
        // ahead: the back is on the floor and the feet come over.
        const float u = lean * degree, up = cosine(u), ahead = sine(u);
        const float ankle_y = y - 38 * up - 22 * ahead, ankle_z = z - 38 * ahead + 22 * up;
        // Feet are told by their soles, which turn about the ball.
        const float heel = (lean - 20) * degree;
        // Goes from the ankle back to the sole, as a pose wants it. A foot that turns about its
        // ball raises its ankle by the ball's distance times the sine, and its own height counts
        // only with the cosine; both are taken off. Without a turn this leaves ankle_y -
        // Body::ankle, and the sole straight below the ankle.
        const float lifted = ankle_y - Body::ankle * cosine(heel) - Body::ball * sine(heel);
        const float sole_z = ankle_z - Body::ball * (1 - cosine(heel)) - Body::ankle * sine(heel);
        // The look goes round with the body and stays 70 degrees below the way the chest faces, so
        // the chin is drawn in while the head passes the floor.
        Pose pose{.hip = {0, y, z},
                  .waist = {.forward = lean - 20},
                  .chest = {.forward = lean},
                  .look_up = -lean - 70,
                  .left_arm{.forward = 70, .out = 12, .elbow = 80},
                  .right_arm{.forward = 70, .out = 12, .elbow = 80}};
        pose.left_foot = pose.right_foot = {.x = 11, .z = sole_z, .lifted = lifted, .heel = lean - 20};
        pose.right_foot.x = -11;
        return pose;
    };
    const Pose diving{.hip = {0, 60, 42},
                      .waist = {.forward = 70},
                      .chest = {.forward = 104},
                      .look_up = -130,
                      .left_foot{.x = 11, .z = 20, .heel = 62},
                      .right_foot{.x = -11, .z = 2, .lifted = 8, .heel = 70},
                      .left_arm{.forward = 96, .out = 8, .elbow = 6},
                      .right_arm{.forward = 96, .out = 8, .elbow = 6}};
    // The hips go forward all the time: 0, 42, 90, 130, 166, 192 and 213. Their height is lowest
    // at frame 16, with 17, when the figure lies on its back. The hands are heard at frame 6,
    // where the dive reaches the floor, and the feet at 20, when they come over.
    return Score(27)
        .at(1, crouching)
        .at(6, diving)
        .at(10, rolled(150, 70, 90))
        .at(13, rolled(212, 52, 130))
        .at(16, rolled(268, 17, 166))
        .at(19, rolled(322, 24, 192))
        .at(27, advanced(crouching, whole_way))
        .sound(6, game::AnimationEventKind::hand_sound)
        .step(20);
}

/// Out of a stand. The right foot stays where it is, with the weight on it: whoever has to turn first turns on it, in
/// as many frames as the left foot needs to pass. That one comes down where the next step begins.
Score first_step(const Pose& from, const Score& left_step, int frames) {
    // Shifts a pose so that the right foot of standing_so comes to where it is in the stance
    // before. Out of standing, that foot is at -11 and -2, and in the passing pose of the walk at
    // -8 and reach; so everything moves by -3 and by -2 - reach.
    const auto on_right_foot = [&](const Pose& pose, const Pose& standing_so) {
        const Pose::Foot &stays = from.right_foot, &stands = standing_so.right_foot;
        return moved(pose, stays.x - stands.x, stays.z - stands.z);
    };
    // The step that is handed in must have the left foot swinging and the right one on the floor,
    // which is why the list below passes mirrored scores. Pose 2 is then the passing one. Pose 0,
    // mirrored back, is the beginning of the step that follows, with the left foot ahead.
    const Pose passing = left_step.pose(2), next = mirrored(left_step.pose(0));
    // The pose after the end tells where the motion goes on: the following step has its second
    // pose at frame 6, five after its first. It is shifted by the right foot of next and not by
    // its own, because that foot has left the floor by then; with its own, the figure would jump
    // back.
    return Score(frames + 1)
        .at(1, from)
        .at(6, on_right_foot(passing, passing))
        .at(frames + 1, on_right_foot(next, next))
        .then(5, on_right_foot(mirrored(left_step.pose(1)), next))
        .step(frames);
}

// --- weapon in hand --------------------------------------------------------------------------------------------------

/// The right hand holds the weapon level with the shoulders, and the left one supports it.
const Pose aiming{.hip = {0, 91.5f, 0},
                  .waist = {.forward = 2, .twist = -8},
                  .chest = {.forward = 5, .twist = -10},
                  .left_foot{.x = 12, .z = 13, .outward = 6},
                  .right_foot{.x = -13, .z = -12, .outward = 24},
                  .left_arm{.elbow_out = 38, .hand = Point{-4, 45, 43}},
                  .right_arm{.elbow_out = 30, .hand = Point{-8, 49, 42}}};

// Both hands move by the same way, so their grip on the weapon stays as it is. It takes for
// granted that both arms of aiming are told by their hands; an arm told by angles has none to
// read. A negative barrel points up.
Pose aiming_with_hands(Point moved, float barrel) {
    Pose pose = aiming;
    for (Pose::Arm* arm : {&pose.left_arm, &pose.right_arm}) arm->hand = *arm->hand + moved, arm->barrel = barrel;
    return pose;
}

// At frame 7 the hands are 2.5 too high and 2 too near, with the barrel 5 degrees up, and they
// settle in the last three frames.
Score raise_weapon() { return Score(10).at(1, standing).at(7, aiming_with_hands({0, 2.5f, -2}, -5)).at(10, aiming); }
Score lower_weapon() { return Score(12).at(1, aiming).at(12, standing); }
Score hold_weapon() {
    // Twenty frames up and twenty down. The hips rise by half a centimetre and the chest
    // straightens by 1.5 degrees, while the feet stay.
    Pose breathing = aiming;
    breathing.hip.y += 0.5f;
    breathing.chest.forward = 3.5f;
    return Score(41, Score::again).at(1, aiming).at(21, breathing);
}

/// The hands jump back, and the shoulders a little with them.
Score shot(int last_frame, float strength) {
    // All of the kick grows with the strength: 0.6 lifts the hands by 1.5, draws them back by 3
    // and turns the barrel up by 4.2 degrees. The kick is handed over apart from the poses with
    // frames. Those hold aiming at both ends, so shots can follow each other at once.
    Pose kicked = aiming_with_hands({0, 2.5f * strength, -5 * strength}, -7 * strength);
    kicked.chest.forward -= 3 * strength;
    return Score(last_frame).jolt(kicked).at(1, aiming).at(last_frame, aiming);
}
Score fire() {
    // After the kick the hands sink a little too far, 0.8 below the aim with the barrel one degree
    // down, and come back to it over the last eight frames.
    Pose kicked = aiming_with_hands({0, 3, -6}, -9), settling = aiming_with_hands({0, -0.8f, 0.5f}, 1);
    kicked.chest.forward -= 4;
    return Score(17).jolt(kicked).at(1, aiming).at(9, settling).at(17, aiming);
}
Score scatter_gun_shot() {
    // The right hand goes back by 3 only, but the left one, set after it, from 43 to 32: it draws
    // the slide. Aiming is set at 1 and again at 8, so the kick has that time for itself before
    // the hand begins to move.
    Pose pumping = aiming_with_hands({0, -2, -3}, -4);
    pumping.left_arm.hand = Point{-5, 42, 32};
    return Score(18)
        .jolt(aiming_with_hands({0, 5, -10}, -14))
        .at(1, aiming)
        .at(8, aiming)
        .at(13, pumping)
        .at(18, aiming);
}

/// The right hand holds the grip from outside, 25 beside the body's middle, and the left one bears the barrel. Locked
/// aims reckon with that hand, and turn the body past the target by as much. But flames burn what lies before the
/// body's middle: so the barrel points a little back to the right, and they meet whoever is near or far.
Score hold_beside_body(int last_frame) {
    // Both arms are set anew, so nothing of theirs is left from aiming, while the waist, the hips
    // and the feet are. The pose is the same at frames 1 and 6 and the score runs again, so once
    // it is up it holds still however long the fire lasts.
    Pose pose = aiming;
    pose.chest.twist = -24;
    pose.left_arm = {.elbow_out = 20, .hand = Point{-10, 20, 35}, .tilt = 90};
    pose.right_arm = {.elbow_out = 30, .hand = Point{-25, 26, 16}, .aside = -3, .tilt = 90};
    return Score(last_frame, Score::again).at(1, pose).at(6, pose); // up before the first flames reach the floor
}

Score reload() {
    constexpr int magazine_out = 40, magazine_in = 41;
    Pose drawn_in = aiming, at_belt = aiming, to_weapon = aiming, pushed = aiming;
    // What the four have in common: the look goes down to the hands, and the right one holds the
    // weapon nearer, with the barrel 38 degrees up. This has to come before the lines below, which
    // change single values of it.
    for (Pose* pose : {&drawn_in, &at_belt, &to_weapon, &pushed}) {
        pose->look_up = -22, pose->chest.forward = 8;
        pose->right_arm = {.elbow_out = 42, .hand = Point{-9, 34, 27}, .barrel = -38};
    }
    drawn_in.left_arm.hand = Point{-4, 28, 30};
    // The left hand goes down to the belt, 20 to the left of the middle. The chest gives up its
    // twist and the head turns 8 degrees after the hand, which would otherwise be hard to reach.
    at_belt.left_arm = {.elbow_out = 25, .hand = Point{20, 4, 9}, .barrel = 60};
    at_belt.look_left = 8, at_belt.chest.twist = 0;
    to_weapon.left_arm = {.elbow_out = 34, .hand = Point{-4, 24, 27}, .barrel = -40};
    // The left hand pushes up by 7 and the right one gives way by 2, so they meet. Four frames are
    // enough for it, against nine for the way from the belt to the weapon.
    pushed.left_arm = {.elbow_out = 34, .hand = Point{-7, 31, 27}, .barrel = -38};
    pushed.right_arm.hand = Point{-9, 32, 27};
    return Score(43)
        .at(1, aiming)
        .at(9, drawn_in)
        .at(18, at_belt)
        .at(27, to_weapon)
        .at(31, pushed)
        .at(43, aiming)
        .sound(magazine_out_frame, magazine_out)
        .sound(magazine_in_frame, magazine_in);
}

/// The back is at the wall, the weapon upright before the shoulder.
const Pose leaning{.hip = {0, 91, 0},
                   .waist = {.forward = -3},
                   .chest = {.forward = -4, .twist = 4},
                   .look_left = -16,
                   .left_foot{.x = 12, .z = 12, .outward = 14},
                   .right_foot{.x = -12, .z = 7, .outward = 14},
                   .left_arm{.forward = -8, .out = 24, .elbow = 12},
                   .right_arm{.elbow_out = 26, .hand = Point{-13, 38, 22}, .barrel = -82}};

/// With a push of the other leg, low over the ground.
Score sidestep(float side, float way = 90, int frames = 12, const Pose& from = aiming, const Pose& to = aiming,
               float turn = 0) {
    // The place of the hips is told as a share of the way, and the lean as towards where the
    // figure goes. So 11 leans into the push, and -7 leans back against the landing. One number,
    // side, turns all of it to the right when it is negative.
    const auto at = [&](float share, float height, float lean) {
        Pose pose = to;
        pose.hip = {side * way * share, height, 0};
        pose.waist.left = pose.chest.left = side * lean;
        return pose;
    };
    const auto feet = [&](Pose& pose) { // the one that goes first, and the one that pushes
        return side > 0 ? std::pair(&pose.left_foot, &pose.right_foot) : std::pair(&pose.right_foot, &pose.left_foot);
    };
    // The way is counted as the figure stands at the beginning, also when it turns: to is turned
    // on the spot first, and moved after that. The other way round, half a turn would carry it to
    // the wrong side.
    Pose there = moved(turned(to, turn), side * way, 0);
    Pose pushing = at(0.45f, 82, 11), landing = at(0.88f, 80, -7);
    pushing.turn = 0.35f * turn, landing.turn = 0.8f * turn;
    // To the left by 90, the left foot of aiming goes from 12 to 66 and is in the air, while the
    // hips are at 40.5. At the landing it has the place it keeps to the end, 102, and the right
    // foot follows in the air at 41.
    feet(pushing).first->x += side * 0.6f * way, feet(pushing).first->lifted = 10;
    feet(pushing).second->heel = 42;
    *feet(landing).first = *feet(there).first;
    feet(landing).second->x += side * 0.6f * way, feet(landing).second->lifted = 8;
    // With 12 frames the push is at 6, the landing at 9 and the end at 13; with 18 they are at 8,
    // 13 and 19. The divisions drop fractions, so a very small number of frames would let these
    // fall together.
    const int lands = 1 + 2 * frames / 3;
    return Score(frames + 1)
        .at(1, from)
        .at(1 + 5 * frames / 12, pushing)
        .at(lands, landing)
        .at(frames + 1, there)
        .step(lands);
}
/// Past the end of the wall that was behind, with the eyes on what opens; and back again.
Score lean_out(float side) { return sidestep(side, 90, 12, leaning, aiming, side * 180); }
// Undoes lean_out() with the same side. After that half turn the way back lies on the same hand as
// the way out did, so side stays and only the turn is reversed.
Score lean_back(float side) { return sidestep(side, 90, 12, aiming, leaning, side * -180); }
// Begins and ends with the back at the wall and without a turn, so it can be repeated for as long
// as the wall goes on.
Score along_wall(float side) { return sidestep(side, 90, 12, leaning, leaning); }
/// Farther than the way from cover to the wall's end.
Score out_of_cover(float side) { return sidestep(side, 150, 18, standing, aiming); }
// The same way and time as out_of_cover(), from aiming back to standing. There is no turn in
// either of them, so the figure faces the same way throughout.
Score into_cover(float side) { return sidestep(side, 150, 18, aiming, standing); }

// --- fights ----------------------------------------------------------------------------------------------------------

Score flinch() {
    // Thrown back within five frames, bent over the next seven, and ten to stand up again. The
    // feet are left as they are in standing, so the figure ends where it was and no step is
    // marked.
    Pose struck = standing, bent = standing;
    struck.hip = {0, 91, -7};
    struck.chest = {.forward = -16, .left = -6, .twist = -22};
    struck.look_up = 12;
    struck.left_arm = {.forward = 40, .out = 34, .elbow = 50};
    struck.right_arm = {.forward = 18, .out = 44, .elbow = 48};
    bent.hip = {0, 89, -3};
    bent.chest = {.forward = 15, .twist = 8};
    bent.look_up = -12;
    bent.left_arm = {.forward = 36, .out = 4, .elbow = 96, .elbow_out = 40};
    return Score(23).at(1, standing).at(6, struck).at(13, bent).at(23, standing);
}

// On the back: waist and chest lean back by 88 degrees and the hips are 13 above the floor, 34
// behind the place where the figure stood. Negative heels turn the toes up. Both ways of falling
// backwards end in this pose.
const Pose lying{.hip = {0, 13, -34},
                 .waist = {.forward = -88},
                 .chest = {.forward = -88, .twist = 6},
                 .look_up = 78,
                 .look_left = 14,
                 .left_foot{.x = 17, .z = 49, .heel = -72, .outward = 24},
                 .right_foot{.x = -13, .z = 44, .heel = -64, .outward = 28},
                 .left_arm{.forward = -8, .out = 52, .elbow = 24, .elbow_out = 90},
                 .right_arm{.forward = -8, .out = 74, .elbow = 10, .elbow_out = 50}};
/// From so many frames on: down on the hips, on the back, and still.
Score lie_down(Score score, int frame) {
    // Takes 20 frames from the given one, which must be the last but 20 of the score: 25 of 45
    // after a fall from standing, and 9 of 29 from the knee. The poses before it have to lie at
    // earlier frames. When the back has met the floor, chest, head and arms bounce a little, but
    // the hips don't.
    Pose sitting = lying, bounced = lying;
    sitting.hip = {0, 15, -33};
    sitting.waist.forward = sitting.chest.forward = -42;
    sitting.look_up = 10;
    sitting.left_foot = {.x = 15, .z = 22, .heel = -14}, sitting.right_foot = {.x = -14, .z = 16, .heel = -8};
    bounced.chest.forward = -80, bounced.look_up = 62;
    bounced.left_arm.forward = bounced.right_arm.forward = 14;
    return score.at(frame, sitting).at(frame + 7, lying).at(frame + 12, bounced).at(frame + 20, lying).step(frame + 1);
}
Score fall_and_lie() {
    // The hips go down and back in every pose, from here on 84, 46, 15 and 13 high, and 5, 22, 33
    // and 34 behind. The feet hardly move until the figure sits, so it seems to give way over them
    // instead of being carried off.
    const Pose struck{.hip = {0, 84, -5},
                      .waist = {.forward = -6},
                      .chest = {.forward = -20, .twist = -18},
                      .look_up = 22,
                      .left_foot{.x = 12, .z = 4},
                      .right_foot{.x = -12, .z = -2, .heel = 16},
                      .left_arm{.forward = 48, .out = 40, .elbow = 40},
                      .right_arm{.forward = 26, .out = 54, .elbow = 44}};
    const Pose sinking{.hip = {0, 46, -22},
                       .waist = {.forward = -24},
                       .chest = {.forward = -14, .left = 8, .twist = -8},
                       .look_up = -14,
                       .left_foot{.x = 13, .z = 6},
                       .right_foot{.x = -13, .z = 4},
                       .left_arm{.forward = 30, .out = 34, .elbow = 34},
                       .right_arm{.forward = 10, .out = 46, .elbow = 30}};
    return lie_down(Score(45).at(1, standing).at(8, struck).at(17, sinking), 25);
}
/// So that who faces a slope lies along it, and one sees all of who is looked at from behind.
Score fall_aside() { return fall_and_lie().turning(25, 90); }

/// On one knee, and no farther yet.
const Pose kneeling{.hip = {0, 48, 0},
                    .waist = {.forward = 6},
                    .chest = {.forward = 26, .twist = -10},
                    .look_up = -24,
                    .left_foot{.x = 13, .z = 26},
                    .right_foot{.x = -11, .z = -34, .heel = 62},
                    .left_arm{.forward = 34, .out = 12, .elbow = 62},
                    .right_arm{.forward = 6, .out = 24, .elbow = 20}};
Score sink_to_knee() {
    // Ends in kneeling, where kneel() and fall_from_knee() begin, so the three can follow each
    // other. The left foot is at 18 halfway, on its way from 3 to 26.
    Pose bent = standing;
    bent.hip = {0, 80, 2};
    bent.chest = {.forward = 22, .twist = 12};
    bent.look_up = -14;
    bent.left_foot.z = 18;
    bent.left_arm = {.forward = 40, .out = 6, .elbow = 84, .elbow_out = 30};
    return Score(17).at(1, standing).at(8, bent).at(17, kneeling).step(16);
}
Score kneel() {
    // Ten frames to bend further and ten back. Hips and chest alone move, so the knee and the foot
    // stay on the floor.
    Pose swaying = kneeling;
    swaying.hip.y = 47, swaying.chest = {.forward = 32, .left = 5, .twist = -4};
    return Score(21, Score::again).at(1, kneeling).at(11, swaying);
}
// From the knee it takes only eight frames until the figure sits, and the same 20 as in the long
// fall after that.
Score fall_from_knee() { return lie_down(Score(29).at(1, kneeling), 9); }
Score get_up() {
    // The left foot of rising is taken from low, so it stays where it is while the hips go up from
    // 50 to 86, and is drawn in only at the end. It begins in crouching, so what comes before
    // should leave the figure near that stance.
    Pose low = crouching, rising = standing;
    low.hip = {0, 50, 2};
    low.left_arm = {.forward = 52, .out = 26, .elbow = 8};
    low.look_up = -10;
    low.left_foot.z = 17;
    rising.hip = {0, 86, 2};
    rising.chest = {.forward = 18};
    rising.left_foot = low.left_foot;
    return Score(31).at(1, crouching).at(8, low).at(22, rising).at(31, standing).step(2);
}

Score strike() {
    // The blow comes out of the chest: it turns from -42 to 46 degrees in the four frames to the
    // hit, and on to 60. The arm passes the middle of the body, hence its negative out. Meanwhile
    // the left foot goes from 16 to 38 and the right one stays at -14, where it pushes with its
    // heel up.
    const Pose drawn_back{.hip = {0, 90, -5},
                          .waist = {.forward = -2, .twist = -16},
                          .chest = {.forward = -5, .twist = -42},
                          .left_foot{.x = 12, .z = 16},
                          .right_foot{.x = -12, .z = -14, .outward = 30},
                          .left_arm{.forward = 52, .out = 8, .elbow = 62, .elbow_out = 34},
                          .right_arm{.forward = -22, .out = 72, .elbow = 104}};
    const Pose hit{.hip = {2, 84, 15},
                   .waist = {.forward = 10, .twist = 18},
                   .chest = {.forward = 20, .twist = 46},
                   .left_foot{.x = 12, .z = 38, .outward = 4},
                   .right_foot{.x = -12, .z = -14, .heel = 36, .outward = 20},
                   .left_arm{.forward = -28, .out = 18, .elbow = 72},
                   .right_arm{.forward = 88, .out = -12, .elbow = 10, .elbow_out = 40}};
    Pose through = hit;
    through.hip = {3, 83, 17};
    through.chest = {.forward = 26, .twist = 60};
    through.right_arm = {.forward = 58, .out = -34, .elbow = 34, .elbow_out = 40};
    Pose back = standing;
    back.hip = {0, 91, 5};
    back.left_foot = {.x = 12, .z = 20, .lifted = 4, .heel = 10};
    // And a step back, from where the next blow begins: who strikes only does so when somebody comes into his reach.
    constexpr float way_back = -70;
    // Halfway back, the left foot is already over the place where it ends, -70 + 3, and the right
    // one still stands at -14. So they go one after the other. The whole score leaves the figure
    // 70 behind where it began, and whoever plays it has to reckon with that.
    Pose stepping = moved(standing, 0, way_back / 2);
    stepping.hip.y = 91;
    stepping.left_foot = {.x = 12, .z = way_back + 3, .lifted = 4, .heel = 10};
    stepping.right_foot = {.x = -11, .z = -14, .outward = 10};
    return Score(35)
        .at(1, standing)
        .at(7, drawn_back)
        .at(11, hit)
        .at(15, through)
        .at(21, back)
        .at(28, stepping)
        .at(35, moved(standing, 0, way_back))
        .step(34);
}
Score strike_with_pole() {
    // The pole points up and back over the head, at -115 degrees. Five frames later it is at 22, a
    // swing of 137 degrees, and the left hand is ahead of the right one along it. Both barrels
    // have to stay equal in each pose, since both hands hold the same pole.
    const Pose raised{.hip = {0, 92, -3},
                      .waist = {.forward = -4},
                      .chest = {.forward = -14, .twist = -10},
                      .look_up = -4,
                      .left_foot{.x = 12, .z = 12},
                      .right_foot{.x = -12, .z = -12, .outward = 24},
                      .left_arm{.elbow_out = 30, .hand = Point{2, 76, 12}, .barrel = -115},
                      .right_arm{.elbow_out = 30, .hand = Point{-8, 80, 4}, .barrel = -115}};
    const Pose down{.hip = {0, 80, 16},
                    .waist = {.forward = 16},
                    .chest = {.forward = 32},
                    .look_up = -8,
                    .left_foot{.x = 12, .z = 40},
                    .right_foot{.x = -12, .z = -12, .heel = 38, .outward = 20},
                    .left_arm{.elbow_out = 22, .hand = Point{-2, 18, 56}, .barrel = 22},
                    .right_arm{.elbow_out = 22, .hand = Point{-7, 20, 46}, .barrel = 22}};
    Pose bounced = down;
    // The pole springs back by 12 degrees after the blow, and the hips and the chest follow it up
    // a little.
    bounced.hip.y = 82, bounced.chest.forward = 28;
    bounced.left_arm.barrel = bounced.right_arm.barrel = 10;
    Pose lifting = raised, lowering = down; // so that the hands turn over before the body
    lifting.chest.forward = -4;
    lifting.left_arm.hand = Point{0, 38, 33}, lifting.right_arm.hand = Point{-8, 42, 30};
    lifting.left_arm.barrel = lifting.right_arm.barrel = -45;
    lowering.hip = {0, 86, 8}, lowering.chest.forward = 18;
    lowering.left_arm.hand = Point{0, 8, 38}, lowering.right_arm.hand = Point{-9, 8, 32};
    lowering.left_arm.barrel = lowering.right_arm.barrel = 50;
    return Score(34)
        .at(1, standing)
        .at(6, lifting)
        .at(11, raised)
        .at(16, down)
        .at(20, bounced)
        .at(27, lowering)
        .at(34, standing);
}
Score throw_something() {
    // The left foot is set to 24 for all three poses at once, so it stands firm from the drawing
    // back until the arm has swung through. The right heel is up as soon as the weight goes over
    // to the left.
    Pose drawn_back = standing, thrown = standing, through = standing;
    drawn_back.hip = {0, 90, -6};
    drawn_back.chest = {.forward = -12, .left = -8, .twist = -44};
    drawn_back.left_foot.z = thrown.left_foot.z = through.left_foot.z = 24;
    drawn_back.left_arm = {.forward = 78, .out = 12, .elbow = 16};
    drawn_back.right_arm = {.forward = 30, .out = 96, .elbow = 108};
    // At frame 16 the right arm is high and nearly straight, 138 degrees forward; five frames
    // before, it was bent by 108 behind the shoulder. The chest turns by 78 degrees in the same
    // time.
    thrown.hip = {0, 87, 10};
    thrown.chest = {.forward = 14, .left = 6, .twist = 34};
    thrown.right_foot.heel = through.right_foot.heel = 32;
    thrown.left_arm = {.forward = -10, .out = 22, .elbow = 58};
    thrown.right_arm = {.forward = 138, .out = 8, .elbow = 12};
    through.hip = {0, 86, 12};
    through.chest = {.forward = 27, .twist = 44};
    through.left_arm = {.forward = -24, .out = 20, .elbow = 40};
    through.right_arm = {.forward = 44, .out = -20, .elbow = 12};
    return Score(33).at(1, standing).at(11, drawn_back).at(16, thrown).at(21, through).at(33, standing);
}

// --- things and walls ------------------------------------------------------------------------------------------------

Score reach_out() {
    // The hand touches at 15, where it is heard, and stays until 23 with only the elbow giving way
    // by 6 degrees. The chest turns by -18, which brings the left shoulder forward and lets the
    // arm reach farther.
    Pose drawing = standing, touching = standing;
    drawing.left_arm = {.forward = 18, .out = 16, .elbow = 84};
    drawing.chest = {.forward = 3, .twist = 6};
    touching.hip = {0, 92, 4};
    touching.chest = {.forward = 13, .twist = -18};
    touching.look_up = -14;
    touching.left_arm = {.forward = 62, .out = -4, .elbow = 18, .elbow_out = 20};
    Pose holding = touching;
    holding.left_arm.elbow = 24;
    return Score(37)
        .at(1, standing)
        .at(8, drawing)
        .at(15, touching)
        .at(23, holding)
        .at(37, standing)
        .sound(15, game::AnimationEventKind::hand_sound);
}

// Only the stance changes; the figure has to be at the wall already. It ends in leaning, where
// lean_out() and along_wall() begin.
Score back_to_wall() { return Score(17).at(1, standing).at(17, leaning); }

/// A hand opens the door, and two steps lead through.
Score through_door() {
    // Tells only what changes from pose to pose. Hips and feet are counted from where the figure
    // stood at first, so a foot that bears the weight is given the same place again and again.
    const auto at = [](float z, float height, Pose::Foot left, Pose::Foot right, Pose::Arm hand, float lean) {
        Pose pose = standing;
        pose.hip = {0, height, z};
        pose.left_foot = left, pose.right_foot = right;
        pose.left_arm = hand;
        pose.chest.forward = lean;
        return pose;
    };
    const Pose::Foot left = standing.left_foot, right = standing.right_foot;
    const Pose::Arm pushing{.forward = 74, .out = 4, .elbow = 14, .elbow_out = 20}, hanging = standing.left_arm;
    // These are the places of the two steps. The right foot is down at 46 from frame 25 to 38, and
    // then the left one at 100 and a little more, as it is 3 ahead in standing. Both steps are
    // marked when their foot comes down. The hips end at 100, so the figure is that much farther.
    const float first = 46, second = 100;
    Pose there = advanced(standing, second);
    return Score(45)
        .at(1, standing)
        .at(8, at(2, 92.5f, left, right, pushing, 6))
        .at(13, at(6, 92, left, right, pushing, 9))
        .at(19, at(22, 91.5f, left, {.x = -9, .z = 24, .lifted = 7, .heel = 18}, {.forward = 50, .elbow = 34}, 8))
        .at(25, at(42, 91.4f, {.x = 12, .z = 3, .heel = 34, .outward = 12}, {.x = -9, .z = first}, hanging, 6))
        .at(32, at(66, 92.6f, {.x = 9, .z = 64, .lifted = 7, .heel = 14}, {.x = -9, .z = first}, hanging, 5))
        .at(38, at(88, 91.8f, advanced(standing, second).left_foot, {.x = -9, .z = first, .heel = 36}, hanging, 4))
        .at(45, there)
        .step(25, true)
        .step(38, true);
}

/// On hands and knees through a hole that is no higher than a table.
Score crawl_through() {
    constexpr float whole_way = 140;
    // Knees and hands go crosswise: what the left leg is ahead, the left arm is behind. With 42
    // and 10, the left foot is at 18 and the right one at -2, while the left arm is at 4 degrees
    // and the right one at 24.
    const auto low = [](float z, float left_ahead) {
        return Pose{.hip = {0, 44, z},
                    .waist = {.forward = 20},
                    .chest = {.forward = 66},
                    .left_foot{.x = 11, .z = z - 34 + left_ahead, .heel = 60},
                    .right_foot{.x = -11, .z = z - 34 - left_ahead, .heel = 60},
                    .left_arm{.forward = 14 - left_ahead, .out = 6, .elbow = 6},
                    .right_arm{.forward = 14 + left_ahead, .out = 6, .elbow = 6}};
    };
    // The sides change every seven frames, while the hips go 28 farther each time. The first and
    // the last of the low poses have both sides level, since standing comes before and after them.
    return Score(46)
        .at(1, standing)
        .at(10, low(14, 0))
        .at(17, low(42, 10))
        .at(24, low(70, -10))
        .at(31, low(98, 10))
        .at(37, low(118, 0))
        .at(46, advanced(standing, whole_way))
        .sound(10, game::AnimationEventKind::hand_sound)
        .step(24, true)
        .step(40, true);
}

/// Over the edge and down on both hands, until the hips are as high as it.
Score climb_over_edge() {
    // A sole that is lifted by less than nothing is below the floor on which the figure stood.
    // From here the feet go down to -28 and then to -90, while the hips pass the edge and sink to
    // 0, the height of that floor.
    const Pose bending{.hip = {0, 52, 12},
                       .waist = {.forward = 24},
                       .chest = {.forward = 52},
                       .look_up = -30,
                       .left_foot{.x = 12, .z = 16},
                       .right_foot{.x = -12, .z = 6, .heel = 36},
                       .left_arm{.forward = 58, .out = 14, .elbow = 4},
                       .right_arm{.forward = 58, .out = 14, .elbow = 4}};
    const Pose sliding{.hip = {0, 26, 44},
                       .waist = {.forward = -8},
                       .chest = {.forward = 8},
                       .look_up = -36,
                       .left_foot{.x = 11, .z = 66, .lifted = -28, .heel = 24},
                       .right_foot{.x = -11, .z = 60, .lifted = -22, .heel = 28},
                       .left_arm{.forward = -34, .out = 18, .elbow = 20},
                       .right_arm{.forward = -34, .out = 18, .elbow = 20}};
    const Pose hanging{.hip = {0, 0, 62},
                       .waist = {.forward = 2},
                       .chest = {.forward = 4},
                       .look_up = -26,
                       .left_foot{.x = 11, .z = 66, .lifted = -90, .heel = 34},
                       .right_foot{.x = -11, .z = 62, .lifted = -86, .heel = 40},
                       .left_arm{.forward = -58, .out = 26, .elbow = 26},
                       .right_arm{.forward = -58, .out = 26, .elbow = 26}};
    // Ends in the air on purpose, and without a step: what follows is a fall, whose poses have
    // their hips at height 0 too. The hands are heard at 9, shortly before they bear the weight.
    return Score(31)
        .at(1, standing)
        .at(11, bending)
        .at(21, sliding)
        .at(31, hanging)
        .sound(9, game::AnimationEventKind::hand_sound);
}

/// Falls with open arms. Its place is that of the hips.
Score drop() {
    // With the hips at 0, the feet are told from there: 84 and 78 below. There is no floor in this
    // score, so its heights can't be compared with those of a figure that stands.
    const Pose falling{.hip = {0, 0, 0},
                       .waist = {.forward = 4},
                       .chest = {.forward = 10},
                       .look_up = -22,
                       .left_foot{.x = 12, .z = 10, .lifted = -84, .heel = 22},
                       .right_foot{.x = -12, .z = -8, .lifted = -78, .heel = 44},
                       .left_arm{.forward = 24, .out = 74, .elbow = 26},
                       .right_arm{.forward = 10, .out = 62, .elbow = 34}};
    Pose rowing = falling;
    rowing.left_arm = {.forward = -10, .out = 88, .elbow = 18};
    rowing.right_arm = {.forward = 32, .out = 80, .elbow = 24};
    rowing.left_foot.z = 4, rowing.right_foot.z = 0;
    return Score(17, Score::again).at(1, falling).at(9, rowing);
}

/// A quarter to the left: the left foot goes first, and the eyes before it.
Score turn_left() {
    // The look is ahead of the body: 38 degrees of turn and 34 of the head make 72, then 72 and 14
    // make 86, and in the end the body has all 90 and the head none.
    Pose half = standing;
    const Pose there = turned(standing, 90);
    half.hip = {1, 92, 0};
    half.turn = 38;
    half.look_left = 34;
    half.chest.twist = 10;
    half.left_foot = {.x = 8, .z = -9, .lifted = 3, .heel = 12, .outward = 30};
    half.right_foot.outward = 10 + 38; // it still stands as it did
    // Taken from the pose at the end, so the left foot has its last place already while the right
    // one is still in the air. The two steps are marked in that order, at 13 and 22.
    Pose closing = there;
    closing.hip = {-1, 92, 0};
    closing.turn = 72;
    closing.look_left = 14;
    closing.left_foot.outward = 30;
    closing.right_foot = {.x = -8, .z = 8, .lifted = 3, .heel = 14, .outward = 16};
    return Score(23).at(1, standing).at(9, half).at(16, closing).at(23, there).step(13, true).step(22, true);
}

} // namespace

const std::vector<Score>& motions() {
    // A stance with the hips 20 lower, for the last two scores of the list: they take breathing
    // and looking about from above and stand with bent knees.
    Pose lower = standing;
    lower.hip.y -= 20;
    // Built once, at the first call, and kept until the program ends, so references to it stay
    // good. A score has no name in here and is known by its place alone: one that is put in
    // between moves all behind it. What is added belongs where its number says.
    static const std::vector<Score> all{stand(),
                                        crouch(),
                                        walk(),
                                        walk().mirrored(),
                                        run(),
                                        run().mirrored(),
                                        stairs(),
                                        stairs().mirrored(),
                                        raise_weapon(),
                                        hold_weapon(),
                                        lower_weapon(),
                                        fire(),
                                        reload(),
                                        flinch(),
                                        fall_and_lie(),
                                        get_up(),
                                        strike(),
                                        strike_with_pole(),
                                        reach_out(),
                                        throw_something(),
                                        climb_over_edge(),
                                        back_to_wall(),
                                        through_door(),
                                        look_about(),
                                        drop(),
                                        turn_left(),
                                        turn_left().mirrored(),
                                        shot(7, 1),
                                        shot(5, 0.6f),
                                        scatter_gun_shot(),
                                        sidestep(-1),
                                        sidestep(1),
                                        Score(17, Score::again).at(1, standing),
                                        crouch_briefly(),
                                        Score(17, Score::again).at(1, aiming),
                                        raise_weapon().standing_as(crouching),
                                        lower_weapon().standing_as(crouching),
                                        Score(17, Score::again).at(1, aiming).standing_as(crouching),
                                        shot(7, 1).standing_as(crouching),
                                        shot(5, 0.6f).standing_as(crouching),
                                        scatter_gun_shot().standing_as(crouching),
                                        out_of_cover(-1),
                                        out_of_cover(1),
                                        into_cover(-1),
                                        into_cover(1),
                                        crawl_through(),
                                        crouched_walk(),
                                        crouched_walk().mirrored(),
                                        first_step(standing, walk().mirrored(), 12),
                                        first_step(standing, run().mirrored(), 8),
                                        first_step(crouching, crouched_walk().mirrored(), 12),
                                        lean_out(-1),
                                        lean_out(1),
                                        lean_back(-1),
                                        lean_back(1),
                                        Score(17, Score::again).at(1, aiming).at_once(),
                                        Score(17, Score::again).at(1, aiming).standing_as(crouching).at_once(),
                                        Score(17, Score::again).at(1, leaning).at_once(),
                                        along_wall(-1),
                                        along_wall(1),
                                        sink_to_knee(),
                                        kneel(),
                                        fall_from_knee(),
                                        fall_aside(),
                                        roll(),
                                        hold_beside_body(10),
                                        hold_beside_body(10).standing_as(crouching),
                                        hold_beside_body(17),
                                        hold_beside_body(17).standing_as(crouching),
                                        stand().standing_as(lower),
                                        look_about().standing_as(lower)};
    return all;
}

int motion_of(int animation) {
    using namespace game::motions;
    // One motion and all animations of the game that it stands for. Each of these comes in ways to
    // hold a weapon, upright and crouched. If no motion is named for crouching, the upright one
    // serves for both; this works because motion is set before crouched.
    struct Copies {
        int motion;
        std::vector<game::CharacterMotion> originals;
        int crouched = motion;
    };
    // What the game's code asks for. The first that has the number counts.
    static const std::vector<Copies> all{
        {Motion::look_about, {stands_at_ease, fidgets, {turns_to_target.both_hands.crouched}}},
        {Motion::stand_briefly, {stands, turns_to_target, steps_back}, Motion::crouch},
        {Motion::stand_briefly, {std::begin(shifts_feet), std::end(shifts_feet)}, Motion::crouch},
        {Motion::stand_briefly, {turns_to_left_wall, turns_to_right_wall}},
        {Motion::stand_briefly, {{has_pushed_door}, {has_pulled_door}, {comes_in_pushing}, {comes_in_pulling}}},
        {Motion::crouch, {goes_down}},
        {Motion::walk_right_first, {walks_ahead}, Motion::crouch},
        {Motion::walk_left_first, {walks_far_left, walks_far_right}, Motion::crouch},
        {Motion::walk_right_first, {steps_nearer}, Motion::walk_left_first},
        {Motion::run_right_first, {runs_ahead}, Motion::crouch},
        {Motion::run_left_first, {runs_far_left, runs_far_right}, Motion::crouch},
        {Motion::stairs_right_first, {walks_on_stairs}},
        {Motion::stairs_left_first, {runs_on_stairs}},
        {Motion::step_right, {steps_right}, Motion::crouch},
        {Motion::step_left, {steps_left}, Motion::crouch},
        {Motion::step_right, {steps_aside_right}},
        {Motion::step_left, {steps_aside_left}},
        {Motion::hold_weapon, {{kneels_down}, {kneels_again}}},
        {Motion::aim_briefly, {aims, {aims_carefully}, aims_past_wall}},
        {Motion::fire, {{fires}}},
        {Motion::reload, {reloads, waits_behind_wall}},
        // Enemies in cover face their wall, and step past its end.
        {Motion::out_of_cover_right, {leans_out_from_left_wall}},
        {Motion::out_of_cover_left, {leans_out_from_right_wall}},
        {Motion::into_cover_right, {leans_back_to_right_wall}},
        {Motion::into_cover_left, {leans_back_to_left_wall}},
        {Motion::back_to_wall, {{turns_to_wall_with_launcher}}},
        {Motion::strike, {strikes}},
        {Motion::strike_with_pole, {strikes_from_behind, strikes_with_pole}},
        {Motion::flinch, {staggers, staggers_forward, {staggers_on_knee}, {dies_alone}}}, // then the story has her fall
        {Motion::fall_and_lie, {is_knocked_down, {lies}, {hits_ground}}},
        {Motion::fall_aside, {{dies_in_match}, {dies_by_blast}, {dies_otherwise}, dies_from_behind}},
        {Motion::get_up, {{turns_about_on_floor}, {gets_up}, {gets_up_from_knee}, {lands}, {lands_too}}},
        {Motion::climb_over_edge, {{climbs_over_edge}, {lets_himself_down}, {lets_himself_down_too}, {loses_balance}}},
        {Motion::drop, {{drops}, {drops_too}, {falls}}},
        {Motion::through_door, {{pushes_door}, {pulls_door}, {pushes_both_leaves}, {slides_door}, {slides_large_door}}},
        {Motion::crawl_through, {crawls_in, crawls_out}},
        {Motion::reach_out,
         {stops_behind_door, uses_second_switch, leaves_by_tool, takes_item, takes_item_from_above,
          takes_item_from_floor, uses_tool}},
        {Motion::reach_out, {{uses_switch}, {mans_gun}}},
        {Motion::throw_something, {throws}},
    };
    // Numbers up to the last motion are motions already and come back as they are. So the table is
    // asked only for higher ones, and an original with a number in that range would never be
    // found.
    if (animation <= Motion::last) return animation;
    // The order of the table decides. The crouched number of turns_to_target with both hands is in
    // its first line, for looking about; if that line came after the next one, the same number
    // would give a crouch. Within an original, upright is asked before crouched. With walks_ahead,
    // the first gives the walk and the second Motion::crouch.
    for (const Copies& copies : all) {
        for (const game::CharacterMotion& original : copies.originals) {
            for (const auto& way : {original.one_hand, original.both_hands, original.launcher}) {
                if (way.upright == animation) return copies.motion;
                if (way.crouched == animation) return copies.crouched;
            }
        }
    }
    // An animation that isn't in the table just stands, so a new one shows as a figure that
    // doesn't move and not as an error.
    return Motion::stand;
}

} // namespace cartridge

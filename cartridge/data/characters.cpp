/// What figures go by: their limbs, how they lead into an animation, walk and breathe, and the light on them.
#include "cartridge/figures/motions.hpp"
#include "cartridge/image.hpp"

#include "game/characters/animation_tracks.hpp"
#include "game/characters/animations.hpp"
#include "game/characters/body_pose.hpp"
#include "game/characters/character_drawing.hpp"
#include "game/characters/character_sounds.hpp"
#include "game/characters/limb_layouts.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/shadows.hpp"
#include "game/characters/skeleton.hpp"
#include "game/characters/stances.hpp"
#include "game/characters/strips.hpp"

#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game;

namespace {

constexpr double pi = std::numbers::pi, quarter_turn = pi / 2;

// --- the skeleton ----------------------------------------------------------------------------------------------------

void put_limbs(const LimbLayout& layout) {
    // Where a limb begins, measured from the bone it hangs on: along that bone, and aside from it.
    // Aside is positive on the figure's left and negative on its right, as the two thighs show
    // with 9 and -9.
    struct Place {
        Bone::Number bone;
        float along, aside;
    };
    // A bone's length is the "along" of the limb that follows it. The foot of a stretched leg is
    // therefore 44 + 44 = 88 from the hip. Changing a length here moves the next joint on both
    // sides of the body.
    constexpr float thigh = 44, shin = 44, upper_arm = 26, forearm = 24;
    constexpr Place places[]{
        {Bone::left_thigh, 0, 9},
        {Bone::left_shin, thigh, 0},
        {Bone::left_foot, shin, 0},
        {Bone::right_thigh, 0, -9},
        {Bone::right_shin, thigh, 0},
        {Bone::right_foot, shin, 0},
        {Bone::head, 56, 0},
        {Bone::left_upper_arm, 48, 17},
        {Bone::left_forearm, upper_arm, 0},
        {Bone::left_hand, forearm, 0},
        {Bone::right_upper_arm, 48, -17},
        {Bone::right_forearm, upper_arm, 0},
        {Bone::right_hand, forearm, 0},
        {Bone::waist, 0, 0},
        {Bone::chest, 0, 0},
    };
    // Rows are stored by their bone, so their order is free, but there has to be one for each. The
    // check counts rows only: a bone named twice would pass and leave another without its place.
    static_assert(std::size(places) == bone_model_count);
    for (const Place& place : places) {
        layout[place.bone].along = place.along;
        layout[place.bone].aside = place.aside;
    }
}

/// All figures have the same limbs, so that animations fit without more ado.
void put_fits() {
    constexpr double height = 1;
    animation_start_constants->first_frame = 1;
    animation_start_constants->layout_1_height = animation_start_constants->layout_2_height = height;
    leg_fits->layout_1_height = leg_fits->layout_2_height = height;
    for (const LimbFit* fit : {&*leg_fits->left, &*leg_fits->right, &*arm_fits->left, &*arm_fits->right}) {
        // Beginnings at 0 and reaches of 1 make the layouts equal, so comparing any two of them
        // gives no shift and a ratio of 1. A reach of 0 would leave nothing to divide by.
        for (const LimbFit::Begin* begin : {&*fit->animated, &*fit->layout_2->begin, &*fit->other_layout->begin})
            begin->along = begin->aside = 0.0;
        fit->layout_2->reach = fit->other_layout->reach = fit->animated_reach = 1.0;
    }
}

// The bounds lie evenly around 1, the size at rest. A depth of 0.04 gives 0.96 to 1.04, which is
// 32 steps of 0.0025 from one end to the other; a depth of 0.02 takes 16. Deeper breaths thus last
// longer at the same step.
void put_breath(const BreathBounds& bounds, double depth) {
    bounds.largest = 1 + depth;
    bounds.smallest = 1 - depth;
    bounds.step_in = -0.0025;
    bounds.step_out = 0.0025;
}

void skeleton() {
    put_limbs(*limb_layout_0);
    put_limbs(*limb_layout_1);
    put_limbs(*limb_layout_2);
    put_fits();
    put_breath(*breath_constants->in_play, 0.04);
    put_breath(*breath_constants->otherwise, 0.02);
    breath_constants->slowest = 2.5;
    breath_constants->calming = 0.01;
    breath_constants->waist_share = 2;

    // Whom she watches may be behind her: with more she would throw her head back to see him.
    constexpr double farthest = 0.25, fastest = 0.05;
    // About 14 degrees to either side of the middle. At 0.05 a step the head needs five steps from
    // the middle to a limit, and ten from one limit to the other.
    head_limits->farthest_down = -farthest;
    head_limits->kept_down = head_limits->farthest_up = farthest;
    head_limits->fastest_right = -fastest;
    head_limits->step_right = head_limits->fastest_left = fastest;

    floor_limits->followed = 60;
    floor_limits->step = 30;
    floor_limits->ankle_height = 8;
    floor_limits->hip_height = 12;
}

// --- animations ------------------------------------------------------------------------------------------------------

void animations() {
    // This sets each track to the plain case. The lines below replace the entries of points and of
    // the heading, so the loop has to come before them.
    for (u32 i = 0; i < track_blends.count; ++i) track_blends[i] = TrackBlend::from_value;
    constexpr u8 points[]{Track::hip,   Track::waist, Track::left_leg + Track::end, Track::right_leg + Track::end,
                          Track::chest, Track::look,  Track::left_arm + Track::end, Track::right_arm + Track::end};
    // Each number in the list is the first of three tracks, for x, y and z in that order. The sum
    // relies on the three from_point values following one another in TrackBlend: axis 2 gives
    // from_point_x + 2, the one for z.
    for (const u8 point : points)
        for (u8 axis = 0; axis < 3; ++axis)
            track_blends[point + axis] = TrackBlend(u8(TrackBlend::from_point_x) + axis);
    track_blends[Track::hip_turns + 1] = TrackBlend::from_heading;

    track_constants->square_factor = 3;
    track_constants->one = track_constants->slope_factor = track_constants->whole = 1;
    track_constants->half = 0.5;
    track_constants->key_scale = 0.1;

    still_frame = still_motion_frame = pose_constants->still_frame = 1.0;
    pose_constants->whole_turn = 2 * pi;
    pose_constants->least_heading = 0;
    pose_constants->onto_stairs = pose_constants->off_stairs = 30;
}

/// Each step is followed by the other foot's.
void steps() {
    using enum Motion::Number;
    // The motion numbers are narrowed to 16 bits here, as the pairs store them, so a number has to
    // fit into an s16.
    const auto put = [](const StepPair& pair, Motion::Number left, Motion::Number right) {
        pair.left_first = s16(left);
        pair.right_first = s16(right);
    };
    // Stairs are the common case and fill the whole table first. Rows 2 and 5 then become crouched
    // walks, and rows 4 and 8 get the stairs with the feet exchanged. The two later loops would be
    // undone if this one came after them.
    for (u32 i = 0; i < walk_pairs.count; ++i) put(walk_pairs[i], stairs_left_first, stairs_right_first);
    for (const u32 crouched : {2, 5}) put(walk_pairs[crouched], crouched_walk_left_first, crouched_walk_right_first);
    for (const u32 in_scenes : {4, 8}) put(walk_pairs[in_scenes], stairs_right_first, stairs_left_first);
    for (u32 i = 0; i < run_pairs.count; ++i) put(run_pairs[i], run_left_first, run_right_first);

    // The tables below hold pointers to these three pairs and not copies. Writing to a pair
    // through one table entry therefore changes every entry that points to it.
    const Ptr<StepPair> crouched = place<StepPair>(), walk = place<StepPair>(), run = place<StepPair>();
    put(*crouched, crouched_walk_left_first, crouched_walk_right_first);
    put(*walk, walk_left_first, walk_right_first);
    put(*run, run_left_first, run_right_first);
    // In each table, who crouches comes first.
    const auto put_rows = [&](const auto& table, u32 gaits, Ptr<StepPair> upright) {
        // With three gaits, entries 0, 3 and 6 point to the crouched pair and 1, 2, 4 and 5 to the
        // upright one. With two gaits they alternate.
        for (u32 i = 0; i < table.count; ++i) table[i] = i % gaits == 0 ? crouched : upright;
    };
    put_rows(walks, 2, walk);
    put_rows(walks_with_lamp, 2, walk);
    put_rows(runs, 3, run);
    put_rows(runs_with_lamp, 3, run);
    run_speed = 33;
    door_animations->one_hand = door_animations->long_gun = door_animations->launcher = s16(through_door);
}

// --- strips ----------------------------------------------------------------------------------------------------------

/// Which way a strip's corner faces, 90 long: x to the figure's left, y up, z forward.
Point facing(u8 corner) {
    // Corners lie between the main directions, a quarter turn apart: 0 is ahead to the left, 1
    // behind to the left, 2 behind to the right and 3 ahead to the right. Corner 0 is at 45
    // degrees and gives about (63.6, 0, 63.6).
    const double heading = quarter_turn * (corner + 0.5);
    return {float(90 * std::sin(heading)), 0, float(90 * std::cos(heading))};
}
// Rounds to signed bytes, so 63.6 becomes 64. No part of a direction may go beyond 127, which a
// length of 90 cannot do.
void put(const StripCorner& direction, Point way) {
    direction.place[0] = s8(std::lround(way.x));
    direction.place[1] = s8(std::lround(way.y));
    direction.place[2] = s8(std::lround(way.z));
}

void strip_directions() {
    // By vertex, in the frame of a figure that stands.
    constexpr u8 corners[16]{0, 1, 1, 0, 1, 2, 2, 1, 2, 3, 3, 2, 3, 0, 0, 3};
    // Each four vertices make one side of the strip, between two neighbouring corners: 0 and 1, 1
    // and 2, 2 and 3, and at last 3 and 0, which closes the ring.
    for (const Ptr<StripCorner> directions :
         {Ptr<StripCorner>(belly_directions), Ptr<StripCorner>(right_elbow_directions),
          Ptr<StripCorner>(left_elbow_directions)})
        for (s32 i = 0; i < 16; ++i) put(directions[i], facing(corners[i]));

    // In the frames of the bones behind and before the joint. The waist's x is up, its y forward and its z to the left;
    // a leg's x is down, its y forward and its z to the right.
    struct Entry {
        u8 corner;
        bool is_before;
    };
    // Each corner comes twice, once for either bone at the joint. The order is that of the
    // vertices in the strip, so it cannot be changed here alone.
    constexpr Entry entries[]{{0, false}, {1, false}, {1, true},  {0, true},
                              {2, false}, {2, true},  {3, false}, {3, true}};
    const auto put_leg = [&](Ptr<StripCorner> directions, bool begins_at_waist) {
        for (const Entry& entry : entries) {
            const Point way = facing(entry.corner);
            // Only a hip has the waist before its joint; at a knee both bones are parts of the
            // leg. Corner 0 becomes (0, 64, 64) in the waist's frame and (0, 64, -64) in a leg's,
            // since their z point to opposite sides.
            const bool in_waist = begins_at_waist && entry.is_before;
            put(*directions++, {0, way.z, in_waist ? way.x : -way.x});
        }
    };
    put_leg(right_hip_directions, true);
    put_leg(left_hip_directions, true);
    put_leg(right_knee_directions, false);
    put_leg(left_knee_directions, false);
}

// --- shadows ---------------------------------------------------------------------------------------------------------

void shadows() {
    constexpr double over_ground = 2; // and over the paths and carpets, which lie at 1
    const ShadowShape& shape = *shadow_shape;
    for (const ShadowShape::Foot* foot : {&*shape.left, &*shape.right}) {
        foot->height = foot->other_height = over_ground;
        foot->x = -30;
        foot->other_x = 30;
        foot->z = foot->other_z = -34;
    }
    shape.middle->height = shape.middle->other_height = over_ground;
    shape.middle->x = -36;
    shape.middle->other_x = 36;

    struct Texel {
        s16 x, y;
    };
    // Vertices 0 to 3 take the upper half of the image, rows 0 to 8, and vertices 4 to 7 the lower
    // one, rows 8 to 16. Both halves have row 8 where they meet, so no seam shows.
    constexpr Texel texels[8]{{16, 0}, {16, 8}, {0, 8}, {0, 0}, {0, 16}, {0, 8}, {16, 8}, {16, 16}};
    for (u32 player = 0; player < shadow_vertices.count; ++player) {
        for (s32 corner = 0; corner < 8; ++corner) {
            const Vertex& vertex = shadow_vertices[player].vertices[corner];
            // Texture places are stored with 64 to a texel, so 16 becomes 1024.
            vertex.texture[0] = s16(texels[corner].x * 64);
            vertex.texture[1] = s16(texels[corner].y * 64);
            vertex.colour[3] = 255;
        }
    }
    footprint_constants->height = footprint_constants->first_height = over_ground;
    footprint_constants->model_size = 50;
}

// --- light and sound -------------------------------------------------------------------------------------------------

void light() {
    struct Lamp {
        u8 red, green, blue;
        LampColour::Mode mode;
    };
    constexpr Lamp lamps[]{{255, 190, 110, LampColour::all_round},
                           {120, 150, 255, LampColour::all_round},
                           {255, 90, 60, LampColour::one_way}};
    for (u32 i = 0; i < std::size(lamps); ++i) {
        const Lamp& lamp = lamps[i];
        s32 channel = 0;
        for (const u8 value : {lamp.red, lamp.green, lamp.blue}) lamp_colours[i].colour[channel++] = value;
        lamp_colours[i].mode = u8(lamp.mode);
    }

    const ZoneLampStrength& strength = *zone_lamp_strength;
    // A light that is 1 at the lamp and loses a 500th for each unit of distance is down to a half
    // at 250 and to nothing at 500.
    strength.loss = 1.0 / 500;
    strength.at_lamp = 1;
    for (s32 i = 0; i < 3; ++i) strength.brightest[i] = 255.0;
    // 127 is the most that a signed byte can hold, and so the longest direction that fits into
    // one.
    strength.direction_length = shot_flash->direction_length = 127;
    strength.added_heading = 0;
    own_lamp_direction_length = 127.0f;
    shot_flash->dark_frames = 12;
    shot_flash->first_frame = 2;
}

void sound() {
    const CharacterSoundConstants& sounds = *character_sound_constants;
    sounds.at_camera = 1;
    sounds.loss = 1.0 / 2000;
    sounds.muffled_on_left = sounds.muffled_on_right = sounds.behind_on_left = quarter_turn;
    sounds.behind_on_right = -quarter_turn;
    sounds.muffled_share = 0.75;
    sounds.loudest = 127;
    // An angle counts 64 for each quarter turn, added to where the slope starts. The one for
    // sounds ahead starts at the middle, 64, and so spans 0 to 128 between a quarter turn to one
    // side and to the other.
    const auto slope = [](const CharacterSoundConstants::Slope& slope, double addend) {
        slope.factor = 64;
        slope.divisor = quarter_turn;
        slope.addend = addend;
    };
    slope(*sounds.left, -64);
    slope(*sounds.right, 192);
    slope(*sounds.ahead, 64);
}

} // namespace

// Each part fills tables of its own and reads none of the others', so they can run in any order.
void characters_data() {
    skeleton();
    animations();
    steps();
    strip_directions();
    shadows();
    light();
    sound();
}

} // namespace cartridge

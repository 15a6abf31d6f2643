/// What a figure does in a scene, frame after frame. It begins when `scene_action` is set; when it is over, that
/// completes what the script waits for, and the figure stands idle.
#pragma once

#include "game/characters/stances.hpp"
#include "game/scenes/actors.hpp"

namespace game {

constexpr s16 stands_in_scene = 1115; // the animation

/// The pose-only step of a figure.
void event_character_pose_step(Ptr<ObjectSlot> character); // nobody calls it
GUEST_ROUTINE(0x8009CEB8, event_character_pose_step);

/// Where `SceneAction::is_placed` will put him.
void remember_place(const Character& actor, u8 kind);
/// Has him stand where his record says, at once.
void stand_at_place(const Character& actor);

// --- ways ------------------------------------------------------------------------------------------------------------

/// A way leads to the middle between start and bend, along a curve to the middle between bend and end, and straight to
/// the end. `character->curve` tells the piece that he is on.
struct PathPiece {
    enum Number : s16 { to_curve = 0, on_curve = 1, to_end = 2, none = 3 };
};

/// A frame of it: he turns, and his animation brings him along.
void event_character_path_walk(Ptr<Character> actor);
GUEST_ROUTINE(0x8009CF20, event_character_path_walk);

/// Steps, by the number that scripts give.
inline constexpr GlobalArray<0x80105BCC, Ptr<StepPair>, 11> scene_walks;

/// In units times frames: divided by the length of a step in frames, these give how near is near enough.
union PathConstants {
    u8 bytes[24];
    Field<0x00, double> reach_of_curve;
    Field<0x08, double> end_of_curve; // as a share
    Field<0x10, double> reach_of_end;
};
static_assert(fits(&PathConstants::reach_of_curve, &PathConstants::end_of_curve, &PathConstants::reach_of_end));
inline constexpr Global<0x80119718, PathConstants> path_constants;

// --- angles ----------------------------------------------------------------------------------------------------------

union ActingConstants {
    u8 bytes[80];
    Field<0x00, double> whole_turn; // added to headings below 0 of those who are placed
    // Headings after a motion that turns.
    Field<0x08, double> least_heading;
    Field<0x10, double> added;
    Field<0x18, double> greatest_heading;
    Field<0x20, double> taken_off;
    // Who stands idle sways a little. These divide the breath's rate.
    Field<0x28, double> sway_when_up;
    Field<0x30, double> slightly_down;
    Field<0x38, double> sway_when_down;
    Field<0x40, double> sway;
    Field<0x48, double> sway_aside;
};
static_assert(fits(&ActingConstants::whole_turn, &ActingConstants::least_heading, &ActingConstants::added,
                   &ActingConstants::greatest_heading, &ActingConstants::taken_off, &ActingConstants::sway_when_up,
                   &ActingConstants::slightly_down, &ActingConstants::sway_when_down, &ActingConstants::sway,
                   &ActingConstants::sway_aside));
inline constexpr Global<0x80119748, ActingConstants> acting_constants;

} // namespace game

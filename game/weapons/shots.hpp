/// Shots: what guns fire. A shot flies straight on, is seen as a short bright line, and ends at the first thing it
/// meets; that is hits.hpp's business.
///
/// A player's shot goes where his aim line ends (aim_line.hpp), however the barrel shakes, and remembers what was
/// there.
#pragma once

#include "game/weapons/missiles.hpp"

namespace game {

union Shot {
    enum : s16 { not_aimed = 255 }; // in place of a state: it flies as the barrel points
    enum Stamp : s16 { fired_in_play = 1, fired_in_scene = 8 };

    u8 bytes[576];
    Inner<0x000, Missile> missile;
    // What the aim line met; see AimLine.
    Inner<0x140, Vector> aimed_place;
    Field<0x1C4, s32> aimed_at;
    Field<0x1C8, s32> aimed_detail;
    Field<0x1D0, s16> aimed_face;
    Field<0x1CE, s16> hidden_frames; // while it is still in the barrel
    Field<0x1D2, s16> stamp;
    Field<0x1D4, float> shooter_role;
    Array<0x1F0, Vertex, 2> line; // its tail and its head
};
static_assert(fits(&Shot::aimed_place, &Shot::aimed_at, &Shot::aimed_detail, &Shot::aimed_face, &Shot::hidden_frames,
                   &Shot::stamp, &Shot::shooter_role, &Shot::line));

/// The pellets of a scatter gun leave it together, each in its own mode.
enum ShotMode : s16 { single_shot = 0, first_pellet = 1, last_pellet = 4, silent_shot = 5, from_left_hand = 10 };

/// Fires. In scenes x, y and z are where the shot goes, or an x of 0 as the barrel points; in play they only tell from
/// where the sound comes. The shot flies twice its speed in a frame.
void spawn_projectile(Ptr<ObjectSlot> shooter, float x, float y, float z, float speed, u32 unused, s16 mode);
GUEST_ROUTINE(0x800295B4, spawn_projectile);

void projectile_update(Ptr<ObjectSlot> shot);
GUEST_ROUTINE(0x80029260, projectile_update);
void projectile_draw(Ptr<ObjectSlot> shot);
GUEST_ROUTINE(0x80029464, projectile_draw);

/// The number of a shooter's weapon; guns that nobody holds count as turrets.
u8 weapon_of(Ptr<ObjectSlot> shooter);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr Ptr<DisplayCommand> tracer_setup(0x010084A0); // lines in the colours of their ends

inline constexpr GlobalArray<0x80103B30, u8, 24> shot_sounds; // by weapon, as the next one
inline constexpr GlobalArray<0x80103B48, u8, 24> shot_smokes; // images of a puff; 255 is none
/// Where the shots of opponents begin, along the hand's x.
inline constexpr GlobalArray<0x80103B78, float, 11> opponents_muzzles;

/// How pellets scatter, in steps: up or down by chance, to the sides by their mode.
union PelletSpread {
    u8 bytes[8];
    Array<0, s8, 3> pitches; // the fourth is the first of the headings
    Array<3, s8, 5> headings;
};
inline constexpr Global<0x80103BA8, PelletSpread> pellet_spread;

union ShotConstants {
    u8 bytes[72];
    Field<0x00, double> world_edge; // along x and z
    // How far along the barrel lies the point that a shot goes to: in scenes, of opponents that a player plays, of
    // enemies.
    Field<0x08, double> reach_in_scenes;
    Field<0x10, double> reach_of_played_opponents;
    Field<0x18, double> reach_of_enemies;
    Field<0x20, double> turret_height;
    Field<0x28, double> turret_muzzle; // along its z, as the next one
    Field<0x30, double> turret_target;
    Field<0x38, double> heading_step; // of pellets
    Field<0x40, double> pitch_step;
};
static_assert(fits(&ShotConstants::world_edge, &ShotConstants::reach_in_scenes,
                   &ShotConstants::reach_of_played_opponents, &ShotConstants::reach_of_enemies,
                   &ShotConstants::turret_height, &ShotConstants::turret_muzzle, &ShotConstants::turret_target,
                   &ShotConstants::heading_step, &ShotConstants::pitch_step));
inline constexpr Global<0x801159A0, ShotConstants> shot_constants;

} // namespace game

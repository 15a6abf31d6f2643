/// Things that burst: each consists of up to 22 pieces, of which only the first, the whole thing, is there until it
/// breaks. Then all of them fly, turn, fall and bounce; those that have bounced often enough blink and vanish, and the
/// first one stays as the wreck.
#pragma once

#include "game/props/props.hpp"

namespace game {

/// The record of a thing that breaks, as far as its pieces go. They are placed by `object_part_matrices_build`.
union BrokenThing {
    u8 bytes[3880];
    Inner<0x000, Prop> prop; // up to its state
    BODY_MEMBERS;
    Array<0x134, Vector, 22> places; // in the thing's frame, as all of these
    Array<0x23C, Vector, 22> piece_angles;
    Array<0x344, Vector, 22> speeds;
    Array<0x44C, Vector, 22> spins;
    Array<0x554, Matrix, 22> matrices;
    Array<0x978, FixedMatrix, 22> fixed_matrices;
    Array<0xEF8, u8, 22> bounces;
    Field<0xF0E, s8> hit_points;
    Field<0xF0F, u8> count;
    Field<0xF10, Ptr<ObjectSlot>> shooter;
    Field<0xF14, u32> shown; // a bit for each piece
    Field<0xF18, Ptr<DisplayCommand>> model;
    Field<0xF1C, Ptr<Ptr<DisplayCommand>>> piece_models;
    Field<0xF20, s32> frames;  // since it was hit
    Field<0xF24, s32> breaker; // number of the character who did it
};
static_assert(fits(&BrokenThing::places, &BrokenThing::piece_angles, &BrokenThing::speeds, &BrokenThing::spins,
                   &BrokenThing::matrices, &BrokenThing::fixed_matrices, &BrokenThing::bounces,
                   &BrokenThing::hit_points, &BrokenThing::count, &BrokenThing::shooter, &BrokenThing::shown,
                   &BrokenThing::model, &BrokenThing::piece_models, &BrokenThing::frames, &BrokenThing::breaker));
inline constexpr GlobalArray<0x8016A4F0, BrokenThing, 15> broken_things;

enum BreakState : s16 { not_broken = 0, was_hit = 1, pieces_fly = 2, pieces_lie = 3 };
constexpr s32 flight_frames = 90;

/// The end of a list of models.
inline constexpr Ptr<DisplayCommand> no_more_pieces(0xFFFFFFFF);

// --- one after the other ---------------------------------------------------------------------------------------------

/// Takes a slot and an empty record; null when there is no room.
Ptr<ObjectSlot> broken_thing_alloc(s16 draw_key);
/// Counts the pieces of a list, of which only the first is seen at first.
void pieces_begin(const BrokenThing& thing, Ptr<Ptr<DisplayCommand>> models);
/// Breaks it: the stage remembers that, and its wreck stands in nobody's way.
void pieces_burst(Ptr<ObjectSlot> slot);

/// How pieces come down.
struct Bounce {
    double flat, upward;                             // shares of their speed that are left
    double spin_x, spin_y = upward, spin_z = spin_x; // and of their spin
};
/// A frame of one piece in the air.
void piece_fly(const Vector& place, const Vector& angles, const Vector& speed, const Vector& spin, double gravity);
void piece_bounce(const Vector& speed, const Vector& spin, const Bounce& bounce);
/// Whether one is seen that has touched the ground so often.
bool piece_is_shown(u32 bounces, u32 last_bounce, s32 frame);
/// A frame of all pieces, above a floor in the thing's frame.
void pieces_fly_on(const BrokenThing& thing, double gravity, const Bounce& bounce, double floor, float lift);

/// Whether anything of it is to be drawn in this view.
bool broken_thing_is_seen(const ObjectSlot& slot);
/// Draws the pieces from this one on.
void pieces_draw(const BrokenThing& thing, s32 first);

// --- numbers ---------------------------------------------------------------------------------------------------------

/// Where the pieces of crates, machines and jars are, and how they fly off. They lie in segment 1.
union PieceNumbers {
    u8 bytes[0x580];
    Array<0x000, Vector, 18> places;
    Array<0x0D8, float, 18> headings;
    Array<0x120, Vector, 18> speeds;
    Array<0x1F8, Vector, 18> spins; // those of large machines are the same
    Array<0x2D0, s16, 24> large_places;
    Array<0x300, float, 16> large_angles; // about y and z
    Array<0x340, Vector, 8> large_speeds;
    Array<0x3A0, s16, 30> jar_places; // x and y
    Array<0x3DC, float, 15> jar_turns;
    Array<0x418, Vector, 15> jar_speeds;
    Array<0x4CC, Vector, 15> jar_spins;
};
static_assert(fits(&PieceNumbers::places, &PieceNumbers::headings, &PieceNumbers::speeds, &PieceNumbers::spins,
                   &PieceNumbers::large_places, &PieceNumbers::large_angles, &PieceNumbers::large_speeds,
                   &PieceNumbers::jar_places, &PieceNumbers::jar_turns, &PieceNumbers::jar_speeds,
                   &PieceNumbers::jar_spins));
inline constexpr u32 piece_numbers_place = 0x01007BC8;
Ptr<PieceNumbers> piece_numbers();

} // namespace game

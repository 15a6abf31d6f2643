/// A machine that flies: body, rotor and tail rotor, or the wings and the tail of a mechanical bird. The map of the
/// eyrie has one that takes off in the end; a scene sends another one away over the player.
#pragma once

#include "game/props/machine_sounds.hpp"
#include "game/props/machines.hpp"

namespace game {

struct GreatBird {
    enum Motion : u16 {
        engine_runs = 0x0001,
        levels_out = 0x0002,
        rolls_left = 0x0010,
        rolls_right = 0x0020,
        noses_down = 0x0040,
        noses_up = 0x0080,
        rises = 0x0100,
        sinks = 0x0200,
        flies_on = 0x0400,
        flies_back = 0x0800,
    };
    enum Sequence : s32 { tilts = 301, takes_off = 901 }; // when they begin, on its timer
};

void great_bird_setup(Ptr<Machine> bird);
GUEST_ROUTINE(0x800BCC38, great_bird_setup);
void great_bird_update(Ptr<ObjectSlot> bird);
GUEST_ROUTINE(0x800BCD24, great_bird_update);
inline constexpr Global<0x8013A6E0, u8> bird_smokes;

/// The other one, which flies away.
bool spawn_leaving_bird(float x, float y, float z);
GUEST_ROUTINE(0x800C2C34, spawn_leaving_bird);
void leaving_bird_setup(Ptr<Machine> bird);
GUEST_ROUTINE(0x800BCB4C, leaving_bird_setup);
void leaving_bird_update(Ptr<ObjectSlot> bird);
GUEST_ROUTINE(0x800C2750, leaving_bird_update);

// --- data ------------------------------------------------------------------------------------------------------------

// Body, rotor and tail rotor.
inline constexpr GlobalArray<0x8010FE44, Vector, 3> bird_places;
inline constexpr GlobalArray<0x8010FE68, Vector, 3> bird_angles;
inline constexpr GlobalArray<0x8010FDEC, Vector, 3> leaving_bird_places;
inline constexpr GlobalArray<0x8010FE10, Vector, 3> leaving_bird_angles;
inline constexpr std::array<Ptr<DisplayCommand>, 3> leaving_bird_models{
    {Ptr<DisplayCommand>(0x04004160), Ptr<DisplayCommand>(0x040050A0), Ptr<DisplayCommand>(0x04005250)}};

inline constexpr Global<0x8011AA68, EngineSound> bird_sound;
inline constexpr Global<0x8011ACF8, EngineSound> leaving_bird_sound;

union BirdConstants {
    union Tilt {
        u8 bytes[16];
        Field<0, double> farthest;
        Field<8, double> step;
    };
    u8 bytes[112];
    Array<0x00, double, 2> smoke_xs;
    Field<0x10, double> rotor_turn;
    Field<0x18, double> tail_turn;
    Inner<0x20, Tilt> left;
    Inner<0x30, Tilt> right;
    Inner<0x40, Tilt> down;
    Inner<0x50, Tilt> up;
    Field<0x60, double> roll_step; // back to level
    Field<0x68, double> pitch_step;
};
static_assert(fits(&BirdConstants::smoke_xs, &BirdConstants::rotor_turn, &BirdConstants::tail_turn,
                   &BirdConstants::left, &BirdConstants::right, &BirdConstants::down, &BirdConstants::up,
                   &BirdConstants::roll_step, &BirdConstants::pitch_step));
inline constexpr Global<0x8011AAF0, BirdConstants> bird_constants;

union RotorConstants {
    u8 bytes[16];
    Field<0, double> turn;
    Field<8, double> tail_turn;
};
inline constexpr Global<0x8011AD80, RotorConstants> leaving_bird_rotors;

} // namespace game

/// A machine that waits, out of sight, until a scene starts it; then it flies along a path of the cartridge and is
/// gone.
#pragma once

#include "game/props/machine_sounds.hpp"
#include "game/props/pieces.hpp"

namespace game {

inline constexpr Global<0x801CB060, Ptr<ObjectSlot>> flying_machine; // null when there is none

bool spawn_track_object(Ptr<PropPlacement> placement, s32 memory, s32 number);
GUEST_ROUTINE(0x800CC77C, spawn_track_object);
/// False when there is none.
bool track_object_start();
GUEST_ROUTINE(0x800CC750, track_object_start);
void track_object_update(Ptr<ObjectSlot> machine);
GUEST_ROUTINE(0x800CC9D0, track_object_update);
void track_object_sound_restart(); // after a pause
GUEST_ROUTINE(0x800CD334, track_object_sound_restart);

inline constexpr Global<0x801BE85C, float> flight_time;

/// Six tracks: its angles, and its place. They lie in segment 1, each where the path says.
union FlightPath {
    u8 bytes[30];
    Array<0x00, u32, 6> tracks; // offsets
    Array<0x18, u8, 6> key_counts;
};
inline constexpr u32 flight_path_place = 0x01008438;

inline constexpr GlobalArray<0x80110490, s16, 9> flying_part_places;
inline constexpr GlobalArray<0x801104A4, Ptr<DisplayCommand>, 3> flying_part_models;

union FlightConstants {
    u8 bytes[200];
    Field<0x00, double> sound_starts;
    Field<0x08, double> loss; // of volume, with each unit of distance
    Field<0x10, double> at_listener;
    Field<0x18, double> muffled_on_left; // from this bearing on
    Field<0x20, double> muffled_on_right;
    Field<0x28, double> muffled_share;
    Field<0x30, double> loudest;
    Inner<0x38, PanCurve> pan;
    Field<0xA8, double> time_step;
    Field<0xB0, double> end;
    Field<0xB8, double> rotor_turn;
    Field<0xC0, double> tail_turn;
};
static_assert(fits(&FlightConstants::sound_starts, &FlightConstants::loss, &FlightConstants::at_listener,
                   &FlightConstants::muffled_on_left, &FlightConstants::muffled_on_right,
                   &FlightConstants::muffled_share, &FlightConstants::loudest, &FlightConstants::pan,
                   &FlightConstants::time_step, &FlightConstants::end, &FlightConstants::rotor_turn,
                   &FlightConstants::tail_turn));
inline constexpr Global<0x8011B5F0, FlightConstants> flight_constants;

} // namespace game

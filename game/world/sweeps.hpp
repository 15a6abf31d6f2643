/// What a straight way meets besides walls: area boxes, floors, things and characters. Shots fly, cameras move and
/// looks go along such ways.
///
/// All of them take both ends, the way's pitch (positive is upwards) and a range, and only know what is nearer than
/// that. On a hit they write where and how far away it is; a face is told as in box_crossing.hpp. Only what stands in
/// the areas in play is met.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/world/body.hpp"
#include "game/world/box_crossing.hpp"
#include "game/world/zones.hpp"

namespace game {

/// The nearest area box. The face of a turned one is told in its own frame.
u8 sweep_test_area_geometry(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> crossing, float range, Ptr<float> distance,
                            float pitch, Ptr<s16> box);
GUEST_ROUTINE(0x8004221C, sweep_test_area_geometry);

/// The nearest floor among the sloped zones, if the way goes down through it; area boxes and heights do for level ones.
bool sweep_test_group_records(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> crossing, float range, Ptr<float> distance,
                              float pitch, Ptr<s16> zone, Ptr<u16> floor);
GUEST_ROUTINE(0x80044E98, sweep_test_group_records);

// --- bodies: neither the one that moves nor its owner is met ---------------------------------------------------------

enum SweptBodies : u32 {
    swept_players = 0x10000,
    swept_foes = 0x20000, // whom the one that moves, or its owner, fights; everybody when it fights nobody
    swept_things = 0x80000,
};
enum SweepMode : s32 {
    nearest_hit = 1,
    first_hit = 2, // will do: which one doesn't matter
};
u8 sweep_test_objects(Ptr<ObjectSlot> mover, Ptr<Ptr<ObjectSlot>> hit, Ptr<Vector> from, Ptr<Vector> to,
                      Ptr<Vector> crossing, float range, Ptr<float> distance, float pitch, u32 bodies, s32 mode);
GUEST_ROUTINE(0x8004394C, sweep_test_objects);
inline constexpr Global<0x80139110, u32> sweeps_spare_things; // while it is 1

/// The nearest character.
enum SweptCharacters : s32 {
    swept_opponents = 2, // in matches the other players
    swept_characters = 3,
};
u8 sweep_test_area_objects(Ptr<ObjectSlot> mover, Ptr<Ptr<ObjectSlot>> hit, Ptr<Vector> from, Ptr<Vector> to,
                           Ptr<Vector> crossing, float range, Ptr<float> distance, float pitch, s32 whom);
GUEST_ROUTINE(0x80046170, sweep_test_area_objects);

union Character;
bool sweep_test_character(Ptr<Character> character, Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> crossing, float range,
                          Ptr<float> distance, float pitch);
GUEST_ROUTINE(0x80046498, sweep_test_character);

/// For beams: the first character of an area by number, not by distance. He isn't marked as hit.
bool sweep_test_beam(Ptr<Vector> from, Ptr<Vector> to, float range, float pitch, s16 area, Ptr<s32> character);
GUEST_ROUTINE(0x8004601C, sweep_test_beam);

// --- not used by the game's own sweeps -------------------------------------------------------------------------------

/// Whether a way begins or ends within a zone's box.
bool group_box_inside_test(Ptr<Vector> from, Ptr<Vector> to, Ptr<Zone> zone);
GUEST_ROUTINE(0x80045274, group_box_inside_test);
/// Ends a way that much before its old end, seen from a place on it, and tilts what is left.
void sweep_end_adjust(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> place, float pitch, float distance);
GUEST_ROUTINE(0x80045C28, sweep_end_adjust);

} // namespace game

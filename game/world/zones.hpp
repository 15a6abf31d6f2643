/// Zones: the pieces of floor that a map consists of. Where a figure stands, how high the ground is there, which door,
/// camera, script or other map belongs to the place, all of it is a zone's.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/world/body.hpp"

namespace game {

union Zone {
    enum Flag : u16 {
        disabled = 0x0001,
        door = 0x0002, // it is told who stands here
        rail_camera = 0x0004,
        ledge = 0x0008,          // down which one can drop
        linked_ceiling = 0x0010, // the linked zone's counts too
        lit = 0x0020,            // by a lamp at a marker
        exit = 0x0040,           // to `next_map`
        script = 0x0080,         // `id` is started
        holds_object = 0x0100,   // one to use, a gun to man or a prop that drives the floor
        area_camera = 0x0200,    // glides to the marker `id`
        stairs = 0x0800,         // one zone for each step
        slope = 0x1000,          // the ground's height follows from the plane; heights aren't tested
        crushes = 0x2400,        // both bits: what falls here kills
        fixed_camera = 0x4000,
    };
    /// The floor, or the side of a door.
    enum Floor : u16 {
        first_side = 0x0001,
        second_side = 0x0002,
        between_steps = 0x0004, // of stairs
        level = 0x0008,         // of slopes; the first and the last step of stairs
        slopes_along_z = 0x0010,
        slopes_along_x = 0x0020,
        gravel = 0x0100,
        wood = 0x0200,
        stone = 0x0400,
        iron = 0x0800,
        shallow_water = 0x1000,
    };

    u8 bytes[60];
    Field<0x00, s16> thing; // the door's index, or the number of the prop that drives the floor
    Field<0x02, u16> flags;
    Field<0x04, u16> floor;
    Field<0x06, s16> height;     // of the floor
    Field<0x08, s16> first_wall; // in `zone_walls`
    Field<0x0A, s16> wall_count;
    Field<0x0C, u8> id;           // of a script or of a camera's marker
    Field<0x0D, u8> lamp;         // id of its marker
    Field<0x0E, u16> lamp_colour; // in `lamp_colours`
    Field<0x10, s16> linked_zone; // beyond the door or the opening; -1 is none
    Field<0x12, u8> next_map;
    Field<0x13, u8> entrance; // where one comes in there
    Inner<0x14, Box> box;
    // Points (x, y, z) of a slope along x have x * a + y * b + c = 0, along z z * c + y * b + a = 0. Of a level one b
    // is the height.
    Field<0x2C, float> a;
    Field<0x30, float> b;
    Field<0x34, float> c;
    Field<0x38, Ptr<ObjectSlot>> object; // the door, gun, prop or thing to use; null is none
};
static_assert(fits(&Zone::thing, &Zone::flags, &Zone::floor, &Zone::height, &Zone::first_wall, &Zone::wall_count,
                   &Zone::id, &Zone::lamp, &Zone::lamp_colour, &Zone::linked_zone, &Zone::next_map, &Zone::entrance,
                   &Zone::box, &Zone::a, &Zone::b, &Zone::c, &Zone::object));

inline bool crushes(const Zone& zone) { return (zone.flags & Zone::crushes) == Zone::crushes; }

inline constexpr GlobalArray<0x801D41D0, Zone, 500> stage_zones;
inline constexpr Global<0x8016A394, s16> zone_count;
inline constexpr GlobalArray<0x80139120, s16, 2000> zone_walls; // indices of nodes, zone after zone
inline constexpr GlobalArray<0x8016A3AA, s16, 49> door_zones;   // the first zone of each door, up to a -1

/// Whether a place lies in a zone; with heights, also whether the ground is near it.
bool group_record_in_box(Ptr<Vector> place, Ptr<Zone> zone, bool heights);
GUEST_ROUTINE(0x80044340, group_record_in_box);
inline constexpr Global<0x80116858, double> nearest_grounds; // how far above or below a place they may be
/// Finds the zone under a place, first among those of an area, and writes its index. False, and nothing is written,
/// when there is none.
bool group_records_collect(Ptr<Vector> place, s16 area, Ptr<s16> zone, bool heights);
GUEST_ROUTINE(0x8004127C, group_records_collect);

/// How high the ground of a sloped zone is at a place; 0 for other zones.
float group_record_ground_height(Ptr<Vector> place, s16 zone);
GUEST_ROUTINE(0x80044DDC, group_record_ground_height, group_record_apply_offset);
/// The same for every zone.
float zone_floor(s16 zone, Ptr<Vector> place);

} // namespace game

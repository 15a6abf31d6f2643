/// What a map's data puts into it: doors, props and characters, and the ways along which characters and lifts go.
#pragma once

#include "game/math/vector.hpp"
#include "game/world/orders.hpp"

namespace game {

union DoorPlacement {
    /// Besides its facing.
    enum Flag : u8 { slides_slowly = 0x10, starts_open = 0x80 };
    u8 bytes[40];
    Inner<0x00, Vector> position;
    Inner<0x0C, Vector> centre; // of its box, from the position
    Inner<0x18, Vector> size;   // half of it, but the whole height
    Bits<0x24, u16, 12, 4> sound;
    Field<0x25, u8> kind;
    Field<0x26, u8> model;
    Field<0x27, u8> flags;
    Bits<0x27, u8, 0, 4> facing; // of the leaf: 1 along -z, 2 +x, 4 +z, 8 -x
};
static_assert(fits(&DoorPlacement::position, &DoorPlacement::centre, &DoorPlacement::size, &DoorPlacement::kind,
                   &DoorPlacement::model, &DoorPlacement::flags));
enum DoorKind : u8 { door_rises = 1, door_slides = 2, door_slides_apart = 4, door_swings = 8, door_swings_apart = 16 };
inline constexpr GlobalArray<0x80165E70, DoorPlacement, 50> door_placements;

union PropPlacement {
    /// What happens to it.
    enum Behaviour : u16 { is_damaged = 1, is_trigger = 2, drives_zones = 4 };
    /// What it can do.
    enum Flag : u8 {
        becomes_wreck = 0x02, // and doesn't vanish
        explodes = 0x04,
        large = 0x20,
        breaks = 0x40,
        hears_messages = 0x80, // and remembers its state
    };
    u8 bytes[28];
    Array<0x00, s16, 3> position; // x is -1 behind the last one
    Array<0x06, s16, 3> size;     // half of its box, but the whole height
    Field<0x0C, s16> heading;     // in degrees
    Field<0x0E, u16> options;     // as its kind has them
    Field<0x0F, u8> model;
    Bits<0x10, u16, 0, 12> zone;
    Bits<0x10, u16, 12, 4> hit_points;
    Field<0x12, u16> behaviour;
    Field<0x14, u8> kind;
    Field<0x15, u8> flags;
    Field<0x16, u16> value;
    Field<0x18, u8> item;  // or colour, or route
    Field<0x19, u8> state; // that it tells its zones; of what breaks, the number of the prop that carries it
    Field<0x1A, u8> key;   // messages to it have this one and 0x100
    Field<0x1B, u8> wreck; // model
};
static_assert(fits(&PropPlacement::position, &PropPlacement::size, &PropPlacement::heading, &PropPlacement::options,
                   &PropPlacement::behaviour, &PropPlacement::kind, &PropPlacement::flags, &PropPlacement::value,
                   &PropPlacement::item, &PropPlacement::state, &PropPlacement::key, &PropPlacement::wreck));
inline constexpr GlobalArray<0x801CB4B0, PropPlacement, 100> prop_placements;

/// A character that acts on its own. It comes when its class is called, or when its area comes into play.
union CharacterPlacement {
    enum Trait : u8 { wants_to_aim = 0x01, carries_lamp = 0x02, carries_pole = 0x04, disabled = 0x10, frail = 0x80 };
    enum : u8 { no_item = 255 };
    u8 bytes[24];
    Array<0x00, s16, 3> position; // x is -1 behind the last one
    Field<0x06, s16> heading;     // in degrees, and half a turn too much
    Field<0x08, s16> zone;
    Field<0x0A, u8> call_class;
    Field<0x0B, u8> event_id; // by which scripts know it
    Field<0x0C, u8> kind;
    Field<0x0D, u8> weapon;
    Field<0x0E, u8> item; // that it drops
    Field<0x0F, u8> traits;
    Inner<0x10, Orders> orders;
};
static_assert(fits(&CharacterPlacement::position, &CharacterPlacement::heading, &CharacterPlacement::zone,
                   &CharacterPlacement::call_class, &CharacterPlacement::event_id, &CharacterPlacement::kind,
                   &CharacterPlacement::weapon, &CharacterPlacement::item, &CharacterPlacement::traits,
                   &CharacterPlacement::orders));
inline constexpr GlobalArray<0x801BED70, CharacterPlacement, 100> character_placements;

// --- routes ----------------------------------------------------------------------------------------------------------

union RoutePoint {
    /// What a lift does there.
    enum Flag : u16 { wrecks = 0x40, waits = 0x200, triggers = 0x400, links = 0x800 };
    u8 bytes[8];
    Field<0, s16> x;
    Field<2, s16> y;
    Field<4, s16> z;
    Field<6, u16> flags;
};
static_assert(fits(&RoutePoint::x, &RoutePoint::y, &RoutePoint::z, &RoutePoint::flags));
inline constexpr GlobalArray<0x80138230, RoutePoint, 400> route_points;

union Route {
    enum : u8 { none = 255 };
    u8 bytes[4];
    Field<0, u8> id;
    Field<1, u8> count;
    Field<2, s16> first; // in `route_points`
};
static_assert(fits(&Route::id, &Route::count, &Route::first));
inline constexpr GlobalArray<0x80178900, Route, 100> stage_routes;

} // namespace game

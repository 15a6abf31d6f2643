/// The records of things: doors, and props of which nothing flies off. They share one table, and their first parts are
/// alike, so that lights and contacts can take either.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/matrix.hpp"
#include "game/objects/object_pool.hpp"
#include "game/world/body.hpp"

namespace game {

enum ThingRole : s16 { door_thing = 1, prop_thing = 2 }; // in the place of a character's

union Prop {
    enum State : s16 { whole = 0, vanishes = 1, wrecked = 2 };
    u8 bytes[576];
    Inner<0x000, Body> body;
    BODY_MEMBERS;                // the number is that of its placement
    Field<0x08A, u16> zone_word; // its placement's zone and hit points
    Inner<0x0F8, LightSet<2>> lights;
    Field<0x120, u8> kind;
    Field<0x121, u8> flags; // see PropPlacement
    Field<0x122, u16> value;
    Field<0x124, u8> item;
    Field<0x125, u8> told_state; // that it tells its zones, and whoever uses it
    Field<0x126, u16> memory;    // its index in what the stage remembers of props
    Field<0x128, u16> options;
    Field<0x12A, u16> key;
    Field<0x12C, u16> wreck;
    Field<0x130, u16> behaviour; // see PropPlacement
    Field<0x132, s16> state;
    Inner<0x134, Vector> scale;
    Inner<0x14C, Matrix> matrix;
    Inner<0x180, FixedMatrix> fixed_matrix;
    Field<0x1C0, s16> step; // of what its kind does
    Field<0x1C4, s32> pickup; // what one gets who takes it, as its kind has it
    Field<0x1C8, s32> tint;   // of tokens
    Field<0x1CC, s16> frames;
    Field<0x1CE, s16> opacity; // of tokens, up to 255; of a lift, the index of its route
    Field<0x1D4, float> first_heading; // of a gun, which turns to both sides of it
    Field<0x1D8, float> user_number;   // of the character who set it off
    Field<0x1DC, float> orbit_angle;
    Field<0x1E0, float> speed;
    Field<0x1E4, Ptr<DisplayCommand>> model;
    Field<0x238, s16> hit_points;
    Field<0x23A, s16> shooter_number; // of the character who hit it last
};
static_assert(fits(&Prop::body, &Prop::lights, &Prop::kind, &Prop::flags, &Prop::value, &Prop::item, &Prop::told_state,
                   &Prop::memory, &Prop::options, &Prop::key, &Prop::wreck, &Prop::behaviour, &Prop::state,
                   &Prop::scale, &Prop::matrix, &Prop::fixed_matrix, &Prop::step, &Prop::pickup, &Prop::tint,
                   &Prop::frames, &Prop::opacity, &Prop::first_heading, &Prop::user_number, &Prop::orbit_angle, &Prop::speed, &Prop::model,
                   &Prop::hit_points, &Prop::shooter_number));

/// A prop that breaks into pieces, as far as what hits it has to know. It has a table of its own.
union Breakable {
    u8 bytes[3880];
    Inner<0x000, Body> body;
    BODY_MEMBERS;
    Field<0x120, u8> kind;
    Field<0x121, u8> flags;  // see PropPlacement
    Field<0x126, u16> memory; // its index in what the stage remembers of props
    Field<0x132, s16> state;  // see BreakState
    Field<0xF0E, u8> hit_points;
    Field<0xF10, Ptr<ObjectSlot>> shooter;
    Field<0xF24, s32> breaker; // number of the character who did it
};
static_assert(fits(&Breakable::body, &Breakable::kind, &Breakable::flags, &Breakable::memory, &Breakable::state,
                   &Breakable::hit_points, &Breakable::shooter, &Breakable::breaker));

union Door {
    /// What it is told.
    enum Message : u16 {
        open = 0x01,
        close = 0x02,
        somebody_there = 0x08,
        open_at_once = 0x10,
        shut_at_once = 0x20,
        fast = 0x40,
        from_first_side = 0x100,
        from_second_side = 0x200,
    };
    enum State : s16 { shut = 1, opens = 2, stands_open = 4, closes = 8, falls_shut = 16 };
    u8 bytes[576];
    Inner<0x000, Body> body;
    BODY_MEMBERS; // the number is that of its placement; the low byte of its presence has the placement's flags
    Field<0x06C, float> swing_speed;
    Field<0x070, float> swing_step; // in this frame
    Field<0x08A, s16> first_area;  // on either side of it
    Field<0x08C, s16> second_area; // -1: there is no other side
    Inner<0x0F8, LightSet<2>> first_lights;
    Bits<0x128, u16, 12, 4> sound;
    Field<0x12E, u16> messages; // of this frame
    Field<0x130, u16> kind;     // see DoorKind
    Field<0x132, s16> state;
    Inner<0x134, Vector> scale;
    Inner<0x14C, Matrix> matrix;
    Inner<0x180, FixedMatrix> fixed_matrix;
    Field<0x1CC, s16> open_frames;
    Field<0x1CE, s16> swing_frames;
    Field<0x1D4, float> shut_heading;
    Field<0x1D8, float> slide;      // how far it has slid
    Field<0x1DC, float> swing_side; // 1 or -1
    Field<0x1E4, Ptr<DisplayCommand>> first_model; // what is seen from the first side
    Field<0x1E8, Ptr<DisplayCommand>> second_model;
    Inner<0x210, LightSet<2>> second_lights;
};
static_assert(fits(&Door::body, &Door::first_lights, &Door::messages, &Door::kind, &Door::state, &Door::scale,
                   &Door::matrix, &Door::fixed_matrix, &Door::open_frames, &Door::swing_frames, &Door::shut_heading,
                   &Door::slide, &Door::swing_side, &Door::first_model, &Door::second_model, &Door::second_lights));

} // namespace game

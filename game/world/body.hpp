/// How the records of all bodies begin: characters, doors, props, charges, loose sheets. Whatever asks where something
/// stands and how much room it takes (sweeps, walls, contacts, lights) takes a `Ptr<Body>`, and each of them has one:
/// `character->body`.
///
/// The world: y is up, a unit is a centimetre, and maps lie within 0 to 10,000 along x and z. Angles are in radians. A
/// heading of 0 looks along +z, one of h along (sin h, cos h); growing headings turn to the left. Game time runs at 30
/// frames a second.
#pragma once

#include "game/math/vector.hpp"

namespace game {
using namespace guest;

/// The members that all these records share by name; each lists them after its `body`.
#define BODY_MEMBERS                                                                                                   \
    Inner<0x00, Vector> position; /* of its foot */                                                                    \
    Inner<0x18, Vector> motion;   /* in this frame */                                                                  \
    Inner<0x48, Vector> centre;   /* of its box, from the position; without y, since boxes stand on the foot */        \
    Inner<0x54, Vector> size;     /* half of its box, but the whole height */                                          \
    Inner<0x60, Vector> angles;                                                                                        \
    Field<0x64, float> heading; /* the y of the angles */                                                              \
    Inner<0x78, Vector> home;   /* where a thing stood at first, or where an opponent is going */                      \
    Field<0x88, u16> presence;                                                                                         \
    Field<0x8E, s16> area;   /* an index; -1 is none */                                                                \
    Field<0x90, s16> number; /* of the player or character; a thing is sent messages by it */                          \
    Field<0x92, s16> role    /* 0 in a record that is free */

union Box {
    u8 bytes[24];
    Inner<0x00, Vector> low;
    Inner<0x0C, Vector> high;
};
static_assert(fits(&Box::low, &Box::high));

union Body {
    /// How others meet it. Doors have their placement in the low byte.
    enum Presence : u16 {
        normal = 0x1000,
        hit = 0x4000,   // for a moment nothing hits it again
        gone = 0x6000,  // dead, broken or opened
        dying = 0xC000, // and characters walk through it
        // The single bits.
        untouchable = 0x2000,
        unhittable = 0x4000,
        passes_characters = 0x8000,
    };

    u8 bytes[0xF4];
    BODY_MEMBERS;
    Inner<0x0C, Vector> middle; // of the box as it was last placed; without y
    Inner<0x24, Box> box;       // in the world, or from the position: as it was last placed
    Field<0x84, s32> cell;      // of the map's grid
    // The footprint: from the corner at low x and low z on, over the one at high x and low z.
    Array<0x94, Vector, 4> own_corners; // in its own frame; without y
    Array<0xC4, Vector, 4> corners;     // in the world
};
static_assert(fits(&Body::position, &Body::middle, &Body::motion, &Body::box, &Body::centre, &Body::size, &Body::angles,
                   &Body::home, &Body::cell, &Body::presence, &Body::area, &Body::number, &Body::role,
                   &Body::own_corners, &Body::corners));

/// How far the box reaches from the position at most, along x or z.
float body_reach(const Body& body);

/// Makes the footprint's own corners from the box.
void footprint_shape(const Body& body);
/// Puts its corners where the current matrix has them.
void footprint_place(const Body& body);

} // namespace game

/// How a character behaves while it is on its own. Maps give each of theirs some, scripts give others, and a map that
/// is left remembers them.
#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

union Orders {
    enum Option : u16 {
        crouched = 0x0001,
        on_guard = 0x0002, // with his weapon up
        keeps_stance = 0x0004,
        runs_after = 0x0008, // a player whom he has lost
        never_reacts = 0x0020,
        runs = 0x0040,   // on his route
        sleeps = 0x0080, // until the player is near, or shoots him
        stays = 0x0100,
        seen_once = 0x0200,
        searches_on = 0x0400,
        sees_far = 0x0800, // whoever is before him, at any distance
        long_bursts = 0x2000,
        charges = 0x4000, // instead of aiming
    };
    /// What he does first.
    enum Action : u8 {
        no_action = 0,
        pursues = 1,
        looks_about = 2,
        kneels_and_fires = 3,
        fires_at_route = 4, // at its first point
        waits_for_scripts = 5,
        mans_gun = 6,
        at_ease = 7,
        drops_from_ledge = 8,
        drops_from_ledge_too = 9,
        uses_tool = 10,
        throws = 11,
        reloads = 12,
        falls = 13,
        aims = 14,
        goes_to_point = 15,
        guards = 16,
    };
    enum RouteEnd : u8 { no_route = 0, goes_round = 1, to_and_fro = 2, gives_alarm = 3, nearest_point = 4 };

    u8 bytes[8];
    Field<0, u16> options;
    Field<2, u8> action;
    Field<3, u8> route_end;
    Field<4, u8> route;     // its id; 255 is none
    Field<6, u8> interval;  // frames of aiming, and between bursts
    Array<2, u8, 5> values; // all but the options, as scripts give them
};
static_assert(fits(&Orders::options, &Orders::action, &Orders::route_end, &Orders::route, &Orders::interval));

} // namespace game

/// What a map can put up, by number, and what it remembers of each.
#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

struct PropKind {
    enum Number : u8 {
        crate = 0,
        machine = 1,
        large_machine = 2,
        pane = 4, // and the next two
        remedy = 9,
        secret = 10, // hidden until a script shows it, as 19, 21, 28 and 52 are
        carried_token = 12,
        coloured_token = 13,
        caught_token = 14,
        loose_sheet = 15,
        flying_machine = 16,
        jar = 17, // and the next one
        obstacle = 19,
        second_secret = 21,
        circling = 22,
        second_circling = 23,
        hand_repeater = 24,
        hand_scatter_gun = 25,
        repeater_rounds = 26,
        scatter_gun_rounds = 27,
        third_secret = 28,
        cradle = 30,
        great_bird = 31,
        platform = 32,
        carrier = 33,
        detector = 34,
        charges = 35,
        quiet_gun = 36,
        lamp = 37,
        magazine = 38,
        idle_machine = 39,
        rockets = 40,
        turret = 42,
        beam = 45,
        sparks = 46,
        relay = 47,
        lift = 48,
        key = 49,
        switch_box = 50,
        barrier = 52,
        ammunition_belt = 53,
    };
};

/// Bits of `stage_progress->props`. A prop whose byte is 0 is gone for good.
struct PropMemory {
    enum Bit : u8 {
        is_there = 0x01,
        was_shown = 0x02,
        hidden = 0x04,
        broken = 0x08,
        runs = 0x10,
        active = 0x20, // of things that break: nothing harms them
        arrived = 0x40,
        was_set_up = 0x80,
    };
};

} // namespace game

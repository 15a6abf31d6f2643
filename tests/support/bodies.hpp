/// Characters and things to put on a small map, for tests of whatever moves, sees or shoots.
#pragma once

#include "game/game_state.hpp"
#include "game/objects/object_pool.hpp"
#include "game/world/body_boxes.hpp"
#include "game/world/character.hpp"
#include "game/world/things.hpp"
#include "tests/support/game_machine.hpp"
#include "tests/support/text_map.hpp"

// Sets up an empty object pool for one player. The static functions allocate from it, so they need
// a machine that exists.
struct PeopledMachine : GameMachine {
    PeopledMachine() {
        game::object_pool_init();
        game::player_mode_bits = game::one_player;
        game::current_areas[0].first = 0;
        game::current_areas[0].second = -1;
    }

    /// As wide and high as they all are. Its bones lie in one point, a metre above the floor.
    static guest::Ptr<game::ObjectSlot> character(game::ObjectRole role, game::Point at) {
        const auto slot = game::object_alloc(0, 5, game::not_drawn);
        const game::Character& record = *slot->record.as<game::Character>();
        slot->role = role;
        // Slot and record point at each other, and place reaches the record through the slot.
        record.slot = slot;
        record.role = role == game::player_role ? game::Character::player : game::Character::enemy;
        record.presence = game::Body::normal;
        record.health = 100;
        record.zone = -1;
        *record.size = {45, 178, 45};
        for (s32 bone = 0; bone < 16; ++bone) *record.bones[bone].translation = {at.x, at.y + 100, at.z};
        return place(slot, at);
    }
    // A box of the given size, turned about the upright axis. Its footprint is computed here,
    // once, so moving the thing afterwards doesn't take the footprint along.
    static guest::Ptr<game::ObjectSlot> thing(game::Point at, game::Point size, float heading = 0) {
        const auto slot = game::object_alloc(19, 5, game::not_drawn);
        const game::Prop& record = *slot->record.as<game::Prop>();
        slot->role = game::target_role;
        record.role = game::prop_thing;
        record.presence = game::Body::normal;
        record.heading = heading;
        *record.size = size;
        place(slot, at);
        // The shape needs the record's size. It is then laid out through the current matrix, which
        // must hold the place and the turn by that time.
        footprint_shape(*record.body);
        game::matrix_start();
        *game::current_matrix->translation = at;
        game::matrix_rotate_y(heading);
        footprint_place(*record.body);
        return slot;
    }
    // Serves characters and things alike, since either record can be read as a body.
    static const game::Body& body(guest::Ptr<game::ObjectSlot> slot) { return *slot->record.as<game::Body>(); }

private:
    static guest::Ptr<game::ObjectSlot> place(guest::Ptr<game::ObjectSlot> slot, game::Point at) {
        *body(slot).position = at;
        // The grid cell follows from the position, so this comes after setting it.
        object_grid_cell_update(slot);
        return slot;
    }
};

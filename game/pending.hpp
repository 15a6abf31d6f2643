/// Routines that finished modules call in modules that aren't built yet. Each does the least that lets the game go on.
/// This file shrinks with every module and goes with the last.
#pragma once

#include "game/math/vector.hpp"
#include "game/objects/object_pool.hpp"
#include "game/upward_calls.hpp"
#include "guest/routine.hpp"

namespace game {
using namespace guest;

union Body;
union Character;

// --- characters ------------------------------------------------------------------------------------------------------

/// Points to the other player of a match.
bool pointer_arrow_spawn(Ptr<ObjectSlot> player);
GUEST_ROUTINE(0x80076F40, pointer_arrow_spawn);

// --- matches ---------------------------------------------------------------------------------------------------------

/// Referees a match; who plays alone has none.
bool spawn_flow_object();
GUEST_ROUTINE(0x800B57A8, spawn_flow_object);

union Prop;
union PropPlacement;
/// Whether a thing of a match belongs to another kind of match than the one that is played, if any.
bool match_item_not_in_play(Ptr<PropPlacement> item);
GUEST_ROUTINE(0x800B7174, match_item_not_in_play);
void match_item_place(Ptr<Prop> item);
GUEST_ROUTINE(0x800B7234, match_item_place);
// A frame of a carried token, of one of seven colours, and of a light to catch.
void match_item_update_2(Ptr<ObjectSlot> item);
GUEST_ROUTINE(0x800B74AC, match_item_update_2);
void match_item_update_3(Ptr<ObjectSlot> item);
GUEST_ROUTINE(0x800B78A4, match_item_update_3);
void match_item_update_4(Ptr<ObjectSlot> item);
GUEST_ROUTINE(0x800B80B4, match_item_update_4);

void versus_match_setup();
GUEST_ROUTINE(0x800B466C, versus_match_setup);
void flow_settings_restore(); // after a match
GUEST_ROUTINE(0x800B4434, flow_settings_restore);
void flow_reset_counters();
GUEST_ROUTINE(0x800B42D0, flow_reset_counters);

} // namespace game

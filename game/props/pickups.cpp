/*
 * Lets players take things that lie about, both dropped ones and those that belong to the map. An
 * update checks whether a player is near and turned towards the thing. A dropped thing, or a map's
 * thing in a one-player game, is then offered on a list, and the player's pick-up state carries it
 * through reaching, bag and removal. In matches a map's thing is taken at once and can come back
 * after a wait. State, hit points and frame count of the Prop hold this progress.
 */
#include "game/props/pickups.hpp"

#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/menus/pause_screen.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/player/action_button.hpp"
#include "game/player/reloading.hpp"
#include "game/stage/stages.hpp"
#include "game/system/keyed_list.hpp"
#include "game/upward_calls.hpp"
#include "game/versus/match_settings.hpp"
#include "game/world/areas.hpp"
#include "game/world/body_boxes.hpp"
#include "game/world/character_states.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/weapons.hpp"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace game {
namespace {

// Goes forward one step at a time, except that a reach broken off falls back to waits. The
// routines here only offer the thing; the step to is_reached_for is left to others.
enum Taking : s16 { waits = 0, is_reached_for = 1, is_in_hand = 2, is_over = 3 }; // a thing's state

// True when the thing is near enough on the ground, near enough in height and within the angle to
// its side. A value on the very limit is out of reach.
bool in_reach(const Prop& thing, const Character& player, const PickupReach& reach) {
    if (plan_distance(*thing.position, *player.hip) >= reach.distance ||
        std::abs(thing.position->y - player.position->y) >= reach.height)
        return false;
    matrix_start();
    *current_matrix->translation = Point(*player.position);
    matrix_rotate_y(player.heading);
    // In the player's own axes the bearing is 0 along z. A thing at x = 10, z = 10 is an eighth of
    // a turn off and is held against reach.left, one at x = -10 against reach.right.
    const Point seen = matrix_local_point(*thing.position);
    const float bearing = atan2_f32(seen.x, seen.z);
    return bearing >= 0 ? bearing < reach.left : -bearing < reach.right;
}

} // namespace

// --- what enemies drop -----------------------------------------------------------------------------------------------

bool spawn_pickup_object(Ptr<Vector> place, s16 area, s16 kind) {
    constexpr s16 scatter_gun = 2, special = 11;
    const Ptr<ObjectSlot> slot = object_alloc(1, 4, 2);
    if (!slot) return false;
    const Ptr<Prop> pointer = slot->record.as<Prop>();
    const Prop& item = *pointer;
    // Must come before the fields are set: it clears what the slot may still hold, and makes the
    // state 0, which is waits.
    fill_memory(pointer.address, 0, sizeof(Prop));
    slot->role = target_role;
    slot->owner = null;
    slot->enable_bits |= event_is_updated;
    slot->update = callback<pickup_object_update>;
    slot->draw = callback<pickup_object_draw>;

    item.role = prop_thing;
    copy(item.position, place);
    // Kind 11 has its size at index 4; the rest go by their own number.
    const PickupSize& size = pickup_sizes[kind == special ? 4 : u32(kind)];
    *item.size = {float(size.half[0]), float(size.half[1]), float(size.half[2])};
    *item.scale = {1, 1, 1};
    object_bounds_update(slot);
    const u32 stage_kind = u32(s16(stage_data_kind));
    item.model = kind == special       ? dropped_item_model
                 : kind == scatter_gun ? prop_model(scatter_gun_model_numbers[stage_kind])
                                       : pickup_models[u32(kind)].value();
    item.memory = 0xFFFF;
    item.number = kind;
    item.area = area;
    item.presence = 0x100;
    item.hit_points = 1;
    item.behaviour = PropPlacement::is_trigger;
    footprint_shape(*item.body);
    object_matrix_build(pointer.as<ModelRecord>());
    footprint_place(*item.body);
    slot->drawable = 1;
    return true;
}

void pickup_object_update(Ptr<ObjectSlot> slot) {
    const Ptr<Prop> item = slot->record.as<Prop>();
    const Ptr<Character> player = player_records[0];
    if (!player || (player->area != item->area && current_areas[0].second != item->area)) return;
    // Read now, as the step below may free the slot. The item is one above the kind: the scatter
    // gun, kind 2, goes into the bag as item 3.
    const s16 kind = item->number;
    if (pickup_interaction_step(slot, player, kind + 1, kind)) object_matrix_build(item.as<ModelRecord>());
}

void pickup_object_draw(Ptr<ObjectSlot> slot) {
    const Ptr<Prop> item = slot->record.as<Prop>();
    if (viewed_areas().has(item->area)) object_draw_model(item.as<ModelRecord>());
}

bool pickup_interaction_step(Ptr<ObjectSlot> slot, Ptr<Character> player, s32 item, s32 kind) {
    const Prop& thing = *slot->record.as<Prop>();
    switch (thing.state) {
    case waits:
        if (in_reach(thing, *player, *dropped_item_reach))
            keyed_list_add(offered_items, player->number, s16(item), slot.address);
        break;
    case is_reached_for:
        // A player who was interrupted hasn't got it yet, so it can be offered again.
        if (player->state != PlayerState::picks_up) {
            thing.state = waits;
        } else if (player->flags.has(Character::upper_ended)) {
            thing.state = is_in_hand;
            thing.hit_points = 0;
            thing.presence = Body::gone;
            put_into_bag(*player, item);
            if (player_mode_bits.has(one_player)) start_screen_transition(PausePage::things, u8(kind));
        }
        break;
    case is_in_hand:
        if (!player->flags.has(Character::upper_ended | Character::ended)) break;
        object_free(slot);
        // Tells the caller that the slot is gone, so that it builds no matrix.
        return false;
    }
    return true;
}

// --- what maps have --------------------------------------------------------------------------------------------------

namespace {

/// Of a thing in a match, in the place of its hit points.
enum Presence : s16 { lies_there = 1, was_taken = 2, stays_away = 3 };

// Undoes take_in_match. With hidden still set, prop_offer_item would return before offering the
// thing.
void come_back(const Prop& thing) {
    prop_remember(thing.memory, PropMemory::was_shown);
    prop_forget(thing.memory, PropMemory::hidden);
    thing.presence = Body::normal;
    thing.hit_points = lies_there;
    thing.state = waits;
}

/// In matches one has it at once, and it comes back later.
void take_in_match(const Prop& thing, const Character& player, s32 page) {
    // Only these two pages give a weapon, loaded with 30 or 8 rounds and no reserve. Other things
    // vanish in the same way without giving one.
    constexpr s32 repeater_page = 6, scatter_gun_page = 7;
    const u32 number = u32(s16(player.number));
    if (page == repeater_page) {
        player.weapon = u8(Weapon::repeater);
        player.repeater_rounds = 30;
        repeater_reserves[number] = 0;
    } else if (page == scatter_gun_page) {
        player.weapon = u8(Weapon::scatter_gun);
        player.scatter_gun_rounds = 8;
        scatter_gun_reserves[number] = 0;
    }
    prop_forget(thing.memory, PropMemory::was_shown);
    prop_remember(thing.memory, PropMemory::hidden);
    thing.presence = Body::gone;
    thing.hit_points = was_taken;
    // The wait for its return is counted from here.
    thing.frames = 0;
}

} // namespace

void prop_offer_item(Ptr<ObjectSlot> slot, s32 item, s32 page) {
    constexpr s16 absence = 900;
    const Prop& thing = *slot->record.as<Prop>();
    const bool alone = player_mode_bits.has(one_player);
    // A taken thing stays away for 900 updates and returns on the 901st; for stays_away the limit
    // is 1800. 0 means that nothing is counted.
    const s32 away = thing.hit_points == was_taken ? absence : thing.hit_points == stays_away ? 2 * absence : 0;
    if (!alone && match_settings->type != seven_colours && away != 0 && ++thing.frames > away) come_back(thing);
    // Asked after the return above, so a thing that has just come back can be taken in the same
    // update.
    if (prop_memory(thing.memory) & PropMemory::hidden) return;
    const u32 players = alone ? 1u : u32(player_count);
    const auto is_near = [&](u32 i) { return player_records[i] && player_records[i]->area == thing.area; };
    if (std::ranges::none_of(std::views::iota(0u, players), is_near)) return;
    // True means that the thing was taken or its slot freed, so no further player may be asked
    // about it.
    for (u32 i = 0; i < players; ++i)
        if (player_records[i] && prop_offer_item_to(slot, player_records[i], item, page)) return;
}

bool prop_offer_item_to(Ptr<ObjectSlot> slot, Ptr<Character> player, s32 item, s32 page) {
    const Ptr<Prop> pointer = slot->record.as<Prop>();
    const Prop& thing = *pointer;
    const bool alone = player_mode_bits.has(one_player);
    const u32 flags = player->flags;
    switch (thing.state) {
    case is_reached_for:
        if (player->state != PlayerState::picks_up) {
            thing.state = waits;
        } else if (flags & Character::upper_ended) {
            object_matrix_build(pointer.as<ModelRecord>());
            saved_prop_change(thing.memory, 0, 0);
            thing.state = is_in_hand;
            thing.presence = Body::gone;
            put_into_bag(*player, item);
            start_screen_transition(PausePage::things, page);
        }
        return false;
    case is_in_hand:
        if (flags & (Character::upper_ended | Character::ended)) thing.state = is_over;
        return false;
    case is_over: object_free(slot); return true;
    }
    const PropReach& constants = *prop_reach;
    const Local<PickupReach> reach;
    // A copy, because the height depends on the game: 130 alone, 200 in matches.
    reach->distance = constants.distance.value();
    reach->height = alone ? 130.0 : 200.0;
    reach->left = constants.left.value();
    reach->right = constants.right.value();
    if (!in_reach(thing, *player, *reach)) return false;
    // Alone, the thing is only offered; in a match being in reach is enough to take it.
    if (alone) {
        keyed_list_add(offered_items, player->number, s16(item), slot.address);
        return false;
    }
    if (player->flags.has(Character::has_own_animations)) return false;
    take_in_match(thing, *player, page);
    return true;
}

extern const std::span<const RoutineEntry> pickup_routines{
    routines<spawn_pickup_object, pickup_object_update, pickup_object_draw, pickup_interaction_step, prop_offer_item,
             prop_offer_item_to>};

} // namespace game

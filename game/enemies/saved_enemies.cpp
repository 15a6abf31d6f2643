/*
 * Carries an enemy between his live Character record and his slot in `stage_progress`. Storing
 * first settles what his orders shall be, and perhaps moves him to his route, and then copies
 * place, health and orders into the slot. Restoring reads the slot back and takes kind, weapon and
 * event numbers from the placement that the slot names. Coordinates and heading are whole 16-bit
 * numbers in the slot, so fractions are lost on the way.
 */
#include "game/enemies/saved_enemies.hpp"

#include "game/enemies/enemy_states.hpp"
#include "game/enemies/enemy_update.hpp"
#include "game/stage/progress.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/placements.hpp"

namespace game {
namespace {

/// Puts him at his route, where he will be when somebody comes back.
void go_to_route(const Character& character, const SavedCharacter& saved) {
    // Without a route he keeps the place where he stands and merely loses his orders.
    if (character.route_start == -1) return enemy_forget_orders(pointer_to(character));
    s32 point = character.route_start;
    // Who goes back is put at the last point: a route from 10 with a length of 4 puts him at 13.
    if (character.notices.has(Character::goes_back)) {
        character.orders->route_end = Orders::nearest_point;
        point += character.route_length - 1;
    }
    // The height is the one still in the slot, since enemy_store overwrites it only after this
    // call.
    const RoutePoint& place = route_points[u32(point)];
    *character.position = Point{float(place.x), float(saved.position[1]), float(place.z)};
}

} // namespace

u8 enemy_health(u8 kind) { return enemy_healths[kind]; }

void enemy_forget_orders(Ptr<Character> character) {
    // Just this one option goes; the others stay as they are.
    character->orders->options.clear(Orders::sleeps);
    character->orders->action = Orders::no_action;
    character->orders->route_end = Orders::no_route;
}

void enemy_store(Ptr<Character> character, s32 index) {
    const SavedCharacter& saved = stage_progress->characters[index];
    const Orders& orders = *character->orders;
    // Must come first, as both the zone test and the table below go by the old state.
    if (character->notices.has(Character::on_route)) character->old_state = EnemyState::patrols;

    const bool changes_zone_on_route =
        character->old_state == EnemyState::patrols && character->notices.has(Character::changed_zone);
    // Here the table of states is passed over, and he is stored where he stands.
    if (changes_zone_on_route || stage_zones[u32(character->zone)].flags.has(Zone::stairs)) {
        orders.options = Orders::keeps_stance | Orders::stays;
        orders.action = Orders::no_action;
        orders.route_end = Orders::no_route;
    } else {
        switch (enemy_states[u32(character->old_state)].leaving_orders) {
        case LeavingOrders::forgets: enemy_forget_orders(character); break;
        case LeavingOrders::wakes:
        case LeavingOrders::wakes_too:
            orders.options.clear(Orders::sleeps);
            orders.route_end = Orders::no_route;
            break;
        case LeavingOrders::goes_to_route: go_to_route(*character, saved); break;
        case LeavingOrders::keeps: break;
        }
    }

    // Read after the orders are settled, because go_to_route may just have moved him.
    const Point place = *character->position;
    saved.position[0] = to_s16(place.x);
    saved.position[1] = to_s16(place.y);
    saved.position[2] = to_s16(place.z);
    saved.heading = to_s16(character->heading.value());
    saved.zone = s16(character->zone);
    saved.area = s16(character->area);
    saved.health = s8(character->health);
    copy(saved.orders, character->orders);
}

void enemy_restore(Ptr<Character> character, s32 index) {
    const SavedCharacter& saved = stage_progress->characters[index];
    const CharacterPlacement& placement = character_placements[saved.placement];
    character->saved_index = u8(index);
    character->home_x = s16(saved.position[0]);
    character->home_z = s16(saved.position[2]);
    *character->position = Point{float(saved.position[0]), float(saved.position[1]), float(saved.position[2])};
    character->heading = float(saved.heading);
    character->zone = s16(saved.zone);
    // Worked out anew from the zone; the area in the slot isn't read here.
    character->area = area_of_zone(saved.zone);
    character->health = s8(saved.health);
    copy(character->orders, saved.orders);
    character->route = u8(saved.orders->route);

    // The range for opponents reaches one kind beyond the last opponent, that kind included.
    const u8 kind = placement.kind, last_with_opponents = CharacterKind::last_opponent + 1;
    character->kind = kind;
    character->role =
        kind >= CharacterKind::first_opponent && kind <= last_with_opponents ? Character::opponent : Character::enemy;
    character->call_class = u8(placement.call_class);
    character->weapon = u8(placement.weapon);
    character->style = style_of_weapon(placement.weapon);
    character->item = u8(placement.item);
    character->traits = u8(placement.traits);
    character->event_id = u8(placement.event_id);
    character->scene_id = u8(placement.event_id | 0x80); // he stays after a scene
}

extern const std::span<const RoutineEntry> saved_enemy_routines{
    routines<enemy_store, enemy_restore, enemy_forget_orders>};

} // namespace game

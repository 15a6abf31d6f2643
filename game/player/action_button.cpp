/*
 * Decides in each frame what the action button would do for a player, and does it when it is
 * pressed. character_update_main tries door, thing to use, item, blow, wall and roll in that
 * order, and the first that returns true uses up the press. Those actions set the state, phase,
 * step and animation in his record, and the states they choose carry on from there. Without a
 * press it only notes which thing is in reach. Throwing a charge is separate: player_throw_start
 * begins it and character_state_throw finishes it. Several helpers overwrite the current matrix.
 */
#include "game/player/action_button.hpp"

#include "game/characters/motions.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"
#include "game/player/approaches.hpp"
#include "game/player/blows.hpp"
#include "game/player/creation.hpp"
#include "game/player/gait.hpp"
#include "game/player/player_update.hpp"
#include "game/player/reloading.hpp"
#include "game/player/targets.hpp"
#include "game/player/walls.hpp"
#include "game/props/pickups.hpp"
#include "game/props/props.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/system/keyed_list.hpp"
#include "game/system/pad_input.hpp"
#include "game/upward_calls.hpp"
#include "game/weapons/charges.hpp"
#include "game/world/character_states.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/placements.hpp"
#include "game/world/things.hpp"
#include "game/world/zones.hpp"
#include "guest/calls.hpp"

#include <algorithm>
#include <numbers>

namespace game {
namespace {

/// More of what a player is about to do; see Character::Intent.
enum ActionIntent : u32 {
    reaches_up = 0x00000010, // for an item
    // Set once a thrown charge exists; while it is set, player_throw_start refuses another throw.
    has_charge_out = 0x00000080,
    has_looked = 0x00800000, // for somebody to strike: he does so in every second frame
};

Zone& zone_of(const Character& player) { return stage_zones[u32(player.zone)]; }
// Only the direction is compared; the distance to the place doesn't matter.
bool sees(const Character& player, Point place, const ViewCone& cone) {
    return cone.has(sighting_of(player, place).bearing);
}
bool is_hit(const Character& player) { return player.hit_timer != 0 || player.damage != 0; }

/// Where a place in the frame of a thing lies.
Point place_at(const Matrix& thing, float x, float z) {
    copy(current_matrix, thing);
    return matrix_point(x, 0.0f, z);
}

void forget_aim(const Character& player) { player.aim_pitch = player.aim_yaw = 0.0f; }

/// Has him walk to a place and turn meanwhile.
void walk_to(const Character& player, Point place, double way_share, double turn, double turn_share) {
    player.step->x = float((place.x - player.position->x) * way_share);
    player.step->z = float((place.z - player.position->z) * way_share);
    player.aim_yaw_step = float(turn * turn_share);
}

// --- doors -----------------------------------------------------------------------------------------------------------

bool may_open_doors(const Character& player) {
    const auto is_turning = [](u8 phase) { return phase == MovePhase::turns || phase == MovePhase::steps; };
    return !is_turning(player.phase) && !is_turning(player.old_phase) && !is_hit(player) && !opponent_present;
}

/// Sliding and swinging doors need room: he stands beside them first, on the side from which he comes.
void walk_beside(const Character& player, const Zone& zone, Ptr<Body> door, float z) {
    constexpr float quarter_turn = std::numbers::pi_v<float> / 2;
    // x and z are in the door's own frame. The second side is tested first; if the zone has
    // neither bit, he isn't sent anywhere.
    const Ptr<Character> at = pointer_to(player);
    if (zone.floor.has(Zone::second_side)) character_align_to_object(at, door, -55, z, quarter_turn);
    else if (zone.floor.has(Zone::first_side)) character_align_to_object(at, door, 45, z, -quarter_turn);
}

bool open_door(const Character& player) {
    const Zone& zone = zone_of(player);
    if (!zone.flags.has(Zone::door) || !zone.object || !may_open_doors(player)) return false;
    const Door& door = *zone.object->record.as<Door>();
    // He gets the zone's height before the door is tested, so he keeps it even if the door then
    // refuses.
    player.position->y = float(zone.height);
    const double middle = door.kind.has(door_rises) ? rising_door_middle : door_middle;
    // The event is asked last, so only about a shut door that he faces. False lets the press go on
    // to the other actions.
    if (!sees(player, place_at(*door.matrix, 0, float(middle)), *doors_in_view) || door.state != Door::shut ||
        !event_door_allowed(door.number))
        return false;

    constexpr float single_leaf = -65, two_leaves = -105;
    const Ptr<Body> body = zone.object->record.as<Body>();
    if (door.kind.has(door_swings)) {
        walk_beside(player, zone, body, single_leaf);
    } else if (door.kind.has(door_swings_apart)) {
        walk_beside(player, zone, body, two_leaves);
    } else if (door.kind.has(door_slides)) {
        walk_beside(player, zone, body, single_leaf);
    } else if (door.kind.has(door_slides_apart)) {
        walk_beside(player, zone, body, two_leaves);
    } else {
        const Ptr<Character> at = pointer_to(player);
        // The message carries the low byte of the floor bits above the code for opening: a byte of
        // 0x02 gives 0x0200 combined with Door::open. This kind of door needs no walk to its side,
        // so the exit is triggered at once.
        keyed_list_add(for_doors, zone.thing, s16((zone.floor & 0xFF) << 8 | Door::open), player.slot.value().address);
        character_map_exit_trigger(at);
        player_store_carried_values(at);
    }
    // Clears the aim angles only; the turning step that walk_beside has stored survives.
    forget_aim(player);
    return true;
}

// --- things to use ---------------------------------------------------------------------------------------------------

struct Use {
    enum Kind : s32 { nothing = -1, a_switch = 0, way_out = 1, hole = 2, gun = 3, second_switch = 4 };
    Ptr<Prop> thing;
    s32 kind = nothing;
    // A thing whose kind lies outside 0 to 4 counts as nothing to use.
    explicit operator bool() const { return thing && kind >= a_switch && kind <= second_switch; }
};
Use thing_to_use(const Character& player) {
    const Zone& zone = zone_of(player);
    if (!zone.flags.has(Zone::holds_object) || zone.flags.has(Zone::door) || is_hit(player)) return {};
    const Local<s32> kind;
    const Ptr<Prop> thing = group_record_prop_state_get(player.zone, kind);
    return {thing, *kind};
}

bool use_thing(const Character& player) {
    const Use use = thing_to_use(player);
    if (!use) return false;
    // Happens before the view test, so his aim is reset even when he doesn't face the thing and
    // the press goes on.
    forget_aim(player);
    const Prop& thing = *use.thing;
    if (!sees(player, *thing.position, *things_in_view)) return false;

    const StandPoints& points = *stand_points;
    double x = 0, z = 0, heading = thing.heading;
    switch (use.kind) {
    case Use::a_switch:
    case Use::second_switch:
        player.state = s16(PlayerState::uses_thing);
        player.phase = u8(use.kind == Use::a_switch ? to_switch : to_second_switch);
        z = points.at_switch;
        break;
    case Use::way_out:
        player.state = s16(PlayerState::leaves_by_tool);
        z = points.at_way_out;
        break;
    case Use::hole:
        // A hole that the event forbids still uses up the press, so he doesn't strike or roll in
        // front of it.
        if (!event_object_allowed(s16(thing.key))) return true;
        player.state = s16(PlayerState::crawls_through);
        // The side is told by height: with the hole at 100 he crawls out from 90, which is above
        // 80, and in from 70.
        player.phase = u8(player.position->y > thing.position->y - 20 ? crawls_out : crawls_in);
        // Replaces all his presence bits; it doesn't add to them.
        player.presence = u16(Body::hit);
        x = points.at_hole_x;
        z = points.at_hole;
        heading = hole_turn->bounds->within(float(heading + hole_turn->half_turn));
        break;
    case Use::gun:
        player.state = s16(PlayerState::mans_gun);
        player.phase = u8(mans_it);
        z = points.at_gun;
        break;
    }
    const float turn = thing_turn_bounds->within(float(heading - player.heading));
    walk_to(player, place_at(*thing.matrix, float(x), float(z)), thing_way_share, turn, thing_turn_share);
    request_animation(player, standing->of_weapon(player));
    return true;
}

// --- things to take --------------------------------------------------------------------------------------------------

/// What somebody offers him; it offers itself again in each frame.
struct Offer {
    s32 item = 0; // 1 to 14
    Ptr<ObjectSlot> thing;
    explicit operator bool() const { return item >= 1 && item <= 14 && thing; }
};
Offer take_offer(const Character& player) {
    const Local<s16> item;
    const Local<u32> thing;
    *item = 0;
    if (!keyed_list_take(offered_items, player.number, item, 1, thing)) return {};
    return {*item, Ptr<ObjectSlot>(*thing)};
}

/// Texts that say why he leaves something.
constexpr u8 found_items = 38, carries_enough = 43;
void say(u8 entry, s32 page) {
    constexpr s32 frames = 60;
    text_page_setup(entry, page, frames);
}

/// How much of an item still goes into his bag.
u8 room_for(s32 item) {
    constexpr s32 bags = StageProgress::bags;
    // Items are numbered from 1, the counts he carries from 0.
    const u8 count = carried(item - 1);
    switch (item) {
    case 1: return carried(bags) > count;
    case 2: {
        // Each bag holds 8 and one pickup gives at most 8. With 2 bags and 13 carried, 3 still
        // fit; with 16 carried, none.
        const u8 room = u8(8 * carried(bags));
        return room > count ? std::min<u8>(8, u8(room - count)) : u8(0);
    }
    case 5: return u8(full_quiet_gun - count);
    case 6: return count == 0;
    case 12: return u8(full_launcher - count);
    default: return 1;
    }
}

/// False, and he says why, when an item is no use to him.
bool needs(const Character& player, s32 item) {
    constexpr s32 remedy = 3, only_one = 6;
    if (item == remedy) {
        if (player.health == 100) return say(found_items, 66), false;
        // The phase is set here because take_thing, which calls this, sets only the state.
        player.phase = u8(takes_remedy);
        return true;
    }
    // With endless rounds a full bag is no reason to leave an item, except for item 6, of which he
    // carries only one.
    if (room_for(item) != 0 || (item != only_one && has_endless_rounds())) return true;
    // Thirteen entries are enough: items 13 and 14 have room for 1 whatever he carries, so they
    // never get this far.
    constexpr u8 pages[]{0, 0, 1, 0, 0, 6, 7, 0, 0, 0, 0, 0, 5}; // by item
    return say(carries_enough, pages[item]), false;
}

bool take_thing(const Character& player, const Offer& offer) {
    if (!offer || player.flags.has(Character::at_wall)) return false;
    // A refused item counts as handled, so the press that brings up the text doesn't also strike
    // or roll.
    if (!needs(player, offer.item)) return true;

    const Prop& thing = *offer.thing->record.as<Prop>();
    const TakingConstants& constants = *taking_constants;
    player.state = s16(PlayerState::picks_up);
    thing.state = 1;
    forget_aim(player);
    if (thing.position->y >= player.position->y + constants.high) {
        // Cleared before the animation is chosen below, so that he reaches up from the standing
        // motion.
        player.flags.clear(Character::crouches);
        player.intents |= reaches_up;
    } else {
        player.intents.clear(reaches_up);
    }

    const Point item = *thing.position, his = *player.position;
    const float bearing = sighting_of(player, item).bearing;
    // The frame sits at the item with its z axis turned towards him, so the point at the given
    // distance lies on the line between them. He stops there, short of the item and on his own
    // side.
    matrix_start();
    matrix_move(item);
    matrix_rotate_y(atan2_f32(his.x - item.x, his.z - item.z));
    const Point place = matrix_point(0.0, 0.0, constants.distance.value());
    walk_to(player, place, constants.way_share, bearing, constants.turn_share);
    request_animation(player, (player.flags.has(Character::crouches) ? *crouching : *standing).of_weapon(player));
    return true;
}

// --- the rest --------------------------------------------------------------------------------------------------------

bool strike(const Character& player) {
    const Ptr<Character> at = pointer_to(player);
    if (player.flags.has(Character::may_not_aim | Character::crouches) || !character_acquire_target(at)) return false;
    player_strike_start(at);
    return true;
}

// Comes before lean_at_wall in the chain: by returning true it keeps the same press from putting
// him back against the wall.
bool leave_wall(const Character& player) {
    if (!player.flags.has(Character::at_wall)) return false;
    player.state = s16(PlayerState::moves);
    player.phase = u8(MovePhase::starts);
    player.last_turn = 0.0f;
    forget_aim(player);
    player.flags.clear(Character::at_wall | Character::leans_out | Character::ends_lean);
    player.intents |= Character::left_wall;
    request_animation(player, standing->of_weapon(player));
    return true;
}

bool lean_at_wall(const Character& player) {
    if (!character_try_segment_move(pointer_to(player))) return false;
    player.state = s16(PlayerState::turns_back_to_wall);
    player.phase = u8(MovePhase::starts);
    player.motion->x = player.motion->z = 0.0f;
    forget_aim(player);
    return true;
}

void roll(const Character& player) {
    const bool only_crouches =
        player.flags.has(Character::crouches) && !player.flags.has(Character::at_wall | Character::on_stairs);
    if (!(stick_of(player).length > rolling_push) || player.state != PlayerState::moves || !only_crouches) return;
    player.phase = u8(MovePhase::walks);
    player.crouch_timer = 0;
    player.gait = 0;
    // While this is set, character_update_main returns early, so the button starts nothing else
    // during the roll.
    player.flags |= Character::may_not_aim;
    request_animation(player, weapon_class_of(player) == Weapon::launcher_class ? rolling_with_launcher : rolling);
}

// Follows the order of a press but changes nothing. It is more generous with doors, as it checks
// neither the view nor whether they are shut, so a door noted here may still refuse. A zone that
// holds an object hides an offered item.
Ptr<Body> usable_thing(const Character& player, const Offer& offer) {
    const Zone& zone = zone_of(player);
    if (zone.flags.has(Zone::door))
        return may_open_doors(player) && zone.object ? zone.object->record.as<Body>() : null;
    if (zone.flags.has(Zone::holds_object)) {
        const Use use = thing_to_use(player);
        return use && sees(player, *use.thing->position, *shown_things) ? use.thing.as<Body>() : null;
    }
    return offer && !player.flags.has(Character::at_wall) ? offer.thing->record.as<Body>() : null;
}

} // namespace

void character_update_main(Ptr<ObjectSlot> slot) {
    const Character& player = *slot->record.as<Character>();
    const auto number = u32(player.number);
    const Offer offer = take_offer(player);
    // Cleared before the tests below, so that a frame in which he can't act, or in which he
    // presses the button, leaves no thing noted.
    usable_things[number] = null;
    if (player.flags.has(Character::may_not_aim) || (input_held[number] & pad_r) || player.state > PlayerState::moves ||
        player.countdown != 0 || event_camera_on)
        return;

    if (!player.intents.has(has_looked)) character_acquire_target(pointer_to(player));
    // The bit flips in each frame that gets this far: clear means look now and skip the next one.
    // Frames that return above don't count.
    player.intents ^= has_looked;

    if (!input_pressed[number].has(button_assignments[number].action)) {
        usable_things[number] = usable_thing(player, offer);
    } else if (!player.intents.has(Character::reloads)) {
        // Evaluation stops at the first true. The roll comes last and returns nothing, so the
        // comma gives the chain its value.
        open_door(player) || use_thing(player) || take_thing(player, offer) || strike(player) || leave_wall(player) ||
            lean_at_wall(player) || (roll(player), true);
    }
}

void put_into_bag(const Character& player, s32 item) {
    constexpr s32 remedy = 3, magazine = 13;
    if (item == remedy) return; // it is used at once
    if (item == magazine) player.hand_gun_rounds = 14;
    // Adds only what fits. A full bag gets 0, which happens when endless rounds let him take an
    // item he has no room for.
    carried(item - 1) += room_for(item);
}

// True in either case, so the result doesn't tell whether a map change was requested. Outside an
// exit zone nothing is written.
bool character_map_exit_trigger(Ptr<Character> player) {
    const Zone& zone = zone_of(*player);
    if (!zone.flags.has(Zone::exit)) return true;
    map_change_pending = 1;
    next_map = zone.next_map.value();
    entrance = zone.entrance.value();
    player_leaves_map = 1;
    return true;
}

void character_align_to_object(Ptr<Character> at, Ptr<Body> body, float x, float z, float turn) {
    const Character& player = *at;
    const ApproachWalk& walk = *door_walk;
    const Door& door = *body.as<Door>();
    player.flags |= Character::keeps_motion | Character::skips_blend | Character::in_the_air;
    player.motion->x = player.motion->z = 0.0f;
    player.state = s16(PlayerState::goes_through_door);
    player.phase = u8(walks_to_door);
    // The turn is relative to the door's heading, so his own is subtracted: with the door at 0.5
    // and him at 0.2, a turn of 1.5 leaves 1.8 to go, before the bounds are applied.
    const float way = walk.bounds->within(turn + door.heading - player.heading);
    walk_to(player, place_at(*door.matrix, x, z), walk.way_share, way, walk.turn_share);
    request_animation(player, standing->of_weapon(player));
}

// --- throwing --------------------------------------------------------------------------------------------------------

constexpr s32 charges = 3; // among what he carries

void player_throw_start(Ptr<Character> at) {
    const Character& player = *at;
    const Zone& zone = zone_of(player);
    // The charge isn't deducted here, only once it has left his hand.
    if (zone.flags.has(Zone::door | Zone::ledge) || zone.floor.has(Zone::between_steps | Zone::level) ||
        carried(charges) == 0 || !input_pressed[u32(player.number)].has(pad_down) || player.intents.has(has_charge_out))
        return;
    player.state = s16(PlayerState::throws);
    player.phase = u8(MovePhase::turns);
    request_animation(player, (player.flags.has(Character::crouches) ? *crouching : *going_down).of_weapon(player));
}

void character_state_throw(Ptr<Character> at) {
    const Character& player = *at;
    // Two stages: in this phase he is still getting down, and when that motion has ended the throw
    // itself starts. The charge appears only after the throwing motion has ended too.
    if (player.phase == MovePhase::turns) {
        if (!player.flags.has(Character::ended)) return;
        request_animation(player, motions::throws.by_weapon(player));
        player.phase = u8(MovePhase::starts);
    } else if (has_ended(player)) {
        constexpr u16 thrown = 95;
        player.state = s16(PlayerState::stands);
        request_animation(player, (player.flags.has(Character::crouches) ? *crouching : *rising).of_weapon(player));
        // If no charge could be created, he is already back on his way to standing and keeps his
        // count, and has_charge_out stays clear, so he can try again.
        if (!spawn_charge(player.slot)) return;
        player.intents |= has_charge_out;
        --carried(charges);
        sound_play(0, thrown, 70, 64, 10);
    }
}

extern const std::span<const RoutineEntry> action_button_routines{
    routines<character_update_main, character_map_exit_trigger, character_align_to_object, player_throw_start,
             character_state_throw>};

} // namespace game

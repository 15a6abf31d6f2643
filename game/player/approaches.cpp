/*
 * Runs the states in which a player goes through a door, comes in from another map, or walks up to
 * something and uses it. Each call looks at his phase and his upper animation to tell how far he
 * has come. Switches, ways out, holes and items share approach, which adds a step prepared
 * beforehand, starts the action on one exact frame and reports its end; doors and guns have phases
 * of their own. On ending, a handler gives him another state and puts back what it had changed of
 * his box, presence and flags.
 */
#include "game/player/approaches.hpp"

#include "game/characters/motions.hpp"
#include "game/events/triggers.hpp"
#include "game/game_state.hpp"
#include "game/menus/pause_screen.hpp"
#include "game/player/action_button.hpp"
#include "game/player/gait.hpp"
#include "game/player/player_update.hpp"
#include "game/player/training.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/system/keyed_list.hpp"
#include "game/system/pad_input.hpp"
#include "game/two_d/fade.hpp"
#include "game/upward_calls.hpp"
#include "game/weapons/hand/hand_weapons.hpp"
#include "game/world/character_states.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/placements.hpp"
#include "game/world/things.hpp"
#include "game/world/zones.hpp"

#include <algorithm>

namespace game {
namespace {

// The step was worked out before the state began and is only added here, so one call too many
// carries him past his spot. Meanwhile aim_yaw_step turns his heading, not his aim.
void walk_step(const Character& player) {
    player.position->x += player.step->x.value();
    player.position->z += player.step->z.value();
    player.heading += player.aim_yaw_step.value();
}
// Clears everything that walk_step adds, the turn included, because these fields outlast the walk
// and their next reader would take the rest for his own.
void arrive(const Character& player) {
    player.step->x = player.step->z = 0.0f;
    player.aim_yaw_step = 0.0f;
}

// Resets the phase as well, so a caller who wants another phase must set it afterwards, as
// player_comes_in does.
void stand(const Character& player) {
    player.state = s16(PlayerState::stands);
    player.phase = u8(MovePhase::starts);
    request_animation(player, standing->of(player));
}
// Gives back the box that was shrunk to nothing for a hole or a gun.
void widen_box(const Character& player) { *player.size = {45, 178, 45}; }

/// He walks, and then does what he came for. True when that has ended.
bool approach(const Character& player, double arrival, s16 action) {
    // The upper animation tells walking from acting: as long as it is the standing or the
    // crouching one, he is on his way. An action must therefore be neither of the two, or the walk
    // would begin again.
    const s16 animation = player.upper_animation;
    if (animation == standing->of_weapon(player) || animation == crouching->of_weapon(player)) {
        // With an arrival of 10, frames 0 to 9 would make ten steps and frame 10 none. A frame
        // count that jumped over the arrival would leave him walking on.
        if (player.upper_frame != arrival) {
            walk_step(player);
        } else {
            arrive(player);
            request_animation(player, action);
        }
        // Also false in the frame of arrival: the action has only been requested, and has_ended
        // speaks for it from the next call on.
        return false;
    }
    return has_ended(player);
}

} // namespace

// --- doors -----------------------------------------------------------------------------------------------------------

namespace {

enum Way : s16 {
    pushes = motions::pushes_door,
    pulls = motions::pulls_door,
    pushes_both = motions::pushes_both_leaves,
    slides = motions::slides_door,
    slides_large = motions::slides_large_door,
    // Has no animation of its own. walk_to_door requests the standing one instead, and go_through,
    // which doesn't find that among the ways, comes back to this value.
    walks = 0,
};
constexpr s16 ways[]{pushes, pulls, pushes_both, slides, slides_large, walks}; // as their frames stand in the data

Way way_through(const Zone& zone) {
    constexpr u16 is_large = 0x10;
    const Door& door = *zone.object->record.as<Door>();
    if (door.kind.has(door_swings)) return zone.floor.has(Zone::second_side) ? pushes : pulls;
    if (door.kind.has(door_swings_apart)) return pushes_both;
    if (door.kind.has(door_slides)) return slides;
    return door.presence.has(is_large) ? slides_large : walks;
}

/// The door, which opens or shuts for him, also hears on which side he is.
void tell_door(const Character& player, const Zone& zone, u16 message) {
    // The side goes into the high byte and the message into the low one: a floor of 0x12 with
    // message 3 would give 0x1203.
    keyed_list_add(for_doors, zone.thing, s16((zone.floor & 0xFF) << 8 | message), player.slot.value().address);
}

void leave_door(const Character& player) {
    player.state = s16(PlayerState::stands);
    player.flags.clear(Character::turns_camera | Character::in_the_air);
}

void walk_to_door(const Character& player, const Zone& zone) {
    walk_step(player);
    // Done from the first step on, not on arrival, so he can't be hit while he is walking out of
    // the map.
    if (zone.flags.has(Zone::exit)) {
        player.presence = u16(Body::hit);
        player.intents |= Character::leaves_map;
    }
    // With more than one player nobody is led through: after a single step he is free again, and
    // the door is merely told to open.
    if (!player_mode_bits.has(one_player)) {
        leave_door(player);
        return tell_door(player, zone, Door::open);
    }
    if (player.upper_frame != passage_constants->arrival) return;
    arrive(player);
    const Way way = zone.object ? way_through(zone) : walks;
    const s16 animation = way == walks ? standing->of_weapon(player) : s16(way);
    request_animation(player, animation);
    entry_animation = animation;
    player.phase = u8(goes_through);
    player.flags |= Character::turns_camera;
}

void go_through(const Character& player, const Zone& zone) {
    const s16 animation = player.upper_animation;
    const auto known = std::ranges::find(ways, animation);
    const s16 way = known != std::end(ways) ? *known : s16(walks);
    // The place in ways is the index into the data: pulls stands at 1 and reads the second entry,
    // walks at 5 and reads the last.
    const PassageFrames& frames = passage_constants->ways[s32(std::ranges::find(ways, way) - ways)];
    const bool leaves = player.intents.has(Character::leaves_map);
    if (player.upper_frame == frames.door_hears) tell_door(player, zone, Door::open);
    else if (leaves && player.upper_frame >= frames.picture_darkens && screen_fade->direction != fade_to_colour)
        screen_fade_start_black(); // only once, or a script would wait in vain for a fade of its own

    if (!has_ended(player)) return;
    player.phase = u8(comes_out);
    // Who leaves the map gets no second half of a swinging door, so the animation that has ended
    // stays in place while the last phase waits for its end.
    if (way == pushes && !leaves) request_animation(player, motions::has_pushed_door);
    else if (way == pulls && !leaves) request_animation(player, motions::has_pulled_door);
    else if (way == walks) {
        player.flags |= Character::other_foot;
        request_animation(player, stance_idle_animation(pointer_to(player)));
    }
}

} // namespace

void passage_state_handler(Ptr<Character> at) {
    const Character& player = *at;
    const Zone& zone = stage_zones[u32(player.zone)];
    switch (player.phase) {
    case walks_to_door: return walk_to_door(player, zone);
    case goes_through: return go_through(player, zone);
    default:
        if (!has_ended(player)) return;
        character_map_exit_trigger(at);
        player_store_carried_values(at);
        leave_door(player);
        request_animation(player, standing->of_weapon(player));
    }
}

// Goes from comes_in, where the door is still to be shut behind him, through has_come_in, where
// his animation runs out, to in_play. Only then can he be hit again.
void player_comes_in(Ptr<Character> at) {
    constexpr s16 pulled = motions::comes_in_pulling, pushed = motions::comes_in_pushing;
    const Character& player = *at;
    const Zone& zone = stage_zones[u32(player.zone)];
    const Ptr<Door> door = zone.flags.has(Zone::door) && zone.object ? zone.object->record.as<Door>() : null;
    const EntryFrames& frames = *entry_frames;
    if (player.phase == comes_in) {
        const bool swings = player.animation == pulled || player.animation == pushed;
        const double heard = player.animation == pulled   ? frames.pulled
                             : player.animation == pushed ? frames.pushed
                                                          : frames.otherwise;
        // With no door, or one already shut, nothing is left to tell, and the frame no longer
        // matters.
        if (!door || door->state == Door::shut) {
            player.phase = u8(has_come_in);
        } else if (player.frame == heard) {
            tell_door(player, zone, Door::close);
            if (swings) player.phase = u8(has_come_in);
        } else if (!swings && has_ended(player)) {
            player.phase = u8(has_come_in);
            request_animation(player, motions::stops_behind_door.by_weapon(player));
            // Leaves at once, so that the check below doesn't judge the animation just requested
            // by the end of the one before.
            return;
        }
    }
    if (!has_ended(player) || player.phase != has_come_in) return;
    stand(player);
    player.presence = u16(Body::normal);
    player.phase = u8(in_play);
    player.flags.clear(Character::in_the_air);
}

// --- things to use ---------------------------------------------------------------------------------------------------

void player_uses_thing(Ptr<Character> at) {
    const Character& player = *at;
    const s16 action = player.phase == to_switch ? motions::uses_switch : motions::uses_second_switch.by_weapon(player);
    if (!approach(player, arrival_at_switch, action)) return;
    stand(player);
    // Set only when the action is over. For a hole it is set earlier, while he still walks there.
    object_was_used = 1;
}

void character_state_approach_exit(Ptr<Character> at) {
    const Character& player = *at;
    const s16 action = motions::leaves_by_tool.by_weapon(player);
    if (approach(player, arrival_at_way_out, action)) {
        start_screen_transition(PausePage::of_way_out, 0);
        // The tool appears in his hand in the middle of the action, on one exact frame, so that it
        // is spawned once.
        stand(player);
    } else if (player.upper_animation == action && player.upper_frame == tool_frame) {
        player.second_weapon = u8(Weapon::tool);
        second_weapon_spawn(player.slot);
    }
}

void character_state_approach_passage(Ptr<Character> at) {
    const Character& player = *at;
    const bool comes_out = player.phase == crawls_out;
    // Read before approach, which replaces the standing animation on arrival; so the box vanishes
    // in the very frame in which the crawling is requested.
    const bool walks = player.upper_animation == standing->of_weapon(player);
    if (walks) {
        player.flags.clear(Character::hidden);
        if (player.upper_frame == script_hears_of_hole) object_was_used = 1;
        if (player.upper_frame == arrival_at_hole) *player.size = {0, 0, 0};
    }
    const s16 action = (comes_out ? motions::crawls_out : motions::crawls_in).by_weapon(player);
    if (!approach(player, arrival_at_hole, action)) return;
    if (comes_out) player.heading -= way_out_of_hole.value();
    player.countdown = 20;
    player.presence = u16(Body::normal);
    player.flags.clear(Character::hidden);
    widen_box(player);
    stand(player);
}

void player_mans_gun(Ptr<Character> at) {
    const Character& player = *at;
    const auto number = u32(player.number);
    // Lasts for one call, which takes his box away and stops him. Each later call only waits for
    // him to let go.
    if (player.phase == mans_it) {
        player.flags |= Character::in_the_air;
        player.flags.clear(Character::hidden);
        *player.size = {0, 0, 0};
        arrive(player);
        player.phase = u8(is_at_it);
        player.presence = u16(Body::hit);
    } else if (!pad_input[number].held.has(pad_r) && input_pressed[number].has(button_assignments[number].action)) {
        player.presence = u16(Body::normal);
        player.countdown = 5;
        player.flags.clear(Character::hidden | Character::in_the_air);
        widen_box(player);
        stand(player);
    }
}

// --- things to take --------------------------------------------------------------------------------------------------

static void heal(const Character& player) {
    // From 30 he comes to 80, from 49 to 99, from 50 or more to 100. Only the gain is added to
    // life_restored: from 70 that is 30.
    const s32 health = player.health, healed = health < 50 ? health + 50 : 100;
    ++stage_progress->remedies_used;
    stage_progress->life_restored += healed - health;
    player.health = s8(healed);
}

void player_picks_up(Ptr<Character> at) {
    constexpr u32 reaches_up = 0x00000010; // among a player's intents
    const Character& player = *at;
    // Holds only during the walk; once the action plays, this is false even for one who crouches.
    // That does no harm, as approach uses the action only in the frame of arrival.
    const bool stoops = player.upper_animation == crouching->of_weapon(player);
    const CharacterMotion& action = stoops                           ? motions::takes_item_from_floor
                                    : player.intents.has(reaches_up) ? motions::takes_item_from_above
                                                                     : motions::takes_item;
    if (!approach(player, arrival_at_item, action.by_weapon(player))) return;
    if (player.phase == takes_remedy) heal(player);
    player.phase = u8(MovePhase::starts);
    // Not yet free to act: player_ends_reaction makes him stand after a share of the animation
    // requested below.
    player.state = s16(PlayerState::ends_reaction);
    request_animation(player, (player.flags.has(Character::crouches) ? *crouching : *standing).of_weapon(player));
    event_trigger_in_training(healed);
}

// A const object at namespace scope is local to its source file unless it is declared extern, and
// this table is read from elsewhere.
extern const std::span<const RoutineEntry> approach_routines{
    routines<passage_state_handler, player_comes_in, player_uses_thing, character_state_approach_exit,
             character_state_approach_passage, player_mans_gun, player_picks_up>};

} // namespace game

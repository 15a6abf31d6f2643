/*
 * Turns a player's back to a wall, holds him there or lets him go, and lets him down over a ledge.
 * Each of the two moves begins with a test that returns false while he may not start; on success
 * it leaves the turn, animation and flags in the character record, and the state routines work
 * from these call by call. A test that gets as far as looking for a wall also writes its ends,
 * floor and top into the record, and the return from a lean measures against those ends. The ledge
 * test sets the new state itself, while the wall test leaves the state as it was.
 */
#include "game/player/walls.hpp"

#include "game/characters/motions.hpp"
#include "game/characters/wall_beside.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/player/gait.hpp"
#include "game/player/training.hpp"
#include "game/props/props.hpp"
#include "game/system/pad_input.hpp"
#include "game/world/areas.hpp"
#include "game/world/character_states.hpp"
#include "game/world/zones.hpp"

#include <cmath>

namespace game {
namespace {

// Set when the ledge's zone isn't at the height of the area's floor, and cleared again on landing.
constexpr u32 drops_from_upper_floor = 0x00040000; // among a player's intents

// Height is zero because the callers use only x and z of the way to the line.
Point end_of(const FloorPoint& end) { return {end.x, 0, end.z}; }

// Both callers store the wall before they have judged it, so the record may hold one that was then
// refused.
void remember_wall(const Character& player, const WallBeside& wall) {
    const auto put = [](const FloorPoint& end, Point place) { end.x = place.x, end.z = place.z; };
    put(player.wall_ends[0], wall.from);
    put(player.wall_ends[1], wall.to);
    player.wall_floor = wall.floor;
    player.wall_top = wall.top;
    player.wall_count = u8(wall.count);
}

// --- whether one can lean here ---------------------------------------------------------------------------------------

bool may_lean(const Character& player) {
    // These refusals come first because they need nothing but the player's own record; no wall has
    // been looked for yet.
    if (player.flags.has(Character::may_not_aim | Character::has_own_animations) ||
        player.state == PlayerState::turns_back_to_wall || player.state == PlayerState::picks_up ||
        player.weapon == Weapon::launcher || player.health <= 0)
        return false;
    // The sign of the turn picks the limit, so left and right may differ. A turn exactly as fast
    // as the limit still passes.
    if (player.phase == MovePhase::turns) {
        const WallSearchConstants& constants = *wall_search_constants;
        if (player.turn >= 0 ? player.turn > constants.fastest_left : -player.turn > constants.fastest_right)
            return false;
        if (player.intents.has(Character::left_wall) && player.state == PlayerState::moves) return false;
    }
    const Zone& zone = stage_zones[u32(player.zone)];
    // A zone with a door or an object rules leaning out, except where the zone crushes and really
    // has its object at hand.
    const bool has_thing = zone.flags.has(Zone::door | Zone::holds_object);
    if (has_thing && !(crushes(zone) && zone.object)) return false;
    return player.flags.has(Character::touches_wall) && !player.flags.has(Character::on_stairs);
}

// Either distance is enough: the one stored in the other character or the one measured now in
// plan. Free slots, the dead and the player himself don't count, nor does anyone at least
// crowd_height above or below.
bool somebody_is_near(const Character& player) {
    const WallSearchConstants& constants = *wall_search_constants;
    for (u32 i = 0; i < characters.count; ++i) {
        const Character& other = characters[i];
        if (pointer_to(other) == pointer_to(player) || other.role == Character::free || other.health <= 0) continue;
        if (std::abs(other.position->y - player.position->y) >= constants.crowd_height) continue;
        if (other.player_distance < constants.crowd ||
            plan_distance(*player.position, *other.position) < constants.crowd)
            return true;
    }
    return false;
}

/// A lift must stand fast.
bool is_firm(const WallBeside& wall) {
    // The record is read as a Prop only after the role has shown that it is one. Whatever isn't
    // such a thing counts as firm.
    if (wall.kind != WallBeside::of_thing || wall.thing->role != target_role) return true;
    constexpr u8 stands_fast = 0x40;
    const Prop& prop = *wall.thing->record.as<Prop>();
    return prop.kind != PropKind::lift || (prop_memory(prop.memory) & stands_fast);
}

bool fits_him(const Character& player, const WallBeside& wall) {
    const WallSearchConstants& constants = *wall_search_constants;
    if (wall.kind == WallBeside::none || !is_firm(wall)) return false;
    // The top may lie above or below his feet, and each side has its own least measure. With a
    // least_height of 50, say, a top 49 above his feet would fail and one at 50 would pass.
    const double height = wall.top - player.position->y;
    if (height >= 0 ? height < constants.least_height : -height < constants.least_depth) return false;
    const float bearing = wall.bearing;
    const bool is_beside = bearing >= 0
                               ? bearing > constants.beside_left_from && bearing < constants.beside_left_until
                               : -bearing > constants.beside_right_from && -bearing < constants.beside_right_until;
    if (is_beside && crouches(player)) return false;
    // Only the first end is held against his position; the second test is about the length of the
    // wall itself. Exactly least_length is enough in both.
    return !(plan_distance(*player.position, wall.from) < constants.least_length) &&
           !(plan_distance(wall.from, wall.to) < constants.least_length);
}

} // namespace

// The checks run from the player's own state to the wall, and the crowd matters only to a single
// player. Before the wall has been accepted nothing but the remembered wall changes, so false
// leaves his motion and flags alone.
bool character_try_segment_move(Ptr<Character> at) {
    const Character& player = *at;
    if (!may_lean(player) || (player_mode_bits.has(one_player) && somebody_is_near(player))) return false;
    const WallBeside wall = wall_beside(player);
    remember_wall(player, wall);
    if (!fits_him(player, wall)) return false;

    // The way to the wall is cut to this length whatever its distance: a way of (3, 4) is 5 long
    // and gives a step of about (0.85, 1.13). Someone already on the line gets no step, which also
    // avoids a division by zero.
    constexpr float step = 1.4166666f;
    const Point way = way_to_line(*player.position, wall.from, wall.to);
    const float distance = std::hypot(way.x, way.z);
    player.step->x = distance > 0 ? way.x / distance * step : 0;
    player.step->z = distance > 0 ? way.z / distance * step : 0;

    const WallSearchConstants& constants = *wall_search_constants;
    const float heading = atan2_f32(wall.to.x - wall.from.x, wall.to.z - wall.from.z), bearing = wall.bearing;
    const Weapon::Class weapon = weapon_class_of(player);
    // A negative bearing means that the wall is on his right; zero counts as left. The side chosen
    // here is kept in to_the_left, and stand_at_wall needs it to apply the final angle with the
    // right sign.
    if (bearing < 0) {
        player.flags.clear(Character::to_the_left);
        request_animation(player,
                          crouches(player) ? turns_from_right_wall_crouched[weapon] : turns_from_right_wall[weapon]);
        player.slide_heading = heading;
        // This is a share for one call: come_nearer adds it to the heading each time. With right
        // at 100 and right_frames at 10, say, a bearing of -60 would give 4.
        player.slide_turn = float((bearing + constants.right) / constants.right_frames);
    } else {
        player.flags |= Character::to_the_left;
        request_animation(player,
                          crouches(player) ? turns_from_left_wall_crouched[weapon] : turns_from_left_wall[weapon]);
        // On this side he looks along the wall the other way, so the heading is turned and brought
        // back into range by one whole turn if it falls below the least.
        const double other_way = heading - constants.against_wall;
        player.slide_heading =
            float(other_way < constants.least_heading ? other_way + constants.whole_turn : other_way);
        player.slide_turn = float((bearing - constants.left) / constants.left_frames);
    }
    player.flags |= Character::keeps_motion | Character::at_wall;
    return true;
}

// --- at the wall -----------------------------------------------------------------------------------------------------

static void come_nearer(const Character& player) {
    // Turning goes on as long as the state lasts, but moving stops together with shrinking once
    // the box is down to half_box. The width in x decides for both axes.
    const WallTurnConstants& constants = *wall_turn_constants;
    if (player.slide_turn != 0) player.heading += player.slide_turn.value();
    if (!(player.size->x > constants.half_box)) return;
    // From the 45 that character_wall_release sets, 15 such steps would lead to the 28 of
    // stand_at_wall.
    constexpr float shrinks = 1.1333333f;
    player.size->x -= shrinks;
    player.size->z -= shrinks;
    player.motion->x = float(player.step->x * constants.way_share);
    player.motion->z = float(player.step->z * constants.way_share);
    player.position->x += player.motion->x.value();
    player.position->z += player.motion->z.value();
}

// Replaces what the small steps have added up to with exact values, so rounding in the heading and
// box doesn't remain. Leftover steps and turns are zeroed, or later movement could start from
// them.
static void stand_at_wall(const Character& player) {
    const WallTurnConstants& constants = *wall_turn_constants;
    player.slide_turn = player.step->x = player.step->z = player.motion->x = player.motion->z = 0.0f;
    player.size->x = player.size->z = 28.0f;
    event_trigger_in_training(stood_at_wall);
    const double turn = player.flags.has(Character::to_the_left)
                            ? -(crouches(player) ? constants.left_crouched : constants.left)
                            : +(crouches(player) ? constants.right_crouched : constants.right);
    // This may leave the range of headings; character_state_wall_slide wraps it straight after the
    // call.
    player.heading = float(player.slide_heading + turn);
    player.turn_frames = 0;
    player.turn_step = 0.0f;
    player.state = s16(PlayerState::stands);
    request_animation(player, player_stance_id(pointer_to(player)));
}

void character_state_wall_slide(Ptr<Character> at) {
    const Character& player = *at;
    player.flags |= Character::keeps_motion;
    // Without contact there is nothing to lean on, so the turn is given up at once: he stands, and
    // the box gets its full size back.
    if (!player.flags.has(Character::touches_wall)) {
        player.state = s16(PlayerState::stands);
        player.phase = u8(MovePhase::starts);
        player.motion->x = player.motion->z = 0.0f;
        return character_wall_release(at);
    }
    come_nearer(player);
    // The end of an animation counts only once old_state is this state too, so one that had ended
    // before he came here can't finish the turn.
    if (has_ended(player) && player.old_state == PlayerState::turns_back_to_wall) stand_at_wall(player);
    const WallTurnConstants& constants = *wall_turn_constants;
    // One correction is enough for a heading less than a whole turn out of range.
    if (player.heading > constants.whole_turn) player.heading -= constants.whole_turn.value();
    else if (player.heading < constants.least_heading) player.heading += constants.whole_turn.value();
}

// Gives back the full box and clears at_wall, but touches neither state nor phase; both callers
// have set the state before.
void character_wall_release(Ptr<Character> at) {
    const Character& player = *at;
    player.flags.clear(Character::at_wall);
    player.size->x = player.size->z = 45.0f;
    request_animation(player, player_stance_id(at));
}

// Does nothing until the animation has ended, then settles everything in one call. He is first
// marked as at the wall, and character_wall_release takes that back if the wall turns out not to
// be behind him.
void character_state_wall_turn_end(Ptr<Character> at) {
    const Character& player = *at;
    if (!has_ended(player)) return;
    const WallReturnConstants& constants = *wall_return_constants;
    player.state = s16(PlayerState::stands);
    player.flags |= Character::at_wall;
    player.flags.clear(Character::ends_lean | Character::leans_out);
    // Turns him round while staying in range. Were both constants 180, a heading of 30 would
    // become -150 and one of -30 would become 150.
    if (player.heading >= 0) player.heading -= constants.half_turn.value();
    else player.heading += constants.added.value();

    // Looked up after the heading has been turned, so the bearing tells what is behind him now.
    // Its sign is dropped because either side will do.
    const double bearing = std::abs(wall_beside(player).bearing);
    const bool has_wall_behind = player.flags.has(Character::touches_wall) && bearing >= constants.behind_from &&
                                 bearing < constants.behind_until;
    if (has_wall_behind) request_animation(player, player_stance_id(at));
    else character_wall_release(at);

    // The line comes from the ends remembered earlier, not from the wall just looked up, and he is
    // placed even if he was released above.
    const Point way = way_to_line(*player.position, end_of(player.wall_ends[0]), end_of(player.wall_ends[1]));
    const float distance = std::hypot(way.x, way.z);
    if (distance == 0) return;
    // Leaves him exactly constants.distance from the line. Were that 28, a distance of 40 would
    // give a share of 0.3 and move him 12 closer, while 20 would give -0.4 and push him 8 away.
    const double share = (distance - constants.distance) / distance;
    player.motion->x = float(way.x * share);
    player.motion->z = float(way.z * share);
    player.position->x += player.motion->x.value();
    player.position->z += player.motion->z.value();
}

// --- ledges ----------------------------------------------------------------------------------------------------------

bool character_node_follow_step(Ptr<Character> at) {
    const Character& player = *at;
    const Zone& zone = stage_zones[u32(player.zone)];
    // While he moves, only the walking phase may lead over a ledge; in other states the phase
    // doesn't matter.
    if (!zone.flags.has(Zone::ledge) || !player.flags.has(Character::touches_wall) ||
        (player.state == PlayerState::moves && player.phase != MovePhase::walks))
        return false;

    const WallSearchConstants& constants = *wall_search_constants;
    const WallBeside edge = wall_beside(player);
    remember_wall(player, edge);
    const bool faces_it =
        edge.bearing >= 0 ? edge.bearing < constants.ledge_left : -edge.bearing < constants.ledge_right;
    const auto number = u32(player.number);
    // The edge's height is limited only upwards, so any edge below his feet passes. The last test
    // keeps a second press from starting the drop again.
    if (edge.kind != WallBeside::of_map || edge.top - player.position->y > constants.ledge_height || !faces_it ||
        !input_pressed[number].has(button_assignments[number].action) || player.state == PlayerState::drops_from_ledge)
        return false;

    player.state = s16(PlayerState::drops_from_ledge);
    player.phase = u8(MovePhase::starts);
    player.flags.clear(Character::may_not_aim); // he may have rolled here
    // character_state_drop_down goes on only when these frames are used up. With ledge_turn at
    // 0.25, say, an edge at 20 would be faced in four steps of 5.
    player.turn_frames = 4;
    player.turn_step = float(edge.bearing * constants.ledge_turn);
    request_animation(player, standing->of_weapon(player));
    if (zone.height == stage_areas[u32(player.area)].floor) player.intents.clear(drops_from_upper_floor);
    else player.intents |= drops_from_upper_floor;
    return true;
}

// Runs through three phases, one change at most in a call: turn to the edge, climb over it, fall.
// Every phase value other than the two named for climbing and falling counts as turning, which is
// how the starting phase gets there.
void character_state_drop_down(Ptr<Character> at) {
    enum Phase : u8 { turns = 1, climbs_over = 9, falls = 10 };
    const Character& player = *at;
    const DropConstants& constants = *drop_constants;
    if (player.phase == climbs_over) {
        if (!has_ended(player)) return;
        player.phase = u8(falls);
        request_animation(player, motions::drops);
        // From here until he lands his position follows the hip instead of the floor under him.
        // With the hip at 100, moving -6, and frames_back at 2, say, he would start at 112.
        const Point hip = *player.hip;
        *player.position = {hip.x, float(hip.y - constants.frames_back * player.hip_motion->y), hip.z};
        player.step->y = float(player.hip_motion->y * constants.speed_share);
        player.motion->x *= constants.way_share.value();
        player.motion->z *= constants.way_share.value();
        player.flags |= Character::skips_blend;
    } else if (player.phase == falls) {
        const float floor = stage_areas[u32(player.area)].floor;
        // The hip's height is added because his position is still that of the hip. The speed
        // changes before it is applied, so gravity already counts in the first frame of the fall.
        if (player.position->y > floor + constants.hip_height) {
            player.step->y -= constants.gravity.value();
            player.position->y += player.step->y.value();
            return;
        }
        // The last step may have gone past the landing height, so he is put on the floor exactly.
        // Presence and flags that the climb changed are set back here.
        player.position->y = floor;
        player.presence = u16(Body::normal);
        request_animation(player, motions::lands);
        player.phase = u8(turns);
        player.state = s16(PlayerState::stands);
        player.flags.clear(Character::in_the_air | Character::hidden); // who was hit above may still blink
        player.intents.clear(drops_from_upper_floor);
    } else {
        timed_turn_step(player);
        if (player.turn_frames != 0) return;
        player.phase = u8(climbs_over);
        request_animation(player, motions::climbs_over_edge);
        // Holds through climbing and falling; only the landing makes his presence normal again.
        player.presence = u16(Body::hit);
        player.flags |= Character::in_the_air;
    }
}

// Without extern a const at namespace scope would be visible in this file alone.
extern const std::span<const RoutineEntry> player_wall_routines{
    routines<character_try_segment_move, character_state_wall_slide, character_state_wall_turn_end,
             character_wall_release, character_node_follow_step, character_state_drop_down>};

} // namespace game

/*
 * Carries out the player's scene orders, one frame per call of event_order_update. An order in
 * scene_action is set up once by begin_order, while scene_started is 0; after that its own
 * function moves scene_phase on from frame to frame. Each order finishes through end_order, which
 * completes the script's wait and clears the four scene fields, so that the next order is
 * accepted. Two counters, walked_frames and wall_wait_frames, are global and not part of the
 * record, so begin_order has to reset them before the first step.
 */
#include "game/scenes/player_orders.hpp"

#include "game/characters/figures_in_memory.hpp"
#include "game/characters/model_data.hpp"
#include "game/characters/motions.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/skeleton.hpp"
#include "game/characters/strips.hpp"
#include "game/characters/wall_beside.hpp"
#include "game/math/bearings.hpp"
#include "game/player/gait.hpp"
#include "game/player/walls.hpp"
#include "game/scenes/actors.hpp"
#include "game/upward_calls.hpp"
#include "game/world/areas.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"

#include <algorithm>
#include <cmath>

namespace game {
namespace {

const PlayerOrderConstants& constants() { return *player_order_constants; }

/// At the end of an animation he can begin something new.
bool may_change(const Character& player) { return player.flags.has(Character::ended | Character::upper_ended); }

// Cleared scene_flags let player_event_action_set accept an order again, and a cleared
// scene_started lets begin_order set it up.
void forget_order(const Character& player) {
    player.scene_started = player.scene_phase = player.scene_flags = player.scene_action = 0;
}
// The wait is completed for the fixed id 255, whatever scene_id the record has.
void end_order(const Character& player) {
    event_wait_complete(EventWait::character_moved, u16(scene_id_of_player));
    forget_order(player);
}
// A walk leaves the state alone but needs a new animation, because the last step would otherwise
// go on.
void end_walk(const Character& player) {
    end_order(player);
    request_animation(player, standing->of_weapon(player));
}
// The counterpart for orders whose animation has run out: it resets state and phase and requests
// no animation.
void end_on_spot(const Character& player) {
    end_order(player);
    player.state = s16(PlayerState::stands);
    player.phase = u8(MovePhase::starts);
}

} // namespace

// --- a walk ----------------------------------------------------------------------------------------------------------

static void face_goal(const Character& player, float way, float distance) {
    player.scene_distance = float(distance + constants().first_progress);
    // The turn is cut in steps by its size. Far aside, he turns by the angle less a fixed amount,
    // so he doesn't face the goal fully. In the middle range he turns by exactly 0.13962634, which
    // is 8 degrees in radians. Below that he takes the whole small turn. Left and right have
    // limits of their own.
    float turn = constants().first_turn->within(way - player.heading);
    constexpr float first_step = 0.13962634f;
    if (turn >= 0 && turn > constants().aside_left) turn = float(turn - constants().aside_taken_off);
    else if (turn < 0 && -turn > constants().aside_right) turn = float(turn + constants().aside_added);
    else if (turn > constants().first_step_left) turn = first_step;
    else if (-turn > constants().first_step_right) turn = -first_step;
    player.heading += turn;
}

static void steer(const Character& player, float way, float distance) {
    float turn = constants().turn->within(way - player.heading);
    // With the goal this far behind he keeps his heading. He then gets no nearer, and the progress
    // test ends the walk instead of letting him circle.
    if (turn >= 0 ? turn >= constants().passed_left : -turn >= constants().passed_right) return;
    // Small corrections are made whole. Larger ones shrink with distance: at three times
    // whole_turn_within he takes a third of the turn. The lower limit of 1 keeps him from turning
    // too far when he is closer than that.
    if (turn >= 0 ? turn > constants().straight_left : -turn > constants().straight_right)
        turn = float(turn / std::max(distance / constants().whole_turn_within, 1.0));
    player.heading += turn;
}

// Gaits count from 0: order 3, sprints, arrives as gait 2 and asks for 80.
static s16 next_step(Ptr<Character> player, u32 gait) {
    constexpr u32 walks = 0, runs = 1;
    if (gait == walks) return stance_idle_animation(player);
    return stance_move_animation(player, gait == runs ? 50.0f : 80.0f);
}

// The first phase waits for the running animation to end, then faces the goal; the second walks.
// The first frame of walking starts a step without testing progress, as he hasn't moved yet.
void event_walk_to_target(Ptr<Character> at, u32 gait) {
    enum : u8 { faces_goal = 0, walks = 1 };
    constexpr u16 most_frames = 240;
    const Character& player = *at;
    const Point goal{player.scene_values[0], 0, player.scene_values[1]};
    const float distance = plan_distance(*player.position, goal);
    const float way = atan2_f32(goal.x - player.position->x, goal.z - player.position->z);
    if (player.scene_phase == faces_goal) {
        if (!may_change(player)) return;
        face_goal(player, way, distance);
        player.scene_phase = u8(walks);
    } else if (player.scene_phase == walks) {
        // How much nearer he came since the last frame. At 500 twice running it is 0, which ends
        // the walk, whether he has arrived or is held up by something.
        const float progress = player.scene_distance - distance;
        if (walked_frames != 0 && (progress <= 0 || progress <= constants().least_progress)) return end_walk(player);
        player.scene_distance = distance;
        // A new step is requested at the start and whenever one has run out; flipping the bit
        // makes the feet alternate.
        if (player.flags.has(Character::ended) || walked_frames == 0) {
            request_animation(player, next_step(at, gait));
            player.flags ^= Character::other_foot;
        }
        // Counted before the test, so the walk is given up in its 241st frame.
        if (++walked_frames > most_frames) return end_walk(player);
        steer(player, way, distance);
    }
}

// --- a turn ----------------------------------------------------------------------------------------------------------

static void turn_on_spot(const Character& player, const TurnConstants& turn, s16 animation) {
    enum : u8 { waits = 0, begins = 1, turns = 2 };
    if (player.scene_phase == waits) {
        // Even if he is free already, this costs one frame; the next phase tests again.
        if (may_change(player)) player.scene_phase = u8(begins);
    } else if (player.scene_phase == begins) {
        if (!may_change(player)) return;
        player.scene_phase = u8(turns);
        request_animation(player, animation);
        // Cleared first, because a heading of as_before returns below and the turning phase must
        // then find no turn left from earlier.
        player.turn_frames = 0;
        player.turn_step = 0.0f;
        const float heading = player.scene_values[2];
        if (heading == turn.as_before) return;
        // The script's heading is converted to the unit of his own before the difference is taken.
        const float way = float(turn.unit * (heading + turn.added)) - player.heading;
        player.turn_step = float(turn.bounds->within(way) / turn.frames);
        // The divisor of turn_step comes from the constants while this count is fixed, so whoever
        // changes one has to look at the other.
        player.turn_frames = 8;
    } else if (may_change(player)) {
        // The end of the animation ends the order, not the end of the turn.
        end_on_spot(player);
    } else {
        timed_turn_step(player);
    }
}
void event_turn_to_heading(Ptr<Character> player) {
    turn_on_spot(*player, *constants().turning, standing->of_weapon(*player));
}
void event_pose_and_turn(Ptr<Character> player) {
    // The number passed through a float, which holds every 16-bit integer exactly.
    turn_on_spot(*player, *constants().posing, to_s16(player->scene_values[3].value()));
}

// --- the back to a wall ----------------------------------------------------------------------------------------------

/// False: there is none.
static bool turn_back_to_wall(Ptr<Character> at) {
    const Character& player = *at;
    const WallBeside wall = wall_beside(player);
    // Returns before anything is written, so event_node_jump can try again next frame.
    if (wall.count == 0) return false;
    player.wall_ends[0].x = wall.from.x, player.wall_ends[0].z = wall.from.z;
    player.wall_ends[1].x = wall.to.x, player.wall_ends[1].z = wall.to.z;
    player.wall_floor = wall.floor;
    player.wall_top = wall.top;
    player.wall_count = u8(wall.count);

    constexpr float speed = 1.4166666f;
    const Point way = way_to_line(*player.position, wall.from, wall.to);
    const float length = std::hypot(way.x, way.z);
    // The step has a fixed length towards the wall: for a way of (3, 4) the length is 5 and the
    // step is 0.85 and 1.133. If he stands on the line the length is 0, and dividing would give no
    // number.
    player.step->x = length > 0 ? way.x / length * speed : 0.0f;
    player.step->z = length > 0 ? way.z / length * speed : 0.0f;

    player.state = player.old_state = s16(PlayerState::turns_back_to_wall);
    player.phase = u8(MovePhase::starts);
    player.flags |= Character::keeps_motion | Character::at_wall;
    const float along = atan2_f32(wall.to.x - wall.from.x, wall.to.z - wall.from.z);
    // A bearing of exactly 0 counts as left. The side decides the flag, the heading along the
    // wall, the turn per frame and the animation table.
    const bool on_left = wall.bearing >= 0;
    if (on_left) {
        player.flags |= Character::to_the_left;
        player.slide_heading = float(along - constants().left_wall_taken_off);
        // Brings a heading that fell too low back up; the right side takes the wall's own bearing
        // and needs no such step.
        if (player.slide_heading < constants().left_wall_lowest) player.slide_heading += constants().left_wall_added;
        player.slide_turn = float((wall.bearing - constants().left_wall_bearing) / constants().left_wall_frames);
    } else {
        player.flags.clear(Character::to_the_left);
        player.slide_heading = along;
        player.slide_turn = float((wall.bearing + constants().right_wall_added) / constants().right_wall_frames);
    }
    const u32 weapon = weapon_class_of(player);
    const s16 turn = on_left ? turns_from_left_wall[weapon].value() : turns_from_right_wall[weapon].value();
    // The launcher has one motion for both sides, whatever the table says.
    request_animation(player, player.weapon == Weapon::launcher ? motions::turns_to_wall_with_launcher : turn);
    return true;
}

void event_node_jump(Ptr<Character> at) {
    enum : u8 { comes_to_wall = 0, turns = 1, gives_up = 2 };
    constexpr u8 patience = 20;
    const Character& player = *at;
    switch (player.scene_phase) {
    case comes_to_wall:
        // The order of the tests matters: turn_back_to_wall changes state, flags and animation
        // when it succeeds, so it is called only if he touches a wall.
        if (player.flags.has(Character::touches_wall) && turn_back_to_wall(at)) {
            // This frame only sets the turn up; the wall slide moves him from the next one on.
            player.scene_phase = u8(turns);
        } else if (++wall_wait_frames > patience) {
            player.scene_phase = u8(gives_up);
            request_animation(player, standing->of_weapon(player));
        }
        return;
    case turns:
        character_state_wall_slide(at);
        // The wall slide may change his state by itself, and that ends the order as well as the
        // end of the animation does.
        if (may_change(player) || player.state != PlayerState::turns_back_to_wall) end_on_spot(player);
        return;
    case gives_up:
        if (may_change(player)) end_on_spot(player);
        return;
    }
}

// --- orders ----------------------------------------------------------------------------------------------------------

void event_clear_move_flags(Ptr<Character> player) {
    player->flags.clear(Character::in_the_air | Character::crouches | Character::keeps_motion | Character::may_not_aim |
                        Character::at_wall | Character::turns_camera);
}

/// The animation of who leans past a corner has turned him by a part of its whole turn.
static void end_lean(const Character& player) {
    if (player.state != PlayerState::leans_out && player.state != PlayerState::leans_back) return;
    const bool out = player.state == PlayerState::leans_out;
    const bool left = player.flags.has(Character::past_left_end);
    // Leaning out and coming back turn him in opposite directions, and so do left and right; hence
    // the four signs.
    const double from = out ? constants().lean_frame : constants().return_frame;
    const double turn = out ? (left ? constants().lean_left : -constants().lean_right)
                            : (left ? -constants().return_left : constants().return_right);
    // The part already played is made good. If the turn began at frame 10 of 30 and he is at 20,
    // half of it is added. Before the first of these frames he hasn't been turned.
    if (player.frame > from) player.heading += (player.frame - from) / (player.last_frame - from) * turn;
    player.state = s16(PlayerState::stands);
    character_clear_state_flags(pointer_to(player));
    request_animation(player, standing->of_weapon(player));
}

static void begin_order(const Character& player, u8 order) {
    // From here until end_order no other order is accepted.
    player.scene_flags = u8(is_busy);
    player.scene_started = order;
    player.scene_phase = 0;
    // Walks return early: besides crouching they keep his movement flags, which the other orders
    // clear.
    if (order <= PlayerOrder::sprints) {
        walked_frames = 0;
        player.scene_distance = 0.0f;
        player.flags.clear(Character::crouches);
        return;
    }
    if (order == PlayerOrder::turns) {
        // Has to come before the heading is brought into range, since it may add to the heading
        // itself.
        end_lean(player);
        if (player.heading > constants().whole_turn) player.heading -= constants().whole_turn;
        else if (player.heading < constants().least_heading) player.heading += constants().whole_turn;
    }
    event_clear_move_flags(pointer_to(player));
    // The count may be left over from an earlier try at a wall.
    if (order == PlayerOrder::backs_to_wall) wall_wait_frames = 0;
    if (order == PlayerOrder::makes_motion) *player.size = {45, 178, 45};
}

void event_order_update(Ptr<ObjectSlot> slot) {
    const Ptr<Character> at = slot->record.as<Character>();
    const Character& player = *at;
    area_flags_update(at);
    // Kept in a local because a step that ends the order clears scene_action. His pose is then
    // still updated in that last frame.
    const u8 order = player.scene_action;
    const bool has_order = order != PlayerOrder::none;
    // The same field also holds SceneAction numbers, such as 255 from event_character_halt. Those
    // above makes_motion are not set up here and match no case below.
    if (has_order && player.scene_started == 0 && order <= PlayerOrder::makes_motion) begin_order(player, order);
    switch (order) {
    case PlayerOrder::walks:
    case PlayerOrder::runs:
    // Turns orders 1 to 3 into gaits 0 to 2.
    case PlayerOrder::sprints: event_walk_to_target(at, order - PlayerOrder::walks); break;
    case PlayerOrder::turns: event_turn_to_heading(at); break;
    case PlayerOrder::backs_to_wall: event_node_jump(at); break;
    case PlayerOrder::makes_motion: event_pose_and_turn(at); break;
    }
    if (has_order || player.flags.has(Character::was_put_elsewhere)) { // else he keeps his pose
        character_show_detail(player, 1);
        character_pose_update(at);
        skeleton_pose_prepare(at);
    }
    // Done in frames without an order as well.
    if (player.kind >= CharacterKind::player) tex3d_slot_draw(at);
}

extern const std::span<const RoutineEntry> player_order_routines{
    routines<event_order_update, event_walk_to_target, event_turn_to_heading, event_node_jump, event_pose_and_turn,
             event_clear_move_flags>};

} // namespace game

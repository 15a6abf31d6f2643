/// How enemies and opponents behave.
#include "cartridge/figures/motions.hpp"
#include "cartridge/image.hpp"
#include "cartridge/people.hpp"

#include "game/enemies/enemy_animations.hpp"
#include "game/enemies/enemy_duties.hpp"
#include "game/enemies/enemy_falls.hpp"
#include "game/enemies/enemy_fighting.hpp"
#include "game/enemies/enemy_hits.hpp"
#include "game/enemies/enemy_keeper.hpp"
#include "game/enemies/enemy_senses.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/enemies/enemy_turning.hpp"
#include "game/enemies/enemy_update.hpp"
#include "game/enemies/enemy_ways.hpp"
#include "game/enemies/opponent_attacks.hpp"
#include "game/enemies/opponent_phases.hpp"
#include "game/enemies/opponent_senses.hpp"
#include "game/enemies/opponent_states.hpp"
#include "game/enemies/saved_enemies.hpp"
#include "game/world/character_kinds.hpp"

#include <numbers>

namespace cartridge {

using namespace game;

namespace {

// One radian measure serves the whole setup. Positive angles are to the left and negative ones to
// the right, as the bounds and arcs filled below show.
constexpr double pi = std::numbers::pi;

using enum Motion::Number;

// Works on whatever can be indexed with 0 and 1 and written through a const handle, so distances,
// shares and angles can all use it. It keeps the order given and checks nothing: the caller
// decides which of the two is the smaller.
void put_pair(const auto& pair, double left, double right) {
    pair[0] = left;
    pair[1] = right;
}
// Takes one size and mirrors it: pi / 36 allows 5 degrees to the left as +pi / 36 and 5 to the
// right as -pi / 36. The argument has to be positive, or left and right would change places.
void put_steps(const StepBounds& bounds, double largest) {
    bounds.left = largest;
    bounds.right = -largest;
}
// The interval from -pi to pi is exactly as wide as the 2 * pi that is taken off or added, so one
// correction brings back an angle that is less than a turn outside. For example 3.5 becomes 3.5 -
// 6.283 = -2.783. Changing the ends without the amounts would break that.
void put_bounds(const AngleBounds& bounds) {
    bounds.highest = pi;
    bounds.lowest = -pi;
    bounds.taken_off = bounds.added = 2 * pi;
}

// --- states ----------------------------------------------------------------------------------------------------------

void enemy_states_data() {
    // A row that names no rules gets 0, so such a state does none of the things the flags allow.
    struct State {
        EnemyState::Number number;
        Callback<void(Ptr<Character>)> routine;
        u16 rules = 0;
    };
    // They are constexpr because OR-ing two u16 values gives an int: only as a constant known to
    // fit may it go back into a u16 within braces.
    constexpr u16 looks_out = EnemyStateRules::looks_out, may_kneel = EnemyStateRules::may_kneel,
                  leaves_place = EnemyStateRules::leaves_place, keeps_target = EnemyStateRules::keeps_target,
                  keeps_route = EnemyStateRules::keeps_route, for_the_dead = EnemyStateRules::for_the_dead;
    // Each row carries its own state number, so the order of rows is free. Two numbers may share a
    // routine, as the two that turn to a goal do. A number without a row keeps the routine and
    // flags its entry had before.
    const State states[]{
        {EnemyState::stands, callback<enemy_stands>, looks_out | keeps_route},
        {EnemyState::is_hit, callback<enemy_is_hit>, may_kneel | for_the_dead},
        {EnemyState::dies, callback<dying_handler>, may_kneel | for_the_dead},
        {EnemyState::aims, callback<enemy_aims>, looks_out | keeps_target},
        {EnemyState::fires, callback<character_state_burst_fire>, looks_out | keeps_target},
        {EnemyState::waits_between_bursts, callback<enemy_waits_between_bursts>, looks_out},
        {EnemyState::goes, callback<removal_handler>, may_kneel | for_the_dead},
        {EnemyState::is_at_ease, callback<rest_handler>, looks_out},
        {EnemyState::falls_over_edge, callback<character_state_fall_dead>, may_kneel | for_the_dead},
        {EnemyState::plays_script, callback<enemy_plays_script>, may_kneel},
        {EnemyState::is_killed_by_blast, callback<enemy_is_killed_by_blast>, may_kneel},
        {EnemyState::is_struck, callback<character_state_hit_by_player>, may_kneel},
        {EnemyState::pursues, callback<pursue_player_handler>, looks_out | leaves_place},
        {EnemyState::pursues_along_walls, callback<follow_links_handler>, looks_out | leaves_place | keeps_route},
        {EnemyState::looks_about, callback<enemy_looks_about>, looks_out},
        {EnemyState::strikes, callback<attack_handler>},
        {EnemyState::goes_to_point, callback<approach_target_handler>, looks_out | leaves_place | keeps_route},
        {EnemyState::turns_to_target, callback<enemy_turns_to_target>, looks_out | keeps_target},
        {EnemyState::recovers, callback<recover_handler>, may_kneel},
        {EnemyState::is_stuck, callback<enemy_is_stuck>, looks_out},
        {EnemyState::is_hindered, callback<enemy_is_hindered>, looks_out},
        {EnemyState::guards, callback<character_state_hold_standing>, looks_out},
        {EnemyState::turns_to_goal, callback<enemy_turns_to_goal>, looks_out},
        {EnemyState::waits_behind_cover, callback<character_state_hold_and_retarget>, looks_out | keeps_target},
        {EnemyState::takes_cover, callback<enemy_takes_cover>},
        {EnemyState::aims_from_cover, callback<character_state_aim_at_target>},
        {EnemyState::returns_to_cover, callback<enemy_returns_to_cover>},
        {EnemyState::reloads, callback<enemy_reloads>},
        {EnemyState::patrols, callback<patrol_route_handler>, looks_out | leaves_place},
        {EnemyState::steps_aside, callback<enemy_steps_aside>, looks_out | leaves_place},
        {EnemyState::turns_back, callback<character_state_turn_to_player>, looks_out},
        {EnemyState::uses_tool, callback<enemy_uses_tool>, looks_out},
        {EnemyState::ends_turn, callback<enemy_ends_turn>, looks_out},
        {EnemyState::throws_charge, callback<enemy_throws_charge>},
        {EnemyState::starts_down_ledge, callback<enemy_starts_down_ledge>, keeps_route},
        {EnemyState::starts_down_ledge_too, callback<enemy_starts_down_ledge_too>, keeps_route},
        {EnemyState::is_killed_from_behind, callback<enemy_is_killed_from_behind>, may_kneel},
        {EnemyState::comes_down_ledge, callback<character_state_drop_to_floor>, keeps_route},
        {EnemyState::kneels_and_fires, callback<enemy_kneels_and_fires>, looks_out | may_kneel},
        {EnemyState::mans_gun, callback<enemy_mans_gun>, looks_out},
        {EnemyState::gets_up, callback<enemy_gets_up>},
        {EnemyState::fires_at_route, callback<character_state_target_route_point>, keeps_target},
        {EnemyState::waits_for_scripts, callback<enemy_waits_for_scripts>, may_kneel},
        {EnemyState::leaves_wall, callback<enemy_leaves_wall>, looks_out},
        {EnemyState::turns_to_goal_too, callback<enemy_turns_to_goal>, looks_out},
    };
    // Writes only the routine and the flags. The third part of the same entries, the leaving
    // orders, comes from memory_of_maps, so a new state needs an entry in both places.
    for (const State& state : states) {
        enemy_states[state.number].routine = state.routine;
        enemy_states[state.number].flags = state.rules;
    }
}

/// What a map remembers of them.
void memory_of_maps() {
    // Kinds 3 and 6 are the watchman and his captain; styles are by weapon.
    for (u32 kind = 0; kind < enemy_healths.count; ++kind) enemy_healths[kind] = 5;
    // The two exceptions must follow the loop, which would otherwise set them back to 5.
    enemy_healths[Person::watchman] = 12;
    enemy_healths[Person::captain] = 31;
    // The position in the list is the weapon's number: weapons 0 to 12 get a style, so weapons 2
    // and 3 both get style 2. A value put in the middle would shift the styles of all weapons
    // behind it.
    u32 weapon = 0;
    for (const u8 style : {0, 1, 2, 2, 0, 1, 0, 1, 2, 2, 1, 1, 1}) enemy_styles[weapon++] = style;

    using enum LeavingOrders;
    // Unlike the table of routines this one goes by position: the first value belongs to state 0,
    // and the two goes_to_route belong to states 17 and 29. Renumbering the states means moving
    // values here as well.
    constexpr LeavingOrders by_state[]{
        keeps, wakes, wakes, wakes, wakes, wakes,         keeps, keeps, wakes, keeps, wakes, wakes,
        wakes, wakes, keeps, wakes, keeps, goes_to_route, wakes, wakes, wakes, wakes, keeps, keeps,
        wakes, wakes, wakes, wakes, wakes, goes_to_route, wakes, wakes, wakes, wakes, wakes, keeps,
        keeps, wakes, keeps, wakes, keeps, wakes,         keeps, keeps, keeps, keeps, keeps};
    // Catches a state added or removed without its order, but not two values that have changed
    // places.
    static_assert(std::size(by_state) == enemy_states.count);
    for (u32 state = 0; state < enemy_states.count; ++state) enemy_states[state].leaving_orders = by_state[state];
}

// --- enemies ---------------------------------------------------------------------------------------------------------

void senses() {
    // The bounds rise from 0 to 2500, five values for the four ranges between them. Keep them
    // ascending and within an s16 when changing one.
    u32 range = 0;
    for (const s16 bound : {0, 130, 500, 1000, 2500}) range_bounds[range++] = bound;
    // What he notices picks the slot, so the order of these lines is free. The functions are
    // entered by address, and the signature, a character and an s32, is the one written here,
    // which makes all five callable in the same way.
    reactions[u32(Noticed::range_changed)] = Callback<void(Ptr<Character>, s32)>(address_of<ai_choose_by_band>);
    reactions[u32(Noticed::player_lost)] = Callback<void(Ptr<Character>, s32)>(address_of<ai_choose_by_bearing>);
    reactions[u32(Noticed::noise)] = Callback<void(Ptr<Character>, s32)>(address_of<ai_go_to_alert>);
    reactions[u32(Noticed::search_over)] = Callback<void(Ptr<Character>, s32)>(address_of<ai_choose_ready_state>);
    reactions[u32(Noticed::player)] = Callback<void(Ptr<Character>, s32)>(address_of<ai_turn_then_choose>);

    // No state can have this number, since there are far fewer than 255 of them.
    constexpr u8 none = 255;
    // The position is the number of the ordered action: 1 pursues, 2 looks about, and so on up to
    // 16, which guards. Action 0 leads to no state. Moving a line changes what existing orders
    // mean.
    constexpr u8 by_action[]{none,
                             EnemyState::pursues,
                             EnemyState::looks_about,
                             EnemyState::kneels_and_fires,
                             EnemyState::fires_at_route,
                             EnemyState::waits_for_scripts,
                             EnemyState::mans_gun,
                             EnemyState::is_at_ease,
                             EnemyState::starts_down_ledge,
                             EnemyState::starts_down_ledge_too,
                             EnemyState::uses_tool,
                             EnemyState::throws_charge,
                             EnemyState::reloads,
                             EnemyState::falls_over_edge,
                             EnemyState::turns_to_target,
                             EnemyState::goes_to_point,
                             EnemyState::guards};
    // The table of the game may be longer than the list. The comparison keeps the loop from
    // reading past the list's end, and every action from 17 on gets none instead of a stray state.
    for (u32 action = 0; action < ordered_states.count; ++action)
        ordered_states[action] = action < std::size(by_action) ? by_action[action] : none;
    strike_reach_up = strike_reach_down = 100;
}

// Enemies and opponents have a view scale each, and both get the same numbers here, so the two
// kinds don't differ in this.
void seen_by_player() {
    const EnemyUpdateConstants& constants = *enemy_update_constants;
    for (const ViewScale* view : {&*constants.view, &*view_of_opponents}) {
        // An angle in degrees times pi / 360 is half that angle in radians: 60 gives pi / 6, which
        // is 30 degrees.
        view->half_angle = pi / 360;
        view->half_height = 120;
    }
    constants.near = 600;
    constants.far = 1500;
    put_bounds(*constants.view_bounds);
    constants.below_head = 10;
    constants.above_head = 28;
}

// Ties the numbers of motions to what the enemies do. The named ones come from Motion::Number, and
// all are stored as s16.
void animations_of_enemies() {
    // Both ways of walking upright get the same pair of steps, whether one hand or both hold the
    // weapon.
    for (const StepPair* steps : {&*upright_walk, &*upright_walk_both_hands}) {
        steps->left_first = s16(walk_left_first);
        steps->right_first = s16(walk_right_first);
    }
    for (u32 side = 0; side < beside_wall.count; ++side) beside_wall[side] = s16(stand);
    // Each stance has seven entries by part of the body, and all get the same fall. So neither
    // stance nor part makes a difference until single entries are changed.
    for (u32 stance = 0; stance < falling.count; ++stance)
        for (s32 part = 0; part < 7; ++part) falling[stance].by_part[part] = s16(fall_aside);
    // Each pair says which shot follows which finished animation: after 1634 comes repeater_shot,
    // after 1269 hand_gun_shot. The counter moves on only with the second assignment, so both
    // halves land in the same entry.
    u32 pair = 0;
    for (const auto& [aims, fires] : {std::array<s16, 2>{1269, hand_gun_shot},
                                      {1634, repeater_shot},
                                      {1615, repeater_shot},
                                      {1813, repeater_shot},
                                      {2327, hand_gun_shot}}) {
        firing_animations[pair].ended = aims;
        firing_animations[pair++].next = fires;
    }
    // The counter is 5 now, one past the last pair, so the table needs room for a sixth entry. No
    // animation above is negative, so -1 can't be mistaken for one of them.
    firing_animations[pair].ended = -1;

    idle_constants->far = 800;
    idle_constants->near = 250;
    idle_constants->half_view = pi / 360;
}

/// The sample's motions don't turn figures by themselves: all that is added for it stays 0.
void turns() {
    // The sign tells the side here too: a turn counts as large from a quarter of a turn on, to the
    // left or to the right.
    first_step_turns->large_left = pi / 2;
    first_step_turns->large_right = -pi / 2;
    put_pair(faced_edge, pi / 4, pi / 4);
    edge_turn_share = 0.25;
    goal_turn_frames = 6;
    // Sideways the aim may move by 5 degrees, up and down by 4. Each call gives both directions
    // the same size.
    put_steps(*aim_yaw_bounds, pi / 36);
    put_steps(*aim_pitch_bounds, pi / 45);
    frames_without_aim = 2;
    side_step_aim_frames = 8;
    look_turn = 2 * pi / 3;
    look_distance = 100;

    // A turn back has a least size of 15 degrees to either side, and takes 16 frames whichever way
    // he turns.
    const TurnBackConstants& back = *turn_back_constants;
    back.least_left = pi / 12;
    back.least_right = -pi / 12;
    back.frames_left = back.frames_right = 16;
    // These are distances, and the lower one comes first, the other way round than in the bounds
    // made by put_steps, where the first is the positive one.
    put_pair(side_step_bounds, -80, 80);
}

// Fills what leads a figure along a curve. Places on a curve are shares of it, from 0 at its
// beginning to 1 at its end, and so the limits below must stay between the two.
void ways() {
    put_pair(curve_ends, 0.5, 0.5);
    for (u32 i = 0; i < stuck_below.count; ++i) stuck_below[i] = 1.0;

    // A way's first curve begins at rest by itself, and ends at twice his speed. So he hurries through its beginning,
    // or he would run on the spot, and takes his time for the rest, or he would slide.
    const RouteConstants& route = *route_constants;
    // The slow part is that of the curve, not of the man: up to 0.4 of it he is sped up by 2.7, to
    // make up for the curve's start from rest. The two values belong together, and changing one
    // alone brings back running on the spot or sliding.
    route.first_share = 0.75;
    route.slow_until = 0.4;
    route.slow_speed = 2.7;
    route.share = route.end = 1;

    // A pursuit has a shorter slow part than a route, 0.2 instead of 0.4, and so a stronger push
    // of 4.3 to get through it. A second limit at 0.5 follows, which has to stay above the first.
    const PursuitConstants& pursuit = *pursuit_constants;
    pursuit.halfway = 0.5;
    pursuit.first_share = 0.7;
    pursuit.slow_until = 0.2;
    pursuit.slow_speed = 4.3;
    pursuit.fast_until = 0.5;
    pursuit.share = pursuit.end = 1;
    // Opposite signs send two runners to different sides, 200 apart, so that they don't run into
    // each other.
    pursuit.beside_runner = 100;
    pursuit.beside_other_runner = -100;
}

// Lengths here are in the units of the map, angles in radians. Pairs and arrays of two hold one
// value for either side, and both sides are treated alike.
void walls_and_cover() {
    constexpr double ten_degrees = pi / 18;
    // A wall in his way and the wall he follows use the same type and the same values. Up to 10
    // degrees are turned at once, and a single step is no larger than that either.
    for (const AlongWall* turns : {&*along_wall_in_way, &*along_his_wall}) {
        turns->half_turn = pi;
        put_pair(turns->at_once, ten_degrees, ten_degrees);
        put_steps(*turns->bounds, ten_degrees);
    }
    put_steps(*approach_bounds, ten_degrees);
    put_steps(*way_to_goal_bounds, ten_degrees);
    put_pair(near_wall_ends, 100, 100);
    // The correction is half a turn here, not the whole turn of put_bounds. The limits split the
    // half circle at 45 and 135 degrees, so what is beside him spans 90 degrees between them.
    for (const WallSideBounds* bounds : {&*side_of_wall_at_ease, &*side_of_wall_on_way}) {
        bounds->taken_off = bounds->added = pi;
        for (s32 i = 0; i < 2; ++i) {
            bounds->behind[i] = pi / 4;
            bounds->beside[i] = 3 * pi / 4;
        }
    }
    // An end of the wall counts from 40 to 120 away, and a parapet from 60 to 130 high. The
    // nearest must stay below the farthest and the lowest below the highest, or no place would
    // qualify.
    const CoverConstants& cover = *cover_constants;
    for (s32 i = 0; i < 2; ++i) {
        cover.along[i] = 0.1;
        cover.end_ahead[i] = pi / 4;
    }
    cover.side_probe = 80;
    cover.nearest_end = cover.nearest_other_end = 40;
    cover.farthest_end = cover.farthest_other_end = 120;
    cover.height = 170;
    cover.corner_probe = 150;
    cover.turn_frames = 15;
    cover.highest_parapet = 130;
    cover.lowest_parapet = 60;

    put_pair(cover_headings, -pi / 2, -pi / 2); // he faces the wall, so that a step to the side is enough to fire
    // From cover he aims at most 60 degrees to either side, while the bounds set just before only
    // bring the angle into the range from -pi to pi.
    const CoverAimConstants& aim = *cover_aim_constants;
    aim.below_head = 40;
    put_bounds(*aim.bounds);
    aim.limits->farthest_left = pi / 3;
    aim.limits->farthest_right = -pi / 3;
    aim.limits->whole_turn = 2 * pi;
}

// Shots, aim and blows of the common enemies. Opponents have their own values in opponents_moves
// and opponents_aim, so a change here leaves those as they are.
void fights() {
    const EnemyRecoil& recoil = *enemy_recoil;
    recoil.one_hand_left = recoil.one_hand_right = recoil.one_hand = 0.09;
    // A burst that has left a player who stands doesn't quite find back to him, unless he is near.
    recoil.left = 0.095;
    // It is larger than the value to the left by 0.02, so a burst with kicks to both sides in
    // equal number still drifts: after five of each by 0.1 to the right.
    recoil.right = 0.115;
    recoil.pitch_return = recoil.yaw_return = 8;

    const EnemyAimConstants& aim = *enemy_aim_constants;
    aim.side_step_return = aim.lost_return = 8;
    // All four entries and the four kinds of step below get the same 0.03, so the first shots and
    // those after a step begin alike.
    for (s32 i = 0; i < 4; ++i) aim.first_shots[i] = 0.03;
    aim.step_aside = aim.step_up = aim.step_aside_from_cover = aim.step_up_from_cover = 0.03;
    aim.far = 1000;

    // A blow can hit between the two frames, after the 6th and before the 12th. Every kind of blow
    // gets this window, so animations of another length need values of their own.
    for (u32 i = 0; i < strike_frames.count; ++i) {
        strike_frames[i].after = 6;
        strike_frames[i].before = 12;
    }
    strike_aim_return = 8;
    strike_turn_frames = 10;
    put_pair(kneeling_arc, 0.1, 0.1);
    enemy_tool_frame = 10;
}

// Reactions to hits come first, then the fall of bodies and of dropped things.
void hits_and_falls() {
    const EnemyHitConstants& hits = *enemy_hit_constants;
    hits.near_player = 500;
    hits.behind[0] = hits.behind[1] = pi / 4;
    hits.left_turn = hits.right_turn = pi;
    // The 1.0 matters: 1 / 3 would be a division of whole numbers and give 0, and with it no turn
    // at all.
    hits.turn_share = 1.0 / 3;
    hits.aim_return = 8;

    constexpr double gravity = 1.0889;
    // Bodies and dropped things share one gravity through this single assignment, so that what he
    // lets go falls as fast as he does.
    fall_constants->gravity = drop_gravity = gravity;
    fall_constants->farthest_turn = pi;
    fall_constants->turn_step = 0.05;
    fall_constants->players_foot = 30;
    drop_ends_at = 94;
    dropped_item_height = 10;
}

// --- the opponent ----------------------------------------------------------------------------------------------------

void opponent_tables() {
    using State = Callback<s32(Ptr<Character>, Ptr<Character>)>;
    // The place in the list is the number of the state. The loop runs to the count of the game's
    // table, not to the end of this list, so the list must have an address for each of its
    // entries.
    constexpr u32 states[]{address_of<ai_move_step>,        address_of<ai_move_fire_step>,
                           address_of<ai_handler_continue>, address_of<ai_attack_sub_action>,
                           address_of<ai_timed_fire>,       address_of<ai_defeat_finish>,
                           address_of<ai_hit_hold>,         address_of<ai_handler_continue_too>,
                           address_of<ai_special_step>,     address_of<ai_count_step>};
    for (u32 i = 0; i < opponent_states.count; ++i) opponent_states[i] = State(states[i]);

    using FollowUp = Callback<void(Ptr<Character>)>;
    // Hides the other Motion within this function. Names such as kneel or aim_briefly still work,
    // because they were brought in by using enum outside.
    struct Motion {
        s16 animation;
        u32 follow_up;
    };
    // Follow-ups that several motions share get a short name. A motion with none still gets a real
    // function to call, not an empty entry.
    constexpr u32 none = address_of<ai_handler_none>, turned = address_of<ai_approach_or_attack>,
                  hit = address_of<ai_after_hit>, idle = address_of<ai_idle_step>, step = address_of<ai_walk_step>;
    // The position is the number of the motion: each row gives the animation it plays and what is
    // called for it. Motion 3, for example, plays 12 and goes with ai_enter_idle. Several motions
    // play the same animation and differ only in the follow-up, as 15 and 16 do with 5.
    constexpr Motion motions[]{
        {1, none},
        {5, none},
        {6, none},
        {12, address_of<ai_enter_idle>},
        {fall_from_knee, address_of<ai_defeat_wait>},
        {12, address_of<ai_attack_step>},
        {14, hit},
        {14, hit},
        {stand_briefly, address_of<ai_special_or_next>},
        {9, address_of<ai_fire_now>},
        {11, address_of<ai_weapon_lowered>},
        {aim_briefly, turned},
        {aim_briefly, turned},
        {aim_briefly, turned},
        {aim_briefly, turned},
        {5, address_of<ai_start_turn>},
        {5, step},
        {6, step},
        {5, address_of<ai_start_side_turn>},
        {6, address_of<ai_start_side_turn>},
        {5, address_of<ai_reposition>},
        {6, address_of<ai_reposition>},
        {stand_briefly, address_of<ai_leave_turn>},
        {17, address_of<ai_face_random>},
        {5, idle},
        {6, idle},
        {5, address_of<ai_step_turn>},
        {6, address_of<ai_step_turn>},
        {kneel, hit},
        {sink_to_knee, hit},
        {20, idle},
        {12, address_of<ai_fire_by_kind>},
        {12, address_of<ai_fire_by_kind>},
        {fall_from_knee, address_of<ai_defeat_wait>},
        {13, address_of<ai_special_lasts>},
    };
    // Checks the length only. Rows that have changed places would go unnoticed and give motions
    // the wrong follow-up.
    static_assert(std::size(motions) == opponent_motion_count);
    // Two lists of animations are laid out in the game's memory, but there is only one list of
    // follow-ups. So an opponent with flames looks different when he fires and still goes through
    // the same steps.
    const Ptr<s16> animations = place<s16>(opponent_motion_count), with_flames = place<s16>(opponent_motion_count);
    for (s32 i = 0; i < opponent_motion_count; ++i) {
        const s16 animation = motions[i].animation;
        animations[i] = animation;
        // Only motions that play 12 or aim_briefly are replaced, eight of them in all. The rest
        // are equal in both lists.
        with_flames[i] = animation == 12 || animation == aim_briefly ? s16(fire_beside_body) : animation;
        opponent_follow_ups[u32(i)] = FollowUp(motions[i].follow_up);
    }
    // Kinds count from 0, while persons are numbered among all characters, hence the offset. The
    // lists are not copied for each kind: every kind points to one of the two, so a change to a
    // list shows in all that use it.
    for (u32 kind = 0; kind < opponent_kinds.count; ++kind) {
        const u32 person = CharacterKind::first_opponent + kind;
        const OpponentKind& opponent = opponent_kinds[kind];
        opponent_animations[kind] = person == Person::burning_falconer ? with_flames : animations;
        // A hit takes 6 or 8, but little when another one has just come before. His last cloak is the thickest.
        const u32 health = person == Person::seeking_falconer ? 30 : person == Person::burning_falconer ? 24 : 18;
        opponent.health = health;
        // The limits are shares of the full health, in whole numbers rounded down. 30 gives 22,
        // 18, 10 and 7; 24 gives 18, 14, 8 and 6; 18 gives 13, 10, 6 and 4. Multiplying has to
        // come first, since 3 / 4 alone would be 0.
        opponent.presses_on = health * 3 / 4;
        opponent.avoids_cover = health * 3 / 5;
        opponent.is_weak = health / 3;
        opponent.never_attacks = health / 4;
        opponent.distance = person == Person::burning_falconer ? 4 : 6;
    }
    // Goes by the number of the weapon, like the styles of the enemies, but with a list of its own
    // for 16 weapons. Weapons 2 and 3 fire one shot at a time, weapon 7 six.
    u32 weapon = 0;
    for (const u8 shots : {3, 5, 1, 1, 3, 4, 4, 6, 3, 1, 6, 5, 5, 1, 1, 1}) opponent_bursts[weapon++] = shots;
}

// Takes half the width: pi / 4 makes an arc of 90 degrees, 45 to either side of straight ahead.
// Right is the negative end, as everywhere here.
void put_arc(const Arc& arc, double half) {
    arc.right = -half;
    arc.left = half;
}

void opponents_choices() {
    for (u32 i = 0; i < readiness_by_stage.count; ++i) readiness_by_stage[i] = 2;
    // Three difficulties, 0 to 2: readiness rises from 1 to 3 and toughness from 0 to 2. Readiness
    // by stage is 2 throughout, so only the difficulty makes a difference here.
    for (u32 difficulty = 0; difficulty < 3; ++difficulty) {
        readiness_by_difficulty[difficulty] = u8(1 + difficulty);
        opponent_toughness[difficulty] = u8(difficulty);
    }
    const ChoiceConstants& choices = *choice_constants;
    // Ways ask for the narrowest arc, 30 degrees to either side. Near the player the arc is
    // widest, 90 degrees to either side, and it narrows to 45 when he has to be ahead.
    put_arc(*choices.way_to_place, pi / 6);
    put_arc(*choices.way_on_route, pi / 6);
    put_arc(*choices.near_player, pi / 2);
    put_arc(*choices.near_player_ahead, pi / 4);
    put_arc(*choices.player_ahead, pi / 3);
    near_obstacle = 300;
    lowest_fan = 100;
    least_throw = 300;

    opponent_phase_constants->aim_share = 0.2;
    opponent_phase_constants->farthest_height = 150;
    opponent_phase_constants->longest_fight = 5400;
    far_from_home = 300;
    route_point_reached = 60;

    // Two zones of different shape: behind reaches 150 and 90 degrees to either side, ahead only
    // 120 and 45 degrees. The arc for a fall is the same as the one behind, set in the same
    // assignments.
    const CloseRange& range = *close_range;
    range.behind = 150;
    range.behind_right = range.fall_right = -pi / 2;
    range.behind_left = range.fall_left = pi / 2;
    range.ahead = 120;
    range.ahead_right = -pi / 4;
    range.ahead_left = pi / 4;
}

void opponents_moves() {
    // Left and right limits are both +pi here, and only least_right and far_right are negative. So
    // these fields can't be filled with put_arc.
    const OpponentTurns& turns = *opponent_turns;
    turns.left = turns.double_left = turns.right = turns.double_right = pi;
    turns.least_right = -pi;
    turns.far_left = pi / 2;
    turns.far_right = -pi / 2;

    least_shooting_distance = 50;
    put_arc(*firing_arc, pi / 4);
    // He comes nearer from 600 on and fires while walking at 300, so the second distance lies well
    // within the first.
    comes_nearer_from = 600;
    fires_while_walking = 300;
    put_pair(wall_turns, pi / 2, pi / 2);
    frames_with_weapon_up = frames_with_weapon_down = 45;
    barrels_fire_within = pi / 6;
    // The sweep covers frames 4 to 14. Its beginning is the same as sweep_frame in opponents_aim,
    // and the two are best changed together.
    put_pair(sweep_frames, 4, 14);
    scatter_frame = 8;

    // A blow lands in frame 8, if the player is within 130, within 45 degrees to either side and
    // no more than 100 higher or lower.
    const OpponentStrike& strike = *opponent_strike;
    strike.frame = 8;
    strike.reach = 130;
    put_arc(*strike.arc, pi / 4);
    strike.height = 100;
    strike.turn_frames = 3;

    way_round_begins = 200;
    way_round_ends = 60;
    home_reached = place_reached = 100; // or he might run round them: he can't turn more sharply
}

void opponents_aim() {
    // Two of these values are divided by and so must never be 0. The first throw and the others
    // get the same divisor and pitch, but can be set apart.
    const ThrowConstants& throws = *throw_constants;
    throws.farthest = 1500;
    throws.growth = 6;
    throws.divisor = 425;
    throws.least = 0.15;
    throws.first_divisor = throws.other_divisor = 40;
    throws.first_pitch = throws.other_pitch = 1;

    const OpponentAimConstants& aim = *opponent_aim_constants;
    // Each array has two entries, and both get the same value, so neither differs from the other.
    for (s32 i = 0; i < 2; ++i) {
        aim.raised_sweep[i] = aim.lowered_sweep[i] = 0.02; // barrels that swept would fire beside the player for good
        aim.flame_phase_steps[i] = 0.2;
        aim.sweep[i] = 0.03;
    }
    // Weapons are held half a metre above the hip: level shots hit the chest.
    aim.raised_above_hip = aim.raised_hand_gun_above_hip = aim.above_hip = aim.hand_gun_above_hip =
        aim.others_above_hip = 0.0;
    aim.rocket_side = aim.firing_rocket_side = 1.0;
    aim.pitch_loss = aim.rocket_share = aim.scatter_gun_share = aim.pitch_share = 0.2;
    aim.flame_swing = 1.0; // from an eighth of a turn aside: it begins past the player, and sweeps over him
    // Frames are given as fractions here, unlike the whole numbers of opponents_moves. They have
    // to lie within the animation that fires, or its shot would not come.
    aim.barrels_frame = aim.sweep_frame = 4.0;
    aim.barrels_spread = 0.05;
    aim.throw_frame = aim.first_throw_frame = 10.0;
    aim.seeking_frame = aim.double_shot_frame = aim.machine_frame = 8.0;
    // Six frames after the first one in frame 8, so the two follow each other within the same
    // motion.
    aim.second_seeking_frame = 14;
}

} // namespace

// Fills the tables of the enemies first and those of the opponents after them. No step reads what
// another has written, and the two that share enemy_states write different fields, so their order
// is free. All must have run before the first enemy is updated.
void enemies_data() {
    enemy_states_data();
    memory_of_maps();
    senses();
    seen_by_player();
    animations_of_enemies();
    turns();
    ways();
    walls_and_cover();
    fights();
    hits_and_falls();
    // No area has been entered or left at the beginning. A 0 would read as area 0 instead of none.
    last_area = last_second_area = left_area = entered_area = -1;

    opponent_tables();
    opponents_choices();
    opponents_moves();
    opponents_aim();
}

} // namespace cartridge

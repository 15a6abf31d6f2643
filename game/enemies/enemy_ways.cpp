/*
 * Moves an enemy along smooth curves, either over the points of a route or after the player. Three
 * points in curve_xs and curve_zs shape the present curve, curve_share tells how far along it he
 * is, and curve_step how much is added per frame at normal speed. A curve number of 0 makes either
 * step function begin afresh from where he stands. When the share passes the end, the points move
 * down by one, a new one is added and the length is measured again. route_lookup has to find the
 * route before route_curve_step can use its start and length.
 */
#include "game/enemies/enemy_ways.hpp"

#include "game/characters/animation_tracks.hpp"
#include "game/enemies/enemy_animations.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/enemies/enemy_turning.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/world/placements.hpp"

namespace game {

bool route_lookup(Ptr<Character> enemy) {
    // Cleared first, so that a failed search leaves a length of 0 and a start of -1 and not the
    // data of an earlier route.
    enemy->route_length = 0;
    enemy->route_start = -1;
    if (enemy->orders->route == Route::none) return false;
    for (u32 i = 0; i < stage_routes.count; ++i) {
        const Route& route = stage_routes[i];
        // The first route with the wanted number wins.
        if (route.id != enemy->orders->route) continue;
        enemy->route_length = route.count.value();
        enemy->route_start = route.first.value();
        return true;
    }
    return false;
}

// --- curves ----------------------------------------------------------------------------------------------------------

float route_piece_length(float x0, float x1, float x2, float z0, float z1, float z2) {
    // The ends of the curve lie between its points and not on them: with factors of one half,
    // midway between the first two and midway between the last two.
    Point last{float((x0 + x1) * curve_ends[0]), 0, float((z0 + z1) * curve_ends[0])};
    float length = 0;
    const auto go_to = [&](Point place) {
        length += plan_distance(last, place);
        last = place;
    };
    // Seven places between the ends make eight straight pieces, whose lengths are added up. An
    // eighth is exact as a float, so the sum reaches 1 without error and the loop stops there.
    for (float share = 0.125f; share < 1; share += 0.125f)
        go_to({anim_curve_eval(share, x0, x1, x2), 0, anim_curve_eval(share, z0, z1, z2)});
    go_to({float((x1 + x2) * curve_ends[1]), 0, float((z1 + z2) * curve_ends[1])});
    return length;
}

namespace {

void set_point(const Character& enemy, s32 number, Point place) {
    enemy.curve_xs[number] = place.x;
    enemy.curve_zs[number] = place.z;
}

void go_on_to(const Character& enemy, Point next) {
    for (s32 i = 0; i < 2; ++i) {
        // Copied upwards from the first, so that no point is overwritten before it has moved. Two
        // points stay in common, which joins the new curve to the old.
        enemy.curve_xs[i] = enemy.curve_xs[i + 1].value();
        enemy.curve_zs[i] = enemy.curve_zs[i + 1].value();
    }
    set_point(enemy, 2, next);
}

/// From where he stands towards a place.
void begin_curve(const Character& enemy, Point next) {
    // His place counts twice, so with factors of one half the curve begins exactly where he
    // stands.
    set_point(enemy, 0, *enemy.position);
    set_point(enemy, 1, *enemy.position);
    set_point(enemy, 2, next);
}

/// Finds out how fast the curve's share grows for his speed. One without a length is over at once.
void measure_curve(const Character& enemy, double share) {
    const float speed = enemy.runs == 1 ? 11.0f : 3.13f;
    const auto& xs = enemy.curve_xs;
    const auto& zs = enemy.curve_zs;
    const float frames = route_piece_length(xs[0], xs[1], xs[2], zs[0], zs[1], zs[2]) / speed;
    // Walking 313 units at 3.13 takes 100 frames, so a share of 1 gives a step of 0.01. Anything
    // shorter than one frame's way gets a full step, which also avoids dividing by 0.
    enemy.curve_step = frames < 1 ? 1.0f : float(share / frames);
}

Point place_on_curve(const Character& enemy) {
    const auto& xs = enemy.curve_xs;
    const auto& zs = enemy.curve_zs;
    return {anim_curve_eval(enemy.curve_share, xs[0], xs[1], xs[2]), 0,
            anim_curve_eval(enemy.curve_share, zs[0], zs[1], zs[2])};
}

/// Moves him there in this frame.
Point step_to_curve(const Character& enemy) {
    // Measured from where he really is and not from the last place on the curve, so that being
    // pushed aside is made up for in the next frame.
    const Point place = place_on_curve(enemy), way{place.x - enemy.position->x, 0, place.z - enemy.position->z};
    enemy.motion->x = way.x;
    enemy.motion->z = way.z;
    return way;
}

// --- routes ----------------------------------------------------------------------------------------------------------

Point route_place(s32 point) {
    const RoutePoint& place = route_points[u32(point)];
    return {float(place.x), 0, float(place.z)};
}

/// The point to which the next curve leads.
s32 next_route_point(const Character& enemy) {
    const s32 first = enemy.route_start, count = enemy.route_length, curve = enemy.curve;
    // In a round of 5 points, curves 1 to 3 are followed by points 2 to 4 and curve 4 by point 1.
    // Point 0 is left out, which closes the round where the first and last points coincide.
    if (enemy.orders->route_end == Orders::goes_round)
        return curve + 1 <= count - 1 ? first + curve + 1 : first + curve - count + 2;
    // With 5 points the way back takes 3, 2, 1, 0, 0 and the way out 1, 2, 3, 4, 4. The last point
    // comes twice so that the final curve ends on it.
    if (enemy.notices.has(Character::goes_back)) return curve == count - 1 ? first : first + count - 2 - curve;
    return curve == count - 1 ? first + curve : first + curve + 1;
}

void end_route(const Character& enemy) {
    const Ptr<Character> at = pointer_to(enemy);
    switch (enemy.orders->route_end) {
    case Orders::goes_round:
        for (s32 i = 0; i < 3; ++i) set_point(enemy, i, route_place(enemy.route_start + i));
        enemy.curve = 1; // the curve to the third point is the second one
        measure_curve(enemy, route_constants->share);
        // Returns here, because a round goes on in the same frame; the other ways to end stop him
        // below.
        return route_next_curve(at);
    case Orders::to_and_fro:
        set_rest_animation(at);
        enemy.phase = u8(PatrolPhase::turns_back);
        break;
    default: enemy.phase = u8(PatrolPhase::gives_alarm);
    }
    enemy.motion->x = enemy.motion->z = 0.0f;
}

} // namespace

void route_curve_step(Ptr<Character> at) {
    const Character& enemy = *at;
    const RouteConstants& constants = *route_constants;
    if (enemy.curve == 0) {
        const bool goes_back = enemy.notices.has(Character::goes_back);
        // The end of the route at which he sets out is left out: he heads for the second point, or
        // on the way back for the last but one.
        begin_curve(enemy, route_place(enemy.route_start + (goes_back ? enemy.route_length - 2 : 1)));
        measure_curve(enemy, constants.first_share);
        enemy.curve = 1;
        enemy.curve_share = enemy.curve_step.value();
    }
    // Just the beginning of the first curve is slowed; later curves start at full speed.
    const bool starts = enemy.curve == 1 && enemy.curve_share < constants.slow_until;
    const float share = float(enemy.curve_share + enemy.curve_step * (starts ? constants.slow_speed.value() : 1));
    if (share <= constants.end) {
        enemy.curve_share = share;
        return route_move(at);
    }
    // A route of 5 points thus takes 5 curves, the first of them from his own place.
    if (enemy.curve >= enemy.route_length) return end_route(enemy);
    // The next point depends on the number of the curve that has just ended, so it is fetched
    // before route_next_curve counts on.
    go_on_to(enemy, route_place(next_route_point(enemy)));
    measure_curve(enemy, constants.share);
    route_next_curve(at);
}

void route_next_curve(Ptr<Character> enemy) {
    ++enemy->curve;
    // What the share had beyond the end is dropped.
    enemy->curve_share = 0.0f;
    route_move(enemy);
}

void route_move(Ptr<Character> at) {
    const Character& enemy = *at;
    const Point way = step_to_curve(enemy);
    // The first move just changes the phase and leaves his heading as it is.
    if (enemy.phase == PatrolPhase::starts) {
        enemy.phase = u8(PatrolPhase::walks);
    } else {
        enemy.old_heading = enemy.heading.value();
        // turn_step runs even if he does not move. Without a way there is no direction, and atan2
        // would turn him to heading 0.
        if (turn_step(at) && (way.x != 0 || way.z != 0)) enemy.heading = atan2_f32(way.x, way.z);
    }
    character_select_animation(at);
}

// --- pursuit ---------------------------------------------------------------------------------------------------------

/// He comes at a runner from the side.
static Point goal_of_pursuit(const Character& enemy) {
    const Character& player = player_of_enemies();
    const PursuitConstants& constants = *pursuit_constants;
    constexpr u8 runs = 1, runs_otherwise = 2;
    // At a wall, or when the player does not run, he makes straight for the player.
    const double side = enemy.flags.has(Character::touches_wall) ? 0
                        : player.runs == runs                    ? constants.beside_runner.value()
                        : player.runs == runs_otherwise          ? constants.beside_other_runner.value()
                                                                 : 0;
    return place_around(*player.position, player.heading, {float(side), 0, 0});
}

void pursuit_curve_step(Ptr<Character> at) {
    const Character& enemy = *at;
    const PursuitConstants& constants = *pursuit_constants;
    if (enemy.curve == 0) {
        const Point from = *enemy.position, to = *player_of_enemies().position;
        // The first curve leads part of the way to where the player is now: from 0 to 100, a
        // factor of one half gives 50.
        begin_curve(enemy, {float((from.x + to.x) * constants.halfway), 0, float((from.z + to.z) * constants.halfway)});
        measure_curve(enemy, constants.first_share);
        enemy.curve = 1;
        enemy.curve_share = enemy.curve_step.value();
    }
    double speed = 1;
    if (enemy.curve == 1 && enemy.curve_share < constants.slow_until) speed = constants.slow_speed;
    else if (enemy.curve == 1 && enemy.curve_share < constants.fast_until) speed = 2;
    enemy.curve_share += enemy.curve_step * speed;

    if (enemy.curve_share > constants.end) {
        // The player's place is taken anew here, at the end of a curve; in between, the goal stays
        // where it was.
        go_on_to(enemy, goal_of_pursuit(enemy));
        measure_curve(enemy, constants.share);
        ++enemy.curve;
        enemy.curve_share = 0.0f;
    }
    const Point way = step_to_curve(enemy);
    // Unlike on a route, he turns within bounds and does not take the heading of the curve at
    // once.
    if (way.x != 0 || way.z != 0)
        turn_while_walking(enemy, wrapped_angle(atan2_f32(way.x, way.z) - enemy.heading), *along_wall_in_way->bounds);
    character_select_animation(at);
}

extern const std::span<const RoutineEntry> enemy_way_routines{
    routines<route_lookup, route_piece_length, route_curve_step, route_next_curve, route_move, pursuit_curve_step>};

} // namespace game

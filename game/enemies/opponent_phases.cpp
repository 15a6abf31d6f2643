/*
 * Runs an opponent's upkeep for a frame and his reactions to the player. ai_phase_step takes a
 * scripted order first, then duties peculiar to his kind, the report of weakness, a change of
 * place, the route he is on and last the phase bits that follow from health and time. It returns
 * true once one of these has set a new course, and false when nothing has or he is defeated. The
 * close range and hit reactions are separate entries. All share the global mind and memory, whose
 * phase bits also steer the choice of his next action.
 */
#include "game/enemies/opponent_phases.hpp"

#include "game/enemies/enemy_hits.hpp"
#include "game/enemies/opponent_senses.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/math/random.hpp"
#include "game/props/messages.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/system/keyed_list.hpp"
#include "game/upward_calls.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/place_sounds.hpp"
#include "game/world/placements.hpp"
#include "game/world/zones.hpp"

#include <algorithm>

namespace game {
namespace {

// Fields are written through these references despite the const; both name the one shared global,
// not a copy.
const OpponentMind& mind() { return *opponent_mind; }
const OpponentMemory& memory() { return *opponent_memory; }
const OpponentKind& kind_of_opponent() { return opponent_kinds[mind().kind]; }

// Route points carry no height, so y is 0; distance_to_goal measures in plan and does not need it.
Point place_of_point(s32 point) {
    const RoutePoint& place = route_points[u32(point)];
    return {float(place.x), 0, float(place.z)};
}
float distance_to_goal(const Character& opponent) {
    return plan_distance(*opponent.position, {memory().goal_x, 0, memory().goal_z});
}

void say(s16 opponent_event) { event_trigger(EventTrigger::opponent_changed, opponent_event); }

} // namespace

void go_to_route_point(const Character&, s32 point) {
    const Point place = place_of_point(point);
    memory().goal_x = place.x;
    memory().goal_z = place.z;
}

// --- what he is told, and how he is ----------------------------------------------------------------------------------

namespace {

/// True when he goes where a script wants him.
bool obey(const Character& opponent, s32 route) {
    const Ptr<Character> at = pointer_to(opponent);
    switch (opponent.kind) {
    case CharacterKind::first_opponent:
    case CharacterKind::two_handed_opponent:
    case CharacterKind::routed_opponent: ai_start_route(at, route); return true;
    case CharacterKind::cloaked_opponent: {
        constexpr s32 first_later = 4;
        // Routes 0 to 3 are obeyed only while obeys_later_calls is 0, and routes from 4 up only
        // once it is set. A refused order lets the frame go on as if none had come.
        if ((memory().obeys_later_calls != 0) != (route >= first_later)) return false;
        ai_start_route(at, route);
        if (route == 5 || route == 6) mind().phases |= OpponentMind::does_without_special;
        return true;
    }
    default: return false;
    }
}

/// True when he goes home.
bool mind_his_kind(const Character& opponent) {
    const OpponentPhaseConstants& constants = *opponent_phase_constants;
    switch (opponent.kind) {
    case CharacterKind::humming_opponent: {
        constexpr u16 channel = 6;
        // Panned anew on each pass, so that the sound follows him as he moves.
        sound_channel_set_pan(channel, position_to_sound_pan(opponent.position->x, opponent.position->z));
        return false;
    }
    case CharacterKind::bombing_opponent: {
        const float higher = the_player().joints[Bone::head].y - opponent.joints[Bone::head].y;
        const float pitch = -atan2_f32(higher, opponent.player_distance);
        // Closes only a share of the gap each frame: with a share of 0.25 and a gap of 0.4 the
        // pitch moves by 0.1 and 0.3 remains.
        opponent.aim_pitch += constants.aim_share * (pitch - opponent.aim_pitch);
        return ai_return_walk_check(pointer_to(opponent));
    }
    case CharacterKind::burning_opponent:
        // Beyond this height difference, up or down, he may not attack. Clearing the bit here does
        // not undo low health or a long fight, because change_phase comes later in the frame and
        // sets it again.
        if (std::abs(the_player().position->y - opponent.position->y) > constants.farthest_height)
            mind().phases |= OpponentMind::never_attacks;
        else mind().phases.clear(OpponentMind::never_attacks);
        return false;
    default: return false;
    }
}

void tell_weakness(const Character& opponent) {
    const s32 health = mind().health;
    const bool is_weak = health > 0 && health < kind_of_opponent().is_weak;
    // The cloaked kind stays silent about his weakness until he obeys the later calls.
    const bool keeps_it = opponent.kind == CharacterKind::cloaked_opponent && memory().obeys_later_calls == 0;
    // The bit makes the report happen once. change_phase uses the same bit for the routed kind, so
    // whichever of events 0 and 2 comes first silences the other.
    if (!is_weak || keeps_it || mind().phases.has(OpponentMind::has_told_weakness)) return;
    mind().phases |= OpponentMind::has_told_weakness;
    say(0);
}

void end_told_route(const Character& opponent) {
    mind().phases.clear(OpponentMind::on_route);
    opponent_does(opponent, OpponentState::walks, OpponentMotion::stands);
    if (opponent.kind != CharacterKind::routed_opponent) return;
    // ai_route_step leaves route_step at the waiting point, so this is the point where he has
    // stopped.
    const RoutePoint& last = route_points[u32(opponent.route_start + memory().route_step)];
    // A triggering point changes how he fights from now on and sends no event; another point only
    // reports his arrival with event 1.
    if (last.flags & RoutePoint::triggers)
        mind().phases |= OpponentMind::does_without_special | OpponentMind::presses_on | OpponentMind::never_attacks;
    else say(1);
}

/// With less health, or after a long fight, he changes his ways.
void change_phase(const Character& opponent) {
    // Bits are only added here, so health that rose again would not bring back the earlier ways.
    const OpponentKind& kind = kind_of_opponent();
    const s32 health = mind().health;
    const bool has_little = health <= kind.never_attacks;
    switch (opponent.kind) {
    case CharacterKind::first_opponent:
    case CharacterKind::cloaked_opponent:
    case CharacterKind::bombing_opponent: break;
    case CharacterKind::routed_opponent:
        // For this kind little health or a long fight leads to an event instead of never_attacks.
        if ((has_little || memory().frames > opponent_phase_constants->longest_fight) &&
            !mind().phases.has(OpponentMind::has_told_weakness)) {
            say(2);
            mind().phases |= OpponentMind::has_told_weakness;
        }
        break;
    default: {
        const bool heeds_time = opponent.kind != CharacterKind::two_handed_opponent;
        // The limit shrinks with difficulty: 10800 frames at 0, 9000 at 1 and 7200 at 2. The
        // two-handed kind ignores it and changes by health alone.
        const u32 longest = 10800 - 1800u * stage_progress->difficulty;
        if (has_little || (heeds_time && memory().frames > longest)) mind().phases |= OpponentMind::never_attacks;
    }
    }
    // These two thresholds hold for every kind, as each case above leaves the switch by break. One
    // heavy loss can set both bits in the same frame.
    if (health <= kind.presses_on) mind().phases |= OpponentMind::presses_on;
    if (health <= kind.avoids_cover) mind().phases |= OpponentMind::avoids_cover;
}

} // namespace

bool ai_phase_step(Ptr<Character> at) {
    const Character& opponent = *at;
    opponent_present = 1;
    const Local<s16> route;
    const Local<u32> value;
    // Fetched before the check for defeat, so an order is looked for even then. route means
    // something only when is_told is true, which is tested before it is read.
    const bool is_told = keyed_list_take(told_to_opponent, 0, route, 1, value);
    ++opponent.state_frames;
    ai_hit_timer_step(at);
    // Nothing below may run for a defeated opponent, since an order or a change of place would
    // overwrite his state. His frame count and hit timer still go on.
    if (opponent.state == OpponentState::is_defeated) return false;

    if (is_told && obey(opponent, *route)) return true;
    if (mind_his_kind(opponent)) return true;
    tell_weakness(opponent);
    // Choosing a place comes before following the route, and a new place ends the frame, so the
    // route is not advanced against the new goal.
    if (mind().phases.has(OpponentMind::has_places) && ai_choose_position(at)) return true;
    if (mind().phases.has(OpponentMind::on_route) && ai_route_step(at)) {
        end_told_route(opponent);
        return true;
    }
    change_phase(opponent);
    return false;
}

// --- routes ----------------------------------------------------------------------------------------------------------

void ai_start_route(Ptr<Character> at, s32 number) {
    const Character& opponent = *at;
    // Two marks with separate ends: ai_route_step clears the character's flag on arrival, and
    // end_told_route then clears the phase bit.
    mind().phases |= OpponentMind::on_route;
    opponent.opponent_flags |= is_on_route;
    ai_select_route(at, OpponentRoute::first_told + number);
    // Starts with the second point of the route: with route_start 20 the first goal is point 21.
    // The route has to be selected before route_start is read.
    memory().route_step = 1;
    go_to_route_point(opponent, opponent.route_start + 1);
    opponent_does(opponent, OpponentState::walks, OpponentMotion::stands);
    ai_apply_anim_request(at);
}

// True only on reaching a point that waits. At other points the goal moves on by one and the
// caller's frame continues: from step 1 at point 21 to step 2 and point 22.
bool ai_route_step(Ptr<Character> at) {
    const Character& opponent = *at;
    if (!(opponent.opponent_flags & is_on_route) || !(distance_to_goal(opponent) < route_point_reached)) return false;
    const auto& step = memory().route_step;
    if (!(route_points[u32(opponent.route_start + step)].flags & RoutePoint::waits)) {
        ++step;
        go_to_route_point(opponent, opponent.route_start + step);
        return false;
    }
    opponent.opponent_flags.clear(is_on_route);
    return true;
}

bool ai_return_walk_check(Ptr<Character> at) {
    const Character& opponent = *at;
    // Once he is going home the check does nothing more, so the walk is not restarted on each
    // frame.
    if (opponent.opponent_flags & goes_home) return false;
    ai_select_route(at, OpponentRoute::home);
    // The goal must be stored first, because distance_to_goal measures to the stored one. Even
    // when he is near enough and the result is false, the home point remains his goal.
    go_to_route_point(opponent, opponent.route_start);
    if (!(distance_to_goal(opponent) > far_from_home)) return false;
    opponent.opponent_flags |= goes_home;
    memory().home = u16(opponent.route_start);
    opponent_does(opponent, OpponentState::approaches, OpponentMotion::first_step);
    ai_apply_anim_request(at);
    return true;
}

namespace {

/// Zones have numbers by which the wandering opponent knows where he and the player are.
u8 zone_number(const Character& character) { return stage_zones[u32(character.zone)].id; }
bool is_in_the_middle(u8 zone) { return zone >= 3 && zone <= 5; }

/// One of his nine places.
s32 next_place(const Character& opponent, s32 chance) {
    // Outside the middle he picks by health and chance alone. From the middle the player's zone
    // decides, and where both are in the middle, their positions do.
    const u8 his = zone_number(opponent), players = zone_number(the_player());
    const Point from = *opponent.position, to = *the_player().position;
    if (!is_in_the_middle(his)) {
        if (mind().health <= 50) return s32(random_u32() % 9);
        // Chances 7 to 9 give place 0, 4 to 6 give place 2 and 0 to 3 give place 1.
        return chance >= 7 ? 0 : chance >= 4 ? 2 : 1;
    }
    // Compares the two positions on each axis: with the larger x and the larger z he takes place
    // 6, with both smaller or equal place 5.
    if (is_in_the_middle(players)) return from.x > to.x ? (from.z > to.z ? 6 : 8) : from.z > to.z ? 3 : 5;

    // Each row serves two zones of the player, or one when the number is repeated. For zone 9,
    // chance 9 gives place 3, chances 5 to 8 give place 7 and 0 to 4 give place 8.
    struct Choice {
        u8 zones[2], rarely, sometimes, mostly;
    };
    constexpr Choice choices[]{{{1, 9}, 3, 7, 8}, {{6, 6}, 6, 4, 5},   {{7, 12}, 7, 3, 5},
                               {{8, 8}, 8, 4, 3}, {{10, 13}, 4, 6, 7}, {{11, 14}, 5, 7, 6}};
    for (const Choice& choice : choices)
        if (choice.zones[0] == players || choice.zones[1] == players)
            return chance == 9 ? choice.rarely : chance >= 5 ? choice.sometimes : choice.mostly;
    // Reached when the player's zone is in no row, such as 2.
    return 1;
}

} // namespace

bool ai_choose_position(Ptr<Character> at) {
    const Character& opponent = *at;
    // Drawn ahead of the tests, so a number is used up even when he stays where he is.
    const s32 chance = opponent_chance();
    if (memory().has_chosen_place != 0) return false;
    constexpr s16 most_hits = 7;
    // He stays until he has made his quota of attacks or taken seven hits from this place,
    // whichever comes first.
    if (memory().attacks < memory().attacks_from_place && memory().hits < most_hits) return false;

    opponent.opponent_flags |= goes_to_place;
    memory().unused = memory().hits = memory().attacks = 0;
    // The next quota is 5 or 6 attacks.
    memory().attacks_from_place = s16(5 + random_u32() % 2);
    ai_select_route(at, OpponentRoute::home);
    const s32 place = next_place(opponent, chance);
    go_to_route_point(opponent, opponent.route_start + place);
    memory().has_chosen_place = 1;
    // Zones are numbered three above places, so places 0 to 8 become zones 3 to 11.
    memory().chosen_zone = s16(place + 3);
    opponent_does(opponent, OpponentState::walks, OpponentMotion::stands);
    ai_apply_anim_request(at);
    return true;
}

// --- reactions -------------------------------------------------------------------------------------------------------

bool ai_close_range_reaction(Ptr<Character> at) {
    const Character& opponent = *at;
    const CloseRange& range = *close_range;
    // A turn or strike already under way is left to finish instead of being started afresh each
    // frame.
    if (opponent.state == OpponentState::faces_player) return false;
    const float distance = opponent.player_distance, bearing = mind().player_bearing;
    // Behind means past either limit, with bearings to the right being the lower ones. This test
    // comes first, so he turns round before a strike is considered.
    if (distance < range.behind && (bearing < range.behind_right || bearing > range.behind_left)) {
        opponent_does(opponent, OpponentState::faces_player, OpponentMotion::turns);
        return true;
    }
    if (!(distance < range.ahead) || !(bearing > range.ahead_right && bearing < range.ahead_left)) return false;
    // The result is not used, but the call still moves the random sequence on; without it later
    // draws would differ.
    random_u32();
    opponent_does(opponent, OpponentState::faces_player, OpponentMotion::strikes);
    ai_turn_toward(at, bearing, 0);
    return true;
}

namespace {

void lose_health(s32 damage) {
    const bool dies_at_once = player_mode_bits.has(one_hit_mode);
    // Health stops at 0, which is what ai_hit_reaction tests for.
    mind().health = s16(dies_at_once ? 0 : std::max(0, mind().health - damage));
}

void take_shot(const Character& opponent) {
    constexpr u16 upper_body = 0x6F00; // of the hit bones
    const bool on_head = opponent.hit_bones >> Bone::head & 1;
    const s32 hits = opponent.hit_count;
    // A hit on the head counts one part more than any other, and toughness takes parts off by
    // difficulty.
    const s32 parts = (on_head ? 5 : 4) - opponent_toughness[stage_progress->difficulty];
    ++stage_progress->hits_on_enemies;
    if (on_head) ++stage_progress->clean_hits;
    // Later hits of a quick series count far less: with 3 parts and a health of 40 the first takes
    // 120, the second 30 and the third 13, rounded down. opponent.health only sets the scale;
    // mind().health is what falls. hit_count is at least 1 here because ai_hit_reaction sets it
    // beforehand.
    lose_health(parts * opponent.health / (hits * hits));
    const bool hit_low = (opponent.hit_bones & upper_body) == 0;
    // The second hit of a series swaps the two motions, so a low hit then gives the plain stagger
    // and a high one the other.
    opponent_does(opponent, OpponentState::is_hit,
                  hit_low != (hits == 2) ? OpponentMotion::staggers_too : OpponentMotion::staggers);
}

void take_blow(const Character& opponent, bool by_blast) {
    const CloseRange& range = *close_range;
    const float bearing = mind().player_bearing;
    // The direction matters for a blow only; a blast gives the same stagger from either side.
    const bool from_ahead = bearing > range.fall_right && bearing < range.fall_left;
    lose_health(by_blast ? 20 : 5);
    opponent_does(opponent, OpponentState::is_hit,
                  by_blast     ? OpponentMotion::staggers_too
                  : from_ahead ? OpponentMotion::falls
                               : OpponentMotion::falls_too);
    opponent.presence = u16(Body::hit);
    opponent.phase |= is_unhurt;
    const Point place = *opponent.position;
    const bool has_low_voice = opponent.kind == CharacterKind::wandering_opponent;
    sound_kind_request(has_low_voice ? enemy_low_cry : enemy_shot, place.x, place.z, 0);
}

void lose_fight(const Character& opponent) {
    memory().defeat_step = 0;
    opponent.presence = u16(Body::hit);
    opponent.hit_timer = 0;
    // Replaces the is_hit state that take_shot or take_blow has just set, which is why the fight
    // is lost after they have run.
    opponent.state = s16(OpponentState::is_defeated);
    opponent.flags.clear(Character::hidden);
    opponent.health = 0;
    stage_progress->characters[opponent.saved_index].health = -1;
    ++stage_progress->kills;
    event_trigger(EventTrigger::enemy_died, opponent.call_class);
    // Kinds numbered above the cloaked one end here and send nothing to the props.
    if (opponent.kind > CharacterKind::cloaked_opponent) return;
    constexpr s16 is_over = 9;
    for (const s16 prop : {0x101, 0x102, 0x103, 0x107, 0x108, 0x109, 0x10A, 0x10B})
        keyed_list_add(for_props, prop, is_over, 0);
}

} // namespace

bool ai_hit_reaction(Ptr<Character> at) {
    const Character& opponent = *at;
    const auto& requests = opponent.phase;
    if (!(requests & (was_shot | was_struck | was_blown_up)) || opponent.state == OpponentState::is_defeated)
        return false;
    constexpr s32 most_hits = 127;
    // Read before the timer is set again below; afterwards each hit would look like part of a
    // series.
    const bool was_just_hit = opponent.hit_timer != 0;
    opponent_rests_aim(opponent);
    // Counts on while the timer from the last hit runs, otherwise starts again at 1. The cap of
    // 127 is the most an s8 can hold.
    opponent.hit_count = s8(was_just_hit ? std::min(opponent.hit_count + 1, most_hits) : 1);
    opponent.hit_timer = 90;
    requests.clear(is_attacking);
    // Counts towards the seven hits after which ai_choose_position sends him elsewhere.
    ++memory().hits;

    // One request is dealt with per call, a shot before a blow and a blow before a blast. The
    // others keep their bits for a later call, unless this hit defeats him, after which the test
    // at the top turns them away.
    if (requests & was_shot) {
        requests.clear(was_shot);
        take_shot(opponent);
    } else {
        const bool by_blast = !(requests & was_struck); // the other one counts in the next frame
        requests.clear(by_blast ? was_blown_up : was_struck);
        take_blow(opponent, by_blast);
    }
    if (mind().health <= 0) lose_fight(opponent);
    return true;
}

extern const std::span<const RoutineEntry> opponent_phase_routines{
    routines<ai_phase_step, ai_close_range_reaction, ai_hit_reaction, ai_start_route, ai_route_step,
             ai_return_walk_check, ai_choose_position>};

} // namespace game

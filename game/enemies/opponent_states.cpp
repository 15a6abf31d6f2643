/*
 * Decides what the opponent does in his states, with two main sorts of routine. One works during a
 * motion: it steers, fires, strikes and counts, and tells by its result whether the frame goes on.
 * The other picks the next state and motion by kind, phase and chance. Both share opponent_mind,
 * with bearings and phases, and opponent_memory, with goals, counters and the defeat step, so a
 * counter set in one routine is often run down or tested in another. Defeat goes through numbered
 * steps that ai_after_hit and ai_defeat_wait advance and ai_defeat_finish ends.
 */
#include "game/enemies/opponent_states.hpp"

#include "game/characters/damage.hpp"
#include "game/characters/hit_reactions.hpp"
#include "game/characters/motions.hpp"
#include "game/characters/strips.hpp"
#include "game/characters/wall_beside.hpp"
#include "game/enemies/opponent_attacks.hpp"
#include "game/enemies/opponent_phases.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"
#include "game/math/random.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/ambience.hpp"
#include "game/stage/progress.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/place_sounds.hpp"
#include "game/world/placements.hpp"
#include "game/world/sight.hpp"
#include "game/world/weapons.hpp"
#include "game/world/zones.hpp"

namespace game {
namespace {

const OpponentMind& mind() { return *opponent_mind; }
const OpponentMemory& memory() { return *opponent_memory; }

bool player_lies() {
    const CharacterMotion& falls = motions::is_knocked_down;
    const s16 animation = the_player().animation; // who falls with a launcher doesn't count
    return the_player().state == PlayerState::lies && falls.has(animation) && !falls.launcher.has(animation);
}

/// The next step is the other foot's.
void take_step(const Character& opponent) {
    const bool second = opponent.opponent_action == OpponentMotion::steps;
    opponent_moves(opponent, second ? OpponentMotion::steps_too : OpponentMotion::steps);
    opponent.phase |= new_motion;
}

// The limit isn't the length of the motion: ai_count_step counts the frames in which the motion
// has already ended.
void begin_special(const Character& opponent, s32 frames) {
    memory().special_frames = 0;
    memory().special_limit = s16(frames);
    opponent_does(opponent, OpponentState::does_special, OpponentMotion::special);
}

// Cuts a running timer down to 1; one that has run out stays at zero instead of being started
// again.
void may_be_hit_again(const Character& opponent) {
    if (opponent.hit_timer > 1) opponent.hit_timer = 1;
}

// The frame is cut to a whole number first, so 6.0 and 6.9 both count, and so does frame 0.
bool on_every_third_frame(const Character& opponent) { return to_s32(opponent.upper_frame.value()) % 3 == 0; }

// --- walking ---------------------------------------------------------------------------------------------------------

/// Comes near for a while, or until he walks into a wall.
void end_approach(const Character& opponent) {
    if (!(opponent.opponent_flags & comes_near)) return;
    // The limit is drawn anew in each call, from 20 to 49: after 20 frames he surely goes on,
    // after 50 he surely stops, and in between stopping grows likelier. At a wall nothing is
    // drawn.
    if (!opponent.flags.has(Character::touches_wall) && random_u32() % 30 + 20 >= opponent.state_frames) return;
    opponent.opponent_flags.clear(comes_near);
    opponent.opponent_flags |= came_near;
}

void steer(const Character& opponent) {
    const Ptr<Character> at = pointer_to(opponent);
    const auto& straight_frames = memory().straight_frames;
    if (memory().goes_round != 0) ai_move_target_reached_test(at);
    if (opponent.flags.has(Character::touches_wall)) {
        ai_steer_step(at);
        // After a wall he walks straight for five calls before he turns to his goal again, or he
        // could turn right back into it.
        straight_frames = 5;
    } else if (straight_frames > 0) {
        --straight_frames;
    } else if (!(opponent.opponent_flags & comes_near)) {
        ai_turn_toward(at, mind().goal_bearing, 0);
    }
}

} // namespace

s32 ai_move_step(Ptr<Character> at) {
    const Character& opponent = *at;
    end_approach(opponent);
    const u8 motion = opponent.opponent_action;
    // The ranges rest on the numbering of OpponentMotion: a motion put between their ends would
    // turn him as well.
    const bool stands_or_turns = motion == OpponentMotion::stands ||
                                 (motion >= OpponentMotion::turns && motion <= OpponentMotion::turns_right) ||
                                 (motion >= OpponentMotion::steps_aside && motion <= OpponentMotion::faces_player);
    if (stands_or_turns) {
        const bool sidesteps = mind().phases.has(OpponentMind::sidesteps);
        // Who sidesteps keeps facing the player even when he has a goal elsewhere.
        ai_turn_toward(at, sidesteps ? mind().player_bearing : mind().goal_bearing, 0);
    } else if (motion == OpponentMotion::walks || motion == OpponentMotion::walks_too) {
        steer(opponent);
    }
    return frame_goes_on;
}

s32 ai_move_fire_step(Ptr<Character> at) {
    const Character& opponent = *at;
    const bool weapon_is_up = opponent.phase & is_attacking;
    // Weapon up and weapon down take turns, each with its own length. Starting the count over also
    // puts off the end of an approach, since end_approach reads the same state_frames.
    if (opponent.state_frames > (weapon_is_up ? frames_with_weapon_up : frames_with_weapon_down)) {
        opponent.phase ^= is_attacking;
        opponent.state_frames = 0u;
    }
    end_approach(opponent);
    const u8 motion = opponent.opponent_action;
    if (motion != OpponentMotion::steps && motion != OpponentMotion::steps_too) return frame_goes_on;
    const bool fires = opponent.weapon == Weapon::swept_gun || (opponent.weapon == Weapon::turning_barrels &&
                                                                std::abs(mind().player_bearing) < barrels_fire_within);
    if (fires && to_s32(opponent.upper_frame.value()) % 2 == 0) ai_fire_weapon(at);
    steer(opponent);
    return frame_goes_on;
}

void ai_steer_step(Ptr<Character> at) {
    const WallBeside wall = wall_beside(*at);
    if (wall.kind == WallBeside::none) return;
    const float bearing = wall.bearing, goal = mind().goal_bearing;
    // The goal is clear when it lies on the same side as the wall's bearing but further round.
    // With the bearing at 0.4 and the goal at 1.0 he turns to the goal; with the goal at 0.2 or
    // -1.0 he turns by 0.4 less wall_turns[0] instead.
    const bool goal_is_clear = bearing * goal > 0 && std::abs(bearing) < std::abs(goal);
    ai_turn_toward(at, goal_is_clear ? goal : float(bearing > 0 ? bearing - wall_turns[0] : bearing + wall_turns[1]),
                   0);
}

static bool is_near(const Character& opponent, float x, float z, double distance) {
    return plan_distance(*opponent.position, {x, 0, z}) < distance;
}

bool ai_home_reached_test(Ptr<Character> opponent) {
    const RoutePoint& home = route_points[memory().home];
    if (!(opponent->opponent_flags & goes_home) || !is_near(*opponent, home.x, home.z, home_reached)) return false;
    opponent->opponent_flags.clear(goes_home);
    return true;
}

bool ai_position_reached_test(Ptr<Character> at) {
    const Character& opponent = *at;
    if (!(opponent.opponent_flags & goes_to_place)) return false;
    // Being in the chosen zone with a hit on the count is enough, however far the point still is.
    // The count is cleared with the goal, so an old hit doesn't end the next walk.
    const bool was_hit_nearby = memory().hits != 0 && stage_zones[u32(opponent.zone)].id == memory().chosen_zone;
    if (!is_near(opponent, memory().goal_x, memory().goal_z, place_reached) && !was_hit_nearby) return false;
    opponent.opponent_flags.clear(goes_to_place);
    memory().has_chosen_place = memory().hits = 0;
    return true;
}

bool ai_find_way_round(Ptr<Character> at) {
    const Character& opponent = *at;
    // home->x doubles as the sign that he has a way already: zero means none, and
    // ai_move_target_reached_test puts it back to zero at the far point.
    if (opponent.route != OpponentRoute::ways_round || opponent.home->x != 0) return false;
    // Goes over pairs, from a first point to a second; a single point left at the end is passed
    // over. With a length of 5 the pairs begin at 0 and 2. The first pair whose beginning is near
    // enough wins.
    for (s32 i = 0; i + 1 < opponent.route_length; i += 2) {
        const RoutePoint &from = route_points[u32(opponent.route_start + i)], &to = pointer_to(from)[1];
        if (!is_near(opponent, from.x, from.z, way_round_begins)) continue;
        opponent.home->x = float(to.x);
        opponent.home->z = float(to.z);
        memory().goes_round = 1;
        return true;
    }
    return false;
}

void ai_move_target_reached_test(Ptr<Character> opponent) {
    if (!is_near(*opponent, opponent->home->x, opponent->home->z, way_round_ends)) return;
    opponent->home->x = opponent->home->z = 0.0f;
    memory().goes_round = 0;
}

// --- other states ----------------------------------------------------------------------------------------------------

s32 ai_timed_fire(Ptr<Character>, Ptr<Character> at) {
    const float frame = at->upper_frame;
    // The swept gun fires on every third frame between two limits, the scatter gun at one exact
    // frame, so its motion has to land on that very value for the shot to come.
    const bool sweeps = at->weapon == Weapon::swept_gun && frame > sweep_frames[0] && frame < sweep_frames[1] &&
                        on_every_third_frame(*at);
    if (sweeps || (at->weapon == Weapon::scatter_gun && frame == scatter_frame)) ai_fire_weapon(at);
    return frame_goes_on;
}

s32 ai_hit_hold(Ptr<Character> opponent) {
    opponent->presence = u16(Body::hit);
    opponent->phase |= is_unhurt;
    return frame_goes_on;
}

namespace {

bool strike_lands(const Character& opponent) {
    const OpponentStrike& strike = *opponent_strike;
    const Character& player = the_player();
    const s16 state = player.state;
    const bool can_be_struck = player.presence.has(Body::normal) && state != PlayerState::lies &&
                               state != PlayerState::picks_up && state != PlayerState::is_struck;
    // The line of sight stands last because && stops at the first failure: that search is made
    // only when frame, reach, bearing, height and the player's state all fit.
    return opponent.upper_frame == strike.frame && opponent.player_distance < strike.reach &&
           strike.arc->has(mind().player_bearing) &&
           std::abs(player.position->y - opponent.position->y) < strike.height && can_be_struck &&
           line_of_sight_test(opponent.slot, pointer_to(opponent.joints[Bone::head]), player.hip) == sight_free;
}

void strike_player(const Character& opponent) {
    const OpponentStrike& strike = *opponent_strike;
    const Character& player = the_player();
    const Ptr<Character> at = pointer_to(player);
    player.state = s16(PlayerState::is_struck);
    player.phase = u8(struck_by_opponent);
    aim_return_start(player, strike.frame);

    matrix_start();
    // The matrix stands for the player's own place and heading, so the move has to come before the
    // turn. The opponent's place seen from there gives the angle from the player's facing to him,
    // which is then split into steps.
    matrix_move(*player.position);
    matrix_rotate_y(player.heading);
    const Point from = matrix_local_point(*opponent.position);
    player.turn_step = float(atan2_f32(from.x, from.z) / strike.turn_frames);
    player.turn_frames = 3;
    character_stagger_from_ahead(at);
    player.flags.clear(Character::ended | Character::upper_ended); // or the end of his old motion would end it
    player.health -= 5;
    character_clear_state_flags(at);

    constexpr u16 channel = 4, kick = 53, blow = 54;
    const bool has_heavy_hand =
        opponent.kind == CharacterKind::humming_opponent || opponent.kind == CharacterKind::seeking_opponent;
    const Point place = *player.position;
    sound_play(channel, has_heavy_hand ? blow : kick, 127, position_to_sound_pan(place.x, place.z),
               sound_get_acoustics_reverb());
    sound_kind_request(has_low_voice(player) ? first_players_low_cry : cry, place.x, place.z, 0);
}

} // namespace

s32 ai_special_step(Ptr<Character> at) {
    const Character& opponent = *at;
    const u8 motion = opponent.opponent_action;
    const bool turns = (motion >= OpponentMotion::turns && motion <= OpponentMotion::turns_right) ||
                       (motion >= OpponentMotion::steps_aside && motion <= OpponentMotion::faces_player);
    if (turns && opponent.weapon == Weapon::swept_gun && on_every_third_frame(opponent)) ai_fire_weapon(at);
    if (turns || motion == OpponentMotion::strikes) ai_turn_toward(at, mind().player_bearing, 0);
    // The bearing tested is the one from before the turn above, for ai_turn_toward changes the
    // heading but not mind().
    if (motion == OpponentMotion::strikes && strike_lands(opponent)) strike_player(opponent);
    return frame_goes_on;
}

s32 ai_count_step(Ptr<Character> opponent) {
    // Compares before it adds: with a limit of 15 the counts 0 to 15 pass, and the seventeenth
    // call on an ended motion sends him back to walking.
    if (opponent->flags.has(Character::ended) && memory().special_frames++ > memory().special_limit)
        opponent_does(*opponent, OpponentState::walks, OpponentMotion::stands);
    return frame_goes_on;
}

s32 ai_handler_continue(Ptr<Character>) { return frame_goes_on; }
s32 ai_handler_continue_too(Ptr<Character>) { return frame_goes_on; }

// --- defeat ----------------------------------------------------------------------------------------------------------

/// What he goes through, one after the other.
struct DefeatStep {
    // The order carries meaning: ai_after_hit goes on by adding one, and ai_defeat_finish takes
    // everything before leaves as still under way.
    enum Number : s16 { staggers, falls, falls_down, lies, waits, blinks, leaves, is_gone };
};

void ai_after_hit(Ptr<Character> at) {
    const Character& opponent = *at;
    if (opponent.state != OpponentState::is_defeated) {
        const bool goes_elsewhere = opponent.opponent_flags & (goes_home | goes_to_place);
        const bool comes_to_burn =
            opponent.kind == CharacterKind::burning_opponent && opponent.player_distance >= comes_nearer_from;
        // Alive, he takes up his walk if he has somewhere to go, or if he is the burning one and
        // the player is far off; otherwise he attacks.
        if (!goes_elsewhere && !comes_to_burn) return ai_attack_cycle(at);
        return opponent_does(opponent, OpponentState::approaches, OpponentMotion::first_step);
    }
    const auto& step = memory().defeat_step;
    const auto go_on = [&](s32 motion) {
        opponent_moves(opponent, motion);
        ++step;
    };
    opponent.phase |= new_motion;
    opponent.state_frames = 0u;
    switch (step) {
    // A call starts the motion of the current step and moves on, so between calls the number names
    // what comes next: after the stagger has begun it reads falls.
    case DefeatStep::staggers: return go_on(OpponentMotion::staggers);
    case DefeatStep::falls:
        go_on(OpponentMotion::falls_too);
        // Replaces the step that was just added: he leaves after this first fall and skips the
        // lying, the cry and the blinking.
        if (opponent.kind == CharacterKind::bombing_opponent) step = s16(DefeatStep::leaves);
        break;
    case DefeatStep::falls_down: return go_on(OpponentMotion::falls);
    case DefeatStep::lies:
        ai_fall_cry(at);
        return go_on(opponent.kind == CharacterKind::cloaked_opponent ? OpponentMotion::lies_cloaked
                                                                      : OpponentMotion::lies);
    }
}

void ai_defeat_wait(Ptr<Character> opponent) {
    const auto& step = memory().defeat_step;
    // The timer is set in one call and tested from the next one on. This routine doesn't count it
    // down; it has to run out elsewhere before he can leave.
    if (step == DefeatStep::waits) {
        opponent->hit_timer = 30;
        step = s16(DefeatStep::blinks);
    } else if (step == DefeatStep::blinks && opponent->hit_timer == 0) {
        step = s16(DefeatStep::leaves);
    }
}

s32 ai_defeat_finish(Ptr<Character> opponent) {
    const auto& step = memory().defeat_step;
    // Leaving takes two calls: the first flags him and lets the frame go on, the second finds the
    // flag set and frees him.
    if (step < DefeatStep::leaves) return frame_goes_on;
    // Several who fall together share the steps, but what each of them holds has to see him leave.
    if (step == DefeatStep::leaves || !opponent->flags.has(Character::leaves)) {
        constexpr u16 humming_channel = 6;
        step = s16(DefeatStep::is_gone);
        opponent->flags |= Character::leaves;
        if (opponent->kind == CharacterKind::humming_opponent) {
            // The hook is taken back only when it is still his, so another sound's hook stays in
            // place.
            if (sound_restart_hook == callback<ai_ambient_sound>) sound_restart_hook = null;
            sound_stop(humming_channel, 0);
        }
        return frame_goes_on;
    }
    // object_free comes last because the lines before it still need him, and frame_ends tells the
    // caller that there is nobody left to go on with.
    opponent_present = 0;
    opponent_life_shown = 0;
    tex3d_slot_release(opponent);
    object_free(opponent->slot);
    return frame_ends;
}

// --- what follows a motion -------------------------------------------------------------------------------------------

void ai_handler_none(Ptr<Character>) {}
void ai_handler_none_too(Ptr<Character>) {}
void ai_special_lasts(Ptr<Character>) {}

void ai_enter_idle(Ptr<Character> opponent) {
    opponent->aim_pitch = opponent->aim_yaw = 0.0f;
    opponent_does(*opponent, OpponentState::idles, OpponentMotion::stands);
    opponent->phase.clear(is_attacking);
}

namespace {

void end_opponents_burst(const Character& opponent) {
    const Ptr<Character> at = pointer_to(opponent);
    opponent.shot_timer = 0;
    opponent.phase.clear(is_attacking);
    may_be_hit_again(opponent);
    // Nothing below is decided for him yet: ai_weapon_lowered has its own choices for when the
    // weapon is down.
    if (opponent.opponent_flags & raises_weapon_first) return opponent_moves(opponent, OpponentMotion::lowers_weapon);

    // opponent_rests_aim changes the aim, so the bombing one's pitch is kept aside and put back.
    const float pitch = opponent.aim_pitch;
    opponent_rests_aim(opponent);
    if (opponent.kind == CharacterKind::bombing_opponent) opponent.aim_pitch = pitch;
    const s32 chance = opponent_chance();
    if (opponent.kind == CharacterKind::seeking_opponent) return ai_choose_next_action(at);
    if (mind().phases.has(OpponentMind::presses_on)) {
        opponent.opponent_flags |= comes_near;
        return ai_start_approach(at);
    }
    if (mind().phases.has(OpponentMind::sidesteps))
        return opponent_does(opponent, OpponentState::walks,
                             chance < 5 ? OpponentMotion::steps_aside : OpponentMotion::steps_aside_too);
    // The harder the game, the fewer attacks before he moves: two at difficulty 0, one at 1, and
    // at 2 none have to be counted.
    if (opponent.kind == CharacterKind::burning_opponent && memory().attacks >= 2 - stage_progress->difficulty) {
        memory().attacks = 0;
        return opponent_does(opponent, OpponentState::approaches, OpponentMotion::first_step);
    }
    ai_choose_next_action(at);
}

} // namespace

void ai_attack_step(Ptr<Character> at) {
    const Character& opponent = *at;
    ++opponent.shot_timer;
    opponent.phase |= new_motion;
    if (player_lies()) {
        opponent_does(opponent, OpponentState::counters, OpponentMotion::counter);
        ai_attack_cry(at);
        opponent_rests_aim(opponent);
        opponent.shot_timer = 0;
        return;
    }
    const u8 weapon = opponent.weapon;
    // With an entry of 3 the counts 1 and 2 fire and 3 ends the burst. A weapon beyond the table
    // ends it at once, and the test against count keeps the table from being read there.
    if (weapon < opponent_bursts.count && opponent.shot_timer < opponent_bursts[weapon])
        return opponent_fires(opponent);
    end_opponents_burst(opponent);
}

void ai_special_or_next(Ptr<Character> at) {
    if (at->kind == CharacterKind::first_opponent && opponent_chance() > 8)
        return begin_special(*at, s32(random_u32() % 30) + 15);
    ai_choose_next_action(at);
}

void ai_approach_or_attack(Ptr<Character> at) {
    if (!(at->opponent_flags & goes_to_place)) return ai_attack_cycle(at);
    opponent_does(*at, OpponentState::approaches, OpponentMotion::first_step);
}

void ai_fire_now(Ptr<Character> opponent) { opponent_fires(*opponent); }

void ai_weapon_lowered(Ptr<Character> at) {
    const Character& opponent = *at;
    const s32 chance = opponent_chance();
    opponent_rests_aim(opponent);
    opponent.phase |= new_motion;
    if (mind().phases.has(OpponentMind::presses_on)) {
        opponent.opponent_flags |= comes_near;
        return ai_start_approach(at);
    }
    const auto stand = [&] { opponent_does(opponent, OpponentState::idles, OpponentMotion::stands); };
    // other_side flips with each of these steps, so he goes one way and then the other instead of
    // drifting off to one side.
    const auto step_aside = [&] {
        const bool other = mind().other_side != 0;
        mind().other_side = u8(!other);
        opponent_does(opponent, OpponentState::faces_player,
                      other ? OpponentMotion::steps_aside : OpponentMotion::steps_aside_too);
    };
    const bool is_reluctant = readiness_to_attack() < chance;
    switch (opponent.kind) {
    case CharacterKind::first_opponent:
    case CharacterKind::cloaked_opponent:
    case CharacterKind::routed_opponent:
        // A chance of 9 or more attacks, below 3 he stands, and 3 to 8 gives the special motion
        // unless his phase does without it. Its limit is 90 to 149 for the cloaked one and 30 to
        // 89 for the other two.
        if (chance > 8) return ai_attack_cycle(at);
        if (chance < 3 || mind().phases.has(OpponentMind::does_without_special)) return stand();
        return begin_special(opponent,
                             s32(random_u32() % 60) + (opponent.kind == CharacterKind::cloaked_opponent ? 90 : 30));
    case CharacterKind::first_opponent + 2:
        // The order decides: 8 and up attacks, then reluctance beats the rest, and of what remains
        // 2 to 7 stand and anything lower turns.
        if (chance >= 8) return ai_attack_cycle(at);
        if (is_reluctant) return step_aside();
        if (chance > 1) return stand();
        return opponent_does(opponent, OpponentState::faces_player, OpponentMotion::turns);
    case CharacterKind::humming_opponent:
    case CharacterKind::two_handed_opponent:
        if (chance >= 8) return ai_attack_cycle(at);
        return is_reluctant ? step_aside() : stand();
    case CharacterKind::seeking_opponent: return ai_choose_next_action(at);
    default: stand();
    }
}

void ai_start_turn(Ptr<Character> opponent) {
    opponent_does(*opponent, OpponentState::approaches, OpponentMotion::steps);
    opponent->state_frames = 0u;
    // Frames he stood still before this don't count, or ai_walk_step might take him for stuck at
    // his first steps.
    memory().stuck_frames = 0;
}

namespace {

void look_for_way(const Character& opponent) {
    const Ptr<Character> at = pointer_to(opponent);
    // ai_find_way_round answers false unless ways_round is his route, so the kinds listed here are
    // given it first. A kind that isn't listed and follows another route ends in the plain turn
    // below.
    switch (opponent.kind) {
    case CharacterKind::first_opponent:
    case CharacterKind::cloaked_opponent:
    case CharacterKind::wandering_opponent:
    case CharacterKind::two_handed_opponent:
    case CharacterKind::routed_opponent: ai_select_route(at, OpponentRoute::ways_round);
    }
    if (ai_find_way_round(at)) opponent_does(opponent, OpponentState::walks, OpponentMotion::faces_player);
    else opponent_does(opponent, OpponentState::faces_player, OpponentMotion::turns_otherwise);
    memory().stuck_frames = 0;
}

/// Another step, or an attack out of the walk.
void go_on_or_attack(const Character& opponent) {
    const Ptr<Character> at = pointer_to(opponent);
    const OpponentKind& kind = opponent_kinds[mind().kind];
    // Of the answers only is_too_near is used. Reach and line are judged by themselves below, so a
    // player off to one side doesn't keep him from attacking.
    if (AttackChance(ai_attack_permitted(at)) == AttackChance::is_too_near) {
        const bool comes = opponent.opponent_flags & comes_near;
        // Who has been told to come near walks on although he is too near, until a wall stops him;
        // the flag then turns into came_near, as in end_approach.
        if (comes && !opponent.flags.has(Character::touches_wall)) return take_step(opponent);
        if (comes) {
            opponent.opponent_flags.clear(comes_near);
            opponent.opponent_flags |= came_near;
        }
        return opponent_does(opponent, OpponentState::walks, OpponentMotion::stands);
    }
    const bool in_reach = opponent.player_distance < fires_while_walking * kind.distance;
    if (!in_reach || memory().line_of_fire != OpponentMemory::is_free) return take_step(opponent);
    memory().attack_turn = 0.0f;
    opponent.state = s16(OpponentState::attacks);
    opponent.phase |= new_motion;
    if (opponent.opponent_flags & raises_weapon_first) return opponent_moves(opponent, OpponentMotion::raises_weapon);
    opponent_fires(opponent);
    ai_choose_attack_offset(at);
    opponent.phase |= is_attacking;
}

} // namespace

void ai_walk_step(Ptr<Character> at) {
    const Character& opponent = *at;
    if (player_lies()) {
        opponent.state_frames = 0u;
        opponent.shot_timer = 0;
        opponent.phase.clear(is_attacking);
    }
    // On a route he just walks: no attack, no test of arrival and no look for a way round.
    if (mind().phases.has(OpponentMind::on_route)) return take_step(opponent);
    // This may already put him in another state; arriving or being stuck, tested below, then
    // overrides that choice.
    go_on_or_attack(opponent);

    const bool has_home =
        opponent.kind == CharacterKind::seeking_opponent || opponent.kind == CharacterKind::bombing_opponent;
    if (has_home && ai_home_reached_test(at)) {
        if (opponent.kind == CharacterKind::seeking_opponent) opponent.opponent_flags |= goes_to_place;
        return opponent_does(opponent, OpponentState::walks, OpponentMotion::stands);
    }
    if (ai_position_reached_test(at))
        return opponent_does(opponent, OpponentState::faces_player, OpponentMotion::faces_player);
    const bool moved = opponent.position->x != memory().last_x || opponent.position->z != memory().last_z;
    const auto& stuck = memory().stuck_frames;
    // The first call without a move brings the count to 1, the second to 2, and then he looks for
    // a way.
    if (moved) stuck = 0;
    else if (++stuck > 1) look_for_way(opponent);
}

void ai_start_side_turn(Ptr<Character> at) {
    const Character& opponent = *at;
    const bool other = opponent.opponent_action == OpponentMotion::comes_nearer_too;
    if (other) opponent.heading -= own_turns[0].value();
    else opponent.heading += own_turns[1].value();
    ai_wrap_heading(at);
    opponent_rests_aim(opponent);
    opponent_does(opponent, OpponentState::approaches, other ? OpponentMotion::steps : OpponentMotion::steps_too);
    opponent.flags |= Character::skips_blend;
    // steer lets him walk straight for ten calls before it turns him to his goal, or the side turn
    // would soon be undone; a wall still cuts in sooner.
    memory().straight_frames = 10;
    memory().stuck_frames = 0;
}

void ai_reposition(Ptr<Character> at) {
    const Character& opponent = *at;
    if (opponent.opponent_flags & goes_home)
        return opponent_does(opponent, OpponentState::approaches, OpponentMotion::first_step);
    const s32 chance = opponent_chance();
    // Without the sidestepping phase, or with a chance below 3, he attacks. Of the rest, 3 to 5
    // stands, 6 and 7 take one sidestep, and 8 and up the other.
    if (!mind().phases.has(OpponentMind::sidesteps) || chance < 3) return ai_attack_cycle(at);
    opponent_does(opponent, OpponentState::walks,
                  chance > 7   ? OpponentMotion::steps_aside_too
                  : chance > 5 ? OpponentMotion::steps_aside
                               : OpponentMotion::stands);
}

void ai_leave_turn(Ptr<Character> at) {
    if (at->state == OpponentState::faces_player) return ai_attack_cycle(at);
    opponent_does(*at, OpponentState::walks, OpponentMotion::stands);
}

s32 ai_face_random(Ptr<Character> opponent) {
    const bool faces = opponent_chance() < 6;
    opponent_does(*opponent, OpponentState::faces_player,
                  faces ? OpponentMotion::faces_player : OpponentMotion::turns_otherwise);
    return faces;
}

void ai_idle_step(Ptr<Character> at) {
    const Character& opponent = *at;
    opponent_rests_aim(opponent);
    may_be_hit_again(opponent);
    // The number is dropped, but drawing it moves the sequence on, and whatever is drawn later
    // depends on that.
    random_u32();
    opponent.phase |= new_motion;
    if (opponent.kind == CharacterKind::seeking_opponent) return ai_choose_next_action(at);
    if (mind().phases.has(OpponentMind::presses_on)) return ai_start_approach(at);
    opponent_does(opponent, OpponentState::idles, OpponentMotion::stands);
    if (mind().phases.has(OpponentMind::pauses)) memory().pause = 6;
}

void ai_fire_by_kind(Ptr<Character> at) {
    switch (at->kind) {
    case CharacterKind::routed_opponent:
        // While this motion is on, origin_of_aim measures from his left hand instead of the right.
        opponent_moves(*at, OpponentMotion::throws);
        at->phase |= new_motion;
        return ai_fire_double(at);
    case CharacterKind::seeking_opponent: return opponent_does(*at, OpponentState::idles, OpponentMotion::stands);
    default: opponent_fires(*at);
    }
}

void ai_step_turn(Ptr<Character> at) {
    const Character& opponent = *at;
    opponent.aim_pitch = opponent.aim_yaw = 0.0f;
    const bool other = opponent.opponent_action == OpponentMotion::turns_on_way;
    // Unlike ai_start_side_turn, this leaves the heading unwrapped; the next ai_turn_toward brings
    // it back into range.
    if (other) opponent.heading -= own_turns[2].value();
    else opponent.heading += own_turns[3].value();
    opponent_does(opponent, OpponentState::approaches, other ? OpponentMotion::steps : OpponentMotion::steps_too);
}

extern const std::span<const RoutineEntry> opponent_state_routines{
    routines<ai_move_step, ai_move_fire_step, ai_timed_fire, ai_defeat_finish, ai_hit_hold, ai_special_step,
             ai_count_step, ai_handler_continue, ai_handler_continue_too, ai_enter_idle, ai_defeat_wait, ai_attack_step,
             ai_after_hit, ai_special_or_next, ai_approach_or_attack, ai_fire_now, ai_weapon_lowered, ai_start_turn,
             ai_walk_step, ai_start_side_turn, ai_reposition, ai_leave_turn, ai_face_random, ai_idle_step,
             ai_fire_by_kind, ai_step_turn, ai_handler_none, ai_handler_none_too, ai_special_lasts, ai_steer_step,
             ai_home_reached_test, ai_position_reached_test, ai_find_way_round, ai_move_target_reached_test>};

} // namespace game

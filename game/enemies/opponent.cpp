/*
 * Sets up the featured opponent and runs his frames. While play goes on and the player lives,
 * ai_character_update hands him to ai_frame_step, which looks about, runs the routine of his
 * state, lets a reaction or the follow-up of an ended motion choose what comes next, and then
 * poses him. Choices travel as request bits in `phase`, which ai_apply_anim_request turns into
 * animations. His kind, health and counters lie in the shared opponent_mind and opponent_memory,
 * so ai_character_init has to fill these before the first frame.
 */
#include "game/enemies/opponent.hpp"

#include "game/characters/character_drawing.hpp"
#include "game/characters/figures_in_memory.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/skeleton.hpp"
#include "game/characters/strips.hpp"
#include "game/enemies/opponent_phases.hpp"
#include "game/enemies/opponent_senses.hpp"
#include "game/events/game_flags.hpp"
#include "game/game_state.hpp"
#include "game/math/random.hpp"
#include "game/player/creation.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/ambience.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/upward_calls.hpp"
#include "game/weapons/blasts.hpp"
#include "game/weapons/flame_stream.hpp"
#include "game/weapons/hand/attachments.hpp"
#include "game/weapons/hand/hand_weapons.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/place_sounds.hpp"
#include "game/world/placements.hpp"
#include "game/world/weapons.hpp"

#include <numbers>

namespace game {

s32 opponent_chance() { return s32(random_u32() % 10); }

// Motion and action are set together, so that the animation and its follow-up agree. No animation
// starts by this alone: it takes a request bit in `phase` too, as opponent_does sets it.
void opponent_moves(const Character& opponent, s32 motion) {
    opponent.opponent_motion = opponent.opponent_action = u8(motion);
}
void opponent_does(const Character& opponent, OpponentState::Number state, s32 motion) {
    opponent.state = s16(state);
    opponent_moves(opponent, motion);
    opponent.phase |= new_motion;
}
void opponent_rests_aim(const Character& opponent) {
    opponent.aim_pitch = opponent.aim_yaw = 0.0f;
    opponent.state_frames = 0u;
}

// The halves of the body can be asked for separately: new_upper_motion alone leaves
// requested_animation as it was, while new_motion sets both. The bits are cleared at the end, or
// the next call would request the animation again.
void ai_apply_anim_request(Ptr<Character> at) {
    const Character& opponent = *at;
    const s16 animation = opponent_animations[opponent_mind->kind][opponent.opponent_motion];
    const auto& requests = opponent.phase;
    if (requests & (new_motion | new_upper_motion)) opponent.requested_upper_animation = animation;
    if (requests & (new_motion | new_lower_motion)) opponent.requested_animation = animation;
    requests.clear(new_motion | new_upper_motion | new_lower_motion);
}

// The first route with the id wins. When none has it he keeps the route he had, and one whose
// route is Route::none never gets another here.
bool ai_select_route(Ptr<Character> opponent, s32 id) {
    if (opponent->route == Route::none) return false;
    for (u32 i = 0; i < stage_routes.count; ++i) {
        const Route& route = stage_routes[i];
        if (route.id != id) continue;
        opponent->route = u8(id);
        opponent->route_length = route.count.value();
        opponent->route_start = route.first.value();
        return true;
    }
    return false;
}

// --- how he begins ---------------------------------------------------------------------------------------------------

namespace {

void hum(const Character& opponent) {
    constexpr u16 channel = 6, humming = 60;
    const Point place = *opponent.position;
    sound_play(channel, humming, 100, position_to_sound_pan(place.x, place.z), sound_get_acoustics_reverb());
}

void begin_as_kind(const Character& opponent) {
    const OpponentMind& mind = *opponent_mind;
    const Ptr<ObjectSlot> slot = opponent.slot;
    const auto hold_second_weapon = [&](u8 weapon) {
        opponent.second_weapon = weapon;
        second_weapon_spawn(slot);
    };
    switch (opponent.kind) {
    case CharacterKind::first_opponent:
    case CharacterKind::cloaked_opponent: mind.phases = u16(OpponentMind::evades | OpponentMind::takes_time); break;
    case CharacterKind::humming_opponent:
        hum(opponent);
        sound_restart_hook = callback<ai_ambient_sound>;
        break;
    case CharacterKind::wandering_opponent:
        mind.phases = u16(OpponentMind::evades | OpponentMind::has_places);
        opponent_memory->has_chosen_place = 0;
        // Five or six attacks, as the remainder is 0 or 1.
        opponent_memory->attacks_from_place = s16(5 + random_u32() % 2);
        break;
    case CharacterKind::two_handed_opponent: hold_second_weapon(Weapon::second_gun); break;
    case CharacterKind::bombing_opponent:
        mind.phases = u16(OpponentMind::takes_time);
        // ai_character_init asks for ways_round afterwards, so this route stays only if the stage
        // has none with that id.
        ai_select_route(pointer_to(opponent), OpponentRoute::home);
        break;
    case CharacterKind::burning_opponent:
        flame_tank_spawn(slot);
        spawn_flame_stream(slot);
        break;
    case CharacterKind::routed_opponent:
        hold_second_weapon(Weapon::hand_gun);
        mind.phases = u16(OpponentMind::takes_time);
        break;
    case CharacterKind::last_opponent:
        mind.phases = u16(OpponentMind::sidesteps | OpponentMind::takes_time);
        // Replaces the idling that ai_character_init has just chosen; its new_motion request still
        // stands, so he begins with this motion.
        opponent.state = s16(OpponentState::walks);
        opponent_moves(opponent, OpponentMotion::steps_aside);
        break;
    }
}

} // namespace

void ai_character_init(Ptr<Character> at) {
    const Character& opponent = *at;
    const u8 kind = opponent.kind;
    const bool fires_from_hip = kind == CharacterKind::bombing_opponent || kind == CharacterKind::burning_opponent ||
                                kind == CharacterKind::last_opponent;
    opponent.opponent_flags = u8(fires_from_hip ? 0 : raises_weapon_first);
    opponent_rests_aim(opponent);
    opponent.shot_timer = opponent.hit_timer = 0;
    opponent.hit_count = 0;
    // A fixed number: the health that opponent_defeat tests and empties is mind.health, which
    // comes from the table of his kind.
    opponent.health = 100;
    *opponent.home = {0, 0, 0};

    const OpponentMind& mind = *opponent_mind;
    // 0 for first_opponent. It is the index of the tables by kind, so it has to be set before his
    // health or an animation is looked up.
    mind.kind = u8(kind - CharacterKind::first_opponent);
    mind.other_side = 0;
    mind.health = s16(opponent_kinds[mind.kind].health);
    mind.phases = 0;

    const OpponentMemory& memory = *opponent_memory;
    memory.straight_frames = memory.stuck_frames = memory.goes_round = memory.route_step = 0;
    memory.hits = memory.attacks = memory.pause = memory.line_of_fire = 0;
    memory.frames = 0u;
    memory.sway = 0.0f;
    // Set before begin_as_kind, since ai_ambient_sound finds his place through it once that is
    // hooked up.
    memory.record = at;
    memory.obeys_later_calls = s16(!game_flag_test(plain_ending_flag) && !game_flag_test(second_ending_flag));

    opponent.phase = u8(new_motion);
    opponent.state = s16(OpponentState::idles);
    opponent_moves(opponent, OpponentMotion::stands);
    begin_as_kind(opponent);
    ai_select_route(at, OpponentRoute::ways_round);
}

void ai_ambient_sound() { hum(*opponent_memory->record); }

// Only one who still has health staggers, so a second call changes nothing more. Assigning `phase`
// drops his other requests, a pending animation among them.
void opponent_defeat() {
    const OpponentMind& mind = *opponent_mind;
    if (mind.health > 0) {
        const Character& opponent = *opponent_memory->record;
        opponent.phase = u8(was_shot);
        opponent_moves(opponent, OpponentMotion::staggers);
    }
    mind.health = 0;
}

// --- his frame -------------------------------------------------------------------------------------------------------

void ai_character_update(Ptr<ObjectSlot> slot) {
    if (game_mode_bits.has(play_is_updated) && player_records[0]->health > 0) ai_frame_step(slot);
    else event_character_update(slot);
}

static s32 step_state(Ptr<Character> at) {
    // States count from 200, so 207 (idles) finds entry 7. A state outside 200 to 209 would read
    // beyond the table; it becomes idling, in the record too.
    s32 state = at->state - first_opponent_state;
    if (state < 0 || state >= opponent_state_count) { // as a scene may leave him
        at->state = s16(OpponentState::idles);
        state = OpponentState::idles - first_opponent_state;
    }
    return opponent_states[u32(state)](at, at);
}

void ai_frame_step(Ptr<ObjectSlot> slot) {
    const Ptr<Character> at = slot->record.as<Character>();
    const Character& opponent = *at;
    const OpponentMemory& memory = *opponent_memory;
    constexpr u32 frames_of_sway = 20;
    constexpr float widest_sway = float(0.3 * std::numbers::pi);
    // Starts at 0, becomes +0.94 (54 degrees) at frame 20, -0.94 at frame 40, and so on by turns.
    if (++memory.frames % frames_of_sway == 0) memory.sway = memory.sway > 0 ? -widest_sway : widest_sway;

    constexpr u8 changes_figure = 2;
    if (opponent.scene_flags.has(changes_figure)) {
        opponent.scene_flags.clear(changes_figure);
        frames_to_leave_out |= leave_out_after_tasks;
        character_setup_model_set(at);
    }
    ai_view_and_steer(at);
    ai_track_target(at);
    // When this answers true the frame is over: neither his state nor his pose is stepped, and
    // last_x and last_z keep their older values.
    if (ai_phase_step(at)) return;

    const s32 rest = step_state(at);
    if (rest == frame_ends) return;
    // The order of the tests matters: the follow-up of an ended motion must not overwrite what a
    // reaction has just chosen. skips_reactions passes over both but still reaches the pose below,
    // which frame_ends does not.
    if (rest != skips_reactions && !ai_run_reactions(at) && opponent.flags.has(Character::ended)) ai_run_sub_action(at);

    memory.last_x = opponent.position->x.value();
    memory.last_z = opponent.position->z.value();
    ai_post_update(at);
    // Dropped only after the damage and pose steps; a frame that returned early leaves it set.
    opponent.notices.clear(Character::in_line_of_fire);
    if (opponent.opponent_flags & goes_home) memory.blocked_looks = 0;
}

bool ai_run_reactions(Ptr<Character> at) {
    if (at->state == OpponentState::is_defeated) return false;
    // The first that answers true ends the search, so a player who is too near counts before a
    // hit.
    if (!ai_close_range_reaction(at) && !ai_hit_reaction(at) && !ai_reaction_none(at)) return false;
    ai_apply_anim_request(at);
    ai_reaction_finish(at);
    return true;
}
bool ai_reaction_none(Ptr<Character>) { return false; }
void ai_reaction_finish(Ptr<Character> opponent) {
    opponent->phase.clear(is_attacking);
    // Swaps comes_near for came_near and keeps the other flags: 0x0B becomes 0x0D.
    opponent->opponent_flags = u8((opponent->opponent_flags & ~(comes_near | came_near)) | came_near);
}

void ai_run_sub_action(Ptr<Character> opponent) {
    const u32 motion = opponent->opponent_action;
    if (motion < opponent_follow_ups.count) opponent_follow_ups[motion](opponent);
    // Done even when the motion has no entry in the table, so requests made earlier in the frame
    // still take effect.
    ai_apply_anim_request(opponent);
}

void ai_post_update(Ptr<Character> opponent) {
    area_damage_apply(opponent);
    character_pose_update(opponent);
    skeleton_pose_prepare(opponent);
    if (opponent->kind > CharacterKind::player) tex3d_slot_draw(opponent);
    place_footprint(*opponent);
}

// Blinks him by bit 1 of the timer while it runs: from 10 it goes to 9 and 8 (hidden), 7 and 6
// (shown), and so on to 1 (hidden). At 0 he is shown again and is_unhurt ends; a timer already at
// 0 is left alone, so this happens once.
void ai_hit_timer_step(Ptr<Character> at) {
    const Character& opponent = *at;
    const auto& timer = opponent.hit_timer;
    if (timer == 0) return;
    if (--timer != 0) {
        if (timer & 2) opponent.flags.clear(Character::hidden);
        else opponent.flags |= Character::hidden;
        return;
    }
    opponent.phase.clear(is_unhurt);
    opponent.flags.clear(Character::hidden | Character::out_of_view);
    // One who was defeated while the timer ran keeps the presence he has.
    if (opponent.state != OpponentState::is_defeated) opponent.presence = u16(Body::normal);
}

extern const std::span<const RoutineEntry> opponent_routines{
    routines<ai_character_update, ai_frame_step, ai_character_init, ai_apply_anim_request, ai_select_route,
             ai_run_reactions, ai_run_sub_action, ai_post_update, ai_hit_timer_step, ai_reaction_none,
             ai_reaction_finish, ai_ambient_sound, opponent_defeat>};

} // namespace game

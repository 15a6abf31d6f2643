/*
 * Carries out, frame after frame, what each figure in a scene has been told to do.
 * event_character_update picks the handler by `scene_action`, and a handler that takes several
 * frames keeps its state in `scene_flags` and `scene_values`. The values mean different things to
 * different actions: a place to one, a walk number and counters to another. Handlers that finish
 * set the action to none before they complete the event that the script waits for, since that may
 * begin the next action. Walking only turns the figure; the pose update moves it.
 */
#include "game/scenes/acting.hpp"

#include "game/characters/animation_tracks.hpp"
#include "game/characters/animations.hpp"
#include "game/characters/body_pose.hpp"
#include "game/characters/figures_in_memory.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/skeleton.hpp"
#include "game/characters/stances.hpp"
#include "game/characters/strips.hpp"
#include "game/effects/carried_models.hpp"
#include "game/enemies/enemy_update.hpp"
#include "game/math/bearings.hpp"
#include "game/player/creation.hpp"
#include "game/player/gait.hpp"
#include "game/scenes/sequences.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/upward_calls.hpp"
#include "game/world/areas.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"

#include <algorithm>

namespace game {
namespace {

void take_pose(const Character& actor) {
    character_pose_update(pointer_to(actor));
    skeleton_pose_prepare(pointer_to(actor));
}

// `is_busy` has to be clear afterwards, because be_placed and walk take a clear bit for their
// first frame.
void end_action(const Character& actor) {
    actor.scene_action = u8(SceneAction::none);
    actor.scene_flags.clear(is_busy);
}

void dress(const Character& actor) {
    frames_to_leave_out |= leave_out_after_tasks;
    character_setup_model_set(pointer_to(actor));
}

} // namespace

// --- places ----------------------------------------------------------------------------------------------------------

void remember_place(const Character& actor, u8 kind) {
    // The order is a contract: change_figure reads the kind from value 0, and be_placed reads x,
    // y, z and the heading from 1 to 4.
    const std::array<float, 5> values{float(kind), actor.position->x, actor.position->y, actor.position->z,
                                      actor.heading};
    for (s32 i = 0; i < 5; ++i) actor.scene_values[i] = values[u32(i)];
}

void stand_at_place(const Character& actor) {
    place_footprint(actor);
    actor.flags.clear(Character::blends_from_pose); // or he would keep his old pose, and slide on from his old place
    // Requested before the pose is taken, so that the pose already comes from the standing
    // animation.
    request_animation(actor, stands_in_scene);
    take_pose(actor);
    notice_ground(actor);
}

namespace {

// Brings the figure back to a plain standing state, whatever it did before, and hands over to
// be_placed for the next frame.
void begin_anew(const Character& actor) {
    *actor.size = {5, 178, 5};
    character_clear_state_flags(pointer_to(actor));
    actor.flags |= Character::blends_from_pose;
    actor.flags.clear(Character::lamp_on | Character::fires | Character::out_of_view | Character::wants_to_aim |
                      Character::hidden);
    actor.intents.clear(Character::may_use_lamp);
    actor.aim_pitch = actor.aim_yaw = actor.angles->x = 0.0f;
    actor.state = s16(PlayerState::stands);
    actor.phase = u8(MovePhase::starts);
    actor.hit_timer = 0;
    actor.hit_count = 0;
    actor.presence = Body::normal;
    actor.scene_action = u8(SceneAction::is_placed);
    dress(actor);
    // Cleared so that be_placed starts with its first half.
    actor.scene_flags.clear(is_busy);
    actor.scene_flags |= is_in_scene;
    // Remembers his present place and kind, so being placed leaves him where he is and
    // change_figure has nothing to do.
    remember_place(actor, actor.kind);
}

void change_figure(const Character& actor) {
    const u8 kind = to_u8(actor.scene_values[0].value());
    // The player keeps his figure whatever kind is remembered.
    if (kind == actor.kind || actor.scene_id == scene_id_of_player) return;
    // Released while `kind` is still the old one; dressing and loading below go by the new one.
    tex3d_slot_release(pointer_to(actor));
    actor.kind = kind;
    dress(actor);
    if (actor.strip_slot == -1 && kind >= CharacterKind::player) tex3d_slot_load(pointer_to(actor));
}

/// He comes there in one frame, and stands in the next.
void be_placed(const Character& actor) {
    // The first call moves him and sets `is_busy`; the second finds it set and reports that he is
    // there.
    if (!actor.scene_flags.has(is_busy)) {
        change_figure(actor);
        const auto& to = actor.scene_values;
        *actor.position = {to[1], to[2], to[3]};
        actor.heading = to[4].value();
        // Adds one turn at most, so a remembered heading should not lie more than a turn below 0.
        if (actor.heading < 0) actor.heading += acting_constants->whole_turn;
        actor.scene_flags |= is_busy;
        return stand_at_place(actor);
    }
    end_action(actor);
    actor.aim_pitch = actor.aim_yaw = 0.0f;
    // stand_at_place switched blending off for the jump; from here on, the next animation may
    // blend from the standing pose again.
    actor.flags |= Character::blends_from_pose;
    const u8 id = actor.scene_id;
    if (id & stays_after_scene) event_wait_complete(EventWait::enemies_came, id);
    event_wait_complete(EventWait::character_placed, id);
    // One figure that has been placed is enough to let the sequence begin. The flag is cleared so
    // that later ones don't report it again.
    if (!scene_awaits_figure) return;
    event_wait_complete(EventWait::sequence_step, SequenceControl::begins);
    scene_awaits_figure = false;
}

// --- motions ---------------------------------------------------------------------------------------------------------

void make_motion(const Character& actor) {
    // While the animation runs, this is all that happens; the rest is done once, in the frame
    // after its end was flagged.
    if (!actor.flags.has(Character::ended | Character::upper_ended)) return take_pose(actor);
    actor.scene_action = u8(SceneAction::none);
    // This flips the bit, so whoever starts a motion has to set `is_busy`; were it clear, it would
    // come out set.
    actor.scene_flags ^= is_busy;
    const ActingConstants& angles = *acting_constants;
    // The heading takes over a turn to the positive side only now. From 0.5 with a turn of 0.5 it
    // becomes 1.0, and sway takes the turn off again for the pose.
    if (actor.scene_turn > 0) actor.heading += actor.scene_turn;
    if (angles.least_heading > actor.heading) actor.heading += angles.added;
    if (actor.heading > angles.greatest_heading) actor.heading -= angles.taken_off;
    if (actor.scene_turn < 0) actor.flags |= Character::blends_from_pose;
    else actor.flags.clear(Character::blends_from_pose);
    event_wait_complete(EventWait::character_moved, actor.scene_id);
}

void sway(const Character& actor) {
    const ActingConstants& constants = *acting_constants;
    const float pitch = actor.aim_pitch, rate = actor.breath_rate;
    // A divisor of 0 means no sway in this frame. Beyond either limit of the pitch, only one sign
    // of the rate counts: with positive divisors, a pitch of -0.1 changes only while the rate is
    // below 0, and then rises back towards 0.
    double divisor = constants.sway;
    if (pitch < 0) divisor = rate < 0 ? constants.sway_when_up.value() : 0;
    else if (pitch > constants.slightly_down) divisor = rate > 0 ? constants.sway_when_down.value() : 0;
    if (divisor != 0) {
        actor.aim_pitch = float(pitch - rate / divisor);
        actor.aim_yaw += rate / constants.sway_aside;
    }
    const Ptr<Character> at = pointer_to(actor);
    const float heading = actor.heading;
    // The pose is computed with the heading from before the motion's turn: 1.0 with a turn of 0.5
    // is posed at 0.5. The real heading is put back below, so nothing adds up over the frames.
    actor.heading = heading - actor.scene_turn;
    skeleton_anim_step_lower(at);
    skeleton_anim_step_upper(at);
    character_pose_compute(at);
    skeleton_pose_prepare(at);
    actor.heading = heading;
}

// --- leaving ---------------------------------------------------------------------------------------------------------

void blink(const Character& actor) {
    constexpr float frames = 30;
    actor.scene_values[0] += 1;
    actor.flags ^= Character::hidden;
    // Calls 1 to 30 return here and the 31st goes on to leaving. After 31 flips, a figure that was
    // visible at first is hidden. The count has to start at 0.
    if (actor.scene_values[0] <= frames) return;
    actor.scene_action = u8(SceneAction::leaves);
    actor.scene_flags = 0;
}

/// What belongs to him sees in one frame that he leaves, and is gone in the next.
void leave(const Character& actor) {
    // The flag tells the first call from the second.
    if (!actor.flags.has(Character::leaves)) {
        actor.flags |= Character::leaves;
        actor.health = 0;
        return;
    }
    const u8 id = actor.scene_id;
    event_wait_drop_moves(id, true); // or who has the id next would seem to do what he had still to do
    event_wait_complete(EventWait::character_gone, id);
    actor.scene_action = u8(SceneAction::none);
    tex3d_slot_release(pointer_to(actor));
    object_free(actor.slot);
}

// --- ways ------------------------------------------------------------------------------------------------------------

const StepPair& steps_of(const Character& actor) {
    const s32 walk = to_s32(actor.scene_values[1].value());
    // Numbers outside the table, such as -1 or 11, get the first pair.
    return *scene_walks[walk >= 0 && walk < s32(scene_walks.count) ? u32(walk) : 0];
}
s16 next_step(const Character& actor) {
    const bool other_foot = actor.flags.has(Character::other_foot);
    if (!actor.flags.has(Character::on_stairs))
        return other_foot ? steps_of(actor).left_first : steps_of(actor).right_first;
    // Stairs have steps of their own, so the script's walk number doesn't count there: pairs 3 and
    // 4 with a one-handed weapon, 7 and 8 otherwise, one for each foot.
    const u32 pair = weapon_class_of(actor) == Weapon::one_hand ? 3 : 7;
    return walk_pairs[other_foot ? pair : pair + 1].right_first;
}

void walk(const Character& actor) {
    if (!actor.scene_flags.has(is_busy)) {
        actor.scene_flags |= is_busy;
        // Value 0 will hold the share of the curve per frame and value 2 the frames without
        // progress. Value 1 is the walk number and must stay.
        actor.scene_values[0] = actor.scene_values[2] = 0.0f;
        request_animation(actor, steps_of(actor).right_first);
        actor.flags |= Character::other_foot;
    } else if (actor.curve < PathPiece::none) {
        event_character_path_walk(pointer_to(actor));
    } else {
        end_action(actor);
        // Or sway would take an old motion's turn off the heading that the way ended with.
        actor.scene_turn = 0.0f;
        event_wait_complete(EventWait::path_walked, actor.scene_id); // begins what he has still to do
    }
}

} // namespace

void event_character_path_walk(Ptr<Character> at) {
    const Character& actor = *at;
    const PathConstants& constants = *path_constants;
    // Those who step fast are caught from farther away. A step is never taken for shorter than a frame.
    const float step = std::max(actor.upper_last_frame - 4.0f, 1.0f);

    const auto point = [&](float share) {
        const auto along = [share](const auto& values) {
            return anim_curve_eval(share, values[0], values[1], values[2]);
        };
        return Point{along(actor.curve_xs), 0, along(actor.curve_zs)};
    };
    const auto face = [&](Point place) {
        const float x = place.x - actor.position->x, z = place.z - actor.position->z;
        // A place right under him gives no direction, so he keeps his heading. Heading 0 looks
        // along z.
        if (x != 0 || z != 0) actor.heading = atan2_f32(x, z);
    };
    const auto is_near = [&](Point place, double reach) {
        // With a reach of 100, a step of 20 frames is near enough below 5 units, and one of 10
        // frames below 10.
        return reach / step > plan_distance(*actor.position, place);
    };
    const Point end{actor.curve_xs[2], 0, actor.curve_zs[2]};
    const Reference<float> share_step = actor.scene_values[0];

    switch (actor.curve) {
    case PathPiece::to_curve: {
        const Point start = point(0);
        face(start);
        if (!is_near(start, constants.reach_of_curve)) break;
        actor.curve = s16(PathPiece::on_curve);
        // The length is estimated from four straight pieces between the shares 0, 0.25, 0.5, 0.75
        // and 1.
        float length = 0;
        for (s32 quarter = 0; quarter < 4; ++quarter)
            length += plan_distance(point(float(quarter) / 4), point(float(quarter + 1) / 4));
        // Turns a distance per frame into a share of the curve: 5 units per frame on a length of
        // 100 give 0.05, or 20 frames for the whole. A curve without length gets 1.0, which avoids
        // dividing by 0.
        share_step = length > 0 ? float(constants.reach_of_curve / length / step) : 1.0f;
        actor.curve_share = 0.0f;
        break;
    }
    case PathPiece::on_curve:
        if (constants.end_of_curve > actor.curve_share) {
            // Taken before the share grows, so the first frame on the curve faces its start.
            const Point next = point(actor.curve_share);
            actor.curve_share += share_step.value();
            face(next);
        } else {
            actor.curve_share = 0.0f;
            actor.curve = s16(PathPiece::to_end);
            face(end);
        }
        break;
    case PathPiece::to_end:
        if (is_near(end, constants.reach_of_end)) actor.curve = s16(PathPiece::none);
        else face(end);
        break;
    }

    if (actor.flags.has(Character::ended)) {
        // Done before the pose is taken, so that the next step begins in the same frame. The
        // flipped flag makes left and right alternate.
        request_animation(actor, next_step(actor));
        actor.flags ^= Character::other_foot;
    }
    const Point before = *actor.position;
    take_pose(actor);

    // Whom something keeps from going on has arrived.
    constexpr float long_enough = 60;
    const Reference<float> frames_stuck = actor.scene_values[2];
    // Only frames in a row count: moving a whole unit sets it back to 0. The 60th without that
    // ends the way, and walk reports the arrival in the next frame.
    frames_stuck = plan_distance(before, *actor.position) < 1 ? frames_stuck + 1 : 0.0f;
    if (frames_stuck >= long_enough) actor.curve = s16(PathPiece::none);
}

// --- each frame ------------------------------------------------------------------------------------------------------

/// Enemies who have no figure for scenes go when one begins.
static bool goes_for_scene(const Character& actor) {
    // The player and the kinds from `player` upwards stay, as do figures whose id lacks the bit.
    // For the others, the first frame flags the leaving and the second removes them; both return
    // true, so no action runs.
    if (actor.kind >= CharacterKind::player || !(actor.scene_id & stays_after_scene)) return false;
    if (actor.flags.has(Character::leaves)) {
        character_despawn(pointer_to(actor));
    } else {
        actor.flags |= Character::leaves;
        actor.scene_action = u8(SceneAction::none);
    }
    return true;
}

static void carry_burden(const Character& actor) {
    // Clearing the bit here lets a later scene with burdens attach the model again; while it is
    // set, no second one is attached.
    if (!scene_has_burdens) return actor.scene_flags.clear(carries_burden);
    if (actor.scene_flags.has(carries_burden)) return;
    actor.scene_flags |= carries_burden;
    spawn_attached_model(actor.slot);
}

static void act(const Character& actor) {
    switch (actor.scene_action) {
    case SceneAction::none:
        // Only idle figures are posed here; without that flag nothing happens to the figure in
        // this action.
        if (actor.flags.has(Character::idle)) sway(actor);
        return;
    case SceneAction::is_placed: return be_placed(actor);
    case SceneAction::makes_motion: return make_motion(actor);
    case SceneAction::leaves: return leave(actor);
    case SceneAction::begins_anew: return begin_anew(actor);
    case SceneAction::walks: return walk(actor);
    case SceneAction::blinks: return blink(actor);
    case SceneAction::moves_on: return take_pose(actor);
    // Ends the action without completing any event. The end flags are set by hand, as if the
    // animation had run out.
    case SceneAction::halts:
        end_action(actor);
        actor.flags |= Character::ended | Character::upper_ended;
        return;
    }
}

void event_character_update(Ptr<ObjectSlot> slot) {
    const Ptr<Character> at = slot->record.as<Character>();
    if (at->scene_id == scene_id_of_player) {
        area_flags_update(at);
        // Set in each frame for the player; the others get it in begin_anew.
        at->scene_flags |= is_in_scene;
    } else if (goes_for_scene(*at)) {
        return;
    }
    carry_burden(*at);
    act(*at);
    if (at->kind >= CharacterKind::player) tex3d_slot_draw(at);
}

void event_character_pose_step(Ptr<ObjectSlot> slot) {
    const Ptr<Character> at = slot->record.as<Character>();
    // Clears the wait without completing the sequence step, unlike be_placed.
    if (scene_awaits_figure) {
        request_animation(*at, stands_in_scene);
        scene_awaits_figure = false;
    }
    take_pose(*at);
    if (at->kind >= CharacterKind::player) tex3d_slot_draw(at);
}

extern const std::span<const RoutineEntry> acting_routines{
    routines<event_character_update, event_character_pose_step, event_character_path_walk>};

} // namespace game

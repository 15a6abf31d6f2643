/*
 * Creates enemies, runs them frame by frame and takes them out of play. Spawning clears the reused
 * record, restores the saved enemy into it, and then adds model, pose, body, update routine and
 * attachments. In play, a frame first relates him to camera and player, then decides whether he
 * leaves, takes his pose, and deals with damage or else runs his state and his senses. Several
 * steps use what earlier ones have stored, such as view_distances and countdown, so their order
 * matters. Despawning settles what is remembered of him before the slot is freed.
 */
#include "game/enemies/enemy_update.hpp"

#include "game/camera/camera.hpp"
#include "game/characters/character_drawing.hpp"
#include "game/characters/figures_in_memory.hpp"
#include "game/characters/model_data.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/shadows.hpp"
#include "game/characters/skeleton.hpp"
#include "game/characters/strips.hpp"
#include "game/effects/cloth.hpp"
#include "game/effects/lamps.hpp"
#include "game/enemies/enemy_animations.hpp"
#include "game/enemies/enemy_duties.hpp"
#include "game/enemies/enemy_fighting.hpp"
#include "game/enemies/enemy_hits.hpp"
#include "game/enemies/enemy_keeper.hpp"
#include "game/enemies/enemy_senses.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/enemies/opponent.hpp"
#include "game/enemies/saved_enemies.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"
#include "game/math/trigonometry.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/player/creation.hpp"
#include "game/player/player_update.hpp"
#include "game/scenes/sequences.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/system/keyed_list.hpp"
#include "game/upward_calls.hpp"
#include "game/weapons/aim_line.hpp"
#include "game/weapons/blasts.hpp"
#include "game/weapons/hand/hand_weapons.hpp"
#include "game/weapons/trails.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/placements.hpp"
#include "game/world/zones.hpp"

namespace game {
namespace {

/// The record may have been somebody else's.
void forget_predecessor(const Character& enemy) {
    enemy.flags = u32(Character::was_put_elsewhere);
    enemy.notices = enemy.intents = 0u;
    // Written directly, because character_set_action_state would judge by the health and the
    // orders that the former owner left in the record.
    enemy.state = enemy.old_state = s16(EnemyState::stands);
    enemy.phase = 0;
    enemy.search_timer = 0;
    enemy.aim_pitch = enemy.aim_yaw = enemy.aim_pitch_return = enemy.aim_yaw_return = 0.0f;
    // A countdown of 0 means that none is running; `leaves` starts one from there.
    enemy.hit_timer = enemy.hold_timer = enemy.crouch_timer = enemy.countdown = 0;
    enemy.shot_timer = enemy.burst_count = enemy.burst_shots = enemy.turn_frames = 0;
    enemy.damage = enemy.runs = enemy.wall_count = 0;
    enemy.watched = null;
}

} // namespace

void stand_in_box(const Character& enemy, Point size) {
    for (const Vector* vector : {&*enemy.body->middle, &*enemy.motion, &*enemy.centre}) *vector = {0, 0, 0};
    *enemy.size = size;
    footprint_shape(*enemy.body);
    place_footprint(enemy);
}

bool spawn_ai_character(s16 saved) {
    const Ptr<ObjectSlot> slot = object_alloc(0, 4, 2);
    // Nothing has been changed yet when there is no free slot, so the caller may simply go without
    // him.
    if (!slot) return false;
    slot->role = u8(enemy_role);
    slot->enable_bits |= mode_event | event_is_updated;
    const Ptr<Character> at = slot->record.as<Character>();
    const Character& enemy = *at;
    // Has to come before enemy_restore, or it would wipe out the flags, notices and state that may
    // be restored.
    forget_predecessor(enemy);
    enemy.slot = slot;
    enemy.number = s16(enemy.index);
    enemy.scene_flags = 0;
    if (game_mode_bits.has(event_is_updated)) {
        frames_to_leave_out |= leave_out_after_tasks;
        enemy.scene_action = 1;
        // 3 contains the bit 2, so unless that is cleared meanwhile, ai_character_frame sets up
        // his model once more when play goes on.
        enemy.scene_flags = 3;
    }
    // Nothing above fills in role, kind, traits or weapon, which the steps from here on read.
    enemy_restore(at, saved);
    character_setup_model_set(at);
    request_animation(enemy, character_stance_animation_id(at));
    character_pose_init(at);

    // About 70 degrees to each side, so 140 in all.
    enemy.half_view_angle = 1.2217305f;
    // The last of the five bounds, where the range that is out of reach begins.
    enemy.fighting_range = float(range_bounds[range_bounds.count - 1]);
    enemy.presence = u16(Body::normal);
    stand_in_box(enemy, {40, 178, 40});
    slot->draw = callback<character_draw>;
    if (enemy.role == Character::opponent) {
        slot->update = callback<ai_character_update>;
        *enemy.home = Point(*enemy.size);
        opponent_present = 1;
        opponent = at;
        opponent_life_shown = 1;
        ai_character_init(at);
        hud_show_opponent_life();
    } else {
        slot->update = callback<ai_character_update_callback>;
        ai_sight_init(at);
    }
    spawn_character_attachments(slot);
    if (enemy.kind == CharacterKind::cloaked_opponent && player_of_enemies().kind != CharacterKind::cloaked_opponent)
        cloth_flap_spawn(slot);
    // Characters of other kinds have no such slot loaded; take_pose makes the same test before it
    // draws one.
    if (enemy.kind > CharacterKind::player) tex3d_slot_load(at);
    // Set last, so that he isn't marked drawable before his model, pose and attachments are there.
    slot->drawable = 1;
    return true;
}

void spawn_character_attachments(Ptr<ObjectSlot> slot) {
    const Ptr<Character> enemy = slot->record.as<Character>();
    hand_weapon_spawn(slot);
    character_fill_weapon(enemy);
    footprint_model_spawn(slot);
    if (enemy->traits & CharacterPlacement::wants_to_aim) {
        spawn_aim_line(slot);
        spawn_aiming_trail(slot);
    }
    // Whoever has no lamp is finished here. An attachment meant for others too must be spawned
    // above this line.
    if (!(enemy->traits & CharacterPlacement::carries_lamp)) return;
    spawn_aim_line(slot);
    spawn_lamp_trail(slot);
    lamp_beam_spawn(slot);
    lamp_glow_spawn(slot);
    lamp_spot_spawn(slot);
    enemy->flags |= Character::lamp_on;
}

void character_fill_weapon(Ptr<Character> enemy) {
    constexpr u8 rounds[]{8, 30, 8, 8, 20, 17};
    // Weapon 1 gets 30 rounds and weapon 5 gets 17; from 6 on there is no entry, and the result is
    // 0 instead of a read past the table.
    enemy->hand_gun_rounds = enemy->weapon < std::size(rounds) ? rounds[enemy->weapon] : u8(0);
}

void character_despawn(Ptr<Character> at) {
    const Character& enemy = *at;
    constexpr u8 survives = 0x08, never_returns = 0x10, is_called_again = 0x20; // traits
    const auto& traits = enemy.traits;
    // Precedes the store below, which is to find the final health. During an event the trait 0x08
    // keeps him alive, but 0x10 outweighs it: with 0x18 his health becomes 0.
    if ((game_mode_bits.has(event_is_updated) && !(traits & survives)) || traits & never_returns) enemy.health = 0;
    event_wait_drop_moves(enemy.event_id, true);

    constexpr u32 left_area_behind = 0x20000000; // of the notices
    // `leaves` sets this notice for whoever is too far behind, which tells him from one who fell.
    const bool fell_in_play = game_mode_bits.has(play_is_updated) && !enemy.notices.has(left_area_behind);
    // Somebody who fell in play and can be called again isn't stored. If he has a route, his call
    // class is put on the list; without one, nothing is noted here.
    if (!(fell_in_play && traits & is_called_again)) enemy_store(at, enemy.saved_index);
    else if (enemy.orders->route != Route::none)
        keyed_list_add(called_enemies, 0, character_placement_of(at)->call_class, 0);
    tex3d_slot_release(at);
    object_free(enemy.slot);
    event_wait_complete(EventWait::character_gone, enemy.event_id);
}

Ptr<CharacterPlacement> character_placement_of(Ptr<Character> enemy) {
    return character_placements + s32(stage_progress->characters[enemy->saved_index].placement);
}
u8 style_of_weapon(s32 weapon) { return enemy_styles[u32(weapon)]; }
void enemy_debug_text(VariableArguments) {}

// --- how he and the player see each other ----------------------------------------------------------------------------

void find_in_view(const Character& enemy, float reach, const ViewScale& view) {
    const Camera& camera = *cameras[0];
    const Point foot = *enemy.position;
    // Overwrites the current matrix without saving it, so a caller can't count on its own being
    // there afterwards.
    copy(current_matrix, camera.matrix);
    // Measured before the camera's pitch is applied, so that looking up or down doesn't alter the
    // bearing.
    const Point from_camera = matrix_local_point(foot);
    enemy.view_distances[0] = distance_between(foot, *camera.position);
    enemy.view_bearings[0] = atan2_f32(from_camera.x, from_camera.z);

    const float angle = float(view.half_angle * player_view_angle);
    // Half the height divided by the tangent of the angle. At 45 degrees the factor is 1, so a hip
    // 100 aside and 200 ahead lands half of half_height from the middle.
    const float scale = float(view.half_height * cos_f32(angle) / sin_f32(angle));
    matrix_rotate_x(camera.pitch);
    const Point hip = matrix_local_point(*enemy.hip);
    // At depth 0 the division has no result; the screen position of an earlier frame stays.
    if (hip.z != 0) {
        enemy.aim_screen_x = -(hip.x * scale / hip.z);
        enemy.aim_screen_y = -(hip.y * scale / hip.z);
    }

    if (object_in_view_test(enemy.position, reach)) enemy.flags.clear(Character::out_of_view);
    else enemy.flags |= Character::out_of_view;
}

void find_player(const Character& enemy) {
    constexpr s32 look = 5; // of the pose points
    // In his frame of play this runs before take_pose, so head and look point belong to the pose
    // he took earlier.
    const Point head = enemy.joints[Bone::head], seen = enemy.pose_points[look];
    const float heading = atan2_f32(seen.x - head.x, seen.z - head.z);
    enemy.view_heading = enemy_update_constants->view_bounds->within(heading - enemy.heading);
    matrix_start();
    matrix_move(head);
    matrix_rotate_y(heading);
    // In the frame of his head, 0 is straight ahead and positive is to his left: a player at x
    // 100, z 100 has a bearing of about 0.785.
    const Point player = matrix_local_point(*player_of_enemies().position);
    enemy.player_bearing = atan2_f32(player.x, player.z);
}

// --- his frame -------------------------------------------------------------------------------------------------------

void ai_character_update_callback(Ptr<ObjectSlot> slot) {
    // Just one of the two runs in a frame. While play stands still, his senses and ordinary states
    // rest and the event moves him.
    if (game_mode_bits.has(play_is_updated)) ai_character_frame(slot);
    else event_character_update(slot);
}

namespace {

constexpr u32 falls_at_once = 0x00800000, left_behind = 0x20000000; // of the notices

/// True when he leaves play in this frame.
bool leaves(const Character& enemy) {
    if (player_leaves_map) return true;
    const auto& countdown = enemy.countdown;
    if (countdown == 0) {
        // He gets three more frames: the countdown goes from 3 to 2, 1 and 0 in the next calls,
        // and only at 0 is his area compared. If it is a current one again by then, he stays.
        if (enemy.area == left_area) countdown = 3;
        return false;
    }
    const CurrentAreas& areas = current_areas[0];
    if (--countdown != 0 || enemy.area == areas.first || enemy.area == areas.second) return false;
    if (enemy.health <= 0) return false; // or nobody would hear of his death, and what he carries would be lost
    enemy.notices |= left_behind;
    return true;
}

/// Opponents don't: they wear the same models near and far.
void choose_detail(const Character& enemy) {
    const EnemyUpdateConstants& constants = *enemy_update_constants;
    const float distance = enemy.view_distances[0];
    // Needs the distance from find_in_view. An event camera settles on 2 whatever the distance,
    // and a distance exactly on either bound gives 2 as well.
    character_show_detail(enemy, event_camera_on             ? 2
                                 : distance < constants.near ? 1
                                 : distance > constants.far  ? 3
                                                             : 2);
}

void look_at_player(const Character& enemy) {
    // look_about comes later in the frame, so this goes by what he saw before. The old focus
    // remains in the record, but without the flag.
    if (!enemy.notices.has(Character::sees_player)) return enemy.flags.clear(Character::aims_at_focus);
    enemy.flags |= Character::aims_at_focus;
    const Point head = player_of_enemies().joints[Bone::head];
    *enemy.focus = {head.x, float(head.y - enemy_update_constants->below_head), head.z};
}

/// Whoever stands about where nobody sees him needs no new pose.
bool keeps_pose(const Character& enemy) {
    constexpr u16 is_watched = 0x10; // of the options
    // All of these must hold at once; a single failing one gives him a new pose. The animation is
    // tested too, as he may be in this phase with another one requested.
    return enemy.state == EnemyState::looks_about && enemy.phase == LookPhase::looks &&
           !enemy.notices.has(Character::seen_by_any_view) && !enemy.orders->options.has(is_watched) &&
           player_of_enemies().state != PlayerState::mans_gun &&
           motions::stands_at_ease.has(enemy.requested_upper_animation);
}

void take_pose(const Character& enemy) {
    const Ptr<Character> at = pointer_to(enemy);
    // Only the pose itself is left out. Skeleton, footprint and height are still brought up to
    // date.
    if (!keeps_pose(enemy)) character_pose_update(at);
    skeleton_pose_prepare(at);
    if (enemy.kind > CharacterKind::player) tex3d_slot_draw(at);
    place_footprint(enemy);
    // The box follows the head, so it shrinks when he crouches: a head 120 above his foot gives
    // 120 plus above_head.
    enemy.size->y = float(enemy_update_constants->above_head + enemy.joints[Bone::head].y - enemy.position->y);

    const Zone& zone = stage_zones[u32(enemy.zone)];
    // Entered anew in each frame that he stands in the door's zone, under the number of the door.
    if (zone.flags.has(Zone::door)) keyed_list_add(for_doors, zone.thing, stands_there, enemy.slot.value().address);
}

void count_down(const Character& enemy) {
    if (enemy.presence == Body::hit) {
        // The bit 2 of the counter changes every two frames, so he is hidden for two and shown for
        // two. When the timer is found at 0, he is shown again.
        if (enemy.hit_timer != 0 && frame_counter & 2) enemy.flags |= Character::hidden;
        else enemy.flags.clear(Character::hidden);
        if (enemy.hit_timer != 0) --enemy.hit_timer;
    }
    if (enemy.hold_timer != 0) --enemy.hold_timer;
    if (enemy.crouch_timer != 0) --enemy.crouch_timer;
}

void look_about(const Character& enemy) {
    const Ptr<Character> at = pointer_to(enemy);
    // With the player dead there is nobody to look for. This repeats in each frame, and the setter
    // keeps the phase of one who stands already.
    if (player_of_enemies().health < 1) {
        enemy.notices.clear(Character::sees_player);
        return enter(enemy, EnemyState::stands);
    }
    // Called ahead of the tests that may return, since distance and noises have to be followed
    // even in states that don't look out.
    const bool in_reach = ai_perceive_player(at);
    // Whom the player has left far behind would else aim at nothing for good: his search goes on.
    const bool searches = !event_camera_on && (enemy.notices.has(Character::loses_sight) || enemy.search_timer != 0);
    if (!in_reach && !searches) return;
    if (!(enemy_states[u32(enemy.state)].flags & EnemyStateRules::looks_out)) return;
    constexpr u32 turns = 7; // of whom one looks in each frame
    // An enemy with index 9 has remainder 2, and looks when the frame counter is 2, 9 or 16. A
    // changed range doesn't wait for its turn.
    if (!enemy.notices.has(Character::range_changed) && enemy.index % turns != frame_counter % turns) return;
    // Out of reach he can't see the player, but the reaction still runs, so that a search comes to
    // its end.
    if (in_reach) ai_sight_test(at);
    ai_react_to_sighting(at);
}

} // namespace

void ai_character_frame(Ptr<ObjectSlot> slot) {
    const Ptr<Character> at = slot->record.as<Character>();
    const Character& enemy = *at;
    if (enemies_fall || enemy.notices.has(falls_at_once)) {
        constexpr u8 survives = 0x08;
        enemy.notices.clear(falls_at_once);
        if (!(enemy.traits & survives)) enemy.health = 0;
        // His health may be 0 by now, and the setter refuses the dead any state without
        // for_the_dead; this one depends on that rule in the table.
        return enter(enemy, EnemyState::goes);
    }
    constexpr u8 changes_figure = 2;
    if (enemy.scene_flags.has(changes_figure)) {
        enemy.scene_flags.clear(changes_figure);
        frames_to_leave_out |= leave_out_after_tasks;
        character_setup_model_set(at);
    }
    constexpr float reach = 35;
    find_in_view(enemy, reach, *enemy_update_constants->view);
    // Comes after find_in_view, which clears the flag for whoever is within the picture, even if
    // he is in another area.
    if (enemy.area != player_of_enemies().area && enemy.area != current_areas[0].second)
        enemy.flags |= Character::out_of_view;
    choose_detail(enemy);
    find_player(enemy);
    if (leaves(enemy)) return enter(enemy, EnemyState::goes);

    look_at_player(enemy);
    area_damage_apply(at);
    take_pose(enemy);
    // A hit takes the place of the rest of the frame: timers, state routine and senses wait for
    // the next one. The damage is set to 0 once it has been dealt, or it would be dealt again.
    if (enemy.health > 0 && enemy.damage != 0) {
        ai_character_take_hit(at, enemy.damage);
        enemy.damage = 0;
        ai_wake_up(at);
        event_trigger(EventTrigger::enemy_hit, enemy.event_id);
        return;
    }
    count_down(enemy);
    enemy_state_step(at);
    // The state routine may have taken him out of play or killed him, so both are tested again
    // before he looks about.
    if (enemy.slot && enemy.health > 0) look_about(enemy);
    // Cleared at the end, so that the state routine of this frame can still read it.
    enemy.notices.clear(Character::in_line_of_fire);
}

extern const std::span<const RoutineEntry> enemy_update_routines{
    routines<spawn_ai_character, spawn_character_attachments, character_fill_weapon, ai_character_update_callback,
             ai_character_frame, character_despawn, character_placement_of, style_of_weapon, enemy_debug_text>};

} // namespace game

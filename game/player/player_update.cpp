/*
 * Takes a player through each frame, and through his death and his return to a match.
 * player_character_update chooses between events and play; in play, player_frame_update finds how
 * the cameras see him, settles whether he is dead, reads the stick and runs the handler of his
 * state. Only then are heading, pose and box brought into line, because they depend on what the
 * state has done. After a death, `dead_frames` counts up to his return, which borrows the timer of
 * a hit to protect him for a while.
 */
#include "game/player/player_update.hpp"

#include "game/camera/camera.hpp"
#include "game/characters/figures_in_memory.hpp"
#include "game/characters/motions.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/skeleton.hpp"
#include "game/characters/strips.hpp"
#include "game/front_end/front_end.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/math/trigonometry.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/player/action_button.hpp"
#include "game/player/control.hpp"
#include "game/player/creation.hpp"
#include "game/player/gait.hpp"
#include "game/player/states.hpp"
#include "game/player/stick.hpp"
#include "game/player/targets.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/stage/stages.hpp"
#include "game/system/keyed_list.hpp"
#include "game/two_d/fade.hpp"
#include "game/upward_calls.hpp"
#include "game/versus/match_settings.hpp"
#include "game/weapons/blasts.hpp"
#include "game/world/areas.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/zones.hpp"

#include <algorithm>
#include <limits>

namespace game {

void player_character_update(Ptr<ObjectSlot> slot) {
    // Zero means that no demo runs out. If `demo_fades` were 100, the picture would start to fade
    // at 100, and the stage would be left 21 calls later, when 121 is found.
    if (demo_counter != 0) {
        if (demo_counter > demo_fades + 20) {
            demo_counter = 0;
            demo_controls_restore();
            return event_sequence_control(SequenceControl::leaves_stage);
        }
        if (demo_counter == demo_fades) screen_fade_start_black();
        ++demo_counter;
    }
    // The event camera goes before play. With more than one player nothing moves him meanwhile.
    if (event_camera_on) {
        if (player_mode_bits.has(one_player)) event_order_update(slot);
    } else if (game_mode_bits.has(play_is_updated)) {
        player_frame_update(slot);
    } else {
        event_character_update(slot);
    }
}

namespace {

const PlayerUpdateConstants& constants() { return *player_update_constants; }
const Camera& camera_of_player(const Character& player) { return *cameras[u32(player.number)]; }

// --- how the views see him -------------------------------------------------------------------------------------------

void find_on_screen(const Character& player) {
    const Camera& camera = camera_of_player(player);
    const float angle = float(player_view_angle * constants().half_angle);
    // Half the height over the tangent of half the angle: with 120 and 30 degrees the scale is
    // about 208, so that a point at the edge of the view lands 120 from the middle.
    const float scale = float(constants().half_height * cos_f32(angle) / sin_f32(angle));
    matrix_start();
    matrix_move(*camera.position);
    matrix_rotate_y(camera.yaw);
    matrix_rotate_x(camera.pitch);
    const Point seen = matrix_local_point(*player.hip);
    // Dividing by the depth gives the place on the screen; both signs are turned round. The hip is
    // the point that is followed.
    player.aim_screen_x = -(seen.x * scale / seen.z);
    player.aim_screen_y = -(seen.y * scale / seen.z);
}

/// As detailed as the nearest view sees him.
void find_distances(const Character& player) {
    // At least one view is worked through even if the count is zero, and no more than four.
    const s32 views = std::clamp<s32>(player_count, 1, 4);
    float nearest = std::numeric_limits<float>::max();
    for (s32 view = 0; view < views; ++view) {
        const Camera& camera = *cameras[u32(view)];
        const float distance = distance_between(*player.position, *camera.position);
        player.view_distances[view] = distance;
        nearest = std::min(nearest, distance);
        copy(current_matrix, camera.matrix);
        const Point seen = matrix_local_point(*player.position);
        player.view_bearings[view] = atan2_f32(seen.x, seen.z);
    }
    // Detail 1 is for near, 3 for far and 2 for what lies between, both bounds included.
    character_show_detail(player, nearest < constants().near ? 1 : nearest > constants().far ? 3 : 2);
}

// --- before his state ------------------------------------------------------------------------------------------------

/// Who plays alone may come from a scene, in another figure.
void dress_after_scene(const Character& player) {
    constexpr u8 stays_in_scenes = 2;
    if (!player.scene_flags.has(stays_in_scenes)) return;
    // The bit is cleared so that the figure is set up only once after a scene.
    player.scene_flags.clear(stays_in_scenes);
    frames_to_leave_out |= leave_out_after_tasks;
    character_setup_model_set(pointer_to(player));
}

bool any_hit_kills() { return player_mode_bits.has(one_player) && player_mode_bits.has(one_hit_mode); }

/// True when he is dead and his frame is over: who plays alone stays as he is until the scene of his death takes him.
bool die(const Character& player) {
    const bool alone = player_mode_bits.has(one_player);
    // Where one hit kills, damage still waiting to be counted is enough, even with full health.
    if (!is_beaten(player) && !(any_hit_kills() && player.damage != 0)) return false;
    // In a match death is settled once. Later frames go on to the handler of his state, and
    // `dead_frames` is not set back again. Who plays alone comes through here in each frame while
    // his health is 0, and his update ends at this point.
    if (!alone && player.state == PlayerState::is_dead) return false;

    if (alone) player_death_step(pointer_to(player));
    else request_animation(player, motions::dies_in_match);
    player.state = s16(PlayerState::is_dead);
    player.health = 0;
    player.dead_frames = 0.0f;
    if (alone) event_player_died();
    return alone;
}

void stand_at_door(const Character& player) {
    const Zone& zone = stage_zones[u32(player.zone)];
    // He is entered under the thing that belongs to the zone, with the address of his slot as the
    // value.
    if (zone.flags.has(Zone::door)) keyed_list_add(for_doors, zone.thing, stands_there, player.slot.value().address);
}

void find_room(const Character& player) {
    constexpr float room = 3;
    if (object_in_view_test(player.position, room)) player.intents.clear(Character::lacks_room);
    else player.intents |= Character::lacks_room;
}

// --- after it --------------------------------------------------------------------------------------------------------

void look_at_locked(const Character& player) {
    // Cleared first, so that each early return leaves him looking at nothing; the old focus point
    // stays but is not marked for use.
    player.flags.clear(Character::aims_at_focus);
    const Ptr<Character> locked = camera_of_player(player).locked;
    if (!locked || player.state == PlayerState::aims || player.state == PlayerState::goes_through_door ||
        player.state == PlayerState::lies)
        return;
    player.flags |= Character::aims_at_focus;
    const Point head = locked->joints[Bone::head];
    *player.focus = {head.x, float(head.y - constants().below_head), head.z};
}

void wrap_heading(const Character& player) {
    // One whole turn is taken off or added in a frame, which is enough as long as no state turns
    // him farther than that at once.
    if (player.heading > constants().whole_turn) player.heading -= constants().whole_turn.value();
    else if (player.heading < constants().least_heading) player.heading += constants().whole_turn.value();
}

/// Who ducks is lower, until he rises. Some states leave him no box at all.
void fit_box(const Character& player) {
    // The height follows the head: if it is 90 above his position and the margin is 10, the box is
    // 100 high before the lower limit is applied.
    if (player.flags.has(Character::may_not_aim | Character::crouches))
        player.size->y = float(constants().above_head + player.joints[Bone::head].y - player.position->y);
    else if (player.size->x != 0) player.size->y = 178.0f;
    if (constants().lowest_box > player.size->y) player.size->y = 108.0f;
}

/// After a hit nothing hits him for a moment, and he blinks.
void recover_from_hit(const Character& player) {
    // A timer of 70 reaches zero in the 70th call, and the 71st ends the protection. At a door or
    // in a drop `presence` stays as it is, and is tried again in the next frame.
    if (player.presence == Body::hit) {
        if (player.hit_timer == 0) {
            const bool passes =
                player.state == PlayerState::goes_through_door || player.state == PlayerState::drops_from_ledge;
            if (!passes) player.presence = u16(Body::normal);
            player.hit_count = 0;
        }
        // The second bit of the counter hides him for two frames and shows him for two.
        if (player.hit_timer != 0 && (frame_counter & 2)) player.flags |= Character::hidden;
        else player.flags.clear(Character::hidden);
    }
    if (player.hit_timer != 0) --player.hit_timer;
}

void keep_target(const Character& player) {
    // A target locked by the camera goes before the one kept here, which is then neither tested
    // nor dropped.
    if (camera_of_player(player).locked) {
        player.intents |= Character::has_aimed;
        return;
    }
    const auto number = u32(player.number);
    const Ptr<Character> target = locked_targets[number];
    if (!target || player.state == PlayerState::raises_weapon || player.state == PlayerState::leans_out) return;

    // Without aiming the target is lost beyond 150. Aiming allows the range for its role, and 400
    // more unless the weapon is for one hand or scatters.
    double range = 150;
    if (player.state == PlayerState::aims) {
        const Weapon::Class weapon = weapon_class_of(player);
        range = weapon == Weapon::one_hand || weapon == Weapon::scatter ? 0 : 400;
        range += target->role == Character::opponent ? constants().lock_range_of_opponents : constants().lock_range;
    }
    const bool is_there = target->role != Character::free && target->health >= 1;
    // A target exactly at the range is kept; one whose slot is free or whose health is gone is
    // dropped whatever the distance.
    if (is_there && !(distance_between(*player.position, *target->position) > range)) return;
    target_distances[number] = 0.0f;
    locked_targets[number] = null;
}

} // namespace

// Where one hit kills, any health other than 100 counts as beaten, so a player in that mode must
// begin with exactly 100.
bool is_beaten(const Character& player) { return player.health < 1 || (any_hit_kills() && player.health != 100); }

void player_frame_update(Ptr<ObjectSlot> slot) {
    const Ptr<Character> at = slot->record.as<Character>();
    const Character& player = *at;
    find_on_screen(player);
    if (player_mode_bits.has(one_player)) {
        dress_after_scene(player);
        if (!opponent_present) music_track_pick_for_stage();
    }
    // Nothing below runs for a dead player who is alone; his place on the screen has been found
    // already.
    if (die(player)) return;
    find_distances(player);
    stand_at_door(player);
    if (player_mode_bits.has(two_players)) find_room(player);

    stick_record_update(at);
    const s16 state = player.state;
    // In these states he takes no damage from the area. The state is looked up again for the
    // handler, since control may have changed it in between.
    const bool is_away = state == PlayerState::goes_through_door || state == PlayerState::drops_from_ledge ||
                         state == PlayerState::crawls_through || state == PlayerState::mans_gun;
    if (!is_away) area_damage_apply(at);
    player_control_update(at);
    player_states[u32(player.state)](at);
    character_update_main(slot);

    // The focus and the wrapped heading are settled before the pose is made. The box comes after
    // it, because its height is taken from the head joint.
    look_at_locked(player);
    wrap_heading(player);
    character_pose_update(at);
    skeleton_pose_prepare(at);
    if (player.kind >= first_kind_with_strips) tex3d_slot_draw(at);
    place_footprint(player);
    fit_box(player);
    area_flags_update(at);

    recover_from_hit(player);
    keep_target(player);
    if (player.health < 1) player.flags.clear(Character::idle);
    if (player.countdown != 0) --player.countdown;
    // Decided anew in each frame, so the lamp goes out as soon as either condition fails.
    if (player.intents.has(Character::may_use_lamp) && player_area_range_test()) player.flags |= Character::lamp_on;
    else player.flags.clear(Character::lamp_on);
}

// --- death -----------------------------------------------------------------------------------------------------------

static void return_to_match(const Character& player) {
    const Ptr<Character> at = pointer_to(player);
    const auto number = u32(player.number);
    place_at_start(player);
    player.weapon = first_weapon(player);
    player.hand_gun_rounds = 8;
    player.health = 100;
    player.state = s16(PlayerState::stands);
    player.phase = player.old_phase = 0;
    // take_first_pose has him begin anew, so both values are kept across the call and put back.
    const s8 strips = player.strip_slot; // what belongs to his figure stays
    const u8 second_weapon = player.second_weapon;
    take_first_pose(player, standing->of(player));
    player.strip_slot = strips;
    player.second_weapon = second_weapon;

    stand_in_box(player);
    // He comes back as if just hit: recover_from_hit has him blink while the timer runs, and then
    // makes him normal again.
    player.presence = u16(Body::hit);
    player.hit_timer = 70;
    locked_targets[number] = null;
    forget_pushes(player);
    player.damage = 0;
    player.intents |= Character::has_aimed;
    // The first pose is made without blending, or traces of the pose in which he died would be
    // mixed in. Afterwards blending is on again for the frames that follow.
    player.flags.clear(Character::blends_from_pose);
    character_pose_update(at);
    skeleton_pose_prepare(at);
    player.flags |= Character::blends_from_pose;
}

void player_death_step(Ptr<Character> at) {
    const Character& player = *at;
    // Death may come in the middle of the blinking, when he happens to be hidden.
    player.flags.clear(Character::hidden);
    character_clear_state_flags(at);
    locked_targets[u32(player.number)] = null;
    entry_animation = 0;
    aimed_bodies[u32(player.number)] = null;
    player.presence = u16(Body::gone);

    // Only a match by score brings him back; otherwise the frames are not even counted.
    if (!match_is_by_score()) return;
    // The count must meet the limit exactly, so the limit has to be a whole number. With 3, three
    // calls count and the fourth brings him back.
    if (player.dead_frames != frames_until_return) player.dead_frames += 1.0f;
    else return_to_match(player);
}

extern const std::span<const RoutineEntry> player_update_routines{
    routines<player_character_update, player_frame_update, player_death_step>};

} // namespace game

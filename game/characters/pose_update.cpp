/*
 * Brings a character from one frame to the next: his animations, his way, the zone he is in,
 * stairs and the pose. character_pose_update leads. It runs the events of the running animations,
 * advances these or loads requested ones, derives the motion from the hip's track, and only then
 * clears the requests, because the steps between still read them. The motion's update settles
 * zone, area and contacts, on which the stairs probe then builds. character_pose_init puts a
 * character into his first state and runs the update once.
 */
#include "game/characters/pose_update.hpp"

#include "game/characters/animation_tracks.hpp"
#include "game/characters/animations.hpp"
#include "game/characters/body_pose.hpp"
#include "game/characters/character_sounds.hpp"
#include "game/characters/damage.hpp"
#include "game/characters/skeleton.hpp"
#include "game/game_state.hpp"
#include "game/sound/requests.hpp"
#include "game/weapons/hand/animation_shots.hpp"
#include "game/world/body_boxes.hpp"
#include "game/world/contacts.hpp"
#include "game/world/lines.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/wall_search.hpp"
#include "game/world/walls.hpp"
#include "game/world/weapons.hpp"

#include <cmath>
#include <optional>

namespace game {

// --- events ----------------------------------------------------------------------------------------------------------

namespace {

// Needs a zone: -1 would become a huge index, which is why notice_ground tests for it first.
const Zone& zone_under(const Character& character) { return stage_zones[u32(character.zone)]; }

/// Players have a channel of their own.
u16 sound_channel(const Character& character) {
    const bool is_player =
        player_mode_bits.has(one_player) ? character.slot->role == player_role : character.number == 0;
    return is_player ? 0 : 7;
}

void play(const Character& character, u16 sound, s16 quietest = 6) {
    constexpr u16 level = 110;
    const Local<s16, 2> result;
    const Ptr<s16> volume = result, pan = volume + 1;
    character_sound_volume_pan(pointer_to(character), level, volume, pan);
    // What is too quiet is dropped before it reaches the channel. The hand sound passes 0, so it
    // also plays at volumes below 6.
    if (*volume >= quietest) sound_play(sound_channel(character), sound, *volume, *pan, sound_get_acoustics_reverb());
}

/// The first of a floor's two sounds; left and right foot sound differently.
std::optional<u16> step_sound(u16 floor, s16 parameter) {
    struct Sound {
        Zone::Floor floor;
        u16 sound;
    };
    // Tried in this order, so a floor with several of these bits sounds like the first match. A
    // normal step on wood is 2 + 10 = 12, a soft one 2; the caller then adds 0 or 1 for the foot.
    constexpr Sound sounds[]{
        {Zone::gravel, 6}, {Zone::wood, 2}, {Zone::stone, 0}, {Zone::iron, 4}, {Zone::shallow_water, 8}};
    constexpr u16 normal = 10; // after the soft ones
    for (const Sound& one : sounds)
        if (floor & one.floor) return u16(one.sound + (parameter == AnimationEventKind::soft_step ? 0 : normal));
    return {};
}

std::optional<u16> crawling_sound(u16 floor, s16 parameter) {
    if (parameter < AnimationEventKind::first_crawl || parameter > AnimationEventKind::last_crawl) return {};
    // The first two parameters start at 20, the others at 24. The third one off stone gives 24 + 2
    // = 26, or 27 with the foot that adds 1.
    const u16 first = parameter < AnimationEventKind::first_crawl + 2 ? 20 : 24;
    return u16(first + (floor & Zone::stone ? 0 : 2));
}

/// Has an event happen. Says whether it has; else it stays.
bool happen(const Character& character, const AnimationEvent& event) {
    using Kind = AnimationEventKind;
    const s16 parameter = event.parameter;
    const u16 floor = zone_under(character).floor;
    const u16 foot = character.flags.has(Character::other_foot) ? 0 : 1;
    // True lets run_events clear the event. A step on a floor without a sound still counts as
    // happened, while a parameter of 0 marks an empty sound, step or effect.
    switch (event.kind) {
    case Kind::upper_sound:
        if (parameter == Kind::hand_sound) {
            constexpr u16 hand = 52;
            // Only a player is heard, but the event is used up for the others too.
            if (character.slot->role == player_role) play(character, hand, 0);
            return true;
        }
        [[fallthrough]];
    case Kind::sound:
        if (parameter != 0) play(character, u16(parameter));
        return parameter != 0;
    case Kind::step:
        if (parameter == 0) return false;
        if (const auto sound = step_sound(floor, parameter)) play(character, u16(*sound + foot));
        return true;
    case Kind::crawl:
        if (const auto sound = crawling_sound(floor, parameter)) play(character, u16(*sound + foot));
        return true;
    case Kind::effect:
    case Kind::upper_effect:
        if (parameter != 0) character_shot_fire(character.slot, parameter);
        return parameter != 0;
    default: return false;
    }
}

/// Those between the frame before and this one.
void run_events(const Character& character, Ptr<AnimationEvent> events, const auto& count, float frame, float speed) {
    for (s32 i = 0; i < count; ++i) {
        const AnimationEvent& event = events[i];
        const float at = event.frame;
        // The window leaves out its start and includes its end: at frame 10 with speed 2, events
        // at 9 and 10 happen, and one at 8 belonged to the frame before.
        if (frame < at || at <= frame - speed || !happen(character, event)) continue;
        // Emptied so that it can't happen again when the frame is held at the last one and the
        // window covers the same events over and over.
        event.frame = 0;
        event.parameter = 0;
    }
}

} // namespace

void character_anim_events_lower(Ptr<Character> character) {
    run_events(*character, character->events, character->event_count, character->frame, character->speed);
}
void character_anim_events_upper(Ptr<Character> character) {
    run_events(*character, character->upper_events, character->upper_event_count, character->upper_frame,
               character->upper_speed);
}

// --- the way ---------------------------------------------------------------------------------------------------------

/// Finds the zone and the area that he is in now.
static void update_zone(const Character& character) {
    character.old_zone = -1;
    object_grid_cell_update(character.slot);
    const Local<s16> zone;
    *zone = character.zone.value();
    // The zone he had goes in, and what stands there afterwards is taken over whatever the call
    // returns.
    group_records_collect(character.position, character.area, zone, true);
    character.zone = s16(*zone);
}

/// Lines on the floor only matter to one player's game.
static bool may_cross_lines(Ptr<ObjectSlot> slot) {
    return slot->role & (player_role | enemy_role) && player_mode_bits.has(one_player);
}

// This flips the flag, so change_zone has to see each crossing once; a flag that is the wrong way
// round stays so until notice_ground works it out anew.
static void switch_stairs(const Character& character) {
    if (character.flags.has(Character::on_stairs)) return character.flags.clear(Character::on_stairs);
    // Stepping onto stairs ends crouching and cover.
    character.flags.clear(Character::crouches | Character::at_wall);
    character.flags |= Character::on_stairs;
}

static bool is_slope(const Zone& zone) {
    constexpr u16 kind = 0x3000;
    return (zone.flags & kind) == Zone::slope;
}

// Works out both flags from the zone alone, where change_zone flips them on the way from one to
// another. Without a zone both stay cleared.
void notice_ground(const Character& character) {
    character.flags.clear(Character::on_stairs | Character::on_slope);
    if (character.zone == -1) return;
    const Zone& ground = zone_under(character);
    const bool is_of_stairs = ground.floor.has(Zone::level | Zone::between_steps); // or he wouldn't notice their end
    if (ground.flags.has(Zone::stairs) && is_of_stairs) character.flags |= Character::on_stairs;
    if (is_slope(ground)) character.flags |= Character::on_slope;
}

void end_drop(const Character& character) {
    const Local<s16> zone;
    // The local zone is read only if the search found one; otherwise he lands on the floor height
    // of his area.
    character.position->y = group_records_collect(character.position, character.area, zone, true)
                                ? zone_floor(*zone, character.position)
                                : float(stage_areas[u32(character.area)].floor);
    character.presence = Body::normal;
    character.flags.clear(Character::in_the_air);
}

/// He has gone from one zone to another, perhaps onto stairs or a slope, or off them.
static void change_zone(const Character& character, const Zone& from, const Zone& to) {
    const auto is_first_step = [](const Zone& zone) {
        return zone.flags.has(Zone::stairs) && zone.floor.has(Zone::level);
    };
    const auto is_near = [&](const Zone& stairs, double limit) {
        return std::abs(float(stairs.height) - character.position->y) < limit;
    };
    if (is_first_step(to)) {
        // Who comes back to the first step from one in between is on the stairs already, and
        // flipping the flag would take him off them. The height must be near too, so passing above
        // or below doesn't count.
        if (!from.floor.has(Zone::between_steps) && is_near(to, pose_constants->onto_stairs)) switch_stairs(character);
    } else if (is_first_step(from)) {
        if (!to.floor.has(Zone::between_steps) && is_near(from, pose_constants->off_stairs)) switch_stairs(character);
    } else if ((is_slope(to) && !from.flags.has(Zone::slope)) || (is_slope(from) && !to.flags.has(Zone::slope))) {
        // Reached only when neither zone is a first step, so stairs go before slopes.
        character.flags ^= Character::on_slope;
    }
}

u32 character_area_update(Ptr<ObjectSlot> slot) {
    const Character& character = *slot->record.as<Character>();
    const s16 old_zone = character.zone;
    update_zone(character);
    if (character.zone != old_zone) {
        if (slot->role & enemy_role) character.notices |= Character::changed_zone;
        change_zone(character, stage_zones[u32(old_zone)], zone_under(character));
    }
    // update_zone still searched with the old area; from here on it matches the new zone.
    character.area = area_of_zone(character.zone);

    // Both contact checks run whatever the other finds. Their joined result tells
    // character_root_motion whether something was in the way.
    const u32 things = character_object_contact_damage(slot);
    character_touched_nodes_collect(slot, every_node_for_it);
    const u32 walls = character_node_track(slot);
    if (may_cross_lines(slot)) node_link_update(slot);
    return things | walls;
}

void character_root_motion(Ptr<Character> at) {
    const Character& character = *at;
    // next_frame didn't advance a requested animation, so its step is added here. The request must
    // therefore still stand, and character_pose_update clears it only later.
    const float frame = character.frame + (character.requested_animation != 0 ? character.speed.value() : 0.0f);
    const auto root = [&](s32 axis) {
        return anim_track_advance(frame, pointer_to(character.tracks[Track::hip + axis]), false);
    };
    // track_values still hold the hip of the frame before, so the difference is this frame's way:
    // from z 10 to z 14 makes 4 forward, which the matrix below turns by his angles.
    const Point old = track_point(character.track_values, Track::hip), now{root(0), root(1), root(2)};
    const Point way =
        character.frame == still_motion_frame ? Point{0, 0, 0} : Point{now.x - old.x, now.y - old.y, now.z - old.z};
    const Point from = *character.position;
    matrix_start();
    matrix_move(from.x, from.y + now.y, from.z);
    matrix_turn_zyx(*character.angles);
    const Point to = matrix_point(way);
    // With this flag the motion that is already there stays. Otherwise x and z are replaced, and
    // the height is left alone.
    if (!character.flags.has(Character::keeps_motion)) {
        character.motion->x = to.x - from.x;
        character.motion->z = to.z - from.z;
    }

    const Ptr<ObjectSlot> slot = character.slot;
    if (character.flags.has(Character::in_the_air)) {
        // In the air no contacts are looked for: only zone and area follow him, and in a game for
        // one player the lines.
        character.flags.clear(Character::touches_wall);
        update_zone(character);
        character.area = area_of_zone(character.zone);
        if (!may_cross_lines(slot)) return;
        character_touched_nodes_collect(slot, lines_for_enemies);
        return node_link_update(slot);
    }
    // Reset first, so that no contact of an earlier update is left there.
    last_wall_contact = 0;
    motion_was_hindered = character_area_update(slot) != 0;
    if (motion_was_hindered) character.flags |= Character::touches_wall;
    else character.flags.clear(Character::touches_wall);
}

void character_step_probe(Ptr<Character> at) {
    enum Stairs : u8 { level = 0, up = 1, down = 2 };
    const Character& character = *at;
    const Zone& here = zone_under(character);
    if (!here.flags.has(Zone::stairs)) {
        character.stairs = u8(level);
        return;
    }

    const bool is_first_step = here.floor.has(Zone::level);
    matrix_start();
    matrix_move(*character.position);
    constexpr u8 first_step = 3; // a phase of players as well as enemies
    // In this phase the probe looks where he is to head, not where he faces yet.
    matrix_rotate_y(character.phase == first_step ? character.goal_heading : character.heading);
    const Local<Vector, 2> points;
    const Ptr<Vector> ahead = points, crossing = ahead + 1;
    *ahead = matrix_point(0.0f, 0.0f, is_first_step ? 80.0f : 40.0f);
    const Local<s16> found;
    const Local<float> distance;
    if (!node_find_nearest(character.position, ahead, crossing, found, distance, 0, Node::not_solid)) {
        character.stairs = u8(level);
        return;
    }

    const Node& edge = stage_nodes[u32(*found)];
    // The zone across the edge. If he is in neither of the two, the outer one is taken.
    const s16 other = character.zone == edge.outer_zone ? edge.inner_zone : edge.outer_zone;
    // From a first step, an edge whose inner zone has no stairs leads off them, so it counts as
    // level whatever the heights.
    if (is_first_step && !stage_zones[u32(edge.inner_zone)].flags.has(Zone::stairs)) {
        character.stairs = u8(level);
        return;
    }
    const s16 rise = s16(stage_zones[u32(other)].height - here.height);
    // From 100 to 120 is a rise of 20, so up. At equal heights the earlier value stays.
    if (rise != 0) character.stairs = u8(rise > 0 ? up : down);
}

// --- the frame -------------------------------------------------------------------------------------------------------

/// The animation's next frame, up to the last one.
static bool next_frame(const auto& frame, const auto& speed, const auto& last) {
    // Frame 9 with speed 2 and a last frame of 10 gives 11, held at 10. Later calls return true
    // again, so the flag for the end is set in each frame until another animation is requested.
    frame += speed.value();
    if (frame < last) return false;
    frame = last.value();
    return true;
}

/// Has a half's animation begin or go on; what happens in its frames happens before.
static void play_animations(const Character& character) {
    const Ptr<Character> at = pointer_to(character);
    // A request is loaded but not cleared, as the root motion and take_request still need it.
    // Events don't run in this frame.
    if (character.requested_animation != 0) {
        skeleton_anim_load_lower(at);
        // Reads was_put_elsewhere, which character_pose_update may clear only after this.
        lower_half_step(character, character.frame != pose_constants->still_frame &&
                                       !character.flags.has(Character::was_put_elsewhere));
    } else {
        character_anim_events_lower(at);
        if (next_frame(character.frame, character.speed, character.last_frame)) character.flags |= Character::ended;
    }
    if (character.requested_upper_animation != 0) {
        skeleton_anim_load_upper(at);
        skeleton_anim_step_upper(at);
    } else {
        character_anim_events_upper(at);
        if (next_frame(character.upper_frame, character.upper_speed, character.upper_last_frame))
            character.flags |= Character::upper_ended;
    }
}

/// Notes that a requested animation runs now. False when there was none.
static bool take_request(const auto& requested, const auto& animation, const auto& repeats) {
    if (requested == 0) return false;
    // Compared before the animation is overwritten: a new one counts 1, and asking again for the
    // one that runs makes it 2.
    repeats = u16(animation == requested ? repeats + 1 : 1);
    animation = requested.value();
    requested = 0;
    return true;
}

static void turn_with_aim(const Character& character) {
    const float turn = character.aim_turn;
    if (turn == 0) return;
    // What the heading gains the aim loses, so he aims the same way: heading 1 and aim 0.5 with a
    // turn of 0.2 become 1.2 and 0.3. One correction suffices while the turn is less than a whole
    // one.
    character.heading += turn;
    character.aim_yaw -= turn;
    if (character.heading > pose_constants->whole_turn) character.heading -= pose_constants->whole_turn;
    else if (pose_constants->least_heading > character.heading) character.heading += pose_constants->whole_turn;
}

void character_pose_update(Ptr<Character> at) {
    const Character& character = *at;
    character.old_height = character.position->y;
    copy(character.old_upper_root, pointer_to(character.old_pose_points[0]));
    play_animations(character);

    // The way may change the speeds; they hold from this frame on.
    const float before = character.frame - character.speed,
                upper_before = character.upper_frame - character.upper_speed;
    const s16 old_zone = character.zone;
    // Who was put somewhere hasn't walked there, so the way is left out, and with it the update of
    // zone and contacts.
    if (character.flags.has(Character::was_put_elsewhere)) {
        character.flags.clear(Character::was_put_elsewhere);
        character.flags |= Character::blends_from_pose;
    } else {
        character_root_motion(at);
    }
    if (character.slot->role == player_role) {
        // Lasts for one frame: the next one without a change of zone clears it.
        if (character.zone != old_zone) character.intents |= Character::entered_zone;
        else character.intents.clear(Character::entered_zone);
    }
    // At frame 10 and speed 2, `before` is 8. If the root motion lowers the speed to 1 the frame
    // becomes 9; with the same speed it stays 10.
    character.frame = before + character.speed;
    character.upper_frame = upper_before + character.upper_speed;

    // A requested half had its step in play_animations already, so only a half without a request
    // is stepped here.
    if (!take_request(character.requested_animation, character.animation, character.repeats))
        skeleton_anim_step_lower(at);
    if (!take_request(character.requested_upper_animation, character.upper_animation, character.upper_repeats))
        skeleton_anim_step_upper(at);
    character_step_probe(at);
    turn_with_aim(character);
    character_pose_compute(at);
    character_area_kill_check(at);
}

void character_pose_init(Ptr<Character> at) {
    const Character& c = *at;
    // Position, heading and requested animations are not set here and have to be there before.
    // was_put_elsewhere keeps the update below from deriving a way from an old hip.
    c.flags = Character::idle | Character::was_put_elsewhere;
    c.intents = c.notices = 0u;
    c.presence = Body::normal;
    for (const Vector* vector : {&*c.motion, &*c.step, &*c.hip_motion, &*c.aim_point, &*c.aim_target, &*c.focus})
        *vector = {0, 0, 0};
    c.angles->x = c.angles->z = 0.0f;
    c.old_heading = c.goal_heading = c.heading.value();
    c.turn = c.turn_step = c.slide_heading = c.slide_turn = c.shot_direction = c.last_turn = c.scene_turn = 0.0f;
    c.aim_turn = c.aim_pitch = c.aim_yaw = c.aim_pitch_step = c.aim_yaw_step = c.head_pitch = 0.0f;
    copy(c.hip, c.position);

    // A request is never 0, so the first one counts as new.
    c.animation = c.upper_animation = 0;
    c.repeats = c.upper_repeats = 1;
    c.frame = c.upper_frame = c.speed = c.upper_speed = 1.0f;
    c.event_count = 0;
    for (s32 i = 0; i < 3; ++i)
        for (const AnimationEvent* event : {&c.events[i], &c.upper_events[i]})
            event->kind = event->parameter = 0, event->frame = 0;

    c.state_frames = 0u;
    c.stairs = c.shot_timer = c.burst_count = c.burst_shots = c.hold_timer = c.shots_left = 0;
    c.step_counter = c.opponent_flags = c.hit_timer = c.countdown = c.scene_flags = c.scene_action = 0;
    c.hit_count = 0;
    c.second_weapon = u8(Weapon::none);
    c.strip_slot = -1;
    c.player_distance = c.player_bearing = c.target_distance = 0.0f;
    c.range = c.old_range = 3; // far away
    c.aim_surface_pitch = c.aim_surface_heading = 0.0f;
    c.curve = 0;
    c.curve_share = c.curve_step = 0.0f;
    c.wall_count = 0;
    c.wall_floor = c.wall_top = 0;
    for (s32 i = 0; i < 2; ++i) c.wall_ends[i].x = c.wall_ends[i].z = 0.0f;

    c.chest_scale = c.arm_scale = 1.0f;
    c.breath_slowness = 2.5f;
    c.breath_rate = 0.005f;

    character_pose_update(at);
    skeleton_pose_prepare(at);
    // Set after the update, so that whatever it left in these is dropped.
    c.damage = 0;
    c.search_timer = 0;
    c.watched = null;
    // Comes last, when there is a pose to draw.
    c.slot->drawable = 1;
}

extern const std::span<const RoutineEntry> pose_update_routines{
    routines<character_pose_update, character_pose_init, character_anim_events_lower, character_anim_events_upper,
             character_root_motion, character_area_update, character_step_probe>};

} // namespace game

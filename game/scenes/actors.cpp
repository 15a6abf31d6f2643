/*
 * Scripts act here on characters looked up by scene id. Most calls only write scene_action and its
 * values into the record; the figure's update, event_character_update for those made here, carries
 * them out in later frames. The bit is_busy in scene_flags guards the record: placing in advance
 * and starting a path are refused while it is set, whereas removing, halting and beginning anew
 * override it. Placing takes effect at once when event_camera_on is set, and otherwise leaves an
 * action behind. A figure nobody has yet is spawned, already busy with being placed.
 */
#include "game/scenes/actors.hpp"

#include "game/characters/character_drawing.hpp"
#include "game/characters/figures_in_memory.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/shadows.hpp"
#include "game/characters/skeleton.hpp"
#include "game/characters/strips.hpp"
#include "game/effects/cloth.hpp"
#include "game/events/places.hpp"
#include "game/graphics/frame.hpp"
#include "game/player/creation.hpp"
#include "game/scenes/acting.hpp"
#include "game/scenes/player_orders.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/upward_calls.hpp"
#include "game/weapons/flame_stream.hpp"
#include "game/weapons/hand/attachments.hpp"
#include "game/weapons/hand/hand_weapons.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/lights.hpp"
#include "game/world/map_tables.hpp"

namespace game {
namespace {

// put leaves the weapon alone for this number.
constexpr s32 weapon_as_before = 254;

// Scene light goes into the third light of the figure's set; the other two stay as they are.
void light(const Character& actor, Point way, LightColour colour) {
    light_colour_set(actor.lights->lights[2], colour);
    light_direction_set(actor.lights->lights[2], way);
}
void light_plainly(const Character& actor) { light(actor, {100, 0, 100}, {100, 100, 100}); }

/// A zone that the map doesn't have is the player's.
void assign_zone(const Character& actor, s32 area_id) {
    // -1 skips the lookup, and a lookup that yields -1 ends the same way: the first player's zone
    // is taken. Without a first player the zone stays -1.
    const s16 named = area_id == -1 ? s16(-1) : group_record_find(s16(area_id));
    actor.zone = named != -1 || !player_records[0] ? named : player_records[0]->zone.value();
    actor.area = area_of_zone(actor.zone);
}

struct Placement {
    u8 kind;
    Point position;
    float heading;
    s32 weapon, area_id;
};

// Shared by all three ways of placing. It doesn't write the kind, so each caller has to see to
// that.
void put(const Character& actor, const Placement& at) {
    *actor.position = at.position;
    actor.hip->y = at.position.y;
    actor.heading = at.heading;
    if (at.weapon != weapon_as_before) actor.weapon = u8(at.weapon);
    assign_zone(actor, at.area_id);
}

/// Play goes on, and nobody carries out what he should do: he stands there at once.
void place_now(const Character& actor, const Placement& at) {
    // What he was told before is over, and he is free for his next order.
    if (actor.scene_action != SceneAction::none) event_wait_complete(EventWait::character_moved, actor.scene_id);
    // The wait for his old order has to be completed before this, since the test above reads the
    // action that is cleared here.
    actor.scene_action = u8(SceneAction::none);
    // begin_order runs only while this is 0, so a value left over would keep the player's next
    // order from being set up.
    actor.scene_started = 0;
    actor.scene_flags.clear(is_busy);
    actor.kind = at.kind;
    put(actor, at);
    const u8 id = actor.scene_id;
    // The player's 255 contains 0x80 too, so placing him completes both waits.
    if (id & stays_after_scene) event_wait_complete(EventWait::enemies_came, id);
    event_wait_complete(EventWait::character_placed, id);
    // One turn is added at most; a heading more than a whole turn below 0 stays negative.
    if (actor.heading < 0) actor.heading += placed_heading->whole_turn;
    actor.presence = Body::normal;
    actor.flags.clear(Character::in_the_air);
    *actor.size = {45, 178, 45};
    stand_at_place(actor);
    actor.flags |= Character::blends_from_pose;
}

// Completes no wait itself and leaves actor.kind alone: the kind goes to remember_place, and the
// action is_placed stays for the update.
bool place_soon(const Character& actor, const Placement& at) {
    if (actor.scene_flags.has(is_busy)) return false;
    actor.scene_action = u8(SceneAction::is_placed);
    put(actor, at);
    remember_place(actor, at.kind);
    actor.flags.clear(Character::on_slope | Character::blends_from_pose);
    return true;
}

} // namespace

// --- who is who ------------------------------------------------------------------------------------------------------

s32 find_character_slot(u8 id) {
    // The lowest index wins if two records share an id. The role is tested as well because a free
    // record may still hold the id of its last owner.
    for (u32 i = 0; i < characters.count; ++i)
        if (characters[i].scene_id == id && characters[i].role != Character::free) return s32(i);
    return -1;
}
// Only the low byte counts: -1 becomes 255, which is the player.
s32 event_character_slot_get(s32 id) { return find_character_slot(u8(id)); }
Ptr<Character> find_actor(u8 id) {
    const s32 index = find_character_slot(id);
    return index == -1 ? null : characters + index;
}

// --- who comes and goes ----------------------------------------------------------------------------------------------

bool event_character_place(s32 id, u8 kind, float x, float y, float z, float heading, s32 weapon, s32 area_id) {
    if (id <= 0) return false;
    // The offset is added here and nowhere else. The spawn below gets the heading with it, while a
    // script that calls event_character_spawn directly has its heading taken as it is.
    const Placement at{kind, {x, y, z}, float(heading + placed_heading->offset), weapon, area_id};
    const Ptr<Character> actor = find_actor(u8(id));
    if (!actor) return event_character_spawn(id, kind, x, y, z, at.heading, weapon, area_id);
    if (!event_camera_on) return place_soon(*actor, at);
    place_now(*actor, at);
    return true;
}

bool event_character_spawn(s32 id, u8 kind, float x, float y, float z, float heading, s32 weapon, s32 area_id) {
    // Keeps ids unique among living figures, since find_character_slot would never reach a second
    // one.
    if (find_actor(u8(id))) return false;
    const Ptr<ObjectSlot> slot = object_alloc(0, 4, 2);
    // Nothing has been written yet, so a full table leaves no half-made figure.
    if (!slot) return false;
    const Ptr<Character> at = slot->record.as<Character>();
    const Character& actor = *at;
    slot->enable_bits = mode_event | event_is_updated;
    slot->role = u8(enemy_role);
    actor.slot = slot;
    actor.role = s16(Character::actor);
    actor.number = 0; // he has no view of his own
    actor.health = 100;
    actor.scene_id = u8(id);
    actor.state = s16(PlayerState::stands);
    actor.phase = 0;
    actor.kind = kind;
    put(actor, {kind, {x, y, z}, heading, weapon, area_id});
    // A new figure has no earlier weapon to keep, so the number is stored even if put has passed
    // over it.
    actor.weapon = u8(weapon);
    actor.upper_speed = actor.speed = 1.0f;
    if (kind == CharacterKind::burning_opponent) {
        flame_tank_spawn(slot);
        spawn_flame_stream(slot);
    }

    stand_in_box(actor);
    place_footprint(actor);
    frames_to_leave_out |= leave_out_after_tasks;
    character_setup_model_set(at);
    request_animation(actor, stands_in_scene);
    character_pose_init(at);
    light_plainly(actor);
    actor.scene_action = u8(SceneAction::is_placed);
    // He is busy from birth: place_soon and event_character_path_start refuse him until this bit
    // is cleared.
    actor.scene_flags = u8(is_busy | is_in_scene | was_made_for_scene);
    actor.flags |= Character::in_the_air | Character::blends_from_pose;

    hand_weapon_spawn(slot);
    second_weapon_spawn(slot);
    // Only kinds from player upwards load this, and only if the record has no strip slot yet.
    if (actor.strip_slot == -1 && kind >= CharacterKind::player) tex3d_slot_load(at);
    if (kind == CharacterKind::cloaked_opponent) cloth_flap_spawn(slot);
    footprint_model_spawn(slot);
    slot->update = callback<event_character_update>;
    slot->draw = callback<character_draw>;
    return true;
}

bool event_character_remove(s32 id, u8 blinks) {
    if (id <= 0) return false;
    const Ptr<Character> actor = find_actor(u8(id));
    // Nobody with that id counts as success, so a script may remove a figure twice.
    if (!actor) return true;
    if (actor->role == Character::player) return false; // a scene may have given him an actor's id
    // Leaving overrides what he is doing. All scene flags go, not just is_busy; if he wasn't busy,
    // they stay.
    if (actor->scene_flags.has(is_busy)) actor->scene_flags = 0;
    actor->scene_action = u8(blinks ? SceneAction::blinks : SceneAction::leaves);
    if (blinks) actor->scene_values[0] = 0.0f;
    return true;
}

// --- what they do ----------------------------------------------------------------------------------------------------

bool event_character_path_start(u8 id, float bend_x, float bend_z, float end_x, float end_z, s32 walk) {
    const Ptr<Character> actor = id != 0 ? find_actor(id) : null;
    // is_busy is tested but not set here, so a second call before the bit is set replaces the
    // first path.
    if (!actor || actor->scene_flags.has(is_busy)) return false;
    actor->scene_action = u8(SceneAction::walks);
    actor->scene_values[1] = float(walk);
    // For a straight line the bend is still stored as the middle point; the piece alone tells that
    // it isn't to be used.
    actor->curve = s16(bend_x < 0 ? PathPiece::to_end : PathPiece::to_curve);
    const Point from = *actor->position;
    const std::array<float, 3> xs{from.x, bend_x, end_x}, zs{from.z, bend_z, end_z};
    // The curve starts where he stands at the moment of the call, and goes by the bend to the end.
    for (s32 i = 0; i < 3; ++i) actor->curve_xs[i] = xs[u32(i)], actor->curve_zs[i] = zs[u32(i)];
    return true;
}

// The direction comes in bytes, so each part lies between 0 and 255 and can't point to the
// negative side.
bool event_character_light_set(s32 id, u8 x, u8 y, u8 z, u8 red, u8 green, u8 blue) {
    const Ptr<Character> actor = find_actor(u8(id));
    if (actor) light(*actor, {float(x), float(y), float(z)}, {red, green, blue});
    return bool(actor);
}

bool event_character_weapon_set(s32 id, u8 weapon, u8 in_both_hands) {
    const Ptr<Character> actor = find_actor(u8(id));
    if (!actor) return false;
    actor->weapon = weapon;
    // Without in_both_hands the second weapon is taken away, even if he had one before.
    actor->second_weapon = in_both_hands ? weapon : u8(Weapon::none);
    return true;
}

bool event_character_reinit(s32 id) {
    if (const Ptr<Character> actor = find_actor(u8(id))) {
        // Overrides whatever action was set, busy or not.
        actor->scene_action = u8(SceneAction::begins_anew);
        actor->scene_turn = 0.0f;
        light_plainly(*actor);
    }
    return true;
}

bool event_character_halt(s32 id) {
    if (id <= 0) return false;
    // Busy figures are halted too. The result is true even if nobody has the id.
    if (const Ptr<Character> actor = find_actor(u8(id))) actor->scene_action = u8(SceneAction::halts);
    return true;
}

bool player_event_action_set(float first, float second, float third, u8 action, s32 value) {
    const Ptr<Character> player = player_records[0];
    // Any scene flag refuses the order, not just is_busy. end_order clears them all, and so makes
    // room for the next one.
    if (!player || player->scene_flags != 0) return false;
    // Cut to 16 bits before the test: 65536 becomes 0 and 40000 becomes -25536, and both are
    // refused as motions.
    const s16 motion = s16(value);
    if (action < PlayerOrder::walks || action > PlayerOrder::makes_motion) return false;
    if (action == PlayerOrder::makes_motion && motion <= 0) return false;
    player->scene_action = action;
    // Walks read these two as x and z of the goal. Turns and motions take their heading from the
    // third, and event_pose_and_turn reads the motion back from the fourth.
    if (action <= PlayerOrder::sprints) player->scene_values[0] = first, player->scene_values[1] = second;
    player->scene_values[2] = third;
    if (action == PlayerOrder::makes_motion) player->scene_values[3] = float(motion);
    return true;
}

// --- nobody calls these ----------------------------------------------------------------------------------------------

s32 byte_key_table_find8(Ptr<u8> table, u8 key) {
    // Only the first byte of each entry is the key, so the bytes looked at are 0, 8, 16 and so on
    // up to 56.
    for (s32 i = 0; i < 8; ++i)
        if (table[8 * i] == key) return i;
    return 255;
}
bool variant_set_return_true() { return true; }
void variant_set_return() {}

// Without extern, a const object at namespace scope would be visible in this source alone.
extern const std::span<const RoutineEntry> actor_routines{
    routines<find_character_slot, event_character_slot_get, event_character_place, event_character_spawn,
             event_character_remove, event_character_path_start, event_character_light_set, event_character_weapon_set,
             event_character_reinit, event_character_halt, player_event_action_set, byte_key_table_find8,
             variant_set_return_true, variant_set_return>};

} // namespace game

/*
 * Builds one player's character: takes an object slot, fills the record, poses him, and spawns
 * what goes with him, such as camera, shadow and weapons. He either begins afresh or comes in with
 * health, weapon and rounds from stage_progress, when a restart or a change of map is under way.
 * The order matters throughout: zone and weapon must be known before an entry animation is picked,
 * and the first pose wipes flags that have to be put back. In a match the weapon is set again
 * while the companions are spawned, and changed once more for two kinds at the very end.
 */
#include "game/player/creation.hpp"

#include "game/camera/camera.hpp"
#include "game/characters/character_drawing.hpp"
#include "game/characters/figures_in_memory.hpp"
#include "game/characters/motions.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/shadows.hpp"
#include "game/characters/strips.hpp"
#include "game/effects/cloth.hpp"
#include "game/effects/lamps.hpp"
#include "game/game_state.hpp"
#include "game/player/approaches.hpp"
#include "game/player/gait.hpp"
#include "game/player/player_update.hpp"
#include "game/player/reloading.hpp"
#include "game/player/stick.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/system/keyed_list.hpp"
#include "game/versus/match_settings.hpp"
#include "game/versus/pointer_arrow.hpp"
#include "game/weapons/aim_line.hpp"
#include "game/weapons/flame_stream.hpp"
#include "game/weapons/hand/attachments.hpp"
#include "game/weapons/hand/hand_weapons.hpp"
#include "game/weapons/trails.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/zones.hpp"

namespace game {

// The weapon taken over here may not last: come_in() and spawn_companions() can replace it with
// the first weapon of his kind.
void player_restore_carried_values(Ptr<Character> player) {
    player->health = s8(stage_progress->health);
    player->weapon = stage_progress->weapon;
    player->hand_gun_rounds = stage_progress->hand_gun_rounds;
    player->repeater_rounds = stage_progress->repeater_rounds;
    player->scatter_gun_rounds = stage_progress->scatter_gun_rounds;
}

// The matrix is made from his position and heading, so both must be set beforehand, and the
// footprint must have its shape.
void place_footprint(const Character& player) {
    matrix_start();
    matrix_move(*player.position);
    matrix_rotate_y(player.heading);
    footprint_place(*player.body);
}

// His number has to be in the record already, as it picks the row in each table. The area is
// derived from the zone and so comes last.
void place_at_start(const Character& player) {
    const auto number = u32(player.number);
    copy(player.position, player_starts[number]);
    player.heading = start_headings[number].value();
    player.zone = start_zones[number].value();
    player.area = area_of_zone(player.zone);
}

// The box is 45 wide and deep and 178 high, centred by setting the offsets to zero.
void stand_in_box(const Character& player) {
    for (const Vector* vector : {&*player.body->middle, &*player.motion, &*player.centre}) *vector = {0, 0, 0};
    *player.size = {45, 178, 45};
    footprint_shape(*player.body);
}

// Both ends count as opponents, so the kinds between them must stay in one unbroken run.
static bool is_opponent(u8 kind) {
    return kind >= CharacterKind::first_opponent && kind <= CharacterKind::last_opponent;
}

void take_first_pose(const Character& player, s16 animation) {
    request_animation(player, animation);
    character_pose_init(pointer_to(player)); // forgets all flags
    // Set again because the line above has just wiped it, and first_weapon() relies on it later.
    // Other flags worth keeping are the caller's to save.
    if (is_opponent(player.kind)) player.flags |= Character::has_own_animations;
}

// The flag must agree with the kind: the index counts from the first opponent, which gets entry 0,
// and another kind would reach outside the table.
u8 first_weapon(const Character& player) {
    return player.flags.has(Character::has_own_animations)
               ? opponent_weapons[u32(player.kind - CharacterKind::first_opponent)].value()
               : u8(Weapon::hand_gun);
}

namespace {

// --- how he comes in -------------------------------------------------------------------------------------------------

void begin_stage(const Character& player) {
    player.health = 100;
    // The large magazine holds 14 rounds in place of 8.
    player.hand_gun_rounds = u8(stage_progress->items[StageProgress::large_magazine] ? 14 : 8);
    player.repeater_rounds = 30;
    player.scatter_gun_rounds = 8;
    player.state = s16(PlayerState::stands);
    player.phase = player.old_phase = 0;
    player.weapon = first_weapon(player);
}

void come_in(const Character& player) {
    player_restore_carried_values(pointer_to(player));
    player.state = s16(PlayerState::comes_in);
    player.phase = u8(EntryPhase::comes_in);
    player.old_phase = 0;
    // Opponents get their own weapon back, whatever was carried over; the rounds stay as restored.
    if (player.flags.has(Character::has_own_animations)) player.weapon = first_weapon(player);
}

/// The end of the way through a door, if he comes by one; 0 is none.
s16 take_entry_animation(const Character& player) {
    const s16 way = entry_animation;
    // Away from a door the request is left standing; it is used up only when an animation is
    // really chosen.
    if (way == 0 || !stage_zones[u32(player.zone)].flags.has(Zone::door)) return 0;
    entry_animation = 0;
    if (way == motions::pulls_door) return motions::comes_in_pulling;
    if (way == motions::pushes_door) return motions::comes_in_pushing;
    // Any other way is told apart by the weapon in his hands, so the carried weapon must have been
    // restored by now.
    switch (weapon_class_of(player)) {
    case Weapon::one_hand: return door_animations->one_hand;
    case Weapon::launcher_class: return door_animations->launcher;
    default: return door_animations->long_gun;
    }
}

// Enters his slot in the list for doors, under the door's thing. The number beside it has the
// floor in its upper byte: floor 2 gives 512, with came_through in the low bits.
void come_through_door(const Character& player) {
    const Zone& zone = stage_zones[u32(player.zone)];
    if (zone.flags.has(Zone::door))
        keyed_list_add(for_doors, zone.thing, s16(zone.floor << 8 | came_through), player.slot.value().address);
}

// --- what follows him ------------------------------------------------------------------------------------------------

void spawn_companions(const Character& player) {
    const Ptr<ObjectSlot> slot = player.slot;
    spawn_camera_object(slot);
    spawn_area_draw_object(slot);
    spawn_aim_line(slot);

    // Alone, he keeps the weapon he came with and gets the trail and lamp objects. The return
    // keeps him from the match setup below.
    if (player_mode_bits.has(one_player)) {
        ground_shadow_spawn(slot);
        hand_weapon_spawn(slot);
        spawn_aiming_trail(slot);
        spawn_lamp_trail(slot);
        lamp_beam_spawn(slot);
        lamp_glow_spawn(slot);
        lamp_spot_spawn(slot);
        lamp_glare_spawn(slot);
        return;
    }
    if (player_mode_bits.has(two_players)) {
        ground_shadow_spawn(slot);
        pointer_arrow_spawn(slot);
    }
    // Must be set before the weapon object is spawned. It overwrites a weapon that was carried
    // over.
    player.weapon = first_weapon(player);
    hand_weapon_spawn(slot);
    switch (player.kind) {
    case CharacterKind::two_handed_opponent:
        player.second_weapon = u8(Weapon::second_gun);
        second_weapon_spawn(slot);
        break;
    case CharacterKind::burning_opponent:
        flame_tank_spawn(slot);
        spawn_flame_stream(slot);
        break;
    case CharacterKind::routed_opponent:
        player.second_weapon = u8(Weapon::hand_gun);
        second_weapon_spawn(slot);
        break;
    }
    // Nobody begins a match with spare rounds for these two weapons.
    repeater_reserves[u32(player.number)] = scatter_gun_reserves[u32(player.number)] = 0;
}

/// Among three and four players two kinds have a better weapon from the beginning, and no rounds to fill it again.
void arm_for_match(const Character& player) {
    // Has to run after spawn_companions(), which would put the first weapon back in his hands.
    if (player_count < 3) return;
    const auto number = u32(player.number);
    if (player.kind == CharacterKind::brings_repeater) {
        player.weapon = u8(Weapon::repeater);
        player.repeater_rounds = 30;
        repeater_reserves[number] = 0;
    } else if (player.kind == CharacterKind::brings_scatter_gun) {
        player.weapon = u8(Weapon::scatter_gun);
        player.scatter_gun_rounds = 8;
        scatter_gun_reserves[number] = 0;
    }
}

} // namespace

void create_player_character(s32 number) {
    const Ptr<ObjectSlot> slot = object_alloc(0, 4, 2);
    // Without a free slot no player is made, and his entry in player_records stays as it was.
    if (!slot) return;
    slot->enable_bits |= mode_event | event_is_updated;
    slot->role = u8(player_role);
    const Ptr<Character> at = slot->record.as<Character>();
    const Character& player = *at;
    player_records[u32(number)] = at;
    player.number = s16(number);
    player.role = s16(Character::player);
    player.slot = slot;
    constexpr u8 player_in_scenes = 255;
    player.scene_id = player_in_scenes;
    player.scene_flags = 0;
    player.kind = player_mode_bits.has(one_player) ? u8(CharacterKind::player) : player_figures[u32(number)].value();
    character_setup_model_set(at);
    place_at_start(player);

    player.dead_frames = 0.0f;
    // Settled before he begins or comes in, since first_weapon() reads this flag in both cases.
    if (is_opponent(player.kind)) player.flags |= Character::has_own_animations;
    else player.flags.clear(Character::has_own_animations);

    // The lamp stays on from map to map.
    const bool comes_in = restarting == 1 || map_change_pending != 0;
    // Read before take_first_pose(), which would lose the lamp flag.
    const u32 kept_flags = comes_in ? player.flags & Character::lamp_on : 0;
    const u32 kept_intents = comes_in ? player.intents & Character::may_use_lamp : 0;
    s16 entry = 0;
    if (comes_in) {
        come_in(player);
        // A restart brings him in without a door animation, even if a change of map is pending
        // too.
        if (restarting != 1) entry = take_entry_animation(player);
    } else {
        begin_stage(player);
    }
    // An entry of 0 stands for none, and he takes the standing pose for his weapon.
    take_first_pose(player, entry ? entry : standing->of(player));
    player.flags |= kept_flags | (entry ? u32(Character::in_the_air) : 0);
    player.intents |= kept_intents | (player.weapon == Weapon::quiet_gun ? u32(Character::has_quiet_gun) : 0);

    // The footprint gets its shape first and is then placed; the other way round it would be
    // placed before it had one.
    stand_in_box(player);
    place_footprint(player);
    slot->update = callback<player_character_update>;
    slot->draw = callback<character_draw>;
    spawn_companions(player);
    if (player.kind >= CharacterKind::player) tex3d_slot_load(at);
    if (player.kind == CharacterKind::cloaked_opponent) cloth_flap_spawn(slot);

    stick_record_reset(at);
    player_leaves_map = 0;
    player_button_assignment_set(number);
    // Asks only for the pending change of map, so the door hears of him even when no entry
    // animation was found.
    if (map_change_pending != 0) come_through_door(player);
    // One bit for each player, the lowest for player 0. With teams at binary 0110, players 1 and 2
    // are in team 1, players 0 and 3 in team 0.
    if (match_is_in_teams()) player_teams[u32(number)] = u8(match_settings->teams >> number & 1);
    locked_targets[u32(number)] = null;
    forget_pushes(player);
    player.damage = 0;
    player.intents |= Character::has_aimed;
    arm_for_match(player);
}

extern const std::span<const RoutineEntry> player_creation_routines{
    routines<create_player_character, player_restore_carried_values>};

} // namespace game

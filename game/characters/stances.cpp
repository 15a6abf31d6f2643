/*
 * Turns what a character is doing into animation numbers, and drops his actions when something
 * interrupts them. The idle, moving and door routines reduce his weapon to a class or grip,
 * combine it with his flags and index a table; where steps come in pairs, a flag then picks the
 * foot. None of these three changes the character. The two clearing routines do change him: one
 * ends aiming and forgets his targets, the other leaves both alone.
 */
#include "game/characters/stances.hpp"

#include "game/characters/motions.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/placements.hpp"
#include "game/world/things.hpp"
#include "game/world/zones.hpp"

namespace game {

Weapon::Class weapon_class_of(const Character& character) {
    // A number past the table's end counts as the hand gun, so the lookup below stays within the
    // table.
    const u32 weapon = character.weapon < weapon_classes.count ? character.weapon.value() : u8(Weapon::hand_gun);
    return Weapon::Class(weapon_classes[weapon].value());
}

// The result is multiplied into table places by the stance routines and picks the pairs on stairs,
// so its numbers must keep to the order of those tables.
u32 grip_of(Weapon::Class weapon) { return weapon == Weapon::one_hand ? 0 : weapon == Weapon::launcher_class ? 2 : 1; }

s16 StanceAnimations::of(const Character& character) const {
    if (!character.flags.has(Character::has_own_animations)) return of_weapon(character);
    // Signed, so that kinds before the first opponent come out negative and fall back to the
    // weapon, as do kinds past the table's end.
    const s32 opponent = character.kind - CharacterKind::first_opponent;
    return opponent >= 0 && opponent < s32(by_kind.count) ? by_kind[opponent].value() : of_weapon(character);
}

namespace {

/// The foot that hasn't just stepped.
s16 next_foot(const Character& character, const StepPair& pair) {
    // The flag is only read here; asking twice without changing it gives the same foot.
    return character.flags.has(Character::other_foot) ? pair.left_first : pair.right_first;
}

bool has_lamp(const Character& character, Weapon::Class weapon) {
    // The lamp tables have no steps for the launcher: its grip 2 would lead to places 4 and 5 of
    // five walks, and to 6 to 8 of six runs.
    return character.flags.has(Character::lamp_on) && weapon != Weapon::launcher_class;
}

} // namespace

s16 stance_idle_animation(Ptr<Character> at) {
    const Character& character = *at;
    const Weapon::Class weapon = weapon_class_of(character);
    // Stairs come first: neither crouching nor the lamp matters on them.
    if (character.flags.has(Character::on_stairs))
        return next_foot(character, walk_pairs[stairs_walk_pairs[grip_of(weapon)]]);
    // Crouched is the even place, standing the odd one: a long gun held standing gives 2 * 1 + 1 =
    // 3.
    const u32 entry = 2 * grip_of(weapon) + !character.flags.has(Character::crouches);
    return next_foot(character, has_lamp(character, weapon) ? *walks_with_lamp[entry] : *walks[entry]);
}

s16 stance_move_animation(Ptr<Character> at, float speed) {
    constexpr u8 down = 2;
    const Character& character = *at;
    const Weapon::Class weapon = weapon_class_of(character);
    // One hand takes run pair 4 going up and 4 + 1 = 5 going down; any other value of stairs than
    // down counts as up.
    if (character.flags.has(Character::on_stairs))
        return next_foot(character,
                         run_pairs[stairs_run_pairs[grip_of(weapon)] + (character.stairs == down ? 1u : 0u)]);
    // Who crouches has one gait at any speed. Standing with a long gun at run_speed or above gives
    // 3 * 1 + 2 = 5, the last place of the lamp's table.
    const u32 gait = character.flags.has(Character::crouches) ? 0 : speed < run_speed ? 1 : 2;
    const u32 entry = 3 * grip_of(weapon) + gait;
    return next_foot(character, has_lamp(character, weapon) ? *runs_with_lamp[entry] : *runs[entry]);
}

s16 door_animation(Ptr<Character> character) {
    const Zone& zone = stage_zones[u32(character->zone)];
    // The object is tested first, as a zone may have none; then, and for doors that don't swing,
    // the weapon decides.
    if (zone.object && zone.object->record.as<Door>()->kind.has(door_swings))
        return zone.floor.has(Zone::second_side) ? motions::has_pulled_door : motions::has_pushed_door;
    return weapon_class_of(*character) == Weapon::one_hand ? door_animations->one_hand : door_animations->long_gun;
}

// --- what is over ----------------------------------------------------------------------------------------------------

void character_clear_state_flags(Ptr<Character> at) {
    const Character& character = *at;
    constexpr u32 fires_more_pellets = 0x00000002;
    character.flags.clear(Character::wants_to_aim | Character::in_the_air | Character::aims_at_focus |
                          Character::fires | Character::keeps_motion | Character::may_not_aim | Character::flashes |
                          Character::at_wall | Character::leans_out | Character::turns_camera | Character::ends_lean);
    character.intents.clear(Character::turns_first | Character::reloads | Character::holds_aim | fires_more_pellets);
    // As an unsigned number, -1 becomes 65535 and fails the test below like any other number
    // without a place in the target tables. The flags and intents are cleared by then in any case.
    const u32 number = u16(character.number);
    if (number >= locked_targets.count) return; // an enemy in a scene
    aimed_bodies[number] = null;
    old_targets[number] = locked_targets[number] = null;
}

void character_stop_action(Ptr<Character> at) {
    const Character& character = *at;
    constexpr u32 unnamed_notice = 0x00002000;
    // Wanting to aim, aiming at the focus and being at a wall stay set, and so do the intents and
    // the locked target.
    character.flags.clear(Character::in_the_air | Character::fires | Character::keeps_motion | Character::flashes |
                          Character::leans_out | Character::turns_camera | Character::ends_lean);
    character.notices.clear(unnamed_notice);
}

void character_nothing() {}

extern const std::span<const RoutineEntry> stance_routines{
    routines<stance_idle_animation, stance_move_animation, door_animation, character_clear_state_flags,
             character_stop_action, character_nothing>};

} // namespace game

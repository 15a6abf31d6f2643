/*
 * Turns the type an animation gives into a glow on the body, a shot from the weapon or a thrown
 * bomb. One entry function sorts the types and refuses them all while play is updated.
 */
#include "game/weapons/hand/animation_shots.hpp"

#include "game/game_state.hpp"
#include "game/weapons/bombs.hpp"
#include "game/weapons/hand/hit_glow.hpp"
#include "game/weapons/rockets.hpp"
#include "game/weapons/shots.hpp"
#include "game/world/character.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/weapons.hpp"

namespace game {
namespace {

/// With a second weapon he fires both.
void fire_weapon(const Character& character) {
    const Ptr<ObjectSlot> slot = character.slot;
    if (character.second_weapon != Weapon::none) {
        for (const s16 mode : {single_shot, from_left_hand}) spawn_projectile(slot, 0, 0, 0, 60, 5, mode);
        return;
    }
    if (character.weapon == Weapon::launcher || character.weapon == Weapon::rocket) rocket_launch(slot, 0, 0, 0, 5, 0);
    else spawn_projectile(slot, 0, 0, 0, 30, 5, single_shot);
}

void throw_bomb(const Character& character) {
    // The bone's matrix goes through the shared current_matrix, whose translation is the point the
    // bomb starts from.
    matrix_copy(current_matrix, pointer_to(character.bones[Bone::left_hand]));
    const Point hand = *current_matrix->translation;
    const bool throws_far = character.kind == CharacterKind::cloaked_opponent;
    spawn_thrown_bomb(character.slot, hand.x, hand.y, hand.z, throws_far ? 0.62831855f : 0.31415927f,
                      throws_far ? 80 : 25);
}

} // namespace

bool character_shot_fire(Ptr<ObjectSlot> slot, s32 type) {
    if (game_mode_bits.has(play_is_updated)) return false;
    const Character& character = *slot->record.as<Character>();
    if (AnimationShot::first_glow <= type && type <= AnimationShot::last_glow) {
        constexpr u8 parts[]{10, 9, 8};
        // Types 1 to 6 run through the parts twice: 1 and 4 give 10, 2 and 5 give 9, 3 and 6 give
        // 8. The part is stored first because the spawn below is handed only the character.
        character.hit_bone = parts[(type - 1) % 3];
        hit_glow_spawn(pointer_to(character), 0, 0, 0);
    } else if (type == AnimationShot::shot) {
        fire_weapon(character);
    } else if (type == AnimationShot::bomb) {
        throw_bomb(character);
    }
    // True for unlisted types as well, and whether or not anything was spawned.
    return true;
}

extern const std::span<const RoutineEntry> animation_shot_routines{routines<character_shot_fire>};

} // namespace game

/*
 * Keeps the weapon or tool in a character's hand in step with him, in an object slot that he owns.
 * An update compares the number in the record with the holder's choice, builds a matrix from the
 * hand's bone, stores it as the whole weapon's, and then places the second part according to the
 * kind of weapon. That part comes last because it starts from the stored or current matrix. The
 * draw routine turns the stored matrices into fixed point and adds one model for each part that
 * counts.
 */
#include "game/weapons/hand/hand_weapons.hpp"

#include "game/characters/character_drawing.hpp"
#include "game/characters/motions.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/lights.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/weapons/hand/attachments.hpp"
#include "game/weapons/hand/firing.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"

#include <numbers>

namespace game {
namespace {

constexpr float half_turn = std::numbers::pi_v<float>, quarter_turn = half_turn / 2;

/// Tools with a grip of their own, besides Weapon::tool.
enum Tool : u8 { upright_tool = 14, long_tool = 16, small_tool = 17 };

const Character& holder_of(Ptr<ObjectSlot> slot) { return *slot->owner->record.as<Character>(); }

bool spawn(Ptr<ObjectSlot> character, HandWeapon::Hand hand, Callback<void(Ptr<ObjectSlot>)> update) {
    const Ptr<ObjectSlot> slot = object_alloc(8, 4, 2);
    if (!slot) return false;
    slot->enable_bits |= event_is_updated;
    // A slot made on a screen or on the title also gets the bits of that mode, besides the one for
    // events.
    if (game_mode_bits.has(screen_is_updated | mode_screen)) slot->enable_bits |= screen_is_updated | mode_screen;
    else if (game_mode_bits.has(title_is_updated | mode_title)) slot->enable_bits |= title_is_updated | mode_title;
    slot->role = keeper_role;
    slot->owner = character;
    slot->update = update;
    slot->draw = callback<weapon_effect_draw>;

    const Ptr<HandWeapon> weapon = slot->record.as<HandWeapon>();
    const Character& holder = holder_of(slot);
    weapon->in_use = 2;
    weapon->hand = hand;
    weapon_effect_setup(weapon, hand == HandWeapon::right ? holder.weapon : holder.second_weapon);
    if (hand == HandWeapon::right && character->role == player_role) {
        // Neither result is looked at: the weapon counts as spawned even when there is no room for
        // sights or lamp.
        weapon_sights_spawn(slot);
        weapon_lamp_spawn(slot);
    }
    return true;
}

/// Shows what the hand holds by now. False when that is nothing.
bool follow_choice(Ptr<HandWeapon> weapon, u8 number) {
    // Setup runs on a change alone, since it zeroes the shot count and the part's angle and would
    // hold both at their start if called in every frame. A number without a model leaves the slot
    // alive, waiting for the next choice.
    if (weapon->weapon != number) weapon_effect_setup(weapon, number);
    return number < weapon_models.count;
}

/// The animation has him put the weapon down to work with both hands.
bool has_let_go(const Character& holder) {
    const HandWeaponConstants& constants = *hand_weapon_constants;
    if (holder.state != PlayerState::leaves_by_tool) return false;
    const CharacterMotion& leaves = motions::leaves_by_tool;
    if (leaves.launcher.has(holder.upper_animation)) return holder.upper_frame >= constants.other_let_go_frame;
    return leaves.has(holder.upper_animation) && holder.upper_frame >= constants.let_go_frame;
}

void place_in_right_hand(const HandWeapon& weapon, const Character& holder) {
    // The number is used as an index here, so `follow_choice` has to have returned true first.
    const HandPlace& grip = weapon_grips[weapon.weapon];
    const auto& depths = hand_weapon_constants->tool_depths;
    const auto hold = [&](double depth) { matrix_move(float(grip.x), float(grip.y), depth); };
    matrix_copy(current_matrix, pointer_to(holder.bones[Bone::right_hand]));
    switch (weapon.weapon) {
    case upright_tool:
        hold(depths[0]);
        matrix_rotate_y(-quarter_turn);
        matrix_rotate_x(quarter_turn);
        return;
    case long_tool:
        hold(depths[1]);
        matrix_rotate_x(half_turn);
        matrix_rotate_z(-quarter_turn / 2);
        return;
    case small_tool:
        hold(depths[2]);
        matrix_rotate_x(half_turn);
        matrix_scale(0.6f, 0.6f, 0.6f);
        return;
    }
    // The placement stored by the previous update leaves the weapon where it was in the world
    // while the hand moves on. `keep_placement` then stores the same values again, so it holds
    // still for as long as this is true. The three tools above have returned by now and stay in
    // the hand.
    if (has_let_go(holder)) {
        matrix_copy(current_matrix, pointer_to(weapon.parts[HandWeapon::whole]));
        copy(current_matrix->translation, weapon.position);
        return;
    }
    hold(0);
    matrix_rotate_y(-quarter_turn);
    matrix_rotate_x(half_turn);
}

void keep_placement(const HandWeapon& weapon, const Character& holder) {
    matrix_copy(pointer_to(weapon.parts[HandWeapon::whole]), current_matrix);
    copy(weapon.position, current_matrix->translation);
    weapon.area = holder.area;
}

/// It stays where it is on the weapon.
void move_part_along(const HandWeapon& weapon) {
    if (weapon.part_count == 2)
        matrix_copy(pointer_to(weapon.parts[HandWeapon::moving]), pointer_to(weapon.parts[HandWeapon::whole]));
}

/// False when the animation has taken the tool out of the hand.
bool place_in_left_hand(const HandWeapon& weapon, const Character& holder) {
    const SecondWeaponConstants& constants = *second_weapon_constants;
    const HandPlace& grip = weapon_grips[weapon.weapon];
    const auto hold = [&](double depth) { matrix_move(float(grip.x), float(grip.y), depth); };
    const auto has_ended = [&](const CharacterMotion& motion, EnemyState::Number state) {
        // While play is updated, any other state ends the use at once. Otherwise the tool goes
        // when the matching animation of the upper body has ended.
        if (game_mode_bits.has(play_is_updated) && holder.state != state) return true; // something has interrupted him
        return holder.flags.has(Character::upper_ended) && motion.has(holder.upper_animation);
    };
    matrix_copy(current_matrix, pointer_to(holder.bones[Bone::left_hand]));
    if (weapon.weapon == Weapon::pole) {
        hold(0);
        matrix_rotate_x(half_turn);
        matrix_rotate_x(-quarter_turn);
        return !has_ended(motions::strikes_with_pole, EnemyState::strikes);
    }
    if (weapon.weapon == Weapon::tool) {
        if (holder.state != PlayerState::leaves_by_tool) return false;
        hold(constants.tool_depth);
        matrix_rotate_z(half_turn);
        matrix_rotate_x(-quarter_turn);
        return true;
    }
    hold(0);
    matrix_rotate_y(-quarter_turn);
    matrix_rotate_x(float(weapon.part_angle + constants.turn));
    if (weapon.weapon == small_tool) matrix_scale(0.6f, 0.6f, 0.6f);
    if (weapon.weapon == long_tool) {
        if (has_ended(motions::uses_tool, EnemyState::uses_tool)) return false;
        matrix_scale(1.2f, 2, 1.2f);
    }
    return true;
}

/// A tool's second part opens by and by.
void tilt_part(const HandWeapon& weapon) {
    const SecondWeaponConstants& constants = *second_weapon_constants;
    // The test comes before the step, so the angle may end beyond the limit: with a limit of 1 and
    // a step of 0.3 it goes 0.3, 0.6, 0.9, 1.2 and stays there.
    if (weapon.part_angle < constants.widest_tilt) weapon.part_angle = float(weapon.part_angle + constants.tilt_step);
    matrix_copy(current_matrix, pointer_to(weapon.parts[HandWeapon::whole]));
    matrix_rotate_x(weapon.part_angle);
    matrix_copy(pointer_to(weapon.parts[HandWeapon::moving]), current_matrix);
}

bool is_in_way_of_view(const HandWeapon& weapon, const Character& holder) {
    if (weapon.weapon != Weapon::launcher || holder.state != PlayerState::moves) return false;
    // Positive when the head is higher. Each direction has its own limit: with limits 10 and 20, a
    // difference of 12 hides the launcher and -12 does not.
    const float head_above = holder.joints[Bone::head].y - holder.joints[Bone::right_hand].y;
    return head_above >= 0 ? head_above > launcher_hidden_at[0] : -head_above > launcher_hidden_at[1];
}

} // namespace

bool hand_weapon_spawn(Ptr<ObjectSlot> character) {
    return spawn(character, HandWeapon::right, callback<weapon_effect_update>);
}
bool second_weapon_spawn(Ptr<ObjectSlot> character) {
    return spawn(character, HandWeapon::left, callback<weapon_effect_update_second>);
}

void weapon_effect_setup(Ptr<HandWeapon> weapon, u8 number) {
    weapon->weapon = number;
    weapon->shot_frame = weapon->fires = 0; // or the new weapon would eject the old one's casing
    weapon->unused = 0;
    weapon->part_angle = 0;
    // A number without a model must not reach the table below. The models and part count of the
    // last weapon stay in the record, and the draw routine passes them over by the same test on
    // the number.
    if (number >= weapon_models.count) return;
    weapon->models = weapon_models[number];
    weapon->part_count = weapon->models[HandWeapon::moving] ? 2 : 1;
    // The repeater's fire update moves its magazine by this offset. Setting the part count above
    // also brings back a magazine that was hidden when the weapon was changed.
    if (weapon->part_count == 2) *weapon->moving_part = number == Weapon::repeater ? Point{0, -6, 7} : Point{0, 0, 0};
}

void weapon_effect_update(Ptr<ObjectSlot> slot) {
    const Character& holder = holder_of(slot);
    const Ptr<HandWeapon> weapon = slot->record.as<HandWeapon>();
    if (holder.flags.has(Character::leaves)) {
        object_free(slot);
        return;
    }
    if (!follow_choice(weapon, holder.weapon)) return;
    place_in_right_hand(*weapon, holder);
    keep_placement(*weapon, holder);
    // The fire updates need the weapon's matrix still in `current_matrix`, so nothing may change
    // it between the placement and here.
    switch (weapon->weapon) {
    case Weapon::hand_gun:
    case Weapon::enemy_hand_gun:
    case Weapon::quiet_gun: hand_gun_fire_update(weapon, pointer_to(holder)); break;
    case Weapon::repeater: repeater_fire_update(weapon, pointer_to(holder)); break;
    case Weapon::scatter_gun: scatter_gun_fire_update(weapon, pointer_to(holder)); break;
    case Weapon::turning_barrels: turning_barrels_update(weapon); break;
    default: move_part_along(*weapon);
    }
    slot->drawable = 1;
}

void weapon_effect_update_second(Ptr<ObjectSlot> slot) {
    const Character& holder = holder_of(slot);
    const Ptr<HandWeapon> weapon = slot->record.as<HandWeapon>();
    constexpr u8 keeps_second_weapon = 4;
    if (holder.flags.has(Character::leaves) ||
        (game_mode_bits.has(event_is_updated) && !holder.scene_flags.has(keeps_second_weapon))) {
        object_free(slot);
        return;
    }
    if (!follow_choice(weapon, holder.second_weapon)) return;
    // The slot itself goes when the tool's use is over, unlike a choice without a model, which
    // merely skips the frame. Another use needs a new spawn.
    if (!place_in_left_hand(*weapon, holder)) {
        object_free(slot);
        return;
    }
    keep_placement(*weapon, holder);
    if (weapon->weapon == Weapon::tool) tilt_part(*weapon);
    else move_part_along(*weapon);
    slot->drawable = 1;
}

void weapon_effect_draw(Ptr<ObjectSlot> slot) {
    const Character& holder = holder_of(slot);
    const HandWeapon& weapon = *slot->record.as<HandWeapon>();
    if (weapon.weapon >= weapon_models.count || !is_seen(holder) || is_in_way_of_view(weapon, holder)) return;

    view_fog_set(holder.area);
    if (game_mode_bits.has(mode_screen | mode_title)) lights_append(*screen_lights);
    else lights_append(*holder.lights, holder.flags.has(Character::flashes) ? 3 : 2);
    for (s32 part = 0; part < weapon.part_count; ++part) {
        const Ptr<FixedMatrix> fixed = pointer_to(weapon.fixed_parts[part]);
        // The display list is given the address of the fixed matrix, not its numbers, so the
        // matrix lives in the slot's record and not on the stack.
        matrix_to_fixed(pointer_to(weapon.parts[part]), fixed);
        append(main_gfx_pointer, {gfx::load_matrix(fixed), gfx::call(weapon.models[part])});
    }
}

extern const std::span<const RoutineEntry> hand_weapon_routines{
    routines<hand_weapon_spawn, second_weapon_spawn, weapon_effect_setup, weapon_effect_update,
             weapon_effect_update_second, weapon_effect_draw>};

} // namespace game

/*
 * Keeps a weapon's sights and lamp and a character's fuel tank in place, as pool objects of their
 * own. Their updates copy the matrix of what carries them, shift it and mark the slot drawable;
 * drawing then uses that matrix. Sights and lamp belong to the weapon, which belongs to the
 * character, and share one way of spawning and placing, while the tank belongs to the character
 * directly. When the character leaves, the update frees the slot.
 */
#include "game/weapons/hand/attachments.hpp"

#include "game/characters/character_drawing.hpp"
#include "game/effects/flames.hpp"
#include "game/graphics/frame.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/weapons/hand/hand_weapons.hpp"
#include "game/world/character.hpp"

#include <numbers>

namespace game {
namespace {

// Begins with a SmallEffectRecord, so the helpers that place and draw can treat the slot as a
// plain effect.
union Attachment {
    enum : s16 { no_mount = 3 };
    u8 bytes[200];
    Inner<0x00, SmallEffectRecord> effect;
    Field<0xC6, s16> variant; // which of the mounts
};
static_assert(fits(&Attachment::variant));

// Goes two steps up: the attachment's owner is the weapon, whose owner is the character. Both
// links must still hold.
const Character& holder_of(Ptr<ObjectSlot> attachment) { return *attachment->owner->owner->record.as<Character>(); }

// False when the pool gives no slot. The slot isn't made drawable here; place_on_weapon does that
// once there is a matrix.
bool spawn(Ptr<ObjectSlot> weapon, Callback<void(Ptr<ObjectSlot>)> update, Callback<void(Ptr<ObjectSlot>)> draw) {
    const Ptr<ObjectSlot> slot = object_alloc(15, 4, 2);
    if (!slot) return false;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated;
    slot->owner = weapon;
    slot->update = update;
    slot->draw = draw;
    const Attachment& attachment = *slot->record.as<Attachment>();
    attachment.effect->in_use = 2;
    const u8 number = weapon->record.as<HandWeapon>()->weapon;
    // Numbers up to scatter_gun are kept as they are and others become 3. The updates later write
    // their own value over it.
    attachment.variant = number <= Weapon::scatter_gun ? s16(number) : s16(Attachment::no_mount);
    return true;
}

// The work is done in the shared current_matrix and then copied out, so the weapon's own matrix
// isn't moved.
void place_on_weapon(Ptr<ObjectSlot> slot, double y, double z) {
    const SmallEffectRecord& record = *slot->record.as<SmallEffectRecord>();
    matrix_copy(current_matrix, pointer_to(slot->owner->record.as<HandWeapon>()->parts[HandWeapon::whole]));
    matrix_move(0.0f, y, z);
    matrix_copy(record.matrix, current_matrix);
    slot->drawable = 1;
}

void draw(Ptr<ObjectSlot> slot, Ptr<DisplayCommand> model) {
    const Ptr<SmallEffectRecord> record = slot->record.as<SmallEffectRecord>();
    record->model = model;
    small_effect_draw_model(record);
}

} // namespace

// --- sights ----------------------------------------------------------------------------------------------------------

bool weapon_sights_spawn(Ptr<ObjectSlot> weapon) {
    return spawn(weapon, callback<weapon_sights_update>, callback<weapon_sights_draw>);
}

void weapon_sights_update(Ptr<ObjectSlot> slot) {
    const Character& holder = holder_of(slot);
    if (holder.flags.has(Character::leaves)) {
        object_free(slot);
        return;
    }
    const u8 number = slot->owner->record.as<HandWeapon>()->weapon;
    // Returning here leaves the last matrix as it was. The bound also keeps the number inside
    // weapon_classes.
    if (holder.weapon == Weapon::launcher || number >= weapon_classes.count) return;
    const AttachmentConstants& constants = *attachment_constants;
    const u8 held = weapon_classes[number];
    // From here on the variant is a weapon class, not the number stored at the spawn, and drawing
    // picks the model by it.
    slot->record.as<Attachment>()->variant = held;
    const auto& mounts = constants.long_gun_sights;
    // The mounts begin with class 1, so class 2 reads mounts[1]. Classes past scatter sit at the
    // weapon's origin.
    if (held == Weapon::one_hand) place_on_weapon(slot, 0, constants.hand_gun_sights_z);
    else if (held <= Weapon::scatter) place_on_weapon(slot, mounts[held - 1].y, mounts[held - 1].z);
    else place_on_weapon(slot, 0, 0);
}

void weapon_sights_draw(Ptr<ObjectSlot> slot) {
    const Character& holder = holder_of(slot);
    if (!is_seen(holder) || holder.weapon > Weapon::scatter_gun) return;
    draw(slot, slot->record.as<Attachment>()->variant == Weapon::one_hand ? hand_gun_sights : long_gun_sights);
}

// --- the lamp --------------------------------------------------------------------------------------------------------

bool weapon_lamp_spawn(Ptr<ObjectSlot> weapon) {
    return spawn(weapon, callback<weapon_lamp_update>, callback<weapon_lamp_draw>);
}

void weapon_lamp_update(Ptr<ObjectSlot> slot) {
    const Character& holder = holder_of(slot);
    if (holder.flags.has(Character::leaves)) {
        object_free(slot);
        return;
    }
    // With the lamp off the matrix isn't kept up to date. weapon_lamp_draw tests the same flag, so
    // the old one isn't drawn.
    if (holder.weapon == Weapon::launcher || !holder.flags.has(Character::lamp_on)) return;
    const AttachmentConstants& constants = *attachment_constants;
    const u8 number = slot->owner->record.as<HandWeapon>()->weapon;
    // Here the variant is the weapon's number, while the sights keep a class.
    slot->record.as<Attachment>()->variant = number;
    if (number == Weapon::hand_gun) place_on_weapon(slot, constants.hand_gun_lamp->y, constants.hand_gun_lamp->z);
    else if (number == Weapon::repeater) place_on_weapon(slot, 0, constants.repeater_lamp_z);
    else if (number == Weapon::scatter_gun)
        place_on_weapon(slot, constants.scatter_gun_lamp->y, constants.scatter_gun_lamp->z);
    else place_on_weapon(slot, 0, 0);
}

void weapon_lamp_draw(Ptr<ObjectSlot> slot) {
    const Character& holder = holder_of(slot);
    const bool has_mount = holder.weapon != Weapon::launcher && holder.weapon < weapon_models.count;
    if (is_seen(holder) && holder.flags.has(Character::lamp_on) && has_mount) draw(slot, lamp_model);
}

// --- the flame thrower's fuel ----------------------------------------------------------------------------------------

bool flame_tank_spawn(Ptr<ObjectSlot> character) {
    const Ptr<ObjectSlot> slot = object_alloc(1, 4, 2);
    if (!slot) return false;
    slot->role = keeper_role;
    slot->enable_bits |= event_is_updated;
    // The owner is the character himself, so the tank's routines go up one step, not two.
    slot->owner = character;
    slot->update = callback<body_attachment_update>;
    slot->draw = callback<body_attachment_draw>;
    slot->record.as<Body>()->role = 2;
    return true;
}

void body_attachment_update(Ptr<ObjectSlot> slot) {
    const Character& owner = *slot->owner->record.as<Character>();
    if (owner.flags.has(Character::leaves)) {
        const Local<Vector> place;
        *place = {owner.position->x, owner.position->y + 100, owner.position->z};
        // The tank leaves behind two flame sprites, 100 above his position, that differ only in
        // their start value.
        for (const s32 start : {-2, 0}) spawn_flame_sprite(place, null, start, 1, 1);
        object_free(slot);
        return;
    }
    constexpr float quarter_turn = std::numbers::pi_v<float> / 2;
    const AttachmentConstants& constants = *attachment_constants;
    // Each call works on current_matrix as the last one left it, so the move must stay before the
    // two quarter turns or the tank would sit elsewhere.
    matrix_copy(current_matrix, pointer_to(owner.bones[Bone::chest]));
    matrix_move(constants.tank_x, constants.tank_y, 0.0);
    matrix_rotate_z(-quarter_turn);
    matrix_rotate_y(-quarter_turn);
    matrix_copy(slot->record.as<ModelRecord>()->matrix, current_matrix);
    slot->drawable = 1;
}

void body_attachment_draw(Ptr<ObjectSlot> slot) {
    if (!is_seen(*slot->owner->record.as<Character>())) return;
    const ModelRecord& record = *slot->record.as<ModelRecord>();
    matrix_to_fixed(record.matrix, record.fixed_matrix);
    append(main_gfx_pointer, {gfx::load_matrix(record.fixed_matrix), gfx::call(flame_tank_model)});
}

extern const std::span<const RoutineEntry> weapon_attachment_routines{
    routines<weapon_sights_spawn, weapon_sights_update, weapon_sights_draw, weapon_lamp_spawn, weapon_lamp_update,
             weapon_lamp_draw, flame_tank_spawn, body_attachment_update, body_attachment_draw>};

} // namespace game

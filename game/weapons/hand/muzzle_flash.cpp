/*
 * Shows a short burst of fire at a gun's muzzle. Spawning fixes the place and the angles, picks
 * images and shapes by the shooter's weapon, and puts those into globals that the draw step reads
 * for whichever flash it draws. Drawing, not updating, advances the frame; the update only
 * rebuilds the matrix or frees the slot once the last frame has been drawn.
 */
#include "game/weapons/hand/muzzle_flash.hpp"

#include "game/effects/images.hpp"
#include "game/game_state.hpp"
#include "game/world/character.hpp"
#include "game/world/weapons.hpp"

namespace game {
namespace {

struct Layer {
    Ptr<u32> images; // by frame
    Ptr<DisplayCommand> shape;
};
struct Look {
    Layer first, second;
    s16 frames;
};
// Weapons without a case of their own get the small flash. The last number is how many frames the
// flash is drawn.
Look look_of(u8 weapon) {
    switch (weapon) {
    case Weapon::repeater:
    case Weapon::enemy_repeater:
    case Weapon::swept_gun:
        return {{repeater_flash_images, repeater_flash}, {repeater_flash_jet_images, repeater_flash_jet}, 1};
    case Weapon::scatter_gun: return {{wide_flash_images, wide_flash}, {wide_flash_jet_images, wide_flash_jet}, 2};
    case Weapon::launcher:
    case Weapon::rocket: return {{large_flash_images, large_flash}, {large_flash_jet_images, large_flash_jet}, 2};
    default: return {{small_flash_images, small_flash}, {small_flash_jet_images, small_flash_jet}, 1};
    }
}

} // namespace

bool muzzle_flash_spawn(Ptr<ObjectSlot> shooter, float x, float y, float z, Ptr<Vector> angles) {
    const Ptr<ObjectSlot> slot = object_alloc(15, 4, 32);
    if (!slot) return false;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated | mode_event;
    slot->owner = shooter;
    slot->update = callback<muzzle_flash_update>;
    slot->draw = callback<muzzle_flash_draw>;
    slot->drawable = 1;

    const MuzzleFlash& flash = *slot->record.as<MuzzleFlash>();
    // The pitch changes its sign on the way from the shot's angles to the model's, and roll is
    // dropped.
    const Placement& placement = *flash.effect->placement;
    *placement.position = {x, y, z};
    *placement.angles = {-angles->x, angles->y, 0};
    *placement.scale = {1, 1, 1};
    flash.effect->in_use = 2;
    flash.unused = 0;
    // Drawing counts up before it picks an image, so -1 makes the first one image 0. With two
    // frames it goes -1, 0, 1, and the next update frees the slot.
    flash.frame = -1;
    const MatrixScope current;
    small_effect_matrix_build(flash.effect); // whoever fires last in a frame has it drawn before its first update

    // The shooter's record is read as a character's, so only characters may be passed in.
    const Look look = look_of(shooter->record.as<Character>()->weapon);
    flash.frame_count = look.frames;
    flash_images = look.first.images;
    flash_shape = look.first.shape;
    second_flash_images = look.second.images;
    second_flash_shape = look.second.shape;
    return true;
}

void muzzle_flash_update(Ptr<ObjectSlot> slot) {
    const MuzzleFlash& flash = *slot->record.as<MuzzleFlash>();
    if (flash.frame < flash.frame_count - 1) small_effect_matrix_build(flash.effect);
    else object_free(slot);
}

void muzzle_flash_draw(Ptr<ObjectSlot> slot) {
    const MuzzleFlash& flash = *slot->record.as<MuzzleFlash>();
    if (flash.frame < flash.frame_count - 1) ++flash.frame;
    matrix_to_fixed(flash.effect->matrix, flash.effect->fixed_matrix);
    fire_layers_draw(flash.effect->fixed_matrix, {flash_images.value()[flash.frame], flash_shape},
                     {second_flash_images.value()[flash.frame], second_flash_shape});
}

extern const std::span<const RoutineEntry> muzzle_flash_routines{
    routines<muzzle_flash_spawn, muzzle_flash_update, muzzle_flash_draw>};

} // namespace game

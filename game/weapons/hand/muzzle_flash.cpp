#include "game/weapons/hand/muzzle_flash.hpp"

#include "game/game_state.hpp"
#include "game/world/character.hpp"
#include "game/world/weapons.hpp"

namespace game {
namespace {

struct Look {
    FireLayer first, second;
    s16 frames;
};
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
    const Placement& placement = *flash.effect->placement;
    *placement.position = {x, y, z};
    *placement.angles = {-angles->x, angles->y, 0};
    *placement.scale = {1, 1, 1};
    flash.effect->in_use = 2;
    flash.unused = 0;
    flash.frame = -1;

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
    fire_layers_draw(flash.effect->fixed_matrix, {flash_images, flash_shape}, {second_flash_images, second_flash_shape},
                     flash.frame);
}

void fire_layers_draw(Ptr<FixedMatrix> placement, FireLayer first, FireLayer second, s32 frame) {
    using namespace gfx;
    constexpr Mix glow{primitive, environment, texel, environment}, shape{zero, zero, zero, texel};
    constexpr u32 white = 0xFFFFFFFF, yellow = 0xFFC800FF;
    append(main_gfx_pointer, {load_matrix(placement), combine(glow, shape, unchanged, unchanged),
                              primitive_colour(white, 255), environment_colour(yellow)});
    for (const FireLayer& layer : {first, second}) {
        grey_image_load(layer.images[frame]);
        append(main_gfx_pointer, {call(layer.shape)});
    }
    constexpr Mix lit{texel, zero, shade, zero};
    append(main_gfx_pointer, {combine(lit, shape, unchanged, unchanged)});
}

void grey_image_load(u32 image) {
    using namespace gfx;
    constexpr u32 side = 32, last_texel = (side - 1) * 4;
    append(main_gfx_pointer, {texture_image(grey, bits_16, 1, image), set_tile(loading_tile, {grey, bits_16, 0}),
                              load_sync(), load_block(side * side / 4, 0x400), pipe_sync(),
                              set_tile(0, {grey, bits_4, 2}), tile_size(0, 0, 0, last_texel, last_texel)});
}

extern const std::span<const RoutineEntry> muzzle_flash_routines{
    routines<muzzle_flash_spawn, muzzle_flash_update, muzzle_flash_draw>};

} // namespace game

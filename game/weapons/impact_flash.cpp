/*
 * Shows a brief glow at a point of impact. Spawning takes an object slot, fills in its effect
 * record and hooks up two callbacks; after that the slot needs no owner, since its own update
 * frees it. Both callbacks share the frame counter: the update reads it as a lifetime, the draw as
 * a picture number.
 */
#include "game/weapons/impact_flash.hpp"

#include "game/effects/images.hpp"
#include "game/game_state.hpp"

namespace game {

bool spawn_impact_flash(Ptr<Vector> place, Ptr<Vector> angles) {
    const Ptr<ObjectSlot> slot = object_alloc(2, 4, 32);
    if (!slot) return false;
    const ImpactFlash& flash = *slot->record.as<ImpactFlash>();
    const EffectRecord& effect = *flash.effect;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated | mode_event;
    slot->update = callback<impact_flash_update>;
    slot->draw = callback<impact_flash_draw>;
    slot->drawable = 1;
    copy(effect.placement->position, place);
    copy(effect.placement->angles, angles);
    *effect.placement->scale = {1, 1, 1};
    effect.model = impact_flash_model;
    effect.in_use = 1;
    // Starting at -1 gives two pictures: frame -1 draws image 0, frame 0 draws image 1.
    flash.unused = flash.frame = -1;
    effect_matrix_build(flash.effect);
    return true;
}

void impact_flash_update(Ptr<ObjectSlot> slot) {
    const ImpactFlash& flash = *slot->record.as<ImpactFlash>();
    // The first update raises -1 to 0 and the second frees the slot, so the draw's index stays
    // within the two images.
    if (flash.frame < 0) ++flash.frame;
    else object_free(slot);
}

void impact_flash_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    const ImpactFlash& flash = *slot->record.as<ImpactFlash>();
    if (!object_in_view_test(flash.effect->placement->position, 1)) return;

    // From the second colour to the first as the texel is brighter.
    constexpr Mix glow{primitive, environment, texel, environment}, shape{zero, zero, zero, texel};
    constexpr u32 white = 0xFFFFFFFF, orange = 0xFFC800FF;
    append(main_gfx_pointer,
           {combine(glow, shape, unchanged, unchanged), primitive_colour(white, 255), environment_colour(orange)});
    load_image(impact_flash_images[u32(flash.frame + 1)]);
    effect_draw_model(flash.effect);
    constexpr Mix shaded{texel, zero, shade, zero};
    // The sync lets the flash finish before the combiner changes to texel times shade for whatever
    // is drawn next.
    append(main_gfx_pointer, {pipe_sync(), combine(shaded, shape, unchanged, unchanged)});
}

extern const std::span<const RoutineEntry> impact_flash_routines{
    routines<spawn_impact_flash, impact_flash_update, impact_flash_draw>};

} // namespace game

/*
 * Lights up a struck body part with a flat square that swells for a few frames and then vanishes.
 * Spawning takes a slot from the object pool and stores which part was hit. From then on the
 * update grows the square and places it anew on the owner's bone, and the draw step turns that
 * matrix into fixed point and emits the display commands. The slot's owner has to be a character,
 * because the update reads its bones.
 */
#include "game/weapons/hand/hit_glow.hpp"

#include "game/effects/images.hpp"
#include "game/game_state.hpp"
#include "game/world/body_parts.hpp"
#include "game/world/character.hpp"

namespace game {

bool hit_glow_spawn(Ptr<Character> character, float, float, float) {
    const Ptr<ObjectSlot> slot = object_alloc(15, 4, 32);
    if (!slot) return false;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated;
    slot->owner = character->slot;
    slot->update = callback<hit_glow_update>;
    slot->draw = callback<hit_glow_draw>;
    // Width and height start at 0 and are built up by the update; z stays 1.
    const HitGlow& glow = *slot->record.as<HitGlow>();
    *glow.effect->placement->scale = {0, 0, 1};
    glow.effect->in_use = 2;
    glow.frame = 0;
    glow.part = s32(character->hit_bone);
    return true;
}

void hit_glow_update(Ptr<ObjectSlot> slot) {
    const HitGlow& glow = *slot->record.as<HitGlow>();
    // Tested before the count goes up: the values 0 to 5 each let it grow once, and the seventh
    // update finds 6 and frees the slot.
    if (glow.frame > HitGlow::last_frame) {
        object_free(slot);
        return;
    }
    ++glow.frame;
    const Vector& scale = *glow.effect->placement->scale;
    scale.x = float(scale.x + hit_glow_growth);
    scale.y = float(scale.y + hit_glow_growth);

    constexpr float eighth_turn = 0.7853982f;
    const BodyPart& part = body_parts[u32(glow.part)];
    matrix_copy(current_matrix, pointer_to(slot->owner->record.as<Character>()->bones[s32(part.bone)]));
    matrix_move(*part.place);
    matrix_rotate_z(eighth_turn);
    matrix_rotate_y(eighth_turn);
    matrix_scale(scale.x, scale.y, scale.z);
    matrix_copy(glow.effect->matrix, current_matrix);
    // Not set at the spawn, because there is no matrix to draw with until this first update has
    // built one.
    slot->drawable = 1;
}

void hit_glow_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    const HitGlow& glow = *slot->record.as<HitGlow>();
    constexpr u32 on_head = 0xF0503000, on_middle = 0x20FF3000, elsewhere = 0x40B0F000;
    const u32 bone = body_parts[u32(glow.part)].bone;
    const u32 colour = bone == Bone::head                           ? on_head
                       : bone == Bone::chest || bone == Bone::waist ? on_middle
                                                                    : elsewhere;
    // The count is already 1 at the first drawing, so 1 to 3 are opaque and 4 to 6 get 0xBF. The
    // colours above end in a zero byte, which leaves room for this alpha.
    const u32 alpha = glow.frame < 4 ? 0xFF : 0xBF;

    constexpr Mix shine{primitive, environment, texel, environment}, shape{zero, zero, zero, texel},
        faded{combined, zero, environment, zero};
    matrix_to_fixed(glow.effect->matrix, glow.effect->fixed_matrix);
    append(main_gfx_pointer, {load_matrix(glow.effect->fixed_matrix), pipe_sync(), geometry(fogged | cull_back, 0),
                              render_mode(translucent_surface), combine(shine, shape, unchanged, faded),
                              primitive_colour(0xFFFFFFFF, 255), environment_colour(colour | alpha)});
    load_image(hit_glow_image);
    constexpr Mix lit{texel, zero, shade, zero};
    append(main_gfx_pointer,
           {load_vertices(hit_glow_square, 4), triangles(0, 1, 2, 0, 2, 3), pipe_sync(),
            geometry(0, fogged | cull_back), combine(lit, shape, unchanged, unchanged), render_mode(view_surface)});
}

extern const std::span<const RoutineEntry> hit_glow_routines{routines<hit_glow_spawn, hit_glow_update, hit_glow_draw>};

} // namespace game

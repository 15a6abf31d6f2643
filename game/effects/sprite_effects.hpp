/// What most effects are: an image on a small model that lives for some frames, moves, grows and fades. A module of
/// effects says how each of its sprites begins, what changes with a frame, and how it looks:
///
///     bool spawn_flash(float x, float y, float z) {
///         return bool(effect_spawn({.place = {x, y, z}, .scale = {2, 2, 2}, .model = glow_square},
///                                  callback<flash_update>, callback<flash_draw>));
///     }
#pragma once

#include "game/effects/images.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

union SpriteEffect {
    u8 bytes[368];
    Inner<0x000, EffectRecord> effect;
    Inner<0x000, Vector> position;
    Inner<0x00C, Vector> angles;
    Inner<0x018, Vector> scale;
    Inner<0x024, Vector> motion; // or what else the kind keeps there
    Inner<0x030, Matrix> matrix;
    Array<0x060, FixedMatrix, 4> view_matrices; // the views' lists are drawn together
    Field<0x160, s32> timer;                    // negative while it waits for its start
    Field<0x164, s32> counter;
    Field<0x168, Ptr<DisplayCommand>> model;
    Field<0x16C, u16> in_use;
    Field<0x16E, s16> variant;
};
static_assert(fits(&SpriteEffect::position, &SpriteEffect::angles, &SpriteEffect::scale, &SpriteEffect::motion,
                   &SpriteEffect::matrix, &SpriteEffect::view_matrices, &SpriteEffect::timer, &SpriteEffect::counter,
                   &SpriteEffect::model, &SpriteEffect::in_use, &SpriteEffect::variant));
inline const SpriteEffect& effect_of(Ptr<ObjectSlot> slot) { return *slot->record.as<SpriteEffect>(); }

using ObjectRoutine = Callback<void(Ptr<ObjectSlot>)>;

struct EffectStart {
    Point place;
    Point angles{};
    Point scale{1, 1, 1};
    Ptr<DisplayCommand> model{};
    s16 draw_key = 256;
    u16 in_use = 1;
};
/// Null when there are too many of them. It is seen from now on.
Ptr<ObjectSlot> effect_spawn(const EffectStart& start, ObjectRoutine update, ObjectRoutine draw);

/// Places it as its position, angles and scale say, and shows it.
void effect_place(Ptr<ObjectSlot> slot);
/// Places it at its position only: sprites that face the viewer get the rest when they are drawn.
void effect_stand(const SpriteEffect& sprite);

// --- drawing ---------------------------------------------------------------------------------------------------------

/// How a sprite turns to whoever looks, be it the present view's camera or a scene's.
struct Facing {
    double turn;                    // brings the model's front before a camera that looks at its back
    bool tilts = true;              // else it only turns about the vertical
    bool scales = false;            // for sprites that only stand
    bool upright_in_scenes = false; // there it turns about the vertical, as the whole view does
};
/// Turns the second matrix, which stands at this place.
void face_viewer(Point place, const Facing& facing);

/// The sprite's matrix for the present view: as it was placed, or turned.
Ptr<FixedMatrix> effect_matrix(const SpriteEffect& sprite);
Ptr<FixedMatrix> effect_matrix(const SpriteEffect& sprite, const Facing& facing);
Ptr<FixedMatrix> effect_matrix_scaled_again(const SpriteEffect& sprite); // as it was placed, with its scale squared

/// `bright` and `dim` are what the sprite's model makes of a white texel and of a black one.
struct EffectLook {
    u32 image;
    ImageShape shape{};
    u32 bright = 0xFFFFFFFF;
    u32 dim = 0xFFFFFFFF;
};
void effect_draw(Ptr<FixedMatrix> matrix, const EffectLook& look, Ptr<DisplayCommand> model);
/// For models that don't say how their image is mixed: it is how dense the bright colour is.
void effect_draw_veil(Ptr<FixedMatrix> matrix, const EffectLook& look, Ptr<DisplayCommand> model);

/// A new number below a power of two, from the console's counter: it changes nothing for others who draw numbers.
s32 chance_below(s32 power_of_two);

} // namespace game

/// What most effects are: an image on a small model that lives for some frames, moves, grows and fades. A module of
/// effects says how each of its sprites begins, what changes with a frame, and how it looks:
///
///     bool spawn_flash(float x, float y, float z) {
///         return bool(sprite_spawn({.place = {x, y, z}, .scale = {2, 2, 2}, .model = glow_square},
///                                  callback<flash_update>, callback<flash_draw>));
///     }
#pragma once

#include "game/effects/images.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

union Sprite {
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
static_assert(fits(&Sprite::effect, &Sprite::position, &Sprite::angles, &Sprite::scale, &Sprite::motion,
                   &Sprite::matrix, &Sprite::view_matrices, &Sprite::timer, &Sprite::counter, &Sprite::model,
                   &Sprite::in_use, &Sprite::variant));
inline const Sprite& sprite_of(Ptr<ObjectSlot> slot) { return *slot->record.as<Sprite>(); }

using ObjectRoutine = Callback<void(Ptr<ObjectSlot>)>;

struct SpriteStart {
    Point place;
    Point angles{};
    Point scale{1, 1, 1};
    Ptr<DisplayCommand> model{};
    s16 draw_key = 256;
    u16 in_use = 1;
};
/// Null when there are too many of them. It is seen from now on.
Ptr<ObjectSlot> sprite_spawn(const SpriteStart& start, ObjectRoutine update, ObjectRoutine draw);

/// Places it as its position, angles and scale say, and shows it.
void sprite_place(Ptr<ObjectSlot> slot);
/// Places it at its position only: sprites that face the viewer get the rest when they are drawn.
void sprite_stand(const Sprite& sprite);

// --- drawing ---------------------------------------------------------------------------------------------------------

/// How a sprite turns to whoever looks, be it the present view's camera or a scene's.
struct Facing {
    double turn; // brings the model's front before a camera that looks at its back
    bool tilts = true;   // else it only turns about the vertical
    bool scales = false; // for sprites that only stand
};
/// Turns the second matrix, which stands at this place.
void face_viewer(Point place, const Facing& facing);

/// The sprite's matrix for the present view: as it was placed, or turned.
Ptr<FixedMatrix> sprite_matrix(const Sprite& sprite);
Ptr<FixedMatrix> sprite_matrix(const Sprite& sprite, const Facing& facing);

/// `bright` and `dim` are what the sprite's model makes of a white texel and of a black one.
struct SpriteLook {
    u32 image;
    ImageShape shape{};
    u32 bright = 0xFFFFFFFF;
    u32 dim = 0xFFFFFFFF;
};
void sprite_draw(Ptr<FixedMatrix> matrix, const SpriteLook& look, Ptr<DisplayCommand> model);

/// A new number below a power of two, from the console's counter: it changes nothing for others who draw numbers.
s32 chance_below(s32 power_of_two);

} // namespace game

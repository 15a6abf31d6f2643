/// A few sprites that lie over the texts until the list is emptied. It keeps copies, so the originals may change or go.
#pragma once

#include "game/two_d/sprites.hpp"

namespace game {

/// A fifth sprite is left out.
void overlay_sprite_add(Ptr<Sprite2D> sprite);
GUEST_ROUTINE(0x8007D014, overlay_sprite_add);
void overlay_sprite_draw(Ptr<Ptr<DisplayCommand>> list);
GUEST_ROUTINE(0x8007D0A4, overlay_sprite_draw);

// Both empty the list.
void overlay_sprite_hide();
GUEST_ROUTINE(0x8007D008, overlay_sprite_hide);
void overlay_sprites_clear();
GUEST_ROUTINE(0x8007D088, overlay_sprites_clear);

inline constexpr Global<0x8010AF1C, u8> overlay_sprite_count;
inline constexpr GlobalArray<0x8011D540, Sprite2D, 4> overlay_sprites;

} // namespace game

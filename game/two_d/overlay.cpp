/*
 * Keeps a short list of sprite copies and draws them in the order they were added.
 */
#include "game/two_d/overlay.hpp"

namespace game {

void overlay_sprite_add(Ptr<Sprite2D> sprite) {
    if (overlay_sprite_count >= overlay_sprites.count) return;
    copy(overlay_sprites + overlay_sprite_count, sprite);
    ++overlay_sprite_count;
}

void overlay_sprite_draw(Ptr<Ptr<DisplayCommand>> list) {
    // sprite_draw steps a fade in the copy, so the original's alpha stays as it was.
    for (s32 i = 0; i < overlay_sprite_count; ++i) sprite_draw(list, overlay_sprites + i);
}

void overlay_sprite_hide() { overlay_sprite_count = 0; }
void overlay_sprites_clear() { overlay_sprite_hide(); }

extern const std::span<const RoutineEntry> overlay_routines{
    routines<overlay_sprite_add, overlay_sprite_draw, overlay_sprite_hide, overlay_sprites_clear>};

} // namespace game

/// Models that go with somebody: on a character's back, or before the viewer's eye.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

/// What a scene has a character carry on his back.
bool spawn_attached_model(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x800C0E20, spawn_attached_model);
void attached_model_update(Ptr<ObjectSlot> model);
GUEST_ROUTINE(0x800C0BB4, attached_model_update);
void attached_model_draw(Ptr<ObjectSlot> model);
GUEST_ROUTINE(0x800C0D8C, attached_model_draw);
inline constexpr Ptr<DisplayCommand> burden_model(0x04005050);

/// It moves with the view but doesn't turn with it. The game itself has no use for it.
bool view_model_spawn();
GUEST_ROUTINE(0x800665C8, view_model_spawn);
void view_model_update(Ptr<ObjectSlot> model);
GUEST_ROUTINE(0x8006662C, view_model_update);
void view_model_draw(Ptr<ObjectSlot> model);
GUEST_ROUTINE(0x800669D0, view_model_draw);
inline constexpr Ptr<DisplayCommand> view_card_model(0x01000918);

union PlaceInFrame {
    u8 bytes[24];
    Field<0x00, double> x;
    Field<0x08, double> y;
    Field<0x10, double> z;
};
inline constexpr Global<0x8011AC18, PlaceInFrame> burden_place; // on the chest; its z isn't read
inline constexpr Global<0x801178F0, PlaceInFrame> view_model_place;

} // namespace game

/// What one sees of the lamp that a character holds: its beam up to the end of his aim line, the glow of the lamp
/// itself, the spot where the beam ends, and the glare when it shines into the viewer's eye. What it lights is told in
/// game/world/lights.hpp.
#pragma once

#include "game/objects/model_drawing.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

/// They stay as long as the character, and are seen while his lamp is on.
union LampLight {
    u8 bytes[200];
    Inner<0x00, SmallEffectRecord> effect;
    Field<0xB8, s32> density;
    Field<0xC6, s16> hidden; // the glare
};
static_assert(fits(&LampLight::density, &LampLight::hidden));

bool lamp_beam_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x800A23C0, lamp_beam_spawn);
bool lamp_glow_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x800A2440, lamp_glow_spawn);
bool lamp_spot_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x800A24C0, lamp_spot_spawn);
bool lamp_glare_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x800A2540, lamp_glare_spawn);

void light_beam_update(Ptr<ObjectSlot> light);
GUEST_ROUTINE(0x800A25C4, light_beam_update);
void light_glow_update(Ptr<ObjectSlot> light);
GUEST_ROUTINE(0x800A2890, light_glow_update);
void light_spot_update(Ptr<ObjectSlot> light);
GUEST_ROUTINE(0x800A2BE8, light_spot_update);
void light_glare_update(Ptr<ObjectSlot> light);
GUEST_ROUTINE(0x800A3350, light_glare_update);
void light_beam_draw(Ptr<ObjectSlot> light);
GUEST_ROUTINE(0x800A2FE0, light_beam_draw);
void light_glow_draw(Ptr<ObjectSlot> light);
GUEST_ROUTINE(0x800A30F8, light_glow_draw);
void light_spot_draw(Ptr<ObjectSlot> light);
GUEST_ROUTINE(0x800A31A8, light_spot_draw);
void light_glare_draw(Ptr<ObjectSlot> light);
GUEST_ROUTINE(0x800A3EB0, light_glare_draw);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr Ptr<DisplayCommand> light_cone_model(0x010071E0), // along +z
    light_glow_model(0x01007788), light_spot_model(0x010079B8), light_glare_model(0x01007A68);

union LampLightConstants {
    u8 bytes[136];
    // From the muzzle, in the hand's frame.
    Field<0x00, double> beam_x;
    Field<0x08, double> beam_y;
    Field<0x10, double> beam_scale; // of a unit of its length
    Field<0x18, double> longest_beam;
    Field<0x20, double> glow_x;
    Field<0x28, double> glow_y;
    Field<0x30, double> glow_turn;
    Field<0x38, double> spot_x;
    Field<0x40, double> spot_loss; // of brightness, along the beam
    Field<0x48, double> spot_brightness;
    Field<0x50, double> full_density;
    Field<0x58, double> spot_distance; // at which it has size 1
    Field<0x60, double> spot_shrink;
    Field<0x68, double> smallest_spot;
    Field<0x70, double> largest_spot;
    // Frames of a shot, from which on they are hidden.
    Field<0x78, double> beam_hidden_from;
    Field<0x80, double> spot_hidden_from;
};
static_assert(fits(&LampLightConstants::beam_x, &LampLightConstants::beam_y, &LampLightConstants::beam_scale,
                   &LampLightConstants::longest_beam, &LampLightConstants::glow_x, &LampLightConstants::glow_y,
                   &LampLightConstants::glow_turn, &LampLightConstants::spot_x, &LampLightConstants::spot_loss,
                   &LampLightConstants::spot_brightness, &LampLightConstants::full_density,
                   &LampLightConstants::spot_distance, &LampLightConstants::spot_shrink,
                   &LampLightConstants::smallest_spot, &LampLightConstants::largest_spot,
                   &LampLightConstants::beam_hidden_from, &LampLightConstants::spot_hidden_from));
inline constexpr Global<0x80119910, LampLightConstants> lamp_light_constants;

/// An angle between two directions: how it is brought within half a turn, and how far it may be to either side.
union AngleLimit {
    u8 bytes[48];
    Field<0x00, double> half_turn;
    Field<0x08, double> turn;
    Field<0x10, double> minus_half_turn;
    Field<0x18, double> other_turn;
    Field<0x20, double> left;
    Field<0x28, double> right;
};
static_assert(fits(&AngleLimit::half_turn, &AngleLimit::turn, &AngleLimit::minus_half_turn, &AngleLimit::other_turn,
                   &AngleLimit::left, &AngleLimit::right));

union GlareConstants {
    u8 bytes[304];
    Field<0x000, double> nearest; // character who has one
    Field<0x008, double> lamp_x;
    Field<0x010, double> lamp_y;
    Field<0x018, double> axis; // how far along it a second point lies
    Inner<0x020, AngleLimit> shines_at_eye;
    Inner<0x050, AngleLimit> is_in_view;
    Inner<0x080, AngleLimit> is_in_view_upright;
    Inner<0x0B0, AngleLimit> shines_at_eye_upright;
    Field<0x0E0, double> offset; // on the screen, for each radian
    Field<0x0E8, double> rise;
    Field<0x0F0, double> loss_to_left;
    Field<0x0F8, double> loss_to_right;
    Field<0x100, double> density;
    Field<0x108, double> loss_above;
    Field<0x110, double> loss_below;
    Field<0x118, double> upright_loss;
    Field<0x120, double> upright_density;
    Field<0x128, double> distance; // before the eye
};
static_assert(fits(&GlareConstants::nearest, &GlareConstants::lamp_x, &GlareConstants::lamp_y, &GlareConstants::axis,
                   &GlareConstants::shines_at_eye, &GlareConstants::is_in_view, &GlareConstants::is_in_view_upright,
                   &GlareConstants::shines_at_eye_upright, &GlareConstants::offset, &GlareConstants::rise,
                   &GlareConstants::loss_to_left, &GlareConstants::loss_to_right, &GlareConstants::density,
                   &GlareConstants::loss_above, &GlareConstants::loss_below, &GlareConstants::upright_loss,
                   &GlareConstants::upright_density, &GlareConstants::distance));
inline constexpr Global<0x80119998, GlareConstants> glare_constants;

} // namespace game

/// The light that falls on what stands in an area: the area's own, which may come from a lamp and grow weaker with the
/// distance, and the lamp in the player's hand. Characters, things and scenery all have their lights from here.
#pragma once

#include "game/world/areas.hpp"
#include "game/world/things.hpp"

namespace game {

union Character;

struct LightColour {
    u8 red, green, blue;
};
/// Sets a light's colour, and leaves its direction alone; an ambient light has none.
void light_colour_set(const Light& light, LightColour colour);
LightColour light_colour(const Light& light);
/// The way is one towards the light, 127 long.
void light_direction_set(const Light& light, Point way);

// --- an area's light -------------------------------------------------------------------------------------------------

/// How a lamp at a marker grows weaker.
union LampStrength {
    union Channel {
        u8 bytes[16];
        Field<0, double> brightest;
        Field<8, double> least_share; // however far the lamp
    };
    u8 bytes[72];
    Field<0x00, double> reach; // along which it loses 1
    Field<0x08, double> at_lamp;
    Array<0x10, Channel, 3> channels;
    Field<0x40, double> direction_length;
};
static_assert(fits(&LampStrength::reach, &LampStrength::at_lamp, &LampStrength::channels,
                   &LampStrength::direction_length));
inline constexpr Global<0x80116FA8, LampStrength> lamps_on_characters;
inline constexpr Global<0x80117790, LampStrength> lamps_on_things;
inline constexpr Global<0x801185F0, LampStrength> lamps_on_scenery;

/// Gives what stands at a place the ambient light and the first light of an area: `lights.ambient`,
/// `lights.lights[0]`.
void area_light_at(Point place, const Area& area, const Light& ambient, const Light& first, const LampStrength& lamps);

// --- the lamp in the player's hand -----------------------------------------------------------------------------------

/// Half the angle in which it shines, to either side.
union LampCone {
    u8 bytes[16];
    Field<0, double> left;
    Field<8, double> right;
};
/// How it grows weaker with the distance and towards the cone's edge.
union LampBeam {
    u8 bytes[64];
    Field<0x00, double> loss; // with each unit
    Field<0x08, double> at_lamp;
    Field<0x10, double> loss_to_left; // with each radian
    Field<0x18, double> loss_to_right;
    Field<0x20, double> in_middle;
    Array<0x28, double, 3> brightest;
};
static_assert(fits(&LampBeam::loss, &LampBeam::at_lamp, &LampBeam::loss_to_left, &LampBeam::loss_to_right,
                   &LampBeam::in_middle, &LampBeam::brightest));
inline constexpr Global<0x80119E20, LampCone> lamp_cone_on_characters;
inline constexpr Global<0x80119E38, LampBeam> lamp_beam_on_characters;
inline constexpr Global<0x801177D8, LampCone> lamp_cone_on_things;
inline constexpr Global<0x801177F8, LampBeam> lamp_beam_on_things;
inline constexpr Global<0x80118638, LampCone> lamp_cone_on_scenery;
inline constexpr Global<0x80118650, LampBeam> lamp_beam_on_scenery;

/// The first player while his lamp is on, else null.
Ptr<Character> player_with_lamp();
/// What the lamp gives to something with this foot and middle. False when it is off or shines elsewhere; the light is
/// then left alone.
bool player_lamp_at(Point foot, Point middle, LightColour colour, const Light& light, const LampCone& cone,
                    const LampBeam& beam);
/// The way back into the lamp that a figure holds, for `light_direction_set`.
Point way_into_lamp(const Character& holder);

// --- things ----------------------------------------------------------------------------------------------------------

/// Lights what is drawn next as a thing in its place. One that can be used or that drives the floor glows on and off.
void object_lights_set(Ptr<Prop> thing);
GUEST_ROUTINE(0x80063510, object_lights_set);
inline constexpr Global<0x801177F0, double> lit_height_of_things; // a share of theirs, at which the player's lamp aims

// --- what changes an area's light ------------------------------------------------------------------------------------

// Both change the area's ambient light, which is given once more as red, green and blue, and both only while
// `area_light_changes` holds.
inline constexpr Global<0x801C36A0, u8> area_light_changes;

/// The flash of a blast that has gone off in the area.
void area_light_flash(Ptr<Area> area, s16 index, u8 red, u8 green, u8 blue);
GUEST_ROUTINE(0x800A8120, area_light_flash);
inline constexpr Global<0x8015D252, s16> flashing_area; // -1 is none
inline constexpr Global<0x80138EE8, u8> flash_frame;
inline constexpr Global<0x80119C38, double> flash_rise; // frames until it is brightest
inline constexpr Global<0x80119C40, double> flash_frames;
inline constexpr GlobalArray<0x80119C48, double, 3> flash_colour;

/// The lamps of enemies there, by how near the nearest is to the first camera.
void area_light_tint(Ptr<Area> area, s16 index, u8 red, u8 green, u8 blue);
GUEST_ROUTINE(0x800A4008, area_light_tint);
inline constexpr Global<0x801C36A1, u8> area_is_tinted; // by the last call
/// (strength - loss * distance) / divisor is added to a colour. All of them share the divisor.
union LampTint {
    u8 bytes[56];
    Field<0x00, double> red_loss;
    Field<0x08, double> red_strength;
    Field<0x10, double> divisor;
    Field<0x18, double> green_loss;
    Field<0x20, double> green_strength;
    Field<0x28, double> blue_loss;
    Field<0x30, double> blue_strength;
};
static_assert(fits(&LampTint::red_loss, &LampTint::red_strength, &LampTint::divisor, &LampTint::green_loss,
                   &LampTint::green_strength, &LampTint::blue_loss, &LampTint::blue_strength));
inline constexpr Global<0x80119AC8, LampTint> lamp_tint;

/// Whose lamp is on: the first player, or else the first of the others. Null is nobody.
Ptr<Character> find_light_holder();
GUEST_ROUTINE(0x800A3FA0, find_light_holder);

} // namespace game

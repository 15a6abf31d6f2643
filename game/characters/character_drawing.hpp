/// Draws characters: their lights, the models of their bones, and the strips between them.
#pragma once

#include "game/world/character.hpp"
#include "game/world/lights.hpp"

namespace game {

void character_draw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80057100, character_draw);
/// Scenes hide those who don't play in them.
bool is_seen(const Character& character);

// --- light -----------------------------------------------------------------------------------------------------------

// Of a character's three lights the first is its area's. The second comes from a lamp in its zone; the third from the
// player's lamp or its own, or from the shot that it fires.
void character_lights_update(Ptr<Character> character);
GUEST_ROUTINE(0x80056C58, character_lights_update);
/// True when the lamp's light has a direction.
bool character_marker_light_update(Ptr<Character> character);
GUEST_ROUTINE(0x800AA760, character_marker_light_update);
/// True when a lamp shines on the character.
bool character_carried_light_update(Ptr<Character> character);
GUEST_ROUTINE(0x800AAE3C, character_carried_light_update);

union LampColour {
    enum Mode : u8 { only_colour = 0, one_way = 1, all_round = 2 };
    u8 bytes[4];
    Array<0, u8, 3> colour;
    Field<3, u8> mode;
};
static_assert(fits(&LampColour::colour, &LampColour::mode));
inline constexpr GlobalArray<0x8010F280, LampColour, 190> lamp_colours; // or fewer

union ZoneLampStrength {
    u8 bytes[56];
    Field<0x00, double> loss; // with each unit of distance
    Field<0x08, double> at_lamp;
    Array<0x10, double, 3> brightest;
    Field<0x28, double> direction_length;
    Field<0x30, double> added_heading;
};
static_assert(fits(&ZoneLampStrength::loss, &ZoneLampStrength::at_lamp, &ZoneLampStrength::brightest,
                   &ZoneLampStrength::direction_length, &ZoneLampStrength::added_heading));
inline constexpr Global<0x80119DE8, ZoneLampStrength> zone_lamp_strength;
inline constexpr Global<0x80119E78, float> own_lamp_direction_length;

/// When the flash of a shot lights the one who fires it.
union ShotFlash {
    u8 bytes[24];
    Field<0x00, double> dark_frames; // at the end of the shot's animation
    Field<0x08, double> first_frame;
    Field<0x10, double> direction_length;
};
static_assert(fits(&ShotFlash::dark_frames, &ShotFlash::first_frame, &ShotFlash::direction_length));
inline constexpr Global<0x80116FF0, ShotFlash> shot_flash;

} // namespace game

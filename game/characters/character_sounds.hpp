/// How loud a character is heard, and from which side.
#pragma once

#include "game/world/character.hpp"

namespace game {

/// With several players all of them hear everything, from the middle.
void character_sound_volume_pan(Ptr<Character> character, u16 level, Ptr<s16> volume, Ptr<s16> pan);
GUEST_ROUTINE(0x800AD238, character_sound_volume_pan);

/// The volume is a share of the level. The pan grows with the bearing from the camera, in three pieces.
union CharacterSoundConstants {
    union Slope { // addend + bearing * factor / divisor
        u8 bytes[24];
        Field<0x00, double> factor;
        Field<0x08, double> divisor;
        Field<0x10, double> addend;
    };
    u8 bytes[152];
    Field<0x00, double> at_camera;
    Field<0x08, double> loss;            // with each unit of distance
    Field<0x10, double> muffled_on_left; // from this bearing on
    Field<0x18, double> muffled_on_right;
    Field<0x20, double> muffled_share;
    Field<0x28, double> loudest;
    Field<0x30, double> behind_on_left; // from this bearing on
    Inner<0x38, Slope> left;
    Field<0x58, double> behind_on_right;
    Inner<0x60, Slope> right;
    Inner<0x80, Slope> ahead; // whose factor is taken off
};
static_assert(fits(&CharacterSoundConstants::at_camera, &CharacterSoundConstants::loss,
                   &CharacterSoundConstants::muffled_on_left, &CharacterSoundConstants::muffled_on_right,
                   &CharacterSoundConstants::muffled_share, &CharacterSoundConstants::loudest,
                   &CharacterSoundConstants::behind_on_left, &CharacterSoundConstants::left,
                   &CharacterSoundConstants::behind_on_right, &CharacterSoundConstants::right,
                   &CharacterSoundConstants::ahead));
inline constexpr Global<0x8011A008, CharacterSoundConstants> character_sound_constants;

} // namespace game

/// Up to four figures on screens. What each place shows is set here; the figure follows in the next frame.
#pragma once

#include "game/world/character.hpp"

namespace game {

inline constexpr u32 cast_slot_limit = 4;

/// False when the object pool has run out.
bool spawn_cast_characters(s32 count);
GUEST_ROUTINE(0x80093F20, spawn_cast_characters);

/// In place of a kind of character.
enum CastMode : u8 { cast_is_held = 254, cast_leaves = 255 }; // a held figure isn't drawn either
/// The angles are pitch and heading. Without `upright` the figure turns to its animation's first pose.
void cast_slot_set(u8 slot, u8 kind, s32 upright, float x, float y, float z, float pitch, float heading, u16 animation);
GUEST_ROUTINE(0x80093A5C, cast_slot_set);
void cast_slot_set_animation(u8 slot, u16 animation);
GUEST_ROUTINE(0x80093788, cast_slot_set_animation);
void cast_slot_dismiss(u8 slot);
GUEST_ROUTINE(0x80093C30, cast_slot_dismiss);
void cast_slots_dismiss_all();
GUEST_ROUTINE(0x80093C70, cast_slots_dismiss_all);
bool cast_slots_all_idle(); // none is about to leave
GUEST_ROUTINE(0x8009373C, cast_slots_all_idle);

// --- steps -----------------------------------------------------------------------------------------------------------

s32 cast_slot_find(Ptr<Character> character);
GUEST_ROUTINE(0x800936F0, cast_slot_find);
void cast_slot_apply(s32 slot);
GUEST_ROUTINE(0x800937C4, cast_slot_apply);
void cast_character_update(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x80093CBC, cast_character_update);
void cast_character_draw(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x80093F04, cast_character_draw);

inline constexpr Global<0x8010DD40, u8> cast_slot_count;
inline constexpr GlobalArray<0x8010DD44, u8, cast_slot_limit> cast_frames_left; // before the figure is freed
inline constexpr GlobalArray<0x8010DD48, u8, cast_slot_limit> cast_kinds;       // or a CastMode
inline constexpr GlobalArray<0x8010DD4C, Ptr<Character>, cast_slot_limit> cast_characters;
inline constexpr GlobalArray<0x8011DA50, float, cast_slot_limit> cast_xs;
inline constexpr GlobalArray<0x8011DA60, float, cast_slot_limit> cast_ys;
inline constexpr GlobalArray<0x8011DA70, float, cast_slot_limit> cast_zs;
inline constexpr GlobalArray<0x8011DA80, float, cast_slot_limit> cast_pitches;
inline constexpr GlobalArray<0x8011DA90, float, cast_slot_limit> cast_headings;
inline constexpr GlobalArray<0x8011DAA4, u16, cast_slot_limit> cast_animations;

union CastTurning {
    u8 bytes[40];
    Field<0x00, double> back_divisor;
    Field<0x08, double> most;
    Field<0x10, double> divisor_beyond;
    Field<0x18, double> divisor;
    Field<0x20, double> yaw_divisor;
};
inline constexpr Global<0x80119140, CastTurning> cast_turning;

} // namespace game

/// What the player has set and unlocked. All of it is saved.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

union Options {
    u8 bytes[704];
    Field<0x000, u8> difficulty; // of a new game, and the same for the two unlocked kinds of game
    Field<0x001, u8> gauntlet_difficulty;
    Field<0x002, u8> arsenal_difficulty;
    Field<0x004, u8> music_level; // up to 127
    Field<0x005, u8> effect_level;
    Field<0x006, u8> sound_mode; // in its upper half
    Field<0x007, u8> last_slot;  // of the save file
    Array<0x008, u32, 2> flags;  // game flags 64 to 97
    Array<0x2A4, u8, 4> control_options;
};
static_assert(fits(&Options::difficulty, &Options::gauntlet_difficulty, &Options::arsenal_difficulty,
                   &Options::music_level, &Options::effect_level, &Options::sound_mode, &Options::last_slot,
                   &Options::flags, &Options::control_options));
inline constexpr Global<0x8015D408, Options> options;

/// What they are in a new program.
void options_block_init();
GUEST_ROUTINE(0x80092F0C, options_block_init);
void control_options_default(s32 player);
GUEST_ROUTINE(0x80092EF8, control_options_default);

// For the file that they are saved in. Nobody calls these.
s32 align_to_32(s32 size);
GUEST_ROUTINE(0x80091FA0, align_to_32);
bool is_maker_tag(Ptr<char> tag);
GUEST_ROUTINE(0x80091FB8, is_maker_tag);

/// Has all sound follow the options.
void options_apply_to_sound();
GUEST_ROUTINE(0x8004C0C4, options_apply_to_sound);

} // namespace game

/// What the whole game asks about its state.
#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

/// Which objects take part now: the low byte is matched against an object's update bits, the high byte against its
/// drawing bits.
inline constexpr Global<0x8016A41C, u16> game_mode_bits;
enum ModeBit : u16 {
    play_is_updated = 0x0001,
    screen_is_updated = 0x0002,
    title_is_updated = 0x0004,
    event_is_updated = 0x0008,
    objects_stand_still = 0x0010,
    dialog_is_updated = 0x0020,

    mode_play = 0x0100,
    mode_screen = 0x0200,
    mode_title = 0x0400,
    mode_event = 0x0800,
};

/// Each player has a view of his own.
inline constexpr Global<0x8016A40E, u8> player_mode_bits;
enum PlayerMode : u8 {
    one_player = 0x01,
    two_players = 0x02,
    three_players = 0x04,
    four_players = 0x08,
    // Kinds of game for one player.
    gauntlet_mode = 0x10,
    one_hit_mode = 0x20,
    arsenal_mode = 0x40,
};
inline constexpr Global<0x8016A4EE, u8> player_count;
inline constexpr Global<0x8016A40F, u8> view_index; // of the view that is being drawn

/// The areas that a player is in, as indices; none is -1.
union CurrentAreas {
    u8 bytes[4];
    Field<0, s16> first;
    Field<2, s16> second;
};
inline constexpr GlobalArray<0x8016A410, CurrentAreas, 2> current_areas; // for the first view and for the others

inline constexpr Global<0x8010DD60, u32> frame_counter; // since the game began, at 30 a second

} // namespace game

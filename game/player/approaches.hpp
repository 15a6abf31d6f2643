/// Wherever a player does something at a fixed place, he first walks there, a tenth of the way in each frame: to a
/// door, a thing to use or to take, a hole to crawl through. The frames in which he has arrived are exact, and fit
/// those ten.
#pragma once

#include "game/world/character.hpp"

namespace game {

// --- his states ------------------------------------------------------------------------------------------------------

void passage_state_handler(Ptr<Character> player); // through a door
GUEST_ROUTINE(0x8005FE94, passage_state_handler);
void player_comes_in(Ptr<Character> player); // in through it, from another map
GUEST_ROUTINE(0x80060840, player_comes_in, character_state_zone_object_use);
void player_uses_thing(Ptr<Character> player);
GUEST_ROUTINE(0x80060460, player_uses_thing, character_state_approach_flag);
void character_state_approach_exit(Ptr<Character> player); // to a way out, with a tool
GUEST_ROUTINE(0x800613C0, character_state_approach_exit);
void player_picks_up(Ptr<Character> player);
GUEST_ROUTINE(0x80061620, player_picks_up, character_state_heal);
void character_state_approach_passage(Ptr<Character> player); // to a hole to crawl through
GUEST_ROUTINE(0x800626E0, character_state_approach_passage);
void player_mans_gun(Ptr<Character> player); // he mans a gun, and isn't seen
GUEST_ROUTINE(0x800631DC, player_mans_gun, character_state_hidden);

enum PassagePhase : u8 { walks_to_door = 5, goes_through = 6, comes_out = 7 };
enum EntryPhase : u8 { in_play = 0, has_come_in = 1, comes_in = 3 };
enum ApproachPhase : u8 {
    to_switch = 0,
    to_second_switch = 4,
    mans_it = 3, // a gun
    is_at_it = 0,
    crawls_in = 11, // a hole
    crawls_out = 12,
    takes_remedy = 13,
};

// --- data: frames, where nothing else is said ------------------------------------------------------------------------

/// Of an animation that leads through a door.
union PassageFrames {
    u8 bytes[16];
    Field<0, double> door_hears; // exact
    Field<8, double> picture_darkens;
};
static_assert(fits(&PassageFrames::door_hears, &PassageFrames::picture_darkens));
union PassageConstants {
    u8 bytes[104];
    Field<0x00, double> arrival;
    Array<0x08, PassageFrames, 6> ways;
};
static_assert(fits(&PassageConstants::arrival, &PassageConstants::ways));
inline constexpr Global<0x801174E8, PassageConstants> passage_constants;

inline constexpr Global<0x80117550, double> arrival_at_switch;
union EntryFrames { // in which a door that he came through falls shut
    u8 bytes[24];
    Field<0x00, double> pulled;
    Field<0x08, double> pushed;
    Field<0x10, double> otherwise;
};
static_assert(fits(&EntryFrames::pulled, &EntryFrames::pushed, &EntryFrames::otherwise));
inline constexpr Global<0x80117598, EntryFrames> entry_frames;

inline constexpr Global<0x80117630, double> arrival_at_way_out;
inline constexpr Global<0x80117638, double> tool_frame; // from which on he has it in his hand
inline constexpr Global<0x80117658, double> arrival_at_item;

inline constexpr Global<0x801176E8, double> script_hears_of_hole;
inline constexpr Global<0x801176F0, double> arrival_at_hole;
inline constexpr Global<0x801176F8, double> way_out_of_hole; // an angle

} // namespace game

/// What two players fight for besides their lives. Tokens are props, which call these routines.
///
/// - One token, carried by whoever took it last.
/// - Colours, of which each player needs seven. They come back after a while. Shots change them.
/// - Lights that fly about. Each player has seven of his own, one after the other; his arrow points at the next.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

union Character;
union Prop;
union PropPlacement;

/// Whether a thing of a match belongs to another kind of match than the one that is played, if any.
bool match_item_not_in_play(Ptr<PropPlacement> item);
GUEST_ROUTINE(0x800B7174, match_item_not_in_play);
void match_item_place(Ptr<Prop> item);
GUEST_ROUTINE(0x800B7234, match_item_place);

// --- once a frame: the token, a colour, a light
// ------------------------------------------------------------------------

void match_token_update(Ptr<ObjectSlot> token);
GUEST_ROUTINE(0x800B74AC, match_token_update, match_item_update_2);
void match_colour_update(Ptr<ObjectSlot> colour);
GUEST_ROUTINE(0x800B78A4, match_colour_update, match_item_update_3);
void match_light_update(Ptr<ObjectSlot> light);
GUEST_ROUTINE(0x800B80B4, match_light_update, match_item_update_4);

/// Whether the player takes it.
bool match_token_pickup(Ptr<ObjectSlot> token, Ptr<Character> player);
GUEST_ROUTINE(0x800B75BC, match_token_pickup, match_item_pickup_2);
/// True also when a shot has changed it.
bool match_colour_pickup(Ptr<ObjectSlot> colour, Ptr<Character> player);
GUEST_ROUTINE(0x800B7A7C, match_colour_pickup, match_item_pickup_3);
bool match_light_pickup(Ptr<ObjectSlot> light, Ptr<Character> player);
GUEST_ROUTINE(0x800B81B8, match_light_pickup, match_item_pickup_4);

bool match_colours_past_half(); // whether somebody has more than three colours
GUEST_ROUTINE(0x800B7EA4, match_colours_past_half, match_item_free_slot);
void match_light_motion(Ptr<ObjectSlot> light);
GUEST_ROUTINE(0x800B8294, match_light_motion, match_item_motion_4);

inline constexpr GlobalArray<0x80158738, Ptr<ObjectSlot>, 4> arrow_targets; // the players' lights

// --- data ------------------------------------------------------------------------------------------------------------

union TokenConstants {
    u8 bytes[88];
    Field<0x00, double> light_height; // above its placement
    Field<0x08, double> light_turn;
    Field<0x10, double> token_turn; // in a frame
    Field<0x18, double> token_reach;
    Field<0x20, double> token_reach_up;
    Field<0x28, double> colour_turn; // in a frame
    Field<0x30, double> colour_reach;
    Field<0x38, double> colour_reach_up;
    // How far lights fly, for each point of their size: to both sides, up and down, round their placement.
    Field<0x40, double> swing;
    Field<0x48, double> rise;
    Field<0x50, double> radius;
};
static_assert(fits(&TokenConstants::light_height, &TokenConstants::light_turn, &TokenConstants::token_turn,
                   &TokenConstants::token_reach, &TokenConstants::token_reach_up, &TokenConstants::colour_turn,
                   &TokenConstants::colour_reach, &TokenConstants::colour_reach_up, &TokenConstants::swing,
                   &TokenConstants::rise, &TokenConstants::radius));
inline constexpr Global<0x8011A870, TokenConstants> token_constants;

} // namespace game

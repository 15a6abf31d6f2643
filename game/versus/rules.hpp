/// Who wins a bout. Whatever ends it, the players are ranked by one value: the best is first, and equal ones share a
/// place.
///
/// | the bout ends with | value |
/// |---|---|
/// | one player or team left | who stands, then who fell last |
/// | seven marks, or time while two fight for tokens | marks |
/// | a score | the player's or his team's |
/// | time | health, or the team's; who has fallen stays behind |
#pragma once

#include "game/versus/match.hpp"

namespace game {

/// Once a frame while a bout runs: what the kind of match does with those who fall or carry something, and whether
/// somebody has won or time is up.
void judge_bout();

/// Of a team: the scores of all its players.
s32 team_score_sum(s32 team);
GUEST_ROUTINE(0x800B58E8, team_score_sum);
s32 score_of(s32 player); // or of his team

/// What two players have achieved, by the bits of the phase.
void match_result_nibbles();
GUEST_ROUTINE(0x800B5824, match_result_nibbles);

// --- steps of matches for tokens, for one of two players -------------------------------------------------------------

/// Who is thrown down gives a point to the other if he has the token, and loses it if he has it himself.
void hand_over_token(s32 player);
GUEST_ROUTINE(0x800B76E4, hand_over_token);
void count_carried_frames(s32 player); // which bring a point now and then
GUEST_ROUTINE(0x800B77D8, count_carried_frames);
/// Who is thrown down loses one of his colours.
void lose_colour(s32 player);
GUEST_ROUTINE(0x800B7D30, lose_colour);
s32 colours_of(s32 player);
GUEST_ROUTINE(0x800B7E5C, colours_of);
/// Whether somebody has all seven. Returns how the phase goes on then, and that the bout runs otherwise.
u32 judge_colours();
GUEST_ROUTINE(0x800B7F04, judge_colours);
/// For three seconds he can't lose anything again.
void count_down_frames(s32 player);
GUEST_ROUTINE(0x800B806C, count_down_frames);

} // namespace game

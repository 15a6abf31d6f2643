/// A match is a row of bouts, each a run of a stage of its own. Menus begin the first one; between bouts the front end
/// is loaded for a moment and begins the next. What has to outlast that is kept aside.
///
///     versus_match_setup();           // map, characters and counts of the next bout
///     …                               // the stage; its referee ends it and sets `match_outcome`
///     flow_settings_restore();
#pragma once

#include "game/versus/match_settings.hpp"

namespace game {

void versus_match_setup();
GUEST_ROUTINE(0x800B466C, versus_match_setup);
void flow_settings_restore();
GUEST_ROUTINE(0x800B4434, flow_settings_restore);
void flow_settings_save();
GUEST_ROUTINE(0x800B4308, flow_settings_save);
/// Begins anew with the first characters.
void flow_reset_counters();
GUEST_ROUTINE(0x800B42D0, flow_reset_counters);
/// Whether chance may take a character for one of two players.
bool roster_pick_allowed(s32 pick);
GUEST_ROUTINE(0x800B4574, roster_pick_allowed);

/// What is kept between bouts.
union KeptMatch {
    u8 bytes[40];
    Field<0x00, u8> stage_data;
    Field<0x01, u8> type;
    Array<0x02, u8, 2> roster_sizes;
    Array<0x04, u8, 6> rosters;
    Field<0x0A, u8> minutes;
    Field<0x0B, u8> thousands;
    Field<0x0C, u8> players;
    Array<0x0D, u8, 2> player_settings;
    Array<0x0F, u8, 2> roster_places;
    Field<0x11, u8> flags;
    // At the end of the last bout.
    Array<0x12, u8, 2> health;
    Field<0x14, u8> phase;
    Array<0x18, u32, 4> game_flags;
};
static_assert(fits(&KeptMatch::stage_data, &KeptMatch::type, &KeptMatch::roster_sizes, &KeptMatch::rosters,
                   &KeptMatch::minutes, &KeptMatch::thousands, &KeptMatch::players, &KeptMatch::player_settings,
                   &KeptMatch::roster_places, &KeptMatch::flags, &KeptMatch::health, &KeptMatch::phase,
                   &KeptMatch::game_flags));
inline constexpr Global<0x801BFB60, KeptMatch> kept_match;

// --- the present bout ------------------------------------------------------------------------------------------------

enum BoutResult : u8 { undecided = 0, won_without_loss = 1, won = 2, lost = 3, drawn = 4, nobody_there = 6 };
inline constexpr GlobalArray<0x8010F844, u8, 4> bout_results; // in the lower half
BoutResult result_of(s32 player);
void set_result(s32 player, BoutResult result);

inline constexpr Global<0x801B117C, u32> phase_frames;
inline constexpr Global<0x80169E00, u32> played_frames;
inline constexpr Global<0x801D3628, u32> players_in; // who haven't fallen yet

/// What two players have done for their tokens, and what all have scored.
union MatchCounts {
    static constexpr s32 to_win = 7;
    u8 bytes[52];
    Field<0x00, s16> token_passes; // from one player to the other, as a negative number
    Array<0x02, s16, 2> token_points;
    Array<0x06, s16, 2> carried_frames;
    Field<0x0C, s16> frames_for_point;
    Array<0x0E, s16, 2> downs; // 1 for who has just been thrown down; then it counts until he can lose something again
    Field<0x12, s16> next_colour;
    Array<0x14, s16, 2> unread;
    Array<0x1C, s16, 2> lights_caught;
    Array<0x20, s32, 4> shown_scores;
};
static_assert(fits(&MatchCounts::token_passes, &MatchCounts::token_points, &MatchCounts::carried_frames,
                   &MatchCounts::frames_for_point, &MatchCounts::downs, &MatchCounts::next_colour, &MatchCounts::unread,
                   &MatchCounts::lights_caught, &MatchCounts::shown_scores));
inline constexpr Global<0x8011F820, MatchCounts> match_counts;

inline constexpr GlobalArray<0x801A8C70, s16, 2> carries_token;

/// Ten bytes for each of two players; the first seven are his marks at the side of his view.
Ptr<u8> token_marks_of(s32 player);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr Ptr<u8> match_art(0x8029DA00);
inline constexpr u32 match_art_entry = 13;
void load_match_art();

} // namespace game

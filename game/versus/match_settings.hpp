/// What the players of a match agree upon, and how it has come out. Menus change the settings; they stay until the
/// program ends.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

// --- settings --------------------------------------------------------------------------------------------------------

/// What two players fight for. More players always play for the first.
enum MatchType : u8 { last_one_standing = 1, carry_the_token, seven_colours, catch_the_lights };

union MatchSettings {
    enum : u8 { by_chance = 255, no_limit = 255 }; // for picks, and for limits
    // What the menus offer. Of more than two players, every second rule is for teams, and the last two are by score.
    enum ForTwo : u8 { teams_of_three = 5 }; // the others are those of MatchType
    enum ForMore : u8 { free_for_all = 1, one_team_against_another, free_by_score, teams_by_score };

    u8 bytes[42];
    Field<0x00, u8> type; // a MatchType
    Field<0x01, u8> rules_for_two;
    Field<0x02, u8> rules_for_more;
    Field<0x03, u8> map_for_two; // 0 is by chance
    Field<0x04, u8> map_for_more;
    Array<0x05, u8, 3> first_picks; // of two players: their characters, one after the other
    Array<0x08, u8, 3> second_picks;
    Array<0x0B, u8, 4> characters; // of more players
    Field<0x0F, u8> teams;         // a bit for each player
    Array<0x10, u8, 4> roster_sizes;
    Array<0x14, u8, 12> rosters_loaded; // three for each player
    Array<0x20, u8, 2> player_settings;
    Array<0x24, u8, 4> roster_places; // of the players' present characters
    Field<0x28, u8> minutes;
    Field<0x29, u8> thousands; // of points

    /// The picks of one of two players.
    Ptr<u8> picks_of(s32 player) const { return player == 0 ? Ptr<u8>(first_picks) : Ptr<u8>(second_picks); }
};
static_assert(fits(&MatchSettings::type, &MatchSettings::rules_for_two, &MatchSettings::rules_for_more,
                   &MatchSettings::map_for_two, &MatchSettings::map_for_more, &MatchSettings::first_picks,
                   &MatchSettings::second_picks, &MatchSettings::characters, &MatchSettings::teams,
                   &MatchSettings::roster_sizes, &MatchSettings::rosters_loaded, &MatchSettings::player_settings,
                   &MatchSettings::roster_places, &MatchSettings::minutes, &MatchSettings::thousands));
inline constexpr Global<0x8016A495, MatchSettings> match_settings;

enum MatchFlag : u8 { rosters = 1, by_score = 2, in_teams = 4 };
inline constexpr Global<0x8016A4C1, u8> match_flags;
/// Sets type, flags and roster sizes as the chosen rules want them.
void match_rules_apply(s32 rules, s32 players);
GUEST_ROUTINE(0x800DD8F8, match_rules_apply);

// The last two flags only count with three or four players.
bool match_is_by_score();
GUEST_ROUTINE(0x800DD8CC, match_is_by_score);
bool match_is_in_teams();
GUEST_ROUTINE(0x800DD8A0, match_is_in_teams);
bool match_has_many_players(); // more than two

/// Once, at boot: what all of it is at first, and the options.
void game_state_init();
GUEST_ROUTINE(0x8004D938, game_state_init);

// --- who there is to choose from -------------------------------------------------------------------------------------

// Kinds of characters; CharacterKind::none is a closed place, or one that leaves the choice to chance.
inline constexpr GlobalArray<0x8011283C, u8, 30> match_kinds_for_two;
inline constexpr GlobalArray<0x8011285C, u8, 12> match_kinds_for_more;

inline constexpr GlobalArray<0x801B1174, u8, 4> player_teams; // while they play

// --- results ---------------------------------------------------------------------------------------------------------

inline constexpr GlobalArray<0x8013A0C8, s32, 4> player_scores;
inline constexpr GlobalArray<0x80111EA0, s32, 4> player_places; // 0 has won; equal ones share a place

/// How often each player came first, second and so on: a row for each place. Of two players, how often each has won: a
/// row for each of the rules.
inline constexpr GlobalArray<0x8016A4C2, u16, 20> match_results;

// --- how it goes -----------------------------------------------------------------------------------------------------

/// Of a bout. While it is decided several bits are set.
enum MatchPhase : u8 {
    first_has_won = 0x01, // the first player, of two
    second_has_won = 0x02,
    time_is_up = 0x04,
    bout_begins = 0x08,
    bout_runs = 0x10,
    match_is_paused = 0x20,
    result_is_shown = 0x40,
    bout_is_decided = first_has_won | second_has_won | time_is_up,
};
inline constexpr Global<0x8010F848, u8> match_phase; // 0 without a match
enum class MatchOutcome : u8 { over, next_round, to_settings };
inline constexpr Global<0x8010F849, MatchOutcome> match_outcome;

} // namespace game

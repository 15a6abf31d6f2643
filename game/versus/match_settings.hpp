/// What the players agree upon before they play against each other. Menus change it; it stays until the program ends.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

union MatchSettings {
    enum : u8 { by_chance = 255, no_limit = 255 }; // for picks, and for limits

    u8 bytes[42];
    Field<0x00, u8> type; // from 1 to 4
    Field<0x01, u8> option_a;
    Field<0x02, u8> option_b;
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
};
static_assert(fits(&MatchSettings::type, &MatchSettings::option_a, &MatchSettings::option_b,
                   &MatchSettings::map_for_two, &MatchSettings::map_for_more, &MatchSettings::first_picks,
                   &MatchSettings::second_picks, &MatchSettings::characters, &MatchSettings::teams,
                   &MatchSettings::roster_sizes, &MatchSettings::rosters_loaded, &MatchSettings::player_settings,
                   &MatchSettings::roster_places, &MatchSettings::minutes, &MatchSettings::thousands));
inline constexpr Global<0x8016A495, MatchSettings> match_settings;
enum MatchFlag : u8 { rosters = 1, by_score = 2, in_teams = 4 };
inline constexpr Global<0x8016A4C1, u8> match_flags;
// The last two only count with three or four players.
bool match_is_by_score();
GUEST_ROUTINE(0x800DD8CC, match_is_by_score);
bool match_is_in_teams();
GUEST_ROUTINE(0x800DD8A0, match_is_in_teams);

inline constexpr GlobalArray<0x801B1174, u8, 4> player_teams;
inline constexpr GlobalArray<0x8013A0C8, s32, 4> player_scores;

/// Once, at boot: what all of it is at first, and the options.
void game_state_init();
GUEST_ROUTINE(0x8004D938, game_state_init);

/// How often each player came first, second and so on: a row for each place.
inline constexpr GlobalArray<0x8016A4C2, u16, 20> match_results;

inline constexpr Global<0x8010F848, u8> match_phase; // 16: players fight
enum class MatchOutcome : u8 { over, next_round, to_settings };
inline constexpr Global<0x8010F849, MatchOutcome> match_outcome;

} // namespace game

/*
 * Gives the match settings their first values and turns a chosen rule into the type, flags and
 * roster sizes that the match reads. A rule number means one thing for two players and another for
 * more, so match_rules_apply needs the player count as well. The queries by score and in teams
 * combine a flag with the player mode.
 */
#include "game/versus/match_settings.hpp"

#include "game/game_state.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/options.hpp"

namespace game {

void game_state_init() {
    const MatchSettings& settings = *match_settings;
    player_mode_bits = one_player;
    player_count = 1;
    settings.type = settings.rules_for_two = settings.rules_for_more = 1;
    settings.map_for_two = settings.map_for_more = 0;
    for (u8 i = 0; i < 3; ++i) {
        settings.first_picks[i] = i;
        settings.second_picks[i] = 9 - i;
    }
    for (u8 player = 0; player < 4; ++player) settings.characters[player] = player + 1;
    // Bit n is the team of player n, so players 0 and 1 form team 0, players 2 and 3 team 1.
    settings.teams = 0b1100;
    for (const s32 player : {0, 1}) {
        settings.roster_sizes[player] = 1;
        settings.player_settings[player] = 0;
    }
    settings.minutes = 3;
    settings.thousands = 30;
    match_flags = 0;
    current_track = no_track;
    options_block_init();
}

void match_rules_apply(s32 rules, s32 players) {
    const MatchSettings& settings = *match_settings;
    const bool fields_rosters = players <= 2 && rules == MatchSettings::teams_of_three;
    // Rule 5 for two players gives last_one_standing with rosters of 3. Rule 4 for four gives the
    // same type with by_score and in_teams set.
    settings.type = players > 2 || fields_rosters ? u8(last_one_standing) : u8(rules);
    match_flags = fields_rosters ? rosters : 0;
    if (players > 2) {
        if (rules == MatchSettings::free_by_score || rules == MatchSettings::teams_by_score) match_flags |= by_score;
        if (rules == MatchSettings::one_team_against_another || rules == MatchSettings::teams_by_score)
            match_flags |= in_teams;
    }
    for (u32 player = 0; player < 4; ++player) settings.roster_sizes[s32(player)] = fields_rosters ? 3 : 1;
}

bool match_has_many_players() { return player_mode_bits.has(three_players | four_players); }
static bool plays_by(MatchFlag rule) { return match_has_many_players() && match_flags.has(rule); }
bool match_is_by_score() { return plays_by(by_score); }
bool match_is_in_teams() { return plays_by(in_teams); }

extern const std::span<const RoutineEntry> match_setting_routines{
    routines<game_state_init, match_rules_apply, match_is_by_score, match_is_in_teams>};

} // namespace game

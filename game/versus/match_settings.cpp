#include "game/versus/match_settings.hpp"

#include "game/game_state.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/options.hpp"

namespace game {

void game_state_init() {
    const MatchSettings& settings = *match_settings;
    player_mode_bits = one_player;
    player_count = 1;
    settings.type = 1;
    settings.option_a = settings.option_b = 1;
    settings.map_for_two = settings.map_for_more = 0;
    for (u8 i = 0; i < 3; ++i) {
        settings.first_picks[i] = i;
        settings.second_picks[i] = 9 - i;
    }
    for (u8 player = 0; player < 4; ++player) settings.characters[player] = player + 1;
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

static bool plays_by(MatchFlag rule) {
    constexpr u8 three_or_four_players = 0x0C;
    return player_mode_bits.has(three_or_four_players) && match_flags.has(rule);
}
bool match_is_by_score() { return plays_by(by_score); }
bool match_is_in_teams() { return plays_by(in_teams); }

extern const std::span<const RoutineEntry> match_setting_routines{
    routines<game_state_init, match_is_by_score, match_is_in_teams>};

} // namespace game

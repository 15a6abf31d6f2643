#include "game/versus/match.hpp"

#include "game/menus/menus.hpp"
#include "game/versus/rules.hpp"
#include "game/versus/tokens.hpp"
#include "game/world/character_states.hpp"
#include "game/world/things.hpp"
#include "tests/support/match_play.hpp"

using namespace game;

namespace {

struct Match : testing::Test {
    MatchPlay play;

    /// The results as a text: W won, w without loss, L lost, D drawn, E nobody there, - undecided.
    static std::string results() {
        std::string text;
        for (s32 player = 0; player < (player_count == 2 ? 2 : 4); ++player) text += "-wWLD?E"[result_of(player)];
        return text;
    }
    static std::string places() {
        std::string text;
        for (u32 player = 0; player < player_count; ++player) text += char('0' + player_places[player]);
        return text;
    }
};

} // namespace

// --- every way of ending ---------------------------------------------------------------------------------------------

TEST_F(Match, IsWonByTheRulesAndByTime) {
    const auto falls = [](std::initializer_list<u32> players) {
        for (const u32 player : players) player_records[player]->health = 0;
    };
    const auto late = [] { played_frames = 1800; };
    struct {
        const char* name;
        u32 players;
        s32 rules;
        std::function<void(MatchPlay&)> happens;
        const char *results, *places;
    } cases[]{
        {"one of two falls", 2, last_one_standing, [&](auto&) { falls({0}); }, "Lw", "10"},
        {"after a fight", 2, last_one_standing,
         [&](auto&) {
             player_records[0]->health = 40;
             falls({1});
         },
         "WL", "01"},
        {"both fall together", 2, last_one_standing,
         [&](auto&) {
             falls({0, 1});
         },
         "DD", "00"},
        {"healthier when time is up", 2, last_one_standing,
         [&](auto&) {
             player_records[0]->health = 60;
             late();
         },
         "LW", "10"},
        {"equal when time is up", 2, last_one_standing, [&](auto&) { late(); }, "DD", "00"},
        {"seven points with the token", 2, carry_the_token, [&](auto&) { match_counts->token_points[1] = s16(7); },
         "Lw", "10"},
        {"more points when time is up", 2, carry_the_token,
         [&](auto&) {
             match_counts->token_points[0] = s16(2);
             match_counts->token_points[1] = s16(1);
             late();
         },
         "WL", "01"},
        {"seven colours", 2, seven_colours,
         [&](auto&) {
             for (s32 i = 0; i < 7; ++i) token_marks_of(0)[i] = u8(1);
             token_marks_of(1)[3] = u8(1);
         },
         "WL", "01"},
        {"seven lights each", 2, catch_the_lights,
         [&](auto&) { match_counts->lights_caught[0] = match_counts->lights_caught[1] = s16(7); }, "DD", "00"},

        {"three: the first two fall", 3, MatchSettings::free_for_all,
         [&](auto& play) {
             falls({2});
             play.step(10);
             falls({0});
         },
         "LWLE", "102"},
        {"four: time is up", 4, MatchSettings::free_for_all,
         [&](auto& play) {
             falls({1});
             play.step(2);
             player_records[2]->health = 30;
             late();
         },
         "DLLD", "0320"},
        {"two teams: one falls", 4, MatchSettings::one_team_against_another,
         [&](auto&) {
             falls({2, 3});
         },
         "WWLL", "0022"},
        {"two teams: the healthier one", 4, MatchSettings::one_team_against_another,
         [&](auto&) {
             player_records[0]->health = 10;
             late();
         },
         "LLWW", "2200"},
        {"by score", 4, MatchSettings::free_by_score,
         [&](auto&) {
             player_scores[1] = 4000;
             player_scores[3] = 10000;
         },
         "LLLW", "2120"},
        {"teams by score", 4, MatchSettings::teams_by_score, [&](auto&) { player_scores[0] = player_scores[1] = 5000; },
         "WWLL", "0022"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        play.begin(c.players, c.rules, 1);
        ASSERT_EQ(player_count, c.players);
        play.step(5);
        EXPECT_EQ(results().substr(0, c.players), std::string(c.players, '-'));
        c.happens(play);
        ASSERT_TRUE(play.until_decided());
        EXPECT_EQ(results(), c.results);
        EXPECT_EQ(places(), c.places);
        EXPECT_TRUE(play.within(900, [] { return match_phase == 0; })) << "it is left after the results";
        EXPECT_EQ(match_outcome, MatchOutcome::over);
    }
}

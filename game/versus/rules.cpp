/*
 * Decides when a bout ends and who has won it. Each frame judge_bout picks one judge: scores,
 * survivors or tokens; the last two are followed by the time limit if nothing is decided yet.
 * Every judge ends the bout through end_bout, which ranks the players by a value that the judge
 * supplies and sets places, results and the winner bits in match_phase. The token rules work on
 * match_counts->downs, where 0 is ready, 1 a new fall and 2 upwards a wait before the next fall
 * can count.
 */
#include "game/versus/rules.hpp"

#include "game/game_state.hpp"
#include "game/math/random.hpp"
#include "game/world/character.hpp"

#include <algorithm>
#include <array>

namespace game {
namespace {

constexpr s32 highest_score = 9'999'999;

s32 team_of(s32 player) { return match_settings->teams >> player & 1; }
// Without teams a player is not even his own friend; with teams he is. Loops over friends
// therefore include the player himself only in team matches.
bool are_friends(s32 player, s32 other) { return match_is_in_teams() && team_of(player) == team_of(other); }
s32 health_of(s32 player) { return player_records[u32(player)]->health; }
bool has_fallen(s32 player) { return result_of(player) == lost; }

// --- the end ---------------------------------------------------------------------------------------------------------

void praise(bool has_lost_nothing) {
    if (!has_lost_nothing || player_count != 2) return;
    for (const s32 player : {0, 1})
        if (result_of(player) == won) set_result(player, won_without_loss);
}

void end_bout(auto value_of) {
    const s32 count = player_count;
    std::array<s32, 4> values{};
    // All values are taken before any place is written, because some value functions read
    // player_places, which the next loop overwrites.
    for (s32 player = 0; player < count; ++player) values[size_t(player)] = value_of(player);
    s32 winners = 0;
    for (s32 player = 0; player < count; ++player) {
        // A place is the number of players with a better value: 30, 50, 50 and 10 give the places
        // 2, 0, 0 and 3.
        const auto better = std::count_if(values.begin(), values.begin() + count,
                                          [&](s32 value) { return value > values[size_t(player)]; });
        player_places[u32(player)] = s32(better);
        winners += better == 0;
    }
    // Several winners are a draw unless they are a team. If everybody is first, it is a draw even
    // with teams.
    const bool is_draw = winners == count || (winners > 1 && !match_is_in_teams());
    if (count == 2) {
        match_phase |= is_draw                 ? first_has_won | second_has_won
                       : player_places[0] == 0 ? first_has_won
                                               : second_has_won;
        return match_result_nibbles();
    }
    // With more than two players both bits only say that the bout is decided; who has won stands
    // in the results and places.
    match_phase |= first_has_won | second_has_won;
    for (s32 player = 0; player < count; ++player)
        set_result(player, player_places[u32(player)] != 0 ? lost : is_draw ? drawn : won);
}

// --- until one is left -----------------------------------------------------------------------------------------------

void take_out_fallen() {
    // Taken once before the loop. If two of four fall in one frame, both get place 4 and the next
    // to fall alone gets 2, so a higher number means an earlier fall.
    const u32 stood_before = players_in;
    for (s32 player = 0; player < player_count; ++player) {
        if (health_of(player) > 0 || has_fallen(player)) continue;
        set_result(player, lost);
        --players_in;
        player_places[u32(player)] = s32(stood_before); // those who fall together share it
    }
}

// The bout goes on as long as two who are not friends still stand. Otherwise it ends, also when
// nobody is left: if the last two fall in one frame, they have the same value and draw.
void judge_survivors() {
    take_out_fallen();
    s32 survivor = -1;
    for (s32 player = 0; player < player_count; ++player) {
        if (has_fallen(player)) continue;
        if (survivor < 0) survivor = player;
        else if (!are_friends(survivor, player)) return; // they still fight
    }
    // Who stands counts 0 and who has fallen minus his place, so -2 beats -4.
    const auto order_of_fall = [](s32 player) { return has_fallen(player) ? -player_places[u32(player)] : 0; };
    // A team is worth as much as its best member, so a fallen player still wins with a friend who
    // stands. Without teams only his own value counts, which is why best starts with it.
    const auto team_order = [&](s32 player) {
        s32 best = order_of_fall(player);
        for (s32 other = 0; other < player_count; ++other)
            if (are_friends(player, other)) best = std::max(best, order_of_fall(other));
        return best;
    };
    end_bout(team_order);
    if (survivor >= 0) praise(health_of(survivor) == 100);
}

// --- for tokens ------------------------------------------------------------------------------------------------------

s32 marks_of(s32 player) {
    switch (match_settings->type) {
    case carry_the_token: return match_counts->token_points[player];
    case seven_colours: return colours_of(player);
    default: return match_counts->lights_caught[player];
    }
}

/// The bout ends when one of two has all marks.
bool judge_marks(auto marks) {
    const s32 first = marks(0), second = marks(1);
    if (std::max(first, second) < MatchCounts::to_win) return false;
    end_bout(marks);
    praise(std::min(first, second) == 0);
    return true;
}

void judge_tokens() {
    // For each player the fall is dealt with before count_down_frames, which leaves a 1 alone and
    // only counts from 2.
    for (const s32 player : {0, 1}) {
        if (match_settings->type == carry_the_token) {
            hand_over_token(player);
            count_carried_frames(player);
        } else if (match_settings->type == seven_colours) {
            lose_colour(player);
        }
        count_down_frames(player);
    }
    judge_marks(marks_of);
}

// --- limits ----------------------------------------------------------------------------------------------------------

void judge_scores() {
    const u8 thousands = match_settings->thousands;
    // Thirty thousands make a limit of 30000. Even without a limit the bout ends at the highest
    // score. In teams score_of gives the sum of the team, so its members reach the limit together.
    const s32 limit = thousands == MatchSettings::no_limit ? highest_score : thousands * 1000;
    for (s32 player = 0; player < player_count; ++player)
        if (score_of(player) >= limit) return end_bout(score_of);
}

void judge_time() {
    constexpr u32 frames_in_minute = 1800;
    const u8 minutes = match_settings->minutes;
    // Three minutes are 5400 frames, and time is up on frame 5401.
    if (minutes == MatchSettings::no_limit || played_frames <= minutes * frames_in_minute) return;
    // Replaces bout_runs, so it must come before end_bout, which adds the winner bits to it.
    match_phase = time_is_up;
    phase_frames = 0;
    if (match_settings->type != last_one_standing) return end_bout(marks_of);
    end_bout([](s32 player) {
        // Whoever has fallen gets a negative value and so ranks below all who stand, whose health
        // is above 0 after judge_survivors.
        if (!match_is_in_teams()) return has_fallen(player) ? -player_places[u32(player)] : health_of(player);
        s32 sum = 0;
        // Health below 0 counts as 0, so that a fallen friend takes nothing from the sum. The
        // player's own health is part of it.
        for (s32 other = 0; other < player_count; ++other)
            if (are_friends(player, other)) sum += std::max(health_of(other), 0);
        return sum;
    });
}

} // namespace

void judge_bout() {
    if (match_is_by_score()) return judge_scores();
    if (match_settings->type == last_one_standing) judge_survivors();
    else judge_tokens();
    // Asked only while the bout is undecided, since judge_time assigns match_phase and would wipe
    // out a result just reached.
    if (!match_phase.has(bout_is_decided)) judge_time();
}

// --- scores and results ----------------------------------------------------------------------------------------------

s32 team_score_sum(s32 team) {
    s32 sum = 0;
    for (s32 player = 0; player < player_count; ++player)
        if (team_of(player) == team) sum += player_scores[u32(player)];
    return sum;
}
s32 score_of(s32 player) { return match_is_in_teams() ? team_score_sum(team_of(player)) : player_scores[u32(player)]; }

void match_result_nibbles() {
    const bool first = match_phase.has(first_has_won), second = match_phase.has(second_has_won);
    // With neither bit set, the results stay as they are.
    if (!first && !second) return;
    set_result(0, first && second ? drawn : first ? won : lost);
    set_result(1, first && second ? drawn : second ? won : lost);
}

// --- tokens ----------------------------------------------------------------------------------------------------------

static void give_token_point(s32 player) {
    const auto& points = match_counts->token_points[player];
    // The points are also the index of the next mark, so this check keeps the write within the
    // to_win marks.
    if (points >= MatchCounts::to_win) return;
    token_marks_of(player)[points] = 1;
    ++points;
}

// A fall gives a point to the other player if he carries the token; if the fallen one carries it,
// it changes hands without a point. Setting downs to 2 first makes each fall count once.
void hand_over_token(s32 player) {
    const MatchCounts& counts = *match_counts;
    if (counts.downs[player] != 1) return;
    counts.downs[player] = 2;
    const s32 other = player ^ 1;
    if (carries_token[u32(other)] != 0) give_token_point(other);
    if (carries_token[u32(player)] == 0) return;
    carries_token[u32(player)] = 0;
    carries_token[u32(other)] = 1;
    --counts.token_passes;
}

void count_carried_frames(s32 player) {
    if (!match_phase.has(bout_runs)) return;
    const auto& frames = match_counts->carried_frames[player];
    // Only an unbroken run counts: a frame without the token sets it back to 0, and so does the
    // point it earns.
    frames = carries_token[u32(player)] != 0 ? s16(frames + 1) : s16(0);
    if (frames != match_counts->frames_for_point) return;
    give_token_point(player);
    frames = 0;
}

s32 colours_of(s32 player) {
    const Ptr<u8> marks = token_marks_of(player);
    s32 count = 0;
    for (s32 colour = 0; colour < MatchCounts::to_win; ++colour) count += marks[colour] == 1;
    return count;
}

void lose_colour(s32 player) {
    const auto& down = match_counts->downs[player];
    if (down != 1) return;
    // With no colour left, no draw could ever hit one, and the fall would stay at 1 for good. The
    // random number is still drawn.
    if (colours_of(player) == 0) down = 2;
    const auto& mark = token_marks_of(player)[s32(random_u32() % MatchCounts::to_win)];
    if (mark != 1) return; // again in the next frame
    mark = 0;
    down = 2;
}

u32 judge_colours() {
    return judge_marks(colours_of) ? match_phase & (first_has_won | second_has_won) : u32(bout_runs);
}

void count_down_frames(s32 player) {
    constexpr s16 three_seconds = 90;
    const auto& down = match_counts->downs[player];
    if (down < 2) return;
    // From 2 up to 90 and back to 0 takes 89 calls, just under three seconds at 1800 frames a
    // minute. Until then notice_falls ignores new falls.
    down = down < three_seconds ? s16(down + 1) : s16(0);
}

extern const std::span<const RoutineEntry> match_rule_routines{
    routines<team_score_sum, match_result_nibbles, hand_over_token, count_carried_frames, lose_colour, colours_of,
             judge_colours, count_down_frames>};

} // namespace game

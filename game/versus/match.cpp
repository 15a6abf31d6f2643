/*
 * Prepares a versus bout and carries its settings over the gap to the next. versus_match_setup
 * chooses map and characters, clears counts, scores and results, and saves the settings at its
 * end; flow_settings_restore writes that copy back. Both directions run through exchange, which
 * names the shared fields once. With two players the characters stay while a roster match goes on,
 * until flow_reset_counters sets both places to 0.
 */
#include "game/versus/match.hpp"

#include "game/characters/damage.hpp"
#include "game/events/game_flags.hpp"
#include "game/game_state.hpp"
#include "game/math/random.hpp"
#include "game/menus/menu_controls.hpp"
#include "game/menus/menus.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/system/archives.hpp"
#include "game/world/character_kinds.hpp"
#include "vesperin/os_routines.hpp"

#include <algorithm>
#include <vector>

namespace game {
namespace {

constexpr s32 pick_count = s32(match_kinds_for_two.count), roster_room = 3;

u32 by_chance(u32 count) { return u32(osGetTime_trelix() % count); }

/// The first entry leaves it to chance.
u8 choose_map(const auto& maps, u32 choice, u32 count) { return maps[choice != 0 ? choice : 1 + by_chance(count)]; }

// Three places a player in one flat array, so player 1, place 2 is entry 5. Matches for more than
// two use place 0 alone, and player 3 is then entry 9.
Reference<u8> fighter(s32 player, s32 place) { return match_settings->rosters_loaded[roster_room * player + place]; }

// A pick beyond the table, or one whose entry is none, is left to chance among the picks still
// allowed. If there are none, entry 0 is taken, which also avoids a modulo by zero.
u8 kind_of_pick(u8 pick) {
    const u8 kind = pick < pick_count ? match_kinds_for_two[pick].value() : u8(CharacterKind::none);
    if (kind != CharacterKind::none) return kind;
    std::vector<s32> allowed;
    for (s32 other = 0; other < pick_count; ++other)
        if (roster_pick_allowed(other)) allowed.push_back(other);
    return match_kinds_for_two[allowed.empty() ? 0 : u32(allowed[random_u32() % allowed.size()])];
}

void choose_for_two() {
    const MatchSettings& settings = *match_settings;
    current_map = s16(choose_map(maps_for_two, settings.map_for_two, 8));
    // A place above 0 means that the match is under way: the map is new, but the rosters must stay
    // as they are.
    const bool goes_on = match_flags.has(rosters) && (settings.roster_places[0] != 0 || settings.roster_places[1] != 0);
    if (goes_on) return;
    // Both rosters are emptied before the first place is filled, since roster_pick_allowed refuses
    // a character it still finds in them. Otherwise those of an earlier match would narrow the
    // choice.
    for (const s32 player : {0, 1})
        for (s32 place = 0; place < settings.roster_sizes[player]; ++place)
            fighter(player, place) = CharacterKind::none;
    for (const s32 player : {0, 1})
        for (s32 place = 0; place < settings.roster_sizes[player]; ++place)
            fighter(player, place) = kind_of_pick(settings.picks_of(player)[place]);
}

void choose_for_more() {
    const MatchSettings& settings = *match_settings;
    current_map = s16(choose_map(maps_for_more, settings.map_for_more, 6));
    for (s32 player = 0; player < 4; ++player) {
        fighter(player, 0) = match_kinds_for_more[settings.characters[player]].value();
        settings.roster_places[player] = 0;
    }
}

/// Copies the settings that outlast a bout, to the one side or to the other.
void exchange(auto pass) {
    // `pass` gets the kept field first and the setting second, and decides which one is written.
    // Of the rosters, only the six places of two players are kept.
    const KeptMatch& kept = *kept_match;
    const MatchSettings& settings = *match_settings;
    pass(kept.type, settings.type);
    pass(kept.minutes, settings.minutes);
    pass(kept.thousands, settings.thousands);
    pass(kept.players, player_count);
    pass(kept.flags, match_flags);
    for (const s32 player : {0, 1}) {
        pass(kept.roster_sizes[player], settings.roster_sizes[player]);
        pass(kept.player_settings[player], settings.player_settings[player]);
        pass(kept.roster_places[player], settings.roster_places[player]);
        for (s32 place = 0; place < roster_room; ++place)
            pass(kept.rosters[roster_room * player + place], fighter(player, place));
    }
    for (s32 i = 0; i < 4; ++i) pass(kept.game_flags[i], event_progress->flags[i]);
}

} // namespace

// --- between bouts ---------------------------------------------------------------------------------------------------

void flow_settings_save() {
    kept_match->stage_data = u8(stage_data_index);
    exchange([](const auto& kept, const auto& setting) { kept = setting.value(); });
}

void flow_settings_restore() {
    stage_data_index = s16(kept_match->stage_data);
    exchange([](const auto& kept, const auto& setting) { setting = kept.value(); });
    // One bit for the number of players: 2 gives 2, 3 gives 4, 4 gives 8. It needs the
    // player_count that exchange has just restored.
    player_mode_bits = u8(1 << (player_count - 1));
}

void flow_reset_counters() {
    for (const s32 player : {0, 1}) {
        kept_match->health[player] = 100;
        // Both copies, or the next restore would bring the old places back.
        match_settings->roster_places[player] = kept_match->roster_places[player] = 0;
    }
}

// --- before a bout ---------------------------------------------------------------------------------------------------

bool roster_pick_allowed(s32 pick) {
    const u8 kind = match_kinds_for_two[u32(pick)];
    for (const s32 player : {0, 1})
        for (s32 place = 0; place < match_settings->roster_sizes[player]; ++place)
            if (pick == match_settings->picks_of(player)[place] || kind == fighter(player, place)) return false;
    if (pick < 10) return true;
    // Pick 10 asks for flag 0x40 and pick 19 for 0x49; from 20 on the offset is one less, so 20
    // asks for 0x49 as well.
    return kind != CharacterKind::none && game_flag_test(u8(pick < 20 ? pick + 0x36 : pick + 0x35));
}

void versus_match_setup() {
    load_match_art();
    frame_counter = 0;
    if (player_count > 2) choose_for_more();
    else choose_for_two();
    stage_data_index = s16(stage_data_indices[u32(current_map)]);

    constexpr s16 ten_seconds = 300;
    const MatchCounts& counts = *match_counts;
    fill_memory(match_counts.address, 0, sizeof(MatchCounts));
    counts.frames_for_point = ten_seconds;
    for (const s32 player : {0, 1}) {
        counts.unread[player] = -1;
        carries_token[u32(player)] = 0;
        fill_memory(token_marks_of(player).address, 0, 10);
    }
    for (u32 player = 0; player < 4; ++player) {
        player_scores[player] = player_deaths[player] = kill_runs[player] = player_places[player] = 0;
        set_result(s32(player), undecided);
    }
    if (player_count == 3) set_result(3, nobody_there);

    match_phase = bout_begins;
    match_outcome = MatchOutcome::over;
    played_frames = phase_frames = 0;
    menu_result = -1;
    // Last, so that the copy has the stage data and the characters chosen above.
    flow_settings_save();
}

BoutResult result_of(s32 player) { return BoutResult(bout_results[u32(player)] & 15); }
void set_result(s32 player, BoutResult result) {
    const auto& place = bout_results[u32(player)];
    // The upper half is kept: 0x35 set to lost becomes 0x33.
    place = u8((place & 0xF0) | result);
}

Ptr<u8> token_marks_of(s32 player) { return Ptr<u8>(0x801446D8) + 10 * player; }

// The buffer starts where text_page_pictures does, so the two can't be held at once.
void load_match_art() { rom_archive_read_entry(match_art, two_d_art, match_art_entry); }

extern const std::span<const RoutineEntry> match_routines{
    routines<versus_match_setup, flow_settings_save, flow_settings_restore, flow_reset_counters, roster_pick_allowed>};

} // namespace game

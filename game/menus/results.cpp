/*
 * Turns the counters of a stage or a whole game into points, records and unlocked extras, and lays
 * them out as text records. The setup functions write through a `Sheet`, which hands on the next
 * free image memory, and return what is left of it; the drawing functions only paint what was set
 * up. Setting up also changes lasting state: a new stage result is added to the game's score,
 * compared with the best ones and may set unlock flags. Within it, points come first, then the
 * totals that include them, and the ending's bonus last.
 */
#include "game/menus/results.hpp"

#include "game/events/game_flags.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/saves/game_records.hpp"
#include "game/stage/progress.hpp"
#include "game/system/clock.hpp"
#include "game/text/formatted_text.hpp"
#include "game/text/strings.hpp"
#include "game/world/map_memory.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr auto& list = main_gfx_pointer;

struct Look {
    s32 letter_width, height;
    TextRecord::Kind font;
    u8 red = 0, green = 0, blue = 0, alpha = 0; // none: that of all texts
};
constexpr Look small_text{8, 8, TextRecord::small}, points_look{8, 8, TextRecord::small, 255, 192, 96, 255},
    news_look{8, 8, TextRecord::small, 96, 255, 240, 216}, sum_look{10, 16, TextRecord::tall_digits, 249, 144, 35, 255},
    clock_look{10, 16, TextRecord::tall_digits, 96, 255, 240, 216}, large_look{16, 24, TextRecord::large_digits};
// Stands in place of an x; `menu_add_text_item` works out the real one from the width of the text.
constexpr s32 centred = -1;

/// Adds one text after the other to the screen.
struct Sheet {
    // Where the next text's image goes. Each `add` moves it on by the size of the image.
    Ptr<u8> room;
    // The index of the next item, which need not start at 0 when other texts are on the screen
    // already.
    s32 count = 0;

    template <class... Args> void add(s32 x, s32 y, const Look& look, Ptr<char> format, Args... arguments) {
        // The formatted text has to fit into 64 characters, its end included.
        const Local<char, 64> text;
        format_string(text, format, PackedArguments<2>(arguments...));
        room = menu_add_text_item(count, room, x, y, text, look.letter_width, look.height, look.font);
        // `count` hasn't been raised yet, so `last` is the item just added. After the next line
        // that item is `count - 1`, which `add_news` and `add_star` use.
        if (look.alpha != 0) sprite_set_rgba_bytes(last(), look.red, look.green, look.blue, look.alpha);
        screen_item_count = ++count;
    }
    void add_clock(s32 x, s32 y, u32 frames) {
        const Local<u32, 3> parts;
        const Ptr<u32> clock = parts;
        frames_to_clock(frames, clock, clock + 1, clock + 2);
        add(x, y, clock_look, clock_text, clock[0].value(), clock[1].value(), clock[2].value());
    }
    void add_news(s32 y, Ptr<char> text) {
        add(centred, y, news_look, text);
        sprite_set_blinking((screen_items + (count - 1))->sprite, true);
    }
    /// Marks the text that was added last.
    void add_star(u32 star) const {
        sprite_set_blinking(star_sprite, true);
        // Keeps the item's index, not its position, so `add_star` must directly follow the text it
        // is meant for.
        starred_items[star] = count - 1;
    }

private:
    Ptr<Sprite2D> last() const { return (screen_items + count)->sprite; }
};

// -1 means no star, and `draw_stars` skips it. Without this, indexes from an earlier screen would
// mark unrelated texts.
void forget_stars() {
    for (u32 i = 0; i < starred_items.count; ++i) starred_items[i] = -1;
}

// `end` itself is not tested. An empty range counts as set, so a score too low for any reward also
// brings no news.
bool all_flags_are_set(s32 first, s32 end) {
    for (s32 flag = first; flag < end; ++flag)
        if (!game_flag_test(u8(flag))) return false;
    return true;
}
void set_flags(s32 first, s32 end) {
    for (s32 flag = first; flag < end; ++flag) game_flag_set(u8(flag), true);
}

// --- a stage ---------------------------------------------------------------------------------------------------------

struct StagePoints {
    s32 life, enemies, clean_hits;
};
// All divisions drop the remainder. Life gives 300 less what was lost, at least 0; enemies and
// clean hits give up to 200 each.
StagePoints points_of(const StageProgress& stage) {
    constexpr s32 most_for_life = 300, most = 200;
    const s32 lost = stage.life_restored /* in the end all of it */, down = stage.kills, clean = stage.clean_hits;
    const s32 met = saved_character_count();
    // Full points need six tenths of those met: of 10, 3 down give 3 * 10 * 200 / 60 = 100, and 6
    // give 200. Nobody met gives 0 and avoids dividing by zero.
    const s32 for_enemies = met == 0 ? 0 : 6 * met < 10 * down ? most : down * 10 * most / (6 * met);
    // Scales with the points for enemies. With 10 down, 7 clean hits and 200 for enemies it is 7 *
    // 200 * 10 / 70 = 200; more clean hits are cut off at that.
    const s32 for_hits = down == 0 ? 0 : std::min(most, clean * for_enemies * 10 / (7 * down));
    return {std::max(most_for_life - lost, 0), for_enemies, for_hits};
}

// Adds the points to the running game and keeps them as the stage's best if they beat it. It must
// run once per finished stage, or the score grows twice.
void count_stage(const StageProgress& stage, s32 points) {
    game_record->score += points;
    const u32 time = frame_counter - frames_before_stage;
    // Moved on before the return below, so the next stage is timed from here in the special modes
    // too.
    frames_before_stage = frame_counter.value();
    // Stage 0 has no place in the tables, and `stage - 1u` would wrap around for it.
    if (player_mode_bits.has(one_hit_mode | arsenal_mode) || stage.stage == 0) return;
    const s32 best = best_of(stage.difficulty, stage.stage - 1u);
    // More points win; with equal points only a shorter time does, so an exact tie keeps the old
    // entry.
    if (best_scores[best] > points || (best_scores[best] == points && best_times[best] <= time)) return;
    best_scores[best] = u16(points);
    best_times[best] = time;
}

// Closes the record of the game. The ending has to be stored before the bonus is asked for,
// because `difficulty_bonus_value` reads it from the record.
void finish_game(u8 difficulty) {
    GameRecord& game = *game_record;
    // The plain ending's flag is tested first and wins if both are set; with neither, the ending
    // counts as the best.
    game.ending = u8(game_flag_test(plain_ending_flag)    ? GameRecord::plain_ending
                     : game_flag_test(second_ending_flag) ? GameRecord::second_ending
                                                          : GameRecord::best_ending);
    game.score += difficulty_bonus_value();
    game.frames = frame_counter.value();
    if (player_mode_bits.has(gauntlet_mode | one_hit_mode | arsenal_mode)) return;
    const GameRecord& best = best_games[difficulty];
    if (best.score > game.score || (best.score == game.score && best.frames <= game.frames)) return;
    // Copies the whole record, so its counters must already include the last stage.
    copy(best_games + difficulty, game_record);
}

s32 best_scores_of(u8 difficulty) {
    s32 sum = 0;
    for (u32 stage = 0; stage < stage_count; ++stage) sum += best_scores[best_of(difficulty, stage)];
    return sum;
}

} // namespace

// Lays out the results of a stage and returns the room left. With `is_new` false it shows them
// again without counting anything a second time.
Ptr<u8> stage_results_setup(Ptr<u8> room, bool is_new) {
    // 1000 is the most there is: 300 + 200 + 200 and three bonuses of 100. The star thus marks a
    // stage without any loss of points.
    constexpr s32 bonus = 100, points_for_star = 1000;
    const StageProgress& stage = *stage_progress;
    const u8 difficulty = stage.difficulty;
    const bool practises = player_mode_bits.has(gauntlet_mode), is_last = stage.stage == stage_count;
    s32 y = title_band->y, total = 0;
    forget_stars();

    Sheet sheet{room};
    sheet.add(centred, y, small_text, stage_heading, s32(stage.stage), record_entry_name(difficulty, player_mode_bits));
    sheet.add_clock(centred, y + 16, frame_counter);
    sheet.add(232, y + 32, small_text, points_heading);
    y += 42;

    // Writes a row, adds its points to the total and moves down by 14, so the order of the calls
    // is the order on the screen.
    const auto add_row = [&](Ptr<char> label, s32 number, s32 points) {
        sheet.add(56, y, small_text, label, number);
        sheet.add(248, y, points_look, row_points_text, points);
        total += points;
        y += 14;
    };
    const StagePoints points = points_of(stage);
    add_row(life_lost_text, stage.life_restored, points.life);
    add_row(enemies_down_text, stage.kills, points.enemies);
    add_row(clean_hits_text, stage.clean_hits, points.clean_hits);
    y += 4;
    // These rows appear only when the bonus was earned, and everything below moves up otherwise.
    if (stage.life_restored == 0) add_row(unhurt_text, 0, bonus);
    if (stage.weapons_used == 0) add_row(hand_gun_only_text, 0, bonus);
    if (stage.remedies_used == 0) add_row(no_remedies_text, 0, bonus);
    y += 8;
    sheet.add(56, y, points_look, this_stage_text);
    sheet.add(232, y - 4, sum_look, stage_points_text, total);
    if (total >= points_for_star) sheet.add_star(0);
    y += 20;

    // Before the sums are read below, so that both contain this stage.
    if (is_new) count_stage(stage, total);
    const s32 best = best_scores_of(difficulty);
    // When the last stage is shown again, `finish_game` has already put the bonus into the score.
    // Taking it out gives the same number as the first time: 30000 then, 39000 - 9000 now.
    const s32 so_far = game_record->score - (is_last && !is_new ? difficulty_bonus_value() : 0);
    sheet.add(56, y, points_look, practises ? best_of_all_text : Ptr<char>(so_far_text));
    sheet.add(222, y - 4, sum_look, score_text, practises ? best : so_far);
    y += 16;
    // Depends on the sum of the best scores at this difficulty, not on this game. Setting the
    // flags at once makes the news appear a single time.
    if (!score_unlock_flags_test(best)) {
        sheet.add_news(y, new_fighter_text);
        score_unlock_flags_set(best);
    }

    if (is_new) {
        game_record->life_lost += stage.life_restored.value();
        game_record->enemies_down += stage.kills.value();
        game_record->clean_hits += stage.clean_hits.value();
        // After the three counters, which it copies into the best game, and after `so_far` was
        // worked out without the bonus.
        if (is_last) finish_game(difficulty);
    }
    return sheet.room;
}

// --- a game ----------------------------------------------------------------------------------------------------------

static constexpr s32 score_for_star = 40000;

/// Returns what the player is told, if anything.
static Ptr<char> unlock_for(const GameRecord& game, u8 difficulty) {
    // Each condition is checked on its own and sets its flag, but `news` is overwritten, so of
    // several new extras only the last is told.
    constexpr s32 score_for_arsenal = 20000;
    // An hour is 30 * 60 * 60 = 108000 frames, so the limit is 540000, and the game must stay
    // below it.
    constexpr u32 frames_of_hour = 30 * 60 * 60, hours_for_one_hit = 5;
    Ptr<char> news;
    const auto unlock = [&](UnlockFlag flag, Ptr<char> text) {
        if (game_flag_test(flag)) return;
        game_flag_set(flag, true);
        news = text;
    };
    unlock(gauntlet_unlocked, gauntlet_opens_text);
    if (game.ending == GameRecord::best_ending && !difficulty_unlock_flags_test(difficulty)) {
        difficulty_unlock_flags_set(difficulty);
        news = new_fighters_text;
    }
    if (difficulty >= 1 && game.score >= score_for_arsenal) unlock(arsenal_unlocked, arsenal_opens_text);
    if (difficulty >= 2 && game.frames < hours_for_one_hit * frames_of_hour)
        unlock(one_hit_unlocked, one_hit_opens_text);
    return news;
}

// Expects the record as `finish_game` leaves it, bonus included: it shows the whole score, then
// the parts from the stages and from the ending.
Ptr<u8> game_summary_setup(Ptr<u8> room) {
    const GameRecord& game = *game_record;
    const u8 difficulty = stage_progress->difficulty;
    const s32 y = title_band->y, bonus = difficulty_bonus_value();
    forget_stars();

    Sheet sheet{room};
    sheet.add(centred, y, small_text, game_heading, record_entry_name(difficulty, player_mode_bits));
    sheet.add(centred, y + 23, small_text, score_heading);
    sheet.add(centred, y + 35, large_look, large_score_text, game.score.value());
    if (game.score >= score_for_star) sheet.add_star(0);
    sheet.add(56, y + 71, small_text, stages_text);
    sheet.add(230, y + 67, sum_look, score_text, game.score - bonus);
    sheet.add(56, y + 91, small_text, ending_text);
    sheet.add(230, y + 87, sum_look, score_text, bonus);
    sheet.add(56, y + 111, small_text, time_text);
    sheet.add_clock(200, y + 107, game.frames);
    sheet.add(88, y + 131, small_text, life_lost_text, game.life_lost.value());
    sheet.add(88, y + 145, small_text, enemies_down_text, s32(game.enemies_down));
    sheet.add(88, y + 159, small_text, clean_hits_text, s32(game.clean_hits));

    // A game without points or in a special mode unlocks nothing. `unlock_for` sets flags, so the
    // news is gone when the summary is set up again.
    if (game.score != 0 && !player_mode_bits.has(gauntlet_mode | one_hit_mode | arsenal_mode))
        if (const Ptr<char> news = unlock_for(game, difficulty)) sheet.add_news(y + 177, news);
    return sheet.room;
}

Ptr<u8> record_slot_summary_setup(Ptr<u8> room, s32 difficulty, s32 y) {
    const GameRecord& game = best_games[difficulty];
    // Each difficulty adds four texts after the title at 0, so difficulty 2 fills items 9 to 12.
    // `add` also sets the number of items on the screen, so the highest difficulty has to come
    // last.
    Sheet sheet{room, 4 * difficulty + 1}; // behind the title and the games before
    sheet.add(114, y, small_text, score_heading);
    sheet.add(226, y - 4, sum_look, score_text, game.score.value());
    // Only this difficulty's star is set or cleared, as those of the others must remain.
    if (game.score >= score_for_star) sheet.add_star(u32(difficulty));
    else starred_items[u32(difficulty)] = -1;
    sheet.add(114, y + 20, small_text, time_text);
    sheet.add_clock(196, y + 16, game.frames);
    return sheet.room;
}

// --- steps -----------------------------------------------------------------------------------------------------------

Ptr<u8> menu_add_text_item(s32 number, Ptr<u8> image, s32 x, s32 y, Ptr<char> text, s32 letter_width, s32 height,
                           s16 font) {
    const Ptr<TextRecord> item = screen_items + number;
    // Each letter has the same width: 20 letters of 8 make 160, which on a screen 320 wide would
    // start at 80 when centred.
    const s32 width = letter_width * s32(string_length(text));
    text_record_init_from_template(item, image, x == centred ? (s32(screen_width) - width) / 2 : x, y, width, height,
                                   font);
    text_record_init_defaults(item, font);
    // The image is cleared before the text goes in; the other way round the text would be wiped.
    sprite_clear_image(item->sprite);
    text_record_put_string(item, 0, 0, 0, text);
    // One byte for each pixel: 160 by 8 uses 1280 bytes. The caller must pass the result on, or
    // the next text overwrites this one.
    return image + height * width;
}

// Goes by the ending in the current record, and any ending but these two gives 0.
s32 difficulty_bonus_value() {
    switch (game_record->ending) {
    case GameRecord::best_ending: return 9000;
    case GameRecord::second_ending: return 3000;
    default: return 0;
    }
}

static s32 end_of_score_flags(s32 score) {
    constexpr s32 without_fighter = 11000, for_each = 2000;
    // One flag for every full 2000 above 11000: 12999 gives none, 13000 one and 17000 three. Lower
    // scores are held at 0, which leaves the range empty.
    return first_bonus_flag + std::max((score - without_fighter) / for_each, 0);
}
bool score_unlock_flags_test(s32 score) { return all_flags_are_set(first_bonus_flag, end_of_score_flags(score)); }
void score_unlock_flags_set(s32 score) { set_flags(first_bonus_flag, end_of_score_flags(score)); }

static constexpr s32 first_difficulty_flag = 74;
bool difficulty_unlock_flags_test(s32 difficulty) {
    // Every difficulty's range begins at the same flag and only the end differs, so a longer range
    // takes in the shorter ones.
    return all_flags_are_set(first_difficulty_flag, difficulty_unlock_ends[u32(difficulty)]);
}
void difficulty_unlock_flags_set(s32 difficulty) {
    set_flags(first_difficulty_flag, difficulty_unlock_ends[u32(difficulty)]);
}

// --- drawing ---------------------------------------------------------------------------------------------------------

static void draw_stars() {
    // Puts the star 2 to the right of the text and centres it on the text's height: beside a text
    // 24 high, a star 8 high sits 8 lower than the top.
    constexpr s32 distance = 2;
    for (u32 i = 0; i < starred_items.count; ++i) {
        if (starred_items[i] < 0) continue;
        const Sprite2D& item = *(screen_items + starred_items[i].value())->sprite;
        sprite_draw_at(list, star_sprite, item.x + item.width + distance,
                       item.y + (item.height - star_sprite->height) / 2);
    }
}
void results_screen_draw() {
    sprite_draw_at(list, results_picture, 0, 0);
    menu_screen_draw_frame();
    if (current_screen != MenuScreen::save) draw_stars(); // saved games have other lines
}
void records_screen_draw() {
    sprite_draw_at(list, results_picture, 0, 0);
    rect_set_color(32, 32, 32, 128);
    rect_batch_begin(list);
    for (s32 k = 0; k < s32(difficulty_count); ++k) {
        // One band for each difficulty, 56 apart, the first 14 below the title. They are painted
        // before the texts, which would otherwise be covered.
        const s32 y = title_band->y + title_band->height + 14 + 56 * k;
        rect_draw(list, 38, y, 278, y, 40);
    }
    rect_batch_end();
    menu_screen_draw_frame();
    draw_stars();
}

extern const std::span<const RoutineEntry> result_routines{
    routines<stage_results_setup, game_summary_setup, record_slot_summary_setup, results_screen_draw,
             records_screen_draw, menu_add_text_item, difficulty_bonus_value, score_unlock_flags_test,
             score_unlock_flags_set, difficulty_unlock_flags_test, difficulty_unlock_flags_set>};

} // namespace game

/*
 * Draws what lies over the play of a versus match, view by view. match_flow_draw runs for the view
 * in view_index: first its player's gauges, then the sign of his result, and with the last view
 * the bars, pause and time signs that belong to the whole picture. Texts go into fixed buffers
 * that the views share within a frame. write_empty_view_text has to run before an empty view is
 * drawn, which only shows the finished image.
 */
#include "game/versus/match_display.hpp"

#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"
#include "game/hud/ammunition.hpp"
#include "game/hud/display.hpp"
#include "game/hud/life_bars.hpp"
#include "game/hud/target_marks.hpp"
#include "game/menus/menu_drawing.hpp"
#include "game/props/props.hpp"
#include "game/versus/referee.hpp"
#include "game/versus/rules.hpp"

#include <algorithm>
#include <array>

namespace game {
namespace {

constexpr auto& list = main_gfx_pointer;
// The two lie 0xC60 bytes apart. Four scores of 88 x 8 take 0xB00 of them, and the seconds take 32
// x 24 from the same start; that works because seconds are not drawn in a match by score.
constexpr Ptr<u8> text_images(0x802A3928), empty_view_image(0x802A4588); // behind the pictures
constexpr Global<0x801791F0, TextRecord> empty_view_text;

bool has_four_views() { return player_count > 2; }
s32 last_view() { return has_four_views() ? 3 : 1; }

struct ViewPlace {
    s32 x, y, width, height;
};
// Three players get four views as well. View 3 is then at 160, 120; of two views, view 1 is at 0,
// 120.
ViewPlace place_of(s32 view) {
    if (has_four_views()) return {view % 2 * 160, view / 2 * 120, 160, 120};
    return {0, view * 120, 320, 120};
}

void veil(const ViewPlace& place) {
    rect_set_color(0, 0, 0, 128);
    rect_draw_wh(list, place.x, place.y, place.width, s16(place.height));
}
void draw_centred(Ptr<Sprite2D> sprite, s32 x, s32 y) {
    sprite_draw_at(list, sprite, x - sprite->width / 2, y - sprite->height / 2);
}

// --- marks at the right side of a view -------------------------------------------------------------------------------

constexpr s32 mark_size = 8, mark_step = 10, marks_right = 284;

/// A batch is as translucent as its first colour, and the last one used may be the black of the bars between the views.
void begin_marks() {
    rect_set_color(255, 255, 255, 128);
    rect_batch_begin(list);
}

/// For each of his characters. Those who have lost are pale, and who has just lost blinks.
void draw_roster(s32 player) {
    const s32 size = match_settings->roster_sizes[player], present = match_settings->roster_places[player];
    const bool has_lost = match_phase.has(player == 0 ? second_has_won : first_has_won);
    // Pale for ten frames, then full for ten.
    const bool blinks = has_lost && frame_counter / 10 % 2 == 0;
    begin_marks();
    for (s32 place = 0; place < size; ++place) {
        const bool is_pale = place < present || (place == present && blinks);
        const u8 weak = is_pale ? 116 : 45, alpha = is_pale ? 128 : 255;
        if (player == 0) rect_batch_color(list, 255, weak, weak, alpha);
        else rect_batch_color(list, weak, weak, is_pale ? 255 : 225, alpha);
        // The row ends at the same x for every size: three marks stand at 254, 264 and 274, a
        // single one at 274.
        rect_draw_wh(list, marks_right + mark_step * (place - size), player * 106 + 98, mark_size, mark_size);
    }
    rect_batch_end();
}

void draw_token_marks(s32 player) {
    constexpr u32 first_colour = 0, second_colour = 5;
    constexpr u8 has_it = 200, lacks_it = 30;
    const s32 top = player * 106 + 46;
    begin_marks();
    if (carries_token[u32(player)] != 0) {
        rect_batch_color(list, 255, 255, 255, 128);
        // One pixel larger all round and drawn first, so that it shows as a frame around the marks
        // and between them.
        rect_draw_wh(list, marks_right - 1, top - 1, mark_size + 2, MatchCounts::to_win * mark_step);
    }
    for (s32 i = 0; i < MatchCounts::to_win; ++i) {
        // Three bytes a colour. Only with seven colours does each mark have its own; otherwise the
        // second player's are all colour 5, from byte 15 on.
        const u32 colour = match_settings->type == seven_colours ? u32(i) : player == 0 ? first_colour : second_colour;
        const auto part = [&](u32 which) { return u8(token_colours[3 * colour + which]); };
        rect_batch_color(list, part(0), part(1), part(2), token_marks_of(player)[i] != 0 ? has_it : lacks_it);
        rect_draw_wh(list, marks_right, top + mark_step * i, mark_size, mark_size);
    }
    rect_batch_end();
}

// --- over all views --------------------------------------------------------------------------------------------------

void draw_last_seconds() {
    constexpr s32 shown_from = 30;
    const u8 minutes = match_settings->minutes;
    if (match_phase.has(bout_is_decided) || match_is_by_score() || minutes == MatchSettings::no_limit) return;
    // At 30 frames a second: with two minutes set, 2700 frames leave 30 seconds, and the count
    // appears.
    const s32 seconds = minutes * 60 - s32(played_frames / 30);
    if (seconds > shown_from) return;
    veil({142, 106, 36, 28});
    text_set_color(255, 255, 255, 255);
    // Frames may run past the limit, so the number stops at 0.
    text_draw_immediate(list, 144, 108, 32, 24, text_images, 0, TextRecord::large_digits, seconds_line,
                        PackedArguments<9>(std::max(seconds, 0)));
}

void draw_over_all() {
    constexpr ViewPlace whole{0, 0, 320, 240};
    rect_set_color(0, 0, 0, 255);
    rect_draw_wh(list, 0, 119, 320, 4);
    if (has_four_views()) rect_draw_wh(list, 158, 0, 4, 240);
    const bool is_paused = match_phase.has(match_is_paused), is_late = match_phase.has(time_is_up);
    // One veil for both, so that a pause after the time is up doesn't darken the picture twice.
    if (is_paused || is_late) veil(whole);
    if (is_paused && !match_help_is_open) sprite_draw_at(list, pause_sign, 160 - pause_sign->width / 2, 60);
    if (is_late) draw_centred(time_is_up_sign, 160, 120);
    if (!is_paused) draw_last_seconds();
}

} // namespace

void match_flow_draw(Ptr<ObjectSlot>) {
    if (match_phase == 0 || game_mode_bits.has(mode_screen)) return;
    const s32 view = view_index;
    gfx_begin_2d(list);
    // In quarter pixels, and the same for each view: the whole picture less a margin.
    append(list, {gfx::scissor(14 * 4, 14 * 4, 306 * 4, 230 * 4)});
    hooks.hud_begin_draw();
    // With three players view 3 has nobody, so it gets no gauges.
    if (view < player_count && !match_phase.has(match_is_paused)) match_view_hud_draw(view);
    hooks.hud_end_draw();
    if (!match_phase.has(time_is_up) && !match_help_is_open) match_result_draw(view);
    // Drawn once, with the last view, so that bars and signs lie above what the others have drawn.
    if (view == last_view()) draw_over_all();
    gfx_end_2d(list);
}

void match_view_hud_draw(s32 view) {
    // Two views are as wide as the screen, so their gauges stand at its sides.
    const auto next = [](DisplayElement element) {
        // Only with two views is the element named to the hook, and that before it is drawn.
        if (!has_four_views()) hooks.hud_set_element(s32(element));
    };
    next(DisplayElement::rounds);
    hud_draw_ammo(view);
    next(DisplayElement::first_mark);
    hud_draw_look_marks(view);
    hud_draw_lock_marks(view);
    hud_draw_fire_marks(view);

    next(DisplayElement::life);
    const s32 column = view % 2, row = view / 2;
    if (match_is_by_score()) score_text_draw(column * 148 + 20, row * 109 + 16, view);
    // Other kinds of match end here: their marks take the place of life and roster.
    if (match_settings->type != last_one_standing) return draw_token_marks(view);
    if (has_four_views()) hud_draw_life(view, column * 148 + 70, row * 109 + 109);
    else hud_draw_life(view, 212, view * 109 + 109);
    if (match_flags.has(rosters)) draw_roster(view);
}

void score_text_draw(s32 x, s32 y, s32 player) {
    constexpr s32 width = 88, height = 8;
    if (match_is_in_teams()) {
        // One bit for each player: with teams at 0b1010, players 1 and 3 have colour 1.
        const Colour& colour = team_colours[match_settings->teams >> player & 1];
        text_set_color(colour.red, colour.green, colour.blue, colour.alpha);
    } else {
        text_set_color(255, 255, 255, 255);
    }
    const s32 score = match_counts->shown_scores[player];
    const Ptr<u8> image = text_images + width * height * player; // all views are in the same frame
    text_draw_immediate(list, x, y, width, height, image, 0, TextRecord::small,
                        score == 0 ? Ptr<char>(no_score_line) : Ptr<char>(score_line), PackedArguments<9>(score));
}

void match_result_draw(s32 view) {
    const ViewPlace place = place_of(view);
    const auto show = [&](Ptr<Sprite2D> sign) {
        veil(place);
        draw_centred(sign, place.x + place.width / 2, place.y + place.height / 2);
    };
    switch (result_of(view)) {
    case undecided: return;
    case won_without_loss: return show(won_without_loss_sign);
    case won: return show(won_sign);
    case lost: return show(lost_sign);
    case drawn: return show(drawn_sign);
    case nobody_there:
        if (match_phase.has(bout_is_decided)) veil(place);
        if (match_blink_frame < 15) sprite_draw(list, empty_view_text->sprite);
    }
}

void write_empty_view_text() {
    const TextRecord& text = *empty_view_text;
    // The place is inside view 3 of four, the only one that versus_match_setup marks as
    // nobody_there. The image needs 112 x 8, or 896 bytes.
    text_record_init_from_template(empty_view_text, empty_view_image, 178, 197, 112, 8, TextRecord::small);
    text_record_init_defaults(empty_view_text, TextRecord::small);
    sprite_set_rgba_bytes(text.sprite, 255, 255, 255, 255);
    // Before the string is put in, or this would wipe it.
    sprite_clear_image(text.sprite);
    // Style 0 lacks `typed`, so the whole line is written at once and needs no stepping.
    text_record_put_string(empty_view_text, 0, 0, 0, empty_view_line);
}

extern const std::span<const RoutineEntry> match_display_routines{
    routines<match_flow_draw, match_view_hud_draw, match_result_draw, score_text_draw>};

} // namespace game

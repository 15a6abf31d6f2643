/*
 * Keeps and draws what lies over the picture during play: life, rounds, weapon, alarm, marks and
 * the frame of a sight. One object does it: its update moves the shown life towards the real one
 * and advances marks and rounds, and its draw puts the results on the screen when one player plays
 * alone. Shown life is counted in tenths, with a step for each place that lasts from frame to
 * frame. Place 1 belongs to the second player, or to the opponent when there is one player.
 */
#include "game/hud/display.hpp"

#include "game/camera/camera.hpp"
#include "game/enemies/opponent.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"
#include "game/hud/ammunition.hpp"
#include "game/hud/life_bars.hpp"
#include "game/hud/target_marks.hpp"
#include "game/hud/weapon_box.hpp"
#include "game/objects/screen_record.hpp"
#include "game/system/archives.hpp"
#include "game/two_d/rectangles.hpp"
#include "game/world/character_states.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr auto& list = main_gfx_pointer;
constexpr GlobalArray<0x80110E50, s32, 4> life_steps; // by which the shown lives change

bool plays_alone() { return player_mode_bits.has(one_player); }

// --- life ------------------------------------------------------------------------------------------------------------

/// What is lost drains faster, the more it was at once; what is won comes slowly.
void show_life(u32 place, s32 life) {
    // Life below zero counts as none, so the bar stops at its end.
    const s32 change = std::max(life, 0) * 10 - shown_life[place];
    s32 step = life_steps[place];
    // The larger step is kept while the bar drains: losing 30 gives a change of -300 and a step of
    // -20, which stays for 15 frames although the change shrinks. The outer limit keeps it from
    // passing the goal, and once there the other branch sets the step to 0.
    if (change < 0) step = std::max(std::min(step, change / 15), change);
    else step = std::min(change, 20);
    life_steps[place] = step;
    shown_life[place] += step;
}

/// A blow's whole damage is shown when he has got over it.
bool is_being_hurt(const Character& player) {
    return player.state == PlayerState::lies || player.state == PlayerState::ends_reaction ||
           player.state == PlayerState::is_struck;
}

// --- the frame of a sight --------------------------------------------------------------------------------------------

struct Line {
    s16 x0, y0, x1, y1;
};
// Two strokes of 30 pixels for each corner of a frame from 56, 48 to 264, 192. The middles below
// lie on the same frame, around its centre at 160, 120.
constexpr Line corners[]{{56, 48, 86, 48},   {56, 48, 56, 78},   {234, 48, 264, 48},   {264, 48, 264, 78},
                         {56, 192, 86, 192}, {56, 162, 56, 192}, {234, 192, 264, 192}, {264, 162, 264, 192}};
constexpr Line middles[]{{56, 120, 86, 120}, {234, 120, 264, 120}, {160, 48, 160, 78}, {160, 162, 160, 192}};

std::span<const Line> sight_of(s16 camera_mode) {
    switch (camera_mode) {
    case Camera::glides:
    case Camera::on_rail: return corners;
    case Camera::at_gun: return middles;
    // No lines, for which draw_sight does not even begin a batch.
    default: return {};
    }
}

void draw_sight(std::span<const Line> lines) {
    if (lines.empty()) return;
    rect_set_color(192, 192, 192, 128);
    rect_batch_begin(list);
    for (const Line& line : lines) {
        // The hook has to hear of a line before it is drawn, as with the elements below.
        hooks.hud_set_aim_element(line.x0);
        rect_draw(list, line.x0, line.y0, line.x1, line.y1, 2);
    }
    rect_batch_end();
}

// --- elements --------------------------------------------------------------------------------------------------------

void draw_elements(bool at_gun) {
    // Announces an element to the hook; the call belongs directly before the drawing it names.
    const auto next = [](DisplayElement element) { hooks.hud_set_element(s32(element)); };
    next(DisplayElement::life);
    hud_draw_life(0, 212, 214);
    if (!at_gun) {
        next(DisplayElement::rounds);
        hud_draw_ammo(0);
        next(DisplayElement::weapon);
        hud_draw_weapon();
    }
    next(DisplayElement::alarm);
    hud_draw_alert();
    if (opponent_present) {
        next(DisplayElement::opponent_life);
        hud_draw_second_life();
    }
    // The marks are numbered on from first_mark in the order look, lock, fire, use. Changing the
    // order of the drawing would give them each other's numbers.
    s32 mark = s32(DisplayElement::first_mark);
    hooks.hud_set_element(mark++);
    hud_draw_look_marks(0);
    hooks.hud_set_element(mark++);
    hud_draw_lock_marks(0);
    hooks.hud_set_element(mark++);
    hud_draw_fire_marks(0);
    hooks.hud_set_element(mark);
    hud_draw_use_marks();
}

} // namespace

bool spawn_hud_object() {
    const Ptr<ObjectSlot> slot = object_alloc(3, 4, 256);
    if (!slot) return false;
    slot->role = keeper_role;
    slot->record.as<ScreenRecord>()->in_use = 4;
    slot->update = callback<hud_object_update>;
    slot->draw = callback<hud_object_draw>;
    for (u32 player = 0; player < player_records.count; ++player) {
        // Starts at the present health, so the bar does not fill up from an old value when the
        // display appears.
        if (player_records[player]) shown_life[player] = s16(player_records[player]->health * 10);
        ammo_gauge_reset(player);
    }
    hud_load_graphics();
    // Comes last, when the shown life, the gauges and the pictures are ready to be drawn.
    slot->drawable = true;
    return true;
}

void hud_load_graphics() { rom_archive_read_entry(display_art, two_d_art, display_art_entry); }

s32 hud_show_opponent_life() {
    // Jumps to the opponent's health without draining or filling; 100 is shown as 1000. The
    // opponent's mind must exist by now.
    shown_life[1] = s16(opponent_mind->health * 10);
    return shown_life[1];
}

void hud_object_update(Ptr<ObjectSlot>) {
    const u32 players = plays_alone() ? 1 : std::min<u32>(player_count, player_records.count);
    // Runs for player 0 even if the count of players is 0; the life below has no such minimum.
    for (u32 player = 0; player < std::max(players, 1u); ++player) {
        const s32 number = s32(player);
        hud_update_look_marks(number);
        hud_update_lock_marks(number);
        hud_update_fire_marks(number);
        if (player == 0) hud_update_use_marks();
        hud_update_ammo(number);
    }
    // While a player is being hurt his bar stands still. Blows that follow each other are then
    // added up, and the bar drains faster for their sum.
    for (u32 player = 0; player < players; ++player)
        if (const Ptr<Character> record = player_records[player]; record && !is_being_hurt(*record))
            show_life(player, record->health);
    // Place 1 is free for the opponent here, because the loop above ends after player 0 when he
    // plays alone.
    if (plays_alone() && opponent_present && opponent->state != OpponentState::is_hit)
        show_life(1, opponent_mind->health);
}

void hud_object_draw(Ptr<ObjectSlot>) {
    gfx_begin_2d(list);
    hooks.hud_begin_draw();
    append(list, {view_scissor()}); // nobody clears the border, where marks and casings would leave their traces
    // With more players nothing is added between the two hooks, though the update still runs for
    // them.
    if (plays_alone()) {
        const s16 camera_mode = cameras[0] ? s16(cameras[0]->mode) : s16(Camera::follows);
        // An event hides the elements but not the sight, which depends on the camera's mode alone.
        // Without a camera the mode counts as following, which has no sight.
        if (!game_mode_bits.has(mode_event) && !event_camera_on) draw_elements(camera_mode == Camera::at_gun);
        draw_sight(sight_of(camera_mode));
    }
    hooks.hud_end_draw();
    gfx_end_2d(list);
}

extern const std::span<const RoutineEntry> display_routines{
    routines<spawn_hud_object, hud_object_update, hud_object_draw, hud_load_graphics, hud_show_opponent_life>};

} // namespace game

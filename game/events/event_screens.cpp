/*
 * Gives scripts one picture scene at a time, run as a small state machine. screen2d_run takes an
 * event number: fades, flame orders and sounds act at once, while other numbers become the state
 * and, where a scene begins, load its art and set up its sprites. The object made by
 * spawn_screen2d_object then advances screen2d_counter in its update and draws from state and
 * counter. A scene's beginning has to come before the events that continue or end it, since those
 * load nothing.
 */
#include "game/events/event_screens.hpp"

#include "game/front_end/front_end.hpp"
#include "game/game_state.hpp"
#include "game/objects/screen_record.hpp"
#include "game/sound/requests.hpp"
#include "game/system/archives.hpp"
#include "game/system/keyed_list.hpp"
#include "game/two_d/fade.hpp"
#include "game/two_d/message_window.hpp"
#include "game/two_d/rectangles.hpp"
#include "game/weapons/flame_stream.hpp"

#include <algorithm>

namespace game {
namespace {

// The order in the roll isn't the order in the array: sprite 3 leads, sprite 1 follows and sprite
// 2 comes below that.
constexpr Ptr<Sprite2D> first_of_roll = front_end_sprites + 3, second_of_roll = front_end_sprites + 1,
                        third_of_roll = front_end_sprites + 2;

enum ArtEntry : u32 { ground_art = 10, sky_art = 11, roll_art = 12, card_art = 14 };
void load(Ptr<u8> place, ArtEntry entry) { rom_archive_read_entry(place, two_d_art, entry); }

void load_backdrop(ArtEntry entry) {
    // begin_roll keeps its text window at the start of this same area, so windows there are given
    // up before art overwrites them. Ground and sky share the area too: after any of the three,
    // another backdrop shows properly only once its own beginning has loaded it again.
    message_window_free_within(backdrop_pictures.address, roll_pictures.address);
    load(backdrop_pictures, entry);
}

// The veil in draw_state lightens by this same step for each count, alongside the picture that it
// belongs to.
constexpr s32 fade_step = 50;
void show(Ptr<Sprite2D> sprite) { sprite_set_fade(sprite, fade_in, fade_step); }
void hide(Ptr<Sprite2D> sprite) { sprite_set_fade(sprite, fade_out, fade_step); }

Ptr<Sprite2D> answer() { return screen2d_flag != 0 ? Ptr<Sprite2D>(second_answer) : Ptr<Sprite2D>(first_answer); }

void put_in_middle(Ptr<Sprite2D> sprite, s32 y) {
    sprite_set_position(sprite, (s32(screen_width) - sprite->width) / 2, y);
}

/// What belongs to a scene lies behind it: only its sky shows that.
void put_behind(Ptr<Sprite2D> farther, Ptr<Sprite2D> nearer, u16 flags) {
    farther->flags |= flags;
    nearer->flags |= flags;
    sprite_set_depth(farther, -10000);
    sprite_set_depth(nearer, -9000);
}

// --- beginnings ------------------------------------------------------------------------------------------------------

void tell_flame(FlameStream::Command command) { keyed_list_add(for_flame_thrower, 0, s16(command), 0); }

/// What is done at once, whatever is shown. False: the event chooses what is shown.
bool acts_at_once(s32 event) {
    // Except for the end, these leave state and counter alone, so a fade or a sound can come in
    // the middle of a scene without disturbing it.
    switch (event) {
    case EventScreen::ends:
        screen2d_state = EventScreen::none;
        message_window_free();
        return true;
    case EventScreen::flame_starts: return tell_flame(FlameStream::start), true;
    case EventScreen::flame_stops: return tell_flame(FlameStream::stop), true;
    case EventScreen::uncovers:
    case EventScreen::uncovers_too: return screen_fade_start(fade_to_picture), true;
    case EventScreen::turns_black: return screen_fade_start_black(), true;
    case EventScreen::turns_white:
        screen_fade_set_color(255, 255, 255);
        screen_fade_start(fade_to_colour);
        return true;
    case EventScreen::hums: {
        constexpr u16 channel = 6, humming = 60;
        return sound_play(channel, humming, 100, 64, sound_get_acoustics_reverb()), true;
    }
    default: return false;
    }
}

void begin_card() {
    load(card_pictures, card_art);
    show(card_title);
    sprite_set_position(card_title, 94, 82);
    sprite_set_position(card_subtitle, 103, 110);
    // The sprites outlive a card and may still be opaque from the last one. draw_state draws all
    // lines from the first frame, so these stay hidden only through their alpha until the update
    // shows them.
    for (const Ptr<Sprite2D> later :
         {Ptr<Sprite2D>(card_subtitle), Ptr<Sprite2D>(first_answer), Ptr<Sprite2D>(second_answer)})
        later->alpha = 0;
    sprite_set_position(answer(), screen2d_flag != 0 ? 58 : 94, 138);
}

void begin_roll() {
    constexpr u8 lines = 10, columns = 20, layout = in_proportional_font;
    load(roll_pictures, roll_art);
    message_window_init(backdrop_pictures.as<TextRecord>(), lines, columns, layout);
    for (const Ptr<Sprite2D> picture : {first_of_roll, second_of_roll, third_of_roll}) {
        // 212 is the lower edge of the clipped area in screen2d_draw, so each picture waits just
        // out of sight.
        put_in_middle(picture, 212);
        picture->flags |= Sprite2D::texture_moved;
    }
    screen2d_flag = 0;
}

// --- drawing ---------------------------------------------------------------------------------------------------------

void draw(Ptr<Sprite2D> sprite) { sprite_draw(main_gfx_pointer, sprite); }
void draw_at(Ptr<Sprite2D> sprite, s32 x, s32 y) { sprite_draw_at(main_gfx_pointer, sprite, x, y); }

void draw_veil(u8 alpha) {
    rect_set_color(0, 0, 0, alpha);
    rect_draw_wh(main_gfx_pointer, 0, 0, s32(screen_width), s16(screen_height));
}

/// Its texture moves by fractions of a pixel between two steps of the layer.
s16 shimmer(s32 counter, s32 steps) { return s16(32 / (steps - counter % steps)); }

void draw_ground(s32 counter) {
    constexpr s32 left = 13, top = 28, height = 240;
    // The two layers move at different speeds, which gives depth: at count 90 the first has gone
    // up 60 pixels and the second 90. Each is drawn twice, one copy 240 pixels below the other, so
    // that the lower one follows as the upper one leaves.
    for (const auto& [layer, way] : {std::pair(Ptr<Sprite2D>(first_ground), 2 * counter / 3), {second_ground, counter}})
        for (const s32 y : {top, top + height}) draw_at(layer, left, y - way);
}

void draw_sky(s32 counter, bool with_near_layer) {
    // draw_rising_sky shortens this same sprite to 120, so the height has to be set again before
    // each drawing.
    far_layer->height = u16(screen_height);
    // The texture creeps on while the layer waits for its next whole pixel. At count 9 the layer
    // stands at 1 and the offset is 32 / (5 - 4) = 32; at count 10 it stands at 2 and the offset
    // drops back to 32 / 5 = 6. The divisor runs from 1 to steps and so can't be zero.
    sprite_set_tex_offset(far_layer, s16(-shimmer(counter, 5)), 0);
    // The layer drifts to the right; this copy, a screen's width further left, fills the gap that
    // opens behind the other.
    draw_at(far_layer, counter / 5 - s32(screen_width), 0);
    draw_at(far_layer, counter / 5, 0);
    if (!with_near_layer) return;
    sprite_set_tex_offset(near_layer, s16(-shimmer(counter, 3)), 0);
    // There is a single copy of the near layer, which starts wholly off the left side and slides
    // in.
    draw_at(near_layer, counter / 3 - s32(screen_width), 146);
}

void draw_rising_sky(s32 counter) {
    // Here the layers move up instead of right, so the offset goes into the vertical place and
    // keeps its positive sign.
    sprite_set_tex_offset(far_layer, 0, shimmer(counter, 5));
    far_layer->height = 120;
    draw_at(far_layer, 0, -counter / 5);
    sprite_set_tex_offset(near_layer, 0, shimmer(counter, 3));
    draw_at(near_layer, 0, 112 - counter / 3);
}

void draw_state(s32 counter) {
    constexpr s32 half_dark = 128;
    switch (screen2d_state) {
    case EventScreen::ground: return draw_ground(counter);
    case EventScreen::sky:
    case EventScreen::sky_fast:
    case EventScreen::sky_begins: return draw_sky(counter, true);
    case EventScreen::far_sky: return draw_sky(counter, false);
    case EventScreen::sky_rising: return draw_rising_sky(counter);
    case EventScreen::veiled_picture:
    case EventScreen::veiled_picture_goes:
        // The counter stands still at 0 while the picture is shown, which keeps the veil at 128.
        // Once the picture goes, counts 1, 2 and 3 give 78, 28 and, held at the lower limit, 0.
        draw_veil(u8(std::max(half_dark - fade_step * counter, 0)));
        return sprite_draw_centered(veiled_picture);
    case EventScreen::card_with_first_answer:
    case EventScreen::card_goes:
    case EventScreen::card_with_second_answer:
        draw_veil(half_dark);
        for (const Ptr<Sprite2D> line : {Ptr<Sprite2D>(card_title), Ptr<Sprite2D>(card_subtitle), answer()}) draw(line);
        return;
    case EventScreen::roll_begins:
    case EventScreen::first_rolls:
    case EventScreen::all_roll:
    case EventScreen::roll_stands:
        draw_veil(255);
        for (const Ptr<Sprite2D> line : {second_of_roll, first_of_roll, third_of_roll}) draw(line);
        return;
    case EventScreen::picture:
    case EventScreen::picture_goes: return sprite_draw_centered(single_picture);
    }
}

} // namespace

void screen2d_run(s32 event) {
    if (acts_at_once(event)) return;
    screen2d_state = event;
    constexpr u16 lies_behind = 0x600;
    switch (event) {
    case EventScreen::ground:
        load_backdrop(ground_art);
        put_behind(first_ground, second_ground, lies_behind);
        sprite_set_scale(first_ground, 2, 2);
        sprite_set_scale(second_ground, 2, 2);
        break;
    case EventScreen::sky_begins:
        load_backdrop(sky_art);
        put_behind(far_layer, near_layer, lies_behind | Sprite2D::texture_moved);
        break;
    case EventScreen::veiled_picture:
        load(card_pictures, card_art);
        show(veiled_picture);
        break;
    case EventScreen::veiled_picture_goes: hide(veiled_picture); break;
    case EventScreen::card_with_first_answer:
    case EventScreen::card_with_second_answer:
        // Has to be set before begin_card, which places only the sprite that answer() picks by it.
        // Drawing and hiding the card rely on it afterwards.
        screen2d_flag = event == EventScreen::card_with_second_answer;
        begin_card();
        break;
    case EventScreen::card_goes:
        for (const Ptr<Sprite2D> line : {Ptr<Sprite2D>(card_title), Ptr<Sprite2D>(card_subtitle), answer()}) hide(line);
        return;
    case EventScreen::roll_begins: begin_roll(); break;
    case EventScreen::picture:
        load(card_pictures, card_art);
        show(single_picture);
        screen_fade_start(uncover_at_once);
        break;
    case EventScreen::picture_goes: hide(single_picture); break;
    // Events that continue a scene only change the state and keep the counter. Going from sky to
    // sky_fast, or from first_rolls to all_roll, thus carries on from the same position instead of
    // jumping back.
    default: return;
    }
    screen2d_counter = 0;
}

bool spawn_screen2d_object() {
    const Ptr<ObjectSlot> object = object_alloc(3, 4, 256);
    // Without the object, events are still taken, but nothing counts or draws.
    if (!object) return false;
    object->role = keeper_role;
    object->record.as<ScreenRecord>()->in_use = 4;
    // Whatever an earlier scene left here would otherwise be drawn at once.
    screen2d_state = EventScreen::none;
    object->update = callback<screen2d_update>;
    object->draw = callback<screen2d_draw>;
    object->drawable = true;
    object->enable_bits |= mode_event | event_is_updated;
    return true;
}

void screen2d_update(Ptr<ObjectSlot>) {
    switch (screen2d_state) {
    case EventScreen::ground:
    case EventScreen::sky:
    case EventScreen::far_sky:
    case EventScreen::veiled_picture_goes:
    case EventScreen::sky_rising:
    case EventScreen::picture_goes: ++screen2d_counter; return;
    case EventScreen::sky_fast: screen2d_counter += 12; return;
    case EventScreen::card_with_first_answer:
    case EventScreen::card_with_second_answer:
        // Compared before counting on, and for equality, so each line starts its fade exactly
        // once: the subtitle at count 30, the answer at 60.
        if (screen2d_counter == 60) show(answer());
        if (screen2d_counter == 30) show(card_subtitle);
        ++screen2d_counter;
        return;
    case EventScreen::all_roll:
        ++screen2d_flag;
        // The second and third picture have their own count in screen2d_flag, which begin_roll
        // cleared, because the first has already been moving by screen2d_counter. The third keeps
        // 2 pixels below the second: with a height of 100 it starts from 314. The first then moves
        // on in the case below.
        put_in_middle(second_of_roll, 212 - screen2d_flag);
        put_in_middle(third_of_roll, second_of_roll->height + 214 - screen2d_flag);
        [[fallthrough]];
    case EventScreen::first_rolls:
        ++screen2d_counter;
        put_in_middle(first_of_roll, 212 - screen2d_counter);
        return;
    case EventScreen::picture:
        // The picture leaves by itself on the 31st update. The call changes the state and clears
        // the counter, so nothing may follow it here but the return.
        if (++screen2d_counter > 30) screen2d_run(EventScreen::picture_goes);
        return;
    }
}

void screen2d_draw(Ptr<ObjectSlot>) {
    if (screen2d_state == EventScreen::none) return;
    // Scissor edges are given in quarters of a pixel, so 14 becomes 56. Scenes are clipped to rows
    // 28 to 212; afterwards the area is widened to 14 to 230, because a scissor stays in force for
    // later drawing.
    constexpr u32 unit = 4, left = unit * 14, right = unit * 306; // of a pixel
    gfx_begin_2d(main_gfx_pointer);
    append(main_gfx_pointer, {gfx::scissor(left, unit * 28, right, unit * 212)});
    draw_state(screen2d_counter);
    append(main_gfx_pointer, {gfx::scissor(left, unit * 14, right, unit * 230)});
    gfx_end_2d(main_gfx_pointer);
}

void sprite_draw_centered(Ptr<Sprite2D> sprite) {
    draw_at(sprite, (s32(screen_width) - sprite->width) / 2, (s32(screen_height) - sprite->height) / 2);
}

extern const std::span<const RoutineEntry> event_screen_routines{
    routines<screen2d_run, spawn_screen2d_object, screen2d_update, screen2d_draw, sprite_draw_centered>};

} // namespace game

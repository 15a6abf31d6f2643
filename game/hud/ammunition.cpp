/*
 * Keeps and draws a box with the rounds of each player's weapon. The update compares the weapon's
 * live counter with the number that the gauge showed last, and takes a drop of one for a shot. It
 * leads the gauge through states for firing, moving up and reloading, while an offset slides the
 * rounds. The round in the chamber occupies one of the player's casing slots and becomes a flying
 * casing when it is launched. Drawing reads the same gauge and slots, and gives the chambered
 * round one frame of life that the next update uses up.
 */
#include "game/hud/ammunition.hpp"

#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/stage/progress.hpp"
#include "game/two_d/rectangles.hpp"
#include "game/world/character.hpp"
#include "game/world/weapons.hpp"

#include <algorithm>
#include <optional>

namespace game {
namespace {

constexpr auto& list = main_gfx_pointer;
// A gauge with no_weapon fails the comparison with last_weapon, so no box is drawn for it.
constexpr s32 last_weapon = Weapon::quiet_gun, no_weapon = 255;

/// Four small views have everything at half its size.
bool is_small() { return player_count > 2; }
// Halves are cut to whole pixels: 47 becomes 23.
s32 sized(s32 pixels) { return is_small() ? pixels / 2 : pixels; }

// --- what is known of each weapon ------------------------------------------------------------------------------------

struct Magazine {
    // The counter points to the live number, in the character or in the stage's progress. Width
    // and height are for a full view and are halved only when used. The delay counts updates from
    // the shot until the casing leaves: 0 launches it in the same update, 1 in the next, 14 in the
    // fourteenth after it.
    Ptr<u8> counter;
    s32 width, height;
    u8 capacity, columns;
    Ptr<Sprite2D> round;
    s32 casing_delay;
    Ptr<Sprite2D> casing;
};

// The offset is deduced from the field's type; the field itself is not read.
template <u32 Offset> Ptr<u8> byte_of(const Character& character, const Field<Offset, u8>&) {
    return pointer_to(character).as<u8>() + s32(Offset);
}
Ptr<u8> carried(StageProgress::Item item) { return Ptr<u8>(stage_progress->items) + s32(item); }

std::optional<Magazine> magazine_of(s32 weapon, const Character& player) {
    switch (weapon) {
    case Weapon::hand_gun: {
        const Ptr<u8> counter = byte_of(player, player.hand_gun_rounds);
        // With the large magazine there are 14 rounds in two columns instead of 8 in one.
        if (*carried(StageProgress::large_magazine) != 0)
            return Magazine{counter, 22, 47, 14, 2, hand_gun_round, 1, hand_gun_casing};
        return Magazine{counter, 20, 50, 8, 1, hand_gun_round, 1, hand_gun_casing};
    }
    case Weapon::repeater:
        return Magazine{byte_of(player, player.repeater_rounds), 20, 64, 30, 2, repeater_round, 0, thin_casing};
    case Weapon::scatter_gun:
        return Magazine{
            byte_of(player, player.scatter_gun_rounds), 22, 58, 8, 1, scatter_gun_round, 14, scatter_gun_round};
    case Weapon::launcher:
        return Magazine{carried(StageProgress::shots_of_weapon_3), 30, 30, 4, 1, launcher_picture, 0, null};
    case Weapon::quiet_gun:
        return Magazine{carried(StageProgress::shots_of_weapon_20), 18, 30, 7, 1, quiet_gun_round, 1, thin_casing};
    // Other weapons have no box; show_weapon then returns false.
    default: return std::nullopt;
    }
}

// --- what happens to it ----------------------------------------------------------------------------------------------

void launch_rocket(const AmmoGauge& gauge, s32 player, u8 left) {
    const GaugeCasing& rocket = *hud_casing_find_free(player);
    rocket.weapon = Weapon::launcher;
    rocket.sprite = leaving_rocket + 0;
    rocket.frames = 40;
    rocket.speed_x = rocket.speed_y = rocket.fall = 0;
    gauge.rounds = left;
    // The number left picks the place of the rocket that just went, matching draw_launcher. Bit 0
    // gives the column and bit 1 the row: with 3 left it is the upper left, at x - 7 and y - 9;
    // with 0 left the lower right, at x + 6 and y + 4.
    rocket.x = gauge.x + (left & 1 ? -7 : 6);
    rocket.y = gauge.y + 4 - (left & 2 ? 13 : 0);
}

void show_shot(const AmmoGauge& gauge, s32 player, const Character& character) {
    if (gauge.weapon == Weapon::launcher) return launch_rocket(gauge, player, *gauge.counter);
    // The gauge still holds the number from before the shot, which is at least 1, so
    // hud_casing_take does find a round to put there.
    if (!gauge.chamber) hud_casing_take(player);
    gauge.state = AmmoGauge::fires;
    const std::optional<Magazine> magazine = magazine_of(gauge.weapon, character);
    if (!magazine || !gauge.chamber) return;
    gauge.casing_delay = magazine->casing_delay;
    // From here on the slot shows the spent casing in place of the round.
    gauge.chamber->sprite = magazine->casing;
    gauge.chamber->x = gauge.x + gauge.columns;
}

/// Where the box stands: at the lower left of the player's view.
void place(const AmmoGauge& gauge, s32 player) {
    constexpr s32 view_height = 109, lower_edge = 112;
    const s32 count = player_count;
    // Player 3 of four gets x = 27 + 148 - 4 = 171 and a foot of 109 + 112 = 221. Of two players,
    // the upper one has its foot at 112 and the lower one at 221.
    gauge.x = 27 + (count > 2 ? 148 * (player % 2) - 4 : 0);
    const s32 foot = count < 2 ? 221 : view_height * (count == 2 ? player : player / 2) + lower_edge;
    gauge.y = foot - sized(gauge.height);
}

/// False when the weapon has no rounds to show.
bool show_weapon(const AmmoGauge& gauge, s32 player, const Character& character) {
    // A casing that still waits for its delay leaves now, because the chamber is given up below.
    if (gauge.casing_delay != 0 && gauge.weapon != Weapon::launcher) {
        hud_casing_launch(pointer_to(gauge));
        gauge.casing_delay = 0;
    }
    gauge.weapon = character.weapon;
    const std::optional<Magazine> magazine = magazine_of(gauge.weapon, character);
    if (!magazine) return false;
    gauge.counter = magazine->counter;
    gauge.width = magazine->width;
    gauge.height = magazine->height;
    gauge.capacity = magazine->capacity;
    gauge.columns = magazine->columns;
    gauge.round = magazine->round;
    place(gauge, player);
    gauge.state = AmmoGauge::ready;
    gauge.chamber = null;
    // Number, place and sprite must be set before hud_casing_take, which uses all three and does
    // nothing further when the number is 0.
    gauge.rounds = *gauge.counter;
    hud_casing_take(player);
    return true;
}

/// Shells are pushed in one by one; all others come with a new magazine.
void reload_shells(const AmmoGauge& gauge, s32 player) {
    switch (gauge.state) {
    // A reload that begins during a shot doesn't wait for the rest of the delay. The state
    // moves_up is left alone below, so that move_rounds can finish it first.
    case AmmoGauge::fires:
        gauge.casing_delay = 0;
        hud_casing_launch(pointer_to(gauge));
        gauge.state = AmmoGauge::moves_up;
        break;
    case AmmoGauge::fills:
        if (*gauge.counter != gauge.capacity) break;
        hud_casing_take(player);
        gauge.state = AmmoGauge::ready;
        break;
    case AmmoGauge::ready:
    case AmmoGauge::moves_up_empty: gauge.state = AmmoGauge::fills; break;
    default: break;
    }
}
void change_magazine(const AmmoGauge& gauge, s32 player) {
    // One round may still be in the chamber, so only a count above one is taken for a new
    // magazine. With 0 or 1 the old magazine drops; when the counter then jumps to 8, the new one
    // slides in.
    const bool has_new_rounds = *gauge.counter > 1;
    if (gauge.state == AmmoGauge::fills) return;
    if (gauge.state == AmmoGauge::drops_magazine) {
        if (has_new_rounds) gauge.state = AmmoGauge::fills;
        return;
    }
    if (gauge.state == AmmoGauge::moves_up) {
        hud_casing_take(player);
        gauge.state = AmmoGauge::ready;
    }
    if (!has_new_rounds) gauge.state = AmmoGauge::drops_magazine;
}

void follow_reloading(const AmmoGauge& gauge, s32 player, const Character& character) {
    if (!character.intents.has(Character::reloads)) {
        // The reload was broken off while the magazine was dropping, so the rounds go back to
        // their place.
        if (gauge.state == AmmoGauge::drops_magazine) {
            gauge.state = AmmoGauge::ready;
            gauge.offset = 0;
        }
    } else if (gauge.weapon == Weapon::scatter_gun) {
        reload_shells(gauge, player);
    } else {
        change_magazine(gauge, player);
    }
    // While the magazine drops, the old number stays, so that the old rounds are seen sliding out.
    // In the other states it follows the counter, which lets the next shot show as a difference of
    // one.
    if (gauge.state != AmmoGauge::drops_magazine) gauge.rounds = *gauge.counter;
}

void move_rounds(const AmmoGauge& gauge, s32 player) {
    const Sprite2D& round = *gauge.round;
    switch (gauge.state) {
    case AmmoGauge::ready:
        // The chambered round sits a quarter of its width further on, in small views an eighth.
        // The eighth stays below the limit and is simply set again on each update.
        if (gauge.chamber && gauge.weapon != Weapon::scatter_gun) {
            const s32 start = gauge.x + gauge.columns, in_chamber = gauge.chamber->x;
            if (in_chamber < start + round.width / 4) gauge.chamber->x = start + round.width / (is_small() ? 8 : 4);
        }
        gauge.offset = 0;
        break;
    case AmmoGauge::moves_up:
    case AmmoGauge::moves_up_empty:
        // Rises by half a round per update until it has passed one step of the column. For a round
        // 8 high in one column the offsets are -4, -8 and -12, and the last one ends it. With two
        // columns the step is half as high.
        gauge.offset -= round.height / 2;
        if (gauge.offset >= -(round.height / std::max<s32>(gauge.columns, 1))) break;
        hud_casing_take(player);
        gauge.state = AmmoGauge::ready;
        break;
    case AmmoGauge::drops_magazine:
        // A box 50 high gives 20, 40 and 60, where it stops. Filling then comes back from 60 in
        // tens, and ends on the update that would fall below 0.
        if (gauge.offset < gauge.height) gauge.offset += 20;
        break;
    case AmmoGauge::fills:
        gauge.offset -= 10;
        if (gauge.offset >= 0) break;
        gauge.offset = 0;
        // Without a round in the chamber, the first new one still has to move up into it.
        gauge.state = gauge.chamber ? AmmoGauge::ready : AmmoGauge::moves_up_empty;
        break;
    default: gauge.offset = 0;
    }
}

Ptr<GaugeCasing> casings_of(s32 player) { return gauge_casings + player * casings_of_player; }

void move_casings(s32 player) {
    for (s32 i = 0; i < casings_of_player; ++i) {
        const GaugeCasing& casing = casings_of(player)[i];
        // A count of 0 marks a free slot. The step to 0 frees it without moving it, which is also
        // how a chambered round, given one frame by hud_draw_ammo, stays in place.
        if (casing.frames == 0 || --casing.frames == 0) continue;
        casing.x += casing.speed_x;
        casing.y += casing.speed_y;
        casing.speed_y += casing.fall;
    }
}

// --- drawing ---------------------------------------------------------------------------------------------------------

/// Draws one sprite several times in a row, with its colour and palette loaded once.
class Stamp {
public:
    // The scale is set in the sprite itself, which others may share, so each stamp sets it anew.
    // The flag holds only for the stamp's lifetime; a copy would clear it too early, hence the
    // deleted constructor.
    explicit Stamp(Ptr<Sprite2D> s) : sprite(s) {
        const float scale = is_small() ? 0.5f : 1.0f;
        sprite_set_scale(sprite, scale, scale);
        sprite_load_state(list, sprite);
        sprite->flags |= Sprite2D::colour_loaded;
    }
    Stamp(const Stamp&) = delete;
    ~Stamp() { sprite->flags.clear(Sprite2D::colour_loaded); }
    void draw(s32 x, s32 y) const { sprite_draw_at(list, sprite, x, y); }

private:
    Ptr<Sprite2D> sprite;
};

void draw_launcher(const AmmoGauge& gauge) {
    Stamp(gauge.round).draw(gauge.x + 1, gauge.y + 1);
    // The picture has room for four rockets: 4 shows four, 5 shows one, 8 shows four again.
    const s32 left = gauge.rounds, rockets = left < 5 ? left : (left - 1) % 4 + 1;
    const Stamp rocket(rocket_sign);
    for (s32 i = 0; i < rockets; ++i) { // from the lower right corner on
        const s32 corner = 3 - i, column = corner % 2, row = corner / 2;
        rocket.draw(gauge.x + 1 + sized(13 * column + 4), gauge.y + 1 + sized(13 * row + 4));
    }
}

void draw_rounds(const AmmoGauge& gauge) {
    const s32 columns = gauge.columns, height = sized(gauge.round->height), box_height = sized(gauge.height);
    if (columns == 0) return;
    // The chambered round is drawn as a casing and so left out here. While firing, the counter has
    // already dropped and the slot holds a spent casing, so nothing is subtracted: 8 - 1 before
    // the shot and 7 after it give the same rows.
    const s32 left = gauge.rounds - (gauge.chamber && gauge.state != AmmoGauge::fires ? 1 : 0);
    const s32 empty = gauge.capacity - left, rows = (left + columns - 1) / columns;
    // Columns are staggered by half a round. With 13 of 14 left in two columns there are 7 rows:
    // the first column skips row 0 and draws 6, the second draws 7.
    s32 top = sized(gauge.offset) - empty % columns * (height / 2);
    // The chambered shell lies inside the box, in its first row, so the others begin one row
    // lower.
    if (gauge.weapon == Weapon::scatter_gun) top += height;

    const Stamp round(gauge.round);
    for (s32 column = 0; column < columns; ++column) {
        const s32 place = columns - column;
        for (s32 row = place % columns < left % columns ? 1 : 0; row < rows; ++row) {
            const s32 y = row * height + top;
            // Rounds that have slid below the box are left out, which is what makes a dropping
            // magazine vanish.
            if (y < box_height) round.draw(gauge.x + 2 * place - 1, gauge.y + 1 + y);
        }
        top += height / 2;
    }
}

void draw_faded(Ptr<Sprite2D> sprite, const GaugeCasing& casing, s32 fifths) {
    // The sprite is shared, so its own alpha is put back after drawing. An alpha of 255 at three
    // fifths is 153.
    const u8 alpha = sprite->alpha;
    sprite->alpha = u8(alpha * fifths / 5);
    sprite_draw_at(list, sprite, casing.x, casing.y);
    sprite->alpha = alpha;
}
/// Each of its pictures passes into the next one.
void draw_leaving_rocket(const GaugeCasing& rocket) {
    constexpr s32 pictures = leaving_rocket.count, frames_of_picture = 5;
    // Each picture lasts five frames. With 38 left it is the eighth from the end, at three fifths,
    // and the next one is laid over it at two fifths. The last picture has no successor and just
    // fades out.
    const s32 picture = pictures - (rocket.frames + frames_of_picture - 1) / frames_of_picture;
    const s32 fifths = rocket.frames % frames_of_picture;
    if (picture < 0) return;
    rocket.sprite = leaving_rocket + picture;
    draw_faded(rocket.sprite, rocket, fifths == 0 ? frames_of_picture : fifths);
    if (fifths != 0 && picture + 1 < pictures)
        draw_faded(leaving_rocket + (picture + 1), rocket, frames_of_picture - fifths);
}

} // namespace

// --- the gauge -------------------------------------------------------------------------------------------------------

void ammo_gauge_reset(u32 player) {
    const AmmoGauge& gauge = ammo_gauges[player];
    gauge.weapon = no_weapon;
    gauge.offset = 0;
    // Without a counter, hud_update_ammo can't mistake an old number for a shot before a weapon is
    // shown again.
    gauge.counter = null;
    gauge.chamber = null;
    for (s32 i = 0; i < casings_of_player; ++i) casings_of(s32(player))[i].frames = 0;
}

Ptr<GaugeCasing> hud_casing_find_free(s32 player) {
    const Ptr<GaugeCasing> first = casings_of(player);
    for (Ptr<GaugeCasing> casing = first; casing < first + casings_of_player; ++casing)
        if (casing->frames == 0 && casing != ammo_gauges[u32(player)].chamber.value()) return casing;
    // When all are busy the first slot is reused, even in flight. Callers rely on getting a slot
    // and don't check for null.
    return first;
}

void hud_casing_take(s32 player) {
    const AmmoGauge& gauge = ammo_gauges[u32(player)];
    // The offset is cleared even when no round is left, since move_rounds relies on that to end
    // its movement.
    gauge.offset = 0;
    if (gauge.rounds == 0) return;
    const Ptr<GaugeCasing> casing = hud_casing_find_free(player);
    casing->weapon = gauge.weapon;
    casing->sprite = gauge.round;
    gauge.chamber = casing;
    if (gauge.weapon == Weapon::scatter_gun) {
        casing->x = gauge.x + 1;
        casing->y = gauge.y + 1;
    } else {
        // Just above the box, and in the middle of the columns: two of them stand at x + 1 and x +
        // 3, the chamber at x + 2.
        casing->x = gauge.x + gauge.columns;
        casing->y = gauge.y - sized(gauge.round->height) + 1;
    }
}

void hud_casing_launch(Ptr<AmmoGauge> gauge) {
    if (!gauge->chamber) return;
    const GaugeCasing& casing = *gauge->chamber;
    const auto speed = [](s32 pixels) { return is_small() ? (pixels + 1) / 2 : pixels; };
    // In a full view the casing moves up by 5, 3 and 1 and then down by 1, going 5 to the left
    // each time; the fifth update frees it. In small views -5 becomes -2, and 2 becomes 1.
    casing.speed_x = speed(-5);
    casing.speed_y = speed(-5);
    casing.fall = speed(2);
    casing.frames = 5;
    // Once detached, the casing flies on its own, and drawing no longer resets its frames.
    gauge->chamber = null;
}

void hud_update_ammo(s32 player) {
    const Ptr<Character> record = player_records[u32(player)];
    if (game_mode_bits.has(dialog_is_updated) || !record || record->flags.has(Character::has_own_animations) ||
        record->weapon == Weapon::none)
        return;
    const Character& character = *record;
    const AmmoGauge& gauge = ammo_gauges[u32(player)];

    // This must come before the number is brought up to date further down, or the difference would
    // be gone. During a reload a falling counter is no shot.
    if (gauge.counter && *gauge.counter + 1 == gauge.rounds && !character.intents.has(Character::reloads))
        show_shot(gauge, player, character);
    // Checked before the delay is lowered below, so a delay of 1 launches the casing on the next
    // update.
    if (gauge.casing_delay == 0 && gauge.state == AmmoGauge::fires) {
        hud_casing_launch(pointer_to(gauge));
        gauge.state = AmmoGauge::moves_up;
    }
    if (character.weapon != gauge.weapon) {
        if (!show_weapon(gauge, player, character)) return;
    } else if (gauge.weapon == Weapon::launcher) {
        gauge.rounds = *gauge.counter;
    }
    if (gauge.weapon == Weapon::quiet_gun &&
        *gauge.counter > gauge.rounds) { // it is loaded as soon as there is a round
        // The number goes first, as hud_casing_take would do nothing for an empty gauge.
        gauge.rounds = *gauge.counter;
        hud_casing_take(player);
    }
    if (gauge.weapon <= Weapon::scatter_gun || gauge.weapon == Weapon::quiet_gun) {
        follow_reloading(gauge, player, character);
        if (gauge.casing_delay != 0) --gauge.casing_delay;
        move_rounds(gauge, player);
    }
    move_casings(player);
}

void hud_draw_ammo(s32 player) {
    const AmmoGauge& gauge = ammo_gauges[u32(player)];
    if (gauge.weapon <= last_weapon && gauge.round) {
        rect_set_color(60, 60, 60, 90);
        rect_draw_wh(list, gauge.x, gauge.y, sized(gauge.width), s16(sized(gauge.height)));
        if (gauge.weapon == Weapon::launcher) {
            draw_launcher(gauge);
        } else {
            draw_rounds(gauge);
            if (gauge.chamber) gauge.chamber->frames = 1; // so that it is drawn below
        }
    }
    // The casings come last and lie over the box. They are drawn without a box, too, so that those
    // in flight can finish.
    for (s32 i = 0; i < casings_of_player; ++i) {
        const GaugeCasing& casing = casings_of(player)[i];
        if (casing.frames == 0) continue;
        if (casing.weapon == Weapon::launcher) draw_leaving_rocket(casing);
        else Stamp(casing.sprite).draw(casing.x, casing.y);
    }
}

extern const std::span<const RoutineEntry> ammunition_routines{
    routines<hud_update_ammo, hud_draw_ammo, hud_casing_take, hud_casing_find_free, hud_casing_launch>};

} // namespace game

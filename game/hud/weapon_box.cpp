/*
 * Draws the first player's weapon with what is left for it, and the lamp of the detector.
 * hud_draw_weapon chooses sign and count by the weapon's code. hud_draw_alert searches the props
 * in the player's area while he has the detector, and the result drives both the lamp's pictures
 * and sound_alarm. Since alarm_countdown moves by one with each call that finds something,
 * hud_draw_alert also keeps time and isn't mere drawing.
 */
#include "game/hud/weapon_box.hpp"

#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/menus/pause_pages.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/two_d/rectangles.hpp"
#include "game/two_d/text.hpp"
#include "game/world/character.hpp"
#include "game/world/placements.hpp"
#include "game/world/things.hpp"
#include "game/world/weapons.hpp"

namespace game {
namespace {

constexpr auto& list = main_gfx_pointer;

// --- rounds that are left, in small green digits ---------------------------------------------------------------------

constexpr Ptr<u8> first_image(0x8020E3E0), second_image(0x8020E428), times_image(0x8020E470);

void draw_count(s32 x, Ptr<u8> image, Ptr<char> format, s32 count = 0) {
    text_set_color(0, 255, 0, 255);
    text_draw_immediate(list, x, 214, 12, 5, image, 0, TextRecord::tiny_digits, format, PackedArguments<9>(count));
}
void draw_magazines(s32 count) { // "30 X 4"
    draw_count(52, first_image, magazine_size_text);
    // draw_count sets green, so the sign between the two numbers needs its white set here; the
    // next count sets green again by itself.
    text_set_color(255, 255, 255, 255);
    text_draw_immediate(list, 63, 212, 8, 8, times_image, 0, TextRecord::small, times_text, PackedArguments<9>());
    draw_count(70, second_image, rounds_left_text, count);
}

// --- the detector ----------------------------------------------------------------------------------------------------

constexpr GlobalArray<0x801B2780, Prop, 84> props;

bool is_found(const Prop& prop, s16 area) {
    constexpr u8 hidden_thing = 10, was_taken = 4;
    // The order matters at the end: memory is compared with the number of entries before it serves
    // as an index into them. A prop marked as taken there no longer counts.
    return prop.role == prop_thing && prop.behaviour.has(PropPlacement::is_damaged) && prop.kind == hidden_thing &&
           prop.flags.has(PropPlacement::hears_messages) && prop.area == area &&
           prop.memory < stage_progress->props.count && !(stage_progress->props[prop.memory] & was_taken);
}
bool finds_something(s16 area) {
    for (u32 i = 0; i < props.count; ++i)
        if (is_found(props[i], area)) return true;
    return false;
}

/// It sounds twice, and then not again before there was nothing for a moment.
void sound_alarm() {
    constexpr u16 alarm = 96;
    if (alarm_countdown == 0) return;
    // The countdown sounds at 15 and again at 1, which is 14 calls later. It then rests at 0 until
    // hud_draw_alert finds nothing and sets it back to 15.
    if (alarm_countdown == alarm_frames || alarm_countdown == 1)
        sound_play(4, alarm, 100, 64, sound_get_acoustics_reverb());
    --alarm_countdown;
}

} // namespace

void hud_draw_weapon() {
    if (!player_records[0]) return;
    const u8 weapon = player_records[0]->weapon;
    // Of the codes above scatter_gun only quiet_gun has a box. It shows its sign alone, unless
    // arsenal_mode adds the one for unlimited rounds.
    if (weapon > Weapon::scatter_gun && weapon != Weapon::quiet_gun) return;
    rect_set_color(60, 60, 60, 90);
    rect_draw(list, 52, 199, 81, 199, 22);
    sprite_draw_at(list, weapon_signs[u32(equip_code_to_entry(weapon))], 53, 199);

    const StageProgress& progress = *stage_progress;
    if (player_mode_bits.has(arsenal_mode)) sprite_draw_at(list, unlimited_rounds_sign, 66, 214);
    else if (weapon == Weapon::hand_gun) sprite_draw_at(list, unlimited_rounds_sign, 68, 213);
    else if (weapon == Weapon::repeater) draw_magazines(progress.items[StageProgress::shots_of_weapon_1]);
    else if (weapon == Weapon::scatter_gun)
        draw_count(66, first_image, rounds_left_text, progress.items[StageProgress::shots_of_weapon_2]);
}

void hud_draw_alert() {
    if (!player_records[0] || stage_progress->items[StageProgress::detector] == 0) return;
    const bool alarmed = finds_something(player_records[0]->area);
    if (alarmed) sound_alarm();
    else alarm_countdown = alarm_frames;

    sprite_draw_at(list, lamp_frame, 276, 28);
    // The lamp changes twice as fast in an alarm. With frame_counter at 23 the phase is 23 / 5 % 3
    // = 1, so an alarm shows picture 4; row is also where the three parts of its colour begin.
    const u32 phase = frame_counter / (alarmed ? 5 : 10) % 3, row = alarmed ? 3 : 0;
    const Ptr<Sprite2D> lamp = lamp_pictures[row + phase];
    sprite_set_rgba(lamp, weapon_lamp_colours[row], weapon_lamp_colours[row + 1], weapon_lamp_colours[row + 2], 255);
    sprite_draw_at(list, lamp, 279, 31);
}

extern const std::span<const RoutineEntry> weapon_box_routines{routines<hud_draw_weapon, hud_draw_alert>};

} // namespace game

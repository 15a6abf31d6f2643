/// Pictures that scripts show over, between or behind the action: backdrops that scroll, a title card with one of two
/// answers, a roll of three pictures, single ones. There is one at a time.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/two_d/sprites.hpp"

namespace game {

struct EventScreen {
    /// Each shows something, but for those that say otherwise.
    enum Number : s32 {
        none = -1,
        ground = 0, // scrolls past below
        sky = 1,    // two layers, the near one in front of the far one
        sky_fast = 2,
        ends = 3, // what is shown; all texts as well
        flame_starts = 4,
        flame_stops = 5,
        uncovers = 6,
        turns_black = 7,
        uncovers_too = 8,
        turns_white = 9,
        sky_begins = 10, // loads what 1, 2, 11 and 32 show
        far_sky = 11,
        veiled_picture = 28,
        veiled_picture_goes = 29,
        card_with_first_answer = 30,
        card_goes = 31,
        sky_rising = 32,
        card_with_second_answer = 33,
        roll_begins = 34, // with a window for lines of text, see game/events/text_pages.hpp
        first_rolls = 35,
        all_roll = 36,
        roll_stands = 37,
        hums = 38, // a sound
        picture = 39,
        picture_goes = 40,
    };
};
inline constexpr Global<0x801102A0, s32> screen2d_state;
inline constexpr Global<0x801102A4, s32> screen2d_counter;
inline constexpr Global<0x801102A8, s32> screen2d_flag; // the answer on the card; of the roll how far all have come

void screen2d_run(s32 event);
GUEST_ROUTINE(0x800C2EF4, screen2d_run);

/// Makes the object that shows them. False when there is no room for it.
bool spawn_screen2d_object();
GUEST_ROUTINE(0x800C3C28, spawn_screen2d_object);
void screen2d_update(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800C33D0, screen2d_update);
void screen2d_draw(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800C35E0, screen2d_draw);

void sprite_draw_centered(Ptr<Sprite2D> sprite);
GUEST_ROUTINE(0x800C2EA0, sprite_draw_centered);

// Their sprites, and where their pictures are loaded to.
inline constexpr Global<0x80110110, Sprite2D> far_layer;
inline constexpr Global<0x80110138, Sprite2D> first_ground;
inline constexpr Global<0x80110160, Sprite2D> near_layer;
inline constexpr Global<0x80110188, Sprite2D> second_ground;
inline constexpr Global<0x801101B0, Sprite2D> card_title;
inline constexpr Global<0x801101D8, Sprite2D> card_subtitle;
inline constexpr Global<0x80110200, Sprite2D> first_answer;
inline constexpr Global<0x80110228, Sprite2D> second_answer;
inline constexpr Global<0x80110250, Sprite2D> single_picture;
inline constexpr Global<0x80110278, Sprite2D> veiled_picture;
inline constexpr Ptr<u8> backdrop_pictures(0x8027CA00), card_pictures(0x80207800), roll_pictures(0x802D8400);

} // namespace game

/// The fade over the whole screen. screen_fade_start begins one, the overlay object steps and draws it once a frame.
#pragma once

#include "game/two_d/sprites.hpp"

namespace game {

enum FadeMode : u8 {
    fade_to_picture = 0,
    fade_to_colour = 1,
    cover_at_once = 2,
    uncover_at_once = 3,
};
void screen_fade_start(u8 mode);
GUEST_ROUTINE(0x8007A1C0, screen_fade_start);
void screen_fade_start_black();
GUEST_ROUTINE(0x8007A194, screen_fade_start_black);

void screen_fade_set_color(u8 red, u8 green, u8 blue);
GUEST_ROUTINE(0x8007A0D8, screen_fade_set_color);

/// Has waiting events go on when the fade is over. Always true.
bool screen_fade_notify();
GUEST_ROUTINE(0x8007A0C8, screen_fade_notify);

/// False when the picture is clear, and when it is covered, though not the first time that this is asked.
bool screen_fade_active();
GUEST_ROUTINE(0x8007A114, screen_fade_active);

/// Once a frame. True when the fade has come to its end.
bool screen_fade_update();
GUEST_ROUTINE(0x8007A280, screen_fade_update);
void screen_fade_draw();
GUEST_ROUTINE(0x8007A238, screen_fade_draw);

union ScreenFade {
    u8 bytes[8];
    Field<0, u8> level; // 0 leaves the picture alone, 255 covers it
    Field<1, u8> direction;
    Field<2, u8> step;
    Field<3, u8> notify;  // events wait for its end
    Field<4, u32> frames; // since the game began
};
static_assert(fits(&ScreenFade::level, &ScreenFade::direction, &ScreenFade::step, &ScreenFade::notify,
                   &ScreenFade::frames));
inline constexpr Global<0x8010AF14, ScreenFade> screen_fade;
inline constexpr Global<0x8010AF2C, Sprite2D> fade_sprite; // covers the screen

} // namespace game

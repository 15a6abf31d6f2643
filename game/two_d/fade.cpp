/*
 * Moves a level between clear and covered by one step per update and draws a sprite with that
 * level as its alpha. screen_fade_start sets the direction and drops any pending request, so
 * screen_fade_notify has to come after it. When the end is reached, screen_fade_update calls
 * finish, which reports to the waiting events.
 */
#include "game/two_d/fade.hpp"

#include "game/graphics/frame.hpp"
#include "game/upward_calls.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr Global<0x801C1638, u8> last_level_seen;
enum : u8 { covered = 255 };

bool is_covered() { return screen_fade->direction == fade_to_colour && screen_fade->level == covered; }

constexpr u8 any_character = 255;

bool finish() {
    // Updates keep coming here after the fade has ended; clearing the request makes the report
    // happen once.
    if (screen_fade->notify == 0) return true;
    event_wait_complete(EventWait::fade_over, 0);
    screen_fade->notify = 0;
    if (is_covered()) {
        // Drawing stays paused under the full cover until screen_fade_start resumes it.
        drawing_pause();
        event_character_halt(any_character);
        event_wait_complete(EventWait::character_moved, any_character);
    }
    return true;
}

} // namespace

void screen_fade_start(u8 mode) {
    drawing_resume();
    screen_fade->direction = mode;
    screen_fade->notify = 0;
    // The immediate modes are replaced by a plain direction, with the level already at its end.
    if (mode == cover_at_once) {
        screen_fade->level = covered;
        screen_fade->direction = fade_to_colour;
    } else if (mode == uncover_at_once) {
        screen_fade->level = 0;
        screen_fade->direction = fade_to_picture;
    }
}
void screen_fade_start_black() {
    screen_fade_set_color(0, 0, 0);
    screen_fade_start(fade_to_colour);
}

void screen_fade_set_color(u8 red, u8 green, u8 blue) { sprite_set_rgba(fade_sprite, red, green, blue, 255); }

bool screen_fade_notify() {
    screen_fade->notify = true;
    return true;
}

bool screen_fade_active() {
    const bool clear = screen_fade->direction == fade_to_picture && screen_fade->level == 0;
    // The first call that finds full cover still returns true and the next one false, so each call
    // affects the following answer.
    const bool active = is_covered() ? last_level_seen != covered : !clear;
    last_level_seen = screen_fade->level;
    return active;
}

bool screen_fade_update() {
    ++screen_fade->frames;
    const s32 level = screen_fade->level, step = screen_fade->step;
    if (screen_fade->direction == fade_to_picture) {
        // Computed in s32 and then limited, so the level can't wrap: 10 less a step of 16 gives 0.
        screen_fade->level = u8(std::max(level - step, 0));
        // Uncovering finishes in the same update that reaches 0; covering finishes one update
        // after reaching 255.
        return level <= step && finish();
    }
    if (screen_fade->direction == fade_to_colour && level != covered) {
        screen_fade->level = u8(std::min<s32>(level + step, covered));
        return false;
    }
    return finish();
}

void screen_fade_draw() {
    if (screen_fade->level == 0) return;
    sprite_set_alpha(fade_sprite, screen_fade->level);
    const bool is_black = (fade_sprite->red | fade_sprite->green | fade_sprite->blue) == 0;
    // Black takes one draw; other colours are drawn once for each cleared area outside that mode.
    if (is_black || game_mode_bits.has(mode_screen)) return sprite_draw(main_gfx_pointer, fade_sprite);

    for (const auto& [left, top, right, bottom] : cleared_areas()) { // elsewhere a colour would stay
        // Scissor edges are in quarter pixels.
        append(main_gfx_pointer, {gfx::scissor(left * 4, top * 4, right * 4, bottom * 4)});
        sprite_draw(main_gfx_pointer, fade_sprite);
    }
}

extern const std::span<const RoutineEntry> screen_fade_routines{
    routines<screen_fade_start, screen_fade_start_black, screen_fade_set_color, screen_fade_notify, screen_fade_active,
             screen_fade_update, screen_fade_draw>};

} // namespace game

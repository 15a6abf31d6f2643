/*
 * Puts a menu or the countdown on an object of its own. For the countdown the object gets an
 * update, which counts frames and reads the first pad, and a draw, which shows the whole seconds
 * left. Both work on countdown_frames, set when the object is spawned. Running out and going on
 * with START end alike: the object is freed and the waiting script step is completed.
 */
#include "game/menus/countdown.hpp"

#include "game/front_end/front_end.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/objects/screen_record.hpp"
#include "game/system/archives.hpp"
#include "game/two_d/fade.hpp"
#include "game/upward_calls.hpp"

namespace game {

// 629 frames: divided by 30 that shows 20 at first, and 0 is shown for a while too before the end.
static constexpr s32 frames_of_second = 30, whole_countdown = 21 * frames_of_second - 1;

bool spawn_menu_host(s32 menu) {
    const Ptr<ObjectSlot> object = object_alloc(3, 4, 256);
    if (!object) return false;
    object->record.as<ScreenRecord>()->in_use = 4;
    object->role = keeper_role;
    object->update = null;
    object->draw = null;
    object->enable_bits |= mode_event | event_is_updated;
    if (menu != 0) {
        constexpr Ptr<MenuRecord> room(0x8029C600);
        menu_open(MenuId(menu), object, room, -1, -1, 0);
    } else {
        rom_archive_read_entry(countdown_art, two_d_art, 6);
        screen_fade_start(fade_to_picture);
        countdown_frames = whole_countdown;
        object->update = callback<countdown_screen_update>;
        object->draw = callback<countdown_screen_draw>;
    }
    object->drawable = true;
    return true;
}

static void end_countdown(Ptr<ObjectSlot> object) {
    object_free(object);
    event_wait_complete(EventWait::sequence_step, SequenceControl::counts_down);
}

void countdown_screen_update(Ptr<ObjectSlot> object) {
    const u16 pressed = menu_pad_input(0, 0);
    --countdown_frames;
    if (countdown_frames > 0) {
        if (pressed == pad_a || pressed == pad_b) { // on to the next second
            play_back_sound();
            // Goes to the last frame of the next lower second: 615 becomes 599, which shows 19.
            // During the last second, 20 becomes -1, and the check below ends the countdown in the
            // same call.
            countdown_frames = countdown_frames / frames_of_second * frames_of_second - 1;
        } else if (pressed == pad_start) {
            play_choice_sound();
            front_end_return_to_checkpoint();
            // Returning here keeps the check below from freeing the object a second time.
            return end_countdown(object);
        }
    }
    // At exactly 0 neither branch acts, so the end comes one frame later, at -1.
    if (countdown_frames < 0) end_countdown(object);
}

void countdown_screen_draw(Ptr<ObjectSlot>) {
    constexpr auto& list = main_gfx_pointer;
    gfx_begin_2d(list);
    sprite_draw_at(list, countdown_picture, (s32(screen_width) - countdown_picture->width) / 2, 96);
    text_set_color(255, 255, 255, 255);
    text_draw_immediate(list, 144, 124, 32, 24, Ptr<u8>(0x80207D98), 0, TextRecord::large_digits, countdown_text,
                        PackedArguments<9>(countdown_frames / frames_of_second));
    gfx_end_2d(list);
}

extern const std::span<const RoutineEntry> countdown_routines{
    routines<spawn_menu_host, countdown_screen_update, countdown_screen_draw>};

} // namespace game

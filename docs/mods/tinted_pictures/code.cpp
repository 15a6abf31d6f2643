/// Gives everything flat another colour.
#include "game/two_d/sprites.hpp"
#include "libtrelix/mod.hpp"

using namespace game;

// The program fills these when it loads the mod; mod.json names them.
trelix_function *trelix_get_config_u32, *trelix_log;
trelix_function* own_sprite_draw; // the game's

static u32 tinted; // how many pictures so far

/// Takes the place of sprite_draw.
static void draw_tinted(Ptr<Ptr<DisplayCommand>> list, Ptr<Sprite2D> sprite) {
    const Restore red(sprite->red); // put back at the end
    const Restore green(sprite->green);
    const Restore blue(sprite->blue);
    const u32 kept = trelix_call_with_text(memory, context, trelix_get_config_u32, "colour");
    if (kept != 0) sprite->red /= 3;
    if (kept != 1) sprite->green /= 3;
    if (kept != 2) sprite->blue /= 3;
    call<void>(own_sprite_draw, list, sprite);
    ++tinted;
}
TRELIX_FUNCTION(draw_tinted)

/// Runs before each frame of the title and the main menu.
static void each_title_frame() {
    static u32 frames;
    if (++frames % 100 != 0) return;
    const std::string text = std::to_string(tinted) + " pictures in " + std::to_string(frames) + " frames";
    trelix_call_with_text(memory, context, trelix_log, text.c_str());
}
TRELIX_FUNCTION(each_title_frame)

/* Gives everything flat another colour. */
#include "libtrelix/mod.h"

#include <stdio.h>

/* The program fills these when it loads the mod; mod.json names them. */
trelix_function *trelix_get_config_u32, *trelix_log;
trelix_function* sprite_draw; /* the game's own */

static unsigned tinted; /* how many pictures so far */

/* Takes the place of sprite_draw(list, sprite). The colour's four bytes lie at 0x20 in a sprite. */
void draw_tinted(uint8_t* memory, trelix_context* context) {
    const uint32_t sprite = trelix_argument(memory, context, 1), own_colour = trelix_load_u32(memory, sprite + 0x20);
    const uint32_t kept = trelix_call_with_text(memory, context, trelix_get_config_u32, "colour");
    uint32_t part;
    for (part = 0; part < 3; ++part)
        if (part != kept)
            trelix_store_u8(memory, sprite + 0x20 + part, trelix_load_u8(memory, sprite + 0x20 + part) / 3);
    sprite_draw(memory, context);
    trelix_store_u32(memory, sprite + 0x20, own_colour);
    ++tinted;
}

/* Runs before each frame of the title and the main menu. */
void each_title_frame(uint8_t* memory, trelix_context* context) {
    static unsigned frames;
    char text[60];
    if (++frames % 100 != 0) return;
    snprintf(text, sizeof text, "%u pictures in %u frames", tinted, frames);
    trelix_call_with_text(memory, context, trelix_log, text);
}

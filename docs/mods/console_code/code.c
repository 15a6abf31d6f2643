/* Lets pictures and texts sway. */
typedef unsigned u32;
typedef short s16;

/* The part of the game's sprites that we need: game/two_d/sprites.hpp has all of it. */
typedef struct {
    char others[0x14];
    s16 x, y;
} Sprite;

/* Offered by the program; see docs/mods/README.md. */
u32 trelix_get_config_u32(const char* option);
void trelix_log(const char* text);

static const s16 way[] = {0, 1, 2, 3, 3, 3, 2, 1, 0, -1, -2, -3, -3, -3, -2, -1};
static u32 frames;
static s16 shift;

/* Before each frame of the title and its menus. */
void each_frame(void) {
    if (frames++ == 0) trelix_log("The pictures begin to sway");
    shift = way[frames / 4 % 16];
    if (trelix_get_config_u32("wild")) shift *= 4;
}

/* Before and after the game draws a sprite: it finds the sprite elsewhere, and nobody else notices. */
void before_sprite(void* list, Sprite* sprite) { sprite->x += shift; }
void after_sprite(void* list, Sprite* sprite) { sprite->x -= shift; }

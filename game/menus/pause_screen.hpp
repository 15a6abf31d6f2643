/// The pause screen: pages over the stage, which stands still meanwhile. Its object also lends itself to the menu
/// screens, in play and at the title. `start_screen_transition`, which opens it, is declared in game/upward_calls.hpp.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/two_d/sprites.hpp"

namespace game {

bool spawn_main_screen_object();
GUEST_ROUTINE(0x800808E8, spawn_main_screen_object);
void main_screen_update(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x8007F818, main_screen_update);
void main_screen_draw(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x80080674, main_screen_draw);

/// For when all objects go, those of open pages, screens and menus among them.
void forget_screens();

enum class PausePage : u8 {
    opening = 0,
    top = 1,
    places = 2,
    weapons = 3,
    things = 4,
    figures = 5,
    closing = 7,
    closed = 8,
    of_way_out = 10, // shows nothing; who forces a way out comes to it
    menu_screens = 17,
};
inline constexpr Global<0x8010C268, PausePage> page_with_input;
inline constexpr Global<0x8010C269, PausePage> page_drawn; // `opening`: none

/// Why the screen opened, in `start_screen_transition`: the page that comes first, or a found item to tell about.
inline constexpr Global<0x8010C26A, u8> screen_opener;
inline constexpr GlobalArray<0x8010C4C4, u8, 14> pages_about_items;

inline constexpr Global<0x8010B3B0, Sprite2D> model_ground; // behind the models of the pages

// --- steps -----------------------------------------------------------------------------------------------------------

void main_screen_open_page(PausePage page);
GUEST_ROUTINE(0x8007F224, main_screen_open_page);
void main_screen_return_to_top(PausePage from);
GUEST_ROUTINE(0x8007F5D8, main_screen_return_to_top);
void main_screen_load_page_art(PausePage page);
GUEST_ROUTINE(0x8007F174, main_screen_load_page_art);

/// The second controller's A and B count up and down. Nobody in the game asks, mods can.
s32 main_screen_debug_counter();
GUEST_ROUTINE(0x8007D110, main_screen_debug_counter);
inline constexpr Global<0x8010C264, s32> debug_counter;

/// What models on screens need, in place of the models of all stages.
inline constexpr CartridgeOffset paused_models_place{0x1141C0};
inline constexpr u32 paused_models_size = 0x8C50;

} // namespace game

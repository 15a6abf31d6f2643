/*
 * Appends the unlocked game modes to the main menu and translates such an entry back into its
 * state. Both functions walk unlocked_entries in the same order and skip what is locked, so their
 * places agree as long as nothing is unlocked in between.
 */
#include "game/front_end/main_menu.hpp"

#include "game/events/game_flags.hpp"

namespace game {
namespace {

struct Unlocked {
    u8 (*is_unlocked)();
    FrontEndSprite sprite;
    FrontEndState state;
};
constexpr Unlocked unlocked_entries[]{
    {gauntlet_is_unlocked, gauntlet_sprite, FrontEndState::gauntlet},
    {arsenal_is_unlocked, arsenal_sprite, FrontEndState::arsenal_game},
    {one_hit_is_unlocked, one_hit_sprite, FrontEndState::one_hit_game},
};

} // namespace

// With only the gauntlet locked, arsenal and one-hit take places 4 and 5, and 5 is returned. With
// nothing unlocked it is 3.
s32 main_menu_build_list() {
    u32 count = first_unlocked_entry;
    for (const Unlocked& entry : unlocked_entries)
        if (entry.is_unlocked()) main_menu_entries[count++] = front_end_sprites + entry.sprite;
    return s32(count) - 1;
}

// Here wanted counts from 0 among the unlocked entries, so in that case 1 gives one_hit_game.
FrontEndState main_menu_extra_entry_id(s32 wanted) {
    s32 place = 0;
    for (const Unlocked& entry : unlocked_entries)
        if (entry.is_unlocked() && place++ == wanted) return entry.state;
    return FrontEndState(states_of_missing_entries[u32(wanted)].value());
}

extern const std::span<const RoutineEntry> main_menu_routines{routines<main_menu_build_list, main_menu_extra_entry_id>};

} // namespace game

/// The entries of the front end's menus.
#pragma once

#include "game/front_end/front_end.hpp"

namespace game {

/// The first four are always there; the unlocked ones follow.
inline constexpr GlobalArray<0x8010DCD0, Ptr<Sprite2D>, 7> main_menu_entries;
inline constexpr Global<0x8010DCEC, s32> last_main_menu_entry;
enum MainMenuEntry : s32 { new_game_entry, match_entry, options_entry, training_entry, first_unlocked_entry };

inline constexpr GlobalArray<0x8010DCF8, Ptr<Sprite2D>, 2> continue_menu_entries;
inline constexpr GlobalArray<0x8010DD00, Ptr<Sprite2D>, 3> match_menu_entries;

/// Lists the unlocked entries and returns the last entry's place.
s32 main_menu_build_list();
GUEST_ROUTINE(0x8008ED00, main_menu_build_list);

/// The front end's state that belongs to an unlocked entry.
FrontEndState main_menu_extra_entry_id(s32 entry);
GUEST_ROUTINE(0x8008ED9C, main_menu_extra_entry_id);
inline constexpr GlobalArray<0x80118C80, u32, 3> states_of_missing_entries;

} // namespace game

/// Map 16: the captain has the key to the last two doors, and the stage ends behind them.
#include "cartridge/scripts/story.hpp"

namespace cartridge {

extern const StoryText hall_story{__FILE__, __LINE__, R"(
name captains_class 1
name single_door 3
name double_door 4

page who_goes_there captain
  Who goes there? The hall is closed.
page locked wren
  Locked. The captain wears the key.
page key_found told
  The captain's key.

script way_down = 1
  when in_zone 1
  scene stage_ends

script chambers = 2
  when in_zone 2
  checkpoint 1

script captain_calls
  when minutes 0
  say 3s who_goes_there

script captain_falls
  when last_died captains_class
  carry gets_token                              # the key
  say 3s key_found

script tries_single_door again
  when door_tried single_door
  answer if_something_is_carried
  choose answer
  case 0
    say 3s locked
  end
script tries_double_door again
  when door_tried double_door
  answer if_something_is_carried
  choose answer
  case 0
    say 3s locked
  end
)"};

} // namespace cartridge

/// Map 17: dark vaults, and a well whose water rises when the sluice is opened.
#include "cartridge/scripts/story.hpp"

namespace cartridge {

// Flag 5 joins these scripts: while it is 0, zone 1 only answers that the way is barred, and once
// it is 1 the same zone leads through way_up to map 52, and zone 3 burns. sluice_opens sets it
// before `bring second_guard`, because bring waits for the enemies; set later, the way would still
// count as shut while he comes. A change to the flag's number has to be made in its name line
// alone, since the scripts use the name.
extern const StoryText cellar_story{__FILE__, __LINE__, R"(
name sluice 0x64
name sparks 0x23
name grille 0x30
name water_has_risen 5                           # a flag: the lever moves both
name second_guard 2

page too_dark told
  It is dark. Look for moonlight.
page moonlight told
  Moonlight! There are steps up.
page shut told
  Barred. Pull the lever
  under the lantern.
page somebody_comes told
  The way up is open.
  Somebody comes!
page water_rises told
  The well overflows.
  Keep out of its water!
page water_is_foul told
  The water burns you. Get out!

script way_up = 1
  when in_zone 1
  when flag water_has_risen 1
  fade to_black
  scene stage_ends
  go_to 52 0

script second_vault = 2
  when in_zone 2
  checkpoint 1
  say 3s moonlight

script foul_water = 3
  when in_zone 3
  when flag water_has_risen 1
  say 3s water_is_foul

script way_is_shut
  when in_zone 1
  when flag water_has_risen 0
  say 3s shut
script way_is_tried again
  when in_zone 1
  when flag water_has_risen 0
  when action_button
  say 3s shut

script darkness
  when minutes 0
  prop sparks on
  prop grille show
  say 3s too_dark

script sluice_opens
  when object_used
  prop sluice start
  prop grille hide
  picture rooms_are_lit
  flag water_has_risen 1
  bring second_guard
  say 3s somebody_comes
  say 3s water_rises
)"};

} // namespace cartridge

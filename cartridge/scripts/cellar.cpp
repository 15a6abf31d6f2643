/// Map 17: dark vaults, and a well whose water rises when the sluice is opened.
#include "cartridge/scripts/story.hpp"

namespace cartridge {

extern const StoryText cellar_story{__FILE__, __LINE__, R"(
name sluice 0x64
name sparks 0x23

page too_dark told
  Not a light down here but my own.
page water_rises told
  Somewhere water begins to run.

script way_up = 1
  when in_zone 1
  scene stage_ends
  go_to 52 0

script second_vault = 2
  when in_zone 2
  checkpoint 1

script darkness
  when minutes 0
  prop sparks on
  say 3s too_dark

script sluice_opens
  when object_used
  prop sluice start
  picture rooms_are_lit
  say 3s water_rises
)"};

} // namespace cartridge

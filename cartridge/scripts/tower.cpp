/// Map 52: three storeys up to the roof.
#include "cartridge/scripts/story.hpp"

namespace cartridge {

// The flag way_is_open ties the scripts together. Until it is 1, zone 1 only answers that the way
// is shut, once by itself and then when the action button is pressed; afterwards way_to_the_roof
// leads on to map 62. captain_falls sets it, and captain_fell_unheard makes up for a death that
// passed while another script ran, which is why it asks for no_enemies. Both hide the grille that
// tower_is_entered shows.
extern const StoryText tower_story{__FILE__, __LINE__, R"(
page up_there told
  The kestrel cries, up on the roof.
page shut told
  Barred. First beat the captain.
page open told
  The way to the roof is open.

name captains_class 2
name way_is_open 6                              # a flag
name grille 0x23
name goods_lift 0x20

script way_to_the_roof = 1
  when in_zone 1
  when flag way_is_open 1
  fade to_black
  scene stage_ends
  go_to 62 0

script first_gallery = 2
  when in_zone 2
  checkpoint 1

script captain_falls
  when last_died captains_class
  flag way_is_open 1
  prop grille hide
  say 3s open
script captain_fell_unheard                     # while something else was told
  when in_zone 1
  when flag way_is_open 0
  when no_enemies
  flag way_is_open 1
  prop grille hide
  say 3s open
script way_is_shut
  when in_zone 1
  when flag way_is_open 0
  say 2s shut
script way_is_tried again
  when in_zone 1
  when flag way_is_open 0
  when action_button
  say 2s shut

script tower_is_entered
  when minutes 0
  prop grille show
  prop goods_lift start                         # for good: it rests above and below by itself
  say 3.5s up_there
)"};

} // namespace cartridge

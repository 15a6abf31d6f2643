/// What all maps share: the player's death. And nothing, for maps without a story.
#include "cartridge/scripts/story.hpp"

namespace cartridge {

extern const StoryText common_story{__FILE__, __LINE__, R"(
page never_happened told                        # nor do the stage's results know of it
  Try again. This never happened.

script player_has_died again
  when player_died
  music begins 8                                # or the stage would choose its own again
  fade in                                       # she may fall while a way out darkens the picture
  scene player_acts
  open_view 1
  show_view 1
  player 0 0 as_before makes fall
  glide target 1 with_target wren 0 40 0 1.5s   # she is seen to lie there
  say 3s never_happened
  wait 3s
  fade to_black
  scene back_to_checkpoint
)"};

extern const StoryText plain_story{__FILE__, __LINE__, ""};

} // namespace cartridge

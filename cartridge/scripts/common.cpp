/// What all maps share: the player's death. And nothing, for maps without a story.
#include "cartridge/scripts/story.hpp"

namespace cartridge {

extern const StoryText common_story{__FILE__, __LINE__, R"(
script player_has_died again
  when player_died
  music begins 8                                # or the stage would choose its own again
  wait 2s
  fade to_black
  scene back_to_checkpoint
)"};

extern const StoryText plain_story{__FILE__, __LINE__, ""};

} // namespace cartridge

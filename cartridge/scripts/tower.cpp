/// Map 52: three storeys up to the roof.
#include "cartridge/scripts/story.hpp"

namespace cartridge {

extern const StoryText tower_story{__FILE__, __LINE__, R"(
page up_there told
  Wings, up there. Slow ones.

script way_to_the_roof = 1
  when in_zone 1
  scene stage_ends
  go_to 62 0

script first_gallery = 2
  when in_zone 2
  checkpoint 1
  say 3s up_there
)"};

} // namespace cartridge

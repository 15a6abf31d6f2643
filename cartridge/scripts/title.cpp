/// The scenes before the title. They end by themselves, or with START.
#include "cartridge/scripts/story.hpp"

namespace cartridge {

// A glide doesn't hold the script up, so a wait follows that covers it: the target's 3 seconds and
// the eye's 3.5 run together under wait 3.6s. The last orbit takes 2.5 seconds but is given 2, so
// the view still moves as the fade begins.
extern const StoryText title_story{__FILE__, __LINE__, R"(
name odo_there 1

script night_over_grelmark skippable
  when minutes 0
  scene begins                                  # play stops, and Wren acts
  music begins 0
  place wren wren 5000 0 4500 0 none here
  place odo_there odo 5130 0 4560 335 none here
  look 8  5000 330 4000  5000 1560 8900         # the moon over the keep
  picture bird_flies
  show_view 8
  fade in
  wait 5s
  picture bird_is_followed                      # down to the gate
  wait 6.8s                                     # until it has gone over their heads
  look 1  4860 330 5400  5040 190 4500
  show_view 1
  glide target 1 nobody 0 5060 120 4520 3s
  glide eye 1 nobody 0 4980 150 4800 3.5s
  wait 3.6s
  play odo_there reach                          # he points at the keep
  play wren look_about
  wait 2s
  glide orbit 1 nobody 0 60 -40 8 2.5s
  wait 2s
  fade to_black
  scene back_to_title
)"};

// The glide lasts as long as the wait after it, so the fade begins as the eye comes to rest. The
// view is set and shown before the picture fades in, or something else would be seen first.
extern const StoryText eyrie_story{__FILE__, __LINE__, R"(
script nest skippable
  when minutes 0
  scene begins
  music begins 0
  picture bird_smokes_no_more                   # its clouds would rush past the eye
  look 1  7500 700 4100  7500 260 2500
  show_view 1
  fade in
  glide eye 1 nobody 0 6900 420 3600 9s
  wait 9s
  fade to_black
  scene back_to_title
)"};

} // namespace cartridge

/// Map 81: Odo has a word for everything that the player does right, once for each.
#include "cartridge/scripts/story.hpp"

namespace cartridge {

// Two chains run side by side. One is of opponents: class 1 comes at the start, and the last death
// of each class brings the next, up to 5, after which nobody follows. The other is of hints, and
// only the pages' words make it one: aims, fires, reloads, changes_weapon, rolls, leans,
// fires_leaning. Each script waits for its own deed alone, so a player who reloads first hears
// on_reloads first. None is marked again, so no hint comes twice. The steps of this chain stay for
// 8 seconds, the remarks outside it for 3.
extern const StoryText training_story{__FILE__, __LINE__, R"(
# Most lead to the next exercise, and stay until one has read them. Of a single line: a second one would cover the
# weapon's picture.
page welcome told
  Odo: %BD finds a foe. Hold %BR to aim.
page on_aims told
  Good. Now press %BA to fire.
page on_fires told
  That's it. %BB reloads.
page on_reloads told
  Full again. %BU changes weapons.
page on_leans told
  Go to the wall's end. Aim, fire.
page on_fires_leaning told
  Done! To leave: pause, System.
page on_rolls told
  Good. Walk into a wall, press %BA.
page on_changes_weapon told
  To roll: hold %BZ, run, press %BA.
page on_locks_on told
  Now your aim follows him.
page on_strikes told
  So near, you strike him.
page on_heals told                              # or takes anything else
  Yours. Take whatever helps.
page on_throws_charge told
  Careful: charges bounce off walls.
page on_looks_left told
  That's left. Let go, then look right.
page on_looks_right told
  And that's right. Well looked.

script begins
  when minutes 0
  bring 1                                       # three watchmen
  say 8s welcome
script brings_the_second
  when last_died 1
  bring 2
script brings_the_third
  when last_died 2
  bring 3
script brings_the_fourth
  when last_died 3
  bring 4
script brings_the_fifth
  when last_died 4
  bring 5
script hears_aims
  when trained aims
  say 8s on_aims
script hears_fires
  when trained fires
  say 8s on_fires
script hears_reloads
  when trained reloads
  say 8s on_reloads
script hears_leans
  when trained leans
  say 8s on_leans
script hears_fires_leaning
  when trained fires_leaning
  say 8s on_fires_leaning
script hears_rolls
  when trained rolls
  say 8s on_rolls
script hears_changes_weapon
  when trained changes_weapon
  say 8s on_changes_weapon
script hears_locks_on
  when trained locks_on
  say 3s on_locks_on
script hears_strikes
  when trained strikes
  say 3s on_strikes
script hears_heals
  when trained heals
  say 3s on_heals
script hears_throws_charge
  when trained throws_charge
  say 3s on_throws_charge
script hears_looks_left
  when trained looks_left
  say 3s on_looks_left
script hears_looks_right
  when trained looks_right
  say 3s on_looks_right
)"};

} // namespace cartridge

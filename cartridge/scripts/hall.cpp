/// Map 16: the captain has the key to the last two doors. The stage ends behind two beams, which a switch turns off.
#include "cartridge/scripts/story.hpp"

namespace cartridge {

// Flags carry the state from script to script. captain_falls sets captain_is_down first, because
// no_enemies may hold after his death and both_are_there would bring him again while the flag is
// 0. The armour wakes by the first beam or by a hit; both scripts ask for armour_is_awake 0 and
// set it to 1, so the order is given once until somebody is brought anew and the flag is cleared.
// The order's options, 16392, don't fit into a byte, which is why that operand is a wide one. At
// the doors, only the answer 0 has a case and says that they are locked.
extern const StoryText hall_story{__FILE__, __LINE__, R"(
name captains_class 1
name armours_class 2
name single_door 3
name double_door 4
name captains_line 3                            # on the page about people
name armours_line 4
name beaten 2
name first_beam 0x21                            # it calls
name second_beam 0x22                           # it kills
name suit_of_armour 3
name armour_is_awake 6                          # flags
name captain_is_down 8
name armour_is_down 9
name knows_the_hall 11                          # the yard's
name wakes_and_charges 3                        # of what orders have
name charges 16392                              # and runs after her
name pursues 1

page the_captain told
  The captain. He hasn't seen you.
page locked told
  Locked. The captain has the key.
page key_found told
  His key opens all doors.
  Take his bag, too.
page beams_kill told
  Red beams kill. The switch
  is on the left.
page blue_calls told
  The armour is awake.
  It takes a lot of shots.
page how_to_man_the_gun told
  Face the gun from behind, press %BA.
page beams_go_out told
  Off! Now go down the trapdoor.

# They stand first: only one script answers, and whoever fell unheard would be called for ever.
script captain_falls = 7
  when last_died captains_class
  flag captain_is_down 1
  carry gets_token                              # the key
  say 3s key_found
  field captains_line beaten
script armour_falls = 8
  when last_died armours_class
  flag armour_is_down 1
  field armours_line beaten

# Whoever lives is there before one sees him, also after a defeat and when she comes back: maps forget who was brought.
script both_are_there = 9 again
  when flag captain_is_down 0
  when no_enemies
  flag knows_the_hall 1
  flag armour_is_awake 0
  bring captains_class
  bring armours_class
script armour_is_there = 10 again
  when flag captain_is_down 1
  when flag armour_is_down 0
  when no_enemies
  flag armour_is_awake 0
  bring armours_class

script way_down = 1
  when in_zone 1
  fade to_black
  scene stage_ends
  go_to 17 0

script chambers = 2
  when in_zone 2
  checkpoint 1
  say 3s beams_kill
script blue_beam_calls again
  when beam_touched first_beam
  when flag armour_is_awake 0
  when flag armour_is_down 0
  flag armour_is_awake 1
  order suit_of_armour wakes_and_charges charges pursues 0 0 0 0
  say 3s blue_calls
script gun = 4
  when in_zone 4
  say 3s how_to_man_the_gun

script captain_is_seen = 6                      # but not by who begins in the chambers
  when in_zone 6
  when flag captain_is_down 0
  say 3s the_captain

script armour_is_hurt again
  when hurt suit_of_armour
  when flag armour_is_awake 0
  flag armour_is_awake 1
  order suit_of_armour wakes_and_charges charges pursues 0 0 0 0
  say 3s blue_calls

script switch_is_used
  when object_used
  prop first_beam off
  prop second_beam off
  say 3s beams_go_out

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

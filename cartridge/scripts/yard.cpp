/// Map 0: Odo has news; then two watchmen, a ford, and the gate of the hall.
#include "cartridge/scripts/story.hpp"

namespace cartridge {

extern const StoryText yard_story{__FILE__, __LINE__, R"(
name odo_there 1
name water 99                                   # flags
name story_began 130
name weapons_explained 7
name begins_at_the_gate 10                       # set at the checkpoint, but not for who goes on
name knows_the_hall 11
name first_class 1
name second_class 2                             # from the gate
name first_watchman 2
name second_watchman 3
name driftwood 0x23
name his_round 4                                # of what orders have
name options 1
name stays 0x100
name lets_her_go 0x180                         # and only wakes when she shoots him or comes near

page come_home odo slowly
  Wren! The kestrel hasn't come home.
  It always comes home by dusk.
page somebody_keeps_it wren
  Then somebody's keeping it.
  Where did you see it last?
page over_the_keep odo
  Up there, over the keep. Take care,
  there are guards at the gate.
page before_the_lamps wren
  I'll be back before the lamps are out.
page how_to_fight told
  Hold %BR: aim. %BA: fire. %BB: reload.
page how_to_duck told
  Hold %BZ to duck under shots.
page how_to_follow told
  %BD keeps an enemy in view.
page how_to_look told
  %B< looks left, %B> looks right.
page more_weapons told
  Take the bag he dropped.
  %BU changes your weapon.
page one_can_wade told
  The water is shallow. Walk on.
page shut_for_the_night told
  Shut for the night.
page dry_feet told
  That door leads in. %BA opens it.

script news not_after_jump                      # nor after her death
  when minutes 0
  when flag story_began 0
  when flag knows_the_hall 0                    # who has jumped there may come out
  flag water 1
  prop driftwood start
  flag story_began 1
  scene begins
  music begins 14                               # the stage's own, which then goes on
  look 1  4700 260 4900  5000 100 4300
  show_view 1
  place odo_there odo 5550 0 4000 270 none here
  fade in
  walk odo_there 5350 4000 5080 4420 0
  glide target 1 with_target odo_there 0 120 0 1.5s
  wait_for figure odo_there
  play odo_there turn_right 270                 # to Wren
  look 2  4680 150 4330  5040 110 4310
  show_view 2
  say 5.5s come_home
  say 4s somebody_keeps_it
  say 4s over_the_keep
  play odo_there turn_left 90                   # to the keep
  play odo_there reach
  play odo_there turn_right 270                 # back to Wren
  say 3s before_the_lamps
  wait 2.8s
  play odo_there turn_right 270                 # to where he came from
  wait_for figure odo_there
  walk odo_there 5310 4190 5350 3850 1
  glide target 2 nobody 0 5000 130 4260 2s      # round to where the player sees her from
  glide eye 2 nobody 0 5000 130 3890 2s
  wait 2.2s
  remove odo_there at_once
  scene ends
  choose skipping
  case 1                                        # who has skipped it sees nothing yet
    fade in
  end
  music of_stage

script begins_without_news = 6
  when minutes 0
  when flag story_began 0
  flag water 1
  prop driftwood start
  flag story_began 1

script is_well_again = 8 again                  # or who came wounded would be beaten before she can do anything
  when flag begins_at_the_gate 1
  flag begins_at_the_gate 0
  picture wren_is_healed
script over_the_ford = 2
  when in_zone 2
  flag begins_at_the_gate 1
  checkpoint 1
  flag begins_at_the_gate 0
  say 3s dry_feet
  bring second_class                            # who begins here again hasn't crossed the lines that call them
  bring first_class
  order first_watchman options lets_her_go 0 0 0 0 0

script back_from_the_ford = 10 again
  when called
  order first_watchman options stays 0 0 0 0 0
script before_the_ford = 7
  when in_zone 7
  say 3s one_can_wade

script tries_the_outer_gate = 3 again
  when in_zone 3
  when action_button
  say 2s shut_for_the_night

script first_goes_on again                      # with his round, when he has lost Wren
  when gave_up first_watchman
  order first_watchman his_round 0 0 1 0 0 0
script first_comes_to_the_ford                  # he mustn't wade, or he would be gone once she is at the keep's door
  when crossed first_watchman 9
  order first_watchman options stays 0 0 0 0 0
script second_goes_on again
  when gave_up second_watchman
  order second_watchman his_round 0 0 2 0 0 0
script explains                                 # also to who has skipped the scene
  when ended news
  bring second_class                            # lines call nobody while a script runs
  say 5s how_to_fight
  say 4s how_to_duck
  say 4s how_to_follow
  bring first_class
script first_falls
  when last_died first_class
  when flag weapons_explained 0
  flag weapons_explained 1
  say 3s more_weapons
  say 3s how_to_look
script second_falls                             # mostly before the first one
  when last_died second_class
  when flag weapons_explained 0
  flag weapons_explained 1
  say 3s more_weapons
  say 3s how_to_look
)"};

} // namespace cartridge

/// Map 62: the Falconer in his three cloaks. His defeat ends the stage, with results as at the end of every stage. Who
/// has come here through the story then sees the kestrel fly home, and the credits. The game's summary belongs to stage
/// 31, which the sample doesn't have: before that it counts an ending that nobody has had.
#include "cartridge/scripts/story.hpp"

namespace cartridge {

// The fight is a chain: the_falconer brings storm, and the last death of storm and of ember starts
// the script that brings the next cloak; frost's runs victory. Either flag is 1 just while its
// checkpoint is taken, so what is saved holds it and running play doesn't; after a defeat it
// starts ember_again or frost_again. Neither of these clears it, so third_cloak must set
// comes_back_to_ember to 0 before checkpoint 3, or both cloaks would come back after that. The
// choice in victory depends on story_began, which the yard's scripts set; without it the results
// lead straight to the title.
extern const StoryText roof_story{__FILE__, __LINE__, R"(
name story_began 130
name storm 1                                    # the cloaks' classes
name ember 2
name frost 3
name storms_line 5                              # on the page about people
name frosts_line 6
name embers_line 7
name beaten 2
name comes_back_to_ember 10                     # flags: set at a checkpoint, but not for who goes on
name comes_back_to_frost 11
name west_beam 0x20
name east_beam 0x21

page it_is_mine told
  The kestrel stays. It is mine now.
page he_aims_low told
  Ducking won't help. Take cover!
page two_are_left told
  One cloak is gone. Two are left.
page he_has_fire told
  Fire! Hide behind a chimney.
page one_is_left told
  Two cloaks are gone. One is left.
page he_throws told
  Run when he lifts his hand!
page let_it_go told
  You have won. The kestrel is free.
page flies_home told
  It flies home.

script the_falconer
  when minutes 0
  say 4s it_is_mine
  say 3s he_aims_low                            # once that has been said, and she can move, also after a defeat
  bring storm                                   # the last thing here: while a script runs nobody hears that he falls
script second_cloak
  when last_died storm
  field storms_line beaten
  flag comes_back_to_ember 1
  checkpoint 2
  flag comes_back_to_ember 0
  say 3s two_are_left
  say 3s he_has_fire
  wait 4s                                       # until he has gone: there is only room for one of him
  bring ember
script third_cloak
  when last_died ember
  field embers_line beaten
  flag comes_back_to_ember 0
  flag comes_back_to_frost 1
  checkpoint 3
  flag comes_back_to_frost 0
  say 3s one_is_left
  say 3s he_throws
  wait 4s
  bring frost

# After a defeat only the cloak comes that has beaten her, and not before she can move.
script ember_again
  when flag comes_back_to_ember 1
  picture wren_is_healed
  say 3s he_has_fire
  wait 3s
  bring ember
script frost_again
  when flag comes_back_to_frost 1
  picture wren_is_healed
  say 3s he_throws
  wait 3s
  bring frost

script victory
  when last_died frost
  field frosts_line beaten
  prop west_beam off                            # or they would shine through what follows
  prop east_beam off
  wait 3.5s                                     # he sinks
  say 3s let_it_go
  wait 3s
  fade to_black
  scene stage_ends
  choose flag story_began
  case 1
    scene begins
    music begins 0                              # the title's tune
    place wren wren 5000 0 4950 0 none here     # wherever she has won, and in whatever step
    look 8  4900 150 3860  5000 900 6800        # the moon, and what crosses it
    picture bird_flies
    show_view 8
    picture bird_is_followed
    say 4s flies_home
    wait 11.5s
    fade to_black
    picture roll                                # over the room's own memory: no way back
    fade in
    picture first_rolls
    wait 6s
    picture all_roll
    wait 11.5s                                  # until the last line has gone
    fade to_black
    picture ends
  end
  scene back_to_title
)"};

} // namespace cartridge

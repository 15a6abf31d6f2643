/// What items, dialogs and menus say.
#include "cartridge/scripts/story.hpp"

namespace cartridge {
namespace {

/// A page for each item, in their order.
const StoryText items{__FILE__, __LINE__, R"(
page repeater_rounds told
  Rounds for the repeater
page scatter_gun_rounds told
  Rounds for the scatter gun
page remedy told
  Medicine
page charges told
  Charges: arrow down throws one.
page quiet_gun told
  A quiet hand gun
page lamp told
  A lamp. The pause menu lights it.
page repeater told
  A repeater
page scatter_gun told
  A scatter gun
page detector told
  A detector
page key told
  A key
page token told
  A token
page rockets told
  Rockets for the launcher
page magazine told
  A large magazine
page belt told
  An ammunition belt
page health = 66 told
  You are in good health.
)"};

/// While playing, then while choosing what to play.
const StoryText matches{__FILE__, __LINE__, R"(
page last_standing_now menu
  The last one standing wins.
  Each player needs a controller.
  Hold %BR: aim. %BA: fire. %BB: reload.
page token_now menu
  Carry the token: ten seconds are a point.
  Seven points win.
  Hold %BR: aim. %BA: fire. %BB: reload.
page colours_now menu
  Find all seven colours.
  Hold %BR: aim. %BA: fire. %BB: reload.
page lights_now menu
  Catch seven lights of your colour:
  red for player 1, blue for player 2.
  Your arrow points to the next one.
  Hold %BR: aim. %BA: fire. %BB: reload.
page rosters_now menu
  When one of yours falls,
  the next one comes.
  Hold %BR: aim. %BA: fire. %BB: reload.
page more_players_now menu
  Everybody alone, or two teams:
  those in your colour are your friends.
  Each player needs a controller.
  Hold %BR: aim. %BA: fire. %BB: reload.
page last_standing menu
  The last one standing wins.
  When time is up, the healthier one wins.
page token menu
  There is one token. Whoever carries it
  gets a point every ten seconds.
  Seven points win.
page colours menu
  Seven lights lie about and change colour.
  Whoever has all seven colours wins.
page lights menu
  Catch seven lights of your colour:
  red for player 1, blue for player 2.
page rosters menu
  Each player has three figures.
  When one falls, the next one comes.
page alone menu
  Everybody fights alone.
  The last one standing wins.
page teams menu
  Two teams.
  The team of the last one standing wins.
page alone_by_score menu
  Everybody fights alone.
  Hits bring points. Whoever falls comes back.
page teams_by_score menu
  Two teams share their points.
  Hits bring points. Whoever falls comes back.
)"};

/// The numbers are the front end's. Two are shown over the title, and stand below its letters.
const StoryText paks{__FILE__, __LINE__, R"(
page pak_failed menu
  Controller pak %w doesn't answer.
page pak_is_damaged menu
  Controller pak %w is damaged.
  Repair it?
page no_pak menu
  There is no controller pak.
  Go on without saving?
page no_game menu
  There is no saved game.
page game_was_loaded menu
  |
  |
  |
  Loaded from controller pak %w.
page game_was_saved menu
  Saved on controller pak %w.
page no_room menu
  No controller pak has 9 free pages.
  Go on without saving?
page overwrite menu
  Replace this saved game?
page erase menu
  Delete this saved game?
page erased menu
  The saved game is deleted.
page nothing_chosen menu
  Nothing was chosen.
page wait menu
  Please wait.
page file_was_made menu
  |
  |
  |
  Controller pak %w is ready.
page repairing menu
  Repairing controller pak %w.
page pak_was_repaired menu
  Controller pak %w is repaired.
page not_repaired menu
  Controller pak %w can't be repaired.
page choose_for_file menu
  Which controller pak
  shall hold the saved games?
page file_was_not_made menu
  The file could not be made.
page choose_to_load menu
  Load from which controller pak?
page load_failed menu
  The game could not be loaded.
page save_failed menu
  The game could not be saved.
page options_failed menu
  The options could not be saved.
page save_options_again menu
  Save the options once more?
page data_is_damaged menu
  The data on controller pak %w
  is damaged.
page other_device menu
  Controller %w holds another device.
)"};

/// When a player can take no more of something.
const StoryText full{__FILE__, __LINE__, R"(
page repeater_rounds told
  No room for more rounds.
page scatter_gun_rounds told
  No room for more shells.
page rockets = 5 told
  No room for more rockets.
page quiet_gun told
  The quiet gun is full.
page have_one told
  You have one of these.
)"};

} // namespace

// Finds a text by the number of its archive, and is the way to these four from outside, since they
// are local to this file. The numbers have gaps, 40 and 42 among them, so a reader should use find
// and expect to get nothing. It holds addresses of objects that live as long as the program, and
// they are built before the map because they stand above it; initialisers in other files can't
// count on either. `extern` is needed, as a constant would otherwise be local too. Page names
// belong to their text: repeater_rounds is in both items and full.
extern const std::map<u8, const StoryText*> menu_texts{{38, &items}, {39, &matches}, {41, &paks}, {43, &full}};

} // namespace cartridge

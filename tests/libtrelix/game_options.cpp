/*
 * Checks how command-line arguments become a choice of game and game mode, and what is printed
 * when they don't. The setup registers one game with a stored ROM and one without, and mods that
 * differ in game, kind and whether they are enabled. Each case then parses its arguments and
 * compares both the choice and the exact text on stderr.
 */
#include "libtrelix/game_options.hpp"

#include "libtrelix/games.hpp"
#include "tests/libtrelix/files.hpp"

#include <gtest/gtest.h>

using namespace trelix;

TEST(GameOptions, ChooseAGameOrSayWhyNot) {
    const Bytes image{1, 2, 3, 4};
    // The copy's name is the game's id with .z64 added, and it has to be there before
    // check_stored_roms() looks for it.
    platform::write_file(fresh_app_folder() / "good.id.z64", image);
    register_game({.rom_hash = cartridge_digest(image),
                   .display_name = "Good Game",
                   .game_id = "good.id",
                   .mod_game_id = "good"});
    register_game({.display_name = "Bad Game", .game_id = "bad.id", .mod_game_id = "bad"});
    check_stored_roms();

    // The last value tells game modes from other mods: "hats" is enabled and belongs to the right
    // game, yet is neither listed nor accepted.
    const std::vector<ModDetails> mods{{"race", "good", "Race", true},
                                       {"quiz", "good", "Quiz", true},
                                       {"golf", "bad", "Golf", true},
                                       {"hats", "good", "Hats", false}};
    // "quiz" is left out, so it stays disabled and is listed as such.
    for (const char* mod : {"race", "golf", "hats"}) enable_mod(mod, true);
    const std::string game_list = "\"good\" (Good Game)\n\"bad\" (Bad Game) (No ROM)\n";
    const std::string mode_list = "\"race\" (Race)\n\"quiz\" (Quiz) (Disabled)\n";

    // The player names a game by its mod_game_id, "good", while the choice carries its game_id,
    // "good.id"; giving the latter is refused. Arguments of other kinds are passed over, and the
    // mode may come before the game. A mode without a game yields no choice and no message, unless
    // its own argument is missing. A known game or mode that can't be used gets two messages,
    // first the reason and then the list.
    const struct {
        std::vector<const char*> arguments;
        std::string choice, output;
    } cases[]{
        {{}, "", ""},
        {{"--fullscreen", "good"}, "", ""},
        {{"--game", "good"}, "good.id/", ""},
        {{"--developer", "--game-mode", "race", "--game", "good"}, "good.id/race", ""},
        {{"--game"}, "", "No argument was specified for the game. Possible options are:\n" + game_list},
        {{"--game", "none"}, "", "Game \"none\" is not available. Possible options are:\n" + game_list},
        {{"--game", "good.id"}, "", "Game \"good.id\" is not available. Possible options are:\n" + game_list},
        {{"--game", "bad"},
         "",
         "Game \"bad\" does not have a valid ROM. Please select a ROM on the launcher first.\n"
         "Game \"bad\" is not available. Possible options are:\n" +
             game_list},
        {{"--game-mode"},
         "",
         "No argument was specified for the game mode. The game must be specified first to show the options.\n"},
        {{"--game-mode", "race"}, "", ""},
        {{"--game", "good", "--game-mode"},
         "",
         "No argument was specified for the game mode. Possible options are:\n" + mode_list},
        {{"--game", "good", "--game-mode", "golf"},
         "",
         "Game mode \"golf\" is not available. Possible options are:\n" + mode_list},
        {{"--game", "good", "--game-mode", "hats"},
         "",
         "Game mode \"hats\" is not available. Possible options are:\n" + mode_list},
        {{"--game", "good", "--game-mode", "quiz"},
         "",
         "Game mode \"quiz\" is disabled. Please enable it on the mods menu first.\n"
         "Game mode \"quiz\" is not available. Possible options are:\n" +
             mode_list},
    };
    for (const auto& c : cases) {
        std::string line;
        for (const char* argument : c.arguments) line += std::string(argument) + " ";
        testing::internal::CaptureStderr();
        const auto choice = parse_game_args(c.arguments, mods);
        EXPECT_EQ(testing::internal::GetCapturedStderr(), c.output) << line;
        // The slash tells a game chosen without a mode, "good.id/", from no choice at all, which
        // is the empty string.
        EXPECT_EQ(choice ? choice->game_id + "/" + choice->game_mode : "", c.choice) << line;
    }
}

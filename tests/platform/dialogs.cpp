/*
 * Checks how file dialogs are requested from the desktop's programs and how their answers are
 * read. install() puts a shell script named zenity or kdialog into bin, the folder that PATH
 * names; a call such as open_file() then runs it. The script notes its arguments in a file, which
 * arguments_of() reads back, and prints the prepared answer, from which the call makes its result
 * and path.
 */
#include "platform/dialogs.hpp"

#include "tests/platform/variable.hpp"

#include <fstream>

namespace fs = std::filesystem;
using platform::DialogResult;

/// Stands in for the desktop's dialogs: programs that keep their arguments and give a prepared answer.
class Dialogs : public testing::Test {
protected:
    void SetUp() override { fs::create_directory("bin"); }
    void TearDown() override { fs::remove_all("bin"); }

    // Each argument is stored with a zero byte after it, because titles may hold newlines. cat is
    // called by its full path, since PATH offers only bin. Both streams are temporaries and closed
    // at the end of their statement, so the program is complete before it is run.
    void install(const std::string& tool, const std::string& answer, int exit_code) {
        const fs::path program = "bin/" + tool;
        std::ofstream(program.string() + ".answer", std::ios::binary) << answer;
        std::ofstream(program) << "#!/bin/sh\n"
                               << "printf '%s\\0' \"$@\" >\"$0.arguments\"\n"
                               << "/bin/cat \"$0.answer\"\n"
                               << "exit " << exit_code << '\n';
        fs::permissions(program, fs::perms::owner_all);
    }

    static std::vector<std::string> arguments_of(const std::string& tool) {
        std::vector<std::string> arguments;
        std::ifstream file("bin/" + tool + ".arguments", std::ios::binary);
        for (std::string argument; std::getline(file, argument, '\0');) arguments.push_back(argument);
        return arguments;
    }

    const Variable path{"PATH", "bin"};
    // The first name looks like an option and holds the bar that zenity puts between name and
    // patterns; no extensions means any file.
    const std::vector<platform::FileFilter> filters{{"--help | me", {"z64", "n64"}}, {"All files", {}}};
};

using Arguments = std::vector<std::string>;

TEST_F(Dialogs, ZenityIsAskedInItsOwnWords) {
    const Variable desktop("XDG_CURRENT_DESKTOP", std::nullopt);
    install("zenity", "", 1);
    // The bar in the name becomes a space, which makes three in a row, and each extension is given
    // in small and in capital letters, as z64 gives *.z64 *.Z64.
    const std::string own_filter = "--file-filter=--help   me | *.z64 *.Z64 *.n64 *.N64",
                      all = "--file-filter=All files | *";

    platform::open_file("--version $(id)\n", filters);
    EXPECT_EQ(arguments_of("zenity"), (Arguments{"--file-selection", "--title=--version $(id)\n", own_filter, all}));
    platform::save_file("", filters);
    EXPECT_EQ(arguments_of("zenity"),
              (Arguments{"--file-selection", "--title=", "--save", "--confirm-overwrite", own_filter, all}));
    platform::open_folder("Mods");
    EXPECT_EQ(arguments_of("zenity"), (Arguments{"--file-selection", "--title=Mods", "--directory"}));
}

TEST_F(Dialogs, KdialogIsAskedInItsOwnWords) {
    const Variable desktop("XDG_CURRENT_DESKTOP", std::nullopt);
    install("kdialog", "", 1);
    const std::string both = "--help   me (*.z64 *.Z64 *.n64 *.N64)\nAll files (*)";

    platform::open_file("--version", filters);
    // Nothing after -- is taken for an option, and all filters share one argument, a line for
    // each.
    EXPECT_EQ(arguments_of("kdialog"), (Arguments{"--title=--version", "--getopenfilename", "--", ".", both}));
    platform::save_file("Save", filters);
    EXPECT_EQ(arguments_of("kdialog"), (Arguments{"--title=Save", "--getsavefilename", "--", ".", both}));
    platform::open_folder("Mods");
    EXPECT_EQ(arguments_of("kdialog"), (Arguments{"--title=Mods", "--getexistingdirectory", "--", "."}));
}

TEST_F(Dialogs, AnswersAreUnderstood) {
    struct Case {
        std::string answer;
        int exit_code;
        DialogResult result;
        std::string path;
    };
    // Just one newline is cut from the end, so the answer that ends in two keeps the first of
    // them. Output that comes with exit code 1 is dropped.
    const Case cases[] = {
        {"/roms/game.z64\n", 0, DialogResult::chosen, "/roms/game.z64"},
        {"/two\nlines\n\n", 0, DialogResult::chosen, "/two\nlines\n"},
        {" /any \xFF\xFE bytes \n", 0, DialogResult::chosen, " /any \xFF\xFE bytes "},
        {"", 1, DialogResult::cancelled, ""},
        {"/half", 1, DialogResult::cancelled, ""},
        {"", 255, DialogResult::unavailable, ""},
    };
    for (const Case& row : cases) {
        install("zenity", row.answer, row.exit_code);
        const platform::Chosen chosen = platform::open_file("Title", filters);
        EXPECT_EQ(chosen.result, row.result) << row.answer;
        EXPECT_EQ(chosen.path, row.path);
    }
}

TEST_F(Dialogs, TheDesktopsOwnToolComesFirst) {
    EXPECT_EQ(platform::open_file("Title", filters).result, DialogResult::unavailable);

    install("zenity", "zenity\n", 0);
    install("kdialog", "kdialog\n", 0);
    // The variable is a list split at colons and only a whole entry counts: neon:KDE is KDE,
    // NOTKDE is not. Each tool answers with its own name, so the path tells which one ran.
    const std::pair<std::optional<std::string>, const char*> cases[] = {{std::nullopt, "zenity"},
                                                                        {"ubuntu:GNOME", "zenity"},
                                                                        {"KDE", "kdialog"},
                                                                        {"neon:KDE", "kdialog"},
                                                                        {"NOTKDE", "zenity"}};
    for (const auto& [name, tool] : cases) {
        const Variable desktop("XDG_CURRENT_DESKTOP", name);
        EXPECT_EQ(platform::open_file("Title", filters).path, tool) << name.value_or("none");
    }

    const Variable desktop("XDG_CURRENT_DESKTOP", "KDE");
    install("kdialog", "", 127); // as when a library is missing
    EXPECT_EQ(platform::open_file("Title", filters).path, "zenity");
}

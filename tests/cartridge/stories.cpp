/*
 * Assembles stories from text into the bytes the game reads, and checks both the result and the
 * messages for mistakes. assemble gives scripts and pages as separate byte lists; on a mistake it
 * throws, naming story, line and cause.
 */
#include "cartridge/scripts/story.hpp"

#include <gtest/gtest.h>

using cartridge::Bytes;

TEST(StoryAssembler, WritesWhatTheGameReads) {
    // The script second waits for first, which is declared after it, so a name may be used before
    // its script appears. A lone | in a page stands for an empty line.
    const cartridge::Story story = cartridge::assemble({"a story", 1, R"(
name odo 1
page hello odo
  Hi.
  |
  Ho.
script second = 7 again
  when flag 9 1
  when ended first
  say 1.5s hello
  wait 2s
script first
)"},
                                                       3);
    // In the header, 22 is 6 bytes plus two scripts of 8, and 30 adds two conditions of 4. The
    // 1.5s is stored as 15, the 2s as 0x07D0, which is 2000.
    EXPECT_EQ(story.scripts, (Bytes{0, 2, 0, 22, 0, 30, // scripts, conditions, commands
                                    0, 7, 0, 3,  0, 0,  0, 0,    0,    1, 0, 1, 0, 7, 0, 9, //
                                    2, 5, 9, 1,  3, 0,  1, 0,                               //
                                    0, 2, 4, 15, 3, 0,  5, 0x07, 0xD0, 0, 0}));
    EXPECT_EQ(story.pages, (Bytes{0, 1, 0, 4, 2, 'H', 'i', '.', '\n', '\n', 'H', 'o', '.', 0}));
}

TEST(StoryAssembler, NamesTheLineOfAMistake) {
    // An unclosed choice is reported at the last line of its script, 4, not where it was opened.
    const struct {
        const char *text, *message;
    } cases[]{
        {"script a\n  wait 1s\n  wiat 1s\n", "3: there is no command \"wiat\""},
        {"script a\n  when night\n", "2: there is no condition \"night\""},
        {"script a\n  fade\n", "2: it is: \"fade fade\""},
        {"script a\n  fade in out\n", "2: this is too much: \"out\""},
        {"script a\n  fade slowly\n", "2: nothing is called \"slowly\" here"},
        {"script a\n  flag 300 1\n", "2: there is no room for \"300\""},
        {"script a\n  say 1s bye\n", "2: there is no page \"bye\""},
        {"script a\nscript a\n", "2: there are two of \"a\""},
        {"script a = 3\nscript b = 3\n", "2: another script has the number of \"b\""},
        {"script a loudly\n", "1: no script can be \"loudly\""},
        {"page a nobody\n", "1: nobody is called \"nobody\""},
        {"script a\n  choose flag 1\n  case 1\n  wait 1s\nscript b\n", "4: a choice lacks its end"},
        {"script a\n  case 1\n", "2: this belongs to no choice"},
        {"hello\n", "1: this begins neither a script nor a page: \"hello\""},
    };
    for (const auto& [text, message] : cases) {
        try {
            cartridge::assemble({"story", 1, text});
            ADD_FAILURE() << "no error for: " << text;
        } catch (const std::runtime_error& error) {
            EXPECT_EQ(error.what(), std::string("story:") + message);
        }
    }
}

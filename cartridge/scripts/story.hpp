/// Stories: what happens on a map, and what is said there, as a text.
///
///     name odo 1                          # a number's name
///
///     page come_home odo                  # who says it, or how it looks
///       Wren! The kestrel hasn't come home.
///
///     script talk again                   # may run more than once
///       when in_zone 3                    # conditions; all must hold
///       scene begins
///       place odo odo 5000 0 4200 180 none here
///       say 4s come_home
///       choose by skipping                # the first case that fits
///       case 1
///         fade in
///       end
///       scene ends
///
/// In a page, "|" alone stands for an empty line, and "%BA" names the key or button that does what A does. The player
/// can give A, B and the lower C button (D) other tasks; texts name them by their first ones.
///
/// What is said while the player plays is `told`, in one short line: names stand where the display shows the rounds.
///
/// The commands' names and operands stand in cartridge/scripts/command_forms.cpp. A script is a number to the game: its
/// own, as in "script talk = 5", or the first free one. So may a page be, as in "page last = 66 told".
#pragma once

#include "cartridge/image.hpp"

#include <map>

namespace cartridge {

struct StoryText {
    const char* file; // where the text stands, for messages
    int line;
    std::string_view text;
};

struct Story {
    Bytes scripts; // an archive, as the game loads it
    Bytes pages;   // an entry of the text archive
};
/// Throws std::runtime_error with file and line when something is wrong. The pages will be this entry.
Story assemble(const StoryText& story, u8 text_entry = 0);

// The sample's: see there.
extern const StoryText title_story, yard_story, hall_story, cellar_story, tower_story, roof_story, training_story,
    eyrie_story, common_story, plain_story;
/// Pages that menus and items show, by their entries.
extern const std::map<u8, const StoryText*> menu_texts;

} // namespace cartridge

/*
 * Turns the text of a story into two blocks for the game: an archive of scripts and an entry of
 * text pages. The text is read twice. The first pass collects names, script headers and whole
 * pages; the second encodes conditions and commands, which may therefore refer to something
 * further down. Only then are the blocks laid out, since their offsets depend on the sizes of all
 * parts. The current line is kept as shared state, so that a mistake in the text throws an error
 * that names its place.
 */
#include "cartridge/scripts/command_forms.hpp"
#include "cartridge/scripts/story.hpp"

#include "game/events/scripts.hpp"
#include "game/events/text_pages.hpp"

#include <cstdlib>
#include <optional>

namespace cartridge {
namespace {

using namespace game;
using Words = std::span<const std::string_view>;

// High byte first. Only the low 16 bits are kept, which leaves a negative operand as two's
// complement: -2 becomes ff fe.
void put(Bytes& bytes, size_t halfword) {
    bytes.push_back(u8(halfword >> 8));
    bytes.push_back(u8(halfword));
}
void append(Bytes& bytes, const Bytes& more) { bytes.insert(bytes.end(), more.begin(), more.end()); }

// The whole word has to be a number, or there is none. The copy gives strtod the final zero that a
// view lacks. An empty word needs its own test, because there strtod stops at the final zero, too.
std::optional<double> number(std::string_view word) {
    const std::string text(word);
    char* end;
    const double value = std::strtod(text.c_str(), &end); // takes 0x20, too
    if (text.empty() || *end != 0) return std::nullopt;
    return value;
}

// Lines and the names in them are views into the story's text, which has to outlive the assembler.
// The finished blocks own their bytes.
class Assembler {
public:
    Assembler(const StoryText& story, u8 entry) : file(story.file), line(story.line), text_entry(entry) {
        for (std::string_view rest = story.text; !rest.empty(); ++line) {
            const size_t end = std::min(rest.find('\n'), rest.size());
            lines.push_back({line, rest.substr(0, end)});
            rest.remove_prefix(std::min(end + 1, rest.size()));
        }
        read_names();
        read_commands();
    }

    // Three halfwords lead: the number of scripts, and where conditions and commands start. Four
    // for each script follow, then all conditions, then all commands. A script's offsets count
    // from the start of those two parts. If the first script has one condition and the second
    // none, the conditions take 1 + 3 + 1 = 5 bytes, and the second script's begin at 4.
    Bytes archive() {
        Bytes bytes, conditions, commands;
        const size_t start = sizeof(EventArchive) + scripts.size() * sizeof(EventScript);
        size_t size_of_conditions = 0;
        for (const Script& script : scripts) size_of_conditions += 1 + script.conditions.size();
        for (const size_t value : {scripts.size(), start, start + size_of_conditions}) put(bytes, value);
        for (const Script& script : scripts) {
            // The sizes so far are this script's offsets, so they have to be put before its own
            // bytes are appended.
            for (const size_t value : {size_t(script.id), size_t(script.flags), conditions.size(), commands.size()})
                put(bytes, value);
            // read_condition writes three bytes for a condition, a type and a halfword; the size
            // of EventCondition has to agree with that.
            conditions.push_back(u8(script.conditions.size() / sizeof(EventCondition)));
            append(conditions, script.conditions);
            put(commands, script.command_count);
            append(commands, script.commands);
        }
        append(bytes, conditions);
        append(bytes, commands);
        if (bytes.size() > event_archive_room) fail("the scripts are longer than the game has room for");
        return bytes;
    }

    // First the number of pages, then their offsets from the start of the entry, then for each
    // page its look, its text and a zero. A page with the text Hi takes four bytes, so the next
    // offset is four higher.
    Bytes text_archive_entry() {
        Bytes bytes, texts;
        put(bytes, pages.size());
        for (const Page& page : pages) {
            put(bytes, sizeof(TextArchiveEntry) + 2 * pages.size() + texts.size());
            texts.push_back(page.look);
            texts.insert(texts.end(), page.text.begin(), page.text.end());
            texts.push_back(0);
        }
        append(bytes, texts);
        if (bytes.size() > text_entry_room) fail("the pages are longer than the game has room for");
        return bytes;
    }

private:
    struct Line {
        int number;
        std::string_view text;
    };
    struct Script {
        u16 id, flags;
        Bytes conditions, commands;
        u16 command_count = 0;
        int open_choices = 0;
    };
    struct Page {
        std::string_view name;
        u8 look;
        std::string text;
    };

    [[noreturn]] void fail(const std::string& what) const {
        throw std::runtime_error(std::string(file) + ':' + std::to_string(line) + ": " + what);
    }
    [[noreturn]] void fail(std::string_view before, std::string_view word, std::string_view behind = "") const {
        fail(std::string(before) + '"' + std::string(word) + '"' + std::string(behind));
    }

    static bool is_indented(std::string_view text) { return text.starts_with(' '); }
    static std::vector<std::string_view> words_without_comment(std::string_view text) {
        return words_of(text.substr(0, text.find('#')));
    }

    // --- names, which may be used before their line ------------------------------------------------------------------

    void read_names() {
        for (size_t i = 0; i < lines.size(); ++i) {
            line = lines[i].number;
            const auto words = words_without_comment(lines[i].text);
            // Indented lines of scripts wait for the second pass. Those of pages don't get here,
            // as read_page returns the last of them.
            if (words.empty() || is_indented(lines[i].text)) continue;
            if (words[0] == "name") {
                if (words.size() != 3 || !number(words[2])) fail("a name needs a word and a number");
                add_name(words[1], int(*number(words[2])));
            } else if (words[0] == "script") {
                begin_script(words);
            } else if (words[0] == "page") {
                i = read_page(words, i);
            } else {
                fail("this begins neither a script nor a page: ", words[0]);
            }
        }
    }

    void add_name(std::string_view name, int value) {
        if (!names.emplace(name, value).second) fail("there are two of ", name);
    }

    void begin_script(Words words) {
        static const std::map<std::string_view, u16> flags{
            {"again", EventScript::repeatable},
            {"skippable", EventScript::always_skippable},
            {"not_after_jump", EventScript::not_after_jump},
            {"unskippable", EventScript::unskippable},
        };
        if (words.size() < 2) fail("a script needs a name");
        size_t next = 2;
        int id = 1;
        // The number may be a name, but only one from a line above, since this is still the first
        // pass. Without a number the script gets the lowest free one from 1: after 1, 2 and 5
        // comes 3.
        if (words.size() > 3 && words[2] == "=") {
            id = value_of(words[3], "script");
            next = 4;
        } else {
            while (std::ranges::find(scripts, id, &Script::id) != scripts.end()) ++id;
        }
        if (std::ranges::find(scripts, id, &Script::id) != scripts.end())
            fail("another script has the number of ", words[1]);
        add_name(words[1], id);
        Script& script = scripts.emplace_back(Script{u16(id), EventScript::enabled});
        for (const std::string_view word : words.subspan(next)) {
            const auto flag = flags.find(word);
            if (flag == flags.end()) fail("no script can be ", word);
            script.flags |= flag->second;
        }
    }

    /// Returns its last line.
    size_t read_page(Words words, size_t i) {
        static const std::map<std::string_view, u8> looks{
            {"menu", 0},
            {"wren", 1},
            {"odo", 2},
            {"captain", 3},
            {"falconer", 4},
            {"told", narration},
            {"line", left_line},
            {"shifted_line", shifted_line},
            {"centred_line", centred_line},
        };
        size_t speaker = 2;
        // Numbers can only leap ahead. With two pages so far, = 5 adds three empty ones, and this
        // page becomes number 5, counted from 0.
        if (words.size() > 3 && words[2] == "=") {
            const auto place = number(words[3]);
            if (!place || *place < s32(pages.size())) fail("this page can't be number ", words[3]);
            pages.resize(size_t(*place)); // nobody shows those between
            speaker = 4;
        }
        if (words.size() <= speaker) fail("a page needs a name and who says it");
        const auto look = looks.find(words[speaker]);
        if (look == looks.end()) fail("nobody is called ", words[speaker]);
        const bool is_typed = words.size() > speaker + 1 && words[speaker + 1] == "slowly";

        Page page{words[1], look->second, ""};
        const size_t first_line = i;
        // Looks one line ahead, so that i ends at the page's last line and the caller goes on
        // behind it. A line without a leading space ends the page, even an empty one.
        for (; i + 1 < lines.size() && is_indented(lines[i + 1].text); ++i) {
            std::string_view text = lines[i + 1].text;
            text.remove_prefix(text.find_first_not_of(' '));
            // A break goes between lines, not before the first. A lone | adds nothing else and so
            // makes an empty line: A, | and B become A, two breaks and B.
            if (i > first_line) page.text += '\n';
            if (text == "|") continue;
            for (const char letter : text) {
                page.text += letter;
                // Ends the typing for a frame.
                if (is_typed && letter != ' ') page.text += "%A0";
            }
        }
        if (std::ranges::find(pages, page.name, &Page::name) != pages.end()) fail("there are two pages ", page.name);
        pages.push_back(std::move(page));
        return i;
    }

    // --- conditions and commands -------------------------------------------------------------------------------------

    void read_commands() {
        size_t script = 0;
        bool in_script = false;
        for (const auto& [number, text] : lines) {
            const auto words = words_without_comment(text);
            if (words.empty()) continue;
            // A missing end shows only at the next header, so the previous line with words is kept
            // to report it where the script stopped.
            const int last_line = std::exchange(line, number);
            if (!is_indented(text)) {
                if (in_script) end_script(scripts[script++], last_line);
                in_script = words[0] == "script";
            } else if (in_script) {
                if (words[0] == "when") read_condition(scripts[script], Words(words).subspan(1));
                else read_command(scripts[script], words);
            }
        }
        if (in_script) end_script(scripts[script], line);
    }
    void end_script(const Script& script, int last_line) {
        if (script.open_choices == 0) return;
        line = last_line;
        fail("a choice lacks its end");
    }

    void read_condition(Script& script, Words words) {
        if (words.empty()) fail("when what?");
        const auto& forms = condition_forms();
        const auto form = forms.find(words[0]);
        if (form == forms.end()) fail("there is no condition ", words[0]);
        const auto operands = words_of(form->second.operands);
        if (words.size() != operands.size() + 1)
            fail("it is: when ", std::string(words[0]) + ' ' + std::string(form->second.operands));
        // Two operands share the halfword, the first in the upper byte, hence their limit of 255:
        // 3 and 7 make 3 * 256 + 7 = 775.
        int value = 0;
        for (size_t i = 0; i < operands.size(); ++i)
            value = value << 8 | value_of(words[i + 1], operands[i], 0, operands.size() > 1 ? 255 : 65535);
        script.conditions.push_back(form->second.type);
        put(script.conditions, size_t(value));
    }

    void read_command(Script& script, Words words) {
        const auto forms = command_forms();
        const auto form = std::ranges::find(forms, words[0], &CommandForm::name);
        if (form == forms.end()) fail("there is no command ", words[0]);
        // The place in the table is the command's number. follow_choices compares it with
        // EventCommand, so the order of the forms has to match that.
        const u8 command = u8(form - forms.begin());
        follow_choices(script, command);

        constexpr int no_figure = 255; // ends a list of them
        script.commands.push_back(command);
        size_t next = 1;
        // A * marks a signed halfword, a ? an operand that may be left out, and a leading _ one
        // that takes no word from the script. Words fill the operands from the left, so only those
        // at the end can be omitted; they become 0, or 255 for a figure.
        for (std::string_view operand : words_of(form->operands)) {
            const bool is_wide = operand.starts_with('*'), is_optional = operand.ends_with('?');
            if (is_wide) operand.remove_prefix(1);
            if (is_optional) operand.remove_suffix(1);
            int value = operand == "_entry" ? text_entry : operand == "figure" && is_optional ? no_figure : 0;
            if (operand.starts_with('_')) {
            } else if (next < words.size()) {
                value = is_wide ? value_of(words[next++], operand, -32768, 32767)
                                : value_of(words[next++], operand, 0, 255);
            } else if (!is_optional) {
                fail("it is: ", std::string(words[0]) + ' ' + std::string(form->operands));
            }
            if (is_wide) put(script.commands, size_t(value));
            else script.commands.push_back(u8(value));
        }
        if (next < words.size()) fail("this is too much: ", words[next]);
        ++script.command_count;
    }

    void follow_choices(Script& script, u8 command) {
        if (command == EventCommand::choose && script.open_choices++ != 0) fail("one choice can't lie in another");
        if (command != EventCommand::choice && command != EventCommand::end_choices) return;
        if (script.open_choices == 0) fail("this belongs to no choice");
        script.open_choices -= command == EventCommand::end_choices;
    }

    int page_number(std::string_view name) const {
        const auto page = std::ranges::find(pages, name, &Page::name);
        if (page == pages.end()) fail("there is no page ", name);
        return int(page - pages.begin());
    }

    // The story's own names come before the words known for the operand, and numbers come last.
    // 1.5s is 1500 as milliseconds and 15 as tenths; without the s a number is taken as it stands.
    int value_of(std::string_view word, std::string_view operand, int lowest = 0, int highest = 65535) {
        if (operand == "page") return page_number(word);
        double value;
        const auto& words = operand_words(operand);
        const bool is_time = word.ends_with('s') && (operand == "milliseconds" || operand == "tenths");
        if (const auto own = names.find(word); own != names.end()) value = own->second;
        else if (const auto known = words.find(word); known != words.end()) value = known->second;
        else if (operand == "value" && word == "otherwise") value = 255;
        else if (const auto seconds = number(word.substr(0, word.size() - is_time)))
            value = *seconds * (!is_time ? 1 : operand == "tenths" ? 10 : 1000);
        else fail("nothing is called ", word, " here");
        if (value < lowest || value > highest) fail("there is no room for ", word);
        // The conversion cuts towards zero, so a half is added away from it: 2.46s is 24.6 tenths
        // and becomes 25.
        return int(value + (value < 0 ? -0.5 : 0.5));
    }

    const char* file;
    int line;
    u8 text_entry;
    std::vector<Line> lines;
    std::map<std::string_view, int> names;
    std::vector<Script> scripts;
    std::vector<Page> pages;
};

} // namespace

// Both blocks are made and measured even when the caller takes only one, so either being too long
// stops it. text_entry reaches the commands through their _entry operand.
Story assemble(const StoryText& story, u8 text_entry) {
    Assembler assembler(story, text_entry);
    return {assembler.archive(), assembler.text_archive_entry()};
}

} // namespace cartridge

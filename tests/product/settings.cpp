/*
 * Checks how the product's settings travel between memory and settings.json. The tests put a text
 * into the file, load it, and compare the settings in memory, what was printed to stderr and what
 * the file holds afterwards. Others store changed settings and read the file back. Writing may
 * still be under way when a call returns, so the fixture's helpers wait for it before they touch
 * the file. The last test needs no file of the player: it builds a table from the same rows that
 * drive loading and looks for it in the documentation.
 */
#include "product/settings.hpp"

#include "libtrelix/disk.hpp"
#include "libtrelix/runtime.hpp"
#include "platform/json.hpp"
#include "tests/product/files.hpp"
#include "tests/support/checkout.hpp"

#include <gtest/gtest.h>

using namespace kestrun;
using nlohmann::json;
using namespace std::string_literals;

class SettingsFile : public testing::Test {
protected:
    // The tests open "settings.json" by a relative path, so the app folder has to be the current
    // directory for both sides to meet in one file.
    SettingsFile() { trelix::set_app_folder(std::filesystem::current_path()); }

    static std::string text() {
        // Without this wait a test could read the file as it was before the last store.
        trelix::finish_writing();
        return read_text_file("settings.json");
    }
    static json file() { return json::parse(text()); }

    /// Returns what was printed meanwhile.
    static std::string load(const std::string& text) {
        // A write left over from an earlier load or store could otherwise land on top of the text
        // written here, and the load would read that instead.
        trelix::finish_writing();
        write_text_file("settings.json", text);
        testing::internal::CaptureStderr();
        load_settings();
        return testing::internal::GetCapturedStderr();
    }
};

// Calls load_settings directly, since load() would create the file first. The comparison is of the
// exact text, so the order of the keys, the four spaces and the last newline count too.
TEST_F(SettingsFile, IsWrittenWholeAtTheFirstStart) {
    load_settings();
    EXPECT_EQ(get_settings(), Settings());
    EXPECT_EQ(text(), R"({
    "antialiasing": "MSAA2X",
    "controls": "PS2",
    "crop_overscan": false,
    "custom_controls": {
        "a": "B",
        "b": "CUp",
        "dpad_down": "DDown",
        "dpad_left": "DLeft",
        "dpad_right": "DRight",
        "dpad_up": "DUp",
        "game_menus": "AB",
        "l3": "None",
        "lb": "Z",
        "lt": "LookLeft",
        "r3": "CameraReset",
        "rb": "R",
        "right_stick": "Camera",
        "rt": "LookRight",
        "start": "Start",
        "x": "A",
        "y": "CDown"
    },
    "integer_scale": false,
    "resolution": "Auto",
    "widescreen": false,
    "window_mode": "Windowed"
}
)");
}

// Goes both ways for each choice of each row: from the name in the file to the value in memory,
// then from the value back to the name.
TEST_F(SettingsFile, HoldsEveryChoiceByItsName) {
    const auto check = [](const Setting& setting) {
        for (u32 value = 0; value < setting.choices.size(); ++value) {
            SCOPED_TRACE(setting.name + std::string(" = ") + setting.choices[value].name);
            Settings wanted;
            // Starts from the defaults and changes one setting, so the comparison of whole
            // Settings below also shows that loading touched no other field.
            setting.set(wanted, value);
            EXPECT_EQ(setting.get(wanted), value);

            // A switch stands in the file as false or true, with value 1 as true. The other
            // settings stand there by the name of their choice.
            const json name = setting.is_switch() ? json(value == 1) : json(setting.choices[value].name);
            // With a slash in front the setting's name is a JSON pointer, which unflatten turns
            // into nested objects: "custom_controls/lb" with "Z" becomes {"custom_controls":
            // {"lb": "Z"}}. The empty text means that loading had no complaint.
            EXPECT_EQ(load(json({{'/' + std::string(setting.name), name}}).unflatten().dump()), "");
            EXPECT_EQ(get_settings(), wanted);

            // The load above has left this very name in the file. Going back to the defaults first
            // makes the next store responsible for what is found there.
            store_settings({});
            store_settings(wanted);
            EXPECT_EQ(file()[json::json_pointer('/' + std::string(setting.name))], name);
        }
    };
    for (const Setting& setting : display_table()) check(setting);
    for (const Setting& setting : controls_table()) check(setting);
}

TEST_F(SettingsFile, OneWrongValueCostsOnlyItself) {
    const std::string text = R"({"widescreen": "yes", "crop_overscan": true, "resolution": "auto", "integer_scale": 1,
        "antialiasing": ["MSAA8X"], "custom_controls": {"a": "Z", "b": "Jump", "lb": null}, "controls": "N64"})";
    // The reports follow the order of the settings tables, not that of the text, which begins with
    // "widescreen". Case counts, so "auto" isn't "Auto", and the number 1 doesn't pass for true.
    EXPECT_EQ(load(text), R"([settings] "resolution" can't be "auto", only "Original", "Original2x", "Auto"
[settings] "antialiasing" can't be ["MSAA8X"], only "None", "MSAA2X", "MSAA4X", "MSAA8X"
[settings] "widescreen" can't be "yes", only false, true
[settings] "integer_scale" can't be 1, only false, true
[settings] "custom_controls/b" can't be "Jump", only "None", "A", "B", "Z", "R", "L", "Start", "CUp", "CDown", "CLeft", "CRight", "DUp", "DDown", "DLeft", "DRight", "CameraReset", "LookLeft", "LookRight"
[settings] "custom_controls/lb" can't be null, only "None", "A", "B", "Z", "R", "L", "Start", "CUp", "CDown", "CLeft", "CRight", "DUp", "DDown", "DLeft", "DRight", "CameraReset", "LookLeft", "LookRight"
)");
    // Just the three good values differ from the defaults. Each refused one leaves its default,
    // and the good entry for "a" survives its bad neighbours "b" and "lb".
    Settings expected;
    expected.display.crop_overscan = true;
    expected.controls.preset = ControlsPreset::N64;
    expected.controls.custom.actions[u32(BindableButton::a)] = GameAction::Z;
    EXPECT_EQ(get_settings(), expected);

    // What the player wrote stays until he changes that very setting.
    expected.display.window_mode = WindowMode::Borderless;
    // The refused "auto" had left the default, Auto, in memory, so Original is a real change and
    // may replace the player's text.
    expected.display.resolution = Resolution::Original;
    store_settings(expected);
    // Built from the player's own text with the two changes on top, so the loop below expects
    // wrong values such as "yes" and 1 to be still there.
    json after = json::parse(text);
    after["resolution"] = "Original";
    after["window_mode"] = "Borderless";
    json now = file();
    for (const char* name : {"window_mode", "resolution", "antialiasing", "widescreen", "integer_scale", "controls"})
        EXPECT_EQ(now[name], after[name]) << name;
    EXPECT_EQ(now["custom_controls"]["b"], "Jump");
}

TEST_F(SettingsFile, NamesThatDoNotExistAreReportedAndKept) {
    // A report lists the names of the level on which the stray one stands: the buttons for
    // "select", the main names for "mine". The entry for "start" is valid and goes unmentioned.
    EXPECT_EQ(
        load(R"({"mine": 12.5, "custom_controls": {"start": "Z", "select": "Z"}})"),
        R"([settings] there is no "custom_controls/select", only a, b, x, y, lb, rb, lt, rt, start, l3, r3, dpad_up, dpad_down, dpad_left, dpad_right, right_stick, game_menus
[settings] there is no "mine", only window_mode, resolution, antialiasing, widescreen, crop_overscan, integer_scale, controls, custom_controls
)");
    EXPECT_EQ(file()["mine"], 12.5);
    EXPECT_EQ(file()["custom_controls"]["select"], "Z");
}

TEST_F(SettingsFile, IsNeverRewrittenInPlace) {
    write_text_file("settings.json", "{\"old\": 1}");
    // A hard link is a second name for the same contents. Writing in place would change what both
    // names show, while putting a new file under the old name leaves this one as it was.
    std::filesystem::create_hard_link("settings.json", "as it was");
    load_settings();
    trelix::finish_writing();
    EXPECT_EQ(read_text_file("as it was"), "{\"old\": 1}");
    EXPECT_EQ(file()["old"], 1);
}

TEST_F(SettingsFile, IsLeftAloneWhenItHoldsNoObject) {
    int kept = 0;
    // Nested 200,000 deep, where code that makes one call per level could run out of stack.
    const std::string deep = "{\"deep\": " + std::string(200000, '[') + std::string(200000, ']') + '}';
    // The first four break the JSON format or its limits: a comma too many, a comment, a number
    // too large for a double, a byte that isn't UTF-8. Then come an empty file and two valid texts
    // that are no objects.
    for (const std::string& text :
         {"{\"widescreen\": true,}"s, "{\"widescreen\": true} // wide"s, "{\"widescreen\": 1e999}"s,
          "{\"name\": \"\xff\"}"s, ""s, "[1, 2]"s, "null"s, deep}) {
        SCOPED_TRACE(text.substr(0, 40));
        const std::string said = load(text);
        EXPECT_TRUE(said.starts_with("[settings] ignoring settings.json: ")) << said;
        EXPECT_EQ(get_settings(), Settings());
        EXPECT_EQ(read_text_file("settings.json"), text);

        // The first change needs the file: the old one may still hold the player's choices.
        store_settings({.display = {.widescreen = true}});
        EXPECT_EQ(file()["widescreen"], true);
        EXPECT_EQ(file()["controls"], "PS2");
        // The number grows from round to round, from 1 to 8, so no kept copy replaces an earlier
        // one. The calls of file() above have already waited for the writing.
        EXPECT_EQ(read_text_file("settings.json.damaged-" + std::to_string(++kept)), text);
    }
}

/// The table in docs/settings.md, with one line for all rows that share their help. The default is bold.
static std::string describe_settings() {
    std::string table = "| name | what it does | values |\n|---|---|---|\n", names;
    // Collects names until the next row has another help text, then writes one line for all of
    // them with the choices of the last row.
    const auto add = [&](const Setting& setting, const Setting* next) {
        const std::string name = setting.name; // the object's is told once
        // Later names lose their object, so "custom_controls/b" becomes "b". Without a slash find
        // gives npos, and npos + 1 wraps to 0, which keeps the whole name.
        names += names.empty() ? '`' + name + '`' : " `" + name.substr(name.find('/') + 1) + '`';
        // With a std::string on one side, == compares the texts and not the addresses of two
        // character arrays.
        if (next && next->help == std::string(setting.help)) return;
        // Names are separated by spaces, so one without a space stands alone. Rows that share a
        // line can have different defaults, as "a" with B and "b" with CUp, so no choice is bold
        // there.
        const bool alone = names.find(' ') == names.npos;
        table += "| " + names + " | " + setting.help + " | ";
        for (u32 value = 0; value < setting.choices.size(); ++value) {
            const std::string name = '`' + std::string(setting.choices[value].name) + '`';
            table += (value ? ", " : "") + (alone && value == setting.get({}) ? "**" + name + "**" : name);
        }
        table += " |\n";
        names.clear();
    };
    // The last row of each table has no next one, which closes its line. Rows of the two tables
    // therefore never share a line.
    for (const std::span<const Setting> rows : {display_table(), controls_table()})
        for (size_t i = 0; i < rows.size(); ++i) add(rows[i], i + 1 < rows.size() ? &rows[i + 1] : nullptr);
    return table;
}

TEST_F(SettingsFile, IsExplained) {
    const std::string table = describe_settings();
    // Looks for the table character by character. After a change to a name, help text, choice or
    // default it has to be copied into the document from the message.
    EXPECT_NE(read_text_file(source_path("docs/settings.md")).find(table), std::string::npos)
        << "The table in docs/settings.md should be:\n"
        << table;
}

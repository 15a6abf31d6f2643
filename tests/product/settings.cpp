#include "product/settings.hpp"

#include "libtrelix/runtime.hpp"
#include "tests/product/files.hpp"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

using namespace kestrun;
using nlohmann::json;

class Settings : public testing::Test {
protected:
    Settings() { trelix::set_app_folder(std::filesystem::current_path()); }
};

TEST_F(Settings, WritesSortedIndentedText) {
    write_settings_section({{"b", 1}, {"a", {{"y", true}, {"x", "Grün"}}}});
    EXPECT_EQ(read_text_file("settings.json"), "{\n"
                                               "    \"a\": {\n"
                                               "        \"x\": \"Grün\",\n"
                                               "        \"y\": true\n"
                                               "    },\n"
                                               "    \"b\": 1\n"
                                               "}\n");
}

TEST_F(Settings, KeepsWhatASectionDoesNotName) {
    const json before = {{"mine", 12.5}, {"window_mode", "Sideways"}, {"custom_controls", {{"a", "Z"}, {"b", "Z"}}}};
    write_text_file("settings.json", before.dump());
    write_settings_section({{"custom_controls", {{"a", "B"}}}, {"controls", "N64"}});

    json after = before;
    after["custom_controls"] = {{"a", "B"}};
    after["controls"] = "N64";
    EXPECT_EQ(read_settings_json(), after);
}

TEST_F(Settings, NeverRewritesTheFileInPlace) {
    write_text_file("settings.json", "{\"old\": 1}");
    std::filesystem::create_hard_link("settings.json", "as it was");
    write_settings_section({{"new", 2}});
    EXPECT_EQ(read_text_file("as it was"), "{\"old\": 1}");
    EXPECT_EQ(read_settings_json(), json({{"old", 1}, {"new", 2}}));
}

TEST_F(Settings, IgnoresAndKeepsFilesWithoutAnObject) {
    const struct {
        const char* text;
        bool says_so;
    } cases[] = {
        {"{\"widescreen\": true,}", true},
        {"{\"widescreen\": true} // wide", true},
        {"{\"widescreen\": 1e999}", true},
        {"{\"name\": \"\xff\"}", true},
        {"", true},
        {"[1, 2]", false},
        {"null", false},
    };
    int kept = 0;
    for (const auto& [text, says_so] : cases) {
        SCOPED_TRACE(text);
        write_text_file("settings.json", text);
        testing::internal::CaptureStderr();
        EXPECT_EQ(read_settings_json(), json::object());
        EXPECT_EQ(testing::internal::GetCapturedStderr().starts_with("[settings] ignoring settings.json: "), says_so);

        write_settings_section({{"controls", "PS2"}});
        EXPECT_EQ(read_settings_json(), json({{"controls", "PS2"}}));
        EXPECT_EQ(read_text_file("settings.json.damaged-" + std::to_string(++kept)), text);
    }
}

TEST_F(Settings, SaysWhenTheFileCannotBeWritten) {
    trelix::set_app_folder(std::filesystem::current_path() / "missing");
    EXPECT_EQ(read_settings_json(), json::object());
    testing::internal::CaptureStderr();
    write_settings_section({{"controls", "PS2"}});
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "[settings] can't write " + settings_json_path().string() + "\n");
}

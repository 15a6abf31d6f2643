/*
 * Checks how the text of a manifest becomes a ModManifest or a message that names the mistake, and
 * how a mod's options are read from and written to its settings file. Both parts start from the
 * same complete manifest: the first changes copies of it and compares the message, the second uses
 * it to judge values in hand-written settings files. Changed options are visible at once but reach
 * the disk later, so tests wait for the writing to finish before they look at the file or damage
 * it.
 */
#include "libtrelix/disk.hpp"
#include "libtrelix/mods/manifest.hpp"
#include "libtrelix/mods/options.hpp"
#include "tests/libtrelix/files.hpp"
#include "tests/support/checkout.hpp"

#include <fstream>
#include <random>

using namespace trelix;
using namespace trelix::mods;

static ManifestResult read(const std::string& text) {
    return read_manifest({reinterpret_cast<const u8*>(text.data()), text.size()});
}

/// Whatever a manifest can say.
static const std::string complete = [] {
    // Read once, before the tests run; those that damage the text work on copies, so their order
    // doesn't matter.
    const Bytes bytes = content_of(source_path("tests/libtrelix/corpus/complete.json"));
    return std::string(bytes.begin(), bytes.end());
}();

TEST(ModManifests, SayEverything) {
    const auto [manifest, mistake] = read(complete);
    ASSERT_TRUE(manifest) << mistake;
    EXPECT_EQ(manifest->version, (Version{1, 2, 0, ""}));
    EXPECT_EQ(manifest->dependencies.at("*"), (Version{0, 3, 0, ""}));
    EXPECT_EQ(manifest->dependencies.at("sound_tools"), Version());
    // A choice is kept as its index: the default "badly" is the second of "Well" and "Badly",
    // found whatever the case.
    EXPECT_EQ(manifest->options[0].default_value, ConfigValue(u32(1)));
    EXPECT_EQ(manifest->options[2].default_value, ConfigValue(false));

    const NativeCode& code = *manifest->native;
    // The declarations refer to functions by index into code.functions; at() throws if an index
    // lies outside.
    const auto name = [&](u32 function) { return code.functions.at(function); };
    const auto& all = code.declarations;
    EXPECT_EQ(name(all.exported_functions.at(0).function_index), "greet");
    EXPECT_EQ(all.dependencies.at(all.import_symbols.at(0).dependency_index), "*");
    EXPECT_EQ(code.routines.at(0).value, 0x80027470u);
    EXPECT_EQ(all.replacements.at(1).host_vram, 0x80027474u);
    // The same field means "force" in a replacement and "after" in a hook.
    EXPECT_TRUE(all.replacements.at(1).flag && !all.replacements.at(0).flag);
    EXPECT_EQ(all.hooks.at(1).host_vram, 0x8004BA40u);
    EXPECT_TRUE(all.hooks.at(1).flag && !all.hooks.at(0).flag);
    EXPECT_EQ(name(code.addresses.at(0).value), "my_update");
    EXPECT_EQ(all.callbacks.size(), 2u);
}

TEST(ModManifests, NameTheirMistake) {
    // Each case replaces one piece of the complete text; the message begins with the path to the
    // value at fault.
    const struct {
        const char *from, *to, *mistake;
    } cases[]{
        {"\"id\": \"softer_steps\",", "", "id: is missing"},
        {"softer_steps", "softer/steps", "id: may only consist of a-z, A-Z, 0-9, _ and -"},
        {"\"1.2.0\"", "\"1.2\"", "version: \"1.2\" is no version like 1.2.0"},
        {"\"1.2.0\"", "1.2", "version: must be a text"},
        {"\"Ann\"", "[]", "author: must be a text"},
        {"\"0.3.0\"", "\"new\"", "dependencies.*: \"new\" is no version like 1.2.0"},
        {"\"Badly\"]", "\"badly\", \"BADLY\"]", "options[0].choices[2]: \"BADLY\" stands there twice"},
        {"[\"Well\", \"Badly\"]", "[]", "options[0].choices: there are none"},
        {"\"default\": \"badly\"", "\"default\": \"so so\"", "options[0].default: \"so so\" is none of the choices"},
        {"\"default\": 4", "\"default\": 11", "options[1].default: lies outside of min and max"},
        {"\"step\": 0.5", "\"step\": 0", "options[1].step: must be more than 0"},
        {"\"max\": 10", "\"max\": 0", "options[1].max: is less than min"},
        {"{\"hearing\": [", "{\"reach\": [", "options[1].when.reach: is no other option"},
        {"[\"Badly\"]}", "[3]}", "options[1].when.hearing[0]: must be a text"},
        {"\"alarm\"", "\"Reach\"", "options[2].id: another option has it, too"},
        {"\"switch\"", "\"lever\"", "options[2].type: \"lever\" is none of switch, choice, number and text"},
        {"\"library\": \"code\",", "", "native.library: is missing"},
        {"\"0x80027474\"", "\"80027474\"", "native.replacements.80027474: \"80027474\" is no address like 0x80027470"},
        {"\"force\": true", "\"force\": 1", "native.replacements.0x80027474.force: must be true or false"},
        {"\"after\": true", "\"after\": 1", "native.hooks[1].after: must be true or false"},
        {"[\"greet\"]", "\"greet\"", "native.exports: must be a list"},
    };
    for (const auto& c : cases) {
        std::string text = complete;
        // Only the first occurrence is replaced, so `from` must be specific enough. If it no
        // longer occurs in the file, replace() throws instead of testing an unchanged manifest.
        text.replace(text.find(c.from), std::strlen(c.from), c.to);
        EXPECT_EQ(read(text).mistake, c.mistake);
    }
    std::string many = complete, routines;
    // The names differ and the address is valid, so that their number is the only mistake.
    // Comparing all of them in pairs would take over 8 billion steps, so the limit has to apply
    // first.
    for (int i = 0; i < 130'000; ++i) routines += "\"r" + std::to_string(i) + "\": \"0x80027470\", ";
    many.insert(many.find("\"object_alloc\""), routines);
    EXPECT_EQ(read(many).mistake, "native.routines: has more than 10000 entries") << "which takes no minute to find";

    // Nothing, an open end, the wrong type at the top, bytes that aren't UTF-8, and half a
    // manifest. The million open brackets would exhaust the stack of a parser that recurses
    // without a limit.
    for (const std::string& text : {std::string(), std::string("{"), std::string("[]"), std::string("\xFF\xFE"),
                                    std::string(1 << 20, '['), complete.substr(0, complete.size() / 2)}) {
        const auto [manifest, mistake] = read(text);
        EXPECT_FALSE(manifest || mistake.empty()) << text.substr(0, 10);
    }
}

// Expects no particular result, as damaged text may still be valid; it fails only if reading
// crashes or throws. The fixed seed gives the same texts on each run, so a failure can be
// repeated.
TEST(ModManifests, SurviveRandomDamage) {
    std::mt19937 random(1);
    const int rounds = std::getenv("KESTRUN_LONG_TESTS") ? 300'000 : 3'000;
    for (int i = 0; i < rounds; ++i) {
        std::string text = complete;
        // Makes one to four changes: either one character becomes one of the 11 that matter to
        // JSON, or up to 19 are cut out. At most 76 go in all, so the text never runs empty and
        // the modulo is defined.
        for (u32 n = random() % 4 + 1; n; --n)
            if (const size_t at = random() % text.size(); random() % 2) text[at] = "{}[]\",:0e-\\"[random() % 11];
            else text.erase(at, random() % 20);
        read(text);
    }
}

struct ModOptions : testing::Test {
    const std::filesystem::path folder = fresh_app_folder(), file = folder / "mod_config/softer_steps.json";
    const ModManifest mod = *read(complete).manifest;

    // The stream is a temporary that closes at the end of its statement, so the text is on file
    // before load_options reads it.
    void write(const char* text) {
        create_directories(file.parent_path());
        std::ofstream(file) << text;
        load_options(mod);
    }
};

TEST_F(ModOptions, TakeFromTheFileWhatFits) {
    // What doesn't fit gives the default: 10 is still within the range of "reach", while 10.1 and
    // the text "10" both give 4. An option that doesn't exist gives an empty value.
    const struct {
        const char *text, *option;
        ConfigValue value;
    } cases[]{
        {"{}", "hearing", u32(1)},
        {"{}", "REACH", 4.0},
        {"{}", "cry", std::string("Halt!")},
        {"{}", "other", {}},
        {R"({"hearing": "well"})", "hearing", u32(0)},
        {R"({"hearing": "hm"})", "hearing", u32(1)},
        {R"({"hearing": 0})", "hearing", u32(1)},
        {R"({"reach": 10})", "reach", 10.0},
        {R"({"reach": 10.1})", "reach", 4.0},
        {R"({"reach": "10"})", "reach", 4.0},
        {R"({"alarm": true})", "alarm", true},
        {R"({"alarm": 1})", "alarm", false},
        {"[]", "alarm", false},
        {"{", "alarm", false},
    };
    for (const auto& c : cases) {
        write(c.text);
        EXPECT_TRUE(get_option(mod, c.option) == c.value) << c.text << " " << c.option;
    }
}

TEST_F(ModOptions, KeepWhatWasSet) {
    // "theirs" is no option of the mod, but must still be in the file after others were set.
    write(R"({"theirs": 5, "hearing": "badly"})");
    EXPECT_EQ(get_option_relevance(mod), (std::vector{true, true, true, true}));
    EXPECT_TRUE(set_option(mod, "Hearing", u32(0)));
    // One entry per option in the manifest's order. The second, "reach", depends on "hearing"
    // being "Badly", which index 0 has just changed to "Well".
    EXPECT_EQ(get_option_relevance(mod), (std::vector{true, false, true, true})) << "distance matters to bad ears only";
    EXPECT_TRUE(set_option(mod, "reach", 4.5));
    EXPECT_TRUE(get_option(mod, "reach") == ConfigValue(4.5)) << "at once";

    // Refused are an index past the two choices, numbers and texts that don't fit, and an unknown
    // option; the file compared below shows that none of them left a trace.
    EXPECT_FALSE(set_option(mod, "hearing", u32(2)));
    EXPECT_FALSE(set_option(mod, "reach", 0.5));
    EXPECT_FALSE(set_option(mod, "reach", std::string("4")));
    EXPECT_FALSE(set_option(mod, "cry", std::string(1001, 'a')));
    EXPECT_FALSE(set_option(mod, "missing", u32(0)));
    finish_writing();
    const Bytes bytes = content_of(file);
    std::string text(bytes.begin(), bytes.end());
    std::erase_if(text, [](char c) { return std::isspace(c); });
    // The choice is saved by its name, not as index 0, and "cry" and "alarm" are absent because
    // they were never set.
    EXPECT_EQ(text, R"({"theirs":5,"hearing":"Well","reach":4.5})");
}

TEST_F(ModOptions, ComeBackFromTheVersionBefore) {
    const std::filesystem::path elsewhere = folder / "elsewhere.json";
    for (const bool is_link : {false, true}) {
        // From the second round on, the settings file is a link to a file elsewhere, which doesn't
        // exist until the first write goes through the link.
        if (is_link) remove(file), create_symlink(elsewhere, file);
        for (const char* damage : {"lost", "", "{"}) {
            write("{}");
            for (const double reach : {4.5, 5.0}) {
                EXPECT_TRUE(set_option(mod, "reach", reach));
                // Waiting after each value makes them two separate versions of the file. Once the
                // one with 5.0 is damaged, the one before it holds 4.5, which also differs from
                // the default of 4.
                finish_writing();
            }
            // Removes the link's target, not the link. The options are loaded by hand here, which
            // write() does in the other cases.
            if (damage == std::string_view("lost")) remove(is_link ? elsewhere : file), load_options(mod);
            else write(damage);
            EXPECT_TRUE(get_option(mod, "reach") == ConfigValue(4.5)) << "link " << is_link << " with " << damage;
        }
    }
}

/*
 * Tests the settings of the user as they go to a stream of JSON and back, and the validation that
 * brings them into range. Reading starts from the defaults, so neither earlier values nor half of
 * a faulty text survive in the result. Reading and validating are separate steps, each tested by
 * itself.
 */
#include "renderer/common/user_configuration.hpp"

#include <functional>
#include <sstream>

using namespace Ulvo;

static bool read(UserConfiguration& configuration, const std::string& text) {
    std::istringstream stream(text);
    return readUserConfiguration(configuration, stream);
}

TEST(UserConfiguration, ComesBackFromItsFile) {
    UserConfiguration written;
    written.graphicsAPI = GraphicsAPI::Vulkan;
    written.displayBuffering = DisplayBuffering::Triple;
    written.resolutionMultiplier = 3.7;
    written.upscale2D = Upscale2DMode::All;
    written.developerMode = true;
    std::stringstream file;
    ASSERT_TRUE(writeUserConfiguration(written, file));
    EXPECT_TRUE(file.str().starts_with("{\n    \"configuration\": {\n        \"antialiasing\": \"None\",\n"));
    // 16 / 9 as a float, written with the digits of a double.
    EXPECT_NE(file.str().find("\"aspectTarget\": 1.7777777910232544,"), std::string::npos);
    // Buffering is written as a number, unlike antialiasing above, which is written by name.
    EXPECT_NE(file.str().find("\"displayBuffering\": 1,"), std::string::npos);
    EXPECT_EQ(file.str().find("crop"), std::string::npos);

    UserConfiguration readBack;
    ASSERT_TRUE(readUserConfiguration(readBack, file));
    EXPECT_EQ(readBack, written);
}

TEST(UserConfiguration, ReadsWhatIsThere) {
    using Change = std::function<void(UserConfiguration&)>;
    // Each text is paired with the one change it makes to the defaults. Whatever follows the
    // object is ignored, an API that isn't known by its exact name becomes D3D12, 2.9 loses its
    // fraction and true counts as 1.
    const std::pair<const char*, Change> cases[] = {
        {R"({})", [](auto&) {}},
        {R"({"configuration": {}} and more)", [](auto&) {}},
        {R"({"configuration": {"graphicsAPI": "vulkan"}})", [](auto& c) { c.graphicsAPI = GraphicsAPI::D3D12; }},
        {R"({"configuration": {"graphicsAPI": 1}})", [](auto& c) { c.graphicsAPI = GraphicsAPI::D3D12; }},
        {R"({"configuration": {"downsampleMultiplier": 2.9}})", [](auto& c) { c.downsampleMultiplier = 2; }},
        {R"({"configuration": {"refreshRateTarget": true}})", [](auto& c) { c.refreshRateTarget = 1; }},
    };
    for (const auto& [text, change] : cases) {
        UserConfiguration configuration, expected;
        configuration.developerMode = true; // what isn't in the file is the default
        change(expected);
        EXPECT_TRUE(read(configuration, text)) << text;
        EXPECT_EQ(configuration, expected) << text;
    }
}

TEST(UserConfiguration, FaultyTextLeavesTheDefaults) {
    // The last text has a good setting before the faulty one, and the good one must not be kept
    // either.
    for (const char* text :
         {"", "{", "[1]", R"({"configuration": 5})", R"({"configuration": {"displayBuffering": true}})",
          R"({"configuration": {"displayBuffering": 1e300}})",
          R"({"configuration": {"developerMode": true, "threePointFiltering": 1}})"}) {
        UserConfiguration configuration;
        // Set beforehand to show that a failed read also wipes what was there.
        configuration.refreshRateTarget = 90;
        testing::internal::CaptureStderr();
        EXPECT_FALSE(read(configuration, text)) << text;
        EXPECT_TRUE(testing::internal::GetCapturedStderr().starts_with("JSON parsing error: ")) << text;
        EXPECT_EQ(configuration, UserConfiguration()) << text;
    }
}

TEST(UserConfiguration, ValidationBringsEverythingIntoRange) {
    UserConfiguration c;
    // The defaults must already be valid, or validating would change them.
    c.validate();
    EXPECT_EQ(c, UserConfiguration());

    c.graphicsAPI = GraphicsAPI::Metal;
    // Enumerators can hold numbers that have no name. Here 7 ends up as Triple and -1 as None.
    c.displayBuffering = DisplayBuffering(7);
    c.antialiasing = Antialiasing(-1);
    c.resolutionMultiplier = 64;
    c.downsampleMultiplier = 0;
    c.aspectTarget = 0;
    c.refreshRateTarget = 5000;
    c.validate();
    EXPECT_EQ(c.graphicsAPI, GraphicsAPI::Automatic);
    EXPECT_EQ(c.displayBuffering, DisplayBuffering::Triple);
    EXPECT_EQ(c.antialiasing, Antialiasing::None);
    EXPECT_EQ(c.resolutionMultiplier, 32);
    EXPECT_EQ(c.downsampleMultiplier, 1);
    // The lower limit is 0.1 as a float, so it isn't equal to the double 0.1.
    EXPECT_EQ(c.aspectTarget, 0.10000000149011612);
    EXPECT_EQ(c.refreshRateTarget, 1000);
}

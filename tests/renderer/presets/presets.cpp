/*
 * Follows presets from JSON text to their effect on a frame. Text goes in through readJson and out
 * through writeJson, libraries do the same for whole files, and matchesKey decides which draw
 * calls a preset is for. applyTo joins these: a matching draw call preset names a material preset,
 * which in turn names a light preset, and the outcome lands in the frame's materials, lights and
 * draw calls.
 */
#include "platform/json.hpp"
#include "renderer/common/other_mode.hpp"
#include "renderer/presets/frame_presets.hpp"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

using namespace Ulvo;
using nlohmann::json;

namespace {

// A refusal by readJson is reported with its text but doesn't stop the test, which goes on with
// what was read.
template <class Preset> Preset read(const char* text) {
    Preset preset;
    EXPECT_TRUE(preset.readJson(json::parse(text))) << text;
    return preset;
}

template <class Preset> json written(const Preset& preset) {
    json json;
    preset.writeJson(json);
    return json;
}

// A Change is the number of a bit in enabledAttributes; the shift is done in 64 bits, so numbers
// above 31 work too.
constexpr uint64_t bit(Change part) { return uint64_t(1) << uint32_t(part); }

} // namespace

TEST(Presets, ReadWhatTheyWrite) {
    const char* texts[]{
        R"({"enabled": true, "presets": 1, "giDiffuseStrength": 2.5, "ambientBaseColor": [1, 2, 3, 4]})",
        "{}",
    };
    for (const char* text : texts) {
        const json scene = written(read<PresetScene>(text));
        // The writing is compared with a second one, not with the text, which may lack fields or
        // have some that aren't kept.
        EXPECT_EQ(written(read<PresetScene>(scene.dump().c_str())), scene);
    }
    const auto scene = read<PresetScene>(texts[0]);
    // The fourth number in the text is ignored.
    EXPECT_EQ(scene.ambientBaseColor, (float3{1, 2, 3}));
    EXPECT_EQ(scene.tonemapExposure, 0) << "what a file lacks isn't what a new preset has";
    EXPECT_EQ(PresetScene().tonemapExposure, 0.35f);

    const auto material = read<PresetMaterial>(R"({"description": {"roughnessFactor": 0.5, "enabledAttributes": 16}})");
    EXPECT_FALSE(material.enabled);
    // Here an absent field does get a default that isn't 0, unlike the scene's exposure.
    EXPECT_EQ(material.description.specularColor, (float3{1, 1, 1}));
    EXPECT_EQ(written(read<PresetMaterial>(written(material).dump().c_str())), written(material));
    EXPECT_FALSE(PresetMaterial().readJson(json::object()));

    // Entries whose name is empty or absent are dropped, which leaves one of three.
    const auto lights = read<PresetLights>(R"({"lights": [{"name": "a", "description": {}, "enabled": true},
                                                          {"name": ""}, {"description": {}}]})");
    ASSERT_EQ(lights.lights.size(), 1u);
    EXPECT_EQ(lights.lights.at("a").description.direction, (float3{0, -10, 0}));
    EXPECT_EQ(written(PresetLights())["lights"], json::array()) << "or it would be left out when it is read";

    // The combiner comes as one number: 4294967298 is 2^32 + 2, so the low half is 2 and the high
    // half 1. Where no mask is given, every bit of otherModeL counts.
    const auto old = read<PresetDrawCall>(R"({"filter": {"combine": 4294967298, "enabledAttributes": 128}})");
    EXPECT_EQ(old.filter.combineL, 2u);
    EXPECT_EQ(old.filter.combineH, 1u);
    EXPECT_EQ(written(old)["mask"]["otherModeL"], UINT32_MAX);
    EXPECT_EQ(written(read<PresetDrawCall>(written(old).dump().c_str())), written(old));
}

TEST(Presets, LibrariesSurviveBadFilesAndFullDisks) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "preset_libraries";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    const auto file = folder / "lights.json";

    PresetLibrary<PresetLights> lights;
    EXPECT_TRUE(lights.saveToFile(file));
    lights["none"], lights["lamp"].lights["a"].description.pointRadius = 7;
    PresetLibrary<PresetLights> others;
    EXPECT_TRUE(others.loadFromFile(file)) << "an empty one";
    EXPECT_TRUE(lights.saveToFile(file));
    others["other"];
    // Loading adds to a library that has entries: other stays, none and lamp join it, which makes
    // three.
    EXPECT_TRUE(others.loadFromFile(file));
    EXPECT_EQ(others.size(), 3u);
    EXPECT_EQ(others["lamp"].lights["a"].description.pointRadius, 7);

    testing::internal::CaptureStderr();
    EXPECT_FALSE(lights.loadFromFile(folder / "missing"));
    EXPECT_FALSE(lights.saveToFile(folder / "missing" / "file"));
    // On Linux /dev/full is a device and not a folder, so nothing can be opened below it.
    EXPECT_FALSE(lights.saveToFile("/dev/full/file"));
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Unable to open file at "), std::string::npos);
    EXPECT_TRUE(others.loadFromFile(file));

    // A file that can't be opened gives false, but one with wrong content throws, be it broken
    // text, a wrong type, a missing name or a position of one number.
    for (const char* text :
         {"", "{", "[]", "5", R"({"presets": [{}]})", R"({"presets": [{"name": 1}]})",
          R"({"presets": [{"name": "a", "lights": [{"name": "b", "description": 5}]}]})",
          R"({"presets": [{"name": "a", "lights": [{"name": "b", "description": {"position": [1]}}]}]})"}) {
        std::ofstream(file) << text;
        EXPECT_THROW(others.loadFromFile(file), json::exception) << text;
    }
}

TEST(Presets, LibrariesTakeTheirOwnKindOnly) {
    // The library is taken by value, so each attempt has its own. A file of another kind may be
    // refused with invalid_argument or leave the library empty; other exceptions get out and fail
    // the test.
    const auto read = []<class Library>(Library library, const json& json) {
        try {
            library.readJson(json);
            return library.size() == 1;
        } catch (const std::invalid_argument&) {
            return false;
        }
    };
    Presets presets;
    // The same name everywhere, so that it can't be what tells the kinds apart.
    presets.scenes["a"], presets.materials["a"], presets.lights["a"], presets.drawCalls["a"];
    json files[4];
    presets.scenes.writeJson(files[0]), presets.materials.writeJson(files[1]);
    presets.lights.writeJson(files[2]), presets.drawCalls.writeJson(files[3]);
    for (int i = 0; i < 4; ++i) {
        SCOPED_TRACE(i);
        EXPECT_EQ(read(PresetLibrary<PresetScene>(), files[i]), i == 0);
        EXPECT_EQ(read(PresetLibrary<PresetMaterial>(), files[i]), i == 1);
        EXPECT_EQ(read(PresetLibrary<PresetLights>(), files[i]), i == 2);
        EXPECT_EQ(read(PresetLibrary<PresetDrawCall>(), files[i]), i == 3);
    }
}

TEST(Presets, InfiniteNumbersDontSpoilAFile) {
    PresetLights lights;
    // JSON has no infinity, and null is written for it. Inside the position null is read as 0 and
    // the other numbers stay; the radius gets its default.
    lights.lights["a"].description = {.position = {INFINITY, 2, 3}, .attenuationRadius = INFINITY};
    const auto again = read<PresetLights>(written(lights).dump().c_str()).lights.at("a").description;
    EXPECT_EQ(again.position, (float3{0, 2, 3}));
    EXPECT_EQ(again.attenuationRadius, 500) << "as if it were absent";
}

TEST(Presets, DrawCallsAreRecognisedByWhatCounts) {
    struct Case {
        const char* name;
        uint64_t parts;
        DrawCallKey filter, key;
        bool matches;
    };
    // Swapped textures still match, but one more doesn't, and 1, 0, 2 isn't taken for 1, 2. For
    // the combiner an equal low half is enough.
    const Case cases[]{
        {"nothing counts", 0, {.combineL = 1}, {.combineL = 2, .combineH = 3}, true},
        {"textures in another order", bit(Change::Texture), {.tmemHashes = {1, 2}}, {.tmemHashes = {2, 1}}, true},
        {"one texture more", bit(Change::Texture), {.tmemHashes = {1}}, {.tmemHashes = {1, 2}}, false},
        {"a gap in the filter", bit(Change::Texture), {.tmemHashes = {1, 0, 2}}, {.tmemHashes = {1, 2}}, false},
        {"half a combiner", bit(Change::Combine), {.combineL = 1, .combineH = 1}, {.combineL = 1, .combineH = 2}, true},
        {"another combiner",
         bit(Change::Combine),
         {.combineL = 1, .combineH = 1},
         {.combineL = 2, .combineH = 2},
         false},
        {"a bit that counts", bit(Change::OtherMode), {.otherModeL = 1}, {.otherModeL = 2}, false},
        {"a bit that doesn't", bit(Change::OtherMode), {.otherModeL = 1}, {.otherModeL = 3}, true},
        {"geometry", bit(Change::GeometryMode), {.geometryMode = 4}, {}, false},
    };
    for (const Case& c : cases) {
        PresetDrawCall preset;
        preset.filter = c.filter;
        // Bits outside the mask are left out of the comparison: with 1 for otherModeL, 1 and 3
        // agree in the bit that counts, while 1 and 2 don't.
        preset.mask = {.otherModeL = 1, .geometryMode = 4, .enabledAttributes = c.parts};
        EXPECT_EQ(preset.matchesKey(c.key), c.matches) << c.name;
    }
}

TEST(Presets, GiveDrawCallsMaterialsAndLights) {
    WorkloadDrawData frame;
    frame.worldTransforms.resize(2);
    frame.worldTransforms[1] = identityMatrix;
    frame.worldTransforms[1][3] = {10, 20, 30, 1};
    frame.startFramebufferPair(0x1000, 0, 2, 320, 0);
    frame.currentFramebufferPair().addProjection(0, ProjectionType::Perspective);
    DrawCall call;
    call.minWorldIndex = call.maxWorldIndex = 1;
    call.otherMode = OtherModeL::DepthCompare;
    call.rdpParams.primColor = {0.5f, 1, 1, 0};
    frame.currentFramebufferPair().addDrawCall(call);
    // The two calls differ in this alone; 5 has the low half 5 and the high half 0.
    call.combine = 5;
    frame.currentFramebufferPair().addDrawCall(call);
    // applyTo changes the draw calls in place, so this reference shows the result each time.
    const auto& calls = frame.framebufferPairs[0].projections[0].drawCalls;

    Presets presets;
    presets.applyTo(frame);
    EXPECT_TRUE(frame.materials.empty());

    auto& light = presets.lights["lamp"].lights["a"];
    light = {{.position = {1, 2, 3}, .diffuseColor = {1, 1, 1}, .attenuationRadius = 100}, true};
    presets.lights["lamp"].lights["off"].enabled = false;
    presets.lights["lamp"].enabled = false; // in the scene, not on materials
    auto& rough = presets.materials["rough"];
    rough.description.roughnessFactor = 0.25f, rough.description.uvDetailScale = 9;
    // Chooses the roughness but not the detail scale, whose 9 must therefore stay out of the
    // frame.
    rough.enabledAttributes = 0x10;
    rough.lightPresetName = "lamp", rough.lightScale = 2, rough.lightPrimColorTint = 1;
    rough.interpolationEnabled = false;
    presets.materials["rougher"] = rough;
    presets.materials["rougher"].description.roughnessFactor = 0.5f;
    // All three match the second call. The last one names a material that doesn't exist, which
    // must be passed over without spoiling the others.
    for (const char* name : {"rougher", "rough", "missing"}) {
        PresetDrawCall& preset = presets.drawCalls[name];
        preset.filter.combineL = 5;
        preset.mask.enabledAttributes = bit(Change::Combine);
        preset.materialPresetName = name;
    }
    // The call's high half is 0, so these match by the low half alone.
    presets.drawCalls["rough"].filter.combineH = presets.drawCalls["rougher"].filter.combineH = 1;
    presets.drawCalls["missing"].filter.combineH = 1;
    presets.applyTo(frame);
    ASSERT_EQ(frame.materials.size(), 2u);
    EXPECT_EQ(frame.materials[0].roughnessFactor, 0);
    EXPECT_EQ(frame.materials[1].roughnessFactor, 0.5f) << "the later name counts";
    EXPECT_EQ(frame.materials[1].uvDetailScale, 1) << "that isn't chosen";
    EXPECT_TRUE(calls[0].interpolationEnabled);
    EXPECT_FALSE(calls[1].interpolationEnabled);
    // One light is switched on, but rough and rougher both match the second call and both name
    // lamp.
    ASSERT_EQ(frame.sceneLights.size(), 2u);
    // (1, 2, 3) times the scale of 2 is (2, 4, 6), and the transform adds (10, 20, 30). The radius
    // doubles as well, and the full tint multiplies the white light by primColor, hence 0.5 in
    // red.
    EXPECT_EQ(frame.sceneLights[0].position, (float3{12, 24, 36}));
    EXPECT_EQ(frame.sceneLights[0].attenuationRadius, 200);
    EXPECT_EQ(frame.sceneLights[0].diffuseColor, (float3{0.5f, 1, 1}));

    // The same frame once more, as while the picture stands still.
    presets.drawCalls.clear();
    presets.lights["lamp"].enabled = true;
    // Applying has to undo what the last time left: the materials go, interpolation is on again,
    // and the two lights are replaced, not added to. The one light now comes from lamp itself, so
    // it is neither moved, scaled nor tinted.
    presets.applyTo(frame);
    EXPECT_TRUE(frame.materials.empty());
    EXPECT_TRUE(calls[1].interpolationEnabled);
    ASSERT_EQ(frame.sceneLights.size(), 1u);
    EXPECT_EQ(frame.sceneLights[0], light.description);
}

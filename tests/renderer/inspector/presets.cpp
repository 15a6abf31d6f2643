/// The windows for presets, used without a screen: a context of Dear ImGui, and a mouse that the test moves.
#include "renderer/inspector/preset_windows.hpp"

#include <gtest/gtest.h>
#include <imgui.h>

#include <fstream>

using namespace Ulvo;

namespace {

// Gives each test a context of its own. No ini file is read or written, so windows start at their
// default places and the pixel coordinates in the tests hold. The font atlas is built by hand,
// since there is no render backend to do it before the first NewFrame.
class InspectorFrames : public testing::Test {
protected:
    InspectorFrames() {
        ImGui::CreateContext();
        ImGuiIO& io = ImGui::GetIO();
        io.IniFilename = nullptr;
        io.DisplaySize = {800, 600};
        io.Fonts->Build();
    }
    ~InspectorFrames() override { ImGui::DestroyContext(); }

    // Runs one whole frame. The mouse is set before NewFrame, which compares it with the frame
    // before to notice presses and releases, so a click takes several calls.
    template <class Draw> void frame(float2 mouse, bool pressed, Draw draw) {
        ImGuiIO& io = ImGui::GetIO();
        io.MousePos = {mouse.x, mouse.y};
        io.MouseDown[0] = pressed;
        io.DeltaTime = 1 / 60.0f;
        ImGui::NewFrame();
        draw();
        ImGui::Render();
    }
};

/// From (0, 0, 100) along -z; what is 100 away and 100 to the side is at the picture's edge.
const Gizmos::Scene scene{translationMatrix({0, 0, -100}),
                          {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, -1}, {0, 0, -2, 0}}},
                          {100, 0},
                          {600, 600}};

} // namespace

// A number at the end is counted up at its own width until the name is free: point_01 passes over
// the taken point_02 and gives point_03. The base lamp gets _001, as lamp_000 is taken.
TEST(LightNames, CountUp) {
    std::map<std::string, PresetLights::LightEntry> lights;
    for (const char* name : {"point_00", "point_02", "lamp_000", "x"}) lights[name];
    const std::pair<const char*, const char*> cases[]{
        {"point_00", "point_01"},
        {"point_01", "point_03"},
        {"point_09", "point_10"},
        {"point_99", "point_100"},
        {"lamp", "lamp_001"},
        {"99", "00"},
        {"", "_000"},
    };
    for (const auto& [base, name] : cases) EXPECT_EQ(makeUniqueLightName(lights, base), name) << base;
}

// Four bytes hold three and the terminator, and ä takes two in UTF-8: abä would be cut inside the
// ä, so that is dropped whole, while aä just fits. The buffer is used again for each text, so the
// empty one has to end what aä left there.
TEST(TextBuffers, KeepCharactersWhole) {
    std::array<char, 4> buffer;
    for (const auto& [text, kept] : {std::pair("abcd", "abc"), {"abä", "ab"}, {"aä", "aä"}, {"", ""}, {"äää", "ä"}}) {
        fillTextBuffer(buffer, text);
        EXPECT_STREQ(buffer.data(), kept) << text;
    }
}

TEST_F(InspectorFrames, PointsAreDraggedAlongAnAxis) {
    Gizmos gizmos;
    float3 point{0, 0, 0};
    const auto drag = [&](float x, float y, bool pressed) {
        frame({x, y}, pressed, [&] {
            gizmos.begin(scene);
            gizmos.translate(point);
        });
    };
    drag(415, 300, false); // on the x axis: 3 pixels a unit, from the middle
    drag(415, 300, true);
    // 60 pixels to the right make 20 units; the 30 pixels down must not take the point off its
    // axis.
    drag(475, 330, true);
    EXPECT_NEAR(point.x, 20, 0.5);
    EXPECT_EQ(point.y, 0);
    EXPECT_EQ(point.z, 0);
    drag(475, 330, false);
    drag(600, 300, true); // beside the arrows
    EXPECT_NEAR(point.x, 20, 0.5);

    // The mouse is still at x = 600, 200 pixels from the middle, so its ray crosses z = 0 at x =
    // 66.7. The last point lies on the same line, extended backwards through the camera.
    EXPECT_TRUE(intersects(gizmos.cursorRay(), {66, 0, 0}, 2));
    EXPECT_FALSE(intersects(gizmos.cursorRay(), {60, 0, 0}, 2));
    EXPECT_FALSE(intersects(gizmos.cursorRay(), {-66, 0, 200}, 2)) << "behind the camera";
}

TEST_F(InspectorFrames, ValuesOfMaterialsTakeTheRestOfTheirLine) {
    ImGui::GetIO().DisplaySize = {1280, 960};
    Presets presets;
    PresetMaterial& material = presets.materials["mine"];
    material.enabledAttributes = 0x10;
    FileRequests files;
    PresetWindows windows{presets, files};
    Gizmos gizmos;
    const auto mouse = [&](float x, float y, bool pressed) {
        frame({x, y}, pressed, [&] {
            gizmos.begin({});
            windows.draw(gizmos);
        });
    };
    const auto click = [&](float x, float y) {
        for (const bool pressed : {false, false, true, false}) mouse(x, y, pressed); // it comes to rest first
    };
    click(612, 100); // the window's arrow
    click(640, 168); // the preset
    constexpr float roughness = 168 + 4 * 23;
    mouse(1240, roughness, false);
    // The press has to land in the number's field, 40 pixels from the display's right edge;
    // otherwise the pulls to 1200 and 1270 change nothing.
    mouse(1240, roughness, true);
    mouse(1200, roughness, true);
    mouse(1270, roughness, true);
    EXPECT_GT(material.description.roughnessFactor, 0);
}

TEST_F(InspectorFrames, LibrariesComeFromFilesThatAreRight) {
    Presets presets;
    presets.materials["mine"];
    FileRequests files;
    PresetLibraryInspector<PresetMaterial> list;
    const std::string path = testing::TempDir() + "materials.json";
    files.choose = [&](auto, auto) { return path; };
    const auto click = [&](float x) { // one of the buttons at the bottom
        // A button acts on release, hence the last frame. What it asked for is done by carryOut
        // after the frames, outside the drawing.
        for (const bool pressed : {false, true, false})
            frame({x, 550}, pressed, [&] {
                ImGui::SetNextWindowPos({0, 0});
                ImGui::SetNextWindowSize({800, 600});
                ImGui::Begin("list");
                list.drawList(presets.materials, files);
                ImGui::End();
            });
        files.carryOut();
    };
    // The temporary stream closes at the end of the statement, so the text is in the file before
    // the click.
    std::ofstream(path) << "{";
    click(130);
    EXPECT_TRUE(presets.materials.contains("mine")) << "a bad file takes nothing away";
    std::ofstream(path) << R"({"presets": [{"name": "theirs", "description": {}}]})";
    click(130);
    EXPECT_TRUE(presets.materials.contains("theirs"));
    EXPECT_FALSE(presets.materials.contains("mine"));
    // Loading replaced the list instead of adding to it, so with this one there are two presets to
    // save.
    presets.materials["new"];
    click(230);
    PresetLibrary<PresetMaterial> saved;
    EXPECT_TRUE(saved.loadFromFile(path));
    EXPECT_EQ(saved.size(), 2u);
}

TEST_F(InspectorFrames, WhatIsTypedStaysWithItsLight) {
    ImGui::GetIO().DisplaySize = {1280, 960};
    Presets presets;
    auto &mine = presets.lights["mine"].lights, &theirs = presets.lights["theirs"].lights;
    mine["a"].description.position = {-50, 0, 0};
    mine["b"].description.position = {0, 50, 0};
    theirs["c"];
    FileRequests files;
    PresetWindows windows{presets, files};
    Gizmos gizmos;
    const auto click = [&](float x, float y) {
        for (const bool pressed : {false, false, true, false})
            frame({x, y}, pressed, [&] {
                gizmos.begin(scene);
                windows.draw(gizmos);
            });
    };
    click(612, 100); // the window's arrow
    click(700, 127); // the tab
    constexpr float first = 151, row = 23;
    click(680, first + row); // theirs
    click(680, first);       // mine
    // With mine chosen, its light a stands in the second row, where theirs was before.
    click(680, first + row); // a
    constexpr float name = first, radius = first + 4 * row;
    click(960, radius), click(960, radius); // twice, to type
    // The character waits for the next frame, the first of the click on b, and so reaches the
    // field while a is still chosen.
    ImGui::GetIO().AddInputCharacter('7');
    // b is 50 up, thus 150 pixels above the middle at (400, 300). Choosing it ends the typing, and
    // the 7 must go to a, for which the field was opened.
    click(400, 150); // b, in the scene
    EXPECT_EQ(mine["a"].description.attenuationRadius, 7);
    EXPECT_EQ(mine["b"].description.attenuationRadius, 0);
    // Now b's name is being edited when c, a light of the other preset, is chosen; ending the edit
    // must not rename c.
    click(960, name);
    click(400, 300); // c
    EXPECT_TRUE(theirs.contains("c")) << "it has another name now";
}

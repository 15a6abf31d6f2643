/*
 * Draws ImGui's draw lists with ImguiRenderer into a small texture and compares the pixels with
 * what was asked for. draw() runs one whole ImGui frame, records it over a cleared grey and reads
 * the result back into picture, which pixel() looks into until the next draw. The context has to
 * exist before the renderer, which takes its fonts, and is destroyed after it.
 */
#include "renderer/app/imgui_renderer.hpp"
#include "renderer/shaders/shader_library.hpp"
#include "tests/support/gpu.hpp"

#include <imgui.h>

#include <cmath>
#include <functional>

using namespace Ulvo;

/// Pictures of 128 by 96 pixels, drawn over a grey one.
class DrawnWidgets : public GpuTest {
protected:
    static constexpr uint32_t width = 128, height = 96;
    static constexpr uint32_t grey = 0xFF808080, red = 0xFFFF0000, green = 0xFF00FF00;

    void SetUp() override {
        GpuTest::SetUp();
        context = ImGui::CreateContext();
        io().IniFilename = nullptr;
        // Lets ImGui begin a command at a later vertex, without which 16-bit indices end at 65,536
        // vertices in a list.
        io().BackendFlags |= ImGuiBackendFlags_RendererHasVtxOffset;
        io().DisplaySize = {width, height};
        renderer = std::make_unique<ImguiRenderer>(*interface, *device, *io().Fonts);
        target = makeTarget(width, height, swapChainFormat);
        RenderTexture* const texture = target.get();
        framebuffer = device->createFramebuffer({.colorAttachments = &texture, .colorAttachmentsCount = 1});
    }
    void TearDown() override {
        renderer.reset();
        ImGui::DestroyContext(context);
    }

    static ImGuiIO& io() { return ImGui::GetIO(); }

    /// Afterwards pixel() tells what came out.
    void draw(const std::function<void(ImDrawList&)>& contents) {
        ImGui::NewFrame();
        contents(*ImGui::GetBackgroundDrawList());
        ImGui::Render();
        {
            // The braces end the execution before readTexture uses the same worker.
            const RenderWorkerExecution execution(worker.get());
            RenderCommandList& commands = *worker->commandList;
            commands.barriers(RenderBarrierStages::GRAPHICS, {target.get(), RenderTextureLayout::COLOR_WRITE});
            commands.setFramebuffer(framebuffer.get());
            commands.clearColor(0, {128 / 255.0f, 128 / 255.0f, 128 / 255.0f, 1});
            renderer->record(commands, *framebuffer, *ImGui::GetDrawData());
        }
        picture = readTexture(worker.get(), target.get(), swapChainFormat, width, height);
    }

    /// Alpha, red, green and blue from the top.
    uint32_t pixel(uint32_t x, uint32_t y) const {
        uint32_t value;
        std::memcpy(&value, &picture.pixels[(y * width + x) * 4], sizeof value);
        return value;
    }

    ImGuiContext* context = nullptr;
    std::unique_ptr<ImguiRenderer> renderer;
    std::unique_ptr<RenderTexture> target;
    std::unique_ptr<RenderFramebuffer> framebuffer;
    RenderPicture picture;
};

TEST_F(DrawnWidgets, ShapesInTheirClippingRectangles) {
    const auto expectSquare = [this](int left, int top, int right, int bottom, uint32_t color) {
        for (int y = 0; y < int(height); ++y)
            for (int x = 0; x < int(width); ++x) {
                const bool inside = x >= left && x < right && y >= top && y < bottom;
                ASSERT_EQ(pixel(x, y), inside ? color : grey) << x << ", " << y;
            }
    };
    draw([](ImDrawList&) {});
    expectSquare(0, 0, 0, 0, grey);
    draw([](ImDrawList& list) { list.AddRectFilled({10, 20}, {40, 60}, IM_COL32(255, 0, 0, 255)); });
    expectSquare(10, 20, 40, 60, red);
    draw([](ImDrawList& list) {
        // This rectangle reaches beyond the picture on two sides. What it shares with the square
        // is 10 to 30 across and 30 to 60 down. The second one lies wholly outside the picture, so
        // its red must not appear.
        list.PushClipRect({-10, 30}, {30, 1000});
        list.AddRectFilled({10, 20}, {40, 60}, IM_COL32(0, 255, 0, 255));
        list.PopClipRect();
        list.PushClipRect({300, 300}, {400, 400});
        list.AddRectFilled({0, 0}, {500, 500}, IM_COL32(255, 0, 0, 255));
    });
    expectSquare(10, 30, 30, 60, green);
    // 51 / 255 is 0.2: red becomes 128 * 0.8 + 255 * 0.2 = 153 (0x99), green and blue 128 * 0.8 =
    // 102 (0x66), and alpha stays full.
    draw([](ImDrawList& list) { list.AddRectFilled({8, 8}, {16, 16}, IM_COL32(255, 0, 0, 51)); });
    expectSquare(8, 8, 16, 16, 0xFF996666); // a fifth of it

    // A window with two pixels for a unit.
    io().DisplaySize = {width / 2, height / 2};
    io().DisplayFramebufferScale = {2, 2};
    // Clipping rectangles must be scaled like vertices: 20 units end at pixel 40, and the corner
    // at 5, 10 comes to 10, 20.
    draw([](ImDrawList& list) {
        list.PushClipRect({0, 0}, {20, 20});
        list.AddRectFilled({5, 10}, {40, 30}, IM_COL32(255, 0, 0, 255));
    });
    expectSquare(10, 20, 40, 40, red);
}

TEST_F(DrawnWidgets, LettersOfTheFont) {
    ImDrawVert first{}, last{}; // its corners, on the screen and in the font's texture
    draw([&](ImDrawList& list) {
        list.AddText({50, 40}, IM_COL32_WHITE, "g");
        // A letter is four vertices clockwise from the top left, so the fourth from the end is the
        // top left corner and the second from the end the bottom right.
        first = list.VtxBuffer.end()[-4], last = list.VtxBuffer.end()[-2];
    });
    uint8_t* texels;
    int atlasWidth, atlasHeight;
    io().Fonts->GetTexDataAsRGBA32(&texels, &atlasWidth, &atlasHeight);
    const uint32_t left = uint32_t(first.pos.x), top = uint32_t(first.pos.y);
    const uint32_t right = uint32_t(last.pos.x), bottom = uint32_t(last.pos.y);
    const uint32_t u = uint32_t(std::lround(first.uv.x * float(atlasWidth)));
    const uint32_t v = uint32_t(std::lround(first.uv.y * float(atlasHeight)));
    uint32_t inked = 0;
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            const bool inside = x >= left && x < right && y >= top && y < bottom;
            // One texel for each pixel. Outside the letter the unsigned sums may wrap round, but
            // the result isn't used there.
            const uint32_t texel = (v + y - top) * uint32_t(atlasWidth) + u + x - left;
            const uint32_t alpha = inside ? texels[texel * 4 + 3] : 0;
            // White over grey: an alpha of 0 leaves 128, one of 255 gives 255.
            ASSERT_NEAR(pixel(x, y) & 0xFF, 128 + 127 * alpha / 255, 1) << x << ", " << y;
            inked += alpha == 255;
        }
    EXPECT_GT(inked, 10u);
}

TEST_F(DrawnWidgets, MoreVerticesThanAnIndexReaches) {
    // 30,000 squares have 120,000 vertices, more than a 16-bit index can tell apart. The small
    // last frame shows that nothing of the large one stays.
    for (const uint32_t count : {10u, 30'000u, 100u})
        draw([&](ImDrawList& list) {
            for (uint32_t i = 0; i < count; ++i) {
                const ImVec2 corner{float(i % 64), float(i / 64 % 64)};
                list.AddRectFilled(corner, {corner.x + 1, corner.y + 1}, IM_COL32(255, 0, 0, 255));
            }
            list.AddRectFilled({100, float(count % 90)}, {101, float(count % 90 + 1)}, IM_COL32(0, 255, 0, 255));
        });
    EXPECT_EQ(pixel(100, 10), green);
    // Of 100 squares 64 fill the first row and 36 the second, so column 35 is the last red one.
    EXPECT_EQ(pixel(35, 1), red);
    EXPECT_EQ(pixel(36, 1), grey);
}

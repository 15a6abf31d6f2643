/*
 * Holds an ImGui context with its MenuScreen for the present window size and lays the built
 * picture over the game's. build_menu_picture() runs a page and leaves the draw data in the
 * canvas; the draw hook records that data, after making a renderer if there is none or the letters
 * are new. Building and drawing each hold Ulvo::imguiMutex throughout, so a half-built picture is
 * never drawn.
 */
#include "product/ui/menu_picture.hpp"

#include "platform/clock.hpp"
#include "renderer/app/application.hpp"
#include "renderer/app/imgui_renderer.hpp"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

namespace kestrun {

/// Letters are made for one size of the picture, so each size has a context of its own.
class Canvas {
public:
    explicit Canvas(ImVec2 picture_size) : size(picture_size), context(ImGui::CreateContext()) {
        ImGui::SetCurrentContext(context);
        ImGuiIO& io = ImGui::GetIO();
        // Keeps ImGui from reading or writing a layout file.
        io.IniFilename = nullptr;
        io.DisplaySize = size;
        io.BackendFlags |= ImGuiBackendFlags_RendererHasVtxOffset;
        // MenuScreen adds its fonts to the current context's atlas, so it is made after the
        // context is current and before the atlas is built.
        screen.emplace(size);
        io.Fonts->Build();
    }
    ~Canvas() { ImGui::DestroyContext(context); }
    Canvas(const Canvas&) = delete;

    void build(const std::function<void(MenuScreen&)>& page) {
        ImGui::SetCurrentContext(context);
        const u64 now = platform::nanoseconds();
        // Kept above zero, as ImGui demands, and at most 0.1 s, so that the light doesn't leap
        // after a pause. The first picture, with last_time 0, is covered by that limit too.
        ImGui::GetIO().DeltaTime = std::clamp(float(now - std::exchange(last_time, now)) / 1e9f, 0.0001f, 0.1f);
        ImGui::NewFrame();
        page(*screen);
        ImGui::Render();
        // Belongs to the context and holds until its next NewFrame().
        data = ImGui::GetDrawData();
    }

    const ImVec2 size;
    ImFontAtlas& fonts() {
        ImGui::SetCurrentContext(context);
        return *ImGui::GetIO().Fonts;
    }
    const ImDrawData* data = nullptr;

private:
    ImGuiContext* const context;
    std::optional<MenuScreen> screen;
    u64 last_time = 0;
};

// Ulvo::imguiMutex guards all of it.
static std::unique_ptr<Canvas> canvas;
static bool visible = false;
static const Ulvo::RenderInterface* render_interface = nullptr;
static Ulvo::RenderDevice* device = nullptr;
static std::unique_ptr<Ulvo::ImguiRenderer> renderer; // belongs to the thread that draws
static bool new_letters = true;                       // since the renderer was made
static std::vector<u8> image;
static bool new_image = false;

static void draw(Ulvo::RenderCommandList& commands, const Ulvo::RenderFramebuffer& picture) {
    const std::lock_guard lock(Ulvo::imguiMutex);
    if (!visible) return;
    // The exchange stands first, so the flag is cleared even when the renderer is missing anyway.
    if (std::exchange(new_letters, false) || !renderer) {
        renderer = std::make_unique<Ulvo::ImguiRenderer>(*render_interface, *device, canvas->fonts());
        // A new renderer has no image yet, so one that was set earlier is handed over again.
        new_image = !image.empty();
    }
    if (std::exchange(new_image, false)) renderer->setImage(image);
    renderer->record(commands, picture, *canvas->data);
}

void install_menu_picture() {
    Ulvo::setRenderHooks({.init =
                              [](Ulvo::RenderInterface& used_interface, Ulvo::RenderDevice& used_device) {
                                  render_interface = &used_interface;
                                  device = &used_device;
                              },
                          .draw = draw,
                          .deinit =
                              [] {
                                  const std::lock_guard lock(Ulvo::imguiMutex);
                                  // The next draw() finds none and makes another with the device
                                  // that it then has.
                                  renderer.reset();
                              }});
}

void build_menu_picture(ImVec2 size, const std::function<void(MenuScreen&)>& page) {
    const std::lock_guard lock(Ulvo::imguiMutex);
    if (!canvas || canvas->size.x != size.x || canvas->size.y != size.y) {
        canvas.reset(); // first: its context is the current one
        canvas = std::make_unique<Canvas>(size);
        // The renderer was made with the old canvas's fonts, so draw() has to replace it.
        new_letters = true;
    }
    canvas->build(page);
    visible = true;
}

void set_menu_image(std::vector<u8> file) {
    const std::lock_guard lock(Ulvo::imguiMutex);
    // Read before image is overwritten. Going from one file to none counts as new, from none to
    // none doesn't.
    new_image = !file.empty() || !image.empty();
    image = std::move(file);
}

void hide_menu_picture() {
    const std::lock_guard lock(Ulvo::imguiMutex);
    // The canvas and the renderer stay, so the menu opens again without making its letters anew.
    visible = false;
}

} // namespace kestrun

/// The menus' look, and their way with a controller, a keyboard and a mouse: one column of rows over the game's
/// picture.
///
/// A page is a function that names its rows. It is called for each picture:
///
///     screen.begin("Display", press);
///     if (screen.toggle("Widescreen", wide, "Shows more of the world.")) ...
///     screen.end();
#pragma once

#include "product/settings.hpp"
#include "product/ui/menu_input.hpp"

#include <imgui.h>

#include <optional>
#include <string>

namespace kestrun {

class MenuScreen {
public:
    /// What a page remembers while others are shown.
    struct Place {
        s32 focus = 0, rows = 0;
        float scroll = 0, light = 0; // in rows: the first one in sight, and where the light is; both glide
        float long_help = 0;         // in units: what a long help takes of the rows' room
        std::optional<MenuPress::Point> pointed_at; // where the mouse gave a row the focus that it still has
        bool has_asked = false;                     // whether the player means it
    };

    /// For pictures of this size: letters are made as large as they will be seen. The context's fonts must be empty.
    explicit MenuScreen(ImVec2 size);

    void begin(const char* title, const MenuPress& press, Place& place);
    /// True when the player changed the value, a place in the choices.
    bool choice(const char* label, u32& value, std::span<const Choice> choices, const char* help);
    bool toggle(const char* label, bool& value, const char* help);
    /// A row of the settings' table. One that can't be changed now only shows its value.
    bool setting(const Setting& setting, Settings& settings, bool can_change = true);
    struct Range {
        double min, max, step;
    };
    bool number(const char* label, double& value, const Range& range, const char* help);
    /// A text that is typed when the player has chosen its row. While he types, its end is in sight.
    bool text_row(const char* label, const std::string& text, bool is_typed, const char* help);
    /// True when the player chose the row.
    bool action(const char* label, const char* value, const char* help);
    /// The same where something is lost: true when he chose it twice. A page has one of them at most.
    bool risky_action(const char* label, const char* help);
    /// Shows the image that set_menu_image() was given beside the title.
    void image(float width_to_height);
    void end(); // the help of the row in focus, and what the buttons do

private:
    struct Font {
        ImFont* face;
        float size;
    };

    /// True for the row in focus.
    bool next_row(const char* label, const char* value, const char* help, bool more_left, bool more_right,
                  bool bright = true);
    float rows_end() const; // in units
    void follow_mouse();
    void draw_dusk();
    void draw_title(const char* title);
    void draw_light();
    void draw_more(float edge, float tip); // there are rows beyond this edge
    void draw_help();
    void draw_hint(float& x, const char* button, const char* meaning);
    float text(const Font& font, float x, float y, ImU32 colour, const char* text, float spacing = 0);
    float width_of(const std::string& text) const;
    std::string cut(std::string text, float width, bool from_its_start = false) const;

    const float unit; // a 45th of the height, or less in a narrow window
    Font letters, heading, small;
    ImDrawList* canvas = nullptr;
    MenuPress press;
    Place* place = nullptr;
    std::string help; // of the row in focus
    s32 rows = 0;     // so far
};

} // namespace kestrun

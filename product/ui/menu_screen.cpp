/*
 * Paints a menu page and answers its rows in one pass. begin() takes the press, lets the mouse
 * move the focus and paints the background, the title and the light; each row is then painted by
 * next_row(), which returns true only for the one in focus, and the row's kind decides what the
 * press does to it. end() moves the focus by the press's steps and paints help and hints. What has
 * to last from picture to picture, such as focus and scroll, lives in the caller's Place.
 * Positions are in units, which unit turns into pixels.
 */
#include "product/ui/menu_screen.hpp"

#include "product/ui/menu_font.hpp"
#include "renderer/app/imgui_renderer.hpp"

#include <imgui_freetype.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cfloat>
#include <cmath>
#include <string>
#include <utility>
#include <vector>

namespace kestrun {

// The colours of the title picture.
static constexpr ImU32 night = IM_COL32(22, 14, 32, 255), ember = IM_COL32(240, 150, 78, 255),
                       moon = IM_COL32(255, 206, 140, 255), bone = IM_COL32(244, 232, 218, 255),
                       haze = IM_COL32(190, 172, 186, 255);

// In units: a television may hide the outer twentieth of its picture.
static constexpr float margin = 4, first_row = 9, row_pitch = 2.9f, row_height = 2.6f, lowest_rows_end = 35.1f,
                       values_left = 21, values_right = 40, light_end = 48;

// Replaces the colour's alpha and doesn't scale it. It has to lie from 0 to 1: 0.5 gives 127.
static constexpr ImU32 faded(ImU32 colour, float alpha) {
    return (colour & ~IM_COL32_A_MASK) | ImU32(alpha * 255) << IM_COL32_A_SHIFT;
}

/// From one colour on the left to another on the right.
static void sweep(ImDrawList& canvas, ImVec2 from, ImVec2 to, ImU32 left, ImU32 right) {
    canvas.AddRectFilledMultiColor(from, to, left, right, right, left);
}

static void use_freetype(ImFontAtlas& fonts) {
#if IMGUI_VERSION_NUM < 19200
    fonts.FontBuilderIO = ImGuiFreeType::GetBuilderForFreeType();
    fonts.FontBuilderFlags = ImGuiFreeTypeBuilderFlags_LightHinting;
#else
    fonts.SetFontLoader(ImGuiFreeType::GetFontLoader());
    fonts.FontLoaderFlags = ImGuiFreeTypeLoaderFlags_LightHinting;
#endif
}

// The tighter side decides, so that 45 by 50 units fit: 1920 by 1080 gives min(24, 38.4) = 24
// pixels, 1000 by 1080 gives min(24, 20) = 20.
MenuScreen::MenuScreen(ImVec2 size) : unit(std::min(size.y / 45, size.x / 50)) {
    ImFontAtlas& fonts = *ImGui::GetIO().Fonts;
    use_freetype(fonts);
    // Pairs of first and last character, ended by 0. Static, because the atlas keeps the pointer
    // until it is built. The last pair takes in the ellipsis that cut() appends.
    static constexpr ImWchar range[] = {0x20, 0x17F, 0x2010, 0x2026, 0};
    const auto add = [&](float size) {
        ImFontConfig config;
        // The font lies in the program itself, so the atlas must not free it.
        config.FontDataOwnedByAtlas = false;
        const std::span<const u8> font = menu_font();
        // Whole pixels: with a unit of 24, the small letters get floor(26.4) = 26.
        const float pixels = std::floor(size * unit); // as FreeType and newer ImGuis have it
        u8* const file = const_cast<u8*>(font.data());
        return Font{fonts.AddFontFromMemoryTTF(file, int(font.size()), pixels, &config, range), pixels};
    };
    small = add(1.1f), letters = add(1.5f), heading = add(2.6f);
}

/// Returns where the text ends.
float MenuScreen::text(const Font& font, float x, float y, ImU32 colour, const char* text, float spacing) {
    // Spaced text is drawn character by character, and the place returned then includes the space
    // after the last one.
    if (spacing == 0) {
        canvas->AddText(font.face, font.size, {x, y}, colour, text);
        return x + font.face->CalcTextSizeA(font.size, FLT_MAX, 0, text).x;
    }
    while (*text) {
        // The further bytes of a UTF-8 character begin with the bits 10. The closing zero doesn't,
        // so end can't run past it.
        const char* end = text + 1;
        while ((*end & 0xC0) == 0x80) ++end; // a character of several bytes
        canvas->AddText(font.face, font.size, {x, y}, colour, text, end);
        x += font.face->CalcTextSizeA(font.size, FLT_MAX, 0, text, end).x + spacing;
        text = end;
    }
    return x;
}

float MenuScreen::width_of(const std::string& text) const {
    return letters.face->CalcTextSizeA(letters.size, FLT_MAX, 0, text.c_str()).x;
}

/// Leaves out characters until the text fits.
std::string MenuScreen::cut(std::string text, float width, bool from_its_start) const {
    static const std::string more = "\u2026";
    if (width_of(text) <= width) return text;
    const auto continues = [](char c) { return (c & 0xC0) == 0x80; }; // a character of several bytes
    // If not even the ellipsis fits, the text runs empty and the ellipsis is returned alone.
    while (!text.empty() && width_of(text + more) > width) {
        // Whole characters go, or broken UTF-8 would be left: from the front a first byte and then
        // its followers, from the back the followers and then the first byte.
        if (from_its_start) {
            do text.erase(0, 1);
            while (!text.empty() && continues(text.front()));
        } else {
            while (text.size() > 1 && continues(text.back())) text.pop_back();
            text.pop_back();
        }
    }
    return from_its_start ? more + text : text + more;
}

/// Dusk falls from the left. The game stays in sight on the right, where the settings show what they do.
void MenuScreen::draw_dusk() {
    // Places in units with the darkness there. Between two of them it changes evenly: at 39,
    // halfway from 34 to 44, it is 0.865.
    constexpr std::pair<float, float> dusk[]{{0, 0.95f}, {34, 0.93f}, {44, 0.8f}, {52, 0.5f}, {60, 0.2f}, {72, 0}};
    const float bottom = ImGui::GetIO().DisplaySize.y;
    for (size_t i = 1; i < std::size(dusk); ++i)
        sweep(*canvas, {dusk[i - 1].first * unit, 0}, {dusk[i].first * unit, bottom}, faded(night, dusk[i - 1].second),
              faded(night, dusk[i].second));
}

void MenuScreen::draw_title(const char* title) {
    std::string capitals = title;
    // toupper() needs a value from 0 to 255, which a plain char above 127 may not be.
    for (char& c : capitals) c = char(std::toupper(static_cast<unsigned char>(c)));
    // Remembers where the title's vertices begin, so that the loop below colours these and not the
    // dusk painted before them.
    const int first = canvas->VtxBuffer.Size;
    canvas->PushClipRect({0, 0}, {light_end * unit, first_row * unit});
    text(heading, margin * unit, 3.8f * unit, IM_COL32_WHITE, capitals.c_str(), 0.3f * unit);
    canvas->PopClipRect();
    for (ImDrawVert* v = canvas->VtxBuffer.begin() + first; v != canvas->VtxBuffer.end(); ++v) {
        // 0 down to 4.2 units and 1 from 6.2 on: a vertex at 5.2 gets 0.5 and so a green of 0.88 -
        // 0.15 = 0.73.
        const float depth = std::clamp(v->pos.y / unit - 4.2f, 0.0f, 2.0f) / 2; // lit from above, like the game's name
        v->col = ImGui::ColorConvertFloat4ToU32({1, 0.88f - 0.3f * depth, 0.68f - 0.37f * depth, 1});
    }
    sweep(*canvas, {margin * unit, 7.3f * unit}, {values_right * unit, 7.38f * unit}, ember, faded(ember, 0));
}

// The help's extra height, measured in the last picture, is taken from the rows: a long_help of 2
// ends them at 33.1.
float MenuScreen::rows_end() const { return lowest_rows_end - place->long_help; }

/// Light and page glide to the row in focus.
void MenuScreen::draw_light() {
    // The share of the way left that is covered in this picture, about 0.26 at 60 pictures a
    // second. The exponential keeps the speed the same at other rates.
    const float ease = 1 - std::exp(-ImGui::GetIO().DeltaTime * 18), focus = float(place->focus);
    place->light = std::lerp(place->light, focus, ease);
    // Without a long help this is (35.1 - 9) / 2.9 = 9 rows.
    const float rows_in_sight = (rows_end() - first_row) / row_pitch, highest = std::max(0.0f, focus - 0.5f);
    // Moves the page no more than it must to keep half a row in sight on either side of the focus.
    // Focus 10 with 9 rows in sight allows a scroll from 2.5 to 9.5. The inner min keeps the lower
    // bound from passing the upper one, which std::clamp doesn't allow.
    const float wanted = std::clamp(place->scroll, std::min(focus + 1.5f - rows_in_sight, highest), highest);
    place->scroll = std::lerp(place->scroll, std::max(0.0f, wanted), ease);

    // Both glide, so their difference gives the place: the light meets its row once they have come
    // to rest.
    const float top = (first_row + (place->light - place->scroll) * row_pitch) * unit, left = (margin - 1.4f) * unit;
    sweep(*canvas, {left, top}, {light_end * unit, top + row_height * unit}, faded(ember, 0.4f), faded(ember, 0));
    canvas->AddRectFilled({left, top}, {left + 0.16f * unit, top + row_height * unit}, moon);
}

/// The mouse takes the focus along. A click beside the rows chooses nothing. Rows with a long help may slide away from
/// under a mouse that rests, and it still means the one that it has lit.
void MenuScreen::follow_mouse() {
    if (!press.moved_to || press.moved_to == place->pointed_at) return;
    const float x = press.moved_to->x / unit, y = press.moved_to->y / unit;
    // Undoes the placing in next_row(). With a unit of 24 and a scroll of 0.5, y 400 is 16.67
    // units, (16.67 - 9) / 2.9 + 0.5 = 3.14, and so row 3.
    const s32 row = s32(std::floor((y - first_row) / row_pitch + place->scroll));
    // place->rows is the count of the last picture, since this one's rows haven't been called yet.
    const bool on_rows = x < light_end && y >= first_row && y < rows_end() && row >= 0 && row < place->rows;
    place->pointed_at = on_rows ? press.moved_to : std::nullopt;
    if (on_rows) place->focus = row;
    else press.choose = false;
}

void MenuScreen::begin(const char* title, const MenuPress& now, Place& page) {
    press = now;
    // Only the address is kept, so the page's Place has to live until end().
    place = &page;
    rows = 0;
    help = "";
    canvas = ImGui::GetBackgroundDrawList();
    // Before draw_light(), so that the light already heads for the row under the mouse.
    follow_mouse();
    draw_dusk();
    draw_title(title);
    // Stays in force for all the rows, so that those sliding out are cut off at the edges. end()
    // takes it away, so each begin() needs its end().
    canvas->PushClipRect({0, (first_row - 0.1f) * unit}, {72 * unit, rows_end() * unit});
    draw_light();
}

bool MenuScreen::next_row(const char* label, const char* value, const char* row_help, bool more_left, bool more_right,
                          bool bright) {
    const float top = (first_row + (float(rows) - place->scroll) * row_pitch) * unit,
                middle = top + row_height * unit / 2;
    // Counts whether or not the row is in focus or in sight. A page that leaves out a row shifts
    // the numbers of those after it.
    const bool focused = rows++ == place->focus;
    const float y = middle - letters.size / 2;
    // The 1.5 units leave room for the arrows at both sides.
    const std::string shown = cut(value, (values_right - values_left - 1.5f) * unit);
    const float value_x = ((values_left + values_right) * unit - width_of(shown)) / 2;
    // The label stops a unit before the value, or has the whole width if there is none.
    const float label_end = *value ? value_x - unit : light_end * unit;
    text(letters, margin * unit, y, focused ? bone : faded(bone, bright ? 0.85f : 0.5f),
         cut(label, label_end - margin * unit).c_str());
    text(letters, value_x, y, !bright ? faded(haze, 0.5f) : focused ? moon : haze, shown.c_str());
    if (!focused) return false;

    // Only kept here; draw_help() paints it from end(), outside the rows' clipping.
    help = row_help;
    const auto arrow = [&](float tip, float back) {
        const ImVec2 points[]{
            {back * unit, middle - 0.45f * unit}, {tip * unit, middle}, {back * unit, middle + 0.45f * unit}};
        canvas->AddPolyline(points, 3, moon, 0, 0.14f * unit);
    };
    if (more_left) arrow(values_left, values_left + 0.45f);
    if (more_right) arrow(values_right, values_right - 0.45f);
    return true;
}

bool MenuScreen::choice(const char* label, u32& value, std::span<const Choice> choices, const char* row_help) {
    // There has to be at least one choice. A value beyond the last counts as the last.
    const s32 last = s32(choices.size()) - 1, now = std::clamp(s32(value), 0, last);
    if (!next_row(label, choices[size_t(now)].label, row_help, now > 0, now < last)) return false;
    // Steps stop at both ends, unlike the button below.
    s32 next = std::clamp(now + press.right, 0, last);
    // Within 1.5 units of the arrow, so from 19.5 to 22.5.
    const bool on_left_arrow = press.moved_to && std::abs(press.moved_to->x / unit - values_left) < 1.5f;
    if (press.choose && on_left_arrow) next = std::max(0, now - 1);
    else if (press.choose) next = now == last ? 0 : now + 1; // goes round, so that one button is enough
    value = u32(next);
    return next != now;
}

bool MenuScreen::toggle(const char* label, bool& value, const char* row_help) {
    static constexpr Choice off_on[] = {{"", "Off"}, {"", "On"}};
    // choice() works on a number, so the bool goes through 0 and 1 and back.
    u32 number = value;
    const bool changed = choice(label, number, off_on, row_help);
    value = number != 0;
    return changed;
}

bool MenuScreen::setting(const Setting& setting, Settings& settings, bool can_change) {
    const u32 value = setting.get(settings);
    if (!can_change) {
        // No arrows and dim letters, but the row still takes the focus and shows its help.
        next_row(setting.label, setting.choices[value].label, setting.help, false, false, false);
        return false;
    }
    // The player sees only what is offered, so places on the screen and values differ. If value 1
    // of 0 to 3 isn't offered, values is 0, 2, 3, and the second place means 2.
    std::vector<Choice> offered;
    std::vector<u32> values;
    u32 place = 0; // of the value, or of what stands in for it
    for (u32 i = 0; i < setting.choices.size(); ++i) {
        if (!setting.is_offered(i)) continue;
        // Ends at the value itself or, if that isn't offered, at the nearest offered one below it,
        // or else the first. The setting keeps its value until the player changes the row.
        if (i <= value) place = u32(offered.size());
        offered.push_back(setting.choices[i]);
        values.push_back(i);
    }
    const bool changed = choice(setting.label, place, offered, setting.help);
    if (changed) setting.set(settings, values[place]);
    return changed;
}

bool MenuScreen::number(const char* label, double& value, const Range& range, const char* row_help) {
    char digits[32];
    // Seven digits hide the small errors of binary fractions: 0.30000000000000004 shows as 0.3.
    std::snprintf(digits, sizeof digits, "%.7g", value);
    if (!next_row(label, digits, row_help, value > range.min, value < range.max)) return false;
    const bool on_left_arrow = press.moved_to && std::abs(press.moved_to->x / unit - values_left) < 1.5f;
    // Choosing on the left arrow steps down, choosing elsewhere up. With min 0 and step 0.1, a
    // step up from 0.3 gives place 3 + 1 = 4 and so 0.4; it stops at the range's ends and doesn't
    // go round.
    const s32 steps = press.choose ? on_left_arrow ? -1 : 1 : press.right;
    // Counted from the first one, or small errors would add up.
    const double place = std::round((value - range.min) / range.step) + steps;
    // Without a step the value stays as it is, even between two steps.
    const double next = steps ? std::clamp(range.min + place * range.step, range.min, range.max) : value;
    // Compares the old value with the new one, so a step against the end of the range is no
    // change.
    return std::exchange(value, next) != next;
}

bool MenuScreen::text_row(const char* label, const std::string& text, bool is_typed, const char* row_help) {
    // The same width that next_row() gives a value, so its own cut() finds nothing more to take
    // off the end, where the cursor stands.
    constexpr float room = values_right - values_left - 1.5f;
    const std::string end = is_typed ? cut(text + '|', room * unit, true) : text;
    return next_row(label, end.c_str(), is_typed ? "Enter keeps it, Esc doesn't." : row_help, false, false) &&
           press.choose;
}

bool MenuScreen::action(const char* label, const char* value, const char* row_help) {
    return next_row(label, value, row_help, false, false) && press.choose;
}

bool MenuScreen::risky_action(const char* label, const char* row_help) {
    // rows is still this row's number here, before action() counts it. Moving the focus away takes
    // the question back.
    if (place->focus != rows) place->has_asked = false;
    const bool chosen = action(label, place->has_asked ? "Press again" : "", row_help);
    // The exchange returns the state before this press: the first press sets has_asked and returns
    // false, the second returns true.
    return std::exchange(place->has_asked, place->has_asked || chosen) && chosen;
}

void MenuScreen::image(float width_to_height) {
    constexpr float top = 1.6f, bottom = 8.2f, widest = 14;
    // Fits the image into 14 by 6.6 units and keeps its shape: a ratio of 2 gives 13.2 by 6.6, a
    // ratio of 4 gives 14 by 3.5. The ratio has to be above 0.
    const float width = std::min((bottom - top) * width_to_height, widest), height = width / width_to_height;
    // The image lies above the rows, where begin()'s clipping would hide it.
    canvas->PushClipRectFullScreen();
    canvas->AddImage(Ulvo::ImguiRenderer::imageId, {(light_end - width) * unit, (bottom - height) * unit},
                     {light_end * unit, bottom * unit});
    canvas->PopClipRect();
}

void MenuScreen::draw_hint(float& x, const char* button, const char* meaning) {
    const float middle = 40 * unit, y = middle - small.size / 2;
    const float end = text(small, x + 0.5f * unit, y, moon, button) + 0.5f * unit;
    // Drawn after the button's name, whose width decides where the frame ends.
    canvas->AddRect({x, middle - 0.85f * unit}, {end, middle + 0.85f * unit}, moon, 0.85f * unit, 0, 0.1f * unit);
    // Moves the caller's x to where the next hint begins.
    x = text(small, end + 0.6f * unit, y, haze, meaning) + 2 * unit;
}

void MenuScreen::draw_more(float edge, float tip) {
    constexpr float x = 45;
    // Points towards tip, up or down, depending on which side of edge it lies.
    const ImVec2 points[]{{(x - 0.6f) * unit, edge * unit}, {x * unit, tip * unit}, {(x + 0.6f) * unit, edge * unit}};
    canvas->AddPolyline(points, 3, haze, 0, 0.14f * unit);
}

/// Long ones grow upwards, with the next picture.
void MenuScreen::draw_help() {
    constexpr float top = 35.8f, bottom = 38.8f, gap = 0.4f, width = light_end - margin;
    const float shown_from = top - place->long_help;
    canvas->PushClipRect({0, shown_from * unit}, {72 * unit, bottom * unit});
    canvas->AddText(small.face, small.size, {margin * unit, (shown_from + gap) * unit}, haze, help.c_str(), nullptr,
                    width * unit);
    canvas->PopClipRect();
    const float height = small.face->CalcTextSizeA(small.size, FLT_MAX, width * unit, help.c_str()).y / unit;
    // The box holds 3 units. A text 4 high needs 0.4 + 4 + 0.3 and so 1.7 more, which the next
    // picture takes from the rows. The upper limit leaves them one and a half rows.
    place->long_help =
        std::clamp(gap + height + 0.3f - (bottom - top), 0.0f, lowest_rows_end - first_row - 1.5f * row_pitch);
}

void MenuScreen::end() {
    canvas->PopClipRect();
    // For follow_mouse() in the next picture.
    place->rows = rows;
    if (place->scroll > 0.5f) draw_more(first_row - 0.3f, first_row - 0.8f);
    // Shown while the middle of the last row lies below the edge: 12 rows without scroll reach 9 +
    // 11.5 * 2.9 = 42.35, past 35.1.
    if (first_row + (float(rows) - place->scroll - 0.5f) * row_pitch > rows_end())
        draw_more(rows_end() + 0.3f, rows_end() + 0.8f);
    // Forgets where the mouse was, so that a click at the same spot takes the focus back to its
    // row.
    if (press.down) place->pointed_at.reset();
    // Goes round at both ends. The second % is needed because C++ leaves a negative remainder:
    // from 0 up in 5 rows is (-1 + 5) % 5 = 4. Rows are painted already, so the move shows in the
    // next picture.
    if (rows) place->focus = ((place->focus + press.down) % rows + rows) % rows;
    draw_help();

    static constexpr std::array<std::pair<const char*, const char*>, 3> buttons{
        {{"A", "B"}, {"Enter", "Esc"}, {"Click", "Right click"}}}; // by MenuDevice
    const auto& [choose, back] = buttons[size_t(press.device)];
    float x = margin * unit;
    draw_hint(x, choose, "Choose");
    draw_hint(x, back, "Back");
}

} // namespace kestrun

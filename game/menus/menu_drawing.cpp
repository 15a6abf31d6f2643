/*
 * Draws the open menus, and boxes for other screens, as rectangles and sprites in the main display
 * list. menu_stack_draw goes through the stack and menu_record_draw builds up each menu in layers:
 * shadows, edges, fills, then contents, each over the one before. Rectangles are drawn between
 * begin_rectangles and rect_batch_end, sprites outside such a batch. Boxes are measured by their
 * inside, and their edges take up the two pixels around it. Tint mixes the shared menu_alpha into
 * its colours, so edges and fills fade together.
 */
#include "game/menus/menu_drawing.hpp"

#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/versus/match_settings.hpp"

namespace game {
namespace {

using enum MenuLabel;

constexpr auto& list = main_gfx_pointer;
constexpr s32 gap = 2; // between columns

/// With the menus' own alpha yet to come.
struct Tint {
    u8 red, green, blue, alpha;

    // Multiplies before dividing, in whole numbers: a menu_alpha of 128 and an alpha of 192 give
    // 96. As the divisor is 256, 255 with 255 gives 254.
    u8 faded() const { return u8(menu_alpha * alpha / 256); }
};
constexpr Tint pale{192, 184, 176, 255}, pale_shade{96, 92, 88, 255}; // of panels
constexpr Tint plain(s32 alpha) { return {96, 144, 144, u8(alpha)}; }

void tint(Ptr<Sprite2D> sprite, Tint to) { sprite_set_rgba(sprite, to.red, to.green, to.blue, to.faded()); }
void set_line_colour(Tint to) { rect_batch_color(list, to.red, to.green, to.blue, to.faded()); }
void begin_rectangles(Tint first) {
    rect_set_color(first.red, first.green, first.blue, first.faded());
    rect_batch_begin(list);
}

void stretch(Ptr<Sprite2D> sprite, s32 x, s32 y, s32 width, s32 height) {
    // The scale is relative to the sprite's own size, so a sprite 32 wide stretched to 100 gets
    // 3.125. It stays set on the sprite afterwards, and a sprite with a width or height of 0 can't
    // be used here.
    sprite_set_scale(sprite, float(width) / float(sprite->width), float(height) / float(sprite->height));
    sprite_draw_at(list, sprite, x, y);
}

void draw_line(s32 x0, s32 y0, s32 x1, s32 y1) { rect_draw(list, x0, y0, x1, y1, 1); }

/// Calls `draw` with each column's number and left edge.
template <class Draw> void for_columns(const MenuItem& item, s32 x, Draw draw) {
    for (s32 c = 0; c < item.columns; ++c) {
        draw(c, x);
        x += item.widths[c] + gap;
    }
}
// The loop adds a gap after each column, and the last one is taken off again. Columns of 40 and 60
// from x = 10 end at 10 + 42 + 62 - 2 = 112.
s32 right_end(const MenuItem& item, s32 x) {
    for (s32 c = 0; c < item.columns; ++c) x += item.widths[c] + gap;
    return x - gap;
}

bool is_panel(const MenuRecord& menu) { return menu.line_style == MenuRecord::panel; }
/// A title over separate lines has no box.
bool is_bare_title(const MenuRecord& menu, const MenuItem& item) {
    return item.style == MenuItem::title && menu.line_style == MenuRecord::apart;
}

} // namespace

// --- sprites and boxes -----------------------------------------------------------------------------------------------

void sprite_prim_color_if_changed(Ptr<Ptr<DisplayCommand>> to, Ptr<Sprite2D> sprite, u8 red, u8 green, u8 blue,
                                  u8 alpha) {
    // For use while colour_loaded is set: the new colour has to reach the display list as a
    // command of its own, and an equal one needs none. The sprite's fields are kept in step, so
    // that the next comparison holds.
    if (sprite->red == red && sprite->green == green && sprite->blue == blue && sprite->alpha == alpha) return;
    sprite_set_rgba(sprite, red, green, blue, alpha);
    append(to, {gfx::primitive_colour(u32(red) << 24 | u32(green) << 16 | u32(blue) << 8 | alpha)});
}

void menu_draw_sprite_item(Ptr<Ptr<DisplayCommand>> to, Ptr<Sprite2D> sprite, s32 look, s32 distance) {
    // The sprite's own colour is saved because both passes overwrite it; it is put back at the
    // end, so a blinking or faded alpha doesn't become the starting point of the next frame.
    const s32 x = sprite->x, y = sprite->y, fade = menu_alpha;
    const u8 red = sprite->red, green = sprite->green, blue = sprite->blue, alpha = sprite->alpha;
    const u8 alpha_now = u8(sprite_blink_alpha(sprite));
    struct Pass {
        u8 red, green, blue, alpha;
    } under, over;
    switch (look) {
    case with_fading_shadow:
        under = {0, 0, 0, u8(fade / 2)};
        // The text fades with the menu as well as by its own alpha: a fade of 128 and an alpha of
        // 192 give 96, over a shadow of 64.
        over = {red, green, blue, u8(fade * alpha_now / 256)};
        break;
    case with_shadow:
        under = {0, 0, 0, 128};
        over = {red, green, blue, alpha_now};
        break;
    case embossed:
        // A faint white copy one pixel down and to the right under a dark one makes the text look
        // cut in. The sprite's own colour and the caller's distance play no part.
        under = {255, 255, 255, u8(fade / 4)};
        over = {0, 0, 0, u8(fade / 2)};
        distance = 1;
        break;
    default: return sprite_draw_at(to, sprite, x, y);
    }

    sprite_set_rgba(sprite, under.red, under.green, under.blue, under.alpha);
    sprite_load_state(to, sprite);
    // State is loaded once for both copies. The flag must be cleared before leaving, as later
    // draws of this sprite may need another colour.
    sprite->flags |= Sprite2D::colour_loaded;
    sprite_draw_at(to, sprite, x + distance, y + distance);
    sprite_prim_color_if_changed(to, sprite, over.red, over.green, over.blue, over.alpha);
    sprite_draw_at(to, sprite, x, y);
    sprite->flags.clear(Sprite2D::colour_loaded);
    sprite_set_rgba(sprite, red, green, blue, alpha);
}

// The four edge functions take the inside of a box and draw one pixel line for each pass: pass 0
// in the first tone, pass 1 beside it in the second. The caller sets the colour and keeps the
// batch open.
void menu_frame_left_line(s32 x, s32 y, s32 height, s32 pass) {
    if (pass == 0) draw_line(x - 2, y - 1, x - 2, y + height - 1);
    else draw_line(x - 1, y, x - 1, y + height - 1);
}
void menu_frame_bottom_line(s32 x, s32 y, s32 width, s32 pass) {
    if (pass == 0) draw_line(x - 2, y, x + width, y);
    else draw_line(x - 2, y + 1, x + width + 1, y + 1);
}
void menu_frame_right_line(s32 x, s32 y, s32 height, s32 pass) {
    if (pass == 0) draw_line(x, y - 2, x, y + height - 1);
    else draw_line(x + 1, y - 2, x + 1, y + height);
}
void menu_frame_row_line(s32 x, s32 y, s32 columns, Ptr<s32> widths, s32 pass) {
    s32 end = x;
    for (s32 c = 0; c < columns; ++c) {
        const s32 width = widths[c];
        // Pass 1 is broken between columns. With widths 40 and 60 from x = 10 it runs from 9 to 49
        // and from 51 to 111, and the pixel at 50 is left to the first tone of the second column's
        // left edge.
        if (pass != 0) draw_line(end - 1, y + 1, end + width - 1, y + 1);
        end += width + gap;
    }
    if (pass == 0) draw_line(x - 2, y, end - gap - 1, y);
}

void menu_draw_framed_box(s32 x, s32 y, s32 width, s32 height, s32 style) {
    const BoxStyle& look = box_styles[u32(style)];
    const auto tint_of = [](const Colour& c) { return Tint{c.red, c.green, c.blue, c.alpha}; };
    begin_rectangles({0, 0, 0, 96});
    // The shadow is 4 larger than the inside, while the edges take up 2 of that, so 2 pixels of it
    // show at the right and the bottom.
    rect_draw_wh(list, x, y, width + 4, s16(height + 4));
    // The row line takes its widths through a guest pointer, so even a single width needs a place
    // in guest memory.
    const Local<s32> widths;
    *widths = width;
    for (s32 pass = 0; pass < 2; ++pass) {
        set_line_colour(tint_of(look.edges[pass]));
        menu_frame_row_line(x, y - 2, 1, widths, pass);
        menu_frame_left_line(x, y, height, pass);
        menu_frame_bottom_line(x, y + height, width, pass);
        menu_frame_right_line(x + width, y, height, pass);
    }
    rect_batch_end();
    tint(row_fill, tint_of(*look.fill));
    stretch(row_fill, x, y, width, height);
}

void menu_draw_inset_frame(s32 x, s32 y, s32 width, s32 height) {
    // Dark at the top and left and light at the bottom and right, which makes the area look sunk
    // in. The ends are staggered so that each corner belongs to one line; translucent lines that
    // crossed would show a spot there.
    const s32 right = x + width, bottom = y + height;
    begin_rectangles({0, 0, 0, 128});
    draw_line(x - 1, y - 1, x - 1, bottom - 1);
    draw_line(x, y - 1, right - 1, y - 1);
    set_line_colour({255, 255, 255, 64});
    draw_line(right, y - 1, right, bottom);
    draw_line(x - 1, bottom, right - 1, bottom);
    rect_batch_end();
}

void menu_draw_lower_panel(s32 y) {
    constexpr s32 width = screen_width, end = screen_height;
    begin_rectangles(pale);
    // The bottom line serves as the panel's upper edge, at y and y + 1. The fill therefore starts
    // at y + 2 and loses 2 in height: with y = 180 on a screen 240 high, it is 58 high.
    menu_frame_bottom_line(0, y, width, 0);
    set_line_colour(pale_shade);
    menu_frame_bottom_line(0, y, width, 1);
    rect_batch_end();
    tint(row_fill, pale);
    stretch(row_fill, 0, y + 2, width, end - 2 - y);
}

// --- the boxes of a menu ---------------------------------------------------------------------------------------------

static Tint edge_colour(const MenuRecord& menu, const MenuItem& item, bool selected, s32 pass) {
    if (is_panel(menu)) return pass == 0 ? pale : pale_shade;
    // Opening the buttons menu takes the focus from the menu below, but its functions line stays
    // lit as long as that menu is on top.
    const bool lit = menu.focus || (item.label == functions && top_menu_is(MenuId::buttons));
    const u8 alpha = lit ? 240 : 160;
    if (selected) return pass == 0 ? Tint{240, 240, 192, alpha} : Tint{120, 120, 96, alpha};
    if (lit) return pass == 0 ? Tint{128, 176, 176, alpha} : Tint{48, 104, 104, alpha};
    return pass == 0 ? plain(alpha) : Tint{16, 72, 72, alpha};
}

/// Joined lines share an edge, which has the colour of the selected one.
void menu_item_draw_frame(Ptr<MenuRecord> menu, s32 number, s32 x, s32 pass) {
    const MenuItem& item = menu->item(number);
    if (is_bare_title(*menu, item)) return;
    const bool joined = menu->line_style == MenuRecord::joined, selected = menu->cursor == number,
               last = number == menu->count - 1, below_selected = joined && number == menu->cursor + 1;
    const s32 left_edge = x + item.x, top = menu->y + item.y, height = item.height;
    set_line_colour(edge_colour(*menu, item, selected, pass));

    // The line below the selected one leaves out its upper edge, as the selected line has drawn it
    // already in its own colour. That edge is drawn with the next line's columns, since it lies
    // over their cells.
    if (!below_selected) menu_frame_row_line(left_edge, top - gap, item.columns, item.widths, pass);
    if (joined && selected && !last) {
        const MenuItem& next = menu->item(number + 1);
        menu_frame_row_line(left_edge, menu->y + next.y - gap, next.columns, next.widths, pass);
    }
    for_columns(item, left_edge, [&](s32, s32 column_x) { menu_frame_left_line(column_x, top, height, pass); });
    const s32 right_edge = right_end(item, left_edge);
    // The corner at the shared edge goes with the selected line: its right edge is one pixel
    // longer, and that of the line below starts one pixel lower but ends where it would anyway.
    if (below_selected) menu_frame_right_line(right_edge, top + 1, height - 1, pass);
    else menu_frame_right_line(right_edge, top, joined && selected ? height + 1 : height, pass);
    // Joined lines get their lower edge from the line that follows, so only the last one draws its
    // own. Separate lines have no such neighbour and each draw one.
    if (menu->line_style == MenuRecord::apart || last)
        menu_frame_bottom_line(left_edge, top + height, item.columns == 1 ? item.widths[0] : menu->width, pass);
}

// Colour and state are loaded once for a whole run of stretched fills. The matching end must
// follow before the sprite is tinted for anything else; draw_selection, for one, uses column_fill
// again.
static void begin_fill(const MenuRecord& menu, Ptr<Sprite2D> fill) {
    tint(fill, is_panel(menu) ? pale : plain(menu.focus ? 208 : 160));
    sprite_load_state(list, fill);
    fill->flags |= Sprite2D::colour_loaded;
}
void menu_row_fill_begin(Ptr<MenuRecord> menu) { begin_fill(*menu, row_fill); }
void menu_row_fill_end() { row_fill->flags.clear(Sprite2D::colour_loaded); }
void menu_column_fill_begin(Ptr<MenuRecord> menu) { begin_fill(*menu, column_fill); }
void menu_column_fill_end() { column_fill->flags.clear(Sprite2D::colour_loaded); }

void menu_item_draw_row_fill(Ptr<MenuRecord> menu, s32 number, s32 x) {
    const MenuItem& item = menu->item(number);
    // Covers the first column only; the others, and all of the functions line, belong to the
    // column fill. The line at the cursor is left out because, except in panels, draw_selection
    // fills its first cell.
    if (is_bare_title(*menu, item) || item.label == functions || menu->cursor == number) return;
    stretch(row_fill, x + item.x, menu->y + item.y, item.widths[0], item.height);
}
void menu_item_draw_column_fill(Ptr<MenuRecord> menu, s32 number, s32 x) {
    const MenuItem& item = menu->item(number);
    if (is_bare_title(*menu, item)) return;
    for_columns(item, x + item.x, [&](s32 c, s32 column_x) {
        if (c > 0 || item.label == functions)
            stretch(column_fill, column_x, menu->y + item.y, item.widths[c], item.height);
    });
}

// --- what is in them -------------------------------------------------------------------------------------------------

namespace {

/// One line of a menu, with all that its contents depend on.
struct LineDrawing {
    const MenuRecord& menu;
    const MenuItem& item;
    s32 y;
    bool has_focus, selected, highlighted; // levels are selected, but not highlighted

    LineDrawing(const MenuRecord& m, s32 number)
        : menu(m),
          item(m.item(number)),
          y(m.y + item.y),
          has_focus(m.focus != 0),
          selected(m.cursor == number),
          highlighted(selected && m.id != MenuId::level) {}

    void draw_column(s32 column, s32 x) const;

private:
    Tint text_colour(s32 column) const;
    void draw_selection(s32 x) const;
    void draw_gauge(s32 x, s32 width) const;
    void draw_functions(s32 x) const;
    void draw_cells(s32 column, s32 x) const;
    void draw_separators(s32 x, s32 width) const;
    bool shows_gauge(s32 column) const;
    bool shows_cells(s32 column) const;
    bool is_marked(s32 cell) const;
};

Tint LineDrawing::text_colour(s32 column) const {
    const bool is_label = column == 0;
    // Highlighting goes before everything else, even the title colour. Without focus the
    // highlighted line drops to half alpha, but keeps a warm label to show where the cursor was.
    if (highlighted) {
        if (has_focus) return is_label ? Tint{255, 240, 192, 255} : Tint{255, 255, 255, 255};
        return is_label ? Tint{255, 200, 100, 128} : Tint{255, 255, 255, 128};
    }
    if (is_label) return item.style == MenuItem::title ? Tint{255, 192, 96, 255} : Tint{255, 255, 255, 128};
    if (is_panel(menu)) return pale;
    return {255, 255, 255, u8(has_focus ? 192 : 128)};
}

void LineDrawing::draw_selection(s32 x) const {
    // In the level menu the cursor's line isn't highlighted, so it gets the ordinary column fill
    // instead of the selection colour.
    const Ptr<Sprite2D> fill = highlighted ? Ptr<Sprite2D>(selected_fill) : Ptr<Sprite2D>(column_fill);
    tint(fill, highlighted ? Tint{128, 216, 200, u8(has_focus ? 240 : 160)} : plain(208));
    stretch(fill, x, y, item.widths[0], item.height);
}

bool LineDrawing::shows_gauge(s32 column) const {
    const bool is_open_elsewhere = highlighted && !has_focus; // the level's own menu lies over it
    // The level gauge in the label column is always shown. Music and effects have a gauge in their
    // value columns only, where it gives way while another menu has the focus.
    if (item.label == level) return !is_open_elsewhere || column == 0;
    return (item.label == music || item.label == effects) && column > 0 && !is_open_elsewhere;
}
void LineDrawing::draw_gauge(s32 x, s32 width) const {
    constexpr s32 most = 127;
    tint(gauge_sprite, {195, 195, 195, 255});
    // A value of 127 fills the column. With a column of 100 and a sprite 64 wide, 127 gives a
    // scale of 1.5625 and 64 gives about 0.79, or some 50 pixels. Values above 127 would run past
    // the column.
    sprite_set_scale(gauge_sprite, float(width * item.value) / float(gauge_sprite->width * most), 1);
    sprite_draw_at(list, gauge_sprite, x, y);
}

void LineDrawing::draw_functions(s32 x) const {
    const Ptr<Sprite2D> text(item.texts[0].sprite);
    tint(controller_sprite, {255, 255, 255, 255});
    sprite_draw_at(list, controller_sprite, x + 51, y + 5);
    // Replaces the tint that draw_column has just given the text, and keeps the label bright while
    // the buttons menu lies on top.
    tint(text, {255, 192, 128, u8(has_focus || top_menu_is(MenuId::buttons) ? 255 : 128)});
    menu_draw_sprite_item(list, text, with_fading_shadow, 2);
}

// --- tables of results: a cell for each player ---

bool LineDrawing::shows_cells(s32 column) const {
    // These ranges rest on the order of MenuLabel, so a label put between their ends would get
    // cells too. The test of parameter also guards the divisions by it in draw_cells and
    // draw_separators.
    const bool has_cells =
        (item.label >= survive && item.label <= teams) || (item.label >= players && item.label <= total);
    return has_cells && menu.parameter > 0 && (column > 0 || item.label == players);
}
void LineDrawing::draw_separators(s32 x, s32 width) const {
    // The missing last gap is added before dividing, so that cells repeat evenly: a width of 158
    // for 4 players gives (158 + 2) / 4 = 40, of which 38 are the cell and 2 the separator.
    const s32 cell = (width + gap) / menu.parameter;
    for (s32 pass = 0; pass < 2; ++pass) {
        set_line_colour(pass == 0 ? pale : pale_shade);
        for (s32 k = 1; k < menu.parameter; ++k) menu_frame_left_line(x + k * cell, y, item.height, pass);
    }
}
/// The match that was played last, and who has won it, or come to this place.
bool LineDrawing::is_marked(s32 cell) const {
    const s32 place_of_player = player_places[u32(cell)];
    // Places count from 0, so the label first matches place 0. In the results of two, rows stand
    // for rules instead: survive matches rule 1, and only the winner's cell of the rule just
    // played is marked.
    if (menu.id != MenuId::results_of_two) return place_of_player == s32(item.label.value()) - s32(first);
    return match_settings->rules_for_two == s32(item.label.value()) - s32(survive) + 1 && place_of_player == 0;
}
void LineDrawing::draw_cells(s32 column, s32 x) const {
    const s32 width = item.widths[column], cell = (width + gap) / menu.parameter;
    const bool has_marks =
        (item.label >= survive && item.label <= teams) || (item.label >= first && item.label <= fourth);
    if (has_marks && column == 1)
        for (s32 k = 0; k < menu.parameter; ++k) {
            if (!is_marked(k)) continue;
            tint(selected_fill, {128, 216, 200, 240});
            stretch(selected_fill, x + k * cell, y, cell - gap, item.height);
        }

    begin_rectangles(pale);
    draw_separators(x, width);
    if (item.label == players && match_is_in_teams())
        for (s32 k = 0; k < menu.parameter; ++k) {
            // Bit k of teams is the team of player k: with teams = 6, players 1 and 2 have colour
            // 1, players 0 and 3 colour 0. The alpha is quartered so that the text on top stays
            // readable.
            const Colour& team = team_colours[match_settings->teams >> k & 1];
            set_line_colour({team.red, team.green, team.blue, u8(team.alpha >> 2)});
            rect_draw_wh(list, x + k * cell, y, cell - gap, s16(item.height));
        }
    rect_batch_end();
}

void LineDrawing::draw_column(s32 column, s32 x) const {
    const Ptr<Sprite2D> text(item.texts[column].sprite);
    // A column without a string may still have a gauge or cells, so only the work on its text
    // depends on the string. The text comes last to lie over the rest, and is drawn at the
    // sprite's own position, not at x.
    if (item.strings[column]) tint(text, text_colour(column));
    if (selected && column == 0 && !is_panel(menu)) draw_selection(x);
    if (item.label == functions) return draw_functions(x);
    if (shows_gauge(column)) draw_gauge(x, item.widths[column]);
    if (shows_cells(column)) draw_cells(column, x);
    if (!item.strings[column]) return;
    const bool is_cut_in = item.style == MenuItem::unavailable || (is_panel(menu) && column == 0);
    menu_draw_sprite_item(list, text, is_cut_in ? embossed : with_fading_shadow, 1);
}

} // namespace

void menu_item_draw_contents(Ptr<MenuRecord> menu, s32 number, s32 x) {
    const LineDrawing line(*menu, number);
    for_columns(line.item, x + line.item.x, [&](s32 column, s32 column_x) { line.draw_column(column, column_x); });
}

void menu_record_draw(Ptr<MenuRecord> menu) {
    if (menu->line_style == MenuRecord::invisible) return;
    const s32 x = menu->x, count = menu->count;
    const bool over_others = menu->id == MenuId::minutes || menu->id == MenuId::thousands;
    constexpr s32 shadow = 4;
    // The batch is opened even for a panel, which has no shadow, because the edges below are drawn
    // in it too.
    begin_rectangles({0, 0, 0, u8(over_others ? 192 : 96)});
    if (menu->line_style == MenuRecord::joined)
        rect_draw_wh(list, x, menu->y, menu->width + shadow, s16(menu->height + shadow));
    if (menu->line_style == MenuRecord::apart)
        for (s32 i = 0; i < count; ++i) {
            const MenuItem& item = menu->item(i);
            if (item.style == MenuItem::title) continue;
            // Taking off the inner gaps leaves the sum of the column widths: 40 and 60 give 102 -
            // 2 = 100.
            const s32 width = right_end(item, 0) - gap * (item.columns - 1);
            rect_draw_wh(list, x + item.x, menu->y + item.y, width + shadow, s16(item.height + shadow));
        }
    // The passes are the outer loop, so the first tone of every line is down before any second
    // tone. Neighbouring lines meet at their edges, and going line by line would mix the two
    // there.
    for (s32 pass = 0; pass < 2; ++pass)
        for (s32 i = 0; i < count; ++i) menu_item_draw_frame(menu, i, x, pass);
    rect_batch_end();

    menu_row_fill_begin(menu);
    for (s32 i = 0; i < count; ++i) menu_item_draw_row_fill(menu, i, x);
    menu_row_fill_end();
    menu_column_fill_begin(menu);
    for (s32 i = 0; i < count; ++i) menu_item_draw_column_fill(menu, i, x);
    menu_column_fill_end();
    for (s32 i = 0; i < count; ++i) menu_item_draw_contents(menu, i, x);
}

void menu_stack_draw(Ptr<ObjectSlot> host) {
    if (host_draw) host_draw(host);
    // The menus are drawn in one view only, which is 0, 1, 3 and 3 for one to four players. In the
    // screen and title modes this test doesn't apply, and host_draw runs in every case.
    const s32 last_view = player_count == 3 ? 3 : player_count - 1; // the fourth view shows a map then
    if (!game_mode_bits.has(mode_screen | mode_title) && view_index != last_view) return;
    gfx_begin_2d(list);
    // Goes from the bottom of the stack up, so that later menus cover those below them.
    for (s32 level_of_menu = 0; level_of_menu < menu_depth; ++level_of_menu)
        menu_record_draw(menu_stack[u32(level_of_menu)]);
    gfx_end_2d(list);
}

extern const std::span<const RoutineEntry> menu_drawing_routines{
    routines<menu_stack_draw, menu_record_draw, menu_draw_sprite_item, sprite_prim_color_if_changed,
             menu_draw_framed_box, menu_draw_inset_frame, menu_draw_lower_panel, menu_frame_row_line,
             menu_frame_left_line, menu_frame_bottom_line, menu_frame_right_line, menu_item_draw_frame,
             menu_row_fill_begin, menu_item_draw_row_fill, menu_row_fill_end, menu_column_fill_begin,
             menu_item_draw_column_fill, menu_column_fill_end, menu_item_draw_contents>};

} // namespace game

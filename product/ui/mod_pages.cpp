/*
 * Builds the list of mods and the page of a single mod from a copy of what the mod library says.
 * Both pages call look_anew(), which fills that copy again if it is marked as old, and then name
 * their rows from it. A row that is chosen changes nothing at once: it leaves a function in
 * turn.then, which runs when the picture is done, makes the change and marks the copy as old.
 * open_mod() sets which mod the single page shows, so it must run before that page's first
 * picture.
 */
#include "product/ui/mod_pages.hpp"

#include "libtrelix/mods.hpp"
#include "product/game_entry.hpp"
#include "product/program.hpp"
#include "product/ui/menu_picture.hpp"
#include "product/ui/typing.hpp"
#include "renderer/textures/image_files.hpp"

#include <cmath>
#include <string>

namespace kestrun {

using trelix::mods::ModOption;

/// What the pages show. It is asked for anew only after a change: a picture must cost next to nothing.
static struct {
    struct Mod {
        trelix::ModDetails details;
        bool enabled;
        // Both are empty when there is nothing to tell: no other mod needs this one, or nothing
        // keeps it from being used.
        std::string needed_by, obstacle;
    };
    std::vector<Mod> mods;
    std::vector<trelix::ModOpenError> errors;
    bool restart_needed = false;

    size_t chosen = 0; // the mod whose page is open, and what it has to say
    std::string about;
    // These three go by the same index: relevance[2] and values[2] belong to options[2].
    std::vector<ModOption> options;
    std::vector<bool> relevance;
    std::vector<trelix::ConfigValue> values;
    float thumbnail_shape = 0; // width to height; 0 without one

    // True at first, so that the first page to be shown fills everything.
    bool is_old = true;
} shown;

// Costs one test when nothing has changed. It replaces the vectors, so references into `shown`
// from before the call are no longer valid; the pages call it before they take any.
static void look_anew() {
    if (!std::exchange(shown.is_old, false)) return;
    shown.mods.clear();
    for (const trelix::ModDetails& mod : trelix::get_mod_details(mod_game_id))
        shown.mods.push_back({mod, trelix::is_mod_enabled(mod.mod_id), trelix::get_needing_mod(mod.mod_id),
                              trelix::get_mod_obstacle(mod.mod_id)});
    shown.errors = trelix::get_mod_open_errors();
    shown.restart_needed = trelix::is_restart_needed();
    // Without mods, `chosen` is 0 and so is the size, and there is no mod to ask about.
    if (shown.chosen >= shown.mods.size()) return;

    const trelix::ModDetails& mod = shown.mods[shown.chosen].details;
    shown.options = trelix::get_mod_config_schema(mod.mod_id);
    shown.relevance = trelix::get_mod_config_relevance(mod.mod_id);
    shown.values.clear();
    for (const ModOption& option : shown.options)
        shown.values.push_back(trelix::get_mod_config_value_by_id(mod.mod_id, option.id));
    // Gives "Version 1.2. Adds a stage." for a mod that names no author.
    shown.about = "Version " + mod.version;
    if (!mod.author.empty()) shown.about += ", by " + mod.author;
    shown.about += ". " + mod.description;
}

/// Changes come after the picture, and the next picture shows them.
static std::function<void()> then(std::function<void()> change) {
    // The mark is set after the change, so the next look_anew() reads the new state.
    return [change = std::move(change)] {
        change();
        shown.is_old = true;
    };
}

// --- one mod ---------------------------------------------------------------------------------------------------------

static void set_option(size_t place, const trelix::ConfigValue& value) {
    // The place counts in the options of the mod that is chosen when this runs, not when the row
    // was drawn.
    trelix::set_mod_config_value(shown.mods[shown.chosen].details.mod_id, shown.options[place].id, value);
    shown.is_old = true;
}

// The rows get a copy of the value to change, and the copy is written back after the picture.
// std::get throws if the value's kind doesn't fit the option's type.
static void show_option(MenuScreen& screen, MenuTurn& turn, size_t place) {
    const ModOption& option = shown.options[place];
    const char *const name = option.name.c_str(), *const help = option.description.c_str();
    trelix::ConfigValue value = shown.values[place];
    bool changed = false;
    switch (option.type) {
    case ModOption::Type::toggle: changed = screen.toggle(name, std::get<bool>(value), help); break;
    case ModOption::Type::choice: {
        std::vector<Choice> choices;
        // The choices only point to the names, which stay in `shown` until the call is over.
        for (const std::string& choice : option.choices) choices.push_back({"", choice.c_str()});
        changed = screen.choice(name, std::get<u32>(value), choices, help);
        break;
    }
    case ModOption::Type::number:
        changed = screen.number(name, std::get<double>(value), {option.min, option.max, option.step}, help);
        break;
    case ModOption::Type::text: {
        // Just one text is typed at a time. This tells which row it belongs to; otherwise each
        // text row of the page would show it.
        static size_t typed_place;
        const std::string& text = std::get<std::string>(value);
        const std::string* const typed = get_typed_text();
        const bool is_typed = typed && typed_place == place;
        if (!screen.text_row(name, is_typed ? *typed : text, is_typed, help)) return;
        // The text is copied, since `value`, which it refers to, is gone when this runs. Every
        // later edit starts from the stored value again.
        turn.then = [place, text] {
            typed_place = place;
            start_typing(text, trelix::mods::longest_option_text,
                         [place](const std::string& now) { set_option(place, now); });
        };
        return;
    }
    }
    if (changed) turn.then = [place, value] { set_option(place, value); };
}

static void open_mod(size_t place) {
    constexpr u32 longest_side = 2048;
    shown.chosen = place;
    shown.is_old = true;
    std::vector<u8> thumbnail = trelix::get_mod_thumbnail(shown.mods[place].details.mod_id);
    const auto size = Ulvo::readImageSize(thumbnail);
    // An image of 2048 by 1024 fits and gives the shape 2. One of 4096 by 512 is too long, and one
    // whose size can't be read doesn't fit either: the shape is then 0, the page shows no image,
    // and set_menu_image() gets no bytes.
    const bool fits = size && std::max(size->width, size->height) <= longest_side;
    shown.thumbnail_shape = fits ? float(size->width) / float(size->height) : 0;
    set_menu_image(fits ? std::move(thumbnail) : std::vector<u8>());
}

static void mod_page(MenuScreen& screen, MenuTurn& turn) {
    look_anew();
    // These refer into `shown`, so nothing may change it before the page ends. The changes below
    // copy the id for the same reason: they run later.
    const auto& [mod, enabled, needed_by, obstacle] = shown.mods[shown.chosen];
    const std::string& id = mod.mod_id;
    screen.begin(mod.display_name.c_str(), turn.press, turn.place);
    if (shown.thumbnail_shape) screen.image(shown.thumbnail_shape);

    std::string help =
        trelix::has_mod_code(id) ? "Contains program code. Turn it on only if you trust its author." : "";
    if (mod.is_game_mode)
        help = "A game mode. Start the program with --game " + mod.mod_game_id + " --game-mode " + id + ". " + help;
    bool on = enabled;
    // The first two rows only inform, and choosing them does nothing. They are for mods that are
    // off by the player's own setting; one that he has turned on keeps its toggle even with an
    // obstacle, so he can turn it off.
    if (!obstacle.empty() && !enabled) screen.action("Can't be used", "", obstacle.c_str());
    else if (!needed_by.empty() && !enabled)
        screen.action("Turned on", ("Needed by " + needed_by).c_str(), help.c_str());
    else if (screen.toggle("Turned on", on, help.c_str())) turn.then = then([id, on] { trelix::enable_mod(id, on); });

    constexpr const char* order = "Mods load one after the other, and those that others need come first. Of two that "
                                  "replace the same routine, the later one is turned off, unless it insists.";
    const size_t place = shown.chosen;
    // For the first mod `place - 1` wraps around to a huge number, but `possible` is false then
    // and the number isn't used.
    for (const auto& [label, to, possible] : {std::tuple("Load earlier", place - 1, place > 0),
                                              std::tuple("Load later", place + 1, place + 1 < shown.mods.size())}) {
        if (!possible || !screen.action(label, "", order)) continue;
        turn.then = then([id, to] {
            trelix::set_mod_order_position(mod_game_id, id, to);
            const auto now = trelix::get_mod_details(mod_game_id);
            // The mod may not land at `to`, as those that others need come first. It is looked up
            // by its id, so the page stays with the same mod.
            shown.chosen = size_t(std::ranges::find(now, id, &trelix::ModDetails::mod_id) - now.begin());
        });
    }
    // Options that don't matter now are left out, but `i` still counts them, as set_option() needs
    // the place among all.
    for (size_t i = 0; i < shown.options.size(); ++i)
        if (shown.relevance[i]) show_option(screen, turn, i);
    screen.action("About", "", shown.about.c_str());
    screen.end();
}

// --- all of them -----------------------------------------------------------------------------------------------------

void mods_page(MenuScreen& screen, MenuTurn& turn) {
    static bool had_restart_row = false; // in the picture before
    // A page that was never drawn has no rows yet. Coming back from a mod's page finds the old
    // number, and the list isn't asked for again unless something changed.
    const bool just_opened = turn.place.rows == 0;
    if (just_opened) shown.is_old = true;
    look_anew();
    // The restart row stands above the mods. If it has appeared since, a focus on row 2 moves to
    // 3; if it has gone, 3 becomes 2.
    if (!just_opened) turn.place.focus += shown.restart_needed - had_restart_row; // it stays with its mod
    had_restart_row = shown.restart_needed;
    screen.begin("Mods", turn.press, turn.place);
    if (shown.restart_needed &&
        screen.risky_action("Restart now", "Mods are loaded when the game starts. What it hasn't saved is lost."))
        turn.then = [] { restart_program(true); };
    for (size_t i = 0; i < shown.mods.size(); ++i) {
        const auto& [mod, enabled, needed_by, obstacle] = shown.mods[i];
        const std::string value = !obstacle.empty()    ? "Can't be used"
                                  : enabled            ? "On"
                                  : !needed_by.empty() ? "On, needed by " + needed_by
                                                       : "Off";
        const std::string& help = obstacle.empty() ? mod.description : obstacle;
        if (!screen.action(mod.display_name.c_str(), value.c_str(), help.c_str())) continue;
        // Both are set: the menu runs `then` before it opens the next page, so mod_page() already
        // finds this mod chosen.
        turn.next = mod_page;
        turn.then = [i] { open_mod(i); };
    }
    for (const trelix::ModOpenError& error : shown.errors) {
        std::string help = mod_open_error_to_string(error.code);
        if (!error.detail.empty()) help += ": " + error.detail;
        // The name from filename() is a temporary that lives until the call is over, so its
        // pointer must not be kept for longer.
        screen.action(error.path.filename().c_str(), "Can't be opened", help.c_str());
    }
    if (shown.mods.empty() && shown.errors.empty())
        screen.action("There were none at the start", "", "Put mods into the folder mods beside the program.");
    screen.end();
}

} // namespace kestrun

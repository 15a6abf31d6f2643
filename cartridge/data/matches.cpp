#include "cartridge/image.hpp"
#include "cartridge/people.hpp"
#include "game/props/props.hpp"
#include "game/versus/match_display.hpp"
#include "game/versus/match_settings.hpp"
#include "game/versus/pointer_arrow.hpp"
#include "game/versus/tokens.hpp"
#include "game/world/character_kinds.hpp"

#include <algorithm>
#include <array>

namespace cartridge {

using namespace game;

/// Who there is to choose from. Places without a kind are closed, or stand for chance. Two players begin with the first
/// and the last one, who carry the same gun.
static void put_kinds() {
    using enum Person::Kind;
    constexpr std::array<u8, 10> for_two{
        wren, odo, squire, cook, watchman, burning_falconer, seeking_falconer, cloaked_falconer, armour, captain};
    constexpr std::array<u8, 12> for_more{
        wren, wren, odo, squire, cook, watchman, captain, armour, cloaked_falconer, seeking_falconer, burning_falconer,
        wren};
    for (u32 pick = 0; pick < match_kinds_for_two.count; ++pick)
        match_kinds_for_two[pick] = pick < for_two.size() ? for_two[pick] : u8(CharacterKind::none);
    for (u32 pick = 0; pick < for_more.size(); ++pick) match_kinds_for_more[pick] = for_more[pick];
}

static void put_constants() {
    TokenConstants& tokens = *token_constants;
    tokens.light_height = 100;
    tokens.token_turn = tokens.colour_turn = 0.1;
    tokens.token_reach = tokens.colour_reach = 80;
    tokens.token_reach_up = tokens.colour_reach_up = 120;
    tokens.swing = tokens.radius = 50;
    tokens.rise = 20;

    ArrowConstants& arrow = *arrow_constants;
    arrow.share_of_height = 1;
    arrow.place[1] = arrow.first_place[1] = 48; // below the upper edge of half the screen
    arrow.place[2] = arrow.first_place[2] = 200;
}

/// Red, orange, yellow, green, cyan, blue and violet. The first and the sixth are also the players' own.
static void put_colours() {
    constexpr std::array<u32, 7> colours{0xFF2828, 0xFF961E, 0xFFF028, 0x3CE63C, 0x3CE6E6, 0x2D2DE1, 0xBE3CFF};
    for (u32 i = 0; i < token_colours.count; ++i) token_colours[i] = u8(colours[i / 3] >> (16 - 8 * (i % 3)));
}

void matches_data() {
    put_kinds();
    put_colours();
    put_constants();
    put(empty_view_line, " NO PLAYER 4");
    put(no_score_line, "0");
    put(score_line, "%d");
    put(seconds_line, "%02d");
}

} // namespace cartridge

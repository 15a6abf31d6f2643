#include "game/versus/match_settings.hpp"
#include "game/world/character_kinds.hpp"

#include <algorithm>
#include <array>

namespace cartridge {

using namespace game;

/// Who there is to choose from. Places without a kind are closed, or stand for chance.
static void put_kinds() {
    constexpr std::array<u8, 10> for_two{34, 35, 28, 29, 3, 6, 41, 44, 49, 51};
    constexpr std::array<u8, 12> for_more{34, 34, 35, 28, 29, 3, 6, 41, 44, 49, 51, 34};
    for (u32 pick = 0; pick < match_kinds_for_two.count; ++pick)
        match_kinds_for_two[pick] = pick < for_two.size() ? for_two[pick] : u8(CharacterKind::none);
    for (u32 pick = 0; pick < for_more.size(); ++pick) match_kinds_for_more[pick] = for_more[pick];
}

void matches_data() { put_kinds(); }

} // namespace cartridge

#pragma once

#include "cartridge/image.hpp"
#include "game/graphics/display_list.hpp"

namespace cartridge {

/// The render mode of the views: opaque, with smooth edges, and fading into the fog.
inline constexpr u32 surface_in_fog = 0xC8112078;
/// And their colours: those of the texture, in the light of the place.
inline constexpr game::DisplayCommand lit_texture = game::gfx::combine(
    {game::gfx::texel, game::gfx::zero, game::gfx::shade, game::gfx::zero},
    {game::gfx::zero, game::gfx::zero, game::gfx::zero, game::gfx::texel}, game::gfx::unchanged, game::gfx::unchanged);

// What moves, turns or shrinks a model, on top of the placement that the game gives it: for all that follows, or until
// `drop_matrix`.
constexpr game::DisplayCommand multiply_matrix(u32 matrix) { return {0xDA380001, matrix}; }
constexpr game::DisplayCommand push_matrix(u32 matrix) { return {0xDA380000, matrix}; }
inline constexpr game::DisplayCommand drop_matrix{0xD8380002, 64};

/// Writes a list of the game's data and ends it; throws when it doesn't fit its room.
template <u32 Address, u32 Room>
void put(guest::GlobalArray<Address, game::DisplayCommand, Room> place,
         std::initializer_list<game::DisplayCommand> commands) {
    if (commands.size() >= Room) throw std::length_error("no room for a display list");
    u32 i = 0;
    for (const game::DisplayCommand command : commands) place[i++] = command;
    place[i] = game::gfx::end();
}

/// The same for a list that only tables point to.
inline guest::Ptr<game::DisplayCommand> place_list(std::initializer_list<game::DisplayCommand> commands) {
    const auto list = place<game::DisplayCommand>(u32(commands.size()) + 1);
    s32 i = 0;
    for (const game::DisplayCommand command : commands) list[i++] = command;
    list[i] = game::gfx::end();
    return list;
}

} // namespace cartridge

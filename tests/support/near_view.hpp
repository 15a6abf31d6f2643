/// Shows a stage from any place, while the game goes on behind its own camera. Every frame of a run, to be looked at:
///
///     GameScreen screen;
///     screen.start();                                     // once the game's data are in memory
///     PictureSheet film(10);
///     for (int i = 0; i < 30; ++i) {
///         play.step(1, {.stick_y = 80});
///         film.add(view_beside(screen, play.player(), {-500, 20, 0}));
///     }
///     save_picture(film.sheet(), "run.png");
#pragma once

#include "game/graphics/frame.hpp"
#include "tests/support/game_screen.hpp"
#include "tests/support/picture_sheet.hpp"
#include "tests/support/stage_play.hpp"

/// Only the rooms are seen that the player's own place shows.
inline Picture view_from(GameScreen& screen, game::Point eye, game::Point target, float angle = 50) {
    using namespace game;
    const std::vector<u8> memory(guest::memory, guest::memory + guest::console_memory_size);
    player_eye.set(0, eye), event_eye.set(0, eye);
    player_target.set(0, target), event_target.set(0, target);
    player_camera_angle = event_camera_angle = angle;
    for (u32 i = 0; i < characters.count; ++i) characters[i].flags.clear(Character::out_of_view);
    StagePlay::frame.clear();
    render_frame_task();
    const Picture shown = screen.show(StagePlay::frame);
    std::ranges::copy(memory, guest::memory); // nobody has looked
    return shown;
}

/// A figure from head to foot, seen from so far off, in the directions of the map.
inline Picture view_beside(GameScreen& screen, const game::Character& figure, game::Point way) {
    const game::Point middle{figure.position->x, figure.position->y + 85, figure.position->z};
    return middle_of(view_from(screen, {middle.x + way.x, middle.y + way.y, middle.z + way.z}, middle, 30), 160, 212);
}

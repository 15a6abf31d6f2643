/// What a figure costs in a frame: its animation, its way and pose, its bones and strips, and the commands that draw
/// it. The aim is 60 microseconds.
#include "tests/support/figures.hpp"
#include "game/characters/character_drawing.hpp"
#include "game/characters/strips.hpp"
#include "game/graphics/frame.hpp"

#include <chrono>
#include <cstdio>

using namespace game;

// Puts one player figure on a small map and runs the four stages of its frame 200,000 times, each
// under its own clock: pose, bones, strips, commands. They run in this order within a frame. The
// model set and the texture slot are prepared once beforehand and aren't measured, and the result
// is only printed.
static double microseconds(auto work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count();
}

int main() {
    const FigureMachine machine;
    const TextMap map{"##########", "#........#", "#.a......#", "#........#", "#........#", "##########"};
    map.load();
    const Ptr<u8> kinds = GameMachine::scratch<u8>();
    // The list of kinds to load ends with none.
    kinds[0] = CharacterKind::player;
    kinds[1] = CharacterKind::none;
    resident_load(kinds);
    const Character& figure = FigureMachine::figure(player_role, map.at('a'));
    const Ptr<Character> at = pointer_to(figure);
    player_records[0] = at;
    character_setup_model_set(at);
    tex3d_slot_load(at);

    constexpr int frames = 200'000;
    double pose = 0, bones = 0, strips = 0, drawing = 0;
    for (int i = 0; i < frames; ++i) {
        // Once an animation has ended, the figure turns by half a circle and starts the other
        // walk, so there is movement to work out throughout the run.
        if (figure.flags.has(Character::ended)) { // he goes to and fro
            figure.heading += 3.14159f;
            request_animation(figure, figure.animation == cartridge::Motion::walk_right_first
                                          ? cartridge::Motion::walk_left_first
                                          : cartridge::Motion::walk_right_first);
        }
        pose += microseconds([&] { character_pose_update(at); });
        bones += microseconds([&] { skeleton_pose_prepare(at); });
        strips += microseconds([&] { tex3d_slot_draw(at); });
        // Each frame writes its commands over those of the last, so the list doesn't grow.
        main_gfx_pointer = frame_lists[0].commands;
        drawing += microseconds([&] { character_draw(figure.slot); });
    }
    const double whole = (pose + bones + strips + drawing) / frames;
    std::printf("a figure's frame: %.1f us, %.0f%% of what it may take\n", whole, 100 * whole / 60);
    // The sums cover all frames. With 1,500,000 us for the bones, a frame has 7.5 us of them,
    // which is 25% of a whole of 30 us.
    for (const auto& [name, part] : {std::pair("animation, way and pose", pose), std::pair("bones", bones),
                                     std::pair("strips", strips), std::pair("drawing", drawing)})
        std::printf("    %-24s %3.0f%%\n", name, 100 * part / frames / whole);
}

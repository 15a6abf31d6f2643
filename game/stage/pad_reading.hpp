/// How the players' presses get into the game. While the game shows itself, the first pad's come from the cartridge.
#pragma once

#include "game/system/pad_input.hpp"
#include "guest/routine.hpp"

namespace game {

/// Once in each step.
void controller_step();
GUEST_ROUTINE(0x8004CE94, controller_step);

// --- demonstrations --------------------------------------------------------------------------------------------------

inline constexpr Global<0x801390D4, u32> demo_counter; // of a demonstration's frames; 0 while a player plays
/// From then on the pads are left alone.
enum : u32 { demo_fades = 800, demo_is_over = 99999 };

enum class DemoState : u8 { none, left_to_player, playing };
inline constexpr Global<0x8010520F, DemoState> demo_state;

/// The maps that have one, in the order of the archive, up to a 0.
inline constexpr GlobalArray<0x80105208, u8, 7> demo_maps;
inline constexpr CartridgeOffset demo_archive{0x849240};

/// One step of a demonstration. The last one is followed by the end mark.
union DemoStep {
    enum : u16 { end_mark = 0xFFFF };
    u8 bytes[8];
    Field<0, u16> held;
    Field<2, s8> stick_x;
    Field<3, s8> stick_y;
    Field<6, u16> pressed;
};
static_assert(fits(&DemoStep::held, &DemoStep::stick_x, &DemoStep::stick_y, &DemoStep::pressed));
inline constexpr Global<0x80207800, DemoStep> demo_steps; // where they are loaded to
inline constexpr Global<0x801B0D18, Ptr<DemoStep>> next_demo_step;

} // namespace game

/// At the title, buttons pressed one after the other unlock something. The main menu gives what they promise.
#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

/// A code is a list of buttons that ends with 0; its last one is A or START.
inline constexpr u32 title_code_count = 6;
enum class CodeStep : u32 { open, pressed_with_others, pressed_alone };
inline constexpr GlobalArray<0x8010DC80, u32, title_code_count> code_progress;
inline constexpr GlobalArray<0x8010DC98, CodeStep, title_code_count> code_steps;
inline constexpr GlobalArray<0x8010DCB0, Ptr<u16>, title_code_count> title_codes;

inline constexpr Global<0x8010DCC8, u8> new_unlocks; // a bit for each code
inline constexpr Global<0x8010DC7C, u32> first_code_entered;
inline constexpr Global<0x8010DCCC, u32> last_code_entered;

void follow_codes(u16 held); // once a frame
void finish_codes();         // with A or START
void forget_codes();         // as far as they were entered

/// Gives what the entered codes promise. False when the player had it all.
bool unlock_what_codes_promise();

} // namespace game

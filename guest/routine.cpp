#include "guest/routine.hpp"

#include "platform/memory.hpp"

namespace guest {

// At the entry stand two bytes: a short jump back to the 16 bytes before it, or no-operations.
static constexpr std::array<u8, 2> jump_back{0xEB, 0xEE}, no_operations{0x90, 0x90};

void replace_routine(const RoutineEntry& routine, TranslatedFunction* function) {
    *routine.replacement = function;

    std::array<u8, 16> jump{0xFF, 0x25}; // jmp [rip + 0], the target behind it
    std::memcpy(&jump[6], &routine.to_replacement, sizeof routine.to_replacement);
    platform::write_code(routine.entry - jump.size(), jump);
    platform::write_code(routine.entry, jump_back);
}

void restore_routine(const RoutineEntry& routine) { platform::write_code(routine.entry, no_operations); }

} // namespace guest

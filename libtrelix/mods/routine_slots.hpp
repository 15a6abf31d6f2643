/// Routines of the game that mods have touched.
#pragma once

#include "guest/context.hpp"

#include <optional>
#include <vector>

namespace trelix::mods {

/// Hooks, then the routine or what took its place, then more hooks.
struct RoutineSlot {
    TranslatedFunction* target;
    std::vector<TranslatedFunction*> before, after;
    std::optional<size_t> replaced_by = {}; // a mod's number
};

/// Stands in the function table, with the slot's address as its number.
void run_slot(u8* memory, trelix_context* context, u64 slot);

/// Calls a function that sees registers and arguments as they are, and can change neither.
void run_aside(TranslatedFunction* function, u8* memory, const trelix_context& registers);

/// For a hook behind a routine: the registers that it returned with. Null for everybody else.
const trelix_context* get_returned_registers();

} // namespace trelix::mods

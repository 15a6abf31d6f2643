#include "libtrelix/mods/routine_slots.hpp"

#include "guest/calls.hpp"

namespace trelix::mods {

static constinit thread_local const trelix_context* returned_registers = nullptr;

const trelix_context* get_returned_registers() { return returned_registers; }

/// The odd float registers are found by a pointer into the record itself.
static void copy(const trelix_context& from, trelix_context& to) {
    to = from;
    to.f_odd = &to.f[0].u32l + (from.f_odd - &from.f[0].u32l);
}

void run_aside(TranslatedFunction* function, u8* memory, const trelix_context& registers,
               const trelix_context* returned) {
    constexpr u32 argument_words = 16; // more than any routine has
    trelix_context own;
    copy(registers, own);
    const u32 outer = u32(registers.r[29]), inner = (outer - 4 * argument_words) & ~7u;
    own.r[29] = guest::sign_extend(inner);
    std::memcpy(guest::host(inner), guest::host(outer), 4 * argument_words);
    const guest::Restore<const trelix_context*> here(returned_registers, returned);
    function(memory, &own);
}

void run_slot(u8* memory, trelix_context* context, u64 address) {
    const RoutineSlot& slot = *reinterpret_cast<const RoutineSlot*>(address);
    for (TranslatedFunction* const hook : slot.before) run_aside(hook, memory, *context);
    if (slot.after.empty()) return slot.target(memory, context);
    trelix_context arguments;
    copy(*context, arguments);
    slot.target(memory, context);
    for (TranslatedFunction* const hook : slot.after) run_aside(hook, memory, arguments, context);
}

} // namespace trelix::mods

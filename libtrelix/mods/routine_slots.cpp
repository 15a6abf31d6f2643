#include "libtrelix/mods/routine_slots.hpp"

#include "guest/calls.hpp"

#include <array>

namespace trelix::mods {

static constinit thread_local const trelix_context* returned_registers = nullptr;

const trelix_context* get_returned_registers() { return returned_registers; }

/// The odd float registers are found by a pointer into the record itself.
static void copy(const trelix_context& from, trelix_context& to) {
    to = from;
    to.f_odd = &to.f[0].u32l + (from.f_odd - &from.f[0].u32l);
}

/// What a call may have on the stack: more than any routine has.
using ArgumentWords = std::array<u32, 16>;
static ArgumentWords words_of(const trelix_context& registers) {
    ArgumentWords words;
    std::memcpy(words.data(), guest::host(u32(registers.r[29])), sizeof words);
    return words;
}

/// `returned` is what the routine has returned that the function follows.
static void run(TranslatedFunction* function, u8* memory, const trelix_context& registers, const ArgumentWords& words,
                const trelix_context* returned) {
    trelix_context own;
    copy(registers, own);
    const u32 inner = (u32(registers.r[29]) - u32(sizeof words)) & ~7u;
    own.r[29] = guest::sign_extend(inner);
    std::memcpy(guest::host(inner), words.data(), sizeof words);
    const guest::Restore<const trelix_context*> here(returned_registers, returned);
    function(memory, &own);
}

void run_aside(TranslatedFunction* function, u8* memory, const trelix_context& registers) {
    run(function, memory, registers, words_of(registers), nullptr);
}

void run_slot(u8* memory, trelix_context* context, u64 address) {
    const RoutineSlot& slot = *reinterpret_cast<const RoutineSlot*>(address);
    for (TranslatedFunction* const hook : slot.before) run_aside(hook, memory, *context);
    if (slot.after.empty()) return slot.target(memory, context);
    trelix_context arguments;
    copy(*context, arguments);
    const ArgumentWords words = words_of(*context); // whoever is called may change them where they lie
    slot.target(memory, context);
    for (TranslatedFunction* const hook : slot.after) run(hook, memory, arguments, words, context);
}

} // namespace trelix::mods

/// Game routines: plain typed C++ functions that also stand at a guest address.
///
/// GUEST_ROUTINE beside a routine's declaration names its address. Each module lists its routines once for the function
/// table, which reaches them through adapters made here. A mod can replace any routine: the function table then holds
/// the mod's code, and the routine's own entry jumps to it, so that direct C++ calls get there too.
///
/// Mods' console code finds a routine by its name. When it gets a better one, the old one goes behind it:
/// GUEST_ROUTINE(0x80087CD0, prop_model_set, stage_table_word_get).
#pragma once

#include "guest/calls.hpp"

namespace guest {

struct RoutineEntry {
    u32 address;
    TranslatedFunction* function; // the game's own body, whatever the entry holds by now
    u8* entry;                    // 16 free bytes lie before it, two no-operations at it, then the body
    void* to_replacement;
    TranslatedFunction** replacement;
};

template <auto Function> struct Routine;
template <class R, class... Args, R (*Function)(Args...)> struct Routine<Function> {
    static void function(u8*, trelix_context* c) {
        answer<R, Args...>(c, reinterpret_cast<R (*)(Args...)>(reinterpret_cast<u8*>(Function) + 2));
    }

    static R to_replacement(Args... args) { return call<R, Args...>(replacement, args...); }
    static inline constinit TranslatedFunction* replacement = nullptr;
};

/// Makes direct calls of the routine reach `function`, or its own body again.
void replace_routine(const RoutineEntry& routine, TranslatedFunction* function);
void restore_routine(const RoutineEntry& routine);

template <class> struct SignatureOf;
template <class R, class... Args> struct SignatureOf<R (*)(Args...)> { using Type = R(Args...); };

} // namespace guest

namespace game {

template <auto Function> consteval u32 missing_address() {
    static_assert(Function != Function, "include the header with this routine's GUEST_ROUTINE line");
    return 0;
}
template <auto Function> inline constexpr u32 address_of = missing_address<Function>();

/// A routine as the game stores it: `slot->update = callback<door_update>;`.
template <auto Function>
inline constexpr guest::Callback<typename guest::SignatureOf<decltype(Function)>::Type> callback(address_of<Function>);

/// A module's routines, for the function table.
template <auto... Functions>
inline const guest::RoutineEntry routines[]{
    {address_of<Functions>, &guest::Routine<Functions>::function, reinterpret_cast<u8*>(Functions),
     reinterpret_cast<void*>(&guest::Routine<Functions>::to_replacement), &guest::Routine<Functions>::replacement}...};

} // namespace game

/// Names the routine's guest address, keeps the compiler from inlining, cloning or merging it, and leaves room for a
/// jump before its entry. Stands in namespace game, right after the declaration.
#define GUEST_ROUTINE(address, function, ...)                                                                          \
    [[gnu::noipa, gnu::patchable_function_entry(18, 16)]] decltype(function) function;                                 \
    template <> inline constexpr u32 address_of<function> = address

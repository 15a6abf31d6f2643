/// What mods' hooks add to a call of a game routine. Routines that no mod has touched cost nothing more.
#include "guest/function_table.hpp"
#include "guest/routine.hpp"
#include "guest/stubs.hpp"
#include "libtrelix/mods/routine_slots.hpp"
#include "tests/support/guest_machine.hpp"

#include <chrono>
#include <cstdio>

namespace game {
using namespace guest;

s32 step(s32 a, s16 b, float c);
GUEST_ROUTINE(0x80030000, step);
s32 step(s32 a, s16 b, float c) { return a + b + s32(c); }

} // namespace game

// The hook does next to nothing, so the time measured for it is mostly that of being called.
static u64 hook_calls = 0;
static void hook(u8*, trelix_context*) { ++hook_calls; }

// Each result is the next call's first argument, so the calls form a chain. The value grows by 3 +
// 2 = 5 a call, to 25,000,000 in the end, which fits an s32.
static double nanoseconds_a_call() {
    constexpr int rounds = 5'000'000;
    const auto start = std::chrono::steady_clock::now();
    s32 value = 0;
    for (int i = 0; i < rounds; ++i) value = game::step(value, 3, 2.5f);
    const std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - start;
    // Claims to read the value; otherwise the compiler could drop the loop, whose result nothing
    // else uses.
    asm volatile("" ::"r"(value));
    return time.count() / rounds;
}

int main() {
    using trelix::mods::RoutineSlot;
    GuestMachine machine;
    const guest::RoutineEntry& routine = game::routines<game::step>[0];
    guest::Stubs stubs;
    const auto with = [&](size_t before, size_t after) {
        // The stub is given the slot's address as a plain number, and the slot lives only until
        // this lambda returns. So the calls have to be timed in here.
        const RoutineSlot slot{.target = routine.function,
                               .before = std::vector(before, &hook),
                               .after = std::vector(after, &hook)};
        guest::replace_routine(routine, stubs.make(trelix::mods::run_slot, reinterpret_cast<u64>(&slot)));
        return nanoseconds_a_call();
    };
    // The plain time has to come first, since `with` leaves the routine replaced.
    const double plain = nanoseconds_a_call(), none = with(0, 0);
    std::printf("untouched %.1f ns, replaced by itself %.1f ns\n", plain, none);
    for (const auto& [before, after] : {std::pair(1, 0), std::pair(10, 0), std::pair(0, 1), std::pair(0, 10)})
        std::printf("%2d before, %2d after: %.1f ns a hook\n", before, after,
                    (with(size_t(before), size_t(after)) - none) / (before + after));
}

/// What a call through the function table costs beside a plain C++ call of the same routine.
#include "guest/routine.hpp"
#include "tests/support/guest_machine.hpp"

#include <chrono>
#include <cstdio>

namespace game {
using namespace guest;

s32 step(s32 a, s16 b, float c);
GUEST_ROUTINE(0x80030000, step);
s32 step(s32 a, s16 b, float c) { return a + b + s32(c); }

} // namespace game

using namespace game;

// Taking the work as a template parameter lets the compiler inline the lambda, so the loop adds
// little of its own. The value grows by 5 a call, to 250,000,000, which fits an s32.
template <class Work> static double nanoseconds_a_call(Work work) {
    constexpr int rounds = 50'000'000;
    const auto start = std::chrono::steady_clock::now();
    s32 value = 0;
    for (int i = 0; i < rounds; ++i) value = work(value);
    const std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - start;
    // Without this use of the result the compiler could leave out the whole loop.
    asm volatile("" ::"r"(value));
    return time.count() / rounds;
}

int main() {
    GuestMachine machine;
    // Enters the routine under the address that it was declared with, before the first call
    // through the table.
    trelix::add_function_to_map(0x80030000, routines<step>[0].function);
    const Callback<s32(s32, s16, float)> stored = callback<step>;

    const double plain = nanoseconds_a_call([](s32 value) { return step(value, 3, 2.5f); });
    const double through_table = nanoseconds_a_call([&](s32 value) { return stored(value, 3, 2.5f); });
    std::printf("plain call %.2f ns, through the table %.2f ns: %.1f times, %.2f ns more\n", plain, through_table,
                through_table / plain, through_table - plain);
}

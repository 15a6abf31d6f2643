/*
 * Measures how translated console code fares in time, against a ratio and a limit in seconds. The
 * first test runs run_programs twice, linked in as native code and translated through a
 * ConsoleProgram, and bounds the quotient; the second bounds the time of a translation itself.
 * Both hand their work to time_of, so a single slow try can't fail them.
 */
#include "tests/support/checkout.hpp"
#include "tests/support/console_program.hpp"
#include "tests/support/sanitizers.hpp"

#include <algorithm>
#include <ctime>

extern "C" u32 run_programs(u8* to, u32 rounds);

/// The best of several tries, in seconds of the processor's time: others may be busy too.
template <class Work> static double time_of(Work&& work) {
    // Counts the calling thread alone: work that ran on another thread would seem free.
    const auto now = [] {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
    };
    double best = 1e9;
    for (int i = 0; i < 15; ++i) {
        const double start = now();
        work();
        best = std::min(best, now() - start);
    }
    return best;
}

TEST(LiveCodeSpeed, comes_close_to_the_hosts_own_code) {
    ConsoleProgram program(source_path("tests/N64Trelix/data/programs_O2"));
    constexpr u32 rounds = 20;
    std::array<u8, 4096> output;
    const double native = time_of([&] { run_programs(output.data(), rounds); });
    const double translated = time_of([&] { program.output_of(program.function("run_programs"), rounds); });
    RecordProperty("ratio", std::to_string(translated / native));
    std::printf("native %.3f ms, translated %.3f ms: %.2f\n", native * 1e3, translated * 1e3, translated / native);
    EXPECT_LE(translated / native, 2.6);
}

TEST(LiveCodeSpeed, translates_2000_functions_in_100_ms) {
    if (has_sanitizer) GTEST_SKIP() << "sanitizers take the time";
    ConsoleProgram program(source_path("tests/N64Trelix/data/programs_O2"));
    auto& context = program.context;
    // Taken before the list grows, so that i % known keeps picking from the original functions.
    // With 300 of them, i = 301 would copy number 1 again.
    const size_t known = context.functions.size();
    size_t size = 0;
    for (size_t i = 0; context.functions.size() < 2000; ++i) {
        context.add_function(N64Trelix::CodeFunction(context.functions[i % known]));
        size += context.functions.back().words.size();
    }
    const double time = time_of([&] { EXPECT_TRUE(translate_live(context, program.inputs)); });
    std::printf("%.1f ms for %zu instructions\n", time * 1e3, size);
    EXPECT_LE(time, 0.1);
}

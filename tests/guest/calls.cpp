/*
 * Checks that routines written in C++ can be called from guest code through registers and stack,
 * and from C++ by name, with the same results. A handful of small routines are tied to guest
 * addresses and put into a function table by the fixture. The tests then call them both ways,
 * store them as callbacks, replace them with hooks and leave them by an exception. What the calls
 * share is the machine's registers and its stack, whose pointer has to be back at the top
 * afterwards.
 */
#include "guest/errors.hpp"
#include "guest/function_table.hpp"
#include "guest/routine.hpp"
#include "tests/support/guest_machine.hpp"

#include <gtest/gtest.h>

#include <cstdlib>

namespace game {
using namespace guest;

// Routines of every shape that the game has.
struct Quotient {
    // Two words come back in two registers, the quotient in r[2] and the remainder in r[3].
    s32 quotient, remainder;
};
Quotient divide(s32 a, s32 b);
GUEST_ROUTINE(0x80030000, divide);
Quotient divide(s32 a, s32 b) { return {a / b, a % b}; }

double mix(float a, s32 b, float c, double d, u64 e);
GUEST_ROUTINE(0x80030100, mix);
double mix(float a, s32 b, float c, double d, u64 e) { return a + float(b) + c + d + double(e); }

s32 factorial(s32 n);
GUEST_ROUTINE(0x80030200, factorial);
// The call to itself goes through the function table like one from elsewhere, which lets a hook
// count the recursion further down.
s32 factorial(s32 n) { return n < 2 ? 1 : n * factorial(n - 1); }

void add_one(Ptr<s16> value);
GUEST_ROUTINE(0x80030300, add_one);
void add_one(Ptr<s16> value) { *value += 1; }

struct Ended {};
void end_thread();
GUEST_ROUTINE(0x80030400, end_thread);
void end_thread() {
    // Takes room on the guest stack, so that the exception has something to give back.
    const Local<u32, 10> scratch;
    throw Ended{};
}

// The sum of `count` unnamed numbers, every second one a float.
double sum(Ptr<u32> unused, s32 count, VariableArguments numbers);
GUEST_ROUTINE(0x80030500, sum);
double sum(Ptr<u32>, s32 count, VariableArguments numbers) {
    double total = 0;
    // A float among unnamed arguments travels as a double, hence next<double> for every second
    // one.
    for (s32 i = 0; i < count; ++i) total += i % 2 ? numbers.next<double>() : double(numbers.next<s32>());
    return total;
}

u8 narrow(u8 a, s8 b, bool c);
GUEST_ROUTINE(0x80030600, narrow);
u8 narrow(u8 a, s8 b, bool c) { return u8(a + b + c); }

WordAndFloat halve(s32 a);
GUEST_ROUTINE(0x80030700, halve);
WordAndFloat halve(s32 a) { return {a / 2}; }

// The fixture builds its table from this list, so a new routine has to be added here before it can
// be found by address.
static constexpr std::span<const RoutineEntry> test_routines{
    routines<divide, mix, factorial, add_one, end_thread, sum, narrow, halve>};
} // namespace game

using namespace game;

struct Calls : testing::Test {
    GuestMachine machine;
    std::vector<trelix::FunctionEntry> functions;
    trelix::SectionEntry section{0x1000, 0x80025C00, 0x20000, nullptr, 0};

    Calls() {
        // The reference matters: the table keeps the address of the entry itself, which a copy
        // made for the loop wouldn't outlive. Offsets count from the section's start, so
        // 0x80030000 becomes 0xA400.
        for (const RoutineEntry& routine : test_routines)
            functions.push_back({routine.function, routine.address - section.ram, 16, &routine});
        // Taken after the last push_back, since a growing vector moves its elements.
        section.functions = functions.data();
        section.function_count = functions.size();
        trelix::set_section_tables({&section, 1}, 1, {});
        start_game();
    }
    void start_game() {
        trelix::init_overlays();
        trelix::load_overlays(0x1000, 0x80025C00, 0x100000);
    }
    // Runs before the members go, so the table is reset while the section it was given still
    // exists.
    ~Calls() override { trelix::init_overlays(); }
};

TEST_F(Calls, TravelInRegistersAndOnTheStack) {
    EXPECT_EQ(machine.call(0x80030000, {u32(-17), 5}), u32(-3));
    EXPECT_EQ(u32(machine.registers.r[3]), u32(-2)) << "the second result";
    EXPECT_EQ(machine.registers.r[2], u64(-3)) << "sign-extended";
    // 0x1FF becomes 255 and 0x1FE becomes -2. 0x100 counts as true although its low byte is 0, so
    // the sum is 255 - 2 + 1 = 254.
    EXPECT_EQ(machine.call(0x80030600, {0x1FF, 0x1FE, 0x100}), 0xFEu)
        << "narrow arguments keep the low bits, true is any word but 0";

    EXPECT_EQ(machine.call(0x80030700, {u32(-20)}), u32(-10));
    EXPECT_EQ(machine.registers.f[0].fl, -10.0f) << "the same result as a float";
    EXPECT_EQ((call<WordAndFloat, s32>(trelix::get_function(0x80030700), 14)), 7);

    // A float first, then integers decide: f12, a1, a2, the double on the stack at an even word, then the long one.
    machine.registers.f[12].fl = 1.5f;
    // The first word is unused because the 1.5 is in f12, and the fourth fills up to the even
    // word. 0x40110000 and 0 make the double 4.25, then 0 and 1 the long integer: 1.5 - 2 + 3 +
    // 4.25 + 1 = 7.75.
    machine.call(0x80030100, {0, u32(-2), std::bit_cast<u32>(3.0f), 0, 0x40110000, 0, 0, 1});
    EXPECT_EQ(machine.registers.f[0].d, 7.75);
    EXPECT_EQ(
        (call<double, float, s32, float, double, u64>(trelix::get_function(0x80030100), 1.5f, -2, 3.0f, 4.25, 1u)),
        7.75);
    EXPECT_EQ((call<Quotient, s32, s32>(trelix::get_function(0x80030000), -17, 5).remainder), -2);
    EXPECT_EQ(u32(machine.registers.r[29]), GuestMachine::stack_top);
}

TEST_F(Calls, StoredRoutinesAreCalledWithTheirTypes) {
    const Ptr<Callback<void(Ptr<s16>)>> stored(0x80200000);
    *stored = callback<add_one>;
    EXPECT_EQ(*stored.as<u32>(), 0x80030300u);
    const Local<s16> value;
    *value = 41;
    (*stored)(value);
    EXPECT_EQ(*value, 42);
    // A callback takes one word of guest memory, and a word of 0 is null.
    EXPECT_EQ(stored.as<Callback<void()>>()[1], null);
}

TEST_F(Calls, UnnamedArgumentsLieInARow) {
    // Two arguments are named, so the unnamed ones begin at the third word.
    EXPECT_EQ(sum(null, 4, PackedArguments<2>(1, 0.5f, u8(3), 0.25)), 4.75);
    // From outside: two words in registers behind the named ones, the double at the next even word.
    machine.call(0x80030500, {0, 2, 40, 0xDEAD, 0x40000000, 0});
    // 40 + 2.0: the 0xDEAD only fills up to the even word and must not be read.
    EXPECT_EQ(machine.registers.f[0].d, 42.0);
}

TEST_F(Calls, ChangedPlacesGetTheirValuesBack) {
    static constexpr Global<0x80200000, u8> view;
    union Body {
        u8 bytes[8];
        Field<4, float> weight;
    };
    const Ptr<Body> body(0x80200010);
    const Ptr<s16> row(0x80200020);
    view = 1;
    body->weight = 2.5f;
    row[1] = -3;
    const auto end = [&] {
        // With a second argument the place is changed at once; without one its value is just
        // remembered, for a change that follows. They need names, as an unnamed one would put the
        // value back at the end of its own line.
        const Restore of_view(view, 4);
        const Restore of_weight(body->weight);
        const Restore of_element(row[1], 5);
        body->weight = 7.5f;
        EXPECT_TRUE(view == 4 && row[1] == 5);
        throw Ended{};
    };
    EXPECT_THROW(end(), Ended);
    EXPECT_TRUE(view == 1 && body->weight == 2.5f && row[1] == -3);
}

TEST_F(Calls, AThreadsEndLeavesRegistersAndStackInOrder) {
    EXPECT_THROW(call<void>(trelix::get_function(0x80030400)), Ended);
    EXPECT_EQ(u32(machine.registers.r[29]), GuestMachine::stack_top);
    // The throw passes through the call, which still has to make the machine's registers the
    // current ones again.
    EXPECT_EQ(context, &machine.registers);
}

TEST_F(Calls, ReplacementsReachDirectCallsToo) {
    trelix::add_function_to_map(0x80030000, [](u8*, trelix_context* c) { c->r[2] = c->r[4] + c->r[5]; });
    EXPECT_EQ(divide(100, 20).quotient, 120);
    EXPECT_EQ(machine.call(0x80030000, {100, 20}), 120u);

    // A hook calls the original, and sees its recursion.
    static int calls;
    // A static keeps its value when the test is repeated in the same process.
    calls = 0;
    trelix::add_function_to_map(0x80030200, [](u8* memory, trelix_context* c) {
        ++calls;
        // Asks for the original by its place in the section. get_function would find this hook
        // again and never come to an end.
        trelix::get_function_by_section_rom(0x1000, 0x80030200)(memory, c);
    });
    EXPECT_EQ(factorial(5), 120);
    EXPECT_EQ(calls, 5);

    // Unnamed arguments pass through.
    trelix::add_function_to_map(0x80030500, [](u8* memory, trelix_context* c) {
        // The count goes from 4 to 2 while the numbers stay where they are, so the original adds
        // just 1 and 0.5.
        c->r[5] = sign_extend(u32(c->r[5]) - 2);
        trelix::get_function_by_section_rom(0x1000, 0x80030500)(memory, c);
    });
    EXPECT_EQ(sum(null, 4, PackedArguments<2>(1, 0.5, 3, 0.25)), 1.5);

    // Loading the section anew drops the hooks, and that is why the count of calls stays at 5
    // below.
    start_game();
    EXPECT_EQ(divide(100, 20).quotient, 5) << "the next game starts with its own routines";
    EXPECT_EQ(factorial(5), 120);
    EXPECT_EQ(calls, 5);
}

/// What the compilers' programs don't show: odd jumps, calls to others, and what is refused.
#include "tests/support/compiled_text.hpp"
#include "tests/support/guest_machine.hpp"
#include "tests/support/mips_code.hpp"

#include "N64Trelix/live_generator.hpp"

#include <functional>

using namespace mips;
using namespace N64Trelix;

// It stays for the whole run because inputs keeps a pointer to it, and both translations and later
// calls take it from there.
static const u32 game_address = 0x80025C00;
static const LiveGeneratorInputs inputs{.reference_section_addresses = &game_address};

// Arguments go in through a0 and a1. Both result registers are cleared first, so functions that
// only add to v0 or v1 start from zero. The result in v0 is returned, while v1 stays in the
// machine for the caller to read before the next run. Other registers keep what earlier runs left
// in them.
static u64 run(GuestMachine& machine, TranslatedFunction* function, u64 first = 0, u64 second = 0) {
    machine.registers.r[a0] = first;
    machine.registers.r[a1] = second;
    machine.registers.r[v0] = machine.registers.r[v1] = 0;
    function(guest::memory, &machine.registers);
    return machine.registers.r[v0];
}

/// Runs the functions both ways.
static void check_both(TranslationContext context,
                       const std::function<void(GuestMachine&, const std::vector<TranslatedFunction*>&)>& check) {
    // One machine serves both rounds, so a check runs twice on it and has to set up whatever it
    // depends on, such as the status register, each time.
    GuestMachine machine;
    const auto live = translate_live(context, inputs);
    ASSERT_TRUE(live);
    // These pointers come from the live translation, which therefore has to outlive the check.
    check(machine, live->functions);
    const CompiledText text(context);
    std::vector<TranslatedFunction*> functions;
    // Looking the functions up in the context's order gives them the same indices as in the live
    // translation, so a check can use one index for both.
    for (const auto& function : context.functions) functions.push_back(text.function(function.name));
    check(machine, functions);
}

// A zero divisor leaves the dividend as the rest. The quotient is then 1 for a negative dividend
// in the signed operations and otherwise -1, with all bits set. The smallest number divided by -1
// has no quotient that fits, so it stays as it is with rest 0. A plain division in the host's code
// could trap in both situations.
TEST(Generators, division_never_stops_the_host) {
    const auto function = [](u32 operation) {
        return std::vector<u32>{divide(operation, a0, a1), mflo(v0), mfhi(v1), jr(ra), nop};
    };
    // These are indices into the list given to make_code below, not operation codes. The order
    // there, 26, 27, 30, 31, has to match this one.
    enum { div, divu, ddiv, ddivu };
    // The smallest word is written sign-extended, as 32-bit operations expect their operands.
    // Their results come back the same way: divu of 0xFFFFFFFF by 1 is expected as 64 set bits.
    constexpr u64 smallest = u64(1) << 63, smallest_word = 0xFFFFFFFF80000000;
    const struct {
        u32 operation;
        u64 dividend, divisor, quotient, rest;
    } cases[] = {
        {div, u64(-7), 0, 1, u64(-7)},
        {div, 7, 0, u64(-1), 7},
        {div, smallest_word, u64(-1), smallest_word, 0},
        {divu, 7, 0, u64(-1), 7},
        {divu, u64(-7), 0, u64(-1), u64(-7)},
        {divu, u64(-1), 1, u64(-1), 0},
        {ddiv, u64(-7), 0, 1, u64(-7)},
        {ddiv, smallest, u64(-1), smallest, 0},
        {ddivu, smallest, 0, u64(-1), smallest},
    };
    check_both(make_code({function(26), function(27), function(30), function(31)}),
               [&](GuestMachine& machine, const std::vector<TranslatedFunction*>& functions) {
                   for (const auto& [operation, dividend, divisor, quotient, rest] : cases) {
                       EXPECT_EQ(run(machine, functions[operation], dividend, divisor), quotient) << operation;
                       EXPECT_EQ(machine.registers.r[v1], rest) << operation << " " << dividend;
                   }
               });
}

TEST(Generators, odd_float_registers_are_halves_of_even_ones_unless_the_mode_says_otherwise) {
    // Builds a move between the two register sets: 17 in the top six bits selects the float unit,
    // and the operation, the general register and the float register follow in fields of five
    // bits.
    const auto move = [](u32 operation, u32 reg, u32 float_register) {
        return 17u << 26 | operation << 21 | reg << 16 | float_register << 11;
    };
    enum { mfc1, dmfc1, mtc1 = 4, dmtc1 };
    // Register 14 is cleared as a whole first, so nothing of an earlier run remains in its upper
    // half. Then a0 goes into 14 and a1 into 15, and v0 reads 14 as a whole while v1 reads 15 as a
    // word.
    const std::vector<u32> code{move(dmtc1, zero, 14),
                                move(mtc1, a0, 14),
                                move(dmfc1, v1, 14),
                                move(mtc1, a1, 15),
                                move(dmfc1, v0, 14),
                                move(mfc1, v1, 15),
                                jr(ra),
                                nop};
    check_both(make_code({code}), [&](GuestMachine& machine, const std::vector<TranslatedFunction*>& functions) {
        // With the bit 0x04000000 clear, 15 is the upper half of 14, and the whole is
        // 0x5566778811223344. With it set, 15 is a register of its own and 14 keeps only
        // 0x11223344. Reading 15 by itself gives the same word in both modes.
        for (const auto& [status, whole] : {std::pair(0u, 0x5566778811223344), {0x04000000u, 0x11223344}}) {
            cop0_status_write(&machine.registers, status);
            EXPECT_EQ(run(machine, functions[0], 0x11223344, 0x55667788), u64(whole)) << status;
            EXPECT_EQ(machine.registers.r[v1], 0x55667788u) << status;
        }
    });
}

// The numbers added tell which instructions ran. In the likely branch, a0 = 1 doesn't take the
// branch, so its delay slot is skipped: 1 + 100 = 101. With a0 = 0 the way in lands on that slot
// as an ordinary instruction, and 1 + 10 + 100 = 111.
TEST(Generators, delay_slots_that_others_jump_to) {
    const auto add = [](s32 number) { return addiu(v0, v0, number); };
    // Branch distances count from the delay slot, so 2 leads to the function's fourth word. The
    // add(1) behind this branch runs whether or not it is taken.
    const u32 way_in = beq(a0, zero, 2); // with zero the delay slot comes next
    // Its 100 goes to v1 and not v0, so a caller has to come back and add v1 itself before the
    // call shows in the result.
    const std::vector<u32> callee{jr(ra), addiu(v1, v1, 100)};
    const struct {
        const char* what;
        std::vector<u32> words;
        u64 with_zero, with_one;
    } cases[] = {
        {"of a call", {way_in, add(1), jal(code_address), add(10), jr(ra), addu(v0, v0, v1)}, 11, 111},
        {"of a jump", {way_in, add(1), beq(zero, zero, 2), add(10), add(100), jr(ra), nop}, 111, 11},
        {"of a branch", {way_in, add(1), beq(a0, zero, 2), add(10), add(100), jr(ra), nop}, 111, 111},
        {"of a likely branch", {way_in, add(1), beql(a0, zero, 2), add(10), add(100), jr(ra), nop}, 111, 101},
        {"of a return", {way_in, add(1), jr(ra), add(10), jr(ra), add(100)}, 111, 11},
        {"of a branch that calls", {addiu(a0, a0, -1), bgezal(a0, -4), add(10), jr(ra), addu(v0, v0, v1)}, 10, 110},
    };
    std::vector<std::vector<u32>> functions{callee};
    u32 size = 2;
    for (const auto& [what, words, with_zero, with_one] : cases) {
        functions.push_back(words);
        // The branch is word size + 1 of the whole code and distances count from the word after
        // it, so -size - 2 leads to word 0. Here 35 words come before, the branch is word 36, and
        // 37 - 37 = 0. The -4 in the table only marks the case that needs this.
        if (words[1] == bgezal(a0, -4)) functions.back()[1] = bgezal(a0, -s32(size) - 2); // to the callee
        size += u32(words.size());
    }
    check_both(make_code(functions), [&](GuestMachine& machine, const std::vector<TranslatedFunction*>& translated) {
        // The callee is function 0, so the functions of the cases start at 1.
        for (size_t i = 0; i < std::size(cases); ++i) {
            EXPECT_EQ(run(machine, translated[i + 1], 0), cases[i].with_zero) << cases[i].what;
            EXPECT_EQ(run(machine, translated[i + 1], 1), cases[i].with_one) << cases[i].what;
        }
    });
}

// --- calls to others -------------------------------------------------------------------------------------------------

static SectionReloc call_of(u32 instruction, u16 section, u32 symbol, u32 offset = 0) {
    // The instruction is counted in words from the start of the whole code, across functions: 10
    // is the first word of the second function when the first has ten.
    return {code_address + 4 * instruction, offset, symbol, section, RelocType::call, true};
}
// No function lies at this target. The relocation at the instruction decides where the call goes.
static const u32 elsewhere = jal(0x8F000000);

// Each binding adds a different amount, so the sum shows who was called and how often.
template <u32 Value> static void add_value(u8*, trelix_context* context) { context->r[v0] += Value; }

TEST(LiveCalls, go_where_they_are_bound_to) {
    GuestMachine machine;
    TranslationContext context =
        make_code({{elsewhere, nop, elsewhere, nop, elsewhere, nop, elsewhere, nop, jr(ra), nop}, {j(0x8F000000), nop}},
                  {call_of(0, import_section, 0), call_of(2, event_section, 0), call_of(4, 0, 0, 0x40),
                   call_of(6, 0, 0, 0x40), call_of(10, import_section, 0)});
    context.import_symbols.push_back({"give", context.add_dependency("friend")});
    context.event_symbols.push_back("happened");
    auto code = translate_live(context, inputs);
    ASSERT_TRUE(code);
    ASSERT_EQ(code->reference_symbol_calls.size(), 1u); // called twice
    EXPECT_EQ(code->reference_symbol_calls[0].section_offset, 0x40u);
    // This has to come before the bindings below. The exit happens in a child process, so the test
    // itself goes on.
    EXPECT_EXIT(run(machine, code->functions[0]), testing::ExitedWithCode(1), "nobody bound");

    code->import_calls[0] = add_value<1>;
    code->event_calls[0] = add_value<10>;
    code->reference_symbol_calls[0].target = add_value<100>;
    // The import gives 1, the event 10, and the two calls of the same game function 100 each: 211.
    EXPECT_EQ(run(machine, code->functions[0]), 211u);
    EXPECT_EQ(run(machine, code->functions[1]), 1u); // a jump instead of a call
    // A new binding counts at once, without translating again: 2 + 10 + 200 = 212.
    code->import_calls[0] = add_value<2>;
    EXPECT_EQ(run(machine, code->functions[0]), 212u);
}

struct ThreadEnds {};
static void end_thread(u8*, trelix_context*) { throw ThreadEnds(); }

// Function 0 calls function 1 directly, which calls function 2 through a0 (32 bytes are eight
// words), which calls end_thread through a1. The exception thus has to unwind three translated
// functions.
TEST(LiveCalls, let_exceptions_pass) {
    GuestMachine machine;
    // Each way to call: directly, by register inside the code, by register to somebody else.
    TranslationContext context = make_code(
        {{jal(code_address + 16), nop, jr(ra), nop}, {jalr(a0), nop, jr(ra), nop}, {jalr(a1), nop, jr(ra), nop}});
    auto code = translate_live(context, inputs);
    ASSERT_TRUE(code);
    trelix::add_function_to_map(0x80100000, end_thread);
    for (int i = 0; i < 1000; ++i) {
        // What the caller keeps in registers must be there afterwards.
        volatile int kept[6] = {i, i + 1, i + 2, i + 3, i + 4, i + 5};
        // Reading volatile values keeps the compiler from working out the sum beforehand. The six
        // are needed again after the throw, so if unwinding restored a register wrongly, the sum
        // would no longer be 6 * i + 15.
        const int a = kept[0], b = kept[1], c = kept[2], d = kept[3], e = kept[4], f = kept[5];
        EXPECT_THROW(run(machine, code->functions[0], code_address + 32, 0x80100000), ThreadEnds);
        ASSERT_EQ(a + b + c + d + e + f, 6 * i + 15);
    }
}

TEST(LiveCalls, a_jump_to_itself_pauses_the_thread) {
    GuestMachine machine;
    LiveGeneratorInputs pausing = inputs;
    // Throwing is what gets the test out again: the branch with distance -1 leads back to itself.
    pausing.pause_self = [](u8*) { throw ThreadEnds(); };
    const auto code = translate_live(make_code({{beq(zero, zero, -1), nop}}), pausing);
    ASSERT_TRUE(code);
    EXPECT_THROW(run(machine, code->functions[0]), ThreadEnds);
}

TEST(LiveCalls, end_the_process_where_the_console_would_stop) {
    GuestMachine machine;
    // The C library has a function named syscall too, hence the qualified name. The last function
    // is run with an address in the middle of an instruction, where no function can start.
    const auto code = translate_live(make_code({{mips::syscall}, {break_}, {jalr(a0), nop, jr(ra), nop}}), inputs);
    ASSERT_TRUE(code);
    EXPECT_EXIT(run(machine, code->functions[0]), testing::ExitedWithCode(1), "syscall at original vram 0x81000000");
    EXPECT_EXIT(run(machine, code->functions[1]), testing::ExitedWithCode(1), "");
    EXPECT_EXIT(run(machine, code->functions[2], 0x81000002), testing::ExitedWithCode(1),
                "find function at 0x81000002");
}

// --- what is refused -------------------------------------------------------------------------------------------------

TEST(Generators, refuse_what_they_would_get_wrong) {
    const struct {
        std::vector<u32> words;
        const char* message;
    } cases[] = {
        {{teq(a0, a1), jr(ra), nop}, "Unhandled instruction: teq\ta0,a1"},
        {{0x7C000000, nop}, "Unhandled instruction: .word\t0x7c000000"},
        {{beq(a0, zero, 1), beq(a1, zero, 1), nop, jr(ra), nop}, "A jump follows another at 0x81000004"},
        {{jr(a0), addiu(a0, a0, 4)}, "The register of the jump at 0x81000000 changes behind it"},
        {{jalr(a0, a1), nop, jr(ra), nop}, "Invalid return address reg for jalr"},
        {{beq(a0, zero, 100), nop, jr(ra), nop}, "branching outside"},
        {{jal(0x80000000), nop, jr(ra), nop}, "No function found for jal target: 0x80000000"},
        {{jal(code_address + 4), nop, jr(ra), nop}, "a call of what is no function"},
        {{0x40024800, jr(ra), nop}, "Unhandled cop0 register in mfc0: 9"},
    };
    for (const auto& [words, message] : cases) {
        // Capturing has to end in the same round, before the next case starts its own. The message
        // is searched for as a part of the output, so text around it doesn't matter.
        testing::internal::CaptureStderr();
        const auto code = translate_live(make_code({words}), inputs);
        EXPECT_NE(testing::internal::GetCapturedStderr().find(message), std::string::npos) << message;
        EXPECT_FALSE(code) << message;
    }
    std::string failed;
    // The first function is fine, so the name has to be that of the second, counted from 0.
    EXPECT_FALSE(translate_live(make_code({{jr(ra), nop}, {teq(a0, a1)}}), inputs, &failed));
    EXPECT_EQ(failed, "function_1");
}

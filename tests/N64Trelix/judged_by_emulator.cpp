/// The long run asks the console's compiler and an emulator: about random code, and about what is kept in `data`.
#include "N64Trelix/instructions.hpp"
#include "tests/support/checkout.hpp"
#include "tests/support/compiled_text.hpp"
#include "tests/support/console_program.hpp"

#include <fmt/format.h>
#include <random>

// Skipping returns from the function it stands in, so this has to be the first statement of the
// test itself. The variable only has to exist; its value isn't looked at.
#define FOR_LONG_RUNS                                                                                                  \
    if (!std::getenv("KESTRUN_LONG_TESTS")) GTEST_SKIP() << "takes minutes, and packages that ./test --long installs"

static const std::string console_folder = source_path("tests/N64Trelix/console/");

// --- random code -----------------------------------------------------------------------------------------------------

namespace {

/// Functions that load registers from where a0 points, do something with them and a1's 64 bytes, and store them again.
class RandomCode {
public:
    RandomCode(u32 seed, bool w) : random(seed), is_wide(w) {}

    // The functions are generated first, because they fill the text that is put into the frame
    // below. The list of names ends in a comma, which suits both places: helper follows it in the
    // declaration, and an initializer may end in one.
    std::string program(int functions) {
        std::string names;
        for (int i = 0; i < functions; ++i) {
            names += fmt::format("f{}, ", i);
            function(i);
        }
        // Each function gets 20 slots and 64 bytes with pseudorandom contents, and four bytes of
        // hash over both are written out. Every third slot is shifted down by 20, so wide code
        // also meets values that are no sign-extended words. helper changes registers 2 and 3,
        // which makes a missed or doubled call visible.
        return fmt::format(R"(typedef unsigned char u8;
typedef unsigned u32;
typedef unsigned long long u64;
typedef void Function(u64*, u8*);
extern Function {0}helper;
__asm__(R"--(
.text
.set noreorder
.set noat
.set arch=vr4300
.set gp={1}
.set fp=64
.type helper,@function
helper: xor $2,$2,$3
jr $31
addu $3,$3,$2
.size helper,.-helper
{2})--");
static Function* const functions[] = {{{0}}};
u32 run_random(u8* out) {{
    u32 i, j, hash, seed = 1;
    for (i = 0; i < {3}; ++i) {{
        u64 registers[20], bytes[8];
        for (j = 0; j < 20; ++j) registers[j] = (u64)(long long)(int)(seed = seed * 1664525 + 1013904223) >> (j % 3 ? 0 : 20);
        for (j = 0; j < 8; ++j) bytes[j] = registers[j] * 77;
        functions[i](registers, (u8*)bytes);
        for (j = 0, hash = 0; j < 20; ++j) hash = hash * 31 + (u32)registers[j] + (u32)(registers[j] >> 32) * 7;
        for (j = 0; j < 8; ++j) hash = hash * 31 + (u32)bytes[j] + (u32)(bytes[j] >> 32) * 7;
        for (j = 0; j < 4; ++j) *out++ = (u8)(hash >> (24 - 8 * j));
    }}
    return 4 * i;
}}
)",
                           names, is_wide ? 64 : 32, text, functions);
    }

private:
    // Arguments that draw random numbers are evaluated in an order that the host's compiler
    // chooses, so a seed may give another program elsewhere. The expected output therefore has to
    // come from the very file that was written.
    template <class... Arguments> void line(fmt::format_string<Arguments...> format, Arguments&&... arguments) {
        text += fmt::format(format, std::forward<Arguments>(arguments)...) + "\n";
    }
    // Gives 0 to end - 1; end has to be positive.
    int number(int end) { return int(random() % u32(end)); }
    // Random instructions get their registers here, so they can't overwrite the pointers in 4 and
    // 5, the address in 1, the loop counters in 24 and 25 or the return address in 31.
    int reg() { return registers[number(std::size(registers))]; }
    const char* one_of(std::initializer_list<const char*> choices) {
        return choices.begin()[number(int(choices.size()))];
    }

    void function(int index) {
        line(".type f{0},@function\nf{0}:", index);
        // The console is big-endian, so the lower word of a 64-bit slot is at offset 4. Narrow
        // code loads and stores just that word.
        const int low_half = is_wide ? 0 : 4;
        // The body may call helper, which overwrites register 31. Slot 18 lies beyond the 12 slots
        // of the registers and the float result in slot 17.
        line("sw $31,{}($4)", 8 * 18);
        for (size_t i = 0; i < std::size(registers); ++i)
            line("{} ${},{}($4)", is_wide ? "ld" : "lw", registers[i], 8 * i + low_half);
        // Register f4 starts as 0.0 and gathers the doubles of rare_things until it is stored as a
        // single at the end.
        line("mtc1 $0,$f0\ncvt.d.w $f4,$f0");
        block(10 + number(25), 2);
        for (size_t i = 0; i < std::size(registers); ++i)
            line("{} ${},{}($4)", is_wide ? "sd" : "sw", registers[i], 8 * i + low_half);
        line("cvt.s.d $f6,$f4\nswc1 $f6,{}($4)", 8 * 17);
        // The delay slot clears the slot of the return address. Otherwise the hash would depend on
        // where the code lies in memory.
        line("lw $31,{0}($4)\njr $31\nsw $0,{0}($4)", 8 * 18);
        line(".size f{0},.-f{0}", index);
    }

    void block(int statements, int depth) {
        while (statements-- > 0) {
            // At depth 0 the kinds end at 6, so neither conditions nor loops are chosen. This is
            // what ends the recursion.
            const int kind = number(depth ? 12 : 7);
            if (kind < 4) calculation();
            else if (kind < 6) memory_access();
            else if (kind == 6) rare_things();
            else if (kind < 11) condition(depth);
            else loop(depth);
        }
    }

    // Writes exactly one instruction in each case, because conditions and loops use it to fill
    // delay slots. A second one would end up behind the jump.
    void calculation() {
        if (is_wide && number(3) == 0) {
            if (number(2))
                line("{} ${},${},${}", one_of({"daddu", "dsubu", "dsllv", "dsrlv", "dsrav"}), reg(), reg(), reg());
            else
                line("{} ${},${},{}", one_of({"dsll", "dsrl", "dsra", "dsll32", "dsra32", "daddiu"}), reg(), reg(),
                     number(32));
            return;
        }
        switch (number(4)) {
        case 0: line("{} ${},${},{}", one_of({"addiu", "slti", "sltiu"}), reg(), reg(), number(65536) - 32768); break;
        case 1: line("{} ${},${},{}", one_of({"andi", "ori", "xori"}), reg(), reg(), number(65536)); break;
        // Wide code gets no sra or srav, since its registers can hold more than a sign-extended
        // word. It still shifts arithmetically with the 64-bit dsra32 and dsrav.
        case 2: line("{} ${},${},{}", one_of({"sll", "srl", is_wide ? "sll" : "sra"}), reg(), reg(), number(32)); break;
        default:
            line("{} ${},${},${}",
                 one_of({"addu", "subu", "and", "or", "xor", "nor", "slt", "sltu", "sllv", "srlv",
                         is_wide ? "sllv" : "srav"}),
                 reg(), reg(), is_wide || number(8) ? reg() : 0); // the emulator has its own ways with 0
        }
    }

    void memory_access() {
        int base = 5, start = 0;
        if (number(2)) { // at an address that is calculated
            base = 1;
            // Masking with 24 gives 0, 8, 16 or 24, so the address stays aligned for eight bytes.
            // With 24 taken off the range, the farthest access of eight bytes starts at 24 + 32 =
            // 56 and ends exactly at 64.
            line("andi $1,${},24\naddu $1,$1,$5", reg());
            start = 24;
        }
        // One time in ten it is register 0: a store then writes zeros, and a load must leave the
        // register zero.
        const int value = number(10) ? reg() : 0;
        const auto access = [&](const char* instruction, int size) {
            line("{} ${},{}(${})", instruction, value, number((64 - start) / size) * size, base);
        };
        if (is_wide && number(3) == 0) access(one_of({"ld", "sd"}), 8);
        else if (is_wide && number(3) == 0) access(one_of({"ldl", "ldr", "sdl", "sdr"}), 1);
        else if (number(2)) access(one_of({"lw", "sw", is_wide ? "lwu" : "lw"}), 4);
        else if (number(2)) access(one_of({"lh", "lhu", "sh"}), 2);
        else access(one_of({"lb", "lbu", "sb", "lwl", "lwr", "swl", "swr"}), 1);
    }

    // Cases 1 and 2 break to reach the reading of lo and hi at the end. The others return, as they
    // have no such result. Many of these write several instructions, so none of this may go into a
    // delay slot.
    void rare_things() {
        const int a = reg(), b = reg();
        switch (number(7)) {
        case 4: line("lui $1,%hi(helper)\naddiu $1,$1,%lo(helper)\njalr $1\nxor ${},${},${}", reg(), a, b); return;
        // The singles are made from whole words, so even their product stays around 2^62 at most:
        // neither infinity nor NaN gets into the comparison.
        case 5: // singles
            line("mtc1 ${},$f8\nmtc1 ${},$f10\ncvt.s.w $f8,$f8\ncvt.s.w $f12,$f10\n{} $f8,$f8,$f12", a, b,
                 one_of({"add.s", "sub.s", "mul.s"}));
            // The likely forms run the delay slot only when they branch, the others always. The
            // result is read back as bits, so a wrong sign shows too.
            line("c.le.s $f8,$f12\n{} 1f\n{}\n{} $f8,$f8\n1:\nmfc1 ${},$f8", one_of({"bc1t", "bc1f", "bc1tl", "bc1fl"}),
                 one_of({"neg.s $f12,$f12", "abs.s $f8,$f8", "mtc1 $2,$f10"}), one_of({"neg.s", "abs.s", "mov.s"}),
                 reg());
            return;
        // The bytes loaded can be any pattern, even a NaN, so they are only moved and never
        // calculated with.
        case 6: // the same register as a double, and as a word
            line("sw ${},{}($5)\nldc1 $f14,{}($5)\nmov.d $f16,$f14\nmtc1 ${},$f14\nswc1 $f14,{}($5)", a, 4 * number(16),
                 8 * number(8), b, 4 * number(16));
            line("lwc1 $f16,{}($5)\nsdc1 ${},{}($5)\nmfc1 ${},$f16", 4 * number(16), one_of({"f14", "f16"}),
                 8 * number(8), reg());
            return;
        case 0: line("jal helper\naddu ${},${},${}", reg(), a, b); return;
        // Setting the lowest bit keeps the divisor from being zero. With $0 as destination, the
        // assembler writes the bare division without checks of its own.
        case 1: line("ori ${0},${0},1\n{1} $0,${2},${0}", b, one_of({"div", "divu"}), a); break;
        case 2: line("{} ${},${}", one_of({"mult", "multu"}), a, b); break;
        default:
            line("mtc1 ${},$f0\ncvt.d.w $f2,$f0\n{} $f4,$f4,$f2\nc.lt.d $f4,$f2\nbc1t 1f\naddu ${},${},${}\nneg.d "
                 "$f4,$f4\n1:",
                 a, one_of({"add.d", "sub.d"}), reg(), a, b);
            return;
        }
        line("mflo ${}\nmfhi ${}", reg(), reg());
    }

    // The branch skips the first block. Half of the time a second block follows, which the first
    // one jumps over, so each way runs one of them. Labels are numbers taken from the counter, and
    // no two conditions or loops share one.
    void condition(int depth) {
        const int label = ++labels;
        const char* likely = number(3) ? "" : "l";
        if (number(2)) line("{}{} ${},${},{}f", one_of({"beq", "bne"}), likely, reg(), number(3) ? reg() : 0, label);
        else line("{}{} ${},{}f", one_of({"blez", "bgtz", "bltz", "bgez"}), likely, reg(), label);
        calculation(); // in the delay slot
        block(1 + number(4), depth - 1);
        if (number(2)) {
            const int end = ++labels;
            line("b {}f", end);
            calculation();
            line("{}:", label);
            block(1 + number(4), depth - 1);
            line("{}:", end);
        } else {
            line("{}:", label);
        }
    }

    void loop(int depth) {
        // A loop inside another is always at depth 1 and so has its own counter. The body can't
        // change either, so every loop ends: at most 6 * 6 = 36 rounds for an inner body.
        const int counter = depth == 2 ? 24 : 25, label = ++labels;
        line("addiu ${},$0,{}\n{}:", counter, 1 + number(6), label);
        block(1 + number(8), depth - 1);
        line("addiu ${0},${0},-1\nbgtz ${0},{1}b", counter, label);
        calculation();
    }

    // The position in this list is also the slot of the register, so there must be fewer than 18
    // to keep slots 17 and 18 free.
    static constexpr int registers[] = {2, 3, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
    std::mt19937 random;
    const bool is_wide;
    std::string text;
    // Numbering begins above 10, so these labels never meet the 1 that rare_things uses again and
    // again.
    int labels = 10;
};

} // namespace

TEST(JudgedByEmulator, random_code) {
    FOR_LONG_RUNS;
    for (u32 seed = 1; seed <= 40; ++seed) {
        const bool is_wide = seed % 2;
        // The temporary stream is closed at the end of this statement, so the file is complete
        // before the judge reads it.
        std::ofstream("random.c") << RandomCode(seed, is_wide).program(100);
        const std::string judge =
            console_folder + "judge random.c random " + (is_wide ? "n32" : "32") + " 'run_random(to)' run_random";
        ASSERT_EQ(std::system(judge.c_str()), 0) << seed;
        ConsoleProgram program("random");
        const auto expected = read_file("random.expected");
        ASSERT_EQ(program.output_of(program.function("run_random")), expected) << seed;
        // Picks the seeds 1, 10, 11, 20, 21, 30, 31 and 40, four wide and four narrow, for a
        // second round through C.
        if (seed % 10 < 2) {
            const CompiledText text(program.context);
            // run_random calls through a table of console addresses. Entering the compiled
            // functions under these addresses makes those calls reach them.
            for (const auto& function : program.context.functions)
                trelix::add_function_to_map(program.context.load_address(function), text.function(function.name));
            ASSERT_EQ(program.output_of(text.function("run_random")), expected) << seed;
        }
    }
}

// --- what is kept ----------------------------------------------------------------------------------------------------

TEST(JudgedByEmulator, results_that_are_kept) {
    FOR_LONG_RUNS;
    // The results are made in the working directory, so the kept ones are only read and compared,
    // never replaced.
    ASSERT_EQ(std::system((console_folder + "make .").c_str()), 0);
    for (const std::string name : {"instructions", "programs_O2", "programs_O3", "programs_Os"})
        EXPECT_EQ(read_file(name + ".expected"), read_file(source_path("tests/N64Trelix/data/") + name + ".expected"));
}

// --- what authors get wrong ------------------------------------------------------------------------------------------

TEST(ModBuilding, finds_the_games_names) {
    FOR_LONG_RUNS;
    const struct {
        const char* code;
        const char* message; // none: it can be built
    } cases[]{
        {"extern void* player_records[4]; extern char save_file_name[20]; extern int current_map;"
         "void sprite_draw(void*, void*); void f(void) { sprite_draw(player_records[current_map], save_file_name); }",
         ""},
        {"void spawn_place(void); void f(void) { spawn_place(); }", ""}, // an old name
        {"void trelix_log(const char*); void f(void) { trelix_log(0); }", ""},
        {"extern int nobody_knows; int f(void) { return nobody_knows; }",
         "nobody_knows is neither the game's nor imported\n"},
        {"extern int scheduler_client; int f(void) { return scheduler_client; }",
         "The game has several that are called scheduler_client: 0x80122194 0x801A8C64 - use the address that you "
         "mean\n"},
        {"void trelix_log(const char*); void (*const table[])(const char*) = {trelix_log}; void f(void) { table[0](0); "
         "}",
         "trelix_log isn't in the mod: it can be called, but has no address\n"},
        {"void happened(void); void* f(void) { return happened; }",
         "happened isn't in the mod: it can be called, but has no address\n"},
    };
    for (const auto& [code, message] : cases) {
        SCOPED_TRACE(code);
        std::ofstream("mod.c") << code;
        const std::string build =
            source_path("N64Trelix/tools/build_mod") + " mod.c . --import '*:trelix_log' --event happened 2>messages";
        // An empty message means that the build must succeed, any other that it must fail.
        EXPECT_EQ(std::system(build.c_str()) == 0, !*message);
        std::ifstream messages("messages");
        // The whole output is compared, so a build that succeeds must also be silent.
        EXPECT_EQ(std::string(std::istreambuf_iterator(messages), {}), message);
    }
}

TEST(JudgedByEmulator, names_of_instructions) {
    FOR_LONG_RUNS;
    // With a fixed seed every run tests the same words.
    std::mt19937 random(1);
    std::vector<u32> words;
    std::ofstream file("words", std::ios::binary);
    for (int i = 0; i < 200000; ++i) {
        u32 word = u32(random());
        // Clears the top six bits and bits 6 to 10, but keeps the register fields and the six bits
        // that select the operation.
        if (i % 3 == 1) word &= 0x03FFF83F; // among those without an immediate
        if (i % 3 == 2) word = 0x44000000 | (word & 0x01FFFFFF) | (random() % 8 << 21); // or with floats
        words.push_back(word);
        // objdump is told to read big-endian words, so the bytes are swapped before a
        // little-endian host writes them.
        const u32 stored = __builtin_bswap32(word);
        file.write(reinterpret_cast<const char*>(&stored), 4);
    }
    file.close();
    // With -z, zeros are disassembled too and not shortened, which keeps one line per word. The
    // base address is the one given to decode below, so branch targets agree.
    ASSERT_EQ(
        std::system(
            "mips-linux-gnu-objdump -D -z -b binary -m mips:4300 -EB -M no-aliases,gpr-names=32,fpr-names=numeric "
            "--adjust-vma=0x80000000 words | sed -n 's/^ *80[^\\t]*\\t[^\\t]*\\t//p' > texts"),
        0);
    std::ifstream texts("texts");
    std::string text;
    size_t known = 0;
    for (u32 i = 0; i < words.size(); ++i) {
        // Reads a line for every word, even those skipped below; otherwise texts and words would
        // get out of step.
        ASSERT_TRUE(std::getline(texts, text));
        const N64Trelix::Instruction instruction = N64Trelix::decode(words[i], 0x80000000 + 4 * i);
        using enum N64Trelix::Id;
        // Few words are instructions. Of those that are, the assembler has more names for some than it needs.
        if (instruction.id == unknown || text.starts_with("neg") || text.starts_with("dneg") || text.starts_with("dli"))
            continue;
        if (instruction.id == b || instruction.rd() == 0) continue;
        EXPECT_EQ(instruction.text(), text) << std::hex << words[i];
        ++known;
    }
    // Skipped words prove nothing, so more than a quarter of the 200000 have to have been
    // compared.
    EXPECT_GT(known, 50000u);
}

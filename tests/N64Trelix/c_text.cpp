/*
 * Tests the translation of MIPS machine words into C text, and beside it the search for the
 * function that a call means and the analysis of stack use and jump tables. Small programs are put
 * together from instruction helpers and make_code, then go to translate_to_c,
 * find_function_by_vram_section or analyze_function. Text is compared literally, so a change in
 * the generator's spacing, hexadecimal form or order of operands shows up here. Sections,
 * relocations, symbols and hooks are filled in by hand in a context that each test builds for
 * itself.
 */
#include "N64Trelix/c_generator.hpp"
#include "tests/support/mips_code.hpp"

#include <gtest/gtest.h>

using namespace mips;
using namespace N64Trelix;

/// What the generator writes for the first instruction, without its comment.
static std::string text_of(TranslationContext context) {
    // A refusal passes through the cutting below whole: neither "// 0x" nor a line end is found,
    // npos + 1 gives 0, and the text returned is "refused", which the failing case then prints.
    const std::string text = translate_to_c(context, 0, true).value_or("refused");
    // The instruction's comment ends at the next line break, and the statement is the line after
    // it, taken without its indentation. Of a statement with several lines just the first is kept,
    // so branches are compared up to their opening brace.
    const size_t start = text.find('\n', text.find("// 0x")) + 1;
    const size_t word = text.find_first_not_of(' ', start);
    return text.substr(word, text.find('\n', word) - word);
}

TEST(CText, of_instructions) {
    const struct {
        u32 word;
        const char* text;
    } cases[] = {
        {addu(v0, a0, a1), "ctx->r2 = ADD32(ctx->r4, ctx->r5);"},
        {addiu(v0, a0, -8), "ctx->r2 = ADD32(ctx->r4, -0X8);"},
        {ori(v0, zero, 0xFFFF), "ctx->r2 = 0 | 0XFFFF;"},
        {lui(v0, 0x8100), "ctx->r2 = S32(0X8100 << 16);"},
        {lw(v0, 16, sp), "ctx->r2 = MEM_W(ctx->r29, 0X10);"},
        {sw(v0, 16, sp), "MEM_W(0X10, ctx->r29) = ctx->r2;"},
        {sll(v0, a0, 3), "ctx->r2 = S32(ctx->r4 << 3);"},
        {of_registers(42, v0, a0, a1), "ctx->r2 = SIGNED(ctx->r4) < SIGNED(ctx->r5) ? 1 : 0;"}, // slt
        {of_registers(39, v0, a0, a1), "ctx->r2 = ~(ctx->r4 | ctx->r5);"},                      // nor
        {of_registers(7, v0, a1, a0), "ctx->r2 = S32(SIGNED(ctx->r4) >> (ctx->r5 & 31));"},     // srav
        {of_registers(63, v0, 0, a0, 4), "ctx->r2 = SIGNED(ctx->r4) >> (4 + 32);"},             // dsra32
        {of_registers(24, 0, a0, a1), "result = S64(S32(ctx->r4)) * S64(S32(ctx->r5)); lo = S32(result >> 0); hi = "
                                      "S32(result >> 32);"}, // mult
        {beq(a0, zero, 1), "if (!ctx->r4) {"},
        {with_immediate(5, a0, zero, 1), "if (ctx->r4) {"},          // bne
        {with_immediate(1, a0, 0, 1), "if (SIGNED(ctx->r4) < 0) {"}, // bltz
        {with_immediate(34, a0, v0, 3), "ctx->r2 = do_lwl(rdram, ctx->r2, ctx->r4, 0X3);"},
        {with_immediate(42, a0, v0, 3), "do_swl(rdram, 0X3, ctx->r4, ctx->r2);"},
        {0x44821800, "ctx->f_odd[(3 - 1) * 2] = ctx->r2;"}, // mtc1 v0,$f3
        {0x44022000, "ctx->r2 = (int32_t)ctx->f4.u32l;"},   // mfc1 v0,$f4
        {mips::syscall, "trelix_syscall_handler(rdram, ctx, 0x81000000);"},
        {j(code_address), "pause_self(rdram);"},
    };
    // Three words follow the one under test, so a branch with offset 1 has a nop in its delay slot
    // and lands on the jr at code_address + 8, inside the function. j(code_address) jumps to
    // itself, hence the pause.
    for (const auto& [word, text] : cases)
        EXPECT_EQ(text_of(make_code({{word, nop, jr(ra), nop}})), text) << std::hex << word;
}

TEST(CText, of_relocated_halves) {
    const auto text = [](u32 word, u16 section, RelocType type, bool reference) {
        // The word's own immediate is 0; the 0x1234 in the expected text comes from this
        // relocation. Its last flag picks between RELOC_ and REF_RELOC_.
        return text_of(make_code({{word, jr(ra), nop}}, {{code_address, 0x1234, 0, section, type, reference}}));
    };
    EXPECT_EQ(text(lui(v0, 0), 0, RelocType::high_half, false), "ctx->r2 = S32(RELOC_HI16(0, 0X1234) << 16);");
    EXPECT_EQ(text(lw(v0, 0, v0), 0, RelocType::low_half, true),
              "ctx->r2 = MEM_W(ctx->r2, (int16_t)REF_RELOC_LO16(0, 0X1234));");
}

TEST(CText, of_calls) {
    TranslationContext context = make_code({{jal(0x8F000000), nop, jr(ra), nop}});
    const auto text = [&](u16 section, u32 offset) {
        // Replaces the one relocation before each translation. The jal's own target has no part in
        // the expected names: section and offset decide.
        context.sections[0].relocs = {{code_address, offset, 0, section, RelocType::call, true}};
        return translate_to_c(context, 0, true).value();
    };
    // With the import and event sections, offset 0 means the first entry of these lists. With
    // section 0, the offset is looked for among the reference symbols, so 0x54B54 means
    // sprite_draw.
    context.import_symbols.push_back({"play", context.add_dependency("sound_tools")});
    context.event_symbols.push_back("guard_heard");
    context.reference_symbols = {{"object_alloc", 0, 0x1870}, {"sprite_draw", 0, 0x54B54}};
    EXPECT_NE(text(import_section, 0).find("    play(rdram, ctx);\n"), std::string::npos);
    EXPECT_NE(text(0, 0x54B54).find("    sprite_draw(rdram, ctx);\n"), std::string::npos);
    EXPECT_NE(text(event_section, 0).find("trelix_trigger_event(rdram, ctx, base_event_index + 0);\n"),
              std::string::npos);
    // No reference symbol lies at offset 4, which is reported by throwing.
    EXPECT_THROW(text(0, 4), std::runtime_error);
}

TEST(CText, of_whole_functions) {
    // The branch at 0 has offset 2 and goes to 4 + 2 * 4 = 0xC, the nop in jr's delay slot, hence
    // L_8100000C. A likely branch runs its delay slot only when taken; skip_0 is the way around
    // the addiu.
    TranslationContext context = make_code({{beql(a0, zero, 2), addiu(v0, v0, 1), jr(ra), nop}});
    CodeFunction& function = context.functions[0];
    // Hook -1 comes before the first instruction, right after the trace macro; hook 3 belongs to
    // the instruction with that index, the last nop.
    function.function_hooks = {{-1, "enter();"}, {3, "late();"}};
    context.trace_mode = true;
    const std::string start = "TRELIX_FUNC void function_0(uint8_t* rdram, trelix_context* ctx) {\n"
                              "    uint64_t hi = 0, lo = 0, result = 0;\n"
                              "    int c1cs = 0;\n";
    const std::string text = translate_to_c(context, 0, true).value();
    EXPECT_TRUE(text.starts_with(start + "    TRACE_ENTRY()\n    enter();\n")) << text;
    EXPECT_TRUE(text.ends_with(";}\n")) << text;
    for (const char* part : {"goto L_8100000C;", "goto skip_0;", "skip_0:\n", "L_8100000C:\n", "    late();\n",
                             "TRACE_RETURN()\n    return;\n"})
        EXPECT_NE(text.find(part), std::string::npos) << part << "\n" << text;

    // The hooks are still set, yet a stub contains nothing but the declarations.
    function.stubbed = true;
    context.trace_mode = false;
    EXPECT_EQ(translate_to_c(context, 0, true).value(), start + ";}\n");
}

TEST(Translation, finds_the_function_that_a_call_means) {
    TranslationContext context = make_code({{jr(ra), nop}, {jr(ra), nop}});
    const auto add = [&](bool relocatable, u32 address, std::vector<u32> words) { // in a section of its own
        context.sections.push_back({.vram = 0x82000000, .size = 0x100, .relocatable = relocatable});
        CodeFunction function;
        function.vram = address;
        function.words = std::move(words);
        function.section_index = u16(context.sections.size() - 1);
        return context.add_function(std::move(function));
    };
    const u32 fixed = add(false, 0x82000000, {nop});
    add(true, 0x82000010, {nop});
    add(false, 0x82000020, {});
    // Like the function at 0x82000020 this one has no words, but it is expected to be found: the
    // address makes the difference.
    const u32 stand_in = add(false, 0x8F000000, {});
    add(false, code_address, {nop});
    add(false, 0x82000030, {nop});
    add(false, 0x82000030, {nop});

    using enum FunctionSearch;
    const struct {
        u32 target;
        FunctionSearch result;
        u32 function;
    } cases[] = {
        {code_address, found, 0}, // and not that of the other section
        {code_address + 4, inside_section, 0},
        {0x82000000, found, fixed},
        {0x82000010, not_found, 0}, // may lie elsewhere
        {0x82000020, not_found, 0}, // has no code
        {0x8F000000, found, stand_in},
        {0x82000030, ambiguous, 0},
        {0x83000000, not_found, 0},
    };
    for (const auto& [target, result, function] : cases) {
        // Section 0, that of the functions from make_code, is the caller's. Its function wins over
        // one at the same address elsewhere.
        const auto [how, which] = find_function_by_vram_section(context, 0, target);
        EXPECT_EQ(how, result) << std::hex << target;
        // Without a find the second value isn't looked at, so those rows hold 0.
        EXPECT_EQ(how == found ? which : 0, function) << std::hex << target;
    }
    // Now the caller's section has no precedence, and the two functions at code_address compete.
    context.always_lookup_jal_targets = true;
    EXPECT_EQ(find_function_by_vram_section(context, 0, code_address).first, ambiguous);
}

TEST(Analysis, of_the_stack_and_of_tables) {
    const auto analyze = [](std::vector<u32> words, std::string& message) {
        const TranslationContext context = make_code({words});
        std::vector<Instruction> instructions;
        // Each word is decoded at the address it has in the function, four bytes after the last.
        for (const u32 word : words) instructions.push_back(decode(word, code_address + 4 * u32(instructions.size())));
        std::vector<JumpTableInfo> tables;
        testing::internal::CaptureStderr();
        const bool is_understood = analyze_function(context, context.functions[0], instructions, tables);
        message = testing::internal::GetCapturedStderr();
        return std::pair(is_understood, tables);
    };
    std::string message;
    EXPECT_FALSE(analyze({sw(a0, -4, sp)}, message).first);
    EXPECT_EQ(message, "Negative offset for sw to stack: -4\n");
    EXPECT_FALSE(analyze({lw(a0, 2, sp)}, message).first);
    EXPECT_EQ(message, "Invalid alignment on offset for lw from stack: 2\n");

    // The table's address survives a visit to the stack. Two of its words are places in the function, the third isn't.
    const std::vector<u32> jump{lui(t1, 0x8100),
                                sw(t1, 20, sp),
                                lw(t2, 20, sp),
                                addu(t3, a0, t2),
                                lw(t4, 40, t3),
                                jr(t4),
                                nop,
                                jr(ra),
                                nop,
                                nop,
                                0x8100001C,
                                0x81000020,
                                0};
    // lui makes 0x81000000 and lw adds 40, where word 10 lies. The entries are the addresses of
    // words 7 and 8; the 0 in word 12 ends the table. a0 is what addu adds to the base, hence the
    // index register.
    const auto [is_understood, tables] = analyze(jump, message);
    ASSERT_TRUE(is_understood);
    ASSERT_EQ(tables.size(), 1u);
    EXPECT_EQ(tables[0].address, code_address + 40);
    EXPECT_EQ(tables[0].entries, (std::vector<u32>{0x8100001C, 0x81000020}));
    EXPECT_EQ(tables[0].index_register, a0);

    std::vector<u32> through_functions = jump; // a call through a table of functions, which isn't one of places
    // The function's 13 words end at 0x81000034, so the very first entry lies outside and no table
    // remains.
    through_functions[10] = 0x81002000;
    EXPECT_TRUE(analyze(through_functions, message).second.empty());
}

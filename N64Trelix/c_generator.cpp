/*
 * Writes one function as C text, appending a line or fragment for each call that
 * translate_function makes on the generator. Operations get their expressions from operand_text,
 * converted_text and binary_text, which look up spellings in two tables ordered like the operation
 * enums. Jumps by register share one switch at the function's end: find_jump_targets notes the
 * possible places and their section, emit_jump_by_register marks that the switch is needed, and
 * emit_function_end writes it. So find_jump_targets has to run before the end is written. A
 * generator serves a single function, as neither its text nor that mark is reset.
 */
#include "N64Trelix/c_generator.hpp"

#include <algorithm>
#include <iterator>
#include <stdexcept>

namespace N64Trelix {

namespace {

// Register zero is the constant 0. Callers compare with this very text to leave out writes to it.
std::string register_text(int reg) { return reg ? fmt::format("ctx->r{}", reg) : "0"; }

/// An immediate that a relocation has changed: half of an address that is known when the code runs.
std::string relocated_text(const InstructionOperands& operands) {
    // For example RELOC_HI16(3, 0X1240) for offset 0x1240 in section 3, or REF_RELOC_HI16 for a
    // reference.
    const auto half = [&](const char* name) {
        return fmt::format("{}{}({}, {:#X})", operands.reloc_tag_as_reference ? "REF_" : "", name,
                           operands.reloc_section_index, operands.reloc_target_section_offset);
    };
    // Only halves of an address fit an immediate; any other type ends the translation with an
    // exception.
    switch (RelocType(operands.reloc_type)) {
    case RelocType::high_half: return half("RELOC_HI16");
    case RelocType::low_half: return half("RELOC_LO16");
    default: throw std::runtime_error(fmt::format("Unexpected reloc type {}\n", operands.reloc_type));
    }
}

std::string operand_text(OperandKind kind, const InstructionOperands& operands) {
    using enum OperandKind;
    if (is_float(kind)) {
        const int reg = operands.float_register(kind);
        // Lower words of odd registers go through an array: register 5 gives ctx->f_odd[(5 - 1) *
        // 2], while register 4 gives ctx->f4.u32l.
        if (is_lower_word(kind) && reg % 2) return fmt::format("ctx->f_odd[({} - 1) * 2]", reg);
        const char* view = is_single(kind) ? "fl" : is_double(kind) ? "d" : is_lower_word(kind) ? "u32l" : "u64";
        return fmt::format("ctx->f{}.{}", reg, view);
    }
    switch (kind) {
    case Rd: return register_text(operands.rd);
    case Rs: return register_text(operands.rs);
    case Rt: return register_text(operands.rt);
    case ImmU16: return operands.reloc_type ? relocated_text(operands) : fmt::format("{:#X}", operands.imm16);
    case ImmS16:
        // Sign-extended before it is printed, so 0xFFF0 becomes -0X10. An immediate of zero reads
        // 0X0 and is thus not mistaken for register zero's text.
        return operands.reloc_type ? "(int16_t)" + relocated_text(operands) : fmt::format("{:#X}", s16(operands.imm16));
    case Sa: return fmt::format("{}", operands.sa);
    // For 64-bit shifts by 32 to 63, as the field itself holds only five bits.
    case Sa32: return fmt::format("({} + 32)", operands.sa);
    case Cop1cs: return "c1cs";
    case Hi: return "hi";
    case Lo: return "lo";
    default: return "0";
    }
}

// clang-format off
constexpr const char* unary_forms[] = { // by UnaryOpType; {} is the operand
    "{}", "S32({})", "U32({})", "SIGNED({})", "{}",
    "S32({} << 16)", "({} & 31)", "({} & 63)", "(int32_t){}",
    "-{}", "-{}", "fabsf({})", "fabs({})", "sqrtf({})", "sqrt({})",
    "CVT_S_W({})", "CVT_W_S({})", "CVT_D_W({})", "CVT_W_D({})", "CVT_D_S({})", "CVT_S_D({})",
    "CVT_D_L({})", "CVT_L_D({})", "CVT_S_L({})", "CVT_L_S({})",
    "TRUNC_W_S({})", "TRUNC_W_D({})", "TRUNC_L_S({})", "TRUNC_L_D({})",
    "lroundf({})", "lround({})", "llroundf({})", "llround({})",
    "S32(ceilf({}))", "S32(ceil({}))", "S64(ceilf({}))", "S64(ceil({}))",
    "S32(floorf({}))", "S32(floor({}))", "S64(floorf({}))", "S64(floor({}))"};

// How the two operands are joined. Without an infix the function is called with both; with both
// parts it encloses the expression, so "~" and "|" give ~(a | b) and "S32" and "<<" give S32(a <<
// b). An infix alone stands between the operands.
struct Spelling {
    const char* function;
    const char* infix;
};
constexpr Spelling binary_spellings[] = { // by BinaryOpType
    {"ADD32", ""}, {"SUB32", ""}, {"", "+"}, {"", "-"},
    {"", "+"}, {"", "+"}, {"", "-"}, {"", "-"}, {"MUL_S", ""}, {"MUL_D", ""}, {"DIV_S", ""}, {"DIV_D", ""},
    {"", "&"}, {"", "|"}, {"~", "|"}, {"", "^"},
    {"S32", "<<"}, {"", "<<"}, {"S32", ">>"}, {"", ">>"}, {"S32", ">>"}, {"", ">>"},
    {"", "=="}, {"", "!="}, {"", "<"}, {"", "<="}, {"", ">"}, {"", ">="},
    {"", "=="}, {"", "<"}, {"", "<="}, {"", "=="}, {"", "<"}, {"", "<="},
    {"LD", ""}, {"MEM_W", ""}, {"MEM_WU", ""}, {"MEM_H", ""}, {"MEM_HU", ""}, {"MEM_B", ""}, {"MEM_BU", ""},
    {"do_ldl", ""}, {"do_ldr", ""}, {"do_lwl", ""}, {"do_lwr", ""},
    {"", ""}, {"", ""}};
// clang-format on
static_assert(std::size(unary_forms) == size_t(UnaryOpType::FloorLFromD) + 1);
// Checks only the lengths. The order must be kept by hand, since a swapped pair would compile and
// yield wrong code.
static_assert(std::size(binary_spellings) == size_t(BinaryOpType::False) + 1);

// The form is chosen while translating, so fmt can't check it at compile time; each must have
// exactly one placeholder.
std::string converted_text(UnaryOpType type, OperandKind kind, const InstructionOperands& operands) {
    return fmt::format(fmt::runtime(unary_forms[u32(type)]), operand_text(kind, operands));
}

std::string binary_text(const BinaryOperation& operation, const InstructionOperands& operands) {
    using enum BinaryOpType;
    const auto [left_kind, right_kind] = operation.operands;
    const std::string left = converted_text(operation.unary_ops[0], left_kind, operands),
                      right = converted_text(operation.unary_ops[1], right_kind, operands);
    const auto [function, infix] = binary_spellings[u32(operation.type)];
    // The right side is a bare zero, so comparing with it can be left out.
    const bool with_zero = right == "0" && operation.unary_ops[1] == UnaryOpType::None;

    // Gives !ctx->r4 for a comparison of register 4 with zero, and the line below ctx->r4 alone,
    // which is enough for a condition.
    if (operation.type == Equal && with_zero) return "!" + left;
    if (operation.type == NotEqual && with_zero) return left;
    // A comparison whose result goes to a register is spelled out as 1 or 0. One against the
    // operand kind Zero keeps its bare form.
    if (operation.type == Less && right_kind != OperandKind::Zero)
        return fmt::format("{} {} {} ? 1 : 0", left, infix, right);
    // Unaligned loads replace only part of the register, so its old value is passed as well. The
    // test relies on the four kinds being neighbours in the enum.
    if (operation.type >= LoadDoubleLeft && operation.type <= LoadWordRight)
        return fmt::format("{}(rdram, {}, {}, {})", function, operand_text(operation.output, operands), left, right);
    // True and False have empty spellings and must be caught before those are used.
    if (operation.type == True) return "1";
    if (operation.type == False) return "0";
    if (!*infix) return fmt::format("{}({}, {})", function, left, right);
    return *function ? fmt::format("{}({} {} {})", function, left, infix, right)
                     : fmt::format("{} {} {}", left, infix, right);
}

} // namespace

// --- instructions with an operation ----------------------------------------------------------------------------------

void CGenerator::process_binary_op(const BinaryOperation& operation, const InstructionOperands& operands) {
    // Assigning to register zero would give "0 = ...", which isn't C, so the whole operation is
    // dropped, loads included.
    if (const std::string output_text = operand_text(operation.output, operands); output_text != "0")
        write("{} = {};\n", output_text, binary_text(operation, operands));
}

void CGenerator::process_unary_op(const UnaryOperation& operation, const InstructionOperands& operands) {
    if (const std::string output_text = operand_text(operation.output, operands); output_text != "0")
        write("{} = {};\n", output_text, converted_text(operation.type, operation.input, operands));
}

void CGenerator::process_store_op(const StoreOperation& operation, const InstructionOperands& operands) {
    const std::string value = operand_text(operation.value, operands),
                      offset = operand_text(OperandKind::ImmS16, operands), base = register_text(operands.rs);
    // The macro's result is assigned to, as in MEM_W(offset, base) = value.
    const auto assign = [&](const char* place) { write("{}({}, {}) = {};\n", place, offset, base, value); };
    // Unaligned stores change only some bytes of a word, which takes a function that gets at the
    // memory itself.
    const auto merge = [&](const char* function) { write("{}(rdram, {}, {}, {});\n", function, offset, base, value); };
    switch (operation.type) {
    case StoreOpType::SD:
    // Unlike the other stores, this one takes the value first.
    case StoreOpType::SDC1: return write("SD({}, {}, {});\n", value, offset, base);
    case StoreOpType::SDL: return merge("do_sdl");
    case StoreOpType::SDR: return merge("do_sdr");
    case StoreOpType::SWL: return merge("do_swl");
    case StoreOpType::SWR: return merge("do_swr");
    case StoreOpType::SW:
    case StoreOpType::SWC1: return assign("MEM_W");
    case StoreOpType::SH: return assign("MEM_H");
    case StoreOpType::SB: return assign("MEM_B");
    }
    throw std::runtime_error("Unhandled store op");
}

// --- functions and calls ---------------------------------------------------------------------------------------------

void CGenerator::emit_function_start(const std::string& name, u32) {
    write("TRELIX_FUNC void {}(uint8_t* rdram, trelix_context* ctx) {{\n"
          "    uint64_t hi = 0, lo = 0, result = 0;\n"
          "    int c1cs = 0;\n",
          name);
}
void CGenerator::emit_function_end() {
    // The return keeps code that reaches the end from running into the switch. The semicolon
    // before it gives a label written last a statement to stand on.
    if (has_jumps) { // all together: compilers take minutes for a list behind each jump
        // Compares offsets in the section, so that it may lie elsewhere than linked: target
        // 0x80100420 in a section linked for 0x80100000 becomes case 0X420.
        write(";return;\njump_by_register:\n    switch (U32(result) - section_addresses[{}]) {{\n", section_index);
        for (const u32 target : jump_targets)
            write("        case {:#X}: goto {};\n", target - linked_for, CodeLabel{CodeLabel::place, target}.name());
        // No place in this function matched, so the address is taken as another function's and
        // called; then the function ends.
        write("    }}\n    LOOKUP_FUNC(result)(rdram, ctx);\n");
    }
    write(";}}\n");
}

void CGenerator::emit_function_call_lookup(u32 address) { write("LOOKUP_FUNC(0x{:08X})(rdram, ctx);\n", address); }
void CGenerator::emit_function_call_by_register(int reg) {
    write("LOOKUP_FUNC({})(rdram, ctx);\n", register_text(reg));
}
void CGenerator::emit_function_call_reference_symbol(const TranslationContext& context, u16 section_index,
                                                     u32 symbol_index, u32 target_section_offset) {
    // For imports the index counts in the context's own list. For the game's sections it isn't
    // used, and the offset decides.
    if (section_index == import_section) return emit_named_function_call(context.import_symbols[symbol_index].name);
    // Mods' files know the game's functions by their places alone.
    const auto symbol = std::ranges::find_if(context.reference_symbols, [&](const ReferenceSymbol& known) {
        return known.section_index == section_index && known.section_offset == target_section_offset;
    });
    // C text can call only by name, so there is nothing to fall back on.
    if (symbol == context.reference_symbols.end())
        throw std::runtime_error("A function of the game that is called has no name");
    emit_named_function_call(symbol->name);
}
void CGenerator::emit_function_call(const TranslationContext& context, u32 function_index) {
    emit_named_function_call(context.functions[function_index].name);
}
void CGenerator::emit_named_function_call(const std::string& function_name) {
    write("{}(rdram, ctx);\n", function_name);
}

// --- jumps -----------------------------------------------------------------------------------------------------------

void CGenerator::emit_goto(CodeLabel target) { write("    goto {};\n", target.name()); }
void CGenerator::emit_label(CodeLabel label) { write("{}:\n", label.name()); }
std::vector<u32> CGenerator::find_jump_targets(const TranslationContext& context, u32 function_index) {
    const CodeFunction& function = context.functions[function_index];
    // Noted for emit_function_end, which needs section and link address to write the cases.
    section_index = function.section_index;
    linked_for = context.sections[section_index].vram;
    return jump_targets = context.jump_targets(function, context.named_places());
}
void CGenerator::emit_jump_by_register(int reg) {
    // Keeps the lower 32 bits of the address, which the shared switch then compares.
    write("result = U32({});\n    goto jump_by_register;\n", register_text(reg));
    has_jumps = true;
}

// Keeps the index in a variable of its own, because the register may be overwritten before the
// jump. The jump's address makes the name unique, and emit_switch finds the variable by it.
void CGenerator::emit_jtbl_addend_declaration(const JumpTableInfo& table, int index_register) {
    write("gpr jr_addend_{:08X} = {};\n", table.jr_address, register_text(index_register));
}
void CGenerator::emit_branch_condition(const BinaryOperation& comparison, const InstructionOperands& operands) {
    write("if ({}) {{\n", binary_text(comparison, operands));
}
void CGenerator::emit_branch_close() { write("}}\n"); }
void CGenerator::emit_switch(const TranslationContext&, const JumpTableInfo& table, int) {
    // The index is a byte offset into a table of words: 12 stands for entry 3.
    write("switch (jr_addend_{:08X} >> 2) {{\n", table.jr_address);
}
void CGenerator::emit_case(u32 number, CodeLabel target) { write("case {}: goto {}; break;\n", number, target.name()); }
void CGenerator::emit_switch_error(u32 instruction_address, u32 table_address) {
    // An index without a case must not run on into the code behind the switch.
    write("default: switch_error(__func__, 0x{:08X}, 0x{:08X});\n", instruction_address, table_address);
}
void CGenerator::emit_switch_close() { write("}}\n"); }
void CGenerator::emit_return(const TranslationContext& context, u32) {
    if (context.trace_mode) write("TRACE_RETURN()\n    ");
    write("return;\n");
}

// --- all others ------------------------------------------------------------------------------------------------------

void CGenerator::emit_check_fr(int float_register) { write("CHECK_FR(ctx, {});\n    ", float_register); }
void CGenerator::emit_check_nan(int float_register, bool is_double) {
    // Ends without a line break, so the check shares the line of whatever is written next.
    write("NAN_CHECK(ctx->f{}.{}); ", float_register, is_double ? "d" : "fl");
}
void CGenerator::emit_cop0_status_read(int reg) {
    // Register zero can't be written, and "0 = ..." wouldn't compile.
    if (reg) write("{} = cop0_status_read(ctx);\n", register_text(reg));
}
void CGenerator::emit_cop0_status_write(int reg) { write("cop0_status_write(ctx, {});", register_text(reg)); }
void CGenerator::emit_cop1_cs_read(int reg) {
    if (reg) write("{} = get_cop1_cs();\n", register_text(reg));
}
void CGenerator::emit_cop1_cs_write(int reg) { write("set_cop1_cs({});\n", register_text(reg)); }

void CGenerator::emit_muldiv(Id instruction, int left, int right) {
    const std::string a = register_text(left), b = register_text(right);
    const auto multiply = [&](const char* type, const char* wide_type) {
        // Widening both factors first keeps the full product. Each half is then sign-extended:
        // multu of 0xFFFFFFFF and 2 gives 0x1FFFFFFFE, so lo becomes -2 and hi 1.
        write("result = {1}({0}({2})) * {1}({0}({3})); lo = S32(result >> 0); hi = S32(result >> 32);\n", type,
              wide_type, a, b);
    };
    // 64-bit products and all divisions are left to helpers, which store both results through
    // pointers.
    const auto call = [&](const char* function, const char* type) {
        write("{0}({1}({2}), {1}({3}), &lo, &hi);\n", function, type, a, b);
    };
    switch (instruction) {
    case Id::mult: return multiply("S32", "S64");
    case Id::multu: return multiply("U32", "U64");
    case Id::dmult: return call("DMULT", "S64");
    case Id::dmultu: return call("DMULTU", "U64");
    case Id::div: return call("DIV", "S32");
    case Id::divu: return call("DIVU", "U32");
    case Id::ddiv: return call("DDIV", "S64");
    case Id::ddivu: return call("DDIVU", "U64");
    // Other instructions write nothing.
    default: return;
    }
}

void CGenerator::emit_syscall(u32 address) { write("trelix_syscall_handler(rdram, ctx, 0x{:08X});\n", address); }
void CGenerator::emit_do_break(u32 address) { write("do_break({});\n", address); }
void CGenerator::emit_pause_self() { write("pause_self(rdram);\n"); }
void CGenerator::emit_trigger_event(u32 event_index) {
    // The mod's events are counted from a base that the compiled code supplies, so the number here
    // is only relative.
    write("trelix_trigger_event(rdram, ctx, base_event_index + {});\n", event_index);
}
void CGenerator::emit_comment(const Instruction& instruction) {
    std::string target;
    // Named like the label in the code, so that the comment can be matched with its goto.
    if (instruction.is_branch() || instruction.id == Id::j)
        target = CodeLabel{CodeLabel::place, instruction.target()}.name();
    else if (instruction.id == Id::jal) target = fmt::format("0x{:08X}", instruction.target());
    write("// 0x{:08X}: {}\n", instruction.address, instruction.text(target));
}

std::optional<std::string> translate_to_c(const TranslationContext& context, u32 function_index,
                                          bool tag_reference_relocs, StaticFunctions* static_functions) {
    CGenerator generator;
    // On failure the generator is dropped with the text written so far. Exceptions from the
    // generator aren't caught here.
    if (!translate_function(generator, context, function_index, tag_reference_relocs, static_functions))
        return std::nullopt;
    return generator.text();
}

} // namespace N64Trelix

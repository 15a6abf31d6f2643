/// What translated code is made of. The translator walks through a function's instructions and asks a generator for one
/// operation after the other; the generator writes C text or machine code.
#pragma once

#include "N64Trelix/analysis.hpp"
#include "N64Trelix/context.hpp"
#include "N64Trelix/operations.hpp"

#include <string>
#include <string_view>

namespace N64Trelix {

/// A place in a function that is jumped to.
struct CodeLabel {
    enum Kind : u8 {
        place, // an instruction, by its address
        skip,  // behind what a likely branch skips; the number says which
        after  // behind a call and its delay slot
    };
    Kind kind;
    u32 number;

    std::string name() const; // "L_80001234", "skip_0", "after_0"
};

/// For each function emit_function_start comes first and emit_function_end last. Each label that is named gets its
/// place. Conditions don't nest.
class Generator {
public:
    virtual ~Generator() = default;

    /// Text shows every instruction in its place. Machine code does without what never runs.
    virtual bool writes_text() const = 0;
    /// Addresses in the function that data names: where its jumps by register may lead.
    virtual std::vector<u32> find_jump_targets(const TranslationContext&, u32 /*function_index*/) { return {}; }

    virtual void process_binary_op(const BinaryOperation& operation, const InstructionOperands& operands) = 0;
    virtual void process_unary_op(const UnaryOperation& operation, const InstructionOperands& operands) = 0;
    virtual void process_store_op(const StoreOperation& operation, const InstructionOperands& operands) = 0;

    virtual void emit_function_start(const std::string& name, u32 function_index) = 0;
    virtual void emit_function_end() = 0;

    virtual void emit_function_call_lookup(u32 address) = 0;
    virtual void emit_function_call_by_register(int reg) = 0;
    /// An import or event (by `symbol_index`), or a function of the game (by its place in the section as well).
    virtual void emit_function_call_reference_symbol(const TranslationContext& context, u16 section_index,
                                                     u32 symbol_index, u32 target_section_offset) = 0;
    virtual void emit_function_call(const TranslationContext& context, u32 function_index) = 0;
    virtual void emit_named_function_call(const std::string& function_name) = 0;

    virtual void emit_goto(CodeLabel target) = 0;
    virtual void emit_label(CodeLabel label) = 0;
    /// Goes on at the jump target whose address the register holds. All other addresses are functions: they are called,
    /// and this one returns.
    virtual void emit_jump_by_register(int reg) = 0;

    virtual void emit_jtbl_addend_declaration(const JumpTableInfo& table, int index_register) = 0;
    virtual void emit_branch_condition(const BinaryOperation& comparison, const InstructionOperands& operands) = 0;
    virtual void emit_branch_close() = 0;
    /// The two with nothing but a jump between them.
    virtual void emit_branch(const BinaryOperation& comparison, const InstructionOperands& operands, CodeLabel target) {
        emit_branch_condition(comparison, operands);
        emit_goto(target);
        emit_branch_close();
    }
    virtual void emit_switch(const TranslationContext& context, const JumpTableInfo& table, int reg) = 0;
    virtual void emit_case(u32 number, CodeLabel target) = 0;
    virtual void emit_switch_error(u32 instruction_address, u32 table_address) = 0;
    virtual void emit_switch_close() = 0;
    virtual void emit_return(const TranslationContext& context, u32 function_index) = 0;

    virtual void emit_check_fr(int float_register) = 0;
    virtual void emit_check_nan(int float_register, bool is_double) = 0;
    virtual void emit_cop0_status_read(int reg) = 0;
    virtual void emit_cop0_status_write(int reg) = 0;
    virtual void emit_cop1_cs_read(int reg) = 0;
    virtual void emit_cop1_cs_write(int reg) = 0;
    virtual void emit_muldiv(Id instruction, int left, int right) = 0;

    virtual void emit_syscall(u32 address) = 0;
    virtual void emit_do_break(u32 address) = 0;
    virtual void emit_pause_self() = 0;
    virtual void emit_trigger_event(u32 event_index) = 0;

    // For those who read it; they change nothing in what the code does.
    virtual void emit_comment(const Instruction& instruction) = 0;
    virtual void emit_text(std::string_view text) = 0; // as it stands: indentation, and code that hooks bring
};

} // namespace N64Trelix

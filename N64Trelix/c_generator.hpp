/// Console code as C text, to be compiled with trelix.h.
#pragma once

#include "N64Trelix/translation.hpp"

#include <fmt/format.h>
#include <optional>

namespace N64Trelix {

/// Names come from the context, so everything that is called must have one. Throws std::runtime_error when it is asked
/// for something that has no C text.
class CGenerator final : public Generator {
public:
    // Valid as long as the generator; translate_to_c returns a copy.
    const std::string& text() const { return output; }

    bool writes_text() const override { return true; }
    std::vector<u32> find_jump_targets(const TranslationContext& context, u32 function_index) override;

    // Nothing is written when the output is register zero, here and for unary operations.
    void process_binary_op(const BinaryOperation& operation, const InstructionOperands& operands) override;
    void process_unary_op(const UnaryOperation& operation, const InstructionOperands& operands) override;
    void process_store_op(const StoreOperation& operation, const InstructionOperands& operands) override;

    void emit_function_start(const std::string& name, u32 function_index) override;
    void emit_function_end() override;
    void emit_function_call_lookup(u32 address) override;
    void emit_function_call_by_register(int reg) override;
    void emit_function_call_reference_symbol(const TranslationContext& context, u16 section_index, u32 symbol_index,
                                             u32 target_section_offset) override;
    // The function must have been given a name by now, since the text calls it by that alone.
    void emit_function_call(const TranslationContext& context, u32 function_index) override;
    void emit_named_function_call(const std::string& function_name) override;

    void emit_goto(CodeLabel target) override;
    void emit_label(CodeLabel label) override;
    void emit_jump_by_register(int reg) override;
    // Has to be written before the switch of the same table and in a scope that the switch can
    // see, as the switch reads the variable declared here.
    void emit_jtbl_addend_declaration(const JumpTableInfo& table, int index_register) override;
    // Opens a block that emit_branch_close must close; what is written between them runs only when
    // the branch is taken.
    void emit_branch_condition(const BinaryOperation& comparison, const InstructionOperands& operands) override;
    void emit_branch_close() override;
    // Opens a switch. The cases, emit_switch_error for the default and emit_switch_close have to
    // follow in this order.
    void emit_switch(const TranslationContext& context, const JumpTableInfo& table, int reg) override;
    void emit_case(u32 number, CodeLabel target) override;
    void emit_switch_error(u32 instruction_address, u32 table_address) override;
    void emit_switch_close() override;
    void emit_return(const TranslationContext& context, u32 function_index) override;

    void emit_check_fr(int float_register) override;
    void emit_check_nan(int float_register, bool is_double) override;
    void emit_cop0_status_read(int reg) override;
    void emit_cop0_status_write(int reg) override;
    void emit_cop1_cs_read(int reg) override;
    void emit_cop1_cs_write(int reg) override;
    void emit_muldiv(Id instruction, int left, int right) override;

    void emit_syscall(u32 address) override;
    void emit_do_break(u32 address) override;
    void emit_pause_self() override;
    void emit_trigger_event(u32 event_index) override;
    void emit_comment(const Instruction& instruction) override;
    // Appended as it is and not as a format, so braces in it need no doubling.
    void emit_text(std::string_view text) override { output += text; }

private:
    // Formats onto the end of the output. Formats are checked at compile time, and a literal brace
    // of the C text must be doubled.
    template <class... Arguments> void write(fmt::format_string<Arguments...> text, Arguments&&... arguments) {
        fmt::format_to(std::back_inserter(output), text, std::forward<Arguments>(arguments)...);
    }

    // Only grows; there is no way to take back what was written.
    std::string output;

    // Decides whether emit_function_end writes the label that these jumps go to. Without it their
    // goto would have no target and the C text wouldn't compile.
    bool has_jumps = false;        // by register, to these places or to functions
    // In ascending order without repeats, as a switch allows each case only once.
    std::vector<u32> jump_targets; // as linked
    u16 section_index = 0;         // that they lie in, and its own address
    u32 linked_for = 0;
};

/// A function's C text; nothing when it can't be translated.
std::optional<std::string> translate_to_c(const TranslationContext& context, u32 function_index,
                                          bool tag_reference_relocs, StaticFunctions* static_functions = nullptr);

} // namespace N64Trelix

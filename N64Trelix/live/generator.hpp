/// The generator that makes machine code. It stands in sources of their own for calls, jumps, integers, memory and
/// floats.
///
/// In translated code rbx is where guest address 0 would lie, and r12 the context. rax, rcx, rdx, xmm0 and xmm1 are for
/// everybody, all other registers are the cache's. Functions call each other with that, and keep nothing but a frame of
/// fixed size on the stack; for everybody else each has an entry that sets this up.
#pragma once

#include "N64Trelix/live/register_cache.hpp"
#include "N64Trelix/live/unwind_record.hpp"
#include "N64Trelix/live_generator.hpp"
#include "N64Trelix/translation.hpp"

#include <asmjit/x86.h>
#include <deque>

namespace N64Trelix {

/// A place in the code that several ways lead to.
struct Meeting {
    asmjit::Label label;
    RegisterCache::Copies expected; // what all that come here have at hand
    bool is_known = false;          // whether anybody has come yet
    bool is_placed = false;         // from now on others have to bring what is expected

    void arrive(const RegisterCache::Copies& known);
};

/// A place that is jumped back to, with the registers that are used before that. Bit n stands for register n.
struct Loop {
    u32 address;
    u32 integer_registers = 0, float_registers = 0;

    void add_registers_of(u32 instruction);
    void add_registers_of(const Loop& other);
};

inline Place place_of(const ReferenceSymbolCall& call) { return {call.section_index, call.section_offset}; }

/// Native addresses for words of guest memory, from the first one on; 0 where there is none. The code knows where the
/// table lies; what it holds is known when all code is made.
struct AddressTable {
    u32 first_address = 0;
    std::vector<u64> addresses;
};

/// The memory that translated code lives in.
struct CodeMemory {
    asmjit::JitRuntime runtime;
    void* start = nullptr;
    AddressTable functions;
    std::deque<AddressTable> jump_targets; // of functions that jump by register
    std::optional<UnwindRecord> unwind_record;

    CodeMemory() = default;
    CodeMemory(const CodeMemory&) = delete;
    CodeMemory& operator=(const CodeMemory&) = delete;
    ~CodeMemory();
};

/// What calls reach until somebody binds them.
void report_unbound_call(u8* memory, trelix_context* context);

class LiveGenerator final : public Generator {
public:
    LiveGenerator(const TranslationContext& context, const LiveGeneratorInputs& inputs);
    /// Nothing when something was refused.
    std::optional<LiveGeneratorOutput> finish();

    bool writes_text() const override { return false; }
    std::vector<u32> find_jump_targets(const TranslationContext&, u32 function_index) override;

    void process_binary_op(const BinaryOperation& operation, const InstructionOperands& operands) override;
    void process_unary_op(const UnaryOperation& operation, const InstructionOperands& operands) override;
    void process_store_op(const StoreOperation& operation, const InstructionOperands& operands) override;
    void emit_muldiv(Id instruction, int left, int right) override;

    void emit_function_start(const std::string&, u32 function_index) override;
    void emit_function_end() override;
    void emit_return(const TranslationContext&, u32) override { leave(); }

    void emit_function_call(const TranslationContext&, u32 function_index) override;
    void emit_function_call_reference_symbol(const TranslationContext&, u16 section_index, u32 symbol_index,
                                             u32 target_section_offset) override;
    void emit_trigger_event(u32 event_index) override;
    void emit_function_call_lookup(u32 address) override;
    void emit_function_call_by_register(int reg) override;
    void emit_named_function_call(const std::string& function_name) override;

    void emit_goto(CodeLabel target) override;
    void emit_label(CodeLabel placed) override;
    void emit_branch(const BinaryOperation& comparison, const InstructionOperands& operands, CodeLabel target) override;
    void emit_branch_condition(const BinaryOperation& comparison, const InstructionOperands& operands) override;
    void emit_branch_close() override;
    void emit_jump_by_register(int reg) override;

    void emit_cop0_status_read(int reg) override;
    void emit_cop0_status_write(int reg) override;
    void emit_cop1_cs_read(int reg) override;
    void emit_cop1_cs_write(int reg) override;
    void emit_syscall(u32 address) override;
    void emit_do_break(u32 address) override;
    void emit_pause_self() override;

    // What only text has.
    void emit_jtbl_addend_declaration(const JumpTableInfo&, int) override {}
    void emit_switch(const TranslationContext&, const JumpTableInfo&, int) override { refuse("a jump table"); }
    void emit_case(u32, CodeLabel) override {}
    void emit_switch_error(u32, u32) override {}
    void emit_switch_close() override {}
    void emit_check_fr(int) override {}
    void emit_check_nan(int, bool) override {}
    void emit_comment(const Instruction&) override {}
    void emit_text(std::string_view) override {}

private:
    using Gp = asmjit::x86::Gp;
    using Gpd = asmjit::x86::Gpd;
    using Gpq = asmjit::x86::Gpq;
    using Mem = asmjit::x86::Mem;
    using Condition = asmjit::x86::CondCode;

    void refuse(const std::string& what);

    // --- the code as a whole

    void find_places();         // that data names, and functions of the game that are called
    void make_function_table(); // calls by register mostly stay in the mod; then nobody else needs to be asked
    void emit_call_dispatcher();
    std::vector<asmjit::Label> emit_entries();

    /// Where the relocation's target lies in guest memory.
    u32 relocated_address(const InstructionOperands& operands);
    /// The value that the instruction brings, or nothing when a relocation doesn't fit it.
    std::optional<s32> immediate(OperandKind kind, const InstructionOperands& operands);

    // --- calls

    void leave();
    void pass_arguments(); // to somebody else: guest memory and the context
    void call_through(TranslatedFunction** place);
    template <class Function> void call_host(Function* function) {
        a.mov(asmjit::x86::rax, reinterpret_cast<u64>(function));
        a.call(asmjit::x86::rax);
    }
    template <class Function> void call_for_result(Function* function, int reg);

    // --- jumps

    Meeting& find_meeting(CodeLabel wanted);
    /// Prepares a jump. The processor's flags stay as they are.
    asmjit::Label way_to(CodeLabel target);
    /// Who jumps back brings what the loop uses, and nothing else.
    void keep_for_loops(Meeting& meeting, u32 address);
    /// Finds the function's loops, and whether it needs registers of its own.
    void look_over(const CodeFunction& function);
    /// Goes where the table says for the guest address in eax, which it keeps. Otherwise goes on behind.
    void jump_by_table(const AddressTable& table);

    // --- integers. Code that never uses registers' upper halves needn't have them right.

    Gpq get(int reg) { return is_wide ? cache.get(reg) : cache.get_word(reg).r64(); }
    void put(int reg, Gpq result, bool is_word);
    Gp sized(const Gpq& reg) const { return is_wide ? Gp(reg) : Gp(reg.r32()); }
    static const asmjit::Imm& sized(const asmjit::Imm& value) { return value; }

    /// Sets the processor's flags; the condition says when the branch is taken.
    Condition compare(const BinaryOperation& comparison, const InstructionOperands& operands);
    void copy(int to, int from);
    template <class Right> // a register or a number
    void calculate(BinaryOpType type, int output, Gpq left, const Right& right, bool is_signed);
    void shift(BinaryOpType type, OperandKind amount, const InstructionOperands& operands);
    /// rax by the divisor; leaves the quotient there, and the rest in rdx.
    template <class Register> void divide(Register divisor, Register quotient, Register rest, bool is_signed);

    // --- memory

    Mem memory(int base, s32 offset, u32 size);
    void load(BinaryOpType type, OperandKind output, const InstructionOperands& operands);
    struct PartialAccess;
    void access_partially(const PartialAccess& form, s32 offset, const InstructionOperands& operands);

    // --- floats

    Mem lower_word(int reg);
    void put_lower_word(int reg, Gpd value);
    void put_bits(int reg, Gpq value);
    void float_operation(BinaryOpType type, const InstructionOperands& operands);
    void compare_floats(BinaryOpType type, const InstructionOperands& operands);
    void convert_float(const UnaryOperation& operation, const InstructionOperands& operands);

    const TranslationContext& context;
    LiveGeneratorInputs inputs;
    LiveGeneratorOutput output;
    std::shared_ptr<CodeMemory> code = std::make_shared<CodeMemory>();
    bool is_refused = false;

    asmjit::CodeHolder holder;
    asmjit::x86::Assembler a;
    bool is_wide = false; // uses registers' upper halves
    RegisterCache cache{a, is_wide};
    std::vector<asmjit::Label> functions;
    asmjit::Label call_dispatcher;                              // calls the function at the guest address in eax
    std::vector<Place> named_places;                            // in order
    std::vector<std::vector<asmjit::Label>> jump_target_labels; // for the tables in `code`

    // Of the function that is being made
    u32 function_address = 0;
    bool reads_own_registers = false; // hi, lo or the float condition
    std::vector<Loop> loops;
    std::vector<Meeting> meetings;
    std::vector<u32> meeting_places; // by instruction: the meeting's number from 1 on
    std::unordered_map<u64, u32> other_meeting_places;
    bool has_jump_targets = false;
    bool is_reachable = true; // from the instruction before
    asmjit::Label branch_end;
    RegisterCache::Copies known_before_branch;
};

} // namespace N64Trelix

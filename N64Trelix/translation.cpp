/*
 * Turns one MIPS function at a time into calls on a Generator. A translation decodes the
 * function's words and marks the instructions that jumps lead to, then walks them in order. The
 * marks must be complete before the walk, since a backward jump is read after the place it leads
 * to. MIPS runs the instruction behind a jump before the jump takes effect, so a jump translates
 * its successor first and leaves Flags that tell the walk what to do at the successor's own place.
 * Calls are resolved by relocation or by a search over address and section.
 */
#include "N64Trelix/translation.hpp"

#include <algorithm>
#include <fmt/format.h>
#include <optional>
#include <unordered_set>

namespace N64Trelix {

// A place is named by its address, so 0x80001000 gives L_80001000. The other two kinds carry a
// running number instead, counted anew for each function, such as skip_0 and after_0.
std::string CodeLabel::name() const {
    switch (kind) {
    case place: return fmt::format("L_{:08X}", number);
    case skip: return fmt::format("skip_{}", number);
    default: return fmt::format("after_{}", number);
    }
}

namespace {

// The two 31s belong to different register sets: one is the general register ra, the other the
// floating-point control and status register. 12 is the Status register of coprocessor 0.
constexpr u32 return_address = 31, status_register = 12, float_control_register = 31;
constexpr std::string_view indent = "    ";
constexpr u16 first_special_section = 65500; // from here on they are no code's own, as import_section
constexpr u32 host_functions = 0x8F;         // how their addresses begin; they have no words here

/// What a relocation says about an instruction.
struct Relocation {
    RelocType type = RelocType::none;
    u16 section_index = 0;
    u32 target_section_offset = 0;
    // Stays true where the type is none, which tells an instruction whose value needs no adjusting
    // from one without a relocation. translate_call relies on this to choose the section it
    // searches.
    bool exists = false;
    std::optional<u32> symbol_index; // when it refers to others' code
};

// Holds the state for translating a single function. Nothing resets the instructions, labels and
// counters, so an object is good for one call of run().
class FunctionTranslation {
public:
    FunctionTranslation(Generator& g, const TranslationContext& c, u32 index, bool tag, StaticFunctions* statics)
        : generator(g),
          context(c),
          function(c.functions[index]),
          function_index(index),
          section(c.sections[function.section_index]),
          tag_reference_relocs(tag),
          static_functions(statics) {}

    // A stubbed function gets its start and end with nothing translated between, so its hooks are
    // left out too. On failure the end is not emitted, and the generator is left with an
    // incomplete function.
    bool run() {
        generator.emit_function_start(function.name, function_index);
        if (context.trace_mode) generator.emit_text("    TRACE_ENTRY()\n");
        if (!function.stubbed && !translate_all()) return false;
        generator.emit_function_end();
        return true;
    }

private:
    /// What an instruction leaves to those behind it.
    struct Flags {
        bool needs_after_label = false; // a call leads past its delay slot, which comes next
        bool skip_next = false;         // so does a likely branch that isn't taken
        bool omit_next = false;         // it never runs in its own place
    };
    // The defaults describe a plain jal: the code goes on behind the delay slot, and the call
    // isn't inside a condition.
    struct CallForm {
        bool is_tail = false;        // nothing of this function runs after it
        bool is_conditional = false; // the delay slot runs in its own place when there is no call
        bool indented = false;
    };

    std::string name() const {
        return function.name.empty() ? fmt::format("func_{:08X}", function.vram) : function.name;
    }
    /// Told only of functions with a name: of others nobody could say which they are.
    template <class... Arguments>
    void inform(fmt::format_string<Arguments...> message, Arguments&&... arguments) const {
        if (!function.name.empty()) fmt::print(message, std::forward<Arguments>(arguments)...);
    }
    // The subtraction is unsigned, so one comparison tests both ends. With vram 0x80001000 and
    // four words, 0x8000100C gives 12, which is below 16 and inside, while 0x80000FFC wraps round
    // to 0xFFFFFFFC and is outside.
    bool is_inside(u32 address) const { return address - function.vram < 4 * function.words.size(); }
    template <class... Arguments> bool fail(fmt::format_string<Arguments...> message, Arguments&&... arguments) const {
        fmt::print(stderr, message, std::forward<Arguments>(arguments)...);
        return false;
    }

    bool translate_all() {
        // Index -1 stands for the function's entry, ahead of its first instruction.
        emit_hook(-1);
        instructions.reserve(function.words.size());
        // Must have its full size before the loop, because a forward jump marks an instruction
        // that isn't decoded yet.
        is_labelled.resize(function.words.size());
        // The address comes from the number of instructions decoded so far, so it must be worked
        // out before the push: the third word of a function at 0x80001000 sees a size of 2 and
        // gets 0x80001008. The words are held in the opposite byte order to what decode takes,
        // hence the swap.
        for (const u32 word : function.words) {
            const Instruction instruction =
                decode(__builtin_bswap32(word), function.vram + 4 * u32(instructions.size()));
            instructions.push_back(instruction);
            if (instruction.is_branch() || instruction.id == Id::j) add_label(instruction.target());
        }
        // Marks the targets that stand in tables or registers rather than in the instructions
        // themselves. It needs the whole function decoded, and must come before the walk, which
        // reads the marks.
        if (!find_register_jump_targets()) return fail("Failed to analyze {}\n", name());

        // Carries what the last instruction asked for to the one behind it. For a call with its
        // slot kept, the output runs: slot, call, goto after_0, slot again, after_0. For a likely
        // branch it runs: condition with slot and goto inside, goto skip_0, slot again, skip_0.
        Flags previous;
        for (u32 i = 0; i < instructions.size(); ++i) {
            const u32 address = instructions[i].address;
            // The delay slot was already translated with its jump. The flags are cleared so that
            // the instruction after it is translated as usual.
            if (previous.omit_next) {
                previous = {};
                continue;
            }
            // This goto must stand ahead of the slot's own label: falling through from the branch
            // passes over the slot, while a jump to the label still runs it.
            if (previous.skip_next) generator.emit_goto({CodeLabel::skip, skip_label_count});
            if (is_labelled[i]) generator.emit_label({CodeLabel::place, address});
            Flags flags;
            if (!translate(i, false, flags)) return fail("Error in trelixiling {}, clearing output file\n", name());
            if (previous.needs_after_label) {
                generator.emit_text(indent);
                // The number goes up here and not at the goto, so that both use the same one. No
                // other goto can take that number in between, because a jump in a delay slot is
                // refused.
                generator.emit_label({CodeLabel::after, after_label_count++});
            }
            if (previous.skip_next) {
                generator.emit_text(indent);
                generator.emit_label({CodeLabel::skip, skip_label_count++});
            }
            previous = flags;
        }
        return true;
    }

    /// Where nothing names the places in the code, jumps by register can only be understood by their tables.
    bool needs_jump_tables() const { return generator.writes_text() && !section.relocatable; }

    // With tables needed, the analysis fills jump_tables, and their entries become labels.
    // Otherwise the generator is asked for the targets, but only if the function has a jr through
    // a register other than ra, since a plain return leads to no place inside.
    bool find_register_jump_targets() {
        if (!needs_jump_tables()) {
            const auto is_register_jump = [](const Instruction& instruction) {
                return instruction.id == Id::jr && instruction.rs() != return_address;
            };
            if (std::ranges::any_of(instructions, is_register_jump))
                for (const u32 target : generator.find_jump_targets(context, function_index)) add_label(target);
            return true;
        }
        if (!analyze_function(context, function, instructions, jump_tables)) return false;
        for (const JumpTableInfo& table : jump_tables) {
            // translate() looks these addresses up to turn the load of a table entry into an
            // addition.
            jump_table_loads.insert(table.load_address);
            for (const u32 entry : table.entries) add_label(entry);
        }
        return true;
    }

    // Targets outside the function are passed over, since they get no label here; direct jumps to
    // them are handled as tail calls. Inside, the distance in bytes is divided by the instruction
    // size, so vram + 8 marks instruction 2.
    void add_label(u32 address) {
        if (is_inside(address)) is_labelled[(address - function.vram) / 4] = true;
    }

    void emit_hook(s32 instruction_index) {
        if (function.function_hooks.empty()) return;
        const auto hook = function.function_hooks.find(instruction_index);
        if (hook != function.function_hooks.end()) generator.emit_text(fmt::format("    {}\n", hook->second));
    }

    // --- relocations -------------------------------------------------------------------------------------------------

    Relocation relocation_at(u32 address) const {
        // A binary search, so the section's relocations must be sorted by address. If several
        // share an address, the first is taken.
        const auto found = std::ranges::lower_bound(section.relocs, address, {}, &SectionReloc::address);
        if (found == section.relocs.end() || found->address != address) return {};
        const SectionReloc& reloc = *found;
        Relocation result{.type = RelocType::none, .section_index = reloc.target_section, .exists = true};
        if (reloc.reference) read_reference(reloc, result);
        else if (reloc.target_section == absolute_section) return result;
        else if (context.sections[reloc.target_section].relocatable) {
            result.type = reloc.type;
            result.target_section_offset = reloc.target_section_offset;
        } else return result;

        const auto other = context.section_index_remap.find(result.section_index);
        if (other != context.section_index_remap.end()) result.section_index = other->second;
        return result;
    }

    // Decides whether an instruction that refers to others' code is tied to a symbol or keeps the
    // value it has. Without trust in the relocations, a non-call reference to a section that stays
    // put keeps its value.
    void read_reference(const SectionReloc& reloc, Relocation& result) const {
        result.type = reloc.type;
        result.target_section_offset = reloc.target_section_offset;
        if (reloc.type == RelocType::word) return;
        const bool is_symbol = reloc.target_section == import_section || reloc.target_section == event_section;
        // Left as a lambda so that reference_sections is indexed only after the import and event
        // sections have been ruled out by the condition below. Those two are markers rather than
        // places in that list.
        const auto moves = [&] {
            return reloc.target_section != absolute_section &&
                   context.reference_sections[reloc.target_section].relocatable;
        };
        if (is_symbol || context.trust_reference_relocs || reloc.type == RelocType::call || moves())
            result.symbol_index = reloc.symbol_index;
        else result.type = RelocType::none; // the instruction has the final value already
    }

    // --- instructions ------------------------------------------------------------------------------------------------

    bool translate(u32 index, bool indented, Flags& flags) {
        Instruction instruction = instructions[index];
        // A delay slot comes through here once with its jump and again if it is kept in its own
        // place, so its hook is emitted with both copies.
        emit_hook(s32(index));
        if (indented && function.function_hooks.contains(s32(index))) generator.emit_text(indent);
        generator.emit_text(indent);
        // Must come before the id is changed below, so that the comment shows the load itself and
        // not the addition put in its stead.
        generator.emit_comment(instruction);
        // Of a jump table's entry its address is wanted, which leads to the same place at any load address.
        if (jump_table_loads.contains(instruction.address)) instruction.id = Id::addiu;
        // Looked up by address, so a delay slot translated along with its jump still gets its own
        // relocation and not the jump's.
        const Relocation relocation = relocation_at(instruction.address);
        if (indented) generator.emit_text(indent);
        generator.emit_text(indent);

        const u32 rs = instruction.rs(), rt = instruction.rt(), rd = instruction.rd();
        switch (instruction.id) {
        case Id::j:
        case Id::b: return translate_jump(index, relocation, flags);
        case Id::jal: return translate_call(index, instruction.target(), relocation, {}, flags);
        case Id::jr:
        case Id::jalr: return translate_register_jump(index, flags);

        case Id::mult:
        case Id::multu:
        case Id::div:
        case Id::divu:
        case Id::dmult:
        case Id::dmultu:
        case Id::ddiv:
        case Id::ddivu: generator.emit_muldiv(instruction.id, int(rs), int(rt)); return true;

        // The declaration is emitted ahead of the addition, which may itself write over the index
        // register. Where no tables were analyzed the list is empty and this is an ordinary
        // addition.
        case Id::add:
        case Id::addu:
            for (const JumpTableInfo& table : jump_tables)
                if (table.index_add_address == instruction.address) {
                    generator.emit_jtbl_addend_declaration(table, int(table.index_register));
                    generator.emit_text(indent);
                }
            break;

        // A return follows at once, so code behind a syscall runs only if something jumps there.
        case Id::syscall:
            generator.emit_syscall(instruction.address);
            generator.emit_text(indent);
            generator.emit_return(context, function_index);
            return true;
        case Id::break_: generator.emit_do_break(instruction.address); return true;
        case Id::nop: generator.emit_text("\n"); return true;

        // Status is the one coprocessor 0 register handled. A read or write of another fails the
        // whole function rather than being passed over.
        case Id::mfc0:
            if (rd != status_register) return fail("Unhandled cop0 register in mfc0: {}\n", rd);
            generator.emit_cop0_status_read(int(rt));
            return true;
        case Id::mtc0:
            if (rd != status_register) return fail("Unhandled cop0 register in mtc0: {}\n", rd);
            generator.emit_cop0_status_write(int(rt));
            return true;
        case Id::cfc1:
            if (rd != float_control_register) return fail("Invalid FP control register for cfc1: {}\n", rd);
            generator.emit_cop1_cs_read(int(rt));
            return true;
        case Id::ctc1:
            if (rd != float_control_register) return fail("Invalid FP control register for ctc1: {}\n", rd);
            generator.emit_cop1_cs_write(int(rt));
            return true;
        default: break;
        }
        return translate_by_tables(index, instruction, relocation, flags);
    }

    // Handles what needs no special treatment in translate(), by finding the instruction in one of
    // four tables. The checks an entry asks for are emitted before the operation, while its inputs
    // still have their old values. An instruction found in none of the tables fails the function.
    bool translate_by_tables(u32 index, const Instruction& instruction, const Relocation& relocation, Flags& flags) {
        const InstructionOperands operands{
            .rd = int(instruction.rd()),
            .rs = int(instruction.rs()),
            .rt = int(instruction.rt()),
            .sa = int(instruction.sa()),
            .fd = int(instruction.fd()),
            .fs = int(instruction.fs()),
            .ft = int(instruction.ft()),
            .cop1_cs = int(instruction.rd()),
            .imm16 = instruction.immediate(),
            .reloc_tag_as_reference = tag_reference_relocs && relocation.symbol_index,
            .reloc_type = u8(relocation.type),
            .reloc_section_index = relocation.section_index,
            .reloc_target_section_offset = relocation.target_section_offset,
        };
        if (const BinaryOperation* binary = find_binary_operation(instruction.id)) {
            const auto [left, right] = binary->operands;
            if (binary->check_fr) check_float_mode(operands, {binary->output, left, right});
            if (binary->check_nan) check_numbers(operands, {left, right});
            generator.process_binary_op(*binary, operands);
        } else if (const UnaryOperation* unary = find_unary_operation(instruction.id)) {
            if (unary->check_fr) check_float_mode(operands, {unary->output, unary->input});
            if (unary->check_nan) check_numbers(operands, {unary->input});
            generator.process_unary_op(*unary, operands);
        } else if (const BranchOperation* branch = find_branch_operation(instruction.id)) {
            return translate_branch(index, *branch, operands, relocation, flags);
        } else if (const StoreOperation* store = find_store_operation(instruction.id)) {
            // Of the stores, just the one that writes a double from a float register has its
            // register checked.
            if (store->type == StoreOpType::SDC1) check_float_mode(operands, {store->value});
            generator.process_store_op(*store, operands);
        } else {
            return fail("Unhandled instruction: {}\n", instruction.text());
        }
        return true;
    }

    void check_float_mode(const InstructionOperands& operands, std::initializer_list<OperandKind> kinds) {
        for (const OperandKind kind : kinds)
            if (is_float(kind)) generator.emit_check_fr(operands.float_register(kind));
    }
    // Operands that are neither single nor double are passed over. The line break at the end puts
    // the operation itself on a line of its own.
    void check_numbers(const InstructionOperands& operands, std::initializer_list<OperandKind> kinds) {
        for (const OperandKind kind : kinds)
            if (is_single(kind) || is_double(kind))
                generator.emit_check_nan(operands.float_register(kind), is_double(kind));
        generator.emit_text("\n    ");
    }

    // --- jumps and calls ---------------------------------------------------------------------------------------------

    /// What stands behind a jump runs before it.
    bool translate_delay_slot(u32 index, bool indented = false) {
        // A jump that is the function's last instruction has no slot here, which is no error.
        if (index + 1 >= instructions.size()) return true;
        const Instruction& instruction = instructions[index + 1];
        if (instruction.is_transfer()) return fail("A jump follows another at 0x{:08X}\n", instruction.address);
        // These flags can be thrown away: the paths that set them are those of jumps and branches,
        // and a transfer in the slot has just been refused.
        Flags none;
        return translate(index + 1, indented, none);
    }

    /// Whether a delay slot needs no second translation in its own place. Only a jump to it could get there.
    bool can_omit_delay_slot(u32 index) const {
        // Text output keeps the second copy even if nothing leads to it. For other generators the
        // answer depends on is_labelled being complete.
        return !generator.writes_text() && index + 1 < instructions.size() && !is_labelled[index + 1];
    }

    void emit_return() {
        generator.emit_text(indent);
        generator.emit_return(context, function_index);
    }
    /// After a call the code goes on behind the delay slot, if there is one.
    void emit_after_jump(u32 index, Flags& flags, bool is_conditional = false) {
        // If the call is conditional, the slot must also run when the call isn't made, so its own
        // copy stays and the call's path has to jump over it. With the slot omitted the code
        // simply runs on, and neither goto nor label is needed.
        flags.omit_next = !is_conditional && can_omit_delay_slot(index);
        if (flags.omit_next) return;
        flags.needs_after_label = index + 1 < instructions.size();
        if (!flags.needs_after_label) return;
        generator.emit_text(indent);
        // Names the label that translate_all places behind the next instruction, before the
        // counter goes up.
        generator.emit_goto({CodeLabel::after, after_label_count});
    }

    bool translate_jump(u32 index, const Relocation& relocation, Flags& flags) {
        const Instruction& instruction = instructions[index];
        const u32 target = instruction.target();
        flags.omit_next = can_omit_delay_slot(index);
        // A jump to itself is an idle loop, which becomes a pause instead of a goto. Its delay
        // slot isn't translated with it.
        if (target == instruction.address) {
            generator.emit_pause_self();
            return true;
        }
        // With a symbol the target field in the instruction isn't what decides, so even one that
        // seems to lie inside goes out as a call. Without one, some function must be known at the
        // target.
        if (relocation.symbol_index || !is_inside(target)) {
            if (!relocation.symbol_index && !context.functions_by_vram.contains(target))
                return fail("Unhandled branch in {} at 0x{:08X} to 0x{:08X}\n", name(), instruction.address, target);
            inform("[Info] Tail call in {} to 0x{:08X}\n", name(), target);
            if (!translate_call(index, target, relocation, {.is_tail = true}, flags)) return false;
            // The call comes back to this function, so returning right after it has the effect of
            // the jump: the caller is reached once the callee is done.
            emit_return();
            return true;
        }
        if (!translate_delay_slot(index)) return false;
        generator.emit_text(indent);
        generator.emit_goto({CodeLabel::place, target});
        return true;
    }

    bool translate_branch(u32 index, const BranchOperation& branch, const InstructionOperands& operands,
                          const Relocation& relocation, Flags& flags) {
        const u32 target = instructions[index].target();
        // The short form puts the slot once, before a bare conditional goto. A linking branch
        // needs a call, a likely one runs its slot only when taken, and a target outside needs a
        // tail call, so these take the long form below. So does a slot that changes what is
        // compared: in "bne t0, zero" followed by "addiu t0, t0, -1" the branch must see the old
        // t0.
        if (!branch.link && !branch.likely && is_inside(target) && can_omit_delay_slot(index) &&
            !changes_comparison(instructions[index + 1], branch.comparison, operands)) {
            // The delay slot runs in any case, so why not before the comparison?
            flags.omit_next = true;
            if (!translate_delay_slot(index)) return false;
            generator.emit_branch(branch.comparison, operands, {CodeLabel::place, target});
            return true;
        }
        // Opens a block that emit_branch_close ends. The taken path lies inside it with its own
        // copy of the delay slot.
        generator.emit_branch_condition(branch.comparison, operands);
        const bool done = branch.link ? translate_call(index, target, relocation, {.is_conditional = true}, flags)
                                      : translate_branch_body(index, target, relocation, flags);
        if (!done) return false;
        generator.emit_text(indent);
        generator.emit_branch_close();
        // Set after the body, replacing what it left there. A branch that isn't likely needs its
        // slot again for the path not taken. A likely one doesn't, so its slot is dropped where
        // possible and otherwise jumped over with a skip label.
        flags.omit_next = branch.likely && !branch.link && can_omit_delay_slot(index);
        flags.skip_next = branch.likely && !flags.omit_next;
        return true;
    }

    static bool changes_comparison(const Instruction& instruction, const BinaryOperation& comparison,
                                   const InstructionOperands& operands) {
        const auto changes = [&](OperandKind kind) {
            switch (kind) {
            // Register 0 reads as zero whatever is written to it, so a slot that writes to it
            // can't change the comparison.
            case OperandKind::Rs: return operands.rs && instruction.written_register() == u32(operands.rs);
            case OperandKind::Rt: return operands.rt && instruction.written_register() == u32(operands.rt);
            case OperandKind::Cop1cs: return instruction.id >= Id::c_f_s && instruction.id <= Id::c_ngt_d;
            default: return false;
            }
        };
        return changes(comparison.operands[0]) || changes(comparison.operands[1]);
    }

    /// Of a conditional branch, inside its condition.
    bool translate_branch_body(u32 index, u32 target, const Relocation& relocation, Flags& flags) {
        if (!is_inside(target)) {
            if (!context.functions_by_vram.contains(target))
                return fail("Function {} is branching outside of the function (to 0x{:08X})\n", name(), target);
            inform("Tail call in {} to 0x{:08X}\n", name(), target);
            if (!translate_call(index, target, relocation, {.is_tail = true, .indented = true}, flags)) return false;
            emit_return();
            return true;
        }
        // Inside the condition the slot comes before the goto, since nothing behind the goto would
        // run.
        if (!translate_delay_slot(index, true)) return false;
        generator.emit_text("        ");
        generator.emit_goto({CodeLabel::place, target});
        return true;
    }

    // A jr through ra is a return and a jalr is a call. Another jr becomes a jump by register if
    // no tables are needed, a switch if a table belongs to it, or else a tail call.
    bool translate_register_jump(u32 index, Flags& flags) {
        const Instruction& instruction = instructions[index];
        const u32 reg = instruction.rs();
        const bool is_call = instruction.id == Id::jalr;
        if (is_call && instruction.rd() != return_address)
            return fail("Invalid return address reg for jalr: f{}\n", instruction.rd());
        // A return is emitted without naming a register, so its slot may change ra. Other jumps
        // read theirs after the slot has run: "jr t9" with "addiu t9, t9, 4" behind it would go 4
        // bytes too far, and is refused.
        const bool is_return = !is_call && reg == return_address;
        // The register would be read too late.
        if (!is_return && index + 1 < instructions.size() && reg && instructions[index + 1].written_register() == reg)
            return fail("The register of the jump at 0x{:08X} changes behind it\n", instruction.address);
        if (!translate_delay_slot(index)) return false;
        generator.emit_text(indent);

        flags.omit_next = can_omit_delay_slot(index);
        if (is_return) {
            generator.emit_return(context, function_index);
        } else if (is_call) {
            generator.emit_function_call_by_register(int(reg));
            emit_after_jump(index, flags);
        } else if (!needs_jump_tables()) {
            generator.emit_jump_by_register(int(reg));
        } else if (const auto table = std::ranges::find(jump_tables, instruction.address, &JumpTableInfo::jr_address);
                   table != jump_tables.end()) {
            emit_switch(*table, instruction);
        } else {
            inform("[Info] Indirect tail call in {}\n", name());
            generator.emit_function_call_by_register(int(reg));
            emit_return();
        }
        return true;
    }

    // The cases are numbered by position in the table, so a table of three entries gives cases 0,
    // 1 and 2. Entries may share a target, and then several cases lead to one label.
    void emit_switch(const JumpTableInfo& table, const Instruction& jump) {
        generator.emit_switch(context, table, int(jump.rs()));
        for (u32 i = 0; i < table.entries.size(); ++i) {
            generator.emit_text("        ");
            generator.emit_case(i, {CodeLabel::place, table.entries[i]});
        }
        generator.emit_text("        ");
        generator.emit_switch_error(jump.address, table.address);
        generator.emit_text(indent);
        generator.emit_switch_close();
    }

    /// Calls what the relocation or else the target stands for, after what the delay slot holds.
    bool translate_call(u32 index, u32 target, const Relocation& relocation, CallForm form, Flags& flags) {
        // Is reached only once the callee has been settled, so a call that can't be resolved emits
        // neither slot nor call. The slot comes first because it may still set an argument that
        // the callee reads.
        const auto finish = [&](auto&& emit_call) {
            if (form.indented) generator.emit_text(indent);
            if (!translate_delay_slot(index)) return false;
            generator.emit_text(indent);
            emit_call();
            if (!form.is_tail) emit_after_jump(index, flags, form.is_conditional);
            return true;
        };

        if (const auto symbol = relocation.symbol_index) {
            // Tested before the relocation's type, so an event is triggered whatever that type is.
            if (relocation.section_index == event_section)
                return finish([&] { generator.emit_trigger_event(*symbol); });
            if (relocation.type != RelocType::call)
                return fail("Unsupported reloc type {} on jal instruction in {}\n", u8(relocation.type), name());
            // The offset must be the symbol's own. If the symbol lies at 0x40 and the relocation
            // says 0x44, the call would enter 4 bytes into the function, and it is refused unless
            // the checks are turned off.
            if (!context.skip_addend_checks && relocation.target_section_offset != symbol_offset(relocation))
                return fail("Function {} uses a MIPS_R_26 addend, which is not supported yet\n", name());
            return finish([&] {
                generator.emit_function_call_reference_symbol(context, relocation.section_index, *symbol,
                                                              relocation.target_section_offset);
            });
        }

        // A relocation to an ordinary section says where the callee lives. Without one, or with a
        // special section, the search starts from the caller's own section.
        const u16 target_section = relocation.exists && relocation.section_index < first_special_section
                                       ? relocation.section_index
                                       : function.section_index;
        const auto [result, callee] = find_function_by_vram_section(context, target_section, target);
        switch (result) {
        case FunctionSearch::found:
            return finish([&, callee = callee] { generator.emit_function_call(context, callee); });
        case FunctionSearch::inside_section:
            // The target lies within the section but no function is known there, so it is called
            // by a made-up name: section 5 and 0x80012340 give static_5_80012340. It is also
            // listed for the caller if a list was given, and once per translated call, so it can
            // be there repeatedly.
            if (static_functions) (*static_functions)[function.section_index].push_back(target);
            return finish([&] {
                generator.emit_named_function_call(fmt::format("static_{}_{:08X}", function.section_index, target));
            });
        case FunctionSearch::ambiguous:
            // When lookups are asked for on principle, this result is expected for each such call
            // and the message would be noise.
            if (!context.always_lookup_jal_targets)
                fmt::print(stderr,
                           "[Info] Ambiguous jal target 0x{:08X} in function {}, falling back to function lookup\n",
                           target, name());
            return finish([&] { generator.emit_function_call_lookup(target); });
        default: return fail("No function found for jal target: 0x{:08X}\n", target);
        }
    }

    // Imports count as offset 0, and so does a symbol index beyond the known symbols.
    u32 symbol_offset(const Relocation& relocation) const {
        if (relocation.section_index == import_section) return 0;
        const u32 symbol = *relocation.symbol_index;
        return symbol < context.reference_symbols.size() ? context.reference_symbols[symbol].section_offset : 0;
    }

    Generator& generator;
    const TranslationContext& context;
    // Members are initialised in the order they are declared, so context must stand before
    // function, and function before section, which is found through it.
    const CodeFunction& function;
    const u32 function_index;
    const CodeSection& section;
    const bool tag_reference_relocs;
    StaticFunctions* const static_functions;

    std::vector<Instruction> instructions;
    std::vector<bool> is_labelled; // by instruction
    std::vector<JumpTableInfo> jump_tables;
    std::unordered_set<u32> jump_table_loads;
    u32 skip_label_count = 0, after_label_count = 0;
};

} // namespace

// A function in the given section wins at once. Others count only if their section stays put,
// because the address of a relocatable one says nothing about where it is loaded. The index
// returned has a meaning only with the result found.
std::pair<FunctionSearch, u32> find_function_by_vram_section(const TranslationContext& context, u16 section_index,
                                                             u32 target) {
    if (context.always_lookup_jal_targets) return {FunctionSearch::ambiguous, 0};
    const CodeSection& section = context.sections[section_index];
    // Again one unsigned comparison for both ends, as a target below the section wraps round to a
    // large number.
    const FunctionSearch otherwise =
        target - section.vram < section.size ? FunctionSearch::inside_section : FunctionSearch::not_found;
    const auto found = context.functions_by_vram.find(target);
    if (found == context.functions_by_vram.end()) return {otherwise, 0};

    u32 candidate = 0, candidates = 0;
    for (const u32 index : found->second) {
        const CodeFunction& function = context.functions[index];
        // Functions without words are passed over, except the host's: 0x8F001234 >> 24 is 0x8F, so
        // that one still counts.
        if (function.words.empty() && function.vram >> 24 != host_functions) continue;
        if (function.section_index == section_index) return {FunctionSearch::found, index};
        if (context.sections[function.section_index].relocatable) continue;
        candidate = index;
        ++candidates;
    }
    // An address inside the given section isn't taken for a function of another section that
    // shares it. Otherwise one candidate is the answer, while two, such as functions of sections 7
    // and 8 both at 0x80200000, leave the choice to a lookup at run time.
    if (otherwise == FunctionSearch::inside_section || candidates == 0) return {otherwise, 0};
    return {candidates == 1 ? FunctionSearch::found : FunctionSearch::ambiguous, candidate};
}

// static_functions may be null, and then the targets of static calls aren't collected. After
// false, the generator has already been given part of the function, so its output can't be used as
// it is.
bool translate_function(Generator& generator, const TranslationContext& context, u32 function_index,
                        bool tag_reference_relocs, StaticFunctions* static_functions) {
    return FunctionTranslation(generator, context, function_index, tag_reference_relocs, static_functions).run();
}

} // namespace N64Trelix

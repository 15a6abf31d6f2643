/*
 * Translates guest functions to x86-64 machine code in memory and returns the addresses to call
 * them by. translate_live feeds the functions one by one to the generator, whose emit and process
 * methods write instructions through the assembler while the register cache decides which guest
 * registers are at hand. Calls and jumps use labels, because addresses are known only when finish
 * has placed the code; finish then fills the tables that the code reads. What can't be translated
 * sets is_refused, and the whole result is given up at the end.
 */
#include "N64Trelix/live_generator.hpp"

#include "N64Trelix/register_cache.hpp"
#include "N64Trelix/translation.hpp"
#include "N64Trelix/unwind_record.hpp"

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <cstdio>
#include <deque>
#include <fmt/format.h>

namespace N64Trelix {

using namespace asmjit;
using namespace asmjit::x86;

namespace {

// --- functions that the code calls -----------------------------------------------------------------------------------

void unbound_call(u8*, trelix_context*) {
    std::fprintf(stderr, "Translated code called a function that nobody bound\n");
    vesperin::exit_with_error();
}

void unexpected_syscall(u8*, trelix_context*, u32 address) {
    std::fprintf(stderr, "Encountered syscall at original vram 0x%08X\n", address);
    vesperin::end_process(1);
}

constexpr int rounding_modes[] = {FE_TONEAREST, FE_TOWARDZERO, FE_UPWARD, FE_DOWNWARD}; // as the console numbers them
// Gives the mode's index in the list: FE_UPWARD is found at 2.
u64 get_rounding_mode() { return u64(std::ranges::find(rounding_modes, std::fegetround()) - rounding_modes); }
void set_rounding_mode(u32 control) { std::fesetround(rounding_modes[control & 3]); }

// Rounding that the host has no instruction for. What doesn't fit becomes what the host makes of it.
template <class Float> s32 round_away(Float value) { return s32(std::lround(value)); }
template <class Float> s32 round_up(Float value) { return guest::to_s32(std::ceil(value)); }
template <class Float> s32 round_down(Float value) { return guest::to_s32(std::floor(value)); }

// --- places ----------------------------------------------------------------------------------------------------------

/// A place in the code that several ways lead to.
struct Meeting {
    Label label;
    RegisterCache::Copies expected; // what all that come here have at hand
    bool is_known = false;          // whether anybody has come yet
    bool is_placed = false;         // from now on others have to bring what is expected

    // The first way in sets what is expected, and each further one can only take copies away.
    // Without is_known the first would merge with an empty record, and nothing would ever be left.
    void arrive(const RegisterCache::Copies& known) {
        if (is_known) expected.merge(known);
        else expected = known;
        is_known = true;
    }
};

/// A place that is jumped back to, with the registers that are used before. Bit n stands for register n.
struct Loop {
    static constexpr u32 longest = 256; // in longer ones it hardly matters
    u32 address;
    u32 integer_registers, float_registers;

    // Reads the register fields from where MIPS instructions keep them. Operation 17 takes four of
    // them as float registers, operation 0 has a third integer register, and operations above 48
    // move a float register to or from memory. A bit too many merely lets a copy be kept that the
    // loop doesn't need.
    void add(u32 word) { // fields that aren't registers do no harm
        const u32 fields = 1u << (word >> 21 & 31) | 1u << (word >> 16 & 31);
        if (word >> 26 == 17) float_registers |= fields | 1u << (word >> 11 & 31) | 1u << (word >> 6 & 31);
        else integer_registers |= word >> 26 ? fields : fields | 1u << (word >> 11 & 31);
        if (word >> 26 > 48) float_registers |= fields;
    }
    void add(const Loop& other) {
        integer_registers |= other.integer_registers;
        float_registers |= other.float_registers;
    }
};

/// Where a word of a section lies.
struct Place {
    u16 section;
    u32 offset;
    auto operator<=>(const Place&) const = default;
};

/// Where jumps by register may lead in one function: native addresses by word from the first target on.
struct JumpTargets {
    u32 first_address; // in guest memory
    std::vector<Label> labels;
    // finish fills this, but the code already holds the address of its storage, so it may not grow
    // beyond what jump_by_table reserved.
    std::vector<u64> addresses; // 0: no target
};

/// Native addresses of functions by their place in guest memory: each word of the code has one, or 0.
struct FunctionTable {
    // With an entry of 8 bytes for 4 bytes of code, a table for 16 MiB takes 32 MiB.
    static constexpr u32 size_limit = 16 << 20; // of the code
    u32 first_address = 0;
    std::vector<u64> addresses;
};

/// The memory that translated code lives in.
struct Code {
    JitRuntime runtime;
    void* start = nullptr;
    // Elements of a deque stay where they are when another is added at its end, so pointers to
    // them remain valid.
    std::deque<JumpTargets> jump_targets;
    FunctionTable functions;
    std::optional<UnwindRecord> unwind_record;

    Code() = default;
    Code(const Code&) = delete;
    Code& operator=(const Code&) = delete;
    // The unwinder must forget the code before its memory is given back.
    ~Code() {
        unwind_record.reset();
        if (start) runtime.release(start);
    }
};

// --- the generator ---------------------------------------------------------------------------------------------------

/// In translated code rbx is where guest address 0 would lie and r12 the context. rax, rcx and rdx are for everybody,
/// and the other registers are the cache's. Its functions call each other with that; for everybody else each has an
/// entry that sets it up.
class LiveGenerator final : public Generator {
public:
    // The order matters here. The labels of all functions exist before any code, so that a
    // function can call one that comes later. find_places sorts the reference calls and
    // make_function_table sizes its table before their addresses are written into code.
    LiveGenerator(const TranslationContext& c, const LiveGeneratorInputs& i) : context(c), inputs(i) {
        holder.init(code->runtime.environment());
        holder.attach(&a);
        holder.reserveBuffer(&holder.textSection()->buffer(), 16 * context.rom.size());
        call_dispatcher = a.newLabel();
        if (!inputs.syscall_handler) inputs.syscall_handler = unexpected_syscall;
        for (size_t function = 0; function < context.functions.size(); ++function) functions.push_back(a.newLabel());
        // Calls read these slots when they run, so a function put there later takes effect without
        // new code. Until then they end the program with a message. The arrays mustn't be resized,
        // as the code holds the addresses of their elements.
        output.import_calls.assign(context.import_symbols.size(), unbound_call);
        output.event_calls.assign(context.event_symbols.size(), unbound_call);
        find_places();
        make_function_table();
        // One instruction that needs 64 bits makes the code of all functions wide, since one
        // function may leave a 64-bit value in a register for another.
        is_wide = std::ranges::any_of(context.functions, [](const CodeFunction& function) {
            return std::ranges::any_of(function.words, uses_64_bits);
        });
    }

    std::optional<LiveGeneratorOutput> finish() {
        emit_call_dispatcher();
        const Label entries_start = a.newLabel();
        a.bind(entries_start);
        const std::vector<Label> entries = emit_entries();
        if (is_refused || code->runtime.add(&code->start, &holder) != kErrorOk) return std::nullopt;

        const auto address_of = [&](const Label& label) {
            return u64(code->start) + holder.labelOffsetFromBase(label);
        };
        // Words between the targets have labels that were never made; they become 0, which
        // jump_by_table takes for no target.
        for (JumpTargets& targets : code->jump_targets)
            for (const Label& label : targets.labels)
                targets.addresses.push_back(label.isValid() ? address_of(label) : 0);
        for (size_t i = 0; i < functions.size(); ++i) {
            // Counted in words from the lowest function: 0x80400100 with a first address of
            // 0x80400000 gives 64. Without a table the size is 0, and nothing is written.
            const u32 place = (context.load_address(context.functions[i]) - code->functions.first_address) / 4;
            if (place < code->functions.addresses.size()) code->functions.addresses[place] = address_of(functions[i]);
            // The table gets the inner addresses, which expect rbx and r12 to be set; callers from
            // outside get the entries, which set them.
            output.functions.push_back(reinterpret_cast<TranslatedFunction*>(address_of(entries[i])));
        }
        const u64 size = holder.labelOffsetFromBase(entries_start);
        // Functions and dispatcher have 24 bytes of frame and the return address, 32 together. The
        // entries have the return address and five saved registers, 6 * 8 = 48.
        const CodeRange ranges[] = {{code->start, size, RegisterCache::frame_size + 8, false},
                                    {static_cast<u8*>(code->start) + size, holder.codeSize() - size, 48, true}};
        code->unwind_record.emplace(ranges);
        output.code = std::move(code);
        return std::move(output);
    }

    bool writes_text() const override { return false; }
    std::vector<u32> find_jump_targets(const TranslationContext&, u32 function_index) override {
        // Collects the words inside the function that are named from elsewhere, and gives each a
        // label in a table for jumps by register. It must run after emit_function_start, which
        // clears the meetings and the pointer to the table.
        const CodeFunction& function = context.functions[function_index];
        const CodeSection& section = context.sections[function.section_index];
        const u32 start = function.vram - section.vram, size = 4 * u32(function.words.size());
        // A function at offset 0x40 with 0x20 bytes and places at 0x40, 0x48, 0x5C and 0x60 has
        // the targets 0x48 and 0x5C: its start is passed over, and 0x60 lies behind its end. The
        // table then has 0x14 / 4 + 1 = 6 labels.
        const auto first =
            std::ranges::upper_bound(named_places, Place{function.section_index, start}); // not its start
        std::vector<u32> targets;
        for (auto place = first; place != named_places.end() && place->section == function.section_index; ++place) {
            if (place->offset - start >= size) break;
            if ((place->offset - start) % 4 == 0) targets.push_back(section.vram + place->offset);
        }
        if (targets.empty()) return targets;

        JumpTargets& table = code->jump_targets.emplace_back();
        // Jumps bring addresses as they are in guest memory, while the targets count from the
        // section's vram, so the base is exchanged.
        table.first_address = targets.front() - section.vram + section.load_address;
        table.labels.resize((targets.back() - targets.front()) / 4 + 1);
        for (const u32 target : targets) {
            Meeting& meeting = find_meeting({CodeLabel::place, target});
            // An empty record stays empty whatever other ways bring, which fits a jump that has
            // released the cache.
            meeting.arrive({}); // with nothing at hand
            table.labels[(target - targets.front()) / 4] = meeting.label;
        }
        jump_targets = &table;
        return targets;
    }

    // --- functions ---------------------------------------------------------------------------------------------------

    void emit_function_start(const std::string&, u32 function_index) override {
        function_address = context.functions[function_index].vram;
        meetings.clear();
        meeting_places.assign(context.functions[function_index].words.size(), 0);
        other_meeting_places.clear();
        look_over(context.functions[function_index]);
        is_reachable = true;
        jump_targets = nullptr;
        cache.forget();

        a.bind(functions[function_index]);
        // A call leaves rsp 8 bytes off a multiple of 16, and 24 more bring it to one, as the
        // host's calling convention asks.
        a.sub(rsp, RegisterCache::frame_size); // calls find the stack aligned now
        if (!reads_own_registers) return;
        // These slots are stack memory with old contents, so a function that reads hi, lo or the
        // condition starts with zeros in them. The frame must exist first, as their places count
        // from rsp.
        for (const int reg : {RegisterCache::hi, RegisterCache::lo, RegisterCache::float_condition})
            a.mov(RegisterCache::place(reg), 0);
    }
    void emit_function_end() override {
        // Running off the end counts as a return; after a jump or a return no second one is
        // needed.
        if (is_reachable) leave();
    }
    void emit_return(const TranslationContext&, u32) override { leave(); }

    void emit_function_call(const TranslationContext&, u32 function_index) override {
        // The called function reads its registers from the context and uses the same host
        // registers, so all copies are written out and forgotten.
        cache.release();
        a.call(functions[function_index]);
    }
    void emit_function_call_reference_symbol(const TranslationContext&, u16 section_index, u32 symbol_index,
                                             u32 target_section_offset) override {
        if (section_index == import_section) return call_through(&output.import_calls[symbol_index]);
        // The search takes it for granted that the entry exists: find_places made the list from
        // the relocations of such calls.
        const auto call = find_reference_call({section_index, target_section_offset});
        call_through(&call->target);
    }
    void emit_trigger_event(u32 event_index) override { call_through(&output.event_calls[event_index]); }
    void emit_function_call_lookup(u32 address) override {
        cache.release();
        a.mov(eax, address);
        a.call(call_dispatcher);
    }
    void emit_function_call_by_register(int reg) override {
        // eax isn't one of the cache's registers, so the address survives the release.
        a.mov(eax, cache.get_word(reg));
        cache.release();
        a.call(call_dispatcher);
    }
    void emit_named_function_call(const std::string& function_name) override {
        refuse("a call of what is no function: " + function_name);
    }

    void emit_jump_by_register(int reg) override {
        a.mov(eax, cache.get_word(reg));
        cache.release();
        // The targets lie in this function and need its frame, so they are tried before it is
        // taken down.
        if (jump_targets) {
            const Label outside = a.newLabel();
            jump_by_table(jump_targets->first_address, jump_targets->labels.size(), jump_targets->addresses, outside);
            a.bind(outside);
        }
        a.add(rsp, RegisterCache::frame_size);
        // A jump instead of a call makes the other function return straight to our caller, whose
        // return address is now on top of the stack.
        a.jmp(call_dispatcher);
        is_reachable = false;
    }

    // --- jumps -------------------------------------------------------------------------------------------------------

    void emit_goto(CodeLabel target) override {
        a.jmp(way_to(target));
        is_reachable = false;
    }
    void emit_label(CodeLabel placed) override {
        // If no way here is known yet and the code before doesn't run on, as at a label reached
        // only by jumps back, the record stays empty and the code starts with no copies.
        Meeting& meeting = find_meeting(placed);
        if (is_reachable) {
            cache.store();
            meeting.arrive(cache.known());
        }
        // Narrowing has to happen before the copies are taken over: a jump back is made to match
        // this record, and the code below already relies on it.
        if (placed.kind == CodeLabel::place) keep_for_loops(meeting, placed.number);
        meeting.is_placed = true;
        cache.set_known(meeting.expected);
        a.bind(meeting.label);
        is_reachable = true;
    }

    void emit_branch(const BinaryOperation& comparison, const InstructionOperands& operands,
                     CodeLabel target) override {
        // What way_to puts between this comparison and the jump consists of moves, which leave the
        // flags as they are. They run whether or not the branch is taken, so the cache's knowledge
        // holds on both paths.
        const CondCode condition = compare(comparison, operands);
        a.j(condition, way_to(target));
    }
    void emit_branch_condition(const BinaryOperation& comparison, const InstructionOperands& operands) override {
        const CondCode condition = compare(comparison, operands);
        // There is room for one such label, so these blocks can't be nested.
        branch_end = a.newLabel();
        // Storing before the jump makes both paths agree with memory. The block inside may then
        // change the cache, as emit_branch_close goes back to the copies noted here.
        cache.store();
        a.j(negateCond(condition), branch_end);
        known_before_branch = cache.known();
    }
    void emit_branch_close() override { // the block before it ends with a jump
        a.bind(branch_end);
        cache.set_known(known_before_branch);
        is_reachable = true;
    }

    // Jump tables are for text.
    void emit_jtbl_addend_declaration(const JumpTableInfo&, int) override { refuse("a jump table"); }
    void emit_switch(const TranslationContext&, const JumpTableInfo&, int) override { refuse("a jump table"); }
    void emit_case(u32, CodeLabel) override {}
    void emit_switch_error(u32, u32) override {}
    void emit_switch_close() override {}

    // --- instructions with an operation ------------------------------------------------------------------------------

    void process_binary_op(const BinaryOperation& operation, const InstructionOperands& operands) override {
        using enum BinaryOpType;
        const BinaryOpType type = operation.type;
        const auto [left, right] = operation.operands;
        if (operation.output == OperandKind::Cop1cs) return compare_floats(type, operands);
        // Loads into float registers have a float output as well, but belong to load further down.
        if (is_float(operation.output) && type != LoadWord && type != LoadDouble)
            return float_operation(type, operands);
        const int output_register = operation.output == OperandKind::Rd ? operands.rd : operands.rt;
        // Register 0 always reads as zero, so a result for it is dropped before any code is made,
        // loads included.
        if (!is_float(operation.output) && output_register == 0) return;
        if (type >= LoadDouble && type <= LoadWordRight) return load(type, operation.output, operands);
        if (type >= Sll32 && type <= Sra64) return shift(type, right, operands);

        const Gpq first = get(left == OperandKind::Rs ? operands.rs : operands.rt);
        const bool is_signed = operation.unary_ops[0] == UnaryOpType::ToS64;
        if (right == OperandKind::Rt) calculate(type, output_register, first, get(operands.rt), is_signed);
        else if (const auto value = immediate(right, operands))
            calculate(type, output_register, first, Imm(*value), is_signed);
    }

    void process_unary_op(const UnaryOperation& operation, const InstructionOperands& operands) override {
        using enum UnaryOpType;
        const OperandKind output = operation.output, input = operation.input;
        if (is_float(output) && is_float(input)) return convert_float(operation, operands);
        if ((output == OperandKind::Rd && operands.rd == 0) || (output == OperandKind::Rt && operands.rt == 0)) return;

        if (operation.type == Lui) {
            s32 value = operands.imm16 << 16;
            // The lower half is later added with its sign, so the upper half is rounded to make up
            // for it: for 0x80128000 it becomes 0x80130000, and the lower half adds -0x8000.
            if (RelocType(operands.reloc_type) == RelocType::high_half)
                value = s32((relocated_address(operands) + 0x8000) & 0xFFFF0000);
            else if (operands.reloc_type) refuse("an unknown relocation");
            const Gpq result = cache.take();
            a.mov(result, s64(value));
            cache.put(operands.rt, result);
        } else if (output == OperandKind::Hi || output == OperandKind::Lo) {
            copy(output == OperandKind::Hi ? RegisterCache::hi : RegisterCache::lo, operands.rs);
        } else if (input == OperandKind::Hi || input == OperandKind::Lo) {
            copy(operands.rd, input == OperandKind::Hi ? RegisterCache::hi : RegisterCache::lo);
        } else if (output == OperandKind::FsU32L) {
            put_lower_word(operands.fs, cache.get_word(operands.rt));
        } else if (output == OperandKind::FsU64) {
            put_bits(operands.fs, cache.get(operands.rt));
        } else { // the other way
            const Gpq result = cache.take();
            if (input == OperandKind::FsU32L) a.movsxd(result, lower_word(operands.fs));
            else a.movq(result, cache.get_float(operands.fs, true));
            cache.put(operands.rt, result);
        }
    }

    void process_store_op(const StoreOperation& operation, const InstructionOperands& operands) override {
        using enum StoreOpType;
        const auto offset = immediate(OperandKind::ImmS16, operands);
        if (!offset) return;
        const auto store_double = [&] { // in rdx; the upper word comes first
            // After the turn the word for the lower address is in the lower half of rdx, which the
            // host stores first.
            a.rol(rdx, 32);
            a.mov(memory(operands.rs, *offset, 8), rdx);
        };
        switch (operation.type) {
        case SD: a.mov(rdx, cache.get(operands.rt)); return store_double();
        case SDC1: a.movq(rdx, cache.get_float(operands.ft, true)); return store_double();
        case SW: {
            const Gpd word = cache.get_word(operands.rt);
            a.mov(memory(operands.rs, *offset, 4), word);
            return;
        }
        case SWC1:
            a.mov(edx, lower_word(operands.ft));
            a.mov(memory(operands.rs, *offset, 4), edx);
            return;
        case SH: {
            const Gpw half = cache.get_word(operands.rt).r16();
            a.mov(memory(operands.rs, *offset, 2), half);
            return;
        }
        case SB: {
            const Gpb byte = cache.get_word(operands.rt).r8();
            a.mov(memory(operands.rs, *offset, 1), byte);
            return;
        }
        case SWL: return access_partially({.loads = false, .left = true, .size = 4}, *offset, operands);
        case SWR: return access_partially({.loads = false, .left = false, .size = 4}, *offset, operands);
        case SDL: return access_partially({.loads = false, .left = true, .size = 8}, *offset, operands);
        case SDR: return access_partially({.loads = false, .left = false, .size = 8}, *offset, operands);
        }
    }

    // --- all others --------------------------------------------------------------------------------------------------

    void emit_muldiv(Id instruction, int left, int right) override {
        // Both operands are fetched before the results are taken, so neither result can land on an
        // operand.
        const Gpq first = get(left), second = get(right), low = cache.take(), high = cache.take();
        a.mov(rax, first);
        bool is_word = true;
        switch (instruction) {
        // The forms with one operand leave the product's halves in rax and rdx. For words each
        // half is sign-extended on its own: 0x7FFFFFFF times 2 gives 0xFFFFFFFFFFFFFFFE in lo and
        // 0 in hi.
        case Id::mult: a.imul(second.r32()); break;
        case Id::multu: a.mul(second.r32()); break;
        case Id::div: divide(second.r32(), eax, edx, true); break;
        case Id::divu: divide(second.r32(), eax, edx, false); break;
        default:
            is_word = false;
            if (instruction == Id::dmult) a.imul(second);
            else if (instruction == Id::dmultu) a.mul(second);
            else divide(second, rax, rdx, instruction == Id::ddiv);
        }
        a.mov(low, rax);
        a.mov(high, rdx);
        put(RegisterCache::lo, low, is_word);
        put(RegisterCache::hi, high, is_word);
    }

    void emit_cop0_status_read(int reg) override { call_for_result(inputs.cop0_status_read, reg); }
    void emit_cop0_status_write(int reg) override {
        // rsi and rdi belong to the cache, so the value waits in eax until the release has stored
        // them.
        a.mov(eax, cache.get_word(reg));
        cache.release();
        a.mov(esi, eax);
        a.mov(rdi, r12);
        call_host(inputs.cop0_status_write);
    }
    void emit_cop1_cs_read(int reg) override { call_for_result(get_rounding_mode, reg); }
    void emit_cop1_cs_write(int reg) override {
        a.mov(eax, cache.get_word(reg));
        cache.release();
        a.mov(edi, eax);
        call_host(set_rounding_mode);
    }

    void emit_syscall(u32 address) override {
        pass_arguments();
        a.mov(edx, address);
        call_host(inputs.syscall_handler);
    }
    void emit_do_break(u32 address) override {
        cache.release();
        a.mov(edi, address);
        call_host(inputs.do_break);
    }
    void emit_pause_self() override {
        pass_arguments();
        call_host(inputs.pause_self);
    }

    void emit_check_fr(int) override {}
    void emit_check_nan(int, bool) override {}
    void emit_comment(const Instruction&) override {}
    void emit_text(std::string_view) override {}

private:
    void refuse(const std::string& what) {
        // Work goes on after a refusal, and finish turns the result down. Only the first one is
        // printed.
        if (!is_refused) fmt::print(stderr, "Can't translate {}\n", what);
        is_refused = true;
    }

    // --- places ------------------------------------------------------------------------------------------------------

    /// What data names, and what of the game is called.
    void find_places() {
        for (const CodeSection& section : context.sections)
            for (const SectionReloc& reloc : section.relocs) {
                const Place place{reloc.target_section, reloc.target_section_offset};
                // A place counts as named when a whole word or an upper half refers to it without
                // being a reference.
                if (!reloc.reference && (reloc.type == RelocType::word || reloc.type == RelocType::high_half))
                    named_places.push_back(place);
                if (reloc.type == RelocType::call && reloc.reference && place.section < event_section)
                    output.reference_symbol_calls.push_back({place.section, place.offset, unbound_call});
            }
        std::ranges::sort(named_places);
        const auto repeated = std::ranges::unique(named_places);
        named_places.erase(repeated.begin(), repeated.end());
        auto& calls = output.reference_symbol_calls;
        // This order must not change afterwards: find_reference_call searches by it, and the code
        // holds the addresses of the targets in this list.
        std::ranges::sort(calls, {}, place_of);
        const auto repeated_calls = std::ranges::unique(calls, {}, place_of);
        calls.erase(repeated_calls.begin(), repeated_calls.end());
    }
    /// Calls by register mostly stay in the mod; then nobody else needs to be asked.
    void make_function_table() {
        if (context.functions.empty()) return;
        u32 first = ~0u, last = 0;
        for (const CodeFunction& function : context.functions) {
            first = std::min(first, context.load_address(function));
            last = std::max(last, context.load_address(function));
        }
        // With functions too far apart the table stays empty, and the dispatcher asks
        // inputs.get_function for each call.
        if (last - first > FunctionTable::size_limit) return;
        // Functions at 0x80400000 and 0x80400100 get 0x100 / 4 + 1 = 65 entries. They are 0 until
        // finish knows the addresses.
        code->functions = {first, std::vector<u64>((last - first) / 4 + 1)};
    }
    static Place place_of(const ReferenceSymbolCall& call) { return {call.section_index, call.section_offset}; }
    std::vector<ReferenceSymbolCall>::iterator find_reference_call(Place place) {
        return std::ranges::lower_bound(output.reference_symbol_calls, place, {}, place_of);
    }

    Meeting& find_meeting(CodeLabel wanted) {
        // Places in the function are found by instruction, so the address must lie inside it;
        // other labels are found by kind and number together.
        u32& place = wanted.kind == CodeLabel::place ? meeting_places[(wanted.number - function_address) / 4]
                                                     : other_meeting_places[u64(wanted.kind) << 32 | wanted.number];
        if (place == 0) {
            // This may move the vector's elements, so a reference from an earlier call must not be
            // used afterwards.
            meetings.push_back({.label = a.newLabel()});
            place = u32(meetings.size());
        }
        return meetings[place - 1];
    }

    /// Prepares a jump. The processor's flags stay as they are.
    Label way_to(CodeLabel target) {
        Meeting& meeting = find_meeting(target);
        // Both branches below need this: fit may reload from memory, and so may the code at the
        // target for whatever it doesn't find at hand.
        cache.store();
        // A label already placed has code that relies on its record, so the jump adapts to it; for
        // one still to come the record adapts to the jump.
        if (meeting.is_placed) cache.fit(meeting.expected);
        else meeting.arrive(cache.known());
        return meeting.label;
    }

    /// Who jumps back brings what the loop uses, and nothing else.
    void keep_for_loops(Meeting& meeting, u32 address) {
        // Needs the order that look_over made. A copy that the loop doesn't use would have to be
        // restored by each jump back, so it is dropped at the loop's start.
        const auto loop = std::ranges::lower_bound(loops, address, {}, &Loop::address);
        if (loop != loops.end() && loop->address == address)
            meeting.expected.keep_only(loop->integer_registers, loop->float_registers);
    }

    /// Finds the places that are jumped back to, and the registers in use between.
    void look_over(const CodeFunction& function) {
        loops.clear();
        reads_own_registers = false;
        for (u32 i = 0; i < function.words.size(); ++i) {
            const Instruction instruction = decode(__builtin_bswap32(function.words[i]), function.vram + 4 * i);
            const Id id = instruction.id;
            reads_own_registers |= id == Id::mfhi || id == Id::mflo || (id >= Id::bc1f && id <= Id::bc1tl);
            if (!instruction.is_branch() && id != Id::j) continue;
            const u32 target = instruction.target();
            if (target > instruction.address || target < function.vram) continue;
            Loop loop{target, 0, 0};
            const u32 start = (target - function.vram) / 4;
            // For a function at 0x80001000, a branch in word 9 to 0x80001010 has start 4, so words
            // 4 to 9 are looked at. A longer loop keeps empty masks, and no copies are carried
            // around it.
            if (i - start < Loop::longest)
                for (u32 inside = start; inside <= i; ++inside) loop.add(__builtin_bswap32(function.words[inside]));
            loops.push_back(loop);
        }
        std::ranges::stable_sort(loops, {}, &Loop::address);
        size_t count = 0;
        for (const Loop& loop : loops) // some end at several places
            if (count && loops[count - 1].address == loop.address) loops[count - 1].add(loop);
            else loops[count++] = loop;
        loops.resize(count);
    }

    /// Where the relocation's target lies in guest memory.
    u32 relocated_address(const InstructionOperands& operands) {
        const u16 section = operands.reloc_section_index;
        if (operands.reloc_tag_as_reference && section < context.reference_sections.size())
            return inputs.reference_section_addresses[section] + operands.reloc_target_section_offset;
        if (!operands.reloc_tag_as_reference && section < context.sections.size())
            return context.sections[section].load_address + operands.reloc_target_section_offset;
        refuse("a relocation to an unknown section");
        return 0;
    }

    /// The value that the instruction brings, or nothing when a relocation doesn't fit it.
    std::optional<s32> immediate(OperandKind kind, const InstructionOperands& operands) {
        if (operands.reloc_type == 0) return kind == OperandKind::ImmS16 ? s16(operands.imm16) : operands.imm16;
        // Goes with the rounding of the upper half in process_unary_op: for 0x80128000 this gives
        // -0x8000.
        if (RelocType(operands.reloc_type) == RelocType::low_half && kind == OperandKind::ImmS16)
            return s16(relocated_address(operands));
        refuse("an unknown relocation");
        return std::nullopt;
    }

    // --- calls -------------------------------------------------------------------------------------------------------

    static bool uses_64_bits(u32 word) {
        // The address 0 does, as only the kind of instruction is wanted. The ranges below rely on
        // the order in which the ids are declared.
        const Id id = decode(__builtin_bswap32(word), 0).id;
        return (id >= Id::dadd && id <= Id::dsubu) || (id >= Id::dsll && id <= Id::dsrav) || id == Id::daddi ||
               id == Id::daddiu || id == Id::ddiv || id == Id::ddivu || id == Id::dmult || id == Id::dmultu ||
               (id >= Id::lwu && id <= Id::ld) || id == Id::sdl || id == Id::sdr || id == Id::sd || id == Id::dmfc1 ||
               id == Id::dmtc1;
    }

    void leave() {
        // The caller finds the results in the context, so nothing may stay behind in host
        // registers.
        cache.release();
        a.add(rsp, RegisterCache::frame_size);
        a.ret();
        is_reachable = false;
    }
    /// Of a call to somebody else: guest memory and the context.
    void pass_arguments() {
        cache.release();
        // rbx lies 0x80000000 bytes above the start of guest memory, because guest addresses are
        // sign-extended and 0x80000000 counts as a negative number. Taking that off again gives
        // the start.
        a.lea(rdi, ptr(rbx, s32(0x80000000)));
        a.mov(rsi, r12);
    }

    /// Calls the function at the guest address in eax.
    void emit_call_dispatcher() {
        const Label elsewhere = a.newLabel();
        a.bind(call_dispatcher);
        // A function from the table is entered directly, with rbx and r12 as they are, and returns
        // to the dispatcher's caller.
        if (auto& table = code->functions; !table.addresses.empty())
            jump_by_table(table.first_address, table.addresses.size(), table.addresses, elsewhere);
        a.bind(elsewhere);
        // The dispatcher is reached by a call, or by a jump with the frame taken down. In both
        // cases rsp points to a return address, and 24 bytes align the stack for the host.
        a.sub(rsp, RegisterCache::frame_size);
        a.mov(edi, eax);
        call_host(inputs.get_function);
        a.add(rsp, RegisterCache::frame_size);
        pass_arguments();
        // rax still has what get_function returned, since pass_arguments doesn't touch it. The
        // function jumped to returns to whoever called the dispatcher.
        a.jmp(rax);
    }

    /// Goes where the table says for the guest address in eax, which it keeps. Otherwise goes on, or to `elsewhere`.
    void jump_by_table(u32 first_address, size_t size, std::vector<u64>& addresses, Label elsewhere) {
        addresses.reserve(size); // they are known later, but where they will lie is known now
        a.mov(ecx, eax);
        a.sub(ecx, first_address);
        a.cmp(ecx, 4 * u32(size));
        a.jae(elsewhere);
        a.test(cl, 3);
        a.jnz(elsewhere);
        a.mov(rdx, u64(addresses.data()));
        // An offset of 12 means the fourth word of code; doubled it is 24, where the fourth entry
        // lies.
        a.mov(rcx, qword_ptr(rdx, rcx, 1)); // 8 bytes for each word of code
        a.test(rcx, rcx);
        a.jz(elsewhere);
        a.jmp(rcx);
    }

    /// For calls from outside, as the host's compilers make them.
    std::vector<Label> emit_entries() {
        const Label enter = a.newLabel();
        std::vector<Label> entries;
        for (const Label& function : functions) {
            entries.push_back(a.newLabel());
            a.bind(entries.back());
            // Each entry only notes its function in rax; what follows is the same for all and is
            // emitted once.
            a.lea(rax, ptr(function));
            a.jmp(enter);
        }
        a.bind(enter);
        // The host expects these five to survive a call. With the return address they take 48
        // bytes, so the stack is aligned at the call below. The unwind record relies on this
        // order.
        for (const Gpq& saved : {rbx, r12, r13, r14, r15}) a.push(saved);
        // Writing ebx clears the upper half, so rbx becomes 0x80000000 plus the start of guest
        // memory. The sign-extended address 0xFFFFFFFF80000000 then lands on its first byte.
        a.mov(ebx, 0x80000000);
        a.add(rbx, rdi);
        a.mov(r12, rsi);
        a.call(rax);
        for (const Gpq& saved : {r15, r14, r13, r12, rbx}) a.pop(saved);
        a.ret();
        return entries;
    }

    void call_through(TranslatedFunction** place) {
        pass_arguments();
        // The address of the slot is built in, not its content, so the function can be exchanged
        // without touching the code.
        a.mov(rax, u64(place));
        a.call(qword_ptr(rax));
    }
    template <class Function> void call_host(Function* function) {
        // Overwrites rax, so no argument may wait there. The cache must have been released, since
        // the host's function may change its registers.
        a.mov(rax, reinterpret_cast<u64>(function));
        a.call(rax);
    }
    template <class Function> void call_for_result(Function* function, int reg) {
        if (reg == 0) return;
        cache.release();
        a.mov(rdi, r12); // for those that ask for the context
        call_host(function);
        const Gpq result = cache.take();
        a.movsxd(result, eax);
        cache.put(reg, result);
    }

    // --- integers ----------------------------------------------------------------------------------------------------

    // Code that never uses upper halves needn't have them right.
    Gpq get(int reg) { return is_wide ? cache.get(reg) : cache.get_word(reg).r64(); }
    // In wide code a word is sign-extended at once; otherwise each result goes in as a word and is
    // extended when somebody needs it.
    void put(int reg, Gpq result, bool is_word) {
        if (is_word || !is_wide) cache.put_word(reg, result);
        else cache.put(reg, result);
    }
    Gp sized(const Gpq& reg) const { return is_wide ? Gp(reg) : Gp(reg.r32()); }
    static const Imm& sized(const Imm& value) { return value; }

    static CondCode condition_of(BinaryOpType type, bool is_signed) {
        switch (type) {
        case BinaryOpType::Equal: return CondCode::kEqual;
        case BinaryOpType::NotEqual: return CondCode::kNotEqual;
        case BinaryOpType::Less: return is_signed ? CondCode::kSignedLT : CondCode::kUnsignedLT;
        case BinaryOpType::LessEq: return is_signed ? CondCode::kSignedLE : CondCode::kUnsignedLE;
        case BinaryOpType::Greater: return is_signed ? CondCode::kSignedGT : CondCode::kUnsignedGT;
        default: return is_signed ? CondCode::kSignedGE : CondCode::kUnsignedGE;
        }
    }

    /// Sets the processor's flags; the condition says when the branch is taken.
    CondCode compare(const BinaryOperation& comparison, const InstructionOperands& operands) {
        const auto [left, right] = comparison.operands;
        if (left == OperandKind::Cop1cs) {
            // The condition is 0 or 1, so with this test NotEqual means that it is set and Equal
            // that it is clear.
            const Gpd condition = cache.get_word(RegisterCache::float_condition);
            a.test(condition, condition);
        } else {
            const Gp first = sized(get(operands.rs));
            // A test of a value with itself gives the same answers as a comparison with 0,
            // unsigned ones included, because it clears carry and overflow.
            if (right == OperandKind::Zero || operands.rt == 0) a.test(first, first);
            else a.cmp(first, sized(get(operands.rt)));
        }
        return condition_of(comparison.type, comparison.unary_ops[0] == UnaryOpType::ToS64);
    }

    void copy(int to, int from) {
        // A host register stands for one guest register at a time, so the value gets a second one.
        const Gpq value = get(from), result = cache.take();
        a.mov(result, value);
        put(to, result, false);
    }

    /// `right` is a register or a number.
    template <class Right> void calculate(BinaryOpType type, int output, Gpq left, const Right& right, bool is_signed) {
        using enum BinaryOpType;
        const Gpq result = cache.take();
        const Gp sized_result = sized(result);
        switch (type) {
        case Add32:
        case Add64:
            // lea adds into a third register and so spares both operands. For Add32 only the lower
            // half of the sum counts: 0x7FFFFFFF + 1 becomes 0xFFFFFFFF80000000 once it is
            // extended.
            if constexpr (std::is_same_v<Right, Gpq>) a.lea(sized_result, ptr(left, right));
            else a.lea(sized_result, ptr(left, s32(right.value())));
            return put(output, result, type == Add32);
        case Equal:
        case NotEqual:
        case Less:
        case LessEq:
        case Greater:
        case GreaterEq:
            // Clearing comes before the comparison because xor changes the flags, and it is needed
            // because set writes only the lowest byte.
            a.xor_(result.r32(), result.r32());
            a.cmp(sized(left), sized(right));
            a.set(condition_of(type, is_signed), result.r8());
            return cache.put(output, result);
        default: break;
        }
        // The cache still counts on the operands, so the work is done on a copy. Nor is made as an
        // or whose bits are then turned around.
        a.mov(sized_result, sized(left));
        if (type == Sub32 || type == Sub64) a.sub(sized_result, sized(right));
        else if (type == And) a.and_(sized_result, sized(right));
        else if (type == Xor) a.xor_(sized_result, sized(right));
        else a.or_(sized_result, sized(right));
        if (type == Nor) a.not_(sized_result);
        put(output, result, type == Sub32);
    }

    void shift(BinaryOpType type, OperandKind amount, const InstructionOperands& operands) {
        using enum BinaryOpType;
        const Gpq value = get(operands.rt);
        const bool is_word = type == Sll32 || type == Srl32 || type == Sra32;
        const auto shift_by = [&](const auto& by) {
            const Gpq result = cache.take();
            a.mov(result, value);
            switch (type) {
            case Sll32: a.shl(result.r32(), by); break;
            case Srl32: a.shr(result.r32(), by); break;
            case Sll64: a.shl(result, by); break;
            case Srl64: a.shr(result, by); break;
            default: a.sar(sized(result), by); break; // of a word as well: its upper half moves in
            }
            put(operands.rd, result, is_word);
        };
        if (amount == OperandKind::Rs) {
            a.mov(ecx, cache.get_word(operands.rs));
            // This shift of a word runs over 64 bits in wide code, where the processor would count
            // up to 63; the mask makes 33 a shift by 1. For the other shifts the processor itself
            // cuts the amount to their width.
            if (type == Sra32) a.and_(ecx, 31);
            shift_by(cl);
        } else {
            // Sa32 stands for the upper amounts: an sa of 4 then means a shift by 36.
            shift_by(Imm(operands.sa + (amount == OperandKind::Sa32 ? 32 : 0)));
        }
    }

    /// rax by the divisor; leaves the quotient there, and the rest in rdx. Whatever a program divides by, the host goes
    /// on.
    template <class Register> void divide(Register divisor, Register quotient, Register rest, bool is_signed) {
        const Label by_zero = a.newLabel(), by_minus_one = a.newLabel(), end = a.newLabel();
        // The host raises an exception on division by zero and when the smallest number is divided
        // by -1, so both cases go their own way.
        a.test(divisor, divisor);
        a.jz(by_zero);
        if (is_signed) {
            a.cmp(divisor, -1);
            a.je(by_minus_one);
            // The host divides a number twice as wide as the divisor, so the sign has to fill edx
            // or rdx first.
            if constexpr (std::is_same_v<Register, Gpd>) a.cdq();
            else a.cqo();
            a.idiv(divisor);
        } else {
            a.xor_(edx, edx);
            a.div(divisor);
        }
        a.jmp(end);
        if (is_signed) {
            a.bind(by_minus_one); // the smallest number stays as it is
            a.neg(quotient);
            a.xor_(edx, edx);
            a.jmp(end);
        }
        a.bind(by_zero); // leaves the dividend, and -1, or 1 when that is negative
        a.mov(rest, quotient);
        if (is_signed) {
            // Leaves the sign bit alone in the register, and the next line makes 2 * sign - 1 of
            // it: 0 gives -1, and 1 gives 1.
            a.shr(quotient, quotient.size() * 8 - 1);
            a.lea(quotient, ptr(rax, rax, 0, -1));
        } else {
            a.mov(quotient, -1);
        }
        a.bind(end);
    }

    // --- memory ------------------------------------------------------------------------------------------------------

    /// Words lie in the host's byte order, so bytes and halfwords have changed places. Only the lower half of an
    /// address counts: nothing gets further than 32 KiB out of the guest's address space, which is kept free on either
    /// side.
    Mem memory(int base, s32 offset, u32 size) {
        const Gpq address = cache.get_address(base);
        if (size >= 4) return ptr(rbx, address, 0, offset, size);
        // With a base ending in 0 and an offset of 1, a byte is taken from 1 ^ 3 = 2: the second
        // byte of a word for the console is the third one for the host.
        a.lea(rax, ptr(address, offset));
        a.xor_(rax, size == 1 ? 3 : 2);
        return ptr(rbx, rax, 0, 0, size);
    }

    void load(BinaryOpType type, OperandKind output, const InstructionOperands& operands) {
        using enum BinaryOpType;
        const auto offset = immediate(OperandKind::ImmS16, operands);
        if (!offset) return;
        const auto from = [&](u32 size) { return memory(operands.rs, *offset, size); };
        if (output == OperandKind::FtU32L) {
            a.mov(edx, from(4));
            return put_lower_word(operands.ft, edx);
        }
        if (output == OperandKind::FtU64) {
            a.mov(rdx, from(8));
            // The host reads the word at the lower address into the lower half, but for the
            // console it is the upper one.
            a.rol(rdx, 32);
            return put_bits(operands.ft, rdx);
        }
        const auto load_with = [&](u32 size, auto&& move) {
            // Base and output may be the same guest register: the address is read from its old
            // copy, and the new value gets another host register.
            const Mem place = from(size);
            const Gpq result = cache.take();
            move(result, place);
            cache.put(operands.rt, result);
        };
        switch (type) {
        case LoadDouble:
            return load_with(8, [&](Gpq result, const Mem& place) {
                a.mov(result, place);
                a.rol(result, 32);
            });
        case LoadWord: return load_with(4, [&](Gpq result, const Mem& place) { a.movsxd(result, place); });
        case LoadWordUnsigned: return load_with(4, [&](Gpq result, const Mem& place) { a.mov(result.r32(), place); });
        case LoadHalf: return load_with(2, [&](Gpq result, const Mem& place) { a.movsx(result, place); });
        case LoadHalfUnsigned: return load_with(2, [&](Gpq result, const Mem& place) { a.movzx(result.r32(), place); });
        case LoadByte: return load_with(1, [&](Gpq result, const Mem& place) { a.movsx(result, place); });
        case LoadByteUnsigned: return load_with(1, [&](Gpq result, const Mem& place) { a.movzx(result.r32(), place); });
        case LoadWordLeft: return access_partially({.loads = true, .left = true, .size = 4}, *offset, operands);
        case LoadWordRight: return access_partially({.loads = true, .left = false, .size = 4}, *offset, operands);
        case LoadDoubleLeft: return access_partially({.loads = true, .left = true, .size = 8}, *offset, operands);
        default: return access_partially({.loads = true, .left = false, .size = 8}, *offset, operands);
        }
    }

    struct PartialAccess {
        bool loads, left;
        int size;
    };
    /// lwl, swr and their kin merge the aligned word with the register, one of them shifted.
    void access_partially(PartialAccess form, s32 offset, const InstructionOperands& operands) {
        const Gpq address = cache.get_address(operands.rs), value = get(operands.rt);
        const Gpq reg_q = cache.take(), mask_q = cache.take();
        const bool is_double = form.size == 8;
        const Gp word = is_double ? Gp(rdx) : Gp(edx), reg = is_double ? Gp(reg_q) : Gp(reg_q.r32()),
                 mask = is_double ? Gp(mask_q) : Gp(mask_q.r32());
        a.lea(rax, ptr(address, offset));
        a.mov(ecx, eax);
        a.and_(ecx, form.size - 1);
        if (!form.left) a.xor_(ecx, form.size - 1);
        a.shl(ecx, 3);
        a.and_(rax, -form.size);
        a.mov(word, ptr(rbx, rax));
        if (is_double) a.rol(word, 32); // the upper half comes first
        a.mov(reg_q, value);
        // The mask takes the same shift as the data, and so marks the bits that the data fills.
        a.mov(mask, -1);
        const Gp& shifted = form.loads ? word : reg;
        const Gp& kept = form.loads ? reg : word;
        // swl at an address ending in 1 shifts the register right by 8 and makes the mask
        // 0x00FFFFFF, so memory keeps its first byte and takes the register's upper three.
        for (const Gp& each : {shifted, mask}) // loads shift as their name says, stores the other way
            if (form.left == form.loads) a.shl(each, cl);
            else a.shr(each, cl);
        a.not_(mask);
        a.and_(kept, mask);
        a.or_(kept, shifted);
        if (form.loads) {
            put(operands.rt, reg_q, !is_double);
        } else {
            if (is_double) a.rol(word, 32);
            a.mov(ptr(rbx, rax), word);
        }
    }

    // --- floats ------------------------------------------------------------------------------------------------------

    /// The lower word of a float register in memory. Where odd ones lie depends on the processor's mode.
    Mem lower_word(int reg) {
        // For odd registers the context holds a pointer, from which register 1 is 0 bytes away and
        // register 3 is (3 - 1) * 2 * 4 = 16. It is loaded into rcx, which has to stay untouched
        // until the operand is used.
        if (reg % 2 == 0) return RegisterCache::float_place(reg, 4);
        a.mov(rcx, qword_ptr(r12, s32(offsetof(trelix_context, f_odd))));
        return dword_ptr(rcx, (reg - 1) * 2 * 4);
    }
    void put_lower_word(int reg, Gpd value) {
        if (reg % 2 == 0) {
            const Xmm result = cache.take_float();
            a.movd(result, value);
            return cache.put_float(reg, result, false);
        }
        // This goes straight to memory, past the cache, so old copies must be dropped: for
        // register 5 those of 5 and of 4.
        a.mov(lower_word(reg), value);
        cache.forget_float(reg);
        cache.forget_float(reg - 1); // perhaps its upper half
    }
    void put_bits(int reg, Gpq value) {
        const Xmm result = cache.take_float();
        a.movq(result, value);
        cache.put_float(reg, result, true);
    }

    void float_operation(BinaryOpType type, const InstructionOperands& operands) {
        using enum BinaryOpType;
        const bool is_double = type == AddDouble || type == SubDouble || type == MulDouble || type == DivDouble;
        const Xmm left = cache.get_float(operands.fs, is_double), right = cache.get_float(operands.ft, is_double),
                  result = cache.take_float();
        // The operation overwrites its first operand, and left is a copy that the cache still
        // counts on.
        a.movaps(result, left);
        switch (type) {
        case AddFloat: a.addss(result, right); break;
        case SubFloat: a.subss(result, right); break;
        case MulFloat: a.mulss(result, right); break;
        case DivFloat: a.divss(result, right); break;
        case AddDouble: a.addsd(result, right); break;
        case SubDouble: a.subsd(result, right); break;
        case MulDouble: a.mulsd(result, right); break;
        case DivDouble: a.divsd(result, right); break;
        default: return refuse("an unknown operation with floats");
        }
        cache.put_float(operands.fd, result, is_double);
    }

    /// What isn't a number is neither equal nor less.
    void compare_floats(BinaryOpType type, const InstructionOperands& operands) {
        using enum BinaryOpType;
        const Gpq result = cache.take();
        // Cleared ahead of the comparison, since xor changes the flags. For False this is the
        // whole result.
        a.xor_(result.r32(), result.r32());
        if (type != False) {
            const bool is_double = type == EqualDouble || type == LessDouble || type == LessEqDouble;
            const Xmm left = cache.get_float(operands.fs, is_double), right = cache.get_float(operands.ft, is_double);
            // With the operands exchanged, less means that right is above left. The host reports a
            // pair with a NaN as below and equal at once, so above and above-or-equal are both
            // false for it.
            if (is_double) a.ucomisd(right, left);
            else a.ucomiss(right, left);
            if (type == EqualFloat || type == EqualDouble) {
                // Such a pair looks equal too, so the parity flag, which it sets, has to be clear
                // as well.
                a.setnp(cl);
                a.sete(result.r8());
                a.and_(result.r8(), cl);
            } else if (type == LessFloat || type == LessDouble) {
                a.seta(result.r8());
            } else {
                a.setae(result.r8());
            }
        }
        cache.put(RegisterCache::float_condition, result);
    }

    /// From one float register to another.
    void convert_float(const UnaryOperation& operation, const InstructionOperands& operands) {
        using enum UnaryOpType;
        const int from = operands.fs, to = operands.fd;
        const bool from_double = operation.input == OperandKind::FsDouble,
                   to_double = operation.output == OperandKind::FdDouble;
        // Called only where it is needed, so that conversions that read memory don't load a copy
        // they have no use for.
        const auto value = [&] { return cache.get_float(from, from_double); };

        const auto make = [&](auto&& operate) {
            const Xmm result = cache.take_float();
            a.xorps(result, result); // or some instructions would wait for its old value
            operate(result);
            cache.put_float(to, result, to_double);
        };
        const auto change_sign = [&](auto&& change) {
            const Xmm old = value();
            make([&](Xmm result) {
                // Works on the bits alone: flipping bit 31 turns 0x3F800000, which is 1.0, into
                // 0xBF800000, which is -1.0.
                const Gp bits = from_double ? Gp(rax) : Gp(eax);
                if (from_double) a.movq(rax, old);
                else a.movd(eax, old);
                change(bits, from_double ? 63 : 31);
                if (from_double) a.movq(result, rax);
                else a.movd(result, eax);
            });
        };
        const auto call = [&](auto* function) {
            // xmm0 carries the argument and isn't the cache's. The host's function may change the
            // other xmm registers, so the copies are forgotten before the call.
            a.movaps(xmm0, value());
            cache.release();
            call_host(function);
            put_lower_word(to, eax);
        };
        switch (operation.type) {
        case None: { // a copy
            const Xmm old = value();
            return make([&](Xmm result) { a.movaps(result, old); });
        }
        case NegateFloat:
        case NegateDouble: return change_sign([&](const Gp& bits, int sign) { a.btc(bits, sign); });
        case AbsFloat:
        case AbsDouble: return change_sign([&](const Gp& bits, int sign) { a.btr(bits, sign); });
        case SqrtFloat: a.movaps(xmm0, value()); return make([&](Xmm result) { a.sqrtss(result, xmm0); });
        case SqrtDouble: a.movaps(xmm0, value()); return make([&](Xmm result) { a.sqrtsd(result, xmm0); });

        // The integer is read from memory, which is up to date because float registers are written
        // there at once.
        case ConvertSFromW: return make([&](Xmm result) { a.cvtsi2ss(result, lower_word(from)); });
        case ConvertDFromW: return make([&](Xmm result) { a.cvtsi2sd(result, lower_word(from)); });
        case ConvertSFromL: return make([&](Xmm result) { a.cvtsi2ss(result, RegisterCache::float_place(from, 8)); });
        case ConvertDFromL: return make([&](Xmm result) { a.cvtsi2sd(result, RegisterCache::float_place(from, 8)); });
        case ConvertSFromD: a.movaps(xmm0, value()); return make([&](Xmm result) { a.cvtsd2ss(result, xmm0); });
        case ConvertDFromS: a.movaps(xmm0, value()); return make([&](Xmm result) { a.cvtss2sd(result, xmm0); });

        // These round by the host's current mode, the one that set_rounding_mode chooses; the
        // truncating ones below cut towards zero whatever the mode.
        case ConvertWFromS: a.cvtss2si(eax, value()); return put_lower_word(to, eax);
        case ConvertWFromD: a.cvtsd2si(eax, value()); return put_lower_word(to, eax);
        case ConvertLFromS: a.cvtss2si(rax, value()); return put_bits(to, rax);
        case ConvertLFromD: a.cvtsd2si(rax, value()); return put_bits(to, rax);
        case TruncateWFromS: a.cvttss2si(eax, value()); return put_lower_word(to, eax);
        case TruncateWFromD: a.cvttsd2si(eax, value()); return put_lower_word(to, eax);

        // Halves go away from zero here, 2.5 to 3 and -2.5 to -3.
        case RoundWFromS: return call(round_away<float>);
        case RoundWFromD: return call(round_away<double>);
        case CeilWFromS: return call(round_up<float>);
        case CeilWFromD: return call(round_up<double>);
        case FloorWFromS: return call(round_down<float>);
        case FloorWFromD: return call(round_down<double>);
        default: refuse("an unknown conversion of floats");
        }
    }

    const TranslationContext& context;
    // A copy, since the constructor may fill in a syscall handler.
    LiveGeneratorInputs inputs;
    LiveGeneratorOutput output;
    std::shared_ptr<Code> code = std::make_shared<Code>();
    bool is_refused = false;

    CodeHolder holder;
    Assembler a;
    // Stands before the cache, which holds a reference to it and so sees the value that the
    // constructor finds out later.
    bool is_wide = false; // uses registers' upper halves
    RegisterCache cache{a, is_wide};
    std::vector<Label> functions;
    Label call_dispatcher;
    std::vector<Place> named_places; // those that data refers to, in order

    // Of the function that is being made
    u32 function_address = 0;
    std::vector<Meeting> meetings;
    std::vector<u32> meeting_places; // by instruction: the meeting's number from 1 on
    std::unordered_map<u64, u32> other_meeting_places;
    std::vector<Loop> loops;
    bool reads_own_registers = false; // hi, lo or the float condition
    // False after a jump or return, until a label or the end of a branch block.
    bool is_reachable = true;         // from the instruction before
    JumpTargets* jump_targets = nullptr;
    Label branch_end;
    RegisterCache::Copies known_before_branch;
};

} // namespace

std::optional<LiveGeneratorOutput> translate_live(const TranslationContext& context, const LiveGeneratorInputs& inputs,
                                                  std::string* failed_function) {
    LiveGenerator generator(context, inputs);
    // The first function that fails ends the work, and its name or, without one, its address is
    // reported.
    for (u32 i = 0; i < context.functions.size(); ++i)
        if (!translate_function(generator, context, i, true)) {
            const CodeFunction& function = context.functions[i];
            if (failed_function)
                *failed_function = function.name.empty() ? fmt::format("0x{:08X}", function.vram) : function.name;
            return std::nullopt;
        }
    // A refusal in one of the functions comes to light here; the result is then empty, and
    // failed_function is left as it was.
    return generator.finish();
}

} // namespace N64Trelix

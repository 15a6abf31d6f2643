/*
 * Emits jumps, labels and branches, and keeps track of which guest registers have copies in host
 * registers wherever several ways meet. find_meeting gives a place its record, way_to prepares a
 * jump to it, and emit_label settles what later jumps must bring. look_over has to run before a
 * function's labels are placed, since it finds the places that are jumped back to. Jumps by
 * register try a table of native addresses first and then go on to the call dispatcher.
 */
#include "N64Trelix/live/generator.hpp"

#include <algorithm>

namespace N64Trelix {

using namespace asmjit;
using namespace asmjit::x86;

void LiveGenerator::emit_goto(CodeLabel target) {
    a.jmp(way_to(target));
    is_reachable = false;
}

void LiveGenerator::emit_label(CodeLabel placed) {
    Meeting& meeting = find_meeting(placed);
    // Code that runs into the label counts as one more way to it, so it stores its registers and
    // narrows what is expected. After a jump nothing runs in, and the copies known then are left
    // out.
    if (is_reachable) {
        cache.store();
        meeting.arrive(cache.known());
    }
    // This must come before the copies become known: jumps back have to fulfil exactly what the
    // code behind the label relies on.
    if (placed.kind == CodeLabel::place) keep_for_loops(meeting, placed.number);
    meeting.is_placed = true;
    cache.set_known(meeting.expected);
    a.bind(meeting.label);
    is_reachable = true;
}

void LiveGenerator::emit_branch(const BinaryOperation& comparison, const InstructionOperands& operands,
                                CodeLabel target) {
    // The comparison comes first, although way_to emits moves between it and the jump; they leave
    // the flags alone.
    const CondCode condition = compare(comparison, operands);
    a.j(condition, way_to(target));
}

void LiveGenerator::emit_branch_condition(const BinaryOperation& comparison, const InstructionOperands& operands) {
    const CondCode condition = compare(comparison, operands);
    branch_end = a.newLabel();
    cache.store();
    a.j(negateCond(condition), branch_end);
    known_before_branch = cache.known();
}

void LiveGenerator::emit_branch_close() { // the block before it ends with a jump
    a.bind(branch_end);
    cache.set_known(known_before_branch);
    is_reachable = true;
}

// --- jumps by register -----------------------------------------------------------------------------------------------

std::vector<u32> LiveGenerator::find_jump_targets(const TranslationContext&, u32 function_index) {
    const CodeFunction& function = context.functions[function_index];
    const CodeSection& section = context.sections[function.section_index];
    const std::vector<u32> targets = context.jump_targets(function, named_places);
    if (targets.empty()) return targets;

    // The targets must be in ascending order. The table covers each word from the first to the
    // last: 0x80001000 and 0x8000100C give 0xC / 4 + 1 = 4 entries, two of them without a target.
    const size_t count = (targets.back() - targets.front()) / 4 + 1;
    code->jump_targets.push_back({targets.front() - section.vram + section.load_address, std::vector<u64>(count)});
    auto& labels = jump_target_labels.emplace_back(count);
    for (const u32 target : targets) {
        Meeting& meeting = find_meeting({CodeLabel::place, target});
        meeting.arrive({}); // with nothing at hand
        labels[(target - targets.front()) / 4] = meeting.label;
    }
    has_jump_targets = true;
    return targets;
}

void LiveGenerator::emit_jump_by_register(int reg) {
    a.mov(eax, cache.get_word(reg));
    cache.release();
    // The table is tried while the frame still stands, as its targets lie inside this function.
    if (has_jump_targets) jump_by_table(code->jump_targets.back());
    a.add(rsp, RegisterCache::frame_size);
    a.jmp(call_dispatcher); // whose function returns to our caller
    is_reachable = false;
}

void LiveGenerator::jump_by_table(const AddressTable& table) {
    const Label elsewhere = a.newLabel();
    a.mov(ecx, eax);
    // Addresses below the first one wrap around to large numbers, so one unsigned comparison
    // covers both ends.
    a.sub(ecx, table.first_address);
    a.cmp(ecx, 4 * u32(table.addresses.size()));
    a.jae(elsewhere);
    a.test(cl, 3);
    a.jnz(elsewhere);
    a.mov(rdx, u64(table.addresses.data()));
    a.mov(rcx, qword_ptr(rdx, rcx, 1)); // 8 bytes for each word of code
    a.test(rcx, rcx);
    a.jz(elsewhere);
    a.jmp(rcx);
    a.bind(elsewhere);
}

// --- places where ways meet ------------------------------------------------------------------------------------------

void Meeting::arrive(const RegisterCache::Copies& known) {
    if (is_known) expected.merge(known);
    else expected = known;
    is_known = true;
}

Meeting& LiveGenerator::find_meeting(CodeLabel wanted) {
    // 0 means that the place has no record yet, hence the numbers from 1 on.
    u32& place = wanted.kind == CodeLabel::place ? meeting_places[(wanted.number - function_address) / 4]
                                                 : other_meeting_places[u64(wanted.kind) << 32 | wanted.number];
    if (place == 0) {
        meetings.push_back({.label = a.newLabel()});
        place = u32(meetings.size());
    }
    return meetings[place - 1];
}

Label LiveGenerator::way_to(CodeLabel target) {
    Meeting& meeting = find_meeting(target);
    cache.store();
    if (meeting.is_placed) cache.fit(meeting.expected);
    else meeting.arrive(cache.known());
    return meeting.label;
}

// --- loops -----------------------------------------------------------------------------------------------------------

static constexpr u32 longest_loop = 256; // in longer ones it hardly matters what is at hand

void Loop::add_registers_of(u32 instruction) { // fields that are something else do no harm
    // The word 0x00851021 has operation 0 and the fields 4, 5 and 2, which sets those three bits
    // and gives 0x34.
    const auto field = [&](u32 first_bit) { return 1u << (instruction >> first_bit & 31); };
    const u32 operation = instruction >> 26, operands = field(21) | field(16);
    if (operation == 17) float_registers |= operands | field(11) | field(6);
    else integer_registers |= operation ? operands : operands | field(11);
    if (operation > 48) float_registers |= operands;
}

void Loop::add_registers_of(const Loop& other) {
    integer_registers |= other.integer_registers;
    float_registers |= other.float_registers;
}

void LiveGenerator::keep_for_loops(Meeting& meeting, u32 address) {
    const auto loop = std::ranges::lower_bound(loops, address, {}, &Loop::address);
    if (loop != loops.end() && loop->address == address)
        meeting.expected.keep_only(loop->integer_registers, loop->float_registers);
}

void LiveGenerator::look_over(const CodeFunction& function) {
    loops.clear();
    reads_own_registers = false;
    for (u32 i = 0; i < function.words.size(); ++i) {
        const Instruction instruction = decode(__builtin_bswap32(function.words[i]), function.vram + 4 * i);
        const Id id = instruction.id;
        reads_own_registers |= id == Id::mfhi || id == Id::mflo || (id >= Id::bc1f && id <= Id::bc1tl);
        if (!instruction.is_branch() && id != Id::j) continue;
        const u32 target = instruction.target();
        // Only jumps backwards, or to themselves, that stay in the function make a loop.
        if (target > instruction.address || target < function.vram) continue;
        Loop loop{target};
        const u32 start = (target - function.vram) / 4;
        if (i - start < longest_loop)
            for (u32 inside = start; inside <= i; ++inside)
                loop.add_registers_of(__builtin_bswap32(function.words[inside]));
        loops.push_back(loop);
    }
    std::ranges::stable_sort(loops, {}, &Loop::address);
    size_t count = 0;
    // Sorting has put equal addresses side by side, so each is merged into the last one kept.
    // Writing never overtakes reading, as count can't exceed the number of loops already seen.
    for (const Loop& loop : loops) // some end at several places
        if (count && loops[count - 1].address == loop.address) loops[count - 1].add_registers_of(loop);
        else loops[count++] = loop;
    loops.resize(count);
}

} // namespace N64Trelix

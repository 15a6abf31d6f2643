#include "N64Trelix/live/generator.hpp"

#include <algorithm>
#include <fmt/format.h>

namespace N64Trelix {

using namespace asmjit;
using namespace asmjit::x86;

CodeMemory::~CodeMemory() {
    unwind_record.reset();
    if (start) runtime.release(start);
}

static bool uses_64_bits(u32 word) {
    const Id id = decode(__builtin_bswap32(word), 0).id;
    return (id >= Id::dadd && id <= Id::dsubu) || (id >= Id::dsll && id <= Id::dsrav) || id == Id::daddi ||
           id == Id::daddiu || id == Id::ddiv || id == Id::ddivu || id == Id::dmult || id == Id::dmultu ||
           (id >= Id::lwu && id <= Id::ld) || id == Id::sdl || id == Id::sdr || id == Id::sd || id == Id::dmfc1 ||
           id == Id::dmtc1;
}

LiveGenerator::LiveGenerator(const TranslationContext& c, const LiveGeneratorInputs& i) : context(c), inputs(i) {
    holder.init(code->runtime.environment());
    holder.attach(&a);
    holder.reserveBuffer(&holder.textSection()->buffer(), 16 * context.rom.size());
    call_dispatcher = a.newLabel();
    for (size_t function = 0; function < context.functions.size(); ++function) functions.push_back(a.newLabel());
    output.import_calls.assign(context.import_symbols.size(), report_unbound_call);
    output.event_calls.assign(context.event_symbols.size(), report_unbound_call);
    find_places();
    make_function_table();
    is_wide = std::ranges::any_of(context.functions, [](const CodeFunction& function) {
        return std::ranges::any_of(function.words, uses_64_bits);
    });
}

void LiveGenerator::find_places() {
    named_places = context.named_places();
    auto& calls = output.reference_symbol_calls; // each function once
    for (const CodeSection& section : context.sections)
        for (const SectionReloc& reloc : section.relocs)
            if (reloc.type == RelocType::call && reloc.reference && reloc.target_section < event_section)
                calls.push_back({reloc.target_section, reloc.target_section_offset, report_unbound_call});
    std::ranges::sort(calls, {}, place_of);
    const auto repeated_calls = std::ranges::unique(calls, {}, place_of);
    calls.erase(repeated_calls.begin(), repeated_calls.end());
}

void LiveGenerator::make_function_table() {
    constexpr u32 size_limit = 16 << 20; // of the code; the table takes twice as much
    if (context.functions.empty()) return;
    u32 first = ~0u, last = 0;
    for (const CodeFunction& function : context.functions) {
        first = std::min(first, context.load_address(function));
        last = std::max(last, context.load_address(function));
    }
    if (last - first > size_limit) return;
    code->functions = {first, std::vector<u64>((last - first) / 4 + 1)};
}

std::optional<LiveGeneratorOutput> LiveGenerator::finish() {
    emit_call_dispatcher();
    const Label entries_start = a.newLabel();
    a.bind(entries_start);
    const std::vector<Label> entries = emit_entries();
    if (is_refused || code->runtime.add(&code->start, &holder) != kErrorOk) return std::nullopt;

    const auto address_of = [&](const Label& label) { return u64(code->start) + holder.labelOffsetFromBase(label); };
    for (size_t i = 0; i < jump_target_labels.size(); ++i)
        std::ranges::transform(jump_target_labels[i], code->jump_targets[i].addresses.begin(),
                               [&](const Label& label) { return label.isValid() ? address_of(label) : 0; });
    for (size_t i = 0; i < functions.size(); ++i) {
        const u32 place = (context.load_address(context.functions[i]) - code->functions.first_address) / 4;
        if (place < code->functions.addresses.size()) code->functions.addresses[place] = address_of(functions[i]);
        output.functions.push_back(reinterpret_cast<TranslatedFunction*>(address_of(entries[i])));
    }
    const u64 size = holder.labelOffsetFromBase(entries_start);
    const CodeRange ranges[] = {{code->start, size, RegisterCache::frame_size + 8, false},
                                {static_cast<u8*>(code->start) + size, holder.codeSize() - size, 48, true}};
    code->unwind_record.emplace(ranges);
    output.code = std::move(code);
    return std::move(output);
}

// --- what functions begin with ---------------------------------------------------------------------------------------

void LiveGenerator::emit_function_start(const std::string&, u32 function_index) {
    function_address = context.functions[function_index].vram;
    meetings.clear();
    meeting_places.assign(context.functions[function_index].words.size(), 0);
    other_meeting_places.clear();
    look_over(context.functions[function_index]);
    is_reachable = true;
    has_jump_targets = false;
    cache.forget();

    a.bind(functions[function_index]);
    a.sub(rsp, RegisterCache::frame_size); // calls find the stack aligned now
    if (!reads_own_registers) return;
    for (const int reg : {RegisterCache::hi, RegisterCache::lo, RegisterCache::float_condition})
        a.mov(RegisterCache::place(reg), 0);
}

/// For calls from outside, as the host's compilers make them.
std::vector<Label> LiveGenerator::emit_entries() {
    const Label enter = a.newLabel();
    std::vector<Label> entries;
    for (const Label& function : functions) {
        entries.push_back(a.newLabel());
        a.bind(entries.back());
        a.lea(rax, ptr(function));
        a.jmp(enter);
    }
    a.bind(enter);
    for (const Gpq& saved : {rbx, r12, r13, r14, r15}) a.push(saved);
    a.mov(ebx, 0x80000000);
    a.add(rbx, rdi);
    a.mov(r12, rsi);
    a.call(rax);
    for (const Gpq& saved : {r15, r14, r13, r12, rbx}) a.pop(saved);
    a.ret();
    return entries;
}

// --- instructions' numbers -------------------------------------------------------------------------------------------

u32 LiveGenerator::relocated_address(const InstructionOperands& operands) {
    const u16 section = operands.reloc_section_index;
    if (operands.reloc_tag_as_reference && section < context.reference_sections.size())
        return inputs.reference_section_addresses[section] + operands.reloc_target_section_offset;
    if (!operands.reloc_tag_as_reference && section < context.sections.size())
        return context.sections[section].load_address + operands.reloc_target_section_offset;
    refuse("a relocation to an unknown section");
    return 0;
}

std::optional<s32> LiveGenerator::immediate(OperandKind kind, const InstructionOperands& operands) {
    if (operands.reloc_type == 0) return kind == OperandKind::ImmS16 ? s16(operands.imm16) : operands.imm16;
    if (RelocType(operands.reloc_type) == RelocType::low_half && kind == OperandKind::ImmS16)
        return s16(relocated_address(operands));
    refuse("an unknown relocation");
    return std::nullopt;
}

void LiveGenerator::refuse(const std::string& what) {
    if (!is_refused) fmt::print(stderr, "Can't translate {}\n", what);
    is_refused = true;
}

// --- all together ----------------------------------------------------------------------------------------------------

std::optional<LiveGeneratorOutput> translate_live(const TranslationContext& context, const LiveGeneratorInputs& inputs,
                                                  std::string* failed_function) {
    LiveGenerator generator(context, inputs);
    for (u32 i = 0; i < context.functions.size(); ++i)
        if (!translate_function(generator, context, i, true)) {
            const CodeFunction& function = context.functions[i];
            if (failed_function)
                *failed_function = function.name.empty() ? fmt::format("0x{:08X}", function.vram) : function.name;
            return std::nullopt;
        }
    return generator.finish();
}

} // namespace N64Trelix

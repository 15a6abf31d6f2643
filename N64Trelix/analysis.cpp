/*
 * Follows what each register may hold through a function's instructions, in the order they lie in,
 * to find the jumps that go through a table of addresses. Analysis::walk hands every instruction
 * to track, which updates a RegisterTrack for each register and stack word. A jr through a loaded
 * table entry makes add_table note a candidate. analyze_function then completes the addresses that
 * depend on the global pointer, sorts the tables, and reads entries from the code image. That
 * order matters, since a table's end is found from the sorted, final addresses.
 */
#include "N64Trelix/analysis.hpp"

#include <algorithm>
#include <array>
#include <cstring>
#include <fmt/format.h>
#include <optional>

namespace N64Trelix {

namespace {

constexpr u32 global_pointer = 28, stack_pointer = 29, return_address = 31;

/// What is known of a register's value, as far as it may become the address of a table or an entry of one.
struct RegisterTrack {
    std::optional<u32> lui_value;   // an upper half
    std::optional<s32> addiu_value; // and a lower one added to it
    std::optional<u32> got_offset;  // read from the global offset table

    bool valid_index = false; // an index was added
    u32 index_register = 0;
    // Of the addu that joined index and address.
    u32 index_add_address = 0;

    enum class Load : u8 { none, table, got_table } load = Load::none; // an entry of a table
    u32 load_address = 0;
    u32 table_address = 0;
    u32 table_got_offset = 0;
};

class Analysis {
public:
    // Section and list are kept as references, so both must outlive the walk.
    Analysis(const CodeSection& s, std::vector<JumpTableInfo>& found) : section(s), jump_tables(found) {}

    // One pass without following loops. It stops with false at the first stack access that track
    // refuses; tables found until then stay in the list.
    bool walk(std::span<const Instruction> instructions) {
        // Behind a return, registers hold what they held where the code was left for this place.
        std::unordered_map<u32, std::array<RegisterTrack, 32>> left_for;
        bool is_cut_off = false;
        for (size_t i = 0; i < instructions.size(); ++i) {
            const Instruction& instruction = instructions[i];
            // Set by the round before: control doesn't run into this instruction from the one
            // above it. Without a noted branch to it, the tracks stay as they are.
            if (is_cut_off)
                if (const auto left = left_for.find(instruction.address); left != left_for.end())
                    registers = left->second;
            // The slot behind a transfer still runs, so the cut comes one instruction later: with
            // a jr at 0x100, 0x104 is tracked as usual and 0x108 is the first place cut off.
            const bool is_delay_slot = i && instructions[i - 1].is_transfer();
            is_cut_off = is_delay_slot && ends_way(instructions[i - 1]);
            // Only forward branches count, as a place further back has been passed already. The
            // first branch to a place decides; try_emplace ignores later ones.
            if (instruction.is_branch() && instruction.target() > instruction.address)
                left_for.try_emplace(instruction.target(), registers);
            if (!track(instruction)) return false;
        }
        return true;
    }

private:
    // Conditional branches and calls are left out, because code goes on behind their delay slots.
    static bool ends_way(const Instruction& instruction) {
        return instruction.id == Id::b || instruction.id == Id::j || instruction.id == Id::jr;
    }

    bool track(const Instruction& instruction) {
        const u32 rs = instruction.rs(), rt = instruction.rt(), rd = instruction.rd();
        const s32 immediate = s16(instruction.immediate());
        switch (instruction.id) {
        case Id::lui:
            set(rt, {});
            // The shift drops the sign extension: 0x8012 becomes 0xFFFF8012 and then 0x80120000.
            registers[rt].lui_value = u32(immediate) << 16;
            return true;
        case Id::addiu: {
            // A copy, as rs and rt may be the same register. One lower half can join an upper one;
            // a second addiu makes the value unknown.
            RegisterTrack sum = registers[rs];
            if (sum.addiu_value) sum = {};
            else sum.addiu_value = immediate;
            set(rt, sum);
            return true;
        }
        case Id::addu: set(rd, track_sum(instruction)); return true;
        // Followed only as moves, with register zero as one operand.
        case Id::or_:
        case Id::daddu: set(rd, track_move(rs, rt)); return true;
        case Id::lw: return track_load(instruction);
        // Tracks are kept for stack words too, so that an address or entry survives being saved
        // and loaded again. Stores elsewhere change no track.
        case Id::sw:
            if (rs != stack_pointer) return true;
            if (!check_stack_access(immediate, "sw to")) return false;
            stack_slot(immediate) = registers[rt];
            return true;
        case Id::jr:
            if (rs != return_address && registers[rs].load != RegisterTrack::Load::none) add_table(instruction);
            return true;
        // Whatever else writes a register leaves a value there of which nothing is known.
        default: set(instruction.written_register(), {}); return true;
        }
    }

    // Register zero keeps its empty track, on which track_move relies. The value comes as a copy,
    // so it may stem from the register that is overwritten.
    void set(u32 reg, RegisterTrack value) {
        if (reg) registers[reg] = value;
    }

    RegisterTrack track_move(u32 rs, u32 rt) const {
        if (rs && rt) return {};
        return registers[rs ? rs : rt];
    }

    /// An address and an index, whichever comes first.
    RegisterTrack track_sum(const Instruction& instruction) const {
        const u32 rs = instruction.rs(), rt = instruction.rt();
        // Takes over the address operand's track and notes the other operand as the index.
        const auto with_index = [&](bool first_is_address) {
            RegisterTrack sum = registers[first_is_address ? rs : rt];
            sum.index_register = first_is_address ? rt : rs;
            sum.index_add_address = instruction.address;
            sum.valid_index = true;
            return sum;
        };
        const auto& left = registers[rs];
        const auto& right = registers[rt];
        // A value from the global offset table is the address, whichever side it is on.
        if (left.got_offset.has_value() != right.got_offset.has_value()) return with_index(left.got_offset.has_value());
        const bool left_is_entry = left.load == RegisterTrack::Load::got_table,
                   right_is_entry = right.load == RegisterTrack::Load::got_table;
        // Entries of such tables count from the global pointer. Adding it leaves the track of the
        // entry, so the jr behind it is still recognised.
        if ((rs == global_pointer || rt == global_pointer) && left_is_entry != right_is_entry)
            return left_is_entry ? left : right;
        if (left.lui_value.has_value() == right.lui_value.has_value()) return track_move(rs, rt);
        return with_index(left.lui_value.has_value());
    }

    bool track_load(const Instruction& instruction) {
        const u32 rs = instruction.rs(), rt = instruction.rt();
        const s32 offset = s16(instruction.immediate());
        if (rs == stack_pointer) {
            if (!check_stack_access(offset, "lw from")) return false;
            set(rt, stack_slot(offset));
            return true;
        }

        const RegisterTrack& base = registers[rs];
        // Built apart and stored last, since rt may be the base register itself.
        RegisterTrack entry;
        entry.load_address = instruction.address;
        entry.index_register = base.index_register;
        entry.index_add_address = base.index_add_address;
        // The lower half may come from an addiu or from the load's offset, but not from both.
        if (base.lui_value && base.valid_index && !(offset && base.addiu_value)) {
            entry.load = RegisterTrack::Load::table;
            // Unsigned sums wrap, which makes negative lower halves work: 0x80120000 with offset
            // -0x7F00 gives 0x80118100.
            entry.table_address = *base.lui_value + u32(offset) + u32(base.addiu_value.value_or(0));
        } else if (base.got_offset && base.valid_index) {
            entry.load = RegisterTrack::Load::got_table;
            // Only the load's own offset for now; analyze_function adds the rest.
            entry.table_address = instruction.immediate();
            entry.table_got_offset = *base.got_offset;
        } else {
            entry = {};
            if (section.has_gp && rs == global_pointer) entry.got_offset = instruction.immediate();
        }
        set(rt, entry);
        return true;
    }

    // The remainder keeps its sign, so -6 leaves -2 and is reported as misaligned, while -8 is
    // reported as negative.
    static bool check_stack_access(s32 offset, const char* what) {
        if (offset % 4) fmt::print(stderr, "Invalid alignment on offset for {} stack: {}\n", what, offset);
        else if (offset < 0) fmt::print(stderr, "Negative offset for {} stack: {}\n", what, offset);
        return offset % 4 == 0 && offset >= 0;
    }
    // Needs an offset that check_stack_access has passed. Offset 16 is slot 4 and grows the list
    // to five; a slot not stored to yet has an empty track. The reference holds until the list
    // grows again.
    RegisterTrack& stack_slot(s32 offset) {
        const size_t slot = size_t(offset) / 4;
        if (slot >= stack.size()) stack.resize(slot + 1);
        return stack[slot];
    }

    void add_table(const Instruction& jump) {
        const RegisterTrack& entry = registers[jump.rs()];
        jump_tables.push_back({.address = entry.table_address,
                               .index_register = entry.index_register,
                               .rom = 0,
                               .load_address = entry.load_address,
                               .index_add_address = entry.index_add_address,
                               .jr_address = jump.address,
                               .section_index = 0,
                               .got_offset = entry.table_got_offset,
                               .gp_relative = entry.load == RegisterTrack::Load::got_table,
                               .entries = {}});
    }

    const CodeSection& section;
    std::vector<JumpTableInfo>& jump_tables;
    std::array<RegisterTrack, 32> registers{};
    std::vector<RegisterTrack> stack; // by word of the frame
};

/// A word of the code image; nothing behind its end.
std::optional<u32> word_at(const TranslationContext& context, u64 rom) {
    // Summed in 64 bits, so that a place near the top of the 32-bit range can't wrap to the
    // image's beginning.
    if (rom + 4 > context.rom.size()) return std::nullopt;
    u32 word;
    std::memcpy(&word, &context.rom[rom], sizeof word);
    // The image has the console's big-endian words.
    return __builtin_bswap32(word);
}

} // namespace

// Works on the whole list, which should come in empty: gp-relative tables already in it would have
// their base added again.
bool analyze_function(const TranslationContext& context, const CodeFunction& function,
                      std::span<const Instruction> instructions, std::vector<JumpTableInfo>& jump_tables) {
    const CodeSection& section = context.sections[function.section_index];
    if (!Analysis(section, jump_tables).walk(instructions)) return false;

    // For example, with vram 0x80100400 and rom 0x1400, address 0x80100420 lies at 0x1420.
    const auto rom_of = [&](u32 address) { return address + function.rom - function.vram; };
    for (JumpTableInfo& table : jump_tables)
        if (table.gp_relative)
            table.address += word_at(context, rom_of(section.gp_value + table.got_offset)).value_or(0) + section.vram;
    std::ranges::sort(jump_tables, {}, &JumpTableInfo::address);

    for (size_t i = 0; i < jump_tables.size(); ++i) {
        JumpTableInfo& table = jump_tables[i];
        // Looks for a greater address, not the next element, because several jumps may share a
        // table. Of tables at 0x100, 0x100 and 0x140, the first two both end at 0x140.
        const auto next = std::ranges::upper_bound(jump_tables, table.address, {}, &JumpTableInfo::address);
        const u32 end = next == jump_tables.end() ? 0xFFFFFFFF : next->address;
        table.rom = rom_of(table.address);
        table.section_index = function.section_index;
        if (table.address % 4 || !word_at(context, table.rom)) {
            fmt::print("Failed to determine size of jump table at 0x{:08X} for instruction at 0x{:08X}\n",
                       table.address, table.jr_address);
            return false;
        }
        for (u32 offset = 0; table.address + offset < end; offset += 4) {
            auto entry = word_at(context, u64(table.rom) + offset);
            if (!entry) break;
            if (section.has_gp && table.gp_relative) *entry += section.gp_value;
            // The first word that is no aligned address in the function ends the table. Addresses
            // below the function wrap to huge differences, so one comparison covers both sides.
            if (*entry % 4 || *entry - function.vram >= 4 * function.words.size()) break;
            table.entries.push_back(*entry);
        }
    }
    // Only now, since a table without entries still bounds the one before it.
    std::erase_if(jump_tables, [](const JumpTableInfo& table) { return table.entries.empty(); });
    return true;
}

} // namespace N64Trelix

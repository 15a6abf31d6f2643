/// Console code written instruction by instruction.
#pragma once

#include "N64Trelix/context.hpp"

#include <vector>

namespace mips {

// The values are the register numbers themselves and go into the five-bit fields as they are.
// After s1 (17) the count jumps to t8 (24), and after t9 (25) to gp (28), so a name added in a gap
// needs its own number.
enum Register : u32 {
    zero,
    at,
    v0,
    v1,
    a0,
    a1,
    a2,
    a3,
    t0,
    t1,
    t2,
    t3,
    t4,
    t5,
    t6,
    t7,
    s0,
    s1,
    t8 = 24,
    t9,
    gp = 28,
    sp,
    s8,
    ra
};

// The mask keeps the sign bits of a negative immediate out of the register fields: addiu(sp, sp,
// -16) gives 0x27BDFFF0. Larger values lose their upper bits without notice.
constexpr u32 with_immediate(u32 operation, u32 rs, u32 rt, s32 immediate) {
    return operation << 26 | rs << 21 | rt << 16 | (u32(immediate) & 0xFFFF);
}
// The operation field stays 0; the function in the lowest six bits tells these instructions apart.
constexpr u32 of_registers(u32 function, u32 rd, u32 rs, u32 rt, u32 sa = 0) {
    return rs << 21 | rt << 16 | rd << 11 | sa << 6 | function;
}

constexpr u32 nop = 0, syscall = 12, break_ = 13;
constexpr u32 addiu(u32 rt, u32 rs, s32 immediate) { return with_immediate(9, rs, rt, immediate); }
constexpr u32 ori(u32 rt, u32 rs, s32 immediate) { return with_immediate(13, rs, rt, immediate); }
constexpr u32 lui(u32 rt, s32 immediate) { return with_immediate(15, 0, rt, immediate); }
constexpr u32 lw(u32 rt, s32 offset, u32 base) { return with_immediate(35, base, rt, offset); }
constexpr u32 sw(u32 rt, s32 offset, u32 base) { return with_immediate(43, base, rt, offset); }
constexpr u32 addu(u32 rd, u32 rs, u32 rt) { return of_registers(33, rd, rs, rt); }
constexpr u32 sll(u32 rd, u32 rt, u32 amount) { return of_registers(0, rd, 0, rt, amount); }
constexpr u32 teq(u32 rs, u32 rt) { return of_registers(52, 0, rs, rt); }
// There is no rd: the quotient goes to lo and the remainder to hi, where mflo and mfhi fetch them.
constexpr u32 divide(u32 function, u32 rs, u32 rt) {
    return of_registers(function, 0, rs, rt);
} // div, divu, ddiv, ddivu: 26 to 31
constexpr u32 mflo(u32 rd) { return of_registers(18, rd, 0, 0); }
constexpr u32 mfhi(u32 rd) { return of_registers(16, rd, 0, 0); }
// Branches count instructions from the next one on.
constexpr u32 beq(u32 rs, u32 rt, s32 distance) { return with_immediate(4, rs, rt, distance); }
// The instruction behind this one runs only if the branch is taken.
constexpr u32 beql(u32 rs, u32 rt, s32 distance) { return with_immediate(20, rs, rt, distance); }
// Operation 1 has its condition in the rt field, here 17. ra is written even if the branch isn't
// taken.
constexpr u32 bgezal(u32 rs, s32 distance) { return with_immediate(1, rs, 17, distance); }
// The upper four bits of the address are dropped; the processor takes them from the place of the
// jump. So jal(0x81000000) is 0x0C400000, and gets there only from code at 0x8.......
constexpr u32 j(u32 address) { return 2u << 26 | (address >> 2 & 0x3FFFFFF); }
constexpr u32 jal(u32 address) { return 3u << 26 | (address >> 2 & 0x3FFFFFF); }
constexpr u32 jr(u32 rs) { return of_registers(8, 0, rs, 0); }
constexpr u32 jalr(u32 rs, u32 rd = ra) { return of_registers(9, rd, rs, 0); }

inline constexpr u32 code_address = 0x81000000;

/// Functions one behind the other, with room for data behind them, where they will be loaded.
inline N64Trelix::TranslationContext make_code(const std::vector<std::vector<u32>>& functions,
                                               std::vector<N64Trelix::SectionReloc> relocs = {}) {
    N64Trelix::TranslationContext context;
    context.sections.push_back({.vram = code_address, .relocatable = true, .load_address = code_address});
    context.sections[0].relocs = std::move(relocs);
    context.skip_addend_checks = context.trust_reference_relocs = true;
    context.reference_sections.emplace_back();
    for (const std::vector<u32>& words : functions) {
        N64Trelix::CodeFunction function;
        // Read before the words are appended, so it is the function's start: behind a first
        // function of three words, the second lies at 0x8100000C.
        function.vram = code_address + u32(context.rom.size());
        function.rom = u32(context.rom.size());
        function.name = "function_" + std::to_string(context.functions.size());
        for (const u32 word : words) {
            // Both copies are big-endian: the words are swapped for a little-endian host, the rom
            // gets the highest byte first.
            function.words.push_back(__builtin_bswap32(word));
            for (const u32 shift : {24, 16, 8, 0}) context.rom.push_back(u8(word >> shift));
        }
        context.add_function(std::move(function));
    }
    context.sections[0].size = u32(context.rom.size());
    return context;
}

} // namespace mips

/// The console processor's instructions: what a word of code says.
#pragma once

#include "guest/types.hpp"

#include <string>

namespace N64Trelix {

// clang-format off
/// What translated code may consist of. Multiplications and divisions have fixed numbers.
enum class Id : u8 {
    unknown,
    nop, b, negu, // aliases that count as themselves; all others are what they really are

    j, jal, jr, jalr,
    beq, bne, blez, bgtz, beql, bnel, blezl, bgtzl,
    bltz, bgez, bltzl, bgezl, bltzal, bgezal, bltzall, bgezall,
    bc1f, bc1t, bc1fl, bc1tl,

    addi, addiu, slti, sltiu, andi, ori, xori, lui, daddi, daddiu,
    add, addu, sub, subu, and_, or_, xor_, nor, slt, sltu, dadd, daddu, dsub, dsubu,
    sll, srl, sra, sllv, srlv, srav,
    dsll, dsrl, dsra, dsll32, dsrl32, dsra32, dsllv, dsrlv, dsrav,
    mfhi, mthi, mflo, mtlo,
    div = 80, divu = 81, ddiv = 84, ddivu = 85, mult = 103, multu = 104, dmult = 105, dmultu = 106,

    lb, lh, lwl, lw, lbu, lhu, lwr, lwu, ldl, ldr, ld, lwc1, ldc1,
    sb, sh, swl, sw, sdl, sdr, swr, sd, swc1, sdc1,

    mfc1, dmfc1, cfc1, mtc1, dmtc1, ctc1,
    add_s, sub_s, mul_s, div_s, sqrt_s, abs_s, mov_s, neg_s,
    add_d, sub_d, mul_d, div_d, sqrt_d, abs_d, mov_d, neg_d,
    round_w_s, trunc_w_s, ceil_w_s, floor_w_s, round_w_d, trunc_w_d, ceil_w_d, floor_w_d,
    cvt_s_d, cvt_s_w, cvt_s_l, cvt_d_s, cvt_d_w, cvt_d_l, cvt_w_s, cvt_w_d, cvt_l_s, cvt_l_d,
    c_f_s, c_un_s, c_eq_s, c_ueq_s, c_olt_s, c_ult_s, c_ole_s, c_ule_s,
    c_sf_s, c_ngle_s, c_seq_s, c_ngl_s, c_lt_s, c_nge_s, c_le_s, c_ngt_s,
    c_f_d, c_un_d, c_eq_d, c_ueq_d, c_olt_d, c_ult_d, c_ole_d, c_ule_d,
    c_sf_d, c_ngle_d, c_seq_d, c_ngl_d, c_lt_d, c_nge_d, c_le_d, c_ngt_d,

    syscall, break_, mfc0, mtc0,
    refused, // known by name alone
    count
};
// clang-format on

struct Instruction {
    Id id;
    u32 word;
    u32 address;

    // Integer registers
    u32 rs() const { return word >> 21 & 31; }
    u32 rt() const { return word >> 16 & 31; }
    u32 rd() const { return word >> 11 & 31; }
    u32 sa() const { return word >> 6 & 31; }
    u16 immediate() const { return u16(word); }
    // Float registers
    u32 ft() const { return rt(); }
    u32 fs() const { return rd(); }
    u32 fd() const { return sa(); }

    bool is_branch() const { return id == Id::b || (id >= Id::beq && id <= Id::bc1tl); }
    bool is_transfer() const { return id == Id::b || (id >= Id::j && id <= Id::bc1tl); } // with a delay slot
    u32 target() const;                                                                  // of a branch, `j` or `jal`

    /// The integer register that it changes, or 0.
    u32 written_register() const;

    /// As assemblers write it. `target` takes the place of the address that a branch or jump leads to.
    std::string text(const std::string& target = {}) const;
};

Instruction decode(u32 word, u32 address);

} // namespace N64Trelix

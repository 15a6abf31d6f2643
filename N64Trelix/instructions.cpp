/*
 * Turns a machine word into an Instruction and works out what can be read off it: where a branch
 * leads, which integer register gets the result, and how an assembler writes it. One list of forms
 * drives most of this. The letters of a form say both which bits of a word are free and how its
 * operands are printed, so a wrong letter breaks recognition and text alike. A word is first
 * looked up by its table and number, and then its other bits have to match exactly. Since decode
 * may rename an instruction to an alias that has no form, written_register and text look the form
 * up again by the word, which stays unchanged.
 */
#include "N64Trelix/instructions.hpp"

#include <array>
#include <fmt/format.h>
#include <string_view>

namespace N64Trelix {

namespace {

/// The processor's tables of instructions: which field of a word chooses among them.
enum class Table : u8 {
    // The order counts: find_form's array gives each table 64 places in this order, so one more
    // table needs the 64 * 10 there raised as well.
    primary,
    special,
    register_immediate,
    system,
    // From here on the tables share primary number 17. The rs field picks the table, and for
    // float_move it is also the number within the table.
    float_move,
    float_branch,
    single,
    dbl,
    word,
    wide
};

/// An instruction, and how it is written. Letters stand for operands, and so for the bits that may be anything:
///   s t d   integer registers           a       shift amount        i u   immediate, signed or not
///   S T D   float registers             o       offset(s)           p j   target of a branch or jump
///   r       d, unless it is 31          c       control register    n     any number, left out when it is 0
///   x y     the upper and lower half of a number
struct Form {
    // Several forms share Id::refused, so it is the table and number that tell forms apart, not
    // the id.
    Id id;
    Table table;
    // Has to stay below 64, or the form lands among the places of the next table. Of two forms
    // with the same table and number only the later would be found.
    u8 number;
    std::string_view name;
    // The text follows the letters from left to right, and the first one also tells
    // written_register where the result goes. Besides the letters above, z writes "zero" and frees
    // no bits, and N is a number of 20 bits. When this is empty, as for sync, every bit of the
    // word is fixed.
    std::string_view operands = {};
};

// clang-format off
constexpr Form forms[] = {
    {Id::j, Table::primary, 2, "j", "j"}, {Id::jal, Table::primary, 3, "jal", "j"},
    {Id::jr, Table::special, 8, "jr", "s"}, {Id::jalr, Table::special, 9, "jalr", "rs"},
    {Id::beq, Table::primary, 4, "beq", "stp"}, {Id::beql, Table::primary, 20, "beql", "stp"},
    {Id::bne, Table::primary, 5, "bne", "stp"}, {Id::bnel, Table::primary, 21, "bnel", "stp"},
    {Id::blez, Table::primary, 6, "blez", "sp"}, {Id::blezl, Table::primary, 22, "blezl", "sp"},
    {Id::bgtz, Table::primary, 7, "bgtz", "sp"}, {Id::bgtzl, Table::primary, 23, "bgtzl", "sp"},
    {Id::bltz, Table::register_immediate, 0, "bltz", "sp"}, {Id::bgez, Table::register_immediate, 1, "bgez", "sp"},
    {Id::bltzl, Table::register_immediate, 2, "bltzl", "sp"}, {Id::bgezl, Table::register_immediate, 3, "bgezl", "sp"},
    {Id::bltzal, Table::register_immediate, 16, "bltzal", "sp"},
    {Id::bgezal, Table::register_immediate, 17, "bgezal", "sp"},
    {Id::bltzall, Table::register_immediate, 18, "bltzall", "sp"},
    {Id::bgezall, Table::register_immediate, 19, "bgezall", "sp"},
    {Id::bc1f, Table::float_branch, 0, "bc1f", "p"}, {Id::bc1t, Table::float_branch, 1, "bc1t", "p"},
    {Id::bc1fl, Table::float_branch, 2, "bc1fl", "p"}, {Id::bc1tl, Table::float_branch, 3, "bc1tl", "p"},

    {Id::addi, Table::primary, 8, "addi", "tsi"}, {Id::addiu, Table::primary, 9, "addiu", "tsi"},
    {Id::slti, Table::primary, 10, "slti", "tsi"}, {Id::sltiu, Table::primary, 11, "sltiu", "tsi"},
    {Id::andi, Table::primary, 12, "andi", "tsu"}, {Id::ori, Table::primary, 13, "ori", "tsu"},
    {Id::xori, Table::primary, 14, "xori", "tsu"}, {Id::lui, Table::primary, 15, "lui", "tu"},
    {Id::daddi, Table::primary, 24, "daddi", "tsi"}, {Id::daddiu, Table::primary, 25, "daddiu", "tsi"},
    {Id::add, Table::special, 32, "add", "dst"}, {Id::addu, Table::special, 33, "addu", "dst"},
    {Id::sub, Table::special, 34, "sub", "dst"}, {Id::subu, Table::special, 35, "subu", "dst"},
    {Id::and_, Table::special, 36, "and", "dst"}, {Id::or_, Table::special, 37, "or", "dst"},
    {Id::xor_, Table::special, 38, "xor", "dst"}, {Id::nor, Table::special, 39, "nor", "dst"},
    {Id::slt, Table::special, 42, "slt", "dst"}, {Id::sltu, Table::special, 43, "sltu", "dst"},
    {Id::dadd, Table::special, 44, "dadd", "dst"}, {Id::daddu, Table::special, 45, "daddu", "dst"},
    {Id::dsub, Table::special, 46, "dsub", "dst"}, {Id::dsubu, Table::special, 47, "dsubu", "dst"},
    {Id::sll, Table::special, 0, "sll", "dta"}, {Id::srl, Table::special, 2, "srl", "dta"},
    {Id::sra, Table::special, 3, "sra", "dta"}, {Id::sllv, Table::special, 4, "sllv", "dts"},
    {Id::srlv, Table::special, 6, "srlv", "dts"}, {Id::srav, Table::special, 7, "srav", "dts"},
    {Id::dsll, Table::special, 56, "dsll", "dta"}, {Id::dsrl, Table::special, 58, "dsrl", "dta"},
    {Id::dsra, Table::special, 59, "dsra", "dta"}, {Id::dsll32, Table::special, 60, "dsll32", "dta"},
    {Id::dsrl32, Table::special, 62, "dsrl32", "dta"}, {Id::dsra32, Table::special, 63, "dsra32", "dta"},
    {Id::dsllv, Table::special, 20, "dsllv", "dts"}, {Id::dsrlv, Table::special, 22, "dsrlv", "dts"},
    {Id::dsrav, Table::special, 23, "dsrav", "dts"},
    {Id::mfhi, Table::special, 16, "mfhi", "d"}, {Id::mthi, Table::special, 17, "mthi", "s"},
    {Id::mflo, Table::special, 18, "mflo", "d"}, {Id::mtlo, Table::special, 19, "mtlo", "s"},
    {Id::mult, Table::special, 24, "mult", "st"}, {Id::multu, Table::special, 25, "multu", "st"},
    {Id::div, Table::special, 26, "div", "zst"}, {Id::divu, Table::special, 27, "divu", "zst"},
    {Id::dmult, Table::special, 28, "dmult", "st"}, {Id::dmultu, Table::special, 29, "dmultu", "st"},
    {Id::ddiv, Table::special, 30, "ddiv", "zst"}, {Id::ddivu, Table::special, 31, "ddivu", "zst"},

    {Id::lb, Table::primary, 32, "lb", "to"}, {Id::lh, Table::primary, 33, "lh", "to"},
    {Id::lwl, Table::primary, 34, "lwl", "to"}, {Id::lw, Table::primary, 35, "lw", "to"},
    {Id::lbu, Table::primary, 36, "lbu", "to"}, {Id::lhu, Table::primary, 37, "lhu", "to"},
    {Id::lwr, Table::primary, 38, "lwr", "to"}, {Id::lwu, Table::primary, 39, "lwu", "to"},
    {Id::ldl, Table::primary, 26, "ldl", "to"}, {Id::ldr, Table::primary, 27, "ldr", "to"},
    {Id::ld, Table::primary, 55, "ld", "to"}, {Id::lwc1, Table::primary, 49, "lwc1", "To"},
    {Id::ldc1, Table::primary, 53, "ldc1", "To"},
    {Id::sb, Table::primary, 40, "sb", "to"}, {Id::sh, Table::primary, 41, "sh", "to"},
    {Id::swl, Table::primary, 42, "swl", "to"}, {Id::sw, Table::primary, 43, "sw", "to"},
    {Id::sdl, Table::primary, 44, "sdl", "to"}, {Id::sdr, Table::primary, 45, "sdr", "to"},
    {Id::swr, Table::primary, 46, "swr", "to"}, {Id::sd, Table::primary, 63, "sd", "to"},
    {Id::swc1, Table::primary, 57, "swc1", "To"}, {Id::sdc1, Table::primary, 61, "sdc1", "To"},

    {Id::mfc1, Table::float_move, 0, "mfc1", "tS"}, {Id::dmfc1, Table::float_move, 1, "dmfc1", "tS"},
    {Id::cfc1, Table::float_move, 2, "cfc1", "tc"}, {Id::mtc1, Table::float_move, 4, "mtc1", "tS"},
    {Id::dmtc1, Table::float_move, 5, "dmtc1", "tS"}, {Id::ctc1, Table::float_move, 6, "ctc1", "tc"},
    {Id::add_s, Table::single, 0, "add.s", "DST"}, {Id::add_d, Table::dbl, 0, "add.d", "DST"},
    {Id::sub_s, Table::single, 1, "sub.s", "DST"}, {Id::sub_d, Table::dbl, 1, "sub.d", "DST"},
    {Id::mul_s, Table::single, 2, "mul.s", "DST"}, {Id::mul_d, Table::dbl, 2, "mul.d", "DST"},
    {Id::div_s, Table::single, 3, "div.s", "DST"}, {Id::div_d, Table::dbl, 3, "div.d", "DST"},
    {Id::sqrt_s, Table::single, 4, "sqrt.s", "DS"}, {Id::sqrt_d, Table::dbl, 4, "sqrt.d", "DS"},
    {Id::abs_s, Table::single, 5, "abs.s", "DS"}, {Id::abs_d, Table::dbl, 5, "abs.d", "DS"},
    {Id::mov_s, Table::single, 6, "mov.s", "DS"}, {Id::mov_d, Table::dbl, 6, "mov.d", "DS"},
    {Id::neg_s, Table::single, 7, "neg.s", "DS"}, {Id::neg_d, Table::dbl, 7, "neg.d", "DS"},
    {Id::round_w_s, Table::single, 12, "round.w.s", "DS"}, {Id::round_w_d, Table::dbl, 12, "round.w.d", "DS"},
    {Id::trunc_w_s, Table::single, 13, "trunc.w.s", "DS"}, {Id::trunc_w_d, Table::dbl, 13, "trunc.w.d", "DS"},
    {Id::ceil_w_s, Table::single, 14, "ceil.w.s", "DS"}, {Id::ceil_w_d, Table::dbl, 14, "ceil.w.d", "DS"},
    {Id::floor_w_s, Table::single, 15, "floor.w.s", "DS"}, {Id::floor_w_d, Table::dbl, 15, "floor.w.d", "DS"},
    {Id::cvt_s_d, Table::dbl, 32, "cvt.s.d", "DS"}, {Id::cvt_s_w, Table::word, 32, "cvt.s.w", "DS"},
    {Id::cvt_s_l, Table::wide, 32, "cvt.s.l", "DS"}, {Id::cvt_d_s, Table::single, 33, "cvt.d.s", "DS"},
    {Id::cvt_d_w, Table::word, 33, "cvt.d.w", "DS"}, {Id::cvt_d_l, Table::wide, 33, "cvt.d.l", "DS"},
    {Id::cvt_w_s, Table::single, 36, "cvt.w.s", "DS"}, {Id::cvt_w_d, Table::dbl, 36, "cvt.w.d", "DS"},
    {Id::cvt_l_s, Table::single, 37, "cvt.l.s", "DS"}, {Id::cvt_l_d, Table::dbl, 37, "cvt.l.d", "DS"},
    {Id::c_f_s, Table::single, 48, "c.f.s", "ST"}, {Id::c_f_d, Table::dbl, 48, "c.f.d", "ST"},
    {Id::c_un_s, Table::single, 49, "c.un.s", "ST"}, {Id::c_un_d, Table::dbl, 49, "c.un.d", "ST"},
    {Id::c_eq_s, Table::single, 50, "c.eq.s", "ST"}, {Id::c_eq_d, Table::dbl, 50, "c.eq.d", "ST"},
    {Id::c_ueq_s, Table::single, 51, "c.ueq.s", "ST"}, {Id::c_ueq_d, Table::dbl, 51, "c.ueq.d", "ST"},
    {Id::c_olt_s, Table::single, 52, "c.olt.s", "ST"}, {Id::c_olt_d, Table::dbl, 52, "c.olt.d", "ST"},
    {Id::c_ult_s, Table::single, 53, "c.ult.s", "ST"}, {Id::c_ult_d, Table::dbl, 53, "c.ult.d", "ST"},
    {Id::c_ole_s, Table::single, 54, "c.ole.s", "ST"}, {Id::c_ole_d, Table::dbl, 54, "c.ole.d", "ST"},
    {Id::c_ule_s, Table::single, 55, "c.ule.s", "ST"}, {Id::c_ule_d, Table::dbl, 55, "c.ule.d", "ST"},
    {Id::c_sf_s, Table::single, 56, "c.sf.s", "ST"}, {Id::c_sf_d, Table::dbl, 56, "c.sf.d", "ST"},
    {Id::c_ngle_s, Table::single, 57, "c.ngle.s", "ST"}, {Id::c_ngle_d, Table::dbl, 57, "c.ngle.d", "ST"},
    {Id::c_seq_s, Table::single, 58, "c.seq.s", "ST"}, {Id::c_seq_d, Table::dbl, 58, "c.seq.d", "ST"},
    {Id::c_ngl_s, Table::single, 59, "c.ngl.s", "ST"}, {Id::c_ngl_d, Table::dbl, 59, "c.ngl.d", "ST"},
    {Id::c_lt_s, Table::single, 60, "c.lt.s", "ST"}, {Id::c_lt_d, Table::dbl, 60, "c.lt.d", "ST"},
    {Id::c_nge_s, Table::single, 61, "c.nge.s", "ST"}, {Id::c_nge_d, Table::dbl, 61, "c.nge.d", "ST"},
    {Id::c_le_s, Table::single, 62, "c.le.s", "ST"}, {Id::c_le_d, Table::dbl, 62, "c.le.d", "ST"},
    {Id::c_ngt_s, Table::single, 63, "c.ngt.s", "ST"}, {Id::c_ngt_d, Table::dbl, 63, "c.ngt.d", "ST"},

    {Id::syscall, Table::special, 12, "syscall", "N"}, {Id::break_, Table::special, 13, "break", "xy"},
    {Id::mfc0, Table::system, 0, "mfc0", "tc"}, {Id::mtc0, Table::system, 4, "mtc0", "tc"},

    // What no ordinary code does, so that messages can name it.
    {Id::refused, Table::special, 48, "tge", "stn"}, {Id::refused, Table::special, 49, "tgeu", "stn"},
    {Id::refused, Table::special, 50, "tlt", "stn"}, {Id::refused, Table::special, 51, "tltu", "stn"},
    {Id::refused, Table::special, 52, "teq", "stn"}, {Id::refused, Table::special, 54, "tne", "stn"},
    {Id::refused, Table::register_immediate, 8, "tgei", "si"}, {Id::refused, Table::register_immediate, 9, "tgeiu", "si"},
    {Id::refused, Table::register_immediate, 10, "tlti", "si"}, {Id::refused, Table::register_immediate, 11, "tltiu", "si"},
    {Id::refused, Table::register_immediate, 12, "teqi", "si"}, {Id::refused, Table::register_immediate, 14, "tnei", "si"},
    {Id::refused, Table::primary, 48, "ll", "to"}, {Id::refused, Table::primary, 52, "lld", "to"},
    {Id::refused, Table::primary, 56, "sc", "to"}, {Id::refused, Table::primary, 60, "scd", "to"},
    {Id::refused, Table::special, 15, "sync"},
    {Id::refused, Table::system, 1, "dmfc0", "tc"}, {Id::refused, Table::system, 5, "dmtc0", "tc"},
    {Id::refused, Table::single, 8, "round.l.s", "DS"}, {Id::refused, Table::dbl, 8, "round.l.d", "DS"},
    {Id::refused, Table::single, 9, "trunc.l.s", "DS"}, {Id::refused, Table::dbl, 9, "trunc.l.d", "DS"},
    {Id::refused, Table::single, 10, "ceil.l.s", "DS"}, {Id::refused, Table::dbl, 10, "ceil.l.d", "DS"},
    {Id::refused, Table::single, 11, "floor.l.s", "DS"}, {Id::refused, Table::dbl, 11, "floor.l.d", "DS"},
};
// clang-format on

constexpr u32 any_bits(std::string_view operands) {
    // Collects a mask with ones wherever an operand may put anything. For "dst" that is
    // 0x03FFF800, which leaves the primary number, the shift field and the function number to be
    // compared.
    u32 bits = 0;
    // The letter z matches no case and adds nothing, so the rd field of div and its like has to be
    // 0 for the word to be recognised.
    for (const char operand : operands) switch (operand) {
        case 's': bits |= 31 << 21; break;
        case 't':
        case 'T': bits |= 31 << 16; break;
        case 'd':
        // These bits are free for every register, also for 31, which the text leaves out.
        case 'r':
        case 'S':
        case 'c': bits |= 31 << 11; break;
        case 'a':
        case 'D': bits |= 31 << 6; break;
        case 'i':
        case 'u':
        case 'p': bits |= 0xFFFF; break;
        // The base register sits in the rs field, above the 16 bits of the offset.
        case 'o': bits |= 0xFFFF | 31 << 21; break;
        case 'j': bits |= 0x3FFFFFF; break;
        // Together x and y cover bits 6 to 25, the same 20 bits that N covers for syscall.
        case 'x': bits |= 0x3FF << 16; break;
        case 'n':
        case 'y': bits |= 0x3FF << 6; break;
        case 'N': bits |= 0xFFFFF << 6; break;
        }
    return bits;
}

/// The bits that choose an instruction.
constexpr u32 fixed_bits(Table table, u32 number) {
    constexpr u32 floats = 17u << 26;
    // Each case puts the number back into the field that place_in_tables takes it from. The two
    // have to agree, or find_form rejects the words of that table.
    switch (table) {
    case Table::primary: return number << 26;
    case Table::special: return number;
    case Table::register_immediate: return 1u << 26 | number << 16;
    case Table::system: return 16u << 26 | number << 21;
    case Table::float_move: return floats | number << 21;
    // For bc1t, number 1, this is 0x44000000 | 0x01000000 | 0x00010000 = 0x45010000.
    case Table::float_branch: return floats | 8 << 21 | number << 16;
    case Table::single: return floats | 16 << 21 | number;
    // For add.d, number 0, this is 0x44000000 | 0x02200000 = 0x46200000.
    case Table::dbl: return floats | 17 << 21 | number;
    case Table::word: return floats | 20 << 21 | number;
    case Table::wide: return floats | 21 << 21 | number;
    }
    return 0;
}

// The tables lie one behind the other: addu, number 33 in special, gets place 1 * 64 + 33 = 97.
u32 place_in_tables(Table table, u32 number) { return u32(table) * 64 + number; }

// Finds the place a word belongs to before it is known whether the word is an instruction at all.
// The fields are at most 63, so the result stays below 640 for any word.
u32 place_in_tables(u32 word) {
    const u32 primary = word >> 26, function = word & 63, rs = word >> 21 & 31, rt = word >> 16 & 31;
    switch (primary) {
    case 0: return place_in_tables(Table::special, function);
    case 1: return place_in_tables(Table::register_immediate, rt);
    case 16: return place_in_tables(Table::system, rs);
    // Float instructions need a second choice, by rs.
    case 17: break;
    default: return place_in_tables(Table::primary, primary);
    }
    switch (rs) {
    case 8: return place_in_tables(Table::float_branch, rt);
    case 16: return place_in_tables(Table::single, function);
    case 17: return place_in_tables(Table::dbl, function);
    case 20: return place_in_tables(Table::word, function);
    case 21: return place_in_tables(Table::wide, function);
    // Also takes in the values of rs that no form uses; their places are empty.
    default: return place_in_tables(Table::float_move, rs);
    }
}

// Gives the form that a word matches in full, or null. The pointers lead into the constant list,
// so they stay valid for the whole run.
const Form* find_form(u32 word) {
    // Built at the first call and kept from then on; C++ lets only one thread do the building.
    static const auto tables = [] {
        // The empty braces set each place to null, which marks the numbers without a form.
        std::array<const Form*, 64 * 10> all{};
        for (const Form& form : forms) all[place_in_tables(form.table, form.number)] = &form;
        return all;
    }();
    const Form* form = tables[place_in_tables(word)];
    // The place depends on a few fields only, so the remaining bits are compared here. 0x00851021
    // is addu v0,a0,a1, but 0x00851061 has a 1 in the shift field. It gets the same place 97, yet
    // addu has no letter for that field, so the result is null.
    return form && (word & ~any_bits(form->operands)) == fixed_bits(form->table, form->number) ? form : nullptr;
}

// The index is the register's number, 0 to 31, just as the fields of five bits give it.
constexpr const char* register_names[] = {"zero", "at", "v0", "v1", "a0", "a1", "a2", "a3", "t0", "t1", "t2",
                                          "t3",   "t4", "t5", "t6", "t7", "s0", "s1", "s2", "s3", "s4", "s5",
                                          "s6",   "s7", "t8", "t9", "k0", "k1", "gp", "sp", "s8", "ra"};

} // namespace

// Looks the word up and then renames three special cases, which exclude each other. A word without
// a form becomes Id::unknown rather than an error. The address is only stored, for target to count
// from.
Instruction decode(u32 word, u32 address) {
    const Form* form = find_form(word);
    Instruction instruction{form ? form->id : Id::unknown, word, address};
    // By its form a word of zeros is sll zero,zero,0x0, a shift that changes nothing.
    if (word == 0) instruction.id = Id::nop;
    // An upper half of 0x1000 is beq with register zero on both sides, which always branches; the
    // lower half is the offset.
    if (word >> 16 == 0x1000) instruction.id = Id::b;
    // Subtracting from register zero negates rt. A sub of the same shape keeps its id.
    if (instruction.id == Id::subu && instruction.rs() == 0) instruction.id = Id::negu;
    return instruction;
}

// Only meaningful for branches, j and jal; in other instructions the low bits are no offset.
u32 Instruction::target() const {
    // The word holds 26 bits, counted in instructions, and the top four bits come from the address
    // of the delay slot, not of the jump. A jump at 0x8FFFFFFC therefore leads into the region
    // that starts at 0x90000000.
    if (id == Id::j || id == Id::jal) return ((address + 4) & 0xF0000000) | (word & 0x3FFFFFF) << 2;
    // The offset counts instructions from the delay slot and has a sign. For a branch at
    // 0x80001000, 3 leads to 0x80001010, and 0xFFFF, which is -1, leads back to the branch itself.
    return address + 4 + u32(s32(s16(immediate())) * 4);
}

// Takes the form's first operand as the result, except where an instruction writes a source first.
// A destination of register zero gives 0 too, which fits, as that register keeps its value.
u32 Instruction::written_register() const {
    // Stores and moves out of integer registers begin with t just as loads do, but they read it.
    // The ranges here and in is_branch rest on the order of Id, so a new id has to be put into the
    // right group.
    const bool only_reads = (id >= Id::sb && id <= Id::sdc1) || id == Id::mtc1 || id == Id::dmtc1 || id == Id::ctc1 ||
                            id == Id::mtc0 || is_branch();
    const Form* form = find_form(word);
    // A form without operands has no first letter to look at.
    if (only_reads || !form || form->operands.empty()) return 0;
    switch (form->operands[0]) { // the result comes first
    case 'd':
    // For jalr this is the register that takes the return address, also when it is 31.
    case 'r': return rd();
    case 't': return rt();
    // Float destinations, such as the T of lwc1, end here, and so does the z of div, whose results
    // go to hi and lo.
    default: return 0;
    }
}

// Writes one operand after the other as the form's letters ask. 0x8FA40010 has the form "to" and
// becomes lw, a tab and a0,16(sp).
std::string Instruction::text(const std::string& other_target) const {
    // A function, so that the target is worked out only for instructions that have one.
    const auto goal = [&] { return other_target.empty() ? fmt::format("0x{:08x}", target()) : other_target; };
    // The aliases come first, because the form found by the word would call them sll, beq and
    // subu.
    if (id == Id::nop) return "nop";
    if (id == Id::b) return "b\t" + goal();
    if (id == Id::negu) return fmt::format("negu\t{},{}", register_names[rd()], register_names[rt()]);
    const Form* form = find_form(word);
    if (!form) return fmt::format(".word\t0x{:08x}", word);

    std::string result(form->name);
    // A tab goes before the first operand and a comma before each later one. As add itself
    // switches over, an operand that is left out leaves no stray comma.
    char between = '\t';
    const auto add = [&](const auto& operand) {
        result += between;
        result += operand;
        between = ',';
    };
    const auto add_number = [&](u32 number) {
        if (number) add(fmt::format("{:#x}", number));
    };
    for (const char operand : form->operands) switch (operand) {
        case 'z': add("zero"); break;
        case 's': add(register_names[rs()]); break;
        case 't': add(register_names[rt()]); break;
        case 'r':
            // This leaves the switch and not the loop, so the source still follows: jalr t9
            // instead of jalr ra,t9.
            if (rd() == 31) break;
            [[fallthrough]];
        case 'd': add(register_names[rd()]); break;
        case 'S': add(fmt::format("$f{}", fs())); break;
        case 'T': add(fmt::format("$f{}", ft())); break;
        case 'D': add(fmt::format("$f{}", fd())); break;
        case 'c': add(fmt::format("${}", rd())); break;
        case 'a': add(fmt::format("{:#x}", sa())); break;
        // The cast brings the sign back: 0xFFF0 is written as -16, whereas u below keeps it as
        // 0xfff0.
        case 'i': add(fmt::format("{}", s16(immediate()))); break;
        case 'u': add(fmt::format("{:#x}", immediate())); break;
        case 'o': add(fmt::format("{}({})", s16(immediate()), register_names[rs()])); break;
        case 'p':
        case 'j': add(goal()); break;
        case 'x':
            // A lone number stands for the upper half, so an upper half of 0 is still written when
            // the lower one is not 0. 0x0000014D gives break 0x0,0x5, and 0x0007000D gives break
            // 0x7.
            if (word >> 6 & 0xFFFFF) add(fmt::format("{:#x}", word >> 16 & 0x3FF));
            break;
        case 'n':
        case 'y': add_number(word >> 6 & 0x3FF); break;
        case 'N': add_number(word >> 6 & 0xFFFFF); break;
        }
    return result;
}

} // namespace N64Trelix

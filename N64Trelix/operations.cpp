/*
 * Describes instructions as data: four tables, indexed by instruction id, tell which operation to
 * carry out, on which operands, and where the result goes. The tables share no id, so a caller may
 * ask the find functions in any order and take the first answer that isn't null. Small constexpr
 * helpers build rows of the same shape, so that such a row names only what differs. Comparisons of
 * floats put their result in Cop1cs, where the bc1 branches pick it up. Once static initialization
 * has built the tables, nothing changes them.
 */
#include "N64Trelix/operations.hpp"

#include <initializer_list>
#include <utility>

namespace N64Trelix {

using enum OperandKind;
using enum BinaryOpType;

namespace {

using U = UnaryOpType;
constexpr U None = U::None;

/// Operations by instruction.
template <class Operation> class OperationTable {
public:
    // The constructor isn't constexpr, so the tables may be filled only during dynamic
    // initialization. A lookup from another file's static initializer can come before that and
    // find nothing.
    OperationTable(std::initializer_list<std::pair<Id, Operation>> rows) {
        for (const auto& [id, operation] : rows) {
            // The id is the index and isn't checked, so every id in a row has to be below
            // Id::count. When an id appears twice, the later row wins.
            operations[size_t(id)] = operation;
            known[size_t(id)] = true;
        }
    }
    // The pointer leads into the table itself, so for the tables below it stays valid until the
    // process ends, and nobody has to free it.
    const Operation* find(Id id) const { return known[size_t(id)] ? &operations[size_t(id)] : nullptr; }

private:
    std::array<Operation, size_t(Id::count)> operations{};
    // Tells a missing row from a real one. An empty slot is all zeros, which also reads as a valid
    // operation: Add32 into Rd, for example, or a store of type SD.
    std::array<bool, size_t(Id::count)> known{};
};

// clang-format off
const OperationTable<UnaryOperation> unary_operations{
    {Id::lui, {U::Lui, Rt, ImmU16, false, false}},
    {Id::mthi, {None, Hi, Rs, false, false}}, {Id::mtlo, {None, Lo, Rs, false, false}},
    {Id::mfhi, {None, Rd, Hi, false, false}}, {Id::mflo, {None, Rd, Lo, false, false}},

    {Id::mtc1, {None, FsU32L, Rt, false, false}}, {Id::mfc1, {U::ToInt32, Rt, FsU32L, false, false}},
    {Id::dmtc1, {None, FsU64, Rt, false, false}}, {Id::dmfc1, {None, Rt, FsU64, false, false}},
    {Id::mov_s, {None, Fd, Fs, true, false}}, {Id::mov_d, {None, FdDouble, FsDouble, true, false}},
    {Id::neg_s, {U::NegateFloat, Fd, Fs, true, true}}, {Id::neg_d, {U::NegateDouble, FdDouble, FsDouble, true, true}},
    {Id::abs_s, {U::AbsFloat, Fd, Fs, true, true}}, {Id::abs_d, {U::AbsDouble, FdDouble, FsDouble, true, true}},
    {Id::sqrt_s, {U::SqrtFloat, Fd, Fs, true, true}}, {Id::sqrt_d, {U::SqrtDouble, FdDouble, FsDouble, true, true}},

    {Id::cvt_s_w, {U::ConvertSFromW, Fd, FsU32L, true, false}}, {Id::cvt_w_s, {U::ConvertWFromS, FdU32L, Fs, true, false}},
    {Id::cvt_d_w, {U::ConvertDFromW, FdDouble, FsU32L, true, false}},
    {Id::cvt_w_d, {U::ConvertWFromD, FdU32L, FsDouble, true, false}},
    {Id::cvt_d_s, {U::ConvertDFromS, FdDouble, Fs, true, true}}, {Id::cvt_s_d, {U::ConvertSFromD, Fd, FsDouble, true, true}},
    {Id::cvt_d_l, {U::ConvertDFromL, FdDouble, FsU64, true, false}},
    {Id::cvt_l_d, {U::ConvertLFromD, FdU64, FsDouble, true, true}},
    {Id::cvt_s_l, {U::ConvertSFromL, Fd, FsU64, true, false}}, {Id::cvt_l_s, {U::ConvertLFromS, FdU64, Fs, true, true}},
    {Id::trunc_w_s, {U::TruncateWFromS, FdU32L, Fs, true, false}},
    {Id::trunc_w_d, {U::TruncateWFromD, FdU32L, FsDouble, true, false}},
    {Id::round_w_s, {U::RoundWFromS, FdU32L, Fs, true, false}}, {Id::round_w_d, {U::RoundWFromD, FdU32L, FsDouble, true, false}},
    {Id::ceil_w_s, {U::CeilWFromS, FdU32L, Fs, true, false}}, {Id::ceil_w_d, {U::CeilWFromD, FdU32L, FsDouble, true, false}},
    {Id::floor_w_s, {U::FloorWFromS, FdU32L, Fs, true, false}}, {Id::floor_w_d, {U::FloorWFromD, FdU32L, FsDouble, true, false}},
};

// Rs is the left operand and Rt the right one, which matters for subtraction: subu gives rs - rt.
constexpr BinaryOperation of_registers(BinaryOpType type) { return {type, Rd, {None, None}, {Rs, Rt}, false, false}; }
// Instructions with an immediate have no rd field, so the result goes to rt. The kind of immediate
// decides how its 16 bits are widened: 0xFFFF is -1 as ImmS16 for addiu, but 65535 as ImmU16 for
// andi.
constexpr BinaryOperation with_immediate(BinaryOpType type, OperandKind immediate) {
    return {type, Rt, {None, None}, {Rs, immediate}, false, false};
}
// The value comes from rt and the amount stands second; `value` and `mask` are applied to them in
// that order. An amount from a register needs the mask, since MIPS uses only its low bits: 33
// becomes 33 & 31 = 1 for srlv, but stays 33 for dsrlv. Sa needs none because its field has just
// five bits, and Sa32 adds 32 to that field, so dsll32 with 4 shifts by 36.
constexpr BinaryOperation shift(BinaryOpType type, U value, OperandKind amount, U mask = None) {
    return {type, Rd, {value, mask}, {Rt, amount}, false, false};
}
// Arithmetic sets both flags, so it asks for usable float registers and for the check of NaN
// operands.
constexpr BinaryOperation of_singles(BinaryOpType type) { return {type, Fd, {None, None}, {Fs, Ft}, true, true}; }
constexpr BinaryOperation of_doubles(BinaryOpType type) {
    return {type, FdDouble, {None, None}, {FsDouble, FtDouble}, true, true};
}
// The result is a condition and goes to Cop1cs instead of a float register. Unlike arithmetic,
// comparisons leave check_nan off.
constexpr BinaryOperation compare_singles(BinaryOpType type) { return {type, Cop1cs, {None, None}, {Fs, Ft}, true, false}; }
constexpr BinaryOperation compare_doubles(BinaryOpType type) {
    return {type, Cop1cs, {None, None}, {FsDouble, FtDouble}, true, false};
}
// The operands are the base in rs and a signed offset, so 0xFFFC reaches 4 bytes below the base.
constexpr BinaryOperation load(BinaryOpType type) { return with_immediate(type, ImmS16); }

// Nothing in a row tells add from addu, or dadd from daddu. negu fits the row of subu because its
// rs field is register zero, which gives 0 - rt. sra and srav use ToS64, so their operand isn't
// cut to its lower word before the shift. sltiu also takes a signed immediate; only its comparison
// is unsigned. The left and right loads name just base and offset, though by the MIPS rules they
// keep part of what rt held before.
const OperationTable<BinaryOperation> binary_operations{
    {Id::addu, of_registers(Add32)}, {Id::add, of_registers(Add32)},
    {Id::subu, of_registers(Sub32)}, {Id::sub, of_registers(Sub32)}, {Id::negu, of_registers(Sub32)},
    {Id::daddu, of_registers(Add64)}, {Id::dadd, of_registers(Add64)},
    {Id::dsubu, of_registers(Sub64)}, {Id::dsub, of_registers(Sub64)},
    {Id::and_, of_registers(And)}, {Id::or_, of_registers(Or)}, {Id::nor, of_registers(Nor)}, {Id::xor_, of_registers(Xor)},
    {Id::addi, with_immediate(Add32, ImmS16)}, {Id::addiu, with_immediate(Add32, ImmS16)},
    {Id::daddi, with_immediate(Add64, ImmS16)}, {Id::daddiu, with_immediate(Add64, ImmS16)},
    {Id::andi, with_immediate(And, ImmU16)}, {Id::ori, with_immediate(Or, ImmU16)}, {Id::xori, with_immediate(Xor, ImmU16)},

    {Id::sllv, shift(Sll32, None, Rs, U::Mask5)}, {Id::dsllv, shift(Sll64, None, Rs, U::Mask6)},
    {Id::srlv, shift(Srl32, U::ToU32, Rs, U::Mask5)}, {Id::dsrlv, shift(Srl64, U::ToU64, Rs, U::Mask6)},
    {Id::srav, shift(Sra32, U::ToS64, Rs, U::Mask5)}, {Id::dsrav, shift(Sra64, U::ToS64, Rs, U::Mask6)},
    {Id::sll, shift(Sll32, None, Sa)}, {Id::dsll, shift(Sll64, None, Sa)}, {Id::dsll32, shift(Sll64, None, Sa32)},
    {Id::srl, shift(Srl32, U::ToU32, Sa)}, {Id::dsrl, shift(Srl64, U::ToU64, Sa)}, {Id::dsrl32, shift(Srl64, U::ToU64, Sa32)},
    {Id::sra, shift(Sra32, U::ToS64, Sa)}, {Id::dsra, shift(Sra64, U::ToS64, Sa)}, {Id::dsra32, shift(Sra64, U::ToS64, Sa32)},

    {Id::slt, {Less, Rd, {U::ToS64, U::ToS64}, {Rs, Rt}, false, false}},
    {Id::sltu, {Less, Rd, {U::ToU64, U::ToU64}, {Rs, Rt}, false, false}},
    {Id::slti, {Less, Rt, {U::ToS64, None}, {Rs, ImmS16}, false, false}},
    {Id::sltiu, {Less, Rt, {U::ToU64, None}, {Rs, ImmS16}, false, false}},

    {Id::add_s, of_singles(AddFloat)}, {Id::sub_s, of_singles(SubFloat)},
    {Id::mul_s, of_singles(MulFloat)}, {Id::div_s, of_singles(DivFloat)},
    {Id::add_d, of_doubles(AddDouble)}, {Id::sub_d, of_doubles(SubDouble)},
    {Id::mul_d, of_doubles(MulDouble)}, {Id::div_d, of_doubles(DivDouble)},

    // Whether a comparison is ordered, or complains about what isn't a number, makes no difference.
    {Id::c_f_s, compare_singles(False)}, {Id::c_sf_s, compare_singles(False)},
    {Id::c_un_s, compare_singles(False)}, {Id::c_ngle_s, compare_singles(False)},
    {Id::c_eq_s, compare_singles(EqualFloat)}, {Id::c_seq_s, compare_singles(EqualFloat)},
    {Id::c_ueq_s, compare_singles(EqualFloat)}, {Id::c_ngl_s, compare_singles(EqualFloat)},
    {Id::c_olt_s, compare_singles(LessFloat)}, {Id::c_lt_s, compare_singles(LessFloat)},
    {Id::c_ult_s, compare_singles(LessFloat)}, {Id::c_nge_s, compare_singles(LessFloat)},
    {Id::c_ole_s, compare_singles(LessEqFloat)}, {Id::c_le_s, compare_singles(LessEqFloat)},
    {Id::c_ule_s, compare_singles(LessEqFloat)}, {Id::c_ngt_s, compare_singles(LessEqFloat)},
    {Id::c_f_d, compare_doubles(False)}, {Id::c_sf_d, compare_doubles(False)},
    {Id::c_un_d, compare_doubles(False)}, {Id::c_ngle_d, compare_doubles(False)},
    {Id::c_eq_d, compare_doubles(EqualDouble)}, {Id::c_seq_d, compare_doubles(EqualDouble)},
    {Id::c_ueq_d, compare_doubles(EqualDouble)}, {Id::c_ngl_d, compare_doubles(EqualDouble)},
    {Id::c_olt_d, compare_doubles(LessDouble)}, {Id::c_lt_d, compare_doubles(LessDouble)},
    {Id::c_ult_d, compare_doubles(LessDouble)}, {Id::c_nge_d, compare_doubles(LessDouble)},
    {Id::c_ole_d, compare_doubles(LessEqDouble)}, {Id::c_le_d, compare_doubles(LessEqDouble)},
    {Id::c_ule_d, compare_doubles(LessEqDouble)}, {Id::c_ngt_d, compare_doubles(LessEqDouble)},

    {Id::ld, load(LoadDouble)}, {Id::lw, load(LoadWord)}, {Id::lwu, load(LoadWordUnsigned)},
    {Id::lh, load(LoadHalf)}, {Id::lhu, load(LoadHalfUnsigned)}, {Id::lb, load(LoadByte)}, {Id::lbu, load(LoadByteUnsigned)},
    {Id::ldl, load(LoadDoubleLeft)}, {Id::ldr, load(LoadDoubleRight)},
    {Id::lwl, load(LoadWordLeft)}, {Id::lwr, load(LoadWordRight)},
    {Id::lwc1, {LoadWord, FtU32L, {None, None}, {Rs, ImmS16}, false, false}},
    {Id::ldc1, {LoadDouble, FtU64, {None, None}, {Rs, ImmS16}, true, false}},
};

// Zero as output stands for no result. Only the left operand gets a conversion: tests for equality
// don't depend on the sign, and the ordered ones compare with Zero, which is the same either way.
// ToS64 lets a register with its top bit set count as negative, so bltz takes the branch for it.
constexpr BranchOperation branch(BinaryOpType type, U value, OperandKind left, OperandKind right, bool likely,
                                 bool link = false) {
    return {{type, Zero, {value, None}, {left, right}, false, false}, link, likely};
}

// Every condition comes with a likely twin that differs only in that flag, and the four rows
// ending in two flags also link. bc1f branches when Cop1cs equals zero, bc1t when it doesn't.
const OperationTable<BranchOperation> branch_operations{
    {Id::beq, branch(Equal, None, Rs, Rt, false)}, {Id::beql, branch(Equal, None, Rs, Rt, true)},
    {Id::bne, branch(NotEqual, None, Rs, Rt, false)}, {Id::bnel, branch(NotEqual, None, Rs, Rt, true)},
    {Id::bgez, branch(GreaterEq, U::ToS64, Rs, Zero, false)}, {Id::bgezl, branch(GreaterEq, U::ToS64, Rs, Zero, true)},
    {Id::bgtz, branch(Greater, U::ToS64, Rs, Zero, false)}, {Id::bgtzl, branch(Greater, U::ToS64, Rs, Zero, true)},
    {Id::blez, branch(LessEq, U::ToS64, Rs, Zero, false)}, {Id::blezl, branch(LessEq, U::ToS64, Rs, Zero, true)},
    {Id::bltz, branch(Less, U::ToS64, Rs, Zero, false)}, {Id::bltzl, branch(Less, U::ToS64, Rs, Zero, true)},
    {Id::bgezal, branch(GreaterEq, U::ToS64, Rs, Zero, false, true)},
    {Id::bgezall, branch(GreaterEq, U::ToS64, Rs, Zero, true, true)},
    {Id::bltzal, branch(Less, U::ToS64, Rs, Zero, false, true)}, {Id::bltzall, branch(Less, U::ToS64, Rs, Zero, true, true)},
    {Id::bc1f, branch(Equal, None, Cop1cs, Zero, false)}, {Id::bc1fl, branch(Equal, None, Cop1cs, Zero, true)},
    {Id::bc1t, branch(NotEqual, None, Cop1cs, Zero, false)}, {Id::bc1tl, branch(NotEqual, None, Cop1cs, Zero, true)},
};

// The operand kind picks the register file as well as the width: swc1 stores the lower word of a
// float register and sdc1 all 64 bits, both without conversion.
const OperationTable<StoreOperation> store_operations{
    {Id::sd, {StoreOpType::SD, Rt}}, {Id::sdl, {StoreOpType::SDL, Rt}}, {Id::sdr, {StoreOpType::SDR, Rt}},
    {Id::sw, {StoreOpType::SW, Rt}}, {Id::swl, {StoreOpType::SWL, Rt}}, {Id::swr, {StoreOpType::SWR, Rt}},
    {Id::sh, {StoreOpType::SH, Rt}}, {Id::sb, {StoreOpType::SB, Rt}},
    {Id::sdc1, {StoreOpType::SDC1, FtU64}}, {Id::swc1, {StoreOpType::SWC1, FtU32L}},
};
// clang-format on

} // namespace

// Null is an ordinary answer here: jumps and integer multiplication, for example, have no row in
// these tables, so callers have to handle such instructions themselves.
const BinaryOperation* find_binary_operation(Id id) { return binary_operations.find(id); }
const UnaryOperation* find_unary_operation(Id id) { return unary_operations.find(id); }
const BranchOperation* find_branch_operation(Id id) { return branch_operations.find(id); }
const StoreOperation* find_store_operation(Id id) { return store_operations.find(id); }

} // namespace N64Trelix

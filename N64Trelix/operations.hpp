/// What most instructions have in common: an operation, its operands, and a place for the result.
#pragma once

#include "N64Trelix/instructions.hpp"

#include <array>

namespace N64Trelix {

// clang-format off
enum class OperandKind : u32 {
    Rd, Rs, Rt,                   // integer registers
    Fd, Fs, Ft,                   // float registers as singles,
    FdDouble, FsDouble, FtDouble, // as doubles,
    FdU32L, FsU32L, FtU32L,       // their lower words,
    FdU64 = 15, FsU64, FtU64,     // and all their bits
    ImmU16, ImmS16,
    Sa, Sa32, // a shift amount, and one that is 32 more
    Cop1cs,   // the result of the last comparison of floats
    Hi, Lo,
    Zero
};

enum class UnaryOpType : u32 {
    None, ToS32, ToU32, ToS64, ToU64,
    Lui,          // into the upper half
    Mask5, Mask6, // as shift amounts
    ToInt32,
    NegateFloat, NegateDouble, AbsFloat, AbsDouble, SqrtFloat, SqrtDouble,
    ConvertSFromW, ConvertWFromS, ConvertDFromW, ConvertWFromD, ConvertDFromS, ConvertSFromD,
    ConvertDFromL, ConvertLFromD, ConvertSFromL, ConvertLFromS,
    TruncateWFromS, TruncateWFromD, TruncateLFromS, TruncateLFromD,
    RoundWFromS, RoundWFromD, RoundLFromS, RoundLFromD,
    CeilWFromS, CeilWFromD, CeilLFromS, CeilLFromD,
    FloorWFromS, FloorWFromD, FloorLFromS, FloorLFromD
};

enum class BinaryOpType : u32 {
    Add32, Sub32, Add64, Sub64,
    AddFloat, AddDouble, SubFloat, SubDouble, MulFloat, MulDouble, DivFloat, DivDouble,
    And, Or, Nor, Xor,
    Sll32, Sll64, Srl32, Srl64, Sra32, Sra64,
    Equal, NotEqual, Less, LessEq, Greater, GreaterEq,
    EqualFloat, LessFloat, LessEqFloat, EqualDouble, LessDouble, LessEqDouble,
    LoadDouble, LoadWord, LoadWordUnsigned, LoadHalf, LoadHalfUnsigned, LoadByte, LoadByteUnsigned, // base and offset
    LoadDoubleLeft, LoadDoubleRight, LoadWordLeft, LoadWordRight,
    True, False
};

enum class StoreOpType : u32 { SD, SDL, SDR, SW, SWL, SWR, SH, SB, SDC1, SWC1 };
// clang-format on

struct UnaryOperation {
    UnaryOpType type;
    OperandKind output;
    OperandKind input;
    bool check_fr; // the float registers must be usable in the current mode
    bool check_nan;
};

struct BinaryOperation {
    BinaryOpType type;
    OperandKind output;
    std::array<UnaryOpType, 2> unary_ops; // what is done to the operands first
    std::array<OperandKind, 2> operands;
    bool check_fr;
    bool check_nan;
};

struct BranchOperation {
    BinaryOperation comparison; // without an output
    bool link;                  // the branch is a call
    bool likely;                // what follows it runs only when it is taken
};

/// The address is rs and the immediate.
struct StoreOperation {
    StoreOpType type;
    OperandKind value;
};

// Null for all other instructions.
const BinaryOperation* find_binary_operation(Id id);
const UnaryOperation* find_unary_operation(Id id);
const BranchOperation* find_branch_operation(Id id);
const StoreOperation* find_store_operation(Id id);

constexpr bool is_single(OperandKind kind) { return kind >= OperandKind::Fd && kind <= OperandKind::Ft; }
constexpr bool is_double(OperandKind kind) { return kind >= OperandKind::FdDouble && kind <= OperandKind::FtDouble; }
constexpr bool is_lower_word(OperandKind kind) { return kind >= OperandKind::FdU32L && kind <= OperandKind::FtU32L; }
constexpr bool is_float(OperandKind kind) { return kind >= OperandKind::Fd && kind <= OperandKind::FtU64; }

/// An instruction's operands, and what a relocation makes of its immediate.
struct InstructionOperands {
    int rd, rs, rt, sa;
    int fd, fs, ft;
    int cop1_cs; // the control register that it names
    u16 imm16;

    bool reloc_tag_as_reference;
    u8 reloc_type; // 0: none
    u16 reloc_section_index;
    u32 reloc_target_section_offset;

    /// The float register's number that the operand names; the fields come in turn: fd, fs, ft.
    int float_register(OperandKind kind) const {
        constexpr int InstructionOperands::*fields[] = {&InstructionOperands::fd, &InstructionOperands::fs,
                                                        &InstructionOperands::ft};
        return this->*fields[u32(kind) % 3];
    }
};

} // namespace N64Trelix

#include "N64Trelix/live/generator.hpp"

namespace N64Trelix {

using namespace asmjit;
using namespace asmjit::x86;

void LiveGenerator::put(int reg, Gpq result, bool is_word) {
    if (is_word || !is_wide) cache.put_word(reg, result);
    else cache.put(reg, result);
}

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

LiveGenerator::Condition LiveGenerator::compare(const BinaryOperation& comparison,
                                                const InstructionOperands& operands) {
    const auto [left, right] = comparison.operands;
    if (left == OperandKind::Cop1cs) {
        const Gpd condition = cache.get_word(RegisterCache::float_condition);
        a.test(condition, condition);
    } else {
        const Gp first = sized(get(operands.rs));
        if (right == OperandKind::Zero || operands.rt == 0) a.test(first, first);
        else a.cmp(first, sized(get(operands.rt)));
    }
    return condition_of(comparison.type, comparison.unary_ops[0] == UnaryOpType::ToS64);
}

void LiveGenerator::copy(int to, int from) {
    const Gpq value = get(from), result = cache.take();
    a.mov(result, value);
    put(to, result, false);
}

template <class Right>
void LiveGenerator::calculate(BinaryOpType type, int output, Gpq left, const Right& right, bool is_signed) {
    using enum BinaryOpType;
    const Gpq result = cache.take();
    const Gp sized_result = sized(result);
    switch (type) {
    case Add32:
    case Add64:
        if constexpr (std::is_same_v<Right, Gpq>) a.lea(sized_result, ptr(left, right));
        else a.lea(sized_result, ptr(left, s32(right.value())));
        return put(output, result, type == Add32);
    case Equal:
    case NotEqual:
    case Less:
    case LessEq:
    case Greater:
    case GreaterEq:
        a.xor_(result.r32(), result.r32());
        a.cmp(sized(left), sized(right));
        a.set(condition_of(type, is_signed), result.r8());
        return cache.put(output, result);
    default: break;
    }
    a.mov(sized_result, sized(left));
    if (type == Sub32 || type == Sub64) a.sub(sized_result, sized(right));
    else if (type == And) a.and_(sized_result, sized(right));
    else if (type == Xor) a.xor_(sized_result, sized(right));
    else a.or_(sized_result, sized(right));
    if (type == Nor) a.not_(sized_result);
    put(output, result, type == Sub32);
}

void LiveGenerator::shift(BinaryOpType type, OperandKind amount, const InstructionOperands& operands) {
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
        if (type == Sra32) a.and_(ecx, 31);
        shift_by(cl);
    } else {
        shift_by(Imm(operands.sa + (amount == OperandKind::Sa32 ? 32 : 0)));
    }
}

template <class Register>
void LiveGenerator::divide(Register divisor, Register quotient, Register rest, bool is_signed) {
    const Label by_zero = a.newLabel(), by_minus_one = a.newLabel(), end = a.newLabel();
    a.test(divisor, divisor);
    a.jz(by_zero);
    if (is_signed) {
        a.cmp(divisor, -1);
        a.je(by_minus_one);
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
        a.shr(quotient, quotient.size() * 8 - 1);
        a.lea(quotient, ptr(rax, rax, 0, -1));
    } else {
        a.mov(quotient, -1);
    }
    a.bind(end);
}

// --- instructions ----------------------------------------------------------------------------------------------------

void LiveGenerator::process_binary_op(const BinaryOperation& operation, const InstructionOperands& operands) {
    using enum BinaryOpType;
    const BinaryOpType type = operation.type;
    const auto [left, right] = operation.operands;
    if (operation.output == OperandKind::Cop1cs) return compare_floats(type, operands);
    if (is_float(operation.output) && type != LoadWord && type != LoadDouble) return float_operation(type, operands);
    const int output_register = operation.output == OperandKind::Rd ? operands.rd : operands.rt;
    if (!is_float(operation.output) && output_register == 0) return;
    if (type >= LoadDouble && type <= LoadWordRight) return load(type, operation.output, operands);
    if (type >= Sll32 && type <= Sra64) return shift(type, right, operands);

    const Gpq first = get(left == OperandKind::Rs ? operands.rs : operands.rt);
    const bool is_signed = operation.unary_ops[0] == UnaryOpType::ToS64;
    if (right == OperandKind::Rt) calculate(type, output_register, first, get(operands.rt), is_signed);
    else if (const auto value = immediate(right, operands))
        calculate(type, output_register, first, Imm(*value), is_signed);
}

void LiveGenerator::process_unary_op(const UnaryOperation& operation, const InstructionOperands& operands) {
    using enum UnaryOpType;
    const OperandKind output = operation.output, input = operation.input;
    if (is_float(output) && is_float(input)) return convert_float(operation, operands);
    if ((output == OperandKind::Rd && operands.rd == 0) || (output == OperandKind::Rt && operands.rt == 0)) return;

    if (operation.type == Lui) {
        s32 value = operands.imm16 << 16;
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

void LiveGenerator::emit_muldiv(Id instruction, int left, int right) {
    const Gpq first = get(left), second = get(right), low = cache.take(), high = cache.take();
    a.mov(rax, first);
    bool is_word = true;
    switch (instruction) {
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

} // namespace N64Trelix

#include "N64Trelix/live/generator.hpp"

#include "guest/memory.hpp"

#include <cmath>

namespace N64Trelix {

using namespace asmjit;
using namespace asmjit::x86;

// Rounding that the host has no instruction for. What doesn't fit becomes what the host makes of it.
template <class Float> static s32 round_away(Float value) { return s32(std::lround(value)); }
template <class Float> static s32 round_up(Float value) { return guest::to_s32(std::ceil(value)); }
template <class Float> static s32 round_down(Float value) { return guest::to_s32(std::floor(value)); }

/// The lower word of a float register in memory. Where odd ones lie depends on the processor's mode.
LiveGenerator::Mem LiveGenerator::lower_word(int reg) {
    if (reg % 2 == 0) return RegisterCache::float_place(reg, 4);
    a.mov(rcx, qword_ptr(r12, s32(offsetof(trelix_context, f_odd))));
    return dword_ptr(rcx, (reg - 1) * 2 * 4);
}

void LiveGenerator::put_lower_word(int reg, Gpd value) {
    if (reg % 2 == 0) {
        const Xmm result = cache.take_float();
        a.movd(result, value);
        return cache.put_float(reg, result, false);
    }
    a.mov(lower_word(reg), value);
    cache.forget_float(reg);
    cache.forget_float(reg - 1); // perhaps its upper half
}

void LiveGenerator::put_bits(int reg, Gpq value) {
    const Xmm result = cache.take_float();
    a.movq(result, value);
    cache.put_float(reg, result, true);
}

void LiveGenerator::float_operation(BinaryOpType type, const InstructionOperands& operands) {
    using enum BinaryOpType;
    const bool is_double = type == AddDouble || type == SubDouble || type == MulDouble || type == DivDouble;
    const Xmm left = cache.get_float(operands.fs, is_double), right = cache.get_float(operands.ft, is_double),
              result = cache.take_float();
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
void LiveGenerator::compare_floats(BinaryOpType type, const InstructionOperands& operands) {
    using enum BinaryOpType;
    const Gpq result = cache.take();
    a.xor_(result.r32(), result.r32());
    if (type != False) {
        const bool is_double = type == EqualDouble || type == LessDouble || type == LessEqDouble;
        const Xmm left = cache.get_float(operands.fs, is_double), right = cache.get_float(operands.ft, is_double);
        if (is_double) a.ucomisd(right, left);
        else a.ucomiss(right, left);
        if (type == EqualFloat || type == EqualDouble) {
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
void LiveGenerator::convert_float(const UnaryOperation& operation, const InstructionOperands& operands) {
    using enum UnaryOpType;
    const int from = operands.fs, to = operands.fd;
    const bool from_double = operation.input == OperandKind::FsDouble,
               to_double = operation.output == OperandKind::FdDouble;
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
            const Gp bits = from_double ? Gp(rax) : Gp(eax);
            if (from_double) a.movq(rax, old);
            else a.movd(eax, old);
            change(bits, from_double ? 63 : 31);
            if (from_double) a.movq(result, rax);
            else a.movd(result, eax);
        });
    };
    const auto call = [&](auto* function) {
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

    case ConvertSFromW: return make([&](Xmm result) { a.cvtsi2ss(result, lower_word(from)); });
    case ConvertDFromW: return make([&](Xmm result) { a.cvtsi2sd(result, lower_word(from)); });
    case ConvertSFromL: return make([&](Xmm result) { a.cvtsi2ss(result, RegisterCache::float_place(from, 8)); });
    case ConvertDFromL: return make([&](Xmm result) { a.cvtsi2sd(result, RegisterCache::float_place(from, 8)); });
    case ConvertSFromD: a.movaps(xmm0, value()); return make([&](Xmm result) { a.cvtsd2ss(result, xmm0); });
    case ConvertDFromS: a.movaps(xmm0, value()); return make([&](Xmm result) { a.cvtss2sd(result, xmm0); });

    case ConvertWFromS: a.cvtss2si(eax, value()); return put_lower_word(to, eax);
    case ConvertWFromD: a.cvtsd2si(eax, value()); return put_lower_word(to, eax);
    case ConvertLFromS: a.cvtss2si(rax, value()); return put_bits(to, rax);
    case ConvertLFromD: a.cvtsd2si(rax, value()); return put_bits(to, rax);
    case TruncateWFromS: a.cvttss2si(eax, value()); return put_lower_word(to, eax);
    case TruncateWFromD: a.cvttsd2si(eax, value()); return put_lower_word(to, eax);

    case RoundWFromS: return call(round_away<float>);
    case RoundWFromD: return call(round_away<double>);
    case CeilWFromS: return call(round_up<float>);
    case CeilWFromD: return call(round_up<double>);
    case FloorWFromS: return call(round_down<float>);
    case FloorWFromD: return call(round_down<double>);
    default: refuse("an unknown conversion of floats");
    }
}

} // namespace N64Trelix

/*
 * Emits the guest's loads and stores as host code that addresses memory relative to rbx. load and
 * process_store_op pick the form for an instruction; memory builds the operand for plain accesses,
 * and access_partially deals with those that move part of a word. rax, rcx and rdx serve as
 * scratch registers, so values wait in rdx or in registers of the cache while rax holds an
 * address. When immediate yields no offset, nothing is emitted.
 */
#include "N64Trelix/live/generator.hpp"

namespace N64Trelix {

using namespace asmjit;
using namespace asmjit::x86;

/// Words lie in the host's byte order, so bytes and halfwords have changed places. Only the lower half of an address
/// counts: nothing gets further than 32 KiB out of the guest's address space, which is kept free on either side.
LiveGenerator::Mem LiveGenerator::memory(int base, s32 offset, u32 size) {
    const Gpq address = cache.get_address(base);
    if (size >= 4) return ptr(rbx, address, 0, offset, size);
    // The offset is added before the exchange, since the sum decides which part is meant: a byte
    // at a sum ending in 1 lies at 1 ^ 3 = 2, and a halfword at one ending in 2 lies at 2 ^ 2 = 0.
    // The operand stands on rax, which must stay untouched until it is used.
    a.lea(rax, ptr(address, offset));
    a.xor_(rax, size == 1 ? 3 : 2);
    return ptr(rbx, rax, 0, 0, size);
}

struct LiveGenerator::PartialAccess {
    bool loads, left;
    int size;
};

/// lwl, swr and their kin merge the aligned word with the register, one of them shifted.
void LiveGenerator::access_partially(const PartialAccess& form, s32 offset, const InstructionOperands& operands) {
    const Gpq address = cache.get_address(operands.rs), value = get(operands.rt);
    // reg_q will be changed, so it can't be the register of value, which the cache still counts
    // on.
    const Gpq reg_q = cache.take(), mask_q = cache.take();
    const bool is_double = form.size == 8;
    const Gp word = is_double ? Gp(rdx) : Gp(edx), reg = is_double ? Gp(reg_q) : Gp(reg_q.r32()),
             mask = is_double ? Gp(mask_q) : Gp(mask_q.r32());
    a.lea(rax, ptr(address, offset));
    a.mov(ecx, eax);
    a.and_(ecx, form.size - 1);
    // For an address ending in 1, lwl shifts by 8 and lwr by (1 ^ 3) * 8 = 16. With 0x11223344 in
    // memory, lwl makes 0x22334400 and keeps the register's lowest byte, while lwr makes 0x1122
    // and keeps its upper half.
    if (!form.left) a.xor_(ecx, form.size - 1);
    a.shl(ecx, 3);
    a.and_(rax, -form.size);
    a.mov(word, ptr(rbx, rax));
    if (is_double) a.rol(word, 32); // the upper half comes first
    a.mov(reg_q, value);
    a.mov(mask, -1);
    const Gp& shifted = form.loads ? word : reg;
    const Gp& kept = form.loads ? reg : word;
    for (const Gp& each : {shifted, mask}) // loads shift as their name says, stores the other way
        if (form.left == form.loads) a.shl(each, cl);
        else a.shr(each, cl);
    a.not_(mask);
    a.and_(kept, mask);
    a.or_(kept, shifted);
    if (form.loads) {
        put(operands.rt, reg_q, !is_double);
    } else {
        if (is_double) a.rol(word, 32);
        a.mov(ptr(rbx, rax), word);
    }
}

void LiveGenerator::load(BinaryOpType type, OperandKind output, const InstructionOperands& operands) {
    using enum BinaryOpType;
    const auto offset = immediate(OperandKind::ImmS16, operands);
    if (!offset) return;
    const auto from = [&](u32 size) { return memory(operands.rs, *offset, size); };
    if (output == OperandKind::FtU32L) {
        a.mov(edx, from(4));
        return put_lower_word(operands.ft, edx);
    }
    if (output == OperandKind::FtU64) {
        a.mov(rdx, from(8));
        a.rol(rdx, 32);
        return put_bits(operands.ft, rdx);
    }
    const auto load_with = [&](u32 size, auto&& move) {
        // The address is fetched before a register for the result is taken, so take can't hand out
        // the one that holds it.
        const Mem place = from(size);
        const Gpq result = cache.take();
        move(result, place);
        cache.put(operands.rt, result);
    };
    switch (type) {
    case LoadDouble:
        return load_with(8, [&](Gpq result, const Mem& place) {
            a.mov(result, place);
            a.rol(result, 32);
        });
    case LoadWord: return load_with(4, [&](Gpq result, const Mem& place) { a.movsxd(result, place); });
    // Writing a 32-bit register clears its upper half, which is what the unsigned loads need.
    case LoadWordUnsigned: return load_with(4, [&](Gpq result, const Mem& place) { a.mov(result.r32(), place); });
    case LoadHalf: return load_with(2, [&](Gpq result, const Mem& place) { a.movsx(result, place); });
    case LoadHalfUnsigned: return load_with(2, [&](Gpq result, const Mem& place) { a.movzx(result.r32(), place); });
    case LoadByte: return load_with(1, [&](Gpq result, const Mem& place) { a.movsx(result, place); });
    case LoadByteUnsigned: return load_with(1, [&](Gpq result, const Mem& place) { a.movzx(result.r32(), place); });
    case LoadWordLeft: return access_partially({.loads = true, .left = true, .size = 4}, *offset, operands);
    case LoadWordRight: return access_partially({.loads = true, .left = false, .size = 4}, *offset, operands);
    case LoadDoubleLeft: return access_partially({.loads = true, .left = true, .size = 8}, *offset, operands);
    default: return access_partially({.loads = true, .left = false, .size = 8}, *offset, operands);
    }
}

void LiveGenerator::process_store_op(const StoreOperation& operation, const InstructionOperands& operands) {
    using enum StoreOpType;
    const auto offset = immediate(OperandKind::ImmS16, operands);
    if (!offset) return;
    const auto store_double = [&] { // in rdx; the upper word comes first
        a.rol(rdx, 32);
        a.mov(memory(operands.rs, *offset, 8), rdx);
    };
    switch (operation.type) {
    case SD: a.mov(rdx, cache.get(operands.rt)); return store_double();
    case SDC1: a.movq(rdx, cache.get_float(operands.ft, true)); return store_double();
    case SW: {
        // The word is fetched first; memory asks the cache again, but what get_word returned
        // outlasts that.
        const Gpd word = cache.get_word(operands.rt);
        a.mov(memory(operands.rs, *offset, 4), word);
        return;
    }
    case SWC1:
        // lower_word names a place in memory, and the host can't move from memory to memory, so
        // the word goes through edx.
        a.mov(edx, lower_word(operands.ft));
        a.mov(memory(operands.rs, *offset, 4), edx);
        return;
    case SH: {
        const Gpw half = cache.get_word(operands.rt).r16();
        a.mov(memory(operands.rs, *offset, 2), half);
        return;
    }
    case SB: {
        const Gpb byte = cache.get_word(operands.rt).r8();
        a.mov(memory(operands.rs, *offset, 1), byte);
        return;
    }
    case SWL: return access_partially({.loads = false, .left = true, .size = 4}, *offset, operands);
    case SWR: return access_partially({.loads = false, .left = false, .size = 4}, *offset, operands);
    case SDL: return access_partially({.loads = false, .left = true, .size = 8}, *offset, operands);
    case SDR: return access_partially({.loads = false, .left = false, .size = 8}, *offset, operands);
    }
}

} // namespace N64Trelix

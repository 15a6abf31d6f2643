/// What the specialiser knows of SPIR-V's instructions: where their operands are.
#pragma once

#define SPV_ENABLE_UTILITY_CODE
#include <spirv/unified1/spirv.hpp11>

#include <cstdint>

namespace Ulvo {

constexpr spv::Op opcodeOf(uint32_t firstWord) { return spv::Op(firstWord & 0xFFFF); }
constexpr uint32_t wordCountOf(uint32_t firstWord) { return firstWord >> 16; }
constexpr uint32_t firstWordOf(spv::Op op, uint32_t wordCount) { return wordCount << 16 | uint32_t(op); }

constexpr bool isTerminator(spv::Op op) { return op >= spv::Op::OpBranch && op <= spv::Op::OpUnreachable; }

/// Operands that are ids, or labels, from one word on.
struct SpirvOperands {
    static constexpr uint8_t all = 0xFF;

    uint8_t firstWord = 0, count = 0, step = 1;
    uint8_t literal = 0; // the operand, counted from 1, that is a number or a name instead
};

struct SpirvInstruction {
    bool supported = false;
    bool hasResult = false, hasType = false;
    SpirvOperands ids, labels;

    uint32_t resultWord() const { return hasType ? 2 : 1; }
};

const SpirvInstruction& describe(spv::Op op);

/// Calls `visit` with a reference to each of the operands in turn.
template <typename Word, typename Visit>
void forEachOperand(Word* instruction, const SpirvOperands& operands, Visit visit) {
    const uint32_t end = wordCountOf(instruction[0]);
    uint32_t word = operands.firstWord;
    for (uint32_t operand = 1; word < end && (operands.count == SpirvOperands::all || operand <= operands.count);
         operand++) {
        if (operand != operands.literal) {
            visit(instruction[word]);
        } else if (opcodeOf(instruction[0]) == spv::Op::OpEntryPoint) {
            while (word < end && instruction[word] >> 24 != 0) word++; // the name's last word holds its final zero
        }
        word += operands.step;
    }
}

} // namespace Ulvo

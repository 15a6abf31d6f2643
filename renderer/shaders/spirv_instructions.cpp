/*
 * Builds a table, indexed by opcode, of which words of an instruction are ids and which are
 * labels, and whether the specialiser can handle the instruction at all. describe() looks opcodes
 * up in it, and forEachOperand() walks an instruction by the entry it is given. Word 0 holds the
 * opcode and the length; a type and a result, if both are present, fill words 1 and 2.
 */
#include "renderer/shaders/spirv_instructions.hpp"

#include <array>
#include <initializer_list>

namespace Ulvo {

using spv::Op;

static std::array<SpirvInstruction, 512> makeTable() {
    constexpr uint8_t all = SpirvOperands::all;
    std::array<SpirvInstruction, 512> table;
    // Set for every opcode, since parsing looks for results before it asks whether the instruction
    // is supported.
    for (uint32_t i = 0; i < table.size(); i++) spv::HasResultAndType(Op(i), &table[i].hasResult, &table[i].hasType);

    // An entry's ids are replaced whole, so a later call wins over an earlier one. That is why
    // ranges go first below and their exceptions follow.
    const auto add = [&](SpirvOperands ids, std::initializer_list<Op> ops) {
        for (const Op op : ops) {
            table[uint32_t(op)].supported = true;
            table[uint32_t(op)].ids = ids;
        }
    };
    const auto addRange = [&](SpirvOperands ids, Op first, Op last) {
        for (uint32_t op = uint32_t(first); op <= uint32_t(last); op++) add(ids, {Op(op)});
    };

    add({}, {Op::OpUndef,         Op::OpSource,      Op::OpName,         Op::OpMemberName,   Op::OpExtension,
             Op::OpExtInstImport, Op::OpMemoryModel, Op::OpCapability,   Op::OpTypeVoid,     Op::OpTypeBool,
             Op::OpTypeInt,       Op::OpTypeFloat,   Op::OpTypeMatrix,   Op::OpTypeSampler,  Op::OpConstantTrue,
             Op::OpConstantFalse, Op::OpConstant,    Op::OpConstantNull, Op::OpSpecConstant, Op::OpFunctionParameter,
             Op::OpFunctionEnd});
    // Word 3 is the instruction set, word 4 the number of the instruction in it, and ids follow.
    add({.firstWord = 3, .count = all, .literal = 2}, {Op::OpExtInst});
    add({.firstWord = 2, .count = all, .literal = 2}, {Op::OpEntryPoint});
    add({.firstWord = 1, .count = 1}, {Op::OpExecutionMode, Op::OpDecorate, Op::OpMemberDecorate});
    add({.firstWord = 2, .count = 1},
        {Op::OpTypeVector, Op::OpTypeMatrix, Op::OpTypeImage, Op::OpTypeSampledImage, Op::OpTypeRuntimeArray});
    add({.firstWord = 2, .count = 2}, {Op::OpTypeArray});
    add({.firstWord = 2, .count = all}, {Op::OpTypeStruct, Op::OpTypeFunction});
    add({.firstWord = 3, .count = 1},
        {Op::OpTypePointer, Op::OpLoad, Op::OpCompositeExtract, Op::OpCopyObject, Op::OpTranspose, Op::OpImage,
         Op::OpImageQueryLevels, Op::OpConvertFToU, Op::OpConvertFToS, Op::OpConvertSToF, Op::OpConvertUToF,
         Op::OpBitcast, Op::OpAny, Op::OpAll, Op::OpDPdx, Op::OpDPdy, Op::OpFwidth, Op::OpCopyLogical});
    add({.firstWord = 3, .count = all},
        {Op::OpConstantComposite, Op::OpFunctionCall, Op::OpAccessChain, Op::OpCompositeConstruct});
    add({.firstWord = 4, .count = 1}, {Op::OpFunction, Op::OpVariable});
    add({.firstWord = 1, .count = 2}, {Op::OpStore});
    add({.firstWord = 3, .count = 2},
        {Op::OpVectorShuffle, Op::OpCompositeInsert, Op::OpSampledImage, Op::OpImageQuerySizeLod});

    // The third operand, word 5, is the mask of image operands; the next group has one more
    // operand before it, so there it is word 6.
    addRange({.firstWord = 3, .count = all, .literal = 3}, Op::OpImageSampleImplicitLod, Op::OpImageRead);
    add({.firstWord = 3, .count = all, .literal = 4},
        {Op::OpImageSampleDrefImplicitLod, Op::OpImageSampleDrefExplicitLod, Op::OpImageSampleProjDrefImplicitLod,
         Op::OpImageSampleProjDrefExplicitLod, Op::OpImageGather, Op::OpImageDrefGather});
    add({.firstWord = 1, .count = all, .literal = 4}, {Op::OpImageWrite});

    addRange({.firstWord = 3, .count = 2}, Op::OpSNegate, Op::OpSMulExtended);
    addRange({.firstWord = 3, .count = 2}, Op::OpLogicalEqual, Op::OpFUnordGreaterThanEqual);
    addRange({.firstWord = 3, .count = 2}, Op::OpShiftRightLogical, Op::OpBitCount);
    add({.firstWord = 3, .count = 1},
        {Op::OpSNegate, Op::OpFNegate, Op::OpLogicalNot, Op::OpNot, Op::OpBitReverse, Op::OpBitCount});
    // Without this OpSelect would keep the range's two operands and its third would go unseen.
    add({.firstWord = 3, .count = 3}, {Op::OpSelect, Op::OpBitFieldSExtract, Op::OpBitFieldUExtract});
    add({.firstWord = 3, .count = 4}, {Op::OpBitFieldInsert});

    addRange({}, Op::OpPhi, Op::OpUnreachable);
    // Values are in words 3, 5, 7 and so on; the parent labels between them are handled by the
    // specialiser itself.
    add({.firstWord = 3, .count = all, .step = 2}, {Op::OpPhi});
    add({.firstWord = 1, .count = 1}, {Op::OpBranchConditional, Op::OpSwitch, Op::OpReturnValue});

    const auto addLabels = [&](Op op, SpirvOperands labels) { table[uint32_t(op)].labels = labels; };
    addLabels(Op::OpLoopMerge, {.firstWord = 1, .count = 2});
    addLabels(Op::OpSelectionMerge, {.firstWord = 1, .count = 1});
    addLabels(Op::OpBranch, {.firstWord = 1, .count = 1});
    addLabels(Op::OpBranchConditional, {.firstWord = 2, .count = 2});
    // The default is in word 2 and the cases' labels in 4, 6 and so on, past literals of one word
    // each.
    addLabels(Op::OpSwitch, {.firstWord = 2, .count = all, .step = 2});
    return table;
}

// Opcodes past the table get an entry that isn't supported. References stay valid, as both objects
// are static.
const SpirvInstruction& describe(Op op) {
    static const auto table = makeTable();
    static const SpirvInstruction unknown;
    return uint32_t(op) < table.size() ? table[uint32_t(op)] : unknown;
}

} // namespace Ulvo

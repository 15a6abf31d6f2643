/*
 * Makes variants of a SPIR-V shader with specialization constants fixed and the code that they
 * switch off removed. SpirvShader::parse() finds the instructions, links definitions to users and
 * branches to labels, and sorts the instructions by these edges. specializeSpirv() then works on a
 * copy of the words: it patches constants, evaluates instructions in the sorted order, folds
 * branches, drops blocks and values that lost their last use, trims phis and closes the gaps. It
 * only reads the parsed shader, so one parse serves many variants.
 */
#include "renderer/shaders/spirv_specialiser.hpp"

#include "renderer/shaders/spirv_instructions.hpp"

#include <spirv-tools/libspirv.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <numeric>
#include <string>

namespace Ulvo {

using spv::Op;

static constexpr uint32_t none = SpirvShader::none;
static constexpr uint32_t headerWords = 5;
static constexpr uint32_t newestVersion = 0x10600;

[[gnu::format(printf, 1, 2)]] static bool fail(const char* format, ...) {
    va_list values;
    va_start(values, format);
    std::vfprintf(stderr, format, values);
    va_end(values);
    return false;
}

static std::string nameOf(Op op) {
    const std::string name = spvOpcodeString(uint32_t(op));
    return name == "unknown" ? "Unknown" : "Op" + name;
}

// Each step needs what the one before it filled in, and the first failure ends the chain. The
// members are then partly filled and no use for specialising.
bool SpirvShader::parse(const uint32_t* data, std::size_t byteSize) {
    *this = {};
    words = {data, byteSize / sizeof(uint32_t)};
    std::vector<Edge> edges;
    return parseWords(byteSize) && processInstructions(edges) && sortInstructions(edges);
}

bool SpirvShader::parseWords(std::size_t byteSize) {
    if (byteSize < headerWords * sizeof(uint32_t)) return fail("Not enough words in SPIR-V.\n");
    if (words[0] != spv::MagicNumber) return fail("Invalid SPIR-V Magic Number on header.\n");
    if (words[1] > newestVersion)
        return fail("SPIR-V Version is too new for the library. Max version for the library is 0x%X.\n", newestVersion);
    const uint32_t bound = words[3];

    results.assign(bound, none);
    for (uint32_t word = headerWords; word < words.size();) {
        const Op op = opcodeOf(words[word]);
        const uint32_t wordCount = wordCountOf(words[word]);
        const SpirvInstruction& instruction = describe(op);
        // At least 1, so a word count of 0 fails here and can't stall the loop. With a result in
        // word 2 the least is 3, which keeps the read of the id inside the instruction.
        const uint32_t leastCount = instruction.hasResult ? instruction.resultWord() + 1 : 1;
        if (wordCount < leastCount || wordCount > words.size() - word)
            return fail("SPIR-V Parsing error. Invalid word count: %u.\n", wordCount);

        const uint32_t index = uint32_t(instructions.size());
        instructions.push_back(word);
        if (instruction.hasResult) {
            const uint32_t id = words[word + instruction.resultWord()];
            if (id >= bound) return fail("SPIR-V Parsing error. Invalid Result ID: %u.\n", id);
            results[id] = index;
        }
        if (op == Op::OpDecorate || op == Op::OpMemberDecorate) decorations.push_back(index);
        if (op == Op::OpPhi) phis.push_back(index);
        word += wordCount;
    }
    return true;
}

// An edge means that `from` has to be handled before `to`. Definitions point to their users, but
// branches and merges point to the labels they name, so a label's in-degree counts the ways into
// its block, while a value's user count counts its uses.
bool SpirvShader::processInstructions(std::vector<Edge>& edges) {
    const uint32_t bound = uint32_t(results.size());
    const auto definition = [&](uint32_t id) { return id < bound ? results[id] : none; };
    bool hasSwitch = false;

    for (uint32_t index = 0; index < instructions.size(); index++) {
        const uint32_t* instruction = &words[instructions[index]];
        const Op op = opcodeOf(instruction[0]);
        const uint32_t wordCount = wordCountOf(instruction[0]);
        const SpirvInstruction& description = describe(op);
        if (!description.supported) return fail("%s is not supported yet.\n", nameOf(op).c_str());

        if (description.hasType) {
            const uint32_t type = instruction[1];
            if (type >= bound) return fail("SPIR-V Parsing error. Invalid Type ID: %u.\n", type);
            if (results[type] == none) return fail("SPIR-V Parsing error. Result %u is not valid.\n", type);
            // Counts as a use that releaseUses() never gives back, because the described ids leave
            // out the type word. A type that a result was made with therefore stays.
            edges.push_back({results[type], index});
            // The first integer constant is kept as the selector for folded switches.
            if (op == Op::OpConstant && switchConstant == none &&
                opcodeOf(words[instructions[results[type]]]) == Op::OpTypeInt)
                switchConstant = instruction[2];
        }

        bool valid = true;
        forEachOperand(instruction, description.ids, [&](uint32_t id) {
            if (!valid) return;
            if (id >= bound) valid = fail("SPIR-V Parsing error. Invalid Operand ID: %u.\n", id);
            else if (results[id] == none) valid = fail("SPIR-V Parsing error. Result %u is not valid.\n", id);
            else edges.push_back({results[id], index});
        });
        forEachOperand(instruction, description.labels, [&](uint32_t id) {
            if (!valid) return;
            if (definition(id) == none) valid = fail("SPIR-V Parsing error. Invalid Operand ID: %u.\n", id);
            else edges.push_back({index, results[id]});
        });
        if (!valid) return false;

        // The target, word 1, was checked as an operand above. The bound also limits how far the
        // table can grow: SpecIds 0 and 3 alone make four entries.
        if (op == Op::OpDecorate && wordCount > 3 && instruction[2] == uint32_t(spv::Decoration::SpecId)) {
            const uint32_t specId = instruction[3];
            if (specId >= bound) return fail("SPIR-V Parsing error. Invalid Operand ID: %u.\n", specId);
            if (specId >= specConstants.size()) specConstants.resize(specId + 1);
            specConstants[specId] = {results[instruction[1]], index};
        }
        if (op == Op::OpSwitch) hasSwitch = true;
        if (op == Op::OpPhi) {
            // Parents sit in words 4, 6 and so on. Their edges put the phi after the labels of its
            // parent blocks.
            for (uint32_t word = 4; word < wordCount; word += 2) {
                const uint32_t parent = instruction[word];
                if (definition(parent) == none) return fail("SPIR-V Parsing error. Invalid Parent ID: %u.\n", parent);
                edges.push_back({results[parent], index});
            }
        }
    }
    if (hasSwitch && switchConstant == none)
        return fail("Unable to find an OpConstantInt to use as replacement for switches. Adding this instruction "
                    "automatically is not supported yet.\n");
    return true;
}

bool SpirvShader::sortInstructions(const std::vector<Edge>& edges) {
    const std::size_t count = instructions.size();
    inDegrees.assign(count, 0);
    userCounts.assign(count, 0);
    for (const Edge& edge : edges) {
        userCounts[edge.from]++;
        inDegrees[edge.to]++;
    }

    // The users of instruction i start at users[firstUser[i]] and end before firstUser[i + 1].
    // User counts 2, 0, 3 give the starts 0, 2, 2, 5, and nextPlace moves on from each start as
    // the list is filled.
    std::vector<uint32_t> firstUser(count + 1, 0), users(edges.size());
    std::partial_sum(userCounts.begin(), userCounts.end(), firstUser.begin() + 1);
    std::vector<uint32_t> nextPlace = firstUser;
    for (const Edge& edge : edges) users[nextPlace[edge.from]++] = edge.to;

    // Levels are longer than any way that leads to an instruction.
    std::vector<uint32_t> level(count, 0), missing = inDegrees;
    for (uint32_t index = 0; index < count; index++)
        if (missing[index] == 0) order.push_back(index);
    // `order` is also the queue: an instruction enters it once the last one that it depends on is
    // done.
    for (std::size_t done = 0; done < order.size(); done++) {
        const uint32_t index = order[done];
        for (uint32_t place = firstUser[index]; place < firstUser[index + 1]; place++) {
            const uint32_t user = users[place];
            level[user] = std::max(level[user], level[index] + 1);
            if (--missing[user] == 0) order.push_back(user);
        }
    }
    // Instructions on a cycle, or behind one, never enter the queue. A loop whose phi takes a
    // value computed from that phi makes such a cycle.
    if (order.size() < count)
        return fail(
            "Sorting shader failed, possibly due to a cyclic dependency in the instruction graph (possibly from "
            "loop operations).\n");
    // Along every edge the level rises, so this order still puts definitions before users; within
    // a level the order of the shader is kept.
    std::sort(order.begin(), order.end(),
              [&](uint32_t a, uint32_t b) { return level[a] != level[b] ? level[a] < level[b] : a < b; });
    return true;
}

namespace {

struct Resolution {
    enum State : uint32_t { Unresolved, Known, AtRunTime };

    // `value` counts only while this is Known, and is 1 or 0 for a boolean.
    State state = Unresolved;
    uint32_t value = 0;
};

// One specialisation. Removed instructions are filled with `removed` and stay in place until the end.
class Specialiser {
public:
    bool run(const SpirvShader& source, std::span<const SpirvSpecConstant> constants, std::vector<uint32_t>& output,
             bool removeDeadCode);

private:
    static constexpr uint32_t removed = UINT32_MAX;

    bool patch(const SpirvSpecConstant& constant);
    bool resolveAll();
    bool resolve(uint32_t* instruction, Resolution& result);
    Resolution evaluate(const uint32_t* instruction) const;
    void foldBranch(uint32_t index);
    void foldSwitch(uint32_t* instruction, uint32_t selector);
    void dropBlockEdge(uint32_t label);
    void releaseUses();
    bool fixPhi(uint32_t index);
    void compact(bool removeDeadCode);

    // Takes an index into shader->instructions, not an id. The offsets hold because the copy keeps
    // its layout until compact().
    uint32_t* at(uint32_t index) { return words->data() + shader->instructions[index]; }
    const uint32_t* at(uint32_t index) const { return words->data() + shader->instructions[index]; }
    bool isRemoved(uint32_t index) const { return at(index)[0] == removed; }
    // Only for instructions that aren't removed yet: a removed one would read as 65535 words long.
    static void remove(uint32_t* instruction) { std::fill_n(instruction, wordCountOf(instruction[0]), removed); }

    const SpirvShader* shader = nullptr;
    std::vector<uint32_t>* words = nullptr;

    // Kept between runs for their memory.
    std::vector<uint32_t> remainingInDegrees; // of a label: the branches that still lead to it
    std::vector<uint32_t> remainingUses;
    std::vector<Resolution> resolution;            // by id
    std::vector<uint32_t> deadLabels, releasedIds; // still to be dealt with
};

bool Specialiser::run(const SpirvShader& source, std::span<const SpirvSpecConstant> constants,
                      std::vector<uint32_t>& output, bool removeDeadCode) {
    shader = &source;
    words = &output;
    output.assign(source.words.begin(), source.words.end());
    remainingInDegrees = source.inDegrees;
    remainingUses = source.userCounts;
    resolution.assign(source.results.size(), {});

    for (const SpirvSpecConstant& constant : constants)
        if (!patch(constant)) return false;
    if (removeDeadCode) {
        if (!resolveAll()) return false;
        // A decoration counts as a use of its target, so releaseUses() leaves decorated values
        // alone and they go only with their block. Their decorations have to follow, as SPIR-V
        // wants the target of a decoration defined.
        for (const uint32_t decoration : source.decorations)
            if (!isRemoved(decoration) && isRemoved(source.results[at(decoration)[1]])) remove(at(decoration));
    }
    // Branches folded after a phi was visited may have cut off more of its parents.
    for (const uint32_t phi : source.phis)
        if (!isRemoved(phi) && !fixPhi(phi)) return false;
    compact(removeDeadCode);
    return true;
}

bool Specialiser::patch(const SpirvSpecConstant& constant) {
    if (constant.specId >= shader->specConstants.size()) return true;
    const SpirvShader::SpecConstant place = shader->specConstants[constant.specId];
    if (place.instruction == none) return true;

    uint32_t* instruction = at(place.instruction);
    const uint32_t wordCount = wordCountOf(instruction[0]);
    switch (opcodeOf(instruction[0])) {
    case Op::OpSpecConstantTrue:
    case Op::OpSpecConstantFalse: {
        const bool value = !constant.values.empty() && constant.values[0] != 0;
        instruction[0] = firstWordOf(value ? Op::OpConstantTrue : Op::OpConstantFalse, wordCount);
        break;
    }
    case Op::OpSpecConstant:
        if (wordCount < 4) return fail("Optimization error. Specialization constant has less words than expected.\n");
        // Opcode, type and result take 3 words, so a 32-bit constant of 4 words wants one value
        // and a 64-bit one two.
        if (constant.values.size() != wordCount - 3)
            return fail(
                "Optimization error. Value count for specialization constant %u differs from the expected size.\n",
                constant.specId);
        // From here on it is a plain constant, so a second value for the same SpecId ends in the
        // default case and fails.
        instruction[0] = firstWordOf(Op::OpConstant, wordCount);
        std::copy(constant.values.begin(), constant.values.end(), instruction + 3);
        break;
    default: return fail("Optimization error. Can't patch opCode %u.\n", uint32_t(opcodeOf(instruction[0])));
    }
    remove(at(place.decoration));
    return true;
}

// The sorted order has operands resolved before the instructions that use them. Known values
// aren't written back into the shader; they serve to decide branches and switches.
bool Specialiser::resolveAll() {
    for (const uint32_t index : shader->order) {
        if (isRemoved(index)) continue;
        const Op op = opcodeOf(at(index)[0]);
        const SpirvInstruction& description = describe(op);
        if (description.hasResult) {
            // Trimmed first, since a phi with a single parent left takes on that parent's value.
            if (op == Op::OpPhi && !fixPhi(index)) return false;
            uint32_t* instruction = at(index);
            if (!resolve(instruction, resolution[instruction[description.resultWord()]])) return false;
        } else if (op == Op::OpBranchConditional || op == Op::OpSwitch) {
            foldBranch(index);
        }
    }
    return true;
}

// One operand that is known only at run time makes the result so too, even for a logical AND with
// a known false.
bool Specialiser::resolve(uint32_t* instruction, Resolution& result) {
    const Op op = opcodeOf(instruction[0]);
    bool atRunTime = false;
    uint32_t unsolved = none;
    forEachOperand(instruction, describe(op).ids, [&](uint32_t id) {
        if (resolution[id].state == Resolution::AtRunTime) atRunTime = true;
        if (resolution[id].state == Resolution::Unresolved && op != Op::OpPhi && unsolved == none) unsolved = id;
    });
    if (unsolved != none) return fail("Error in resolution of the operations. Operand %u was not solved.\n", unsolved);
    result = atRunTime ? Resolution{Resolution::AtRunTime} : evaluate(instruction);
    return true;
}

// Called only when no operand waits for run time. The operands are read through lambdas because
// word 3 isn't an id in every case; in OpConstant it is the value.
Resolution Specialiser::evaluate(const uint32_t* instruction) const {
    const auto operand = [&](uint32_t number) { return resolution[instruction[3 + number]]; };
    const auto a = [&] { return operand(0).value; };
    const auto b = [&] { return operand(1).value; };
    const auto known = [](uint32_t value) { return Resolution{Resolution::Known, value}; };
    const Resolution atRunTime{Resolution::AtRunTime};

    switch (opcodeOf(instruction[0])) {
    case Op::OpConstantTrue: return known(1);
    case Op::OpConstantFalse: return known(0);
    case Op::OpConstant: {
        const uint32_t* type = at(shader->results[instruction[1]]);
        return opcodeOf(type[0]) == Op::OpTypeInt && type[2] == 32 ? known(instruction[3]) : atRunTime;
    }
    case Op::OpBitcast: return known(a());
    case Op::OpIAdd: return known(a() + b());
    case Op::OpISub: return known(a() - b());
    case Op::OpIMul: return known(a() * b());
    case Op::OpUDiv: return b() != 0 ? known(a() / b()) : atRunTime;
    case Op::OpSDiv:
        // Neither quotient is defined, so the division is left in the shader. Others round towards
        // zero: -7 / 2 gives -3.
        if (b() == 0 || (a() == 0x80000000 && b() == UINT32_MAX)) return atRunTime;
        return known(uint32_t(int32_t(a()) / int32_t(b())));
    case Op::OpLogicalEqual: return known((a() != 0) == (b() != 0));
    case Op::OpLogicalNotEqual: return known((a() != 0) != (b() != 0));
    case Op::OpLogicalOr: return known(a() != 0 || b() != 0);
    case Op::OpLogicalAnd: return known(a() != 0 && b() != 0);
    case Op::OpLogicalNot: return known(a() == 0);
    case Op::OpSelect: return operand(a() != 0 ? 1 : 2);
    case Op::OpIEqual: return known(a() == b());
    case Op::OpINotEqual: return known(a() != b());
    case Op::OpUGreaterThan: return known(a() > b());
    case Op::OpUGreaterThanEqual: return known(a() >= b());
    case Op::OpULessThan: return known(a() < b());
    case Op::OpULessThanEqual: return known(a() <= b());
    case Op::OpSGreaterThan: return known(int32_t(a()) > int32_t(b()));
    case Op::OpSGreaterThanEqual: return known(int32_t(a()) >= int32_t(b()));
    case Op::OpSLessThan: return known(int32_t(a()) < int32_t(b()));
    case Op::OpSLessThanEqual: return known(int32_t(a()) <= int32_t(b()));
    // % binds tighter than >>, so a shift by 33 shifts by 1; C++ leaves shifts by 32 or more
    // undefined.
    case Op::OpShiftRightLogical: return known(a() >> b() % 32);
    case Op::OpShiftRightArithmetic: return known(uint32_t(int32_t(a()) >> b() % 32));
    case Op::OpShiftLeftLogical: return known(a() << b() % 32);
    case Op::OpBitwiseOr: return known(a() | b());
    case Op::OpBitwiseXor: return known(a() ^ b());
    case Op::OpBitwiseAnd: return known(a() & b());
    case Op::OpNot: return known(~a());
    case Op::OpPhi: return wordCountOf(instruction[0]) == 5 ? operand(0) : atRunTime;
    default: return atRunTime;
    }
}

void Specialiser::foldBranch(uint32_t index) {
    uint32_t* instruction = at(index);
    const uint32_t condition = instruction[1];
    if (resolution[condition].state != Resolution::Known) return;
    const uint32_t value = resolution[condition].value;

    if (opcodeOf(instruction[0]) == Op::OpSwitch) {
        foldSwitch(instruction, value);
    } else {
        const uint32_t taken = instruction[value != 0 ? 2 : 3], dead = instruction[value != 0 ? 3 : 2];
        remove(instruction);
        uint32_t merge = none;
        // A selection merge has to be followed by a conditional branch or a switch, so it goes and
        // the new branch takes its place. A loop merge stays, as it may precede a plain branch.
        if (!isRemoved(index - 1) && opcodeOf(at(index - 1)[0]) == Op::OpSelectionMerge) {
            instruction = at(index - 1);
            merge = instruction[1];
            remove(instruction);
        }
        instruction[0] = firstWordOf(Op::OpBranch, 2);
        instruction[1] = taken;
        dropBlockEdge(dead);
        // The merge instruction held one way into the merge block. Take an if without an else: its
        // merge label starts at 3, from the merge, the branch and the end of the body. A false
        // condition removes the body and with it the body's branch, this call takes the merge's
        // share, and 1 is left.
        if (merge != none) dropBlockEdge(merge);
    }
    releasedIds.push_back(condition);
    releaseUses();
}

// A switch with nothing but a default; its selector has to be some integer.
void Specialiser::foldSwitch(uint32_t* instruction, uint32_t selector) {
    const uint32_t wordCount = wordCountOf(instruction[0]);
    std::vector<uint32_t> dead;
    uint32_t taken = none;
    // Literals take one word, as only 32-bit integers become Known. With cases 3 and 7 and a
    // selector of 7, the label of 3 and the default are dead.
    for (uint32_t word = 3; word + 1 < wordCount; word += 2) {
        if (instruction[word] == selector) taken = instruction[word + 1];
        else dead.push_back(instruction[word + 1]);
    }
    if (taken != none) dead.push_back(instruction[2]);
    else taken = instruction[2];

    remove(instruction);
    instruction[0] = firstWordOf(Op::OpSwitch, 3);
    instruction[1] = shader->switchConstant;
    instruction[2] = taken;
    // The new use has to be counted, or releasing the constant's other uses would remove it.
    remainingUses[shader->results[shader->switchConstant]]++;
    for (const uint32_t label : dead) dropBlockEdge(label);
}

// Takes away one way into a block and, when it was the last, removes the block and goes on with
// the labels it led to. A label that several cases share loses one way per case.
void Specialiser::dropBlockEdge(uint32_t first) {
    deadLabels.push_back(first);
    while (!deadLabels.empty()) {
        uint32_t index = shader->results[deadLabels.back()];
        deadLabels.pop_back();
        if (remainingInDegrees[index] == 0 || --remainingInDegrees[index] > 0) continue;

        for (bool inBlock = true; inBlock && index < shader->instructions.size(); index++) {
            if (isRemoved(index)) continue;
            uint32_t* instruction = at(index);
            const Op op = opcodeOf(instruction[0]);
            forEachOperand(instruction, describe(op).labels, [&](uint32_t id) { deadLabels.push_back(id); });
            forEachOperand(instruction, describe(op).ids, [&](uint32_t id) { releasedIds.push_back(id); });
            remove(instruction);
            inBlock = !isTerminator(op);
        }
    }
    releaseUses();
}

// Each entry stands for one lost use. At the last one the definition goes and its own operands
// lose a use, so a comparison made only for a folded branch takes its inputs with it if nothing
// else reads them. Values that had no users from the start are never looked at.
void Specialiser::releaseUses() {
    while (!releasedIds.empty()) {
        const uint32_t index = shader->results[releasedIds.back()];
        releasedIds.pop_back();
        if (isRemoved(index) || --remainingUses[index] > 0) continue;
        forEachOperand(at(index), describe(opcodeOf(at(index)[0])).ids,
                       [&](uint32_t id) { releasedIds.push_back(id); });
        remove(at(index));
    }
}

// Keeps the values of those blocks that still lead here.
bool Specialiser::fixPhi(uint32_t index) {
    uint32_t block = index;
    while (block > 0 && (isRemoved(block) || opcodeOf(at(block)[0]) != Op::OpLabel)) block--;
    if (block == 0) return fail("Unable to find a label before OpPhi.\n");
    const uint32_t label = at(block)[1];

    // The parent block may live and yet branch elsewhere by now, so its terminator is looked up.
    // Removed slots are skipped because a folded branch may sit in the merge's place.
    const auto leadsHere = [&](uint32_t parentLabel) {
        uint32_t parent = shader->results[parentLabel];
        if (isRemoved(parent)) return false;
        while (parent < shader->instructions.size() && (isRemoved(parent) || !isTerminator(opcodeOf(at(parent)[0]))))
            parent++;
        if (parent == shader->instructions.size()) return false;
        bool found = false;
        forEachOperand(at(parent), describe(opcodeOf(at(parent)[0])).labels,
                       [&](uint32_t id) { found |= id == label; });
        return found;
    };

    uint32_t* phi = at(index);
    const uint32_t wordCount = wordCountOf(phi[0]);
    // Kept pairs move to the front in place; `end` never passes `word`, so nothing is overwritten
    // before it is read. A phi of two parents has 7 words, and 5 once one is cut.
    uint32_t end = 3;
    for (uint32_t word = 3; word + 1 < wordCount; word += 2) {
        const uint32_t value = phi[word], parent = phi[word + 1];
        if (leadsHere(parent)) {
            phi[end++] = value;
            phi[end++] = parent;
        } else {
            releasedIds.push_back(value);
        }
    }
    phi[0] = firstWordOf(Op::OpPhi, end);
    std::fill(phi + end, phi + wordCount, removed);
    releaseUses();
    return true;
}

// Instructions slide towards the front, so afterwards the shader's offsets no longer fit the
// output and at() can't be used. The header stays as it was, id bound included.
void Specialiser::compact(bool removeDeadCode) {
    auto end = words->begin() + headerWords;
    for (uint32_t index = 0; index < shader->instructions.size(); index++) {
        if (isRemoved(index)) continue;
        const uint32_t* instruction = at(index);
        const Op op = opcodeOf(instruction[0]);
        // Names aren't counted as uses, so they may speak of ids that are gone.
        if (removeDeadCode && (op == Op::OpSource || op == Op::OpName || op == Op::OpMemberName)) continue;
        end = std::copy_n(instruction, wordCountOf(instruction[0]), end);
    }
    words->erase(end, words->end());
}

} // namespace

// Each thread has its own Specialiser, whose buffers are reused from call to call, so several
// threads can work on one parsed shader with outputs of their own. After a failure the output
// holds a half-done copy.
bool specializeSpirv(const SpirvShader& shader, std::span<const SpirvSpecConstant> constants,
                     std::vector<uint32_t>& output, bool removeDeadCode) {
    static thread_local Specialiser specialiser;
    return specialiser.run(shader, constants, output, removeDeadCode);
}

} // namespace Ulvo

/*
 * Walks through the commands of a task and calls the handler that a table holds for each.
 * loadMicrocode() picks the table for display lists, while commands sent straight to the RDP use
 * the RDP's own. Both kinds of task begin in startTask(), and canGoOn() checks the cursor and the
 * work done so far before each command that their loops read. A null cursor ends a loop. An RDP
 * command cut off by the end of its buffer is kept in the state until the next call.
 */
#include "renderer/hle/display_list_interpreter.hpp"

#include "renderer/common/console_memory.hpp"
#include "renderer/hle/gbi_commands.hpp"
#include "renderer/hle/state.hpp"

#include <algorithm>

namespace Ulvo {
namespace {

// Limits that no game comes near, but lists that never end do.
constexpr size_t maxRecords = 0xFF00; // vertices refer to their transforms, lights and so on with 16 bits
constexpr size_t maxFramebufferPairs = 4096;
constexpr size_t maxLookAts = maxRecords / 4;
constexpr size_t maxVertices = 1 << 20;
constexpr uint64_t maxLoadWork = 1 << 26;

constexpr uint32_t detectionCost = 1000; // in commands

// True as soon as one list reaches its limit. It is asked only at every 64th command, so lists can
// grow past a limit in between; 0xFF00 leaves 256 numbers before 16 bits run out.
bool isFull(const State& state, const WorkloadDrawData& data) {
    const auto holds = [](size_t limit, const auto&... lists) { return ((lists.size() >= limit) || ...); };
    return holds(maxRecords, data.worldTransforms, data.viewProjTransforms, data.transformGroups, data.rspFogs,
                 data.rspLights, data.loadOperations, data.drawCallTiles) ||
           holds(maxFramebufferPairs, data.framebufferPairs) || holds(maxLookAts, data.rspLookAts) ||
           data.drawCallCount >= maxRecords ||
           holds(maxVertices, data.positions, data.rawPositions, data.faceIndices, data.positionModifiers) ||
           state.rdp.loadWork >= maxLoadWork;
}

} // namespace

void DisplayListInterpreter::loadMicrocode(uint32_t text, uint32_t data, bool taskStart) {
    state->flushDrawCall(); // which takes flags of the microcode that it was recorded under
    // Keeps bits 3 to 23, so that addresses differing only in the top byte or within 8 bytes count
    // as the same microcode: 0x80123457 becomes 0x123450.
    text &= 0xFFFFF8;
    data &= 0xFFFFF8;
    if (text != textAddress || data != dataAddress) {
        currentGBI = gbiManager.detect(state->rdram, text, data);
        if (currentGBI) state->rsp.setGBI(*currentGBI);
        // Remembered even when detection found nothing, so that an unknown microcode isn't
        // searched for again until the addresses change.
        textAddress = text;
        dataAddress = data;
        spend(detectionCost);
    }
    if (!currentGBI) return;
    // Runs even when the addresses are the same as before, since only the detection is skipped
    // then.
    if (const MicrocodeCallback callback = taskStart ? currentGBI->onTaskStart : currentGBI->onLoad) callback(*state);
}

void DisplayListInterpreter::startTask(uint32_t address) {
    state->displayListTimer.start();
    state->taskValue = address;
    ++state->displayListCount;
    state->returnStack.clear();
    state->checkFramebuffers();
    // The budget is per task. What spend() added before this point no longer counts.
    commandCount = otherWork = 0;
}

void DisplayListInterpreter::processDisplayList(uint32_t address, Cursor cursor) {
    startTask(address);
    while (cursor && currentGBI && canGoOn(cursor)) { // a list may have loaded a microcode that nobody knows
        state->command = cursor;
        const uint8_t byte = cursor->byte();
        if (extendedCommandByte != 0 && byte == extendedCommandByte) Commands::extended(*state, cursor);
        else if (const CommandHandler handler = currentGBI->handlers[byte]) handler(*state, cursor);
        // A handler leaves the cursor on the last word it used, or one before the target of a
        // jump. Null must stay null, or the loop would go on.
        if (cursor) ++cursor;
    }
    state->displayListTimer.end();
}

bool DisplayListInterpreter::canGoOn(Cursor& cursor) {
    // Handlers may read the two commands behind theirs.
    const Cursor last = reinterpret_cast<Cursor>(state->rdram + consoleMemorySize) - 3;
    // Has to come before anything reads the command. At last itself, the command and the two
    // behind it just fill the memory.
    if (cursor > last) {
        Commands::endTask(*state, cursor, "A display list that runs out of the console's memory was ended");
    } else if (++commandCount + otherWork > maxCommands) {
        leaveOutFrame(cursor, "A display list that doesn't end by itself was left out");
    } else if (commandCount % 64 == 0 && isFull(*state, state->drawData())) {
        leaveOutFrame(cursor, "A frame that draws more than any game could was left out");
    }
    return cursor;
}

/// Drawing all that such a list has could take many seconds, and the next frame may have it again.
void DisplayListInterpreter::leaveOutFrame(Cursor& cursor, const char* message) {
    Commands::endTask(*state, cursor, message);
    state->startRecording(state->drawData());
    state->resetTaskOverrides();
    state->resourceMaps.resetFrameStatistics();
}

void DisplayListInterpreter::processRDPCommands(uint32_t address, Cursor begin, Cursor end) {
    startTask(address);
    // An empty or null range still counts as a task, and startTask() leaves a waiting cut command
    // untouched.
    if (end && begin < end) runRDPCommands(begin, end);
    state->displayListTimer.end();
}

void DisplayListInterpreter::runRDPCommands(Cursor begin, Cursor end) {
    // The low six bits of the first byte: 0xE4 gives 0x24.
    const auto numberOf = [](Cursor cursor) { return cursor->byte() & 0x3F; };
    const auto run = [&](Cursor cursor) {
        state->command = cursor;
        if (const CommandHandler handler = state->rdp.rdpGBI->handlers[numberOf(cursor)]) handler(*state, cursor);
    };

    RDP::CutCommand& cut = state->rdp.cutCommand;
    // Completes the command left from earlier calls first. With 1 of 4 words held and 2 new ones,
    // 3 are held, 1 is missing and nothing runs yet; the next call brings the last word.
    if (cut.missing > 0) {
        const size_t taken = std::min(size_t(end - begin), cut.missing);
        std::copy_n(begin, taken, &cut.words[cut.held]);
        begin += taken;
        cut.held += taken;
        cut.missing -= taken;
        if (cut.missing > 0) return;
        run(cut.words.data());
    }

    for (Cursor cursor = begin; cursor && cursor < end && canGoOn(cursor);) {
        const int number = numberOf(cursor);
        if (extendedCommandByte != 0 && number == extendedCommandByte) {
            Commands::extended(*state, cursor);
            if (cursor) ++cursor;
            // The table of lengths doesn't apply to extended commands, which move the cursor
            // themselves.
            continue;
        }
        const size_t length = commandWordCounts[number], there = end - cursor;
        if (length > there) {
            // At least the first word is here, so the length is already known.
            std::copy(cursor, end, cut.words.begin());
            cut.held = there;
            cut.missing = length - there;
            return;
        }
        // The handler gets a copy of the cursor; only the length from the table moves this loop
        // on.
        run(cursor);
        cursor += length;
    }
}

} // namespace Ulvo

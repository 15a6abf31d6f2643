/// Runs any bytes as a display list. They lie everywhere in the console's memory, so that whatever address a command
/// has, more of them are there.
#pragma once

#include "renderer/common/console_memory.hpp"
#include "renderer/hle/display_list_interpreter.hpp"
#include "renderer/hle/frame_submission.hpp"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <span>

#define XXH_INLINE_ALL
#include <xxhash.h>

// One instance can run many lists. The memory is mapped once and refilled for each, while state
// and interpreter are made anew, so no run depends on an earlier one.
class DamagedLists {
public:
    // The size is both the longest input and the stretch after which memory repeats. The limit on
    // commands ends lists that jump in circles, which is easy when every address leads back into
    // the list.
    static constexpr size_t maxSize = 0x10000, maxCommands = 60'000;

    DamagedLists() {
        const int file = memfd_create("console memory", 0);
        // This reserves the addresses without access. The last maxSize bytes stay so, and a read
        // just past the console's memory crashes at once instead of finding something.
        void* place = mmap(nullptr, Ulvo::consoleMemorySize + maxSize, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        if (file < 0 || ftruncate(file, maxSize) != 0 || place == MAP_FAILED) std::abort();
        memory = static_cast<uint8_t*>(place);
        // The same file is mapped over the reserved range again and again, so a byte written at 5
        // is also at 0x10005. The console's memory must be a multiple of maxSize, or the last
        // stretch would cover part of the closed range.
        for (size_t at = 0; at < Ulvo::consoleMemorySize; at += maxSize)
            if (mmap(memory + at, maxSize, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_FIXED, file, 0) == MAP_FAILED)
                std::abort();
        // The mappings keep the file alive without its descriptor.
        close(file);
    }

    /// The first word says how: the microcode's family and flags, and which extended commands are on from the start.
    void run(std::span<const uint8_t> bytes) {
        using namespace Ulvo;
        uint32_t interrupts = 0;
        State state(memory, &interrupts, [] {});
        FrameSubmission submission(state);
        DisplayListInterpreter interpreter;
        interpreter.setState(&state);
        state.core.interpreter = &interpreter;
        state.rdp.setRDPGBI(interpreter.gbiManager);

        // Inputs shorter than eight bytes leave the remaining options zero.
        uint8_t options[8] = {};
        std::memcpy(options, bytes.data(), std::min(bytes.size(), sizeof options));
        // Clearing one stretch clears the whole console memory, as all of it is the same file.
        std::memset(memory, 0, maxSize);
        // The family is between 2 and 11: a first byte of 23 gives 2 + 3 = 5.
        const GBIDescriptor microcode{
            "Damaged",
            GBIFamily(2 + options[0] % 10),
            {.flagNoN = bool(options[1] & 1), .flagH = bool(options[1] & 2), .pointLighting = bool(options[1] & 4)}};
        // Memory is all zeros here, so any 64 bytes have this hash, and loadMicrocode recognizes
        // the microcode at address 8. The input may only be copied in after that, or the hash
        // would no longer match.
        const uint64_t hash = XXH3_64bits(memory, 64);
        interpreter.gbiManager.addMicrocode(microcode, 64, hash, 64, hash);
        interpreter.loadMicrocode(8, 8, true);
        interpreter.extendedCommandByte = options[2];
        interpreter.maxCommands = maxCommands;
        interpreter.gbiManager.allowNameDetection = options[1] & 32;
        UserConfiguration configuration;
        configuration.developerMode = options[1] & 8;
        state.core.userConfig = &configuration;

        std::memcpy(memory, bytes.data(), std::min(bytes.size(), maxSize));
        const auto commands = reinterpret_cast<Cursor>(memory);
        // Input beyond maxSize is cut, and an incomplete command at the end isn't counted.
        const size_t count = std::min(bytes.size(), maxSize) / sizeof *commands;
        // The first command holds the options, so the parts begin at 1 or later. With options[3]
        // at 9 and three commands, min(10, 3) leaves the second part empty.
        const size_t second = std::min<size_t>(1 + options[3], count); // where the second part begins
        // RDP commands come as a range, and splitting it in two can part a command from its
        // remaining words. A display list has no given end and runs until it ends itself or
        // reaches the limit.
        if (options[1] & 16) {
            interpreter.processRDPCommands(8, commands + 1, commands + second);
            interpreter.processRDPCommands(8, commands + second, commands + count);
        } else {
            interpreter.processDisplayList(8, commands + 1);
        }
        finishFrame(state, submission);
        // Only the RSP starts anew. What the RDP and the resource maps kept from the first frame
        // meets the second part.
        state.rsp.reset();
        interpreter.processDisplayList(8, commands + second);
        finishFrame(state, submission);
    }

private:
    static void require(bool condition, const char* what) {
        if (condition) return;
        // Aborting makes a broken rule look like a crash to whatever runs the lists, and the
        // message says which rule it was.
        std::fprintf(stderr, "A recording with bad %s\n", what);
        std::abort();
    }

    /// As the renderer does, but for what needs a GPU.
    static void finishFrame(Ulvo::State& state, Ulvo::FrameSubmission& submission) {
        submission.submitList();
        // This comes before the textures are resolved, so that a bad index is named here and not
        // followed there.
        check(state);
        // The cursors start once per frame and not per pair, since loads and tiles are counted
        // through the whole frame.
        uint32_t loadCursor = 0, tileCursor = 0;
        for (Ulvo::FramebufferPair& pair : state.drawData().framebufferPairs)
            submission.resolvePairTextures(pair, loadCursor, tileCursor);
        ++state.frameCounter;
        state.startRecording(state.drawData());
        state.resourceMaps.beginFrame();
        state.resourceMaps.resetFrameStatistics();
    }

    /// What the GPU relies on: every index leads to something.
    static void check(Ulvo::State& state) {
        using namespace Ulvo;
        const WorkloadDrawData& data = state.drawData();

        const auto isBelow = [](const auto& indices, size_t size) {
            // Converting to size_t turns a negative index into a huge one, which fails too.
            return std::ranges::all_of(indices, [size](size_t index) { return index < size; });
        };
        const size_t vertices = data.positions.size();
        require(isBelow(data.faceIndices, vertices), "face indices");
        require(isBelow(data.worldIndices, data.worldTransforms.size()), "world indices");
        require(isBelow(data.viewProjIndices, data.viewProjTransforms.size()), "view indices");
        require(isBelow(data.worldGroupIndices, data.transformGroups.size()), "group indices");
        require(isBelow(data.viewProjGroupIndices, data.transformGroups.size()), "group indices of views");
        // The index may equal the count: with two fogs 0, 1 and 2 are all valid.
        require(isBelow(data.fogIndices, data.rspFogs.size() + 1), "fog indices");
        require(data.rspViewports.size() == data.viewProjTransforms.size(), "viewports");
        for (size_t i = 0; i < vertices; ++i) {
            // Index and count together must stay within the lights: index 3 with two lights needs
            // five. A vertex without lights may point just past the last.
            require(data.lightIndices[i] + data.lightCounts[i] <= data.rspLights.size(), "light indices");
            // The two lowest bits aren't part of the index, so 7 means entry 1 and needs two
            // entries. Zero is valid even when there are none.
            require(data.lookAtIndices[i] == 0 || data.lookAtIndices[i] / 4 < data.rspLookAts.size(),
                    "look-at indices");
        }
        // Here too the lowest two bits don't belong to the vertex.
        for (const VertexModification& change : data.positionModifiers)
            require(change.code / 4 < vertices, "vertex modifications");

        // Draw calls with indices and those with raw positions are summed apart. The sums must
        // match the arrays exactly, so that no element is left over or used by two draw calls
        // unnoticed.
        size_t indexed = 0, raw = 0;
        for (const FramebufferPair& pair : data.framebufferPairs)
            for (const Projection& projection : pair.projections)
                for (const DrawCall& drawCall : projection.drawCalls) {
                    // Without tiles the index isn't used and may be anything.
                    require(drawCall.rdpTileCount == 0 ||
                                drawCall.rdpTileIndex + drawCall.rdpTileCount <= data.rdpTiles.size(),
                            "tiles of a draw call");
                    require(drawCall.loadOpStart + drawCall.loadOpCount <= data.loadOperations.size(),
                            "loads of a draw call");
                    (projection.usesFaceIndices() ? indexed : raw) += 3 * drawCall.triangleCount;
                }
        require(indexed == data.faceIndices.size(), "counts of triangles");
        require(raw == data.rawPositions.size(), "counts of rectangles");
        require(data.rdpTiles.size() == data.drawCallTiles.size(), "counts of tiles");
    }

    uint8_t* memory;
};

/// A console without a game and a renderer without a GPU: memory, a microcode that nobody runs, and lists of commands.
#pragma once

#include "renderer/common/console_memory.hpp"
#include "renderer/hle/display_list_interpreter.hpp"
#include "renderer/hle/frame_submission.hpp"

#include <sys/mman.h>

#include <cstdint>
#include <cstring>
#include <span>
#include <stdexcept>
#include <string_view>
#include <vector>

#define XXH_INLINE_ALL
#include <xxhash.h>

/// All that can be read of the console's memory, with a guard behind it. Pages are made when they are touched.
class FakeMemory {
public:
    FakeMemory() {
        void* place = mmap(nullptr, size + guard, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (place == MAP_FAILED || mprotect(place, size, PROT_READ | PROT_WRITE) != 0)
            throw std::runtime_error("no memory for the console");
        bytes = static_cast<uint8_t*>(place);
    }
    FakeMemory(const FakeMemory&) = delete;
    ~FakeMemory() { munmap(bytes, size + guard); }

    operator uint8_t*() const { return bytes; }

    void write8(uint32_t address, uint8_t value) { bytes[address ^ 3] = value; }
    void write16(uint32_t address, uint16_t value) { std::memcpy(bytes + (address ^ 2), &value, sizeof value); }
    void write32(uint32_t address, uint32_t value) { std::memcpy(bytes + address, &value, sizeof value); }
    uint32_t read32(uint32_t address) const { return Ulvo::readConsoleWord(bytes, address); }

    void writeText(uint32_t address, std::string_view text) {
        for (const char c : text) write8(address++, uint8_t(c));
    }
    /// A fixed-point matrix, its integer halves first.
    void writeMatrix(uint32_t address, const Ulvo::float4x4& m) {
        for (int i = 0; i < 16; ++i) {
            const int32_t value = int32_t(m[i / 4][i % 4] * 65536);
            write16(address + uint32_t(2 * i), uint16_t(value >> 16));
            write16(address + uint32_t(32 + 2 * i), uint16_t(value));
        }
    }

private:
    static constexpr size_t size = Ulvo::consoleMemorySize, guard = 0x10000;
    uint8_t* bytes;
};

using Commands = std::vector<Ulvo::DisplayListCommand>;

inline Commands operator+(Commands a, const Commands& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

struct FakeConsole {
    static constexpr uint32_t text = 0x10000, data = 0x20000, lists = 0x300000;

    FakeMemory memory;
    uint32_t interrupts = 0, interruptChecks = 0;
    Ulvo::State state{memory, &interrupts, [this] { ++interruptChecks; }};
    Ulvo::FrameSubmission submission{state};
    Ulvo::DisplayListInterpreter interpreter;

    explicit FakeConsole(Ulvo::GBIFamily family = Ulvo::GBIFamily::F3DEX2, Ulvo::GBIFlags flags = {}) {
        interpreter.setState(&state);
        state.core.interpreter = &interpreter;
        state.rdp.setRDPGBI(interpreter.gbiManager);
        addMicrocode(text, data, {"Sample", family, flags});
        startTask();
    }

    /// The microcode is never run, so that any bytes do.
    void addMicrocode(uint32_t textAddress, uint32_t dataAddress, const Ulvo::GBIDescriptor& descriptor) {
        for (uint32_t i = 0; i < 64; i += 4) {
            memory.write32(textAddress + i, textAddress + i);
            memory.write32(dataAddress + i, dataAddress + i);
        }
        interpreter.gbiManager.addMicrocode(descriptor, 64, XXH3_64bits(memory + textAddress, 64), 64,
                                            XXH3_64bits(memory + dataAddress, 64));
    }

    void startTask() {
        state.rsp.reset();
        interpreter.loadMicrocode(text, data, true);
    }

    /// Puts a list into memory. Returns its address.
    uint32_t write(const Commands& commands, uint32_t address = lists) {
        std::memcpy(memory + address, commands.data(), commands.size() * sizeof commands[0]);
        return address;
    }
    Ulvo::Cursor at(uint32_t address) const { return reinterpret_cast<Ulvo::Cursor>(memory + address); }

    /// Runs a list as a graphics task of its own.
    void run(const Commands& commands, uint32_t address = lists) {
        write(commands, address);
        startTask();
        interpreter.processDisplayList(address, at(address));
    }
};

/// Commands that most lists of the newer microcodes begin and end with.
namespace lists {

inline const Commands head{{0xDB060000, 0}, {0xFF10013F, 0x100000}, {0xFE000000, 0x200000}, {0xED000000, 0x005003C0}};
inline const Commands fullSync{{0xE9000000, 0}};
inline const Commands end{{0xDF000000, 0}};
inline const Commands oneCycle{{0xE3000A01, 0}};
inline const Commands opaque{{0xE200001C, 0x0F0A4000}};

} // namespace lists

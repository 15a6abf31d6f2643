/*
 * Runs signal processor tasks as native code. The chooser picks a function for the task, then
 * run_rsp_microcode() lays out data memory for it and judges its exit reason. Data memory is
 * shared, so tasks must run one after another, and init_rsp_constants() must have filled the seed
 * tables before microcode reads them.
 */
#include "vesperin/rsp.hpp"

#include <cstdio>

namespace vesperin {

std::array<u8, 0x1000> rsp_data_memory;
std::array<u16, 512> rsp_reciprocals;
std::array<u16, 512> rsp_inverse_square_roots;

static RspMicrocode* (*get_rsp_microcode)(const OSTask& task);

void set_rsp_microcode_chooser(RspMicrocode* (*chooser)(const OSTask& task)) { get_rsp_microcode = chooser; }

void init_rsp_constants() {
    rsp_reciprocals[0] = 0xFFFF; // 1 / 1 doesn't fit
    // The cast drops the leading one at bit 16: for i = 1 the shift leaves 0x1FF00, stored as
    // 0xFF00.
    for (u64 i = 1; i < 512; ++i) rsp_reciprocals[i] = u16(((u64(1) << 34) / (512 + i) + 1) >> 8);

    // The lowest bit of the index is that of the number's exponent.
    for (u64 i = 0; i < 512; ++i) {
        const u64 number = (i | 512) >> (i & 1);
        u64 root = u64(1) << 17;
        while (number * (root + 1) * (root + 1) < u64(1) << 44) ++root;
        rsp_inverse_square_roots[i] = u16(root >> 1);
    }
}

bool run_rsp_microcode(const OSTask& task) {
    constexpr u32 task_place = 0xFC0; // where microcode looks for its task; its data fills the bytes before
    constexpr u32 data_size = 0xF80;

    const u32 type = task.type;
    RspMicrocode* const microcode = get_rsp_microcode ? get_rsp_microcode(task) : nullptr;
    if (!microcode) {
        std::fprintf(stderr, "No registered RSP ucode for %u (returned `nullptr`)\n", type);
        return false;
    }

    const u32 data = guest::memory_start + (task.microcode_data & 0xFFFFF8);
    std::memcpy(&rsp_data_memory[task_place], task.words.data(), sizeof task);
    // Ends 0x40 bytes below the task, so neither copy overwrites the other.
    std::memcpy(rsp_data_memory.data(), guest::host(data), data_size);

    const u32 exit_reason = microcode(guest::memory, task.microcode);
    if (exit_reason == rsp_exit_broke) return true;
    std::fprintf(stderr, "RSP ucode %u exited unexpectedly. exit_reason: %i\n", type, s32(exit_reason));
    return false;
}

} // namespace vesperin

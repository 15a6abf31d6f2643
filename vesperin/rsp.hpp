/// The console's signal processor, as far as translated microcode needs it.
#pragma once

#include "guest/memory.hpp"

#include <array>

namespace vesperin {

/// What the game asks the signal processor to do. Copies are for the host: the game reuses its own record.
union OSTask {
    static constexpr u32 graphics = 1, audio = 2; // values of type

    std::array<u32, 16> words;
    guest::Field<0x00, u32> type;
    guest::Field<0x04, u32> flags;
    guest::Field<0x08, u32> boot_code;
    guest::Field<0x0C, u32> boot_code_size;
    guest::Field<0x10, u32> microcode;
    guest::Field<0x14, u32> microcode_size;
    guest::Field<0x18, u32> microcode_data;
    guest::Field<0x1C, u32> microcode_data_size;
    guest::Field<0x20, u32> stack;
    guest::Field<0x24, u32> stack_size;
    guest::Field<0x28, u32> output;
    guest::Field<0x2C, u32> output_end;
    guest::Field<0x30, u32> data; // the display list or the audio commands
    guest::Field<0x34, u32> data_size;
    guest::Field<0x38, u32> yield_buffer;
    guest::Field<0x3C, u32> yield_buffer_size;

    OSTask() : words{} {}
    OSTask(const OSTask& other) : words(other.words) {}
    OSTask& operator=(const OSTask& other) { return words = other.words, *this; }
};
static_assert(sizeof(OSTask) == 0x40 &&
              guest::fits(&OSTask::type, &OSTask::flags, &OSTask::boot_code, &OSTask::boot_code_size,
                          &OSTask::microcode, &OSTask::microcode_size, &OSTask::microcode_data,
                          &OSTask::microcode_data_size, &OSTask::stack, &OSTask::stack_size, &OSTask::output,
                          &OSTask::output_end, &OSTask::data, &OSTask::data_size, &OSTask::yield_buffer,
                          &OSTask::yield_buffer_size));

/// Microcode translated to native code. Returns why it ended; 1 is the regular end of a task.
using RspMicrocode = u32(u8* guest_memory, u32 microcode_address);
inline constexpr u32 rsp_exit_broke = 1;

/// The processor's data memory, in the same byte order as guest memory: byte i lies at i ^ 3.
extern std::array<u8, 0x1000> rsp_data_memory;
/// Seeds of its reciprocal and inverse square root instructions.
extern std::array<u16, 512> rsp_reciprocals;
extern std::array<u16, 512> rsp_inverse_square_roots;
void init_rsp_constants();

/// Says which microcode runs a task; null when there is none for it.
void set_rsp_microcode_chooser(RspMicrocode* (*get_rsp_microcode)(const OSTask& task));

/// Runs a task to its end. False, with a message, when it has no microcode or ended in another way.
bool run_rsp_microcode(const OSTask& task);

} // namespace vesperin

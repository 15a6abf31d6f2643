/// Lets exceptions pass through machine code that was made while the program runs.
#pragma once

#include "guest/types.hpp"

#include <span>
#include <vector>

namespace N64Trelix {

/// Code whose functions keep the same things on the stack whenever they call others.
struct CodeRange {
    const void* start;
    u64 size;
    u32 frame_size;       // with the return address
    bool saves_registers; // rbx and r12 to r15 lie below the return address
};

/// Must go before the code does.
class UnwindRecord {
public:
    explicit UnwindRecord(std::span<const CodeRange> ranges);
    ~UnwindRecord();
    UnwindRecord(const UnwindRecord&) = delete;
    UnwindRecord& operator=(const UnwindRecord&) = delete;

private:
    std::vector<u8> bytes; // in the format of .eh_frame
};

} // namespace N64Trelix

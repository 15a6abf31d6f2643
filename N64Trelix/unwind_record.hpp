/// Lets exceptions pass through machine code that was made while the program runs.
#pragma once

#include "guest/types.hpp"

#include <vector>

namespace N64Trelix {

/// For a block of functions that all begin by pushing rbx and r12 to r15. Exceptions only come out of calls, and there
/// these lie below the return address, so one record serves the whole block. It must go before the block does.
class UnwindRecord {
public:
    UnwindRecord(const void* code, u64 size);
    ~UnwindRecord();
    UnwindRecord(const UnwindRecord&) = delete;
    UnwindRecord& operator=(const UnwindRecord&) = delete;

private:
    std::vector<u8> bytes; // in the format of .eh_frame
};

} // namespace N64Trelix

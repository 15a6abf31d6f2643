/// Guest memory and one thread's registers, for tests that run guest code without the runtime.
#pragma once

#include "guest/calls.hpp"
#include "platform/memory.hpp"

#include <stdexcept>

class GuestMachine {
public:
    static constexpr u32 stack_top = 0x80780000;

    GuestMachine() {
        guest::memory = platform::reserve(reserved);
        if (!guest::memory || !platform::make_accessible(guest::memory, guest::usable_memory_size))
            throw std::runtime_error("no guest memory");
        guest::reset_context(registers, stack_top);
        guest::context = &registers;
    }
    GuestMachine(const GuestMachine&) = delete;
    ~GuestMachine() {
        guest::context = nullptr;
        platform::release(guest::memory, reserved);
        guest::memory = nullptr;
    }

    /// Calls a function as code apart from us does: by address, with words in registers and on the stack.
    u32 call(u32 address, std::initializer_list<u32> words) {
        u32 n = 0;
        for (const u32 word : words) guest::convention::set_argument_word(registers, n++, word);
        trelix::get_function(address)(guest::memory, &registers);
        return u32(registers.r[2]);
    }

    trelix_context registers{};

private:
    static constexpr u64 reserved = u64(1) << 32;
};

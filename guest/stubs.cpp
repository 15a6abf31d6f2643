#include "guest/stubs.hpp"

#include "platform/memory.hpp"

#include <array>
#include <cstring>
#include <new>

namespace guest {

static constexpr u32 block_size = 0x10000, stub_size = 32;

Stubs::~Stubs() {
    for (u8* const block : blocks) platform::release(block, block_size);
}

TranslatedFunction* Stubs::make(NumberedFunction* function, u64 number) {
    if (blocks.empty() || used == block_size) {
        u8* const block = platform::reserve_code(block_size);
        if (!block) throw std::bad_alloc();
        blocks.push_back(block);
        used = 0;
    }
    // A jump, not a call: nothing of it is on the stack, so whoever unwinds that needs to know nothing of stubs.
    std::array<u8, 22> code{0x48, 0xBA, 0, 0, 0, 0, 0, 0, 0, 0, // mov rdx, number
                            0x48, 0xB8, 0, 0, 0, 0, 0, 0, 0, 0, // mov rax, function
                            0xFF, 0xE0};                        // jmp rax
    std::memcpy(&code[2], &number, sizeof number);
    std::memcpy(&code[12], &function, sizeof function);
    u8* const stub = blocks.back() + used;
    used += stub_size;
    platform::write_code(stub, code);
    return reinterpret_cast<TranslatedFunction*>(stub);
}

} // namespace guest

/// The console's integer registers live in a record in memory. This keeps copies of those used last in the host's
/// registers, so that code needn't wait for what it stored a moment ago.
#pragma once

#include "guest/types.hpp"

#include <array>
#include <asmjit/x86.h>

namespace N64Trelix {

class RegisterCache {
public:
    RegisterCache(asmjit::x86::Assembler& to, asmjit::x86::Gpq registers) : a(to), context(registers) {}

    /// A register with the value, which mustn't be changed. It stays for the next two calls.
    asmjit::x86::Gpq get(int reg) { return get(reg, &Copy::is_whole); }
    /// The same for the lower half, sign-extended: addresses are read this way.
    asmjit::x86::Gpq get_address(int reg) { return get(reg, &Copy::is_extended); }
    /// A register for whatever the caller likes. It may change while operands are fetched, but then not before `put`.
    asmjit::x86::Gpq take();
    /// Stores a value that was made in such a register.
    void put(int reg, asmjit::x86::Gpq value, bool is_extended);

    /// Where code can come from elsewhere, and after calls.
    void forget() { copies = {}; }

    struct Copy {
        int reg = -1;
        bool is_whole = false;    // all 64 bits are the register's
        bool is_extended = false; // they are those of its lower half, sign-extended
        u32 last_use = 0;
    };
    /// For code that is jumped over: what is known before it holds behind it.
    using Copies = std::array<Copy, 6>;
    const Copies& known() const { return copies; }
    void restore(const Copies& known) { copies = known; }

private:
    asmjit::x86::Gpq get(int reg, bool Copy::*form);

    static constexpr std::array<asmjit::x86::Gpq, std::tuple_size_v<Copies>> hosts{
        asmjit::x86::rsi, asmjit::x86::rdi, asmjit::x86::r8, asmjit::x86::r9, asmjit::x86::r10, asmjit::x86::r11};
    asmjit::x86::Assembler& a;
    asmjit::x86::Gpq context;
    Copies copies{};
    u32 clock = 0;
};

} // namespace N64Trelix

/// The console's registers live in memory. This keeps copies of those used last in the host's registers, so that code
/// needn't wait for what it stored a moment ago. Stores go to memory at once.
#pragma once

#include "guest/types.hpp"

#include <array>
#include <asmjit/x86.h>

namespace N64Trelix {

/// Which of `Count` host registers hold copies of what. A copy serves as one or more forms of its register.
template <int Count> class RegisterCopies {
public:
    /// -1 when there is none.
    int find(int reg, u8 form) {
        for (int i = 0; i < Count; ++i)
            if (copies[i].reg == reg && copies[i].forms & form) return touch(i);
        return -1;
    }
    /// The one that nobody has used for longest, empty. The next Count - 1 calls return others.
    int take() {
        int oldest = 0;
        for (int i = 1; i < Count; ++i)
            if (copies[i].last_use < copies[oldest].last_use) oldest = i;
        copies[oldest].reg = -1;
        return touch(oldest);
    }
    void set(int place, int reg, u8 forms) {
        copies[touch(place)].reg = reg;
        copies[place].forms = forms;
    }
    void forget(int reg) {
        for (Copy& copy : copies)
            if (copy.reg == reg) copy.reg = -1;
    }

private:
    struct Copy {
        int reg = -1;
        u8 forms = 0;
        u32 last_use = 0;
    };
    int touch(int place) {
        copies[place].last_use = ++clock;
        return place;
    }

    std::array<Copy, Count> copies{};
    u32 clock = 0;
};

class RegisterCache {
public:
    using Gpq = asmjit::x86::Gpq;
    using Xmm = asmjit::x86::Xmm;

    /// Registers of a function's own, behind the 32 of the context: they lie on the stack.
    enum : int { hi = 32, lo, float_condition };
    static constexpr int frame_size = 3 * 8;

    explicit RegisterCache(asmjit::x86::Assembler& to) : a(to) {}

    // --- integers. What `get` and `take` return stays for the next six calls; only what was taken may be changed.

    Gpq get(int reg);
    /// The lower half, sign-extended: addresses are read this way.
    Gpq get_address(int reg);
    Gpq take() { return hosts[copies.integers.take()]; }
    /// Stores a value that was made in such a register.
    void put(int reg, Gpq value, bool is_sign_extended);

    // --- floats, in the same way

    Xmm get_float(int reg, bool is_double);
    Xmm take_float() { return Xmm(first_float + copies.floats.take()); }
    void put_float(int reg, Xmm value, bool is_double);
    /// After a float register was changed in memory.
    void forget_float(int reg) { copies.floats.forget(reg); }

    // --- where code comes together

    /// After calls, and where code can come from elsewhere.
    void forget() { copies = {}; }
    struct Copies {
        RegisterCopies<9> integers;
        RegisterCopies<10> floats;
    };
    /// For code that is jumped over: what is known before it holds behind it.
    const Copies& known() const { return copies; }
    void restore(const Copies& known) { copies = known; }

    /// Where a register lies in memory.
    static asmjit::x86::Mem place(int reg);
    static asmjit::x86::Mem float_place(int reg, u32 size);

private:
    static constexpr std::array<Gpq, 9> hosts{asmjit::x86::rsi, asmjit::x86::rdi, asmjit::x86::r8,
                                              asmjit::x86::r9,  asmjit::x86::r10, asmjit::x86::r11,
                                              asmjit::x86::r13, asmjit::x86::r14, asmjit::x86::r15};
    static constexpr int first_float = 2; // xmm0 and xmm1 are for everybody

    asmjit::x86::Assembler& a;
    Copies copies;
};

} // namespace N64Trelix

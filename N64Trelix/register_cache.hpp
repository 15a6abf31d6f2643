/// The console's registers live in memory. This keeps copies of those used last in the host's registers, so that code
/// needn't wait for what it stored a moment ago. Stores go to memory at once, so a copy may always be forgotten.
#pragma once

#include "guest/types.hpp"

#include <array>
#include <asmjit/x86.h>
#include <utility>

namespace N64Trelix {

/// Which of some host registers hold copies of what.
template <int Count> struct RegisterCopies {
    static constexpr int nothing = -1;
    std::array<int, Count> contents;
    std::array<u32, Count> last_uses{};
    u32 clock = 0;

    RegisterCopies() { contents.fill(nothing); }

    int touch(int place) {
        last_uses[place] = ++clock;
        return place;
    }
    int find(int what) const {
        for (int i = 0; i < Count; ++i)
            if (contents[i] == what) return i;
        return nothing;
    }
    /// One without a copy, or else the one that nobody has used for longest. The next four calls return others.
    int take() {
        int best = nothing;
        for (int i = 0; i < Count; ++i) {
            if (clock - last_uses[i] < 4 && last_uses[i]) continue; // may be in use right now
            const auto worth = [&](int place) { return std::pair(contents[place] != nothing, last_uses[place]); };
            if (best == nothing || worth(i) < worth(best)) best = i;
        }
        contents[best] = nothing;
        return touch(best);
    }
    void forget(int what) {
        for (int& content : contents)
            if (content == what) content = nothing;
    }
    void keep_only(auto&& holds) {
        for (int i = 0; i < Count; ++i)
            if (!holds(i, contents[i])) contents[i] = nothing;
    }
};

class RegisterCache {
public:
    using Gpq = asmjit::x86::Gpq;
    using Xmm = asmjit::x86::Xmm;

    /// Registers of a function's own, behind the 32 of the context: they lie on the stack.
    enum : int { hi = 32, lo, float_condition };
    static constexpr int frame_size = 3 * 8;

    /// Code that never uses more than 32 bits keeps all registers sign-extended, which saves doing so for each address.
    RegisterCache(asmjit::x86::Assembler& to, const bool& wide) : a(to), is_wide(wide) {}

    // --- integers. What `get` and `take` return stays for the next four calls; only what was taken may be changed.

    Gpq get(int reg);
    /// The lower half, sign-extended: addresses are read this way.
    Gpq get_address(int reg);
    Gpq take() { return hosts[copies.integers.take()]; }
    /// Stores a value that was made in such a register.
    void put(int reg, Gpq value);

    // --- floats, in the same way

    Xmm get_float(int reg, bool is_double);
    Xmm take_float() { return float_host(copies.floats.take()); }
    void put_float(int reg, Xmm value, bool is_double);
    /// After a float register was changed in memory.
    void forget_float(int reg);

    // --- where code comes together

    struct Copies {
        RegisterCopies<9> integers;
        RegisterCopies<10> floats;

        /// What holds on both ways.
        void merge(const Copies& other);
        /// Bit n stands for register n.
        void keep_only(u32 integer_registers, u32 float_registers);
    };
    const Copies& known() const { return copies; }
    void set_known(const Copies& known) { copies = known; }
    void forget() { copies = {}; } // after calls, and where code can come from anywhere

    /// Makes the copies that the code expects which comes next. Leaves the processor's flags alone.
    void fit(const Copies& expected);

    /// Where a register lies in memory.
    static asmjit::x86::Mem place(int reg);
    static asmjit::x86::Mem float_place(int reg, u32 size);

private:
    static constexpr std::array<Gpq, 9> hosts{asmjit::x86::rsi, asmjit::x86::rdi, asmjit::x86::r8,
                                              asmjit::x86::r9,  asmjit::x86::r10, asmjit::x86::r11,
                                              asmjit::x86::r13, asmjit::x86::r14, asmjit::x86::r15};
    static Xmm float_host(int place) { return Xmm(u32(place) + 2); } // xmm0 and xmm1 are for everybody
    static int float_content(int reg, bool is_double) { return 2 * reg + is_double; }

    void load(int place, int reg);
    void load_float(int place, int content);

    asmjit::x86::Assembler& a;
    const bool& is_wide;
    Copies copies;
};

} // namespace N64Trelix

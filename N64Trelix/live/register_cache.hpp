/// The console's registers live in memory. This keeps those used last in the host's registers. Integers are stored
/// where others may look at them, floats at once.
#pragma once

#include "guest/types.hpp"

#include <array>
#include <asmjit/x86.h>

namespace N64Trelix {

/// What some host registers hold copies of.
template <int Count> struct RegisterCopies {
    static constexpr s8 nothing = -1;
    std::array<s8, Count> contents;

    RegisterCopies() { contents.fill(nothing); }
    int find(int what) const {
        for (int i = 0; i < Count; ++i)
            if (contents[i] == what) return i;
        return nothing;
    }
    void forget(int what) {
        for (s8& content : contents)
            if (content == what) content = nothing;
    }
    void keep_only(auto&& holds) {
        for (int i = 0; i < Count; ++i)
            if (!holds(i, contents[i])) contents[i] = nothing;
    }
};

/// Which of them were used when.
template <int Count> class RegisterUses {
public:
    int touch(int place) {
        last_uses[place] = ++clock;
        return place;
    }
    /// One without a copy, or else the one that nobody has used for longest. The next four calls return others.
    int choose(const RegisterCopies<Count>& copies) {
        int best = 0;
        u64 best_age = 0;
        for (int i = 0; i < Count; ++i) {
            const u64 age = clock - last_uses[i], freedom = u64(copies.contents[i] == copies.nothing) << 32;
            if (age < 4 || (age | freedom) <= best_age) continue;
            best = i;
            best_age = age | freedom;
        }
        return touch(best);
    }

private:
    std::array<u32, Count> last_uses{};
    u32 clock = 4; // all are free at first
};

class RegisterCache {
public:
    using Gpq = asmjit::x86::Gpq;
    using Gpd = asmjit::x86::Gpd;
    using Xmm = asmjit::x86::Xmm;

    /// Registers of a function's own, behind the 32 of the context: they lie on the stack.
    enum : int { hi = 32, lo, float_condition };
    static constexpr int frame_size = 3 * 8;

    /// `wide` says whether the code uses registers' upper halves. If not, they are only made when somebody may see
    /// them.
    RegisterCache(asmjit::x86::Assembler& to, const bool& wide) : a(to), is_wide(wide) {}

    // --- integers. What `get` and `take` return stays for the next four calls; only what was taken may be changed.

    Gpq get(int reg);
    Gpd get_word(int reg);    // when the lower half is enough
    Gpq get_address(int reg); // the lower half, sign-extended
    Gpq take();
    // These give a register a value that was made in what `take` returned.
    void put(int reg, Gpq value);
    void put_word(int reg, Gpq value); // whose lower half counts, and is sign-extended

    /// Stores what hasn't been stored yet. Leaves the processor's flags alone.
    void store();
    /// The same, and forgets everything: for calls.
    void release();

    // --- floats, in the same way

    Xmm get_float(int reg, bool is_double);
    Xmm take_float();
    void put_float(int reg, Xmm value, bool is_double);
    /// After a float register was changed in memory.
    void forget_float(int reg);

    // --- where code comes together. Everything is stored there.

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
    void forget() { copies = {}; }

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
    void store(int place);
    void extend(int place);
    void put(int reg, Gpq value, bool is_short);
    void load_float(int place, int content);

    asmjit::x86::Assembler& a;
    const bool& is_wide;
    Copies copies;
    RegisterUses<9> integer_uses;
    RegisterUses<10> float_uses;
    std::array<bool, hosts.size()> is_new{};   // not stored yet
    std::array<bool, hosts.size()> is_short{}; // the upper half isn't made yet
};

} // namespace N64Trelix

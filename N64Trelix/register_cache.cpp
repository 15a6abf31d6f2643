/*
 * Emits the x86 code that moves the console's registers between memory and host registers, and
 * tracks which host register holds which copy at the point being emitted. Reads look for a copy
 * first and otherwise take a host register and load it; puts write memory, then record the value's
 * host register as the copy. Where paths meet, `merge` and `keep_only` cut that record down, and
 * `fit` emits what a path still lacks.
 */
#include "N64Trelix/register_cache.hpp"

#include "guest/context.hpp"

#include <algorithm>

namespace N64Trelix {

using namespace asmjit::x86;

// Registers 32 to 34 lie at rsp + 0, 8 and 16, so rsp must be at the frame's start wherever such
// code runs.
Mem RegisterCache::place(int reg) { return reg < 32 ? qword_ptr(r12, 8 * reg) : qword_ptr(rsp, 8 * (reg - 32)); }
Mem RegisterCache::float_place(int reg, u32 size) { return ptr(r12, s32(offsetof(trelix_context, f)) + 8 * reg, size); }

// --- integers --------------------------------------------------------------------------------------------------------

void RegisterCache::load(int to, int reg) {
    // Register 0 needs no memory. It's a mov and not an xor because `fit` loads this way too and
    // must keep the flags.
    if (reg == 0) {
        a.mov(hosts[to].r32(), 0);
    } else if (is_wide) {
        a.mov(hosts[to], place(reg));
    } else {
        Mem lower_half = place(reg);
        lower_half.setSize(4);
        a.movsxd(hosts[to], lower_half);
    }
    copies.integers.contents[to] = reg;
}

Gpq RegisterCache::get(int reg) {
    if (const int known = copies.integers.find(reg); known >= 0) return hosts[copies.integers.touch(known)];
    const int taken = copies.integers.take();
    load(taken, reg);
    return hosts[taken];
}

Gpq RegisterCache::get_address(int reg) {
    const Gpq value = get(reg);
    if (!is_wide) return value;
    // `get` has just touched the value's host register, so this can't return the same one.
    const Gpq address = take();
    a.movsxd(address, value.r32());
    return address;
}

void RegisterCache::put(int reg, Gpq value) {
    a.mov(place(reg), value);
    // Copies elsewhere are stale now. The value must be in one of `hosts`, since its index there
    // becomes the place.
    copies.integers.forget(reg);
    copies.integers.contents[copies.integers.touch(int(std::ranges::find(hosts, value) - hosts.begin()))] = reg;
}

// --- floats ----------------------------------------------------------------------------------------------------------

void RegisterCache::load_float(int to, int content) {
    // Content 7 is register 3 as a double: 7 / 2 = 3 and 7 % 2 = 1.
    if (content % 2) a.movsd(float_host(to), float_place(content / 2, 8));
    else a.movss(float_host(to), float_place(content / 2, 4));
    copies.floats.contents[to] = content;
}

Xmm RegisterCache::get_float(int reg, bool is_double) {
    const int content = float_content(reg, is_double);
    if (const int known = copies.floats.find(content); known >= 0) return float_host(copies.floats.touch(known));
    const int taken = copies.floats.take();
    load_float(taken, content);
    return float_host(taken);
}

void RegisterCache::put_float(int reg, Xmm value, bool is_double) {
    if (is_double) a.movsd(float_place(reg, 8), value);
    else a.movss(float_place(reg, 4), value);
    // Single and double share their bytes, so a write of one outdates both.
    forget_float(reg);
    copies.floats.contents[copies.floats.touch(int(value.id()) - int(float_host(0).id()))] =
        float_content(reg, is_double);
}

void RegisterCache::forget_float(int reg) {
    copies.floats.forget(float_content(reg, false));
    copies.floats.forget(float_content(reg, true));
}

// --- where code comes together ---------------------------------------------------------------------------------------

void RegisterCache::Copies::merge(const Copies& other) {
    integers.keep_only([&](int place, int content) { return content == other.integers.contents[place]; });
    floats.keep_only([&](int place, int content) { return content == other.floats.contents[place]; });
}

void RegisterCache::Copies::keep_only(u32 integer_registers, u32 float_registers) {
    // Registers from 32 on have no bit, so their copies go.
    integers.keep_only([&](int, int reg) { return reg >= 0 && reg < 32 && integer_registers >> reg & 1; });
    floats.keep_only([&](int, int content) { return content >= 0 && float_registers >> (content / 2) & 1; });
}

void RegisterCache::fit(const Copies& expected) {
    for (int to = 0; to < int(hosts.size()); ++to) {
        const int wanted = expected.integers.contents[to];
        if (wanted < 0 || copies.integers.contents[to] == wanted) continue;
        // Swapped copies work too: the first move overwrites one, which is then found nowhere and
        // comes from memory.
        if (const int from = copies.integers.find(wanted); from >= 0) {
            a.mov(hosts[to], hosts[from]);
            copies.integers.contents[to] = wanted;
        } else {
            load(to, wanted);
        }
    }
    for (int to = 0; to < int(copies.floats.contents.size()); ++to) {
        const int wanted = expected.floats.contents[to];
        if (wanted < 0 || copies.floats.contents[to] == wanted) continue;
        if (const int from = copies.floats.find(wanted); from >= 0) {
            a.movaps(float_host(to), float_host(from));
            copies.floats.contents[to] = wanted;
        } else {
            load_float(to, wanted);
        }
    }
}

} // namespace N64Trelix

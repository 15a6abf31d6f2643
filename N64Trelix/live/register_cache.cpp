/*
 * Emits the moves between the guest's registers in memory and their copies in host registers.
 * get_word and get_float look for a copy and otherwise load one; take frees a host register for a
 * new value, which put then files under its guest register. Integers wait until store, release or
 * the need for space writes them out, while put_float writes at once. Where ways meet everything
 * must have been stored, since fit reloads from memory what it can't copy.
 */
#include "N64Trelix/live/register_cache.hpp"

#include "guest/context.hpp"

#include <algorithm>
#include <utility>

namespace N64Trelix {

using namespace asmjit::x86;

// hi, lo and float_condition are 32 to 34 and lie at rsp + 0, 8 and 16, so this holds only while
// the function's frame is in place.
Mem RegisterCache::place(int reg) { return reg < 32 ? qword_ptr(r12, 8 * reg) : qword_ptr(rsp, 8 * (reg - 32)); }
Mem RegisterCache::float_place(int reg, u32 size) { return ptr(r12, s32(offsetof(trelix_context, f)) + 8 * reg, size); }

// --- integers --------------------------------------------------------------------------------------------------------

void RegisterCache::load(int to, int reg) {
    if (reg == 0) {
        // Moves 0 instead of clearing with xor, which would change the flags that a branch still
        // needs.
        a.mov(hosts[to].r32(), 0);
    } else if (is_wide) {
        a.mov(hosts[to], place(reg));
    } else {
        Mem lower_half = place(reg);
        lower_half.setSize(4);
        a.movsxd(hosts[to], lower_half);
    }
    copies.integers.contents[to] = s8(reg);
}

void RegisterCache::extend(int place) {
    if (std::exchange(is_short[place], false)) a.movsxd(hosts[place], hosts[place].r32());
}

void RegisterCache::store(int from) {
    const int reg = copies.integers.contents[from];
    // A register whose content a newer put has replaced has nothing to write, but its mark is
    // cleared all the same.
    if (!std::exchange(is_new[from], false) || reg < 0) return;
    extend(from);
    a.mov(place(reg), hosts[from]);
}

void RegisterCache::store() {
    for (int i = 0; i < int(hosts.size()); ++i) store(i);
}

void RegisterCache::release() {
    store();
    forget();
}

Gpq RegisterCache::take() {
    const int place = integer_uses.choose(copies.integers);
    // The old content may exist nowhere else, so it is written out before its register is given
    // away.
    store(place);
    copies.integers.contents[place] = copies.integers.nothing;
    is_short[place] = false;
    return hosts[place];
}

Gpd RegisterCache::get_word(int reg) {
    if (const int known = copies.integers.find(reg); known >= 0) return hosts[integer_uses.touch(known)].r32();
    const Gpq taken = take();
    load(int(std::ranges::find(hosts, taken) - hosts.begin()), reg);
    return taken.r32();
}

Gpq RegisterCache::get(int reg) {
    get_word(reg);
    const int place = copies.integers.find(reg);
    extend(place);
    return hosts[place];
}

Gpq RegisterCache::get_address(int reg) {
    if (!is_wide) return get(reg);
    const Gpd value = get_word(reg);
    const Gpq address = take();
    a.movsxd(address, value);
    return address;
}

void RegisterCache::put(int reg, Gpq value, bool short_value) {
    copies.integers.forget(reg); // what it was before needn't be stored any more
    // The value must lie in a register that take gave out; for others the search would find no
    // place.
    const int place = integer_uses.touch(int(std::ranges::find(hosts, value) - hosts.begin()));
    copies.integers.contents[place] = s8(reg);
    is_new[place] = true;
    is_short[place] = short_value;
}

void RegisterCache::put(int reg, Gpq value) { put(reg, value, false); }

void RegisterCache::put_word(int reg, Gpq value) {
    if (is_wide) a.movsxd(value, value.r32());
    // Unless the code is wide, the extension waits until store or get asks for it.
    put(reg, value, !is_wide);
}

// --- floats ----------------------------------------------------------------------------------------------------------

void RegisterCache::load_float(int to, int content) {
    // A content is twice the register, plus 1 for a double: 13 is register 6 as a double.
    if (content % 2) a.movsd(float_host(to), float_place(content / 2, 8));
    else a.movss(float_host(to), float_place(content / 2, 4));
    copies.floats.contents[to] = s8(content);
}

Xmm RegisterCache::take_float() {
    const int place = float_uses.choose(copies.floats);
    copies.floats.contents[place] = copies.floats.nothing;
    return float_host(place);
}

Xmm RegisterCache::get_float(int reg, bool is_double) {
    const int content = float_content(reg, is_double);
    if (const int known = copies.floats.find(content); known >= 0) return float_host(float_uses.touch(known));
    const int taken = float_uses.choose(copies.floats);
    load_float(taken, content);
    return float_host(taken);
}

void RegisterCache::put_float(int reg, Xmm value, bool is_double) {
    if (is_double) a.movsd(float_place(reg, 8), value);
    else a.movss(float_place(reg, 4), value);
    // A single and a double of one register share memory, so old copies of both are stale now.
    forget_float(reg);
    copies.floats.contents[float_uses.touch(int(value.id()) - int(float_host(0).id()))] =
        s8(float_content(reg, is_double));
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
    // Numbers from 32 on have no bit in the mask, so hi, lo and the float condition are dropped.
    integers.keep_only([&](int, int reg) { return reg >= 0 && reg < 32 && integer_registers >> reg & 1; });
    floats.keep_only([&](int, int content) { return content >= 0 && float_registers >> (content / 2) & 1; });
}

void RegisterCache::fit(const Copies& expected) {
    for (int to = 0; to < int(hosts.size()); ++to) {
        const int wanted = expected.integers.contents[to];
        if (wanted < 0 || copies.integers.contents[to] == wanted) continue;
        if (const int from = copies.integers.find(wanted); from >= 0) {
            // With 5 in rsi and 4 in rdi, and the reverse expected, rdi is copied to rsi first; 5
            // is then gone from the registers and comes from memory.
            a.mov(hosts[to], hosts[from]);
            copies.integers.contents[to] = s8(wanted);
        } else {
            load(to, wanted);
        }
    }
    for (int to = 0; to < int(copies.floats.contents.size()); ++to) {
        const int wanted = expected.floats.contents[to];
        if (wanted < 0 || copies.floats.contents[to] == wanted) continue;
        if (const int from = copies.floats.find(wanted); from >= 0) {
            a.movaps(float_host(to), float_host(from));
            copies.floats.contents[to] = s8(wanted);
        } else {
            load_float(to, wanted);
        }
    }
}

} // namespace N64Trelix

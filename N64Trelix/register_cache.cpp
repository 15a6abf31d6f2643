#include "N64Trelix/register_cache.hpp"

#include "guest/context.hpp"

#include <algorithm>

namespace N64Trelix {

using namespace asmjit::x86;

namespace {

enum Form : u8 { whole = 1, sign_extended = 2, single_float = 4, double_float = 8 };

} // namespace

Mem RegisterCache::place(int reg) { return reg < 32 ? qword_ptr(r12, 8 * reg) : qword_ptr(rsp, 8 * (reg - 32)); }
Mem RegisterCache::float_place(int reg, u32 size) { return ptr(r12, s32(offsetof(trelix_context, f)) + 8 * reg, size); }

Gpq RegisterCache::get(int reg) {
    if (const int known = copies.integers.find(reg, whole); known >= 0) return hosts[known];
    const int taken = copies.integers.take();
    if (reg == 0) a.xor_(hosts[taken].r32(), hosts[taken].r32());
    else a.mov(hosts[taken], place(reg));
    copies.integers.set(taken, reg, reg == 0 ? whole | sign_extended : whole);
    return hosts[taken];
}

Gpq RegisterCache::get_address(int reg) {
    if (reg == 0) return get(0);
    if (const int known = copies.integers.find(reg, sign_extended); known >= 0) return hosts[known];
    const int taken = copies.integers.take();
    Mem lower_half = place(reg);
    lower_half.setSize(4);
    a.movsxd(hosts[taken], lower_half);
    copies.integers.set(taken, reg, sign_extended);
    return hosts[taken];
}

void RegisterCache::put(int reg, Gpq value, bool is_sign_extended) {
    a.mov(place(reg), value);
    copies.integers.forget(reg);
    copies.integers.set(int(std::ranges::find(hosts, value) - hosts.begin()), reg,
                        is_sign_extended ? whole | sign_extended : whole);
}

Xmm RegisterCache::get_float(int reg, bool is_double) {
    const Form form = is_double ? double_float : single_float;
    if (const int known = copies.floats.find(reg, form); known >= 0) return Xmm(first_float + known);
    const int taken = copies.floats.take();
    const Xmm host(first_float + taken);
    if (is_double) a.movsd(host, float_place(reg, 8));
    else a.movss(host, float_place(reg, 4));
    copies.floats.set(taken, reg, form);
    return host;
}

void RegisterCache::put_float(int reg, Xmm value, bool is_double) {
    if (is_double) a.movsd(float_place(reg, 8), value);
    else a.movss(float_place(reg, 4), value);
    copies.floats.forget(reg);
    copies.floats.set(int(value.id()) - first_float, reg, is_double ? double_float : single_float);
}

} // namespace N64Trelix

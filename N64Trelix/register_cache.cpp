#include "N64Trelix/register_cache.hpp"

#include <algorithm>

namespace N64Trelix {

using namespace asmjit::x86;

Gpq RegisterCache::get(int reg, bool Copy::*form) {
    for (size_t i = 0; i < hosts.size(); ++i)
        if (copies[i].reg == reg && copies[i].*form) {
            copies[i].last_use = ++clock;
            return hosts[i];
        }
    const Gpq host = take();
    Copy& copy = *std::ranges::max_element(copies, {}, &Copy::last_use);
    copy.reg = reg;
    copy.*form = true;
    if (reg == 0) {
        a.xor_(host.r32(), host.r32());
        copy.is_whole = copy.is_extended = true;
    } else if (form == &Copy::is_extended) {
        a.movsxd(host, dword_ptr(context, 8 * reg));
    } else {
        a.mov(host, qword_ptr(context, 8 * reg));
    }
    return host;
}

Gpq RegisterCache::take() {
    const auto oldest = std::ranges::min_element(copies, {}, &Copy::last_use);
    *oldest = {.last_use = ++clock};
    return hosts[size_t(oldest - copies.begin())];
}

void RegisterCache::put(int reg, Gpq value, bool is_extended) {
    a.mov(qword_ptr(context, 8 * reg), value);
    for (Copy& copy : copies)
        if (copy.reg == reg) copy.reg = -1;
    copies[size_t(std::ranges::find(hosts, value) - hosts.begin())] = {reg, true, is_extended, ++clock};
}

} // namespace N64Trelix

/*
 * Looks targets up by the hash of their key, first among the borrowed ones and then among its own,
 * which it creates on first use.
 */
#include "renderer/targets/render_target_manager.hpp"

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace Ulvo {

// Hashing the raw bytes works because the key's four 4-byte fields leave no padding, whose
// contents could differ between equal keys.
uint64_t RenderTargetKey::hash() const { return XXH3_64bits(this, sizeof *this); }

RenderTarget* RenderTargetManager::get(const RenderTargetKey& key, bool ignoreOverride) {
    const uint64_t hash = key.hash();
    if (!ignoreOverride) {
        const auto borrowed = overrideMap.find(hash);
        if (borrowed != overrideMap.end()) return borrowed->second;
    }
    std::unique_ptr<RenderTarget>& target = targetMap[hash];
    if (!target) target = std::make_unique<RenderTarget>(key.address, key.usage, multisampling, highPrecisionColor);
    return target.get();
}

void RenderTargetManager::add(const RenderTargetKey& key, RenderTarget* target) { overrideMap[key.hash()] = target; }

void RenderTargetManager::remove(const RenderTargetKey& key) { overrideMap.erase(key.hash()); }

} // namespace Ulvo

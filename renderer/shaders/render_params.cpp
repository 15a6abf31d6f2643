/*
 * Hashes a state over its 20 raw bytes, which have no padding.
 */
#include "renderer/shaders/render_params.hpp"

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace Ulvo {

uint64_t RenderParams::hash() const { return XXH3_64bits(this, sizeof *this); }

} // namespace Ulvo

/// Whether an image of the console's memory is drawn to as colours or as depths.
#pragma once

#include <cstdint>

namespace Ulvo {

enum class ImageUsage : uint32_t { None, Color, Depth };

} // namespace Ulvo

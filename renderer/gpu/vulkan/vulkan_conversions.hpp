/// The interface's enumerations in Vulkan's words, where more than one kind of object needs them.
#pragma once

#include "renderer/gpu/render_types.hpp"

#include <volk.h>

namespace Ulvo {

VkFormat formatToVulkan(RenderFormat format); // a typeless format is read as its float or unorm sibling
VkIndexType indexTypeToVulkan(RenderFormat format);
VkImageLayout layoutToVulkan(RenderTextureLayout layout);
VkCompareOp comparisonToVulkan(RenderComparisonFunction function);

} // namespace Ulvo

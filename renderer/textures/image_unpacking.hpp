#pragma once

#include "renderer/textures/image_files.hpp"

namespace Ulvo {

/// Drivers that draw without a GPU decode a block of a packed image for every texel that they read. And where draws
/// bind their own textures, drivers make a shader anew for each mix of formats, of numbers of levels, and of sides that
/// are powers of two or not.
bool needsUnpackedImages(const RenderDevice& device);

/// So for them an image becomes a texture like the game's, with its levels in a row. That happens in small steps:
/// whoever draws meanwhile hardly has to wait. Null when the format isn't one that packs have.
std::unique_ptr<Texture> uploadUnpacked(RenderWorker& worker, RenderFormat format, uint32_t width, uint32_t height,
                                        std::span<const ImageLevel> levels);

} // namespace Ulvo

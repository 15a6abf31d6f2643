#pragma once

#include "renderer/gpu/render_worker.hpp"
#include "renderer/textures/texture.hpp"

namespace Ulvo {

struct ShaderLibrary;

/// Drivers that draw without a GPU decode a block of a packed image for every texel that they read. And where draws
/// bind their own textures, drivers make a shader anew for each mix of formats, of numbers of levels, and of sides that
/// are powers of two or not.
bool needsUnpackedImages(const RenderDevice& device);

/// So for them an image becomes a texture like the game's, with its levels in a row. Whoever draws meanwhile waits a
/// millisecond at most.
std::unique_ptr<Texture> unpackImage(RenderWorker& worker, const ShaderLibrary& shaders, const Texture& image);

} // namespace Ulvo

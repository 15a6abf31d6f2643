/// Direct3D 12 for tests, on the renderer's own Vulkan back end: so what is written for the one can be run here.
#pragma once

#include "renderer/gpu/render_interface.hpp"

namespace layer {

/// The Direct3D 12 back end with Vulkan's shaders. Whatever that can't be asked of Direct3D 12 is told to the handler
/// of Vulkan's validation layer.
std::unique_ptr<Ulvo::RenderInterface> createInterface();

/// How many objects of Direct3D 12 somebody still holds.
uint32_t countObjects();

} // namespace layer

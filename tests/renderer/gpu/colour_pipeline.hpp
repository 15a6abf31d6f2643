/// Draws triangles whose corners have colours.
#pragma once

#include "tests/renderer/gpu/resources.hpp"

// The pipeline draws into one R8G8B8A8_UNORM target, so the framebuffer has to have that format.
// Leave out the depth format to draw without a depth target; a framebuffer with one needs its
// format here.
inline std::unique_ptr<Ulvo::RenderPipeline>
makeColorPipeline(Ulvo::RenderDevice* device, const Ulvo::RenderPipelineLayout* layout,
                  Ulvo::RenderFormat depthFormat = Ulvo::RenderFormat::UNKNOWN) {
    using enum Ulvo::RenderFormat;
    static constexpr uint32_t vertexShader[] = {
#include "shaders/test_colour_vert.inc"
    };
    static constexpr uint32_t pixelShader[] = {
#include "shaders/test_colour_frag.inc"
    };
    // Both shaders, like the slot and the elements below, live only until the function returns;
    // they are needed just while the pipeline is created.
    const auto vertex = makeShader(device, vertexShader), pixel = makeShader(device, pixelShader);
    // A corner is two groups of four floats, 16 bytes each: the position at 0 and the colour at
    // 16, 32 together. Vertex buffers must be laid out like this.
    const Ulvo::RenderInputSlot slot{.stride = 32};
    const Ulvo::RenderInputElement elements[] = {{"POSITION", 0, 0, R32G32B32A32_FLOAT, 0, 0},
                                                 {"COLOR", 0, 1, R32G32B32A32_FLOAT, 0, 16}};
    return device->createGraphicsPipeline({.pipelineLayout = layout,
                                           .vertexShader = vertex.get(),
                                           .pixelShader = pixel.get(),
                                           .renderTargetFormat = {R8G8B8A8_UNORM},
                                           .renderTargetCount = 1,
                                           .depthTargetFormat = depthFormat,
                                           .inputSlots = &slot,
                                           .inputSlotsCount = 1,
                                           .inputElements = elements,
                                           .inputElementsCount = 2});
}

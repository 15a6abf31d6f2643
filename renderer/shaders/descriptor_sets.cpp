/*
 * Gives each descriptor set its shape and, when a device is passed, creates the set itself. The
 * members' initialisers register ranges in the order the members are declared, and each member
 * keeps the descriptor index it gets back; the constructors here add what depends on samplers or
 * capabilities. create() has to come last, because the set is made from the ranges present at that
 * moment.
 */
#include "renderer/shaders/descriptor_sets.hpp"

#include "renderer/shaders/shader_library.hpp"

#include <algorithm>

namespace Ulvo {

void ShaderDescriptorSet::create(RenderDevice* device, uint32_t boundlessRangeSize) {
    if (!device) return;
    RenderDescriptorSetDesc desc = description();
    desc.boundlessRangeSize = boundlessRangeSize;
    descriptorSet = device->createDescriptorSet(desc);
}

BicubicDescriptorSet::BicubicDescriptorSet(const ShaderLibrary& library, RenderDevice* device)
    : gSampler(sampler(3, library.nearest.clampClamp.get())) {
    create(device);
}

ComposeDescriptorSet::ComposeDescriptorSet(const ShaderLibrary& library, RenderDevice* device)
    : gSampler(sampler(0, library.linear.clampClamp.get())),
      texture1(texture(1)),
      gDiffuse(texture(2)),
      gDirectLight(texture(3)),
      gIndirectLight(texture(4)),
      gReflection(texture(5)),
      gRefraction(texture(6)),
      gTransparent(texture(7)) {
    create(device);
}

// The parameter can't be called `sampler` here, as it would hide the method that the initialiser
// calls.
VideoInterfaceDescriptorSet::VideoInterfaceDescriptorSet(const RenderSampler* imageSampler, RenderDevice* device)
    : gSampler(sampler(2, imageSampler)) {
    create(device);
}

PostProcessDescriptorSet::PostProcessDescriptorSet(const ShaderLibrary& library, RenderDevice* device)
    : gSampler(sampler(4, library.linear.clampClamp.get())) {
    create(device);
}

MainDescriptorSet::MainDescriptorSet(const ShaderLibrary& library, bool raytracing, RenderDevice* device) {
    // The members' initialisers have run before this body and taken bindings 1 to 6.
    uint32_t binding = 7;
    const auto addSamplers = [&](const SamplerSet& samplers) {
        uint32_t first = UINT32_MAX;
        for (const RenderSampler* each : samplers.withoutBorder()) first = std::min(first, sampler(binding++, each));
        return first;
    };
    gLinearWrapWrapSampler = addSamplers(library.linear);
    gNearestWrapWrapSampler = addSamplers(library.nearest);
    RtParams = constantBuffer(binding++);
    if (raytracing) accelerationStructure = addRange(Type::ACCELERATION_STRUCTURE, binding);
    // Counted on even without ray tracing, so that byteAddressBuffers begin at binding 27 either
    // way. Their indices do move: the first is 26 with the acceleration structure and 25 without,
    // so descriptors must be written at the stored index.
    binding++;
    for (uint32_t& index : byteAddressBuffers) index = byteBuffer(binding++);
    for (uint32_t& index : structuredBuffers) index = structuredBuffer(binding++);
    for (uint32_t& index : rwFormattedBuffers) index = writtenFormattedBuffer(binding++);
    for (uint32_t& index : rwTextures) index = writtenTexture(binding++);
    texture67 = texture(binding);
    create(device);
}

uint32_t RasterTexturesDescriptorSet::maxCount(Kind kind, const RenderDeviceCapabilities& capabilities) {
    if (capabilities.descriptorIndexing) return 8192;
    return kind == Kind::Textures ? 8 : 1;
}

RasterTexturesDescriptorSet::RasterTexturesDescriptorSet(Kind kind, const RenderDeviceCapabilities& capabilities) {
    stages = RenderShaderStageFlags::PIXEL;
    const uint32_t count = maxCount(kind, capabilities);
    if (capabilities.descriptorIndexing) addBoundlessRange(Type::TEXTURE, 0, count);
    else addRange(Type::TEXTURE, 0, count);
}

RasterTexturesDescriptorSet::RasterTexturesDescriptorSet(Kind kind, RenderDevice& device, uint32_t count)
    : RasterTexturesDescriptorSet(kind, device.getCapabilities()) {
    // The delegated constructor has already added the range at its full size. With descriptor
    // indexing, a count of 10000 is cut to 8192 here.
    create(&device, std::min(count, maxCount(kind, device.getCapabilities())));
}

} // namespace Ulvo

/*
 * Gives the textures of a frame numbered slots and gets them to the raster shaders. beginFrame
 * leaves just the dummies in slot 0; resolveTiles then copies the cache's slots under its lock,
 * adds images that the game drew, and writes slot numbers into the GPUTiles. recordBarriers has to
 * follow before the draws, and bind turns the numbers into descriptor sets. A slot's version tells
 * whether a descriptor written earlier still holds the right texture.
 */
#include "renderer/frame/texture_bindings.hpp"

#include <algorithm>
#include <utility>

namespace Ulvo {

TextureBindings::TextureBindings(RenderDevice* device)
    : device(device),
      indexing(device->getCapabilities().descriptorIndexing),
      maxSlots(indexing ? RasterTexturesDescriptorSet::maxCount(Kind::Textures, device->getCapabilities())
                        : UINT32_MAX),
      dummyTexture(device->createTexture({.width = 4, .height = 4, .format = RenderFormat::R8G8B8A8_UNORM})),
      dummyMemory(device->createTexture({.dimension = RenderTextureDimension::TEXTURE_1D,
                                         .width = 4,
                                         .height = 1,
                                         .format = RenderFormat::R8_UINT})) {}

void TextureBindings::beginFrame() {
    // Version 1 differs from the 0 of a fresh entry in writtenVersions, so new arrays get the
    // dummies written once and not again.
    slots.assign(1, {dummyTexture.get(), dummyMemory.get(), 1});
    barriers.clear();
    drawTextures.beginFrame();
    drawMemories.beginFrame();
    forgetBound();
}

void TextureBindings::copySlots(const TextureMap& map) {
    // The dummies stay, so the cache's texture i is in slot i + 1, and its free space 4 becomes
    // slot 5. Images added by an earlier call are dropped.
    slots.resize(1);
    for (uint32_t i = 0; i < map.textures.size(); ++i) {
        const Texture* texture = map.textures[i].get();
        const Texture* replacement = map.replacementOf(i);
        const Texture* shown = replacement ? replacement : texture;
        slots.push_back(
            {shown ? shown->texture.get() : nullptr, texture ? texture->tmem.get() : nullptr, map.versions[i]});
    }
    freeSlots.clear();
    for (const uint32_t slot : map.freeSpaces) freeSlots.push_back(slot + 1);
}

uint32_t TextureBindings::addTexture(const RenderTexture* texture) {
    uint32_t slot = uint32_t(slots.size());
    if (freeSlots.empty()) {
        slots.emplace_back();
    } else {
        slot = freeSlots.back();
        freeSlots.pop_back();
    }
    // The count starts at 0 and wraps, so the first image gets 4294967295 and the next 4294967294.
    // With a fresh version updateArrays writes the descriptor even if the same image was in this
    // slot before.
    slots[slot] = {.texture = texture, .version = --lastAddedVersion};
    barriers.push_back({const_cast<RenderTexture*>(texture), RenderTextureLayout::SHADER_READ});
    return slot;
}

/// How a tile samples a part of an image that the game drew.
static GPUTile describeTileCopy(const TileCopy& copy, const DrawCallTile& tile) {
    // At least 1, so that a tile without a size doesn't divide by zero. A copy 640 wide for 320
    // framebuffer pixels gives a scale of 2. The texture index stays 0 until the caller has a
    // slot.
    const float scaleX = float(copy.copyWidth) / float(std::max<uint16_t>(tile.framebufferWidth, 1));
    const float scaleY = float(copy.copyHeight) / float(std::max<uint16_t>(tile.framebufferHeight, 1));
    return {.ulScaleX = scaleX,
            .ulScaleY = scaleY,
            .tcScaleX = scaleX,
            .tcScaleY = scaleY,
            .shiftX = copy.sampling.first,
            .maskX = -copy.sampling.step,
            .width = float(copy.copyWidth),
            .height = float(copy.copyHeight),
            .mipmaps = 1};
}

static GPUTile describeTexture(const TextureUse& use, const DrawCallTile& tile) {
    uint32_t flags = 0;
    // A replacement rules out RawTMEM, and without descriptor indexing bind passes on a slot's
    // tmem only for tiles with that flag.
    if (use.hasReplacement) flags |= GPUTile::Replacement;
    else if (tile.exceedsTMEM) flags |= GPUTile::RawTMEM;
    if (use.hasMipmaps) flags |= GPUTile::HasMipmaps;
    if (use.halfShift) flags |= GPUTile::HalfTexelShift;
    if (use.hasLevelsInRow) flags |= GPUTile::LevelsInRow;
    return {.ulScaleX = use.scale.x,
            .ulScaleY = use.scale.y,
            .tcScaleX = use.scale.x,
            .tcScaleY = use.scale.y,
            .textureIndex = use.index + 1,
            .width = use.dimensions.x,
            .height = use.dimensions.y,
            .mipmaps = use.dimensions.z,
            .flags = flags};
}

void TextureBindings::resolveTiles(WorkloadDrawData& drawData, uint32_t firstTile, uint32_t endTile,
                                   TextureCache& cache, const ResourceMaps& images, uint64_t frame) {
    {
        const std::lock_guard lock(cache.textureMapMutex);
        TextureMap& map = cache.textureMap;
        copySlots(map);
        for (uint32_t i = firstTile; i < endTile; ++i) {
            const DrawCallTile& tile = drawData.drawCallTiles[i];
            GPUTile& gpuTile = drawData.gpuTiles[i];
            // Cleared first, so that a tile skipped below keeps index 0 and gets the dummies.
            gpuTile = {};
            if (!tile.valid) continue;
            TextureUse use;
            if (tile.fromFramebuffer) {
                const auto copy = images.tileCopyMap.find(tile.textureReference);
                if (copy == images.tileCopyMap.end() || !copy->second.texture || !copy->second.texture->isValid())
                    continue;
                gpuTile = describeTileCopy(copy->second, tile);
                gpuTile.textureIndex = addTexture(copy->second.texture.get());
            } else if (map.use(tile.textureReference, frame, use)) {
                gpuTile = describeTexture(use, tile);
            }
            if (gpuTile.textureIndex >= maxSlots) gpuTile = {};
        }
    }
    if (indexing) updateArrays();
}

void TextureBindings::updateArrays() {
    const uint32_t count = std::min(uint32_t(slots.size()), maxSlots);
    if (!arrays || arrayCapacity < count) {
        // Half as much again leaves room to grow: 100 slots make arrays of 151, unless maxSlots is
        // less. New sets have no descriptors yet, so the written versions are forgotten and the
        // loop fills them.
        arrayCapacity = std::min(count * 3 / 2 + 1, maxSlots);
        arrays = std::make_unique<Sets>(*device, arrayCapacity);
        writtenVersions.clear();
    }
    writtenVersions.resize(std::max<size_t>(writtenVersions.size(), count));
    for (uint32_t i = 0; i < count; ++i) {
        uint32_t& written = writtenVersions[i];
        const Slot& slot = slots[i];
        if (slot.version == written) continue;
        written = slot.version;
        if (slot.texture) arrays->textures.descriptorSet->setTexture(i, slot.texture, RenderTextureLayout::SHADER_READ);
        if (slot.tmem) arrays->memories.descriptorSet->setTexture(i, slot.tmem, RenderTextureLayout::SHADER_READ);
    }
}

void TextureBindings::recordBarriers(RenderCommandList& commands) {
    // Once is enough, since nothing here moves the dummies to another layout later.
    if (!dummiesReady) {
        for (RenderTexture* dummy : {dummyTexture.get(), dummyMemory.get()})
            barriers.push_back({dummy, RenderTextureLayout::SHADER_READ});
        dummiesReady = true;
    }
    if (barriers.empty()) return;
    commands.barriers(RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE, nullptr, 0, barriers.data(),
                      uint32_t(barriers.size()));
    barriers.clear();
}

// Frees the sets that the last frame didn't use. One used in frame 1 but not in frame 2 has its
// mark cleared at the start of 2 and is given up at the start of 3. The GPU must be done with it
// by then, because get writes other textures into it.
void TextureBindings::DrawSets::beginFrame() {
    for (auto each = kept.begin(); each != kept.end();) {
        if (std::exchange(each->second.isUsed, false)) {
            ++each;
        } else {
            unused.push_back(std::move(each->second.set));
            each = kept.erase(each);
        }
    }
}

RenderDescriptorSet* TextureBindings::DrawSets::get(RenderDevice& device, std::span<const Sampled> textures) {
    std::array<uint64_t, maxCount> key{};
    for (size_t i = 0; i < textures.size(); ++i) key[i] = textures[i].id;
    auto& [set, isUsed] = kept[key];
    isUsed = true;
    if (set) return set->descriptorSet.get();

    if (unused.empty()) {
        set = std::make_unique<RasterTexturesDescriptorSet>(kind, device, uint32_t(textures.size()));
    } else {
        // Any unused set fits, because one DrawSets is asked for the same number of textures each
        // time: 8 for drawTextures, 1 for drawMemories.
        set = std::move(unused.back());
        unused.pop_back();
    }
    for (uint32_t i = 0; i < textures.size(); ++i)
        set->descriptorSet->setTexture(i, textures[i].texture, RenderTextureLayout::SHADER_READ);
    return set->descriptorSet.get();
}

void TextureBindings::bind(RenderCommandList& commands, std::span<const GPUTile> tiles) {
    if (indexing) {
        if (!arrays) updateArrays();
        return bindSets(commands, arrays->textures.descriptorSet.get(), arrays->memories.descriptorSet.get());
    }

    std::array<DrawSets::Sampled, DrawSets::maxCount> textures;
    // Places that stay unfilled have id 0, so they add nothing to the key that tells sets apart.
    textures.fill({dummyTexture.get()});
    DrawSets::Sampled memory = {dummyMemory.get()};
    for (size_t i = 0; i < std::min(tiles.size(), textures.size()); ++i) {
        const Slot& slot = slots[tiles[i].textureIndex];
        // Version 3 in slot 5 gives 3 * 2^32 + 5, so a slot that gets another texture also gets
        // another key and not the old set.
        const uint64_t id = uint64_t(slot.version) << 32 | tiles[i].textureIndex;
        if (slot.texture) textures[i] = {slot.texture, id};
        if (slot.tmem && tiles[i].flags & GPUTile::RawTMEM) memory = {slot.tmem, id};
    }
    bindSets(commands, drawTextures.get(*device, textures), drawMemories.get(*device, {&memory, 1}));
}

void TextureBindings::bindSets(RenderCommandList& commands, RenderDescriptorSet* textures,
                               RenderDescriptorSet* memories) {
    // Comparing pointers is enough: a kept set isn't given other textures before the next
    // beginFrame, and that forgets what is bound.
    if (std::exchange(boundTextures, textures) != textures) commands.setGraphicsDescriptorSet(textures, 1);
    if (std::exchange(boundMemories, memories) != memories) commands.setGraphicsDescriptorSet(memories, 2);
}

} // namespace Ulvo

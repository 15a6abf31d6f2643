/// Writes the game's textures into a folder, from which texture packs are made. The folder is a pack already: each
/// texture is there as a picture that can be painted over, and beside it lies what the console had of it.
#pragma once

#include "renderer/common/load_operation.hpp"
#include "renderer/replacement/replacement_database.hpp"
#include "renderer/textures/texture_hash.hpp"

#include <filesystem>
#include <set>
#include <span>

namespace Ulvo {

class TextureDumper {
public:
    /// What a texture was made from.
    struct Console {
        TMEM tmem;
        std::span<const LoadOperation, 512> loads; // the last one that started at each word of texture memory
        std::span<const uint8_t> memory;
    };

    /// All textures that are seen from now on are written, also those that were dumped before.
    void start(const std::filesystem::path& folder);
    void stop();
    bool isActive() const { return !folder.empty(); }

    /// Each texture once.
    void writeDump(uint64_t hash, const TileDescriptor& tile, uint32_t width, uint32_t height, uint32_t tlut,
                   const Console& console);
    /// Brings the pack's list up to date; to be called now and then.
    void writeList();

private:
    std::filesystem::path folder;
    std::set<uint64_t> dumpedHashes;
    ReplacementDatabase list;
    bool hasNewTextures = false;
};

} // namespace Ulvo

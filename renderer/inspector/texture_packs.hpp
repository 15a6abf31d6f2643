/// The tab "Textures", where texture packs are loaded and made, and what the debugger shows of a single texture.
#pragma once

#include "renderer/inspector/file_requests.hpp"
#include "renderer/textures/texture_dumper.hpp"
#include "renderer/textures/texture_replacements.hpp"

namespace Ulvo {

class TexturePackInspector {
public:
    TexturePackInspector(TextureReplacements& replacements, TextureDumper& dumper, FileRequests& files)
        : replacements(replacements), dumper(dumper), files(files) {}

    void drawTab();

    /// A texture's name and its replacement, which can be chosen here. `shifts`: its texels are read between two, so an
    /// image's lie half a texel further unless it says otherwise.
    void drawTexture(uint64_t hash, bool shifts);

private:
    void drawDefaults(const ReplacementStatus& status);
    void askForPacks(FileRequests::Kind kind, std::vector<std::filesystem::path> chosen);
    void replace(uint64_t hash, bool shifts);

    TextureReplacements& replacements;
    TextureDumper& dumper;
    FileRequests& files;
    uint64_t refusedHash = 0;  // whose image didn't lie in the pack's folder
    bool couldNotSave = false; // when that was tried last
};

} // namespace Ulvo

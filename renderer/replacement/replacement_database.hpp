/// A texture pack's list: which of its images replaces which texture, and how that is to be loaded. It lies in the pack
/// as "ulvo.json".
#pragma once

#include <nlohmann/json_fwd.hpp>

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace Ulvo {

class FileSystem;

inline constexpr const char* replacementDatabaseName = "ulvo.json";

/// Which hash names the images that have no path in the list.
enum class ReplacementAutoPath : int32_t { Ulvo, Rice };
/// With the pack, in the background when its texture shows, or at once while the frame waits.
enum class ReplacementOperation : int32_t { Preload, Stream, Stall, Auto };
/// Whether the image's texels lie half a texel further than the texture's.
enum class ReplacementShift : int32_t { None, Half, Auto };

struct ReplacementConfiguration {
    static constexpr int32_t currentVersion = 3;

    ReplacementAutoPath autoPath = ReplacementAutoPath::Ulvo;
    ReplacementOperation defaultOperation = ReplacementOperation::Stream;
    ReplacementShift defaultShift = ReplacementShift::Half;
    int32_t configurationVersion = currentVersion;
    int32_t hashVersion = 5;

    bool operator==(const ReplacementConfiguration&) const = default;
};

struct ReplacementHashes {
    std::string ulvo, rice;

    bool operator==(const ReplacementHashes&) const = default;
};

struct ReplacementTexture {
    std::string path; // in the pack; empty when the file is named after the hash
    ReplacementHashes hashes;
    ReplacementOperation operation = ReplacementOperation::Auto;
    ReplacementShift shift = ReplacementShift::Auto;

    bool operator==(const ReplacementTexture&) const = default;
};

/// Decides for the paths that match, where an entry leaves it open. '?' stands for a character, '*' for any number.
template <class Value> struct ReplacementFilter {
    std::string wildcard;
    Value value;

    bool operator==(const ReplacementFilter&) const = default;
};
using ReplacementOperationFilter = ReplacementFilter<ReplacementOperation>;
using ReplacementShiftFilter = ReplacementFilter<ReplacementShift>;

/// An entry whose file was found.
struct ResolvedReplacement {
    uint32_t fileSystemIndex = 0; // of the pack among those that are loaded
    std::string relativePath;
    ReplacementOperation resolvedOperation, operation; // never Auto, and as the entry has it
    ReplacementShift resolvedShift, shift;
};
using ResolvedReplacements = std::unordered_map<uint64_t, ResolvedReplacement>; // by the texture's hash

class ReplacementDatabase {
public:
    ReplacementConfiguration config;
    std::vector<ReplacementTexture> textures;                 // of two with the same hash, the later one counts
    std::vector<ReplacementOperationFilter> operationFilters; // the last one that matches decides
    std::vector<ReplacementShiftFilter> shiftFilters;
    std::vector<std::string> extraFiles;

    /// Adds an entry or takes the place of the one with its hash. Returns its index.
    uint32_t addReplacement(const ReplacementTexture& entry);
    /// An empty entry when there is none.
    ReplacementTexture getReplacement(uint64_t hash) const;

    ReplacementOperation resolveOperation(std::string_view path, ReplacementOperation operation) const;
    ReplacementShift resolveShift(std::string_view path, ReplacementShift shift) const;

    /// Finds the entries' files, whatever the case of their names.
    ResolvedReplacements resolvePaths(const FileSystem& files, uint32_t fileSystemIndex,
                                      std::vector<uint64_t>* missingHashes = nullptr) const;
    /// After filters or defaults have changed.
    void resolveAgain(ResolvedReplacements& replacements) const;

    void indexHashes(); // after `textures` was replaced

private:
    std::unordered_map<uint64_t, uint32_t> hashIndex;
};

// What doesn't fit throws the JSON library's exceptions.
nlohmann::json replacementDatabaseToJson(const ReplacementDatabase& database);
ReplacementDatabase replacementDatabaseFromJson(const nlohmann::json& json);

/// The same for all spellings of a path in a pack: packs come from systems where case doesn't matter.
std::string pathKey(const std::string& path);

std::string formatTextureHash(uint64_t hash);
uint64_t parseHashString(const std::string& text);

} // namespace Ulvo

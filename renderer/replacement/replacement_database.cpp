/*
 * Reads and writes the list of replacement textures and finds the image file for each of them. The
 * JSON reader fills the textures and then builds the hash index, which getReplacement and
 * addReplacement rely on. resolvePaths lists the images of a file system and matches them to the
 * entries, by path where an entry has one and otherwise by the hash in the file's name. An
 * operation or shift of Auto is settled by the filters and the configured defaults, and results
 * keep both the setting and its outcome so that resolveAgain can repeat that step.
 */
#include "renderer/replacement/replacement_database.hpp"

#include "platform/json.hpp"
#include "renderer/common/file_system.hpp"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>

using nlohmann::json;

namespace Ulvo {

// The first pair of each table is also what an unknown word is read as, so the order matters: an
// unknown operation becomes Preload.
NLOHMANN_JSON_SERIALIZE_ENUM(ReplacementAutoPath,
                             {{ReplacementAutoPath::Ulvo, "ulvo"}, {ReplacementAutoPath::Rice, "rice"}})
NLOHMANN_JSON_SERIALIZE_ENUM(ReplacementOperation, {{ReplacementOperation::Preload, "preload"},
                                                    {ReplacementOperation::Stream, "stream"},
                                                    {ReplacementOperation::Stall, "stall"},
                                                    {ReplacementOperation::Auto, "auto"}})
NLOHMANN_JSON_SERIALIZE_ENUM(ReplacementShift, {{ReplacementShift::None, "none"},
                                                {ReplacementShift::Half, "half"},
                                                {ReplacementShift::Auto, "auto"}})

namespace {

std::string withSlashes(std::string path) {
    std::ranges::replace(path, '\\', '/');
    return path;
}

std::string lowerCase(std::string text) {
    // Only ASCII letters change, whatever the locale; the bytes of other UTF-8 characters stay as
    // they are.
    for (char& c : text)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return text;
}

// Compares a whole path with a pattern in which ? stands for one character and * for any number,
// slashes included. Only the last star is ever widened. For "ab.png" and "*.png", the star first
// takes nothing, then "a", then "ab", after which the rest matches. Case counts.
bool matches(std::string_view path, std::string_view pattern) {
    constexpr size_t none = std::string_view::npos;
    size_t p = 0, star = none, afterStar = 0;
    for (size_t i = 0; i < path.size();) {
        // Tested before the plain comparison, or a * in the path would use up the star as an
        // ordinary character.
        if (p < pattern.size() && pattern[p] == '*') star = p++, afterStar = i;
        else if (p < pattern.size() && (pattern[p] == '?' || pattern[p] == path[i])) ++p, ++i;
        else if (star == none) return false;
        else p = star + 1, i = ++afterStar; // the star takes one more
    }
    return pattern.find_first_not_of('*', p) == none;
}

// A value other than Auto wins outright. Otherwise the last matching filter decides, and the
// default only if none matches. With "*" set to Preload and then "*.png" to Stall, "a.png" gets
// Stall and "a.dds" Preload.
template <class Value>
Value resolve(std::string_view path, Value value, Value byDefault,
              const std::vector<ReplacementFilter<Value>>& filters) {
    if (value != Value::Auto) return value;
    for (const auto& filter : filters)
        if (matches(path, filter.wildcard)) byDefault = filter.value;
    return byDefault;
}

/// The part of a file's name that says which texture it is for; empty when none does.
std::string keyOf(const std::string& path, ReplacementAutoPath autoPath) {
    // Without a slash rfind gives npos, and adding 1 wraps to 0, which takes the whole path.
    const std::string name = path.substr(path.rfind('/') + 1);
    // Up to the first dot, so "00AB.x.dds" gives "00ab".
    if (autoPath == ReplacementAutoPath::Ulvo) return lowerCase(name.substr(0, name.find('.')));
    // Between the first # and the last _: "GAME#1A2B#0#2_all.png" gives "1a2b#0#2".
    const size_t first = name.find('#'), last = name.rfind('_');
    return first != name.npos && last != name.npos && first < last ? lowerCase(name.substr(first + 1, last - first - 1))
                                                                   : std::string();
}

template <class Value> json filtersToJson(const std::vector<ReplacementFilter<Value>>& filters, const char* key) {
    json list = json::array();
    for (const auto& filter : filters) list.push_back({{"wildcard", filter.wildcard}, {key, filter.value}});
    return list;
}

template <class Value>
std::vector<ReplacementFilter<Value>> filtersFromJson(const json& list, const char* key, Value byDefault) {
    std::vector<ReplacementFilter<Value>> filters;
    // The order is kept because later filters override earlier ones. Patterns get forward slashes,
    // like the paths they are compared with.
    for (const json& filter : list.get_ref<const json::array_t&>())
        filters.push_back({withSlashes(filter.value("wildcard", std::string())), filter.value(key, byDefault)});
    return filters;
}

} // namespace

std::string formatTextureHash(uint64_t hash) {
    // 16 digits and the terminating zero. Small hashes are padded: 0x1a becomes
    // "000000000000001a".
    char text[17];
    std::snprintf(text, sizeof text, "%016llx", (unsigned long long)hash);
    return text;
}

// Makes paths comparable that differ only in case or kind of slash. It is for lookups; results
// keep the file's own case.
std::string pathKey(const std::string& path) { return lowerCase(withSlashes(path)); }

// Reading stops at the first character that isn't a hex digit, and text without any gives 0.
uint64_t parseHashString(const std::string& text) { return std::strtoull(text.c_str(), nullptr, 16); }

// Must run again whenever textures is changed other than through addReplacement, since the index
// holds positions. Of several entries with the same hash the last is found.
void ReplacementDatabase::indexHashes() {
    hashIndex.clear();
    for (uint32_t i = 0; i < textures.size(); ++i)
        if (!textures[i].hashes.ulvo.empty()) hashIndex[parseHashString(textures[i].hashes.ulvo)] = i;
}

uint32_t ReplacementDatabase::addReplacement(const ReplacementTexture& entry) {
    // The position offered is the one that push_back will fill: with 3 textures, a new hash gets
    // 3. A known hash keeps its position, and its entry is replaced.
    const auto [place, isNew] = hashIndex.try_emplace(parseHashString(entry.hashes.ulvo), uint32_t(textures.size()));
    if (isNew) textures.push_back(entry);
    else textures[place->second] = entry;
    return place->second;
}

ReplacementTexture ReplacementDatabase::getReplacement(uint64_t hash) const {
    const auto found = hashIndex.find(hash);
    // An unknown hash gives an entry as newly constructed, not an error.
    return found == hashIndex.end() ? ReplacementTexture() : textures[found->second];
}

ReplacementOperation ReplacementDatabase::resolveOperation(std::string_view path,
                                                           ReplacementOperation operation) const {
    return resolve(path, operation, config.defaultOperation, operationFilters);
}

ReplacementShift ReplacementDatabase::resolveShift(std::string_view path, ReplacementShift shift) const {
    return resolve(path, shift, config.defaultShift, shiftFilters);
}

ResolvedReplacements ReplacementDatabase::resolvePaths(const FileSystem& files, uint32_t fileSystemIndex,
                                                       std::vector<uint64_t>* missingHashes) const {
    std::vector<std::string> images;
    for (const auto file = files.begin(); !file->equals(*files.end()); file->increment())
        if (const std::string name = lowerCase(file->value()); name.ends_with(".dds") || name.ends_with(".png"))
            images.push_back(file->value());
    std::ranges::sort(images); // or each start might take another one of two
    std::map<std::string, std::string> byPath, byKey;
    for (const std::string& image : images) {
        const std::string path = withSlashes(image);
        // Of paths that differ only in case or slashes the first in sorted order stays, while the
        // assignment to byKey below keeps the last file of a key.
        byPath.try_emplace(pathKey(path), path);
        if (const std::string key = keyOf(path, config.autoPath); !key.empty()) byKey[key] = path;
    }

    ResolvedReplacements result;
    for (const ReplacementTexture& entry : textures) {
        const uint64_t hash = parseHashString(entry.hashes.ulvo);
        const std::string* file = nullptr;
        // Does nothing once a file is found, so the order of the calls is the order of preference.
        // The pointer leads into the maps, which don't change from here on.
        const auto lookUp = [&file](const auto& in, const std::string& name) {
            const auto found = in.find(name);
            if (!file && found != in.end()) file = &found->second;
        };
        if (entry.path.empty()) {
            // An empty hash finds nothing, as empty keys were never stored.
            lookUp(byKey, config.autoPath == ReplacementAutoPath::Ulvo ? entry.hashes.ulvo : entry.hashes.rice);
        } else {
            // The extension in the list isn't binding: "Tex\Wall.png" becomes "tex/wall", and
            // "tex/wall.dds" is tried before "tex/wall.png".
            std::string stem = pathKey(entry.path);
            if (stem.ends_with(".dds") || stem.ends_with(".png")) stem.resize(stem.size() - 4);
            lookUp(byPath, stem + ".dds");
            lookUp(byPath, stem + ".png");
            // Only entries that name a path are reported; those matched by hash may lack a file
            // without notice.
            if (!file && missingHashes) missingHashes->push_back(hash);
        }
        if (file)
            result.try_emplace(hash, ResolvedReplacement{.fileSystemIndex = fileSystemIndex,
                                                         .relativePath = *file,
                                                         .resolvedOperation = resolveOperation(*file, entry.operation),
                                                         .operation = entry.operation,
                                                         .resolvedShift = resolveShift(*file, entry.shift),
                                                         .shift = entry.shift});
    }
    return result;
}

// For when filters or defaults have changed. The choice of files stays, and settings other than
// Auto come out as before.
void ReplacementDatabase::resolveAgain(ResolvedReplacements& replacements) const {
    for (auto& [hash, replacement] : replacements) {
        replacement.resolvedOperation = resolveOperation(replacement.relativePath, replacement.operation);
        replacement.resolvedShift = resolveShift(replacement.relativePath, replacement.shift);
    }
}

json replacementDatabaseToJson(const ReplacementDatabase& database) {
    const ReplacementConfiguration& c = database.config;
    json textures = json::array();
    for (const ReplacementTexture& entry : database.textures) {
        json& texture = textures.emplace_back(
            json{{"path", entry.path}, {"hashes", {{"ulvo", entry.hashes.ulvo}, {"rice", entry.hashes.rice}}}});
        // Auto is left out because the reader assumes it for a missing key.
        if (entry.operation != ReplacementOperation::Auto) texture["operation"] = entry.operation;
        if (entry.shift != ReplacementShift::Auto) texture["shift"] = entry.shift;
    }
    // A braced list becomes a JSON object only if each of its elements is a pair that begins with
    // a string. Adding anything else would turn it into an array.
    return {{"configuration",
             {{"configurationVersion", ReplacementConfiguration::currentVersion},
              {"autoPath", c.autoPath},
              {"defaultOperation", c.defaultOperation},
              {"defaultShift", c.defaultShift},
              {"hashVersion", c.hashVersion}}},
            {"textures", std::move(textures)},
            {"operationFilters", filtersToJson(database.operationFilters, "operation")},
            {"shiftFilters", filtersToJson(database.shiftFilters, "shift")},
            {"extraFiles", database.extraFiles}};
}

ReplacementDatabase replacementDatabaseFromJson(const json& file) {
    file.get_ref<const json::object_t&>(); // or it isn't one
    ReplacementDatabase database;
    if (file.contains("configuration")) {
        const json& c = file["configuration"];
        // The version matters only if "defaultShift" is missing: from 3 on that means Half, below
        // it None. No version counts as 1.
        const bool isNew = c.value("configurationVersion", 1) >= 3;
        database.config = {.autoPath = c.value("autoPath", ReplacementAutoPath::Ulvo),
                           .defaultOperation = c.value("defaultOperation", ReplacementOperation::Stream),
                           .defaultShift =
                               c.value("defaultShift", isNew ? ReplacementShift::Half : ReplacementShift::None),
                           .hashVersion = c.value("hashVersion", 1)};
    }
    // Must outlive the lambda's results, which are references to it or into the file. The explicit
    // return type avoids copying whole lists.
    const json none = json::array();
    const auto list = [&](const char* key) -> const json& { return file.contains(key) ? file[key] : none; };
    for (const json& texture : list("textures").get_ref<const json::array_t&>()) {
        const json hashes = texture.value("hashes", json::object());
        // "ulvov1" is read only where "ulvo" is missing; writing uses "ulvo" alone.
        database.textures.push_back({.path = texture.value("path", std::string()),
                                     .hashes = {.ulvo = hashes.value("ulvo", hashes.value("ulvov1", std::string())),
                                                .rice = hashes.value("rice", std::string())},
                                     .operation = texture.value("operation", ReplacementOperation::Auto),
                                     .shift = texture.value("shift", ReplacementShift::Auto)});
    }
    database.operationFilters = filtersFromJson(list("operationFilters"), "operation", ReplacementOperation::Stream);
    database.shiftFilters = filtersFromJson(list("shiftFilters"), "shift", ReplacementShift::Half);
    database.extraFiles = list("extraFiles").get<std::vector<std::string>>();
    // Comes after the textures are complete; until then getReplacement would find none of them.
    database.indexHashes();
    return database;
}

} // namespace Ulvo

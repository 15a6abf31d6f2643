/*
 * Matches the microcode in console memory against tables of segment hashes and hands out a GBI
 * with fitting handlers. detect looks up the text and the data segment separately, then wants a
 * descriptor that both rows list; when either segment is unknown, the name in the data can decide
 * instead, if allowNameDetection permits. use lays out a family's GBI on first need and rewrites
 * its flags at each call, so microcodes of one family share one object and a pointer from an
 * earlier detection sees the newer flags. The GBIs belong to the manager, which must outlive those
 * pointers.
 */
#include "renderer/hle/gbi_manager.hpp"

#include "renderer/common/console_memory.hpp"

#define XXH_INLINE_ALL
#include <xxhash.h>

#include <algorithm>
#include <cstdio>
#include <optional>
#include <string>
#include <string_view>

namespace Ulvo {
namespace {

// Keeps one row for each pair of size and hash, and lists further descriptors in that row. A new
// row goes behind those of its size, which keeps the ascending order that findSegment relies on.
void addRow(std::vector<GBIHashEntry>& segments, uint32_t size, uint64_t hash, const GBIDescriptor* descriptor) {
    const auto same = [&](const GBIHashEntry& entry) { return entry.size == size && entry.hash == hash; };
    if (const auto entry = std::ranges::find_if(segments, same); entry != segments.end())
        return entry->descriptors.push_back(descriptor);
    const auto place = std::ranges::upper_bound(segments, size, {}, &GBIHashEntry::size);
    segments.insert(place, {size, hash, {descriptor}});
}

/// The longest match, or null. Rows come by ascending size, so that every byte is hashed once.
const GBIHashEntry* findSegment(const std::vector<GBIHashEntry>& segments, const uint8_t* memory, uint32_t address) {
    XXH3_state_t state;
    XXH3_64bits_reset(&state);
    uint64_t hash = 0;
    uint32_t hashed = 0;
    const GBIHashEntry* match = nullptr;
    for (const GBIHashEntry& entry : segments) {
        // Sizes ascend, so when this row doesn't fit into memory no later one can.
        if (!isInConsoleMemory(address, entry.size)) break;
        // A digest leaves the state usable, so hashing goes on where it stopped: sizes 0x100,
        // 0x100 and 0x180 hash 0x100 bytes, then none, then 0x80 more.
        if (entry.size > hashed) {
            XXH3_64bits_update(&state, memory + address + hashed, entry.size - hashed);
            hash = XXH3_64bits_digest(&state);
            hashed = entry.size;
        }
        if (entry.hash == hash) match = &entry;
        if (entry.hash == GBIHashEntry::Placeholder)
            std::printf("HASH: 0x%016llXULL SIZE: 0x%X\n", (unsigned long long)hash, hashed);
    }
    return match;
}

// Compares pointers, not contents, so both rows must list the very same descriptor object. The
// search runs from the back of the text row's list: of several shared descriptors the one added
// last wins, and addMicrocode can thus override a built-in one.
const GBIDescriptor* sharedDescriptor(const GBIHashEntry& text, const GBIHashEntry& data) {
    const auto isShared = [&](const GBIDescriptor* d) { return std::ranges::count(data.descriptors, d) != 0; };
    const auto last = std::find_if(text.descriptors.rbegin(), text.descriptors.rend(), isShared);
    return last == text.descriptors.rend() ? nullptr : *last;
}

/// The name that most microcodes carry in their data segment.
std::string nameInData(const uint8_t* memory, uint32_t dataAddress) {
    std::string window(2048, '\0');
    for (uint32_t i = 0; i < window.size(); ++i) window[i] = char(readConsoleByte(memory, dataAddress + i));
    const size_t start = window.find("RSP");
    if (start == std::string::npos) return {};
    // A zero ends the name as well as a line break. Without the cast, bytes from 0x80 on could be
    // negative and would end it too. If nothing ends it, the name runs to the end of the window.
    const auto isEnd = [](char c) { return uint8_t(c) <= '\n'; };
    return {window.begin() + start, std::find_if(window.begin() + start, window.end(), isEnd)};
}

bool contains(std::string_view name, std::string_view part) { return name.find(part) != std::string_view::npos; }

/// How long the microcode's segments are, as far as its data segment tells.
struct SegmentSizes {
    std::optional<uint32_t> text, data;
};
SegmentSizes sizesInData(std::string_view name, const uint8_t* memory, uint32_t dataAddress) {
    const auto word = [&](uint32_t offset) { return readConsoleWord(memory, dataAddress + offset); };
    const auto half = [&](uint32_t offset) { return readConsoleHalf(memory, dataAddress + offset); };
    if (!contains(name, "2.")) return {};
    // The sum is the offset of the last byte, hence the 1: a word of 0x1080 and a half of 0x2FF
    // make 0x1380 bytes. Names with F3DZEX don't match here and get no sizes.
    if (contains(name, "F3DEX")) return {word(0x410) + half(0x414) + 1, half(0x380)};
    if (contains(name, "S2DEX")) return {word(0x31C) + half(0x320) + 1, std::nullopt};
    return {};
}

std::optional<GBIFamily> familyByName(std::string_view name) {
    const bool second = contains(name, "2.");
    if (contains(name, "S2DEX")) return second ? GBIFamily::S2DEX2 : GBIFamily::S2DEX;
    if (contains(name, "L3DEX")) return second ? GBIFamily::L3DEX2 : GBIFamily::None;
    if (contains(name, "F3DZEX")) return GBIFamily::F3DZEX2;
    if (contains(name, "F3DEX") || contains(name, "F3DLX") || contains(name, "F3DLP"))
        return second ? GBIFamily::F3DEX2 : GBIFamily::F3DEX;
    if (contains(name, "SW Version: 2.0")) return GBIFamily::F3D;
    return std::nullopt;
}

GBIFlags flagsByName(std::string_view name, GBIFamily family) {
    // For "2.08H" afterVersion lands on the H. The version is compared as text: "2.08J" and "2.10"
    // come after "2.08I", "2.06H" before it. A name with F3DZEX may lack "2.", so version is
    // checked before substr, which would throw for npos.
    const size_t version = name.find("2."), afterVersion = name.find_first_not_of("0123456789", version + 2);
    return {.flagLX = contains(name, "F3DLX") || contains(name, "F3DLP"),
            .flagNoN = contains(name, "NoN"),
            .flagRej = contains(name, "Rej"),
            .flagH = family == GBIFamily::F3DEX2 && afterVersion < name.size() && name[afterVersion] == 'H',
            .pointLighting =
                family == GBIFamily::F3DZEX2 && version < name.size() && name.substr(version, 5) >= "2.08I"};
}

/// Hashes a segment's first bytes; when its size can't be right, only as many as the shortest ones have.
struct SegmentHash {
    uint32_t size;
    unsigned long long hash;
};
SegmentHash hashSegment(const uint8_t* memory, uint32_t address, std::optional<uint32_t> size, uint32_t least) {
    // Clamping changes a size that is out of range, and the comparison then fails. With a least of
    // 0xEA0, 0x1390 is kept, while 0x3000 is clamped to 0x2000, differs and falls back to 0xEA0. A
    // missing size compares unequal as well.
    const uint32_t used = std::clamp(size.value_or(least), least, 0x2000u) == size ? *size : least;
    return {used, XXH3_64bits(memory + address, used)};
}

void setUpFamily(GBI& gbi) {
    switch (gbi.family) {
    case GBIFamily::F3D: return setUpF3D(gbi);
    case GBIFamily::F3DGE007: return setUpF3DGE007(gbi);
    case GBIFamily::F3DPD: return setUpF3DPD(gbi);
    case GBIFamily::F3DWaveRace: return setUpF3DWaveRace(gbi);
    case GBIFamily::F3DEX: return setUpF3DEX(gbi);
    case GBIFamily::F3DEX2: return setUpF3DEX2(gbi);
    case GBIFamily::F3DZEX2: return setUpF3DZEX2(gbi);
    case GBIFamily::S2DEX: return setUpS2DEX(gbi);
    case GBIFamily::S2DEX2: return setUpS2DEX2(gbi);
    case GBIFamily::L3DEX2: return setUpL3DEX2(gbi);
    default: return;
    }
}

} // namespace

GBIManager::GBIManager() : textSegments(builtInTextSegments()), dataSegments(builtInDataSegments()) {
    // findSegment needs ascending sizes to stop early and to hash on from row to row.
    std::ranges::stable_sort(textSegments, {}, &GBIHashEntry::size);
    std::ranges::stable_sort(dataSegments, {}, &GBIHashEntry::size);
}

void GBIManager::addMicrocode(const GBIDescriptor& descriptor, uint32_t textSize, uint64_t textHash, uint32_t dataSize,
                              uint64_t dataHash) {
    // A deque doesn't move its elements when it grows at the end, so the pointers in the rows stay
    // valid. Only the pointer to the name is copied: the caller must keep the string alive.
    const GBIDescriptor* kept = &addedDescriptors.emplace_back(descriptor);
    addRow(textSegments, textSize, textHash, kept);
    addRow(dataSegments, dataSize, dataHash, kept);
}

const GBI* GBIManager::detect(const uint8_t* memory, uint32_t textAddress, uint32_t dataAddress) {
    const GBIHashEntry* text = findSegment(textSegments, memory, textAddress);
    const GBIHashEntry* data = findSegment(dataSegments, memory, dataAddress);
    const GBIDescriptor* found = text && data ? sharedDescriptor(*text, *data) : nullptr;
    if (found) return use(found->family, found->flags);

    // Games switch between microcodes many times a frame.
    const bool isFirstTime = reported.emplace(textAddress, dataAddress).second;
    // Both segments are known but belong to different microcodes, so the name isn't consulted,
    // even when it is allowed.
    if (text && data) {
        if (isFirstTime)
            std::fputs("Unable to find a GBI that is shared between the text and data segment. Is the GBI database "
                       "configured incorrectly?\n",
                       stderr);
        return nullptr;
    }

    const std::string name = nameInData(memory, dataAddress);
    const SegmentSizes sizes = sizesInData(name, memory, dataAddress);
    const std::optional<GBIFamily> family = allowNameDetection ? familyByName(name) : std::nullopt;
    if (isFirstTime && family) {
        // The sizes and hashes printed are in the form that addMicrocode takes.
        const SegmentHash textHash = hashSegment(memory, textAddress, sizes.text, 0xEA0);
        const SegmentHash dataHash = hashSegment(memory, dataAddress, sizes.data, 0x390);
        std::fprintf(stderr,
                     "Microcode \"%s\" isn't in the database and is judged by its name. "
                     "Text: size 0x%X hash 0x%016llX, data: size 0x%X hash 0x%016llX\n",
                     name.c_str(), textHash.size, textHash.hash, dataHash.size, dataHash.hash);
    } else if (isFirstTime) {
        std::fputs("Unable to find a matching GBI in the current database. This game is not supported in HLE.\n",
                   stderr);
        if (!name.empty()) std::fprintf(stderr, "Detected name in data: %s\n", name.c_str());
        if (sizes.text) std::fprintf(stderr, "Detected text size is 0x%X\n", *sizes.text);
        if (sizes.data) std::fprintf(stderr, "Estimated data size is 0x%X\n", *sizes.data);
    }
    return family ? use(*family, flagsByName(name, *family)) : nullptr;
}

const GBI* GBIManager::use(GBIFamily family, const GBIFlags& flags) {
    GBI& gbi = gbis[size_t(family)];
    // A family of None marks a GBI that isn't laid out yet. The RDP commands go in first so that
    // the family's own handlers can replace them.
    if (gbi.family == GBIFamily::None) {
        gbi.family = family;
        layOutRDPCommands(gbi, CommandPlacement::DisplayList);
        setUpFamily(gbi);
    }
    // Assigns just the base part, so the handlers stay as they are.
    static_cast<GBIFlags&>(gbi) = flags;
    return &gbi;
}

const GBI* GBIManager::getRDPGBI() {
    GBI& gbi = gbis[size_t(GBIFamily::RawRDP)];
    if (gbi.family == GBIFamily::None) {
        gbi.family = GBIFamily::RawRDP;
        layOutRDPCommands(gbi, CommandPlacement::Raw);
    }
    return &gbi;
}

} // namespace Ulvo

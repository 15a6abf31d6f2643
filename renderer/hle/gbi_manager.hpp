/// Finds out which microcode a task brings, and keeps the handlers of each family.
#pragma once

#include "renderer/hle/gbi.hpp"

#include <array>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <set>
#include <utility>
#include <vector>

namespace Ulvo {

struct GBIDescriptor {
    const char* name;
    GBIFamily family;
    GBIFlags flags;
};

/// Microcodes whose segment begins with the same bytes.
struct GBIHashEntry {
    static constexpr uint64_t Placeholder = ~uint64_t(0); // has the segment's real hash printed, to be put in its place

    uint32_t size;
    uint64_t hash; // XXH3-64 of the first bytes as the host holds them
    std::vector<const GBIDescriptor*> descriptors;
};

/// The microcodes that are built in.
std::vector<GBIHashEntry> builtInTextSegments();
std::vector<GBIHashEntry> builtInDataSegments();

class GBIManager {
public:
    GBIManager();
    GBIManager(const GBIManager&) = delete;

    /// Makes a microcode known by the hashes of its segments' first bytes.
    void addMicrocode(const GBIDescriptor& descriptor, uint32_t textSize, uint64_t textHash, uint32_t dataSize,
                      uint64_t dataHash);

    /// The handlers for the microcode at these addresses, or null when nobody knows it.
    const GBI* detect(const uint8_t* memory, uint32_t textAddress, uint32_t dataAddress);

    const GBI* getRDPGBI();

    /// Whether a microcode that isn't in the tables may be judged by the name in its data segment.
    bool allowNameDetection = false;

private:
    const GBI* use(GBIFamily family, const GBIFlags& flags);

    std::array<GBI, size_t(GBIFamily::Count)> gbis;
    std::vector<GBIHashEntry> textSegments, dataSegments; // by ascending size
    std::deque<GBIDescriptor> addedDescriptors;
    std::set<std::pair<uint32_t, uint32_t>> reported; // addresses of microcodes about which something was said
};

} // namespace Ulvo

/// Memory that belongs to no variable and no block of the game. Whoever writes there has left what is his.
#pragma once

#include "guest/memory.hpp"

#include <algorithm>
#include <string>
#include <vector>

/// A variable that the game's headers name.
struct NamedPlace {
    const char* name;
    u32 start, end;
};
template <u32 Address, class T> constexpr NamedPlace named(const char* name, const guest::Global<Address, T>&) {
    return {name, Address, Address + u32(sizeof(T))};
}
template <u32 Address, class T, u32 Count, u32 Stride>
constexpr NamedPlace named(const char* name, const guest::GlobalArray<Address, T, Count, Stride>&) {
    return {name, Address, Address + Count * Stride};
}
template <u32 Address, u32 Room> constexpr NamedPlace named(const char* name, const guest::GlobalText<Address, Room>&) {
    return {name, Address, Address + Room};
}
// The build lists them: cmake/NamedPlaces.cmake
extern const std::span<const NamedPlace> named_places;
extern const std::span<const u32> mentioned_addresses; // how much lies there isn't known

class NobodysMemory {
public:
    /// Marks it. Once the game's data is loaded, and before it plays.
    NobodysMemory() {
        // Where the console has the game's code, which nobody reads here.
        constexpr u32 code_start = 0x80025C00, code_end = 0x800FEA60;
        ranges.push_back({"the game's data", code_start, code_end});

        // Between variables. Above these are blocks, of which some are larger than others; wide gaps are threads'
        // stacks.
        constexpr u32 variables_start = 0x8011D3B0, variables_end = 0x80207800, widest = 2048;
        std::vector<NamedPlace> places(named_places.begin(), named_places.end());
        for (const u32 address : mentioned_addresses) places.push_back({nullptr, address, address});
        std::ranges::sort(places, {}, [](const NamedPlace& place) { return std::pair(place.start, place.end); });
        const NamedPlace* before = nullptr;
        for (const NamedPlace& place : places) {
            if (place.start < variables_start || place.start > variables_end) continue;
            if (before && before->name && before->name != std::string_view("segment_10") && place.start > before->end &&
                place.start - before->end <= widest)
                ranges.push_back({before->name, before->end, place.start});
            if (!before || place.end > before->end || (!place.name && place.start >= before->end)) before = &place;
        }
        for (const NamedPlace& range : ranges) guest::fill_memory(range.start, mark, range.end - range.start);
    }

    /// Says where somebody has written since; empty when nobody has.
    std::string damage() const {
        for (const NamedPlace& range : ranges)
            for (u32 at = range.start; at < range.end; ++at)
                if (*guest::Ptr<u8>(at) != mark) {
                    char text[200];
                    std::snprintf(text, sizeof text, "somebody wrote to 0x%08X, beside %s", at, range.name);
                    return text;
                }
        return "";
    }

private:
    static constexpr u8 mark = 0xA7;
    std::vector<NamedPlace> ranges; // each with the variable before it
};

#include "cartridge/compress.hpp"

#include <algorithm>

namespace cartridge {
namespace {

constexpr size_t window = 0x4000, shortest = 3, longest = 18;
constexpr u32 literal_bits = 9, reference_bits = 19;

/// Where a byte that came out stands in the window. Place 0 can't be referred to.
size_t window_place(size_t at) { return (at + 1) % window; }

struct Match {
    size_t from = 0, length = 0;
};

/// For each byte, the longest sequence before it that goes on like it.
std::vector<Match> find_matches(std::span<const u8> bytes) {
    constexpr size_t none = size_t(-1);
    std::vector<Match> matches(bytes.size());
    std::vector<size_t> latest(1 << 16, none), earlier(bytes.size(), none); // by their first two bytes
    for (size_t at = 0; at + shortest <= bytes.size(); ++at) {
        size_t& start = latest[size_t(bytes[at] << 8 | bytes[at + 1])];
        const size_t most = std::min(longest, bytes.size() - at);
        Match& best = matches[at];
        for (size_t from = start; from != none && at - from <= window && best.length < most; from = earlier[from]) {
            size_t length = 0;
            while (length < most && bytes[from + length] == bytes[at + length]) ++length;
            if (length > best.length && window_place(from) != 0) best = {from, length};
        }
        earlier[at] = start;
        start = at;
    }
    return matches;
}

struct Bits {
    Bytes bytes;
    u32 free = 0; // bits of the last byte

    void put(size_t value, u32 count) {
        for (; count > 0; --count) {
            if (free == 0) bytes.push_back(0), free = 8;
            bytes.back() |= u8((value >> (count - 1) & 1) << --free);
        }
    }
};

} // namespace

Bytes compress(std::span<const u8> bytes) {
    std::vector<Match> matches = find_matches(bytes);

    // From the end on: how many bits the rest takes at least, and the length to begin it with.
    std::vector<size_t> cost(bytes.size() + 1);
    for (size_t at = bytes.size(); at-- > 0;) {
        size_t chosen = 1;
        cost[at] = cost[at + 1] + literal_bits;
        for (size_t length = shortest; length <= matches[at].length; ++length) {
            if (cost[at + length] + reference_bits >= cost[at]) continue;
            cost[at] = cost[at + length] + reference_bits;
            chosen = length;
        }
        matches[at].length = chosen;
    }

    Bits bits;
    for (size_t at = 0; at < bytes.size(); at += matches[at].length) {
        if (matches[at].length == 1) {
            bits.put(1, 1);
            bits.put(bytes[at], 8);
        } else {
            bits.put(window_place(matches[at].from), 1 + 14);
            bits.put(matches[at].length - shortest, 4);
        }
    }
    bits.put(0, 1 + 14);
    return std::move(bits.bytes);
}

} // namespace cartridge

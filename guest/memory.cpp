/*
 * Moves bytes and text between the host and guest memory, whose words are kept in host order.
 * Aligned stretches go word by word or in bulk, and ragged ends go through byte(), which finds
 * each byte's swizzled place. All of it relies on memory being set beforehand.
 */
#include "guest/memory.hpp"

#include <algorithm>

namespace guest {

constinit u8* memory = nullptr;

static u8& byte(u32 address) { return *swizzled<u8>(host(address)); }

// Whole words go through one byte swap each; the bytes before and after them one by one.
void write_bytes(u32 to, std::span<const u8> bytes) {
    size_t i = 0;
    for (; i < bytes.size() && (to + i) % 4 != 0; ++i) byte(u32(to + i)) = bytes[i];
    for (; i + 4 <= bytes.size(); i += 4) {
        u32 word;
        std::memcpy(&word, &bytes[i], 4);
        // Bytes 12 34 56 78 load as 0x78563412 on a little-endian host and are stored as the word
        // 0x12345678.
        store<u32>(host(u32(to + i)), __builtin_bswap32(word));
    }
    for (; i < bytes.size(); ++i) byte(u32(to + i)) = bytes[i];
}

void read_bytes(std::span<u8> bytes, u32 from) {
    size_t i = 0;
    for (; i < bytes.size() && (from + i) % 4 != 0; ++i) bytes[i] = byte(u32(from + i));
    for (; i + 4 <= bytes.size(); i += 4) {
        const u32 word = __builtin_bswap32(load<u32>(host(u32(from + i))));
        std::memcpy(&bytes[i], &word, 4);
    }
    for (; i < bytes.size(); ++i) bytes[i] = byte(u32(from + i));
}

void copy_memory(u32 to, u32 from, u32 size) {
    if ((to | from | size) % 4 == 0) {
        std::memmove(host(to), host(from), size);
    } else if (to <= from) {
        // Ascending here and descending below, so overlapping source bytes are read before they
        // are overwritten.
        for (u32 i = 0; i < size; ++i) byte(to + i) = byte(from + i);
    } else {
        for (u32 i = size; i-- > 0;) byte(to + i) = byte(from + i);
    }
}

void fill_memory(u32 to, u8 value, u32 size) {
    u32 i = 0;
    for (; i < size && (to + i) % 4 != 0; ++i) byte(to + i) = value;
    // Equal bytes need no swizzling within whole words. Ten bytes from 0x80000003 split into 1, 8
    // and 1.
    const u32 words = (size - i) & ~3u;
    std::memset(host(to + i), value, words);
    for (i += words; i < size; ++i) byte(to + i) = value;
}

std::string read_text(Ptr<char> from, u32 limit) {
    std::string text;
    for (; text.size() < limit; ++from) {
        const char c = *from;
        if (c == 0) break;
        text += c;
    }
    return text;
}

void write_text(Ptr<char> to, std::string_view text, u32 room) {
    if (room == 0) return;
    // Keeps one byte for the terminator: room 4 turns "abcdef" into "abc".
    text = text.substr(0, room - 1);
    for (const char c : text) *to++ = c;
    *to = char(0);
}

} // namespace guest

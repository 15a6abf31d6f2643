/// Writes zip archives for tests, whole ones and such as nobody should make.
#pragma once

#include "guest/types.hpp"

#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include <zlib.h>
#include <zstd.h>

// Builds a zip archive in memory, piece by piece. Adding a file packs its text and at once appends
// a local header, the name and the data to one block, while what the directory shall say about it
// is kept apart as an entry. The archive is put together only when its bytes are asked for: a copy
// of the block, then the directory made from the entries, then the end records. So whatever a test
// changes in an entry beforehand shows in the directory alone, and the data stay as they were
// packed.
class ZipFile {
public:
    struct Entry { // for those who want to lie: what the directory says about a file
        u16 flags = 0, method;
        u32 checksum, packed_size, size, header;
    };

    enum Packing : u16 { Stored = 0, Packed = 8, Zstandard = 93 };

    ZipFile& add(const std::string& name, std::string_view text, Packing packing = Packed) {
        std::vector<u8> bytes(text.begin(), text.end()), data = bytes;
        if (packing == Packed) {
            data.resize(compressBound(uLong(bytes.size())) + 16);
            z_stream stream{};
            // Negative window bits give bare deflate data, without zlib's own header and checksum,
            // as zip archives hold them.
            deflateInit2(&stream, 9, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
            stream.next_in = bytes.data(), stream.avail_in = uInt(bytes.size());
            stream.next_out = data.data(), stream.avail_out = uInt(data.size());
            deflate(&stream, Z_FINISH);
            data.resize(stream.total_out);
            deflateEnd(&stream);
        } else if (packing == Zstandard) {
            data.resize(ZSTD_compressBound(bytes.size()));
            data.resize(ZSTD_compress(data.data(), data.size(), bytes.data(), bytes.size(), 1));
        }
        // Has to come before the block grows: its size is at this moment the place where the local
        // header begins.
        entries.push_back({name,
                           {.method = packing,
                            .checksum = u32(crc32(0, bytes.data(), uInt(bytes.size()))),
                            .packed_size = u32(data.size()),
                            .size = u32(bytes.size()),
                            .header = u32(files.size())}});
        // A local header has 30 bytes: 8 here, 18 that stay zero, and 4 for the lengths of the
        // name and of the extra field, which is empty.
        put(files, {0x04034B50, 20 | 8 << 16});
        files.resize(files.size() + 18); // the directory has all that
        put(files, {u32(name.size())});
        files.insert(files.end(), name.begin(), name.end());
        files.insert(files.end(), data.begin(), data.end());
        return *this;
    }
    // Needs a file that was added, and holds only until the next one is, since the vector may move
    // its entries.
    Entry& last() { return entries.back().second; }

    /// With `large` numbers all of them stand where archives beyond 4 GiB have them.
    std::vector<u8> bytes(std::string_view comment = "", bool large = false) const {
        constexpr u32 elsewhere = 0xFFFFFFFF, extra_size = 28;
        std::vector<u8> all = files;
        for (const auto& [name, entry] : entries) {
            const auto number = [large](u32 value) { return large ? elsewhere : value; };
            put(all, {0x02014B50, 20 | 20 << 16, u32(entry.flags | entry.method << 16), 0, entry.checksum,
                      number(entry.packed_size), number(entry.size), u32(name.size()) | (large ? extra_size << 16 : 0),
                      0, 0, 0});
            // Three words are 12 bytes, but only 10 belong between the lengths and the header's
            // place.
            all.resize(all.size() - 2);
            put(all, {number(entry.header)});
            all.insert(all.end(), name.begin(), name.end());
            // The extra field: 4 bytes of tag and length, then three numbers of 64 bits with upper
            // halves of zero, 28 in all.
            if (large) put(all, {1 | (extra_size - 4) << 16, entry.size, 0, entry.packed_size, 0, entry.header, 0});
        }
        const u32 start = u32(files.size()), end = u32(all.size()), size = end - start, count = u32(entries.size());
        if (large) {
            put(all, {0x06064B50, 44, 0, 45 | 45 << 16, 0, 0, count, 0, count, 0, size, 0, start, 0});
            put(all, {0x07064B50, 0, end, 0, 1});
            put(all, {0x06054B50, 0, elsewhere, elsewhere, elsewhere, u32(comment.size())});
        } else {
            put(all, {0x06054B50, 0, count | count << 16, size, start, u32(comment.size())});
        }
        // The end record has 22 bytes and six words have 24. The last word's lower half is the
        // comment's length.
        all.resize(all.size() - 2);
        all.insert(all.end(), comment.begin(), comment.end());
        return all;
    }

private:
    static void put(std::vector<u8>& to, std::initializer_list<u32> words) {
        for (const u32 word : words) {
            to.resize(to.size() + 4);
            std::memcpy(&to[to.size() - 4], &word, 4);
        }
    }

    std::vector<u8> files;
    std::vector<std::pair<std::string, Entry>> entries;
};

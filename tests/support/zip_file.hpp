/// Writes zip archives for tests, whole ones and such as nobody should make.
#pragma once

#include "guest/types.hpp"

#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include <zlib.h>

class ZipFile {
public:
    struct Entry { // for those who want to lie: what the directory says about a file
        u16 flags = 0, method;
        u32 checksum, packed_size, size, header;
    };

    ZipFile& add(const std::string& name, std::string_view text, bool packed = true) {
        std::vector<u8> bytes(text.begin(), text.end()), data = bytes;
        if (packed) {
            data.resize(compressBound(uLong(bytes.size())) + 16);
            z_stream stream{};
            deflateInit2(&stream, 9, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
            stream.next_in = bytes.data(), stream.avail_in = uInt(bytes.size());
            stream.next_out = data.data(), stream.avail_out = uInt(data.size());
            deflate(&stream, Z_FINISH);
            data.resize(stream.total_out);
            deflateEnd(&stream);
        }
        entries.push_back({name,
                           {.method = u16(packed ? 8 : 0),
                            .checksum = u32(crc32(0, bytes.data(), uInt(bytes.size()))),
                            .packed_size = u32(data.size()),
                            .size = u32(bytes.size()),
                            .header = u32(files.size())}});
        put(files, {0x04034B50, 20 | 8 << 16});
        files.resize(files.size() + 18); // the directory has all that
        put(files, {u32(name.size())});
        files.insert(files.end(), name.begin(), name.end());
        files.insert(files.end(), data.begin(), data.end());
        return *this;
    }
    Entry& last() { return entries.back().second; }

    std::vector<u8> bytes(std::string_view comment = "") const {
        std::vector<u8> all = files;
        for (const auto& [name, entry] : entries) {
            put(all, {0x02014B50, 20 | 20 << 16, u32(entry.flags | entry.method << 16), 0, entry.checksum,
                      entry.packed_size, entry.size, u32(name.size()), 0, 0, 0});
            all.resize(all.size() - 2);
            put(all, {entry.header});
            all.insert(all.end(), name.begin(), name.end());
        }
        const u32 size = u32(all.size() - files.size()), count = u32(entries.size());
        put(all, {0x06054B50, 0, count | count << 16, size, u32(files.size()), u32(comment.size())});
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

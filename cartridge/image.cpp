#include "cartridge/image.hpp"

#include "game/function_table.hpp"
#include "platform/memory.hpp"

#include <algorithm>
#include <cstdio>
#include <stdexcept>

namespace cartridge {
namespace {

// The boot loads the cartridge from 0x1000 on to where the code is linked, and then clears what follows the data.
constexpr u32 data_start = 0x800FEA60, data_end = 0x8011D3B0;
constexpr u32 offset_of_memory_start = 0x80024C00; // a guest address less this is its cartridge offset

constexpr u32 memory_used = guest::console_memory_size;

// What the game's data has there is reached through its tables only. The sample's tables point to what it places
// itself.
struct Hole {
    u32 start, end;
};
constexpr Hole holes[]{
    {0x800FF960, 0x80103750},                                                     // microcodes
    {0x8010B3D8, 0x8010B680}, {0x8010B6A8, 0x8010B928}, {0x8010B950, 0x8010BD38}, // pictures
    {0x8010BE28, 0x8010C260}, {0x80110708, 0x80110848}, {0x801121D4, 0x80112814},
    {0x8011BB28, 0x8011BDA4}, {0x8011C194, 0x8011C440}, {0x8011C4F8, 0x8011C76C}, // texts
};

/// Where the next thing is placed. Subjects get the same places whenever they are written in the same order.
struct FreeRoom {
    const Hole* hole = holes;
    u32 next = holes[0].start;
};
FreeRoom free_room;

/// What a subject makes. When it fails, the message tells whose fault it is.
auto done_by(const char* subject, auto make) try { return make(); } catch (const std::exception& error) {
    throw std::runtime_error(std::string(subject) + ": " + error.what());
}

/// Runs subjects on a guest memory of their own.
struct Workbench {
    u8* const outer = guest::memory;
    Workbench() {
        guest::memory = platform::reserve(memory_used);
        if (!guest::memory || !platform::make_accessible(guest::memory, memory_used))
            throw std::runtime_error("no memory to build the cartridge in");
    }
    Workbench(const Workbench&) = delete;
    ~Workbench() {
        platform::release(guest::memory, memory_used);
        guest::memory = outer;
    }

    /// What the subject leaves in a memory full of `pattern`.
    Bytes run(const Data& data, u8 pattern) const {
        std::fill_n(guest::memory, memory_used, pattern);
        done_by(data.subject, data.write);
        return {guest::memory, guest::memory + memory_used};
    }
};

[[noreturn]] void refuse(const char* subject, const char* why, u32 where) {
    char text[200];
    std::snprintf(text, sizeof text, "%s: %s at 0x%08X", subject, why, where);
    throw std::runtime_error(text);
}

/// Claims of the subjects on the image, so that no two write the same bytes.
class Claims {
public:
    explicit Claims(Bytes& i) : image(i) {}

    void put(const char* subject, u32 offset, std::span<const u8> bytes) {
        if (image.size() < offset + bytes.size()) {
            image.resize(offset + bytes.size());
            claimed.resize(image.size());
        }
        for (u32 i = 0; i < bytes.size(); ++i) {
            if (claimed[offset + i]) refuse(subject, "another subject writes there too,", offset + i);
            claimed[offset + i] = true;
            image[offset + i] = bytes[i];
        }
    }

private:
    Bytes& image;
    std::vector<bool> claimed;
};

Bytes header() {
    Bytes bytes{0x80, 0x37, 0x12, 0x40, 0, 0, 0, 0x0F, 0x80, 0x02, 0x5C, 0x00}; // bus timing, clock, entry
    bytes.resize(0x40);
    std::fill_n(bytes.begin() + 0x20, 20, ' ');
    std::ranges::copy(std::string_view(game::internal_name), bytes.begin() + 0x20);
    std::ranges::copy(std::string_view("NKTE"), bytes.begin() + 0x3B); // a cartridge, our two letters, for the USA
    return bytes;
}

} // namespace

void write_data(std::span<const Data> data) {
    free_room = {};
    for (const Data& subject : data) subject.write();
}

u32 place(u32 bytes, u32 alignment) {
    for (;; free_room = {free_room.hole + 1, free_room.hole[1].start}) {
        const u32 start = (free_room.next + alignment - 1) / alignment * alignment;
        if (start + bytes <= free_room.hole->end) {
            free_room.next = start + bytes;
            guest::fill_memory(start, 0, bytes);
            return start;
        }
        if (free_room.hole + 1 == std::end(holes)) throw std::length_error("the initialised data is full");
    }
}

guest::Ptr<char> place_text(std::string_view text) {
    const u32 room = u32(text.size()) + 1;
    const guest::Ptr<char> start(place(room, 1));
    guest::write_text(start, text, room);
    return start;
}

Bytes build_image(std::span<const Data> data, std::span<const Asset> assets) {
    Bytes image;
    Claims claims(image);
    claims.put("header", 0, header());

    // A byte that comes out the same whatever was there before is one that the subject wrote.
    constexpr u8 pattern = 0x5A, other_pattern = 0xA5;
    const Workbench bench;
    free_room = {};
    for (const Data& subject : data) {
        const FreeRoom start = free_room;
        const Bytes first = bench.run(subject, pattern);
        free_room = start;
        const Bytes second = bench.run(subject, other_pattern);
        for (u32 i = 0; i < memory_used; ++i) {
            const u32 at = i ^ 3, address = guest::memory_start + i;
            if (first[at] != second[at]) {
                if (first[at] != pattern || second[at] != other_pattern)
                    refuse(subject.subject, "what is written depends on what was there,", address);
                continue;
            }
            if (address < data_start || address >= data_end) refuse(subject.subject, "no initialised data", address);
            claims.put(subject.subject, address - offset_of_memory_start, {&first[at], 1});
        }
    }
    for (const Asset& asset : assets) {
        const Bytes bytes = done_by(asset.subject, asset.make);
        if (bytes.size() > asset.room) refuse(asset.subject, "the game loads less than there is", asset.offset.value);
        claims.put(asset.subject, asset.offset.value, bytes);
    }

    image.resize((std::max<size_t>(image.size(), 0x101000) + 3) & ~size_t(3)); // the boot reads 1 MiB from 0x1000
    return image;
}

Bytes pack_archive(std::span<const Bytes> entries) {
    Bytes archive;
    const auto put_word = [&](size_t value) {
        for (int shift = 24; shift >= 0; shift -= 8) archive.push_back(u8(value >> shift));
    };
    size_t place = 4 + 4 * (entries.size() + 1);
    put_word(entries.size());
    for (const Bytes& entry : entries) {
        put_word(place);
        place += entry.size();
    }
    put_word(place);
    for (const Bytes& entry : entries) archive.insert(archive.end(), entry.begin(), entry.end());
    return archive;
}

} // namespace cartridge

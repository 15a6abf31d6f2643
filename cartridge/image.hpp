/// The sample cartridge: a small image of our own in the game's formats, so that the program shows something without a
/// dump of the real one. Everything in it is made from readable sources in this folder.
///
/// Initialised data is written through the game's own named globals, as if the game were running: see data/. Art, sound
/// and stages are blocks of bytes at the offsets where the game reads them.
#pragma once

#include "guest/memory.hpp"

#include <stdexcept>
#include <string>
#include <vector>

namespace cartridge {

using Bytes = std::vector<u8>;

/// The initialised data of one subject. `write` assigns to globals; what it doesn't touch stays zero.
struct Data {
    const char* subject;
    void (*write)();
};

/// Writes the subjects' data to guest memory.
void write_data(std::span<const Data> data);

/// A block at a fixed place in the cartridge.
struct Asset {
    const char* subject;
    CartridgeOffset offset;
    Bytes (*make)();
    u32 room = ~0u; // as much of it as the game loads
};

// What the sample cartridge consists of: contents.cpp.
extern const std::span<const Data> initialised_data;
extern const std::span<const Asset> assets;

/// Builds the image. Throws when two subjects claim the same bytes, when one writes where the game has no data, or when
/// an asset is larger than its room.
Bytes build_image(std::span<const Data> data, std::span<const Asset> assets);

/// The game's packed archive, read one entry at a time. In words: the count, where each entry starts, where the last
/// one ends, all from the archive's own start; then the entries, without gaps.
Bytes pack_archive(std::span<const Bytes> entries);

// --- room for what only tables point to: texts, pictures, arrays, lists ----------------------------------------------

/// Zeroed room that nobody else has, while a subject writes its data. Throws when there is none left.
u32 place(u32 bytes, u32 alignment);

/// Room for one or several values or records: `slot.animation = place<AnimationStep>(4);`.
template <class T> guest::Ptr<T> place(u32 count = 1) { return guest::Ptr<T>(place(count * u32(sizeof(T)), 8)); }

/// The same, filled with these: `menu.items = place<u8>({3, 1, 4});`.
template <class T> guest::Ptr<T> place(std::initializer_list<T> values) {
    const guest::Ptr<T> room = place<T>(u32(values.size()));
    s32 i = 0;
    for (const T value : values) room[i++] = value;
    return room;
}

guest::Ptr<char> place_text(std::string_view text);

// --- texts with a place of their own ---------------------------------------------------------------------------------

/// Writes a text of the game's data; throws when it doesn't fit its room.
template <u32 Address, u32 Room> void put(const guest::GlobalText<Address, Room>& place, std::string_view text) {
    if (text.size() >= Room) throw std::length_error(std::string("no room for the text \"").append(text) + '"');
    guest::write_text(place, text, Room);
}

} // namespace cartridge

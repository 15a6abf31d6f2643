/*
 * Reads one entry of an archive by way of its table of places, with the caller's buffer holding
 * first the count, then the table and at last the entry.
 */
#include "game/system/archives.hpp"

#include "game/system/cartridge_faults.hpp"
#include "game/system/cartridge_reads.hpp"

namespace game {

u32 rom_archive_read_entry(Ptr<u8> buffer, CartridgeOffset archive, u32 entry) {
    constexpr u32 most_entries = 4096, largest_entry = 0x8A000; // no buffer has more room
    const Ptr<u32> words = buffer.as<u32>();
    rom_read_chunked(archive, buffer, 4);
    const u32 count = *words;
    if (entry >= count) return 0;

    if (count <= most_entries) {
        // One place more than there are entries, so that the last one has an end too: 3 entries
        // need 16 bytes.
        rom_read_chunked(archive + 4, buffer, 4 * (count + 1));
        // Taken out before the entry overwrites the table.
        const u32 start = words[s32(entry)], size = words[s32(entry + 1)] - start;
        if (size <= largest_entry) {
            rom_read_chunked(archive + start, buffer, size);
            return size;
        }
    }
    report_cartridge_fault("entry %u of the archive at 0x%06X is damaged and left out", entry, archive.value);
    return 0;
}

extern const std::span<const RoutineEntry> archive_routines{routines<rom_archive_read_entry>};

} // namespace game

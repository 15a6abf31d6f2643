/// What is left of the console's own library. The game has these routines but calls hardly any: the OS layer does their
/// work.
#pragma once

#include "game/system/os_shorthand.hpp"

namespace game {

// --- a lock, for one thread at a time --------------------------------------------------------------------------------

void access_lock_create();
GUEST_ROUTINE(0x800F6AB0, access_lock_create);
void access_lock_take();
GUEST_ROUTINE(0x800F6B04, access_lock_take);
void access_lock_give();
GUEST_ROUTINE(0x800F6B70, access_lock_give);

// --- pages of a controller pak ---------------------------------------------------------------------------------------

/// Each page of a bank has an entry: free, the end of a file, or where the file goes on.
union PageTable {
    static constexpr u32 pages = 128;
    enum Entry : u16 { last_page = 1, free_page = 3 };
    u8 bytes[pages * 2];
    Array<0, u16, pages> entries;
};

union PakFileSystem {
    u8 bytes[0x68];
    Field<0x60, s32> first_data_page;
};

/// Chains free pages. `first` becomes -1 when there are none; `open_end` is the last page when there were too few, and
/// else 0. Returns 0.
s32 page_chain_alloc(Ptr<PakFileSystem> pak, Ptr<PageTable> table, s32 wanted, Ptr<s32> first, u8 bank, Ptr<s32> count,
                     Ptr<s32> open_end);
GUEST_ROUTINE(0x800F854C, page_chain_alloc);
/// Frees a chain as far as it lies in the bank, and stores where it goes on. Returns 0.
s32 page_chain_free(Ptr<PakFileSystem> pak, Ptr<PageTable> table, u16 start, u8 bank, Ptr<u16> rest);
GUEST_ROUTINE(0x800F881C, page_chain_free);
/// Sums up 14 halfwords, and the same inverted. Returns 0.
s32 id_checksum(Ptr<u16> block, Ptr<u16> sum, Ptr<u16> inverted_sum);
GUEST_ROUTINE(0x800F9824, id_checksum);

// --- others ----------------------------------------------------------------------------------------------------------

/// Reads the controllers' answers out of the serial command buffer; sets a bit for each that answered.
void controller_status_parse(Ptr<u8> connected, Ptr<vesperin::ControllerStatus> statuses);
GUEST_ROUTINE(0x800FD4A0, controller_status_parse);

/// Notes how fast the cartridge and its save memory are read.
void capture_bus_timing();
GUEST_ROUTINE(0x800FA928, capture_bus_timing);

u32 get_word_801149F0();
GUEST_ROUTINE(0x800FCB50, get_word_801149F0);
void call_stub_800FC660();
GUEST_ROUTINE(0x800FA6E0, call_stub_800FC660);
void restore_frame_48(); // the end of a routine that never gets there
GUEST_ROUTINE(0x800F7858, restore_frame_48);

} // namespace game

/// Controller paks: small memory cards in the controllers, each with up to 16 files. The pak of each controller is one
/// file in the folder of saves, and what the game wrote is on disk before it gets its answer. Only the guest thread
/// that asked waits for that.
#pragma once

#include "guest/routine.hpp"
#include "vesperin/devices.hpp"

#include <span>
#include <string>

namespace trelix {

/// Goes on with other files in the folder of saves, whose names begin so.
void change_pak_files(const std::string& names);

enum PakStatus : s32 {
    pak_done = 0,
    pak_missing = 1,
    pak_no_such_file = 5, // also for any request that can't be right
    pak_bad_data = 6,     // the change didn't reach the disk, and was taken back
    pak_full = 7,
    pak_no_free_entry = 8,
    pak_file_exists = 9,
};

} // namespace trelix

namespace game {
using namespace guest;

union PakFileState {
    u8 bytes[0x20];
    Field<0x00, u32> size;
    Field<0x04, u32> game_code;
    Field<0x08, u16> company_code;
    Array<0x0A, u8, 4> extension;
    Array<0x0E, u8, 16> name;
};

enum class PakAccess : u32 { read, write }; // anything but 1 reads

// Names have 16 bytes and extensions 4, in the console's own character set. All of these return a trelix::PakStatus.

s32 pak_os_init_trelix(Ptr<vesperin::GuestMessageQueue> queue, Ptr<vesperin::PakHandle> pak, u32 controller);
GUEST_ROUTINE(0x800F9240, pak_os_init_trelix);

s32 pak_os_find_file_trelix(Ptr<vesperin::PakHandle> pak, u16 company_code, u32 game_code, Ptr<u8> name,
                            Ptr<u8> extension, Ptr<s32> file);
GUEST_ROUTINE(0x800F8E70, pak_os_find_file_trelix);

s32 pak_os_allocate_file_trelix(Ptr<vesperin::PakHandle> pak, u16 company_code, u32 game_code, Ptr<u8> name,
                                Ptr<u8> extension, s32 size, Ptr<s32> file);
GUEST_ROUTINE(0x800F8240, pak_os_allocate_file_trelix);

s32 pak_os_delete_file_trelix(Ptr<vesperin::PakHandle> pak, u16 company_code, u32 game_code, Ptr<u8> name,
                              Ptr<u8> extension);
GUEST_ROUTINE(0x800F8670, pak_os_delete_file_trelix);

s32 pak_os_read_write_file_trelix(Ptr<vesperin::PakHandle> pak, s32 file, PakAccess access, s32 offset, s32 size,
                                  Ptr<u8> buffer);
GUEST_ROUTINE(0x800F8890, pak_os_read_write_file_trelix);

s32 pak_os_file_state_trelix(Ptr<vesperin::PakHandle> pak, s32 file, Ptr<PakFileState> state);
GUEST_ROUTINE(0x800F8CD0, pak_os_file_state_trelix);

s32 pak_os_free_space_trelix(Ptr<vesperin::PakHandle> pak, Ptr<s32> bytes);
GUEST_ROUTINE(0x800F9030, pak_os_free_space_trelix);

/// The console has no address for this one; the game calls it directly.
s32 pak_os_file_count_trelix(Ptr<vesperin::PakHandle> pak, Ptr<s32> maximum, Ptr<s32> used);

extern const std::span<const RoutineEntry> pak_routines;

} // namespace game

/*
 * Works directly on structures in guest memory: a lock, the page table of a controller pak, the
 * controllers' answers and the bus timings. These groups don't depend on each other. The lock is a
 * queue with room for one message: taking it receives the message, giving it sends one back. The
 * page routines change the table they are given and leave writing it to the pak to others.
 */
#include "game/system/console_services.hpp"

#include "guest/errors.hpp"
#include "libtrelix/cartridge.hpp"

namespace game {

// --- a lock ----------------------------------------------------------------------------------------------------------

constexpr Global<0x801D3738, GuestMessageQueue> access_lock; // holds a message while nobody has the lock
constexpr Global<0x8012FA60, u32> access_lock_message;
constexpr Global<0x801136F0, u32> access_lock_exists;

void access_lock_create() {
    access_lock_exists = 1;
    osCreateMesgQueue_trelix(access_lock, access_lock_message, 1);
    // The lock starts out free; without this message the first to take it would wait for ever.
    access_lock_give();
}
void access_lock_take() {
    if (!access_lock_exists) access_lock_create();
    receive(access_lock);
}
// If the message is already there, sending fails instead of waiting, so giving twice still lets
// only one thread in.
void access_lock_give() { osSendMesg_trelix(access_lock, 0, vesperin::dont_block); }

// --- pages of a controller pak ---------------------------------------------------------------------------------------

static u16 link_to(u8 bank, u32 page) { return u16(bank << 8 | page); }

s32 page_chain_alloc(Ptr<PakFileSystem> pak, Ptr<PageTable> table, s32 wanted, Ptr<s32> first, u8 bank, Ptr<s32> count,
                     Ptr<s32> open_end) {
    // In bank 0 the search starts at the first page for data, in other banks at page 1.
    u32 page = bank != 0 ? 1 : u32(pak->first_data_page);
    // Leaves `page` at the next free page, or at 128 when there is none. It only goes forward.
    const auto find_free = [&] {
        while (page < PageTable::pages && table->entries[page] != PageTable::free_page) ++page;
        return page < PageTable::pages;
    };
    // Here only `first` is written; `count` and `open_end` keep what they held.
    if (!find_free()) {
        *first = -1;
        return 0;
    }
    *first = s32(page);
    *count = 1;
    // A page that was just taken is still marked free until its entry is written, so the search
    // has to step past it.
    u32 last = page++;
    // With 3 wanted and pages 5, 6 and 9 free in bank 0, entry 5 becomes 6, entry 6 becomes 9 and
    // entry 9 becomes last_page. With only 5 and 6 free, `open_end` is 6.
    while (*count < wanted && find_free()) {
        table->entries[last] = link_to(bank, page);
        last = page++;
        ++*count;
    }
    const bool complete = *count >= wanted;
    if (complete) table->entries[last] = u16(PageTable::last_page);
    *open_end = complete ? 0 : s32(last);
    return 0;
}

s32 page_chain_free(Ptr<PakFileSystem> pak, Ptr<PageTable> table, u16 start, u8 bank, Ptr<u16> rest) {
    u16 link = start;
    // The start is freed without a test. After that the chain ends at a link below the first data
    // page, as last_page is, or at one whose high byte names another bank: 0x0105 is page 5 of
    // bank 1.
    do {
        const auto entry = table->entries[link % PageTable::pages];
        // The link has to be read before its entry is marked free.
        link = entry;
        entry = u16(PageTable::free_page);
    } while (link >= pak->first_data_page && link >> 8 == bank);
    *rest = link;
    return 0;
}

s32 id_checksum(Ptr<u16> block, Ptr<u16> sum, Ptr<u16> inverted_sum) {
    *sum = 0;
    *inverted_sum = 0;
    // Both sums wrap at 65536. A halfword and its inverse make 0xFFFF, so the two sums of any
    // block add up to 0xFFF2.
    for (s32 i = 0; i < 14; ++i) {
        *sum += block[i];
        *inverted_sum += ~block[i];
    }
    return 0;
}

// --- controllers -----------------------------------------------------------------------------------------------------

union ControllerAnswer {
    u8 bytes[8];
    Field<2, u8> errors;
    Field<4, u8> type_low;
    Field<5, u8> type_high;
    Field<6, u8> status;
};
constexpr Global<0x80169E08, u8> controller_answer_count;
constexpr Global<0x801CB070, ControllerAnswer> controller_answers;

void controller_status_parse(Ptr<u8> connected, Ptr<vesperin::ControllerStatus> statuses) {
    constexpr u8 error_bits = 0xC0;
    u8 pattern = 0;
    for (s32 i = 0; i < controller_answer_count; ++i) {
        const ControllerAnswer& answer = (Ptr<ControllerAnswer>(controller_answers))[i];
        vesperin::ControllerStatus& status = statuses[i];
        // Moves the two error bits from 7 and 6 down to 3 and 2: 0x80 becomes 0x08.
        status.error = u8((answer.errors & error_bits) >> 6 << 2);
        // Type and status keep their old values then, and the controller gets no bit in the
        // pattern.
        if (status.error != 0) continue;
        status.type = u16(answer.type_high << 8 | answer.type_low);
        status.status = answer.status;
        pattern |= u8(1 << i);
    }
    *connected = pattern;
}

// --- others ----------------------------------------------------------------------------------------------------------

union BusTiming {
    u8 bytes[5];
    Field<0, u8> type;
    Field<1, u8> latency;
    Field<2, u8> page_size;
    Field<3, u8> release;
    Field<4, u8> pulse_width;
};
constexpr Global<0x801792DC, BusTiming> cartridge_timing;
constexpr Global<0x8013AA1C, BusTiming> save_memory_timing;

void capture_bus_timing() {
    // The console sets the cartridge's timing from the image's first bytes, and leaves that of the save memory alone.
    const std::span<const u8> image = trelix::get_rom_image();
    constexpr u8 unknown_device = 7;
    cartridge_timing->type = unknown_device;
    // If bytes 1 to 3 are 0x37, 0x12 and 0x40, the latency is 0x40, the page size 7, the release 3
    // and the pulse width 0x12.
    cartridge_timing->latency = image[3];
    cartridge_timing->page_size = u8(image[1] & 0x0F);
    cartridge_timing->release = u8(image[1] >> 4);
    cartridge_timing->pulse_width = image[2];
    // Clears the type as well, so that is set afterwards.
    fill_memory(pointer_to(save_memory_timing).address, 0, sizeof(BusTiming));
    save_memory_timing->type = unknown_device;
}

constexpr Global<0x801149F0, u32> word_801149F0;
u32 get_word_801149F0() { return word_801149F0; }
void call_stub_800FC660() { os_stub_800FC660(0); }
void restore_frame_48() { do_break(address_of<restore_frame_48>); }

extern const std::span<const RoutineEntry> console_service_routines{
    routines<access_lock_create, access_lock_take, access_lock_give, page_chain_alloc, page_chain_free, id_checksum,
             controller_status_parse, capture_bus_timing, get_word_801149F0, call_stub_800FC660, restore_frame_48>};

} // namespace game

/*
 * Runs the game's own cartridge routines on the guest machine and checks which bytes move between
 * guest memory, the ROM image and the save memory. The fixture registers the routines, loads a
 * small ROM and starts saving; transfer() then fills in a request in guest memory, calls the
 * routine and looks for the completion message. Reads are compared byte by byte with a margin
 * around the target, writes by way of the save file. Bounds matter most here, as both addresses
 * and the size come from the game.
 */
#include "libtrelix/cartridge.hpp"

#include "files.hpp"
#include "libtrelix/games.hpp"
#include "libtrelix/saves.hpp"
#include "tests/support/guest_machine.hpp"

#include <gtest/gtest.h>

using guest::Ptr;
using trelix::rom_start;
using trelix::save_memory_start;

namespace {

class CartridgeDma : public testing::Test {
protected:
    CartridgeDma() {
        // The machine calls routines by guest address, so they must be in the map before the first
        // transfer.
        for (const auto& routine : game::cartridge_routines)
            trelix::add_function_to_map(routine.address, routine.function);
        vesperin::set_is_game_thread(true);
        // Room for one message is enough, because transfer() takes each message out before the
        // next request.
        vesperin::create_queue(queue, messages, 1);

        Bytes rom(64);
        // Bytes 1 to 64: none is zero, so copied bytes can't be mistaken for zeroed ones.
        for (u32 i = 0; i < rom.size(); ++i) rom[i] = u8(1 + i);
        trelix::release_rom_image(rom);

        fresh_app_folder();
        trelix::start_game("sample", "");
        trelix::set_save_type(trelix::SaveType::sram);
        trelix::init_saving();
    }
    // The body runs before the members are destroyed, so the saving thread has ended while the
    // guest memory still exists.
    ~CartridgeDma() override { trelix::join_saving_thread(); }

    /// As the game does it. True when the completion message came.
    bool transfer(trelix::DmaDirection direction, u32 ram, u32 physical, u32 size) {
        const Ptr<game::CartridgeRequest> request(0x80100100);
        const u32 handle = machine.call(0x800EF280, {});
        EXPECT_EQ(handle, 0x80800000);
        // With a base of zero, the request's device address is the physical address itself.
        Ptr<game::CartridgeHandle>(handle)->base_address = 0;
        request->queue = queue;
        request->ram = ram;
        request->device_address = physical;
        request->size = size;
        EXPECT_EQ(machine.call(0x800EF1E0, {handle, request.address, u32(direction)}), 0u);
        // Not blocking matters: where no message was sent, a blocking receive would leave the test
        // waiting.
        return vesperin::recv_message(queue, guest::null, vesperin::dont_block) == 0;
    }

    GuestMachine machine;
    const Ptr<vesperin::GuestMessageQueue> queue{0x80100000};
    const Ptr<u32> messages{0x80100040};
};

constexpr u32 ram = 0x80200000, memory_end = guest::memory_start + guest::usable_memory_size;

} // namespace

TEST_F(CartridgeDma, ReadsWhatThereIsAndZeroesTheRest) {
    Bytes saved(0x8000);
    // Adding i / 256 makes each page of 256 bytes differ from its neighbour, so a copy from the
    // wrong page shows.
    for (u32 i = 0; i < saved.size(); ++i) saved[i] = u8(i / 256 + i);
    guest::write_bytes(ram, saved);
    ASSERT_TRUE(transfer(trelix::DmaDirection::write, ram, save_memory_start, u32(saved.size())));
    const Bytes rom(trelix::get_rom_image().begin(), trelix::get_rom_image().end());

    // A read has up to three parts: bytes copied from the source, zeros where the source has
    // ended, and the rest of the request, dropped where guest memory ends. From ROM offset 59, 5
    // of 64 bytes remain, so a request for 16 gets 11 zeros. A target that starts below guest
    // memory receives nothing, not even the part that would reach into it. Reading past the save
    // memory doesn't run on into the cartridge.
    const struct {
        const char* name;
        u32 to, physical, size;
        const Bytes& source;
        u32 offset, copied, zeroed;
    } cases[]{
        {"inside the cartridge", ram, rom_start + 16, 16, rom, 16, 16, 0},
        {"odd addresses and sizes", ram + 3, rom_start + 5, 7, rom, 5, 7, 0},
        {"nothing", ram, rom_start, 0, rom, 0, 0, 0},
        {"past the cartridge's end", ram, rom_start + 59, 16, rom, 59, 5, 11},
        {"behind the cartridge", ram, 0x1FFFFFFF, 16, rom, 0, 0, 16},
        {"past guest memory's end", memory_end - 6, rom_start, 0xFFFFFFFF, rom, 0, 6, 0},
        {"outside guest memory", memory_end, rom_start, 16, rom, 0, 0, 0},
        {"before guest memory", guest::memory_start - 4, rom_start, 16, rom, 0, 0, 0},
        {"inside the save memory", ram, save_memory_start + 0x1234, 16, saved, 0x1234, 16, 0},
        {"past the save memory's end", ram, save_memory_start + 0x7FFE, 6, saved, 0x7FFE, 2, 4},
        {"behind the save memory", ram, rom_start - 1, 5, saved, 0, 0, 5},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        // Eight bytes on either side are checked too, cut off at the ends of guest memory.
        const u32 start = std::max(row.to - 8, guest::memory_start);
        const u32 end = std::min(row.to + row.copied + row.zeroed + 8, memory_end);
        guest::fill_memory(start, 0xEE, end - start);
        // The message is due even when nothing was copied; a game that waits for it would hang
        // otherwise.
        EXPECT_TRUE(transfer(trelix::DmaDirection::read, row.to, row.physical, row.size));

        Bytes expected(end - start, 0xEE), found(end - start);
        for (u32 i = 0; i < row.copied; ++i) expected[row.to - start + i] = row.source[row.offset + i];
        for (u32 i = 0; i < row.zeroed; ++i) expected[row.to - start + row.copied + i] = 0;
        guest::read_bytes(found, start);
        EXPECT_EQ(found, expected);
    }
}

TEST_F(CartridgeDma, WritesStayInsideTheSaveMemory) {
    guest::fill_memory(ram, 0x55, 0x10000);
    // Of 0x10000 bytes, four fit before the end of the 0x8000 bytes of save memory. The next
    // request starts behind that end and changes nothing, and the last has two bytes of guest
    // memory to read from.
    EXPECT_TRUE(transfer(trelix::DmaDirection::write, ram, save_memory_start + 0x7FFC, 0x10000));
    EXPECT_TRUE(transfer(trelix::DmaDirection::write, ram, rom_start - 1, 0xFFFFFFFF));
    EXPECT_TRUE(transfer(trelix::DmaDirection::write, memory_end - 2, save_memory_start, 16));
    // The file is compared below, so pending saves have to reach the disk first.
    trelix::flush_saves();

    Bytes expected(0x8000);
    std::fill(expected.end() - 4, expected.end(), 0x55);
    EXPECT_EQ(content_of(trelix::get_save_file_path()), expected);
}

TEST_F(CartridgeDma, WhereNothingAnswersNoMessageComes) {
    for (const auto direction : {trelix::DmaDirection::read, trelix::DmaDirection::write})
        EXPECT_FALSE(transfer(direction, ram, 0x04000000, 16));
    // Writing to the cartridge is an error rather than silence, and the exception passes through
    // the guest call.
    EXPECT_THROW(transfer(trelix::DmaDirection::write, ram, rom_start, 16), std::runtime_error);
}

TEST_F(CartridgeDma, SaveMemoryOfAnotherKindEndsTheProgram) {
    trelix::set_save_type(trelix::SaveType::eeprom_512);
    // The exit happens in a child process, so the fixture of this one lives on.
    EXPECT_EXIT(transfer(trelix::DmaDirection::read, ram, save_memory_start, 16), testing::ExitedWithCode(1),
                "Attempted to use SRAM saving with other save type");
}

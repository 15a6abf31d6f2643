/// A disk that takes its time, and a game that doesn't notice.
#include "game/system/controller_paks.hpp"
#include "libtrelix/disk.hpp"
#include "libtrelix/runtime.hpp"
#include "platform/clock.hpp"
#include "platform/files.hpp"
#include "product/checkpoint_snapshots.hpp"
#include "tests/game/game_threads.hpp"

#include <gtest/gtest.h>

#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

// Atomic, because the test changes it while other threads may be flushing. It starts at zero so
// that the preparations aren't slowed down.
static std::atomic<std::chrono::milliseconds> time_of_a_flush = 0ms;

/// Stands in the system's place for all that this program flushes.
extern "C" int fsync(int file) {
    std::this_thread::sleep_for(time_of_a_flush.load());
    // Goes to the kernel directly: a call of fsync by its name would come back to this function.
    return int(syscall(SYS_fsync, file));
}

// A metronome sends the time every 16 ms to a guest thread, which notes how late it arrives, while
// another guest thread saves to a slow disk. If the wait for one flush held up both, the delay
// would pass the limit of 100 ms.
TEST(SlowDisk, HoldsUpNoGuestThreadButTheOneThatSaves) {
    namespace fs = std::filesystem;
    const fs::path folder = fs::current_path() / "program";
    fs::remove_all(folder);
    fs::create_directories(folder);
    trelix::set_app_folder(folder);

    GameThreads console;
    const auto beats = console.queue(8);
    std::atomic<u32> longest_delay = 0; // in microseconds, as all that follows
    // Cut to 32 bits to fit into a message. It wraps after about 71 minutes, but unsigned
    // subtraction still gives the right distance across the wrap.
    const auto now = [] { return u32(platform::nanoseconds() / 1000); };
    u32 saving = 0;
    console.run([&] {
        console.start(0, [] { vesperin::pause_self(); });
        console.start(110, [&] { // as the game's sound does
            for (const guest::Local<u32> sent;;) {
                vesperin::recv_message(beats, sent, vesperin::block);
                longest_delay = std::max(longest_delay.load(), now() - *sent);
            }
        });
        // Its destructor asks it to stop and joins it when the guest code below is done.
        std::jthread metronome([&](const std::stop_token& stop) {
            for (; !stop.stop_requested(); std::this_thread::sleep_for(16ms))
                vesperin::enqueue_external_message(beats, now(), false, false);
        });

        // One flush alone now takes longer than the 100 ms allowed below, so a single wait for the
        // disk would show.
        time_of_a_flush = 150ms;
        const u32 start = now();
        kestrun::record_checkpoint();
        EXPECT_LT(now() - start, 100'000u) << "it needs no answer";

        const guest::Local<vesperin::PakHandle> pak;
        const guest::Local<s32> file;
        const auto name = GameMachine::text("A"), buffer = GameMachine::text("SAVED", 0x100);
        const guest::Ptr<u8> name_codes(name.address), data(buffer.address);
        EXPECT_EQ(game::pak_os_init_trelix(guest::null, pak, 0), 0);
        EXPECT_EQ(game::pak_os_allocate_file_trelix(pak, 1, 1, name_codes, name_codes, 256, file), 0);
        EXPECT_EQ(game::pak_os_read_write_file_trelix(pak, *file, game::PakAccess::write, 0, 5, data), 0);
        saving = now() - start;
        // Read without finish_writing, since the point is that the data is in the file by the time
        // the call returns.
        const auto on_disk = platform::read_file(folder / "saves" / "controller_pak_1.bin").value_or(std::vector<u8>());
        EXPECT_NE(std::string(on_disk.begin(), on_disk.end()).find("SAVED"), std::string::npos) << "before the answer";
        time_of_a_flush = 0ms;
    });
    trelix::finish_writing();
    EXPECT_TRUE(fs::exists(folder / "saves" / "checkpoints" / "stage00_map00_cp000.bin"));
    // Three files and three flushes of their folders make 6 × 150 ms = 900 ms.
    EXPECT_GT(saving, 900'000u) << "three files, each flushed with its folder";
    EXPECT_LT(longest_delay, 100'000u) << "so much sound waits to be played";
}

/*
 * Tests how the save memory of a running game gets to a file on disk and back. A test lays out the
 * files it needs, calls start(), and passes bytes through guest memory at ram: write() hands them
 * to the library, read() fetches the whole save memory. A writer thread saves changes on its own,
 * while flush_saves() has it done before it returns, so tests flush before they look at sample.bin
 * or its backup, or else poll with comes_true().
 */
#include "libtrelix/saves.hpp"

#include "files.hpp"
#include "guest/errors.hpp"
#include "libtrelix/games.hpp"
#include "processes.hpp"
#include "tests/support/guest_machine.hpp"

#include <algorithm>
#include <atomic>

using namespace std::chrono_literals;

namespace {

constexpr u32 ram = 0x80200000, sram_size = 0x8000;

std::atomic<int> messages = 0;

class Saves : public testing::Test {
protected:
    Saves() {
        vesperin::set_message_box([](const char*) { ++messages; });
        trelix::set_save_type(trelix::SaveType::sram);
    }
    // This body runs before the members are destroyed, so the thread has ended while machine still
    // exists.
    ~Saves() override { trelix::join_saving_thread(); }

    void start() {
        trelix::start_game("sample", "");
        trelix::init_saving();
    }

    // The bytes always pass through the start of ram; offset counts within the save memory alone.
    // So write(19, {19}) puts one byte at ram and saves it as byte 19.
    void write(u32 offset, const Bytes& bytes) {
        guest::write_bytes(ram, bytes);
        trelix::save_write_from_rdram(ram, offset, u32(bytes.size()));
    }
    Bytes read() {
        trelix::save_read_to_rdram(ram, 0, sram_size);
        Bytes bytes(sram_size);
        guest::read_bytes(bytes, ram);
        return bytes;
    }

    GuestMachine machine;
    const std::filesystem::path folder = fresh_app_folder() / "saves", file = folder / "sample.bin";
    const std::filesystem::path backup = folder / "sample.bin.bak";
};

Bytes filled(u8 value, size_t size = sram_size) { return Bytes(size, value); }

// Gives up after 5000 waits of at least 1 ms. The condition is asked once more at the end, even
// when it was just met, so it must stay true once it is.
template <class Condition> bool comes_true(Condition condition) {
    for (int i = 0; i < 5000 && !condition(); ++i) std::this_thread::sleep_for(1ms);
    return condition();
}

} // namespace

TEST_F(Saves, AreLoadedFromTheFileOrItsBackup) {
    Bytes half = filled(1, sram_size / 2);
    half.resize(sram_size);
    const struct {
        const char* name;
        Bytes file, backup; // empty: there is none
        Bytes expected;
    } cases[]{
        {"file", filled(1), filled(2), filled(1)},
        {"only a backup", {}, filled(2), filled(2)},
        {"longer than the save memory", filled(1, 3 * sram_size), {}, filled(1)},
        {"shorter", filled(1, sram_size / 2), {}, half},
        {"neither", {}, {}, filled(0)},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        remove(file);
        remove(backup);
        if (!row.file.empty()) platform::write_file(file, row.file);
        if (!row.backup.empty()) platform::write_file(backup, row.backup);
        start();
        EXPECT_EQ(read(), row.expected);
    }
    EXPECT_EQ(messages, 0);
}

TEST_F(Saves, AnUnreadableFileIsKeptWhenANewOneIsWritten) {
    std::filesystem::create_directories(file / "inside"); // even root can't read a folder as a file
    platform::write_file(backup, filled(2));
    start();
    EXPECT_EQ(read(), filled(2));
    EXPECT_EQ(messages, 1);
    // Loading leaves the unreadable thing where it is; it is moved aside only when the first write
    // needs its name.
    EXPECT_TRUE(exists(file / "inside"));

    write(0, {3});
    trelix::flush_saves();
    EXPECT_EQ(content_of(file)[0], 3);
    EXPECT_TRUE(exists(folder / "sample.bin.damaged-1" / "inside"));
    EXPECT_EQ(content_of(backup), filled(2));
    EXPECT_EQ(messages, 1);
}

TEST_F(Saves, AnUnreadableFileThatThePlayerTookAwayDoesNoHarm) {
    std::filesystem::create_directories(file / "inside");
    start();
    remove_all(file);
    write(0, {3});
    trelix::flush_saves();
    ASSERT_FALSE(content_of(file).empty());
    EXPECT_EQ(content_of(file)[0], 3);
}

TEST_F(Saves, ABurstOfWritesGivesOneFile) {
    start();
    write(0, filled(1));
    trelix::flush_saves();

    // A busy machine may pause a burst for longer than the writer waits, but not every one.
    for (int attempt = 0; attempt < 50; ++attempt) {
        // Ten writes, 3 ms apart, at bytes 10 to 19. The backup is the file as it was before the
        // latest save, so it is all ones only if the burst went out in one save; a split would
        // leave some of the new bytes in it.
        for (u8 i = 10; i < 20; ++i) {
            write(i, {i});
            if (i < 19) std::this_thread::sleep_for(3ms);
        }
        ASSERT_TRUE(comes_true([&] { return content_of(file)[19] == 19; }));
        if (content_of(backup) == filled(1)) return;
        for (int i = 0; i < 2; ++i) { // once for the file, once for its backup
            write(0, filled(1));
            trelix::flush_saves();
        }
    }
    FAIL() << "no burst was written in one piece";
}

TEST_F(Saves, AGameThatNeverStopsWritingIsSavedAllTheSame) {
    start();
    // The condition writes too, so the pauses last about 1 ms, and with no flush the file can only
    // come from the writer thread.
    EXPECT_TRUE(comes_true([&] {
        write(0, {1});
        return exists(file);
    }));
}

TEST_F(Saves, AFailedWriteLeavesTheOldFileAndIsMadeUpFor) {
    start();
    write(0, filled(1));
    trelix::flush_saves();

    // A folder that isn't empty blocks the backup's name, so the save fails after its temp file is
    // written and before the old file is touched.
    std::filesystem::create_directories(backup / "in the way");
    write(0, filled(2));
    trelix::flush_saves();
    EXPECT_GE(messages, 1);
    EXPECT_EQ(content_of(file), filled(1));
    EXPECT_TRUE(comes_true([&] { return content_of(folder / "sample.bin.temp") == filled(2); }))
        << "the writer tries too";

    std::filesystem::remove_all(backup);
    // No new write is needed: the failed save is still owed, and the flush makes it.
    trelix::flush_saves();
    EXPECT_EQ(content_of(file), filled(2));
    EXPECT_EQ(content_of(backup), filled(1));
}

TEST_F(Saves, AnotherFileTakesOver) {
    platform::write_file(folder / "other.bin", filled(7, 4));
    start();
    write(0, filled(1));
    EXPECT_TRUE(trelix::change_save_file("", "other"));
    // Nothing was flushed here, so the change itself has to see the pending write into the old
    // file.
    EXPECT_EQ(content_of(file), filled(1));
    Bytes other = filled(7, 4);
    other.resize(sram_size);
    EXPECT_EQ(read(), other);

    for (const auto& [sub_folder, name] : {std::pair("..", "x"), {"/tmp", "x"}, {"a", "../../x"}, {"", "/tmp/x"}})
        EXPECT_FALSE(trelix::change_save_file(sub_folder, name)) << sub_folder << " " << name;
    EXPECT_EQ(trelix::get_save_file_path(), folder / "other.bin");

    trelix::join_saving_thread(); // nobody is left to wait for
    EXPECT_TRUE(trelix::change_save_file("mod", "new"));
    write(0, {5});
    trelix::flush_saves();
    EXPECT_EQ(content_of(folder / "mod" / "new.bin")[0], 5);
}

TEST_F(Saves, AreOnDiskAfterAFlushFromAnyThread) {
    trelix::flush_saves(); // nothing has started yet
    start();
    std::atomic<bool> done = false;
    std::vector<std::thread> others;
    for (int i = 0; i < 3; ++i)
        others.emplace_back([&] {
            while (!done) trelix::flush_saves();
        });
    for (u8 i = 1; i < 30; ++i) {
        write(0, filled(i));
        trelix::flush_saves();
        // Must hold even if another thread's flush was under way when this write came. EXPECT,
        // since an early return would destroy running threads and end the program.
        EXPECT_EQ(content_of(file), filled(i));
    }
    done = true;
    for (std::thread& other : others) other.join();
}

TEST_F(Saves, SurviveAKillAtAnyMoment) {
    const auto save = [&](u32 number) {
        if (trelix::get_save_file_path().empty()) start();
        // All 8192 words get the same number, so a file mixed from two saves shows up as unequal
        // words.
        for (u32 i = 0; i < sram_size / 4; ++i) guest::store(guest::host(ram + 4 * i), number);
        trelix::save_write_from_rdram(ram, 0, sram_size);
        trelix::flush_saves();
    };
    u32 last = 0;
    for (int i = 0; i < kill_count(); ++i) {
        last = save_until_killed(last + 1, save);
        for (const auto& path : {file, backup}) {
            const Bytes bytes = content_of(path);
            if (bytes.empty() && path == backup) continue; // before the second save
            ASSERT_EQ(bytes.size(), sram_size);
            guest::write_bytes(ram, bytes);
            const u32 number = guest::load<u32>(guest::host(ram));
            for (u32 word = 0; word < sram_size / 4; ++word)
                ASSERT_EQ(guest::load<u32>(guest::host(ram + 4 * word)), number) << path << " is torn";
            if (path == file) {
                // The kill may fall after the file was replaced but before the save counted as
                // done: with last at 7, both 7 and 8 are right.
                ASSERT_TRUE(number == last || number == last + 1) << number << " after " << last;
            }
        }
    }
}

/*
 * Calls the controller pak routines as a game does: arguments and results lie in guest memory,
 * machine.call() runs a routine by its address, and the tests compare its status and the word at
 * result. Most of them share one handle at pak, which init ties to a controller. What the routines
 * leave on the host is checked in the pak's file, byte for byte where that matters, and also after
 * damage, failed writes, a switch of the save file, saves from several guest threads and kills.
 */
#include "libtrelix/paks.hpp"

#include "files.hpp"
#include "libtrelix/saves.hpp"
#include "processes.hpp"
#include "tests/support/guest_threads.hpp"

#include <cstring>

using guest::Ptr;

namespace {

constexpr u32 company = 0x3031, game_code = 0x4E4B4745;
// These places in guest memory don't overlap: the 16 names of 16 bytes at names end at 0x80100240,
// well below result, where the largest output, a state record, takes 30 bytes.
constexpr u32 pak = 0x80100000, queue = 0x80100080, result = 0x80100400, extension = 0x80100110;
constexpr u32 name = 0x80100120, name_a = 0x80100130, names = 0x80100140, buffer = 0x80200000;

enum : u32 {
    init = 0x800F9240,
    find = 0x800F8E70,
    allocate = 0x800F8240,
    remove_file = 0x800F8670,
    read_write = 0x800F8890,
    state = 0x800F8CD0,
    free_space = 0x800F9030,
};

class Paks : public testing::Test {
protected:
    // machine is built before this body runs, so the guest memory written here exists. The
    // function map is what lets machine.call() find the routines by address.
    Paks() {
        for (const auto& routine : game::pak_routines) trelix::add_function_to_map(routine.address, routine.function);
        guest::write_text(Ptr<char>(name), "KESTRUN", 16);
        guest::write_text(Ptr<char>(name_a), "A", 16);
        // These names differ in their second byte, and there are enough of them for all 16 entries
        // of a pak.
        for (u32 i = 0; i < 16; ++i) guest::write_bytes(names + 16 * i, Bytes{'N', u8(i)});
        guest::write_bytes(extension, Bytes{'E', 0, 0, 0});
    }

    u32 output() { return guest::load<u32>(guest::host(result)); }
    // Overwrites result with the maximum and the word behind it with the count, so an output that
    // is still needed has to be read before this.
    u32 count_files() {
        EXPECT_EQ(game::pak_os_file_count_trelix(Ptr<vesperin::PakHandle>(pak), Ptr<s32>(result), Ptr<s32>(result + 4)),
                  0);
        EXPECT_EQ(output(), 16u);
        return guest::load<u32>(guest::host(result + 4));
    }

    GuestMachine machine;
    const std::filesystem::path file = fresh_app_folder() / "saves" / "controller_pak_1.bin";
};

// Takes the bytes as they lie in host memory, so numbers in the expected file have the host's byte
// order, unlike those in guest memory. T must have no padding or pointers.
template <class T> void append(Bytes& bytes, const T& value) {
    const auto* start = reinterpret_cast<const u8*>(&value);
    bytes.insert(bytes.end(), start, start + sizeof value);
}

// Builds an entry as the pak's file holds it: a header, then the data. A free entry is a header of
// zeros with no data. A name of 16 characters would fill its field without a closing zero.
void append_entry(Bytes& bytes, u32 in_use, std::string_view file_name, const Bytes& data) {
    append(bytes, in_use);
    append(bytes, in_use ? game_code : 0);
    append(bytes, u16(in_use ? company : 0));
    append(bytes, std::array<char, 4>{in_use ? 'E' : '\0'});
    std::array<char, 16> padded{};
    file_name.copy(padded.data(), padded.size());
    append(bytes, padded);
    append(bytes, u32(data.size()));
    bytes.insert(bytes.end(), data.begin(), data.end());
}

// The header without data: in_use 4, game 4, company 2, extension 4, name 16 and length 4 bytes.
constexpr size_t entry_size = 34;

} // namespace

// The steps run on one pak and build on each other, so a new step has to fit the files that are
// there at its place. A pak has 123 pages of 256 bytes, 0x7B00 in all, and a file takes whole
// pages: one byte leaves 0x7A00, and 31489 bytes would need 124. In read_write, the third word is
// 0 to read and 1 to write. The largest numbers test the sums: 0x7FFFFFFF twice is -2 in 32 signed
// bits, which would pass a plain comparison with the file's size.
TEST_F(Paks, AnswerAsTheConsoleDoes) {
    constexpr u32 none = 0xFFFFFFFF; // writes no output
    const struct {
        const char* what;
        u32 routine;
        std::initializer_list<u32> words;
        u32 status;
        u32 output = none;
    } steps[]{
        {"a fifth controller", init, {queue, pak, 4}, 1},
        {"a negative controller", init, {queue, pak, 0xFFFFFFFF}, 1},
        {"init", init, {queue, pak, 0}, 0},
        {"nothing to find", find, {pak, company, game_code, name, extension, result}, 5},
        {"an empty name is no free entry", find, {pak, 0, 0, buffer, buffer, result}, 5},
        {"empty pak", free_space, {pak, result}, 0, 0x7B00},
        {"no game code", allocate, {pak, company, 0, name, extension, 1, result}, 5},
        {"no company code", allocate, {pak, 0, game_code, name, extension, 1, result}, 5},
        {"no length", allocate, {pak, company, game_code, name, extension, 0, result}, 5},
        {"negative length", allocate, {pak, company, game_code, name, extension, 0xFFFFFFFF, result}, 5},
        {"124 pages", allocate, {pak, company, game_code, name, extension, 31489, result}, 7},
        {"largest length", allocate, {pak, company, game_code, name, extension, 0x7FFFFFFF, result}, 7},
        {"one byte", allocate, {pak, company, game_code, name, extension, 1, result}, 0, 0},
        {"takes a page", free_space, {pak, result}, 0, 0x7A00},
        {"again", allocate, {pak, company, game_code, name, extension, 1, result}, 9},
        {"exactly the rest", allocate, {pak, company, game_code, name_a, extension, 122 * 256, result}, 0, 1},
        {"full", allocate, {pak, company, game_code, names, extension, 1, result}, 7},
        {"find the first", find, {pak, company, game_code, name, extension, result}, 0, 0},
        {"find the second", find, {pak, company, game_code, name_a, extension, result}, 0, 1},
        {"other company", find, {pak, company + 1, game_code, name, extension, result}, 5},
        {"other game", find, {pak, company, game_code + 1, name, extension, result}, 5},
        {"other extension", find, {pak, company, game_code, name, name, result}, 5},
        {"whole file", read_write, {pak, 0, 0, 0, 256, buffer}, 0},
        {"past its end", read_write, {pak, 0, 0, 1, 256, buffer}, 5},
        {"at its end", read_write, {pak, 0, 1, 256, 0, buffer}, 0},
        {"sum beyond 31 bits", read_write, {pak, 0, 1, 0x7FFFFFFF, 0x7FFFFFFF, buffer}, 5},
        {"negative offset", read_write, {pak, 0, 1, u32(-16), 32, buffer}, 5},
        {"negative size", read_write, {pak, 0, 1, 32, u32(-16), buffer}, 5},
        {"unused file", read_write, {pak, 2, 0, 0, 0, buffer}, 5},
        {"17th file", read_write, {pak, 16, 0, 0, 0, buffer}, 5},
        {"negative file", read_write, {pak, u32(-1), 0, 0, 0, buffer}, 5},
        {"state of an unused file", state, {pak, 2, result}, 5},
        {"state of the 17th", state, {pak, 16, result}, 5},
        {"state: its size", state, {pak, 1, result}, 0, 122 * 256},
        {"delete a missing file", remove_file, {pak, company, game_code, names, extension}, 5},
        {"delete", remove_file, {pak, company, game_code, name_a, extension}, 0},
        {"is gone", find, {pak, company, game_code, name_a, extension, result}, 5},
        {"room again", free_space, {pak, result}, 0, 0x7A00},
    };
    for (const auto& step : steps) {
        SCOPED_TRACE(step.what);
        // Set before the call, so that a routine which fails but still writes an output is
        // noticed.
        guest::store(guest::host(result), none);
        EXPECT_EQ(machine.call(step.routine, step.words), step.status);
        EXPECT_EQ(output(), step.output);
    }

    // Entry 0 still belongs to the file of one byte, and these take 1 to 15 in order. Then 16 of
    // 123 pages are in use, so the next file fails for lack of an entry (8) and not of room (7).
    for (u32 i = 1; i < 16; ++i) {
        EXPECT_EQ(machine.call(allocate, {pak, company, game_code, names + 16 * i, extension, 1, result}), 0u);
        EXPECT_EQ(output(), i);
    }
    EXPECT_EQ(machine.call(allocate, {pak, company, game_code, names, extension, 1, result}), 8u);
    EXPECT_EQ(count_files(), 16u);

    // A controller that doesn't exist stands for the first.
    Ptr<vesperin::PakHandle>(pak)->controller = 7;
    EXPECT_EQ(count_files(), 16u);
}

TEST_F(Paks, KeepTheirFilesByteForByte) {
    // The 300 bytes fill no whole number of pages, and both the offset 5 and the address buffer +
    // 1 are odd, so a copy that rounds to pages or words would show.
    Bytes data(300);
    for (u32 i = 0; i < data.size(); ++i) data[i] = u8(7 * i);
    guest::write_bytes(buffer + 1, data);
    machine.call(init, {queue, pak, 0});
    ASSERT_EQ(machine.call(allocate, {pak, company, game_code, name_a, extension, 1, result}), 0u);
    // This file lands in entry 1, behind A, and has to stay there when A is deleted, as read_write
    // names it by its number.
    ASSERT_EQ(machine.call(allocate, {pak, company, game_code, name, extension, 512, result}), 0u);
    ASSERT_EQ(machine.call(remove_file, {pak, company, game_code, name_a, extension}), 0u);
    ASSERT_EQ(machine.call(read_write, {pak, 1, 1, 5, 300, buffer + 1}), 0u);

    // A new file is all zeros, so the 5 bytes before the data and the 207 behind it are expected
    // to be 0.
    Bytes whole(512), expected{'K', 'S', 'P', 'K'};
    std::copy(data.begin(), data.end(), whole.begin() + 5);
    append_entry(expected, 0, "", {});
    append_entry(expected, 1, "KESTRUN", whole);
    for (int i = 2; i < 16; ++i) append_entry(expected, 0, "", {});
    EXPECT_EQ(content_of(file), expected);

    // The second pak starts from the first one's file, as after a restart.
    platform::write_file(file.parent_path() / "controller_pak_2.bin", expected);
    machine.call(init, {queue, pak, 1});
    ASSERT_EQ(machine.call(find, {pak, company, game_code, name, extension, result}), 0u);
    // output() is the entry that find has just stored. The target lies past the first copy at
    // buffer + 1, so that copy can't pass for what was read.
    ASSERT_EQ(machine.call(read_write, {pak, output(), 0, 5, 300, buffer + 0x1003}), 0u);
    Bytes found(300);
    guest::read_bytes(found, buffer + 0x1003);
    EXPECT_EQ(found, data);

    ASSERT_EQ(machine.call(state, {pak, 1, result}), 0u);
    // The record is big-endian: the length 512 is 0, 0, 2, 0. Game, company, extension and name
    // follow it, which makes 4 + 4 + 2 + 4 + 16 bytes.
    Bytes record(30);
    guest::read_bytes(record, result);
    Bytes wanted{0, 0, 2, 0, 0x4E, 0x4B, 0x47, 0x45, 0x30, 0x31, 'E', 0, 0, 0};
    wanted.insert(wanted.end(), {'K', 'E', 'S', 'T', 'R', 'U', 'N', 0, 0, 0, 0, 0, 0, 0, 0, 0});
    EXPECT_EQ(record, wanted);
}

TEST_F(Paks, ADamagedFileIsReadAsFarAsItGoesAndKept) {
    Bytes good{'K', 'S', 'P', 'K'};
    append_entry(good, 1, "KESTRUN", Bytes(256, 1));
    append_entry(good, 1, "A", Bytes(512, 2));
    for (int i = 2; i < 16; ++i) append_entry(good, 0, "", {});
    // The entry of A begins at 4 + 34 + 256 = 294, and its length lies behind the first 30 bytes
    // of its header.
    constexpr size_t second = 4 + entry_size + 256, size_offset = 30;

    const auto cut = [&](size_t size) { return Bytes(good.begin(), good.begin() + ptrdiff_t(size)); };
    const auto with = [&](size_t offset, u32 value) {
        Bytes bytes = good;
        std::memcpy(&bytes[offset], &value, sizeof value);
        return bytes;
    };
    Bytes longer = good;
    longer.push_back(0);
    // The length 0xFFFFFF00 is a multiple of a page, so only the end of the file speaks against
    // it. Added in 32 bits to the start of the data at 328, it would wrap round to 72 and seem to
    // fit. The row with too much for a pak has 1 + 123 pages.
    const struct {
        const char* name;
        Bytes bytes;
        u32 files;
    } cases[]{
        {"empty", {}, 0},
        {"another magic", with(0, 0), 0},
        {"cut in an entry", cut(second + 20), 1},
        {"cut in a file's data", cut(second + entry_size + 100), 1},
        {"cut between entries", cut(second), 1},
        {"a length past the end", with(second + size_offset, 0xFFFFFF00), 1},
        {"half a page", with(second + size_offset, 128), 1},
        {"neither used nor free", with(second, 2), 1},
        {"more than a pak holds",
         [&] {
             Bytes bytes = cut(second);
             append_entry(bytes, 1, "A", Bytes(123 * 256));
             return bytes;
         }(),
         1},
        {"something behind it", longer, 2},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        // Empties the folder for this row. file isn't set again, so this counts on getting the
        // same path each time.
        fresh_app_folder();
        platform::write_file(file, row.bytes);
        // The parent loads no pak in this test, so each of these processes has to take its files
        // from the disk, as a new start does.
        in_fresh_process([&] {
            EXPECT_EQ(machine.call(init, {queue, pak, 0}), 0u);
            EXPECT_EQ(count_files(), row.files);
            EXPECT_EQ(content_of(file), row.bytes) << "only a new file takes its place";
            // Of these two saves, only the first may set the damaged file aside. By the second, a
            // good file has taken its place, and a .damaged-2 would be a copy of that one.
            for (u32 i = 0; i < 2; ++i)
                EXPECT_EQ(machine.call(allocate, {pak, company, game_code, names + 16 * i, extension, 1, result}), 0u);
        });
        EXPECT_EQ(content_of(file.string() + ".damaged-1"), row.bytes);
        EXPECT_FALSE(exists(std::filesystem::path(file.string() + ".damaged-2")));
        // The next start has to find the files that were rescued and the two new ones.
        in_fresh_process([&] {
            machine.call(init, {queue, pak, 0});
            EXPECT_EQ(count_files(), row.files + 2);
        });
    }
}

/// As by links to a folder that is shared with another machine.
TEST_F(Paks, MayLieElsewhere) {
    const std::filesystem::path saves = file.parent_path(), shared = saves.parent_path() / "shared/saves";
    // A folder of this name would keep the link from being made.
    remove_all(saves);
    create_directory_symlink(shared, saves); // which isn't there yet
    machine.call(init, {queue, pak, 0});
    ASSERT_EQ(machine.call(allocate, {pak, company, game_code, name, extension, 1, result}), 0u);
    EXPECT_FALSE(content_of(shared / file.filename()).empty());

    // Here the file itself is a link, to one byte that is no pak. The save has to write through
    // the link and not replace it, and the damaged copy lies beside the target, not beside the
    // link.
    const std::filesystem::path second = saves / "controller_pak_2.bin", own = saves.parent_path() / "own.bin";
    platform::write_file(own, Bytes{1});
    create_symlink(own, second);
    machine.call(init, {queue, pak, 1});
    ASSERT_EQ(machine.call(allocate, {pak, company, game_code, name, extension, 1, result}), 0u);
    EXPECT_TRUE(is_symlink(second));
    // Both paks went through the same calls, so their files have to be equal.
    EXPECT_EQ(content_of(own), content_of(shared / file.filename()));
    EXPECT_EQ(content_of(own.string() + ".damaged-1"), Bytes{1});
}

TEST_F(Paks, AFileThatCantBeReadNowMayBeLater) {
    create_directories(file / "inside"); // even root can't read a folder as a file
    // A file that can't be read isn't a damaged one: nothing is moved away or begun anew, and
    // allocate is refused with the same status as init.
    EXPECT_EQ(machine.call(init, {queue, pak, 0}), 1u);
    EXPECT_EQ(machine.call(allocate, {pak, company, game_code, name, extension, 1, result}), 1u);
    EXPECT_TRUE(exists(file / "inside"));
    remove_all(file);
    // The failure isn't remembered. This init looks again, finds no file, and starts with an empty
    // pak.
    EXPECT_EQ(machine.call(init, {queue, pak, 0}), 0u);
}

TEST_F(Paks, AnEmptyOneThatCantBeWrittenIsMissing) {
    in_fresh_process([&] {
        // This changes the folder of the child process alone, so the parent goes on in its own.
        trelix::set_app_folder("/proc"); // where even root can't make files
        EXPECT_EQ(machine.call(init, {queue, pak, 0}), 1u);
    });
    machine.call(init, {queue, pak, 0});
    ASSERT_EQ(machine.call(allocate, {pak, company, game_code, name, extension, 1, result}), 0u);
    const std::filesystem::path saves = file.parent_path();
    // With a plain file where the folder was, nothing can be made below that path. A pak that
    // already has its file still gets a 0 from init.
    rename(saves, saves.string() + ".away");
    platform::write_file(saves, {});
    EXPECT_EQ(machine.call(init, {queue, pak, 0}), 0u) << "it can be read";
}

TEST_F(Paks, FollowTheSaveFile) {
    machine.call(init, {queue, pak, 0});
    ASSERT_EQ(machine.call(allocate, {pak, company, game_code, name, extension, 1, result}), 0u);
    const Bytes before = content_of(file);
    // The handle stays as it is and init isn't called again: the switch alone has to lead the
    // routines to another file.
    ASSERT_TRUE(trelix::change_save_file("arena", "games"));
    EXPECT_EQ(count_files(), 0u);
    // The first save already has a file called name. It must not count here, or allocate would
    // return 9.
    for (const u32 text : {name, name_a})
        ASSERT_EQ(machine.call(allocate, {pak, company, game_code, text, extension, 1, result}), 0u);
    EXPECT_EQ(content_of(file), before);
    EXPECT_TRUE(exists(file.parent_path() / "arena/games_pak_1.bin"));
    ASSERT_TRUE(trelix::change_save_file("arena", "others"));
    EXPECT_EQ(count_files(), 0u);
    ASSERT_TRUE(trelix::change_save_file("arena", "games"));
    EXPECT_EQ(count_files(), 2u);
}

TEST_F(Paks, AChangeThatDoesntReachTheDiskIsTakenBack) {
    machine.call(init, {queue, pak, 0});
    ASSERT_EQ(machine.call(allocate, {pak, company, game_code, name, extension, 1, result}), 0u);
    const Bytes before = content_of(file);
    // A folder under the name of the temporary file makes each save fail with 6 before the real
    // file is touched.
    const std::filesystem::path in_the_way = file.string() + ".tmp";
    create_directories(in_the_way);

    guest::fill_memory(buffer, 9, 256);
    EXPECT_EQ(machine.call(read_write, {pak, 0, 1, 0, 256, buffer}), 6u);
    EXPECT_EQ(machine.call(allocate, {pak, company, game_code, name_a, extension, 1, result}), 6u);
    EXPECT_EQ(machine.call(remove_file, {pak, company, game_code, name, extension}), 6u);
    EXPECT_EQ(count_files(), 1u);
    // This read replaces the nines in buffer, so the 0 found there shows that the failed write was
    // undone in memory as well.
    EXPECT_EQ(machine.call(read_write, {pak, 0, 0, 0, 256, buffer}), 0u);
    EXPECT_EQ(guest::load<u32>(guest::host(buffer)), 0u);
    EXPECT_EQ(content_of(file), before);

    remove_all(in_the_way);
    EXPECT_EQ(machine.call(remove_file, {pak, company, game_code, name, extension}), 0u);
}

TEST(PaksOnGuestThreads, LoseNothingWhenSeveralSaveAtOnce) {
    fresh_app_folder();
    // Four threads with four files each need exactly the 16 entries of a pak, so a save that
    // overwrites another's entry shows in the count.
    GuestThreads console;
    constexpr s32 threads = 4, files_each = 4;
    const auto finished = console.queue(threads);
    console.run([&] {
        // A thread of the lowest priority, for the times when the others all wait.
        console.start(0, [] { vesperin::pause_self(); });
        for (s32 thread = 0; thread < threads; ++thread)
            console.start(20 + 10 * thread, [=] {
                const guest::Local<vesperin::PakHandle> handle;
                const guest::Local<s32> file;
                const guest::Local<u8, 16> file_name;
                EXPECT_EQ(game::pak_os_init_trelix(guest::null, handle, 0), 0);
                for (s32 i = 0; i < files_each; ++i) {
                    // This gives 1 to 16, so no name is empty and no two files share one, which
                    // allocate would refuse.
                    file_name[0] = u8(1 + thread * files_each + i);
                    EXPECT_EQ(game::pak_os_allocate_file_trelix(handle, 1, 1, file_name, file_name, 256, file), 0);
                }
                vesperin::send_message(finished, 0, vesperin::block);
            });
        // One message comes from each thread after its last file, so the count below is taken when
        // all have finished.
        for (s32 i = 0; i < threads; ++i) vesperin::recv_message(finished, guest::null, vesperin::block);
        const guest::Local<vesperin::PakHandle> handle;
        const guest::Local<s32> maximum, used;
        game::pak_os_file_count_trelix(handle, maximum, used);
        EXPECT_EQ(*used, threads * files_each);
    });
}

TEST_F(Paks, SurviveAKillAtAnyMoment) {
    constexpr u32 size = 100 * 256;
    // Each save fills the whole file with one number, so that a mixture of two saves shows as
    // unequal words.
    const auto save = [&](u32 number) {
        for (u32 i = 0; i < size / 4; ++i) guest::store(guest::host(buffer + 4 * i), number);
        machine.call(init, {queue, pak, 0});
        // The file is made once and then found again. Either routine leaves its entry in result,
        // from where read_write takes it.
        if (machine.call(find, {pak, company, game_code, name, extension, result}) != 0)
            machine.call(allocate, {pak, company, game_code, name, extension, size, result});
        if (machine.call(read_write, {pak, output(), 1, 0, size, buffer}) != 0) _exit(1);
    };
    u32 last = 0;
    for (int i = 0; i < kill_count(); ++i) {
        // At least one save has returned before the kill, so the file exists and holds a number
        // and not the zeros of a new file. Counting on from last keeps the numbers of successive
        // rounds apart.
        last = save_until_killed(last + 1, save);
        const Bytes bytes = content_of(file);
        ASSERT_EQ(bytes.size(), 4 + 16 * entry_size + size);
        const Bytes data(bytes.begin() + 4 + entry_size, bytes.begin() + 4 + entry_size + size);
        u32 number;
        for (u32 word = 0; word < size; word += 4) {
            std::memcpy(&number, &data[word], sizeof number);
            // guest::store() wrote the number big-endian, and this turns it round for a
            // little-endian host.
            number = __builtin_bswap32(number);
            // The kill may fall between a save that has reached the disk and the report of it, so
            // the file may be one number ahead of last.
            ASSERT_TRUE(number == last || number == last + 1) << number << " after " << last;
            ASSERT_EQ(std::memcmp(&data[word], data.data(), 4), 0) << "torn";
        }
    }
}

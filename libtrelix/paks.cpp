/*
 * Answers the game's calls for controller paks from copies in memory, each backed by one file on
 * disk. A routine goes through with_pak, which takes the pak for the calling guest thread and
 * loads it if need be. Reads are served from memory. Changes are made to a copy of all the pak's
 * files, and save replaces the ones in memory only after that copy has been written. Work on the
 * disk, and the use of file_names, happens on the disk's thread while the guest thread waits.
 */
#include "libtrelix/paks.hpp"

#include "libtrelix/disk.hpp"
#include "libtrelix/runtime.hpp"
#include "libtrelix/safe_files.hpp"
#include "libtrelix/transfers.hpp"
#include "platform/files.hpp"
#include "vesperin/callbacks.hpp"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>

namespace trelix {

// Together 123 * 256 = 31488 bytes for the data of all files in a pak.
static constexpr u32 page_size = 256, page_count = 123;
static constexpr std::array<char, 4> magic{'K', 'S', 'P', 'K'};

namespace {

/// A file's entry as it lies on disk, in host order, its data behind it.
struct [[gnu::packed]] Entry {
    u32 in_use = 0;
    u32 game_code = 0;
    u16 company_code = 0;
    std::array<u8, 4> extension{};
    std::array<u8, 16> name{};
    u32 size = 0;

    // Leaves out the size, which a search doesn't know. As in_use is compared and wanted_entry
    // sets it to 1, a free entry can't match.
    bool matches(const Entry& other) const {
        return in_use == other.in_use && game_code == other.game_code && company_code == other.company_code &&
               extension == other.extension && name == other.name;
    }
};
static_assert(sizeof(Entry) == 34);

struct File : Entry {
    // Has as many bytes as the entry's size says; serialise and the bounds check for reading and
    // writing rely on that.
    std::vector<u8> data; // whole pages
};

using Files = std::array<File, 16>;

struct Pak {
    std::filesystem::path path;
    bool loaded = false;
    bool damaged = false; // the pak's file, which is kept when a new one takes its place
    Files files;
    std::atomic<bool> in_use = false; // by a guest thread, which may be waiting for the disk
};

using Paks = std::array<Pak, 4>;

} // namespace

static Paks& paks = *new Paks; // guest threads may use them until the process is gone
static std::string& file_names = *new std::string("controller_pak_"); // a number follows; the disk thread's own

static u32 used_pages(const Files& files) {
    u32 pages = 0;
    // Exact, since sizes are whole pages; a free entry has size 0.
    for (const File& file : files) pages += file.size / page_size;
    return pages;
}

// --- the pak's file, on the disk's thread ----------------------------------------------------------------------------

/// False when the bytes are damaged; the files before the damage are there.
static bool parse(std::span<const u8> bytes, Files& files) {
    const auto take = [&](auto& value) {
        if (bytes.size() < sizeof value) return false;
        std::memcpy(&value, bytes.data(), sizeof value);
        bytes = bytes.subspan(sizeof value);
        return true;
    };
    std::array<char, 4> start;
    if (!take(start) || start != magic) return false;

    for (File& file : files) {
        Entry entry;
        // The entry must have been taken before its fields are looked at. The files so far never
        // exceed page_count, so the subtraction can't wrap: after a file of 100 pages, one of 30
        // is refused, as only 23 are left.
        if (!take(entry) || entry.in_use > 1 || entry.size > bytes.size() || entry.size % page_size != 0 ||
            entry.size / page_size > page_count - used_pages(files))
            return false;
        // An entry that isn't in use stays empty here, but any data behind it is still skipped
        // below.
        if (entry.in_use) file = {entry, {bytes.begin(), bytes.begin() + entry.size}};
        bytes = bytes.subspan(entry.size);
    }
    // Bytes left over after the last entry count as damage too.
    return bytes.empty();
}

static std::vector<u8> serialise(const Files& files) {
    // Free entries are written as well, because a file's number is its place among the 16. An
    // empty pak thus takes 4 + 16 * 34 = 548 bytes.
    std::vector<u8> bytes(magic.begin(), magic.end());
    for (const File& file : files) {
        const auto entry = std::bit_cast<std::array<u8, sizeof(Entry)>>(static_cast<const Entry&>(file));
        bytes.insert(bytes.end(), entry.begin(), entry.end());
        bytes.insert(bytes.end(), file.data.begin(), file.data.end());
    }
    return bytes;
}

/// Leaves the pak unloaded while there is a file that can't be read. It may get better, so every use tries again.
static void load(Pak& pak) {
    // Paks count from 0 in the array but from 1 on disk, so the first is "controller_pak_1.bin"
    // unless the names were changed.
    const std::string name = file_names + std::to_string(&pak - paks.data() + 1) + ".bin";
    pak.path = platform::behind_links(get_app_folder() / "saves" / name);
    pak.files = {};
    const auto bytes = platform::read_file(pak.path);
    // Only a file that doesn't exist makes a new, empty pak. After any other error an empty pak
    // would later be written over files that are still there.
    if (!bytes && errno != ENOENT) return;
    // A damaged pak still counts as loaded, with the files that parse got before the damage.
    pak.damaged = bytes && !parse(*bytes, pak.files);
    pak.loaded = true;
}

static bool write(Pak& pak, const Files& files) {
    const std::filesystem::path fresh = pak.path.string() + ".tmp";
    // The new file is complete on disk before the old one is touched, so a failure up to here
    // costs nothing.
    if (make_folder(pak.path.parent_path()) && platform::write_and_flush(fresh, serialise(files))) {
        // The damaged file is moved away first. If that fails, damaged stays true and the file
        // isn't replaced; the next write tries again.
        if (pak.damaged) pak.damaged = !set_aside(pak.path);
        if (!pak.damaged && platform::replace_file(fresh, pak.path)) return true;
    }
    std::fprintf(stderr, "Failed to write %s: %s\n", pak.path.c_str(), std::strerror(errno));
    return false;
}

// --- on guest threads ------------------------------------------------------------------------------------------------

/// Brings the changed files to disk; only then they count.
static PakStatus save(Pak& pak, Files changed) {
    // Stands unless the write succeeds. The lambda refers to locals, which is fine only because
    // the call returns after it has run.
    PakStatus status = pak_bad_data;
    do_on_disk_thread([&] {
        if (!write(pak, changed)) return;
        pak.files = std::move(changed);
        status = pak_done;
    });
    return status;
}

/// Keeps other guest threads from the pak.
class PakUse {
public:
    // exchange gives the old value, so the loop ends for the one thread that turned false into
    // true.
    explicit PakUse(Pak& used) : pak(used) {
        while (pak.in_use.exchange(true)) finish_writing(); // which is what the other guest thread waits for
    }
    ~PakUse() { pak.in_use = false; }
    // A copy would release the pak a second time, while another thread may already have it.
    PakUse(const PakUse&) = delete;

private:
    Pak& pak;
};

template <class Operation> static s32 with_pak(guest::Ptr<vesperin::PakHandle> handle, Operation operation) {
    const u32 controller = handle->controller;
    // The number comes from the handle in the game's memory and may be anything; beyond 3 it means
    // the first pak.
    Pak& pak = paks[controller < paks.size() ? controller : 0];
    const PakUse use(pak);
    // Asked only once the pak is taken, so two threads don't load it at the same time. If loading
    // fails, the operation isn't run and the game is told there is no pak.
    if (!pak.loaded) do_on_disk_thread([&] { load(pak); });
    return pak.loaded ? operation(pak) : s32(pak_missing);
}

/// Whether it has something to read, or can be written. Of any other the game would only learn that it fails.
static bool is_of_use(const Pak& pak) {
    if (used_pages(pak.files) > 0) return true;
    bool can_be_written = false;
    do_on_disk_thread([&] {
        const std::filesystem::path folder = pak.path.parent_path();
        // Asks for room for a full pak, 31488 bytes, not just for the next file.
        can_be_written = make_folder(folder) && platform::has_room(folder, page_count * page_size);
    });
    return can_be_written;
}

void change_pak_files(const std::string& names) {
    // The names change before the paks are unloaded. The other way round, a guest thread could
    // load a pak again under the old name in between. An operation already under way still writes
    // to the path it was loaded from, and PakUse waits for it.
    do_on_disk_thread([&] { file_names = names; });
    for (Pak& pak : paks) {
        const PakUse use(pak);
        pak.loaded = false;
    }
}

static Entry wanted_entry(u16 company_code, u32 game_code, guest::Ptr<u8> name, guest::Ptr<u8> extension) {
    Entry entry{.in_use = 1, .game_code = game_code, .company_code = company_code};
    // Copies from the game's memory into the entry; "write" is meant from the device's side.
    write_device(entry.name, 0, name.address, u32(entry.name.size()));
    write_device(entry.extension, 0, extension.address, u32(entry.extension.size()));
    return entry;
}

static s32 find_file(const Files& files, const Entry& wanted) {
    const auto found = std::ranges::find_if(files, [&](const File& file) { return file.matches(wanted); });
    return found == files.end() ? -1 : s32(found - files.begin());
}

static bool is_file(const Files& files, s32 number) {
    // The number comes from the game. The sign is tested before the cast, and the range before the
    // array is read.
    return number >= 0 && u32(number) < files.size() && files[u32(number)].in_use;
}

} // namespace trelix

namespace game {
using namespace trelix;

/// Nobody shall be asked which of four paks to use when he has one controller.
static bool is_connected(u32 controller) {
    const auto info = vesperin::callbacks().input.get_connected_device_info;
    return !info || info(controller).device != vesperin::Device::none;
}

s32 pak_os_init_trelix(Ptr<vesperin::GuestMessageQueue> queue, Ptr<vesperin::PakHandle> pak, u32 controller) {
    if (controller >= paks.size() || !is_connected(controller)) return pak_missing;
    pak->status = 1;
    pak->queue = queue;
    // Must be set before with_pak, which picks the pak by it.
    pak->controller = controller;
    return with_pak(pak, [](const Pak& opened) { return is_of_use(opened) ? pak_done : pak_missing; });
}

s32 pak_os_find_file_trelix(Ptr<vesperin::PakHandle> pak, u16 company_code, u32 game_code, Ptr<u8> name,
                            Ptr<u8> extension, Ptr<s32> file) {
    return with_pak(pak, [&](const Pak& opened) {
        const s32 found = find_file(opened.files, wanted_entry(company_code, game_code, name, extension));
        if (found < 0) return pak_no_such_file;
        *file = found;
        return pak_done;
    });
}

s32 pak_os_allocate_file_trelix(Ptr<vesperin::PakHandle> pak, u16 company_code, u32 game_code, Ptr<u8> name,
                                Ptr<u8> extension, s32 size, Ptr<s32> file) {
    // Refused before the pak is even loaded. As size is positive from here on, the cast and the
    // rounding below can't overflow.
    if (game_code == 0 || company_code == 0 || size <= 0) return pak_no_such_file;
    return with_pak(pak, [&](Pak& opened) {
        Entry entry = wanted_entry(company_code, game_code, name, extension);
        if (find_file(opened.files, entry) >= 0) return pak_file_exists;

        // Rounds up to whole pages: 257 bytes make (257 + 255) / 256 = 2 pages, so the file gets
        // 512.
        const u32 pages = (u32(size) + page_size - 1) / page_size;
        if (pages > page_count - used_pages(opened.files)) return pak_full;
        const auto free = std::ranges::find(opened.files, 0u, &File::in_use);
        if (free == opened.files.end()) return pak_no_free_entry;

        // Work goes on in a copy, so that a failed write leaves the pak as it was.
        Files changed = opened.files;
        const s32 number = s32(free - opened.files.begin());
        entry.size = pages * page_size;
        changed[u32(number)] = {entry, std::vector<u8>(entry.size)};
        const PakStatus status = save(opened, std::move(changed));
        // The game gets the number only when the file is on disk; on failure its variable is left
        // alone.
        if (status == pak_done) *file = number;
        return status;
    });
}

s32 pak_os_delete_file_trelix(Ptr<vesperin::PakHandle> pak, u16 company_code, u32 game_code, Ptr<u8> name,
                              Ptr<u8> extension) {
    return with_pak(pak, [&](Pak& opened) {
        const s32 found = find_file(opened.files, wanted_entry(company_code, game_code, name, extension));
        if (found < 0) return pak_no_such_file;
        Files changed = opened.files;
        // Empties the entry in place. The others don't move up, so numbers that the game holds for
        // them stay valid.
        changed[u32(found)] = {};
        return save(opened, std::move(changed));
    });
}

s32 pak_os_read_write_file_trelix(Ptr<vesperin::PakHandle> pak, s32 file, PakAccess access, s32 offset, s32 size,
                                  Ptr<u8> buffer) {
    return with_pak(pak, [&](Pak& opened) {
        // Both numbers are known not to be negative when they are added, so their sum fits into a
        // u32 and can't wrap past the check.
        if (!is_file(opened.files, file) || offset < 0 || size < 0 ||
            u32(offset) + u32(size) > opened.files[u32(file)].size)
            return pak_no_such_file;
        if (access != PakAccess::write) {
            read_device(opened.files[u32(file)].data, u32(offset), buffer.address, u32(size));
            return pak_done;
        }
        Files changed = opened.files;
        write_device(changed[u32(file)].data, u32(offset), buffer.address, u32(size));
        return save(opened, std::move(changed));
    });
}

s32 pak_os_file_state_trelix(Ptr<vesperin::PakHandle> pak, s32 file, Ptr<PakFileState> state) {
    return with_pak(pak, [&](const Pak& opened) {
        // Numbers of free entries are refused as well, not only those out of range.
        if (!is_file(opened.files, file)) return pak_no_such_file;
        const File& found = opened.files[u32(file)];
        state->size = found.size;
        state->game_code = found.game_code;
        state->company_code = found.company_code;
        write_bytes(Ptr<u8>(state->extension).address, found.extension);
        write_bytes(Ptr<u8>(state->name).address, found.name);
        return pak_done;
    });
}

s32 pak_os_free_space_trelix(Ptr<vesperin::PakHandle> pak, Ptr<s32> bytes) {
    // Counts whole pages: a pak whose only file was asked for with 300 bytes has 121 * 256 = 30976
    // left.
    return with_pak(pak, [&](const Pak& opened) {
        *bytes = s32((page_count - used_pages(opened.files)) * page_size);
        return pak_done;
    });
}

s32 pak_os_file_count_trelix(Ptr<vesperin::PakHandle> pak, Ptr<s32> maximum, Ptr<s32> used) {
    return with_pak(pak, [&](const Pak& opened) {
        *maximum = s32(opened.files.size());
        *used = s32(std::ranges::count(opened.files, 1u, &File::in_use));
        return pak_done;
    });
}

extern const std::span<const RoutineEntry> pak_routines{
    routines<pak_os_init_trelix, pak_os_find_file_trelix, pak_os_allocate_file_trelix, pak_os_delete_file_trelix,
             pak_os_read_write_file_trelix, pak_os_file_state_trelix, pak_os_free_space_trelix>};

} // namespace game

#include "libtrelix/saves.hpp"

#include "guest/errors.hpp"
#include "libtrelix/disk.hpp"
#include "libtrelix/games.hpp"
#include "libtrelix/paks.hpp"
#include "libtrelix/runtime.hpp"
#include "libtrelix/safe_files.hpp"
#include "libtrelix/transfers.hpp"
#include "platform/files.hpp"

#include <condition_variable>
#include <mutex>
#include <thread>

namespace trelix {

using std::filesystem::path;
using namespace std::chrono_literals;

// The game writes a save in several pieces. The file is written once none has come for a while, or after so many.
static constexpr auto burst_gap = 10ms;
static constexpr u32 longest_burst = 129;

static constexpr const char* write_error =
    "Failed to write to the save file. Check your file permissions and whether the save folder has been moved to "
    "Dropbox or similar, as this can cause issues.";

namespace {

struct SaveMemory {
    std::vector<path> unreadable; // found in the file's place, to be kept when it is written; the disk thread's own

    std::mutex mutex; // for all that follows
    path file;        // only the disk thread changes it
    std::vector<u8> bytes;
    bool unsaved = false;
    u32 new_requests = 0; // writes of the game that no attempt to write the file has seen yet
    bool ending = false;
    std::condition_variable changed;

    std::thread writer;
};

} // namespace

static SaveMemory& save = *new SaveMemory; // guest threads and the writer use it until the process is gone

static size_t save_memory_size() {
    switch (get_save_type()) {
    case SaveType::eeprom_512: return 512;
    case SaveType::eeprom_2k: return 2048;
    case SaveType::sram: return 0x8000;
    case SaveType::flash:
    case SaveType::any: return 0x20000;
    case SaveType::none: break;
    }
    return 0;
}

// --- on the disk thread ----------------------------------------------------------------------------------------------

static bool write_save_file() {
    std::vector<u8> bytes;
    {
        const std::lock_guard lock(save.mutex);
        if (!save.unsaved) return true;
        save.new_requests = 0;
        bytes = save.bytes;
    }
    while (!save.unreadable.empty() && set_aside(save.unreadable.back())) save.unreadable.pop_back();

    bool written = false;
    if (save.unreadable.empty() && make_folder(save.file.parent_path())) {
        std::ofstream output = open_output_file_with_backup(save.file);
        output.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
        written = finalize_output_file_with_backup(save.file, output);
    }
    const std::lock_guard lock(save.mutex);
    save.unsaved = !written || save.new_requests != 0;
    return written;
}

static void load_save_file(const path& file) {
    make_folder(file.parent_path()); // if this fails, writing will say so
    InputFile input = open_input_file_with_backup(file);
    save.unreadable = std::move(input.unreadable);

    std::vector<u8> bytes = std::move(input.bytes).value_or(std::vector<u8>());
    bytes.resize(save_memory_size());
    const std::lock_guard lock(save.mutex);
    save.file = file;
    save.bytes = std::move(bytes);
    save.unsaved = false;
}

// ---------------------------------------------------------------------------------------------------------------------

// Messages are shown here: they may take long, and other files wait for the disk thread.
static void write_pending() {
    bool written;
    do_on_disk_thread([&] { written = write_save_file(); });
    if (!written) vesperin::show_error_message(write_error);
}

static void write_after_each_burst() {
    std::unique_lock lock(save.mutex);
    while (true) {
        save.changed.wait(lock, [] { return save.ending || save.new_requests != 0; });
        if (save.ending) return;

        u32 seen = 0;
        while (seen != save.new_requests && save.new_requests < longest_burst) {
            seen = save.new_requests;
            save.changed.wait_for(lock, burst_gap, [&] { return save.ending || save.new_requests != seen; });
        }
        if (save.new_requests == 0) continue; // somebody has flushed the burst meanwhile

        lock.unlock();
        write_pending();
        lock.lock();
    }
}

static void open_save_file(const path& name) {
    write_pending();
    bool readable;
    do_on_disk_thread([&] {
        load_save_file(platform::behind_links(get_app_folder() / "saves" / name));
        readable = save.unreadable.empty();
    });
    if (!readable)
        vesperin::show_error_message(
            "Failed to read the save file. It will be kept under another name when the game saves.");
}

void init_saving() {
    open_save_file(get_current_game_id() + ".bin");
    if (save.writer.joinable()) return;
    save.ending = false;
    save.writer = std::thread(write_after_each_burst);
}

void join_saving_thread() {
    {
        const std::lock_guard lock(save.mutex);
        save.ending = true;
    }
    save.changed.notify_all();
    if (save.writer.joinable()) save.writer.join();
    flush_saves();
}

void flush_saves() { write_pending(); }

void save_write_from_rdram(u32 ram, u32 offset, u32 size) {
    {
        const std::lock_guard lock(save.mutex);
        write_device(save.bytes, offset, ram, size);
        save.unsaved = true;
        ++save.new_requests;
    }
    save.changed.notify_all();
}

void save_read_to_rdram(u32 ram, u32 offset, u32 size) {
    const std::lock_guard lock(save.mutex);
    read_device(save.bytes, offset, ram, size);
}

bool change_save_file(const path& sub_folder, const std::string& name) {
    const path file = (sub_folder / (name + ".bin")).lexically_normal();
    if (file.is_absolute() || *file.begin() == "..") return false;
    open_save_file(file);
    change_pak_files(path(file).replace_extension() += "_pak_");
    return true;
}

path get_save_file_path() {
    const std::lock_guard lock(save.mutex);
    return save.file;
}

} // namespace trelix

#include "product/checkpoint_snapshots.hpp"

#include "game/stage/progress.hpp"
#include "libtrelix/disk.hpp"
#include "libtrelix/runtime.hpp"
#include "platform/files.hpp"

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

namespace kestrun {

using namespace game;

// A file: these four letters, then the two records, byte by byte as on the console.
static constexpr std::array<u8, 4> magic{'K', 'S', 'C', 'P'};
static constexpr size_t events_start = magic.size(), stages_start = events_start + sizeof(EventProgress),
                        snapshot_size = stages_start + sizeof(StageProgress);

static std::filesystem::path snapshot_folder() { return trelix::get_app_folder() / "saves" / "checkpoints"; }

static std::string file_name(s32 stage, s32 map, s32 checkpoint) {
    char name[64];
    std::snprintf(name, sizeof name, "stage%02d_map%02d_cp%03d.bin", stage, map, checkpoint);
    return name;
}

static std::filesystem::path snapshot_path(s32 stage, Checkpoint checkpoint) {
    return snapshot_folder() / file_name(stage, checkpoint.map, checkpoint.number);
}

// --- which there are -------------------------------------------------------------------------------------------------

using Index = std::set<std::array<s32, 3>>; // stage, map, checkpoint

static Index list_snapshots() {
    Index index;
    std::error_code error;
    std::filesystem::directory_iterator file(snapshot_folder(), error);
    for (; !error && file != end(file); file.increment(error)) {
        const std::string name = file->path().filename();
        s32 stage, map, checkpoint;
        if (std::sscanf(name.c_str(), "stage%d_map%d_cp%d", &stage, &map, &checkpoint) == 3 &&
            name == file_name(stage, map, checkpoint))
            index.insert({stage, map, checkpoint});
    }
    return index;
}

static std::mutex mutex;
static Index& recorded() { // with the mutex held
    static Index index = list_snapshots();
    return index;
}

bool is_checkpoint_recorded(s32 stage, Checkpoint checkpoint) {
    const std::lock_guard lock(mutex);
    return recorded().contains({stage, checkpoint.map, checkpoint.number});
}

// --- writing and reading ---------------------------------------------------------------------------------------------

void record_checkpoint() {
    const s32 stage = saved_stage_progress->stage;
    const Checkpoint checkpoint{saved_event_progress->checkpoint, saved_event_progress->map};

    std::vector<u8> bytes(snapshot_size);
    std::ranges::copy(magic, bytes.begin());
    read_bytes(std::span(bytes).subspan(events_start, sizeof(EventProgress)), saved_event_progress.address);
    read_bytes(std::span(bytes).subspan(stages_start), saved_stage_progress.address);

    trelix::write_soon(snapshot_path(stage, checkpoint), std::move(bytes), [stage, checkpoint] {
        std::printf("[levels] recorded stage %d map %d checkpoint %d\n", stage, checkpoint.map, checkpoint.number);
        const std::lock_guard lock(mutex);
        recorded().insert({stage, checkpoint.map, checkpoint.number});
    });
}

bool restore_checkpoint(s32 stage, Checkpoint checkpoint) {
    std::optional<std::vector<u8>> bytes;
    trelix::do_on_disk_thread([&] { bytes = platform::read_file(snapshot_path(stage, checkpoint)); });
    if (!bytes || bytes->size() < snapshot_size || !std::ranges::equal(magic, std::span(*bytes).first(magic.size())))
        return false;
    write_bytes(saved_event_progress.address, std::span(*bytes).subspan(events_start, sizeof(EventProgress)));
    write_bytes(saved_stage_progress.address, std::span(*bytes).subspan(stages_start, sizeof(StageProgress)));
    return true;
}

} // namespace kestrun

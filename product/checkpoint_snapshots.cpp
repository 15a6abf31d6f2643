/*
 * Keeps a snapshot of the game's two saved progress records for each checkpoint, one file per
 * stage, map and checkpoint. record_checkpoint() copies the records out of guest memory, adds a
 * sum and hands the bytes over to be written; restore_checkpoint() reads such a file, checks it
 * and copies the records back. An index in memory, filled from the folder at its first use and
 * added to by recording, answers is_checkpoint_recorded() without touching the disk again. The
 * mutex guards that index.
 */
#include "product/checkpoint_snapshots.hpp"

#include "game/saves/game_records.hpp"
#include "game/stage/progress.hpp"
#include "libtrelix/disk.hpp"
#include "libtrelix/runtime.hpp"
#include "platform/files.hpp"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace kestrun {

using namespace game;

// A file: these four letters, then the two records, byte by byte as on the console, and a sum of all before it.
static constexpr std::array<u8, 4> magic{'K', 'S', 'C', 'P'};
static constexpr size_t events_start = magic.size(), stages_start = events_start + sizeof(EventProgress),
                        sum_start = stages_start + sizeof(StageProgress);
using Sum = std::array<u8, sizeof(XXH64_canonical_t)>;

static Sum sum_of(std::span<const u8> bytes) {
    XXH64_canonical_t sum;
    // The canonical form has a fixed byte order, so a file's sum is the same on every host.
    XXH64_canonicalFromHash(&sum, XXH3_64bits(bytes.data(), bytes.size()));
    return std::bit_cast<Sum>(sum);
}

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
    // When the folder doesn't exist yet, this sets the error and the index stays empty.
    std::filesystem::directory_iterator file(snapshot_folder(), error);
    for (; !error && file != end(file); file.increment(error)) {
        const std::string name = file->path().filename();
        s32 stage, map, checkpoint;
        // sscanf alone is too lenient: it reads "stage1_map2_cp3.bin" as 1, 2 and 3, but
        // file_name() makes "stage01_map02_cp003.bin" of these. Without the comparison the index
        // could list a snapshot that snapshot_path() doesn't lead to.
        if (std::sscanf(name.c_str(), "stage%d_map%d_cp%d", &stage, &map, &checkpoint) == 3 &&
            name == file_name(stage, map, checkpoint))
            index.insert({stage, map, checkpoint});
    }
    return index;
}

static std::mutex mutex;
static Index& recorded() { // with the mutex held
    static Index& index = *new Index(list_snapshots()); // never destroyed: files may still be written at the end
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

    // Without room for the sum at first, so that sum_of() covers exactly the magic and both
    // records; the sum is appended after that.
    std::vector<u8> bytes(sum_start);
    std::ranges::copy(magic, bytes.begin());
    read_bytes(std::span(bytes).subspan(events_start, sizeof(EventProgress)), saved_event_progress.address);
    read_bytes(std::span(bytes).subspan(stages_start), saved_stage_progress.address);
    const Sum sum = sum_of(bytes);
    bytes.insert(bytes.end(), sum.begin(), sum.end());

    // The bytes are copied and the numbers captured by value, so what the game changes in its
    // records from now on doesn't get into this snapshot.
    trelix::write_soon(snapshot_path(stage, checkpoint), std::move(bytes), [stage, checkpoint] {
        std::printf("[levels] recorded stage %d map %d checkpoint %d\n", stage, checkpoint.map, checkpoint.number);
        const std::lock_guard lock(mutex);
        recorded().insert({stage, checkpoint.map, checkpoint.number});
    });
}

/// Whether no map has a share beyond the table's end.
static bool are_within(s32 table_count, std::span<const u8> shares) {
    // The console's numbers have their high byte first: 0xFF, 0xFE becomes 65534 and, as an s16,
    // -2.
    const auto number = [&](size_t at) { return s16(shares[at] << 8 | shares[at + 1]); };
    for (size_t share = 0; share < shares.size(); share += sizeof(MapShare)) {
        const s32 first = number(share + decltype(MapShare::first)::offset),
                  count = number(share + decltype(MapShare::count)::offset);
        // With a table of 100, first 90 and count 10 pass, while count 11 is refused. A share with
        // count 0 passes whatever its first is, as it covers no places.
        if (count != 0 && (first < 0 || count < 0 || first + count > table_count)) return false;
    }
    return true;
}

/// Whether the game can go on from it, for what has no sum: places in tables are taken as they are.
static bool is_usable(std::span<const u8> progress) {
    using Props = decltype(StageProgress::prop_shares);
    using Characters = decltype(StageProgress::character_shares);
    return progress[decltype(StageProgress::difficulty)::offset] < difficulty_count &&
           are_within(decltype(StageProgress::props)::count, progress.subspan(Props::offset, Props::size)) &&
           are_within(decltype(StageProgress::characters)::count,
                      progress.subspan(Characters::offset, Characters::size));
}

/// Whether it is what its name promises. Older files end before the sum.
static bool is_sound(std::span<const u8> file, s32 stage, Checkpoint checkpoint) {
    // The size has to be tested first, as the places looked at after it are only there in a file
    // of at least sum_start bytes. Comparing stage, checkpoint and map refuses a file that was
    // renamed to another checkpoint. A file with only part of a sum fails, too, as ranges of
    // different length aren't equal.
    return file.size() >= sum_start && std::ranges::equal(magic, file.first(magic.size())) &&
           file[stages_start + decltype(StageProgress::stage)::offset] == stage &&
           file[events_start + decltype(EventProgress::checkpoint)::offset] == checkpoint.number &&
           file[events_start + decltype(EventProgress::map)::offset] == checkpoint.map &&
           (file.size() == sum_start ? is_usable(file.subspan(stages_start))
                                     : std::ranges::equal(sum_of(file.first(sum_start)), file.subspan(sum_start)));
}

bool restore_checkpoint(s32 stage, Checkpoint checkpoint) {
    std::optional<std::vector<u8>> bytes;
    // The lambda writes to a local variable through a reference, so this relies on the call
    // returning only after the lambda has run.
    trelix::do_on_disk_thread([&] { bytes = platform::read_file(snapshot_path(stage, checkpoint)); });
    // All checks come before the first write, so a file that is refused leaves both of the game's
    // records as they were.
    if (!bytes || !is_sound(*bytes, stage, checkpoint)) return false;
    write_bytes(saved_event_progress.address, std::span(*bytes).subspan(events_start, sizeof(EventProgress)));
    write_bytes(saved_stage_progress.address, std::span(*bytes).subspan(stages_start, sizeof(StageProgress)));
    return true;
}

} // namespace kestrun

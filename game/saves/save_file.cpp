/*
 * Finds, creates, reads and writes one file on a controller pak, with the options at its start and
 * ten slots of 160 bytes after them. A probe records a pak's status in `pak_statuses`, and later
 * questions go by that record, so the probe has to come first. Reads and writes need the file to
 * be open, and the pak's `result` tells how a request went. Both kinds of record carry a byte sum,
 * set before writing and checked after reading. The data moves between the pak and `options`,
 * `saved_options`, `save_slots` and `stage_progress`.
 */
#include "game/saves/save_file.hpp"

#include "game/game_state.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character.hpp"
#include "game/world/map_memory.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr s32 slot_size = sizeof(SaveSlot), slots_size = slot_size * save_slot_count;
constexpr u32 pages_size = 256;

// Both records end with the sum of the bytes before it.
u16 sum_of(Ptr<u8> record, u32 size) {
    // Summed in 32 bits and cut to 16 at the end. A slot adds 158 bytes, at most 158 * 255 =
    // 40290, so nothing is cut off there. `size` has to be at least 2, since `size - 2` is
    // unsigned.
    u32 sum = 0;
    for (u32 i = 0; i < size - 2; ++i) sum += record[s32(i)];
    return u16(sum);
}
// Gives the place of the sum rather than its value, because pak_write_options_block assigns
// through it.
decltype(auto) sum_in(Ptr<u8> record, u32 size) { return *(record + s32(size - 2)).as<u16>(); }
// A record full of zeros passes, as its sum is 0 too. That is why a cleared slot counts as sound.
bool is_sound(Ptr<u8> record, u32 size) { return sum_of(record, size) == sum_in(record, size); }

Ptr<GamePak> record_of(u32 pak) { return game_paks + s32(pak); }
bool is_usable_status(u32 status) { return status == pak_is_known || status == pak_is_new; }

/// Whoever uses one of these as an index relies on it.
void keep_options_in_range() {
    const auto keep = [](const auto& value, u8 least, u8 most) { value = std::clamp<u8>(value, least, most); };
    keep(options->difficulty, 0, 2);
    keep(options->gauntlet_difficulty, 0, 2);
    keep(options->arsenal_difficulty, 0, 2);
    keep(options->music_level, 1, 127);
    keep(options->effect_level, 1, 127);
    keep(options->last_slot, 0, save_slot_count - 1);
    // Bits 4 and 5 together may be 0 to 2. A 3 falls to 0 and the other bits stay: 0x35 becomes
    // 0x05.
    if ((options->sound_mode >> 4 & 3) == 3) options->sound_mode &= 0xCF;
}

} // namespace

SaveFile ensure_save_file(u32 pak) {
    if (!pak_probe_channel(pak)) return SaveFile::failed;
    if (pak_open_save_file(pak)) return pak_write_options_block(pak) ? SaveFile::is_there : SaveFile::failed;
    // Only the answer that there is no such file leads on to making one. Any other error ends
    // here, so that a file that merely couldn't be opened isn't replaced.
    if (record_of(pak)->result != trelix::pak_no_such_file) return SaveFile::failed;
    if (pak_free_bytes(pak) < save_file_size) return SaveFile::has_no_room;
    return pak_create_save_file(pak) ? SaveFile::was_made : SaveFile::failed;
}

// --- paks ------------------------------------------------------------------------------------------------------------

bool pak_init_channel(Ptr<GamePak> pak, s32 channel) {
    pak_set_file_owner(save_file_company, save_file_game);
    pak_init(pak, channel);
    return is_usable_status(u32(pak->result.value()));
}
bool pak_status_ok(Ptr<GamePak> pak) { return pak->result == trelix::pak_done; }

bool pak_probe_channel(u32 pak) {
    if (pak >= pak_count) return false;
    const bool usable = pak_init_channel(record_of(pak), s32(pak));
    // Stored for unusable paks as well, since pak_probe_all tells the kinds of failure apart by
    // it.
    pak_statuses[pak] = u32(record_of(pak)->result.value());
    return usable;
}

bool pak_probe_all() {
    bool all_fine = true;
    for (u32 pak = 0; pak < pak_count; ++pak) {
        pak_probe_channel(pak);
        // The second look replaces `pak_is_new` by what the pak answers after the change.
        if (pak_statuses[pak] == pak_is_new) pak_probe_channel(pak);
        const u32 status = pak_statuses[pak];
        // Other statuses don't count against the result, so true doesn't mean that a pak can be
        // used; pak_any_usable answers that.
        if (status == pak_doesnt_answer || status == pak_is_broken || status == pak_is_other_device) all_fine = false;
    }
    return all_fine;
}

bool pak_is_usable(u32 pak) { return pak < pak_count && is_usable_status(pak_statuses[pak]); }
bool pak_any_usable() {
    for (u32 pak = 0; pak < pak_count; ++pak)
        if (pak_is_usable(pak)) return true;
    return false;
}

bool pak_repair_channel(u32 pak) {
    if (pak >= pak_count) return false;
    const Ptr<GamePak> record = record_of(pak);
    pak_init_channel(record, s32(pak));
    if (record->result == pak_is_new) pak_init_channel(record, s32(pak));
    // False also for a pak that needs no repair. `pak_statuses` isn't written here, so a caller
    // who goes by it has to probe again.
    if (record->result != pak_is_broken) return false;
    pak_check(record);
    return pak_status_ok(record);
}

s32 pak_free_bytes(u32 pak) {
    if (pak >= pak_count) return 0;
    const s32 bytes = pak_count_free_bytes(record_of(pak));
    const Local<s32> most_files, files;
    pak_count_files(record_of(pak), most_files, files);
    return *files == *most_files ? 0 : bytes;
}
// Counts whole pages of 256 bytes: 2304 free bytes give 9, and 2303 give 8.
void pak_measure_free_space(Ptr<u8> pages) {
    for (u32 pak = 0; pak < pak_count; ++pak)
        pages[s32(pak)] = u8(pak_is_usable(pak) ? pak_free_bytes(pak) / s32(pages_size) : 0);
}
void pak_survey_channels(Ptr<u8> pages, Ptr<u8> found) {
    pak_measure_free_space(pages);
    for (u32 pak = 0; pak < pak_count; ++pak) {
        u8 attempts = 0;
        // Bit i stands for attempt i: 7 when all three found the file, 5 when the second failed.
        // The status is asked again each time because opening can probe the pak anew.
        for (u32 i = 0; i < 3 && pak_is_usable(pak); ++i) attempts |= u8(pak_open_save_file(pak) << i);
        found[s32(pak)] = attempts;
    }
}
s32 pak_best_free_pages() {
    constexpr s32 all_pages = 123;
    const Local<u8, pak_count> pages, found;
    // The survey goes by `pak_statuses`, so they are brought up to date first.
    pak_probe_all();
    pak_survey_channels(pages, found);
    return found[0] == 0 && found[1] == 0 ? std::max<s32>(pages[0], pages[1]) : all_pages;
}
u32 paks_with_room() {
    u32 paks = 0;
    for (u32 pak = 0; pak < pak_count; ++pak)
        if (pak_is_usable(pak) && pak_free_bytes(pak) >= save_file_size) paks |= 1u << pak;
    return paks;
}

// --- the file --------------------------------------------------------------------------------------------------------

bool pak_find_save_file(Ptr<GamePak> pak, Ptr<char> name, Ptr<char> extension, s32 create, s32 size) {
    pak_open(pak, name, extension, create, size);
    return pak_status_ok(pak);
}

bool pak_open_save_file(u32 pak) {
    if (pak >= pak_count) return false;
    // A changed pak is looked at again before its file is asked for.
    if (pak_statuses[pak] == pak_is_new) pak_probe_channel(pak);
    return pak_find_save_file(record_of(pak), save_file_name, save_file_extension, false, 0);
}

bool pak_read_file(Ptr<GamePak> pak, s32 offset, s32 size, Ptr<u8> buffer) {
    pak_access(pak, offset, size, buffer, u8(PakAccess::read));
    return pak_status_ok(pak);
}
bool pak_write_file(Ptr<GamePak> pak, s32 offset, s32 size, Ptr<u8> buffer) {
    pak_access(pak, offset, size, buffer, u8(PakAccess::write));
    return pak_status_ok(pak);
}

/// A program that ends between two steps leaves a file whose slots are empty.
bool pak_create_save_file(u32 pak) {
    if (pak >= pak_count || !pak_init_channel(record_of(pak), s32(pak))) return false; // first, or it finds no file
    // A file that is there gets new options only; its slots aren't touched.
    if (pak_open_save_file(pak)) return pak_write_options_block(pak);
    if (!pak_find_save_file(record_of(pak), save_file_name, save_file_extension, true, save_file_size) ||
        !pak_write_options_block(pak))
        return false;
    // `save_slots` serves as the source of the zeros, so whatever was read into it before is gone.
    const Ptr<u8> slots = save_slots.value().as<u8>();
    fill_memory(slots.address, 0, slots_size);
    return pak_write_file(record_of(pak), slots_place, slots_size, slots);
}

// --- options ---------------------------------------------------------------------------------------------------------

u16 options_block_checksum(Ptr<u8> block) { return sum_of(block, sizeof(Options)); }

/// False for a file whose options were never written, too: it is full of zeros, whose sum is right.
static bool read_options(u32 pak, Ptr<Options> to) {
    const Ptr<u8> block = to.as<u8>();
    return pak_open_save_file(pak) && pak_read_file(record_of(pak), 0, sizeof(Options), block) &&
           is_sound(block, sizeof(Options)) && (to->music_level != 0 || to->effect_level != 0);
}
bool pak_verify_options_block(u32 pak) {
    const Local<Options> block;
    return read_options(pak, block);
}
u32 pak_scan_saved_games() {
    u32 paks = 0;
    for (u32 pak = 0; pak < pak_count; ++pak)
        if (pak_verify_options_block(pak)) paks |= 1u << pak;
    return paks;
}

bool pak_load_options_block(u32 pak) {
    const Local<Options> block;
    if (!read_options(pak, block)) return false;
    // The block was read into a local first, so a damaged one leaves the current options alone.
    copy(options, Ptr<Options>(block));
    // Copied before the ranges are kept: if the file has a music level of 0, `options` gets 1
    // while `saved_options` stays at 0, and options_block_changed reports the difference.
    copy(saved_options, options);
    keep_options_in_range();
    save_pak = u8(pak);
    options_apply_to_sound();
    return true;
}

bool pak_write_options_block(u32 pak) {
    const Ptr<u8> block = Ptr<Options>(options).as<u8>();
    // The sum goes into `options` itself, so it has to be made anew after any change and before
    // the write.
    sum_in(block, sizeof(Options)) = options_block_checksum(block);
    if (pak >= pak_count || !pak_write_file(record_of(pak), 0, sizeof(Options), block)) return false;
    // Only after a successful write, or options_block_changed would take unsaved options for saved
    // ones.
    copy(saved_options, options);
    save_pak = u8(pak);
    return true;
}
bool pak_save_options(u32 pak) { return pak_open_save_file(pak) && pak_write_options_block(pak); }
bool options_block_changed() { return !std::ranges::equal(options->bytes, saved_options->bytes); }

// --- saved games -----------------------------------------------------------------------------------------------------

u16 slot_checksum(Ptr<u8> slot) { return sum_of(slot, slot_size); }

bool pak_read_slots(u32 pak) {
    const Ptr<SaveSlot> slots = save_slots;
    // Cleared before the file is tried, so after a failed open all slots are free instead of
    // showing another pak's games.
    fill_memory(slots.address, 0, slots_size);
    if (!pak_open_save_file(pak) || !pak_read_file(record_of(pak), slots_place, slots_size, slots.as<u8>()))
        return false;
    for (s32 i = 0; i < save_slot_count; ++i) {
        const SaveSlot& slot = slots[i];
        // A stage equal to `stage_count` is a won game and stays. A bad slot is cleared alone, in
        // memory and not on the pak.
        if (!is_sound((slots + i).as<u8>(), slot_size) || slot.difficulty > 2 || slot.stage > stage_count)
            fill_memory((slots + i).address, 0, slot_size);
    }
    return true;
}

void slot_fill_from_progress(Ptr<SaveSlot> slot) {
    if (player_records[0]) player_store_carried_values(player_records[0]);
    slot->frames = frame_counter.value();
    slot->player_mode = player_mode_bits.value();
    // Comes last, because it covers the frames and the mode set above.
    slot->sum = slot_checksum(slot.as<u8>());
}

bool pak_write_slot(u32 pak, s32 slot) {
    if (slot < 0 || slot >= save_slot_count || !pak_open_save_file(pak)) return false;
    // The running progress is itself the record to write; `save_slots` keeps what was read last,
    // so the new game shows there only after pak_read_slots.
    const Ptr<SaveSlot> game(stage_progress.address);
    slot_fill_from_progress(game);
    // Needs the file opened above. Slot 3 goes to `slots_place` + 480, and the other slots aren't
    // written.
    return pak_write_options_block(pak) &&
           pak_write_file(record_of(pak), slots_place + slot * slot_size, slot_size, game.as<u8>());
}

// `slot` isn't checked, so it has to be 0 to 9 and come from pak_read_slots, which has sorted out
// bad stages.
void slot_restore_progress(s32 slot) {
    copy(Ptr<SaveSlot>(stage_progress.address), save_slots + slot);
    if (stage_progress->stage < stage_count) set_current_stage(stage_progress->stage); // a won game has no next map
    restarting = true;
    map_change_pending = false;
    // Both start from the saved frames, so the play time goes on from where it was saved.
    frame_counter = frames_before_stage = stage_progress->frames;
    player_mode_bits = stage_progress->player_mode | one_player;
}

extern const std::span<const RoutineEntry> save_file_routines{
    routines<pak_probe_channel, pak_probe_all, pak_any_usable, pak_repair_channel, pak_free_bytes,
             pak_measure_free_space, pak_survey_channels, pak_best_free_pages, pak_verify_options_block,
             pak_scan_saved_games, pak_load_options_block, pak_save_options, options_block_changed, pak_read_slots,
             pak_write_slot, slot_fill_from_progress, slot_restore_progress, pak_init_channel, pak_status_ok,
             pak_find_save_file, pak_open_save_file, pak_read_file, pak_write_file, pak_write_options_block,
             pak_create_save_file, slot_checksum, options_block_checksum>};

} // namespace game

/*
 * Clears, saves and restores the two blocks of progress, one for the scripts and one for the
 * player and the maps. A checkpoint copies both blocks whole. A restore copies them back, then
 * sets from them the map, the frame counter and the player mode, which live outside the blocks.
 */
#include "game/stage/progress.hpp"

#include "game/events/game_flags.hpp"
#include "game/events/scripts.hpp"
#include "game/game_state.hpp"
#include "game/saves/save_file.hpp"
#include "game/stage/stages.hpp"
#include "game/system/bytes.hpp"

namespace game {

void new_game_reset() {
    event_system_init();
    progress_block_clear();
    stage_progress_reset();
    frame_counter = 0;
    map_starts_anew = true;
}

void progress_block_clear() {
    fill_memory(event_progress.address, 0, sizeof(EventProgress));
    event_progress->parameter = 255;
}

void stage_progress_reset() {
    constexpr s32 what_the_player_carries = 160;
    // Clears only bytes 0x000 to 0x09F. The maps' tables begin at 0x0A0 and are left to
    // map_entry_tables_reset.
    fill_bytes(Ptr<u8>(stage_progress.address), what_the_player_carries, 0);
    for (const s32 item : {StageProgress::repeater, StageProgress::scatter_gun, StageProgress::bags})
        stage_progress->items[item] = 1;
    for (u32 field = 0; field < 10; ++field) game_field_set(field, field > 0);
}

void map_entry_tables_reset() {
    const StageProgress& progress = *stage_progress;
    fill_memory(Ptr<u8>(progress.props).address, 0, progress.props.count);
    const auto free = [](const MapShare& share) {
        share.map = share.first = MapShare::free;
        share.count = 0;
    };
    for (s32 i = 0; i < 5; ++i) {
        free(progress.prop_shares[i]);
        free(progress.character_shares[i]);
    }
    progress.starts_at_checkpoint = progress.weapons_used = false;
    progress.life_restored = progress.kills = progress.clean_hits = progress.remedies_used = 0;
}

void checkpoint_state_save() {
    // The slot lies at the start of stage_progress, so it has to be filled before the copies are
    // made.
    slot_fill_from_progress(Ptr<SaveSlot>(stage_progress.address));
    copy(saved_event_progress, event_progress);
    copy(saved_stage_progress, stage_progress);
}

void checkpoint_state_restore() {
    const auto& restores = saved_stage_progress->starts_at_checkpoint;
    // Counts in the saved copy, which the next lines bring back: 0 becomes 1 at the first restore
    // and 2 at the second. It stops at 255, because a wrap to 0 would make place_at_starts ignore
    // the checkpoint.
    if (restores < 255) ++restores;
    copy(event_progress, saved_event_progress);
    copy(stage_progress, saved_stage_progress);

    set_current_map(event_progress->map);
    frame_counter = stage_progress->frames;
    map_change_pending = false;
    player_mode_bits = stage_progress->player_mode | one_player;
    restarting = true;
}

extern const std::span<const RoutineEntry> progress_routines{
    routines<new_game_reset, progress_block_clear, stage_progress_reset, map_entry_tables_reset, checkpoint_state_save,
             checkpoint_state_restore>};

} // namespace game

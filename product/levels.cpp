#include "product/levels.hpp"

#include "game/boot/boot.hpp"
#include "game/events/event_archive.hpp"
#include "game/front_end/front_end.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/saves/save_file.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/options.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/stage/stages.hpp"
#include "game/versus/match_settings.hpp"
#include "game/world/character.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/markers.hpp"
#include "product/input.hpp"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <optional>
#include <sstream>

namespace kestrun {

using namespace game;

struct Request {
    s32 stage, checkpoint;
};
static std::mutex mutex;
static std::optional<Request> requested;

void request_stage_select(s32 stage, s32 checkpoint) {
    const std::lock_guard lock(mutex);
    requested = {stage, checkpoint};
}

static std::optional<Request> take_request() {
    const std::lock_guard lock(mutex);
    return std::exchange(requested, std::nullopt);
}

// Everything below belongs to the game's threads, of which only one runs at a time.

static bool checkpoint_reached = false;

/// A jump to a checkpoint without a snapshot takes two steps. The stage is started plainly; that makes the game save
/// its state, in which the checkpoint is then put down as reached; and with the next frame the game goes on from there.
static std::optional<Checkpoint> pending_checkpoint;
static bool restore_pending = false;
static bool restored = false; // what the game saves now never was the player's own state

static bool spawn_pending = false;
static u32 spawn_countdown = 0; // frames until the player stands on the map

// --- what the environment asks for -----------------------------------------------------------------------------------

struct ScriptedJump {
    s32 stage, checkpoint; // counted from 1; 0 is the start of the stage
    double time;
    bool done = false;
};

static std::vector<ScriptedJump> read_scripted_jumps() {
    const char* const text = std::getenv("KESTRUN_JUMP");
    std::istringstream list(text ? text : "");
    std::vector<ScriptedJump> jumps;
    for (std::string item; std::getline(list, item, ',');) {
        ScriptedJump jump;
        if (std::sscanf(item.c_str(), "%d.%d@%lf", &jump.stage, &jump.checkpoint, &jump.time) != 3) {
            jump.checkpoint = 0;
            if (std::sscanf(item.c_str(), "%d@%lf", &jump.stage, &jump.time) != 2) continue;
        }
        jumps.push_back(jump);
    }
    return jumps;
}

static std::atomic<u32> steps = 0;

double game_seconds() {
    constexpr double steps_per_second = 60;
    return steps / steps_per_second;
}

static void follow_environment() {
    static std::vector<ScriptedJump> jumps = read_scripted_jumps();
    static double record_at = std::getenv("KESTRUN_RECORD_AT") ? std::atof(std::getenv("KESTRUN_RECORD_AT")) : -1;

    const double seconds = game_seconds();
    if (record_at >= 0 && record_at <= seconds) {
        record_at = -1;
        checkpoint_reached = true;
    }
    for (ScriptedJump& jump : jumps) {
        if (jump.done || jump.time > seconds) continue;
        jump.done = true;
        std::printf("[levels] scripted jump to stage %d checkpoint %d at %.1f s\n", jump.stage, jump.checkpoint,
                    seconds);
        request_stage_select(jump.stage, jump.checkpoint - 1);
    }
}

static void log_level(bool gameplay) {
    static const bool wanted = std::getenv("KESTRUN_LEVELLOG");
    static u32 calls = 0;
    if (!wanted || ++calls % 30 != 0) return;

    float x = 0, y = 0, z = 0;
    const Ptr<Character> player = player_records[0];
    if (gameplay && player.address - memory_start < console_memory_size) {
        x = player->position->x;
        y = player->position->y;
        z = player->position->z;
    }
    std::printf(
        "[levels] gameplay %d stage %d map %d entrance %d checkpoint %d flags %04X events %d pos %.0f %.0f %.0f\n",
        gameplay, stage_progress->stage.value(), current_map.value(), entrance.value(),
        event_progress->checkpoint.value(), game_mode_bits.value(), loaded_event_archive.value(), x, y, z);
}

// --- jumps -----------------------------------------------------------------------------------------------------------

/// Makes the game load the current map. When that is left, the title follows.
static void enter_map(bool gameplay) {
    front_end->title_scene = FrontEndState::second_title_scene;
    front_end->state = FrontEndState::title_begins;
    stage_run_flags = u16(stage_runs);
    if (gameplay) {
        music_fade_out(); // stages that begin with a scene choose none
        if (game_mode_bits.has(mode_screen)) { // its models lie over those that all stages need
            wait_for_graphics_tasks();
            load_stage_common_data();
        }
        game_mode_bits = mode_play | play_is_updated;
        next_map = current_map;
        entrance = 0;
        map_change_pending = true;
    } else {
        game_mode_bits = mode_title | title_is_updated; // a menu may have the screen
        front_end_request_reload_state(FrontEndState::title_begins);
    }
}

/// Whatever was played: a story, a match or a demonstration, and maybe it was paused.
static void forget_last_game() {
    if (demo_counter != 0) demo_controls_restore();
    demo_counter = 0;
    // The pause screen would have saved them when it closed, and forgotten a level that was only tried.
    if (save_pak != no_pak && options_block_changed()) ensure_save_file(save_pak);
    options_apply_to_sound();
    const u8 kind = player_mode_bits & (one_hit_mode | arsenal_mode); // goes on, as the difficulty does
    set_play_mode(1);
    player_mode_bits |= kind;
    match_phase = 0;
    frames_before_stage = 0;
    new_game_reset();
    map_entry_tables_reset();
    restarting = false;
    drawing_resume();
}

static void enter_saved_stage(bool gameplay) {
    forget_last_game();
    checkpoint_state_restore();
    spawn_pending = true;
    enter_map(gameplay);
}

/// Whether a game goes on that has a difficulty. Matches, training and the title's scenes have none: they count as the
/// first stage, on maps that aren't its own.
static bool story_goes_on(bool gameplay) {
    return gameplay && demo_counter == 0 && (stage_progress->stage != 0 || current_map < first_maps[1]);
}

static void start_stage(bool gameplay, s32 stage) {
    const u8 difficulty = story_goes_on(gameplay) ? stage_progress->difficulty : options->difficulty;
    forget_last_game();
    stage_progress->difficulty = difficulty;
    const bool is_easy = difficulty == 0;
    stage_progress->items[StageProgress::large_magazine] = is_easy; // as new games have it
    // Who comes in from another map brings these along.
    stage_progress->health = 100;
    stage_progress->hand_gun_rounds = is_easy ? 14 : 8;
    stage_progress->scatter_gun_rounds = 8;
    stage_progress->repeater_rounds = 30;
    set_current_stage(u8(stage));
    enter_map(gameplay);
}

static void jump(const Request& request, bool gameplay) {
    const std::vector<Stage>& stages = stage_checkpoint_list();
    if (request.stage < 0 || request.stage >= s32(stages.size())) return;
    const Stage& stage = stages[u32(request.stage)];
    pending_checkpoint.reset();
    restore_pending = spawn_pending = restored = false;

    if (request.checkpoint < 0 || request.checkpoint >= s32(stage.checkpoints.size())) {
        std::printf("[levels] starting stage %d\n", stage.number);
        return start_stage(gameplay, stage.number);
    }
    const Checkpoint checkpoint = stage.checkpoints[u32(request.checkpoint)];
    const bool recorded = restore_checkpoint(stage.number, checkpoint);
    std::printf("[levels] %s stage %d map %d checkpoint %d\n", recorded ? "restoring recorded" : "basic load of",
                stage.number, checkpoint.map, checkpoint.number);
    if (recorded) return enter_saved_stage(gameplay);
    pending_checkpoint = checkpoint;
    start_stage(gameplay, stage.number);
}

// --- the hooks -------------------------------------------------------------------------------------------------------

void levels_on_mode_update(bool gameplay) {
    set_in_play(gameplay && game_mode_bits.has(play_is_updated));
    follow_environment();
    ++steps;
    log_level(gameplay);

    if (gameplay && spawn_countdown > 0 && --spawn_countdown == 0)
        stage_progress->starts_at_checkpoint = saved_stage_progress->starts_at_checkpoint = false;
    if (std::exchange(checkpoint_reached, false) && demo_counter == 0 && !restored) record_checkpoint();

    if (gameplay && std::exchange(restore_pending, false)) {
        restored = true;
        enter_saved_stage(gameplay);
    } else if (const auto request = take_request()) {
        jump(*request, gameplay);
    }
}

void levels_mark_checkpoint_reached() { checkpoint_reached = true; }

void levels_apply_pending_checkpoint() {
    if (!pending_checkpoint) return;
    saved_event_progress->checkpoint = pending_checkpoint->number;
    saved_event_progress->map = pending_checkpoint->map;
    pending_checkpoint.reset();
    restore_pending = true;
}

static bool has_spawn_markers(u8 id) {
    bool found[2]{};
    for (s32 i = 0; i < marker_count; ++i) {
        const Marker& marker = stage_markers[u32(i)];
        if (marker.id == id && marker.kind <= spawn_view_marker) found[marker.kind] = true;
    }
    return found[spawn_marker] && found[spawn_view_marker];
}

void levels_on_spawn() {
    if (!std::exchange(spawn_pending, false)) return;
    map_change_pending = false;
    const u8 checkpoint = event_progress->checkpoint;
    const bool found = has_spawn_markers(checkpoint);
    std::printf("[levels] map %d checkpoint %d: spawn %s\n", current_map.value(), checkpoint,
                found ? "found" : "missing, using the map's start");
    stage_progress->starts_at_checkpoint = found;
    spawn_countdown = found ? 2 : 0;
    if (!found) return;
    // The game takes it that the player has been on this map. If he hasn't, nobody and nothing would be there.
    constexpr bool keep_others = true;
    saved_characters_open(keep_others);
    saved_props_open(keep_others);
}

} // namespace kestrun

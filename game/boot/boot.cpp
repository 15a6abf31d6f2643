/*
 * Brings the game up and then switches between its modes. The boot entry clears the variables and
 * starts the idle thread, which sets up the scheduler and starts the main thread. That one clears
 * the remaining memory, initialises sound, graphics and controllers in turn, and ends in the main
 * loop. From then on `game_mode_request` carries control: the loop answers a request by preparing
 * a mode and installing its frame routine, then yields until another value is written there.
 */
#include "game/boot/boot.hpp"

#include "game/characters/animation_data.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/sound/output_filter.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/ambience.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/system/bytes.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/system/controllers.hpp"
#include "game/system/rumble.hpp"
#include "game/system/serial_manager.hpp"
#include "game/versus/match_settings.hpp"

namespace game {
namespace {

struct MemoryArea {
    u32 start, end;
    void clear() const { fill_bytes(Ptr<u8>(start), s32(end - start), 0); }
};
// Both thread records, both stacks and `game_mode_request` lie inside `variables`, so it has to be
// cleared before the threads start. The main thread clears the other three areas. Each `end` is
// the first address that is left alone.
constexpr MemoryArea variables{0x8011D3B0, 0x801DB700}, work_area{0x801DB700, 0x80390000};
constexpr MemoryArea depth_values{0x80000400, 0x80025C00}, pictures{0x803B5000, 0x80400000};

constexpr Global<0x8011FD60, OSThread> idle_thread;
constexpr Global<0x8011FF10, OSThread> main_thread;
constexpr u32 idle_stack = 0x801220C0, main_stack = 0x80187FB0; // their tops

constexpr u32 picture_features = 0x5A; // no gamma; the dither is filtered out again

// Nothing that is here yet reads these.
constexpr Global<0x801BE858, u32> idle_thread_word;
constexpr Global<0x801CC6B0, u32> mode_word;

} // namespace

void game_boot_entry() {
    variables.clear();
    // Stacks grow downwards, so the register gets the top. It is 64 bits wide and takes the
    // address sign-extended.
    const Restore<u64> stack(context->r[29], sign_extend(main_stack)); // the main thread doesn't need it yet
    game_boot_start_idle();
}

void game_boot_start_idle() {
    os_stub_800FA700(0);
    launch_thread(idle_thread, 1, address_of<game_idle_thread>, 0, idle_stack, 10);
}

void game_idle_thread(u32) {
    idle_thread_word = 0;
    pi_setup();
    scheduler_create(ntsc_mode, 1);
    osViSetSpecialFeatures_trelix(picture_features);
    launch_thread(main_thread, 3, address_of<game_main_thread>, 0, main_stack, 10);
    osSetThreadPri_trelix(idle_thread, 0);
    vesperin::pause_self();
}

void game_main_thread(u32) {
    depth_values.clear();
    pictures.clear();
    work_area.clear();
    sound_init();
    graphics_system_init();
    serial_system_init();

    animation_infos = animation_info_table;
    animation_offsets = animation_offset_table;
    game_mode_request = enter_title;
    game_state_init();
    sound_restart_hook = null;
    sound_set_filter_enabled(0);

    switch (television_type) {
    case ntsc: osViSetMode_trelix(video_modes + ntsc_mode); break;
    case mpal: osViSetMode_trelix(video_modes + mpal_mode); break;
    default: game_halt(); // this release is for neither PAL nor anything else
    }
    // The front end asks at once whether START is held. On the console, loading took longer than the first reading.
    wait_for_pads();
    game_main_loop();
}

void game_halt() { vesperin::pause_self(); }

// --- the main loop ---------------------------------------------------------------------------------------------------

static void start_mode(bool rumbling, void (*prepare)(), Callback<void(u32)> frame_routine) {
    rumble_switch(rumbling);
    mode_word = 0;
    // Marked as answered before `prepare` runs, so that a request made in there survives. The
    // frame routine follows only when everything is prepared.
    game_mode_request = mode_entered;
    prepare();
    set_frame_routine(frame_routine);
    screen_on_next_frame();
}

static void reset() {
    music_fade_out();
    sound_stop_effects(0);
    // Without a frame routine nothing draws the mode that is being left while its pictures are
    // cleared.
    set_frame_routine(null);
    pictures.clear();
    screen_off();
    rumble_switch(false);
    game_mode_request = game_is_reset;
}

void game_main_loop() {
    osViSetSpecialFeatures_trelix(picture_features);
    for (;;) {
        // Reset outranks a request that is still waiting. Once `reset` has run, a button that
        // stays pressed doesn't start it again.
        if (reset_state.has(reset_pressed) && game_mode_request != game_is_reset) game_mode_request = reset_game;
        switch (game_mode_request) {
        case enter_stage: start_mode(demo_counter == 0, stage_start, callback<stage_frame_step>); break;
        case enter_title: start_mode(false, title_start, callback<title_frame_step>); break;
        case reset_game: reset(); break;
        }
        // Yields at least once, also for `game_is_reset`, which no case answers: the outer loop
        // then goes round once per yield until another request comes.
        do vesperin::yield_self();
        while (game_mode_request == mode_entered);
    }
}

void after_main_loop() {}
void after_idle_loop() {}
void idle_thread_end() {}

extern const std::span<const RoutineEntry> boot_routines{
    routines<game_boot_entry, game_boot_start_idle, game_idle_thread, game_main_thread, game_main_loop, game_halt,
             after_main_loop, after_idle_loop, idle_thread_end>};

} // namespace game

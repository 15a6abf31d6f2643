/// Plays the game's stages without its threads, hundreds of times faster than the clock: each step is the frame routine
/// that the game itself would run.
///
///     StagePlay play;
///     play.start(0);                              // map 0, as a new game begins there
///     play.step(30, {.stick_y = 80});             // a second's walk
///     EXPECT_GT(play.player().position->z, 4250);
///
/// And to see it: `GameScreen screen; screen.start(); expect_reference_picture(screen.show(play.frame), "yard.png");`
#pragma once

#include "game/boot/boot.hpp"
#include "game/characters/animation_data.hpp"
#include "game/events/scripts.hpp"
#include "game/front_end/front_end.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/stage/stages.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/system/controllers.hpp"
#include "game/system/rumble.hpp"
#include "game/system/serial_manager.hpp"
#include "game/versus/match_settings.hpp"
#include "game/world/character.hpp"
#include "libtrelix/cartridge.hpp"
#include "tests/support/game_machine.hpp"
#include "tests/support/sample_cartridge.hpp"
#include "vesperin/os_routines.hpp"
#include "vesperin/rsp.hpp"

#include <functional>

/// What a player does with his controller.
struct HeldPad {
    u16 held = 0; // PadButtons
    s8 stick_x = 0, stick_y = 0;
    bool operator==(const HeldPad&) const = default;
};

class StagePlay : public GameMachine {
public:
    explicit StagePlay(std::vector<u8> cartridge = sample_cartridge()) {
        using namespace game;
        trelix::release_rom_image(std::move(cartridge));
        load_game_data();
        pads = {};
        frame.clear();
        sounds.clear();

        fake<rom_read_dma>(
            [](u8*, trelix_context* c) { trelix::read_rom_to_rdram(u32(c->r[5]), {u32(c->r[4])}, u32(c->r[6])); });
        fake<gfx_submit>([](u8*, trelix_context* c) {
            if (frame.size() >= 2) frame.clear();
            const Microcode& microcode = graphics_microcodes[u32(c->r[6])];
            vesperin::OSTask& task = frame.emplace_back();
            task.data = u32(c->r[4]);
            task.data_size = u32(c->r[5]);
            task.microcode = microcode.code;
            task.microcode_data = microcode.data;
        });
        fake<pad_read>([](u8*, trelix_context* c) {
            const PadInput& input = *guest::Ptr<PadInput>(u32(c->r[4]));
            const HeldPad& pad = pads.at(u32(c->r[5]));
            input.pressed = u16(pad.held & ~input.held);
            input.held = pad.held;
            input.stick_x = pad.stick_x;
            input.stick_y = pad.stick_y;
        });
        fake<sound_play>([](u8*, trelix_context* c) {
            sounds.push_back(u16(c->r[5]));
            c->r[2] = 1;
        });
        fake<serial_request>([](u8*, trelix_context* c) { c->r[2] = 0; }); // a thread would answer
        fake<rumble_start>([](u8*, trelix_context* c) { c->r[2] = 0; });
        fake<rumble_switch>([](u8*, trelix_context* c) { controllers_may_rumble = c->r[4] != 0; });
        fake<sound_play_song>([](u8*, trelix_context* c) { c->r[2] = 1; });
        // Enemies draw lots by the console's clock: it goes the same way each time.
        fake<osGetCount_trelix>([](u8*, trelix_context* c) { c->r[2] = s32(frame_counter * 0x9E3779B1u >> 4); });

        target_frame_buffer = frame_buffers[0].value();
        frame_buffer_table = frame_buffers;
        frame_buffer_count = frame_buffers.count;
        depth_buffer = 0x80000400;
        animation_infos = animation_info_table;
        animation_offsets = animation_offset_table;
        game_state_init();
        title_start();
    }
    ~StagePlay() {
        for (const guest::RoutineEntry* routine : faked) guest::restore_routine(*routine);
        faked.clear();
    }

    /// No map has scripts from here on: the player has it for himself at once.
    void leave_out_stories() {
        fake<game::event_archive_load>([](u8*, trelix_context*) {});
    }

    /// Begins a new game on a map of any stage.
    void start(u8 map, u32 players = 1) {
        using namespace game;
        title_start();
        new_game_reset();
        set_play_mode(players);
        stage_progress->health = 100;
        set_current_map(map);
        game_mode_bits = mode_play | play_is_updated;
        game_mode_request = enter_stage;
        step(1);
    }
    /// Has the player come to another map of the stage.
    void go_to(u8 map, s16 at_entrance = 0) {
        game::next_map = map;
        game::entrance = at_entrance;
        game::map_change_pending = true;
        step(2);
    }

    /// Steps of a stage, of which there are 30 a second. The first player holds these buttons.
    void step(u32 steps = 1, HeldPad pad = {}) {
        pads[0] = pad;
        for (u32 retraces = 2 * steps; retraces > 0; --retraces) retrace();
    }
    /// What the main thread and the frame thread do in a sixtieth of a second.
    void retrace() {
        using namespace game;
        const s32 request = game_mode_request;
        if (request == enter_stage || request == enter_title) {
            game_mode_request = mode_entered;
            request == enter_stage ? stage_start() : title_start();
            frame_routine = request == enter_stage ? callback<stage_frame_step> : callback<title_frame_step>;
        }
        if (frame_routine) frame_routine(0u);
    }

    /// Whoever puts him elsewhere lets a step pass before he does anything, or that carries him on from the old place.
    static const game::Character& player(u32 number = 0) { return *game::player_records[number]; }

    static inline std::vector<vesperin::OSTask> frame; // the lists that were handed over last
    static inline std::vector<u16> sounds;             // the numbers of those that were played
    static inline std::array<HeldPad, 4> pads;
    static inline bool controllers_may_rumble;

    /// As the boot leaves it. The sample's is there already.
    static void load_game_data() {
        constexpr u32 start = game::address_of<game::game_boot_entry>, end = 0x8011D3B0;
        trelix::read_rom_to_rdram(start, CartridgeOffset{0x1000}, end - start);
    }

private:
    template <auto Routine> static void fake(TranslatedFunction* function) {
        faked.push_back(&game::routines<Routine>[0]);
        guest::replace_routine(*faked.back(), function);
    }
    static inline std::vector<const guest::RoutineEntry*> faked;
};

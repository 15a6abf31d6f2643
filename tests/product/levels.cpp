/*
 * Checks jumps to stages and checkpoints, and the snapshots on disk that make a checkpoint
 * available again. A request is only noted; the next mode update carries it out, and so does a
 * reached checkpoint get recorded. The tests call the hooks in the game's place, set its memory by
 * hand and compare the line that the product prints with the state it leaves. Where a snapshot can
 * be used it is restored; otherwise a basic load starts the stage first and goes to the
 * checkpoint's map afterwards, which takes the spawn hook, the pending checkpoint hook and the
 * spawn hook again, in that order.
 */
#include "product/levels.hpp"

#include "game/boot/boot.hpp"
#include "game/events/event_archive.hpp"
#include "game/front_end/front_end.hpp"
#include "game/game_state.hpp"
#include "game/hooks.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/stage/options.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/markers.hpp"
#include "libtrelix/cartridge.hpp"
#include "libtrelix/disk.hpp"
#include "libtrelix/runtime.hpp"
#include "product/game_hooks.hpp"
#include "tests/product/files.hpp"
#include "tests/product/made_up_stages.hpp"
#include "tests/support/game_machine.hpp"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

using namespace kestrun;
using namespace game;

struct Levels : testing::Test {
    GameMachine machine;

    Levels() {
        // The product's folder is the current one, so the relative paths under "saves" in these
        // tests lead to the files it writes.
        trelix::set_app_folder(std::filesystem::current_path());
        trelix::release_rom_image(made_up_cartridge(scripts_with_checkpoints));
        put_made_up_stages();
        install_game_hooks();
    }

    /// What the product prints while it does something in the game's place.
    static std::string during(auto&& action) {
        testing::internal::CaptureStdout();
        action();
        return testing::internal::GetCapturedStdout();
    }
    static std::string frame(bool gameplay = true) {
        return during([&] {
            hooks.levels_on_mode_update(gameplay);
            // Waits for the disk inside the capture, so that the file is complete and what is
            // printed about it belongs to this frame.
            trelix::finish_writing();
        });
    }
    static std::string reach_checkpoint(u8 stage, u8 map, u8 checkpoint) {
        // The checkpoint is taken from the saved blocks, not from those of the running stage, so
        // these are what a test fills in before it calls the hook.
        saved_stage_progress->stage = stage;
        saved_event_progress->map = map;
        saved_event_progress->checkpoint = checkpoint;
        hooks.levels_mark_checkpoint_reached();
        return frame();
    }
};

TEST_F(Levels, JumpToTheStartOfAStage) {
    stage_progress->difficulty = 2; // of the demonstration that is shown
    options->difficulty = 1;
    event_progress->checkpoint = 7;
    demo_counter = 0x10001;
    frames_before_stage = 1000; // in the game before
    request_stage_select(1, 0);
    request_stage_select(3, -1);
    EXPECT_EQ(frame(), "[levels] starting stage 3\n") << "the last request counts";
    EXPECT_EQ(stage_progress->stage, 3);
    EXPECT_EQ(stage_progress->difficulty, 1);
    EXPECT_EQ(stage_progress->health, 100);
    EXPECT_EQ(stage_progress->hand_gun_rounds, 8);
    EXPECT_EQ(event_progress->checkpoint, 0);
    EXPECT_EQ(demo_counter, 0u);
    EXPECT_EQ(frames_before_stage, 0u) << "or the stage's time would be less than nothing";
    EXPECT_EQ(game_mode_bits, 0x0101);
    EXPECT_EQ(map_change_pending, 1);
    EXPECT_EQ(next_map, 6);
    EXPECT_EQ(entrance, 0);
    EXPECT_EQ(frame(), "") << "once";

    // Cleared by hand, so that the check below shows whether the next jump sets it again.
    // Checkpoint 99 doesn't exist in the stage, and the jump goes to the stage's start instead.
    map_change_pending = 0;
    request_stage_select(4, 99);
    EXPECT_EQ(frame(false), "[levels] starting stage 4\n");
    EXPECT_EQ(map_change_pending, 0) << "from the title it is the front end that starts the stage";
    EXPECT_EQ(front_end->target, FrontEndState::title_begins);
    EXPECT_EQ(front_end->title_scene, FrontEndState::second_title_scene);

    // The numbers on either side of the valid stages, 0 to 30. Such a request is dropped without a
    // message, and the stage stays 4.
    for (const s32 stage : {-1, 31}) {
        request_stage_select(stage, 0);
        EXPECT_EQ(frame(), "");
    }
    EXPECT_EQ(stage_progress->stage, 4);

    stage_progress->difficulty = 2; // a game that goes on keeps its own
    request_stage_select(0, 0);
    frame();
    EXPECT_EQ(stage_progress->difficulty, 2);
}

TEST_F(Levels, CheckpointsAreRecordedAndRestored) {
    const Checkpoint checkpoint{2, 3}; // the second of stage 1
    EXPECT_FALSE(is_checkpoint_recorded(1, checkpoint));
    fill_memory(saved_event_progress.address, 0x11, sizeof(EventProgress));
    fill_memory(saved_stage_progress.address, 0x22, sizeof(StageProgress));
    // The game's bytes lie in reversed order within each word of four, so its byte 4 is found at
    // index 4 ^ 3 = 7. In the file they are in the game's order, and 0x33 is the fifth byte of the
    // stage block.
    saved_stage_progress->bytes[4 ^ 3] = 0x33;
    demo_counter = 1;
    EXPECT_EQ(reach_checkpoint(1, 3, 2), "") << "in a demo";
    demo_counter = 0;
    // The checkpoint of the demonstration isn't merely put off until the demonstration ends.
    EXPECT_EQ(frame(), "");
    EXPECT_EQ(reach_checkpoint(1, 3, 2), "[levels] recorded stage 1 map 3 checkpoint 2\n");
    EXPECT_TRUE(is_checkpoint_recorded(1, checkpoint));
    // 257 is 1 when cut down to a byte, so the number has to be compared in full.
    EXPECT_FALSE(is_checkpoint_recorded(257, checkpoint));

    const std::string file = read_text_file("saves/checkpoints/stage01_map03_cp002.bin");
    ASSERT_EQ(file.size(), 7048u);
    EXPECT_EQ(file.substr(0, 6), "KSCP\x11\x11");
    // The checkpoint comes before the map, as in Checkpoint. The event block starts after the four
    // letters, hence the 4 that is added.
    EXPECT_EQ(file.substr(4 + 0x894, 2), "\x02\x03");
    EXPECT_EQ(file.substr(2208, 6), "\x22\x01\x22\x22\x33\x22");

    // Wiped, so that what is found after the jump must have come from the file.
    fill_memory(saved_event_progress.address, 0, sizeof(EventProgress));
    fill_memory(saved_stage_progress.address, 0, sizeof(StageProgress));
    frames_before_stage = 0x44444444;
    request_stage_select(1, 1);
    EXPECT_EQ(frame(), "[levels] restoring recorded stage 1 map 3 checkpoint 2\n");
    EXPECT_EQ(map_change_pending, 1);
    EXPECT_EQ(next_map, 3);
    // The stage's time is counted from this number, so it must not lie ahead of the frame counter,
    // as 0x44444444 would.
    EXPECT_LE(frames_before_stage, frame_counter);
    EXPECT_EQ(stage_progress->difficulty, 0x22);
    // One more than the 0x22 in the file. The decrement happens after the comparison and puts 0x22
    // back, so that the whole block can be compared with the file below.
    EXPECT_EQ(saved_stage_progress->starts_at_checkpoint--, 0x23) << "the game counts how often it goes back there";
    std::string restored(sizeof(StageProgress), 0);
    read_bytes({reinterpret_cast<u8*>(restored.data()), restored.size()}, saved_stage_progress.address);
    EXPECT_EQ(restored, file.substr(2208, sizeof(StageProgress)));
    EXPECT_EQ(reach_checkpoint(1, 3, 1), "[levels] recorded stage 1 map 3 checkpoint 1\n") << "it is real progress";
}

TEST_F(Levels, JumpToACheckpointThatWasNeverReached) {
    request_stage_select(1, 1);
    EXPECT_EQ(frame(), "[levels] basic load of stage 1 map 3 checkpoint 2\n");
    EXPECT_EQ(next_map, 2) << "the start of the stage comes first";

    // The game sets the stage up and saves its state.
    hooks.levels_on_spawn();
    // The first of two spawns, at the stage's start. The jump isn't finished, so the map change
    // must stay pending.
    EXPECT_EQ(map_change_pending, 1) << "nothing is placed yet";
    copy(saved_event_progress, event_progress);
    copy(saved_stage_progress, stage_progress);
    // Now that the stage's state exists, the checkpoint is put into it and the map changes from 2
    // to 3.
    hooks.levels_apply_pending_checkpoint();
    EXPECT_EQ(frame(), "");
    EXPECT_EQ(current_map, 3);
    EXPECT_EQ(next_map, 3);
    EXPECT_EQ(event_progress->checkpoint, 2);

    // It sets the checkpoint's map up.
    marker_count = 2;
    // Two markers with the checkpoint's number are needed, one of each kind.
    stage_markers[0].kind = spawn_view_marker;
    stage_markers[1].kind = spawn_marker;
    stage_markers[0].id = stage_markers[1].id = 2;
    EXPECT_EQ(during(hooks.levels_on_spawn), "[levels] map 3 checkpoint 2: spawn found\n");
    EXPECT_EQ(map_change_pending, 0);
    EXPECT_EQ(stage_progress->starts_at_checkpoint, 1);
    const Local<s32> first, count;
    const Local<s16> first_enemy, enemies;
    EXPECT_TRUE(saved_props_find(first, count)) << "or no prop would be there";
    EXPECT_TRUE(saved_characters_find(first_enemy, enemies));
    // The flag stays set until the saved block has it too, which shows that the game has taken it
    // over. Then both are cleared, so that a later start isn't taken for one at the checkpoint.
    frame();
    EXPECT_EQ(stage_progress->starts_at_checkpoint, 1);
    saved_stage_progress->starts_at_checkpoint = 1;
    frame();
    EXPECT_EQ(stage_progress->starts_at_checkpoint, 0);
    EXPECT_EQ(saved_stage_progress->starts_at_checkpoint, 0);

    EXPECT_EQ(reach_checkpoint(1, 3, 2), "") << "the player never came there";
    // A new jump to the stage's start ends the basic load's special state, and the same checkpoint
    // is recorded like any other.
    request_stage_select(1, -1);
    frame();
    EXPECT_EQ(reach_checkpoint(1, 3, 2), "[levels] recorded stage 1 map 3 checkpoint 2\n");
}

TEST_F(Levels, WithoutItsMarkersTheSpawnIsTheMapsStart) {
    const struct {
        s16 count;
        u8 kinds[2], ids[2];
        const char* result;
    } cases[] = {
        {2, {0, 1}, {5, 5}, "found"},
        {1, {0, 1}, {5, 5}, "missing, using the map's start"},
        {-2, {0, 1}, {5, 5}, "missing, using the map's start"},
        {2, {0, 2}, {5, 5}, "missing, using the map's start"},
        {2, {0, 1}, {5, 4}, "missing, using the map's start"},
    };
    // Makes a snapshot, so that the jumps below restore it and reach the spawn in one step. The
    // checkpoint is then changed to 5 to match the markers.
    reach_checkpoint(1, 3, 2);
    // Both kinds must be there with the number 5 and within the count. With a count of 1 the
    // second marker isn't looked at, and a negative count means none at all.
    for (const auto& [count, kinds, ids, result] : cases) {
        request_stage_select(1, 1);
        frame();
        event_progress->checkpoint = 5;
        marker_count = count;
        for (u32 i = 0; i < 2; ++i) {
            stage_markers[i].kind = kinds[i];
            stage_markers[i].id = ids[i];
        }
        EXPECT_EQ(during(hooks.levels_on_spawn), "[levels] map 3 checkpoint 5: spawn " + std::string(result) + "\n");
    }
}

TEST_F(Levels, DamagedSnapshotsAreNotUsed) {
    const std::string path = "saves/checkpoints/stage01_map03_cp002.bin";
    reach_checkpoint(1, 3, 2);
    const std::string whole = read_text_file(path);
    constexpr size_t sum = 8;
    // Flips a single bit, which the sum at the end has to notice wherever it is, even in the sum
    // itself.
    const auto with_noise_at = [&](size_t place) {
        std::string damaged = whole;
        damaged.at(place) ^= 0x10;
        return damaged;
    };
    // Two lengths are accepted, with the sum and without its 8 bytes; one byte less than either is
    // refused. In the last three the sum is cut off, so the content itself has to give the damage
    // away: the map becomes 3 ^ 0x10 = 19, for instance.
    const struct {
        std::string content;
        bool is_used;
    } cases[]{
        {whole, true},
        {whole.substr(0, whole.size() - sum), true}, // as older versions wrote them
        {"", false},
        {whole.substr(1), false},
        {whole.substr(0, whole.size() - sum - 1), false},
        {whole.substr(0, whole.size() - 1), false},
        {with_noise_at(0), false},
        {with_noise_at(100), false},
        {with_noise_at(7000), false},
        {with_noise_at(whole.size() - 1), false},
        {with_noise_at(4 + 0x895).substr(0, whole.size() - sum), false},    // of another map
        {with_noise_at(2208).substr(0, whole.size() - sum), false},         // of a difficulty that there isn't
        {with_noise_at(2208 + 0x18A).substr(0, whole.size() - sum), false}, // of more characters than there can be
    };
    // A refused snapshot doesn't stop the jump; it falls back to a basic load of the same
    // checkpoint.
    for (const auto& [content, is_used] : cases) {
        SCOPED_TRACE(content.size());
        write_text_file(path, content);
        request_stage_select(1, 1);
        EXPECT_EQ(frame(), "[levels] " + std::string(is_used ? "restoring recorded" : "basic load of") +
                               " stage 1 map 3 checkpoint 2\n");
    }
}

TEST_F(Levels, SnapshotsOfEarlierRunsAreFound) {
    std::filesystem::create_directories("saves/checkpoints");
    // The files are empty, so it is the name alone that counts here. Numbers need their leading
    // zeros, and nothing may follow the ending.
    for (const char* name : {"stage01_map03_cp002.bin", "stage30_map127_cp255.bin", "stage02_map03_cp002.bin.old",
                             "stage3_map3_cp2.bin", "stage_map_cp.bin", ".new-1-2"})
        write_text_file(std::string("saves/checkpoints/") + name, "");
    EXPECT_TRUE(is_checkpoint_recorded(1, {2, 3}));
    EXPECT_TRUE(is_checkpoint_recorded(30, {255, 127}));
    EXPECT_FALSE(is_checkpoint_recorded(2, {2, 3}));
    EXPECT_FALSE(is_checkpoint_recorded(3, {2, 3}));
}

TEST_F(Levels, ASnapshotThatCannotBeWrittenChangesNothing) {
    // A plain file where the folder should be makes the write fail. Nothing is printed, the
    // checkpoint doesn't count as recorded, and the file in the way is left alone.
    write_text_file("saves", "no folder");
    EXPECT_EQ(reach_checkpoint(1, 3, 2), "");
    EXPECT_FALSE(is_checkpoint_recorded(1, {2, 3}));
    EXPECT_EQ(read_text_file("saves"), "no folder");
}

TEST_F(Levels, MenusAskWhileTheGameRuns) {
    std::atomic<bool> recorded = false;
    // Plays the part of the menus: it asks for jumps and looks for the snapshot while the other
    // thread runs the hooks, and it ends both loops by setting the flag.
    std::thread menus([&] {
        while (!recorded) {
            const Stage& stage = stage_checkpoint_list()[1];
            request_stage_select(stage.number, 0);
            recorded = is_checkpoint_recorded(stage.number, stage.checkpoints[1]);
        }
    });
    during([&] {
        // The map goes round from 0 to 3, and the menus wait for checkpoint 2 of map 3. The disk
        // isn't waited for, so writing may overlap with the questions.
        for (u8 map = 0; !recorded; map = (map + 1) % 4) {
            saved_stage_progress->stage = 1;
            saved_event_progress->map = map;
            saved_event_progress->checkpoint = 2;
            hooks.levels_mark_checkpoint_reached();
            hooks.levels_on_mode_update(true);
        }
    });
    menus.join();
    EXPECT_EQ(stage_progress->stage, 1);
}

TEST_F(Levels, TheEnvironmentAsksForJumpsAndSnapshots) {
    // Entries have the form stage, optional checkpoint, and seconds after the @. Those without a
    // number or a time are skipped, and the one for 1000 s isn't due. Both valid jumps fall into
    // the first frame, where the later one wins. The 2 is the checkpoint's own number, not its
    // place in the list, which is 1.
    setenv("KESTRUN_JUMP", "3@0,four@0,5@,,1.2@0.0,6@1000", 1);
    setenv("KESTRUN_RECORD_AT", "0", 1);
    EXPECT_EQ(frame(), "[levels] scripted jump to stage 3 checkpoint 0 at 0.0 s\n"
                       "[levels] scripted jump to stage 1 checkpoint 2 at 0.0 s\n"
                       "[levels] recorded stage 0 map 0 checkpoint 0\n"
                       "[levels] basic load of stage 1 map 3 checkpoint 2\n");
    EXPECT_EQ(frame(), "");
}

TEST_F(Levels, TheLogTellsWhereThePlayerIs) {
    setenv("KESTRUN_LEVELLOG", "1", 1);
    const Ptr<Character> player = GameMachine::scratch<Character>();
    player->position->x = 1.6f;
    player->position->z = -20;
    current_map = 3;
    loaded_event_archive = 5;
    game_mode_bits = 0x0A01;
    const std::string place = "stage 0 map 3 entrance 0 checkpoint 0 flags 0A01 events 5 pos ";
    const struct {
        u32 player;
        bool gameplay;
        std::string line;
    } cases[] = {
        {player.address, true, "[levels] gameplay 1 " + place + "2 0 -20\n"},
        {player.address, false, "[levels] gameplay 0 " + place + "0 0 0\n"},
        {0, true, "[levels] gameplay 1 " + place + "0 0 0\n"},
        {0x80800000, true, "[levels] gameplay 1 " + place + "0 0 0\n"},
    };
    for (const auto& [address, gameplay, line] : cases) {
        player_records[0] = Ptr<Character>(address);
        // A line is printed every 30 frames: 29 pass in silence and the next one tells. Positions
        // are rounded, so 1.6 is shown as 2.
        for (u32 i = 1; i < 30; ++i) EXPECT_EQ(frame(gameplay), "");
        EXPECT_EQ(frame(gameplay), line);
    }
}

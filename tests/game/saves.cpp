/*
 * Tests the save file on a fake pak: making it, writing and reading games and options, and
 * surviving failures at any step. The fixture sets up the options and probes the paks, then each
 * test changes the first pak's fields or hooks its accesses to make them fail. Games are
 * recognised by their frame counts, and results are read from the pak's bytes or from the game's
 * own globals. Tests that read back first reset the game's memory or compare with an earlier copy
 * of the pak.
 */
#include "game/game_state.hpp"
#include "game/menus/dialog.hpp"
#include "game/saves/game_records.hpp"
#include "game/saves/pak_dialogs.hpp"
#include "game/saves/save_file.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character.hpp"
#include "tests/support/fake_paks.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

using namespace game;

namespace {

struct Saves : testing::Test {
    GameMachine machine;
    FakePaks fakes;
    // Refers to the first of the static paks, so assigning to it replaces the whole pak that the
    // game sees.
    FakePak& pak = FakePaks::paks[0];

    Saves() {
        object_pool_init();
        options_block_init();
        player_records[0] = null;
        pak_probe_all();
        replace_routine(routines<spawn_dialog>[0], [](u8*, trelix_context*) {}); // their texts are in the cartridge
    }
    // The replacement would outlast the fixture. This also undoes the second one, made in
    // WhoCantSaveCanPlay.
    ~Saves() override { restore_routine(routines<spawn_dialog>[0]); }

    static void play(u8 stage, u32 frames) {
        stage_progress->stage = stage;
        // The stage is also stored among the items, so that a restored game shows whether its
        // items came back.
        stage_progress->items[3] = stage;
        frame_counter = frames;
    }
    /// A file with games in all slots but the last.
    void save_nine_games() {
        ASSERT_EQ(ensure_save_file(0), SaveFile::was_made);
        // Slot 0 gets stage 1 and 1000 frames, slot 8 stage 9 and 1008 frames. Slot 9 stays empty.
        for (s32 slot = 0; slot < 9; ++slot) {
            play(u8(slot + 1), 1000u + u32(slot));
            ASSERT_TRUE(pak_write_slot(0, slot));
        }
    }
};

} // namespace

TEST_F(Saves, AFileIsMadeWhereThereIsNone) {
    const auto nothing = [](FakePak&) {};
    // The limits are tried from both sides: 9 free pages and one free note are enough, 8 pages or
    // 16 used notes are not. A file that is there needs no free pages, and counts as there even
    // when each byte is 77.
    const struct {
        const char* name;
        void (*prepare)(FakePak&);
        SaveFile result;
    } cases[]{
        {"no pak", [](FakePak& p) { p.status = trelix::pak_missing; }, SaveFile::failed},
        {"eight pages", [](FakePak& p) { p.free_pages = 8; }, SaveFile::has_no_room},
        {"no free note", [](FakePak& p) { p.notes = 16; }, SaveFile::has_no_room},
        {"just enough", [](FakePak& p) { p.free_pages = 9, p.notes = 15; }, SaveFile::was_made},
        {"a new pak", nothing, SaveFile::was_made},
        {"the file is there", [](FakePak& p) { p.file.assign(save_file_size, 0), p.free_pages = 0; },
         SaveFile::is_there},
        {"and damaged", [](FakePak& p) { p.file.assign(save_file_size, 77); }, SaveFile::is_there},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        pak = {};
        c.prepare(pak);
        EXPECT_EQ(ensure_save_file(0), c.result);
        // Where a file was found or made, options and slots must be usable, even after the damaged
        // case. In the other cases both must be refused.
        const bool works = c.result == SaveFile::is_there || c.result == SaveFile::was_made;
        EXPECT_EQ(pak_verify_options_block(0), works);
        EXPECT_EQ(pak_read_slots(0), works);
    }
    EXPECT_EQ(ensure_save_file(no_pak), SaveFile::failed);
}

TEST_F(Saves, TellHowMuchRoomThereIs) {
    pak.free_pages = 40;
    FakePaks::paks[1] = {};
    FakePaks::paks[1].free_pages = 50;
    // The pak with the most room decides, here 50 against 40. With a save file on the first pak
    // the answer becomes 123, more than either has free.
    EXPECT_EQ(pak_best_free_pages(), 50);
    ASSERT_EQ(ensure_save_file(0), SaveFile::was_made);
    EXPECT_EQ(pak_best_free_pages(), 123) << "the game has its file";
}

/// Whatever is done to a pak that fails, is pulled out, or loses its power: the games that were there stay.
TEST_F(Saves, NoGameIsLost) {
    save_nine_games();
    const FakePak saved = pak;
    const struct {
        const char* name;
        void (*act)();
        // The slot that the action itself writes, or -1. It is left out of the comparison, since a
        // failure may strike in the middle of writing it.
        s32 written_slot = -1;
    } actions[]{
        {"making sure of the file", [] { ensure_save_file(0); }}, {"making it", [] { pak_create_save_file(0); }},
        {"saving options", [] { pak_save_options(0); }},          {"saving a game", [] { pak_write_slot(0, 9); }, 9},
        {"saving over a game", [] { pak_write_slot(0, 4); }, 4},  {"starting up", [] { pak_startup_check(); }},
    };
    // Static, so that the hook can use them without capturing anything.
    static s32 accesses, failure;
    constexpr s32 failures[]{trelix::pak_missing, s32(pak_is_new), s32(pak_doesnt_answer), trelix::pak_no_such_file,
                             trelix::pak_bad_data};
    // With accesses at 2, two calls succeed and all later ones fail, as the count keeps falling
    // below zero.
    FakePaks::before_access = [](FakePak&) { return accesses-- > 0 ? 0 : failure; };
    for (const auto& action : actions)
        for (const u32 damage : {~0u, 0u, 700u, 704u + 160 * 2})
            for (const s32 status : failures)
                for (s32 until = 0; until < 5; ++until) {
                    pak = saved;
                    // A damage of ~0u means none. The others flip one bit: at byte 0, at byte 700,
                    // or at 704 + 160 * 2 = 1024, the first byte of slot 2.
                    if (damage != ~0u) pak.file[damage] ^= 1;
                    // Progress unlike that of any saved game, so a write into the wrong slot
                    // shows.
                    play(30, 9999);
                    accesses = until;
                    failure = status;
                    action.act();
                    for (u32 slot = 0; slot < 9; ++slot) {
                        // Games lie 160 bytes apart from byte 704 on, so a damage at 1024 excuses
                        // slot 2, while 0, 700 and ~0u excuse none.
                        if (s32(slot) == action.written_slot || damage == 704 + 160 * slot) continue;
                        ASSERT_EQ(pak.game(slot), saved.game(slot))
                            << action.name << ", slot " << slot << ", failure " << status << " after " << until
                            << " accesses, damage at " << s32(damage);
                    }
                }
}

/// The file is made in steps, and the program may be killed between them.
TEST_F(Saves, AKillWhileTheFileIsMadeLeavesTheSound) {
    static s32 accesses;
    // The pak goes away after no, one or two successful accesses, each time starting from an empty
    // pak.
    for (s32 until = 0; until < 3; ++until) {
        SCOPED_TRACE(until);
        pak = {};
        accesses = until;
        FakePaks::before_access = [](FakePak&) { return accesses-- > 0 ? 0 : s32(trelix::pak_missing); };
        pak_startup_check();
        FakePaks::before_access = [](FakePak&) { return 0; };

        // The options are reset in memory as well, so nothing the interrupted start left there can
        // help the second one.
        options_block_init(); // the next start
        pak_startup_check();
        // Options taken from a half-made file would show as other levels than 96.
        EXPECT_EQ(options->music_level, 96);
        EXPECT_EQ(options->effect_level, 96);
        EXPECT_TRUE(pak_verify_options_block(0));
        EXPECT_TRUE(pak_read_slots(0));
    }
}

TEST_F(Saves, APakThatWasAwayKeepsItsGames) {
    save_nine_games();
    const FakePak saved = pak;
    pak.status = trelix::pak_missing;
    EXPECT_FALSE(pak_probe_channel(0));
    pak.status = 0;
    // Asked outright to make a file after a failed probe, the game must succeed and still leave
    // the existing games as they were.
    EXPECT_TRUE(pak_create_save_file(0));
    for (u32 slot = 0; slot < 9; ++slot) EXPECT_EQ(pak.game(slot), saved.game(slot)) << slot;
}

TEST_F(Saves, WhoCantSaveCanPlay) {
    static u32 page;
    // Register 7 holds the fourth argument, which is the page the dialog opens with.
    replace_routine(routines<spawn_dialog>[0], [](u8*, trelix_context* c) { page = u32(c->r[7]); });
    const auto start_up = [] {
        options_block_init();
        save_pak = no_pak;
        pak_startup_check();
    };
    FakePaks::before_access = [](FakePak&) { return s32(trelix::pak_bad_data); };
    start_up();
    EXPECT_EQ(page, no_pak_there) << "and asks whether to go on without";
    EXPECT_EQ(save_pak, no_pak);

    // The hook still answers pak_bad_data to each access. What differs from the first start is
    // that a file exists, and then the pak is kept for saving.
    pak.file.assign(save_file_size, 77); // damaged options, and games that may be fine
    start_up();
    EXPECT_EQ(page, game_was_loaded);
    EXPECT_EQ(save_pak, 0);
}

TEST_F(Saves, ADamagedSlotHidesNoOther) {
    save_nine_games();
    // Flips a bit in byte 50 of slot 3. Reading still succeeds, and slot 3 comes out with 0
    // frames, like slot 9, which was never written.
    pak.file[slots_place + 160 * 3 + 50] ^= 4;
    ASSERT_TRUE(pak_read_slots(0));
    for (s32 slot = 0; slot < save_slot_count; ++slot)
        EXPECT_EQ(save_slots[slot].frames, slot == 3 || slot == 9 ? 0u : 1000u + u32(slot)) << slot;
}

TEST_F(Saves, EverythingComesBack) {
    ASSERT_EQ(ensure_save_file(0), SaveFile::was_made);
    options->music_level = 33;
    options->control_options[0] = 0x95;
    best_scores[best_of(1, 0)] = 700;
    best_games[2].score = 12345;
    stage_progress->difficulty = 2;
    stage_progress->weapon = 1;
    stage_progress->health = 61;
    play(1, 54321);
    ASSERT_TRUE(pak_write_slot(0, 6));
    // Writing a game has saved the options along with it: nothing is left to save, and they are
    // loaded below without a call to pak_save_options.
    EXPECT_FALSE(options_block_changed());

    // Memory is wiped, so that what is checked below has to come from the pak.
    options_block_init();
    new_game_reset();
    frame_counter = 0;
    ASSERT_TRUE(pak_load_options_block(0));
    ASSERT_TRUE(pak_read_slots(0));
    // Restores from the slots in memory, so pak_read_slots has to come first.
    slot_restore_progress(6);
    EXPECT_EQ(options->music_level, 33);
    EXPECT_EQ(options->control_options[0], 0x95);
    EXPECT_EQ(best_scores[best_of(1, 0)], 700);
    EXPECT_EQ(best_games[2].score, 12345);
    EXPECT_EQ(stage_progress->difficulty, 2);
    EXPECT_EQ(stage_progress->weapon, 1);
    EXPECT_EQ(stage_progress->health, 61);
    EXPECT_EQ(stage_progress->items[3], 1);
    EXPECT_EQ(frame_counter, 54321u);
    EXPECT_EQ(current_map, first_maps[1]);
}

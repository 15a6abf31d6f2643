/*
 * Runs whole programs: a small game of guest routines goes into a cartridge image, is registered,
 * and is played by start() with a renderer that does little but log. The game's threads report
 * through variables and the save file, while update_gfx, called over and over, watches them,
 * starts games and calls quit(). The counters, flags and the log belong to the process and aren't
 * reset, so the tests that expect exact values, 4 threads in one and 8 in another, need a process
 * of their own.
 */
#include "libtrelix/runtime.hpp"

#include "guest/function_table.hpp"
#include "guest/routine.hpp"
#include "libtrelix/games.hpp"
#include "libtrelix/mods.hpp"
#include "libtrelix/saves.hpp"
#include "tests/libtrelix/files.hpp"
#include "tests/libtrelix/processes.hpp"
#include "tests/support/native_mod.hpp"
#include "vesperin/messages.hpp"
#include "vesperin/time.hpp"
#include "vesperin/video.hpp"

#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <mutex>

// A small game: its boot code starts an idle thread, which starts one that waits for a message for ever and one that
// waits in a loop, and that one starts the one that plays.
namespace game {
using namespace guest;

// The routines lie 16 bytes apart, which is the size the fixture gives them in the function table.
void test_boot();
GUEST_ROUTINE(0x80025C00, test_boot);
void test_idle(u32 argument);
GUEST_ROUTINE(0x80025C10, test_idle);
void test_play(u32 argument);
GUEST_ROUTINE(0x80025C20, test_play);
void test_wait(u32 argument);
GUEST_ROUTINE(0x80025C30, test_wait);
void test_loop(u32 argument);
GUEST_ROUTINE(0x80025C40, test_loop);
void test_relay(u32 from_and_to);
GUEST_ROUTINE(0x80025C50, test_relay);

// test_boot has to stay first, as the fixture takes the boot function from index 0.
static constexpr std::span<const RoutineEntry> test_routines =
    routines<test_boot, test_idle, test_play, test_wait, test_loop, test_relay>;

static constexpr Global<0x80026000, u32> greeting; // among the data that comes with the code
static constexpr u32 greeting_value = 0x48454C4F;
static constexpr GlobalArray<0x80200000, vesperin::OSThread, 8> threads;
static constexpr Global<0x80201000, vesperin::GuestMessageQueue> queue;
static constexpr Global<0x80201100, u32> message;

// Between the playing thread and those that relay messages to it.
enum Message : u32 { from_video, from_timer, from_player };
// Queue 0 is the one the player listens to. Retraces arrive in 1 and the timer in 2, and the
// player's own messages go in at 3 and pass through 4 on their way back.
static constexpr GlobalArray<0x80202000, vesperin::GuestMessageQueue, 5> queues;
static constexpr GlobalArray<0x80203000, u32, 5 * 4> queued;
static constexpr Global<0x80204000, vesperin::TimerRecord> timer;
static constexpr Global<0x80205000, vesperin::VideoMode> video_mode;
static std::array<u32, 3> received;

// Stays 0 until the game is done, which is what the tests wait for, and also if the thread got a
// wrong argument.
static std::atomic<u32> playing = 0;        // what the playing thread found
static std::atomic<u32> frames_to_play = 0; // before it says so
static std::atomic<u32> thread_count = 0;

// The index picks the thread's record, its id and its stack, which lies 0x1000 bytes from the next
// one, so two living threads must not share an index.
static void start_test_thread(u32 index, u32 entry, s32 priority, u32 argument = 0) {
    vesperin::create_thread(threads + s32(index), s32(index), entry, argument, 0x80301000 + index * 0x1000, priority);
    vesperin::start_thread(threads + s32(index));
}

static std::string mode_at_boot;

void test_boot() {
    // Read this early to show that the mode is already set when the game boots.
    mode_at_boot = trelix::get_latest_game_mode();
    const Local<s32> priority; // boot code has a stack, too
    *priority = 10;
    start_test_thread(0, address_of<test_idle>, *priority);
}

void test_idle(u32) {
    // The queue has to exist before the waiting thread, which uses it at once. The loop's priority
    // of 5 is below the 10 of this thread, so it gets its turn when this one drops to 0.
    vesperin::create_queue(queue, message, 1);
    start_test_thread(1, address_of<test_wait>, 30);
    start_test_thread(2, address_of<test_loop>, 5);
    vesperin::set_thread_priority(null, 0);
    vesperin::pause_self();
}

// The second byte of the argument is the queue to take from and the lowest the one to send to:
// 0x304 carries messages from 3 to 4. The body receives, and the step of the loop sends on.
void test_relay(u32 from_and_to) {
    const auto from = queues + s32(from_and_to >> 8), to = queues + s32(from_and_to & 0xFF);
    for (const Local<u32> message; true; vesperin::send_message(to, *message, vesperin::block))
        vesperin::recv_message(from, message, vesperin::block);
}

/// Plays with four more threads: two that hear of retraces and of a timer, and two that send the player's own messages
/// round.
static void play_frames(u32 frames) {
    // The queues come before the relays, which wait on them as soon as they run.
    for (s32 i = 0; i < s32(queues.count); ++i) vesperin::create_queue(queues + i, queued + 4 * i, 4);
    // The player has priority 20. Three relays rank above it, but the one with 15 runs only when
    // the player waits, so each of the player's messages forces switches in both directions on its
    // way round.
    start_test_thread(4, address_of<test_relay>, 120, 0x100);
    start_test_thread(5, address_of<test_relay>, 60, 0x200);
    start_test_thread(6, address_of<test_relay>, 15, 0x304);
    start_test_thread(7, address_of<test_relay>, 25, 0x400);
    // set_vi_mode() takes a guest address, so the mode is copied into guest memory first.
    video_mode->words = vesperin::placeholder_mode.words;
    vesperin::set_vi_mode(video_mode);
    vesperin::set_vi_event(queues + 1, from_video, 1);
    vesperin::set_timer(timer, 0, 2 * 46875, queues + 2, from_timer);

    const Local<u32> message;
    // A turn sends one message and ends when that one is back. What the video and the timer sent
    // in the meantime is counted on the way.
    while (received[from_video] < frames) {
        vesperin::send_message(queues + 3, from_player, vesperin::block);
        do {
            vesperin::recv_message(queues, message, vesperin::block);
            ++received[*message];
        } while (*message != from_player);
        // Each turn also saves, at offset 4, while the other threads keep running. Offset 0 is
        // left to test_play.
        trelix::save_write_from_rdram(greeting.address, 4, 4);
    }
    vesperin::stop_timer(timer);
}

static bool ends_waiting_thread = false;

void test_play(u32 argument) {
    if (ends_waiting_thread) vesperin::destroy_thread(threads + 1);
    if (frames_to_play) play_frames(frames_to_play);
    // The save comes before playing is set, because the tests quit as soon as they see that and
    // then expect these bytes in the file.
    trelix::save_write_from_rdram(greeting.address, 0, 4);
    // The 3 comes from test_loop and the greeting from the cartridge, so the right value shows
    // that both the argument and the game's data arrived.
    playing = argument == 3 ? greeting.value() : 0;
}

// Nothing is sent to this queue, so the thread waits until it is destroyed or the program ends.
void test_wait(u32) { vesperin::recv_message(queue, null, vesperin::block); }

void test_loop(u32) {
    start_test_thread(3, address_of<test_play>, 20, 3);
    while (true) vesperin::yield_self();
}

} // namespace game

using namespace trelix;

static std::mutex log_mutex;
static std::string log_text;
static void log(const char* what) {
    const std::lock_guard lock(log_mutex);
    log_text += what;
    log_text += '\n';
}

struct TestRenderer : vesperin::renderer::RendererContext {
    TestRenderer() { log("renderer made"); }
    ~TestRenderer() override { log("renderer destroyed"); }
    bool is_valid() override { return true; }
    bool update_config(const vesperin::renderer::GraphicsConfig&, const vesperin::renderer::GraphicsConfig&) override {
        return true;
    }
    void set_present_mode() override {}
    void send_display_list(const vesperin::OSTask&) override {}
    void end_frame() override {}
    void send_dummy_workload(u32) override {}
    void update_screen() override {}
    void shutdown() override { log("renderer shut down"); }
    u32 get_display_refresh_rate() const override { return 60; }
    float get_resolution_scale() const override { return 1; }
};

struct Runtime : testing::Test {
    const std::filesystem::path folder = fresh_app_folder(), stored = folder / "test.game.z64";
    // These are static because the hooks are lambdas without captures, which can't reach the other
    // members. window only lends its address as a handle to recognise.
    static inline Bytes image;
    static inline int window;

    // The section entry keeps a pointer into functions, so functions must not grow after that
    // entry is made and has to live as long as the tables are in use.
    std::vector<FunctionEntry> functions;
    std::vector<SectionEntry> sections;
    Configuration configuration;

    Runtime() {
        constexpr u32 code = 0x80025C00, rom = 0x1000;
        image.assign(0x3000, 0);
        // Writes the greeting big-endian at 0x1000 + 0x400, so that it appears at 0x80026000 once
        // the section is loaded. Its bytes read HELO, which the tests look for in the save file.
        for (u32 i = 0; i < 4; ++i)
            image[rom + game::greeting.address - code + i] = u8(game::greeting_value >> (24 - 8 * i));
        platform::write_file(stored, image);

        for (const guest::RoutineEntry& routine : game::test_routines)
            functions.push_back({routine.function, routine.address - code, 16, &routine});
        sections.push_back({rom, code, u32(image.size()) - rom, functions.data(), functions.size()});
        set_section_tables(sections, 1, {});
        // The hash is taken from the image itself, so a stored file with other bytes isn't
        // accepted as this game.
        register_game({.rom_hash = cartridge_digest(image),
                       .display_name = "Test",
                       .game_id = "test.game",
                       .mod_game_id = "test",
                       .save_type = SaveType::sram,
                       .boot_address = code,
                       .boot_function = game::test_routines[0].function,
                       .thread_callback = [](u8*, trelix_context*) { ++game::thread_count; }});

        configuration.renderer.create_render_context = [](vesperin::renderer::WindowHandle handle, bool) {
            EXPECT_EQ(handle.window, &window);
            return std::unique_ptr<vesperin::renderer::RendererContext>(new TestRenderer);
        };
        // The 5 goes from create_gfx to create_window, and the window from there to the renderer,
        // and both receivers check what they get.
        configuration.gfx = {.create_gfx = [] { return log("gfx made"), u64(5); },
                             .create_window =
                                 [](u64 data) {
                                     log("window made");
                                     EXPECT_EQ(data, 5u);
                                     return vesperin::renderer::WindowHandle{&window, 1};
                                 },
                             .update_gfx = [](u64) {}};
    }
};

TEST(AppFolder, BelongsToOneProgramAtATime) {
    const auto folder = fresh_app_folder(), leftover = folder / ".new-123-0";
    platform::write_file(leftover, Bytes{1});
    // The inner process runs while the outer one still holds the folder. The holder clears away
    // what an earlier write left behind, while a program that finds the folder in use has to leave
    // it alone.
    in_fresh_process([&] {
        EXPECT_EQ(claim_app_folder(), FolderClaim::ours);
        EXPECT_FALSE(exists(leftover));
        in_fresh_process([&] {
            platform::write_file(leftover, Bytes{1});
            EXPECT_EQ(claim_app_folder(), FolderClaim::in_use);
            EXPECT_TRUE(exists(leftover)) << "the other may be writing it";
        });
    });
    EXPECT_EQ(claim_app_folder(), FolderClaim::ours) << "the other has ended";
    // With a folder in its place, the lock file can't be opened.
    remove(folder / ".lock");
    create_directory(folder / ".lock");
    EXPECT_EQ(claim_app_folder(), FolderClaim::ours) << "without a lock, but it can be written";
    set_app_folder(folder / "missing");
    EXPECT_EQ(claim_app_folder(), FolderClaim::read_only);
}

TEST_F(Runtime, PlaysAGameAndEndsInOrder) {
    // The arguments alone pick the game, as nothing in this test calls start_game(). The name
    // given is its mod_game_id.
    const char* arguments[]{"program", "--game", "test"};
    configuration.argc = 3;
    configuration.argv = arguments;
    configuration.gfx.update_gfx = [](u64) {
        if (game::playing) quit();
    };
    start(configuration);

    EXPECT_EQ(game::playing, game::greeting_value);
    // These are the idle, waiting, looping and playing threads. The boot code isn't counted.
    EXPECT_EQ(game::thread_count, 4u);
    EXPECT_EQ(log_text, "gfx made\nwindow made\nrenderer made\nrenderer shut down\nrenderer destroyed\n");
    const Bytes save = content_of(folder / "saves/test.game.bin");
    ASSERT_EQ(save.size(), 0x8000u);
    EXPECT_TRUE(std::equal(save.begin(), save.begin() + 4, "HELO")) << "what the game saved last isn't lost";
    EXPECT_FALSE(content_of(folder / "mods.json").empty());
    // start() has released the guest's memory by the time it returns.
    EXPECT_EQ(guest::memory, nullptr);
}

TEST_F(Runtime, KeepsEightThreadsBusy) {
    game::frames_to_play = std::getenv("KESTRUN_LONG_TESTS") ? 60 * 120 : 60;
    configuration.gfx.update_gfx = [](u64) {
        // Asked in each update, but the game is started just once, since is_game_started() holds
        // from then on.
        if (!is_game_started()) start_game("test.game", "race");
        if (game::playing) quit();
    };
    start(configuration);

    EXPECT_EQ(game::mode_at_boot, "race");
    EXPECT_EQ(game::thread_count, 8u);
    EXPECT_GE(game::received[game::from_player], game::frames_to_play);
    // Asking for more than three per frame, where eight are expected, leaves room for a slow host.
    EXPECT_GT(game::received[game::from_timer], 3 * game::frames_to_play) << "eight between two retraces";
    const Bytes save = content_of(folder / "saves/test.game.bin");
    ASSERT_EQ(save.size(), 0x8000u);
    // The first HELO comes from the end of test_play, the second from the turns of play_frames.
    EXPECT_TRUE(std::equal(save.begin(), save.begin() + 8, "HELOHELO"));
}

TEST_F(Runtime, WaitsForTheNextStartAfterABadCartridge) {
    static std::atomic<int> messages;
    static std::filesystem::path copy;
    copy = stored;
    configuration.message_box = [](const char* text) {
        EXPECT_STREQ(text, "Error opening stored ROM! Please restart this program.");
        ++messages;
    };
    configuration.gfx.update_gfx = [](u64) {
        // Step 0 spoils the stored cartridge and starts the game. Step 1 waits for the message,
        // checks that nothing runs, puts the cartridge back and starts again, which works only if
        // the failure left the program ready for another start. Step 2 waits for the game to
        // finish.
        static int step = 0;
        if (step == 0) {
            platform::write_file(copy, Bytes{1, 2, 3});
            start_game("test.game", "");
            step = 1;
        } else if (step == 1 && messages == 1) {
            EXPECT_FALSE(is_game_started());
            EXPECT_EQ(game::thread_count, 0u);
            platform::write_file(copy, image);
            start_game("test.game", "");
            step = 2;
        } else if (game::playing) {
            quit();
        }
    };
    start(configuration);
    EXPECT_EQ(game::playing, game::greeting_value);
    EXPECT_EQ(messages, 1);
}

/// One mod can't be opened, one can't be chosen, one can't be loaded, and one works.
TEST_F(Runtime, StartsWithoutTheModsThatFail) {
    static std::atomic<int> messages;
    static std::string text;
    // deep takes the place of test_wait and calls wait from ten calls further down. Meanwhile
    // test_play destroys that thread, so it has to end with these native frames still open, and
    // the store behind go() must not happen. The hook on test_play stores the address given to
    // end_thread, as a sign that it ran.
    make_native_mod(folder / "mods/good", "test", R"("native": {"library": "code", "routines": {"wait": "0x80025C30"},
                    "replacements": {"0x80025C30": "deep"}, "hooks": [{"at": "0x80025C20", "function": "end_waiting"}],
                    "addresses": {"end": "end_thread"}})",
                    R"(trelix_function* wait;
                       uint32_t end;
                       static __attribute__((noinline)) int go(uint8_t* m, trelix_context* c, int depth) {
                           if (depth) return go(m, c, depth - 1) + 1;
                           wait(m, c);
                           return 0;
                       }
                       void deep(uint8_t* m, trelix_context* c) { go(m, c, 10); trelix_store_u32(m, 0x80206000, 1); }
                       void end_thread(uint8_t* m, trelix_context* c) {}
                       void end_waiting(uint8_t* m, trelix_context* c) { trelix_store_u32(m, 0x80206004, end); })");
    make_native_mod(folder / "mods/bad", "test", R"("native": {"library": "code", "exports": ["time"]})", "int a;");
    make_native_mod(folder / "mods/also", "test", R"("dependencies": {"bad": "1.0.0"})", "");
    make_native_mod(folder / "mods/lost", "test", R"("dependencies": {"gone": ""})", "");
    // This one can't even be opened. Though enabled, it appears in no message and doesn't hold up
    // the start.
    std::ofstream(folder / "mods/broken.zip") << "?";
    std::ofstream(folder / "mods.json") << R"({"enabled_mods": ["good", "bad", "also", "lost", "broken"]})";
    configuration.message_box = [](const char* shown) {
        // The text is set before the count, because update_gfx reads it as soon as it sees the
        // count grow.
        text = shown;
        ++messages;
    };
    configuration.gfx.update_gfx = [](u64) {
        // A start reports one of the two failures at a time: first the missing dependency of lost,
        // then, with lost disabled, the library of bad.
        static constexpr std::array expected{"The lost: Needs a mod that isn't there (gone)\n",
                                             "The bad: Its library lacks a function (time)\n"};
        static size_t starts = 0, failures = 0;
        if (failures < size_t(messages)) {
            EXPECT_EQ(text, std::string("Error loading mods:\n\n") + expected.at(failures++));
            EXPECT_FALSE(is_game_started());
            EXPECT_EQ(game::thread_count, 0u);
            // This takes out also along with bad, which it needs, so the third start isn't held up
            // by it.
            disable_failed_mods();
        }
        // True at first and again after each failure has been dealt with, so starts goes to 1, 2
        // and 3, and the third start is the one that plays.
        if (starts == failures) {
            ++starts;
            start_game("test.game", "");
        }
        if (game::playing) {
            // The address for end lies outside the game's own code, which ends at 0x80027C00.
            EXPECT_EQ(guest::load<u32>(guest::host(0x80206004)), 0x81000000u);
            EXPECT_EQ(guest::load<u32>(guest::host(0x80206000)), 0u) << "the thread has ended while it waited";
            quit();
        }
    };
    game::ends_waiting_thread = true;
    start(configuration);
    EXPECT_EQ(game::playing, game::greeting_value);
    EXPECT_EQ(messages, 2);
    EXPECT_TRUE(is_mod_enabled("good"));
    for (const char* id : {"lost", "bad", "also"}) EXPECT_FALSE(is_mod_enabled(id)) << id; // "also" needs "bad"
}

TEST_F(Runtime, EndsWithoutAGame) {
    configuration.gfx.update_gfx = [](u64) { quit(); };
    start(configuration);
    EXPECT_THROW(get_current_game_id(), std::bad_optional_access);
}

TEST_F(Runtime, EndsWhileItReportsABadCartridge) {
    static std::filesystem::path copy;
    copy = stored;
    // quit() is called from within the report of the failure, while the start of the game is still
    // under way, and start() has to return all the same.
    configuration.message_box = [](const char*) { quit(); };
    configuration.gfx.update_gfx = [](u64) {
        if (is_game_started()) return;
        platform::write_file(copy, Bytes{1, 2, 3});
        start_game("test.game", "");
    };
    start(configuration);
    EXPECT_EQ(game::thread_count, 0u);
}

TEST_F(Runtime, EndsAtAnyMoment) {
    // The number of updates that pass before the one that quits. It runs on below zero, so quit()
    // is called once.
    static int updates;
    configuration.gfx.update_gfx = [](u64) {
        if (!is_game_started()) start_game("test.game", "");
        if (updates-- == 0) quit();
    };
    // With 0 the program quits in the update that starts the game, with 14 in the fifteenth. Each
    // moment gets its own process, as a run leaves the game's variables changed.
    for (int moment = 0; moment < 16; moment += 2)
        in_fresh_process([&] {
            updates = moment;
            start(configuration);
            EXPECT_EQ(guest::memory, nullptr);
        });
}

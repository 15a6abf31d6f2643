#include "libtrelix/runtime.hpp"

#include "guest/function_table.hpp"
#include "libtrelix/cartridge.hpp"
#include "libtrelix/disk.hpp"
#include "libtrelix/game_options.hpp"
#include "libtrelix/games.hpp"
#include "libtrelix/guest_heap.hpp"
#include "libtrelix/mods.hpp"
#include "libtrelix/mods/exports.hpp"
#include "libtrelix/saves.hpp"
#include "platform/files.hpp"
#include "platform/memory.hpp"
#include "platform/thread.hpp"
#include "vesperin/events.hpp"
#include "vesperin/messages.hpp"
#include "vesperin/runtime.hpp"
#include "vesperin/threads.hpp"
#include "vesperin/video.hpp"

#include <blockingconcurrentqueue.h> // its semaphore's own header doesn't stand alone
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <mutex>
#include <optional>
#include <thread>

namespace trelix {

namespace {

// What the console's boot code leaves in memory for the game.
constexpr guest::Global<0x80000308, u32> cartridge_base;
constexpr guest::Global<0x8000030C, u32> reset_type;
constexpr guest::Global<0x80000318, u32> memory_size;

constexpr u32 cold_reset = 0;
constexpr u32 patch_start = 0x80801000;
constexpr u32 boot_stack = patch_start - 16; // the boot code's first; what is below it was never the game's
constexpr u32 mods_start = 0x81000000;

constexpr u64 address_space = u64(1) << 32; // whatever a guest address is, it stays in here
constexpr u64 margin = 0x10000;             // on either side, for the offsets that mods' code adds to addresses

enum GameStatus : u32 { no_game, game_started, quit_before_game };
std::atomic<u32> game_status = no_game;
std::atomic<bool> quit_flag = false;
moodycamel::LightweightSemaphore renderer_may_shut_down(0, 10000);

struct {
    std::mutex mutex;
    std::optional<std::string> game_id;
} current;

const GameEntry* running_game = nullptr; // set before there are guest threads

Version project_version;
std::filesystem::path app_folder;

void run_thread_function(u32 entry, u32 stack, u32 argument) {
    trelix_context context;
    guest::reset_context(context, stack, argument);
    if (running_game->thread_callback) running_game->thread_callback(guest::memory, &context);
    get_function(entry)(guest::memory, &context);
}

void init_game(trelix_context& context, u32 boot_address) {
    constexpr CartridgeOffset code_start{0x1000};
    constexpr u32 code_size = 0x100000; // what the console loads before it starts a game
    init_overlays();
    load_overlays(code_start.value, boot_address, code_size);
    read_rom_to_rdram(boot_address, code_start, code_size);
    write_patch_data(guest::memory, patch_start);

    guest::reset_context(context, boot_stack);
    vesperin::television_type = vesperin::ntsc;
    cartridge_base = 0xB0000000;
    reset_type = cold_reset;
    memory_size = guest::console_memory_size;
}

// Waits for a game and boots it. False when it couldn't be booted, and another start may be waited for.
bool run_game(trelix_context& context) {
    game_status.wait(no_game);
    if (quit_flag) return true;

    const std::string game_id = get_current_game_id();
    if (!load_stored_rom(game_id)) {
        game_status = no_game; // first, so that a start isn't lost that comes while the message is shown
        vesperin::show_error_message("Error opening stored ROM! Please restart this program.");
        return quit_flag;
    }
    const GameEntry& game = *find_game(game_id);
    running_game = &game;
    init_game(context, game.boot_address);
    if (game.initialisation_callback) game.initialisation_callback(guest::memory, &context);

    std::optional<u32> mods_size = 0;
    if (!game.mod_game_id.empty()) mods_size = load_mods(game.mod_game_id, get_latest_game_mode(), mods_start);
    if (!mods_size) {
        game_status = no_game;
        vesperin::show_error_message(get_mod_load_report());
        return quit_flag;
    }
    init_guest_heap(mods_start + *mods_size);

    set_save_type(game.save_type);
    init_saving();
    try {
        game.boot_function(guest::memory, &context);
    } catch (const vesperin::thread_terminated&) {
    }
    return true;
}

void run_game_start_thread(vesperin::renderer::WindowHandle window) {
    platform::set_thread_name("Game Start Thread");
    vesperin::preinit(window);
    trelix_context context{};
    try {
        while (!run_game(context)) {
        }
    } catch (const std::bad_optional_access&) {
        if (!quit_flag) throw; // else quit() took the game away while it was starting
    }
}

void hand_in(const Configuration& configuration) {
    vesperin::set_runtime({run_thread_function, &quit_flag, is_game_started, &renderer_may_shut_down});
    vesperin::set_rsp_microcode_chooser(configuration.get_rsp_microcode);
    vesperin::set_callbacks({.rsp = {vesperin::init_rsp_constants, vesperin::run_rsp_microcode},
                             .renderer = configuration.renderer,
                             .audio = configuration.audio,
                             .input = configuration.input,
                             .events = configuration.events,
                             .message_box = configuration.message_box,
                             .threads = configuration.threads});
}

bool release_guest_memory() {
    return platform::release(std::exchange(guest::memory, nullptr) - margin, address_space + 2 * margin);
}

bool make_guest_memory() {
    u8* start = platform::reserve(address_space + 2 * margin);
    if (!start) return false;
    guest::memory = start + margin;
    if (platform::make_accessible(guest::memory, guest::usable_memory_size)) return true;
    release_guest_memory();
    return false;
}

} // namespace

bool start(const Configuration& configuration) {
    project_version = configuration.project_version;
    check_stored_roms();
    hand_in(configuration);

    const GfxCallbacks& gfx = configuration.gfx;
    const u64 gfx_data = gfx.create_gfx ? gfx.create_gfx() : 0;
    vesperin::renderer::WindowHandle window = configuration.window;
    if (!window.window && window.thread_id == vesperin::renderer::WindowHandle{}.thread_id && gfx.create_window)
        window = gfx.create_window(gfx_data);
    vesperin::set_message_queue_control(configuration.requeue_messages);

    create_mod_folders();
    open_mods();
    if (!make_guest_memory()) {
        vesperin::show_error_message("Failed to allocate memory!");
        return false;
    }
    register_heap_exports();
    mods::register_config_exports();
    mods::register_hook_exports();

    std::thread game_start_thread(run_game_start_thread, window);
    if (configuration.argc > 1) {
        const std::span arguments(configuration.argv + 1, size_t(configuration.argc) - 1);
        if (const auto choice = parse_game_args(arguments, get_mod_details("")))
            start_game(choice->game_id, choice->game_mode);
    }
    vesperin::set_native_thread_priority(2); // game threads wait for this one when both look at the controllers
    while (!quit_flag) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        if (gfx.update_gfx) gfx.update_gfx(gfx_data);
    }

    renderer_may_shut_down.signal();
    game_start_thread.join();
    vesperin::join_event_threads();
    vesperin::join_thread_cleaner();
    join_saving_thread();
    flush_pending();
    if (!release_guest_memory()) std::printf("Failed to free rdram\n");
    return true;
}

void start_game(const std::string& game_id, const std::string& game_mode) {
    set_game_mode(game_mode); // first, since the game's thread reads it
    const std::lock_guard lock(current.mutex);
    current.game_id = game_id;
    game_status = game_started;
    game_status.notify_all();
}

void quit() {
    quit_flag = true;
    u32 expected = no_game;
    game_status.compare_exchange_strong(expected, quit_before_game);
    game_status.notify_all();
    const std::lock_guard lock(current.mutex);
    current.game_id.reset();
}

bool is_game_started() { return game_status != no_game; }

std::string get_current_game_id() {
    const std::lock_guard lock(current.mutex);
    return current.game_id.value();
}

std::string get_current_game_mod_game_id() { return find_game(get_current_game_id())->mod_game_id; }

Version get_project_version() { return project_version; }

void set_app_folder(const std::filesystem::path& folder) { app_folder = folder; }
std::filesystem::path get_app_folder() { return app_folder; }

FolderClaim claim_app_folder() {
    using namespace std::chrono_literals;
    const std::filesystem::path lock = app_folder / ".lock";
    const auto deadline = std::chrono::steady_clock::now() + 1s; // one that is just ending
    bool is_locked; // some network folders have no locks, and can be written all the same
    while (!(is_locked = platform::lock_file(lock)) && errno == EAGAIN) {
        if (std::chrono::steady_clock::now() > deadline) return FolderClaim::in_use;
        std::this_thread::sleep_for(10ms);
    }
    if (is_locked)
        for (const char* folder : {"", "saves", "saves/checkpoints"}) platform::remove_leftovers(app_folder / folder);
    constexpr size_t room_to_save = 0x10000; // of a full pak's file twice, as a new one lies beside the old
    return platform::has_room(app_folder, room_to_save) ? FolderClaim::ours : FolderClaim::read_only;
}

void flush_pending() {
    flush_saves();
    finish_writing();
    mods_have_started(); // or at least they didn't end the program
}

} // namespace trelix

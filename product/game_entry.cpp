/*
 * Registers the game with the runtime and gives out the native code for its RSP tasks.
 * register_game_entry first hands over the section tables, then fills one entry with the game's
 * names, ids, boot address and thread callback, and returns what the registration says. The
 * callback and get_rsp_microcode both count what passes through them in the shared counters.
 */
#include "product/game_entry.hpp"

#include "cartridge_digest.hpp"
#include "game/boot/boot.hpp"
#include "game/function_table.hpp"
#include "libtrelix/games.hpp"
#include "product/debug.hpp"
#include "rsp/audio.hpp"

#include <atomic>
#include <cstdio>

namespace kestrun {

static void game_thread_hook(u8*, trelix_context*) {
    ++counters.threads;
    debug_note_game_thread(vesperin::get_current_guest_thread());
}

bool register_game_entry() {
    trelix::set_section_tables(game::sections(), 1, game::overlays());

    trelix::GameEntry entry;
    entry.rom_hash = cartridge_digest;
    entry.internal_name = game::internal_name;
    entry.display_name = "Kestrun: Grelmark";
    entry.game_id = game_id;
    entry.mod_game_id = mod_game_id;
    entry.boot_address = game::address_of<game::game_boot_entry>;
    entry.boot_function = guest::Routine<game::game_boot_entry>::function;
    entry.thread_callback = game_thread_hook;

    install_debug_handlers();
    return trelix::register_game(entry);
}

vesperin::RspMicrocode* get_rsp_microcode(const vesperin::OSTask& task) {
    if (task.type != vesperin::OSTask::audio) {
        std::fprintf(stderr, "[kestrun] unknown RSP task type %u\n", u32(task.type));
        return nullptr;
    }
    ++counters.audio_tasks;
    static std::atomic<bool> is_first = true;
    // The exchange lets exactly one call see true, so this is printed once even if tasks arrive on
    // several threads.
    if (is_first.exchange(false))
        std::printf("[kestrun] first audio task: ucode %08X size %X, data %08X size %X, data_ptr %08X size %X\n",
                    u32(task.microcode), u32(task.microcode_size), u32(task.microcode_data),
                    u32(task.microcode_data_size), u32(task.data), u32(task.data_size));
    return rsp::aspMain;
}

} // namespace kestrun

#include "product/debug.hpp"

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <mutex>
#include <string_view>
#include <thread>
#include <vector>

#include <execinfo.h>
#include <ucontext.h>
#include <unistd.h>

namespace kestrun {

using guest::Ptr;
using vesperin::OSThread;

// --- crashes ---------------------------------------------------------------------------------------------------------

/// Puts a line together and writes it, all by means that a signal handler may use.
class SignalLine {
public:
    ~SignalLine() {
        add("\n");
        [[maybe_unused]] const ssize_t written = write(STDOUT_FILENO, text, size);
    }
    void add(std::string_view part) { size += part.copy(text + size, sizeof text - size); }
    void add_hex(u64 number, int digits) {
        while (digits < 16 && number >> 4 * digits) ++digits;
        while (digits-- > 0) add(std::string_view("0123456789ABCDEF").substr(number >> 4 * digits & 0xF, 1));
    }

private:
    char text[160];
    size_t size = 0;
};

static void print_back_trace() {
    void* frames[64];
    backtrace_symbols_fd(frames, backtrace(frames, std::size(frames)), STDOUT_FILENO);
}

static void crash_filter(int signal, siginfo_t* info, void* context) {
    const greg_t* registers = static_cast<ucontext_t*>(context)->uc_mcontext.gregs;
    {
        SignalLine line;
        line.add("[crash] exception ");
        line.add_hex(u64(signal), 8);
        line.add(" at ");
        line.add_hex(u64(registers[REG_RIP]), 16);
        const bool sent_by_a_process = info->si_code <= 0;
        if (!sent_by_a_process && (signal == SIGSEGV || signal == SIGBUS)) {
            constexpr greg_t write_access = 2;
            line.add(registers[REG_ERR] & write_access ? " (write " : " (read ");
            line.add_hex(reinterpret_cast<u64>(info->si_addr), 16);
            line.add(")");
        }
    }
    print_back_trace();
    raise(signal); // the handler was there for this one signal: now it ends the process as if there had been none
}

/// Room for the report of a thread whose own stack is full, as that of a mod's function that calls itself for ever.
class ReportStack {
public:
    ReportStack() { use(0); }
    ~ReportStack() { use(SS_DISABLE); }

private:
    void use(int flags) {
        const stack_t stack{room.data(), flags, room.size()};
        sigaltstack(&stack, nullptr);
    }
    std::vector<u8> room = std::vector<u8>(64 * 1024);
};
static bool reports_crashes = false; // set before there are guest threads

static void on_abort(int) {
    SignalLine().add("[crash] abort");
    print_back_trace();
    _exit(3);
}

static void on_terminate() {
    SignalLine().add("[crash] std::terminate");
    on_abort(SIGABRT);
}

// --- statistics ------------------------------------------------------------------------------------------------------

static std::mutex debug_mutex;
// Never destroyed, as the statistics thread outlives main. Guest memory is there once a thread is.
static auto& game_threads = *new std::vector<Ptr<OSThread>>;

void debug_note_game_thread(Ptr<OSThread> thread) {
    if (reports_crashes) thread_local ReportStack stack; // until the thread ends
    const std::lock_guard lock(debug_mutex);
    game_threads.push_back(thread);
}

/// Copies words that the game may be writing at this moment.
template <class T> [[gnu::no_sanitize_thread]] static void peek(T& copy, u32 address) {
    const auto* const words = reinterpret_cast<const volatile u32*>(guest::host(address));
    for (size_t i = 0; i < sizeof copy / sizeof(u32); ++i) reinterpret_cast<u32*>(&copy)[i] = words[i];
}

/// Four bytes in the console's order; many of the game's variables lie between words.
static u32 peek_word(u32 address) {
    u32 first, last; // the words that hold them, or twice the same one
    peek(first, address & ~3u);
    peek(last, (address + 3) & ~3u);
    return u32((u64(first) << 32 | last) >> (32 - address % 4 * 8));
}

static void print_game_threads() {
    static constexpr const char* states[]{"stopped", "queued", "running", "blocked"};
    for (const Ptr<OSThread> place : game_threads) {
        alignas(u32) OSThread thread;
        peek(thread, place.address);
        std::printf("  OSThread %08X id %u pri %d %s queue %08X\n", place.address, u32(thread.id), s32(thread.priority),
                    thread.state < std::size(states) ? states[thread.state] : "?", thread.list.value().address);
    }
}

static void print_watched_words(const char* addresses) {
    std::printf("  watch:");
    for (;;) {
        char* end;
        const u32 address = u32(std::strtoul(addresses, &end, 16));
        if (end == addresses) break;
        if (address - guest::memory_start <= guest::usable_memory_size - sizeof(u32))
            std::printf(" %08X=%08X", address, peek_word(address));
        else std::printf(" %08X=unreadable", address);
        addresses = end + (*end == ',');
    }
    std::printf("\n");
}

[[noreturn]] static void print_statistics() {
    const char* watched = std::getenv("KESTRUN_WATCH");
    for (u32 second = 1;; ++second) {
        std::this_thread::sleep_for(std::chrono::seconds(1));
        std::printf("[stats %3us] gfx %u  audio %u  vi %u  threads %u\n", second, counters.display_lists.exchange(0),
                    counters.audio_tasks.exchange(0), counters.screen_updates.exchange(0), counters.threads.load());
        if (second % 5 == 0) {
            const std::lock_guard lock(debug_mutex);
            print_game_threads();
            if (watched && !game_threads.empty()) print_watched_words(watched);
        }
        std::fflush(stdout);
    }
}

void install_debug_handlers() {
    if (!std::getenv("KESTRUN_DEBUG")) return;

    void* frame;
    backtrace(&frame, 1); // loads what it needs, which a signal handler couldn't

    struct sigaction crash {};
    crash.sa_sigaction = crash_filter;
    crash.sa_flags = SA_SIGINFO | SA_ONSTACK | int(SA_RESETHAND);
    for (const int signal : {SIGSEGV, SIGBUS, SIGILL, SIGFPE}) sigaction(signal, &crash, nullptr);
    std::signal(SIGABRT, on_abort);
    std::set_terminate(on_terminate);
    reports_crashes = true;

    std::thread(print_statistics).detach();
}

} // namespace kestrun

/*
 * Tells which routines of the game wrote a command of the frame's display lists. While the game
 * appends commands, note_commands stores the call stack's number beside each of them, and the same
 * stack keeps its number. Turning return addresses into names is slow and waits until
 * writing_routines asks, when find_routines runs addr2line and keeps the answers. The tables are
 * shared by the game's thread and the renderer's and belong to writers_mutex.
 */
#include "product/command_writers.hpp"

#include "game/graphics/display_list.hpp"
#include "game/hooks.hpp"
#include "platform/process.hpp"

#include <algorithm>
#include <array>
#include <map>
#include <mutex>
#include <sstream>
#include <unordered_map>

#include <dlfcn.h>
#include <execinfo.h>

namespace kestrun {

namespace {

using guest::Ptr;
using Callers = std::array<void*, 20>; // return addresses, from the inside out

// As a physical address, which is what writer_of is given.
constexpr u32 lists_start = game::frame_lists.address - guest::memory_start;

std::mutex writers_mutex; // the game's thread adds to them, the renderer's asks
// One number for each command slot, 0 until something is written there. A slot that is used again
// takes the number of its latest writer.
std::array<u32, game::frame_lists.count * sizeof(game::FrameLists) / sizeof(game::DisplayCommand)> command_writers;
std::vector<Callers> writers(1); // by their numbers; nobody has 0
std::map<Callers, u32> writer_numbers;
// The entry for null has no routines, so the unused end of a short stack counts as known and adds
// nothing.
std::unordered_map<void*, std::vector<Ulvo::WritingRoutine>> routines{{nullptr, {}}}; // that call from there

void note_commands(Ptr<game::DisplayCommand> place, u32 count) {
    // A place below the lists wraps round to a huge index, so the one comparison below turns away
    // both sides.
    const u32 first = (place.address - guest::memory_start - lists_start) / sizeof(game::DisplayCommand);
    if (first >= command_writers.size()) return; // another list
    Callers callers{};
    backtrace(callers.data(), int(callers.size()));
    const std::lock_guard lock(writers_mutex);
    // A new stack gets the index that push_back is about to fill, so both steps must stay under
    // the same lock.
    const auto [known, is_new] = writer_numbers.try_emplace(callers, u32(writers.size()));
    if (is_new) writers.push_back(callers);
    std::fill_n(&command_writers[first], std::min<size_t>(count, command_writers.size() - first), known->second);
}

/// "game::sway(game::Rope const&)::{lambda()#1}::operator()() const" is a part of sway.
std::string short_name(std::string name) {
    // Must go first, or the cut at the first parenthesis would leave nothing of such a name.
    constexpr std::string_view unnamed = "(anonymous namespace)::";
    for (size_t at; (at = name.find(unnamed)) != std::string::npos;) name.erase(at, unnamed.size());
    name.resize(std::min(name.find_first_of("<("), name.size()));
    return name.substr(name.find_last_of(": ") + 1);
}

/// Asks the program's debug information for all addresses that are new.
void find_routines() {
    // The caller holds writers_mutex. The new addresses of all stacks go into a single run of the
    // tool, and since they are entered in routines before it starts, a failed run isn't repeated
    // for them.
    Dl_info program;
    if (!dladdr(reinterpret_cast<void*>(find_routines), &program)) return;
    const std::string file = std::filesystem::read_symlink("/proc/self/exe");
    std::vector<std::string> arguments{"-afiCe", file};
    std::vector<void*> asked;
    for (const Callers& callers : writers)
        for (void* const caller : callers)
            if (routines.try_emplace(caller).second) {
                // A return address lies behind its call and may already belong to the next line or
                // routine; one byte less is inside the call. The tool wants it relative to where
                // the program was loaded.
                const auto call = static_cast<char*>(caller) - 1 - static_cast<char*>(program.dli_fbase);
                std::ostringstream text;
                text << std::hex << call;
                arguments.push_back(text.str());
                asked.push_back(caller);
            }
    const auto tool = platform::find_program("addr2line");
    if (asked.empty() || !tool) return;
    const auto answer = platform::run(*tool, arguments);
    if (!answer) return;
    std::istringstream lines(answer->output);
    size_t count = 0;
    for (std::string line, place; std::getline(lines, line);) {
        // The tool repeats each address ahead of its answer, so the count leads back to the entry
        // in asked. Pairs of lines follow, a name and a place, several where routines were
        // inlined.
        if (line.starts_with("0x")) {
            ++count;
            continue;
        }
        std::getline(lines, place);
        const size_t start = place.rfind("/game/"); // behind a path that depends on the build's folder
        if (start == std::string::npos) continue;
        // "/build/game/rope.cpp:12 (discriminator 3)" becomes "game/rope.cpp:12"; without a space
        // the rest is taken whole.
        place = place.substr(start + 1, place.find(' ') - start - 1);
        const std::string name = short_name(line);
        const bool is_append = place.starts_with("game/graphics/display_list."), is_lambda = name == "operator";
        if (!is_append && !is_lambda) routines[asked[count - 1]].push_back({name, place});
    }
}

} // namespace

void remember_command_writers() { game::hooks.commands_appended = note_commands; }

u32 writer_of(u32 address) {
    const u32 command = (address - lists_start) / sizeof(game::DisplayCommand);
    const std::lock_guard lock(writers_mutex);
    return command < command_writers.size() ? command_writers[command] : 0;
}

std::vector<Ulvo::WritingRoutine> writing_routines(u32 writer) {
    // Held while addr2line runs, so a thread that appends commands waits that long.
    const std::lock_guard lock(writers_mutex);
    // Throws for a number that was never given out; 0 is valid and yields an empty result.
    const Callers& callers = writers.at(writer);
    if (!std::ranges::all_of(callers, [](void* caller) { return routines.contains(caller); })) find_routines();
    std::vector<Ulvo::WritingRoutine> result;
    for (void* const caller : callers)
        for (const Ulvo::WritingRoutine& routine : routines[caller])
            if (result.empty() || result.back().name != routine.name) result.push_back(routine);
    // Neighbours of the same name have become one, with the innermost place: a lambda in sway and
    // sway itself are listed once.
    return result;
}

} // namespace kestrun

/// Other programs, and this one as the host sees it.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

/// Looks a program up in the folders of PATH.
std::optional<std::filesystem::path> find_program(std::string_view name);

struct Finished {
    int exit_code; // 128 + signal for a program that was killed, as shells count
    std::string output;
};

/// Runs a program to its end, without a shell and with nothing to read, and collects what it prints.
/// `arguments` are those after the program's name. No result when it could not be started.
std::optional<Finished> run(const std::filesystem::path& program, const std::vector<std::string>& arguments);

/// Lets the processes that libraries fork off from now on end with this one, however it ends.
void take_forks_along();

/// Ends the programs that a thread of this process has started, however it did. Signal handlers may call it.
void end_children(int thread);

/// What this process was started with, the program's name first.
std::vector<std::string> command_line();

/// Starts this program afresh in place of the running one; only the standard streams stay open. Returns, with false,
/// only when that fails. `arguments` begin with the program's name: replace_process(command_line()) is a plain restart.
bool replace_process(const std::vector<std::string>& arguments);

} // namespace platform

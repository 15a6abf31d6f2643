#include "platform/process.hpp"

#include "platform/descriptor.hpp"
#include "platform/files.hpp"
#include "platform/folders.hpp"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <linux/close_range.h>
#include <pthread.h>
#include <spawn.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace platform {

constexpr int first_own_descriptor = STDERR_FILENO + 1;

// The form in which programs are handed their arguments; points into the strings.
static std::vector<char*> argument_pointers(const std::vector<std::string>& arguments) {
    std::vector<char*> pointers;
    for (const std::string& argument : arguments) pointers.push_back(const_cast<char*>(argument.c_str()));
    pointers.push_back(nullptr);
    return pointers;
}

std::optional<std::filesystem::path> find_program(std::string_view name) {
    const char* set = std::getenv("PATH");
    std::string_view folders = set ? set : "/usr/local/bin:/usr/bin:/bin";
    while (!folders.empty()) {
        const std::string_view folder = folders.substr(0, folders.find(':'));
        folders.remove_prefix(std::min(folder.size() + 1, folders.size()));
        const auto program = std::filesystem::path(folder) / name;
        std::error_code missing;
        if (std::filesystem::is_regular_file(program, missing) && access(program.c_str(), X_OK) == 0) return program;
    }
    return std::nullopt;
}

std::optional<Finished> run(const std::filesystem::path& program, const std::vector<std::string>& arguments) {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return std::nullopt;
    const Descriptor output(ends[0]);
    Descriptor input(ends[1]);

    std::vector<std::string> all{program.string()};
    all.insert(all.end(), arguments.begin(), arguments.end());

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, input.get(), STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addclosefrom_np(&actions, first_own_descriptor);
    pid_t child;
    const int failure = posix_spawn(&child, program.c_str(), &actions, nullptr, argument_pointers(all).data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    if (failure != 0) {
        errno = failure;
        return std::nullopt;
    }

    input.close(); // the child's copy is then the last, and its end the end of the output
    const auto printed = read_to_end(output, 0);
    int status;
    while (waitpid(child, &status, 0) < 0) {
        if (errno != EINTR) return std::nullopt;
    }
    if (!printed) return std::nullopt;
    return Finished{WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status),
                    std::string(printed->begin(), printed->end())};
}

void take_forks_along() {
    static const int asked = pthread_atfork(nullptr, nullptr, [] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    static_cast<void>(asked);
}

void end_children(int thread) {
    char text[1024]; // a path, then the children's numbers
    std::snprintf(text, sizeof text, "/proc/self/task/%d/children", thread);
    const int file = open(text, O_RDONLY | O_CLOEXEC);
    if (file < 0) return;
    const ssize_t length = read(file, text, sizeof text - 1);
    close(file);
    text[std::max<ssize_t>(length, 0)] = '\0';
    char* end;
    for (const char* next = text; const long child = std::strtol(next, &end, 10); next = end)
        kill(pid_t(child), SIGKILL);
}

std::vector<std::string> command_line() {
    std::vector<std::string> arguments;
    const auto bytes = read_file("/proc/self/cmdline").value_or(std::vector<std::uint8_t>());
    for (auto start = bytes.begin(); start != bytes.end();) {
        const auto end = std::find(start, bytes.end(), '\0');
        arguments.emplace_back(start, end);
        start = end == bytes.end() ? end : end + 1;
    }
    return arguments;
}

bool replace_process(const std::vector<std::string>& arguments) {
    // Closed by the start of the new program, so that nothing is lost when it fails.
    if (close_range(first_own_descriptor, ~0U, CLOSE_RANGE_CLOEXEC) != 0) return false;
    const auto pointers = argument_pointers(arguments);
    execv(program_path().c_str(), pointers.data());
    execv("/proc/self/exe", pointers.data()); // still there when the file was deleted or replaced meanwhile
    return false;
}

} // namespace platform

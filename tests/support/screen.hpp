/// A screen of the test's own, and commands that use it as a player would.
#pragma once

#include "platform/process.hpp"
#include "tests/support/sanitizers.hpp"

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <functional>
#include <sstream>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

inline pid_t start(const std::string& command) {
    const pid_t process = fork();
    if (process != 0) return process;
    execl("/bin/sh", "sh", "-c", command.c_str(), nullptr);
    _exit(127);
}

/// The first line that a command prints.
inline std::string ask(const char* command) {
    std::string quietly = "exec 2>/dev/null; ";
    std::istringstream output(platform::run("/bin/sh", {"-c", quietly += command}).value().output);
    std::string line;
    std::getline(output, line);
    return line;
}

/// What a program is to show is waited for in tenths of a second.
inline constexpr int most_tries = has_sanitizer ? 1000 : 100;

/// Asks until the answer is good, or has had the time to become it.
inline std::string ask_until(const std::function<bool(const std::string& answer)>& good, const char* command) {
    std::string answer;
    for (int tries = 0; tries < most_tries && !good(answer = ask(command)); ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    return answer;
}

inline bool something(const std::string& answer) { return !answer.empty(); }

/// An X server with a window manager. The process and those that it starts use it from then on.
class Screen {
public:
    explicit Screen(const std::string& size = "1600x1200") {
        std::filesystem::remove("screen"); // an earlier one's number
        // Without a fresh start when the last program leaves: it would fail whatever is just coming.
        server = start("exec setpriv --pdeathsig TERM Xvfb -displayfd 3 -noreset -screen 0 " + size +
                       "x24 -nolisten tcp 3>screen 2>/dev/null");
        setenv("DISPLAY", ask_until(something, "sed s/^/:/ screen").c_str(), 1);
        setenv("SDL_VIDEODRIVER", "x11", 1);
        // Where F1 with Ctrl and Alt is another key, xdotool may hold Alt for F1 alone.
        ask("setxkbmap -option srvrkeys:none");
        manager = start("exec openbox --config-file /etc/xdg/openbox/rc.xml >/dev/null 2>&1");
        ask_until(something, "xprop -root _NET_CLIENT_LIST | grep '#'"); // it takes no window before
    }
    ~Screen() {
        for (const pid_t process : {manager, server}) {
            kill(process, SIGTERM);
            waitpid(process, nullptr, 0);
        }
    }
    Screen(const Screen&) = delete;

private:
    pid_t server, manager;
};

/*
 * Decides where standard output and error go by working on the descriptors themselves, so streams
 * already in use follow along.
 */
#include "product/output.hpp"

#include "platform/descriptor.hpp"
#include "product/program.hpp"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace kestrun {

namespace fs = std::filesystem;

static fs::path log_folder() { return get_base_path() / "logs"; }
static fs::path log_path() { return log_folder() / "kestrun.log"; }

void open_missing_streams() {
    int stream;
    // open gives the lowest free number. With 0 and 2 missing it returns 0, 2 and then 3, which
    // ends the loop and is closed.
    do stream = open("/dev/null", O_RDWR);
    while (stream >= 0 && stream <= STDERR_FILENO);
    close(stream);
}

bool has_console_output() {
    struct stat output, log;
    if (fstat(STDOUT_FILENO, &output) != 0) return false;
    if (!S_ISREG(output.st_mode)) return S_ISFIFO(output.st_mode) || isatty(STDOUT_FILENO);
    // A program that is started afresh still has its old log open.
    return stat(log_path().c_str(), &log) != 0 || output.st_dev != log.st_dev || output.st_ino != log.st_ino;
}

void redirect_output_to_log() {
    std::error_code ignored;
    fs::create_directories(log_folder(), ignored);
    fs::rename(log_path(), log_folder() / "kestrun.previous.log", ignored);

    const platform::Descriptor log(open(log_path().c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_APPEND | O_CLOEXEC, 0666));
    if (!log) return;
    // The copies don't inherit O_CLOEXEC, so both streams stay open when the program replaces
    // itself, while the first descriptor closes.
    dup2(log.get(), STDOUT_FILENO);
    dup2(log.get(), STDERR_FILENO);
}

} // namespace kestrun

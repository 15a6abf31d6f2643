#include "platform/memory.hpp"

#include <cerrno>
#include <mutex>
#include <sys/mman.h>
#include <system_error>
#include <unistd.h>

namespace platform {

std::uint8_t* reserve(std::size_t bytes) {
    void* start = mmap(nullptr, bytes, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    return start == MAP_FAILED ? nullptr : static_cast<std::uint8_t*>(start);
}

bool make_accessible(std::uint8_t* start, std::size_t bytes) {
    return mprotect(start, bytes, PROT_READ | PROT_WRITE) == 0;
}

bool release(std::uint8_t* start, std::size_t bytes) { return munmap(start, bytes) == 0; }

std::uint8_t* reserve_code(std::size_t bytes) {
    void* start = mmap(nullptr, bytes, PROT_READ | PROT_EXEC, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return start == MAP_FAILED ? nullptr : static_cast<std::uint8_t*>(start);
}

// The thread sanitizer keeps no shadow for code. Volatile, or the loop would become a call of its own memcpy.
[[gnu::noinline, gnu::no_sanitize_thread]] static void copy_code(volatile std::uint8_t* to, const std::uint8_t* from,
                                                                 std::size_t count) {
    for (std::size_t i = 0; i < count; ++i) to[i] = from[i];
}

void write_code(std::uint8_t* to, std::span<const std::uint8_t> code) {
    static std::mutex one_at_a_time; // or one writer would close the page that another still writes to
    const std::lock_guard lock(one_at_a_time);

    const auto page = static_cast<std::uintptr_t>(sysconf(_SC_PAGESIZE));
    const auto offset = reinterpret_cast<std::uintptr_t>(to) % page;
    const auto protect = [&](int access) {
        if (mprotect(to - offset, offset + code.size(), access) != 0)
            throw std::system_error(errno, std::generic_category(), "Can't change the protection of code");
    };
    // The page stays executable throughout: other threads, and this function itself, may run in it.
    protect(PROT_READ | PROT_WRITE | PROT_EXEC);
    copy_code(to, code.data(), code.size());
    protect(PROT_READ | PROT_EXEC);
}

} // namespace platform

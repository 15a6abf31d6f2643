/// How one thread hands numbered work to another.
#pragma once

#include <array>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <utility>

namespace Ulvo {

/// Four records that go round: one thread fills them in turn, another takes them.
template <class T> class RecordRing {
public:
    /// With `keepsLast` the record that was handled last stays as it is until the next one has been handled.
    explicit RecordRing(bool keepsLast) : released(keepsLast ? 3 : 0) {}

    // For the thread that fills them.

    T& current() { return records[written]; }
    T& previous() { return records[(written + 3) % 4]; }

    /// Hands the current record over, and waits until there is another one to fill.
    void advance() {
        {
            std::unique_lock lock(mutex);
            changed.wait(lock, [this] { return (written + 1) % 4 != released || stopped; });
            written = (written + 1) % 4;
        }
        changed.notify_all();
    }

    /// Hands the current record over without waiting: if there is no other one to fill, it takes the place of the one
    /// before, which nobody will see then. True in that case; the current record is the one given up.
    bool advanceOrReplace() {
        bool replaces;
        {
            const std::lock_guard lock(mutex);
            replaces = (written + 1) % 4 == released;
            if (replaces) std::swap(current(), previous());
            else written = (written + 1) % 4;
        }
        changed.notify_all();
        return replaces;
    }

    /// Has the previous record handled once more.
    void repeatPrevious() {
        {
            const std::lock_guard lock(mutex);
            taken = (written + 3) % 4;
        }
        changed.notify_all();
    }

    // For the thread that takes them.

    /// Waits for a record; null once the ring was stopped.
    T* take() {
        std::unique_lock lock(mutex);
        changed.wait(lock, [this] { return taken != written || stopped; });
        if (stopped) return nullptr;
        T* const record = &records[taken];
        taken = (taken + 1) % 4;
        return record;
    }
    bool hasMore() {
        const std::lock_guard lock(mutex);
        return taken != written;
    }
    /// To be called once for every record taken that isn't a repetition.
    void release() {
        {
            const std::lock_guard lock(mutex);
            released = (released + 1) % 4;
        }
        changed.notify_all();
    }

    /// Ends all waiting, for good.
    void stop() {
        {
            const std::lock_guard lock(mutex);
            stopped = true;
        }
        changed.notify_all();
    }

    std::array<T, 4> records;

private:
    std::mutex mutex;
    std::condition_variable changed;
    uint32_t written = 0, taken = 0, released;
    bool stopped = false;
};

/// The number of the last work done, for others to wait for.
class Progress {
public:
    void publish(uint64_t id) {
        {
            const std::lock_guard lock(mutex);
            if (id > reached) reached = id;
        }
        changed.notify_all();
    }
    bool hasReached(uint64_t id) {
        const std::lock_guard lock(mutex);
        return reached >= id;
    }
    void waitFor(uint64_t id) {
        waitFor(id, [] { return false; });
    }
    /// Also returns when there is a reason to go on without. Whoever changes that calls `wake`.
    template <class F> void waitFor(uint64_t id, F isPointless) {
        std::unique_lock lock(mutex);
        changed.wait(lock, [&] { return reached >= id || stopped || isPointless(); });
    }
    void wake() {
        { const std::lock_guard lock(mutex); }
        changed.notify_all();
    }
    void stop() {
        {
            const std::lock_guard lock(mutex);
            stopped = true;
        }
        changed.notify_all();
    }

private:
    std::mutex mutex;
    std::condition_variable changed;
    uint64_t reached = 0;
    bool stopped = false;
};

} // namespace Ulvo

/// Hands work from any thread to one that waits for it, strictly in the order in which it was pushed.
#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>

namespace vesperin {

template <class T> class BlockingQueue {
public:
    void push(T item) {
        {
            const std::scoped_lock lock(mutex);
            items.push_back(std::move(item));
        }
        filled.notify_one();
    }

    T pop() {
        std::unique_lock lock(mutex);
        filled.wait(lock, [&] { return !items.empty(); });
        T item = std::move(items.front());
        items.pop_front();
        return item;
    }

    size_t size() const {
        const std::scoped_lock lock(mutex);
        return items.size();
    }

private:
    mutable std::mutex mutex;
    std::condition_variable filled;
    std::deque<T> items;
};

} // namespace vesperin

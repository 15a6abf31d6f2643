/// What every thread of the renderer says about itself when it starts.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <string_view>
#include <thread>

namespace Ulvo {

/// Names the calling thread for debuggers and process lists.
void setCurrentThreadName(std::string_view name);

/// 0 idle, 1 lowest, 2 below normal, 3 normal, 4 above normal, 5 highest; anything else is normal. Above normal needs
/// rights that the host may not give.
void setCurrentThreadPriority(uint32_t level);

void sleepMilliseconds(uint32_t milliseconds);

/// Does long calculations for others when no other thread wants the processor. They wait for it with their own
/// priority: with a low one, they would hold up everybody who needs what they lock in between.
class PatientThread {
public:
    explicit PatientThread(std::string_view name);
    ~PatientThread();
    PatientThread(const PatientThread&) = delete;

    void run(const std::function<void()>& work); // and waits until it is done

private:
    void loop();

    std::mutex mutex;
    std::condition_variable workChanged;
    const std::function<void()>* work = nullptr;
    bool isRunning = true;
    std::thread thread;
};

} // namespace Ulvo

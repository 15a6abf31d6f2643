/*
 * Checks that a thread's name is cut to at most fifteen bytes without splitting a UTF-8 character,
 * and that naming one thread leaves the caller's name alone.
 */
#include "platform/thread.hpp"

#include <thread>

TEST(Thread, NamesAreCutBetweenCharacters) {
    // An é takes two bytes: after fourteen others it would reach sixteen, so it is dropped whole.
    const std::pair<const char*, const char*> cases[] = {
        {"Game", "Game"},
        {"exactly fifteen", "exactly fifteen"},
        {"one more than 15", "one more than 1"},
        {"fourteen bytesé", "fourteen bytes"},
        {"thirteen byté", "thirteen byté"},
        {"twelve bytes😀", "twelve bytes"},
        {"", ""},
    };
    const std::string own = platform::thread_name();
    std::thread([&] {
        for (const auto& [given, kept] : cases) {
            platform::set_thread_name(given);
            EXPECT_EQ(platform::thread_name(), kept);
        }
    }).join();
    EXPECT_EQ(platform::thread_name(), own);
}

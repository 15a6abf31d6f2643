/*
 * Checks the background writer: write_soon() queues a file's content with a callback, and
 * finish_writing() waits until the queue is done. A callback follows a successful write.
 */
#include "libtrelix/disk.hpp"

#include "tests/libtrelix/files.hpp"

#include <gtest/gtest.h>

#include <future>

TEST(Disk, WritesTheLastOfSeveralVersionsThatWait) {
    const auto folder = fresh_app_folder(), file = folder / "new" / "settings.json";
    std::promise<void> slow;
    // The callback holds up the writer until the promise is kept, so the later requests pile up
    // behind it. set_value() must come before finish_writing(), or both would wait forever.
    trelix::write_soon(folder / "slow", {1}, [&] { slow.get_future().wait(); });
    int written = 0;
    for (u8 version = 0; version < 10; ++version) trelix::write_soon(file, {version}, [&] { ++written; });
    trelix::write_soon(folder / "other", "text");
    EXPECT_FALSE(exists(file)) << "nobody has waited for the slow one";
    slow.set_value();
    trelix::finish_writing();
    EXPECT_EQ(content_of(file), Bytes{9});
    EXPECT_EQ(content_of(folder / "other"), (Bytes{'t', 'e', 'x', 't'}));
    // The ten versions became one write, so one callback ran. The plain int can be read here
    // because the writer has finished.
    EXPECT_EQ(written, 1);
}

TEST(Disk, NamesWhatItCouldNotWrite) {
    const auto folder = fresh_app_folder();
    create_directories(folder / "taken" / "by a folder");
    testing::internal::CaptureStderr();
    // A folder that isn't empty can't be replaced by a file, so the write fails and the callback
    // must not run.
    trelix::write_soon(folder / "taken", {1}, [] { ADD_FAILURE() << "it wasn't written"; });
    trelix::finish_writing();
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Couldn't write " + (folder / "taken").string() + ": Is a directory\n");
}

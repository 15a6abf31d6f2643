/*
 * Checks that files are written whole or not at all. write_file() is tried with odd names, links,
 * failures and rival threads, and names_in() then shows that it left no helper files in the
 * folder. The later tests take the single steps, such as write_and_flush(), copy_and_flush() and
 * replace_file(), and put them in the order that makes a backup. Failures are told by false or an
 * empty optional, with the reason in errno.
 */
#include "platform/files.hpp"

#include <cerrno>
#include <csignal>
#include <set>
#include <sys/resource.h>
#include <thread>

namespace fs = std::filesystem;
using Bytes = std::vector<std::uint8_t>;

static std::set<std::string> names_in(const fs::path& folder) {
    std::set<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder)) names.insert(entry.path().filename());
    return names;
}

TEST(Files, WritesAndReplacesUnderAnyName) {
    // 255 bytes is the most that common Linux file systems take for one name, so nothing can be
    // appended to it for a helper file.
    for (const std::string& name : {std::string("plain"), std::string("-odd \n\xFF'$HOME"), std::string(255, 'x')}) {
        fs::create_directory("folder");
        const fs::path file = fs::path("folder") / name;
        // Each content is shorter than the last, so a leftover tail would show; an empty file must
        // read as empty content, not as a failure.
        for (const Bytes& content : {Bytes(100'000, 7), Bytes{1, 0, 255}, Bytes{}}) {
            ASSERT_TRUE(platform::write_file(file, content)) << name;
            EXPECT_EQ(platform::read_file(file), content) << name;
        }
        EXPECT_EQ(names_in("folder"), std::set{name});
        fs::remove_all("folder");
    }
}

TEST(Files, ALinkStaysOne) {
    fs::create_directories("elsewhere/deeper");
    fs::create_directory_symlink("elsewhere/deeper", "folder");
    platform::write_file("elsewhere/old", Bytes{1});
    // A link's target counts from the folder the link really lies in: folder leads to
    // elsewhere/deeper, so ../old there is elsewhere/old, not an old beside folder.
    const struct {
        const char *link, *target, *file;
    } cases[]{
        {"to a file", "elsewhere/old", "elsewhere/old"},
        {"to a link", "to a file", "elsewhere/old"},
        {"to nothing yet", "elsewhere/new", "elsewhere/new"},
        {"folder/to one beside the folder", "../old", "elsewhere/old"},
    };
    std::uint8_t content = 2;
    for (const auto& [link, target, file] : cases) {
        SCOPED_TRACE(link);
        fs::create_symlink(target, link);
        const Bytes bytes{content++};
        ASSERT_TRUE(platform::write_file(link, bytes));
        EXPECT_TRUE(fs::is_symlink(link));
        EXPECT_EQ(platform::read_file(file), bytes);
    }
    EXPECT_EQ(names_in("elsewhere"), (std::set<std::string>{"deeper", "new", "old"}));

    // Nobody wants these replaced.
    fs::create_symlink("elsewhere", "to a folder");
    fs::create_symlink("to itself", "to itself");
    for (const char* link : {"to a folder", "to itself"}) {
        ASSERT_TRUE(platform::write_file(link, Bytes{1}));
        // These links lead to no file that could be written, so the link itself gives way;
        // symlink_status looks at the name without following it.
        EXPECT_TRUE(fs::is_regular_file(fs::symlink_status(link)));
    }
}

TEST(Files, AFailedWriteChangesNothing) {
    const Bytes old{1, 2, 3};
    fs::create_directories("saves/taken/by a folder");
    ASSERT_TRUE(platform::write_file("saves/old", old));

    EXPECT_FALSE(platform::write_file("saves/taken", old));
    EXPECT_EQ(errno, EISDIR);
    EXPECT_FALSE(platform::write_file("missing/file", old));
    EXPECT_EQ(errno, ENOENT);

    // As on a full disk: the first part can still be written.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // The first 1000 of 5000 bytes fit, then writing fails with EFBIG. SIGXFSZ has to be ignored
    // for that, as it would end the process.
    const rlimit small{1000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const bool written = platform::write_file("saves/old", Bytes(5000, 9));
    // Taken at once, since later calls may change errno; the limit goes back before anything else
    // is written.
    const int reason = errno;
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_FALSE(written);
    EXPECT_EQ(reason, EFBIG);

    EXPECT_EQ(platform::read_file("saves/old"), old);
    EXPECT_EQ(names_in("saves"), (std::set<std::string>{"old", "taken"}));
}

TEST(Files, WritersAndReadersOfOneFileSeeWholeVersions) {
    // The first byte gives away the whole content: 3 means 53,000 bytes of 3. A reader can thus
    // check whichever version it meets, which need not be its own.
    const auto version = [](int writer) { return Bytes(50'000 + 1000 * writer, static_cast<std::uint8_t>(writer)); };
    fs::create_directory("shared");
    ASSERT_TRUE(platform::write_file("shared/file", version(0)));
    std::vector<std::thread> writers;
    for (int writer = 0; writer < 4; ++writer) {
        writers.emplace_back([=] {
            for (int i = 0; i < 25; ++i) {
                EXPECT_TRUE(platform::write_file("shared/file", version(writer)));
                const auto content = platform::read_file("shared/file");
                ASSERT_TRUE(content && !content->empty());
                EXPECT_EQ(*content, version(content->front()));
            }
        });
    }
    for (std::thread& writer : writers) writer.join();
    EXPECT_EQ(names_in("shared"), std::set<std::string>{"file"});
}

TEST(Files, WhatAKillLeavesIsCleared) {
    fs::create_directories("left/.new-folder");
    // Just the plain files named .new-, number, dash, number go; a folder, a further ending or a
    // missing dot keeps the others.
    for (const char* name : {".new-17-0", ".new-4000-12", ".new-17-0.txt", "new-1-2", "save"})
        ASSERT_TRUE(platform::write_and_flush(fs::path("left") / name, Bytes{1}));
    platform::remove_leftovers("left");
    platform::remove_leftovers("missing");
    EXPECT_EQ(names_in("left"), (std::set<std::string>{".new-folder", ".new-17-0.txt", "new-1-2", "save"}));
}

TEST(Files, EachStepReportsItsFailure) {
    const Bytes content{1, 2, 3};
    ASSERT_TRUE(platform::write_and_flush("file", content));
    struct Case {
        const char* what;
        int reason;
        std::function<bool()> step;
    };
    const Case cases[] = {
        {"write to a full disk", ENOSPC, [&] { return platform::write_and_flush("/dev/full", content); }},
        {"write without a folder", ENOENT, [&] { return platform::write_and_flush("missing/file", content); }},
        {"copy nothing", ENOENT, [&] { return platform::copy_and_flush("missing", "copy"); }},
        {"copy to a full disk", ENOSPC, [&] { return platform::copy_and_flush("file", "/dev/full"); }},
        {"replace by nothing", ENOENT, [&] { return platform::replace_file("missing", "file"); }},
        {"flush no folder", ENOENT, [&] { return platform::flush_folder("missing"); }},
        {"flush a file as a folder", ENOTDIR, [&] { return platform::flush_folder("file"); }},
        {"flush no file", ENOENT, [&] { return platform::flush_file("missing"); }},
        {"read nothing", ENOENT, [&] { return platform::read_file("missing").has_value(); }},
        {"read a folder", EISDIR, [&] { return platform::read_file(".").has_value(); }},
    };
    for (const Case& row : cases) {
        // An old errno could otherwise pass for the reason of this step.
        errno = 0;
        EXPECT_FALSE(row.step()) << row.what;
        EXPECT_EQ(errno, row.reason) << row.what;
    }
    EXPECT_FALSE(fs::exists("copy"));
    EXPECT_EQ(platform::read_file("file"), content);
}

TEST(Files, ABackupIsMadeInSteps) {
    const Bytes old{1}, fresh{2, 2};
    ASSERT_TRUE(platform::write_and_flush("save", old));
    // Longer than the save, so the copy has to cut off the old rest.
    ASSERT_TRUE(platform::write_and_flush("backup", Bytes(10, 0)));
    ASSERT_TRUE(platform::copy_and_flush("save", "backup"));
    // The backup is complete before the new save is even written, and replace_file() then moves
    // that into place, so a whole save exists at each step.
    ASSERT_TRUE(platform::write_and_flush("fresh", fresh));
    ASSERT_TRUE(platform::replace_file("fresh", "save"));
    EXPECT_EQ(platform::read_file("save"), fresh);
    EXPECT_EQ(platform::read_file("backup"), old);
    EXPECT_FALSE(fs::exists("fresh"));
}

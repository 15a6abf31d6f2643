/*
 * Checks a folder opened as a file system, and a file mapped into memory, against real files
 * written into the working directory. The fixture lays out the same tree for each of its tests:
 * plain files, an empty folder, a link to a file outside and a link to itself. The mapping tests
 * write files of their own.
 */
#include "renderer/common/file_system.hpp"
#include "renderer/common/mapped_file.hpp"

#include <fstream>
#include <set>

using namespace Ulvo;
namespace fs = std::filesystem;

// The path needs a folder part, even if it is just "./": the parent of a bare name is the empty
// path, which create_directories can't make.
static void write(const fs::path& path, const std::string& text) {
    fs::create_directories(path.parent_path());
    std::ofstream(path) << text;
}

class PackFolder : public testing::Test {
protected:
    PackFolder() {
        write("./secret.txt", "secret");
        write("pack/a.txt", "four");
        write("pack/sub/deeper/b.txt", "seven..");
        fs::create_directories("pack/empty");
        // create_symlink throws if the name is taken, so each test must start in a directory
        // without these links.
        fs::create_symlink("../secret.txt", "pack/link.txt");
        fs::create_symlink("circle", "pack/circle");
    }

    // Initialised before the constructor's body runs, so the folder need not exist yet at this
    // point.
    const FileSystemDirectory folder{fs::absolute("pack")};
};

TEST_F(PackFolder, ListsEveryFile) {
    std::set<std::string> names;
    const FileSystem::Iterator it = folder.begin();
    for (; !it->equals(*folder.end()); it->increment()) names.insert(it->value());
    EXPECT_EQ(names, (std::set<std::string>{"a.txt", "link.txt", "sub/deeper/b.txt"}));
    EXPECT_EQ(folder.end(), folder.end());

    const FileSystemDirectory empty(fs::absolute("pack/empty"));
    EXPECT_TRUE(empty.begin()->equals(*empty.end()));
    EXPECT_THROW(FileSystemDirectory("nowhere").begin(), fs::filesystem_error);
}

TEST_F(PackFolder, ReadsFiles) {
    char text[16] = {};
    EXPECT_EQ(folder.getSize("sub/deeper/b.txt"), 7u);
    EXPECT_TRUE(folder.load("sub/deeper/b.txt", reinterpret_cast<uint8_t*>(text), sizeof text));
    EXPECT_STREQ(text, "seven..");
    EXPECT_EQ(folder.makeCanonical("./sub/../sub/deeper/b.txt"), "sub/deeper/b.txt");
    // The link leads out of the folder, yet its name stays as it is instead of becoming its
    // target.
    EXPECT_EQ(folder.makeCanonical("link.txt"), "link.txt");
    EXPECT_TRUE(folder.exists("sub"));
}

TEST_F(PackFolder, LetsNobodyOut) {
    uint8_t byte;
    // The first three name a file that does exist, so it is the way out of the folder that makes
    // them fail.
    for (const std::string& path : {std::string("../secret.txt"), std::string("sub/../../secret.txt"),
                                    fs::absolute("secret.txt").string(), std::string(), std::string("missing.txt")}) {
        EXPECT_FALSE(folder.exists(path)) << path;
        EXPECT_FALSE(folder.load(path, &byte, 1)) << path;
        EXPECT_EQ(folder.getSize(path), 0u) << path;
        EXPECT_EQ(folder.makeCanonical(path), "") << path;
    }
}

TEST(MappedFile, HoldsTheFile) {
    write("./file", "some bytes");
    MappedFile file;
    ASSERT_TRUE(file.open("file"));
    EXPECT_EQ(std::string(file.getBufferPointer(), file.getBufferPointer() + file.getBufferSize()), "some bytes");
}

TEST(MappedFile, TellsWhatFails) {
    write("./empty", "");
    // A missing file fails when it is opened, an empty one not until it is mapped, as a mapping
    // can't have zero length.
    const std::pair<const char*, const char*> cases[] = {
        {"missing", "CreateFileW for missing failed with error 2.\n"},
        {"empty", "CreateFileMappingW failed with error 22.\n"},
    };
    for (const auto& [name, message] : cases) {
        testing::internal::CaptureStderr();
        MappedFile file;
        EXPECT_FALSE(file.open(name));
        EXPECT_EQ(testing::internal::GetCapturedStderr(), message);
    }
}

/*
 * Builds archives in memory with ZipFile, writes them to a file in the working folder and reads
 * them back through ZipArchive. Damage to a single entry shows only when that entry is read, while
 * an archive that is cut short doesn't open at all. The cause is told by errno: ENOENT for a
 * missing name, EFBIG for a file above the limit, EBADMSG for damage.
 */
#include "platform/zip.hpp"

#include "tests/support/zip_file.hpp"

#include <cerrno>
#include <fstream>
#include <functional>
#include <random>

using namespace platform;
using Bytes = std::vector<u8>;

// The stream is a temporary, so it is flushed and closed before the archive is opened. Each call
// overwrites the same file, and the tests are done with one archive before they write the next.
static std::optional<ZipArchive> open(const Bytes& bytes) {
    std::ofstream("archive.zip", std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    return ZipArchive::open("archive.zip");
}

static std::string read(const ZipArchive& zip, const char* name, u64 limit = 1 << 20) {
    // Cleared first, so that a failure which sets no errno shows as "error 0" and not as an older
    // code.
    errno = 0;
    const auto bytes = zip.read(name, limit);
    return bytes ? std::string(bytes->begin(), bytes->end()) : "error " + std::to_string(errno);
}

TEST(Zip, ReadsStoredAndPackedFiles) {
    const std::string long_text(100'000, 'a');
    ZipFile file;
    file.add("a/one.txt", "one", ZipFile::Stored).add("two", long_text).add("empty", "").add("folder/", "");
    file.add("./odd", "1").add("b\\other.txt", long_text, ZipFile::Zstandard);
    for (const bool large : {false, true}) {
        // The comment holds the bytes that mark the end record, so a search from the back that
        // takes the first mark it meets would stop in the wrong place.
        Bytes bytes = file.bytes("a comment PK\5\6 with the mark of an end", large);
        const auto zip = open(bytes);
        ASSERT_TRUE(zip) << large;
        // Of six entries, "folder/" and "./odd" are left out, and the backslash in the fourth
        // file's name is read as a slash.
        EXPECT_EQ(zip->files().size(), 4u) << "no folders, and no names that could lead elsewhere";
        EXPECT_EQ(read(*zip, "b/other.txt"), long_text);
        EXPECT_EQ(read(*zip, "a/one.txt"), "one");
        EXPECT_EQ(read(*zip, "two"), long_text);
        EXPECT_EQ(read(*zip, "empty"), "");
        EXPECT_EQ(read(*zip, "three"), "error " + std::to_string(ENOENT));
        EXPECT_EQ(read(*zip, "two", 99'999), "error " + std::to_string(EFBIG));

        // Adds 100 zero bytes, so the end record no longer closes the file.
        bytes.resize(bytes.size() + 100);
        const auto padded = open(bytes);
        ASSERT_TRUE(padded) << large;
        EXPECT_EQ(read(*padded, "two"), long_text);
    }
}

TEST(Zip, RefusesWhatIsDamaged) {
    using Entry = ZipFile::Entry;
    const struct {
        const char* what;
        std::function<void(Entry&)> damage;
    } cases[]{
        {"another checksum", [](Entry& e) { ++e.checksum; }},
        {"unknown packing", [](Entry& e) { e.method = 12; }},
        {"encrypted", [](Entry& e) { e.flags = 1; }},
        {"larger than it is", [](Entry& e) { ++e.size; }},
        {"smaller than it is", [](Entry& e) { --e.size; }},
        {"larger than it can be", [](Entry& e) { e.size = 0xFFFFFFFF; }},
        {"cut off", [](Entry& e) { e.packed_size -= 3; }},
        {"past the end", [](Entry& e) { e.packed_size = 0xFFFFFFFF; }},
        {"somewhere else", [](Entry& e) { ++e.header; }},
        {"outside", [](Entry& e) { e.header = 0xFFFFFFFF; }},
    };
    for (const auto& c : cases)
        for (const auto packing : {ZipFile::Stored, ZipFile::Packed, ZipFile::Zstandard}) {
            // The damage goes into the entry before bytes() lays out the archive, so the rest of
            // the archive stays well formed and open() succeeds.
            ZipFile file;
            file.add("file", "some text, some text, some text", packing);
            c.damage(file.last());
            const auto zip = open(file.bytes());
            ASSERT_TRUE(zip) << c.what;
            // The highest possible limit keeps a huge declared size from being answered with
            // EFBIG, so that the damage itself has to be noticed.
            EXPECT_EQ(read(*zip, "file", u64(-1)), "error " + std::to_string(EBADMSG)) << c.what;
        }

    const Bytes whole = ZipFile().add("file", "text").bytes();
    // Tries every length from nothing to one byte short of the whole.
    for (size_t size = 0; size < whole.size(); ++size) {
        EXPECT_FALSE(open({whole.begin(), whole.begin() + ptrdiff_t(size)})) << size << " bytes";
        EXPECT_EQ(errno, EBADMSG);
    }
    EXPECT_FALSE(ZipArchive::open("missing.zip"));
    EXPECT_EQ(errno, ENOENT);
}

TEST(Zip, GivesWhatIsLeftOfAFileToThoseWhoTakeIt) {
    const std::string text = "some text, some text, some text";
    ZipFile file;
    file.add("file", text);
    // The entry now claims 33 bytes where the text has 31. unpack returns the 31 it got and leaves
    // the last two places as they were.
    file.last().size += 2, ++file.last().checksum;
    file.add("whole or not at all", text, ZipFile::Zstandard);
    file.last().size += 2;
    const auto zip = open(file.bytes());
    ASSERT_TRUE(zip);
    std::string room(text.size() + 2, '-');
    const std::span bytes(reinterpret_cast<u8*>(room.data()), room.size());
    EXPECT_EQ(zip->unpack(zip->files().at("file"), bytes), text.size());
    EXPECT_EQ(room, text + "--");
    // The room must fit the claimed 33 bytes, so 32 are refused although the text itself would
    // fit.
    EXPECT_FALSE(zip->unpack(zip->files().at("file"), bytes.first(text.size() + 1))) << "without room for all of it";
    EXPECT_FALSE(zip->unpack(zip->files().at("whole or not at all"), bytes));
}

TEST(Zip, SurvivesRandomDamage) {
    ZipFile file;
    file.add("a", "text text text text").add("b/c", "more", ZipFile::Stored).add("d", "x", ZipFile::Zstandard);
    // A fixed seed gives the same damage in each run, so a failure can be repeated.
    std::mt19937 random(1);
    const int rounds = std::getenv("KESTRUN_LONG_TESTS") ? 300'000 : 500;
    for (int i = 0; i < rounds; ++i) {
        Bytes bytes = file.bytes("hm", i % 2);
        // Overwrites one to four bytes. About a third of them become 0xFF, which makes sizes and
        // offsets very large.
        for (u32 n = random() % 4 + 1; n; --n) bytes[random() % bytes.size()] = u8(random() % 3 ? random() : -1);
        // No result is checked: the test passes if nothing crashes or hangs, and the limit bounds
        // what one read may return.
        if (const auto zip = open(bytes))
            for (const auto& [name, entry] : zip->files()) zip->read(name, 1 << 20);
    }
}

TEST(Zip, TellsNamesThatLeadElsewhere) {
    // Dots are refused only where they make up a whole part of the path, so "..a" and "..." pass.
    for (const char* name : {"a", "a/b.c", "..a/b..", "...", "a b/ü"}) EXPECT_TRUE(stays_inside(name)) << name;
    for (const char* name : {"", "/a", "a/", "a//b", ".", "..", "a/../b", "a/.", "a\\b"})
        EXPECT_FALSE(stays_inside(name)) << name;
    // The length is given because a plain literal would end at the zero and pass as "a".
    EXPECT_FALSE(stays_inside(std::string_view("a\0b", 3)));
}

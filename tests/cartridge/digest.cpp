/*
 * Builds changed copies of the sample cartridge, writes each to the file dump and compares what
 * the digest program prints about it. The digest must survive a swap of byte order but not a
 * changed byte, and unusable dumps get a message instead.
 */
#include "platform/files.hpp"
#include "platform/process.hpp"
#include "tests/support/sample_cartridge.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

/// What ./run learns of a dump before it builds the program for it.
TEST(Digests, AreOfWholeDumpsOfTheUsaRelease) {
    const auto answer_to = [](const std::function<void(std::vector<u8>&)>& change) {
        std::vector<u8> image = sample_cartridge();
        change(image);
        EXPECT_TRUE(platform::write_file("dump", image));
        // The shell takes the path as $0, so it needs no quoting of its own, and 2>&1 catches
        // messages on either stream.
        return platform::run("/bin/sh", {"-c", "\"$0\" dump 2>&1", digest_program_path()}).value().output;
    };
    const std::string digest = answer_to([](auto&) {});
    EXPECT_EQ(digest.size(), 17u) << digest;
    EXPECT_EQ(answer_to([](auto& image) {
                  for (size_t i = 0; i < image.size(); i += 2) std::swap(image[i], image[i + 1]);
              }),
              digest)
        << "in another byte order";
    // The last byte counts too, so the digest can't come from the header alone.
    EXPECT_NE(answer_to([](auto& image) { ++image.back(); }), digest);

    const struct {
        std::function<void(std::vector<u8>&)> change;
        const char* answer;
    } refused[]{
        {[](auto& image) { image[0] = 0; }, "not a cartridge dump"},
        {[](auto& image) { image[0x20] = 'X'; }, "a cartridge, but of another game"},
        {[](auto& image) { image[0x3E] = 'P'; }, "the game, but not its USA release, which is needed"},
        {[](auto& image) { image.resize(0x800000); }, "the dump was cut off; it has only 8388608 bytes"},
    };
    for (const auto& [change, answer] : refused) EXPECT_EQ(answer_to(change), std::string("dump: ") + answer + '\n');
}

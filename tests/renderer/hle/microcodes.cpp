/*
 * Registers made-up microcodes with a GBIManager and checks what detect makes of the bytes in
 * memory: which entry wins, what is printed, and when a name in the data may stand in for a known
 * hash. Microcodes are known by the sizes and hashes of their text and data. These are taken from
 * memory when add is called, so a byte written before add belongs to the microcode, and one
 * written afterwards makes it a different one. The last test goes through the interpreter to see
 * when it detects at all.
 */
#include "tests/renderer/hle/fake_console.hpp"

#include <gtest/gtest.h>

using namespace Ulvo;

namespace {

constexpr uint32_t text = 0x10000, data = 0x20000;

struct Microcodes : testing::Test {
    // Fresh pages read as zeros, so text and data have equal hashes for equal sizes until a test
    // writes to them.
    FakeMemory memory;
    GBIManager manager;

    uint64_t hash(uint32_t address, uint32_t size) const { return XXH3_64bits(memory + address, size); }

    void add(const char* name, GBIFamily family, uint32_t textSize, uint32_t dataSize, GBIFlags flags = {}) {
        manager.addMicrocode({name, family, flags}, textSize, hash(text, textSize), dataSize, hash(data, dataSize));
    }

    // Gives back what was printed and puts the detected entry, or null, into the argument, so that
    // a test can check both.
    std::string detectAndListen(const GBI*& found) {
        testing::internal::CaptureStderr();
        found = manager.detect(memory, text, data);
        return testing::internal::GetCapturedStderr();
    }
};

constexpr const char* unknown =
    "Unable to find a matching GBI in the current database. This game is not supported in HLE.\n";

} // namespace

// Text and data are looked up separately, the longest matching size first, and both must lead to
// the same microcode. At first 128 bytes of text and 96 of data both lead to the long one. With
// byte 100 changed, the text matches 64 bytes at best while the data still points to the long one,
// so nothing is shared and the result is null.
TEST_F(Microcodes, TheLongestMatchDecides) {
    add("short", GBIFamily::F3D, 64, 64);
    add("long", GBIFamily::F3DEX, 128, 96);
    add("also short", GBIFamily::F3DEX2, 64, 32);
    EXPECT_EQ(manager.detect(memory, text, data)->family, GBIFamily::F3DEX);

    memory.write8(text + 100, 1); // beyond what the short ones look at; no data row of theirs is the longest, though
    const GBI* found;
    EXPECT_EQ(detectAndListen(found), "Unable to find a GBI that is shared between the text and data segment. Is the "
                                      "GBI database configured incorrectly?\n");
    EXPECT_EQ(found, nullptr);
}

TEST_F(Microcodes, OfSeveralWithTheSameBytesTheLastIsTaken) {
    add("first", GBIFamily::F3D, 64, 64);
    add("second", GBIFamily::F3DEX2, 64, 64, {.flagNoN = true});
    const GBI* found = manager.detect(memory, text, data);
    EXPECT_EQ(found->family, GBIFamily::F3DEX2);
    EXPECT_TRUE(found->flagNoN);
}

TEST_F(Microcodes, AFamilyIsSetUpOnceAndTakesTheFlagsOfTheLastMicrocode) {
    add("one", GBIFamily::F3DEX2, 64, 64, {.flagH = true});
    const GBI* first = manager.detect(memory, text, data);
    EXPECT_TRUE(first->flagH);
    // Changing the text before the second add makes that a microcode with a hash of its own.
    memory.write8(text, 1);
    add("other", GBIFamily::F3DEX2, 64, 64, {.pointLighting = true});
    const GBI* second = manager.detect(memory, text, data);
    // There is one entry per family, so a pointer from an earlier detection sees its flags change
    // with the next one.
    EXPECT_EQ(first, second);
    EXPECT_FALSE(second->flagH);
    EXPECT_TRUE(second->pointLighting);
}

TEST_F(Microcodes, APlaceholderTellsTheHashOfItsSize) {
    // The placeholder stands where a text hash would and makes detect print the hash of the first
    // 48 bytes, 0x30. It matches nothing by itself, so a known microcode is needed for a result.
    manager.addMicrocode({"placeholder", GBIFamily::None, {}}, 48, GBIHashEntry::Placeholder, 48, 1);
    add("known", GBIFamily::F3D, 64, 64);
    // The line has 39 characters, so it fits with its terminator.
    char expected[80];
    // The cast makes the argument fit %llX, as uint64_t may be a plain unsigned long.
    std::snprintf(expected, sizeof expected, "HASH: 0x%016llXULL SIZE: 0x30\n", (unsigned long long)hash(text, 48));
    testing::internal::CaptureStdout();
    EXPECT_NE(manager.detect(memory, text, data), nullptr);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), expected);
}

TEST_F(Microcodes, AnUnknownOneIsReportedOnceWithWhatItsDataTells) {
    memory.writeText(data + 0x100, "RSP Gfx ucode F3DEX       fifo 2.08  1998\n");
    // The text size is put together from both values: 0x1000 + 0x38F + 1 is 0x1390. The data size,
    // 0x420, is found as it stands at 0x380.
    memory.write32(data + 0x410, 0x1000);
    memory.write16(data + 0x414, 0x38F);
    memory.write16(data + 0x380, 0x420);
    add("text only", GBIFamily::F3DEX2, 64, 64);
    // The text still matches, but the data was changed after add and no longer does. One half
    // isn't enough.
    memory.write8(data, 1);
    std::string expected = unknown;
    expected += "Detected name in data: RSP Gfx ucode F3DEX       fifo 2.08  1998\n"
                "Detected text size is 0x1390\n"
                "Estimated data size is 0x420\n";
    const GBI* found;
    EXPECT_EQ(detectAndListen(found), expected);
    EXPECT_EQ(found, nullptr);
    // The same microcode again gives null without another word.
    EXPECT_EQ(detectAndListen(found), "");
}

TEST_F(Microcodes, NamesChooseTheFamilyWhenTheyMay) {
    manager.allowNameDetection = true;
    // The version tells old and new families apart, 1.23 from 2.08 for instance, and the endings
    // .NoN and .Rej set their flags. A letter behind the version depends on the family: H sets a
    // flag for F3DEX 2.08H but not for F3DZEX 2.06H, while F3DZEX 2.08I has point lighting.
    const struct {
        const char* name;
        GBIFamily family;
        bool noN, rej, h, pointLighting = false;
    } cases[]{
        {"RSP Gfx ucode F3DEX       fifo 2.08  1998", GBIFamily::F3DEX2, false, false, false},
        {"RSP Gfx ucode F3DEX.NoN   fifo 2.08H 1999", GBIFamily::F3DEX2, true, false, true},
        {"RSP Gfx ucode F3DLX.Rej   fifo 2.08  1998", GBIFamily::F3DEX2, false, true, false},
        {"RSP Gfx ucode F3DEX         1.23 1996", GBIFamily::F3DEX, false, false, false},
        {"RSP Gfx ucode F3DLP.Rej     1.23 1996", GBIFamily::F3DEX, false, true, false},
        {"RSP Gfx ucode F3DZEX.NoN  fifo 2.06H 1998", GBIFamily::F3DZEX2, true, false, false},
        {"RSP Gfx ucode F3DZEX.NoN  fifo 2.08I 1999", GBIFamily::F3DZEX2, true, false, false, true},
        {"RSP Gfx ucode S2DEX  fifo 2.05 1998", GBIFamily::S2DEX2, false, false, false},
        {"RSP Gfx ucode S2DEX  1.06 1996", GBIFamily::S2DEX, false, false, false},
        {"RSP Gfx ucode L3DEX  fifo 2.05 1998", GBIFamily::L3DEX2, false, false, false},
        {"RSP SW Version: 2.0D, 04-01-96", GBIFamily::F3D, false, false, false},
    };
    uint32_t address = data;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Each case gets data of its own, 0x1000 further on, so that the name of the one before
        // isn't found again.
        address += 0x1000;
        memory.writeText(address + 0x200, c.name);
        testing::internal::CaptureStderr();
        const GBI* found = manager.detect(memory, text, address);
        const std::string said = testing::internal::GetCapturedStderr();
        // A guess by name is reported in a single line, which includes a hash.
        EXPECT_EQ(std::count(said.begin(), said.end(), '\n'), 1) << said;
        EXPECT_NE(said.find("hash 0x"), std::string::npos);
        ASSERT_NE(found, nullptr);
        EXPECT_EQ(found->family, c.family);
        EXPECT_EQ(found->flagNoN, c.noN);
        EXPECT_EQ(found->flagRej, c.rej);
        EXPECT_EQ(found->flagH, c.h);
        EXPECT_EQ(found->pointLighting, c.pointLighting);
    }
    const GBI* found;
    // The nearest name lies 0x1200 bytes behind this address and must not be taken for its own.
    EXPECT_EQ(detectAndListen(found), unknown) << "without a name";
    EXPECT_EQ(found, nullptr);
}

TEST(MicrocodeUse, ATaskDetectsOnlyNewAddresses) {
    FakeConsole console;
    const GBI* found = console.interpreter.currentGBI;
    ASSERT_NE(found, nullptr);
    // The interpreter compares addresses and not contents, so a changed byte at the same place
    // leads to no new detection.
    console.memory.write8(FakeConsole::text, 0xFF); // goes unnoticed
    console.startTask();
    EXPECT_EQ(console.interpreter.currentGBI, found);

    testing::internal::CaptureStderr();
    // The new address makes it detect again, and the 64 bytes from there match nothing.
    console.interpreter.loadMicrocode(FakeConsole::text + 8, FakeConsole::data, true);
    EXPECT_EQ(console.interpreter.currentGBI, nullptr);
    const uint64_t lists = console.state.displayListCount;
    console.interpreter.processDisplayList(FakeConsole::lists, console.at(FakeConsole::lists));
    EXPECT_EQ(console.state.displayListCount, lists + 1) << "a list that nobody understands is skipped";
    // The capture spans both calls, so skipping the list must not print anything more.
    EXPECT_EQ(testing::internal::GetCapturedStderr(), unknown);
}

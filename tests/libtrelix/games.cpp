/*
 * Checks the way of a player's cartridge file into the program: select_rom() recognizes it and
 * stores a copy, check_stored_roms() decides which copies are valid, and load_stored_rom() makes
 * one the current ROM image. The image is built here, so that each case can spoil exactly one
 * property of it. A copy is big-endian and padded to whole words, and the registered digest is
 * that of this form.
 */
#include "libtrelix/games.hpp"

#include "libtrelix/cartridge.hpp"
#include "tests/libtrelix/files.hpp"

#include <gtest/gtest.h>

#include <sys/stat.h>

using namespace trelix;
namespace fs = std::filesystem;

static Bytes make_image(std::string_view name = "TEST GAME") {
    // 0x1002 bytes are padded to 0x1004, so each comparison with padded() also covers the two
    // added zeros.
    Bytes image(0x1002); // not a multiple of 4
    for (size_t i = 0; i < image.size(); ++i) image[i] = u8(i * 7 + i / 256);
    constexpr u8 start[]{0x80, 0x37, 0x12, 0x40};
    std::ranges::copy(start, image.begin());
    std::ranges::copy(name, image.begin() + 0x20);
    return image;
}

static Bytes padded(Bytes image) {
    // Rounds up to a multiple of 4 and leaves an image that already is one as it was.
    image.resize((image.size() + 3) / 4 * 4);
    return image;
}

/// Puts the bytes of each group in reverse order.
static Bytes swapped(Bytes image, size_t group) {
    // Padding first makes the length a multiple of both 2 and 4; otherwise the last group would
    // reach past the end.
    image = padded(std::move(image));
    for (auto at = image.begin(); at != image.end(); at += ptrdiff_t(group)) std::reverse(at, at + ptrdiff_t(group));
    return image;
}

static Bytes changed(Bytes image) {
    // The last byte lies far behind the name and the byte order mark, so the digest alone can tell
    // the difference.
    image.back() ^= 1;
    return image;
}

struct Games : testing::Test {
    const Bytes image = make_image();
    // Setting this member also empties the program's folder, so each test starts without a copy.
    const fs::path stored = fresh_app_folder() / "test.game.z64";

    Games() {
        register_game({.rom_hash = cartridge_digest(padded(image)),
                       .internal_name = "TEST GAME",
                       .display_name = "Test",
                       .game_id = "test.game"});
    }
};

TEST_F(Games, TellsCartridgeFilesApart) {
    // The results show the order of the checks: readable, byte order, name, digest. Another name
    // changes the digest as well, yet is reported as another game. Cut at 0x25, the file holds
    // five characters of the name, which starts at 0x20.
    const struct {
        const char* what;
        Bytes file;
        RomResult result;
    } cases[]{
        {"big-endian", image, RomResult::stored},
        {"bytes swapped in pairs", swapped(image, 2), RomResult::stored},
        {"words reversed", swapped(image, 4), RomResult::stored},
        {"one byte changed", changed(image), RomResult::other_release},
        {"another name", make_image("TEST GAMF"), RomResult::other_game},
        {"too short for a name", Bytes(image.begin(), image.begin() + 0x25), RomResult::other_game},
        {"no byte order", Bytes{1, 2, 3, 4, 5}, RomResult::unknown_byte_order},
        {"shorter than the byte order", Bytes(image.begin(), image.begin() + 3), RomResult::unknown_byte_order},
        {"empty", {}, RomResult::unreadable},
    };
    for (const auto& c : cases) {
        platform::write_file("file.z64", c.file);
        EXPECT_EQ(select_rom("file.z64", "test.game"), c.result) << c.what;
        EXPECT_EQ(fs::exists(stored), c.result == RomResult::stored) << c.what;
        if (c.result == RomResult::stored) {
            EXPECT_EQ(content_of(stored), padded(image)) << c.what;
        }
        // A copy left over from one case would make the next one's check for the file meaningless.
        fs::remove(stored);
    }
    // The file is the empty one of the last case, so the id is judged before the file is.
    EXPECT_EQ(select_rom("file.z64", "unknown"), RomResult::unknown_game_id);

    register_game({.display_name = "Any", .game_id = "no.name"});
    // Eight bytes hold the byte order but no name. With no name to compare, the digest decides.
    platform::write_file("file.z64", Bytes(image.begin(), image.begin() + 8));
    EXPECT_EQ(select_rom("file.z64", "no.name"), RomResult::other_release) << "a game without a name may be any";
}

TEST_F(Games, RefusesWhatIsNoPlainFile) {
    // Opening a pipe that nobody writes to would block, so it must be turned down without waiting
    // for data.
    ASSERT_EQ(mkfifo("pipe.z64", 0600), 0);
    fs::create_directory("folder.z64");
    platform::write_file("huge.z64", image);
    // One TiB that begins like a good image: it has to be refused by its size, not read into
    // memory first.
    fs::resize_file("huge.z64", u64(1) << 40); // takes no room on disk
    for (const char* path : {"pipe.z64", "folder.z64", "huge.z64", "missing.z64", "/dev/zero"})
        EXPECT_EQ(select_rom(path, "test.game"), RomResult::unreadable) << path;
}

TEST_F(Games, ReadsThePlayersFileWhereNoCopyCanBeWritten) {
    platform::write_file("file.z64", image);
    set_app_folder(fs::current_path() / "missing");
    EXPECT_EQ(select_rom("file.z64", "test.game"), RomResult::not_stored);
    // Nothing could be stored, but the selected file still serves for loading, in the same padded
    // form as a copy would have.
    ASSERT_TRUE(load_stored_rom("test.game"));
    EXPECT_TRUE(std::ranges::equal(get_rom_image(), padded(image)));
}

TEST_F(Games, LoadsOnlyAnIntactCopy) {
    platform::write_file("file.z64", image);
    ASSERT_EQ(select_rom("file.z64", "test.game"), RomResult::stored);
    EXPECT_FALSE(is_rom_valid("test.game")) << "not checked yet";
    check_stored_roms();
    EXPECT_TRUE(is_rom_valid("test.game"));
    EXPECT_FALSE(load_stored_rom("unknown"));
    ASSERT_TRUE(load_stored_rom("test.game"));
    EXPECT_TRUE(std::ranges::equal(get_rom_image(), padded(image)));

    platform::write_file(stored, changed(image));
    // Loading examines the file again instead of relying on the earlier check, and a failure also
    // withdraws the game's validity.
    EXPECT_FALSE(load_stored_rom("test.game"));
    EXPECT_FALSE(is_rom_valid("test.game"));
    EXPECT_TRUE(std::ranges::equal(get_rom_image(), padded(image))) << "what was loaded stays";
}

TEST_F(Games, NeverLosesAFileThatLiesInTheCopysPlace) {
    const struct {
        const char* what;
        Bytes file;
        bool valid;
    } cases[]{
        {"the player's dump in another byte order", swapped(image, 2), true},
        {"another release", changed(image), false},
        {"no cartridge at all", {1, 2, 3}, false},
        {"an empty file", {}, false},
    };
    int kept = 0;
    // A usable file in another byte order is rewritten in place as a proper copy. The others are
    // moved aside under a number that goes up, so the second and third don't replace the first.
    for (const auto& c : cases) {
        platform::write_file(stored, c.file);
        check_stored_roms();
        EXPECT_EQ(is_rom_valid("test.game"), c.valid) << c.what;
        EXPECT_EQ(content_of(stored), c.valid ? padded(image) : Bytes()) << c.what;
        if (!c.valid) {
            EXPECT_EQ(content_of(stored.string() + ".damaged-" + std::to_string(++kept)), c.file) << c.what;
        }
    }
}

TEST_F(Games, KeepsACopyThatCannotBeReadAtTheMoment) {
    fs::create_directory(stored); // fails to read, for every user
    // Failing to read says nothing about the content, so what is there stays under its name,
    // unlike a file that was read and found wrong.
    check_stored_roms();
    EXPECT_FALSE(load_stored_rom("test.game"));
    EXPECT_TRUE(fs::exists(stored));
}

TEST_F(Games, KeepsTheFirstEntryOfAnId) {
    // Registering an id again counts as success but changes nothing: the first display name stays,
    // and the list doesn't grow.
    EXPECT_TRUE(register_game({.display_name = "Second", .game_id = "test.game"}));
    EXPECT_EQ(find_game("test.game")->display_name, "Test");
    EXPECT_EQ(get_games().size(), 1u);
    EXPECT_EXIT(register_game({.game_id = "nameless"}), testing::ExitedWithCode(1), "Game display name was not set.");
}

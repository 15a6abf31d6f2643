/*
 * Calls the functions exported to mods as guest code does, with arguments in the emulated
 * registers and data in guest memory. Reading files takes a mod that is written to disk, opened,
 * enabled and loaded, in that order. The pad test checks what a mod sets through get_input, on the
 * game's side.
 */
#include "product/mod_exports.hpp"

#include "guest/stubs.hpp"
#include "libtrelix/mods.hpp"
#include "libtrelix/runtime.hpp"
#include "product/input.hpp"
#include "tests/product/files.hpp"
#include "tests/support/guest_machine.hpp"

using namespace kestrun;

/// Functions as the first loaded mod calls them.
struct ModExports : testing::Test {
    // The places are 0x100 bytes apart and a name is written with a limit of 100, so it can't run
    // into the data.
    static constexpr u32 name_place = 0x80100000, place = 0x80100100;
    GuestMachine machine;

    ModExports() { register_mod_exports(); }
    // The words become arguments in their order. The result is read as signed, so 0xFFFFFFFF comes
    // back as -1.
    s32 call(const char* function, std::initializer_list<u32> words) {
        u32 n = 0;
        for (const u32 word : words) guest::convention::set_argument_word(machine.registers, n++, word);
        guest::as_numbered(trelix::find_export(function))(guest::memory, &machine.registers, 0);
        return s32(machine.registers.r[2]);
    }
};

TEST_F(ModExports, ReadFilesOfTheModAndNoOthers) {
    trelix::set_app_folder(std::filesystem::current_path());
    std::filesystem::create_directories("mods/files/deep");
    write_text_file("mods/files/mod.json", R"({"id": "files", "game": "g", "version": "1.0.0", "name": "Files"})");
    write_text_file("mods/files/deep/text", "twelve bytes");
    write_text_file("mods/secret", "secret");
    trelix::register_mod_game_id("g");
    trelix::open_mods();
    trelix::enable_mod("files", true);
    ASSERT_EQ(trelix::load_mods("g", "", 0x81000000), 0u);

    const auto read = [&](const char* name, u32 room) {
        guest::write_text(guest::Ptr<char>(name_place), name, 100);
        return call("kestrun_mod_read_file", {name_place, place, room});
    };
    // The result is the file's whole length, 12, though 6 bytes fit, so a caller can tell that the
    // text was cut.
    EXPECT_EQ(read("deep/text", 6), 12);
    EXPECT_EQ(guest::read_text(guest::Ptr<char>(place)), "twelve") << "no more than there is room for";
    EXPECT_EQ(read("deep/text", 100), 12);
    EXPECT_EQ(guest::read_text(guest::Ptr<char>(place)), "twelve bytes");
    // mods/secret does exist, so its -1 comes from lying outside the mod's folder.
    for (const char* name : {"missing", "deep", "../secret", "/etc/passwd", ""}) EXPECT_EQ(read(name, 100), -1) << name;
}

TEST_F(ModExports, PlayAPad) {
    set_in_play(true);
    call("kestrun_mod_pad_set", {1, pad::a | pad::z, std::bit_cast<u32>(0.5f), std::bit_cast<u32>(-1.0f)});
    u16 buttons;
    float x, y;
    ASSERT_TRUE(get_input(1, buttons, x, y));
    EXPECT_EQ(buttons, pad::a | pad::z);
    EXPECT_EQ(x, 0.5f);
    EXPECT_EQ(y, -1.0f);

    // Six words must turn from 99 to 0, although pad_set has just given pad 1 other values. The
    // seventh, at byte 24, shows that nothing is written behind them.
    for (u32 word = 0; word < 7; ++word) guest::store<u32>(guest::host(place + 4 * word), 99);
    call("kestrun_mod_pad_read", {1, place});
    for (u32 word = 0; word < 6; ++word) EXPECT_EQ(guest::load<u32>(guest::host(place + 4 * word)), 0u) << word;
    EXPECT_EQ(guest::load<u32>(guest::host(place + 24)), 99u);
}

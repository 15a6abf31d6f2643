/// Not every cartridge has been tried. Whatever one holds, the game goes on, and the log names what is wrong.
#include "cartridge/compress.hpp"
#include "cartridge/maps/maps.hpp"
#include "game/world/map_tables.hpp"
#include "guest/errors.hpp"
#include "tests/support/cartridge_walk.hpp"
#include "tests/support/stage_play.hpp"

#include <gtest/gtest.h>

#include <cstdlib>
#include <map>
#include <optional>
#include <random>
#include <unistd.h>

namespace {

using Bytes = std::span<u8>;
using Random = std::minstd_rand;

// The order counts. Short runs use only the first entry, the complaints are expected of that one
// alone, and DamagedCartridgeParts takes the second by its index.
constexpr struct {
    const char* name;
    void (*apply)(Bytes bytes, Random& random);
} damages[]{
    {"noise", [](Bytes bytes, Random& random) { std::ranges::generate(bytes, [&] { return u8(random() >> 8); }); }},
    {"wrong here and there",
     [](Bytes bytes, Random& random) {
         // Steps of 1 to 300 bytes change about one byte in 150, so most of the structure survives
         // and the damage is met deep inside it.
         for (size_t i = random() % 100; i < bytes.size(); i += 1 + random() % 300) bytes[i] = u8(random() >> 8);
     }},
    {"moved",
     [](Bytes bytes, Random&) { std::ranges::rotate(bytes, bytes.begin() + std::ptrdiff_t(bytes.size() / 3)); }},
    {"empty", [](Bytes bytes, Random&) { std::ranges::fill(bytes, u8(0)); }},
    {"all ones", [](Bytes bytes, Random&) { std::ranges::fill(bytes, u8(255)); }},
};

/// What the log says of those that are nothing but noise. Pictures and shapes can't be told from noise.
const std::map<std::string, const char*> complaints{
    {"animations", "\\[cartridge\\] animation 1 is damaged"},
    {"event scripts", "\\[cartridge\\] the scripts of map 0 are missing or damaged"},
    {"maps", "Map 0 can't be played"},
    {"2D art", "\\[cartridge\\] entry 7 of the archive at 0x8964B0 is damaged"},
};

/// As far as the next asset, or as much as a large one has.
size_t size_of(const cartridge::Asset& asset, size_t end) {
    // Looks at all assets, so they need not be sorted. An asset at 0x100 with the next at 0x500
    // has 0x400 bytes, and the last one reaches to the end that was passed in.
    for (const cartridge::Asset& other : cartridge::assets)
        if (other.offset > asset.offset) end = std::min<size_t>(end, other.offset.value);
    return std::min<size_t>(end - asset.offset.value, 0x100000);
}

// Takes the cartridge by value because the play takes it over. Each map gets seven pads of 30
// steps, the last one with nothing held, and if drawn, one picture after each pad.
void play_on(std::vector<u8> cartridge, std::initializer_list<u8> maps, bool is_drawn = false) {
    using namespace game;
    StagePlay play(std::move(cartridge));
    std::optional<GameScreen> screen;
    if (is_drawn) screen.emplace().start();
    play.step(100); // the title
    for (const u8 map : maps) {
        play.start(map);
        for (const HeldPad& pad :
             {HeldPad{.stick_y = 80}, {pad_z}, {.stick_x = 70, .stick_y = 40}, {pad_a}, {pad_r}, {pad_start}, {}}) {
            play.step(30, pad);
            if (screen) screen->draw(play.frame);
        }
    }
}

} // namespace

TEST(DamagedCartridges, ArePlayed) {
    // The variable only has to exist; its value is not looked at.
    const bool is_long = std::getenv("KESTRUN_LONG_TESTS");
    const std::vector<u8> sound = sample_cartridge();
    for (const cartridge::Asset& asset : cartridge::assets) {
        const size_t size = size_of(asset, sound.size());
        for (const auto& damage : std::span(damages).first(is_long ? std::size(damages) : 1)) {
            const auto complaint = complaints.find(asset.subject);
            // Runs in the child process of EXPECT_EXIT, so a crash ends only the child and the
            // loop goes on with the next damage.
            const auto play_damaged = [&] {
                constexpr u32 most_seconds = 120;
                // A game that hangs is ended by the signal, which is not an exit with code 0 and
                // so fails the test.
                alarm(most_seconds);
                std::vector<u8> damaged = sound;
                // The seed is the same for each asset and damage, so a failure can be repeated.
                Random random(1);
                damage.apply(Bytes(damaged).subspan(asset.offset.value, size), random);
                is_long ? play_on(std::move(damaged), {0, 16, 17, 52, 62, 64}) : play_on(std::move(damaged), {0});
                // Reached only if the game has survived. It leaves at once, without running
                // destructors.
                std::_Exit(0);
            };
            // An empty pattern fits whatever the log says. Only noise, the first of the damages,
            // must bring the asset's own complaint.
            EXPECT_EXIT(play_damaged(), testing::ExitedWithCode(0),
                        complaint != complaints.end() && &damage == damages ? complaint->second : "")
                << asset.subject << ": " << damage.name;
        }
    }
}

/// Whatever is wrong with one thing, all the others are there. A part of the cartridge's things each, side by side.
struct DamagedCartridgeParts : testing::TestWithParam<u32> {
    static constexpr u32 count = 8;
};
TEST_P(DamagedCartridgeParts, CanBeGoneThrough) {
    if (!std::getenv("KESTRUN_LONG_TESTS")) GTEST_SKIP() << "takes minutes";
    const std::vector<u8> sound = sample_cartridge();
    // Part 3 takes assets 3, 11, 19 and so on. Together the eight parts cover each asset once.
    for (size_t i = GetParam(); i < std::size(cartridge::assets); i += count) {
        const cartridge::Asset& asset = cartridge::assets[i];
        std::vector<u8> damaged = sound;
        Random random(2);
        constexpr auto& here_and_there = damages[1];
        here_and_there.apply(Bytes(damaged).subspan(asset.offset.value, size_of(asset, sound.size())), random);
        EXPECT_EQ(CartridgeWalk(std::move(damaged)).faults, "") << asset.subject;
    }
}
INSTANTIATE_TEST_SUITE_P(, DamagedCartridgeParts, testing::Range(0u, DamagedCartridgeParts::count));

/// A few odd numbers cost no map.
TEST(DamagedCartridges, HaveOddNumbersInTheirMaps) {
    const bool is_long = std::getenv("KESTRUN_LONG_TESTS");
    const std::vector<u8> sound = sample_cartridge();
    constexpr u8 titles = 63;
    // Play begins with the title, so its map must be sound in each archive. The other maps are
    // left empty, except for the one under test.
    const cartridge::Bytes title = cartridge::compress(cartridge::map_plan(titles).block());
    for (const u8 map : {0, 16, 17, 52, 62, 64}) {
        const cartridge::Bytes block = cartridge::map_plan(map).block();
        const auto play_damaged = [&] {
            constexpr u32 most_seconds = 600;
            alarm(most_seconds);
            // Static, so that the message box, a lambda without captures, can count in it.
            static int refused;
            vesperin::set_message_box([](const char*) { ++refused; });
            Random random(map + 1);
            const int rounds = is_long ? 500 : 12;
            for (int round = 0; round < rounds; ++round) {
                cartridge::Bytes damaged = block;
                constexpr u32 grid = 40000;
                for (u32 i = 0; i < 3; ++i) {
                    // The last 40000 bytes are spared. The block has to be longer than that, or
                    // the subtraction would wrap or leave a division by zero.
                    u8& byte = damaged[random() % (damaged.size() - grid)];
                    // Bytes of 0xFF stay as they are, since one may mark the end of a section.
                    if (byte != 0xFF) byte = u8(random() >> 8); // or a section may have no end
                }
                std::vector<cartridge::Bytes> maps(cartridge::map_count);
                maps[titles] = title;
                maps[map] = cartridge::compress(damaged);
                const cartridge::Bytes archive = cartridge::pack_archive(maps);
                std::vector<u8> image = sound;
                // The new archive is laid over the old one from its start, so it must fit into
                // what is left of the image.
                std::ranges::copy(archive, image.begin() + game::maps_archive.value);
                play_on(std::move(image), {map});
            }
            // A few maps may be refused: 2 of 12 rounds, or 51 of 500. One more makes the exit
            // code 1.
            std::_Exit(refused > 1 + rounds / 10); // where the damage met a section's start
        };
        EXPECT_EXIT(play_damaged(), testing::ExitedWithCode(0), "") << int(map);
    }
}

/// Models are lists of commands, and one of them says where to draw. Noise names any place in the game's memory.
TEST(DamagedCartridges, DrawWhereTheGameDraws) {
    std::vector<u8> damaged = sample_cartridge();
    const auto models =
        std::ranges::find(cartridge::assets, std::string_view("models of all stages"),
                          [](const cartridge::Asset& asset) { return std::string_view(asset.subject); });
    // Has to stop the test here, because models is followed right after.
    ASSERT_NE(models, std::end(cartridge::assets));
    Random random(1);
    damages[0].apply(Bytes(damaged).subspan(models->offset.value, size_of(*models, damaged.size())), random);
    const auto play_and_draw = [&] {
        play_on(std::move(damaged), {0}, true);
        std::_Exit(0);
    };
    // Surviving is not enough here: the message must appear too, which shows that the noise really
    // did name a forbidden place.
    EXPECT_EXIT(play_and_draw(), testing::ExitedWithCode(0), "kept from drawing over the game's data");
}

// The counterpart of the tests above: a sound cartridge, played and drawn on all six maps, must
// leave the log empty. Otherwise a complaint would say nothing about damage.
TEST(DamagedCartridges, AreNotSeenWhereThereAreNone) {
    testing::internal::CaptureStderr();
    play_on(sample_cartridge(), {0, 16, 17, 52, 62, 64}, true);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

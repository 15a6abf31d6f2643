/*
 * Checks the list of stages and their checkpoints, which is found by following the scripts in a
 * cartridge image. An image is handed over first, and then the list is asked for and compared. One
 * test uses the sample cartridge with known results, one a small image made here for the odd
 * cases, and one no image at all.
 */
#include "product/stage_list.hpp"

#include "libtrelix/cartridge.hpp"
#include "tests/product/made_up_stages.hpp"
#include "tests/support/sample_cartridge.hpp"

#include <gtest/gtest.h>

using namespace kestrun;
using cartridge::Bytes;
using Checkpoints = std::vector<Checkpoint>;

TEST(StageList, ShowsTheSampleCartridge) {
    trelix::release_rom_image(sample_cartridge());
    const std::vector<Stage>& stages = stage_checkpoint_list();
    ASSERT_EQ(stages.size(), 31u);
    // Samples from the 31 stages. A checkpoint is its number in the script followed by the map, so
    // {1, 16} is number 1 on map 16. A stage may have none and still be listed.
    const struct {
        u32 stage;
        u8 first_map;
        const char* name;
        Checkpoints checkpoints;
    } cases[] = {
        {0, 0, "Grelmark", {{1, 0}, {1, 16}}},
        {1, 17, "The Cellars", {{1, 17}}},
        {2, 52, "Grelmark", {{1, 52}}},
        {3, 62, "Grelmark", {{2, 62}, {3, 62}}},
        {30, 62, "Grelmark", {}},
    };
    for (const auto& [stage, first_map, name, checkpoints] : cases) {
        EXPECT_EQ(stages[stage].number, s32(stage));
        EXPECT_EQ(stages[stage].first_map, first_map);
        EXPECT_EQ(stages[stage].name, name);
        EXPECT_EQ(stages[stage].checkpoints, checkpoints) << stage;
    }
}

TEST(StageList, FollowsScriptsWhereverTheyLead) {
    trelix::release_rom_image(made_up_cartridge([] {
        // A header of 14 bytes, then the script: two bytes with the number of commands and the
        // commands themselves.
        const auto archive = [](std::initializer_list<u8> script) {
            Bytes bytes{0, 1, 0, 0, 0, 14, 0, 1, 0, 0, 0, 0, 0, 0}; // with one script
            bytes.insert(bytes.end(), script);
            return bytes;
        };
        constexpr u8 wait = 5, go_on = 38, checkpoint = 42;
        const Bytes none = archive({0, 0}),
                    archives[]{
                        // Takes the place before map 0, so the archive at index n + 1 belongs to
                        // map n.
                        none,
                        archive({0, 4, checkpoint, 7, wait, checkpoint, 9, checkpoint, 8, checkpoint, 7}), // stage 0
                        archive({0, 1, checkpoint, 7}),
                        archive({0, 3, go_on, 255, go_on, 3, go_on, 4}), // stage 1
                        archive({0, 3, go_on, 3, go_on, 200, checkpoint, 1}),
                        archive({0, 2, 44, checkpoint, 1, checkpoint, 2}), // stage 2
                        archive({0, 1, checkpoint, 3}),
                        Bytes{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}, // stage 3; the cartridge ends here
                    };
        return cartridge::pack_archive(archives);
    }));
    const std::vector<Stage>& stages = stage_checkpoint_list();
    // The wait takes the two bytes after it, 42 and 9, as its operands, so there is no checkpoint
    // 9. The second 7 on map 0 is dropped as a duplicate, while the 7 on map 1 counts as another
    // checkpoint.
    EXPECT_EQ(stages[0].checkpoints, (Checkpoints{{7, 0}, {8, 0}, {7, 1}}));
    // Targets 255 and 200 don't exist in this image, and the script of map 3 leads to map 3 again.
    // Neither may stop the search or repeat a result.
    EXPECT_EQ(stages[1].checkpoints, (Checkpoints{{1, 2}})) << "told by the map that led there";
    EXPECT_EQ(stages[2].checkpoints, (Checkpoints{{3, 5}})) << "an unknown command ends its script";
    // Covers the unreadable archive of stage 3 and the stages for which the image has nothing.
    for (u32 stage = 3; stage < stages.size(); ++stage) EXPECT_EQ(stages[stage].checkpoints, Checkpoints()) << stage;
}

TEST(StageList, IsEmptyWithoutACartridge) {
    for (const Stage& stage : stage_checkpoint_list()) {
        EXPECT_EQ(stage.name, "");
        EXPECT_EQ(stage.checkpoints, Checkpoints());
    }
}

/*
 * Checks how object_part_matrices_build lays out a thing's parts: a count of zero leaves the
 * matrices unwritten, and each part's offset and angles are taken relative to the whole.
 */
#include "game/objects/part_matrices.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <numbers>

using namespace game;

TEST(PartMatrices, PlacePartsWithinTheWhole) {
    GameMachine machine;
    constexpr float quarter = std::numbers::pi_v<float> / 2;
    const Ptr<PartedThing> thing = GameMachine::scratch<PartedThing>();
    *thing->position = Point{100, 10, 200};
    thing->angles->y = quarter; // z becomes x
    // The whole's quarter turn carries the offset's z of 30 into x, so the part lands at 100+30,
    // 10+5, 200.
    thing->part_offsets[1] = Point{0, 5, 30};
    thing->part_angles[1] = Point{0, -quarter, 0};
    object_part_matrices_build(thing);
    EXPECT_EQ(thing->part_matrices[0](3, 0), 0) << "it has no parts";

    thing->part_count = 2;
    object_part_matrices_build(thing);
    EXPECT_EQ(matrix_stack_depth, 0);
    // Its own turn takes the whole's back.
    constexpr std::array<float, 12> turned_back{1, 0, 0, 0, 1, 0, 0, 0, 1, 130, 15, 200};
    for (u32 i = 0; i < 12; ++i) {
        const u32 row = i / 3, column = i % 3;
        EXPECT_EQ(thing->part_matrices[0](row, column), (*current_matrix)(row, column));
        EXPECT_NEAR(thing->part_matrices[1](row, column), turned_back[i], 1e-4f) << i;
    }
}

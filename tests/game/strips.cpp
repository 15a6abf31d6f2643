/*
 * Checks the slots that hold a figure's strips, the vertices posed in them and the commands that
 * draw them, then the shadow under a character's feet. The fixture gives the owner identity bones
 * and two segment bases; load() puts one figure into slot 0, and drawn() collects what a call
 * appends through main_gfx_pointer. Slots, bones and that pointer are global state of the machine,
 * so a test loads its figure before it poses or draws it. The results are then compared with
 * commands and positions worked out by hand.
 */
#include "game/characters/strips.hpp"
#include "game/characters/shadows.hpp"
#include "game/graphics/frame.hpp"
#include "tests/support/figures.hpp"

#include <gtest/gtest.h>

using namespace game;
using Commands = std::vector<DisplayCommand>;

struct Strips : testing::Test {
    FigureMachine machine;
    const Ptr<Character> owner = characters;

    Strips() {
        // Identity bones leave a corner where its own bytes put it, so a test has to move just one
        // bone to see which corners go with it.
        for (s32 bone = 0; bone < 16; ++bone) matrix_copy(pointer_to(owner->bones[bone]), identity_matrix);
        owner->segment_9 = 0x80400000;
        resident_a_ptr[0] = 0x80410000;
    }

    // Starts at the first frame list, runs the callback and copies all commands up to where the
    // global pointer then stands. An unmoved pointer gives an empty result. The next call writes
    // over the same memory, so the commands are returned as a copy.
    static Commands drawn(auto draw) {
        const Ptr<DisplayCommand> start = frame_lists[0].commands;
        main_gfx_pointer = start;
        draw();
        Commands commands;
        for (Ptr<DisplayCommand> next = start; next != main_gfx_pointer.value(); ++next) commands.push_back(*next);
        return commands;
    }
    // Clearing first makes the figure take slot 0, which the tests read directly. The kind has to
    // be set before the load, whose result depends on it.
    static void load(Ptr<Character> figure, u8 kind) {
        tex3d_slots_clear();
        figure->kind = kind;
        tex3d_slot_load(figure);
    }
};

TEST_F(Strips, HaveRoomForEightFigures) {
    for (s32 i = 0; i < 8; ++i) {
        // Kind 33 makes the load answer -1, but the figure still holds slot 5: having a slot and
        // having strips are separate results.
        characters[u32(i)].kind = u8(i == 5 ? 33 : 34);
        EXPECT_EQ(tex3d_slot_load(characters + i), i == 5 ? -1 : 0);
        EXPECT_EQ(characters[u32(i)].strip_slot, i);
    }
    const Ptr<Character> ninth = GameMachine::scratch<Character>();
    EXPECT_EQ(tex3d_slot_load(ninth), -1);
    EXPECT_EQ(ninth->strip_slot, -1);
    // Without a slot, building and releasing answer -2. The -1 of the next release, of slot 3, is
    // the answer for a figure that had one.
    EXPECT_EQ(tex3d_build_display_list(ninth), -2);
    EXPECT_EQ(tex3d_slot_release(ninth), -2);

    EXPECT_EQ(tex3d_slot_release(characters + 3), -1);
    // Slot 3 is the one gap among eight, so the claim has to find it again.
    EXPECT_EQ(tex3d_slot_claim(ninth), 0);
    EXPECT_EQ(ninth->strip_slot, 3);
    ninth->kind = 59;
    tex3d_slots_clear();
    EXPECT_EQ(tex3d_slot_load(ninth), -1) << "nobody knows its corners";
    EXPECT_FALSE(strip_slots[0].owner);
}

TEST_F(Strips, GoWithTheBonesOfTheirJoint) {
    load(owner, 34);
    const Ptr<StripCorner> corner = GameMachine::scratch<StripCorner>();
    const Ptr<PosedVertex> vertex = GameMachine::scratch<PosedVertex>(0x100);
    // The shift is added to x alone, after the matrix: 10 becomes 9 with -1 and 11 with 1, while y
    // and z stay.
    const auto place = [&](std::array<s8, 3> from, float shift) {
        for (s32 i = 0; i < 3; ++i) corner->place[i] = from[size_t(i)];
        tex3d_transform_point_dx(corner, vertex->position, shift);
        return std::array<s16, 3>{vertex->position[0], vertex->position[1], vertex->position[2]};
    };
    matrix_start();
    EXPECT_EQ(place({10, 20, 30}, -1), (std::array<s16, 3>{9, 20, 30}));
    EXPECT_EQ(place({10, 20, 30}, 1), (std::array<s16, 3>{11, 20, 30}));
    current_matrix->translation->x = 0.3f;
    // -4 + 0.3 is -3.7; half added gives -3.2, which is cut to -3. Rounding to the nearest would
    // give -4.
    EXPECT_EQ(place({-4, 0, 0}, 0)[0], -3) << "-3.7 and a half, towards zero";

    // Both ends of a strip: corners of the bone before the joint and of the one behind it.
    owner->bones[Bone::right_shin].translation->z = 1000;
    tex3d_slot_draw(owner);
    const Ptr<PosedVertex> knee = strip_slots[0].posed[Strip::right_knee].vertices;
    // The shin alone was moved by 1000, so a z above 900 shows a corner that follows it, and one
    // below 100 a corner of the bone before the joint.
    for (const s32 behind : {0, 1, 4, 5, 8, 9, 12, 13}) EXPECT_GT(knee[behind].position[2], 900) << behind;
    for (const s32 before : {2, 3, 6, 7, 10, 11, 14, 15}) EXPECT_LT(knee[before].position[2], 100) << before;
    // The sixteen vertices are four quads of four. Neighbours repeat the two corners of their
    // common edge, and the pairs 13, 0 and 14, 3 close the ring; a difference here would be a gap
    // in the strip.
    for (const auto& [one, other] : {std::pair(1, 4), {2, 7}, {5, 8}, {6, 11}, {9, 12}, {10, 15}, {13, 0}, {14, 3}})
        for (s32 i = 0; i < 3; ++i) EXPECT_EQ(knee[one].position[i], knee[other].position[i]) << one;
}

TEST_F(Strips, AreDrawnAsTheirFigureWearsThem) {
    load(owner, 56);
    EXPECT_EQ(drawn([&] { tex3d_build_display_list(owner); }).size(), 54u);
    load(owner, 47);
    EXPECT_EQ(drawn([&] { tex3d_build_display_list_full(owner); }).size(), 111u);

    load(owner, 41);
    const Commands legs = drawn([&] { tex3d_build_display_list(owner); });
    load(owner, 36);
    EXPECT_EQ(drawn([&] { tex3d_build_display_list(owner); }), legs) << "they share one look";
    const u32 image = resident_a_ptr[0] + strip_images[0].offsets[0];
    // 64 x 16 half bytes are 512 bytes, loaded as 256 texels of 16 bits, hence the last index
    // 0x0FF. The tile ends at 63 and 15, which in quarter texels are 0xFC and 0x3C.
    const Commands texture{{0xFD500000, image},      {0xF5500000, 0x07000060}, {0xE6000000, 0},
                           {0xF3000000, 0x070FF200}, {0xE7000000, 0},          {0xF5400800, 0x00000060},
                           {0xF2000000, 0x000FC03C}};
    EXPECT_TRUE(std::ranges::search(legs, texture)) << "64 x 16 half bytes, repeated";
    EXPECT_EQ(legs[1], (DisplayCommand{0x01010020, strip_slots.address + 0x208}));

    load(owner, 44);
    const Commands arms = drawn([&] { tex3d_build_display_list_full(owner); });
    // Vertex indices are stored doubled, so these are the triangles 8, 9, 10 and 8, 10, 11.
    const DisplayCommand second_quad{0x06101214, 0x00101416};
    EXPECT_EQ(std::ranges::count(arms, second_quad), 2) << "the arms' alone";
}

TEST_F(Strips, ShadowsLieUnderBothFeet) {
    object_pool_init();
    const Ptr<ObjectSlot> slot = machine.character(player_role, {5000, 20, 5000});
    const Character& player = *slot->record.as<Character>();
    player.zone = 0;
    player.joints[Bone::left_foot] = Point{5010, 28, 5000};
    player.joints[Bone::right_foot] = Point{4990, 28, 5000};
    *player.hip = Point{5000, 110, 5000};
    ASSERT_TRUE(ground_shadow_spawn(slot));
    // The spawn tells only whether it succeeded; the new shadow is taken from the end of the draw
    // list.
    const Ptr<ObjectSlot> shadow = draw_tail;
    EXPECT_TRUE(drawn([&] { shadow->draw(shadow); }).empty()) << "before its first frame";

    // The update has to come before the draw, as it takes over the floors and the flag from the
    // player.
    const auto draw = [&](float left, float right, bool stairs) {
        player.left_floor = left;
        player.right_floor = right;
        player.flags = stairs ? Character::on_stairs : 0u;
        shadow->update(shadow);
        return drawn([&] { shadow->draw(shadow); });
    };
    const Commands flat = draw(20, 20, false);
    const u32 vertices = shadow_vertices.address;
    const Commands expected{{0xDA380003, fixed_identity_matrix.address},
                            {0xE200001C, 0xC81049D8},
                            {0xE7000000, 0},
                            {0xFA0000FF, 0x0A0A0AFF},
                            {0xFCFFFFFF, 0xFFFDF238},
                            {0xFD880007, 0x802B69B8},
                            {0xF5880200, 0x07000040},
                            {0xE6000000, 0},
                            {0xF4000000, 0x0701E03C},
                            {0xE7000000, 0},
                            {0xF5800200, 0x00000040},
                            {0xF2000000, 0x0003C03C},
                            {0x01008010, vertices},
                            {0x06000204, 0x00000406},
                            {0x06080A0E, 0x000A0C0E},
                            {0xE7000000, 0},
                            {0xE200001C, 0xC8112078},
                            {0xFC127FFF, 0xFFFFF238}};
    EXPECT_EQ(flat, expected);
    // Corners 0 to 3 belong to the left foot and 4 to 7 to the right. Their height comes from the
    // floor at 20, not from the feet at 28.
    const Ptr<Vertex> corners = shadow_vertices[0].vertices;
    EXPECT_EQ(corners[0].position[0], 5010 - shadow_shape->left->z) << "behind the left foot, as seen from the hip";
    EXPECT_EQ(corners[4].position[0], 4990 + shadow_shape->right->z);
    for (s32 i = 0; i < 8; ++i) EXPECT_EQ(corners[i].position[1], 20 + shadow_shape->middle->height) << i;

    EXPECT_EQ(draw(20, 20, true).size(), expected.size());
    EXPECT_EQ(draw(20, 40, true).size(), expected.size() + 5) << "on two steps";
    // The right foot's floor is kept relative to the left one's: 40 - 20 = 20.
    EXPECT_EQ(shadow->record.as<GroundShadow>()->right_floor->translation->y, 20);
}

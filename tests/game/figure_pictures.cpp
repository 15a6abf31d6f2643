/// Figures as one sees them.
#include "cartridge/models/model_block.hpp"
#include "game/camera/camera.hpp"
#include "game/characters/character_drawing.hpp"
#include "game/characters/shadows.hpp"
#include "game/characters/strips.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/math/bearings.hpp"
#include "tests/support/figures.hpp"
#include "tests/support/reference_pictures.hpp"

#include <cmath>
#include <numbers>

using namespace game;
using cartridge::Motion;
using Pixel = std::array<uint8_t, 3>;

/// Looks at a figure that stands on nothing, before a black sky.
struct FigurePictures : testing::Test {
    // The frame is drawn at the first address. The second is the block that segments 7 to 9 point
    // to, so a model address such as 0x07000400 means figure_block + 0x400.
    static constexpr u32 picture = 0x80500000, figure_block = 0x80708000;
    FigureMachine machine;
    TextMap map{"########", "#......#", "#..a...#", "#......#", "#......#", "########"};
    OffscreenScreen screen{guest::memory};
    // Static, because the routine put in place of gfx_submit captures nothing and has no fixture
    // to write to.
    static inline Ptr<DisplayCommand> world_list;

    FigurePictures() {
        map.load();
        depth_buffer = 0x80580000;
        target_frame_buffer = picture;
        whole_clears = 2;
        // The game calls lists by segmented address. The list at behind_everything's offset in
        // segment 1 becomes a bare end, so a call to it draws nothing and leaves the sky black.
        segment_1 = 0x8023A2C0;
        *Ptr<DisplayCommand>(segment_1 + (cartridge::behind_everything.address & 0xFFFFFF)) = gfx::end();
        segment_3 = segment_4 = segment_5 = segment_6 = segment_1;
        const LightSet<2>& lights = *stage_areas[0].lights;
        // Ambient and directed light add up to 80 + 175 = 255, so a face turned fully to the light
        // shows its own colour and one turned away shows 80/255 of it.
        light_colour_set(*lights.ambient, {80, 80, 80});
        light_colour_set(lights.lights[0], {175, 175, 175});
        light_direction_set(lights.lights[0], {60, 80, 80});
        cameras[0] = GameMachine::scratch<Camera>(0x1000);
        // Registers 4 and 6 carry the first and third arguments, here the list and its microcode.
        // The list is only remembered, for look() to run afterwards; if several triangle lists are
        // submitted, the last one counts.
        replace_routine(routines<gfx_submit>[0], [](u8*, trelix_context* c) {
            if (u32(c->r[6]) == triangle_microcode) world_list = Ptr<DisplayCommand>(u32(c->r[4]));
        });
    }
    // The routine table outlives the fixture, so a replacement left in it would reach the tests
    // that follow.
    ~FigurePictures() override { restore_routine(routines<gfx_submit>[0]); }
    void SetUp() override { screen.start(); }

    /// Wears a box on each bone, in a colour of its own.
    const Character& boxy(float heading) const {
        const Character& figure = machine.figure(player_role, map.at('a'), heading);
        player_records[0] = pointer_to(figure);
        const Ptr<Ptr<DisplayCommand>> models = GameMachine::scratch<Ptr<DisplayCommand>>(0x4000);
        // Bones count from 1 but the array of models from 0. Bone 1 has its list in models[0], at
        // 0x07000400, and its bytes are written to the same offset in figure_block.
        for (s32 bone = 1; bone <= s32(bone_model_count); ++bone) {
            models[bone - 1] = Ptr<DisplayCommand>(0x07000000 + u32(bone) * 0x400);
            write_box(figure_block, u32(bone) * 0x400, colour_of(bone));
        }
        figure.models = models;
        figure.detail = 2;
        figure.segment_7 = figure_block;
        figure.segment_8 = figure.segment_9 = figure.segment_7.value();
        show(figure);
        return figure;
    }
    // Red tells odd bones from even ones and green counts in steps of 15, so neighbours can't be
    // confused. Bone 3 gets F0 2D 30 with full alpha; green would leave its byte after bone 17.
    static u32 colour_of(s32 bone) { return u32(bone & 1 ? 0xF0 : 0x40) << 24 | u32(bone * 15) << 16 | 0x3000 | 0xFF; }

    /// A list that draws a cube around its bone's joint, and ends as it began.
    static void write_box(u32 block, u32 offset, u32 colour) {
        constexpr s16 half = 4;
        const Ptr<Vertex> vertices(block + offset + 0x100);
        // Colour comes out as primitive times shade, and alpha as one. The list has 13 commands of
        // eight bytes, 0x68 in all, and so ends before the vertices at 0x100. These are written
        // through the block's address but loaded through segment 7.
        std::vector<DisplayCommand> list{gfx::pipe_sync(), gfx::primitive_colour(colour),
                                         gfx::combine({gfx::primitive, gfx::zero, gfx::shade, gfx::zero},
                                                      {gfx::zero, gfx::zero, gfx::zero, gfx::one}, gfx::unchanged,
                                                      gfx::unchanged),
                                         gfx::load_vertices(Ptr<Vertex>(0x07000100 + offset), 24)};
        for (u32 face = 0; face < 6; ++face) {
            // Two faces share an axis, the negative side first. Face 3 has axis 1 and sign 1, with
            // u = 2 and v = 0 spanning it.
            const s32 axis = s32(face / 2), sign = face % 2 ? 1 : -1, u = (axis + 1) % 3, v = (axis + 2) % 3;
            for (s32 corner = 0; corner < 4; ++corner) {
                const Vertex& vertex = vertices[s32(4 * face) + corner];
                const s32 turn = sign > 0 ? corner : 3 - corner; // counterclockwise, as seen from outside
                vertex.position[axis] = s16(half * sign);
                // Turns 0 to 3 go round the square: (-u, -v), (+u, -v), (+u, +v), (-u, +v).
                vertex.position[u] = turn == 1 || turn == 2 ? half : s16(-half);
                vertex.position[v] = turn >= 2 ? half : s16(-half);
                // With lighting on, the colour bytes hold the normal as signed numbers: 120 on the
                // positive side, and 136, which is -120, on the negative one.
                for (s32 i = 0; i < 3; ++i) vertex.colour[i] = u8(i == axis ? 120 * sign : 0);
                vertex.colour[3] = 255;
            }
            const u32 first = 4 * face;
            list.push_back(gfx::triangles(first, first + 1, first + 2, first, first + 2, first + 3));
        }
        list.push_back(gfx::pipe_sync());
        list.push_back({0xFC127FFF, 0xFFFFF238});
        list.push_back(gfx::end());
        Ptr<DisplayCommand> next(block + offset);
        for (const DisplayCommand command : list) *next++ = command;
    }
    static void show(const Character& figure) {
        figure.slot->draw = callback<character_draw>;
        figure.slot->drawable = true;
        figure.slot->enable_bits = 0xFFFF;
        figure.slot->draw_key = 2;
        object_draw_list_insert(figure.slot, 2);
    }

    // The order matters: the eye and target must be set before the frame task builds its list, and
    // the list must have run before the picture is read. A later look overwrites the same frame
    // buffer and moves the eye that seen() works from.
    Picture look(Point from, Point to, const std::string& name) {
        player_eye.set(0, from);
        player_target.set(0, to);
        player_camera_angle = 30;
        render_frame_task();
        screen.run(world_list.address);
        Picture shown = screen.show(picture);
        if (std::getenv("KESTRUN_PICTURES")) save_picture(shown, name + ".png"); // to look at them
        return shown;
    }
    /// The pixel where the last look shows a place.
    static Pixel seen(const Picture& shown, Point place) {
        const Point eye = player_eye[0], target = player_target[0];
        const float distance = distance_between(eye, target);
        const Point ahead{(target.x - eye.x) / distance, (target.y - eye.y) / distance, (target.z - eye.z) / distance};
        const float flat = std::hypot(ahead.x, ahead.z);
        // This is the view direction crossed with the world's up, and up below is right crossed
        // with ahead. Both divide by the level part of the view, so one mustn't look straight up
        // or down.
        const Point right{-ahead.z / flat, 0, ahead.x / flat};
        const Point up{-ahead.y * ahead.x / flat, flat, -ahead.y * ahead.z / flat};
        const Point way{place.x - eye.x, place.y - eye.y, place.z - eye.z};
        const auto along = [&](Point axis) { return way.x * axis.x + way.y * axis.y + way.z * axis.z; };
        // Pixels per unit at the place's depth. Half the picture's height is 120 and half the
        // angle 15 degrees, which gives about 448 / depth; from the 413 units that look_at keeps,
        // a unit is some 1.08 pixels.
        const float scale = 120 / std::tan(player_camera_angle / 360 * std::numbers::pi_v<float>) / along(ahead);
        return shown.at(u32(160 + along(right) * scale), u32(120 - along(up) * scale));
    }
    Picture look_at(const Character& figure, float side) {
        const Point foot = *figure.position;
        return look({foot.x + 100 * side, foot.y + 110, foot.z + 400 * side}, {foot.x, foot.y + 90, foot.z},
                    side > 0 ? "figure_front" : "figure_back");
    }
};

TEST_F(FigurePictures, BonesCarryTheirModels) {
    const Character& figure = boxy(0.5f);
    FigureMachine::frame(figure);
    // The tolerance grows with the channel: a full 240 at light 0.85 must come within 38.8 of 204,
    // a dark channel within little more than 10.
    const auto expect_bone = [&](const Picture& shown, s32 bone, float light) {
        const Pixel pixel = seen(shown, figure.joints[bone]);
        for (u32 i = 0; i < 3; ++i) {
            const float full = float(colour_of(bone) >> (24 - 8 * i) & 0xFF);
            EXPECT_NEAR(pixel[i], full * light, 10 + full * 0.12f) << "bone " << bone << ", channel " << i;
        }
    };
    // From the front one sees the light's side, from behind the other one.
    const Picture front = look_at(figure, 1);
    for (const s32 bone : {Bone::left_shin, Bone::right_shin, Bone::left_foot, Bone::right_foot, Bone::left_forearm,
                           Bone::right_forearm, Bone::head, Bone::left_hand})
        expect_bone(front, bone, 0.85f);
    // From behind only the ambient light is left, 80 of 255.
    expect_bone(look_at(figure, -1), Bone::head, 80 / 255.0f);

    // One entry of the model array is exchanged, so just the head may vanish: its place shows the
    // black sky while the shin is still drawn as before.
    figure.models[Bone::head - 1] = no_bone_model;
    const Picture headless = look_at(figure, 1);
    EXPECT_EQ(seen(headless, figure.joints[Bone::head]), (Pixel{0, 0, 0}));
    expect_bone(headless, Bone::left_shin, 0.85f);
    figure.flags |= Character::hidden;
    EXPECT_EQ(seen(look_at(figure, 1), figure.joints[Bone::left_shin]), (Pixel{0, 0, 0}));
}

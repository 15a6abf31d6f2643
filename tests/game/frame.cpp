/*
 * Renders frames from objects and game state that the tests set up, and checks the display lists
 * that come out. The fixture swaps gfx_submit for a recorder, so render_frame_task leaves its two
 * lists in tasks: the world first, what goes over it second. Tests then search the lists for
 * single commands, walk them to the end or compare their text with a stored file. Matrices are
 * read from view_matrices[frame_parity], the set of the frame just rendered. tasks grows until it
 * is cleared, so drawn looks at its last two entries.
 */
#include "game/graphics/frame.hpp"

#include "game/camera/camera.hpp"
#include "game/events/overlay_object.hpp"
#include "game/graphics/display_list_text.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/math/matrix.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/objects/object_pool.hpp"
#include "game/stage/stages.hpp"
#include "game/two_d/fade.hpp"
#include "game/two_d/sprites.hpp"
#include "game/world/areas.hpp"
#include "game/world/character.hpp"
#include "tests/support/checkout.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <fstream>
#include <numbers>
#include <set>
#include <sstream>

using namespace game;

namespace game {

// Slots hold their draw routine as a callback, so each test routine has a guest address of its
// own, which the fixture enters into the function map.
void draw_thing(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80030010, draw_thing);
void draw_thing(Ptr<ObjectSlot> slot) { object_draw_model(slot->record.as<ModelRecord>()); }

void draw_sign(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80030020, draw_sign);
void draw_sign(Ptr<ObjectSlot> slot) { effect_draw_model(slot->record.as<EffectRecord>()); }

void draw_too_much(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80030030, draw_too_much);
void draw_too_much(Ptr<ObjectSlot> slot) {
    for (int i = 0; i < 10000; ++i) draw_sign(slot);
}

} // namespace game

struct SubmittedTask {
    Ptr<DisplayCommand> list;
    u32 bytes, microcode, flags;
};
// Outside the fixture because the recorder is a lambda without captures. It outlives each test, so
// the constructor has to empty it.
static std::vector<SubmittedTask> tasks;

struct Frames : testing::Test {
    GameMachine machine;

    Frames() {
        for (const RoutineEntry& routine : routines<draw_thing, draw_sign, draw_too_much>)
            trelix::add_function_to_map(routine.address, routine.function);
        // r4 to r7 carry the first four arguments in the MIPS calling convention. The task isn't
        // run; its list stays in guest memory for the test to read.
        replace_routine(routines<gfx_submit>[0], [](u8*, trelix_context* c) {
            tasks.push_back({Ptr<DisplayCommand>(u32(c->r[4])), u32(c->r[5]), u32(c->r[6]), u32(c->r[7])});
        });
        tasks.clear();

        screen_fade->level = 0;
        depth_buffer = 0x80000400;
        target_frame_buffer = 0x803B5000;
        segment_1 = 0x8023A2C0;
        segment_3 = 0x80243000;
        segment_4 = 0x80244000;
        segment_5 = 0x80245000;
        segment_6 = 0x80246000;
        segment_10 = 0x8024A000;
        player_mode_bits = one_player;
        current_areas[0].first = current_areas[0].second = -1;
        current_areas[1].first = current_areas[1].second = -1;
        player_eye.set(0, {0, 50, 200});
        player_eye.set(1, {500, 50, 0});
        for (u32 i = 0; i < 2; ++i) {
            cameras[i] = GameMachine::scratch<Camera>(0x1000 * i);
            const Point eye = player_eye[i];
            cameras[i]->position->x = eye.x;
            cameras[i]->position->z = eye.z;
            cameras[i]->yaw = i == 0 ? float(std::numbers::pi) : float(-std::numbers::pi / 2); // to the middle
        }
        object_pool_init();
    }
    ~Frames() override { restore_routine(routines<gfx_submit>[0]); }

    static Ptr<ObjectSlot> make(s16 kind, s16 layer, Callback<void(Ptr<ObjectSlot>)> draw) {
        const Ptr<ObjectSlot> slot = object_alloc(kind, not_updated, layer);
        slot->draw = draw;
        slot->enable_bits = 0xFF00;
        slot->drawable = 1;
        return slot;
    }
    // One object for each of the two lists. The model addresses are segmented: 0x01000918 is
    // offset 0x918 in segment 1, which the constructor has set.
    static void make_scene() {
        const auto thing = make(1, 2, callback<draw_thing>)->record.as<ModelRecord>();
        thing->model = Ptr<DisplayCommand>(0x01000918);
        object_matrix_build(thing);
        const auto sign = make(2, overlay_layer, callback<draw_sign>)->record.as<EffectRecord>();
        sign->model = Ptr<DisplayCommand>(0x01000040);
        effect_matrix_build(sign);
    }

    /// The commands of the last frame's first list that begin so.
    static std::vector<DisplayCommand> drawn(u32 w0, u32 mask = 0xFFFFFFFF) {
        std::vector<DisplayCommand> found;
        // A frame submits two tasks, so its first list is next to last. With fewer than two the
        // unsigned subtraction wraps round, and at() throws instead of reading outside the vector.
        const SubmittedTask& task = tasks.at(tasks.size() - 2);
        for (u32 i = 0; i < task.bytes / sizeof(DisplayCommand); ++i) {
            const DisplayCommand command = task.list[s32(i)];
            if ((command.w0 & mask) == w0) found.push_back(command);
        }
        return found;
    }
};

/// Display lists as text: a command a line, its words and what they mean.
class DisplayListText {
public:
    /// Adds a list under a heading, and after it the lists of the game's data that it calls, each once.
    void add(const std::string& heading, Ptr<DisplayCommand> list) {
        text += heading + '\n';
        std::set<u32> called;
        for (;; ++list) {
            const DisplayCommand command = *list;
            char words[24];
            std::snprintf(words, sizeof words, "  %08X %08X  ", command.w0, command.w1);
            text += words + meaning(command) + '\n';
            if (command == gfx::end()) break;
            if (command.w0 >> 24 == 0xDE) called.insert(command.w1 | guest::memory_start);
        }
        text += '\n';
        // The list is marked as written before add goes into it, so neither a second caller nor a
        // list that leads back to itself prints it again. The set lasts as long as the object:
        // what both frames call is printed once.
        for (const u32 address : called)
            if (address < first_model && written.insert(address).second) {
                char name[16];
                std::snprintf(name, sizeof name, "list %08X", address);
                add(name, Ptr<DisplayCommand>(address));
            }
    }

    std::string text;

private:
    static constexpr u32 first_model = 0x80140000; // behind the game's data
    std::set<u32> written;                         // lists
};

// After a change that is meant: KESTRUN_ACCEPT=1 ./test -R Frames.Golden, and read the difference.
TEST_F(Frames, Golden) {
    DisplayListText text;
    const auto add_frame = [&](const std::string& title) {
        render_frame_task();
        ASSERT_EQ(tasks.size(), 2u);
        const char* const names[]{"the world", "over it"};
        for (u32 i = 0; i < 2; ++i) {
            const auto& [list, bytes, microcode, flags] = tasks[i];
            text.add(title + ", " + names[i] + ": microcode " + std::to_string(microcode) + ", flags " +
                         std::to_string(flags) + ", " + std::to_string(bytes / 8) + " commands",
                     list);
        }
        tasks.clear();
    };
    make_scene();
    game_mode_bits = mode_title;
    add_frame("First frame, on the title");

    whole_clears = 2;
    game_mode_bits = mode_play;
    player_mode_bits = two_players;
    fog_colour->red = 255;
    fog_colour->blue = 128;
    add_frame("A later one, with two players");

    const std::string file = source_path("tests/game/data/frames.txt");
    // Accepting writes the new text and then compares it with itself. The unnamed stream closes
    // the file at the end of the statement, so the read below finds it complete.
    if (std::getenv("KESTRUN_ACCEPT")) std::ofstream(file) << text.text;
    std::ostringstream expected;
    expected << std::ifstream(file).rdbuf();
    EXPECT_EQ(text.text, expected.str());
}

/// The renderer reads it meanwhile.
TEST_F(Frames, NothingThatWasHandedOverIsWrittenAgain) {
    make_scene();
    game_mode_bits = mode_play;
    // Takes the place of the recorder, so tasks stays empty here. The matrices are overwritten as
    // soon as the first list is submitted; work on the second list that still wrote to them would
    // leave other bytes than 0xAA.
    replace_routine(routines<gfx_submit>[0], [](u8*, trelix_context* c) {
        if (u32(c->r[6]) == triangle_microcode) // the first list
            fill_memory((view_matrices + s32(frame_parity)).address, 0xAA, sizeof(ViewMatrices));
    });
    render_frame_task();
    for (const u8 byte : view_matrices[frame_parity].bytes) ASSERT_EQ(byte, 0xAA);
}

// Place 0 is the whole screen, 1 and 2 are its halves and 3 to 6 its quarters. Halves keep the
// width at half the height, which doubles the aspect from 4/3 to 8/3. Three players get four
// quarters too; a screen or the title has one view whatever the players.
TEST_F(Frames, ViewsShareTheScreen) {
    const float normal = 4.0f / 3, wide = 8.0f / 3;
    const struct {
        const char* name;
        u16 mode;
        // Bits, not a count: 4 stands for three players and 8 for four.
        u8 players;
        std::vector<u32> places;
        float aspect;
    } cases[]{
        {"one player", mode_play, 1, {0}, normal},
        {"two players", mode_play, 2, {1, 2}, wide},
        {"three players", mode_play, 4, {3, 4, 5, 6}, normal},
        {"four players", mode_event, 8, {3, 4, 5, 6}, normal},
        {"a screen over a match", mode_play | mode_screen, 8, {0}, normal},
        {"the title", mode_title, 2, {0}, normal},
    };
    for (const auto& c : cases) {
        game_mode_bits = c.mode;
        player_mode_bits = c.players;
        render_frame_task();
        const auto ports = drawn(0xDC080008), scissors = drawn(0xED000000, 0xFF000000);
        ASSERT_EQ(ports.size(), c.places.size()) << c.name;
        ASSERT_EQ(scissors.size(), c.places.size()) << c.name;
        for (u32 i = 0; i < ports.size(); ++i) {
            const u32 place = c.places[i];
            EXPECT_EQ(ports[i].w1, (viewports + s32(place)).address) << c.name << i;
            const ViewArea& area = view_areas[place];
            // Scissor edges are in quarter pixels, x from bit 12 and y in the low 12 bits: an edge
            // at 230 is stored as 920. The shift keeps the bits above x, so those have to be zero
            // too.
            EXPECT_EQ(scissors[i].w1 >> 12, u32(area.right * 4)) << c.name << i;
            EXPECT_EQ(scissors[i].w1 & 0xFFF, u32(area.bottom * 4)) << c.name << i;

            const auto projection = GameMachine::scratch<FloatMatrix>(0x4000);
            fixed_to_float_matrix(projection, pointer_to(view_matrices[frame_parity].projections[i]));
            // A perspective matrix has the cotangent of half the angle at (1, 1) and the same
            // divided by the aspect at (0, 0), so the ratio is the aspect. Fixed point rounds
            // both.
            EXPECT_NEAR((*projection)(1, 1) / (*projection)(0, 0), c.aspect, 0.001) << c.name << i;
        }
    }
}

/// Effects may be drawn after the marks of a view.
TEST_F(Frames, WhatFollowsMarksOverAViewStaysInIt) {
    game_mode_bits = mode_play;
    const struct {
        u8 players, view;
        u32 place;
    } cases[]{{2, 0, 1}, {2, 1, 2}, {4, 2, 5}, {8, 3, 6}};
    for (const auto& c : cases) {
        player_mode_bits = c.players;
        view_index = c.view;
        // No frame is rendered here. Both calls move main_gfx_pointer on, so index -1 is the last
        // command they wrote.
        main_gfx_pointer = frame_lists[0].commands;
        gfx_begin_2d(main_gfx_pointer);
        gfx_end_2d(main_gfx_pointer);
        const DisplayCommand last = main_gfx_pointer[-1];
        const ViewArea& area = view_areas[c.place];
        EXPECT_EQ(last.w0, 0xED000000 | u32(area.left * 4) << 12 | u32(area.top * 4)) << c.place;
        EXPECT_EQ(last.w1, u32(area.right * 4) << 12 | u32(area.bottom * 4)) << c.place;
    }
}

TEST_F(Frames, SkippedAndFadedFrames) {
    make_scene();
    game_mode_bits = mode_title;
    // Lasts for one frame: nothing resets it here, yet the frames below are submitted. A skipped
    // frame doesn't turn the parity either.
    skip_next_frame = true;
    render_frame_task();
    EXPECT_TRUE(tasks.empty());
    EXPECT_EQ(frame_parity, 0u);

    const struct {
        u8 fade;
        u32 commands;
    } cases[]{{0, 18}, {128, 18}, {129, 3}};
    for (const auto& c : cases) {
        screen_fade->level = c.fade;
        render_frame_task();
        EXPECT_EQ(tasks.back().bytes / 8, c.commands) << int(c.fade);
    }
    EXPECT_EQ(frame_parity, 1u);
    EXPECT_EQ(tasks.size(), 6u);
}

TEST_F(Frames, Backgrounds) {
    fog_colour->red = 0xF8;
    fog_colour->green = 0x84;
    fog_colour->blue = 0x0B;
    title_background = 0x12345678;
    // Each part loses its low three bits, so 0x84 becomes 16. The 16-bit pixel 0xFC03 stands there
    // twice because a fill colour covers two pixels.
    constexpr u32 fog = 0xFC03FC03, black = 0x00010001; // 31, 16, 1 and opaque
    const struct {
        const char* name;
        u16 mode;
        // Stored into the flags as 0 or 1. Fog gives way to black when both areas are closed; one
        // isn't enough.
        bool first_closed, second_closed;
        u32 colour;
    } cases[]{
        {"play", 0x0100, false, false, fog},
        {"event", 0x0800, false, false, fog},
        {"screen", 0x0200, false, false, black},
        {"title", 0x0400, false, false, 0x12345678},
        {"one of two areas", 0x0100, true, false, fog},
        {"both areas", 0x0100, true, true, black},
    };
    current_areas[0].first = 3;
    current_areas[0].second = 5;
    for (const auto& c : cases) {
        whole_clears = 2; // the first frames after a screen clear its border too
        game_mode_bits = c.mode;
        stage_areas[3].flags = c.first_closed;
        stage_areas[5].flags = c.second_closed;
        render_frame_task();
        EXPECT_EQ(drawn(0xF7000000).at(1).w1, c.colour) << c.name;
    }
}

TEST_F(Frames, Cameras) {
    event_eye.set(0, {10, 20, 30});
    event_target.set(0, {40, 20, 90});
    player_target.set(0, {0, 40, 0});
    event_camera_angle = 35;
    // With the area closed the far plane is at 5500. The last case clears the flag and gets 10000;
    // nothing closes the area again, so that case has to stay last.
    stage_areas[0].flags = Area::closed;
    const struct {
        const char* name;
        u16 mode;
        bool event;
        float angle, near, far;
        Point eye, target;
    } cases[]{
        {"player", mode_play, false, 50, 10, 5500, {0, 50, 200}, {0, 40, 0}},
        {"event during play", mode_play, true, 35, 12, 5500, {10, 20, 30}, {40, 20, 90}},
        {"event", mode_event, false, 35, 12, 5500, {10, 20, 30}, {40, 20, 90}},
        {"fixed", mode_title, false, 50, 12, 5500, {0, 0, 200}, {0, 0, 0}},
        {"player in fog", mode_play, false, 50, 10, 10000, {0, 50, 200}, {0, 40, 0}},
    };
    const auto expected = GameMachine::scratch<FixedMatrix>(0x4000);
    // Compares bit for bit, without room for rounding, so the numbers in the cases have to be the
    // very floats the renderer uses.
    const auto expect_same = [&](const FixedMatrix& matrix, const std::string& name) {
        for (u32 i = 0; i < 16; ++i) {
            EXPECT_EQ(matrix.whole[i], expected->whole[i]) << name << i;
            EXPECT_EQ(matrix.fraction[i], expected->fraction[i]) << name << i;
        }
    };
    for (const auto& c : cases) {
        if (c.far > 5500) stage_areas[0].flags = 0;
        game_mode_bits = c.mode;
        event_camera_on = c.event;
        render_frame_task();
        const ViewMatrices& matrices = view_matrices[frame_parity];
        const auto normalisation = GameMachine::scratch<u16>(0x5000);
        // Fills expected, which the view below uses again, so the projection has to be compared
        // before that.
        build_perspective_matrix(expected, normalisation, c.angle, 1.3333334f, c.near, c.far, 1);
        expect_same(matrices.projections[0], std::string(c.name) + " projection ");
        EXPECT_EQ(drawn(0xDB0E0000).at(0).w1, *normalisation) << c.name;
        build_look_at_matrix(expected, c.eye.x, c.eye.y, c.eye.z, c.target.x, c.target.y, c.target.z, 0, 1, 0);
        expect_same(matrices.views[0], std::string(c.name) + " view ");
    }
}

TEST_F(Frames, ViewPointsAndLights) {
    const auto player = GameMachine::scratch<Character>(0x4000);
    player_records[0] = player;
    player->position->y = 100;
    player_view_angle = 42;
    player_eye_set(10, 150, 20, 1);
    EXPECT_EQ(player_eye.y[1], 150);
    EXPECT_EQ(start_eyes[0].y, 50);
    EXPECT_EQ(player_camera_angle, 42);

    player_target_set(10, 0, 21, 1);
    EXPECT_EQ(player_target.x[1], 10);
    // Eye 1 is at x 10 and z 20 since the call above. A target right below it would make the
    // direction of view parallel to the up vector, so x moves on by 1.
    player_target_set(10, 0, 20, 1);
    EXPECT_EQ(player_target.x[1], 11) << "the camera can't look straight down";
    EXPECT_EQ(player_target.z[1], 20);

    // The offset is added to the turn: 1 + 1 gives light 0 the angle 2, and -1 + 1 gives light 1
    // the angle 0, with sine 0 and cosine 1. 127 times the cosine of 2 is -52.85, cut to -52.
    light_angle_offset = 1;
    light_turn(1, 0);
    light_turn(-1, 5);
    const auto direction = [](u32 light) {
        const auto& bytes = turning_lights[light].lights[0].direction;
        return std::array<int, 3>{bytes[0], bytes[1], bytes[2]};
    };
    EXPECT_EQ(direction(0), (std::array{115, 90, -52})); // 127 times the sine and cosine of 2
    EXPECT_EQ(direction(1), (std::array{0, 90, 127}));
}

TEST_F(Frames, LinesEndAtTheBarsOfScenes) {
    game_mode_bits = mode_event;
    scenes_have_bars = 1u;
    render_frame_task();
    // The lower edge, in pixels, of the last scissor command in the list, as each one found
    // replaces the one before; 0 if there is none.
    const auto bottom_of = [](const SubmittedTask& task) {
        u32 bottom = 0;
        for (u32 i = 0; i < task.bytes / sizeof(DisplayCommand); ++i)
            if (const DisplayCommand command = task.list[s32(i)]; command.w0 >> 24 == 0xED)
                bottom = (command.w1 & 0xFFF) / 4;
        return bottom;
    };
    EXPECT_EQ(bottom_of(tasks.at(0)), 230u);
    EXPECT_EQ(bottom_of(tasks.at(1)), 212u);
}

TEST_F(Frames, HaveBothBuffersAndNothingMore) {
    game_mode_bits = mode_title;
    const auto sign = make(2, 2, callback<draw_too_much>)->record.as<EffectRecord>();
    sign->model = Ptr<DisplayCommand>(0x01000040);
    make(2, overlay_layer, callback<draw_sign>);
    const Ptr<DisplayCommand> behind(frame_lists.address + sizeof(FrameLists) * frame_lists.count);
    const DisplayCommand mark{0xAAAAAAAA, 0xBBBBBBBB};
    *behind = mark;
    // The parity starts at 0 and turns before the lists are built, so the first frame begins in
    // buffer 1 and the second in buffer 0.
    for (const u32 first : {1u, 0u}) {
        SCOPED_TRACE(first);
        tasks.clear();
        render_frame_task();
        ASSERT_EQ(tasks.size(), 2u);
        EXPECT_TRUE(tasks[0].list == frame_lists[first].commands);

        u32 count = 0, matrices = 0, models = 0;
        for (const SubmittedTask& task : tasks) {
            // Neither value is the end command, so the loop is entered. When it stops, before
            // holds the command ahead of the end, which has to be the full sync.
            DisplayCommand before = gfx::nothing(), command = gfx::nothing();
            for (Ptr<DisplayCommand> place = task.list; command != gfx::end(); ++count) {
                before = std::exchange(command, *place++);
                // 0xDE010000 goes on in another list without coming back, so the walk follows it.
                // Calls of models count as one command and aren't entered.
                if (command.w0 == 0xDE010000) place = Ptr<DisplayCommand>(command.w1);
                // A matrix load and the call of its model have to be left out together when the
                // room ends, or the two counts differ.
                matrices += command.w0 == 0xDA380003;
                models += command == gfx::call(sign->model);
            }
            EXPECT_EQ(before, gfx::full_sync());
        }
        // The right side is the room of the buffers together, less closing_commands for each.
        EXPECT_GT(count, frame_lists.count * (frame_lists[0].commands.count - closing_commands));
        EXPECT_EQ(models, matrices) << "a model without its matrix";
        EXPECT_EQ(*behind, mark);
    }
}

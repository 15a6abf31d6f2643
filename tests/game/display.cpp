/// The head-up display and the map of the pause screen: what they show of the game's state, and how that looks.
#include "game/hud/display.hpp"
#include "game/camera/camera.hpp"
#include "game/enemies/opponent.hpp"
#include "game/hud/ammunition.hpp"
#include "game/hud/area_map.hpp"
#include "game/hud/life_bars.hpp"
#include "game/hud/target_marks.hpp"
#include "game/hud/weapon_box.hpp"
#include "game/player/action_button.hpp"
#include "game/two_d/fade.hpp"
#include "game/world/character_states.hpp"
#include "game/world/placements.hpp"
#include "game/world/things.hpp"
#include "game/world/weapons.hpp"
#include "tests/support/game_screen.hpp"
#include "tests/support/picture_sheet.hpp"
#include "tests/support/stage_play.hpp"

using namespace game;

namespace {

// Each test begins on map 0, after 60 steps of play, so the player's record and the display are
// already set up.
class Display : public testing::Test {
protected:
    StagePlay play;
    Display() {
        play.leave_out_stories();
        play.start(0);
        play.step(60);
    }
    // The record is looked up anew on each call. Tests write through it although it is const,
    // because its fields stand for places in the game's memory.
    static const Character& wren() { return *player_records[0]; }
    // The type of the member knows its offset, which is added to the player's record. That lets a
    // table hold the counters of different weapons as plain byte pointers.
    template <auto Rounds> static Ptr<u8> counter_of() {
        return player_records[0].as<u8>() + s32(std::remove_cvref_t<decltype(wren().*Rounds)>::offset);
    }
    /// For the detector, in the player's area.
    static void hide_something() {
        // Uses the last of the 84 props. Its memory of 7 ties it to stage_progress->props[7],
        // through which a test can say that it was taken.
        const Prop& thing = GlobalArray<0x801B2780, Prop, 84>()[83];
        thing.role = s16(prop_thing);
        thing.behaviour = u16(PropPlacement::is_damaged);
        thing.kind = 10;
        thing.flags = u8(PropPlacement::hears_messages);
        thing.memory = 7;
        thing.area = wren().area.value();
    }
};

} // namespace

TEST_F(Display, ContactSheet) {
    GameScreen screen;
    screen.start();
    PictureSheet sheet(3);
    // Counts the clears of this one step only, then adds the finished picture to the sheet.
    const auto look = [&] {
        whole_clears = 0;
        play.step(1);
        sheet.add(screen.show(StagePlay::frame));
    };
    stage_progress->items[StageProgress::shots_of_weapon_1] = 4;
    stage_progress->items[StageProgress::shots_of_weapon_2] = 16;
    stage_progress->items[StageProgress::shots_of_weapon_3] = 4;
    stage_progress->items[StageProgress::shots_of_weapon_20] = 7;
    stage_progress->items[8] = 1;
    wren().repeater_rounds = 30;
    wren().scatter_gun_rounds = 8;
    for (const u8 weapon : {0, 1, 2, 3, 20}) {
        wren().weapon = weapon;
        play.step(2);
        // One shot less and 15 more steps, so that the launcher is shown some time after firing
        // and not at rest.
        if (weapon == Weapon::launcher) {
            --stage_progress->items[StageProgress::shots_of_weapon_3];
            play.step(15);
        }
        look();
    }
    // What the others find is put there by hand.
    const auto look_at_marks = [&](auto set) {
        // Only the display is updated, the game itself stands still and can't overwrite what was
        // set. Setting it again before each of the 12 updates also lets things move, such as the
        // enemy by 2 a frame.
        for (int frame = 0; frame < 12; ++frame) {
            set(frame);
            hud_object_update(null);
        }
        whole_clears = 0;
        render_frame_task();
        sheet.add(screen.show(StagePlay::frame));
    };
    const Point here = *wren().position;
    const Character& enemy = characters[5];
    const Prop& thing = *GameMachine::scratch<Prop>();
    thing.size->x = thing.size->z = 40;
    thing.size->y = 90;
    look_at_marks([&](int frame) {
        *enemy.hip = {here.x + 150 + 2.0f * float(frame), 100, here.z + 300};
        cameras[0]->locked = pointer_to(enemy);
    });
    look_at_marks([&](int frame) {
        // The lock of the picture before would otherwise still be there, as all of them share one
        // state.
        cameras[0]->locked = null;
        wren().intents |= Character::has_aimed;
        locked_targets[0] = pointer_to(enemy);
        *enemy.hip = {here.x + 150, 100, here.z + 300};
        *thing.position = {here.x - 150, 0, here.z + 300 + float(frame)};
        aimed_bodies[0] = pointer_to(thing).as<Body>();
    });
    look_at_marks([&](int) {
        wren().intents.clear(Character::has_aimed);
        aimed_bodies[0] = null;
        // The thing is a scratch record without a matrix. It gets a copy of the current one, with
        // its own position as the translation.
        matrix_start();
        copy(thing.matrix, current_matrix);
        copy(thing.matrix->translation, thing.position);
        usable_things[0] = pointer_to(thing).as<Body>();
        opponent_present = 1;
        opponent = pointer_to(enemy);
        opponent_mind->health = 60;
        opponent_kinds[opponent_mind->kind].health = 100;
        // Put back to 900 before each update, so the picture catches the bar on its way down and
        // not at its end.
        shown_life[1] = 900;
        cameras[0]->mode = Camera::at_gun;
    });
    look_at_marks([&](int frame) {
        usable_things[0] = null;
        opponent_present = 0;
        cameras[0]->mode = Camera::glides;
        wren().weapon = 0;
        wren().health = 20;
        hide_something();
        shown_life[0] = 600;
        // Frames 10 and 11 leave two updates after the shot, which is how long ShotsThrowCasings
        // finds the hand gun needs until its casing flies.
        if (frame == 10) --wren().hand_gun_rounds;
    });
    expect_reference_picture(sheet.sheet(), "display.png");
}

/// A pointer over what is low in the picture has colours of its own, which the lines after it must not look up.
TEST_F(Display, PointersLeaveTheLinesOfMarksAsTheyAre) {
    const Point ahead = player_target[0];
    // Three projections make the three marks that are counted at the end.
    for (int frame = 0; frame < 3; ++frame) hud_target_project(0, fire_marks, ahead.x, ahead.y, ahead.z);
    // Moves each mark low into the picture, where a pointer is drawn over it.
    for (s32 place = 0; place < TargetMarks::places; ++place) fire_marks->ys[place] = 220.0f;
    mark_pointer->palette = StagePlay::scratch<u16>(0x8000);
    // Drawing is turned to a fresh list, so that the commands of this one call can be walked from
    // start to end.
    const Ptr<DisplayCommand> start = StagePlay::scratch<DisplayCommand>();
    main_gfx_pointer = start;
    hud_draw_fire_marks(0);
    u32 image = 0, lookup = 0, lines = 0, pointers = 0;
    // A rectangle is drawn with whatever was set before it, so the walk keeps the latest lookup
    // and image. The image tells the lines of a mark from its pointer.
    for (Ptr<DisplayCommand> place = start; place < main_gfx_pointer.value(); ++place) {
        const DisplayCommand command = *place;
        if (command.w0 == 0xE3001001) lookup = command.w1;
        if (command.w0 >> 24 == 0xFD) image = command.w1;
        if (command.w0 >> 24 != 0xE4) continue;
        const bool is_line = image == rect_sprite->texels.value().address;
        ++(is_line ? lines : pointers);
        if (is_line) {
            EXPECT_EQ(lookup, 0u) << lines;
        }
    }
    // Eight lines for each mark. The counts also make sure that the check in the loop was reached
    // at all.
    EXPECT_EQ(lines, 3 * 8u);
    EXPECT_EQ(pointers, 3u);
}

// --- life ------------------------------------------------------------------------------------------------------------

TEST_F(Display, LifeDrainsAndFills) {
    // Each case starts where the last one ended, in tenths of a point. The scratch goes from 1000
    // to 980 by 1 in 20 frames, death from 600 to 0 by 40 in 15, and the remedy from 0 to 1000 by
    // 20 in 50. A health of -5 counts as 0.
    const struct {
        const char* name;
        s8 health;
        s32 first_step, frames; // until it is shown as it is
    } cases[]{
        {"a scratch", 98, -1, 20},
        {"a blow", 60, -25, 16},
        {"dead", -5, -40, 15},
        {"a remedy", 100, 20, 50},
    };
    for (const auto& [name, health, first_step, frames] : cases) {
        wren().health = health;
        const s32 before = shown_life[0];
        hud_object_update(null);
        EXPECT_EQ(shown_life[0] - before, first_step) << name;
        // The first update is done already, so the value must be reached on exactly the last of
        // the frames, neither sooner nor later.
        for (s32 i = 1; i < frames; ++i) {
            EXPECT_NE(shown_life[0], std::max<s32>(health, 0) * 10) << name << " took " << i;
            hud_object_update(null);
        }
        EXPECT_EQ(shown_life[0], std::max<s32>(health, 0) * 10) << name;
    }
    wren().health = 30;
    // While he is struck the bar waits at 1000, though a health of 30 would mean 300.
    wren().state = s16(PlayerState::is_struck);
    hud_object_update(null);
    EXPECT_EQ(shown_life[0], 1000) << "not before he has got over it";
}

// --- rounds ----------------------------------------------------------------------------------------------------------

TEST_F(Display, ShotsThrowCasings) {
    // The rounds of the quiet gun are counted among the items of the stage, those of the other
    // three in the player's record.
    const struct {
        u8 weapon;
        Ptr<u8> counter;
        s32 frames; // until the casing flies
    } cases[]{
        {Weapon::hand_gun, counter_of<&Character::hand_gun_rounds>(), 2},
        {Weapon::repeater, counter_of<&Character::repeater_rounds>(), 1},
        {Weapon::scatter_gun, counter_of<&Character::scatter_gun_rounds>(), 15},
        {Weapon::quiet_gun, Ptr<u8>(stage_progress->items) + s32(StageProgress::shots_of_weapon_20), 2},
    };
    const AmmoGauge& gauge = ammo_gauges[0];
    // A casing flies while it has both a speed and frames left.
    const auto flying = [] {
        s32 count = 0;
        for (s32 i = 0; i < casings_of_player; ++i)
            count += gauge_casings[u32(i)].speed_x != 0 && gauge_casings[u32(i)].frames > 0;
        return count;
    };
    for (const auto& [weapon, counter, frames] : cases) {
        // Casings left by the weapon before would be counted as well.
        for (s32 i = 0; i < casings_of_player; ++i) gauge_casings[u32(i)].speed_x = gauge_casings[u32(i)].frames = 0;
        *counter = 5;
        wren().weapon = weapon;
        // The gauge has to see 5 rounds first. It takes the step from 5 to 4 as a shot, not the
        // number itself.
        hud_update_ammo(0);
        EXPECT_EQ(gauge.rounds, 5);
        ASSERT_TRUE(gauge.chamber);
        *counter = 4;
        // For the scatter gun that is 14 updates without a casing, and the 15th throws it.
        for (s32 frame = 1; frame < frames; ++frame) {
            hud_update_ammo(0);
            EXPECT_EQ(flying(), 0) << int(weapon) << " in frame " << frame;
        }
        hud_update_ammo(0);
        EXPECT_EQ(flying(), 1) << int(weapon);
        EXPECT_EQ(gauge.rounds, 4);
        // Ten updates are enough for the casing to vanish and the gauge to be ready for the next
        // weapon.
        for (s32 frame = 0; frame < 10; ++frame) hud_update_ammo(0);
        EXPECT_EQ(gauge.state, AmmoGauge::ready) << int(weapon);
        EXPECT_TRUE(gauge.chamber) << "the next one has moved up";
        EXPECT_EQ(flying(), 0);
    }
}

TEST_F(Display, ReloadingDropsTheMagazine) {
    const AmmoGauge& gauge = ammo_gauges[0];
    wren().weapon = Weapon::hand_gun;
    wren().hand_gun_rounds = 3;
    hud_update_ammo(0);
    wren().intents |= Character::reloads;
    wren().hand_gun_rounds = 0;
    // After five updates the magazine has dropped by at least its own height, yet the gauge still
    // holds the old number and not the 0 of the player's record.
    for (int frame = 0; frame < 5; ++frame) hud_update_ammo(0);
    EXPECT_EQ(gauge.state, AmmoGauge::drops_magazine);
    EXPECT_EQ(gauge.rounds, 3) << "they are seen while they fall";
    EXPECT_GE(gauge.offset, gauge.height);
    wren().hand_gun_rounds = 8;
    // The new rounds come in while he still reloads. The gauge has to be back at offset 0 one
    // update after the intent is cleared.
    for (int frame = 0; frame < 12; ++frame) hud_update_ammo(0);
    wren().intents.clear(Character::reloads);
    hud_update_ammo(0);
    EXPECT_EQ(gauge.rounds, 8);
    EXPECT_EQ(gauge.offset, 0);
}

// --- the detector ----------------------------------------------------------------------------------------------------

TEST_F(Display, DetectorSoundsTwice) {

    static constexpr u16 alarm_sound = 96;
    // Forgets earlier sounds but not how far the alarm has got, so the calls below follow one
    // another: one alarm within 14 frames, the second in the 15th, then 50 frames of silence.
    const auto alarms_in = [](int frames) {
        StagePlay::sounds.clear();
        for (int i = 0; i < frames; ++i) hud_draw_alert();
        return std::ranges::count(StagePlay::sounds, alarm_sound);
    };
    hide_something();

    stage_progress->items[8] = 0;
    EXPECT_EQ(alarms_in(20), 0) << "he has none";
    stage_progress->items[8] = 1;
    EXPECT_EQ(alarms_in(14), 1);
    EXPECT_EQ(alarms_in(1), 1);
    EXPECT_EQ(alarms_in(50), 0);
    // This is the memory of the hidden prop. One frame with it taken, and once it is back the two
    // alarms start over.
    stage_progress->props[7] = 4;
    EXPECT_EQ(alarms_in(1), 0) << "it was taken";
    stage_progress->props[7] = 0;
    EXPECT_EQ(alarms_in(15), 2) << "another one";
}

// --- marks -----------------------------------------------------------------------------------------------------------

/// Where the matrices of a view put a point that the renderer draws.
static std::array<float, 2> drawn_at(u32 view, u32 place, Point point) {
    // Follows a point through the view and then the projection, as a row times a matrix. Dividing
    // by the fourth number gives its place in the view, which the viewport turns into quarters of
    // a pixel: 640 is column 160. The picture counts downwards, so y is subtracted.
    const ViewMatrices& matrices = view_matrices[frame_parity];
    std::array<float, 4> at{point.x, point.y, point.z, 1};
    for (const Ptr<FixedMatrix> fixed :
         {pointer_to(matrices.views[s32(view)]), pointer_to(matrices.projections[s32(view)])}) {
        const Local<FloatMatrix> matrix;
        fixed_to_float_matrix(matrix, fixed);
        std::array<float, 4> next{};
        for (u32 row = 0; row < 4; ++row)
            for (u32 column = 0; column < 4; ++column) next[column] += at[row] * (*matrix)(row, column);
        at = next;
    }
    const Viewport& viewport = viewports[place];
    return {(viewport.centre[0] + at[0] / at[3] * viewport.scale[0]) / 4,
            (viewport.centre[1] - at[1] / at[3] * viewport.scale[1]) / 4};
}

TEST_F(Display, StandsInEachPlayersView) {
    for (const u32 players : {1u, 2u, 4u}) {
        play.start(players == 1 ? 0 : 64, players);
        play.step(20);
        // Place 0 is the view of a single player, 1 and 2 belong to two players, and 3 to 6 to
        // four.
        const u32 first_place = players == 1 ? 0 : players == 2 ? 1 : 3;
        for (u32 player = 0; player < players; ++player) {
            ASSERT_TRUE(player_records[player]) << players;
            const Point eye = player_eye[player], ahead = player_target[player];
            // About twice as far off as the point he looks at, and moved aside on each axis. A
            // point in the middle of the view would hide a wrong scale or a wrong sign.
            const Point target{eye.x + (ahead.x - eye.x) * 2 + 20, ahead.y + 30, eye.z + (ahead.z - eye.z) * 2 + 15};
            hud_target_project(s32(player), look_marks, target.x, target.y, target.z);
            // The marks of all players lie in one array, with a stretch of TargetMarks::places for
            // each of them.
            const s32 place = s32(player) * TargetMarks::places + look_marks->newest[s32(player)];
            const auto [x, y] = drawn_at(player, first_place + player, target);
            EXPECT_NEAR(look_marks->xs[place], x, 1) << players << ' ' << player;
            EXPECT_NEAR(look_marks->ys[place], y, 1) << players << ' ' << player;

            hud_update_ammo(s32(player));
            const AmmoGauge& gauge = ammo_gauges[player];
            const ViewArea& view = view_areas[first_place + player];
            // With more than two players the gauge takes half its size. It must fit into the left
            // half of the player's own view.
            const s32 size = players > 2 ? 2 : 1;
            EXPECT_TRUE(gauge.x >= view.left && gauge.x + gauge.width / size <= (view.left + view.right) / 2 &&
                        gauge.y >= view.top && gauge.y + gauge.height / size <= view.bottom)
                << "the rounds of " << player << " of " << players;

            const s32 count = look_marks->count[s32(player)];
            // The point ahead, mirrored at the eye: 2 * eye - ahead. Projecting it must take one
            // mark away rather than place a new one.
            hud_target_project(s32(player), look_marks, eye.x - ahead.x + eye.x, eye.y, eye.z - ahead.z + eye.z);
            EXPECT_EQ(look_marks->count[s32(player)], count - 1) << "behind the viewer there is nothing";
        }
    }
}

// --- the map ---------------------------------------------------------------------------------------------------------

TEST_F(Display, OutlinesLieWhereThingsAreShown) {
    EXPECT_EQ(map_group_find(81), map_group_find(0)) << "the training yard is the yard";
    EXPECT_EQ(map_group_find(20), 255);
    const u8 yard = map_group_find(0);
    for (const bool mirrored : {false, true}) {
        // Loaded again for each round, so that the flags of the other round don't remain.
        map_display_load(yard);
        ASSERT_EQ(loaded_outline_count, 1);
        const MapOutline& outline = loaded_outlines[0];
        ASSERT_GT(outline.line_count, 4);
        map_record_set_flags(pointer_to(outline), mirrored ? MapOutline::is_mirrored : 0);
        main_gfx_pointer = GameMachine::scratch<DisplayCommand>();
        map_display_set_view(main_gfx_pointer, pointer_to(outline));

        const Local<FloatMatrix> projection;
        fixed_to_float_matrix(projection, map_projection);
        // The points lie right before the lines, at two s16 each: 10 points begin 40 bytes before
        // the first line.
        const Ptr<s16> points(outline.lines.value().address - 4 * u32(outline.point_count));
        for (s32 line = 0; line < outline.line_count; ++line) {
            const s32 point = outline.lines[line].from;
            const Local<s32> x, y;
            *x = points[2 * point];
            *y = points[2 * point + 1];
            map_world_to_screen(0, x, y);
            // Each line has two vertices, and the first belongs to the point it comes from.
            const Vertex& vertex = outline.vertices[2 * line];
            // Only scale and shift are taken from the projection, which is enough as long as it
            // doesn't turn the map.
            const float at_x = vertex.position[0] * (*projection)(0, 0) + (*projection)(3, 0),
                        at_y = vertex.position[1] * (*projection)(1, 1) + (*projection)(3, 1);
            // From -1 to 1 across 320 by 240 pixels, with y upwards. Since x and y are whole
            // numbers, 0.6 leaves room for rounding.
            EXPECT_NEAR(160 + 160 * at_x, *x, 0.6) << mirrored;
            EXPECT_NEAR(120 - 120 * at_y, *y, 0.6) << mirrored;
        }
    }
}

// A place without outlines must not stop the map from loading: the log names it, and its outline
// stays without lines.
TEST_F(Display, OutlinesThatAreMissingAreNamed) {
    constexpr u8 place = 5;
    map_groups[1] = place; // the first one of the first group
    testing::internal::CaptureStderr();
    map_display_load(0);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("the outlines of place 5 "), std::string::npos);
    EXPECT_EQ(loaded_outlines[0].line_count, 0);
}

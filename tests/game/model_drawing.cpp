/*
 * Checks where models are placed and which of them get drawn. The matrices that the game builds
 * are compared with products worked out in doubles, and its view test with angles taken from the
 * camera to the corners of a box. Drawing is judged by the commands appended at main_gfx_pointer,
 * which stays where it was for a model out of view. The tests set modes, cameras and view angles
 * in the game's globals before each call, since the routines read them from there.
 */
#include "game/objects/model_drawing.hpp"

#include "game/camera/camera.hpp"
#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"
#include "game/world/character.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

using namespace game;

// The camera, the player and the command list lie at offsets of their own in scratch memory, clear
// of the records that the tests ask for without an offset.
struct Models : testing::Test {
    GameMachine machine;
    const Ptr<Camera> camera = GameMachine::scratch<Camera>(0x1000);
    const Ptr<Character> player = GameMachine::scratch<Character>(0x2000);

    Models() {
        game_mode_bits = mode_play;
        player_mode_bits = one_player;
        cameras[0] = camera;
        player_records[0] = player;
        main_gfx_pointer = GameMachine::scratch<DisplayCommand>(0x8000);
    }

    // The vector is const, yet its fields can be assigned, because they write through to the
    // machine's memory.
    static void set(const Vector& vector, Point point) { vector.x = point.x, vector.y = point.y, vector.z = point.z; }
    // Row by row, three to a row: elements 0 to 8 turn and scale, 9 to 11 are the translation. The
    // expected results are indexed in the same way.
    static std::array<float, 12> elements(const Matrix& matrix) {
        std::array<float, 12> result;
        for (u32 i = 0; i < 12; ++i) result[i] = matrix(i / 3, i % 3);
        return result;
    }
};

// --- matrices --------------------------------------------------------------------------------------------------------

namespace {

// The same in doubles, with points as rows: what is multiplied from the left acts first.
using Model = std::array<std::array<double, 3>, 4>;
constexpr Model identity{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}}};

// Row 3 is the translation: the inner one goes through the outer matrix, and then the outer one is
// added. So moved({1, 0, 0}) * scaled({2, 1, 1}) moves by 2, while the other order moves by 1.
Model operator*(const Model& inner, const Model& outer) {
    Model product{};
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 3; ++column) {
            for (int i = 0; i < 3; ++i) product[row][column] += inner[row][i] * outer[i][column];
            if (row == 3) product[row][column] += outer[3][column];
        }
    return product;
}
Model moved(Point p) { return {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {p.x, p.y, p.z}}}; }
Model scaled(Point s) { return {{{s.x, 0, 0}, {0, s.y, 0}, {0, 0, s.z}, {0, 0, 0}}}; }
// Turns the next axis towards the one after it, counting round: about z from x to y, about y from
// z to x. The latter agrees with bearing, where an angle grows from +z towards +x.
Model turned(int axis, double angle) {
    Model model = identity;
    const int from = (axis + 1) % 3, to = (axis + 2) % 3;
    model[from][from] = model[to][to] = std::cos(angle);
    model[from][to] = std::sin(angle);
    model[to][from] = -std::sin(angle);
    return model;
}
enum { x, y, z };

} // namespace

TEST_F(Models, MatricesPlaceTurnAndScale) {
    constexpr Point position{100, -20, 30}, angles{0.3f, -1.2f, 2}, scale{2, 0.5f, 1.5f};
    const Model at = moved(position), size = scaled(scale);
    const Model on_x = turned(x, angles.x), on_y = turned(y, angles.y), on_z = turned(z, angles.z);

    const auto model = GameMachine::scratch<ModelRecord>();
    const auto effect = GameMachine::scratch<EffectRecord>();
    const auto small = GameMachine::scratch<SmallEffectRecord>();
    // The small effect is filled through the effect's placement as well, since both records lie at
    // the same place in scratch memory. The model overlaps them too, which is why each case fills
    // its own fields right before it builds.
    const auto fill = [&](Ptr<Vector> where, Ptr<Vector> how, Ptr<Vector> large) {
        set(*where, position);
        set(*how, angles);
        set(*large, scale);
    };
    // What differs is the order of the turns. A model turns about x, y, z, but a child about z, y,
    // x and then follows its parent, which puts it at (107, -12, 39). The rotation takes neither
    // place nor scale, and "yx" leaves out the turn about z.
    const struct {
        const char* name;
        std::function<Ptr<Matrix>()> build;
        Model result;
    } cases[]{
        {"model", [&] { return object_matrix_build(model), Ptr<Matrix>(model->matrix); },
         size * on_x * on_y * on_z * at},
        {"child", [&] { return object_matrix_build_child(model), Ptr<Matrix>(model->matrix); },
         size * on_z * on_y * on_x * at * moved({7, 8, 9})},
        {"rotation", [&] { return object_rotation_build(model), Ptr<Matrix>(model->matrix); }, on_z * on_y * on_x},
        {"b", [&] { return effect_matrix_build(effect), Ptr<Matrix>(effect->matrix); }, size * on_x * on_y * on_z * at},
        {"yx", [&] { return effect_matrix_build_yx(effect), Ptr<Matrix>(effect->matrix); }, size * on_x * on_y * at},
        {"c", [&] { return small_effect_matrix_build(small), Ptr<Matrix>(small->matrix); },
         size * on_x * on_y * on_z * at},
    };
    for (const auto& c : cases) {
        const std::string name = c.name;
        if (name == "model" || name == "child" || name == "rotation")
            fill(model->position, model->angles, model->scale);
        else fill(effect->placement->position, effect->placement->angles, effect->placement->scale);
        // Set anew for each case, so that no build can influence the next. Only the child may pick
        // up the parent's translation; in the others it would show as an error.
        matrix_copy(current_matrix, identity_matrix);
        set(*current_matrix->translation, {7, 8, 9}); // of a parent
        const std::array<float, 12> built = elements(*c.build());
        for (u32 i = 0; i < 12; ++i) EXPECT_NEAR(built[i], c.result[i / 3][i % 3], 1e-4) << name << i;
    }

    // A model without depth keeps its size; one whose scale is all there doesn't.
    set(*model->angles, {0, 0, 0});
    for (const float depth : {0.0f, 3.0f}) {
        set(*model->scale, {1, 1, depth});
        object_matrix_build(model);
        EXPECT_EQ((*model->matrix)(2, 2), depth == 0 ? 1 : 3);
    }
}

TEST_F(Models, AppendMatrixAndModel) {
    const auto effect = GameMachine::scratch<EffectRecord>();
    // Only compared with the address in the call command; nothing here runs the list.
    effect->model = Ptr<DisplayCommand>(0x01000040);
    effect->placement->scale->x = effect->placement->scale->y = effect->placement->scale->z = 2;
    effect_matrix_build(effect);
    const Ptr<DisplayCommand> start = main_gfx_pointer;
    effect_draw_model(effect);
    EXPECT_EQ(main_gfx_pointer - start, 2);
    EXPECT_TRUE(start[0].value() == gfx::load_matrix(effect->fixed_matrix));
    EXPECT_TRUE(start[1].value() == gfx::call(effect->model));
    // Element 5 of four by four is row 1, column 1, which holds the scale of 2 as nothing is
    // turned. It shows that the fixed matrix was filled from the built one.
    EXPECT_EQ(effect->fixed_matrix->whole[5], 2);
}

// --- what is in view -------------------------------------------------------------------------------------------------

/// The angle of a point as seen from the camera, to the right of where it looks.
static double bearing(Point eye, double direction, double px, double pz) {
    // The remainder brings the difference back to between -pi and pi, whatever the direction. From
    // the origin, looking along +z, the point (100, 100) is at pi / 4.
    return std::remainder(std::atan2(px - eye.x, pz - eye.z) - direction, 2 * std::numbers::pi);
}

TEST_F(Models, ViewIsAWedgeOfTheGround) {
    // Widens by 1.2 only when asked to. The case of four players expects no such factor, so the
    // game has to pass 0 there.
    hooks.widescreen_adjust = [](float factor, double, s32 enable) { return enable ? factor * 1.2f : factor; };
    player_view_angle = 50;
    event_camera_angle = 30;
    player->health = 100;
    const struct {
        const char* name;
        u8 players;
        u16 mode;
        bool event;
        s16 camera;
        double half_width;
    } cases[]{
        {"one player", one_player, mode_play, false, 0, 0.5 * 50 * 1.2166667 * 1.2},
        {"two players", two_players, mode_play, false, 0, 0.5 * 50 * 2.0277777 * 1.2},
        {"four players", 8, mode_play, false, 0, 0.5 * 50 * 1.2166667},
        {"gliding", one_player, mode_play, false, Camera::glides, 0.5 * 50 * (1.2166667 + 0.25) * 1.2},
        {"event", one_player, mode_event, false, Camera::glides, 0.5 * 30 * 1.2166667 * 1.2},
        {"event during play", two_players, mode_play, true, 0, 0.5 * 30 * 2.0277777 * 1.2},
    };
    std::mt19937 random(3);
    const auto number = [&](double low, double high) {
        return float(std::uniform_real_distribution<>(low, high)(random));
    };
    const auto thing = GameMachine::scratch<Vector>();
    for (const auto& c : cases) {
        player_mode_bits = c.players;
        game_mode_bits = c.mode;
        event_camera_on = c.event;
        camera->mode = c.camera;
        // The wedge is a tenth wider than the view. For one player 0.5 * 50 * 1.2166667 * 1.2 is
        // 36.5 degrees to a side, which makes 40.15.
        const double half = 1.1 * c.half_width * std::numbers::pi / 180;
        int visible = 0, hidden = 0;
        for (int i = 0; i < 2000; ++i) {
            const Point eye{number(-900, 900), number(-50, 50), number(-900, 900)};
            const float direction = number(-4, 4);
            set(*camera->position, eye);
            camera->yaw = direction;
            event_eye.set(0, eye);
            // The event camera gets the same eye and direction as the player's, so one expected
            // result holds whichever of them the game uses.
            event_target.set(0, {eye.x + 100 * std::sin(direction), 0, eye.z + 100 * std::cos(direction)});

            const Point place{number(-900, 900), number(-50, 50), number(-900, 900)};
            const float radius = number(0, 200);
            set(*thing, place);
            // A box is visible if some corner is right of the left edge and some corner left of
            // the right edge. They needn't be the same corner, so a box that spans the whole wedge
            // counts although no corner is inside.
            bool left_inside = false, right_inside = false, unclear = false;
            for (const double px : {place.x - radius, place.x + radius})
                for (const double pz : {place.z - radius, place.z + radius}) {
                    const double angle = bearing(eye, direction, px, pz);
                    left_inside |= std::sin(angle + half) > 0;
                    right_inside |= std::sin(angle - half) < 0;
                    unclear |= std::abs(std::sin(angle + half)) < 1e-3 || std::abs(std::sin(angle - half)) < 1e-3;
                }
            // With a corner this close to an edge, rounding could decide either way.
            if (unclear) continue;
            const bool expected = left_inside && right_inside;
            ++(expected ? visible : hidden);
            ASSERT_EQ(object_in_view_test(thing, radius), expected) << c.name << i;
        }
        // Makes sure that the random places tried both answers often enough to mean something.
        EXPECT_GT(visible, 200) << c.name;
        EXPECT_GT(hidden, 200) << c.name;
    }
    hooks = {};
}

TEST_F(Models, NothingVanishesAtThePicturesEdge) {
    player->health = 100;
    const auto thing = GameMachine::scratch<Vector>();
    const struct {
        const char* name;
        u8 players;
        double aspect; // of what the screen shows of the view
    } cases[]{
        {"one player", one_player, 4.0 / 3},
        {"two players", two_players, 320.0 / 144},
        {"four players", 8, 4.0 / 3},
    };
    for (const auto& c : cases) {
        player_mode_bits = c.players;
        for (const float angle : {17.86f, 29.71f, 50.0f, 93.39f}) {
            player_view_angle = angle;
            // The edge of the picture at a distance of 1. With 50 degrees and 4 / 3 it is 0.62, so
            // the thing stands at x = 622, z = 1000, about 32 degrees aside, and the wedge of 33.5
            // degrees must still hold it.
            const double side = std::tan(angle / 2 * std::numbers::pi / 180) * c.aspect;
            for (const double edge : {-side, side}) {
                set(*thing, {float(1000 * edge), 0, 1000});
                EXPECT_TRUE(object_in_view_test(thing, 0)) << c.name << ' ' << angle;
            }
        }
    }
}

TEST_F(Models, FarThingsAndFallenPlayers) {
    const auto thing = GameMachine::scratch<Vector>();
    set(*thing, {0, 0, 5001});
    EXPECT_FALSE(object_in_view_test(thing, 4000));
    thing->z = 4999;
    EXPECT_TRUE(object_in_view_test(thing, 1));

    // Events show everything once the player is down.
    event_camera_on = true;
    // Looks along -z, away from the thing, so only the rule for a fallen player can show it.
    event_target.set(0, {0, 0, -1});
    player->health = 1;
    EXPECT_FALSE(object_in_view_test(thing, 1));
    player->health = 0;
    EXPECT_TRUE(object_in_view_test(thing, 1));
}

TEST_F(Models, DrawsWhatIsInView) {
    const auto model = GameMachine::scratch<ModelRecord>();
    model->model = Ptr<DisplayCommand>(0x01000918);
    set(*model->position, {-300, 0, 100});
    const Ptr<DisplayCommand> start = main_gfx_pointer;
    const struct {
        const char* name;
        Point centre, size;
        bool seen;
    } cases[]{
        {"small", {0, 0, 0}, {50, 50, 50}, false},
        {"wide", {0, 0, 0}, {300, 50, 50}, true},
        {"long", {0, 0, 0}, {50, 50, 300}, true},
        {"high", {0, 0, 0}, {50, 300, 50}, false},
        {"off its centre", {-250, 0, 0}, {50, 50, 50}, true},
    };
    // The small box is out of view at the left. Width or depth of 300 brings it in, but height
    // doesn't, as the test is made on the ground.
    for (const auto& c : cases) {
        main_gfx_pointer = start;
        set(*model->centre, c.centre);
        set(*model->size, c.size);
        object_draw_model(model);
        EXPECT_EQ(main_gfx_pointer != start, c.seen) << c.name;
    }
    // The last case is one that is drawn, so its commands are still in the list: the matrix first
    // and the call last.
    EXPECT_TRUE(start[0].value() == gfx::load_matrix(model->fixed_matrix));
    EXPECT_TRUE(main_gfx_pointer[-1].value() == gfx::call(model->model)) << "after its lights";
}

TEST_F(Models, NoFogOutsideAreas) {
    const struct {
        u8 players;
        s16 first_view, others;
        s16 result;
    } cases[]{
        {one_player, -1, 4, -1}, {one_player, 4, -1, 7},  {two_players, -1, -1, -1},
        {two_players, -1, 4, 7}, {two_players, 4, -1, 7},
    };
    // An area of -1 stands for being outside. Fog is set if a view in use is inside an area; with
    // one player the second entry is ignored, even when it holds 4.
    for (const auto& c : cases) {
        player_mode_bits = c.players;
        current_areas[0].second = c.first_view;
        current_areas[1].second = c.others;
        EXPECT_EQ(view_fog_set(7), c.result) << int(c.players) << ' ' << c.first_view << ' ' << c.others;
    }
}

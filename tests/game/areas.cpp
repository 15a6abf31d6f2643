/*
 * Checks which areas are in play around the player, which models in a stage's data belong to them,
 * in what order they are drawn, and how lamps, blasts and fog light them. Maps are made from
 * plans, models are written straight into the guest's memory, and most cases read back the display
 * commands that the game's drawing leaves there. The last cases run such commands on an offscreen
 * screen and compare single pixels. Nearly everything is shared global state of the game, so the
 * order matters: the data and the set's number must be there before the object that draws the
 * areas is spawned.
 */
#include "game/world/areas.hpp"

#include "cartridge/maps/maps.hpp"
#include "cartridge/rooms/rooms.hpp"
#include "cartridge/stage_blocks.hpp"
#include "game/camera/camera.hpp"
#include "game/events/game_flags.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/stage/stages.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/character.hpp"
#include "game/world/lights.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/scenery.hpp"
#include "game/world/things.hpp"
#include "game/world/weapons.hpp"
#include "tests/support/game_machine.hpp"
#include "tests/support/offscreen_screen.hpp"
#include "tests/support/stage_play.hpp"
#include "tests/support/text_map.hpp"

#include <cmath>
#include <fstream>
#include <numbers>
#include <set>

using namespace game;

using Commands = std::vector<DisplayCommand>;
using Pixel = std::array<uint8_t, 3>;

/// A player on a map, and the areas' objects that draw for him.
class Areas : public testing::Test {
protected:
    GameMachine machine;
    const Ptr<Character> player = characters;
    Ptr<ObjectSlot> slot;

    // The pool has to be set up before a slot is taken from it. The slot's own update and drawing
    // do nothing until spawn_area_draw_object makes it the areas' object. A second area of -1
    // means that the first is alone in play.
    Areas() {
        object_pool_init();
        game_mode_bits = mode_play;
        player_mode_bits = one_player;
        slot = object_alloc(0, not_updated, not_drawn);
        player->role = s16(Character::player);
        player_records[0] = player;
        current_areas[0].first = 0;
        current_areas[0].second = -1;
        main_gfx_pointer = list_start;
        segment_3 = stage_block.address;
    }

    // The set's number is written before the spawning, which looks for models in one way or
    // another depending on it.
    void enter(const cartridge::MapPlan& plan, s16 set) {
        TextMap::load(plan);
        stage_data_index = set;
        spawn_area_draw_object(slot);
    }

    // Each call starts the list anew at the same place and copies what was added, so commands of
    // an earlier call are overwritten in the guest but stay in the vector that was returned.
    static Commands drawn(const std::function<void()>& draw) {
        main_gfx_pointer = list_start;
        draw();
        Commands commands;
        for (Ptr<DisplayCommand> command = list_start; command < main_gfx_pointer.value(); ++command)
            commands.push_back(*command);
        return commands;
    }
    /// The models that are called, without the lists around them.
    static std::vector<u32> models(const Commands& commands) {
        // 0xDE000000 calls a list and comes back. The models are told by their addresses in
        // segment 3; lists of the game's own have other segments or whole addresses. A jump
        // without return, 0xDE010000, isn't counted.
        std::vector<u32> found;
        for (const DisplayCommand command : commands)
            if (command.w0 == 0xDE000000 && command.w1 >> 24 == 3) found.push_back(command.w1);
        return found;
    }

    static constexpr Ptr<DisplayCommand> list_start{0x80600000};
    static constexpr Ptr<u8> stage_block{0x80640000};
};

static int sum(LightColour colour) { return colour.red + colour.green + colour.blue; }

// --- where the player is ---------------------------------------------------------------------------------------------

/// Its storeys are open to each other: somebody whose area isn't in play would fire there unseen.
TEST(SampleTower, IsInPlayAsAWhole) {
    const cartridge::MapPlan tower = cartridge::map_plan(52);
    for (const cartridge::MapPlan::Floor& floor : tower.floors) {
        // A floor brings its own area and that of the one floor it is linked to, so this holds for
        // a tower of two areas at most. A link of -1 is none.
        std::set<int> in_play{floor.area};
        if (floor.linked != -1) in_play.insert(tower.floors[size_t(floor.linked)].area);
        EXPECT_EQ(in_play.size(), tower.areas.size()) << floor.name;
    }
}

/// For shots an area has one floor. What lies above it has boxes.
TEST(SampleTower, HasGalleriesThatStopHerShots) {
    // On the gallery, looking down, she meets the floor she stands on at 280. From the ground
    // below it, looking up, she meets its underside at 270. From the third place nothing is above
    // her up to 550.
    constexpr struct {
        Point from;
        s8 stick_y; // up is negative
        float met;
    } cases[]{{{5430, 280, 4450}, 80, 280}, {{5000, 0, 4450}, -80, 270}, {{5430, 0, 4700}, -80, 550}};
    StagePlay play;
    play.leave_out_stories();
    for (const auto& [from, stick_y, met] : cases) {
        play.start(52);
        *play.player().position = from;
        play.player().heading = 0;
        play.player().flags |= Character::was_put_elsewhere;
        play.step(30);
        play.step(120, {.held = pad_r, .stick_y = stick_y});
        EXPECT_NEAR(play.player().aim_point->y, met, 3) << from.x << ' ' << from.y;
    }
}

TEST_F(Areas, FollowThePlayerThroughOpeningsAndDoors) {
    cartridge::MapPlan plan("three rooms");
    std::array<int, 3> rooms;
    for (int i = 0; i < 3; ++i) {
        const int area = plan.area({.name = "area"});
        rooms[size_t(i)] =
            plan.room({.name = "room", .area = area, .plot = {4000 + 1020 * i, 4000, 5000 + 1020 * i, 5000}});
    }
    plan.opening(rooms[0], rooms[1], 4400);
    plan.door(rooms[1], rooms[2], 4400);
    enter(plan, 22);

    // Does what a frame does for the player: finds the zone at a place, beginning from the area he
    // was in, takes the area from the zone and then works out what is in play. Each call goes on
    // from the area the last one left, so these expectations can't be put in another order.
    const auto areas_at = [&](float x) {
        const auto place = GameMachine::scratch<Vector>();
        const auto zone = GameMachine::scratch<s16>(0x100);
        *place = Point{x, 0, 4450};
        EXPECT_TRUE(group_records_collect(place, player->area, zone, true)) << x;
        player->zone = *zone;
        player->area = area_of_zone(*zone);
        area_flags_update(player);
        return std::pair<int, int>(current_areas[0].first, current_areas[0].second);
    };
    EXPECT_EQ(areas_at(4500), std::pair(0, -1));
    // The rooms are 20 apart, the first ending at x 5000, so 4990 is still in it but close enough
    // to look through.
    EXPECT_EQ(areas_at(4990), std::pair(0, 1)) << "at the opening";
    EXPECT_EQ(areas_at(5030), std::pair(1, 0)) << "through it";

    // Doors hide what lies behind them while they are shut.
    const Ptr<ObjectSlot> door = object_alloc(1, not_updated, not_drawn);
    // Zones of doors ask their object whether it is shut. The plan makes the zones but no object,
    // so one is put in by hand.
    for (s32 i = 0; i < zone_count; ++i)
        if (stage_zones[u32(i)].flags.has(Zone::door)) stage_zones[u32(i)].object = door;
    door->record.as<Door>()->state = 1;
    EXPECT_EQ(areas_at(6000), std::pair(1, -1)) << "a shut door";
    door->record.as<Door>()->state = 0;
    EXPECT_EQ(areas_at(6000), std::pair(1, 2)) << "an open one";
    // A door that still moves keeps the view, and who has gone through looks back.
    door->record.as<Door>()->state = 1;
    // The flag lasts for one update, so it is set again before the next one. The last look at 6060
    // goes without it, and the shut door closes the view.
    doors_open[0] = 1;
    EXPECT_EQ(areas_at(6000), std::pair(1, 2));
    doors_open[0] = 1;
    EXPECT_EQ(areas_at(6060), std::pair(2, 1));
    EXPECT_EQ(areas_at(6060), std::pair(2, -1)) << "doors say it anew in each frame";

    // The player stands in the third room, yet the two rooms of the scene are in play. The numbers
    // that the plan gives its rooms serve as zones here.
    scene_zone_set(s16(rooms[0]));
    second_scene_zone_set(s16(rooms[1]));
    EXPECT_EQ(areas_at(6500), std::pair(0, 1)) << "a scene shows something else";
}

TEST_F(Areas, LightFlickersBeforeItStays) {
    area_count = 2;
    stage_areas[1].lit_later = 1u;
    spawn_area_draw_object(slot);
    EXPECT_EQ(area_states[0], area_lit);
    EXPECT_EQ(area_states[1], area_dark);

    group_state_set_flickering(1);
    // One digit for each step: state 2 shows for a single step at the 5th and the 10th, and 3
    // comes with the 26th.
    std::string states;
    for (int i = 0; i < 27; ++i) {
        group_state_timer_step(1);
        states += char('0' + area_states[1]);
    }
    EXPECT_EQ(states, "111121111211111111111111133");

    // A reset lights the area again. After that spawning the object anew leaves it lit, though
    // lit_later, which made it dark at first, is still set.
    group_state_set_dark(1);
    group_states_reset();
    EXPECT_EQ(area_states[1], area_lit);
    spawn_area_draw_object(slot);
    EXPECT_EQ(area_states[1], area_lit) << "and so on later maps";
}

// --- models in the stage's data --------------------------------------------------------------------------------------

/// Writes a set's data as tools did: textures and vertices, then the lists that use them.
class StageBlock {
public:
    using Plot = cartridge::Plot;
    // Bytes written so far, and so the offset of what comes next. The methods return addresses in
    // segment 3, as commands need them; writing goes to the same place by its whole address, which
    // must be that of the fixture's stage block. A new object begins at 0 again and writes over
    // what an earlier one left.
    u32 size = 0;

    // The corners go around the plot, so triangles 0 1 2 and 0 2 3 cover it. The colour's bytes
    // hold a normal here, and 127 in the second one points straight up.
    u32 quad(Plot plot, s16 height) {
        const u32 start = size;
        for (const auto& [x, z] : {std::pair{plot.left, plot.top}, std::pair{plot.left, plot.bottom},
                                   std::pair{plot.right, plot.bottom}, std::pair{plot.right, plot.top}}) {
            const Ptr<Vertex> vertex(address + size);
            vertex->position[0] = s16(x), vertex->position[1] = height, vertex->position[2] = s16(z);
            vertex->texture[0] = s16(x), vertex->texture[1] = s16(z); // which look like commands here and there
            vertex->colour[1] = 127, vertex->colour[3] = 255;
            size += sizeof(Vertex);
        }
        return 0x03000000 + start;
    }
    // Like a quad, but with free corners and a normal of its own, whose parts run from -127 to 127
    // and are kept as signed bytes.
    u32 square(const std::array<Point, 4>& corners, Point normal) {
        const u32 start = size;
        for (const Point corner : corners) {
            const Ptr<Vertex> vertex(address + size);
            const float place[]{corner.x, corner.y, corner.z}, direction[]{normal.x, normal.y, normal.z};
            for (s32 i = 0; i < 3; ++i) {
                vertex->position[i] = s16(std::lround(place[i]));
                vertex->colour[i] = u8(s8(direction[i]));
            }
            vertex->colour[3] = 255;
            size += sizeof(Vertex);
        }
        return 0x03000000 + start;
    }
    u32 list(std::span<const DisplayCommand> commands) {
        const u32 start = size;
        for (const DisplayCommand command : commands) add(command);
        add(gfx::end());
        return 0x03000000 + start;
    }
    // The start is taken after the vertices are written, so the address returned is the list's and
    // not theirs.
    u32 floor(Plot plot, s16 height, std::initializer_list<DisplayCommand> before = {}) {
        const u32 vertices = quad(plot, height), start = size;
        for (const DisplayCommand command : before) add(command);
        add(gfx::load_vertices(Ptr<Vertex>(vertices), 4));
        add(gfx::triangles(0, 1, 2, 0, 2, 3));
        add(gfx::end());
        return 0x03000000 + start;
    }

    void add(DisplayCommand command) {
        *Ptr<DisplayCommand>(address + size) = command;
        size += 8;
    }

private:
    static constexpr u32 address = 0x80640000;
};

TEST_F(Areas, ModelsAreFoundInTheStageData) {
    cartridge::MapPlan plan("a tower with a pond before it");
    const cartridge::Plot garden{3000, 3000, 6000, 5000}, pond{4000, 4000, 5000, 5000}, tower{6100, 3000, 7100, 4000};
    plan.room({.name = "the garden", .area = plan.area({.name = "the garden"}), .plot = garden});
    plan.room(
        {.name = "the pond", .area = plan.area({.name = "the pond", .floor = -150}), .plot = pond, .height = -150});
    plan.room({.name = "the hall", .area = plan.area({.name = "the hall"}), .plot = tower});
    plan.room(
        {.name = "the storey", .area = plan.area({.name = "the storey", .floor = 400}), .plot = tower, .height = 400});

    // The pond lies within the garden's plot and the storey above the hall's, so heights must tell
    // them apart. The hall has two lists, at 0 and 2: the first becomes its model, the second its
    // underlay. The meadow calls the path and the lawn, so it alone is the garden's; as it sets an
    // opaque mode, it is the underlay. The translucent water is the pond's overlay.
    StageBlock block;
    const DisplayCommand opaque = gfx::render_mode(gfx::opaque_surface), translucent = gfx::render_mode(0xC8104DD8);
    const u32 water = block.floor(pond, -150, {translucent});
    const u32 path = block.floor({3000, 3000, 6000, 3600}, 0);
    const u32 lawn = block.floor({3000, 3600, 6000, 5000}, 0);
    const u32 meadow =
        block.list(Commands{opaque, gfx::call(Ptr<DisplayCommand>(path)), gfx::call(Ptr<DisplayCommand>(lawn))});
    const u32 storey = block.floor(tower, 400), hall = block.floor(tower, 0), more = block.floor(tower, 2);

    // The search goes up to where segment 6 begins, so it must start right behind the data.
    segment_6 = segment_3 + block.size;
    enter(plan, 5);
    const auto is = [](u32 area, u32 underlay, u32 model, u32 overlay) {
        EXPECT_EQ(stage_areas[area].underlay.value().address, underlay) << area;
        EXPECT_EQ(stage_areas[area].model.value().address, model) << area;
        EXPECT_EQ(stage_areas[area].overlay.value().address, overlay) << area;
    };
    is(0, meadow, 0, 0);
    is(1, 0, 0, water);
    is(2, more, hall, 0);
    is(3, 0, storey, 0);

    // Of some sets the game knows the models.
    enter(plan, 27);
    is(0, 0x030001E0, 0x03000000, 0x03001950);
    is(1, 0, 0, 0);
}

/// Nobody knows where a list begins: what stands before it may look like commands, and what is in it may be rare.
TEST_F(Areas, ModelsBeginWithTheirFirstCommand) {
    cartridge::MapPlan plan("a field");
    const cartridge::Plot field{4000, 4000, 5000, 5000};
    plan.room({.name = "the field", .area = plan.area({.name = "the field"}), .plot = field});
    const DisplayCommand triangles = gfx::triangles(0, 1, 2, 0, 2, 3);
    // An area has three places for models. The set has a 0 in it as long as one of them is empty,
    // so a single list is expected together with 0.
    const auto found = [&](const StageBlock& block) {
        segment_6 = segment_3 + block.size;
        enter(plan, 5);
        const Area& area = stage_areas[0];
        return std::set<u32>{area.underlay.value().address, area.model.value().address, area.overlay.value().address};
    };

    const DisplayCommand rare[]{
        {0x02100004, 0xFF80407F}, {0xD7000002, 0xFFFFFFFF}, {0xD8380002, 64},         {0xD9F3FFFB, 0x00020000},
        {0xE1000000, 0x12345678}, {0xE9000000, 0},          {0xED000000, 0x005003C0}, {0xEF182C30, 0x00552078},
        {0xF7000000, 0x00010001}, {0xF9000000, 0x00000040}, {0xFB000000, 0x80FF80FF}, {0x00000000, 0},
    };
    // The rare command stands between two loads of vertices. A search that didn't take it for a
    // command would begin the list behind it, at the second load, and give another address.
    for (const DisplayCommand command : rare) {
        StageBlock block;
        const DisplayCommand vertices = gfx::load_vertices(Ptr<Vertex>(block.quad(field, 0)), 4);
        const u32 list = block.list(Commands{vertices, triangles, command, vertices, triangles});
        EXPECT_EQ(found(block), (std::set<u32>{0, list})) << std::hex << command.w0;
    }

    // Both texture coordinates get the same negative value, and in a vertex they lie where a
    // command could begin: -2048 is 0xF800, so the word reads 0xF800F800, and its first byte could
    // be a command's. The second quad stands right before the first list, which must not be
    // thought to begin in it.
    for (s16 s = -2048; s < 0; s += 37) {
        StageBlock block;
        const u32 own = block.quad(field, 0), others = block.quad(field, 0);
        // Takes the segment off the address and puts its place in memory in front, since these
        // writes go around the segments.
        for (const u32 corners : {own, others})
            for (s32 i = 0; i < 4; ++i)
                for (s32 axis : {0, 1}) Ptr<Vertex>(segment_3 + (corners & 0xFFFFFF))[i].texture[axis] = s;
        const u32 first = block.list(Commands{gfx::load_vertices(Ptr<Vertex>(own), 4), triangles});
        const u32 second = block.list(Commands{gfx::load_vertices(Ptr<Vertex>(others), 4), triangles});
        ASSERT_EQ(found(block), (std::set<u32>{0, first, second})) << s;
    }

    // A list that another one goes on with ends there, and is drawn with it.
    StageBlock block;
    const DisplayCommand vertices = gfx::load_vertices(Ptr<Vertex>(block.quad(field, 0)), 4);
    const u32 rest = block.list(Commands{vertices, triangles});
    // This list has no end command. Its jump to the other one doesn't come back, so the other
    // one's end serves for both, and only this one may be reported: both of them would draw the
    // same twice.
    const u32 list = 0x03000000 + block.size;
    block.add(triangles);
    block.add({0xDE010000, rest});
    EXPECT_EQ(found(block), (std::set<u32>{0, list}));
}

TEST_F(Areas, ModelsOfTheSampleAreFound) {
    int sets = 0;
    for (const auto& [set, build] : cartridge::room_sets) {
        const auto [lists, textures] = cartridge::room_data(set, build());
        write_bytes(segment_3, lists);
        write_bytes(cartridge::unpacked_textures, textures);
        segment_4 = segment_6 = segment_3 + u32(lists.size());
        // Looks for a map that uses the set. A set without one is passed over, as there is no plan
        // to enter.
        int map = 0;
        while (map < cartridge::map_count && stage_data_indices[u32(map)] != set) ++map;
        if (map == cartridge::map_count) continue;
        ++sets;
        enter(cartridge::map_plan(map), s16(set));
        const Area& area = stage_areas[0];
        const auto models = [&] {
            std::set<u32> found{area.underlay.value().address, area.model.value().address,
                                area.overlay.value().address};
            found.erase(0);
            return found;
        };
        const std::set<u32> known = models();
        EXPECT_FALSE(known.empty()) << set;

        // Where the game knows them by heart, looking for them must give the same. Empty ones aren't found.
        area.underlay = area.model = area.overlay = null;
        // The places were cleared before, since what was left in them would be compared with
        // itself. Found models must be among the known ones, but not the other way round.
        area_models_find(segment_3, u32(lists.size()));
        const std::set<u32> found = models();
        EXPECT_FALSE(found.empty()) << set;
        EXPECT_TRUE(std::ranges::includes(known, found)) << set;
    }
    // Sets without a map are skipped above, so this makes sure that the loop has checked some.
    EXPECT_GE(sets, 3);
}

TEST_F(Areas, AreDrawnByView) {
    cartridge::MapPlan plan("two rooms");
    for (int i = 0; i < 2; ++i)
        plan.room({.name = "room",
                   .area = plan.area({.name = "area"}),
                   .plot = {4000 + 1020 * i, 4000, 5000 + 1020 * i, 5000}});
    enter(plan, 22);
    const u32 first = 0x03000100, second = 0x03000200;
    // The addresses tell the parts apart: for the first area 0x03000100 is the underlay,
    // 0x03000108 the model and 0x03000110 the overlay.
    for (u32 i = 0; i < 2; ++i) {
        stage_areas[i].underlay = Ptr<DisplayCommand>(i ? second : first);
        stage_areas[i].model = Ptr<DisplayCommand>((i ? second : first) + 8);
        stage_areas[i].overlay = Ptr<DisplayCommand>((i ? second : first) + 16);
    }
    const struct {
        const char* name;
        s16 set, second;
        u8 players;
        std::vector<u32> behind, before;
    } cases[]{
        {"one area", 22, -1, one_player, {first + 8}, {first, first + 16}},
        {"two", 22, 1, one_player, {}, {first, first + 16, first + 8, second, second + 16, second + 8}},
        {"two that lie below all else",
         2,
         1,
         one_player,
         {first + 8, second + 8},
         {first, first + 16, second, second + 16}},
        {"three players", 22, 1, 4, {}, {first, first + 8, first + 16}},
    };
    // One walk draws what lies behind the things, the other what is drawn before them. A lone area
    // has its model behind. Of two areas everything comes in the later walk, one area after the
    // other, except in set 2. With three players the second area isn't drawn, though it is given.
    for (const auto& c : cases) {
        stage_data_index = c.set;
        player_mode_bits = c.players;
        current_areas[0].second = c.second;
        EXPECT_EQ(models(drawn([] { object_draw_walk(1); })), c.behind) << c.name;
        EXPECT_EQ(models(drawn([] { object_draw_walk(4); })), c.before) << c.name;
    }
    view_index = 1;
    EXPECT_TRUE(drawn([] { object_draw_walk(5); }).empty()) << "another view";
}

// --- light -----------------------------------------------------------------------------------------------------------

TEST_F(Areas, LampsGrowWeakerAndPointBack) {
    cartridge::MapPlan plan("a room with a lamp");
    const int room = plan.room({.name = "room",
                                .area = plan.area({.name = "area", .light_mode = Area::from_lamp, .lamp = 3}),
                                .plot = {4000, 4000, 6000, 5000}});
    plan.marker(lamp_marker, 3, room, {4000, 300, 4500});
    enter(plan, 22);
    drawn([] { area_lights_set(0); });
    const auto& wall_light = stage_areas[0].lights->lights[0].direction;
    // From the middle, at 5000, the lamp is 1000 to the west and 300 up. At a length of 127 that
    // makes about -122 and 36.
    EXPECT_LT(wall_light[0], -100) << "from the middle of the floor towards the lamp";
    EXPECT_GT(wall_light[1], 20);

    const auto thing = GameMachine::scratch<Prop>();
    const Light& light = thing->lights->lights[0];
    // Three commands are the number of lights, one light and the ambient one. A fourth would be
    // the player's lamp.
    const auto brightness_at = [&](float x) {
        *thing->position = Point{x, 0, 4500};
        const Commands commands = drawn([&] { object_lights_set(thing); });
        EXPECT_EQ(commands.size(), 3u);
        EXPECT_TRUE(commands.at(0) == gfx::light_count(1));
        return sum(light_colour(light));
    };
    const int full = sum(light_colour(stage_areas[0].lights->lights[0]));
    EXPECT_NEAR(brightness_at(4010), full, 5);
    EXPECT_GT(light.direction[1], 120);
    // The far place is asked for last, since the direction below is the one from there: 1900 to
    // the west and 300 up, about -125. From 4500 it would be -109.
    const int near = brightness_at(4500), far = brightness_at(5900);
    EXPECT_LT(light.direction[0], -120);
    EXPECT_GT(near, far);
    EXPECT_NEAR(brightness_at(9000), full / 4, 3) << "never less than a quarter";
}

TEST_F(Areas, ThePlayersLampLightsWhatIsBeforeHim) {
    area_count = 1;
    spawn_area_draw_object(slot);
    *player->position = Point{5000, 0, 5000};
    player->heading = float(std::numbers::pi / 2); // looks along +x
    // The lamp is in the right hand, so the hand's bone needs a matrix; no animation runs here
    // that would make one. It puts the lamp 120 above the player's place.
    matrix_start();
    matrix_move(5000.0f, 120.0f, 5000.0f);
    matrix_copy(pointer_to(player->bones[Bone::right_hand]), current_matrix);
    const auto thing = GameMachine::scratch<Prop>();
    thing->size->y = 100;
    // The fourth command is the lamp's light. It says only that the light is sent, not that it is
    // bright: out of reach it is still there, but black.
    const auto lights_at = [&](Point place) {
        *thing->position = place;
        return drawn([&] { object_lights_set(thing); }).size() == 4;
    };
    EXPECT_FALSE(lights_at({5300, 0, 5000})) << "the lamp is off";
    player->flags = Character::lamp_on;
    EXPECT_FALSE(lights_at({4700, 0, 5000})) << "behind him";
    // 100 ahead and 300 aside is about 72 degrees off his way. The place at the cone's edge
    // further down, 300 ahead and 120 aside, is about 22.
    EXPECT_FALSE(lights_at({5100, 0, 5300})) << "beside him";
    ASSERT_TRUE(lights_at({5300, 0, 5000}));
    const int middle = sum(light_colour(thing->lights->lights[1]));
    EXPECT_EQ(thing->lights->lights[1].direction[0], -127) << "back into the lamp";
    muzzles[Weapon::none].y = 900; // which lies behind the table
    player->weapon = u8(Weapon::none);
    // Were the height taken from the muzzle of an empty hand, the lamp would be 900 up and the
    // thing in another light.
    ASSERT_TRUE(lights_at({5300, 0, 5000}));
    EXPECT_EQ(sum(light_colour(thing->lights->lights[1])), middle) << "with empty hands";
    ASSERT_TRUE(lights_at({5300, 0, 5120}));
    EXPECT_LT(sum(light_colour(thing->lights->lights[1])), middle) << "at the cone's edge";
    ASSERT_TRUE(lights_at({8000, 0, 5000}));
    EXPECT_EQ(sum(light_colour(thing->lights->lights[1])), 0) << "out of reach";

    EXPECT_EQ(find_light_holder(), player);
    EXPECT_TRUE(drawn([] { area_lights_set(0); }).at(0) == gfx::light_count(2)) << "walls have it, too";
}

TEST_F(Areas, ThingsToFindGlow) {
    area_count = 1;
    spawn_area_draw_object(slot);
    const auto thing = GameMachine::scratch<Prop>();
    // The glow comes and goes with the frame counter, so the brightest of 16 frames is what can be
    // compared.
    const auto brightest = [&] {
        int most = 0;
        for (u32 frame = 0; frame < 16; ++frame) {
            frame_counter = frame;
            drawn([&] { object_lights_set(thing); });
            most = std::max(most, sum(light_colour(*thing->lights->ambient)));
        }
        return most;
    };
    const int plain = brightest();
    EXPECT_EQ(plain, sum(light_colour(*stage_areas[0].lights->ambient)));
    EXPECT_NE(thing->lights->lights[0].direction[1], 0) << "it is lit, though its area hasn't been drawn yet";
    thing->behaviour = PropPlacement::is_trigger;
    EXPECT_GT(brightest(), plain + 200);
    thing->options = 0x100;
    EXPECT_EQ(brightest(), plain) << "only in the lamp's light";
    player->flags = Character::lamp_on;
    EXPECT_GT(brightest(), plain + 200);
}

TEST_F(Areas, BlastsAndEnemiesLampsChangeTheLight) {
    area_count = 1;
    spawn_area_draw_object(slot);
    const auto brightness = [&] {
        drawn([] { object_draw_walk(1); });
        return sum(light_colour(*stage_areas[0].lights->ambient));
    };
    const int normal = brightness();

    Character& enemy = characters[3];
    enemy.role = s16(Character::enemy);
    enemy.flags = Character::lamp_on;
    enemy.notices = Character::has_free_line;
    // The distance is the one to the first view. Near enough, the lamp adds 30, 35 and 40 to the
    // ambient colour, 105 in all.
    enemy.view_distances[0] = 500;
    EXPECT_EQ(brightness(), normal + 30 + 35 + 40);
    // A later walk of the frame must neither add the lamp once more nor take it away.
    drawn([] { object_draw_walk(4); });
    EXPECT_EQ(sum(light_colour(*stage_areas[0].lights->ambient)), normal + 105) << "for the rest of the frame";
    enemy.view_distances[0] = 2000;
    EXPECT_EQ(brightness(), normal) << "too far away";
    enemy.area = 1;
    EXPECT_EQ(brightness(), normal);

    flashing_area = 0;
    std::vector<int> flash;
    // A blast brightens for 15 frames and fades in the rest of the 32. At its height the light is
    // 190 + 90 + 40 = 320, without the normal light on top, and in the end the area is set to -1,
    // so it doesn't flash again.
    for (int i = 0; i < 32; ++i) flash.push_back(brightness());
    EXPECT_EQ(std::ranges::max_element(flash) - flash.begin(), 14);
    EXPECT_EQ(flash[14], 190 + 90 + 40);
    EXPECT_EQ(flash.back(), normal);
    EXPECT_EQ(flashing_area, -1);
    for (u32 row = 0; row < lit_rows.count; ++row)
        EXPECT_LE(flash_colour[1] + lit_rows[row].light[1], 255) << "with as much green as red, stones turn green";
}

// --- scenery ---------------------------------------------------------------------------------------------------------

TEST_F(Areas, SceneryStandsWhereItsBoxIs) {
    area_count = 2;
    spawn_area_draw_object(slot);
    constexpr u32 model = 0x03000700;
    stage_data_kind = 1;
    scenery_models[1] = GameMachine::scratch<Ptr<DisplayCommand>>();
    scenery_models[1][1] = Ptr<DisplayCommand>(model);
    // The kind's low byte is the model's number, and 0x100 makes a piece plain. Box 0 has no model
    // and box 3 belongs to area 1, which isn't in play, so two of the four are drawn. The box at x
    // -1 ends the list; without it the spawning would run on.
    for (u32 i = 0; i < 4; ++i) {
        const AreaBox& box = area_boxes[i];
        *box.position = Point{float(100 * i), 0, 1000};
        *box.size = Point{50, 100, 30};
        box.areas[0] = u8(AreaBox::no_area);
        box.areas[1] = u8(i == 3 ? 1 : 0);
        box.turn = 90;
        box.kind = s16(i == 0 ? -1 : i == 1 ? 0x101 : 0x001); // none, plain, and two lit ones
    }
    area_boxes[4].position->x = -1;
    current_areas[0].first = 0;
    current_areas[0].second = -1;
    const Ptr<Camera> camera = GameMachine::scratch<Camera>(0x1000);
    cameras[0] = camera;
    scenery_pieces_spawn();

    const Commands commands = drawn([] { object_draw_walk(2); });
    EXPECT_EQ(models(commands), (std::vector<u32>{model, model})) << "the last one is elsewhere";
    // The commands hold only the addresses of the matrices, so the places are read from there.
    // Entry 14 is the z of the place, and entry 8 is 1, the sine of 90 degrees.
    std::vector<Ptr<FixedMatrix>> places;
    for (const DisplayCommand command : commands)
        if (command.w0 == gfx::load_matrix(null).w0) places.push_back(Ptr<FixedMatrix>(command.w1));
    ASSERT_EQ(places.size(), 2u);
    for (const Ptr<FixedMatrix> place : places) {
        EXPECT_EQ(place->whole[14], 1000);
        EXPECT_EQ(place->whole[8], 1) << "turned by a quarter";
    }
    // With a yaw of 0 the camera looked along +z, towards the boxes at z 1000; half a turn puts
    // them behind it.
    camera->yaw = float(std::numbers::pi);
    EXPECT_TRUE(drawn([] { object_draw_walk(2); }).empty()) << "behind the camera";
}

// --- as one sees it --------------------------------------------------------------------------------------------------

/// Draws maps as plain grey rooms.
class AreaPictures : public Areas {
protected:
    static constexpr u32 picture = 0x80500000;
    OffscreenScreen screen{guest::memory};
    // Static because the routine that fills it is a plain function pointer and can't capture the
    // fixture.
    static inline Ptr<DisplayCommand> world_list;

    AreaPictures() {
        segment_1 = 0x8023A2C0;
        for (const cartridge::Asset& asset : cartridge::assets)
            if (asset.offset >= stage_common_data_place &&
                asset.offset < stage_common_data_place + stage_common_data_size)
                write_bytes(segment_1 + asset.offset.value - stage_common_data_place.value, asset.make());
        // Whatever a list looks for in these segments it finds in the stage block. As segment 6
        // equals segment 3, the search for models has no bytes to go through, and the cases put
        // their own models in.
        segment_4 = segment_5 = segment_6 = segment_10 = segment_3;
        depth_buffer = 0x80580000;
        target_frame_buffer = picture;
        whole_clears = 2;
        // Takes the place of the game's handing over of lists. Instead of running one, it keeps
        // the address of that for triangles, which look then runs on the screen.
        replace_routine(routines<gfx_submit>[0], [](u8*, trelix_context* c) {
            if (u32(c->r[6]) == triangle_microcode) world_list = Ptr<DisplayCommand>(u32(c->r[4]));
        });
    }
    // The routine belongs to the whole process, so later cases would lose their lists without
    // this.
    ~AreaPictures() override { restore_routine(routines<gfx_submit>[0]); }
    void SetUp() override { screen.start(); }

    /// A list with the floors and walls of a plan, in squares, since light and fog are reckoned for corners.
    static u32 model_of(const cartridge::MapPlan& plan, bool with_mode) {
        // The vertices are written at once while the commands are collected, so the list stands
        // behind them as one piece. It begins at the block's start, so a second model would
        // overwrite the first.
        StageBlock block;
        // The colour is the light alone and the alpha is one, so no textures are needed.
        Commands commands{gfx::pipe_sync(), gfx::geometry(gfx::cull_back, 0),
                          gfx::combine({gfx::zero, gfx::zero, gfx::zero, gfx::shade},
                                       {gfx::zero, gfx::zero, gfx::zero, gfx::one}, gfx::unchanged, gfx::unchanged)};
        if (with_mode) commands.push_back(gfx::render_mode(0xC8112078));
        const auto face = [&](Point corner, Point along, Point up, Point normal) {
            const auto length = [](Point way) { return std::hypot(way.x, way.y, way.z); };
            // A wall 4000 long and 400 high gets 20 columns and 2 rows. A side shorter than 400
            // stays whole.
            const int columns = std::max(1, int(length(along) / 200)), rows = std::max(1, int(length(up) / 200));
            for (int i = 0; i < columns * rows; ++i) {
                const float u = float(i % columns) / float(columns), v = float(i / columns) / float(rows);
                const auto at = [&](float a, float b) {
                    return Point{corner.x + a * along.x + b * up.x, corner.y + a * along.y + b * up.y,
                                 corner.z + a * along.z + b * up.z};
                };
                const float u2 = u + 1 / float(columns), v2 = v + 1 / float(rows);
                commands.push_back(gfx::load_vertices(
                    Ptr<Vertex>(block.square({at(u, v), at(u2, v), at(u2, v2), at(u, v2)}, normal)), 4));
                commands.push_back(gfx::triangles(0, 1, 2, 0, 2, 3));
            }
        };
        for (const auto& [floor, plot] : plan.grounds())
            face({float(plot.left), float(plan.floors[size_t(floor)].height), float(plot.top)},
                 {float(plot.right - plot.left), 0, 0}, {0, 0, float(plot.bottom - plot.top)}, {0, 127, 0});
        for (const auto& wall : plan.walls) {
            const Point along{float(wall.x2 - wall.x1), 0, float(wall.z2 - wall.z1)};
            // A wall that runs along +x for 1000 gets a scale of 0.127 and the normal (0, 0,
            // -127).
            const float scale = 127 / std::hypot(along.x, along.z); // the room is on its left
            face({float(wall.x1), float(plan.floors[size_t(wall.floor)].height + wall.bottom), float(wall.z1)}, along,
                 {0, float(wall.height), 0}, {along.z * scale, 0, -along.x * scale});
        }
        return block.list(commands);
    }

    // Sets the eye both for the view and for the camera's own record, which decides what is behind
    // it. Yaw counts from +z towards +x: from x 6000 to 7000 at the same z it is a quarter turn.
    // The frame's task must come before the run, since it is what fills world_list.
    Picture look(Point eye, Point target, const std::string& name) {
        player_eye.set(0, eye);
        player_target.set(0, target);
        player_camera_angle = 50;
        cameras[0] = GameMachine::scratch<Camera>(0x1000);
        *cameras[0]->position = eye;
        cameras[0]->yaw = std::atan2(target.x - eye.x, target.z - eye.z);
        render_frame_task();
        screen.run(world_list.address);
        Picture shown = screen.show(picture);
        if (std::getenv("KESTRUN_PICTURES")) { // to look at them
            std::ofstream(name + ".rgba", std::ios::binary)
                .write(reinterpret_cast<const char*>(shown.pixels.data()), std::streamsize(shown.pixels.size()));
            std::system(("convert -size 320x240 -depth 8 rgba:" + name + ".rgba " + name + ".png").c_str());
        }
        return shown;
    }
    static int brightness(const Pixel& pixel) { return pixel[0] + pixel[1] + pixel[2]; }
};

TEST_F(AreaPictures, CourtsLieInMoonlight) {
    cartridge::MapPlan plan("a court");
    const int court =
        plan.room({.name = "the court",
                   .area = plan.area({.name = "the court", .fog = 1, .light_mode = Area::along_marker, .lamp = 0}),
                   .plot = {3000, 4000, 7000, 6000},
                   .walls = 400});
    plan.marker(lamp_marker, 0, court, {3500, 900, 4500}, 46, 34); // shines down and to the east
    const u32 model = model_of(plan, true);
    enter(plan, 22);
    stage_areas[0].overlay = Ptr<DisplayCommand>(model);

    const auto wall = [](const Picture& shown) { return shown.at(160, 115); };
    // The first two eyes are both 1000 away from their walls, so fog dims these alike and the
    // difference is the light's. The third looks at the same wall as the first from 3900 away, so
    // there the difference is the fog's.
    const Picture east = look({6000, 150, 5000}, {7000, 150, 5000}, "court_east"),
                  west = look({4000, 150, 5000}, {3000, 150, 5000}, "court_west"),
                  far = look({3100, 150, 5000}, {7000, 150, 5000}, "court_far");
    const Pixel sky = east.at(160, 20);
    // The 1 is the fog that the plan gives its area.
    const auto& fog = lit_rows[3 * 16 + 1].light;
    for (s32 i = 0; i < 3; ++i) EXPECT_NEAR(sky[size_t(i)], fog[i], 8) << "the sky has the fog's colour";
    EXPECT_GT(brightness(east.at(160, 220)), 2 * brightness(sky)) << "the ground";
    EXPECT_GT(brightness(wall(east)), brightness(wall(west)) + 60) << "the moon stands in the west";
    EXPECT_LT(brightness(wall(far)), brightness(wall(east)) - 40) << "what is far away fades into the sky";
}

TEST_F(AreaPictures, HallsFadeIntoTheDark) {
    cartridge::MapPlan plan("a hall");
    const int hall = plan.room({.name = "the hall",
                                .area = plan.area({.name = "the hall",
                                                   .closed = true,
                                                   .fog = 1,
                                                   .light = cartridge::Lighting::lamplight,
                                                   .light_mode = Area::from_lamp,
                                                   .lamp = 1}),
                                .plot = {3000, 4000, 7000, 5000}});
    plan.marker(lamp_marker, 1, hall, {4000, 600, 4500});
    const u32 model = model_of(plan, false);
    // Set 27 fills in addresses that it knows by heart, such as 0x03000000. In this block they
    // lead into the vertices of the model, so they must be replaced before anything is drawn.
    enter(plan, 27);
    // As main models are drawn: between two lists that set them up, by `area_draw`.
    stage_areas[0].overlay = stage_areas[0].underlay = null;
    stage_areas[0].model = Ptr<DisplayCommand>(model);

    // Both look at the east wall, from 1000 and from 3900 away.
    const Picture near = look({6000, 150, 4500}, {7000, 150, 4500}, "hall_near"),
                  far = look({3100, 150, 4500}, {7000, 150, 4500}, "hall_far");
    // A closed area has no sky, so the pixel that is sky in the court must be black here.
    EXPECT_EQ(brightness(near.at(160, 20)), 0) << "no sky";
    const Pixel wall = near.at(160, 115);
    EXPECT_GT(wall[0], wall[2] + 40) << "lamplight is warm";
    EXPECT_LT(brightness(far.at(160, 115)), brightness(wall) / 2) << "the far end lies in the dark";
}

TEST_F(AreaPictures, SceneryIsLitLikeItsPlace) {
    cartridge::MapPlan plan("a court");
    const int area = plan.area({.name = "the court", .fog = 1, .light_mode = Area::along_marker, .lamp = 0});
    const int court = plan.room({.name = "the court", .area = area, .plot = {4000, 4000, 6000, 6000}, .walls = 400});
    plan.marker(lamp_marker, 0, court, {4500, 900, 4500}, 46, 50); // shines down and to the east
    // The box is 80 wide and high around the place looked at. It becomes a piece only with
    // scenery_pieces_spawn, which comes after enter, where the boxes are put in.
    plan.boxes.push_back({{4960, 4960, 5040, 5040}, 0, 80, area, cartridge::SceneryModel::barrel});
    stage_data_kind = 1;
    const u32 model = model_of(plan, true);
    enter(plan, 22);
    stage_areas[0].overlay = Ptr<DisplayCommand>(model);
    scenery_pieces_spawn();

    const Picture shown = look({5000, 180, 4850}, {5000, 40, 5000}, "barrel");
    // Looking along +z, west is on the right of the picture, so the side towards the moon is at x
    // 190.
    const Pixel west = shown.at(190, 120), east = shown.at(130, 120);
    EXPECT_GT(west[0], west[2] + 20) << "a brown barrel";
    EXPECT_GT(brightness(west), brightness(east) + 60);
}

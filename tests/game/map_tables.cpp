/*
 * Checks how a map's block of bytes becomes the game's tables of walls, zones, areas, boxes,
 * markers and placements. Small maps drawn as text show that the values arrive where they should
 * and that nothing of the previous map stays. The great hall's block is then damaged, first one
 * number at a time and later at random, to see that the loader drops or refuses what is wrong and
 * writes nothing outside its tables. One test loads through the cartridge archive, where a failed
 * map must leave the tables empty and tell the user.
 */
#include "game/world/map_tables.hpp"
#include "cartridge/compress.hpp"
#include "cartridge/maps/maps.hpp"
#include "game/stage/stages.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/world/area_boxes.hpp"
#include "game/world/placements.hpp"
#include "guest/errors.hpp"
#include "tests/game/game_threads.hpp"
#include "tests/support/text_map.hpp"

#include <gtest/gtest.h>

#include <random>

using namespace game;

TEST(MapTables, AreFilledFromAPlan) {
    GameMachine machine;
    TextMap map{"######", "#a.#.#", "#...b#", "######"};
    map.plan.pillar(0, {4210, 4210, 4250, 4250}, 90);
    map.plan.boxes.push_back(map.plan.boxes[0]);
    // The same box once more, now turned. A turned box is stored relative to its middle: from 4210
    // to 4250 it is 40 wide, so its low x becomes -20.
    map.plan.boxes[1].turn = 30;
    map.plan.marker(lamp_marker, 5, 0, {4350, 200, 4250});
    map.plan.prop(0, {4150, 0, 4250}, {10, 20, 30}, 9).key = 0x21;
    map.plan.character(0, {4450, 0, 4250}, 0, 3);
    map.plan.route(7, {{4150, 4150}, {4450, 4250, 20}});
    map.load();

    EXPECT_EQ(zone_count, 1);
    const Zone& zone = stage_zones[0];
    EXPECT_EQ(zone.wall_count, 4);
    EXPECT_EQ(zone.box->low->x, 4100);
    EXPECT_EQ(zone.box->high->z, 4300);
    EXPECT_EQ(stage_areas[0].box->high->x, 4500);
    EXPECT_EQ(stage_areas[0].ceiling, 1000);
    EXPECT_EQ(area_of_zone(0), 0);
    // There is one zone, so number 1 is already past the end and belongs to no area.
    EXPECT_EQ(area_of_zone(1), -1);

    // The solid square in the middle has a wall to its left, which faces to the left.
    const GridCell& cell = grid_cells[43 + 41 * grid_width];
    bool found = false;
    for (s32 i = 0; i < cell.count; ++i) {
        // Two steps: the cell names a stretch of grid_nodes, and each entry there is the index of
        // a wall.
        const Node& wall = stage_nodes[u32(grid_nodes[u32(cell.first + i)])];
        const MapPoint &from = map_points[u32(wall.from)], &to = map_points[u32(wall.to)];
        if (from.x != 4300 || to.x != 4300) continue;
        found = true;
        // The direction from one end to the other tells which side a wall faces, so the order of
        // the two points matters.
        EXPECT_GT(from.z, to.z);
        // A wall's box reaches 20 beyond the wall: 4300 - 20 here, and 4200 + 20 in the next line.
        EXPECT_EQ(wall.box->low->x, 4280);
        EXPECT_EQ(wall.box->high->z, 4220);
    }
    EXPECT_TRUE(found);

    EXPECT_EQ(area_boxes[0].box->low->x, 4210);
    EXPECT_EQ(area_boxes[0].box->high->y, 90);
    EXPECT_EQ(area_boxes[1].box->low->x, -20) << "from its middle";
    EXPECT_EQ(area_boxes[1].box->high->y, 90);
    // A first coordinate of -1 ends the list, here right behind the two boxes. Props and
    // characters end the same way.
    EXPECT_EQ(area_boxes[2].position->x, -1);
    EXPECT_EQ(marker_count, 1);
    EXPECT_EQ(prop_placements[0].key, 0x21);
    EXPECT_EQ(prop_placements[0].size[2], 30);
    EXPECT_EQ(prop_placements[1].position[0], -1);
    EXPECT_EQ(character_placements[0].kind, 3);
    EXPECT_EQ(character_placements[1].position[0], -1);
    EXPECT_EQ(stage_routes[0].count, 2);
    EXPECT_EQ(route_points[1].y, 20);
    EXPECT_EQ(map.at('b').x, 4450);

    // Nothing of it stays for the next one.
    stage_zones[0].object = Ptr<ObjectSlot>(0x80134738);
    stage_areas[0].model = Ptr<DisplayCommand>(0x80134738);
    TextMap{"####", "#..#", "####"}.load();
    EXPECT_FALSE(stage_zones[0].object);
    EXPECT_FALSE(stage_areas[0].model);
    EXPECT_EQ(marker_count, 0);
    EXPECT_EQ(area_boxes[0].position->x, -1);
    EXPECT_EQ(prop_placements[0].position[0], -1);
    EXPECT_EQ(character_placements[0].position[0], -1);
}

TEST(MapTables, SlopesKnowTheirHeight) {
    GameMachine machine;
    using cartridge::Side;
    for (const Side uphill : {Side::top, Side::right, Side::bottom, Side::left}) {
        TextMap map{"#######", "#.....#", "#.....#", "#######"};
        const int slope = map.plan.floor({.name = "slope",
                                          .plot = {4200, 4120, 4500, 4280},
                                          .height = -20,
                                          .rise = 60,
                                          .uphill = uphill,
                                          .flags = Zone::slope});
        map.load();
        const Zone& zone = stage_zones[u32(slope)];
        for (const auto& [x, z] : {std::pair(4200, 4120), {4500, 4280}, {4300, 4200}}) {
            const bool along_x = zone.floor.has(Zone::slopes_along_x);
            // A slope rises along one axis, so the field of the other is free and holds the
            // constant: c when it slopes along x, a when along z. Solving for y gives the height.
            const float height =
                along_x ? -(float(x) * zone.a + zone.c) / zone.b : -(float(z) * zone.c + zone.a) / zone.b;
            // The plane's numbers are rounded when stored, hence the tolerance of about one unit.
            EXPECT_NEAR(height, map.plan.height_at(slope, x, z), 1.01) << int(uphill) << ' ' << x << ' ' << z;
        }
    }
}

TEST(MapTables, MarkersAreFoundByKindAndId) {
    GameMachine machine;
    TextMap map{"####", "#..#", "####"};
    // The height serves as a name tag: it shows which of several markers with the same kind and id
    // was found.
    const auto add = [&](MarkerKind kind, int id, int y) {
        map.plan.markers.emplace_back();
        auto& marker = map.plan.markers.back();
        marker->position->y = float(y);
        marker->kind = kind;
        marker->id = u8(id);
    };
    const Ptr<Marker> one = GameMachine::scratch<Marker>(), other = one + 1;
    // Copies the markers word by word, 7 words each, straight into the table, and sets the count
    // itself, since no block is loaded here.
    const auto load = [&] {
        for (u32 i = 0; i < map.plan.markers.size(); ++i)
            for (u32 word = 0; word < 7; ++word)
                (stage_markers + s32(i)).as<u32>()[s32(word)] = map.plan.markers[i].data()[word];
        marker_count = s16(map.plan.markers.size());
    };
    add(spawn_marker, 1, 10);
    load();
    // Both a spawn marker and a view marker are needed for success. With the view missing the
    // answer is false, though the first result is already written.
    EXPECT_FALSE(find_spawn_marker(1, one, other));
    EXPECT_EQ(one->position->y, 10) << "copied all the same";
    for (const int y : {20, 21}) add(spawn_view_marker, 1, y), add(lamp_marker, 1, y + 10);
    load();
    EXPECT_TRUE(find_spawn_marker(1, one, other));
    EXPECT_EQ(other->position->y, 21) << "the last one";
    // The low byte of 0x101 is 1, so an id cut down to a byte would wrongly match.
    EXPECT_FALSE(find_spawn_marker(0x101, one, other));
    EXPECT_TRUE(find_view_marker(1, one));
    EXPECT_EQ(one->position->y, 21);
    EXPECT_TRUE(find_lamp_marker(1, one));
    EXPECT_EQ(one->position->y, 30) << "the first one";
    EXPECT_FALSE(find_lamp_marker(2, one));
    // Still the height from the search before: a lamp that isn't found leaves the result as it
    // was.
    EXPECT_EQ(one->position->y, 30);
}

/// One number that leads nowhere costs no more than what it stands for.
TEST(MapTables, LeaveOutWhatIsOdd) {
    GameMachine machine;
    const cartridge::Bytes sound = cartridge::great_hall().block();
    // Numbers in a block are 16 bits wide with the high byte first.
    const auto read = [&](size_t at) { return s16(sound[at] << 8 | sound[at + 1]); };
    // Steps from record to record until one begins with -1, and returns the place behind that
    // closing record.
    const auto behind = [&](size_t at, size_t record) { // the end of a section
        while (read(at) != -1) at += record;
        return at + record;
    };
    // The sections follow one another, so each is found from the end of the one before. The zones
    // begin at a multiple of 4: an end at 10 is rounded up to 12.
    const size_t walls = behind(0, 8), zone_list = behind(walls, 16), zones = (behind(zone_list, 2) + 3) & ~size_t(3);
    write_bytes(unpacked_map.address, sound);
    map_tables_fill(unpacked_map, u32(sound.size()));
    const s16 all_walls = node_count, all_zones = zone_count, all_areas = area_count;
    const auto cells = [] {
        s32 sum = 0;
        for (u32 i = 0; i < grid_cells.count; ++i) sum += grid_cells[i].count;
        return sum;
    };
    const s32 all_in_cells = cells();
    ASSERT_GT(all_in_cells, 100);
    const s16 second_zone_wall = zone_walls[u32(stage_zones[1].first_wall.value())];

    // Each row overwrites a single number and names the message it must cause. The places are
    // counted from the start of a section or from the end of the block, whose last number belongs
    // to a cell.
    const struct {
        const char* log;
        size_t at;
        s16 value;
    } cases[]{
        {"1 of its walls are damaged", walls + 8, 30000},
        {"1 of its walls' zones are damaged", walls + 12, 30000},
        {"1 of its walls of zones are damaged", zone_list + 4, 30000},
        {"1 of its zones are damaged", zones + 10, 30000},
        {"1 of its walls in cells are damaged", sound.size() - 40000 - 8, -7},
        {"1 of its cells are damaged", sound.size() - 2, 30000},
    };
    for (const auto& [log, at, value] : cases) {
        SCOPED_TRACE(log);
        cartridge::Bytes block = sound;
        block[at] = u8(value >> 8);
        block[at + 1] = u8(value);
        write_bytes(unpacked_map.address, block);
        testing::internal::CaptureStderr();
        EXPECT_NO_THROW(map_tables_fill(unpacked_map, u32(block.size())));
        EXPECT_NE(testing::internal::GetCapturedStderr().find(log), std::string::npos);
        // The counts stay the same because a damaged entry keeps its place; taking it out would
        // shift the indices by which others refer to the rest.
        EXPECT_EQ(node_count, all_walls);
        EXPECT_EQ(zone_count, all_zones);
        EXPECT_EQ(area_count, all_areas);
        // The damaged wall may drop out of its cells, or a cell may lose its walls, but the sum
        // must not change by more than 20.
        EXPECT_NEAR(cells(), all_in_cells, 20);
        EXPECT_EQ(zone_walls[u32(stage_zones[1].first_wall.value())], second_zone_wall) << "others keep theirs";
        // Whatever was damaged, each index still in a cell must lead to an existing wall. As an
        // unsigned number a negative index becomes huge and fails as well.
        for (u32 i = 0; i < grid_cells.count; ++i)
            for (s32 k = 0; k < grid_cells[i].count; ++k)
                ASSERT_LT(u32(s32(grid_nodes[u32(grid_cells[i].first + k)])), u32(all_walls));
    }
}

TEST(MapTables, AMapThatCantBeLoadedEndsTheStage) {
    // Static, because the message box takes a plain function, and the lambda given to it below
    // can't capture anything.
    static std::vector<std::string> messages;
    messages.clear();
    const cartridge::Bytes yard = cartridge::yard(true).block();
    const cartridge::Bytes half(yard.begin(), yard.begin() + 2000);
    // Map 0 is whole, map 1 is empty and map 2 breaks off after 2000 bytes.
    cartridge::Bytes image =
        cartridge::pack_archive(std::vector{cartridge::compress(yard), {}, cartridge::compress(half)});
    // The archive has to lie at its own address in the cartridge, so zeros fill the image in front
    // of it.
    image.insert(image.begin(), maps_archive.value, 0);
    image.resize(image.size() + 0x2000);
    trelix::release_rom_image(image);
    vesperin::set_message_box([](const char* text) { messages.push_back(text); });

    GameThreads threads;
    threads.play([&] {
        pi_setup();
        // Empty, cut short, past the end and negative. Map 0 is loaded before each, so that there
        // are filled tables for the failure to clear.
        for (const s16 map : {1, 2, 83, -1}) {
            current_map = 0;
            EXPECT_TRUE(load_stage_tables());
            EXPECT_EQ(area_count, 2);
            current_map = map;
            EXPECT_FALSE(load_stage_tables()) << map;
            EXPECT_EQ(area_count + zone_count + node_count + marker_count, 0) << "nothing of map 0 is left";
            EXPECT_NE(messages.back().find("Map " + std::to_string(map) + ' '), std::string::npos) << messages.back();
        }
    });
    // One for each map that failed, and none for the four good loads between them.
    EXPECT_EQ(messages.size(), 4u);
    vesperin::set_message_box(nullptr);
}

TEST(MapTables, DamagedBlocksDoNoHarm) {
    GameMachine machine;
    struct Room {
        u32 start, end;
    };
    // Reads address, type and length out of the array's own type, so the ranges follow if a table
    // changes its size.
    const auto room = []<u32 Address, class T, u32 Count>(GlobalArray<Address, T, Count>) {
        return Room{Address, Address + Count * u32(sizeof(T))};
    };
    std::vector<Room> tables{room(map_points),           room(stage_nodes),
                             room(zone_walls),           room(stage_zones),
                             room(door_placements),      room(stage_markers),
                             room(area_zones),           room(stage_areas),
                             room(area_boxes),           room(prop_placements),
                             room(character_placements), room(route_points),
                             room(stage_routes),         room(grid_nodes),
                             room(grid_cells),           {node_count.address, area_count.address + 4}};
    // In order of address, so that what lies between two neighbours is the gap the test has to
    // watch.
    std::ranges::sort(tables, {}, &Room::start);
    // Whatever lies between the tables belongs to somebody else.
    const auto others = [&] {
        // Multiplying by 31 at each word makes the sum depend on the order too, so two swapped
        // words are noticed. Only whole aligned words inside the gaps are read.
        u64 sum = 0;
        for (size_t i = 0; i + 1 < tables.size(); ++i)
            for (u32 at = (tables[i].end + 3) & ~3u; at + 4 <= tables[i + 1].start; at += 4)
                sum = sum * 31 + *Ptr<u32>(at);
        return sum;
    };
    for (size_t i = 0; i + 1 < tables.size(); ++i) {
        ASSERT_LE(tables[i].end, tables[i + 1].start);
        // Filled with a pattern, because a stray zero written over zeros would go unnoticed.
        fill_memory(tables[i].end, 0xA5, tables[i + 1].start - tables[i].end);
    }
    const u64 before = others();

    const cartridge::Bytes good = cartridge::great_hall().block();
    // A fixed seed, so that a failing round can be repeated.
    std::mt19937 random(1);
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    const bool long_run = std::getenv("KESTRUN_LONG_TESTS") != nullptr;
    int refused = 0;
    testing::internal::CaptureStderr(); // many lines
    for (int round = 0; long_run ? std::chrono::steady_clock::now() < end : round < 3000; ++round) {
        cartridge::Bytes block = good;
        const size_t tables_end = good.size() - 40000; // most of a block is its grid
        for (u32 i = random() % 8 + 1; i > 0; --i) {
            // One change in four may fall anywhere. The others go into the tables in front of the
            // grid, which would otherwise be hit rarely, being the smaller part.
            const size_t at = random() % (random() % 4 == 0 ? good.size() : tables_end);
            // Half of the bytes become 0xFF, and at ^ 1 is the other byte of the same 16-bit
            // number, so that some numbers turn into -1, the mark that ends a list.
            block[at] = random() % 2 == 0 ? u8(0xFF) : u8(random());
            if (random() % 4 == 0) block[at ^ 1] = block[at];
        }
        if (random() % 8 == 0) block.resize(random() % block.size());
        write_bytes(unpacked_map.address, block);
        // A runtime_error counts as a proper refusal. Other exceptions aren't caught here and fail
        // the test.
        try {
            map_tables_fill(unpacked_map, u32(block.size()));
            stage_nodes_init();
        } catch (const std::runtime_error&) {
            ++refused;
        }
        if (round % 64 != 0) continue;
        ASSERT_EQ(others(), before) << round;
    }
    testing::internal::GetCapturedStderr();
    EXPECT_EQ(others(), before);
    // Makes sure that the damage was severe enough to be refused often; otherwise the rounds would
    // prove little.
    EXPECT_GT(refused, 100);
}

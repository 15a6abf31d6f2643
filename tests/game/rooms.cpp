/// The sample's rooms, drawn by the game's own routines.
#include "cartridge/rooms/rooms.hpp"
#include "cartridge/maps/maps.hpp"
#include "cartridge/stage_blocks.hpp"
#include "game/camera/camera.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/stage/stages.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/character.hpp"
#include "tests/support/game_machine.hpp"
#include "tests/support/reference_pictures.hpp"
#include "tests/support/text_map.hpp"

using namespace game;

namespace {

/// Where one looks from, and at what.
struct Look {
    const char* name;
    // expect_as_they_were loads a room only when the set changes, so neighbouring looks with the
    // same set must name the same map too.
    int set, map;
    Point eye, target;
    // Goes onto the sheet that is compared with the reference. Looks without it are drawn only
    // when KESTRUN_ROOM picks them by name.
    bool on_sheet = false;
    // The two entries of current_areas[0] while the picture is drawn; the player stands in the
    // first.
    s16 area = 0, second = -1;
};

// The constructor prepares the game's globals and catches its display list, SetUp starts the
// screen, enter loads a room, and look draws one picture of it. A look needs an enter before it,
// since the room stays loaded from one look to the next.
class RoomPictures : public testing::Test {
protected:
    static constexpr u32 picture = 0x80500000, room = 0x80420000;
    GameMachine machine;
    const Ptr<Character> player = characters;
    OffscreenScreen screen{guest::memory, 320 * enlarged(), 240 * enlarged()};
    // Static because the replacement routine, a lambda without captures, has to write it. It holds
    // the list that look runs.
    static inline Ptr<DisplayCommand> world_list;

    /// KESTRUN_PICTURES=4 makes pictures to look at, so many times as large.
    static u32 enlarged() {
        const char* wanted = std::getenv("KESTRUN_PICTURES");
        // atoi gives 0 for text that isn't a number, and the maximum turns that and negative
        // values into 1.
        return wanted ? u32(std::max(1, std::atoi(wanted))) : 1;
    }

    RoomPictures() {
        object_pool_init();
        game_mode_bits = mode_play;
        player_mode_bits = one_player;
        player->role = s16(Character::player);
        player_records[0] = player;
        segment_1 = 0x8023A2C0;
        // Of the assets, those that begin in the stage's common data are copied, each as far from
        // segment_1 as it lies from the start of that range: one 0x100 into the range lands at
        // segment_1 + 0x100.
        for (const cartridge::Asset& asset : cartridge::assets)
            if (asset.offset >= stage_common_data_place &&
                asset.offset < stage_common_data_place + stage_common_data_size)
                write_bytes(segment_1 + asset.offset.value - stage_common_data_place.value, asset.make());
        depth_buffer = 0x80580000;
        target_frame_buffer = picture;
        whole_clears = 2;
        // In place of submitting, this only notes the list's address, and only for the triangle
        // microcode, so that look can run the list itself. Lists for other microcode are dropped.
        replace_routine(routines<gfx_submit>[0], [](u8*, trelix_context* c) {
            if (u32(c->r[6]) == triangle_microcode) world_list = Ptr<DisplayCommand>(u32(c->r[4]));
        });
    }
    // The table of routines outlives this fixture, so the replacement must not stay behind for
    // later tests.
    ~RoomPictures() override { restore_routine(routines<gfx_submit>[0]); }
    void SetUp() override {
        if (enlarged() > 1) screen.application.userConfig.resolution = Ulvo::ResolutionMode::WindowIntegerScale;
        screen.start();
    }

    // The set must be listed in room_sets, as the entry found is used at once. Models become a
    // block of lists and a run of textures, each written to its own place, before the area's
    // drawing object is spawned.
    void enter(int set, int map) {
        const auto found = std::ranges::find(cartridge::room_sets, set, &cartridge::RoomSet::set);
        const cartridge::RoomModels models = found->build();
        const auto [block, textures] = cartridge::room_data(set, models);
        write_bytes(cartridge::unpacked_textures, textures);
        write_bytes(room, block);
        segment_3 = room;
        // These four all point just past the block: with 0x3000 bytes of it, to 0x80423000.
        segment_4 = segment_5 = segment_6 = segment_10 = room + u32(block.size());
        TextMap::load(cartridge::map_plan(map));
        object_pool_init();
        const Ptr<ObjectSlot> slot = object_alloc(0, not_updated, not_drawn);
        slot->record = Ptr<ObjectRecord>(player.address);
        stage_data_index = s16(set);
        spawn_area_draw_object(slot);
    }

    void expect_as_they_were(std::span<const Look> all, const char* name);

    // Renders one frame by the game's own task, which leaves its list in world_list through the
    // replaced routine. Only then can the screen run that list and the picture be read back.
    Picture look(const Look& from) {
        current_areas[0].first = from.area;
        current_areas[0].second = from.second;
        player->area = from.area;
        player_eye.set(0, from.eye);
        player_target.set(0, from.target);
        player_camera_angle = 50;
        render_frame_task();
        screen.run(world_list.address);
        Picture shown = screen.show(picture);
        // The variable being set is enough: with a value of 1 the pictures are saved at normal
        // size and the sheet is still compared.
        if (std::getenv("KESTRUN_PICTURES")) save_picture(shown, from.name + std::string(".png"));
        return shown;
    }
};

// The order here is the order on the sheet, so moving a marked look changes the reference picture.
// Nine are marked, which makes three rows of three, 960 by 720.
constexpr Look looks[]{
    {"yard_start", 22, 0, {5000, 170, 3900}, {5000, 230, 5000}, true},
    {"yard_gate", 22, 0, {4700, 170, 5000}, {5000, 300, 6200}, true},
    {"yard_door", 22, 0, {5180, 170, 5880}, {4960, 150, 6200}},
    {"yard_outer_gate", 22, 0, {5250, 170, 4200}, {4980, 150, 3800}},
    {"yard_shed", 22, 0, {4700, 170, 4000}, {5700, 150, 4600}, true},
    {"yard_shed_door", 22, 0, {5800, 170, 3950}, {5900, 80, 4200}},
    {"yard_back", 22, 0, {5200, 170, 6000}, {4900, 150, 4200}},
    {"yard_air", 22, 0, {3900, 1300, 3500}, {5100, 100, 5400}},
    {"hall_start", 27, 16, {5000, 170, 4350}, {5000, 200, 5400}, true},
    {"hall_back", 27, 16, {4900, 170, 5650}, {5200, 230, 4400}},
    {"hall_fire", 27, 16, {4500, 200, 4900}, {6000, 150, 5350}, true},
    {"hall_gallery", 27, 16, {5500, 170, 5500}, {4000, 200, 4700}},
    {"hall_chambers", 27, 16, {5600, 170, 5800}, {4700, 120, 6700}},
    {"cellar_vault", 16, 17, {4600, -130, 4200}, {5600, -180, 4800}, false, 0, 9},
    {"cellar_pillar_right", 16, 17, {4660, -130, 4800}, {4920, -80, 4480}},
    {"cellar_pillar", 16, 17, {5740, -130, 4800}, {5480, -80, 4480}},
    {"cellar_opening", 16, 17, {5250, -130, 4600}, {4850, -130, 5000}},
    {"cellar_sill", 16, 17, {5500, -130, 4400}, {5850, -290, 4520}, false, 0, 9},
    {"cellar_second", 16, 17, {5300, -130, 5100}, {4700, -180, 5900}},
    {"cellar_well", 16, 17, {6150, -130, 4450}, {6700, -200, 4600}, false, 9},
    {"tower_ground", 35, 52, {5400, 170, 5500}, {4600, 300, 4500}, true},
    {"tower_top", 35, 52, {5450, 730, 5500}, {4700, 300, 4500}},
    {"roof_moon", 36, 62, {5300, 170, 3900}, {4900, 200, 5800}},
    {"roof_back", 36, 62, {5000, 170, 6100}, {5300, 170, 4500}, true},
    {"cloister_a", 37, 64, {4300, 170, 4200}, {5400, 170, 6000}},
    {"cloister_b", 37, 64, {5800, 170, 5800}, {4500, 170, 4200}},
    {"eyrie_ledge", 39, 80, {7500, 170, 4100}, {7400, 250, 2500}, false, 4, 0},
    {"training_yard", 1, 81, {5000, 170, 4300}, {5000, 200, 5600}, true},
    {"small_fire", 38, 1, {5050, 170, 4560}, {4950, 130, 5500}, true},
    {"small_door", 38, 1, {5300, 170, 5400}, {4600, 130, 4600}},
};
// Six of these are marked, for a sheet of two rows, 960 by 480.
constexpr Look looks_at_matches[]{
    {"gallery_floor", 33, 65, {4250, 190, 4900}, {5700, 130, 5200}, true},
    {"gallery_above", 33, 65, {5500, 330, 4300}, {4700, 130, 5600}},
    {"garden_path", 23, 66, {4200, 170, 4150}, {4800, 150, 5400}, true},
    {"garden_lawn", 23, 66, {5000, 260, 5450}, {5050, 60, 4600}},
    {"vaults_middle", 25, 67, {4700, 170, 5350}, {5300, 130, 4600}},
    {"vaults_side", 25, 67, {5850, 170, 4100}, {4700, 100, 4300}, true},
    {"barn_straw", 28, 69, {4150, 190, 4350}, {5400, 110, 5100}, true},
    {"barn_wall", 28, 69, {5300, 190, 5700}, {4800, 130, 4300}},
    {"chapel_aisle", 30, 70, {5000, 190, 5950}, {5000, 200, 4000}},
    {"chapel_pews", 30, 70, {4350, 190, 4100}, {5600, 130, 5300}, true},
    {"kitchen_hearth", 31, 71, {5350, 200, 5500}, {4850, 110, 4450}, true},
    {"kitchen_shelves", 31, 71, {5500, 190, 4600}, {4400, 110, 5000}},
};

} // namespace

// Draws the chosen looks one after another, sets them side by side on a sheet that grows by a row
// when needed, and compares the whole sheet with the named reference.
void RoomPictures::expect_as_they_were(std::span<const Look> all, const char* name) {
    constexpr u32 columns = 3, width = 320, height = 240;
    Picture sheet{columns * width, 0, {}};
    // No look has this set, so the first one chosen always enters its room.
    int set = -1;
    u32 count = 0;
    const char* wanted = std::getenv("KESTRUN_ROOM");
    for (const Look& from : all) {
        // KESTRUN_ROOM matches any part of a name and overrides the mark: "cellar" draws all the
        // cellar looks, and "yard" also draws training_yard.
        if (wanted ? std::string(from.name).find(wanted) == std::string::npos : !from.on_sheet) continue;
        if (from.set != set) enter(set = from.set, from.map);
        const Picture shown = look(from);
        // Enlarged pictures don't fit the sheet's cells. They have been saved by look already.
        if (shown.width != width) continue;
        // Cells fill from left to right, then downwards: the fifth picture, with count 4, goes to
        // left 320, top 240.
        const u32 left = count % columns * width, top = count / columns * height;
        sheet.height = top + height;
        // The sheet's width never changes, so rows copied earlier keep their place when it grows
        // at the bottom.
        sheet.pixels.resize(size_t(sheet.width) * sheet.height * 4);
        // A picture's row is 1280 bytes and the sheet's is 3840, so each row has to be copied by
        // itself.
        for (u32 y = 0; y < height; ++y)
            std::copy_n(&shown.pixels[size_t(y) * width * 4], width * 4,
                        &sheet.pixels[(size_t(top + y) * sheet.width + left) * 4]);
        ++count;
    }
    // A selection or an enlarged run has no matching reference; such a run is for looking at and
    // compares nothing.
    if (!wanted && enlarged() == 1) expect_reference_picture(sheet, name);
}

/// After a change that is meant: KESTRUN_ACCEPT=1, and look at the new picture.
TEST_F(RoomPictures, AreAsTheyWere) { expect_as_they_were(looks, "rooms.png"); }
TEST_F(RoomPictures, OfMatchesAreAsTheyWere) { expect_as_they_were(looks_at_matches, "match_rooms.png"); }

// Sets 22 and 36 stand here twice, because the same models must fit the plans of two maps. A new
// room needs its pair here to be covered by the two tests below.
static constexpr struct {
    int set, map;
} rooms_of_maps[]{{22, 0}, {22, 63}, {27, 16}, {38, 1},  {16, 17}, {35, 52}, {36, 62}, {37, 64}, {39, 80},
                  {1, 81}, {33, 65}, {23, 66}, {25, 67}, {36, 68}, {28, 69}, {30, 70}, {31, 71}};
static cartridge::RoomModels models_of(int set) {
    return std::ranges::find(cartridge::room_sets, set, &cartridge::RoomSet::set)->build();
}

// Tries 49 points on each floor of the plan, at the height the plan gives there, and wants ground
// from at least one model under each.
TEST(Rooms, HaveGroundWhereverOneCanStand) {
    for (const auto& [set, map] : rooms_of_maps) {
        const cartridge::RoomModels models = models_of(set);
        const cartridge::MapPlan plan = cartridge::map_plan(map);
        for (int i = 0; i < int(plan.floors.size()); ++i) {
            if (plan.floors[size_t(i)].lifted != 0) continue; // a lift is its own ground
            const auto& [left, top, right, bottom] = plan.floors[size_t(i)].plot;
            for (int column = 0; column <= 6; ++column) {
                for (int row = 0; row <= 6; ++row) {
                    // The points keep 3 off the edges. Multiplying before dividing keeps them
                    // evenly spread in whole numbers: a plot from 4000 to 4100 gives 4003, 4018
                    // and so on up to 4097.
                    const int x = left + 3 + (right - left - 6) * column / 6,
                              z = top + 3 + (bottom - top - 6) * row / 6;
                    const Point place{float(x), float(plan.height_at(i, x, z)), float(z)};
                    const bool found =
                        std::ranges::any_of(models, [&](const auto& m) { return m.has_ground(place, 4); });
                    ASSERT_TRUE(found) << plan.name << ", " << plan.floors[size_t(i)].name << ": a hole at " << x
                                       << ", " << z;
                }
            }
        }
    }
}

/// Only the plan's walls stop people. Whoever goes along them must not bump into anything else that is drawn.
TEST(Rooms, ShowNothingThatOneWalksInto) {
    using cartridge::operator+, cartridge::operator-, cartridge::operator*, cartridge::unit;
    constexpr float half_body = 45, chest = 14; // as far as walls keep off, and what is seen of it
    for (const auto& [set, map] : rooms_of_maps) {
        const cartridge::RoomModels models = models_of(set);
        const cartridge::MapPlan plan = cartridge::map_plan(map);
        // True where the plan lets a body stand on the given floor: at least its half width inside
        // the plot, and clear of raised floors and blocks.
        const auto can_stand = [&](Point place, int on) {
            // A positive margin widens the plot and a negative one shrinks it: 4000 to 5000 with
            // -45 leaves what lies between 4045 and 4955, ends excluded.
            const auto holds = [&](const cartridge::Plot& plot, float margin) {
                return place.x > float(plot.left) - margin && place.x < float(plot.right) + margin &&
                       place.z > float(plot.top) - margin && place.z < float(plot.bottom) + margin;
            };
            const auto lies_under = [&](const cartridge::MapPlan::Floor& floor) { // stairs and platforms are solid
                // Measured from the feet to the floor's highest point. A flat floor gives 0 for
                // itself and so doesn't rule itself out, and one 300 or more above counts as
                // overhead.
                const float rise = float(floor.height + floor.rise) - place.y;
                return holds(floor.plot, half_body) && rise > 0 && rise < 300;
            };
            return holds(plan.floors[size_t(on)].plot, -half_body) && std::ranges::none_of(plan.floors, lies_under) &&
                   std::ranges::none_of(plan.blocks, [&](const auto& b) { return holds(b.plot, half_body); });
        };
        for (const cartridge::MapPlan::Wall& wall : plan.walls) {
            if (wall.bottom != 0) continue;
            const Point start{float(wall.x1), float(plan.floors[size_t(wall.floor)].height), float(wall.z1)};
            const Point way = Point{float(wall.x2), start.y, float(wall.z2)} - start;
            // At right angles to the wall, on a side that depends on the order of its ends: a wall
            // running towards greater x is walked on the side of smaller z. The extra 1 is needed
            // because can_stand excludes a distance of exactly 45.
            const Point out = unit({way.z, 0, -way.x}) * (half_body + 1);
            for (float gone = 0; gone < cartridge::length(way); gone += 10) {
                const Point place = start + unit(way) * gone + out;
                // Near corners, blocks and stairs the path leaves the ground one can stand on;
                // those places don't count.
                if (!can_stand(place, wall.floor)) continue;
                for (const float height : {50.0f, 80.0f, 110.0f, 160.0f}) {
                    // The line tested runs across the body from 60 to 32 off the wall, so things
                    // drawn closer to the wall than 32 are allowed.
                    const Point body = place + Point{0, height, 0}, side = unit(out) * chest;
                    const auto is_there = [&](const auto& model) { return model.hidden(body + side, body - side); };
                    ASSERT_FALSE(std::ranges::any_of(models, is_there))
                        << plan.name << " at " << body.x << ", " << body.y << ", " << body.z;
                }
            }
        }
    }
}

// Checks that each set's data fits its room in memory, then walks its display lists and checks
// that the textures and vertices they name lie within that data.
TEST(Rooms, ReadNothingBeyondTheirData) {
    for (const auto& [set, build] : cartridge::room_sets) {
        const auto [lists, textures] = cartridge::room_data(set, build());
        EXPECT_LE(lists.size(), cartridge::models_room) << set;
        EXPECT_LE(textures.size(), cartridge::unpacked_textures_room) << set;
        // Addresses whose top byte is 3 count from the block that enter puts in segment_3; others
        // must lie in the unpacked textures. For 0x03000120 and 64 bytes, the block must be at
        // least 352 long.
        const auto is_inside = [&](u32 address, u32 size) {
            const bool is_list = address >> 24 == 3;
            const u32 start = address - (is_list ? 0x03000000 : cartridge::unpacked_textures);
            return start + size <= (is_list ? lists.size() : textures.size());
        };
        // Puts four bytes together with the highest first, whatever the order of the machine
        // running the test.
        const auto word = [&](size_t at) {
            return u32(lists[at] << 24 | lists[at + 1] << 16 | lists[at + 2] << 8 | lists[at + 3]);
        };
        // Lists are the last part of their block: from the last end back to what isn't a command.
        int images = 0, vertices = 0;
        // A command is two words, hence steps of 8. A command whose first word is zero would end
        // the walk early and leave those before it unchecked.
        for (size_t at = lists.size() - 8; at > 0 && word(at) != 0; at -= 8) {
            const u32 command = word(at), address = word(at + 4);
            if (command >> 24 == 0xFD) {
                EXPECT_TRUE(is_inside(address, cartridge::art::Texture::bytes)) << set;
                ++images;
            } else if (command >> 24 == 0x01) {
                // Bits 12 to 19 hold the number of vertices, 16 bytes each: 0x01020040 loads 32 of
                // them, 512 bytes.
                EXPECT_TRUE(is_inside(address, (command >> 12 & 0xFF) * 16)) << set;
                ++vertices;
            }
        }
        // These counts show that the walk really went through lists; one that stopped at once
        // would otherwise pass with nothing checked.
        EXPECT_GT(images, 1) << set;
        EXPECT_GT(vertices, images) << set;
    }
}

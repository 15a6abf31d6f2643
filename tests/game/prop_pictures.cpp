/// Contact sheets of doors and props, as the game draws them in the great hall.
#include "cartridge/models/props.hpp"
#include "game/math/random.hpp"
#include "game/props/breakables.hpp"
#include "game/props/cradle.hpp"
#include "game/props/doors.hpp"
#include "game/props/great_bird.hpp"
#include "game/props/messages.hpp"
#include "game/props/panes.hpp"
#include "game/props/props.hpp"
#include "game/props/turrets.hpp"
#include "game/system/keyed_list.hpp"
#include "tests/support/game_screen.hpp"
#include "tests/support/stage_play.hpp"
#include "vesperin/os_routines.hpp"

#include <gtest/gtest.h>

using namespace game;

// Photographs doors and props through a scene's camera and compares the pictures, joined to one
// sheet, with a reference. The same seed and a clock that stands still make the chance in smoke
// and sparks repeat from run to run. SetUp brings map 16 up and clears the enemies out of view. A
// test then puts up things or sends messages, steps, and calls look for each picture; check comes
// last, as it lays out whatever look has gathered.
struct PropPictures : testing::Test, StagePlay {
    GameScreen screen;
    std::vector<Picture> pictures;

    // Smoke and sparks ask the clock for chance.
    static void clock(u8*, trelix_context* c) { c->r[2] = c->r[3] = 0; }
    PropPictures() {
        replace_routine(routines<osGetTime_trelix>[0], clock);
        replace_routine(routines<osGetCount_trelix>[0], clock);
    }
    ~PropPictures() override {
        restore_routine(routines<osGetTime_trelix>[0]);
        restore_routine(routines<osGetCount_trelix>[0]);
    }
    void SetUp() override {
        random_seed = 1;
        leave_out_stories();
        start(16);
        step(60); // until the picture has come out of black
        screen.start();
        // Enemies are moved far aside instead of being freed, so the list walked here stays whole.
        for (Ptr<ObjectSlot> slot = update_head; slot; slot = slot->updates->next)
            if (slot->role == enemy_role) slot->record.as<Character>()->position->x = 9000;
    }

    /// Seen by a scene's camera.
    void look(Point eye, Point target) {
        game_mode_bits = mode_event | event_is_updated;
        event_camera_on = 1;
        event_camera_angle = 50;
        whole_clears = 0; // nobody has drawn the frames before
        event_eye.set(0, eye);
        event_target.set(0, target);
        // The new camera shows in the frame of this step. Things move on in it as well, so a look
        // costs one step of whatever is shown.
        step(1);
        pictures.push_back(screen.show(frame));
    }
    // Writes over placement 60 + key and puts it up with memory 150 + key. Key 1 takes placement
    // 61 and memory 151, and hears messages for 0x51.
    static void put(u8 kind, u8 model, Point at, Point size, u8 key, s16 heading = 0) {
        static constexpr s32 memory = 150;
        const s32 index = 60 + key;
        const Ptr<PropPlacement> made = prop_placements + index;
        fill_memory(made.address, 0, sizeof(PropPlacement));
        for (s32 i = 0; i < 3; ++i) {
            made->position[i] = s16((&at.x)[i]);
            made->size[i] = s16((&size.x)[i]);
        }
        made->heading = heading;
        made->hit_points = 1;
        made->kind = kind;
        made->model = model;
        made->wreck = u8(model + 1);
        made->key = u8(0x50 + key);
        stage_progress->props[memory + key] = u8(PropMemory::is_there);
        prop_spawn_special(made, memory + key, index);
    }
    void check(const std::string& name, u32 columns) {
        // Rows are rounded up: 6 pictures in 3 columns give (6 + 3 - 1) / 3 = 2 rows, a sheet of
        // 960 by 480. Places left over stay white.
        Picture sheet{320 * columns, 240 * u32((pictures.size() + columns - 1) / columns), {}};
        sheet.pixels.resize(size_t(sheet.width) * sheet.height * 4, 255);
        for (size_t i = 0; i < pictures.size(); ++i)
            for (u32 y = 0; y < 240; ++y)
                std::copy_n(&pictures[i].pixels[y * 320 * 4], 320 * 4,
                            &sheet.pixels[((i / columns * 240 + y) * sheet.width + i % columns * 320) * 4]);
        expect_reference_picture(sheet, name);
    }
};

TEST_F(PropPictures, DoorsOpenAsTheyDid) {
    constexpr float doors[]{4205, 4505, 5000, 5305, 5710};
    for (const float x : doors) look({x, 150, 5330}, {x, 110, 5710});
    for (const int frames : {12, 30})
        for (s16 door = 0; door < 5; ++door) {
            // A door gets its message anew before each step of its turn, and none while the others
            // have theirs.
            for (int frame = 0; frame < frames; ++frame) {
                keyed_list_add(for_doors, door, Door::open, 0);
                step(1);
            }
            const float x = doors[door];
            look({x, 150, 5330}, {x, 110, 5710});
        }
    check("doors.png", 5);
}

TEST_F(PropPictures, ThingsBreakAsTheyDid) {
    using cartridge::PropModel;
    constexpr Point place{5000, 0, 5000};
    put(PropKind::crate, PropModel::crate, {place.x - 130, 0, place.z}, {40, 80, 40}, 1, 20);
    put(PropKind::machine, PropModel::machine, {place.x, 0, place.z + 60}, {40, 100, 30}, 2, 200);
    put(PropKind::jar, PropModel::jar, {place.x + 80, 0, place.z - 60}, {20, 60, 20}, 3);
    put(PropKind::pane, PropModel::pane, {place.x + 170, 0, place.z + 60}, {60, 160, 5}, 4, -20);
    step(2);
    const Point eye{5000, 150, 4600}, target{5010, 50, 5000};
    look(eye, target);
    for (s16 key = 0x51; key <= 0x54; ++key) keyed_list_add(for_props, s16(key | 0x100), PropMessage::destroy, 0);
    // These steps add up, with one more for each look: the pictures show the things 4, 11, 22, 37
    // and 118 steps after the message.
    for (const int frames : {3, 6, 10, 14, 80}) {
        step(frames);
        look(eye, target);
    }
    check("broken_things.png", 3);
}

TEST_F(PropPictures, MachinesStandInTheEyrieAsTheyDid) {
    start(80);
    step(30);
    look({7500, 500, 3600}, {7500, 250, 2500});
    look({7050, 250, 2900}, {7000, 20, 2500});
    // A timer set to a sequence starts it. All three run at once, and the last picture shows them
    // after 101 steps.
    game::platform->timer = rise_begins;
    cradle->timer = cradle_opens;
    great_bird->timer = GreatBird::tilts;
    step(100);
    look({7500, 500, 3600}, {7500, 250, 2500});
    check("machines.png", 3);
}

TEST_F(PropPictures, OtherThingsStandThereAsTheyDid) {
    look({5650, 150, 5000}, {5850, 60, 5000});  // the turret
    look({4700, 120, 6250}, {4010, 60, 6400});  // beams, from the side
    look({5700, 120, 6100}, {5950, 60, 6200});  // a switch
    look({5750, 110, 4600}, {5860, 30, 4400});  // jars
    look({4150, 260, 4600}, {4150, 165, 4400}); // something to pick up
    put(PropKind::pane, cartridge::PropModel::pane, {5000, 0, 5000}, {60, 160, 5}, 1);
    step(2);
    look({5060, 120, 4780}, {5000, 80, 5000});
    check("props.png", 3);
}

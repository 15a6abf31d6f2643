/// A small room with one wall, as the game draws it: for pictures of what flies, burns or shines.
#pragma once

#include "cartridge/models/model_block.hpp"
#include "cartridge/stage_blocks.hpp"
#include "game/graphics/frame.hpp"
#include "game/stage/stage_data.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/system/decompressor.hpp"
#include "game/two_d/fade.hpp"
#include "game/weapons/rockets.hpp"
#include "game/world/lights.hpp"
#include "tests/game/shooting_range.hpp"
#include "tests/support/game_screen.hpp"

using namespace game;

// Drawing is caught instead of carried out: the constructor replaces gfx_submit, so each task the
// game hands over is noted in lists, and look() gives those to the screen. SetUp must have started
// the screen before the first look.
struct PictureRoom : ShootingRange {
    static constexpr u32 models = 0x80420000;
    static constexpr Point wall{5000, 0, 5000}; // its middle at the floor; one looks at it along +z
    GameScreen screen;
    // Static because the replacement routine is a lambda without captures, which can't reach a
    // particular room. Rooms therefore share it, and look() empties it before each frame.
    static inline std::vector<vesperin::OSTask> lists;

    PictureRoom() {
        // The arguments arrive in registers: r4 holds the list's address, r5 its size and r6 the
        // index of the microcode.
        replace_routine(routines<gfx_submit>[0], [](u8*, trelix_context* c) {
            const Microcode& microcode = graphics_microcodes[u32(c->r[6])];
            vesperin::OSTask& task = lists.emplace_back();
            task.data = u32(c->r[4]);
            task.data_size = u32(c->r[5]);
            task.microcode = microcode.code;
            task.microcode_data = microcode.data;
        });
        cartridge::MapPlan plan("a room");
        plan.area({.name = "indoors", .ceiling = 1000});
        // The plot ends at z 5000, where the wall stands, and leaves 900 either side of its
        // middle.
        plan.room({.name = "room", .plot = {4100, 4100, 5900, 5000}});
        TextMap::load(plan);
        segment_1 = 0x8023A2C0;
        for (const cartridge::Asset& asset : cartridge::assets) {
            const u32 offset = asset.offset.value;
            // Common data keeps its layout: an asset 0x40 past the start of the block goes 0x40
            // past common_models. The block's end itself is excluded.
            if (offset >= common_data_place.value && offset < common_data_place.value + common_data_size)
                write_bytes(common_models + offset - common_data_place.value, asset.make());
            else if (offset == stage_common_data_place.value) write_bytes(segment_1, asset.make());
            else if (asset.offset == cartridge::effects_block) unpack(asset, effect_images_start);
            else if (asset.offset == cartridge::water_block) unpack(asset, 0x802C8400);
            else if (asset.offset == cartridge::place_of_block(packed_block_4).place) unpack(asset, 0x80322400);
        }
        // The wall's block is written to this address and names itself by segment 3, so the two
        // must agree.
        segment_3 = segment_4 = segment_5 = segment_6 = segment_10 = models;
        depth_buffer = 0x80580000;
        target_frame_buffer = frame_buffers[0] = 0x80500000;
        frame_buffer_table = frame_buffers;
        frame_buffer_count = 1;
        whole_clears = 2;
        screen_fade->level = 0;
        player_camera_angle = 50;
        const LightSet<2>& lights = *stage_areas[0].lights;
        light_colour_set(*lights.ambient, {110, 110, 120});
        light_colour_set(lights.lights[0], {140, 130, 110});
        light_direction_set(lights.lights[0], {60, 80, -70});
        build_wall();
    }
    ~PictureRoom() override { restore_routine(routines<gfx_submit>[0]); }
    void SetUp() override { screen.start(); }

    // Every asset passes through the same staging address, so one has to be decompressed before
    // the next is written.
    static void unpack(const cartridge::Asset& asset, u32 to) {
        constexpr Ptr<u8> packed(0x80600000);
        const cartridge::Bytes bytes = asset.make();
        write_bytes(packed.address, bytes);
        decompress_block(packed, u32(bytes.size()), Ptr<u8>(to), 0x40000);
    }

    // Makes a wall 1200 wide and 400 high and a floor reaching 900 before it. Set down at wall,
    // they cover x from 4400 to 5600 and z from 4100 to 5000, which lies inside the room's plot.
    void build_wall() {
        cartridge::ModelBlock block({0x03000000, 0x03001000}, {{0x03000400, 0x03001000}});
        cartridge::Solid solid;
        solid.face(0x8088A0, {{-600, 0, 0}, {-600, 400, 0}, {600, 400, 0}, {600, 0, 0}});
        solid.face(0x606058, {{-600, 0, -900}, {-600, 0, 0}, {600, 0, 0}, {600, 0, -900}});
        constexpr Ptr<DisplayCommand> model(0x03000000);
        block.put(model, 0x400, solid);
        write_bytes(models, block.bytes());
        show_model(model, wall);
    }
    // Borrows a missile's record, since rocket_draw can then draw any model. The slot is
    // not_updated, so it stays where it is put unless the test moves it.
    static Ptr<ObjectSlot> show_model(Ptr<DisplayCommand> model, Point at, float heading = 0, float size = 600) {
        const auto slot = object_alloc(1, not_updated, 2);
        const auto record = slot->record.as<Missile>();
        // Must come before the fields are set, or those not set here would keep what the memory
        // held before.
        fill_memory(record.address, 0, sizeof(Missile));
        record->role = Missile::charge;
        record->model = model;
        *record->scale = {1, 1, 1};
        *record->position = at;
        record->heading = heading;
        missile_shape(record, {size, 100, size});
        slot->draw = callback<rocket_draw>;
        slot->drawable = 1;
        return slot;
    }

    // Sets both the player's eye and target and the camera's own position and yaw, so that they
    // agree on the view. Then one frame is rendered, which fills lists through the replaced
    // routine.
    Picture look(Point eye, Point target) {
        player_eye.set(0, eye);
        player_target.set(0, target);
        *cameras[0]->position = eye;
        const Bearing bearing = bearing_between(eye, target);
        cameras[0]->yaw = bearing.heading;
        lists.clear();
        render_frame_task();
        return screen.show(lists);
    }
    // Counts pixels whose first three channels differ by more than 24 in sum; the fourth is
    // ignored. Three differences of 8 don't count, 8, 8 and 9 do. The second picture must be at
    // least as large as the first.
    static int difference(const Picture& a, const Picture& b) {
        int pixels = 0;
        for (size_t i = 0; i < a.pixels.size(); i += 4)
            pixels += std::abs(a.pixels[i] - b.pixels[i]) + std::abs(a.pixels[i + 1] - b.pixels[i + 1]) +
                          std::abs(a.pixels[i + 2] - b.pixels[i + 2]) >
                      24;
        return pixels;
    }
};

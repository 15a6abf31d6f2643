/// What flies, and what shots leave behind, as the player sees it.
#include "cartridge/models/model_block.hpp"
#include "game/graphics/frame.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/two_d/fade.hpp"
#include "game/weapons/blasts.hpp"
#include "game/weapons/bombs.hpp"
#include "game/weapons/charges.hpp"
#include "game/weapons/flame_puffs.hpp"
#include "game/weapons/flame_stream.hpp"
#include "game/weapons/hit_marks.hpp"
#include "game/weapons/impact_flash.hpp"
#include "game/weapons/rockets.hpp"
#include "game/weapons/seeking_shots.hpp"
#include "game/weapons/trails.hpp"
#include "game/world/lights.hpp"
#include "tests/game/shooting_range.hpp"
#include "tests/support/game_screen.hpp"

using namespace game;

struct WeaponPictures : ShootingRange {
    static constexpr u32 models = 0x80420000;
    static constexpr Point wall{5000, 0, 5000}; // its middle at the floor; one looks at it along +z
    GameScreen screen;
    static inline std::vector<vesperin::OSTask> lists;

    WeaponPictures() {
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
        plan.room({.name = "room", .plot = {4100, 4100, 5900, 5000}});
        TextMap::load(plan);
        segment_1 = 0x8023A2C0;
        for (const cartridge::Asset& asset : cartridge::assets) {
            const u32 offset = asset.offset.value;
            if (offset >= common_data_place.value && offset < common_data_place.value + common_data_size)
                write_bytes(common_models + offset - common_data_place.value, asset.make());
            else if (offset == stage_common_data_place.value) write_bytes(segment_1, asset.make());
        }
        segment_3 = segment_4 = segment_5 = segment_6 = segment_10 = models;
        depth_buffer = 0x80580000;
        target_frame_buffer = 0x80500000;
        whole_clears = 2;
        screen_fade->level = 0;
        player_camera_angle = 50;
        const LightSet<2>& lights = *stage_areas[0].lights;
        light_colour_set(*lights.ambient, {110, 110, 120});
        light_colour_set(lights.lights[0], {140, 130, 110});
        light_direction_set(lights.lights[0], {60, 80, -70});
        build_wall();
    }
    ~WeaponPictures() override { restore_routine(routines<gfx_submit>[0]); }
    void SetUp() override { screen.start(); }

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
    static Ptr<ObjectSlot> show_model(Ptr<DisplayCommand> model, Point at, float heading = 0, float size = 600) {
        const auto slot = object_alloc(1, not_updated, 2);
        const auto record = slot->record.as<Missile>();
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
    static int difference(const Picture& a, const Picture& b) {
        int pixels = 0;
        for (size_t i = 0; i < a.pixels.size(); i += 4)
            pixels += std::abs(a.pixels[i] - b.pixels[i]) + std::abs(a.pixels[i + 1] - b.pixels[i + 1]) +
                          std::abs(a.pixels[i + 2] - b.pixels[i + 2]) >
                      24;
        return pixels;
    }
};

// Only the microcode of the second list draws lines, so this also shows that they are in the right one.
TEST_F(WeaponPictures, LinesAreSeen) {
    const Point eye{5000, 160, 4500}, target{5000, 100, 5000};
    const auto player = armed(player_role, {4750, 0, 4800});
    const Picture empty = look(eye, target);

    aim(player);
    EXPECT_GT(difference(empty, look(eye, target)), 60);
    record(player).flags.clear(Character::wants_to_aim); // the line stays, unseen: his shot goes to its end
    step<aim_line_update>();

    spawn_projectile(player, 0, 0, 0, 60, 5, single_shot);
    step<projectile_update>();
    step<projectile_update>();
    EXPECT_GT(difference(empty, look(eye, target)), 30);
    while (step<projectile_update>()) {
    }
    for (const auto slot : all<hit_mark_update>()) object_free(slot);
    for (const auto slot : all<impact_flash_update>()) object_free(slot);

    EXPECT_EQ(difference(empty, look(eye, target)), 0);
    spawn_lamp_trail(player);
    record(player).flags |= Character::lamp_on;
    for (int frame = 0; frame < 12; ++frame) {
        record(player).position->x += 20;
        point(player, quarter);
        step<weapon_trail_update>();
    }
    EXPECT_GT(difference(empty, look(eye, target)), 60);
}

/// After a change that is meant: KESTRUN_ACCEPT=1, and look at the new picture.
TEST_F(WeaponPictures, AreAsTheyWere) {
    std::vector<Picture> pictures;
    const Local<Vector> place, angles;
    const auto player = armed(player_role, {4850, 0, 4800});

    // Marks on wood, earth, stone and iron, a flash, and the aim line with its mark.
    for (int material = 0; material < 5; ++material) {
        *place = {4940 + 30 * float(material), 130, 5000};
        *angles = {0, 2 * quarter, 0};
        spawn_hit_mark(place, null, angles, HitMark::on_surface, u8(material));
    }
    *place = {4955, 95, 4998};
    spawn_impact_flash(place, angles);
    point(player, 0.6f, 0);
    aim(player);
    step<aim_mark_update>();
    pictures.push_back(look({5000, 130, 4850}, {5000, 115, 5000}));
    for (const auto slot : all<hit_mark_update>()) object_free(slot);
    for (const auto slot : all<impact_flash_update>()) object_free(slot);
    for (const auto slot : all<aim_mark_update>()) object_free(slot);
    object_free(aim_lines[0]);

    // Rocket, bomb, charge, seeking shot.
    constexpr Ptr<DisplayCommand> things[]{rocket_model, bomb_model, charge_model, seeking_shot_model};
    std::vector<Ptr<ObjectSlot>> shown;
    for (int i = 0; i < 4; ++i) shown.push_back(show_model(things[i], {4925 + 50 * float(i), 70, 4900}, 0.9f, 30));
    pictures.push_back(look({5000, 120, 4710}, {5000, 75, 4900}));
    for (const auto slot : shown) object_free(slot);

    // A blast and the flame thrower.
    spawn_large_blast(5100, 20, 4850, 0, 0, 1);
    for (int frame = 0; frame < 6; ++frame) step<blast_zone_update>();
    const auto burner = armed(enemy_role, {4700, 0, 4850}, Weapon::flame_thrower);
    spawn_flame_stream(burner);
    record(burner).phase = 0x20;
    for (int frame = 0; frame < 16; ++frame) {
        step<flame_stream_update>();
        step<flame_puff_update>();
    }
    pictures.push_back(look({5000, 200, 4400}, {5000, 100, 5000}));

    Picture sheet{0, 240, {}};
    sheet.width = 320 * u32(pictures.size());
    for (u32 y = 0; y < 240; ++y)
        for (const Picture& picture : pictures)
            sheet.pixels.insert(sheet.pixels.end(), &picture.pixels[y * 320 * 4],
                                &picture.pixels[y * 320 * 4] + 320 * 4);
    expect_reference_picture(sheet, "weapons.png");
}

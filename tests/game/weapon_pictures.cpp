/// What flies, and what shots leave behind, as the player sees it.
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
#include "tests/game/picture_room.hpp"

using namespace game;

struct WeaponPictures : PictureRoom {};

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

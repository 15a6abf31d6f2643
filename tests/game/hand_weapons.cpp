/// Weapons in the hand: how they follow it, what happens when they are fired and reloaded, and how that looks.
#include "game/weapons/hand/hand_weapons.hpp"
#include "cartridge/figures/motions.hpp"
#include "game/camera/camera.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/skeleton.hpp"
#include "game/math/bearings.hpp"
#include "game/system/rumble.hpp"
#include "game/weapons/hand/animation_shots.hpp"
#include "game/weapons/hand/attachments.hpp"
#include "game/weapons/hand/casings.hpp"
#include "game/weapons/hand/firing.hpp"
#include "game/weapons/hand/hit_glow.hpp"
#include "game/weapons/hand/muzzle_flash.hpp"
#include "game/world/character_states.hpp"
#include "game/world/player_controls.hpp"
#include "tests/game/shooting_range.hpp"
#include "tests/support/game_screen.hpp"
#include "tests/support/stage_play.hpp"

using namespace game;

namespace {

struct HandWeapons : ShootingRange {
    HandWeapons() { load_open_field(); }

    // Finds the weapon by its owner, among the slots that weapon_effect_update serves. Without a
    // match it gives null, and the tests dereference the result unchecked, so the owner must have
    // had hand_weapon_spawn called for him before.
    static Ptr<HandWeapon> held_by(Ptr<ObjectSlot> owner) {
        for (const auto slot : all<weapon_effect_update>())
            if (slot->owner == owner) return slot->record.as<HandWeapon>();
        return null;
    }
    // Eight rounds go in before the first update, because a hand gun with none holds its slide
    // open. That update places the weapon before the caller sets any flag, so frames of a shot
    // count from the caller's next step.
    static Ptr<ObjectSlot> player_with(u8 weapon) {
        const auto player = armed(player_role, {5000, 0, 5000}, weapon);
        record(player).hand_gun_rounds = 8;
        hand_weapon_spawn(player);
        step<weapon_effect_update>();
        return player;
    }
    /// How far the moving part is along the barrel from where it belongs.
    static float part_way(const HandWeapon& weapon) {
        // Projects the offset between the two parts onto the barrel, the z axis of the whole. A
        // part 6 units behind its place gives -6, and a shift to the side adds nothing, as long as
        // the axis has length 1.
        const Matrix& whole = weapon.parts[HandWeapon::whole];
        const Point from = *whole.translation, to = *weapon.parts[HandWeapon::moving].translation;
        const Point barrel = whole.axes[2];
        return (to.x - from.x) * barrel.x + (to.y - from.y) * barrel.y + (to.z - from.z) * barrel.z;
    }
};

} // namespace

TEST_F(HandWeapons, LieAlongTheBarrel) {
    const auto player = player_with(Weapon::hand_gun);
    // Several headings, since a weapon that kept one fixed direction could still agree with the
    // hand at a single one.
    for (const float heading : {0.0f, 0.7f, 2 * quarter}) {
        point(player, heading, 0.3f);
        step<weapon_effect_update>();
        const HandWeapon& weapon = *held_by(player);
        const Matrix &hand = record(player).bones[Bone::right_hand], &placed = weapon.parts[HandWeapon::whole];
        // Compares one axis of the weapon with one of the hand's, turned round where sign is -1.
        // The weapon's x axis is left unchecked.
        const auto expect_axis = [&](s32 axis, s32 of_hand, float sign) {
            EXPECT_NEAR(placed.axes[axis].x, sign * hand.axes[of_hand].x, 1e-5);
            EXPECT_NEAR(placed.axes[axis].y, sign * hand.axes[of_hand].y, 1e-5);
            EXPECT_NEAR(placed.axes[axis].z, sign * hand.axes[of_hand].z, 1e-5);
        };
        expect_axis(2, 0, 1);  // z to the muzzle
        expect_axis(1, 1, -1); // y down
        EXPECT_NEAR(weapon.position->y, hand_height, 1e-3);
    }
}

// A shot as the player's states fire it: the flag stands for as long as the trigger is held.
TEST_F(HandWeapons, EjectCasingsAsFastAsTheyFire) {
    // The period of a shot and the frame within it that throws the casing, counted from 1. The
    // hand gun with 6 and 4 ejects at frames 4 and 10 of 12, the scatter gun with 17 and 13 at
    // frames 13 and 30 of 34.
    constexpr struct {
        u8 weapon;
        int frames_a_shot, first_casing;
        Ptr<DisplayCommand> casing;
    } cases[]{
        {Weapon::hand_gun, 6, 4, casing_model},
        {Weapon::quiet_gun, 6, 4, casing_model},
        {Weapon::repeater, 4, 1, casing_model},
        {Weapon::scatter_gun, 17, 13, thick_casing_model},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(int(c.weapon));
        const auto player = player_with(c.weapon);
        record(player).flags |= Character::fires;
        std::vector<int> ejected;
        // Two whole periods, so that both the delay to the first casing and the distance to the
        // second are checked.
        for (int frame = 1; frame <= 2 * c.frames_a_shot; ++frame) {
            step<weapon_effect_update>();
            for (const auto casing : all<shell_casing_update>()) {
                EXPECT_EQ(casing->record.as<Casing>()->effect->model, c.casing);
                // Freed at once, or a casing that lives on would be counted again in the following
                // frame.
                object_free(casing);
                ejected.push_back(frame);
            }
        }
        EXPECT_EQ(ejected, (std::vector{c.first_casing, c.first_casing + c.frames_a_shot}));
        // Whatever the updates pushed they must have popped again; a matrix left behind would pile
        // up from frame to frame.
        EXPECT_EQ(matrix_stack_depth, 0);

        // Another weapon doesn't go on with the old one's shot.
        record(player).flags.clear(Character::fires);
        // Eight frames are more than a whole hand gun shot of 6 and pass its casing at frame 4, so
        // a shot counter carried over from the old weapon would show up as a casing.
        record(player).weapon = u8(Weapon::hand_gun);
        for (int frame = 0; frame < 8; ++frame) step<weapon_effect_update>();
        EXPECT_FALSE(step<shell_casing_update>());
        // Empties the pool, so that the next weapon's casings aren't mixed with objects of this
        // round.
        object_pool_init();
    }
}

TEST_F(HandWeapons, SlidesAndMagazinesMove) {
    const auto player = player_with(Weapon::hand_gun);
    const Character& her = record(player);
    const HandWeapon& weapon = *held_by(player);
    her.flags |= Character::fires;
    // Backwards is negative along the barrel, hence the minimum.
    float farthest = 0;
    // Five frames with the trigger held and three without cover the 6 frames of a shot, so the
    // slide has gone back by 6 and has returned when it is measured again.
    for (int frame = 0; frame < 5; ++frame) {
        step<weapon_effect_update>();
        farthest = std::min(farthest, part_way(weapon));
    }
    her.flags.clear(Character::fires);
    for (int frame = 0; frame < 3; ++frame) step<weapon_effect_update>();
    EXPECT_NEAR(farthest, -6, 0.01);
    EXPECT_NEAR(part_way(weapon), 0, 0.01);

    her.hand_gun_rounds = 0; // it stays open until a full magazine is in
    step<weapon_effect_update>();
    EXPECT_NEAR(part_way(weapon), -6, 0.01);
    her.intents |= Character::reloads;
    her.state = s16(PlayerState::reloads); // as mods may have it; no magazine falls then
    // The rounds stay at 0 throughout, so it is the frame of the reload that closes the slide:
    // still open at 12 and 29, closed at 40.
    for (const s16 frame : {12, 29, 40}) {
        her.upper_frame = frame;
        step<weapon_effect_update>();
        // Nothing in the test takes this flag back after frame 12, so the update itself has to.
        EXPECT_EQ(her.intents.has(Character::drops_no_magazine), frame == 12) << frame;
        EXPECT_NEAR(part_way(weapon), frame == 40 ? 0 : -6, 0.01) << frame;
    }

    her.state = s16(PlayerState::stands);
    her.weapon = u8(Weapon::repeater);
    // One part instead of two means that the magazine is out: gone at frames 12 and 20, in place
    // at 5 and 29. The test hasn't withdrawn the intent to reload, though the state is now an
    // ordinary one.
    for (const s16 frame : {5, 12, 20, 29}) {
        her.upper_frame = frame;
        step<weapon_effect_update>();
        EXPECT_EQ(weapon.part_count, frame == 12 || frame == 20 ? 1 : 2) << frame;
    }

    // Enemies count their states otherwise: one that walks keeps his magazine.
    const auto enemy = armed(enemy_role, {5200, 0, 5000}, Weapon::repeater);
    hand_weapon_spawn(enemy);
    record(enemy).state = s16(EnemyState::goes);
    // The same frame at which the player's repeater was down to one part, so the difference must
    // come from whose weapon it is and what state he is in.
    record(enemy).upper_frame = 12.0f;
    step<weapon_effect_update>();
    EXPECT_EQ(held_by(enemy)->part_count, 2);
}

TEST_F(HandWeapons, ComeAndGoWithTheirOwner) {
    const auto player = player_with(Weapon::scatter_gun);
    // Sights and lamp are objects of their own beside the weapon, each with its own update, and so
    // have to be removed separately as well.
    EXPECT_EQ(all<weapon_sights_update>().size(), 1u);
    EXPECT_EQ(all<weapon_lamp_update>().size(), 1u);
    const auto slot = all<weapon_effect_update>()[0];
    record(player).weapon = u8(Weapon::none);
    // Cleared by hand first: the check is that an update with no weapon in hand doesn't switch
    // drawing on again.
    slot->drawable = 0;
    step<weapon_effect_update>();
    EXPECT_EQ(slot->drawable, 0);
    main_gfx_pointer = machine.scratch<DisplayCommand>(0x1000);
    const auto before = main_gfx_pointer.value();
    // Called directly, past the drawable flag. With no weapon it must not write a single command,
    // which the unmoved pointer shows.
    weapon_effect_draw(slot);
    EXPECT_EQ(main_gfx_pointer, before);

    // One update each is enough for them to go once the owner leaves. Sights and lamp take their
    // turn before the weapon does.
    record(player).flags |= Character::leaves;
    step<weapon_sights_update>();
    step<weapon_lamp_update>();
    step<weapon_effect_update>();
    EXPECT_FALSE(step<weapon_effect_update>() || step<weapon_sights_update>());
}

TEST_F(HandWeapons, WhatTheyDropComesToRest) {
    const auto player = player_with(Weapon::hand_gun);
    // Changes what the same player holds, then asks for its magazine. The spawn routine wants the
    // character's pointer, which is reached through his slot.
    const auto drop = [&](u8 weapon) {
        record(player).weapon = weapon;
        return dropped_magazine_spawn(record(player).slot->record.as<Character>());
    };
    EXPECT_FALSE(drop(Weapon::scatter_gun)); // it has none
    EXPECT_FALSE(drop(Weapon::none));
    for (const u8 weapon : {Weapon::hand_gun, Weapon::repeater}) {
        ASSERT_TRUE(drop(weapon));
        int frames = 0;
        float highest = 0;
        while (step<dropped_magazine_update>()) {
            for (const auto magazine : all<dropped_magazine_update>())
                highest = std::max(highest, float(magazine->record.as<Casing>()->effect->placement->position->y));
            // Bounds the fall at 89 updates and also ends the loop if a magazine never goes away.
            // Together with the check below, 15 to 89 are allowed.
            ASSERT_LT(++frames, 90);
        }
        EXPECT_GT(frames, 14);
        // It may hop a little out of the hand, but no more than 5 above it.
        EXPECT_LT(highest, hand_height + 5);
    }
    int spawned = 0;
    while (shell_casing_spawn(record(player).slot->record.as<Character>(), 5000, 100, 5000, 0)) ++spawned;
    // The loop above spawns until it is refused, so this says how many casings fit at the least,
    // and that a full pool is answered with null.
    EXPECT_GE(spawned, 20);
    // After 120 updates even a crowd of casings has to be gone, or they would keep slots from
    // other objects.
    for (int frame = 0; frame < 120; ++frame) step<shell_casing_update>();
    EXPECT_TRUE(all<shell_casing_update>().empty());
}

TEST_F(HandWeapons, FlashesLastAsLongAsTheirWeaponSays) {
    main_gfx_pointer = machine.scratch<DisplayCommand>(0x4000);
    const Local<Vector> angles;
    *angles = {0, 0, 0};
    // The weapon and the number of frames its flash is seen. The loop below draws after each
    // update that leaves a flash in place, so the hand gun's is drawn once and the launcher's
    // twice.
    constexpr std::pair<u8, int> cases[]{
        {Weapon::hand_gun, 1}, {Weapon::repeater, 1}, {Weapon::scatter_gun, 2}, {Weapon::launcher, 2}};
    for (const auto& [weapon, frames] : cases) {
        const auto player = armed(player_role, {5000, 0, 5000}, weapon);
        ASSERT_TRUE(muzzle_flash_spawn(player, 5000, 100, 5000, angles));
        int drawn = 0;
        while (step<muzzle_flash_update>()) {
            for (const auto flash : all<muzzle_flash_update>()) {
                // Goes through the slot's own pointer, so this also shows that the spawn routine
                // set a draw routine. It writes into the scratch list set up above.
                flash->draw(flash);
                ++drawn;
            }
        }
        EXPECT_EQ(drawn, frames) << int(weapon);
    }
}

TEST_F(HandWeapons, AnimationsFireInScenesOnly) {
    const auto player = armed(player_role, {5000, 0, 5000});
    // With nothing in the second hand, one shot is expected to make exactly one projectile.
    record(player).second_weapon = u8(Weapon::none);
    EXPECT_FALSE(character_shot_fire(player, AnimationShot::shot));
    // Refused outside an event, the same call goes through once both bits are set.
    game_mode_bits = mode_event | event_is_updated;
    EXPECT_TRUE(character_shot_fire(player, AnimationShot::shot));
    EXPECT_EQ(all<projectile_update>().size(), 1u);
    EXPECT_TRUE(character_shot_fire(player, AnimationShot::first_glow));
    EXPECT_TRUE(character_shot_fire(player, 7)); // asks for nothing
    int frames = 0;
    while (step<hit_glow_update>()) ++frames;
    // The glow's life in frames; the shot number 7 above has nothing to do with it.
    EXPECT_EQ(frames, 7);
}

/// The game draws before it updates: what a button does in one frame is seen in the next.
TEST(HandWeaponsInPlay, FlashInTheFrameAfterThePress) {
    StagePlay play;
    play.leave_out_stories();
    play.start(0);
    // Counts the calls of the small flash's display list in the tasks of the last frame. It
    // compares whole commands at the top level and doesn't follow calls into other lists.
    const auto flashes = [] {
        int calls = 0;
        for (const vesperin::OSTask& task : StagePlay::frame)
            for (u32 i = 0; i < task.data_size / sizeof(DisplayCommand); ++i)
                calls += Ptr<DisplayCommand>(task.data)[s32(i)] == gfx::call(small_flash);
        return calls;
    };
    // No serial thread runs here that could let the pad shake.
    replace_routine(routines<rumble_start>[0], [](u8*, trelix_context*) {});
    // Forty frames bring her into the aiming state, which the next line insists on, so that the
    // trigger below meets a raised weapon.
    play.step(40, {.held = pad_r});
    ASSERT_EQ(StagePlay::player().state, PlayerState::aims);
    // The trigger is looked up in the button assignments. The aiming button stays held along with
    // it.
    const u16 trigger = pad_r | button_assignments[0].action;
    play.step(1, {.held = trigger});
    EXPECT_EQ(flashes(), 0);
    play.step(1, {.held = trigger});
    EXPECT_EQ(flashes(), 1);
    EXPECT_EQ(StagePlay::player().hand_gun_rounds, 7);
    restore_routine(routines<rumble_start>[0]);
}

// --- how they look ---------------------------------------------------------------------------------------------------

/// In her hand, in the yard.
struct HandWeaponPictures : testing::Test {
    // Without the variable the factor is 1. Text that isn't a number reads as 0 and is raised to
    // 1, as are negative values.
    static u32 times() { // KESTRUN_PICTURES=4: as many times as large, to look at
        const char* wanted = std::getenv("KESTRUN_PICTURES");
        return wanted ? u32(std::max(1, std::atoi(wanted))) : 1;
    }
    StagePlay play;
    GameScreen screen{times()};
    void SetUp() override {
        screen.start();
        play.leave_out_stories();
        play.start(0);
        play.step(40);
    }
    static const Character& her() { return StagePlay::player(); }

    /// Leaves out the yard, which changes.
    static void show_only_her() {
        // Slots are told apart by their update routine. Her own slot and these four kinds stay,
        // and the rest are made undrawable before the frame is rendered.
        const Callback<void(Ptr<ObjectSlot>)> shown[]{callback<weapon_effect_update>, callback<weapon_sights_update>,
                                                      callback<weapon_lamp_update>, callback<muzzle_flash_update>};
        for (auto slot = draw_head.value(); slot; slot = slot->draws->next)
            if (slot != her().slot && std::ranges::find(shown, slot->update.value()) == std::end(shown))
                slot->drawable = 0;
    }
    // Runs the motion for 24 frames without stepping the play. The order within a frame matters:
    // the weapon is placed by the hand's bone, so pose and skeleton must be done before the
    // weapons are updated.
    static void pose(int motion) {
        request_animation(her(), s16(motion));
        for (int frame = 0; frame < 24; ++frame) {
            character_pose_update(pointer_to(her()));
            skeleton_pose_prepare(pointer_to(her()));
            update_weapons();
        }
    }
    static void update_weapons() {
        ShootingRange::step<weapon_effect_update>();
        ShootingRange::step<weapon_sights_update>();
        ShootingRange::step<weapon_lamp_update>();
    }
    /// From a place beside her hand: how far ahead, to her right, and up.
    Picture look(float ahead, float right, float up, float target_ahead = 15) {
        const Matrix& hand = her().bones[Bone::right_hand];
        const float heading = her().heading, s = std::sin(heading), c = std::cos(heading);
        const Point at = *hand.translation;
        // At heading 0 the sine is 0 and the cosine 1, so ahead is +z and her right is -x:
        // look(10, 45, 12) puts the eye at x - 45, y + 12, z + 10 from the hand.
        const Point eye{at.x + s * ahead - c * right, at.y + up, at.z + c * ahead + s * right};
        const Point target{at.x + s * target_ahead, at.y + 2, at.z + c * target_ahead};
        // Eye and target, the camera's position and its yaw all have to describe the same view, so
        // they are set from the same two points.
        player_eye.set(0, eye);
        player_target.set(0, target);
        *cameras[0]->position = eye;
        cameras[0]->yaw = bearing_between(eye, target).heading;
        // Emptied first, so that the picture holds the tasks of this rendering alone.
        StagePlay::frame.clear();
        show_only_her();
        render_frame_task();
        return screen.show(StagePlay::frame);
    }
};

/// After a change that is meant: KESTRUN_ACCEPT=1, and look at the new picture.
TEST_F(HandWeaponPictures, AreAsTheyWere) {
    constexpr u8 weapons[]{Weapon::hand_gun, Weapon::repeater, Weapon::scatter_gun, Weapon::launcher,
                           Weapon::quiet_gun};
    std::vector<Picture> rows[2];
    const Local<Vector> angles;
    for (const u8 weapon : weapons) {
        her().weapon = weapon;
        her().flags |= Character::lamp_on;
        pose(cartridge::Motion::hold_weapon);
        // Short weapons are looked at from 45 units to the side, long ones from 95, aimed at a
        // point 10 or 22 ahead of the hand so that the weapon is in the middle.
        const bool is_short = weapon == Weapon::hand_gun || weapon == Weapon::quiet_gun;
        const float length = is_short ? 10 : 22;
        rows[0].push_back(look(length, is_short ? 45 : 95, 12, length));

        // The muzzle's place is kept per weapon relative to the hand, so it has to be worked out
        // after the pose is done.
        const Muzzle& muzzle = muzzles[weapon];
        const Point at = point_at_hand(her(), muzzle.x, muzzle.y);
        *angles = {0, her().heading, 0};
        muzzle_flash_spawn(her().slot, at.x, at.y, at.z, angles);
        ShootingRange::step<muzzle_flash_update>();
        rows[1].push_back(look(-110, 60, 45, 40));
        // Some flashes last two frames. One left over would appear in the next weapon's pictures
        // and take the place at index 0.
        object_free(ShootingRange::all<muzzle_flash_update>()[0]);
    }
    Picture sheet{rows[0][0].width * u32(std::size(weapons)), rows[0][0].height * 2, {}};
    // Joins the pictures side by side: for each line of pixels it appends that line from one
    // picture after the other, 4 bytes a pixel. This needs all pictures to be of one size.
    for (const auto& row : rows)
        for (u32 y = 0; y < row[0].height; ++y)
            for (const Picture& picture : row)
                sheet.pixels.insert(sheet.pixels.end(), &picture.pixels[y * picture.width * 4],
                                    &picture.pixels[y * picture.width * 4] + picture.width * 4);
    expect_reference_picture(sheet, "hand_weapons.png");
}

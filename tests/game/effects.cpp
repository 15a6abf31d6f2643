/// Flames, smoke, sparks, light and water: how long they last, what they look like, and that there can't be too many.
#include "game/effects/carried_models.hpp"
#include "game/effects/cloth.hpp"
#include "game/effects/debris.hpp"
#include "game/effects/fire_grids.hpp"
#include "game/effects/flames.hpp"
#include "game/effects/glows.hpp"
#include "game/effects/lamps.hpp"
#include "game/effects/rings.hpp"
#include "game/effects/ripples.hpp"
#include "game/effects/sheets.hpp"
#include "game/effects/sparks.hpp"
#include "game/effects/trail_flames.hpp"
#include "game/effects/water.hpp"
#include "game/events/game_flags.hpp"
#include "game/math/random.hpp"
#include "game/props/cradle.hpp"
#include "game/props/great_bird.hpp"
#include "game/system/keyed_list.hpp"
#include "game/weapons/flame_puffs.hpp"
#include "game/weapons/hits.hpp"
#include "game/weapons/impact_flash.hpp"
#include "game/weapons/missiles.hpp"
#include "tests/game/picture_room.hpp"
#include "tests/support/sanitizers.hpp"
#include "vesperin/os_routines.hpp"

#include <ctime>
#include <functional>

namespace {

/// The room, in which chance always falls the same way.
struct Effects : PictureRoom {
    // Static, because the replaced routine is a lambda without captures and can't reach the
    // fixture.
    static inline u32 counter;

    Effects() {
        counter = 1;
        random_seed = 1;
        // The real counter would differ from run to run. This one steps through a fixed sequence
        // that wraps at 32 bits and returns the upper half in r[2], the register for results: from
        // 1 the first call makes 1015568748 and returns 15496.
        replace_routine(routines<osGetCount_trelix>[0], [](u8*, trelix_context* c) {
            counter = counter * 1664525 + 1013904223;
            c->r[2] = counter >> 16;
        });
        set_to_player_mode();
        keyed_list_reset();
    }
    // The table of routines outlives the fixture, so the replacement must not stay in it.
    ~Effects() override { restore_routine(routines<osGetCount_trelix>[0]); }

    static void set_to_player_mode() {
        game_mode_bits = mode_play | play_is_updated;
        event_camera_on = 0;
    }

    // Every call uses the same scratch place, so the pointer holds its point only until the next
    // call. A point that has to last longer needs a Local.
    Ptr<Vector> at(Point place) const {
        const Ptr<Vector> vector = machine.scratch<Vector>(0x2000);
        *vector = place;
        return vector;
    }
    static constexpr Point middle{5000, 60, 4800};

    // Counts the list of updates, so whatever takes part in them is included, also figures.
    static u32 objects() {
        u32 count = 0;
        for (auto slot = update_head.value(); slot; slot = slot->updates->next) ++count;
        return count;
    }
    static void step(int frames = 1) {
        for (int i = 0; i < frames; ++i) object_run_updates();
    }
    /// Frames until there are as few objects as before.
    static int life(u32 others, int longest = 2000) {
        // The count is taken after each update, so 1 means that the effect was gone after the
        // first. Others must be counted before the spawn; what an effect spawns in its turn has to
        // end too.
        for (int frame = 1; frame <= longest; ++frame) {
            step();
            if (objects() <= others) return frame;
        }
        // No length of life in the tests equals it, and checks for more than 0 fail with it.
        return -1;
    }
};

} // namespace

// --- lives -----------------------------------------------------------------------------------------------------------

TEST_F(Effects, LastAsLongAsTheyShould) {
    const Point p = middle;
    const struct {
        const char* name;
        // Updates until the last object of the effect is gone. A start below 0 adds to it: the
        // flame from 0 lasts 16 frames, the one from -4 lasts 20.
        int frames;
        std::function<bool()> spawn;
    } cases[]{
        {"a flame", 16, [&] { return spawn_flame_sprite(at(p), null, 0, 2, plain_flame); }},
        {"a flame that waits", 20, [&] { return spawn_flame_sprite(at(p), null, -4, 2, flash_flame); }},
        {"smoke", 40, [&] { return spawn_smoke_sprite(at(p), null, dark_smoke, 0, 2); }},
        {"rising smoke", 42, [&] { return spawn_rising_smoke_puff(at(p), null, light_smoke, -2, 1); }},
        {"a burst", 48, [&] { return spawn_fire_burst_dark_smoke(at(p), null); }},
        {"the glow of an area", 1181, [&] { return spawn_area_glow(at(p), 1, 1, 0, 0); }},
        {"a shot's puff", 12, [&] { return rising_puff_spawn(at(p), 1); }},
        {"a glow", 41, [&] { return spawn_glow(p.x, p.y, p.z, 1); }},
        {"a flash", 4, [&] { return spawn_flash(p.x, p.y, p.z); }},
        {"a spark in flight", 6, [&] { return flight_spark_spawn(p.x, p.y, p.z); }},
        {"a particle", 40, [&] { return spawn_converging_particle(p.x, p.y, p.z, 50, 0, 50, 1); }},
        {"a charge, and what follows", 251, [&] { return spawn_charge_orb(p.x, p.y, p.z); }},
        {"an orb", 261, [&] { return spawn_gathering_orb(p.x, p.y, p.z); }},
        {"a tower's blast", 151, [&] { return spawn_blast(p.x, p.y, p.z); }},
        {"a ring", 37, [&] { return spawn_ring_effect(p.x, p.y, p.z); }},
        {"a splash", 8, [&] { return spawn_splash_ripple(at(p)); }},
        {"lightning", 8,
         [&] {
             return spawn_spark_line(at(p), at({5000, 200, 4800}));
         }},
        {"what a shot strikes off", 8, [&] { return hit_spray_spawn(p.x, p.y, p.z, 0); }},
        {"a falling beam", 101, [&] { return spawn_falling_beam(p.x, p.y, p.z); }},
    };
    for (const auto& [name, frames, spawn] : cases) {
        // Counted anew for each case, before its spawn.
        const u32 others = objects();
        // A refused spawn would leave the count as it was, and life would return 1 with a
        // misleading message.
        ASSERT_TRUE(spawn()) << name;
        EXPECT_EQ(life(others), frames) << name;
    }
}

TEST_F(Effects, StayOnTheirWay) {
    // A particle arrives where it was sent.
    spawn_converging_particle(middle.x, middle.y, middle.z, 80, 0, -40, 1);
    // It lives 40 frames, so this is the last one in which it can be looked at. It is still one
    // step short: 80 / 40 = 2 in x and 40 / 40 = 1 in z, which the tolerances allow for.
    step(39);
    const SpriteEffect& particle = effect_of(all<converging_particle_update>()[0]);
    EXPECT_NEAR(particle.position->x, middle.x, 2.1);
    EXPECT_NEAR(particle.position->z, middle.z, 1.1);

    // A pulse shrinks with the square of its scale, as its matrix has it twice.
    spawn_pulse(middle.x, middle.y, middle.z);
    // At this frame the scale is 0.5, and the matrix below must show 0.5 * 0.5 = 0.25.
    step(70);
    const Ptr<ObjectSlot> pulse = all<pulse_update>()[0];
    EXPECT_NEAR(effect_of(pulse).scale->x, 0.5, 0.001);
    // Drawing writes commands at this pointer, so it needs a place before draw is called directly.
    // second_matrix is then the one this draw has left.
    main_gfx_pointer = machine.scratch<DisplayCommand>(0x4000);
    pulse->draw(pulse);
    EXPECT_NEAR((*second_matrix)(0, 0), 0.25, 0.001);
    // Clears the pulse and what came of it, so that the next part starts without other objects.
    life(0);

    // Sparks don't fall through the floor.
    hit_spray_spawn(5000, 12, 4800, 10);
    // The spray is gone after 8 updates, so its record is read during the first 7. It starts 2
    // above the floor height of 10 that it was given.
    for (int frame = 0; frame < 7; ++frame) {
        step();
        const Sparks& sparks = *all<hit_spray_update>()[0]->record.as<Sparks>();
        // Each spark has two places; the first of each pair is checked.
        for (s32 i = 0; i < Sparks::count; ++i) EXPECT_GE(sparks.places[2 * i].y, 10.0f);
    }

    // Debris flies out to all sides of its cone's axis, and never back through it.
    const Local<Vector> angles, size;
    *size = {25, 25, 25};
    // The cone's half angle is 0.5 and the speed 10, with z for its axis. So the part of a motion
    // along z is at least 10 * cos(0.5), about 8.78, and its length is 10.
    spawn_debris_burst(at({5000, 300, 4800}), angles, 0.5f, size, 10, 300, 1, 2, 3, 255);
    const Debris& debris = *all<debris_burst_update>()[0]->record.as<Debris>();
    // The three colours and the opacity are packed from the highest byte down.
    EXPECT_EQ(debris.colour, 0x010203FFu);
    for (s32 i = 0; i < Debris::count; ++i) {
        const Point motion = debris.motions[i];
        EXPECT_GT(motion.z, 10 * std::cos(0.5f) - 0.1f);
        EXPECT_NEAR(distance_between({}, motion), 10, 0.1);
    }
}

TEST_F(Effects, PoisonRisesOnceItIsToldTo) {
    current_map = 17;
    const Ptr<ObjectSlot> slot = armed(player_role, {5000, 0, 4700});
    ASSERT_TRUE(spawn_ceiling_sheet(slot));
    const SpriteEffect& sheet = effect_of(all<rising_sheet_update>()[0]);
    // Without the message the sheet must not move, however long it waits.
    step(50);
    EXPECT_EQ(sheet.position->y, -310.0f);
    EXPECT_FALSE(rising_sheet_active);
    keyed_list_add(for_props, 0x164, 0, 0);
    step(10);
    EXPECT_TRUE(rising_sheet_active);
    // Ten updates raise it by 1, from -310.
    EXPECT_NEAR(sheet.position->y, -309, 0.01);
    step(400);
    // At the pace of the first ten updates, 400 more would take it to -269; it has to stop at
    // -288.
    EXPECT_NEAR(sheet.position->y, -288, 0.01);

    const Character& player = *slot->record.as<Character>();
    player.health = 100;
    // The harm depends on where the player is, so he is put into this area after the sheet has
    // risen. 60 updates then cost him 4 of 100.
    player.area = 9;
    step(60);
    EXPECT_EQ(player.health, 96);
    EXPECT_EQ(player.presence, Body::normal) << "anything else can hit him meanwhile";
    current_map = 0;
}

// The game has no use for these, but mods may.
TEST_F(Effects, ModelsThatNobodySpawnsWork) {
    ASSERT_TRUE(pulse_model_spawn());
    const auto pulse = all<pulse_model_update>()[0]->record.as<ModelRecord>();
    float largest = 0;
    for (int frame = 0; frame < 100; ++frame) {
        step();
        // Keeps the peak, since the scale goes up and down. Together the two limits say that it
        // comes close to 2 and doesn't pass it.
        largest = std::max<float>(largest, pulse->scale->x);
        EXPECT_LE(pulse->scale->x, 2.0f);
    }
    EXPECT_GT(largest, 1.9f);

    ASSERT_TRUE(view_model_spawn());
    // The model goes by the eye, so the view is set before the update that places it. The eye
    // looks along x from 5000, and the card hangs 60 before it.
    look({5000, 100, 4500}, {5100, 100, 4500});
    step();
    const Matrix& card = *all<view_model_update>()[0]->record.as<ModelRecord>()->matrix;
    EXPECT_NEAR(card.translation->x, 5060, 0.1); // before the eye
    EXPECT_NEAR(card.translation->z, 4500, 0.1);
    // 0.1 is the scale alone; a turned card would have a part of it in the other column.
    EXPECT_FLOAT_EQ(card(0, 0), 0.1f); // and not turned
    EXPECT_FLOAT_EQ(card(0, 2), 0);
}

TEST_F(Effects, RocketsLeaveTheirSmokeOnTheirWay) {
    constexpr Bearing flight{0.6f, 0.4f};
    // The smoke is a chain of pieces. One comes every 4 frames, in which the rocket flies 30 * 4 =
    // 120; the model is 24 long, so it's stretched by 120 / 24 = 5.
    constexpr float speed = 30, frames_per_piece = 4, model_length = 24;
    const Local<Vector> angles;
    *angles = {flight.pitch, flight.heading, 0};
    ASSERT_TRUE(trail_piece_spawn(middle.x, middle.y, middle.z, angles, speed));
    const Matrix& piece = *all<trail_piece_update>()[0]->record.as<TrailPiece>()->matrix;
    // Negative, because the piece reaches from its own place back against the flight.
    const Point back = way_along(flight, -speed * frames_per_piece / model_length); // to the last one
    // The third row is where the model's z axis ends up, so it holds both the direction and the
    // stretch.
    EXPECT_NEAR(piece(2, 0), back.x, 0.01);
    EXPECT_NEAR(piece(2, 1), back.y, 0.01);
    EXPECT_NEAR(piece(2, 2), back.z, 0.01);
}

// --- too many --------------------------------------------------------------------------------------------------------

TEST_F(Effects, ThatAreTooManyAreRefusedAndTheGameGoesOn) {
    const auto player = armed(player_role, {5000, 0, 4700});
    const Point p = middle;
    const Local<Vector> angles, size;
    *size = {50, 50, 50};
    const struct {
        const char* pool;
        // How many spawns succeed before the first refusal, starting with an empty pool.
        int most;
        std::function<bool()> spawn;
    } cases[]{
        {"sprites", 35, [&] { return spawn_flame_sprite(at(p), null, -4, 2, plain_flame); }},
        {"small effects", 40, [&] { return spawn_ring_effect(p.x, p.y, p.z); }},
        {"debris", 20, [&] { return spawn_debris_burst_full(at(p), size, 10, 100, 9, 9, 9, 255); }},
        {"sparks", 5, [&] { return hit_spray_spawn(p.x, p.y, p.z, 0); }},
    };
    for (const auto& [pool, most, spawn] : cases) {
        for (const int round : {1, 2}) { // the second one shows that all records came back
            // Includes the player, who stays for the whole test.
            const u32 others = objects();
            // The loop below stops at 1000, so a pool that never refuses fails the check instead
            // of hanging the test.
            int count = 0;
            while (count < 1000 && spawn()) ++count;
            EXPECT_EQ(count, most) << pool << ", round " << round;
            // One picture with the pool full, so that drawing has to cope with the largest number
            // as well.
            look({5000, 160, 4400}, p);
            // Also empties the pool for the next round or the next kind.
            EXPECT_GT(life(others), 0) << pool;
        }
    }
    // Smoke behind rockets takes the place of the oldest.
    for (int i = 0; i < 100; ++i) ASSERT_TRUE(trail_piece_spawn(p.x, p.y, p.z, angles, 20));
    // All 100 spawns succeeded, but 60 of the pieces had to give way. The pool of small effects
    // has the same size.
    EXPECT_EQ(all<trail_piece_update>().size(), 40u);
    // The one that remains is the player.
    EXPECT_GT(life(1), 0);

    // An orb in a full pool gets fewer particles, and still ends.
    spawn_gathering_orb(p.x, p.y, p.z);
    // Takes what the orb has left of the sprites. With a start of -40 these flames hold their
    // records while the orb asks for particles.
    while (spawn_flame_sprite(at(p), null, -40, 1, plain_flame)) {
    }
    // An orb that waited for particles it can't get would never end, and life would return -1.
    EXPECT_GT(life(1), 0);
    EXPECT_GT(record(player).health, 0);
}

TEST_F(Effects, OfALargeBlastTakeLittleTime) {
    // Measures the processor time of this thread in milliseconds, so the time that other processes
    // take doesn't count.
    const auto thread_time = [] {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) * 1000 + double(time.tv_nsec) / 1e6;
    };
    armed(player_role, {5000, 0, 4700});
    const Local<Vector> size;
    *size = {50, 50, 50};
    // The least of 20 rounds: disturbances can only make a round longer, so the shortest is
    // nearest to the real cost.
    double least = 1e9;
    for (int round = 0; round < 20; ++round) {
        for (int i = 0; i < 6; ++i) spawn_fire_burst_dark_smoke(at(middle), null);
        spawn_area_glow(at(middle), 1, 1, 0, 0);
        spawn_smoke_pair(at(middle), null);
        // This loop and the next two fill their pools until a spawn is refused, which makes the
        // largest load these can give.
        while (spawn_debris_burst_full(at(middle), size, 10, 300, 200, 90, 10, 255)) {
        }
        while (hit_spray_spawn(middle.x, middle.y, middle.z, 0)) {
        }
        while (spawn_ring_effect(middle.x, middle.y, middle.z)) {
        }
        // Four frames let the blast unfold. The sparks live for 8, so they are still there when
        // the time is taken.
        step(4);
        // Emptied before the clock starts, so that the first list afterwards is the one of the
        // measured frame.
        lists.clear();
        const double start = thread_time();
        // One update and one picture's lists are measured together, as a frame of the game needs
        // both.
        object_run_updates();
        render_frame_task();
        least = std::min(least, thread_time() - start);
        // Guards the measurement: if the effects were missing from the list, a short time would
        // mean nothing.
        ASSERT_GT(lists.at(0).data_size, 6'000u); // they are in it
        life(1);
    }
    // Sanitizers slow the code down, so the limit doesn't hold with them; the time is still
    // recorded.
    if (!has_sanitizer) {
        EXPECT_LT(least, 2) << "milliseconds";
    }
    RecordProperty("milliseconds", std::to_string(least));
}

// --- fire in an image ------------------------------------------------------------------------------------------------

TEST_F(Effects, FireRisesFromItsEmbersAndStaysWithinItsImage) {
    constexpr u32 size = fire_rows * fire_columns;
    // The first byte after the image. It's kept and compared at the end, as a fire that writes
    // past its last row would change it.
    const Ptr<u8> behind = Ptr<u8>(fire_grid_a.address + size);
    const u8 neighbour = *behind;
    ASSERT_TRUE(spawn_stage_fire_grid());
    // Both rows are included in the sum, and of each byte only the lower four bits count.
    const auto heat = [](u32 first_row, u32 last_row) {
        u32 sum = 0;
        for (u32 i = first_row * fire_columns; i < (last_row + 1) * fire_columns; ++i) sum += fire_grid_a[i] & 15;
        return sum;
    };
    step(3);
    // After 3 updates nothing may have reached the upper rows yet; row 0 is the top.
    EXPECT_EQ(heat(0, 20), 0u);
    step(100);
    // Both ranges have 14 rows, so their sums can be compared directly: hotter near the embers,
    // cooler further up, but not cold.
    EXPECT_GT(heat(20, 33), heat(2, 15));
    EXPECT_GT(heat(2, 15), 0u);
    EXPECT_EQ(*behind, neighbour);
}

// --- cloth -----------------------------------------------------------------------------------------------------------

TEST_F(Effects, CoatTailsHangOnTheirThreads) {
    const auto wearer = armed(enemy_role, {5000, 0, 4800});
    // The cloth hangs from this bone. No animation runs here, so the test sets the bone's matrix
    // itself.
    const Matrix& back = record(wearer).bones[Bone::chest];
    const auto stand = [&](Point hip) { // x up the spine, y ahead, z to the left
        back.axes[0] = {0, 1, 0};
        back.axes[1] = {0, 0, 1};
        back.axes[2] = {1, 0, 0};
        *back.translation = hip;
    };
    // The bone needs its place before the spawn, since the cloth is hung up there.
    stand({5000, 94, 4800});
    ASSERT_TRUE(cloth_flap_spawn(wearer));
    const auto length = [](u32 a, u32 b) { return distance_between(cloth_points[a], cloth_points[b]); };
    // How a corner would look without the others at its place: across the triangle of these three.
    const auto normal = [](u32 a, u32 b, u32 c) {
        const Point p = cloth_points[a], q = cloth_points[b], r = cloth_points[c];
        // Two edges one after the other, p to q and q to r. Their cross product is at right angles
        // to the triangle, and the order of the three corners decides to which side it points.
        const Point u{q.x - p.x, q.y - p.y, q.z - p.z}, v{r.x - q.x, r.y - q.y, r.z - q.z};
        const Point n{u.y * v.z - u.z * v.y, u.z * v.x - u.x * v.z, u.x * v.y - u.y * v.x};
        // Brings the product to the length the game uses, whatever the size of the triangle.
        const double scale = cloth_constants->normal_length / distance_between({}, n);
        // The conversion cuts off towards 0. The sums below are compared exactly, so each part has
        // to be cut before adding, not after.
        return std::array{s32(n.x * scale), s32(n.y * scale), s32(n.z * scale)};
    };
    for (int frame = 0; frame < 60; ++frame) {
        // For 20 frames he moves by 5 in x and 11 in z; then he stands still and the cloth can
        // settle for 40 more.
        if (frame < 20) stand({5000 + 5 * float(frame), 94, 4800 + 11 * float(frame)}); // he runs
        step();
        // The distances between joined points may hardly change, neither while he runs nor when he
        // stops.
        EXPECT_NEAR(length(0, 1), 28, 0.1);
        EXPECT_NEAR(length(8, 9), 35, 0.1);
        EXPECT_NEAR(length(15, 14), 35, 0.1);
        // The point with index 2 takes the mean of these two normals. The shift rounds down, also
        // below 0: a sum of -3 gives -2.
        const auto left = normal(1, 0, 3), right = normal(7, 6, 5);
        for (const u32 axis : {0u, 1u, 2u})
            EXPECT_EQ(s32(cloth_vertex_records[2].direction[s32(axis)]), (left[axis] + right[axis]) >> 1);
        // The last frame of the run, when the cloth is furthest behind: he goes up in z, so behind
        // him is a smaller z.
        if (frame == 19) {
            EXPECT_LT(cloth_points[8].z, cloth_points[1].z - 15); // they fly behind him
        }
    }
    // At rest the lower points hang 63 below the upper edge at 91, so near 28.
    for (const u32 lower : {8u, 11u, 12u, 15u}) EXPECT_NEAR(cloth_points[lower].y, 91 - 63, 4) << lower;
    // The cloth watches its wearer's flags and has to end with the next update.
    record(wearer).flags |= Character::leaves;
    step();
    EXPECT_TRUE(all<cloth_flap_update>().empty());
}

// --- lamps -----------------------------------------------------------------------------------------------------------

TEST_F(Effects, LampsOnlyGlareAtWhomTheyShineAt) {
    const auto holder = armed(player_role, {5000, 0, 4800});
    record(holder).flags |= Character::lamp_on;
    // The distance at which the lamp's light ends on something; the eye below is placed just as
    // far away.
    record(holder).view_distances[0] = 400;
    ASSERT_TRUE(lamp_glare_spawn(holder));
    // The record stays the same over all the calls below, and each step updates it in place.
    const LampLight& glare = *all<light_glare_update>()[0]->record.as<LampLight>();
    const auto glares = [&](float heading, Point eye, Point target) {
        // The turn and the eye must be set before the step, because the update decides from them
        // whether the glare is hidden.
        point(holder, heading);
        player_eye.set(0, eye);
        player_target.set(0, target);
        step();
        return !glare.hidden;
    };
    // The eye stands 400 before the lamp at the same height. Half a turn makes the holder face it,
    // since heading 0 looks along z, away from it.
    const Point ahead{5000, 103, 4400}, lamp{5000, 103, 4800}, beside{4600, 103, 4400};
    EXPECT_TRUE(glares(2 * quarter, ahead, lamp));
    EXPECT_GT(glare.density, 200);
    // The glare survives 0.2 radians beside the eye, but is weaker than full; at 0.5 it's gone.
    EXPECT_TRUE(glares(2 * quarter + 0.2f, ahead, lamp));
    EXPECT_LT(glare.density, 255);
    EXPECT_FALSE(glares(2 * quarter + 0.5f, ahead, lamp));
    EXPECT_FALSE(glares(0, ahead, lamp));
    // The lamp still points at the eye, but the eye looks along x, at a right angle to it.
    EXPECT_FALSE(glares(2 * quarter, ahead, beside)); // he looks elsewhere
}

// --- water -----------------------------------------------------------------------------------------------------------

TEST_F(Effects, WaterComesWhenItIsToldTo) {
    const auto player = armed(player_role, {5200, 0, 4700});
    stage_data_index = 0;
    current_map = 0;
    // This flag records that the water has come, so it has to be clear for a dry start.
    game_flag_set(99, 0);
    ASSERT_TRUE(spawn_water());
    // The player and 24 objects of the water.
    EXPECT_EQ(objects(), 1 + 9 + 15u); // leaves room for others
    step();
    EXPECT_EQ(water_height, -90);
    // Both pictures are taken from the same view, so a difference between them can only come from
    // the water.
    const Point eye{6000, 200, 4300}, target{6000, -90, 4700}; // beside the room's floor
    const Picture dry = look(eye, target);
    // The message that lets the water come on this map; the flag must be set within two updates.
    keyed_list_add(for_props, 0x106, 0, 0);
    step(2);
    EXPECT_TRUE(game_flag_test(99));
    EXPECT_GT(difference(dry, look(eye, target)), 10000);

    // A foot that comes down into it makes a ripple, once.
    spawn_step_ripple(player, 4);
    // Moves the foot, runs one update and tells the ripple's state after it.
    const auto foot = [&](float y) {
        record(player).joints[Bone::left_foot] = Point{5210, y, 4700};
        step();
        return effect_of(all<step_ripple_update>()[0]).variant.value();
    };
    // A foot that is under water from the start does nothing. It has to come up first, which gives
    // 1, and go down again, which gives 2 and spawns the ring.
    EXPECT_EQ(foot(-120), 0);
    EXPECT_EQ(foot(-80), 1);
    EXPECT_EQ(foot(-120), 2);
    EXPECT_EQ(all<water_ring_update>().size(), 1u);
    // The foot stays down meanwhile. Once the ring has ended the state goes back to 0, and no
    // second ring may come.
    for (int frame = 0; frame < 20; ++frame) foot(-120);
    EXPECT_EQ(foot(-120), 0);
    EXPECT_TRUE(all<water_ring_update>().empty());

    // The tiles join: each is next to the centre's, and waves end as they begin.
    EXPECT_EQ(wave_mesh[0].position[1], wave_mesh[30].position[1]);

    // They share a mesh, which may still be drawn while all things move.
    const s16 height = wave_mesh[4].position[1];
    step(5);
    EXPECT_EQ(wave_mesh[4].position[1], height);
    // Making a picture is what moves the mesh on; the five updates before it must leave it alone.
    look(eye, target);
    EXPECT_NE(wave_mesh[4].position[1], height);
}

TEST_F(Effects, WaterThatHasComeStaysUp) {
    current_map = 20;
    // The game's own value is read after the updates, so the calls below build on one another.
    const auto height_after = [](int frames) {
        step(frames);
        return water_height.value();
    };
    game_flag_set(99, 0);
    ASSERT_TRUE(spawn_water());
    EXPECT_EQ(height_after(1), -30);
    keyed_list_add(for_props, 0x114, 0, 0);
    // It rises by 1 in 4 updates. At that pace the 50 up to 20 take 200, so the 300 below also
    // show that it stops there.
    EXPECT_EQ(height_after(4), -29);
    EXPECT_EQ(height_after(300), 20);

    // Makes room for a second spawn. The flag stays set, and by it the new water knows that it has
    // to start at its full height, without a message.
    for (const Ptr<ObjectSlot> old : all<wave_centre_update>()) object_free(old);
    ASSERT_TRUE(spawn_water()); // the map is entered again
    EXPECT_EQ(height_after(1), 20);
}

// --- how they turn ---------------------------------------------------------------------------------------------------

/// In play sprites tilt with the camera. In scenes smoke is a flat picture, wherever it hangs; flames face the eye.
TEST_F(Effects, TurnToWhoeverLooks) {
    armed(player_role, {5800, 0, 4900});
    // Draws one sprite and returns where its z axis points, which is the side it shows.
    const auto way_of = [&](bool is_smoke, float x) {
        const Ptr<Vector> place = at({x, 60, 4800});
        is_smoke ? spawn_smoke_sprite(place, null, light_smoke, 0, 2)
                 : spawn_flame_sprite(place, null, 0, 2, plain_flame);
        const Ptr<ObjectSlot> sprite = (is_smoke ? all<smoke_sprite_update>() : all<flame_sprite_update>())[0];
        // The same place for each sprite; just the matrix is of interest, not the commands.
        main_gfx_pointer = machine.scratch<DisplayCommand>(0x4000);
        sprite->draw(sprite);
        // Freed at once, so that the next call finds its own sprite at index 0.
        object_free(sprite);
        return Point(second_matrix->axes[2]);
    };
    const Point eye{5000, 400, 4300}, target{5000, 60, 4800};
    look(eye, target);
    // In play the sprites take their tilt from this camera and not from where they are, so smoke
    // and flames get the same.
    cameras[0]->pitch = 0.5f;
    EXPECT_NE(way_of(true, 5000).y, 0);
    EXPECT_FLOAT_EQ(way_of(true, 5000).y, way_of(false, 5000).y);

    // From here on the scenes' eye and target count, and they have to be set along with the mode.
    game_mode_bits = mode_event | event_is_updated;
    event_eye.set(0, eye);
    event_target.set(0, target);
    event_camera_angle = 50;
    // Left of the eye, before it and to its right: the smoke's axis stays along z in each place,
    // without any tilt.
    for (const float x : {4700.0f, 5000.0f, 5300.0f}) {
        EXPECT_NEAR(way_of(true, x).x, 0, 0.001f) << x;
        EXPECT_EQ(way_of(true, x).y, 0) << x;
    }
    EXPECT_NE(way_of(false, 5000).y, 0);
    // Flames on opposite sides of the eye turn opposite ways, so the product of their x parts is
    // below 0.
    EXPECT_LT(way_of(false, 5300).x * way_of(false, 4700).x, 0);
}

// --- how they look ---------------------------------------------------------------------------------------------------

// Only the second list's microcode draws lines.
TEST_F(Effects, SparksAndTheFallingBeamAreSeen) {
    const Point eye{5000, 160, 4500}, target{5000, 100, 4900};
    // The room without effects, to compare with. The same view later has to give the same picture
    // again, down to the last pixel.
    const Picture empty = look(eye, target);
    hit_spray_spawn(5000, 100, 4800, 0);
    // The sparks need some updates to spread before they cover enough pixels.
    step(2);
    EXPECT_GT(difference(empty, look(eye, target)), 15);
    life(0);
    EXPECT_EQ(difference(empty, look(eye, target)), 0);
    spawn_falling_beam(5000, 900, 4800);
    // It starts at 900, high above the view, and needs these updates to fall into it.
    step(8);
    EXPECT_GT(difference(empty, look(eye, target)), 60);
    life(0);
    EXPECT_EQ(difference(empty, look(eye, target)), 0);
}

/// What the drawing chip is told about an effect's image: its texels, what lies beyond its edges, and how it is mixed.
/// Images of any cartridge are made for this.
TEST_F(Effects, ReadTheirImagesAsTheyAreMade) {
    // These are both words of a set_tile command in one number. grey_repeated is four-bit grey
    // with rows of 2 and a mask of 5 both ways; in the mirrored ones the lower word differs.
    constexpr u64 grey = 0xF580040000000000, grey_mirrored = 0xF580040000000150, grey_repeated = 0xF580040000014050,
                  grey_and_alpha = 0xF568080000000150, grey_and_alpha_repeated = 0xF568080000014050,
                  coloured = 0xF540040000000150;
    // by_model is 0 because no combine command comes before the drawing starts, so last_mix keeps
    // its first value.
    constexpr u64 by_model = 0, veil = 0xFCFF97FFFFFDFE38, glow = 0xFC30FFFF5FFEF238;
    const Point p = middle;
    // Lies apart from the place that at() uses, so a spawn can take both in one call.
    const Ptr<Vector> none = machine.scratch<Vector>(0x2100);
    const Ptr<ObjectSlot> somebody = armed(player_role, {5000, 0, 4700});
    const struct {
        const char* name;
        // The last tile and the last combine command that are in force when drawing starts.
        u64 tile, mix;
        std::function<bool()> spawn;
    } cases[]{
        {"a flame", grey_and_alpha_repeated, by_model,
         [&] { return spawn_flame_sprite(at(p), null, 0, 2, plain_flame); }},
        {"smoke", grey_repeated, by_model, [&] { return spawn_smoke_sprite(at(p), null, dark_smoke, 0, 2); }},
        {"the glow of an area", grey_and_alpha, by_model, [&] { return spawn_area_glow(at(p), 1, 1, 0, 0); }},
        {"a shot's puff", grey, veil, [&] { return rising_puff_spawn(at(p), 1); }},
        {"a glow", grey, by_model, [&] { return spawn_glow(p.x, p.y, p.z, 1); }},
        {"a flash", grey, by_model, [&] { return spawn_flash(p.x, p.y, p.z); }},
        {"a spark in flight", grey, by_model, [&] { return flight_spark_spawn(p.x, p.y, p.z); }},
        {"a particle", grey_and_alpha, by_model,
         [&] { return spawn_converging_particle(p.x, p.y, p.z, 50, 0, 50, 1); }},
        {"a charge", grey_and_alpha, by_model, [&] { return spawn_charge_orb(p.x, p.y, p.z); }},
        {"an orb", grey_and_alpha, by_model, [&] { return spawn_gathering_orb(p.x, p.y, p.z); }},
        {"a pulse", grey_repeated, by_model, [&] { return spawn_pulse(p.x, p.y, p.z); }},
        {"a tower's blast", coloured, by_model, [&] { return spawn_blast(p.x, p.y, p.z); }},
        {"its ring", grey_and_alpha, by_model, [&] { return spawn_blast_ring(p.x, p.y, p.z, 0); }},
        {"a splash", grey, veil, [&] { return spawn_splash_ripple(at(p)); }},
        {"lightning", grey_mirrored, glow,
         [&] {
             return spawn_spark_line(at(p), at({5000, 200, 4800}));
         }},
        {"what a shot strikes", grey, glow, [&] { return spawn_impact_flash(at(p), none); }},
        {"a flame thrower's puff", grey_and_alpha, by_model,
         [&] { return spawn_flame_puff(somebody, at(p), none, none, 1); }},
    };
    look({5000, 160, 4400}, p);
    // The splash belongs to the water's surface, so the surface is put where the effect is
    // spawned.
    water_height = p.y;
    for (const auto& [name, tile, mix, spawn] : cases) {
        ASSERT_TRUE(spawn()) << name;
        // A new object may be put at either end of the list. If the figure is still the first, the
        // effect must be the last.
        const Ptr<ObjectSlot> slot = update_head == somebody ? update_tail.value() : update_head.value();
        // Each effect writes from the same start, so the commands between it and main_gfx_pointer
        // are its own.
        const Ptr<DisplayCommand> start = machine.scratch<DisplayCommand>(0x4000);
        main_gfx_pointer = start;
        // A second frame is tried only when the first has written nothing.
        for (int frame = 0; frame < 2 && main_gfx_pointer == start;
             ++frame) { // a blast is first seen in its second one
            step();
            slot->draw(slot);
        }
        u64 last_tile = 0, last_mix = 0;
        // Goes through the commands in order and lets later ones replace earlier ones, as the
        // state of the chip does.
        for (Ptr<DisplayCommand> place = start; place < main_gfx_pointer.value(); ++place) {
            const DisplayCommand command = *place;
            const u32 code = command.w0 >> 24;
            const u64 words = u64(command.w0) << 32 | command.w1;
            // 0xDE calls another list and 0x01 loads vertices. What is set after the first of them
            // no longer belongs to the setup.
            if (code == 0xDE || code == 0x01) break; // from here on it is drawn
            if (code == 0xFC) last_mix = words;
            // The top byte of w1 is the tile's number here. 0 is the one for drawing; the loading
            // tile has 7 and would hide it.
            if (code == 0xF5 && command.w1 >> 24 == 0) last_tile = words;
        }
        EXPECT_EQ(last_tile, tile) << name << std::hex << ' ' << last_tile;
        EXPECT_EQ(last_mix, mix) << name << std::hex << ' ' << last_mix;
        // Leaves just the figure, so the head or tail in the next round is the next effect.
        life(1);
    }
}

/// Every effect over its life, one in each row. After a change that is meant: KESTRUN_ACCEPT=1, and look at the new
/// picture.
TEST_F(Effects, LookAsTheyDid) {
    // Pixels along each side of a small picture, and pictures in a row; the sheet is 896 wide.
    constexpr u32 side = 112, columns = 8;
    const Point p = middle;
    // Shared by the functions of a row: begin stores the figure, and move finds it again in later
    // frames.
    Ptr<ObjectSlot> figure;
    const auto hold_lamp = [&](float heading) {
        figure = armed(player_role, {5000, 0, 4800});
        record(figure).flags |= Character::lamp_on;
        record(figure).intents |= Character::may_use_lamp;
        // The light ends at 400, but the point he aims at, set below, is 180 away in the direction
        // he faces.
        record(figure).view_distances[0] = 400;
        point(figure, heading);
        *record(figure).aim_point = moved({5000, 98, 4800}, way_along({0, heading}, 180));
        record(figure).aim_surface_heading = 2 * quarter;
        // The lamp has four parts, each an effect of its own, and they all read the figure's
        // record. So it's filled in before them.
        for (const auto spawn : {lamp_beam_spawn, lamp_glow_spawn, lamp_spot_spawn, lamp_glare_spawn}) spawn(figure);
    };
    const auto burn_cradle = [&](u16 motions) {
        const Ptr<Machine> burning = machine.scratch<Machine>(0x4000);
        // Scratch memory may hold remains of an earlier row, so the record is cleared before the
        // few fields that count are set.
        fill_memory(burning.address, 0, sizeof(Machine));
        cradle = burning;
        *burning->position = {5000, 100, 4950};
        burning->motions = motions;
        // Replaces the stage that the loop sets before begin.
        stage_data_index = 39;
    };
    const struct {
        const char* name;
        float distance, height; // of the eye, and of what it looks at
        // Must rise, as the loop waits for each number in turn and would not end if one had passed
        // already. 0 shows the effect before its first update.
        std::array<int, columns> frames;
        std::function<void()> begin;
        // Runs before the update of each frame but frame 0. Rows whose effects need no help leave
        // it as it is, doing nothing.
        std::function<void(int frame)> move = [](int) {};
    } rows[]{
        {"a burst with smoke",
         650,
         170,
         {1, 4, 8, 12, 17, 24, 32, 42},
         [&] { spawn_fire_burst_dark_smoke(at(p), null); }},
        {"light smoke", 550, 140, {1, 4, 8, 13, 18, 24, 31, 38}, [&] { spawn_smoke_pair(at(p), null); }},
        {"the puff of a shot", 110, 66, {1, 2, 3, 4, 5, 6, 8, 10}, [&] { rising_puff_spawn(at(p), 1); }},
        {"a fire's glow",
         600,
         100,
         {10, 60, 120, 200, 500, 1000, 1080, 1150},
         [&] {
             // Stands 800 nearer to the eye's side than the fire, out of the picture's middle; the
             // effects may ask for a player.
             armed(player_role, {5000, 0, 4000});
             spawn_stage_fire_grid();
             spawn_area_glow(at({5000, 0, 4800}), 1, 1, 0, 0);
         }},
        {"a machine's smoke",
         2400,
         200,
         {1, 12, 24, 36, 48, 60, 72, 85},
         [&] {
             bird_smokes = 1;
             armed(player_role, {5000, 0, 4000});
             const Local<Vector> offset;
             spawn_drifting_smoke(at({5000, 100, 4900}).as<Body>(), offset, 0, 0, 4, smoke_to_viewer);
         }},
        {"a glow", 300, 100, {1, 2, 4, 8, 14, 20, 30, 39}, [&] { spawn_glow(p.x, 100, p.z, 0.25f); }},
        {"a flash", 120, 100, {1, 2, 3, 4, 5, 6, 7, 8}, [&] { spawn_flash(p.x, 100, p.z); }},
        {"a spark in flight", 50, 100, {1, 2, 3, 4, 5, 6, 7, 8}, [&] { flight_spark_spawn(p.x, 100, p.z); }},
        {"a pulse that ends in an orb", 200, 60, {3, 9, 18, 30, 48, 90, 130, 200}, [&] { spawn_pulse(p.x, p.y, p.z); }},
        {"a charge, and its beam",
         130,
         100,
         {20, 40, 60, 95, 140, 155, 165, 200},
         [&] { spawn_charge_orb(p.x, 100, p.z); }},
        {"a blast like a tower", 1100, 120, {2, 5, 10, 20, 40, 70, 100, 140}, [&] { spawn_blast(5000, 0, 4800); }},
        {"the cradle's lights",
         300,
         120,
         {2, 10, 25, 31, 33, 45, 60, 64},
         [&] {
             burn_cradle(cradle_is_intact);
             // The lights go by the scenes' eye, though the row runs in play, so it's set apart
             // from the view of the picture.
             event_eye.set(0, {5000, 200, 4500});
             event_target.set(0, {5000, 120, 4800});
             record(armed(player_role, {5000, 0, 4000})).area = 3;
             spawn_follow_marker();
             spawn_green_follow_marker();
         }},
        {"the cradle burns",
         1400,
         100,
         {2, 5, 10, 15, 20, 30, 40, 60},
         [&] {
             burn_cradle(cradle_is_burning);
             spawn_cradle_fire_grid();
             // Variants 1 to 11, all at once.
             for (u8 variant = 1; variant < 12; ++variant) spawn_flare(variant);
         }},
        {"a ring", 260, 20, {1, 5, 10, 15, 20, 25, 30, 34}, [&] { spawn_ring_effect(5000, 20, 4800); }},
        {"a splash",
         90,
         60,
         {0, 1, 2, 3, 4, 5, 6, 7},
         [&] {
             // At the height of the splash, so that it lies on the surface.
             water_height = 60;
             spawn_splash_ripple(at(p));
         }},
        {"lightning",
         450,
         110,
         {1, 2, 3, 4, 5, 6, 7, 8},
         [&] {
             // The start has a place of its own, because at() has just one and uses it for the
             // end.
             const Local<Vector> from;
             *from = {4950, 200, 4800};
             spawn_spark_line(from, at({5060, 20, 4800}));
         }},
        {"what a shot strikes off", 90, 60, {2, 3, 4, 5, 6, 7, 8, 9}, [&] { hit_spray_spawn(p.x, p.y, p.z, 40); }},
        {"splinters",
         350,
         90,
         {1, 4, 8, 12, 16, 20, 26, 32},
         [&] {
             const Local<Vector> size;
             *size = {25, 25, 25};
             spawn_debris_burst_full(at({5000, 100, 4800}), size, 10, 250, 192, 128, 0, 255);
         }},
        {"behind a rocket",
         160,
         100,
         {1, 5, 9, 13, 17, 21, 25, 30},
         [&] {
             // Its own update doesn't run here, so move has to carry it along.
             figure = show_model(rocket_model, {4900, 100, 4800}, quarter, 10);
             const Missile& rocket = *figure->record.as<Missile>();
             // Above 0, so that the flame takes the rocket for one that still flies.
             rocket.hit_points = 1;
             rocket.speed = 10;
             rocket.heading = quarter;
             trail_flame_spawn(figure, 4900, 100, 4800, rocket.angles);
         },
         [&](int frame) {
             const Missile& rocket = *figure->record.as<Missile>();
             // As much as its speed, so the trail matches the flight. The model is placed after
             // the position has changed.
             rocket.position->x += 10;
             missile_place_model(figure->record.as<Missile>());
             // The pictures of frames 25 and 30 show how the trail fades without its rocket.
             if (frame == 22) rocket.hit_points = 0;
             if (frame == 22) object_free(figure);
         }},
        {"a lamp",
         420,
         98,
         {1, 2, 3, 4, 5, 6, 7, 8},
         [&] { hold_lamp(0.4f); },
         [&](int frame) {
             // Turns by 0.39 in each frame. In frame 7 it's 0.4 + 7 * 0.39 = 3.13, almost half a
             // turn, so the lamp shines into the eye there.
             point(figure, 0.4f + float(frame) * 0.39f);
             *record(figure).aim_point = moved({5000, 98, 4800}, way_along({0, 0.4f + float(frame) * 0.39f}, 180));
         }},
        {"coat tails",
         170,
         60,
         {1, 4, 8, 12, 16, 20, 26, 40},
         [&] {
             figure = armed(enemy_role, {5000, 0, 4800});
             record(figure).area = 0;
             const LightSet<3>& lights = *record(figure).lights;
             // A figure without lights of its own would leave the cloth's shading to chance, so
             // they are given fixed values.
             light_colour_set(*lights.ambient, {90, 90, 100});
             light_colour_set(lights.lights[0], {160, 150, 130});
             light_direction_set(lights.lights[0], {60, 80, -70});
             const Matrix& back = record(figure).bones[Bone::chest];
             back.axes[0] = {0, 1, 0};
             back.axes[1] = {0, 0, 1}; // one sees his back
             back.axes[2] = {1, 0, 0};
             *back.translation = {5000, 94, 4800};
             cloth_flap_spawn(figure);
         },
         [&](int frame) {
             // Two frames one way and two back, 9 in each, so he sways about his place. After
             // frame 16 he stands, and the last three pictures show the cloth come to rest.
             if (frame <= 16) record(figure).bones[Bone::chest].translation->x += frame % 4 < 2 ? 9 : -9;
         }},
        {"haze under the ceiling",
         900,
         250,
         {1, 15, 30, 45, 60, 75, 90, 105},
         [&] {
             // Lower than the 1000 that the loop has set, so the haze comes into view.
             stage_areas[0].ceiling = 360;
             spawn_ceiling_sheet(armed(player_role, {5000, 0, 4700}));
         }},
        {"water",
         900,
         0,
         {1, 4, 8, 12, 16, 20, 24, 28},
         [&] {
             current_map = 20;
             // The flag says that the water has come already, so no message is needed.
             game_flag_set(99, 1);
             armed(player_role, {5000, 0, 4700});
             spawn_water();
             // Runs before frame 0, so the frames of this row count from here.
             for (int i = 0; i < 260; ++i) step();
         }},
    };

    // Starts without pixels; the rows below add theirs from top to bottom.
    Picture sheet{side * columns, u32(side * std::size(rows)), {}};
    for (const auto& row : rows) {
        // The rows share one machine, so each starts with an empty pool. The wall is shown after
        // that, or it would be lost with the old objects.
        object_pool_init();
        object_kind_tables_reset();
        for (u32 i = 0; i < object_slots.count; ++i) object_slots[i].update = null; // figures have none here
        show_model(Ptr<DisplayCommand>(0x03000000), wall);
        set_to_player_mode();
        // Some rows change the stage and the ceiling, so both are set back here, before begin can
        // choose others.
        stage_data_index = 22;
        stage_areas[0].ceiling = 1000;
        // Otherwise a row without a player would still see the figure of an earlier one, whose
        // slot is gone.
        player_records[0] = null;
        row.begin();
        std::array<Picture, columns> pictures;
        // Column moves on only when a picture is taken, and frame goes on until there are eight.
        for (int frame = 0, column = 0; column < int(columns); ++frame) {
            if (frame > 0) {
                // The test's own movement comes first, so that the effect follows it in the same
                // frame.
                row.move(frame);
                step();
            }
            if (frame == row.frames[size_t(column)])
                pictures[size_t(column++)] =
                    look({5000, row.height + row.distance * 0.25f, 4800 - row.distance}, {5000, row.height, 4800});
        }
        // The eight pictures lie side by side, so one line of each is added in turn before the
        // next line begins.
        for (u32 y = 0; y < side; ++y)
            for (const Picture& picture : pictures) {
                // Cuts the middle out of 320 by 240 pixels of 4 bytes. 64 lines are left out above
                // and 104 pixels at the left, so the first byte is (64 * 320 + 104) * 4 = 82336.
                const auto* start = &picture.pixels[((240 - side) / 2 + y) * 320 * 4 + (320 - side) / 2 * 4];
                sheet.pixels.insert(sheet.pixels.end(), start, start + side * 4);
            }
    }
    expect_reference_picture(sheet, "effects.png");
}

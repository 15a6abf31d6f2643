/// Opponents, played on the sample's roof without drawing, against somebody who has learnt how they fight.
#include "game/camera/camera.hpp"
#include "game/characters/damage.hpp"
#include "game/enemies/opponent.hpp"
#include "game/enemies/opponent_senses.hpp"
#include "game/math/bearings.hpp"
#include "game/math/random.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/player/reloading.hpp"
#include "game/weapons/blasts.hpp"
#include "game/weapons/hand/hand_weapons.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/sweeps.hpp"
#include "game/world/weapons.hpp"
#include "tests/support/enemy_play.hpp"

#include <gtest/gtest.h>

#include <numbers>

using namespace game;

namespace {

constexpr u8 roof = 62;
constexpr float pi = std::numbers::pi_v<float>;
constexpr HeldPad aims{.held = pad_r}, fires{.held = pad_r | pad_a};

struct Opponents : testing::Test {
    EnemyPlay play;
};

} // namespace

TEST_F(Opponents, TakeAFewGoodHits) {
    const struct {
        const char* name;
        u16 call_class;
        int least, most; // seconds, for somebody who hits him as often as it counts
    } cases[]{{"storm", 1, 8, 25}, {"ember", 2, 6, 20}, {"frost", 3, 6, 20}};
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        int frames = 0, attacks = 0;
        for (u32 seed = 0; seed < 3; ++seed) {
            play.begin(roof);
            stage_progress->difficulty = 1;
            random_seed = seed * 7919 + 1;
            const Character& opponent = play.bring(row.call_class);
            ASSERT_TRUE(opponent_present);
            // 1800 frames are a minute, so this gives up after five.
            constexpr int most = 5 * 1800;
            int frame = 0;
            for (s16 last = 0; frame < most && !play.is_gone(); ++frame) {
                player().health = 100;
                // A hit is tried at frames 38, 77, 116 and so on. If is_unhurt is set at that
                // moment the hit is skipped, not put off, and the next chance comes 39 frames
                // later.
                if (frame % 39 == 38 && !(opponent.phase & is_unhurt)) {
                    opponent.phase |= was_shot;
                    opponent.hit_bones = u16(1 << Bone::chest);
                    opponent.health = s8(row.call_class == 1 ? 2 : 4); // what a hand gun takes
                }
                play.step(1);
                attacks += opponent.state == OpponentState::attacks && last != OpponentState::attacks;
                last = opponent.state;
                ASSERT_TRUE(play.is_gone() || is_within_map(opponent));
            }
            ASSERT_LT(frame, most) << "he can't be beaten";
            EXPECT_FALSE(opponent_present);
            frames += frame;
        }
        // The frames are summed over three fights, and 30 of them make a second, so a sum of 1800
        // is 20 seconds a fight.
        EXPECT_GE(frames / 90, row.least);
        EXPECT_LE(frames / 90, row.most);
        EXPECT_GE(attacks * 1800 / frames, 8) << "attacks a minute";
    }
}

namespace {

/// Somebody who has learnt how the opponent fights: he keeps at a distance, takes aim for each shot, and runs aside
/// from what can't be stood.
class Marksman {
public:
    // The distance he keeps: below nearest he backs off, above farthest he comes closer. A nearest
    // of 0 means that he doesn't back off.
    struct Way {
        float nearest, farthest;
        bool runs_aside;
        bool takes_cover = false; // behind a chimney, from where he comes out with a full magazine
    };
    explicit Marksman(Way way) : way(way) {}

    // Gives the pad for one frame. The order decides: cover comes before running aside, then
    // reloading, then the distance, and only what is left goes to aiming and firing. The counters
    // go up on each call, so it must be called once a frame.
    HeldPad next(const Character& opponent) {
        const Point from = *player().position, to = *opponent.position;
        const float bearing = atan2_f32(to.x - from.x, to.z - from.z), distance = plan_distance(from, to);
        // The stick works relative to the view, so directions are taken from the camera's yaw.
        // aside is how far the player is turned from him, brought into -pi to pi so that a turn of
        // 350 degrees counts as -10.
        const float in_view = bearing - cameras[0]->yaw, aside = std::remainder(bearing - player().heading, 2 * pi);
        const bool aims_now = player().state == PlayerState::aims;
        const bool has_aim = aims_now || player().state == PlayerState::raises_weapon;
        ++frame;
        ++since_shot;
        if (way.takes_cover && shots_left == 0) return hide(from, to);
        // Also how he comes out after hiding, when shots_left is 8 again: while the chimney is
        // still in the line of fire he walks round it to the opponent's side.
        if (way.takes_cover && is_behind(nearest_chimney(from), from, to)) {
            const Point chimney = nearest_chimney(from);
            return go(from, place_round(chimney, from, atan2_f32(to.x - chimney.x, to.z - chimney.z)));
        }
        if (way.runs_aside && opponent.state == OpponentState::attacks)
            return run(in_view + (frame / 30 % 2 ? 1.5f : -1.5f));
        if (player().hand_gun_rounds == 0) return {.held = u16(frame % 10 == 0 ? pad_b : 0)};
        if (distance < way.nearest) return run(in_view + 2.2f);
        // With the weapon up he may be off by 1 radian before he gives up the aim to turn,
        // otherwise by 0.5. The wider limit keeps him from going back and forth between aiming and
        // running.
        if (distance > way.farthest || std::abs(aside) > (has_aim ? 1 : 0.5f)) return run(in_view);
        // He holds the aim until a target is locked and 39 frames have passed since the last shot.
        // since_shot starts at 0, so the first shot waits as well.
        if (!aims_now || !locked_targets[0] || since_shot < 39) return aims;
        since_shot = 0;
        --shots_left;
        return fires;
    }

private:
    static Point nearest_chimney(Point from) {
        Point chimney{4500, 0, 4500};
        for (const Point other : {Point{5500, 0, 4500}, {4500, 0, 5500}, {5500, 0, 5500}})
            if (plan_distance(from, other) < plan_distance(from, chimney)) chimney = other;
        return chimney;
    }
    // along is how far the chimney lies on the way to him, and the last term how far beside it.
    // From (4500, 4000) to (4500, 6000) the chimney at (4500, 4500) has 500 and 0: true. From
    // (4350, 4000) to (4350, 6000) it lies 150 beside the way: false. If both places are the same,
    // dividing by 0 gives NaN, and the answer is false.
    static bool is_behind(Point chimney, Point from, Point to) {
        const float way = plan_distance(from, to);
        const Point ahead{(to.x - from.x) / way, 0, (to.z - from.z) / way};
        const float x = chimney.x - from.x, z = chimney.z - from.z, along = x * ahead.x + z * ahead.z;
        return along > 0 && along < way && std::abs(x * ahead.z - z * ahead.x) < 130;
    }
    /// The next place on the way round a chimney to another side of it.
    static Point place_round(Point chimney, Point from, float side) {
        const float here = atan2_f32(from.x - chimney.x, from.z - chimney.z);
        // One step goes at most 0.6 radians round the circle, on the shorter way, so that walking
        // straight to the place doesn't lead through the chimney. From angle 0 to a side at 3 the
        // next angle is 0.6, about 107 and 157 from the middle in x and z.
        const float next = here + std::clamp(std::remainder(side - here, 2 * pi), -0.6f, 0.6f);
        return {chimney.x + 190 * std::sin(next), 0, chimney.z + 190 * std::cos(next)};
    }
    static HeldPad go(Point from, Point to) { return run(atan2_f32(to.x - from.x, to.z - from.z) - cameras[0]->yaw); }

    /// Goes behind the nearest chimney, and reloads there.
    HeldPad hide(Point from, Point to) {
        const Point chimney = nearest_chimney(from);
        // The angle from the opponent to the chimney points to its far side, where it stands
        // between the two.
        const Point place = place_round(chimney, from, atan2_f32(chimney.x - to.x, chimney.z - to.z));
        const bool is_loaded = player().hand_gun_rounds >= 8;
        // He comes out only after more than 45 frames and with 8 rounds loaded. Resetting hiding
        // lets the next hiding start with the walk again.
        if (++hiding > 45 && is_loaded) shots_left = 8, hiding = 0;
        // After 44 frames he stops walking even if he hasn't arrived, so that a place he can't
        // reach doesn't keep him from reloading.
        if (plan_distance(from, place) > 60 && hiding < 45) return go(from, place);
        return {.held = u16(!is_loaded && frame % 10 == 0 ? pad_b : 0)};
    }

    // An angle of 0 leads away from the camera, with the stick forward at 80. A quarter turn gives
    // -80 in x, so angles grow to the left of the stick.
    static HeldPad run(float way) { return {.stick_x = s8(-80 * std::sin(way)), .stick_y = s8(80 * std::cos(way))}; }

    Way way;
    int frame = 0, since_shot = 0, shots_left = 8, hiding = 0;
};

} // namespace

TEST_F(Opponents, AreBeatenByWhoLearnsThem) {
    const struct {
        const char* name;
        u16 call_class;
        Marksman::Way way;
    } cloaks[]{{"storm", 1, {350, 850, false}}, {"ember", 2, {0, 850, false}}, {"frost", 3, {0, 600, true}}};
    constexpr int tries = 3, health_and_remedy = 150;
    for (const bool takes_cover : {false, true}) {
        int frames = 0, lost_to_all = 0;
        for (const auto& cloak : cloaks) {
            SCOPED_TRACE(std::string(cloak.name) + (takes_cover ? ", from cover" : ""));
            int lost = 0;
            Marksman::Way way = cloak.way;
            way.takes_cover = takes_cover;
            if (takes_cover) way.nearest = 0;
            for (u32 seed = 0; seed < tries; ++seed) {
                play.begin(roof);
                random_seed = seed * 7919 + 1;
                const Character& opponent = play.bring(cloak.call_class);
                Marksman marksman(way);
                int frame = 0;
                for (; frame < 3 * 1800 && !play.is_gone(); ++frame) {
                    player().health = 100;
                    play.step(1, marksman.next(opponent));
                    // Health is set back to 100 before each step, so the difference is the damage
                    // of this one frame, and the sum may go beyond 100.
                    lost += 100 - player().health;
                }
                EXPECT_TRUE(play.is_gone()) << "he can't be beaten";
                frames += frame;
            }
            RecordProperty(std::string(cloak.name) + (takes_cover ? "_from_cover" : ""), lost / tries);
            lost_to_all += lost / tries;
        }
        EXPECT_GT(lost_to_all, 10) << "he is no danger";
        EXPECT_LT(lost_to_all, health_and_remedy);
        RecordProperty(takes_cover ? "seconds_from_cover" : "seconds", frames / tries / 30);
        // frames holds all three opponents and all seeds. Divided by tries it is the length of
        // three fights in a row, which must lie between 900 and 2700 frames.
        EXPECT_GE(frames / tries, 30 * 30) << "all three of them take half a minute";
        EXPECT_LE(frames / tries, 90 * 30) << "to one and a half";
    }
}

TEST_F(Opponents, AreADangerToWhoStandsStill) {
    const struct {
        const char* name;
        u16 call_class;
        int least; // health lost in half a minute
    } cloaks[]{{"storm", 1, 30}, {"ember", 2, 100}, {"frost", 3, 30}};
    constexpr int tries = 12; // his aim is never quite the same
    for (const auto& cloak : cloaks) {
        int lost = 0;
        for (u32 seed = 0; seed < tries; ++seed) {
            play.begin(roof);
            random_seed = seed * 7919 + 1;
            play.bring(cloak.call_class);
            for (int frame = 0; frame < 900; ++frame) {
                player().health = 100;
                play.step(1);
                lost += 100 - player().health;
            }
        }
        EXPECT_GE(lost / tries, cloak.least) << cloak.name;
    }
}

TEST_F(Opponents, StaggerWhoAimsAtThem) {
    play.begin(roof);
    play.step(40, aims);
    ASSERT_EQ(player().state, PlayerState::aims);
    const Point place = *player().position;
    EnemyPlay::put(play.bring(1), {place.x, place.y, place.z + 70}, pi);
    for (int frame = 0; frame < 60 && player().state == PlayerState::aims; ++frame) play.step(1, aims);
    // The loop ends at the first state other than aiming, which needn't be the blow itself yet;
    // ten frames later it must be.
    play.step(10, aims);
    EXPECT_EQ(player().state, PlayerState::is_struck);
}

TEST_F(Opponents, FightInEveryKind) {
    constexpr u8 weapons[]{Weapon::fast_gun,      Weapon::fast_gun,   Weapon::swept_gun,     Weapon::turning_barrels,
                           Weapon::scatter_gun,   Weapon::second_gun, Weapon::slow_gun,      Weapon::rocket,
                           Weapon::flame_thrower, Weapon::hand_gun,   Weapon::enemy_hand_gun};
    for (u32 i = 0; i < std::size(weapons); ++i) {
        const int kind = CharacterKind::first_opponent + int(i);
        SCOPED_TRACE("kind " + std::to_string(kind));
        play.begin(roof);
        for (u32 k = 0; k < 3; ++k) {
            character_placements[k].kind = u8(kind);
            character_placements[k].weapon = weapons[i];
        }
        const Character& opponent = play.bring(1);
        RandomPlayer random(i);
        int attacks = 0, lost = 0;
        for (int frame = 0; frame < 1800 && !play.is_gone(); ++frame) {
            player().health = 100;
            // Falls from 100 to 11 in the last frame: 100 - 1799 / 20 is 100 - 89. It doesn't
            // reach 0, so the fight isn't ended by this.
            opponent_mind->health = s16(100 - frame / 20); // so that he goes through all of his phases
            // Damage is counted in the first half only, while the pad is untouched. The second
            // half checks under random input that he stays within the map.
            const bool stands = frame < 900;
            play.step(1, stands ? HeldPad{} : random.next());
            if (stands) lost += 100 - player().health;
            attacks += opponent.state == OpponentState::attacks || opponent.state == OpponentState::counters;
            ASSERT_TRUE(play.is_gone() || is_within_map(opponent)) << "in frame " << frame;
        }
        EXPECT_GT(attacks, 0);
        EXPECT_GT(lost, 0) << "by who stands still";
    }
}

TEST_F(Opponents, TakeABlowAndABlastOneAfterTheOther) {
    play.begin(roof);
    const Character& opponent = play.bring(1);
    play.step(60);
    opponent_mind->health = 50;
    // Both are set before the same step, so neither may be lost to the other: 50 - 5 - 20 leaves
    // 25.
    opponent.phase |= was_struck | was_blown_up;
    play.step(2);
    EXPECT_EQ(opponent_mind->health, 50 - 5 - 20);
}

/// Their shots reach across the whole roof, so the player's eye and aim do, too.
TEST_F(Opponents, CanBeAimedAtFromAfar) {
    play.begin(roof);
    const Character& opponent = play.bring(1);
    EnemyPlay::put(player(), {3900, 0, 4300}, 0);
    play.step(20);
    ASSERT_GT(plan_distance(*player().position, *opponent.position), 1900);
    play.step(1, {.held = pad_c_down});
    EXPECT_EQ(cameras[0]->locked, pointer_to(opponent));
    // A frame with nothing held, so that the button counts as pressed anew and the second press
    // lets go of him.
    play.step(1);
    play.step(1, {.held = pad_c_down});
    ASSERT_FALSE(cameras[0]->locked);
    for (int frame = 0; frame < 200 && !locked_targets[0]; ++frame) play.step(1, aims);
    EXPECT_EQ(locked_targets[0], pointer_to(opponent));
}

/// Wherever he is, she keeps her head up, and the view doesn't tremble while she has a wall at her back.
TEST_F(Opponents, AreWatchedInComfort) {
    play.begin(roof);
    const Character& opponent = play.bring(2);
    // Places him, locks the camera and sets presence again in each frame, since the step moves
    // things on and could otherwise change what is watched.
    const auto watch = [&](Point place, HeldPad pad) {
        player().health = 100;
        player().presence = u16(Body::hit);
        *opponent.position = place;
        cameras[0]->locked = pointer_to(opponent);
        play.step(1, pad);
    };
    for (int eighth = 0; eighth < 8; ++eighth) {
        SCOPED_TRACE(eighth);
        const float way = float(eighth) * pi / 4 + 0.05f;
        EnemyPlay::put(player(), {5000, 0, 5000}, 0);
        for (int frame = 0; frame < 60; ++frame) watch({5000 + 700 * std::sin(way), 0, 5000 + 700 * std::cos(way)}, {});
        EXPECT_GT(player().bones[Bone::head].axes[1].y, 0.9f);
    }

    for (const s8 side : {s8(-80), s8(80)}) {
        SCOPED_TRACE(int(side));
        EnemyPlay::put(player(), {5000, 0, 3845}, 0);
        for (int frame = 0; frame < 60; ++frame) watch({5000, 0, 5000}, {});
        float last_turn = 0;
        int trembles = 0;
        for (int frame = 0; frame < 60; ++frame) {
            const float yaw = cameras[0]->yaw;
            watch({5000, 0, 5000}, {.stick_x = side});
            const float turn = std::remainder(cameras[0]->yaw - yaw, 2 * pi);
            // A tremble is a turn against the last one where both are more than 0.03 radians. 0.05
            // followed by -0.04 counts, 0.05 followed by -0.01 doesn't.
            trembles += std::min(std::abs(turn), std::abs(last_turn)) > 0.03f && turn * last_turn < 0;
            last_turn = turn;
        }
        EXPECT_LE(trembles, 3);
    }
}

TEST_F(Opponents, CanBeShotAfterTheyTouchedSomethingHot) {
    play.begin(roof);
    const Character& opponent = play.bring(1);
    play.step(60);
    for (int i = 0; i < 20; ++i) character_apply_damage(10, pointer_to(opponent), nobody);
    play.step(40);
    const Local<Vector> from, to, place;
    const Local<float> distance;
    const Point chest = opponent.joints[Bone::chest];
    *from = {chest.x - 150, chest.y, chest.z};
    *to = {chest.x + 150, chest.y, chest.z};
    // The line is 300 long and runs straight through his chest, so a miss means that he can't be
    // hit at that moment.
    EXPECT_TRUE(sweep_test_character(pointer_to(opponent), from, to, place, 300, distance, 0));
}

namespace {

/// Somebody goes up to him from the middle of the roof, and aims and fires until he is hit. False: he never is.
bool player_hits(EnemyPlay& play, const Character& opponent, Weapon::Number weapon) {
    constexpr int most = 120, goes_up_again = 40;
    for (int frame = 0; frame < most; ++frame) {
        // Every 40 frames she is put 300 from him again, on the side towards the middle so that
        // she stays on the roof, and turned to him: way leads from him to the middle, so she faces
        // way + pi.
        if (frame % goes_up_again == 0) {
            const Point to = *opponent.position;
            const float way = atan2_f32(5000 - to.x, 5000 - to.z);
            EnemyPlay::put(player(), {to.x + 300 * std::sin(way), to.y, to.z + 300 * std::cos(way)}, way + pi);
            player().state = s16(PlayerState::stands);
        }
        player().health = 100;
        player().weapon = u8(weapon);
        player().hand_gun_rounds = player().repeater_rounds = player().scatter_gun_rounds = 7;
        for (const s32 shots : {StageProgress::shots_of_weapon_3, StageProgress::shots_of_weapon_20})
            stage_progress->items[shots] = 4;
        const s32 hits = opponent_memory->hits;
        // The trigger is let go in every other frame, so that each shot is a new press.
        play.step(1, locked_targets[0] && frame % 2 ? fires : aims);
        if (opponent_memory->hits != hits) return true;
    }
    return false;
}

} // namespace

TEST_F(Opponents, CanBeBeatenWhateverHasHitThem) {
    using Hurt = void (*)(EnemyPlay&, const Character&);
    // A lambda turns into a plain function pointer only if it captures nothing, so the weapon
    // comes in as a template argument.
    const auto shot = []<Weapon::Number weapon>() -> Hurt {
        return [](EnemyPlay& play, const Character& opponent) { EXPECT_TRUE(player_hits(play, opponent, weapon)); };
    };
    const struct {
        const char* name;
        Hurt hurt;
    } ways[]{{"hand gun", shot.operator()<Weapon::hand_gun>()},
             {"repeater", shot.operator()<Weapon::repeater>()},
             {"scatter gun", shot.operator()<Weapon::scatter_gun>()},
             {"rocket", shot.operator()<Weapon::launcher>()},
             {"quiet gun", shot.operator()<Weapon::quiet_gun>()},
             {"blast",
              [](EnemyPlay&, const Character& opponent) {
                  const Point place = *opponent.position;
                  spawn_large_blast(place.x, place.y + 50, place.z, opponent.area, 0, 4);
              }},
             {"kick", [](EnemyPlay&, const Character& opponent) { opponent.phase |= was_struck; }},
             {"heat",
              [](EnemyPlay&, const Character& opponent) { character_apply_damage(10, pointer_to(opponent), nobody); }}};
    for (u16 cloak = 1; cloak <= 3; ++cloak)
        for (const auto& way : ways) {
            SCOPED_TRACE("cloak " + std::to_string(cloak) + ", " + way.name);
            play.begin(roof);
            const Character& opponent = play.bring(cloak);
            play.step(30);
            opponent_mind->health = 100;
            way.hurt(play, opponent);
            for (int frame = 0; frame < 95; ++frame) { // for so long he may be unhurt
                player().health = 100;
                play.step(1);
            }
            // Little enough for five hits to be sufficient if each takes at least 2. Set only now,
            // so that the first hurt can't have ended the fight.
            opponent_mind->health = 10;
            for (int hits = 0; hits < 5 && opponent_mind->health > 0; ++hits) {
                ASSERT_TRUE(player_hits(play, opponent, Weapon::hand_gun));
                play.step(1, {.held = pad_r});
            }
            EXPECT_EQ(opponent_mind->health, 0);
        }
}

TEST_F(Opponents, AreDrawnWhileTheirBoxIsInView) {
    play.begin(roof);
    const Character& opponent = play.bring(1);
    play.step(10);
    const auto is_seen_with = [&](float reach) { return object_in_view_test(opponent.position, reach); };
    const Camera& camera = *cameras[0].value();
    const Point eye = *camera.position;
    float aside = 0; // to the edge of the view
    // Moves him round the eye at a distance of 500 in steps of 0.001 radians until a reach of 36
    // is just out of view. There a reach of 39 is still seen, and he has to count as in view.
    do {
        aside += 0.001f;
        const float way = camera.yaw + aside;
        *opponent.position = {eye.x + 500 * std::sin(way), player().position->y, eye.z + 500 * std::cos(way)};
    } while (is_seen_with(36) && aside < pi);
    ASSERT_TRUE(is_seen_with(39));
    opponent.area = s16(player().area + 1); // that is for enemies
    ai_view_and_steer(pointer_to(opponent));
    EXPECT_FALSE(opponent.flags.has(Character::out_of_view));
}

/// A cartridge may have just one set of models for their fights.
TEST_F(Opponents, LookTheSameFromNearAndFar) {
    play.begin(roof);
    const Character& opponent = play.bring(1);
    for (const float away : {300.0f, 2000.0f}) {
        const Point eye = *cameras[0]->position;
        *opponent.position = {eye.x + away, 0, eye.z};
        ai_view_and_steer(pointer_to(opponent));
        EXPECT_EQ(opponent.detail, 2) << away;
    }
}

TEST_F(Opponents, DieInABeam) {
    play.begin(roof);
    play.bring(1);
    play.step(60);
    opponent_defeat();
    EXPECT_EQ(opponent_mind->health, 0);
    for (int i = 0; i < 400 && !play.is_gone(); ++i) play.step(1);
    EXPECT_TRUE(play.is_gone());
}

/// A cartridge may call several, who share one mind.
TEST_F(Opponents, TakeTheirWeaponsAlongWhenSeveralFall) {
    play.begin(roof);
    for (const s16 cloak : {1, 2, 3}) spawn_map_entry_characters(cloak, of_class);
    play.step(60);
    // They share this one value, so 1 is enough to let the shots set below bring all of them down.
    opponent_mind->health = 1;
    for (u32 i = 0; i < characters.count; ++i)
        if (characters[i].role == Character::opponent) characters[i].phase |= was_shot;
    for (int i = 0; i < 600 && !play.is_gone(); ++i) play.step(1);
    ASSERT_TRUE(play.is_gone());
    play.step(2);
    // Weapons of the fallen would still have them as owner; what is left must belong to the
    // player.
    for (const auto slot : all(callback<weapon_effect_update>)) EXPECT_EQ(slot->owner, player().slot);
}

TEST_F(Opponents, CanBeShotAfterARocketHasHitThem) {
    play.begin(roof);
    const Character& opponent = play.bring(3);
    player().weapon = u8(Weapon::launcher);
    carried(11) = 4;
    opponent_mind->health = 100;
    for (int frame = 0; frame < 150 && opponent_mind->health == 100; ++frame) {
        EnemyPlay::put(opponent, {5000, 0, 4900}, pi);
        player().health = 100;
        // From frame 61 on he fires in up to two frames of every 30: 61, then 90 and 91, then 120
        // and 121. Between them the trigger is let go, so each is a new press.
        play.step(1, frame > 60 && frame % 30 < 2 ? fires : aims);
    }
    ASSERT_LT(opponent_mind->health, 100);
    EXPECT_GT(opponent.health, 0) << "with nothing left no shot would hit him";
}

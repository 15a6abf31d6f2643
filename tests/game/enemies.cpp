/// Enemies, played on the sample's maps without drawing: each thing that they do is reached by what the player does or
/// a script orders, and simulated fights tell how fair and how lively they are.
#include "game/camera/camera.hpp"
#include "game/characters/stances.hpp"
#include "game/enemies/character_orders.hpp"
#include "game/enemies/enemy_animations.hpp"
#include "game/enemies/enemy_fighting.hpp"
#include "game/enemies/enemy_hits.hpp"
#include "game/enemies/enemy_keeper.hpp"
#include "game/enemies/enemy_senses.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/enemies/enemy_turning.hpp"
#include "game/enemies/enemy_update.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/math/random.hpp"
#include "game/player/reloading.hpp"
#include "game/props/pickups.hpp"
#include "game/system/keyed_list.hpp"
#include "game/upward_calls.hpp"
#include "game/weapons/hand/hand_weapons.hpp"
#include "game/world/areas.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/lights.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/placements.hpp"
#include "game/world/zones.hpp"
#include "tests/support/enemy_play.hpp"
#include "tests/support/sanitizers.hpp"

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <numbers>
#include <set>

using namespace game;

namespace {

// Map numbers for play.begin. Positions further down are in the coordinates of whichever map the
// test has begun, so a place of the yard means nothing in the hall.
constexpr u8 yard = 0, hall = 16;

struct Enemies : testing::Test {
    // GoogleTest makes a new fixture for each test, but characters, cameras, stage_progress and
    // the rest of the game's state are global. That is why tests start with play.begin, and why
    // loops over cases call it again for each case.
    EnemyPlay play;
};

} // namespace

// --- coming and going ------------------------------------------------------------------------------------------------

TEST_F(Enemies, ComeByClassAndOnlyOnce) {
    play.begin(yard);
    EXPECT_EQ(count_enemies_in_play(), 0);
    // This puts class 1 on the list of calls and creates nobody yet. The two frames after it let
    // the game read the list, so the count may rise only then.
    keyed_list_add(called_enemies, 0, 1, 0);
    play.step(2);
    EXPECT_EQ(count_enemies_in_play(), 1);
    spawn_map_entry_characters(1, of_class);
    EXPECT_EQ(count_enemies_in_play(), 1) << "he is there already";
    // The class has to be shut out before it is called. In the other order its enemy would be in
    // play already and the count would be 2.
    map_entries_disable(whole_class, 2);
    spawn_map_entry_characters(2, of_class);
    EXPECT_EQ(count_enemies_in_play(), 1) << "his class was kept out";

    // A const reference doesn't keep the enemy unchanged: the fields of a Character accept
    // assignment through it, as the next line shows. The tests use this throughout to arrange a
    // scene.
    const Character& watchman = play.first();
    watchman.health = 0;
    enter(watchman, EnemyState::dies);
    play.step(40);
    EXPECT_TRUE(play.is_gone());
    spawn_map_entry_characters(1, of_class);
    EXPECT_TRUE(play.is_gone()) << "the dead don't return";
}

TEST_F(Enemies, RoomForSevenAndNoMore) {
    play.begin(yard);
    play.bring(1);
    // The loop has no body because the call does the work and returns false once there is no room.
    // Together with the one whom bring has placed, seven must be in play by then.
    while (spawn_ai_character(0)) {
    }
    EXPECT_EQ(count_enemies_in_play(), 7);
    play.step(60);

    // The 1 serves as a tripwire. Clearing the flags of character 4 must leave it alone, and a
    // write past the players' targets would change it.
    area_light_changes = 1;
    character_clear_state_flags(characters + 4); // as when a scene takes him
    EXPECT_EQ(area_light_changes, 1) << "only players have targets, and this lies behind the last one's";
}

/// The armour of the hall has strips over its joints, for which there is room on eight figures.
TEST_F(Enemies, GiveBackWhatTheirFiguresNeed) {
    play.begin(hall);
    // Ten visits are two more than there is room for. If each armour kept its strips, visits 0 to
    // 7 would use up the eight places and visit 8 would find strip_slot at -1.
    for (int visit = 0; visit < 10; ++visit) {
        const Character& armour = play.bring(2);
        ASSERT_EQ(armour.kind, CharacterKind::armour);
        EXPECT_NE(armour.strip_slot, -1) << "visit " << visit;
        enter(armour, EnemyState::goes);
        play.step(3);
        ASSERT_TRUE(play.is_gone());
    }
}

/// She shoots somebody from a doorway, and steps back.
TEST_F(Enemies, FallToTheEndWhereNobodySeesThem) {
    constexpr u8 tower = 52;
    constexpr u16 captains_class = 2;
    play.begin(tower);
    stage_zones[u32(player().zone)].linked_zone = -1; // as if one didn't see his storey from here
    // Counted before he comes, so that the check at the end sees just the one pickup that his
    // death adds to those already lying on the map.
    const size_t items = all(callback<pickup_object_update>).size();
    const Character& captain = play.bring(captains_class);
    // The damage is only noted here, and the next frame takes it from his health. The assert makes
    // sure that he is dead before the hundred frames in which he has to fall and vanish.
    captain.damage = 100;
    play.step(1);
    ASSERT_EQ(captain.health, 0);
    last_second_area = s16(captain.area);
    play.step(100);
    EXPECT_TRUE(play.is_gone());
    EXPECT_EQ(stage_progress->kills, 1);
    EXPECT_EQ(all(callback<pickup_object_update>).size(), items + 1) << "what he carried";
}

/// Harmful beams cross some of the rooms.
TEST_F(Enemies, LiveUntilThePlayerComes) {
    for (const u8 map : {yard, hall}) {
        for (const u16 call_class : {1, 2}) {
            SCOPED_TRACE("map " + std::to_string(map) + ", class " + std::to_string(call_class));
            play.begin(map);
            spawn_map_entry_characters(call_class, of_class);
            ASSERT_FALSE(play.is_gone());
            // 1800 frames are one minute at 30 frames a second. The player does nothing in that
            // time, so an enemy who is gone at the end was killed by the map itself or got lost.
            for (int frame = 0; frame < 1800; ++frame) {
                // Filled up before each frame, since the enemies may attack for the whole minute
                // and her death would end the scene.
                player().health = 100;
                play.step(1);
            }
            EXPECT_FALSE(play.is_gone());
        }
    }
}

TEST_F(Enemies, LowerTheirWeaponsInTheFramesItTakes) {
    play.begin(yard);
    const Character& watchman = play.bring(1, Orders::on_guard);
    play.put(player(), {5000, 0, 4200}, 0);
    play.put(watchman, {3500, 0, 5900}, 0);
    play.step(5);
    // The yaw goes back by 0.1 a frame: after eight frames 0.85 has become 0.05. A ninth full step
    // would give -0.05, so the last check wants exactly 0, which shows that the return stops there
    // and doesn't swing past it.
    watchman.aim_yaw = 0.85f;
    watchman.aim_yaw_return = -0.1f;
    play.step(8);
    EXPECT_NEAR(watchman.aim_yaw, 0.05, 0.001);
    play.step(1);
    EXPECT_EQ(watchman.aim_yaw, 0);
}

TEST_F(Enemies, HaveRoundsForEachWeaponThatFires) {
    play.begin(yard);
    const Character& watchman = play.bring(1);
    for (u8 weapon = 0; weapon < 8; ++weapon) {
        watchman.weapon = weapon;
        character_fill_weapon(pointer_to(watchman));
        // Weapons 0 to 5 must get rounds, 6 and 7 none. The same enemy is filled again each time,
        // so the rounds of weapon 5 are still there when 6 comes, and that call has to clear them.
        EXPECT_EQ(watchman.hand_gun_rounds > 0, weapon <= 5) << int(weapon);
    }
}

// --- what they do ----------------------------------------------------------------------------------------------------

namespace {

/// What a player does, frame by frame.
using Doing = HeldPad (*)(int frame);
HeldPad waits(int) { return {}; }
HeldPad walks_on(int) { return {.stick_y = 80}; }
HeldPad walks_aside(int) { return {.stick_x = 50}; }
// Holds R throughout and adds A in one frame of 25: frames 24, 49, 74 and so on. The 24 frames
// before the first shot leave time to raise the weapon, and A is up between two shots, so each is
// a new press.
HeldPad shoots(int frame) { return {.held = u16(pad_r | (frame % 25 == 24 ? pad_a : 0))}; }
// A without R, in frames 19, 39, 59 and so on, so that this is a blow and not a shot.
HeldPad strikes(int frame) { return {.held = u16(frame % 20 == 19 ? pad_a : 0)}; }
/// Lays a charge, walks away from it and sets it off.
HeldPad blows_up(int frame) {
    // She backs away in frames 51 to 109 and stands still before and after. The first press, in
    // frame 3, lays the charge and the second, in frame 120, sets it off when she has gone some
    // way.
    if (frame > 50 && frame < 110) return {.stick_y = -80};
    return {.held = u16(frame == 3 || frame == 120 ? pad_down : 0)};
}

/// How a state is reached in the yard, and with what it is left. The orders are a script's.
struct StateCase {
    const char* name;
    EnemyState::Number state;
    u16 options = 0;
    u8 action = 0, route_end = 0;
    // until_then is played until the state is reached, after_that until it is left. They differ
    // where the way in and the way out need different things, such as a man at ease who has to be
    // shot at before he stirs.
    Doing until_then = waits, after_that = waits;
    // By default the two stand 500 apart along z, on the same x.
    Point player{5000, 0, 4200}, enemy{5000, 0, 4700};
    bool looks_away = false;
    u8 number = 1;                              // odd ones don't step aside
    void (*script)(const Character&) = nullptr; // where only a script leads there
};

constexpr float pi = 3.1415927f;
// An index into carried. The test of the states puts one charge there, which blows_up needs.
constexpr s32 charges = 3; // among what he carries
constexpr u16 minds_nothing = Orders::stays | Orders::sleeps;

// A row names only what differs from the defaults of StateCase. "aims", for example, has no orders
// and no buttons: a player at z 4200 and a man at z 4700 who face each other are enough to bring
// him there.
const StateCase state_cases[]{
    {.name = "stands", .state = EnemyState::stands, .options = minds_nothing, .after_that = shoots, .looks_away = true},
    {.name = "is hit", .state = EnemyState::is_hit, .until_then = shoots},
    {.name = "recovers", .state = EnemyState::recovers, .until_then = shoots},
    {.name = "dies", .state = EnemyState::dies, .until_then = shoots},
    {.name = "leaves", .state = EnemyState::goes, .until_then = shoots},
    {.name = "turns to the player", .state = EnemyState::turns_to_target},
    {.name = "aims", .state = EnemyState::aims},
    {.name = "fires", .state = EnemyState::fires},
    {.name = "waits between bursts", .state = EnemyState::waits_between_bursts},
    {.name = "steps aside",
     .state = EnemyState::steps_aside,
     .until_then = walks_aside,
     .after_that = walks_aside,
     .number = 2},
    {.name = "turns back",
     .state = EnemyState::turns_back,
     .until_then = walks_aside,
     .after_that = walks_aside,
     .number = 2},
    {.name = "is at ease", .state = EnemyState::is_at_ease, .action = Orders::at_ease},
    {.name = "falls over an edge", .state = EnemyState::falls_over_edge, .action = Orders::falls},
    {.name = "plays what a script asks",
     .state = EnemyState::plays_script,
     .options = Orders::never_reacts,
     .script = [](const Character& enemy) { character_action_request(pointer_to(enemy), 1119); }},
    {.name = "is killed by a blast",
     .state = EnemyState::is_killed_by_blast,
     .options = minds_nothing,
     .until_then = blows_up,
     .enemy = {5000, 0, 4350},
     .looks_away = true},
    {.name = "is struck", .state = EnemyState::is_struck, .until_then = strikes, .enemy = {5000, 0, 4290}},
    {.name = "is killed from behind",
     .state = EnemyState::is_killed_from_behind,
     .options = Orders::never_reacts,
     .until_then = strikes,
     .enemy = {5000, 0, 4290},
     .looks_away = true},
    {.name = "pursues", .state = EnemyState::pursues, .player = {3500, 0, 4000}, .enemy = {4750, 0, 4100}},
    {.name = "pursues along walls",
     .state = EnemyState::pursues_along_walls,
     .options = Orders::runs_after,
     .action = Orders::pursues,
     .player = {6400, 0, 4500},
     .enemy = {5480, 0, 4500}},
    {.name = "looks about",
     .state = EnemyState::looks_about,
     .action = Orders::looks_about,
     .after_that = shoots,
     .looks_away = true},
    {.name = "strikes", .state = EnemyState::strikes, .enemy = {5000, 0, 4300}},
    {.name = "goes to a point",
     .state = EnemyState::goes_to_point,
     .options = Orders::never_reacts,
     .route_end = Orders::goes_round},
    {.name = "patrols",
     .state = EnemyState::patrols,
     .route_end = Orders::goes_round,
     .player = {5000, 0, 4200},
     .enemy = {3700, 0, 4700},
     .looks_away = true},
    {.name = "guards", .state = EnemyState::guards, .options = Orders::on_guard},
    {.name = "kneels and fires",
     .state = EnemyState::kneels_and_fires,
     .action = Orders::kneels_and_fires,
     .after_that = shoots},
    {.name = "gets up", .state = EnemyState::gets_up, .action = Orders::kneels_and_fires, .until_then = walks_on},
    {.name = "fires at his route",
     .state = EnemyState::fires_at_route,
     .options = Orders::never_reacts,
     .action = Orders::fires_at_route},
    {.name = "waits for scripts",
     .state = EnemyState::waits_for_scripts,
     .action = Orders::waits_for_scripts,
     .after_that = shoots},
    {.name = "mans a gun", .state = EnemyState::mans_gun, .action = Orders::mans_gun, .after_that = shoots},
    {.name = "uses a tool", .state = EnemyState::uses_tool, .action = Orders::uses_tool},
    {.name = "reloads", .state = EnemyState::reloads, .action = Orders::reloads},
    {.name = "throws a charge", .state = EnemyState::throws_charge, .action = Orders::throws},
    {.name = "goes down a ledge", .state = EnemyState::starts_down_ledge, .action = Orders::drops_from_ledge},
    {.name = "and otherwise", .state = EnemyState::starts_down_ledge_too, .action = Orders::drops_from_ledge_too},
    {.name = "comes down", .state = EnemyState::comes_down_ledge, .action = Orders::drops_from_ledge},
    {.name = "is stuck",
     .state = EnemyState::is_stuck,
     .options = Orders::charges,
     .player = {5736, 0, 3944},
     .enemy = {5228, 0, 4773},
     .number = 6},
    {.name = "turns to his goal", .state = EnemyState::turns_to_goal, .options = Orders::never_reacts | 0x1000},
    {.name = "takes cover",
     .state = EnemyState::takes_cover,
     .options = Orders::runs_after,
     .action = Orders::pursues,
     .player = {5742, 0, 4069},
     .enemy = {6248, 0, 4739}},
    {.name = "aims from cover",
     .state = EnemyState::aims_from_cover,
     .options = Orders::runs_after,
     .action = Orders::pursues,
     .player = {5742, 0, 4069},
     .enemy = {6248, 0, 4739}},
    {.name = "goes back into cover",
     .state = EnemyState::returns_to_cover,
     .options = Orders::runs_after,
     .action = Orders::pursues,
     .player = {5742, 0, 4069},
     .enemy = {6248, 0, 4739}},
    {.name = "leaves a wall",
     .state = EnemyState::leaves_wall,
     .options = Orders::sleeps,
     .enemy = {3430, 0, 4700},
     .looks_away = true},
    {.name = "waits behind cover",
     .state = EnemyState::waits_behind_cover,
     .options = Orders::runs_after,
     .action = Orders::pursues,
     .player = {5927, 0, 4000},
     .enemy = {3923, 0, 4660}},
    // Nothing that a player does leads to these: the sample's reactions never choose the first one, and whoever sees
    // the player has nobody in the way.
    {.name = "ends a turn",
     .state = EnemyState::ends_turn,
     .script = [](const Character& enemy) { ai_end_turn(pointer_to(enemy)); }},
    {.name = "is hindered",
     .state = EnemyState::is_hindered,
     .script = [](const Character& enemy) { enter(enemy, EnemyState::is_hindered); }},
};

} // namespace

TEST_F(Enemies, EveryStateIsEnteredAndLeft) {
    std::set<int> seen;
    for (const StateCase& row : state_cases) {
        SCOPED_TRACE(row.name);
        play.begin(yard);
        carried(charges) = 1;
        // The bearing from the enemy to the player, with 0 along +z. In the default places the
        // differences are 0 and -500, so way is pi. The player gets way turned by half a circle,
        // here 0, and so faces him; adding or subtracting pi by the sign keeps the result between
        // -pi and pi.
        const float way = atan2_f32(row.player.x - row.enemy.x, row.player.z - row.enemy.z);
        play.put(player(), row.player, way > 0 ? way - pi : way + pi);
        const Character& enemy = play.bring(1, row.options, row.action, row.route_end);
        // Who looks away gets the player's own heading. As she faces him, he then has his back to
        // her.
        play.put(enemy, row.enemy, row.looks_away ? player().heading.value() : way);
        // Set after bring, so that it replaces the number that he came with. Whether it is odd or
        // even decides if he steps aside, and the rows for stepping aside and turning back need 2.
        enemy.index = row.number;
        enemy.health = 24; // a captain's
        // Runs once he stands in his place and before the first frame, so the state that it enters
        // is the one that comes_to finds.
        if (row.script) row.script(enemy);
        EXPECT_TRUE(play.comes_to(enemy, row.state, row.until_then)) << "he does " << enemy.state << " instead";
        EXPECT_TRUE(play.leaves(enemy, row.state, row.after_that));
        seen.insert(row.state);
    }
    // Checks the table itself: each state that has a routine needs a row above, with
    // turns_to_goal_too as the one exception. Whoever gives another state a routine has to add a
    // row that reaches it.
    for (u32 state = 0; state < enemy_states.count; ++state)
        if (enemy_states[state].routine && state != EnemyState::turns_to_goal_too) {
            EXPECT_TRUE(seen.contains(int(state))) << "nobody tries state " << state;
        }
}

/// Mods can give a state phases of their own.
TEST_F(Enemies, WaitInPhasesThatTheyDoNotKnow) {
    // These have none, or take all later ones for the same.
    const std::set<u32> know_all{EnemyState::is_hit,
                                 EnemyState::fires,
                                 EnemyState::waits_between_bursts,
                                 EnemyState::plays_script,
                                 EnemyState::waits_behind_cover,
                                 EnemyState::aims_from_cover,
                                 EnemyState::returns_to_cover,
                                 EnemyState::steps_aside,
                                 EnemyState::waits_for_scripts};
    constexpr u8 unknown = 100;
    for (u32 state = 0; state < enemy_states.count; ++state) {
        if (!enemy_states[state].routine || know_all.contains(state)) continue;
        play.begin(yard);
        const Character& enemy = play.bring(1);
        // State and phase are written straight into the fields, not by way of enter, so that the
        // unknown phase is what the routine meets.
        enemy.state = s16(state);
        enemy.phase = unknown;
        // Both signs that something has ended are up. A routine that heeded them without knowing
        // the phase would go on to another phase or state, and the checks below would notice.
        enemy.flags |= Character::ended | Character::upper_ended;
        // Called by itself and not through a frame, so nothing but the state's own routine can
        // have changed him.
        enemy_states[state].routine(pointer_to(enemy));
        EXPECT_FALSE(play.is_gone()) << "in state " << state;
        EXPECT_EQ(u32(enemy.state), state);
        EXPECT_EQ(enemy.phase, unknown) << "in state " << state;
    }
}

TEST_F(Enemies, DoNothingOddWhenAMapOrdersIt) {
    // An order's action is a byte. This goes through all the values from the first one behind the
    // table of ordered states up to 255, and each must leave him in a state that is a valid index
    // into enemy_states.
    for (u32 action = ordered_states.count; action < 256; ++action) {
        play.begin(yard);
        const Character& enemy = play.bring(1, 0, u8(action));
        ASSERT_LT(u32(enemy.state), enemy_states.count) << "ordered to do " << action;
    }
}

/// Else they would hang there for good, and no shot would hit them.
TEST_F(Enemies, AreOnTheGroundWhenToldSomethingOnTheirWayDown) {
    constexpr Point ledge{4255, 160, 4600};
    // Three moments on the way down. After 5 frames he counts as in the air but still belongs to
    // the ledge, so he must end up at height 160. After 25 and 38 frames he must be on the ground,
    // at 0.
    for (const u32 frames : {5, 25, 38}) {
        SCOPED_TRACE(frames);
        play.begin(hall);
        const Character& enemy = play.bring(1);
        play.put(enemy, ledge, pi / 2);
        play.step(5);
        enter(enemy, EnemyState::starts_down_ledge);
        play.step(frames);
        ASSERT_TRUE(enemy.flags.has(Character::in_the_air));
        // The request comes while he is in the air, which the assert before it ensures. Without
        // that the test would pass for a man who had simply landed.
        ASSERT_TRUE(character_action_request(pointer_to(enemy), 1119));
        play.step(30);
        EXPECT_EQ(enemy.presence, Body::normal);
        EXPECT_EQ(enemy.position->y, frames < 10 ? ledge.y : 0);
    }
}

TEST_F(Enemies, HitsCountByPart) {
    const struct {
        const char* name;
        Bone::Number bone;
        // About pi, with either sign, is a shot from the front, and near 0 one from behind. With
        // the same bone and a shot of 2, the chest loses 6 from the front and 24 from behind.
        float direction;
        s32 health; // of 100, after a shot that takes 2
    } cases[]{
        {"the head takes what his kind has", Bone::head, pi, 100 - 12},
        {"chest", Bone::chest, pi, 94},
        {"belly", Bone::waist, -pi, 94},
        {"an arm", Bone::left_forearm, pi, 96},
        {"a foot", Bone::left_foot, pi, 96},
        {"from behind", Bone::chest, 0.1f, 76},
    };
    play.begin(yard);
    const Character& enemy = play.bring(1);
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        enemy.health = 100;
        // A set of bones with one bit for each. A single bit makes sure that the row's loss comes
        // from that bone alone.
        enemy.hit_bones = u16(1 << row.bone);
        enemy.shot_direction = row.direction;
        EXPECT_TRUE(ai_character_take_hit(pointer_to(enemy), 0x82));
        EXPECT_EQ(enemy.health, row.health);
        EXPECT_EQ(enemy.state, EnemyState::is_hit);
    }
    // The function returns true for somebody who lives on and false for one whom the shot kills.
    // With 5 left the loss is greater than what he has, and health has to stop at 0.
    enemy.health = 5;
    EXPECT_FALSE(ai_character_take_hit(pointer_to(enemy), 0x82));
    EXPECT_EQ(enemy.health, 0) << "never below";
}

TEST_F(Enemies, NoticeWhatIsBeforeThemAndWhatTheyHear) {
    const struct {
        const char* name;
        Point player;
        bool notices;
    } cases[]{
        {"before him", {5000, 0, 4200}, true},
        {"behind him", {5000, 0, 4880}, false},
        {"behind the shed", {5900, 0, 3900}, false},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        play.begin(yard);
        play.put(player(), row.player, 0);
        // Only the third player stands at x 5900. She needs a watcher on the same x across the
        // shed, who faces her, so that nothing but the shed can be the reason why he doesn't see
        // her.
        const bool behind_shed = row.player.x > 5600;
        const Character& enemy = play.bring(1, Orders::stays);
        // He faces -z, by the heading pi. From z 4600 the player at 4200 is before him and the one
        // at 4880 behind him.
        play.put(enemy, behind_shed ? Point{5900, 0, 4880} : Point{5000, 0, 4600}, pi);
        play.step(10);
        EXPECT_EQ(enemy.notices.has(Character::sees_player), row.notices);
    }
    play.begin(yard);
    // Now they stand back to back, 580 apart. The twenty quiet frames and the assert show that he
    // doesn't find her by himself, so what follows is due to the shots.
    play.put(player(), {5000, 0, 4880}, 0);
    const Character& enemy = play.bring(1, Orders::stays);
    play.put(enemy, {5000, 0, 4300}, pi);
    play.step(20);
    ASSERT_FALSE(enemy.notices.has(Character::sees_player));
    // The modulo starts the pattern of shoots anew every 30 frames, which gives shots in frames
    // 24, 54 and 84.
    for (int frame = 0; frame < 90; ++frame) play.step(1, shoots(frame % 30));
    EXPECT_TRUE(enemy.notices.has(Character::sees_player)) << "he turns to where a shot came from";
}

/// A watchman of the yard on his round, and one who keeps his post.
TEST_F(Enemies, LetTheCarefulPassAndKillTheCareless) {
    play.begin(yard);
    play.put(player(), {3600, 0, 4100}, 0);
    const Character& watchman = play.bring(1, 0, 0, Orders::goes_round);
    play.put(watchman, {3750, 0, 4700}, pi / 2);
    play.step(10);
    // He looks along +x while she walks along +z on his far side. The check is made in each frame,
    // since one glance at any time on her way would be a failure.
    for (int frame = 0; frame < 60; ++frame) {
        play.step(1, {.stick_y = 80});
        ASSERT_FALSE(watchman.notices.has(Character::sees_player)) << "behind his back, in frame " << frame;
    }
    // Makes sure that she did walk, from 4100 to beyond 4150. Otherwise he might have missed her
    // just because she never came near.
    EXPECT_GT(player().position->z, 4150);

    play.begin(yard);
    play.put(player(), {5000, 0, 4200}, 0);
    play.put(play.bring(1, Orders::stays), {5000, 0, 4700}, pi);
    int frame = 0;
    while (player().health > 0 && frame < 1800) play.step(1), ++frame;
    EXPECT_LE(player().health, 0) << "who stands about in front of him dies";
    // 150 frames are five seconds at 30 a second. The two checks belong together: the first sets
    // the latest time of her death, this one the earliest.
    EXPECT_GT(frame, 150) << "but has time to do something";
}

/// The picture reaches six tenths of its depth to each side.
TEST_F(Enemies, AreAimedAtWhereverTheyAreSeen) {
    // A little less than the six tenths, so that even the outermost watchman is still in the
    // picture.
    constexpr float edge = 0.55f;
    for (const bool followed : {false, true})
        for (const float depth : {250.0f, 420.0f, 550.0f, 800.0f})
            for (const float aside : {-edge, -edge / 2, edge / 2, edge}) {
                SCOPED_TRACE(testing::Message() << (followed ? "followed, " : "") << depth << " deep, " << aside);
                play.begin(yard);
                const Character& watchman = play.bring(1, Orders::never_reacts | Orders::stays);
                const Point place{5000, 0, 4300};
                play.put(player(), place, 0);
                *cameras[0]->position = {place.x, 130, place.z - 340};
                // The depth is counted from the camera, which is 340 behind the player. At 250 he
                // stands at z 4210, nearer to the camera than she is at 4300, and at the edge
                // 137.5 to one side: seen, but behind her.
                play.put(watchman, {place.x + aside * depth, 0, place.z - 340 + depth}, 0);
                play.step(20);
                // A single frame with the button turns following on. The last check wants it on
                // exactly in those cases and off in the others.
                if (followed) play.step(1, {.held = pad_c_down});
                play.step(30, {.held = pad_r});
                EXPECT_EQ(locked_targets[0], pointer_to(watchman));
                EXPECT_EQ(bool(cameras[0]->locked), followed);
            }
}

/// Has the first watchman go round so wide a rectangle: the sample's own may change.
static void give_route(s16 width) {
    const s16 left = 3700, right = s16(left + width);
    // The fifth corner repeats the first and closes the rectangle, so that somebody who goes round
    // and round has no gap to jump.
    const s16 corners[][2]{{left, 4700}, {right, 4700}, {right, 4100}, {left, 4100}, {left, 4700}}; // x, z
    const Route& route = stage_routes[0];
    route.count = u8(std::size(corners));
    u32 point = u32(route.first.value());
    for (const auto& [x, z] : corners) {
        route_points[point].x = x;
        route_points[point++].z = z;
    }
}

/// A way's first curve begins at rest and ends in a hurry by itself, and feet would slide.
TEST_F(Enemies, SetOutAtTheirPace) {
    constexpr u16 runs = 0x40; // of the options
    for (const u16 gait : {u16(0), runs})
        for (const s16 width : {500, 1000, 1700}) {
            SCOPED_TRACE(testing::Message() << (gait ? "runs " : "walks ") << width);
            play.begin(yard);
            give_route(width);
            play.put(player(), {6500, 0, 4500}, 0);
            const Character& watchman = play.bring(1, Orders::never_reacts | gait, 0, Orders::goes_round);
            play.put(watchman, {3700, 0, 4700}, pi / 2);
            // Distance covered in one frame when running or walking. The limits below are shares
            // of it, so one pair of checks serves both gaits.
            const float pace = gait ? 11.0f : 3.13f;
            int frames = 0, slow_frames = 0;
            // Curves 0 and 1 are watched: setting out, and passing over into the second curve.
            while (watchman.curve <= 1 && frames < 500) {
                const Point before = *watchman.position;
                play.step(1);
                // Frames in other states are left out of both sums, so that turning or halting
                // before he sets out doesn't pass for slow walking.
                if (watchman.state != EnemyState::patrols) continue;
                const float way = plan_distance(before, *watchman.position);
                // For a walker this allows up to 5.63 a frame, and less than 1.57 counts as slow.
                EXPECT_LT(way, 1.8f * pace);
                slow_frames += way < 0.5f * pace;
                ++frames;
            }
            // Two slow frames are free for the start, and one more for every ten frames of
            // walking: 18 in a walk of 160 frames.
            EXPECT_LE(slow_frames, 2 + frames / 10) << "he runs on the spot";
        }
}

/// A route may go round and round, or end in an alarm.
TEST_F(Enemies, FollowTheirRoutes) {
    // Static, because the replacement routine below is a lambda without captures and could not
    // reach an ordinary local variable.
    static std::set<std::pair<int, int>> told; // kinds of triggers and their values
    const auto begin = [&](u16 options, u8 route_end) -> const Character& {
        play.begin(yard);
        give_route(1000);
        play.put(player(), {6500, 0, 4500}, 0);
        const Character& watchman = play.bring(1, options, 0, route_end);
        play.put(watchman, {3700, 0, 4700}, pi / 2);
        return watchman;
    };

    const Character& watchman = begin(Orders::never_reacts, Orders::goes_round);
    float nearest = 1000;
    // The round is 3200 long, with sides of 1000 and 600. At about 3.13 a frame the 2400 frames
    // are enough for more than two rounds, so he passes the far corner at (4700, 4100) more than
    // once.
    for (int frame = 0; frame < 2400; ++frame) {
        play.step(1);
        nearest = std::min(nearest, plan_distance(*watchman.position, {4700, 0, 4100}));
    }
    EXPECT_GT(nearest, 100) << "he cuts this corner in each round, since his curves follow each other";
    EXPECT_LT(nearest, 200);

    const RoutineEntry& trigger = routines<event_trigger>[0];
    // Stands before the game's routine and only notes the call. Registers 4 and 5 hold the two
    // arguments and register 2 the result, as the MIPS calling convention has it. The 0 that it
    // returns tells the caller that nothing was triggered.
    replace_routine(trigger, [](u8*, trelix_context* c) {
        told.emplace(int(c->r[4]), int(c->r[5]));
        c->r[2] = 0;
    });
    const Character& alarmist = begin(0, Orders::gives_alarm);
    alarmist.event_id = 200;
    alarmist.orders->route = 1;
    play.step(1200);
    // The value packs his event id into the high byte and the route into the low one: 200 << 8 | 1
    // is 51201, which as a signed 16-bit number is -14335. The cast is needed, or the pair would
    // not be found.
    EXPECT_TRUE(told.contains({int(EventTrigger::alarm_raised), s16(200 << 8 | 1)})) << "who, and on which route";
    // Puts her 300 in front of him, whichever way he has turned at the end of his route, so that
    // he is sure to see her.
    play.put(player(), place_around(*alarmist.position, alarmist.heading, {0, 0, 300}), 0);
    play.step(30);
    EXPECT_TRUE(told.contains({int(EventTrigger::player_seen), 200}));
    // The replacement is global and would stay for the tests that follow. The checks above are
    // EXPECTs, which don't leave the function, so this line is reached even when they fail.
    restore_routine(trigger);
}

/// They run after a player whom they have lost, search for a while, and go back to what they did before.
TEST_F(Enemies, ReturnToTheirRounds) {
    // Assembled once and used for all seeds.
    static const cartridge::Story story = cartridge::assemble(cartridge::yard_story);
    constexpr Point behind_shed{6500, 0, 4500};
    {
        for (u32 seed = 0; seed < 6; ++seed) {
            SCOPED_TRACE("seed " + std::to_string(seed));
            play.begin(yard);
            play.load(story.scripts);
            // Marks the opening scene as already played before anybody is called, so that it
            // doesn't interfere with the watchman.
            event_script_done_set(event_script(0)->id); // the scene at the beginning
            random_seed = seed + 1;
            spawn_map_entry_characters(1, of_class);
            const Character& watchman = play.first();
            // Each seed also has another place: x goes from 4400 to 5400 in steps of 200.
            play.put(player(), {4400 + 200 * float(seed), 0, 4200}, 0);
            EXPECT_TRUE(play.comes_to(watchman, EnemyState::fires, waits, 600));
            play.put(player(), behind_shed, 0);
            bool has_searched = false;
            int frame = 0;
            // To be on patrol is not enough, as he might be so without ever having looked for her.
            // The loop ends early only when he has searched first; if it runs to 1800, he never
            // got back.
            for (; frame < 1800 && !(has_searched && watchman.state == EnemyState::patrols); ++frame) {
                has_searched |= watchman.state == EnemyState::pursues || watchman.state == EnemyState::goes_to_point;
                // If he finds her while searching she is put behind the shed again, so that he
                // loses her once more and doesn't fight on until the time is over.
                if (watchman.notices.has(Character::sees_player)) play.put(player(), behind_shed, 0);
                player().health = 100;
                play.step(1);
            }
            EXPECT_LT(frame, 1800) << "he does " << watchman.state;
        }
    }
}

// --- simulated fights ------------------------------------------------------------------------------------------------

namespace {

/// What came of some minutes of fighting.
struct FightReport {
    int frames = 0, fights = 0, shots = 0, hits = 0, kills = 0, deaths = 0;
    int longest_idle = 0, longest_walk_in_place = 0;
    // Empty as long as all goes well. The first text written here ends the fight, and the test
    // prints it.
    std::string fault;

    float minutes() const { return float(frames) / 1800; }
};

/// Watches one enemy.
class Watcher {
public:
    void look(const Character& enemy, FightReport& report) {
        // Another slot or another saved index means that somebody new has taken this place among
        // the characters. His counts start at 0, since last is where his predecessor stood. The
        // initial values make the first look fresh as well.
        const bool fresh = enemy.slot != slot || enemy.saved_index != saved;
        const bool stands = (enemy.state == EnemyState::stands || enemy.state == EnemyState::looks_about) &&
                            !enemy.orders->options.has(Orders::sleeps);
        // Counts frames in a row in which he sees the player and yet just stands or looks about.
        // One frame of anything else sets it back to 0, and the report keeps the longest run.
        // Those who are ordered to sleep are not counted.
        idle = stands && enemy.notices.has(Character::sees_player) && !fresh ? idle + 1 : 0;
        const Point place = *enemy.position;
        const s16 animation = enemy.animation;
        const bool walks = (animation >= 3 && animation <= 8) && enemy.state != EnemyState::is_hit;
        // His legs move, but he gets less than 0.2 forward in the plane, where a walker covers
        // about 3.13 a frame. Being hit is left out, since it may play these animations without
        // going anywhere.
        in_place = walks && !fresh && plan_distance(place, last) < 0.2f ? in_place + 1 : 0;
        report.longest_idle = std::max(report.longest_idle, idle);
        report.longest_walk_in_place = std::max(report.longest_walk_in_place, in_place);
        last = place;
        slot = enemy.slot;
        saved = enemy.saved_index;
    }

private:
    Ptr<ObjectSlot> slot;
    int saved = -1, idle = 0, in_place = 0;
    Point last{};
};

/// One fight after the other on a map; the player gets up again.
FightReport fight(EnemyPlay& play, u8 map, std::span<const u16> classes, int minutes, u32 seed) {
    FightReport report;
    // The player's buttons and the game's own chance both follow from the seed, so a fight that
    // fails can be repeated with the seed that the trace prints.
    RandomPlayer random(seed);
    std::array<Watcher, 8> watchers;
    random_seed = seed + 1;
    play.begin(map);
    u32 next_class = 0;
    // Ends when the time is over or with the first fault. Two minutes are 3600 frames, in which
    // many fights may take place.
    for (; report.frames < minutes * 1800 && report.fault.empty(); ++report.frames) {
        if (play.is_gone()) {
            ++report.fights;
            // The classes take turns: with two of them the order is first, second, first and so
            // on, also across a new beginning of the map.
            spawn_map_entry_characters(classes[next_class++ % classes.size()], of_class);
            if (play.is_gone()) play.begin(map); // all of them are dead: begin anew
        }
        // Read after the map may have begun anew and right before the frame, so that the
        // differences below come from this one frame. Several losses in the same frame count as
        // one hit.
        const s32 health = player().health;
        const u16 kills = stage_progress->kills;
        play.step(1, random.next());
        if (player().health < health) ++report.hits;
        if (stage_progress->kills > kills) ++report.kills;
        if (player().health <= 0) {
            ++report.deaths;
            play.begin(map);
        } else if (player().health < 40) {
            // Filled up after the hit was counted. Since each frame thus starts with at least 40,
            // she dies only if a single frame takes that much.
            player().health = 100;
        }
        for (u32 i = 0; i < characters.count; ++i) {
            const Character& one = characters[i];
            if (!one.slot || one.role == Character::free) continue;
            // This is asked of everyone in play, the player included, while the watchers look at
            // enemies only. A watcher belongs to one index, so that he follows the same place from
            // frame to frame.
            if (!is_within_map(one))
                report.fault = "character " + std::to_string(i) + " is lost in frame " + std::to_string(report.frames);
            if (one.role == Character::enemy) watchers[i].look(one, report);
        }
    }
    return report;
}

/// How an enemy does against somebody who doesn't fight back.
struct Accuracy {
    float shots_a_minute, hit_share;
};
/// Of two enemies, since odd and even ones move in different ways.
Accuracy shoot_at_player(EnemyPlay& play, float distance, float speed) {
    constexpr int minutes = 2;
    int shots = 0, hits = 0;
    for (const u8 number : {1, 2}) {
        play.begin(yard);
        const Character& enemy = play.bring(1);
        // When she moves he stands at x 4400, the middle of her way between 3800 and 5000. When
        // she stands still, both are at 5000.
        const Point stand{speed == 0 ? 5000.0f : 4400.0f, 0, 3900 + distance};
        play.put(player(), {stand.x, 0, 3900}, 0);
        play.put(enemy, stand, pi);
        enemy.index = number;
        for (int frame = 0; frame < minutes * 1800; ++frame) {
            // She goes 1200 there and 1200 back, so her way repeats after 2400. At speed 11, frame
            // 150 gives 1650; 2400 - 1650 is 750, and she is at x 4550 on her way back.
            const float way = std::fmod(speed * float(frame), 2400.0f);
            play.put(player(), {speed == 0 ? 5000 : 3800 + std::min(way, 2400 - way), 0, 3900}, 0);
            // He is put back in each frame so that the distance stays what the row says, but he
            // keeps the heading that he has turned to.
            play.put(enemy, stand, enemy.heading);
            player().runs = u8(speed > 5);
            // She is moved by hand and not by the stick, so the game has to be told that she runs:
            // 11 counts as running, 3.13 as walking.
            player().state = s16(PlayerState::stands);
            player().presence = u16(Body::normal);
            // Both are whole again before each frame. Neither can die, and the comparison with 100
            // after the frame shows whether this very frame hit her.
            player().health = enemy.health = 100;
            player().hit_timer = player().damage = 0;
            const u8 fired = enemy.burst_shots;
            play.step(1);
            // A shot is a rise of the counter within one frame. When it falls back for a new
            // burst, nothing is counted.
            shots += enemy.burst_shots > fired;
            hits += player().damage != 0 || player().health < 100;
        }
    }
    // Two enemies with two minutes each make four minutes, so 240 shots would be 60 a minute. The
    // maximum avoids a division by zero if nobody fires.
    return {float(shots) / (2 * minutes), float(hits) / float(std::max(shots, 1))};
}

} // namespace

TEST_F(Enemies, HitWhoStandsAndMissWhoRuns) {
    const struct {
        const char* name;
        float distance, speed, least, most; // of the shots that hit
    } cases[]{{"stands near", 300, 0, 0.33f, 0.67f},
              {"stands farther away", 600, 0, 0.22f, 0.44f},
              {"stands far away", 900, 0, 0.22f, 0.44f},
              {"walks", 600, 3.13f, 0.13f, 0.27f},
              {"runs", 600, 11, 0.01f, 0.04f}};
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        const Accuracy accuracy = shoot_at_player(play, row.distance, row.speed);
        // Over the four minutes these limits mean 173 to 347 shots. They come first because a
        // share of hits says little when hardly any shots were fired.
        EXPECT_GT(accuracy.shots_a_minute, 43);
        EXPECT_LT(accuracy.shots_a_minute, 87);
        EXPECT_GE(accuracy.hit_share, row.least);
        EXPECT_LE(accuracy.hit_share, row.most);
    }
}

TEST_F(Enemies, NeverHitThroughWalls) {
    play.begin(yard);
    play.put(player(), {5900, 0, 3950}, 0);
    const Character& enemy = play.bring(1, Orders::stays | Orders::sees_far); // even through the shed
    play.put(enemy, {5900, 0, 4880}, pi);
    int shots = 0;
    for (int frame = 0; frame < 600; ++frame) {
        const u8 fired = enemy.burst_shots;
        play.step(1);
        shots += enemy.burst_shots > fired;
    }
    // Without this the test would also pass if he never fired. Her health is not filled up in the
    // loop, so one hit among all the shots would show at the end.
    EXPECT_GT(shots, 10);
    EXPECT_EQ(player().health, 100);
}

TEST_F(Enemies, FightWithoutGettingLostOrStuck) {
    const bool long_run = std::getenv("KESTRUN_LONG_TESTS");
    const u16 in_yard[]{1, 2}, in_hall[]{1, 2};
    const struct {
        u8 map;
        std::span<const u16> classes;
    } places[]{{yard, in_yard}, {hall, in_hall}};
    int fights = 0, kills = 0, hits = 0, frames = 0;
    const auto start = std::chrono::steady_clock::now();
    // Goes on until there are enough fights, 40 or with the environment variable 1000. Both places
    // are played for each seed, so the total may go beyond that, and the limit on the seed ends
    // the loop if fights stay rare.
    for (u32 seed = 0; fights < (long_run ? 1000 : 40) && seed < 1000; ++seed) {
        for (const auto& place : places) {
            SCOPED_TRACE("map " + std::to_string(place.map) + ", seed " + std::to_string(seed));
            const FightReport report = fight(play, place.map, place.classes, 2, seed);
            // An ASSERT, since a character outside the map makes the other numbers of this fight
            // worthless. The two limits below it are one second each.
            ASSERT_EQ(report.fault, "");
            EXPECT_LE(report.longest_idle, 30) << "he stands before the player";
            EXPECT_LE(report.longest_walk_in_place, 30);
            fights += report.fights;
            frames += report.frames;
            kills += report.kills;
            hits += report.hits;
        }
    }
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    // Frames divided by 30 are seconds of the game. 7200 frames are 240 of them, and if they took
    // 2 seconds, the property is 120.
    RecordProperty("times_faster_than_real_time", int(frames / 30 / taken.count()));
    EXPECT_GT(kills, fights / 4) << "a player without a plan wins now and then";
    EXPECT_GT(hits, fights / 4) << "and is hit";
}

// --- speed -----------------------------------------------------------------------------------------------------------

TEST_F(Enemies, SevenTakeLessThanAMillisecond) {
    if (has_sanitizer) GTEST_SKIP() << "sanitizers take the time";
    const auto time_of_frame = [&] {
        constexpr int frames = 300;
        double best = 1e9;
        // The best of three rounds counts, because whatever else the machine does can only add
        // time.
        for (int round = 0; round < 3; ++round) {
            const auto start = std::chrono::steady_clock::now();
            for (int i = 0; i < frames; ++i) {
                player().health = 100;
                // The updates are run directly and not through play.step, so that nothing else is
                // in the measured time. The frame counter then has to be raised by hand.
                object_run_updates();
                frame_counter += 1;
            }
            best = std::min(
                best,
                std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count() / frames);
        }
        return best;
    };
    play.begin(yard);
    play.put(player(), {5000, 0, 4000}, 0);
    // Measured first, as the cost of the map and the player. The limit at the end applies to what
    // the seven add to it.
    const double alone = time_of_frame();
    play.bring(1);
    while (spawn_ai_character(0)) {
    }
    // Starts at 1 to leave the player where she is. The others stand in a row, the first at x 4470
    // and the seventh at 5490, all facing her, so that they have something to do while the time is
    // taken.
    for (u32 i = 1; i < characters.count; ++i) play.put(characters[i], {4300 + 170 * float(i), 0, 4700}, pi);
    const double with_seven = time_of_frame();
    RecordProperty("microseconds", int(1000 * with_seven));
    EXPECT_LT(with_seven, 1 + alone);
}

/// Whoever shoots at her can be found, wherever he stands: near by with the weapon up, farther off with the button that
/// has the camera follow him.
TEST_F(Enemies, AreAimedAtFromAllSides) {
    constexpr float pi = std::numbers::pi_v<float>;
    const struct {
        float distance, bearing;
        bool follows;
    } cases[]{{200, 1.25f, false}, {250, 2.2f, false}, {250, 3, false},
              {800, -1.6f, true},  {700, pi, true},    {900, 0.1f, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.distance << " away, bearing " << c.bearing);
        play.begin(yard);
        EnemyPlay::put(player(), {5000, 0, 4700}, 0);
        play.step(30);
        const Character& enemy = play.bring(1, Orders::never_reacts);
        // Heading and place are read after the 30 frames, when she has settled. The bearing is
        // relative to her heading; with a heading of 0, 200 away at 1.25 puts him about 190 along
        // x and 63 along z from her.
        const float way = player().heading + c.bearing;
        const Point place = *player().position;
        EnemyPlay::put(enemy, {place.x + c.distance * std::sin(way), 0, place.z + c.distance * std::cos(way)}, 0);
        play.step(30);
        // Comes before R is held, so that the camera follows him by the time she raises the
        // weapon.
        if (c.follows) play.step(2, {.held = pad_c_down});
        play.step(45, {.held = pad_r});
        EXPECT_EQ(locked_targets[0], pointer_to(enemy));
    }
}

/// A kick may send them back to it while they see her.
TEST_F(Enemies, FightOnFromTheirGuard) {
    play.begin(yard);
    play.put(player(), {5000, 0, 4200}, 0);
    const Character& guard = play.bring(1, Orders::on_guard);
    play.put(guard, {5000, 0, 4500}, pi);
    // He has to have seen her and fired once before he is sent back. If he never got that far, the
    // second wait would prove nothing about returning from the guard.
    ASSERT_TRUE(play.comes_to(guard, EnemyState::fires, waits));
    enter(guard, EnemyState::guards);
    EXPECT_TRUE(play.comes_to(guard, EnemyState::fires, waits));
}

/// Who has struck gives way, and comes again.
TEST_F(Enemies, StrikeMoreThanOnce) {
    play.begin(hall);
    EnemyPlay::put(player(), {4500, 0, 5850}, 0);
    play.step(5);
    constexpr u16 armours_class = 2;
    play.bring(armours_class, Orders::charges);
    int blows = 0;
    for (int frame = 0; frame < 10 * 30; ++frame) {
        play.step(1);
        // With her health at 100 before each frame, any loss is one blow. Filling it up also keeps
        // her alive for the ten seconds.
        blows += player().health < 100;
        player().health = 100;
    }
    EXPECT_GE(blows, 4);
}

/// Else it would stay in his hand, and with the next blow another one would come.
TEST_F(Enemies, LoseTheirPolesWhenTheyAreHit) {
    // Finds the poles by the routine that updates them, among all the objects in play.
    const auto poles = [] { return all(callback<weapon_effect_update_second>).size(); };
    play.begin(yard);
    const Character& enemy = play.bring(1);
    enemy.traits |= CharacterPlacement::carries_pole;
    play.step(5);
    character_set_action_state(pointer_to(enemy), EnemyState::strikes);
    play.step(5);
    EXPECT_EQ(poles(), 1u);
    // The least damage there is. It leaves him alive, so the pole must go because he was hit and
    // not because he died.
    enemy.damage = 1;
    play.step(5);
    EXPECT_EQ(poles(), 0u);
}

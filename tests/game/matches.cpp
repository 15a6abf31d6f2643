/*
 * Plays whole matches frame by frame and checks how they are decided, paused, scored and drawn. A
 * test begins a match, changes the records of players, props or counts directly or holds buttons,
 * steps on, and then reads the phase, outcome, results and places. The match has to begin first,
 * because the tests look up players and props only afterwards, while the place, the kinds for a
 * duel and the random seed are set before it. The held pads are shared by all tests, so whoever
 * sets them empties them again. The last test lets bots fight many matches to their ends.
 */
#include "game/versus/match.hpp"

#include "cartridge/maps/maps.hpp"
#include "cartridge/people.hpp"
#include "game/camera/camera.hpp"
#include "game/characters/damage.hpp"
#include "game/hud/ammunition.hpp"
#include "game/hud/target_marks.hpp"
#include "game/math/bearings.hpp"
#include "game/math/random.hpp"
#include "game/menus/menus.hpp"
#include "game/player/reloading.hpp"
#include "game/props/prop_kinds.hpp"
#include "game/props/props.hpp"
#include "game/versus/match_display.hpp"
#include "game/versus/rules.hpp"
#include "game/versus/tokens.hpp"
#include "game/weapons/aim_line.hpp"
#include "game/weapons/charges.hpp"
#include "game/weapons/rockets.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/things.hpp"
#include "game/world/weapons.hpp"
#include "tests/support/game_screen.hpp"
#include "tests/support/match_play.hpp"
#include "tests/support/picture_sheet.hpp"

#include <map>
#include <numbers>
#include <random>

using namespace game;

namespace {

// Each test gets its own MatchPlay, but what results() and places() read is global state of the
// game, so both speak of the match begun last.
struct Match : testing::Test {
    MatchPlay play;

    /// The results as a text: W won, w without loss, L lost, D drawn, E nobody there, - undecided.
    static std::string results() {
        std::string text;
        // The result is the index into the letters: 0 gives '-', 3 gives 'L', 6 gives 'E'. A match
        // of three still yields four letters, the last one for the empty place, while one of two
        // yields two.
        for (s32 player = 0; player < (player_count == 2 ? 2 : 4); ++player) text += "-wWLD?E"[result_of(player)];
        return text;
    }
    static std::string places() {
        std::string text;
        // Places count from 0, and equals share one: "0022" is a pair in front and a pair behind,
        // with no place 1 or 3. Unlike in results(), there is no digit for an absent player.
        for (u32 player = 0; player < player_count; ++player) text += char('0' + player_places[player]);
        return text;
    }
};

} // namespace

// --- every way of ending ---------------------------------------------------------------------------------------------

TEST_F(Match, IsWonByTheRulesAndByTime) {
    // This only takes the health away. The match has to be stepped before it notices and judges.
    const auto falls = [](std::initializer_list<u32> players) {
        for (const u32 player : players) player_records[player]->health = 0;
    };
    // Sets the frame count instead of stepping through a whole match. The cases are begun with 1
    // as the third argument, for which 1800 frames are enough.
    const auto late = [] { played_frames = 1800; };
    // A small w is expected only where the loser achieved nothing: the winner by a fall is unhurt,
    // or the loser has no points. With 40 health left it is W, and so it is when time decides,
    // even for somebody unhurt.
    struct {
        const char* name;
        u32 players;
        s32 rules;
        std::function<void(MatchPlay&)> happens;
        const char *results, *places;
    } cases[]{
        {"one of two falls", 2, last_one_standing, [&](auto&) { falls({0}); }, "Lw", "10"},
        {"after a fight", 2, last_one_standing,
         [&](auto&) {
             player_records[0]->health = 40;
             falls({1});
         },
         "WL", "01"},
        {"both fall together", 2, last_one_standing,
         [&](auto&) {
             falls({0, 1});
         },
         "DD", "00"},
        {"healthier when time is up", 2, last_one_standing,
         [&](auto&) {
             player_records[0]->health = 60;
             late();
         },
         "LW", "10"},
        {"equal when time is up", 2, last_one_standing, [&](auto&) { late(); }, "DD", "00"},
        {"seven points with the token", 2, carry_the_token, [&](auto&) { match_counts->token_points[1] = 7; }, "Lw",
         "10"},
        {"more points when time is up", 2, carry_the_token,
         [&](auto&) {
             match_counts->token_points[0] = 2;
             match_counts->token_points[1] = 1;
             late();
         },
         "WL", "01"},
        {"seven colours", 2, seven_colours,
         [&](auto&) {
             for (s32 i = 0; i < 7; ++i) token_marks_of(0)[i] = 1;
             token_marks_of(1)[3] = 1;
         },
         "WL", "01"},
        {"seven lights each", 2, catch_the_lights,
         [&](auto&) { match_counts->lights_caught[0] = match_counts->lights_caught[1] = 7; }, "DD", "00"},

        {"three: the first two fall", 3, MatchSettings::free_for_all,
         [&](auto& play) {
             // The order of falling makes the places: 2 falls first and comes last, 0 falls ten
             // frames later and gets place 1, and 1 is left with place 0. That gives "102".
             falls({2});
             play.step(10);
             falls({0});
         },
         "LWLE", "102"},
        {"four: time is up", 4, MatchSettings::free_for_all,
         [&](auto& play) {
             // Who has fallen stays behind whoever is only hurt, so 1 gets place 3 and 2, with 30
             // health, gets place 2. Players 0 and 3 are equally healthy and draw in front.
             falls({1});
             play.step(2);
             player_records[2]->health = 30;
             late();
         },
         "DLLD", "0320"},
        {"two teams: one falls", 4, MatchSettings::one_team_against_another,
         [&](auto&) {
             // Players 0 and 1 are one team, 2 and 3 the other. Both of a team have to be down for
             // this ending, and partners share result and place.
             falls({2, 3});
         },
         "WWLL", "0022"},
        {"two teams: the healthier one", 4, MatchSettings::one_team_against_another,
         [&](auto&) {
             player_records[0]->health = 10;
             late();
         },
         "LLWW", "2200"},
        {"by score", 4, MatchSettings::free_by_score,
         [&](auto&) {
             // Players 0 and 2 are level behind the two who scored, so both get place 2 and nobody
             // gets 3.
             player_scores[1] = 4000;
             player_scores[3] = 10000;
         },
         "LLLW", "2120"},
        {"teams by score", 4, MatchSettings::teams_by_score, [&](auto&) { player_scores[0] = player_scores[1] = 5000; },
         "WWLL", "0022"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        play.begin(c.players, c.rules, 1);
        ASSERT_EQ(player_count, c.players);
        play.step(5);
        // Nothing may be decided before the case happens, or the later checks would prove nothing.
        // The cut drops the E of an absent fourth player.
        EXPECT_EQ(results().substr(0, c.players), std::string(c.players, '-'));
        c.happens(play);
        // The results are read as soon as the match is decided, the outcome only after it has been
        // left.
        ASSERT_TRUE(play.until_decided());
        EXPECT_EQ(results(), c.results);
        EXPECT_EQ(places(), c.places);
        EXPECT_TRUE(play.until_left());
        EXPECT_EQ(match_outcome, MatchOutcome::over);
    }
}

// --- what follows ----------------------------------------------------------------------------------------------------

TEST_F(Match, BlastsBringPointsToWhoeverSetThemOff) {
    // spawn_charge is given no place, so the thrower's hand is moved to the victim beforehand.
    const auto lay_charge = [](Ptr<ObjectSlot> thrower, Point at) {
        thrower->record.as<Character>()->joints[Bone::right_hand] = at;
        return spawn_charge(thrower);
    };
    // The rocket starts 150 above the ground over the victim, and the aim line ends on the ground
    // one unit further on, so it points almost straight down.
    const auto fire_rocket = [](Ptr<ObjectSlot> thrower, Point at) {
        *aim_line_records[u32(thrower->record.as<Body>()->number)]->end = {at.x, 0, at.z + 1};
        return rocket_launch(thrower, at.x, 150, at.z, 0, thrower->record.as<Body>()->number);
    };
    for (const auto& set_off : {std::function(lay_charge), std::function(fire_rocket)}) {
        // Each player is the thrower once, and 1 - thrower is the other one: points that always
        // went to the same player would fail in one of the two rounds.
        for (const u32 thrower : {0u, 1u}) {
            play.begin(2, last_one_standing);
            const Character& victim = *player_records[1 - thrower];
            // Both scores start from nothing, so that what is compared below comes from this
            // blast.
            player_scores[0] = player_scores[1] = 0;
            ASSERT_TRUE(set_off(player_records[thrower]->slot, *victim.position));
            play.step(3);
            play.press(thrower, pad_down);
            ASSERT_TRUE(play.within(30, [&] { return victim.health < 100; }));
            EXPECT_GT(player_scores[thrower], 0);
            EXPECT_EQ(player_scores[1 - thrower], 0);
        }
    }
}

TEST_F(Match, GoesOnWithTheNextCharacters) {
    play.begin(2, MatchSettings::teams_of_three);
    std::string fought;
    // Each loss moves the loser's roster on by one. The losers 0, 0 and 1 lead from 00 to 10, 20
    // and 21, which joined gives "00102021". The fourth loss takes the last of player 0's three
    // characters and ends the match.
    for (const auto& [loser, is_last] : {std::pair(0u, false), {0u, false}, {1u, false}, {0u, true}}) {
        SCOPED_TRACE(fought);
        fought += char('0' + match_settings->roster_places[0]);
        fought += char('0' + match_settings->roster_places[1]);
        play.step(3);
        // The winner is hurt on purpose: 50 has to become 80 in the next bout, while the loser's
        // next character starts with 100.
        player_records[loser ^ 1]->health = 50;
        player_records[loser]->health = 0;
        ASSERT_TRUE(play.until_decided());
        ASSERT_TRUE(play.until_left());
        EXPECT_EQ(match_outcome, is_last ? MatchOutcome::over : MatchOutcome::next_round);
        // After the last bout no other one follows, so waiting for it would fail.
        if (is_last) break;
        ASSERT_TRUE(play.within(600, [] { return match_phase == bout_runs; })) << "the next bout";
        EXPECT_EQ(player_records[loser ^ 1]->health, 80) << "who has won has rested a little";
        EXPECT_EQ(player_records[loser]->health, 100);
    }
    EXPECT_EQ(fought, "00102021");
    EXPECT_EQ(results().substr(0, 2), "LW");
}

TEST_F(Match, IsPausedAndLeftFromAnyPad) {
    // The line is also the number of presses of pad_down from the top of the menu: one leads to
    // another round, two to the settings, three out of the match.
    constexpr struct {
        u32 pad, players;
        s32 line;
        MatchOutcome outcome;
    } cases[]{{0, 4, 1, MatchOutcome::next_round},
              {1, 4, 2, MatchOutcome::to_settings},
              {3, 4, 3, MatchOutcome::over},
              {3, 2, 3, MatchOutcome::over}}; // he only watches
    for (const auto& [pad, players, chosen, outcome] : cases) {
        SCOPED_TRACE(std::to_string(pad) + " of " + std::to_string(players));
        play.begin(players, players == 2 ? s32(last_one_standing) : s32(MatchSettings::free_for_all));
        // At least 20 frames are stepped in the pause, yet played_frames may grow by no more than
        // 10 until the bout runs again. A clock that went on during the pause would exceed that.
        const u32 before = played_frames;
        play.press(pad, pad_start);
        play.step(20);
        ASSERT_TRUE(match_phase == match_is_paused && top_menu_is(MenuId::match_pause));
        EXPECT_FALSE(play.controllers_may_rumble);
        play.press(pad, pad_b);
        ASSERT_TRUE(play.within(30, [] { return match_phase == bout_runs; })) << "it goes on";
        EXPECT_TRUE(play.controllers_may_rumble);
        EXPECT_LE(played_frames, before + 10) << "time stood still";

        // The bout runs for a few frames before the second pause, which is the one that is left
        // through the menu.
        play.step(5);
        play.press(pad, pad_start);
        play.step(20);
        // The same pad that paused also chooses; in the last case that is pad 3 in a match of two.
        for (s32 line = 0; line < chosen; ++line) play.press(pad, pad_down);
        play.press(pad, pad_a);
        ASSERT_TRUE(play.within(60, [] { return match_phase == 0; }));
        EXPECT_EQ(match_outcome, outcome);
    }
}

TEST_F(Match, ExplainsItsRulesInThePause) {
    play.begin(2, catch_the_lights);
    play.press(1, pad_start);
    play.step(20);
    // Four steps down reach the line below the three that leave the match or begin it again.
    for (s32 line = 0; line < 4; ++line) play.press(1, pad_down);
    play.press(1, pad_a);
    play.step(30);
    // While the rules are shown no menu is open, though the match is still paused. The menu depth
    // alone therefore doesn't tell whether play goes on.
    EXPECT_EQ(menu_depth, 0);
    EXPECT_EQ(match_phase, match_is_paused);
    // Pad 1 has paused, but another pad may close the explanation. This leads back to the pause
    // menu, not into the bout.
    play.press(0, pad_a);
    play.step(10);
    EXPECT_TRUE(top_menu_is(MenuId::match_pause));
    play.press(1, pad_b);
    EXPECT_TRUE(play.within(30, [] { return match_phase == bout_runs; }));
}

// --- weapons ---------------------------------------------------------------------------------------------------------

namespace {

// Position and hip move together, height included. put_player_at below changes only x and z and
// keeps the height.
void put(const Character& who, Point at, float heading) {
    *who.position = at;
    *who.hip = at;
    who.heading = heading;
    who.flags |= Character::was_put_elsewhere;
}

/// The second player, of this kind, looks at Wren from so far off.
void begin_duel(MatchPlay& play, u8 kind, float distance, float her_heading = -std::numbers::pi_v<float> / 2) {
    // The kinds and the picks into them have to be set before the match begins. The places come
    // after it, when there are player records to move.
    for (const u32 pick : {0u, 1u}) match_kinds_for_two[pick] = pick == 0 ? u8(cartridge::Person::wren) : kind;
    match_settings->first_picks[0] = 0;
    match_settings->second_picks[0] = 1;
    play.begin(2, last_one_standing);
    // They stand on a line along x: at a distance of 200 she is at 4500 and he at 4300. His
    // heading of half pi looks towards greater x, and her default of minus half pi looks back at
    // him.
    constexpr Point start{4300, 0, 4250};
    put(*player_records[0], {start.x + distance, 0, start.z}, her_heading);
    put(*player_records[1], start, std::numbers::pi_v<float> / 2);
}

/// Frames until one of two has fallen who stand there, aim at each other and fire as fast as they can. The first one
/// may also just stand there.
u32 frames_of_duel(MatchPlay& play, u8 kind, Weapon::Number weapon, float distance, bool both_fire) {
    begin_duel(play, kind, distance);
    const Character &first = *player_records[0], &second = *player_records[1];
    // With Weapon::none he keeps the weapon that his kind brings along.
    if (weapon != Weapon::none) second.weapon = u8(weapon);
    play.step(5);
    u32 frames = 0;
    // The limit ends a duel in which nobody ever falls. It lies far above the 750 and 900 frames
    // the test allows, so such a duel fails there instead of running forever.
    for (; first.health > 0 && second.health > 0 && frames < 5400; ++frames) {
        // The trigger is held for two frames and released for four, since a button held all the
        // time would be pressed only once. That makes five presses in 30 frames.
        const HeldPad pad{.held = u16(pad_r | (frames % 6 < 2 ? pad_a : 0))};
        StagePlay::pads[1] = pad;
        // The first player's pad goes through step, the second one's through StagePlay::pads.
        play.step(1, both_fire ? pad : HeldPad{});
    }
    // Otherwise the second player would still be aiming and firing in the next match.
    StagePlay::pads = {};
    return frames;
}

} // namespace

TEST_F(Match, EveryWeaponDecidesItSoon) {
    using enum cartridge::Person::Kind;
    const struct {
        const char* name;
        u8 kind;
        Weapon::Number weapon;
        std::vector<float> distances;
    } cases[]{
        {"hand gun", captain, Weapon::none, {200, 500, 1100}},
        {"repeater", odo, Weapon::repeater, {200, 500, 1100}},
        {"scatter gun", odo, Weapon::scatter_gun, {200, 500, 1100}},
        {"storm's gun", cloaked_falconer, Weapon::none, {200, 500, 1100}},
        {"frost's gun", seeking_falconer, Weapon::none, {200, 500, 1100}},
        {"flames", burning_falconer, Weapon::none, {200, 400, 600}}, // they don't reach farther
    };
    for (const auto& [name, kind, weapon, distances] : cases)
        for (const float distance : distances) {
            SCOPED_TRACE(std::string(name) + " from " + std::to_string(int(distance)));
            // The limits are 750 frames against somebody who stands still and 900 when both fire.
            // Every call begins a new match, so no wound or spent round carries over.
            EXPECT_LT(frames_of_duel(play, kind, weapon, distance, false), 25 * 30u) << "at somebody who stands still";
            EXPECT_LT(frames_of_duel(play, kind, weapon, distance, true), 30 * 30u) << "at each other";
        }
}

/// There is time to fire back before the next shot can hurt him. Only who has flames doesn't need it.
TEST_F(Match, EverybodyRecoversSoon) {
    using enum cartridge::Person::Kind;
    for (const u8 kind : {captain, cloaked_falconer, seeking_falconer}) {
        SCOPED_TRACE("kind " + std::to_string(kind));
        begin_duel(play, kind, 1000);
        play.step(5);
        const Character& second = *player_records[1];
        // The hit is written into his record instead of being fired, so neither aim nor weapon of
        // the other one matters. With a damage of 1 he goes down but isn't beaten.
        second.damage = 1;
        second.shot_direction = std::numbers::pi_v<float>; // from ahead
        play.step(2);
        ASSERT_EQ(second.state, PlayerState::lies);
        EXPECT_TRUE(play.within(45, [&] { return second.state == PlayerState::stands; }));
    }
}

/// Also who stands sideways, without an arm on either side that they might just touch.
TEST_F(Match, FlamesMeetWhomTheyAreAimedAt) {
    for (const float distance : {200.0f, 400.0f, 600.0f})
        for (const u16 crouches : {u16(0), u16(pad_z)}) {
            SCOPED_TRACE(testing::Message() << "from " << distance << (crouches ? ", crouched" : ""));
            // Her heading of 0 looks along z while the flames come along x, so she stands sideways
            // to them.
            begin_duel(play, cartridge::Person::burning_falconer, distance, 0);
            play.step(5);
            const Character &her = *player_records[0], &burner = *player_records[1];
            // For 30 frames he only aims, which gives him time to raise the weapon. In the 60
            // after that he presses ten times.
            for (u32 frame = 0; frame < 90; ++frame) {
                const bool fires = frame >= 30 && frame % 6 < 2;
                StagePlay::pads[1] = {.held = u16(pad_r | crouches | (fires ? pad_a : 0))};
                play.step(1);
                if (frame < 30) continue;
                const Muzzle& muzzle = muzzle_of_weapon(burner.weapon);
                // Both points are taken anew in every frame, since the hand moves. One is the
                // muzzle, the other lies 100 further out along the weapon, and together they give
                // the line of the flames.
                const Point nozzle = point_at_hand(burner, muzzle.x, muzzle.y),
                            ahead = point_at_hand(burner, muzzle.x + 100.0, muzzle.y);
                // The line is extended to her x: with the nozzle at 4400, the point ahead at 4500
                // and her at 4700, share is 3. A sideways error over those 100 units counts three
                // times there, and at most 20 is allowed.
                const float share = (her.position->x - nozzle.x) / (ahead.x - nozzle.x);
                ASSERT_NEAR(nozzle.z + share * (ahead.z - nozzle.z), her.position->z, 20) << "in frame " << frame;
            }
            EXPECT_LE(her.health, 40) << "two bursts";
            StagePlay::pads = {};
        }
}

/// With a gun that is aimed, with flames, and with guns that fire wherever they point.
TEST_F(Match, CratesBringPointsToWhoeverBreaksThem) {
    constexpr u8 barn = 6;
    // The place has to be set before begin_duel, which begins the match.
    play.place = barn;
    for (const u8 kind : {u8(cartridge::Person::captain), u8(cartridge::Person::burning_falconer),
                          u8(CharacterKind::two_handed_opponent)}) {
        SCOPED_TRACE(int(kind));
        // The distance doesn't matter, because both are moved right after it.
        begin_duel(play, kind, 0);
        put(*player_records[0], {5700, 0, 5600}, 0);
        put(*player_records[1], {5150, 0, 4300}, std::numbers::pi_v<float> / 2); // before a crate
        play.step(20);
        // It stops with the first points, whoever gets them, so that a second crate can't add to
        // the 100 expected below. If no crate breaks, it ends after 120 frames with no points.
        for (u32 frame = 0; frame < 120 && player_scores[0] + player_scores[1] == 0; ++frame) {
            // For 14 frames the stick lowers the aim while he already fires, and then it stays
            // where it is.
            const bool looks_down = frame >= 20 && frame < 34;
            StagePlay::pads[1] = {.held = u16(pad_r | (frame >= 20 && frame % 6 < 2 ? pad_a : 0)),
                                  .stick_y = s8(looks_down ? 60 : 0)};
            play.step(1);
        }
        StagePlay::pads = {};
        EXPECT_EQ(player_scores[0], 0);
        EXPECT_EQ(player_scores[1], 100);
    }
}

// --- tokens ----------------------------------------------------------------------------------------------------------

namespace {

/// Whatever of a kind can be taken now.
std::vector<Prop*> tokens_there(u8 kind) {
    // Goes through the list of tracked slots and keeps its order. A token that somebody carries
    // counts as gone, so the result can be empty, and it holds only for the moment of the call.
    std::vector<Prop*> found;
    for (Ptr<ObjectSlot> slot = tracked_head; slot; slot = slot->tracked->next)
        if (Prop& prop = *slot->record.as<Prop>();
            slot->role == target_role && prop.role == 2 && prop.kind == kind && prop.presence != Body::gone)
            found.push_back(&prop);
    return found;
}
void put_player_at(u32 player, const Prop& token) {
    const Character& him = *player_records[player];
    him.position->x = him.hip->x = token.position->x.value();
    him.position->z = him.hip->z = token.position->z.value();
    him.flags |= Character::was_put_elsewhere;
}

} // namespace

/// In the place of their hit points things say how they stay away.
TEST_F(Match, WeaponsComeBack) {
    play.begin(2, last_one_standing);
    Ptr<Prop> gun;
    // There may be several such guns; the last one in the list is kept.
    for (const auto slot : all(callback<prop_update>))
        if (const auto prop = slot->record.as<Prop>(); prop->kind == PropKind::hand_repeater) gun = prop;
    ASSERT_TRUE(gun);
    // A 2 brings the gun back after 901 frames and a 3 after 1801. For the 5, the 0 means never:
    // the count has to run into its limit of 2000.
    for (const auto& [presence, frames] : {std::pair<s16, u32>{2, 901}, {3, 1801}, {5, 0}}) {
        gun->hit_points = presence;
        gun->frames = 0;
        // Both the prop and its memory have to say that it is away, as the loop below waits for
        // the memory alone to change.
        gun->presence = Body::gone;
        prop_remember(gun->memory, PropMemory::hidden);
        u32 passed = 0;
        while (passed < 2000 && prop_memory(gun->memory) & PropMemory::hidden) play.step(), ++passed;
        EXPECT_EQ(passed, frames == 0 ? 2000 : frames) << presence;
    }
}

TEST_F(Match, EverybodyIsOfferedWeapons) {
    play.begin(4, MatchSettings::free_for_all);
    Ptr<ObjectSlot> gun = update_head;
    // Stops at the first repeater in the update list, or at its end with a null slot, which the
    // assertion catches.
    while (gun && (gun->update != callback<prop_update> || gun->record.as<Prop>()->kind != PropKind::hand_repeater))
        gun = gun->updates->next;
    ASSERT_TRUE(gun);
    const Prop& prop = *gun->record.as<Prop>();
    // The first three are sent to another area, so that only the last player is near. An offer
    // that looked only at the first players would never reach him.
    for (const u32 player : {0u, 1u, 2u}) player_records[player]->area = s16(prop.area + 1);
    put_player_at(3, prop);
    const Character& him = *player_records[3];
    him.position->y = prop.position->y.value();
    him.area = prop.area.value();
    him.weapon = u8(Weapon::hand_gun);
    // He is in the middle of reloading the hand gun when prop_update, called directly, gives him
    // the repeater. If the reload carried on with the new weapon, the 30 rounds or the carried
    // shots would be wrong 60 frames later.
    player_reload_start(pointer_to(him));
    prop_update(gun);
    EXPECT_EQ(him.weapon, Weapon::repeater);
    play.step(60);
    EXPECT_EQ(him.repeater_rounds, 30) << "his hands went on reloading";
    EXPECT_EQ(carried(StageProgress::shots_of_weapon_1), 0);
}

TEST_F(Match, TokenBringsPointsToWhoeverCarriesIt) {
    play.begin(2, carry_the_token);
    const auto tokens = tokens_there(PropKind::carried_token);
    ASSERT_EQ(tokens.size(), 1);
    // Only the kind of token that belongs to the rules may lie around.
    EXPECT_TRUE(tokens_there(PropKind::coloured_token).empty() && tokens_there(PropKind::caught_token).empty());
    put_player_at(1, *tokens[0]);
    ASSERT_TRUE(play.within(5, [] { return carries_token[1] != 0; }));
    EXPECT_TRUE(tokens_there(PropKind::carried_token).empty());
    // Carrying it brings a point for every 300 frames; one more frame is stepped so that the first
    // is surely counted.
    play.step(301);
    EXPECT_EQ(match_counts->token_points[1], 1);

    character_hit_from_point(player_records[1], 5000, 5000);
    EXPECT_TRUE(play.within(30, [] { return carries_token[0] != 0 && carries_token[1] == 0; }))
        << "who falls hands it over";
    // Seven points take 7 * 300 = 2100 frames, and 10 are left as a margin. Player 1 already has a
    // point, so the win is a W and not a w.
    EXPECT_TRUE(play.until_decided(7 * 300 + 10));
    EXPECT_EQ(results(), "WL");
}

TEST_F(Match, ColoursChangeByShotsAndAreLostInFalls) {
    play.begin(2, seven_colours);
    const auto tokens = tokens_there(PropKind::coloured_token);
    ASSERT_EQ(tokens.size(), 9);
    Prop& colour = *tokens[0];
    // The pickup number is the colour and also the index of the mark. It is read before the token
    // is taken.
    const s32 number = colour.pickup;
    put_player_at(0, colour);
    play.step(2);
    EXPECT_EQ(colours_of(0), 1);
    EXPECT_EQ(token_marks_of(0)[number], 1);

    // He is laid down by his state alone, without a hit, and has to lose his colours by that.
    player_records[0]->state = s16(PlayerState::lies);
    EXPECT_TRUE(play.within(90, [] { return colours_of(0) == 0; }));

    Prop& other = *tokens[1];
    other.tint = 1;     // it changes
    --other.hit_points; // as a shot does it
    play.step(2);
    const s32 held = other.pickup;
    play.step(20);
    EXPECT_EQ(other.pickup, held) << "a shot stops it";
    // The remainder closes the circle of seven colours: after 6 comes 0.
    --other.hit_points;
    play.step(2);
    EXPECT_EQ(other.pickup, (held + 1) % 7) << "and the next one takes it on";

    // Nobody has all seven yet, so the bout goes on. Once player 1 has them all it is a win
    // without loss, because player 0 lost his only colour in the fall.
    EXPECT_EQ(judge_colours(), bout_runs);
    for (s32 mark = 0; mark < 7; ++mark) token_marks_of(1)[mark] = 1;
    EXPECT_EQ(judge_colours(), second_has_won);
    EXPECT_EQ(result_of(1), won_without_loss);
}

TEST_F(Match, LightsAreCaughtOneAfterTheOther) {
    play.begin(2, catch_the_lights);
    for (s32 caught = 0; caught < 7; ++caught) {
        SCOPED_TRACE(caught);
        ASSERT_TRUE(play.within(5, [] { return tokens_there(PropKind::caught_token).size() == 2; })) << "one for each";
        // Looked up anew in each round, since the target changes with every light caught.
        const Prop& mine = *arrow_targets[0]->record.as<Prop>();
        // The wrong player is put on the light first. It must neither count for him nor vanish, as
        // player 0 needs it next.
        put_player_at(1, mine);
        play.step(2);
        EXPECT_EQ(match_counts->lights_caught[1], 0) << "it isn't his";
        // He is put back on the light before each check, so he can't lose it by moving away in
        // between.
        ASSERT_TRUE(play.within(200, [&] {
            put_player_at(0, mine);
            return match_counts->lights_caught[0] == caught + 1;
        }));
    }
    // The seventh light has to decide the match within three frames. The other one has caught
    // none, hence the small w.
    EXPECT_TRUE(play.until_decided(3));
    EXPECT_EQ(results(), "wL");
}

// --- marks -----------------------------------------------------------------------------------------------------------

/// A batch of rectangles is drawn as its first one has to be, which may have the colour of what was drawn before.
TEST_F(Match, MarksLookTheSameWhateverWasDrawnBefore) {
    // Leaves a given colour behind, draws the marks of the first view into scratch memory and
    // returns copies of the commands between its start and where the pointer ends up.
    const auto commands_after = [](u8 alpha) {
        rect_set_color(0, 0, 0, alpha);
        const Ptr<DisplayCommand> start = StagePlay::scratch<DisplayCommand>();
        main_gfx_pointer = start;
        match_view_hud_draw(0);
        std::vector<DisplayCommand> commands;
        for (auto command = start; command < main_gfx_pointer.value(); ++command) commands.push_back(*command);
        return commands;
    };
    for (const s32 rules : {last_one_standing, seven_colours}) {
        play.begin(2, rules);
        play.step(60);
        // Rosters, look marks and ammunition are switched on so that as many kinds of marks as
        // possible are compared.
        match_flags |= rosters;
        match_settings->roster_sizes[0] = 3;
        ammo_gauges[0].weapon = s32(Weapon::none); // the box behind the rounds has its own colour
        const Point ahead = player_target[0];
        hud_target_project(0, look_marks, ahead.x, ahead.y, ahead.z);
        commands_after(255); // casings go on while they are drawn
        const auto commands = commands_after(255);
        // Two empty lists would be equal as well, so there has to be enough in them.
        EXPECT_GT(commands.size(), 100u);
        EXPECT_TRUE(commands == commands_after(128)) << rules;
    }
}

// --- pictures --------------------------------------------------------------------------------------------------------

namespace {

/// Two, three and four views: the fight, and who has won.
void show_views(MatchPlay& play, bool wide, const std::string& name) {
    GameScreen screen(1, wide);
    screen.start();
    PictureSheet sheet(3);
    // Takes one more frame and adds its picture. The sheet ends up with six: five of running
    // matches and one with a winner.
    const auto look = [&] {
        whole_clears = 0;
        play.step(1);
        sheet.add(screen.show(StagePlay::frame));
    };
    for (const auto& [players, rules] : {std::pair<u32, s32>{2, last_one_standing},
                                         {2, seven_colours},
                                         {3, MatchSettings::free_for_all},
                                         {4, MatchSettings::free_for_all},
                                         {4, MatchSettings::teams_by_score}}) {
        random_seed = 5; // who begins where
        play.begin(players, rules);
        play.step(60);
        // With four players the scores and health are made unequal, so that the views differ in
        // what they show.
        if (players == 4) player_scores[0] = 3000, player_records[1]->health = 40;
        play.step(40);
        play.within(30, [] { return match_blink_frame == 3; }); // when one sees what blinks
        look();
    }
    random_seed = 5;
    play.begin(4, MatchSettings::free_for_all);
    // Only player 2 is left standing, and after 30 frames the picture shows how that ends.
    for (const u32 player : {0u, 1u, 3u}) player_records[player]->health = 0;
    play.step(30);
    look();
    expect_reference_picture(sheet.sheet(), name);
}

} // namespace

TEST_F(Match, ContactSheet) { show_views(play, false, "matches.png"); }
TEST_F(Match, WideContactSheet) { show_views(play, true, "matches_wide.png"); }

TEST_F(Match, FourViewsStandOnBlackOnAWiderScreen) {
    GameScreen screen(1, true);
    screen.start();
    play.begin(4, MatchSettings::free_for_all);
    whole_clears = 0;
    Picture picture;
    for (int frame = 0; frame < 4; ++frame) { // the first ones clear all of the picture
        play.step(1);
        picture = screen.show(StagePlay::frame);
    }
    // Only the last of the four pictures is examined, at one point 30 from the left edge and one
    // 30 from the right. Both have to be pure black.
    for (const u32 x : {30u, picture.width - 30}) EXPECT_EQ(picture.at(x, 60), (std::array<u8, 3>{})) << x;
}

// --- a hundred matches -----------------------------------------------------------------------------------------------

namespace {

/// Runs at somebody, or at a token, fires and strikes; now and then he pauses or loses his controller.
class Bot {
public:
    // Returns the pad for one frame and has to be called once a frame, as its counters count
    // calls. Losing the controller means 61 empty pads: the one that starts it and 60 while gone
    // runs down.
    HeldPad play(u32 number, std::mt19937& dice) {
        const auto one_in = [&](u32 n) { return dice() % n == 0; };
        const Character& me = *player_records[number];
        if (gone > 0 || one_in(4000)) {
            gone = gone > 0 ? gone - 1 : 60;
            return {};
        }
        // Goal and direction are chosen anew only every 9 to 28 frames: wait starts at 8 to 27 and
        // has to fall below 0. In between he keeps on.
        if (--wait < 0) {
            wait = s32(8 + dice() % 20);
            u32 other = u32(dice() % player_count);
            // If the dice pick himself, he takes the next player, with the last one followed by
            // the first.
            if (other == number) other = (other + 1) % player_count;
            Point goal = *player_records[other]->position;
            if (match_settings->type != last_one_standing && !one_in(6)) goal = nearest_token(number, goal);
            const float away = plan_distance(*me.position, goal);
            // He counts as stuck if he hasn't come at least 20 closer since the last choice: from
            // 500 to 490 he is, to 470 he isn't. Half of the time he then walks off in a random
            // direction, which gets him round walls.
            const bool is_stuck = away > last_distance - 20;
            last_distance = away;
            const float way = atan2_f32(goal.x - me.position->x, goal.z - me.position->z);
            aims = match_settings->type == last_one_standing && away < 900 && !one_in(3);
            // The stick is relative to the camera. If the goal lies where the camera looks, turn
            // is 0 and the stick points straight ahead.
            turn = is_stuck && one_in(2) ? float(dice() % 628) / 100 : cameras[number]->yaw - way;
        }
        HeldPad pad;
        // While he aims the stick stays at rest, so he stands still.
        if (aims) {
            pad.held = pad_r;
        } else {
            pad.stick_x = s8(75 * std::sin(turn));
            pad.stick_y = s8(75 * std::cos(turn));
        }
        // Repeated entries are likelier: firing comes up three times in nine, pad_z twice.
        constexpr u16 buttons[]{pad_a, pad_a, pad_a, pad_z, pad_z, pad_b, pad_c_down, pad_c_up, pad_c_left};
        if (one_in(4)) pad.held |= buttons[dice() % std::size(buttons)];
        if (one_in(3000)) pad.held = pad_start;
        return pad;
    }

private:
    // With lights only his own target counts, however near another one is. If there is nothing to
    // fetch, the goal passed in comes back unchanged.
    static Point nearest_token(u32 number, Point otherwise) {
        if (match_settings->type == catch_the_lights)
            return arrow_targets[number] ? Point(*arrow_targets[number]->record.as<Prop>()->position) : otherwise;
        const u8 kind = match_settings->type == carry_the_token ? PropKind::carried_token : PropKind::coloured_token;
        float least = 1e9f;
        for (const Prop* token : tokens_there(kind))
            if (const float away = plan_distance(*player_records[number]->position, *token->position); away < least) {
                least = away;
                otherwise = *token->position;
            }
        return otherwise;
    }

    // A wait of 0 makes the first call choose a goal at once.
    s32 wait = 0, gone = 0;
    float turn = 0, last_distance = 0;
    bool aims = false;
};

} // namespace

TEST_F(Match, ManyAreFoughtToTheirEnds) {
    const int matches = std::getenv("KESTRUN_LONG_TESTS") ? 144 : 18; // of the first ones, all rules in all places
    std::mt19937 dice(7);
    std::map<std::string, int> ends;
    u32 longest_list = 0;
    for (int match = 0; match < matches; ++match) {
        // Of nine matches in a row, five are for two players with rules 1 to 5, and four are for
        // three or four players with rules 1 to 4.
        const u32 players = match % 9 < 5 ? 2 : 3 + dice() % 2;
        const s32 rules = match % 9 < 5 ? match % 9 + 1 : match % 9 - 4;
        // As 9 and 8 share no divisor, 72 matches bring each of the five rules for two to each of
        // the eight places, and the 144 of a long run do so twice.
        play.place = u8(1 + match % (players == 2 ? 8 : 6));
        play.begin(players, rules, u8(1 + dice() % 3), 5);
        const cartridge::MapPlan place = cartridge::map_plan(current_map);
        const auto& [left, top, right, bottom] = place.floors[0].plot;
        SCOPED_TRACE(std::to_string(players) + " players, rules " + std::to_string(rules) + ", in " + place.name);
        std::array<Bot, 4> bots;
        u32 frames = 0;
        for (bool fights = true; fights; ++frames) {
            ASSERT_LT(frames, 60'000u) << "it comes to an end";
            // On the first line of the end menu a random pad_a would start the match over, and the
            // loop might not end. The pads then only press up, every eighth frame, until the
            // cursor is elsewhere.
            const bool would_begin_again = top_menu_is(MenuId::match_end) && top_menu()->cursor == 0;
            for (u32 player = 0; player < 4; ++player)
                StagePlay::pads[player] =
                    would_begin_again ? HeldPad{.held = u16(frames % 8 == 0 ? pad_up : 0)} // to the title
                    : match_phase == bout_runs && player < player_count ? bots[player].play(player, dice)
                    : dice() % 8 == 0 ? HeldPad{.held = std::array<u16, 4>{pad_a, pad_b, pad_down, pad_a}[dice() % 4]}
                                      : HeldPad{};
            // Remembered before the step, so that an ending is counted once, in the frame in which
            // it is decided, and not in each frame after it.
            const bool was_decided = match_phase.has(bout_is_decided);
            play.step(1, StagePlay::pads[0]);
            if (match_phase.has(bout_is_decided) && !was_decided) ++ends[std::to_string(rules) + ' ' + results()];
            constexpr u32 both_buffers = 2 * sizeof(FrameLists); // one after the other, whichever is the first
            // The pointer may lie below start, so both sizes are added before the remainder is
            // taken. With buffers of 1000 bytes, a start at 1000 and a pointer at 300, it gives
            // 1300.
            const u32 start = frame_lists.address + frame_parity * sizeof(FrameLists);
            longest_list =
                std::max(longest_list, (main_gfx_pointer.value().address - start + both_buffers) % both_buffers);
            if (match_phase == bout_runs)
                for (u32 player = 0; player < player_count; ++player) {
                    const Vector& at = *player_records[player]->position;
                    ASSERT_TRUE(at.x > left && at.x < right && at.z > top && at.z < bottom && std::abs(at.y) < 300)
                        << "player " << player << " has left it";
                }
            // A phase of 0 alone isn't the end: if the outcome is another round, the loop goes on
            // into it.
            fights = match_phase != 0 || match_outcome == MatchOutcome::next_round;
        }
        StagePlay::pads = {};
    }
    // A tenth of the two buffers together has to stay free even in the fullest frame.
    EXPECT_LE(longest_list, 2 * sizeof(FrameLists) * 9 / 10) << "what doesn't fit isn't seen";
    if (std::getenv("KESTRUN_LONG_TESTS")) {
        for (const auto& [end, count] : ends) std::printf("%4d  %s\n", count, end.c_str());
        std::printf("longest lists of a frame: %u bytes\n", longest_list);
    }
}

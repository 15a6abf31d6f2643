/// The whole sample as it was once played: from the title over five maps to the last words.
///
/// After a change that is meant a robot plays it anew: KESTRUN_ACCEPT=1 ./test -R Playthroughs
#include "game/events/event_screens.hpp"
#include "tests/support/checkout.hpp"
#include "tests/support/fake_paks.hpp"
#include "tests/support/holdings.hpp"
#include "tests/support/recorded_game.hpp"
#include "tests/support/robot_player.hpp"

#include <gtest/gtest.h>

#include <regex>

using namespace game;

namespace {

/// A game that begins with its title.
struct WholeGame {
    StagePlay play;
    const FakePaks paks;

    // Leaves just a request and the front end's first state; the title comes up in the steps that
    // follow.
    WholeGame() {
        game_mode_request = enter_title;
        front_end->state = FrontEndState::title_begins;
    }

    // The order of the questions decides: death, title and menu screens come before the credits,
    // and these before the maps. An empty string means no place worth a name, and play_again skips
    // it. Difficulty 1 on map 16 gives "normal map 16".
    static std::string place() {
        if (front_end->state == FrontEndState::last_checkpoint) return ""; // he has died
        if (game_mode_bits.has(mode_title)) return "title";
        if (game_mode_bits.has(mode_screen)) return current_screen == MenuScreen::stage_results ? "results" : "";
        if (screen2d_state == EventScreen::all_roll) return "credits";
        if (!game_mode_bits.has(mode_play)) return "";
        constexpr const char* difficulties[]{"easy", "normal", "hard"};
        return std::string(difficulties[stage_progress->difficulty]) + " map " + std::to_string(int(current_map));
    }
};

/// Called after each step: whenever the title comes, the game holds as much as when it came first.
class TitleWatch {
public:
    void look() {
        StagePlay::sounds.clear();
        // The exchange stores the state of this step and hands back that of the step before, so a
        // title that stays for a hundred steps is measured once, as it comes.
        const bool was_there = std::exchange(is_there, front_end->state == FrontEndState::title);
        if (!is_there || was_there) return;
        const Holdings now;
        if (first) now.expect_as_much_as(*first);
        else first = now;
    }

private:
    bool is_there = false;
    // Set at the first title and then kept, so a small loss at each return adds up instead of
    // being measured from the return before.
    std::optional<Holdings> first;
};

void record(const std::string& path, const RobotPlayer::Choices& choices) {
    // 30 minutes of 60 seconds at 30 steps each make 54,000 steps; a robot that is stuck ends
    // there.
    constexpr u32 half_an_hour = 30 * 60 * 30;
    // The title alone isn't enough, as the game begins with it; the map tells the last title from
    // the first.
    const auto is_over = [] { return current_map == 62 && front_end->state == FrontEndState::title; };
    WholeGame game;
    RobotPlayer robot(game.play, choices);
    RecordedGame recorded;
    std::optional<WatchedBodies> bodies;
    for (u32 step = 0; step < half_an_hour && !is_over(); ++step) {
        const HeldPad pad = robot.next();
        game.play.step(1, pad);
        // The new watch is built while the old one still stands, so it can be given it; the first
        // step has none to give.
        bodies = WatchedBodies(bodies ? &*bodies : nullptr);
        recorded.add(pad, bodies->mark);
    }
    // A failure returns from here, so the file of an earlier recording stays as it was.
    ASSERT_TRUE(is_over()) << "the robot doesn't come to the end";
    recorded.save(path);
}

std::string path_of(const std::string& name) { return source_path("tests/game/playthroughs/") + name; }

/// Returns where the recorded game leads, in the order in which it does.
std::vector<std::string> play_again(const std::string& name, const RobotPlayer::Choices& choices) {
    const std::string path = path_of(name);
    // The recording has a game of its own, gone before the one below is built, and is then played
    // back like any other.
    if (std::getenv("KESTRUN_ACCEPT")) record(path, choices);
    WholeGame game;
    TitleWatch watch;
    std::vector<std::string> places;
    const std::string difference = RecordedGame::load(path).play(game.play, [&] {
        watch.look();
        const std::string place = WholeGame::place();
        // Repeats are dropped, even across nameless steps: map 16, a menu and map 16 again count
        // once. Results after another map count anew.
        if (!place.empty() && (places.empty() || places.back() != place)) places.push_back(place);
    });
    EXPECT_EQ(difference, "") << "If that is meant: KESTRUN_ACCEPT=1 ./test -R Playthroughs";
    return places;
}

std::vector<std::string> story(const std::string& difficulty) {
    const std::string map = difficulty + " map ";
    return {"title",    map + "0", map + "16", "results", map + "17", "results",
            map + "52", "results", map + "62", "results", "credits",  "title"};
}

} // namespace

TEST(Playthroughs, ComeToTheEnd) { EXPECT_EQ(play_again("in_a_hurry.txt", {}), story("normal")); }

TEST(Playthroughs, ComeToTheEndWithOtherChoices) {
    // The options, the difficulty, the easiest one, and back.
    const std::deque<u16> easy{pad_down, pad_down, pad_a, pad_a, pad_a, pad_up, pad_a, pad_b, pad_b, pad_up, pad_up};
    // The choices steer a new recording; otherwise the presses come from the file alone.
    EXPECT_EQ(play_again("in_no_hurry.txt", {.first_presses = easy, .watches_scenes = true, .saves = false}),
              story("easy"));
}

TEST(Playthroughs, NameWhatComesOutOtherwise) {
    constexpr u8 watchman = 3;
    const struct {
        void (*change)();
        const char* difference;
    } cases[]{
        {[] { characters[1].position->x += 1; }, "character 1 of kind 3 at [-0-9, ]* fares otherwise"},
        {[] { object_free(characters[1].slot); }, "character 1 of kind 3 at [-0-9, ]* has gone"},
        {[] {
             // Its place is given here, so the message must name that very place; just the number
             // of the thing is left open.
             const Ptr<ObjectSlot> slot = object_alloc(1, 4, 2);
             slot->role = u8(target_role);
             *slot->record.as<Body>()->position = {5100, 0, 4500};
         },
         "there is one more: thing [0-9]* at 5100, 0, 4500"},
    };
    for (const auto& [change, expected] : cases) {
        WholeGame game;
        u32 steps = 0; // since the first watchman has come
        const std::string difference = RecordedGame::load(path_of("in_a_hurry.txt")).play(game.play, [&] {
            const bool is_there = characters[1].slot && characters[1].kind == watchman;
            // Counts the steps in which the watchman is there and meets ten once, so the change is
            // made a single time.
            if (is_there && ++steps == 10) change();
        });
        EXPECT_TRUE(std::regex_search(difference, std::regex(expected))) << difference;
    }
}

TEST(Playthroughs, LeaveMemoryAsItWasForTwentyMinutes) {
    if (!std::getenv("KESTRUN_LONG_TESTS")) GTEST_SKIP() << "the recorded ones are watched, too";
    WholeGame game;
    TitleWatch watch;
    RobotPlayer robot(game.play, {.saves = false});
    for (u32 step = 0; step < 20 * 60 * 30; ++step) {
        game.play.step(1, robot.next());
        watch.look();
    }
}

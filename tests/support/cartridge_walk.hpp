/// Goes through all that a cartridge holds, by the game's own routines, and says what is odd about it:
///
///     const CartridgeWalk walk(sample_cartridge());
///     EXPECT_EQ(walk.faults, "");
///
/// Each map and each subject is visited by a process of its own, which may crash or hang without ending the walk.
#pragma once

#include "game/characters/animations.hpp"
#include "game/characters/body_pose.hpp"
#include "game/characters/figures_in_memory.hpp"
#include "game/characters/skeleton.hpp"
#include "game/enemies/enemy_keeper.hpp"
#include "game/events/event_screens.hpp"
#include "game/events/text_pages.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/pause_screen.hpp"
#include "game/system/archives.hpp"
#include "game/upward_calls.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/map_tables.hpp"
#include "tests/support/fake_paks.hpp"
#include "tests/support/near_view.hpp"
#include "tests/support/nobodys_memory.hpp"
#include "tests/support/sounding_console.hpp"
#include "tests/support/stage_play.hpp"

#include <functional>
#include <set>
#include <sys/wait.h>
#include <unistd.h>

// The constructor does the whole walk. It forks a visitor for each visit, up to four at a time,
// and each writes its log into a file: lines with "@ " say where it is, those with "! " report a
// fault, and others are the game's own. When all have ended, the logs and exit statuses are put
// together into the two strings.
class CartridgeWalk {
public:
    std::string faults;   // crashes, hangs, writes to memory that is nobody's
    std::string oddities; // what the log said; each line once, with the place where it came first

    explicit CartridgeWalk(std::vector<u8> image) : cartridge(std::move(image)) {
        // Holds views into the cartridge, which therefore must not change here. A map counts as
        // seen only if its events are the same too; these lie one entry further on in their
        // archive.
        std::set<std::pair<std::string_view, std::string_view>> seen; // many maps of the sample are one
        for (u32 map = 0; map < entry_count(game::maps_archive); ++map)
            if (const auto block = entry(game::maps_archive, map);
                !block.empty() && seen.emplace(block, entry(game::event_archives, map + 1)).second)
                visit("map " + std::to_string(map), [&] { go_through_map(u8(map)); });
        visit("figures", [&] { go_through_figures(); });
        visit("motions", [&] { go_through_motions(); });
        visit("title and menus", [&] { go_through_menus(); });
        visit("scenes' pictures", [&] { go_through_pictures(); });
        visit("texts", [&] { go_through_texts(); });
        visit("songs", [&] { go_through_songs(); });
        visit("sounds", [&] { go_through_sounds(); });
        while (under_way > 0) await_one();
        // Logs are read in the order in which the visits began, not ended, so the result is the
        // same from run to run.
        for (const Visit& visit : visits) listen_to(visit);
    }

private:
    static constexpr u32 most_seconds = 300; // for each visit

    std::vector<u8> cartridge;
    // Lines of the log that have been reported, over all visits.
    std::set<std::string> known;

    // Of archives, whose tables may be damaged, too.
    u32 word(CartridgeOffset archive, u32 i) const {
        // Words are stored with the highest byte first. One that would reach beyond the end reads
        // as 0.
        const size_t at = archive.value + 4 * size_t(i);
        if (at + 4 > cartridge.size()) return 0;
        return u32(cartridge[at] << 24 | cartridge[at + 1] << 16 | cartridge[at + 2] << 8 | cartridge[at + 3]);
    }
    // The first word is the number of entries. It is limited before the cast, or a damaged 0x10000
    // would become 0 and hide the archive.
    u8 entry_count(CartridgeOffset archive) const { return u8(std::min(word(archive, 0), 254u)); }
    // Entry i reaches from the offset in word i + 1 to that in word i + 2. Bad offsets give a text
    // that isn't empty, so that such a map is still visited and the game's own reading of it is
    // put to the test.
    std::string_view entry(CartridgeOffset archive, u32 i) const {
        const size_t start = archive.value + size_t(word(archive, i + 1)),
                     end = archive.value + size_t(word(archive, i + 2));
        if (end < start || end > cartridge.size()) return "damaged";
        return {reinterpret_cast<const char*>(&cartridge[start]), end - start};
    }

    // --- visits ------------------------------------------------------------------------------------------------------

    struct Visit {
        std::string name;
        pid_t visitor;
        int status = 0;
        // Named after the process, so the visitor and the one who waits for it find the same file
        // without a word between them.
        std::string log() const { return "visit-" + std::to_string(visitor) + ".txt"; }
    };
    std::vector<Visit> visits;
    // Visitors started and not yet waited for.
    u32 under_way = 0;

    void visit(const std::string& name, const std::function<void()>& go_through) {
        constexpr u32 most = 4;
        // Room is made before the fork, so there are at most four at once.
        if (under_way == most) await_one();
        ++under_way;
        std::fflush(nullptr); // or the visitor would write it once more
        const pid_t visitor = fork();
        // Only the parent returns from here. All that follows runs in the visitor, which ends at
        // _Exit.
        if (visitor != 0) {
            visits.push_back({name, visitor});
            return;
        }
        if (!std::freopen(Visit{name, getpid()}.log().c_str(), "w", stderr)) std::abort();
        // Written out line by line, since a crash would lose whatever is still in the buffer,
        // including the place where it happened.
        std::setvbuf(stderr, nullptr, _IOLBF, BUFSIZ);
        // The signal ends the process, and listen_to takes it for a hang.
        alarm(most_seconds);
        // The visitor inherits failures from before the fork, which are not its own.
        const bool failed_before = testing::Test::HasFailure();
        go_through();
        // Leaves without running the exit handlers and destructors copied from the parent. The
        // status is 1 for a new failure.
        std::_Exit(testing::Test::HasFailure() && !failed_before);
    }
    void await_one() {
        int status = 0;
        // Takes whichever child ends first. It has to be one of the visits, so the process must
        // have no other children meanwhile.
        const pid_t visitor = waitpid(-1, &status, 0);
        std::ranges::find(visits, visitor, &Visit::visitor)->status = status;
        --under_way;
    }

    /// Hears what a visitor has to say.
    void listen_to(const Visit& visit) {
        // Follows the marks through the log, so each line is put down to the last place reached,
        // as in "map 3, area 2".
        std::string place = visit.name;
        std::ifstream log(visit.log());
        for (std::string line; std::getline(log, line);) {
            if (line.starts_with(place_mark)) place = visit.name + ", " + line.substr(place_mark.size());
            else if (line.starts_with(fault_mark)) faults += place + ": " + line.substr(fault_mark.size()) + '\n';
            else if (known.insert(line).second) oddities += place + ": " + line + '\n';
        }
        // Comes after the log is read, so that the place is where the visitor was when it ended.
        if (WIFSIGNALED(visit.status))
            faults +=
                place + ": " + (WTERMSIG(visit.status) == SIGALRM ? "hangs" : strsignal(WTERMSIG(visit.status))) + '\n';
        else if (WEXITSTATUS(visit.status) != 0)
            faults += place + ": ended with " + std::to_string(WEXITSTATUS(visit.status)) + '\n';
    }

    // now_at and the lines that report faults spell these marks out, so a change has to be made
    // there too.
    static constexpr std::string_view place_mark = "@ ", fault_mark = "! ";
    static void now_at(const std::string& place) { std::fprintf(stderr, "@ %s\n", place.c_str()); }

    /// The game, and what one sees of it.
    struct Visitor {
        StagePlay play;
        const FakePaks paks;
        const NobodysMemory nobodys_memory;
        GameScreen screen;

        explicit Visitor(const std::vector<u8>& cartridge) : play(cartridge) { screen.start(); }
        // Runs before the members are destroyed, while the memory it looks at still exists.
        ~Visitor() { check_memory(); }

        /// On the first map that can be played. False when there is none.
        bool start_anywhere() {
            for (u8 map = 0; map < game::last_stage_end; ++map) {
                // Five steps later the map has to be in play, with a player on it; otherwise the
                // next one is tried.
                play.start(map);
                look(5);
                if (game::game_mode_bits.has(game::mode_play) && game::player_records[0]) return true;
            }
            return false;
        }
        void look(u32 steps = 1) {
            play.frame.clear(); // what it was drawn from may be gone
            play.step(steps);
            // The steps may have drawn nothing, and then there is nothing to show.
            if (!play.frame.empty()) screen.draw(play.frame);
        }
        void check_memory() const {
            if (const std::string damage = nobodys_memory.damage(); !damage.empty())
                std::fprintf(stderr, "! %s\n", damage.c_str());
        }
    };

    void go_through_map(u8 map) const {
        using namespace game;
        Visitor visitor(cartridge);
        // A map can lead to another or end the play, so the loops below ask before each round.
        const auto is_there = [&] { return game_mode_bits.has(mode_play) && current_map == map; };
        const auto begin = [&] {
            visitor.play.start(map);
            visitor.look(5);
            return is_there();
        };
        // A map that doesn't come into play is passed over and is no fault.
        if (!begin()) return;

        for (s16 area = 0; area < area_count && is_there(); ++area) {
            // Without a zone there is no floor to stand on.
            if (stage_areas[u32(area)].zone_count == 0) continue;
            now_at("area " + std::to_string(area));
            // The player is put in the middle of the area's first zone: a box from 0 to 400 gives
            // 200.
            const s16 zone = area_zones[u32(stage_areas[u32(area)].first_zone)];
            const Zone& floor = stage_zones[u32(zone)];
            const Character& player = *player_records[0];
            *player.position = {(floor.box->low->x + floor.box->high->x) / 2, float(floor.height),
                                (floor.box->low->z + floor.box->high->z) / 2};
            player.zone = zone;
            // The old zone is dropped and the flag set, so that the game takes this for a jump and
            // not for a walk from the last place.
            player.old_zone = -1;
            player.flags |= Character::was_put_elsewhere;
            for (u32 turn = 0; turn < 4; ++turn) {
                // Quarter turns, so that the area is seen in four directions.
                player.heading = float(turn) * 1.5708f;
                visitor.look(5);
            }
        }
        now_at("everybody comes");
        // Starts over, as the player has been moved through all the areas.
        if (!begin()) return;
        spawn_map_entry_characters(0, 0);
        for (u32 look = 0; look < 10 && is_there(); ++look) {
            // Refilled each round, or the enemies could end the visit early.
            stage_progress->health = 100;
            visitor.look(15);
        }
        visitor.check_memory();

        constexpr s32 most_scripts = 128; // the game remembers of so many whether they have run
        const s32 scripts = event_archive ? std::min<s32>(event_archive->script_count, most_scripts) : 0;
        // When a script has led elsewhere, the map is started again for the next one. If that
        // fails, the rest are left out.
        for (s32 i = 0; i < scripts && (is_there() || begin()); ++i) {
            const u16 id = event_script(i)->id;
            now_at("script " + std::to_string(id));
            if (!event_script_run(id, 0)) continue;
            for (u32 look = 0; look < 20 && is_there() && running_script_index != -1; ++look) {
                stage_progress->health = 100;
                // The button is down in every second round only, so the script sees it pressed
                // again and again. With 30 steps a round, a script gets at most 600.
                visitor.play.step(10, {.held = u16(look % 2 * pad_a)}); // it may wait for a button
                visitor.look(20);
            }
            // It would otherwise still be running when the next script is started.
            if (running_script_index != -1) begin();
        }
    }

    /// The player wears each figure in turn.
    void go_through_figures() const {
        using namespace game;
        Visitor visitor(cartridge);
        visitor.play.leave_out_stories();
        if (!visitor.start_anywhere()) return;
        const Character& player = *player_records[0];
        for (u8 kind = 0; kind < character_kind_count; ++kind) {
            if (!model_sets[kind]) continue;
            now_at("kind " + std::to_string(kind));
            const Local<u8, 2> list;
            // The list of kinds to load has this one entry; the value after it marks the end.
            player.kind = list[0] = kind;
            list[1] = CharacterKind::none;
            reload_player_assets(list);
            for (const u8 detail : {1, 2, 3}) {
                character_show_detail(player, detail);
                view_beside(visitor.screen, player, {300, 0, 300});
            }
            // Checked after each kind, so that damage is reported with the kind that did it.
            visitor.check_memory();
        }
    }
    void go_through_motions() const {
        using namespace game;
        Visitor visitor(cartridge);
        visitor.play.leave_out_stories();
        if (!visitor.start_anywhere()) return;
        const Ptr<Character> player = player_records[0];
        std::set<u32> seen; // many motions of the sample are one
        for (u32 motion = 1; motion <= animation_count; ++motion) {
            // Motion n lies between offsets n - 1 and n. Equal offsets mean that there is none.
            const u32 start = animation_offsets[s32(motion) - 1], end = animation_offsets[s32(motion)];
            if (start == end || !seen.insert(start).second) continue;
            now_at("motion " + std::to_string(motion));
            player->requested_animation = player->requested_upper_animation = s16(motion);
            // Otherwise the pose would be mixed with that of the motion before.
            player->flags.clear(Character::blends_from_pose);
            skeleton_anim_load_lower(player);
            skeleton_anim_load_upper(player);
            // The lower 24 bits are the distance from the start of the common models: 0x06001234
            // would lead to 0x1234.
            const Ptr<AnimationInfo> info(common_models + (animation_infos[s32(motion) - 1] & 0xFFFFFF));
            // Near the beginning, in the middle and at the end. The load above is done once;
            // stepping and posing follow for each frame.
            for (const float frame : {2.0f, float(info->last_frame) / 2, float(info->last_frame)}) {
                player->frame = player->upper_frame = frame;
                skeleton_anim_step_lower(player);
                skeleton_anim_step_upper(player);
                character_pose_compute(player);
                skeleton_pose_prepare(player);
                const Point hip = *player->hip;
                // One sum will do: if any coordinate is infinite or not a number, so is the sum.
                if (!std::isfinite(hip.x + hip.y + hip.z)) std::fputs("! the figure is nowhere\n", stderr);
            }
        }
    }

    void go_through_menus() const {
        using namespace game;
        Visitor visitor(cartridge);
        for (u32 look = 0; look < 60; ++look) visitor.look(20); // the title and what it shows while nobody plays
        for (s32 screen = 0; screen <= s32(MenuScreen::data_is_damaged); ++screen) {
            if (screen == 8 || screen == 10) continue; // there are none
            now_at("screen " + std::to_string(screen));
            // Each screen begins from a map in play, whatever the one before has led to.
            if (!visitor.start_anywhere()) return;
            open_menu_screen(MenuScreen(screen));
            for (u32 look = 0; look < 4; ++look) visitor.look(10);
        }
        for (const PausePage page : {PausePage::places, PausePage::weapons, PausePage::things, PausePage::figures}) {
            now_at("page " + std::to_string(s32(page)));
            if (!visitor.start_anywhere()) return;
            // The page is opened from the top page, which gets 20 steps to come up first.
            start_screen_transition(PausePage::top, 255);
            visitor.look(20);
            main_screen_open_page(page);
            for (u32 look = 0; look < 4; ++look) visitor.look(10);
        }
    }

    void go_through_pictures() const {
        using namespace game;
        Visitor visitor(cartridge);
        if (!visitor.start_anywhere()) return;
        // The game is put into its event mode by hand, as no script runs here to do so.
        game_mode_bits = mode_event | event_is_updated;
        for (s32 picture = EventScreen::ground; picture <= EventScreen::picture_goes; ++picture) {
            now_at("picture " + std::to_string(picture));
            screen2d_run(picture);
            for (u32 look = 0; look < 4; ++look) visitor.look(10);
        }
    }

    void go_through_texts() const {
        using namespace game;
        Visitor visitor(cartridge);
        visitor.play.leave_out_stories();
        if (!visitor.start_anywhere()) return;
        for (u8 entry = 0; entry < entry_count(text_pages); ++entry) {
            now_at("entry " + std::to_string(entry));
            // Written with this because the loop's variable hides the function.
            const std::string_view texts = this->entry(text_pages, entry);
            // The first two bytes are the number of pages, highest first: 1 and 2 would mean 258,
            // cut to 255. An entry too short for them has none.
            const s32 pages = texts.size() < 2 ? 0 : std::min(u8(texts[0]) << 8 | u8(texts[1]), 255);
            for (s32 page = 0; page < pages; ++page) {
                text_page_setup(entry, page, 60);
                visitor.play.step(2);
                // All pages are set up and stepped through, but only one in eight is drawn.
                if (page % 8 == 0) visitor.look();
                text_page_close();
            }
        }
    }

    void go_through_songs() const {
        // Songs and sounds need no map, so there is no Visitor here, and the game's data is loaded
        // separately.
        SoundingConsole console(cartridge);
        StagePlay::load_game_data();
        console.play([] {
            for (u16 song = 0; song < game::song_count; ++song) {
                now_at("song " + std::to_string(song));
                if (!game::sound_play_song(song, 128, 64, 0)) continue;
                // Listens for two seconds before asking whether the song is still active, and for
                // no more than a minute, since a song may repeat without end.
                for (u32 second = 0; second < 60 && (second < 2 || game::sound_song_is_active()); ++second)
                    SoundingConsole::listen(1);
                game::sound_song_stop_now();
            }
        });
    }
    void go_through_sounds() const {
        SoundingConsole console(cartridge);
        StagePlay::load_game_data();
        console.play([] {
            for (u16 sound = 0; sound < u16(game::sound_count); ++sound) {
                now_at("sound " + std::to_string(sound));
                // Goes round the channels, so that a sound can ring on while the next ones start
                // elsewhere.
                const u16 channel = sound % game::sound_channel_count;
                if (game::sound_play(channel, sound, 127, 64, 0)) SoundingConsole::listen(0.3);
            }
            // Lets the last sounds come to their end within the visit.
            SoundingConsole::listen(5);
        });
    }
};

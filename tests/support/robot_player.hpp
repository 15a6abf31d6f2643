/// Plays the sample game by nothing but buttons and stick, as somebody would who knows the way. In a hard fight it
/// tries what the next second would bring, and does what went best.
#pragma once

#include "game/enemies/opponent.hpp"
#include "game/game_state.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/zones.hpp"
#include "tests/support/steering.hpp"

#include <deque>
#include <numbers>
#include <span>

class RobotPlayer {
public:
    struct Choices {
        std::deque<u16> first_presses; // in menus, one after the other, before it begins a new game
        bool watches_scenes = false;
        bool saves = true; // after each stage
    };
    RobotPlayer(StagePlay& play, Choices choices) : play(play), choices(std::move(choices)) {}

    /// What it holds in the next step.
    HeldPad next() {
        if (plan.empty()) make_plan();
        const HeldPad pad = plan.front();
        plan.pop_front();
        return pad;
    }

private:
    using Plan = std::deque<HeldPad>;
    struct Place {
        float x, z;
        bool acts = false; // and presses the action button there
    };
    static constexpr u32 reaction = 5;                        // steps, so long the stick stays as it is
    static constexpr u32 volleys = 20, turns_on_the_way = 10; // by turns: some hide where no shot goes

    static std::span<const Place> way_through(s32 map) {
        static constexpr Place yard[]{{5000, 4900}, {5000, 5900}, {5000, 6130, true}};
        static constexpr Place hall[]{{5000, 4850}, {5305, 5500},       {5305, 5640, true}, {5305, 5850},
                                      {5800, 6200}, {5920, 6200, true}, {5850, 6620}};
        static constexpr Place cellar[]{{5010, 4800}, {5010, 5200}, {4700, 5850, true}, {4500, 5700}, {4500, 6010}};
        static constexpr Place tower[]{{4500, 5480}, {4500, 4720}, {5200, 4720}, {5470, 4700, true}, {5470, 4520, true},
                                       {5200, 4720}, {4640, 4720}, {4640, 4500}, {5430, 4500},       {5430, 5590}};
        static constexpr Place roof[]{{6080, 3930, true}};
        switch (map) {
        case 0: return yard;
        case 16: return hall;
        case 17: return cellar;
        case 52: return tower;
        case 62: return roof;
        default: return {};
        }
    }

    static Plan hold(HeldPad pad, u32 steps) { return Plan(steps, pad); }
    static Plan press(u16 button) {
        Plan plan = hold({.held = button}, 2);
        plan.resize(20); // until a menu has changed
        return plan;
    }
    static void append(Plan& plan, const Plan& more) { plan.insert(plan.end(), more.begin(), more.end()); }

    void make_plan() {
        using namespace game;
        if (game_mode_bits == (mode_play | play_is_updated)) plan = player_records[0] ? play_on() : Plan(reaction);
        else if (game_mode_bits.has(event_is_updated))
            plan = choices.watches_scenes || current_map != 0 ? Plan(20) : press(pad_start);
        else plan = press(menu_button());
    }

    u16 menu_button() {
        using namespace game;
        if (front_end->state == FrontEndState::title) return pad_start;
        in_menu |= front_end->state == FrontEndState::main_menu;
        if (in_menu && !choices.first_presses.empty()) {
            const u16 button = choices.first_presses.front();
            choices.first_presses.pop_front();
            return button;
        }
        if (screen_depth == 0 || current_screen != MenuScreen::save) return pad_a;
        goes_down = !goes_down; // to a free slot, or to the other answer
        return goes_down == choices.saves ? pad_a : pad_down;
    }

    // --- in a stage ----------------------------------------------------------------------------------------------

    Plan play_on() {
        using namespace game;
        const auto way = way_through(current_map);
        if (map != current_map) {
            map = current_map;
            const bool at_checkpoint = stage_progress->starts_at_checkpoint && event_progress->checkpoint != 0;
            next_place = at_checkpoint ? nearest_of(way) : 0;
        }
        if (StagePlay::player().health <= 0) map = -1; // it comes back to the checkpoint
        if (!sees_enemy()) turns_with_enemy = 0;
        else if (turns_with_enemy++ % (volleys + turns_on_the_way) < volleys) return fire(12);
        if (next_place == way.size()) {
            if (opponent_present) return fight(*opponent);
            // The last press may have come a step too early.
            const bool is_at_door = stage_zones[u32(StagePlay::player().zone)].flags.has(Zone::door);
            return is_at_door ? press(pad_a) : Plan(reaction);
        }
        const Place& place = way[next_place];
        if (!stands_at(place.x, place.z)) { // or she would run round a place that is near
            const bool is_near = distance_to(place.x, place.z) < 120;
            return hold(push_toward(place.x, place.z), is_near ? 2 : reaction);
        }
        ++next_place;
        return place.acts ? press(pad_a) : Plan(1);
    }
    static float distance_to(float x, float z) {
        const game::Vector& here = *StagePlay::player().position;
        return std::hypot(x - here.x, z - here.z);
    }
    static size_t nearest_of(std::span<const Place> way) {
        const auto distance = [](const Place& place) { return distance_to(place.x, place.z); };
        return size_t(std::ranges::min_element(way, {}, distance) - way.begin());
    }
    static bool sees_enemy() {
        constexpr u8 suit_of_armour = 41; // which sleeps, and can't be hurt
        constexpr float range = 1200, storey = 150;
        for (u32 i = 1; i < game::characters.count; ++i) {
            const game::Character& other = game::characters[i];
            if (other.slot && other.role == game::Character::enemy && other.health > 0 &&
                other.kind != suit_of_armour && distance_to(other.position->x, other.position->z) < range &&
                std::abs(other.position->y - StagePlay::player().position->y) < storey)
                return true;
        }
        return false;
    }
    static Plan fire(u32 steps) {
        Plan plan = hold({.held = game::pad_r}, steps - 2);
        append(plan, hold({.held = game::pad_r | game::pad_a}, 2));
        return plan;
    }

    // --- foresight -----------------------------------------------------------------------------------------------

    /// Runs for a while, and then turns to the opponent and fires, but not soon after a hit: a second one hardly hurts
    /// him. Of all ways to do so it chooses the one that leaves her better off.
    Plan fight(const game::Character& opponent) {
        const bool fires = opponent.hit_timer < 25;
        Plan best;
        float best_outcome = -1e9f;
        for (const u32 run : fires ? std::vector<u32>{0, 12, 25, 40} : std::vector<u32>{25}) {
            for (u32 direction = 0; direction < (run ? 8 : 1); ++direction) {
                const double angle = direction * std::numbers::pi / 4;
                Plan plan = hold({.stick_x = s8(80 * std::sin(angle)), .stick_y = s8(80 * std::cos(angle))}, run);
                const float outcome = outcome_of(plan, fires ? &opponent : nullptr);
                if (outcome <= best_outcome) continue;
                best = plan;
                best_outcome = outcome;
            }
        }
        return best;
    }

    /// Plays the plan and takes it back. When there is somebody to fire at, that becomes part of the plan.
    float outcome_of(Plan& plan, const game::Character* target) {
        using namespace game;
        std::copy_n(guest::memory, memory.size(), memory.begin());
        const trelix_context registers = play.registers;
        for (const HeldPad& pad : plan) play.step(1, pad);
        const auto go_on = [&](HeldPad pad, u32 steps) {
            append(plan, hold(pad, steps));
            play.step(steps, pad);
        };
        float outcome = -1000; // she has died
        if (player_records[0]) {
            outcome = -distance_to(5000, 4950) / 1000; // where nothing stands in the way of a shot
            constexpr u8 was_just_hit = 85;
            constexpr u32 longest_aim = 60, weapon_is_up = 14;
            if (target) go_on(push_toward(target->position->x, target->position->z), reaction);
            for (u32 step = 0; target && step < longest_aim && target->hit_timer < was_just_hit; ++step)
                go_on({.held = u16(step > weapon_is_up && step % 6 < 2 ? pad_r | pad_a : pad_r)}, 1);
            play.step(15); // for shots that are on their way
        }
        // Where one opponent has fallen, the next one comes with all of his life.
        constexpr float for_victory = 100;
        if (player_records[0])
            outcome += StagePlay::player().health - opponent_mind->health + for_victory * stage_progress->kills;
        std::ranges::copy(memory, guest::memory);
        play.registers = registers;
        return outcome;
    }

    StagePlay& play;
    std::vector<u8> memory = std::vector<u8>(guest::console_memory_size); // as it was before a plan was tried
    Plan plan;
    Choices choices;
    bool in_menu = false, goes_down = false;
    s32 map = -1;
    size_t next_place = 0; // on the way through the map
    u32 turns_with_enemy = 0;
};

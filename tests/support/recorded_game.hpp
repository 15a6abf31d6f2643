/// A game that was played, as a text: what was held for how many steps, and a mark for each of them.
///
///     25 8010 0 80 4bQ:0a4bQ:0a…       (steps, buttons, stick, marks)
///
/// A mark is short, and yet it tells where all bodies are and how they fare. When the same presses lead to another
/// game, the first mark that differs names the step, and what is otherwise there.
#pragma once

#include "game/front_end/front_end.hpp"
#include "game/game_state.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character.hpp"
#include "tests/support/stage_play.hpp"

#include <cmath>
#include <fstream>
#include <iomanip>
#include <optional>

/// Two sums over all bodies, modulo a prime: of their states, and of states times ids. If only one body is in another
/// state, what the sums differ by leads to its id.
struct StepMark {
    static constexpr u32 prime = 262139;
    u32 states = 0, products = 0;

    void add(u32 id, u32 state) {
        states = (states + state % prime) % prime;
        products = u32((products + u64(state % prime) * id) % prime);
    }
    /// By how much the states differ.
    u32 difference(const StepMark& other) const { return (states + prime - other.states) % prime; }
    /// 0: several bodies are.
    u32 id_of_difference(const StepMark& other) const {
        const u64 state = difference(other), product = (products + prime - other.products) % prime;
        for (u32 id = 1; id < prime; ++id)
            if (state * id % prime == product) return state ? id : 0;
        return 0;
    }
    bool operator==(const StepMark&) const = default;

    static constexpr u32 letters = 6;
    std::string text() const {
        std::string text;
        for (const u32 number : {states, products})
            for (const u32 shift : {12, 6, 0}) text += char('0' + (number >> shift & 63));
        return text;
    }
    static StepMark read(std::string_view text) {
        const auto number = [&](size_t at) {
            return u32(text[at] - '0') << 12 | u32(text[at + 1] - '0') << 6 | u32(text[at + 2] - '0');
        };
        return {number(0), number(3)};
    }
};

/// Everything that can be met: players, enemies, doors and other things. Each is known by the place where it came into
/// play, so that others may be added to a map without a change to those that are there.
class WatchedBodies {
public:
    /// Before: as they were a step ago, if there was one.
    explicit WatchedBodies(const WatchedBodies* before) {
        using namespace game;
        mark.add(the_game_itself,
                 hash({game_mode_bits, u32(current_map), u32(current_screen.value()), u32(front_end->state.value()),
                       stage_progress->kills, stage_progress->hits_on_enemies, stage_progress->clean_hits}));
        for (Ptr<ObjectSlot> slot = update_head; slot; slot = slot->updates->next) {
            if ((slot->role & (player_role | enemy_role | target_role)) == 0 || !slot->record) continue;
            const Ptr<Character> character = slot->kind == 0 ? slot->record.as<Character>() : Ptr<Character>();
            const Body& body = *slot->record.as<Body>();
            const auto bits = [](float value) { return std::bit_cast<u32>(value); };
            const u32 x = bits(body.position->x), y = bits(body.position->y), z = bits(body.position->z);
            Watched watched{slot->record.value().address,
                            0,
                            0,
                            slot->role,
                            body.number,
                            character ? character->kind : s16(-1),
                            *body.position};
            const Watched* const known = before ? before->find(watched.record, &Watched::record) : nullptr;
            watched.id = known && known->role == slot->role
                             ? known->id
                             : first_body + hash({slot->role, x, y, z}) % (StepMark::prime - first_body);
            watched.state = hash({x, y, z, bits(body.heading), body.presence, character ? u32(character->health) : 0}) %
                            StepMark::prime;
            mark.add(watched.id, watched.state);
            bodies.push_back(watched);
        }
    }

    /// What is otherwise than the mark of this step says; before: a step ago, when all was as it should be.
    std::string difference(const StepMark& expected, const WatchedBodies* before) const {
        const u32 id = mark.id_of_difference(expected), by = mark.difference(expected);
        if (id == the_game_itself) return "the game itself (its mode, map, screen or count of hits) fares otherwise";
        if (const Watched* const body = find(id, &Watched::id))
            return body->state == by ? "there is one more: " + body->name() : body->name() + " fares otherwise";
        if (const Watched* const gone = before ? before->find(id, &Watched::id) : nullptr)
            return gone->name() + " has gone";
        return id != 0 ? "there is one less" : "more than one body fares otherwise";
    }

    StepMark mark;

private:
    static constexpr u32 the_game_itself = 1, first_body = 2;
    struct Watched {
        u32 record, id, state;
        u8 role;
        s16 number, character_kind;
        game::Point place;

        std::string name() const {
            std::ostringstream name;
            name << (role & game::player_role  ? "player "
                     : role & game::enemy_role ? "character "
                                               : "thing ")
                 << number;
            if (character_kind >= 0) name << " of kind " << character_kind;
            name << " at " << std::lround(place.x) << ", " << std::lround(place.y) << ", " << std::lround(place.z);
            return name.str();
        }
    };
    const Watched* find(u32 value, u32 Watched::*member) const {
        const auto body = std::ranges::find(bodies, value, member);
        return body == bodies.end() ? nullptr : &*body;
    }
    static u32 hash(std::initializer_list<u32> words) {
        u32 hash = 0x811C9DC5;
        for (const u32 word : words) {
            hash = (hash ^ word) * 0x01000193;
            hash ^= hash >> 15;
        }
        return hash;
    }
    std::vector<Watched> bodies;
};

class RecordedGame {
public:
    void add(HeldPad pad, const StepMark& mark) {
        if (stretches.empty() || stretches.back().pad != pad) stretches.push_back({pad, {}});
        stretches.back().marks += mark.text();
    }
    void save(const std::string& path) const {
        std::ofstream file(path);
        for (const auto& [pad, marks] : stretches)
            file << marks.size() / StepMark::letters << ' ' << std::hex << pad.held << std::dec << ' '
                 << int(pad.stick_x) << ' ' << int(pad.stick_y) << ' ' << marks << '\n';
    }
    static RecordedGame load(const std::string& path) {
        RecordedGame game;
        std::ifstream file(path);
        u32 steps;
        int x, y;
        for (Stretch stretch; file >> steps >> std::hex >> stretch.pad.held >> std::dec >> x >> y >> stretch.marks;) {
            stretch.pad.stick_x = s8(x);
            stretch.pad.stick_y = s8(y);
            game.stretches.push_back(stretch);
        }
        return game;
    }

    /// Plays it again, and calls after each step. Ends where it comes out otherwise: returns what is otherwise.
    std::string play(StagePlay& play, const std::function<void()>& look) const {
        u32 step = 0;
        std::optional<WatchedBodies> before;
        for (const auto& [pad, marks] : stretches) {
            for (size_t at = 0; at < marks.size(); at += StepMark::letters, ++step) {
                play.step(1, pad);
                look();
                const WatchedBodies* const last = before ? &*before : nullptr;
                const WatchedBodies now(last);
                const StepMark expected = StepMark::read(std::string_view(marks).substr(at));
                if (now.mark == expected) {
                    before = now;
                    continue;
                }
                return "In step " + std::to_string(step) + ", on map " + std::to_string(game::current_map) +
                       ", other than when the game was recorded, " + now.difference(expected, last);
            }
        }
        return {};
    }

private:
    struct Stretch {
        HeldPad pad;
        std::string marks;
    };
    std::vector<Stretch> stretches;
};

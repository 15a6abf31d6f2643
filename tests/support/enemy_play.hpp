/// Enemies and opponents on the sample's maps, where no story is told: a test brings them, and tells what the player
/// does.
#pragma once

#include "game/enemies/character_orders.hpp"
#include "game/enemies/enemy_keeper.hpp"
#include "game/game_state.hpp"
#include "game/player/targets.hpp"
#include "game/world/areas.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/zones.hpp"
#include "tests/support/story_play.hpp"

#include <cmath>
#include <random>

namespace game {

inline const Character& player() { return StagePlay::player(); }

struct EnemyPlay : StoryPlay {
    EnemyPlay() { leave_out_stories(); }

    void begin(u8 map) {
        static const cartridge::Story nothing_happens = cartridge::assemble(cartridge::plain_story);
        start(map);
        load(nothing_happens.scripts);
        step(5);
    }
    /// Puts somebody somewhere; what he did there is over.
    static void put(const Character& character, Point place, float heading) {
        *character.position = place;
        character.heading = heading;
        character.flags.clear(Character::blends_from_pose);
        character.flags |= Character::was_put_elsewhere;
        character.old_zone = -1;
    }
    static const Character& first() {
        for (u32 i = 1; i < characters.count; ++i)
            if (characters[i].slot && characters[i].slot->role == enemy_role) return characters[i];
        throw std::runtime_error("nobody came");
    }
    static bool is_gone() { return count_enemies_in_play() == 0; }

    /// The first enemy of a class, with orders of the test's own.
    const Character& bring(u16 call_class, u16 options = 0, u8 action = 0, u8 route_end = 0) {
        const Local<s16> start, count;
        saved_characters_find(start, count);
        for (s32 i = *start; i < *start + *count; ++i) {
            const SavedCharacter& saved = stage_progress->characters[i];
            if (character_placements[saved.placement].call_class != call_class) continue;
            saved.orders->options = options;
            saved.orders->action = action;
            saved.orders->route_end = route_end;
        }
        spawn_map_entry_characters(call_class, of_class);
        return first();
    }
    /// Steps until he does something, while the player does something too. False when it never happens.
    bool comes_to(const Character& enemy, s16 state, HeldPad (*doing)(int frame), int most = 400) {
        for (int frame = 0; frame < most && !is_gone(); ++frame) {
            if (enemy.state == state) return true;
            player().health = 100;
            step(1, doing(frame));
        }
        return false;
    }
    bool leaves(const Character& enemy, s16 state, HeldPad (*doing)(int frame), int most = 400) {
        for (int frame = 0; frame < most && !is_gone(); ++frame) {
            if (enemy.state != state) return true;
            player().health = 100;
            step(1, doing(frame));
        }
        return is_gone();
    }
};

/// False for who has fallen out of the world, or is nowhere any more.
inline bool is_within_map(const Character& character) {
    const Point place = *character.position;
    if (!std::isfinite(place.x + place.y + place.z + character.heading + character.aim_pitch + character.aim_yaw))
        return false;
    const Local<Vector> at;
    const Local<s16> zone;
    *at = place;
    return character.flags.has(Character::in_the_air) || group_records_collect(at, -1, zone, false);
}

/// Somebody who runs about and fires now and then, without much of a plan.
class RandomPlayer {
public:
    explicit RandomPlayer(u32 seed) : random(seed) {}

    HeldPad next() {
        if (frames-- <= 0) {
            frames = 5 + int(random() % 40);
            const float way = float(random() % 628) / 100, push = random() % 4 ? 80.0f : 0.0f;
            pad = {.stick_x = s8(push * std::sin(way)), .stick_y = s8(push * std::cos(way))};
            aims_now = random() % 2;
        }
        if (aims_now) return {.held = u16(pad_r | (frames % 20 == 0 ? pad_a : 0))};
        return pad;
    }

private:
    std::mt19937 random;
    HeldPad pad;
    int frames = 0;
    bool aims_now = false;
};

} // namespace game

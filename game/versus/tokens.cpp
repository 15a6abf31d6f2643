/*
 * Runs the things two players fight for as props. match_item_place sets up colours and lights;
 * after that one update a frame offers each thing to the players and, if nobody takes it, turns,
 * moves or fades it in. A pickup goes through take, which hides the prop and gives its slot to the
 * player, and then writes his marks or counts. Some fields change meaning by kind: tint is a
 * colour's mode but a light's player.
 */
#include "game/versus/tokens.hpp"

#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/math/random.hpp"
#include "game/math/trigonometry.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/props/props.hpp"
#include "game/sound/requests.hpp"
#include "game/versus/rules.hpp"
#include "game/world/character.hpp"

#include <algorithm>
#include <cmath>

namespace game {
namespace {

// Both this and LightState are stored in state, and is_taken and shines are both 1. take writes
// is_taken, so a light must be set to is_caught right after it, or it would go on shining.
enum TokenState : s16 { waits = 0, is_taken = 1 };
enum LightState : s16 { is_dark = 0, shines = 1, is_caught = 2 };
enum ColourMode : s32 { stays = 0, changes = 1, stopped_by_shot = 2 };

constexpr s32 colours = 7, fully_visible = 255;

Prop& token_of(Ptr<ObjectSlot> slot) { return *slot->record.as<Prop>(); }

void show(const Prop& token) {
    prop_remember(token.memory, PropMemory::was_shown);
    prop_forget(token.memory, PropMemory::hidden);
    token.presence = Body::untouchable;
}
void hide(const Prop& token) {
    prop_forget(token.memory, PropMemory::was_shown);
    prop_remember(token.memory, PropMemory::hidden);
    token.presence = Body::gone;
}

// The reach is a cylinder round the player: distance in plan and difference in height are tested
// apart, the latter alike above and below the floor given.
bool in_reach(const Prop& token, Point player, float floor, double reach, double reach_up) {
    return plan_distance(*token.position, player) < reach && std::abs(token.position->y - floor) < reach_up;
}

void take(Ptr<ObjectSlot> slot, const Character& player) {
    constexpr u16 token_sound = 44;
    const Prop& token = token_of(slot);
    sound_play(4, token_sound, 100, 64, sound_get_acoustics_reverb());
    hide(token);
    slot->owner = player.slot.value();
    token.state = s16(is_taken);
    token.frames = token.opacity = 0;
}

/// The first player is asked first.
bool offer(Ptr<ObjectSlot> slot, auto pickup) {
    // The second player is asked only if the first gets false, so a tie goes to the first and
    // nothing is taken twice.
    return pickup(slot, player_records[0].value()) || pickup(slot, player_records[1].value());
}

s32 next_colour(s32 colour) { return (colour + 1) % colours; }
void fade_in(const Prop& token) { token.opacity = s16(std::min(token.opacity + 3, fully_visible)); }
void place_model(Ptr<ObjectSlot> slot) { object_matrix_build(slot->record.as<ModelRecord>()); }

} // namespace

// --- setting up ------------------------------------------------------------------------------------------------------

bool match_item_not_in_play(Ptr<PropPlacement> item) {
    // Kinds of token and kinds of match run in the same order, so the offset turns one into the
    // other.
    const s32 type = item->kind - PropKind::carried_token + carry_the_token;
    if (!item->behaviour.has(PropPlacement::is_trigger) || type < carry_the_token || type > catch_the_lights)
        return false;
    return !player_mode_bits.has(two_players) || match_settings->type != type;
}

void match_item_place(Ptr<Prop> item) {
    const Prop& token = *item;
    if (token.kind == PropKind::coloured_token) {
        show(token);
        token.hit_points = 1; // one shot is enough, whatever its size
        token.tint = stays;
        // The counter hands out colours in turn: 5 is followed by 6, and after 6 comes a random
        // one, from which it counts on. Started at 0, it gives the first seven tokens seven
        // different colours.
        const auto& next = match_counts->next_colour;
        token.pickup = next.value();
        next = s16(next < colours - 1 ? next + 1 : s32(random_u32() % colours));
    } else if (token.kind == PropKind::caught_token) {
        constexpr s32 second_players = 8; // the first of his lights
        constexpr float speed = 4;
        hide(token);
        token.state = s16(is_dark);
        // Keys below 8 are the first player's lights: key 3 gives player 0 and place 2 in his
        // order, key 10 gives player 1 and also place 2.
        token.tint = token.key >= second_players;
        token.pickup = token.key - (token.tint != 0 ? second_players : 1);
        token.speed = speed;
        token.position->y += token_constants->light_height;
        token.heading += token_constants->light_turn;
        *token.home = Point(*token.position);
    }
}

// --- the token -------------------------------------------------------------------------------------------------------

bool match_token_pickup(Ptr<ObjectSlot> slot, Ptr<Character> player) {
    const TokenConstants& constants = *token_constants;
    if (!in_reach(token_of(slot), *player->position, player->position->y, constants.token_reach,
                  constants.token_reach_up))
        return false;
    take(slot, *player);
    token_of(slot).opacity = 1;
    carries_token[u32(player->number)] = 1;
    return true;
}

void match_token_update(Ptr<ObjectSlot> slot) {
    const Prop& token = token_of(slot);
    token.hit_points = 1;
    if (token.state == waits && !offer(slot, match_token_pickup)) {
        token.heading += token_constants->token_turn;
        ++token.frames;
    }
    place_model(slot);
}

// --- colours ---------------------------------------------------------------------------------------------------------

bool match_colours_past_half() {
    constexpr s32 half = 3;
    return colours_of(0) > half || colours_of(1) > half;
}

/// One that changes stays as it is; that one takes the next colour; all others vanish for a while.
static void take_shot(const Prop& token) {
    // match_colour_pickup takes 0 or less as a hit, so without this one shot would count again and
    // again.
    token.hit_points = 1;
    if (token.tint == changes) {
        token.tint = stopped_by_shot;
    } else if (token.tint == stopped_by_shot) {
        token.pickup = next_colour(token.pickup);
    } else {
        hide(token);
        token.state = s16(is_taken);
        token.frames = token.opacity = 0;
    }
}

/// What comes in its place.
static void choose_next(const Prop& token) {
    enum : u16 { often_changes = 1, always_changes = 2 };
    const u16 habit = token.options & 15;
    token.pickup = s32(random_u32() % colours);
    if (habit == often_changes) {
        const u32 limit = match_colours_past_half() ? 3 : 8;
        // The number is 0 to 9: with a limit of 8 only 8 and 9 make it change, with 3 it is seven
        // in ten.
        token.tint = random_u32() % 10 >= limit ? changes : stays;
    } else {
        token.tint = habit == always_changes ? changes : stays;
    }
    constexpr s32 other_model = 24;
    prop_model_set(pointer_to(token), other_model);
}

bool match_colour_pickup(Ptr<ObjectSlot> slot, Ptr<Character> player) {
    const Prop& token = token_of(slot);
    // A shot is handled wherever the player stands. Returning true keeps offer from asking the
    // second player, who could otherwise take a token that has just been hidden.
    if (token.hit_points <= 0) {
        take_shot(token);
        return true;
    }
    const TokenConstants& constants = *token_constants;
    if (!in_reach(token, *player->hip, player->position->y, constants.colour_reach, constants.colour_reach_up))
        return false;
    take(slot, *player);
    // This must come before choose_next, which puts a new colour in pickup.
    token_marks_of(player->number)[token.pickup] = 1;
    choose_next(token);
    return true;
}

void match_colour_update(Ptr<ObjectSlot> slot) {
    const Prop& token = token_of(slot);
    if (token.state == is_taken) {
        constexpr float absence = 150; // for each point of its size
        ++token.frames;
        // At size 1 it comes back in the 151st frame, at size 2 in the 301st, and can be taken in
        // that same frame.
        if (token.frames > token.first_heading * absence) {
            show(token);
            token.hit_points = 1;
            token.state = s16(waits);
            token.frames = token.opacity = 0;
        }
    }
    if (token.state == waits) {
        // All seven colours pass in 21 frames. The change comes before the offer, so a player
        // gets, or a shot stops, the new colour.
        if (token.tint == changes && token.frames % 3 == 0) token.pickup = next_colour(token.pickup);
        if (!offer(slot, match_colour_pickup)) {
            if (token.tint != stopped_by_shot) token.heading += token_constants->colour_turn;
            ++token.frames;
            fade_in(token);
        }
    }
    place_model(slot);
}

// --- lights ----------------------------------------------------------------------------------------------------------

bool match_light_pickup(Ptr<ObjectSlot> slot, Ptr<Character> player) {
    const TokenConstants& constants = *token_constants;
    const Prop& light = token_of(slot);
    if (!in_reach(light, *player->position, player->position->y, constants.token_reach, constants.token_reach_up))
        return false;
    take(slot, *player);
    light.state = s16(is_caught);
    token_marks_of(player->number)[light.pickup] = 1;
    // This calls up the player's next light: match_light_update waits until the count equals its
    // place.
    ++match_counts->lights_caught[player->number];
    return true;
}

void match_light_motion(Ptr<ObjectSlot> slot) {
    const TokenConstants& constants = *token_constants;
    const Prop& light = token_of(slot);
    const Vector &at = *light.position, &home = *light.home;
    const float size = light.first_heading, speed = light.speed;
    enum : u16 { to_and_fro = 0, up_and_down = 1 };
    switch (light.options >> 8 & 15) {
    case to_and_fro: {
        const float reach = float(constants.swing * size);
        const float x = at.x - speed * cos_f32(light.heading), z = at.z + speed * sin_f32(light.heading);
        // A step that would go too far isn't made; only the speed changes sign. With home at 100,
        // a reach of 50 and a step of -4, the light rests at 52 for a frame, as 48 is too far, and
        // then goes to 56.
        if (std::abs(x - home.x) > reach || std::abs(z - home.z) > reach) {
            light.speed = -speed;
        } else {
            at.x = x;
            at.z = z;
        }
        break;
    }
    case up_and_down: {
        const float y = at.y + speed;
        if (std::abs(y - home.y) > constants.rise * size) light.speed = -speed;
        else at.y = y;
        break;
    }
    default: {
        const float radius = float(constants.radius * size);
        // Dividing by the radius keeps the pace along the circle the same: speed 4 at radius 200
        // is 0.02 radians a frame. The bound of 1 prevents division by zero.
        light.orbit_angle += speed / std::max(radius, 1.0f);
        at.x = home.x + radius * sin_f32(light.orbit_angle);
        at.z = home.z + radius * cos_f32(light.orbit_angle);
    }
    }
}

void match_light_update(Ptr<ObjectSlot> slot) {
    const Prop& light = token_of(slot);
    const s32 player = light.tint;
    light.hit_points = s16(light.first_heading); // it doesn't get darker by shots
    if (light.state == is_dark && match_counts->lights_caught[player] == light.pickup) {
        show(light);
        light.state = s16(shines);
    }
    if (light.state != shines) return;
    arrow_targets[u32(player)] = slot;
    fade_in(light);
    // Only the light's own player is asked; the other can't take it.
    if (!match_light_pickup(slot, player_records[u32(player)])) match_light_motion(slot);
    place_model(slot);
}

extern const std::span<const RoutineEntry> token_routines{
    routines<match_item_not_in_play, match_item_place, match_token_update, match_colour_update, match_light_update,
             match_token_pickup, match_colour_pickup, match_light_pickup, match_colours_past_half, match_light_motion>};

} // namespace game

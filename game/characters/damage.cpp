/*
 * Takes health from characters, pays match points for it and makes them stagger.
 * character_apply_damage and character_receive_hit both take the health first and count a death
 * afterwards, since count_death looks at the health that is left. Role and mode choose the path:
 * an enemy just gets the blow recorded, one-player games bring no points, and a fought match feeds
 * player_scores, player_deaths and kill_runs.
 */
#include "game/characters/damage.hpp"

#include "game/characters/hit_reactions.hpp"
#include "game/characters/stances.hpp"
#include "game/enemies/opponent.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"
#include "game/sound/requests.hpp"
#include "game/versus/match_settings.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/place_sounds.hpp"
#include "game/world/sight.hpp"
#include "game/world/zones.hpp"
#include "guest/calls.hpp"

#include <algorithm>

namespace game {

// --- health and points -----------------------------------------------------------------------------------------------

void take_health(const Character& character, s32 amount) {
    // The upper bound keeps the result within s8. With 20 health, a blow of 127 gives -107, which
    // is stored as 0.
    character.health = s8(std::clamp(character.health - amount, 0, 127));
}

bool match_is_fought() { return match_phase == bout_runs && match_settings->type == last_one_standing; }

static bool is_player(s32 number) { return number >= 0 && number < s32(player_scores.count); }

bool is_opponent_of(s32 attacker, const Character& victim) {
    // The attacker is checked first because his number indexes player_teams; nobody (-1) ends the
    // test there.
    return is_player(attacker) && attacker != victim.number &&
           !(match_is_in_teams() && player_teams[u32(attacker)] == player_teams[u32(victim.number)]);
}

void give_points(s32 attacker, s32 points) {
    if (is_player(attacker)) player_scores[u32(attacker)] += points;
}

// Call this after take_health. The victim's own run ends even if he caused his death himself. The
// attacker's run grows only for a real opponent, and pays 1000, 2000, 3000 and then 3000 for each
// further victim.
void count_death(const Character& victim, s32 attacker) {
    if (victim.health > 0) return;
    ++player_deaths[u32(victim.number)];
    kill_runs[u32(victim.number)] = 0;
    if (is_opponent_of(attacker, victim)) give_points(attacker, 1000 * std::min(++kill_runs[u32(attacker)], 3));
}

void character_apply_damage(s32 amount, Ptr<Character> at, s32 attacker) {
    const Character& character = *at;
    if (character.role == Character::player && (event_camera_on || character.state == PlayerState::is_dead)) return;
    // An enemy leaves here with the damage stored and his head marked as hit, so the timer, the
    // points and the cry below don't apply to him.
    if (character.role == Character::enemy) {
        character.damage = u8(amount);
        character.hit_bones |= 1 << Bone::head;
        return;
    }
    character.presence = u16(Body::hit);
    character.hit_timer = 30;
    if (player_mode_bits.has(one_player)) {
        // An opponent's health is elsewhere. Here is what the last shot took: with nothing left no other would hit him.
        if (character.role != Character::opponent) take_health(character, amount);
    } else if (match_is_fought()) {
        take_health(character, amount);
        // Points follow the size of the blow, not the health actually lost: 50 damage to a victim
        // with 10 health still pays 1000, before the points for his death.
        if (is_opponent_of(attacker, character)) give_points(attacker, 20 * amount);
        if (attacker != nobody) count_death(character, attacker);
    }

    constexpr s32 makes_him_cry = 11;
    if (amount < makes_him_cry) return;
    sound_kind_request(has_low_voice(character) ? first_players_low_cry : other_players_cry, character.position->x,
                       character.position->z, 0);
}

void character_apply_damage_without_pause(s32 amount, Ptr<Character> character) {
    character_apply_damage(amount, character, nobody);
    // These resets must follow the call, which sets the timer to 30 and the presence to hit.
    character->hit_timer = 0;
    character->presence = u16(Body::normal);
    character->flags.clear(Character::hidden);
}

void character_area_kill_check(Ptr<Character> character) {
    const Zone& zone = stage_zones[u32(character->zone)];
    if (!crushes(zone) || !zone.object) return;
    constexpr s32 deadly = 127;
    const float bottom = zone.object->record.as<Body>()->position->y;
    // The head has to be above the underside of the zone's object. The health test keeps a dead
    // character from being killed, and counted, a second time.
    if (!(character->joints[Bone::head].y > bottom) || character->health <= 0) return;
    // An opponent's health isn't kept in this record in one-player games, so damage alone would
    // not end him. For the others 127 is the most health there can be, so it empties any amount.
    if (character->role == Character::opponent) opponent_defeat();
    else character_apply_damage(deadly, character, nobody);
}

// --- staggering ------------------------------------------------------------------------------------------------------

static bool can_be_interrupted(const Character& character) {
    constexpr s16 states[]{PlayerState::lies,
                           PlayerState::goes_through_door,
                           PlayerState::does_nothing,
                           PlayerState::uses_thing,
                           PlayerState::turns_about,
                           PlayerState::ends_reaction,
                           PlayerState::drops_from_ledge,
                           PlayerState::is_dead,
                           PlayerState::crawls_through,
                           PlayerState::mans_gun};
    return std::ranges::find(states, character.state.value()) == std::end(states);
}

void character_receive_hit(Ptr<Character> attacker, Ptr<Character> at, s32 damage) {
    const Character& victim = *at;
    if (!can_be_interrupted(victim) || event_camera_on) return;
    const bool by_hand = attacker->role.has(Character::enemy);
    // The striking bone's matrix becomes the current one, so that matrix_point turns a point at
    // the reach along the bone's x axis into a place in the world.
    copy(current_matrix, attacker->bones[by_hand ? Bone::right_hand : Bone::right_foot]);
    const Local<Vector> end;
    const double reach = by_hand ? strike_constants->reach_of_enemies : strike_constants->reach;
    *end = matrix_point(reach, 0.0, 0.0);
    // The line runs from the attacker's hip to the tip of the strike. Nothing about the victim has
    // changed yet, so a blocked strike leaves no trace.
    if (line_of_sight_test(attacker->slot, attacker->hip, end) != sight_free) return;

    aim_return_start(victim, strike_constants->aim_return);
    victim.state = s16(PlayerState::is_struck);
    victim.phase = u8(struck_by_somebody);
    character_clear_state_flags(at);
    blow_direction_find(attacker, at, end);
    if (player_mode_bits.has(one_player)) {
        take_health(victim, damage);
    } else if (match_is_fought()) {
        take_health(victim, damage);
        // A strike pays ten times as much per point of damage as character_apply_damage does: 5
        // damage brings 1000.
        give_points(attacker->number, 200 * damage);
        count_death(victim, attacker->number);
    }
    blow_animation_request(at);
    sound_play(0, thud, 100, 64, 20);
    cry_out(victim);
}

// Only staggers the character; his health stays as it is.
void character_hit_from_point(Ptr<Character> at, float x, float z) {
    const Character& character = *at;
    if (!can_be_interrupted(character)) return;
    character.state = s16(PlayerState::is_struck);
    character.phase = u8(struck_from_point);
    character_clear_state_flags(at);
    // Builds the character's own frame from his place and heading, and brings the source of the
    // blow into it. The angle is then relative to where he faces: a source straight along his z
    // axis gives 0.
    matrix_start();
    matrix_move(*character.position);
    matrix_rotate_y(character.heading);
    const Point from = matrix_local_point({x, character.position->y, z});
    character.hit_direction = atan2_f32(from.x, from.z);
}

extern const std::span<const RoutineEntry> damage_routines{
    routines<character_apply_damage, character_apply_damage_without_pause, character_area_kill_check,
             character_receive_hit, character_hit_from_point>};

} // namespace game
